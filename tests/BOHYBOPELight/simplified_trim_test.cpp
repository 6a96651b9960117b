#include "BodyMeasures.h"
#include "CutTest.h"
#include "Cutting.h"
#include "HybridFactories.h"
#include "MovedBody.h"
#include "PatchBody.h"
#include "SplitFactories.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrCylinder.h"
#include "VyrHybTrim.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathLine.h"
#include "VyrPlane.h"
#include "VyrShell.h"

namespace {

class SimplifiedTrims : public CutTest {
protected:
  using Front = std::unique_ptr<VyrHybTrim>;
};

}  // namespace

// Pieces of a rim grow together, over the seam of a round face, too, and where the inputs still hold its faces.
TEST_F(SimplifiedTrims, KeepTheirShape) {
  const auto makeBlock = [&] { return Keep(MakeFreeShells(MakeBox(*factory_, VyrMathO, 60, 50, 40))); };
  const auto up = [](double x, double y, double z) { return VyrMathAxis::FromNormal({x, y, z}, kZ); };
  VyrBody* const withPost = Trim(makeBlock(), Keep(Cylinder(up(40, 40, 10), 15, 50)(*factory_)), 1, 1);
  VyrBody* const bored = Trim(Keep(MakeFreeShells(MakeBox(*factory_, VyrMathO, 30, 10, 30))),
                              Keep(Cylinder(up(0, 0, -10), 5, 20)(*factory_)), 1, -1);
  VyrBody* const cone = Keep(MakeFreeShells(MakeCone(*factory_, VyrMathAxis::FromNormal(VyrMathO, kY), 10, 10)));
  const struct {
    const char* name;
    VyrBody *first, *second;
    int side1, side2;
  } cases[] = {
      {"a cone whose foot touches the wall in a point", bored, cone, 1, 1},
      {"a rod in a block", makeBlock(), Keep(Cylinder(up(20, 30, 30), 20, 40)(*factory_)), -1, -1},
      {"a cone out of a block with a post", withPost, Keep(MakeFreeShells(MakeCone(*factory_, up(15, 40, 40), 20, 50))),
       1, -1},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    const Front op(VyrCreateTopTrimShell(factory_, NewData(), it.first, it.second, SelectionOf(it.side1, it.side2),
                                         NO_EXTRAPOLATION));
    op->SetSimplifyMode(1);
    const double volume = MeasureVolume(Run(*op, {it.first, it.second}));
    EXPECT_NEAR(volume, MeasureVolume(Trim(it.first, it.second, it.side1, it.side2)), 1e-3);
  }
}

TEST_F(SimplifiedTrims, MakeOneBoxOfTwoInALine) {
  for (const auto& [level, arePolyhedral] :
       {std::pair(short{7990}, false), {VyrNewestKroLevel, false}, {VyrKroVersionLevel_Polyhedral_AllOptions, true}}) {
    SCOPED_TRACE(level);
    level_->SetLevel(level);
    VyrListPtrVyrBody boxes;
    for (const double x : {0, 5}) boxes.Append(Keep(MakeFreeShells(MakeBox(*factory_, {x, 0, 0}, 10, 10, 10))));
    for (VyrBody* const box : boxes) {
      if (arePolyhedral) box->MarkPolyhedral();
    }
    const Front op(
        VyrCreateTopTrimShell(factory_, NewData(), boxes[1], boxes[2], NEGATIVE_NEGATIVE_SIDE, NO_EXTRAPOLATION));
    op->SetSimplifyMode(1);
    EXPECT_EQ(Run(*op, boxes)->GetNbCells(2), 6) << arePolyhedral;
  }
}

