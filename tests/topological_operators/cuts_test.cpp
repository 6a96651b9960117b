/*
 * Cuts shells where they meet and compares lengths, areas and sides with values known beforehand.
 * Where IntersectShells is used, its cutting body goes through DesactivateCutting before a CutCopy
 * parts an input with it; the copy's packs then tell area and side, with -1 for inside and 0 for
 * on the other's faces. The cases go from boxes and spheres with exact results to wavy shells that
 * nearly touch, where validity and an unchanged total area are what is checked. The last test lays
 * a cut edge by hand and gives it straight to the face arrangement.
 */
#include <cmath>
#include <functional>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "FactoryGuard.h"
#include "MovedBody.h"
#include "PatchBody.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceArrangement.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrNurbsSurface.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSimCurve.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopCutting.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

namespace {

using MakeBody = std::function<VyrBody*(VyrGeoFactory&)>;

// Area of a cut shell inside the other body (or on the side of the normal of an open one), and on its faces.
struct Parts {
  double inside;
  // Left out in the table where nothing coincides: {75} means 75 inside and 0 on the faces.
  double on = 0;
};

struct Cut {
  const char* name;
  MakeBody first, second;
  // Length of the whole cutting body. An edge that both shells share counts once: two equal cubes
  // of side 10 give 12 * 10 = 120.
  double length;
  Parts ofFirst, ofSecond;
};

VyrMathAxis At(double x, double y, double z) {
  return VyrMathAxis({x, y, z}, VyrMathVector(1, 0, 0), VyrMathVector(0, 1, 0), VyrMathVector(0, 0, 1));
}

// The arguments are captured by value, because the body is built later, when a test calls the
// function with its own factory.
MakeBody Box(const VyrMathPoint& corner, double x, double y, double z) {
  return [=](VyrGeoFactory& factory) { return MakeBox(factory, corner, x, y, z); };
}
MakeBody Sheet(const VyrMathPoint& corner, const VyrMathVector& u, const VyrMathVector& v) {
  return [=](VyrGeoFactory& factory) { return MakeSheet(factory, corner, u, v); };
}
MakeBody Cylinder(const VyrMathAxis& axis, double radius) {
  return [=](VyrGeoFactory& factory) { return MakeCylinder(factory, axis, radius, 20); };
}
MakeBody Cone() {
  return [](VyrGeoFactory& factory) { return MakeCone(factory, At(0, 0, 0), 4, 12); };
}
MakeBody Sphere(const VyrMathAxis& axis, double radius) {
  return [=](VyrGeoFactory& factory) { return MakeSphere(factory, axis, radius); };
}
MakeBody Torus(double x = 0) {
  return [=](VyrGeoFactory& factory) { return MakeTorus(factory, At(x, 0, 0), 6, 2); };
}

// The numbers follow from plain geometry. For a sheet the part on the side of its normal counts as
// inside: the plate at z = 5 looks up, and above it the cube has four walls of 10 by 5 and its
// roof, 200 + 100 = 300. The plate itself lies in the cube with 10 * 10 = 100.
std::vector<Cut> GetCuts() {
  const double pi = VyrPI;
  const MakeBody cube = Box({0, 0, 0}, 10, 10, 10);
  const MakeBody upright = Sheet({0, -10, -10}, {0, 20, 0}, {0, 0, 30});
  // Two spheres 5 and 4 whose centers are the root of 14 apart.
  const double apart = std::sqrt(14), height = 23 / (2 * apart);
  // Two examples. Corner in corner: the boxes share a cube of side 5, each contributes three of
  // its squares (75), and the cut is the ring of six edges between them (30). Ring in a ring: the
  // plane z = 1 meets the tube of radius 2 at 30 and 150 degrees, so a third of the tube lies
  // above it, and the two circles have radii 6 + sqrt(3) and 6 - sqrt(3), together 2 * pi * 12 =
  // 24 * pi long.
  return {
      {"corner in corner", cube, Box({5, 5, 5}, 10, 10, 10), 30, {75}, {75}},
      {"standing on a face", cube, Box({2, 2, 10}, 5, 5, 5), 20, {0, 25}, {0, 25}},
      {"side by side, shifted", cube, Box({10, 5, 5}, 10, 10, 10), 20, {0, 25}, {0, 25}},
      {"edge on edge", cube, Box({10, 10, 0}, 10, 10, 10), 10, {0}, {0}},
      {"corner on corner", cube, Box({10, 10, 10}, 10, 10, 10), 0, {0}, {0}},
      {"the same twice", cube, cube, 120, {0, 600}, {0, 600}},
      {"small in the corner of big", cube, Box({0, 0, 0}, 5, 5, 5), 45, {0, 75}, {75, 75}},
      {"plate beyond the box", cube, Sheet({-5, -5, 5}, {20, 0, 0}, {0, 20, 0}), 40, {300}, {100}},
      {"plate that ends on edges",
       cube,
       Sheet({0, 0, 0}, {10, 10, 0}, {0, 0, 10}),
       20 + 20 * std::sqrt(2),
       {300},
       {100 * std::sqrt(2)}},
      {"through two faces", Cylinder(At(5, 5, -5), 3), cube, 12 * pi, {60 * pi}, {18 * pi}},
      {"around an edge", Cylinder(At(0, 0, -5), 3), cube, 3 * pi + 20, {15 * pi}, {60 + 4.5 * pi}},
      {"touched along a line", Cylinder(At(-3, 5, -5), 3), cube, 10, {0}, {0}},
      {"cone through its apex", Cone(), upright, 8 + 2 * std::sqrt(160), {2 * pi * std::sqrt(160) + 8 * pi}, {48}},
      {"sphere through its poles", Sphere(At(0, 0, 0), 5), upright, 10 * pi, {50 * pi}, {25 * pi}},
      {"sphere touched", Sphere(At(0, 0, 0), 5), Sheet({-9, -9, 5}, {20, 0, 0}, {0, 20, 0}), 0, {0}, {0}},
      {"sphere on a corner", Sphere(At(10, 10, 10), 5), cube, 7.5 * pi, {12.5 * pi}, {18.75 * pi}},
      {"spheres",
       Sphere(At(0, 0, 0), 5),
       Sphere(At(3, 2, 1), 4),
       2 * pi * std::sqrt(25 - height * height),
       {10 * pi * (5 - height)},
       {8 * pi * (4 - apart + height)}},
      {"ring in a ring",
       Torus(),
       Sheet({-10, -10, 1}, {20, 0, 0}, {0, 20, 0}),
       24 * pi,
       {2 * pi * 2 * 6 * 2 * pi / 3},
       {24 * std::sqrt(3) * pi}},
      // They touch along a circle and cross in an oval, whose length and cap were integrated.
      {"rings that share a section", Torus(), Torus(12), 4 * pi + 24.883496, {53.209879}, {53.209879}},
  };
}

class Cuts : public FactoryTest {};

// The tolerance grows with the area of the uncut shell. Comparing the total as well catches a
// piece that is lost or doubled on the outside, which the first two areas would not show.
void ExpectParts(const CutCopy& copy, const Parts& parts, double area) {
  EXPECT_EQ(FindFaults(copy.GetBody()), "");
  EXPECT_NEAR(copy.GetArea(-1), parts.inside, 1e-5 * area);
  EXPECT_NEAR(copy.GetArea(0), parts.on, 1e-5 * area);
  EXPECT_NEAR(MeasureArea(copy.GetBody()), area, 1e-5 * area);
}

}  // namespace

