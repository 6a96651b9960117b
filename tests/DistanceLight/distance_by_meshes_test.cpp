/*
 * Checks the minimum distance between two bodies against answers that can be worked out by hand.
 * Several tests go through Measure, which creates the operator for a pair of bodies, runs it, and
 * reads cells and points back only after success. Two others build the R17 driver themselves and
 * take its result over after the run. One leaves bodies aside and compares the distance of bare
 * triangles with a sampling of both. The level set on the shared level_ decides which search is
 * under test, so it has to be set before an operator or driver is made.
 */
#include <random>

#include "CellsTest.h"
#include "TestBodies.h"
#include "VyrDistanceBodyBody.h"
#include "VyrDistanceMeshTriangle.h"
#include "VyrDistanceMinBodyBodyR17Driver.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrMathConstants.h"
#include "VyrMathPlane.h"
#include "VyrPlane.h"
#include "VyrPoint.h"

namespace {

// The older minimum distance, whose starts are near points of two meshes.
class DistanceByMeshes : public CellsTest {
protected:
  // The constructor runs again for every test, so one that raises the level to 8000 does not
  // change the level the next one starts with.
  DistanceByMeshes() { level_->SetLevel(7500); }

  // Negative when there is no answer.
  double Measure(VyrBody* first, VyrBody* second, VyrMathPoint (&points)[2], const VyrMathPoint& reference = {}) {
    const std::unique_ptr<VyrDistanceBodyBody> distance(VyrCreateDistanceBodyBodyOp(factory_, &data_, first, second));
    // The reference point has to be known before Run, because it decides which of several equally
    // near pairs is returned.
    distance->SetReferencePoint(reference);
    // No expected distance in the tables is negative, so a failed run can never pass for a right
    // answer.
    if (distance->Run() != 0) return -1.0;
    VyrCell* cells[2];
    distance->GetSupportCells(cells[0], cells[1]);
    // Each cell must come from the body at the same position in the call. This catches an operator
    // that exchanges the bodies inside and forgets to exchange the answer back.
    EXPECT_TRUE(first->Owns(cells[0]));
    EXPECT_TRUE(second->Owns(cells[1]));
    distance->GetPoints(points[0], points[1]);
    // The distance and the two points are reported separately, so they are held against each other
    // here for every pair that is measured.
    EXPECT_NEAR(points[0].DistanceTo(points[1]), distance->GetDistance(), 1e-5);
    return distance->GetDistance();
  }

  static VyrMathAxis At(const VyrMathPoint& origin, const VyrMathVector& along = {0, 0, 1}) {
    return VyrMathAxis::FromNormal(origin, along);
  }
};

}  // namespace

