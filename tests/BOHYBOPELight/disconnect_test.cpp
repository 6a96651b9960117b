/*
 * Parts shells along wires or sheets and wires at points, and checks the pieces against areas and
 * lengths worked out by hand. The disconnect operator keeps all material and gives each face or
 * edge of the result a pack number and a side; GetPacks sums these up into a sorted list that
 * ExpectPacks compares. Most bodies come from makers, small functions that build into a given
 * factory. Options have to be set before the run and packs asked for after it. Other tests cover
 * given sections, cleaning of thin faces, warnings, errors, replay, and polyhedral bodies.
 */
#include "BodyMeasures.h"
#include "Cutting.h"
#include "HybridFactories.h"
#include "HybridTest.h"
#include "JoinedSheets.h"
#include "SplitFactories.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrCreatePolyBody.h"
#include "VyrErrors.h"
#include "VyrExtrapolOpWireOnShell.h"
#include "VyrHybDisconnect.h"
#include "VyrHybIntersect.h"
#include "VyrHybProject.h"
#include "VyrHybSplit.h"
#include "VyrHybTrim.h"
#include "VyrKroDiagnosis.h"
#include "VyrMathConstants.h"
#include "VyrTessSettings.h"

namespace {

constexpr double kPi = VyrPI;
const VyrMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);
const VyrMathAxis kAxis;

// Side and size of each pack, the smallest first.
using Packs = std::vector<std::pair<int, double>>;

class Disconnections : public HybridTest {
protected:
  using Front = std::unique_ptr<VyrHybDisconnect>;

  // A cutting body, if given, is a section made beforehand, along which the body is parted instead
  // of a newly computed one.
  Front Make(VyrBody* body, VyrBody* disconnecting, VyrBody* cutting = nullptr) {
    return Front(VyrCreateTopDisconnect(factory_, NewData(), body, disconnecting, cutting));
  }
  static double Measure(const VyrFace* face) { return MeasureArea(face); }
  static double Measure(const VyrEdge* edge) { return edge->GetLength(); }
  template <class Cell>
  static Packs GetPacks(VyrHybDisconnect& op, const VyrBody* result) {
    std::vector<std::pair<int, double>> packs;
    for (Cell* const cell : CellsOf<Cell>(result)) {
      const int pack = op.GetCorrespondingPackNumber(cell);
      // One cell without a pack empties the whole answer, so that the comparison of sizes in
      // ExpectPacks fails instead of the cell being passed over.
      if (pack < 1) return {};
      // Pack numbers start at 1 and may turn up in any order, so the list grows to the highest one
      // met so far.
      if (packs.size() < static_cast<std::size_t>(pack)) packs.resize(pack);
      packs[pack - 1].first = op.GetCorrespondingSide(cell);
      packs[pack - 1].second += Measure(cell);
    }
    // Sizes are rounded for sorting, so that packs equal up to numerical noise are ordered by
    // side. The halves of a square cut through its corners thus always come as -1, then 1.
    std::ranges::sort(packs, {}, [](const auto& pack) { return std::pair(std::round(pack.second * 1e6), pack.first); });
    return packs;
  }
  static void ExpectPacks(const Packs& packs, const Packs& expected) {
    // A failed assertion leaves only this function. It is needed here because the loop below
    // indexes both lists by the same number.
    ASSERT_EQ(packs.size(), expected.size());
    for (std::size_t i = 0; i < packs.size(); ++i) {
      EXPECT_EQ(packs[i].first, expected[i].first) << "pack " << i;
      EXPECT_NEAR(packs[i].second, expected[i].second, 1e-3) << "pack " << i;
    }
  }
};

using Maker = std::function<VyrBody*(VyrGeoFactory&)>;

Maker Wire(const std::vector<VyrMathPoint>& points, bool isClosed = false) {
  // The maker runs later than this function, so it captures its own copy of the points.
  return [=](VyrGeoFactory& f) { return MakePolyline(f, points, isClosed); };
}
// One body with the domains of several.
Maker Together(const std::vector<Maker>& parts) {
  return [=](VyrGeoFactory& f) {
    VyrBody* const whole = parts[0](f);
    for (std::size_t i = 1; i < parts.size(); ++i) {
      VyrBody* const part = parts[i](f);
      // Just the first domain of each further part is taken over. The emptied body is removed
      // afterwards, and the caller has to keep only the whole.
      whole->AddDomain(part->GetDomain(1));
      f.Remove(part);
    }
    return whole;
  };
}
Maker Point(const VyrMathPoint& place) {
  return [=](VyrGeoFactory& f) { return MakePointBody(f, place); };
}
VyrBody* MakeSquare(VyrGeoFactory& f) {
  return MakeSheet(f, VyrMathO, {10, 0, 0}, {0, 10, 0});
}
VyrBody* MakeShellOfBox(VyrGeoFactory& f) {
  return MakeFreeShells(MakeBox(f, VyrMathO, 10, 10, 10));
}

// Holds makers instead of bodies, so that a body is built when its case runs. The expected packs
// must be in the order of GetPacks: by size, then by side.
struct Case {
  const char* name;
  Maker body, disconnecting;
  Packs packs;
};

}  // namespace

