/*
 * Builds the extended wire in the constructor, through VyrWireTools, and hands it to the operator
 * behind Forward() for the later run. The destructor removes it again unless a result has been
 * stored.
 */
#include "VyrWireOperator.h"

#include "VyrBody.h"
#include "VyrCurve.h"
#include "VyrGeoFactory.h"
#include "VyrGeometryKeeper.h"
#include "VyrWireTools.h"

VyrWireOperator::VyrWireOperator(VyrGeoFactory* factory, VyrBody* wire, VyrVertex* vertex, VyrCurve* curve,
                                 VyrBodyFreezeMode mode, VyrKroJournalList* journal)
    : VyrWireOperator(factory, 0, static_cast<VyrCurve**>(nullptr), static_cast<VyrBody*>(nullptr), mode, journal) {
  // The delegated constructor is complete here, so the destructor runs even when Extend throws;
  // extended_ is then still null, or a body to remove.
  Extend(wire, vertex, curve);
}

VyrWireOperator::VyrWireOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody* wire, VyrVertex* vertex,
                                 VyrCurve* curve)
    : VyrWireOperator(factory, data, 0, nullptr, nullptr, nullptr) {
  Extend(wire, vertex, curve);
}

void VyrWireOperator::Extend(VyrBody* wire, VyrVertex* vertex, VyrCurve* curve) {
  if (!curve) VyrThrowMissingCurve();
  VyrWireTools tools(GetFactory(), GetTopData(), wire, vertex, curve, nullptr);
  tools.SetFreezeMode(VyrBodyFreezeOff);
  tools.Run();
  extended_ = tools.GetResult();
  along_ = curve;
  Forward().StoneAgeCode(extended_);
}

VyrWireOperator::~VyrWireOperator() {
  if (!extended_ || GetStoredResult()) return;
  // The new edge lies on the caller's curve, so the keeper has to live until the body is removed.
  const VyrGeometryKeeper input({along_});
  GetFactory()->Remove(extended_);
}
