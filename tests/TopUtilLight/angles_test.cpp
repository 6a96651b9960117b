// Angles, curvatures, convexity and sides, against closed forms of a bend, boxes and cylinders.
#include "CellsTest.h"
#include "CommonEdges.h"
#include "Convexity.h"
#include "FaceBorders.h"
#include "LocalAngles.h"
#include "PatchBody.h"
#include "TestBodies.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrLoop.h"
#include "VyrMathConstants.h"
#include "VyrMathDirection.h"
#include "VyrPCircle.h"
#include "VyrPlane.h"

namespace {

// Adds one body builder to CellsTest, the base from which the tests take their factory, level and
// kept bodies.
class Angles : public CellsTest {
protected:
  // A round post that stands on a plate. Their normals look away from both, or with -1 into them.
  VyrBody* MakePost(short outward) {
    PatchBody parts(*factory_);
    VyrPlane* const plate = factory_->CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 1, 0}));
    // The hole is two half circles of radius 5, from 0 to pi and from pi to 2 pi. Both are taken
    // with -1, so they run clockwise inside the counter-clockwise square.
    parts.AddFace(plate,
                  {parts.MakePolygon(plate, {{-20, -20}, {20, -20}, {20, 20}, {-20, 20}}),
                   {{factory_->CreatePCircle(plate, {0, 0}, 5, VyrPI, Vyr2PI), -1},
                    {factory_->CreatePCircle(plate, {0, 0}, 5, 0, VyrPI), -1}}},
                  outward);
    // Two patches round and one along give the post a foot of two half circles, the same halves as
    // the hole has, so that post and plate can meet edge on edge.
    parts.AddPatches(factory_->CreateCylinder(VyrMathAxis(), 5, 0, Vyr2PI, 0, 8), 2, 1, outward);
    return Keep(parts.MakeShell());
  }
};

}  // namespace

