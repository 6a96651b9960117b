// Parallels of wires with corners, through the operator that hosts use.
#include "BodyMeasures.h"
#include "CellsTest.h"
#include "CorneredParallelsTest.h"
#include "MovedBody.h"
#include "PatchBody.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "VyrCircle.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrKroJournalList.h"
#include "VyrLine.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrMathPlane.h"
#include "VyrMathTransformation.h"
#include "VyrNurbsCurve.h"
#include "VyrNurbsSurface.h"
#include "VyrPlane.h"
#include "VyrRemoveLocated.h"

namespace {

// Two rooms of 10 with a passage between them.
const std::vector<VyrMathPoint> kRooms{{0, 0, 0},   {10, 0, 0},  {10, 4, 0}, {14, 4, 0}, {14, 0, 0},  {24, 0, 0},
                                       {24, 10, 0}, {14, 10, 0}, {14, 6, 0}, {10, 6, 0}, {10, 10, 0}, {0, 10, 0}};

// A closed polygon in the plane z = 0, its corners rounded but for one, if any.
VyrBody* MakeRounded(VyrGeoFactory& factory, const std::vector<VyrMathPoint>& corners, double radius, int sharp = -1) {
  const int count = static_cast<int>(corners.size());
  VyrListPtrVyrCurve curves;
  std::vector<VyrMathPoint> ends;
  for (int i = 0; i <= count; ++i) {
    const VyrMathPoint corner = corners[i % count];
    VyrMathVector in = corner - corners[(i + count - 1) % count], out = corners[(i + 1) % count] - corner;
    in.Normalize();
    out.Normalize();
    const double turn = i % count == sharp ? 0 : std::acos(in * out);
    const VyrMathPoint start = corner - radius * std::tan(turn / 2) * in;
    if (i > 0) curves.Append(factory.CreateLine(ends.back(), start));
    ends.push_back(corner + radius * std::tan(turn / 2) * out);
    if (i == count || turn == 0) continue;
    VyrMathVector inwards = out - (out * in) * in;
    inwards.Normalize();
    curves.Append(factory.CreateCircle(VyrMathPlane(start + radius * inwards, -1 * inwards, in), radius, 0, turn));
  }
  return MakeWireBody(factory, curves);
}

}  // namespace

