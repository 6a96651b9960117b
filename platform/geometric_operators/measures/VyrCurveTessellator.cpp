/*
 * Turns curves into chains of chords that keep limits on sag, turning angle and chord length.
 * AddCurve collects curves, Run cuts each one and stores points and parameters in parallel, and
 * the getters give them out only after Run. Cutter does the cutting by recursion: it samples a
 * piece, accepts it if it is fine enough, splits a circular arc evenly, and otherwise cuts near
 * the middle, at a break where one suits.
 */
#include "VyrCurveTessellator.h"

#include "VyrCurve.h"
#include "VyrErrors.h"
#include "VyrMathConstants.h"
#include "VyrMathSegment.h"
#include "VyrTolerance.h"

namespace {
struct Limits {
  double sag, angle, step;
};

// Cuts a piece of a curve until each chord keeps the limits.
class Cutter {
public:
  Cutter(const VyrCurve& curve, double low, double high, const Limits& limits)
      : curve_(curve),
        limits_(limits),
        resolution_(curve.GetTolerance().GetResolution()),
        length_(high - low),
        least_(1e-9 * length_) {
    curve.GetBreaks(low, high, breaks_);
  }

  // Appends the ends of the chords behind `low`, in order.
  void Cut(double low, double high, std::vector<double>& ends) const {
    const std::vector<Sample> samples = GetSamples(low, high);
    if (high - low <= least_ || IsFineEnough(samples)) {
      ends.push_back(high);
      return;
    }
    if (const int parts = CountPartsOfArc(samples); parts > 1) {
      for (int i = 1; i <= parts; ++i) {
        // Each part goes through the full test again, so one that still misses a limit is cut
        // further.
        Cut(std::lerp(low, high, (i - 1.0) / parts), i == parts ? high : std::lerp(low, high, 1.0 * i / parts), ends);
      }
      return;
    }
    const double middle = GetMiddle(low, high);
    Cut(low, middle, ends);
    Cut(middle, high, ends);
  }

private:
  struct Sample {
    VyrMathPoint point;
    VyrMathVector tangent;
  };

  // Four places in each smooth span. At the ends of a span the tangent is that of its own side.
  std::vector<Sample> GetSamples(double low, double high) const {
    std::vector<Sample> samples;
    const auto add = [&](double t, double inside) {
      VyrCrvEvalLocal local;
      curve_.EvalAt(t, 0, local);
      const VyrMathPoint point = local.point;
      curve_.EvalAt(inside, 1, local);
      // The point comes from the place itself and the tangent from slightly inside the span. At a
      // break two samples share the point but have the tangents of either side, so the turn of a
      // corner is counted.
      samples.push_back({point, local.d1});
    };
    // Breaks at or before `low` are skipped, since a span must not be empty.
    auto next = std::upper_bound(breaks_.begin(), breaks_.end(), low);
    for (double from = low; from < high;) {
      const double to = next != breaks_.end() ? std::min(*next++, high) : high;
      const double span = to - from;
      add(from, from + 1e-6 * span);
      for (double ratio : {0.25, 0.5, 0.75}) add(from + ratio * span, from + ratio * span);
      add(to, to - 1e-6 * span);
      from = to;
    }
    return samples;
  }

  // How many even parts of a circular arc keep the limits; 0 for other curves.
  int CountPartsOfArc(const std::vector<Sample>& samples) const {
    constexpr double kEven = 1e-5;
    // One smooth span gives five samples; more mean that a break lies inside the piece.
    if (samples.size() != 5) return 0;
    const auto getChord = [&](int from, int to) { return samples[from].point.DistanceTo(samples[to].point); };
    const auto getTurn = [&](int from) { return samples[from].tangent.GetAngleTo(samples[from + 1].tangent); };
    const double chord = getChord(1, 2), turn = getTurn(1);
    // Angles carry no sign, so an S-shaped piece can have four equal turns. Its chords over two
    // quarters differ, which tells it from an arc.
    if (turn < kEven || std::abs(getChord(0, 2) - getChord(1, 3)) > kEven * chord) return 0;
    for (const int i : {0, 2, 3}) {
      if (std::abs(getChord(i, i + 1) - chord) > kEven * chord || std::abs(getTurn(i) - turn) > kEven * turn) return 0;
    }
    const double radius = chord / 2 / std::sin(turn / 2);
    double widest = limits_.angle / 2;  // half the angle of one part
    // A part with half angle w has the sag radius * (1 - cos w) and the chord 2 * radius * sin w;
    // this line and the next solve these for w.
    if (limits_.sag < 2 * radius) widest = std::min(widest, std::acos(1 - limits_.sag / radius));
    if (limits_.step < 2 * radius) widest = std::min(widest, std::asin(limits_.step / 2 / radius));
    // The whole arc turns by 4 * turn and a part by 2 * widest. For a half circle turn is 45
    // degrees, and an angle limit of 30 makes widest 15, so 2 * 45 / 15 = 6 parts. Subtracting
    // kEven keeps rounding from making that 7.
    return widest > kEven ? static_cast<int>(std::ceil(2 * turn / widest - kEven)) : 0;
  }

