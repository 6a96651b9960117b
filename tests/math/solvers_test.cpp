/*
 * Tests the numeric helpers on small inputs whose answers can be worked out by hand: linear
 * solvers, surface normals, point sorting and function evaluation. The solvers overwrite or fill
 * the caller's array and return a diagnostic, so the tests look at both, and also at what a
 * refusal leaves behind. Bad input is expected to come back as a diagnostic, a false or a zero.
 */
#include <gtest/gtest.h>

#include "VyrErrors.h"
#include "VyrMath3x3Matrix.h"
#include "VyrMathConstants.h"
#include "VyrMathNormal.h"
#include "VyrMathNxNFullSymMatrix.h"
#include "VyrMathNxNMatrix.h"
#include "VyrMathQuickDiscretizeFunctionX.h"
#include "VyrMathSetOfPointsND.h"
#include "VyrMathSets.h"
#include "VyrTolerance.h"

namespace {
VyrMathNxNMatrix Matrix(std::initializer_list<double> values, int size) {
  VyrMathNxNMatrix matrix(size);
  // Values go in row by row, so there must be size * size of them: with size 3 the fifth value, i
  // = 4, lands in row 1, column 1.
  int i = 0;
  for (double value : values) matrix.Set(i / size, i % size, value), ++i;
  return matrix;
}
}  // namespace

TEST(Solvers, JudgeSingularityRelativeToTheMatrix) {
  const struct {
    const char* name;
    VyrMathNxNMatrix matrix;
    VyrMathDiagnostic expected;
  } cases[] = {
      {"tiny but sound", Matrix({1e-9, 2e-9, 3e-9, -1e-9}, 2), VyrMathSuccess},
      {"rows of very different size", Matrix({1e9, 2e9, 3e-9, -1e-9}, 2), VyrMathSuccess},
      {"null first pivot", Matrix({0, 1, 0, 1, 0, 0, 0, 0, 1}, 3), VyrMathSuccess},
      {"equal rows", Matrix({1, 2, 1, 2}, 2), VyrMathSingularSystem},
      {"rows equal but for rounding", Matrix({1, 2, 1 + 1e-15, 2}, 2), VyrMathSingularSystem},
      {"null", Matrix({0, 0, 0, 0}, 2), VyrMathSingularSystem},
      {"not a number", Matrix({1, std::nan(""), 0, 1}, 2), VyrMathSingularSystem},
  };
  // The first case has a determinant of only -7e-18 and is still solvable, so a fixed threshold on
  // pivots or determinants would refuse it wrongly. The second has -7 from rows 18 orders of
  // magnitude apart, which calls for judging rows by their own size.
  for (const auto& [name, matrix, expected] : cases) {
    // Serves as right side and result at once. The systems of size 2 use the first two entries.
    double solution[3] = {3, -4, 5};
    EXPECT_EQ(matrix.Solve(solution), expected) << name;
    if (expected != VyrMathSuccess) {
      // A refused system must leave the right side as it was, which also keeps the result finite
      // when the matrix holds a NaN.
      EXPECT_EQ(solution[0], 3) << name;
    }
    for (double value : solution) EXPECT_TRUE(std::isfinite(value)) << name;
  }
}

TEST(Solvers, SolveForSeveralRightSides) {
  const VyrMathNxNMatrix matrix = Matrix({2, 1, 0, 1, 3, 1, 0, 1, 4}, 3);
  // Right sides lie one after the other, three numbers each, and the solutions replace them in the
  // same layout. The second row gives 1 * 1 + 3 * 2 + 1 * 3 = 10.
  double sides[6] = {4, 10, 14, 3, 5, 5};  // images of (1, 2, 3) and (1, 1, 1)
  EXPECT_EQ(matrix.Solve(sides, 2), VyrMathSuccess);
  const double expected[6] = {1, 2, 3, 1, 1, 1};
  for (int i = 0; i < 6; ++i) EXPECT_NEAR(sides[i], expected[i], 1e-14);
}

TEST(Solvers, TakeANullStepOnASingularSystemAtItsMinimum) {
  // The matrix is singular, but a right side this small counts as null, so the null vector solves
  // it. The equal rows above, with right side (3, -4), are refused instead.
  double solution[2] = {1e-12, -1e-11};
  EXPECT_EQ(Matrix({1, 1, 1, 1}, 2).Solve(solution), VyrMathSuccess);
  EXPECT_EQ(solution[0], 0);
  EXPECT_EQ(solution[1], 0);
}

