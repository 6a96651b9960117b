/*
 * Shoots lines of a given length over shells of several faces and checks that they come out whole,
 * on the expected face and, where it can be worked out, at the expected point. A test builds a
 * shell, hands it with its faces to ShellRays, and shoots from a face, a place in its parameters
 * and a direction. The last three tests lay a guide on the shell and build a ShellFront on the
 * rays; two of them then let FrontWires chain the front and compare the lengths with exact values.
 * Rays number the faces from 0, while the face list counts from 1.
 */
#include "ShellRays.h"

#include "CellsTest.h"
#include "FrontWires.h"
#include "JoinedSheets.h"
#include "PatchBody.h"
#include "SplitFactories.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "TracedNodes.h"
#include "VyrCone.h"
#include "VyrHybSplit.h"
#include "VyrMathConstants.h"
#include "VyrNurbsSurface.h"
#include "VyrPlane.h"
#include "VyrSphere.h"
#include "VyrWire.h"
#include "WavySheets.h"

namespace {

class Rays : public CellsTest {};

// A wire may lie beside the face that carries it, by the resolution or as far as a gap is wide.
TEST_F(Rays, LeaveAFaceBesideWhichTheyStart) {
  for (const double gap : {0.0, 0.02}) {
    SCOPED_TRACE(gap);
    // One sheet ends at x = 0 and the other begins at x = gap. The tolerance of 0.1 is well above
    // the wider gap of 0.02, so both become faces of one shell.
    VyrBody* const shell = Keep(JoinSheets({Keep(MakeSheet(*factory_, {-20, 0, 0}, {20, 0, 0}, {0, 20, 0})),
                                            Keep(MakeSheet(*factory_, {gap, 0, 0}, {20, 0, 0}, {0, 20, 0}))},
                                           0.1));
    const VyrListPtrVyrFace faces = CellsOf<VyrFace>(shell);
    const ShellRays rays(shell, faces);
    // The order of the faces in the joined body is not taken for granted: a point of the first
    // face tells which side it is on.
    const int left = faces[1]->GetRepresentativePoint().GetX() < 0 ? 0 : 1, right = 1 - left;
    for (const double beside : {-5e-4, 5e-4}) {
      // The start is given on the left face even where it lies past that face's border: with the
      // gap of 0.02, x = 5e-4 is over neither sheet.
      const VyrMathPoint start(beside, 10, 0);
      for (const int way : {1, -1}) {
        const ShellRays::Ray ray = rays.Shoot({left, rays.FindParam(left, start), VyrMathVector(way, 0, 0), 7});
        ASSERT_TRUE(ray.isWhole);
        const ShellRays::Leg& last = ray.GetLast();
        // The first leg may not begin behind the start, even if the start has to be brought back
        // onto the face.
        EXPECT_GE(ray.legs.front().start, 0);
        EXPECT_EQ(last.face, way > 0 ? right : left);
        // The gap counts as part of the length: from x = 5e-4 to the right the ray must end at x =
        // 7.0005, whether or not there is a gap.
        EXPECT_LT(rays.EvalPoint(last.face, last.to).DistanceTo(start + VyrMathVector(7 * way, 0, 0)), 1e-6);
      }
    }
  }
}

// Rounding puts a place on the border on either side of it.
TEST_F(Rays, LeaveAFaceOnWhoseBorderTheyStart) {
  constexpr double kSize = 5e4, kLength = 100;
  constexpr int kStarts = 500;
  PatchBody parts(*factory_);
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane());
  // The common border slants from (15000, 0) to (35000, 50000), so its points mostly have to be
  // rounded. A ray of 100 along x stays far from the outer sides.
  const VyrSurParam low(0.3 * kSize, 0, plane), high(0.7 * kSize, kSize, plane);
  parts.AddFace(plane, {parts.MakePolygon(plane, {{0, 0}, low, high, {0, kSize}})});
  parts.AddFace(plane, {parts.MakePolygon(plane, {low, {kSize, 0}, {kSize, kSize}, high})});
  VyrBody* const shell = Keep(parts.MakeShell());
  const VyrListPtrVyrFace faces = CellsOf<VyrFace>(shell);
  const ShellRays rays(shell, faces);
  const int left = faces[1]->GetRepresentativePoint().GetX() < kSize / 2 ? 0 : 1, right = 1 - left;
  // The ends of the border, at 0 and kStarts, are left out because they are corners of the whole
  // sheet.
  for (int i = 1; i < kStarts; ++i) {
    const double at = static_cast<double>(i) / kStarts;
    const VyrMathPoint2D start((0.3 + 0.4 * at) * kSize, at * kSize);
    for (const int way : {1, -1}) {
      // The ray is given the face that lies behind it, so it has to change faces right at the
      // start. A start rounded to the far side must not leave it stuck there or end it early.
      const ShellRays::Ray ray = rays.Shoot({way > 0 ? left : right, start, VyrMathVector(way, 0, 0), kLength});
      ASSERT_TRUE(ray.isWhole);
      EXPECT_EQ(ray.GetLast().face, way > 0 ? right : left) << at;
    }
  }
}

