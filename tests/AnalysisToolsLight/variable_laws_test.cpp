/*
 * Checks the laws that a variable parallel operation builds along a wire: one mapping law per
 * edge, from edge parameter to fraction of the total length, and one radius law over that
 * fraction. The fixture builds a wire of three edges, and MakeLaw turns pairs of place and value
 * into the arrays the constructor takes.
 */
#include "CellsTest.h"
#include "TestBodies.h"
#include "VyrCircle.h"
#include "VyrErrors.h"
#include "VyrLaw.h"
#include "VyrLine.h"
#include "VyrVariableParallelLaw.h"

class VariableLaws : public CellsTest {
protected:
  // Three edges of 10, 20 and 10, the second one a circle.
  std::unique_ptr<VyrVariableParallelLaw> MakeLaw(const std::vector<int>& orientations, bool isClosed, int mode,
                                                  const std::vector<std::pair<double, double>>& values) {
    std::vector<int> edges, types(values.size(), 0);
    std::vector<double> places, heights, derivatives(values.size(), 0);
    for (const auto& [place, height] : values) {
      // Edges count from 0 here, so each value sits on the middle edge, and its place is a
      // fraction of that edge and not of the wire.
      edges.push_back(1);
      places.push_back(place);
      heights.push_back(height);
    }
    return std::make_unique<VyrVariableParallelLaw>(factory_, level_, 3, edges_, orientations.data(), isClosed,
                                                    static_cast<int>(values.size()), edges.data(), places.data(),
                                                    heights.data(), types.data(), derivatives.data(), mode);
  }

  // Built while the fixture is constructed, so the base class must have its factory ready in its
  // constructor. The arc has radius 10 and angle 2, hence length 20.
  const VyrListPtrVyrEdge edges_ = CellsOf<VyrEdge>(
      Keep(MakeWireBody(*factory_, {factory_->CreateLine(VyrMathPoint(0, -10, 0), VyrMathPoint(0, 0, 0)),
                                    factory_->CreateCircle(VyrMathPlane({-10, 0, 0}, {1, 0, 0}, {0, 1, 0}), 10, 0, 2),
                                    factory_->CreateLine(VyrMathPoint(-10 + 10 * std::cos(2), 10 * std::sin(2), 0),
                                                         VyrMathPoint(-20 + 10 * std::cos(2), 10 * std::sin(2), 0))})));
};

TEST_F(VariableLaws, MapEachEdgeToItsPartOfTheLength) {
  const double starts[] = {0, 0.25, 0.75, 1};
  for (const int mode : {0, 1}) {
    for (const std::vector<int>& orientations : {std::vector<int>{1, 1, 1}, std::vector<int>{-1, 1, -1}}) {
      const auto law = MakeLaw(orientations, false, mode, {{0, 5}});
      for (int i = 0; i < 3; ++i) {
        VyrCrvParam start, end, at;
        edges_[i + 1]->GetEndParams(start, end);
        for (const double part : {0.0, 0.3, 1.0}) {
          at.SetParam(part, start, end);
          const double along = orientations[i] == 1 ? part : 1 - part;
          // The lengths 10, 20 and 10 of 40 give the limits 0, 0.25, 0.75 and 1. On the first
          // edge, reversed, part 0.3 becomes 0.7 and maps to 0.175. The list of edges counts from
          // 1, the laws from 0.
          EXPECT_NEAR(law->GetOneMappingLaw(i)->Eval(at.GetParam()), std::lerp(starts[i], starts[i + 1], along), 1e-9);
        }
      }
    }
  }
}

TEST_F(VariableLaws, KeepTheGivenValues) {
  const auto one = MakeLaw({1, 1, 1}, false, 1, {{0.5, 5}});
  for (const double at : {0.0, 0.4, 1.0}) EXPECT_NEAR(one->GetRadiusLaw()->Eval(at), 5, 1e-12);
  // A reversed edge counts from its other end; of two values in one place the first stays.
  const auto two = MakeLaw({1, -1, 1}, false, 1, {{0, 1}, {0.8, 3}, {0.8, 4}});
  // The middle edge covers 0.25 to 0.75, so reversed its place 0 falls on 0.75 and 0.8 on 0.75 -
  // 0.8 * 0.5 = 0.35.
  EXPECT_NEAR(two->GetRadiusLaw()->Eval(0.75), 1, 1e-9);
  EXPECT_NEAR(two->GetRadiusLaw()->Eval(0.35), 3, 1e-9);
  // Round and round.
  const auto closed = MakeLaw({1, 1, 1}, true, 1, {{0, 1}, {1, 3}});
  EXPECT_NEAR(closed->GetRadiusLaw()->Eval(0.25), 1, 1e-9);
  EXPECT_NEAR(closed->GetRadiusLaw()->Eval(1.25), 1, 1e-9);
  EXPECT_NEAR(closed->GetRadiusLaw()->Eval(0.75), 3, 1e-9);

  VyrLaw* const kept = one->GetOneMappingLaw(1);
  // From here on the mapping laws belong to the test, which hands each of them to Keep.
  one->DontDeleteMappingLaw();
  for (int i = 0; i < 3; ++i) Keep(one->GetOneMappingLaw(i));
  EXPECT_FALSE(kept->IsDeleted());
}
