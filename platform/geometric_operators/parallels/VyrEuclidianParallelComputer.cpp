#include "VyrEuclidianParallelComputer.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "VyrAs.h"
#include "VyrConnectSolution.h"
#include "VyrCurve.h"
#include "VyrCurveImages.h"
#include "VyrEnhancedDistanceTool.h"
#include "VyrErrors.h"
#include "VyrGeoSearch.h"
#include "VyrGeoViews.h"
#include "VyrLaw.h"
#include "VyrMathAxis.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrMathSetOfPointsND.h"
#include "VyrParallelConnectTool.h"
#include "VyrPlane.h"
#include "VyrResultCurves.h"
#include "VyrSurSurEquations.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

namespace {

// A whole circle, by its angle.
class WholeCircleView : public VyrGeoView {
public:
  WholeCircleView(const VyrMathAxis& frame, double radius) : VyrGeoView(1), frame_(frame), radius_(radius) {
    range_.high[0] = period_[0] = Vyr2PI;
  }
  void Eval(const double* at, int, VyrGeoJet& jet) const override {
    const VyrMathVector out =
        frame_.GetFirstDirection() * std::cos(at[0]) + frame_.GetSecondDirection() * std::sin(at[0]);
    jet = {};
    jet.point = frame_.GetOrigin() + out * radius_;
    jet.d[0] = (frame_.GetThirdDirection() ^ out) * radius_;
    jet.dd[0] = out * -radius_;
  }
  VyrGeoBounds GetBounds(const VyrGeoRange&) const override { return {{radius_}, {radius_}, {radius_}}; }

private:
  VyrMathAxis frame_;
  double radius_;
};

// The point of the surface lies square to the guide, at the law's distance.
class ParallelEquations : public VyrTracedEquations {
public:
  ParallelEquations(const VyrGeoView& guide, const VyrGeoView& surface, const VyrParallelConnectTool& tool)
      : VyrTracedEquations(3), guide_(guide), surface_(surface), tool_(tool) {}
  bool EvalMotion(const double* x, double* values, double* derivatives, Motion& motion) const override {
    VyrGeoJet c, s;
    guide_.Eval(x, 2, c);
    VyrEvalTurned(surface_, x + 1, 1, s);
    const double speed = c.d[0].Norm();
    VyrMathVector way = s.point - c.point;
    const double distance = way.Norm();
    if (speed == 0 || distance == 0) return false;
    const VyrMathVector along = c.d[0] / speed, bend = (c.dd[0] - along * (along * c.dd[0])) / speed;
    values[0] = way * along;
    derivatives[0] = way * bend - speed;
    way = way / distance;
    // The law may stand still beyond the guide.
    const double first = guide_.GetRange().low[0], last = guide_.GetRange().high[0];
    const double at = std::clamp(x[0], first, last);
    const double from = std::max(at - VyrMathh1, first), to = std::min(at + VyrMathh1, last);
    const double slope = from < to ? (tool_.GetDistanceAt(to) - tool_.GetDistanceAt(from)) / (to - from) : 0;
    values[1] = distance - std::abs(tool_.GetDistanceAt(x[0]));
    derivatives[3] = -(way * c.d[0]) - (tool_.GetDistanceAt(x[0]) < 0 ? -1 : 1) * slope;
    for (int k = 0; k < 2; ++k) {
      derivatives[1 + k] = s.d[k] * along;
      derivatives[4 + k] = s.d[k] * way;
    }
    motion.point = s.point;
    motion.d[0] = VyrMathVector();
    motion.d[1] = s.d[0];
    motion.d[2] = s.d[1];
    return true;
  }

private:
  const VyrGeoView &guide_, &surface_;
  const VyrParallelConnectTool& tool_;
};

}  // namespace

