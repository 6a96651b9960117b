/*
 * Holds the reps made for the geometry of one body, in chains by kind and in a map that finds them
 * by object.
 */
#include "VyrxtContext.h"

#include "VyrBody.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrxtAlgoElt.h"

VyrxtContext::VyrxtContext(VyrBody* body) : factory_(body ? body->GetFactory() : nullptr), body_(body) {
  if (!factory_) throw VyrTopOpIntError(13, "TopOpIntShell");
  resolution_ = factory_->GetResolution();
}

void VyrxtContext::Reset() {
  for (VyrxtChainMaster* const chain : {&vertexReps_, &edgeReps_, &edgeCurveReps_, &poecReps_, &operations_})
    VyrxtAlgoElt::DeleteAllObjects(chain);
  // The map points into the chains; left filled, GetRep would return deleted reps.
  reps_.clear();
}

VyrxtAlgoElt* VyrxtContext::GetRep(const VyrGeometry* object) const {
  const auto found = reps_.find(object);
  return found == reps_.end() ? nullptr : found->second;
}
