#pragma once
#include <vector>

#include "VyrEdgeOnSurface.h"
#include "VyrMathPoint.h"
#include "VyrMathVector.h"
#include "VyrMathVector2D.h"

// Edge ends around one vertex on a surface, in the order in which they leave it.
class VyrSpokes {
public:
  explicit VyrSpokes(const VyrSurface* surface) : surface_(surface) {}

  // End 0 is the edge's start, 1 its end. Answers the number of the spoke, from 0.
  int Add(const VyrEdgeOnSurface& edge, int end);
  // An edge that lies on the surface, or close to it, without a p-curve.
  int Add(const VyrEdge* edge, int end);
  int Size() const { return static_cast<int>(spokes_.size()); }
  // The numbers of all spokes, counter-clockwise seen from the tip of the surface's normal. Spokes that leave in one
  // direction stand as they curve away from each other, unless only the directions count.
  std::vector<int> Sort(bool byCurvature = true);

private:
  struct Spoke {
    const VyrCurve* curve;
    double start, end;  // at the vertex, and at the other end
    double gap;
    VyrMathPoint2D at, beside;
    VyrMathPoint origin = {};  // from which it leaves
    VyrMathVector direction = {};
    double length = 0;

    // From the vertex (0) to the other end (1).
    VyrMathPoint EvalPoint(double ratio) const;
  };
  int Add(Spoke spoke);
  VyrMathVector FindNormal() const;
  // Joined edges begin beside their vertex: they leave from the middle of all starts, and it counts where they are when
  // they have left the place of these.
  void LetStartTogether();
  // Gives each spoke the normal of its own side when the vertex stands on a crease. Answers the way of the crease, or a
  // vector without length.
  VyrMathVector FindCrease(std::vector<VyrMathVector>& normals) const;
  // Within which they may cross unseen: that of the joined edges, or as far as they begin apart at a joined vertex.
  double GetGapBetween(const Spoke& a, const Spoke& b) const;
  // The angle below which directions do not tell them apart: in the gap of a joined edge they may cross.
  double GetSameDirection(const Spoke& a, const Spoke& b) const;
  // Place of a spoke at a distance from its origin, by so much off.
  VyrMathPoint EvalAtDistance(const Spoke& spoke, double distance, double room) const;
  // How far the spoke passes to the left of a place, as it runs there. Where both have turned, what lies at the same
  // distance from the vertex tells another side.
  double MeasureAside(const Spoke& spoke, const VyrMathPoint& place, const VyrMathVector& normal) const;
  // Whether b leaves the common direction to the left of a.
  bool CurvesLeft(const Spoke& a, const Spoke& b, const VyrMathVector& normal) const;

  const VyrSurface* surface_;
  std::vector<Spoke> spokes_;
  double clear_ = 0;  // so far from their origin they are told apart
};
