/*
 * Checks distances between single tessellation elements: points, bars, a triangle, and an
 * unbounded line and plane. The first element of a row is shown to a dispatcher, which picks the
 * calculator for its kind; after Prepare the second is shown to that calculator, which measures
 * the pair. A pair has a distance only where both nearest places lie inside their elements.
 */
#include "InnerNames.h"

#include <gtest/gtest.h>

#include "VyrDistanceBarElements.h"
#include "VyrDistancePairCalculator.h"
#include "VyrDistancePointElements.h"
#include "VyrDistanceTriangleElements.h"
#include "VyrDistanceUnboundedElements.h"
#include "VyrStatus.h"
#include "VyrTolerance.h"

namespace {

// A right triangle in the plane z = 0 with legs of 10. It is exact, so sag and angular tolerance
// are 0 and can't blur the expected values.
class Corner : public VyrDistanceTriangleElement {
public:
  void GetCorners(VyrMathPoint corners[3]) const override {
    corners[0] = {0, 0, 0}, corners[1] = {10, 0, 0}, corners[2] = {0, 10, 0};
  }
  double GetSag(const VyrTolerance&) const override { return 0; }
  double GetAngularTolerance(const VyrTolerance&) const override { return 0; }
  int Accept(VyrDistanceElementVisitor& visitor) override { return visitor.VisitTriangle(*this); }
};

}  // namespace

TEST(TessellationElements, HaveADistanceWhereBothHaveTheirNearestPlaceInside) {
  // (9, 9) is outside the triangle, as 9 + 9 exceeds 10, but beside the bar. The last point
  // overshoots the end of the bar by 0.0005 and is still expected to count.
  VyrDistancePointElement point({3, 4, 5}), beside({9, 9, 5}), justBeyond({10.0005, 0, 3});
  EdgeBar bar({0, 0, 0}, {10, 0, 0}, 0, nullptr), over({4, -5, 2}, {4, 5, 2}, 0, nullptr),
      parallel({0, 1, 0}, {10, 1, 0}, 0, nullptr), through({1, 1, -2}, {1, 1, 2}, 0, nullptr),
      above({1, 1, 1}, {1, 1, 2}, 0, nullptr);
  Corner triangle;
  VyrDistancePlaneElement plane(VyrMathPlane({0, 0, -1}), {{-9, -9, -1}, {9, 9, -1}});
  VyrDistanceLineElement line(VyrMathLine({4, 0, 7}, VyrMathVector(0, 1, 0)), {{4, -9, 7}, {4, 9, 7}});
  const VyrTolerance& tolerance = VyrGetDefaultTolerance();
  VyrDistancePairDispatcher dispatcher(tolerance);
  const struct {
    VyrDistanceTessElement *first, *second;
    double distance;  // -1 for none
  } rows[] = {{&point, &beside, std::hypot(6, 5)},
              {&bar, &point, std::hypot(4, 5)},
              {&bar, &beside, std::hypot(9, 5)},
              {&bar, &justBeyond, std::hypot(0.0005, 3)},
              {&bar, &over, 2},
              {&bar, &parallel, -1},
              {&triangle, &point, 5},
              {&triangle, &beside, -1},
              {&triangle, &through, 0},
              {&triangle, &above, -1},
              {&triangle, &line, -1},
              {&triangle, &triangle, -1},
              {&line, &point, std::hypot(1, 2)},
              {&line, &bar, 7},
              {&plane, &point, 6},
              {&plane, &through, 0},
              {&plane, &bar, -1}};
  for (const auto& row : rows) {
    SCOPED_TRACE(&row - rows);
    ASSERT_EQ(row.first->Accept(dispatcher), S_OK);
    // The calculator belongs to the kind of the first element, so it has to be fetched anew after
    // each dispatch.
    VyrDistancePairCalculator& calculator = *dispatcher.GetCalculator();
    calculator.Prepare();
    EXPECT_EQ(row.second->Accept(calculator), row.distance < 0 ? S_FALSE : S_OK);
    const VyrDistanceElementPairResult& result = calculator.GetResult();
    EXPECT_EQ(result.status, row.distance < 0 ? result.None : result.Found);
    // Without a distance only the status is meaningful, and the places are not looked at.
    if (row.distance < 0) continue;
    EXPECT_NEAR(result.distance, row.distance, 1e-9);
    EXPECT_NEAR(result.points[0].DistanceTo(result.points[1]), row.distance, 1e-9);
    // Places on a bar lie between its ends: only those can be found on the cell.
    EXPECT_TRUE(row.first != &bar || (result.params[0][0] >= 0 && result.params[0][0] <= 1));
  }
}
