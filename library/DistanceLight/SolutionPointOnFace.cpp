/*
 * Represents a solution point on a face by its surface parameters, from which coordinates and
 * factory points are derived on demand. It keeps the default answer of the base for coincident
 * vertices, which is none.
 */
#include "SolutionPointOnFace.h"

#include "VyrDistanceUtilities.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrPointOnSurface.h"
#include "VyrSurface.h"

namespace {

VyrSurface* GetSurface(const VyrCell* cell) {
  // The dimension guards the cast, so anything but a face gives null.
  return cell && cell->GetDimension() == 2 ? static_cast<const VyrFace*>(cell)->GetSurface() : nullptr;
}

}  // namespace

SolutionPointOnFace::SolutionPointOnFace(VyrGeoFactory* factory, VyrFace* face, const VyrSurParam& param,
                                         VyrSoftwareConfiguration* configuration)
    : SolutionPointOnCell(factory, face, configuration), param_(param) {}

VyrRef<SolutionPointOnFace> SolutionPointOnFace::Create(VyrGeoFactory* factory, VyrFace* face, const VyrSurParam& param,
                                                        VyrSoftwareConfiguration* configuration) {
  if (!VyrDistanceUtilities::IsCompositeSolutionActivated(configuration)) return nullptr;
  return VyrRef<SolutionPointOnFace>::Adopt(new SolutionPointOnFace(factory, face, param, configuration));
}

VyrPoint* SolutionPointOnFace::CreatePoint() {
  VyrSurface* const surface = GetSurface(cell_);
  // A factory is needed only for a new point; the coordinates below can be had without one.
  return surface && factory_ ? factory_->CreatePointOnSurface(surface, param_) : nullptr;
}

std::optional<VyrMathPoint> SolutionPointOnFace::ComputeMathPoint() {
  const VyrSurface* const surface = GetSurface(cell_);
  if (!surface) return std::nullopt;
  // The parameters are evaluated as given, with no test against the boundary of the face.
  return surface->EvalPoint(param_);
}