// Square to the border, from where a joint begins there.
TEST_F(Rays, RunAlongTheJointAtWhichTheyStart) {
  constexpr double kSize = 100, kLength = 20, kFree = 0.1;
  VyrBody* const shell = Keep(MakeSurfaceBody(*factory_, MakeWavySurface(*factory_, 4, kSize, 5), 1, 3));
  const ShellRays rays(shell, CellsOf<VyrFace>(shell));
  for (const VyrEdge* const edge : rays.GetBorder()) {
    const ShellRays::Use& use = rays.GetUses(edge).front();
    VyrCrvParam ends[2];
    edge->GetEndParams(ends[0], ends[1]);
    for (const VyrCrvParam& end : ends) {
      const ShellRays::BorderPlace place = rays.EvalBorder(use, *edge, end);
      // Ends are kept while their second parameter is between 25 and 75, where strips meet. At 0
      // or 100 it is 50 away from the middle and the end is skipped.
      if (std::abs(place.uv.GetY() - kSize / 2) > kSize / 4) continue;  // a corner of the sheet
      // The shift puts the start on the joint or a hair to either side of it, and the ray has to
      // come out whole in each case.
      for (const double beside : {0.0, 1e-10, -1e-10}) {
        const VyrMathPoint2D start = place.uv + VyrMathVector2D(0, beside);
        const ShellRays::Ray ray = rays.Shoot({use.face, start, place.into, kLength, edge, kFree});
        ASSERT_TRUE(ray.isWhole) << "from " << start.GetX() << " " << start.GetY();
      }
    }
  }
}

// On a bent face the way back over the border is no straight line of its parameters.
TEST_F(Rays, LeaveABentFaceBesideWhichTheyStart) {
  constexpr double kRadius = 10, kBeside = 4e-4, kLength = 7;
  PatchBody parts(*factory_);
  // Four strips of half a radian each, from -1 to 1 in height, give joints at -0.5, 0 and 0.5.
  parts.AddPatches(factory_->CreateSphere(VyrMathAxis(), kRadius, 0, 3, -1, 1), 1, 4);
  VyrBody* const shell = Keep(parts.MakeShell());
  const VyrListPtrVyrFace faces = CellsOf<VyrFace>(shell);
  const ShellRays rays(shell, faces);
  const VyrMathVector north(0, 0, 1), ahead(std::cos(1.0), std::sin(1.0), 0), east = north ^ ahead;
  for (const double side : {1, -1}) {
    SCOPED_TRACE(side);
    // The border runs half a radian above the equator, and the face lies on its other side.
    const auto at = [&](double height) { return ahead * std::cos(height) + north * std::sin(height); };
    // A unit vector to a place 4e-4 past the border, on the side away from the face chosen below.
    // That face is found at a quarter radian from the border, in the middle of its strip.
    const VyrMathVector out = at(0.5 + side * kBeside / kRadius);
    const int face = rays.FindFace(CellAt<VyrFace>(shell, VyrMathO + at(0.5 - side * 0.25) * kRadius));
    // The direction is a unit vector square to out: mostly east, tilted by 0.1 radian away from
    // the starting face. For side 1 the great circle still sinks back over the border, from height
    // 0.5 to about 0.44 after 0.7 radian.
    const VyrMathVector way = east * std::cos(0.1) + (out ^ east) * (side * std::sin(0.1));
    const ShellRays::Ray ray = rays.Shoot({face, rays.FindParam(face, VyrMathO + out * kRadius), way, kLength});
    ASSERT_TRUE(ray.isWhole);
    // The straight line on a sphere is a great circle. Since out and way are square to each other,
    // its end after 7 / 10 = 0.7 radian is out * cos(0.7) + way * sin(0.7), times the radius.
    const VyrMathPoint end =
        VyrMathO + (out * std::cos(kLength / kRadius) + way * std::sin(kLength / kRadius)) * kRadius;
    EXPECT_LT(rays.EvalPoint(ray.GetLast().face, ray.GetLast().to).DistanceTo(end), 1e-4);
  }
}

