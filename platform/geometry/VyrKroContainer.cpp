/*
 * Plain functions for creating, closing and querying a geometry factory, which accept a null
 * factory or object.
 */
#include "VyrKroContainer.h"

#include "VyrGeoFactory.h"
#include "VyrGeometry.h"
#include "VyrObjectRegistry.h"

VyrGeoFactory* VyrCreateKroContainer(int scaleCategory, double resolution) {
  // The caller receives a raw pointer and ends the factory's life through VyrCloseKroContainer.
  return scaleCategory == 0 ? nullptr : new VyrGeoFactory(scaleCategory, resolution);
}

void VyrCloseKroContainer(VyrGeoFactory* factory) {
  if (factory) factory->GetRegistry().CloseAfterWorkers();
}

void VyrKroValidObject(VyrGeometry* object, int& status, int, int) {
  status = object && !object->IsDeleted() ? 0 : 1;
}

const VyrTolerance* VyrGetKroInternalTol(VyrGeoFactory* factory) {
  return factory ? &factory->GetTolerance() : nullptr;
}
