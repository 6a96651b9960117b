/*
 * Finds the stretch of a rolling edge that leads from the parallel of one guide to that of a
 * second. Measure tells how far a point lies beyond a parallel, FindPlace looks along an edge for
 * its zeros, and FindInside covers an edge that runs between both parallels. SetParallelInfo has
 * to supply the distance tool first. DecideGoodPOEC then picks the end of the edge to run towards
 * and leaves chosen_, rolling_ and isInside_ for Run, which makes the two end points. Parameters
 * on the two sides' edges become comparable through GetOnRolling.
 */
#include "VyrCouplingParallel.h"

#include <cmath>
#include <vector>

#include "VyrDistanceMinPtCrv.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrIsMissing.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrParallelConnectTool.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrTolerance.h"

// Without a second guide both sides measure from the first guide and its point, but each keeps its
// own curve and end on the edge.
VyrCouplingParallel::VyrCouplingParallel(VyrGeoFactory* factory, VyrSoftwareConfiguration*, VyrCurve* guide1,
                                         VyrPointOnEdgeCurve* point1, VyrCurve* guide2, VyrPointOnEdgeCurve* point2,
                                         VyrEdgeCurve* rolling, VyrPointOnEdgeCurve* end1, VyrPCurve* on1,
                                         VyrPointOnEdgeCurve* end2, VyrPCurve* on2, short, bool edgeInitialisation)
    : VyrCouplingRibbon(factory, rolling),
      sides_{{guide1, point1, on1, end1, {}}, {guide2 ? guide2 : guide1, guide2 ? point2 : point1, on2, end2, {}}},
      edgeInitialisation_(edgeInitialisation) {
  if (!factory || !guide1 || !rolling || !on1 || !on2) throw VyrKroInputError("GeoOpInputMissing_ERR_110");
}

void VyrCouplingParallel::SetInputLimitsInfo(VyrPointOnEdgeCurve* first, VyrPointOnEdgeCurve* second, int, int track) {
  // The first two calls with track 0 fill the sides in order, so the first guide's ends must come
  // first; later calls and other tracks change nothing.
  if (track == 0 && guideCount_ < 2) sides_[guideCount_++].guideEnds = {first, second};
}

void VyrCouplingParallel::SetParallelInfo(VyrDistanceTool*, VyrSurface*, VyrSurface*, double, VyrCurve*, short,
                                          const VyrCrvLimits& guideLimits, VyrSurface* guideSupport, short,
                                          const VyrSurLimits&, VyrParallelConnectTool* connectTool, VyrCurve*) {
  guideLimits_ = guideLimits;
  support_ = guideSupport;
  tool_ = connectTool;
}

// How far a point lies beyond the parallel of one guide.
class VyrCouplingParallel::Measure {
public:
  Measure(const VyrCouplingParallel& owner, const Side& side)
      : owner_(owner), guide_(*side.guide), nearest_(nullptr, nullptr, VyrMathPoint(), side.guide) {
    // A side's own ends go before the common guide limits, which hold for the first side only.
    // That side is told by its address, so a copy of it would lose them.
    if (side.guideEnds.start) {
      nearest_.SetLimits(GetLimitsOn(*side.guide, side.guideEnds));
    } else if (&side == owner.sides_ && !owner.guideLimits_.IsEmpty()) {
      nearest_.SetLimits(owner.guideLimits_);
    }
  }
  double Eval(const VyrMathPoint& point) {
    nearest_.SetPoint(point);
    nearest_.Run();
    foot_ = nearest_.GetCurveParam();
    VyrCrvEvalLocal at;
    guide_.EvalAt(foot_.GetParam(), 1, at);
    offSquare_ = std::abs((point - at.point) * at.d1) / at.d1.Norm();
    const bool isOpposite =
        owner_.support_ &&
        VyrParallelConnectTool::MeasureSide(*owner_.support_, at, point) * owner_.tool_->GetSide() < 0;
    // Zero on the parallel, positive beyond it. With a distance of 5, a point 7 away gives 2, or
    // -12 on the side opposite to the tool's. Without a support there is no opposite side.
    return (isOpposite ? -1 : 1) * nearest_.GetDistance() - owner_.tool_->GetDistanceAt(foot_.GetParam());
  }
  // Of the last point: its foot, and how far along the guide it lies beyond it, which only the guide's ends allow.
  const VyrCrvParam& GetFoot() const { return foot_; }
  double GetOffSquare() const { return offSquare_; }

private:
  const VyrCouplingParallel& owner_;
  const VyrCurve& guide_;
  VyrDistanceMinPtCrv nearest_;
  VyrCrvParam foot_;
  double offSquare_ = 0;
};

