// Junctions between the parallels of two guides: corners, extensions and straight ends.
#include "BodyMeasures.h"
#include "CellsTest.h"
#include "CreateExtrapolParallelTool.h"
#include "Cutting.h"
#include "JoinedSheets.h"
#include "PatchBody.h"
#include "TestBodies.h"
#include "VyrCreateTopCircle.h"
#include "VyrCreateTopDistanceTools.h"
#include "VyrDistanceTool.h"
#include "VyrErrors.h"
#include "VyrExtrapolParallelTool2.h"
#include "VyrKroJournalInfo.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrLayDownOperator.h"
#include "VyrMathConstants.h"
#include "VyrPiecewiseConstantLaw.h"
#include "VyrPlane.h"
#include "VyrTopCircle.h"
#include "VyrTorus.h"
#include "VyrWire.h"

namespace {

// Join builds a tool for a constant distance on the flat support, gives it two guides with their
// parallels and hands back what it left. The bodies and the last journal stay with the fixture, so
// a test can still measure and search them when the tool is gone.
class Junctions : public CellsTest {
protected:
  // The pieces go in and come out, and the tool may shorten them. A result is null where no line
  // was made.
  struct Outcome {
    int status = 0, connexion = 0;
    VyrBody* pieces[2] = {nullptr, nullptr};
    VyrBody* results[2] = {nullptr, nullptr};
  };

  // The operator dies here and its result is not kept yet. The caller has to Keep it, or pass it
  // to Join as a piece, which is kept there after the run.
  VyrBody* LayDown(VyrBody* wire) {
    const std::unique_ptr<VyrLayDownOperator> op(VyrCreateTopLayDown(factory_, &data_, Keep(wire), support_));
    op->Run();
    return op->GetResult();
  }
  VyrBody* Line(const std::vector<VyrMathPoint>& points) { return LayDown(MakePolyline(*factory_, points)); }

  // Side 1 means the left of the guide's direction, seen from above, and -1 the right. The pieces
  // must already lie on that side, for Join passes them on as they are.
  Outcome Join(int kind, VyrBody* guide0, VyrBody* guide1, VyrBody* piece0, VyrBody* piece1, double distance,
               short side) {
    // Equal values at both infinite bounds make the distance constant. The law is on the stack and
    // the distance tool gets its address, so it is declared first and destroyed last.
    const double range[] = {-VyrMathInfinite, VyrMathInfinite}, values[] = {distance, distance};
    VyrPiecewiseConstantLaw law(nullptr, 2, range, values);
    const std::unique_ptr<VyrDistanceTool> distanceTool(
        VyrCreateTopEuclidianDistanceTool(factory_, &data_, side, &law));
    const std::unique_ptr<VyrExtrapolParallelTool2> tool(static_cast<VyrExtrapolParallelTool2*>(
        CreateExtrapolParallelTool(factory_, &data_, distanceTool.get(), support_, kind)));
    VyrBody* guides[] = {guide0, guide1};
    Outcome outcome;
    outcome.pieces[0] = piece0, outcome.pieces[1] = piece1;
    int twists[] = {0, 0};
    // A new journal for each call, so that a search afterwards meets the reports of this junction
    // alone.
    journal_ = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    outcome.status = tool->ComputeExtrapolationPar(guides, nullptr, nullptr, outcome.pieces, outcome.results,
                                                   journal_.get(), twists);
    outcome.connexion = tool->GetConnexionInfo();
    for (const int i : {0, 1}) {
      if (outcome.results[i]) {
        EXPECT_EQ(FindFaults(Keep(outcome.results[i])), "");
        EXPECT_EQ(outcome.results[i]->IsLyingOn(support_), 2);
      }
      Keep(outcome.pieces[i]);
    }
    return outcome;
  }
  // Side 0 is the last vertex and side 1 the first: in a wire of one edge, side 0 asks for
  // GetVertex(1). So EndOf(pieces[i], i) is the end of piece i that faces the junction.
  static VyrMathPoint EndOf(const VyrBody* body, int side) {
    const auto* const wire = static_cast<VyrWire*>(body->GetDomain(1));
    return wire->GetVertex(side ? 0 : wire->GetNbCells())->GetMathPoint();
  }

  VyrBody* support_ = Keep(MakeSheet(*factory_, {-50, -50, 0}, {100, 0, 0}, {0, 100, 0}));
  VyrRef<VyrKroJournalList> journal_;
};

}  // namespace