TEST_F(CorneredParallels, InAPlane) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-50, -50, 0}, {100, 0, 0}, {0, 100, 0}));
  VyrBody* const angle = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}}));
  VyrBody* const square = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}}, true));
  VyrBody* const rooms = Keep(MakePolyline(*factory_, kRooms, true));
  VyrBody* const smooth = Keep(MakeRounded(*factory_, kRooms, 0.8));
  VyrBody* const drop = Keep(MakeRounded(*factory_, kRooms, 0.8, 0));
  // The arcs around two opposite ends of the passage cross in its middle.
  const double parted = 56 - 4 * 1.8 + 4 * 2.3 * std::asin(1.8 / 2.3);
  // A line, a bend of radius 2 to the left, and a corner to the right.
  const VyrListPtrVyrCurve curves{
      factory_->CreateLine(VyrMathPoint(-10, 0, 0), VyrMathPoint(0, 0, 0)),
      factory_->CreateCircle(VyrMathPlane({0, 2, 0}, {1, 0, 0}, {0, 1, 0}), 2, -VyrPIBY2, 0),
      factory_->CreateLine(VyrMathPoint(2, 2, 0), VyrMathPoint(12, 2, 0))};
  VyrBody* const bend = Keep(MakeWireBody(*factory_, curves));
  const double beyond = 10 - std::sqrt(8) + 2 + 3 * std::acos(1 / 3.) + 10;
  // There and back.
  VyrBody* const line = Keep(MakePolyline(*factory_, {{0, 0, 0}, {5, 0, 0}, {10, 0, 0}}));
  VyrBody* const thick = Keep(factory_->CreateBody());
  VyrWire* const loop = thick->CreateWire();
  for (const int i : {1, 2}) loop->AddCell(line->GetDomain(1)->GetCell(i), 1);
  for (const int i : {2, 1}) loop->AddCell(line->GetDomain(1)->GetCell(i), -1);
  thick->AddDomain(loop, 3);
  VyrBody* const single = Keep(factory_->CreateBody());
  VyrWire* const pair = single->CreateWire();
  for (const short sense : {1, -1}) pair->AddCell(line->GetDomain(1)->GetCell(1), sense);
  single->AddDomain(pair, 3);
  // Both pass their own start.
  VyrBody* const six = Keep(MakePolyline(*factory_, {{12, 20, 0}, {28, 20, 0}, {28, 8, 0}, {11, 8, 0}, {11, 32, 0}}));
  VyrBody* const hook = Keep(
      MakeWireBody(*factory_, {factory_->CreateCircle(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 1, 0}), 5, 0, 1.5 * VyrPI),
                               factory_->CreateLine(VyrMathPoint(0, -5, 0), VyrMathPoint(20, -5, 0))}));
  VyrBody* const zigzag =
      Keep(MakePolyline(*factory_, {{-8, 29, 0}, {-35, -35, 0}, {43, 38, 0}, {-11, 13, 0}, {25, 24, 0}}));
  VyrBody* const crook = Keep(MakeWireBody(
      *factory_, {factory_->CreateLine(VyrMathPoint(-28, 18, 0), VyrMathPoint(44, 18, 0)),
                  factory_->CreateLine(VyrMathPoint(44, 18, 0), VyrMathPoint(44, -17, 0)),
                  factory_->CreateLine(VyrMathPoint(44, -17, 0), VyrMathPoint(28.5, -17, 0)),
                  factory_->CreateLine(VyrMathPoint(28.5, -17, 0), VyrMathPoint(28.5, 12, 0)),
                  factory_->CreateCircle(VyrMathPlane({31.5, 12, 0}, {-1, 0, 0}, {0, 1, 0}), 3, 0, VyrPI)}));
  // Its end comes near the middle of its own first line.
  VyrBody* const coil =
      Keep(MakePolyline(*factory_, {{-28, 18, 0}, {44, 18, 0}, {44, -17, 0}, {32, -17, 0}, {32, 15, 0}}));
  VyrBody* const narrow = Keep(
      MakePolyline(*factory_, {{43, -26, 0}, {-18, 2, 0}, {-9, -27, 0}, {37, -40, 0}, {40, -29, 0}, {15, -20, 0}}));
  // Beside its end only a short line keeps its distance from the start.
  VyrBody* const knot =
      Keep(MakePolyline(*factory_, {{0, 0, 0}, {0, -20, 0}, {-8, -20, 0}, {-8, -12, 0}, {4, -12, 0}, {4, 3.2, 0}}));
  // One of its sharp corners reaches out past the line beside another part.
  VyrBody* const bow = Keep(MakePolyline(
      *factory_, {{-26, -8, 0}, {-35, -21, 0}, {-7, -19, 0}, {-16, 7, 0}, {-28, -4, 0}, {-31, -23, 0}, {-18, -17, 0}}));
  const struct {
    const char* what;
    VyrBody* wire;
    double distance;
    short side;
    int kind, nbWires;
    double length;
  } cases[] = {{"outside an angle, sharp", angle, 2, -1, VyrExtrapolTangency, 1, 24},
               {"outside an angle, round", angle, 2, -1, VyrExtrapolCorner, 1, 20 + VyrPI},
               {"inside an angle, sharp", angle, 2, 1, VyrExtrapolTangency, 1, 16},
               {"inside an angle, round", angle, 2, 1, VyrExtrapolCorner, 1, 16},
               {"outside a square, sharp", square, 2, -1, VyrExtrapolTangency, 1, 56},
               {"outside a square, round", square, 2, -1, VyrExtrapolCorner, 1, 40 + 4 * VyrPI},
               {"inside a square, sharp", square, 2, 1, VyrExtrapolTangency, 1, 24},
               {"two rooms, sharp", rooms, 1.5, 1, VyrExtrapolTangency, 2, 56},
               {"two rooms and their passage, round", rooms, 0.5, 1, VyrExtrapolCorner, 1, 76 + VyrPI},
               {"too far inside, round", square, 6, 1, VyrExtrapolCorner, 0, 0},
               {"too far inside, sharp", square, 6, 1, VyrExtrapolTangency, 0, 0},
               {"two rooms, round", rooms, 1.5, 1, VyrExtrapolCorner, 2, 52 + 6 * std::asin(1 / 1.5)},
               {"two rooms without a corner", smooth, 1.5, 1, VyrExtrapolCorner, 2, parted},
               {"two rooms with one corner, round", drop, 1.5, 1, VyrExtrapolCorner, 2, parted},
               {"two rooms with one corner, sharp", drop, 1.5, 1, VyrExtrapolTangency, 2, parted},
               {"at the centre of a bend, sharp", bend, 2, 1, VyrExtrapolTangency, 1, 24},
               {"at the centre of a bend, round", bend, 2, 1, VyrExtrapolCorner, 1, 20 + VyrPI},
               {"beyond the centre, sharp", bend, 3, 1, VyrExtrapolTangency, 1, 24},
               {"beyond the centre, round", bend, 3, 1, VyrExtrapolCorner, 1, beyond},
               {"round a line, round", thick, 2, 1, VyrExtrapolThickWireCorner, 1, 20 + 4 * VyrPI},
               {"round a line, straight", thick, 2, -1, VyrExtrapolThickWireStraight, 1, 28},
               {"round one edge, straight", single, 2, 1, VyrExtrapolThickWireStraight, 1, 18},
               {"outside a six", six, 3, 1, VyrExtrapolTangency, 1, 85},
               {"inside a six", six, 3, -1, VyrExtrapolTangency, 2, 43},
               {"inside a hook", hook, 3, 1, VyrExtrapolCorner, 2, 3 * VyrPI + 20 - 2 * std::sqrt(5)},
               {"inside a crook", crook, 2, -1, VyrExtrapolTangency, 2, 133.5 + VyrPI},
               {"beside a zigzag", zigzag, 2, 1, VyrExtrapolCorner, 3, 162.33973},
               {"inside a coil", coil, 2, -1, VyrExtrapolTangency, 2, 139 - 2 * std::sqrt(3)},
               {"outside a bow", bow, 3, -1, VyrExtrapolTangency, 1, 126.78625},
               {"outside a knot", knot, 3, 1, VyrExtrapolCorner, 2, 29.2 - std::sqrt(8) + 4.5 * VyrPI},
               {"beside lines with hardly room between them", narrow, 2, 1, VyrExtrapolCorner, 2, 163.75318}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    VyrBody* const result = Offset(one.wire, sheet, one.distance, one.side, one.kind);
    ASSERT_EQ(result != nullptr, one.nbWires > 0);
    if (!result) continue;
    EXPECT_EQ(result->GetNbDomains(), one.nbWires);
    EXPECT_NEAR(MeasureLength(result), one.length, 1e-4);
  }
}

// Up the slope the line begins beyond the part of the wire that runs beside the fold.
TEST_F(CorneredParallels, OfAWireThatCrossesItselfBesideAFold) {
  const VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {-40, -40, 0}, {50, 0, 0}, {0, 80, 0})),
                                 Keep(MakeSheet(*factory_, {10, -40, 0}, {32, 0, 24}, {0, 80, 0}))};
  VyrBody* const wire =
      Keep(MakePolyline(*factory_, {{9, -15, 0}, {9, 15, 0}, {-5, 15, 0}, {-5, 0, 0}, {10, 0, 0}, {26, 0, 12}}));
  VyrBody* const result = Offset(wire, Join(sheets, 0.01), 3, 1, VyrExtrapolCorner);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetNbDomains(), 3);
  EXPECT_NEAR(MeasureLength(result), 12 + 34 + 20.8 - std::sqrt(8.64), 1e-3);
}

