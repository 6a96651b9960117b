/*
 * Converts a parameter t into another parameter s and back, where s rises or falls strictly with
 * t. Without a table the map is the identity; otherwise nodes with place and slope carry either a
 * straight line or a cubic per piece. Tables are built by halving pieces until the cubics meet a
 * target function, and slopes are cut so that no piece turns back, which Invert depends on. Chain
 * joins three maps into one, with the middle one read backwards.
 */
#include "VyrParamMap.h"

#include <algorithm>
#include <cmath>

#include "VyrErrors.h"
#include "VyrMathConstants.h"
#include "VyrMathTransformation1D.h"

namespace {

constexpr int kMaxDepth = 14;

// Cubic of a piece at a ratio between two nodes, and its slope.
double EvalCubic(const VyrParamMap::Node& a, const VyrParamMap::Node& b, double ratio, double* slope) {
  // The coefficients make the cubic meet both places and both slopes. From (0, 0) to (1, 1) with
  // slopes 0 they are bend -2 and sag 3; at ratio 0.5 this gives 0.5 with slope 1.5. The division
  // by step turns a slope per ratio into one per t.
  const double step = b.t - a.t, rise = b.s - a.s;
  const double bend = (a.slope + b.slope) * step - 2 * rise, sag = 3 * rise - (2 * a.slope + b.slope) * step;
  if (slope) *slope = a.slope + ratio * (2 * sag + ratio * 3 * bend) / step;
  return a.s + ratio * (a.slope * step + ratio * (sag + ratio * bend));
}

bool IsMonotone(const std::vector<VyrParamMap::Node>& nodes) {
  const bool isRising = nodes.back().s > nodes.front().s;
  for (std::size_t i = 1; i < nodes.size(); ++i) {
    // Equal neighbours are refused in t as well as in s, since either would later be a zero
    // divisor. The list must not be empty.
    if (!(nodes[i].t > nodes[i - 1].t) || (nodes[i].s > nodes[i - 1].s) != isRising || nodes[i].s == nodes[i - 1].s) {
      return false;
    }
  }
  return true;
}

// The ends of a range and the nodes of all three maps between them, seen from the start of the chain: between two of
// these places none of the maps does anything unforeseen.
std::vector<double> GetChainBreaks(const VyrParamMap& first, const VyrParamMap& back, const VyrParamMap& third,
                                   double low, double high, double leastStep) {
  std::vector<double> inner, places{low};
  back.GetBreaks(-VyrMathInfinite, VyrMathInfinite, inner);
  third.GetBreaks(-VyrMathInfinite, VyrMathInfinite, inner);
  // Breaks of the second and third map are given in the parameter between them, so they go forward
  // through back and then backwards through first. Those of first are already in t and must join
  // the list only after this loop.
  for (double& t : inner) t = first.Invert(back.Eval(t));
  first.GetBreaks(low, high, inner);
  // A falling map reverses the order of the converted places.
  std::sort(inner.begin(), inner.end());
  for (const double t : inner) {
    if (t > places.back() + leastStep && t < high - leastStep) places.push_back(t);
  }
  places.push_back(high);
  return places;
}

}  // namespace

VyrParamMap::VyrParamMap(Nodes nodes, bool isLinear) : table_(std::make_unique<Table>()) {
  table_->nodes = std::move(nodes);
  table_->isLinear = isLinear;
}

VyrParamMap::VyrParamMap(double t0, double t1, double s0, double s1) {
  // A zero length on either side cannot be inverted. A falling s is allowed: just the slope
  // becomes negative.
  if (t0 == t1 || s0 == s1 || !std::isfinite(t1 - t0) || !std::isfinite(s1 - s0)) {
    throw VyrKroInputError("ParamMapInRange");
  }
  // The identity gets no table, so that Eval and Invert return their argument unchanged.
  if (t0 == s0 && t1 == s1) return;
  const double slope = (s1 - s0) / (t1 - t0);
  table_ = std::make_unique<Table>();
  table_->nodes.push_back({t0, s0, slope});
  table_->nodes.push_back({t1, s1, slope});
  table_->isLinear = true;
}

