// Faces that go through each other, and neighbours that only lie side by side.
#include <numbers>

#include "CheckerTest.h"
#include "Cutting.h"
#include "JoinedSheets.h"
#include "PatchBody.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCartesianPoint.h"
#include "VyrCellCrossings.h"
#include "VyrCellsOf.h"
#include "VyrCone.h"
#include "VyrCrossingDepth.h"
#include "VyrCylinder.h"
#include "VyrFace.h"
#include "VyrNurbsCurve.h"
#include "VyrNurbsSurface.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrShellIntersectionChecker.h"
#include "VyrSideBySide.h"
#include "VyrVertex.h"

namespace {
class FaceCrossings : public CheckerTest {};
}  // namespace

// However the two are turned, and also where one is round.
TEST_F(FaceCrossings, FacesThatReachThroughEachOtherCross) {
  // u and v are unit vectors at right angles, as (4 - 2 - 2) / 9 = 0, so w = (-1, 2, 2) / 3 is a
  // unit normal. None of the three runs along a world axis.
  const VyrMathVector u(2 / 3.0, -1 / 3.0, 2 / 3.0), v(2 / 3.0, 2 / 3.0, -1 / 3.0), w = u ^ v;
  for (const bool isRound : {false, true}) {
    for (const double depth : {0.0, 0.01}) {
      PatchBody patches(*factory_);
      VyrPlane* const floor = factory_->CreatePlane(VyrMathPlane(VyrMathO, u, v));
      patches.AddFace(floor, {patches.MakePolygon(floor, {{0, 0}, {10, 0}, {10, 10}, {0, 10}})});
      // The foot is 5 along u and 2 along v on a floor of 10 by 10, lowered by depth. The flat
      // wall thus reaches from 2 to 8 along v, and the round one stays within 2 of the foot, so
      // both keep clear of the floor's border.
      const VyrMathPoint foot = VyrMathO + u * 5 + v * 2 - w * depth;
      VyrSurface* const wall =
          isRound ? static_cast<VyrSurface*>(factory_->CreateCylinder(VyrMathAxis(foot, u, v, w), 2, 0, VyrPI, 0, 10))
                  : factory_->CreatePlane(VyrMathPlane(foot, v, w));
      patches.AddFace(wall, {patches.MakePolygon(wall, {{0, 0}, {6, 0}, {6, 10}, {0, 10}})});
      VyrBody* const body = Keep(patches.MakeShell());
      // With depth 0 the wall stands on the floor with its lower border, which is a touch and must
      // give no place. Already 0.01 must give one.
      EXPECT_EQ(FindPlaces(VyrCreateShellIntersectionChecker(factory_, nullptr, body)).second > 0, depth > 0)
          << isRound;
    }
  }
}

// Neighbours that bend away from their common edge: the second one rolls back over the first one and ends on its way
// down to it, or behind it.
TEST_F(FaceCrossings, BentNeighboursThatComeBackCross) {
  // Repeats the profile at y = 0 and y = 10 and joins both rows by straight lines. The poles along
  // the profile run fastest, as the surface is of degree 2 in its first direction and 1 in its
  // second.
  const auto makeSheet = [&](const std::vector<VyrMathPoint>& profile) {
    std::vector<VyrMathPoint> poles;
    for (const double y : {0.0, 10.0}) {
      for (const VyrMathPoint& point : profile) poles.push_back(point + VyrMathVector(0, y, 0));
    }
    return factory_->CreateNurbsSurface(2, {0, 1}, {3, 3}, 1, {0, 1}, {2, 2}, poles);
  };
  // The first sheet sags to z = -0.5 at x = 5, right where the second one ends at the given
  // height. Ends at 6 and 1 stay above it, while -4 is below, so the second sheet must have come
  // through.
  for (const auto& [height, crosses] : {std::pair(6.0, false), std::pair(1.0, false), std::pair(-4.0, true)}) {
    PatchBody patches(*factory_);
    patches.AddPatches(makeSheet({{0, 0, 0}, {5, 0, -1}, {10, 0, 0}}), 1, 1);
    patches.AddPatches(makeSheet({{10, 0, 0}, {14, 0, 12}, {5, 0, height}}), 1, 1);
    VyrBody* const body = Keep(patches.MakeShell());
    // Two patches of 4 edges that share one have 7. With 8 they would not be neighbours, and the
    // rest would test something else.
    ASSERT_EQ(body->GetNbCells(1), 7);
    EXPECT_EQ(FindFaults(body).find("faces that cross") != std::string::npos, crosses) << height;
    const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(body);
    const auto isShared = [](const VyrMathPoint&) { return false; };
    // The side-by-side view has to agree with the whole checker: it may confirm the pair only
    // where no crossing is found.
    EXPECT_EQ(VyrSideBySide().Shows(*faces[1], *faces[2], isShared), !crosses) << height;
  }
}

