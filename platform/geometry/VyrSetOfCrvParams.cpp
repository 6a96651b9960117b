/*
 * Sizes, fills and reads an array of curve parameters: a wrong index throws on writing but gives a
 * default parameter on reading.
 */
#include "VyrSetOfCrvParams.h"

#include "VyrErrors.h"

void VyrSetOfCrvParams::SetNumberOfPoints(int count) {
  params_.resize(std::max(count, 0));
}

void VyrSetOfCrvParams::SetPoint(int index, const VyrCrvParam& param) {
  if (index < 0 || index >= GetNumberOfPoints()) throw VyrKroInputError("SetOfCrvParamsInIndex");
  params_[index] = param;
}

VyrCrvParam VyrSetOfCrvParams::GetPoint(int index) const {
  return index < 0 || index >= GetNumberOfPoints() ? VyrCrvParam() : params_[index];
}