VyrEuclidianParallelComputer::VyrEuclidianParallelComputer(VyrSoftwareConfiguration*, VyrGeoFactory* factory,
                                                           VyrCurve* guide, VyrCrvLimits& guideLimits, int,
                                                           unsigned char, VyrSurface* surface,
                                                           VyrSurLimits& surfaceLimits, int surfaceSense, unsigned char,
                                                           VyrParallelConnectTool* connectTool,
                                                           VyrMathSetOfPointsND* initialPoints, unsigned char)
    : VyrParallelComputer(factory, guide, guideLimits, surface, surfaceLimits),
      connectTool_(connectTool),
      surfaceSense_(surfaceSense) {
  if (!connectTool) throw VyrKroInputError("GeoOpInputMissing_ERR_110");
  for (int i = 0; initialPoints && i < initialPoints->GetNumberOfPoints(); ++i) {
    initialPoints_.emplace_back();
    std::copy(initialPoints->GetPoint(i), initialPoints->GetPoint(i) + 3, initialPoints_.back().x);
  }
}

VyrEuclidianParallelComputer::~VyrEuclidianParallelComputer() = default;

// Finds the branches: from places of the guide, the circle square to it is cut by the surface.
class VyrEuclidianParallelComputer::Search {
public:
  explicit Search(const VyrEuclidianParallelComputer& owner)
      : guide_(VyrMakeView(owner.guide_, &owner.guideLimits_)),
        surface_(VyrMakeView(owner.surface_, &owner.surfaceLimits_)),
        tree_(surface_),
        guideTree_(guide_),
        tool_(*owner.connectTool_),
        equations_(*guide_, *surface_, tool_),
        resolution_(owner.surface_->GetTolerance().GetResolution()),
        isStraight_(owner.guide_->IsStraight()),
        plane_(VyrAs<VyrPlane>(owner.surface_)),
        tracer_(equations_, MakeAxes(), resolution_, GetLongestStep()) {}

  // Those of a straight guide along a plane are two lines. False where a search has to tell: for other guides, and
  // where a line runs beside a side of the plane.
  bool FindLines() {
    if (!isStraight_ || !plane_ || !tool_.GetRadiusLaw()) return false;
    double least = 0, greatest = 0;
    tool_.GetRadiusLaw()->GetExtrema(least, greatest);
    const double params[2] = {guide_->GetRange().low[0], guide_->GetRange().high[0]};
    const VyrMathPoint from = guide_->EvalPoint(&params[0]);
    VyrMathVector along = guide_->EvalPoint(&params[1]) - from;
    const double length = along.Normalize(), distance = std::abs(tool_.GetDistanceAt(params[0]));
    const VyrMathVector normal = plane_->GetNormal();
    const double height = std::abs((from - plane_->GetOrigin()) * normal);
    const double exactness = resolution_ / 1000, room = 10 * resolution_;
    if (greatest - least > exactness || length < room || std::abs(along * normal) * length > exactness ||
        distance < room || height > distance - room) {
      return false;
    }
    const VyrMathVector aside = (normal ^ along) * std::sqrt(distance * distance - height * height);
    const VyrMathPoint foot = plane_->GetMathPlane().Project(from);
    std::vector<std::vector<VyrTraceNode>> lines;
    for (const VyrMathVector& way : {aside, -aside}) {
      double ends[2][2];
      plane_->GetMathPlane().Project(foot + way, ends[0][0], ends[0][1]);
      plane_->GetMathPlane().Project(foot + way + along * length, ends[1][0], ends[1][1]);
      const auto [first, last] = VyrFindPartInside(ends[0], ends[1], surface_->GetRange(), 0);
      const auto [widestFirst, widestLast] = VyrFindPartInside(ends[0], ends[1], surface_->GetRange(), room);
      const auto [leastFirst, leastLast] = VyrFindPartInside(ends[0], ends[1], surface_->GetRange(), -room);
      if (widestFirst >= widestLast) continue;
      // Where it crosses a side it does so at an angle, or from well outside to well inside.
      const double most = 10 * room / length;
      const auto [outerFirst, outerLast] = VyrFindPartInside(ends[0], ends[1], surface_->GetRange(), 10 * exactness);
      const auto [innerFirst, innerLast] = VyrFindPartInside(ends[0], ends[1], surface_->GetRange(), -10 * exactness);
      const bool crosses =
          innerFirst < innerLast && (outerFirst > 0) == (innerFirst > 0) && (outerLast < 1) == (innerLast < 1);
      if (!crosses && (leastFirst - widestFirst > most || widestLast - leastLast > most)) return false;
      if ((last - first) * length < room) return false;
      std::vector<VyrTraceNode>& nodes = lines.emplace_back();
      for (const double ratio : {first, last}) {
        VyrTraceNode& node = nodes.emplace_back();
        node.x[0] = std::lerp(params[0], params[1], ratio);
        node.dx[0] = (params[1] - params[0]) / length;
        for (int k = 0; k < 2; ++k) {
          node.x[1 + k] = std::lerp(ends[0][k], ends[1][k], ratio);
          node.dx[1 + k] = (ends[1][k] - ends[0][k]) / length;
        }
        node.point = foot + way + along * (length * ratio);
        node.tangent = along;
      }
    }
    branches_ = std::move(lines);
    return true;
  }

