#include <array>
#include <random>

#include "JoinedSheetsTest.h"
#include "PatchBody.h"
#include "QuillonSweep.h"
#include "TrimFactories.h"
#include "VyrHybTrim.h"
#include "VyrMathConstants.h"
#include "VyrMathPlane.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPlane.h"

namespace {
class TrimsOfJoinedSheets : public JoinedSheetsTest {
protected:
  // Of 10 x 20 x 10, with round edges along y.
  VyrBody* MakeRoundedBlock(const std::array<double, 4>& radii) {
    VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane(VyrMathO, kX, kZ)));
    const auto at = [&](const VyrMathPoint& point) { return VyrSurParam(point.GetX(), point.GetZ(), plane); };
    const VyrMathPoint corners[] = {{0, 0, 0}, {10, 0, 0}, {10, 0, 10}, {0, 0, 10}};
    const VyrMathVector ways[] = {kX, kZ, -kX, -kZ};
    PatchBody::Loop loop;
    for (int i = 0; i < 4; ++i) {
      const int next = (i + 1) % 4;
      const VyrMathPoint to = corners[next] - ways[i] * radii[next];
      loop.push_back({factory_->CreatePLine(plane, at(corners[i] + ways[i] * radii[i]), at(to))});
      if (radii[next] == 0) continue;
      const VyrSurParam centre = at(to + ways[next] * radii[next]);
      loop.push_back({factory_->CreatePCircle(plane, centre, radii[next], kPi / 2 * (i - 1), kPi / 2 * i)});
    }
    PatchBody parts(*factory_);
    parts.AddFace(plane, {loop});
    VyrPrismBasic prism(factory_, NewData(), Keep(parts.MakeShell()), kY, 0, 20);
    prism.SetSurfacicResult(0);
    prism.Run();
    return Keep(MakeFreeShells(prism.GetResult()));
  }
};
}  // namespace

// Two joined panels cross where both have their gaps. In the third case the section in the gap is the only one there.
// It ends where the other one does: there a piece of the section never leaves the corner. Then both sheets of either
// panel cross those of the other one, the lower level sheets pass through the gap of the upright ones, the border
// of a level sheet ends farther out than the section, and an upright sheet crosses a level one halfway.
TEST_F(TrimsOfJoinedSheets, WhereTheirGapsMeet) {
  const struct {
    double start;
    VyrMathVector shifts[4];
    bool isSideBySide = false;  // the upright ones
  } cases[] = {
      {-1, {{0.002, 0.006, 0.02}, {0.004, -0.02, 0.004}, {-0.009, 0.019, 0.013}, {-0.02, 0.002, -0.007}}},
      {0, {{0.006, -0.01, 0.013}, {-0.014, -0.004, -0.018}, {-0.011, -0.009, 0.004}, {-0.02, -0.009, 0.013}}},
      {0, {{-0.012, 0.012, 0.006}, {-0.005, 0.001, -0.004}, {-0.001, 0, 0.019}, {-0.009, -0.002, 0.015}}},
      {-1, {{0.01, -0.004, -0.003}, {0.002, -0.018, 0.001}, {0, 0.002, -0.014}, {-0.013, -0.003, -0.018}}},
      {-1, {{-0.018, 0.016, -0.01}, {-0.013, 0.017, -0.008}, {-0.017, 0.011, -0.017}, {-0.003, 0.002, -0.002}}},
      {-1, {{0.018, -0.005, 0.017}, {-0.001, 0.001, -0.014}, {-0.015, 0.012, -0.003}, {0.004, 0.012, -0.017}}, true},
      {-1, {{-0.007, 0.009, 0.012}, {-0.004, 0.01, 0.001}, {0.001, 0.02, 0}, {-0.007, -0.016, -0.013}}},
      {-1, {{0.006, 0.011, -0.004}, {-0.008, 0.02, 0.014}, {0.006, 0, 0.003}, {0.017, 0.009, -0.005}}},
      {-1, {{-0.018, 0.019, 0.002}, {-0.018, -0.012, 0.006}, {-0.014, -0.001, -0.019}, {-0.013, 0.003, 0.007}}},
      {-1, {{0.017, 0.002, -0.008}, {0.01, 0.002, -0.008}, {0.016, -0.018, -0.009}, {-0.017, -0.003, 0.016}}}};
  for (const auto& [start, shifts, isSideBySide] : cases) {
    SCOPED_TRACE(shifts[0].GetX());
    const VyrMathVector across = kY * 20, along = kY * (20 - 2 * start);
    const auto at = [&, &moves = shifts](int i, double x, double y, double z) {
      return VyrMathPoint(x, y, z) + moves[i];
    };
    VyrListPtrVyrBody level{Keep(MakeSheet(*factory_, at(0, 0, 0, 0), kX * 10, across)),
                            Keep(MakeSheet(*factory_, at(1, 10, 0, 0), kX * 10, across))};
    const VyrMathVector length = isSideBySide ? along * 0.5 : along, height = kZ * (isSideBySide ? 20 : 10);
    VyrListPtrVyrBody upright{
        Keep(MakeSheet(*factory_, at(2, 10, start, -10), length, height)),
        Keep(MakeSheet(*factory_, isSideBySide ? at(3, 10, 10, -10) : at(3, 10, start, 0), length, height))};
    VyrBody *const first = Join(level), *const second = Join(upright);
    // The section ends inside the longer one, which stays whole.
    const double area = 200 + (start < 0 ? 440 : 200);
    for (const int side1 : {-1, 1}) {
      for (const int side2 : {-1, 1}) {
        VyrBody* const result = Trim(first, second, side1, side2);
        EXPECT_NEAR(MeasureArea(result), area, 1);
        EXPECT_EQ(FindFaults(result), "");
      }
    }
  }
}

