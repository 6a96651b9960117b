/*
 * Checks how wires on a shell are carried on from their ends, over edges, corners, gaps and seams,
 * up to a border, a given length or an obstacle. The tests build a shell, lay a wire on it, mark
 * the ends to extend or leave the choice to the operator, and run it. The result holds the wire
 * first and its extensions as further domains, which are compared with lengths and end points
 * worked out by hand. Failures are read from the error, which carries copies of the wire and of
 * what it had grown to.
 */
#include <sstream>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "JoinedSheets.h"
#include "MovedBody.h"
#include "PatchBody.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "VyrCircle.h"
#include "VyrCreateTopAssemble.h"
#include "VyrCreateTopHealOperator.h"
#include "VyrCylinder.h"
#include "VyrError.h"
#include "VyrErrors.h"
#include "VyrExtrapolDefaultTool.h"
#include "VyrExtrapolOpWireOnShell.h"
#include "VyrHybAssemble.h"
#include "VyrKroContainer.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroOutput.h"
#include "VyrKroReplayContext.h"
#include "VyrKroStream.h"
#include "VyrMathConstants.h"
#include "VyrNurbsSurface.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrReplay.h"
#include "VyrSphere.h"
#include "VyrTopExtrapolWireOnShell.h"
#include "VyrTopHealOperator.h"
#include "VyrTopLayDownWiresOnShell.h"
#include "VyrTopSplitShellByWires.h"

