#pragma once
#include "VyrForward.h"
#include "VyrIPGMConnectTool.h"

// Points of a surface at a fixed distance from a wire vertex. The side is the direction in which the arc runs: 1
// counter-clockwise about the surface's own normal.
class VyrEuclidianCornerTool : public VyrIPGMConnectTool {
public:
  VYR_META_CLASS(VyrEuclidianCornerTool, VyrIPGMConnectTool)
  VyrEuclidianCornerTool(VyrSoftwareConfiguration* configuration, int side, double radius);
  int GetType() const override { return kCorner; }
  double GetRadius() const { return radius_; }

private:
  double radius_;
};
