#include <array>

#include "BodyMeasures.h"
#include "Cutting.h"
#include "GeodesicInitialPath.h"
#include "HybridTest.h"
#include "JoinedSheets.h"
#include "PatchBody.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrHybTrim.h"
#include "VyrKroJournalInfo.h"
#include "VyrKroJournalItem.h"
#include "VyrNurbsSurface.h"
#include "VyrPCircle.h"
#include "VyrPlane.h"
#include "VyrSurLimits.h"
#include "VyrSurface.h"
#include "VyrTopGeodesicPtPtCx8.h"
#include "WavySheets.h"

namespace {

class PointToPointGeodesics : public HybridTest {
protected:
  using Operator = std::unique_ptr<VyrTopGeodesicPtPt>;

  VyrBody* Point(const VyrMathPoint& at) { return Keep(MakePointBody(*factory_, at)); }
  Operator Make(VyrBody* shell, const VyrMathPoint& from, const VyrMathPoint& to) {
    return Operator(VyrCreateTopGeodesicPtPt(factory_, NewData(), Point(from), Point(to), shell));
  }
  static double GetLength(VyrTopGeodesicPtPt& op) {
    VyrMathVector direction;
    double length = 0;
    int fromEnd = 0;
    op.GetParam(direction, length, fromEnd);
    return length;
  }

