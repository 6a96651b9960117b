#pragma once
#include <map>
#include <vector>

#include "VyrForward.h"
#include "VyrMathPoint.h"
#include "VyrSpatialHashTable.h"
#include "VyrSurParam.h"

// Puts a body together from faces given by their borders in the parameter plane. Sides that run through the same places
// become one edge, and corners in one place one vertex.
class PatchBody {
public:
  struct Side {
    VyrPCurve* curve;
    short sense = 1;  // -1 when the border runs against the curve
  };
  using Loop = std::vector<Side>;  // keeps the face to its left; sides without length are left out

  explicit PatchBody(VyrGeoFactory& factory);

  // The first loop is the outer one. `outward` is 1 when the surface's normal looks out of the matter, -1 when into it;
  // in a shell without matter 1 keeps the surface's normal.
  void AddFace(VyrSurface* surface, const std::vector<Loop>& loops, short outward = 1);
  // The whole surface, cut evenly.
  void AddPatches(VyrSurface* surface, int countU, int countV, short outward = 1);
  Loop MakePolygon(VyrSurface* surface, const std::vector<VyrSurParam>& corners) const;

  VyrBody* MakeShell();
  VyrBody* MakeSolid();

private:
  struct Edge {
    VyrVertex *start, *end;
    VyrMathPoint middle;
    VyrMathVector way;  // there
    VyrListPtrVyrCurve curves;
    VyrRawCollint senses;
    VyrEdge* edge = nullptr;
  };
  struct Use {
    int edge;
    short sense;
    VyrPCurve* curve;
  };
  struct Face {
    VyrSurface* surface;
    short outward;
    std::vector<std::vector<Use>> loops;
  };

  VyrVertex* FindVertex(const VyrMathPoint& point);
  Use FindEdge(const Side& side);
  void MakeEdge(Edge& edge) const;
  VyrFace* MakeFace(const Face& face) const;
  VyrShell* FillShell(int location, short sense);

  VyrGeoFactory& factory_;
  VyrBody* body_;
  VyrSpatialHashTable<VyrVertex> vertices_;
  std::vector<Edge> edges_;
  std::map<std::pair<unsigned, unsigned>, std::vector<int>> edgesBetween_;  // by the tags of their vertices
  std::vector<Face> faces_;
};
