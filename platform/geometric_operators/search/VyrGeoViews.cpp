/*
 * Gives points, curves and surfaces one common face, through which a search asks for positions,
 * derivatives, upper bounds of derivatives, boxes, corners and periods without knowing the shape.
 * The VyrMakeView functions settle the limits and choose the view class by the type of the shape.
 * Constructors set the range first, because breaks, periods and corners are found from it. Lines,
 * circles and the canonical surfaces also compute the feet of a point in closed form, while
 * extrusions, revolutions and p-curves derive their bounds from an inner view. Views of curves and
 * surfaces keep references to the shapes, which must outlive them.
 */
#include "VyrGeoViews.h"

#include "VyrBlendSurface.h"
#include "VyrCircle.h"
#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrExtrusionSurface.h"
#include "VyrLine.h"
#include "VyrMathConstants.h"
#include "VyrNurbsCurve.h"
#include "VyrNurbsSurface.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPNurbsCurve.h"
#include "VyrPieceTree.h"
#include "VyrPlane.h"
#include "VyrRevolutionSurface.h"
#include "VyrShapeFeet.h"
#include "VyrSphere.h"
#include "VyrSplineBounds.h"
#include "VyrTolerance.h"
#include "VyrTorus.h"

namespace {

// The greatest derivatives of a spline are known from its poles. They are only gathered when they are asked for: many
// views are made for a single evaluation.
class LazySplineBounds {
public:
  // Only the first call uses make; later calls return the stored bounds whatever they pass. The
  // argument must therefore describe the same spline each time.
  template <class Make>
  const VyrSplineBounds& Get(Make make) const {
    if (!bounds_) bounds_ = make();
    return *bounds_;
  }

private:
  mutable std::unique_ptr<VyrSplineBounds> bounds_;
};

// ---- Points and restrictions

class PointView : public VyrGeoView {
public:
  explicit PointView(const VyrMathPoint& point) : VyrGeoView(0), point_(point) {}
  // A point has no parameters, so the first argument is not read and may be null, as NearestSearch
  // passes it.
  void Eval(const double*, int, VyrGeoJet& jet) const override { jet.point = point_; }
  VyrGeoBounds GetBounds(const VyrGeoRange&) const override { return {}; }

private:
  VyrMathPoint point_;
};

// A line given by a point and a direction, with the length as parameter. The direction must have
// unit length, because GetBounds states 1 as the greatest speed.
class FreeLineView : public VyrGeoView {
public:
  FreeLineView(const VyrMathPoint& point, const VyrMathVector& direction, double low, double high)
      : VyrGeoView(1), point_(point), direction_(direction) {
    range_.low[0] = low;
    range_.high[0] = high;
  }
  void Eval(const double* at, int, VyrGeoJet& jet) const override {
    jet.point = point_ + direction_ * at[0];
    jet.d[0] = direction_;
    jet.dd[0] = VyrMathVector();
  }
  VyrGeoBounds GetBounds(const VyrGeoRange&) const override { return {{1, 0}, {}, {}}; }

private:
  VyrMathPoint point_;
  VyrMathVector direction_;
};

// A view with the parameter of one direction held: an end of a curve, a line on a surface.
class HeldView : public VyrGeoView {
public:
  // The dimension is read from whole in the base initializer, which runs before the pointer is
  // moved into whole_. For a curve the direction is 0 and nothing remains free; for a surface the
  // other direction becomes parameter 0.
  HeldView(std::shared_ptr<const VyrGeoView> whole, int direction, double constant)
      : VyrGeoView(whole->GetDimension() - 1), whole_(std::move(whole)), held_(direction), free_(1 - direction) {
    constant_ = constant;
    if (dimension_ == 0) return;
    range_.low[0] = whole_->GetRange().low[free_];
    range_.high[0] = whole_->GetRange().high[free_];
    period_[0] = whole_->GetPeriod(free_);
    breaks_[0] = whole_->GetBreaks(free_);
    corners_[0] = whole_->GetCorners(free_);
  }
  void Eval(const double* at, int order, VyrGeoJet& jet) const override {
    double place[2] = {constant_, constant_};
    if (dimension_) place[free_] = at[0];
    whole_->Eval(place, order, jet);
    // Second derivatives are stored as uu, uv, vv. With u held, the remaining parameter is v, so
    // its derivatives move from places 1 and 2 to place 0, where a curve has them.
    if (free_ == 1) jet.d[0] = jet.d[1], jet.dd[0] = jet.dd[2];
  }
  VyrGeoBounds GetBounds(const VyrGeoRange& range) const override {
    VyrGeoBounds most;
    if (dimension_ == 0) return most;
    const VyrGeoBounds all = whole_->GetBounds(GetWholeRange(range));
    most.d[0] = all.d[free_];
    // The pure derivatives of the free direction sit at the ends of the lists: for v that is dd[2]
    // of three and ddd[3] of four.
    most.dd[0] = all.dd[2 * free_];
    most.ddd[0] = all.ddd[3 * free_];
    return most;
  }
  bool GetBox(const VyrGeoRange& range, VyrMathBox& box) const override {
    return whole_->GetBox(GetWholeRange(range), box);
  }

private:
  VyrGeoRange GetWholeRange(const VyrGeoRange& range) const {
    VyrGeoRange whole;
    // The held direction gets a range of zero width, so the bounds and the box describe this one
    // line and not the whole surface.
    whole.low[held_] = whole.high[held_] = constant_;
    if (dimension_) whole.low[free_] = range.low[0], whole.high[free_] = range.high[0];
    return whole;
  }