TEST_F(DistanceByMeshes, AgreesWithClosedForms) {
  VyrGeoFactory& f = *factory_;
  const auto sphere = [&](double x, double y, double z, double r) { return Keep(MakeSphere(f, At({x, y, z}), r)); };
  const auto plane = [&](double z, const VyrMathVector& normal = {0, 0, 1}) {
    return Keep(MakeSurfaceBody(f, f.CreatePlane(VyrMathPlane({0, 0, z}, normal))));
  };
  VyrBody* const box = Keep(MakeBox(f, {0, 0, 0}, 10, 10, 10));
  // Each distance follows from the placing. The ball beside the corner has its centre 10 beyond
  // the box in x, y and z, hence 10 * sqrt(3) less its radius 3. The foot of the cone reaches x =
  // 50 at z = 0, and the centre (40, 0, 3) is sqrt(10 * 10 + 3 * 3) = sqrt(109) away from there,
  // less the radius 4. The tilted plane y + z = 5 meets z = 0 along y = 5, so those two are 0
  // apart.
  const struct {
    const char* name;
    VyrBody *first, *second;
    double distance;
  } rows[] = {
      {"beside a face", box, sphere(20, 5, 5, 3), 7},
      {"beside an edge", box, sphere(20, 20, 5, 3), 10 * std::sqrt(2) - 3},
      {"beside a corner", box, sphere(20, 20, 20, 3), 10 * std::sqrt(3) - 3},
      {"through a face", box, sphere(12, 5, 5, 3), 0},
      {"beside the foot of a cone", Keep(MakeCone(f, At({60, 0, 0}), 10, 20)), sphere(40, 0, 3, 4), std::sqrt(109) - 4},
      {"two rings", Keep(MakeTorus(f, At({0, 0, 0}), 20, 5)), Keep(MakeTorus(f, At({0, 0, 30}, {1, 0, 0}), 20, 3)),
       8.05551},
      {"a small plate over a large one", Keep(MakeSheet(f, {1, 1, 3}, {1, 0, 0}, {0, 1, 0})),
       Keep(MakeSheet(f, {-50, -50, 0}, {100, 0, 0}, {0, 100, 0})), 3},
      {"a ball over an endless plane", sphere(3, 4, 30, 10), plane(0), 20},
      {"endless planes", plane(0), plane(5), 5},
      {"crossing endless planes", plane(0), plane(5, {0, 1, 1}), 0},
      {"endless lines", Keep(MakePolyline(f, {{-1e7, 0, 0}, {1e7, 0, 0}})),
       Keep(MakePolyline(f, {{0, -1e7, 4}, {0, 1e7, 4}})), 4},
      {"half a line over an endless plane", Keep(MakePolyline(f, {{1, 2, 7}, {1, 2, 1e7}})), plane(0), 7},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    VyrMathPoint points[2];
    // Both orders are measured, since the distance must not depend on which body comes first.
    EXPECT_NEAR(Measure(row.first, row.second, points), row.distance, 1e-4);
    EXPECT_NEAR(Measure(row.second, row.first, points), row.distance, 1e-4);
  }
}

// What is flat or has no faces needs no mesh at these levels.
TEST_F(DistanceByMeshes, ArePassedOverForFlatBodiesAndWires) {
  VyrGeoFactory& f = *factory_;
  VyrBody* const box = Keep(MakeBox(f, {0, 0, 0}, 10, 10, 10));
  VyrBody* const line = Keep(MakePolyline(f, {{13, 14, -5}, {13, 14, 50}}));
  // The gaps from the box to the smaller one are 3, 4 and 12, which gives 13; the line has only
  // the gaps 3 and 4, which gives 5. The point in the middle of the arcs is 10 from every place on
  // them, so any foot is right. The line passes the centre of the ball with gaps of 12 and 12,
  // hence sqrt(288) less the radius 9.
  const struct {
    VyrBody *first, *second;
    double distance;
  } rows[] = {{box, Keep(MakeBox(f, {13, 14, 22}, 5, 5, 5)), 13},
              {box, line, 5},
              {box, Keep(MakePointBody(f, {5, 5, 16})), 6},
              {Keep(MakeArcs(f, At({0, 0, 0}), 10, 0.5, 0.5 + Vyr2PI, 3)), Keep(MakePointBody(f, {0, 0, 0})), 10},
              {Keep(MakeSphere(f, At({1, 2, 3}), 9)), line, std::sqrt(288) - 9}};
  for (const auto& row : rows) {
    VyrMathPoint points[2];
    EXPECT_NEAR(Measure(row.first, row.second, points), row.distance, 1e-6);
    EXPECT_NEAR(Measure(row.second, row.first, points), row.distance, 1e-6);
  }
}

// Such a body is as near as can be, but no two places tell so.
TEST_F(DistanceByMeshes, OfABodyInsideAnotherIsNothing) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  for (VyrBody* const inner :
       {Keep(MakeBox(*factory_, {4, 4, 4}, 1, 1, 1)), Keep(MakePolyline(*factory_, {{2, 2, 2}, {3, 3, 3}}))}) {
    // Measure would turn the answer 1 of Run into -1 and hide the distance, so the operator is
    // used directly. The distance must read 0 even though the run reports no pair of points.
    const std::unique_ptr<VyrDistanceBodyBody> distance(VyrCreateDistanceBodyBodyOp(factory_, &data_, box, inner));
    EXPECT_EQ(distance->Run(), 1);
    EXPECT_EQ(distance->GetDistance(), 0);
  }
}

