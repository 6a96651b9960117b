/*
 * Reads the faces and edges of one operand into plain arrays of corners, edges and faces that
 * refer to each other by index, and answers questions about them. Read takes the edges first, as
 * the faces look up their edges by number, and refuses anything but planes bounded by straight
 * edges. Entries are never erased, so the numbers stay good even after UniteTwins has made one
 * corner serve for several vertices. IsOn and the GetAround methods rest on these links; the
 * places along an edge are shares from 0 at its first end to 1 at its second.
 */
#include "VyrFlatModel.h"

#include <algorithm>

#include "VyrAs.h"
#include "VyrContactNodes.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrLoop.h"
#include "VyrMathSegment.h"
#include "VyrPlane.h"
#include "VyrSpatialHashTable.h"
#include "VyrVertex.h"

bool VyrFlatModel::Read(const VyrListPtrVyrFace& given, const VyrListPtrVyrEdge& near) {
  if (!ReadEdges(near)) return false;
  VyrObjectTable<int> known;
  // Edges that aren't in this table are far from the other model; ReadFace takes their absence as
  // a sign of that.
  for (int i = 0; i < static_cast<int>(edges.size()); ++i) known[edges[i].edge] = i;
  faces.resize(given.Size());
  for (int i = 0; i < given.Size(); ++i) {
    faces[i].face = given[i + 1];
    if (!ReadFace(i, known)) return false;
  }
  return true;
}

bool VyrFlatModel::ReadEdges(const VyrListPtrVyrEdge& given) {
  // In narrow tips edges have taken the place of others.
  constexpr double kWidestGap = 2 * VyrContactNodes::kReach;
  VyrObjectTable<int> known;  // corners, from 1
  edges.reserve(given.Size());
  for (VyrEdge* const edge : given) {
    // An edge with a gap wider than this can't stand for a straight line between its ends here, so
    // the whole model is refused.
    if (!edge->IsStraight() || edge->GetGap() > kWidestGap * resolution_) return false;
    VyrVertex* ends[2];
    edge->GetVertices(ends[0], ends[1]);
    if (!ends[0] || !ends[1] || ends[0] == ends[1]) return false;
    const int number = static_cast<int>(edges.size());
    Edge& line = edges.emplace_back(Edge{edge, {}, {}});
    // Most edges are only near the other model: those that have no curve yet do without.
    VyrCrvParam params[2];
    if (!edge->AwaitsShape()) edge->GetEndParams(params[0], params[1]);
    for (const int end : {0, 1}) {
      line.ends[end] = edge->AwaitsShape() ? ends[end]->GetMathPoint() : edge->GetCurve()->EvalPoint(params[end]);
      // A new entry is 0, which has to mean unknown. Corner 0 is therefore stored as 1, and 1 is
      // taken off when it is used.
      int& corner = known[ends[end]];
      if (corner == 0) {
        corners.push_back({ends[end], ends[end]->GetMathPoint()});
        corner = static_cast<int>(corners.size());
      }
      line.corners[end] = corner - 1;
      corners[corner - 1].edges.push_back(number);
    }
  }
  return true;
}

bool VyrFlatModel::ReadFace(int number, const VyrObjectTable<int>& known) {
  // A use inside the face, one without a plain sense or one that isn't an edge makes the flat
  // treatment impossible.
  constexpr short kInside = 2;
  Face& face = faces[number];
  const auto* const plane = VyrAs<VyrPlane>(face.face->GetSurface());
  if (!plane) return false;
  face.plane = &plane->GetMathPlane();
  short location = 1;
  bool isWhole = true;
  for (int i = 1; const VyrLoop* const loop = face.face->GetDomain(i, &location); ++i) {
    for (const VyrUse& use : loop->GetUses()) {
      if (location == kInside || std::abs(use.sense) != 1 || use.held->GetDimension() != 1) return false;
      if (const int* const edge = known.Find(use.held)) {
        face.edges.push_back(*edge);
      } else {
        isWhole = false;  // far from the other model
      }
    }
  }
  for (const int edge : face.edges) {
    edges[edge].faces.push_back(number);
    for (const int corner : edges[edge].corners) {
      Numbers& around = corners[corner].faces;
      // Faces are read in rising order, so if this one has been noted at the corner it is the last
      // there. That keeps a corner met by two edges of the face from being listed twice.
      if (!around.empty() && around.back() == number) continue;
      face.corners.push_back(corner);
      around.push_back(number);
    }
  }
  // Three near edges don't make a triangle if the face has others far away, so isWhole is needed
  // too.
  face.isTriangle = isWhole && face.edges.size() == 3 && face.corners.size() == 3;
  return true;
}

