#pragma once
#include <vector>

#include "VyrForward.h"
#include "VyrMathPoint.h"
#include "VyrMathVector.h"
#include "VyrSurParam.h"

// A face where it leaves an edge, to be put in order with the others there.
struct VyrBlade {
  // Faces that leave an edge within this angle are told apart by how they go on: where they touch, the edge may lie a
  // little off the place.
  static constexpr double kSameAngle = 0.05;

  // The normal is the face's own at its place on the edge, which runs along the vector of length 1.
  VyrBlade(int face, short side, const VyrSurface& surface, const VyrSurParam& at, const VyrMathVector& normal,
           const VyrMathVector& along);
  // Round the edge, as a screw turns that goes along it. Faces that leave in one direction are told apart within the
  // reach.
  static void Sort(std::vector<VyrBlade>& blades, double reach);
  // Of two that leave in one direction: whether they part by no more than the gap within the reach.
  bool RunsBeside(const VyrBlade& other, double reach, double gap) const;

  int face;      // the caller's number
  short side;    // the edge's in the face: the sense in which its normal turns round the edge
  double angle;  // of the tangent plane, once it was sorted
  const VyrSurface* surface;
  VyrSurParam at;
  VyrMathVector inwards, turn;  // square to the edge, and to both as the angle grows

private:
  VyrMathPoint StepInside(double length) const;
  // How far the other one has turned away at so much from the edge. The faces may lie apart a little at the edge
  // itself.
  double MeasureParting(const VyrBlade& other, double step) const;
  static bool CurvesBefore(const VyrBlade& a, const VyrBlade& b, double reach);
};
