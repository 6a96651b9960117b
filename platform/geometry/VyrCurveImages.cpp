// Copies of points and curves for clone managers. Lengths on the image of a curve are lengths there, so parameters
// follow the scale of a motion.
#include "VyrCartesianPoint.h"
#include "VyrCircle.h"
#include "VyrCloneManager.h"
#include "VyrErrors.h"
#include "VyrImageParams.h"
#include "VyrIntersectionCurve.h"
#include "VyrLine.h"
#include "VyrMacroPoint.h"
#include "VyrMathTransformation.h"
#include "VyrMergedCurve.h"
#include "VyrNurbsCurve.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrPointOnSurface.h"
#include "VyrSimCurve.h"
#include "VyrSurface.h"

namespace {

// Without a motion in the manager the point comes back unchanged, so a plain copy takes the same
// path as a moved one.
VyrMathPoint Move(const VyrCloneManager& manager, const VyrMathPoint& point) {
  return manager.GetMotion() ? *manager.GetMotion() * point : point;
}

// The result is not brought back to unit length; VyrLine::CreateImage reads the stretch from it.
VyrMathVector Move(const VyrCloneManager& manager, const VyrMathVector& vector) {
  return manager.GetMotion() ? *manager.GetMotion() * vector : vector;
}

// For points whose curve or surface does not come along.
VyrGeometry* MakeFreePoint(const VyrCloneManager& manager, const VyrPoint& point) {
  return new VyrCartesianPoint(manager.GetFactory(), Move(manager, point.GetMathPoint()));
}

}  // namespace

// ---- Points

VyrGeometry* VyrCartesianPoint::CreateImage(VyrCloneManager& manager) const {
  return MakeFreePoint(manager, *this);
}

VyrGeometry* VyrPointOnCurve::CreateImage(VyrCloneManager& manager) const {
  // GetPart answers null for a curve that does not come along; the point then keeps its place but
  // loses its tie to the curve.
  VyrCurve* const curve = manager.GetPart(curve_);
  if (!curve) return MakeFreePoint(manager, *this);
  // The parameter is converted because the image may be measured differently from the old curve.
  return new VyrPointOnCurve(manager.GetFactory(), curve, VyrGetImageParam(manager, param_, *curve_, *curve));
}

VyrGeometry* VyrPointOnEdgeCurve::CreateImage(VyrCloneManager& manager) const {
  VyrCurve* const edgeCurve = manager.GetPart(curve_);
  if (!edgeCurve) return MakeFreePoint(manager, *this);
  std::vector<VyrCurve*> curves;
  std::vector<VyrCrvParam> params;
  for (const Pair& pair : GetPairs()) {
    VyrCurve* const image = manager.GetPart(pair.curve);
    // The edge curve itself is kept here, so its pairs are still valid as they stand and the
    // images of their curves are not used.
    if (edgeCurve == curve_) {
      curves.push_back(pair.curve);
      params.push_back(pair.param);
    } else if (GetEdgeCurve()->IsContaining(pair.curve) && edgeCurve->IsContaining(image)) {
      // The pair moves to the image only if both edge curves contain their side of it; otherwise
      // the place is rewritten on the edge curve below.
      curves.push_back(image);
      params.push_back(VyrGetImageParam(manager, pair.param, *pair.curve, *image));
    } else if (const VyrCrvParam at = GetEdgeCurve()->ConvertParam(pair.param, curve_); !at.IsUnset()) {
      // A place on a curve that was replaced since, or that an imposed image lacks, is told on the edge curve itself.
      curves.push_back(edgeCurve);
      params.push_back(VyrGetImageParam(manager, at, *curve_, *edgeCurve));
    }
  }
  // A pair that fits no case is dropped silently. Only when none is left does the copy fail, as
  // there would be nothing to place the point by.
  if (curves.empty()) throw VyrKroInternalError("PointOnEdgeCurveIntPairs");
  return new VyrPointOnEdgeCurve(manager.GetFactory(), static_cast<VyrEdgeCurve*>(edgeCurve),
                                 static_cast<int>(curves.size()), curves.data(), params.data());
}

VyrGeometry* VyrPointOnSurface::CreateImage(VyrCloneManager& manager) const {
  VyrSurface* const surface = manager.GetPart(surface_);
  if (!surface) return MakeFreePoint(manager, *this);
  // The change acts on u and v together, so the surface's image may have another parametrization
  // than the old one.
  const VyrMathPoint2D at =
      VyrGetParamChange(manager, *surface_, *surface) * VyrMathPoint2D(param_.GetU(), param_.GetV());
  return new VyrPointOnSurface(manager.GetFactory(), surface, {at.GetX(), at.GetY(), surface});
}

VyrGeometry* VyrMacroPoint::CreateImage(VyrCloneManager& manager) const {
  VyrListPtrVyrPoint images;
  for (VyrPoint* point : points_) {
    // Points that do not come along are left out, so the image may hold fewer points than the
    // original.
    if (VyrPoint* image = manager.GetPart(point)) images.Append(image);
  }
  // A free point stands in only when every member was lost; a macro point that was empty from the
  // start stays an empty macro point.
  if (images.Size() == 0 && !points_.empty()) return MakeFreePoint(manager, *this);
  return new VyrMacroPoint(manager.GetFactory(), images);
}

// ---- Curves in space

