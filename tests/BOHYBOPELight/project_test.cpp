/*
 * Checks the operator that projects points and wires onto sheets, solids and other wires, along a
 * direction or square to the support, and the one that lays them down within a tolerance. The
 * tests go through the fixture: Make sets up an operator, Run executes it, and Project does both
 * in one call. Results are judged by the number of their domains, by lengths and distances from
 * closed forms, and by what the journal says of their origins. Some tests change the level of the
 * model first to repeat the same projections as older models have them.
 */
#include <optional>

#include "BodyMeasures.h"
#include "HybridInterfaces.h"
#include "MovedBody.h"
#include "PatchBody.h"
#include "ProjectionsTest.h"
#include "SplitFactories.h"
#include "StoppedRuns.h"
#include "SurfaceSamples.h"
#include "VyrAs.h"
#include "VyrCylinder.h"
#include "VyrHybProject.h"
#include "VyrHybSplit.h"
#include "VyrKroItfProtectedServices.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathLine.h"
#include "VyrPCircle.h"
#include "VyrPlane.h"
#include "VyrSimplifyParallelTool.h"
#include "VyrSimplifyToolSetters.h"
#include "VyrWire.h"

namespace {

constexpr double kPi = VyrPI;
const VyrMathAxis kAxis;

// The third axis is the cross product, so the frame is right-handed for any two unit vectors
// square to each other. Swapping x and y turns the axis over.
VyrMathAxis AxisAt(const VyrMathPoint& origin, const VyrMathVector& x, const VyrMathVector& y) {
  return VyrMathAxis(origin, x, y, x ^ y);
}

// Without a direction the projection is square to the support. No lengths at all means that
// nothing is hit, and a missing distance that it is not compared.
struct Case {
  const char* name;
  std::function<VyrBody*(VyrGeoFactory&)> body, support;
  std::optional<VyrMathDirection> direction;
  std::vector<double> lengths;          // of the domains, rising; 0 for a point
  std::optional<double> distance = {};  // of the nearest domain
};
const auto kHoled = [](VyrGeoFactory& f) { return MakeHoledSheet(f, 10, 10, 2); };
const auto kBox = [](VyrGeoFactory& f) { return MakeBox(f, {0, 0, 0}, 10, 10, 10); };
// Radius 3 from z = -10 to 10, closed by a disc at either end. The discs take images too.
const auto kCylinder = [](VyrGeoFactory& f) { return MakeCylinder(f, AxisAt({0, 0, -10}, kX, kY), 3, 20); };
const auto kSphere = [](VyrGeoFactory& f) { return MakeSphere(f, kAxis, 5); };

// Returns a function that holds copies of the points, so the tables can list bodies before there
// is a factory to make them with.
auto Line(VyrMathPoint a, VyrMathPoint b) {
  return [a, b](VyrGeoFactory& f) { return MakePolyline(f, {a, b}); };
}
auto Circle(VyrMathPoint centre, double radius) {
  return [centre, radius](VyrGeoFactory& f) { return MakeArcs(f, AxisAt(centre, kX, kY), radius, 0, 2 * kPi); };
}
auto Point(VyrMathPoint at) {
  return [at](VyrGeoFactory& f) { return MakePointBody(f, at); };
}

// It crosses the edge between two triangles within the resolution, all along: one of them has it whole, the other one
// in two parts.
TEST_F(Projections, HaveOneImageAlongAnEdgeOfTriangles) {
  // The square is parted along the diagonal from (0, 0) to (0.05, 0.05), and the edge between the
  // triangles runs there.
  constexpr double kSize = 0.05;
  VyrBody* const mesh = Keep(factory_->CreatePolyBody({{0, 0, 0}, {kSize, 0, 0}, {kSize, kSize, 0}, {0, kSize, 0}},
                                                      {{0, 1, 2}, {0, 2, 3}}, 2));
  // The wire starts on one side of the diagonal and ends on the other. The two pairs swap the
  // longer and the shorter distance, so that each triangle once has the greater share.
  for (const auto& [atStart, atEnd] : {std::pair(0.0004, 0.0009), std::pair(0.0009, 0.0004)}) {
    const VyrMathVector across = (kY - kX) * std::sqrt(0.5);
    const VyrMathPoint from = VyrMathPoint(0, 0, 2) + across * atStart,
                       to = VyrMathPoint(kSize, kSize, 2) - across * atEnd;
    // Prolonged by its own length at both ends, so that the image ends at the border of the square
    // and not at an end of the wire.
    VyrBody* const wire = Keep(MakePolyline(*factory_, {from - (to - from), to + (to - from)}));
    const VyrBody* const image = Project(wire, mesh, kDown);
    ASSERT_TRUE(image);
    EXPECT_EQ(image->GetNbDomains(), 1);
    // One diagonal, 0.0707. An image on each triangle would give nearly twice that.
    EXPECT_NEAR(MeasureLength(image), kSize * std::sqrt(2), 2 * factory_->GetResolution());
  }
}

// The unit vector at this angle from the x axis, in the plane z = 0.
VyrMathVector LookTo(double degrees) {
  return {std::cos(degrees * kPi / 180), std::sin(degrees * kPi / 180), 0};
}
// Of triangles around its top, with the other corners in these directions.
VyrBody* MakeTent(VyrGeoFactory& factory, const std::vector<double>& corners) {
  // Point 0 is the top at height 2, and the others follow from 1 on, at radius 10 and height 0.
  std::vector<VyrMathPoint> points{{0, 0, 2}};
  std::vector<std::vector<int>> faces;
  const int count = static_cast<int>(corners.size());
  for (int i = 0; i < count; ++i) {
    points.push_back(VyrMathPoint() + LookTo(corners[i]) * 10);
    // The remainder leads the last triangle back to the first corner: of four, the one for i = 3
    // is {0, 4, 1}.
    faces.push_back({0, i + 1, (i + 1) % count + 1});
  }
  return factory.CreatePolyBody(points, faces);
}

// Passing it by less than the resolution the wire leaves no length on a face between, cuts off its corner, or runs
// along two faces at once.
TEST_F(Projections, PassTheTopOfATentInOnePiece) {
  // The angles are chosen so that the wire passes close to edges as well as to the top. It misses
  // the top by 0.0003 to 0.0009.
  const struct {
    std::vector<double> corners;  // of its triangles, in degrees
    double way, beside;
  } cases[] = {{{31, 71, 141, 207, 265, 302}, 3, 0.0006},
               {{33, 62, 135, 206, 241, 315}, 33, 0.0008},
               {{19, 85, 149, 180, 268, 303}, 251, 0.0003},
               {{22, 99, 200, 308}, 335, 0.0009}};
  for (const auto& it : cases) {
    VyrBody* const tent = Keep(MakeTent(*factory_, it.corners));
    // Moved sideways, square to its way. The height has no effect on the image, as the projection
    // goes straight down.
    const VyrMathPoint middle = VyrMathPoint(0, 0, 9) + LookTo(it.way + 90) * it.beside;
    // Reaches 20 to both sides, well past the corners of the tent at 10, so the image goes from
    // border to border.
    VyrBody* const wire = Keep(MakePolyline(*factory_, {middle - LookTo(it.way) * 20, middle + LookTo(it.way) * 20}));
    const VyrBody* const image = Project(wire, tent, kDown);
    ASSERT_TRUE(image);
    EXPECT_EQ(image->GetNbDomains(), 1) << it.way;
  }
}

// A corner of the wire lies beside the top: the images of its sides end on two edges there.
TEST_F(Projections, StayClosedWithACornerAtTheTopOfATent) {
  // The place is a corner of a triangular wire, up to about 0.0011 beside the top.
  const struct {
    std::vector<double> corners;
    double way;
    VyrMathPoint place;
  } cases[] = {{{50, 110, 200, 300}, 230, {0.0004, 0.001, 9}},
               {{30, 105, 195, 285}, 20, {0.0008, -0.0004, 9}},
               {{30, 90, 210, 280}, 230, {-0.0008, 0.0006, 9}}};
  for (const auto& it : cases) {
    VyrBody* const tent = Keep(MakeTent(*factory_, it.corners));
    // Two sides of length 3 leave the place at 120 degrees to each other, so they come down on
    // different faces.
    const VyrMathPoint next = it.place + LookTo(it.way) * 3, last = it.place + LookTo(it.way + 120) * 3;
    // The same triangle, begun once at the corner beside the top and once elsewhere. In the first
    // order the start and end of the closed wire have to be joined just there.
    for (const std::vector<VyrMathPoint>& corners : {std::vector{it.place, next, last}, {next, last, it.place}}) {
      const VyrBody* const image = Project(Keep(MakePolyline(*factory_, corners, true)), tent, kDown);
      ASSERT_TRUE(image);
      ASSERT_EQ(image->GetNbDomains(), 1);
      EXPECT_TRUE(image->GetDomain(1)->IsClosed()) << it.way;
    }
  }
}

// Both halves end beside the edge between two faces, apart or past each other.
TEST_F(Projections, StayClosedWhereTheirWireIsJoined) {
  // A square of 20 that is cut into patches, with an edge at x = 10 where the halves of the wire
  // meet.
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane({0, 0, 0}, kX, kY));
  plane->SetLimits({{0, 0, plane}, {20, 20, plane}});
  VyrBody* const floor = Keep(MakeSurfaceBody(*factory_, plane, 2));
  // With 0.01 the halves end at 9.995 and 10.005 and leave a gap. With -0.01 these are swapped and
  // the ends pass each other.
  for (const double gap : {0.01, -0.01}) {
    const double left = 10 - gap / 2, right = 10 + gap / 2;
    // Two brackets that open toward each other and are together a square from 5 to 15. Join makes
    // one closed wire of them in spite of the gap.
    VyrListPtrVyrBody halves{Keep(MakePolyline(*factory_, {{left, 5, 0}, {5, 5, 0}, {5, 15, 0}, {left, 15, 0}})),
                             Keep(MakePolyline(*factory_, {{right, 15, 0}, {15, 15, 0}, {15, 5, 0}, {right, 5, 0}}))};
    VyrBody* const wire = Join(halves);
    for (const VyrBody* const image : {Project(wire, floor), Project(wire, floor, kDown)}) {
      ASSERT_TRUE(image);
      EXPECT_EQ(image->GetNbDomains(), 1) << gap;
      EXPECT_TRUE(image->GetDomain(1)->IsClosed()) << gap;
    }
    // The same wire as a tool: its inside can be cut out only if it closes, and it has an area of
    // 10 * 10.
    const std::unique_ptr<VyrHybSplit> split(
        VyrCreateTopSplitShell(factory_, NewData(), floor, wire, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    EXPECT_NEAR(MeasureArea(Run(*split, {floor, wire})), 100, 0.1);
  }
}

// On the first triangle there is less of it than the resolution.
TEST_F(Projections, BeginAtTheBorderBesideACorner) {
  // A ridge at x = 10 with one face on the left and two triangles on the right. The edge between
  // these goes from (10, 0) to (20, 7), so they meet at the corner where the wire comes in.
  VyrBody* const roof = Keep(factory_->CreatePolyBody(
      {{0, 0, 0}, {10, 0, 1}, {20, 0, 0}, {0, 7, 0}, {10, 7, 1}, {20, 7, 0}}, {{0, 1, 4, 3}, {1, 2, 5}, {1, 5, 4}}));
  // At 0.0011 beside the ridge the edge between the triangles is reached at y = 0.7 * 0.0011 =
  // 0.00077. That is all the first triangle has of the wire, and without it the image would not
  // begin at y = 0.
  for (const double beside : {0.0011, 0.0012, 0.0013}) {
    VyrBody* const wire = Keep(MakePolyline(*factory_, {{10 + beside, -1, 9}, {10 + beside, 8, 9}}));
    const VyrBody* const image = Project(wire, roof, kDown);
    ASSERT_TRUE(image);
    VyrVertex* ends[2];
    image->GetDomain(1)->GetExtremities(ends[0], ends[1]);
    EXPECT_NEAR(ends[0]->GetMathPoint().GetY(), 0, 1e-9) << beside;
    EXPECT_NEAR(ends[1]->GetMathPoint().GetY(), 7, 1e-9) << beside;
  }
}

// The wire turns back 0.08 beyond the rim, along which the lid lies a little beside the wall.
TEST_F(Projections, DoNotFollowTheRimWhereTheyLeaveALid) {
  // The shell is put together by hand, because the lid has to be a little off the wall that it
  // closes.
  PatchBody pin(*factory_);
  pin.AddPatches(factory_->CreateCylinder(kAxis, 7, 0, 2 * kPi, 0, 7), 2, 1);
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane({0, 0, 7}, kX, kY));
  // The centre is moved by 0.0005 along x, so lid and wall part by that much at most, on either
  // side in turn.
  const VyrSurParam middle(-0.0005, 0, plane);
  // The border of the lid is made of two half circles, one after the other round the same centre.
  pin.AddFace(plane, {{{factory_->CreatePCircle(plane, middle, 7, 0, kPi)},
                       {factory_->CreatePCircle(plane, middle, 7, kPi, 2 * kPi)}}});
  // The middle corner is at √(6.369² + 3.093²) = 7.08 from the axis, against a radius of 7. The
  // wire starts just within the rim and ends well inside.
  VyrBody* const wire = Keep(MakePolyline(*factory_, {{-6.517, 2.555, 20}, {-6.369, -3.093, 20}, {-3.172, 1.094, 20}}));
  const VyrBody* const result = Project(wire, Keep(pin.MakeShell()), kDown);
  ASSERT_TRUE(result);
  // One piece for the way out and one for the way back. Following the rim between them would make
  // a single wire.
  EXPECT_EQ(result->GetNbDomains(), 2);
}

// Two panels that meet at a small angle leave room between their normals, or see the same part of a wire twice: no way
// there and back along the fold is left of it. Those of a body keep an image on each side.
TEST_F(Projections, SquareToSmoothPanelsPassTheFoldBetweenThese) {
  // The wire is far above the panels, so that even a small angle between the normals opens a gap
  // that counts.
  constexpr double kHeight = 40, kThickness = 2;
  for (const double fold : {-0.005, -3e-6, 3e-6, 0.005}) {
    // Half of the fold goes to each side. For 0.005 both outer edges are raised by 50 * tan 0.0025
    // = 0.125, and a negative fold lowers them.
    const double rise = 50 * std::tan(fold / 2), back = rise - kThickness;
    std::vector<VyrMathPoint> profile{{-50, 0, rise}, {0, 0, 0}, {50, 0, rise}};
    for (const int layers : {1, 2}) {
      // The second pass adds the back to the same profile, so the loop has to begin with a single
      // layer. The strip then goes on round the end at x = 50 and returns 2 below.
      if (layers == 2) profile.insert(profile.end(), {{50, 0, back}, {0, 0, -kThickness}, {-50, 0, back}});
      VyrBody* const panels = Keep(MakeStrip(*factory_, profile));
      // The fold runs along y. An angle of 0 goes along it, π / 2 straight across, and 0.01
      // crosses it very slowly.
      for (const double angle : {0.0, 0.01, 0.7, VyrPI / 2}) {  // with the fold
        for (const double turn : {0.0, 0.8}) {
          SCOPED_TRACE("fold " + std::to_string(fold) + ", " + std::to_string(angle) + " to it, turn " +
                       std::to_string(turn) + ", layers " + std::to_string(layers));
          // The corner of the wire, 0.003 beside the fold and 40 above it. The turn then bends the
          // wire there by up to 0.8.
          const VyrMathPoint middle(0.003, 4, kHeight);
          const VyrMathVector before(std::sin(angle), std::cos(angle), 0),
              after(std::sin(angle + turn), std::cos(angle + turn), 0);
          VyrBody* const wire = Keep(MakePolyline(*factory_, {middle - before * 3, middle, middle + after * 3}));
          const VyrBody *const result = Project(wire, panels), *const point = Project(
                                                                   Keep(MakePointBody(*factory_, middle)), panels);
          ASSERT_TRUE(result && point);
          EXPECT_EQ(result->GetNbDomains(), layers);
          EXPECT_EQ(point->GetNbDomains(), layers);
          // Two legs of 3 for each layer. Between the normals of the panels, or seen twice, there
          // is about fold * height of the wire: 0.005 * 40 = 0.2, with a tenth on top and the
          // resolution for very small folds.
          EXPECT_NEAR(MeasureLength(result), 6 * layers,
                      layers * (1.1 * std::abs(fold) * kHeight + factory_->GetResolution()));
        }
      }
    }
  }
}

// The table gives what should come out, and the loop below runs each entry up to four times: for
// all images, for the nearest one, and both again at an older level.
TEST_F(Projections, HaveTheLengthsOfClosedForms) {
  // Some values show how they are found. The line across the axis of the cylinder rises by 4,
  // which gives 4 on each side of the wall, and passes over 6 of each disc. The circle above the
  // sphere is 10 from its centre, so its near and far images have the radius 6 * 5 / 10 = 3. The
  // first line is between 5 and 8 above its sheet, and the distance given is the greater one.
  const Case cases[] = {
      {"line above a sheet", Line({1, 1, 5}, {9, 1, 8}), kSheet, kDown, {8}, 8},
      {"line above a border", Line({1, 0, 5}, {9, 0, 5}), kSheet, {}, {8}, 5},
      {"line that reaches past a sheet", Line({-5, 1, 5}, {5, 1, 5}), kSheet, {}, {5}, 5},
      {"line beside a sheet", Line({-5, 1, 5}, {-1, 1, 5}), kSheet, {}, {}},
      {"line across a hole", Line({-5, 5, 5}, {15, 5, 5}), kHoled, kDown, {3, 3}, 5},
      {"line through a box", Line({2, 2, 20}, {8, 2, 20}), kBox, kDown, {6, 6}, 10},
      {"line over a bend", Line({2, 4, 20}, {20, 4, 20}), MakeBend, kDown, {10, 8 + 2.5 * kPi}, 5},
      {"line that shrinks to a point", Line({1, 1, 5}, {1, 1, 8}), kSheet, kDown, {0}},
      {"circle round a cylinder", Circle({0, 0, 0}, 6), kCylinder, {}, {6 * kPi, 6 * kPi}, 3},
      {"line across the axis of a cylinder", Line({-8, 0, -2}, {8, 0, 2}), kCylinder, {}, {4, 4, 6, 6}},
      {"line past the axis of a cylinder", Line({-8, 0.001, 0}, {8, 0.001, 0}), kCylinder, {}, {6, 6, 9.424, 9.424}},
      {"circle above a sphere", Circle({0, 0, 8}, 6), kSphere, {}, {6 * kPi, 6 * kPi}, 5},
      {"line through the centre of a sphere", Line({-8, -3, -5}, {8, 3, 5}), kSphere, {}, {0, 0}},
      {"line past the centre of a sphere", Line({-8, -2.98, -5}, {8, 3.02, 5}), kSphere, {}, {15.6887, 15.6887}},
      {"line onto a sphere past its centre", Line({-8, 3, 9}, {8, 3, 9}), kSphere, kDown, {4 * kPi, 4 * kPi}, 9},
      {"circle onto a sphere from above", Circle({0, 0, 8}, 3), kSphere, kDown, {6 * kPi, 6 * kPi}, 4},
      {"line from beside the outline of a cylinder",
       Line({-9, 3, 0}, {-9, 2.99, 5}),
       kCylinder,
       VyrMathDirection(1, 0, 0),
       {5.0147, 5.0147},
       9},
      {"line just inside the outline of a cylinder",
       Line({-9, 2.9999, -2}, {-9, 2.9999, 2}),
       kCylinder,
       VyrMathDirection(1, 0, 0),
       {4, 4},
       9 - std::sqrt(0.0006)},
      {"line beside an edge and just past its corner",
       Line({10.0008, 8.7, 5}, {10.0008, 10.0008, 5}),
       [](VyrGeoFactory& f) { return MakeGridShell(f, 2); },
       {},
       {1.3004},
       5},
      {"arc round a ring, above what lies across from its start",
       [](VyrGeoFactory& f) { return MakeArcs(f, kAxis, 9, kPi / 3, 2 * kPi, 1); },
       [](VyrGeoFactory& f) { return MakeTorus(f, kAxis, 6, 2); },
       {},
       {20 * kPi / 3, 20 * kPi / 3, 40 * kPi / 3, 40 * kPi / 3}},
      {"arc that turns back as seen along the direction",
       [](VyrGeoFactory& f) { return MakeArcs(f, kAxis, 1, -kPi / 18, kPi / 2, 1); },
       kCylinder,
       VyrMathDirection(0, 1, 0),
       {1.0356, 1.0356}},
      {"circle above the outline of a sphere", Circle({0, 0, 8}, 5), kSphere, kDown, {10 * kPi}, 8},
      {"circle just outside that", Circle({0, 0, 8}, 5 + 1e-9), kSphere, kDown, {10 * kPi}, 8},
      {"line above the outline of a cylinder, aslant",
       Line({-6, 3, -2}, {-6, 3, 4}),
       kCylinder,
       VyrMathDirection(2, 0, -1),
       {6},
       3 * std::sqrt(5)},
      {"point above a sheet", Point({1, 1, 5}), kSheet, {}, {0}, 5},
      {"point above a border", Point({0, 1, 5}), kSheet, kDown, {0}, 5},
      {"point beside a sheet", Point({-1, 1, 5}), kSheet, {}, {}},
      {"point above a hole", Point({5, 5, 5}), kHoled, {}, {}},
      {"point through a box", Point({2, 2, 20}), kBox, kDown, {0, 0}, 10},
      {"point above an edge of a bend", Point({10, 4, 20}), MakeBend, kDown, {0, 0}, 5},
      {"point aslant", Point({1, 1, 5}), kSheet, VyrMathDirection(1, 0, -1), {0}, 5 * std::sqrt(2)},
      {"point outside a sphere", Point({0, 3, 9}), kSphere, {}, {0, 0}, std::sqrt(90) - 5},
      {"point beside a line", Point({1, 1, 5}), Line({0, 0, 0}, {10, 0, 0}), {}, {0}, std::sqrt(26)},
      {"point past a line", Point({-1, 1, 5}), Line({0, 0, 0}, {10, 0, 0}), {}, {}},
      {"point in the middle of a circle", Point({0, 0, 4}), Circle({0, 0, 0}, 2), {}, {4 * kPi}, std::sqrt(20)},
      {"two points above that",
       [](VyrGeoFactory& f) {
         VyrBody *const points = MakePointBody(f, {0, 0, 4}), *const other = MakePointBody(f, {0, 0, 9});
         points->AddDomain(other->GetDomain(1));
         f.Remove(other);
         return points;
       },
       Circle({0, 0, 0}, 2),
       {},
       {4 * kPi}},
  };
  for (const Case& it : cases) {
    for (const int run : {0, 1, 2, 3}) {
      // Odd runs ask for the nearest image alone, and runs 2 and 3 are those at the older level,
      // which are made just for cases with a direction.
      const bool onlyNearest = run % 2 == 1;
      if (run >= 2 && !it.direction) continue;
      level_->SetLevel(run < 2 ? VyrNewestKroLevel : short{7000});
      SCOPED_TRACE(std::string(it.name) + (onlyNearest ? ", nearest" : "") + (run < 2 ? "" : ", older model"));
      VyrBody *const body = Keep(it.body(*factory_)), *const support = Keep(it.support(*factory_));
      // A point is not tried with the nearest image alone, for that option leaves all of its
      // images.
      if (onlyNearest && body->GetDimension() == 0) continue;
      const std::unique_ptr<VyrHybProject> op = Make(body, support, it.direction);
      ExtensionOf(*op).SetSmartContext(onlyNearest);
      const VyrBody* const result = Run(*op, {body, support});
      std::vector<double> lengths;
      // Starts at infinity, so that the least distance over the domains is found, and a case
      // without a result but with a distance would fail.
      double distance = VyrMathInfinite;
      for (int i = 1; result && i <= result->GetNbDomains(); ++i) {
        lengths.push_back(MeasureLength(result->GetDomain(i)));
        distance = std::min(distance, op->GetDistance(result->GetDomain(i)));
      }
      // The domains may come in any order, so they are compared by size, and the table lists them
      // rising.
      std::sort(lengths.begin(), lengths.end());
      const std::size_t count = onlyNearest ? std::min<std::size_t>(it.lengths.size(), 1) : it.lengths.size();
      ASSERT_EQ(lengths.size(), count);
      // This is checked for the nearest image too: the one that is left must be the one with the
      // least distance of them all.
      if (it.distance) {
        EXPECT_NEAR(distance, *it.distance, 1e-3);
      }
      // The table does not say which of its lengths belongs to the nearest image, so for that run
      // the number and the distance have to do.
      if (onlyNearest) continue;
      for (std::size_t i = 0; i < count; ++i) EXPECT_NEAR(lengths[i], it.lengths[i], 1e-3);
    }
  }
}

// Square to a sheet or a wall, wherever these lie: rounding turns such a line a little, and it may lean by less than
// the resolution.
TEST_F(Projections, ShrinkToAPointWhereverTheyAre) {
  // The first line is upright, and the second one leans by 0.0005 over its height of 4. They are
  // used in turn.
  VyrBody* const lines[] = {Keep(MakePolyline(*factory_, {{1, 1, 5}, {1, 1, 9}})),
                            Keep(MakePolyline(*factory_, {{1, 1, 5}, {1.0005, 1, 9}}))};
  // With each support goes the number of places where the line comes down. The cylinder lies along
  // x, below the line, and is met on its near and on its far side.
  const std::pair<VyrBody*, int> supports[] = {{Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 8, 0})), 1},
                                               {Keep(MakeCylinder(*factory_, AxisAt({0, 1, -10}, kY, kZ), 9, 30)), 2}};
  // Sixty motions that turn further about a slanting axis and carry the bodies further away, up to
  // 59 * 30 = 1770 in x. The greater the coordinates, the coarser the rounding.
  for (int i = 0; i < 60; ++i) {
    const VyrMathTransformation turn(0.37 * i, VyrMathLine({3, 2, 1}, VyrMathVector(1, -2, 0.5)));
    const VyrMathTransformation motion(turn.GetMatrix(), VyrMathVector(30, -20, 10) * i);
    for (const auto& [support, places] : supports) {
      // Line and support get the same motion, so that nothing changes between them but the
      // rounding.
      const VyrBody* const image = Project(Keep(MakeMoved(lines[i % 2], motion)), Keep(MakeMoved(support, motion)));
      ASSERT_TRUE(image) << i;
      EXPECT_EQ(image->GetNbDomains(), places) << i;
      // No edges at all: what is left of the line must be a vertex and not a very short edge.
      EXPECT_EQ(image->GetNbCells(1), 0) << i;
    }
  }
}

