#pragma once

// Where a piece of something that was cut lies: against the oriented normal of a shell, or beside a wire as its surface
// shows it. Callers get these numbers; the opposite side has the opposite sign.
inline constexpr short VyrSideBefore = -1;  // where the normal points; to the left of a wire
inline constexpr short VyrSideOn = 0;       // on what has cut it
inline constexpr short VyrSideBehind = 1;
inline constexpr short VyrSideUnknown = 10;  // nothing tells, or what tells disagrees