  std::shared_ptr<const VyrGeoView> whole_;
  const int held_, free_;
  double constant_;
};

// ---- Surfaces

class SurfaceView : public VyrGeoView {
public:
  // Directions count from 0 in a view but from 1 in the surface, hence k + 1 in the calls.
  SurfaceView(const VyrSurface& surface, const VyrGeoRange& range) : VyrGeoView(2), surface_(surface) {
    range_ = range;
    for (int k = 0; k < 2; ++k) {
      surface_.GetBreaks(k + 1, range_.low[k], range_.high[k], breaks_[k]);
      period_[k] = surface_.GetPeriod(k + 1);
    }
  }
  void Eval(const double* at, int order, VyrGeoJet& jet) const override {
    VyrSurDerivatives d;
    surface_.EvalAt(at[0], at[1], order, d);
    jet.point = d.GetPoint();
    // Derivatives above the wanted order are left as they were in the jet; callers must not read
    // them.
    if (order < 1) return;
    jet.d[0] = d(1, 0);
    jet.d[1] = d(0, 1);
    if (order < 2) return;
    jet.dd[0] = d(2, 0);
    jet.dd[1] = d(1, 1);
    jet.dd[2] = d(0, 2);
  }
  // Shapes without a closed form of their own are measured on a grid, with a reserve.
  VyrGeoBounds GetBounds(const VyrGeoRange& range) const override {
    constexpr int kSteps = 2;
    // The largest of nine samples is raised by this factor to cover peaks between them: a sampled
    // speed of 2 gives the bound 3.2. This is an estimate and no proof, so shapes with a known
    // formula override the method.
    constexpr double kReserve = 1.6;
    VyrGeoBounds most;
    const auto take = [](double& bound, const VyrMathVector& value) {
      bound = std::max(bound, kReserve * value.Norm());
    };
    for (int i = 0; i <= kSteps; ++i) {
      for (int j = 0; j <= kSteps; ++j) {
        VyrSurDerivatives d;
        surface_.EvalAt(std::lerp(range.low[0], range.high[0], double(i) / kSteps),
                        std::lerp(range.low[1], range.high[1], double(j) / kSteps), 3, d);
        // The number of derivatives along v grows with k, which gives the order u, v, then uu, uv,
        // vv, then uuu to vvv.
        for (int k = 0; k < 2; ++k) take(most.d[k], d(1 - k, k));
        for (int k = 0; k < 3; ++k) take(most.dd[k], d(2 - k, k));
        for (int k = 0; k < 4; ++k) take(most.ddd[k], d(3 - k, k));
      }
    }
    return most;
  }

protected:
  // Those of the curve that runs in a direction, and the one in which a closed curve ends.
  void TakeCorners(const VyrGeoView& profile, int direction) {
    // The direction closes but the profile has no period, so its ends meet with different tangents
    // and the seam is a crease. It is entered once, at the low end; VyrFindCorner finds the one at
    // the high end by adding the period. It must come first, because that search needs ascending
    // corners.
    if (IsWholeTurn(direction) && profile.GetPeriod(0) == 0) corners_[direction].push_back(range_.low[direction]);
    for (double t : profile.GetCorners(0)) {
      if (t > range_.low[direction] && t < range_.high[direction]) corners_[direction].push_back(t);
    }
  }