namespace {

// Expected where the way on meets the wire, its own earlier part or the way from the other end.
constexpr char kCrossing[] = "TopOpInExtrapolWireOnShellSelfIntersection_ERR_6051";

// With no end marked the operator itself picks the ends that can go on.
enum Ends { kMarkNone, kMarkEnd, kMarkBoth };

class ExtrapolationOnShell : public CellsTest {
protected:
  // The polyline as it lies on the shell.
  VyrBody* Lay(VyrBody* shell, const std::vector<VyrMathPoint>& points) {
    return Lay(shell, MakePolyline(*factory_, points));
  }
  // The operator gets the line as it is and projects it; tests that need a wire off the shell pass
  // their polyline on without this step.
  VyrBody* Lay(VyrBody* shell, VyrBody* line) {
    VyrTopLayDownWiresOnShell lay(factory_, nullptr, nullptr, Keep(line), shell);
    lay.Run();
    return Keep(lay.GetResult());
  }
  // Ends are taken from the first domain, so in a body of several wires the others stay unmarked.
  // A length of 0 sets no limit; otherwise the way stops at the first edge it reaches after that
  // length.
  static void Mark(VyrExtrapolOpWireOnShell& op, const VyrBody* wire, Ends ends, double length = 0) {
    VyrVertex *first = nullptr, *last = nullptr;
    wire->GetDomain(1)->GetExtremities(first, last);
    if (ends != kMarkNone) op.Append(last, length);
    if (ends == kMarkBoth) op.Append(first, length);
  }
  // For runs that succeed, which answer 1 here. The input must keep its exact length, and the
  // first domain of the result must be as long as the wire was, so that growth shows up in further
  // domains only. This holds for bodies of a single wire.
  VyrBody* Run(VyrExtrapolOpWireOnShell& op, const VyrBody* wire, VyrBody* shell) {
    const double before = MeasureLength(wire);
    EXPECT_EQ(op.Run(), 1);
    VyrBody* const result = Keep(op.GetResult());
    EXPECT_EQ(FindFaults(result), "");
    EXPECT_EQ(result->IsLyingOn(shell), 2);
    EXPECT_EQ(MeasureLength(wire), before);
    EXPECT_NEAR(MeasureLength(result->GetDomain(1)), before, 1e-9);
    return result;
  }
  // Key of the error. It shows a copy of the wire, and one of what that had grown to.
  std::string GetErrorOf(const std::function<void()>& call, double* growth = nullptr) {
    // Whoever passes growth expects a grown copy, and without it there must be none. A call that
    // throws nothing gives an empty key, which matches no expected one.
    try {
      call();
    } catch (const VyrError& error) {
      VyrListPtr<VyrKroDiagnosis> diagnoses;
      error.GetDiagnosisList(diagnoses, 1);
      VyrListPtrVyrBody wires, grown;
      // The list counts from 1 and is read only if it has exactly one entry; otherwise the bodies
      // stay empty and the size check below reports it.
      if (diagnoses.Size() == 1) diagnoses[1]->GetLocation(wires, grown);
      EXPECT_EQ(wires.Size(), 1);
      EXPECT_EQ(grown.Size(), growth ? 1 : 0);
      for (VyrBody* const body : wires) Keep(body);
      // Only what was added counts, not the wire itself.
      for (VyrBody* const body : grown) *growth = MeasureLength(Keep(body)) - MeasureLength(wires[1]);
      return error.GetMsgId();
    }
    return "";
  }
};

// Edges are counted from 1, and their lengths come in the order in which the wire holds them.
std::vector<double> GetLengths(const VyrDomain* wire) {
  std::vector<double> lengths;
  for (int i = 1; i <= wire->GetNbCells(); ++i) lengths.push_back(static_cast<VyrEdge*>(wire->GetCell(i))->GetLength());
  return lengths;
}

TEST_F(ExtrapolationOnShell, GoesStraightOnOverSmoothAndSharpEdges) {
  // Across an edge the way keeps its slope as if the faces were rolled out flat, so a piece is the
  // hypotenuse of its run along the shell and its drift to the side.
  const auto slanted = [](double x, double y) { return std::hypot(x, y); };
  // Arc length of the bend, a quarter turn of radius 5. The shell has a floor of 10 before it,
  // then a wall of 10 and a roof of 10, all 8 wide.
  const double quarter = 2.5 * VyrPI;
  // A wall and a floor of two by two faces each.
  PatchBody fold(*factory_);
  // The planes meet along the y axis. Each carries four faces of 10 by 10, so that four of them
  // share the corner (0, 10, 0) on the fold.
  for (const VyrMathPlane& side : {VyrMathPlane(VyrMathO), VyrMathPlane(VyrMathO, {0, 1, 0}, {0, 0, 1})}) {
    VyrPlane* const plane = factory_->CreatePlane(side);
    plane->SetLimits({{0, 0, plane}, {20, 20, plane}});
    fold.AddPatches(plane, 2, 2);
  }
  // In the second case the wire climbs 2 in y on 4 in x. From (6, 4) it reaches the bend at y = 6
  // and the side at y = 8 after 4 more of arc, an angle of 4 / 5 = 0.8, which gives the end point.
  const struct {
    const char* name;
    VyrBody* shell;
    std::vector<VyrMathPoint> wire;
    // One length for each edge of the extension, the wire not included.
    std::vector<double> lengths;
    VyrMathPoint end;
    // The way goes on past this length to the next edge: asked for 5 on the bend, it has come
    // about 4.02 at the first edge and stops at the second, after about 11.9.
    double asked = 0;
  } cases[] = {
      {"to the far end of a bend",
       MakeBend(*factory_),
       {{2, 2, 0}, {6, 2.4, 0}},
       {slanted(4, 0.4), slanted(quarter, 0.1 * quarter), slanted(10, 1), slanted(10, 1)},
       {5, 4.8 + 0.1 * quarter, 15}},
      {"over the side of the bend",
       MakeBend(*factory_),
       {{2, 2, 0}, {6, 4, 0}},
       {slanted(4, 2), slanted(4, 2)},
       {10 + 5 * std::sin(0.8), 8, 5 - 5 * std::cos(0.8)}},
      {"by a length, to the next edge",
       MakeBend(*factory_),
       {{2, 2, 0}, {6, 2.4, 0}},
       {slanted(4, 0.4), slanted(quarter, 0.1 * quarter)},
       {15, 2.8 + 0.1 * quarter, 5},
       5},
      {"by a length, from a corner of flat faces",
       MakeGridShell(*factory_, 3),
       {{15, 5, 0}, {20, 10, 0}},
       {slanted(10, 10)},
       {30, 20, 0},
       3},
      {"into a corner where it may not turn",
       MakeBox(*factory_, VyrMathO, 10, 10, 10),
       {{2, 2, 10}, {4, 4, 10}},
       {slanted(6, 6)},
       {10, 10, 10}},
      {"through corners of flat faces",
       MakeGridShell(*factory_, 3),
       {{2, 2, 0}, {4, 4, 0}},
       {slanted(6, 6), slanted(10, 10), slanted(10, 10)},
       {30, 30, 0}},
      {"over a corner of four faces on a fold",
       fold.MakeShell(),
       {{0, 12, 4}, {0, 10, 0}},
       {slanted(10, 5), slanted(10, 5)},
       {20, 0, 0}},
      {"along an edge between faces", MakeGridShell(*factory_, 3), {{12, 10, 0}, {14, 10, 0}}, {6, 10}, {30, 10, 0}},
      {"up to a hole", MakeHoledSheet(*factory_, 20, 10, 2), {{2, 5, 0}, {4, 5, 0}}, {4}, {8, 5, 0}},
      {"past a hole that it touches",
       MakeHoledSheet(*factory_, 20, 10, 2),
       {{2, 3, 0}, {4, 3, 0}},
       {6, 10},
       {20, 3, 0}},
  };
  for (const auto& it : cases) {
    Keep(it.shell);
    // These wires are straight where they end, so their own curves have to lead the same way as
    // new ones.
    for (const bool usesCurves : {false, true}) {
      SCOPED_TRACE(testing::Message() << it.name << (usesCurves ? ", on the wire's curves" : ""));
      VyrBody* const wire = Lay(it.shell, it.wire);
      VyrExtrapolOpWireOnShell op(factory_, nullptr, wire, it.shell);
      op.SetUseExistingGeometry(usesCurves);
      Mark(op, wire, kMarkEnd, it.asked);
      const VyrBody* const result = Run(op, wire, it.shell);
      ASSERT_EQ(result->GetNbDomains(), 2);
      const auto* const extension = static_cast<VyrWire*>(result->GetDomain(2));
      const std::vector<double> lengths = GetLengths(extension);
      // The loop below indexes both lists, so their sizes have to agree first.
      ASSERT_EQ(lengths.size(), it.lengths.size());
      for (std::size_t i = 0; i < lengths.size(); ++i) EXPECT_NEAR(lengths[i], it.lengths[i], 1e-3);
      // Wire and extension share the vertex itself, not just its place. These wires have a single
      // edge, whose end is vertex 1.
      EXPECT_EQ(extension->GetVertex(0), static_cast<VyrWire*>(result->GetDomain(1))->GetVertex(1));
      // Vertices count from 0, so a wire of n edges ends in vertex n.
      EXPECT_NEAR(extension->GetVertex(extension->GetNbCells())->GetMathPoint().DistanceTo(it.end), 0, 2e-3);
    }
  }
}

// The first edges on are hardly longer than the resolution, or too short to be.
TEST_F(ExtrapolationOnShell, GoesOnFromBesideACorner) {
  VyrBody* const shell = Keep(MakeGridShell(*factory_, 2));
  // Where the wire ends relative to the corner (10, 10) in the middle of the shell: so far to the
  // left of its way, so far before it, and at which angle to x.
  const struct {
    double beside, before, angle;
  } cases[] = {{0.0003, 0.002, 0.3},
               {0.0008, 0.0008, 0.3},
               {0.0012, 0.002, 2.5},
               {0.0001, 0.009, 0.02},
               // laid along an edge, and the next one, at their end
               {0.0009, 0.0001, 0.35},
               {0.0005, 3, 0.01},
               {0.0007, -0.01, 0.04},
               // on the other side of it than the face behind
               {-0.0008, 3, 0.3}};
  for (const auto& [beside, before, angle] : cases) {
    SCOPED_TRACE(testing::Message() << beside << " beside, " << before << " before, at " << angle);
    const VyrMathVector way(std::cos(angle), std::sin(angle), 0), aside(-way.GetY(), way.GetX(), 0);
    // For 0.0003 beside, 0.002 before and an angle of 0.3 the wire ends at about (9.9980, 9.9997).
    const VyrMathPoint end = VyrMathPoint(10, 10, 0) + aside * beside - way * before;
    VyrBody* const wire = Lay(shell, {end - way * 5, end});
    // At these angles y changes less than x, so the way meets a border in x first, 10 away from
    // the corner. The absolute value serves the angle of 2.5, where it runs towards smaller x.
    const VyrMathPoint border = VyrMathPoint(10, 10, 0) + way * (10 / std::abs(way.GetX()));
    for (const int onOldCurve : {0, 1}) {
      VyrExtrapolOpWireOnShell op(factory_, nullptr, wire, shell);
      op.SetUseExistingGeometry(onOldCurve);
      Mark(op, wire, kMarkEnd);
      const auto* const extension = static_cast<VyrWire*>(Run(op, wire, shell)->GetDomain(2));
      ASSERT_TRUE(extension);
      // The border point is measured from the corner itself, so the tolerance includes the small
      // offset to the side.
      EXPECT_LT(extension->GetVertex(extension->GetNbCells())->GetMathPoint().DistanceTo(border), 5e-3);
    }
  }
}

// Healed panels end at different heights. At a flat angle the way runs along their joint for a while, and begins on the
// next panel beside its end.
TEST_F(ExtrapolationOnShell, CrossesAJointAtAFlatAngle) {
  // A lower panel runs the whole width up to y = 394. Above it two panels meet at x = 516, and
  // gaps of 0.002 and steps of a few thousandths separate the three.
  constexpr double kSize = 800, kSeam = 394, kCut = 516, kGap = 0.002, kStep = 0.003;
  const struct {
    double left, low, right, high, height;
  } places[] = {{0, 0, kSize, kSeam, 0},
                {kCut + kGap, kSeam + kGap, kSize, kSize, -kStep / 2},
                {0, kSeam + kGap, kCut, kSize, kStep}};
  VyrListPtrVyrBody panels;
  VyrSurface* surface = nullptr;
  for (const auto& it : places) {
    // The loop leaves the surface of the last panel, the upper left one, in this variable. The
    // wire is drawn on it below.
    surface = MakeBonnetPanel(*factory_, kSize, kSize, {it.left, it.low, it.height}, {it.right, it.high, it.height});
    panels.Append(Keep(MakeSurfaceBody(*factory_, surface)));
  }
  // The joining distance of 0.1 has to exceed the gaps and the steps between the panels.
  const std::unique_ptr<VyrTopHealOperator> heal(
      VyrCreateTopHealOperator(factory_, &data_, Keep(JoinSheets(panels, 0.1))));
  heal->SetGlobalHealing(1);
  heal->Run();
  VyrBody* const shell = Keep(heal->GetResult());
  for (const double slope : {0.02, 0.04}) {
    SCOPED_TRACE(slope);
    VyrSurParam ends[2];
    for (const int k : {0, 1}) {
      // For a slope of 0.02 the wire runs from (450, 396) to (390, 394.8). Carried on it meets the
      // joint at x = 350, and backwards it crosses the cut at 516 just above the joint.
      const double x = 450 - 60 * k, y = kSeam + slope * (x - 350);
      // The crown of the panel in x and y, raised by its step; the point must lie on the surface
      // for its parameters to fit.
      surface->GetParam({x, y, 0.12 * (x * (1 - x / kSize) + y * (1 - y / kSize)) + kStep}, ends[k]);
    }
    VyrBody* const wire = Lay(shell, MakeWireBody(*factory_, {factory_->CreatePLine(surface, ends[0], ends[1])}));
    VyrExtrapolOpWireOnShell op(factory_, nullptr, wire, shell);
    // No end is marked, so the wire grows both ways across the whole width.
    const VyrBody* const result = Run(op, wire, shell);
    double length = 0;
    for (int i = 1; i <= result->GetNbDomains(); ++i) length += MeasureLength(result->GetDomain(i));
    // The slope of the crown goes from 0.12 to -0.12. Half its mean square, 0.12 * 0.12 / 6, is
    // what the arc adds to each unit of width, about 1.9 in all. The slant adds up to 0.64, hence
    // the tolerance of 1.
    EXPECT_NEAR(length, kSize * (1 + 0.12 * 0.12 / 6), 1);
  }
}

// It ends beside the next panel, and goes on there.
TEST_F(ExtrapolationOnShell, GoesOnFromBesideAGap) {
  // Once the next panel lies 0.03 further along, once 0.03 higher. Both are within the 0.05
  // allowed for joining.
  for (const VyrMathVector& gap : {VyrMathVector(0.03, 0, 0), VyrMathVector(0, 0, 0.03)}) {
    VyrBody* const shell =
        Keep(JoinSheets({Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0})),
                         Keep(MakeSheet(*factory_, VyrMathPoint(10, 0, 0) + gap, {10, 0, 0}, {0, 10, 0}))},
                        0.05));
    VyrBody* const wire = Lay(shell, {{5, 4, 0}, {9.98, 4, 0}});
    VyrExtrapolOpWireOnShell op(factory_, nullptr, wire, shell);
    Mark(op, wire, kMarkEnd);
    // The extension is just as long as the next panel. Neither the 0.02 left before the edge nor
    // the gap adds to it; with the 0.02 alone the sum would be 15.
    EXPECT_NEAR(MeasureLength(Run(op, wire, shell)), 4.98 + 10, 2e-3);
  }
}

