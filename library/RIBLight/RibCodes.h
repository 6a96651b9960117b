#pragma once

// Numbers that several parts of the ribs use.

// Trace option that tells how cuts are synchronised.
inline constexpr int kSynchroniseDebug = 10;

// How two faces meet in an edge.
inline constexpr int kSharp = 1, kSmooth = 2;

// Instead of a side, -1 or 1.
inline constexpr int kNoSide = 2, kAnySide = 2;

// Direction of an insertion between two nuplets.
inline constexpr int kInsideRib = 2;

// Bit of the type of a support.
inline constexpr int kGuideSupport = 2;

// Bit of the type of a contact.
inline constexpr int kOnCutLink = 8;

// Less than this part of a gap is no gain.
inline constexpr double kWorthwhile = 0.99;
