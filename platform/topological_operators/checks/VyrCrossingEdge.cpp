#include "VyrCrossingEdge.h"

#include <algorithm>
#include <array>

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrFaceLocator.h"
#include "VyrMathBox.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

namespace {

// The side of the surface on which a face first gets farther from it than `depth`, on its way from an edge; 0 where it
// ends before.
int FindSide(const VyrFace& face, const VyrSurface& surface, const VyrMathPoint& from, const VyrMathVector& way,
             double depth) {
  constexpr double kGrowth = 1.5;
  VyrMathBox box;
  face.GetBoundingBox(box);
  const double longest = box.GetSize().Norm();
  for (double step = 2 * depth; step < longest; step *= kGrowth) {
    VyrSurParam at, beside;
    VyrMathVector normal;
    if (face.GetSurface()->GetParam(from + way * step, at) == 0 || VyrLocateInFace(&face, at).position != -1) return 0;
    const VyrMathPoint place = face.GetSurface()->EvalPoint(at);
    if (surface.GetParam(place, beside) == 0 || !surface.EvalNormal(beside, normal)) return 0;
    const VyrMathVector apart = place - surface.EvalPoint(beside);
    if (apart.Norm() > depth) return apart * normal < 0 ? -1 : 1;
  }
  return 0;
}

// The face lies to one side of its edge.
int FindSideBeside(const VyrFace& face, const VyrSurface& surface, const VyrMathPoint& from, const VyrMathVector& along,
                   double depth) {
  VyrSurParam foot;
  VyrMathVector normal;
  if (face.GetSurface()->GetParam(from, foot) == 0 || !face.EvalNormal(foot, normal)) return 0;
  VyrMathVector across = normal ^ along;
  if (across.Normalize() == 0) return 0;
  const int side = FindSide(face, surface, from, across, depth);
  return side != 0 ? side : FindSide(face, surface, from, -across, depth);
}

// How far faces may lie beside each other's places: as far as their gaps add up to.
double GetRoom(const VyrFace& face, const VyrListPtrVyrCell& beside) {
  double gap = VyrFaceBorder::Get(&face)->GetGap();
  for (const VyrCell* const other : beside) {
    gap = std::max(gap, VyrFaceBorder::Get(static_cast<const VyrFace*>(other))->GetGap());
  }
  return 2 * (gap + face.GetTolerance().GetResolution());
}

bool LiesOn(VyrEdge& edge, const VyrFace& face) {
  VyrListPtrVyrCell supports;
  edge.GetLyingOnCells(nullptr, supports);
  return std::ranges::find(supports, &face) != supports.end();
}

}  // namespace

bool VyrLeadsThrough(VyrEdge& edge, const VyrFace& face, const VyrBody& body) {
  const VyrSurface& surface = *face.GetSurface();
  const double reach = 2 * edge.GetTolerance().GetResolution();
  VyrMathBox box;
  face.GetBoundingBox(box);
  VyrCrvParam at;
  VyrSurParam foot;
  VyrMathPoint place;
  const auto evaluate = [&](double ratio) {
    at.SetParam(ratio, edge.GetLimits());
    place = edge.GetCurve()->EvalPoint(at);
  };
  const auto comesNear = [&](double ratio) {
    evaluate(ratio);
    return box.IsContaining(place, reach);
  };
  const auto liesOnSurface = [&](double ratio) {
    evaluate(ratio);
    return surface.GetParam(place, foot) != 0 && surface.EvalPoint(foot).DistanceTo(place) < reach;
  };
  // Nearly all edges of neighbours are told by this: it takes long to find a place on a free surface.
  constexpr std::array kRatios{0.5, 0.1, 0.3, 0.7, 0.9};
  if (std::ranges::none_of(kRatios, comesNear) || !liesOnSurface(0.5)) return false;

  VyrListPtrVyrCell beside;
  edge.GetBoundedCells(&body, beside);
  if (beside.Size() != 2 || LiesOn(edge, face)) return false;  // where it was laid on the face it may pass
  const double room = GetRoom(face, beside);
  return std::ranges::any_of(kRatios, [&](double ratio) {
    if (!comesNear(ratio) || !liesOnSurface(ratio)) return false;
    if (VyrLocateInFace(&face, foot, room).position != -1) return false;
    const VyrMathVector along = edge.GetCurve()->EvalFirstDerivative(at);
    const auto findSide = [&](int i) {
      return FindSideBeside(static_cast<const VyrFace&>(*beside[i]), surface, place, along, room);
    };
    return findSide(1) * findSide(2) == -1;
  });
}
