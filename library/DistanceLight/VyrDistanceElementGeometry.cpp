/*
 * Bounds points, bars, triangles, lines and planes with boxes, and finds where a point falls on
 * some of them. Bars work with a parameter from 0 to 1 along their line, triangles with three
 * weights that add up to 1. Triangles read their corners through GetCorners on each call. GetBox
 * returns false for a line or plane whose stored box is empty, so callers must check the result
 * before using the box.
 */
#include <algorithm>

#include "VyrDistanceBarElements.h"
#include "VyrDistancePointElements.h"
#include "VyrDistanceTriangleElements.h"
#include "VyrDistanceUnboundedElements.h"
#include "VyrStatus.h"
#include "VyrTolerance.h"

bool VyrDistancePointElement::GetBox(VyrMathBox& box) const {
  box = VyrMathBox(point_, point_);
  return true;
}

bool VyrDistanceBarElement::GetBox(VyrMathBox& box) const {
  box = VyrMathBox(line_.Eval(0), line_.Eval(1));
  return true;
}

bool VyrDistanceBarElement::IsParamInside(double param, double resolution) const {
  if (line_.GetScale() == 0) return false;
  // Turns a length into a parameter: with a scale of 4 and a resolution of 0.001 the room is
  // 0.00025 at either end. The check above keeps a bar of no length out of the division.
  const double room = resolution / line_.GetScale();
  return GetStartParam() - room < param && param < GetEndParam() + room;
}

// Returns true even when the point falls beside the bar, so callers must look at isInside. The
// foot is left untouched in that case.
bool VyrDistanceBarElement::ProjectPoint(const VyrMathPoint& point, double resolution, double& param,
                                         VyrMathPoint& foot, bool& isInside) const {
  param = line_.GetParam(point);
  isInside = IsParamInside(param, resolution);
  if (isInside) foot = line_.Eval(param);
  return true;
}

const VyrMathPlane& VyrDistanceTriangleElement::GetGeometry() const {
  // The plane is built on first use and kept, so later calls return the same one.
  if (!plane_) {
    VyrMathPoint corners[3];
    GetCorners(corners);
    plane_.emplace(corners[0]);
    plane_->Set(corners[0], corners[1] - corners[0], corners[2] - corners[0]);
  }
  return *plane_;
}

bool VyrDistanceTriangleElement::GetBox(VyrMathBox& box) const {
  VyrMathPoint corners[3];
  GetCorners(corners);
  box = VyrMathBox(corners[0], corners[1]);
  box.AddInside(corners[2]);
  return true;
}

VyrMathPoint VyrDistanceTriangleElement::EvalBarycentric(double u, double v, double w) const {
  VyrMathPoint corners[3];
  GetCorners(corners);
  return u * corners[0] + v * corners[1] + w * corners[2];
}

// A point slightly outside still counts, as the smallest weight may fall below zero by the
// threshold.
bool VyrDistanceTriangleElement::IsInside(double u, double v, double w, const VyrTolerance& tolerance) const {
  return std::min({u, v, w}) >= -tolerance.GetThreshold();
}

int VyrDistanceTriangleElement::GetBarycentric(const VyrMathPoint& point, double& u, double& v, double& w) const {
  VyrMathPoint corners[3];
  GetCorners(corners);
  const VyrMathVector toSecond = corners[1] - corners[0], toThird = corners[2] - corners[0];
  const VyrMathVector normal = toSecond ^ toThird;
  const double square = normal.SquareNorm();
  // Compares the squared sine of the angle at the first corner with the precision, so the test
  // does not depend on size. Triangles without area fail here, before the division, and leave the
  // weights unset.
  if (square <= VyrGetDefaultTolerance().GetRelativePrecision() * toSecond.SquareNorm() * toThird.SquareNorm()) {
    return E_FAIL;
  }
  const VyrMathVector way = point - corners[0];
  // Both factors are perpendicular to the normal, so height over the plane drops out. For corners
  // (0,0,0), (2,0,0), (0,2,0) and point (1,0.5,3), square is 16, v is 8/16 = 0.5, w is 4/16 = 0.25
  // and u is 0.25.
  v = way * (toThird ^ normal) / square;
  w = way * (normal ^ toSecond) / square;
  u = 1 - v - w;
  return S_OK;
}

bool VyrDistanceLineElement::GetBox(VyrMathBox& box) const {
  if (box_.IsEmpty()) return false;
  box = box_;
  return true;
}

bool VyrDistancePlaneElement::GetBox(VyrMathBox& box) const {
  if (box_.IsEmpty()) return false;
  box = box_;
  return true;
}

double VyrDistancePlaneElement::GetSquaredDistanceToBox(const VyrMathBox& box) const {
  VyrMathPoint corners[8];
  // Without corners the answer is zero, which cannot overstate the distance.
  if (!box.GetExtremities(corners)) return 0.0;
  const auto height = [this](const VyrMathPoint& corner) { return (corner - plane_.GetOrigin()) * plane_.GetNormal(); };
  double lowest = height(corners[0]), highest = lowest;
  for (const VyrMathPoint& corner : corners) {
    lowest = std::min(lowest, height(corner)), highest = std::max(highest, height(corner));
  }
  // Heights from 2 to 5 give a gap of 2, and so do heights from -5 to -2. Heights from -1 to 3
  // cross the plane and give 0.
  const double gap = std::max({lowest, -highest, 0.0});
  return gap * gap;
}
