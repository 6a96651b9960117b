/*
 * Gives distance elements access to the tessellation they came from and estimates how far the true
 * shape may rise above a chord. The estimates rest on the tessellation's largest angle and are
 * capped by its effective sag. The face variant adds lookups of vertices, triangles and borders,
 * passed on to the polygon mesh and its adjacency, while derivatives come from the face mesh.
 */
#include "VyrDistanceElementAccessor.h"

#include <algorithm>
#include <cmath>

#include "VyrDistanceFaceMesh.h"
#include "VyrMathConstants.h"
#include "VyrMeshAdjacency.h"
#include "VyrStatus.h"

namespace {

// Height of an arc over a chord, where it leaves the chord by one angle and turns by another in all.
double GetHeight(double length, double angle, double turn) {
  // This is the apex height of a triangle over the chord with base angles angle and turn - angle.
  // For a length of 10, an angle of 45 degrees and a turn of 90, both slopes are 1 and the height
  // is 5. The test below avoids dividing by zero when both are flat.
  const double slope = std::tan(angle), back = std::tan(turn - angle);
  return slope + back > 0 ? length * slope * back / (slope + back) : 0.0;
}

}  // namespace

double VyrDistanceElementAccessor::GetMaxAngle() const {
  return tessellation_->GetMaxAngle();
}

double VyrDistanceElementAccessor::GetEffectiveSag() const {
  return tessellation_->GetEffectiveSag();
}

double VyrDistanceElementAccessor::EstimateSagFromTangents(const VyrMathPoint& start, const VyrMathPoint& end,
                                                           const VyrMathVector& startDirection,
                                                           const VyrMathVector& endDirection) const {
  const VyrMathVector chord = end - start;
  const double turn = GetMaxAngle();
  // The end direction is compared with the reversed chord, so it is expected to point back towards
  // the start.
  const double angles[2] = {startDirection.GetAngleTo(chord), endDirection.GetAngleTo(-chord)};
  // An end that leaves the chord by more than the whole allowed turn contradicts the model, so no
  // finite estimate is given.
  if (std::max(angles[0], angles[1]) > turn) return VyrdoubleMax;
  const double length = chord.Norm();
  return std::min(std::max(GetHeight(length, angles[0], turn), GetHeight(length, angles[1], turn)), GetEffectiveSag());
}

double VyrDistanceElementAccessor::EstimateSagFromChord(double length) const {
  // Without tangents the turn is split evenly between the ends: a length of 10 and a turn of 90
  // degrees give 5, before the cap.
  return std::min(GetEffectiveSag(), length * std::tan(GetMaxAngle() / 2) / 2);
}

VyrDistanceFaceElementAccessor::VyrDistanceFaceElementAccessor(VyrDistanceFaceMesh* faceMesh, VyrIPolyMesh* mesh,
                                                               VyrSoftwareConfiguration* configuration)
    : VyrDistanceElementAccessor(faceMesh, configuration), faceMesh_(faceMesh), mesh_(mesh) {}

int VyrDistanceFaceElementAccessor::GetVertexPoint(int vertex, VyrMathPoint& point) const {
  return mesh_->GetVertexPoint(vertex, point);
}

int VyrDistanceFaceElementAccessor::GetVertexDerivatives(int vertex, VyrMathVector& du, VyrMathVector& dv) const {
  return faceMesh_->GetVertexDerivatives(vertex, du, dv);
}

int VyrDistanceFaceElementAccessor::GetTriangleVertices(int triangle, int vertices[3]) const {
  return mesh_->GetTriangleVertices(triangle, vertices);
}

int VyrDistanceFaceElementAccessor::GetTrianglePoints(int triangle, VyrMathPoint points[3]) const {
  int vertices[3];
  int status = GetTriangleVertices(triangle, vertices);
  // Stops at the first failing vertex and returns its status; the points after it are left unset.
  for (int i = 0; i < 3 && status == S_OK; ++i) status = GetVertexPoint(vertices[i], points[i]);
  return status;
}

bool VyrDistanceFaceElementAccessor::IsBorderEdge(int vertex1, int vertex2) const {
  return mesh_->GetAdjacency()->IsBorderEdge(vertex1, vertex2);
}

int VyrDistanceFaceElementAccessor::GetNeighbours(int vertex, VyrRawCollint& neighbours) const {
  return mesh_->GetVertexNeighbours(vertex, neighbours);
}

int VyrDistanceFaceElementAccessor::GetTrianglesOfEdge(int vertex1, int vertex2, VyrRawCollint& triangles) const {
  // Triangles are appended to whatever the list already holds, so success is judged by growth and
  // not by the list being filled.
  const int before = triangles.Size();
  mesh_->GetAdjacency()->GetTrianglesOfEdge(vertex1, vertex2, triangles);
  return triangles.Size() > before ? S_OK : E_FAIL;
}