// Two lines that turn by a right angle, offset outwards on either side. Guides that overlap have their parallels cut.
TEST_F(Junctions, RoundCornersGoFromPieceToPiece) {
  for (const short side : {1, -1}) {
    for (const double gap : {0.0, 0.2, -0.2}) {
      SCOPED_TRACE(testing::Message() << "side " << side << ", gap " << gap);
      // For side 1 the second guide goes down, which is a right turn, so the left side is the
      // outer one. Side -1 mirrors this.
      const double up = -side, d = 2;
      VyrBody* const guide0 = Keep(Line({{-10, 0, 0}, {-gap, 0, 0}}));
      VyrBody* const guide1 = Keep(Line({{0, up * gap, 0}, {0, up * 10, 0}}));
      const Outcome outcome = Join(VyrExtrapolCorner, guide0, guide1, Line({{-10, -up * d, 0}, {-gap, -up * d, 0}}),
                                   Line({{d, up * gap, 0}, {d, up * 10, 0}}), d, side);
      EXPECT_EQ(outcome.status, 0);
      ASSERT_TRUE(outcome.results[0]);
      EXPECT_FALSE(outcome.results[1]);
      EXPECT_NEAR(MeasureLength(outcome.results[0]), d * VyrPIBY2, 1e-3);
      // The arc turns about the middle of the gap.
      const double reach = (gap < 0 ? -gap / 2 : gap) + 1e-3;
      // The arc runs from piece 0 to piece 1. With the gap 0.2 its centre is 0.1 off both guide
      // ends in x and in y, so it starts about 0.14 from the end of the piece, within the bound of
      // 0.201. The bound is 0.101 for the gap -0.2 and 0.001 for none.
      EXPECT_LT(EndOf(outcome.results[0], 1).DistanceTo(EndOf(outcome.pieces[0], 0)), reach);
      EXPECT_LT(EndOf(outcome.results[0], 0).DistanceTo(EndOf(outcome.pieces[1], 1)), reach);
      EXPECT_EQ(outcome.connexion, gap != 0);
    }
  }
}

// The same lines with sharp corners: both pieces go on to where they meet. Where that is nearer than the resolution
// they lose a little first.
TEST_F(Junctions, SharpCornersMeet) {
  const double resolution = factory_->GetResolution();
  for (const double d : {2.0, 0.9 * resolution}) {
    for (const short side : {1, -1}) {
      SCOPED_TRACE(testing::Message() << "distance " << d << ", side " << side);
      // Below the resolution each piece gives up 1.25 resolutions and its extension takes them
      // over, which makes that 0.9 + 1.25 = 2.15 resolutions long. At the distance 2 nothing is
      // lost: the piece stays 10 long and the extension is 2.
      const double up = -side, lost = d < resolution ? 1.25 * resolution : 0;
      // Both guides are made from the edges of this one wire, so they share the vertex at the
      // corner.
      VyrBody* const guide = Keep(Line({{-10, 0, 0}, {0, 0, 0}, {0, up * 10, 0}}));
      VyrBody* guides[] = {Keep(factory_->CreateBody()), Keep(factory_->CreateBody())};
      for (const int i : {0, 1}) {
        VyrWire* const wire = guides[i]->CreateWire();
        short sense = 1;
        VyrCell* const edge = guide->GetDomain(1)->GetCell(i + 1, &sense);
        wire->AddCell(edge, sense);
        guides[i]->AddDomain(wire, 3);
      }
      const Outcome outcome =
          Join(VyrExtrapolTangency, guides[0], guides[1], Line({{-10, -up * d, 0}, {0, -up * d, 0}}),
               Line({{d, 0, 0}, {d, up * 10, 0}}), d, side);
      // The status differs by the kind of junction: 1 comes with two extensions here, 0 with the
      // single arc of a round corner and 2 with the cap of a thick wire.
      EXPECT_EQ(outcome.status, 1);
      for (const int i : {0, 1}) {
        ASSERT_TRUE(outcome.results[i]);
        EXPECT_NEAR(MeasureLength(outcome.pieces[i]), 10 - lost, 1e-6);
        EXPECT_NEAR(MeasureLength(outcome.results[i]), d + lost, 1e-6);
        EXPECT_LT(EndOf(outcome.results[i], i).DistanceTo({d, -up * d, 0}), 1e-6);
        EXPECT_LT(EndOf(outcome.results[i], 1 - i).DistanceTo(EndOf(outcome.pieces[i], i)), 1e-6);
      }
      EXPECT_EQ(outcome.connexion, 0);
    }
  }
}