// Arcs projected on a freeform surface have many pieces, each of whose parallels is hardly longer than a point.
TEST_F(CorneredParallels, ShortlyBeforeTheCentresOfRoundings) {
  VyrBody* const sheet = Keep(MakeSurfaceBody(*factory_, MakeWavySurface(*factory_, 1, 100, 0)));
  VyrBody* const above = Keep(MakeRounded(*factory_, {{20, 20, 2}, {30, 20, 2}, {30, 30, 2}, {20, 30, 2}}, 2));
  VyrBody* const result = Offset(ProjectDown(above, sheet), sheet, 1.99, 1, VyrExtrapolTangency);
  ASSERT_TRUE(result);
  EXPECT_NEAR(MeasureLength(result), 24 + 0.02 * VyrPI, 2e-3);
}

// On one face the round corner is one arc, whichever way it lies.
TEST_F(CorneredParallels, RoundATurnedAngle) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-50, -50, 0}, {100, 0, 0}, {0, 100, 0}));
  for (int i = 0; i < 8; ++i) {
    SCOPED_TRACE(i);
    const VyrMathVector along(std::cos(0.8 * i), std::sin(0.8 * i), 0), aside(-along.GetY(), along.GetX(), 0);
    const VyrMathPoint corner(1, 2, 0);
    VyrBody* const angle = Keep(MakePolyline(*factory_, {corner - 10 * along, corner, corner + 10 * aside}));
    VyrBody* const result = Offset(angle, sheet, 2, -1, VyrExtrapolCorner);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbCells(1), 3);
    EXPECT_NEAR(MeasureLength(result), 20 + VyrPI, 1e-4);
  }
}

// The extension at the sharp corner runs along a wall's parallel, or ends where the wire passes again.
TEST_F(CorneredParallels, BesideWallsOnOneLine) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-50, -50, 0}, {100, 0, 0}, {0, 100, 0}));
  VyrBody* const rooms = Keep(MakeRounded(*factory_, kRooms, 0.8, 2));
  for (const double distance : {2.8, 2.9, 3.0}) {
    SCOPED_TRACE(distance);
    VyrBody* const result = Offset(rooms, sheet, distance, 1, VyrExtrapolTangency);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 2);
    const double radius = distance + 0.8;
    EXPECT_NEAR(MeasureLength(result), 80 - 16 * distance - 3.6 + 2 * radius * std::asin(1.8 / radius), 1e-4);
  }
}

// Two wide places and a waist. Inwards the parallel crosses itself between them; outwards it turns back beside the
// waist, which bends more than the parallel is far.
TEST_F(CorneredParallels, OfSmoothSplines) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-50, -50, 0}, {100, 0, 0}, {0, 100, 0}));
  const std::vector<VyrMathPoint> right{{14, 2, 0},  {18, 2, 0},  {24, -6, 0}, {36, -6, 0},
                                        {36, 14, 0}, {24, 14, 0}, {18, 6, 0},  {14, 6, 0}};
  std::vector<VyrMathPoint> left, all = right;
  for (const VyrMathPoint& pole : right) left.emplace_back(28 - pole.GetX(), 8 - pole.GetY(), 0);
  all.insert(all.end(), left.begin() + 1, left.end());
  const auto makeSpline = [&](const std::vector<VyrMathPoint>& poles) {
    const int last = static_cast<int>(poles.size()) - 3;
    VyrRawColldouble knots;
    VyrRawCollint multiplicities;
    for (int i = 0; i <= last; ++i) {
      knots.Append(i);
      multiplicities.Append(i == 0 || i == last ? 4 : 1);
    }
    return factory_->CreateNurbsCurve(3, knots, multiplicities, poles);
  };
  VyrBody* const one = Keep(MakeWireBody(*factory_, {makeSpline(all)}));
  VyrBody* const two = Keep(MakeWireBody(*factory_, {makeSpline(right), makeSpline(left)}));
  for (const short side : {1, -1}) {
    SCOPED_TRACE(side);
    VyrBody* const result = Offset(side == 1 ? one : two, sheet, side == 1 ? 3 : 9, side, VyrExtrapolCorner);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), side == 1 ? 2 : 1);
  }
}

// The arc's own parallel is a point, from which both extensions run along each other.
TEST_F(CorneredParallels, BesideADentAsDeepAsTheDistance) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-20, -20, 0}, {40, 0, 0}, {0, 40, 0}));
  VyrBody* const dented =
      Keep(MakeWireBody(*factory_, {factory_->CreateLine(VyrMathPoint(-10, 0, 0), VyrMathPoint(-1, 0, 0)),
                                    factory_->CreateCircle(VyrMathPlane({}, {1, 0, 0}, {0, 1, 0}), 1, VyrPI, Vyr2PI),
                                    factory_->CreateLine(VyrMathPoint(1, 0, 0), VyrMathPoint(10, 0, 0))}));
  VyrBody* const result = Offset(dented, sheet, 1, 1, VyrExtrapolTangency);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetNbDomains(), 1);
  EXPECT_NEAR(MeasureLength(result), 20, 1e-4);
}

// Beyond the arc's centre both extensions cross where its parallel, which runs back, is none.
TEST_F(CorneredParallels, BesideAShallowDent) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-20, -20, 0}, {40, 0, 0}, {0, 40, 0}));
  const VyrMathPlane above({0, std::sqrt(3), 0}, {1, 0, 0}, {0, 1, 0});
  VyrBody* const dented =
      Keep(MakeWireBody(*factory_, {factory_->CreateLine(VyrMathPoint(-10, 0, 0), VyrMathPoint(-1, 0, 0)),
                                    factory_->CreateCircle(above, 2, -2 * VyrPI / 3, -VyrPI / 3),
                                    factory_->CreateLine(VyrMathPoint(1, 0, 0), VyrMathPoint(10, 0, 0))}));
  VyrBody* const result = Offset(dented, sheet, 3, 1, VyrExtrapolTangency);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetNbDomains(), 1);
  // The extensions leave y = 3 at 30 degrees, that far from the middle.
  const double aside = 3 * std::sqrt(3) - 5;
  EXPECT_NEAR(MeasureLength(result), 20 + 2 * aside * (2 / std::sqrt(3) - 1), 1e-4);
}

