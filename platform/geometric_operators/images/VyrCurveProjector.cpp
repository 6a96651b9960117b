#include "VyrCurveProjector.h"

#include <algorithm>
#include <cmath>

#include "VyrError.h"
#include "VyrGeoSearch.h"
#include "VyrGeoViews.h"
#include "VyrMathAxis.h"
#include "VyrMathConstants.h"
#include "VyrSurSurEquations.h"
#include "VyrThroughPoles.h"

namespace {

// Places between two breaks at which images are sought.
constexpr int kSamples = 16;
// Over a patch that turns less, each place of the curve has one image.
constexpr double kSingleImage = 0.5;
// Parts of the resolution by which a curve may pass beside the outline where its images on both sides of it are one.
constexpr double kOneImage = 1e-4;
// A patch that turns less, and is seen from its edge somewhere, has no images of any length.
constexpr double kEdgeOn = 0.01;
// A patch that turns less, and leaves the direction by no more than this sine, has an image all along of a short part.
constexpr double kNearlyPlane = 0.1, kAlong = 0.05;
// One that leaves it by no more than this is seen from its edge: directions are told with some digits only.
constexpr double kNearlyAlong = 1e-5;
constexpr std::size_t kMostPairs = 5000;

}  // namespace

// Where the way from the curve's point to the surface's is square to the surface, or runs along the direction.
class VyrCurveProjector::Equations : public VyrTracedEquations {
public:
  Equations(const VyrGeoView& curve, const VyrGeoView& surface, const VyrMathDirection* direction)
      : VyrTracedEquations(3), curve_(curve), surface_(surface), isAlong_(direction != nullptr) {
    if (!direction) return;
    along_ = *direction;
    const VyrMathAxis frame = VyrMathAxis::FromNormal(VyrMathO, *direction);
    across_[0] = frame.GetFirstDirection();
    across_[1] = frame.GetSecondDirection();
  }

  bool IsAlong() const { return isAlong_; }
  const VyrMathVector& GetDirection() const { return along_; }
  void SetBound(double bound) { bound_ = bound; }
  // Only feet on this side of the centre count, 0 for all: near it a step could leap to the other ones.
  void SetSide(const Centre& centre, int side) {
    centre_ = centre;
    side_ = side;
  }
  double GetDistance(const double* x) const {
    VyrGeoJet c, s;
    curve_.Eval(x, 0, c);
    VyrEvalTurned(surface_, x + 1, 0, s);
    return c.point.DistanceTo(s.point);
  }

  bool EvalMotion(const double* x, double* values, double* derivatives, Motion& motion) const override {
    VyrGeoJet c, s;
    curve_.Eval(x, 1, c);
    VyrEvalTurned(surface_, x + 1, isAlong_ ? 1 : 2, s);
    const VyrMathVector way = s.point - c.point;
    if (GetHeight(way, s) > bound_) return false;
    if (side_ != 0 && centre_.GetWayTo(s.point) * centre_.GetWayTo(c.point) * side_ < 0) return false;
    for (int k = 0; k < 2; ++k) {
      // The values are lengths, also beside a pole, where one parameter hardly moves the point.
      VyrMathVector square = isAlong_ ? across_[k] : s.d[k];
      const double speed = square.Normalize();
      values[k] = way * square;
      derivatives[3 * k] = -(c.d[0] * square);
      const VyrMathVector rest = isAlong_ || speed == 0 ? VyrMathVector() : (way - square * values[k]) / speed;
      for (int j = 0; j < 2; ++j) derivatives[3 * k + 1 + j] = s.d[j] * square + rest * s.dd[j + k];
    }
    motion.point = s.point;
    motion.d[0] = VyrMathVector();
    motion.d[1] = s.d[0];
    motion.d[2] = s.d[1];
    return true;
  }

private:
  // Distance without what is still missing sideways on the way to the foot.
  double GetHeight(const VyrMathVector& way, const VyrGeoJet& s) const {
    if (bound_ >= VyrMathInfinite) return 0;
    if (isAlong_) return std::abs(way * along_);
    VyrMathVector normal = s.d[0] ^ s.d[1];
    return normal.Normalize() == 0 ? way.Norm() : std::abs(way * normal);
  }

  const VyrGeoView &curve_, &surface_;
  bool isAlong_;
  VyrMathVector along_, across_[2];
  double bound_ = VyrMathInfinite;
  Centre centre_;
  int side_ = 0;
};

// The places at which the surface is seen from its edge along the direction, each next to the curve's point as one
// looks that way.
class VyrCurveProjector::Outline : public VyrTracedEquations {
public:
  Outline(const VyrGeoView& curve, const VyrGeoView& surface, const VyrMathVector& direction, double size)
      : VyrTracedEquations(3), curve_(curve), surface_(surface), direction_(direction), size_(size) {}

