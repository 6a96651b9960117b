/*
 * Makes a wire of one edge from a curve and its limits. The constructors keep both as a single
 * curve part, Build hands that part to the wire maker, and GetEdge reads the edge back from what
 * was built.
 */
#include "VyrEdgeOperatorExt.h"

#include "VyrCurve.h"
#include "VyrEdge.h"
#include "VyrKroStream.h"
#include "VyrRecordWriter.h"
#include "VyrWire.h"
#include "VyrWireMaker.h"

VyrEdgeOperatorExt::VyrEdgeOperatorExt(VyrGeoFactory* factory, VyrCurve* curve, VyrBody* body, VyrBodyFreezeMode mode,
                                       VyrKroJournalList* journal)
    : VyrGeoToTopOperatorExt(factory, body, mode, journal), part_{curve, curve ? curve->GetLimits() : VyrCrvLimits()} {
  // A null curve is accepted here with default limits; it is refused only in Build.
  if (curve) AddGeometry(curve);
}

VyrEdgeOperatorExt::VyrEdgeOperatorExt(VyrGeoFactory* factory, VyrTopData* data, VyrCurve* curve,
                                       const VyrCrvLimits& limits)
    : VyrGeoToTopOperatorExt(factory, data, nullptr), part_{curve, limits} {
  if (curve) AddGeometry(curve);
}

VyrEdgeOperatorExt::VyrEdgeOperatorExt(VyrGeoFactory* factory, VyrTopData* data, VyrCurve* curve, VyrBody* body)
    : VyrGeoToTopOperatorExt(factory, data, body), part_{curve, curve ? curve->GetLimits() : VyrCrvLimits()} {
  if (curve) AddGeometry(curve);
}

VyrEdge* VyrEdgeOperatorExt::GetEdge() const {
  // The wire is made from one part, so its edge is cell 1; with nothing built the answer is null.
  return GetBuilt() ? static_cast<VyrEdge*>(GetBuilt()->GetCell(1)) : nullptr;
}

VyrDomain* VyrEdgeOperatorExt::Build(VyrBody* into) {
  if (!part_.curve) VyrThrowMissingCurve();
  return VyrWireMaker(into, GetTolerance()).MakeWire({part_});
}

void VyrEdgeOperatorExt::WriteBlock(VyrKroStream& stream) const {
  const VyrRecordWriter record(stream, 1);
  stream.WriteLong(GetOptions().namesGeometry);
  stream.WriteDouble(GetTolerance(), "iTolerance");
  VyrWriteCurveParts(stream, {part_});
}