// Samples the signed distance along the side's edge, halves each step where the sign changes, and
// keeps the hit nearest to the wanted point. Given a place of the same side in after, it looks for
// another one; an unset place means none was found.
VyrCouplingParallel::Place VyrCouplingParallel::FindPlace(const Side& side, const Place* after) const {
  if (!tool_) throw VyrKroInputError("GeoOpInputMissing_ERR_110");
  const VyrCrvLimits limits = GetLimitsOn(*side.edge, rolling_.start ? rolling_ : GetLimits(0));
  double low = limits.GetLow().GetParam(), high = limits.GetHigh().GetParam();
  const double resolution = side.edge->GetTolerance().GetResolution();
  if (after) {
    constexpr double kBeside = 3;  // in resolutions
    const double at = after->onEdge.GetParam();
    // Divided by the speed of the edge, a length becomes a parameter: 3 resolutions of 0.001 at
    // speed 2 make 0.0015.
    const double step = kBeside * resolution / side.edge->EvalFirstDerivative(after->onEdge).Norm();
    // Only the longer part beside the known place is searched. From 0 to 10 with the place at 2
    // and a step of 0.003, that leaves 2.003 to 10.
    if (high - low <= 2 * step) return {};
    (at - low < high - at ? low : high) = at - low < high - at ? at + step : at - step;
  }
  std::vector<double> breaks;
  side.edge->GetBreaks(low, high, breaks);
  breaks.insert(breaks.begin(), low);
  breaks.push_back(high);

  Measure measure(*this, side);
  const auto eval = [&](double s) { return measure.Eval(side.edge->EvalPoint({s, limits.GetLow().GetCurve()})); };
  // Nearness is judged on the guide or on the edge, depending on where the initial point counts.
  // With no such point the first hit stays, since later ones are no nearer than 0.
  const VyrPointOnEdgeCurve* const wanted = edgeInitialisation_ ? side.onGuide : side.onEdge;
  Place best;
  double bestDistance = VyrMathInfinite;
  const auto offer = [&](double s) {
    // eval must run first, as it sets the foot and the offset read here. The sign may also change
    // by a jump between the guide's sides, or beyond the guide's end, and neither is a place on
    // the parallel.
    if (std::abs(eval(s)) > resolution || measure.GetOffSquare() > resolution) return;
    const Place place = {{s, limits.GetLow().GetCurve()}, measure.GetFoot()};
    const VyrMathPoint at =
        edgeInitialisation_ ? side.guide->EvalPoint(place.onGuide) : side.edge->EvalPoint(place.onEdge);
    const double distance = wanted ? at.DistanceTo(wanted->GetMathPoint()) : 0;
    if (distance >= bestDistance) return;
    bestDistance = distance;
    best = place;
  };
  // An end may touch the parallel within the resolution without a change of sign. After a known
  // place this is left out, because the end beside it could pass as a second hit.
  if (!after) offer(low), offer(high);
  constexpr int kSteps = 16;
  double from = low, atFrom = eval(low);
  for (std::size_t i = 0; i + 1 < breaks.size(); ++i) {
    for (int k = 1; k <= kSteps; ++k) {
      const double to = std::lerp(breaks[i], breaks[i + 1], double(k) / kSteps), atTo = eval(to);
      // Zero counts as a change, so a sample right on the parallel is not lost. If atFrom is 0,
      // the halving runs back to from itself.
      if (atFrom * atTo <= 0) {
        double a = from, b = to;
        // Ends when no number is left between a and b, so it needs no tolerance.
        for (double middle = (a + b) / 2; middle != a && middle != b; middle = (a + b) / 2) {
          (eval(middle) * atFrom > 0 ? a : b) = middle;
        }
        offer(a);
      }
      from = to;
      atFrom = atTo;
    }
  }
  return best;
}

