/*
 * Measures a point against a body or a list of cells by turning the point into a vertex body and
 * handing both to a body-to-body operator. That operator is made on the first run and kept; later
 * runs only exchange its vertex body. Each run clears the results, prepares the operator, bounds
 * its search, runs it and copies out distance, cell and point. A good run can also leave its
 * distance and point behind, from which the next run derives a tighter bound.
 */
#include "VyrDistancePointBodyImpl.h"

#include <algorithm>
#include <cmath>

#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrDistanceBodyBodyImpl.h"
#include "VyrDistanceUtilities.h"
#include "VyrGeoFactory.h"
#include "VyrKronull.h"
#include "VyrLoadTimeSwitches.h"
#include "VyrOperatorIds.h"
#include "VyrPoint.h"
#include "VyrTopResultNotes.h"

// The body must not be null, as its factory is read at once. The cell list stays empty, and
// PrepareDistance tells the two kinds of input apart by body_ alone.
VyrDistancePointBodyImpl::VyrDistancePointBodyImpl(VyrBody* body, VyrTopData* topData)
    : VyrDistancePointBodyImpl(VyrListPtrVyrCell(), body->GetFactory(), topData) {
  body_ = body;
}

VyrDistancePointBodyImpl::VyrDistancePointBodyImpl(const VyrListPtrVyrCell& cells, VyrGeoFactory* factory,
                                                   VyrTopData* topData)
    : VyrDistancePointBody(factory, topData),
      cells_(cells),
      multipleUse_(VyrGetLoadTimeSwitches().distanceDebugMultipleUse),
      withNormalProjection_(VyrGetLoadTimeSwitches().distancePointBodyForceNormalProjection != 0),
      resultPoint_(factory) {
  SetOperatorId(VyrOperatorId_DistancePointBody);
}

VyrDistancePointBodyImpl::~VyrDistancePointBodyImpl() {
  // The operator still works with vertexBody_, so it has to go before the factory removes that
  // body.
  distanceOperator_ = nullptr;
  GetFactory()->Remove(vertexBody_);
}

const std::string* VyrDistancePointBodyImpl::GetOperatorId() {
  return &VyrOperatorId_DistancePointBody;
}

void VyrDistancePointBodyImpl::RequireDefinitionOfInputAndOutputObjects() {
  if (body_) {
    VyrBodyPutName(body_, "_Body");
    AddInputBody(body_, VyrTopCheckJournalInputObject);
  }
  for (VyrCell* const cell : cells_) {
    if (cell) AddInputObject(cell, VyrTopCheckJournalInputObject);
  }
  VyrDistancePointBody::RequireDefinitionOfInputAndOutputObjects();
}

// ---- Options and results

void VyrDistancePointBodyImpl::SetPoint(const VyrMathPoint& point) {
  givenPoint_ = point;
}
void VyrDistancePointBodyImpl::GetPoint(VyrMathPoint& point) {
  point = givenPoint_;
}
void VyrDistancePointBodyImpl::SetSignMode(VyrDistanceSignMode mode) {
  // A value out of range leaves the mode as it was. Dump relies on this, since it uses the mode as
  // an array index.
  if (mode >= VyrDistanceSignModeDefault && mode <= VyrDistanceSignModeUnsigned) signMode_ = mode;
}
VyrDistanceSignMode VyrDistancePointBodyImpl::GetSignMode() {
  return signMode_;
}
void VyrDistancePointBodyImpl::SetDistanceUpperBound(double distance) {
  // Zero is a real bound; a negative distance takes the bound away.
  clientUpperBound_ = distance < 0 ? std::nullopt : std::optional(distance);
}
void VyrDistancePointBodyImpl::EnableNormalProjectionInfo() {
  withNormalProjection_ = true;
}
void VyrDistancePointBodyImpl::ActivateMultipleUse(bool on) {
  multipleUse_ = on;
}

int VyrDistancePointBodyImpl::GetNormalProjectionInfo(unsigned char& isNormal) {
  if (normalProjectionStatus_ == S_OK) isNormal = isNormalProjection_;
  return normalProjectionStatus_;
}

double VyrDistancePointBodyImpl::GetDistance() {
  return distance_;
}

VyrCell* VyrDistancePointBodyImpl::GetResultCell() {
  return resultCell_;
}

void VyrDistancePointBodyImpl::GetResultPoint(VyrMathPoint& point) {
  if (!resultPoint_.Get()) return VyrKronull();
  point = resultPoint_.Get()->GetMathPoint();
}