// A round wall that touches a flat one along their common edge, joined 0.01 too far out: it comes through it again half
// a millimetre behind the edge, but nowhere deeper than the gap.
TEST_F(FaceCrossings, FacesThatTouchMayCrossWithinTheirGap) {
  // The round wall comes back to x = size where y * y / (2 * size) is 0.01, that is at y =
  // sqrt(0.02 * size): about 0.14, 0.45 and 4.5 for the three sizes. The distance from the edge
  // grows with the size, but the depth stays within the 0.01 of the gap.
  for (const double size : {1.0, 10.0, 1000.0}) {
    VyrBody* const wall = MakeSheet(*factory_, {size, 0, 0}, {0, size, 0}, {0, 0, size});
    const VyrMathAxis axis({0.01, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1});
    VyrBody* const round = MakeSurfaceBody(*factory_, factory_->CreateCylinder(axis, size, 0, VyrPIBY2, 0, size));
    // The join tolerance of 0.02 is wider than the offset of 0.01, so the two borders become one
    // edge, which the count of 7 confirms.
    VyrBody* const joined = Keep(JoinSheets({Keep(wall), Keep(round)}, 0.02));
    ASSERT_EQ(joined->GetNbCells(1), 7);
    EXPECT_EQ(FindFaults(joined), "") << size;
  }
}

// A floor and a wall, joined with a gap of 0.01, and a sheet that stands on the floor, or comes through it.
TEST_F(FaceCrossings, WhatReachesThroughAFaceByLessThanItsGapTouchesIt) {
  // The gap of 0.01 lies at x = 10, while the sheet stands at x = 5. What the gap allows therefore
  // holds for the whole floor: 0.005 below it is a touch, 0.05 a crossing.
  for (const double depth : {0.005, 0.05}) {
    VyrBody* const floor = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
    VyrBody* const wall = Keep(MakeSheet(*factory_, {10.01, 0, 0}, {0, 10, 0}, {0, 0, 10}));
    VyrBody* const standing = Keep(MakeSheet(*factory_, {5, 2, -depth}, {0, 6, 0}, {0, 0, 5}));
    VyrBody* const joined = Keep(JoinSheets({floor, wall, standing}, 0.02));
    EXPECT_EQ(FindFaults(joined).empty(), depth < 0.01) << depth;
  }
}