// Each limit also lies on the bodies that were named with it.
TEST_F(Junctions, ACircleMeetsBodiesAtItsLimits) {
  VyrBody* const centre = Keep(MakePointBody(*factory_, {}));
  // The second limit is not given to Keep, because the test removes it itself once another end has
  // taken its place.
  VyrBody* const limits[2] = {Keep(MakePointBody(*factory_, {3, 0, 0})), MakePointBody(*factory_, {0, 3, 0})};
  VyrBody* const lines[2] = {Keep(Line({{1, 0, 0}, {9, 0, 0}})), Keep(Line({{0, 1, 0}, {0, 9, 0}}))};
  const std::unique_ptr<VyrTopCircle> circle(VyrCreateTopCircle(factory_, &data_, centre, support_, 3));
  VyrListPtrVyrBody first{lines[0]}, second{lines[1]};
  circle->SetStartingPoint(limits[0], &first);
  circle->SetEndingPoint(limits[1], &second);
  ASSERT_EQ(circle->Run(), 0);
  VyrBody* const arc = Keep(circle->GetResult(nullptr));
  EXPECT_EQ(FindFaults(arc), "");
  EXPECT_NEAR(MeasureLength(arc), 3 * VyrPIBY2, 1e-4);
  VyrVertex* ends[2];
  arc->GetDomain(1)->GetExtremities(ends[0], ends[1]);
  for (const int i : {0, 1}) {
    VyrListPtrVyrCell carriers;
    ends[i]->GetLyingOnCells(lines[i], carriers);
    EXPECT_EQ(carriers.Size(), 1);
  }
  // This end is 4 from the centre while the radius is 3. It is set before the old one is removed,
  // so the circle is not left with a removed body. Run answers with a status here and does not
  // throw.
  circle->SetEndingPoint(Keep(MakePointBody(*factory_, {0, 4, 0})));
  factory_->Remove(limits[1]);  // no longer an input
  EXPECT_EQ(circle->CheckInputs(), VyrTopCircleEndIsNotAtRadius);
  EXPECT_EQ(circle->Run(), VyrTopCircleRefused);
  // The end is still set but the start is gone, and that does throw. A start without an end is
  // allowed and gives the whole circle.
  circle->SetStartingPoint(nullptr);
  EXPECT_THROW(circle->Run(), VyrTopOpInError) << "an end needs a start";
}

// With a start and no end the line makes the full turn, 6 pi or 18.85, and its vertex 0 is the one
// tied to the line named with the start.
TEST_F(Junctions, AWholeCircleBeginsAtItsStart) {
  VyrListPtrVyrBody met{Keep(Line({{1, 0, 0}, {9, 0, 0}}))};
  const std::unique_ptr<VyrTopCircle> circle(
      VyrCreateTopCircle(factory_, &data_, Keep(MakePointBody(*factory_, {})), support_, 3));
  circle->SetStartingPoint(Keep(MakePointBody(*factory_, {3, 0, 0})), &met);
  ASSERT_EQ(circle->Run(), 0);
  VyrBody* const line = Keep(circle->GetResult(nullptr));
  EXPECT_EQ(FindFaults(line), "");
  EXPECT_NEAR(MeasureLength(line), 6 * VyrPI, 1e-4);
  VyrListPtrVyrCell carriers;
  static_cast<VyrWire*>(line->GetDomain(1))->GetVertex(0)->GetLyingOnCells(met[1], carriers);
  EXPECT_EQ(carriers.Size(), 1);
}