TEST_F(Disconnections, PartShellsAlongWires) {
  const Maker solid = [](VyrGeoFactory& f) { return MakeBox(f, VyrMathO, 10, 10, 10); };
  const Maker cylinder = [](VyrGeoFactory& f) { return MakeFreeShells(MakeCylinder(f, kAxis, 3, 10)); };
  const Maker ring = Wire({{0, 0, 4}, {10, 0, 4}, {10, 10, 4}, {0, 10, 4}}, true);
  const Maker circle = [](VyrGeoFactory& f) { return MakeArcs(f, VyrMathAxis({0, 0, 4}, kX, kY, kZ), 3, 0, 2 * kPi); };
  // On the square, -1 is left of the wire seen from above and 1 right of it; 10 means that the
  // borders disagree or that nothing is parted. Where x = 2 and y = 4 cross, the piece of 8 is
  // left of one line and right of the other, hence 10; the 12 is left of both and the 32 right of
  // both. A wire that ends inside leaves one pack of 100.
  const Case cases[] = {
      {"across a sheet", MakeSquare, Wire({{4, 0, 0}, {4, 10, 0}}), {{-1, 40}, {1, 60}}},
      {"through corners", MakeSquare, Wire({{0, 0, 0}, {10, 10, 0}}), {{-1, 50}, {1, 50}}},
      {"an island", MakeSquare, Wire({{3, 3, 0}, {7, 3, 0}, {7, 7, 0}, {3, 7, 0}}, true), {{-1, 16}, {1, 84}}},
      {"touching the border four times",
       MakeSquare,
       [](VyrGeoFactory& f) {
         // Radius 5 about the centre touches the middle of each side. The four corners are left
         // over, each (100 - 25 pi) / 4 = 25 - 6.25 pi.
         return MakeArcs(f, VyrMathAxis({5, 5, 0}, kX, kY, kZ), 5, 0, 2 * kPi);
       },
       {{1, 25 - 6.25 * kPi}, {1, 25 - 6.25 * kPi}, {1, 25 - 6.25 * kPi}, {1, 25 - 6.25 * kPi}, {-1, 25 * kPi}}},
      {"from an edge round a corner", MakeSquare, Wire({{0, 0, 0}, {4, 0, 0}, {4, 10, 0}}), {{-1, 40}, {1, 60}}},
      {"a point", MakeSquare, Point({5, 5, 0}), {{10, 100}}},
      {"round a torus",
       [](VyrGeoFactory& f) { return MakeFreeShells(MakeTorus(f, kAxis, 8, 2)); },
       [](VyrGeoFactory& f) { return MakeArcs(f, kAxis, 10, 0, 2 * kPi); },
       {{10, 64 * kPi * kPi}}},
      {"round a sphere",
       [](VyrGeoFactory& f) { return MakeFreeShells(MakeSphere(f, kAxis, 5)); },
       [](VyrGeoFactory& f) {
         // At height 3 the sphere of radius 5 has a circle of radius 4. The cap above is 2 high
         // and measures 2 pi * 5 * 2 = 20 pi of the 100 pi in all.
         return MakeArcs(f, VyrMathAxis({0, 0, 3}, kX, kY, kZ), 4, 1, 1 + 2 * kPi);
       },
       {{1, 20 * kPi}, {-1, 80 * kPi}}},
      {"over the poles",
       [](VyrGeoFactory& f) { return MakeFreeShells(MakeSphere(f, kAxis, 5)); },
       [](VyrGeoFactory& f) { return MakeArcs(f, VyrMathAxis(VyrMathO, kX, kZ, kX ^ kZ), 5, 1, 1 + 2 * kPi); },
       {{-1, 50 * kPi}, {1, 50 * kPi}}},
      {"two that cross",
       MakeSquare,
       Together({Wire({{2, 0, 0}, {2, 10, 0}}), Wire({{0, 4, 0}, {10, 4, 0}})}),
       {{10, 8}, {-1, 12}, {1, 32}, {10, 48}}},
      {"one that crosses itself",
       MakeSquare,
       Wire({{5, 0, 0}, {5, 8, 0}, {2, 8, 0}, {2, 5, 0}, {10, 5, 0}}),
       {{-1, 9}, {1, 25}, {10, 66}}},
      {"two rings with a common side",
       MakeSquare,
       Together({Wire({{1, 1, 0}, {4, 1, 0}, {4, 5, 0}, {1, 5, 0}}, true),
                 Wire({{4, 1, 0}, {9, 1, 0}, {9, 5, 0}, {4, 5, 0}}, true)}),
       {{-1, 12}, {10, 20}, {1, 68}}},
      {"the same twice",
       MakeSquare,
       Together({Wire({{4, 0, 0}, {4, 10, 0}}), Wire({{4, 10, 0}, {4, 0, 0}})}),
       {{-1, 40}, {1, 60}}},
      {"ending inside", MakeSquare, Wire({{4, 0, 0}, {4, 7, 0}}), {{10, 100}}},
      {"round a box", MakeShellOfBox, ring, {{-1, 260}, {1, 340}}},
      {"round a solid", solid, ring, {{-1, 260}, {1, 340}}},
      {"along edges",
       MakeShellOfBox,
       Wire({{0, 0, 10}, {10, 0, 10}, {10, 10, 10}, {0, 10, 10}}, true),
       {{1, 100}, {-1, 500}}},
      {"round a cylinder, over its seams", cylinder, circle, {{-1, 33 * kPi}, {1, 45 * kPi}}},
  };
  for (const Case& it : cases) {
    SCOPED_TRACE(it.name);
    VyrBody *const body = Keep(it.body(*factory_)), *const wire = Keep(it.disconnecting(*factory_));
    const Front op(VyrCreateTopDisconnectShell(factory_, NewData(), body, wire));
    const VyrBody* const result = Run(*op, {body, wire});
    // An assertion would end the test here; this way the remaining cases still run.
    if (!result) {
      ADD_FAILURE();
      continue;
    }
    // A solid that is parted along its skin must stay a solid, and a shell a shell.
    EXPECT_EQ(result->GetDimension(), body->GetDimension());
    ExpectPacks(GetPacks<VyrFace>(*op, result), it.packs);
  }
}