// Finds the longest run round the middle of the first guide on which the edge is beyond one
// parallel but not the other. Needs rolling_ to be set, and writes the ends only if the middle
// itself qualifies.
bool VyrCouplingParallel::FindInside(Place (&ends)[2]) const {
  const VyrCrvLimits limits = GetLimitsOn(*sides_[0].edge, rolling_);
  const double low = limits.GetLow().GetParam(), high = limits.GetHigh().GetParam();
  constexpr double kBeside = 0.01;  // in resolutions: so near to the square of its end the guide is left
  const double beside = kBeside * GetRolling().GetTolerance().GetResolution();
  Measure measures[2] = {{*this, sides_[0]}, {*this, sides_[1]}};
  const auto isInside = [&](double s, Place& place) {
    const VyrCrvParam at(s, sides_[0].edge), onOther = GetRolling().ConvertParam(at, sides_[1].edge);
    const double beyond = measures[0].Eval(sides_[0].edge->EvalPoint(at));
    const double beyondOther = measures[1].Eval(sides_[1].edge->EvalPoint(onOther));
    place = {at, measures[0].GetFoot()};
    return beyond * beyondOther < 0 && measures[0].GetOffSquare() <= beside;
  };
  // From the place beside the middle of the guide both ways.
  VyrCrvParam middle;
  middle.SetParam(0.5, guideLimits_.IsEmpty() ? sides_[0].guide->GetLimits() : guideLimits_);
  VyrDistanceMinPtCrv nearest(nullptr, nullptr, sides_[0].guide->EvalPoint(middle), sides_[0].edge);
  nearest.SetLimits(limits);
  nearest.Run();
  const double within = nearest.GetCurveParam().GetParam();
  Place ignored;
  if (!isInside(within, ignored)) return false;
  constexpr int kSteps = 16, kHalvings = 50;
  for (const int k : {0, 1}) {
    double in = within, out = within;
    // Goes outwards while the samples stay inside; the first one outside makes in and out differ.
    // If none does, the run reaches the limit and there is nothing to halve.
    for (int i = 1; i <= kSteps && in == out; ++i) {
      out = std::lerp(within, k == 0 ? low : high, double(i) / kSteps);
      if (isInside(out, ignored)) in = out;
    }
    for (int i = 0; i < kHalvings && in != out; ++i) {
      const double between = (in + out) / 2;
      (isInside(between, ignored) ? in : out) = between;
    }
    // The last halving may have tried a place outside, so the end is measured once more at in,
    // which is known to be inside.
    isInside(in, ends[k]);
  }
  // It starts where its guide does.
  const auto getWay = [&](const Place& place) {
    return sides_[0].guide->EvalPoint(place.onGuide).DistanceTo(sides_[0].onGuide->GetMathPoint());
  };
  if (sides_[0].onGuide && getWay(ends[1]) < getWay(ends[0])) std::swap(ends[0], ends[1]);
  // Run passes the second place together with the second side's edge, so its parameter has to be
  // one of that edge.
  ends[1].onEdge = GetRolling().ConvertParam(ends[1].onEdge, sides_[1].edge);
  return !(ends[0].onGuide == ends[1].onGuide);
}

bool VyrCouplingParallel::DecideGoodPOEC(VyrPointOnEdgeCurve* a, VyrPointOnEdgeCurve* b, double& value,
                                         bool edgeInitialisation) {
  if (VyrIsMissing({a, b})) return false;
  edgeInitialisation_ = edgeInitialisation;
  // FindPlace and FindInside read these members, so they must be set before either is called.
  // Clearing chosen_ keeps a refused call from leaving an older choice to Run.
  rolling_ = {a, b};
  chosen_ = nullptr;
  const VyrCrvParam start = GetOnRolling(FindPlace(sides_[0])), end = GetOnRolling(FindPlace(sides_[1]));
  // It may run beside one of the sides all along, as near as if it lay on that.
  isInside_ = (start.IsUnset() || edgeInitialisation) && FindInside(places_);
  if (isInside_) {
    const double towards = GetOnRolling(places_[1]).GetParam();
    const auto getWay = [&](const VyrPointOnEdgeCurve* point) {
      return std::abs(point->GetParam().GetParam() - towards);
    };
    chosen_ = getWay(a) < getWay(b) ? a : b;
    value = chosen_->GetParam().GetParam();
    return true;
  }
  if (start.IsUnset()) return false;
  const double from = start.GetParam(), atA = a->GetParam().GetParam();
  if (!end.IsUnset()) {
    if (end == start) return false;
    // Takes the point on the same side of the start as the end. With the start at 2, the end at 5
    // and a at 0, the product is -6, so b is chosen.
    chosen_ = (atA - from) * (end.GetParam() - from) > 0 ? a : b;
  } else {
    // Away from an end where it starts, else to where it comes nearest to the parallel.
    Measure measure(*this, sides_[1]);
    const auto getMiss = [&](const VyrPointOnEdgeCurve* point) {
      VyrCrvParam at;
      return point->GetCrvParamOn(sides_[1].edge, at) ? std::abs(measure.Eval(sides_[1].edge->EvalPoint(at)))
                                                      : VyrMathInfinite;
    };
    const VyrMathPoint place = GetRolling().EvalPoint(start);
    const auto isThere = [&](const VyrPointOnEdgeCurve* point) {
      return point->GetMathPoint().DistanceTo(place) <= GetRolling().GetTolerance().GetResolution();
    };
    chosen_ = isThere(a) ? b : isThere(b) || getMiss(a) < getMiss(b) ? a : b;
    // Where the sides overlap it has passed the second one already, and leaves it on the way along the edge.
    const double way = chosen_->GetParam().GetParam() - from;
    // The gap is a length and is turned into a parameter here. The trial place below goes at most
    // half way to the chosen point, so it cannot pass it.
    const double gap = GetRolling().GetGap() / GetRolling().EvalFirstDerivative(start).Norm();
    const auto getMissAt = [&](double at) {
      const VyrCrvParam onSide = GetRolling().ConvertParam({at, &GetRolling()}, sides_[1].edge);
      return std::abs(measure.Eval(sides_[1].edge->EvalPoint(onSide)));
    };
    if (getMissAt(from + std::copysign(std::min(gap, 0.5 * std::abs(way)), way)) > getMissAt(from)) return false;
  }
  value = chosen_->GetParam().GetParam();
  return true;
}

