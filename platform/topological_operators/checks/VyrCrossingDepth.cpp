/*
 * Tells whether two faces pass through each other no deeper than a given depth along the edges of
 * a body of crossings. At three places on each edge it steps away across the edge, both ways on
 * either face, and measures how far that face gets from the other one's surface. One face that
 * stays shallow is enough at a place, but each place on each edge has to pass.
 */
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

// Differs from the sides -1 and 1 and from 0, so a walk that could not be judged is never taken
// for one that ended early.
constexpr int kUnknownSide = 2;

// On which side of the other surface the face gets too deep on the way from a place of the crossing; 0 where it ends or
// comes back before.
int FindSideBeyond(const VyrFace& face, const VyrSurface& other, const VyrMathPoint& from, const VyrMathVector& way,
                   double depth) {
  constexpr double kGrowth = 1.3, kNothing = 0.1;
  VyrMathBox box;
  face.GetBoundingBox(box);
  const double longest = box.GetSize().Norm(), nothing = kNothing * face.GetTolerance().GetResolution();
  int side = 0;
  // The steps grow by a factor: for a depth of 1 they are 0.1, 0.13, 0.169 and so on, until they
  // reach the diagonal of the face's box. A walk that uses them up without a verdict is unknown,
  // not shallow.
  for (double step = kNothing * depth; step < longest; step *= kGrowth) {
    VyrSurParam at, beside;
    VyrMathVector normal;
    if (face.GetSurface()->GetParam(from + way * step, at) == 0) return kUnknownSide;
    if (VyrLocateInFace(&face, at).position != -1) return 0;
    const VyrMathPoint place = face.GetSurface()->EvalPoint(at);
    if (other.GetParam(place, beside) == 0 || !other.EvalNormal(beside, normal)) return kUnknownSide;
    const VyrMathVector apart = place - other.EvalPoint(beside);
    const double distance = apart.Norm();
    // So close to the surface the sign of the product says little, so the side found before is
    // kept.
    if (distance < nothing) continue;
    const int now = apart * normal < 0 ? -1 : 1;
    // The face has come back through the surface before it got too deep. While `side` is still 0
    // this cannot hold.
    if (side * now < 0) return 0;
    if (distance > depth) return now;
    side = now;
  }
  return kUnknownSide;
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
      // Without a foot or a normal this face cannot vouch for the place, but the other one still
      // may.
      if (face.GetSurface()->GetParam(from, foot) == 0 || !face.EvalNormal(foot, normal)) return false;
      const VyrMathVector across = normal ^ along;
      const int ahead = FindSideBeyond(face, *other.GetSurface(), from, across, depth),
                behind = FindSideBeyond(face, *other.GetSurface(), from, -across, depth);
      // What leaves to one side both ways has only touched.
      return ahead == 0 || behind == 0 || (ahead == behind && ahead != kUnknownSide);
    };
    return endsBeside(a, b) || endsBeside(b, a);
  };
  // Without edges the answer is true.
  return std::ranges::all_of(edges, [&](const VyrCell* edge) {
    return std::ranges::all_of(std::array{0.1, 0.5, 0.9},
                               [&](double ratio) { return endsSoon(static_cast<const VyrEdge&>(*edge), ratio); });
  });
}