TEST_F(Disconnections, PartWiresAtPoints) {
  const Maker line = Wire({{0, 0, 0}, {10, 0, 0}});
  const Maker corner = Wire({{0, 0, 0}, {10, 0, 0}, {10, 10, 0}});
  const Maker circle = [](VyrGeoFactory& f) { return MakeArcs(f, kAxis, 3, 0, 2 * kPi, 2); };
  // The piece before a point has side 1 and the piece after it -1. A piece between two points is
  // both and gets 10: the corner of length 20, cut at 4 and 15, gives 4, 11 and 5. On the closed
  // wire both pieces lie between the points, a quarter of the circle and the rest.
  const Case cases[] = {
      {"a line", line, Point({3, 0, 0}), {{1, 3}, {-1, 7}}},
      {"a corner at its vertex", corner, Point({10, 0, 0}), {{-1, 10}, {1, 10}}},
      {"twice", corner, Together({Point({4, 0, 0}), Point({10, 5, 0})}), {{1, 4}, {-1, 5}, {10, 11}}},
      {"a closed one", circle, Together({Point({0, 3, 0}), Point({-3, 0, 0})}), {{10, 1.5 * kPi}, {10, 4.5 * kPi}}},
  };
  for (const Case& it : cases) {
    SCOPED_TRACE(it.name);
    VyrBody *const wire = Keep(it.body(*factory_)), *const vertices = Keep(it.disconnecting(*factory_));
    const Front op(VyrCreateTopDisconnectWire(factory_, NewData(), wire, vertices));
    const VyrBody* const result = Run(*op, {wire, vertices});
    if (!result) {
      ADD_FAILURE();
      continue;
    }
    ExpectPacks(GetPacks<VyrEdge>(*op, result), it.packs);
    for (VyrVertex* const point : CellsOf<VyrVertex>(vertices)) {
      VyrListPtrVyrGeometry images;
      // The journal must lead from each cutting vertex to exactly one vertex, the one that stands
      // at its place in the result.
      journal_->FindLasts(point, images);
      ASSERT_EQ(images.Size(), 1);
      EXPECT_EQ(images[1], CellAt<VyrVertex>(result, point->GetMathPoint()));
    }
  }
}

// What was drawn on a body before, here by an intersection, cuts it as it lies.
TEST_F(Disconnections, PartAlongGivenSections) {
  // The wall at x = 4 cuts off one end face and four strips of 40 from the box, 260 in all, and
  // leaves 340. The line of 10 is parted into 4 and 6.
  VyrBody *const box = Keep(MakeShellOfBox(*factory_)),
                 *const wall = Keep(MakeSheet(*factory_, {4, -5, -5}, {0, 20, 0}, {0, 0, 20})),
                 *const line = Keep(MakePolyline(*factory_, {{0, 5, 5}, {10, 5, 5}}));
  const auto intersect = [&](VyrBody* body) {
    const std::unique_ptr<VyrHybIntersect> op(VyrCreateTopIntersect(factory_, NewData(), body, wall));
    op->SetFreezeMode(0);
    op->SetBooleanOperationWillFollow(1);
    op->Run();
    return Keep(op->GetResult());
  };
  const struct {
    VyrBody* body;
    bool isWire;
    double small, large;
  } cases[] = {{box, false, 260, 340}, {line, true, 4, 6}};
  for (const auto& it : cases) {
    VyrBody* const section = intersect(it.body);
    const Front op = Make(it.body, wall, section);
    const VyrBody* const result = Run(*op, {it.body, wall, section});
    ASSERT_TRUE(result);
    const Packs packs = it.isWire ? GetPacks<VyrEdge>(*op, result) : GetPacks<VyrFace>(*op, result);
    ASSERT_EQ(packs.size(), 2u);
    EXPECT_NEAR(packs[0].second, it.small, 1e-6);
    EXPECT_NEAR(packs[1].second, it.large, 1e-6);
    // The two packs must lie on opposite sides, whichever of them is the positive one.
    EXPECT_EQ(packs[0].first + packs[1].first, 0);
    ExpectSameReplay(*Make(it.body, wall, section), {it.body, wall, section});
  }
}

// The edges of the sections end beside their vertices, where several sheets are joined.
TEST_F(Disconnections, PartJoinedSheetsAlongGivenSections) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 30, 20, 10));
  VyrBody* const joined = Keep(JoinShiftedFaces(box));
  // The box has an area of 2 * (600 + 300 + 200) = 2200, and the areas of each case add up to
  // that.
  const struct {
    VyrMathPoint corner;
    VyrMathVector size;
    std::vector<double> areas;
  } cases[] = {
      {{25, -5, -5}, {5, 10, 10}, {25, 50, 2125}},        {{25, -5, 0}, {5, 10, 10}, {25, 25, 50, 50, 2050}},
      {{25, 15, -5}, {5, 5, 10}, {25, 50, 2125}},         {{25, 0, 5}, {10, 10, 5}, {25, 50, 50, 2075}},
      {{10, 0, -5}, {15, 15, 15}, {150, 225, 225, 1600}}, {{25, 0, 0}, {10, 25, 10}, {50, 100, 100, 250, 1700}}};
  for (const auto& it : cases) {
    const VyrMathVector& size = it.size;
    VyrBody* const tool = Keep(MakeFreeShells(MakeBox(*factory_, it.corner, size.GetX(), size.GetY(), size.GetZ())));
    const std::unique_ptr<VyrHybIntersect> meets(VyrCreateTopIntersect(factory_, NewData(), joined, tool));
    meets->Run();
    VyrBody* const section = Keep(meets->GetResult());
    ASSERT_TRUE(section);
    // The same section is used in two ways: as a given cut next to the tool, or as the
    // disconnecting body itself. Both must lead to the same packs.
    for (const bool isGiven : {true, false}) {
      const Front op = isGiven ? Make(joined, tool, section) : Make(joined, section);
      const VyrBody* const result = Run(*op, {joined, tool, section});
      ASSERT_TRUE(result);
      const Packs packs = GetPacks<VyrFace>(*op, result);
      ASSERT_EQ(packs.size(), it.areas.size());
      // Shifted faces and joined edges make the areas slightly inexact, hence the tolerance of
      // 0.1.
      for (std::size_t i = 0; i < packs.size(); ++i) EXPECT_NEAR(packs[i].second, it.areas[i], 0.1);
    }
  }
}