TEST_F(Cuts, ShellsPartWhereTheyMeet) {
  for (const Cut& cut : GetCuts()) {
    SCOPED_TRACE(cut.name);
    VyrBody* first = Keep(cut.first(*factory_));
    VyrBody* second = Keep(cut.second(*factory_));
    VyrTopBooleanOperator intersect(factory_);
    VyrBody* cutting = Keep(intersect.IntersectShells(first, second, nullptr, nullptr, 0, nullptr));
    ASSERT_NE(cutting, nullptr);
    EXPECT_EQ(FindFaults(cutting), "");
    EXPECT_NEAR(MeasureLength(cutting), cut.length, 1e-4);
    VyrTopCutting::DesactivateCutting(cutting);
    // Both copies are made with the one cutting body; if each had its own, the edges could not be
    // the same objects in both.
    const CutCopy firstCopy(first, cutting), secondCopy(second, cutting);
    ExpectParts(firstCopy, cut.ofFirst, MeasureArea(first));
    ExpectParts(secondCopy, cut.ofSecond, MeasureArea(second));
    // Both sides are cut by the same edges, so that they can be sewn.
    VyrListPtrVyrCell edges;
    cutting->GetAllCells(edges, 1);
    for (const VyrCell* const edge : edges) {
      EXPECT_TRUE(edge->IsIn(firstCopy.GetBody()) && edge->IsIn(secondCopy.GetBody()));
    }
  }
}

