/*
 * Offsets lines, circles and closed wires on shells whose sheets leave narrow gaps, overlap or
 * stand a step apart, and compares the parallel's length with the expected one. A test joins
 * sheets into a shell, builds a guide, lays or projects it onto the shell where it does not lie
 * there, and calls Offset with a distance and a side. On flat sheets seen from above, side 1 is to
 * the left of the guide, -1 to the right, and a negative distance swaps them. A bad crossing gives
 * no parallel, a broken one or a wrong length.
 */
#include "BodyMeasures.h"
#include "ParallelTest.h"
#include "VyrCircle.h"
#include "VyrCylinder.h"
#include "VyrLine.h"

// All along it lies within the resolution of the edge.
TEST_F(Parallel, CrossesAnEdgeAtAFlatAngle) {
  VyrBody* const shell = Join({MakeSheet(*factory_, {0, 0, 0}, {100, 0, 0}, {0, 50, 0}),
                               MakeSheet(*factory_, {0, 50, 0}, {100, 0, 0}, {0, 50, 0})});
  for (const int sense : {1, -1}) {
    // With sense 1 the guide rises from y 39.99999 to 40.00059, so its parallel at 10 runs from
    // 49.99999 to 50.00059 and changes sheets at 50 after a sixtieth of its way. With sense -1 it
    // comes down from 50.00001 to 49.99941.
    const double start = 40 - sense * 1e-5, end = start + sense * 6e-4;
    VyrBody* const result = Offset(Keep(MakePolyline(*factory_, {{20, start, 0}, {80, end, 0}})), shell, 10, 1);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    // Three leave room for a piece on each sheet and one along the edge between them. More would
    // mean that the parallel was cut up where it hardly leaves the edge.
    EXPECT_LE(CellsOf<VyrEdge>(result).Size(), 3);
    EXPECT_NEAR(MeasureLength(result), 60, 1e-3);
  }
}

// The first sheet ends at x 10 and the second begins at 10.05. The cases differ in how guide or
// parallel meets that strip: square, at a slant, along it, or with an end or a corner in it.
TEST_F(Parallel, OverAGap) {
  VyrBody* const shell = Join({MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}),
                               MakeSheet(*factory_, {10.05, 0, 0}, {9.95, 0, 0}, {0, 10, 0})});
  const struct {
    const char* what;
    // The direction decides which side is meant. The second guide goes up at x 5 and has smaller x
    // to its left, so -5.02 puts its parallel at x 10.02, inside the gap from end to end.
    std::vector<VyrMathPoint> guide;
    // Only what stays on the shell counts. The guide that leads out at its end is 12.304 long, but
    // its parallel starts at y 2.5338 and meets the border y 10 at x 10.052, just past the gap:
    // (10 - 2.5338) * sqrt(2) = 10.5588.
    double distance, length;
    // Decides how an outer corner is filled. Rounded, it gets an arc, and a right angle at
    // distance 2 adds 2 * pi / 2. Otherwise both sides go on until they meet, which adds 2 *
    // distance * tan(turn / 2): about 4.26 for the sharp corner, on top of 5.723 of guide.
    bool isRounded = false;
  } cases[] = {{"from sheet to sheet", {{2, 2, 0}, {18, 2, 0}}, 3, 16},
               {"between them all the way", {{5, 1, 0}, {5, 9, 0}}, -5.02, 8},
               {"nearly square to it", {{14, 5.04, 0}, {6, 4.96, 0}}, -1.5, 7.96},
               {"at a medium slant", {{7.6, 1, 0}, {8.4, 9, 0}}, -2, 8.04},
               {"from a start in the gap", {{10.02, 2, 0}, {18, 3, 0}}, 2, 8.042},
               {"at a flat angle", {{9.5, 1, 0}, {10.55, 9, 0}}, 2, 8.0686},
               {"its parallel at a flat angle", {{12.2, 1, 0}, {11.9, 9, 0}}, 2, 8.0056},
               {"round a corner", {{5, 5, 0}, {9, 5, 0}, {9, 1, 0}}, 2, 8 + VyrPI, true},
               {"round a corner that lies beside it", {{5, 3, 0}, {10.053, 5, 0}, {15, 3, 0}}, 2, 12.2928, true},
               {"beside an arc whose circle crosses it at a slant",
                {{11.95838, 3.81823, 0}, {11.75, 5, 0}, {11.95838, 6.18177, 0}},
                2,
                3.0981,
                true},
               {"beside a sharp corner", {{9.468, 4.51, 0}, {9.965, 5, 0}, {4.965, 5.5, 0}}, -1, 9.9823},
               {"out of the shell at its end", {{4, 1.11957, 0}, {12.7, 9.81957, 0}}, 2, 10.5588},
               {"between them past a vertex", {{5, 1, 0}, {5, 4, 0}, {5, 9, 0}}, -5.02, 8},
               {"round a wire that follows the gap for a while",
                {{15, 3, 0}, {10.05, 5, 0}, {10.05, 5.2, 0}, {5, 5.7, 0}},
                0.5,
                10.3536,
                true}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    VyrBody* const result = Offset(Keep(MakePolyline(*factory_, one.guide)), shell, one.distance, 1, one.isRounded);
    ASSERT_TRUE(result);
    // The pieces on both sheets have to come back joined. A second domain would mean that the wire
    // broke at the gap.
    EXPECT_EQ(result->GetNbDomains(), 1);
    // A piece across the gap may or may not count as length, so the tolerance is just above the
    // width of 0.05.
    EXPECT_NEAR(MeasureLength(result), one.length, 0.051);
  }
}