  // The length of a sound line on the shell from one point to the other.
  double Join(VyrBody* shell, const VyrMathPoint& from, const VyrMathPoint& to) {
    const Operator op = Make(shell, from, to);
    EXPECT_EQ(op->Run(), 0);
    VyrBody* const line = op->GetResult();
    if (!line) return -1;
    EXPECT_EQ(FindFaults(Keep(line)), "");
    EXPECT_EQ(line->IsLyingOn(shell), 2);
    VyrVertex* ends[2];
    line->GetDomain(1)->GetExtremities(ends[0], ends[1]);
    EXPECT_LT(ends[0]->GetMathPoint().DistanceTo(from), 1e-3);
    EXPECT_LT(ends[1]->GetMathPoint().DistanceTo(to), 1e-3);
    EXPECT_NEAR(GetLength(*op), MeasureLength(line), 1e-6);
    return MeasureLength(line);
  }
  // The free-form top of a bonnet over poles of these heights, 100 wide, and the wall below its border x = 0.
  VyrBody* MakeBonnet(const std::array<std::array<double, 4>, 4>& heights) {
    constexpr double kSide = 100;
    std::vector<VyrMathPoint> top, wall;
    for (int v = 0; v < 4; ++v) {
      for (int u = 0; u < 4; ++u) top.emplace_back(kSide * u / 3, kSide * v / 3, heights[u][v]);
    }
    for (const int up : {0, 1}) {
      for (int v = 0; v < 4; ++v) wall.emplace_back(0, kSide * v / 3, up * heights[0][v]);
    }
    const VyrRawColldouble knots{0, 1};
    const VyrRawCollint cubic{4, 4}, linear{2, 2};
    PatchBody parts(*factory_);
    parts.AddPatches(factory_->CreateNurbsSurface(3, knots, cubic, 3, knots, cubic, top), 1, 1);
    parts.AddPatches(factory_->CreateNurbsSurface(3, knots, cubic, 1, knots, linear, wall), 1, 1);
    return Keep(parts.MakeShell());
  }
  std::string GetErrorBetween(VyrBody* shell, const VyrMathPoint& from, const VyrMathPoint& to) {
    const Operator op = Make(shell, from, to);
    return GetErrorOf([&] { op->Run(); });
  }
};

// Length of a chain of points on z = f(x, y) that contracts until it lies still: the shortest way.
double Contract(double (*f)(double, double), const VyrMathPoint& from, const VyrMathPoint& to) {
  const int count = 64;
  std::vector<VyrMathPoint> chain;
  const auto at = [&](double x, double y) { return VyrMathPoint(x, y, f(x, y)); };
  for (int i = 0; i <= count; ++i) {
    const VyrMathPoint straight = from + (to - from) * (i / double(count));
    chain.push_back(at(straight.GetX(), straight.GetY()));
  }
  for (int pass = 0; pass < 4000; ++pass) {
    for (int i = 1; i < count; ++i) {
      // Foot of the middle between the neighbours.
      VyrMathPoint& point = chain[i];
      const double x = point.GetX(), y = point.GetY(), h = 1e-5;
      const VyrMathVector off = chain[i - 1] + (chain[i + 1] - chain[i - 1]) / 2 - point;
      const VyrMathVector du = (at(x + h, y) - at(x - h, y)) / (2 * h), dv = (at(x, y + h) - at(x, y - h)) / (2 * h);
      const double uu = du * du, uv = du * dv, vv = dv * dv, size = uu * vv - uv * uv;
      point = at(x + (off * du * vv - off * dv * uv) / size, y + (off * dv * uu - off * du * uv) / size);
    }
  }
  double length = 0;
  for (int i = 1; i <= count; ++i) length += chain[i - 1].DistanceTo(chain[i]);
  return length;
}

TEST_F(PointToPointGeodesics, AreStraightOnUnrolledShells) {
  VyrBody* const pipe = Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis(), 10, 30)));
  VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10)));
  VyrBody* const ball = Keep(MakeFreeShells(MakeSphere(*factory_, VyrMathAxis(), 10)));
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrBody* const straw = Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis(), 0.1, 0.4)));
  VyrBody* const tube =
      Keep(MakeSurfaceBody(*factory_, factory_->CreateCylinder(VyrMathAxis(), 30, 0, Vyr2PI, 0, 100), 2));
  const auto onTube = [](double angle, double z) {
    return VyrMathPoint(30 * std::cos(angle), 30 * std::sin(angle), z);
  };
  // A low cone; places by their distance from where its apex would be.
  const double steep = 0.6;
  VyrBody* const cone =
      Keep(MakeSurfaceBody(*factory_, factory_->CreateCone({}, 15 * std::sin(steep), steep, 0, Vyr2PI, 0, 26), 2));
  const auto onCone = [&](double far, double angle) {
    const double radius = far * std::sin(steep);
    return VyrMathPoint(radius * std::cos(angle), radius * std::sin(angle), (far - 15) * std::cos(steep));
  };
  const auto uniteWithFloor = [&](VyrBody* tool) {
    VyrBody* const floor = Keep(MakeFreeShells(MakeBox(*factory_, {-30, -20, -20}, 60, 40, 20)));
    const std::unique_ptr<VyrHybTrim> unite(VyrCreateTopTrimShell(factory_, &data_, floor, Keep(MakeFreeShells(tool)),
                                                                  NEGATIVE_NEGATIVE_SIDE, NO_EXTRAPOLATION));
    unite->Run();
    return Keep(unite->GetResult());
  };
  VyrBody* const boss = uniteWithFloor(MakeBox(*factory_, {-4, -3, -5}, 8, 6, 13));
  const double radius = 3.62049496;
  VyrBody* const pin = uniteWithFloor(MakeCylinder(*factory_, VyrMathAxis({0, 0, -5}), radius, 13));
  // Where a line comes to that follows the foot up to an angle and then goes straight on.
  const auto behindPin = [&](double angle) {
    const VyrMathVector out(std::cos(angle), std::sin(angle), 0);
    return VyrMathO + out * radius + (VyrMathVector(0, 0, 1) ^ out) * 3;
  };
  // As bodies from elsewhere come: the foot is one edge.
  PatchBody parts(*factory_);
  VyrPlane* const floor = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  parts.AddFace(floor, {parts.MakePolygon(floor, {{-30, -20}, {30, -20}, {30, 20}, {-30, 20}}),
                        {{factory_->CreatePCircle(floor, {0, 0, floor}, radius, 0, Vyr2PI), -1}}});
  parts.AddPatches(factory_->CreateCylinder(VyrMathAxis(), radius, 0, Vyr2PI, 0, 8), 1, 1);
  VyrBody* const ringed = Keep(parts.MakeShell());
  // At this size the edge between its halves stands off its apex by rounding.
  const double size = 1.9999661731470877;
  VyrBody* const peak = Keep(MakeFreeShells(MakeCone(*factory_, VyrMathAxis(), 5 * size, 12 * size)));
  const struct {
    VyrBody* shell;
    VyrMathPoint from, to;
    double length;
  } cases[] = {
      {peak, {0, 0, 12 * size}, {5 * size, 0, 0}, 13 * size},
      {boss, {-4, -12, 0}, {-4, 12, 0}, 24},  // along its foot: the upright section holds a side of it
      // Through corners: down one edge and straight out, and along two edges. A shorter way would bend at its foot.
      {boss, {4, -3, 8}, {4, -12, 0}, 17},
      {boss, {4, -3, 8}, {4, 12, 0}, 23},
      {boss, {4, 0, 5}, {-12, 10, 0}, std::hypot(19, 12)},  // round its side, where sections lead over it
      // It nearly passes the pin by: 13.71164 over the floor, then evenly up and round.
      {pin, {10.5974474, 11.6924889, 0}, {-0.4905670, -3.5871057, 3.3428509}, 20.64015},
      {pin, {3.0725139, -20, 0}, {0.4865641, 3.5876509, 0.9177170}, 25.28026},  // the same, from farther off
      // What lies behind the pin is reached along its foot, and straight on from there.
      {pin, {radius, 0, 0}, behindPin(1.5), radius * 1.5 + 3},
      {ringed, {radius, 0, 0}, behindPin(1.5), radius * 1.5 + 3},
      {ringed, {radius * std::cos(0.3), -radius * std::sin(0.3), 0}, behindPin(1.2), radius * 1.5 + 3},
      // Sections leave the cone on one side of it, where the way is longer.
      {cone, onCone(38, 1), onCone(40, 1 + 0.95 * VyrPI),
       std::sqrt(38 * 38 + 40 * 40 - 2 * 38 * 40 * std::cos(0.95 * VyrPI * std::sin(steep)))},
      {pipe, {10, 0, 10}, {0, 10, 20}, 18.6209},
      {pipe, {10, 0, 10}, {10, 0, 25}, 15},
      {straw, {0.1, 0, 0.1}, {0, 0.1, 0.2}, std::hypot(0.05 * VyrPI, 0.1)},
      {box, {2, 3, 10}, {10, 4, 5}, std::hypot(13, 1)},
      {bend, {10, 1, 0}, {15, 7, 10}, std::hypot(2.5 * VyrPI + 5, 6)},  // from an edge
      {tube, onTube(0, 30), onTube(2.967, 50), std::hypot(89.01, 20)},  // the section has a vertex there
      // The section that stands square on the tube at the start leads the longer way round.
      {tube, onTube(0, 40), onTube(0.8 * VyrPI, 90), std::hypot(24 * VyrPI, 50)},
      {tube, onTube(0, 60), onTube(0.95 * VyrPI, 80), std::hypot(28.5 * VyrPI, 20)},
      {ball, {10, 0, 0}, {0, 6, 8}, 5 * VyrPI},
      {ball, {0, 6, 8}, {0, -6, -8}, 10 * VyrPI},
      // The section of the start leads off the side.
      {bend, {5, 0.8, 0}, {13, 7.2, 15}, std::hypot(5 + 2.5 * VyrPI + 10 + 2, 6.4)},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.length);
    EXPECT_NEAR(Join(test.shell, test.from, test.to), test.length, 1e-4);
    EXPECT_NEAR(Join(test.shell, test.to, test.from), test.length, 1e-4);
  }
}