VyrParamMap::VyrParamMap(const std::vector<Node>& nodes, const Target& target, double tolerance) {
  // The size is tested first, because IsMonotone reads the first and last node.
  if (nodes.size() < 2 || !IsMonotone(nodes)) throw VyrKroInputError("ParamMapInOrder");
  const auto misses = [&](const Node& a, const Node& b, double ratio, Node& node) {
    node.t = std::lerp(a.t, b.t, ratio);
    const double read = EvalCubic(a, b, ratio, nullptr);
    // Between uneven slopes the cubic may swing out of the piece.
    node.s = (read - a.s) * (b.s - read) > 0 ? read : std::lerp(a.s, b.s, ratio);
    // The target receives t with a first guess in s, and puts its own place and slope there.
    target(node);
    // The negation makes a result that is not a number count as a miss too.
    return !(std::abs(node.s - read) <= tolerance);
  };
  std::vector<Node> refined;
  const std::function<void(const Node&, const Node&, int)> refine = [&](const Node& a, const Node& b, int depth) {
    // In the middle of a piece a symmetric miss is null: the places beside it tell.
    Node middle{}, beside{};
    // The middle is asked first, so it is filled in even when only a place beside it misses. At
    // the greatest depth a piece is taken as it is, which bounds the work to 2^14 pieces for each
    // given one.
    if (depth < kMaxDepth && (misses(a, b, 0.5, middle) || misses(a, b, 0.25, beside) || misses(a, b, 0.75, beside))) {
      refine(a, middle, depth + 1);
      refined.push_back(middle);
      refine(middle, b, depth + 1);
    }
  };
  // A slope that was cut may miss the target in the pieces on both sides: these are refined again.
  constexpr int kMostTurns = 8;
  std::vector<Node> ends = nodes;
  bool isCut = true;
  // Each turn starts from the nodes of the last one with their cut slopes, and ends as soon as no
  // slope had to be cut.
  for (int turn = 0; isCut && turn < kMostTurns; ++turn) {
    refined.assign(1, ends.front());
    for (std::size_t i = 1; i < ends.size(); ++i) {
      refine(ends[i - 1], ends[i], 0);
      refined.push_back(ends[i]);
    }
    // LimitSlopes divides by the rise of each piece, so the order is checked before it runs.
    if (!IsMonotone(refined)) throw VyrKroInputError("ParamMapInOrder");
    isCut = LimitSlopes(refined);
    ends = refined;
  }
  *this = VyrParamMap({refined.begin(), refined.end()}, false);
}

VyrParamMap VyrParamMap::Chain(const VyrParamMap& first, const VyrParamMap& back, const VyrParamMap& third, double low,
                               double high, double tolerance) {
  // With two identities in front the third map is the answer, whatever the range.
  if (first.GetKind() == kSame && back.GetKind() == kSame) return third;
  const Target target = [&](Node& node) {
    // From t the first map leads to a place that back also reaches, back is inverted to find its
    // source, and third reads s from there. The slope of an inverse is the reciprocal: slopes 2, 4
    // and 3 give 2 / 4 * 3 = 1.5.
    const double between = back.Invert(first.Eval(node.t));
    node.s = third.Eval(between);
    node.slope = first.EvalSlope(node.t) / back.EvalSlope(between) * third.EvalSlope(between);
  };
  std::vector<Node> nodes;
  for (const double t : GetChainBreaks(first, back, third, low, high, tolerance)) {
    nodes.push_back({t, 0, 0});
    target(nodes.back());
  }
  // A chain of straight maps is straight, so its two ends describe it and nothing needs refining.
  const bool isStraight = std::max({first.GetKind(), back.GetKind(), third.GetKind()}) < kTable;
  return isStraight ? VyrParamMap(low, high, nodes.front().s, nodes.back().s) : VyrParamMap(nodes, target, tolerance);
}

VyrParamMap VyrParamMap::GetChanged(const VyrMathTransformation1D& changeT, const VyrMathTransformation1D& changeS,
                                    double low, double high) const {
  const double lowT = changeT * low, highT = changeT * high;
  if (!(lowT < highT)) throw VyrKroInputError("ParamMapInOrder");
  // The identity stores no nodes to convert, so the range supplies the two ends of a straight map.
  if (GetKind() == kSame) return {lowT, highT, changeS * low, changeS * high};
  VyrParamMap changed = *this;
  // This is the factor of changeS over that of changeT. If t doubles and s grows sixfold, a slope
  // of 1 becomes 3.
  const double slope = (changeS * high - changeS * low) / (highT - lowT);
  for (Node& node : changed.table_->nodes) node = {changeT * node.t, changeS * node.s, node.slope * slope};
  return changed;
}

