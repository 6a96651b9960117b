#pragma once
#include "VyrForward.h"

// Whether the two faces of an edge go through a foreign face along that edge: it lies inside the face, or on its border
// with another one, and they leave it on different sides, each farther than gaps may part them. One by one they only
// touch the face there.
bool VyrLeadsThrough(VyrEdge& edge, const VyrFace& face, const VyrBody& body);
