#pragma once
#include "VyrOptions.h"

// The options of a parallel that are not those of its tools. A new one is a member here, and a line at the end of
// `kParallelOptions` with the next version, which records and replays it. Hosts set it through `GetOptions` of the
// operator, the steps of the run read it from `options_`, and the parallels of several wires take over all of them.
struct VyrParallelOptions {
  // The parallels of the wire's pieces are not cut against one another.
  int noTrim = 0;
  // 1: edges that run against the wire are dealt with, not refused.
  int allowsTwists = 0;
  // Runs of short segments become one edge.
  int simplifiesPolylines = 0;
  // The law may jump.
  int allowsJumps = 0;
  // That of the shell when it is negative.
  double layDownTolerance = -1;
  // Beyond the ends of the wire: 0 none, 1 tangent, 2 curvature; and -1 backward, 0 none, 1 forward, 2 both.
  short extrapolationMode = 0, extrapolationDirection = 0;
  // Hosts may set it; no step asks.
  unsigned char isSimplified = 1;
};

constexpr short kParallelVersion = 4;
// A record holds those of the tools between the two.
constexpr VyrOption<VyrParallelOptions> kFirstParallelOptions[] = {
    {"iTwisted", &VyrParallelOptions::allowsTwists, 3}, {"iSimplif", &VyrParallelOptions::simplifiesPolylines, 3}};
// The keys are older than the meaning of the values.
constexpr VyrOption<VyrParallelOptions> kParallelOptions[] = {
    {"ExtrapolContinuity", &VyrParallelOptions::extrapolationMode, 4},
    {"ExtrapolMode", &VyrParallelOptions::extrapolationDirection, 4}};
