#pragma once
#include "VyrGeoView.h"
#include "VyrTracer.h"

// The unknowns are u and v on the first surface, then on the second one; the traced point lies on the first. Closed
// directions may be left by whole turns.

// Where branches cross a contact the difference of the curvatures falls to nothing. Surfaces that hardly part are
// traced close to that place, too.
inline constexpr double kVyrHardlyParting = 1e-9;

// Where two surfaces meet.
class VyrMeetingEquations : public VyrTracedEquations {
public:
  VyrMeetingEquations(const VyrGeoView& a, const VyrGeoView& b) : VyrTracedEquations(4), a_(a), b_(b) {}
  double GetAmbiguousRatio() const override { return kVyrHardlyParting; }
  bool EvalMotion(const double* x, double* values, double* derivatives, Motion& motion) const override;

private:
  const VyrGeoView &a_, &b_;
};

// Where two surfaces that touch along a curve are nearest to each other, square to the direction in which it runs.
class VyrContactEquations : public VyrTracedEquations {
public:
  // Farther apart than the tolerance there is no contact. The size of the surfaces makes a length of an angle.
  VyrContactEquations(const VyrGeoView& a, const VyrGeoView& b, double tolerance, double size)
      : VyrTracedEquations(4), a_(a), b_(b), tolerance_(tolerance), size_(size) {}
  void SetDirection(const VyrMathVector& along) const override { along_ = along; }
  double GetAmbiguousRatio() const override { return kVyrHardlyParting; }
  bool EvalMotion(const double* x, double* values, double* derivatives, Motion& motion) const override;

private:
  const VyrGeoView &a_, &b_;
  double tolerance_, size_;
  mutable VyrMathVector along_;
};

// Places where one line is square to both surfaces: the only ones round which a closed branch can run.
class VyrCommonNormalEquations : public VyrEquations {
public:
  VyrCommonNormalEquations(const VyrGeoView& a, const VyrGeoView& b) : VyrEquations(4, 4), a_(a), b_(b) {}
  bool Eval(const double* x, double* values, double* derivatives) const override;

private:
  const VyrGeoView &a_, &b_;
};

// What the parameters of views may be, one after the other.
std::vector<VyrTraceAxis> VyrGetAxes(std::initializer_list<const VyrGeoView*> views);

// Evaluates a view in the turn that the parameters are in.
void VyrEvalTurned(const VyrGeoView& surface, const double* at, int order, VyrGeoJet& jet);

// Components of a vector along the first derivatives of a surface, as well as they can give it. False where these are
// parallel.
bool VyrSolveInTangentPlane(const VyrGeoJet& jet, const VyrMathVector& way, double& du, double& dv);
