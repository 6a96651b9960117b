#pragma once
#include <memory>

#include "FrontWires.h"

// How far the places of a flat shell are from a wire along the shell: straight, or round its holes.
class WaysOnPlane {
public:
  // Ways longer than the reach are not looked for.
  WaysOnPlane(VyrBody* shell, const VyrWire& wire, double reach);

  bool HasShorter(const VyrMathPoint& place, double length) const;

private:
  std::unique_ptr<const ShellRays> rays_;
  ShellFront front_;
  std::unique_ptr<const FrontWires> band_;
};
