// A rib that grows over the faces of a shell.
#include <cstdlib>

#include "PatchBody.h"
#include "SmallRib.h"
#include "TestBodies.h"
#include "VyrErrors.h"
#include "VyrMathConstants.h"
#include "VyrPlane.h"
#include "VyrRibTopOp.h"

namespace {

// Grows a rib face by face from a start point and compares the length of its track, and often its
// number of nuplets, with values worked out from the geometry. A test first sets the supports, a
// shell with a cutting plane or a guide with a strip, then the propagation type if sharp edges are
// to be passed, then calls StartAt, and Grow last. Grow takes 1 or -1 for the direction, and a
// section that closes can need only one of them. The state between these calls sits in macroTool_
// and rib_, so a change of supports or type belongs before StartAt.
class Propagation : public SectionRibTest {
protected:
  VyrPlane* PlaneThrough(const VyrMathPoint& a, const VyrMathPoint& b, const VyrMathPoint& c) {
    return Keep(factory_->CreatePlane(a, b, c));
  }
};

}  // namespace

TEST_F(Propagation, PassesSmoothEdgesUntilABorder) {
  SetShell(Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {14, 0, 0}, {20, 0, 0}, {30, 0, 0}})),
           PlaneThrough({0, 4, 0}, {1, 4, 0}, {0, 4, 1}));
  StartAt({12, 4, 0});
  EXPECT_TRUE(Grow(1));
  EXPECT_TRUE(Grow(-1));
  // One nuplet for each face of the strip: the start lies between 10 and 14, with one face before
  // it and two behind.
  EXPECT_EQ(rib_->GetEffectiveNumberOfNuplets(), 4);
  EXPECT_NEAR(GetLength(), 30, 1e-6);
}

// The shell moves to another body while the rib grows.
TEST_F(Propagation, GoesOnInAnotherBody) {
  SetShell(Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {14, 0, 0}, {30, 0, 0}})),
           PlaneThrough({0, 4, 0}, {1, 4, 0}, {0, 4, 1}));
  StartAt({12, 4, 0});
  VyrBody* const other = Keep(factory_->CreateBody());
  VyrDomain* const shell = macroTool_->GetSupportDomain(1);
  // The shell enters the other body before it leaves the old one, so it is never without a body.
  // The first nuplet exists by now, and the macro tool has to learn of the change before growth
  // goes on.
  other->AddDomain(shell, shell->GetLocation());
  body_->RemoveDomain(shell, 0);
  macroTool_->UpdateWithNewBody(body_, other);
  EXPECT_TRUE(Grow(1) && Grow(-1));
  EXPECT_NEAR(GetLength(), 30, 1e-6);
}

TEST_F(Propagation, StopsAtASharpEdgeUnlessAllowed) {
  for (const bool isAllowed : {false, true}) {
    SCOPED_TRACE(isAllowed);
    SetShell(Keep(MakeBend(*factory_)), PlaneThrough({0, 4, 0}, {1, 4, 0}, {0, 4, 1}));
    if (isAllowed) macroTool_->SetSuppPropagType(1, 1);
    StartAt({5, 4, 0});
    // The single bar makes both calls run. With a double bar, success in direction 1 would skip
    // direction -1 and leave the track short.
    EXPECT_TRUE(Grow(1) | Grow(-1));
    // A flat face of 10, a quarter circle of radius 5 (2.5 pi) and another flat 10 join smoothly.
    // The last 10 lie behind the sharp edge and count only when the type allows it.
    EXPECT_NEAR(GetLength(), 10 + 2.5 * VyrPI + 10 + (isAllowed ? 10 : 0), 1e-6);
  }
}

TEST_F(Propagation, ClosesRoundABox) {
  SetShell(Keep(MakeBox(*factory_, VyrMathO, 10, 8, 6)), PlaneThrough({0, 0, 3}, {1, 0, 3}, {0, 1, 3}));
  macroTool_->SetSuppPropagType(1, 1);
  StartAt({0, 4, 3});
  // One direction is enough, as the section runs round the four sides and comes back to its start:
  // 2 * (10 + 8) = 36.
  EXPECT_TRUE(Grow(1));
  EXPECT_EQ(rib_->IsClosed(), VyrTopRib::kClosed);
  EXPECT_EQ(rib_->GetEffectiveNumberOfNuplets(), 4);
  EXPECT_NEAR(GetLength(), 36, 1e-6);
}

