/*
 * Tests the exact distance kernels for each pairing of vertex, edge and face. Measure runs them
 * over all cell pairs of two bodies, and Try checks each result and keeps the least in best_,
 * which in turn bounds the later runs. Whole bodies can thus be compared with closed formulas, or
 * with a dense sampling where no formula exists. Each pair of bodies is measured in both orders,
 * which must agree.
 */
#include <random>

#include "CellsTest.h"
#include "MovedBody.h"
#include "TestBodies.h"
#include "VyrDistanceMinEdgeEdgeKernel.h"
#include "VyrDistanceMinEdgeVertexKernel.h"
#include "VyrDistanceMinFaceEdgeKernel.h"
#include "VyrDistanceMinFaceFaceKernel.h"
#include "VyrDistanceMinFaceVertexKernel.h"
#include "VyrDistanceMinVertexVertexKernel.h"
#include "VyrFaceLocator.h"
#include "VyrGeoFactory.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrMathTransformation.h"
#include "VyrSurface.h"
#include "WavySheets.h"

namespace {

using Result = std::unique_ptr<VyrDistanceMinKernelResult>;

// The exact distances of single cells, put together for whole bodies by trying all pairs.
class CellDistance : public CellsTest {
protected:
  // All pairs of one kind; the kernels lower their bound by themselves.
  template <class First, class Second, class Run>
  void Try(VyrBody* first, VyrBody* second, Run run) {
    for (First* const a : CellsOf<First>(first)) {
      for (Second* const b : CellsOf<Second>(second)) {
        Result found;
        const int status = run(a, b, found);
        EXPECT_GE(status, 0);
        // A result exists exactly when the status is 0. A positive status is no failure: the pair
        // just offers nothing within the bound.
        EXPECT_EQ(status == 0, found != nullptr);
        if (!found) continue;
        // The cells come back in the order of the kernel's arguments, not of the bodies given to
        // Measure: when Try is called with the bodies swapped, cells[0] belongs to Measure's
        // second body.
        EXPECT_EQ(found->cells[0], a);
        EXPECT_EQ(found->cells[1], b);
        ExpectOnCells(*found);
        if (!best_ || found->squaredDistance < best_->squaredDistance) best_ = std::move(found);
      }
    }
  }

  // Recomputes both points from the reported places and compares their distance with the reported
  // one, so a right distance with wrong places still fails. The dimension of a cell decides what
  // its place holds: surface parameters for a face, a curve parameter for an edge, the point
  // itself for a vertex.
  void ExpectOnCells(const VyrDistanceMinKernelResult& found) {
    VyrMathPoint points[2];
    for (int side : {0, 1}) {
      VyrCell* const cell = found.cells[side];
      if (cell->GetDimension() == 2) {
        const auto& at = std::get<VyrSurParam>(found.places[side]);
        // A surface goes on beyond its face, so the parameters alone prove little; they must also
        // lie within the face or on its border.
        EXPECT_LE(VyrLocateInFace(static_cast<VyrFace*>(cell), at).position, 0);
        points[side] = static_cast<VyrFace*>(cell)->GetSurface()->EvalPoint(at);
      } else if (cell->GetDimension() == 1) {
        points[side] = static_cast<VyrEdge*>(cell)->GetCurve()->EvalPoint(std::get<VyrCrvParam>(found.places[side]));
      } else {
        points[side] = std::get<VyrMathPoint>(found.places[side]);
      }
    }
    EXPECT_NEAR(points[0].DistanceTo(points[1]), std::sqrt(found.squaredDistance), 1e-6);
  }

