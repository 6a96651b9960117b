#pragma once
#include "VyrString.h"

// Switches of the environment, read once when the library is loaded. The debug switches stay 0 unless debugging is
// available at that moment.
struct VyrLoadTimeSwitches {
  // Set or not, whatever the value.
  bool dumpOldVsNewDistTraces;
  bool massPropFixed;
  bool distBBActivateMultipleUse;
  bool distanceDebugMultipleUse;
  bool distBBUseLocalDerivsToEstimateSag;
  bool activateDistanceCompositeSolutionPoint;
  bool checkJournalForNonFrozenInputs;
  // The values; empty when unset.
  VyrString dumpOldVsNewDistTracesPath;
  VyrString logName;
  VyrString distBBCellBox;
  VyrString tarsenGI01;
  VyrUnicodeString multiDisco;
  int isProjectable;  // 1 when unset

  int debugGeodesicPtPtOp;
  int distanceBodyBodyForceNormalProjection;
  int distanceCellBox;
  int distanceMinDriverQSortOff;
  int distancePointBodyForceNormalProjection;
  int enableAccuracyModeInPolyhedralDistance;
  int nonPlanarHomogeneousEquation;
  int parallelPassCrvSupportToConnect;
  int streamParallelConnect;
  int parallelReportInitCalls;
  int filTraces;
  VyrString printParallelLaw;
};

const VyrLoadTimeSwitches& VyrGetLoadTimeSwitches();
