#include "VyrPartingPlane.h"

#include <algorithm>
#include <array>
#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrMathBox.h"
#include "VyrMathCircle.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrNurbsSurface.h"
#include "VyrPlane.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"

namespace {

// How far something reaches along a direction.
struct Reach {
  double low = VyrMathInfinite, high = -VyrMathInfinite;

  void Add(double at) { low = std::min(low, at), high = std::max(high, at); }
};

struct Arc {
  VyrMathCircle circle;
  VyrMathVector middle;  // from the centre
  double least;          // what its places have in common with that: the products are no smaller

  Arc(const VyrMathCircle& whole, const VyrMathPoint& end, const VyrMathPoint& between)
      : circle(whole), middle(between - whole.GetCenter()), least((end - whole.GetCenter()) * middle) {}

  // What lies between its ends.
  void AddTo(Reach& reach, const VyrMathVector& way) const {
    const VyrMathVector normal = circle.GetPlane().GetNormal();
    VyrMathVector farthest = way - normal * (way * normal);
    if (farthest.Normalize() < VyrMathh2) return;  // all of it lies in one height
    farthest = farthest * circle.GetRadius();
    const double at = (circle.GetCenter() - VyrMathO) * way, height = farthest * way;
    if (farthest * middle >= least) reach.Add(at + height);
    if (farthest * middle <= -least) reach.Add(at - height);
  }
};

// What holds a face.
class Hull {
public:
  explicit Hull(const VyrFace& face) {
    const VyrSurface* const surface = face.GetSurface()->GetBasicSurface();
    const int type = surface->GetTypeId();
    if (const auto* const plane = dynamic_cast<const VyrPlane*>(surface)) normal_ = plane->GetMathPlane().GetNormal();
    // On these, straight lines lead from border to border.
    const bool isRuled = normal_ || type == VyrCylinder::kTypeId || type == VyrCone::kTypeId;
    if (const auto* const spline = dynamic_cast<const VyrNurbsSurface*>(surface); spline && AddPoles(*spline)) {
      AddBox(face, corners_);
      return;
    }
    const auto border = isRuled ? VyrFaceBorder::Get(&face) : nullptr;
    constexpr std::size_t kMostEdges = 16;
    if (!border || border->GetUses().size() > kMostEdges) {
      AddBox(face, points_);
      return;
    }
    for (const VyrBorderUse use : border->GetUses()) {
      if (use.edge) {
        AddEdge(*use.edge);
      } else {
        points_.push_back(use.vertex->GetMathPoint());  // it may be the apex of a cone
      }
    }
  }

