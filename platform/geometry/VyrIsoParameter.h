#pragma once

// A direction of the parameter plane.
enum VyrIsoParameter : int {
  VyrIsoNone = 0,
  VyrIsoU = 1,        // constant U
  VyrIsoV = 2,        // constant V
  VyrIsoUnknown = 3,  // a fillet surface that cannot tell
};