// The groove of the first ring just reaches the wall. There the lines on both run so close to each other at first that
// they seem to meet again.
TEST_F(Disconnections, PartWhereLinesLeaveACornerTheSameWay) {
  VyrGeoFactory& f = *factory_;
  VyrBody* const box = Keep(MakeFreeShells(MakeBox(f, {5, -5, -30}, 5, 20, 30)));
  VyrBody* const groove = Keep(MakeFreeShells(MakeTorus(f, VyrMathAxis::FromNormal({10, 15, 0}, kX), 10, 5)));
  const std::unique_ptr<VyrHybTrim> trim(
      VyrCreateTopTrimShell(factory_, NewData(), box, groove, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
  VyrBody* const grooved = Run(*trim, {box, groove});
  VyrBody* const ring = Keep(MakeFreeShells(MakeTorus(f, VyrMathAxis::FromNormal({-5, 10, -10}, kY), 10, 5)));
  const std::unique_ptr<VyrHybIntersect> section(VyrCreateTopIntersect(factory_, NewData(), grooved, ring));
  VyrBody* const lines = Run(*section, {grooved, ring});
  const Front op = Make(grooved, lines);
  double inside = 0;
  for (VyrFace* const face : CellsOf<VyrFace>(Run(*op, {grooved, lines}))) {
    const VyrMathPoint at = face->GetRepresentativePoint();
    // Distance from the circle in the middle of the ring's tube, which has radius 10 about (-5,
    // 10, -10) in the plane y = 10. The tube has radius 5, so a smaller distance means that the
    // point is inside.
    const double fromRing = std::hypot(std::hypot(at.GetX() + 5, at.GetZ() + 10) - 10, at.GetY() - 10);
    // One point is enough to judge a face, since the section leaves none that is partly inside the
    // ring.
    if (fromRing < 5) inside += MeasureArea(face);
  }
  const std::unique_ptr<VyrHybSplit> split(
      VyrCreateTopSplitShell(factory_, NewData(), grooved, ring, POSITIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
  // A split by the ring itself keeps the same region, so its area serves as the expected value. A
  // line lost near the corner would leave a face uncut and change the sum.
  EXPECT_NEAR(inside, MeasureArea(Run(*split, {grooved, ring})), 1e-3);
}

TEST_F(Disconnections, PartBothSidesOfAPointWhereTheBodyTouchesItself) {
  const auto makeBox = [](const VyrMathPoint& corner) -> Maker {
    return [=](VyrGeoFactory& f) { return MakeFreeShells(MakeBox(f, corner, 10, 10, 10)); };
  };
  // The two boxes share nothing but the point (10, 10, 10).
  VyrBody* const body = Keep(Together({makeBox({0, 0, 0}), makeBox({10, 10, 10})})(*factory_));
  const VyrMathPoint common(10, 10, 10);
  // Each ring starts at the common point and runs over two faces of its own box, crossing the edge
  // between them.
  VyrBody* const lines = Keep(Together({Wire({common, {6, 10, 4}, {10, 10, 2}, {10, 6, 4}}, true),
                                        Wire({common, {14, 10, 16}, {10, 10, 18}, {10, 14, 16}}, true)})(*factory_));
  const Front op = Make(body, lines);
  VyrBody* const parted = Run(*op, {body, lines});
  // Two boxes have 12 faces, and each ring parts two faces of its box, which adds 4.
  EXPECT_EQ(parted->GetNbCells(2), 12 + 4);
  EXPECT_EQ(FindFaults(parted), "");
}

// A pocket from above and a groove from below meet in one point. The plane holds a wall of each, or is clear of it on a
// joined body. That has a corner of each there, and the section leads through both, or through one and beside the
// other.
TEST_F(Disconnections, PartAPocketThatTouchesAGroove) {
  const auto makeBox = [&](const VyrMathPoint& corner, double x, double y, double z) {
    return Keep(MakeFreeShells(MakeBox(*factory_, corner, x, y, z)));
  };
  VyrBody* block = makeBox({0, 0, 0}, 20, 20, 10);
  // The pocket covers x from 5 to 10, y from 10 to 15 and z above 5; the groove covers x from 10,
  // y from 5 to 10 and z below 5. They share only (10, 10, 5). Each adds 100 to the 1600 of the
  // block, so the areas of a case sum to 1800.
  for (VyrBody* const tool : {makeBox({5, 10, 5}, 5, 5, 10), makeBox({10, 5, 0}, 15, 5, 5)}) {
    const std::unique_ptr<VyrHybTrim> trim(
        VyrCreateTopTrimShell(factory_, NewData(), block, tool, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    block = Run(*trim, {block, tool});
  }
  // There is one shift for each of the 15 faces: six of the block, five of the pocket and four of
  // the groove. The walls of pocket and groove at x = 10 measure 25 each. Depending on the shifts,
  // both become packs of their own, or one stays with its half: 875 + 25 = 900.
  const struct {
    std::vector<VyrMathVector> shifts;  // in tenths of the resolution
    std::vector<double> areas;
  } cases[] = {{std::vector<VyrMathVector>(15), {25, 25, 875, 875}},
               {{{-2, 15, 7},
                 {13, -15, -11},
                 {-6, 15, -11},
                 {-8, -12, -3},
                 {-9, -3, -5},
                 {5, -3, 13},
                 {1, 10, -2},
                 {-6, 6, 1},
                 {-9, -2, 11},
                 {-8, -14, 1},
                 {5, 12, -2},
                 {-1, 2, -2},
                 {-11, 13, -9},
                 {8, 9, 6},
                 {14, 9, -6}},
                {25, 875, 900}},
               {{{14, -6, 6},
                 {-13, 15, -5},
                 {-8, 15, -4},
                 {0, 7, 9},
                 {15, -1, -6},
                 {4, -11, -7},
                 {-3, 2, -5},
                 {-14, -4, 5},
                 {6, -3, 12},
                 {12, 1, 7},
                 {-8, -7, 5},
                 {0, 2, 1},
                 {1, 14, 12},
                 {-1, 10, -5},
                 {-6, 2, 4}},
                {25, 25, 875, 875}},
               {{{-8, 11, -14},
                 {5, -6, -4},
                 {-10, -2, -6},
                 {2, -10, 4},
                 {6, -11, 8},
                 {14, 0, -1},
                 {-8, 8, -8},
                 {-14, 0, 4},
                 {-11, 11, 2},
                 {-6, -1, -10},
                 {5, -10, 7},
                 {-4, -10, 3},
                 {-12, 3, 13},
                 {5, -8, -2},
                 {-12, 6, 9}},
                {25, 875, 900}},
               {{{-12, 9, 5},
                 {-5, -4, 14},
                 {3, 11, 5},
                 {-10, 5, 4},
                 {14, 11, 4},
                 {-10, 0, 4},
                 {-12, -13, -3},
                 {0, -6, -8},
                 {-11, 14, -15},
                 {4, -3, -10},
                 {0, -5, -14},
                 {-14, 2, -5},
                 {-13, -3, -3},
                 {2, -6, -13},
                 {8, 10, 3}},
                {25, 875, 900}},
               {{{7, -8, 10},
                 {-6, 5, 9},
                 {-12, -6, -3},
                 {-13, -8, -13},
                 {13, 4, -2},
                 {13, 7, -12},
                 {-1, 15, 9},
                 {-14, 6, -14},
                 {-9, -14, -12},
                 {-14, 2, -2},
                 {-8, 3, 8},
                 {-12, 13, -2},
                 {-2, 14, 3},
                 {-12, -3, 6},
                 {-10, 7, 14}},
                {25, 25, 875, 875}},
               {{{8, 12, -11},
                 {8, -9, -10},
                 {11, 11, 7},
                 {-7, -7, 12},
                 {3, -13, 5},
                 {4, 15, -8},
                 {6, 10, 3},
                 {14, 5, -7},
                 {-1, -11, 13},
                 {-13, 1, -11},
                 {14, -4, 3},
                 {13, 5, 0},
                 {4, -15, 7},
                 {-13, -10, 0},
                 {-8, 2, 13}},
                {25, 875, 900}}};
  VyrBody* const plane = Keep(MakeSheet(*factory_, {10, -5, -5}, kY * 30, kZ * 20));
  // Taken by value, because the cases are constant and the shifts are scaled in place below.
  for (auto [shifts, expected] : cases) {
    SCOPED_TRACE(shifts[0].GetX());
    for (VyrMathVector& shift : shifts) shift = shift * 1e-4;
    // The first case has no shifts and uses the block as it is, so its walls lie exactly in the
    // plane. The others are put together anew from faces that are moved by up to 0.0015 along each
    // axis.
    VyrBody* const body = shifts[0].Norm() > 0 ? Keep(JoinShiftedFaces(block, shifts)) : block;
    const std::unique_ptr<VyrHybIntersect> meets(VyrCreateTopIntersect(factory_, NewData(), body, plane));
    VyrBody* const section = Run(*meets, {body, plane});
    const Front op = Make(body, section);
    VyrBody* const result = Run(*op, {body, section});
    ASSERT_TRUE(result);
    EXPECT_EQ(FindFaults(result), "");
    std::vector<double> areas;
    // The packs come sorted by size, and rounding to whole numbers removes what the shifts add or
    // take away. The sides are not compared.
    for (const auto& [side, area] : GetPacks<VyrFace>(*op, result)) areas.push_back(std::round(area));
    EXPECT_EQ(areas, expected);
  }
}

TEST_F(Disconnections, TellWhatBecameOfEachCell) {
  VyrBody *const sheet = Keep(MakeSquare(*factory_)), *const wire = Keep(Wire({{4, 0, 0}, {4, 10, 0}})(*factory_));
  auto* const drawn = CellsOf<VyrEdge>(wire)[1];
  for (const bool reportsInner : {false, true}) {
    SCOPED_TRACE(reportsInner);
    const Front op = Make(sheet, wire);
    // Requested before the run, so that the relation between drawn and new edges can be asked for
    // afterwards.
    op->SetTrackDisconnectingCells(1);
    if (reportsInner) op->ReportInternalEdges();
    const VyrBody* const result = Run(*op, {sheet, wire});
    ASSERT_TRUE(result);
    auto* const made = CellAt<VyrEdge>(result, {4, 5, 0});
    // The relation is checked both ways: from the drawn edge to the one made from it, and from
    // that back to the drawn edge alone.
    EXPECT_EQ(op->GetCorrespondingCell(drawn), made);
    VyrListPtrVyrCell disconnecting;
    op->GetDisconnectingCells(made, disconnecting);
    EXPECT_EQ(disconnecting, VyrListPtrVyrCell{drawn});
    VyrListPtrVyrGeometry pieces, images;
    // The face of the sheet must lead to both of its pieces, with or without the report on inner
    // edges.
    journal_->FindLasts(CellsOf<VyrFace>(sheet)[1], pieces);
    EXPECT_EQ(pieces.Size(), 2);
    // The new edge parts nothing, so that it is told only when asked for.
    journal_->FindLasts(made, images);
    // The flag counts as 0 or 1 here: no image without the report, exactly one with it.
    EXPECT_EQ(images.Size(), reportsInner);
  }
}

TEST_F(Disconnections, ObeyTheirOptions) {
  constexpr char kTooLate[] = "TopOpIntHybOpInvalidRunManagement_ERR_7551";
  constexpr char kNotNoted[] = "TopOpIntHybOpInvalidGetResultManagement_ERR_7552";
  VyrBody *const sheet = Keep(MakeSquare(*factory_)), *const wire = Keep(Wire({{4, 0, 0}, {4, 10, 0}})(*factory_));
  for (const int mode : {0, 1, 2}) {
    SCOPED_TRACE(mode);
    const Front op = Make(sheet, wire);
    op->SetQueryMode(mode);
    const VyrBody* const result = Run(*op, {sheet, wire});
    ASSERT_TRUE(result);
    VyrFace* const face = CellsOf<VyrFace>(result)[1];
    // Mode 0 notes nothing, mode 1 packs and sides, mode 2 packs alone. Asking for what was not
    // noted throws an error, and an empty text stands for no error.
    EXPECT_EQ(GetErrorOf([&] { op->GetCorrespondingPackNumber(face); }), mode == 0 ? kNotNoted : "");
    EXPECT_EQ(GetErrorOf([&] { op->GetCorrespondingSide(face); }), mode == 1 ? "" : kNotNoted);
    // After a run neither options nor a second run are accepted.
    EXPECT_EQ(GetErrorOf([&] { op->SetQueryMode(1); }), kTooLate);
    EXPECT_EQ(GetErrorOf([&] { op->ReportInternalEdges(); }), kTooLate);
    EXPECT_EQ(GetErrorOf([&] { op->Run(); }), kTooLate);
  }
  const Front ofWire = Make(wire, Keep(MakePointBody(*factory_, {4, 5, 0})));
  // This operator has not run yet. For wires these two options are refused at any time, with the
  // same key as for a late call.
  EXPECT_EQ(GetErrorOf([&] { ofWire->ReportInternalEdges(); }), kTooLate);
  EXPECT_EQ(GetErrorOf([&] { ofWire->SetImprintFollowUpMode(1); }), kTooLate);
}

TEST_F(Disconnections, TellWhyTheyCannotCut) {
  constexpr char kUnfit[] = "TopOpIntHybOpUnexpectedOperatorInput_ERR_7550";
  VyrBody *const sheet = Keep(MakeSquare(*factory_)), *const other = Keep(MakeSquare(*factory_));
  VyrBody *const line = Keep(Wire({{0, 0, 0}, {9, 0, 0}})(*factory_)), *const far = Keep(
                                                                           Wire({{0, 0, 5}, {9, 0, 5}})(*factory_));
  // These four fail while the operator is made: two wires given to the shell variant, a sheet to
  // part a sheet, a wire to part a wire, and a sheet in place of a section.
  EXPECT_EQ(GetErrorOf([&] { VyrCreateTopDisconnectShell(factory_, NewData(), line, far); }), kUnfit);
  EXPECT_EQ(GetErrorOf([&] { VyrCreateTopDisconnectShell(factory_, NewData(), sheet, other); }), kUnfit);
  EXPECT_EQ(GetErrorOf([&] { VyrCreateTopDisconnectWire(factory_, NewData(), line, far); }), kUnfit);
  EXPECT_EQ(GetErrorOf([&] { VyrCreateTopDisconnect(factory_, NewData(), sheet, line, sheet); }), kUnfit);
  // The general factory function accepts these pairs, and the error comes only from the run: a
  // sheet on the same place, and a line that passes 5 above the sheet.
  EXPECT_EQ(GetErrorOf([&] { Make(sheet, other)->Run(); }), kUnfit);
  EXPECT_EQ(GetErrorOf([&] { Make(sheet, far)->Run(); }), kUnfit);
}

// A ring that leaves the sheet comes out open.
TEST_F(Disconnections, WarnOfOpenedRings) {
  VyrBody* const sheet = Keep(MakeSquare(*factory_));
  VyrBody* const ring = Keep(Wire({{5, 3, 0}, {15, 3, 0}, {15, 7, 0}, {5, 7, 0}}, true)(*factory_));
  for (const VyrKroWarning mode : {VyrKroWarningOff, VyrKroWarningOn}) {
    const Front op = Make(sheet, ring);
    op->SetWarningMode(mode);
    const VyrBody* const result = Run(*op, {sheet, ring});
    ASSERT_TRUE(result);
    // The part of the ring on the sheet reaches from x = 5 to the border at 10 and from y = 3 to
    // 7, which encloses 20 of 100.
    ExpectPacks(GetPacks<VyrFace>(*op, result), {{-1, 20}, {1, 80}});
    const std::unique_ptr<VyrTopOpInError> warning(op->GetWarning());
    // The cut itself succeeds in both modes. Only the warning depends on the mode, and the caller
    // owns it.
    ASSERT_EQ(warning != nullptr, mode == VyrKroWarningOn);
    if (!warning) continue;
    VyrListPtr<VyrKroDiagnosis> diagnoses;
    warning->GetDiagnosisList(diagnoses, 1);
    ASSERT_EQ(diagnoses.Size(), 1);
    EXPECT_STREQ(diagnoses[1]->GetMsgId(), "TopOpInDisconnectOpeningLayDown_WNG_6625");
    VyrListPtrVyrBody shown, others;
    diagnoses[1]->GetLocation(shown, others);
    ASSERT_EQ(shown.Size(), 1);
    // The two sides of the ring that cross the border are 10 long each, 20 together, whereas just
    // 14 of the ring lies on the sheet.
    EXPECT_NEAR(MeasureLength(Keep(shown[1])), 20, 1e-6);
  }
}

// A strip that the cut leaves beside an edge is given back to the rest of its face.
TEST_F(Disconnections, CleanThinFaces) {
  VyrBody *const box = Keep(MakeShellOfBox(*factory_)), *const wire =
                                                            Keep(Wire({{0, 0, 9.995}, {10, 0, 9.995}})(*factory_));
  for (const bool cleans : {false, true}) {
    SCOPED_TRACE(cleans);
    const Front op = Make(box, wire);
    // The strip is 10 - 9.995 = 0.005 wide, which is below the limit of 0.01 given here.
    if (cleans) op->SetResultCleaning(1, 0.01);
    const VyrBody* const result = Run(*op, {box, wire});
    ASSERT_TRUE(result);
    EXPECT_NEAR(MeasureArea(result), 600, 1e-6);
    // Without cleaning the strip counts as a seventh face. The area is 600 either way, so cleaning
    // must not drop the strip but join it to its neighbour.
    EXPECT_EQ(result->GetNbCells(2), cleans ? 6 : 7);
    // Also a face that has taken in a strip must still be known by its pack.
    for (VyrFace* const face : CellsOf<VyrFace>(result)) EXPECT_GT(op->GetCorrespondingPackNumber(face), 0);
  }
}

// Also one that is hardly wider than the resolution and ends on the free border of a sheet.
TEST_F(Disconnections, CleanTheThinnestFace) {
  VyrBody* const sheet = Keep(MakeSquare(*factory_));
  VyrBody* const wire = Keep(Wire({{0, 0.0012, 0}, {10, 0.0012, 0}})(*factory_));
  const Front op = Make(sheet, wire);
  op->SetResultCleaning(1, 0.01);
  // The strip of 0.0012 goes back to the sheet, which is a single face again.
  EXPECT_EQ(Run(*op, {sheet, wire})->GetNbCells(2), 1);
}

// Beside round edges, too: above a cut round a cylinder, wherever that starts, and about a hole, in one edge or two.
TEST_F(Disconnections, CleanThinRings) {
  VyrBody* const can = Keep(MakeFreeShells(MakeCylinder(*factory_, kAxis, 4, 6)));
  VyrBody* const holed = Keep(MakeHoledSheet(*factory_, 10, 10, 2));
  // Each ring runs 0.005 beside a round edge, below the top of the can or outside the hole of
  // radius 2. That is less than the cleaning width of 0.02.
  const struct {
    VyrBody* body;
    VyrMathPoint middle;
    double radius, start;
    int nbEdges, nbFaces;
  } cases[] = {{can, {0, 0, 5.995}, 4, 0, 2, 4},
               {can, {0, 0, 5.995}, 4, 0.3, 2, 4},
               {holed, {5, 5, 0}, 2.005, 0.3, 1, 2},
               {holed, {5, 5, 0}, 2.005, 0.3, 2, 2}};
  for (const auto& one : cases) {
    // The position in the table, as the cases have no names.
    SCOPED_TRACE(&one - cases);
    VyrBody* const ring =
        Keep(MakeArcs(*factory_, VyrMathAxis(one.middle), one.radius, one.start, one.start + 2 * kPi, one.nbEdges));
    const Front op = Make(one.body, ring);
    op->SetResultCleaning(1, 0.02);
    const VyrBody* const result = Run(*op, {one.body, ring});
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbCells(2), one.nbFaces);
  }
}

TEST_F(Disconnections, ReplayToAnEqualResult) {
  VyrBody *const sheet = Keep(MakeSquare(*factory_)), *const wire = Keep(Wire({{4, 0, 0}, {4, 10, 0}})(*factory_));
  // Options of every kind are set before the comparison, so that all of them have to go through
  // the record.
  const Front shells = Make(sheet, wire);
  shells->SetQueryMode(2);
  shells->ReportInternalEdges();
  shells->SetTrackDisconnectingCells(1);
  shells->SetResultCleaning(1, 0.01);
  shells->SetImprintFollowUpMode(1);
  ExpectSameReplay(*shells, {sheet, wire});
  VyrBody* const point = Keep(MakePointBody(*factory_, {4, 5, 0}));
  ExpectSameReplay(*Make(wire, point), {wire, point});
}

TEST_F(Disconnections, OfPolyhedralBodies) {
  const VyrTessSettings fine(0.01, VyrMathInfinite, VyrPIBY4);
  // The exact body is kept as well as the polyhedral one made from it, so that the fixture looks
  // after both.
  const auto makePoly = [&](VyrBody* exact) { return Keep(VyrCreatePolyBody(factory_, &data_, Keep(exact), fine)); };
  VyrBody *const box = makePoly(MakeShellOfBox(*factory_)), *const wall = makePoly(MakeSheet(*factory_, {4, -5, -5},
                                                                                             {0, 20, 0}, {0, 0, 20}));
  const Front shells = Make(box, wall);
  const VyrBody* const result = Run(*shells, {box, wall});
  ASSERT_TRUE(result && result->IsPolyhedral());
  // The same areas as for the exact box cut at x = 4, this time with the sides given by a sheet
  // instead of a wire.
  ExpectPacks(GetPacks<VyrFace>(*shells, result), {{1, 260}, {-1, 340}});

  VyrBody *const sheet = makePoly(MakeSquare(*factory_)), *const cross = Keep(
                                                              Together({Wire({{2, 0, 0}, {2, 10, 0}}),
                                                                        Wire({{0, 4, 0}, {10, 4, 0}})})(*factory_));
  const Front crossed = Make(sheet, cross);
  const VyrBody* const quarters = Run(*crossed, {sheet, cross});
  ASSERT_TRUE(quarters);
  // The packs equal those of the exact square with the same two lines, including the undecided
  // sides.
  ExpectPacks(GetPacks<VyrFace>(*crossed, quarters), {{10, 8}, {-1, 12}, {1, 32}, {10, 48}});

  VyrBody *const line = makePoly(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}})), *const point = Keep(MakePointBody(
                                                                                        *factory_, {3, 0, 0}));
  const Front wires = Make(line, point);
  wires->SetTrackDisconnectingCells(1);
  const VyrBody* const pieces = Run(*wires, {line, point});
  ASSERT_TRUE(pieces);
  ExpectPacks(GetPacks<VyrEdge>(*wires, pieces), {{1, 3}, {-1, 7}});
  auto* const made = CellAt<VyrVertex>(pieces, {3, 0, 0});
  // Tracking has to work for polyhedral wires too: the given point leads to the vertex made at x =
  // 3.
  EXPECT_EQ(wires->GetCorrespondingCell(CellsOf<VyrVertex>(point)[1]), made);
}

TEST_F(Disconnections, AreTheSameForOlderModels) {
  for (const short level : {short{7000}, short{8000}, short{8050}}) {
    SCOPED_TRACE(level);
    // The level is set before bodies and operators are made, so that each round is built and run
    // under it from the start.
    level_->SetLevel(level);
    VyrBody *const sheet = Keep(MakeSquare(*factory_)), *const wire = Keep(Wire({{4, 0, 0}, {4, 10, 0}})(*factory_));
    const Front shells(VyrCreateTopDisconnectShell(factory_, NewData(), sheet, wire));
    shells->Run();
    ExpectPacks(GetPacks<VyrFace>(*shells, Keep(shells->GetResult())), {{-1, 40}, {1, 60}});
    VyrBody* const point = Keep(MakePointBody(*factory_, {4, 3, 0}));
    const Front wires(VyrCreateTopDisconnectWire(factory_, NewData(), wire, point));
    wires->Run();
    // The wire of 10 is parted at y = 3 into 3 before the point and 7 after it.
    ExpectPacks(GetPacks<VyrEdge>(*wires, Keep(wires->GetResult())), {{1, 3}, {-1, 7}});
  }
}

// On its way through the hole the wire comes to cross itself. What it had grown to by then must not cut the block.
TEST_F(Disconnections, KnowNothingOfAWireThatCouldNotGoOn) {
  VyrBody* block = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 40, 30, 20)));
  // The first drill goes right through the block, from z = -23 to 77. The wider second one ends at
  // z = 6, so it leaves a bore from below that the first passes through.
  for (const auto& [foot, radius, height] :
       {std::tuple(VyrMathPoint(27, 18, -23), 4.0, 100.0), {VyrMathPoint(27, 19, -34), 8.0, 40.0}}) {
    VyrBody* const drill = Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis(foot), radius, height)));
    const std::unique_ptr<VyrHybTrim> cut(
        VyrCreateTopTrimShell(factory_, NewData(), block, drill, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    cut->Run();
    block = Keep(cut->GetResult());
  }
  VyrMathDirection down(0, 0, -1);
  VyrBody* const wire = Keep(MakePolyline(*factory_, {{21, 13, 30}, {41, 21, 30}, {30, 12, 30}}));
  const std::unique_ptr<VyrHybProject> project(VyrCreateTopProject(factory_, NewData(), wire, block, &down));
  project->Run();
  VyrBody* const laid = Keep(project->GetResult());
  const auto countFaces = [&] {
    const Front op = Make(block, laid);
    return Run(*op, {block, laid})->GetNbCells(2);
  };
  // Counted before the extrapolation, as the number to compare with. Each call makes a new
  // operator from the same block and wire.
  const int count = countFaces();
  const std::unique_ptr<VyrExtrapolOpWireOnShell> extrapolation(
      VyrCreateExtrapolOpWireOnShell(factory_, NewData(), laid, block));
  try {
    extrapolation->Run();
    // The failure is reported without ending the test, so the counts are compared in any case.
    ADD_FAILURE() << "no error";
  } catch (const VyrError& error) {
    VyrListPtr<VyrKroDiagnosis> diagnoses;
    error.GetDiagnosisList(diagnoses, 1);
    VyrListPtrVyrBody shown;
    // The error brings along bodies that show the place. They live in the same factory and are
    // kept, so that the fixture looks after them.
    for (const VyrKroDiagnosis* const diagnosis : diagnoses) diagnosis->GetBodiesMade(shown);
    for (VyrBody* const body : shown) Keep(body);
  }
  // An equal number of faces shows that the failed run left no trace on the block or the wire that
  // a later cut would take up.
  EXPECT_EQ(countFaces(), count);
}
