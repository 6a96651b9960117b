/*
 * Gathers environment variables into one constant struct that is handed out by reference. The
 * first call of the getter fills it, and a global reference in this unit makes such a call during
 * load, so a change to the environment after that has no effect. Plain switches are taken in every
 * case, debug ones only while debugging is available.
 */
#include "VyrLoadTimeSwitches.h"

#include <cstdlib>

#include "VyrDevelopmentStage.h"
#include "VyrEnvironment.h"

namespace {

// Presence alone counts: DumpOldVsNewDistTraces=0 still gives true.
bool IsSet(const char* name) {
  return VyrGetEnv(name) != nullptr;
}

VyrString Text(const char* value) {
  return value ? value : "";
}

// Without debugging the variable is not even looked up.
int Integer(const char* name) {
  return VyrKroDebugAvailable() ? VyrMathDebug::_integerGetEnv(name) : 0;
}

VyrLoadTimeSwitches Read() {
  VyrLoadTimeSwitches switches{};
  switches.logName = Text(VyrGetEnv("Yrk_LOG_NAME"));
  switches.dumpOldVsNewDistTracesPath = Text(VyrGetEnv("DumpOldVsNewDistTraces_DumpPath"));
  switches.dumpOldVsNewDistTraces = IsSet("DumpOldVsNewDistTraces");
  switches.massPropFixed = IsSet("MASS_PROP_FIXED");
  switches.distBBActivateMultipleUse = IsSet("DistBBActivateMultipleUse");
  switches.distanceDebugMultipleUse = IsSet("VyrDistanceDebugEnv_MultipleUse");
  switches.distBBUseLocalDerivsToEstimateSag = IsSet("DistBB_UseLocalDerivsToEstimateSag");
  switches.activateDistanceCompositeSolutionPoint = IsSet("ActivateVyrDistanceCompositeSolutionPoint");
  switches.checkJournalForNonFrozenInputs = IsSet("HybOp_CheckJournalForNonFrozenInputs");
  switches.distBBCellBox = Text(VyrGetEnv("distbb_cellbox"));
  switches.tarsenGI01 = Text(VyrGetEnv("TarsenGI01"));
  switches.multiDisco = Text(VyrGetEnv("MultiDisco_Env"));
  const char* isProjectable = VyrGetEnv("distaccel_ep_isprojectable_001");
  // Text without a leading number counts as 0, so "abc" gives 0 whereas an unset variable gives 1.
  switches.isProjectable = isProjectable ? std::atoi(isProjectable) : 1;

  switches.debugGeodesicPtPtOp = Integer("DebugGeodesicPtPtOp") != 0;
  switches.distanceBodyBodyForceNormalProjection = Integer("VyrDistanceBodyBodyImpl_ForceNormalProjection");
  // The same variable as for distBBCellBox, which keeps its text even without debugging.
  switches.distanceCellBox = Integer("distbb_cellbox");
  switches.distanceMinDriverQSortOff = Integer("VyrDistanceMinBodyBodyDriver_QSortOff");
  switches.distancePointBodyForceNormalProjection = Integer("VyrDistancePointBodyImpl_ForceNormalProjection");
  switches.enableAccuracyModeInPolyhedralDistance = Integer("EnableAccuracyModeInPolyhedralDistanceBodyBody");
  switches.nonPlanarHomogeneousEquation = Integer("NonPlanarHomogeneousEquation");
  switches.parallelPassCrvSupportToConnect = Integer("Parallel_PassCrvSupportToConnect");
  switches.streamParallelConnect = Integer("StreamParallelConnect");
  switches.parallelReportInitCalls = Integer("Parallel_ReportInitCalls");
  switches.filTraces = Integer("VyrFilTraces");
  if (VyrKroDebugAvailable()) switches.printParallelLaw = Text(VyrMathDebug::_stringGetEnv("PrintParallelLaw"));
  return switches;
}

// Read at load, and by whichever global object asks first.
[[maybe_unused]] const VyrLoadTimeSwitches& readAtLoad = VyrGetLoadTimeSwitches();

}  // namespace

const VyrLoadTimeSwitches& VyrGetLoadTimeSwitches() {
  // Filled on the first call, so a global of another unit that asks during its own construction
  // gets complete switches, whatever the order of initialisation.
  static const VyrLoadTimeSwitches switches = Read();
  return switches;
}
