#pragma once

class VyrSurface;
class VyrSurLimits;

// The largest turn of the normal over a line of the surface on which one parameter stays the same, in radians, as found
// at some places along it: 0 where the surface is smooth there.
double VyrGetCreaseAngle(const VyrSurface& surface, const VyrSurLimits& part, int direction, double place);