// It goes deep through the floor but for a notch in the middle, which ends right below that.
TEST_F(FaceCrossings, WhatReachesThroughAFaceBesideANotchCrossesIt) {
  VyrBody* const floor = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  VyrBody* const wall = Keep(MakeSheet(*factory_, {10.01, 0, 0}, {0, 10, 0}, {0, 0, 10}));
  VyrPlane* const upright = Keep(factory_->CreatePlane(VyrMathPlane({5, 0, 0}, {0, 1, 0}, {0, 0, 1})));
  // The sheet meets the floor from y = 2 to y = 8. At the middle, y = 5, the notch leaves it just
  // 0.005 below the floor, less than the gap of 0.01, but 0.1 to either side it goes 3 deep.
  // Measuring the depth in the middle alone would take this for a touch.
  std::vector<VyrSurParam> corners;
  for (const auto& [along, height] :
       {std::pair(2.0, -3.0), {4.9, -3.0}, {5.0, -0.005}, {5.1, -3.0}, {8.0, -3.0}, {8.0, 5.0}, {2.0, 5.0}})
    corners.emplace_back(along, height, upright);
  PatchBody notched(*factory_);
  notched.AddFace(upright, {notched.MakePolygon(upright, corners)});
  VyrBody* const joined = Keep(JoinSheets({floor, wall, Keep(notched.MakeShell())}, 0.02));
  EXPECT_NE(FindFaults(joined), "");
}

// A wall that stands along the side of a notch and goes on through the sheet, before the notch or behind it.
TEST_F(FaceCrossings, WhatBeginsAlongABorderMayLeadThroughTheFace) {
  // The wall stands at x = 5 from y = 2 to y = 8, and the notch has its corner at (5, 5). In the
  // first sheet the wall goes through the inside up to y = 5 and then follows the border; in the
  // second it is the other way round. One part along a border must not settle the answer for the
  // whole.
  for (const bool isBefore : {false, true}) {
    VyrBody* const sheet = isBefore ? MakePolygonSheet({{0, 0}, {10, 0}, {10, 10}, {5, 10}, {5, 5}, {0, 5}})
                                    : MakePolygonSheet({{5, 0}, {10, 0}, {10, 10}, {0, 10}, {0, 5}, {5, 5}});
    VyrBody* const wall = Keep(MakeSheet(*factory_, {5, 2, -1}, {0, 6, 0}, {0, 0, 2}));
    EXPECT_TRUE(VyrDoFacesCross(VyrCellsOf<VyrFace>(sheet)[1], VyrCellsOf<VyrFace>(wall)[1])) << isBefore;
  }
}

// Between both lines the sheet dips into the rod by next to nothing: on either side of each it leaves the rod.
TEST_F(FaceCrossings, WhatDipsIntoARodByNextToNothingTouchesIt) {
  VyrBody* const rod = Keep(MakeCylinder(*factory_, VyrMathAxis(), 4, 11));
  for (const double depth : {1e-5, 5e-4, 1e-2}) {
    // x is half the width of the strip that lies inside the rod of radius 4. It shrinks far more
    // slowly than the depth: 1e-5 deep is still about 0.018 wide, and 1e-2 deep about 0.57. Width
    // is therefore no measure for a touch.
    const double y = 4 - depth, x = std::sqrt(16 - y * y);
    VyrBody *const sheet = Keep(MakeSheet(*factory_, {-3, y, 1}, {6, 0, 0}, {0, 0, 9})),
                   *const line = Keep(MakePolyline(*factory_, {{x, y, 2}, {x, y, 9}}));
    const VyrFace& face = *VyrCellsOf<VyrFace>(sheet)[1];
    // Faces of the rod that are not round count as touched without a look, so the result rests on
    // VyrCrossWithin for the round wall and its limit of 1e-3.
    const auto touches = [&](const VyrFace* wall) {
      return wall->GetSurface()->GetTypeId() != VyrCylinder::kTypeId || VyrCrossWithin(*wall, face, *line, 1e-3);
    };
    EXPECT_EQ(std::ranges::all_of(VyrCellsOf<VyrFace>(rod), touches), depth < 1e-3) << depth;
  }
}

