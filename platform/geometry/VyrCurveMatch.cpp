#include "VyrCurveMatch.h"

#include <cmath>

#include "VyrCurveFoot.h"
#include "VyrErrors.h"
#include "VyrMathConstants.h"
#include "VyrMathSetOfPointsND.h"
#include "VyrTolerance.h"

namespace {

constexpr int kProbes = 9;
constexpr double kOffKnots = 0.38;
constexpr int kLeastPieces = 6;

// Finds the places on the second curve that belong to places of the first: their feet, moved so that the ends of the
// stretches meet. The move is spread evenly, and null where the ends lie opposite each other.
class Matcher {
public:
  Matcher(const VyrCurveStretch& first, const VyrCurveStretch& second, const VyrMathSetOfPointsND* pairs = nullptr)
      : first_(first),
        second_(second),
        evaluator_(VyrGetEvaluator(*second.curve)),
        low_(std::min(second.start, second.end)),
        high_(std::max(second.start, second.end)) {
    const double margin = (high_ - low_) / 4;  // feet of the ends may lie a little outside
    low_ -= margin;
    high_ += margin;
    startMove_ = second.start - FindFoot(first.start, Foresee(pairs, 0, 1, second.start));
    const int last = pairs ? pairs->GetNumberOfPoints() - 1 : 0;
    endMove_ = second.end - FindFoot(first.end, Foresee(pairs, last, -1, second.end));
  }

  // Lets feet lie as far out as this place of the second curve.
  void Reach(double s) {
    low_ = std::min(low_, s);
    high_ = std::max(high_, s);
  }

  // On entry s holds a near value. Answers the distance to the foot.
  double Match(VyrParamMap::Node& node) const {
    const double ratio = (node.t - first_.start) / (first_.end - first_.start);
    const double move = std::lerp(startMove_, endMove_, std::clamp(ratio, 0.0, 1.0));
    const double foot = FindFoot(node.t, node.s - move);
    VyrCrvEvalLocal a, b;
    first_.curve->EvalAt(node.t, 1, a);
    second_.curve->EvalAt(foot, 2, b);
    // The gap stays at right angles to the second curve.
    node.slope = a.d1 * b.d1 / (b.d1.SquareNorm() + (b.point - a.point) * b.d2);
    if (ratio >= 0 && ratio <= 1) node.slope += (endMove_ - startMove_) / (first_.end - first_.start);
    node.s = foot + move;
    return a.point.DistanceTo(b.point);
  }

  // The same without a near value, inside a part of the second curve.
  double MatchBetween(VyrParamMap::Node& node, double from, double to) const {
    VyrCrvEvalLocal at;
    first_.curve->EvalAt(node.t, 0, at);
    const double low = std::min(from, to), high = std::max(from, to);
    node.s = VyrFindNearest(evaluator_, at.point, VyrGetKnots(*second_.curve, low, high));
    return Match(node);
  }

private:
  // Beside a sharp bend an end has a foot on either side of it. The pairs that lead there tell the right one.
  static double Foresee(const VyrMathSetOfPointsND* pairs, int end, int step, double known) {
    if (!pairs || pairs->GetNumberOfPoints() < 4) return known;
    const double *near = pairs->GetPoint(end + step), *far = pairs->GetPoint(end + 2 * step);
    if (near[0] == far[0]) return known;
    return std::lerp(far[1], near[1], (pairs->GetPoint(end)[0] - far[0]) / (near[0] - far[0]));
  }
  double FindFoot(double t, double guess) const {
    VyrCrvEvalLocal at;
    first_.curve->EvalAt(t, 0, at);
    return VyrFindFoot(evaluator_, at.point, guess, low_, high_);
  }

