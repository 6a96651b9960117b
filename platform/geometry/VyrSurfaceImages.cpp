/*
 * Builds the images of surfaces under the motion of a clone manager. Most CreateImage methods read
 * it through Motion, which lets only NURBS surfaces be distorted, make a new surface from moved
 * data and end in Limit, which carries the present limits over. Surfaces that rest on a curve or
 * another surface get its image from the manager first and read from it how its parameters are
 * scaled. The limits have to come last, as they are trimmed to the maximal ones of the finished
 * image.
 */
#include "VyrCanonicalSurface.h"
#include "VyrChamferSurface.h"
#include "VyrCloneManager.h"
#include "VyrCurve.h"
#include "VyrErrors.h"
#include "VyrExtrusionSurface.h"
#include "VyrFilletSurface.h"
#include "VyrMathTransformation.h"
#include "VyrNurbsSurface.h"
#include "VyrOffsetSurface.h"
#include "VyrPlane.h"
#include "VyrRevolutionSurface.h"

// Copies of surfaces for clone managers. They keep their kind, and their parameters but for the scale of a motion: a
// length on the image is a length there.

namespace {

// The motion of a manager as surfaces see it. One that distorts them is refused, unless the caller can follow it.
class Motion {
public:
  explicit Motion(const VyrCloneManager& manager, bool canDistort = false) : factory(manager.GetFactory()) {
    if (manager.GetMotion()) move_ = *manager.GetMotion();
    if (!canDistort && !move_.IsSimilitude()) throw VyrKroInputError("SurfaceInDistortion");
    // The length of a moved unit vector. A similitude stretches alike in all directions, so one
    // vector is enough; a distorting motion has no such single number, and the NURBS image does
    // not use it. A mirror does not show here, as a length has no sign.
    scale = (move_ * VyrMathVector(1, 0, 0)).Norm();
  }

  template <class T>
  auto operator()(const T& moved) const {
    return move_ * moved;
  }
  // Moved as a vector, so the result has the length `scale`: 2 under a motion that doubles
  // lengths.
  VyrMathVector operator()(const VyrMathDirection& moved) const { return move_ * static_cast<VyrMathVector>(moved); }
  bool IsMirror() const { return move_.GetMatrix().Determinant() < 0; }

  VyrGeoFactory* factory;
  double scale;

private:
  VyrMathTransformation move_;
};

// The result names no surface. A range from -5 to 10 scaled by 2 runs from -10 to 20.
VyrSurLimits Scale(const VyrSurLimits& limits, double scaleU, double scaleV) {
  const VyrSurParam low = limits.GetLow(), high = limits.GetHigh();
  return {{low.GetU() * scaleU, low.GetV() * scaleV}, {high.GetU() * scaleU, high.GetV() * scaleV}};
}

// Sets the present limits of an image to those of its original.
template <class Surface>
Surface* Limit(Surface* image, const VyrSurface& original, double scaleU, double scaleV) {
  VyrSurLimits limits = Scale(original.GetLimits(), scaleU, scaleV);
  // Rounding may put a scaled bound just outside the image's domain, and SetLimits throws when the
  // excess is above its tolerance.
  limits.SetToIntersection(image->GetMaxLimits());
  image->SetLimits(limits);
  return image;
}

// How the image of a curve counts its parameters.
double GetScale(const VyrCurve& curve, const VyrCurve& image) {
  // The ratio of the two widths: an original over [0, 10] with an image over [0, 25] gives 2.5.
  // The original's limits must have some width.
  const VyrCrvLimits a = curve.GetLimits(), b = image.GetLimits();
  return (b.GetHigh().GetParam() - b.GetLow().GetParam()) / (a.GetHigh().GetParam() - a.GetLow().GetParam());
}

}  // namespace

VyrGeometry* VyrPlane::CreateImage(VyrCloneManager& manager) const {
  const Motion move(manager);
  const VyrMathPlane plane(move(plane_.GetOrigin()), move(plane_.GetFirstDirection()),
                           move(plane_.GetSecondDirection()));
  return Limit(new VyrPlane(move.factory, plane), *this, move.scale, move.scale);
}

VyrGeometry* VyrCanonicalSurface::CreateImage(VyrCloneManager& manager) const {
  const Motion move(manager);
  const VyrMathVector third = move(axis_.GetThirdDirection()), first = move(axis_.GetFirstDirection());
  // The second direction is computed and not moved, which keeps the axis right-handed under a
  // mirror. Mirrored in X, the first direction becomes (-1, 0, 0) and the second (0, -1, 0), where
  // moving it would give (0, 1, 0). The change of sign in hand_ makes up for this.
  const VyrMathAxis axis(move(axis_.GetOrigin()), first, third ^ first, third);
  VyrCanonicalSurface* image =
      CreateScaled(move.factory, axis, move.scale, Scale(GetMaxLimits(), move.scale, move.scale));
  image->hand_ = move.IsMirror() ? -hand_ : hand_;
  return Limit(image, *this, move.scale, move.scale);
}

