/*
 * Walks from a given pair of parameters on two views to a pair of points nearby whose distance is
 * locally least. A turn solves for a damped Newton step from first and second derivatives, keeps
 * it only if the distance falls, and damps more if not. Where a walk ends at a vanishing tangent,
 * a search on that view alone may free it, and a new walk starts from the place found. The result
 * depends on the start, so the caller has to fill in the parameters of the place first.
 */
#include "VyrNearPair.h"

#include "VyrEquations.h"

namespace {

constexpr int kMostOfPair = 4;

// Half the square of the distance as a function of all parameters.
class PairWalk {
public:
  PairWalk(const VyrGeoView& a, const VyrGeoView& b, const VyrGeoPlace& start)
      : a_(a), b_(b), na_(a.GetDimension()), n_(na_ + b.GetDimension()) {
    // The parameters of a come first, those of b from index na_ on. Both views are held by
    // reference and have to outlive the walk.
    std::copy(start.a, start.a + na_, x_);
    std::copy(start.b, start.b + n_ - na_, x_ + na_);
    Look(x_, here_);
  }

  // When the turns run out this returns false, but x_ and here_ still hold the nearest place
  // reached, as a step is taken over only if it shortens the distance.
  bool Run() {
    constexpr int kMostTurns = 200;
    double damping = 0;
    for (int turn = 0; turn < kMostTurns; ++turn) {
      double step[kMostOfPair];
      GetStep(damping, step);
      double next[kMostOfPair], length = 0, size = 1;
      for (int i = 0; i < n_; ++i) {
        next[i] = Fit(i, x_[i] + step[i]);
        length = std::max(length, std::abs(next[i] - x_[i]));
        size = std::max(size, std::abs(next[i]));
      }
      if (!std::isfinite(length)) return false;
      if (length <= 1e-14 * size) return true;
      Local there;
      Look(next, there);
      if (there.between.SquareNorm() < here_.between.SquareNorm()) {
        std::copy(next, next + n_, x_);
        here_ = there;
        damping *= 0.1;
        // Damping this small is dropped altogether, so that the last steps are plain Newton steps.
        if (damping < 1e-9) damping = 0;
      } else {
        // Near the end nothing falls any more but for rounding.
        if (length <= 1e-9 * size) return true;
        // The first refusal gives 1e-3, the second 1e-2, and so on, each shortening the next step.
        damping = damping == 0 ? 1e-3 : 10 * damping;
        if (damping > 1e12) return true;
      }
    }
    return false;
  }

  VyrGeoPlace GetPlace() const {
    VyrGeoPlace place;
    std::copy(x_, x_ + na_, place.a);
    std::copy(x_ + na_, x_ + n_, place.b);
    place.onA = here_.onA;
    place.onB = here_.onB;
    place.distance = here_.between.Norm();
    return place;
  }

private:
  struct Local {
    VyrMathPoint onA, onB;
    VyrMathVector between, d[kMostOfPair], dd[kMostOfPair][kMostOfPair];
  };

  void Look(const double* x, Local& local) const {
    VyrGeoJet jets[2];
    a_.Eval(x, 2, jets[0]);
    b_.Eval(x + na_, 2, jets[1]);
    local.onA = jets[0].point;
    local.onB = jets[1].point;
    local.between = local.onA - local.onB;
    for (int i = 0; i < n_; ++i) {
      const bool inA = i < na_;
      const int from = inA ? 0 : na_;
      const double sign = inA ? 1 : -1;
      local.d[i] = sign * jets[inA ? 0 : 1].d[i - from];
      for (int j = 0; j < n_; ++j) {
        // Second derivatives lie as uu, uv, vv: with na_ = 2, i = 3 and j = 2 give 3 + 2 - 4 = 1,
        // the mixed one of b. Across the views there is none, since neither point depends on the
        // other's parameters.
        local.dd[i][j] = (j < na_) == inA ? sign * jets[inA ? 0 : 1].dd[i + j - 2 * from] : VyrMathVector();
      }
    }
  }