VyrGeometry* VyrLine::CreateImage(VyrCloneManager& manager) const {
  // Taken as a plain vector, the moved direction shows in its length how far the motion stretches
  // this line. With a norm of 2, limits of 0 and 10 become 0 and 20.
  const VyrMathVector direction = Move(manager, static_cast<const VyrMathVector&>(line_.GetDirection()));
  // Where lengths are kept the scale is exactly 1, so rounding in the norm cannot shift the
  // limits.
  const double scale = VyrKeepsLengths(manager) ? 1 : direction.Norm();
  const VyrMathLine line(Move(manager, line_.GetOrigin()), VyrMathDirection(direction));
  return new VyrLine(manager.GetFactory(), line, low_ * scale, high_ * scale);
}

VyrGeometry* VyrCircle::CreateImage(VyrCloneManager& manager) const {
  // Uneven scaling would turn the circle into an ellipse, which a centre, two directions and one
  // radius cannot describe.
  if (manager.GetMotion() && !manager.GetMotion()->IsSimilitude()) throw VyrKroInputError("CurveInDistortion");
  const double scale = VyrGetMotionScale(manager), radius = circle_.GetRadius();
  const VyrMathVector &u = circle_.GetPlane().GetFirstDirection(), &v = circle_.GetPlane().GetSecondDirection();
  const VyrMathCircle circle(Move(manager, circle_.GetCenter()), Move(manager, u), Move(manager, v), radius * scale);
  // The constructor takes angles while the limits are lengths, hence the division by the old
  // radius. With radius 5, limits 0 and 10 and scale 2, the angles are 0 and 2, and the image of
  // radius 10 runs from 0 to 20.
  auto* const image = new VyrCircle(manager.GetFactory(), circle, low_ / radius, high_ / radius);
  // The limits are set from the old ones directly, so they do not depend on the way through
  // angles.
  image->low_ = low_ * scale;
  image->high_ = high_ * scale;
  return image;
}

VyrGeometry* VyrNurbsCurve::CreateImage(VyrCloneManager& manager) const {
  VyrNurbsPoles poles = poles_;
  if (manager.GetMotion()) {
    for (VyrNurbsPole& pole : poles) {
      // Poles are stored multiplied by their weight, so the weight is divided out before the
      // motion and put back after it. With w = 2, a stored x of 6 means 3; a shift by 1 gives 4,
      // stored as 8.
      const VyrMathPoint moved = Move(manager, VyrMathPoint(pole.x / pole.w, pole.y / pole.w, pole.z / pole.w));
      pole = {moved.GetX() * pole.w, moved.GetY() * pole.w, moved.GetZ() * pole.w, pole.w};
    }
  }
  auto* const image = new VyrNurbsCurve(manager.GetFactory(), basis_, poles);
  // Unlike on lines and circles the limits are not scaled: the basis is taken over unchanged, and
  // with it the parameter.
  image->low_ = low_;
  image->high_ = high_;
  return image;
}

// ---- Curves on surfaces

VyrGeometry* VyrPCurve::CreateImage(VyrCloneManager& manager) const {
  VyrSurface* const surface = manager.GetPart(surface_);
  // A curve in a parameter plane has no meaning without its surface, so there is no free copy to
  // fall back on as there is for points.
  if (!surface) throw VyrKroInternalError("PCurveIntNoSurface");
  double scale = 1;
  // The scale is handed to CreateMapped and then applied to the limits, so these must be set after
  // the call.
  VyrPCurve* const image =
      CreateMapped(manager.GetFactory(), surface, VyrGetParamChange(manager, *surface_, *surface), scale);
  if (!image) throw VyrKroInputError("CurveInDistortion");
  image->low_ = low_ * scale;
  image->high_ = high_ * scale;
  return image;
}

VyrGeometry* VyrEdgeCurve::CreateImage(VyrCloneManager& manager) const {
  std::vector<Part> parts;
  for (const Part& part : GetParts()) {
    VyrCurve* const image = manager.GetPart(part.curve);
    parts.push_back({image, VyrGetImageParam(manager, part.start, *part.curve, *image),
                     VyrGetImageParam(manager, part.end, *part.curve, *image), part.followsLow, part.followsHigh});
  }
  Members members;
  // The edge curve's own parameter follows its first member: the change of that member's parameter
  // also converts the limits below.
  const VyrMathTransformation1D reference =
      VyrGetParamChange(manager, *members_.front().curve, *manager.GetPart(members_.front().curve));
  for (const Member& member : members_) {
    VyrCurve* const image = manager.GetPart(member.curve);
    const VyrMathTransformation1D change = VyrGetParamChange(manager, *member.curve, *image);
    // Each map leads from the edge curve's parameter to a member's, so it needs both changes, over
    // the old limits.
    members.push_back({image, member.map.GetChanged(reference, change, low_, high_)});
  }
  // The derived class supplies an empty curve of its own kind, so this one body serves all kinds
  // of edge curves.
  VyrEdgeCurve* const image = CreateEmpty(manager.GetFactory());
  image->low_ = reference * low_;
  image->high_ = reference * high_;
  image->Adopt(std::move(parts), std::move(members));
  return image;
}

VyrEdgeCurve* VyrSimCurve::CreateEmpty(VyrGeoFactory* factory) const {
  return new VyrSimCurve(factory);
}

VyrEdgeCurve* VyrMergedCurve::CreateEmpty(VyrGeoFactory* factory) const {
  return new VyrMergedCurve(factory);
}

VyrEdgeCurve* VyrIntersectionCurve::CreateEmpty(VyrGeoFactory* factory) const {
  return new VyrIntersectionCurve(factory);
}
