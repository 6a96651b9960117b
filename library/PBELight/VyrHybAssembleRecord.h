#pragma once
#include <memory>
#include <vector>

#include "VyrForward.h"

class VyrExtHybAssemble;
class VyrHybAssemble;
class VyrHybMergeFilters;

// The options of a join as its record holds them. Each version of the record added some; what an older one lacks keeps
// the value given here.
class VyrHybAssembleRecord {
public:
  VyrHybAssembleRecord();
  ~VyrHybAssembleRecord();

  static void Write(VyrKroStream& stream, VyrExtHybAssemble& join);
  // False when the version is unknown or a count is more than the record can hold.
  bool Read(VyrKroStream& stream, double scale, double resolution);
  // Sets the options on a new operator. `consulted` are the cells that the record declares beside the bodies; false
  // when they are fewer than the record counts.
  bool Apply(VyrHybAssemble& front, VyrExtHybAssemble& join, const VyrListPtrVyrGeometry& consulted);

  short GetVersion() const { return version_; }

private:
  bool ReadCells(VyrKroStream& stream);
  bool ApplyCells(VyrHybAssemble& front, const VyrListPtrVyrGeometry& consulted) const;
  void ApplyToNewJoin(VyrExtHybAssemble& join);

  short version_ = -1;
  double tolerance_ = 0.0;
  bool borderMode_ = true, firstPassMode_ = true, simplifyMode_ = false, suppressMode_ = true;
  bool angleMode_ = false, quickMode_ = true;
  double angleValue_ = 0.0;
  int keepSmallEdges_ = 0;
  bool hasCellsToMerge_ = false, hasCellsToMatch_ = false;
  int nbCellsToMerge_ = 0;
  std::vector<int> groupSizes_;
  bool fullAuthorised_ = false, completeReporting_ = false, volumeCreation_ = false, separateBodies_ = false;
  bool failsafe_ = false, simplifyForNoChange_ = false;
  short nonManifoldAllowed_ = -1, mergeEdgesFromSameShell_ = -1, useEdgeCurveForMerge_ = -1;
  short firstPassIsRunning_ = 0;
  double tolForWarningOnSharedCells_ = -1.0;
  short keepElemTillDelete_ = -1, doRegularization_ = -1, cleanBorderMode_ = -1, mergeInternalEdges_ = -1;
  short makeConvexity_ = -1, correctTargetJournals_ = -1, allMergedEdgesRequired_ = -1, coincidenceDetection_ = -1;
  std::unique_ptr<VyrHybMergeFilters> coincidenceFilter_;
};
