#include "VyrFittingSides.h"

#include <algorithm>
#include <cmath>

#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrFaceLocator.h"
#include "VyrFaceTree.h"
#include "VyrHashTable.h"
#include "VyrMathConstants.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"

namespace {
// Corners of triangles that were made of a surface lie on it but for rounding. Where a cut has passed them, they lie
// beside it by up to the sag, and tell nothing of it.
constexpr double kShareOfResolution = 0.1;
constexpr double kRoomInSags = 4;

// Surfaces whose facets are strips from border to border. Two meshes of a ball have room between their corners anyhow.
bool HasStrips(const VyrSurface& surface) {
  return surface.IsATypeOf(VyrCylinder::kTypeId) || surface.IsATypeOf(VyrCone::kTypeId);
}
}  // namespace

// What lies on one face.
class VyrFittingSides::Reader {
public:
  Reader(VyrFittingSides& into, const VyrFace& face)
      : into_(into),
        face_(face),
        surface_(*face.GetSurface()),
        reach_(kShareOfResolution * face.GetTolerance().GetResolution()) {
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(&face)) {
      if (!edge->GetCurve() || edge->GetLimits().GetState() != 0) continue;
      border_.push_back({edge, {}});
      edge->GetBoundingBox(border_.back().box);
    }
  }

  void Read(const VyrListPtrVyrCell& triangles) {
    VyrCellHashTable seen;
    for (const VyrCell* const triangle : triangles) {
      for (VyrEdge* const side : VyrCellsOf<VyrEdge>(triangle)) {
        if (!seen.Insert(side)) continue;
        const VyrMathPoint start = side->GetStartVertex()->GetMathPoint(), end = side->GetEndVertex()->GetMathPoint();
        const bool isStartOn = GetDistance(start) <= reach_, isEndOn = GetDistance(end) <= reach_;
        if (isStartOn && isEndOn) AddSide(start, end);
        if (isStartOn && seen.Insert(side->GetStartVertex())) AddCorner(start);
        if (isEndOn && seen.Insert(side->GetEndVertex())) AddCorner(end);
      }
    }
  }

private:
  struct Border {
    const VyrEdge* edge;
    VyrMathBox box;
  };

  double GetDistance(const VyrMathPoint& point) const {
    VyrSurParam at;
    return surface_.GetParam(point, at) ? surface_.EvalPoint(at).DistanceTo(point) : VyrMathInfinite;
  }
  bool IsInside(const VyrMathPoint& point) const {
    VyrSurParam at;
    return surface_.GetParam(point, at) && VyrLocateInFace(&face_, at).position == -1;
  }

  void AddCorner(const VyrMathPoint& corner) {
    bool isOnBorder = false;
    for (const auto& [edge, box] : border_) {
      if (!box.IsIntersecting({corner, corner}, reach_)) continue;
      const VyrCrvParam foot = VyrFindFootOn(*edge, corner);
      if (edge->GetCurve()->EvalPoint(foot).DistanceTo(corner) > reach_) continue;
      into_.cuts_[edge].push_back(foot.GetParam());
      isOnBorder = true;
    }
    if (!isOnBorder && IsInside(corner)) into_.sides_[&face_].push_back({corner, corner});
  }

  // Parted where it passes the border.
  void AddSide(const VyrMathPoint& start, const VyrMathPoint& end) {
    const double distance = GetDistance(start + (end - start) * 0.5);
    if (distance > into_.room_) return;
    std::vector<double> stops{0, 1};
    const VyrMathBox box(start, end);
    for (const auto& [edge, around] : border_) {
      double at = 0;
      if (distance > reach_ || !box.IsIntersecting(around, reach_) || !FindCrossing(*edge, start, end, at)) continue;
      stops.push_back(at);
      into_.cuts_[edge].push_back(VyrFindFootOn(*edge, start + (end - start) * at).GetParam());
    }
    std::ranges::sort(stops);
    for (std::size_t i = 1; i < stops.size(); ++i) {
      const VyrMathPoint from = start + (end - start) * stops[i - 1], to = start + (end - start) * stops[i];
      if (IsInside(from + (to - from) * 0.5)) into_.sides_[&face_].push_back({from, to});
    }
  }

  // Newton's steps on the tangents of the edge.
  bool FindCrossing(const VyrEdge& edge, const VyrMathPoint& start, const VyrMathPoint& end, double& at) const {
    constexpr int kMostSteps = 8;
    constexpr double kLeastSine = 0.01;
    const VyrMathVector way = end - start;
    at = 0.5;
    for (int i = 0; i < kMostSteps; ++i) {
      VyrCrvEvalLocal place;
      edge.GetCurve()->EvalAt(VyrFindFootOn(edge, start + way * at).GetParam(), 1, place);
      const VyrMathVector across = way ^ place.d1;
      const double square = across.SquareNorm();
      if (square <= std::pow(kLeastSine, 2) * way.SquareNorm() * place.d1.SquareNorm()) return false;
      const double next = std::clamp(((place.point - start) ^ place.d1) * across / square, 0.0, 1.0);
      const bool isThere = std::abs(next - at) * way.Norm() <= 0.1 * reach_;
      at = next;
      if (isThere) break;
    }
    const double length = way.Norm(), fromEnd = std::min(at, 1 - at) * length;
    return fromEnd > reach_ && VyrGetDistanceFrom(edge, start + way * at) <= reach_;
  }

  VyrFittingSides& into_;
  const VyrFace& face_;
  const VyrSurface& surface_;
  const double reach_;
  std::vector<Border> border_;
};

VyrFittingSides::VyrFittingSides(const VyrBody& exact, const VyrBody& triangles, double sag)
    : room_(kRoomInSags * sag) {
  const auto own = VyrFaceTree::Get(VyrCellsOf<VyrFace>(&exact)),
             their = VyrFaceTree::Get(VyrCellsOf<VyrFace>(&triangles));
  std::vector<VyrListPtrVyrCell> near(own->GetNbFaces());
  own->GetTree().VisitPairs(their->GetTree(), exact.GetTolerance().GetResolution(), [&](int i, int k) {
    if (HasStrips(*own->GetFace(i)->GetSurface())) near[i].Append(their->GetFace(k));
    return true;
  });
  for (int i = 0; i < own->GetNbFaces(); ++i) {
    const VyrFace* const face = own->GetFace(i);
    if (near[i].Size() && VyrFaceBorder::Find(face)) Reader(*this, *face).Read(near[i]);
  }
  for (auto& [edge, cuts] : cuts_) std::ranges::sort(cuts);
}

const std::vector<double>& VyrFittingSides::GetCuts(const VyrEdge* edge) const {
  static const std::vector<double> none;
  const auto found = cuts_.find(edge);
  return found == cuts_.end() ? none : found->second;
}

const std::vector<VyrFittingSides::Side>& VyrFittingSides::GetSides(const VyrFace* face) const {
  static const std::vector<Side> none;
  const auto found = sides_.find(face);
  return found == sides_.end() ? none : found->second;
}
