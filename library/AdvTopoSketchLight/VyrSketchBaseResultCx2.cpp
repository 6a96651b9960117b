#include "VyrSketchBaseResultCx2.h"

#include "SketchErrors.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrTolerance.h"

namespace {

constexpr double kLengthTolerance = 0.002;  // of the expected length

}  // namespace

VyrSketchBaseResultCx2::VyrSketchBaseResultCx2(VyrGeoFactory* factory, std::unique_ptr<VyrSketchResultIteratorCx2> tree,
                                               double length, VyrSoftwareConfiguration* configuration)
    : factory_(factory), tree_(std::move(tree)), length_(length), configuration_(configuration) {}

VyrSketchBaseResultCx2::~VyrSketchBaseResultCx2() = default;

VyrSketchEndStatus VyrSketchBaseResultCx2::GetParameter(VyrFace* face, VyrSurParam& surParam,
                                                        VyrMathVector& endDirection, int* pathStatus, int mode,
                                                        double* length, VyrSurface** surface,
                                                        std::unique_ptr<VyrError>* error) {
  VyrSketchEndStatus status = VyrSketchEndNoLine;
  try {
    if (!factory_) ThrowSketchError("VyrSketchBaseResultCx2::InitParameter _Factory");
    if (!face) ThrowSketchError("VyrSketchBaseResultCx2::GetParameter iFace");
    if (!tree_) return status;
    status = VyrSketchEndSeveralLines;
    if (tree_->GetBranches().size() != 1) ThrowSketchError("VyrSketchBaseResultCx2::GetParameter _Tree");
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
                                                   double* length, VyrSurface** surface) {
  std::vector<VyrGeodesicContinuation> ends;
  int endsInside = 1;
  double reached = 0;
  const int count = tree_->GetPointDirResult(ends, endsInside, reached);
  if (pathStatus) *pathStatus = endsInside;
  if (VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_ParallelGeodesic_PtDirEnhancement)) {
    reached += tree_->GetLength();
  }
  if (count == 0) ThrowSketchError("VyrSketchBaseResultCx2::GetParameter nbrep");
  // The line may end before it comes onto the next face.
  double entry = 0;
  for (const VyrGeodesicContinuation& end : ends) entry = std::max(entry, end.entry.Norm());
  if (mode == 0) {
    // Bridged gaps blur the length, and what is left behind an edge may be too short for a piece of the line. One that
    // stops at a free border is simply short of it.
    const VyrTolerance& exactness = factory_->GetTolerance();
    double tolerance = std::max(kLengthTolerance * length_, exactness.GetResolution());
    if (tree_->IsComplete()) tolerance = std::min(tolerance, exactness.GetResolution() + entry);
    if (endsInside == 0 && count == 1) tolerance = exactness.GetLengthTolerance();
    if (std::abs(reached - length_) > tolerance) ThrowSketchError("VyrSketchBaseResultCx2::GetParameter length");
  }
  if (length) *length = reached;
  auto end = std::find_if(ends.begin(), ends.end(), [face](const auto& one) { return one.face == face; });
  const bool isThere = end != ends.end();
  if (!isThere && mode == 0) return VyrSketchEndElsewhere;
  if (!isThere) --end;
  // Lines stop on a border that is closer than the resolution to their end.
  const double missing = length_ - reached;
  if (end->face && std::abs(missing) <= factory_->GetResolution() + entry) {
    VyrMathVector onward = end->direction;
    onward.Normalize();
    end->Shift(onward * missing);
  }
  // The line may have run over a seam of the face.
  surParam = end->face ? MoveIntoTurn(*end->face, end->parameter) : end->parameter;
  endDirection = end->direction;
  if (surface && mode == 1 && end->face) *surface = end->face->GetSurface();
  return !isThere ? VyrSketchEndElsewhere : count == 1 ? VyrSketchEndFound : VyrSketchEndFoundAmongSeveral;
}
