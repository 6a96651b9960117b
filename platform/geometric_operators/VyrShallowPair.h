#pragma once
#include "VyrPieceTree.h"
#include "VyrTracer.h"

// How the gap between two smooth pieces changes that run nearly parallel: measured in nine places of the smaller one,
// since bounds of each piece alone do not tell how little they differ.
struct VyrShallowPair {
  enum Fate {
    Unclear,      // the pieces may hide more
    Together,     // within the resolution, at one distance all over
    Apart,        // farther than the resolution, or without a crossing
    CrossesOnce,  // along one line at most
  } fate = Unclear;
  // The four parameters of a place where they are together or cross, as near as the measures tell.
  double at[4] = {};
  // The sine of their angle there.
  double slope = 0;
  // In which a crossing runs, and by which angle it may turn on the piece.
  VyrMathVector way;
  double bend = 0;
  // A curve may run through on which the pieces are nearer than on both sides of it.
  bool mayHoldValley = false;

  bool IsSettled() const { return fate == Apart || fate == CrossesOnce; }
};

VyrShallowPair VyrMeasureShallowPair(const VyrGeoView& a, const VyrPiece& onA, const VyrGeoView& b, const VyrPiece& onB,
                                     double resolution);
