/*
 * Takes the borders of shells and the ends of wires, and compares their lengths or places with
 * values worked out by hand. GetBoundary runs an operator from Make on the first domain of a body.
 * Without a start cell it returns the whole border; with one, it follows the border from there as
 * far as the propagation mode allows. Further tests cover refused input, replay, and the same
 * borders on polyhedral bodies.
 */
#include "BodyMeasures.h"
#include "HybridFactories.h"
#include "HybridTest.h"
#include "PatchBody.h"
#include "TestBodies.h"
#include "VyrCreatePolyBody.h"
#include "VyrHybBoundary.h"
#include "VyrMathConstants.h"
#include "VyrPCircle.h"
#include "VyrPlane.h"
#include "VyrTessSettings.h"

namespace {

constexpr char kUnexpected[] = "TopOpIntHybOpUnexpectedOperatorInput_ERR_7550";

class Boundaries : public HybridTest {
protected:
  std::unique_ptr<VyrHybBoundary> Make(VyrBody* body, VyrDomain* domain = nullptr, VyrCell* cell = nullptr,
                                       VyrHybPropagateMode mode = NO_CONTINUITY) {
    return std::unique_ptr<VyrHybBoundary>(VyrCreateTopBoundary(factory_, NewData(), body, domain, cell, mode));
  }
  // The operator is a temporary that lives until the end of the full expression, thus until Run
  // has handed out the result.
  VyrBody* GetBoundary(VyrBody* body, VyrCell* cell = nullptr, VyrHybPropagateMode mode = NO_CONTINUITY) {
    return Run(*Make(body, body->GetDomain(1), cell, mode), {body});
  }
  static std::vector<double> GetLengths(const VyrBody* body) {
    std::vector<double> lengths;
    for (int i = 1; i <= body->GetNbDomains(); ++i)
      lengths.push_back(std::round(1e3 * MeasureLength(body->GetDomain(i))) / 1e3);
    return lengths;
  }
};

TEST_F(Boundaries, OfShells) {
  VyrBody* const holed = Keep(MakeHoledSheet(*factory_, 20, 10, 2));
  const VyrBody* const all = GetBoundary(holed);
  // The hole has radius 2, hence 4 pi = 12.566 after the same rounding as in GetLengths. The outer
  // border is 2 * (20 + 10) = 60.
  const double ring = std::round(4 * VyrPI * 1e3) / 1e3;
  EXPECT_EQ(GetLengths(all), (std::vector<double>{60, ring}));
  // The shell lies to the left of every wire.
  for (int i = 1; i <= all->GetNbDomains(); ++i) {
    EXPECT_TRUE(all->GetDomain(i)->IsClosed());
    for (int k = 1; k <= all->GetDomain(i)->GetNbCells(); ++k) {
      short sense = 0;
      const auto* const edge = static_cast<VyrEdge*>(all->GetDomain(i)->GetCell(k, &sense));
      EXPECT_EQ(sense, edge->GetSideInFace(VyrCellsOf<VyrFace>(holed)[1]));
    }
  }
  // The start edge is the side of length 20. Continuity in points carries on round the corners to
  // the full 60, while tangent continuity stops at both ends of the side.
  EXPECT_EQ(GetLengths(GetBoundary(holed, CellAt<VyrEdge>(holed, {10, 0, 0}), POINT_CONTINUITY)),
            (std::vector<double>{60}));
  EXPECT_EQ(GetLengths(GetBoundary(holed, CellAt<VyrEdge>(holed, {10, 0, 0}), TANGENT_CONTINUITY)),
            (std::vector<double>{20}));

  // The side of a bend goes on smoothly from the floor over the quarter cylinder up to the edge of the roof.
  VyrBody* const bend = Keep(MakeBend(*factory_));
  // The straight parts add up to 20, and a quarter of a circle of radius 5 adds 2.5 pi, which
  // makes 27.854.
  const double side = std::round((20 + 2.5 * VyrPI) * 1e3) / 1e3;
  EXPECT_EQ(GetLengths(GetBoundary(bend, CellAt<VyrEdge>(bend, {15, 0, 10}), TANGENT_CONTINUITY)),
            (std::vector<double>{side}));
}

// Edges that are closed on one vertex, and a place where two parts of a shell touch with their corners.
TEST_F(Boundaries, OfShellsWithPeculiarBorders) {
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 1, 0}));
  const auto ring = [&](double radius, short sense) {
    return PatchBody::Loop{{factory_->CreatePCircle(plane, {0, 0}, radius, 0, Vyr2PI), sense}};
  };
  PatchBody washer(*factory_);
  // The inner loop gets the opposite sense, which makes it a hole. Both circles count: 2 pi * (5 +
  // 2) = 14 pi.
  washer.AddFace(plane, {ring(5, 1), ring(2, -1)});
  const VyrBody* const rings = GetBoundary(Keep(washer.MakeShell()));
  ASSERT_EQ(rings->GetNbDomains(), 2);
  EXPECT_NEAR(MeasureLength(rings), 14 * VyrPI, 1e-6);
  EXPECT_TRUE(rings->GetDomain(1)->IsClosed() && rings->GetDomain(2)->IsClosed());

  PatchBody squares(*factory_);
  // The squares share just the corner (10, 10). Their borders must come out as two rings of 40 and
  // not as one of 80 that runs through the corner twice.
  for (const double at : {0, 10}) {
    const double end = at + 10;
    squares.AddFace(plane, {squares.MakePolygon(plane, {{at, at}, {end, at}, {end, end}, {at, end}})});
  }
  VyrBody* const corners = Keep(squares.MakeShell());
  EXPECT_EQ(GetLengths(GetBoundary(corners)), (std::vector<double>{40, 40}));
}

