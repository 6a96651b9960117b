/*
 * Turns profiles about an axis with MakeRevolution and Run, and compares the swept bodies with
 * exact lengths, areas, volumes and cell counts. Profiles come from shared builders or are put
 * together by hand, and turn about z through the origin where no other axis is given. Many cases
 * sit on or near the axis, where points stand still, edges sweep nothing and cells have to merge.
 * There and where a turn closes, distances below about 1e-3 count as none. A full turn is made of
 * two halves, which doubles cells in the wanted counts.
 */
#include <cmath>

#include "JoinedSheets.h"
#include "MovedBody.h"
#include "PatchBody.h"
#include "QlmLightProtectedUtilities.h"
#include "SplitFactories.h"
#include "SweepTest.h"
#include "VyrCylinder.h"
#include "VyrHybSplit.h"
#include "VyrLoop.h"
#include "VyrNurbsSurface.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSimCurve.h"

using Revolution = SweepTest;

// The profiles lie in the half-plane of x and z. Pappus: the way of the centroid times the length or area.
TEST_F(Revolution, MeasuresAreThoseOfPappus) {
  constexpr double kQuarter = VyrPIBY2, kHalf = VyrPI, kFull = Vyr2PI;
  const auto frame = [](double x, const VyrMathVector& first, const VyrMathVector& second) {
    return VyrMathAxis({x, 0, 0}, first, second, first ^ second);
  };
  const VyrMathVector x(1, 0, 0), z(0, 0, 1);
  // Lengths 3 and 5 at mean radii 4 and 6 give the 12 + 30 below.
  const auto bend = [&] { return MakePolyline(*factory_, {{4, 0, 0}, {4, 0, 3}, {8, 0, 6}}); };
  // Area 12, border 14 and a centroid 2 beyond the left edge: radius 6 for a start at 4, radius 2
  // for a start at 0.
  const auto sheet = [&](double from) { return MakeSheet(*factory_, {from, 0, 0}, x * 4, z * 3); };
  // With the tip at 0, sides of 3, 5 and 4 at mean radii 1.5, 1.5 and 3 sweep 9, 15 and 24 times
  // pi in a full turn. The area is 6 and the centroid lies at radius 2.
  const auto triangle = [&](double tip) {
    PatchBody parts(*factory_);
    VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO, x, z));
    parts.AddFace(plane, {parts.MakePolygon(plane, {{tip, 0}, {3, 0}, {3, 4}})});
    return parts.MakeShell();
  };
  // Its borders use parts of their curves only.
  const auto cutSheet = [&] {
    // This reaches from x = -6 to 4 and the wall stands in the plane x = 0, so what is left equals
    // sheet(0).
    VyrBody* const whole = Keep(MakeSheet(*factory_, {-6, 0, 0}, x * 10, z * 3));
    VyrBody* const wall = Keep(MakeSheet(*factory_, {0, -1, -1}, z ^ x, z * 5));
    const std::unique_ptr<VyrHybSplit> split(
        VyrCreateTopSplitShell(factory_, &data_, whole, wall, POSITIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    split->Run();
    return split->GetResult();
  };
  // Counts are vertices, edges and faces. The open wire has 3 vertices at either end of a quarter
  // turn, 2 edges at either end plus 3 arcs, and 2 faces: 6, 7, 2. In a full turn each half has
  // its own faces, hence 10 edges and 4 faces. A straight edge square to the axis can sweep a
  // single flat face, as in the ring, but the base of the triangle, whose tip is on the axis,
  // counts as two. The 24 is the area of the two end faces of an open turn.
  const struct {
    double turn;
    SweepCase wanted;
  } cases[] = {
      {kQuarter, {"open wire", bend(), {6, 7, 2}, kQuarter * (12 + 30)}},
      {kFull, {"open wire", bend(), {6, 10, 4}, kFull * (12 + 30)}},
      {kHalf,
       {"wire through the axis whose halves just meet",
        MakeArcs(*factory_, frame(0, x, z), 3, 0, VyrPI),
        {5, 6, 2},
        18 * VyrPI}},
      {kFull, {"ring", MakePolyline(*factory_, {{4, 0, 0}, {8, 0, 0}}), {4, 4, 1}, 48 * VyrPI}},
      {kFull, {"disc", MakePolyline(*factory_, {{0, 0, 0}, {8, 0, 0}}), {2, 2, 1}, 64 * VyrPI}},
      {kFull, {"circle", MakeArcs(*factory_, frame(10, x, z), 2, 0, kFull), {4, 8, 4}, kFull * 10 * kFull * 2}},
      {kFull, {"arc from pole to pole", MakeArcs(*factory_, frame(0, -z, x), 3, 0, VyrPI, 1), {2, 2, 2}, 36 * VyrPI}},
      {kFull,
       {"circle that touches the axis",
        MakeArcs(*factory_, frame(2, x, z), 2, 0, kFull),
        {3, 6, 4},
        kFull * 2 * kFull * 2}},
      {kFull, {"bow tie", MakePolyline(*factory_, {{3, 0, 4}, {0, 0, 0}, {3, 0, -4}}), {5, 8, 4}, 2 * 15 * VyrPI}},
      {kFull,
       {"arc that closes on a vertex",
        MakeArcs(*factory_, frame(10, x, z), 2, 0, kFull, 1),
        {4, 8, 4},
        kFull * 10 * kFull * 2}},
      {kQuarter, {"sheet", sheet(4), {8, 12, 6}, kQuarter * 6 * 14 + 24, kQuarter * 6 * 12}},
      {-kQuarter, {"sheet turned backwards", sheet(4), {8, 12, 6}, kQuarter * 6 * 14 + 24, kQuarter * 6 * 12}},
      {-kQuarter, {"wire turned backwards", bend(), {6, 7, 2}, kQuarter * (12 + 30)}},
      {-kFull, {"sheet turned backwards", sheet(4), {8, 12, 6}, kFull * 6 * 14, kFull * 6 * 12}},
      {kFull, {"sheet", sheet(4), {8, 12, 6}, kFull * 6 * 14, kFull * 6 * 12}},
      {kQuarter, {"sheet on the axis", sheet(0), {6, 9, 5}, kQuarter * (16 + 12) + 24, kQuarter * 2 * 12}},
      {kHalf, {"sheet on the axis", sheet(0), {6, 9, 5}, kHalf * (16 + 12) + 24, kHalf * 2 * 12}},
      {kFull, {"sheet on the axis", sheet(0), {4, 6, 4}, kFull * (16 + 12), kFull * 2 * 12}},
      {kFull, {"sheet cut along the axis", cutSheet(), {4, 6, 4}, kFull * (16 + 12), kFull * 2 * 12}},
      {kFull, {"triangle with its tip on the axis", triangle(0), {5, 10, 6}, VyrPI * (9 + 15 + 24), kFull * 2 * 6}},
      {kFull, {"the same but for rounding", triangle(-1e-7), {5, 10, 6}, VyrPI * (9 + 15 + 24), kFull * 2 * 6}},
  };
  for (const auto& [turn, wanted] : cases) {
    SCOPED_TRACE(wanted.what);
    SCOPED_TRACE(turn);
    const VyrBody* const body = Run(*MakeRevolution(Keep(wanted.profile), 0.3, 0.3 + turn));
    Check(wanted, body);
    VyrMathBox box;
    ASSERT_TRUE(body->GetBoundingBox(box));
    // Measures are the same for both senses of turning, so only the place tells them apart. Going
    // from 0.3 back to about -1.27, the outer corner at radius 8 spans y from 2.4 to -7.6.
    if (turn == -kQuarter) {
      EXPECT_LT(box.GetCenter().GetY(), 0);
    }
  }
}

// The edge on the axis stands still, whatever it runs on. What its sheet goes through is a sector at each height.
TEST_F(Revolution, SheetsOfAnyFormMayStandOnTheAxis) {
  const VyrMathVector x(1, 0, 0), y(0, 1, 0);
  // Angle 0 points from the centre line at x = 5 back to the origin, so that edge lies on the axis
  // of turning. The opposite one stands at (5, 5), with a squared distance of 50 over a height of
  // 4.
  VyrCylinder* const quarter = factory_->CreateCylinder(VyrMathAxis({5, 0, 0}, -x, y, -x ^ y), 5, 0, VyrPIBY2, 0, 4);
  const auto makeFreeForm = [&](const VyrMathPoint& corner) {
    return factory_->CreateNurbsSurface(1, {0, 10}, {2, 2}, 1, {0, 10}, {2, 2},
                                        {{0, 0, 0}, {10, 0, 0}, {0, 0, 10}, corner});
  };
  // The outer edge of the twisted sheet passes (10 - t, 3t) at the fraction t of its height. The
  // squared distance 100 - 20t + 10t^2 has the mean 100 - 10 + 10/3, which times the height of 10
  // gives 2800 / 3.
  const struct {
    const char* what;
    VyrSurface* surface;
    double squares;  // of the distances of the outer edge from the axis, summed up over the height
    int faces;       // of its border in a full turn: only what straight edges sweep is one disc
  } cases[] = {{"quarter of a cylinder", quarter, 4 * 50, 6},
               {"flat", makeFreeForm({10, 0, 10}), 10 * 100, 4},
               {"twisted", makeFreeForm({9, 3, 10}), 2800.0 / 3, 4}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.what);
    VyrBody* const sheet = Keep(MakeSurfaceBody(*factory_, it.surface));
    VyrBody* const border = Keep(QlmLightProtectedUtilities::Boundary(factory_, level_, sheet, nullptr));
    for (const double turn : {1.0, Vyr2PI}) {
      const VyrBody* const body = Run(*MakeRevolution(sheet, 0, turn));
      EXPECT_EQ(FindFaults(const_cast<VyrBody*>(body)), "");
      EXPECT_NEAR(MeasureVolume(body), turn / 2 * it.squares, 1e-6 * it.squares);
      // The wire leaves the axis out.
      EXPECT_EQ(Run(*MakeRevolution(border, 0, turn))->GetNbCells(2), turn == 1 ? 3 : it.faces);
    }
  }
}