  // From a place near a solution, maybe a little beside the surface. Where the guide bends, the parallel may begin at
  // another place of it than the one given.
  void StartAt(VyrTraceNode near) {
    if (Trace(near)) return;
    surface_->MoveIntoRange(near.x + 1);
    GetDistanceBeyond(near);
    Trace(near);
  }

  void StartEverywhere() {
    std::vector<double> places = guide_->GetBreaks(0);
    places.insert(places.begin(), guide_->GetRange().low[0]);
    places.push_back(guide_->GetRange().high[0]);
    constexpr int kSteps = 16;
    for (std::size_t i = 0; i + 1 < places.size(); ++i) {
      for (int k = 0; k <= kSteps; ++k) {
        // A corner belongs to both sides.
        const double ratio = std::clamp(double(k) / kSteps, 1e-9, 1 - 1e-9);
        StartFrom(std::lerp(places[i], places[i + 1], ratio));
      }
    }
    StartOnBorder();
  }

  // Where the guide bends about the parallel's own distance, a branch ends and the next one turns back. It belongs to
  // what was asked for, too.
  void GoOnBehindTurns() {
    for (std::size_t i = 0; i < branches_.size(); ++i) {
      const VyrTraceNode ends[2] = {branches_[i].front(), branches_[i].back()};
      for (const int k : {0, 1}) StartBehind(ends[k], k == 0 ? -1 : 1);
    }
  }

  // Where the parallel only stands still for a while, it is one branch.
  void JoinBranches() {
    std::stable_sort(branches_.begin(), branches_.end(),
                     [](const auto& a, const auto& b) { return a.front().x[0] < b.front().x[0]; });
    for (std::size_t i = 0; i < branches_.size(); ++i) {
      for (std::size_t j = i + 1; j < branches_.size();) {
        std::vector<VyrTraceNode>&nodes = branches_[i], &next = branches_[j];
        if (!StandsStillBetween(nodes.back(), next.front())) {
          ++j;
          continue;
        }
        nodes.insert(nodes.end(), next.begin() + 1, next.end());
        branches_.erase(branches_.begin() + static_cast<std::ptrdiff_t>(j));
      }
    }
  }

  // Stretches of the guide, round their own centre, whose parallel is that point. Not where a branch passes: one that
  // is hardly longer than the resolution looks like a point to each piece of the guide.
  void FindPoints() {
    std::vector<double> places = guide_->GetBreaks(0);
    places.insert(places.begin(), guide_->GetRange().low[0]);
    places.push_back(guide_->GetRange().high[0]);
    for (std::size_t i = 0; i + 1 < places.size(); ++i) {
      const double from = places[i], to = places[i + 1];
      for (const VyrTraceNode& node : FindStarts(std::midpoint(from, to))) {
        if (!IsCentre(node.point, from, to) || IsPassed(node)) continue;
        if (!points_.empty() && points_.back()[1].x[0] == from && IsCentre(points_.back()[1].point, from, to)) {
          points_.back()[1].x[0] = to;
          continue;
        }
        VyrTraceNode ends[2] = {node, node};
        ends[0].x[0] = from, ends[1].x[0] = to;
        points_.push_back({ends[0], ends[1]});
      }
    }
  }
  std::vector<std::vector<VyrTraceNode>>& GetPoints() { return points_; }

