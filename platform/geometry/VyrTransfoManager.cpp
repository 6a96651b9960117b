/*
 * Keeps a copy of the motion and, for surfaces and p-curves with imposed images, the maps that
 * carry parameters over to the image. The setters fill the tables, and the getters answer null
 * where no map was set.
 */
#include "VyrTransfoManager.h"

VyrTransfoManager::VyrTransfoManager(const VyrMathTransformation& motion, VyrGeoFactory* target, int type,
                                     VyrSoftwareConfiguration* configuration)
    : VyrCloneManager(target, type, configuration), motion_(motion) {}

void VyrTransfoManager::SetTransfoUV(VyrSurface* surface, const VyrMathTransformation2D& map) {
  // A second map for the same surface replaces the first, also behind pointers that GetTransfoUV
  // has handed out.
  uvMaps_.insert_or_assign(surface, map);
}

void VyrTransfoManager::SetTransfoW(VyrPCurve* curve, const VyrMathTransformation1D& map) {
  wMaps_.insert_or_assign(curve, map);
}

const VyrMathTransformation2D* VyrTransfoManager::GetTransfoUV(const VyrSurface* surface) const {
  const auto found = uvMaps_.find(surface);
  return found == uvMaps_.end() ? nullptr : &found->second;
}

const VyrMathTransformation1D* VyrTransfoManager::GetTransfoW(const VyrPCurve* curve) const {
  const auto found = wMaps_.find(curve);
  return found == wMaps_.end() ? nullptr : &found->second;
}