// In a shell normals look into the matter.
TEST_F(Angles, TellHowFacesMeet) {
  VyrBody* const solid = Keep(MakeCylinder(*factory_, VyrMathAxis(), 20, 50));
  VyrBody* const saddle = Keep(MakeSaddle(*factory_, 40, 10));
  // Sharpness is 2 for a smooth joint and 1 for a sharp one. Convexity is 1 for a convex edge, -1
  // for a concave one and 0 where the joint is smooth.
  struct {
    const char* name;
    VyrBody* body;
    // The middle of the edge's box, which need not lie on the edge: half a rim of radius 20 spans
    // y from 0 to 20, so it is looked up at y = 10.
    VyrMathPoint edge;
    double angle;
    short sharpness, convexity, bend;  // bend of both faces across the edge
  } const cases[] = {
      {"box", Keep(MakeBox(*factory_, VyrMathO, 6, 8, 10)), {3, 0, 0}, VyrPI / 2, 1, 1, 0},
      {"rim of a cylinder", solid, {0, 10, 50}, VyrPI / 2, 1, 1, 0},
      {"ruling of a cylinder", solid, {20, 0, 25}, 0, 2, 0, 1},
      {"foot of a post, seen as matter", MakePost(-1), {0, 2.5, 0}, VyrPI / 2, 1, -1, 0},
      {"foot of a post, seen as a hollow", MakePost(1), {0, 2.5, 0}, VyrPI / 2, 1, 1, 0},
      {"saddle, across the rising way", saddle, {0, 5, -0.3}, 0, 2, 0, 1},
      {"saddle, across the falling way", saddle, {5, 0, 0.3}, 0, 2, 0, -1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    auto* const edge = CellAt<VyrEdge>(c.body, c.edge);
    VyrListPtrVyrCell beside;
    edge->GetBoundedCells(c.body, beside);
    // Must hold before the casts below, which read entries 1 and 2; these lists count from 1.
    ASSERT_EQ(beside.Size(), 2);
    auto *const a = static_cast<VyrFace*>(beside[1]), *const b = static_cast<VyrFace*>(beside[2]);
    VyrCrvParam middle;
    middle.SetParam(0.5, edge->GetLimits());
    // No case expects 9, so an output that the call leaves unwritten fails the checks.
    double angle = 9, cosine = 9;
    EvalLocalAngle(level_, edge, middle, a, b, angle, cosine);
    EXPECT_NEAR(angle, c.angle, 1e-6);
    EXPECT_NEAR(cosine, std::cos(c.angle), 1e-9);
    // Gets one face only, so the face across the edge has to be found through the body.
    const VyrTopSharpness meeting = GetGlobalSharpness(level_, edge, a, c.body, nullptr);
    EXPECT_EQ(meeting.sharpness, c.sharpness);
    EXPECT_EQ(meeting.convexity, c.convexity);
    // The sign follows the shell's normal: 1 where the face bends towards it, as on the cylinder
    // whose normals look inwards, and -1 where it bends away.
    for (VyrFace* face : {a, b}) {
      short bend = 9;
      EvalGlobalConvexityOnFace(level_, edge, face, bend, ShellOf(c.body));
      EXPECT_EQ(bend, c.bend);
    }
  }
  auto* const face = VyrCellsOf<VyrFace>(saddle)[1];
  auto* const top = CellAt<VyrVertex>(saddle, VyrMathO);
  VyrMathVector along(1, 0, 0), across(0, 1, 0), between(1, 1, 0), up(0, 0, 1);
  // The saddle bends by 1/40 towards the given normal along x and by as much away from it along y.
  // Halfway between them the two cancel: 0.5/40 - 0.5/40 = 0.
  EXPECT_NEAR(GetCurvatureOfFace(level_, face, face, top, along, &up), 1.0 / 40, 1e-9);
  EXPECT_NEAR(GetCurvatureOfFace(level_, face, face, top, across, &up), -1.0 / 40, 1e-9);
  EXPECT_NEAR(GetCurvatureOfFace(level_, face, face, top, between, &up), 0, 1e-9);
}

TEST_F(Angles, BetweenTheFacesOfABend) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrShell* const shell = ShellOf(bend);
  const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(bend);
  struct {
    // Places in the body's face list, counted from 1: floor, blend, wall and roof.
    int face1, face2;
    VyrMathPoint edge;
    double angle;
    short sharpness;
  } const cases[] = {{1, 2, {10, 4, 0}, 0, 2}, {2, 3, {15, 4, 5}, 0, 2}, {3, 4, {15, 4, 15}, VyrPI / 2, 1}};
  for (const auto& expected : cases) {
    SCOPED_TRACE(expected.face1);
    auto* const edge = CellAt<VyrEdge>(bend, expected.edge);
    VyrCrvParam middle;
    middle.SetParam(0.5, edge->GetLimits());
    double angle = 9, cosine = 9;
    // Swapping the faces may turn the sign of the angle but not its size or cosine, hence the
    // absolute value below.
    for (const bool swapped : {false, true}) {
      EvalLocalAngle(level_, edge, middle, faces[swapped ? expected.face2 : expected.face1],
                     faces[swapped ? expected.face1 : expected.face2], angle, cosine);
      EXPECT_NEAR(std::abs(angle), expected.angle, 1e-6);
      EXPECT_NEAR(cosine, std::cos(expected.angle), 1e-9);
    }
    VyrListPtrVyrFace first{faces[expected.face1]}, second{faces[expected.face2]};
    EXPECT_EQ(EvalSharpnessAngle(level_, edge, first, second, shell, shell, bend, 1, angle, 1, nullptr), 1);
    EXPECT_NEAR(angle, expected.angle, 1e-6);
    VyrListPtrVyrEdge edges;
    // Holds bare pointers, so the sharpness objects put into it are left to the caller to delete.
    VyrRawCollPV all;
    EXPECT_EQ(GetCommonEdgesAndSharpnesses(level_, bend, shell, first, second, &edges, &all).sharpness,
              expected.sharpness);
    EXPECT_EQ(edges, VyrListPtrVyrEdge{edge});
    ASSERT_EQ(all.Size(), 1);
    // Takes over the single entry, so that it is freed even when a check fails.
    const std::unique_ptr<VyrTopSharpness> own(static_cast<VyrTopSharpness*>(all[1]));
    EXPECT_EQ(own->sharpness, expected.sharpness);
  }
  // Floor and roof share no edge, which gives sharpness 0, neither smooth nor sharp. Both output
  // lists may be null.
  VyrListPtrVyrFace floor{faces[1]}, roof{faces[4]};
  EXPECT_EQ(GetCommonEdgesAndSharpnesses(level_, bend, shell, floor, roof, nullptr, nullptr).sharpness, 0);
}