// Here two gaps cross, so near the place where four corners meet a parallel may go on to any of
// several sheets, or stay between them.
TEST_F(Parallel, OverFourSheetsWithGaps) {
  const struct {
    const char* what;
    double gap;
    std::vector<VyrMathPoint> guide;
    // On an inner sharp corner length is lost instead. The wire along the joining edges is 6 + 3
    // long and turns left by a right angle, so at distance 1 both sides lose 1 and 7 remains.
    double distance, length;
    bool isRounded = false;
  } cases[] = {{"past their corner", 0.02, {{8.1367, 7.532, 0}, {1.9367, 2.468, 0}}, 1, 8.00525},
               {"to an end beside the gap", 0.05, {{1, 3, 0}, {5.1, 6, 0}}, -1, 5.08},
               {"to an end between them", 0.02, {{4.03122, 2.327276, 0}, {6.788426, 6.31586, 0}}, -2.300529, 4.8488},
               {"that meet between them at a corner",
                0.02,
                {{1.759618, 6.551705, 0}, {6.812444, 6.608618, 0}, {3.5, 0.07, 0}},
                -1.103343,
                8.7456},
               {"from a start between them",
                0.02,
                {{2.419576, 4.274044, 0}, {2.961448, 7.21615, 0}, {5.5, 9.75, 0}},
                -2.633084,
                4.9372},
               {"nearly square to them",
                0.02,
                {{4.140892, 9.026339, 0}, {4.076453, 1.17942, 0}, {8.03655, 1.783211, 0}},
                1.136526,
                9.1851},
               {"beside the end of a gap", 0.02, {{6.361697, 8.210745, 0}, {6.355223, 3.696147, 0}}, -1.34202, 4.5146},
               {"of a wire on the edges that join them", 0.02, {{2, 5, 0}, {8, 5, 0}, {8, 8, 0}}, 1, 7},
               {"with a start between them that is nearer than the distance",
                0.02,
                {{4.691738, 9.769279, 0}, {1.358046, 1.766677, 0}},
                0.355209,
                8.6692},
               {"of a wire that leaves a gap slowly", 0.02, {{5.01559, 1.029975, 0}, {5.3, 9.8, 0}}, 2.860564, 8.7746},
               {"of a wire beside a gap", 0.02, {{9.52943, 4.972904, 0}, {4.201751, 4.995722, 0}}, -1.161419, 5.3277},
               {"of a wire that crosses flat past their corner",
                0.02,
                {{4.987622, 6.517567, 0}, {5.027344, 2.64485, 0}},
                1.799345,
                3.8729},
               {"over the corner of one of them", 0.1, {{4.724776, 1.9, 0}, {2.407801, 9.4, 0}}, -1.494312, 7.8497},
               {"between them past their corner", 0.05, {{3.025, 2, 0}, {3.025, 8, 0}}, -2, 6},
               {"over one gap while the wire crosses the other",
                0.02,
                {{5.90356, 3.64294, 0}, {7.84288, 5.97664, 0}, {2.28412, 8.81128, 0}},
                2.72134,
                2.8605},
               {"at a flat angle within the resolution",
                0.0005,
                {{5.392541, 1.651896, 0}, {5.399698, 4.224463, 0}},
                0.39516,
                2.5726},
               {"round a corner after which it starts between them",
                0.02,
                {{1.64308, 1.17336, 0}, {4.10281, 2.89077, 0}, {5.48028, 3.48458, 0}},
                2.30181,
                4.9661,
                true},
               {"round a corner that stays between them for a while",
                0.02,
                {{6.9635, 5.11766, 0}, {6.1106, 3.30864, 0}, {6.00172, 4.80468, 0}},
                1.11269,
                6.4248,
                true}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    // The gap varies from 0.0005 to 0.1 between the cases, so each one needs a shell of its own.
    VyrBody* const shell = Join(MakeGridOfSheets(*factory_, 2, 5, one.gap));
    VyrBody* const result = Offset(Keep(MakePolyline(*factory_, one.guide)), shell, one.distance, 1, one.isRounded);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    // One width is allowed for each of the two gaps. The added 0.001 keeps the tolerance from
    // shrinking to nothing where the gap is as small as 0.0005.
    EXPECT_NEAR(MeasureLength(result), one.length, 2 * one.gap + 0.001) << "a square crossing has no length";
  }
}