TEST_F(Propagation, PassesThroughVertices) {
  VyrBody* const grid = Keep(MakeGridShell(*factory_, 3));
  SetShell(grid, PlaneThrough({0, 0, 0}, {1, 1, 0}, {0, 0, 1}));
  StartAt({15, 15, 0});
  Grow(1), Grow(-1);
  // The diagonal meets the inner corners (10, 10) and (20, 20), where it goes straight to the face
  // opposite. A count of 3 shows that no nuplet was added for the faces it only touches there.
  EXPECT_EQ(rib_->GetEffectiveNumberOfNuplets(), 3);
  EXPECT_NEAR(GetLength(), 30 * std::sqrt(2), 1e-6);
}

// The face in the corner holds a track as short as the resolution.
TEST_F(Propagation, PassesCloselyBesideVertices) {
  VyrBody* const grid = Keep(MakeGridShell(*factory_, 3));
  for (const double slope : {0.1, 0.3}) {
    for (const double beside : {-0.0009, 0.0009}) {
      for (const VyrMathPoint& start : {VyrMathPoint(5, 25, 0), VyrMathPoint(25, 15, 0)}) {
        SCOPED_TRACE(std::to_string(slope) + " " + std::to_string(beside) + " " + std::to_string(start.GetX()));
        // At x = 10 the section passes 0.0009 above or below the corner (10, 20). With slope 0.1
        // it reaches y = 20 only 0.009 further along x, with slope 0.3 only 0.003, and that
        // stretch is all that the face in between holds.
        SetShell(grid, PlaneThrough({10, 20 + beside, 0}, {11, 20 + beside - slope, 0}, {10, 20, 1}));
        StartAt(start);
        EXPECT_TRUE(Grow(1) | Grow(-1));
        EXPECT_NEAR(GetLength(), 30 * std::hypot(1, slope), 0.003);
      }
    }
  }
}

// Squares cut along their diagonals: six faces meet in a corner, and the section lies flat to some of their edges.
TEST_F(Propagation, PassesThroughCornersOfSixFaces) {
  PatchBody parts(*factory_);
  VyrPlane* const plane = factory_->CreatePlane({0, 0, 0}, {1, 0, 0}, {0, 1, 0});
  for (int i = 0; i < 16; ++i) {
    // The remainder gives the column and the whole-number division the row: i = 6 has its lower
    // left corner at (8, 4). Both triangles share the diagonal from (x + 4, y) to (x, y + 4).
    const double x = i % 4 * 4, y = i / 4 * 4;
    parts.AddFace(plane, {parts.MakePolygon(plane, {{x, y}, {x + 4, y}, {x, y + 4}})});
    parts.AddFace(plane, {parts.MakePolygon(plane, {{x + 4, y}, {x + 4, y + 4}, {x, y + 4}})});
  }
  VyrBody* const body = Keep(parts.MakeShell());
  for (const VyrMathPoint& start : {VyrMathPoint(14, 10, 0), VyrMathPoint(6, 14, 0)}) {
    SCOPED_TRACE(start.GetX());
    SetShell(body, PlaneThrough({0, 16, 0}, {16, 8, 0}, {0, 16, 1}));
    StartAt(start);
    EXPECT_TRUE(Grow(1) | Grow(-1));
    // The section falls by 8 over a width of 16, which gives sqrt(320) = 8 * sqrt(5). On its way
    // it meets the inner corner (8, 12).
    EXPECT_NEAR(GetLength(), 8 * std::sqrt(5), 1e-6);
  }
}