// What is left of one that has turned inside out is none.
TEST_F(CorneredParallels, InsideAnOvalBeyondItsMiddle) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-20, -20, 0}, {40, 0, 0}, {0, 40, 0}));
  const auto makeHalf = [&](double x, double y) {
    constexpr double kRound = 0.5523;
    std::vector<VyrMathPoint> poles;
    for (const auto& [a, b] : std::initializer_list<std::pair<double, double>>{
             {1, 0}, {1, kRound}, {kRound, 1}, {0, 1}, {-kRound, 1}, {-1, kRound}, {-1, 0}}) {
      poles.emplace_back(a * x, b * y, 0);
    }
    return factory_->CreateNurbsCurve(3, {0, 1, 2}, {4, 3, 4}, poles);
  };
  VyrBody* const oval = Keep(MakeWireBody(*factory_, {makeHalf(8, 3), makeHalf(-8, -3)}));
  EXPECT_TRUE(Offset(oval, sheet, 2.5, 1, VyrExtrapolTangency));
  for (const double distance : {5, 7}) EXPECT_FALSE(Offset(oval, sheet, distance, 1, VyrExtrapolTangency));
}

// Where the sheet ends before the corner is closed, or before the parallel gets there, it ends, too.
TEST_F(CorneredParallels, AtTheBorder) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {20, 0, 0}, {0, 20, 0}));
  VyrBody* const roof = Keep(MakePolyline(*factory_, {{3, 10, 0}, {10, 17, 0}, {17, 10, 0}}));
  VyrBody* const diamond = Keep(MakePolyline(*factory_, {{3, 10, 0}, {10, 3, 0}, {17, 10, 0}, {10, 17, 0}}, true));
  VyrBody* const hook = Keep(MakePolyline(*factory_, {{5, 10, 0}, {18, 10, 0}, {18, 16, 0}}));
  // The second line has no parallel on the sheet, only what leads there from the tip.
  VyrBody* const bow = Keep(MakePolyline(*factory_, {{10, 16, 0}, {10, 4, 0}, {12, 2.5, 0}}));
  // The parallels of both lines would cross beyond the border.
  VyrBody* const bay = Keep(MakePolyline(*factory_, {{17.986, 3.3386, 0}, {15, 6, 0}, {9, 14, 0}}));
  // Only the sides of its notch have parallels on the sheet. These cross in the notch, not at the other corners.
  VyrBody* const dart = Keep(MakePolyline(*factory_, {{19, 8, 0}, {19.5, 19.5, 0}, {8, 19, 0}, {16, 16, 0}}, true));
  // Its sides have no parallel on the sheet, its corners have.
  VyrBody* const square = Keep(MakePolyline(*factory_, {{8, 8, 0}, {12, 8, 0}, {12, 12, 0}, {8, 12, 0}}, true));
  // The circle about the corner of the hook runs into the hole, far from its arc.
  PatchBody punched(*factory_);
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  punched.AddFace(plane, {punched.MakePolygon(plane, {{0, 0}, {20, 0}, {20, 20}, {0, 20}}),
                          punched.MakePolygon(plane, {{13, 11}, {13, 13}, {16, 13}, {16, 11}})});
  VyrBody* const withHole = Keep(punched.MakeShell());
  // One side ends in the hole, the other one turns at the tip and ends there, too.
  PatchBody pierced(*factory_);
  pierced.AddFace(plane, {pierced.MakePolygon(plane, {{0, 0}, {20, 0}, {20, 20}, {0, 20}}),
                          pierced.MakePolygon(plane, {{6, 8}, {6, 10}, {11, 10}, {11, 8}})});
  VyrBody* const beforeTip = Keep(pierced.MakeShell());
  VyrBody* const elbow = Keep(MakePolyline(*factory_, {{0, 12, 0}, {10, 12, 0}, {10, 20, 0}}));
  // Two holes part the way to the tip.
  PatchBody holed(*factory_);
  holed.AddFace(plane, {holed.MakePolygon(plane, {{0, 0}, {20, 0}, {20, 20}, {0, 20}}),
                        holed.MakePolygon(plane, {{11, 5}, {11, 7}, {12, 7}, {12, 5}}),
                        holed.MakePolygon(plane, {{13.5, 5}, {13.5, 7}, {14.5, 7}, {14.5, 5}})});
  VyrBody* const withHoles = Keep(holed.MakeShell());
  // The guide goes on where the sides of the notch would.
  PatchBody notched(*factory_);
  notched.AddFace(plane, {notched.MakePolygon(plane, {{10, 0}, {20, 0}, {20, 20}, {0, 20}, {0, 10}, {10, 10}})});
  VyrBody* const withNotch = Keep(notched.MakeShell());
  VyrBody* const fromNotch = Keep(MakePolyline(*factory_, {{10, 20, 0}, {10, 10, 0}, {20, 10, 0}}));
  const double beside = std::sqrt(73) - 3 * 5 / 11.0 + 3 * (VyrPIBY2 - std::atan(3 / 8.0) + std::asin(1 / 3.0));
  const double side = 7 * std::sqrt(2), arc = 3.2 * (VyrPIBY2 - 2 * std::acos(3 / 3.2)),
               beyond = 2 * (13 * std::sqrt(2) - 9);
  const struct {
    VyrBody* wire;
    double distance;
    int kind, nbWires;
    double length;
    VyrBody* shell = nullptr;
  } cases[] = {{roof, 3.2, VyrExtrapolCorner, 2, 2 * side + arc},
               {diamond, 3.2, VyrExtrapolCorner, 4, 4 * (side + arc)},
               {roof, 4.5, VyrExtrapolCorner, 2, beyond},
               {roof, 4.5, VyrExtrapolTangency, 2, beyond},
               {roof, 3.2, VyrExtrapolTangency, 2, 2 * (10 * std::sqrt(2) - 3.2)},
               {diamond, 3.2, VyrExtrapolTangency, 4, 4 * (13 * std::sqrt(2) - 6.4)},
               {hook, 4, VyrExtrapolTangency, 1, 15},
               {bow, 6, VyrExtrapolTangency, 1, 15 + 1 / 0.6},
               {dart, 3, VyrExtrapolCorner, 1, 2 * beside},
               {bay, 7, VyrExtrapolTangency, 1, 9},
               {hook, 4, VyrExtrapolCorner, 1, 13 + 4 * VyrPI / 6},
               {hook, 4, VyrExtrapolCorner, 1, 13 + 4 * VyrPI / 6, withHole},
               {elbow, 3, VyrExtrapolTangency, 2, 6 + 11 + 2, beforeTip},
               {elbow, 6, VyrExtrapolTangency, 3, 16 + 14 - 2, withHoles},
               {fromNotch, 4, VyrExtrapolCorner, 2, 20, withNotch},
               {fromNotch, 4, VyrExtrapolTangency, 2, 20, withNotch},
               {square, 10, VyrExtrapolCorner, 4, 40 * (std::asin(0.8) - std::asin(0.6))}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.distance);
    VyrBody* const shell = one.shell ? one.shell : sheet;
    VyrBody* const result = Offset(one.wire, shell, one.distance, one.wire == roof ? 1 : -1, one.kind);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), one.nbWires);
    EXPECT_NEAR(MeasureLength(result), one.length, 1e-3);
  }
}

