#pragma once
#include <memory>

#include "FrontWires.h"

// How far the places of a shell are from a wire along the shell: straight, or round its holes.
class WaysAlongShell {
public:
  // Ways longer than the reach are not looked for.
  WaysAlongShell(VyrBody* shell, const VyrWire& wire, double reach);

  bool HasShorter(const VyrMathPoint& place, double length) const;
  // By as much lengths may be off over bent faces.
  double GetSlack() const { return band_->GetSlack(); }

private:
  std::unique_ptr<const ShellRays> rays_;
  ShellFront front_;
  std::unique_ptr<const FrontWires> band_;
};
