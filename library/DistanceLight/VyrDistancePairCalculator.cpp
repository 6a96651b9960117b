/*
 * Measures the nearest points of two elements whose kinds are known only at run time, by visiting
 * twice. The first element visits the dispatcher, which picks the calculator made for its kind and
 * hands it the element. The second element then visits that calculator, and Compute calls the
 * Measure overload for the two kinds. Pairs without an overload give S_FALSE, so the caller has to
 * try them in the other order. Prepare clears the shared result and belongs before a measurement.
 */
#include "VyrDistancePairCalculator.h"

#include <algorithm>

#include "VyrDistanceBarElements.h"
#include "VyrDistancePointElements.h"
#include "VyrDistanceTriangleElements.h"
#include "VyrDistanceUnboundedElements.h"
#include "VyrStatus.h"
#include "VyrTolerance.h"

namespace {

using Result = VyrDistanceElementPairResult;
using Point = VyrDistancePointElement;
using Bar = VyrDistanceBarElement;
using Triangle = VyrDistanceTriangleElement;
using Line = VyrDistanceLineElement;
using Plane = VyrDistancePlaneElement;

// ---- The nearest points of two elements: S_OK with one pair of them, S_FALSE without, E_FAIL for kinds that cannot be
// measured. What is missing here is measured in the other order.

int Measure(const Point& first, const Point& second, const VyrTolerance&, Result& result) {
  result.points[0] = first.GetGeometry();
  result.points[1] = second.GetGeometry();
  return S_OK;
}

// False when the place lies off the bar. One that is just beyond an end goes to that end, where the cell has a place
// too.
bool BringOnto(const Bar& bar, double resolution, double& param, VyrMathPoint& point) {
  if (!bar.IsParamInside(param, resolution)) return false;
  // With a bar from 0 to 10, a parameter of 10.0005 that passes as inside becomes 10, and the
  // point is evaluated there. Without this the point would lie slightly off the bar.
  param = std::clamp(param, bar.GetStartParam(), bar.GetEndParam());
  point = bar.GetGeometry().Eval(param);
  return true;
}

int Measure(const Bar& bar, const Point& point, const VyrTolerance& tolerance, Result& result) {
  // Parameters and points at index 0 belong to the first argument, those at index 1 to the second,
  // in all overloads.
  result.points[1] = point.GetGeometry();
  result.params[0][0] = bar.GetGeometry().GetParam(result.points[1]);
  return BringOnto(bar, tolerance.GetResolution(), result.params[0][0], result.points[0]) ? S_OK : S_FALSE;
}

int MeasureLines(const VyrMathLine& first, const VyrMathLine& second, Result& result) {
  int diagnostic;
  first.DistanceTo(second, result.params[0][0], result.params[1][0], diagnostic);
  // Only the point on the first line is set. The callers get the one on the second from BringOnto,
  // which needs the parameter stored here.
  result.points[0] = first.Eval(result.params[0][0]);
  // Any diagnostic other than 1 means that there is no single pair to report.
  return diagnostic == 1 ? S_OK : S_FALSE;
}

int Measure(const Bar& first, const Bar& second, const VyrTolerance& tolerance, Result& result) {
  const double resolution = tolerance.GetResolution();
  // The order matters: MeasureLines fills the parameters that BringOnto then checks and clamps. If
  // either place lies off its bar there is no pair, even though the lines have one.
  return MeasureLines(first.GetGeometry(), second.GetGeometry(), result) == S_OK &&
                 BringOnto(first, resolution, result.params[0][0], result.points[0]) &&
                 BringOnto(second, resolution, result.params[1][0], result.points[1])
             ? S_OK
             : S_FALSE;
}

int Measure(const Triangle& triangle, const Point& point, const VyrTolerance& tolerance, Result& result) {
  double u, v, w;
  result.points[1] = point.GetGeometry();
  // A point whose place is not inside the triangle gives no pair, rather than one on the nearest
  // edge.
  if (triangle.GetBarycentric(result.points[1], u, v, w) != S_OK || !triangle.IsInside(u, v, w, tolerance)) {
    return S_FALSE;
  }
  result.points[0] = triangle.EvalBarycentric(u, v, w);
  // The third weight is not stored, since barycentric weights add up to 1.
  result.params[0][0] = u, result.params[0][1] = v;
  return S_OK;
}

// Where the line passes through the triangle.
int MeasureCrossing(const Triangle& triangle, const VyrMathLine& line, const VyrTolerance& tolerance, Result& result) {
  double inPlane[2], u, v, w;
  // A reference into the result, so the parameter is already in place when the overload for bars
  // passes it to BringOnto.
  double& onLine = result.params[1][0];
  // Anything but exactly one crossing is no answer.
  if (triangle.GetGeometry().Intersect(line, onLine, inPlane[0], inPlane[1], tolerance.GetResolution()) != 1) {
    return S_FALSE;
  }
  result.points[1] = line.Eval(onLine);
  if (triangle.GetBarycentric(result.points[1], u, v, w) != S_OK || !triangle.IsInside(u, v, w, tolerance)) {
    return S_FALSE;
  }
  // Evaluated from the weights, so this point comes from the triangle and the other from the line;
  // they may differ by rounding.
  result.points[0] = triangle.EvalBarycentric(u, v, w);
  result.params[0][0] = u, result.params[0][1] = v;
  return S_OK;
}

int Measure(const Triangle& triangle, const Bar& bar, const VyrTolerance& tolerance, Result& result) {
  // The crossing is sought on the endless line through the bar, so it must also be checked against
  // the ends of the bar.
  return MeasureCrossing(triangle, bar.GetGeometry(), tolerance, result) == S_OK &&
                 BringOnto(bar, tolerance.GetResolution(), result.params[1][0], result.points[1])
             ? S_OK
             : S_FALSE;
}

// Their bars and corners are elements too and give the answer.
int Measure(const Triangle&, const Triangle&, const VyrTolerance&, Result&) {
  return S_FALSE;
}

int Measure(const Triangle& triangle, const Line& line, const VyrTolerance& tolerance, Result& result) {
  return MeasureCrossing(triangle, line.GetGeometry(), tolerance, result);
}

int Measure(const Line& line, const Point& point, const VyrTolerance&, Result& result) {
  // Neither a line nor a plane has an end that the foot of the point could miss, so these pairs
  // always succeed.
  result.points[1] = point.GetGeometry();
  result.params[0][0] = line.GetGeometry().GetParam(result.points[1]);
  result.points[0] = line.GetGeometry().Project(result.points[1]);
  return S_OK;
}

int Measure(const Line& line, const Bar& bar, const VyrTolerance& tolerance, Result& result) {
  // The point on the line stays as MeasureLines set it, because a line has no ends to clamp to.
  return MeasureLines(line.GetGeometry(), bar.GetGeometry(), result) == S_OK &&
                 BringOnto(bar, tolerance.GetResolution(), result.params[1][0], result.points[1])
             ? S_OK
             : S_FALSE;
}

int Measure(const Line&, const Line&, const VyrTolerance&, Result&) {
  // Two unbounded elements are refused with E_FAIL, unlike S_FALSE, which says only that this pair
  // has no answer of its own.
  return E_FAIL;
}

int Measure(const Plane& plane, const Point& point, const VyrTolerance&, Result& result) {
  result.points[1] = point.GetGeometry();
  // The first call fills the two parameters in the plane, the second gives the point itself.
  plane.GetGeometry().Project(result.points[1], result.params[0][0], result.params[0][1]);
  result.points[0] = plane.GetGeometry().Project(result.points[1]);
  return S_OK;
}

int Measure(const Plane& plane, const Bar& bar, const VyrTolerance& tolerance, Result& result) {
  const double resolution = tolerance.GetResolution();
  double& onBar = result.params[1][0];
  // Only a bar that crosses the plane gives a pair here. The parameter on the bar is clamped to
  // its ends, while the point on the plane is evaluated from the crossing itself.
  if (plane.GetGeometry().Intersect(bar.GetGeometry(), onBar, result.params[0][0], result.params[0][1], resolution) !=
          1 ||
      !BringOnto(bar, resolution, onBar, result.points[1])) {
    return S_FALSE;
  }
  result.points[0] = plane.GetGeometry().Eval(result.params[0][0], result.params[0][1]);
  return S_OK;
}

int Measure(const Plane&, const Triangle&, const VyrTolerance&, Result&) {
  return S_FALSE;
}
int Measure(const Plane&, const Line&, const VyrTolerance&, Result&) {
  return E_FAIL;
}
int Measure(const Plane&, const Plane&, const VyrTolerance&, Result&) {
  return E_FAIL;
}

template <class First>
class Calculator : public VyrDistancePairCalculator {
public:
  using VyrDistancePairCalculator::VyrDistancePairCalculator;
  // Keeps only a pointer: the element must live until the second visit, and no Visit method may
  // run before this is set.
  void SetFirst(const First& first) { first_ = &first; }

