/*
 * Makes the operator that measures a point against a body or a list of cells, and returns null
 * instead when the input cannot be used.
 */
#include "VyrDistancePointBody.h"

#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrDistancePointBodyImpl.h"
#include "VyrIsMissing.h"

VyrDistancePointBody::VyrDistancePointBody(VyrGeoFactory* factory, VyrTopData* topData)
    : VyrTopOperator(factory, topData, VyrBodyFreezeOn) {}

VyrDistancePointBody* VyrCreateDistancePointBody(VyrBody* body, VyrTopData* topData) {
  return VyrIsMissing({body, topData}) ? nullptr : new VyrDistancePointBodyImpl(body, topData);
}

VyrDistancePointBody* VyrCreateDistancePointBody(const VyrListPtrVyrCell& cells, VyrTopData* topData) {
  if (!topData) return nullptr;
  VyrGeoFactory* factory = nullptr;
  for (VyrCell* const cell : cells) {
    VyrGeoFactory* const home = cell ? cell->GetFactory() : nullptr;
    // Null cells pass only before the first cell that has a factory. After it, a null cell has no
    // home and refuses the whole list.
    if (factory && home != factory) return nullptr;
    factory = home;
  }
  return factory ? new VyrDistancePointBodyImpl(cells, factory, topData) : nullptr;
}
