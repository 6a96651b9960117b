/*
 * Looks up the geometry that a swept piece shares with a given neighbour, null if the two are not
 * linked, and reports empty cutting parameters.
 */
#include "VyrPGMExtruded.h"

#include <algorithm>

#include "VyrGeometry.h"

VyrGeometry* VyrPGMExtruded::GetResult(VyrGeometry*, VyrGeometry*, VyrPGMExtruded* neighbour, VyrGeometry*) const {
  const auto link =
      std::find_if(links_.begin(), links_.end(), [&](const Link& one) { return one.neighbour == neighbour; });
  return link == links_.end() ? nullptr : link->geometry;
}

void VyrPGMExtruded::GetCuttingParams(VyrSetOfCrvParams*& params, VyrRawCollint** sides) const {
  params = nullptr;
  if (sides) *sides = nullptr;
}
