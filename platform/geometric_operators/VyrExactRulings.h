#pragma once
#include <vector>

#include "VyrForward.h"
#include "VyrGeoView.h"
#include "VyrSurSurBranch.h"

// What an extruded surface has in common with a plane along its direction: one whole ruling for each place in which the
// profile meets the plane, cut to both ranges. They are found as well where the profile itself runs along the
// direction, so that the surface has no normal. Parameters of the extrusion come first in the nodes.
// False, with nothing added, for other pairs and where the surfaces share an area.
bool VyrFindRulings(VyrSurface* extruded, const VyrGeoRange& onExtruded, VyrSurface* plane, const VyrGeoRange& onPlane,
                    double resolution, std::vector<VyrSurSurBranch>& branches);
