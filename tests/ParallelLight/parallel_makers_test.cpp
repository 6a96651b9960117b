/*
 * Checks which inputs the makers of parallels refuse, how the edges of a wire are mapped to its
 * length, and how an extrapolation tool judges what lies in the band of an offset. The tests share
 * a flat sheet, a wire with one corner and a maker of distance tools. PlainTool takes the place of
 * a real corner tool, so that what is tested comes from its base class.
 */
#include "CellsTest.h"
#include "HybridTest.h"
#include "TestBodies.h"
#include "VyrCreateTopDistanceTools.h"
#include "VyrCreateTopParallel.h"
#include "VyrDistanceTool.h"
#include "VyrErrors.h"
#include "VyrExtrapolParallelTool2.h"
#include "VyrInterpolatedLaw.h"
#include "VyrTopParallelFreeze.h"

// Joins nothing: for what all extrapolation tools share.
class PlainTool : public VyrExtrapolParallelTool2 {
public:
  using VyrExtrapolParallelTool2::VyrExtrapolParallelTool2;
  int ComputeExtrapolationPar(VyrBody**, VyrLaw**, VyrLaw**, VyrBody**, VyrBody**, VyrKroJournalList*, int*) override {
    return 99;
  }
  int GetExtrapInfo() override { return 0; }
  int GetConnexionInfo() override { return 0; }
};

class ParallelMakers : public HybridTest {
protected:
  // The law goes from start at 0 to end at 1. It is kept by the fixture, not by the returned tool,
  // so the tool must not be used after the fixture's bodies are gone.
  std::unique_ptr<VyrDistanceTool> MakeTool(double start, double end, short side = 1) {
    const double places[2] = {0, 1}, values[2] = {start, end};
    return std::unique_ptr<VyrDistanceTool>(VyrCreateTopEuclidianDistanceTool(
        factory_, &data_, side, Keep(factory_->CreateInterpolatedLaw(2, places, values))));
  }
  VyrBody* const sheet_ = Keep(MakeSheet(*factory_, {-20, -20, 0}, {40, 0, 0}, {0, 40, 0}));
  VyrBody* const corner_ = Keep(MakePolyline(*factory_, {{-10, 0, 0}, {0, 0, 0}, {0, 10, 0}}));
};

TEST_F(ParallelMakers, RefuseWhatCannotBeOffset) {
  VyrBody* const none = nullptr;
  VyrBody* const two = Keep(factory_->CreateBody());
  VyrBody* const point = Keep(MakePointBody(*factory_, {}));
  for (VyrBody* const body : {corner_, point}) two->AddDomain(body->GetDomain(1), 3);
  // The maker for one wire is tried with a distance that begins below zero, the maker for many
  // with one that is negative throughout. They report this with different errors.
  const auto plain = MakeTool(2, 2), varying = MakeTool(-1, 2), negative = MakeTool(-2, -2);
  const auto makeOne = [&](VyrBody* wire, VyrBody* shell, VyrDistanceTool& tool) {
    return GetErrorOf([&] { delete VyrCreateTopParallel(factory_, &data_, wire, shell, &tool); });
  };
  EXPECT_EQ(makeOne(none, sheet_, *plain), "TopOpInNull");
  EXPECT_EQ(makeOne(two, sheet_, *plain), "TopOpInNonConnectedBody");
  EXPECT_EQ(makeOne(point, sheet_, *plain), "TopOpInInvalidDimension");
  EXPECT_EQ(makeOne(corner_, corner_, *plain), "TopOpInInvalidDimension");
  EXPECT_EQ(makeOne(corner_, sheet_, *varying), "TopOpInParallelNegativeValues_ERR_6302");
  const auto makeMany = [&](VyrBody* wires, VyrDistanceTool& tool) {
    PlainTool extrapolation(factory_, &data_, &tool, sheet_);
    return GetErrorOf([&] { delete VyrCreateTopParallel(&extrapolation, wires); });
  };
  EXPECT_EQ(makeMany(sheet_, *plain), "TopOpInInvalidDimension");
  EXPECT_EQ(makeMany(two, *negative), "TopOpInParallelNegativeValuesForG1_ERR_6314");
  EXPECT_EQ(makeMany(corner_, *negative), "TopOpInParallelNegativeValuesForG1_ERR_6314");
}

// The count starts at 7 to show that a body without a wire resets it to 0. The two edges are 10
// long each, so their middles lie at 0.25 and 0.75 of the wire. The caller owns the laws and the
// array: the laws go back to the factory and the array to std::free.
TEST_F(ParallelMakers, MapTheEdgesOfAWireToItsLength) {
  int count = 7;
  VyrLaw** laws = nullptr;
  VyrTopParallelFreeze::GetMappings(factory_, &data_, sheet_, count, laws);
  EXPECT_EQ(count, 0);
  VyrTopParallelFreeze::GetMappings(factory_, &data_, corner_, count, laws);
  ASSERT_EQ(count, 2);
  const VyrListPtrVyrEdge edges = CellsOf<VyrEdge>(corner_);
  for (int i : {0, 1}) {
    VyrCrvParam middle;
    middle.SetParam(0.5, edges[i + 1]->GetLimits());
    EXPECT_NEAR(laws[i]->Eval(middle.GetParam()), 0.25 + 0.5 * i, 1e-9);
    factory_->Remove(laws[i]);
  }
  std::free(laws);
}

// The wire turns left; its right side is the outer one.
TEST_F(ParallelMakers, TellWhatLiesInTheBandOfTheOffset) {
  VyrBody* const wire = LayDown(corner_, sheet_);
  // The answer is 1 inside the band and -1 outside, be it too far away or on the other side. The
  // distance is the plain one to the nearest place, without a sign: (2.5, -2.5) is sqrt(12.5) =
  // 3.54 from the corner and so beyond 3.
  struct {
    const char* what;
    std::vector<VyrMathPoint> target;
    short side;
    int answer;
    double distance;
  } const cases[] = {{"beside the first edge", {{-5, 1, 0}}, 1, 1, 1},
                     {"a wire beside it", {{-5, 7, 0}, {-5, 1, 0}}, 1, 1, 1},
                     {"too far away", {{-5, 4, 0}}, 1, -1, 4},
                     {"on the other side", {{-5, -1, 0}}, 1, -1, 1},
                     {"beside the second edge", {{2, 5, 0}}, -1, 1, 2},
                     {"in front of the corner", {{1, -1, 0}}, -1, 1, std::sqrt(2)},
                     {"in front of it, too far away", {{2.5, -2.5, 0}}, -1, -1, std::sqrt(12.5)},
                     {"inside of the corner", {{-1.5, 1, 0}}, 1, 1, 1}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    const auto distanceTool = MakeTool(3, 3, one.side);
    PlainTool tool(factory_, &data_, distanceTool.get(), sheet_);
    VyrBody* const target =
        Keep(one.target.size() == 1 ? MakePointBody(*factory_, one.target[0]) : MakePolyline(*factory_, one.target));
    double offset = 0, distance = 0;
    EXPECT_EQ(tool.ComputeInMatter(wire, nullptr, target, offset, distance), one.answer);
    EXPECT_NEAR(offset, 3, 1e-9);
    EXPECT_NEAR(distance, one.distance, 1e-6);
    // A sheet is neither a point nor a wire, and the answer 0 belongs to neither side of the band.
    EXPECT_EQ(tool.ComputeInMatter(wire, nullptr, sheet_, offset, distance), 0);
  }
}
