/*
 * Elements join their chain as they are constructed, and the chain's destructor deletes them all.
 */
#include "VyrqmoChainMaster.h"

#include "VyrqmoStreamableAlgoElt.h"

VyrqmoStreamableAlgoElt::VyrqmoStreamableAlgoElt(VyrqmoChainMaster* chain) {
  if (chain) chain->elements_.Append(this);
}

VyrqmoChainMaster::~VyrqmoChainMaster() {
  for (VyrqmoStreamableAlgoElt* const element : elements_) delete element;
}