  bool IsFineEnough(const std::vector<Sample>& samples) const {
    const VyrMathPoint &first = samples.front().point, &last = samples.back().point;
    double length = 0, turn = 0;
    for (std::size_t i = 1; i < samples.size(); ++i) {
      length += samples[i - 1].point.DistanceTo(samples[i].point);
      turn += samples[i - 1].tangent.GetAngleTo(samples[i].tangent);
    }
    if (length <= resolution_) return true;
    const double chord = first.DistanceTo(last);
    // A piece that has length but hardly any chord comes back to its start, like a full circle,
    // and must be cut. The small addition lets through parts of an arc that turn by just the
    // limit.
    if (chord <= resolution_ || chord > limits_.step || turn > limits_.angle + 1e-9) return false;
    return std::all_of(samples.begin(), samples.end(), [&](const Sample& sample) {
      VyrMathPoint nearest;
      double ratio;
      return DistanceMinToSegment(sample.point, first, last, nearest, ratio) <= limits_.sag;
    });
  }

  bool IsCorner(double place) const {
    constexpr double kBeside = 1e-6, kSmooth = 1e-3;
    VyrCrvEvalLocal before, behind;
    curve_.EvalAt(place - kBeside * length_, 1, before);
    curve_.EvalAt(place + kBeside * length_, 1, behind);
    return before.d1.GetAngleTo(behind.d1) > kSmooth;
  }

  // The break that is nearest to the middle. Where the curve runs on smoothly, one beside an end would only leave a
  // chord without use.
  double GetMiddle(double low, double high) const {
    constexpr double kLeastPart = 0.1;
    const double middle = low + (high - low) / 2;
    const auto after = std::lower_bound(breaks_.begin(), breaks_.end(), middle);
    double best = middle, least = high - low;
    for (auto candidate : {after, after == breaks_.begin() ? after : after - 1}) {
      // A break at an end of the piece would leave one half empty and the other unchanged.
      if (candidate == breaks_.end() || *candidate <= low + least_ || *candidate >= high - least_) continue;
      if (std::abs(*candidate - middle) < least) best = *candidate, least = std::abs(*candidate - middle);
    }
    // In a piece from 0 to 10 a break at 0.5 is 4.5 from the middle, more than 4, so it is taken
    // only if it is a corner; otherwise the cut is at 5.
    const bool isBesideEnd = least > (0.5 - kLeastPart) * (high - low);
    return best != middle && isBesideEnd && !IsCorner(best) ? middle : best;
  }

  const VyrCurve& curve_;
  const Limits limits_;
  // least_ is computed from length_, so length_ must stay declared before it.
  const double resolution_, length_, least_;
  // Must be in rising order, because GetSamples and GetMiddle search it by bisection.
  std::vector<double> breaks_;
};

double Positive(double limit) {
  // Written as a negation so that a NaN is refused as well.
  if (!(limit > 0)) throw VyrMathInputError("TessellationLimitNotPositive");
  return limit;
}
}  // namespace

VyrCurveTessellator::VyrCurveTessellator(double sag, double angle) : VyrCurveTessellator(nullptr, sag, angle) {}

VyrCurveTessellator::VyrCurveTessellator(VyrSoftwareConfiguration* configuration, double sag, double angle)
    : VyrGeoOperator(nullptr, configuration), sag_(Positive(sag)), angle_(Positive(angle)), step_(VyrMathInfinite) {}

void VyrCurveTessellator::SetStep(double step) {
  step_ = Positive(step);
}

void VyrCurveTessellator::AddCurve(VyrCurve* curve, const VyrCrvLimits& limits) {
  if (!curve || limits.GetState() != 0) throw VyrKroInputError("CurveWithoutLimits");
  samplings_.push_back({curve, limits});
  // Hides all results until the next Run, which cuts every curve again.
  done_ = false;
}

int VyrCurveTessellator::Run() {
  for (Sampling& sampling : samplings_) {
    const double low = sampling.curve->ReadParam(sampling.limits.GetLow());
    const double high = sampling.curve->ReadParam(sampling.limits.GetHigh());
    // Cut appends only the ends of chords, so the start has to be there first.
    std::vector<double> places = {low};
    Cutter(*sampling.curve, low, high, {sag_, angle_, step_}).Cut(low, high, places);
    sampling.points.Reset();
    sampling.parameters.Reset();
    for (double t : places) {
      VyrCrvEvalLocal local;
      sampling.curve->EvalAt(t, 0, local);
      double coord[3];
      local.point.GetCoord(coord);
      sampling.points.AddPoint(coord);
      sampling.parameters.AddPoint(&t);
    }
  }
  done_ = true;
  return 0;
}

const VyrMathSetOfPointsND* VyrCurveTessellator::GetPoints(int curve) const {
  // Curves are counted from 1 in the order they were added.
  return done_ && curve >= 1 && curve <= static_cast<int>(samplings_.size()) ? &samplings_[curve - 1].points : nullptr;
}

const VyrMathSetOfPointsND* VyrCurveTessellator::GetParameters(int curve) const {
  return done_ && curve >= 1 && curve <= static_cast<int>(samplings_.size()) ? &samplings_[curve - 1].parameters
                                                                             : nullptr;
}