// The edges of the gap lie on the wider sheets. A line may run past them as near as if it lay on a sheet.
TEST_F(Parallel, RunsAlongAGapPastItsCorner) {
  constexpr double kGap = 0.01;
  // The left sheets are width wide and the right ones 12 - width, so at 5 the right ones are the
  // wider and at 7 the left ones. Both arrangements matter because the edges belong to the wider
  // side.
  for (const double width : {5, 7}) {
    const VyrMathVector right(12 - width, 0, 0), left(width, 0, 0), up(0, 6, 0);
    // Here the second column and the second row begin. The parallel runs up the gap between width
    // and x, and on its way has to pass the other gap, from 6 to y.
    const double x = width + kGap, y = 6 + kGap;
    VyrBody* const shell =
        Join({MakeSheet(*factory_, {0, 0, 0}, left, up), MakeSheet(*factory_, {0, y, 0}, left, up),
              MakeSheet(*factory_, {x, 0, 0}, right, up), MakeSheet(*factory_, {x, y, 0}, right, up)});
    // Close to the left edge, in the middle and close to the right edge of the gap. With width 5
    // and 0.005 the guide stands at x 3, the distance is -2.005, and the parallel lies at 5.005
    // between 5 and 5.01.
    for (const double aside : {0.0005, 0.005, 0.0095}) {
      SCOPED_TRACE(testing::Message() << width << ", " << aside);
      VyrBody* const result =
          Offset(Keep(MakePolyline(*factory_, {{width - 2, 0, 0}, {width - 2, 12, 0}})), shell, -2 - aside, 1);
      ASSERT_TRUE(result);
      EXPECT_NEAR(MeasureLength(result), 12, 2 * kGap);
    }
  }
}

// Both sides fall beside the shell.
TEST_F(Parallel, IsAnArcOverAGap) {
  constexpr double kGap = 0.02, kDistance = 25;
  VyrBody* const shell = Join({MakeSheet(*factory_, {0, 0, 0}, {12, 0, 0}, {0, 50, 0}),
                               MakeSheet(*factory_, {12 + kGap, 0, 0}, {8, 0, 0}, {0, 50, 0})});
  // At distance 25 the first side is shifted by (-22.4, 11.2), so even its upper end lies at x
  // -12.4, left of the shell. The second side lies as far off to the right, and the arc round the
  // top is all that can remain.
  VyrBody* const guide = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 20, 0}, {20, 0, 0}}));
  const VyrBody* const result = Offset(guide, shell, kDistance, 1, true);
  ASSERT_TRUE(result);
  // The arc is cut at x 0 and near 20, 10 to either side of its centre, so the sine of half its
  // angle is 10 / 25 and its length 50 * 0.4115 = 20.58. The shell really reaches to 20.02, which
  // adds about 0.02 and stays within the tolerance.
  EXPECT_NEAR(MeasureLength(result), 2 * kDistance * std::asin(10 / kDistance), 2 * kGap);
}

// There their vertices lie beside their edges. Lines led round such an end and back on the other side.
TEST_F(Parallel, OfLinesThatEndInAGap) {
  constexpr double kGap = 0.025;
  VyrListPtrVyrBody sheets;
  // Four sheets leave a cross of gaps from 0 to 0.025 in both directions.
  for (const double x : {-40.0, kGap}) {
    for (const double y : {-40.0, kGap}) sheets.Append(MakeSheet(*factory_, {x, y, 0}, {40, 0, 0}, {0, 40, 0}));
  }
  VyrBody* const shell = Join(sheets);
  // The first line ends at y 0.012 and the second starts at x 0.009, both within a gap.
  const std::pair<VyrMathPoint, VyrMathPoint> lines[] = {{{3.5, -0.4, 3}, {12.6, 0.012, 3}},
                                                         {{0.009, 16.8, 3}, {-3, -7.9, 3}}};
  for (const auto& [from, to] : lines) {
    // To the left the first line's parallel runs from y 0.199 to 0.611, wholly on the sheet beyond
    // the gap; to the right it stays wholly on the sheet where the line began.
    for (const short side : {1, -1}) {
      SCOPED_TRACE(testing::Message() << "from " << from.GetX() << " to the side " << side);
      VyrBody* const guide = ProjectDown(Keep(MakePolyline(*factory_, {from, to})), shell);
      VyrBody* const result = Offset(guide, shell, 0.6, side);
      ASSERT_TRUE(result);
      EXPECT_EQ(result->GetNbDomains(), 1);
      // A straight line's parallel is as long as the line, 9.109 for the first. Going round the
      // end and back would give about twice that.
      EXPECT_NEAR(MeasureLength(result), from.DistanceTo(to), 2 * kGap);
    }
  }
}

