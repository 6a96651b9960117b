/*
 * Gives the general sweep a straight center line to carry the profile along. The constructor hands
 * the profile to the base and keeps the direction and both distances; SweepCnt later turns these
 * into a line through the origin and makes the center from it.
 */
#include "VyrPrismBasic.h"

#include <algorithm>
#include <cmath>

#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrLine.h"
#include "VyrTopologicalOperator.h"
#include "VyrWithReason.h"

VyrPrismBasic::VyrPrismBasic(VyrGeoFactory* factory, VyrTopData* data, VyrBody* profile,
                             const VyrMathDirection& direction, double start, double end)
    : VyrSweepBasic(factory, data, profile, nullptr, VyrSweepInternalPrism),
      direction_(direction),
      lengths_{start, end} {
  if (factory) definition_ = std::make_unique<VyrSweepGeo2Def>(this, factory, GetTopData());
}

VyrBody* VyrPrismBasic::SweepCnt(VyrGeoFactory* factory) {
  const double farthest = factory->GetModelSize();
  // With a model size of 1000, distances 0 and 1500 become 0 and 1000. Distances 1200 and 1500
  // both become 1000, which leaves no length and ends in the error below.
  for (double& length : lengths_) length = std::clamp(length, -farthest, farthest);
  VyrLine* const line =
      std::abs(lengths_[1] - lengths_[0]) >= factory->GetResolution()
          ? factory->CreateLine(VyrMathO + direction_ * lengths_[0], VyrMathO + direction_ * lengths_[1])
          : nullptr;
  if (!line)
    throw VyrWithReason(VyrTopOpInError(10, "TopOpInInvalidGeometry"), "the prism is shorter than the resolution");
  return MakeCenter(line, {line->GetLimits().GetLow(), line->GetLimits().GetHigh()}, false);
}
