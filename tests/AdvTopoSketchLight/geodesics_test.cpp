/*
 * Checks lines that leave a point of a shell in a given direction and run straight on over its
 * faces for a given length. The fixture traces such a line and gives back its measured length and
 * last point, which the tests compare with ends worked out from closed forms. Later tests turn to
 * the operators themselves: runs after a change, journals, records, refused input, gaps and
 * overlaps between joined sheets, and points at distances along the line. The wire is read as
 * domain 1 of the result, with its vertices counted from 0.
 */
#include <stdexcept>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "GeodesicFan.h"
#include "JoinedSheets.h"
#include "PatchBody.h"
#include "Replays.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrCylinder.h"
#include "VyrEndPointGeodesicCx2.h"
#include "VyrErrors.h"
#include "VyrFaceLocator.h"
#include "VyrHybTrim.h"
#include "VyrKroJournalInfo.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKroRunScope.h"
#include "VyrMathConstants.h"
#include "VyrMathSetOfPointsND.h"
#include "VyrPlane.h"
#include "VyrPointOnSurface.h"
#include "VyrSearchPointOnFaces.h"
#include "VyrSketchBaseResultCx2.h"
#include "VyrSketchGeodesicCx2.h"
#include "VyrSketchGeodesicNewCx2.h"
#include "VyrSketchResultIteratorCx2.h"
#include "VyrSphere.h"

namespace {

// Shared steps for the tests: tracing a line from a place in space, building a slanted panel and
// finding the face at a point. The factory, the data and the keeping of bodies come from
// CellsTest.
class PointDirGeodesics : public CellsTest {
protected:
  struct Line {
    double length;
    VyrMathPoint end;
  };

  // From a place on the given face, or on the one there, or beside it. Without a line the length is 0.
  Line Trace(VyrBody* shell, const VyrMathPoint& from, VyrMathVector direction, double length, VyrFace* face = nullptr,
             double beside = 1e-3) {
    if (!face) face = FaceAt(shell, from);
    VyrSurParam place;
    // The operator wants the start as a parameter on the face's surface, so the point is turned
    // into one first; 0 would mean that the surface has no place for it.
    EXPECT_NE(face->GetSurface()->GetParam(from, place), 0);
    VyrSketchGeodesic* geodesic =
        VyrCreateGeodesicPointDir(factory_, &data_, shell, face, &place, &direction, length, VyrSkillBasic);
    VyrBody* result = nullptr;
    // With the basic skill the result is there without a call of Run. The tests that use the
    // advanced skill call Run themselves.
    geodesic->GetResult(result);
    Remove(geodesic);
    if (!result) return {0, from};
    EXPECT_EQ(FindFaults(Keep(result)), "");
    const auto* const wire = static_cast<VyrWire*>(result->GetDomain(1));
    // The wire must begin where it was asked to. `beside` widens this for starts that lie a little
    // off the face.
    EXPECT_LT(wire->GetVertex(0)->GetMathPoint().DistanceTo(from), beside);
    return {MeasureLength(result), wire->GetVertex(wire->GetNbCells())->GetMathPoint()};
  }

  VyrMathPoint RunToEnd(VyrSketchGeodesicCx2& geodesic) {
    geodesic.Run();
    VyrBody* result = nullptr;
    geodesic.GetResult(result);
    // Thrown because a function that returns a point cannot use the ASSERT macros, which need a
    // void one.
    if (!Keep(result)) throw std::runtime_error("there is no line");
    const auto* const wire = static_cast<VyrWire*>(result->GetDomain(1));
    return wire->GetVertex(wire->GetNbCells())->GetMathPoint();
  }

  // On a plane that goes on a little beyond it.
  VyrBody* MakePanel(const VyrMathPoint& origin, const std::vector<VyrSurParam>& corners) {
    VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(origin, {1, 0, 0}, {0, 1, 0}));
    // Wider than the corners the tests pass, which stay within -3 to 14 and 0 to 30, so each
    // surface reaches past the border of its face.
    plane->SetLimits({{-5, -5, plane}, {15, 35, plane}});
    PatchBody parts(*factory_);
    parts.AddFace(plane, {parts.MakePolygon(plane, corners)});
    return Keep(parts.MakeShell());
  }

  // Gives the face whose surface is nearest to the point, or null if none has a place for it. Only
  // the parameter limits are tested, not the border, so a point in a hole or beyond a slanted edge
  // still finds its face.
  static VyrFace* FaceAt(VyrBody* shell, const VyrMathPoint& point) {
    VyrFace* nearest = nullptr;
    double least = 1e9;
    for (VyrFace* const face : CellsOf<VyrFace>(shell)) {
      VyrSurParam place;
      VyrSurLimits limits;
      face->GetParamLimits(limits);
      if (face->GetSurface()->GetParam(point, place) == 0 || !limits.IsContaining(place, 1e-6)) continue;
      const double distance = face->GetSurface()->EvalPoint(place).DistanceTo(point);
      // A later face must be nearer by more than 1e-6 to win. On a shared edge, where the
      // distances are equal but for rounding, the first face in the shell's order therefore stays.
      if (distance < least - 1e-6) nearest = face, least = distance;
    }
    return nearest;
  }
};

// One line to trace and where it should end. `length` is what is asked for and `reached` what
// should be measured; they differ where a border stops the line. `direction` need not have length
// 1 and does not scale the length.
struct Case {
  const char* name;
  std::function<VyrBody*(VyrGeoFactory&)> make;
  VyrMathPoint from;
  VyrMathVector direction;
  double length, reached;
  VyrMathPoint end;
};

VyrBody* MakeShellOf(VyrBody* solid) {
  return MakeFreeShells(solid);
}

// Two squares at a right angle over an edge, each cut in four.
VyrBody* MakeRidge(VyrGeoFactory& factory) {
  PatchBody parts(factory);
  // The top lies at z = 10 and the wall at x = 10, and they meet along the edge x = 10, z = 10.
  // Both are cut at y = 5, so four faces share the vertex (10, 5, 10).
  for (const VyrMathPlane& side :
       {VyrMathPlane({0, 0, 10}, {1, 0, 0}, {0, 1, 0}), VyrMathPlane({10, 0, 0}, {0, 1, 0}, {0, 0, 1})}) {
    VyrPlane* const plane = factory.CreatePlane(side);
    plane->SetLimits({{0, 0, plane}, {10, 10, plane}});
    parts.AddPatches(plane, 2, 2);
  }
  return parts.MakeShell();
}

