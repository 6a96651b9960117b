#pragma once
#include <functional>
#include <vector>

#include "VyrCrvParam.h"
#include "VyrForward.h"
#include "VyrMathVector2D.h"
#include "VyrSurSurBranch.h"

// The solution between two nodes at a ratio of the way; false when it cannot be found.
using VyrBetween = std::function<bool(const VyrTraceNode& a, const VyrTraceNode& b, double ratio, VyrTraceNode& node)>;

// Adds nodes until the middle of every span lies within the tolerance of the cubic between its ends, measured in space
// on the surfaces whose u and v follow one another from the unknown `first` on.
void VyrAddNodes(std::vector<VyrTraceNode>& nodes, const std::vector<const VyrSurface*>& surfaces, int first,
                 double tolerance, const VyrBetween& between);

// Where two surfaces hardly cross, as beside a touch, a hair's breadth between them moves their curve far aside. Up to
// the first node that is known within the resolution it runs straight on, if it stays on both.
void VyrSmoothFlatEnds(std::vector<VyrTraceNode>& nodes, const VyrSurface& first, const VyrSurface& second);

// The way of a traced curve in the parameter plane of one surface. A straight one, and a circle on a plane, are
// recognised; their parameter is then the length in the parameter plane, as on the p-lines and p-circles made of them.
struct VyrTrack {
  enum Kind { Spline, Line, Circle } kind = Spline;
  struct Place {
    double t;  // rising
    VyrMathPoint2D uv;
    VyrMathVector2D d;  // by t
    double speed;       // of t, for each unit of length in space
  };
  std::vector<Place> places;
  // Of a circle.
  VyrMathPoint2D centre;
  double radius = 0;
  bool clockwise = false;
};

// The track on a surface whose u and v are the unknowns from `first` on. Without a kind of its own the parameter is the
// length in space.
VyrTrack VyrGetTrack(const std::vector<VyrTraceNode>& nodes, const VyrSurface* surface, int first);
// Gives a spline the parameters of another track through the same nodes. False when these are too uneven for it.
bool VyrTakeParameters(VyrTrack& track, const VyrTrack& from);

// A new p-curve along a track. It has the track's parameters up to a linear map from end to end. Null when the track
// has no length.
VyrPCurve* VyrMakePCurve(VyrGeoFactory* factory, VyrSurface* surface, const VyrTrack& track);

// A new spline through places of rising parameter, which it keeps exactly.
VyrPCurve* VyrMakeSpline(VyrGeoFactory* factory, VyrSurface* surface, const std::vector<VyrTrack::Place>& places);

// Parameter on such an edge curve of one of the nodes.
VyrCrvParam VyrGetNodeParam(const VyrEdgeCurve& curve, VyrSurface* s1, VyrSurface* s2,
                            const std::vector<VyrTraceNode>& nodes, std::size_t node);

// Removes an edge curve that nobody keeps, with its p-curves; its surfaces stay.
void VyrRemoveScratch(VyrGeoFactory* factory, VyrEdgeCurve* curve);

// A new edge curve along a branch, with one p-curve on each surface. Of these a line or a circle leads, else the one on
// the first. Null when the branch has no length.
VyrEdgeCurve* VyrMakeEdgeCurve(VyrGeoFactory* factory, VyrSurface* s1, VyrSurface* s2,
                               const std::vector<VyrTraceNode>& nodes);
