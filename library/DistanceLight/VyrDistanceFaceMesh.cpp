// Meshing of the face and what is kept for the part of it near the other body.
#include "VyrDistanceFaceMesh.h"

#include <algorithm>

#include "VyrDistanceComputationData.h"
#include "VyrDistanceElementAccessor.h"
#include "VyrDistanceElementsInVoxelTree.h"
#include "VyrDistancePointMeshPairTess.h"
#include "VyrDistancePolyPointMeshDistance.h"
#include "VyrDistanceTessElement.h"
#include "VyrDistanceUtilities.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIPolyMeshTriangleIterator.h"
#include "VyrIsAtLevel.h"
#include "VyrKroOutput.h"
#include "VyrKroTessBody.h"
#include "VyrMathConstants.h"
#include "VyrStatus.h"
#include "VyrSurLimits.h"
#include "VyrSurface.h"
#include "VyrSurfaceShape.h"
#include "VyrTessPolyMeshTessellator.h"
#include "VyrTessPolyMeshVertexAttributeLayer.h"
#include "VyrTolerance.h"

namespace {

// Adds to the box it is given, so callers pass a new one. On failure the box may already hold some
// of the corners.
bool GetTriangleBox(const VyrIPolyMesh& mesh, int triangle, VyrMathBox& box) {
  int vertices[3];
  if (mesh.GetTriangleVertices(triangle, vertices) != S_OK) return false;
  for (int vertex : vertices) {
    VyrMathPoint point;
    if (mesh.GetVertexPoint(vertex, point) != S_OK) return false;
    box.AddInside(point);
  }
  return true;
}

// Collects the indices up front, so that triangles can be removed while looping over the result.
std::vector<int> GetTriangles(VyrIPolyMesh& mesh) {
  const auto triangles = VyrRef<VyrIPolyMeshTriangleIterator>::Adopt(mesh.CreateTriangleIterator());
  std::vector<int> indices;
  for (triangles->Begin(); !triangles->IsAtEnd(); triangles->Next()) indices.push_back(triangles->GetIndex());
  return indices;
}

VyrMathBox GetFaceBox(const VyrFace& face) {
  VyrMathBox box;
  face.GetBoundingBox(box);
  return box;
}

}  // namespace

// The settings are placeholders until Init computes them, which is why Create runs Init before
// handing out a mesh.
VyrDistanceFaceMesh::VyrDistanceFaceMesh(VyrFace* face, VyrBody* body, VyrKroTessBody* tessBody, bool allCells,
                                         VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration)
    : VyrDistanceCellTess(body, allCells, configuration),
      face_(face),
      tessBody_(tessBody),
      settings_(VyrMathInfinite, VyrMathInfinite, VyrPIBY4),
      factory_(factory),
      tolerance_(factory ? factory->GetTolerance() : VyrGetDefaultTolerance()) {}

VyrDistanceFaceMesh::~VyrDistanceFaceMesh() = default;

// Returns null for a face without a surface, and also when any step of Init fails.
std::unique_ptr<VyrDistanceFaceMesh> VyrDistanceFaceMesh::Create(VyrFace* face, VyrBody* body, VyrKroTessBody* tessBody,
                                                                 VyrDistanceMeshMode mode, const VyrMathBox& box,
                                                                 bool allCells, VyrGeoFactory* factory,
                                                                 VyrSoftwareConfiguration* configuration) {
  if (!face || !face->GetSurface()) return nullptr;
  std::unique_ptr<VyrDistanceFaceMesh> made(
      new VyrDistanceFaceMesh(face, body, tessBody, allCells, factory, configuration));
  return made->Init(mode, box) ? std::move(made) : nullptr;
}

bool VyrDistanceFaceMesh::Init(VyrDistanceMeshMode mode, const VyrMathBox& box) {
  // The settings must come first: a new mesh is built from them, and the filters below widen their
  // boxes by the sag.
  ComputeTessSettings(mode);
  if (!(tessBody_ ? TakeMesh() : MeshFace())) return false;
  // A mesh taken from a body goes to the cache. The old way removes triangles from the mesh
  // itself, so it is kept to meshes made here.
  const bool isCurrent =
      tessBody_ || VyrIsAtLevel(configuration_, VyrKroVersionLevel_DistanceBodyBody_CacheTessellation);
  if (!(isCurrent ? GenerateCache(box, mode) : ComputeTessellation_Old(box))) return false;
  if (VyrDistanceComputationData::IsOutputEnabled(3)) {
    VyrKroOutput::GetOut() << "MeshFace(" << face_->GetTag() << "): NbTriangles=" << mesh_->GetNbTriangles()
                           << ",MaxTriangleIndex=" << mesh_->GetMaxTriangleIndex() << "\n";
  }
  if (mode == VyrDistanceMeshForPoints && VyrDistanceUtilities::CheckEdgeCurveTypes(face_)) {
    // Changes what GetSag and its companions report from now on, not the mesh, which is already
    // built. For a mesh made here the sag drops from at least ten times the resolution to the
    // resolution itself.
    settings_ = VyrTessSettings(tolerance_.GetResolution(), VyrMathInfinite, tolerance_.GetSharpnessAngle());
  }
  return FindPoles();
}