  std::vector<std::vector<VyrTraceNode>>& GetBranches() { return branches_; }
  void AddNodes(std::vector<VyrTraceNode>& nodes, const VyrSurface* surface, double tolerance) const {
    VyrAddNodes(nodes, {surface}, 1, tolerance,
                [&](const VyrTraceNode& a, const VyrTraceNode& b, double ratio, VyrTraceNode& between) {
                  return tracer_.FindBetween(a, b, ratio, between);
                });
  }

  // All of it is nearest to one place of the guide.
  bool StandsStill(const std::vector<VyrTraceNode>& nodes) const {
    const auto [first, last] =
        std::ranges::minmax_element(nodes, {}, [](const VyrTraceNode& node) { return node.x[0]; });
    return last->x[0] - first->x[0] < kStill * guide_->GetRange().Size(0);
  }
  // The guide's parallels on both sides run over a stretch of it, and so does such an arc, over a very short one.
  void Spread(std::vector<VyrTraceNode>& nodes) const {
    const double width = 2 * kStill * guide_->GetRange().Size(0), last = static_cast<double>(nodes.size() - 1);
    for (std::size_t i = 0; i < nodes.size(); ++i) nodes[i].x[0] += (i / last - 0.5) * width;
  }

private:
  static constexpr double kStill = 1e-8;  // of the guide

  bool IsAtEndOfGuide(double t) const {
    const VyrMathPoint place = guide_->EvalPoint(&t);
    return place.DistanceTo(guide_->EvalPoint(guide_->GetRange().low)) < resolution_ ||
           place.DistanceTo(guide_->EvalPoint(guide_->GetRange().high)) < resolution_;
  }

  // Puts the place on the parallel, without leaving its place on the guide.
  bool Refine(VyrTraceNode& near) const {
    const double low[3] = {near.x[0], -1e30, -1e30}, high[3] = {near.x[0], 1e30, 1e30};
    const VyrRefinement refined = VyrRefine(equations_, near.x, low, high);
    return refined.residual <= resolution_ / 100 && PutOnSurface(near);
  }

  void StartBehind(const VyrTraceNode& end, int sense) {
    const double low = guide_->GetRange().low[0], high = guide_->GetRange().high[0];
    constexpr double kFirst = 1e-5, kLast = 0.2;
    for (double step = kFirst; step < kLast; step *= 2) {
      VyrTraceNode near = end;
      near.x[0] += sense * step * (high - low);
      if (near.x[0] <= low || near.x[0] >= high || !Refine(near)) return;
      if (near.point.DistanceTo(end.point) >= resolution_ && Trace(near)) return;
    }
  }

  bool StandsStillBetween(const VyrTraceNode& end, const VyrTraceNode& start) const {
    if (end.x[0] >= start.x[0] || end.point.DistanceTo(start.point) >= resolution_ || end.tangent * start.tangent <= 0)
      return false;
    // Behind a pole the branch goes on half a turn away.
    constexpr double kFar = 0.01;
    for (const int k : {0, 1}) {
      if (std::abs(end.x[1 + k] - start.x[1 + k]) > kFar * surface_->GetRange().Size(k)) return false;
    }
    VyrTraceNode between = end;
    between.x[0] = std::midpoint(end.x[0], start.x[0]);
    return Refine(between) && between.point.DistanceTo(end.point) < resolution_;
  }

