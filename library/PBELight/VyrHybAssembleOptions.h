#pragma once
#include <iterator>
#include <optional>

#include "VyrOptions.h"

// What the three joins can be told. One that is not chosen stands for what the level of the run or the environment
// says. A new one is a member here and a row at the end of the table below, with the next version: record, dump and the
// comparison with an earlier run follow. Callers set it in VyrExtHybAssemble::GetOptions, or by a function of its own
// where more is to be done.
struct VyrHybAssembleOptions {
  bool borderMode = true;
  bool firstPassMode = true;
  bool quickMode = false;
  bool simplifyMode = false;
  bool simplifyModeForNoChange = false;  // in older models also where the join has rebuilt no face
  int keepSmallEdges = 0;
  bool angleMode = false;
  double angleValue = 180;  // degrees
  bool suppressMode = false;
  bool volumeCreationMode = false;
  bool returnSeparateBodies = false;
  bool isFullAuthorised = false;
  std::optional<bool> makeConvexity, correctTargetJournals, allMergedEdgesRequired;

  // ---- Of the new join
  short nonManifoldAllowed = -1;  // -1 by level and result, 1 within the resolution, 2 within the tolerance
  std::optional<bool> mergeEdgesFromSameShell, useEdgeCurveForMerge, keepElemTillDelete;
  std::optional<bool> doRegularization, cleanBorderMode, mergeInternalEdges, coincidenceDetection;

  // ---- Of the classic join
  short firstPassIsRunning = 0;
  double tolForWarningOnSharedCells = -1;

  friend bool operator==(const VyrHybAssembleOptions&, const VyrHybAssembleOptions&) = default;
};

// The last part of the record; the older parts are told where it is written.
inline constexpr VyrOption<VyrHybAssembleOptions> kVyrJoinNewestOptions[] = {
    {"SimplifyModeForNoChange", &VyrHybAssembleOptions::simplifyModeForNoChange, 23}};
inline constexpr short kVyrJoinRecordVersion = std::rbegin(kVyrJoinNewestOptions)->since;
