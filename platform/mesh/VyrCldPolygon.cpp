/*
 * Stores a triangle mesh under vertex numbers from 1 and fills it from a body, face by face.
 * TesselateInCl runs a mesher for each face, and PolygonFiller turns the mesher's nodes into
 * vertex numbers through a map that lasts over all faces, so that borders are shared. The array
 * readers list vertices in a walking order and give triangle corners as positions in it. Vertices
 * must be added before their records and triangles, because unknown numbers are passed over
 * without notice.
 */
#include "VyrCldPolygon.h"

#include <cstdlib>
#include <map>
#include <set>

#include "VyrBody.h"
#include "VyrFace.h"
#include "VyrFaceMesher.h"
#include "VyrGeoFactory.h"
#include "VyrMathBox.h"

VyrCldPolygon* VyrGeoFactoryProtected::CreateCldPolygon() {
  return new VyrCldPolygon(static_cast<VyrGeoFactory*>(this));
}

VyrCldPolygon::VyrCldPolygon(VyrGeoFactory* factory) : VyrGeometry(factory) {}
VyrCldPolygon::~VyrCldPolygon() = default;

int VyrCldPolygon::AddVertex(const VyrMathPoint& point) {
  points_.push_back(point);
  // Points and records grow together: vertex n has its point and its chain at index n - 1.
  records_.emplace_back();
  return static_cast<int>(points_.size());
}

void VyrCldPolygon::AddVertexRecord(int vertex, VyrFace* face, VyrEdge* edge, double u, double v) {
  if (!IsVertex(vertex)) return;
  auto& chain = records_[vertex - 1];
  // Each record has its own allocation, so the next pointers and those handed out by
  // GetVertexRecords stay valid when the vector grows.
  chain.push_back(std::make_unique<VyrCldVertexRecord>(VyrCldVertexRecord{face, edge, u, v, nullptr}));
  if (chain.size() > 1) chain[chain.size() - 2]->next = chain.back().get();
}

void VyrCldPolygon::AddTriangle(int v0, int v1, int v2, VyrFace* face) {
  if (IsVertex(v0) && IsVertex(v1) && IsVertex(v2)) triangles_.push_back({{v0, v1, v2}, face});
}

bool VyrCldPolygon::IsManifold() const {
  std::map<std::pair<int, int>, int> uses;
  for (const Triangle& triangle : triangles_) {
    for (int i = 0; i < 3; ++i) {
      // Smaller number first, so that the two directions of a side count as one: 4 to 7 and 7 to 4
      // both give (4, 7).
      const auto side = std::minmax(triangle.corners[i], triangle.corners[(i + 1) % 3]);
      if (++uses[side] > 2) return false;
    }
  }
  return true;
}

int VyrCldPolygon::GetNbElements(int kind) const {
  return static_cast<int>(kind == 0 ? points_.size() : triangles_.size());
}

bool VyrCldPolygon::GetVertexPoint(int vertex, VyrMathPoint& point) const {
  if (!IsVertex(vertex)) return false;
  point = points_[vertex - 1];
  return true;
}

namespace {
// Place on a curve that fills space: near numbers are near places.
std::uint64_t GetPlaceOnCurve(const VyrMathPoint& point, const VyrMathBox& box) {
  constexpr int kBits = 16;
  VyrMathPoint low, high;
  box.GetExtremities(low, high);
  const VyrMathVector size = high - low, from = point - low;
  // One divisor for the three axes keeps the proportions of the box. The lower bound avoids 0 / 0
  // when the points coincide.
  const double longest = std::max({size.GetX(), size.GetY(), size.GetZ(), 1e-100});
  const double ratios[3] = {from.GetX() / longest, from.GetY() / longest, from.GetZ() / longest};
  std::uint64_t place = 0;
  for (int bit = kBits - 1; bit >= 0; --bit) {
    for (double ratio : ratios) {
      // Takes one bit of x, y and z in turn, the highest first, which makes 48 bits in all. A
      // point at the far end in x and at the low end in y and z gives 100 in each group of three.
      place = place << 1 | (static_cast<std::uint64_t>(ratio * ((1 << kBits) - 1)) >> bit & 1);
    }
  }
  return place;
}

int* NewArray(int size) {
  // Null for size 0, which free() accepts.
  return size > 0 ? static_cast<int*>(std::malloc(size * sizeof(int))) : nullptr;
}
}  // namespace

// Face by face, since the vertices of a face were added together; in each face along a curve.
std::vector<int> VyrCldPolygon::GetWalkingOrder() const {
  VyrMathBox box;
  GetBox(box);
  std::unordered_map<const VyrFace*, int> faceNumbers;
  struct Key {
    int face;
    std::uint64_t place;
    int vertex;
    auto operator<=>(const Key&) const = default;
  };
  std::vector<Key> keys;
  for (int i = 0; i < static_cast<int>(points_.size()); ++i) {
    const VyrFace* face = records_[i].empty() ? nullptr : records_[i].front()->face;
    // Faces are numbered as they are first met, not by address, so the order is the same in each
    // run. Vertices without a record form a group of their own under null.
    const int number = faceNumbers.try_emplace(face, static_cast<int>(faceNumbers.size())).first->second;
    keys.push_back({number, GetPlaceOnCurve(points_[i], box), i + 1});
  }
  // Compares face, then place, then vertex; the vertex number settles equal places.
  std::sort(keys.begin(), keys.end());
  std::vector<int> order;
  for (const Key& key : keys) order.push_back(key.vertex);
  return order;
}

