#pragma once
#include "VyrKroVirtual.h"

// Common base of the connect tools of wire edges and wire vertices.
class VyrIPGMConnectTool : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrIPGMConnectTool, VyrKroVirtual)
  // What is made: an arc round a corner, or a parallel.
  static constexpr int kCorner = 9, kParallel = 12;
  virtual int GetType() const = 0;
  // Side of the next solutions, for the surface's own normal and the guide curve's own sense.
  virtual void SetSide(int side) { side_ = side; }
  int GetSide() const { return side_; }

protected:
  explicit VyrIPGMConnectTool(int side) : side_(side) {}

private:
  int side_;
};