// Without one in common, what is left is where they touch.
TEST_F(Cuts, FacesOnOneSurfaceHaveAPartInCommon) {
  VyrBody* const square = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  // The other bodies are built together with this table, before the loop, and handed to Keep one
  // by one. Over a corner, the common part is 5 by 5, with area 25 and border 20. The hole of
  // radius 4 is centered on a corner of the square and takes a quarter disc, 4 * pi, out of it;
  // the border loses 2 * 4 and gains a quarter circle, 40 - 8 + 2 * pi.
  const struct {
    const char* name;
    VyrBody* other;
    double area, length;
  } cases[] = {{"over a corner", MakeSheet(*factory_, {5, 5, 0}, {10, 0, 0}, {0, 10, 0}), 25, 20},
               {"the other way up", MakeSheet(*factory_, {5, 5, 0}, {0, 10, 0}, {10, 0, 0}), 25, 20},
               {"inside", MakeSheet(*factory_, {2, 2, 0}, {3, 0, 0}, {0, 4, 0}), 12, 14},
               {"beside a side", MakeSheet(*factory_, {10, 5, 0}, {10, 0, 0}, {0, 10, 0}), 0, 5},
               {"apart", MakeSheet(*factory_, {20, 5, 0}, {10, 0, 0}, {0, 10, 0}), 0, 0},
               {"with a hole", MakeHoledSheet(*factory_, 20, 20, 4), 100 - 4 * VyrPI, 32 + 2 * VyrPI}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    Keep(it.other);
    // The result must not depend on which operand comes first, even when the two faces look in
    // opposite directions.
    for (const bool isFirst : {true, false}) {
      VyrTopBooleanOperator op(factory_);
      const VyrBody* const common = Keep(isFirst ? op.Inter(square, it.other) : op.Inter(it.other, square));
      EXPECT_NEAR(MeasureArea(common), it.area, 1e-4);
      EXPECT_NEAR(MeasureLength(common), it.length, 1e-4);
    }
  }
}

// Both cuts run over four faces and end on the border of the waves.
TEST_F(Cuts, FreeFormShellPartsAcrossItsFaces) {
  VyrBody* waves = Keep(MakeSurfaceBody(*factory_, MakeWavySurface(*factory_, 4), 3, 3));
  VyrBody* plate = Keep(MakeSheet(*factory_, {-10, -10, 1}, {120, 0, 0}, {0, 120, 0}));
  VyrTopBooleanOperator intersect(factory_);
  VyrBody* cutting = Keep(intersect.IntersectShells(waves, plate, nullptr, nullptr, 0, nullptr));
  ASSERT_NE(cutting, nullptr);
  EXPECT_EQ(cutting->GetNbDomains(), 2);
  VyrTopCutting::DesactivateCutting(cutting);
  const CutCopy copy(waves, cutting);
  EXPECT_EQ(FindFaults(copy.GetBody()), "");
  // Two cuts from border to border leave three strips. The sizes and sides are read by index
  // below, so a wrong count has to stop the test here.
  ASSERT_EQ(copy.GetPacks().size(), 3U);
  // The waves are the same from both sides.
  EXPECT_NEAR(copy.GetPacks()[1].area, copy.GetPacks()[2].area, 1e-2);
  EXPECT_EQ(copy.GetPacks()[1].side, copy.GetPacks()[2].side);
  // The side changes across a cut, so the strip between the two cuts lies on the other side than
  // both outer ones.
  EXPECT_EQ(copy.GetPacks()[0].side, -copy.GetPacks()[1].side);
}

