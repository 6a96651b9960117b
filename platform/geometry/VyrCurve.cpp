/*
 * Gives the curve classes their common behaviour on top of a few virtual methods that know the
 * shape. Parameters from outside pass through ReadParam, which rejects unset and foreign ones, and
 * go on as plain numbers to EvalAt. SetLimits and Extend change the present range, low_ to high_,
 * through SetRange, and the closing, box and nearest-point queries work on that range. The
 * comparisons at the end reduce curves to mathematical lines or circles where possible and leave
 * other shapes to HasSamePoles or answer no.
 */
#include "VyrCurve.h"

#include <cmath>
#include <memory>

#include "VyrCurveFoot.h"
#include "VyrErrors.h"
#include "VyrGrownShapes.h"
#include "VyrMathBox.h"
#include "VyrMathCircle.h"
#include "VyrMathLine.h"
#include "VyrMathTransformation.h"
#include "VyrTolerance.h"

namespace {

// The moved line is the line, in the same sense, for all that the two places on it can tell.
bool IsLineOnLine(const VyrMathLine& line, const VyrMathTransformation& move, const VyrMathLine& other,
                  const VyrMathPoint& start, const VyrMathPoint& end, double tolerance) {
  // The ends alone would also accept a line that runs backwards; the product of the directions
  // rules that out.
  return other.DistanceTo(move * start) <= tolerance && other.DistanceTo(move * end) <= tolerance &&
         (move * line.GetDirection()) * other.GetDirection() > 0;
}

bool IsCircleOnCircle(const VyrMathCircle& circle, const VyrMathTransformation& move, const VyrMathCircle& other,
                      double tolerance, bool& isSameSense) {
  const double radius = circle.GetRadius();
  // The images of two perpendicular radii show what the move does to the circle: they must keep
  // the length of the other radius, stay perpendicular and lie in the other plane.
  const VyrMathVector u = move * (circle.GetPlane().GetFirstDirection() * radius),
                      v = move * (circle.GetPlane().GetSecondDirection() * radius);
  const VyrMathVector normal = other.GetPlane().GetNormal();
  // The cross product of the images turns against the normal when the move reverses the sense of
  // running. The answer is set even when the circles do not match.
  isSameSense = (u ^ v) * normal > 0;
  return (move * circle.GetCenter()).DistanceTo(other.GetCenter()) <= tolerance &&
         std::abs(u.Norm() - other.GetRadius()) <= tolerance && std::abs(v.Norm() - other.GetRadius()) <= tolerance &&
         std::abs(u * v) <= tolerance * radius && std::abs(u * normal) <= tolerance &&
         std::abs(v * normal) <= tolerance;
}

}  // namespace

double VyrCurve::ReadParam(const VyrCrvParam& at) const {
  if (at.IsUnset()) throw VyrKroInputError("CurveInUnsetParam");
  if (at.GetCurve() != this) throw VyrKroInputError("CurveInForeignParam");
  return at.GetParam();
}

void VyrCurve::Eval(const VyrCrvParam& at, VyrCrvEvalCommand command, VyrCrvEvalLocal& result) const {
  const double t = ReadParam(at);
  switch (command) {
    case VyrCrvEvalCommand::EvalPoint:
      return EvalAt(t, 0, result);
    case VyrCrvEvalCommand::EvalFirstDerivative: {
      // EvalAt may overwrite the point on its way to the derivative, but this command promises to
      // leave it as it was.
      const VyrMathPoint point = result.point;
      EvalAt(t, 1, result);
      result.point = point;
      return;
    }
    case VyrCrvEvalCommand::EvalUpToFirstDerivative:
      return EvalAt(t, 1, result);
    case VyrCrvEvalCommand::EvalUpToSecondDerivative:
      return EvalAt(t, 2, result);
    case VyrCrvEvalCommand::EvalUpToThirdDerivative:
      return EvalAt(t, 3, result);
  }
  // Reached only by a number cast to the command type that names none of its values.
  throw VyrKroInputError("CurveInCommand");
}

VyrMathPoint VyrCurve::EvalPoint(const VyrCrvParam& at) const {
  VyrCrvEvalLocal local;
  EvalAt(ReadParam(at), 0, local);
  return local.point;
}

VyrMathVector VyrCurve::EvalFirstDerivative(const VyrCrvParam& at) const {
  VyrCrvEvalLocal local;
  EvalAt(ReadParam(at), 1, local);
  return local.d1;
}

VyrMathVector VyrCurve::EvalSecondDerivative(const VyrCrvParam& at) const {
  VyrCrvEvalLocal local;
  EvalAt(ReadParam(at), 2, local);
  return local.d2;
}

VyrCrvLimits VyrCurve::GetLimits() const {
  const VyrCrvParam low(low_, this);
  // Copying the low end takes over its owner, so only the number has to be set.
  VyrCrvParam high = low;
  high.SetParam(high_);
  return {low, high};
}

