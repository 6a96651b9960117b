#pragma once
#include "VyrErrors.h"
#include "VyrWithReason.h"

// Cuts that cannot be made, of exact and of polyhedral bodies. The reason is the parameter of the message: what() shows
// it.

// Which move helps differs: one resolution for some cuts, a hundred for others.
inline constexpr char kVyrOpenSide[] =
    "a piece of a body has no side: where the other one ends inside it, make that one larger, else it may help to move "
    "one by 0.001 to 0.1";
inline constexpr char kVyrNoCut[] =
    "the bodies do not cut each other: they are apart, only touch, or one holds the other";
inline constexpr char kVyrFailedStep[] = "a step of the cut has failed: it may help to move one body by 0.001 to 0.1";
inline constexpr char kVyrCrossedBody[] =
    "one of the bodies crosses itself, as slots do that overlap: unite its parts first, or cut by one after the other";

inline VyrTopOpInError VyrInvalidPosition(const char* reason,
                                          std::source_location place = std::source_location::current()) {
  return VyrWithReason(VyrTopOpInError("TopOpInHybOpInvalidPosition_ERR_6605", "VyrQuillon", place), reason);
}

inline constexpr char kVyrClosedWireCutOnce[] = "a closed wire falls apart only where it is cut twice";
inline constexpr char kVyrWholeOnSupport[] = "the cut leaves the wire whole on its support: try it with extrapolation";

// A wire that cannot be parted.
inline VyrTopOpInError VyrInvalidPropagate(const char* reason,
                                           std::source_location place = std::source_location::current()) {
  return VyrWithReason(VyrTopOpInError("TopOpInHybOpInvalidPropagate_ERR_6603", "VyrQuillon", place), reason);
}

// Faces that meet cannot all turn the same side outwards, as in a band with one twist.
inline VyrTopOpInError VyrCannotBeOriented(std::source_location place = std::source_location::current()) {
  return VyrWithReason(VyrTopOpInError("TopOpInShellCannotBeOriented", "VyrQuillon", place),
                       "its faces have no common outer side: after a cut it may help to move one body by 0.001 to 0.1");
}

// Identifier of the error when edges of the cut meet where they have no common vertex.
inline constexpr int kVyrWiresDoNotMeet = 0x20008;
// And when a pack of a wire comes round to its first edge.
inline constexpr int kVyrWireCameRound = 0x20006;

// Only in a handler, which has caught the error: throws it on, as one of the input when it tells of the cutting wires.
[[noreturn]] inline void VyrThrowCutError(const VyrSubdPropagatePositionIntError& error,
                                          std::source_location place = std::source_location::current()) {
  if (error.GetIdentifier() != kVyrWiresDoNotMeet) throw;
  throw VyrWithReason(
      VyrTopOpInError("TopOpInSplitShellByMultiWires_ERR_6250", "VyrQuillon", place),
      "lines of the cut cross: cut by one after the other, or it may help to move one body by 0.001 to 0.1");
}
