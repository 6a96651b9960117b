/*
 * Tells whether a point of a surface lies inside a loop of parameter curves (-1), on it (0) or
 * outside (1). The constructor turns the curves into sides that run in the sense of the loop, and
 * Join lays them end to end in the parameter plane. Run first measures in space whether the point
 * is on a side, and only if it is not does it add up how far the loop turns round the point in the
 * plane. The answer is kept until SetPoint drops it.
 */
#include "VyrPositionPtLoop.h"

#include "VyrCurveConfusion.h"
#include "VyrGeoSearch.h"
#include "VyrGeoViews.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrTurnAround.h"

struct VyrPositionPtLoop::Data {
  struct Side {
    VyrPCurve* curve;
    double from, to;        // in the sense of the loop
    VyrMathVector2D shift;  // whole periods that join it to the side before
    // Built once over the part of the curve in use, so that each new point is searched against the
    // same tree.
    std::shared_ptr<VyrPieceTree> tree;
  };

  VyrSurface* surface;
  VyrSurParam point;
  double tolerance;
  std::vector<Side> sides;
  VyrMathVector2D round;  // from the start of the loop to its end, null but for one that goes round a closed surface
  // Box round the shifted sides in the parameter plane; it limits which periods IsInside has to
  // try.
  double low[2], high[2];
  int position = 2;  // 2: not known yet

  VyrMathPoint2D Eval(const Side& side, double t) const {
    VyrPCrvEvalLocal local;
    side.curve->EvalUVAt(t, 0, local);
    return local.uv + side.shift;
  }
  void Join();
  bool IsOnLoop() const;
  double GetTurn(const VyrMathPoint2D& place) const;
  bool IsInside() const;
};

// Each side is moved by whole periods to where the one before ends.
void VyrPositionPtLoop::Data::Join() {
  const double periods[2] = {surface->GetPeriod(1), surface->GetPeriod(2)};
  // Nearest whole number of periods between two values: with a period of 6, from 0.1 to 6.2 gives
  // 6. A direction without a period gives 0.
  const auto turns = [&](int k, double from, double to) {
    return periods[k] > 0 ? periods[k] * std::round((to - from) / periods[k]) : 0.0;
  };
  for (int k = 0; k < 2; ++k) low[k] = VyrMathInfinite, high[k] = -VyrMathInfinite;
  for (std::size_t i = 0; i < sides.size(); ++i) {
    Side& side = sides[i];
    if (i > 0) {
      // The order counts: this side's shift is still null here, while the side before already has
      // its final one.
      const VyrMathPoint2D start = Eval(side, side.from), end = Eval(sides[i - 1], sides[i - 1].to);
      side.shift = {turns(0, start.GetX(), end.GetX()), turns(1, start.GetY(), end.GetY())};
    }
    const VyrCrvLimits piece(VyrCrvParam(side.from, side.curve), VyrCrvParam(side.to, side.curve));
    double box[4];
    // The box comes as low u, low v, high u, high v, hence k and k + 2 below.
    side.curve->GetParamBox(&piece).GetExtremities(box[0], box[1], box[2], box[3]);
    const double shifts[2] = {side.shift.GetX(), side.shift.GetY()};
    for (int k = 0; k < 2; ++k) {
      low[k] = std::min(low[k], box[k] + shifts[k]);
      high[k] = std::max(high[k], box[k + 2] + shifts[k]);
    }
  }
  // A loop that closes in the plane ends where it starts and leaves this null.
  const VyrMathPoint2D start = Eval(sides.front(), sides.front().from), end = Eval(sides.back(), sides.back().to);
  round = {turns(0, start.GetX(), end.GetX()), turns(1, start.GetY(), end.GetY())};
}

bool VyrPositionPtLoop::Data::IsOnLoop() const {
  // Measured in space, so it makes no difference in which period the parameters of the point
  // stand.
  VyrPieceTree place(VyrMakeView(surface->EvalPoint(point)));
  VyrGeoPlace nearest;
  return std::any_of(sides.begin(), sides.end(),
                     [&](const Side& side) { return VyrFindNearest(place, *side.tree, tolerance, nearest); });
}

