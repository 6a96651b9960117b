/*
 * Checks that the tessellation search yields usable starts for the distance of two bodies, at
 * several model levels. The body search tessellates the faces of each side, or its edges where
 * there are no faces, searches each pair of cells, and keeps the smallest distance. Distances are
 * measured on the exact cells at the parameters of the starts, so they can't fall below the true
 * one by more than rounding. The tests use this to bound results from both sides, and one
 * registers its own point to mesh search first.
 */
#include <array>

#include "CellsTest.h"
#include "TestBodies.h"
#include "VyrDistanceCanonicalSurfaceMesh.h"
#include "VyrDistanceEdgeTess.h"
#include "VyrDistanceFaceMesh.h"
#include "VyrDistanceInitList.h"
#include "VyrDistancePolyPointMeshDistance.h"
#include "VyrDistanceTessTessInitCalculator.h"
#include "VyrDistanceUtilities.h"
#include "VyrGeoFactory.h"
#include "VyrIPolyMeshTriangleIterator.h"
#include "VyrKroTessBody.h"
#include "VyrMathConstants.h"
#include "VyrMathPlane.h"
#include "VyrPlane.h"
#include "VyrPolyPointTriangleDistance.h"
#include "VyrStatus.h"
#include "VyrSurface.h"

namespace {

constexpr double kSag = 0.1;

// Starts for the distance of two bodies, from the tessellations of all pairs of their highest cells.
class SearchForStarts : public CellsTest {
protected:
  struct Found {
    bool isAny = false;
    double distance = VyrdoubleMax;  // of the best start, on the exact cells
  };

  // An edge needs neither the box nor the density. A face gets a mesh limited by the box of the
  // other side, and its kind depends on the level: the mesh for vertices is asked only of the
  // dense side, and only where the newer search for starts is not in use.
  std::unique_ptr<VyrDistanceCellTess> Tessellate(VyrCell* cell, VyrBody* body, VyrKroTessBody* tessBody,
                                                  const VyrMathBox& other, bool isDense) {
    if (cell->GetDimension() == 1) {
      return VyrDistanceEdgeTess::Create(static_cast<VyrEdge*>(cell), body, false, tessBody, factory_, level_);
    }
    const bool isWalked = isDense && !VyrDistanceUtilities::DoUseNewInitsAlgo(level_);
    return VyrDistanceFaceMesh::Create(static_cast<VyrFace*>(cell), body, tessBody,
                                       isWalked ? VyrDistanceMeshForVertices : VyrDistanceMeshForPoints, other, false,
                                       factory_, level_);
  }

  // Starts between two cells.
  Found Search(VyrDistanceCellTess& a, VyrDistanceCellTess& b, double bound) {
    // The search takes its bound squared, while the callers of this helper give a plain length.
    VyrDistanceTessTessInitCalculator search(&a, &b, bound * bound, true, level_, factory_->GetTolerance());
    VyrDistanceInitList inits(factory_, a.GetCell(), b.GetCell(), VyrdoubleMax, level_, false);
    const int status = search.GetInits(true, &inits);
    EXPECT_GE(status, 0);
    // Status and list must agree: S_OK with an empty list, or starts beside another status, would
    // mislead a caller who looks at only one of them.
    EXPECT_EQ(status == S_OK, inits.Size() > 0);
    if (status == S_OK) {
      EXPECT_EQ(search.HasInit(), S_OK);
    }
    Found found;
    found.isAny = status == S_OK;
    // With no starts the loop does not run and the distance stays VyrdoubleMax, which leaves the
    // minimum over all pairs of cells untouched.
    for (int i = 0; i < inits.Size(); ++i) found.distance = std::min(found.distance, GetDistance(inits, i, a, b));
    return found;
  }

  Found Search(VyrBody* first, VyrBody* second, double bound) {
    VyrBody* const bodies[2] = {first, second};
    std::vector<std::unique_ptr<VyrDistanceCellTess>> tessellations[2];
    VyrRef<VyrKroTessBody> tessBodies[2];
    for (int side : {0, 1}) {
      // At levels without a shared tessellation of the body the reference stays empty, and the
      // cells are tessellated with a null one.
      if (VyrDistanceUtilities::DoUseKroTessBody(level_)) {
        tessBodies[side] =
            VyrRef<VyrKroTessBody>::Adopt(VyrKroCreateTessBody(bodies[side], level_, VyrKroTessellateParam(kSag)));
      }
      VyrMathBox other;
      bodies[1 - side]->GetBoundingBox(other);
      // What lies farther from the other body than the bound can't hold a start, so its box grown
      // by the bound covers the places that matter.
      other.Inflate(bound);
      VyrListPtrVyrCell cells;
      for (int dimension : {2, 1}) {
        // Edges are collected only when there are no faces. A solid is thus searched by its faces
        // alone, and a wire by its edges.
        if (cells.Size() == 0) bodies[side]->GetAllCells(cells, dimension);
      }
      for (VyrCell* const cell : cells) {
        tessellations[side].push_back(Tessellate(cell, bodies[side], tessBodies[side].get(), other, side == 0));
        EXPECT_TRUE(tessellations[side].back());
      }
    }
    Found found;
    for (const auto& a : tessellations[0]) {
      for (const auto& b : tessellations[1]) {
        const Found here = Search(*a, *b, bound);
        found.isAny = found.isAny || here.isAny;
        found.distance = std::min(found.distance, here.distance);
      }
    }
    return found;
  }