// Two triangles touch in the middle of one's side. The side is followed beyond that place, where its border comes back.
TEST_F(Boundaries, GoOnSmoothlyWhereAnotherPartTouches) {
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 1, 0}));
  PatchBody triangles(*factory_);
  // The point (5, 0) is a vertex in the middle of the base, so the base consists of two edges of 5
  // in one line.
  triangles.AddFace(plane, {triangles.MakePolygon(plane, {{0, 0}, {5, 0}, {10, 0}, {5, 8}})});
  triangles.AddFace(plane, {triangles.MakePolygon(plane, {{5, 0}, {2, -5}, {8, -5}})});
  VyrBody* const body = Keep(triangles.MakeShell());
  for (const double x : {2.5, 7.5}) {
    VyrEdge* const half = CellAt<VyrEdge>(body, {x, 0, 0});
    // The base of 10 and two sides of sqrt(25 + 64) = 9.434 give 28.868. The lower triangle, which
    // is reached at (5, 0), must not be added.
    EXPECT_EQ(GetLengths(GetBoundary(body, half, POINT_CONTINUITY)), (std::vector<double>{28.868}));
    EXPECT_EQ(GetLengths(GetBoundary(body, half, TANGENT_CONTINUITY)), (std::vector<double>{10}));
  }
}

TEST_F(Boundaries, OfWires) {
  VyrBody* const line = Keep(MakePolyline(*factory_, {{0, 0, 0}, {4, 0, 0}, {10, 0, 0}}));
  const auto getPlaces = [](const VyrBody* body) {
    std::vector<double> places;
    for (const VyrVertex* vertex : VyrCellsOf<VyrVertex>(body)) places.push_back(vertex->GetMathPoint().GetX());
    return places;
  };
  EXPECT_EQ(getPlaces(GetBoundary(line)), (std::vector<double>{0, 10}));
  // The nearer end; from the middle the last one.
  const std::pair<double, double> cases[] = {{1, 0}, {5, 10}, {9, 10}};
  for (const auto& [from, end] : cases) {
    VyrBody* const point = Keep(MakePointBody(*factory_, {from, 3, 0}));
    // The point lies 3 beside the line and is no cell of it. For x = 5 the inner vertex at 4 would
    // be nearest, but it is no end and so cannot be the answer.
    EXPECT_EQ(getPlaces(GetBoundary(line, VyrCellsOf<VyrVertex>(point)[1])), (std::vector<double>{end}));
  }
}

