/*
 * Recognises a spline surface that is really a plane, cylinder, cone, sphere or torus, and pairs
 * it with that simple surface, whose parameters are measured as lengths. Make samples the spline
 * through Net, lets FindTurned or FindFlat propose a DrawnShape, then builds one Scale for each
 * direction to tie the spline's parameters to the double's. A proposal counts only once both
 * scales run steadily and the two surfaces agree on a grid of samples. After that, places and
 * derivatives are carried across by LeadToSpline and LeadFromSpline, which both go through the
 * scales and through onSpline_, the record of which spline direction serves which direction of the
 * double.
 */
#include "VyrExactDouble.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>
#include <vector>

#include "VyrAs.h"
#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrGeoViews.h"
#include "VyrMathConstants.h"
#include "VyrMathPlane.h"
#include "VyrNearestTurn.h"
#include "VyrNurbsSurface.h"
#include "VyrPlane.h"
#include "VyrSphere.h"
#include "VyrTolerance.h"
#include "VyrTorus.h"

namespace {

// A spline, seen by relative places: along the lines that may run round an axis, and across them.
struct Net {
  const VyrNurbsSurface& surface;
  const int round;  // direction of those lines, 0 or 1
  double low[2], high[2];

  Net(const VyrNurbsSurface& spline, int direction) : surface(spline), round(direction) {
    spline.GetMaxLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  }
  // Both arguments run from 0 to 1 over the spline's limits, so the finders need not know its
  // knots or which of its parameters goes round.
  VyrMathPoint operator()(double along, double across) const {
    double at[2];
    at[round] = std::lerp(low[round], high[round], along);
    at[1 - round] = std::lerp(low[1 - round], high[1 - round], across);
    return surface.EvalPoint({at[0], at[1], &surface});
  }
};

struct DrawnShape {
  enum Kind { Plane, Cylinder, Cone, Sphere, Torus } kind = Plane;
  VyrMathAxis frame;
  double radius = 0, minor = 0, halfAngle = 0;