// Each case has an end that can be worked out by unrolling the faces or along a great circle. Most
// start inside a face; others lie on a border or a hair beside one, where the choice of the first
// face matters.
TEST_F(PointDirGeodesics, EndWhereTheClosedFormsSay) {
  const auto box = [](VyrGeoFactory& factory) { return MakeShellOf(MakeBox(factory, {0, 0, 0}, 10, 10, 10)); };
  const auto cylinder = [](VyrGeoFactory& factory) { return MakeShellOf(MakeCylinder(factory, VyrMathAxis(), 5, 40)); };
  const auto cone = [](VyrGeoFactory& factory) { return MakeShellOf(MakeCone(factory, VyrMathAxis(), 30, 40)); };
  const auto sphere = [](VyrGeoFactory& factory) { return MakeShellOf(MakeSphere(factory, VyrMathAxis(), 10)); };
  const auto tube = [](VyrGeoFactory& factory) {
    return MakeSurfaceBody(factory, factory.CreateCylinder(VyrMathAxis(), 5, 0, Vyr2PI, 0, 40));
  };
  // Half a cylinder of radius 5. The line of length 17 goes 15 round, which is 3 of its 3.14
  // radians, and 8 up, from z = 10 to 18.
  const auto staves = [](VyrGeoFactory& factory) {
    return MakeSurfaceBody(factory, factory.CreateCylinder(VyrMathAxis(), 5, 0, VyrPI, 0, 40), 24);
  };
  const auto ball = [](VyrGeoFactory& factory) {
    return MakeSurfaceBody(factory, factory.CreateSphere(VyrMathAxis(), 10));
  };
  const auto dome = [](VyrGeoFactory& factory) {
    return MakeSurfaceBody(factory, factory.CreateSphere(VyrMathAxis(), 5e4), 2, 2);
  };
  // The point of the ball of radius 5e4 at longitude 4 and latitude `height`, in radians. A height
  // beyond a right angle lies past the pole. The place a right angle further on serves as the
  // direction, being the tangent there, and 1e5 along the ball is 2 radians, so 0.5 leads to 2.5.
  const auto toDome = [](double height) {
    return VyrMathO +
           VyrMathVector(std::cos(4) * std::cos(height), std::sin(4) * std::cos(height), std::sin(height)) * 5e4;
  };
  const auto grid = [](VyrGeoFactory& factory) { return MakeGridShell(factory, 4); };
  const auto holed = [](VyrGeoFactory& factory) { return MakeHoledSheet(factory, 40, 30, 5); };
  // Once round a cylinder of radius 5 is 10 pi. Unrolled, a turn is the long side of a right
  // triangle whose other side is the rise: 4 here, and 20 for the helix below. So 1.7 turns from z
  // = 10 rise 6.8 to z = 16.8.
  const double turn = std::hypot(10 * VyrPI, 4);
  const double helix = std::hypot(10 * VyrPI, 20);
  // Laid flat, the cone is a sector of radius 50 whose angles are 0.6 of those in space.
  const double far = std::hypot(25, 20), turned = std::atan2(20, 25) / 0.6;
  // The two unit vectors are at right angles: -0.5 + 0.14 + 0.36 = 0. `side` times 10 is the start
  // on the ball of radius 10, and a length of 50 is 5 radians along the circle.
  const VyrMathVector along = VyrMathVector(-0.5, 0.7, 1) / VyrMathVector(-0.5, 0.7, 1).Norm();
  const VyrMathVector side = VyrMathVector(1, 0.2, 0.36) / VyrMathVector(1, 0.2, 0.36).Norm();
  // Close beside the pole of a ball, past which its line leads by a hair.
  const VyrMathVector beside(0.009, 5e-5, std::sqrt(100 - 0.009 * 0.009)), past(-beside.GetZ() / 10, 0, 0.0009);
  // Past the tip of a cone, as far behind it as the start is before it.
  const auto needle = [](VyrGeoFactory& factory) { return MakeShellOf(MakeCone(factory, VyrMathAxis(), 20, 48)); };
  const auto toOtherSide = [](double radius, double height, double sine) {
    // The direction is 1e-5 radians off the way to the tip (2.5e-4 to 25, or 2.6e-4 to 26). Tip,
    // start and end form a triangle with two equal sides, so the flat angle at the tip is pi -
    // 2e-5. Divided by the sine, that is 5.24 radians round the wide cone and 8.17, more than a
    // turn, round the sharp one.
    const double round = (VyrPI - 2e-5) / sine;
    return VyrMathPoint(radius * std::cos(round), radius * std::sin(round), height);
  };
  // Over the edges of a box: 10 lead from (2, 3) to (10, 9) on the top. Then 1.67 run down the
  // wall to its side edge at z = 8.67, and the remaining 8.33 go 5 back in x and 6.67 down, to (5,
  // 10, 2). Round a box: 8 + 10 + 10 + 10 = 38 come back to x = 0 on the top, and 9 more end at x
  // = 9.
  const Case cases[] = {
      {"over the edges of a box", box, {2, 3, 10}, {4, 3, 0}, 20, 20, {5, 10, 2}},
      {"round a box", box, {2, 3, 10}, {1, 0, 0}, 47, 47, {9, 3, 10}},
      {"over a vertex on an edge", MakeRidge, {8, 3, 10}, {1, 1, 0}, 5 * std::sqrt(2), 5 * std::sqrt(2), {10, 8, 7}},
      {"a whole turn up a cylinder", cylinder, {5, 0, 10}, {0, 10 * VyrPI, 20}, helix, helix, {5, 0, 30}},
      {"from a cylinder onto its end", cylinder, {5, 0, 35}, {0, 0, 1}, 8, 8, {2, 0, 40}},
      {"round a cone",
       cone,
       {15, 0, 20},
       {0, 1, 0},
       20,
       20,
       {0.6 * far * std::cos(turned), 0.6 * far * std::sin(turned), 40 - 0.8 * far}},
      {"along a great circle", sphere, VyrMathO + side * 10, (along ^ side), 50, 50,
       VyrMathO + (side * std::cos(5) + (along ^ side) * (std::sin(5) / (along ^ side).Norm())) * 10},
      {"over a pole", sphere, {8, 6, 0}, {0, 0, 1}, 25, 25, {8 * std::cos(2.5), 6 * std::cos(2.5), 10 * std::sin(2.5)}},
      {"over a pole but for rounding",
       sphere,
       {10 * std::cos(0.3), 10 * std::sin(0.3), 0},
       {0, 1e-15, 1},
       25,
       25,
       {10 * std::cos(2.5) * std::cos(0.3), 10 * std::cos(2.5) * std::sin(0.3), 10 * std::sin(2.5)}},
      {"over a pole along the faces' border",
       sphere,
       {10, 0, 0},
       {0, 0, 1},
       25,
       25,
       {10 * std::cos(2.5), 0, 10 * std::sin(2.5)}},
      {"twice over a seam",
       tube,
       {5, 0, 10},
       {0, 10 * VyrPI, 4},
       1.7 * turn,
       1.7 * turn,
       {5 * std::cos(3.4 * VyrPI), 5 * std::sin(3.4 * VyrPI), 16.8}},
      {"over many narrow faces", staves, {5, 0, 10}, {0, 15, 8}, 17, 17, {5 * std::cos(3), 5 * std::sin(3), 18}},
      {"over a pole inside a face",
       ball,
       {8, 6, 0},
       {0, 0, 1},
       25,
       25,
       {8 * std::cos(2.5), 6 * std::cos(2.5), 10 * std::sin(2.5)}},
      // So near to the pole of a large one steps are hardly exact.
      {"over the pole of a large ball", dome, toDome(0.5), toDome(0.5 + VyrPIBY2) - VyrMathO, 1e5, 1e5, toDome(2.5)},
      {"past a pole by a hair", sphere, VyrMathO + beside, past, 17, 17,
       VyrMathO + beside * std::cos(1.7) + past * (10 * std::sin(1.7))},
      {"past the tip of a cone by a hair", cone, {15, 0, 20}, {-15, 2.5e-4, 20}, 50, 50, toOtherSide(15, 20, 0.6)},
      {"past a sharp tip, and round it", needle, {10, 0, 24}, {-10, 2.6e-4, 24}, 52, 52, toOtherSide(10, 24, 5.0 / 13)},
      {"over a seam of a sphere", ball, VyrMathO + side * 10, (along ^ side), 50, 50,
       VyrMathO + (side * std::cos(5) + (along ^ side) * (std::sin(5) / (along ^ side).Norm())) * 10},
      {"over the vertices of a grid",
       grid,
       {3, 3, 0},
       {1, 1, 0},
       30,
       30,
       {3 + 15 * std::sqrt(2), 3 + 15 * std::sqrt(2), 0}},
      {"along the edges of a grid", grid, {3, 10, 0}, {1, 0, 0}, 30, 30, {33, 10, 0}},
      {"to the border", grid, {3, 5, 0}, {0, -1, 0}, 30, 5, {3, 0, 0}},
      {"to a hole", holed, {3, 15, 0}, {1, 0, 0}, 30, 12, {15, 15, 0}},
      {"just over the border of a hole", holed, {3, 15, 0}, {1, 0, 0}, 12.0006, 12, {15, 15, 0}},
      {"from the border onto the next face", box, {10, 5, 10}, {0, 0, -1}, 6, 6, {10, 5, 4}},
      {"from the border over an edge", box, {10, 5, 10}, {1, 0, 0}, 6, 6, {10, 5, 4}},
      // Too little of the line lies on the first face for an edge.
      {"from just beside an edge", box, {9.99995, 5, 10}, {1, 0, 0}, 6, 6, {10, 5, 4}},
      {"from beside an edge, aslant", grid, {9.9996, 5, 0}, {3, 4, 0}, 6, 6, {13.5996, 9.8, 0}},
      {"past a vertex", grid, {7.0005, 6, 0}, {3, 4, 0}, 10, 10, {13.0005, 14, 0}},
      {"out of the shell", grid, {0, 5, 0}, {-1, 0, 0}, 6, 0, {0, 5, 0}},
  };
  for (const Case& it : cases) {
    SCOPED_TRACE(it.name);
    const Line line = Trace(Keep(it.make(*factory_)), it.from, it.direction, it.length);
    EXPECT_NEAR(line.length, it.reached, 1e-3);  // without what is too short for an edge
    // The part that grows with the length matters for the large ball alone: 1e5 adds 0.001, while
    // a length of 50 adds only 5e-7.
    EXPECT_LT(line.end.DistanceTo(it.end), 1e-4 + 1e-8 * it.length)
        << line.end.GetX() << " " << line.end.GetY() << " " << line.end.GetZ();
  }
}