TEST_F(DistanceByMeshes, TheReferencePointChoosesBetweenEquals) {
  const auto plane = [&](double z) {
    return Keep(MakeSurfaceBody(*factory_, factory_->CreatePlane(VyrMathPlane({0, 0, z}, {0, 0, 1}))));
  };
  VyrMathPoint points[2];
  // Every place on one plane has a partner 5 away on the other. The reference (3, 4, 9) must
  // settle the choice, so both points are expected at x = 3, y = 4.
  EXPECT_NEAR(Measure(plane(0), plane(5), points, {3, 4, 9}), 5, 1e-9);
  EXPECT_LT(points[0].DistanceTo({3, 4, 0}), 1e-6);
  EXPECT_LT(points[1].DistanceTo({3, 4, 5}), 1e-6);
}

// The search has no single end then, and begins again beside its start. Points of a plate lie far from a rod over it.
TEST_F(DistanceByMeshes, OfRodsIsTheSameAlongThem) {
  VyrGeoFactory& f = *factory_;
  level_->SetLevel(8000);
  // Two unit vectors at right angles, turned by 0.2 about the x axis, so that neither the plate
  // nor the line between the rods lies along y or z.
  const VyrMathVector up(0, std::sin(0.2), std::cos(0.2)), aside(0, std::cos(0.2), -std::sin(0.2));
  VyrBody* const rod = Keep(MakeCylinder(f, At(VyrMathO + up * 12 - VyrMathVector(15, 0, 0), {1, 0, 0}), 5, 30));
  // The axis of the rod runs 12 above the plate, which leaves 12 - 5 = 7. The axes of the two rods
  // are 20 apart, which leaves 20 - 5 - 4 = 11. The second rod is shifted along x, so the two lie
  // beside each other only from x = -15 to x = 10.
  const struct {
    VyrBody* other;
    double distance;
  } rows[] = {
      {Keep(MakeSheet(f, VyrMathO - aside * 30 - VyrMathVector(30, 0, 0), {60, 0, 0}, aside * 60)), 7},
      {Keep(MakeCylinder(f, At(VyrMathO + up * 12 + aside * 20 - VyrMathVector(20, 0, 0), {1, 0, 0}), 4, 30)), 11}};
  for (const auto& row : rows) {
    for (const bool exchanged : {false, true}) {
      VyrBody *const first = exchanged ? row.other : rod, *const second = exchanged ? rod : row.other;
      VyrDistanceMinBodyBodyR17Driver driver(factory_, &data_, first, second, VyrMathO);
      // TransferResult has something to hand over only after a successful run, so a failure must
      // end the test here.
      ASSERT_EQ(driver.Run(), 0);
      std::unique_ptr<VyrDistanceDriverResult> result;
      driver.TransferResult(result);
      EXPECT_NEAR(result->distance, row.distance, 1e-6);
    }
  }
}

