/*
 * Offers the split of a body by a surface as an operator that does no geometric work of its own.
 * Running it and asking for its result are both passed on to the extension given at construction.
 * The create function builds the two together and returns them as one object.
 */
#include "VyrSplitBySurfaceOperatorImpl.h"
#include "VyrSplitBySurfaceOperatorZwr19.h"

VyrSplitBySurfaceOperator::VyrSplitBySurfaceOperator(VyrGeoFactory* factory, VyrTopData* data,
                                                     VyrSplitBySurfaceOperatorZwr19* extension)
    : VyrTopOperator(factory, data, 1, extension) {}

VyrSplitBySurfaceOperatorImpl::VyrSplitBySurfaceOperatorImpl(VyrGeoFactory* factory, VyrTopData* data,
                                                             VyrSplitBySurfaceOperatorZwr19* extension)
    : VyrSplitBySurfaceOperator(factory, data, extension) {}

int VyrSplitBySurfaceOperatorImpl::RunOperator() {
  return RequireExtensible()->RunOperator();
}

VyrBody* VyrSplitBySurfaceOperatorImpl::GetResult(VyrKroJournalList* journal) {
  return RequireExtensible()->GetResult(journal);
}

VyrSplitBySurfaceOperator* VyrCreateSplitBySurfaceOperator(VyrGeoFactory* factory, VyrTopData* data,
                                                           VyrSurface* surface, VyrBody* body) {
  auto extension = std::make_unique<VyrSplitBySurfaceOperatorZwr19>(factory, data, surface, body);
  // From release() on, the unique_ptr no longer frees the extension.
  return new VyrSplitBySurfaceOperatorImpl(factory, data, extension.release());
}