  const VyrSurface& surface_;
};

class PlaneView : public SurfaceView, public VyrShapeFeet {
public:
  using SurfaceView::SurfaceView;
  VyrGeoBounds GetBounds(const VyrGeoRange&) const override { return {{1, 1}, {}, {}}; }
  std::vector<VyrShapeFoot> FindFeet(const VyrMathPoint& point) const override {
    VyrShapeFoot foot;
    static_cast<const VyrPlane&>(surface_).GetMathPlane().Project(point, foot.at[0], foot.at[1]);
    return {foot};
  }
  // Returns the t at which point + t * way meets the plane. From 3 above it, with a way that falls
  // by 1 per unit, this is -3 / -1 = 3. A parallel line has the same distance everywhere, so 0
  // serves as well as another value.
  std::optional<std::vector<double>> FindOnLine(const VyrMathPoint& point, const VyrMathVector& way) const override {
    const VyrMathPlane& plane = static_cast<const VyrPlane&>(surface_).GetMathPlane();
    const double rise = way * plane.GetNormal();
    return std::vector{rise == 0 ? 0.0 : (plane.GetOrigin() - point) * plane.GetNormal() / rise};
  }
};

// Where a * t * t + 2 * b * t + c vanishes.
void SolveSquare(double a, double b, double c, std::vector<double>& places) {
  // Root and b are added with equal signs, so that nothing cancels when a * c is small. For t * t
  // - 6 * t + 5, with b = -3, root is 2 and sum is -5, which gives 1 and 5.
  const double root = std::sqrt(b * b - a * c), sum = b < 0 ? b - root : b + root;
  // A negative radicand makes root NaN, and the negated comparison catches that as well. A zero
  // sum would be divided by below.
  if (!(root >= 0) || sum == 0) return;
  places.push_back(-c / sum);
  // With a equal to 0 the equation is linear and -c / sum, which is then -c / (2 * b), was its
  // only solution.
  if (a != 0) places.push_back(-sum / a);
}

// Where the length of from + t * way is radius + t * widening, and where it differs most or least from that.
std::vector<double> FindAtRadius(const VyrMathVector& from, const VyrMathVector& way, double radius, double widening) {
  const double a = way * way, b = from * way, c = from * from, rest = a - widening * widening;
  std::vector<double> places{0};  // of a line that stays at one distance
  SolveSquare(rest, b - radius * widening, c - radius * radius, places);
  if (widening == 0) {
    if (a > 0) places.push_back(-b / a);
  } else {
    // Where the difference is largest or smallest, the length changes at the rate of the widening.
    // Squaring that condition gives this equation.
    SolveSquare(a * rest, b * rest, b * b - widening * widening * c, places);
  }
  return places;
}

// How far a point may stand off an axis or a centre that holds it: no two distances then differ by more than counts.
double GetCentredLength(const VyrGeometry& shape) {
  // A point off the axis by e sees distances that differ by up to 2 * e. With a length tolerance
  // of 0.001 the limit is 0.00005, so they differ by 0.0001 at most.
  return 0.05 * shape.GetTolerance().GetLengthTolerance();
}

// Round about an axis; the meridians are lines or circles, run through at unit speed.
class CanonicalView : public SurfaceView, public VyrShapeFeet {
public:
  using SurfaceView::SurfaceView;
  // The point is square to the two meridians in its plane through the axis.
  std::vector<VyrShapeFoot> FindFeet(const VyrMathPoint& point) const override {
    const auto& surface = static_cast<const VyrCanonicalSurface&>(surface_);
    const VyrMathAxis& axis = surface.GetAxis();
    const VyrMathVector local = axis.ToFrame(point);
    const double radius = std::hypot(local.GetX(), local.GetY()), centred = GetCentredLength(surface);
    const double angle = std::atan2(surface.IsLeftHanded() ? -local.GetY() : local.GetY(), local.GetX());
    VyrSurDerivatives d;
    // The shape at (0, 0) supplies all that is needed, so no case for each surface type is
    // required. It must not lie on the axis, for start.GetX() is the radius there and the scale
    // comes from it.
    surface.EvalAt(0, 0, 2, d);
    const VyrMathVector start = axis.ToFrame(d.GetPoint());
    // The scale is the number of u units per radian, the radius divided by the speed along u. As v
    // runs at unit speed, the length of the second derivative is the curvature of the meridian: 0
    // for a line, 1 / r for a circle.
    const double scale = start.GetX() / d(1, 0).Norm(), bend = d(0, 2).Norm();
    std::vector<VyrShapeFoot> feet;
    for (const bool isOpposite : {false, true}) {
      VyrShapeFoot foot;
      foot.at[0] = (isOpposite ? angle + VyrPI : angle) * scale;
      foot.turn[0] = Vyr2PI * scale;
      // On the axis the angle has no meaning: every u is equally near, which the flag tells.
      foot.isRound[0] = radius <= centred;
      // The way from the start of the meridian to the point, with the meridian turned back to
      // angle 0. For the opposite one the point lies at negative radius.
      const VyrMathVector way = axis.GetFirstDirection() * ((isOpposite ? -radius : radius) - start.GetX()) +
                                axis.GetThirdDirection() * (local.GetZ() - start.GetZ());
      const double along = way * d(0, 1);
      if (bend == 0) {
        foot.at[1] = along;
        feet.push_back(foot);
        continue;
      }
      // The part of the vector from the centre of the circle to the point that runs towards the
      // start. On a torus with radii 10 and 2, a point in the middle plane 15 from the axis gives
      // (1 + 1.5) / 0.5 = 5, its distance from the centre of the tube.
      const double fromCentre = (1 - way * d(0, 2)) / bend;
      foot.turn[1] = Vyr2PI / bend;
      foot.isRound[1] = std::hypot(along, fromCentre) <= centred;
      // The line through the centre meets the circle on the near side and, half a turn on, on the
      // far side.
      for (const double half : {0.0, VyrPI}) {
        foot.at[1] = (std::atan2(along, fromCentre) + half) / bend;
        feet.push_back(foot);
      }
    }
    return feet;
  }
};

// A meridian (radius and height over v) turned about an axis; one unit of u turns by 1 / scale.
VyrGeoBounds BoundTurned(double scale, double radius, const double (&meridian)[3], const double (&radial)[2]) {
  VyrGeoBounds most;
  most.d[0] = radius / scale, most.d[1] = meridian[0];
  most.dd[0] = most.d[0] / scale, most.dd[1] = radial[0] / scale, most.dd[2] = meridian[1];
  most.ddd[0] = most.dd[0] / scale, most.ddd[1] = most.dd[1] / scale, most.ddd[2] = radial[1] / scale;
  most.ddd[3] = meridian[2];
  return most;
}

class CylinderView : public CanonicalView {
public:
  using CanonicalView::CanonicalView;
  VyrGeoBounds GetBounds(const VyrGeoRange&) const override {
    const double radius = static_cast<const VyrCylinder&>(surface_).GetRadius();
    return BoundTurned(radius, radius, {1, 0, 0}, {0, 0});
  }
  std::optional<std::vector<double>> FindOnLine(const VyrMathPoint& point, const VyrMathVector& way) const override {
    const VyrCylinder& cylinder = static_cast<const VyrCylinder&>(surface_);
    const VyrMathDirection& axis = cylinder.GetAxis().GetThirdDirection();
    // The cross product with the unit axis removes the part along the axis and keeps the length of
    // the rest, so the task becomes one of a circle in a plane. A line parallel to the axis leaves
    // no way at all, and just 0 is returned.
    return FindAtRadius((point - cylinder.GetAxis().GetOrigin()) ^ axis, way ^ axis, cylinder.GetRadius(), 0);
  }
};

class ConeView : public CanonicalView {
public:
  using CanonicalView::CanonicalView;
  VyrGeoBounds GetBounds(const VyrGeoRange& range) const override {
    const VyrCone& cone = static_cast<const VyrCone&>(surface_);
    // The radius changes linearly along v, so it is greatest at one of the ends. Beyond the apex
    // it is negative, hence the absolute values.
    const double radius = std::max(std::abs(cone.GetRadiusAt(range.low[1])), std::abs(cone.GetRadiusAt(range.high[1])));
    return BoundTurned(cone.GetRadius(), radius, {1, 0, 0}, {std::sin(cone.GetHalfAngle()), 0});
  }
  std::optional<std::vector<double>> FindOnLine(const VyrMathPoint& point, const VyrMathVector& way) const override {
    const VyrCone& cone = static_cast<const VyrCone&>(surface_);
    const VyrMathDirection& axis = cone.GetAxis().GetThirdDirection();
    const VyrMathVector from = point - cone.GetApex();
    const double slope = std::tan(cone.GetHalfAngle());
    // Seen from the apex, the radius of the cone is the slope times the height, and the height
    // changes along the line. So the radius at the start and its widening per unit of t are both
    // passed on.
    return FindAtRadius(from ^ axis, way ^ axis, slope * (from * axis), slope * (way * axis));
  }
};

// The radius of a meridian circle is largest where its angle is nearest to 0.
double GreatestCosine(double low, double high) {
  if (low <= 0 && high >= 0) return 1;
  return std::cos(std::min({std::abs(low), std::abs(high), VyrPI}));
}

class SphereView : public CanonicalView {
public:
  using CanonicalView::CanonicalView;
  VyrGeoBounds GetBounds(const VyrGeoRange& range) const override {
    const double r = static_cast<const VyrSphere&>(surface_).GetRadius();
    // PCurveView may ask for a range that reaches past a pole, where the cosine turns negative; a
    // bound must not.
    const double cosine = std::max(GreatestCosine(range.low[1] / r, range.high[1] / r), 0.0);
    return BoundTurned(r, r * cosine, {1, 1 / r, 1 / (r * r)}, {1, cosine / r});
  }
  std::optional<std::vector<double>> FindOnLine(const VyrMathPoint& point, const VyrMathVector& way) const override {
    const VyrSphere& sphere = static_cast<const VyrSphere&>(surface_);
    return FindAtRadius(point - sphere.GetCentre(), way, sphere.GetRadius(), 0);
  }
};

class TorusView : public CanonicalView {
public:
  using CanonicalView::CanonicalView;
  VyrGeoBounds GetBounds(const VyrGeoRange&) const override {
    const VyrTorus& torus = static_cast<const VyrTorus&>(surface_);
    // The tube is not cut to the range: the outer radius, major + r, holds for all of it. The
    // scale is the major radius, so u measures length on the centre circle.
    const double major = torus.GetMajorRadius(), r = torus.GetMinorRadius();
    return BoundTurned(major, major + r, {1, 1 / r, 1 / (r * r)}, {1, 1 / r});
  }
};

class NurbsSurfaceView : public SurfaceView {
public:
  NurbsSurfaceView(const VyrSurface& surface, const VyrGeoRange& range)
      : SurfaceView(surface, range), bounds_(static_cast<const VyrNurbsSurface&>(surface).GetBounds()) {
    for (int k = 0; k < 2; ++k) FindCorners(k);
  }
  VyrGeoBounds GetBounds(const VyrGeoRange& range) const override { return bounds_->GetBounds(range); }
  bool GetBox(const VyrGeoRange& range, VyrMathBox& box) const override {
    box = bounds_->GetBox(range);
    return true;
  }

private:
  // Only a knot as manifold as the degree can be a crease, the seam of a closed surface too.
  void FindCorners(int k) {
    const VyrNurbsSurface& spline = static_cast<const VyrNurbsSurface&>(surface_);
    VyrRawColldouble knots;
    VyrRawCollint multiplicities;
    spline.GetKnots(k + 1, knots, multiplicities);
    for (int i = 1; i <= knots.Size(); ++i) {
      const double t = knots[i];
      // The low end counts only in a closed direction, where it is the seam, and the high end
      // never, being the same line. Knots come in ascending order, which keeps the corners sorted
      // for VyrFindCorner.
      const bool isInside = (t > range_.low[k] || (t == range_.low[k] && IsWholeTurn(k))) && t < range_.high[k];
      if (multiplicities[i] >= spline.GetDegree(k + 1) && isInside && IsCrease(k, t)) {
        corners_[k].push_back(t);
      }
    }
  }
  // Compares the derivative across the knot shortly before and after it, at four places along it.
  // One place that differs makes the whole line a corner.
  bool IsCrease(int k, double t) const {
    const VyrTolerance& tolerance = surface_.GetTolerance();
    // The step grows with t so that it is not lost in rounding: at t = 99 it is a hundred times
    // that at 0.
    const double step = 1e-2 * tolerance.GetParametricTolerance() * (1 + std::abs(t));
    for (double ratio : {0.1, 0.4, 0.7, 1.0}) {
      double at[2] = {t, t};
      at[1 - k] = std::lerp(range_.low[1 - k], range_.high[1 - k], ratio);
      VyrGeoJet before, after;
      at[k] = t - step;
      Eval(at, 1, before);
      at[k] = t + step;
      Eval(at, 1, after);
      // The difference is measured against the lengths of both derivatives, so the test does not
      // depend on the size of the shape. A jump in speed alone counts as well as a bend.
      if ((after.d[k] - before.d[k]).Norm() >
          tolerance.GetAngularTolerance() * (before.d[k].Norm() + after.d[k].Norm())) {
        return true;
      }
    }
    return false;
  }

