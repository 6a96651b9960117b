/*
 * Carries a curve given in the parameters of a surface into space, and answers questions about its
 * place, its smooth pieces and its bounds. Subclasses supply EvalUVAt and GetPieceBox; point and
 * derivatives in space follow from the first by the chain rule, boxes and the test for constant
 * directions from the second. Breaks join the knots of the curve to the places where it crosses
 * knots of the surface. GetImageOn moves a piece to another surface that is the same place in
 * space, and leaves the form of the new curve to CreateMapped.
 */
#include "VyrPCurve.h"

#include <cmath>

#include "VyrCurveFoot.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrGeoInput.h"
#include "VyrMathBox.h"
#include "VyrMathTransformation2D.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

namespace {

constexpr int kBoxParts = 8;
constexpr int kCrossingSamples = 16;
constexpr double kCrossingPrecision = 1e-12;
// A curve along a pole stays in one place: what rounding leaves of its speed has no direction.
constexpr double kStandstill = 1e-13;

// Where a coordinate passes the knot between two places on either side: by secants, of which the end that stays counts
// half each time (the Illinois rule).
double FindCrossing(const std::function<double(double)>& along, double knot, double a, double atA, double b,
                    double atB) {
  // The values at a and b must lie on different sides of the knot, which also keeps the divisor
  // below from being zero. For the coordinate t itself, knot 0.25 and the ends 0 and 1, the misses
  // are -0.25 and 0.75, and the first secant lands on 0.25.
  double missA = atA - knot, missB = atB - knot;
  for (int turn = 0; turn < 60 && missB != 0 && std::abs(b - a) > kCrossingPrecision; ++turn) {
    const double next = b - missB * (b - a) / (missB - missA), miss = along(next) - knot;
    // The new place lies on the side of b, so a stays as the other end. Halving its miss pulls the
    // next secant towards it; otherwise one end could stay for many turns and slow the search.
    if ((miss < 0) == (missB < 0)) {
      missA /= 2;
    } else {
      a = b;
      missA = missB;
    }
    b = next;
    missB = miss;
  }
  return b;
}

// Parameters in a smooth stretch at which a coordinate passes one of the knots.
void AddCrossings(const std::function<double(double)>& along, double from, double to, const std::vector<double>& knots,
                  std::vector<double>& found) {
  double start = from, atStart = along(from);
  for (int k = 1; k <= kCrossingSamples; ++k) {
    const double end = std::lerp(from, to, double(k) / kCrossingSamples), atEnd = along(end);
    for (const double knot : knots) {
      // A value equal to the knot counts as above it, so a sample that hits the knot is taken
      // once. With samples 0.4, 0.5 and 0.6 and knot 0.5 only the first pair differs.
      if ((atStart < knot) == (atEnd < knot)) continue;
      found.push_back(FindCrossing(along, knot, start, atStart, end, atEnd));
    }
    start = end;
    atStart = atEnd;
  }
}

// Distance in whole turns that brings a value into the limits.
double GetTurnsInto(const VyrSurface& surface, int direction, double value, double period) {
  const VyrSurParam middle = surface.GetMaxLimits().GetParam(0.5, 0.5);
  const double off = (direction == 1 ? middle.GetU() : middle.GetV()) - value;
  // Either side of the seam is inside.
  const bool isInside = std::abs(off) <= period / 2 + surface.GetTolerance().GetParametricTolerance();
  // With period 360, limits from 0 to 360 and value 400 the offset from the middle is -220, which
  // rounds to one turn back and gives -360. The value 360 itself stays, as it is just half a
  // period away. A period of 0 means no turns.
  return period > 0 && !isInside ? period * std::round(off / period) : 0.0;
}

// What only rounding keeps off a bound of the surface lies on it: callers tell seams and poles by equality.
VyrSurParam GetPlace(const VyrSurface& surface, const VyrMathPoint2D& uv) {
  constexpr double kRounding = 8 * std::numeric_limits<double>::epsilon();
  const auto snap = [](double value, double low, double high) {
    // Just the nearer bound is tried. The allowance grows with the size of the bound, so a bound
    // of 0 is met by an exact zero alone.
    const double bound = value - low < high - value ? low : high;
    return std::abs(value - bound) <= kRounding * std::abs(bound) ? bound : value;
  };
  double lowU, lowV, highU, highV;
  surface.GetMaxLimits().GetExtremities(lowU, lowV, highU, highV);
  return {snap(uv.GetX(), lowU, highU), snap(uv.GetY(), lowV, highV), &surface};
}

}  // namespace

