/*
 * Lets a blend answer through the shape that it holds, and keeps what it blends alongside.
 * GetChildren is the one list of all that it rests on, and the constructor takes a use of each of
 * these parts from it. Questions of place, growth, extent and sameness go on to the shape, and the
 * answers are put in terms of the blend where they name a surface. A copy replaces each remembered
 * part by its image.
 */
#include "VyrBlendSurface.h"

#include "VyrAs.h"
#include "VyrCanonicalSurface.h"
#include "VyrCloneManager.h"
#include "VyrMathBox.h"
#include "VyrMathTransformation.h"
#include "VyrPCurve.h"
#include "VyrPlane.h"
#include "VyrSurface.h"

VyrBlendSurface::VyrBlendSurface(VyrGeoFactory* factory, VyrSurface* shape, const VyrBlendData& data)
    : VyrSurface(factory), shape_(shape), data_(data) {
  VyrListPtrVyrGeometry parts;
  VyrBlendSurface::GetChildren(parts);
  for (VyrGeometry* part : parts) AddUse(part);
  SetDomain(shape->GetMaxLimits());
  SetLimits(shape->GetLimits());
}

void VyrBlendSurface::GetChildren(VyrListPtrVyrGeometry& children, int) const {
  VyrListPtrVyrGeometry parts{shape_};
  for (int side : {0, 1}) {
    parts.Append(data_.supports[side]);
    parts.Append(static_cast<VyrGeometry*>(data_.contacts[side]));
  }
  parts.Append(data_.curves);
  // Nulls are dropped from the local list, so entries that the caller already had stay as they
  // are.
  parts.RemoveNulls();
  children.Append(parts);
}

VyrSurface* VyrBlendSurface::GetSupportSurface(int side, int& code) const {
  auto* const support = VyrAs<VyrSurface>(GetSupportGeometry(side));
  // The code is left untouched where the side rolls on an edge or has no support.
  if (support) code = data_.codes[side];
  return support;
}

int VyrBlendSurface::GetParam(const VyrMathPoint& point, VyrSurParam& param) const {
  const int answer = shape_->GetParam(point, param);
  // The shape answers with parameters tied to itself, so they are made anew for the blend.
  if (answer) param = VyrSurParam(param.GetU(), param.GetV(), this);
  return answer;
}

VyrSurface* VyrBlendSurface::GetBasicSurface() const {
  const bool isCanonical = VyrAs<VyrCanonicalSurface>(shape_) || VyrAs<VyrPlane>(shape_);
  return isCanonical ? shape_ : VyrSurface::GetBasicSurface();
}

VyrSurLimits VyrBlendSurface::Grow(const VyrSurLimits& wanted) {
  shape_->Extend(wanted);
  // The shape may reach less than was wanted, or have been larger before, so the blend gets only
  // what both have in common.
  VyrSurLimits reached = shape_->GetMaxLimits();
  reached.SetToIntersection(wanted);
  return reached;
}

void VyrBlendSurface::AddPieceTo(VyrMathBox& box, const VyrSurLimits& piece) const {
  VyrMathBox part;
  if (shape_->GetBoundingBox(part, &piece)) box.AddInside(part);
}

// Both have shapes that are no basic surfaces.
bool VyrBlendSurface::IsSameShape(const VyrSurface& surface, const VyrMathTransformation& move,
                                  VyrMathTransformation2D* paramMap) const {
  // Supports, radius and curves play no part here, and a surface that is no blend is compared as
  // it stands.
  const auto* other = dynamic_cast<const VyrBlendSurface*>(&surface);
  return shape_->IsSameSurface(other ? other->shape_ : &surface, &move, paramMap);
}

VyrBlendData VyrBlendSurface::CopyData(VyrCloneManager& manager) const {
  VyrBlendData data = data_;
  for (int side : {0, 1}) {
    data.supports[side] = manager.GetPart(data_.supports[side]);
    data.contacts[side] = manager.GetPart(data_.contacts[side]);
  }
  for (VyrCurve*& curve : data.curves) curve = manager.GetPart(curve);
  data.curves.RemoveNulls();
  if (const VyrMathTransformation* motion = manager.GetMotion()) {
    // The length of a moved unit vector is the scale: a motion that doubles lengths turns radius 5
    // into 10. One direction stands for all, so the scale has to be uniform.
    data.radius *= (*motion * VyrMathVector(1, 0, 0)).Norm();
  }
  return data;
}