// A bent plate with a hundred holes, and a small sheet that stands in one of them or goes through the plate beside it.
TEST_F(FaceCrossings, ASheetMayPassThroughAHole) {
  constexpr int kHoles = 10;
  // Columns are counted in grid steps, and a hole takes up 0.2 to 0.8 of each step. So 3.5 is the
  // middle of a hole, and 4.0 lies in the web between 3.8 and 4.2.
  for (const auto& [column, crosses] : {std::pair(3.5, false), std::pair(4.0, true)}) {
    // A turn of 3 at radius 100 is 300 long, as is the height, so a grid step is 30 by 30 and a
    // hole 18 by 18. The sheet reaches 5 to each side of its middle and has room in a hole.
    VyrCylinder* const round = factory_->CreateCylinder(VyrMathAxis(), 100, 0, 3, 0, 300);
    PatchBody parts(*factory_);
    const auto at = [&](double u, double v) { return round->GetLimits().GetParam(u / kHoles, v / kHoles); };
    std::vector<PatchBody::Loop> loops{
        parts.MakePolygon(round, {at(0, 0), at(kHoles, 0), at(kHoles, kHoles), at(0, kHoles)})};
    for (int i = 0; i < kHoles; ++i) {
      for (int k = 0; k < kHoles; ++k) {
        // The holes are listed against the sense of the outer loop: the outer one goes along u
        // first, these go along v first.
        loops.push_back(parts.MakePolygon(
            round, {at(i + 0.2, k + 0.2), at(i + 0.2, k + 0.8), at(i + 0.8, k + 0.8), at(i + 0.8, k + 0.2)}));
      }
    }
    parts.AddFace(round, loops);
    const VyrMathPoint middle = round->EvalPoint(at(column, 4.5));
    // The middle lies at distance 100 from the axis, so dividing by the radius gives a unit
    // vector. The sheet stands upright on the plate and reaches 5 inwards and 5 outwards.
    const VyrMathVector outwards = VyrMathVector(middle.GetX(), middle.GetY(), 0) / 100;
    VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(middle, outwards, {0, 0, 1}));
    parts.AddFace(plane, {parts.MakePolygon(plane, {{-5, -5, plane}, {5, -5, plane}, {5, 5, plane}, {-5, 5, plane}})});
    const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(Keep(parts.MakeShell()));
    EXPECT_EQ(VyrDoFacesCross(faces[1], faces[2]), crosses);
  }
}

TEST_F(FaceCrossings, AnyNumberOfNeighboursIsSeenSideBySide) {
  PatchBody patches(*factory_);
  patches.AddPatches(factory_->CreateNurbsSurface(
                         2, {0, 1}, {3, 3}, 1, {0, 1}, {2, 2},
                         {{0, 0, 0}, {500, 0, 100}, {1000, 0, 0}, {0, 100, 0}, {500, 100, 100}, {1000, 100, 0}}),
                     1100, 1);
  const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(Keep(patches.MakeShell()));
  // One object answers for all 550 pairs, and each pair brings two faces it has not met before.
  // Whatever it keeps between the calls must not run out or mix them up, so it is made outside the
  // loop.
  VyrSideBySide views;
  for (int i = 1; i < faces.Size(); i += 2) {
    ASSERT_TRUE(views.Shows(*faces[i], *faces[i + 1], [](const VyrMathPoint&) { return false; })) << i;
  }
}

