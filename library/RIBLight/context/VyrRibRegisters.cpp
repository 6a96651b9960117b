/*
 * Keeps what the ribs of one operation have in common: the initialisations, the ribs themselves,
 * the version-dependent options and a topological operator for the current body. Each appended
 * initialisation gets a pointer back to this object, and later requests such as isolation, support
 * updates and content restoring are passed on to the initialisations in list order. The
 * topological operator is made on first demand and kept until the body changes.
 */
#include "VyrRibRegisters.h"

#include "VyrBody.h"
#include "VyrErrors.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroFormol.h"
#include "VyrKroJournalList.h"
#include "VyrLoopExtension.h"
#include "VyrParting.h"
#include "VyrRibInit.h"
#include "VyrShell.h"
#include "VyrSoftwareConfiguration.h"
#include "VyrTopData.h"
#include "VyrTopRib.h"
#include "VyrTopologicalOperator.h"

VyrRibRegisters::VyrRibRegisters(VyrSoftwareConfiguration* configuration, VyrKroJournalList* journal, VyrBody* body)
    : body_(body), journal_(journal), configuration_(configuration), loopExtensions_(*this, body, configuration) {
  // Both options hang on one version level, so a configuration below it gets false for both.
  const bool knowsClosedSurfaces = VyrIsAtLevel(configuration, VyrKroVersionLevel_Rib_Relim_ClosedSurfaceLoopExtension);
  options_.fixesComplements = options_.replacesCurvesOnFrontier = knowsClosedSurfaces;
}

VyrRibRegisters::~VyrRibRegisters() = default;

void VyrRibRegisters::NeedExtrSurf(VyrIntRibNuplet*) {
  VyrKronull();
}

void VyrRibRegisters::SetReLaunchValue(int) {
  throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
}

VyrGeoFactory* VyrRibRegisters::GetFactory() const {
  return body_ ? body_->GetFactory() : nullptr;
}

VyrTopologicalOperator* VyrRibRegisters::GetVyrTopologicalOperator() {
  if (!body_ || !configuration_) return nullptr;
  // The cached operator belongs to the body it was made with. When body_ has changed it is
  // rebuilt, and a pointer got from an earlier call is then no longer valid.
  if (!op_ || bodyOfOp_ != body_) {
    VyrTopData data(configuration_.get());
    op_ = std::make_unique<VyrTopologicalOperator>(body_->GetFactory(), &data, body_);
    bodyOfOp_ = body_;
  }
  return op_.get();
}

// ---- Initialisations and ribs

void VyrRibRegisters::Append(VyrRibInit* init) {
  if (VyrIsMissing({init})) return;
  ribInits_.Append(init);
  init->SetRibTopOp(this);
}

void VyrRibRegisters::Append(VyrTopRib* rib) {
  ribs_.Append(rib);
}

VyrRibInit* VyrRibRegisters::GetRibInit(int i) const {
  if (!ribInits_[i]) VyrKronull();
  return ribInits_[i];
}

void VyrRibRegisters::Isolate(bool flag) {
  for (VyrRibInit* init : ribInits_) init->Isolate(flag);
  // Emptying the list means that a second call has nothing left to isolate.
  ribInits_.RemoveAll();
}

void VyrRibRegisters::UpdateSupports(VyrListPtrVyrBody* bodies, VyrBody* creationBody,
                                     VyrListPtrVyrDomain* domainsToKeep, VyrListPtrVyrDomain* domainsToDelete) {
  // The list counts from 1: with two leading initialisations to skip, the loop starts at the
  // third.
  for (int i = nbLeadingInitsToSkip_ + 1; i <= ribInits_.Size(); ++i) {
    ribInits_[i]->UpdateSupports(bodies, creationBody, domainsToKeep, domainsToDelete);
  }
}

void VyrRibRegisters::RestoreSpecificContent(VyrKroJournalList* journal) {
  for (VyrRibInit* init : ribInits_) init->RestoreSpecificContent(journal);
}