// The joints run along each other, and their ends lie in one place or apart. Each sheet is moved at random within the
// gap.
TEST_F(TrimsOfJoinedSheets, WhereJointsRunAlongJoints) {
  for (const unsigned seed : {1, 3, 13, 20, 27, 41, 64, 79, 91, 112, 234, 359, 415, 633}) {
    SCOPED_TRACE(seed);
    const double gap = seed % 2 ? 0.02 : 0.005, shift = seed % 3 * 3.5;
    std::mt19937 random(seed);
    const auto draw = [&] { return 0.29 * gap * (2.0 * random() / std::mt19937::max() - 1); };
    VyrListPtrVyrBody level, upright;
    const auto add = [&](VyrListPtrVyrBody& sheets, const VyrMathPoint& corner, const VyrMathVector& along,
                         const VyrMathVector& up) {
      const double x = draw(), y = draw(), z = draw();
      sheets.Append(Keep(MakeSheet(*factory_, corner + VyrMathVector(x, y, z), along, up)));
    };
    for (const double y : {0, 10, 20}) {
      for (const double x : {0, 10}) add(level, {x, y, 0}, kX * 10, kY * 10);
    }
    for (double y = shift > 0 ? -10 : 0; y < 30; y += 10) {
      for (const double z : {-10, 0}) add(upright, {10, y + shift, z}, kY * 10, kZ * 10);
    }
    VyrBody *const first = Join(level, gap * 1.2), *const second = Join(upright, gap * 1.2);
    // The section ends inside the longer one, which stays whole.
    const double area = 300 + (shift > 0 ? 800 : 300);
    for (const int side1 : {-1, 1}) {
      for (const int side2 : {-1, 1}) {
        VyrBody* const result = Trim(first, second, side1, side2);
        EXPECT_NEAR(MeasureArea(result), area, 60 * gap);
        EXPECT_EQ(FindFaults(result), "");
      }
    }
  }
}

