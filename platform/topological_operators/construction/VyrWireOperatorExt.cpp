/*
 * Builds a wire along curves, or takes one over from a body that exists already. The constructors
 * differ in what they are given, but all turn it into curve parts that go through SetParts. Build
 * hands these parts to a wire maker, which is kept because it is asked later from which curve a
 * cell came. Once StoneAgeCode has been given a body, the parts are read back from its edges and
 * the run returns that body without building.
 */
#include "VyrWireOperatorExt.h"

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrKroStream.h"
#include "VyrRecordWriter.h"
#include "VyrWire.h"
#include "VyrWireMaker.h"

VyrWireOperatorExt::VyrWireOperatorExt(VyrGeoFactory* factory, int n, VyrCurve** curves, short* orientations,
                                       VyrBody* body, VyrBodyFreezeMode mode, VyrKroJournalList* journal)
    : VyrGeoToTopOperatorExt(factory, body, mode, journal) {
  SetParts(VyrMakeCurveParts(n, curves, nullptr, orientations));
}

VyrWireOperatorExt::VyrWireOperatorExt(VyrGeoFactory* factory, int n, VyrCurve** curves, VyrBody* body,
                                       VyrBodyFreezeMode mode, VyrKroJournalList* journal)
    : VyrGeoToTopOperatorExt(factory, body, mode, journal) {
  SetParts(VyrMakeCurveParts(n, curves));
}

VyrWireOperatorExt::VyrWireOperatorExt(VyrGeoFactory* factory, int n, VyrCurve** curves, VyrCrvLimits* limits,
                                       short* orientations, VyrBody* body, VyrBodyFreezeMode mode,
                                       VyrKroJournalList* journal)
    : VyrGeoToTopOperatorExt(factory, body, mode, journal) {
  SetParts(VyrMakeCurveParts(n, curves, limits, orientations));
}

VyrWireOperatorExt::VyrWireOperatorExt(VyrGeoFactory* factory, VyrBody* body, VyrCurve* curve, short orientation,
                                       VyrBodyFreezeMode mode, VyrKroJournalList* journal)
    : VyrGeoToTopOperatorExt(factory, body, mode, journal) {
  // The addresses of the two arguments serve as arrays of length one, so a single curve takes the
  // same way as many.
  SetParts(VyrMakeCurveParts(1, &curve, nullptr, &orientation));
}

VyrWireOperatorExt::VyrWireOperatorExt(VyrGeoFactory* factory, VyrCurve* curve, const VyrCrvLimits& limits,
                                       short orientation, VyrBody* body, VyrBodyFreezeMode mode,
                                       VyrKroJournalList* journal)
    : VyrGeoToTopOperatorExt(factory, body, mode, journal) {
  SetParts(VyrMakeCurveParts(1, &curve, &limits, &orientation));
}

VyrWireOperatorExt::VyrWireOperatorExt(VyrGeoFactory* factory, VyrCurve* curve, VyrBody* body, VyrBodyFreezeMode mode,
                                       VyrKroJournalList* journal)
    : VyrGeoToTopOperatorExt(factory, body, mode, journal) {
  SetParts(VyrMakeCurveParts(1, &curve));
}

VyrWireOperatorExt::VyrWireOperatorExt(VyrGeoFactory* factory, VyrTopData* data, int n, VyrCurve** curves,
                                       VyrCrvLimits* limits, short* orientations)
    : VyrGeoToTopOperatorExt(factory, data, nullptr) {
  SetParts(VyrMakeCurveParts(n, curves, limits, orientations));
}

VyrWireOperatorExt::~VyrWireOperatorExt() = default;

void VyrWireOperatorExt::SetParts(std::vector<VyrCurvePart> parts) {
  // The parts are moved into the member first, since the loop reads them from there.
  parts_ = std::move(parts);
  for (const VyrCurvePart& part : parts_) AddGeometry(part.curve);
}

VyrWire* VyrWireOperatorExt::GetWire() const {
  const VyrBody* const body = GetStoredResult();
  // A body that was given has its wire as first domain, and nothing has been built then. Otherwise
  // the wire is the built domain, or null before that.
  if (body && body == given_) return static_cast<VyrWire*>(body->GetDomain(1));
  return static_cast<VyrWire*>(const_cast<VyrDomain*>(GetBuilt()));
}

// The record is that of a wire along the same curves.
void VyrWireOperatorExt::StoneAgeCode(VyrBody* body) {
  // Setting this makes RunOperator skip building. A null body clears the parts and leaves the
  // usual run in force.
  given_ = body;
  std::vector<VyrCurvePart> parts;
  VyrListPtrVyrCell edges;
  if (body) body->GetAllCells(edges, 1);
  for (VyrCell* const cell : edges) {
    const auto* const edge = static_cast<const VyrEdge*>(cell);
    short onCurve = 1, inWire = 1;
    VyrCurve* const curve = edge->GetCurve(&onCurve);
    body->GetDomain(1)->GetPosition(edge, &inWire);
    // The sense of the edge on its curve and that in the wire are multiplied: -1 and -1 give 1, so
    // the wire follows the curve, while 1 and -1 give -1.
    parts.push_back({curve, edge->GetLimits(), static_cast<short>(onCurve * inWire)});
  }
  SetParts(std::move(parts));
}

int VyrWireOperatorExt::RunOperator() {
  if (!given_) return VyrGeoToTopOperatorExt::RunOperator();
  SetResult(given_);
  return 0;
}

std::vector<VyrCurvePart> VyrWireOperatorExt::GetParts() const {
  std::vector<VyrCurvePart> parts = parts_;
  // Only the copy gets the widest limits, so the stored ones stay as they were given. Parts read
  // from a given body keep the limits of its edges.
  if (isInfinite_ && !given_) {
    for (VyrCurvePart& part : parts) {
      if (part.curve) part.limits = part.curve->GetMaxLimits();
    }
  }
  return parts;
}

VyrDomain* VyrWireOperatorExt::Build(VyrBody* into) {
  // Takes the place of the maker of an earlier run, and with it of the sources that one knew.
  maker_ = std::make_unique<VyrWireMaker>(into, GetTolerance());
  if (cut_) maker_->SetCut(*cut_);
  maker_->SetMustClose(mustClose_);
  return maker_->MakeWire(GetParts());
}

VyrGeometry* VyrWireOperatorExt::FindSource(const VyrCell* cell) const {
  // There is a maker only after Build, so this must not be asked before.
  return maker_->GetSource(cell);
}

void VyrWireOperatorExt::WriteBlock(VyrKroStream& stream) const {
  VyrRecordWriter record(stream, 2);
  record.Write(GetOptions(), kGeoToTopOptions);
  // Written through GetParts, as Build reads them, so that the record holds the widened limits
  // too.
  VyrWriteCurveParts(stream, GetParts());
  stream.WriteLong(mustClose_);
  stream.WriteShort(cut_.has_value());
  if (cut_) stream.WriteCrvParam(*cut_);
}