// The leg at the end of a wire has its image in that of the run, also where it leans, or comes down in a gap.
TEST_F(Projections, OfWiresWithALegHaveNoPointBesideThem) {
  // Four sheets of 5 with gaps of 0.01 between them, joined to one panel. The loop below takes
  // ends within a sheet, at the border of one, at a corner, and at 5.005 in the middle of a gap.
  VyrListPtrVyrBody sheets = MakeGridOfSheets(*factory_, 2, 5, 0.01);
  for (VyrBody* const sheet : sheets) Keep(sheet);
  VyrBody* const panel = Join(sheets);
  for (const auto& [x, y] : {std::pair{3.0, 1.0}, {5.0, 1.0}, {5.0, 5.0}, {5.005, 5.0}}) {
    // The leg leans by this much for each 2 of its height, so its end is up to 0.0018 beside its
    // foot.
    for (const double lean : {0.0, 0.0004, 0.0009}) {
      SCOPED_TRACE(testing::Message() << x << ", " << y << ", " << lean);
      const VyrBody* const image =
          Project(Keep(MakePolyline(*factory_, {{1, y, 5}, {x, y, 5}, {x + lean, y, 7}, {x + 2 * lean, y, 9}})), panel);
      ASSERT_TRUE(image);
      EXPECT_EQ(image->GetNbDomains(), 1);
      // The length of the run alone, from x = 1 on. The allowance covers the gap that the image
      // has to bridge.
      EXPECT_NEAR(MeasureLength(image), x - 1, 0.02);
    }
  }
}

