#include "VyrCurveBend.h"

#include <cmath>

#include "VyrPieceTree.h"

VyrCurveBend VyrCurveBend::Measure(const VyrPieceTree& curve) {
  const VyrPiece& whole = curve[VyrPieceTree::kWhole];
  if (!whole.smooth) return {};
  const double slowest = whole.middle.d[0].Norm() - 0.5 * whole.bounds.dd[0] * whole.range.Size(0);
  if (slowest <= 0) return {};
  return {whole.turn, whole.bounds.dd[0] / (slowest * slowest)};
}

// At a foot f the way from the end e to the point is as long along the tangent there as the way from e to f. On a curve
// that hardly turns both are nearly what they are at e.
bool VyrCurveBend::KeepsFeetAt(const VyrMathPoint& end, const VyrMathVector& tangent, const VyrMathPoint& point,
                               double length) const {
  constexpr double kMostTurn = 0.5;
  if (turn > kMostTurn) return false;
  const VyrMathVector way = point - end;
  const double turnOnTheWay = curvature * way.Norm() / std::cos(turn);
  return way * tangent <= length * (std::cos(2 * turn) - turnOnTheWay);
}