// What reaches 1.4 resolutions over a sharp fold lies on both sides of it.
TEST_F(ExtrapolationOnShell, GoesOnFromRightBehindAFold) {
  const double fold = 2.4, angle = 0.4, over = 0.0014;
  // The second sheet turns back over the first at an angle of about 0.74. A point 0.0014 from the
  // fold on one of them is then 0.0014 * sin(2.4) = 0.00095 from the other, less than a
  // resolution.
  const VyrMathVector down(std::cos(fold), 0, std::sin(fold));
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, VyrMathO, {-10, 0, 0}, {0, 10, 0})),
                           Keep(MakeSheet(*factory_, VyrMathO, down * 10, {0, 10, 0}))};
  const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory_, &data_, &sheets));
  join->Run();
  VyrBody* const shell = Keep(join->GetResult());
  // Takes x on the rolled out sheets, negative on the first and positive on the second, and moves
  // y in proportion, so that the points form a straight way across the fold.
  const auto getPoint = [&](double x) {
    return VyrMathPoint(0, 3 + x * std::tan(angle), 0) + (x < 0 ? VyrMathVector(x, 0, 0) : down * x);
  };
  // The wire comes over the fold from either sheet and ends right behind it on the other.
  for (const int side : {1, -1}) {
    VyrBody* const wire = Lay(shell, {getPoint(-4 * side), getPoint(0), getPoint(over * side)});
    VyrExtrapolOpWireOnShell op(factory_, nullptr, wire, shell);
    Mark(op, wire, kMarkEnd);
    const auto* const extension = static_cast<VyrWire*>(Run(op, wire, shell)->GetDomain(2));
    ASSERT_TRUE(extension);
    const VyrMathPoint end = extension->GetVertex(extension->GetNbCells())->GetMathPoint();
    // On the second sheet the way reaches the far edge, where y is about 7.2. On the first it
    // leaves at the side first, as y falls from 3 to 0 at x = -7.1.
    EXPECT_LT(end.DistanceTo(getPoint(side > 0 ? 10 : -3 / std::tan(angle))), 0.02);
  }
}

// On a cylinder the way is a helix, wherever the surface begins and however it is cut. The wire lies before the seam,
// on it or behind it.
TEST_F(ExtrapolationOnShell, WindsRoundACylinder) {
  constexpr double kRadius = 5, kHeight = 20, kLow = 5, kHigh = 5.1, kTurn = 0.02;
  // Rise over length of the wire. It climbs 0.1 while it goes 5 * 0.02 = 0.1 round, so the helix
  // rises at 45 degrees.
  const double sine = (kHigh - kLow) / std::hypot(kHigh - kLow, kRadius * kTurn);
  for (const double begin : {0.0, 1.0, -2.5}) {
    for (const int count : {1, 2, 3}) {
      VyrSurface* const side = factory_->CreateCylinder(VyrMathAxis(), kRadius, begin, begin + Vyr2PI, 0, kHeight);
      VyrBody* const shell = Keep(MakeSurfaceBody(*factory_, side, count, 1));
      // Angles from the seam. The wire is 0.02 long in angle, so it lies before the seam, across
      // it, from it onwards or well behind it.
      for (const double start : {-0.1, -0.01, 0.0, 0.3}) {
        SCOPED_TRACE(testing::Message() << begin << ", " << count << " faces, wire from " << start);
        const auto getPoint = [&](double angle, double height) {
          return VyrMathPoint(kRadius * std::cos(begin + angle), kRadius * std::sin(begin + angle), height);
        };
        VyrBody* const wire = Lay(shell, {getPoint(start, kLow), getPoint(start + kTurn, kHigh)});
        VyrExtrapolOpWireOnShell op(factory_, nullptr, wire, shell);
        const VyrBody* const result = Run(op, wire, shell);
        // The wire and one extension from each end.
        EXPECT_EQ(result->GetNbDomains(), 3);
        // Whatever the start, a helix from bottom to top has the length 20 / sine, about 28.3.
        EXPECT_NEAR(MeasureLength(result), kHeight / sine, 2e-3);
        // Angle of the helix over the whole height, 0.02 * 20 / 0.1 = 4. From height 5 upwards
        // three quarters of it are left, so the end lies 3 beyond the start.
        const double turn = kTurn * kHeight / (kHigh - kLow);
        const auto* const last = static_cast<VyrWire*>(result->GetDomain(3));
        const VyrMathPoint end = getPoint(start + turn * (kHeight - kLow) / kHeight, kHeight);
        EXPECT_NEAR(last->GetVertex(last->GetNbCells())->GetMathPoint().DistanceTo(end), 0, 5e-3);
      }
    }
  }
}