  bool EvalMotion(const double* x, double* values, double* derivatives, Motion& motion) const override {
    VyrGeoJet c, s;
    curve_.Eval(x, 1, c);
    VyrEvalTurned(surface_, x + 1, 2, s);
    VyrMathVector normal = s.d[0] ^ s.d[1];
    const double area = normal.Normalize();
    if (area == 0) return false;
    const VyrMathVector way = s.point - c.point, along = normal ^ direction_;
    values[0] = way * along;
    values[1] = normal * direction_ * size_;
    derivatives[0] = -(c.d[0] * along);
    derivatives[3] = 0;
    for (int k = 0; k < 2; ++k) {
      VyrMathVector turn = ((s.dd[k] ^ s.d[1]) + (s.d[0] ^ s.dd[k + 1])) / area;
      turn = turn - normal * (turn * normal);
      derivatives[1 + k] = s.d[k] * along + way * (turn ^ direction_);
      derivatives[4 + k] = turn * direction_ * size_;
    }
    motion.point = s.point;
    motion.d[0] = VyrMathVector();
    motion.d[1] = s.d[0];
    motion.d[2] = s.d[1];
    return true;
  }
  bool IsOn(const VyrTraceNode& node, double room) const {
    double values[2], derivatives[6];
    return Eval(node.x, values, derivatives) && std::abs(values[1]) < room;
  }
  // 1 on the side of the surface that looks along the direction, -1 on the other one, 0 within the room at the outline.
  int GetSide(const VyrTraceNode& node, double room) const {
    double values[2], derivatives[6];
    if (!Eval(node.x, values, derivatives) || std::abs(values[1]) < room) return 0;
    return values[1] > 0 ? 1 : -1;
  }
  // 0 on the outline, and of the same sign all over one side of the surface.
  double GetSlant(const VyrTraceNode& node) const {
    double values[2] = {}, derivatives[6];
    Eval(node.x, values, derivatives);
    return values[1];
  }
  // How far the curve passes beside the outline.
  double GetDistance(const VyrTraceNode& node) const {
    VyrGeoJet c;
    curve_.Eval(node.x, 0, c);
    return ((node.point - c.point) ^ direction_).Norm();
  }

private:
  const VyrGeoView &curve_, &surface_;
  VyrMathVector direction_;
  double size_;  // makes a length of an angle
};

VyrCurveProjector::VyrCurveProjector(std::shared_ptr<const VyrGeoView> curve, std::shared_ptr<const VyrGeoView> surface,
                                     double resolution, const VyrMathDirection* direction, double bound, bool isLayDown)
    : surface_(std::move(surface)),
      tree_(surface_),
      curve_(VyrLeadThroughPoles(std::move(curve), tree_, direction, bound, resolution)),
      curveTree_(curve_),
      resolution_(resolution),
      bound_(bound),
      isLayDown_(isLayDown),
      equations_(std::make_unique<Equations>(*curve_, *surface_, direction)) {}

VyrCurveProjector::~VyrCurveProjector() = default;

// Where a curve crosses an axis, the images go straight on: no side is theirs all along.
void VyrCurveProjector::SetCentre(const Centre& centre) {
  VyrGeoPlace place;
  const bool isAxis = centre.axis.Norm() > 0;
  if (isAxis && FindInmost(centre, place) && place.onA.DistanceTo(place.onB) < resolution_ / 100) return;
  centre_ = centre;
}

bool VyrCurveProjector::FindInmost(const Centre& centre, VyrGeoPlace& place) {
  const VyrPiece& whole = curveTree_[VyrPieceTree::kWhole];
  const double middle = (whole.middle.point - centre.origin) * centre.axis, reach = whole.GetDiagonal() + resolution_;
  VyrPieceTree inside(centre.axis.Norm() > 0 ? VyrMakeView(centre.origin, centre.axis, middle - reach, middle + reach)
                                             : VyrMakeView(centre.origin));
  return VyrFindNearest(inside, curveTree_, VyrMathInfinite, place);
}

void VyrCurveProjector::Run() {
  images_.clear();
  points_.clear();
  traces_.clear();
  touches_.clear();
  equations_->SetBound(bound_);
  if (!MayHaveImage(curveTree_[VyrPieceTree::kWhole], tree_[VyrPieceTree::kWhole], 0)) return;
  const double size =
      std::min(curveTree_[VyrPieceTree::kWhole].GetDiagonal(), tree_[VyrPieceTree::kWhole].GetDiagonal());

  std::vector<VyrTraceAxis> axes = VyrGetAxes({curve_.get(), surface_.get()});
  axes[0].period = 0;  // a closed curve has two ends here
  const double longestStep = std::max(size / 8, 10 * resolution_);
  tracer_ = std::make_unique<VyrTracer>(*equations_, axes, resolution_, longestStep);
  if (equations_->IsAlong()) {
    outline_ = std::make_unique<Outline>(*curve_, *surface_, equations_->GetDirection(), size);
    outlineTracer_ = std::make_unique<VyrTracer>(*outline_, axes, resolution_, longestStep);
  }
  Sample();
  FindMissed();
}

