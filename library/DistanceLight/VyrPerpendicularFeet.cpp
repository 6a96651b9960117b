#include "VyrPerpendicularFeet.h"

#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrFace.h"
#include "VyrFaceLocator.h"
#include "VyrFaceTree.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

VyrPerpendicularFeet::VyrPerpendicularFeet(const VyrBody* body) : faces_(VyrFaceTree::Get(VyrCellsOf<VyrFace>(body))) {}

VyrPerpendicularFoot VyrPerpendicularFeet::Find(const VyrMathPoint& point) const {
  VyrPerpendicularFoot nearest;
  int first = 0;
  const auto isNear = [&](const VyrMathBox& box) { return box.DistanceTo(point) <= nearest.distance; };
  faces_->GetTree().Walk(isNear, [&](int i) {
    VyrFace* const face = faces_->GetFace(i);
    const VyrSurface* const surface = face->GetSurface();
    VyrPerpendicularFoot foot{face, {}, {}, 0.0};
    VyrMathVector normal;
    if (!surface || surface->GetParam(point, foot.at) == 0 || !surface->EvalNormal(foot.at, normal)) return;
    foot.point = surface->EvalPoint(foot.at);
    if (!face->GetLooseBox().IsContaining(foot.point, face->GetTolerance().GetResolution())) return;
    const VyrMathVector way = point - foot.point;
    foot.distance = way.Norm();
    // The nearest place of a bounded surface may lie on its end.
    const bool isPerpendicular = (way ^ normal).Norm() <= face->GetTolerance().GetResolution();
    // Of faces that share the place the first one counts.
    const bool isNearer = foot.distance < nearest.distance || (foot.distance == nearest.distance && i < first);
    if (!isPerpendicular || !isNearer || VyrLocateInFace(face, foot.at).position > 0) return;
    nearest = foot;
    first = i;
  });
  return nearest;
}
