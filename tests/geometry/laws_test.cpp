/*
 * Checks laws, functions of one parameter, in three forms: interpolated through points, constant
 * by pieces, and chained from other laws. The fixture builds them from plain vectors, and the
 * tests then probe values, derivatives at the joins, extrema, solutions of "law equals value" and
 * splitting. Evaluation at a jump takes a side, and the expectations on steps and chains depend on
 * it. The last test makes sure that refused input leaves no object behind in the factory.
 */
#include <gtest/gtest.h>

#include "FactoryGuard.h"
#include "VyrCompositeLaw.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrInterpolatedLaw.h"
#include "VyrLawUtilities.h"
#include "VyrMathConstants.h"

namespace {

class Laws : public FactoryTest {
protected:
  // utilities takes factory_ during construction, so the base class must have it ready in its own
  // constructor; SetUp would run too late.
  Laws() : utilities(factory_) {}

  // The count comes from parameters alone, so values must be at least as long.
  VyrInterpolatedLaw* Interpolate(const std::vector<double>& parameters, const std::vector<double>& values) {
    return Keep(factory_->CreateInterpolatedLaw(static_cast<int>(parameters.size()), parameters.data(), values.data()));
  }
  VyrLaw* Step(const std::vector<double>& parameters, const std::vector<double>& values) {
    return Keep(
        utilities.CreatePiecewiseConstantLaw(static_cast<int>(parameters.size()), parameters.data(), values.data()));
  }

