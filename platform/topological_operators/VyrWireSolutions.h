#pragma once
#include <vector>

#include "VyrContactNodes.h"
#include "VyrFaceTrimmer.h"
#include "VyrForward.h"

// Images of a shell's wires that a caller projects edge by edge and face by face. They are gathered here and strung
// together at the end. New cells lie on their faces by quiet links and run as the wire does; what meets in one place
// shares its vertex.
class VyrWireSolutions {
public:
  explicit VyrWireSolutions(VyrBody* maker);

  // What is known of one image: a p-curve on the face, and where its source lies along it (pairs of parameters on the
  // source and on the p-curve; none when both run on one edge curve).
  struct Track {
    VyrEdge* edge;
    VyrWire* wire;
    VyrFace* face;
    VyrPCurve* pcurve;
    double from, to;  // on the p-curve, as the edge's curve runs
    const VyrMathSetOfPointsND* map;
  };
  // Appends the edges that the face's border leaves of it, each with its largest distance from the source.
  void Add(const Track& track, VyrListPtrVyrEdge& edges, VyrListPtrVyrVertex& vertices, VyrRawColldouble& distances);
  // An edge whose image is one point.
  void Add(VyrVertex* point) { points_.AppendIfAbsent(point); }
  // A copy of an edge that lies on the shell itself.
  VyrEdge* AddCopy(VyrEdge* edge, VyrWire* wire);

  // One wire for each string of edges, a vertex domain for each point apart from them. Forgets them all.
  void FillBody(VyrBody* into, const VyrListPtrVyrVertex& points, bool onlyNearest, bool dropsPoints);

private:
  struct Solution {
    VyrWire* wire;
    int step;                 // of the source in the wire
    double at;                // where on it the image begins, rising along the wire
    VyrMathPoint start, end;  // there
    VyrEdge* edge;
    double distance;
  };
  // Of one wire. Images may meet that come from other places of it, as those on both sides of a tube.
  static std::vector<std::vector<const Solution*>> Chain(const std::vector<const Solution*>& solutions);
  struct Place {
    VyrMathPoint point;
    VyrContactSide side;
  };
  VyrVertex* RequireVertex(const Place& place);
  // The vertex takes the place of one that is there already.
  void Settle(VyrVertex* vertex);
  VyrEdge* MakeEdge(VyrEdgeCurve* curve, double from, double to, const Place& start, const Place& end);
  void AddSolution(VyrWire* wire, VyrEdge* source, double from, double to, VyrEdge* edge, double distance);

  VyrBody* maker_;
  VyrContactNodes nodes_;
  std::vector<Solution> solutions_;
  VyrListPtrVyrVertex points_;
};