// There the line leaves the bent face over none of its edges, or comes onto the next one beyond its border.
TEST_F(Rays, PassTheCornerOfThreePanelsThatLieApart) {
  constexpr double kSize = 100, kJoint = 50, kLength = 20, kStep = 5e-4;
  // A positive gap leaves a slit between the two upper panels, a negative one lets them overlap.
  // Both widths are below the joining tolerance of 0.01.
  for (const double gap : {0.004, -0.004})
    for (const bool isFlat : {false, true}) {
      const auto panel = [&](double x0, double y0, double x1, double y1) {
        return Keep(isFlat ? MakeSheet(*factory_, {x0, y0, 0}, {x1 - x0, 0, 0}, {0, y1 - y0, 0})
                           : MakePartOfDome(*factory_, kSize, kSize, {x0, y0, 0}, {x1, y1, 0}));
      };
      VyrBody* const shell = Keep(JoinSheets(
          {panel(0, 0, kSize, 20), panel(0, 20, kJoint, kSize), panel(kJoint + gap, 20, kSize, kSize)}, 0.01));
      const ShellRays rays(shell, CellsOf<VyrFace>(shell));
      const int face = rays.FindFace(CellAt<VyrFace>(shell, {kSize / 2, 10, 0}));
      // The starts pass the corner at x = 50 in steps of 5e-4, so that some lines run into the
      // slit or the overlap itself, as at x = 50.002 for the gap of 0.004.
      for (double x = kJoint - 0.01; x < kJoint + 0.01; x += kStep) {
        SCOPED_TRACE(testing::Message() << "gap " << gap << ", at " << x - kJoint);
        const VyrMathPoint2D start = rays.FindParam(face, {x, 10, 0});
        const ShellRays::Ray ray = rays.Shoot({face, start, {0, 1, 0}, kLength});
        ASSERT_TRUE(ray.isWhole);
        // The line runs from y = 10 to y = 30 and the lower panel ends at y = 20. Which upper
        // panel takes it is left open, since in the slit either would do.
        EXPECT_NE(ray.GetLast().face, face);
      }
    }
}