// Both pieces of the leg shrink to one point.
TEST_F(Projections, OfALegInTwoPiecesAreMadeForOlderModels) {
  // The leg goes up from (3, 1, 5) in two edges. Their images fall on the end of that of the run,
  // which is 2 long, and must not stay as domains of their own.
  level_->SetLevel(7990);
  const VyrBody* const image =
      Project(Keep(MakePolyline(*factory_, {{1, 1, 5}, {3, 1, 5}, {3, 1, 7}, {3, 1, 9}})), Keep(kSheet(*factory_)));
  ASSERT_TRUE(image);
  EXPECT_EQ(image->GetNbDomains(), 1);
  EXPECT_NEAR(MeasureLength(image), 2, 1e-6);
}

// In the oldest models one shell after the other.
TEST_F(Projections, OnABodyOfTwoShellsComeToBoth) {
  // The second sheet lies 5 below the first one and becomes domain 2 of the same body.
  VyrBody* const sheets = Keep(kSheet(*factory_));
  sheets->AddDomain(Keep(MakeSheet(*factory_, {0, 0, -5}, kX * 10, kY * 10))->GetDomain(1));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{2, 2, 3}, {4, 2, 3}}));
  for (const short level : {short{7000}, VyrNewestKroLevel}) {
    level_->SetLevel(level);
    const VyrBody* const images = Project(line, sheets, kDown);
    ASSERT_TRUE(images);
    EXPECT_EQ(images->GetNbDomains(), 2);
    // The line is 2 long and has one image of that length on each shell.
    EXPECT_NEAR(MeasureLength(images), 4, 1e-6);
  }
}