// Sections of a ring lead far round it.
TEST_F(PointToPointGeodesics, RunTheSameWayRoundARingThereAndBack) {
  VyrBody* const ring = Keep(MakeFreeShells(MakeTorus(*factory_, VyrMathAxis(), 17, 2)));
  const auto at = [](double round, double across) {
    const double radius = 17 + 2 * std::cos(across);
    return VyrMathPoint(radius * std::cos(round), radius * std::sin(round), 2 * std::sin(across));
  };
  for (const double across : {-1.4, 0.0}) {
    const double there = Join(ring, at(0.2, 3), at(1.2, across));
    EXPECT_NEAR(there, Join(ring, at(1.2, across), at(0.2, 3)), 1e-3);
    EXPECT_LT(there, 15.1 + 2 * 3.3);  // along the inner side, then across
  }
}

// Shots that are turned little by little end in a line of 30.62. The length is that of a chain of points pulled tight.
TEST_F(PointToPointGeodesics, AreTheShortestOneRoundAThinRing) {
  VyrBody* const ring = Keep(MakeFreeShells(MakeTorus(*factory_, VyrMathAxis(), 10, 2)));
  const auto at = [](double round, double across) {
    const double u = round * VyrPI / 180, v = across * VyrPI / 180, radius = 10 + 2 * std::cos(v);
    return VyrMathPoint(radius * std::cos(u), radius * std::sin(u), 2 * std::sin(v));
  };
  EXPECT_NEAR(Join(ring, at(40, 90), at(210, 250)), 25.497, 0.005);
}

