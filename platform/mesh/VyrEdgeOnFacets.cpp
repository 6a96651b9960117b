#include "VyrEdgeOnFacets.h"

#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCrvLimits.h"
#include "VyrCrvParam.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrMathConstants.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"

namespace {
constexpr double kMostLean = 0.2;  // sine, of a facet against the direction
constexpr int kMostFacets = 1000;  // on the way along a wall

VyrMathPoint GetMiddle(const VyrFace& facet) {
  VyrMathVector sum;
  const VyrListPtr<VyrEdge> edges = VyrCellsOf<VyrEdge>(&facet);
  for (const VyrEdge* const edge : edges) {
    sum = sum + (edge->GetStartVertex()->GetMathPoint() - VyrMathO) + (edge->GetEndVertex()->GetMathPoint() - VyrMathO);
  }
  return VyrMathO + sum * (0.5 / edges.Size());
}

VyrMathVector GetNormal(const VyrFace& facet) {
  VyrMathVector normal;
  facet.GetSurface()->EvalNormal(facet.GetSurface()->GetDefaultParam(), normal);
  return normal;
}
}  // namespace

bool VyrIsRoundFold(const VyrEdge& fold, VyrBody* body) {
  constexpr double kMostTurned = VyrPIBY4 + 0.01;  // meshes of round faces turn no more from facet to facet
  VyrListPtrVyrCell faces;
  fold.GetBoundedCells(body, faces);
  if (faces.Size() != 2) return false;
  VyrCrvParam middle;
  middle.SetParam(0.5, fold.GetLimits());
  return fold.EvalSharpness(nullptr, middle, static_cast<VyrFace*>(faces[1]), static_cast<VyrFace*>(faces[2])) <=
         kMostTurned;
}

VyrSight VyrEdgeOnFacets::GetSight(VyrFace* facet) {
  const auto [place, isNew] = known_.try_emplace(facet);
  if (isNew) place->second = FindSight(facet);
  return place->second;
}

VyrSight VyrEdgeOnFacets::FindSight(VyrFace* facet) const {
  if (!IsSteep(*facet) || !HasTurnedNeighbour(*facet)) return VyrSight::kWhole;
  const bool isOnWall = EndsSharply(facet, direction_) || EndsSharply(facet, -direction_);
  return isOnWall ? VyrSight::kNone : VyrSight::kInPassing;
}

bool VyrEdgeOnFacets::IsSteep(const VyrFace& facet) const {
  return std::abs(GetNormal(facet) * direction_) <= kMostLean;
}

// Null where there is none, or the two do not stand for one smooth face.
VyrFace* VyrEdgeOnFacets::GetFacetBehind(const VyrEdge& fold, const VyrFace* facet) const {
  if (!VyrIsRoundFold(fold, body_)) return nullptr;
  VyrListPtrVyrCell faces;
  fold.GetBoundedCells(body_, faces);
  return static_cast<VyrFace*>(faces[faces[1] == facet ? 2 : 1]);
}

// Seen along the direction, such a neighbour lies over or under the facet. A fold across the direction is an outline.
bool VyrEdgeOnFacets::HasTurnedNeighbour(VyrFace& facet) const {
  constexpr double kLeastAlong = 0.3;  // cosine, of a fold
  const double small = 1e-3 * facet.GetTolerance().GetResolution();
  const VyrMathPoint middle = GetMiddle(facet);
  const VyrListPtr<VyrEdge> folds = VyrCellsOf<VyrEdge>(&facet);
  int upright = 0, others = 0;
  for (const VyrEdge* const fold : folds) {
    const VyrMathPoint start = fold->GetStartVertex()->GetMathPoint();
    VyrMathVector along = fold->GetEndVertex()->GetMathPoint() - start;
    along.Normalize();
    if (std::abs(along * direction_) < kLeastAlong) continue;
    const VyrFace* const next = GetFacetBehind(*fold, &facet);
    VyrMathVector across = along ^ direction_;
    if (!next || across.Normalize() == 0) continue;
    const double here = (middle - start) * across, there = (GetMiddle(*next) - start) * across;
    if (std::abs(there) > small && here * there > 0) return true;
    ++(std::abs(there) <= small ? upright : others);
  }
  // Of two chords that meet one at the other end of the wall only the first one leans.
  return folds.Size() == 3 && upright > 0 && others == 0;
}

// Straight on from the facet, along the direction: at an edge, not in a rounding.
bool VyrEdgeOnFacets::EndsSharply(VyrFace* facet, VyrMathVector way) const {
  VyrMathPoint from = GetMiddle(*facet);
  const VyrEdge* entry = nullptr;
  for (int i = 0; i < kMostFacets; ++i) {
    if (!IsSteep(*facet)) return false;
    const VyrMathVector aside = GetNormal(*facet) ^ way;
    const VyrEdge* exit = nullptr;
    double farthest = 0;
    VyrMathPoint at;
    for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(facet)) {
      const VyrMathPoint a = edge->GetStartVertex()->GetMathPoint(), b = edge->GetEndVertex()->GetMathPoint();
      const double left = (a - from) * aside, right = (b - from) * aside;
      if (edge == entry || left * right > 0 || left == right) continue;
      const VyrMathPoint crossing = a + (b - a) * (left / (left - right));
      if (exit && (crossing - from) * way <= farthest) continue;
      exit = edge;
      farthest = (crossing - from) * way;
      at = crossing;
    }
    if (!exit) return false;
    facet = GetFacetBehind(*exit, facet);
    if (!facet) return true;
    entry = exit;
    from = at;
  }
  return false;
}