// Round the fillet between two plates the way on would cover itself if it were longer than a turn.
TEST_F(ExtrapolationOnShell, GoesOnOverATightBend) {
  // The fillet is only 0.06 * 0.7 = 0.042 long, while the plates measure 2.
  constexpr double kRadius = 0.06, kTurn = 0.7, kSize = 2;
  PatchBody parts(*factory_);
  // Where the fillet ends and the second plate begins, in the direction the fillet has turned to.
  const VyrMathPoint behind(kRadius * std::sin(kTurn), 0, kRadius * (1 - std::cos(kTurn)));
  const std::pair<VyrSurface*, double> surfaces[] = {
      {factory_->CreatePlane(VyrMathPlane({-kSize, 0, 0}, {1, 0, 0}, {0, 1, 0})), kSize},
      {factory_->CreateCylinder(VyrMathAxis({0, 0, kRadius}, {0, 0, -1}, {1, 0, 0}, {0, -1, 0}), kRadius, 0, kTurn,
                                -kSize, 0),
       kRadius * kTurn},
      {factory_->CreatePlane(VyrMathPlane(behind, {std::cos(kTurn), 0, std::sin(kTurn)}, {0, 1, 0})), kSize}};
  // The length spans the first parameter. On the cylinder that is arc length and not the angle
  // given when it was created.
  for (const auto& [surface, length] : surfaces) {
    // The axis of the cylinder points against y, so its second parameter runs from -2 to 0 where
    // that of the plates runs from 0 to 2. For the same reason its normal is opposite to theirs,
    // and its face is turned round.
    const bool isBend = length < kSize;
    const double low = isBend ? -kSize : 0, high = isBend ? 0 : kSize;
    parts.AddFace(surface, {parts.MakePolygon(surface, {{0, low}, {length, low}, {length, high}, {0, high}})},
                  isBend ? -1 : 1);
  }
  VyrBody* const shell = Keep(parts.MakeShell());
  // The shell is put together by hand here, so it is checked before anything is built on it.
  ASSERT_EQ(FindFaults(shell), "");
  VyrBody* const wire = Lay(shell, {{-1.5, 1, 0}, {-0.5, 1, 0}});
  VyrExtrapolOpWireOnShell op(factory_, nullptr, wire, shell);
  Mark(op, wire, kMarkEnd);
  const VyrBody* const result = Run(op, wire, shell);
  // The wire begins 1.5 before the fillet and crosses it squarely: 1.5 + 0.042 + 2 = 3.542.
  EXPECT_NEAR(MeasureLength(result), 1.5 + kRadius * kTurn + kSize, 1e-6);
}

// On its own curve an arc may come to the border or back to its start.
TEST_F(ExtrapolationOnShell, GoesOnWithItsCurvature) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-10, -10, 0}, {20, 0, 0}, {0, 20, 0}));
  // Both circles pass through the origin with their centres below. That of radius 12 leaves the
  // sheet, that of radius 3 fits on it and closes.
  for (const double radius : {12, 3}) {
    const VyrMathPlane plane({0, -radius, 0});
    VyrBody* const wire =
        Lay(sheet, MakeWireBody(*factory_, {factory_->CreateCircle(plane, radius, VyrPIBY2, VyrPIBY2 + 0.25)}));
    VyrExtrapolOpWireOnShell op(factory_, nullptr, wire, sheet);
    // With 2 the way keeps the curvature of the arc, instead of going straight on from its end.
    op.SetUseExistingGeometry(2);
    Mark(op, wire, kMarkEnd);
    if (radius > 10) {
      // The arc begins at the top of its circle and meets the border at x = -10, after an angle of
      // asin(10 / 12) = 0.985 and a length of about 11.8.
      EXPECT_NEAR(MeasureLength(Run(op, wire, sheet)), radius * std::asin(10 / radius), 2e-3);
    } else {
      double growth = 0;
      EXPECT_EQ(GetErrorOf([&] { op.Run(); }, &growth), kCrossing);
    }
  }
}

// Seen from above a free form continues its wires straight on, as its parameters are x and y.
TEST_F(ExtrapolationOnShell, FollowsAFreeForm) {
  constexpr double kRadius = 50;
  VyrBody* const saddle = Keep(MakeSaddle(*factory_, kRadius, 10));
  const auto getPoint = [](double x, double y) { return VyrMathPoint(x, y, (x * x - y * y) / (2 * kRadius)); };
  // A wire of only 0.1 in x sets the direction, a slope of 0.2. Back to x = -10 that gives y = -3
  // - 1 = -4, and on to x = 10 it gives y = -3 + 3 = 0.
  VyrBody* const wire = Lay(saddle, {getPoint(-5, -3), getPoint(-4.9, -2.98)});
  VyrExtrapolOpWireOnShell op(factory_, nullptr, wire, saddle);
  const VyrBody* const result = Run(op, wire, saddle);
  ASSERT_EQ(result->GetNbDomains(), 3);
  // An extension at the start runs in the direction of the wire, so its vertex 0 is the outer end
  // on the border.
  const auto* const back = static_cast<VyrWire*>(result->GetDomain(2));
  const auto* const forth = static_cast<VyrWire*>(result->GetDomain(3));
  EXPECT_EQ(forth->GetNbCells(), 2);
  EXPECT_NEAR(back->GetVertex(0)->GetMathPoint().DistanceTo(getPoint(-10, -4)), 0, 0.01);
  // The way forth is about three times as long as the way back, so a small error in direction
  // shifts its end further.
  EXPECT_NEAR(forth->GetVertex(2)->GetMathPoint().DistanceTo(getPoint(10, 0)), 0, 0.05);
}

