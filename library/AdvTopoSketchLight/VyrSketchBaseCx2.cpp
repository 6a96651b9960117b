/*
 * Turns a parameter t into a place and a tangent on the target face. The start point is evaluated
 * at t, the end point object runs a line from there over the distance found, and the end of that
 * line is read on the target face. Points and tangents come from the same four numbers, which are
 * kept per t, so asking for both at one t runs the line once. The full result bypasses this store.
 * Until a target face is set, the evaluations return 0.
 */
#include "VyrSketchBaseCx2.h"

#include "VyrEndPointCx2.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrSketchBaseResultCx2.h"
#include "VyrStartPointCx2.h"
#include "VyrTolerance.h"

VyrSketchBaseCx2::VyrSketchBaseCx2(VyrGeoFactory* factory, VyrSoftwareConfiguration*, VyrStartPointCx2* startPoint,
                                   VyrEndPointCx2* endPoint)
    : startPoint_(startPoint),
      endPoint_(endPoint),
      domainEnd_((factory ? factory->GetTolerance() : VyrGetDefaultTolerance()).GetModelSize()) {}

VyrSketchBaseCx2::~VyrSketchBaseCx2() = default;

void VyrSketchBaseCx2::SetFace(VyrFace* face) {
  // Stored values are parameters on the old face and mean nothing on another one; setting the same
  // face again keeps them.
  if (face != targetFace_) cache_.clear();
  targetFace_ = face;
}

std::unique_ptr<VyrSketchBaseResultCx2> VyrSketchBaseCx2::ComputeResult(double t) {
  VyrFace* face = nullptr;
  VyrSurParam start;
  VyrMathVector direction;
  // Starts negative so that an evaluation that leaves it untouched counts as a failure below. A
  // distance of 0 still passes.
  double distance = -1;
  startPoint_->Eval(t, face, start, direction, distance);
  if (distance < 0 || !endPoint_) return nullptr;
  endPoint_->SetStart(face, start, direction, distance);
  return endPoint_->Compute(distance);
}

int VyrSketchBaseCx2::FindValues(double t, double values[4], int* status) {
  if (!targetFace_) return 0;
  if (GetFromCache(t, values, status)) return 1;
  const std::unique_ptr<VyrSketchBaseResultCx2> result = ComputeResult(t);
  if (!result) return 0;
  VyrSurParam end;
  VyrMathVector direction;
  int pathStatus = 1;
  const VyrSketchEndStatus found =
      result->GetParameter(targetFace_, end, direction, &pathStatus, 0, nullptr, nullptr, nullptr);
  // An end among several is accepted here, while ComputeFullResult reports success only for a
  // single one. Failures are not stored, so asking again for the same t runs the line again.
  if (found != VyrSketchEndFound && found != VyrSketchEndFoundAmongSeveral) return 0;
  values[0] = end.GetU(), values[1] = end.GetV();
  startPoint_->ComputeEndTangency(targetFace_, end, direction, values + 2);
  PutInCache(t, values, pathStatus);
  if (status) *status = pathStatus;
  return 1;
}

int VyrSketchBaseCx2::ComputePoint(double t, double uv[2], int* status, std::unique_ptr<VyrError>* error) {
  double values[4];
  try {
    if (!FindValues(t, values, status)) return 0;
  } catch (const VyrError& thrown) {
    // Without a receiver the error goes on to the caller, as it does from ComputeTangent. In
    // either case uv is written only on success.
    if (!error) throw;
    *error = thrown.Clone();
    return 0;
  }
  std::copy_n(values, 2, uv);
  return 1;
}

int VyrSketchBaseCx2::ComputeTangent(double t, double ab[2], int* status) {
  double values[4];
  if (!FindValues(t, values, status)) return 0;
  std::copy_n(values + 2, 2, ab);
  return 1;
}

int VyrSketchBaseCx2::ComputeFullResult(double t, double* length, double* u, double* v, VyrSurface** surface,
                                        VyrMathVector* endDirection) {
  const std::unique_ptr<VyrSketchBaseResultCx2> result = targetFace_ ? ComputeResult(t) : nullptr;
  if (!result) return 0;
  VyrSurParam end;
  VyrMathVector direction;
  // Mode 1 skips the length check and falls back on the last end when the line misses the target
  // face. The outputs can therefore be filled although 0 is returned.
  const VyrSketchEndStatus found =
      result->GetParameter(targetFace_, end, direction, nullptr, 1, length, surface, nullptr);
  if (u) *u = end.GetU();
  if (v) *v = end.GetV();
  if (endDirection) *endDirection = direction;
  return found == VyrSketchEndFound;
}

void VyrSketchBaseCx2::GetLimits(double& start, double& end, double& step) const {
  start = 0;
  end = domainEnd_;
  step = end / 20;
}

int VyrSketchBaseCx2::GetFromCache(double t, double values[4], int* status) const {
  // The comparison is exact: a t that differs in its last bit is computed anew.
  const auto known = std::find_if(cache_.begin(), cache_.end(), [t](const Known& one) { return one.t == t; });
  if (known == cache_.end()) return 0;
  std::copy_n(known->values, 4, values);
  if (status) *status = known->status;
  return 1;
}

void VyrSketchBaseCx2::PutInCache(double t, const double values[4], int status) {
  cache_.push_back({t, {values[0], values[1], values[2], values[3]}, status});
}