// Whichever of them is given, and also onto the one that shares only the corner with it.
TEST_F(PointDirGeodesics, LeaveACornerOntoAllItsFaces) {
  VyrBody* const ridge = Keep(MakeRidge(*factory_));
  for (const double y : {2.5, 7.5}) {
    // `over` is 1 towards the wall and -1 back across the top, and `along` picks the side of y =
    // 5. With the face at y = 2.5, over 1 and along 2, the line belongs on the wall piece beyond y
    // = 5, which touches the given face only in the corner.
    for (const double over : {1, -1}) {
      for (const double along : {2, -2}) {
        SCOPED_TRACE(testing::Message() << "from the face at " << y << " by " << over << ", " << along);
        VyrFace* const top = CellAt<VyrFace>(ridge, {7.5, y, 10});
        const Line line = Trace(ridge, {10, 5, 10}, {over, along, 0}, std::sqrt(5), top);
        EXPECT_NEAR(line.length, std::sqrt(5), 1e-3);
        // Over the edge, the step of 1 in x becomes 1 down from z = 10. The length of the step (1,
        // 2) is the root of 5, so both kinds of end are reached exactly.
        const VyrMathPoint end = over > 0 ? VyrMathPoint(10, 5 + along, 9) : VyrMathPoint(9, 5 + along, 10);
        EXPECT_LT(line.end.DistanceTo(end), 1e-3);
      }
    }
  }
}

