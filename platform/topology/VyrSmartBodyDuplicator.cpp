#include "VyrSmartBodyDuplicator.h"

#include "VyrErrors.h"

VyrSmartBodyDuplicator::VyrSmartBodyDuplicator(VyrGeoFactory* factory, const VyrTopData* data, VyrBody* from,
                                               VyrBody* into)
    : factory_(factory), data_(data ? *data : VyrTopData()), waiting_{from}, into_(into) {}

void VyrSmartBodyDuplicator::Run() {
  VyrThrowNotImplemented();
}
