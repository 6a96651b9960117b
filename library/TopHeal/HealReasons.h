#pragma once

// What errors tell a host that he can mend.

inline constexpr const char* kSmoothNeighbour =
    "a changed face runs smoothly into its neighbour: give the edge between them a curve, or name it as a tangent edge";
inline constexpr const char* kWideGap =
    "surfaces that meet in a vertex of a changed face lie too far apart there: heal the body first";