// Where the disc is widest, the line comes to the end of its surface right behind the rim.
TEST_F(PointDirGeodesics, CrossARimWhereItLies) {
  constexpr double kAngle = VyrPIBY2 - 0.015, kAcross = 0.28;
  VyrBody* const pin = Keep(MakeShellOf(MakeCylinder(*factory_, VyrMathAxis(), 5, 20)));
  const auto getPoint = [](double angle, double z) {
    return VyrMathPoint(5 * std::cos(angle), 5 * std::sin(angle), z);
  };
  const VyrMathVector along(-std::sin(kAngle), std::cos(kAngle), 0), out(std::cos(kAngle), std::sin(kAngle), 0);
  // The way is tilted by 0.28 radians out of the tangent of the rim, so it meets the rim at a flat
  // angle.
  const VyrMathVector way = along * std::cos(kAcross) + out * std::sin(kAcross);
  const Line line = Trace(pin, getPoint(kAngle, 20) - way * 2, way, 2 + 5);
  // The first 2 lie on the disc and end on the rim. Of the 5 on the wall, 5 cos(0.28) go round,
  // which is cos(0.28) = 0.96 radians at radius 5, and 5 sin(0.28) = 1.38 go down.
  EXPECT_LT(line.end.DistanceTo(getPoint(kAngle + std::cos(kAcross), 20 - 5 * std::sin(kAcross))), 1e-4);
}

// The surface tells a place on its seam at one end of the turn, whichever half of the pipe is meant.
TEST_F(PointDirGeodesics, LeaveASeamOnBothSides) {
  VyrBody* const pipe = Keep(MakeShellOf(MakeCylinder(*factory_, VyrMathAxis(), 5, 20)));
  for (VyrFace* const face : CellsOf<VyrFace>(pipe)) {
    // The end discs do not hold the start at z = 10, so only the cylindrical faces are given.
    if (!face->GetSurface()->IsATypeOf(VyrCylinder::kTypeId)) continue;
    for (const int way : {1, -1}) {
      const Line line = Trace(pipe, {5, 0, 10}, VyrMathVector(0, way, 0), 3, face);
      EXPECT_NEAR(line.length, 3, 1e-4);
      // 3 along a radius of 5 is 0.6 radians, to the side that `way` names. Each face is tried
      // both ways, so the line has to leave the given face at once in one of the two.
      EXPECT_LT(line.end.DistanceTo({5 * std::cos(0.6), way * 5 * std::sin(0.6), 10}), 1e-4);
    }
  }
}

// Beside the corner the line crosses some of the triangles in less than the resolution, and all of it is flat.
TEST_F(PointDirGeodesics, PassTheCornerOfTriangles) {
  constexpr int kTriangles = 7;
  constexpr double kReach = 5;
  // Whole, and joined of triangles that are a little off each other.
  for (const double slip : {0.0, 0.0004}) {
    VyrListPtrVyrBody sheets;
    for (int i = 0; i < kTriangles; ++i) {
      const auto getRim = [](double k) { return VyrMathVector(std::cos(k), std::sin(k), 0) * 10; };
      // Each tip is shifted by a different angle, so with a slip of 0.0004 neighbouring tips are
      // at most about 0.0011 apart, well within the 0.005 with which the sheets are joined.
      const VyrMathPoint tip(slip * std::cos(3 * i), slip * std::sin(3 * i), slip * std::cos(5 * i));
      VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(tip, {1, 0, 0}, {0, 1, 0}));
      const VyrMathVector from = getRim(Vyr2PI * i / kTriangles), to = getRim(Vyr2PI * (i + 1) / kTriangles);
      PatchBody patches(*factory_);
      patches.AddFace(plane,
                      {patches.MakePolygon(
                          plane, {{0, 0, plane}, {from.GetX(), from.GetY(), plane}, {to.GetX(), to.GetY(), plane}})});
      sheets.Append(Keep(patches.MakeShell()));
    }
    VyrBody* const shell = Keep(JoinSheets(sheets, 0.005));
    for (const double aside : {0.000001, 0.0006, 0.0009, 0.0015, 0.004}) {
      for (int i = 0; i < 30; ++i) {
        const double angle = 0.1 + Vyr2PI * i / 30;
        SCOPED_TRACE(testing::Message() << slip << " off, " << aside << " aside, at an angle of " << angle);
        const VyrMathVector way(std::cos(angle), std::sin(angle), 0);
        // The place on the line nearest to the corner, `aside` to the left of the way. The start
        // and the end are both measured from here.
        const VyrMathPoint middle(-aside * way.GetY(), aside * way.GetX(), 0);
        // From afar, and from right beside the corner, where the first faces have no room for it.
        for (const double before : {kReach, 0.0005}) {
          const VyrMathPoint from = middle - way * before;
          VyrBody* const start = Keep(MakePointBody(*factory_, from));
          const std::vector<VyrPlaceOnFace> places =
              VyrSearchPlacesOnFaces(factory_, &data_, CellsOf<VyrFace>(shell), CellsOf<VyrVertex>(start)[1]);
          // Only a face in which the place has a negative position is given as the first. Where
          // the search finds none, this start is passed over rather than counted as a failure.
          const auto own = std::ranges::find_if(places, [](const VyrPlaceOnFace& place) {
            return VyrLocateInFace(place.face, place.at, 0).position < 0;
          });
          if (own == places.end()) continue;
          // The length makes up for the distance to the corner, so lines from both starts should
          // end 5 beyond the middle. A start right beside the corner may be moved by up to 0.004.
          const Line line = Trace(shell, from, way, before + kReach, own->face, before < kReach ? 0.004 : 1e-3);
          EXPECT_LT(line.end.DistanceTo(middle + way * kReach), 0.0015);
        }
      }
    }
  }
}

TEST_F(PointDirGeodesics, ComeOntoTheFaceBesideWhichTheyStart) {
  VyrBody* const shell = Keep(MakeGridShell(*factory_, 2));
  // A hair beyond the edge, and back over it only after a while.
  const VyrMathPoint from(10.0007, 2, 0), to = from + VyrMathVector(-0.0003 * 15, 15, 0);
  const Line line = Trace(shell, from, to - from, from.DistanceTo(to), FaceAt(shell, {5, 5, 0}));
  EXPECT_LT(line.end.DistanceTo(to), 0.001);
}

