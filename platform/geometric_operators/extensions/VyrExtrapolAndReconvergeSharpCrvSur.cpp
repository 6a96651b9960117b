/*
 * Finds where a line meets a surface, and extends the surface if the meeting lies beyond its
 * limits by no more than a given amount. Run solves for the two surface parameters from a start
 * place, and if the surface does not reach the solution it extends the surface and solves again
 * from there, three times at most. Both getters start Run on first use and then read what it left
 * in found_, meets_ and extended_. The surface itself is changed, and it may stay extended even if
 * no meeting is reported.
 */
#include "VyrExtrapolAndReconvergeSharpCrvSur.h"

#include <algorithm>
#include <cmath>

#include "VyrEquations.h"
#include "VyrIsMissing.h"
#include "VyrMathAxis.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

namespace {

// Where a surface, carried on beyond its limits, meets a line.
class LineEquations : public VyrEquations {
public:
  // The line is the third axis of the frame, so a point lies on it where its first two frame
  // coordinates are zero: two equations for two unknowns. The surface is held by reference and
  // must outlive this object.
  LineEquations(const VyrSurface& surface, const VyrMathLine& line)
      : VyrEquations(2, 2), surface_(surface), frame_(VyrMathAxis::FromNormal(line.GetOrigin(), line.GetDirection())) {}
  bool Eval(const double* x, double* values, double* derivatives) const override {
    VyrSurDerivatives at;
    surface_.EvalAt(x[0], x[1], 1, at);
    const VyrMathVector place = frame_.ToFrame(at.GetPoint());
    values[0] = place.GetX();
    values[1] = place.GetY();
    // Row by row: the first coordinate by u and by v, then the second by u and by v.
    derivatives[0] = at(1, 0) * frame_.GetFirstDirection();
    derivatives[1] = at(0, 1) * frame_.GetFirstDirection();
    derivatives[2] = at(1, 0) * frame_.GetSecondDirection();
    derivatives[3] = at(0, 1) * frame_.GetSecondDirection();
    return true;
  }

private:
  const VyrSurface& surface_;
  VyrMathAxis frame_;
};

}  // namespace

VyrExtrapolAndReconvergeSharpCrvSur::VyrExtrapolAndReconvergeSharpCrvSur(VyrGeoFactory* factory,
                                                                         VyrSoftwareConfiguration* configuration,
                                                                         VyrSurface* surface, const VyrSurParam& start,
                                                                         const VyrMathLine& line, double length)
    : VyrGeoOperator(factory, configuration), surface_(surface), start_(start), line_(line), length_(length) {}

int VyrExtrapolAndReconvergeSharpCrvSur::Run() {
  done_ = true;
  meets_ = extended_ = false;
  const double resolution = surface_->GetTolerance().GetResolution();
  const LineEquations equations(*surface_, line_);
  // The surface is evaluated beyond its limits first; what it is there after an extension is then asked again.
  for (int turn = 0; turn < 3; ++turn) {
    double x[2];
    (turn == 0 ? start_ : found_).GetParams(x[0], x[1]);
    const VyrRefinement refined = VyrRefine(equations, x);
    if (!refined.converged || refined.residual > resolution / 100) return 0;
    // Beside a pole the way may lead round it many times.
    for (int k : {0, 1}) {
      const double period = surface_->GetPeriod(k + 1), start = k == 0 ? start_.GetU() : start_.GetV();
      // More than one period away from the start is refused: with a period of 360 and a start at
      // 10, a solution at 400 is 390 away and ends the run without a meeting.
      if (period > 0 && std::abs(x[k] - start) > period) return 0;
    }
    found_ = VyrSurParam(x[0], x[1], surface_);
    if (surface_->GetMaxLimits().IsContaining(found_, surface_->GetTolerance().GetParametricTolerance())) {
      meets_ = true;
      return 0;
    }
    double low[2], high[2];
    surface_->GetMaxLimits().GetExtremities(low[0], low[1], high[0], high[1]);
    // A closed surface has all there is beyond its seam.
    for (int k : {0, 1}) {
      if (surface_->GetPeriod(k + 1) > 0) x[k] = std::clamp(x[k], low[k], high[k]);
    }
    const VyrSurParam wantedPlace(x[0], x[1], surface_);
    // The largest overshoot over the four sides, in parameters. With u from 0 to 10, a solution at
    // u = 12 and v inside its limits, it is 2. Zero or less means inside, which clamping a closed
    // direction can bring about; found_ keeps the parameters from before the clamping.
    const double past = std::max({low[0] - x[0], x[0] - high[0], low[1] - x[1], x[1] - high[1]});
    if (past <= 0) {
      meets_ = true;
      return 0;
    }
    VyrMathVector normal;
    if (past > length_ || (avoidsSingularity_ && !surface_->EvalNormal(found_, normal))) return 0;
    VyrSurLimits wanted = surface_->GetLimits();
    wanted.AddInside(wantedPlace);
    const VyrSurLimits before = surface_->GetMaxLimits();
    const bool reached = surface_->Extend(wanted);
    // Judged by the maximum limits before and after, not by the answer of Extend, so growth that
    // stops short of the wanted place counts as well.
    extended_ = extended_ || !before.IsContaining(surface_->GetMaxLimits());
    if (!reached) return 0;
  }
  return 0;
}

bool VyrExtrapolAndReconvergeSharpCrvSur::GetReconvergedSurParam(VyrSurParam& param) {
  if (!done_) Run();
  if (meets_) param = found_;
  return meets_;
}

bool VyrExtrapolAndReconvergeSharpCrvSur::SurfaceHasBeenExtrapolated() {
  if (!done_) Run();
  return extended_;
}

VyrExtrapolAndReconvergeSharpCrvSur* VyrCreateExtrapolAndReconvergeSharpCrvSur(VyrGeoFactory* factory,
                                                                               VyrSoftwareConfiguration* configuration,
                                                                               VyrSurface* surface,
                                                                               const VyrSurParam& start,
                                                                               const VyrMathLine& line, double length) {
  if (VyrIsMissing({surface})) return nullptr;
  return new VyrExtrapolAndReconvergeSharpCrvSur(factory, configuration, surface, start, line, length);
}