  double GetDistance(const VyrDistanceInitList& inits, int i, const VyrDistanceCellTess& a,
                     const VyrDistanceCellTess& b) {
    // Reads a start back as parameters and evaluates the face or the edge there. A start without
    // parameters for its side fails the expectation at this point.
    const auto place = [&](VyrDistanceSide side, VyrCell* cell) {
      double u = 0, v = 0;
      if (cell->GetDimension() == 2) {
        EXPECT_TRUE(inits.GetInitSurParams(i, side, u, v));
        return static_cast<VyrFace*>(cell)->GetSurface()->EvalPoint({u, v});
      }
      EXPECT_TRUE(inits.GetInitCrvParam(i, side, u));
      const VyrEdgeCurve* const curve = static_cast<VyrEdge*>(cell)->GetCurve();
      return curve->EvalPoint(VyrCrvParam(u, curve));
    };
    return place(VyrDistanceSide1, a.GetCell()).DistanceTo(place(VyrDistanceSide2, b.GetCell()));
  }

  static VyrMathAxis At(const VyrMathPoint& origin, const VyrMathVector& along = {0, 0, 1}) {
    return VyrMathAxis::FromNormal(origin, along);
  }
};

// As another library would supply it: every triangle is measured.
class SuppliedDistance : public VyrDistancePolyPointMeshDistance {
public:
  // Registration lasts as long as the object: the constructor enters it and the destructor clears
  // the entry. It must therefore be alive during the whole search that is to use it.
  class Maker : public Creator {
  public:
    Maker() { Register(this); }
    ~Maker() override { Register(nullptr); }
    VyrDistancePolyPointMeshDistance* Create() override { return new SuppliedDistance; }
  };

  bool Init(VyrIPolyMesh* mesh, VyrIPolyMeshTriangleIterator* triangles) override {
    mesh_ = mesh;
    // The iterator is walked once and the indices are kept, so that Compute can be called for many
    // points.
    for (triangles->Begin(); !triangles->IsAtEnd(); triangles->Next()) triangles_.push_back(triangles->GetIndex());
    return true;
  }
  int Compute(const VyrMathPoint& point, double resolution, double lengthTolerance) override {
    nearest_ = {};
    for (const int triangle : triangles_) {
      int vertices[3];
      VyrMathPoint corners[3];
      mesh_->GetTriangleVertices(triangle, vertices);
      for (int i : {0, 1, 2}) mesh_->GetVertexPoint(vertices[i], corners[i]);
      VyrPolyPointTriangleDistance distance(resolution, lengthTolerance);
      if (distance.Run(point, corners[0], corners[1], corners[2]) != S_OK) continue;
      // Only a strictly nearer triangle replaces the one found, so the first of several equally
      // near ones stays.
      if (nearest_.triangle >= 0 && distance.GetSquaredDistance() >= nearest_.squaredDistance) continue;
      nearest_.triangle = triangle;
      nearest_.squaredDistance = distance.GetSquaredDistance();
      nearest_.point = distance.GetClosestPoint();
      distance.GetPair(nearest_.params[0], nearest_.params[1]);
    }
    // The index is still negative when there was no triangle or none could be measured.
    return nearest_.triangle >= 0 ? S_OK : E_FAIL;
  }
  int GetTriangleIndex() const override { return nearest_.triangle; }
  const VyrDistanceClosestTriangle& GetResult() const override { return nearest_; }

private:
  VyrIPolyMesh* mesh_ = nullptr;
  std::vector<int> triangles_;
  VyrDistanceClosestTriangle nearest_;
};

}  // namespace