  std::shared_ptr<const VyrSplineBounds> bounds_;
};

class ExtrusionView : public SurfaceView {
public:
  ExtrusionView(const VyrSurface& surface, const VyrGeoRange& range)
      : SurfaceView(surface, range),
        profile_(VyrMakeView(static_cast<const VyrExtrusionSurface&>(surface).GetProfile())) {
    TakeCorners(*profile_, 0);
  }
  VyrGeoBounds GetBounds(const VyrGeoRange& range) const override {
    // The bounds along u are those of the profile. Along v the surface is straight and runs at
    // unit speed, so the remaining bounds stay 0.
    VyrGeoBounds most = profile_->GetBounds(range);
    most.d[1] = 1;
    return most;
  }

private:
  std::shared_ptr<const VyrGeoView> profile_;
};

class RevolutionView : public SurfaceView {
public:
  RevolutionView(const VyrSurface& surface, const VyrGeoRange& range)
      : SurfaceView(surface, range),
        profile_(VyrMakeView(static_cast<const VyrRevolutionSurface&>(surface).GetProfile())) {
    TakeCorners(*profile_, 1);
  }
  VyrGeoBounds GetBounds(const VyrGeoRange& range) const override {
    const VyrRevolutionSurface& turned = static_cast<const VyrRevolutionSurface&>(surface_);
    VyrGeoRange part;
    // The profile runs along v of the surface but has its own parameter at place 0.
    part.low[0] = range.low[1], part.high[0] = range.high[1];
    const VyrGeoBounds along = profile_->GetBounds(part);
    const double middle = part.Middle(0);
    const VyrMathVector arm = profile_->EvalPoint(&middle) - turned.GetAxis().GetOrigin();
    // The distance of the middle from the axis, plus the farthest the profile can get from there
    // in half the range. At 5 from the axis, with speed 1 and a range of 4, this is 5 + 2 = 7.
    const double radius = (arm ^ turned.GetAxis().GetThirdDirection()).Norm() + 0.5 * along.d[0] * part.Size(0);
    // The radius cannot change faster than the profile itself moves, so the bounds of the profile
    // serve for the radial derivatives too.
    return BoundTurned(turned.GetScaleU(), radius, {along.d[0], along.dd[0], along.ddd[0]}, {along.d[0], along.dd[0]});
  }

private:
  std::shared_ptr<const VyrGeoView> profile_;
};

// ---- Curves

class CurveView : public VyrGeoView {
public:
  CurveView(const VyrCurve& curve, double low, double high) : VyrGeoView(1), curve_(curve) {
    range_.low[0] = low;
    range_.high[0] = high;
    isStraight_ = curve_.IsStraight();
    // A straight curve needs none of the following: it has no breaks, corners or period.
    if (isStraight_) return;
    // FindCorners looks only at the breaks gathered here, so this must come first.
    curve_.GetBreaks(low, high, breaks_[0]);
    FindCorners();
    FindPeriod();
  }
  void Eval(const double* at, int order, VyrGeoJet& jet) const override {
    VyrCrvEvalLocal local;
    curve_.EvalAt(GoRound(at[0]), order, local);
    jet.point = local.point;
    if (order > 0) jet.d[0] = local.d1;
    if (order > 1) jet.dd[0] = local.d2;
  }

protected:
  // Beyond a whole turn it begins again.
  double GoRound(double t) const {
    const double low = range_.low[0];
    if (period_[0] == 0 || (t >= low && t <= range_.high[0])) return t;
    return t - period_[0] * std::floor((t - low) / period_[0]);
  }
  VyrMathVector GetTangent(double t) const {
    VyrCrvEvalLocal local;
    curve_.EvalAt(t, 1, local);
    return local.d1;
  }
  // At a break the curve answers for one of its sides: look at both from a little way off.
  void FindCorners() {
    const VyrTolerance& tolerance = curve_.GetTolerance();
    for (double t : breaks_[0]) {
      const double step = 1e-2 * tolerance.GetParametricTolerance() * (1 + std::abs(t));
      const VyrMathVector before = GetTangent(t - step), after = GetTangent(t + step);
      if ((after - before).Norm() > tolerance.GetAngularTolerance() * (before.Norm() + after.Norm())) {
        corners_[0].push_back(t);
      }
    }
  }
  // The range counts as a whole turn when its ends meet and the tangents agree in direction and
  // speed. A closed curve with a crease at its ends keeps the period 0, which TakeCorners uses to
  // recognise it. A curve that stands still at its start gets no period either, since its
  // direction is unknown there.
  void FindPeriod() {
    const VyrTolerance& tolerance = curve_.GetTolerance();
    const double low = range_.low[0], high = range_.high[0];
    if (curve_.EvalPoint({low, curve_.GetParamOwner()}).DistanceTo(curve_.EvalPoint({high, curve_.GetParamOwner()})) >
        tolerance.GetSmallLength()) {
      return;
    }
    const VyrMathVector first = GetTangent(low), last = GetTangent(high);
    if ((last - first).Norm() <= tolerance.GetThreshold() * (1 + first.Norm()) && first.Norm() > 0) {
      period_[0] = high - low;
    }
  }

