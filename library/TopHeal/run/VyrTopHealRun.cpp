#include "VyrTopHealRun.h"

#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealContext.h"

VyrTopHealRun::VyrTopHealRun(const VyrTopHealContainer& container)
    : resolution(container.GetResolution()), unit(container.GetDefaultTolerance()) {
  const VyrGeoFactory* const factory = container.GetFactory();
  lengthTolerance = (factory ? factory->GetTolerance() : VyrGetDefaultTolerance()).GetLengthTolerance();
  const VyrTopHealContext* const context = container.GetContext();
  if (VyrIsMissing({context})) return;
  static_cast<VyrTopHealOptions&>(*this) = context->GetOptions();
  static_cast<VyrTopHealModes&>(*this) = context->GetModes();
  level = context->GetSoftwareLevel();
  reusesStoredGaps = context->GetRecupGapStocke();
  isDebug = context->GetDbgMode();
}