TEST_F(Boundaries, RefuseWhatHasNone) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  VyrBody* const ring = Keep(MakeArcs(*factory_, VyrMathAxis(), 3, 0, Vyr2PI));
  VyrBody* const point = Keep(MakePointBody(*factory_, {0, 0, 0}));
  VyrBody* const two = Keep(factory_->CreateBody());
  // Two domains in one body are already too many for the operator.
  for (const VyrBody* body : {sheet, ring}) two->AddDomain(body->GetDomain(1));
  VyrCell* const boxEdge = VyrCellsOf<VyrEdge>(box)[1];
  const struct {
    const char* key;
    // The first three calls fail while the operator is made, so they need no Run. The others
    // accept their input and throw only when run.
    std::function<void()> call;
  } cases[] = {
      {"TopOpInNullProfileBody", [&] { Make(nullptr); }},
      {"TopOpInInvalidBodySize", [&] { Make(two); }},
      {"TopOpInInvalidDimension", [&] { Make(point); }},
      {"TopOpInBoundaryClosedBody", [&] { Make(box, ShellOf(box))->Run(); }},
      {kUnexpected, [&] { Make(ring)->Run(); }},
      {kUnexpected, [&] { Make(sheet, nullptr, boxEdge, POINT_CONTINUITY)->Run(); }},
      {kUnexpected, [&] { Make(sheet, nullptr, nullptr, TANGENT_CONTINUITY)->Run(); }},
      {"TopOpIntHybOpInvalidRunManagement_ERR_7551",
       [&] {
         // The first run succeeds; the second on the same operator is what gets refused.
         const std::unique_ptr<VyrHybBoundary> op = Make(sheet);
         Run(*op, {sheet});
         op->Run();
       }},
  };
  for (const auto& it : cases) EXPECT_EQ(GetErrorOf(it.call), it.key);
}

TEST_F(Boundaries, ReplayToAnEqualResult) {
  VyrBody* const holed = Keep(MakeHoledSheet(*factory_, 20, 10, 2));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{0, 0, 0}, {4, 0, 0}}));
  ExpectSameReplay(*Make(holed, nullptr, CellAt<VyrEdge>(holed, {10, 0, 0}), POINT_CONTINUITY), {holed});
  ExpectSameReplay(*Make(line), {line});
}

TEST_F(Boundaries, OfPolyhedralBodies) {
  const VyrTessSettings fine(0.01, VyrMathInfinite, VyrPIBY4);
  VyrBody* const exact = Keep(MakeHoledSheet(*factory_, 20, 10, 2));
  VyrBody* const holed = Keep(VyrCreatePolyBody(factory_, &data_, exact, fine));
  const VyrBody* const border = GetBoundary(holed);
  ASSERT_EQ(border->GetNbDomains(), 2);
  EXPECT_TRUE(border->IsPolyhedral());
  // The circle has become a chain of chords, which is shorter than 4 pi, hence the wide tolerance.
  // The straight sides below are still compared to 1e-9.
  EXPECT_NEAR(MeasureLength(border), 60 + 4 * VyrPI, 0.1);

  // The hole lies about (10, 5) with radius 2, so (10, 3) is on its rim and (10, 0) on the outer
  // border.
  VyrEdge *const side = CellAt<VyrEdge>(holed, {10, 0, 0}), *const ring = CellAt<VyrEdge>(holed, {10, 3, 0});
  EXPECT_NEAR(MeasureLength(GetBoundary(holed, side, POINT_CONTINUITY)), 60, 1e-9);
  EXPECT_NEAR(MeasureLength(GetBoundary(holed, side, TANGENT_CONTINUITY)), 20, 1e-9);
  EXPECT_NEAR(MeasureLength(GetBoundary(holed, ring, POINT_CONTINUITY)), 4 * VyrPI, 0.1);

  // The nearer end, as of exact wires.
  VyrBody* const exactLine = Keep(MakePolyline(*factory_, {{0, 0, 0}, {4, 0, 0}, {10, 0, 0}}));
  VyrBody* const line = Keep(VyrCreatePolyBody(factory_, &data_, exactLine, fine));
  for (const auto& [from, end] : {std::pair(1., 0.), {5., 10.}, {9., 10.}}) {
    const VyrBody* const point = Keep(MakePointBody(*factory_, {from, 3, 0}));
    const VyrBody* const nearest = GetBoundary(line, VyrCellsOf<VyrVertex>(point)[1]);
    EXPECT_EQ(VyrCellsOf<VyrVertex>(nearest)[1]->GetMathPoint().GetX(), end) << from;
  }
}

}  // namespace