// The disc beside the axis has its two vertices there, or where the given angle says.
TEST_F(Revolution, AProfileMayTouchTheAxisAnywhere) {
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO, VyrMathVector(1, 0, 0), VyrMathVector(0, 0, 1)));
  for (const double radius : {2., 2e4}) {
    // The circle meets the axis at its angle pi. A start at 0 puts a vertex there, the other two
    // leave the point of contact inside an edge.
    for (const double from : {0., 1., VyrPIBY2}) {
      PatchBody disc(*factory_);
      const auto half = [&](double start) {
        return PatchBody::Side{factory_->CreatePCircle(plane, {radius, 0}, radius, start, start + VyrPI)};
      };
      disc.AddFace(plane, {{half(from), half(from + VyrPI)}});
      VyrBody* const profile = Keep(disc.MakeShell());
      for (const double turn : {1., Vyr2PI}) {
        SCOPED_TRACE(testing::Message() << radius << ", " << from << ", turned by " << turn);
        const VyrBody* const body = Run(*MakeRevolution(profile, 0, turn));
        EXPECT_EQ(FindFaults(const_cast<VyrBody*>(body)), "");
        // Dividing by the cube of the radius, 8e12 for the large disc, lets one tolerance serve
        // both sizes.
        EXPECT_NEAR(MeasureVolume(body) / std::pow(radius, 3), turn * VyrPI, 1e-6);
      }
    }
  }
}