// The second sheet begins before the first one ends: there the parallel runs over itself.
TEST_F(Parallel, OverSheetsThatOverlap) {
  const VyrMathVector x(200, 0, 0), y(0, 200, 0);
  // The first sheet ends at y 200.00113 and the second begins at 199.99877, an overlap of 0.00236.
  // They also differ in height by 0.00023, and the guide at height 0 lies on neither, so it is
  // laid down before the offset.
  VyrBody* const shell = Join({MakeSheet(*factory_, {-0.00065, 0.00113, -0.00037}, x, y),
                               MakeSheet(*factory_, {0.00048, 199.99877, -0.00014}, x, y)});
  for (const short side : {1, -1}) {
    VyrBody* const guide = Keep(MakePolyline(*factory_, {{95.5587, 187.3234, 0}, {193.1518, 237.8029, 0}}));
    VyrBody* const result = Offset(LayDown(guide, shell, 0.006), shell, 4.5569, side);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    EXPECT_NEAR(MeasureLength(result), 109.874, 0.02);
  }
}

// At a flat angle the overlap is long, and so is the way over a gap, in which a piece may begin.
TEST_F(Parallel, PassesOverlapsAndGapsAtAFlatAngle) {
  const struct {
    const char* what;
    // A negative gap is an overlap, step is the height of the second sheet over the first, and
    // lean is the angle between guide and edge in radians. The way through is gap / sin(lean)
    // long: an overlap of 0.0243 at 0.0348 is followed for about 0.7.
    double gap, step, lean, distance;
  } cases[] = {{"on sheets that touch", -0.0052, 0.0005, 0.0491, 0.297},
               {"on sheets one above the other", -0.0243, 0.0088, 0.0348, 0.137},
               {"beginning beside the overlap", -0.0176, -0.0071, 0.0343, 0.236},
               {"beginning beside the gap", 0.0191, 0.003, 0.0416, 0.283}};
  for (const auto& one : cases) {
    VyrBody* const shell = Join({MakeSheet(*factory_, {0, -10, 0}, {20, 0, 0}, {0, 10, 0}),
                                 MakeSheet(*factory_, {0, one.gap, one.step}, {20, 0, 0}, {0, 10, 0})});
    const VyrMathPoint middle(10, 0, 0);
    const VyrMathVector along(std::cos(one.lean), std::sin(one.lean), 0);
    // The first edge is just 1 long. In the last case its left parallel starts at y -0.008, short
    // of the gap, and ends at 0.033, beyond the gap's end at 0.0191, so the whole crossing falls
    // into this one short piece.
    VyrBody* const guide = Keep(MakePolyline(*factory_, {middle - along * 7, middle - along * 6, middle + along * 7}));
    VyrBody* const laid = LayDown(guide, shell, 0.08);
    for (const short side : {1, -1}) {
      SCOPED_TRACE(testing::Message() << one.what << ", side " << side);
      VyrBody* const result = Offset(laid, shell, one.distance, side);
      ASSERT_TRUE(result);
      EXPECT_EQ(result->GetNbDomains(), 1);
      // Running through an overlap twice would add between 0.1 and 0.7 in the first three cases,
      // more than is allowed here.
      EXPECT_NEAR(MeasureLength(result), 14, 0.05);
    }
  }
}

