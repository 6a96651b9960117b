/*
 * Holds one outcome of a distance computation: the distance and, for each of two sides, a cell, a
 * point and a boundary flag. The constructors funnel into one another, so points given as
 * coordinates and points given as objects end up in the same fields. VyrDistanceCompareCandidates
 * ranks two such results, and VyrDistanceValidateResult checks that the stored distance agrees
 * with the stored points. Whatever reads coordinates passes through GetCoordinates, which raises a
 * fatal error on an unset point, so a result without points must be recognised beforehand.
 */
#include "VyrDistanceDriverResult.h"

#include <algorithm>
#include <cmath>

#include "VyrAs.h"
#include "VyrGeoFactory.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"
#include "VyrMathBox.h"
#include "VyrPointOnSurface.h"
#include "VyrSurface.h"

namespace {

VyrMathPoint GetCoordinates(const VyrDistanceResultPoint& point, const char* text) {
  if (!point.Get()) VyrFatalError(text);
  return point.Get()->GetMathPoint();
}

VyrMathPoint GetCoordinates1(const VyrDistanceDriverResult& result) {
  return GetCoordinates(result.points[0], "AssertionFailed:_Point1");
}

VyrMathPoint GetCoordinates2(const VyrDistanceDriverResult& result) {
  return GetCoordinates(result.points[1], "AssertionFailed:_Point2");
}

// A result built without a tolerance falls back to the resolution of the default one.
double GetResolution(const VyrDistanceDriverResult& result) {
  return (result.tolerance ? *result.tolerance : VyrGetDefaultTolerance()).GetResolution();
}

}  // namespace

VyrDistanceDriverResult::VyrDistanceDriverResult(const VyrTolerance* setOfTolerances, VyrGeoFactory* home,
                                                 bool onBoundary1, bool onBoundary2)
    : points{VyrDistanceResultPoint(home), VyrDistanceResultPoint(home)},
      tolerance(setOfTolerances),
      factory(home),
      onBoundary{onBoundary1, onBoundary2} {}

VyrDistanceDriverResult::VyrDistanceDriverResult(double length, VyrCell* cell1, VyrCell* cell2, bool pointsCount,
                                                 const VyrMathPoint& point1, const VyrMathPoint& point2,
                                                 const VyrTolerance* setOfTolerances, VyrGeoFactory* home,
                                                 bool onBoundary1, bool onBoundary2)
    : VyrDistanceDriverResult(length, cell1, cell2, pointsCount, nullptr, nullptr, setOfTolerances, home, onBoundary1,
                              onBoundary2) {
  // The delegated constructor was given null points, so the coordinates go in only now, once the
  // distance and cells are set.
  points[0].Set(point1);
  points[1].Set(point2);
}

VyrDistanceDriverResult::VyrDistanceDriverResult(double length, VyrCell* cell1, VyrCell* cell2, bool pointsCount,
                                                 VyrPoint* point1, VyrPoint* point2,
                                                 const VyrTolerance* setOfTolerances, VyrGeoFactory* home,
                                                 bool onBoundary1, bool onBoundary2)
    : VyrDistanceDriverResult(setOfTolerances, home, onBoundary1, onBoundary2) {
  hasPoints = pointsCount;
  distance = length;
  cells[0] = cell1, cells[1] = cell2;
  points[0].Set(point1);
  points[1].Set(point2);
}

// Tolerance and factory are handed to the delegated constructor because the assignment below does
// not transfer them.
VyrDistanceDriverResult::VyrDistanceDriverResult(VyrDistanceDriverResult&& other) noexcept
    : VyrDistanceDriverResult(other.tolerance, other.factory) {
  *this = std::move(other);
}

// The target keeps its own tolerance and factory; everything else is taken from the other result.
// Results that are moved over one another, as in a sort, should therefore share both.
VyrDistanceDriverResult& VyrDistanceDriverResult::operator=(VyrDistanceDriverResult&& other) noexcept {
  if (this == &other) return *this;
  hasPoints = other.hasPoints;
  distance = other.distance;
  enclosedBody = other.enclosedBody;
  enclosingVolume = other.enclosingVolume;
  solution = other.solution;
  for (int side : {0, 1}) {
    points[side] = std::move(other.points[side]);
    cells[side] = other.cells[side];
    onBoundary[side] = other.onBoundary[side];
  }
  return *this;
}