// The waves begin and end in the plane z = 0 along x = 0, and in a curve of the plane y = 0.
TEST_F(Cuts, FreeFormShellsMeetInEveryWay) {
  constexpr double kSize = 100;
  VyrBody* waves = Keep(MakeSurfaceBody(*factory_, MakeWavySurface(*factory_, 4, kSize, 5), 2, 2));
  // Builds the same surface a second time and trims it to a square of its parameters, so the faces
  // coincide although they have different surface objects. From 30 to 80 the square reaches over
  // the inner edges of the waves, which part it into four pieces; with the frame around it that
  // makes five packs.
  const auto makePart = [&](double low, double high) {
    VyrNurbsSurface* const surface = MakeWavySurface(*factory_, 4, kSize, 5);
    PatchBody parts(*factory_);
    parts.AddFace(surface, {parts.MakePolygon(surface, {{low, low}, {high, low}, {high, high}, {low, high}})});
    return parts.MakeShell();
  };
  const struct {
    const char* name;
    VyrBody* other;
    bool hasLength;
    // 1 means that the cutting body parts nothing, as when it lies on the border of the waves. 0
    // means that there is no cutting body at all.
    int packs;
    double common;  // area of the waves that lies on the other body
  } cases[] = {
      {"along a border", MakeSheet(*factory_, {-10, 0, -20}, {120, 0, 0}, {0, 0, 40}), true, 1, 0},
      {"along a straight border", MakeSheet(*factory_, {0, -10, -20}, {0, 120, 0}, {0, 0, 40}), true, 1, 0},
      {"at a corner", MakeSheet(*factory_, {-10, -10, 0}, {10, 0, 0}, {0, 10, 0}), false, 1, 0},
      {"at a crest", MakeSheet(*factory_, {-10, -10, 20}, {120, 0, 0}, {0, 120, 0}), false, 0, 0},
      // The inner edges of the waves part the common region of both.
      {"the same in a part", makePart(30, 80), true, 5, -1},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    VyrBody* const other = Keep(it.other);
    VyrTopBooleanOperator intersect(factory_);
    VyrBody* const cutting = intersect.IntersectShells(waves, other, nullptr, nullptr, 0, nullptr);
    // A touch at a corner still gives a cutting body, only one without length, while a touch at a
    // crest gives a null pointer. The rest of the loop needs a body, so the crest case ends here.
    ASSERT_EQ(cutting != nullptr, it.packs > 0);
    if (!cutting) continue;
    Keep(cutting);
    EXPECT_EQ(FindFaults(cutting), "");
    EXPECT_EQ(MeasureLength(cutting) > 0, it.hasLength);
    VyrTopCutting::DesactivateCutting(cutting);
    const CutCopy copy(waves, cutting), otherCopy(other, cutting);
    EXPECT_EQ(FindFaults(copy.GetBody()), "");
    EXPECT_EQ(copy.GetPacks().size(), static_cast<std::size_t>(it.packs));
    EXPECT_NEAR(MeasureArea(copy.GetBody()), MeasureArea(waves), 1e-2);
    // -1 marks the case in which the other body lies on the waves as a whole. The common area is
    // then that body's own, which is measured and not written in the table.
    const double common = it.common < 0 ? MeasureArea(other) : it.common;
    EXPECT_NEAR(copy.GetArea(0), common, 1e-2);
    EXPECT_NEAR(otherCopy.GetArea(0), common, 1e-2);
  }
}