TEST_F(Parallel, OfACircleOverGaps) {
  const struct {
    const char* what;
    VyrMathPoint centre;
    // The angle start is where the closed circle begins and ends, and so where its parallel has to
    // close. From a quarter turn, with radius 1.4 and distance 1 to the outside, that is the top
    // at y 7.63 + 2.4 = 10.03, within a gap.
    double radius, start, distance;
    short side;
  } cases[] = {{"inside", {5, 4.9, 0}, 3, 0.3, 1.5, 1},
               {"outside", {5, 4.9, 0}, 3, 0.3, 1.5, -1},
               {"that ends on a gap beside a face without its parallel",
                {16.485788, 10.119743, 0},
                2.122276,
                0.8925,
                0.324828,
                1},
               {"that dips into a gap", {7.5, 7.63, 0}, 1.4, 3.5, 1, -1},
               {"that starts and ends in a gap beside a face", {7.5, 7.63, 0}, 1.4, VyrPIBY2, 1, -1},
               {"that comes back to its start past a corner", {8.571052, 9.560394, 0}, 7.440853, 4.0384, 2.207319, 1}};
  VyrBody* const shell = Join(MakeGridOfSheets(*factory_, 4, 5, 0.02));
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    VyrBody* const circle =
        Keep(MakeArcs(*factory_, VyrMathAxis(one.centre), one.radius, one.start, one.start + Vyr2PI));
    VyrBody* const result = Offset(circle, shell, one.distance, one.side);
    ASSERT_TRUE(result);
    EXPECT_TRUE(result->GetDomain(1)->IsClosed());
    // The circles run counterclockwise, so side 1 shrinks the radius and -1 widens it: 3 becomes
    // 1.5 or 4.5. The tolerance is far below the gap of 0.02, so here the ways over the gaps have
    // to count in full.
    EXPECT_NEAR(MeasureLength(result), (one.radius - one.distance * one.side) * Vyr2PI, 0.001);
  }
  // Beyond its centre there is none.
  VyrBody* const small = Keep(MakeArcs(*factory_, VyrMathAxis({5.034235, 1.830893, 0}), 1.2, 3.1, 3.1 + Vyr2PI));
  // The radius would be 1.2 - 2.74 = -1.54. Offset has to return null and not a circle of radius
  // 1.54 on the far side of the centre.
  EXPECT_FALSE(Offset(small, shell, 2.74, 1));
}

// The polygons are convex and run counterclockwise, so side -1 is the outside and their corners
// are outer ones.
TEST_F(Parallel, AroundPolygonsOverGaps) {
  const struct {
    const char* what;
    std::vector<VyrMathPoint> corners;
    double distance;
  } cases[] = {{"with a corner in a gap",
                {{7.444685, 7.201665, 0}, {9.094916, 12.466052, 0}, {5.894138, 14.053103, 0}, {5.001732, 9.069732, 0}},
                0.557528},
               {"whose arc dips into a gap",
                {{13.761191, 11.851222, 0},
                 {11.120893, 12.456476, 0},
                 {8.102377, 9.494162, 0},
                 {9.209863, 6.004881, 0},
                 {13.077199, 8.232367, 0}},
                0.990607},
               {"whose arc passes beside a corner of gaps",
                {{12.605707, 11.772633, 0}, {7.426715, 15.408011, 0}, {6.909645, 7.842483, 0}},
                2.973678}};
  VyrBody* const shell = Join(MakeGridOfSheets(*factory_, 4, 5, 0.02));
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    VyrBody* const polygon = Keep(MakePolyline(*factory_, one.corners, true));
    VyrBody* const result = Offset(polygon, shell, one.distance, -1, true);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    EXPECT_TRUE(result->GetDomain(1)->IsClosed());
    // The arcs round a convex polygon turn once in all, however many corners it has. They add
    // distance * 2 pi, which is 3.503 for the first case.
    EXPECT_NEAR(MeasureLength(result), MeasureLength(polygon) + one.distance * Vyr2PI, 0.03);
  }
  // Sharp corners go on as straight from beside a gap and from within it.
  const struct {
    std::vector<VyrMathPoint> corners;
    // The rectangle of 2 by 3.01 has a perimeter of 10.02. At distance 1 each of its four corners
    // lengthens two sides by 1, which gives 18.02.
    double distance, length;
  } sharp[] = {{{{7, 7, 0}, {9, 7, 0}, {9, 10.01, 0}, {7, 10.01, 0}}, 1, 18.02},
               {{{9.04006889, 10.3313036, 0},
                 {7.3217477, 10.6501688, 0},
                 {5.34294829, 8.91236653, 0},
                 {6.40473928, 6.03685834, 0},
                 {9.82703426, 6.74155723, 0}},
                1.48215988,
                25.6087}};
  for (const auto& one : sharp) {
    VyrBody* const result = Offset(Keep(MakePolyline(*factory_, one.corners, true)), shell, one.distance, -1);
    ASSERT_TRUE(result);
    EXPECT_TRUE(result->GetDomain(1)->IsClosed());
    EXPECT_NEAR(MeasureLength(result), one.length, 0.1);
  }
}