VyrPoint* VyrDistancePointBodyImpl::GetResultPoint() {
  return VyrDistanceUtilities::ClonePoint(resultPoint_.Get(), GetFactory(), GetSoftwareConfiguration());
}

// ---- Run

void VyrDistancePointBodyImpl::ClearResults() {
  distance_ = VyrMathInfinite;
  resultCell_ = nullptr;
  resultPoint_.Clear();
  isNormalProjection_ = 0;
  normalProjectionStatus_ = E_FAIL;
}

bool VyrDistancePointBodyImpl::PrepareDistance() {
  VyrBody* vertexBody = nullptr;
  // On failure the operator and its old vertex body are left untouched, so a later run can still
  // go on from them.
  if (VyrDistanceUtilities::CreateVertexBody(GetFactory(), givenPoint_, vertexBody) != 0) return false;
  if (distanceOperator_) {
    distanceOperator_->ReplaceBody(vertexBody_, vertexBody);
  } else {
    distanceOperator_ = std::make_unique<VyrDistanceBodyBodyImpl>(
        GetFactory(), GetTopData(), body_, vertexBody, VyrDistanceBodyBody::Minimum, VyrDistanceBodyBody::General);
    if (!body_) distanceOperator_->SetTargetCells(cells_, {});
  }
  // The old body may go only now, after ReplaceBody has needed it as the one to exchange.
  GetFactory()->Remove(std::exchange(vertexBody_, vertexBody));

  // Default and Signed ask for both the sign and the containment check, Zero for the check alone,
  // Unsigned for neither.
  distanceOperator_->ActivateSignedDistance(signMode_ == VyrDistanceSignModeDefault ||
                                            signMode_ == VyrDistanceSignModeSigned);
  distanceOperator_->ActivateVolumeContainmentCheck(signMode_ != VyrDistanceSignModeUnsigned);
  distanceOperator_->ActivateMultipleUse(multipleUse_);
  if (withNormalProjection_) distanceOperator_->EnableNormalProjectionInfo();
  return true;
}

// From the last point it is no farther to the input than it was, and there it is as far as the point has moved.
std::optional<double> VyrDistancePointBodyImpl::GetUpperBound() const {
  if (!previous_) return clientUpperBound_;
  // With a last distance of -10 and a move of 3, the reach is 13 plus two resolutions. The
  // absolute value is needed because a signed distance may be negative. A client bound of 5 would
  // then win as the smaller one.
  const double reach =
      givenPoint_.DistanceTo(previous_->point) + std::abs(previous_->distance) + 2 * GetFactory()->GetResolution();
  return clientUpperBound_ ? std::min(reach, *clientUpperBound_) : reach;
}

int VyrDistancePointBodyImpl::RunOperator() {
  ClearResults();
  if (!PrepareDistance()) {
    previous_ = std::nullopt;
    VyrKronull();
    return 1;
  }
  distanceOperator_->SetDistanceUpperBound(GetUpperBound().value_or(-1.0));
  int answer = distanceOperator_->Run();
  // The derived bound may itself have made the search fail, so it is dropped for a second try. A
  // client bound is kept, and its failure goes back to the caller.
  if (answer != 0 && previous_ && !clientUpperBound_) {
    distanceOperator_->ResetDistanceUpperBound();
    answer = distanceOperator_->Run();
  }
  // Forgotten before the answer is looked at, so that a failed run leaves no old position to
  // derive a bound from.
  previous_ = std::nullopt;
  if (answer != 0) return answer;

  distance_ = distanceOperator_->GetDistance();
  VyrCell* cellOfPoint;
  distanceOperator_->GetSupportCells(resultCell_, cellOfPoint);
  VyrPoint *found = nullptr, *own = nullptr;
  distanceOperator_->GetPoints(found, own);
  resultPoint_.Set(found);
  // This is the point on the vertex body, which nobody needs; the other one now belongs to
  // resultPoint_.
  GetFactory()->Remove(own);
  // A zero inside a volume tells nothing of the way to its skin.
  if (signMode_ != VyrDistanceSignModeZero || distance_ != 0.0) previous_ = {distance_, givenPoint_};
  if (withNormalProjection_) {
    unsigned char isNormalToPoint;
    normalProjectionStatus_ = distanceOperator_->GetNormalProjectionInfo(isNormalProjection_, isNormalToPoint);
  }
  return 0;
}
