#include "VyrGMMorphantMathUtilities.h"

#include "VyrGeoFactory.h"
#include "VyrMathBox.h"

// As much as the hundredth part of the longest side, so that a line gets a strip that is easily seen.
void VyrGMMorphantMathUtilities::AvoidFlatMathBox(VyrMathBox& box, VyrGeoFactory* factory) {
  VyrMathPoint low, high;
  if (!factory || !box.GetExtremities(low, high)) return;
  const VyrMathVector size = high - low;
  const double longest = std::max({size.GetX(), size.GetY(), size.GetZ()});
  const double room = std::max(0.005 * longest, 10 * factory->GetResolution());
  const auto getRoom = [&](double side) { return side < factory->GetResolution() ? room : 0.0; };
  const VyrMathVector more(getRoom(size.GetX()), getRoom(size.GetY()), getRoom(size.GetZ()));
  box = VyrMathBox(low - more, high + more);
}