  // Length of a turn; 0 where nothing closes.
  double GetTurn(int direction) const {
    if (kind == Plane) return 0;
    return direction == 0 ? Vyr2PI * radius : kind == Torus ? Vyr2PI * minor : 0;
  }
  // Of a point on it, up to whole turns.
  double GetParam(int direction, const VyrMathPoint& point) const {
    const VyrMathVector place = frame.ToFrame(point);
    if (kind == Plane) return direction == 0 ? place.GetX() : place.GetY();
    if (direction == 0) return radius * std::atan2(place.GetY(), place.GetX());
    const double away = std::hypot(place.GetX(), place.GetY()), height = place.GetZ();
    switch (kind) {
      case Cone:
        // Distance along the generator from the circle where the cone has its radius. With radius
        // 2 and a half angle of 30 degrees, a point 3 from the axis at height 1.732 gives 1 * 0.5
        // + 1.732 * 0.866 = 2.
        return (away - radius) * std::sin(halfAngle) + height * std::cos(halfAngle);
      case Sphere:
        return radius * std::atan2(height, away);
      case Torus:
        // The angle is taken about the centre of the tube, which lies at the radius from the axis,
        // so 0 is on the outer side.
        return minor * std::atan2(height, away - radius);
      default:
        return height;
    }
  }
  // Where a border of the range is a pole but for rounding, it is one.
  double MoveToPole(double v) const {
    // A sphere ends a quarter turn from its equator, on the side given by the sign of v. A cone
    // ends where radius + v * sin(halfAngle) is 0: radius 2 and 30 degrees give -4. Other kinds
    // have no pole, so v is compared with itself and comes back unchanged.
    const double pole = kind == Sphere ? std::copysign(VyrPIBY2 * radius, v)
                        : kind == Cone ? -radius / std::sin(halfAngle)
                                       : v;
    return std::abs(v - pole) < VyrGetDefaultTolerance().GetSmallLength() ? pole : v;
  }
  std::unique_ptr<VyrSurface> Make(const VyrGeoRange& range) const {
    const VyrSurLimits domain({range.low[0], range.low[1]}, {range.high[0], range.high[1]});
    switch (kind) {
      case Plane:
        // The plane takes no domain, unlike the others; its extent is kept only in the range held
        // by the double.
        return std::make_unique<VyrPlane>(
            nullptr, VyrMathPlane(frame.GetOrigin(), frame.GetFirstDirection(), frame.GetSecondDirection()));
      case Cylinder:
        return std::make_unique<VyrCylinder>(nullptr, frame, radius, domain);
      case Cone:
        return std::make_unique<VyrCone>(nullptr, frame, radius, halfAngle, domain);
      case Sphere:
        return std::make_unique<VyrSphere>(nullptr, frame, radius, domain);
      default:
        return std::make_unique<VyrTorus>(nullptr, frame, radius, minor, domain);
    }
  }
};

// The circle through three points; false where they lie on a line.
bool FindCircle(const VyrMathPoint& a, const VyrMathPoint& b, const VyrMathPoint& c, VyrMathPoint& centre,
                VyrMathVector& normal) {
  constexpr double kStraight = 1e-6;
  const VyrMathVector u = b - a, v = c - a;
  normal = u ^ v;
  const double square = normal.SquareNorm();
  // Compares the squared sine of the angle at a with the limit, so the size of the triangle does
  // not matter. Coinciding points give 0 > 0 and are refused, and the negated form refuses NaN
  // too.
  if (!(square > kStraight * kStraight * u.SquareNorm() * v.SquareNorm())) return false;
  // Needs the normal at its full length, so it is normalised only afterwards. For a = (0,0,0), b =
  // (2,0,0), c = (0,2,0) the normal is (0,0,4) and the sum (32,32,0), divided by 32, gives the
  // centre (1,1,0).
  centre = a + ((normal ^ u) * v.SquareNorm() + (v ^ normal) * u.SquareNorm()) / (2 * square);
  normal.Normalize();
  return true;
}

// By a line round the axis and the meridian on which it starts.
bool FindTurned(const Net& net, double tolerance, DrawnShape& shape) {
  VyrMathPoint centre;
  VyrMathVector axis;
  const VyrMathPoint start = net(0, 0.5);
  // The thirds leave out the end at 1, which on a closed line is the start again and would leave
  // only two distinct points.
  if (!FindCircle(start, net(1 / 3.0, 0.5), net(2 / 3.0, 0.5), centre, axis)) return false;
  const VyrMathVector out = start - centre;
  // Three points always fit some circle, so others between them must show that the line really is
  // one: in its plane and at the same distance from the centre.
  for (const double between : {0.2, 0.5, 0.9}) {
    const VyrMathVector place = net(between, 0.5) - centre;
    if (std::abs(place * axis) > tolerance || std::abs(place.Norm() - out.Norm()) > tolerance) return false;
  }
  // The first direction points at the start of the line, so the meridian through it has y near 0
  // and its x is the distance from the axis. The steps below rely on this.
  shape.frame = VyrMathAxis(centre, out, axis ^ out, axis);
  shape.radius = out.Norm();
  // The meridian may be closed, too.
  const VyrMathPoint low = net(0, 0), middle = net(0, 1 / 3.0), high = net(0, 2 / 3.0);
  const VyrMathVector from = shape.frame.ToFrame(low), to = shape.frame.ToFrame(high);
  const double rise = to.GetZ() - from.GetZ(), widening = to.GetX() - from.GetX();
  const VyrMathVector chord = high - low;
  // The cross product over the chord's length is the distance of the middle point from the chord.
  // Multiplying instead of dividing lets a chord of length zero through to the test of the rise,
  // which refuses it.
  if (((middle - low) ^ chord).Norm() <= tolerance * chord.Norm()) {
    // A straight meridian without rise sweeps a flat disc or ring, which is none of the turned
    // shapes.
    if (std::abs(rise) < tolerance) return false;
    shape.kind = std::abs(widening) < tolerance ? DrawnShape::Cylinder : DrawnShape::Cone;
    if (shape.kind == DrawnShape::Cylinder) return true;
    // The axis is made to point to where the cone widens, so that the half angle is positive. A
    // widening of -1 over a rise of 2 turns the axis round and gives atan(0.5). The origin and
    // radius stay those of the middle circle.
    const VyrMathVector opening = widening * rise > 0 ? axis : -axis;
    shape.frame = VyrMathAxis(centre, out, opening ^ out, opening);
    shape.halfAngle = std::atan(std::abs(widening / rise));
    return true;
  }
  VyrMathPoint tube;
  VyrMathVector normal;
  if (!FindCircle(low, middle, high, tube, normal)) return false;
  const VyrMathVector place = shape.frame.ToFrame(tube);
  shape.minor = tube.DistanceTo(middle);
  // A meridian circle centred on the axis sweeps a sphere; one centred beside it sweeps a torus.
  shape.kind = std::hypot(place.GetX(), place.GetY()) < tolerance ? DrawnShape::Sphere : DrawnShape::Torus;
  shape.radius = shape.kind == DrawnShape::Sphere ? shape.minor : place.GetX();
  // Heights are measured from the centre of the meridian circle, so the origin slides along the
  // axis to it. The place was found in the old frame and must be read before this.
  shape.frame = VyrMathAxis(shape.frame.FromFrame(0, 0, place.GetZ()), out, axis ^ out, axis);
  // A torus whose tube reaches the axis is refused, as is one whose tube centre has a negative x.
  return shape.kind == DrawnShape::Sphere || shape.radius > shape.minor + tolerance;
}

bool FindFlat(const Net& net, double tolerance, DrawnShape& shape) {
  const VyrMathPoint corner = net(0, 0);
  const VyrMathVector u = net(1, 0) - corner, v = net(0, 1) - corner;
  // Sides must have length and be square to each other: the product over the longer side is how
  // far the shorter one leans along it.
  if (u.Norm() < tolerance || v.Norm() < tolerance || std::abs(u * v) > tolerance * std::max(u.Norm(), v.Norm()))
    return false;
  // Tests only the height of the middle above the plane of the two sides; the grid in Make tests
  // the rest.
  if (std::abs((net(0.5, 0.5) - corner) * (u ^ v)) > tolerance * (u ^ v).Norm()) return false;
  shape.kind = DrawnShape::Plane;
  shape.frame = VyrMathAxis(corner, u, v, u ^ v);
  return true;
}

}  // namespace

