#pragma once
class VyrSurface;

// Moves a place of a surface, given by its parameters, to the pole or apex within reach. The parameter that does not
// count there is kept; answers which one it is (0 or 1), -1 when no pole is near.
int VyrMoveToPole(const VyrSurface& surface, double reach, double* at);