// On a ball it follows a great circle, over the pole or beside it, however many faces meet there.
TEST_F(ExtrapolationOnShell, GoesOnOverDomes) {
  constexpr double kRadius = 10;
  VyrSurface* const half = factory_->CreateSphere(VyrMathAxis(), kRadius, 0, Vyr2PI, 0, VyrPI / 2);
  for (const int count : {1, 2, 4}) {
    VyrBody* const dome = Keep(MakeSurfaceBody(*factory_, half, count, 1));
    // Tilt of the circle against the pole: 0 leads right over it, 0.01 passes it at a distance of
    // 0.1.
    for (const double aside : {0.0, 0.01, 0.3, 1.2}) {
      SCOPED_TRACE(testing::Message() << count << " faces, " << aside << " aside");
      // Both vectors span the plane of the circle, and the start lies on the rim. However it is
      // tilted, the circle comes down to the rim again on the opposite side, after half a turn.
      const VyrMathVector start(1, 0, 0), way(0, std::sin(aside), std::cos(aside));
      const auto getPoint = [&](double angle) {
        return VyrMathO + (start * std::cos(angle) + way * std::sin(angle)) * kRadius;
      };
      // The wire covers the angles from 0.4 to 0.6 only. Both ends are left unmarked and have to
      // reach the rim.
      VyrCircle* const circle = factory_->CreateCircle(VyrMathPlane(VyrMathO, start, way), kRadius, 0.4, 0.6);
      VyrBody* const wire = Lay(dome, MakeWireBody(*factory_, {circle}));
      VyrExtrapolOpWireOnShell op(factory_, nullptr, wire, dome);
      const VyrBody* const result = Run(op, wire, dome);
      EXPECT_NEAR(MeasureLength(result), kRadius * VyrPI, 2e-3);
      const auto* const last = static_cast<VyrWire*>(result->GetDomain(result->GetNbDomains()));
      EXPECT_NEAR(last->GetVertex(last->GetNbCells())->GetMathPoint().DistanceTo(getPoint(VyrPI)), 0, 2e-3);
    }
  }
}

// From face to face it stays on its circle: only so it just touches the far border, and goes on behind that.
TEST_F(ExtrapolationOnShell, TouchesTheFarBorderOfABelt) {
  // The belt lies between 60 degrees south and north and goes round for 240 degrees, in three by
  // three faces.
  constexpr double kRadius = 10, kUp = VyrPI / 3, kEnd = 4 * VyrPI / 3, kPast = 0.06;
  VyrBody* const belt =
      Keep(MakeSurfaceBody(*factory_, factory_->CreateSphere(VyrMathAxis(), kRadius, 0, kEnd, -kUp, kUp), 3, 3));
  // The circle begins on the upper border, where it is highest. Half a turn later it is lowest and
  // touches the lower border, 0.06 of longitude before the belt ends.
  const double start = kEnd - VyrPI - kPast;
  const VyrMathVector out(std::cos(start) * std::cos(kUp), std::sin(start) * std::cos(kUp), std::sin(kUp)),
      east(-std::sin(start), std::cos(start), 0);
  VyrCircle* const circle = factory_->CreateCircle(VyrMathPlane(VyrMathO, out, east), kRadius, 0, 0.15);
  VyrBody* const wire = Lay(belt, MakeWireBody(*factory_, {circle}));
  VyrExtrapolOpWireOnShell op(factory_, nullptr, wire, belt);
  // The last 0.06 are an angle round the axis. Along a circle tilted by 60 degrees they shrink to
  // about half, 0.03, so the way is about 3.17 * 10 = 31.7 long.
  const double angle = VyrPI + std::atan(std::tan(kPast) * std::cos(kUp));
  EXPECT_NEAR(MeasureLength(Run(op, wire, belt)), kRadius * angle, 2e-3);
}

TEST_F(ExtrapolationOnShell, RefusesAMissingOrAWrongFactory) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, {30, 0, 0}, {0, 30, 0}));
  VyrBody* const wire = Lay(sheet, {{5, 5, 0}, {10, 5, 0}, {15, 10, 0}});
  VyrListPtrVyrBody wires{wire};
  // Without a factory the creator answers null and does not throw.
  EXPECT_FALSE(VyrCreateSplitShellByWiresBasicExtrapol(nullptr, nullptr, &wires, sheet));
  VyrGeoFactory* const elsewhere = VyrCreateKroContainer();
  // The constructor takes a factory in which the wire does not live; the error comes with the
  // first end appended.
  VyrExtrapolOpWireOnShell op(elsewhere, nullptr, wire, sheet);
  EXPECT_THROW(op.Append(CellAt<VyrVertex>(wire, {10, 5, 0}), 1), VyrTopOpInError);
}

TEST_F(ExtrapolationOnShell, TellsWhyAWireCannotGoOn) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, {30, 0, 0}, {0, 30, 0}));
  VyrBody* const box = Keep(MakeBox(*factory_, VyrMathO, 10, 10, 10));
  const struct {
    const char* name;
    VyrBody* shell;
    std::vector<VyrMathPoint> wire;
    Ends ends;
    // The last pieces count in full, beyond the crossing. Round the box that is 6 to the first
    // edge, 30 over three sides and 10 over the whole top again, 46. On the sheet the way from
    // (15, 10) meets the wire after 5 but is counted to the border, 10.
    double length;  // how far it came
  } cases[] = {
      {"round a box to its own start", box, {{2, 5, 10}, {4, 5, 10}}, kMarkEnd, 46},
      {"into its own wire", sheet, {{5, 5, 0}, {25, 5, 0}, {25, 15, 0}, {15, 15, 0}, {15, 10, 0}}, kMarkEnd, 10},
      {"into its own wire, on an edge of the shell",
       Keep(MakeGridShell(*factory_, 3)),
       {{8, 2, 0}, {12, 6, 0}, {18, 6, 0}, {18, 4, 0}, {16, 4, 0}},
       kMarkEnd,
       16},
      {"both ends meet each other",
       sheet,
       {{10, 10, 0}, {12, 5, 0}, {18, 5, 0}, {20, 10, 0}, {14, 15, 0}},
       kMarkBoth,
       std::hypot(8, 20) + std::hypot(14, 35 / 3.0)},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    VyrBody* const wire = Lay(it.shell, it.wire);
    // Each case gets its own journal, so that an empty one proves that the failed run entered
    // nothing.
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    VyrTopData data(level_, journal.get());
    VyrExtrapolOpWireOnShell op(factory_, &data, wire, it.shell);
    Mark(op, wire, it.ends);
    double growth = 0;
    EXPECT_EQ(GetErrorOf([&] { op.Run(); }, &growth), kCrossing);
    // Where both ends meet, the growth is the sum of both ways to the border: from (10, 10) to (2,
    // 30), and from (14, 15) to (0, 26.7).
    EXPECT_NEAR(growth, it.length, 1e-3);
    EXPECT_FALSE(journal->HasItems());
  }

  // Round a ball it comes back, however many faces that has.
  VyrSurface* const sphere = factory_->CreateSphere(VyrMathAxis(), 25);
  // A great circle closes after one turn and meets the wire again, hence the same key as above.
  for (const int count : {1, 2}) {
    VyrBody* const ball = Keep(MakeSurfaceBody(*factory_, sphere, count, 1));
    VyrBody* const start = Lay(ball, MakeWireBody(*factory_, {factory_->CreatePLine(sphere, {50, 3}, {50.9, 3.5})}));
    VyrExtrapolOpWireOnShell op(factory_, nullptr, start, ball);
    Mark(op, start, kMarkEnd);
    double growth = 0;
    EXPECT_EQ(GetErrorOf([&] { op.Run(); }, &growth), kCrossing);
  }

  // Round a torus it may wind for ever, and nearly so round a tube.
  const double turn = 0.01, radius = 10 + 3 * std::cos(turn);
  VyrSurface* const tube = factory_->CreateCylinder(VyrMathAxis(), 13, 0, Vyr2PI, -10, 10);
  // On the cylinder it rises 0.000015 in an angle of 0.01, which is less than 0.01 a turn. To
  // climb the 10 up to the border would take over a thousand turns.
  const std::pair<VyrBody*, VyrMathPoint> endless[] = {
      {MakeTorus(*factory_, VyrMathAxis(), 10, 3),
       {radius * std::cos(turn), radius * std::sin(turn), 3 * std::sin(turn)}},
      {MakeSurfaceBody(*factory_, tube, 2, 1), {13 * std::cos(turn), 13 * std::sin(turn), 1.5e-5}}};
  for (const auto& [shell, end] : endless) {
    VyrBody* const start = Lay(Keep(shell), {{13, 0, 0}, end});
    VyrExtrapolOpWireOnShell winding(factory_, nullptr, start, shell);
    Mark(winding, start, kMarkEnd);
    double growth = 0;
    // Here the turns lie side by side and do not cross, so the error has a key of its own.
    EXPECT_EQ(GetErrorOf([&] { winding.Run(); }, &growth), "TopOpInParallelExtrapolation");
  }

  VyrBody* const wire = Lay(sheet, {{5, 5, 0}, {8, 5, 0}, {8, 8, 0}});
  VyrExtrapolOpWireOnShell op(factory_, nullptr, wire, sheet);
  // Vertex 1 lies between the two edges. Only a free end can be carried on, and the refusal comes
  // with the call to Append.
  VyrVertex* const inner = static_cast<VyrWire*>(wire->GetDomain(1))->GetVertex(1);
  EXPECT_EQ(GetErrorOf([&] { op.Append(inner, 0); }), "TopOpInExtrapolWireOnShellInvalidWire_ERR_6050");

  // Nothing is shown of a body that holds more than wires.
  wire->AddDomain(Keep(MakePointBody(*factory_, {2, 2, 0}))->GetDomain(1));
  // The helper of the fixture would demand a copy of the wire, so that of the base class is called
  // by name.
  EXPECT_EQ(CellsTest::GetErrorOf([&] { op.Run(); }), "TopOpInExtrapolWireOnShellInvalidWire_ERR_6050");
}

