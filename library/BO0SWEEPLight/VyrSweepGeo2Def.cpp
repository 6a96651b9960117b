/*
 * Settles which extruder a sweep uses: one lent by the caller, or one made here from the type of
 * the sweep and then owned. Either way the pointer passes through Require, so a finished object
 * has an extruder that is not null.
 */
#include "VyrSweepGeo2Def.h"

#include "VyrErrors.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrPGMExtruder.h"
#include "VyrSweepBasic.h"
#include "VyrTopData.h"

namespace {

VyrPGMExtruder* Require(VyrPGMExtruder* extruder) {
  if (extruder) return extruder;
  VyrKroOutput::GetOut() << "Functional Error in VyrSweepGeo2Def:: Wrong type\n";
  throw VyrTopOpInError(2, "TopOpInInvalidProfileBody");
}

VyrPGMExtruder* MakeExtruder(VyrSweepBasic* sweep, VyrGeoFactory* factory, const VyrTopData* topData) {
  if (VyrIsMissing({sweep, factory, topData})) return nullptr;
  VyrSoftwareConfiguration* const configuration = topData->GetSoftwareConfiguration();
  switch (sweep->GetSweepType()) {
    case VyrSweepPrism:
      return VyrPGMCreateExtruderByLine(factory, VyrMathO, configuration);
    case VyrSweepRevolution:
      return VyrPGMCreateExtruderByCircle(factory, sweep->GetAxis(), configuration);
    default:
      // Other sweep types end in null here, which Require turns into the input error.
      return nullptr;
  }
}

}  // namespace

VyrSweepGeo2Def::VyrSweepGeo2Def(VyrPGMExtruder* extruder) : extruder_(Require(extruder)) {}

// owned_ is declared before extruder_ and so is set first; with the members swapped, Require would
// read an owner not yet constructed.
VyrSweepGeo2Def::VyrSweepGeo2Def(VyrSweepBasic* sweep, VyrGeoFactory* factory, VyrTopData* topData)
    : owned_(MakeExtruder(sweep, factory, topData)), extruder_(Require(owned_.get())) {}

VyrSweepGeo2Def::~VyrSweepGeo2Def() = default;