  int VisitPoint(Point& element) override { return Compute(element); }
  int VisitBar(Bar& element) override { return Compute(element); }
  int VisitTriangle(Triangle& element) override { return Compute(element); }
  int VisitLine(Line& element) override { return Compute(element); }
  int VisitPlane(Plane& element) override { return Compute(element); }

private:
  template <class Second>
  int Compute(const Second& second) {
    // Checked at compile time for each pair of kinds. Without a matching overload result_ is left
    // untouched, so whatever an earlier measurement wrote is still there unless Prepare was
    // called.
    if constexpr (requires { Measure(*first_, second, tolerance_, result_); }) {
      // Cleared first, so that a measurement without an answer does not keep the Found of an
      // earlier one, even though points and parameters may have been partly written.
      result_.status = Result::None;
      const int status = Measure(*first_, second, tolerance_, result_);
      if (status != S_OK) return status;
      result_.status = Result::Found;
      // A plain distance, not squared, taken from the points after any clamping.
      result_.distance = result_.points[0].DistanceTo(result_.points[1]);
      return S_OK;
    }
    return S_FALSE;
  }

  const First* first_ = nullptr;
};

}  // namespace

void VyrDistancePairCalculator::Prepare() {
  result_ = {};
}

VyrDistancePairDispatcher::VyrDistancePairDispatcher(const VyrTolerance& tolerance)
    : calculators_{std::make_unique<Calculator<Point>>(tolerance), std::make_unique<Calculator<Bar>>(tolerance),
                   std::make_unique<Calculator<Triangle>>(tolerance), std::make_unique<Calculator<Line>>(tolerance),
                   std::make_unique<Calculator<Plane>>(tolerance)} {}

template <class First>
int VyrDistancePairDispatcher::Choose(int kind, const First& element) {
  current_ = calculators_[kind].get();
  // The cast is unchecked, so the kind must name the slot that holds the calculator for First: 0
  // for points, 1 for bars, 2 for triangles, 3 for lines and 4 for planes. The choice stays in
  // current_ until the next visit.
  static_cast<Calculator<First>*>(current_)->SetFirst(element);
  return S_OK;
}

int VyrDistancePairDispatcher::VisitPoint(Point& element) {
  return Choose(0, element);
}
int VyrDistancePairDispatcher::VisitBar(Bar& element) {
  return Choose(1, element);
}
int VyrDistancePairDispatcher::VisitTriangle(Triangle& element) {
  return Choose(2, element);
}
int VyrDistancePairDispatcher::VisitLine(Line& element) {
  return Choose(3, element);
}
int VyrDistancePairDispatcher::VisitPlane(Plane& element) {
  return Choose(4, element);
}