double VyrPositionPtLoop::Data::GetTurn(const VyrMathPoint2D& place) const {
  double turn = 0;
  // Moving the place back by the shift is the same as moving the side forward. Round a closed loop
  // the sum is a full turn for a place inside and nothing for one outside.
  for (const Side& side : sides) turn += VyrGetTurnAround(*side.curve, side.from, side.to, place - side.shift);
  return turn;
}

bool VyrPositionPtLoop::Data::IsInside() const {
  const VyrMathPoint2D place(point.GetU(), point.GetV());
  // A loop round a closed surface has no inside but a left side. Three rounds of it show on which one the place lies.
  if (round.Norm() > 0) {
    double turn = 0;
    for (int k = -1; k <= 1; ++k) turn += GetTurn(place + round * k);
    return turn > 0;
  }
  // The loop may stand one or more periods away from the place.
  const double periods[2] = {surface->GetPeriod(1), surface->GetPeriod(2)}, at[2] = {place.GetX(), place.GetY()};
  int first[2] = {0, 0}, last[2] = {0, 0};
  for (int k = 0; k < 2; ++k) {
    if (periods[k] <= 0) continue;
    // Only copies of the place within the box are tried. With period 6, box 5 to 8 and the place
    // at 0.5, both bounds are 1, so just 6.5 is tested. When the first exceeds the last, the loops
    // below do nothing and the place is outside.
    first[k] = static_cast<int>(std::ceil((low[k] - at[k]) / periods[k]));
    last[k] = static_cast<int>(std::floor((high[k] - at[k]) / periods[k]));
  }
  for (int i = first[0]; i <= last[0]; ++i) {
    for (int j = first[1]; j <= last[1]; ++j) {
      // Half a turn parries rounding, as it is midway between none and a full one; the absolute
      // value lets the loop run either way.
      if (std::abs(GetTurn({at[0] + i * periods[0], at[1] + j * periods[1]})) > VyrPI) return true;
    }
  }
  return false;
}

VyrPositionPtLoop::VyrPositionPtLoop(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                     VyrSurface* surface, const VyrSurParam& point, const VyrListPtr<VyrPCurve>& curves,
                                     const VyrListPtr<VyrCrvLimits>& limits, const VyrRawCollint& orientations,
                                     double tolerance)
    : VyrGeoOperator(factory, configuration), data_(new Data) {
  data_->surface = surface;
  data_->point = point;
  // A negative tolerance asks for the resolution of the surface; zero is taken as it is.
  data_->tolerance = tolerance < 0 ? surface->GetTolerance().GetResolution() : tolerance;
  for (int i = 1; i <= curves.Size(); ++i) {
    // The lists count from 1, and a null entry in the limits stands for the whole curve.
    const VyrCrvLimits range = limits[i] ? *limits[i] : curves[i]->GetLimits();
    double from = curves[i]->ReadParam(range.GetLow()), to = curves[i]->ReadParam(range.GetHigh());
    if (orientations[i] < 0) std::swap(from, to);
    data_->sides.push_back(
        {curves[i],
         from,
         to,
         {},
         std::make_shared<VyrPieceTree>(VyrMakePartView(curves[i], range.GetLow(), range.GetHigh()))});
  }
  // Join reads the first and last side, so it needs at least one.
  if (!data_->sides.empty()) data_->Join();
}

VyrPositionPtLoop::~VyrPositionPtLoop() = default;

void VyrPositionPtLoop::SetPoint(const VyrSurParam& point) {
  data_->point = point;
  data_->position = 2;
}

int VyrPositionPtLoop::Run() {
  // The test on the loop must come first, since the turn settles nothing for a place on a side.
  // Without sides the point counts as outside.
  data_->position = data_->sides.empty() ? 1 : data_->IsOnLoop() ? 0 : data_->IsInside() ? -1 : 1;
  return 0;
}

int VyrPositionPtLoop::GetPosition() {
  if (data_->position == 2) Run();
  return data_->position;
}