  // The surface comes as near to the guide as the distance, but for rounding, or not quite, as a wall does beside its
  // own rim. No way leads on there: rounding would tell another one at each place.
  bool OnlyComesNear(const VyrTraceNode& near) const {
    VyrGeoJet onGuide, onSurface;
    guide_->Eval(near.x, 0, onGuide);
    surface_->Eval(near.x + 1, 1, onSurface);
    const VyrMathVector normal = onSurface.d[0] ^ onSurface.d[1];
    const double height = std::abs((onSurface.point - onGuide.point) * normal) / normal.Norm();
    constexpr double kRounding = 1e-8;  // of the resolution
    return height > std::abs(tool_.GetDistanceAt(near.x[0])) - kRounding * resolution_;
  }

  // False when there is no branch, or only a point.
  bool Trace(VyrTraceNode near) {
    if (!Refine(near) || OnlyComesNear(near) || !tracer_.SetTangent(near)) return false;
    if (IsKnown(near)) return true;
    std::vector<VyrTraceNode> nodes;
    tracer_.TraceBothWays(near, nodes);
    VyrDropEndCorners(nodes);
    const auto isElsewhere = [&](const VyrTraceNode& node) {
      return node.point.DistanceTo(nodes.front().point) >= resolution_;
    };
    if (std::none_of(nodes.begin(), nodes.end(), isElsewhere)) return false;
    // On a surface square to the guide, places all round one place of it are as far away. On a wall beside a line that
    // is the way past it; about an end of the line it is none.
    if (StandsStill(nodes)) {
      if (!isStraight_ || !plane_ || IsAtEndOfGuide(nodes.front().x[0])) return false;
      branches_.push_back(std::move(nodes));
      return true;
    }
    std::vector<std::vector<VyrTraceNode>> parts = PartAtTurns(nodes);
    // Close behind a place where the parallel stands still the trace may slip onto the branch before it.
    if (parts.size() == 1 && (near.x[0] < parts[0].front().x[0] || near.x[0] > parts[0].back().x[0])) return false;
    for (std::vector<VyrTraceNode>& part : parts) {
      // Where it leaves the surface at a flat angle, a known branch may end a little later when traced from another
      // place.
      const std::size_t half = part.size() / 2;
      VyrTraceNode middle;
      if (tracer_.FindBetween(part[half - 1], part[half], 0.5, middle) && IsKnown(middle)) continue;
      branches_.push_back(std::move(part));
    }
    return true;
  }

  // On a round wall a branch may turn back along the guide. Each of its parts runs one way, here with the guide.
  std::vector<std::vector<VyrTraceNode>> PartAtTurns(const std::vector<VyrTraceNode>& nodes) const {
    std::vector<std::vector<VyrTraceNode>> parts(1);
    for (std::size_t i = 0; i < nodes.size(); ++i) {
      parts.back().push_back(nodes[i]);
      if (i + 1 == nodes.size() || nodes[i].dx[0] * nodes[i + 1].dx[0] >= 0) continue;
      const VyrTraceNode turn = FindTurn(nodes[i], nodes[i + 1]);
      constexpr double kSlowest = 1e-3;
      if (std::abs(turn.dx[0]) > kSlowest * std::abs(nodes[i].dx[0]) ||
          turn.point.DistanceTo(parts.back().front().point) < resolution_ ||
          turn.point.DistanceTo(nodes.back().point) < resolution_) {
        continue;
      }
      if (turn.point.DistanceTo(nodes[i].point) < resolution_) parts.back().pop_back();
      parts.back().push_back(turn);
      parts.push_back({turn});
      if (turn.point.DistanceTo(nodes[i + 1].point) < resolution_) ++i;
    }
    for (std::vector<VyrTraceNode>& part : parts) {
      if (part.back().x[0] < part.front().x[0]) VyrReverse(part);
    }
    return parts;
  }
  VyrTraceNode FindTurn(const VyrTraceNode& a, const VyrTraceNode& b) const {
    double low = 0, high = 1;
    VyrTraceNode turn = a;
    for (int halving = 0; halving < 40; ++halving) {
      const double middle = std::midpoint(low, high);
      if (!tracer_.FindBetween(a, b, middle, turn)) return a;
      (turn.dx[0] * a.dx[0] > 0 ? low : high) = middle;
    }
    return turn;
  }

