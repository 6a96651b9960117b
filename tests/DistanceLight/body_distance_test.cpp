#include "CellsTest.h"
#include "TestBodies.h"
#include "VyrDistanceBodyBody.h"
#include "VyrGeoFactory.h"
#include "VyrPoint.h"
#include "WavySheets.h"

namespace {

using Distance = VyrDistanceBodyBody;

// Minimum distances of whole bodies, as hosts ask for them.
class BodyDistance : public CellsTest {
protected:
  std::unique_ptr<Distance> Run(VyrBody* first, VyrBody* second) {
    std::unique_ptr<Distance> distance(VyrCreateDistanceBodyBodyOp(factory_, &data_, first, second));
    EXPECT_EQ(distance->Run(), 0);
    return distance;
  }

  static VyrMathAxis At(const VyrMathPoint& origin, const VyrMathVector& along = {0, 0, 1}) {
    return VyrMathAxis::FromNormal(origin, along);
  }
};

}  // namespace

TEST_F(BodyDistance, AgreesWithClosedForms) {
  VyrGeoFactory& f = *factory_;
  const auto sphere = [&](double x, double y, double z, double r) { return Keep(MakeSphere(f, At({x, y, z}), r)); };
  VyrBody* const box = Keep(MakeBox(f, {0, 0, 0}, 10, 10, 10));
  const struct {
    const char* name;
    VyrBody *first, *second;
    double distance;
  } rows[] = {
      {"beside a face", box, sphere(20, 5, 5, 3), 7},
      {"beside an edge", box, sphere(20, 20, 5, 3), 10 * std::sqrt(2) - 3},
      {"beside a corner", box, sphere(20, 20, 20, 3), 10 * std::sqrt(3) - 3},
      {"through a face", box, sphere(12, 5, 5, 3), 0},
      {"inside", box, sphere(5, 5, 5, 1), 0},
      {"a vertex in a solid", box, Keep(MakePointBody(f, {5, 5, 9})), 0},
      {"beside the foot of a cone", Keep(MakeCone(f, At({60, 0, 0}), 10, 20)), sphere(40, 0, 3, 4), std::sqrt(109) - 4},
      {"two rings", Keep(MakeTorus(f, At({0, 0, 0}), 20, 5)), Keep(MakeTorus(f, At({0, 0, 30}, {1, 0, 0}), 20, 3)),
       8.05551},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    for (const bool exchanged : {false, true}) {
      VyrBody *const first = exchanged ? row.second : row.first, *const second = exchanged ? row.first : row.second;
      const auto distance = Run(first, second);
      EXPECT_NEAR(distance->GetDistance(), row.distance, 1e-5);
      VyrMathPoint points[2];
      distance->GetPoints(points[0], points[1]);
      EXPECT_NEAR(points[0].DistanceTo(points[1]), row.distance, 1e-5);
      VyrCell* cells[2] = {};
      distance->GetSupportCells(cells[0], cells[1]);
      EXPECT_TRUE(first->Owns(cells[0]));
      EXPECT_TRUE(second->Owns(cells[1]));
    }
  }
}
