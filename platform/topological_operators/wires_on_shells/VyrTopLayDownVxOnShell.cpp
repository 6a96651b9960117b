/*
 * Lays vertices down on the nearest place of a support within a tolerance. For each source
 * FindPlace looks at the feet on the faces near it, then at the edges of these faces, and narrows
 * one common distance as it goes. Lay turns the place found into a new vertex with a domain of its
 * own in the target, links it to the support and reports where it came from. A source without a
 * place is passed over, with neither vertex nor report.
 */
#include "VyrTopLayDownVxOnShell.h"

#include "VyrBody.h"
#include "VyrDistanceMinPtCrv.h"
#include "VyrDistanceMinPtSur.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFaceLocator.h"
#include "VyrFaceTree.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrMacroPoint.h"
#include "VyrSurface.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"

VyrTopLayDownVxOnShell::VyrTopLayDownVxOnShell(VyrGeoFactory* factory, VyrTopData* data, VyrBody* vertices,
                                               VyrBody* support)
    : VyrTopLayOnShell(factory, data, vertices, support), tolerance_(factory->GetResolution()) {}

void VyrTopLayDownVxOnShell::SetTolerance(double tolerance) {
  // Written as a negation so that a value that is not a number is refused, too.
  if (!(tolerance > 0)) throw VyrKroInputError("LayDownToleranceNotPositive");
  tolerance_ = tolerance;
}

void VyrTopLayDownVxOnShell::Lay(VyrBody* target) {
  const std::shared_ptr<const VyrFaceTree> faces = VyrFaceTree::Get(GetFaces());
  for (VyrDomain* const domain : GetSources(0)) {
    auto* const source = static_cast<VyrVertex*>(domain->GetCell(1));
    VyrContactSide place;
    if (!FindPlace(source->GetMathPoint(), *faces, place)) continue;
    VyrVertex* const vertex = target->CreateVertex(GetFactory()->CreateMacroPoint());
    VyrLayVertexOn(vertex, place, false);
    VyrVertexInVolume* const made = target->CreateVertexDomain();
    made->AddCell(vertex);
    target->AddDomain(made);
    Report(vertex, source, place.GetCell());
  }
}

bool VyrTopLayDownVxOnShell::FindPlace(const VyrMathPoint& point, const VyrFaceTree& faces,
                                       VyrContactSide& place) const {
  // The extra tenth of the resolution lets in a foot exactly at the tolerance, as the comparison
  // below refuses equal distances.
  double nearest = tolerance_ + GetFactory()->GetResolution() / 10;
  VyrListPtrVyrCell edges;
  for (const int i : faces.GetTree().Find(VyrMathBox(point, point), tolerance_)) {
    VyrFace* const face = faces.GetFace(i);
    // Gathered for the second pass, which thus sees edges of faces near the point and no others.
    face->GetAllCells(edges, 1);
    const std::unique_ptr<VyrDistanceMinPtSur> feet(
        VyrCreateDistanceMin(GetFactory(), GetSoftwareConfiguration(), point, face->GetSurface()));
    VyrSurLimits limits;
    face->GetParamLimits(limits);
    feet->SetLimits(limits);
    feet->SetMaxDistance(nearest);
    feet->Run();
    feet->BeginningPoint();
    while (feet->NextPoint()) {
      const VyrFacePlace foot = VyrLocateInFace(face, feet->GetSurParam());
      if (foot.position == 1 || feet->GetDistance() >= nearest) continue;
      nearest = feet->GetDistance();
      place = {foot.vertex, foot.edge, foot.onEdge, face, feet->GetSurParam()};
    }
  }
  // Beside the faces their edges are nearer than any foot.
  for (VyrCell* const cell : edges) {
    auto* const edge = static_cast<VyrEdge*>(cell);
    const std::unique_ptr<VyrDistanceMinPtCrv> foot(
        VyrCreateDistanceMinLim(GetFactory(), GetSoftwareConfiguration(), point, edge->GetCurve(), edge->GetLimits()));
    // An edge must be nearer by a tenth of the resolution, or rounding could replace a foot on a
    // face, which also knows its face and surface parameter. With tolerance 0.01 and resolution
    // 0.001 and no foot so far, nearest is 0.0101 and an edge must be nearer than 0.01.
    if (!foot->HasSolution() || foot->GetDistance() >= nearest - GetFactory()->GetResolution() / 10) continue;
    nearest = foot->GetDistance();
    // Clears the face and its parameter, which belong to an earlier foot.
    place = {};
    place.edge = edge;
    place.onEdge = foot->GetCurveParam();
    for (VyrVertex* const end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      // A foot at the end of the edge is laid on the vertex there.
      if (end->GetMathPoint().DistanceTo(foot->GetMathPoint(1)) < GetFactory()->GetResolution()) place.vertex = end;
    }
  }
  return place.GetCell() != nullptr;
}

VyrTopLayDownVxOnShell* VyrCreateTopLayDownVxOnShell(VyrGeoFactory* factory, VyrTopData* data, VyrBody* vertices,
                                                     VyrBody* support) {
  // Gives null if the factory or one of the bodies is missing; the data is not checked. The caller
  // owns the operator.
  if (VyrIsMissing({factory, vertices, support})) return nullptr;
  return new VyrTopLayDownVxOnShell(factory, data, vertices, support);
}
