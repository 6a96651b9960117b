/*
 * Traces a geodesic on a shell from a start that can be moved, reusing one operator throughout.
 * SetStart places the operator and records the same start as a key, and Compute then either traces
 * the line or asks known_ for it under that key. Once a list of distances is set, Compute fills
 * point sets instead and returns null.
 */
#include "VyrEndPointGeodesicCx2.h"

#include "SketchTrace.h"
#include "VyrFace.h"
#include "VyrMathSetOfPointsND.h"
#include "VyrShell.h"
#include "VyrSketchBaseResultCx2.h"
#include "VyrSketchResultIteratorCx2.h"

VyrEndPointCx2::~VyrEndPointCx2() {
  const SketchTraceScope trace("VyrEndPointCx2::Destructeur");
}

VyrEndPointGeodesicCx2::VyrEndPointGeodesicCx2(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                               VyrBody* body, VyrShell* shell)
    : factory_(factory),
      configuration_(configuration),
      geodesic_(factory, configuration, body, shell, nullptr, nullptr, 0),
      start_(shell, 0, nullptr, {}) {}

void VyrEndPointGeodesicCx2::SetTolerance(double tolerance) {
  geodesic_.SetTolerance(tolerance);
  // SetStart copies this value into the key, so a tolerance set later enters the key only with the
  // next SetStart.
  tolerance_ = tolerance;
}

void VyrEndPointGeodesicCx2::SetStart(VyrFace* face, VyrSurParam& surParam, VyrMathVector& direction, double length) {
  geodesic_.ChangePoint(face, &surParam);
  geodesic_.ChangeTangent(&direction);
  geodesic_.ChangeLength(length);
  const VyrShell* const shell = std::get<const VyrShell*>(start_);
  // The cell count is part of the key, so a shell that has gained or lost cells no longer matches
  // its earlier lines.
  start_ = {
      shell,
      shell ? shell->GetNbCells() : 0,
      face,
      {surParam.GetU(), surParam.GetV(), direction.GetX(), direction.GetY(), direction.GetZ(), length, tolerance_}};
}

std::unique_ptr<VyrSketchBaseResultCx2> VyrEndPointGeodesicCx2::Compute(double length) {
  if (GetEnhancement()) geodesic_.SetEnhancement();
  if (!distances_) {
    const auto trace = [&] {
      geodesic_.Run();
      return VyrSketchBaseResultCx2(factory_, geodesic_.GetResultTree().get(), length, configuration_);
    };
    return std::make_unique<VyrSketchBaseResultCx2>(known_ ? known_->Get(start_, trace) : trace());
  }
  geodesic_.SetPointSets(std::make_unique<VyrMathSetOfPointsND>(3, distances_->Size()),
                         std::make_unique<VyrMathSetOfPointsND>(6, distances_->Size()));
  geodesic_.SetDistances(distances_);
  // This replaces the operator's tolerance, which stays at -1 until SetTolerance is called again.
  geodesic_.SetTolerance(-1);
  geodesic_.Run();
  return nullptr;
}

void VyrEndPointGeodesicCx2::SetDistances(VyrRawColldouble* distances) {
  // Null keeps the earlier list, so there is no way back to single lines through this method.
  if (distances) distances_ = distances;
}

void VyrEndPointGeodesicCx2::AddSupportFaces(const VyrRawCollPV& faces) {
  VyrListPtrVyrFace added;
  for (void* const face : faces) added.Append(static_cast<VyrFace*>(face));
  geodesic_.AddFaces(added);
}