VyrGeometry* VyrNurbsSurface::CreateImage(VyrCloneManager& manager) const {
  const Motion move(manager, true);
  VyrNurbsPoles poles = poles_;
  for (VyrNurbsPole& pole : poles) {
    // Poles are stored multiplied by their weight and must be divided before a shift can act on
    // them. The pole (2, 4, 6) of weight 2 is the point (1, 2, 3); moved by 1 in X it is (2, 2, 3)
    // and is stored as (4, 4, 6). Weights and knots stay, so the parameters keep their scale of 1.
    const VyrMathPoint moved = move(VyrMathPoint(pole.x / pole.w, pole.y / pole.w, pole.z / pole.w));
    pole = {moved.GetX() * pole.w, moved.GetY() * pole.w, moved.GetZ() * pole.w, pole.w};
  }
  return Limit(new VyrNurbsSurface(move.factory, u_, v_, std::move(poles)), *this, 1, 1);
}

VyrGeometry* VyrOffsetSurface::CreateImage(VyrCloneManager& manager) const {
  const Motion move(manager);
  VyrSurface* reference = manager.GetPart(reference_);
  // A mirror turns du x dv the other way.
  auto* image = new VyrOffsetSurface(move.factory, reference, offset_ * (move.IsMirror() ? -move.scale : move.scale));
  const VyrSurLimits &mine = reference_->GetMaxLimits(), &its = reference->GetMaxLimits();
  // The scale is read from the reference surface and its image, not from the motion: over a NURBS
  // surface it is 1 even when lengths double.
  const double scaleU = (its.GetHigh().GetU() - its.GetLow().GetU()) / (mine.GetHigh().GetU() - mine.GetLow().GetU());
  const double scaleV = (its.GetHigh().GetV() - its.GetLow().GetV()) / (mine.GetHigh().GetV() - mine.GetLow().GetV());
  return Limit(image, *this, scaleU, scaleV);
}

VyrGeometry* VyrExtrusionSurface::CreateImage(VyrCloneManager& manager) const {
  const Motion move(manager);
  VyrCurve* profile = manager.GetPart(profile_);
  // U runs along the profile and is scaled as its image is; V runs along the direction and is
  // scaled with the motion.
  const double scaleU = GetScale(*profile_, *profile);
  auto* image =
      new VyrExtrusionSurface(move.factory, profile, move(direction_), Scale(GetMaxLimits(), scaleU, move.scale));
  image->CloseAs(*this);
  return Limit(image, *this, scaleU, move.scale);
}

// The axis turns with a mirror, so that U keeps its sense.
VyrGeometry* VyrRevolutionSurface::CreateImage(VyrCloneManager& manager) const {
  const Motion move(manager);
  VyrCurve* profile = manager.GetPart(profile_);
  const double scaleV = GetScale(*profile_, *profile);
  // Mirrored in X, the first direction is (-1, 0, 0) and the third turns to (0, 0, -1), so their
  // product gives (0, 1, 0), just the moved second direction.
  const VyrMathVector third = move(axis_.GetThirdDirection()) * (move.IsMirror() ? -1 : 1);
  const VyrMathVector first = move(axis_.GetFirstDirection());
  const VyrMathAxis axis(move(axis_.GetOrigin()), first, third ^ first, third);
  // uScale_ grows with the limits in U, so their ratio stays: U = 10 at a scale of 5 becomes 20 at
  // 10.
  auto* image = new VyrRevolutionSurface(move.factory, profile, axis, uScale_ * move.scale,
                                         Scale(GetMaxLimits(), move.scale, scaleV));
  image->CloseAs(*this);
  return Limit(image, *this, move.scale, scaleV);
}

VyrGeometry* VyrFilletSurface::CreateImage(VyrCloneManager& manager) const {
  // Motion and Limit are not used here: the image rests on the moved shape.
  VyrSurface* shape = manager.GetPart(shape_);
  return new VyrFilletSurface(manager.GetFactory(), shape, CopyData(manager));
}

VyrGeometry* VyrChamferSurface::CreateImage(VyrCloneManager& manager) const {
  VyrSurface* shape = manager.GetPart(shape_);
  return new VyrChamferSurface(manager.GetFactory(), shape, CopyData(manager));
}
