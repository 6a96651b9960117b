// What a finished mesh answers: places on the exact face, distances from points, elements.
#include <algorithm>
#include <cmath>

#include "VyrDistanceBarElements.h"
#include "VyrDistanceComputationData.h"
#include "VyrDistanceElementAccessor.h"
#include "VyrDistanceFaceMesh.h"
#include "VyrDistancePointConverter.h"
#include "VyrDistancePointElements.h"
#include "VyrDistancePointMeshPairTess.h"
#include "VyrDistancePolyPointMeshDistance.h"
#include "VyrDistanceTriangleElements.h"
#include "VyrDistanceUtilities.h"
#include "VyrFace.h"
#include "VyrIPolyMeshTriangleIterator.h"
#include "VyrIPolyMeshVertexIterator.h"
#include "VyrIsAtLevel.h"
#include "VyrKroOutput.h"
#include "VyrMathConstants.h"
#include "VyrStatus.h"
#include "VyrSurface.h"
#include "VyrTessPolyMeshVertexAttributeLayer.h"
#include "VyrTolerance.h"

namespace {

// Walks over the vertices of the mesh and passes over those without a mark. The marks are borrowed
// from the cache of the mesh, so the cache must not be cleared during the walk.
class MeshVertexIterator : public VyrDistanceVertexIterator {
public:
  // Without marks every vertex is kept.
  MeshVertexIterator(VyrIPolyMesh& mesh, const std::vector<bool>* isKept)
      : vertices_(VyrRef<VyrIPolyMeshVertexIterator>::Adopt(mesh.CreateVertexIterator())), isKept_(isKept) {
    // The first vertex may itself be dropped, so the iterator moves on before anyone reads it.
    SkipDropped();
  }
  int GetIndex() const override { return vertices_->GetIndex(); }
  void Begin() override { vertices_->Begin(), SkipDropped(); }
  void Next() override { vertices_->Next(), SkipDropped(); }
  bool IsAtEnd() const override { return vertices_->IsAtEnd(); }

private:
  // Stops at the current vertex if it is kept, otherwise at the next kept one or at the end. The
  // end is tested before the index is read.
  void SkipDropped() {
    while (isKept_ && !vertices_->IsAtEnd() && !(*isKept_)[vertices_->GetIndex()]) vertices_->Next();
  }

  VyrRef<VyrIPolyMeshVertexIterator> vertices_;
  const std::vector<bool>* isKept_;
};

// Turns an element and the parameters found on it into a place on the exact face. Bars and
// triangles both go through the weights of their triangle, so that PointFromTriangle can do the
// rest.
class FaceConverter : public VyrDistancePointConverter {
public:
  explicit FaceConverter(VyrDistanceFaceMesh& mesh) : mesh_(mesh) {}
  int VisitFacePoint(FacePoint& element) override { return mesh_.GetVertexPointOnCell(element.GetVertex(), place_); }
  int VisitFaceBar(FaceBar& element) override {
    double weights[3] = {};
    // The corner the bar does not touch keeps weight zero. A bar from corner 2 to corner 0 at 0.25
    // has the weights 0.25, 0 and 0.75, so u is 0 and v is 0.75.
    weights[element.GetStartCorner()] = 1 - params_[0];
    weights[element.GetEndCorner()] = params_[0];
    return Place(element.GetTriangle(), weights[1], weights[2]);
  }
  int VisitFaceTriangle(FaceTriangle& element) override {
    // The parameters are the weights of corners 0 and 1, while Place expects those of corners 1
    // and 2. Parameters 0.2 and 0.3 become u = 0.3 and v = 0.5.
    return Place(element.GetTriangle(), params_[1], 1 - params_[0] - params_[1]);
  }

private:
  int Place(int triangle, double u, double v) {
    return mesh_.PointFromTriangle(triangle, u, v, true, place_) ? S_OK : E_FAIL;
  }

  VyrDistanceFaceMesh& mesh_;
};

}  // namespace

// Appends to the list without clearing it, and leaves out vertices that FilterVertices has
// dropped.
void VyrDistanceFaceMesh::GetNeighbourVertices(int vertex, VyrRawCollint& neighbours) {
  VyrRawCollint all;
  mesh_->GetVertexNeighbours(vertex, all);
  for (int neighbour : all) {
    if (cache_.filter != Cache::KeptVertices || cache_.isKept[neighbour]) neighbours.Append(neighbour);
  }
}