TEST_F(PointDirGeodesics, AreTracedAgainAfterAChangeAndReportTheirEnds) {
  VyrBody* const shell = Keep(MakeGridShell(*factory_, 4));
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
  data_.SetJournal(journal.get());
  VyrFace* const face = FaceAt(shell, {3, 5, 0});
  VyrSurParam place;
  face->GetSurface()->GetParam({3, 5, 0}, place);
  VyrMathVector direction(1, 0, 0);
  VyrSketchGeodesic* geodesic =
      VyrCreateGeodesicPointDir(factory_, &data_, shell, face, &place, &direction, 12, VyrSkillBasic);
  // The first turn reads the line that came with the operator, the second the one traced after the
  // change. From x = 3 a length of 12 crosses the grid line at 10, and 25 also the one at 20.
  for (const double length : {12.0, 25.0}) {
    if (length != 12) {
      geodesic->ChangeLength(length);
      // A new length drops the old result at once, so nothing stale can be read before the next
      // Run.
      EXPECT_EQ(geodesic->GetNumberOfResults(), 0);
      geodesic->Run();
    }
    geodesic->Run();  // nothing new to compute
    VyrBody* result = nullptr;
    geodesic->GetResult(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    EXPECT_NEAR(MeasureLength(Keep(result)), length, 1e-4);
    EXPECT_EQ(geodesic->GetNumberOfResults(), 1);
    // The iteration has to be set to its beginning before NextResult, and GetWire then tells the
    // wire of the current result.
    geodesic->BeginningResult();
    EXPECT_TRUE(geodesic->NextResult());
    VyrWire* wire = nullptr;
    geodesic->GetWire(wire);
    ASSERT_EQ(wire, result->GetDomain(1));
    EXPECT_FALSE(geodesic->NextResult());
    for (VyrEdge* const edge : CellsOf<VyrEdge>(wire)) {
      VyrListPtrVyrGeometry origins;
      // Each edge of the line must be traced back to exactly one object, a cell of the shell it
      // runs over.
      journal->FindFirsts(edge, origins, 1);
      ASSERT_EQ(origins.Size(), 1);
      EXPECT_TRUE(static_cast<VyrCell*>(origins[1])->IsIn(shell));
    }
    for (const int end : {1, 2}) {
      VyrListPtrVyrKroJournal reports;
      // The first vertex is reported with the number 1 and the last with 2, once each. A second
      // Run must not have added reports.
      ASSERT_EQ(journal->SearchReportsAbout(wire->GetVertex(end == 1 ? 0 : wire->GetNbCells()), reports), 1);
      EXPECT_EQ(static_cast<VyrKroJournalItem*>(reports[1])->GetAssociatedInfo()->GetNumber(), end);
    }
  }
  Remove(geodesic);
  EXPECT_EQ(geodesic, nullptr);
  // The fixture's data outlives the local journal, so it must let go of it here.
  data_.SetJournal(nullptr);
}

TEST_F(PointDirGeodesics, AreTracedAgainWhenTheFirstLineWasRemoved) {
  VyrBody* const shell = Keep(MakeGridShell(*factory_, 4));
  VyrFace* const face = FaceAt(shell, {3, 5, 0});
  VyrSurParam place;
  face->GetSurface()->GetParam({3, 5, 0}, place);
  VyrMathVector direction(1, 0, 0);
  const std::unique_ptr<VyrTopOperator> geodesic(
      VyrCreateGeodesicPointDir(factory_, &data_, shell, face, &place, &direction, 12, VyrSkillBasic));
  // The line is taken out of the factory without telling the operator, which has to notice that
  // its result is gone.
  factory_->Remove(geodesic->GetResult());
  // Other runs are opened and closed in between, so the operator cannot rely on its own run having
  // been the last.
  for (int i = 0; i < 3; ++i) VyrKroRunScope anyOtherRun;
  EXPECT_FALSE(geodesic->GetResult());
  geodesic->Run();
  EXPECT_NEAR(MeasureLength(Keep(geodesic->GetResult())), 12, 1e-4);
  // Removed through the operator this time. Run must again see that there is no line and trace it,
  // though no input has changed.
  static_cast<VyrSketchGeodesic&>(*geodesic).RemoveWire();
  geodesic->Run();
  EXPECT_NEAR(MeasureLength(Keep(geodesic->GetResult())), 12, 1e-4);
}

TEST_F(PointDirGeodesics, RunAgainFromTheirRecord) {
  VyrBody* const shell = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10)));
  VyrFace* const face = FaceAt(shell, {2, 3, 10});
  VyrSurParam place;
  face->GetSurface()->GetParam({2, 3, 10}, place);
  VyrMathVector direction(4, 3, 0);
  VyrSketchGeodesic* geodesic =
      VyrCreateGeodesicPointDir(factory_, &data_, shell, face, &place, &direction, 20, VyrSkillAdvanced);
  // The run is recorded and a second operator is built from what was written. Both then have their
  // own line on the same box, and their outputs are compared below.
  const auto replayed = ReloadFromRecord<VyrSketchGeodesic>(factory_, [&] { geodesic->Run(); });
  ASSERT_TRUE(replayed);
  replayed->Run();
  for (VyrSketchGeodesic* const one : {geodesic, replayed.get()}) {
    VyrBody* result = nullptr;
    one->GetResult(result);
    ASSERT_TRUE(Keep(result));
  }
  EXPECT_TRUE(HasOutputOf(factory_, *geodesic, *replayed));
  Remove(geodesic);
}

// Without a shell, and with nothing but a journal: that gets both ends when it is asked for.
TEST_F(PointDirGeodesics, StartFromPointsOfASurface) {
  VyrSurface* const ball = Keep(factory_->CreateSphere(VyrMathAxis(), 5));
  const auto makePoint = [&](const VyrMathPoint& at) {
    VyrSurParam place;
    ball->GetParam(at, place);
    return Keep(factory_->CreatePointOnSurface(ball, place));
  };
  VyrMathVector up(0, 0, 1);
  VyrKroJournalList journal(level_);
  const std::unique_ptr<VyrSketchGeodesic> geodesic(
      CreateGeodesicPointDir(factory_, ball, makePoint({5, 0, 0}), &up, 5, nullptr, &journal, VyrSkillBasic));
  for (const VyrMathPoint& start : {VyrMathPoint(5, 0, 0), VyrMathPoint(0, 5, 0)}) {
    // Only the second start has y > 0. It is given to the operator that has already run, so the
    // next Run has to drop the first line.
    if (start.GetY() > 0) geodesic->ChangePoint(makePoint(start));
    geodesic->Run();
    VyrBody* result = nullptr;
    geodesic->GetResult(result);
    ASSERT_TRUE(Keep(result));
    VyrVertex *first = nullptr, *last = nullptr;
    result->GetDomain(1)->GetExtremities(first, last);
    EXPECT_LT(first->GetMathPoint().DistanceTo(start), 1e-6);
    // A length of 5 on a radius of 5 is 1 radian up from the equator: (5, 0, 0) leads to (2.70, 0,
    // 4.21).
    EXPECT_LT(
        last->GetMathPoint().DistanceTo({start.GetX() * std::cos(1), start.GetY() * std::cos(1), 5 * std::sin(1)}),
        1e-4);
    VyrKroJournalList* told = nullptr;
    // Must come before the search, as the ends are written to the journal on this call. The
    // journal handed back is the one given at the start.
    geodesic->GivesValidJournalAsResult(&told);
    EXPECT_EQ(told, &journal);
    VyrListPtrVyrKroJournal reports;
    EXPECT_TRUE(journal.SearchReportsAbout(first, reports) && journal.SearchReportsAbout(last, reports));
  }
}