// A rectangle and half a disc, whose straight side should lie on the axis, and a disc that should touch it. They sweep
// the same there as in their place.
TEST_F(Revolution, AProfileMayStandAHairsBreadthBesideTheAxis) {
  const VyrMathVector x(1, 0, 0), z(0, 0, 1);
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO, x, z));
  const auto makeDisc = [&](const PatchBody::Loop& border) {
    PatchBody disc(*factory_);
    disc.AddFace(plane, {border});
    return Keep(disc.MakeShell());
  };
  VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, x * 8, z * 5));
  VyrBody* const half = makeDisc({{factory_->CreatePCircle(plane, {0, 0}, 5, -VyrPIBY2, VyrPIBY2)},
                                  {factory_->CreatePLine(plane, {0, 5}, {0, -5})}});
  VyrBody* const whole = makeDisc({{factory_->CreatePCircle(plane, {2, 0}, 2, -VyrPIBY2, VyrPIBY2)},
                                   {factory_->CreatePCircle(plane, {2, 0}, 2, VyrPIBY2, 3 * VyrPIBY2)}});
  // Each shift is shorter than 1e-3. A negative x carries part of the profile across the axis, and
  // y moves its plane beside it.
  for (const VyrMathVector& hair : {VyrMathVector(2e-4, 0, 0),
                                    {-2e-4, 0, 0},
                                    {1e-5, 3e-6, 0},
                                    {-1e-4, -1e-4, 1e-4},
                                    {0, 3e-4, 0},
                                    {9e-4, 0, 0},
                                    {-9e-4, 0, 0},
                                    {-5e-4, 7e-4, 0}}) {
    // Each volume is twice the area times the radius of the centroid, for example 2 * 40 * 4 = 320
    // for the rectangle, and is multiplied by turn / 2 below.
    for (const auto& [profile, volume] : {std::pair(sheet, 320.), {half, 500. / 3}, {whole, 16 * VyrPI}}) {
      VyrBody* const moved = Keep(MakeMoved(profile, VyrMathTransformation(VyrMath3x3Matrix(), hair)));
      for (const double turn : {1.2, Vyr2PI}) {
        SCOPED_TRACE(testing::Message() << hair.GetX() << " " << hair.GetY() << ", turned by " << turn);
        const VyrBody* const body = Run(*MakeRevolution(moved, 0, turn));
        EXPECT_EQ(FindFaults(const_cast<VyrBody*>(body)), "");
        // A rectangle swept 9e-4 off its place would gain 2 pi * 40 * 9e-4, about 0.23, in a full
        // turn. The tolerance thus demands that the shift has no effect.
        EXPECT_NEAR(MeasureVolume(body), turn / 2 * volume, 0.01);
        EXPECT_EQ(body->GetNbCells(0), Run(*MakeRevolution(profile, 0, turn))->GetNbCells(0));
      }
    }
  }
}

