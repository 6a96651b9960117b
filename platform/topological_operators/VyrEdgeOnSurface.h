#pragma once
#include "VyrForward.h"

// An edge as it lies on a surface: its p-curve there, and the parameters of its start and end vertex on it.
struct VyrEdgeOnSurface {
  VyrEdge* edge = nullptr;
  VyrPCurve* pcurve = nullptr;
  double start = 0, end = 0;

  VyrEdgeOnSurface() = default;
  // Throws an internal error when an end of the edge has no place on the p-curve.
  VyrEdgeOnSurface(VyrEdge* edge, VyrPCurve* pcurve);

  // From the edge's start (0) to its end (1).
  double GetParam(double ratio) const { return start + ratio * (end - start); }
  VyrMathPoint2D EvalUV(double ratio) const;
  VyrMathPoint EvalPoint(double ratio) const;
};

// Gives an edge a p-curve that runs along it on a part of its own. Other edges may be on the edge's curve, so that
// stays as it is. False when both have nothing in common.
bool VyrTiePCurve(VyrEdge* edge, VyrPCurve* pcurve, const VyrCrvLimits& limits);

// The parameter that lies ahead by the given way, which is tangent to the surface; exact for a short one.
VyrSurParam VyrStepOnSurface(const VyrSurface* surface, const VyrSurParam& from, const VyrMathVector& way);
