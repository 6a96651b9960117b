#pragma once
#include <utility>
#include <vector>

#include "VyrForward.h"
#include "VyrMathPoint.h"
#include "VyrMathVector.h"

struct VyrCrvEvalLocal;

// How an edge runs where it stays within the resolution of a surface. It may lie on the surface there. Or it only
// passes, at a small angle or with a touch of higher order: the faces beside it then meet the surface along curves of
// their own, and the edge has no more than some places in common with these. Parameters are those of the edge's curve.
class VyrEdgePassage {
public:
  VyrEdgePassage(const VyrEdge* edge, const VyrListPtrVyrFace& beside, const VyrSurface* surface);

  // Of a common place: no other one can be near.
  bool CrossesClearly(double at, const VyrSurParam& onSurface) const;
  enum Way {
    kLies,       // on the surface
    kIsCrossed,  // lies there, but one of the faces beside it meets the surface along a curve that may cross the edge
    kPasses
  };
  // Of a stretch within the resolution.
  Way FindWay(double from, double to) const;
  // Where the edge crosses the surface, comes nearest to it, or ends.
  std::vector<double> FindPlaces(double from, double to) const;
  // A common place and the others that the edge reaches from it without leaving the resolution.
  std::vector<double> FindPlacesAround(double at) const;
  // On which parts of a stretch the surface passes between both faces, which may end a hair apart.
  std::vector<std::pair<double, double>> FindWaysBetweenFaces(double from, double to) const;

private:
  struct Sample {
    double at;
    VyrMathPoint point;
    VyrMathVector normal;
    double height, slope;  // along the normal, and its change by the parameter
    double speed, distance;
  };
  Sample Measure(double at) const;
  void PutBetweenFaces(VyrCrvEvalLocal& local) const;
  // From an end of a stretch on (sense 1) or back (-1), to where the edge leaves the resolution or ends. The search may
  // have known a part of the surface only.
  double FindEndOfStretch(double at, int sense) const;
  // How far from the edge a face beside it meets the surface; -1 where it only touches that.
  double GetWayAside(const VyrFace& face, const Sample& sample) const;
  // Between two samples at which the member has opposite signs.
  Sample FindZero(Sample low, Sample high, double Sample::*value) const;
  // How far from the surface the edge would get past an end of a stretch before it turned back. A crossing just before
  // the end of an edge is none the less one, though the end hardly leaves the surface.
  static double GetDepthBeyond(const Sample& end, const Sample& before);

  bool PassesBetweenFaces(double at) const;

  const VyrEdge* edge_;
  const VyrEdgeCurve* curve_;
  VyrListPtrVyrFace beside_;
  const VyrSurface* surface_;
  double resolution_, ends_[2];
};