// They dip into the gap or onto the next sheet, and come back to the one that they have left.
TEST_F(Parallel, AroundRoundedPolygonsBesideAGap) {
  constexpr double kSize = 3;  // of the sharp polygon, from its centre
  const struct {
    const char* what;
    double gap, step, up;
    int corners;
    double turn, radius, distance;
    short side;
  } cases[] = {{"onto the next sheet", 0.0355, 0.0175, 3.1257, 4, 1.1429, 0.6416, 0.6694, -1},
               {"onto one that lies above", -0.025, 0.0379, 3.6174, 5, 5.0966, 0.9782, 1.1207, -1},
               {"where an arc ends in the gap", 0.0191, 0.018, 2.3686, 3, 1.2559, 1.1035, 0.7491, -1},
               {"where an arc ends beside the gap", 0.006, 0.0377, 2.4616, 3, 3.2051, 0.5448, 0.328, -1},
               {"only into the gap", 0.0411, 0.0353, 3.2186, 4, 0.5888, 0.6215, 0.8146, -1},
               {"inside", 0.0285, 0.0232, 0.1404, 3, 4.1076, 0.6683, 0.6527, 1},
               {"inside with sharp corners", 0.0432, 0.0322, 0.14, 3, 3.9902, 0.3797, 0.7202, 1}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    VyrBody* const shell = Join({MakeSheet(*factory_, {0, -10, 0}, {20, 0, 0}, {0, 10, 0}),
                                 MakeSheet(*factory_, {0, one.gap, one.step}, {20, 0, 0}, {0, 10, 0})});
    // Half the angle between neighbouring corners is also half the turn of an arc, so the arcs
    // together turn once round.
    const double half = VyrPI / one.corners;
    // Starts from the centre of a corner's arc and goes off from it, in the corner's direction
    // turned by beside. The arc touches both sides, so its centre lies radius / cos(half) inside
    // the sharp corner: with 4 corners and radius 0.6416 that is 3 - 0.907 = 2.093 from the
    // middle.
    const auto getPoint = [&](int corner, double off, double beside) {
      const double angle = one.turn + 2 * half * corner, away = kSize - one.radius / std::cos(half);
      return VyrMathPoint(10 + away * std::cos(angle) + off * std::cos(angle + beside),
                          one.up + away * std::sin(angle) + off * std::sin(angle + beside), 3);
    };
    VyrListPtrVyrCurve curves;
    for (int i = 0; i < one.corners; ++i) {
      const VyrMathPoint centre = getPoint(i, 0, 0);
      // The plane's first axis points to the corner and its second a quarter turn further, so the
      // arc from -half to half lies evenly about the corner.
      curves.Append(
          factory_->CreateCircle(VyrMathPlane(centre, getPoint(i, 1, 0) - centre, getPoint(i, 1, VyrPIBY2) - centre),
                                 one.radius, -half, half));
      // Joins the end of this arc to the start of the next. After the last corner i + 1 is a full
      // turn on, the same place as corner 0, and so the wire closes.
      curves.Append(factory_->CreateLine(getPoint(i, one.radius, half), getPoint(i + 1, one.radius, -half)));
    }
    VyrBody* const wire = Keep(MakeWireBody(*factory_, curves));
    VyrBody* const result = Offset(ProjectDown(wire, shell), shell, one.distance, one.side);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    EXPECT_TRUE(result->GetDomain(1)->IsClosed());
    // Inwards beyond their radius the arcs vanish and a smaller sharp polygon is left. In the last
    // case its inner radius is 3 * 0.5 - 0.7202 = 0.7798 and its length 6 * tan(60 degrees) *
    // 0.7798 = 8.10. The case before it stays just short of that, with arcs of 0.6683 - 0.6527 =
    // 0.0156.
    const bool isSharp = one.side == 1 && one.distance > one.radius;
    EXPECT_NEAR(MeasureLength(result),
                isSharp ? 2 * one.corners * std::tan(half) * (kSize * std::cos(half) - one.distance)
                        : MeasureLength(wire) - one.side * one.distance * Vyr2PI,
                0.1);
  }
}

