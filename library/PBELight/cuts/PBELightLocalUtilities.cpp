/*
 * Lays points or wires on a support body ahead of a cut, and finds the support cell that carries a
 * laid-down point. The dimension of the support decides the path: on dimension 1 the points are
 * placed on edges by the code here, otherwise one of two kernel lay-down operators does the work.
 * Both paths give back a body whose domains are the laid-down pieces. The lookup of a carrying
 * cell expects such a body with a single point in it. The search for tangent surfaces stands apart
 * and shares no state with the rest.
 */
#include "PBELightLocalUtilities.h"

#include "VyrBody.h"
#include "VyrCartesianPoint.h"
#include "VyrCellsOf.h"
#include "VyrCheckCurve.h"
#include "VyrContactNodes.h"
#include "VyrCrvLimits.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrMacroPoint.h"
#include "VyrScratch.h"
#include "VyrTopCutting.h"
#include "VyrTopLayDownVxOnShell.h"
#include "VyrTopLayDownWiresOnShell.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"
#include "WirePlaces.h"

namespace {

// The other members mean something only once edge is set; a null edge says that no place was
// found.
struct PlaceOnEdge {
  VyrEdge* edge = nullptr;
  VyrMathPoint point;
  double distance = 0;
  bool isEnd = false;
};

// Of edges that overlap in a joint, the one that ends there.
PlaceOnEdge FindNearestPlace(const VyrMathPoint& point, const VyrListPtrVyrEdge& edges, double resolution) {
  PlaceOnEdge nearest;
  for (VyrEdge* const edge : edges) {
    VyrCrvParam at;
    // An edge drops out if the point has no parameter on its curve, or one beyond its limits by
    // more than the resolution.
    if (!edge->GetCurve()->GetParam(point, at) || !edge->GetLimits().IsContaining(at, resolution)) continue;
    const VyrMathPoint place = edge->GetCurve()->EvalPoint(at);
    const double distance = place.DistanceTo(point);
    const bool isEnd = VyrFindEndAt(*edge, place) != nullptr;
    // An end is worth one resolution. With resolution 0.001 and an inner place at 0.0100, an end
    // at 0.0105 wins, since 0.0105 < 0.011. With an end at 0.0100 first, an inner place must come
    // below 0.009. Between two of a kind the first stays on a tie.
    const double least = nearest.distance + (isEnd - nearest.isEnd) * resolution;
    if (!nearest.edge || distance < least) nearest = {edge, place, distance, isEnd};
  }
  return nearest;
}

// Each point comes once on each of the wires that it touches; wires may share edges.
VyrBody* LayPointsOnWires(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* points,
                          const std::vector<WirePlaces>& wires, double tolerance) {
  const double resolution = factory->GetResolution();
  VyrScratch<VyrBody> result(factory, factory->CreateBody());
  VyrTopologicalOperator layer(factory, topData, result.Get());
  for (VyrVertex* const source : VyrCellsOf<VyrVertex>(points)) {
    VyrListPtrVyrEdge reached;
    for (const WirePlaces& wire : wires) {
      // Ends may lie as far beyond their edge, and are taken from as far again.
      const VyrListPtrVyrEdge near = wire.FindEdges(source->GetMathPoint(), tolerance + 2 * resolution);
      const PlaceOnEdge place = FindNearestPlace(source->GetMathPoint(), near, resolution);
      // The search reached further than the tolerance, so the true distance is tested here. An
      // edge shared by two wires takes the point once, for the first of them.
      if (!place.edge || place.distance > tolerance || reached.Locate(place.edge)) continue;
      reached.Append(place.edge);
      // Each vertex gets a domain of its own, so a point that touches three wires without common
      // edges yields three domains.
      VyrVertexInVolume* const domain = result.Get()->CreateVertexDomain();
      VyrVertex* const vertex = result.Get()->CreateVertex(factory->CreateCartesianPoint(place.point));
      domain->AddCell(vertex);
      result.Get()->AddDomain(domain);
      layer.SplitVertex(result.Get(), place.edge, vertex, vertex->GetPoint()->GetPoint(1));
      VyrKroJournalList* const journal = topData->GetJournal();
      if (journal) journal->ReportCreation({source, place.edge}, vertex);
    }
  }
  // When no point reached a wire the caller gets null, not an empty body.
  if (!result.Get()->GetNbDomains()) return nullptr;
  VyrTopCutting::DesactivateCutting(result.Get());
  return result.Keep();
}

// The two operators are handled as a template parameter because just their method names have to
// agree. The settings must precede Run.
template <class LayDown>
VyrBody* Run(LayDown& layDown, double tolerance) {
  layDown.SetTolerance(tolerance);
  layDown.SetSuppressFlattenDomain(true);
  layDown.SetFreezeMode(0);
  layDown.Run();
  return layDown.GetResult();
}

}  // namespace