  const VyrCurve& curve_;
};

// In space or on a plane.
class LineView : public CurveView, public VyrShapeFeet {
public:
  using CurveView::CurveView;
  VyrGeoBounds GetBounds(const VyrGeoRange& range) const override {
    VyrGeoBounds most;
    // The speed of a line is the same throughout, so one tangent is enough.
    most.d[0] = GetTangent(range.low[0]).Norm();
    return most;
  }
  std::vector<VyrShapeFoot> FindFeet(const VyrMathPoint& point) const override {
    VyrCrvEvalLocal start;
    curve_.EvalAt(range_.low[0], 1, start);
    VyrShapeFoot foot;
    // Dividing by the squared speed makes this right for any speed: at speed 2, a point 6 along
    // the line gives 6 * 2 / 4 = 3. The foot may lie outside the range.
    foot.at[0] = range_.low[0] + (point - start.point) * start.d1 / start.d1.SquareNorm();
    return {foot};
  }
};

// In space or on a plane. Parameters are lengths.
class CircleView : public CurveView, public VyrShapeFeet {
public:
  // Reads the circle from its derivatives at the low end, so it need not know which class it has.
  // This relies on unit speed: only then is the second derivative 1 / radius long, pointing to the
  // centre, and the first one a unit vector.
  CircleView(const VyrCurve& curve, double low, double high) : CurveView(curve, low, high) {
    VyrCrvEvalLocal start;
    curve.EvalAt(low, 2, start);
    radius_ = 1 / start.d2.Norm();
    first_ = -start.d2 * radius_;
    second_ = start.d1;
    centre_ = start.point - first_ * radius_;
  }
  VyrGeoBounds GetBounds(const VyrGeoRange&) const override {
    return {{1, 0}, {1 / radius_, 0, 0}, {1 / (radius_ * radius_), 0, 0, 0}};
  }
  std::vector<VyrShapeFoot> FindFeet(const VyrMathPoint& point) const override {
    // Taking only these two components drops the height of the point above the plane of the
    // circle, which does not change where the feet are.
    const double x = (point - centre_) * first_, y = (point - centre_) * second_;
    VyrShapeFoot foot, other;
    foot.at[0] = range_.low[0] + std::atan2(y, x) * radius_;
    foot.turn[0] = Vyr2PI * radius_;
    foot.isRound[0] = std::hypot(x, y) <= GetCentredLength(curve_);
    other = foot;
    // Half a turn on lies the farthest place. For radius 2 and a point a quarter turn on, the feet
    // are at low + 3.14 and low + 9.42.
    other.at[0] += VyrPI * radius_;
    return {foot, other};
  }

private:
  double radius_;
  VyrMathPoint centre_;
  VyrMathVector first_, second_;  // unit directions of the start and of a quarter turn behind it
};

class NurbsCurveView : public CurveView {
public:
  using CurveView::CurveView;
  VyrGeoBounds GetBounds(const VyrGeoRange& range) const override { return GetSpline().GetBounds(range); }
  bool GetBox(const VyrGeoRange& range, VyrMathBox& box) const override {
    box = GetSpline().GetBox(range);
    return true;
  }

private:
  // Runs only after the constructor has finished, so period_ is already settled when the bounds
  // are made.
  const VyrSplineBounds& GetSpline() const {
    return bounds_.Get([this] {
      const VyrNurbsCurve& spline = static_cast<const VyrNurbsCurve&>(curve_);
      return std::make_unique<VyrSplineBounds>(spline.GetBasis(), spline.GetPoles(), period_[0] > 0);
    });
  }

