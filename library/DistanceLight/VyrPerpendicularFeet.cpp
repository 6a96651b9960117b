#include "VyrPerpendicularFeet.h"

#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrFace.h"
#include "VyrFaceLocator.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

VyrPerpendicularFeet::VyrPerpendicularFeet(const VyrBody* body) {
  for (VyrFace* const face : VyrCellsOf<VyrFace>(body)) {
    VyrMathBox box;
    if (face->GetSurface() && face->GetBoundingBox(box)) entries_.push_back({face, box});
  }
}

VyrPerpendicularFoot VyrPerpendicularFeet::Find(const VyrMathPoint& point) const {
  VyrPerpendicularFoot nearest;
  for (const auto& [face, box] : entries_) {
    if (box.DistanceTo(point) >= nearest.distance) continue;
    const VyrSurface* const surface = face->GetSurface();
    VyrPerpendicularFoot foot{face, {}, {}, 0.0};
    VyrMathVector normal;
    if (surface->GetParam(point, foot.at) == 0 || !surface->EvalNormal(foot.at, normal)) continue;
    foot.point = surface->EvalPoint(foot.at);
    const VyrMathVector way = point - foot.point;
    foot.distance = way.Norm();
    // The nearest place of a bounded surface may lie on its end.
    const bool isPerpendicular = (way ^ normal).Norm() <= face->GetTolerance().GetResolution();
    if (isPerpendicular && foot.distance < nearest.distance && VyrLocateInFace(face, foot.at).position <= 0) {
      nearest = foot;
    }
  }
  return nearest;
}