void VyrCurveProjector::Sample() {
  std::vector<double> places = curve_->GetBreaks(0);
  places.insert(places.begin(), curve_->GetRange().low[0]);
  places.push_back(curve_->GetRange().high[0]);
  for (std::size_t k = 0; k + 1 < places.size(); ++k) {
    // From the inside out: an image of the whole curve is then found at once, away from its ends.
    for (int i = 0; i <= kSamples; ++i) {
      const int step = i % 2 == 0 ? kSamples / 2 + i / 2 : kSamples / 2 - (i + 1) / 2;
      Sample(std::lerp(places[k], places[k + 1], double(step) / kSamples));
    }
  }
  // Of the far side of a round surface only a short part may lie within the bound.
  const bool mayEndBehindCentre = centre_ && !isLayDown_ && bound_ < VyrMathInfinite;
  if (VyrGeoPlace inmost; mayEndBehindCentre && FindInmost(*centre_, inmost)) Sample(inmost.b[0]);
}

void VyrCurveProjector::Sample(double t) {
  std::vector<VyrTraceNode> feet;
  FindFeet(t, feet);
  // Beside a touch both feet are found as one.
  if (VyrTraceNode own; !touches_.empty() && FindOnSurface(t, own)) feet.push_back(own);
  for (const VyrTraceNode& foot : feet) {
    // On the outline itself the equations say anything about the way.
    const bool isOnOutline = outline_ && outline_->GetSide(foot, resolution_) == 0;
    if (isOnOutline && !IsKnown(foot)) TraceOutline(foot, kOneImage * resolution_);
    if (!IsKnown(foot)) Trace(foot);
    if (outline_ && !IsKnown(foot)) TraceOutline(foot, resolution_);
  }
}

// Images over a short part of the curve lie between the samples. Larger pieces come first, so that what is left out
// where feet have no end, as from the axis of a cylinder, is the smallest.
void VyrCurveProjector::FindMissed() {
  if (std::any_of(points_.begin(), points_.end(), [](const Point& point) { return point.isWholeCurve; })) return;
  const double shortest = 4 * resolution_;
  std::vector<std::pair<int, int>> open{{VyrPieceTree::kWhole, VyrPieceTree::kWhole}};
  for (std::size_t k = 0; k < open.size() && k < kMostPairs; ++k) {
    const auto [i, j] = open[k];
    const VyrPiece &part = curveTree_[i], &patch = tree_[j];
    const bool isFlat = part.smooth && patch.smooth && patch.turn < kSingleImage;
    if (isFlat && RunsAlongDirection(patch, kNearlyAlong)) continue;
    // A bound may end the image anywhere on the patch.
    const bool isAlongWay =
        isFlat && bound_ >= VyrMathInfinite && patch.turn < kNearlyPlane && RunsAlongDirection(patch, kAlong);
    if (part.GetDiagonal() < (isAlongWay ? resolution_ : shortest) || patch.GetDiagonal() < shortest ||
        !MayHaveImage(part, patch, 3 * resolution_)) {
      continue;
    }
    if (isFlat) {
      double from = 0, to = 0;
      if (!IsTraced(part.range.Middle(0), patch, from, to)) StartIn(part, patch);
      if (IsTraced(part.range.Middle(0), patch, from, to) && from <= part.range.low[0] && to >= part.range.high[0]) {
        continue;
      }
    }
    // Halves of such a patch would tell no more.
    const int halved = isAlongWay ? curveTree_.Split(i) : VyrSplitPair(curveTree_, i, tree_, j);
    if (halved == 1) {
      open.push_back({part.firstHalf, j});
      open.push_back({part.secondHalf, j});
    } else if (halved == 2) {
      open.push_back({i, patch.firstHalf});
      open.push_back({i, patch.secondHalf});
    }
  }
}

bool VyrCurveProjector::RunsAlongDirection(const VyrPiece& patch, double sine) const {
  if (!equations_->IsAlong()) return false;
  const VyrMathVector& way = equations_->GetDirection();
  VyrMathVector normal = patch.middle.d[0] ^ patch.middle.d[1];
  if (patch.turn < VyrMathh2 && normal.Normalize() > 0) return std::abs(normal * way) <= sine;
  const auto isAlong = [&](int k) {
    const double size = patch.range.Size(k), bend = patch.bounds.dd[2 * k] * size * size;
    // The lines beside the middle one may lie askew to it.
    const double twist = patch.bounds.dd[1] * size * patch.range.Size(1 - k) / 2;
    const VyrMathVector side = patch.middle.d[k] * size;
    return bend < resolution_ / 10 && (side ^ way).Norm() + twist <= sine * side.Norm();
  };
  return isAlong(0) || isAlong(1);
}