// Distance, hasPoints, the cells and the boundary flags keep their values, so after this call
// hasPoints no longer tells whether coordinates can be read.
void VyrDistanceDriverResult::Reset() {
  for (VyrDistanceResultPoint& point : points) point.Clear();
  enclosedBody = nullptr;
  enclosingVolume = nullptr;
  solution = nullptr;
}

VyrPoint* VyrDistanceDriverResult::TakePoint1() {
  return points[0].Take();
}

VyrPoint* VyrDistanceDriverResult::TakePoint2() {
  return points[1].Take();
}

// The vector runs from point 1 to point 2, and both must be set, or the call ends in a fatal
// error.
void VyrDistanceDriverResult::GetVector(VyrMathVector& vector) const {
  vector = GetCoordinates2(*this) - GetCoordinates1(*this);
}

void VyrDistanceDriverResult::GetMathPoint2(VyrMathPoint& point) const {
  point = GetCoordinates2(*this);
}

// Gives false, without a usable normal, when the side has no point, when its point does not lie on
// a surface, or when the surface cannot evaluate one there.
bool VyrDistanceDriverResult::EvalNormalAtPoint(VyrMathVector& normal, VyrDistanceSide side) const {
  const auto* const point = VyrAs<VyrPointOnSurface>(points[side].Get());
  return point && point->GetSurface() && point->GetSurface()->EvalNormal(point->GetParam(), normal);
}

bool VyrDistanceCompareCandidates(const VyrDistanceDriverResult& a, const VyrDistanceDriverResult& b) {
  if (a.hasPoints != b.hasPoints) {
    // A result with points wins over one without if their distances are nearly equal. With a band
    // of 0.001, a result with points at 5.0005 goes before one without at 5.0, although it is
    // longer; at 5.002 it would go after. Two results of the same kind are compared by plain
    // distance.
    const double band =
        std::max(std::abs(a.distance), std::abs(b.distance)) * VyrGetDefaultTolerance().GetRelativePrecision() +
        GetResolution(a);
    if (std::abs(a.distance - b.distance) <= band) return a.hasPoints;
  }
  return a.distance < b.distance;
}

bool VyrDistanceValidateResult(const VyrDistanceDriverResult* result, VyrGeoFactory* factory) {
  // Writes the reason and returns false, so that each check below can report and leave in one
  // statement.
  const auto refuse = [](const char* text) {
    VyrKroOutput::GetOut() << "KO! Invalid Result: " << text << "\n";
    return false;
  };
  if (!result) return refuse("NULL Result");
  if (!result->cells[0]) return refuse("NULL Support1");
  if (!result->cells[1]) return refuse("NULL Support2");
  // Without points there is nothing to measure the distance against, so the two cells are enough.
  if (!result->hasPoints) return true;

  const VyrMathPoint point1 = GetCoordinates1(*result), point2 = GetCoordinates2(*result);
  // The box reaches from -size to size on each axis, with the size taken from the factory if there
  // is one.
  const double size = factory ? factory->GetModelSize() : VyrGetDefaultTolerance().GetModelSize();
  const VyrMathBox model({-size, -size, -size}, {size, size, size});
  if (!model.IsContaining(point1)) return refuse("Point1 outside ModelSizeBox");
  if (!model.IsContaining(point2)) return refuse("Point2 outside ModelSizeBox");

  const double actual = point1.DistanceTo(point2);
  const double difference = std::abs(result->distance - actual);
  // For points (0,0,0) and (3,4,0) the actual distance is 5. With a resolution of 0.001, a claimed
  // 5.0005 passes and a claimed 5.01 is refused.
  if (difference <= GetResolution(*result)) return true;
  VyrKroOutput::GetOut() << "KO! Invalid Result: Distance claimed (" << result->distance
                         << ") != Actual Distance between ResultPoints (" << actual << "),\nDiff (" << difference
                         << ") >  Resolution (" << GetResolution(*result) << ")\n";
  return false;
}