// After Fritsch and Carlson: slopes that would make a piece turn back are cut.
bool VyrParamMap::LimitSlopes(std::vector<Node>& nodes) {
  bool isCut = false;
  for (std::size_t i = 1; i < nodes.size(); ++i) {
    Node &a = nodes[i - 1], &b = nodes[i];
    const double secant = (b.s - a.s) / (b.t - a.t);
    for (Node* node : {&a, &b}) {
      // A slope that is zero, points the wrong way or is not finite gives way to that of the
      // straight connection.
      if (!(node->slope * secant > 0) || !std::isfinite(node->slope)) node->slope = secant, isCut = true;
    }
    const double length = std::hypot(a.slope / secant, b.slope / secant);
    // Both slopes, measured against the secant, must stay within a circle of radius 3. Ratios 4
    // and 3 have length 5 and shrink to 2.4 and 1.8. The next piece can only shrink the shared
    // slope further, which keeps this piece within the circle.
    if (length > 3) {
      a.slope *= 3 / length;
      b.slope *= 3 / length;
      isCut = true;
    }
  }
  return isCut;
}

const VyrParamMap::Node* VyrParamMap::FindPiece(double t) const {
  const Nodes& nodes = table_->nodes;
  // The first and last nodes are left out of the search, so the result has a successor even for t
  // outside the table. With nodes at 0, 1 and 2, t = 5 gives the piece from 1 to 2 and t = -3 the
  // one from 0 to 1.
  const auto after = std::upper_bound(nodes.begin() + 1, nodes.end() - 1, t,
                                      [](double value, const Node& node) { return value < node.t; });
  return &*after - 1;
}

double VyrParamMap::EvalPiece(const Node& from, double t, double* slope) const {
  // The end of the piece is the next node in the vector, so from must be an element of the table
  // and not a copy.
  const Node& to = *(&from + 1);
  if (table_->isLinear) {
    if (slope) *slope = from.slope;
    return std::lerp(from.s, to.s, (t - from.t) / (to.t - from.t));
  }
  // At a node and beyond the table the value follows the tangent, because a cubic would soon bend
  // away outside its piece.
  if (const Node* end = t <= from.t ? &from : t >= to.t ? &to : nullptr) {
    if (slope) *slope = end->slope;
    return end->s + (t - end->t) * end->slope;
  }
  return EvalCubic(from, to, (t - from.t) / (to.t - from.t), slope);
}

double VyrParamMap::Eval(double t) const {
  return !table_ ? t : EvalPiece(*FindPiece(t), t, nullptr);
}

double VyrParamMap::EvalSlope(double t) const {
  double slope = 1;
  if (table_) EvalPiece(*FindPiece(t), t, &slope);
  return slope;
}

double VyrParamMap::Invert(double s) const {
  if (!table_) return s;
  const Nodes& nodes = table_->nodes;
  const double sense = IsReversed() ? -1 : 1;
  // The sense mirrors the comparison for a falling map, so one search serves both directions.
  const auto after = std::upper_bound(nodes.begin() + 1, nodes.end() - 1, s,
                                      [sense](double value, const Node& node) { return sense * (node.s - value) > 0; });
  const Node &a = *(after - 1), &b = *after;
  if (table_->isLinear) return std::lerp(a.t, b.t, (s - a.s) / (b.s - a.s));
  // Outside the table this undoes the tangents that EvalPiece follows.
  if (sense * (s - a.s) <= 0) return a.t + (s - a.s) / a.slope;
  if (sense * (s - b.s) >= 0) return b.t + (s - b.s) / b.slope;
  // Newton steps on the cubic, kept between two places that enclose the answer.
  double low = a.t, high = b.t, t = std::lerp(a.t, b.t, (s - a.s) / (b.s - a.s));
  for (int turn = 0; turn < 100; ++turn) {
    double slope = 0;
    // The sign of the miss tells on which side of the answer t lies, and that end of the enclosure
    // moves up to it.
    const double miss = EvalCubic(a, b, (t - a.t) / (b.t - a.t), &slope) - s;
    (sense * miss > 0 ? high : low) = t;
    double next = t - miss / slope;
    // A slope of zero makes next infinite or not a number; the negated test catches both, as it
    // does a step out of the enclosure, and halves the interval instead.
    if (!(next > low && next < high)) next = (low + high) / 2;
    if (std::abs(next - t) <= 1e-15 * (std::abs(t) + b.t - a.t)) return next;
    t = next;
  }
  return t;
}

void VyrParamMap::GetBreaks(double low, double high, std::vector<double>& breaks) const {
  // Straight maps and the identity have no place where their behaviour changes. Otherwise breaks
  // are added to what the list already holds, and nodes exactly on low or high are left out.
  if (GetKind() != kTable) return;
  for (const Node& node : table_->nodes) {
    if (node.t > low && node.t < high) breaks.push_back(node.t);
  }
}
