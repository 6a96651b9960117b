/*
 * Gathers several points into one and answers questions about curves and surfaces by finding the
 * member that lies there. Members may themselves be made of points, so searches go down to the
 * plain ones, while adding, removing and boxes work on direct members. Each member is held once
 * with one use counted for it, which removal gives back. No point may come to hold itself, as the
 * searches would then not end.
 */
#include "VyrMacroPoint.h"

#include "VyrCrvParam.h"
#include "VyrCurve.h"
#include "VyrErrors.h"
#include "VyrGeoInput.h"
#include "VyrMathBox.h"
#include "VyrPointOnCurve.h"
#include "VyrPointOnSurface.h"
#include "VyrSurface.h"

namespace {

void AppendPlainPoints(const VyrPoint* point, VyrListPtrVyrPoint& plain) {
  const int count = point->GetNbPoints();
  for (int i = 1; i <= count; ++i) {
    VyrPoint* const part = point->GetPoint(i);
    // A plain point lists itself as its own part, which ends the descent. A macro point of A and
    // of another one that holds B and C gives A, B, C.
    if (part == point) {
      plain.Append(part);
    } else if (part) {
      AppendPlainPoints(part, plain);
    }
  }
}

// The first plain point that passes the test.
template <class Test>
VyrPoint* FindPlainPoint(const VyrPoint* point, Test test) {
  for (int i = 1; i <= point->GetNbPoints(); ++i) {
    VyrPoint* const part = point->GetPoint(i);
    if (!part) continue;
    // Goes depth first and stops at the first match, so the order of members decides which of
    // several fitting points is returned.
    VyrPoint* const found = part != point ? FindPlainPoint(part, test) : test(part) ? part : nullptr;
    if (found) return found;
  }
  return nullptr;
}

// AddPoint uses this to refuse a point that holds the macro point at any depth, which would close
// a circle.
bool IsOrHolds(const VyrPoint* point, const VyrPoint* sought) {
  if (point == sought) return true;
  for (int i = 1; i <= point->GetNbPoints(); ++i) {
    if (point->GetPoint(i) != point && IsOrHolds(point->GetPoint(i), sought)) return true;
  }
  return false;
}

// The curve or surface that the point was made on; null for points of other kinds, which can then
// be matched by LiesOn alone.
const VyrGeometry* GetSupport(const VyrPoint* point) {
  if (const auto* onCurve = dynamic_cast<const VyrPointOnCurve*>(point)) return onCurve->GetCurve();
  if (const auto* onSurface = dynamic_cast<const VyrPointOnSurface*>(point)) return onSurface->GetSurface();
  return nullptr;
}

bool LiesOn(const VyrPoint* point, const VyrGeometry* support) {
  VyrCrvParam onCurve;
  VyrSurParam onSurface;
  // The casts sort the support by kind: a curve gives null for the surface, and the other way
  // round.
  return point->GetCrvParamOn(dynamic_cast<const VyrCurve*>(support), onCurve) ||
         point->GetSurParamOn(dynamic_cast<const VyrSurface*>(support), onSurface);
}

}  // namespace

VyrMacroPoint::VyrMacroPoint(VyrGeoFactory* factory, const VyrListPtrVyrPoint& points) : VyrPoint(factory) {
  for (VyrPoint* point : points) {
    // Points given twice are skipped, so members and counted uses stay in step.
    if (IsContaining(point)) continue;
    points_.push_back(point);
    AddUse(point);
  }
}

VyrMacroPoint::VyrMacroPoint(const VyrPoint& point) : VyrPoint(point.GetFactory()) {
  // Takes over one level of parts: a plain point becomes the single member, and nested macro
  // points stay nested.
  for (int i = 1; i <= point.GetNbPoints(); ++i) {
    points_.push_back(point.GetPoint(i));
    AddUse(points_.back());
  }
}

void VyrMacroPoint::AddPoint(VyrPoint* point) {
  // The factory is checked first, so the descent is made just for a point that belongs to it.
  if (!VyrIsIn(GetFactory(), point) || IsOrHolds(point, this)) throw VyrKroInputError("MacroPointInPoint");
  if (IsContaining(point)) return;
  points_.push_back(point);
  AddUse(point);
}

void VyrMacroPoint::RemovePoint(VyrPoint* point) {
  // The use ends just when something was erased; removing a point that is no member changes
  // nothing.
  if (points_.EraseIf([point](const VyrPoint* own) { return own == point; }) > 0) EndUse(point);
}

bool VyrMacroPoint::IsContaining(const VyrPoint* point) const {
  return std::find(points_.begin(), points_.end(), point) != points_.end();
}

VyrPoint* VyrMacroPoint::GetPointOn(const VyrGeometry* support, VyrPoint* previous) const {
  if (!support) return nullptr;
  // The first request needs no list and stops early. It looks for points made on the support
  // before points that merely lie on it, the same order as the list below, so a walk can begin
  // here and go on with previous.
  if (!previous) {
    VyrPoint* const own = FindPlainPoint(this, [&](const VyrPoint* point) { return GetSupport(point) == support; });
    return own ? own : FindPlainPoint(this, [&](const VyrPoint* point) { return LiesOn(point, support); });
  }
  VyrListPtrVyrPoint plain, found;
  AppendPlainPoints(this, plain);
  for (VyrPoint* point : plain) {
    if (GetSupport(point) == support) found.AppendIfAbsent(point);
  }
  for (VyrPoint* point : plain) {
    // Points made on the support mostly pass this test too; leaving out those already listed keeps
    // the walk from meeting them twice.
    if (LiesOn(point, support)) found.AppendIfAbsent(point);
  }
  // Positions count from 1, and 0 means that previous is not among the matches, which ends the
  // walk with null.
  const int position = found.Locate(previous);
  return position ? found[position + 1] : nullptr;
}

VyrMathPoint VyrMacroPoint::GetMathPoint() const {
  if (points_.empty()) throw VyrKroInputError("MacroPointInEmpty");
  return points_.front()->GetMathPoint();
}

bool VyrMacroPoint::GetCrvParamOn(const VyrCurve* curve, VyrCrvParam& param) const {
  // The member is chosen first and then gives its own parameter. A null curve finds no member and
  // so answers false.
  const VyrPoint* const point = GetPointOn(curve);
  return point && point->GetCrvParamOn(curve, param);
}

bool VyrMacroPoint::GetSurParamOn(const VyrSurface* surface, VyrSurParam& param) const {
  const VyrPoint* const point = GetPointOn(surface);
  return point && point->GetSurParamOn(surface, param);
}

bool VyrMacroPoint::GetBoundingBox(VyrMathBox& box) const {
  VyrMathBox all;
  for (const VyrPoint* point : points_) {
    VyrMathBox one;
    if (point->GetBoundingBox(one)) all.AddInside(one);
  }
  // Members without a box are left out, and the caller's box is written to just when at least one
  // had something to add.
  if (all.IsEmpty()) return false;
  box = all;
  return true;
}

void VyrMacroPoint::GetChildren(VyrListPtrVyrGeometry& children, int) const {
  for (VyrPoint* point : points_) children.Append(point);
}