// Looks along the direction, or along the normal of the patch, which turns a little. What lies within the margin
// of the limits counts for nothing.
bool VyrCurveProjector::MayHaveImage(const VyrPiece& part, const VyrPiece& patch, double margin) const {
  // What lies exactly at a bound is to stay, however far that is.
  const double inner = bound_ - std::min(bound_ * VyrMathh2, resolution_ / 200);
  if (bound_ < VyrMathInfinite && VyrAreApart(part, patch, inner)) return false;
  if (!part.smooth || !patch.smooth) return true;
  VyrMathPoint centre = patch.middle.point;
  VyrMathVector sides[3] = {{}, {}, part.middle.d[0] * (part.range.Size(0) / 2)};
  for (int k = 0; k < 2; ++k) {
    const VyrMathVector& d = patch.middle.d[k];
    const double speed = d.Norm();
    double low = -patch.range.Size(k) / 2, high = -low;
    if (!surface_->IsWholeTurn(k) && speed > 0) {
      if (patch.range.low[k] <= surface_->GetRange().low[k]) low += margin / speed;
      if (patch.range.high[k] >= surface_->GetRange().high[k]) high -= margin / speed;
    }
    if (low >= high) return false;
    centre = centre + d * (0.5 * (low + high));
    sides[k] = d * (0.5 * (high - low));
  }
  const VyrMathVector between = part.middle.point - centre;
  VyrMathVector way = equations_->IsAlong() ? equations_->GetDirection() : sides[0] ^ sides[1];
  if (way.Normalize() == 0) return true;
  if (equations_->IsAlong() && patch.turn < kEdgeOn) {
    VyrMathVector normal = sides[0] ^ sides[1];
    if (normal.Normalize() > 0 && std::abs(normal * way) <= patch.turn + VyrMathh2) return false;
  }
  double slack = part.spread + patch.spread;
  if (!equations_->IsAlong()) {
    double farthest = between.Norm() + slack;
    for (const VyrMathVector& side : sides) farthest += side.Norm();
    farthest = std::min(farthest, bound_);
    // Each tangent by itself tells as well: along the axis of a round surface it never turns.
    const auto isSquareSomewhere = [&](int k) {
      const VyrMathVector& tangent = patch.middle.d[k];
      const double change =
          patch.bounds.dd[k] * patch.range.Size(0) / 2 + patch.bounds.dd[k + 1] * patch.range.Size(1) / 2;
      double reach = slack * tangent.Norm() + farthest * change;
      for (const VyrMathVector& side : sides) reach += std::abs(side * tangent);
      return std::abs(between * tangent) <= reach;
    };
    if (!isSquareSomewhere(0) || !isSquareSomewhere(1)) return false;
    slack += farthest * (patch.turn < VyrPIBY2 ? std::sin(patch.turn) : 1);
  }
  return std::all_of(sides, sides + 3, [&](const VyrMathVector& side) {
    VyrMathVector across = way ^ side;
    // Of one that points that way rounding would tell any direction.
    if (across.Normalize() <= VyrMathh2 * side.Norm()) return true;
    double reach = slack;
    for (const VyrMathVector& other : sides) reach += std::abs(other * across);
    return std::abs(between * across) <= reach;
  });
}

bool VyrCurveProjector::IsTraced(double t, const VyrPiece& patch, double& from, double& to) const {
  for (const std::vector<VyrTraceNode>& nodes : traces_) {
    if (t < nodes.front().x[0] || t > nodes.back().x[0]) continue;
    const auto next = std::lower_bound(nodes.begin() + 1, nodes.end() - 1, t,
                                       [](const VyrTraceNode& node, double at) { return node.x[0] < at; });
    const VyrTraceNode& last = *(next - 1);
    VyrTraceNode place = last;
    if (next->x[0] > last.x[0]) VyrInterpolate(last, *next, (t - last.x[0]) / (next->x[0] - last.x[0]), place);
    if (!patch.box.IsContaining(place.point, patch.GetDiagonal() / 4 + resolution_)) continue;
    from = nodes.front().x[0];
    to = nodes.back().x[0];
    return true;
  }
  return false;
}