TEST_F(ExtrapolationOnShell, ProlongsWhatIsAskedFor) {
  VyrBody* const grid = Keep(MakeGridShell(*factory_, 3));
  // Matters for marked ends on the border. Without it they stay where they are, though unmarked
  // ones do run along the border.
  const auto followBorder = [](VyrExtrapolOpWireOnShell& op) { op.SetAllowExtrapolTangentBorder(1); };
  // Stops at the first edge: a wire from 12 to 14 grows to the face it lies in, from 10 to 20.
  const auto overOneFace = [](VyrExtrapolOpWireOnShell& op) { op.SetPartialExtrapol(1); };
  // The length is that of wire and extensions together. The one from (10, 5) to (20, 10) grows
  // back to (0, 0) and on to (30, 15), so it covers 30 in x at a slope of 0.5.
  const struct {
    const char* name;
    std::vector<VyrMathPoint> wire;
    Ends ends;
    int extensions;
    double length;
    // Empty for cases that keep the defaults, and therefore tested before it is called.
    std::function<void(VyrExtrapolOpWireOnShell&)> choose = {};
  } cases[] = {
      {"from border to border", {{0, 5, 0}, {30, 5, 0}}, kMarkNone, 0, 30},
      {"one end short of the border", {{0, 5, 0}, {25, 5, 0}}, kMarkNone, 1, 30},
      {"on the border, unmarked", {{12, 0, 0}, {14, 0, 0}}, kMarkNone, 2, 30},
      {"on the border from a corner of the shell to one of the faces", {{0, 0, 0}, {10, 0, 0}}, kMarkNone, 1, 30},
      {"on the border, marked", {{12, 0, 0}, {14, 0, 0}}, kMarkBoth, 0, 2},
      {"on the border, to follow it", {{12, 0, 0}, {14, 0, 0}}, kMarkBoth, 2, 30, followBorder},
      {"ends on edge and corner of faces", {{10, 5, 0}, {20, 10, 0}}, kMarkBoth, 2, 30 * std::hypot(1, 0.5)},
      {"over one face", {{12, 5, 0}, {14, 5, 0}}, kMarkBoth, 2, 10, overOneFace},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    VyrBody* const wire = Lay(grid, it.wire);
    VyrExtrapolOpWireOnShell op(factory_, nullptr, wire, grid);
    if (it.choose) it.choose(op);
    Mark(op, wire, it.ends);
    const VyrBody* const result = Run(op, wire, grid);
    // An end that cannot go on adds no domain, not even an empty one.
    EXPECT_EQ(result->GetNbDomains(), 1 + it.extensions);
    EXPECT_NEAR(MeasureLength(result), it.length, 1e-3);
  }
}

// From one edge of it to the next: so far as is asked, or round a disc and back to the wire.
TEST_F(ExtrapolationOnShell, FollowsARoundBorder) {
  constexpr double kRadius = 10;
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  PatchBody parts(*factory_);
  PatchBody::Loop rim;
  // Four arcs of a quarter turn, so the border has edges at which a way of limited length can
  // stop.
  for (const double start : {0.0, 0.5, 1.0, 1.5})
    rim.push_back({factory_->CreatePCircle(plane, {0, 0}, kRadius, start * VyrPI, (start + 0.5) * VyrPI)});
  parts.AddFace(plane, {rim});
  VyrBody* const disc = Keep(parts.MakeShell());
  VyrBody* const wire = Lay(disc, MakeArcs(*factory_, {}, kRadius, 0.2, 1, 1));
  // Asked for 20, the way stops at the next end of an arc, at half a turn. From the start of the
  // wire at 0.2 that makes 10 * (3.14 - 0.2) = 29.4. Without a limit nothing stops it before it is
  // back at the wire.
  for (const double length : {20, 0}) {
    VyrExtrapolOpWireOnShell op(factory_, nullptr, wire, disc);
    op.SetAllowExtrapolTangentBorder(1);
    Mark(op, wire, kMarkEnd, length);
    if (length > 0) {
      EXPECT_NEAR(MeasureLength(Run(op, wire, disc)), kRadius * (VyrPI - 0.2), 1e-6);
    } else {
      double growth = 0;
      EXPECT_EQ(GetErrorOf([&] { op.Run(); }, &growth), kCrossing);
    }
  }
}

// A hole is no bend to go round: the wire leaves its rim for the border on the far side.
TEST_F(ExtrapolationOnShell, GoesStraightOnBesideAHole) {
  VyrBody* const panel = Keep(MakeHoledSheet(*factory_, 40, 20, 5));
  // The hole has its centre at (20, 10) and a radius of 5, so the wire ends on the rim and touches
  // it there.
  VyrBody* const wire = Lay(panel, {{12, 15, 0}, {20, 15, 0}});
  VyrExtrapolOpWireOnShell op(factory_, nullptr, wire, panel);
  // This option lets ways follow a border, so the rim would be open to it as well.
  op.SetAllowExtrapolTangentBorder(1);
  Mark(op, wire, kMarkEnd);
  // Straight from x = 12 to the border at 40.
  EXPECT_NEAR(MeasureLength(Run(op, wire, panel)), 28, 1e-6);
}

