/*
 * Finds the triangle of a mesh that lies closest to a point. Create walks the mesh once, keeps an
 * index and a box for each triangle that passes the filter, and fills side 1 of a nearest-pair
 * search. Each call of ComputeDistance then moves the single point of side 2 and searches again.
 * Triangle corners are not stored but fetched anew in ComputePair, so the mesh must stay alive and
 * unchanged as long as the search is used.
 */
#include "VyrDistancePointMeshPairTess.h"

#include "VyrGeoFactory.h"
#include "VyrIPolyMeshTriangleIterator.h"
#include "VyrPolyPointTriangleDistance.h"
#include "VyrStatus.h"

namespace {

class ClosestResult : public VyrDistanceNearestPairSearch::Result {
public:
  double GetSquaredDistance() const override { return closest.squaredDistance; }
  bool IsBetterThan(const Result& other) const override { return GetSquaredDistance() < other.GetSquaredDistance(); }

  VyrDistanceClosestTriangle closest;
};

}  // namespace

class VyrDistancePointMeshPairTess::Triangle : public VyrDistanceBoxElement {
public:
  Triangle(int number, const VyrMathBox& box) : index(number), box_(box) {}
  bool GetBox(VyrMathBox& box) const override {
    box = box_;
    return true;
  }

  int index;

private:
  VyrMathBox box_;
};

class VyrDistancePointMeshPairTess::Point : public VyrDistanceBoxElement {
public:
  bool GetBox(VyrMathBox& box) const override {
    // A box without extent, both of its corners being the point itself.
    box = VyrMathBox(point, point);
    return true;
  }

  VyrMathPoint point;
};

VyrDistancePointMeshPairTess::VyrDistancePointMeshPairTess(VyrIPolyMesh* mesh, double lengthTolerance,
                                                           VyrGeoFactory* factory)
    : VyrDistanceNearestPairSearch(factory, 0.0),
      mesh_(mesh),
      lengthTolerance_(lengthTolerance),
      point_(std::make_unique<Point>()) {}

VyrDistancePointMeshPairTess::~VyrDistancePointMeshPairTess() = default;

std::unique_ptr<VyrDistancePointMeshPairTess> VyrDistancePointMeshPairTess::Create(VyrIPolyMesh* mesh,
                                                                                   const VyrMathBox* filterBox,
                                                                                   double lengthTolerance,
                                                                                   VyrGeoFactory* factory) {
  std::unique_ptr<VyrDistancePointMeshPairTess> made(new VyrDistancePointMeshPairTess(mesh, lengthTolerance, factory));
  for (VyrIPolyMeshTriangleIterator triangles(mesh); !triangles.IsAtEnd(); triangles.Next()) {
    VyrMathPoint corners[3];
    // One triangle that cannot be read fails the whole creation, since a gap in the mesh could
    // hide the closest one.
    if (!made->GetCorners(triangles.GetIndex(), corners)) return nullptr;
    VyrMathBox box(corners[0], corners[1]);
    box.AddInside(corners[2]);
    // Tests the box and not the triangle, so a triangle that misses the filter box may still be
    // kept.
    if (filterBox && !filterBox->IsIntersecting(box)) continue;
    made->triangles_.emplace_back(triangles.GetIndex(), box);
    made->box_.AddInside(box);
  }
  // Must wait until the last triangle is in: GetSideElement hands out addresses inside triangles_,
  // and a growing vector would move its elements.
  return made->PopulateSide(VyrDistanceSide1) ? std::move(made) : nullptr;
}

bool VyrDistancePointMeshPairTess::GetCorners(int triangle, VyrMathPoint corners[3]) const {
  int vertices[3];
  if (mesh_->GetTriangleVertices(triangle, vertices) != S_OK) return false;
  for (int i : {0, 1, 2}) {
    if (mesh_->GetVertexPoint(vertices[i], corners[i]) != S_OK) return false;
  }
  return true;
}

int VyrDistancePointMeshPairTess::ComputeDistance(const VyrMathPoint& point, double squaredBound,
                                                  VyrDistanceClosestTriangle& closest) {
  // The point has to be set before side 2 is filled, because its box is derived from it.
  point_->point = point;
  if (!PopulateSide(VyrDistanceSide2)) return E_FAIL;
  std::unique_ptr<Result> nearest;
  const int status = FindNearest(squaredBound, nearest);
  // Without a find, closest keeps what the caller had in it, and the status has to be looked at.
  if (nearest) closest = static_cast<ClosestResult&>(*nearest).closest;
  return status;
}

bool VyrDistancePointMeshPairTess::GetSideBox(VyrDistanceSide side, VyrMathBox& box) const {
  if (side == VyrDistanceSide2) return point_->GetBox(box);
  // Happens when the mesh has no triangles or the filter box kept none.
  if (box_.IsEmpty()) return false;
  box = box_;
  return true;
}

VyrDistanceBoxElement* VyrDistancePointMeshPairTess::GetSideElement(VyrDistanceSide side, int index) {
  if (index < 0 || index >= GetSideCount(side)) return nullptr;
  if (side == VyrDistanceSide2) return point_.get();
  return &triangles_[index];
}

int VyrDistancePointMeshPairTess::GetSideCount(VyrDistanceSide side) const {
  return side == VyrDistanceSide2 ? 1 : static_cast<int>(triangles_.size());
}

std::unique_ptr<VyrDistanceNearestPairSearch::Result> VyrDistancePointMeshPairTess::ComputePair(
    VyrDistanceBoxElement* a, VyrDistanceBoxElement* b, double) {
  // The casts are unchecked and rely on the first element coming from side 1 and the second from
  // side 2.
  const int triangle = static_cast<Triangle*>(a)->index;
  VyrMathPoint corners[3];
  const VyrTolerance& tolerance = factory_ ? factory_->GetTolerance() : VyrGetDefaultTolerance();
  VyrPolyPointTriangleDistance distance(tolerance.GetResolution(), lengthTolerance_);
  if (!GetCorners(triangle, corners) ||
      distance.Run(static_cast<Point*>(b)->point, corners[0], corners[1], corners[2]) != S_OK) {
    // Null tells that this pair gave no result.
    return nullptr;
  }
  auto result = std::make_unique<ClosestResult>();
  result->closest = {triangle, distance.GetClosestPoint(), distance.GetSquaredDistance(), {}};
  distance.GetPair(result->closest.params[0], result->closest.params[1]);
  return result;
}
