/*
 * Classifies a list of surface parameters against one face. The constructor or SetPoints supplies
 * them, RunOperator locates each one within the tolerance, and GetPositions hands out one code per
 * point in the same order. New points drop the earlier codes, so the getters show nothing until
 * the next run.
 */
#include "VyrTopPositionPtFaceOperator.h"

#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFaceLocator.h"
#include "VyrKronull.h"
#include "VyrNeededInputs.h"

VyrTopPositionPtFaceOperator::VyrTopPositionPtFaceOperator(VyrGeoFactory* factory, VyrTopData* data, int count,
                                                           VyrSurParam* const params, VyrFace* face)
    : VyrTopOperator(factory, data), face_(face), params_(params, params + count) {}

void VyrTopPositionPtFaceOperator::SetPoints(int count, VyrSurParam* params) {
  if (count < 0 || (count > 0 && !params)) return VyrKronull();
  params_.assign(params, params + count);
  positions_.clear();
}

void VyrTopPositionPtFaceOperator::SetTolerance(double tolerance) {
  // Written as a negation so that NaN is refused too.
  if (!(tolerance > 0)) throw VyrKroInputError("PositionToleranceNotPositive");
  tolerance_ = tolerance;
}

int VyrTopPositionPtFaceOperator::GetNbPositions() {
  return static_cast<int>(positions_.size());
}

// The pointer leads into the operator's own vector, so SetPoints and RunOperator make it invalid.
const short* VyrTopPositionPtFaceOperator::GetPositions() {
  return positions_.empty() ? nullptr : positions_.data();
}

void VyrTopPositionPtFaceOperator::RequireDefinitionOfInputAndOutputObjects() {
  VyrDeclareFromAnyFactory(*this, face_, VyrTopCheckJournalInputObject);
  VyrTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

int VyrTopPositionPtFaceOperator::RunOperator() {
  positions_.clear();
  for (const VyrSurParam& param : params_) {
    const int position = VyrLocateInFace(face_, param, tolerance_).position;
    // A place located as 0 is reported as 2; other codes pass unchanged.
    positions_.push_back(static_cast<short>(position == 0 ? 2 : position));
  }
  return 0;
}

VyrTopPositionPtFaceOperator* VyrCreateTopPositionPtFaceOperator(VyrGeoFactory* factory, VyrTopData* data, int count,
                                                                 VyrSurParam* const params, VyrFace* face) {
  // Checked here because the constructor computes params + count unchecked.
  if (!face || count < 0 || (count > 0 && !params)) return VyrKronull(), nullptr;
  return new VyrTopPositionPtFaceOperator(factory, data, count, params, face);
}