// Down from the side of a panel that bends. The border may lie a little behind the place from which the fold is round:
// healing carries surfaces on.
TEST_F(FaceCrossings, AFoldIsSeenBesideItsPanel) {
  // kRound is the usual factor, about 0.5523, with which a cubic Bezier curve comes close to a
  // quarter of a circle. kWidth is the length of that quarter, so the knots of the fold go on at
  // the pace of the flat part before it.
  constexpr double kLength = 600, kRadius = 2, kWidth = kRadius * VyrPIBY2,
                   kRound = 4.0 / 3 * (std::numbers::sqrt2 - 1);
  // Sweeps the section along x through three poles at 0, 300 and 600. The middle one is moved by
  // 30 in y and z, which gives the panel its bend. The face starts at the parameter from, which
  // need not be a knot, and ends at the last one.
  const auto makeSheet = [&](int degree, const VyrRawColldouble& knots, const VyrRawCollint& counts, double from,
                             const std::vector<VyrMathPoint>& section) {
    std::vector<VyrMathPoint> poles;
    for (const VyrMathPoint& point : section) {
      for (const int k : {0, 1, 2}) {
        poles.push_back(point + VyrMathVector(k, k % 2 * 0.1, k % 2 * 0.1) * (kLength / 2));
      }
    }
    VyrSurface* const surface = factory_->CreateNurbsSurface(2, {0, kLength}, {3, 3}, degree, knots, counts, poles);
    PatchBody sheet(*factory_);
    const double to = knots[knots.Size()];
    sheet.AddFace(surface, {sheet.MakePolygon(surface, {{0, from}, {kLength, from}, {kLength, to}, {0, to}})});
    return Keep(sheet.MakeShell());
  };
  for (const double behind : {0.0, 0.002}) {
    // With 0.002 the panel's face begins that far outside its knots, which start at 0.
    VyrBody* const panel = makeSheet(1, {0, 400}, {2, 2}, -behind, {{0, 0, 0}, {0, 400, 0}});
    const auto at = [&](double out, double down) { return VyrMathPoint(0, -out * kRadius, -down * kRadius); };
    // The first 4 poles are the flat part, over the knots from -3 to 0, and the last 4 the quarter
    // round; they share at(0, 0), hence 7. Starting at -behind leaves a flat rest of 0.002 before
    // the round begins.
    VyrBody* const fold =
        makeSheet(3, {-3, 0, kWidth}, {4, 3, 4}, -behind,
                  {{0, 3, 0}, {0, 2, 0}, {0, 1, 0}, at(0, 0), at(kRound, 0), at(1, 1 - kRound), at(1, 1)});
    const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(Keep(JoinSheets({panel, fold}, 0.02)));
    EXPECT_TRUE(VyrSideBySide().Shows(*faces[1], *faces[2], [](const VyrMathPoint&) { return false; })) << behind;
  }
}

// Hardly wider than its edges end apart.
TEST_F(FaceCrossings, ANarrowStripIsSeenBesideItsNeighbour) {
  VyrSurface* const floor =
      factory_->CreateNurbsSurface(2, {0, 90}, {3, 3}, 1, {-40, 40}, {2, 2},
                                   {{0, -40, 0}, {45, -30, 0}, {90, -40, 0}, {0, 40, 0}, {45, 50, 0}, {90, 40, 0}});
  const auto side = [&](double x0, double y0, double x1, double y1) {
    return PatchBody::Side{factory_->CreatePLine(floor, {x0, y0, floor}, {x1, y1, floor})};
  };
  PatchBody patches(*factory_);
  // The strip is 90 long and 0.03 wide. Its short sides stop 0.0005 before the long ones at either
  // end, so neighbouring edges do not quite meet. The other face shares the side at 0 and is 40
  // wide.
  patches.AddFace(floor,
                  {{side(0, 0, 90, 0), side(90, 5e-4, 90, 0.0295), side(90, 0.03, 0, 0.03), side(0, 0.0295, 0, 5e-4)}});
  patches.AddFace(floor, {patches.MakePolygon(floor, {{0, -40}, {90, -40}, {90, 0}, {0, 0}})});
  const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(Keep(patches.MakeShell()));
  EXPECT_TRUE(VyrSideBySide().Shows(*faces[1], *faces[2], [](const VyrMathPoint&) { return false; }));
}