  const VyrCurveStretch &first_, &second_;
  VyrCurveEvaluator evaluator_;
  double low_, high_;
  double startMove_ = 0, endMove_ = 0;
};

// Second parameter of known pairs, straight between them and the ends of the stretches.
double ReadPairs(const VyrMathSetOfPointsND& pairs, const VyrCurveStretch& first, const VyrCurveStretch& second,
                 double t) {
  double lowT = first.start, lowS = second.start;
  for (int i = 0; i < pairs.GetNumberOfPoints(); ++i) {
    const double *pair = pairs.GetPoint(i), nextT = pair[0], nextS = pair[1];
    if (nextT >= t && nextT > lowT) return std::lerp(lowS, nextS, (t - lowT) / (nextT - lowT));
    if (nextT > lowT) lowT = nextT, lowS = nextS;
  }
  return std::lerp(lowS, second.end, (t - lowT) / (first.end - lowT));
}

// Places along the first curve, several to each piece of either. Each is sought near its pair, else near where the one
// before leads, else on all that is left of the second curve.
std::vector<VyrParamMap::Node> GetFirstNodes(const VyrCurveStretch& first, const VyrCurveStretch& second,
                                             const Matcher& matcher, double resolution,
                                             const VyrMathSetOfPointsND* pairs) {
  const std::vector<double> knots = VyrGetKnots(*first.curve, first.start, first.end);
  const int arcs = static_cast<int>(knots.size()) - 1;
  const int pieces = (std::max({kLeastPieces, 2 * arcs, 2 * second.curve->GetNbArcs()}) + arcs - 1) / arcs;

  std::vector<VyrParamMap::Node> nodes{{first.start, second.start, 0}};
  double distance = matcher.Match(nodes.front());
  nodes.front().s = second.start;
  for (int i = 1; i < arcs * pieces; ++i) {
    const int arc = i / pieces;
    VyrParamMap::Node node{std::lerp(knots[arc], knots[arc + 1], double(i % pieces) / pieces), 0, 0};
    const VyrParamMap::Node& last = nodes.back();
    node.s = pairs ? ReadPairs(*pairs, first, second, node.t) : last.s + last.slope * (node.t - last.t);
    double reached = matcher.Match(node);
    if (reached > 2 * (distance + resolution)) reached = matcher.MatchBetween(node, last.s, second.end);
    if ((node.s - last.s) * (second.end - node.s) <= 0) continue;
    distance = reached;
    nodes.push_back(node);
  }
  nodes.push_back({first.end, second.end, 0});
  matcher.Match(nodes.back());
  nodes.back().s = second.end;
  return nodes;
}

VyrMathPoint EvalPoint(const VyrCurve& curve, double t) {
  VyrCrvEvalLocal at;
  curve.EvalAt(t, 0, at);
  return at.point;
}

double FindNearest(const VyrCurveStretch& stretch, const VyrMathPoint& point) {
  const double low = std::min(stretch.start, stretch.end), high = std::max(stretch.start, stretch.end);
  return VyrFindNearest(*stretch.curve, point, low, high);
}

bool DoEndsMeet(const VyrCurveStretch& first, double VyrCurveStretch::*firstEnd, const VyrCurveStretch& second,
                double VyrCurveStretch::*secondEnd, double resolution) {
  return EvalPoint(*first.curve, first.*firstEnd).DistanceTo(EvalPoint(*second.curve, second.*secondEnd)) <= resolution;
}

// Told by ends that meet one way only, else where the two come closest.
bool RunOppositeWays(const VyrCurveStretch& first, const VyrCurveStretch& second, double resolution) {
  constexpr auto kStart = &VyrCurveStretch::start, kEnd = &VyrCurveStretch::end;
  const bool meetAlong =
      DoEndsMeet(first, kStart, second, kStart, resolution) && DoEndsMeet(first, kEnd, second, kEnd, resolution);
  const bool meetAgainst =
      DoEndsMeet(first, kStart, second, kEnd, resolution) && DoEndsMeet(first, kEnd, second, kStart, resolution);
  if (meetAlong != meetAgainst) return meetAgainst;
  double least = VyrMathInfinite, sense = 1;
  for (const bool isSecond : {false, true}) {
    const VyrCurveStretch &from = isSecond ? second : first, &to = isSecond ? first : second;
    for (int k = 1; k <= kProbes; ++k) {
      VyrCrvEvalLocal a, b;
      from.curve->EvalAt(std::lerp(from.start, from.end, double(k) / (kProbes + 1)), 1, a);
      to.curve->EvalAt(FindNearest(to, a.point), 1, b);
      const double distance = a.point.DistanceTo(b.point);
      if (distance < least) {
        least = distance;
        sense = a.d1 * b.d1;
      }
    }
  }
  return sense < 0;
}

// Takes off the end of one stretch what reaches beyond the same end of the other.
void CutToFoot(VyrCurveStretch& first, VyrCurveStretch& second, double VyrCurveStretch::*end, double resolution) {
  if (DoEndsMeet(first, end, second, end, resolution)) return;
  const VyrMathPoint a = EvalPoint(*first.curve, first.*end), b = EvalPoint(*second.curve, second.*end);
  const double onFirst = FindNearest(first, b), onSecond = FindNearest(second, a);
  // On a closed curve the foot may lie just before the end in question, so that nearly all of it would be cut off.
  const auto isInside = [=](const VyrCurveStretch& stretch, double foot) {
    if (std::abs(foot - stretch.start) <= resolution || std::abs(foot - stretch.end) <= resolution) return false;
    return 2 * std::abs(foot - stretch.*end) <= std::abs(stretch.end - stretch.start) ||
           !DoEndsMeet(stretch, &VyrCurveStretch::start, stretch, &VyrCurveStretch::end, resolution);
  };
  const bool cutsFirst = isInside(first, onFirst), cutsSecond = isInside(second, onSecond);
  const double fromFirst = EvalPoint(*first.curve, onFirst).DistanceTo(b),
               fromSecond = EvalPoint(*second.curve, onSecond).DistanceTo(a);
  if (cutsFirst && !(cutsSecond && fromSecond <= fromFirst)) {
    first.*end = onFirst;
  } else if (cutsSecond) {
    second.*end = onSecond;
  }
}

}  // namespace