// Each search finds what the points of the meshes alone do not show.
TEST_F(DistanceByMeshes, EverySearchLeadsToTheAnswer) {
  // The centres are sqrt(144 + 225 + 256) = 25 apart, which leaves 25 - 5 - 10 = 10.
  VyrBody* const ball = Keep(MakeSphere(*factory_, At({0, 0, 0}), 5));
  VyrBody* const other = Keep(MakeSphere(*factory_, At({12, 15, 16}), 10));
  level_->SetLevel(8000);
  // Other switches are read once for the process: they must not see the development stage.
  const auto measureAll = [&] {
    // False stands both for a run without an answer and for an answer that is off by 1e-4 or more.
    const auto measure = [&] {
      VyrDistanceMinBodyBodyR17Driver driver(factory_, &data_, ball, other, VyrMathO);
      if (driver.Run() != 0) return false;
      std::unique_ptr<VyrDistanceDriverResult> result;
      driver.TransferResult(result);
      return std::abs(result->distance - 10) < 1e-4;
    };
    setenv("VyrDevelopmentStage", "TRUE", 1);
    // The switches add up from here on. Without the first kind of start the answer must still be
    // found, without the second as well it must be missed, and the extra kind must bring it back.
    // The middle step matters: it shows that the answer does not come from some other start.
    setenv("DWQ_DISABLE_PTPT_INITS", "1", 1);
    const bool byPoints = measure();
    setenv("DWQ_DISABLE_PTTRI_INITS", "1", 1);
    const bool byNothing = measure();
    setenv("DWQ_ENABLE_EXTRA_TRITRI_INITS", "1", 1);
    std::_Exit(byPoints && !byNothing && measure() ? 0 : 1);
  };
  // The child process takes all the changed environment variables with it, so later tests do not
  // see them. Its exit code is the only thing that comes back.
  EXPECT_EXIT(measureAll(), testing::ExitedWithCode(0), "");
}

// Sampling both triangles is the judge.
TEST_F(DistanceByMeshes, TrianglesAreMeasuredExactly) {
  std::mt19937 random(3);
  std::uniform_real_distribution<double> any(0, 10);
  constexpr int kSteps = 12;
  for (int i = 0; i < 300; ++i) {
    VyrDistanceMeshTriangle triangles[2];
    std::vector<VyrMathPoint> samples[2];
    for (int k : {0, 1}) {
      // The names are bound by reference, so writing through the pointers below fills the triangle
      // itself.
      auto& [p, q, r] = triangles[k].vertices;
      // The second triangle is raised by 4, which mixes pairs that are apart with pairs that may
      // cross.
      for (VyrMathPoint* const corner : {&p, &q, &r}) *corner = {any(random), any(random), any(random) + 4 * k};
      for (int a = 0; a <= kSteps; ++a) {
        // Keeping a + b within kSteps keeps each sample inside the triangle, corners and borders
        // included: 91 points for each.
        for (int b = 0; a + b <= kSteps; ++b) {
          samples[k].push_back(p + (q - p) * (double(a) / kSteps) + (r - p) * (double(b) / kSteps));
        }
      }
    }
    double least = VyrMathInfinite;
    for (const VyrMathPoint& a : samples[0]) {
      for (const VyrMathPoint& b : samples[1]) least = std::min(least, a.DistanceTo(b));
    }
    VyrMathPoint points[2];
    const double distance = std::sqrt(TriangleTriangleDistance(triangles[0], triangles[1], points[0], points[1], 1e-8));
    // Samples lie on the triangles, so their least distance can only be too large. The exact one
    // may not exceed it, and may fall below it only by what the coarse grid can miss.
    EXPECT_LE(distance, least + 1e-9);
    EXPECT_GT(distance, least - 1.3);
    EXPECT_NEAR(points[0].DistanceTo(points[1]), distance, 1e-9);
    for (int k : {0, 1}) {
      // Two points at the right distance could still lie off the triangles, so each is also
      // measured against its own.
      VyrMathPoint foot;
      double squared;
      EXPECT_TRUE(VyrDistancePointTriangle(triangles[k], points[k], 1e-8).ComputeSquaredDistance(1e-12, squared, foot));
    }
  }
}

TEST_F(DistanceByMeshes, RefusesWhatIsNoManifold) {
  VyrMathPoint points[2];
  VyrBody* const fan = Keep(MakeFan(*factory_, {{5, 0, 0}, {0, 0, 5}, {-5, 0, 0}}));
  // The error has to travel out through Measure, where a unique_ptr holds the operator and
  // releases it on the way.
  EXPECT_THROW(Measure(fan, Keep(MakeSphere(*factory_, At({20, 0, 0}), 3)), points), VyrTopOpIntError);
}