// How a parameter of the double follows from one of the spline, along a line of that.
class VyrExactDouble::Scale {
public:
  Scale(const Net& net, const DrawnShape& shape, int direction)
      : surface_(net.surface),
        shape_(shape),
        direction_(direction),
        onSpline_(direction == 0 ? net.round : 1 - net.round) {
    const int other = 1 - onSpline_;
    // Round the axis, the held line is the middle one on which FindTurned measured its circle;
    // across, it is the meridian at the start.
    held_ = direction == 0 ? std::midpoint(net.low[other], net.high[other]) : net.low[other];
    low_ = net.low[onSpline_], high_ = net.high[onSpline_];
    std::vector<double> breaks;
    surface_.GetBreaks(onSpline_ + 1, low_, high_, breaks);
    breaks.push_back(high_);
    constexpr int kSteps = 4;  // of a span: none is as long as half a turn
    places_.push_back({low_, Eval(low_)});
    for (const double next : breaks) {
      const double last = places_.back().t;
      for (int i = 1; i <= kSteps; ++i) {
        // The last step takes the break itself, not an interpolated value, so that no rounding
        // shifts it.
        const double t = i == kSteps ? next : std::lerp(last, next, double(i) / kSteps);
        // The angle jumps by a turn where atan2 wraps, so each value is brought to the turn
        // nearest the one before. With radius 1, -3.0 after 3.1 becomes 3.283.
        places_.push_back({t, VyrGetNearestTurn(Eval(t), places_.back().value, shape_.GetTurn(direction_))});
      }
    }
    const double reach = places_.back().value - places_.front().value;
    sense_ = reach < 0 ? -1 : 1;
    isClosed_ = surface_.GetPeriod(onSpline_ + 1) > 0;
    if (direction_ == 0 && shape_.kind != DrawnShape::Plane) {
      // The held circle may be smaller or larger than the one on which the parameter is a length.
      // On a sphere of radius 2, a circle at distance 1 from the axis gives 2.
      widening_ = shape_.radius / std::hypot(shape_.frame.ToFrame(EvalPoint(low_)).GetX(),
                                             shape_.frame.ToFrame(EvalPoint(low_)).GetY());
    }
  }

  struct Place {
    double t, value;
  };
  const std::vector<Place>& GetPlaces() const { return places_; }
  // They rise or fall all along.
  bool IsSteady() const {
    for (std::size_t i = 1; i < places_.size(); ++i) {
      // Equal neighbours fail as well, since Find could not tell them apart, and so does NaN.
      if (!((places_[i].value - places_[i - 1].value) * sense_ > 0)) return false;
    }
    return true;
  }

