/*
 * Checks how points, shells and volumes are told apart by the matter they enclose. Solids are
 * built in a factory that lives for one test; then either a point is placed against a volume or a
 * shell, or loose shells are turned into volumes whose number, size and position are compared. For
 * a point the answer is -1 inside, 0 on the boundary and 1 outside. Lists of cells and domains
 * count from 1, so the first entry is volumes[1] or shells[1].
 */
#include <gtest/gtest.h>

#include "BodyMeasures.h"
#include "FactoryGuard.h"
#include "PatchBody.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrDomainBorders.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrKroContainer.h"
#include "VyrKroRunScope.h"
#include "VyrMatterLocator.h"
#include "VyrPlane.h"
#include "VyrPositionPtVolOperator.h"
#include "VyrShell.h"
#include "VyrTopData.h"
#include "VyrTopLumpFromShells.h"
#include "VyrTopSmallBodies.h"
#include "VyrVolume.h"

namespace {
class Matter : public testing::Test {
protected:
  // A new fixture is made for each test, so the container opened by factory_ is closed here once
  // per test, and bodies cannot be carried from one test to the next.
  ~Matter() override { CloseFactoryOfBodies(&factory_); }

  // Asks for the position against the first volume alone. The body must therefore have a volume,
  // and when it has several the answer says nothing of the others.
  static int Locate(VyrBody* body, const VyrMathPoint& point) {
    VyrListPtrVyrCell volumes;
    body->GetAllCells(volumes, 3);
    const std::unique_ptr<VyrPositionPtVolOperator> position(
        VyrCreatePositionPtVolOperator(body->GetFactory(), point, static_cast<VyrVolume*>(volumes[1])));
    position->Run();
    return position->GetPosition();
  }
  // The shells of both, without their volumes.
  VyrBody* MakeShells(VyrBody* a, VyrBody* b) {
    // Reads the first shell of each body. The faces are not copied: the new shells take the same
    // face cells, each with the sense it had in its old shell.
    VyrBody* result = factory_.CreateBody();
    for (VyrBody* body : {a, b}) {
      VyrListPtrVyrDomain shells;
      body->GetAllDomains(shells, 2, 2);
      VyrShell* shell = result->CreateShell();
      for (int i = 1; i <= shells[1]->GetNbCells(); ++i) {
        short sense = 1;
        VyrCell* face = shells[1]->GetCell(i, &sense);
        shell->AddCell(face, sense);
      }
      result->AddDomain(shell);
    }
    return result;
  }

  VyrGeoFactory& factory_ = *VyrCreateKroContainer();
};
}  // namespace

TEST_F(Matter, PointsAreInsideOnOrOutsideASolid) {
  VyrBody* torus = MakeTorus(factory_, VyrMathAxis(), 20, 5);
  VyrBody* box = MakeBox(factory_, VyrMathO, 10, 10, 10);
  // The torus has its tube of radius 5 around a circle of radius 20. The point (0, 18, 4) is 2
  // inwards and 4 up from that circle, which is about 4.47 away and so inside, while (0, 0, 4.9)
  // is in the hole, more than 20 away.
  const struct {
    VyrBody* body;
    VyrMathPoint at;
    int expected;
  } cases[] = {{torus, {20, 0, 0}, -1}, {torus, {0, 0, 0}, 1},    {torus, {0, -25, 0}, 0},  {torus, {0, 18, 4}, -1},
               {torus, {0, 0, 4.9}, 1}, {box, {5, 5, 5}, -1},     {box, {10, 10, 10}, 0},   {box, {5, 5, 10.1}, 1},
               {box, {5, 0, 5}, 0},     {box, {0.1, 0.1, 9}, -1}, {box, {100, 100, 100}, 1}};
  for (const auto& [body, at, expected] : cases) {
    SCOPED_TRACE(at.GetX());
    SCOPED_TRACE(at.GetY());
    EXPECT_EQ(Locate(body, at), expected);
  }
}

