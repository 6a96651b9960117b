#pragma once
#include <vector>

#include "VyrMathVector2D.h"
#include "VyrTracer.h"

// Nodes of curves that are traced in the parameter plane of a face.
inline VyrMathPoint2D GetUV(const VyrTraceNode& node) {
  return {node.x[0], node.x[1]};
}

inline double MeasureLength(const std::vector<VyrTraceNode>& nodes) {
  double length = 0;
  for (std::size_t i = 1; i < nodes.size(); ++i) length += nodes[i].point.DistanceTo(nodes[i - 1].point);
  return length;
}

// The node between two others, at a ratio of the way, on the cubic that leaves and arrives with their derivatives.
inline VyrTraceNode GetNodeBetween(const VyrTraceNode& a, const VyrTraceNode& b, double ratio) {
  VyrTraceNode node;
  VyrInterpolate(a, b, ratio, node);
  const double length = VyrGetSpanLength(a, b), t = ratio, s = 1 - t;
  const double apart = 6 * t * s, outA = (s * s - 2 * t * s) * length, inB = (t * t - 2 * t * s) * length;
  node.tangent = (b.point - a.point) * apart + a.tangent * outA + b.tangent * inB;
  const double speed = node.tangent.Normalize();
  for (int i = 0; i < VyrEquations::kMost && speed > 0; ++i)
    node.dx[i] = ((b.x[i] - a.x[i]) * apart + a.dx[i] * outA + b.dx[i] * inB) / speed;
  return node;
}
