#pragma once
#include <functional>
#include <optional>
#include <utility>

#include "VyrCheckDiagnosis.h"

// Where the border of a face crosses itself.

// Visits each two border edges of a face that cross, with how they meet, until the visit answers true. An edge that
// crosses itself comes twice.
bool VyrVisitBorderCrossings(VyrFace* face,
                             const std::function<bool(VyrEdge*, VyrEdge*, VyrCheckDiagnosis::Contact)>& visit);
// Two border edges of a face that cross, the first one of them new; an edge that crosses itself comes twice. Cheap
// enough for each face that an operator hands over: only what comes near a new edge is looked at closely. Edges inside
// the face are left out.
std::optional<std::pair<VyrEdge*, VyrEdge*>> VyrFindNewBorderCrossing(const VyrFace* face,
                                                                      const std::function<bool(const VyrEdge*)>& isNew);
