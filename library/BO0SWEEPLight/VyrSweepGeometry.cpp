/*
 * Gives the cells of a sweep their geometry once they exist, and can check the result for folds.
 * GeoExtrude walks the grids of pairs, indexed by the dimensions of the center cell and the
 * profile cell, from faces down to vertices, because a lower cell is made from the results of the
 * cells it bounds. For a pair, one step makes the VyrSweepGeo2 and a later one puts its result on
 * the cell. BindEdge comes last, since it reads the results of the vertices and faces around an
 * edge. ForPairs runs these steps and collects the pairs that fail.
 */
#include "VyrBody.h"
#include "VyrBoundedIterator.h"
#include "VyrCellCrossings.h"
#include "VyrDomain.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrHostedRun.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"
#include "VyrSweepBasic.h"
#include "VyrVertex.h"
#include "VyrWithReason.h"

namespace {

// What the input cells of a pair have in common with those of a pair that it bounds.
VyrGeometry* GetShared(const VyrSweepBRepCell& pair, const VyrSweepBRepCell& upper) {
  // The profile is compared first because both cells may differ: a vertex that stands still has
  // one pair, with center vertex 0, though it bounds edges made at other center vertices.
  const VyrCell* const profile = pair.GetProfSpec()->GetCell();
  if (upper.GetProfSpec()->GetCell() != profile) return profile->GetLink(upper.GetProfSpec()->GetCell());
  return pair.GetCntSpec()->GetCell()->GetLink(upper.GetCntSpec()->GetCell());
}

// Surfaces report what they cannot be made of in their own words.
std::unique_ptr<VyrError> ForCaller(const VyrError& error) {
  // An input error that is not a VyrTopOpInError is wrapped as error 10 with its message id as the
  // reason; any other is cloned unchanged.
  const bool isOurs = !error.IsAKindOf("VyrKroInputError") || error.IsAKindOf("VyrTopOpInError");
  if (isOurs) return error.Clone();
  return VyrWithReason(VyrTopOpInError(10, "TopOpInInvalidGeometry"), error.GetMsgId()).Clone();
}

// The face's normal in the middle of one of its edges, turned so that the face lies to the left of the edge.
VyrMathVector GetNormalBeside(const VyrFace& face, const VyrEdge& edge) {
  const short side = edge.GetSideInFace(&face);
  VyrCrvParam start, end, middle;
  const VyrPCurve* const pcurve = edge.GetPCurve(&face, side, nullptr, &start, &end);
  middle.SetParam(0.5, start, end);
  VyrMathVector normal;
  return face.EvalNormal(pcurve->EvalSurParam(middle), normal) ? normal * side : VyrMathVector();
}

bool AreOnOneSurface(const VyrFace* first, const VyrFace* second) {
  return first && second && first->GetSurface()->IsSameSurface(second->GetSurface());
}

// Faces on one surface lie on both sides of the edge between them.
void RequireSides(VyrCell* first, VyrCell* between, VyrCell* second) {
  const auto *const one = static_cast<VyrFace*>(first), *const other = static_cast<VyrFace*>(second);
  if (!between || !AreOnOneSurface(one, other)) return;
  const auto& edge = static_cast<const VyrEdge&>(*between);
  // With one normal n for both faces, sides 1 and -1 give n * -n, which is negative and passes.
  // Two faces on the same side give n * n, which is positive: they cover each other.
  if (GetNormalBeside(*one, edge) * GetNormalBeside(*other, edge) > 0)
    throw VyrWithReason(VyrTopOpInError(10, "TopOpInInvalidGeometry"),
                        "the profile folds back on itself along the sweep");
}

// A vertex that stands still has no sides: there it depends on how far the faces reach round it.
void RequireNoOverlap(VyrCell* first, VyrCell* second) {
  auto *const one = static_cast<VyrFace*>(first), *const other = static_cast<VyrFace*>(second);
  if (AreOnOneSurface(one, other) && VyrDoFacesCross(one, other))
    throw VyrWithReason(VyrTopOpInError(10, "TopOpInInvalidGeometry"),
                        "parts of the result that meet on the axis would pass through each other");
}

// Edges of a wire that follow each other, with what they share.
template <typename Action>
void ForJoints(const VyrBody& body, const Action& act) {
  for (VyrDomain* const domain : VyrDomainsOf(&body)) {
    const VyrDomain& wire = *domain;
    if (wire.GetDimension() != 1 || wire.GetNbCells() < 2) continue;
    // The modulo leads from the last cell back to the first: of 4 cells, k = 4 gives 4 % 4 + 1 =
    // 1. In an open wire of three or more cells those two share no vertex, so act is not called
    // for them.
    for (int k = 1; k <= wire.GetNbCells(); ++k) {
      const VyrCell *const before = wire.GetCell(k), *const after = wire.GetCell(k % wire.GetNbCells() + 1);
      VyrListPtrVyrCell joints;
      before->GetCommonCells(after, joints, 0);
      for (VyrCell* const joint : joints) act(before, joint, after);
    }
  }
}

}  // namespace

