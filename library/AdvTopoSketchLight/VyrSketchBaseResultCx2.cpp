#include "VyrSketchBaseResultCx2.h"

#include <algorithm>

#include "SketchErrors.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrSketchResultIteratorCx2.h"
#include "VyrTolerance.h"

namespace {

constexpr double kLengthTolerance = 0.002;  // of the expected length

}  // namespace

VyrSketchBaseResultCx2::VyrSketchBaseResultCx2(VyrGeoFactory* factory, VyrSketchResultIteratorCx2* tree, double length,
                                               VyrSoftwareConfiguration* configuration)
    : factory_(factory), length_(length) {
  if (!tree) return;
  hasLine_ = true;
  nbLines_ = tree->GetBranches().size();
  tree->GetPointDirResult(ends_, endsInside_, reached_);
  if (VyrIsAtLevel(configuration, VyrKroVersionLevel_ParallelGeodesic_PtDirEnhancement)) reached_ += tree->GetLength();
  isComplete_ = tree->IsComplete();
}

VyrSketchEndStatus VyrSketchBaseResultCx2::GetParameter(VyrFace* face, VyrSurParam& surParam,
                                                        VyrMathVector& endDirection, int* pathStatus, int mode,
                                                        double* length, VyrSurface** surface,
                                                        std::unique_ptr<VyrError>* error) const {
  VyrSketchEndStatus status = VyrSketchEndNoLine;
  try {
    if (!factory_) ThrowSketchError("VyrSketchBaseResultCx2::InitParameter _Factory");
    if (!face) ThrowSketchError("VyrSketchBaseResultCx2::GetParameter iFace");
    if (!hasLine_) return status;
    status = VyrSketchEndSeveralLines;
    if (nbLines_ != 1) ThrowSketchError("VyrSketchBaseResultCx2::GetParameter _Tree");
    status = VyrSketchEndElsewhere;
    status = ReadEnd(face, surParam, endDirection, pathStatus, mode, length, surface);
  } catch (const VyrError& thrown) {
    if (!error) throw;
    *error = thrown.Clone();
  }
  return status;
}

VyrSketchEndStatus VyrSketchBaseResultCx2::ReadEnd(const VyrFace* face, VyrSurParam& surParam,
                                                   VyrMathVector& endDirection, int* pathStatus, int mode,
                                                   double* length, VyrSurface** surface) const {
  if (pathStatus) *pathStatus = endsInside_;
  if (ends_.empty()) ThrowSketchError("VyrSketchBaseResultCx2::GetParameter nbrep");
  // The line may end before it comes onto the next face.
  double entry = 0;
  for (const VyrGeodesicContinuation& end : ends_) entry = std::max(entry, end.entry.Norm());
  if (mode == 0) {
    // Bridged gaps blur the length, and what is left behind an edge may be too short for a piece of the line. One that
    // stops at a free border is simply short of it.
    const VyrTolerance& exactness = factory_->GetTolerance();
    double tolerance = std::max(kLengthTolerance * length_, exactness.GetResolution());
    if (isComplete_) tolerance = std::min(tolerance, exactness.GetResolution() + entry);
    if (endsInside_ == 0 && ends_.size() == 1) tolerance = exactness.GetLengthTolerance();
    if (std::abs(reached_ - length_) > tolerance) ThrowSketchError("VyrSketchBaseResultCx2::GetParameter length");
  }
  if (length) *length = reached_;
  const auto found = std::ranges::find(ends_, face, &VyrGeodesicContinuation::face);
  const bool isThere = found != ends_.end();
  if (!isThere && mode == 0) return VyrSketchEndElsewhere;
  VyrGeodesicContinuation end = isThere ? *found : ends_.back();
  // Lines stop on a border that is hardly farther from their end than the resolution: behind it no piece has room.
  constexpr double kHardly = 1.5;  // in resolutions
  const double missing = length_ - reached_;
  if (end.face && std::abs(missing) <= kHardly * factory_->GetResolution() + entry) {
    VyrMathVector onward = end.direction;
    onward.Normalize();
    end.Shift(onward * missing);
  }
  // The line may have run over a seam of the face.
  surParam = end.face ? MoveIntoTurn(*end.face, end.parameter) : end.parameter;
  endDirection = end.direction;
  if (surface && mode == 1 && end.face) *surface = end.face->GetSurface();
  return !isThere ? VyrSketchEndElsewhere : ends_.size() == 1 ? VyrSketchEndFound : VyrSketchEndFoundAmongSeveral;
}