TEST_F(PointDirGeodesics, RefuseWhatGivesNoLine) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  VyrBody* const other = Keep(MakeSheet(*factory_, {0, 0, 5}, {10, 0, 0}, {0, 10, 0}));
  VyrBody* const wire = Keep(MakePolyline(*factory_, {{0, 0, 0}, {1, 0, 0}}));
  // Runs one set of inputs and gives the name of the refusal, or an empty string if there was
  // none. Only input errors are caught; other exceptions pass through to the caller.
  const auto run = [&](VyrGeometry* support, VyrGeometry* carrier, const VyrMathVector* direction, double length) {
    VyrMathVector way = direction ? *direction : VyrMathVector();
    VyrSurParam place(5, 5);
    try {
      std::unique_ptr<VyrSketchGeodesic> geodesic(CreateGeodesicPointDir(
          factory_, &data_, support, carrier && !carrier->IsATypeOf(VyrFace::kTypeId) ? carrier : nullptr,
          direction ? &way : nullptr, length, nullptr, VyrSkillAdvanced, 1));
      // A face alone is no start, so it goes in with a place on it, at (5, 5). Other carriers were
      // already given as the point above.
      if (carrier && carrier->IsATypeOf(VyrFace::kTypeId)) geodesic->ChangePoint(carrier, &place);
      geodesic->Run();
    } catch (const VyrWembraInputError& error) {
      return std::string(error.GetNLSParameter(1));
    }
    return std::string();
  };
  VyrFace* const face = CellsOf<VyrFace>(sheet)[1];
  const VyrMathVector x(1, 0, 0);
  EXPECT_EQ(run(nullptr, face, &x, 5), "SupportNotDefine");
  EXPECT_EQ(run(wire, face, &x, 5), "SupportIsNotAShell");
  EXPECT_EQ(run(CellsOf<VyrEdge>(sheet)[1], face, &x, 5), "InvalidSupport");
  EXPECT_EQ(run(sheet, nullptr, &x, 5), "StartingPointNotDefine");
  // A vertex, an edge and a face of another sheet each fail in their own way, so the names tell
  // which test refused them.
  EXPECT_EQ(run(sheet, CellsOf<VyrVertex>(sheet)[1], &x, 5), "InvalidRelation");
  EXPECT_EQ(run(sheet, CellsOf<VyrEdge>(sheet)[1], &x, 5), "InvalidPoint");
  EXPECT_EQ(run(sheet, CellsOf<VyrFace>(other)[1], &x, 5), "InvalidRelation");
  EXPECT_EQ(run(sheet, face, nullptr, 5), "StartingDirectionNotDefine");
  // A NaN compares false with any bound, so a test for a length that is too small would let it
  // pass unless written with that in mind.
  for (const double length : {factory_->GetResolution() / 2, std::nan("")}) {
    EXPECT_EQ(run(sheet, face, &x, length), "LengthNotDefine");
  }
  // Square to the sheet, the direction has no part along it to follow. This comes out as another
  // type of exception, which `run` does not catch, and so it is expected by type.
  for (const VyrMathVector& nowhere : {VyrMathVector(0, 0, 1), VyrMathVector(std::nan(""), 0, 0)}) {
    EXPECT_THROW(run(sheet, face, &nowhere, 5), VyrGeometricObjectsInternalError);
  }
}

// A frozen result knows no gaps between joined faces; otherwise the way over them counts.
TEST_F(PointDirGeodesics, BridgeOrMeasureGaps) {
  // The first sheet ends at x = 10 and the second begins at 10.05. They are joined with a
  // tolerance of 0.1, so the gap of 0.05 stays inside the shell.
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0})),
                           Keep(MakeSheet(*factory_, {10.05, 0, 0}, {10, 0, 0}, {0, 10, 0}))};
  VyrBody* const shell = Keep(JoinSheets(sheets, 0.1));
  for (const bool isFrozen : {true, false}) {
    for (const int way : {1, -1}) {
      const VyrMathPoint from(way == 1 ? 4 : 16.05, 1, 0);
      VyrMathVector direction(0.8 * way, 0.6, 0);
      VyrFace* const face = FaceAt(shell, from);
      VyrSurParam place;
      face->GetSurface()->GetParam(from, place);
      VyrSketchGeodesicCx2 geodesic(factory_, &data_, shell, nullptr, &direction, 12, nullptr, 1);
      double gap = 0;
      geodesic.ChangePoint(face, &place);
      geodesic.SetFreezeMode(isFrozen);
      // The operator writes into the local variable, so it has to live as long as the run.
      geodesic.SetCrossedGaps(&gap);
      geodesic.SetMeasureCrossedGaps(1);
      const VyrMathPoint end = RunToEnd(geodesic);
      // A frozen line jumps straight across in x and its length does not count the jump. From x =
      // 4, 12 * 0.8 leads to 13.6 and the jump moves that to 13.65; y stays at 8.2.
      const VyrMathVector skipped(isFrozen ? 0.05 * way : 0, 0, 0);
      EXPECT_LT(end.DistanceTo(from + direction * 12 + skipped), 1e-3) << isFrozen << way;
      // The jump of 0.05 is measured by its share along the direction, 0.05 * 0.8 = 0.04. Without
      // freezing the way over the gap is part of the line and nothing is reported.
      EXPECT_NEAR(gap, isFrozen ? 0.05 * 0.8 : 0, 1e-6);
    }
  }
}