// The level joint runs a little below the upright one, farther than the gaps there are wide.
TEST_F(TrimsOfJoinedSheets, WhereAJointPassesBelowAnother) {
  const auto make = [&](const VyrMathPoint& corner, const VyrMathVector& along, const VyrMathVector& up) {
    return Keep(MakeSheet(*factory_, corner, along, up));
  };
  VyrListPtrVyrBody level{make({0, 0, -0.008}, kX * 9.997, kY * 30), make({10.007, 0, 0.003}, kX * 10, kY * 10),
                          make({10.003, 10.006, -0.005}, kX * 10, kY * 20)};
  VyrListPtrVyrBody upright{make({9.996, -5, 0.006}, kY * 17.11, kZ * 10),
                            make({10.002, 12.1, 0.006}, kY * 22.9, kZ * 10),
                            make({9.999, -5, -9.995}, kY * 40, kZ * 10)};
  VyrBody *const first = Join(level, 0.024), *const second = Join(upright, 0.024);
  for (const int side1 : {-1, 1}) {
    for (const int side2 : {-1, 1}) {
      EXPECT_NEAR(MeasureArea(Trim(first, second, side1, side2)), 300 + 800, 0.2);
    }
  }
}

// The lower upright sheet ends below the level ones, within its gap: its joint passes theirs at a slant, beside the
// section.
TEST_F(TrimsOfJoinedSheets, WhereJointsPassAtASlant) {
  constexpr double kTurn = 0.216185;
  const VyrMathVector way(std::sin(kTurn), std::cos(kTurn), 0);
  VyrListPtrVyrBody level{Keep(MakeSheet(*factory_, {0.0015, 0.0111, 0.0008}, kX * 20, kY * 10)),
                          Keep(MakeSheet(*factory_, {20.0178, 0.0145, 0.0024}, kX * 20, kY * 10))};
  VyrListPtrVyrBody upright{Keep(MakeSheet(*factory_, {16.855, -9.7664, -10.0093}, way * 30, kZ * 10)),
                            Keep(MakeSheet(*factory_, {16.8836, -9.7711, -0.0188}, way * 30, kZ * 10))};
  VyrBody *const first = Join(level), *const second = Join(upright);
  // The section ends inside the upright ones, which stay whole.
  const double left = 10 * (16.8836 + (5 + 9.7711) * std::tan(kTurn));
  for (const int side2 : {-1, 1}) {
    EXPECT_NEAR(MeasureArea(Trim(first, second, 1, side2)), 600 + left, 0.3);
    EXPECT_NEAR(MeasureArea(Trim(first, second, -1, side2)), 1000 - left, 0.3);
  }
}

// The joint of the upright sheets runs along the section and crosses that of the level ones at a flat angle: what
// crosses the sheets there lies up to a millimetre apart on either side of a joint.
TEST_F(TrimsOfJoinedSheets, WhereJointsCrossAtAFlatAngle) {
  for (const unsigned seed :
       {0,    3,    7,    10,   15,   16,   17,   19,   44,   54,   82,   105,   145,   198,   289,   376,  390,
        454,  496,  516,  551,  569,  606,  631,  664,  757,  875,  990,  1001,  1047,  1278,  1406,  1452, 1461,
        1552, 1952, 1974, 2346, 2493, 2961, 2990, 3080, 3256, 8649, 9644, 10028, 12582, 21383, 21654, 30140}) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    const auto draw = [&](double most) { return most * (2.0 * random() / std::mt19937::max() - 1); };
    const double gap = seed % 3 == 0 ? 0.05 : seed % 3 == 1 ? 0.02 : 0.005, turn = draw(0.25), crossing = 15 + draw(10);
    const auto make = [&](const VyrMathPoint& corner, const VyrMathVector& u, const VyrMathVector& v) {
      const double x = draw(0.29 * gap), y = draw(0.29 * gap), z = draw(0.29 * gap);
      return Keep(MakeSheet(*factory_, corner + VyrMathVector(x, y, z), u, v));
    };
    const VyrMathVector way(std::sin(turn), std::cos(turn), 0);
    const VyrMathPoint start = VyrMathPoint(10, crossing, 0) - way * (crossing + 5);
    VyrListPtrVyrBody level{make({0, 0, 0}, kX * 10, kY * 30), make({10, 0, 0}, kX * 10, kY * 30)};
    VyrListPtrVyrBody upright{make(start - kZ * 10, way * 40, kZ * 10), make(start, way * 40, kZ * 10)};
    VyrBody *const first = Join(level, gap * 1.2), *const second = Join(upright, gap * 1.2);
    // The section ends inside the upright ones, which stay whole. A third panel parts the result.
    VyrListPtrVyrBody across{make({-30, 25, -16}, kX * 80, kZ * 16), make({-30, 25, 0}, kX * 80, kZ * 16)};
    VyrBody* const third = Join(across, gap * 1.2);
    const double left = 300 + 30 * (15 - crossing) * std::tan(turn);
    for (const int side2 : {-1, 1}) {
      for (const auto& [side1, area] : {std::pair(1, left), {-1, 600 - left}}) {
        VyrBody* const result = Trim(first, second, side1, side2);
        EXPECT_NEAR(MeasureArea(result), 800 + area, 60 * gap);
        EXPECT_EQ(FindFaults(result), "");
        if (side1 == -1 && side2 == -1) CheckParts(result, third, MeasureArea(result), 60 * gap);
      }
    }
  }
}