VyrParamMap VyrMatchCurves(const VyrCurveStretch& first, const VyrCurveStretch& second, double resolution,
                           const VyrMathSetOfPointsND* pairs) {
  const VyrParamMap linear(first.start, first.end, second.start, second.end);
  if (first.curve->IsStraight() && second.curve->IsStraight()) return linear;
  const Matcher matcher(first, second, pairs);
  const double tolerance = resolution / 200;
  // Every arc may have a speed of its own, and even ones keep pace at their knots and middles: the probes keep off
  // these.
  const int probes = std::max({kProbes, 2 * first.curve->GetNbArcs() + 1, 2 * second.curve->GetNbArcs() + 1});
  bool isClose = true;
  for (int k = 0; k < probes && isClose; ++k) {
    VyrParamMap::Node node{std::lerp(first.start, first.end, (k + kOffKnots) / probes), 0, 0};
    const double read = node.s = linear.Eval(node.t);
    matcher.Match(node);
    isClose = std::abs(node.s - read) <= tolerance;
  }
  if (isClose) return linear;
  try {
    return {GetFirstNodes(first, second, matcher, resolution, pairs),
            [&](VyrParamMap::Node& node) { matcher.Match(node); }, tolerance};
  } catch (const VyrKroInputError&) {
    return linear;  // the curves do not follow each other: joined all the same, and their gap tells
  }
}

VyrParamMap VyrExtendMatch(const VyrParamMap& map, const VyrCurveStretch& known, const VyrCurve& second, double low,
                           double high, double resolution) {
  if (known.curve->IsStraight() && second.IsStraight() && map.GetKind() < VyrParamMap::kTable) return map;
  const double tolerance = resolution / 200;
  const VyrCurveStretch onSecond{&second, map.Eval(known.start), map.Eval(known.end)};
  Matcher matcher(known, onSecond);
  matcher.Reach(2 * map.Eval(low) - onSecond.start);
  matcher.Reach(2 * map.Eval(high) - onSecond.end);
  const auto read = [&map](double t) { return VyrParamMap::Node{t, map.Eval(t), map.EvalSlope(t)}; };

  // From each end outwards, every place starting from the one before.
  std::vector<VyrParamMap::Node> below, above;
  for (const bool isAbove : {false, true}) {
    const double from = isAbove ? known.end : known.start, to = isAbove ? high : low;
    if ((isAbove ? to - from : from - to) <= known.curve->GetTolerance().GetParametricTolerance()) continue;
    VyrParamMap::Node node = read(from);
    for (int k = 1; k <= kLeastPieces; ++k) {
      const double next = std::lerp(from, to, double(k) / kLeastPieces);
      node.s += node.slope * (next - node.t);
      node.t = next;
      matcher.Match(node);
      (isAbove ? above : below).push_back(node);
    }
  }
  const auto isStraight = [&](const VyrParamMap::Node& node) {
    return std::abs(map.Eval(node.t) - node.s) <= tolerance;
  };
  if (std::all_of(below.begin(), below.end(), isStraight) && std::all_of(above.begin(), above.end(), isStraight)) {
    return map;
  }

  std::vector<double> inside{known.start};
  map.GetBreaks(known.start, known.end, inside);
  inside.push_back(known.end);
  std::vector<VyrParamMap::Node> nodes(below.rbegin(), below.rend());
  for (const double t : inside) nodes.push_back(read(t));
  nodes.insert(nodes.end(), above.begin(), above.end());
  const auto target = [&](VyrParamMap::Node& node) {
    if (node.t >= known.start && node.t <= known.end) {
      node = read(node.t);
    } else {
      matcher.Match(node);
    }
  };
  try {
    return {nodes, target, tolerance};
  } catch (const VyrKroInputError&) {
    return map;  // the curves part: the map goes on straight, and their gap tells
  }
}

bool VyrFindCommonPart(VyrCurveStretch& first, VyrCurveStretch& second, double resolution) {
  if (RunOppositeWays(first, second, resolution)) std::swap(second.start, second.end);
  return VyrCutToCommonPart(first, second, resolution);
}

bool VyrCutToCommonPart(VyrCurveStretch& first, VyrCurveStretch& second, double resolution) {
  constexpr auto kStart = &VyrCurveStretch::start, kEnd = &VyrCurveStretch::end;
  if (DoEndsMeet(first, kStart, second, kStart, resolution) && DoEndsMeet(first, kEnd, second, kEnd, resolution)) {
    return true;
  }
  const double sense = second.end - second.start;
  CutToFoot(first, second, kStart, resolution);
  CutToFoot(first, second, kEnd, resolution);
  if (first.end - first.start <= resolution || (second.end - second.start) * sense <= 0) return false;
  // Curves that only look at each other from end to end have all their feet on these ends.
  const double foot = FindNearest(second, EvalPoint(*first.curve, (first.start + first.end) / 2));
  return (foot - second.start) * (second.end - foot) > 0;
}