std::unique_ptr<VyrDistanceVertexIterator> VyrDistanceFaceMesh::CreateVertexIterator(bool skipsDropped) {
  const bool skips = skipsDropped && cache_.filter == Cache::KeptVertices;
  return std::make_unique<MeshVertexIterator>(*mesh_, skips ? &cache_.isKept : nullptr);
}

int VyrDistanceFaceMesh::GetVertexCount() const {
  // A bound for vertex numbers. Not every number below it need have a point, so loops check the
  // result of GetVertexPoint.
  return mesh_->GetMaxVertexIndex() + 1;
}

int VyrDistanceFaceMesh::GetVertexPoint(int vertex, VyrMathPoint& point) {
  return mesh_->GetVertexPoint(vertex, point);
}

bool VyrDistanceFaceMesh::ReadSurfaceParam(int vertex, double& u, double& v) const {
  // The attribute layer exists just for meshes made by MeshFace; a mesh taken from a body reads
  // its own layer instead.
  if (!vertexAttributeLayer_) return uvLayer_->GetUV(vertex, u, v) == S_OK;
  const VyrMathSetOfPoints2D& pairs = vertexAttributeLayer_->GetUVs(vertex);
  if (pairs.empty()) return false;
  // A vertex can carry several pairs, of which the first is used. Without any the read fails and
  // both values stay unset.
  u = pairs.front().GetX(), v = pairs.front().GetY();
  return true;
}

int VyrDistanceFaceMesh::GetVertexPointOnCell(int vertex, PointOnCellTess& place) {
  VyrMathPoint point;
  double u, v;
  if (GetVertexPoint(vertex, point) != S_OK || !ReadSurfaceParam(vertex, u, v)) return E_FAIL;
  // The former algorithm treats each vertex as if it lay on the boundary; the new one asks the
  // neighbourhood.
  const bool onBoundary =
      !VyrDistanceUtilities::DoUseNewInitsAlgo(configuration_) || neighbourhood_->IsBorderVertex(vertex);
  place.SetOnFace(face_, VyrSurParam(u, v, face_->GetSurface()), point, true, onBoundary);
  return S_OK;
}

int VyrDistanceFaceMesh::GetVertexDerivatives(int vertex, VyrMathVector& du, VyrMathVector& dv) {
  double u, v;
  if (!ReadSurfaceParam(vertex, u, v)) return E_FAIL;
  face_->GetSurface()->EvalFirstDerivatives(VyrSurParam(u, v, face_->GetSurface()), du, dv);
  return S_OK;
}

// Finds the closest triangle, then decides whether the exact face could still beat the bound. The
// distance is written as soon as a triangle is found, even if the answer is false, and it is the
// distance to the mesh, without the sag taken off.
bool VyrDistanceFaceMesh::DistanceFrom(const VyrMathPoint& point, double squaredBound, double sag, bool boundedSearch,
                                       double& distance, PointOnCellTess& place) {
  VyrDistanceClosestTriangle closest;
  bool isFound = false;
  if (cache_.pointDistance) {
    // The search itself runs without a limit; the bound is applied below, where the sag is known.
    isFound = cache_.pointDistance->ComputeDistance(point, VyrdoubleMax, closest) == S_OK && closest.triangle >= 0;
  } else if (suppliedPointDistance_ && suppliedPointDistance_->Compute(point, tolerance_.GetResolution(),
                                                                       tolerance_.GetLengthTolerance()) == S_OK) {
    isFound = true;
    closest = suppliedPointDistance_->GetResult();
    closest.triangle = suppliedPointDistance_->GetTriangleIndex();
  }
  bool isWithin = false;
  double least = 0.0;
  if (isFound) {
    distance = std::sqrt(closest.squaredDistance);
    // The exact face may be nearer than the mesh by the sag. With a distance of 5, a sag of 0.5
    // and a squared bound of 25, least is 4.5 and 20.25 is below 25, so the face stays in play
    // although the mesh alone would not.
    least = std::max(0.0, distance - sag);
    isWithin = squaredBound > least * least &&
               PointFromTriangle(closest.triangle, closest.params[0], closest.params[1], boundedSearch, place);
  }
  if (VyrDistanceComputationData::IsOutputEnabled(3)) {
    auto& out = VyrKroOutput::GetOut();
    out << "Face Tag: " << face_->GetTag() << " (VyrDistanceFaceMesh::DistanceFrom)";
    if (isFound) {
      out << ",Dist=" << distance << ",LowBnd=" << least << ",MaxDist=" << std::sqrt(squaredBound)
          << ",RetVal=" << isWithin << "\n";
    } else {
      out << ", Status NOT S_OK\n";
    }
  }
  return isWithin;
}