void VyrSweepBasic::GetCenterEdgeLimits(const VyrEdge* edge, VyrCrvLimits& limits) const {
  limits = edge->GetLimits();
}

bool VyrSweepBasic::IsAtCorner(const VyrSweepBRepCell& pair) const {
  const VyrCell* const center = pair.GetCntSpec()->GetCell();
  return center->GetDimension() == 0 && !IsCenterVertexC1(static_cast<const VyrVertex*>(center));
}

// The first error is thrown when the grid is done, or at once.
template <typename Step>
void VyrSweepBasic::ForPairs(VyrSweepBRep& grid, const Step& step) {
  std::unique_ptr<VyrError> first;
  for (int i = 0; i < grid.GetNbOfCell(); ++i) {
    VyrSweepBRepCell* const pair = grid.GetBCell(i);
    if (!pair || !pair->GetBCell()) continue;
    VyrHostedRun::Ask();
    try {
      step(pair);
    } catch (const VyrError& error) {
      // Noted before the choice to stop, so the list names the failing pair in both modes.
      failedPairs_.emplace_back(pair->GetCntSpec()->GetCell(), GetGiven(pair->GetProfSpec()->GetCell()));
      if (!first) first = ForCaller(error);
      if (!triesAll_) break;
    }
  }
  // Raised after the loop, so the later grids of GeoExtrude are not begun on incomplete results.
  if (first) first->Raise();
}

// Surfaces first, then the edges on them, then the vertices at their ends.
void VyrSweepBasic::GeoExtrude() {
  SetCenter();
  failedPairs_.clear();
  const auto& grids = GetSection().grids;
  // Read as {center dimension, profile dimension}: {1, 1} and {0, 2} are faces, {1, 0} and {0, 1}
  // edges, {0, 0} vertices.
  constexpr int kOrder[][2] = {{1, 1}, {0, 2}, {1, 0}, {0, 1}, {0, 0}};
  for (const auto& [c, p] : kOrder) {
    ForPairs(*grids[c][p], [&](VyrSweepBRepCell* pair) { GeoExtrude(pair); });
    const bool isLate = c == 0 && p == 1;
    ForPairs(*grids[c][p], [&](VyrSweepBRepCell* pair) {
      // Profile edges at a corner of the center wait until the vertices are done. The pass after
      // this loop gives them their geometry, and GeoExtrudeLate skips the edges that already have
      // it.
      if (!isLate || !IsAtCorner(*pair)) GeoExtrudeLate(pair);
    });
  }
  ForPairs(*grids[0][1], [&](VyrSweepBRepCell* pair) { GeoExtrudeLate(pair); });
  for (VyrSweepBRep* const grid : {grids[1][0].get(), grids[0][1].get()}) {
    ForPairs(*grid, [&](const VyrSweepBRepCell* pair) { BindEdge(*pair); });
  }
}

void VyrSweepBasic::GeoExtrude(VyrSweepBRepCell* pair) {
  VyrCell *const center = pair->GetCntSpec()->GetCell(), *const profile = pair->GetProfSpec()->GetCell();
  VyrListPtrVyrSweepGeo2 neighbours;
  VyrListPtrVyrGeometry shared;
  VyrRawCollint orientations;
  VyrBoundedIterator bounded(pair->GetBCell(), nullptr);
  short side = 1;
  while (const VyrCell* const upper = bounded.Next(&side)) {
    // The pair of the upper cell must have been extruded already, as its result goes into Init.
    const VyrSweepBRepCell* const neighbour = GetBrepCell(upper);
    neighbours.Append(neighbour->GetExtrude());
    shared.Append(GetShared(*pair, *neighbour));
    orientations.Append(side * upper->GetGeometryOrientation());
  }
  VyrCrvLimits ofProfile, ofCenter;
  if (profile->GetDimension() == 1) ofProfile = static_cast<const VyrEdge*>(profile)->GetLimits();
  if (center->GetDimension() == 1) GetCenterEdgeLimits(static_cast<const VyrEdge*>(center), ofCenter);
  auto geometry = std::make_unique<VyrSweepGeo2>();
  geometry->Init(profile->GetGeometry(), ofProfile, center->GetGeometry(), ofCenter, neighbours, shared, orientations,
                 !IsAtCorner(*pair), definition_.get());
  pair->SetExtrude(std::move(geometry));
}

