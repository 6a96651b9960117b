#pragma once
#include "VyrForward.h"

// Polyhedral body from an exact one, domain for domain: edges become segments, faces triangles, volumes stay volumes.
// Unbounded planes and lines come over whole. The journal tells what became of each cell. Null for a null body.
VyrBody* VyrCreatePolyBody(VyrGeoFactory* factory, VyrTopData* data, VyrBody* exact, const VyrTessSettings& settings);
// The same, but cylinders and cones take over corners and sides of another polyhedral body that stands for their
// surfaces.
VyrBody* VyrCreateFittingPolyBody(VyrGeoFactory* factory, VyrTopData* data, VyrBody* exact,
                                  const VyrTessSettings& settings, const VyrBody& polyhedral);