  // False when the place lies outside by more than rounding.
  bool PutOnSurface(VyrTraceNode& node) const {
    const VyrMathPoint point = surface_->EvalPoint(node.x + 1);
    surface_->MoveIntoRange(node.x + 1);
    node.point = surface_->EvalPoint(node.x + 1);
    return node.point.DistanceTo(point) < resolution_ / 100;
  }

  // A short branch across a corner of the surface lies between two places of the guide, but it has both ends on the
  // border: the distance passes through the law's there.
  void StartOnBorder() {
    constexpr int kSteps = 16, kHalvings = 20;
    const VyrGeoRange range = surface_->GetRange();
    for (const int along : {0, 1}) {
      for (const double border : {range.low[1 - along], range.high[1 - along]}) {
        VyrTraceNode node;
        const auto measure = [&](double ratio) {
          node.x[1 + along] = std::lerp(range.low[along], range.high[along], ratio);
          node.x[2 - along] = border;
          return GetDistanceBeyond(node);
        };
        double low = 0, beyondLow = measure(0);
        for (int k = 1; k <= kSteps; ++k) {
          double high = double(k) / kSteps;
          const double beyondHigh = measure(high), next = high;
          if ((beyondLow < 0) != (beyondHigh < 0)) {
            for (int i = 0; i < kHalvings; ++i) {
              const double middle = std::midpoint(low, high);
              ((measure(middle) < 0) == (beyondLow < 0) ? low : high) = middle;
            }
            Trace(node);
          }
          low = next;
          beyondLow = beyondHigh;
        }
      }
    }
  }
  // Of a place on the surface; gives it its foot on the guide.
  double GetDistanceBeyond(VyrTraceNode& node) {
    VyrGeoJet onSurface;
    surface_->Eval(node.x + 1, 0, onSurface);
    node.point = onSurface.point;
    VyrPieceTree point(VyrMakeView(node.point));
    VyrGeoPlace place;
    if (!VyrFindNearest(point, guideTree_, VyrMathInfinite, place)) return VyrMathInfinite;
    node.x[0] = place.b[0];
    VyrGeoJet onGuide;
    guide_->Eval(node.x, 0, onGuide);
    return node.point.DistanceTo(onGuide.point) - std::abs(tool_.GetDistanceAt(node.x[0]));
  }

  std::vector<VyrTraceAxis> MakeAxes() const {
    std::vector<VyrTraceAxis> axes = VyrGetAxes({guide_.get(), surface_.get()});
    axes[0].period = 0;
    return axes;
  }
  double GetLongestStep() const {
    VyrPieceTree whole(guide_);
    return std::max(whole[VyrPieceTree::kWhole].box.GetSize().Norm() / 8, 10 * resolution_);
  }

  void StartFrom(double t) {
    for (const VyrTraceNode& start : FindStarts(t)) Trace(start);
  }

  // The same on a plane: there the circle's own plane meets it in a line. False when both planes are nearly the same.
  bool FindStartsOnPlane(double t, const VyrGeoJet& at, double distance, std::vector<VyrTraceNode>& starts) const {
    VyrMathLine line;
    if (!plane_ || plane_->GetMathPlane().Intersect(VyrMathPlane(at.point, at.d[0]), line) != 1) return false;
    const VyrMathPoint foot = line.Project(at.point);
    const double apart = foot.DistanceTo(at.point);
    if (apart > distance + resolution_) return true;
    const double half = std::sqrt(std::max(distance * distance - apart * apart, 0.0));
    const VyrGeoRange& range = surface_->GetRange();
    for (const double along : {half, -half}) {
      VyrTraceNode start;
      start.x[0] = t;
      start.point = foot + line.GetDirection() * along;
      plane_->GetMathPlane().Project(start.point, start.x[1], start.x[2]);
      bool isInside = true;
      for (const int k : {0, 1}) {
        double& place = start.x[1 + k];
        isInside = isInside && place >= range.low[k] - resolution_ && place <= range.high[k] + resolution_;
        place = std::clamp(place, range.low[k], range.high[k]);
      }
      if (isInside) starts.push_back(start);
    }
    return true;
  }

