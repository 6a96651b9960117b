#pragma once
#include <array>
#include <memory>
#include <vector>

#include "VyrGeometry.h"
#include "VyrMathPoint.h"

// What a vertex of a polygon lies on, with its parameters there. Face and edge may be null.
struct VyrCldVertexRecord {
  VyrFace* face = nullptr;
  VyrEdge* edge = nullptr;
  double u = 0, v = 0;
  VyrCldVertexRecord* next = nullptr;
};

// Triangle mesh of a whole body, with shared vertices along its edges; it lives in a factory. Vertices count from 1. It
// owns its records.
class VyrCldPolygon : public VyrGeometry {
public:
  VYR_META_CLASS(VyrCldPolygon, VyrGeometry)
  static constexpr int kTypeId = 0x14000002;
  explicit VyrCldPolygon(VyrGeoFactory* factory);
  ~VyrCldPolygon() override;
  int GetTypeId() const override { return kTypeId; }
  int GetDimension() const override { return 2; }

  // ---- Filling. A vertex answers its number.
  int AddVertex(const VyrMathPoint& point);
  void AddVertexRecord(int vertex, VyrFace* face, VyrEdge* edge, double u, double v);
  void AddTriangle(int v0, int v1, int v2, VyrFace* face);

  // False when an edge has more than two triangles.
  bool IsManifold() const;
  // 0 vertices, 1 triangles.
  int GetNbElements(int kind = 0) const;
  // False for a vertex that the polygon does not have.
  bool GetVertexPoint(int vertex, VyrMathPoint& point) const;
  // New arrays, freed by the caller with free(). Neighbours in the list of vertices are near in space; the corners of
  // the triangles are positions in that list, from 0.
  void GetVertexIndices(int& count, int*& indices) const;
  void GetTriangles(int& nbVertices, int*& indices, int& nbTriangles, int*& corners) const;
  // From 1; null when there is none.
  VyrFace* GetFaceOfTriangle(int triangle) const;
  // The first of a chain: on a border one for each of the vertex's faces.
  VyrCldVertexRecord* GetVertexRecords(int vertex) const;
  void GetBox(VyrMathBox& box) const;
  bool GetBoundingBox(VyrMathBox& box) const override;
  // Stand in pairs around reading.
  void PrepareQueries() {}
  void ReleaseQueries() {}

private:
  struct Triangle {
    std::array<int, 3> corners;
    VyrFace* face;
  };
  bool IsVertex(int vertex) const { return vertex >= 1 && vertex <= static_cast<int>(points_.size()); }
  std::vector<int> GetWalkingOrder() const;

  std::vector<VyrMathPoint> points_;
  std::vector<std::vector<std::unique_ptr<VyrCldVertexRecord>>> records_;
  std::vector<Triangle> triangles_;
};

// Meshes all faces of a body into one polygon; 0 is success. After a failure the polygon is usable, empty or partial.
int TesselateInCl(VyrBody* body, const VyrTessSettings& settings, VyrCldPolygon* polygon, int, int, int,
                  VyrSoftwareConfiguration*, const char* label = "");