VyrPCurve::VyrPCurve(VyrGeoFactory* factory, VyrSurface* surface) : VyrCurve(factory), surface_(surface) {
  AddUse(surface_);
}

VyrSurParam VyrPCurve::EvalSurParam(const VyrCrvParam& at) const {
  VyrPCrvEvalLocal local;
  EvalUVAt(ReadParam(at), 0, local);
  return GetPlace(*surface_, local.uv);
}

void VyrPCurve::EvalUV(const VyrCrvParam& at, VyrCrvEvalCommand command, VyrSurParam& uv, VyrMathVector2D* d1,
                       VyrMathVector2D* d2, VyrMathVector2D* d3) const {
  // The commands not named here, the first derivative among them, need order 1.
  const int order = command == VyrCrvEvalCommand::EvalPoint                  ? 0
                    : command == VyrCrvEvalCommand::EvalUpToThirdDerivative  ? 3
                    : command == VyrCrvEvalCommand::EvalUpToSecondDerivative ? 2
                                                                             : 1;
  VyrPCrvEvalLocal local;
  EvalUVAt(ReadParam(at), order, local);
  // When the first derivative alone is asked for, uv keeps what the caller had in it.
  if (command != VyrCrvEvalCommand::EvalFirstDerivative) uv = GetPlace(*surface_, local.uv);
  if (order > 0 && d1) *d1 = local.d1;
  if (order > 1 && d2) *d2 = local.d2;
  if (order > 2 && d3) *d3 = local.d3;
}

// The chain rule through the surface.
void VyrPCurve::EvalAt(double t, int order, VyrCrvEvalLocal& result) const {
  VyrPCrvEvalLocal local;
  EvalUVAt(t, order, local);
  VyrSurDerivatives s;
  // The surface is evaluated at the raw place, without the snapping to bounds that EvalSurParam
  // does.
  surface_->EvalAt(local.uv.GetX(), local.uv.GetY(), order, s);
  result.point = s.GetPoint();
  if (order < 1) return;
  const double u1 = local.d1.GetX(), v1 = local.d1.GetY();
  result.d1 = s(1, 0) * u1 + s(0, 1) * v1;
  // An exact zero lets callers recognise the standstill without a tolerance of their own.
  if (result.d1.SquareNorm() < kStandstill * kStandstill) result.d1 = {};
  if (order < 2) return;
  const double u2 = local.d2.GetX(), v2 = local.d2.GetY();
  // Differentiating the first derivative once more gives the squares and the mixed term of the
  // speed, and then the bend of the curve itself. On a straight p-curve u2 and v2 are zero and the
  // last two terms vanish.
  result.d2 = s(2, 0) * (u1 * u1) + s(1, 1) * (2 * u1 * v1) + s(0, 2) * (v1 * v1) + s(1, 0) * u2 + s(0, 1) * v2;
  if (order < 3) return;
  const double u3 = local.d3.GetX(), v3 = local.d3.GetY();
  result.d3 = s(3, 0) * (u1 * u1 * u1) + s(2, 1) * (3 * u1 * u1 * v1) + s(1, 2) * (3 * u1 * v1 * v1) +
              s(0, 3) * (v1 * v1 * v1) + s(2, 0) * (3 * u1 * u2) + s(1, 1) * (3 * (u1 * v2 + u2 * v1)) +
              s(0, 2) * (3 * v1 * v2) + s(1, 0) * u3 + s(0, 1) * v3;
}

VyrSurLimits VyrPCurve::GetParamBox(const VyrCrvLimits* limits) const {
  double low = low_, high = high_;
  if (limits) {
    // Without limits the box covers the whole present range; limits in another state have no ends
    // to read and are refused.
    if (limits->GetState() != 0) throw VyrKroInputError("CurveInLimitsState");
    low = ReadParam(limits->GetLow());
    high = ReadParam(limits->GetHigh());
  }
  return GetPieceBox(low, high);
}

int VyrPCurve::GetArc(const VyrCrvParam& at) const {
  std::vector<double> knots;
  GetKnots(low_, high_, knots);
  // A parameter on a knot belongs to the piece that begins there. With inner knots 2 and 5,
  // parameter 1 is in piece 1, 2 in piece 2 and 6 in piece 3.
  return 1 + static_cast<int>(std::upper_bound(knots.begin(), knots.end(), ReadParam(at)) - knots.begin());
}