TEST_F(Angles, AFaceMeetsItselfSmoothlyAtItsSeam) {
  // One face goes the whole way round, so its border uses the seam twice, once up and once down.
  VyrBody* const tube = Keep(MakeSurfaceBody(*factory_, factory_->CreateCylinder(VyrMathAxis(), 10, 0, Vyr2PI, 0, 20)));
  VyrFace* const face = VyrCellsOf<VyrFace>(tube)[1];
  auto* const seam = CellAt<VyrEdge>(tube, {10, 0, 10});
  VyrCrvParam middle;
  middle.SetParam(0.5, seam->GetLimits());
  double angle = 9, cosine = 9;
  EvalLocalAngle(level_, seam, middle, face, face, angle, cosine);
  EXPECT_NEAR(angle, 0, 1e-9);
  EXPECT_NEAR(cosine, 1, 1e-9);
  // The border runs up along its right end first.
  EXPECT_NEAR(GetBrdrVertexOnFace(tube, ShellOf(tube), seam, face, 1, nullptr)->GetMathPoint().GetZ(), 20, 1e-9);
  // With -1 comes the start of that same upward use, at z = 0. Going by the other use would swap
  // the two ends.
  EXPECT_NEAR(GetBrdrVertexOnFace(tube, ShellOf(tube), seam, face, -1, nullptr)->GetMathPoint().GetZ(), 0, 1e-9);
}

TEST_F(Angles, CurvaturesFollowTheRadii) {
  // The result is 1 or 2 for the greater curvature and 0 for equal ones. Signs count, so 0.5 beats
  // -0.5. Curvatures 0.1 and 0.2 mean radii 10 and 5: they differ by 5, which is equal within a
  // radius tolerance of 6 but not of 1e-6.
  struct {
    double c1, c2, curvatureTolerance, radiusTolerance;
    int greater;
  } const cases[] = {{0.5, 0.5 + 1e-12, 1e-9, 1e-6, 0},
                     {0.5, -0.5, 1e-9, 1e-6, 1},
                     {1e-12, 0, 1e-9, 1e-6, 0},
                     {0.1, 0.2, 1e-9, 1e-6, 2},
                     {0.1, 0.2, 1e-9, 6, 0}};
  for (const auto& c : cases) {
    EXPECT_EQ(CompareCurvatures(c.c1, c.c2, c.curvatureTolerance, c.radiusTolerance), c.greater);
  }
  EXPECT_EQ(CompareCurvaturesWithDefaultTol(0.1, 0.2, factory_), 2);

  VyrBody* const solid = Keep(MakeCylinder(*factory_, VyrMathAxis(), 20, 50));
  auto* const side = CellAt<VyrFace>(solid, {0, 10, 25});
  auto* const lid = CellAt<VyrFace>(solid, {0, 0, 50});
  auto* const vertex = CellAt<VyrVertex>(solid, {20, 0, 50});
  // At the vertex (20, 0, 50), around is the tangent of the circle and up runs along the ruling.
  // Slant lies at 45 degrees between them, so it sees half the curvature: 0.5 / 20 = 1/40.
  VyrMathVector around(0, 1, 0), up(0, 0, 1), slant(0, 1, 1), outward(1, 0, 0), inward(-1, 0, 0);
  const double k = GetCurvatureOfFace(level_, side, side, vertex, around, &outward);
  EXPECT_NEAR(std::abs(k), 1.0 / 20, 1e-9);
  // Turning the reference normal round turns the sign and keeps the size.
  EXPECT_NEAR(GetCurvatureOfFace(level_, side, side, vertex, around, &inward), -k, 1e-9);
  EXPECT_NEAR(GetCurvatureOfFace(level_, side, side, vertex, up, nullptr), 0, 1e-9);
  EXPECT_NEAR(std::abs(GetCurvatureOfFace(level_, side, side, vertex, slant, nullptr)), 1.0 / 40, 1e-9);
  EXPECT_EQ(GetFilletTangencyIsoParam(side), 0);

  // The side is round across its rulings and straight across its circles; the lid is flat.
  struct {
    VyrFace* face;
    VyrMathPoint edge;
    bool isRound;
  } const edges[] = {{side, {20, 0, 25}, true}, {side, {0, 10, 50}, false}, {lid, {0, 10, 50}, false}};
  for (const auto& c : edges) {
    auto* const edge = CellAt<VyrEdge>(solid, c.edge);
    VyrCrvParam middle;
    middle.SetParam(0.5, edge->GetLimits());
    // Three ways to ask the same thing: at the middle against the surface's own normal, at the
    // middle against the shell's normal, and for the edge as a whole in the shell.
    short free = 9, inShell = 9, all = 9;
    EvalConvexityOnFace(level_, middle, edge, c.face, free, nullptr);
    EvalConvexityOnFace(level_, middle, edge, c.face, inShell, ShellOf(solid));
    EvalGlobalConvexityOnFace(level_, edge, c.face, all, ShellOf(solid));
    EXPECT_EQ(free != 0, c.isRound);
    // The surface normal of the side looks out and the shell's looks in, so the signs are
    // opposite. On straight or flat faces both are 0.
    EXPECT_EQ(inShell, -free);
    EXPECT_EQ(all, inShell);
  }
  // A meridian ends at the poles, where nothing is across it.
  VyrBody* const ball = Keep(MakeSphere(*factory_, VyrMathAxis(), 5));
  // Starts off 0, so the check proves that the call writes 0 itself.
  short ofMeridian = 9;
  EvalGlobalConvexityOnFace(level_, VyrCellsOf<VyrEdge>(ball)[1], VyrCellsOf<VyrFace>(ball)[1], ofMeridian, nullptr);
  EXPECT_EQ(ofMeridian, 0);
}