// About a point beside a fold: an arc on the floor and half a circle up the wall, however the fold lies in the floor.
TEST_F(Junctions, ACircleRunsOverAFold) {
  for (const double aside : {0.0, 1.0, -1.0}) {
    SCOPED_TRACE(aside);
    // The fold runs from (10, 0) to (10 + aside, 10), so it is 10.05 long for either slant. The
    // wall counts its second coordinate along the fold and needs this length to match the floor's
    // edge.
    const double length = std::hypot(aside, 10);
    VyrPlane* const floor = factory_->CreatePlane(VyrMathPlane(VyrMathO));
    VyrPlane* const wall = factory_->CreatePlane(VyrMathPlane({10, 0, 0}, {0, 0, 1}, {aside, 10, 0}));
    PatchBody parts(*factory_);
    parts.AddFace(floor,
                  {parts.MakePolygon(floor, {{0, 0, floor}, {10, 0, floor}, {10 + aside, 10, floor}, {0, 10, floor}})});
    parts.AddFace(wall,
                  {parts.MakePolygon(wall, {{0, 0, wall}, {10, 0, wall}, {10, length, wall}, {0, length, wall}})});
    const std::unique_ptr<VyrTopCircle> circle(
        VyrCreateTopCircle(factory_, &data_, Keep(MakePointBody(*factory_, {9, 5, 0})), Keep(parts.MakeShell()), 3));
    ASSERT_EQ(circle->Run(), 0);
    VyrBody* const line = Keep(circle->GetResult(nullptr));
    EXPECT_EQ(FindFaults(line), "");
    const double away = (10 + 5 * aside) / length;  // from the fold
    // The circle is where a sphere of radius 3 cuts the shell. On the floor the arc beyond the
    // fold is missing, an angle of twice acos(away / 3). The wall cuts the sphere in a circle of
    // radius sqrt(9 - away * away), and its upper half counts. For aside 0 this gives 11.46 + 8.89
    // = 20.35.
    EXPECT_NEAR(MeasureLength(line), 6 * (VyrPI - std::acos(away / 3)) + VyrPI * std::sqrt(9 - away * away), 1e-4);
  }
}

// The circle gets data with a journal of its own instead of the fixture's. Each edge must lead
// back to exactly one origin, and that must be a cell of the support.
TEST_F(Junctions, ACircleTellsTheJournalOfItsData) {
  VyrBody* const centre = Keep(MakePointBody(*factory_, {}));
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
  VyrTopData data(level_, journal.get());
  const std::unique_ptr<VyrTopCircle> circle(VyrCreateTopCircleNoOnWire(factory_, &data, centre, support_, 3));
  ASSERT_EQ(circle->Run(), 0);
  for (VyrEdge* const edge : CellsOf<VyrEdge>(Keep(circle->GetResult()))) {
    VyrListPtrVyrGeometry origins;
    journal->FindFirsts(edge, origins, 1);
    ASSERT_EQ(origins.Size(), 1);
    EXPECT_TRUE(static_cast<VyrCell*>(origins[1])->IsIn(support_));
  }
}

// By less than the resolution, which either face may leave to the other one.
TEST_F(Junctions, ACircleHardlyCrossesAnEdge) {
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  plane->SetLimits({{0, 0, plane}, {20, 10, plane}});
  VyrBody* const sheet = Keep(MakeSurfaceBody(*factory_, plane, 2));
  VyrBody* const centre = Keep(MakePointBody(*factory_, {7, 4.7, 0}));
  for (const double radius : {3.0, 3.0002, 3.0009}) {
    SCOPED_TRACE(radius);
    const std::unique_ptr<VyrTopCircle> circle(VyrCreateTopCircle(factory_, &data_, centre, sheet, radius));
    ASSERT_EQ(circle->Run(), 0);
    // The faces meet at x = 10. The radius 3.0009 passes that edge by only 0.0009, yet the arc
    // beyond it is about 0.15 long, as half its chord is sqrt(2 * 3 * 0.0009) = 0.073. If both
    // faces left it out, the length would miss the tolerance by far.
    EXPECT_NEAR(MeasureLength(Keep(circle->GetResult(nullptr))), Vyr2PI * radius, 1e-4);
  }
}