// Ways to the middle of a face enter the ring where it curves neither way along them: for long they are within the
// resolution. From right below the inner side they all leave through one edge.
TEST_F(Matter, WaysThatRunAlongARingDoNotHideIt) {
  VyrBody* const ring = MakeTorus(factory_, VyrMathAxis(), 20, 5);
  // This point is about 17.5 from the axis and 4.6 down, which is 5.23 from the middle of the
  // tube, so it is outside by 0.23. The next one is outside by about 0.06, and the last one inside
  // by 0.003.
  EXPECT_EQ(Locate(ring, {-16.53, 5.76, -4.6}), 1);
  EXPECT_EQ(Locate(ring, {15.22, 6.89, -3.84}), 1);
  EXPECT_EQ(Locate(ring, {15.003, 0, 0}), -1);
}

TEST_F(Matter, AVolumeThatWentIsRefused) {
  VyrBody* const box = MakeBox(factory_, VyrMathO, 10, 10, 10);
  VyrListPtrVyrCell volumes;
  box->GetAllCells(volumes, 3);
  const std::unique_ptr<VyrPositionPtVolOperator> position(
      VyrCreatePositionPtVolOperator(&factory_, {5, 5, 5}, static_cast<VyrVolume*>(volumes[1])));
  // The operator was made while the volume still existed and is run after it has gone, so it has
  // to notice the loss itself in Run.
  factory_.Remove(box);
  // Three scopes open and close in between, so the refusal must also hold some runs after the
  // removal, not just straight after it.
  for (int turn = 0; turn < 3; ++turn) const VyrKroRunScope others;
  EXPECT_THROW(position->Run(), VyrTopOpIntError);
}

// At twenty resolutions a way may enter a round face and leave it again within one.
TEST_F(Matter, PointsBesideSmallRoundSolidsAreOutside) {
  const double radius = 0.02, reach = 1.2 * radius;
  VyrBody* sphere = MakeSphere(factory_, VyrMathAxis(), radius);
  VyrBody* pin = MakeCylinder(factory_, VyrMathAxis(), radius, 2 * radius);
  constexpr int kPlaces = 200;
  for (int i = 0; i < kPlaces; ++i) {
    // Turning by 2.4 radians a step while z falls evenly from 0.995 to -0.995 spreads the 200
    // points over the whole sphere. They are 1.2 radii from its centre, which leaves 0.004 to the
    // surface. For the pin the same angles climb its height of 0.04.
    const double angle = 2.4 * i, height = (i + 0.5) / kPlaces, z = 1 - 2 * height, around = std::sqrt(1 - z * z);
    const double x = reach * std::cos(angle), y = reach * std::sin(angle);
    EXPECT_EQ(Locate(sphere, {around * x, around * y, z * reach}), 1) << i;
    EXPECT_EQ(Locate(pin, {x, y, 2 * radius * height}), 1) << i;
  }
}

// A way to the small face in the top passes it so flatly that it is within the resolution all over that face.
// All ways from there to the faces pass within the resolution of the tip.
TEST_F(Matter, PointsBeyondASharpTipAreOutside) {
  VyrBody* const cone = MakeCone(factory_, VyrMathAxis(), 5, 15);
  for (const double beyond : {0.0012, 0.002, 0.01, 1.0}) EXPECT_EQ(Locate(cone, {0, 0, 15 + beyond}), 1) << beyond;
  // One hundredth below the tip the cone is only 5 * 0.01 / 15 = 0.0033 in radius, so this point
  // is inside by about that much.
  EXPECT_EQ(Locate(cone, {0, 0, 14.99}), -1);
}