// Behind the middle of this flat sheet the parameters run slower all at once.
TEST_F(Rays, StayStraightOverTheKnotsOfASpline) {
  // The knot at 10 lies at x = 16 * 0.75 + 24 * 0.25 = 18. Up to there dx/du falls from 3.2 to
  // 0.4, and then it climbs slowly to 16/15, so equal steps along the line are very unequal steps
  // in the parameter.
  std::vector<VyrMathPoint> poles;
  for (const double y : {0, 40}) {
    for (const double x : {0, 16, 24, 40}) poles.emplace_back(x, y, 0);
  }
  VyrSurface* const surface = factory_->CreateNurbsSurface(2, {0, 10, 40}, {3, 1, 3}, 1, {0, 40}, {2, 2}, poles);
  VyrBody* const shell = Keep(MakeSurfaceBody(*factory_, surface));
  const ShellRays rays(shell, CellsOf<VyrFace>(shell));
  for (const double turn : {0.0, 0.3, 0.7, 1.4}) {
    for (const double sense : {1, -1}) {
      SCOPED_TRACE(testing::Message() << "turn " << turn << ", sense " << sense);
      constexpr double kLength = 30;
      const VyrMathVector way = VyrMathVector(std::cos(turn), std::sin(turn), 0) * sense;
      // The line is centred on (20, 20) and so crosses the knot at x = 18 for each turn: even at
      // 1.4 it runs from about x = 17.45 to 22.55.
      const VyrMathPoint start = VyrMathPoint(20, 20, 0) - way * (kLength / 2);
      const ShellRays::Ray ray = rays.Shoot({0, rays.FindParam(0, start), way, kLength});
      ASSERT_TRUE(ray.isWhole);
      EXPECT_LT(rays.EvalPoint(0, ray.GetLast().to).DistanceTo(start + way * kLength), 1e-4);
    }
  }
}

// All strings that leave the guide from border to border, but for those that end over the window.
TEST_F(Rays, EndAtBordersOnBothSidesOfAWindow) {
  constexpr double kSize = 40, kDistance = 10, kHalf = 2;
  PatchBody parts(*factory_);
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane());
  // The window takes up x from 8 to 12 and y from 18 to 22, with the front at x = 10 going through
  // its middle.
  const double low = kDistance - kHalf, high = kDistance + kHalf, from = kSize / 2 - kHalf, to = kSize / 2 + kHalf;
  // The window runs clockwise and the outer border counterclockwise, so the face lies to the left
  // of both.
  parts.AddFace(plane, {parts.MakePolygon(plane, {{0, 0}, {kSize, 0}, {kSize, kSize}, {0, kSize}}),
                        parts.MakePolygon(plane, {{low, from}, {low, to}, {high, to}, {high, from}})});
  VyrBody* const shell = Keep(parts.MakeShell());
  VyrBody* const line = Keep(MakePolyline(*factory_, {{0, 0, 0}, {0, kSize, 0}}));
  VyrBody* const guide = LayDown(line, shell, 0.001);
  const ShellRays rays(shell, CellsOf<VyrFace>(shell));
  const ShellFront front(rays, shell, static_cast<VyrWire*>(guide->GetDomain(1)), -1, kDistance, false);
  const std::vector<FrontWires::Chain> chains = FrontWires(shell, front, kDistance).Find();
  ASSERT_EQ(chains.size(), 2U);
  for (const FrontWires::Chain& chain : chains) {
    EXPECT_TRUE(chain.isWhole);
    double length = 0;
    for (const FrontWires::Piece& piece : chain.pieces) length += MeasureLength(piece.nodes);
    // The front is cut into y from 0 to 18 and from 22 to 40, each 18 long, which is the value of
    // from. Only the sum is checked, as a chain may come in several pieces.
    EXPECT_NEAR(length, from, 1e-3);
  }
}