// The section runs along edges through two corners, and passes the second one 0.0005 beside it.
TEST_F(Propagation, StaysOnItsFacesBesideACorner) {
  const VyrMathPoint a(0, 0, 0.0137435), b(0.4, 0, 0.0691193), c(0.4, 0.4, -0.2763857), d(0.8, 0, 0.1060018),
      e(0.8, 0.4, 0.1236591), f(0, 0.4, 0.1423311), g(0.8, 0.8, -0.004396), h(1.2, 0.8, -0.030832),
      k(1.2, 1.2, 0.2686252);
  PatchBody parts(*factory_);
  const VyrMathPoint triangles[][3] = {{a, b, f}, {b, c, f}, {b, d, c}, {d, e, c}, {e, g, c}, {h, g, e}, {h, k, g}};
  for (const auto& corners : triangles) {
    VyrPlane* const plane = factory_->CreatePlane(corners[0], corners[1], corners[2]);
    std::vector<VyrSurParam> params(3);
    // MakePolygon takes parameters of the surface and not points in space, so each corner is first
    // expressed in the plane of its own triangle.
    for (int i = 0; i < 3; ++i) plane->GetParam(corners[i], params[i]);
    parts.AddFace(plane, {parts.MakePolygon(plane, params)});
  }
  // The vector level is perpendicular to normal, and so is normal ^ level. Added to a, they give
  // three points of the plane through a with this normal.
  const VyrMathVector normal(0.706898, -0.707313, 0.00195476), level = normal ^ VyrMathVector(0, 0, 1);
  SetShell(Keep(parts.MakeShell()), PlaneThrough(a, a + level, a + (normal ^ level)));
  macroTool_->SetSuppPropagType(1, 1);
  StartAt({1, 1, 0.13});
  EXPECT_TRUE(Grow(1) | Grow(-1));
  // The section leaves the first triangle half way along the edge from b to f, at x = y = 0.2.
  // From there the expected track goes to c and on along the edges to g and k.
  const VyrMathPoint between = b + (f - b) * 0.5;
  EXPECT_NEAR(GetLength(), k.DistanceTo(g) + g.DistanceTo(c) + c.DistanceTo(between) + between.DistanceTo(a), 0.003);
}

TEST_F(Propagation, GoesRoundACylinder) {
  SetShell(Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis(), 5, 20))),
           PlaneThrough({0, 0, 10}, {1, 0, 10.75}, {0, 1, 10}));
  StartAt({5, 0, 10});
  EXPECT_TRUE(Grow(1));
  EXPECT_EQ(rib_->IsClosed(), VyrTopRib::kClosed);
  // The plane rises by 0.75 for each unit of x, which stretches the radius 5 by sqrt(1 + 0.75 *
  // 0.75) = 1.25 to 6.25.
  EXPECT_NEAR(GetLength(), 35.452085, 1e-5);  // an ellipse with the half axes 5 and 6.25
}

// Through the axis of a cone made of two halves: along their common edges, and across.
TEST_F(Propagation, PassesAnApex) {
  for (const VyrMathVector& side : {VyrMathVector(1, 0, 0), VyrMathVector(0, 1, 0), VyrMathVector(1, 2, 0)}) {
    SCOPED_TRACE(testing::Message() << side.GetX() << ' ' << side.GetY());
    SetShell(Keep(MakeFreeShells(MakeCone(*factory_, VyrMathAxis(), 3, 4))),
             PlaneThrough(VyrMathO, VyrMathO + side, {0, 0, 1}));
    macroTool_->SetSuppPropagType(1, 1);
    StartAt(VyrMathO);
    EXPECT_TRUE(Grow(1) | Grow(-1));
    EXPECT_EQ(rib_->IsClosed(), VyrTopRib::kClosed);
    // Two slant lines of sqrt(3 * 3 + 4 * 4) = 5 and the diameter 6 of the base. The sum is the
    // same for each plane through the axis.
    EXPECT_NEAR(GetLength(), 5 + 5 + 6, 1e-6);
  }
}