// An inset turns inside out when its guide is narrower than the distance. Where the border has cut one of its sides
// away no other side cuts the rest.
TEST_F(CorneredParallels, InsideAThinGuideAtTheBorder) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {100, 0, 0}, {0, 80, 0}));
  VyrBody* const thin =
      Keep(MakePolyline(*factory_, {{5.3, 36.9, 0}, {5.1, 60.7, 0}, {5, 48.9, 0}, {5.1, 28.2, 0}}, true));
  for (const int kind : {VyrExtrapolCorner, VyrExtrapolTangency}) {
    EXPECT_TRUE(Offset(thin, sheet, 0.05, 1, kind));
    for (const double distance : {0.3, 6.0, 12.0}) EXPECT_FALSE(Offset(thin, sheet, distance, 1, kind)) << distance;
  }
  // Twice as wide as the distance. In its bends is room for arcs, but not for sharp corners.
  VyrBody* const clamp = Keep(MakePolyline(
      *factory_, {{5, 5, 0}, {23, 5, 0}, {23, 18, 0}, {17, 18, 0}, {17, 11, 0}, {11, 11, 0}, {11, 18, 0}, {5, 18, 0}},
      true));
  EXPECT_FALSE(Offset(clamp, sheet, 3, 1, VyrExtrapolTangency));
}

// What is left of an inset between the wire and the border lies on its own side of the wire.
TEST_F(CorneredParallels, InsideAGuideFromTheBorderToTheBorder) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {100, 0, 0}, {0, 80, 0}));
  VyrBody* const guide = Keep(MakePolyline(*factory_, {{0, 20, 0}, {7, 20, 0}, {7, 25, 0}, {0, 25, 0}}));
  for (const int kind : {VyrExtrapolCorner, VyrExtrapolTangency}) {
    VyrBody* const inset = Offset(guide, sheet, 2, 1, kind);
    ASSERT_TRUE(inset);
    EXPECT_NEAR(MeasureLength(inset), 11, 1e-6);
    for (const double distance : {3, 6, 8}) EXPECT_FALSE(Offset(guide, sheet, distance, 1, kind)) << distance;
  }
}

// Corners go over smooth and sharp edges, and the border may cut their circle.
TEST_F(CorneredParallels, OverSeveralFaces) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, {}, 20, 20, 20)));
  VyrBody* const sphere = Keep(MakeFreeShells(MakeSphere(*factory_, {}, 10)));
  VyrBody* const nearBend = Keep(MakePolyline(*factory_, {{2, 5, 0}, {8, 5, 0}, {8, 2, 0}}));
  VyrBody* const aslant = Keep(MakePolyline(*factory_, {{2, 3, 0}, {8, 3, 0}, {7, 1, 0}}));
  VyrBody* const overEdge = Keep(MakePolyline(*factory_, {{5, 5, 20}, {20, 5, 20}, {20, 15, 5}}));
  const VyrListPtrVyrCurve arcs{
      factory_->CreateCircle(VyrMathPlane({}, {1, 0, 0}, {0, 1, 0}), 10, 0, 1),
      factory_->CreateCircle(VyrMathPlane({}, {std::cos(1), std::sin(1), 0}, {0, 0, 1}), 10, 0, 1)};
  VyrBody* const onSphere = Keep(MakeWireBody(*factory_, arcs));
  const struct {
    const char* what;
    VyrBody *wire, *shell;
    double distance;
    short side;
    int kind, nbEdges;
  } cases[] = {{"over a smooth edge, round", nearBend, bend, 2.5, -1, VyrExtrapolCorner, 4},
               {"over a smooth edge, sharp", nearBend, bend, 2.5, -1, VyrExtrapolTangency, 5},
               {"beside the border, round", aslant, bend, 4, -1, VyrExtrapolCorner, 4},
               {"beside the border, sharp", aslant, bend, 4, -1, VyrExtrapolTangency, 5},
               {"over a sharp edge, round", overEdge, box, 2, 1, VyrExtrapolCorner, 3},
               {"over a sharp edge, sharp", overEdge, box, 2, 1, VyrExtrapolTangency, 4},
               {"on a sphere, round", onSphere, sphere, 2, 1, VyrExtrapolCorner, 3},
               {"on a sphere, sharp", onSphere, sphere, 2, 1, VyrExtrapolTangency, 4}};
  for (const short level : {short{7990}, VyrNewestKroLevel}) {
    for (const auto& one : cases) {
      SCOPED_TRACE(testing::Message() << one.what << " at level " << level);
      level_->SetLevel(level);
      VyrBody* const result = Offset(one.wire, one.shell, one.distance, one.side, one.kind);
      ASSERT_TRUE(result);
      EXPECT_EQ(result->GetNbDomains(), 1);
      EXPECT_EQ(CellsOf<VyrEdge>(result).Size(), one.nbEdges);
    }
  }
}