TEST_F(PointToPointGeodesics, AreTheShortestWayOverFreeForms) {
  const auto saddle = [](double x, double y) { return (x * x - y * y) / 20; };
  VyrBody* const sheet = Keep(MakeSaddle(*factory_, 10, 10));
  // Over several faces, from their common corner, from the border.
  for (const auto& [x, y] : {std::pair(-7.0, -5.0), {0.0, 0.0}, {-10.0, 4.0}}) {
    const VyrMathPoint from(x, y, saddle(x, y)), to(8, 3, saddle(8, 3));
    EXPECT_NEAR(Join(sheet, from, to), Contract(saddle, from, to), 1e-3);
  }
}

// One leads over the top of a bonnet, another one straight over the wall below its border, which bulges up.
TEST_F(PointToPointGeodesics, AreTheShortestOneFromACorner) {
  VyrBody* const bonnet = MakeBonnet({{{42, 42, 54, 42}, {34, 38, 42, 34}, {46, 30, 30, 50}, {46, 50, 42, 42}}});
  const VyrMathPoint from(0, 0, 42), to(0, 100, 42);
  EXPECT_NEAR(Join(bonnet, from, to), 100, 1e-4);
  EXPECT_NEAR(Join(bonnet, to, from), 100, 1e-4);
  level_->SetLevel(31050);  // older models keep the line over the top
  EXPECT_GT(Join(bonnet, from, to), 100.5);
}

// Each line that is tried takes a few objects of the factory: here they once were 45,000.
TEST_F(PointToPointGeodesics, AreRefusedBeforeLongWhereAllLinesLeaveTheShell) {
  VyrBody* const bonnet = MakeBonnet({{{54, 38, 54, 38}, {34, 46, 50, 34}, {42, 46, 46, 42}, {42, 46, 30, 30}}});
  const auto countObjects = [&] { return Point({})->GetTag(); };
  const unsigned before = countObjects();
  EXPECT_EQ(GetErrorBetween(bonnet, {0, 0, 54}, {0, 100, 38}), "TopOpInLineGeodesicPtPt_ERR_7100");
  EXPECT_LT(countObjects() - before, 15000);
}