void VyrDistanceFaceMesh::ComputeTessSettings(VyrDistanceMeshMode mode) {
  // The result of the edge check serves as the test for a polygon, which starts from the finest
  // sag and an unlimited step.
  const bool isPolygon = VyrDistanceUtilities::CheckEdgeCurveTypes(face_);
  double sag = tolerance_.GetResolution(), step = VyrMathInfinite, angle = tolerance_.GetSharpnessAngle();
  if (tessBody_) {
    sagFactor_ = kTessBodySagFactor;
    // The mesh exists already, so its own sag is adopted instead of being worked out from the size
    // of the face.
    if (!isPolygon) sag = tessBody_->GetSag(), angle = VyrPIBY4;
  } else {
    if (!isPolygon || mode == VyrDistanceMeshForVertices) {
      const double size = GetFaceBox(*face_).GetSize().Norm();
      // With the divisor 200, a face whose box has a diagonal of 100 gets a sag of 0.5. In the
      // mode for vertices the step is then 25, which also splits up faces that a sag alone would
      // leave coarse.
      sag =
          size / (VyrDistanceUtilities::DoUseNewInitsAlgo(configuration_) ? VyrDistanceUtilities::GetFaceSagBoxFactor()
                                                                          : 200.0);
      if (mode == VyrDistanceMeshForVertices) step = size / 4;
      angle = VyrDistanceUtilities::GetTessMaxAngle(configuration_);
    }
    const double least = 10 * tolerance_.GetResolution();
    // Keeps tiny faces from asking for a mesh near the resolution. At a resolution of 0.001
    // neither value falls below 0.01.
    sag = std::max(least, sag), step = std::max(least, step);
    angle = std::clamp(angle, VyrTessSettings::GetDefaultMaxAngleMin(), VyrTessSettings::GetDefaultMaxAngleMax());
  }
  settings_ = VyrTessSettings(sag, step, angle);
  // Edges are followed twice as closely as the inside: a sag of 0.5 gives 0.25 for them.
  if (VyrIsAtLevel(configuration_, VyrKroVersionLevel_DistanceBodyBody_RefineEdges)) settings_.SetSag1D(sag / 2);
}

// All three parts are needed, and one that is missing makes the mesh fail. The parameters of the
// vertices come from uvLayer_ on this route, while MeshFace fills vertexAttributeLayer_ instead.
bool VyrDistanceFaceMesh::TakeMesh() {
  VyrKroFaceTess* tessellation;
  if (tessBody_->GetFaceTess(face_, tessellation) != S_OK) return false;
  mesh_ = VyrRef<VyrIPolyMesh>::Adopt(tessellation->GetMesh());
  uvLayer_ = VyrRef<VyrPolySurfaceParamLayer>::Adopt(tessellation->GetSurfaceParamLayer());
  neighbourhood_ = VyrRef<VyrPolyNeighbourhoodLayer>::Adopt(tessellation->GetNeighbourhoodLayer());
  return mesh_ && uvLayer_ && neighbourhood_;
}

bool VyrDistanceFaceMesh::MeshFace() {
  mesh_ = VyrRef<VyrIPolyMesh>::Adopt(new VyrIPolyMesh);
  vertexAttributeLayer_ = std::make_unique<VyrTessPolyMeshVertexAttributeLayer>();
  if (VyrTessPolyMeshTessellator().Compute(settings_, 1, face_, body_, mesh_.get(), vertexAttributeLayer_.get(),
                                           configuration_, "QuillonLight") != 0) {
    return false;
  }
  // The neighbourhood is derived from the mesh, so the mesh is finalised before that.
  mesh_->Finalise();
  neighbourhood_ = VyrRef<VyrPolyNeighbourhoodLayer>::Adopt(new VyrPolyNeighbourhoodLayer(*mesh_));
  return true;
}

bool VyrDistanceFaceMesh::ComputeTessellation_Old(const VyrMathBox& box) {
  // A box around the whole face leaves nothing to remove.
  if (!box.IsContaining(GetFaceBox(*face_))) {
    int removed = 0;
    for (int triangle : GetTriangles(*mesh_)) {
      VyrMathBox triangleBox;
      // A triangle whose box cannot be read stays. The sag widens the test, because the exact face
      // may reach the box where its triangle just misses it.
      if (!GetTriangleBox(*mesh_, triangle, triangleBox) || triangleBox.IsIntersecting(box, GetSag())) continue;
      // The first failure ends the removal but not the method; the remaining triangles stay, which
      // costs time but loses no candidate.
      if (mesh_->RemoveTriangle(triangle) != S_OK) break;
      ++removed;
    }
    if (VyrDistanceComputationData::IsOutputEnabled(3)) {
      VyrKroOutput::GetOut() << "Number of triangles removed = " << removed << "\n";
    }
    mesh_->Finalise();
  }
  const auto triangles = VyrRef<VyrIPolyMeshTriangleIterator>::Adopt(mesh_->CreateTriangleIterator());
  // Measures against the triangles left after the removal, so it is made after the loop.
  suppliedPointDistance_ = VyrDistancePolyPointMeshDistance::New(mesh_.get(), triangles.get());
  return suppliedPointDistance_ != nullptr;
}