// Wherever the circle starts, each side of the cylinder has a closed image with a corner at the outline.
TEST_F(Projections, OfACircleThatTouchesAnOutlineStayOnTheirSides) {
  // The circle below spans y from 0 to 3, and seen along x the outline of the cylinder is at y =
  // 3. So it touches this from within at one point.
  VyrBody* const cylinder = Keep(kCylinder(*factory_));
  // The first pair starts the circle right at the point of touch, the second a quarter away, and
  // the third on the opposite side.
  for (const auto& [x, y] : {std::pair(kY, kZ), std::pair(kZ, kY), std::pair(-kY, kZ)}) {
    VyrBody* const circle = Keep(MakeArcs(*factory_, AxisAt({8, 1.5, 0}, x, y), 1.5, 0, 2 * kPi));
    const VyrBody* const images = Project(circle, cylinder, VyrMathDirection(-1, 0, 0));
    ASSERT_EQ(images->GetNbDomains(), 2);
    for (const int i : {1, 2}) {
      EXPECT_TRUE(images->GetDomain(i)->IsClosed());
      EXPECT_NEAR(MeasureLength(images->GetDomain(i)), 11.9142, 1e-3);
    }
  }
}

// Where the circle touches the outline of its ball from one side, its two images touch each other.
TEST_F(Projections, OfACircleOfABallThatTouchesItsOutlineAreFoundOnce) {
  // The circle lies on the ball itself: its height and radius are both 5 / √2, and 12.5 + 12.5 =
  // 25. Along (1, 0, 1) the outline is where x + z = 0, which the circle reaches at 180 degrees.
  VyrBody* const ball = Keep(MakeFreeShells(MakeSphere(*factory_, {}, 5)));
  const double height = 5 / std::sqrt(2), degree = kPi / 180;
  // Each arc includes the 180 degrees of the touch, some with it in the middle part and some with
  // only 5 degrees on one side.
  for (const auto& [from, to] : {std::pair(150, 330), std::pair(100, 200), std::pair(175, 300), std::pair(60, 185)}) {
    SCOPED_TRACE(from);
    VyrBody* const arc =
        Keep(MakeArcs(*factory_, AxisAt({0, 0, height}, kX, kY), height, from * degree, to * degree, 1));
    const VyrBody* const images = Project(arc, ball, VyrMathDirection(1, 0, 1));
    // One image is the arc itself, the other its mirror image on the far side of the ball, of the
    // same length. From 150 to 330 degrees that is 2 * 3.536 * π = 22.2.
    EXPECT_NEAR(MeasureLength(images), 2 * height * (to - from) * degree, 1e-3);
  }
}

// A ramp of 1,000 faces. Each edge of the image comes from the line and from the face on which it lies.
TEST_F(Projections, OfALineOverAThousandFacesArriveWhole) {
  // A wave of 1,001 points, one unit apart in x. The length that the image should have is summed
  // up along with them.
  std::vector<VyrMathPoint> profile;
  double length = 0;
  for (int i = 0; i <= 1000; ++i) {
    profile.push_back({double(i), 0, 10 * std::sin(i / 50.0)});
    if (i > 0) length += profile[i].DistanceTo(profile[i - 1]);
  }
  VyrBody* const strip = Keep(MakeStrip(*factory_, profile));
  // Stands out by 5 at both ends, so the image must begin and end at the borders of the strip.
  VyrBody* const line = Keep(MakePolyline(*factory_, {{-5, 4, 50}, {1005, 4, 50}}));
  const VyrBody* const result = Project(line, strip, kDown);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetNbDomains(), 1);
  EXPECT_NEAR(MeasureLength(result), length, 1e-3);
  VyrListPtrVyrCell faces;
  // An edge has two origins, the line's edge first and then a face. The face is compared with the
  // one on which the edge really lies.
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(result)) {
    VyrListPtrVyrGeometry origins;
    journal_->FindFirsts(edge, origins, 1);
    ASSERT_EQ(origins.Size(), 2);
    EXPECT_EQ(origins[1], VyrCellsOf<VyrEdge>(line)[1]);
    // The list is not emptied between the edges: each call adds to it, so the last entry is the
    // face of this edge, and after the loop the list holds those of all.
    edge->GetLyingOnCells(strip, faces);
    EXPECT_EQ(origins[2], faces[faces.Size()]);
  }
  constexpr int kWhatWasMadeOfIt = 4;
  VyrListPtrVyrGeometry images;
  // The other way round: from the one edge of the line the journal leads to all that was made of
  // it, and a thousand of these are edges.
  journal_->FindLasts(VyrCellsOf<VyrEdge>(line)[1], images, kWhatWasMadeOfIt);
  EXPECT_EQ(std::count_if(images.begin(), images.end(), [](VyrGeometry* image) { return VyrAs<VyrEdge>(image); }),
            1000);
  // Without its duplicates the list must still have 1,000 faces, so no face was left out and none
  // took the place of another.
  faces.RemoveDuplicates();
  EXPECT_EQ(faces.Size(), 1000);
}