bool VyrDistanceFaceMesh::PointFromTriangle(int triangle, double u, double v, bool boundedSearch,
                                            PointOnCellTess& place) {
  TrianglePoint found;
  const TriangleStatus status = ComputeTriangleUV(triangle, u, v, boundedSearch, found);
  if (status == TriangleFailed) return false;
  // A place with unreliable parameters is still set and counts as a success, but it is marked, so
  // that later steps can tell.
  place.SetOnFace(face_, VyrSurParam(found.u, found.v, face_->GetSurface()), found.point, status == ParamFound,
                  found.onBoundary);
  if (found.hasNormal && VyrIsAtLevel(configuration_, VyrKroVersionLevel_DistBB_SkipOrthoCheckForInterior)) {
    place.SetOrthogonalityDirection(&found.normal);
  }
  return true;
}

// Interpolates point and surface parameters from the corners, with the weights 1 - u - v, u and v.
// The status tells whether the parameters can be relied on; poles and border edges are what casts
// doubt on them.
VyrDistanceFaceMesh::TriangleStatus VyrDistanceFaceMesh::ComputeTriangleUV(int triangle, double u, double v,
                                                                           bool boundedSearch, TrianglePoint& place) {
  int vertices[3];
  bool isBorder[3];
  if (mesh_->GetTriangleVertices(triangle, vertices, isBorder) != S_OK) return TriangleFailed;
  const double resolution = tolerance_.GetResolution(), weights[3] = {1 - u - v, u, v};
  TriangleStatus status = ParamFound;
  for (int i = 0; i < 3; ++i) {  // the edge from corner i to the next
    if (!isBorder[i]) continue;
    // Applies to an unbounded search in a triangle with a border edge, when both ends of that edge
    // carry weight.
    if (!boundedSearch && std::min(weights[i], weights[(i + 1) % 3]) > resolution) status = ParamNotReliable;
    // The corner opposite the edge has almost no weight, so the point lies on the border. Weights
    // of 0.5, 0.5 and 0 are on the edge from corner 0 to corner 1.
    if (weights[(i + 2) % 3] < resolution) place.onBoundary = true;
  }

  VyrMathPoint points[3];
  double params[3][2];
  int nbPoles = 0, atPole = 0, pole = 0;
  for (int i = 0; i < 3; ++i) {
    if (GetVertexPoint(vertices[i], points[i]) != S_OK || !ReadSurfaceParam(vertices[i], params[i][0], params[i][1])) {
      return TriangleFailed;
    }
    if (IsNearPole(points[i], pole)) ++nbPoles, atPole = i;
  }
  place.point = weights[0] * points[0] + weights[1] * points[1] + weights[2] * points[2];
  place.normal = (points[1] - points[0]) ^ (points[2] - points[0]);
  const double least = tolerance_.GetSquareResolution();
  // Where the first two corners coincide or the triangle has almost no area, the cross product
  // gives no direction and must not be used.
  place.hasNormal = points[0].SquareDistanceTo(points[1]) > least && place.normal.SquareNorm() > least;

  if (nbPoles == 1) {
    IsNearPole(points[atPole], pole);
    const int free = pole % 2 == 1 ? 0 : 1;  // any value of it gives the pole
    // An arbitrary value at the pole would pull the interpolation aside, so the mean of the other
    // two corners replaces it. For the pole at index 2 the second parameter is free, and
    // neighbours at 0.2 and 0.6 give 0.4.
    params[atPole][free] = (params[(atPole + 1) % 3][free] + params[(atPole + 2) % 3][free]) / 2;
  }
  // Adds to u and v instead of setting them, so the caller must hand in a new TrianglePoint.
  for (int i = 0; i < 3; ++i) place.u += weights[i] * params[i][0], place.v += weights[i] * params[i][1];
  // With two or more corners at poles no single corner can be repaired as above, and at a pole
  // itself one parameter has no definite value.
  return nbPoles > 1 || IsNearPole(place.point, pole) ? ParamNotReliable : status;
}