// Guide and shell have their borders at different places.
TEST_F(Propagation, FollowsAGuideOverFaces) {
  VyrBody* const guide = Keep(MakePolyline(*factory_, {{2, 1, 0}, {7, 1, 0}, {12, 1, 0}, {25, 1, 0}, {28, 1, 0}}));
  VyrBody* const strip = Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {14, 0, 0}, {20, 0, 0}, {30, 0, 0}}));
  SetGuide(guide, strip, -3);
  StartAt({13, 1, 0});
  EXPECT_TRUE(Grow(1));
  EXPECT_TRUE(Grow(-1));
  // A new nuplet begins wherever guide or strip has a joint: 7, 10, 12, 14, 20 and 25 cut the
  // stretch from 2 to 28 into seven.
  EXPECT_EQ(rib_->GetEffectiveNumberOfNuplets(), 7);
  EXPECT_NEAR(GetLength(1), 26, 1e-6);
  EXPECT_NEAR(GetLength(2), 26, 1e-6);
}

TEST_F(Propagation, FollowsAGuideWithAJointBesideAnEdge) {
  VyrBody* const guide = Keep(MakePolyline(*factory_, {{0, 1, 0}, {10, 1, 0}, {20, 1, 0}, {30, 1, 0}}));
  // The guide has its joint at 10, so the two lie 0.0001 or 0.0009 apart. The joints near 20 are
  // 0.3 apart and leave a real piece between them.
  for (const double edge : {9.9999, 9.9991}) {
    SCOPED_TRACE(edge);
    SetGuide(guide, Keep(MakeStrip(*factory_, {{0, 0, 0}, {edge, 0, 0}, {20.3, 0, 0}, {30, 0, 0}})), -3);
    StartAt({15, 1, 0});
    Grow(1);
    Grow(-1);
    EXPECT_NEAR(GetLength(2), 30, 0.01);
    rib_.reset();
  }
}

// Two faces, and a section with a corner where their common edge ends.
TEST_F(Propagation, PassesThroughACornerOfTheBorder) {
  for (const double corner : {0., 8.}) {
    for (const double start : {5., 15.}) {
      SCOPED_TRACE(testing::Message() << "corner at " << corner << ", from " << start);
      // With the corner at y = 0 the section runs from (10, 0) over (5, 5) to (2, 8), and at y = 8
      // it is mirrored, over (5, 3) to (2, 0). Both measure sqrt(64 + 64) on the flat face and
      // sqrt(100 + 25 + 25) on the sloping one.
      const double inside = corner ? 3 : 5;
      SetShell(Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {20, 0, 5}})),
               PlaneThrough({10, corner, 0}, {5, inside, 0}, {20, inside, 5}));
      macroTool_->SetSuppPropagType(1, 1);
      StartAt({start, 4, 0});
      EXPECT_TRUE(Grow(1) | Grow(-1));
      EXPECT_NEAR(GetLength(), std::sqrt(128) + std::sqrt(150), 1e-6);
    }
  }
}

