/*
 * Builds transformations from known turns, shifts, matrices or point pairs and checks that they
 * are classified, inverted and applied correctly. Expected results follow from how each one was
 * put together, for example a turn followed by a shift. Unusable input shows up in three ways:
 * false from the classifying queries, a nonzero code from ComputeInverse and an exception from
 * constructors that map parameters.
 */
#include <gtest/gtest.h>

#include "VyrErrors.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrMathTransformation.h"
#include "VyrMathTransformation1D.h"
#include "VyrMathTransformation2D.h"

TEST(Transformations, GiveBackTheirRotation) {
  const VyrMathLine axis({10, -20, 30}, VyrMathDirection(1, 2, -2));
  // The ends are the hard cases. The cosine of 1e-6 is within 5e-13 of 1, where a rounding error
  // of 1e-16 already shifts the angle by 1e-10, so the cosine alone cannot meet the 1e-12 asked
  // for below.
  for (double angle : {1e-6, 0.3, VyrPIBY2, 2.5, VyrPI - 1e-7, VyrPI}) {
    const VyrMathTransformation turn(angle, axis);
    double found;
    VyrMathLine foundAxis;
    ASSERT_TRUE(turn.IsRotation(1e-3, found, foundAxis)) << angle;
    EXPECT_NEAR(found, angle, 1e-12);
    EXPECT_LE(axis.DistanceTo(foundAxis.GetOrigin()), 1e-7) << angle;
    EXPECT_TRUE(foundAxis.GetDirection().IsParallel(axis.GetDirection(), 1e-8)) << angle;
    // The same turn, not only the same axis.
    const VyrMathPoint point(5, 5, 5);
    EXPECT_LE((VyrMathTransformation(found, foundAxis) * point).DistanceTo(turn * point), 1e-7) << angle;
  }
}

TEST(Transformations, TellRotationsFromOtherMoves) {
  const VyrMathLine axis({1, 0, 0}, VyrMathDirection(0, 0, 1));
  const VyrMathTransformation turn(1, axis), up({}, {0, 0, 0.5}), aside({}, {3, 0, 0});
  const VyrMathTransformation mirror({{1, 0, 0}, {0, 1, 0}, {0, 0, -1}}, {}),
      stretch({{2, 0, 0}, {0, 1, 0}, {0, 0, 1}}, {});
  double angle;
  VyrMathLine line;
  // A shift across the axis only moves the axis, so the product is still a turn. The shift of 0.5
  // along it makes a screw, which passes once the tolerance of 0.6 exceeds that shift.
  EXPECT_TRUE((aside * turn).IsRotation(0.001, angle, line));
  EXPECT_FALSE((up * turn).IsRotation(0.001, angle, line));
  EXPECT_TRUE((up * turn).IsRotation(0.6, angle, line));
  for (const VyrMathTransformation& move : {VyrMathTransformation(), up, mirror, stretch}) {
    EXPECT_FALSE(move.IsRotation(0.001, angle, line));
  }
  // A mirror keeps lengths and so counts as a similitude, while the stretch by 2 in one direction
  // does not.
  EXPECT_TRUE((up * turn * mirror).IsSimilitude());
  EXPECT_FALSE(stretch.IsSimilitude());
}

TEST(Transformations, ThatHoldNoNumberAreOfNoKind) {
  const double nan = std::nan("");
  const VyrMathTransformation broken({{1, 0, 0}, {0, 1, 0}, {0, 0, nan}}, {});
  EXPECT_FALSE(broken.IsIdentity());
  EXPECT_FALSE(broken.IsSimilitude());
  // The matrix here is a sound rotation and the NaN sits in the shift alone, so checking the
  // matrix is not enough. Comparisons with NaN are false, which lets it slip through tests written
  // the wrong way round.
  const VyrMathTransformation lost(VyrMathTransformation(1, VyrMathLine()).GetMatrix(), {0, nan, 0});
  double angle;
  VyrMathLine line;
  EXPECT_FALSE(lost.IsRotation(0.001, angle, line));
  EXPECT_THROW(VyrMathTransformation1D(nan, 10, 2, 20), VyrMathInputError);
}

TEST(Transformations, TimesTheirInverseAreTheIdentity) {
  const VyrMathTransformation move = VyrMathTransformation({{2, 0, 0}, {1, 3, 0}, {0, 0, 0.1}}, {1000, 2000, 3000}) *
                                     VyrMathTransformation(2, VyrMathLine({1, 2, 3}, VyrMathDirection(1, 1, 1)));
  VyrMathTransformation inverse;
  EXPECT_EQ(move.ComputeInverse(inverse), 0);
  // Uneven scaling, a turn and shifts in the thousands leave rounding in this product, which the
  // identity test has to bear.
  EXPECT_TRUE((move * inverse).IsIdentity());
  EXPECT_FALSE(move.IsIdentity());
  // The third row is the sum of the first two, so no inverse exists.
  const VyrMathTransformation flat({{1, 0, 0}, {0, 1, 0}, {1, 1, 0}}, {});
  EXPECT_NE(flat.ComputeInverse(inverse), 0);
}

TEST(Transformations, OfParametersAreExactOnTheirPoints) {
  const VyrMathPoint2D source[3] = {{0, 0}, {1, 0}, {0, 1}}, target[3] = {{2, 0}, {2, 2}, {0, 0}};
  const VyrMathTransformation2D map(source, target);
  // The unit steps go to (0, 2) and (-2, 0), so (1, 1) goes to (2, 0) + (0, 2) + (-2, 0) = (0, 2).
  // Both images have length 2 and are orthogonal, which makes the map a similitude.
  EXPECT_EQ(map * VyrMathPoint2D(1, 1), VyrMathPoint2D(0, 2));
  EXPECT_TRUE(map.IsSimilitude());
  EXPECT_FALSE(map.IsIdentity2D());
  const VyrMathPoint2D aligned[3] = {{0, 0}, {1, 1}, {2, 2}};
  EXPECT_THROW(VyrMathTransformation2D(aligned, target), VyrMathInputError);
  // From 2 to 4 the value rises by 10, a slope of 5, so 3 gives 15. Two equal parameters leave no
  // slope.
  EXPECT_EQ(VyrMathTransformation1D(2, 10, 4, 20) * 3, 15);
  EXPECT_THROW(VyrMathTransformation1D(2, 10, 2, 20), VyrMathInputError);
}