  LazySplineBounds bounds_;
};

// A p-curve in space: the bounds of both, tied by the chain rule.
class PCurveView : public CurveView {
public:
  PCurveView(const VyrPCurve& curve, double low, double high)
      : CurveView(curve, low, high), pcurve_(curve), surface_(VyrMakeView(curve.GetSurface())) {}
  // First bounds u and v over the range, then asks the surface for its bounds on the rectangle
  // they can reach, and joins both. The factors are lengths and so never negative, which makes the
  // sum of all terms an upper bound.
  VyrGeoBounds GetBounds(const VyrGeoRange& range) const override {
    VyrGeoBounds flat[2];
    BoundFlat(range, flat);
    VyrPCrvEvalLocal middle;
    pcurve_.EvalUVAt(range.Middle(0), 0, middle);
    const double place[2] = {middle.uv.GetX(), middle.uv.GetY()};
    VyrGeoRange around;
    for (int k = 0; k < 2; ++k) {
      // From the middle, u can move by at most its greatest speed times half the range: speed 2
      // over a range of 4 reaches 4 to each side. The rectangle may pass the limits of the
      // surface, whose view is still asked there.
      const double reach = 0.5 * flat[k].d[0] * range.Size(0);
      around.low[k] = place[k] - reach;
      around.high[k] = place[k] + reach;
    }
    const VyrGeoBounds s = surface_->GetBounds(around);
    const double u1 = flat[0].d[0], v1 = flat[1].d[0], u2 = flat[0].dd[0], v2 = flat[1].dd[0], u3 = flat[0].ddd[0],
                 v3 = flat[1].ddd[0];
    VyrGeoBounds most;
    // The directions of the two parts are ignored, so the bound can be generous. A line with u1 =
    // 0.6 and v1 = 0.8 on a plane gets 1.4, though its speed is 1.
    most.d[0] = s.d[0] * u1 + s.d[1] * v1;
    most.dd[0] = s.dd[0] * u1 * u1 + 2 * s.dd[1] * u1 * v1 + s.dd[2] * v1 * v1 + s.d[0] * u2 + s.d[1] * v2;
    most.ddd[0] =
        s.ddd[0] * u1 * u1 * u1 + 3 * s.ddd[1] * u1 * u1 * v1 + 3 * s.ddd[2] * u1 * v1 * v1 + s.ddd[3] * v1 * v1 * v1 +
        3 * (s.dd[0] * u1 * u2 + s.dd[1] * (u1 * v2 + u2 * v1) + s.dd[2] * v1 * v2) + s.d[0] * u3 + s.d[1] * v3;
    return most;
  }

private:
  // Bounds of u and v over the parameter.
  void BoundFlat(const VyrGeoRange& range, VyrGeoBounds (&flat)[2]) const {
    if (pcurve_.IsATypeOf(VyrPNurbsCurve::kTypeId)) {
      const VyrPNurbsCurve& spline = static_cast<const VyrPNurbsCurve&>(pcurve_);
      const VyrSplineBounds& bounds =
          bounds_.Get([&spline] { return std::make_unique<VyrSplineBounds>(spline.GetBasis(), spline.GetPoles()); });
      // The poles lie in the parameter plane; k picks the coordinate, u or v, for which the bounds
      // are wanted.
      for (int k = 0; k < 2; ++k) flat[k] = bounds.GetBounds(range, k);
      return;
    }
    if (!pcurve_.IsATypeOf(VyrPLine::kTypeId)) throw VyrGeoObIntError("GeoObPCurveKind_ERR_102");
    // On a line u and v change evenly, so one place gives their speeds, and the higher bounds
    // remain 0.
    VyrPCrvEvalLocal local;
    pcurve_.EvalUVAt(range.Middle(0), 1, local);
    flat[0].d[0] = std::abs(local.d1.GetX());
    flat[1].d[0] = std::abs(local.d1.GetY());
  }