  double Get(double t) const {
    // Whole periods are taken off and given back as turns. With limits 0 and 1, t = 2.25 is
    // evaluated at 0.25 and shifted by two turns, in the direction of the sense.
    const double turns = isClosed_ ? std::floor((t - low_) / (high_ - low_)) : 0,
                 shift = turns * sense_ * shape_.GetTurn(direction_);
    // On a spline that is not closed, a parameter outside the limits gets the value at the nearer
    // end.
    const double inside = std::clamp(t - turns * (high_ - low_), low_, high_);
    // The search always succeeds, as the last place is at high_. At low_ the first place matches
    // exactly and returns below, so next - 1 exists after that.
    const auto next = std::ranges::lower_bound(places_, inside, {}, &Place::t);
    if (next->t == inside) return next->value + shift;
    const double near = std::midpoint((next - 1)->value, next->value);
    return VyrGetNearestTurn(Eval(inside), near, shape_.GetTurn(direction_)) + shift;
  }

  // The way back.
  double Find(double value) const {
    // Newton steps kept within a bracket that shrinks at each round. The search for the bracket
    // needs the places to be steady, which Make checks before it hands out a double.
    const double turn = shape_.GetTurn(direction_), start = places_.front().value;
    const double turns = isClosed_ ? std::floor((value - start) * sense_ / turn) : 0;
    const double inside = value - turns * sense_ * turn, shift = turns * (high_ - low_);
    const auto isBefore = [&](const Place& place) { return (place.value - inside) * sense_ < 0; };
    const auto next = std::ranges::partition_point(places_, isBefore);
    // Values beyond either end lead to the parameter of that end.
    if (next == places_.end()) return high_ + shift;
    if (next == places_.begin() || next->value == inside) return next->t + shift;
    double from = (next - 1)->t, to = next->t;
    double t = std::lerp(from, to, (inside - (next - 1)->value) / (next->value - (next - 1)->value));
    constexpr int kMostSteps = 40;
    constexpr double kRounding = 1e-14;
    for (int i = 0; i < kMostSteps; ++i) {
      const double off = (Get(t) - inside) * sense_;
      (off < 0 ? from : to) = t;
      // Both the offset and the slope are taken as if the values rose, so the same step serves
      // falling scales.
      double better = t - off / std::abs(GetSlope(t));
      // A step that leaves the bracket, or is NaN because the slope vanishes, is replaced by
      // halving.
      if (!(better > from && better < to)) better = std::midpoint(from, to);
      const double step = std::abs(better - t);
      t = better;
      if (step <= kRounding * (1 + std::abs(t))) break;
    }
    return t + shift;
  }

  // Change of the double's parameter for each unit of t. As that parameter is a length, it is the
  // speed along the held line, corrected by the widening and signed by the sense.
  double GetSlope(double t) const {
    const double turns = isClosed_ ? std::floor((t - low_) / (high_ - low_)) : 0;
    const double inside = std::clamp(t - turns * (high_ - low_), low_, high_);
    VyrSurDerivatives d;
    surface_.EvalAt(onSpline_ == 0 ? inside : held_, onSpline_ == 0 ? held_ : inside, 1, d);
    return sense_ * widening_ * (onSpline_ == 0 ? d(1, 0) : d(0, 1)).Norm();
  }

private:
  VyrMathPoint EvalPoint(double t) const {
    return surface_.EvalPoint(onSpline_ == 0 ? VyrSurParam(t, held_, &surface_) : VyrSurParam(held_, t, &surface_));
  }
  double Eval(double t) const { return shape_.GetParam(direction_, EvalPoint(t)); }

  // Refers to the spline itself, not to the Net, which may go; the spline must outlive the double.
  const VyrNurbsSurface& surface_;
  const DrawnShape shape_;
  const int direction_, onSpline_;
  double held_, low_, high_, sense_ = 1;
  double widening_ = 1;  // of the line, to where the double measures its parameter
  bool isClosed_ = false;
  std::vector<Place> places_;
};

// Both are defined here because Scale is only complete in this file, and destroying the owned
// scales needs the complete type.
VyrExactDouble::VyrExactDouble() = default;
VyrExactDouble::~VyrExactDouble() = default;

