#pragma once
#include "VyrErrors.h"
#include "VyrWithReason.h"

// Cuts that cannot be made, of exact and of polyhedral bodies. The reason is the parameter of the message: what() shows
// it.

inline constexpr char kVyrOpenSide[] = "the cut leaves open on which side a piece lies";
inline constexpr char kVyrFailedStep[] = "a step of the cut has failed: it may help to move one body a little";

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

// Identifier of the error when edges of the cut meet where they have no common vertex.
inline constexpr int kVyrWiresDoNotMeet = 0x20008;
// And when a pack of a wire comes round to its first edge.
inline constexpr int kVyrWireCameRound = 0x20006;

// Only in a handler, which has caught the error: throws it on, as one of the input when it tells of the cutting wires.
[[noreturn]] inline void VyrThrowCutError(const VyrSubdPropagatePositionIntError& error,
                                          std::source_location place = std::source_location::current()) {
  if (error.GetIdentifier() != kVyrWiresDoNotMeet) throw;
  throw VyrWithReason(VyrTopOpInError("TopOpInSplitShellByMultiWires_ERR_6250", "VyrQuillon", place),
                      "cutting edges meet where they have no common vertex");
}