// The line would meet the border of the next sheet behind, beyond the end of that: at a flat angle, or beside a corner.
TEST_F(PointDirGeodesics, GoStraightOnWhereSheetsOverlap) {
  constexpr double kOverlap = 0.004, kLength = 6;
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0})),
                           Keep(MakeSheet(*factory_, {10 - kOverlap, 0, 0}, {10, 0, 0}, {0, 10, 0}))};
  VyrBody* const shell = Keep(JoinSheets(sheets, 3 * kOverlap));
  VyrFace* const face = FaceAt(shell, {5, 5, 0});
  const struct {
    VyrMathPoint from;
    double slope;
  } cases[] = {{{9.999, 0.2, 0}, 0.0015}, {{10, 0.2, 0}, 0.0015}, {{9.9985, 0.0005, 0}, 0.5}};
  // `slope` is the step in x for each 1 in y. The second sheet begins at x = 9.996, behind all
  // three starts. Followed back, the third line would meet that border 0.0025 / 0.5 = 0.005 lower,
  // at y = -0.0045, below the sheet's end at 0. The first would meet it 2 lower, at y = -1.8.
  for (const auto& [from, slope] : cases) {
    VyrMathVector direction(slope, 1, 0);
    direction.Normalize();
    VyrSurParam place;
    face->GetSurface()->GetParam(from, place);
    VyrSketchGeodesicCx2 geodesic(factory_, &data_, shell, nullptr, &direction, kLength, nullptr, 1);
    geodesic.ChangePoint(face, &place);
    geodesic.SetFreezeMode(0);
    const VyrMathPoint end = RunToEnd(geodesic);
    EXPECT_LT(end.DistanceTo(from + direction * kLength), 1e-4);
  }
}

// A start in the reach of the gap counts as one on the border. The surfaces go on a little beyond their slanted faces.
TEST_F(PointDirGeodesics, StartCloseBesideAGap) {
  const double gap = 0.004;
  // The borders facing each other both slant by 3 in x over 30 in y, so they stay parallel, 0.004
  // apart in x all the way up.
  VyrListPtrVyrBody sheets{MakePanel({0, 0, 0}, {{0, 0}, {10, 0}, {7, 30}, {0, 30}}),
                           MakePanel({10 + gap, 0, 0}, {{0, 0}, {10, 0}, {10, 30}, {-3, 30}})};
  VyrBody* const shell = Keep(JoinSheets(sheets, 2 * gap));
  VyrFace* const face = FaceAt(shell, {5, 5, 0});
  for (const double beside : {0.3, 0.5, 0.7}) {
    VyrSurParam place;
    // At y = 0.1 the slanted border is at x = 9.99, so the start lies 0.0012, 0.002 or 0.0028
    // inside the first panel, less than the gap is wide.
    face->GetSurface()->GetParam({9.99 - beside * gap, 0.1, 0}, place);
    VyrMathVector direction(0.99, -0.141, 0);
    VyrSketchGeodesic* geodesic =
        VyrCreateGeodesicPointDir(factory_, &data_, shell, face, &place, &direction, 0.5, VyrSkillBasic);
    VyrBody* result = nullptr;
    geodesic->GetResult(result);
    Remove(geodesic);
    ASSERT_TRUE(result);
    // The line falls by only 0.07 in y and so stays above the lower border at 0. The margin of
    // 0.008 covers the way over the gap.
    EXPECT_NEAR(MeasureLength(Keep(result)), 0.5, 2 * gap);
  }
}

// The other panel leads the line back onto its own last piece.
TEST_F(PointDirGeodesics, EndAtTheCornerOfAMitre) {
  VyrListPtrVyrBody panels{MakePanel({0.0106, -0.0012, 0.0084}, {{0, 30}, {10, 20}, {14, 20}, {14, 30}}),
                           MakePanel({0, 0, 0}, {{0, 30}, {0, 0}, {10, 0}, {10, 20}})};
  // The panels meet along the slant from (0, 30) to (10, 20). Going up from y = 25 at x = 0.006,
  // the line comes to the corner near y = 30, so 5 of the 20 asked for remain.
  EXPECT_NEAR(Trace(Keep(JoinSheets(panels, 0.1)), {0.006, 25, 0}, {0, 1, 0}, 20).length, 5, 0.02);
}

// Around places on the seam of a pipe in one face: inside, and on its rim, where only one side has a way aside.
TEST_F(PointDirGeodesics, FanOutFromASeam) {
  VyrBody* const pipe = Keep(MakeSurfaceBody(*factory_, factory_->CreateCylinder({}, 10, 0, Vyr2PI, 0, 20)));
  const VyrMathVector down(0, 0, -1), aside(0, 1, 0);
  for (const double height : {5, 20}) {
    const VyrBody* const point = Keep(MakePointBody(*factory_, {10, 0, height}));
    const auto* const centre = static_cast<VyrVertex*>(point->GetDomain(1)->GetCell(1));
    // One fan turns each way from the direction down the pipe. Which of them comes to `aside`
    // first is left open, so only the larger and the smaller angle are compared.
    const double left = GeodesicFan(factory_, pipe, centre, down, 1).FindAngle(aside),
                 right = GeodesicFan(factory_, pipe, centre, down, -1).FindAngle(aside);
    // Inside the face the two angles make up a full turn: a quarter one way and three quarters the
    // other. On the rim only the half below exists, so one fan finds the quarter and the other
    // gives a negative angle for not found.
    EXPECT_NEAR(std::max(left, right), height < 20 ? 3 * VyrPIBY2 : VyrPIBY2, 1e-9);
    if (height < 20) {
      EXPECT_NEAR(std::min(left, right), VyrPIBY2, 1e-9);
    } else {
      EXPECT_LT(std::min(left, right), 0);
    }
  }
}