// Each edge and each free end of the result comes from the wire or from the shell.
TEST_F(ExtrapolationOnShell, LaysWiresDownFirst) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  // Made in space and handed over as it is, so the operator has to lay it on the shell itself.
  VyrBody* const onFloor = Keep(MakePolyline(*factory_, {{2, 4, 0}, {4, 4, 0}}));
  for (const bool isMarked : {false, true}) {
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    VyrTopData data(level_, journal.get());
    VyrExtrapolOpWireOnShell op(factory_, &data, onFloor, bend);
    // The marked vertex belongs to the original wire and must be found again on the laid one.
    if (isMarked) Mark(op, onFloor, kMarkEnd, 3);
    VyrBody* const result = Run(op, onFloor, bend);
    // Marked, only the end goes on: from 4 by at least 3, to the edge at 10, which makes 8 from
    // the start at 2. Unmarked, both ends run to the borders.
    EXPECT_NEAR(MeasureLength(result), isMarked ? 8 : 30 + 2.5 * VyrPI, 1e-3);
    VyrListPtrVyrGeometry origins;
    journal->FindFirsts(result->GetDomain(1)->GetCell(1), origins, 1);
    // The history has to lead back to the edge handed in, although the wire was laid down in
    // between.
    EXPECT_TRUE(origins.Locate(onFloor->GetDomain(1)->GetCell(1)));
  }
  // The second point lies 0.1 above the floor, too far to be laid on it.
  VyrBody* const above = Keep(MakePolyline(*factory_, {{2, 4, 0}, {4, 4, 0.1}}));
  VyrExtrapolOpWireOnShell op(factory_, nullptr, above, bend);
  // The failed first run must not change the answer of the second.
  for (const int run : {1, 2}) EXPECT_THROW(op.Run(), VyrTopOpInError) << run;
}

// From a point a new wire runs over the shell on which its way begins.
TEST_F(ExtrapolationOnShell, DrawsAWireAlongAWay) {
  // Gets a copy of itself, 5 higher, as a second domain. Seen from above the two coincide, so that
  // only the face of the way tells which one is meant.
  VyrBody* const shells = Keep(MakeGridShell(*factory_, 2));
  VyrBody* const above = Keep(MakeMoved(shells, VyrMathTransformation({}, {0, 0, 5})));
  shells->AddDomain(above->GetDomain(1));
  VyrBody* const point = Keep(MakePointBody(*factory_, {2, 3, 5}));
  VyrFace* const face = CellAt<VyrFace>(above, {5, 5, 5});
  // A way begins on a face, at a place in the parameters of its surface, in a direction in space.
  // The place is filled in by the next statement.
  VyrUnfoldedWay way{face, {}, {1, 0, 0}};
  face->GetSurface()->GetParam({2, 3, 5}, way.place);
  VyrExtrapolOpWireOnShell op(factory_, nullptr, point, shells);
  op.SetWays({way}, 0);
  op.Run();
  // From x = 2 to the border at 20. The point adds no length, so all of this is the new wire.
  EXPECT_NEAR(MeasureLength(Keep(op.GetResult())), 18, 1e-6);
  // A way without a face is accepted here and refused by the run.
  op.SetWays({VyrUnfoldedWay()}, 0);
  EXPECT_THROW(op.Run(), VyrTopOpInError);
}

// Nothing is left to carry on.
TEST_F(ExtrapolationOnShell, CopiesWiresThatPassOverTheShell) {
  VyrBody* const sheet = Keep(MakeHoledSheet(*factory_, 20, 10, 2));
  // At y = 1 the line passes beside the hole, at y = 5 right through its middle.
  for (const double y : {1, 5}) {
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    VyrTopData data(level_, journal.get());
    VyrBody* const wire = Keep(MakePolyline(*factory_, {{-5, y, 0}, {25, y, 0}}));
    VyrExtrapolOpWireOnShell op(factory_, &data, wire, sheet);
    op.Run();
    VyrBody* const result = Keep(op.GetResult());
    EXPECT_EQ(result->GetNbDomains(), 1);
    // Full length, with the parts beyond the sheet and over the hole. Laid down, the wire would
    // have lost them.
    EXPECT_NEAR(MeasureLength(result), 30, 1e-9);
    VyrListPtrVyrGeometry origins;
    journal->FindFirsts(result->GetDomain(1)->GetCell(1), origins, 1);
    EXPECT_EQ(origins, VyrListPtrVyrGeometry{wire->GetDomain(1)->GetCell(1)});
  }
}

TEST_F(ExtrapolationOnShell, IsTracedAndReplayed) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrBody* const inside = Lay(bend, {{2, 2, 0}, {6, 2.4, 0}});
  // Runs along the side of the shell, for the option that lets marked ends follow it.
  VyrBody* const onBorder = Lay(bend, {{2, 0, 0}, {6, 0, 0}});
  const struct {
    const char* name;
    VyrBody* wire;
    Ends ends;
    bool isPartial = false;
    bool followsBorder = false;
  } cases[] = {
      {"unmarked", inside, kMarkNone},
      {"one end", inside, kMarkEnd},
      {"both ends", inside, kMarkBoth},
      {"over one face", inside, kMarkNone, true},
      {"along the border", onBorder, kMarkBoth, false, true},
  };
  for (const auto& [name, wire, ends, isPartial, followsBorder] : cases) {
    SCOPED_TRACE(name);
    // A journal for each case, so that the origins found below stem from this run alone.
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    VyrTopData data(level_, journal.get());
    VyrExtrapolOpWireOnShell op(factory_, &data, wire, bend);
    op.SetJournalFromEdges();
    op.SetPartialExtrapol(isPartial);
    op.SetAllowExtrapolTangentBorder(followsBorder);
    // The length of 5 has no effect in cases without marked ends.
    Mark(op, wire, ends, 5);
    VyrKroStream record, output;
    // Set for the whole operator class and not for op, hence only now, when the wires have been
    // laid. It must be in place before the run that is to be recorded.
    VyrKroOperator::SetRecordStream(&record);
    const VyrBody* const result = Run(op, wire, bend);
    // Each case must add something, or there would be no history of extensions to look at.
    EXPECT_GT(result->GetNbDomains(), 1);
    op.WriteOutput(output);
    VyrListPtrVyrCell cells;
    result->GetAllCells(cells);
    // Every vertex, edge and wire of the result needs an origin, and each origin must belong to
    // one of the two inputs.
    for (VyrCell* const cell : cells) {
      VyrListPtrVyrGeometry origins;
      journal->FindFirsts(cell, origins, 1);
      EXPECT_GT(origins.Size(), 0) << cell->GetTypeName();
      for (VyrGeometry* const origin : origins) {
        EXPECT_TRUE(static_cast<VyrCell*>(origin)->IsIn(wire) || static_cast<VyrCell*>(origin)->IsIn(bend));
      }
    }

    // The replay works in the same factory, in which wire and shell still exist.
    VyrKroReplayContext context(factory_);
    record.Rewind(&context);
    const std::unique_ptr<VyrKroOperator> loaded(VyrReplayOperator(record));
    ASSERT_TRUE(loaded);
    // The reader must take exactly what was written. Values left over would mean that the two no
    // longer agree on the format.
    EXPECT_EQ(record.GetNbValuesLeft(), 0);
    // A cast to a reference throws if the record gave an operator of another class.
    auto& replayed = dynamic_cast<VyrExtrapolOpWireOnShell&>(*loaded);
    replayed.Run();
    EXPECT_NEAR(MeasureLength(Keep(replayed.GetResult())), MeasureLength(result), 1e-9);
    output.Rewind(&context);
    std::ostringstream text;
    VyrKroOutput out(text);
    // Compares with the output written after the first run, so the replayed operator must have run
    // already.
    EXPECT_TRUE(replayed.ValidateOutput(output, out)) << text.str();
  }
}