  VyrLawUtilities utilities;
};

TEST_F(Laws, InterpolationIsExactSmoothAndWithoutOvershoot) {
  const std::vector<double> at{0, 1, 1.5, 4, 5, 9, 10}, value{2, 3, 7, 7.5, 7.5, 20, 1};
  VyrInterpolatedLaw* law = Interpolate(at, value);
  for (std::size_t i = 0; i < at.size(); ++i) EXPECT_NEAR(law->Eval(at[i]), value[i], 1e-12);
  const auto& pieces = law->GetPolynomials();
  for (std::size_t i = 1; i < pieces.size(); ++i) {
    for (int order : {1, 2}) {
      EXPECT_NEAR(pieces[i - 1].EvalDerivative(order, at[i]), pieces[i].EvalDerivative(order, at[i]), 1e-9) << at[i];
    }
  }
  for (std::size_t i = 1; i < at.size(); ++i) {
    double last = value[i - 1];
    // Between two points the law may move only towards the next value. From 4 to 5 both values are
    // 7.5 and the sense is -1, so a rise fails at once, and a dip fails when it climbs back to
    // 7.5.
    const double sense = value[i] > value[i - 1] ? 1 : -1;
    for (int k = 1; k <= 50; ++k) {
      const double next = law->Eval(std::lerp(at[i - 1], at[i], k / 50.0));
      EXPECT_GE((next - last) * sense, -1e-9) << at[i - 1] << " " << k;
      last = next;
    }
  }
  double least, greatest;
  law->GetExtrema(least, greatest);
  EXPECT_NEAR(least, 1, 1e-12);
  EXPECT_NEAR(greatest, 20, 1e-12);
  // Outside its range a law that is not periodic keeps the value of the nearer end.
  EXPECT_EQ(law->Eval(-5), law->Eval(0));
  EXPECT_EQ(law->Eval(50), law->Eval(10));

  // Points of a straight line, and of a calm curve.
  VyrInterpolatedLaw* line = Interpolate({1, 3, 4}, {10, 20, 25});
  EXPECT_NEAR(line->Eval(2), 15, 1e-12);
  std::vector<double> angles, sines;
  for (int i = 0; i <= 12; ++i) angles.push_back(i / 12.0), sines.push_back(std::sin(Vyr2PI * i / 12));
  VyrInterpolatedLaw* wave = Interpolate(angles, sines);
  wave->SetPeriodic(1);
  // The first and last parameters lie in the intervals next to the join of the period, where a
  // bend would show first; shifting by whole periods must not change the value.
  for (const double t : {0.02, 0.21, 0.55, 0.98}) {
    EXPECT_NEAR(wave->Eval(t), std::sin(Vyr2PI * t), 2e-3);
    EXPECT_NEAR(wave->Eval(t + 3), wave->Eval(t), 1e-12);
    EXPECT_NEAR(wave->Eval(t - 1), wave->Eval(t), 1e-12);
  }
  const auto& round = wave->GetPolynomials();
  for (int order : {1, 2}) {
    EXPECT_NEAR(round.front().EvalDerivative(order, 0), round.back().EvalDerivative(order, 1), 1e-9);
  }
}

TEST_F(Laws, ImposedDerivativesHold) {
  VyrInterpolatedLaw* law = Interpolate({0, 2, 5}, {1, 2, 4});
  // The index counts points, not pieces: 2 is the point at parameter 5, the end of the second
  // piece. With three points, index 3 is already out of range and throws.
  law->SetFirstDerivative(0, 0.25);
  law->SetSecondDerivative(0, -0.1);
  law->SetFirstDerivative(2, 1.5);
  EXPECT_NEAR(law->GetPolynomials()[0].EvalDerivative(1, 0), 0.25, 1e-12);
  EXPECT_NEAR(law->GetPolynomials()[0].EvalDerivative(2, 0), -0.1, 1e-12);
  EXPECT_NEAR(law->GetPolynomials()[1].EvalDerivative(1, 5), 1.5, 1e-12);
  EXPECT_THROW(law->SetFirstDerivative(3, 0), VyrError);
}

TEST_F(Laws, SolutionsComeOnceInOrder) {
  VyrLaw* up = Interpolate({0, 4, 10}, {0, 1, 9});
  VyrLaw* hill = Interpolate({0, 5, 10}, {0, 8, 0});
  VyrLaw* steps = Step({0, 1, 2, 3, 4}, {5, 7, 7, 5, 0});
  struct Case {
    const char* name;
    VyrLaw* law;
    double value, tolerance;
    int count;
  };
  // A step holds its value up to the next parameter, so steps has 5 on 0 to 1, 7 on 1 to 3 and 5
  // on 3 to 4. The value 5 is thus found twice, 7 once although two pieces carry it, and 6 not at
  // all, as a jump does not pass through it. Near the top of the hill two crossings closer than
  // the tolerance allows count as one.
  for (const Case& c : std::initializer_list<Case>{{"inside", up, 3, 1e-6, 1},
                                                   {"at a point", up, 1, 1e-3, 1},
                                                   {"at the end", up, 9, 1e-6, 1},
                                                   {"just past the end", up, 9 + 1e-7, 1e-6, 1},
                                                   {"past the end", up, 9.1, 1e-6, 0},
                                                   {"both sides of the hill", hill, 3, 1e-6, 2},
                                                   {"the top", hill, 8, 1e-6, 1},
                                                   {"just under the top", hill, 8 - 1e-4, 1e-3, 1},
                                                   {"two steps", steps, 5, 1e-6, 2},
                                                   {"a long step", steps, 7, 1e-6, 1},
                                                   {"a short dip", Step({0, 10, 11, 12}, {5, 0, 5, 5}), 5, 1e-6, 2},
                                                   {"a jump", steps, 6, 1e-6, 0}}) {
    VyrRawColldouble found;
    EXPECT_EQ(c.law->Solve(c.value, c.tolerance, found), c.count) << c.name;
    ASSERT_EQ(found.Size(), c.count) << c.name;
    for (int i = 1; i <= c.count; ++i) EXPECT_NEAR(c.law->Eval(found[i]), c.value, c.tolerance) << c.name;
    if (c.count == 2) {
      EXPECT_LT(found[1], found[2]) << c.name;
    }
  }
}

TEST_F(Laws, ConstantAndStepped) {
  VyrLaw* constant = Step({-VyrMathInfinite, VyrMathInfinite}, {3, 3});
  double least, greatest, start, end;
  constant->GetExtrema(least, greatest);
  EXPECT_EQ(least, 3);
  EXPECT_EQ(greatest, 3);
  constant->GetParameterRange(start, end);
  EXPECT_EQ(end, VyrMathInfinite);
  constant->Scale(2);
  EXPECT_EQ(constant->Eval(-1e7), 6);
  VyrLaw* steps = Step({0, 1, 2}, {5, 7, 7});
  // The second argument picks the side at a jump: 0 the value before it, 1 the value after.
  EXPECT_EQ(steps->Eval(1, 0), 5);
  EXPECT_EQ(steps->Eval(1, 1), 7);
}

TEST_F(Laws, ChainsOutliveTheirPartsAndSplit) {
  VyrInterpolatedLaw *first = Interpolate({0, 2}, {0, 2}), *second = Interpolate({2, 3}, {2, 3});
  VyrInterpolatedLaw *third = Interpolate({3, 5}, {3, 9}), *fourth = Interpolate({5, 6}, {1, 1});
  first->SetFirstDerivative(0, 2);
  first->SetSecondDerivative(1, 0);
  VyrCompositeLaw* chain = Keep(utilities.CreateCompositeLaw({first, second, third, fourth}));
  // The chain must not need its parts any longer: once they are removed, it is the first object
  // the factory still lists.
  for (VyrLaw* law : {first, second, third, fourth}) factory_->Remove(law);
  EXPECT_EQ(factory_->Next(nullptr), chain);

  EXPECT_EQ(chain->GetNumberOfBreaks(), 5);
  EXPECT_EQ(chain->GetBreakParameter(2), 3);
  // Breaks are numbered from the start of the chain, here 0, 2, 3, 5 and 6. At 3 the values meet
  // but the average slope goes from 1 to 3, hence 0; at 5 the value jumps from 9 to 1, hence -1.
  EXPECT_EQ(chain->GetContinuityAt(0, 1e-3), 2);
  EXPECT_EQ(chain->GetContinuityAt(2, 1e-3), 0);
  EXPECT_EQ(chain->GetContinuityAt(3, 1e-3), -1);
  EXPECT_TRUE(chain->HasPointDiscontinuities());
  EXPECT_EQ(chain->Eval(5, 0), 9);
  EXPECT_EQ(chain->Eval(5, 1), 1);

  VyrLaw *low = nullptr, *high = nullptr;
  // The cut falls inside the first piece, so high must hold the rest of that piece, checked at
  // 1.9, as well as the later ones, checked at 5.5. Cutting at the very end, 6, is refused.
  utilities.SplitALaw(chain, 1.3, 1e-6, low, high);
  Keep(low);
  Keep(high);
  double start, end;
  low->GetParameterRange(start, end);
  EXPECT_EQ(end, 1.3);
  EXPECT_NEAR(low->Eval(0.7), chain->Eval(0.7), 1e-12);
  EXPECT_NEAR(high->Eval(1.9), chain->Eval(1.9), 1e-12);
  EXPECT_NEAR(high->Eval(5.5), chain->Eval(5.5), 1e-12);
  EXPECT_THROW(utilities.SplitALaw(chain, 6, 1e-6, low, high), VyrError);

  VyrRawCollPV pieces;
  chain->GetPieces(pieces);
  EXPECT_EQ(pieces.Size(), 4);
  EXPECT_EQ(Keep(utilities.CreateCompositeLaw({chain}))->GetNumberOfBreaks(), 5);
}

// there is created last, so finding nothing after it proves that none of the refused calls left an
// object. In the last of them the ranges leave a gap from 1 to 2.
TEST_F(Laws, BadInputMakesNothing) {
  VyrLaw *here = Interpolate({0, 1}, {0, 1}), *there = Interpolate({2, 3}, {0, 1});
  EXPECT_THROW(Interpolate({0}, {1}), VyrError);
  EXPECT_THROW(Interpolate({0, 0}, {1, 2}), VyrError);
  EXPECT_THROW(Interpolate({0, 1}, {1, std::nan("")}), VyrError);
  EXPECT_THROW(Step({1, 0}, {1, 2}), VyrError);
  EXPECT_THROW(utilities.CreateCompositeLaw({}), VyrError);
  EXPECT_THROW(utilities.CreateCompositeLaw({here, nullptr}), VyrError);
  EXPECT_THROW(utilities.CreateCompositeLaw({here, there}), VyrError);
  EXPECT_EQ(factory_->Next(there), nullptr);
}

}  // namespace
