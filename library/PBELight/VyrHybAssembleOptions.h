#pragma once
#include <optional>

// What the three joins can be told. One that is not chosen stands for what the level of the run or the environment
// says.
struct VyrHybAssembleOptions {
  bool borderMode = true;
  bool firstPassMode = true;
  bool quickMode = false;
  bool simplifyMode = false;
  bool simplifyModeForNoChange = false;  // simplifies bodies that the join leaves as they were, too
  int keepSmallEdges = 0;
  bool angleMode = false;
  double angleValue = 180;  // degrees
  bool suppressMode = false;
  bool volumeCreationMode = false;
  bool returnSeparateBodies = false;
  bool isFullAuthorised = false;
  std::optional<bool> makeConvexity, correctTargetJournals, allMergedEdgesRequired;

  // ---- Of the new join
  short nonManifoldAllowed = -1;  // -1 by the level, 1 within the resolution, 2 wherever the tolerance allows
  std::optional<bool> mergeEdgesFromSameShell, useEdgeCurveForMerge, keepElemTillDelete;
  std::optional<bool> doRegularization, cleanBorderMode, mergeInternalEdges, coincidenceDetection;

  // ---- Of the classic join
  short firstPassIsRunning = 0;
  double tolForWarningOnSharedCells = -1;

  friend bool operator==(const VyrHybAssembleOptions&, const VyrHybAssembleOptions&) = default;
};
