#include "VyrCrossingDepth.h"

#include <algorithm>
#include <array>

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceLocator.h"
#include "VyrMathBox.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

namespace {

// On the way from a place of the crossing the face ends or comes back before it is too deep beside the other surface.
bool StaysWithin(const VyrFace& face, const VyrSurface& other, const VyrMathPoint& from, const VyrMathVector& way,
                 double depth) {
  constexpr double kGrowth = 1.3, kNothing = 0.1;
  VyrMathBox box;
  face.GetBoundingBox(box);
  const double longest = box.GetSize().Norm(), nothing = kNothing * face.GetTolerance().GetResolution();
  int side = 0;
  for (double step = kNothing * depth; step < longest; step *= kGrowth) {
    VyrSurParam at, beside;
    VyrMathVector normal;
    if (face.GetSurface()->GetParam(from + way * step, at) == 0) return false;
    if (VyrLocateInFace(&face, at).position != -1) return true;
    const VyrMathPoint place = face.GetSurface()->EvalPoint(at);
    if (other.GetParam(place, beside) == 0 || !other.EvalNormal(beside, normal)) return false;
    const VyrMathVector apart = place - other.EvalPoint(beside);
    const double distance = apart.Norm();
    if (distance > depth) return false;
    if (distance < nothing) continue;
    const int now = apart * normal < 0 ? -1 : 1;
    if (side * now < 0) return true;
    side = now;
  }
  return false;
}

}  // namespace

bool VyrCrossWithin(const VyrFace& a, const VyrFace& b, const VyrBody& crossings, double depth) {
  VyrListPtrVyrCell edges;
  crossings.GetAllCells(edges, 1);
  const auto endsSoon = [&](const VyrEdge& edge, double ratio) {
    VyrCrvParam at;
    at.SetParam(ratio, edge.GetLimits());
    const VyrMathPoint from = edge.GetCurve()->EvalPoint(at);
    VyrMathVector along = edge.GetCurve()->EvalFirstDerivative(at);
    along.Normalize();
    const auto endsBeside = [&](const VyrFace& face, const VyrFace& other) {
      VyrSurParam foot;
      VyrMathVector normal;
      if (face.GetSurface()->GetParam(from, foot) == 0 || !face.EvalNormal(foot, normal)) return false;
      const VyrMathVector across = normal ^ along;
      return StaysWithin(face, *other.GetSurface(), from, across, depth) ||
             StaysWithin(face, *other.GetSurface(), from, -across, depth);
    };
    return endsBeside(a, b) || endsBeside(b, a);
  };
  return std::ranges::all_of(edges, [&](const VyrCell* edge) {
    return std::ranges::all_of(std::array{0.1, 0.5, 0.9},
                               [&](double ratio) { return endsSoon(static_cast<const VyrEdge&>(*edge), ratio); });
  });
}