void VyrCurveProjector::StartIn(const VyrPiece& part, const VyrPiece& patch) {
  VyrTraceNode foot;
  const double t = part.range.Middle(0);
  const double low[3] = {t, patch.range.low[0], patch.range.low[1]};
  const double high[3] = {t, patch.range.high[0], patch.range.high[1]};
  for (int k = 0; k < 3; ++k) foot.x[k] = 0.5 * (low[k] + high[k]);
  const VyrRefinement refined = VyrRefine(*equations_, foot.x, low, high);
  if (!refined.converged || refined.residual > resolution_ / 1000) return;
  foot.point = surface_->EvalPoint(foot.x + 1);
  if (!IsKnown(foot)) Trace(foot);
}

void VyrCurveProjector::FindFeet(double t, std::vector<VyrTraceNode>& feet) {
  VyrGeoJet at;
  curve_->Eval(&t, 0, at);
  std::vector<VyrGeoPlace> places;
  std::vector<VyrGeoStretch> stretches;
  try {
    if (equations_->IsAlong()) {
      // The part of the line that may meet the surface.
      const VyrMathVector& way = equations_->GetDirection();
      VyrMathPoint corners[8];
      if (!tree_[VyrPieceTree::kWhole].box.GetExtremities(corners)) return;
      double nearest = VyrMathInfinite, farthest = -VyrMathInfinite;
      for (const VyrMathPoint& corner : corners) {
        nearest = std::min(nearest, (corner - at.point) * way);
        farthest = std::max(farthest, (corner - at.point) * way);
      }
      nearest = std::max(nearest, -bound_) - resolution_;
      farthest = std::min(farthest, bound_) + resolution_;
      if (nearest >= farthest) return;
      VyrPieceTree line(VyrMakeView(at.point, way, nearest, farthest));
      VyrFindCommon(line, tree_, resolution_, resolution_, places, stretches);
      for (const VyrGeoStretch& stretch : stretches) AddFeetAlong(t, stretch, feet);
    } else if (centre_) {
      FindFeetAcross(at.point, places);
    } else {
      VyrPieceTree point(VyrMakeView(at.point));
      VyrFindFeet(point, tree_, bound_, VyrFeetKind::All, resolution_, places, stretches);
    }
  } catch (const VyrError&) {
    return;  // feet without end, as from the axis of a cylinder: the others tell
  }
  for (const VyrGeoPlace& place : places) {
    VyrTraceNode foot;
    foot.x[0] = t;
    foot.x[1] = place.b[0];
    foot.x[2] = place.b[1];
    foot.point = place.onB;
    feet.push_back(foot);
  }
}

// Beside an outline the line runs along the surface within the resolution, and still goes in and comes out at a place.
void VyrCurveProjector::AddFeetAlong(double t, const VyrGeoStretch& stretch, std::vector<VyrTraceNode>& feet) const {
  const VyrGeoRange& range = surface_->GetRange();
  const double low[3] = {t, range.low[0], range.low[1]}, high[3] = {t, range.high[0], range.high[1]};
  for (const VyrGeoPlace* const near : {&stretch.start, &stretch.end}) {
    VyrTraceNode foot;
    foot.x[0] = t;
    foot.x[1] = near->b[0];
    foot.x[2] = near->b[1];
    const VyrRefinement refined = VyrRefine(*equations_, foot.x, low, high);
    if (!refined.converged || refined.residual > resolution_ / 1000) continue;
    foot.point = surface_->EvalPoint(foot.x + 1);
    if (outline_->GetSide(foot, resolution_) != 0) feet.push_back(foot);
  }
}

void VyrCurveProjector::FindFeetAcross(const VyrMathPoint& from, std::vector<VyrGeoPlace>& places) {
  VyrMathVector way = centre_->GetWayTo(from);
  const double height = way.Normalize();
  if (height < VyrMathh2) return;
  const double radius = centre_->GetWayTo(tree_[VyrPieceTree::kWhole].middle.point).Norm();
  for (const double side : {radius, -radius}) {
    const VyrMathPoint at = from + way * (side - height);
    VyrPieceTree foot(VyrMakeView(at));
    VyrGeoPlace place;
    if (from.DistanceTo(at) <= bound_ && VyrFindNearest(foot, tree_, resolution_ / 100, place)) places.push_back(place);
  }
}

bool VyrCurveProjector::IsBeforeCentre(const VyrTraceNode& foot) const {
  return centre_->GetWayTo(foot.point) * centre_->GetWayTo(curve_->EvalPoint(foot.x)) > 0;
}