  double Fit(int i, double t) const {
    const VyrGeoView& view = i < na_ ? a_ : b_;
    const int k = i < na_ ? i : i - na_;
    // A parameter that makes a whole turn may run on past its range, so the walk can cross the
    // seam.
    return view.IsWholeTurn(k) ? t : std::clamp(t, view.GetRange().low[k], view.GetRange().high[k]);
  }

  void GetStep(double damping, double* step) const {
    double matrix[kMostOfPair * kMostOfPair], right[kMostOfPair];
    bool held[kMostOfPair];
    for (int i = 0; i < n_; ++i) {
      right[i] = -(here_.between * here_.d[i]);
      // A parameter at its limit that would leave it is held.
      const double inwards = Fit(i, x_[i] + std::copysign(1.0, right[i]));
      held[i] = inwards == x_[i];
    }
    for (int i = 0; i < n_; ++i) {
      for (int j = 0; j < n_; ++j) {
        const bool off = held[i] || held[j];
        // A held parameter gets a row and column of the identity and a zero on the right, so its
        // step is zero and the others are solved without it.
        matrix[i * n_ + j] = off ? i == j : here_.d[i] * here_.d[j] + here_.between * here_.dd[i][j];
      }
      matrix[i * n_ + i] += damping * here_.d[i].SquareNorm();
      if (held[i]) right[i] = 0;
    }
    VyrSolveLeast(n_, n_, matrix, right, step, 1e-12);
    // Uphill: the second derivatives mislead, the tangents do not.
    double along = 0;
    // The right side is the negative gradient, so a positive product means that the step leads
    // downhill.
    for (int i = 0; i < n_; ++i) along += step[i] * right[i];
    if (along > 0) return;
    for (int i = 0; i < n_; ++i) {
      for (int j = 0; j < n_; ++j) {
        const bool off = held[i] || held[j];
        matrix[i * n_ + j] = off ? i == j : here_.d[i] * here_.d[j];
      }
      matrix[i * n_ + i] += damping * here_.d[i].SquareNorm();
    }
    VyrSolveLeast(n_, n_, matrix, right, step, 1e-12);
  }

  const VyrGeoView &a_, &b_;
  const int na_, n_;
  double x_[kMostOfPair];
  Local here_;
};

// At a pole one parameter of the place does not move it, which holds it there: the point opposite may lie beside it.
bool LeavePole(const VyrGeoView& view, const VyrMathPoint& opposite, double* at, VyrMathPoint& own, double& distance) {
  constexpr double kClose = 1e-6;
  if (view.GetDimension() < 2) return false;
  VyrGeoJet jet;
  view.Eval(at, 1, jet);
  const auto [least, greatest] = std::minmax({jet.d[0].Norm(), jet.d[1].Norm()});
  if (least > kClose * greatest) return false;
  double next[2] = {at[0], at[1]};
  const double nearer = VyrFindNear(view, opposite, next);
  // A gain within rounding does not count, or the walk would be started again for nothing.
  if (nearer >= distance * (1 - 1e-14)) return false;
  std::copy(next, next + 2, at);
  own = view.EvalPoint(at);
  distance = nearer;
  return true;
}

}  // namespace

bool VyrFindNearPair(const VyrGeoView& a, const VyrGeoView& b, VyrGeoPlace& place) {
  constexpr int kMostPoles = 4;
  for (int i = 0;; ++i) {
    PairWalk walk(a, b, place);
    const bool ended = walk.Run();
    place = walk.GetPlace();
    // At most four restarts, hence five walks. The second view is tried only if the first did not
    // leave a pole, and the call that succeeds has already written the new start into place.
    const bool goesOn = i < kMostPoles && (LeavePole(a, place.onB, place.a, place.onA, place.distance) ||
                                           LeavePole(b, place.onA, place.b, place.onB, place.distance));
    if (!goesOn) return ended;
  }
}