// The outer line of a bend leaves more open over a gap than the wire. Where a side runs nearly along the gap, a short
// edge in it is a piece between corners, and the parallel of all the rest begins beside the place where it ends.
TEST_F(Parallel, AroundASlotOverAGap) {
  const struct {
    const char* what;
    double x, y, turn, distance;
    int first;  // curve of the slot
  } cases[] = {{"across a bend", -3.68, -0.01, 4.24, 1.13, 1}, {"along a side", 0.81, 3.73, 3.11, 4.96, 3}};
  VyrListPtrVyrBody sheets;
  for (const double x : {-40.0, 0.004}) {
    for (const double y : {-40.0, 0.004}) sheets.Append(MakeSheet(*factory_, {x, y, 0}, {40, 0, 0}, {0, 40, 0}));
  }
  VyrBody* const shell = Join(sheets);
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    // The slot runs along u, with v to its left. In the second case u points nearly against x, so
    // the side from end + v * 4 to start + v * 4 goes from y 0.048 to -0.268 and stays within the
    // gap of 0.004 for about 0.13.
    const VyrMathVector u(std::cos(one.turn), std::sin(one.turn), 0), v(-u.GetY(), u.GetX(), 0);
    const VyrMathPoint start(one.x, one.y, 3), end = start + u * 10;
    std::vector<VyrCurve*> curves{factory_->CreateLine(start - v * 4, end - v * 4),
                                  factory_->CreateCircle(VyrMathPlane(end, -v, u), 4, 0, VyrPI),
                                  factory_->CreateLine(end + v * 4, start + v * 4),
                                  factory_->CreateCircle(VyrMathPlane(start, v, -u), 4, 0, VyrPI)};
    // Changes where the closed wire begins but not its shape, as the order round the slot is kept.
    // With 3 it begins with the half circle about start.
    std::rotate(curves.begin(), curves.begin() + one.first, curves.end());
    VyrListPtrVyrCurve slot;
    for (VyrCurve* const curve : curves) slot.Append(curve);
    VyrBody* const guide = ProjectDown(Keep(MakeWireBody(*factory_, slot)), shell);
    VyrBody* const result = Offset(guide, shell, one.distance, -1);
    ASSERT_TRUE(result);
    EXPECT_TRUE(result->GetDomain(1)->IsClosed());
    // Two sides of 10 and two half circles widened by the distance: 20 + 5.13 * 2 pi = 52.23 in
    // the first case. The curves join smoothly, so there is no corner to fill.
    EXPECT_NEAR(MeasureLength(result), 20 + (4 + one.distance) * Vyr2PI, 0.01);
  }
}

// What a tight arc turns on its way over a gap is no corner.
TEST_F(Parallel, OfTightArcsOverAGap) {
  const struct {
    // The angles start and end are in radians, and up is the y of the arc's centre. The first arc
    // turns by about 0.009 while it is over the gap.
    double gap, step, radius, up, start, end, distance;
  } cases[] = {{0.0154, 0.0298, 1.72, 0.26, -1, 0.39, 0.191},
               {0.0095, -0.0259, 1.019, 0.099, -0.722, 0.436, 0.317},
               // Both faces tell of the way over the gap.
               {0.0122, -0.0283, 1.958, -0.107, -0.538, 0.728, 0.396},
               {0.0115, -0.0057, 1.043, 0.162, -0.651, 0.403, 0.134}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.radius);
    VyrBody* const shell = Join({MakeSheet(*factory_, {0, -10, 0}, {20, 0, 0}, {0, 10, 0}),
                                 MakeSheet(*factory_, {0, one.gap, one.step}, {20, 0, 0}, {0, 10, 0})});
    const VyrMathAxis axis({10, one.up, 3}, {1, 0, 0}, {0, 1, 0});
    VyrBody* const arc = Keep(MakeArcs(*factory_, axis, one.radius, one.start, one.end));
    VyrBody* const laid = ProjectDown(arc, shell);
    for (const short side : {1, -1}) {
      VyrBody* const result = Offset(laid, shell, one.distance, side);
      ASSERT_TRUE(result);
      EXPECT_EQ(result->GetNbDomains(), 1);
      // For the first arc this is 1.529 * 1.39 = 2.125 on the inside and 1.911 * 1.39 = 2.656 on
      // the outside.
      EXPECT_NEAR(MeasureLength(result), (one.radius - side * one.distance) * (one.end - one.start), 0.06);
    }
  }
}