bool VyrCurveProjector::IsKnown(const VyrTraceNode& foot) const {
  for (const Point& point : points_) {
    if (point.at.point.DistanceTo(foot.point) < 2 * resolution_) return true;
  }
  for (const Image& image : images_) {
    if (foot.x[0] < image.nodes.front().x[0] - resolution_ || foot.x[0] > image.nodes.back().x[0] + resolution_) {
      continue;
    }
    // Each place has one foot on either side of the centre.
    if (centre_ && IsBeforeCentre(foot) == IsBeforeCentre(image.nodes[image.nodes.size() / 2])) return true;
    if (centre_) continue;
    const auto getParameter = [](const VyrTraceNode& node) { return node.x[0]; };
    auto next = image.nodes.begin() + 1;
    if (image.rises) {
      next = std::ranges::lower_bound(next, image.nodes.end(), foot.x[0] - resolution_, {}, getParameter);
    }
    for (; next != image.nodes.end(); ++next) {
      const bool isAhead = (next - 1)->x[0] - resolution_ > foot.x[0];
      if (isAhead && image.rises) break;
      VyrTraceNode end;
      if (!isAhead && foot.x[0] <= next->x[0] + resolution_ && tracer_->Passes(*(next - 1), *next, foot, end)) {
        return true;
      }
    }
  }
  return false;
}

void VyrCurveProjector::Trace(const VyrTraceNode& foot) {
  VyrTraceNode start = foot;
  const bool moves = tracer_->SetTangent(start);
  // An image shorter than the resolution is a point. Far from the origin rounding moves one that stands still.
  const bool hardlyMoves = !moves || std::abs(start.dx[0]) * resolution_ > curve_->GetRange().Size(0);
  if (hardlyMoves && IsImageOfWholeCurve(foot)) {
    points_.push_back({foot, true});
  } else if (moves) {
    std::vector<VyrTraceNode> nodes;
    if (centre_) equations_->SetSide(*centre_, IsBeforeCentre(foot) ? 1 : -1);
    tracer_->TraceBothWays(start, nodes);
    if (centre_) equations_->SetSide(*centre_, 0);
    if (StopWhereTouching(nodes)) return Trace(foot);
    CutWhereTurning(std::move(nodes));
  }
}

bool VyrCurveProjector::IsImageOfWholeCurve(const VyrTraceNode& foot) const {
  for (const double t : {curve_->GetRange().low[0], curve_->GetRange().Middle(0), curve_->GetRange().high[0]}) {
    const double at[3] = {t, foot.x[1], foot.x[2]};
    double values[2], derivatives[6];
    if (!equations_->Eval(at, values, derivatives) || std::hypot(values[0], values[1]) > resolution_) return false;
  }
  return true;
}

// Above the outline the equations do not tell which way to go, and just outside it they have no solution.
void VyrCurveProjector::TraceOutline(const VyrTraceNode& foot, double room) {
  VyrTraceNode start = foot;
  const double low[3] = {foot.x[0], tree_.GetView().GetRange().low[0], tree_.GetView().GetRange().low[1]};
  const double high[3] = {foot.x[0], tree_.GetView().GetRange().high[0], tree_.GetView().GetRange().high[1]};
  const VyrRefinement refined = VyrRefine(*outline_, start.x, low, high);
  if (!refined.converged || refined.residual > resolution_ / 1000 || !outlineTracer_->SetTangent(start)) return;
  std::vector<VyrTraceNode> nodes;
  outlineTracer_->TraceBothWays(start, nodes);
  const bool isFollowed = std::ranges::all_of(nodes, [&](const VyrTraceNode& node) {
    return outline_->GetDistance(node) < room && equations_->GetDistance(node.x) <= bound_;
  });
  if (isFollowed) AddImage(std::move(nodes));
}

// An image may turn back along the curve, as behind the outline of a body: each part is one image. Where the foot only
// stands still, as at the end of an arc that comes straight towards it, no place of the curve is between the nodes.
void VyrCurveProjector::CutWhereTurning(std::vector<VyrTraceNode> nodes) {
  const auto isOnCurve = [&](const VyrTraceNode& node) {
    const double room = curve_->GetRange().Size(0);
    return node.x[0] > curve_->GetRange().low[0] - room && node.x[0] < curve_->GetRange().high[0] + room;
  };
  std::vector<VyrTraceNode> part{nodes.front()};
  for (std::size_t i = 1; i < nodes.size(); ++i) {
    bool turns = nodes[i - 1].dx[0] * nodes[i].dx[0] < 0;
    if (turns) {
      double low = 0, high = 1;
      VyrTraceNode turn = nodes[i], middle;
      const int halvings = nodes[i].point.DistanceTo(nodes[i - 1].point) > resolution_ ? 40 : 0;
      for (int halving = 0;
           halving < halvings && turns && tracer_->FindBetween(nodes[i - 1], nodes[i], (low + high) / 2, middle);
           ++halving) {
        turn = middle;
        turns = isOnCurve(middle);
        (middle.dx[0] * nodes[i].dx[0] < 0 ? low : high) = (low + high) / 2;
      }
      if (turns) {
        part.push_back(turn);
        CutAtOutline(std::move(part));
        part = {turn};
      }
    }
    part.push_back(nodes[i]);
  }
  CutAtOutline(std::move(part));
}

