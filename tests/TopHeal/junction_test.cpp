/*
 * Builds junctions of flat sheets, moves them with the flexible operator and checks that faces,
 * edges and vertices arrive where the same move puts them by plain arithmetic. A junction pairs
 * numbered polygons with a function for their corners; MakeSheets makes a body of the polygons,
 * and the test makes new planes and target points of the moved ones. The map planes_ ties the
 * numbers to the surfaces of the body, so it is cleared before each new body with other planes.
 * Two more tests cover changes that the operator must refuse.
 */
#include <gtest/gtest.h>

#include <map>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "PatchBody.h"
#include "VyrCheckerBody.h"
#include "VyrCreateFlexibleOperators.h"
#include "VyrErrors.h"
#include "VyrKroJournalList.h"
#include "VyrPlane.h"
#include "VyrTopFlexibleBRep.h"

namespace {
using Polygon = std::vector<VyrMathPoint>;

// Flat sheets, each a shell of its own, three or more around an edge. Those with one number share their plane.
struct Junction {
  const char* name;
  std::vector<std::pair<int, Polygon>> sheets;
  // Has to keep each sheet flat, since its moved corners are to lie on one plane. An affine map
  // does so for four corners, any map for three.
  std::function<VyrMathPoint(const VyrMathPoint& corner)> move;
};

// Adds the cross products of a fan of triangles from the first corner, so the corners must lie in
// one plane. For Leaf(10, 0) both triangles give (0, 0, 80), and half of 160 is 80.
double GetArea(const Polygon& corners) {
  VyrMathVector sum;
  for (std::size_t i = 2; i < corners.size(); ++i) sum += (corners[i - 1] - corners[0]) ^ (corners[i] - corners[0]);
  return sum.Norm() / 2;
}

class JunctionTest : public CellsTest, public testing::WithParamInterface<Junction> {
protected:
  VyrPlane* MakePlane(const Polygon& corners) { return factory_->CreatePlane(corners[0], corners[1], corners[2]); }

  VyrBody* MakeSheets(const std::vector<std::pair<int, Polygon>>& sheets) {
    PatchBody parts(*factory_);
    for (const auto& [number, corners] : sheets) {
      // The first polygon with a number makes the plane and later ones reuse the same object, so
      // that replacing this surface reaches all of their faces.
      VyrPlane*& plane = planes_[number];
      if (!plane) plane = MakePlane(corners);
      std::vector<VyrSurParam> places(corners.size());
      for (std::size_t i = 0; i < corners.size(); ++i) plane->GetParam(corners[i], places[i]);
      parts.AddFace(plane, {parts.MakePolygon(plane, places)});
    }
    VyrBody* const body = Keep(factory_->CreateBody());
    // The faces are first made together, so that they share their edges, and then put into one
    // shell each.
    for (VyrFace* const face : CellsOf<VyrFace>(Keep(parts.MakeShell()))) {
      VyrShell* const shell = body->CreateShell();
      shell->AddCell(face, 1);
      shell->Completed();
      body->AddDomain(shell, 3);
    }
    return body;
  }

  std::unique_ptr<VyrTopFlexibleBRep> MakeOperator(VyrBody* body) {
    std::unique_ptr<VyrTopFlexibleBRep> flexible(VyrCreateFlexibleBRepOperator(factory_, &data_, body));
    flexible->Set3DSketcherMode();
    return flexible;
  }

