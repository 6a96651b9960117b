/*
 * Checks how a join turns the borders of sheets into common edges: cutting them where neighbours
 * end, bridging gaps, closing slits, dropping folds, and opening or refusing bands that have no
 * two sides. JoinMerges supplies sheets and bands, joins at a chosen model level, and a way to
 * read why a join was refused. Its tests mostly build sheets, join them and compare the numbers of
 * cells. CoincidentEdges works one step lower and asks the assembler for the matching parts of two
 * borders before anything is joined. Bodies go to Keep, which ties them to the life of the test.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "InnerEdge.h"
#include "JoinTest.h"
#include "PatchBody.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCloneManager.h"
#include "VyrCone.h"
#include "VyrCreateTopAssemble.h"
#include "VyrCylinder.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrExtHybAssemble.h"
#include "VyrGeoFactory.h"
#include "VyrHybMergeFilterKinds.h"
#include "VyrHybNewAssembleShell.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathAxis.h"
#include "VyrMathConstants.h"
#include "VyrMathPlane.h"
#include "VyrNurbsSurface.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrSphere.h"
#include "VyrSurface.h"
#include "VyrTBHCoincidence.h"
#include "VyrTopData.h"
#include "VyrTorus.h"

namespace {

// Counts list shells, faces, edges and vertices. Two squares joined along a whole side give 1, 2,
// 7 and 6, which many results below can be measured against.
class JoinMerges : public JoinTest {
protected:
  VyrBody* MakeFlatSheet(double x, double y, double width = 10, double z = 0) {
    return Keep(MakeSheet(*factory_, {x, y, z}, {width, 0, 0}, {0, 10, 0}));
  }
  // A band that closes after half a turn; the last sheet stands off by a gap.
  VyrListPtrVyrBody MakeHalfTwistedBand(double gap) {
    constexpr int kCount = 5;
    // Gives one end of the cross line at joint i. After five joints the twist is half a turn and
    // the sides have changed places: side -1 at joint 0 and side 1 at joint 5 both lie 25 from the
    // axis.
    const auto getRung = [](int i, double side) {
      const double around = i * Vyr2PI / kCount, twist = i * VyrPI / kCount;
      const VyrMathVector out(std::cos(around), std::sin(around), 0), up(0, 0, 1);
      return VyrMathO + out * 30 + (out * std::cos(twist) + up * std::sin(twist)) * (5 * side);
    };
    VyrListPtrVyrBody sheets;
    for (int i = 0; i < kCount; ++i) {
      // Only the far end of the last sheet is lifted, so the gap appears at the single seam with
      // the first sheet.
      const VyrMathVector off(0, 0, i + 1 == kCount ? gap : 0);
      sheets.Append(
          Keep(MakeSurfaceBody(*factory_, factory_->CreateNurbsSurface(1, {0, 30}, {2, 2}, 1, {0, 10}, {2, 2},
                                                                       {getRung(i, -1), getRung(i + 1, -1) + off,
                                                                        getRung(i, 1), getRung(i + 1, 1) + off}))));
    }
    return sheets;
  }

  // The same pressed flat: three trapezoids, folded onto each other.
  VyrListPtrVyrBody MakeFoldedBand(double gap) {
    // With this slant the ends stand at 60 degrees to the long side, as three strips around a
    // triangle need.
    const double width = 10, length = 40, slant = width / std::sqrt(3.0), third = Vyr2PI / 3;
    const VyrMathPoint first[] = {{0, 0, 0}, {length, 0, 0}, {length - slant, width, 0}, {slant, width, 0}};
    // A third of a turn takes the left end of a trapezoid to its right end.
    const VyrMathPoint center(length / 2, 2 * width / 3 - length / std::sqrt(12.0), 0);
    VyrListPtrVyrBody sheets;
    for (int i = 0; i < 3; ++i) {
      // A turn by -120 degrees takes the corner (0, 0) to about (34.23, 10), the upper corner of
      // the right end. Each seam thus swaps the long sides, and three swaps leave the band with a
      // single side.
      const double turn = -i * third;
      // The whole third sheet is lifted, so both of its seams have the gap and the seam between
      // the first two has none.
      const VyrMathVector off(0, 0, i == 2 ? gap : 0);
      std::vector<VyrMathPoint> corners;
      for (const VyrMathPoint& corner : first) {
        const VyrMathVector arm = corner - center;
        corners.push_back(center + off +
                          VyrMathVector(arm.GetX() * std::cos(turn) - arm.GetY() * std::sin(turn),
                                        arm.GetX() * std::sin(turn) + arm.GetY() * std::cos(turn), 0));
      }
      // The surface takes its points row by row, so the last two corners are swapped; in border
      // order the patch would cross itself.
      sheets.Append(Keep(
          MakeSurfaceBody(*factory_, factory_->CreateNurbsSurface(1, {0, 30}, {2, 2}, 1, {0, 10}, {2, 2},
                                                                  {corners[0], corners[1], corners[3], corners[2]}))));
    }
    return sheets;
  }

  // The present join, whatever the level of the model.
  std::unique_ptr<VyrHybAssemble> MakeJoinAtLevel(short level, VyrListPtrVyrBody sheets, double tolerance) {
    configuration_->SetLevel(level);
    journal_ = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(configuration_.get()));
    VyrTopData data(configuration_.get(), journal_.get());
    std::unique_ptr<VyrHybAssemble> join(VyrCreateNewTopAssemble(factory_, &data, &sheets));
    join->SetTolerance(tolerance);
    return join;
  }

  // The error of a join, whose diagnoses show bodies that go with the test.
  std::string FindRefusal(VyrHybAssemble& join) {
    try {
      join.Run();
      if (VyrBody* result = join.GetResult()) Keep(result);
      return "none";
    } catch (const VyrError& error) {
      VyrListPtrVyrKroDiagnosis diagnoses;
      error.GetDiagnosisList(diagnoses, 1);
      for (const VyrKroDiagnosis* diagnosis : diagnoses) {
        VyrListPtrVyrBody faces, edges;
        diagnosis->GetLocation(faces, edges);
        for (VyrBody* body : faces) Keep(body);
        for (VyrBody* body : edges) Keep(body);
      }
      return error.GetMsgId();
    }
  }
};

TEST_F(JoinMerges, EdgesAreCutWhereTheOthersEnd) {
  for (const double gap : {0.0, 0.005}) {
    VyrListPtrVyrBody wall;
    // Four rows of four bricks, with odd rows shifted by half a brick: number 5 starts at x 15, y
    // 10. The bricks touch in both rounds, as the gap is not used here.
    for (int i = 0; i < 16; ++i) wall.Append(MakeFlatSheet(10 * (i % 4) + 5 * (i / 4 % 2), 10 * (i / 4)));
    // In the first row one side spans x 0 to 10 and the other 3 to 13. Cut at 3 and 10, they share
    // the middle part: three pieces there and six other sides make 9 edges, with 8 vertices.
    const struct {
      const char* name;
      VyrListPtrVyrBody sheets;
      Counts joined;
    } rows[] = {
        {"beside each other in part", {MakeFlatSheet(0, 0), MakeFlatSheet(3, -10 - gap)}, {1, 2, 9, 8}},
        {"within the other's edge", {MakeFlatSheet(0, 0), MakeFlatSheet(3, -10 - gap, 4)}, {1, 2, 9, 8}},
        {"a wall of bricks", wall, {1, 16, 55, 40}},
    };
    for (const auto& row : rows) {
      SCOPED_TRACE(std::string(row.name) + ", gap " + std::to_string(gap));
      const VyrBody* const joined = Join(row.sheets, 0.01);
      ASSERT_TRUE(joined);
      EXPECT_EQ(Count(joined), row.joined);
    }
  }
}

// Their borders run side by side there for less than the tolerance, which makes no common edge.
TEST_F(JoinMerges, SheetsThatOverlapInACornerShareAVertex) {
  // The corners overlap by 0.03 and 0.02, well under the tolerance of 0.1. One common vertex
  // leaves 7 of 8 vertices, but it does not make one shell of the two.
  VyrBody* const pair = Join({MakeFlatSheet(0, 0), MakeFlatSheet(9.97, 9.98)}, 0.1);
  EXPECT_EQ(Count(pair), (Counts{2, 2, 8, 7}));
  // Two more sheets fill the free quarters, which gives the cells of a plain 2 by 2 grid although
  // the input already shares a vertex.
  const VyrBody* const all = Join({pair, MakeFlatSheet(10, 0.01), MakeFlatSheet(0, 10)}, 0.1);
  EXPECT_EQ(Count(all), (Counts{1, 4, 12, 9}));
}

// Its border is as tiny as that of a scrap, and turns the same way.
TEST_F(JoinMerges, ABallWithAPinholeIsNoTinyFace) {
  VyrSphere* const sphere = factory_->CreateSphere(VyrMathAxis(), 10);
  PatchBody parts(*factory_);
  // The polygon runs clockwise in the parameters, so the face is the large rest of the sphere and
  // not the small square.
  parts.AddFace(sphere, {parts.MakePolygon(sphere, {{5, 1}, {5, 1.016}, {5.016, 1.016}, {5.016, 1}})});
  VyrBody* const ball = Keep(parts.MakeShell());
  const VyrMathPoint from = sphere->EvalPoint({5.005, 1, sphere}), to = sphere->EvalPoint({5.016, 1, sphere});
  // A fin stands on a part of one side of the pinhole and points outward, so that side has to be
  // cut while the hole is hardly larger than the tolerance.
  VyrListPtrVyrBody bodies{ball, Keep(MakeSheet(*factory_, from, to - from, (from - VyrMathO) * 0.5))};
  const auto join = MakeJoin(bodies, 0.01, [](VyrHybAssemble& it) { it.SetKeepSmallEdges(true); });
  join->Run();
  // The ball and the fin must both survive; a ball taken for a scrap would leave one face.
  EXPECT_EQ(Keep(join->GetResult())->GetNbCells(2), 2);
}

TEST_F(JoinMerges, AResultNeedsNoFurtherWork) {
  VyrListPtrVyrBody wall;
  // Offsets of 0.004 and 0.003 leave gaps within the tolerance, and the shifted middle row makes
  // edges that had to be cut. The result therefore holds merged cells of both kinds.
  for (int i = 0; i < 9; ++i) wall.Append(MakeFlatSheet(10.004 * (i % 3) + 5 * (i / 3 % 2), 10.003 * (i / 3)));
  VyrBody* const joined = Join(wall, 0.01);
  ASSERT_TRUE(joined);
  using Switch = void (VyrExtHybAssemble::*)(short);
  // Joins the finished result once more with one option turned on at a time. Neither may find
  // anything left to change.
  for (const Switch turnOn : {&VyrExtHybAssemble::SetCleanBorderMode, &VyrExtHybAssemble::SetDoRegularization}) {
    const VyrBody* const again = Join({joined}, 0.01, [turnOn](VyrHybAssemble& join) {
      (static_cast<VyrExtHybAssemble*>(join.GetExtensible())->*turnOn)(1);
    });
    ASSERT_TRUE(again);
    EXPECT_EQ(Count(again), Count(joined));
  }
}

TEST_F(JoinMerges, SheetsMeetInPartsOfOneEdge) {
  // The three sides lie on one line and span y 0 to 10, 3 to 13 and 5 to 8. The ends cut it into
  // five pieces, which with three free sides for each sheet makes 14 edges; the piece from 5 to 8
  // carries three faces.
  const VyrBody* const joined = Join({Keep(MakeSheet(*factory_, {0, 0, 0}, {-10, 0, 0}, {0, 10, 0})),
                                      Keep(MakeSheet(*factory_, {0, 3, 0}, {10, 0, 0}, {0, 10, 0})),
                                      Keep(MakeSheet(*factory_, {0, 5, 0}, {0, 0, 10}, {0, 3, 0}))});
  ASSERT_TRUE(joined);
  EXPECT_EQ(Count(joined), (Counts{1, 3, 14, 12}));
}

// Its faces keep turning one way, whatever the fin does.
TEST_F(JoinMerges, AFinOnAClosedBox) {
  // The fin shares the bottom edge of the box at x 0, where three faces then meet. The box keeps
  // its 12 edges and the fin adds 3.
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, {-10, 0, 0}, {0, 10, 0}))};
  sheets.Append(TakeApart(Keep(MakeBox(*factory_, VyrMathO, 10, 10, 10))));
  const VyrBody* const joined = Join(sheets);
  ASSERT_TRUE(joined);
  EXPECT_EQ(Count(joined), (Counts{1, 7, 15, 10}));
}

// An eighth of a sphere in rational form, the rest of the upper half, and the lower half cut elsewhere.
TEST_F(JoinMerges, CurvesOfDifferentFormRunTogether) {
  const VyrMathAxis axis;
  for (const double gap : {0.0, 0.004}) {
    SCOPED_TRACE(gap);
    // The rational piece has radius 10.004 in the second round and so lies just outside the
    // others. The lower half starts at angle 0.3, so its vertices on the equator miss those above:
    // three from each side cut the equator into six edges.
    const VyrBody* const sphere = Join(
        KeepAll({MakeSurfaceBody(*factory_, MakeRationalOctant(*factory_, 10 + gap)),
                 MakeSurfaceBody(*factory_, factory_->CreateSphere(axis, 10, VyrPIBY2, Vyr2PI, 0, VyrPIBY2), 2),
                 MakeSurfaceBody(*factory_, factory_->CreateSphere(axis, 10, 0.3, 0.3 + Vyr2PI, -VyrPIBY2, 0), 3)}),
        0.01);
    ASSERT_TRUE(sphere);
    EXPECT_EQ(Count(sphere), (Counts{1, 6, 12, 8}));
    EXPECT_TRUE(ShellOf(const_cast<VyrBody*>(sphere))->IsClosed());
  }
}

// The gap of 0.02 is twice the tolerance, so without the two matched pairs of vertices the sheets
// would stay apart.
TEST_F(JoinMerges, EdgesBetweenMatchingVerticesJoinBeyondTheTolerance) {
  VyrBody *const left = MakeFlatSheet(0, 0), *const right = MakeFlatSheet(10.02, 0);
  const VyrBody* const joined = Join({left, right}, 0.01, [&](VyrHybAssemble& join) {
    for (const double y : {0.0, 10.0}) {
      join.SetMatchingCells({CellAt<VyrVertex>(left, {10, y, 0}), CellAt<VyrVertex>(right, {10.02, y, 0})});
    }
  });
  ASSERT_TRUE(joined);
  EXPECT_EQ(Count(joined), (Counts{1, 2, 7, 6}));
}

// One long side against three short ones.
TEST_F(JoinMerges, EdgesAreCutBetweenMatchingVertices) {
  VyrBody* const left = MakeFlatSheet(0, 0);
  VyrBody* const low = Keep(MakeSheet(*factory_, {10.05, 0, 0}, {5, 0, 0}, {0, 3, 0}));
  VyrBody* const middle = Keep(MakeSheet(*factory_, {10.05, 3, 0}, {5, 0, 0}, {0, 3, 0}));
  VyrBody* const high = Keep(MakeSheet(*factory_, {10.05, 6, 0}, {5, 0, 0}, {0, 4, 0}));
  // Only the outer ends are matched. The long side has no vertices at y 3 and 6 and must be cut
  // there to meet the three short ones, which gives three seam edges.
  const VyrBody* const joined = Join({left, low, middle, high}, 0.01, [&](VyrHybAssemble& join) {
    join.SetMatchingCells({CellAt<VyrVertex>(left, {10, 0, 0}), CellAt<VyrVertex>(low, {10.05, 0, 0})});
    join.SetMatchingCells({CellAt<VyrVertex>(left, {10, 10, 0}), CellAt<VyrVertex>(high, {10.05, 10, 0})});
  });
  ASSERT_TRUE(joined);
  EXPECT_EQ(Count(joined), (Counts{1, 4, 13, 10}));
}

// Between two such seams a slit that is wider than the tolerance stays open.
TEST_F(JoinMerges, MatchingVerticesLeaveTheSlitsBesideTheirSeams) {
  VyrBody *const left = MakeFlatSheet(0, 0), *const right = MakeFlatSheet(20.1, 0);
  // The lower sheet ends at y 4 and the upper one starts at 4.04, so the slit between them is four
  // times the tolerance.
  VyrBody* const low = Keep(MakeSheet(*factory_, {10.05, 0, 0}, {10, 0, 0}, {0, 4, 0}));
  VyrBody* const high = Keep(MakeSheet(*factory_, {10.05, 4.04, 0}, {10, 0, 0}, {0, 5.96, 0}));
  VyrBody* const joined = Join({left, low, high, right}, 0.01, [&](VyrHybAssemble& join) {
    for (const double x : {10.0, 20.05}) {
      for (const double y : {0.0, 10.0}) {
        // At y 0 the middle partner is the lower sheet, at y 10 the upper one. The pairs at x 10
        // tie it to the left sheet, those at 20.05 to the right one.
        VyrBody* const middle = y == 0 ? low : high;
        join.SetMatchingCells({CellAt<VyrVertex>(x == 10 ? left : middle, {x, y, 0}),
                               CellAt<VyrVertex>(x == 10 ? middle : right, {x + 0.05, y, 0})});
      }
    }
  });
  ASSERT_TRUE(joined);
  double border = 0;
  for (const VyrEdge* const edge : CellsOf<VyrEdge>(joined)) {
    // An edge with a single face is border. If the slit had been closed by mistake, its two sides
    // would be missing from this sum.
    if (edge->GetNbBoundedCells(joined) == 1) border += edge->GetLength();
  }
  // Left and right sides, top and bottom, and both sides of the slit come to 100; the allowance
  // covers the small gaps.
  EXPECT_NEAR(border, 2 * 10 + 2 * 30 + 2 * 10, 0.2);
}

// Beyond the resolution a third sheet joins an edge only where that is asked for.
TEST_F(JoinMerges, AThirdSheetWithAGapNeedsLeave) {
  // The third sheet stands within the tolerance of both others, so distance alone does not keep it
  // away.
  const VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, {-10, 0, 0}, {0, 10, 0})),
                                 Keep(MakeSheet(*factory_, {0.005, 0, 0}, {10, 0, 0}, {0, 10, 0})),
                                 Keep(MakeSheet(*factory_, {0.002, 0, 0.004}, {0, 0, 10}, {0, 10, 0}))};
  const VyrBody* const apart = Join(sheets, 0.01);
  ASSERT_TRUE(apart);
  // The first two share an edge, giving 7 edges and 6 vertices, and the third adds 4 of each as a
  // shell of its own.
  EXPECT_EQ(Count(apart), (Counts{2, 3, 11, 10}));
  const VyrBody* const joined = Join(sheets, 0.01, [](VyrHybAssemble& join) { SetNonManifoldAllowed(&join, 2); });
  ASSERT_TRUE(joined);
  EXPECT_EQ(Count(joined), (Counts{1, 3, 10, 8}));
}

// Two blocks that touch along an edge: the four faces there, too.
TEST_F(JoinMerges, FourSheetsWithGapsShareAnEdgeWithLeave) {
  VyrListPtrVyrBody sheets = TakeApartAndSlip(Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10)), 0.002, 15);
  // The second block starts at (10, 10), so the two meet only along that upright edge. Sharing it
  // takes one edge and two vertices off the 24 and 16 of two separate blocks.
  sheets.Append(TakeApartAndSlip(Keep(MakeBox(*factory_, {10, 10, 0}, 10, 10, 10)), 0.002, 30));
  const VyrBody* const joined = Join(sheets, 0.01, [](VyrHybAssemble& join) {
    join.SetVolumeCreationMode(1);
    SetNonManifoldAllowed(&join, 2);
  });
  ASSERT_TRUE(joined);
  EXPECT_EQ(Count(joined), (Counts{1, 12, 23, 14}));
}

// Two boxes side by side. Older models keep them apart.
TEST_F(JoinMerges, InternalEdgesMergeOverGapsWhenAsked) {
  const VyrListPtrVyrBody boxes{Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10))),
                                Keep(MakeFreeShells(MakeBox(*factory_, {10.005, 0, 0}, 10, 10, 10)))};
  // Builds a new join at each call, so the second one sees the level that is set in between.
  const auto join = [&] { return Count(Join(boxes, 0.01, [](VyrHybAssemble& it) { SetMergeInternalEdges(&it, 1); })); };
  // The two walls that face each other both stay, so there are still 12 faces; their four edges
  // and four vertices become common.
  EXPECT_EQ(join(), (Counts{1, 12, 20, 12}));
  configuration_->SetLevel(VyrKroVersionLevel_Extrapol_JoinedEdges);
  EXPECT_EQ(join(), (Counts{2, 12, 24, 16}));
}

TEST_F(JoinMerges, ATubeClosesAHoleAcrossItsCuts) {
  // Its two seams do not meet the two vertices of the hole.
  const VyrMathAxis axis({15, 15, 0.004}, {0.6, 0.8, 0}, {-0.8, 0.6, 0});
  // The tube is 0.004 thinner than the hole and 0.004 too high, both within the tolerance.
  VyrBody* const tube = MakeSurfaceBody(*factory_, factory_->CreateCylinder(axis, 4.996, 0, Vyr2PI, 0, 10), 2);
  const VyrBody* const joined = Join({Keep(MakeHoledSheet(*factory_, 30, 30, 5)), Keep(tube)}, 0.01);
  ASSERT_TRUE(joined);
  // Two seams and two vertices of the hole cut the circle in four. With the outer square, the
  // seams and the two arcs at the free end that makes 12 edges.
  EXPECT_EQ(Count(joined), (Counts{1, 3, 12, 10}));
}

TEST_F(JoinMerges, PolesAndSeams) {
  const VyrMathAxis axis;
  const VyrListPtrVyrBody halves =
      KeepAll({MakeSurfaceBody(*factory_, factory_->CreateSphere(axis, 10, 0, VyrPI)),
               MakeSurfaceBody(*factory_, factory_->CreateSphere(axis, 10, VyrPI, Vyr2PI))});
  const VyrBody* const sphere = Join(halves);
  ASSERT_TRUE(sphere);
  // The poles are vertices without edges of their own, so the two meridians are the only edges.
  EXPECT_EQ(Count(sphere), (Counts{1, 2, 2, 2}));

  // A fin on the edge where a face meets itself.
  PatchBody ball(*factory_);
  ball.AddPatches(factory_->CreateSphere(axis, 10), 1, 1);
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 0, 1}));
  PatchBody fin(*factory_);
  // The arc lies on the seam of the ball, at radius 10. It is used backwards below, so the border
  // runs down the arc, out to 15, up the outer arc and back in.
  VyrPCurve* const arc = factory_->CreatePCircle(plane, {0, 0, plane}, 10, -VyrPIBY2, VyrPIBY2);
  VyrPCurve* const outer = factory_->CreatePCircle(plane, {0, 0, plane}, 15, -VyrPIBY2, VyrPIBY2);
  const auto makeLine = [&](double from, double to) {
    return factory_->CreatePLine(plane, {0, from, plane}, {0, to, plane});
  };
  fin.AddFace(plane, {{{arc, -1}, {makeLine(-10, -15)}, {outer}, {makeLine(15, 10)}}});
  const VyrBody* const finned = Join(KeepAll({ball.MakeShell(), fin.MakeShell()}));
  ASSERT_TRUE(finned);
  // The seam, the outer arc and the two short lines remain: the fin's inner arc has become one
  // with the seam.
  EXPECT_EQ(Count(finned), (Counts{1, 2, 4, 4}));
}

// A pin as other systems give it: one round face with a seam, and circles of one edge.
TEST_F(JoinMerges, EdgesThatEndWhereTheyStartAreSplitFirst) {
  PatchBody wall(*factory_);
  wall.AddPatches(factory_->CreateCylinder(VyrMathAxis(), 10, 0, Vyr2PI, 0, 20), 1, 1);
  VyrListPtrVyrBody sheets{Keep(wall.MakeShell())};
  for (const double height : {0, 20}) {
    PatchBody lid(*factory_);
    VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane({0, 0, height}, {1, 0, 0}, {0, 1, 0}));
    // The lid has one closed edge whose start and end are the same vertex, the case that the join
    // refuses.
    lid.AddFace(plane, {{{factory_->CreatePCircle(plane, {0, 0, plane}, 10, 0, Vyr2PI)}}});
    sheets.Append(Keep(lid.MakeShell()));
  }
  EXPECT_EQ(FindRefusal(*MakeJoin(sheets, 0.001)), "TopOpInJoinDegenerateEdge_ERR_6628");

  // The refused join has frozen them.
  EXPECT_THROW(DivideEdge(sheets[2], CellsOf<VyrEdge>(sheets[2])[1], 1), VyrError);
  // Copies can still be changed, so the edges are divided on them.
  VyrCloneManager copier(factory_);
  for (VyrBody* const sheet : sheets) copier.Add(sheet);
  copier.Run();
  // The reference replaces the list entries, so the join below gets the divided copies and not the
  // frozen sheets.
  for (VyrBody*& sheet : sheets) {
    sheet = Keep(static_cast<VyrBody*>(copier.ReadImage(sheet)));
    for (VyrEdge* const edge : CellsOf<VyrEdge>(sheet)) {
      if (edge->GetStartVertex() == edge->GetEndVertex()) DivideEdge(sheet, edge, 1);
    }
  }
  VyrBody* const pin = Join(sheets, 0.001, [](VyrHybAssemble& join) { join.SetVolumeCreationMode(1); });
  ASSERT_TRUE(pin);
  // Each circle is now two arcs, which together with the seam of the wall gives 5 edges.
  EXPECT_EQ(Count(pin), (Counts{1, 3, 5, 4}));
  // Radius 10 and height 20 give 100 times 20 times pi.
  EXPECT_NEAR(MeasureVolume(pin), 2000 * VyrPI, 1e-3);
}

// Three sheets around a corner, a little apart. In one of them a slit begins there.
TEST_F(JoinMerges, ASlitAtACornerHindersNoMerge) {
  struct {
    VyrMathVector front, floor, side;  // how far each sheet stands off
    double slit;
  } const corners[] = {{{0.00041, -0.0004, 0.00041}, {-0.00083, -0.00104, 0.00083}, {-0.00099, 0.00085, 0.0002}, 0.578},
                       {{0.00088, 0.00056, 0.00052}, {-0.00084, -0.0006, 0.00111}, {0.00085, 0.00103, 0}, 0.214}};
  for (const auto& [front, floor, side, slit] : corners) {
    const double x = floor.GetX(), y = floor.GetY();
    // The border goes from the corner to the inner end of the slit and straight back before it
    // runs around the square, so the corner occurs twice in it.
    VyrBody* const slitted =
        MakeFlatFace({{x, y}, {x + slit, y + slit}, {x, y}, {x + 10, y}, {x + 10, y + 10}, {x, y + 10}}, floor.GetZ());
    const VyrBody* const joined = Join({Keep(MakeSheet(*factory_, VyrMathO + front, {0, 0, 10}, {10, 0, 0})), slitted,
                                        Keep(MakeSheet(*factory_, VyrMathO + side, {0, 10, 0}, {0, 0, 10}))},
                                       0.0044);
    ASSERT_TRUE(joined);
    // Three faces around a corner have 9 edges and 7 vertices; the slit adds one edge and its
    // inner end.
    EXPECT_EQ(Count(joined), (Counts{1, 3, 10, 8})) << slit;
  }
}

// Where results may be non-manifold, sheets can stand on an edge inside a face.
TEST_F(JoinMerges, SheetsStandOnAnEdgeInsideAFace) {
  VyrBody* const floor = MakeFlatSheet(0, 0);
  auto* const face = VyrCellsOf<VyrFace>(floor)[1];
  // This edge has the floor on both sides, so it belongs to no outer border and other sheets can
  // stand on it.
  AddInnerEdge(floor, face, {3, 5, 0}, {7, 5, 0});

  VyrBody* const up = Keep(MakeSheet(*factory_, {3, 5, 0}, {4, 0, 0}, {0, 0, 10}));
  VyrBody* const down = Keep(MakeSheet(*factory_, {3, 5, 0}, {4, 0, 0}, {0, 0, -10}));
  VyrBody* const narrow = Keep(MakeSheet(*factory_, {3, 5, 0}, {2, 0, 0}, {0, 0, 10}));
  // The narrow sheet covers x 3 to 5 of an edge from 3 to 7, so the edge is cut at 5. That
  // accounts for the extra edge and vertex against the row with the full sheet.
  const struct {
    const char* name;
    VyrListPtrVyrBody sheets;
    Counts joined;
  } rows[] = {{"beside it", {floor, MakeFlatSheet(10, 0)}, {1, 2, 8, 8}},
              {"on it", {floor, up}, {1, 2, 8, 8}},
              {"on both sides", {floor, up, down}, {1, 3, 11, 10}},
              {"on a part", {floor, narrow}, {1, 2, 9, 9}}};
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    // The assembler takes a list that it may change, while the row is constant.
    VyrListPtrVyrBody sheets = row.sheets;
    journal_ = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(configuration_.get()));
    VyrTopData data(configuration_.get(), journal_.get());
    const std::unique_ptr<VyrHybAssemble> join(VyrCreateNewTopAssembleForCVM(factory_, &data, &sheets));
    join->SetTolerance(0.001);
    const VyrBody* const joined = RunJoin(*join, sheets);
    ASSERT_TRUE(joined);
    EXPECT_EQ(Count(joined), row.joined);
  }
  // The ordinary join refuses the same floor and sheet that went together above.
  EXPECT_EQ(FindRefusal(*MakeJoin({floor, up}, 0.001)), "TopOpInNonManifold");
}

// A border that passes a vertex twice.
TEST_F(JoinMerges, FacesFallApartWhereTheirBorderTouchesItself) {
  // The left and right quarters of a square, which fill what the first sheet leaves open.
  const std::vector<VyrSurParam> triangles[] = {{{10, 0}, {10, 10}, {5, 5}}, {{0, 0}, {5, 5}, {0, 10}}};
  // In the first row the border passes (5, 5) twice, so one input face becomes two and three
  // sheets end as four faces. In the last row the border touches itself at a corner around a hole,
  // and there the face stays whole.
  const struct {
    const char* name;
    VyrListPtrVyrBody sheets;
    Counts joined;
  } rows[] = {
      {"two halves",
       {MakeFlatFace({{0, 0}, {10, 0}, {5, 5}, {10, 10}, {0, 10}, {5, 5}}), MakeFlatFace(triangles[0]),
        MakeFlatFace(triangles[1])},
       {1, 4, 8, 5}},
      {"halves that meet within the tolerance only",
       {MakeFlatFace({{0, 0}, {10, 0}, {5.0005, 5}, {10, 10}, {0, 10}, {4.9995, 5}}),
        MakeFlatFace({{10, 0}, {10, 10}, {5.0005, 5}}), MakeFlatFace({{0, 0}, {4.9995, 5}, {0, 10}})},
       {1, 4, 8, 5}},
      {"a hole at a corner",
       {MakeFlatFace({{0, 0}, {10, 0}, {10, 10}, {0, 10}, {0, 0}, {2, 4}, {4, 2}}),
        MakeFlatFace({{0, 0}, {4, 2}, {2, 4}})},
       {1, 2, 7, 6}},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    const VyrBody* const joined = Join(row.sheets, 0.01);
    ASSERT_TRUE(joined);
    EXPECT_EQ(Count(joined), row.joined);
    // The pieces fill a square of 10 by 10, so a face that was lost or turned inside out would
    // show in the area.
    EXPECT_NEAR(MeasureArea(joined), 100, 0.01);
  }
}

TEST_F(JoinMerges, AChainOfShortEdgesBecomesAPoint) {
  // The four points spread over 0.009 in y and 0.003 in x, less than the tolerance, although no
  // single edge between them spans the whole chain.
  const std::vector<VyrSurParam> steps{{10, 4.996}, {10.003, 4.999}, {10.003, 5.002}, {10, 5.005}};
  std::vector<VyrSurParam> left{{0, 10}, {0, 0}, {10, 0}}, right{{20, 0}, {20, 10}, {10, 10}};
  left.insert(left.end(), steps.begin(), steps.end());
  left.emplace_back(10, 10);
  // Both borders turn the same way, so the right sheet passes the common steps from the top down
  // and takes them in reverse.
  right.insert(right.end(), steps.rbegin(), steps.rend());
  right.emplace_back(10, 0);
  const VyrBody* const joined = Join({MakeFlatFace(left), MakeFlatFace(right)}, 0.01);
  ASSERT_TRUE(joined);
  // One vertex is left of the chain. It divides the seam in two, which makes one edge and one
  // vertex more than two plain squares have.
  EXPECT_EQ(Count(joined), (Counts{1, 2, 8, 7}));
}

// Where a border runs out and straight back it encloses nothing.
TEST_F(JoinMerges, FoldsOfABorderGo) {
  // From (10, 0) the border goes on to (12, 0) and then back over itself to (0, 0), so the last
  // stretch is a spike without area.
  VyrBody* const folded = MakeFlatFace({{0, 0}, {0, -10}, {10, -10}, {10, 0}, {12, 0}});
  const VyrBody* const joined = Join({folded, MakeFlatSheet(0, 0)});
  ASSERT_TRUE(joined);
  EXPECT_EQ(Count(joined), (Counts{1, 2, 7, 6}));
  // Joined by itself, the sheet loses the spike only because the option is set, and a square with
  // 4 edges is left.
  const VyrBody* const cleaned = Join({folded}, 0.001, [](VyrHybAssemble& join) {
    static_cast<VyrExtHybAssemble*>(join.GetExtensible())->SetCleanBorderMode(1);
  });
  ASSERT_TRUE(cleaned);
  EXPECT_EQ(Count(cleaned), (Counts{1, 1, 4, 4}));

  // Older models were refused, unless such faces could be left out.
  const auto strict = MakeJoinAtLevel(7999, {folded, MakeFlatSheet(0, 0)}, 0.001);
  EXPECT_EQ(FindRefusal(*strict), "TopOpIntHybOpInvalidAutoIntersectFace_ERR_7555");
  const auto lenient = MakeJoinAtLevel(7999, {folded, MakeFlatSheet(0, 0)}, 0.001);
  // Allows the folded face to be set aside, which turns the refusal into a result.
  lenient->SetSuppressMode(1);
  EXPECT_EQ(FindRefusal(*lenient), "none");
  EXPECT_EQ(Keep(lenient->GetSuppressBody())->GetNbCells(2), 1);
}

// Its two sides lie on one another once its mouth is a point.
TEST_F(JoinMerges, SlitsNarrowerThanTheToleranceClose) {
  // The mouth at x 10 is 0.004 wide and the slit reaches in to x 4.
  VyrBody* const slit = MakeFlatFace({{0, 0}, {10, 0}, {10, 5}, {4, 5.002}, {10, 5.004}, {10, 10}, {0, 10}});
  const VyrBody* joined = Join({slit, MakeFlatSheet(10, 0)}, 0.01);
  ASSERT_TRUE(joined);
  // The slit is gone altogether, but its mouth stays as a vertex that divides the seam: 3 free
  // sides for each sheet and 2 seam edges.
  EXPECT_EQ(Count(joined), (Counts{1, 2, 8, 7}));
  // Here the neighbours also part at the mouth, so the three sheets meet in one vertex there.
  joined = Join({slit, MakeFlatFace({{10, 0}, {20, 0}, {20, 5}, {10, 5}}),
                 MakeFlatFace({{10, 5.004}, {20, 5.004}, {20, 10}, {10, 10}})},
                0.01);
  ASSERT_TRUE(joined);
  EXPECT_EQ(Count(joined), (Counts{1, 3, 10, 8}));

  // The border of a disc comes back to its start, and needs another vertex there.
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 1, 0}));
  constexpr double kMouth = 2e-4;
  // The height y is about 0.002, so the mouth of the disc is 0.004 wide and closes at tolerance
  // 0.01.
  const double x = 10 * std::cos(kMouth), y = 10 * std::sin(kMouth);
  PatchBody disc(*factory_);
  disc.AddFace(plane, {{{factory_->CreatePCircle(plane, {0, 0, plane}, 10, kMouth, Vyr2PI - kMouth)},
                        {factory_->CreatePLine(plane, {x, -y, plane}, {2, 0, plane})},
                        {factory_->CreatePLine(plane, {2, 0, plane}, {x, y, plane})}}});
  const VyrBody* const whole = Join({Keep(disc.MakeShell())}, 0.01, [](VyrHybAssemble& join) {
    static_cast<VyrExtHybAssemble*>(join.GetExtensible())->SetDoRegularization(1);
  });
  ASSERT_TRUE(whole);
  EXPECT_EQ(Count(whole), (Counts{1, 1, 2, 2}));
}

// There its two sides are the ends of a full turn, and no fold.
TEST_F(JoinMerges, ATubeKeepsItsWallWhenItsSlitCloses) {
  const VyrMathAxis axis;
  // At radius 10 the missing angle leaves a slit of 0.005, half the tolerance.
  constexpr double kGap = 5e-4, kStart = 1, kEnd = kStart + Vyr2PI - kGap;
  VyrCylinder* const cylinder = factory_->CreateCylinder(axis, 10, 0, Vyr2PI, 0, 20);
  PatchBody wedge(*factory_);
  // The parameter around the cylinder is a length, 20 pi or about 62.83 for a turn. The slit is
  // 0.004 wide at the bottom but about 5.83 at the top, so only its lower end closes.
  wedge.AddFace(cylinder, {wedge.MakePolygon(cylinder, {{0.002, 0}, {20 * VyrPI - 0.002, 0}, {60, 20}, {3, 20}})});
  const struct {
    const char* name;
    VyrBody* body;
    Counts closed;
  } rows[] = {
      {"cylinder", MakeSurfaceBody(*factory_, factory_->CreateCylinder(axis, 10, kStart, kEnd, 0, 20)), {1, 1, 5, 4}},
      {"cone", MakeSurfaceBody(*factory_, factory_->CreateCone(axis, 10, 0.3, kStart, kEnd, 0, 20)), {1, 1, 5, 4}},
      {"bent tube",
       MakeSurfaceBody(*factory_, factory_->CreateTorus(axis, 30, 10, 0, 1.5, kStart, kEnd)),
       {1, 1, 5, 4}},
      {"ball", MakeSurfaceBody(*factory_, factory_->CreateSphere(axis, 10, kStart, kEnd)), {1, 1, 1, 2}},
      {"slit that opens", wedge.MakeShell(), {1, 1, 5, 4}},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    // The option removes folds, and the two sides of a closed slit look like one since they
    // coincide.
    const VyrBody* const closed = Join({Keep(row.body)}, 0.01, [](VyrHybAssemble& join) {
      static_cast<VyrExtHybAssemble*>(join.GetExtensible())->SetDoRegularization(1);
    });
    ASSERT_TRUE(closed);
    EXPECT_EQ(Count(closed), row.closed);
    // Unchanged area proves that the wall was kept and not dropped as a fold.
    EXPECT_NEAR(MeasureArea(closed), MeasureArea(row.body), 1e-6);
  }
}

TEST_F(JoinMerges, FoldedSheetsAreRefusedWhenAnglesCount) {
  // Both sheets lead away from x 0 to the same side and differ by about 3 degrees, so the surface
  // folds back by some 177 degrees, beyond the limit of 170.
  VyrListPtrVyrBody sheets{MakeFlatSheet(0, 0), Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0.5}, {0, 10, 0}))};
  const auto join = MakeJoin(sheets, 0.001, [](VyrHybAssemble& made) {
    made.SetAngleMode(1);
    made.SetAngleValue(170);
  });
  EXPECT_EQ(FindRefusal(*join), "TopOpIntHybOpInvalidAngleBetweenFaces_ERR_7558");
  const VyrBody* const joined = Join(sheets);
  ASSERT_TRUE(joined);
  EXPECT_EQ(Count(joined), (Counts{1, 2, 7, 6}));
}

TEST_F(JoinMerges, SheetsThatOverlapALittleAreNotFolded) {
  // The second sheet begins slightly before the first one ends. Taken literally the two would lie
  // on each other there, but within the tolerance of 0.02 this is a flat continuation.
  for (const double overlap : {0.0005, 0.004}) {
    const VyrBody* const joined =
        Join({MakeFlatSheet(0, 0), MakeFlatSheet(10 - overlap, 0)}, 0.02, [](VyrHybAssemble& join) {
          join.SetAngleMode(1);
          join.SetAngleValue(90);
        });
    ASSERT_TRUE(joined);
    EXPECT_EQ(Count(joined), (Counts{1, 2, 7, 6}));
  }
}

// The edge with the widest gap is the one that was not meant.
TEST_F(JoinMerges, ABandWithHalfATwistOpensWhereItHasAGap) {
  const VyrListPtrVyrBody sheets = MakeHalfTwistedBand(0.002);
  const auto join = MakeJoin(sheets, 0.01, [](VyrHybAssemble& made) { made.SetWarningMode(701); });
  const VyrBody* const joined = RunJoin(*join, sheets);
  ASSERT_TRUE(joined);
  // A closed band of five sheets would have 15 edges and 10 vertices. Opening one seam doubles its
  // edge and both ends, hence 16 and 12.
  EXPECT_EQ(Count(joined), (Counts{1, 5, 16, 12}));
  // The caller owns the warning, and the bodies that its diagnosis hands out go to Keep.
  const std::unique_ptr<VyrTopOpInError> warning(join->GetWarning());
  ASSERT_TRUE(warning);
  VyrListPtrVyrKroDiagnosis diagnoses;
  warning->GetDiagnosisList(diagnoses, 1);
  ASSERT_EQ(diagnoses.Size(), 1);
  EXPECT_STREQ(diagnoses[1]->GetMsgId(), "TopOpIntJoinWngOnRBE_ERR_6620");
  VyrListPtrVyrBody faces, edges;
  diagnoses[1]->GetLocation(faces, edges);
  ASSERT_EQ(edges.Size(), 1);
  // The edge shown is the opened seam, as long as a rung: 5 to either side.
  EXPECT_NEAR(MeasureLength(Keep(edges[1])), 10, 0.01);
  Keep(faces[1]);

  EXPECT_EQ(FindRefusal(*MakeJoinAtLevel(7999, sheets, 0.01)), "TopOpIntJoinError_ERR_6618");
}

// Its edges fold their faces by half a turn. One has to open again, and only the one with a gap may.
TEST_F(JoinMerges, ABandThatIsPressedFlatOpensOrIsRefused) {
  // Without a gap no seam stands out as the one to open, so the join is refused at both levels,
  // with different messages.
  const struct {
    short level;
    double gap;
    const char* refusal;
  } rows[] = {{32000, 0.002, "none"},
              {32000, 0, "TopOpIntJoinStopOnRBE_ERR_6619"},
              {7999, 0.002, "none"},
              {7999, 0, "TopOpIntJoinError_ERR_6618"}};
  for (const auto& row : rows) {
    SCOPED_TRACE("level " + std::to_string(row.level) + ", gap " + std::to_string(row.gap));
    const auto join = MakeJoinAtLevel(row.level, MakeFoldedBand(row.gap), 0.01);
    EXPECT_EQ(FindRefusal(*join), row.refusal);
    const int opened = static_cast<VyrExtHybAssemble*>(join->GetExtensible())->GetNbDisassembledEdges();
    // Exactly one seam may be opened where there is a gap. The refused rows are not held to a
    // number.
    EXPECT_TRUE(row.gap == 0 || opened == 1) << opened << " edges were opened";
  }
}

TEST_F(JoinMerges, OlderLevelsMakeTheSameSheets) {
  const struct {
    const char* name;
    VyrListPtrVyrBody sheets;
    Counts joined;
    // Set for the last row alone: its right sheet is 0.004 taller, and the step stays as an edge
    // that adds one edge and one vertex to the usual 7 and 6.
    int keepsShortEdges = 0;
  } rows[] = {
      {"box", TakeApart(Keep(MakeBox(*factory_, VyrMathO, 10, 10, 10))), {1, 6, 12, 8}},
      {"torus", TakeApart(Keep(MakeTorus(*factory_, VyrMathAxis(), 20, 5))), {1, 4, 8, 4}},
      {"grid with gaps", KeepAll(MakeGridOfSheets(*factory_, 3, 10, 0.005)), {1, 9, 24, 16}},
      {"bricks", {MakeFlatSheet(0, 0), MakeFlatSheet(10, 0), MakeFlatSheet(5, -10)}, {1, 3, 12, 10}},
      {"a short step that stays",
       {MakeFlatSheet(0, 0), MakeFlatFace({{10, 0}, {20, 0}, {20, 10.004}, {10, 10.004}})},
       {1, 2, 8, 7},
       1},
  };
  for (const auto& row : rows) {
    // The sheets are joined again at each level, and the counts must not depend on it.
    for (const short level : {7999, 8005, 8055, 32000}) {
      SCOPED_TRACE(std::string(row.name) + " at level " + std::to_string(level));
      const auto join = MakeJoinAtLevel(level, row.sheets, 0.01);
      join->SetKeepSmallEdges(row.keepsShortEdges);
      const VyrBody* const joined = RunJoin(*join, row.sheets);
      ASSERT_TRUE(joined);
      EXPECT_EQ(Count(joined), row.joined);
    }
  }
}

// Two boxes side by side, one of them half as high: their faces touch, and so do edges along the floor.
class CoincidentEdges : public JoinMerges {
protected:
  CoincidentEdges() {
    // The bodies are made while the fields are set up, so they are handed to the fixture here.
    Keep(bodies_[1]);
    Keep(bodies_[2]);
    join_.SetTolerance(0.001);
  }
  static VyrHybCoincidenceMergeFilter* MakeFilter() { return new VyrHybCoincidenceMergeFilter(0.001, 0.001, 0.001, 1); }

  // One side spans y 0 to 10 and the other 4 to 14, both at x 10, so they have the stretch from 4
  // to 10 in common, 6 long.
  VyrListPtrVyrBody bodies_{MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}),
                            MakeSheet(*factory_, {10, 4, 0}, {10, 0, 0}, {0, 10, 0})};
  VyrTopData data_{configuration_.get()};
  // Declared last because it gets pointers to bodies_ and data_, which have to exist before it and
  // outlive it.
  VyrHybNewAssembleShell join_{factory_, &data_, &bodies_, 0};
};

TEST_F(CoincidentEdges, AreRecordedWithTheirCommonPart) {
  // The filter has to be in place before the edges are searched.
  join_.SetCoincidenceDetectionMergeFilter(MakeFilter());
  join_.IdentifyCoincidentEdges();
  ASSERT_EQ(join_.GetCoincidentEdges().size(), 1u);
  EXPECT_TRUE(join_.GetCoincidentEdges()[0]->IsCommonLengthOverResolution());
  EXPECT_FALSE(join_.GetCoincidentEdges()[0]->IsRealCoincidence()) << "each sheet has a plane of its own";
  VyrTBHCoincidence part;
  EXPECT_EQ(join_.GetCoincidentEdges()[0]->FillCoincidenceRecord(part), -1) << "the borders run opposite ways";
  EXPECT_NEAR(part.commonLength, 6, 1e-6);
  EXPECT_NEAR(part.gap, 0, 1e-6);
  // The common part must have two distinct ends on either edge.
  for (const auto& side : part.sides) EXPECT_NE(side.reaches[0], side.reaches[1]);
  VyrListPtrVyrCEFCoincidentEdges records;
  VyrHashTable<VyrEdgeCurve> curves;
  join_.GetCoincidentEdges()[0]->FillCoincidentEdges(records, curves);
  ASSERT_EQ(records.Size(), 1);
  // The record handed out belongs to the caller, as do the wire body and the edge curve that are
  // kept below.
  const std::unique_ptr<VyrCEFCoincidentEdges> record(records[1]);
  EXPECT_NEAR(MeasureLength(Keep(record->BuildWireBody(factory_))), 6, 1e-6);
  EXPECT_EQ(record->ComputeRelativeOrientation(), 2);
  Keep(record->GetEdgeCurve());
}

TEST_F(CoincidentEdges, CutTheBodiesThatHaveThem) {
  const std::unique_ptr<VyrHybCoincidenceMergeFilter> filter(MakeFilter());
  VyrListPtrVyrBody cut;
  VyrListPtrVyrCell shared;
  // Cuts both sheets at the ends of the common part and replaces the two stretches by one edge,
  // but leaves the bodies separate.
  join_.CutInputsOnMergedAreas_BridgeForCEF(*filter, cut, shared);
  ASSERT_EQ(cut.Size(), 2);
  ASSERT_EQ(shared.Size(), 1);
  EXPECT_NEAR(MeasureLength(shared[1]), 6, 1e-6);
  for (VyrBody* body : cut) {
    // Each square has its one side cut once, at y 4 or at y 10, so it has 5 edges and 5 vertices.
    EXPECT_EQ(Count(Keep(body)), (Counts{1, 1, 5, 5}));
    EXPECT_TRUE(shared[1]->IsIn(body));
  }

  // Bodies that share an edge from the start are told by themselves.
  VyrHybNewAssembleShell again(factory_, &data_, &cut, 0);
  again.SetCoincidenceDetectionMergeFilter(MakeFilter());
  again.IdentifyCoincidentEdges();
  // The bodies now hold the very same edge, so there is no pair of different edges to find.
  EXPECT_TRUE(again.GetCoincidentEdges().empty());
  VyrListPtrVyrCEFCoincidentEdges records;
  again.FillCoincidenceForSharedEdges(*filter, records);
  ASSERT_EQ(records.Size(), 1);
  const std::unique_ptr<VyrCEFCoincidentEdges> record(records[1]);
  EXPECT_EQ(record->GetSide(1).edge, shared[1]);
  EXPECT_EQ(record->ComputeRelativeOrientation(), 2);
  // Once the filter knows the edge, the second call must leave the list empty. It is cleared
  // first, while the earlier record stays with its own pointer.
  filter->AddEdge(static_cast<VyrEdge*>(shared[1]));
  records.RemoveAll();
  again.FillCoincidenceForSharedEdges(*filter, records);
  EXPECT_EQ(records.Size(), 0) << "a registered edge is known";
}

}  // namespace