TEST_F(Revolution, ADiscThatTouchesTheAxisMayHaveAVertexCloseToThere) {
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO, VyrMathVector(1, 0, 0), VyrMathVector(0, 0, 1)));
  // The vertex at kFrom is 0.012 * 6.25 = 0.075 along the circle from the point of contact, yet
  // only 6.25 * (1 - cos 0.012), about 4.5e-4, from the axis. Two different points of the profile
  // are therefore close enough to stand still.
  constexpr double kRadius = 6.25, kFrom = VyrPI - 0.012, kTurn = 0.77;
  PatchBody disc(*factory_);
  disc.AddFace(plane, {{{factory_->CreatePCircle(plane, {kRadius, 0}, kRadius, kFrom, kFrom + VyrPI)},
                        {factory_->CreatePCircle(plane, {kRadius, 0}, kRadius, kFrom + VyrPI, kFrom + Vyr2PI)}}});
  const VyrBody* const body = Run(*MakeRevolution(Keep(disc.MakeShell()), 0, kTurn));
  EXPECT_EQ(FindFaults(const_cast<VyrBody*>(body)), "");
  EXPECT_NEAR(MeasureVolume(body), kTurn * VyrPI * std::pow(kRadius, 3), 1e-3);
}

// The result must hold the very vertex of the profile, not a copy, even if that is up to 9e-4 off
// the axis.
TEST_F(Revolution, APointThatStandsStillStaysTheCallers) {
  for (const double x : {0., 2e-4, 9e-4}) {
    VyrBody* const point = Keep(MakePointBody(*factory_, {x, 0, 0}));
    EXPECT_TRUE(VyrCellsOf<VyrVertex>(point)[1]->IsIn(Run(*MakeRevolution(point, 0, 1)))) << x;
  }
}

TEST_F(Revolution, APointBesideTheAxisSweepsAnArc) {
  VyrBody* const point = Keep(MakePointBody(*factory_, {3, 4, 1}));
  for (const double turn : {1., -2., Vyr2PI}) {
    VyrBody* const arc = Run(*MakeRevolution(point, 0, turn));
    EXPECT_EQ(FindFaults(arc), "");
    EXPECT_NEAR(MeasureLength(arc), 5 * std::abs(turn), 1e-9);
    const VyrMathPoint end(3 * std::cos(turn) - 4 * std::sin(turn), 3 * std::sin(turn) + 4 * std::cos(turn), 1);
    EXPECT_LT(CellAt<VyrVertex>(arc, end)->GetMathPoint().DistanceTo(end), 1e-9) << turn;
  }
}

TEST_F(Revolution, AWireOnTheAxisIsLeftOut) {
  VyrBody* const profile = Keep(MakePolyline(*factory_, {{4, 0, 0}, {4, 0, 3}}));
  const VyrBody* const axis = Keep(MakePolyline(*factory_, {{0, 0, 0}, {0, 0, 1}, {0, 0, 3}}));
  // The wanted values are those of the first wire alone: length 3 at radius 4 gives the 12.
  profile->AddDomain(axis->GetDomain(1));
  Check({"", nullptr, {4, 4, 1}, VyrPIBY2 * 12}, Run(*MakeRevolution(profile, 0, VyrPIBY2)));
}

