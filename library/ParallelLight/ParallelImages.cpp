/*
 * Finds where on a wire the image of a point starts, and the distance that a law asks there.
 * ImageStart wraps the vertex in a body and looks for its place by topology alone; if that yields
 * no edge or no parameter, it lays the vertex down on the wire and projects it. The place found
 * then goes to EvalDistance, which picks either the middle of the law's range or its value through
 * the mapping of that edge.
 */
#include "ParallelImages.h"

#include "VyrBody.h"
#include "VyrCompositeLaw.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrIsMissing.h"
#include "VyrLayDownOperator.h"
#include "VyrProjectionPtCrv.h"
#include "VyrTopData.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"
#include "VyrWire.h"

// A given body is used as it is and is not owned; made_ holds only a body built here. Anything but
// a body, vertex or wire leaves Get() null.
AsBody::AsBody(VyrGeoFactory* factory, VyrGeometry* geometry)
    : made_(factory, nullptr), body_(VyrAs<VyrBody>(geometry)) {
  auto* const vertex = VyrAs<VyrVertex>(geometry);
  auto* const wire = VyrAs<VyrWire>(geometry);
  if (!vertex && !wire) return;
  made_.Replace(body_ = factory->CreateBody());
  VyrDomain* domain = wire;
  if (vertex) {
    domain = body_->CreateVertexDomain();
    domain->AddCell(vertex);
  }
  body_->AddDomain(domain, 3);
}

VyrVertex* GetFirstVertex(const VyrBody* body) {
  VyrDomain* const domain = body ? body->GetDomain(1) : nullptr;
  return domain && domain->GetDimension() == 0 ? static_cast<VyrVertex*>(domain->GetCell(1)) : nullptr;
}

VyrWire* GetFirstWire(const VyrBody* body) {
  return body ? VyrAs<VyrWire>(body->GetDomain(1)) : nullptr;
}

bool ProjectOnEdge(const VyrVertex& vertex, VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                   PlaceOnWire& found) {
  const std::unique_ptr<VyrProjectionPtCrv> projection(
      VyrCreateProjection(factory, configuration, vertex.GetPoint(), found.edge->GetCurve()));
  if (VyrIsMissing({projection.get()})) return false;
  projection->SetLimits(found.edge->GetLimits());
  projection->Run();
  for (projection->BeginningPoint(); projection->NextPoint();) {
    // The first foot nearer than the resolution wins. Without one, found.at keeps its earlier
    // value.
    if (projection->GetDistance() >= factory->GetResolution()) continue;
    found.at = projection->GetCurveParam();
    return true;
  }
  return false;
}

double EvalDistance(const VyrLaw& law, VyrLaw* const* mappings, const PlaceOnWire& place, double resolution) {
  double least, greatest;
  law.GetExtrema(least, greatest);
  // A law that varies by no more than the resolution counts as constant. The middle also stands in
  // for a missing mapping: extrema 2 and 6 give 4.
  if (!mappings || greatest - least <= resolution) return (least + greatest) / 2;
  // Positions count from 1, mappings from 0.
  VyrLaw* const mapping = mappings[place.position - 1];
  return mapping ? law.EvalThrough(*mapping, place.at.GetParam()) : (least + greatest) / 2;
}

double EvalDistanceAtEnd(const VyrLaw& law, VyrLaw* const* mappings, const VyrDomain* guide, int side) {
  PlaceOnWire end;
  end.position = side ? 1 : guide->GetNbCells();
  end.edge = VyrAs<VyrEdge>(guide->GetCell(end.position, &end.orientation));
  VyrCrvParam start, last;
  if (end.edge) end.edge->GetEndParams(start, last);
  // For side 0 and a reversed last edge both tests are false, hence equal, and the start parameter
  // is taken: that is where the wire ends.
  end.at = (end.orientation > 0) == (side == 1) ? start : last;
  // Without an edge the mappings are withheld, so the unset parameter is never read.
  return EvalDistance(law, end.edge ? mappings : nullptr, end, guide->GetTolerance().GetResolution());
}

namespace {

// The wire gets a cell there only for the moment.
PlaceOnWire LocateOnWire(VyrGeoFactory* factory, VyrTopData& topData, VyrBody* vertexBody, VyrBody* wire) {
  const std::unique_ptr<VyrLayDownOperator> layDown(VyrCreateTopLayDown(factory, &topData, vertexBody, wire));
  layDown->Run();
  VyrBody* const laid = layDown->GetResult();
  // Laying down may return the very body it was given, which must not go with the scratch.
  const VyrScratch<VyrBody> scratch(factory, laid == vertexBody ? nullptr : laid);
  VyrVertex* const vertex = GetFirstVertex(laid);
  if (VyrIsMissing({vertex})) return {};
  PlaceOnWire found = FindPlaceOnWire(vertex, wire);
  // The topology gives the edge; its parameter is then replaced by that of the projected point.
  if (!found.edge || !ProjectOnEdge(*vertex, factory, topData.GetSoftwareConfiguration(), found)) return {};
  return found;
}

}  // namespace

// The vertex is read from the body, so the body must stay declared before it. The distance stays 0
// when no place is found; ask IsFound() first, since 0 can also be a real distance.
ImageStart::ImageStart(VyrGeoFactory* factory, VyrTopData* topData, const VyrCompositeLaw* law, VyrLaw** mappings,
                       VyrGeometry* wire, VyrGeometry* itsVertex)
    : body(factory, itsVertex), vertex(GetFirstVertex(body.Get())) {
  auto* const wireBody = VyrAs<VyrBody>(wire);
  if (VyrIsMissing({factory, topData, law, GetFirstWire(wireBody), vertex})) return;
  // Has no journal, so laying the vertex down for a trial is not reported to the caller.
  VyrTopData silent(topData->GetSoftwareConfiguration());
  // An end of the wire within a gap has its vertex on the edge beside that.
  place = FindPlaceOnWire(vertex, wireBody);
  if (!place.edge || place.at.IsUnset()) place = LocateOnWire(factory, silent, body.Get(), wireBody);
  if (place.edge) distance = EvalDistance(*law, mappings, place, factory->GetResolution());
}