// The first node that lies on the other side of the surface than the last one before it of which the side is sure; 0
// for none.
int VyrCurveProjector::FindChangeOfSide(const std::vector<VyrTraceNode>& nodes, int& last) const {
  int side = 0;
  for (int i = 0; outline_ && i < static_cast<int>(nodes.size()); ++i) {
    const int there = outline_->GetSide(nodes[i], resolution_);
    if (there == 0) continue;
    if (there == -side) return i;
    last = i;
    side = there;
  }
  return 0;
}

// A curve on the surface is its own image. Where it touches the outline from one side the other image touches it, too,
// and a trace may go over from one to the other: it is to end there.
bool VyrCurveProjector::StopWhereTouching(const std::vector<VyrTraceNode>& nodes) {
  int last = 0;
  const int next = FindChangeOfSide(nodes, last);
  VyrTraceNode touch, other;
  if (next == 0 || !FindOnSurface(nodes[last].x[0], touch) || !FindOnSurface(nodes[next].x[0], other)) return false;
  const double sense = outline_->GetSlant(touch);
  if (sense * outline_->GetSlant(other) <= 0) return false;
  double low = std::min(touch.x[0], other.x[0]), high = std::max(touch.x[0], other.x[0]);
  for (int part = 0; part < 60; ++part) {
    const double first = std::lerp(low, high, 0.4), second = std::lerp(low, high, 0.6);
    if (!FindOnSurface(first, touch) || !FindOnSurface(second, other)) return false;
    const bool isBehind = (outline_->GetSlant(touch) - outline_->GetSlant(other)) * sense > 0;
    (isBehind ? low : high) = isBehind ? first : second;
  }
  const bool isKnown = std::ranges::any_of(
      touches_, [&](const VyrMathPoint& known) { return known.DistanceTo(touch.point) < 2 * resolution_; });
  if (isKnown || !outline_->IsOn(touch, resolution_)) return false;
  VyrGeoJet curve, surface;
  curve_->Eval(touch.x, 1, curve);
  VyrEvalTurned(*surface_, touch.x + 1, 1, surface);
  touch.tangent = curve.d[0];
  const double speed = touch.tangent.Normalize();
  if (speed == 0 || !VyrSolveInTangentPlane(surface, touch.tangent, touch.dx[1], touch.dx[2])) return false;
  touch.dx[0] = 1 / speed;
  touches_.push_back(touch.point);
  std::vector<VyrTraceNode> back{touch};
  VyrReverse(back);
  tracer_->AddStop(touch);
  tracer_->AddStop(back.front());
  return true;
}

bool VyrCurveProjector::FindOnSurface(double t, VyrTraceNode& node) {
  VyrPieceTree point(VyrMakeView(curve_->EvalPoint(&t)));
  VyrGeoPlace place;
  if (!VyrFindNearest(point, tree_, resolution_ / 10, place)) return false;
  node.x[0] = t;
  std::copy(place.b, place.b + 2, node.x + 1);
  node.point = place.onB;
  return true;
}

// Where the curve touches the outline, its images on both sides of the surface cross, and a trace goes over to the
// other one.
void VyrCurveProjector::CutAtOutline(std::vector<VyrTraceNode> nodes) {
  int last = 0;
  if (const int next = FindChangeOfSide(nodes, last)) {
    VyrTraceNode crossing = nodes[next], middle;
    const int there = outline_->GetSide(crossing, resolution_);
    double low = 0, high = 1;
    for (int halving = 0; halving < 40 && tracer_->FindBetween(nodes[last], nodes[next], (low + high) / 2, middle);
         ++halving) {
      crossing = middle;
      (outline_->GetSide(middle, 0) == there ? high : low) = (low + high) / 2;
    }
    std::vector<VyrTraceNode> rest(nodes.begin() + next, nodes.end());
    rest.insert(rest.begin(), crossing);
    nodes.resize(last + 1);
    nodes.push_back(crossing);
    AddImage(std::move(nodes));
    return CutAtOutline(std::move(rest));
  }
  AddImage(std::move(nodes));
}