// The first trim leaves narrow tips between joints, which the third panel parts; there and along the slanted panel up
// to three sheets meet. Some sections run beside a joint so tight that a strip between the two would have no width.
TEST_F(TrimsOfJoinedSheets, ArePartedAgainAcrossTheTipsThatATrimLeaves) {
  for (const unsigned seed : {71,   104,  277,  383,  981,  1160, 1191, 1290, 1717,  2511,  2844,  2949,  3027,
                              3447, 4322, 4414, 7161, 7557, 7851, 7975, 9024, 10269, 20420, 21655, 21898, 30430}) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed + 1000000);
    const auto draw = [&](double most) { return most * (2.0 * random() / std::mt19937::max() - 1); };
    const auto pick = [&](unsigned count) { return static_cast<int>(random() % count); };
    const auto drawAtTimes = [&](double most) { return pick(2) ? 0 : draw(most); };
    const double gap = std::array{0.003, 0.01, 0.02, 0.05}[pick(4)];
    const double turn = pick(4) ? draw(0.25) : drawAtTimes(1.2), lean = drawAtTimes(0.6);
    const double crossing = 15 + draw(10), joint = 10 + 10 * pick(2), rise = drawAtTimes(2 * gap);
    const auto make = [&](const VyrMathPoint& corner, const VyrMathVector& u, const VyrMathVector& v) {
      const double x = draw(0.29 * gap), y = draw(0.29 * gap), z = draw(0.29 * gap);
      return Keep(MakeSheet(*factory_, corner + VyrMathVector(x, y, z), u, v));
    };
    // Two rows of up to three sheets.
    const auto makeUpright = [&](const VyrMathPoint& at, double angle, double slant, double up, double height) {
      const VyrMathVector way(std::sin(angle), std::cos(angle), 0), aside(std::cos(angle), -std::sin(angle), 0);
      const VyrMathVector high = kZ * std::cos(slant) + aside * std::sin(slant);
      const VyrMathPoint start = at - way * 40 + high * up;
      const int most = 1 + pick(3);
      VyrListPtrVyrBody sheets;
      for (const double from : {-height, 0.0}) {
        const int count = pick(2) ? 1 : most;
        double begin = 0;
        for (int i = 1; i <= count; ++i) {
          const double end = i == count ? 80 : 80.0 * i / count + draw(5);
          sheets.Append(make(start + way * begin + high * from, way * (end - begin), high * height));
          begin = end;
        }
      }
      return Join(sheets, gap * 1.2);
    };
    VyrListPtrVyrBody sheets;
    const int parted = pick(3);
    for (const int i : {0, 1, 2}) {
      const double end = i == parted ? 15 + draw(8) : 30;
      sheets.Append(make({10.0 * i, 0, 0}, kX * 10, kY * end));
      if (i == parted) sheets.Append(make({10.0 * i, end, 0}, kX * 10, kY * (30 - end)));
    }
    VyrBody* const level = Join(sheets, gap * 1.2);
    VyrBody* const upright = makeUpright({joint, crossing, 0}, turn, lean, rise, 10);
    const double third = 5 + 10 * pick(3) + drawAtTimes(3), up = drawAtTimes(2), angle = kPi / 2 + drawAtTimes(0.2);
    VyrBody* const across = makeUpright({15, third, 0}, angle, 0, up, 16);
    const int side = pick(4);
    VyrBody* const trimmed = Trim(level, upright, side % 2 ? 1 : -1, side < 2 ? -1 : 1);
    EXPECT_EQ(FindFaults(trimmed), "");
    CheckParts(trimmed, across, MeasureArea(trimmed), 0.05 + 100 * gap);
  }
}

