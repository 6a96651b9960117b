/*
 * Evaluates the equations that tell where two surfaces meet, touch or have a common normal,
 * together with their derivatives. The four unknowns are the two parameters on the first surface,
 * then the two on the second, and derivatives holds one row of four per equation. The gap is first
 * point minus second, which is why derivatives of the second surface enter with a minus. Surfaces
 * are evaluated through VyrEvalTurned, so unknowns may run on past a seam.
 */
#include "VyrSurSurEquations.h"

#include <cmath>

#include "VyrMathNormal.h"
#include "VyrSolveInPlane.h"

void VyrEvalTurned(const VyrGeoView& surface, const double* at, int order, VyrGeoJet& jet) {
  double turned[2] = {at[0], at[1]};
  for (int i = 0; i < 2; ++i) {
    const double period = surface.GetPeriod(i), low = surface.GetRange().low[i];
    if (period > 0 && (at[i] < low || at[i] > low + period)) {
      // With low 0 and period 6, 13 becomes 1 and -1 becomes 5. Exactly low + period stays, so the
      // upper end is not folded onto the lower one.
      turned[i] -= period * std::floor((at[i] - low) / period);
    }
  }
  surface.Eval(turned, order, jet);
}

namespace {

void SetRow(double* row, const VyrMathVector& value, const VyrMathVector* d, double* values, int k) {
  // Components of one vector equation.
  double coordinates[3];
  value.GetCoord(coordinates);
  for (int i = 0; i < 3; ++i) values[k + i] = coordinates[i];
  for (int j = 0; j < 4; ++j) {
    d[j].GetCoord(coordinates);
    for (int i = 0; i < 3; ++i) row[4 * i + j] = coordinates[i];
  }
}

}  // namespace

// Three equations for four unknowns leave one degree of freedom, along which a branch runs. The
// motion follows the point on the first surface, so the second pair of unknowns does not move it.
bool VyrMeetingEquations::EvalMotion(const double* x, double* values, double* derivatives, Motion& motion) const {
  VyrGeoJet a, b;
  VyrEvalTurned(a_, x, 1, a);
  VyrEvalTurned(b_, x + 2, 1, b);
  const VyrMathVector d[4] = {a.d[0], a.d[1], -b.d[0], -b.d[1]};
  SetRow(derivatives, a.point - b.point, d, values, 0);
  motion.point = a.point;
  motion.d[0] = a.d[0];
  motion.d[1] = a.d[1];
  motion.d[2] = motion.d[3] = VyrMathVector();
  return true;
}

bool VyrContactEquations::EvalMotion(const double* x, double* values, double* derivatives, Motion& motion) const {
  VyrGeoJet a, b;
  VyrEvalTurned(a_, x, 2, a);
  VyrEvalTurned(b_, x + 2, 2, b);
  const VyrMathVector gap = a.point - b.point;
  // The equations below leave out the gap along the normal, so it has to be limited here.
  if (gap.Norm() > tolerance_) return false;
  VyrMathVector n, nu, nv, m, mu, mv;
  if (!VyrMathNormal::Eval(a.d[0], a.d[1], a.dd[0], a.dd[1], a.dd[2], n, nu, nv)) return false;
  if (!VyrMathNormal::Eval(b.d[0], b.d[1], b.dd[0], b.dd[1], b.dd[2], m, mu, mv)) return false;

  const VyrMathVector d[4] = {a.d[0], a.d[1], -b.d[0], -b.d[1]};
  const VyrMathVector none, across = along_ ^ n, dn[4] = {nu, nv, none, none}, dm[4] = {none, none, mu, mv};
  values[0] = gap * along_;
  values[1] = gap * across;
  // Zero when m has no part along across; a tilt of m along along_ is not seen. The factor turns
  // the sine into a length comparable with the gaps: 0.001 at size_ 100 counts as 0.1.
  values[2] = size_ * (n * (along_ ^ m));
  for (int j = 0; j < 4; ++j) {
    derivatives[j] = d[j] * along_;
    // across turns with n, hence the second term; along_ is constant and needs none above.
    derivatives[4 + j] = d[j] * across + gap * (along_ ^ dn[j]);
    derivatives[8 + j] = size_ * (dn[j] * (along_ ^ m) + n * (along_ ^ dm[j]));
  }
  motion.point = a.point;
  motion.d[0] = a.d[0];
  motion.d[1] = a.d[1];
  motion.d[2] = motion.d[3] = VyrMathVector();
  return true;
}

bool VyrCommonNormalEquations::Eval(const double* x, double* values, double* derivatives) const {
  VyrGeoJet a, b;
  VyrEvalTurned(a_, x, 2, a);
  VyrEvalTurned(b_, x + 2, 2, b);
  const VyrMathVector gap = a.point - b.point, d[4] = {a.d[0], a.d[1], -b.d[0], -b.d[1]};
  // Not normalized, so the product rule alone gives nu and nv.
  const VyrMathVector n = a.d[0] ^ a.d[1];
  const VyrMathVector nu = (a.dd[0] ^ a.d[1]) + (a.d[0] ^ a.dd[1]), nv = (a.dd[1] ^ a.d[1]) + (a.d[0] ^ a.dd[2]);
  const VyrMathVector none, dn[4] = {nu, nv, none, none};
  // The gap is square to the first surface, the first normal square to the second one. These equations hold at a
  // touch too, where the gap alone would say nothing.
  const VyrMathVector dda[2][4] = {{a.dd[0], a.dd[1], none, none}, {a.dd[1], a.dd[2], none, none}};
  const VyrMathVector ddb[2][4] = {{none, none, b.dd[0], b.dd[1]}, {none, none, b.dd[1], b.dd[2]}};
  for (int k = 0; k < 2; ++k) {
    values[k] = gap * a.d[k];
    values[2 + k] = n * b.d[k];
    for (int j = 0; j < 4; ++j) {
      derivatives[4 * k + j] = d[j] * a.d[k] + gap * dda[k][j];
      derivatives[4 * (2 + k) + j] = dn[j] * b.d[k] + n * ddb[k][j];
    }
  }
  return true;
}

bool VyrSolveInTangentPlane(const VyrGeoJet& jet, const VyrMathVector& way, double& du, double& dv) {
  return VyrSolveInPlane(jet.d[0], jet.d[1], way, du, dv);
}

// The order of the views sets the order of the axes, which has to match that of the unknowns. A
// period of 0 marks a direction that is not a whole turn, even if the surface itself is periodic
// there.
std::vector<VyrTraceAxis> VyrGetAxes(std::initializer_list<const VyrGeoView*> views) {
  std::vector<VyrTraceAxis> axes;
  for (const VyrGeoView* view : views) {
    for (int i = 0; i < view->GetDimension(); ++i) {
      axes.push_back({view->GetRange().low[i], view->GetRange().high[i], view->IsWholeTurn(i) ? view->GetPeriod(i) : 0,
                      view->GetBreaks(i)});
    }
  }
  return axes;
}
