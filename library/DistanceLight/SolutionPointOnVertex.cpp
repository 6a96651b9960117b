/*
 * Represents a solution point on a vertex, whose place is that of the given geometric point, so no
 * parameter is needed.
 */
#include "SolutionPointOnVertex.h"

#include "VyrAs.h"
#include "VyrDistanceUtilities.h"
#include "VyrGeoFactory.h"
#include "VyrPoint.h"
#include "VyrVertex.h"

SolutionPointOnVertex::SolutionPointOnVertex(VyrGeoFactory* factory, VyrVertex* vertex, VyrPoint* point,
                                             VyrSoftwareConfiguration* configuration)
    : SolutionPointOnCell(factory, vertex, configuration), vertexPoint_(point) {}

VyrRef<SolutionPointOnVertex> SolutionPointOnVertex::Create(VyrGeoFactory* factory, VyrVertex* vertex, VyrPoint* point,
                                                            VyrSoftwareConfiguration* configuration) {
  if (!VyrDistanceUtilities::IsCompositeSolutionActivated(configuration)) return nullptr;
  return VyrRef<SolutionPointOnVertex>::Adopt(new SolutionPointOnVertex(factory, vertex, point, configuration));
}

VyrPoint* SolutionPointOnVertex::CreatePoint() {
  // A clone is handed out because the base removes its created point from the factory on
  // destruction, which must not happen to the vertex's own point.
  return VyrDistanceUtilities::ClonePoint(vertexPoint_, factory_, configuration_);
}

std::optional<VyrMathPoint> SolutionPointOnVertex::ComputeMathPoint() {
  // Without a point there are no coordinates, and the base then answers null.
  if (!vertexPoint_) return std::nullopt;
  return vertexPoint_->GetMathPoint();
}