TEST_F(Matter, PointsCloseAboveASmallFaceAreOutside) {
  // A slab of 600 by 400 by 5 whose top is made of two faces: a square of 4 by 4 at the border y =
  // 0, and the rest of the top with a notch for it.
  PatchBody slab(factory_);
  const auto addWall = [&](const VyrMathPoint& origin, const VyrMathVector& u, const VyrMathVector& v,
                           const std::vector<VyrSurParam>& corners) {
    VyrPlane* const plane = factory_.CreatePlane(VyrMathPlane(origin, u, v));
    slab.AddFace(plane, {slab.MakePolygon(plane, corners)});
  };
  const VyrMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  // In each call u and v are ordered so that their cross product points out of the slab, as x and
  // y do here for the top and y and x for the bottom.
  addWall({0, 0, 5}, x, y, {{300, 0}, {304, 0}, {304, 4}, {300, 4}});
  addWall({0, 0, 5}, x, y, {{0, 0}, {300, 0}, {300, 4}, {304, 4}, {304, 0}, {600, 0}, {600, 400}, {0, 400}});
  addWall(VyrMathO, y, x, {{0, 0}, {400, 0}, {400, 600}, {0, 600}});
  // The corners at 304 and 300 split the upper border of this wall where the small square meets
  // it, so that its edges match those of the two top faces.
  addWall(VyrMathO, x, z, {{0, 0}, {600, 0}, {600, 5}, {304, 5}, {300, 5}, {0, 5}});
  addWall({0, 400, 0}, z, x, {{0, 0}, {5, 0}, {5, 600}, {0, 600}});
  addWall(VyrMathO, z, y, {{0, 0}, {5, 0}, {5, 400}, {0, 400}});
  addWall({600, 0, 0}, y, z, {{0, 0}, {400, 0}, {400, 5}, {0, 5}});
  VyrListPtrVyrDomain shells;
  slab.MakeSolid()->GetAllDomains(shells, 2, 2);
  const VyrMatterLocator matter(VyrListPtrVyrShell{static_cast<VyrShell*>(shells[1])});
  for (const double x0 : {20, 100, 200}) {
    for (const double above : {0.01, 0.05, 0.1})
      EXPECT_EQ(matter.LookFrom({x0, 20, 5 + above}), 1) << x0 << ", " << above;
  }
}

TEST_F(Matter, AShellInsideAnotherIsACavity) {
  VyrBody* outer = MakeBox(factory_, VyrMathO, 10, 10, 10);
  // A ball of radius 2 in the middle of the box leaves one volume with a hole, where (5, 5, 5) is
  // no longer in matter. A box that starts at x = 20 is apart from the first, so there are two
  // volumes.
  const struct {
    VyrBody* other;
    int volumes;
    bool isHollow;
  } cases[] = {{MakeSphere(factory_, VyrMathAxis({5, 5, 5}, {1, 0, 0}, {0, 1, 0}), 2), 1, true},
               {MakeBox(factory_, {20, 0, 0}, 5, 5, 5), 2, false}};
  for (const auto& [other, count, isHollow] : cases) {
    VyrTopLumpFromShells lump(&factory_, nullptr, MakeShells(outer, other));
    lump.Run();
    VyrBody* result = lump.GetResult();
    ASSERT_NE(result, nullptr);
    VyrListPtrVyrCell volumes;
    result->GetAllCells(volumes, 3);
    EXPECT_EQ(volumes.Size(), count);
    // With two volumes this looks at the first one, so the test also relies on the volume of the
    // outer box coming first.
    EXPECT_EQ(Locate(result, {5, 5, 5}), isHollow ? 1 : -1);
    EXPECT_EQ(Locate(result, {1, 1, 1}), -1);
    VyrListPtrVyrDomain shells;
    result->GetAllDomains(shells, 2, 2);
    for (VyrDomain* const shell : shells) {
      EXPECT_EQ(VyrTopOriShellVsVolume(&factory_, static_cast<VyrShell*>(shell), nullptr), 1);
    }
  }
  // Four faces in a flat grid enclose nothing, so there is no result rather than an empty body.
  VyrTopLumpFromShells none(&factory_, nullptr, MakeGridShell(factory_, 2));
  none.Run();
  EXPECT_EQ(none.GetResult(), nullptr);
}