  // Returns the least distance between the cells of two bodies, or -1 if no kernel found any, a
  // value that no expected distance can match. Kinds with vertices and edges come before face
  // against face, so the later kernels start with a bound already lowered.
  double Measure(VyrBody* a, VyrBody* b) {
    // A result left from the last two bodies would bound this search and could hide its true
    // minimum.
    best_ = nullptr;
    // The return type is spelled out as a reference; plain deduction would return a copy of the
    // kernel. While best_ is empty the kernel keeps the bound it was built with.
    const auto bound = [&](auto& kernel) -> auto& {
      if (best_) kernel.SetDistanceBound(best_->squaredDistance);
      return kernel;
    };
    VyrDistanceMinVertexVertexKernel vertexVertex(factory_, level_, 1e-6, true);
    VyrDistanceMinEdgeVertexKernel edgeVertex(factory_, level_);
    VyrDistanceMinEdgeEdgeKernel edgeEdge(factory_, level_);
    VyrDistanceMinFaceVertexKernel faceVertex(factory_, level_);
    VyrDistanceMinFaceEdgeKernel faceEdge(factory_, level_);
    VyrDistanceMinFaceFaceKernel faceFace(factory_, level_);
    Try<VyrVertex, VyrVertex>(
        a, b, [&](auto* x, auto* y, Result& r) { return bound(vertexVertex).Run(x, y, nullptr, nullptr, r); });
    // Pairings of unlike kinds need both directions: edges of a with vertices of b, then edges of
    // b with vertices of a. Like kinds are covered by one pass.
    for (const auto& [first, second] : {std::pair(a, b), std::pair(b, a)}) {
      Try<VyrEdge, VyrVertex>(first, second,
                              [&](auto* x, auto* y, Result& r) { return bound(edgeVertex).Run(x, y, r, nullptr); });
      Try<VyrFace, VyrVertex>(first, second,
                              [&](auto* x, auto* y, Result& r) { return bound(faceVertex).Run(x, y, r, nullptr, 0); });
    }
    Try<VyrEdge, VyrEdge>(a, b,
                          [&](auto* x, auto* y, Result& r) { return bound(edgeEdge).Run(x, y, 0, 0, nullptr, r); });
    for (const auto& [first, second] : {std::pair(a, b), std::pair(b, a)}) {
      Try<VyrFace, VyrEdge>(first, second,
                            [&](auto* x, auto* y, Result& r) { return bound(faceEdge).Run(x, y, r, nullptr, 0, 0); });
    }
    Try<VyrFace, VyrFace>(a, b,
                          [&](auto* x, auto* y, Result& r) { return bound(faceFace).Run(x, y, r, nullptr, 0, 0); });
    return best_ ? std::sqrt(best_->squaredDistance) : -1.0;
  }

  static VyrMathAxis At(const VyrMathPoint& origin, const VyrMathVector& along = {0, 0, 1}) {
    return VyrMathAxis::FromNormal(origin, along);
  }

  Result best_;
};

}  // namespace

TEST_F(CellDistance, AgreesWithClosedForms) {
  VyrGeoFactory& f = *factory_;
  VyrBody* const box = Keep(MakeBox(f, {0, 0, 0}, 10, 10, 10));
  const auto sphere = [&](double x, double y, double z, double r) { return Keep(MakeSphere(f, At({x, y, z}), r)); };
  VyrBody* const cone = Keep(MakeCone(f, At({60, 0, 0}), 10, 20));
  VyrBody* const cylinder = Keep(MakeCylinder(f, At({0, 0, 0}), 3, 50));
  VyrBody* const torus = Keep(MakeTorus(f, At({0, 0, 0}), 20, 5));
  // Distances run between boundaries, so a ring of radius 1 inside a cylinder of radius 3 is not
  // at 0: it reaches x = 1.5 and leaves 1.5. For the spheres, the centres are sqrt(144 + 225 +
  // 256) = 25 apart, less 5 and 10 gives 10. For the two rings, the centre (0, 0, 30) is sqrt(20 *
  // 20 + 30 * 30) = 36.05551 from the point (0, 20, 0) of the other centre circle; less 20, 5 and
  // 3 this gives 8.05551.
  const struct {
    const char* name;
    VyrBody *first, *second;
    double distance;
  } rows[] = {
      {"a sphere beside a face", box, sphere(20, 5, 5, 3), 7},
      {"a sphere beside an edge", box, sphere(20, 20, 5, 3), 10 * std::sqrt(2) - 3},
      {"a sphere beside a corner", box, sphere(20, 20, 20, 3), 10 * std::sqrt(3) - 3},
      {"a sphere through a face", box, sphere(12, 5, 5, 3), 0},
      {"a sphere beside the foot of a cone", cone, sphere(40, 0, 3, 4), std::sqrt(109) - 4},
      {"spheres", sphere(0, 0, 0, 5), sphere(12, 15, 16, 10), 10},
      {"two rings", torus, Keep(MakeTorus(f, At({0, 0, 30}, {1, 0, 0}), 20, 3)), 8.05551},
      {"skew cylinders", cylinder, Keep(MakeCylinder(f, At({-30, 12, 25}, {1, 0, 0}), 4, 60)), 5},
      {"cylinders side by side", cylinder, Keep(MakeCylinder(f, At({12, 5, 10}), 4, 20)), 6},
      {"a ring round a cylinder", Keep(MakeArcs(f, At({1, 0, 20}), 10, 0.5, 0.5 + Vyr2PI, 3)), cylinder, 6},
      {"a ring that cuts a cylinder lengthwise", Keep(MakeArcs(f, At({1, 0, 20}, {0, 1, 0}), 10, 0, Vyr2PI)), cylinder,
       0},
      {"a small ring in a cylinder", Keep(MakeArcs(f, At({0.5, 0, 20}, {0, 1, 0}), 1, 0, Vyr2PI)), cylinder, 1.5},
      {"a line through a sphere", Keep(MakePolyline(f, {{-20, 1, 1}, {20, 1, 1}})), sphere(0, 0, 0, 5), 0},
      {"a line past a cylinder", Keep(MakePolyline(f, {{8, -20, 5}, {8, 20, 15}})), cylinder, 5},
      {"a point over a pole", Keep(MakePointBody(f, {0, 0, 9})), sphere(0, 0, 0, 5), 4},
      {"a plate over a pole", Keep(MakeSheet(f, {-3, -4, 9}, {20, 0, 0}, {0, 20, 0})), sphere(0, 0, 0, 5), 4},
      {"a plate crossed by another", Keep(MakeSheet(f, {-3, -4, 9}, {20, 0, 0}, {0, 20, 0})),
       Keep(MakeSheet(f, {0, 0, 0}, {5, 0, 0}, {0, 0, 20})), 0},
      {"edges of one line", Keep(MakePolyline(f, {{0, 0, 0}, {10, 0, 0}})),
       Keep(MakePolyline(f, {{24, 0, 0}, {12, 0, 0}})), 2},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    EXPECT_NEAR(Measure(row.first, row.second), row.distance, 1e-5);
    EXPECT_NEAR(Measure(row.second, row.first), row.distance, 1e-5);
  }
}

