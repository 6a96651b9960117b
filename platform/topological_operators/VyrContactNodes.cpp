/*
 * Gathers places of contact into nodes and ties vertices to the cells on which they lie. Add looks
 * up a point in a grid of cubes and either joins what is known of both operands to the nearest
 * node or starts a new one. VyrLayVertexOn later turns such a side into a link and a point on its
 * cell.
 */
#include "VyrContactNodes.h"

#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrLyingLinks.h"
#include "VyrMacroPoint.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrPointOnSurface.h"
#include "VyrVertex.h"

VyrCell* VyrContactSide::GetCell() const {
  if (vertex) return vertex;
  return edge ? static_cast<VyrCell*>(edge) : face;
}

void VyrContactSide::Join(const VyrContactSide& other) {
  // A parameter is taken over only together with its cell, since it means nothing on another one.
  // What is known already stays.
  if (!face) {
    face = other.face;
    onFace = other.onFace;
  }
  if (!edge) {
    edge = other.edge;
    onEdge = other.onEdge;
  }
  if (!vertex) vertex = other.vertex;
}

void VyrLayVertexOn(VyrVertex* vertex, const VyrContactSide& side, bool active) {
  VyrLyingLink link;
  link.cell = vertex;
  link.support = side.GetCell();
  link.active = active;
  if (!link.support) return;
  VyrGeoFactory* const factory = vertex->GetFactory();
  VyrPoint* point = nullptr;
  if (side.vertex) {
    // Between two vertices the point is shared and the link gets no place.
    point = side.vertex->GetPoint()->GetPoint(1);
  } else if (side.edge && !side.onEdge.IsUnset()) {
    VyrEdgeCurve* const curve = side.edge->GetCurve();
    link.place = point = factory->CreatePointOnEdgeCurve(curve, curve, side.onEdge);
  } else if (side.face) {
    link.place = point = factory->CreatePointOnSurface(side.face->GetSurface(), side.onFace);
  }
  if (point) vertex->JoinPoint(point);
  vertex->GetLyingLinks().Add(link);
}

VyrContactNodes::Cube VyrContactNodes::GetCube(const VyrMathPoint& point, int x, int y, int z) const {
  // Rounds down also below zero: with a resolution of 0.01, -0.005 falls into cube -1 and 0.005
  // into cube 0.
  const auto index = [&](double at) { return static_cast<long>(std::floor(at / resolution_)); };
  return {index(point.GetX()) + x, index(point.GetY()) + y, index(point.GetZ()) + z};
}

int VyrContactNodes::Add(const VyrMathPoint& point, const VyrContactSide& first, const VyrContactSide& second) {
  int nearest = -1;
  // Cubes are as wide as the resolution, so whatever is nearer than that lies in this cube or one
  // of its 26 neighbours.
  for (int x = -1; x <= 1; ++x) {
    for (int y = -1; y <= 1; ++y) {
      for (int z = -1; z <= 1; ++z) {
        const auto cube = grid_.find(GetCube(point, x, y, z));
        if (cube == grid_.end()) continue;
        for (const int i : cube->second) {
          const double distance = nodes_[i].point.DistanceTo(point);
          const bool isNearer = nearest < 0 || distance < nodes_[nearest].point.DistanceTo(point);
          if (distance < resolution_ && isNearer) nearest = i;
        }
      }
    }
  }
  if (nearest < 0) {
    nearest = Size();
    nodes_.push_back({point, {first, second}});
    grid_[GetCube(point)].push_back(nearest);
  } else {
    // The node keeps its first point, so its cube in the grid stays right.
    nodes_[nearest].sides[0].Join(first);
    nodes_[nearest].sides[1].Join(second);
  }
  return nearest;
}