// The arc starts on the edge between two faces, and ends at the border of one of them.
TEST_F(CorneredParallels, FromAnInnerEdge) {
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  plane->SetLimits({VyrSurParam(0, 0, plane), VyrSurParam(100, 80, plane)});
  PatchBody parts(*factory_);
  parts.AddPatches(plane, 1, 2);
  VyrBody* const guide = Keep(MakePolyline(*factory_, {{10, 40, 0}, {20, 40, 0}, {20, 10, 0}}));
  VyrBody* const result = Offset(guide, Keep(parts.MakeShell()), 50, 1, VyrExtrapolCorner);
  ASSERT_TRUE(result);
  EXPECT_NEAR(MeasureLength(result), 30 + 50 * std::asin(0.8), 1e-4);
}

// On the face in front of both the parallel makes half a turn: from below the floor up to the wall.
TEST_F(CorneredParallels, AtTheFootOfAWall) {
  PatchBody parts(*factory_);
  VyrPlane* const planes[] = {factory_->CreatePlane(VyrMathPlane({}, {1, 0, 0}, {0, 1, 0})),
                              factory_->CreatePlane(VyrMathPlane({}, {0, 1, 0}, {0, 0, 1})),
                              factory_->CreatePlane(VyrMathPlane({}, {1, 0, 0}, {0, 0, 1}))};
  for (const int i : {0, 1}) parts.AddFace(planes[i], {parts.MakePolygon(planes[i], {{0, 0}, {9, 0}, {9, 9}, {0, 9}})});
  parts.AddFace(planes[2], {parts.MakePolygon(planes[2], {{-9, -9}, {9, -9}, {9, 0}, {0, 0}, {0, 9}, {-9, 9}})});
  VyrBody* const guide = Keep(MakePolyline(*factory_, {{0, 9, 0}, {0, 0, 0}, {9, 0, 0}}));
  VyrBody* const result = Offset(guide, Keep(parts.MakeShell()), 2, -1, VyrExtrapolCorner);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetNbDomains(), 1);
  EXPECT_NEAR(MeasureLength(result), 18 + 2 * VyrPI, 1e-4);
}

// Hosts may do without a configuration. Then, too, nothing stays behind an acute corner, and a wire that is nearly
// straight where it crosses an edge of the shell has its parallel in one piece.
TEST_F(CorneredParallels, WithoutAConfiguration) {
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane({}, {1, 0, 0}, {0, 1, 0}));
  plane->SetLimits({VyrSurParam(0, 0, plane), VyrSurParam(100, 100, plane)});
  VyrBody* const squares = Keep(MakeSurfaceBody(*factory_, plane, 2, 2));
  VyrBody* const acute = Keep(MakePolyline(*factory_, {{25, 83, 0}, {52, 43, 0}, {6, 61, 0}}));
  VyrBody* const flat = Keep(MakePolyline(*factory_, {{30, 39.998, 0}, {50, 40, 0}, {70, 40.004, 0}}));
  data_.SetSoftwareConfiguration(nullptr);
  for (VyrBody* const wire : {acute, flat}) {
    SCOPED_TRACE(wire == acute ? "acute" : "flat");
    VyrBody* const result = Offset(wire, squares, wire == acute ? 11 : 6, wire == acute ? -1 : 1, VyrExtrapolTangency);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 1);
  }
}

// The extensions of both pieces lie within the resolution of each other.
TEST_F(CorneredParallels, OfANearlyStraightGuideSquareToAnEdge) {
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane({}, {1, 0, 0}, {0, 1, 0}));
  plane->SetLimits({VyrSurParam(0, 0, plane), VyrSurParam(100, 100, plane)});
  VyrBody* const squares = Keep(MakeSurfaceBody(*factory_, plane, 2, 2));
  VyrBody* const guide = Keep(MakePolyline(*factory_, {{30, 39.99646, 0}, {50, 40, 0}, {70, 39.99966, 0}}));
  VyrBody* const result = Offset(guide, squares, 5.52095, 1, VyrExtrapolTangency);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetNbDomains(), 1);
  EXPECT_NEAR(MeasureLength(result), 40, 0.003);
}

// Each piece goes on as straight as it came: y = -2 - x / 10 and x = 13 + y / 10.
TEST_F(CorneredParallels, WithADistanceThatGrows) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-50, -50, 0}, {100, 0, 0}, {0, 100, 0}));
  VyrBody* const angle = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}}));
  VyrBody* const result = Offset(angle, sheet, 2, -1, VyrExtrapolTangency, 4);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetNbDomains(), 1);
  const double x = 12.8 / 1.01, y = -2 - x / 10;
  EXPECT_NEAR(MeasureLength(result), (x + 10 - y) * std::sqrt(1.01), 1e-4);
  // Round, the corner is 3 away.
  VyrBody* const round = Offset(angle, sheet, 2, -1, VyrExtrapolCorner, 4);
  ASSERT_TRUE(round);
  EXPECT_EQ(round->GetNbDomains(), 1);
  EXPECT_NEAR(MeasureLength(round), 2 * std::hypot(10, 1) + 3 * VyrPIBY2, 1e-3);
  // Inside a flat corner the pieces end short of each other.
  VyrBody* const flat = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}, {20, 1, 0}}));
  for (const int kind : {VyrExtrapolTangency, VyrExtrapolCorner}) {
    VyrBody* const inside = Offset(flat, sheet, 3, 1, kind, 1);
    ASSERT_TRUE(inside);
    EXPECT_EQ(inside->GetNbDomains(), 1);
    EXPECT_NEAR(MeasureLength(inside), 19.950616, 1e-4);
  }
}