VyrSurLimits VyrPCurve::GetArcBox(int arc) const {
  const std::vector<double> knots = VyrGetKnots(*this, low_, high_);
  // The list holds both ends as well as the inner knots, so there is one piece less than there are
  // entries.
  if (arc < 1 || arc >= static_cast<int>(knots.size())) throw VyrKroInputError("PCurveInArc");
  return GetPieceBox(knots[arc - 1], knots[arc]);
}

int VyrPCurve::GetParamAt(const VyrSurParam& uv, VyrCrvParam& param) const {
  // The curve is laid into the plane z = 0, so that the search for the nearest point in space also
  // serves the parameter plane.
  const VyrCurveEvaluator flat = [this](double t, int order, VyrCrvEvalLocal& result) {
    VyrPCrvEvalLocal local;
    EvalUVAt(t, order, local);
    result.point = {local.uv.GetX(), local.uv.GetY(), 0};
    result.d1 = {local.d1.GetX(), local.d1.GetY(), 0};
    result.d2 = {local.d2.GetX(), local.d2.GetY(), 0};
  };
  const VyrMathPoint place(uv.GetU(), uv.GetV(), 0);
  const double nearest = VyrFindNearest(flat, place, VyrGetKnots(*this, low_, high_));
  VyrCrvEvalLocal at;
  flat(nearest, 0, at);
  // The distance is one in parameters, not in space. Written as a negation, the test also turns
  // away a distance that is not a number, and param stays untouched.
  if (!(at.point.DistanceTo(place) <= GetTolerance().GetResolution())) return 0;
  param = VyrCrvParam(nearest, this);
  return 1;
}

VyrIsoParameter VyrPCurve::GetIsoParameter() const {
  double lowU, lowV, highU, highV;
  GetPieceBox(low_, high_).GetExtremities(lowU, lowV, highU, highV);
  const double precision = GetTolerance().GetRelativePrecision();
  // U is asked first, so a curve that stays in one place in both directions counts as constant in
  // U.
  if (highU - lowU <= precision * (1 + std::abs(lowU))) return VyrIsoU;
  return highV - lowV <= precision * (1 + std::abs(lowV)) ? VyrIsoV : VyrIsoNone;
}

int VyrPCurve::GetImageOn(VyrSurface* target, const VyrCrvParam& p1, const VyrCrvParam& p2, VyrPCurve*& image,
                          VyrCrvParam& q1, VyrCrvParam& q2) const {
  const double t1 = ReadParam(p1), t2 = ReadParam(p2);
  VyrMathTransformation2D map;
  // Parameters can be carried over only inside one factory and between surfaces that are the same
  // place in space. On this and every later return of 1 the output arguments are left alone.
  if (!GetFactory() || !VyrIsIn(GetFactory(), target) || !surface_->IsSameSurface(target, nullptr, &map)) return 1;
  // Of a closed target the turn that holds the piece.
  VyrPCrvEvalLocal middle;
  // The middle decides the turn because an end may lie on the seam, where two turns fit equally
  // well.
  EvalUVAt((t1 + t2) / 2, 0, middle);
  const VyrMathPoint2D place = map * middle.uv;
  // The images of the origin and of both unit steps describe the map completely, as it is affine.
  const VyrMathPoint2D origin = map * VyrMathPoint2D(), u = map * VyrMathPoint2D(1, 0) - origin,
                       v = map * VyrMathPoint2D(0, 1) - origin;
  // Also a target that is open may have been made of what lies on both sides of this one's seam.
  const VyrMathVector2D turnU = u * surface_->GetPeriod(1), turnV = v * surface_->GetPeriod(2);
  // If this surface closes after 360 in U and the target is open, the target's own period gives
  // nothing, but the mapped turn still supplies 360.
  const double periodU = std::max({target->GetPeriod(1), std::abs(turnU.GetX()), std::abs(turnV.GetX())}),
               periodV = std::max({target->GetPeriod(2), std::abs(turnU.GetY()), std::abs(turnV.GetY())});
  const VyrMathVector2D shift(GetTurnsInto(*target, 1, place.GetX(), periodU),
                              GetTurnsInto(*target, 2, place.GetY(), periodV));
  // The images of the unit steps are the columns: a quarter turn sends u to (0, 1) and v to (-1,
  // 0), which makes 0, -1, 1, 0.
  const double matrix[4] = {u.GetX(), v.GetX(), u.GetY(), v.GetY()};
  double scale = 1;
  VyrPCurve* const made = CreateMapped(GetFactory(), target, {matrix, origin + shift}, scale);
  if (!made) return 1;
  const VyrCrvParam start(t1 * scale, made), end(t2 * scale, made);
  const VyrCrvLimits piece(start, end);
  // Sections leave the border of their surface by rounding, and the boxes of splines are somewhat wide.
  const double rounding = GetTolerance().GetResolution() / 10;
  // The map may be exact and the piece still lie outside the target's present limits, so the new
  // curve is measured before it is given out. The box is taken over the piece alone, since the
  // whole curve may reach further.
  if (!target->GetLimits().IsContaining(made->GetParamBox(&piece), rounding)) {
    GetFactory()->Remove(made, 0);  // the target stays, also when nothing else uses it yet
    return 1;
  }
  made->SetLimits(piece);
  image = made;
  q1 = start;
  q2 = end;
  return 0;
}