VyrBody* VyrLayDownForCut(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body, VyrBody* support,
                          double tolerance) {
  if (VyrIsMissing({factory, topData, body, support})) return nullptr;
  // The support is tested before the body: on wires, the vertices of the body are what is laid
  // down, whatever its own dimension.
  if (support->GetDimension() == 1) {
    std::vector<WirePlaces> wires;
    for (const VyrDomain* const wire : VyrDomainsOf(support)) wires.emplace_back(wire);
    return LayPointsOnWires(factory, topData, body, wires, tolerance);
  }
  if (body->GetDimension() == 0) {
    VyrTopLayDownVxOnShell layDown(factory, topData, body, support);
    return Run(layDown, tolerance);
  }
  VyrTopLayDownWiresOnShell layDown(factory, topData, nullptr, body, support);
  layDown.SetForCut();
  return Run(layDown, tolerance);
}

// A wire support is passed as one WirePlaces, not one for each domain as in VyrLayDownForCut. A
// point at the joint of two domains therefore gives one vertex instead of two, which suits
// VyrGetCellWithoutLayDown with its demand for a single domain.
VyrBody* VyrGetCellByLayDown(VyrBody* body, VyrBody* support, VyrGeoFactory* factory,
                             VyrSoftwareConfiguration* configuration) {
  if (VyrIsMissing({factory})) return nullptr;
  VyrTopData data(configuration);
  if (body && support && support->GetDimension() == 1) {
    return LayPointsOnWires(factory, &data, body, {WirePlaces(support)}, factory->GetResolution());
  }
  return VyrLayDownForCut(factory, &data, body, support, factory->GetResolution());
}

VyrCell* VyrGetCellWithoutLayDown(VyrBody* laidDown, VyrBody* support) {
  if (!laidDown || !support || laidDown->GetNbDomains() != 1 || laidDown->GetDomain(1)->GetDimension() != 0) {
    return nullptr;
  }
  // Lists of the kernel count from 1, so the first carrier is the answer even if the point lies on
  // several cells.
  VyrListPtrVyrCell carriers;
  laidDown->GetDomain(1)->GetCell(1)->GetLyingOnCells(support, carriers);
  return carriers[1];
}

bool VyrFindTangentSurfaces(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrEdge* edge,
                            VyrSurface* (&surfaces)[2]) {
  VyrPointOnEdgeCurve *start = nullptr, *end = nullptr;
  edge->GetEndPoints(start, end);
  // On this early return the surfaces of the caller are left as they were.
  if (!edge->GetCurve() || !start || !end) return false;
  const std::unique_ptr<VyrCheckCurve> check(VyrCreateCheckCurve(factory, configuration, edge->GetCurve()));
  check->setOnlyTangentDiagnostic();
  check->SetEdgeCurveLimits(start, end);
  int flag = 0;
  return check->GetTangentDiagnostic(flag, surfaces[0], surfaces[1]);
}
