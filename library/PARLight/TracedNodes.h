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