// The floor meets the upright sheets right above their joint, which has a corner on its way: within the resolution of
// the lower sheet, whose border it follows there. It reaches beyond them on both sides, and stays whole.
TEST_F(TrimsOfJoinedSheets, AlongASoundJointWithACorner) {
  constexpr double kLow = -0.0014, kHigh = -0.0006, kNext = 40.003;
  VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane({0, 0, 0}, kY, kZ)));
  const auto make = [&](const std::vector<std::pair<double, double>>& corners) {
    PatchBody parts(*factory_);
    std::vector<VyrSurParam> places;
    for (const auto& [y, z] : corners) places.emplace_back(y, z, plane);
    parts.AddFace(plane, {parts.MakePolygon(plane, places)});
    return Keep(parts.MakeShell());
  };
  VyrListPtrVyrBody upright{make({{0, kLow}, {20, kLow}, {40, kLow}, {40, 10}, {0, 10}}),
                            make({{0, -10}, {40, -10}, {40, kHigh}, {20, kHigh}, {0, kHigh}}),
                            make({{kNext, -10}, {50, -10}, {50, 10}, {kNext, 10}})};
  VyrListPtrVyrBody level{Keep(MakeSheet(*factory_, {-10, -5, 0}, kX * 20, kY * 30)),
                          Keep(MakeSheet(*factory_, {-10, 25.003, 0.0015}, kX * 20, kY * 35))};
  VyrBody *const wall = Join(upright, 0.01), *const floor = Join(level, 0.01);
  for (const int side1 : {-1, 1}) {
    for (const int side2 : {-1, 1}) EXPECT_NEAR(MeasureArea(Trim(floor, wall, side1, side2)), 1800, 0.1);
  }
}

// Where its round end begins, the other one leaves the common wall smoothly: the joint there ends what they share. And
// the end of a notch lies over the notch of the other one, from side to side.
TEST_F(TrimsOfJoinedSheets, OfABlockAndItsCopyAlongItsWalls) {
  const auto trim = [&](VyrBody* first, VyrBody* second, VyrHybSelectionMode sides) {
    const std::unique_ptr<VyrHybTrim> op(
        VyrCreateTopTrimShell(factory_, NewData(), first, second, sides, NO_EXTRAPOLATION));
    return Run(*op, {first, second});
  };
  const auto makeBox = [&](const VyrMathPoint& corner, double x, double y, double z) {
    return Keep(MakeFreeShells(MakeBox(*factory_, corner, x, y, z)));
  };
  VyrBody* const pin = Keep(MakeFreeShells(MakeCylinder(*factory_, AxisAt({0, 0, 5}, kZ, kX), 5, 20)));
  const struct {
    VyrBody* block;
    VyrMathVector by;
    double rest;
  } cases[] = {
      {trim(makeBox(VyrMathO, 10, 20, 10), pin, NEGATIVE_NEGATIVE_SIDE), {1, 3, 0}, 3 * (100 + 12.5 * kPi) + 170},
      {trim(makeBox(VyrMathO, 20, 10, 10), makeBox({5, 4, 5}, 20, 2, 20), NEGATIVE_POSITIVE_SIDE), {-1.5, 0, 0}, 150}};
  std::vector<VyrMathVector> shifts;
  for (int i = 0; i < 10; ++i) shifts.emplace_back(0.0007 * (i % 3 - 1), 0.0005 * (i % 4 - 1), 0.0006 * (i % 5 - 2));
  for (const auto& [block, by, rest] : cases) {
    SCOPED_TRACE(rest);
    VyrBody* const first = Keep(JoinShiftedFaces(block, shifts));
    VyrBody* const second = Keep(MakeMoved(first, VyrMathTransformation({}, by)));
    for (const int side : {-1, 1}) EXPECT_NEAR(std::abs(MeasureVolume(Trim(first, second, side, -side))), rest, 2);
  }
}

