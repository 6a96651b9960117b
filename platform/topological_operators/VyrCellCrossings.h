#pragma once
#include <optional>

#include "VyrCheckDiagnosis.h"

class VyrSideBySide;

// Where cells meet although they should not. Neighbours may meet at the cells that they share, and nowhere else.

// How two edges or two faces meet beside the cells that they share: faces that do not go through each other touch. The
// places become domains of the body, if given.
std::optional<VyrCheckDiagnosis::Contact> VyrFindContact(VyrCell* a, VyrCell* b, VyrBody* places = nullptr);
// Who asks for many pairs of the same faces keeps what was found out about each.
bool VyrDoFacesCross(VyrFace* a, VyrFace* b, VyrSideBySide* views = nullptr);