// The line leaves the corner through one wall. It comes down on both, at the height of their edges, and each image
// keeps to its own.
TEST_F(Projections, OnTwoWallsDoNotRunOnToTheirCorner) {
  // Two walls of 20 that meet along the z axis. Their first directions differ, y for one and z for
  // the other, hence the swapped rows and columns: both are cut at the height 10 at which the line
  // runs.
  PatchBody corner(*factory_);
  for (const auto& [x, y, rows, columns] : {std::tuple(kY, kZ, 1, 2), std::tuple(kZ, kX, 2, 1)}) {
    VyrPlane* const wall = factory_->CreatePlane(VyrMathPlane(VyrMathO, x, y));
    wall->SetLimits({{0, 0, wall}, {20, 20, wall}});
    corner.AddPatches(wall, rows, columns);
  }
  // The line passes through the wall y = 0 at x = 12.5. On the wall x = 0 its image ends at the
  // corner, from y = 15 to 0, and on the other one it goes from x = 5 to 15.
  const VyrBody* const result =
      Project(Keep(MakePolyline(*factory_, {{5, 15, 10}, {15, -5, 10}})), Keep(corner.MakeShell()));
  ASSERT_TRUE(result);
  ASSERT_EQ(result->GetNbDomains(), 2);
  EXPECT_NEAR(MeasureLength(result->GetDomain(1)), 15, 1e-3);
  EXPECT_NEAR(MeasureLength(result->GetDomain(2)), 10, 1e-3);
}

// Also across seams, and where a face holds only a part of an image.
TEST_F(Projections, AreTheSameOnASurfaceThatIsCutIntoFaces) {
  // The surface as one face is the measure for the same surface in 3 by 4 patches, so no closed
  // form is needed for the samples.
  for (const SurfaceSample& sample : MakeSurfaceSamples(*factory_)) {
    SCOPED_TRACE(sample.name);
    VyrBody* const whole = Keep(MakeSurfaceBody(*factory_, sample.surface));
    VyrBody* const faces = Keep(MakeSurfaceBody(*factory_, sample.surface, 3, 4));
    // An arc of 5 radians at three heights, so that it lies below, near or above the parts of a
    // sample.
    for (const double height : {-12, 7, 31}) {
      VyrBody* const wire = Keep(MakeArcs(*factory_, AxisAt({24, -13, height}, kX, kY), 21, 0, 5));
      for (const std::optional<VyrMathDirection>& way : {std::optional<VyrMathDirection>(), std::optional(kDown)}) {
        const VyrBody *const expected = Project(wire, whole, way), *const result = Project(wire, faces, way);
        // Both must hit or both must miss. After that one check is enough before the results are
        // used.
        ASSERT_EQ(result != nullptr, expected != nullptr);
        if (!result) continue;
        EXPECT_EQ(result->GetNbDomains(), expected->GetNbDomains());
        EXPECT_NEAR(MeasureLength(result), MeasureLength(expected), 0.01);
      }
    }
  }
}

// Counts the joints between neighbouring edges of the image. The wire crosses the bend from its
// flat part to the round one, which go over into each other smoothly.
TEST_F(Projections, AreSmoothWhereTheShellIs) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrBody* const wire = Keep(MakePolyline(*factory_, {{2, 1, 20}, {14, 7, 20}}));
  const VyrBody* const result = Project(wire, bend, kDown);
  ASSERT_TRUE(result);
  int smooth = 0, sharp = 0;
  for (int i = 1; i <= result->GetNbDomains(); ++i) {
    const VyrListPtrVyrEdge edges = VyrCellsOf<VyrEdge>(result->GetDomain(i));
    // Starts with the second edge, as each joint belongs to an edge and the one before it.
    for (int k = 2; k <= edges.Size(); ++k) {
      VyrVertex* const vertex = edges[k]->GetStartVertex();
      (vertex->GetContinuity(edges[k - 1], edges[k]) == 2 ? smooth : sharp) += 1;
    }
  }
  // Exactly one joint shows that the image has two edges, and that none was split where no face
  // ends.
  EXPECT_EQ(smooth, 1);
  EXPECT_EQ(sharp, 0);
}

// Half a resolution behind an edge, where it might as well lie on that.
TEST_F(Projections, DoNotBendWhereTheyEndBehindAnEdge) {
  // The patches meet along x = 0, which the wire crosses just before its end at x = -0.0005.
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  plane->SetLimits({{-10, -10, plane}, {10, 10, plane}});
  VyrBody* const faces = Keep(MakeSurfaceBody(*factory_, plane, 2));
  const VyrMathPoint end(-0.0005, 0, 5);
  for (const double slant : {0.05, 0.17}) {
    SCOPED_TRACE(slant);
    // With a slant of 0.05 the wire passes x = 0 when only 0.0005 / 0.05 = 0.01 of its way is
    // left. The image has to keep its direction on that last bit.
    const VyrMathVector way(-slant, -1, 0);
    const VyrBody* const result = Project(Keep(MakePolyline(*factory_, {end - way * 9, end})), faces, kDown);
    ASSERT_TRUE(result);
    const auto& wire = static_cast<const VyrWire&>(*result->GetDomain(1));
    // Compares the direction at the very end of the image with that of the wire. Drawing the end
    // onto the edge would turn a piece 0.01 long noticeably.
    EXPECT_LT(wire.GetTangentAtEnd(wire.GetNbCells(), -1).GetAngleTo(way), 0.01);
  }
}

// Wherever the host stops them, by its answer or an error of its own, nothing of them is left.
TEST_F(Projections, CanBeStoppedOnTheirWay) {
  // The wire has two edges and comes down on several faces, and the point has a wire as its
  // support, so both kinds of projection are stopped.
  VyrBody* const box = Keep(kBox(*factory_));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{2, 2, 20}, {8, 3, 20}, {8, 8, 20}}));
  VyrBody* const point = Keep(MakePointBody(*factory_, {6, 5, 12}));
  // The function makes a new operator for each run. The number that comes back must be greater
  // than 4, else there would hardly be places where the run can be stopped.
  EXPECT_GT(RunWithStops(factory_, [&] { return Make(line, box); }), 4);
  EXPECT_GT(RunWithStops(factory_, [&] { return Make(point, line); }), 4);
}

// The journal learns nothing of the run before: told twice, the point would not have become its only image.
TEST_F(Projections, BeginAnewAfterAStop) {
  VyrBody* const box = Keep(kBox(*factory_));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{2, 2, 0}, {8, 2, 0}, {8, 2, -5}}));
  VyrBody* const point = Keep(MakePointBody(*factory_, {6, 5, 4}));
  // Static because the interrupt below is passed as a function without captures and has no other
  // way to reach the counter.
  static int stepsLeft;
  // The point lies inside the box and has a foot on each of the 6 faces. On the line it has one,
  // at (6, 2, 0), since the upright edge ends below its height.
  for (const auto& [support, steps, nbImages] : {std::tuple(box, 3, 6), std::tuple(line, 1, 1)}) {
    const std::unique_ptr<VyrHybProject> op = Make(point, support);
    stepsLeft = steps;
    // Counts down and stops when it finds 0, so 3 means the fourth call. After that the counter is
    // negative, and the second run of the same operator is not stopped.
    op->EnableInterrupt([](int, int) -> unsigned char { return stepsLeft-- == 0; });
    EXPECT_THROW(op->Run(), VyrKroInputError);
    const VyrBody* const result = Run(*op, {point, support});
    EXPECT_EQ(result->GetNbDomains(), nbImages);
    VyrListPtrVyrGeometry lasts;
    journal_->FindLasts(point->GetDomain(1)->GetCell(1), lasts);
    // With a single image the journal says that the point became it. With six there is no such
    // successor, and the point stays its own last state.
    EXPECT_EQ(lasts[1], nbImages == 1 ? result->GetDomain(1)->GetCell(1) : point->GetDomain(1)->GetCell(1));
  }
}

