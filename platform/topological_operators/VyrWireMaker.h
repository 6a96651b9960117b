#pragma once
#include <unordered_map>

#include "VyrCurvePart.h"

// Chains parts of curves, in order, into a wire. Ends that meet within the tolerance share one vertex; others throw. A
// part that is closed by itself becomes two edges.
class VyrWireMaker {
public:
  VyrWireMaker(VyrBody* into, double tolerance) : into_(into), tolerance_(tolerance) {}

  // Where a closed part gets its second vertex; in its middle by default.
  void SetCut(const VyrCrvParam& at) { cut_ = at; }
  // Ends that do not meet throw, too.
  void SetMustClose(bool on) { mustClose_ = on; }
  VyrWire* MakeWire(std::vector<VyrCurvePart> parts);
  // The curve from which an edge of the wire, or a vertex at its end, has been made.
  VyrCurve* GetSource(const VyrCell* cell) const;

private:
  bool AreNear(const VyrMathPoint& a, const VyrMathPoint& b) const { return a.DistanceTo(b) <= tolerance_; }

  VyrBody* into_;
  double tolerance_;
  VyrCrvParam cut_;
  bool mustClose_ = false;
  std::unordered_map<const VyrCell*, VyrCurve*> sources_;
};
