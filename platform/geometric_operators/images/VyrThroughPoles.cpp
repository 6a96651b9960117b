#include "VyrThroughPoles.h"

#include <algorithm>
#include <cmath>

#include "VyrGeoSearch.h"
#include "VyrGeoViews.h"
#include "VyrMathConstants.h"

namespace {

// In resolutions: the way on which a curve is led aside, and how near it has to come. That is a little more than one,
// since the image is made with an error of its own.
constexpr double kDetour = 100, kNear = 1.05;

// A curve with one place moved. The move fades smoothly on either side; other ends stay where they are.
class DetourView : public VyrGeoView {
public:
  DetourView(std::shared_ptr<const VyrGeoView> curve, double at, const VyrMathVector& move, double length)
      : VyrGeoView(1), curve_(std::move(curve)), at_(at), move_(move) {
    range_ = curve_->GetRange();
    corners_[0] = curve_->GetCorners(0);
    std::vector<double>& breaks = breaks_[0] = curve_->GetBreaks(0);
    VyrGeoJet jet;
    curve_->Eval(&at, 1, jet);
    const double span = length / jet.d[0].Norm();
    ends_[0] = std::max(at - span, range_.low[0]);
    ends_[1] = std::min(at + span, range_.high[0]);
    for (const double place : {ends_[0], at, ends_[1]}) {
      if (range_.low[0] < place && place < range_.high[0]) breaks.push_back(place);
    }
    std::sort(breaks.begin(), breaks.end());
    breaks.erase(std::unique(breaks.begin(), breaks.end()), breaks.end());
  }

  void Eval(const double* at, int order, VyrGeoJet& jet) const override {
    curve_->Eval(at, order, jet);
    const double span = ends_[at[0] > at_] - at_;
    const double x = span == 0 ? 0 : (at[0] - at_) / span, rate = span == 0 ? 0 : 1 / span;
    if (x >= 1) return;
    jet.point += move_ * (1 - x * x * (3 - 2 * x));
    if (order > 0) jet.d[0] += move_ * (6 * x * (x - 1) * rate);
    if (order > 1) jet.dd[0] += move_ * ((12 * x - 6) * rate * rate);
  }

  VyrGeoBounds GetBounds(const VyrGeoRange& range) const override {
    VyrGeoBounds most = curve_->GetBounds(range);
    const double middle = range.Middle(0);
    if (middle <= ends_[0] || middle >= ends_[1]) return most;
    const double rate = 1 / std::abs(ends_[middle > at_] - at_), move = move_.Norm();
    most.d[0] += 1.5 * move * rate;
    most.dd[0] += 6 * move * rate * rate;
    most.ddd[0] += 12 * move * rate * rate * rate;
    return most;
  }

private:
  std::shared_ptr<const VyrGeoView> curve_;
  double at_, ends_[2];
  VyrMathVector move_;
};

// The points whose image is the pole. Along the normal only as far as a curve and its image are equally far aside.
std::shared_ptr<const VyrGeoView> MakeSources(const VyrPole& pole, const VyrPieceTree& curve,
                                              const VyrMathVector* direction, double bound) {
  if (direction) return VyrMakeViewThrough(pole.point, *direction, curve);
  if (pole.normal.SquareNorm() == 0) return VyrMakeView(pole.point);
  constexpr double kShareOfRadius = 0.05;
  if (bound * pole.curvature > kShareOfRadius) bound = kShareOfRadius / pole.curvature;
  if (bound >= VyrMathInfinite) return VyrMakeViewThrough(pole.point, pole.normal, curve);
  return VyrMakeView(pole.point, pole.normal, -bound, bound);
}

}  // namespace

std::shared_ptr<const VyrGeoView> VyrLeadThroughPoles(std::shared_ptr<const VyrGeoView> curve, VyrPieceTree& surface,
                                                      const VyrMathVector* direction, double bound, double resolution) {
  const double near = kNear * resolution;
  for (const VyrPole& pole : surface.GetPoles()) {
    VyrPieceTree tree(curve), sources(MakeSources(pole, tree, direction, bound));
    const bool isLine = sources.GetView().GetDimension() == 1;
    std::vector<VyrGeoPlace> places;
    std::vector<VyrGeoStretch> stretches;
    VyrFindFeet(sources, tree, near, VyrFeetKind::Minima, resolution, places, stretches);
    for (VyrGeoPlace& place : places) {
      // An end that comes as near takes the pole, or a piece without a length would be left.
      for (const double end : {curve->GetRange().low[0], curve->GetRange().high[0]}) {
        VyrGeoPlace there = place;
        const double middle = 0.5 * (end + place.b[0]);
        there.b[0] = end;
        there.onB = curve->EvalPoint(&end);
        if (isLine) VyrFindNear(sources.GetView(), there.onB, there.a);
        there.onA = sources.GetView().EvalPoint(there.a);
        if (there.onA.DistanceTo(there.onB) <= near && curve->EvalPoint(&middle).DistanceTo(there.onB) <= 2 * near) {
          place = there;
        }
      }
      curve =
          std::make_shared<DetourView>(curve, place.b[0], place.onA - curve->EvalPoint(place.b), kDetour * resolution);
    }
  }
  return curve;
}