// What each option leaves of two lines over a box with two lids above it.
TEST_F(Projections, ObeyTheirOptions) {
  // Seen from the lines at z = 20 there are four layers: the lids at 15 and 12, the roof at 10 and
  // the floor at 0, at distances of 5, 8, 10 and 20.
  VyrBody* const support = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  for (const double z : {12, 15}) {
    VyrBody* const lid = Keep(MakeSheet(*factory_, {0, 0, z}, {10, 0, 0}, {0, 10, 0}));
    support->AddDomain(lid->GetDomain(1));
  }
  // The lines are 8 and 3 long and belong to one body, so each layer that is hit adds 11 to the
  // length.
  VyrBody* const lines = Keep(MakePolyline(*factory_, {{1, 2, 20}, {9, 2, 20}}));
  lines->AddDomain(Keep(MakePolyline(*factory_, {{1, 7, 20}, {4, 7, 20}}))->GetDomain(1));
  VyrBody* const point = Keep(MakePointBody(*factory_, {5, 5, 20}));
  const VyrListPtrVyrFace lower{CellAt<VyrFace>(support, {5, 5, 12})};

  // The number of points is the number of layers that an option leaves, and the length is 11 times
  // that: a limit of 8.5 leaves two and one of 10, which the roof just reaches, three. The nearest
  // image alone is an option for wires, so the point keeps all four.
  const struct {
    const char* name;
    Options set;
    double length;
    int points;
  } cases[] = {
      {"none", {}, 44, 4},
      {"distance", [](VyrHybProject& op) { op.SetMaxDistanceValue(8.5); }, 22, 2},
      {"distance exactly reached", [](VyrHybProject& op) { op.SetMaxDistanceValue(5); }, 11, 1},
      {"a longer one exactly reached", [](VyrHybProject& op) { op.SetMaxDistanceValue(10); }, 33, 3},
      {"support", [&](VyrHybProject& op) { op.SetDomainSupport(support->GetDomain(2)); }, 11, 1},
      {"faces", [&](VyrHybProject& op) { op.SetCoveredFaces(lower); }, 11, 1},
      {"nearest", [](VyrHybProject& op) { ExtensionOf(op).SetSmartContext(1); }, 11, 4},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    const VyrBody *const wires = Project(lines, support, kDown, it.set), *const points =
                                                                             Project(point, support, kDown, it.set);
    ASSERT_TRUE(wires && points);
    EXPECT_NEAR(MeasureLength(wires), it.length, 1e-6);
    EXPECT_EQ(points->GetNbDomains(), it.points);
  }
  const auto second = [&](VyrHybProject& op) { op.SetDomainToProject(lines->GetDomain(2)); };
  // The second line alone, 3 long, on all four layers.
  EXPECT_NEAR(MeasureLength(Project(lines, support, kDown, second)), 12, 1e-6);

  // What goes on within a face becomes one edge, and a line that shrinks to a point may be left out.
  VyrBody* const floor = Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {20, 0, 0}}));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{1, 2, 20}, {5, 2, 20}, {7, 2, 20}, {19, 2, 20}}));
  // The floor has an edge at x = 10. The corners of the line at 5 and 7 and this edge make four
  // edges, and with simplification one is left on each face.
  EXPECT_EQ(Project(line, floor, kDown)->GetNbCells(1), 4);
  EXPECT_EQ(Project(line, floor, kDown, [](auto& op) { op.SetSimplificationMode(1); })->GetNbCells(1), 2);
  VyrBody* const upright = Keep(MakePolyline(*factory_, {{1, 2, 20}, {1, 2, 30}}));
  // Without the option the upright line still gives a result, the point below it.
  EXPECT_TRUE(Project(upright, floor, kDown));
  for (const short level : {VyrNewestKroLevel, short{7990}}) {
    level_->SetLevel(level);
    EXPECT_FALSE(Project(upright, floor, kDown, [](auto& op) { op.SetSuppressFlattenDomainMode(-1); }));
  }
}

// Runs the same projections at four levels. What an image looks like, which way it runs and where
// it begins must not depend on the level.
TEST_F(Projections, AreTheSameForOlderModels) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  // Runs from greater to smaller x, so that an image that was turned round shows up below.
  VyrBody* const line = Keep(MakePolyline(*factory_, {{14, 7, 20}, {2, 1, 20}}));
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  VyrBody* const ring = Keep(MakePolyline(*factory_, {{2, 2, 5}, {8, 2, 5}, {8, 8, 5}, {2, 8, 5}}, true));
  VyrBody* const point = Keep(MakePointBody(*factory_, {2, 2, 20}));
  VyrBody* const around = Keep(Circle({0, 0, 1}, 6)(*factory_));
  VyrBody* const tube = Keep(kCylinder(*factory_));
  // Taken before the level is changed for the first time, as the measure for all of them.
  const double length = MeasureLength(Project(line, bend, kDown));
  for (const short level : {short{7000}, VyrKroVersionLevel_Projection_BooleanSoftware,
                            VyrKroVersionLevel_Project_Journal_LyingOn2, VyrNewestKroLevel}) {
    SCOPED_TRACE(level);
    level_->SetLevel(level);
    const VyrBody* result = Project(line, bend, kDown);
    EXPECT_NEAR(MeasureLength(result), length, 1e-3);
    for (int i = 1; i <= result->GetNbDomains(); ++i) {
      VyrVertex *start, *end;
      result->GetDomain(i)->GetExtremities(start, end);
      EXPECT_GT(start->GetMathPoint().GetX(), end->GetMathPoint().GetX()) << "runs against the line";
    }
    result = Project(ring, sheet);
    ASSERT_EQ(result->GetNbDomains(), 1);
    EXPECT_TRUE(result->GetDomain(1)->IsClosed());
    // A closed image begins below the point at which the ring begins, not at some other corner.
    EXPECT_LT(static_cast<VyrWire*>(result->GetDomain(1))->GetVertex(0)->GetMathPoint().DistanceTo({2, 2, 0}), 1e-6);
    EXPECT_EQ(Project(point, bend, kDown)->GetNbDomains(), 1);
    // Images of other parts of a wire may meet, or lie on one another.
    EXPECT_EQ(Project(line, bend)->GetNbDomains(), 3);
    // The circle is twice as wide as the tube and gives an image on the near wall and one on the
    // far wall, each once round it.
    result = Project(around, tube);
    ASSERT_EQ(result->GetNbDomains(), 2);
    for (const int i : {1, 2}) {
      EXPECT_TRUE(result->GetDomain(i)->IsClosed());
      EXPECT_NEAR(MeasureLength(result->GetDomain(i)), 6 * kPi, 1e-3);
    }
  }
}

// The lines leave the body over a joint and come back near to where they left it.
TEST_F(Projections, LeaveJoinedSheetsOverTheirEdges) {
  // The first line leaves the cylinder over its roof at z = 10, half way up. The others rise 0.03
  // above the roof of the box and come back. For the second case that leaves legs of 5 * √(1 + (1
  // / 5.03)²) = 5.1, two on the near and two on the far side.
  const struct {
    VyrBody* solid;
    std::vector<VyrMathPoint> line;
    VyrMathDirection direction;
    std::vector<double> lengths;
  } cases[] = {{MakeCylinder(*factory_, kAxis, 5, 10), {{20, 1, 5}, {20, 1.2, 15}}, {1, 0, 0}, {5.001, 5.001}},
               {MakeBox(*factory_, {0, 0, 0}, 30, 20, 10),
                {{10, 40, 5}, {11, 40, 10.03}, {12, 40, 5}},
                {0, 1, 0},
                {5.1, 5.1, 5.1, 5.1}},
               {MakeBox(*factory_, {0, 0, 0}, 30, 20, 10),
                {{10, 40, 5}, {10.3, 40, 10.03}, {10.6, 40, 5}},
                {0, 1, 0},
                {5.009, 5.009, 5.009, 5.009}}};
  for (const auto& it : cases) {
    // Each solid becomes a shell of faces that do not quite meet, so the lines leave it over a
    // joint and not over a clean edge.
    VyrBody* const joined = Keep(JoinShiftedFaces(Keep(it.solid)));
    const VyrBody* const image = Project(Keep(MakePolyline(*factory_, it.line)), joined, it.direction);
    ASSERT_TRUE(image);
    // The last two cases have four images each. In the third one the line is away from the box for
    // less than 0.004 of its width, and still the two legs must not be joined.
    ASSERT_EQ(image->GetNbDomains(), static_cast<int>(it.lengths.size()));
    for (int i = 1; i <= image->GetNbDomains(); ++i)
      EXPECT_NEAR(MeasureLength(image->GetDomain(i)), it.lengths[i - 1], 0.01);
  }
}