// The first line is shorter than the parallel is far. Of the second one's parallel that part stays which is far enough
// from both; where the distance grows old models tell of the end that lies too near.
TEST_F(CorneredParallels, BesideAShortLine) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {20, 0, 0}, {0, 20, 0}));
  VyrBody* const angle = Keep(MakePolyline(*factory_, {{5, 5, 0}, {8, 5, 0}, {8, 10, 0}}));
  for (const short level : {VyrNewestKroLevel, short{7990}}) {
    level_->SetLevel(level);
    VyrBody* const result = Offset(angle, sheet, 4, 1, VyrExtrapolTangency);
    ASSERT_TRUE(result);
    EXPECT_NEAR(MeasureLength(result), 5 - std::sqrt(15), 1e-4);
  }
  try {
    Offset(angle, sheet, 4, 1, VyrExtrapolTangency, 4.1);
    ADD_FAILURE() << "no error";
  } catch (const VyrTopOpInError& error) {
    EXPECT_STREQ(error.GetMsgId(), "TopOpInParallelExtInMatter_ERR_6306");
    VyrRemoveLocated(error);
  }
}

// A block stands on the seam of a boss: there the border of half its wall has two edges on one line.
TEST_F(CorneredParallels, OfTheBorderOfAFace) {
  VyrBody* part = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 60, 40, 20)));
  part = Cut(part, MakeCylinder(*factory_, VyrMathAxis({10, 10, 18}), 3, 12), NEGATIVE_NEGATIVE_SIDE);
  part = Cut(part, MakeBox(*factory_, {10, 10, 19}, 4, 4, 9), NEGATIVE_NEGATIVE_SIDE);
  VyrBody* const inset = Offset(GetBorder(part, {10, 7, 25}), part, 0.5, 1, VyrExtrapolCorner);
  ASSERT_TRUE(inset);
  EXPECT_NEAR(MeasureLength(inset), 2 * 9 + 2 * 3 * (VyrPI - 4 * std::asin(0.25 / 3)), 1e-4);
}

// Where a block or a boss stands over a slot, the parallel of its foot goes down into the slot and up below the
// overhang, also at a few resolutions.
TEST_F(CorneredParallels, OfAFootOverASlot) {
  for (const double s : {1.0, 0.005}) {
    VyrBody* const slotted =
        Cut(Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 60 * s, 40 * s, 20 * s))),
            MakeBox(*factory_, {20 * s, -s, 10 * s}, 4 * s, 42 * s, 20 * s), NEGATIVE_POSITIVE_SIDE);

    VyrBody* const withBlock =
        Cut(slotted, MakeBox(*factory_, {18 * s, 20 * s, 20 * s}, 9 * s, 7 * s, 8 * s), NEGATIVE_NEGATIVE_SIDE);
    const VyrMathVector x(9 * s, 0, 0), z(0, 0, 8 * s);
    const VyrMathPoint corner(18 * s, 20 * s, 20 * s);
    VyrBody* const front = Keep(MakePolyline(*factory_, {corner, corner + x, corner + x + z, corner + z}, true));
    VyrBody* const around = Offset(front, withBlock, 0.5 * s, 1, VyrExtrapolCorner);
    ASSERT_TRUE(around);
    EXPECT_NEAR(MeasureLength(around), (34 + 2 * VyrPI) * s, 1e-4);

    const VyrMathPoint centre(21 * s, 20 * s, 20 * s);
    VyrBody* const withBoss =
        Cut(slotted, MakeCylinder(*factory_, VyrMathAxis(centre), 6 * s, 9 * s), NEGATIVE_NEGATIVE_SIDE);
    VyrBody* const foot = Keep(MakeWireBody(
        *factory_, {factory_->CreateCircle(VyrMathPlane(centre, {1, 0, 0}, {0, 1, 0}), 6 * s, 0, Vyr2PI)}));
    for (const short side : {1, -1}) {
      VyrBody* const beside = Offset(foot, withBoss, 0.5 * s, side, VyrExtrapolCorner);
      ASSERT_TRUE(beside);
      EXPECT_EQ(beside->GetNbDomains(), 1);
      EXPECT_TRUE(beside->GetDomain(1)->IsClosed());
    }
  }
}

// The slot bends just where the parallel comes down into it: it passes a vertex. On the wall behind that, it is half an
// ellipse, and ends below the overhang farther on.
TEST_F(CorneredParallels, ThroughAVertexOfASlotThatBends) {
  constexpr double kDistance = 0.5;
  VyrBody* const plate = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 60, 40, 20)));
  VyrBody* const slotted = Cut(plate, MakeBox(*factory_, {20, -1, 10}, 4, 42, 20), NEGATIVE_POSITIVE_SIDE);
  for (const double turn : {0.2, 0.5}) {
    const VyrMathLine bend({20, 20 - kDistance, 10}, VyrMathVector(0, 0, 1));
    VyrBody* const straight = Keep(MakeBox(*factory_, {20, 19 - kDistance, 10}, 3, 40, 20));
    VyrBody* part = Cut(slotted, MakeMoved(straight, VyrMathTransformation(turn, bend)), NEGATIVE_POSITIVE_SIDE);
    part = Cut(part, MakeBox(*factory_, {18, 20, 20}, 9, 7, 8), NEGATIVE_NEGATIVE_SIDE);
    VyrBody* const front =
        Keep(MakePolyline(*factory_, {{18, 20, 20}, {27, 20, 20}, {27, 20, 28}, {18, 20, 28}}, true));
    VyrBody* const around = Offset(front, part, kDistance, 1, VyrExtrapolCorner);
    ASSERT_TRUE(around);
    const double bent = 2 * kDistance / std::cos(turn) * std::comp_ellint_2(std::sin(turn));
    EXPECT_NEAR(MeasureLength(around), 34 + 3 * VyrPI * kDistance + bent + 2 * kDistance * std::tan(turn), 1e-4);
  }
}

// Above the plate a groove is a tunnel through the boss. About the corners of its wall no arc keeps the distance from
// the sides, which lead on below the boss.
TEST_F(CorneredParallels, OfATunnelThroughABoss) {
  VyrBody* part = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 60, 40, 20)));
  part = Cut(part, MakeCylinder(*factory_, VyrMathAxis({50, 20, 20}), 6, 10), NEGATIVE_NEGATIVE_SIDE);
  const VyrMathAxis along({-1, 20, 20}, {0, 1, 0}, {0, 0, 1}, {1, 0, 0});
  part = Cut(part, MakeCylinder(*factory_, along, 3, 70), NEGATIVE_POSITIVE_SIDE);
  VyrBody* const wall = GetBorder(part, {50, 20, 23});
  for (const short side : {1, -1}) EXPECT_TRUE(Offset(wall, part, 0.5, side, VyrExtrapolCorner));
}

