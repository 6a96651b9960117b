#include "VyrTurnAround.h"

#include "VyrPCurve.h"

double VyrGetTurnAround(const VyrPCurve& curve, double from, double to, const VyrMathPoint2D& place) {
  if (from == to) return 0;
  // Seen from outside a box a curve turns by less than half a turn: its ends tell how far.
  const VyrCrvLimits piece(VyrCrvParam(from, &curve), VyrCrvParam(to, &curve));
  double lowU, lowV, highU, highV;
  curve.GetParamBox(&piece).GetExtremities(lowU, lowV, highU, highV);
  const double u = place.GetX(), v = place.GetY(), middle = 0.5 * (from + to);
  if (u < lowU || u > highU || v < lowV || v > highV || middle == from || middle == to) {
    VyrPCrvEvalLocal start, end;
    curve.EvalUVAt(from, 0, start);
    curve.EvalUVAt(to, 0, end);
    const VyrMathVector2D a = start.uv - place, b = end.uv - place;
    return std::atan2(a.GetX() * b.GetY() - a.GetY() * b.GetX(), a * b);
  }
  return VyrGetTurnAround(curve, from, middle, place) + VyrGetTurnAround(curve, middle, to, place);
}
