#include "VyrCellCrossings.h"

#include <optional>

#include "VyrBody.h"
#include "VyrContactFinder.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrGeoFactory.h"
#include "VyrIntersectionPCrvPCrv.h"
#include "VyrMathBox.h"
#include "VyrPCurve.h"
#include "VyrTolerance.h"
#include "VyrTopOperator.h"
#include "VyrVertex.h"

namespace {

// How two uses of a face's border meet away from a vertex that both edges share.
std::optional<VyrCheckDiagnosis::Contact> FindContact(const VyrBorderUse& a, const VyrBorderUse& b) {
  if (a.edge == b.edge) return std::nullopt;
  VyrListPtrVyrCell common;
  a.edge->GetCommonCells(b.edge, common, 0);
  const std::unique_ptr<VyrIntersectionPCrvPCrv> crossing(
      VyrCreateIntersection(a.edge->GetFactory(), nullptr, a.pcurve, {a.start, a.end}, b.pcurve, {b.start, b.end}));
  crossing->Run();
  if (crossing->GetNumberOfCurves()) return VyrCheckDiagnosis::kCommonStretch;
  const double tolerance = 2 * std::max({a.edge->GetTolerance().GetResolution(), a.edge->GetCurve()->GetGap(),
                                         b.edge->GetCurve()->GetGap()});
  crossing->BeginningPoint();
  while (crossing->NextPoint()) {
    const VyrMathPoint point = crossing->GetMathPoint(1);
    const auto isAtVertex = [&](const VyrCell* vertex) {
      return static_cast<const VyrVertex*>(vertex)->GetMathPoint().DistanceTo(point) < tolerance;
    };
    if (std::none_of(common.begin(), common.end(), isAtVertex)) return VyrCheckDiagnosis::kCrossing;
  }
  return std::nullopt;
}

}  // namespace

bool VyrVisitBorderCrossings(VyrFace* face,
                             const std::function<bool(VyrEdge*, VyrEdge*, VyrCheckDiagnosis::Contact)>& visit) {
  const VyrFaceBorder& border = VyrFaceBorder::Get(face);
  const std::vector<VyrBorderUse>& uses = border.GetUses();
  for (int i = 0; i < static_cast<int>(uses.size()); ++i) {
    VyrMathBox box;
    if (!uses[i].edge || !uses[i].edge->GetBoundingBox(box)) continue;
    for (const int near : border.FindUsesNear(box, 0)) {
      if (near <= i || !uses[near].edge) continue;
      const auto contact = FindContact(uses[i], uses[near]);
      if (contact && visit(uses[i].edge, uses[near].edge, *contact)) return true;
    }
  }
  return false;
}

bool VyrDoFacesCross(VyrFace* a, VyrFace* b) {
  VyrGeoFactory* const factory = a->GetFactory();
  VyrBody* const found = factory->CreateBody();
  VyrContactFinder finder(found, nullptr);
  finder.SetOperand(0, a);
  finder.SetOperand(1, b);
  finder.Run();
  bool crosses = !finder.GetStrings().empty();
  VyrListPtrVyrCell common;
  a->GetCommonCells(b, common);
  for (VyrVertex* const vertex : finder.GetIsolatedVertices()) {
    VyrListPtrVyrCell supports;
    vertex->GetLyingOnCells(nullptr, supports);
    const auto isCommon = [&](const VyrCell* support) {
      return std::any_of(common.begin(), common.end(), [&](const VyrCell* cell) { return support->IsIn(cell); });
    };
    crosses = crosses || std::none_of(supports.begin(), supports.end(), isCommon);
    factory->Remove(vertex);
  }
  for (const VyrContactFinder::String& string : finder.GetStrings()) {
    for (VyrEdge* const edge : string.edges) factory->Remove(edge);
  }
  VyrTopOperator::CleanNewerUnused(found);  // curves of surfaces that cross beside the faces
  factory->Remove(found);
  return crosses;
}