VyrCrvLimits VyrCurve::GetMaxLimits() const {
  // The present range is the starting value and also the least result, so the answer contains it
  // even if GetMaxRange reports less.
  double low = low_, high = high_;
  GetMaxRange(low, high);
  return {VyrCrvParam(std::min(low, low_), this), VyrCrvParam(std::max(high, high_), this)};
}

void VyrCurve::SetLimits(const VyrCrvLimits& limits) {
  if (limits.GetState() != 0) throw VyrKroInputError("CurveInLimitsState");
  const double a = ReadParam(limits.GetLow()), b = ReadParam(limits.GetHigh());
  const VyrCrvLimits widest = GetMaxLimits();
  // The test allows for the parameter tolerance, so an end that misses the maximal range by
  // rounding is accepted.
  if (!widest.IsContaining({VyrCrvParam(a, this), VyrCrvParam(b, this)})) throw VyrKroInputError("CurveInLimits");
  // Keep is given the old range and therefore has to run before SetRange replaces it.
  VyrGrownShapes::Keep(*this, low_, high_);
  SetRange(std::min(a, b), std::max(a, b));
  NoteChange();
}

bool VyrCurve::Extend(const VyrCrvLimits& wanted) {
  if (wanted.GetState() != 0) throw VyrKroInputError("CurveInLimitsState");
  const double a = ReadParam(wanted.GetLow()), b = ReadParam(wanted.GetHigh());
  // The goal is the union of the wanted and the present range, so extending never shortens the
  // curve.
  const double low = std::min({a, b, low_}), high = std::max({a, b, high_});
  double reachedLow = low, reachedHigh = high;
  VyrGrownShapes::Keep(*this, low_, high_);
  Grow(reachedLow, reachedHigh);
  NoteChange();
  // The clamps hold each end between the present one and the goal. With a present range [0, 10], a
  // wanted one [-5, 12] and growth that reaches only -3 and 12, the range becomes [-3, 12] and the
  // answer is false.
  SetRange(std::clamp(reachedLow, low, low_), std::clamp(reachedHigh, high_, high));
  const double tolerance = GetTolerance().GetParametricTolerance();
  return low_ <= low + tolerance && high_ >= high - tolerance;
}

int VyrCurve::GetParam(const VyrMathPoint& point, VyrCrvParam& param) const {
  const double nearest = VyrFindNearest(*this, point, low_, high_);
  VyrCrvEvalLocal at;
  EvalAt(nearest, 0, at);
  // Written as a negation so that a distance that is not a number counts as a miss. The parameter
  // is then left untouched.
  if (!(at.point.DistanceTo(point) <= GetTolerance().GetResolution())) return 0;
  param = VyrCrvParam(nearest, this);
  return 1;
}

bool VyrCurve::IsEqualForCrvParam(const VyrCrvParam& a, const VyrCrvParam& b) const {
  return std::abs(ReadParam(a) - ReadParam(b)) <= GetTolerance().GetParametricTolerance();
}

int VyrCurve::CompareParams(const VyrCrvParam& a, const VyrCrvParam& b) const {
  // Equal parameters are settled without evaluation. The two ends of a closed curve get past this
  // test and answer 1.
  if (IsEqualForCrvParam(a, b)) return 0;
  return EvalPoint(a).DistanceTo(EvalPoint(b)) <= GetTolerance().GetResolution() ? 1 : 2;
}

bool VyrCurve::IsClosed() const {
  const double resolution = GetTolerance().GetResolution();
  VyrCrvEvalLocal start, at;
  EvalAt(low_, 0, start);
  EvalAt(high_, 0, at);
  if (at.point.DistanceTo(start.point) > resolution) return false;
  // A curve that is shorter than the resolution does not come back, it never leaves.
  for (const double ratio : {0.5, 0.25, 0.75}) {
    // Three places are tried because a curve such as a figure eight may pass through its start
    // again halfway.
    EvalAt(std::lerp(low_, high_, ratio), 0, at);
    if (at.point.DistanceTo(start.point) > resolution) return true;
  }
  return false;
}

void VyrCurve::GetBreaks(double low, double high, std::vector<double>& breaks) const {
  GetKnots(low, high, breaks);
}

void VyrCurve::GetKnots(double, double, std::vector<double>&) const {}

int VyrCurve::GetNbArcs() const {
  std::vector<double> knots;
  GetKnots(low_, high_, knots);
  // Inner knots separate the pieces: three knots give four arcs, none gives one.
  return static_cast<int>(knots.size()) + 1;
}

bool VyrCurve::GetBoundingBox(VyrMathBox& box) const {
  return GetBoundingBox(box, nullptr);
}