// Where a round edge begins, it lies a little beside the wall of the copy for a while: a strip is parted off there,
// from one end of the block to the other one. Elsewhere only one of the sheets at an edge lies on the other block.
TEST_F(TrimsOfJoinedSheets, OfARoundedBlockAndItsCopyAlongItsWalls) {
  const struct {
    unsigned seed;
    VyrMathVector by;
  } cases[] = {{291, {0, 0, 4.33}}, {503, {1.76, 0, 0}}};
  for (const auto& [seed, by] : cases) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    const auto draw = [&](double most) { return most * (2.0 * random() / std::mt19937::max() - 1); };
    std::array<double, 4> radii;
    for (double& radius : radii) radius = random() % 2 ? 1 + std::abs(draw(3)) : 0;
    std::vector<VyrMathVector> shifts;
    for (int i = 0; i < 10; ++i) {
      const double x = draw(0.003), y = draw(0.003), z = draw(0.003);
      shifts.emplace_back(x, y, z);
    }
    VyrBody *const block = MakeRoundedBlock(radii), *const copy = Keep(MakeMoved(block, VyrMathTransformation({}, by)));
    VyrBody* const joined = Keep(JoinShiftedFaces(block, shifts));
    VyrBody* const next = Keep(MakeMoved(joined, VyrMathTransformation({}, by)));
    for (const int side : {-1, 1}) {
      VyrBody* const rest = Trim(joined, next, side, -side);
      EXPECT_NEAR(std::abs(MeasureVolume(rest)), std::abs(MeasureVolume(Trim(block, copy, side, -side))), 2);
    }
  }
}

// The halves of the bore meet in two corners: what comes to both there is at the nearer one.
TEST_F(TrimsOfJoinedSheets, OfABoredBlockAndItsCopyAlongTheBore) {
  VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, VyrMathO, 10, 20, 10)));
  VyrBody* const pin = Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis({5, 8, -5}), 2, 20)));
  std::vector<VyrMathVector> shifts(8);
  shifts[3] = {-0.001, 0, -0.0003};
  shifts[6] = {0, 0.0011, 0};
  shifts[7] = {0, 0, -0.002};
  VyrBody* const joined = Keep(JoinShiftedFaces(Trim(box, pin, 1, -1), shifts));
  VyrBody* const next = Keep(MakeMoved(joined, VyrMathTransformation({}, kZ * 7)));
  EXPECT_NEAR(std::abs(MeasureVolume(Trim(joined, next, 1, 1))), 3 * (10 * 20 - 4 * kPi), 1);
}

// Round edges come to the joints beside them at a flat angle, so that sections end a way off from the place where the
// sheets there cross.
TEST_F(TrimsOfJoinedSheets, OfRoundedBlocksAndTheirCopiesBesideAJoint) {
  VyrBody* const bore = Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis({4, 9, -5}), 2, 20)));
  VyrBody* const slot = Keep(MakeFreeShells(MakeBox(*factory_, {6, 4, 2}, 10, 2, 10)));
  const struct {
    const char* name;
    std::array<double, 4> radii;
    VyrBody* cutter;
    VyrMathVector by;
    std::vector<std::pair<int, VyrMathVector>> shifts;
    double tolerance;
  } cases[] = {{"on the end wall", {3, 0, 1, 4}, nullptr, kZ, {{4, {-0.01, 0.01, 0}}, {8, {0.004, 0, 0}}}, 0.1},
               {"hardly beside the wall", {2, 4, 0, 2}, nullptr, kZ * 3, {{5, {0.0002, 0, 0}}}, 0.0075},
               {"over the end of a slot",
                {0, 1.48, 0, 0},
                Keep(MakeFreeShells(MakeBox(*factory_, {6, 10, 4.45}, 10, 2, 10))),
                kZ * 3,
                {{1, {0.00025, 0, 0}}, {2, {-0.00025, 0, 0}}},
                0.0075},
               {"on the rim of a bore", {1, 0, 2, 0}, bore, kX * 5, {{9, {0, 0, -0.002}}}, 0.0075},
               {"on a joint that leads on from there",
                {0, 3, 3, 0},
                slot,
                kZ * 3,
                {{1, {0.0004, -0.003, 0}}, {2, {0, 0.002, 0}}, {8, {-0.003, 0, 0}}},
                0.0075}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    VyrBody* block = MakeRoundedBlock(it.radii);
    if (it.cutter) block = Trim(block, it.cutter, 1, -1);
    std::vector<VyrMathVector> shifts(block->GetNbCells(2));
    for (const auto& [face, shift] : it.shifts) shifts.at(face) = shift;
    VyrBody* const joined = Keep(JoinShiftedFaces(block, shifts, it.tolerance));
    const VyrMathTransformation motion({}, it.by);
    const double volume = MeasureVolume(Trim(block, Keep(MakeMoved(block, motion)), 1, 1));
    EXPECT_NEAR(std::abs(MeasureVolume(Trim(joined, Keep(MakeMoved(joined, motion)), 1, 1))), std::abs(volume), 5);
  }
}

