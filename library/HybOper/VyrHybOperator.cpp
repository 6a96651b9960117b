/*
 * Builds the common base of the hybrid operator fronts, with multi-result mode set to 0.
 */
#include "VyrHybOperator.h"

VyrHybOperator::VyrHybOperator(VyrGeoFactory* factory, VyrTopData* topData, VyrExtTopOperator* extension)
    : VyrTopMultiResult(1, factory, topData, 1, extension) {
  SetInMultiResultMode(0);
}