// Two halves of a sheet that winds to and fro, one beside the other all along.
TEST_F(FaceCrossings, NeighboursThatWindAreSeenSideBySide) {
  constexpr int kTurns = 6;
  std::vector<VyrMathPoint> poles;
  VyrRawColldouble knots;
  VyrRawCollint multiplicities;
  // With kTurns = 6 there are 9 poles, their heights going between 0 and 60. A cubic curve then
  // needs 9 + 3 + 1 = 13 knots, which the loop below supplies: 4 at each end and 5 single ones
  // between.
  for (int i = 0; i <= kTurns + 2; ++i) poles.emplace_back(100 + 5 * i, 0, i % 2 * 60);
  for (int i = 0; i <= kTurns; ++i) {
    knots.Append(i);
    multiplicities.Append(i % kTurns == 0 ? 4 : 1);
  }
  VyrCurve* const profile = factory_->CreateNurbsCurve(3, knots, multiplicities, poles);
  VyrSurface* const wound = factory_->CreateRevolutionSurface(profile, VyrMathAxis(), 0, 2);
  // The sheet is cut in two around the axis and not along the profile, so the common edge is the
  // whole winding profile.
  const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(Keep(MakeSurfaceBody(*factory_, wound, 2, 1)));
  EXPECT_TRUE(VyrSideBySide().Shows(*faces[1], *faces[2], [](const VyrMathPoint&) { return false; }));
}

// Its side has one ring of edges, and a vertex in the apex.
TEST_F(FaceCrossings, ATipThatReachesThroughAFaceCrossesIt) {
  PatchBody patches(*factory_);
  const double radius = 5, half = radius * VyrPI;
  // At 45 degrees the side is 5 * sqrt(2) long from the rim of radius 5 to the apex, which lies at
  // z = -5. The floor at z = -4 cuts it in a circle of radius 1 that meets no edge of either face,
  // so looking at the edges alone would find nothing.
  VyrCone* const side =
      factory_->CreateCone(VyrMathAxis(), radius, VyrPI / 4, 0, Vyr2PI, -radius * std::numbers::sqrt2, 0);
  // Parameters around the cone are lengths at the rim: 2 * half is the full circle and falls on 0
  // again. The two lines therefore close into a ring without a seam edge.
  const VyrSurParam ring[] = {{2 * half, 0, side}, {half, 0, side}, {0, 0, side}};
  patches.AddFace(side,
                  {{{factory_->CreatePLine(side, ring[0], ring[1])}, {factory_->CreatePLine(side, ring[1], ring[2])}}});
  VyrPlane* const floor = factory_->CreatePlane(VyrMathPlane({0, 0, -4}));
  patches.AddFace(floor, {patches.MakePolygon(floor, {{-5, -5}, {5, -5}, {5, 5}, {-5, 5}})});
  VyrBody* const body = Keep(patches.MakeShell());
  // No edge leads to the apex, so its vertex gets a domain of its own and is added to the side,
  // which is the first face.
  VyrDomain* const apex = body->CreateDomain(0, 2, 2);
  apex->AddCell(body->CreateVertex(factory_->CreateCartesianPoint(side->GetApex())));
  VyrCellsOf<VyrFace>(body)[1]->AddDomain(apex);
  EXPECT_NE(FindFaults(body).find("faces that cross"), std::string::npos);
}

// No face of a roof goes through a wall in which its ridge lies, but the roof does.
TEST_F(FaceCrossings, AFoldThatLiesInAFaceMayLeadThroughIt) {
  // The ridge from (2, 3) to (7, 3) lies in the plane z = 0, and one slope always rises to z = 1.
  // If the other rises too, the roof just stands there; if it goes down to -1, the two lie on
  // opposite sides and lead through.
  for (const double side : {-1.0, 1.0}) {
    const std::vector<VyrMathPoint> points{{0, 0, 0}, {9, 0, 0}, {9, 9, 0},    {0, 9, 0},
                                           {2, 3, 0}, {7, 3, 0}, {5, 5, side}, {5, 1, 1}};
    VyrBody* const body = Keep(factory_->CreatePolyBody(points, {{0, 1, 2, 3}, {4, 5, 6}, {5, 4, 7}}));
    EXPECT_EQ(FindFaults(body).empty(), side > 0) << side;
  }
}