// The keel is straight from x = 0 to 40, within the resolution of the plate. Behind that it rises, and before it rises
// or dives, both times without a jump in its curvature.
TEST_F(Cuts, AKeelThatLiesOnAPlateBeforeItLeavesIsCommonToBoth) {
  const struct {
    const char* name;
    bool isWall;  // else a trough
    double height, front;
  } cases[] = {{"wall on the plate", true, 0, 10},
               {"wall just above", true, 1e-4, 10},
               {"wall half the resolution above", true, 5e-4, 10},
               {"wall just below", true, -5e-4, 10},
               {"wall that dives", true, 1e-4, -10},
               {"trough just above", false, 5e-4, 10},
               {"trough that dives", false, 0, -10},
               {"trough just above that dives", false, 1e-4, -10}};
  VyrBody* const plate = Keep(MakeSheet(*factory_, {-60, -30, 0}, {200, 0, 0}, {0, 60, 0}));
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    std::vector<VyrMathPoint> poles;
    for (const int row : {0, 1, 2}) {
      // A wall stands on its first row of poles. A trough has rows at z = 3, -3 and 3, and halfway
      // across the surface is at (3 + 2 * -3 + 3) / 4 = 0. So the keel has the same height in both
      // shapes.
      const VyrMathVector section =
          it.isWall ? VyrMathVector(0, 0, 8 * row) : VyrMathVector(0, 5 * (row - 1), row == 1 ? -3 : 3);
      for (int i = 0; i < 10; ++i) {
        // The poles are evenly spaced in x, with poles 3 to 6 from 0 to 40. Only the first and the
        // last leave the common height, so behind x = 40 the keel rises with the cube of the way:
        // at x = 60, half of the last span, by 10 * 0.5 * 0.5 * 0.5 = 1.25. A cube starts with
        // slope and curvature 0, which is why it leaves the plate so slowly.
        poles.push_back(VyrMathPoint(40.0 * (i - 3) / 3, 0,
                                     it.height + (i == 0   ? it.front
                                                  : i == 9 ? 10
                                                           : 0)) +
                        section);
      }
    }
    // Along the keel the multiplicities add up to 14, which at degree 3 takes 14 - 3 - 1 = 10
    // poles. Across it they add up to 6, which at degree 2 takes 3. The poles have to be listed as
    // above, ten for one row and then the next.
    VyrBody* const keel = Keep(MakeSurfaceBody(
        *factory_, factory_->CreateNurbsSurface(3, {0, 40, 80, 120}, {4, 3, 3, 4}, 2, {0, 12}, {3, 3}, poles)));
    VyrTopBooleanOperator intersect(factory_);
    VyrBody* const cutting = Keep(intersect.IntersectShells(keel, plate, nullptr, nullptr, 0, nullptr));
    ASSERT_NE(cutting, nullptr);
    // One place near either end of the straight part and one in its middle. The common line may
    // come in several edges, so it is enough that one of them holds the place, within its limits
    // and not just on its curve.
    for (const double x : {1, 20, 39}) {
      const auto holds = [&](const VyrEdge* edge) {
        VyrCrvParam at;
        return edge->GetCurve()->GetParam({x, 0, 0}, at) && edge->GetLimits().IsContaining(at);
      };
      EXPECT_TRUE(std::ranges::any_of(VyrCellsOf<VyrEdge>(cutting), holds)) << x;
    }
    VyrTopCutting::DesactivateCutting(cutting);
    // The cutting body has to part both shells, the keel that only just lies on the plate as well
    // as the plate.
    for (VyrBody* const body : {keel, plate}) EXPECT_EQ(FindFaults(CutCopy(body, cutting).GetBody()), "");
  }
}

