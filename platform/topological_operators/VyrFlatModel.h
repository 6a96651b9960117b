#pragma once
#include <utility>
#include <vector>

#include "VyrBoxTree.h"
#include "VyrFewList.h"
#include "VyrForward.h"
#include "VyrMathPlane.h"
#include "VyrTagTable.h"

class VyrVertex;

// Plane faces with straight edges, by number, with what lies around each of their corners and edges. Only edges that
// are given are known: those that come near something else.
class VyrFlatModel {
public:
  // Of the cells around one, which mostly are few.
  using Numbers = VyrFewList<int, 6>;
  using Pairs = std::vector<std::pair<int, int>>;
  // A corner, an edge or a face, by its number.
  struct Cell {
    int dimension = -1, number = -1;
    bool operator==(const Cell&) const = default;
  };
  struct Corner {
    VyrVertex* vertex;
    VyrMathPoint point;
    VyrFewList<VyrVertex*> twins{};  // further vertices there: the body touches itself
    Numbers edges{}, faces{};
    int node = -1;  // its place on the other model, if it has one
  };
  struct Edge {
    VyrEdge* edge;
    int corners[2];
    VyrMathPoint ends[2];
    Numbers faces{}, nodes{};  // nodes between its ends
  };
  struct Face {
    VyrFace* face = nullptr;
    const VyrMathPlane* plane = nullptr;
    Numbers edges{}, corners{};
    bool isTriangle = false;
  };

  explicit VyrFlatModel(double resolution) : resolution_(resolution) {}

  // False when a face is not plane, an edge not straight or joined over a wider gap than narrow tips have.
  bool Read(const VyrListPtrVyrFace& faces, const VyrListPtrVyrEdge& edges);
  // Of the edges in these pairs of an edge and something else: vertices in one place are one corner, with the cells of
  // all.
  void UniteTwins(const Pairs& edgesAndOthers);

  // Corners stand where their vertices do, which may be a little off the ends of the edges.
  VyrBoxTree MakeEdgeTree() const;
  // In the cell or its border.
  bool IsOn(const Cell& cell, const Cell& upper) const;
  Numbers GetFacesAround(const Cell& cell) const;
  Numbers GetEdgesAround(const Cell& cell) const;
  // For points of the face's plane that are clear of its border.
  bool Contains(int face, const VyrMathPoint& point) const;
  // The cell on which places on two cells may both lie; none when that is too far from the point.
  Cell FindCommonCell(const Cell& a, const Cell& b, const VyrMathPoint& point) const;

  // Places on an edge run from 0 at its start to 1 at its end.
  VyrMathPoint EvalEdge(int edge, double at) const;
  double FindFoot(int edge, const VyrMathPoint& point) const;
  VyrMathPoint GetNearestOn(int edge, const VyrMathPoint& point) const { return EvalEdge(edge, FindFoot(edge, point)); }
  double GetLength(int edge) const;

  std::vector<Corner> corners;
  std::vector<Edge> edges;
  std::vector<Face> faces;

private:
  bool ReadEdges(const VyrListPtrVyrEdge& given);
  bool ReadFace(int number, const VyrObjectTable<int>& known);

  double resolution_;
};