// One leaves their ridge inside the other, or with a face on either side of it.
TEST_F(FaceCrossings, FoldsOnOneRidgeMayLeadThroughEachOther) {
  // Seen along the ridge, the first fold spans the quarter from the floor at 0 degrees to the wall
  // at 90. The second has one face at 45 degrees and the other at about 27 for 4, which is inside,
  // or at 135 for -2, which is beyond the wall.
  for (const double across : {4.0, -2.0}) {
    const std::vector<VyrMathPoint> points{{0, 0, 0}, {9, 0, 0}, {4, 5, 0}, {4, 0, 5},
                                           {2, 0, 0}, {7, 0, 0}, {5, 2, 2}, {5, across, 2}};
    VyrBody* const body = Keep(factory_->CreatePolyBody(points, {{0, 1, 2}, {1, 0, 3}, {4, 5, 6}, {5, 4, 7}}));
    EXPECT_EQ(FindFaults(body).empty(), across > 0) << across;
  }
}

// Its lower side is long, but hardly below the floor.
TEST_F(FaceCrossings, WhatReachesThroughAFaceByLessThanTheResolutionTouchesIt) {
  // The lower side is 5 long and level at -depth, so its length says nothing. The depth alone
  // decides: 0.0007 is below the limit of 0.001, and 0.003 is above it.
  for (const double depth : {0.0007, 0.003}) {
    const std::vector<VyrMathPoint> points{{0, 0, 0},      {9, 0, 0},      {9, 9, 0}, {0, 9, 0},
                                           {2, 3, -depth}, {7, 3, -depth}, {4, 5, 3}};
    VyrBody* const body = Keep(factory_->CreatePolyBody(points, {{0, 1, 2, 3}, {4, 5, 6}}));
    EXPECT_EQ(FindFaults(body).empty(), depth < 0.001) << depth;
  }
}

// The profile is one curve, cut so that no face has a border that crosses itself.
TEST_F(FaceCrossings, FacesCrossWhereTheirCommonSurfacePassesItself) {
  // The x values of the poles are x, x + 10 + width, x - width and x + 10. Without width the
  // profile is a plain arch. With 30 they are 0, 40, -30 and 10, and the curve overshoots so far
  // that it passes itself.
  const auto makeProfile = [&](double x, double width) {
    return factory_->CreateNurbsCurve(3, {0, 1}, {4, 4},
                                      {{x, 0, 0}, {x + 10 + width, 0, 20}, {x - width, 0, 20}, {x + 10, 0, 0}});
  };
  VyrCurve* const bow = factory_->CreateNurbsCurve(3, {0, 1}, {4, 4}, {{0, 0, 0}, {9, 0, 20}, {9, 0, 40}, {0, 0, 60}});
  // From -5 the arch runs to 5 and passes the axis halfway. Half a turn carries one half of it
  // onto the other, so a turn by 3 stays just short of that, as pi is about 3.14, and a turn by 4
  // goes beyond it.
  const double loop = 30, onAxis = -5;
  const struct {
    const char* name;
    VyrSurface* surface;
    int countU, countV;
    bool crosses;
  } cases[] = {
      {"extruded arch", factory_->CreateExtrusionSurface(makeProfile(0, 0), VyrMathDirection(0.1, 1, 0), 0, 9), 2, 1,
       false},
      {"extruded loop", factory_->CreateExtrusionSurface(makeProfile(0, loop), VyrMathDirection(0.1, 1, 0), 0, 9), 2, 1,
       true},
      {"extruded bow", factory_->CreateExtrusionSurface(bow, VyrMathDirection(0, 1, 0), 0, 9), 2, 1, false},
      {"turned arch", factory_->CreateRevolutionSurface(makeProfile(100, 0), VyrMathAxis(), 0, 1), 1, 2, false},
      {"turned loop", factory_->CreateRevolutionSurface(makeProfile(100, loop), VyrMathAxis(), 0, 1), 1, 2, true},
      {"past the axis by less than half a turn",
       factory_->CreateRevolutionSurface(makeProfile(onAxis, 0), VyrMathAxis(), 0, 3), 1, 2, false},
      {"past the axis and over the other side",
       factory_->CreateRevolutionSurface(makeProfile(onAxis, 0), VyrMathAxis(), 0, 4), 1, 2, true},
  };
  for (const auto& it : cases) {
    VyrBody* const body = Keep(MakeSurfaceBody(*factory_, it.surface, it.countU, it.countV));
    EXPECT_EQ(FindFaults(body).find("faces that cross") != std::string::npos, it.crosses) << it.name;
  }
}

