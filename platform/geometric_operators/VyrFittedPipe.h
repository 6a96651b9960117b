#pragma once
#include <memory>

#include "VyrForward.h"
#include "VyrGeoView.h"

// Pipes of one radius that go on from each other touch in a whole circle, and cross in another curve from there. Where
// their middle lines miss each other by less than the resolution, both curves fall apart into branches that run side by
// side within it. This is the second pipe as it is meant: moved until it touches the first one, by less the farther
// away from there. Ends that are near the place fall together. Null where nothing has to be moved, and for all other
// surfaces. The second view has to stay.
std::unique_ptr<VyrGeoView> VyrFitPipe(const VyrSurface* first, const VyrGeoView& inFirst, const VyrSurface* second,
                                       const VyrGeoView& inSecond, double resolution);
