/*
 * Numbers the elements of a chain as they are created and deletes them with it.
 */
#include "VyrqmoChainMaster.h"

#include "VyrqmoStreamableAlgoElt.h"

VyrqmoStreamableAlgoElt::VyrqmoStreamableAlgoElt(VyrqmoChainMaster* chain) {
  if (!chain) return;
  // Appending comes first, so the numbers start at 1.
  chain->elements_.Append(this);
  number_ = chain->elements_.Size();
}

int VyrqmoChainMaster::GetNumber(const VyrqmoStreamableAlgoElt* element) const {
  return elements_[element->number_] == element ? element->number_ : 0;
}

VyrqmoChainMaster::~VyrqmoChainMaster() {
  for (VyrqmoStreamableAlgoElt* const element : elements_) delete element;
}
