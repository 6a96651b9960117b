#include "VyrBody.h"
#include "VyrBoundedIterator.h"
#include "VyrCellCrossings.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"
#include "VyrSweepBasic.h"
#include "VyrVertex.h"

namespace {

// What the input cells of a pair have in common with those of a pair that it bounds.
VyrGeometry* GetShared(const VyrSweepBRepCell& pair, const VyrSweepBRepCell& upper) {
  const VyrCell* const profile = pair.GetProfSpec()->GetCell();
  if (upper.GetProfSpec()->GetCell() != profile) return profile->GetLink(upper.GetProfSpec()->GetCell());
  return pair.GetCntSpec()->GetCell()->GetLink(upper.GetCntSpec()->GetCell());
}

VyrCrvLimits GetRange(const VyrCell* cell) {
  return cell->GetDimension() == 1 ? static_cast<const VyrEdge*>(cell)->GetLimits() : VyrCrvLimits();
}

// Surfaces report what they cannot be made of in their own words.
std::unique_ptr<VyrError> ForCaller(const VyrError& error) {
  const bool isOurs = !error.IsAKindOf("VyrKroInputError") || error.IsAKindOf("VyrTopOpInError");
  return isOurs ? error.Clone() : std::make_unique<VyrTopOpInError>(10, "TopOpInInvalidGeometry");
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

}  // namespace

// Surfaces first, then the edges on them, then the vertices at their ends.
void VyrSweepBasic::GeoExtrude() {
  failedPairs_.clear();
  constexpr int kOrder[][2] = {{1, 1}, {0, 2}, {1, 0}, {0, 1}, {0, 0}};
  for (const auto& [c, p] : kOrder) {
    std::unique_ptr<VyrError> first;
    for (int i = 0; i < grids_[c][p]->GetNbOfCell(); ++i) {
      VyrSweepBRepCell* const pair = grids_[c][p]->GetBCell(i);
      if (!pair || !pair->GetBCell()) continue;
      try {
        GeoExtrude(*pair);
      } catch (const VyrError& error) {
        failedPairs_.emplace_back(pair->GetCntSpec()->GetCell(), GetGiven(pair->GetProfSpec()->GetCell()));
        if (!first) first = ForCaller(error);
        if (!triesAll_) break;
      }
    }
    if (first) first->Raise();
  }
  for (const auto& grid : {grids_[1][0].get(), grids_[0][1].get()}) {
    for (int i = 0; i < grid->GetNbOfCell(); ++i) {
      const VyrSweepBRepCell* const pair = grid->GetBCell(i);
      if (pair && pair->GetBCell()) BindEdge(*pair);
    }
  }
}

void VyrSweepBasic::GeoExtrude(VyrSweepBRepCell& pair) const {
  VyrCell *const center = pair.GetCntSpec()->GetCell(), *const profile = pair.GetProfSpec()->GetCell();
  VyrListPtrVyrSweepGeo2 neighbours;
  VyrListPtrVyrGeometry shared;
  VyrRawCollint orientations;
  VyrBoundedIterator bounded(pair.GetBCell(), nullptr);
  short side = 1;
  while (const VyrCell* const upper = bounded.Next(&side)) {
    const VyrSweepBRepCell* const neighbour = GetBrepCell(upper);
    neighbours.Append(neighbour->GetExtrude());
    shared.Append(GetShared(pair, *neighbour));
    orientations.Append(side * upper->GetGeometryOrientation());
  }
  short ofCenter = 1, ofProfile = 1;
  VyrGeometry *const path = center->GetGeometry(&ofCenter), *const swept = profile->GetGeometry(&ofProfile);
  auto geometry = std::make_unique<VyrSweepGeo2>();
  geometry->Init(swept, GetRange(profile), path, GetRange(center), neighbours, shared, orientations, definition_.get());
  const int sense = geometry->IsOrientationChanged() ? -1 : 1;
  pair.GetBCell()->SetGeometry(geometry->GetResult(), static_cast<short>(ofCenter * ofProfile * sense));
  pair.SetExtrude(std::move(geometry));
}

// Gives an edge its own points at its vertices and its p-curves on its faces.
void VyrSweepBasic::BindEdge(const VyrSweepBRepCell& pair) const {
  auto* const edge = static_cast<VyrEdge*>(pair.GetBCell());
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
    if (!link) link = edge->GetCurve()->GetPCurve(face->GetSurface());
    auto* const pcurve = dynamic_cast<VyrPCurve*>(link);
    if (!pcurve) ThrowIntBadGeometry();
    edge->SetPCurve(face, pcurve, side);
  }
}

// A wire that turns back within the surface that it sweeps would cover it twice.
void VyrSweepBasic::RequireNoFolds() const {
  for (int i = 1; i <= profile_->GetNbDomains(); ++i) {
    const VyrDomain& wire = *profile_->GetDomain(i);
    if (wire.GetDimension() != 1 || wire.GetNbCells() < 2) continue;
    for (int k = 1; k <= wire.GetNbCells(); ++k) {
      const VyrCell *const before = wire.GetCell(k), *const after = wire.GetCell(k % wire.GetNbCells() + 1);
      VyrListPtrVyrCell joints;
      before->GetCommonCells(after, joints, 0);
      for (VyrCell* const joint : joints) {
        if (IsFold(before, joint, after)) throw VyrTopOpInError(10, "TopOpInInvalidGeometry");
      }
    }
  }
}

// The faces of two edges lie on one surface, and on the same side of what their common vertex sweeps. A vertex that
// stands still has no sides: there it depends on how far the faces reach round it.
bool VyrSweepBasic::IsFold(const VyrCell* before, VyrCell* vertex, const VyrCell* after) const {
  const VyrDomain& path = *center_->GetDomain(1);
  const auto getImage = [&](int step, const VyrCell* cell) {
    return GetBrepCell(GetCenter(path.GetCell(step)), GetProfile(cell))->GetBCell();
  };
  auto *const first = static_cast<VyrFace*>(getImage(1, before)), *const second =
                                                                      static_cast<VyrFace*>(getImage(1, after));
  if (!first || !second || !first->GetSurface()->IsSameSurface(second->GetSurface())) return false;
  if (FindStanding(vertex)) return VyrDoFacesCross(first, static_cast<VyrFace*>(getImage(path.GetNbCells(), after)));
  const auto& between = static_cast<const VyrEdge&>(*getImage(1, vertex));
  return GetNormalBeside(*first, between) * GetNormalBeside(*second, between) > 0;
}