void VyrCldPolygon::GetVertexIndices(int& count, int*& indices) const {
  const std::vector<int> order = GetWalkingOrder();
  count = static_cast<int>(order.size());
  indices = NewArray(count);
  std::copy(order.begin(), order.end(), indices);
}

void VyrCldPolygon::GetTriangles(int& nbVertices, int*& indices, int& nbTriangles, int*& corners) const {
  GetVertexIndices(nbVertices, indices);
  std::vector<int> positions(nbVertices + 1);
  // Turns the list round: for the order 3, 1, 2 the vertices 1, 2, 3 stand at 1, 2, 0, and a
  // triangle (1, 2, 3) is written as 1, 2, 0. Index 0 stays unused.
  for (int i = 0; i < nbVertices; ++i) positions[indices[i]] = i;
  nbTriangles = static_cast<int>(triangles_.size());
  corners = NewArray(3 * nbTriangles);
  int* next = corners;
  for (const Triangle& triangle : triangles_) {
    for (int vertex : triangle.corners) *next++ = positions[vertex];
  }
}

VyrFace* VyrCldPolygon::GetFaceOfTriangle(int triangle) const {
  return triangle >= 1 && triangle <= GetNbElements(1) ? triangles_[triangle - 1].face : nullptr;
}

VyrCldVertexRecord* VyrCldPolygon::GetVertexRecords(int vertex) const {
  return IsVertex(vertex) && !records_[vertex - 1].empty() ? records_[vertex - 1].front().get() : nullptr;
}

void VyrCldPolygon::GetBox(VyrMathBox& box) const {
  box.SetEmpty();
  for (const VyrMathPoint& point : points_) box.AddInside(point);
}

bool VyrCldPolygon::GetBoundingBox(VyrMathBox& box) const {
  GetBox(box);
  return !box.IsEmpty();
}

namespace {
// Puts the meshes of faces together: nodes at one vertex, or at one cut of an edge, are one vertex of the polygon.
class PolygonFiller {
public:
  explicit PolygonFiller(VyrCldPolygon& polygon) : polygon_(polygon) {}

  void Add(VyrFace* face, const VyrFaceMesher& mesher) {
    std::vector<int> numbers;
    std::set<int> recorded;  // a vertex on a seam has two nodes in the face, and one record
    for (const VyrFaceMesher::Node& node : mesher.GetNodes()) {
      numbers.push_back(GetVertex(node));
      // The set starts anew with each face, so a shared vertex still gets a record from the next
      // face.
      if (!recorded.insert(numbers.back()).second) continue;
      const VyrMathPoint2D& uv = node.uvs.front();
      polygon_.AddVertexRecord(numbers.back(), face, node.edge, uv.GetX(), uv.GetY());
    }
    for (const auto& [a, b, c] : mesher.GetTriangles()) {
      const int v0 = numbers[a], v1 = numbers[b], v2 = numbers[c];
      // Nodes of the mesh that became one vertex can leave a triangle without area, which is
      // dropped.
      if (v0 != v1 && v1 != v2 && v2 != v0) polygon_.AddTriangle(v0, v1, v2, face);
    }
  }

private:
  int GetVertex(const VyrFaceMesher::Node& node) {
    // The vertex goes before the edge as the key; a node with neither lies inside the face and is
    // not shared.
    const void* cell = node.vertex ? static_cast<const void*>(node.vertex) : node.edge;
    if (!cell) return polygon_.AddVertex(node.point);
    int& number = shared_[{cell, node.cut}];
    // A new map entry holds 0, which is no vertex number and so means not yet added.
    if (number == 0) number = polygon_.AddVertex(node.point);
    return number;
  }

  VyrCldPolygon& polygon_;
  std::map<std::pair<const void*, int>, int> shared_;  // only looked up, never walked
};
}  // namespace

int TesselateInCl(VyrBody* body, const VyrTessSettings& settings, VyrCldPolygon* polygon, int, int, int,
                  VyrSoftwareConfiguration*, const char*) {
  constexpr int kNoMesh = 1;
  if (!body || !polygon) return kNoMesh;
  // One set of cuts serves all the meshers, so that faces on both sides of an edge can agree on
  // its nodes.
  VyrEdgeCuts cuts(body, settings);
  PolygonFiller filler(*polygon);
  VyrListPtrVyrCell faces;
  body->GetAllCells(faces, 2);
  for (VyrCell* cell : faces) {
    auto* face = static_cast<VyrFace*>(cell);
    VyrFaceMesher mesher(face, cuts, settings);
    if (!mesher.Run()) return kNoMesh;
    filler.Add(face, mesher);
  }
  return 0;
}