// No face covers the middle of the other one.
TEST_F(FaceCrossings, FacesOnOneSurfaceOverlapInPart) {
  // The last overlapping case shares the edge at 11 with the square and still covers the triangle
  // (9, 10), (9, 11), (11, 11) of it. A common edge is thus no proof that two faces lie apart. The
  // narrow strip overlaps by 0.01.
  const std::vector<VyrSurParam> square{{1, 1}, {11, 1}, {11, 11}, {1, 11}};
  const struct {
    const char* name;
    std::vector<VyrSurParam> corners;
    bool overlaps;
  } cases[] = {
      {"at a corner", {{10, 10}, {20, 10}, {20, 20}, {10, 20}}, true},
      {"in a narrow strip", {{10.99, 1}, {20, 1}, {20, 11}, {10.99, 11}}, true},
      {"behind a common edge", {{11, 1}, {20, 1}, {20, 20}, {9, 20}, {9, 10}, {11, 11}}, true},
      {"touch along a part of an edge", {{11, 5}, {20, 5}, {20, 15}, {11, 15}}, false},
      {"touch with a corner", {{11, 5}, {20, 1}, {20, 9}}, false},
  };
  // Both surfaces are used for every case, each time by a new PatchBody. Around the cylinder there
  // is room for about 50, so corners up to 20 do not come round to the square from behind.
  VyrSurface* const surfaces[] = {Keep(factory_->CreatePlane(VyrMathPlane(VyrMathO))),
                                  Keep(factory_->CreateCylinder(VyrMathAxis(), 8, 0, Vyr2PI, 0, 30))};
  for (VyrSurface* const surface : surfaces) {
    for (const auto& it : cases) {
      PatchBody patches(*factory_);
      for (const auto& corners : {square, it.corners})
        patches.AddFace(surface, {patches.MakePolygon(surface, corners)});
      VyrBody* const body = Keep(patches.MakeShell());
      EXPECT_EQ(FindPlaces(VyrCreateShellIntersectionChecker(factory_, nullptr, body)).second > 0, it.overlaps)
          << it.name;
    }
  }
}

TEST_F(FaceCrossings, AFaceIsThereOnce) {
  using Faces = std::vector<std::vector<int>>;
  const std::vector<VyrMathPoint> points{{0, 0, 0}, {3, 0, 0}, {0, 3, 0}, {0, 0, 3}, {1, 1, 0}};
  // The closed body is a tetrahedron, whose edges have two faces each. In the open one, two edges
  // of the first triangle have one face, so a second copy brings them to two, as in a proper
  // shell, and a count of faces at those edges shows nothing.
  const Faces closed{{0, 2, 1}, {0, 1, 3}, {1, 2, 3}, {0, 3, 2}}, open{{0, 2, 1}, {1, 2, 3}};
  const struct {
    const char* name;
    Faces faces;
    std::vector<int> again;
  } cases[] = {{"as it was", closed, {0, 2, 1}},
               {"turned over", closed, {0, 1, 2}},
               {"a part of it", closed, {0, 2, 4}},
               {"at the border", open, {0, 2, 1}},
               {"at the border, from another corner", open, {2, 1, 0}}};
  for (const auto& it : cases) {
    Faces faces = it.faces;
    // The body has to pass without the added face first, so that the fault expected below can come
    // only from that face.
    EXPECT_EQ(FindFaults(Keep(factory_->CreatePolyBody(points, faces))), "") << it.name;
    faces.push_back(it.again);
    EXPECT_NE(FindFaults(Keep(factory_->CreatePolyBody(points, faces))), "") << it.name;
  }
}
