#pragma once
#include "VyrTopData.h"

// What a body leaves on another one, by which that one can be cut: intersections of shells and wires, wires and
// vertices laid down. Its links are quiet. The body goes with this object.
class VyrPolyCuttingBody {
public:
  VyrPolyCuttingBody(VyrGeoFactory* factory, VyrTopData& data, VyrBody* toCut, VyrBody* by, double tolerance);
  VyrPolyCuttingBody(const VyrPolyCuttingBody&) = delete;
  VyrPolyCuttingBody& operator=(const VyrPolyCuttingBody&) = delete;
  ~VyrPolyCuttingBody();

  // Null when the bodies do not meet.
  VyrBody* GetBody() const { return body_; }
  // Carries the wires on to the border of a shell, unless they part it already.
  void CarryOn(VyrBody* shell);
  // The caller's from then on.
  VyrBody* Release();

private:
  VyrBody* Intersect(VyrBody* first, VyrBody* second);
  VyrBody* IntersectWires(VyrBody* first, VyrBody* second);
  VyrBody* LayDownWires(VyrBody* shell, VyrBody* wires);
  VyrBody* LayDownVertices(VyrBody* support, VyrBody* vertices);

  VyrGeoFactory* factory_;
  VyrTopData& data_;
  double tolerance_;
  VyrBody* body_ = nullptr;
};