// An arc goes on round its centre, or straight on.
TEST_F(Projections, GoOnToTheBorder) {
  // The two ways to prolong an image, which the table passes to SetExtrapolationMode.
  constexpr short kStraight = 1, kRound = 2;
  // A third of a half circle with radius 5 about (5, 0), from 60 to 120 degrees, at height 9.
  const auto arc = [](VyrGeoFactory& f) { return MakeArcs(f, VyrMathAxis({5, 0, 9}), 5, kPi / 3, 2 * kPi / 3, 1); };
  // Going on round gives the whole half circle, 5π. Going on straight adds a tangent at either
  // end: from x = 7.5 at 60 degrees to the border at 10 it takes 2.5 / sin 60° = 5 / √3, and the
  // same on the other side. In the case with context 0 the arc keeps its own length.
  const struct {
    const char* name;
    std::function<VyrBody*(VyrGeoFactory&)> body, support;
    short mode;
    int context;
    double length, distance;
  } cases[] = {
      {"over a bend", Line({2, 2, 20}, {6, 2, 20}), MakeBend, kStraight, 1, 30 + 2.5 * kPi, 5},
      {"there already", Line({0, 2, 20}, {10, 2, 20}), kSheet, kStraight, 1, 10, 20},
      {"round", arc, kSheet, kRound, 1, 5 * kPi, 9},
      {"straight", arc, kSheet, kStraight, 2, 5 * kPi / 3 + 10 / std::sqrt(3), 9},
      {"not the nearest alone", arc, kSheet, kStraight, 0, 5 * kPi / 3, 9},
      {"nothing to go on", Line({-5, 1, 5}, {-1, 1, 5}), kSheet, kStraight, 1, 0, 0},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    VyrBody *const body = Keep(it.body(*factory_)), *const support = Keep(it.support(*factory_));
    const std::unique_ptr<VyrHybProject> op = Make(body, support, kDown);
    ExtensionOf(*op).SetSmartContext(it.context);
    op->SetExtrapolationMode(it.mode);
    const VyrBody* const result = Run(*op, {body, support});
    // A length of 0 stands for no result at all: a wire that misses the support has no image that
    // could be carried on.
    ASSERT_EQ(result != nullptr, it.length > 0);
    if (!result) continue;
    ASSERT_EQ(result->GetNbDomains(), 1);
    EXPECT_NEAR(MeasureLength(result), it.length, 1e-3);
    EXPECT_NEAR(op->GetDistance(result->GetDomain(1)), it.distance, 1e-3);
  }
}

// Sets as many options as fit the bodies, then compares the run with a replay of its record, so an
// option that is lost in the record can show up.
TEST_F(Projections, RunTheSameFromTheirRecords) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{1, 2, 20}, {9, 2, 20}}));
  VyrBody* const point = Keep(MakePointBody(*factory_, {5, 5, 20}));
  for (VyrBody* const support : {box, line}) {
    for (VyrBody* const body : {line, point}) {
      // Three pairs are left: line on box, point on box and point on line. A body cannot be its
      // own support.
      if (body == support) continue;
      const std::unique_ptr<VyrHybProject> op =
          Make(body, support, support == box ? std::optional(kDown) : std::nullopt);
      op->SetTolerance(0.01);
      // Roof and line lie within 15 of what is projected, and the floor of the box, 20 below, does
      // not.
      op->SetMaxDistanceValue(15);
      op->SetDomainToProject(body->GetDomain(1));
      if (body == line) ExtensionOf(*op).SetSmartContext(1);
      if (support == box) op->SetCoveredFaces({CellAt<VyrFace>(box, {5, 5, 10})});
      ExpectSameReplay(*op, {body, support});
    }
  }
}

// Only the projected body is marked as polyhedral, not the floor, and the image must take over the
// mark.
TEST_F(Projections, OfPolyhedralBodies) {
  VyrBody* const floor = Keep(MakeGridShell(*factory_, 3));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{1, 2, 20}, {29, 2, 20}}));
  VyrBody* const point = Keep(MakePointBody(*factory_, {5, 5, 20}));
  for (VyrBody* const body : {line, point}) {
    body->MarkPolyhedral();
    const std::unique_ptr<VyrHybProject> op = Make(body, floor, kDown);
    const VyrBody* const result = Run(*op, {body, floor});
    ASSERT_TRUE(result);
    EXPECT_TRUE(result->IsPolyhedral());
    // A point has the length 0, so the same check serves for both bodies.
    EXPECT_NEAR(MeasureLength(result), MeasureLength(body), 1e-6);
    EXPECT_NEAR(op->GetDistance(result->GetDomain(1)), 20, 1e-6);
    // Nothing lies within 5, which must give no result rather than an error. The newest level
    // comes last, so the next body is projected with that again.
    for (const short level : {short{7990}, VyrNewestKroLevel}) {
      level_->SetLevel(level);
      EXPECT_FALSE(Project(body, floor, kDown, [](auto& near) { near.SetMaxDistanceValue(5); }));
    }
  }
}

// Both edges find the foot.
TEST_F(Projections, OnTheCornerOfAWireComeFromBothEdges) {
  // The foot of the point at (5, 3, 0) falls on the vertex between both edges.
  VyrBody* const wire = Keep(MakePolyline(*factory_, {{0, 0, 0}, {5, 0, 0}, {10, 0, 0}}));
  VyrBody* const point = Keep(MakePointBody(*factory_, {5, 3, 0}));
  const VyrBody* const result = Run(*Make(point, wire), {point, wire});
  ASSERT_TRUE(result);
  VyrListPtrVyrGeometry origins;
  journal_->FindFirsts(CellsOf<VyrVertex>(result)[1], origins, 1);
  // The point itself and the two edges.
  EXPECT_EQ(origins.Size(), 3);
}

// Goes through the errors for wrong operands, for wrong values and for calls that come at the
// wrong time. One operator serves for the second half, so the order of its lines matters.
TEST_F(Projections, RefuseWhatDoesNotFit) {
  constexpr char kUnexpected[] = "TopOpIntHybOpUnexpectedOperatorInput_ERR_7550";
  constexpr char kTooLate[] = "TopOpIntHybOpInvalidRunManagement_ERR_7551";
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 20}, {10, 0, 0}, {0, 10, 0}));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{1, 2, 20}, {9, 2, 20}}));
  VyrBody* const other = Keep(MakePolyline(*factory_, {{1, 2, 20}, {9, 2, 20}}));
  // Makes nothing yet but returns a function, which GetErrorOf calls to catch what is thrown.
  const auto make = [&](VyrBody* body, VyrBody* support) { return [=, this] { Make(body, support); }; };
  EXPECT_EQ(GetErrorOf(make(line, line)), kUnexpected);
  EXPECT_EQ(GetErrorOf(make(line, other)), kUnexpected);
  EXPECT_EQ(GetErrorOf(make(sheet, box)), kUnexpected);
  // A missing body is no error: there is just no operator.
  EXPECT_FALSE(Make(nullptr, box));

  const std::unique_ptr<VyrHybProject> op = Make(line, box);
  // The limit cannot be asked for before it has been set.
  EXPECT_EQ(GetErrorOf([&] { op->GetMaxDistanceValue(); }), kTooLate);
  EXPECT_EQ(GetErrorOf([&] { op->SetCoveredFaces({}); }), kUnexpected);
  EXPECT_EQ(GetErrorOf([&] { op->SetCoveredFaces({VyrCellsOf<VyrFace>(sheet)[1]}); }),
            "TopOpInHybOpCoveredFaceNotInSupport");
  EXPECT_EQ(GetErrorOf([&] { ExtensionOf(*op).SetSmartContext(3); }), kTooLate);
  // A limit of 0 is raised to the resolution, and a second one is refused even if it is greater.
  op->SetMaxDistanceValue(0);
  EXPECT_EQ(op->GetMaxDistanceValue(), factory_->GetResolution());
  EXPECT_EQ(GetErrorOf([&] { op->SetMaxDistanceValue(5); }), kTooLate);
  // The foreign domain is taken here without an error, and the run refuses it. Passing null
  // withdraws it, after which the same operator can run.
  op->SetDomainToProject(sheet->GetDomain(1));
  EXPECT_EQ(GetErrorOf([&] { op->Run(); }), kUnexpected);
  op->SetDomainToProject(nullptr);
  // The line is 10 above the box and the limit is the resolution, so the run ends well and has no
  // result.
  EXPECT_FALSE(Run(*op, {line, box}));
  // Once a run has come to its end, neither a setting nor another run is accepted.
  EXPECT_EQ(GetErrorOf([&] { op->SetContext(POSAGE); }), kTooLate);
  EXPECT_EQ(GetErrorOf([&] { op->Run(); }), kTooLate);
}