// Different vertices at one place are made one corner: the first found there takes over the edges
// and faces of the others and keeps their vertices as twins. Only corners of the edges given are
// looked at.
void VyrFlatModel::UniteTwins(const Pairs& edgesAndOthers) {
  std::vector<bool> isKnown(corners.size(), false);
  VyrSpatialHashTable<Corner> places(resolution_);
  for (const auto& [edge, other] : edgesAndOthers) {
    for (const int number : edges[edge].corners) {
      if (isKnown[number]) continue;
      isKnown[number] = true;
      Corner& corner = corners[number];
      VyrListPtr<Corner> there;
      places.RetrieveNeighbours(corner.point, there);
      if (!there.Size()) {
        // The table holds addresses of corners, so the vector mustn't grow while this runs.
        places.Insert(&corner, corner.point);
        continue;
      }
      Corner& first = *there[1];
      const int main = static_cast<int>(&first - corners.data());
      first.twins.push_back(corner.vertex);
      for (const int own : corner.edges) {
        std::ranges::replace(edges[own].corners, number, main);
        first.edges.push_back(own);
      }
      for (const int own : corner.faces) {
        // The corner that gave way stays in the array, but the edges and faces now name the main
        // one.
        std::ranges::replace(faces[own].corners, number, main);
        if (std::ranges::find(first.faces, own) == first.faces.end()) first.faces.push_back(own);
      }
    }
  }
}

VyrBoxTree VyrFlatModel::MakeEdgeTree() const {
  std::vector<VyrMathBox> boxes;
  boxes.reserve(edges.size());
  for (const Edge& edge : edges) {
    VyrMathBox& box = boxes.emplace_back(edge.ends[0], edge.ends[1]);
    // A vertex may lie a little off the end of its curve, so both are boxed. Box i is edge i,
    // which lets callers use what the tree finds as edge numbers.
    for (const int corner : edge.corners) box.AddInside(corners[corner].point);
  }
  return VyrBoxTree(boxes);
}

// True if the cell is the upper one or part of its border. A higher cell is never on a lower one.
bool VyrFlatModel::IsOn(const Cell& cell, const Cell& upper) const {
  if (cell.dimension >= upper.dimension) return cell == upper;
  const Numbers& around = cell.dimension == 1    ? edges[cell.number].faces
                          : upper.dimension == 1 ? corners[cell.number].edges
                                                 : corners[cell.number].faces;
  return std::ranges::find(around, upper.number) != around.end();
}

VyrFlatModel::Numbers VyrFlatModel::GetFacesAround(const Cell& cell) const {
  if (cell.dimension == 2) return {cell.number};
  return cell.dimension == 1 ? edges[cell.number].faces : corners[cell.number].faces;
}

VyrFlatModel::Numbers VyrFlatModel::GetEdgesAround(const Cell& cell) const {
  if (cell.dimension == 0) return corners[cell.number].edges;
  return cell.dimension == 1 ? Numbers{cell.number} : Numbers();
}

bool VyrFlatModel::Contains(int number, const VyrMathPoint& point) const {
  const Face& face = faces[number];
  if (face.isTriangle) {
    const VyrMathVector& normal = face.plane->GetNormal();
    // The corners may run either way round, so the point is inside if it is on the same side of
    // the three lines, whichever side that is.
    const auto isLeft = [&](int i) {
      const VyrMathPoint &a = corners[face.corners[i]].point, &b = corners[face.corners[(i + 1) % 3]].point;
      return ((b - a) ^ (point - a)) * normal > 0;
    };
    return isLeft(0) == isLeft(1) && isLeft(1) == isLeft(2);
  }
  double u = 0, v = 0;
  face.plane->Project(point, u, v);
  return VyrFaceBorder::Get(face.face)->GetFlatBorder().IsInside({u, v});
}

// Finds the cell that one place on both a and b must lie on: the lower one if it borders the
// other, else a common edge of two faces, else a common corner. An edge or corner counts only
// within reach of the point. A negative dimension in the answer means that there is none.
VyrFlatModel::Cell VyrFlatModel::FindCommonCell(const Cell& a, const Cell& b, const VyrMathPoint& point) const {
  if (IsOn(a, b)) return a;
  if (IsOn(b, a)) return b;
  double nearest = VyrContactNodes::kReach * resolution_;
  Cell found;
  const auto consider = [&](const Cell& cell, const VyrMathPoint& place) {
    const double distance = place.DistanceTo(point);
    if (distance >= nearest || !IsOn(cell, a) || !IsOn(cell, b)) return;
    nearest = distance;
    found = cell;
  };
  if (a.dimension == 2 && b.dimension == 2) {
    // A common edge is tried before corners, so that a place between two faces isn't drawn to a
    // corner without need.
    for (const int edge : faces[a.number].edges) consider({1, edge}, GetNearestOn(edge, point));
    if (found.dimension >= 0) return found;
  }
  const auto considerCorners = [&](const auto& numbers) {
    for (const int corner : numbers) consider({0, corner}, corners[corner].point);
  };
  if (a.dimension == 1) considerCorners(edges[a.number].corners);
  if (a.dimension == 2) considerCorners(faces[a.number].corners);
  return found;
}

VyrMathPoint VyrFlatModel::EvalEdge(int edge, double at) const {
  const Edge& line = edges[edge];
  return line.ends[0] + (line.ends[1] - line.ends[0]) * at;
}

double VyrFlatModel::FindFoot(int edge, const VyrMathPoint& point) const {
  VyrMathPoint nearest;
  double at;
  // The share returned is the one EvalEdge takes, so the two together give the nearest point on
  // the edge.
  DistanceMinToSegment(point, edges[edge].ends[0], edges[edge].ends[1], nearest, at);
  return at;
}

double VyrFlatModel::GetLength(int edge) const {
  return edges[edge].ends[0].DistanceTo(edges[edge].ends[1]);
}
