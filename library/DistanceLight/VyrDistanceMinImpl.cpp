/*
 * Decides which of two engines computes the smallest distance between two bodies, and creates it.
 * The rules in UseNewDistImpl run in a fixed order and the first that applies wins, so moving one
 * changes which engine callers get.
 */
#include "VyrDistanceMinImpl.h"

#include "VyrBody.h"
#include "VyrDistanceMinImplOld.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrIsAtLevel.h"
#include "VyrTopTools.h"

namespace {

// Set when the variable exists, whatever it says; read once for the process.
struct Switches {
  const bool deactivated = VyrGetEnv("DeactivateNewImplInOldDistanceOpe");
  const bool activated = VyrGetEnv("ActivateNewImplInOldDistanceOpe");
  const bool limited = VyrGetEnv("LimitedActivateNewDistImpl");
  const bool limitedWithInfinite = VyrGetEnv("LimitedActivateNewDistImpl_IncludeInfinite");
  const bool limitedWithoutWires = VyrGetEnv("NewDistImpl_ExcludeWireVert");
};

bool IsPolyhedral(VyrBody* body) {
  return body && VyrTopTools::IsAKroPolyhedralTopology(body);
}

}  // namespace

bool UseNewDistImpl(const VyrTopData* topData, VyrDistanceMinMode mode, VyrBody* body1, VyrBody* body2) {
  static const Switches switches;
  if (mode == VyrDistanceMinOldEngine) return false;
  // Stands before the deactivating switch, so polyhedral bodies get the newer engine even when
  // that is set.
  if (IsPolyhedral(body1) || IsPolyhedral(body2)) return true;
  if (switches.deactivated) return false;
  const VyrSoftwareConfiguration* const configuration = topData ? topData->GetSoftwareConfiguration() : nullptr;
  // Without a configuration no level counts as reached, and the rules below then end in false.
  const auto isAtLevel = [&](int level) { return configuration && VyrIsAtLevel(configuration, level); };
  const bool isNewest = isAtLevel(VyrNewestKroLevel);
  if (switches.activated && isNewest) return true;
  const bool isInfinite =
      mode == VyrDistanceMinInfinite || (body1 && body1->IsInfinite()) || (body2 && body2->IsInfinite());
  if (isAtLevel(VyrKroVersionLevel_DistBB_NewImplInOldDistanceOpe)) return !isInfinite;
  if (!switches.limited || !isNewest || (!switches.limitedWithInfinite && isInfinite)) return false;
  if (!switches.limitedWithoutWires) return true;
  // A wire with a vertex has dimensions 1 and 0, at most 1, and stays with the older engine; a
  // face with a vertex reaches 2 and passes. A missing body fails too.
  return body1 && body2 && std::max(body1->GetDimension(), body2->GetDimension()) > 1;
}

// The object returned is newly allocated and the caller's to delete.
VyrDistanceMinImpl* CreateDistanceMinImpl(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1, VyrBody* body2,
                                          VyrDistanceMinMode mode) {
  if (!factory) throw VyrTopOpInError("TopOpInNull");
  return UseNewDistImpl(topData, mode, body1, body2) ? CreateNewerDistanceMinImpl(factory, topData, body1, body2)
                                                     : new VyrDistanceMinImplOld(factory, topData, body1, body2);
}
