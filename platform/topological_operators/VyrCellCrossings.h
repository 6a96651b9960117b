#pragma once
#include <functional>
#include <optional>
#include <utility>

#include "VyrCheckDiagnosis.h"

class VyrSideBySide;

// Where cells meet although they should not. Neighbours may meet at the cells that they share, and nowhere else.

// Visits each two border edges of a face that cross, with how they meet, until the visit answers true. An edge that
// crosses itself comes twice.
bool VyrVisitBorderCrossings(VyrFace* face,
                             const std::function<bool(VyrEdge*, VyrEdge*, VyrCheckDiagnosis::Contact)>& visit);
// Two border edges of a face that cross, the first one of them new; an edge that crosses itself comes twice. Cheap
// enough for each face that an operator hands over: only what comes near a new edge is looked at closely. Edges inside
// the face are left out.
std::optional<std::pair<VyrEdge*, VyrEdge*>> VyrFindNewBorderCrossing(const VyrFace* face,
                                                                      const std::function<bool(const VyrEdge*)>& isNew);
// How two edges or two faces meet beside the cells that they share: faces that do not go through each other touch. The
// places become domains of the body, if given.
std::optional<VyrCheckDiagnosis::Contact> VyrFindContact(VyrCell* a, VyrCell* b, VyrBody* places = nullptr);
// Who asks for many pairs of the same faces keeps what was found out about each.
bool VyrDoFacesCross(VyrFace* a, VyrFace* b, VyrSideBySide* views = nullptr);