  std::map<int, VyrPlane*> planes_;
};

TEST_P(JunctionTest, FollowsItsSheets) {
  const Junction& it = GetParam();
  // The passes replace whole surfaces, do so with the sheets in reverse order, and set the new
  // surface face by face. The outcome must be the same.
  for (const auto& [isTurned, isByFace] : {std::pair(false, false), {true, false}, {false, true}}) {
    SCOPED_TRACE(testing::Message() << "turned " << isTurned << ", by face " << isByFace);
    std::vector<std::pair<int, Polygon>> sheets = it.sheets;
    if (isTurned) std::ranges::reverse(sheets);
    planes_.clear();
    VyrBody* const body = MakeSheets(sheets);
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    // Set before the run, because the vertices are followed through this journal afterwards.
    data_.SetJournal(journal.get());
    const std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator(body);
    double area = 0;
    VyrListPtrVyrVertex corners;
    std::map<int, VyrPlane*> planes;
    for (const auto& [number, polygon] : sheets) {
      Polygon moved;
      std::ranges::transform(polygon, std::back_inserter(moved), it.move);
      area += GetArea(moved);
      VyrPlane* const plane = planes_[number];
      const auto isOff = [&](const VyrMathPoint& corner) { return plane->GetMathPlane().DistanceTo(corner) > 1e-6; };
      // A number needs one new plane at most, and none if its moved corners still lie in the old
      // one. The lookup leaves a null entry for such a number, which is tested again below.
      if (planes[number] || std::ranges::none_of(moved, isOff)) continue;
      planes[number] = MakePlane(moved);
      if (!isByFace) flexible->ReplaceSurface(plane, planes[number]);
      for (VyrFace* const face : CellsOf<VyrFace>(body)) {
        if (isByFace && face->GetSurface() == plane) flexible->SetNewSurface(face, planes[number]);
      }
    }
    // The others find their place by themselves.
    for (VyrFace* const face : CellsOf<VyrFace>(body)) {
      const auto isUnder = [&](const auto& plane) { return plane.second == face->GetSurface(); };
      // In CornerAlongItsEdge the origin goes to (0, 0, 1), which the upright sheets 4 to 6
      // contain, so they keep their planes. The corners of sheets 1 to 3 get targets, while the
      // top corner gets none.
      if (!planes[std::ranges::find_if(planes_, isUnder)->first]) continue;
      for (VyrVertex* const vertex : CellsOf<VyrVertex>(face)) corners.AppendIfAbsent(vertex);
    }
    for (VyrVertex* const vertex : corners) flexible->SetTargetPoint(vertex, it.move(vertex->GetMathPoint()));
    flexible->Run();
    VyrBody* const result = Keep(flexible->GetResult());
    ASSERT_TRUE(result);
    const std::unique_ptr<VyrCheckerBody> checker(VyrCreateBodyChecker(factory_, &data_, result, nullptr));
    checker->SetExhaustiveCheck(1);
    checker->Run();
    EXPECT_TRUE(checker->GetLogicalResult());
    EXPECT_NEAR(MeasureArea(result), area, 1e-3);
    // No edge may be split, merged or doubled, although each sheet has a shell of its own.
    EXPECT_EQ(CellsOf<VyrEdge>(result).Size(), CellsOf<VyrEdge>(body).Size());
    for (VyrVertex* const vertex : CellsOf<VyrVertex>(body)) {
      VyrListPtrVyrGeometry lasts;
      journal->FindLasts(vertex, lasts);
      // Sheets that were torn apart would leave several successors of a shared vertex.
      ASSERT_EQ(lasts.Size(), 1);
      const auto* const last = static_cast<VyrVertex*>(lasts[1]);
      EXPECT_TRUE(last->IsIn(result));
      EXPECT_LT(last->GetMathPoint().DistanceTo(it.move(vertex->GetMathPoint())), 1e-3);
    }
  }
}

// From the y-axis into a direction, and the other half of such a sheet.
Polygon Leaf(double x, double z) {
  return {{0, 0, 0}, {x, 0, z}, {x, 8, z}, {0, 8, 0}};
}
Polygon Opposite(double x, double z) {
  // Lies in the plane of Leaf(x, z), so both can have one number. The corners run so that both
  // have the normal (-8z, 0, 8x).
  return {{0, 0, 0}, {0, 8, 0}, {-x, 8, -z}, {-x, 0, -z}};
}
VyrMathPoint Slant(const VyrMathPoint& at) {
  // An affine map, so sheets stay flat and a common edge stays common. The origin goes to (1, 0,
  // 1) and (10, 0, 0) to (11, 0, 3).
  return VyrMathPoint(1, 0, 1) + VyrMathVector(1, 0, 0.2) * at.GetX() + VyrMathVector(0.1, 1, 0.05) * at.GetY() +
         VyrMathVector(0.1, 0, 1) * at.GetZ();
}
// The corner in which all sheets meet.
std::function<VyrMathPoint(const VyrMathPoint&)> MoveOrigin(const VyrMathPoint& to) {
  // The other corners of these sheets lie 10 or more from the origin, so they stay. The target is
  // captured by value, as the function outlives the call.
  return [to](const VyrMathPoint& at) { return at.DistanceTo(VyrMathO) < 1 ? to : at; };
}

std::vector<Junction> MakeJunctions() {
  const VyrMathPoint o, a(10, 0, 0), b(-5, 9, 0), c(-5, -9, 0), top(0, 0, 10);
  const std::vector<std::pair<int, Polygon>> corner = {{1, {o, a, b}},   {2, {o, b, c}},   {3, {o, c, a}},
                                                       {4, {o, a, top}}, {5, {o, b, top}}, {6, {o, c, top}}};
  return {{"Three", {{1, Leaf(10, 0)}, {2, Leaf(0, 10)}, {3, Leaf(-8, -8)}}, Slant},
          {"WallOnFloor", {{1, Leaf(10, 0)}, {1, Opposite(10, 0)}, {2, Leaf(0, 10)}}, Slant},
          {"ThreePlanesCrossing",
           {{1, Leaf(10, 0)},
            {1, Opposite(10, 0)},
            {2, Leaf(0, 10)},
            {2, Opposite(0, 10)},
            {3, Leaf(8, 8)},
            {3, Opposite(8, 8)}},
           Slant},
          {"Corner", corner, MoveOrigin({1, 0.5, -1})},
          {"CornerAlongItsEdge", corner, MoveOrigin({0, 0, 1})}};
}
// The names become part of the test names, so they must be unique and without spaces.
INSTANTIATE_TEST_SUITE_P(Sheets, JunctionTest, testing::ValuesIn(MakeJunctions()),
                         [](const auto& test) { return test.param.name; });

// Three planes without a common line.
TEST_F(JunctionTest, StaysWhereSheetsNoLongerMeet) {
  VyrBody* const body = MakeSheets({{1, Leaf(10, 0)}, {2, Leaf(0, 10)}, {3, Leaf(-8, -8)}});
  const double area = MeasureArea(body);
  const std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator(body);
  // Planes 1 and 2 still cross in the y-axis, but the new one meets x = 0 at z = 0.1, so no line
  // is left for the common edge.
  flexible->ReplaceSurface(planes_[3], Keep(factory_->CreatePlane({0, 0, 0.1}, {-8, 0, -8}, {0, 8, 0.1})));
  for (VyrVertex* const vertex : CellsOf<VyrVertex>(body)) flexible->SetTargetPoint(vertex, vertex->GetMathPoint());
  EXPECT_THROW(flexible->Run(), VyrTopOpIntError);
  EXPECT_FALSE(flexible->GetResult());
  // The input must come out of the failed run unchanged.
  EXPECT_NEAR(MeasureArea(body), area, 1e-9);
}

// Sheets that meet in pairs belong into one shell.
TEST_F(JunctionTest, RefusesTwoSheetsAtAnEdge) {
  VyrBody* const body = MakeSheets({{1, Leaf(10, 0)}, {2, Leaf(0, 10)}});
  const std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator(body);
  // The new plane still holds the y-axis, where it meets the other sheet, so the geometry would
  // fit and the refusal comes from the edge having just two sheets.
  flexible->SetNewSurface(CellsOf<VyrFace>(body)[1], Keep(MakePlane(Leaf(10, 1))));
  EXPECT_THROW(flexible->Run(), VyrTopOpIntError);
}
}  // namespace
