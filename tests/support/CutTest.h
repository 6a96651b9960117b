#pragma once
#include <functional>
#include <vector>

#include "HybridTest.h"
#include "VyrHybSelectionMode.h"
#include "VyrMathAxis.h"
#include "VyrMathConstants.h"

class VyrError;

inline constexpr double kPi = VyrPI;
inline const VyrMathAxis kAxis;
inline const VyrMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

// Its third axis is square to both.
VyrMathAxis AxisAt(const VyrMathPoint& origin, const VyrMathVector& x, const VyrMathVector& y);

// Makes a body of free shells, as cuts take it.
using Maker = std::function<VyrBody*(VyrGeoFactory&)>;
Maker Shells(const Maker& makeSolid);
Maker Box(const VyrMathPoint& corner, double size);
Maker Cylinder(const VyrMathAxis& axis, double radius, double height);
Maker Sphere(const VyrMathPoint& centre, double radius);
// Sheets of 40 x 40 whose normals point up, and along x.
Maker Level(double z);
Maker Wall(double x);

// Splits and trims shells and wires by others. Sides are told by the normals of the cutting shell.
class CutTest : public HybridTest {
protected:
  VyrBody* SplitShell(VyrBody* shell, VyrBody* splitting, int side);
  VyrBody* SplitWire(VyrBody* wire, VyrBody* splitting, int side);
  // Side 1 is where the other shell's normal does not point: outside stays a union.
  VyrBody* Trim(VyrBody* first, VyrBody* second, int side1, int side2, bool withConfusion = true);
  // Both sides of the cut are sound and have the area together.
  void CheckParts(VyrBody* body, VyrBody* cutter, double area, double room);
  VyrBody* LayOn(VyrBody* shell, const std::vector<VyrMathPoint>& points);
  // The body that the error shows, if any.
  VyrBody* RunToError(VyrHybOperatorImp& op, const char* key);
  VyrBody* GetShownBody(const VyrError& error);

  static VyrHybSelectionMode SelectionOf(int side);
  static VyrHybSelectionMode SelectionOf(int side1, int side2, bool withConfusion = true);
};
