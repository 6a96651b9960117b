#pragma once
#include "VyrMathVector.h"
#include "VyrMathVectorialFunctionX.h"

// Whether a place of the function has a point: none, a point on a sound path, or another point.
enum VyrPointLocation : int { VyrPointElsewhere = 0, VyrPointOnPath = 1, VyrNoValidPoint = 2 };

// Function that is discretised and marched along. Its owner asks the safe forms, which answer 0 where Eval throws: he
// then takes the next t, and the curve ends where the solutions end.
class VyrMathQuickDiscretizeFunctionX : public VyrMathVectorialFunctionX {
public:
  VYR_META_CLASS(VyrMathQuickDiscretizeFunctionX, VyrMathVectorialFunctionX)
  using VyrMathVectorialFunctionX::VyrMathVectorialFunctionX;

  virtual unsigned char EvalPoint(double t, double* f, VyrPointLocation* location);
  virtual unsigned char EvalDerivAtPoint(double t, double* d);
  // All points at several distances from one traced line; the second set holds (u, v), the tangent and the index of the
  // face. The sets stay the function's.
  virtual unsigned char EvaluatePoint(double, VyrMathSetOfPointsND**, VyrMathSetOfPointsND**) { return 0; }
  // Asked before the interval is split again; 0 stops.
  virtual unsigned char ContinueDichotomy(double, double) { return 1; }
  virtual VyrMathSetOfPointsND* GetSolutionPoints() { return nullptr; }

  // In the coupling mode Eval leaves its answer here instead of in f. False before the first one.
  void SetInfo(double length, double u, double v, const VyrMathVector& endDirection);
  bool GetInfo(double& length, double& u, double& v, VyrMathVector& endDirection) const;

  // Told by the owner: the faces that indices mean, the edge where a line stopped, the tolerance, and that results go
  // through the connect tool.
  virtual void SetSupportFacesList(VyrRawCollPV&) {}
  virtual void SetEndEdgeInformation(double, unsigned char) {}
  virtual void SetTolerance(double) {}
  virtual void CouplingCrvValidationCheckOn() {}

private:
  bool hasInfo_ = false;
  double length_ = 0, u_ = 0, v_ = 0;
  VyrMathVector endDirection_;
};