// The first records had no options, the next ones only that of the check.
TEST_F(ExtrapolationOnShell, ReadsOldRecords) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0}));
  VyrBody* const wire = Lay(sheet, {{2, 5, 0}, {4, 5, 0}});
  // Serves only to write the common part of the records below; it is not run.
  VyrExtrapolOpWireOnShell op(factory_, nullptr, wire, sheet);
  op.RequireDefinitionOfInputAndOutputObjects();
  for (const short version : {0, 1}) {
    VyrKroStream stream;
    // The qualified call writes the part of the base class alone. What the operator itself would
    // add is then written by hand, in the layout of the old version.
    op.VyrTopOperator::WriteInput(stream);
    long position = 0;
    short header = 0;
    // Opening fills in position and header, and closing needs both again.
    stream.OpenWriteStreamHeader(position, header);
    stream.WriteShort(version, "iVersion");
    // The order matters: first the wire, then the shell.
    for (const VyrBody* const body : {wire, sheet}) stream.WriteUnsignedLong(body->GetPersistentTag());
    if (version == 1) stream.WriteBoolean(false, "CheckSelfIntersection");
    stream.CloseWriteStreamHeader(position, header);

    VyrKroReplayContext context(factory_);
    stream.Rewind(&context);
    const std::unique_ptr<VyrExtrapolOpWireOnShell> loaded(VyrExtrapolOpWireOnShell::Load(stream, 1, 2));
    ASSERT_TRUE(loaded);
    loaded->Run();
    // Options missing in the record take their defaults, so both ends run to the border and the
    // wire grows from 2 to 10.
    EXPECT_NEAR(MeasureLength(Keep(loaded->GetResult())), 10, 1e-9);
  }
}

TEST_F(ExtrapolationOnShell, SplitsShellsByWiresThatStopShort) {
  // On the cylinder it goes on as a helix that runs in five pieces over four faces.
  VyrSurface* const side = factory_->CreateCylinder(VyrMathAxis(), 5, 1, 1 + Vyr2PI, 0, 20);
  VyrPLine* const start = factory_->CreatePLine(side, {2, 3}, {3, 3.4});
  // Each piece of the way divides the face it crosses. The bend goes from 4 faces to 8 by four
  // pieces, and the cylinder from 4 to 9 by five. Splitting leaves the area as it was, 2 * 5 * 20
  // times pi for the cylinder.
  const struct {
    VyrBody* shell;
    VyrBody* wire;
    int faces;
    double area;
  } cases[] = {
      {MakeBend(*factory_), MakePolyline(*factory_, {{2, 2, 0}, {6, 2, 0}}), 8, 8 * (30 + 2.5 * VyrPI)},
      {MakeSurfaceBody(*factory_, side, 2, 2), MakeWireBody(*factory_, {start}), 9, 200 * VyrPI},
  };
  for (const auto& it : cases) {
    VyrListPtrVyrBody wires{Keep(it.wire)};
    const std::unique_ptr<VyrTopSplitShellByWires> split(
        VyrCreateSplitShellByWiresBasicExtrapol(factory_, &data_, &wires, Keep(it.shell)));
    split->Run();
    VyrBody* const result = Keep(split->GetResult());
    EXPECT_EQ(FindFaults(result), "");
    EXPECT_EQ(result->GetNbCells(2), it.faces);
    EXPECT_NEAR(MeasureArea(result), it.area, 1e-4);
  }
}

// It would run over the next wire of the body, from its start to its end on the border.
TEST_F(ExtrapolationOnShell, DoesNotRepeatAnotherWire) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, {30, 0, 0}, {0, 10, 0}));
  VyrBody* const wires = Keep(factory_->CreateBody());
  for (const double x : {2, 8}) {
    VyrWire* const wire = wires->CreateWire();
    // Each line is laid by itself, and its only edge is then put into a wire of the common body.
    wire->AddCell(CellsOf<VyrEdge>(Lay(sheet, {{x, 5, 0}, {x < 5 ? 8.0 : 30.0, 5, 0}}))[1]);
    wires->AddDomain(wire, 3);
  }
  VyrExtrapolOpWireOnShell op(factory_, nullptr, wires, sheet);
  // Marks the end of the first wire only, at x = 8. Its straight way to the border at 30 is just
  // where the second wire lies.
  Mark(op, wires, kMarkEnd);
  double growth = 0;
  EXPECT_EQ(GetErrorOf([&] { op.Run(); }, &growth), kCrossing);
}

// At both ends and over all faces, unless it is told otherwise.
TEST_F(ExtrapolationOnShell, AToolForCutsGoesOnWhereItIsTold) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrBody* const wire = Lay(bend, {{2, 2, 0}, {6, 2, 0}});
  VyrExtrapolDefaultTool tool(factory_, &data_, bend);
  // Runs the same tool again each time, so what is set between the calls adds up.
  const auto measure = [&] { return MeasureLength(Keep(tool.ExtrapolateWires(wire, nullptr, 0))); };
  EXPECT_NEAR(measure(), 30 + 2.5 * VyrPI, 1e-6);
  tool.SetPartialExtrapol(1);  // to the next edge
  // From 2 and 6 the ends grow to the edges at 0 and 10.
  EXPECT_NEAR(measure(), 10, 1e-6);
  VyrListPtrVyrVertex end{CellAt<VyrVertex>(wire, {6, 2, 0})};
  tool.SetVertices(&end);
  // The way is still limited to one face, and now the end at 6 alone goes on: from 2 to 10.
  EXPECT_NEAR(measure(), 8, 1e-6);
}

TEST_F(ExtrapolationOnShell, JoinsTheWireWithItsExtensions) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrBody* const wire = Lay(bend, {{2, 2, 0}, {6, 2, 0}});
  const std::unique_ptr<VyrTopExtrapolWireOnShell> op(VyrCreateTopExtrapolWireOnShell(factory_, &data_, wire, bend));
  EXPECT_EQ(op->Run(), 1);
  const VyrBody* const result = Keep(op->GetResult());
  EXPECT_EQ(result->GetNbDomains(), 1);
  // One edge of the wire, one back to the border at x = 0, and four on over the rest of the floor,
  // the bend, the wall and the roof.
  EXPECT_EQ(result->GetNbCells(1), 6);
  EXPECT_NEAR(MeasureLength(result), 30 + 2.5 * VyrPI, 1e-6);

  VyrTopExtrapolWireOnShell unread(factory_, &data_, wire, bend);  // takes its result along
  unread.Run();
}

}  // namespace
