#include "VyrTopLumpFromShells.h"

#include "VyrErrors.h"

VyrTopLumpFromShells::VyrTopLumpFromShells(VyrGeoFactory* factory, VyrTopData* data, VyrBody*)
    : VyrTopOperator(factory, data) {}

int VyrTopLumpFromShells::RunOperator() {
  VyrThrowNotImplemented();
}

VyrTopLumpFromShells* VyrCreateTopLumpFromShells(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body) {
  return new VyrTopLumpFromShells(factory, data, body);
}
