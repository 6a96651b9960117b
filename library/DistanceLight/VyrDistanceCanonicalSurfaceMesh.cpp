/*
 * Answers distance queries for a face from its basic surface, without any facets. A point is
 * projected by finding its parameters on the surface and evaluating the surface there. As there
 * are no mesh vertices, the vertex queries fail. A planar face gives a single plane element, and
 * the point converter brings a point on that element back to a place on the face through
 * DistanceFrom.
 */
#include "VyrDistanceCanonicalSurfaceMesh.h"

#include <algorithm>
#include <cmath>

#include "VyrAs.h"
#include "VyrDistanceElementsInVoxelTree.h"
#include "VyrDistancePointConverter.h"
#include "VyrDistanceUnboundedElements.h"
#include "VyrFace.h"
#include "VyrMathConstants.h"
#include "VyrPlane.h"
#include "VyrStatus.h"
#include "VyrSurface.h"

namespace {

class SurfaceConverter : public VyrDistancePointConverter {
public:
  explicit SurfaceConverter(VyrDistanceCanonicalSurfaceMesh& mesh) : mesh_(mesh) {}
  int VisitPlane(VyrDistancePlaneElement&) override {
    double distance;
    // With the largest bound and no sag, no ordinary distance is turned down, so this fails only
    // where the point has no parameters on the surface. The distance itself is not needed.
    return mesh_.DistanceFrom(point_, VyrdoubleMax, 0.0, true, distance, place_) ? S_OK : E_FAIL;
  }

private:
  VyrDistanceCanonicalSurfaceMesh& mesh_;
};

const VyrPlane* GetPlane(const VyrFace& face) {
  return VyrAs<VyrPlane>(face.GetBasicSurface());
}

}  // namespace

std::unique_ptr<VyrDistanceVertexIterator> VyrDistanceCanonicalSurfaceMesh::CreateVertexIterator(bool) {
  return nullptr;
}

VyrCell* VyrDistanceCanonicalSurfaceMesh::GetCell() const {
  return face_;
}

double VyrDistanceCanonicalSurfaceMesh::GetStep() const {
  return VyrdoubleMax;
}

int VyrDistanceCanonicalSurfaceMesh::GetVertexPoint(int, VyrMathPoint&) {
  return E_FAIL;
}

int VyrDistanceCanonicalSurfaceMesh::GetVertexPointOnCell(int, PointOnCellTess&) {
  return E_FAIL;
}

bool VyrDistanceCanonicalSurfaceMesh::DistanceFrom(const VyrMathPoint& point, double squaredBound, double sag, bool,
                                                   double& distance, PointOnCellTess& place) {
  VyrSurParam param;
  const VyrSurface* const surface = face_->GetBasicSurface();
  if (!surface || surface->GetParam(point, param) == 0) return false;
  const VyrMathPoint foot = surface->EvalPoint(param);
  distance = foot.DistanceTo(point);
  // The sag is taken off before the comparison: distance 5 and sag 1 leave 4, so a squared bound
  // of 16 refuses the point and 17 lets it through. Without the lower limit of 0, a sag greater
  // than the distance would give a negative value whose square grows again.
  const double least = std::max(0.0, distance - sag);
  if (squaredBound <= least * least) return false;
  // The parameters were found on the basic surface; the place needs them on the surface of the
  // face.
  place.SetOnFace(face_, VyrSurParam(param.GetU(), param.GetV(), face_->GetSurface()), foot, true, false);
  return true;
}

std::unique_ptr<VyrDistancePointConverter> VyrDistanceCanonicalSurfaceMesh::CreatePointConverter() {
  return std::make_unique<SurfaceConverter>(*this);
}

bool VyrDistanceCanonicalSurfaceMesh::CanComputeDirSet() const {
  return GetPlane(*face_) != nullptr;
}

bool VyrDistanceCanonicalSurfaceMesh::ComputeDirSet(DirSet& directions) {
  // Valid for planar faces only: GetDirSet asks CanComputeDirSet first, and without that check the
  // plane could be null here.
  directions.axis = GetPlane(*face_)->GetMathPlane().GetNormal();
  return true;
}

void VyrDistanceCanonicalSurfaceMesh::ComputeBox(VyrMathBox& box) {
  face_->GetBoundingBox(box);
}

std::unique_ptr<VyrDistanceElementList> VyrDistanceCanonicalSurfaceMesh::CreateElements(bool) {
  const VyrPlane* const plane = GetPlane(*face_);
  // Without elements GetVoxelTree gives null as well.
  if (!plane) return nullptr;
  auto elements = std::make_unique<VyrDistanceElementList>();
  elements->Add(std::make_unique<VyrDistancePlaneElement>(plane->GetMathPlane(), GetBox()));
  return elements;
}