  const VyrPCurve& pcurve_;
  std::shared_ptr<const VyrGeoView> surface_;
  LazySplineBounds bounds_;
};

}  // namespace

std::shared_ptr<const VyrGeoView> VyrMakeView(const VyrMathPoint& point) {
  return std::make_shared<PointView>(point);
}

std::shared_ptr<const VyrGeoView> VyrMakeView(const VyrMathPoint& point, const VyrMathVector& direction, double low,
                                              double high) {
  return std::make_shared<FreeLineView>(point, direction, low, high);
}

// Cuts an endless line to the part beside the input by projecting the corners of its box onto the
// direction. The direction must have unit length, or the projections would not be parameters of
// the line.
std::shared_ptr<const VyrGeoView> VyrMakeViewThrough(const VyrMathPoint& point, const VyrMathVector& direction,
                                                     const VyrPieceTree& input) {
  VyrMathPoint corners[8];
  input[VyrPieceTree::kWhole].box.GetExtremities(corners);
  double low = VyrMathInfinite, high = -VyrMathInfinite;
  for (const VyrMathPoint& corner : corners) {
    low = std::min(low, (corner - point) * direction);
    high = std::max(high, (corner - point) * direction);
  }
  // Corners that project to 2 and 7 give the range 1 to 8. The margin keeps the ends of the line
  // away from the input and leaves a range of 2 when the box is flat across the line.
  return VyrMakeView(point, direction, low - 1, high + 1);
}