  bool IsEmpty() const { return points_.empty(); }
  Reach GetReach(const VyrMathVector& way) const {
    Reach reach;
    if (normal_ && (*normal_ ^ way).Norm() < VyrMathh2) {
      reach.Add((points_.front() - VyrMathO) * way);
      return reach;
    }
    for (const VyrMathPoint& point : points_) reach.Add((point - VyrMathO) * way);
    for (const Arc& arc : arcs_) arc.AddTo(reach, way);
    if (!corners_.empty()) {
      Reach inBox;
      for (const VyrMathPoint& corner : corners_) inBox.Add((corner - VyrMathO) * way);
      reach = {std::max(reach.low, inBox.low), std::min(reach.high, inBox.high)};
    }
    return reach;
  }
  VyrMathPoint GetMiddle() const {
    VyrMathVector sum;
    for (const VyrMathPoint& point : points_) sum += point - VyrMathO;
    return VyrMathO + sum / static_cast<double>(points_.size());
  }
  // Normals of planes that may part it from a neighbour, to which `towards` leads: its own, and those along its sides.
  std::vector<VyrMathVector> GetPartingWays(const VyrMathVector& towards) const {
    std::vector<VyrMathVector> ways;
    if (normal_) ways.push_back(*normal_);
    for (const VyrMathVector& side : sides_) {
      ways.push_back(normal_ ? *normal_ ^ side : towards - side * (towards * side / side.SquareNorm()));
    }
    for (const Arc& arc : arcs_) {
      if (!normal_) ways.push_back(arc.circle.GetPlane().GetNormal());
    }
    return ways;
  }

private:
  // They hold the whole surface, as closely as its border where that is straight. False when there are too many.
  bool AddPoles(const VyrNurbsSurface& surface) {
    constexpr int kMostPoles = 256;
    const int countU = surface.GetNbPoles(1), countV = surface.GetNbPoles(2);
    if (countU * countV > kMostPoles) return false;
    for (int i = 1; i <= countU; ++i) {
      for (int j = 1; j <= countV; ++j) points_.push_back(surface.GetPole(i, j));
    }
    return true;
  }
  static void AddBox(const VyrCell& cell, std::vector<VyrMathPoint>& corners) {
    VyrMathBox box;
    VyrMathPoint low, high;
    cell.GetBoundingBox(box);
    if (!box.GetExtremities(low, high)) return;
    for (const double x : {low.GetX(), high.GetX()}) {
      for (const double y : {low.GetY(), high.GetY()}) {
        for (const double z : {low.GetZ(), high.GetZ()}) corners.emplace_back(x, y, z);
      }
    }
  }
  void AddEdge(const VyrEdge& edge) {
    const VyrEdgeCurve& curve = *edge.GetCurve();
    const std::unique_ptr<const VyrMathCurve> shape(curve.GetMathCurve());
    const auto* const circle = dynamic_cast<const VyrMathCircle*>(shape.get());
    if (!circle && !dynamic_cast<const VyrMathLine*>(shape.get())) return AddBox(edge, points_);
    const VyrCrvLimits limits = edge.GetLimits();
    const VyrMathPoint start = curve.EvalPoint(limits.GetLow()), end = curve.EvalPoint(limits.GetHigh());
    points_.push_back(start);
    points_.push_back(end);
    if (circle) {
      VyrCrvParam middle;
      middle.SetParam(0.5, limits);
      points_.push_back(curve.EvalPoint(middle));
      arcs_.emplace_back(*circle, end, points_.back());
    } else {
      sides_.push_back(end - start);
    }
  }

  std::optional<VyrMathVector> normal_;  // of a flat face
  std::vector<VyrMathVector> sides_;
  std::vector<VyrMathPoint> points_;
  std::vector<VyrMathPoint> corners_;  // of a box that holds a part of a spline surface, too
  std::vector<Arc> arcs_;
};

}  // namespace

struct VyrPartingPlane::Hulls {
  std::unordered_map<const VyrFace*, Hull> list;  // only looked up
};

VyrPartingPlane::VyrPartingPlane() : hulls_(std::make_unique<Hulls>()) {}
VyrPartingPlane::~VyrPartingPlane() = default;

bool VyrPartingPlane::Parts(const VyrFace& a, const VyrFace& b) {
  const double resolution = a.GetTolerance().GetResolution();
  constexpr std::size_t kMost = 1000;
  if (hulls_->list.size() > kMost) hulls_->list.clear();
  const std::array hulls = {&hulls_->list.try_emplace(&a, a).first->second,
                            &hulls_->list.try_emplace(&b, b).first->second};
  if (hulls[0]->IsEmpty() || hulls[1]->IsEmpty()) return false;
  const auto isBetween = [&](VyrMathVector way) {
    if (way.Normalize() == 0) return false;
    const Reach first = hulls[0]->GetReach(way), second = hulls[1]->GetReach(way);
    // Two that lie in the plane may cover each other there. Cuts bring corners into one place that lie apart by less
    // than the resolution: what reaches no farther through the plane only touches.
    return std::max(first.high, second.high) - std::min(first.low, second.low) > 2 * resolution &&
           (first.low >= second.high - resolution || second.low >= first.high - resolution);
  };
  if (isBetween({1, 0, 0}) || isBetween({0, 1, 0}) || isBetween({0, 0, 1})) return true;
  const VyrMathVector towards = hulls[1]->GetMiddle() - hulls[0]->GetMiddle();
  return std::ranges::any_of(hulls, [&](const Hull* hull) {
    const std::vector<VyrMathVector> ways = hull->GetPartingWays(towards);
    return std::ranges::any_of(ways, isBetween);
  });
}
