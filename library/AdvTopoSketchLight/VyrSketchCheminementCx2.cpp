/*
 * Presents the sketch base as a function of t with two components, u and v. Each evaluation leaves
 * its success in isValid_, which has to be read before the numbers are used.
 */
#include "VyrSketchCheminementCx2.h"

#include "VyrMathVector.h"
#include "VyrSketchBaseCx2.h"

VyrSketchCheminementCx2::VyrSketchCheminementCx2(VyrSketchBaseCx2* base, const VyrTolerance& tolerance)
    : VyrMathVectorialFunctionX(nullptr, 2, tolerance), base_(base) {}

void VyrSketchCheminementCx2::Eval(double t, double* f) {
  EvalWithError(t, f, nullptr);
}

void VyrSketchCheminementCx2::EvalWithError(double t, double* f, std::unique_ptr<VyrError>* error) {
  // Cleared first because the call may throw, and an earlier success must not survive that.
  isValid_ = false;
  double uv[2];
  isValid_ = base_->ComputePoint(t, uv, &status_, error) != 0;
  if (isValid_ && f) std::copy_n(uv, 2, f);
}

void VyrSketchCheminementCx2::EvalFirstDeriv(double t, double* d) {
  isValid_ = false;
  // Kept local, so status_ still belongs to the last point evaluated.
  int status = 1;
  isValid_ = base_->ComputeTangent(t, d, &status) != 0;
}

void VyrSketchCheminementCx2::EvalFull(double t, double& length, double& u, double& v, VyrSurface*& surface,
                                       VyrMathVector& endDirection) {
  // The base writes nothing when there is no result; the caller then gets a default vector.
  endDirection = VyrMathVector();
  isValid_ = base_->ComputeFullResult(t, &length, &u, &v, &surface, &endDirection) != 0;
}

void VyrSketchCheminementCx2::SetFace(VyrFace* face) {
  base_->SetFace(face);
}