TEST_F(PointToPointGeodesics, CrossTheGapsOfAJoinedPanel) {
  const double gap = 0.05;
  VyrListPtrVyrBody sheets = MakeWavySheets(*factory_, 2, 10, gap);
  const auto getPlace = [&](int sheet, double u, double v) {
    const VyrSurface* const patch = CellsOf<VyrFace>(sheets[sheet])[1]->GetSurface();
    return patch->EvalPoint(patch->GetLimits().GetParam(u, v));
  };
  const VyrMathPoint from = getPlace(1, 0.16, 0.3), to = getPlace(2, 0.75, 0.5);  // at a slant over the joined edge
  for (VyrBody* const sheet : sheets) Keep(sheet);
  VyrBody* const panel = Keep(JoinSheets(sheets, 2 * gap));
  // Also from where it is joined.
  for (const double v : {0.2, 0.9}) {
    const VyrMathPoint onGap = getPlace(2, 0, v);
    const Operator line = Make(panel, onGap, to);
    line->Run();
    ASSERT_TRUE(Keep(line->GetResult()));
    EXPECT_NEAR(GetLength(*line), onGap.DistanceTo(to), 2 * gap);
  }

  const Operator op = Make(panel, from, to);
  double crossed = 0;
  auto& shooting = static_cast<VyrTopGeodesicPtPtCx8&>(*op);
  shooting.SetMeasureCrossedGaps(1);
  shooting.SetCrossedGaps(&crossed);
  op->Run();
  ASSERT_TRUE(Keep(op->GetResult()));
  EXPECT_NEAR(GetLength(*op), from.DistanceTo(to), 2 * gap);
  EXPECT_NEAR(crossed, gap, gap / 5);  // its width on the way
}

// Between four joined sheets: where a line leaves the gap at a flat angle, and where it comes to its other side.
TEST_F(PointToPointGeodesics, BeginAndEndInGaps) {
  const double gap = 0.05, next = 10 + gap;
  VyrListPtrVyrBody sheets;
  for (const double x : {0.0, next}) {
    for (const double y : {0.0, next}) sheets.Append(Keep(MakeSheet(*factory_, {x, y, 0}, {10, 0, 0}, {0, 10, 0})));
  }
  VyrBody* const panel = Keep(JoinSheets(sheets, 2 * gap));
  const VyrMathPoint lines[][2] = {{{10, 2, 0}, {10.14, 9, 0}},
                                   {{next, 3, 0}, {9.8, 9, 0}},
                                   {{next, 0, 0}, {0, next, 0}},
                                   {{next, 0, 0}, {10, 4, 0}}};
  for (const auto& [from, to] : lines) {
    SCOPED_TRACE(from.DistanceTo(to));
    const Operator op = Make(panel, from, to);
    op->Run();
    VyrBody* const line = Keep(op->GetResult());
    ASSERT_TRUE(line);
    VyrVertex* ends[2];
    line->GetDomain(1)->GetExtremities(ends[0], ends[1]);
    EXPECT_LT(ends[0]->GetMathPoint().DistanceTo(from), 2 * gap);
    EXPECT_LT(ends[1]->GetMathPoint().DistanceTo(to), 2 * gap);
    EXPECT_NEAR(MeasureLength(line), from.DistanceTo(to), 2 * gap);
  }
}

TEST_F(PointToPointGeodesics, DoNotFollowABorder) {
  VyrBody* const sheet = Keep(MakeHoledSheet(*factory_, 40, 30, 5));
  const double length = 20 + 5 * VyrPI;
  const Operator op = Make(sheet, {5, 15, 0}, {35, 15, 0});
  EXPECT_EQ(GetErrorOf([&] { op->Run(); }), "TopOpInLineGeodesicPtPt_ERR_7100");
  EXPECT_FALSE(op->GetResult());
  EXPECT_NEAR(GetLength(*op), length, 1e-6);

  VyrBody *const from = Point({5, 15, 0}), *const to = Point({35, 15, 0});
  const VyrGeodesicPtPtRun run{factory_, &data_, sheet, factory_->GetResolution()};
  data_.SetJournal(nullptr);
  const VyrPathThroughBoundary found = CompleteIntersectionByBoundary(run, {from, from}, {to, to});
  for (VyrBody* const body : {found.path, found.targetPoint, found.boundaryWire, found.secondPiece}) Keep(body);
  ASSERT_TRUE(found.path);
  EXPECT_NEAR(MeasureLength(found.path), length, 1e-6);
  EXPECT_LT(GetFirstWire(found.path)->GetVertex(0)->GetMathPoint().DistanceTo({5, 15, 0}), 1e-6);
}