// From the oldest way of search to the newest.
TEST_F(SearchForStarts, LeadsToTheNearestPlacesAtEveryLevel) {
  // The ring and ball distance comes from the centre circle of the torus: the ball's centre is
  // sqrt(13) = 3.61 off the axis and 40 up, so hypot(16.39, 40) = 43.23, less the radii 5 and 10
  // gives 28.23. The bar runs 3 off the centre of a circle of radius 12, which leaves 9.
  VyrGeoFactory& f = *factory_;
  VyrBody* const torus = Keep(MakeTorus(f, At({0, 0, 0}), 20, 5));
  VyrBody* const ball = Keep(MakeSphere(f, At({3, 2, 40}, {1, 2, 3}), 10));
  const struct {
    const char* name;
    VyrBody *first, *second;
    double distance;
  } rows[] = {
      {"two rings", torus, Keep(MakeTorus(f, At({0, 0, 30}, {1, 0, 0}), 20, 3)), 8.05551},
      {"a ball over a ring", ball, torus, std::hypot(20 - std::hypot(3.0, 2.0), 40) - 15},
      {"a ball over a plate", ball, Keep(MakeSheet(f, {-50, -50, 25}, {100, 0, 0}, {0, 100, 0})), 5},
      {"a bar beside a ball", Keep(MakePolyline(f, {{-40, 2, 25}, {40, 2, 25}})), ball, 5},
      {"a circle round a bar", Keep(MakeArcs(f, At({0, 3, 0}, {1, 0, 0}), 12, 0.3, 0.3 + Vyr2PI, 3)),
       Keep(MakePolyline(f, {{-40, 0, 0}, {40, 0, 0}})), 9},
  };
  for (const int level : {8010, 15000, 19206, 20000, 21950, 32000}) {
    level_->SetLevel(level);
    for (const auto& row : rows) {
      SCOPED_TRACE(testing::Message() << row.name << " at level " << level);
      // Both orders are searched, because the two sides are not meshed alike.
      const std::pair<VyrBody*, VyrBody*> orders[] = {{row.first, row.second}, {row.second, row.first}};
      for (const auto& [first, second] : orders) {
        // The bound lies only one percent above the true distance, so a search that drops pairs
        // too early finds nothing.
        const Found found = Search(first, second, row.distance * 1.01);
        EXPECT_TRUE(found.isAny);
        EXPECT_GE(found.distance, row.distance - 1e-5);
        // Starts need only be near enough for a later refinement, hence the wide upper limit.
        EXPECT_LE(found.distance, row.distance * 1.5);
        // The older search only refuses what is farther by a long chord.
        if (level >= 21950) {
          EXPECT_FALSE(Search(first, second, row.distance * 0.5).isAny);
        }
      }
    }
  }
}

// Its surface takes the place of a mesh beside a bounded cell; two such faces are meshed.
TEST_F(SearchForStarts, KnowsUnboundedPlanes) {
  VyrGeoFactory& f = *factory_;
  const auto endless = [&](double z) {
    return Keep(MakeSurfaceBody(f, f.CreatePlane(VyrMathPlane({0, 0, z}, {1, 0, 0}, {0, 1, 0}))));
  };
  // The ball has its centre 30 above the plane and a radius of 10, so the distance is 20. A bound
  // of 20.1 must give a start and one of 10 must not.
  VyrBody *const plane = endless(0), *const ball = Keep(MakeSphere(f, At({7, 8, 30}), 10));
  for (const int level : {8010, 20000, 21950, 32000}) {
    SCOPED_TRACE(level);
    level_->SetLevel(level);
    VyrDistanceCanonicalSurfaceMesh surface(CellsOf<VyrFace>(plane)[1], plane, level_);
    VyrMathBox all;
    plane->GetBoundingBox(all);
    all.Inflate(20.1);
    Found found;
    for (VyrFace* const face : CellsOf<VyrFace>(ball)) {
      // No shared tessellation is passed here, whatever the level.
      const auto mesh = Tessellate(face, ball, nullptr, all, true);
      const Found here = Search(*mesh, surface, 20.1);
      found.isAny = found.isAny || here.isAny;
      found.distance = std::min(found.distance, here.distance);
      EXPECT_FALSE(Search(*mesh, surface, 10).isAny);
    }
    EXPECT_TRUE(found.isAny);
    // The start comes from a mesh, so it may miss the lowest point of the ball by a little.
    EXPECT_NEAR(found.distance, 20, 1);
    EXPECT_TRUE(Search(plane, endless(5), 5.1).isAny);
    EXPECT_FALSE(Search(plane, endless(5), 4).isAny);
  }
}

TEST_F(SearchForStarts, OldModelsAskASuppliedSearch) {
  level_->SetLevel(7500);
  VyrBody* const torus = Keep(MakeTorus(*factory_, At({0, 0, 0}), 20, 5));
  VyrBody* const ball = Keep(MakeSphere(*factory_, At({3, 2, 40}, {1, 2, 3}), 10));
  const double distance = std::hypot(20 - std::hypot(3.0, 2.0), 40) - 15;
  // Made before the search and destroyed at the end of the test, so no later test finds it
  // registered.
  const SuppliedDistance::Maker maker;
  const Found found = Search(ball, torus, distance * 1.01);
  EXPECT_TRUE(found.isAny);
  EXPECT_GE(found.distance, distance - 1e-5);
  EXPECT_LE(found.distance, distance * 1.2);
}