// The corner of four faces lies by less than the resolution inside the circle, or just beside that place.
TEST_F(Junctions, ACircleHardlyPassesACorner) {
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  VyrTorus* const ring = factory_->CreateTorus(VyrMathAxis(), 40, 15, -1, 1, -1, 1);
  // A chord of 3 on the outer circle of radius 55 spans the angle 2 asin(3 / 110), and U counts 40
  // per radian. So the corner belongs at 2.182 and not at 3.
  const double reach = 40 * 2 * std::asin(3 / 110.0);  // in U, about a point farthest out
  const auto makeSheet = [&](VyrSurface* surface, const std::vector<double>& us, const std::vector<double>& vs) {
    PatchBody parts(*factory_);
    for (std::size_t i = 1; i < us.size(); ++i) {
      for (std::size_t k = 1; k < vs.size(); ++k) {
        parts.AddFace(surface, {parts.MakePolygon(surface, {{us[i - 1], vs[k - 1], surface},
                                                            {us[i], vs[k - 1], surface},
                                                            {us[i], vs[k], surface},
                                                            {us[i - 1], vs[k], surface}})});
      }
    }
    return Keep(parts.MakeShell());
  };
  const struct {
    VyrSurface* surface;
    VyrMathPoint centre;
    double reach;
  } cases[] = {{plane, VyrMathO, 3}, {ring, {55, 0, 0}, reach}};
  for (const auto& c : cases) {
    VyrBody* const centre = Keep(MakePointBody(*factory_, c.centre));
    const auto measure = [&](VyrBody* sheet) {
      const std::unique_ptr<VyrTopCircle> circle(VyrCreateTopCircle(factory_, &data_, centre, sheet, 3));
      EXPECT_EQ(circle->Run(), 0);
      VyrBody* const line = Keep(circle->GetResult(nullptr));
      EXPECT_EQ(FindFaults(line), "");
      return MeasureLength(line);
    };
    const double whole = measure(makeSheet(c.surface, {-10, 10}, {-10, 10}));
    // On the plane the corner at (2.9992, 0.04) lies 0.0005 inside the circle and the one at (3,
    // 0.04) 0.0003 outside. The length on a single face is the measure for both surfaces.
    for (const double inside : {0.0003, 0.0, 0.0008}) {
      for (const double aside : {0.0, 0.005, 0.04}) {
        SCOPED_TRACE(testing::Message() << inside << " " << aside);
        EXPECT_NEAR(measure(makeSheet(c.surface, {-10, c.reach - inside, 10}, {-10, aside, 10})), whole, 1e-4);
      }
    }
  }
}

// One of its edges touches the circle, or nearly so, where the others meet.
TEST_F(Junctions, ACircleOnAPlanePassesACornerOfAnyEdges) {
  // The edges are given by their angles at the corner, in radians and rising. In the fourth case
  // the corner is straight below the centre, 1.3735 - 1.3722 = 0.0013 outside, and the edge at
  // 0.00754 almost follows the tangent, whose angle is 0.
  const struct {
    double radius, x, y;  // of the corner, about the centre
    std::vector<double> edges;
  } cases[] = {{3.38129, -0.0712, 3.38098, {0.0001, 3.01999, 4.31236}},
               {3.7115, -0.04343, 3.71115, {0.01, 2.02928, 3.28642, 5.36392}},
               {3.2, 2.69229, -1.7287, {0.64, 2.2, 4.81319, 5.35319}},
               {1.3722, 0, -1.3735, {0.00754, 1.09852, 3.09145, 5.50479, 5.98208}},
               {1.16183, -0.03477, 1.16281, {0.01, 0.88899, 2.31045, 3.15159, 4.81281, 5.3783}}};
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  VyrBody* const centre = Keep(MakePointBody(*factory_, VyrMathO));
  for (const auto& one : cases) {
    SCOPED_TRACE(&one - cases);
    const auto getPlace = [&](double angle) {
      return VyrSurParam(one.x + 20 * std::cos(angle), one.y + 20 * std::sin(angle), plane);
    };
    PatchBody parts(*factory_);
    for (std::size_t i = 0; i < one.edges.size(); ++i) {
      // The last face ends at the first angle plus a full turn, so that the mean of both angles
      // points into the face.
      const double from = one.edges[i], to = i + 1 < one.edges.size() ? one.edges[i + 1] : one.edges[0] + Vyr2PI;
      // The middle place keeps the outer border away from the corner. For the face from 0.0001 to
      // 3.01999 one straight edge would pass the corner at 1.2, while two stay 14.6 away.
      parts.AddFace(
          plane,
          {parts.MakePolygon(plane, {{one.x, one.y, plane}, getPlace(from), getPlace((from + to) / 2), getPlace(to)})});
    }
    const std::unique_ptr<VyrTopCircle> circle(
        VyrCreateTopCircle(factory_, &data_, centre, Keep(parts.MakeShell()), one.radius));
    ASSERT_EQ(circle->Run(), 0);
    VyrBody* const line = Keep(circle->GetResult(nullptr));
    EXPECT_EQ(FindFaults(line), "");
    EXPECT_NEAR(MeasureLength(line), Vyr2PI * one.radius, 0.003);
  }
}