// A quarter of a pipe, 10 wide, with two square holes in the way of both plane sections. The line passes between them.
TEST_F(PointToPointGeodesics, PassBetweenHoles) {
  const struct {
    double height;
    struct {
      double along, up, size;
    } holes[2];
  } cases[] = {
      {9.91758, {{10.2097, 9.118, 1.27706}, {5.57971, 0.73712, 1.12782}}},
      {14.4387, {{5.25708, 7.60874, 1.12472}, {11.1299, 7.33289, 1.31101}}},
  };
  for (const auto& test : cases) {
    PatchBody parts(*factory_);
    VyrCylinder* const pipe = factory_->CreateCylinder(VyrMathAxis(), 10, -0.2, 1.8, -2, test.height + 2);
    const auto getSquare = [&](double low, double high, double bottom, double top, bool isHole) {
      std::vector<VyrSurParam> corners;
      for (const auto& [along, up] : {std::pair(low, bottom), {high, bottom}, {high, top}, {low, top}}) {
        corners.emplace_back();
        pipe->GetParam({10 * std::cos(along / 10), 10 * std::sin(along / 10), up}, corners.back());
      }
      if (isHole) std::reverse(corners.begin(), corners.end());
      return parts.MakePolygon(pipe, corners);
    };
    std::vector<PatchBody::Loop> loops{getSquare(-2, 18, -2, test.height + 2, false)};
    for (const auto& [along, up, size] : test.holes) {
      loops.push_back(getSquare(along - size, along + size, up - size, up + size, true));
    }
    parts.AddFace(pipe, loops);
    EXPECT_NEAR(Join(Keep(parts.MakeShell()), {10, 0, 0}, {0, 10, test.height}), std::hypot(5 * VyrPI, test.height),
                1e-4);
  }
}

TEST_F(PointToPointGeodesics, RefuseWhatCannotBeJoined) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  EXPECT_EQ(GetErrorBetween(sheet, {1, 1, 0}, {1, 1.0005, 0}), "TopOpInNotLyingOn");
  EXPECT_EQ(GetErrorBetween(sheet, {1, 1, 0}, {5, 5, 1}), "TopOpInNotLyingOn");
  // No plane section joins them, and there is no border to follow.
  VyrBody* const ring = Keep(MakeFreeShells(MakeTorus(*factory_, VyrMathAxis(), 20, 6)));
  EXPECT_EQ(GetErrorBetween(ring, {26, 0, 0}, {-14, 0, 0}), "TopOpInLineGeodesicPtPt_ERR_7101");

  VyrBody* const point = Point({1, 1, 0});
  VyrBody* const two = Point({2, 2, 0});
  two->AddDomain(point->GetDomain(1));
  const auto make = [&](VyrBody* start, VyrBody* end, VyrBody* shell) {
    return GetErrorOf([&] { Operator(VyrCreateTopGeodesicPtPt(factory_, &data_, start, end, shell)); });
  };
  EXPECT_EQ(make(point, two, sheet), "TopOpInInvalidBodySize");
  EXPECT_EQ(make(point, point, point), "TopOpInInvalidDimension");
  EXPECT_EQ(make(nullptr, point, sheet), "TopOpInNull");
}