// What a hole sweeps, or the inner one of two arcs that end on the axis, is a shell of its own.
TEST_F(Revolution, CavitiesAreShells) {
  VyrBody* const holed = Keep(MakeHoledSheet(*factory_, 6, 5, 2));
  const VyrMathAxis beside({-4, 0, 0}, VyrMathVector(0, 0, 1), VyrMathVector(1, 0, 0), VyrMathVector(0, 1, 0));
  // At a radius of 2 the circumference and the area of the hole are the same number, so one
  // constant is added to the border of 22 and taken from the area of 30.
  const double hole = 4 * VyrPI;
  // The axis runs along y, 4 beside the sheet, so the centroid turns at radius 7. The outer border
  // gives 8, 12 and 6 cells, the hole 4, 8 and 4.
  const SweepCase ring{"ring", nullptr, {12, 20, 10}, Vyr2PI * 7 * (22 + hole), Vyr2PI * 7 * (30 - hole)};
  VyrBody* const body = Run(*MakeRevolution(holed, 0, Vyr2PI, beside));
  Check(ring, body);
  EXPECT_EQ(body->GetNbDomains(), 2);

  PatchBody parts(*factory_);
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO, VyrMathVector(1, 0, 0), VyrMathVector(0, 0, 1)));
  const auto arc = [&](double radius) {
    return PatchBody::Side{factory_->CreatePCircle(plane, {0, 0}, radius, -VyrPIBY2, VyrPIBY2)};
  };
  const auto side = [&](double from, double to) {
    return PatchBody::Side{factory_->CreatePLine(plane, {0, from}, {0, to})};
  };
  // The loop goes out along the large arc and back along the small one, which is therefore used
  // against its direction.
  PatchBody::Side inner = arc(3);
  inner.sense = -1;
  parts.AddFace(plane, {{arc(5), side(5, 3), inner, side(-3, -5)}});
  VyrBody* const hollow = Run(*MakeRevolution(Keep(parts.MakeShell()), 0, Vyr2PI));
  // The sides on the axis sweep nothing that would join the two spheres. Each has 2 poles, 2 seams
  // and 2 faces.
  Check({"", nullptr, {4, 4, 4}, 4 * VyrPI * (25 + 9), 4 * VyrPI / 3 * (125 - 27)}, hollow);
  EXPECT_EQ(hollow->GetNbDomains(), 2);
}

// A turn is closed when no point of the profile misses its start by more than the resolution.
TEST_F(Revolution, ATurnThatNearlyClosesIsFull) {
  // The gap is radius * missing: 0.9e-3 closes, 1.1e-3 does not, and at radius 10 the same 0.9e-3
  // leaves 9e-3 and stays open. A full turn has 2 seams and 4 arcs, an open one 2 lines and 2
  // arcs. The shift moves the seam of a full turn to 0.5, while an open turn still starts at 0.
  const struct {
    double radius, missing;
    unsigned char shiftSeam;
    int edges;
    double first;  // angle at which the seam stands
  } cases[] = {{1, 0.9e-3, 0, 6, 0}, {1, 1.1e-3, 0, 4, 0}, {10, 0.9e-3, 0, 4, 0}, {1, 0, 1, 6, 0.5}, {1, 1, 1, 4, 0}};
  for (const auto& it : cases) {
    VyrBody* const line = Keep(MakePolyline(*factory_, {{it.radius, 0, 0}, {it.radius, 0, 3}}));
    VyrRevolBasic turn(factory_, &data_, line, VyrMathAxis(), 0, Vyr2PI - it.missing, it.shiftSeam);
    VyrBody* const body = Run(turn);
    EXPECT_EQ(body->GetNbCells(1), it.edges);
    const VyrMathPoint start(it.radius * std::cos(it.first), it.radius * std::sin(it.first), 0);
    EXPECT_LT(CellAt<VyrVertex>(body, start)->GetMathPoint().DistanceTo(start), 1e-6);
  }
}