std::unique_ptr<VyrExactDouble> VyrExactDouble::Make(const VyrSurface& surface, const VyrGeoView& view,
                                                     double tolerance) {
  const auto* const spline = VyrAs<VyrNurbsSurface>(surface.GetBasicSurface());
  if (!spline) return nullptr;
  for (const int round : {0, 1}) {
    const Net net(*spline, round);
    DrawnShape shape;
    // The flat test does not depend on which direction goes round, so one try is enough.
    if (!FindTurned(net, tolerance, shape) && !(round == 0 && FindFlat(net, tolerance, shape))) continue;
    std::unique_ptr<VyrExactDouble> made(new VyrExactDouble);
    for (const int k : {0, 1}) {
      made->onSpline_[k] = k == 0 ? round : 1 - round;
      made->scales_[k] = std::make_unique<Scale>(net, shape, k);
      const Scale& scale = *made->scales_[k];
      const double from = view.GetRange().low[made->onSpline_[k]], to = view.GetRange().high[made->onSpline_[k]];
      double &low = made->range_.low[k], &high = made->range_.high[k];
      // A falling scale gives the larger value at the lower end, hence the sorting.
      std::tie(low, high) = std::minmax({scale.Get(from), scale.Get(to)});
      // For a whole turn the upper end is set from the length of the turn, so that rounding in the
      // two values leaves no gap or overlap.
      if (view.IsWholeTurn(made->onSpline_[k])) {
        high = low + shape.GetTurn(k);
      } else if (k == 1) {
        low = shape.MoveToPole(low), high = shape.MoveToPole(high);
      }
    }
    // Without steady scales a value would not lead back to one parameter, so the other direction
    // is tried instead.
    if (!made->scales_[0]->IsSteady() || !made->scales_[1]->IsSteady()) continue;
    made->surface_ = shape.Make(made->range_);
    const auto isOnBoth = [&](const Scale::Place& first, const Scale::Place& second) {
      const VyrMathPoint there = made->surface_->EvalPoint({first.value, second.value, made->surface_.get()});
      const VyrSurParam at =
          round == 0 ? VyrSurParam(first.t, second.t, spline) : VyrSurParam(second.t, first.t, spline);
      return spline->EvalPoint(at).DistanceTo(there) < tolerance;
    };
    // Each place along one scale is paired with each along the other. This catches splines that
    // match on the few lines sampled by the finders but differ elsewhere, and parameters that do
    // not follow the two scales independently.
    const bool isSame = std::ranges::all_of(made->scales_[0]->GetPlaces(), [&](const Scale::Place& first) {
      return std::ranges::all_of(made->scales_[1]->GetPlaces(),
                                 [&](const Scale::Place& second) { return isOnBoth(first, second); });
    });
    if (isSame) return made;
  }
  return nullptr;
}

std::shared_ptr<const VyrGeoView> VyrExactDouble::MakeView() const {
  return VyrMakeView(surface_.get(), range_);
}

// Works in place, from the double's order to the spline's. The results are gathered in local
// arrays first, since the two directions may swap and writing at once would overwrite an input
// still needed.
void VyrExactDouble::LeadToSpline(double* at, double* derivatives) const {
  double x[2], dx[2] = {};
  for (const int k : {0, 1}) {
    const double t = scales_[k]->Find(at[k]);
    x[onSpline_[k]] = t;
    // The slope is that of the double's parameter over t, so the way back divides: a derivative of
    // 1 at slope 2 becomes 0.5.
    if (derivatives) dx[onSpline_[k]] = derivatives[k] / scales_[k]->GetSlope(t);
  }
  std::copy(x, x + 2, at);
  if (derivatives) std::copy(dx, dx + 2, derivatives);
}

// The inverse, for the pair of parameters that begins at first. With first = 2 and the directions
// swapped, x[0] comes from node.x[3] and x[1] from node.x[2]. The slope is taken at the spline's
// parameter, so node.x is overwritten only after the loop.
void VyrExactDouble::LeadFromSpline(VyrTraceNode& node, int first) const {
  double x[2], dx[2];
  for (const int k : {0, 1}) {
    const double t = node.x[first + onSpline_[k]];
    x[k] = scales_[k]->Get(t);
    dx[k] = node.dx[first + onSpline_[k]] * scales_[k]->GetSlope(t);
  }
  std::copy(x, x + 2, node.x + first);
  std::copy(dx, dx + 2, node.dx + first);
}