// Lays bodies down on supports that they nearly touch, with a tolerance of 0.1: what is 0.05 away
// comes down and what is 0.2 away does not. A wire may lose the parts that find nothing below
// them.
TEST_F(Projections, LayDownWhatLiesWithinTheTolerance) {
  const auto polyline = [](std::vector<VyrMathPoint> points) {
    return [=](VyrGeoFactory& f) { return MakePolyline(f, points); };
  };
  // Over the sharp edge 5 come down on the roof and 5 on the side. Past the border 5 of 15 are
  // left, so the wire is not whole, and the entries for points expect false as well, even where
  // the point is laid down.
  const struct {
    const char* name;
    std::function<VyrBody*(VyrGeoFactory&)> body, support;
    std::vector<double> lengths;
    bool isWhole;
  } cases[] = {
      {"along an edge", Line({2, 0, 10.05}, {8, 0, 10.05}), kBox, {6}, true},
      {"over a sharp edge", polyline({{5, 5, 10.05}, {5, -0.05, 10.05}, {5, -0.05, 5}}), kBox, {10}, true},
      {"over a corner", polyline({{5, 5, 10}, {0, 0, 10}, {0, 5, 5}}), kBox, {10 * std::sqrt(2)}, true},
      {"round a bend", polyline({{5, 4, 0}, {10, 4, 0}}), MakeBend, {5}, true},
      {"round a cylinder", Circle({0, 0, 1}, 3.05), kCylinder, {6 * kPi}, true},
      {"past the border", Line({5, 5, 0}, {20, 5, 0}), kSheet, {5}, false},
      {"across a hole", Line({1, 5, 0.05}, {9, 5, 0.05}), kHoled, {2, 2}, false},
      {"through a sheet", Line({1, 5, -5}, {9, 5, 5}), kSheet, {}, false},
      {"too far away", Line({1, 5, 0.2}, {9, 5, 0.2}), kSheet, {}, false},
      {"point on a face", Point({1, 5, 0.05}), kSheet, {0}, false},
      {"point too far away", Point({1, 5, 0.2}), kSheet, {}, false},
      {"point on a line", Point({1, 0, 0.05}), Line({0, 0, 0}, {5, 0, 0}), {0}, false},
      {"point beside a line", Point({1, 0, 0.2}), Line({0, 0, 0}, {5, 0, 0}), {}, false},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    VyrBody *const body = Keep(it.body(*factory_)), *const support = Keep(it.support(*factory_));
    const std::unique_ptr<VyrHybProject> op(VyrCreateTopPoseSur(factory_, NewData(), body, support));
    op->SetTolerance(0.1);
    VyrBody* const result = Run(*op, {body, support});
    std::vector<double> lengths;
    for (int i = 1; result && i <= result->GetNbDomains(); ++i) lengths.push_back(MeasureLength(result->GetDomain(i)));
    ASSERT_EQ(lengths.size(), it.lengths.size());
    // The allowance is a little above the tolerance, since the ends of a piece may move by about
    // that much.
    for (std::size_t i = 0; i < lengths.size(); ++i) EXPECT_NEAR(lengths[i], it.lengths[i], 0.11);
    EXPECT_EQ(op->IsCompletelyLaidDown(), it.isWhole);
    if (result) {
      EXPECT_EQ(result->IsLyingOn(support), 2);
    }
  }
}

// Draws a straight line from end to end, or from one fixed cell to the next.
class Straightener : public VyrSimplifyParallelTool {
public:
  using VyrSimplifyParallelTool::VyrSimplifyParallelTool;

  // There is no work for this call, as Simplify does all of it at once. It returns 1 so that the
  // caller goes on.
  int RunOperator() override { return 1; }
  // Keeps the two ends and the fixed vertices of the first domain and draws one straight edge
  // between each two of them. The greatest distance of an old vertex from its new edge goes out as
  // the deformation, by which the caller can decide whether to take the wire. SetReport has to
  // come first, since the journal is written to.
  VyrBody* Simplify(VyrBody* wire, VyrBody*, VyrListPtrVyrCell* fixed, double, double, const double*,
                    double& deformation, VyrListPtrVyrEdge*, VyrListPtrVyrVertex*, VyrListPtrVyrVertex*) override {
    const auto* const old = static_cast<const VyrWire*>(wire->GetDomain(1));
    std::vector<VyrMathPoint> points;
    std::vector<VyrListPtrVyrGeometry> replaced;
    for (int i = 0; i <= old->GetNbCells(); ++i) {
      VyrVertex* const vertex = old->GetVertex(i);
      // Each vertex that is kept opens a new list of replaced edges. That of the last vertex stays
      // empty, as no edge follows it.
      if (i == 0 || i == old->GetNbCells() || fixed->Locate(vertex)) {
        points.push_back(vertex->GetMathPoint());
        replaced.emplace_back();
      }
      // Vertices count from 0 and edges from 1, so edge i + 1 is the one that begins at vertex i.
      // For a zigzag of three edges without fixed cells the first list gets all three.
      if (i < old->GetNbCells()) replaced.back().Append(old->GetCell(i + 1));
    }
    // Walks along the old vertices with the new edge that belongs to them. The index moves on when
    // a kept vertex is reached, but not past the last edge, which the test on at + 2 sees to.
    for (int i = 0, at = 0; i <= old->GetNbCells(); ++i) {
      const VyrMathPoint place = old->GetVertex(i)->GetMathPoint();
      if (place == points[at + 1] && at + 2 < int(points.size())) ++at;
      deformation = std::max(deformation, VyrMathLine(points[at], points[at + 1]).DistanceTo(place));
    }
    VyrBody* const made = MakePolyline(*wire->GetFactory(), points);
    for (int i = 1; i <= made->GetNbCells(1); ++i) {
      // Without this the images could not be traced back to the edges of the wire that was given.
      journal_->ReportModification(replaced[i - 1], {made->GetDomain(1)->GetCell(i)});
    }
    return made;
  }
  void SetReport(VyrKroJournalList* journal) override { journal_ = journal; }
  // Hands over a new tool that the caller gets to own. It starts without a journal and needs a
  // SetReport of its own.
  void Transfer(VyrSimplifyParallelTool*& kept) override { kept = new Straightener(GetFactory(), GetTopData()); }
  void GetReport(VyrKroJournalList*& journal) override { journal = journal_; }

private:
  // Belongs to the caller, and the tool never deletes it.
  VyrKroJournalList* journal_ = nullptr;
};

// A zigzag of three edges becomes straight where the tolerance allows it, before it is projected or after. What goes on
// from its end is one wire with it.
TEST_F(Projections, SmoothTheirWires) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, -10}, 10, 10, 10));
  // The inner corners are 0.2 off the straight line from (1, 5) to (9, 5). So a tolerance of 0.1
  // keeps the zigzag and one of 0.3 lets it be drawn straight.
  VyrBody* const zigzag = Keep(MakePolyline(*factory_, {{1, 5, 5}, {4, 5.2, 5}, {6, 4.8, 5}, {9, 5, 5}}));
  // A second domain that starts where the zigzag ends. The tool above looks at one domain, and the
  // result must still be a single wire.
  zigzag->AddDomain(Keep(MakePolyline(*factory_, {{9, 5, 5}, {8, 8, 5}}))->GetDomain(1));
  Straightener tool(factory_, &data_);
  for (VyrBody* const support : {sheet, box}) {
    for (const int cleanIn3D : {0, 1}) {
      for (const double tolerance : {0.1, 0.3}) {
        const std::unique_ptr<VyrHybProject> op = Make(zigzag, support, kDown);
        // As a host does that knows the interface only.
        const auto itf = VyrRef<VyrKroVirtualItf>::Adopt(
            VyrKroItfProtectedServices::QueryInterface(op.get(), IID_VyrIKroHybProject, VyrKroItfLeavesObject));
        // The tool is set through the interface and its parameters through the operator, and both
        // must reach the same run.
        SetSimplifyTool(static_cast<VyrIKroHybProject*>(itf.get()), &tool);
        SetSimplifyToolParameters(op.get(), tolerance, 1, cleanIn3D);
        // The roof of the box is 5 below the wire and its floor 15, so the box gives one image, as
        // the sheet does.
        op->SetMaxDistanceValue(6);
        const VyrBody* const result = Run(*op, {zigzag, support});
        ASSERT_TRUE(result);
        ASSERT_EQ(result->GetNbDomains(), 1);
        // The zigzag has 3 edges or 1, and the second wire adds one more. As the two are joined in
        // a vertex there is one vertex more than edges.
        EXPECT_EQ(result->GetNbCells(1), tolerance < 0.2 ? 4 : 2);
        EXPECT_EQ(result->GetNbCells(0), tolerance < 0.2 ? 5 : 3);
        EXPECT_NEAR(op->GetDistance(result->GetDomain(1)), 5, 1e-6);
        VyrListPtrVyrGeometry origins;
        journal_->FindFirsts(result->GetDomain(1)->GetCell(1), origins, 1);
        // The straight edge stands for all three edges of the zigzag and has to name each of them,
        // whether it was drawn before the projection or after.
        for (int i = 1; i <= (tolerance < 0.2 ? 1 : 3); ++i) {
          EXPECT_TRUE(origins.Locate(zigzag->GetDomain(1)->GetCell(i)));
        }
      }
    }
  }
  // Smoothing is asked for on an operator that got no tool, and the run refuses it.
  const std::unique_ptr<VyrHybProject> op = Make(zigzag, sheet);
  op->SetNewSmoothing(1);
  EXPECT_EQ(GetErrorOf([&] { op->Run(); }), "TopOpIntHybOpUnexpectedOperatorInput_ERR_7550") << "there is no tool";
}

}  // namespace
