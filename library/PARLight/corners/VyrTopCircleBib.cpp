/*
 * Keeps the inputs of a round corner about a centre on a support and hands out its result. The
 * makers lead to one constructor call, in whatever form the radius comes. The setters store a
 * limit point together with the bodies to be met there, then clear what was defined for an earlier
 * run. Limits by direction, angle or axis end in an exception. The journal kept by the object
 * serves a later GetResult that asks with a journal of its own.
 */
#include "VyrTopCircleBib.h"

#include "VyrBody.h"
#include "VyrCompositeLaw.h"
#include "VyrCreateTopCircle.h"
#include "VyrDistanceTool.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrToolBehind.h"
#include "VyrWithReason.h"

namespace {
// The default argument is evaluated where the call stands, so the error names the method that was
// called.
[[noreturn]] void ThrowUnsupported(std::source_location place = std::source_location::current()) {
  throw VyrWithReason(VyrTopOpIntError(0, "TopOpInNull", "VyrQuillon", place),
                      "only points limit a round corner: SetStartingPoint and SetEndingPoint");
}
}  // namespace

VyrTopCircleBib::VyrTopCircleBib(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* centre, VyrBody* support,
                                 double radius)
    : VyrTopCircle(factory, topData), support_(support), centre_(centre), radius_(radius) {}

VyrTopCircleBib::~VyrTopCircleBib() {
  // Only a laid-down copy is this object's to remove. When laying down gave back the centre
  // itself, that stays.
  if (GetFactory() && laidCentre_ && laidCentre_ != centre_) GetFactory()->Remove(laidCentre_);
}

VyrBody* VyrTopCircleBib::GetResult(VyrKroJournalList* journal) {
  // A second journal gets a copy: the first one may be gone by then.
  if (journal && journal != GetJournal() && GetStoredResult() && journal_) {
    const auto own = VyrRef<VyrKroJournalList>::Adopt(journal_->Duplicate());
    journal->InsertJournal(own.get());
  }
  return VyrTopCircle::GetResult();
}

void VyrTopCircleBib::RequireDefinitionOfInputAndOutputObjects() {
  VyrListPtrVyrBody bodies{support_, centre_, start_.point, end_.point};
  bodies.Append(start_.bodies);
  bodies.Append(end_.bodies);
  for (VyrBody* const body : bodies) {
    if (body) AddInputBody(body, VyrTopCheckJournalInputObject);
  }
  VyrTopCircle::RequireDefinitionOfInputAndOutputObjects();
}

void VyrTopCircleBib::SetStartingPoint(VyrBody* point, VyrListPtrVyrBody* bodies) {
  // Bodies without a point are dropped: the run takes the place of the point for each body and
  // relies on an empty list when there is none.
  start_ = {point, point && bodies ? *bodies : VyrListPtrVyrBody()};
  CleanDefinedInputAndOutputForMultiRun();
}
void VyrTopCircleBib::SetEndingPoint(VyrBody* point, VyrListPtrVyrBody* bodies) {
  end_ = {point, point && bodies ? *bodies : VyrListPtrVyrBody()};
  CleanDefinedInputAndOutputForMultiRun();
}

void VyrTopCircleBib::SetStartingDirection(VyrMathVector*) {
  ThrowUnsupported();
}
void VyrTopCircleBib::SetEndingDirection(VyrMathVector*) {
  ThrowUnsupported();
}
void VyrTopCircleBib::SetStartingAngle(double) {
  ThrowUnsupported();
}
double VyrTopCircleBib::GetStartingAngle(VyrBody*) {
  ThrowUnsupported();
}
void VyrTopCircleBib::SetEndingAngle(double) {
  ThrowUnsupported();
}
double VyrTopCircleBib::GetEndingAngle(VyrBody*) {
  ThrowUnsupported();
}
void VyrTopCircleBib::SetAxis(VyrMathPoint*, VyrMathVector*, VyrMathVector*) {
  ThrowUnsupported();
}

// ---- Makers

VyrTopCircle* VyrCreateTopCircle(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* centre, VyrBody* support,
                                 double radius) {
  return new VyrTopCircleBib(factory, topData, centre, support, radius);
}

VyrTopCircle* VyrCreateTopCircle(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* centre, VyrBody* support,
                                 VyrDistanceTool* tool) {
  if (VyrIsMissing({factory, tool})) return nullptr;
  // A tool without a law keeps 0 and 10, which counts as varying unless the resolution is above
  // 10, and so gives the radius 0. A law from 5 to 5 gives 5, one from 2 to 6 gives 0.
  double least = 0, greatest = 10;
  if (const VyrLaw* const law = tool->GetLaw()) law->GetExtrema(least, greatest);
  const bool isConstant = greatest - least < factory->GetResolution();
  return VyrCreateTopCircle(factory, topData, centre, support, isConstant ? (least + greatest) / 2 : 0.0);
}

VyrTopCircle* VyrCreateTopCircle(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* centre, VyrBody* support,
                                 VyrIKroDistanceTool* tool) {
  return VyrCreateTopCircle(factory, topData, centre, support, VyrToolBehind<VyrDistanceTool>(tool));
}

VyrTopCircle* VyrCreateTopCircleNoOnWire(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* centre, VyrBody* support,
                                         double radius) {
  return VyrCreateTopCircle(factory, topData, centre, support, radius);
}