// It only passes from one face to the next, though it seems to follow the edge.
TEST_F(Parallel, OfAWireThatCrossesAGapAtAFlatAngle) {
  VyrBody* const shell = Join({MakeSheet(*factory_, {0, -10, 0}, {20, 0, 0}, {0, 10, 0}),
                               MakeSheet(*factory_, {0, 0.0181, -0.0267}, {20, 0, 0}, {0, 10, 0})});
  const double lean = 0.1118, turn = 0.5035, radius = 1.04;
  const VyrMathVector along(std::cos(lean), std::sin(lean), 0), left(-std::sin(lean), std::cos(lean), 0);
  const VyrMathVector onwards(std::cos(lean + turn), std::sin(lean + turn), 0);
  // The arc touches both lines this far from the corner: 1.04 * tan(0.25175) = 0.2675. The first
  // line therefore ends at y 0.027, past the gap's end at 0.0181, after it has followed the gap
  // for about 0.16.
  const double cut = radius * std::tan(turn / 2);
  const VyrMathPoint corner(10, 0.057, 3), start = corner - along * cut, end = corner + onwards * cut;
  // The first axis points from the centre back to start and the second along the first line, so
  // angle 0 is start and angle turn is end.
  const VyrMathPlane around(start + left * radius, -left, along);
  VyrBody* const wire = Keep(MakeWireBody(
      *factory_, {factory_->CreateLine(corner - along * 5, start), factory_->CreateCircle(around, radius, 0, turn),
                  factory_->CreateLine(end, corner + onwards * 5)}));
  VyrBody* const laid = ProjectDown(wire, shell);
  for (const short side : {1, -1}) {
    VyrBody* const result = Offset(laid, shell, 0.332, side);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    // The lines keep their length and the arc changes by 0.332 * 0.5035 = 0.167. It gets shorter
    // on side 1, to which the wire bends.
    EXPECT_NEAR(MeasureLength(result), MeasureLength(wire) - side * 0.332 * turn, 0.1);
  }
}

// Cuts leave such edges beside the joints.
TEST_F(Parallel, OfAWireWithAnEdgeAsShortAsTheResolution) {
  // The second sheet begins one resolution after the first ends, and the wire has a vertex one
  // more resolution further on. Between the sheet's border and that vertex lies the short edge.
  const double resolution = factory_->GetResolution(), next = 100 + resolution, corner = next + resolution;
  VyrBody* const shell = Join({MakeSheet(*factory_, {0, 0, 0}, {100, 0, 0}, {0, 100, 0}),
                               MakeSheet(*factory_, {next, 0, 0}, {100, 0, 0}, {0, 100, 0})});
  VyrBody* const line =
      Keep(MakePolyline(*factory_, {{0, 40, 99}, {corner, 40, 99}, {corner + 0.006, 40, 99}, {200, 40, 99}}));
  VyrBody* const laid = ProjectDown(line, shell);
  for (const short side : {1, -1}) {
    VyrBody* const result = Offset(laid, shell, 8, side);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
    EXPECT_NEAR(MeasureLength(result), 200, 0.01);
  }
}

// Where the sheets meet the line turns with them, and not beside them.
TEST_F(Parallel, OfALineOverAFoldWithAGap) {
  for (const double fold : {0.02, 0.1}) {
    VyrBody* const shell =
        Join({MakeSheet(*factory_, {0, -10, 0}, {20, 0, 0}, {0, 10, 0}),
              MakeSheet(*factory_, {0, 0.02, 0}, {20, 0, 0}, {0, 10 * std::cos(fold), 10 * std::sin(fold)})});
    VyrBody* const line = Keep(MakePolyline(*factory_, {{6, -6, 5}, {13, 6, 5}}));
    VyrBody* const laid = ProjectDown(line, shell);
    for (const double distance : {0.5, 3.0}) {
      for (const short side : {1, -1}) {
        VyrBody* const result = Offset(laid, shell, distance, side, true);
        ASSERT_TRUE(result);
        EXPECT_EQ(result->GetNbDomains(), 1);
        // Projected onto the sloping sheet, the line changes its direction within the sheet by
        // about 0.002 at a fold of 0.1. Even at distance 3 this alters the length by less than
        // 0.01.
        EXPECT_NEAR(MeasureLength(result), MeasureLength(laid), 0.03);
      }
    }
  }
}

// It turns where healing has left a step between panel and bend.
TEST_F(Parallel, OfTheBorderOfAHealedCover) {
  const VyrMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  // With these axes angle 0 points against x and a quarter turn points up. The bend starts at x
  // -0.02 beside a panel at -0.05 and ends at height 23.91 below one at 24.05, steps of 0.03 and
  // 0.14.
  VyrCylinder* const bend =
      factory_->CreateCylinder(VyrMathAxis({3.98, -0.03, 19.91}, -x, z, y), 4, 0, VyrPIBY2, 0, 30);
  const VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {-0.05, -0.01, 0}, y * 30, z * 20)),
                                 Keep(MakeSurfaceBody(*factory_, bend)),
                                 Keep(MakeSheet(*factory_, {3.94, 0.08, 24.05}, x * 36, y * 30))};
  VyrBody* const cover = Heal(ParallelsTest::Join(sheets, 0.5));
  VyrBody* const border = GetBorder(cover);
  VyrBody* const seam = Offset(border, cover, 2, 1);
  ASSERT_TRUE(seam);
  // The seam runs inside the border, and at each of the four square corners two sides lose 2: 4 *
  // 4 = 16.
  EXPECT_NEAR(MeasureLength(seam), MeasureLength(border) - 16, 0.01);
}