// Up the wall of a pin and across its lid: on the round rim the lines before and behind a corner do not meet straight
// on. Where an arc about the corner leads over the lid, both its ends go straight on instead.
TEST_F(CorneredParallels, OnARoundRim) {
  VyrBody* const pin = Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis(), 20, 40)));
  const double y = std::sqrt(20. * 20 - 6 * 6);
  VyrBody* const section = Keep(MakePolyline(*factory_, {{6, y, 0}, {6, y, 40}, {6, -y, 40}, {6, -y, 0}}, true));
  const double turn = std::asin(6. / 20) - std::asin(2.5 / 20);
  for (const short side : {1, -1}) {
    VyrBody* const sharp = Offset(section, pin, 5, side, VyrExtrapolTangency);
    VyrBody* const round = Offset(section, pin, 5, side, VyrExtrapolCorner);
    ASSERT_TRUE(sharp && round);
    const double longer = side > 0 ? 4 * 5 * (2 * std::tan(turn / 2) - turn) : 0;
    EXPECT_NEAR(MeasureLength(sharp), MeasureLength(round) + longer, 1e-4);
  }
}

// Down into a pocket and out of it again, which is narrower than the distance. In space the lines beside a corner come
// nearer to what lies behind the next one.
TEST_F(CorneredParallels, OverAPocketNarrowerThanTheDistance) {
  VyrBody* const plate = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, -80}, 200, 200, 80)));
  VyrBody* const part = Cut(plate, MakeBox(*factory_, {90, 78, -18}, 20, 44, 40), NEGATIVE_POSITIVE_SIDE);
  const VyrMathVector way(-10, 9, 0), down(0, 0, -18);
  const VyrMathPoint middle(100, 100, 0);
  VyrBody* const line = Keep(MakePolyline(*factory_, {middle - way * 5, middle - way, middle - way + down,
                                                      middle + way + down, middle + way, middle + way * 5}));
  for (const int kind : {VyrExtrapolTangency, VyrExtrapolCorner}) {
    for (const short side : {1, -1}) {
      VyrBody* const result = Offset(line, part, 21, side, kind);
      ASSERT_TRUE(result);
      EXPECT_EQ(result->GetNbDomains(), 1);
    }
  }
}

// A block stands half over a groove. At the end of its overhang the outline of its wall turns back on itself.
TEST_F(CorneredParallels, AskForRoundOnesWhereNoLinesMeet) {
  VyrBody* part = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 60, 40, 20)));
  const VyrMathAxis along({-1, 10, 20}, {0, 1, 0}, {0, 0, 1}, {1, 0, 0});
  part = Cut(part, MakeCylinder(*factory_, along, 4, 70), NEGATIVE_POSITIVE_SIDE);
  part = Cut(part, MakeBox(*factory_, {20, 10, 20}, 6, 6, 8), NEGATIVE_NEGATIVE_SIDE);
  VyrBody* const wall = GetBorder(part, {20, 13, 24});
  for (const short side : {1, -1}) EXPECT_TRUE(Offset(wall, part, 0.5, side, VyrExtrapolCorner));
  std::string reason;
  for (const short side : {1, -1}) {
    try {
      Offset(wall, part, 0.5, side, VyrExtrapolTangency);
    } catch (const VyrTopOpInError& error) {
      reason += error.what();
    }
  }
  EXPECT_NE(reason.find("round corners"), std::string::npos) << reason;
}

// Where a boss hangs over a groove: the lines along both edges of its underside cross at both corners.
TEST_F(CorneredParallels, InsideAnUndersideOfTwoEdges) {
  VyrBody* part = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 60, 40, 20)));
  const VyrMathAxis along({-1, 10, 20}, {0, 1, 0}, {0, 0, 1}, {1, 0, 0});
  part = Cut(part, MakeCylinder(*factory_, along, 6, 70), NEGATIVE_POSITIVE_SIDE);
  part = Cut(part, MakeCylinder(*factory_, VyrMathAxis({20, 20, 20}), 7, 10), NEGATIVE_NEGATIVE_SIDE);
  VyrBody* const underside = GetBorder(part, {20, 14.5, 20});
  const double half = std::sqrt(6.8 * 6.8 - 4.2 * 4.2);
  for (const int kind : {VyrExtrapolTangency, VyrExtrapolCorner}) {
    VyrBody* const inset = Offset(underside, part, 0.2, 1, kind);
    ASSERT_TRUE(inset);
    EXPECT_NEAR(MeasureLength(inset), 2 * half + 2 * 6.8 * std::asin(half / 6.8), 1e-3);
  }
}

// Of the foot of a block's wall a short part lies over a pocket, and a boss stands in the corner beside it.
TEST_F(CorneredParallels, PastABossBesideAPocket) {
  VyrBody* part = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 60, 40, 20)));
  part = Cut(part, MakeCylinder(*factory_, VyrMathAxis({40, 20, 10}), 6, 20), NEGATIVE_POSITIVE_SIDE);
  part = Cut(part, MakeBox(*factory_, {30, 10, 20}, 6, 6, 8), NEGATIVE_NEGATIVE_SIDE);
  part = Cut(part, MakeCylinder(*factory_, VyrMathAxis({30, 20, 20}), 7, 10), NEGATIVE_NEGATIVE_SIDE);
  VyrBody* const wall = GetBorder(part, {36, 13, 24});
  for (const short side : {1, -1}) {
    VyrBody* const result = Offset(wall, part, 0.5, side, VyrExtrapolCorner);
    ASSERT_TRUE(result);
    EXPECT_TRUE(result->GetDomain(1)->IsClosed());
  }
}