// Up to four poles can be set, and empty entries are passed over. The index is written only on
// success.
bool VyrDistanceFaceMesh::IsNearPole(const VyrMathPoint& point, int& pole) const {
  for (int i = 0; i < 4; ++i) {
    if (!poles_[i] || poles_[i]->SquareDistanceTo(point) >= tolerance_.GetSquareResolution()) continue;
    pole = i;
    return true;
  }
  return false;
}

// The converter keeps a reference to this mesh and must not outlive it.
std::unique_ptr<VyrDistancePointConverter> VyrDistanceFaceMesh::CreatePointConverter() {
  return std::make_unique<FaceConverter>(*this);
}

// Lists points, then bars and triangles, of the part wanted. The elements refer to an accessor
// that the mesh owns and reuses for later lists, so the mesh must outlive them.
std::unique_ptr<VyrDistanceElementList> VyrDistanceFaceMesh::CreateElements(bool filtered) {
  if (GetVertexCount() == 0) return nullptr;
  if (!accessor_) accessor_ = std::make_unique<VyrDistanceFaceElementAccessor>(this, mesh_.get(), configuration_);
  // The vertices of an unbounded face lie outside every box.
  const bool filters = filtered && boxState_ == FilteredElements && !face_->IsInfinite();
  auto elements = std::make_unique<VyrDistanceElementList>();
  for (int vertex = 0; vertex < GetVertexCount(); ++vertex) {
    VyrMathPoint point;
    // Points are tested on their own. A triangle can therefore be listed while some of its corners
    // are not.
    if (GetVertexPoint(vertex, point) != S_OK || (filters && !boxOfInterest_.IsContaining(point))) continue;
    elements->Add(std::make_unique<FacePoint>(point, vertex, accessor_.get()));
  }
  double largestSag = 0.0;
  const auto triangles = VyrRef<VyrIPolyMeshTriangleIterator>::Adopt(mesh_->CreateTriangleIterator());
  for (triangles->Begin(); !triangles->IsAtEnd(); triangles->Next()) {
    const int triangle = triangles->GetIndex();
    int vertices[3];
    bool isBorder[3];
    VyrMathPoint points[3];
    if (mesh_->GetTriangleVertices(triangle, vertices, isBorder) != S_OK ||
        accessor_->GetTrianglePoints(triangle, points) != S_OK) {
      continue;
    }
    VyrMathBox box;
    for (int i = 0; i < 3; ++i) {
      // Comes before the tests that skip an edge, so that the box is complete once the loop ends.
      box.AddInside(points[i]);
      // An edge between vertices 4 and 9 is taken from the triangle that runs from 4 to 9 and
      // skipped in the one that runs back. A border edge is kept in either direction, as no second
      // triangle would bring it up again.
      const int next = (i + 1) % 3;
      // An inner edge comes up twice, once in each direction.
      if (vertices[i] > vertices[next] && !isBorder[i]) continue;
      if (filters && !boxOfInterest_.IsIntersecting(points[i], points[next])) continue;
      auto bar = std::make_unique<FaceBar>(points[i], points[next], triangle, i, next, accessor_.get());
      // Asking for the sag here also stores it in the bar, so later calls need not estimate it
      // again.
      largestSag = std::max(largestSag, bar->GetSag(tolerance_));
      elements->Add(std::move(bar));
    }
    if (filters && !boxOfInterest_.IsIntersecting(box)) continue;
    auto element = std::make_unique<FaceTriangle>(triangle, accessor_.get());
    largestSag = std::max(largestSag, element->GetSag(tolerance_));
    elements->Add(std::move(element));
  }
  // Covers the bars and triangles that were kept. Those filtered out do not raise the value.
  SetMaxElementSag(largestSag);
  return elements;
}