// A host with several processes computes solutions ahead, on each face by itself. The rib takes them in either
// direction, but for those that the host has used elsewhere.
TEST_F(Propagation, TakesSolutionsThatAreThereAlready) {
  for (const bool isOneUsed : {false, true}) {
    SetShell(Keep(MakeStrip(*factory_, {{0, 0, 0}, {3, 0, 0}, {8, 0, 0}, {12, 0, 0}, {20, 0, 0}})),
             PlaneThrough({0, 4, 0}, {1, 4, 0}, {0, 4, 1}));
    StartAt({5, 4, 0});
    std::vector<VyrTopRibNuplet*> ahead;
    // These points pick the faces from 8 to 12, 0 to 3 and 12 to 20, which are all but the one
    // where the rib starts. They lie on both sides of it, so both directions find something ready.
    for (const double x : {10., 1., 15.}) {
      VyrListPtrVyrCell faces{CellAt<VyrFace>(macroTool_->GetSupportDomain(1), {x, 4, 0})};
      VyrArrayOfNupletsLists solutions;
      VyrRawCollint firsts, lasts;
      rib_->FindInitialNuplet({&faces}, {1}, nullptr, 0, solutions, firsts, lasts, 0, VyrTopRib::kCells, nullptr);
      ASSERT_EQ(solutions.GetNbLists(), 1);
      ahead.push_back(solutions.GetNupletInList(1, firsts[1]));
      rib_->AppendPreComputedNupletsList(solutions, 1, firsts[1], lasts[1]);
    }
    std::unique_ptr<VyrTopRibNuplet> used;
    if (isOneUsed) {
      // The test owns this nuplet from here on and deletes it at the end of the pass, so the rib
      // must not hold it any more. Growth then has to find its own solution for the face from 8 to
      // 12.
      used.reset(ahead[0]);
      EXPECT_TRUE(rib_->ReportUsedPrecomputedNuplet(ahead[0]));
      EXPECT_FALSE(rib_->ReportUsedPrecomputedNuplet(ahead[0])) << "it is no longer there";
    }
    setenv("MultiProcEnv", "2", 1);
    Grow(1), Grow(-1);
    // The variable holds for the whole process and would otherwise reach the tests that run later.
    unsetenv("MultiProcEnv");
    EXPECT_NEAR(GetLength(), 20, 1e-6);
    ASSERT_EQ(rib_->GetEffectiveNumberOfNuplets(), 4);
    // Without a used nuplet the pointer is null and equals none in the list, so all three must be
    // in the rib. Otherwise just the first must be missing, for which the index is 0.
    for (VyrTopRibNuplet* const nuplet : ahead) EXPECT_EQ(!rib_->GetNupletIndex(nuplet), nuplet == used.get());
  }
}

TEST_F(Propagation, GivesUpWhenItRepeatsItself) {
  // Round and round a box, as it never takes itself for closed.
  class Endless : public VyrTopRib {
    bool CheckIfEnded(int, VyrTopRibPropagation, int&, bool, bool) override { return false; }
  };
  SetShell(Keep(MakeBox(*factory_, VyrMathO, 10, 8, 6)), PlaneThrough({0, 0, 3}, {1, 0, 3}, {0, 1, 3}));
  macroTool_->SetSuppPropagType(1, 1);
  VyrRibTopOp ribbon(level_, nullptr, body_);
  macroTool_->SetRibTopOp(&ribbon);
  for (const bool isPreview : {false, true}) {
    ribbon.SetPrevisu(static_cast<VyrTopOpPrevisualization>(isPreview));
    // Both passes use the same macro tool, so what the first one left in its tool is cleared
    // before a new rib starts.
    macroTool_->GetTool()->Clear();
    rib_ = std::make_unique<Endless>();
    rib_->SetMacroTool(macroTool_.get());
    StartAt({0, 4, 3});
    if (isPreview) {  // it shows what there is
      EXPECT_TRUE(Grow(1));
    } else {
      EXPECT_THROW(Grow(1), VyrTopOpInError);
    }
    // The flag is set only in the preview, where growth ends without an error. In the other pass
    // the exception reports the loop and the flag stays off.
    EXPECT_EQ(rib_->HasInfiniteLoop(), isPreview);
  }
  // The ribbon is local to this test while the macro tool belongs to the fixture, so the pointer
  // is taken back before the ribbon goes. The rib below runs without one.
  macroTool_->SetRibTopOp(nullptr);

  // Steps that add nothing.
  class Idle : public VyrTopRib {
  public:
    int steps = 0;
    // The result is never 0, although no nuplet is added, so it cannot tell the caller that growth
    // has come to a stop.
    int GetNewNuplets(int, VyrTopRibPropagation) override { return ++steps; }
  };
  Idle idle;
  idle.SetMacroTool(macroTool_.get());
  EXPECT_FALSE(idle.ContinueRibbon(1, VyrTopRibPropagationNormal));
  idle.SetDirection(1, false);
  EXPECT_THROW(idle.ContinueRibbon(1, VyrTopRibPropagationNormal), QuillonInternalError);
  // The counter is not reset in between, so 17 is the sum over both calls of ContinueRibbon.
  EXPECT_EQ(idle.steps, 17);
}