std::shared_ptr<const VyrGeoView> VyrMakeView(VyrCurve* curve) {
  return VyrMakeView(curve, static_cast<const VyrCrvLimits*>(nullptr));
}

std::shared_ptr<const VyrGeoView> VyrMakeView(VyrCurve* curve, const VyrCrvLimits* given) {
  const VyrCrvLimits limits = given ? *given : curve->GetLimits();
  // The searches work on finite ranges, so limits that are open at an end are refused. The
  // overloads that take a VyrGeoRange do not check this; their callers must pass finite numbers.
  if (limits.GetState() != 0) throw VyrKroInputError("GeoOpInputUnlimited_ERR_103");
  VyrGeoRange range;
  range.low[0] = limits.GetLow().GetParam();
  range.high[0] = limits.GetHigh().GetParam();
  return VyrMakeView(curve, range);
}

std::shared_ptr<const VyrGeoView> VyrMakeView(VyrCurve* curve, const VyrGeoRange& range) {
  const double low = range.low[0], high = range.high[0];
  // The view is built on the curve that owns the parameter, so the range must be given in the
  // parameters of that curve.
  const VyrCurve& shape = *curve->GetParamOwner();
  // The order of the tests counts. PCurveView can bound only VyrPNurbsCurve and VyrPLine and
  // throws on others when its bounds are asked for, so straight curves and circles are taken out
  // before the general test for p-curves.
  if (shape.IsStraight()) return std::make_shared<LineView>(shape, low, high);
  if (shape.IsATypeOf(VyrCircle::kTypeId) || shape.IsATypeOf(VyrPCircle::kTypeId))
    return std::make_shared<CircleView>(shape, low, high);
  if (shape.IsATypeOf(VyrNurbsCurve::kTypeId)) return std::make_shared<NurbsCurveView>(shape, low, high);
  if (shape.IsATypeOf(VyrPCurve::kTypeId)) {
    return std::make_shared<PCurveView>(static_cast<const VyrPCurve&>(shape), low, high);
  }
  throw VyrGeoObIntError("GeoObCurveKind_ERR_104");
}

std::shared_ptr<const VyrGeoView> VyrMakeView(VyrSurface* surface) {
  return VyrMakeView(surface, nullptr);
}

std::shared_ptr<const VyrGeoView> VyrMakeView(VyrSurface* surface, const VyrSurLimits* limits) {
  const VyrSurLimits domain = limits ? *limits : surface->GetLimits();
  if (domain.GetState() != 0) throw VyrKroInputError("GeoOpInputUnlimited_ERR_103");
  VyrGeoRange range;
  domain.GetExtremities(range.low[0], range.low[1], range.high[0], range.high[1]);
  return VyrMakeView(surface, range);
}

std::shared_ptr<const VyrGeoView> VyrMakeView(VyrSurface* surface, const VyrGeoRange& range) {
  const VyrSurface& shape = *surface->GetBasicSurface();
  // The view classes cast the surface to their own type without a check, so each case must name
  // the type its view expects. Other types get the plain SurfaceView, whose bounds are sampled on
  // a grid.
  switch (shape.GetTypeId()) {
    case VyrPlane::kTypeId:
      return std::make_shared<PlaneView>(shape, range);
    case VyrCylinder::kTypeId:
      return std::make_shared<CylinderView>(shape, range);
    case VyrCone::kTypeId:
      return std::make_shared<ConeView>(shape, range);
    case VyrSphere::kTypeId:
      return std::make_shared<SphereView>(shape, range);
    case VyrTorus::kTypeId:
      return std::make_shared<TorusView>(shape, range);
    case VyrNurbsSurface::kTypeId:
      return std::make_shared<NurbsSurfaceView>(shape, range);
    case VyrExtrusionSurface::kTypeId:
      return std::make_shared<ExtrusionView>(shape, range);
    case VyrRevolutionSurface::kTypeId:
      return std::make_shared<RevolutionView>(shape, range);
    default:
      return std::make_shared<SurfaceView>(shape, range);
  }
}

// The direction counts from 0 and is the one that is held. The result shares ownership of the
// surface view, so the caller may let go of its own pointer.
std::shared_ptr<const VyrGeoView> VyrMakeIsoView(std::shared_ptr<const VyrGeoView> surface, int direction,
                                                 double constant) {
  return std::make_shared<HeldView>(std::move(surface), direction, constant);
}