  // Where the circle square to the guide meets the surface.
  std::vector<VyrTraceNode> FindStarts(double t) {
    std::vector<VyrTraceNode> starts;
    VyrGeoJet at;
    guide_->Eval(&t, 1, at);
    const double distance = std::abs(tool_.GetDistanceAt(t));
    if (distance < resolution_ || at.d[0].Norm() == 0 || FindStartsOnPlane(t, at, distance, starts)) return starts;
    VyrPieceTree circle(std::make_shared<WholeCircleView>(VyrMathAxis::FromNormal(at.point, at.d[0]), distance));
    std::vector<VyrGeoPlace> places;
    std::vector<VyrGeoStretch> stretches;
    VyrFindCommon(circle, tree_, resolution_, resolution_, places, stretches);
    for (const VyrGeoPlace& place : places) {
      VyrTraceNode& start = starts.emplace_back();
      start.x[0] = t;
      std::copy(place.b, place.b + 2, start.x + 1);
      VyrGeoJet onSurface;
      surface_->Eval(place.b, 0, onSurface);
      start.point = onSurface.point;
    }
    return starts;
  }

  bool IsCentre(const VyrMathPoint& point, double from, double to) const {
    constexpr int kSteps = 8;
    for (int k = 0; k <= kSteps; ++k) {
      const double t = std::lerp(from, to, double(k) / kSteps);
      VyrGeoJet at;
      guide_->Eval(&t, 1, at);
      const VyrMathVector way = point - at.point;
      if (std::abs(way.Norm() - std::abs(tool_.GetDistanceAt(t))) > resolution_) return false;
      if (std::abs(way * at.d[0]) > resolution_ * at.d[0].Norm()) return false;
    }
    return true;
  }

  bool IsAt(const VyrTraceNode& place, const VyrTraceNode& node) const {
    return place.point.DistanceTo(node.point) < resolution_;
  }

  bool IsKnown(const VyrTraceNode& place) const {
    return IsPassed(place) || std::any_of(branches_.begin(), branches_.end(), [&](const auto& nodes) {
             return IsAt(place, nodes.front()) || IsAt(place, nodes.back());
           });
  }

  // Whether a branch has this place for the same place of the guide, of which it has one each.
  bool IsPassed(const VyrTraceNode& place) const {
    return std::any_of(branches_.begin(), branches_.end(), [&](const std::vector<VyrTraceNode>& nodes) {
      const double t = place.x[0];
      const auto next = std::lower_bound(nodes.begin(), nodes.end(), t,
                                         [](const VyrTraceNode& node, double at) { return node.x[0] < at; });
      if (next == nodes.begin() || next == nodes.end()) return false;
      const VyrTraceNode &a = *(next - 1), &b = *next;
      VyrTraceNode between;
      VyrInterpolate(a, b, (t - a.x[0]) / (b.x[0] - a.x[0]), between);
      between.x[0] = t;
      return Refine(between) && IsAt(place, between);
    });
  }

  std::shared_ptr<const VyrGeoView> guide_, surface_;
  VyrPieceTree tree_, guideTree_;
  const VyrParallelConnectTool& tool_;
  ParallelEquations equations_;
  double resolution_;
  bool isStraight_;        // the guide
  const VyrPlane* plane_;  // when the surface is one
  VyrTracer tracer_;
  std::vector<std::vector<VyrTraceNode>> branches_;
  std::vector<std::vector<VyrTraceNode>> points_;  // twice each, at both ends of the guide
};

