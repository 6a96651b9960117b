/*
 * Looks up twins by recorded tag and stores a replay's scale once it is checked.
 */
#include "VyrKroReplayContext.h"

#include "VyrErrors.h"

bool VyrKroReplayContext::FindTwin(unsigned int recordedTag, VyrGeometry*& twin) const {
  const auto found = twins_.find(recordedTag);
  if (found == twins_.end()) return false;
  twin = found->second;
  return true;
}

void VyrKroReplayContext::SetScale(double ratio, const VyrMathTransformation& transformation) {
  // Zero, negatives, NaN and infinity all throw here, before either member changes.
  if (!(ratio > 0 && std::isfinite(ratio))) throw VyrKroInputError("InvalidScaleRatio");
  scaleRatio_ = ratio;
  transformation_ = transformation;
}