// An L of which one corner looks inwards.
TEST_F(Angles, CornersAreConvexOrConcave) {
  VyrBody* const sheet = Keep(MakeHoledSheet(*factory_, 100, 60, 10));
  VyrFace* const face = VyrCellsOf<VyrFace>(sheet)[1];
  // Domain 1 is the outer rectangle with four convex corners; domain 2 is the hole.
  VyrLoop* const loop = face->GetDomain(1);
  for (VyrVertex* vertex : VyrCellsOf<VyrVertex>(loop)) {
    // Starts as true, so that the check below shows the call has cleared it.
    bool degenerate = true;
    EXPECT_EQ(ComputeVertexConvexityInFaceHigh(level_, sheet, vertex, face, degenerate), 1);
    EXPECT_FALSE(degenerate);
  }
  // The two halves of the hole go on smoothly.
  for (VyrVertex* vertex : VyrCellsOf<VyrVertex>(face->GetDomain(2))) {
    bool degenerate = true;
    EXPECT_EQ(ComputeVertexConvexityInFaceHigh(level_, sheet, vertex, face, degenerate), 0);
    EXPECT_FALSE(degenerate);
  }
}

TEST_F(Angles, SidesOfFacesAgainstADirection) {
  VyrBody* const box = Keep(MakeBox(*factory_, VyrMathO, 6, 8, 10));
  VyrShell* const shell = ShellOf(box);
  auto* const roof = CellAt<VyrFace>(box, {3, 4, 10});
  struct {
    // Compared with the roof's outward normal (0, 0, 1). Only the sign matters: (0, 0.5, -1) is
    // slanted and still gives a plain -1, and a direction within the roof gives 0.
    VyrMathDirection direction;
    int agrees;
  } const cases[] = {{{0, 0, 1}, 1}, {{0, 0.5, -1}, -1}, {{1, 0, 0}, 0}};
  for (const auto& c : cases) {
    VyrMathDirection direction = c.direction;
    // In the shell of a solid normals look into the matter.
    const int inShell = GetRelativeOrient(roof, direction, 1, shell, box, nullptr, nullptr, 1e-6);
    EXPECT_EQ(inShell, -c.agrees);
    // Sense -1 asks for the reversed face, so the answer changes sign.
    EXPECT_EQ(GetRelativeOrient(roof, direction, -1, shell, box, nullptr, nullptr, 1e-6), -inShell);
  }
  auto* const corner = CellAt<VyrVertex>(box, {0, 0, 10});
  VyrMathPoint unused;
  // From the corner (0, 0, 10) the roof fills the quarter where x and y are positive. The first
  // direction enters it and the second leaves it within the plane. The third leaves the plane
  // itself, which has its own answer, 2.
  VyrMathDirection inside(1, 1, 0), outside(-1, -0.2, 0), up(0, 0, 1);
  EXPECT_EQ(IsCovered(level_, corner, roof, inside, unused), 1);
  EXPECT_EQ(IsCovered(level_, corner, roof, outside, unused), -1);
  EXPECT_EQ(IsCovered(level_, corner, roof, up, unused), 2);
}
