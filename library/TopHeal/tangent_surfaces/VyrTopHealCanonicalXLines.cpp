/*
 * Works out the contact line of two canonical surfaces from the axis of the round one, or of the
 * inner one if both are round. Two points on that axis are carried onto the other surface, by
 * projection for a plane and through GetFeet otherwise, and TakeLine gets the pair.
 */
#include <cmath>
#include <utility>

#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrIsAtLevel.h"
#include "VyrMathConstants.h"
#include "VyrPlane.h"
#include "VyrTopHealCanonicalX.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealErrors.h"
#include "VyrTopHealFace.h"

// Surfaces that touch along a straight line. Each case finds two points of the line; that both lie on both surfaces
// tells whether these touch at all.

bool VyrTopHealCanonicalX::IsDistance(double measured, double expected) const {
  // The tests differ in strictness: with a resolution of 0.001 and a radius of 10, the first
  // accepts 10.0005, but the second compares squares, which differ by 0.01, and refuses it.
  if (VyrIsAtLevel(edge_->GetSoftwareConfiguration(), VyrKroVersionLevel_FaceReplSurf_R26SP4))
    return std::abs(measured - expected) <= resolution_;
  return std::abs(measured * measured - expected * expected) <= resolution_ * resolution_;
}

void VyrTopHealCanonicalX::RunPlaneCylinder(const Side& planeSide, const Side& cylinderSide) {
  const VyrMathPlane& plane = planeSide.face->GetPlane()->GetMathPlane();
  const VyrCylinder& cylinder = *cylinderSide.face->GetCylinder();
  Ends ends = GetReachAlong(cylinder.GetAxis());
  for (VyrMathPoint& end : ends) {
    // This has to come before the projection, which replaces the axis point by one in the plane.
    Require(IsDistance(plane.DistanceTo(end), cylinder.GetRadius()));
    end = plane.Project(end);
  }
  TakeLine(ends);
}

void VyrTopHealCanonicalX::RunPlaneCone(const Side& planeSide, const Side& coneSide) {
  const VyrMathPlane& plane = planeSide.face->GetPlane()->GetMathPlane();
  Ends ends = GetReachFromApex(*coneSide.face->GetCone());
  for (VyrMathPoint& end : ends) end = plane.Project(end);
  TakeLine(ends);
}

void VyrTopHealCanonicalX::RunCylinderCylinder() {
  const Side *outer = &sides_[0], *inner = &sides_[1];
  if (outer->face->GetCylinder()->GetRadius() < inner->face->GetCylinder()->GetRadius()) std::swap(outer, inner);
  const VyrCylinder &large = *outer->face->GetCylinder(), &small = *inner->face->GetCylinder();
  const double angle = large.GetAxis().GetThirdDirection().GetAngleTo(small.GetAxis().GetThirdDirection());
  Require(angle < resolution_ || VyrPI - angle < resolution_);
  TakeLine(GetFeet(*outer, GetReachAlong(small.GetAxis())));
}

void VyrTopHealCanonicalX::RunConeCone() {
  const Side *outer = &sides_[0], *inner = &sides_[1];
  const VyrMathVector wide = outer->face->GetCone()->GetAxis().GetThirdDirection();
  Require(wide.GetAngleTo(inner->face->GetCone()->GetAxis().GetThirdDirection()) <= resolution_);
  // The cone whose apex lies further along the common direction is the inner one: of apexes at 0
  // and 5, that at 5. Opposite directions are refused above, as they would make this meaningless.
  if ((inner->face->GetCone()->GetApex() - outer->face->GetCone()->GetApex()) * wide < 0) std::swap(outer, inner);
  TakeLine(GetFeet(*outer, GetReachFromApex(*inner->face->GetCone())));
}

// Of the inner surface's axis on the outer surface. Where the two are one, the edge tells which line is meant.
VyrTopHealCanonicalX::Ends VyrTopHealCanonicalX::GetFeet(const Side& outer, const Ends& axis) const {
  const VyrSurface& surface = *outer.surface->GetBasicSurface();
  const VyrMathAxis& frame = static_cast<const VyrCanonicalSurface&>(surface).GetAxis();
  const VyrMathVector offset = frame.ToFrame(axis[1]);
  VyrMathPoint guide = axis[1];
  if (std::hypot(offset.GetX(), offset.GetY()) <= resolution_) {
    VyrCrvLimits unused;
    edge_->GetMidPoint(guide, unused);
  }
  VyrSurParam ruling;
  Require(surface.GetParam(guide, ruling) >= 1);
  Ends feet;
  for (int i : {0, 1}) {
    VyrSurParam at;
    Require(surface.GetParam(axis[i], at) >= 1);
    // One angle for both feet puts them on one ruling. With radii 10 and 4 and axes 6 apart, they
    // lie 10 from the outer axis, which is 6 + 4, so on the inner cylinder too.
    at.SetU(ruling.GetU());
    feet[i] = surface.EvalPoint(at);
  }
  return feet;
}