bool VyrDistanceFaceMesh::FindPoles() {
  VyrSurLimits limits;
  face_->GetParamLimits(limits);
  // Limits in any state but zero make Init fail, whereas a surface without poles is an ordinary
  // case and succeeds.
  if (limits.GetState() != 0) return false;
  VyrSurface* const surface = face_->GetSurface();
  VyrSurParam params[2];
  VyrMathDirection normals[2];
  int hasNormal[2] = {}, count = 0, sides[2] = {};
  if (!VyrIsPointedSurface(configuration_, surface, limits, tolerance_.GetResolution(), params, hasNormal, normals,
                           count, sides)) {
    return true;
  }
  for (int i : {0, 1}) {
    // Sides count from 1 and zero means none, so a pole on side 3 is stored in poles_[2].
    // ComputeTriangleUV relies on this numbering to tell which parameter is free.
    if (sides[i] > 0) poles_[sides[i] - 1] = surface->EvalPoint(params[i]);
  }
  return true;
}

bool VyrDistanceFaceMesh::GenerateCache(const VyrMathBox& box, VyrDistanceMeshMode mode) {
  VyrMathBox wanted = box;
  // The exact face can lie off its mesh by the sag, so the box grows by that much before anything
  // is filtered with it.
  wanted.Inflate(GetSag());
  // Elements made for the former box still serve if it contains the new one. This must be asked
  // before boxOfInterest_ is overwritten below.
  if (!allCells_ && !boxOfInterest_.IsContaining(wanted)) DropElements();
  ClearCache();
  boxIsComputed_ = false;
  boxOfInterest_ = wanted;
  boxState_ = FilteredElements;
  // No distance cache is built on this route; the box and the state set above are what
  // CreateElements filters by.
  if (VyrDistanceUtilities::DoUseNewInitsAlgo(configuration_)) return true;

  const bool isWhole = boxOfInterest_.IsContaining(GetFaceBox(*face_));
  // FilterVertices replaces this value, so it has to be set before that call.
  cache_.filter = Cache::AllVertices;
  if (mode == VyrDistanceMeshForPoints) {
    // A null box stands for the whole face and spares the filter when everything is wanted.
    cache_.pointDistance = VyrDistancePointMeshPairTess::Create(mesh_.get(), isWhole ? nullptr : &boxOfInterest_,
                                                                tolerance_.GetLengthTolerance(), factory_);
    cache_.isBuilt = cache_.pointDistance != nullptr;
  } else {
    cache_.isBuilt = isWhole || FilterVertices();
  }
  return cache_.isBuilt;
}

// Keeps those of the triangles near the other body.
bool VyrDistanceFaceMesh::FilterVertices() {
  cache_.filter = Cache::KeptVertices;
  // The marks are indexed by vertex number, which is why they are sized by the highest index plus
  // one.
  cache_.isKept.assign(GetVertexCount(), false);
  for (int triangle : GetTriangles(*mesh_)) {
    VyrMathBox box;
    int vertices[3];
    // Unlike the removal of triangles above, an unreadable triangle makes the whole filter fail,
    // and Init with it.
    if (!GetTriangleBox(*mesh_, triangle, box) || mesh_->GetTriangleVertices(triangle, vertices) != S_OK) return false;
    if (!box.IsIntersecting(boxOfInterest_)) continue;
    cache_.keptBox.AddInside(box);
    // All three corners stay even if some lie outside the box, because the triangle between them
    // may still pass through it.
    for (int vertex : vertices) cache_.isKept[vertex] = true;
  }
  return true;
}

bool VyrDistanceFaceMesh::IsComplete() const {
  return boxState_ != WholeCell && cache_.filter != Cache::NotComputed && cache_.isBuilt;
}

void VyrDistanceFaceMesh::ClearCache() {
  cache_ = {};
}

double VyrDistanceFaceMesh::GetSag() const {
  return settings_.GetSag();
}
double VyrDistanceFaceMesh::GetStep() const {
  return settings_.GetStep();
}
double VyrDistanceFaceMesh::GetMaxAngle() const {
  return settings_.GetMaxAngle();
}

VyrCell* VyrDistanceFaceMesh::GetCell() const {
  return face_;
}

void VyrDistanceFaceMesh::ComputeBox(VyrMathBox& box) {
  // The narrowest source comes first: the box of the distance cache, then that of the kept
  // triangles, then that of the mesh.
  if (cache_.pointDistance && cache_.pointDistance->GetSideBox(VyrDistanceSide1, box)) return;
  if (cache_.filter == Cache::KeptVertices) {
    box = cache_.keptBox;
  } else if (mesh_->GetBox(box) != S_OK) {
    // If even the mesh gives no box, a cube of the model size on either side of the origin stands
    // in, so the caller still gets something to work with.
    const double size = tolerance_.GetModelSize();
    box.SetExtremities(-size, size, -size, size, -size, size);
  }
}