// A trace loses its way just before a pole, and its last nodes are not sure of theirs.
void VyrCurveProjector::EndInPole(std::vector<VyrTraceNode>& nodes) {
  const double arrived = resolution_ / 10, unsure = resolution_ / 2;
  for (const VyrPole& pole : tree_.GetPoles()) {
    const auto getDistance = [&] { return nodes.back().point.DistanceTo(pole.point); };
    if (getDistance() > arrived) continue;
    while (nodes.size() > 1 && getDistance() < unsure) nodes.pop_back();
    VyrTraceNode end = nodes.back();
    for (int k = 0; k < 3; ++k) end.x[k] += end.dx[k] * getDistance();
    for (const double limit : {curve_->GetRange().low[0], curve_->GetRange().high[0]}) {
      if (std::abs(end.x[0] - limit) < std::abs(end.dx[0]) * unsure) end.x[0] = limit;
    }
    end.x[1 + pole.direction] = pole.constant;
    end.point = pole.point;
    nodes.push_back(end);
  }
}

void VyrCurveProjector::AddImage(std::vector<VyrTraceNode> nodes) {
  VyrJoinCrowded(nodes, resolution_);
  VyrDropEndCorners(nodes);
  if (nodes.size() < 2) return;
  EndInPole(nodes);
  VyrReverse(nodes);
  EndInPole(nodes);
  if (nodes.back().x[0] < nodes.front().x[0]) VyrReverse(nodes);
  traces_.push_back(nodes);
  Image image;
  double length = 0, covered = 0;
  for (std::size_t i = 0; i < nodes.size(); ++i) {
    image.distance = std::max(image.distance, equations_->GetDistance(nodes[i].x));
    if (i == 0) continue;
    length += nodes[i].point.DistanceTo(nodes[i - 1].point);
    covered += curve_->EvalPoint(nodes[i].x).DistanceTo(curve_->EvalPoint(nodes[i - 1].x));
  }
  // From a point on an axis feet lead all round, which is no image of the curve.
  if (std::min(length, covered) < resolution_) return;
  // Near such a point a foot may not be recognised, and its image is traced once more. Another one may part from it at
  // an end, where nodes crowd: the middle of the curve's part tells.
  const double middle = 0.5 * (nodes.front().x[0] + nodes.back().x[0]);
  const auto isNearer = [&](const VyrTraceNode& a, const VyrTraceNode& b) {
    return std::abs(a.x[0] - middle) < std::abs(b.x[0] - middle);
  };
  if (nodes.size() > 2 && IsKnown(*std::min_element(nodes.begin() + 1, nodes.end() - 1, isNearer))) return;
  image.nodes = std::move(nodes);
  image.rises = std::ranges::is_sorted(image.nodes, {}, [](const VyrTraceNode& node) { return node.x[0]; });
  std::size_t nearest = 0;
  if (OnlyPasses(image, nearest)) {
    points_.push_back({image.nodes[nearest], false});
  } else {
    images_.push_back(std::move(image));
  }
}

// A curve that lies near a surface leaves the bound slowly, if at all. One that passes rises halfway out by at least an
// eighth of the bound, on each side on which it leaves. It does not leave at its own end, however near to the bound,
// nor where it is nearest.
bool VyrCurveProjector::OnlyPasses(const Image& image, std::size_t& nearest) const {
  if (!isLayDown_) return false;
  const std::vector<VyrTraceNode>& nodes = image.nodes;
  const auto getDistance = [&](std::size_t i) { return equations_->GetDistance(nodes[i].x); };
  for (std::size_t i = 1; i < nodes.size(); ++i) {
    if (getDistance(i) < getDistance(nearest)) nearest = i;
  }
  const auto isEndOfCurve = [&](double t) {
    const double least = resolution_ / 1000;
    return t - curve_->GetRange().low[0] < least || curve_->GetRange().high[0] - t < least;
  };
  bool leaves = false;
  for (const std::size_t end : {std::size_t{0}, nodes.size() - 1}) {
    if (end == nearest || getDistance(end) < 0.99 * bound_ || isEndOfCurve(nodes[end].x[0])) continue;
    leaves = true;
    const double middle = 0.5 * (nodes[nearest].x[0] + nodes[end].x[0]);
    const auto behind = std::partition_point(nodes.begin() + 1, nodes.end() - 1,
                                             [&](const VyrTraceNode& node) { return node.x[0] < middle; });
    const VyrTraceNode& before = *(behind - 1);
    VyrTraceNode halfway;
    if (tracer_->FindBetween(before, *behind, (middle - before.x[0]) / (behind->x[0] - before.x[0]), halfway) &&
        equations_->GetDistance(halfway.x) < getDistance(nearest) + (bound_ - getDistance(nearest)) / 8) {
      return false;
    }
  }
  return leaves;
}

bool VyrCurveProjector::FindBetween(const VyrTraceNode& a, const VyrTraceNode& b, double ratio,
                                    VyrTraceNode& between) const {
  if (outline_ && outline_->IsOn(a, resolution_ / 1000) && outline_->IsOn(b, resolution_ / 1000)) {
    return outlineTracer_->FindBetween(a, b, ratio, between);
  }
  return tracer_->FindBetween(a, b, ratio, between);
}