// A block in two halves, grown together again where it is drilled: each hole leaves less of the seam, and a side that
// it does not touch loses a vertex. That side still belongs to the copy that is drilled.
TEST_F(SimplifiedTrims, LeaveCopiesAsTheyAre) {
  VyrBody* const block = Keep(MakeFreeShells(MakeBox(*factory_, VyrMathO, 20, 10, 10)));
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {10, -5, -5}, {0, 20, 0}, {0, 0, 20}));
  const auto drill = [&](VyrBody* body, const VyrMathAxis& axis) {
    VyrBody* const pin = Keep(Cylinder(axis, 2, 5)(*factory_));
    const Front op(VyrCreateTopTrimShell(factory_, NewData(), body, pin, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    op->SetSimplifyMode(1);
    return Run(*op, {body, pin});
  };
  VyrBody* const halves = Trim(Trim(block, sheet, -1, -1), Trim(block, sheet, 1, -1), 1, 1);
  VyrBody* const drilled = drill(halves, AxisAt({10, 5, 8}, kX, kY));
  const VyrBody* const again = drill(Keep(MakeMoved(drilled, VyrMathTransformation())), AxisAt({10, -2, 5}, kZ, kX));
  EXPECT_NEAR(MeasureVolume(again), 2000 - 20 * kPi, 1e-6);
  EXPECT_EQ(again->GetNbCells(1), drill(drilled, AxisAt({10, -2, 5}, kZ, kX))->GetNbCells(1));
}

// As bodies from elsewhere come: each face has a plane of its own, which ends with it.
TEST_F(SimplifiedTrims, AreTheSameInAnyOrder) {
  const auto makeBlock = [&](const VyrMathPoint& low, const VyrMathPoint& high) {
    PatchBody parts(*factory_);
    const VyrMathVector size = high - low;
    const VyrMathVector sides[] = {{size.GetX(), 0, 0}, {0, size.GetY(), 0}, {0, 0, size.GetZ()}};
    for (int i = 0; i < 3; ++i) {
      const VyrMathVector &u = sides[(i + 1) % 3], &v = sides[(i + 2) % 3];
      for (const bool isTop : {false, true}) {
        VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(isTop ? low + sides[i] : low, u, v));
        plane->SetLimits({VyrSurParam(0, 0, plane), VyrSurParam(u.Norm(), v.Norm(), plane)});
        parts.AddPatches(plane, 1, 1, isTop ? 1 : -1);
      }
    }
    return Keep(MakeFreeShells(parts.MakeSolid()));
  };
  VyrBody* const blocks[] = {makeBlock({0, -10, -15}, {5, 10, -5}), makeBlock({2.5, -40, -5}, {12.5, -10, 15}),
                             makeBlock({-7.5, -10, -15}, {2.5, 10, 5})};
  const auto unite = [&](VyrBody* first, VyrBody* second) {
    const Front trim(VyrCreateTopTrimShell(factory_, &data_, first, second, NEGATIVE_NEGATIVE_SIDE, NO_EXTRAPOLATION));
    trim->SetSimplifyMode(1);
    trim->Run();
    return Keep(trim->GetResult());
  };
  for (const auto& [i, j, k] : {std::array{0, 1, 2}, {1, 0, 2}, {1, 2, 0}, {2, 0, 1}}) {
    const VyrBody* const result = unite(unite(blocks[i], blocks[j]), blocks[k]);
    EXPECT_EQ(result->GetNbCells(2), 14) << i << j << k;
    EXPECT_EQ(result->GetNbCells(1), 34) << i << j << k;
  }
}

// A side of the block runs through the pole of the ball, and leaves it on another of its meridians.
TEST_F(SimplifiedTrims, HaveTheSameEdgesWhereverTheyAreTurned) {
  for (const double angle : {0.0, 1.4, 2.8}) {
    const VyrMathTransformation turn(angle, VyrMathLine(VyrMathO, kZ));
    VyrBody* const block = Keep(MakeMoved(Keep(MakeFreeShells(MakeBox(*factory_, VyrMathO, 30, 35, 35))), turn));
    VyrBody* const ball =
        Keep(MakeMoved(Keep(MakeFreeShells(MakeSphere(*factory_, AxisAt({0, 10, 35}, kX, kY), 15))), turn));
    const Front op(VyrCreateTopTrimShell(factory_, NewData(), block, ball, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    op->SetSimplifyMode(1);
    EXPECT_EQ(Run(*op, {block, ball})->GetNbCells(1), 16) << angle;
  }
}

// The halves of the ring end at its seam, and the ball takes a piece out of them there. What is left of each is one
// face.
TEST_F(SimplifiedTrims, GrowTogetherOverTheSeamOfARing) {
  VyrBody* const ring = Keep(MakeFreeShells(MakeTorus(*factory_, AxisAt(VyrMathO, kX, kY), 30, 2)));
  for (const double aside : {-6.0, 6.0}) {
    VyrBody* const ball = Keep(MakeFreeShells(MakeSphere(*factory_, AxisAt({30, aside, 1}, kX, kY), 6)));
    const Front op(VyrCreateTopTrimShell(factory_, NewData(), ring, ball, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    op->SetSimplifyMode(1);
    const VyrBody* const cut = Run(*op, {ring, ball});
    EXPECT_EQ(cut->GetNbCells(2), 4) << aside;
  }
}