VyrCrvParam VyrCouplingParallel::GetOnRolling(const Place& place) const {
  return place.onEdge.IsUnset() ? place.onEdge : GetRolling().ConvertParam(place.onEdge, &GetRolling());
}

int VyrCouplingParallel::Run() {
  // These places come from FindInside through DecideGoodPOEC and must not be searched for again.
  if (isInside_) {
    isEndOfGap_ = false;
    SetEnds(sides_[0].edge, places_[0].onEdge, sides_[1].edge, places_[1].onEdge);
    return 0;
  }
  places_[0] = FindPlace(sides_[0]);
  places_[1] = FindPlace(sides_[1]);
  isEndOfGap_ = false;
  if (places_[1].onEdge.IsUnset() && chosen_ && !places_[0].onEdge.IsUnset()) {
    // It may only dip into the gap.
    const Place back = FindPlace(sides_[0], &places_[0]);
    if (!back.onEdge.IsUnset()) {
      places_[1] = back;
      SetEnds(sides_[0].edge, places_[0].onEdge, sides_[0].edge, back.onEdge);
      return 0;
    }
  }
  // With no place on the second parallel the stretch runs up to the chosen point, provided that
  // point has a parameter on the second edge.
  isEndOfGap_ = places_[1].onEdge.IsUnset() && chosen_ && chosen_->GetCrvParamOn(sides_[1].edge, places_[1].onEdge);
  if (isEndOfGap_) {
    // The guide may end before the edge does.
    Measure measure(*this, sides_[1]);
    const double resolution = sides_[1].edge->GetTolerance().GetResolution();
    const auto isBeside = [&](const VyrCrvParam& at) {
      measure.Eval(sides_[1].edge->EvalPoint(at));
      return measure.GetOffSquare() <= resolution;
    };
    VyrCrvParam beside = GetRolling().ConvertParam(places_[0].onEdge, sides_[1].edge), beyond = places_[1].onEdge;
    if (!beside.IsUnset() && !isBeside(beyond)) {
      // Between the two sides it leaves no way along the edge.
      if (!isBeside(beside)) beyond = beside;
      constexpr int kHalvings = 50;
      // Closes in on the last place still square to the second guide. If not even the start is,
      // both bounds are equal, the loop is skipped, and the empty stretch is dropped below.
      for (int i = 0; i < kHalvings && beside != beyond; ++i) {
        VyrCrvParam middle;
        middle.SetParam(0.5, beside, beyond);
        (isBeside(middle) ? beside : beyond) = middle;
      }
      places_[1].onEdge = beside;
      isEndOfGap_ = false;
    }
    // The halving leaves the foot of its last trial in measure, so the final place is evaluated
    // again.
    measure.Eval(sides_[1].edge->EvalPoint(places_[1].onEdge));
    places_[1].onGuide = measure.GetFoot();
  }
  // A stretch without length gets no points: unset places make SetEnds store null for both.
  if (GetOnRolling(places_[0]) == GetOnRolling(places_[1])) places_[0] = places_[1] = {};
  SetEnds(sides_[0].edge, places_[0].onEdge, sides_[1].edge, places_[1].onEdge);
  return 0;
}
