#pragma once
#include "VyrForward.h"
#include "VyrTopData.h"

// Takes what is narrower than the resolution out of a polyhedral body that was cut: where the cut has passed a corner
// closely it leaves edges without a length, triangles whose sides run together, and faces with tips that have no width.
// `cutting` has the edges of the cut, and only these are looked at.
void VyrDropCutSlivers(VyrBody* body, const VyrBody& cutting, VyrTopData& data);
// Takes out triangles of which one corner lies on the side across from it, but for the resolution: that side gives way
// to the other two.
void VyrDropFlatTriangles(VyrBody* body, VyrTopData& data);
