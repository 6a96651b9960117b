#pragma once
#include "VyrForward.h"
#include "VyrTopData.h"

// Takes what is narrower than the resolution out of a polyhedral body that was cut: where the cut has passed a corner
// closely it leaves edges without a length, triangles whose sides run together, and faces with tips that have no width.
// `cutting` has the edges of the cut, and only these are looked at.
void VyrDropCutSlivers(VyrBody* body, const VyrBody& cutting, VyrTopData& data);