// One shell of two cubes that have a wall or an edge in common.
TEST_F(Matter, SolidsThatTouchInOneShellBecomeAVolumeEach) {
  for (const bool inWall : {true, false}) {
    PatchBody parts(factory_);
    const auto addWall = [&](const VyrMathPoint& corner, const VyrMathVector& u, const VyrMathVector& v) {
      VyrPlane* const plane = factory_.CreatePlane(VyrMathPlane(corner, u, v));
      parts.AddFace(plane, {parts.MakePolygon(plane, {{0, 0}, {1, 0}, {1, 1}, {0, 1}})});
    };
    const VyrMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
    const auto addCube = [&](const VyrMathPoint& corner, bool hasLeftWall) {
      // When the cubes share a wall, the second leaves out its left one, since the right wall of
      // the first already stands at x = 1. That makes 11 faces for two volumes; with just an edge
      // in common there are 12.
      if (hasLeftWall) addWall(corner, y, z);
      addWall(corner + x, y, z);
      for (const VyrMathVector& shift : {VyrMathVector(), y}) addWall(corner + shift, x, z);
      for (const VyrMathVector& shift : {VyrMathVector(), z}) addWall(corner + shift, x, y);
    };
    addCube(VyrMathO, true);
    addCube(inWall ? VyrMathO + x : VyrMathO + x + y, !inWall);
    VyrTopLumpFromShells lump(&factory_, nullptr, parts.MakeShell());
    lump.Run();
    ASSERT_NE(lump.GetResult(), nullptr);
    EXPECT_EQ(lump.GetResult()->GetNbCells(3), 2);
    EXPECT_NEAR(MeasureVolume(lump.GetResult()), 2, 1e-9);
  }
}

TEST_F(Matter, AWallThatIsThereTwiceBoundsOneVolume) {
  const VyrMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const struct {
    VyrMathPoint corner;
    VyrMathVector u, v;
  } walls[] = {{{}, x, y}, {{0, 0, 1}, x, y}, {{}, y, z}, {{1, 0, 0}, y, z}, {{}, z, x}, {{0, 1, 0}, z, x}};
  for (std::size_t twice = 0; twice < std::size(walls); ++twice) {
    PatchBody parts(factory_);
    const auto addWall = [&](std::size_t i) {
      VyrPlane* const plane = factory_.CreatePlane(VyrMathPlane(walls[i].corner, walls[i].u, walls[i].v));
      parts.AddFace(plane, {parts.MakePolygon(plane, {{0, 0}, {1, 0}, {1, 1}, {0, 1}})});
    };
    for (std::size_t i = 0; i < std::size(walls); ++i) addWall(i);
    // The shell now has seven faces, two of them in the same place. Six must be left in the
    // result, whichever of the walls was doubled.
    addWall(twice);
    VyrTopLumpFromShells lump(&factory_, nullptr, parts.MakeShell());
    lump.Run();
    ASSERT_NE(lump.GetResult(), nullptr) << "wall " << twice;
    EXPECT_EQ(lump.GetResult()->GetNbCells(2), 6);
    EXPECT_NEAR(MeasureVolume(lump.GetResult()), 1, 1e-9);
  }
}

TEST_F(Matter, FreeBordersAreToldWithoutTheirInside) {
  const struct {
    VyrBody* body;
    int edges, vertices;
  } cases[] = {{MakeGridShell(factory_, 3), 12, 0},
               {MakeBox(factory_, VyrMathO, 1, 1, 1), 0, 0},
               {MakePolyline(factory_, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}), 2, 2}};
  for (const auto& [body, edges, vertices] : cases) {
    VyrListPtrVyrCell found[2];
    VyrTopDomainBoundingCells(body, found[0], 1);
    VyrTopDomainBoundingCells(body, found[1], 0);
    EXPECT_EQ(found[0].Size(), edges);
    EXPECT_EQ(found[1].Size(), vertices);
  }
}