// The cut has left curves around the foot that lie a whole turn beside the faces of the wall.
TEST_F(PointDirGeodesics, RunUpABossThatWasUnited) {
  // The top of the box lies at z = 0. The cylinder of radius 5 runs from z = -5 to 8, so after the
  // union a wall 8 high stands on the floor.
  VyrBody* const floor = Keep(MakeShellOf(MakeBox(*factory_, {-30, -20, -20}, 60, 40, 20)));
  VyrBody* const boss = Keep(MakeShellOf(MakeCylinder(*factory_, VyrMathAxis({0, 0, -5}), 5, 13)));
  const std::unique_ptr<VyrHybTrim> unite(
      VyrCreateTopTrimShell(factory_, &data_, floor, boss, NEGATIVE_NEGATIVE_SIDE, NO_EXTRAPOLATION));
  unite->Run();
  VyrBody* const shell = Keep(unite->GetResult());
  for (const double at : {0.5, 2.0, 4.0}) {
    for (const double sense : {1, -1}) {
      SCOPED_TRACE(at * sense);
      const VyrMathVector out(std::cos(at), std::sin(at), 0), round(-std::sin(at), std::cos(at), 0);
      const VyrMathVector direction = round * (0.6 * sense) - out * 0.8;
      // The start is 5 before the foot of the wall, 4 further out and 3 to the side, so half of
      // the length lies on the floor and half on the wall.
      const Line line = Trace(shell, VyrMathO + out * 5 - direction * 5, direction, 10);
      // Of the 5 on the wall, 0.6 go round: 3 on a radius of 5 is 0.6 radians. The other 0.8 go
      // up, to z = 4.
      const double end = at + 0.6 * sense;
      EXPECT_NEAR(line.length, 10, 1e-4);
      EXPECT_LT(line.end.DistanceTo({5 * std::cos(end), 5 * std::sin(end), 4}), 1e-4);
    }
  }
}

// As parallels use them.
TEST_F(PointDirGeodesics, GiveTheirEndsAndPointsAtDistances) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrFace* const floor = FaceAt(bend, {4, 3, 0});
  VyrSurParam place;
  floor->GetSurface()->GetParam({4, 3, 0}, place);
  VyrMathVector direction(1, 0, 0);
  // 6 along the floor to x = 10, a quarter turn of radius 5 over the bend, which is 2.5 pi, and 4
  // up the wall from z = 5. That ends at (15, 3, 9), heading straight up.
  VyrSketchGeodesicNewCx2 geodesic(factory_, level_, bend, ShellOf(bend), nullptr, &direction, 6 + 2.5 * VyrPI + 4);
  geodesic.ChangePoint(floor, &place);
  geodesic.Run();
  const std::unique_ptr<VyrSketchResultIteratorCx2> tree = geodesic.GetResultTree();
  std::vector<VyrGeodesicContinuation> ends;
  int endsInside = 0;
  double length = 0;
  ASSERT_EQ(tree->GetPointDirResult(ends, endsInside, length), 1);
  EXPECT_EQ(endsInside, 1);
  EXPECT_NEAR(length, 6 + 2.5 * VyrPI + 4, 1e-4);
  EXPECT_LT(ends[0].face->GetSurface()->EvalPoint(ends[0].parameter).DistanceTo({15, 3, 9}), 1e-4);
  EXPECT_LT(ends[0].direction.GetAngleTo({0, 0, 1}), 1e-6);

  VyrRawColldouble distances{2, 4, 2.5 * VyrPI, -3, 30};
  // Each distance counts from the point before: 2 and 4 lead to x = 6 and 10, and 2.5 pi over the
  // bend to z = 5. The sign does not turn the line back, so -3 gives z = 8. The last, 30, goes
  // beyond the free border, and its point stays there.
  const VyrMathPoint expected[] = {{6, 3, 0}, {10, 3, 0}, {15, 3, 5}, {15, 3, 8}, {5, 3, 15}};
  // Long enough to pass the roof's free border, so the line is stopped by the shell and not by its
  // length.
  geodesic.ChangeLength(50);
  geodesic.SetPointSets(std::make_unique<VyrMathSetOfPointsND>(3), std::make_unique<VyrMathSetOfPointsND>(6));
  geodesic.SetDistances(&distances);
  // The last value of each record is the position of the face in this list, which the check below
  // uses to find the surface again.
  geodesic.AddFaces(CellsOf<VyrFace>(bend));
  geodesic.Run();
  ASSERT_EQ(geodesic.GetPointCounter(), 5);
  for (int i = 0; i < 5; ++i) {
    // The first set holds points in space, the second six values for each: parameters first, then
    // among others a direction and the face. The parameters evaluated on that face must give the
    // same point.
    const double* const point = geodesic.GetFirstPointSet()->GetPoint(i);
    EXPECT_LT(expected[i].DistanceTo({point[0], point[1], point[2]}), 1e-4) << i;
    const double* const record = geodesic.GetSecondPointSet()->GetPoint(i);
    const VyrSurface* const surface = CellsOf<VyrFace>(bend)[static_cast<int>(record[5])]->GetSurface();
    EXPECT_LT(expected[i].DistanceTo(surface->EvalPoint({record[0], record[1]})), 1e-4) << i;
    // The line keeps to y = 3 all the way, so the direction across it is the y axis, and either
    // sign will do.
    EXPECT_NEAR(std::abs(record[3]), 1, 1e-6) << i;  // across the line
  }
  ASSERT_TRUE(geodesic.GetStopEdge());  // the roof's free border
  EXPECT_LT(geodesic.GetStopEdge()->GetStartVertex()->GetMathPoint().GetX(), 5 + 1e-6);
}

// A shell that is being built may hold faces of finished bodies: with the next one its lines go on.
TEST_F(PointDirGeodesics, AreTracedAgainWhereTheirShellHasGrown) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  box->Completed(1);
  VyrFace *const top = FaceAt(box, {5, 5, 10}), *const wall = FaceAt(box, {10, 5, 5});
  VyrBody* const body = Keep(factory_->CreateBody());
  VyrShell* const shell = body->CreateShell();
  body->AddDomain(shell);
  const VyrKroRunScope run;
  VyrEndPointGeodesicCx2 ends(factory_, level_, body, shell);
  ends.SetEnhancement(true);
  // Lines that were found are kept for later questions, so an answer from before the shell grew
  // could be given again.
  ends.SetKnownLines(std::make_shared<GeodesicLines>());
  VyrSurParam start, end;
  top->GetSurface()->GetParam({5, 5, 10}, start);
  // With the top alone the line stops at its edge, 5 from the start. Once the wall is in the shell
  // too, the same start reaches the full 8, with 3 of them down the wall.
  for (const auto& [face, reached] : {std::pair{top, 5.0}, {wall, 8.0}}) {
    shell->AddCell(face);
    VyrMathVector direction(1, 0, 0);
    ends.SetStart(top, start, direction, 8);
    double length = 0;
    // The face asked about is the one just added, where the line now has to end.
    EXPECT_EQ(ends.Compute(8)->GetParameter(face, end, direction, nullptr, 1, &length, nullptr, nullptr),
              VyrSketchEndFound);
    EXPECT_NEAR(length, reached, 1e-6);
  }
}

}  // namespace