// Turned by hardly anything, so that edges cross each other at small angles and the borders close to one place.
TEST_F(Cuts, FreeFormShellsPartThoughTheyNearlyMeetInTheirEdges) {
  const struct {
    VyrBody *first, *second;
    VyrMathLine axis;
    double turn;
  } cases[] = {{MakeSurfaceBody(*factory_, MakeWavySurface(*factory_, 3, 100, 11), 4, 3),
                MakeSurfaceBody(*factory_, MakeWavySurface(*factory_, 4, 100, 5), 3, 1),
                {{28, 30, 0}, VyrMathDirection(0.66, -0.64, 1)},
                4e-4},
               {MakeSurfaceBody(*factory_, MakeWavySurface(*factory_, 4, 100, 13.9429), 4, 3),
                MakeSurfaceBody(*factory_, MakeWavySurface(*factory_, 3, 100, 7.77887), 2, 2),
                {{67.2309, 48.4431, 0}, VyrMathDirection(0.189955, -0.360595, 1)},
                3.59788e-4},
               // The cut turns sharp corners in the middle of the faces.
               {MakeSurfaceBody(*factory_, MakeWavySurface(*factory_, 5, 100, 5.83), 1, 1),
                MakeSurfaceBody(*factory_, MakeWavySurface(*factory_, 3, 100, 14.26), 1, 1),
                {{68.3, 41.7, 0}, VyrMathDirection(-0.646, -0.467, 1)},
                4.6e-4},
               // Edges stay within the resolution of the other shell for a long way.
               {MakeSurfaceBody(*factory_, MakeWavySurface(*factory_, 5, 100, 13.76), 2, 2),
                MakeSurfaceBody(*factory_, MakeWavySurface(*factory_, 3, 100, 13.76), 3, 1),
                {{58, 74.3, 0}, VyrMathDirection(0.15, 0.03, 1)},
                0.000198},
               {MakeSurfaceBody(*factory_, MakeWavySurface(*factory_, 3, 100, 5.29), 2, 3),
                MakeSurfaceBody(*factory_, MakeWavySurface(*factory_, 3, 100, 14.27), 4, 1),
                {{49.2, 40.2, 0}, VyrMathDirection(0.3, -0.19, 1)},
                0.000131},
               // Two places are one only on the edge that has them.
               {MakeSurfaceBody(*factory_, MakeWavySurface(*factory_, 3, 100, 8.49), 4, 3),
                MakeSurfaceBody(*factory_, MakeWavySurface(*factory_, 4, 100, 10.09), 1, 3),
                {{48.9, 44.8, 0}, VyrMathDirection(0.15, -0.51, 1)},
                0.002813},
               // The cut passes between two edges that nearly lie on each other.
               {MakeSurfaceBody(*factory_, MakeWavySurface(*factory_, 4, 100, 8.46), 2, 2),
                MakeSurfaceBody(*factory_, MakeWavySurface(*factory_, 4, 100, 10.58), 2, 2),
                {{52.7, 77.5, 0}, VyrMathDirection(-0.38, 0.18, 1)},
                0.000317},
               // Two places of an edge lie beside one place of the cut.
               {MakeSurfaceBody(*factory_, MakeWavySurface(*factory_, 3, 100, 7.97), 3, 3),
                MakeSurfaceBody(*factory_, MakeWavySurface(*factory_, 5, 100, 8.94), 2, 1),
                {{39.7, 72.3, 0}, VyrMathDirection(0.36, -0.35, 1)},
                0.000108},
               // The shells nearly touch along a valley, and go on into each other.
               {MakeSurfaceBody(*factory_, MakeWavySurface(*factory_, 3, 100, 6.58), 4, 1),
                MakeSurfaceBody(*factory_, MakeWavySurface(*factory_, 4, 100, 6.18), 3, 1),
                {{50.3, 28, 0}, VyrMathDirection(0.28, 0, 1)},
                0.000102}};
  for (const auto& it : cases) {
    // The cases have no names; their turns are all different and tell them apart.
    SCOPED_TRACE(it.turn);
    VyrBody *const first = Keep(it.first), *const second = Keep(it.second);
    // The second shell stays as it was built, and the cut is made with its turned copy. So the
    // copy, and not second, is what has to be parted below.
    VyrBody* const turned = Keep(MakeMoved(second, VyrMathTransformation(it.turn, it.axis)));
    VyrTopBooleanOperator intersect(factory_);
    VyrBody* const cutting = Keep(intersect.IntersectShells(first, turned, nullptr, nullptr, 0, nullptr));
    VyrTopCutting::DesactivateCutting(cutting);
    for (VyrBody* const body : {first, turned}) {
      const CutCopy copy(body, cutting);
      EXPECT_EQ(FindFaults(copy.GetBody()), "");
      // No exact length or share is known for these shapes. But parting must neither lose nor
      // double a piece, so the total area has to stay that of the uncut body.
      EXPECT_NEAR(MeasureArea(copy.GetBody()), MeasureArea(body), 1e-2);
    }
  }
}