// Free-form faces have no formula: a dense search over both is the judge.
TEST_F(CellDistance, AgreesWithADenseSearchOnWavySheets) {
  constexpr int kSteps = 60;
  VyrListPtrVyrBody sheets = MakeWavySheets(*factory_, 1, 30);
  VyrBody* const sheet = Keep(sheets[1]);
  const auto sample = [](VyrBody* body) {
    std::vector<VyrMathPoint> points;
    VyrFace* const face = CellsOf<VyrFace>(body)[1];
    VyrSurLimits limits;
    face->GetParamLimits(limits);
    // Both ends are included, so the borders are sampled too: 61 * 61 = 3721 points a sheet,
    // nearly 14 million pairs for each motion.
    for (int i = 0; i <= kSteps; ++i) {
      for (int j = 0; j <= kSteps; ++j) {
        points.push_back(face->GetSurface()->EvalPoint(limits.GetParam(double(i) / kSteps, double(j) / kSteps)));
      }
    }
    return points;
  };
  const std::vector<VyrMathPoint> points = sample(sheet);
  std::mt19937 random(7);
  std::uniform_real_distribution<double> any(-1, 1);
  for (int i = 0; i < 8; ++i) {
    SCOPED_TRACE(i);
    // The fixed 0.5 keeps the direction from ever being zero.
    const VyrMathLine axis({15, 15, 0}, VyrMathVector(any(random), any(random), 0.5));
    // Odd rounds turn by at most 0.4, even ones by up to 3 either way. The shift in z stays
    // between 6 and 18.
    const VyrMathTransformation motion(VyrMathTransformation(any(random) * (i % 2 ? 0.4 : 3), axis).GetMatrix(),
                                       {any(random) * 10, any(random) * 10, 12 + 6 * any(random)});
    VyrBody* const moved = Keep(MakeMoved(sheet, motion));
    const std::vector<VyrMathPoint> others = sample(moved);
    double least = VyrMathInfinite;
    for (const VyrMathPoint& a : points) {
      for (const VyrMathPoint& b : others) least = std::min(least, a.SquareDistanceTo(b));
    }
    const double distance = Measure(sheet, moved);
    // The samples lie on the sheets, so the true minimum cannot exceed theirs. It may be smaller,
    // as the nearest places can fall between grid points; 0.4 is the allowance for that.
    EXPECT_LE(distance, std::sqrt(least) + 1e-6);
    EXPECT_GT(distance, std::sqrt(least) - 0.4);
    EXPECT_NEAR(Measure(moved, sheet), distance, 1e-5);
  }
}