// The sheets lie 0.05 apart and are joined with the wider tolerance 0.1. The circle crosses the
// gap twice and must still come out as one closed wire.
TEST_F(Junctions, ACircleClosesOverTheGapOfJoinedSheets) {
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 20, 0})),
                           Keep(MakeSheet(*factory_, {10.05, 0, 0}, {10, 0, 0}, {0, 20, 0}))};
  const std::unique_ptr<VyrTopCircle> circle(VyrCreateTopCircle(
      factory_, &data_, Keep(MakePointBody(*factory_, {9, 10, 0})), Keep(JoinSheets(sheets, 0.1)), 3));
  ASSERT_EQ(circle->Run(), 0);
  VyrBody* const line = Keep(circle->GetResult(nullptr));
  EXPECT_EQ(FindFaults(line), "");
  EXPECT_TRUE(static_cast<VyrWire*>(line->GetDomain(1))->IsClosed());
  EXPECT_NEAR(MeasureLength(line), 6 * VyrPI, 1e-3);
}

// The middle of the hole is 14 from the centre of the circle. By the law of cosines the hole takes
// away the angle 0.355 on either side of the line between the two, which leaves 24 * (pi - 0.355)
// = 66.87 of the full 75.40.
TEST_F(Junctions, ACircleEndsAtTheHoleOfAnotherFace) {
  VyrListPtrVyrBody sheets{Keep(MakeHoledSheet(*factory_, 20, 40, 5)),
                           Keep(MakeSheet(*factory_, {20, 0, 0}, {20, 0, 0}, {0, 40, 0}))};
  const std::unique_ptr<VyrTopCircle> circle(VyrCreateTopCircle(
      factory_, &data_, Keep(MakePointBody(*factory_, {24, 20, 0})), Keep(JoinSheets(sheets, 0.01)), 12));
  ASSERT_EQ(circle->Run(), 0);
  const double inHole = std::acos((12 * 12 + 14 * 14 - 5 * 5) / (2 * 12 * 14.0));
  EXPECT_NEAR(MeasureLength(Keep(circle->GetResult(nullptr))), 24 * (VyrPI - inHole), 1e-3);
}

// A thick wire turns round at the end of a line: the journal tells what closes it.
TEST_F(Junctions, CapsOfThickWires) {
  VyrBody* const there = Keep(Line({{0, 0, 0}, {10, 0, 0}}));
  // The way back uses the same edge against its sense, so the second guide starts at the very
  // vertex where the first ends.
  VyrBody* const back = Keep(factory_->CreateBody());
  VyrWire* const wire = back->CreateWire();
  wire->AddCell(there->GetDomain(1)->GetCell(1), -1);
  back->AddDomain(wire, 3);
  const struct {
    int kind;
    double length;
    std::vector<int> numbers;  // of edge, start and end; an arc is built the other way round
  } cases[] = {{VyrExtrapolThickWireCorner, 2 * VyrPI, {5, 2, 1}}, {VyrExtrapolThickWireStraight, 4, {6, 1, 2}}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.kind);
    const Outcome outcome =
        Join(one.kind, there, back, Line({{0, 2, 0}, {10, 2, 0}}), Line({{10, -2, 0}, {0, -2, 0}}), 2, 1);
    EXPECT_EQ(outcome.status, 2);
    ASSERT_TRUE(outcome.results[0]);
    EXPECT_NEAR(MeasureLength(outcome.results[0]), one.length, 1e-4);
    EXPECT_LT(EndOf(outcome.results[0], 1).DistanceTo({10, 2, 0}), 1e-4);
    VyrVertex* ends[2];
    outcome.results[0]->GetDomain(1)->GetExtremities(ends[0], ends[1]);
    std::vector<int> numbers;
    // The cells are asked in the order edge, start, end, which the expected numbers follow. A
    // report with an info adds one number, so a missing or a second one changes the list.
    for (VyrCell* const cell :
         std::initializer_list<VyrCell*>{outcome.results[0]->GetDomain(1)->GetCell(1), ends[0], ends[1]}) {
      VyrListPtrVyrKroJournal reports;
      journal_->SearchReportsAbout(cell, reports);
      for (VyrKroJournal* const report : reports) {
        const VyrKroJournalInfo* const info = report->GetItem()->GetAssociatedInfo();
        if (info) numbers.push_back(info->GetNumber());
      }
    }
    EXPECT_EQ(numbers, one.numbers);
  }
}
