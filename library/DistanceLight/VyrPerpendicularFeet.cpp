#include "VyrPerpendicularFeet.h"

#include <algorithm>
#include <optional>

#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrFace.h"
#include "VyrFaceLocator.h"
#include "VyrFaceTree.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

VyrPerpendicularFeet::VyrPerpendicularFeet(const VyrBody* body)
    : faces_(VyrFaceTree::Get(VyrCellsOf<VyrFace>(body))), edges_(body) {}

namespace {

// No face when the point does not stand on it.
VyrPerpendicularFoot FindOn(VyrFace* face, const VyrMathPoint& point, double most) {
  const VyrSurface* const surface = face->GetSurface();
  const double resolution = face->GetTolerance().GetResolution();
  VyrPerpendicularFoot foot{face, {}, {}, 0.0};
  if (!surface || surface->GetParam(point, foot.at) == 0) return {};
  foot.point = surface->EvalPoint(foot.at);
  if (!face->GetLooseBox().IsContaining(foot.point, resolution)) return {};
  const VyrMathVector way = point - foot.point;
  foot.distance = way.Norm();
  // The nearest place of a bounded surface may lie on its end. A cone's tip has no normal, and is seen from itself
  // only.
  VyrMathVector normal;
  const double aside = surface->EvalNormal(foot.at, normal) ? (way ^ normal).Norm() : foot.distance;
  if (aside > resolution || foot.distance > most) return {};
  return VyrLocateInFace(face, foot.at).position > 0 ? VyrPerpendicularFoot() : foot;
}

}  // namespace

VyrPerpendicularFoot VyrPerpendicularFeet::Find(const VyrMathPoint& point) const {
  constexpr int kFew = 4;
  constexpr double kAside = 3;  // in resolutions: more than a foot may lie beside the box of its face
  if (!faces_->GetNbFaces()) return {};
  const double resolution = faces_->GetFace(0)->GetTolerance().GetResolution();
  VyrPerpendicularFoot nearest;
  double reach = VyrMathInfinite;
  std::optional<double> toEdges;
  int asked = 0, first = 0;
  faces_->GetTree().VisitNearest(point, [&](int i, double squaredDistance) {
    // No foot counts beyond the nearest edge: a point that has none does not ask all faces.
    if (++asked == kFew) {
      toEdges = edges_.FindWay(point).length;
      reach = std::min(reach, *toEdges + kAside * resolution);
    }
    if (squaredDistance > reach * reach) return false;
    const VyrPerpendicularFoot foot = FindOn(faces_->GetFace(i), point, reach);
    // Of faces that share the place the first one counts.
    if (!foot.face || (foot.distance == nearest.distance && i > first)) return true;
    nearest = foot;
    reach = foot.distance;
    first = i;
    return true;
  });
  if (!nearest.face) return {};
  const double within = nearest.distance - resolution;
  if (!toEdges) toEdges = edges_.FindWay(point, within).length;
  return *toEdges < within ? VyrPerpendicularFoot() : nearest;
}

std::vector<VyrPerpendicularFoot> VyrPerpendicularFeet::FindAt(const VyrMathPoint& point) const {
  std::vector<VyrPerpendicularFoot> feet;
  if (!faces_->GetNbFaces()) return feet;
  const double resolution = faces_->GetFace(0)->GetTolerance().GetResolution();
  const auto isNear = [&](const VyrMathBox& box) { return box.DistanceTo(point) <= resolution; };
  faces_->GetTree().Walk(isNear, [&](int i) {
    const VyrPerpendicularFoot foot = FindOn(faces_->GetFace(i), point, resolution);
    if (foot.face) feet.push_back(foot);
  });
  return feet;
}