// Two triangles of one shell that meet along a line from the axis, each with an edge of its own on it.
TEST_F(Revolution, EdgesOnOneCurveBecomeOneAtTheAxis) {
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO, VyrMathVector(1, 0, 0), VyrMathVector(0, 0, 1)));
  const auto makeLine = [&](const VyrSurParam& from, const VyrSurParam& to) {
    return factory_->CreateSimCurve(factory_->CreatePLine(plane, from, to));
  };
  VyrSimCurve* const common = makeLine({0, 0, plane}, {3, 1, plane});
  VyrBody* const profile = Keep(factory_->CreateBody());
  VyrShell* const shell = profile->CreateShell();
  profile->AddDomain(shell);
  for (const double z : {4.0, -2.0}) {
    const VyrSurParam corners[] = {{0, 0, plane}, {3, 1, plane}, {3, z, plane}};
    VyrSimCurve* const curves[] = {common, makeLine(corners[1], corners[2]), makeLine(corners[2], corners[0])};
    VyrVertex* vertices[3];
    for (VyrVertex*& vertex : vertices) vertex = profile->CreateVertex();
    VyrFace* const face = profile->CreateFace(plane);
    VyrLoop* const loop = profile->CreateLoop();
    face->AddDomain(loop);
    VyrListPtrVyrEdge edges;
    for (int i = 0; i < 3; ++i) {
      VyrEdge* const edge = profile->CreateEdge(curves[i]);
      const VyrCrvLimits limits = curves[i]->GetLimits();
      // Curve i runs from corner i to the next, so each vertex takes the low end of one curve and
      // the high end of the one before.
      edge->SetVertex(vertices[i], 1, factory_->CreatePointOnEdgeCurve(curves[i], curves[i], limits.GetLow()));
      edge->SetVertex(vertices[(i + 1) % 3], -1,
                      factory_->CreatePointOnEdgeCurve(curves[i], curves[i], limits.GetHigh()));
      edges.Append(edge);
    }
    // The second one runs the other way round.
    if (z < 0) std::ranges::reverse(edges);
    // The corners go counterclockwise for z = 4 and clockwise for z = -2. Turning round both the
    // order and the sense keeps the loop connected and gives both faces the same side.
    for (VyrEdge* const edge : edges) loop->AddCell(edge, z < 0 ? -1 : 1);
    shell->AddCell(face);
  }
  profile->Completed(1);
  for (const double turn : {Vyr2PI, 2.0}) {
    VyrBody* const body = Run(*MakeRevolution(profile, 0, turn));
    EXPECT_EQ(FindFaults(body), "");
    EXPECT_NEAR(MeasureVolume(body), turn * 2 * 9, 1e-4);
  }
}

// Two triangles with vertices of their own at one place of the axis.
TEST_F(Revolution, TipsAtOnePlaceBecomeOneVertex) {
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO, VyrMathVector(1, 0, 0), VyrMathVector(0, 0, 1)));
  VyrBody* const profile = Keep(factory_->CreateBody());
  for (const std::vector<VyrSurParam>& corners :
       {std::vector<VyrSurParam>{{0, 0}, {3, 1}, {3, 4}}, {{0, 0}, {3, -4}, {3, -1}}}) {
    // A builder for each triangle gives each a vertex of its own at (0, 0).
    PatchBody parts(*factory_);
    parts.AddFace(plane, {parts.MakePolygon(plane, corners)});
    profile->AddDomain(Keep(parts.MakeShell())->GetDomain(1));
  }
  VyrBody* const body = Run(*MakeRevolution(profile, 0, Vyr2PI));
  EXPECT_EQ(FindFaults(body), "");
  // The common tip, and 2 corners of 2 triangles at both seams.
  EXPECT_EQ(body->GetNbCells(0), 1 + 8);
  EXPECT_NEAR(MeasureVolume(body), 2 * Vyr2PI * 2 * 4.5, 1e-4);
}

// The vertex at the joint lies in several places, of which any may be the one on the axis.
TEST_F(Revolution, PlatesThatStandAsideOfEachOtherTurnAboutTheirCommonBorder) {
  for (const double aside : {0.01, -0.01}) {
    SCOPED_TRACE(aside);
    // The upper plate is 0.01 off the axis, ten times what counts as on it, but within the joining
    // tolerance of 0.1.
    VyrListPtrVyrBody plates{Keep(MakeSheet(*factory_, {0, 0, 0}, {50, 0, 0}, {0, 0, 50})),
                             Keep(MakeSheet(*factory_, {0, aside, 50}, {50, 0, 0}, {0, 0, 50}))};
    VyrBody* const turned = Run(*MakeRevolution(Keep(JoinSheets(plates, 0.1)), 0, Vyr2PI));
    EXPECT_EQ(FindFaults(turned), "");
    // A core of radius 0.01 and height 50 would be missing only 0.016, far less than the
    // tolerance.
    EXPECT_NEAR(MeasureVolume(turned), VyrPI * 50 * 50 * 100, 1);
  }
}
