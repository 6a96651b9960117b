/*
 * Turns a body into one triangle mesh whose step and sag follow from the size of the body, and
 * compares bodies by the faces of their bounding boxes. Tessellate has to run before the queries,
 * since it makes the polygon they read; until then they give empty answers or false. The polygon
 * is made in the factory and removed there, both before a new tessellation and on destruction, so
 * the factory must outlive the mesh.
 */
#include "VyrDistanceBodyMesh.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "VyrBody.h"
#include "VyrCldPolygon.h"
#include "VyrDistanceBodyPolygonMesh.h"
#include "VyrDomain.h"
#include "VyrDomainsOf.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"
#include "VyrMathBox.h"
#include "VyrTessSettings.h"

namespace {

// Of several domains: the side of a cube with the volume of their boxes. Flat ones count as if they had a thickness, or
// the mesh would have no end.
double GetSize(const VyrBody& body) {
  // Two flat domains of 10 by 10 by 0 have no volume, so a quarter of the diagonal 14.1 gives a
  // size of 3.5 in place of 0. A body with one domain uses the diagonal itself.
  constexpr double kLeastPart = 0.25;
  double volume = 0.0, diagonal = 0.0;
  for (VyrDomain* const domain : VyrDomainsOf(&body)) {
    VyrMathBox box;
    if (!domain->GetBoundingBox(box)) continue;
    volume += box.Volume();
    diagonal = std::max(diagonal, box.GetSize().Norm());
  }
  return body.GetNbDomains() == 1 ? diagonal : std::max(std::cbrt(volume), kLeastPart * diagonal);
}

// Takes over an array of the polygon.
void Take(int* array, int count, std::vector<int>& list) {
  // The values are copied before the array is freed; the caller must not touch the array
  // afterwards. A null array with a count of 0 gives an empty list.
  list.assign(array, array + count);
  std::free(array);
}

}  // namespace

// The angle is pi/16, 11.25 degrees, unless the limits of the tessellation settings force it up or
// down.
VyrDistanceBodyMesh::VyrDistanceBodyMesh(VyrGeoFactory* factory, VyrBody* body, VyrSoftwareConfiguration* configuration)
    : body_(body),
      angle_(
          std::clamp(VyrPI / 16, VyrTessSettings::GetDefaultMaxAngleMin(), VyrTessSettings::GetDefaultMaxAngleMax())),
      factory_(factory),
      configuration_(configuration) {}

void VyrDistanceBodyMesh::SetTessellationLength(double length) {
  step_ = sag_ = length;
}

double VyrDistanceBodyMesh::GetBoxMaxFaceArea() const {
  // A mesh without a body counts as the largest, so sorting with the comparison below puts it
  // last.
  if (!body_) return VyrdoubleMax;
  VyrMathBox box;
  body_->GetBoundingBox(box);
  double x, y, z;
  box.GetSize().GetCoord(x, y, z);
  // A box of 2 by 3 by 4 gives the largest of 6, 12 and 8, which is 12.
  return std::max({x * y, y * z, z * x});
}

bool VyrDistanceCompareBodyMeshSizes(const VyrDistanceBodyMesh& a, const VyrDistanceBodyMesh& b) {
  return b.GetBoxMaxFaceArea() > a.GetBoxMaxFaceArea();
}

VyrDistanceBodyPolygonMesh::~VyrDistanceBodyPolygonMesh() {
  if (polygon_) factory_->Remove(polygon_);
}

void VyrDistanceBodyPolygonMesh::Tessellate() {
  if (VyrIsMissing({factory_, body_})) return;
  const double size = GetSize(*body_);
  constexpr double kLarge = 1000.0;  // beyond it the steps grow more slowly than the body
  // Both formulas meet at 1000 with a step of 40 and a sag of 1000. A size of 500 gives step 20
  // and sag 500; a size of 2000 gives step 20 + 40 = 60 and sag 1500.
  step_ = size <= kLarge ? size / 25 : (size - kLarge) / 50 + 40;
  sag_ = size <= kLarge ? size : 25 * step_;
  // A body without any box has size 0, and neither length may fall below the resolution.
  step_ = std::max(step_, factory_->GetResolution());
  sag_ = std::max(sag_, factory_->GetResolution());
  if (polygon_) factory_->Remove(polygon_);
  polygon_ = VyrGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateCldPolygon();
  const VyrTessSettings settings(sag_, step_, angle_);
  const int diagnostic = TesselateInCl(body_, settings, polygon_, 1, 1, 0, configuration_.get(), "QuillonLight");
  if (!polygon_->IsManifold()) VyrKroOutput::GetOut() << "MESH is NON MANIFOLD\n";
  if (diagnostic != 0) VyrKronull();
}

int VyrDistanceBodyPolygonMesh::GetNbVertices() {
  return VyrIsMissing({polygon_}) ? 0 : polygon_->GetNbElements();
}

bool VyrDistanceBodyPolygonMesh::GetVertexPoint(int vertex, VyrMathPoint& point) {
  return !VyrIsMissing({polygon_}) && polygon_->GetVertexPoint(vertex, point);
}

void VyrDistanceBodyPolygonMesh::GetVertexIndices(std::vector<int>& indices) {
  indices.clear();
  if (VyrIsMissing({polygon_})) return;
  int count = 0, *array = nullptr;
  polygon_->GetVertexIndices(count, array);
  Take(array, count, indices);
}

void VyrDistanceBodyPolygonMesh::QueryElement(std::vector<int>& indices, std::vector<int>& corners) {
  indices.clear(), corners.clear();
  if (VyrIsMissing({polygon_})) return;
  int nbVertices = 0, nbTriangles = 0, *vertices = nullptr, *triangles = nullptr;
  polygon_->GetTriangles(nbVertices, vertices, nbTriangles, triangles);
  Take(vertices, nbVertices, indices);
  // Each triangle has three corners, so 4 triangles fill 12 entries.
  Take(triangles, 3 * nbTriangles, corners);
}

void VyrDistanceBodyPolygonMesh::PrepareQueries() {
  if (!VyrIsMissing({polygon_})) polygon_->PrepareQueries();
}

void VyrDistanceBodyPolygonMesh::ReleaseQueries() {
  if (!VyrIsMissing({polygon_})) polygon_->ReleaseQueries();
}