// A cut leaves short edges where a round edge begins: there its sheet and the one below lie on each other for a while,
// and sections run across the joint between them, or end in two places of one edge. And corners that the next cut makes
// one may have been the ends of an edge whose curve is longer than the way between them. What comes to an edge in the
// gap cuts that, and the section along it, too.
TEST_F(TrimsOfJoinedSheets, OfRoundedBlocksThatWereCutByTheirCopies) {
  constexpr VyrHybSelectionMode kCut = NEGATIVE_POSITIVE_SIDE, kCommon = POSITIVE_POSITIVE_SIDE,
                                kUnion = NEGATIVE_NEGATIVE_SIDE;
  const auto makeBore = [&](double x, double y, double radius) {
    return Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis({x, y, -5}), radius, 20)));
  };
  const struct {
    const char* name;
    std::array<double, 4> radii;
    std::vector<std::pair<int, VyrMathVector>> shifts;
    std::vector<std::pair<VyrHybSelectionMode, VyrMathVector>> steps;
    VyrBody* bore = nullptr;
  } cases[] = {{"across a joint",
                {1, 0, 2, 0},
                {{5, {0, 0, 0.0019}}, {6, {0, 0, 0.0022}}, {7, {0, 0, -0.003}}},
                {{kCut, kX * 3}, {kCommon, kY * 9}}},
               {"two places of one edge",
                {1.8492, 0, 4, 3},
                {{0, {0.001, -0.002, 0.0013}}, {6, {0, 0, 0.001}}, {7, {-0.002, 0, -0.0017}}},
                {{kCut, kY * 4}, {kCommon, kX * 1.96494}, {kCommon, kX * 3}}},
               {"an edge between corners that become one",
                {3, 2, 2, 3},
                {{4, {0, 0.003, 0.0022}}, {5, {0, 0, 0.0023}}},
                {{kCut, kX * 1.032}, {kCut, kY * 3}}},
               {"from one sheet to the next inside both",
                {1, 0, 4, 0},
                {{4, {0.001, 0.001, 0}}, {6, {-0.003, 0, 0}}, {7, {0.002, 0, 0}}},
                {{kCut, {0, 9, 5}}, {kCommon, kY * 4}}},
               {"a corner beside an edge",
                {2, 3, 0, 2},
                {{2, {0, -0.003, 0}}, {7, {-0.001, 0, 0}}},
                {{kCut, {0, 17, 4}}, {kCommon, kZ}}},
               {"a flat crossing beside an edge",
                {3, 0, 1, 4},
                {{0, {0, 0, 0.0025}}, {4, {0, 0.003, 0}}, {6, {0, -0.002, 0}}, {8, {0, 0.001, 0.0012}}},
                {{kCommon, kZ}, {kUnion, kY * 2}}},
               {"an edge that begins in the gap before the seam of its round side",
                {0, 4, 0, 0},
                {{0, {0, -0.001, 0.003}}, {1, {0.003, 0, 0}}, {5, {0.0004, 0.001, 0.0026}}},
                {{kUnion, kX * 4}, {kCut, kY * 4}}},
               {"edges of two sheets that begin there",
                {0, 2, 0, 0},
                {{0, {0, 0.002, 0}}, {1, {0.002, 0, 0.003}}, {6, {0, 0, -0.003}}},
                {{kCommon, kX * 3}, {kCommon, kY * 4}}},
               {"the rim of a bore beside its wall",
                {0, 4, 3, 1},
                {{1, {0.0001, -0.0006, -0.001}}, {9, {-0.001, 0.0022, 0}}, {10, {0.003, 0, 0}}},
                {{kUnion, kY * 2}},
                makeBore(8.69, 14, 1.16)},
               {"two places on either side of a corner",
                {0, 2.76, 0, 0},
                {{7, {0, -0.0023, -0.002}}, {8, {0, 0.003, -0.002}}},
                {{kUnion, {4, 2, 0}}},
                makeBore(6.3, 11, 1.2)},
               {"a chord that begins beside its arc",
                {0, 0, 0, 0},
                {{3, {0.002, -0.001, -0.001}}, {5, {-0.002, -0.0012, -0.001}}, {7, {0, 0, -0.003}}},
                {{kUnion, kX * 4.3}, {kCut, {0.5, 3, 0}}},
                makeBore(7.4, 4, 1.75)},
               {"two corners of one place, each at the end of another edge",
                {0, 0, 0, 0},
                {{0, {-0.001, 0.002, 0.001}},
                 {1, {-0.001, 0, 0.002}},
                 {2, {0.001, 0.002, 0.001}},
                 {3, {0.002, 0.001, 0.001}},
                 {4, {-0.001, 0.002, -0.001}},
                 {5, {-0.001, 0.002, -0.001}}},
                {{kUnion, kZ * 4.5}, {kCut, {5, 9, 0}}, {kUnion, kZ * 4.5}}},
               {"a round side that comes to its joint within the gap of the next one",
                {2, 4, 0, 0},
                {{0, {-0.003, 0, -0.003}},
                 {2, {0, 0, -0.003}},
                 {3, {-0.003, 0, -0.003}},
                 {5, {0.003, 0.003, 0}},
                 {6, {-0.003, 0, 0.002}},
                 {7, {-0.001, -0.001, 0.003}}},
                {{kCut, kZ}, {kCommon, {0, 5.168, 0.607}}}},
               {"both sides of a strip on one edge",
                {0, 1, 0, 3},
                {{0, {0, 0, -0.002}},
                 {1, {-0.001, 0, 0}},
                 {2, {0, -0.001, 0}},
                 {3, {0, 0.003, 0}},
                 {4, {0, 0, -0.003}},
                 {5, {0.001, 0, -0.003}},
                 {6, {0, -0.002, 0}},
                 {7, {0, 0.003, 0}}},
                {{kUnion, kX * 3.103}, {kCommon, kY * 16.146}, {kCut, kX * 3}}}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    VyrBody* exact = MakeRoundedBlock(it.radii);
    if (it.bore) exact = Trim(exact, it.bore, 1, -1);
    std::vector<VyrMathVector> shifts(exact->GetNbCells(2));
    for (const auto& [face, shift] : it.shifts) shifts.at(face) = shift;
    VyrBody* joined = Keep(JoinShiftedFaces(exact, shifts, 0.02));
    for (const auto& [sides, by] : it.steps) {
      for (VyrBody** const body : {&exact, &joined}) {
        VyrBody* const copy = Keep(MakeMoved(*body, VyrMathTransformation({}, by)));
        const std::unique_ptr<VyrHybTrim> trim(
            VyrCreateTopTrimShell(factory_, NewData(), *body, copy, sides, NO_EXTRAPOLATION));
        *body = Run(*trim, {*body, copy});
      }
      EXPECT_NEAR(std::abs(MeasureVolume(joined)), std::abs(MeasureVolume(exact)), 2);
    }
  }
}