// From a corner of a box down its side and on over its bottom.
TEST_F(PointToPointGeodesics, TellTheDirectionInWhichTheyLeave) {
  VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 10, 12, 7)));
  const struct {
    VyrMathPoint from, to;
    VyrMathVector way;  // as long as the line
  } cases[] = {{{10, 12, 7}, {4, 4, 0}, {0, -8, -13}}, {{0, 0, 7}, {3, 4, 0}, {0, 4, -10}}};
  for (const auto& test : cases) {
    const Operator first = Make(box, test.from, test.to);
    first->Run();
    Keep(first->GetResult());
    VyrMathVector direction;
    double length = 0;
    int fromEnd = 0;
    first->GetParam(direction, length, fromEnd);
    ASSERT_EQ(fromEnd, 0);
    EXPECT_LT((direction * length - test.way).Norm(), 1e-3);
    const Operator again = Make(box, test.from, test.to);
    again->SetParam(direction, length, fromEnd);
    again->Run();
    EXPECT_NEAR(MeasureLength(Keep(again->GetResult())), length, 1e-4);
  }
}

TEST_F(PointToPointGeodesics, StartFromWhatAnotherRunHasFound) {
  VyrBody* const pipe = Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis(), 10, 30)));
  VyrMathVector direction;
  double length = 0;
  int fromEnd = 0;
  const Operator first = Make(pipe, {10, 0, 10}, {0, 10, 20});
  first->Run();
  first->Run();  // the untaken result goes
  Keep(first->GetResult());
  first->GetParam(direction, length, fromEnd);
  EXPECT_LT((direction - VyrMathVector(0, 5 * VyrPI, 10) / length).Norm(), 1e-5);
  // The end has moved away since, by a little or a lot.
  for (const double height : {20.5, 29.0}) {
    const Operator moved = Make(pipe, {10, 0, 10}, {0, 10, height});
    moved->SetParam(direction, length, fromEnd);
    moved->Run();
    EXPECT_NEAR(MeasureLength(Keep(moved->GetResult())), std::hypot(5 * VyrPI, height - 10), 1e-4);
  }

  // The other way round the pipe.
  const Operator second = Make(pipe, {10, 0, 10}, {0, 10, 20});
  VyrMathVector back(0, -15 * VyrPI, 10);
  back.Normalize();
  second->SetParam(back, 60, 0);
  second->Run();
  VyrBody* const line = Keep(second->GetResult(journal_.get()));
  ASSERT_TRUE(line);
  EXPECT_NEAR(MeasureLength(line), std::hypot(15 * VyrPI, 10), 1e-4);

  // The journal tells the ends apart and from which faces each edge comes.
  EXPECT_EQ(line, second->GetResult(journal_.get()));
  EXPECT_EQ(second->BasicCheckJournal(0, nullptr), 0);
  VyrVertex* ends[2];
  line->GetDomain(1)->GetExtremities(ends[0], ends[1]);
  for (const int end : {0, 1}) {
    VyrListPtrVyrKroJournal reports;
    ASSERT_EQ(journal_->SearchReportsAbout(ends[end], reports), 1);
    EXPECT_EQ(static_cast<VyrKroJournalItem*>(reports[1])->GetAssociatedInfo()->GetNumber(), end + 1);
  }
  for (VyrEdge* const edge : CellsOf<VyrEdge>(line)) {
    VyrListPtrVyrGeometry origins;
    journal_->FindFirsts(edge, origins, 1);
    ASSERT_EQ(origins.Size(), 1);
    EXPECT_TRUE(static_cast<VyrFace*>(origins[1])->IsIn(pipe));
  }
}

TEST_F(PointToPointGeodesics, LeaveTheBorderAlongWhichTheyRun) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  Join(sheet, {2, 0, 0}, {7, 0, 0});
  VyrEdge* const border = CellAt<VyrEdge>(sheet, {5, 0, 0});
  VyrListPtrVyrGeometry images;
  journal_->FindLasts(border, images);
  EXPECT_EQ(images, VyrListPtrVyrGeometry{border});
}

TEST_F(PointToPointGeodesics, ReachPointsThatLieAlmostOnTheShell) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  EXPECT_NEAR(Join(sheet, {1, 1, 0}, {4, 5, 0.0005}), 5, 1e-3);
}

}  // namespace