// The window lies over a joint with a gap: its edge ends beside that of the other panel.
TEST_F(Rays, LeaveTheEdgeOfAWindowBesideAJoint) {
  constexpr double kSize = 100, kGap = 0.01, kRadius = 12, kDistance = 30;
  // The panels end at y = 49.995 and begin again at y = 50.005. The window, a circle of radius 12
  // about (50, 46), reaches from y = 34 to 58 and so crosses the joint.
  const double width = (kSize - kGap) / 2;
  const VyrListPtrVyrBody panels{Keep(MakeSheet(*factory_, VyrMathO, {kSize, 0, 0}, {0, width, 0})),
                                 Keep(MakeSheet(*factory_, {0, width + kGap, 0}, {kSize, 0, 0}, {0, width, 0}))};
  VyrBody* const wall = Keep(MakeFreeShells(Keep(MakeCylinder(*factory_, VyrMathAxis({50, 46, -5}), kRadius, 10))));
  VyrTopData data;
  const std::unique_ptr<VyrHybSplit> cut(VyrCreateTopSplitShell(factory_, &data, Keep(JoinSheets(panels, 2 * kGap)),
                                                                wall, NEGATIVE_NEGATIVE_SIDE, NO_EXTRAPOLATION));
  cut->Run();
  VyrBody* const shell = Keep(cut->GetResult());
  const VyrBody* const guide = LayDown(Keep(MakePolyline(*factory_, {{40, 65, 0}, {58, 80, 0}})), shell, 0.001);
  const auto* const wire = static_cast<VyrWire*>(guide->GetDomain(1));
  const ShellRays rays(shell, CellsOf<VyrFace>(shell));
  ShellFront front(rays, shell, wire, -1, kDistance, false, true);
  // This has to come before the strings round the holes are read. The middle of the window is
  // about 21 from the line of the guide, so its edge is well within the distance of 30.
  front.GoRoundHoles(*wire);
  int count = 0;
  for (const std::vector<ShellFront::String>& strings : front.GetStringsRoundHoles()) {
    for (const ShellFront::String& string : strings) {
      if (string.before == 0) continue;
      EXPECT_TRUE(string.ray.isWhole);  // nothing lies in its way
      ++count;
    }
  }
  // Without this the test would also pass if no string had been checked.
  EXPECT_GT(count, 0);
}

// Over two rulings of a cone. Laid out flat there is more than half a turn about the tip on one side, and less on the
// other.
TEST_F(Rays, TurnAboutTheTipOfACone) {
  constexpr double kSlant = 30, kHalf = 1.2, kDistance = 2.2;
  // The tip is at the origin and the rim, of radius about 27.96, at z of about 10.87.
  const double radius = kSlant * std::sin(kHalf), height = kSlant * std::cos(kHalf);
  const VyrMathAxis rim({0, 0, height}, {1, 0, 0}, {0, 1, 0});
  const auto onRim = [&](double turn) { return rim.FromFrame(radius * std::cos(turn), radius * std::sin(turn), 0); };
  VyrBody* const line = Keep(MakePolyline(*factory_, {onRim(0.4), VyrMathO, onRim(1.4)}));
  for (const int faces : {1, 3}) {
    PatchBody parts(*factory_);
    parts.AddPatches(factory_->CreateCone(rim, radius, kHalf, 0, Vyr2PI, -kSlant, 0), faces, 1);
    VyrBody* const cone = Keep(parts.MakeShell());
    VyrBody* const guide = LayDown(line, cone, 0.001);
    const ShellRays rays(cone, CellsOf<VyrFace>(cone));
    for (const int side : {1, -1}) {
      SCOPED_TRACE(testing::Message() << faces << " faces, side " << side);
      const ShellFront front(rays, cone, static_cast<VyrWire*>(guide->GetDomain(1)), side, kDistance, false);
      const std::vector<FrontWires::Chain> chains = FrontWires(cone, front, kDistance).Find();
      ASSERT_EQ(chains.size(), 1U);
      double length = 0;
      for (const FrontWires::Piece& piece : chains[0].pieces) length += MeasureLength(piece.nodes);
      // Laid out flat, an angle about the axis shrinks by sin(kHalf), about 0.932. The radian
      // between the rulings becomes 0.932 on one side, and the rest of the turn 4.924 on the
      // other, which is more than half a turn.
      const double turn = (side > 0 ? 1 : Vyr2PI - 1) * std::sin(kHalf);
      // Beyond half a turn the front rounds the tip in an arc of radius kDistance, here 2.2 *
      // 1.783 = 3.92 long. Below it the two parallels meet early and each loses kDistance /
      // tan(turn / 2), together about 8.75. With the parallels' 59.84 this gives about 63.76 and
      // 51.09.
      const double about = turn > VyrPI ? kDistance * (turn - VyrPI) : -2 * kDistance / std::tan(turn / 2);
      EXPECT_NEAR(length, 2 * std::sqrt(kSlant * kSlant - kDistance * kDistance) + about, 1e-3);
    }
  }
}

}  // namespace