void VyrPCurve::GetBreaks(double low, double high, std::vector<double>& breaks) const {
  const std::vector<double> own = VyrGetKnots(*this, low, high);
  std::vector<double> found = own;
  const VyrSurLimits box = GetPieceBox(low, high);
  for (const int direction : {1, 2}) {
    const bool isU = direction == 1;
    std::vector<double> knots;
    surface_->GetBreaks(direction, isU ? box.GetLow().GetU() : box.GetLow().GetV(),
                        isU ? box.GetHigh().GetU() : box.GetHigh().GetV(), knots);
    if (knots.empty()) continue;
    const auto along = [&](double t) {
      VyrPCrvEvalLocal local;
      EvalUVAt(t, 0, local);
      return isU ? local.uv.GetX() : local.uv.GetY();
    };
    // Each stretch between own knots is smooth, as the sampling in AddCrossings expects.
    for (std::size_t i = 1; i < own.size(); ++i) AddCrossings(along, own[i - 1], own[i], knots, found);
  }
  std::sort(found.begin(), found.end());
  const double tolerance = GetTolerance().GetParametricTolerance();
  for (const double t : found) {
    // Sorting has brought near doubles together, so comparing with the last accepted break is
    // enough. From 0 to 10 with tolerance 0.001, the places 0, 4, 4.0005 and 10 leave 4 alone.
    // Entries already in the list take part in the comparison.
    if (t > low + tolerance && t < high - tolerance && (breaks.empty() || t > breaks.back() + tolerance)) {
      breaks.push_back(t);
    }
  }
}

void VyrPCurve::GetChildren(VyrListPtrVyrGeometry& children, int) const {
  children.Append(surface_);
}

// The surface over the parameter boxes of short parts. Along an iso-parametric line one part is as good as many.
void VyrPCurve::AddPieceTo(VyrMathBox& box, double low, double high) const {
  // A straight segment lies in any box that holds both its ends.
  if (IsStraight()) {
    for (const double end : {low, high}) {
      VyrCrvEvalLocal at;
      EvalAt(end, 0, at);
      box.AddInside(at.point);
    }
    return;
  }
  std::vector<double> knots = VyrGetKnots(*this, low, high);
  // A list of one place would leave no piece and a divisor of zero in the count of parts.
  if (knots.size() == 1) knots.push_back(high);
  const int arcs = static_cast<int>(knots.size()) - 1;
  // The division rounds up, so at least kBoxParts boxes share out over the pieces: 3 pieces get 3
  // parts each, 10 pieces get 1 each. Shorter parts have smaller parameter boxes and fit the curve
  // more closely.
  const int parts = GetIsoParameter() != VyrIsoNone ? 1 : (kBoxParts + arcs - 1) / arcs;
  for (int i = 0; i < arcs * parts; ++i) {
    const double from = knots[i / parts], to = knots[i / parts + 1];
    const VyrSurLimits part =
        GetPieceBox(std::lerp(from, to, double(i % parts) / parts), std::lerp(from, to, double(i % parts + 1) / parts));
    VyrMathBox piece;
    // A part for which the surface gives no box adds nothing.
    if (surface_->GetBoundingBox(piece, &part)) box.AddInside(piece);
  }
}