// A cut runs along two sides of a hole or of the outline that hardly bend. Where it lies outside of the face, it parts
// nothing.
TEST_F(Cuts, ARegionWithoutWidthIsNoHole) {
  const struct {
    const char* name;
    bool isAtHole;
    // How far the extra corner lies from the straight line between its neighbors, to the right at
    // the outline and upwards at the hole. The cut follows that straight line, so the sign decides
    // on which side of the border it runs.
    double off;
    bool isOutside;
  } cases[] = {{"hole", true, 0, false},
               {"hole, inside by rounding", true, 1e-12, false},
               {"hole, outside by rounding", true, -1e-12, true},
               {"outline, inside", false, -0.0005, false},
               {"outline, outside", false, 0.0005, true}};
  for (const auto& [name, isAtHole, off, isOutside] : cases) {
    SCOPED_TRACE(name);
    VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane());
    const auto at = [&](double u, double v) { return VyrSurParam(u, v, plane); };
    PatchBody parts(*factory_);
    // The fifth corners lie on the closing sides, which the cut will run along. With off = 0.0005
    // the outline is dented inwards at (0.0005, 8.97), and the line u = 0 leaves a sliver of 9 *
    // 0.0005 / 2 = 0.00225 outside of the face. At the hole, a negative off widens the hole, and
    // the cut runs within it.
    const std::vector<VyrSurParam> outline{at(0, 0), at(9, 0), at(9, 9), at(0, 9), at(off, 8.97)},
        hole{at(3, 3), at(3, 6), at(6, 6), at(6, 3), at(4, 3 + off)};
    parts.AddFace(plane, {parts.MakePolygon(plane, outline), parts.MakePolygon(plane, hole)});
    VyrBody* const body = Keep(parts.MakeShell());
    VyrFace* const face = VyrCellsOf<VyrFace>(body)[1];
    const auto& [start, finish] = isAtHole ? std::pair(hole[3], hole[0]) : std::pair(outline[3], outline[0]);
    VyrPLine* const line = factory_->CreatePLine(plane, start, finish);
    VyrSimCurve* const curve = factory_->CreateSimCurve({line}, {1});
    VyrEdge* const cut = body->CreateEdge(curve);
    // Ties the low end of the edge (1) and its high end (-1) to the body's own corners. Both ends
    // are corners of the polygon, so a vertex lies within 1e-6 of them; without this the cut would
    // not be joined to the border.
    for (const auto& [end, side] : {std::pair{curve->GetLimits().GetLow(), 1}, {curve->GetLimits().GetHigh(), -1}}) {
      for (VyrVertex* const corner : VyrCellsOf<VyrVertex>(body)) {
        if (corner->GetMathPoint().DistanceTo(curve->EvalPoint(end)) > 1e-6) continue;
        cut->AddBoundingCell(corner, side, factory_->CreatePointOnEdgeCurve(curve, curve, end));
      }
    }
    VyrFaceArrangement arrangement(plane, 1);
    arrangement.AddParted(*face, {{cut, line}});
    // The number is the same in all five cases, whether the line falls on the border, inside of
    // the face or outside, and even where its distance is mere rounding.
    EXPECT_EQ(arrangement.Run().size(), 2u);
    // The cut is taken out of the body here, since the rest of the test is about a cut that lies
    // outside.
    if (!isOutside) {
      factory_->Remove(cut);
      continue;
    }
    VyrTopologicalOperator op(factory_, nullptr, body);
    op.SetCutting(face, cut, line);
    // The face is still one afterwards and the body has no faults, although the cut touches the
    // border at both ends.
    op.DisconnectShell(ShellOf(body));
    EXPECT_EQ(FindFaults(body), "");
    EXPECT_EQ(body->GetNbCells(2), 1);
  }
}
