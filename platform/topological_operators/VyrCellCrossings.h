#pragma once
#include <functional>

#include "VyrCheckDiagnosis.h"

// Where cells meet although they should not. Neighbours may meet at the cells that they share, and nowhere else.

// Visits each two border edges of a face that cross, with how they meet, until the visit answers true.
bool VyrVisitBorderCrossings(VyrFace* face,
                             const std::function<bool(VyrEdge*, VyrEdge*, VyrCheckDiagnosis::Contact)>& visit);
bool VyrDoFacesCross(VyrFace* a, VyrFace* b);
