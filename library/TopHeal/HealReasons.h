#pragma once

// What errors tell a host that he can mend.

inline constexpr const char* kSmoothNeighbour =
    "a changed face runs smoothly into its neighbour: give the edge between them a curve, or name it as a tangent edge";
inline constexpr const char* kWideGap =
    "surfaces that meet in a vertex of a changed face lie too far apart there: heal the body first";
inline constexpr const char* kOneSurface =
    "neighbours get new surfaces of one shape: give both of them the same surface";
inline constexpr const char* kRoundPoles =
    "a face would reach round both poles of its surface: part it between them first";

// What an error tells that knows no more than the step in which it arose.
inline const char* GetHealReason(int stage) {
  if (stage < 20) return nullptr;
  if (stage < 50) return "surfaces that are to touch along an edge do not";
  if (stage < 60) return "the surfaces around a vertex have no place in common near it";
  if (stage < 70) return "the surfaces on both sides of an edge have no curve in common near it";
  if (stage < 90) return "edges that follow each other on a face do not meet on it";
  return "the faces would turn over or leave gaps";
}
