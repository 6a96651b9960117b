#pragma once
#include "VyrGeoSearch.h"

// The local minimum of the distance of two inputs that the way downhill from a start leads to, borders included, in
// place. Good to rounding, also where the two touch. False when the way does not end.
bool VyrFindNearPair(const VyrGeoView& a, const VyrGeoView& b, VyrGeoPlace& place);