bool VyrCurve::GetBoundingBox(VyrMathBox& box, const VyrCrvLimits* limits) const {
  double low = low_, high = high_;
  if (limits) {
    if (limits->GetState() != 0) return false;
    const double a = ReadParam(limits->GetLow()), b = ReadParam(limits->GetHigh());
    low = std::min(a, b);
    high = std::max(a, b);
  }
  // Collected in a box of its own, so the caller's box stays unchanged when nothing is found.
  VyrMathBox piece;
  AddPieceTo(piece, low, high);
  if (piece.IsEmpty()) return false;
  box = piece;
  return true;
}

bool VyrCurve::HasSamePoles(const VyrCurve&, const VyrMathTransformation&) const {
  return false;
}

VyrMathCurve* VyrCurve::PlaceShape(const VyrMathCurve& shape, const VyrMathPoint& start, const VyrMathVector& along) {
  if (dynamic_cast<const VyrMathLine*>(&shape)) return new VyrMathLine(start, along);
  // Anything but a line has to be a circle here; the cast to a reference throws for another shape.
  const auto& circle = dynamic_cast<const VyrMathCircle&>(shape);
  // The centre stays where it is; the vector from it to the start fixes where the angle is 0.
  return new VyrMathCircle(circle.GetCenter(), start - circle.GetCenter(), along, circle.GetRadius());
}

VyrMathCurve* VyrCurve::GetMathCurve(VyrCrvLimits*, int*) const {
  return nullptr;
}

VyrCurve* VyrCurve::GetUnderlyingCurve(VyrCrvLimits& limits, short* orientation) const {
  limits = GetLimits();
  if (orientation) *orientation = 1;
  return const_cast<VyrCurve*>(this);
}

bool VyrCurve::IsContaining(const VyrCurve* curve, short* orientation) const {
  if (curve != this) return false;
  if (orientation) *orientation = 1;
  return true;
}

bool VyrCurve::IsSameCurve(const VyrCurve* other, const VyrMathTransformation* move) const {
  if (!other) return false;
  const VyrMathTransformation motion = move ? *move : VyrMathTransformation();
  VyrCrvLimits limits, otherLimits;
  const VyrCurve* mine = GetUnderlyingCurve(limits);
  const VyrCurve* theirs = other->GetUnderlyingCurve(otherLimits);
  // The limits are not compared: two different pieces of one underlying curve count as the same.
  if (mine == theirs && motion.IsIdentity()) return true;

  const double tolerance = GetTolerance().GetLengthTolerance();
  const std::unique_ptr<VyrMathCurve> a(mine->GetMathCurve()), b(theirs->GetMathCurve());
  // Poles are compared only when neither curve is a line or circle. If just one of them is, the
  // shapes differ.
  if (!a || !b) return !a && !b && mine->HasSamePoles(*theirs, motion);
  const auto *line = dynamic_cast<const VyrMathLine*>(a.get()), *otherLine = dynamic_cast<const VyrMathLine*>(b.get());
  if (line && otherLine) {
    // The ends of both: lines that part slowly differ at the far one.
    const VyrMathPoint start = mine->EvalPoint(limits.GetLow()), end = mine->EvalPoint(limits.GetHigh());
    const VyrMathLine moved(motion * start, motion * end);
    return otherLine->DistanceTo(motion * start) <= tolerance && otherLine->DistanceTo(motion * end) <= tolerance &&
           moved.DistanceTo(theirs->EvalPoint(otherLimits.GetLow())) <= tolerance &&
           moved.DistanceTo(theirs->EvalPoint(otherLimits.GetHigh())) <= tolerance;
  }
  const auto *circle = dynamic_cast<const VyrMathCircle*>(a.get()),
             *otherCircle = dynamic_cast<const VyrMathCircle*>(b.get());
  bool isSameSense = false;
  // The sense is worked out but not asked for, since a circle run backwards has the same points.
  return circle && otherCircle && IsCircleOnCircle(*circle, motion, *otherCircle, tolerance, isSameSense);
}

bool VyrCurve::IsInvariant(const VyrMathTransformation& move) const {
  if (move.IsIdentity()) return true;
  const double tolerance = GetTolerance().GetLengthTolerance();
  const std::unique_ptr<VyrMathCurve> shape(GetMathCurve());
  if (const auto* line = dynamic_cast<const VyrMathLine*>(shape.get())) {
    const VyrCrvLimits limits = GetLimits();
    // The line is compared with itself after the move. A half turn about an axis across it keeps
    // the points but reverses the direction, so the answer is no.
    return IsLineOnLine(*line, move, *line, EvalPoint(limits.GetLow()), EvalPoint(limits.GetHigh()), tolerance);
  }
  if (const auto* circle = dynamic_cast<const VyrMathCircle*>(shape.get())) {
    bool isSameSense = false;
    // Here, unlike in IsSameCurve, the sense counts: flipping a circle over within its own plane
    // is not invariant.
    return IsCircleOnCircle(*circle, move, *circle, tolerance, isSameSense) && isSameSense;
  }
  return false;
}