void VyrSweepBasic::GeoExtrudeLate(VyrSweepBRepCell* pair) {
  VyrCell* const cell = pair->GetBCell();
  if (cell->GetGeometry()) return;
  short ofCenter = 1, ofProfile = 1;
  pair->GetCntSpec()->GetCell()->GetGeometry(&ofCenter);
  pair->GetProfSpec()->GetCell()->GetGeometry(&ofProfile);
  const int sense = pair->GetExtrude()->IsOrientationChanged() ? -1 : 1;
  // A center orientation of -1, a profile orientation of 1 and a changed sense of -1 multiply to
  // 1.
  cell->SetGeometry(pair->GetExtrude()->GetResult(), static_cast<short>(ofCenter * ofProfile * sense));
}

// Gives an edge its own points at its vertices and its p-curves on its faces.
void VyrSweepBasic::BindEdge(const VyrSweepBRepCell& pair) const {
  auto* const edge = static_cast<VyrEdge*>(pair.GetBCell());
  // Side 1 stands for the start of the edge, -1 for its end. An end without a vertex is skipped.
  for (const short side : {1, -1}) {
    VyrVertex* const end = side == 1 ? edge->GetStartVertex() : edge->GetEndVertex();
    if (!end) continue;
    auto* const point =
        dynamic_cast<VyrPointOnEdgeCurve*>(GetBrepCell(end)->GetExtrude()->GetResult(pair.GetExtrude()));
    if (!point) ThrowIntBadGeometry();
    end->SetPointOnEdge(edge, point, side);
  }
  VyrBoundedIterator faces(edge, nullptr);
  short side = 1;
  while (VyrCell* const cell = faces.Next(&side)) {
    auto* const face = static_cast<VyrFace*>(cell);
    VyrGeometry* link = pair.GetExtrude()->GetResult(GetBrepCell(face)->GetExtrude());
    // Without a p-curve from the extruder, the curve itself is asked for one on the surface; if
    // that fails too, the geometry is bad.
    if (!link) link = edge->GetCurve()->GetPCurve(face->GetSurface());
    auto* const pcurve = dynamic_cast<VyrPCurve*>(link);
    if (!pcurve) ThrowIntBadGeometry();
    edge->SetPCurve(face, pcurve, side);
  }
}

// A wire that turns back within the surface that it sweeps would cover it twice, and so would a path.
void VyrSweepBasic::RequireNoFolds() const {
  VyrListPtrVyrCell edges;
  profile_->GetAllCells(edges, 1);
  ForJoints(*center_, [&](const VyrCell* before, const VyrCell* corner, const VyrCell* after) {
    for (const VyrCell* const edge : edges) {
      RequireSides(GetImage(before, edge), GetImage(corner, edge), GetImage(after, edge));
    }
  });
  ForJoints(*profile_, [&](const VyrCell* before, VyrCell* joint, const VyrCell* after) {
    for (VyrDomain* const domain : VyrDomainsOf(center_)) {
      const VyrDomain& path = *domain;
      if (FindStanding(joint)) {
        // No edge lies between the faces here, so faces from different steps are compared too: a
        // path of 3 cells gives 9 checks.
        for (int k = 1; k <= path.GetNbCells(); ++k) {
          for (int m = 1; m <= path.GetNbCells(); ++m) {
            RequireNoOverlap(GetImage(path.GetCell(k), before), GetImage(path.GetCell(m), after));
          }
        }
        continue;
      }
      for (int k = 1; k <= path.GetNbCells(); ++k) {
        const VyrCell* const step = path.GetCell(k);
        RequireSides(GetImage(step, before), GetImage(step, joint), GetImage(step, after));
      }
    }
  });
}