int VyrEuclidianParallelComputer::IsOnSide(const VyrTraceNode& node) const {
  VyrSurface* const support = connectTool_->GetSupportSurface() ? connectTool_->GetSupportSurface()
                              : connectTool_->IsHomogeneous()   ? surface_
                                                                : nullptr;
  VyrCrvEvalLocal at;
  guide_->EvalAt(node.x[0], 1, at);
  const double distance = connectTool_->GetDistanceAt(node.x[0]);
  if (!support) {
    auto* const tool = dynamic_cast<VyrEnhancedDistanceTool*>(connectTool_->GetDistanceTool());
    if (!tool) return -1;
    VyrCrvParam onGuide(node.x[0], guide_->GetParamOwner());
    VyrSurParam onSurface(node.x[1], node.x[2], surface_);
    double unused = 0, measure = 0;
    return tool->ValidateInitSide(guide_, onGuide, surface_, onSurface, distance, &unused, &measure);
  }
  const double side = VyrParallelConnectTool::MeasureSide(*support, at, node.point) * (distance < 0 ? -1 : 1);
  if (side == 0) return -1;
  return side * connectTool_->GetSide() > 0 ? 1 : 0;
}

// Seen with the surface's normal up, side 1 has the guide to its right.
int VyrEuclidianParallelComputer::GetSideOnSurface(const VyrTraceNode& node) const {
  return connectTool_->GetSide() * surfaceSense_ * (connectTool_->GetDistanceAt(node.x[0]) < 0 ? -1 : 1);
}

// On a wall that leans back towards where the guide comes from, what keeps the guide on its side leads back along it.
bool VyrEuclidianParallelComputer::RunsAgainstGuide(const VyrTraceNode& node) const {
  VyrCrvEvalLocal at;
  guide_->EvalAt(node.x[0], 0, at);
  VyrMathVector up;
  surface_->EvalNormal({node.x[1], node.x[2], surface_}, up);
  return (up ^ (node.point - at.point)) * node.tangent * GetSideOnSurface(node) > 0;
}

void VyrEuclidianParallelComputer::Compute(VyrListPtr<VyrConnectSolution>& solutions) {
  Search search(*this);
  const bool areLines = search.FindLines();
  if (!areLines) {
    if (initialPoints_.empty()) search.StartEverywhere();
    for (const VyrTraceNode& start : initialPoints_) search.StartAt(start);
    search.GoOnBehindTurns();
    search.JoinBranches();
  }
  Solutions found;
  for (std::vector<VyrTraceNode>& nodes : search.GetBranches()) {
    const VyrTraceNode middle = nodes[nodes.size() / 2];
    if (IsOnSide(middle) != 1) continue;
    if (!areLines) search.AddNodes(nodes, surface_, GetTolerance() / 2);
    if (smooth_) SmoothCorners(nodes, GetTolerance());
    VyrCrvEvalLocal at;
    guide_->EvalAt(middle.x[0], 1, at);
    const bool isStill = search.StandsStill(nodes);
    if (isStill) {
      if (RunsAgainstGuide(middle)) VyrReverse(nodes);
      search.Spread(nodes);
    }
    const bool isTwisted = !isStill && middle.tangent * at.d1 < 0;
    auto* const solution = new VyrConnectSolution(factory_, guide_, surface_, nodes, isTwisted);
    solution->SetAgainstGuide(!isStill && !isTwisted && RunsAgainstGuide(middle));
    found.list.Append(solution);
  }
  if (acceptPoint_) {
    search.FindPoints();
    for (std::vector<VyrTraceNode>& nodes : search.GetPoints()) {
      if (IsOnSide(nodes.front()) == 1) {
        found.list.Append(new VyrConnectSolution(factory_, guide_, surface_, nodes, false));
      }
    }
  }
  NumberEnds(found.list, surface_->GetTolerance().GetResolution());
  found.HandOver(solutions);
}