TEST(Solvers, CholeskyRefusesWhatIsNotPositive) {
  VyrMathNxNFullSymMatrix matrix(2);
  matrix.Set(0, 0, 4);
  // Setting one of the two mirrored entries is enough in a symmetric matrix. The system then reads
  // 4 * 1 + 2 * 2 = 8 and 2 * 1 + 10 * 2 = 22.
  matrix.Set(0, 1, 2);
  matrix.Set(1, 1, 10);
  const double right[2] = {8, 22};
  double solution[2];
  EXPECT_EQ(matrix.SolveCholesky(right, solution), VyrMathSuccess);
  EXPECT_NEAR(solution[0], 1, 1e-15);
  EXPECT_NEAR(solution[1], 2, 1e-15);
  const double endless[2] = {HUGE_VAL, 1};
  EXPECT_EQ(matrix.SolveCholesky(endless, solution), VyrMathSingularSystem);
  // The refusal must not touch the earlier solution.
  EXPECT_NEAR(solution[0], 1, 1e-15);
  // Elimination leaves 1 + 1e-14 - 2 * 2 / 4 = 1e-14 as second pivot: still positive, yet no more
  // than rounding beside the entries it came from.
  matrix.Set(1, 1, 1 + 1e-14);
  EXPECT_EQ(matrix.SolveCholesky(right, solution), VyrMathSingularSystem);
}

// On a sphere of radius 2 the unit normal is half the place, and so are its derivatives.
TEST(Normals, TurnWithASphere) {
  const double u = 0.7, v = 0.4, r = 2;
  const VyrMathVector radial(std::cos(u), std::sin(u), 0), around(-std::sin(u), std::cos(u), 0), up(0, 0, 1);
  // These are the exact derivatives of r * (radial * cos(v) + up * sin(v)), so the expected normal
  // is that place divided by r and its derivatives are su / r and sv / r.
  const VyrMathVector su = around * (r * std::cos(v)), sv = radial * (-r * std::sin(v)) + up * (r * std::cos(v));
  const VyrMathVector suu = radial * (-r * std::cos(v)), suv = around * (-r * std::sin(v));
  const VyrMathVector svv = radial * (-r * std::cos(v)) - up * (r * std::sin(v));
  VyrMathVector normal, normalU, normalV;
  ASSERT_TRUE(VyrMathNormal::Eval(su, sv, suu, suv, svv, normal, normalU, normalV));
  EXPECT_LE((normal - (radial * std::cos(v) + up * std::sin(v))).Norm(), 1e-15);
  EXPECT_LE((normalU - su / r).Norm() + (normalV - sv / r).Norm(), 1e-15);
  // With a null first derivative the cross product vanishes and no normal exists.
  EXPECT_FALSE(VyrMathNormal::Eval({}, sv, suu, suv, svv, normal, normalU, normalV));
}

TEST(PointSets, SortByOneColumnAndKeepTies) {
  VyrMathSetOfPointsND set(2, 1);
  const double points[4][2] = {{2, 0}, {1, 1}, {2, 2}, {0, 3}};
  for (const auto& point : points) set.AddPoint(point);
  // The pointer leads into the set's own storage, so adding must cope with that storage growing
  // while the point is copied.
  set.AddPoint(set.GetPoint(0));
  set.Sort(0, true);
  std::string order;
  for (int i = 0; i < set.GetNumberOfPoints(); ++i) order += static_cast<char>('0' + set.GetPoint(i)[1]);
  // The key column falls as 2, 2, 2, 1, 0. The second coordinates show that the three equal keys
  // keep their order of insertion: 0, 2, then the repeated 0.
  EXPECT_EQ(order, "02013");
  EXPECT_EQ(set.GetPoint(5), nullptr);
  const double keys[4] = {3, 1, 3, 0};
  // This sort returns indexes in rising order of their keys, and the two 3s stay as 0 before 2.
  EXPECT_EQ(VyrMathSortedArray(keys, 4), (std::vector<int>{3, 1, 0, 2}));
}

TEST(Functions, AnswerInsteadOfThrowingInTheirSafeForms) {
  struct Root : VyrMathQuickDiscretizeFunctionX {
    using VyrMathQuickDiscretizeFunctionX::VyrMathQuickDiscretizeFunctionX;
    void Eval(double t, double* f) override {
      if (t < 0) throw VyrMathInputError("NoValue");
      f[0] = std::sqrt(t), f[1] = t * t;
    }
  };
  Root root(nullptr, 2, VyrGetDefaultTolerance());
  double f[2];
  VyrPointLocation location;
  EXPECT_EQ(root.EvalPoint(4, f, &location), 1);
  EXPECT_EQ(f[0], 2);
  // Root supplies values alone, so derivatives have to be found from Eval: 1 / (2 * sqrt(4)) =
  // 0.25 and 2 * 4 = 8, hence the wider tolerances.
  EXPECT_EQ(root.EvalDerivAtPoint(4, f), 1);
  EXPECT_NEAR(f[0], 0.25, 1e-9);
  EXPECT_NEAR(f[1], 8, 1e-8);
  // Eval throws for this parameter, and EvalPoint has to turn that into a count of 0 and a
  // location.
  EXPECT_EQ(root.EvalPoint(-1, f, &location), 0);
  EXPECT_EQ(location, VyrNoValidPoint);
}
