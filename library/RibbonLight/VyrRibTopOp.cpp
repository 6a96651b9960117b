#include "VyrRibTopOp.h"

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroFormol.h"
#include "VyrKroJournalList.h"
#include "VyrLoopExtension.h"
#include "VyrParting.h"
#include "VyrRibInit.h"
#include "VyrSewingOpt.h"
#include "VyrShell.h"
#include "VyrSoftwareConfiguration.h"
#include "VyrTopData.h"
#include "VyrTopRib.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopologicalOperator.h"

VyrRibTopOp::VyrRibTopOp(VyrSoftwareConfiguration* configuration, VyrKroJournalList* journal, VyrBody* body)
    : body_(body), journal_(journal), configuration_(configuration) {
  const bool knowsClosedSurfaces = VyrIsAtLevel(configuration, VyrKroVersionLevel_Rib_Relim_ClosedSurfaceLoopExtension);
  complementairesFix2_ = replaceECrvOnFrontier_ = knowsClosedSurfaces;
}

VyrRibTopOp::VyrRibTopOp(VyrTopData* topData, VyrBody* body)
    : VyrRibTopOp(topData ? topData->GetSoftwareConfiguration() : nullptr, topData ? topData->GetJournal() : nullptr,
                  body) {
  if (!topData) VyrKronull();
}

VyrRibTopOp::~VyrRibTopOp() {
  try {
    cleanLoopExtensionsOnly_ ? CleanLoopExtensions() : VyrRibTopOp::CleanUp(false);
  } catch (const VyrError&) {
    // The body keeps what could not be taken out.
  }
}

// ------------------------------------------------------------------------------------------------------------ Run

void VyrRibTopOp::Run(int mode) {
  runMode_ = mode;
  try {
    ComputeRibbon();
    CreateRibbon();
    CleanUp(false);
    if (!runMode_ || !body_) return;
    VyrTopOperator::CleanNewerUnused(body_);
    if (!configuration_) VyrKronull();
    VyrTopData data(configuration_.get());
    body_->Completed(1, "Ribbon", &data);
  } catch (const VyrError& error) {
    if (!error.IsAKindOf("QuillonInternalError") && !error.IsAKindOf("QuillonInputError")) throw;
    throw VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
  }
}

void VyrRibTopOp::ComputeRibbon() {
  throw VyrTopOpIntError(28, "TopOpIntRibbonInitialization");
}

void VyrRibTopOp::CreateRibbon() {
  throw VyrTopOpIntError(28, "TopOpIntRibbonInitialization");
}

void VyrRibTopOp::NeedExtrSurf(VyrIntRibNuplet*) {
  VyrKronull();
}

void VyrRibTopOp::AdvSewing(VyrShell*, VyrShell*, VyrListPtrVyrFace*, int) {
  VyrThrowNotImplemented();
}

void VyrRibTopOp::SetReLaunchValue(int) {
  throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
}

VyrGeoFactory* VyrRibTopOp::GetFactory() const {
  return body_ ? body_->GetFactory() : nullptr;
}

VyrTopologicalOperator* VyrRibTopOp::GetVyrTopologicalOperator() {
  if (!body_ || !configuration_) return nullptr;
  if (!op_ || bodyOfOp_ != body_) {
    VyrTopData data(configuration_.get());
    op_ = std::make_unique<VyrTopologicalOperator>(body_->GetFactory(), &data, body_);
    bodyOfOp_ = body_;
  }
  return op_.get();
}

void VyrRibTopOp::NotifyCompleteFinished() {
  if (completionDepth_ <= 0) throw QuillonInternalError(0x20002);
  --completionDepth_;
}

void VyrRibTopOp::ThrowIfMaxCompletionDepthReached() const {
  if (completionDepth_ >= 4) throw QuillonInternalError(0x20002);
}

void VyrRibTopOp::SetRecursiveCompletionAllowed(int mode) {
  if (mode < -1 || mode > 1) throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
  if (recursiveCompletionAllowed_ != -1) recursiveCompletionAllowed_ = mode;
}

// --------------------------------------------------------------------------------------- Initialisations and ribs

void VyrRibTopOp::Append(VyrRibInit* init) {
  if (VyrIsMissing({init})) return;
  ribInits_.Append(init);
  init->SetRibTopOp(this);
}

void VyrRibTopOp::Append(VyrTopRib* rib) {
  ribs_.Append(rib);
}

VyrRibInit* VyrRibTopOp::GetRibInit(int i) const {
  if (!ribInits_[i]) VyrKronull();
  return ribInits_[i];
}

void VyrRibTopOp::Isolate(bool flag) {
  for (VyrRibInit* init : ribInits_) init->Isolate(flag);
  ribInits_.RemoveAll();
}

void VyrRibTopOp::UpdateSupports(VyrListPtrVyrBody* bodies, VyrBody* creationBody, VyrListPtrVyrDomain* domainsToKeep,
                                 VyrListPtrVyrDomain* domainsToDelete) {
  for (int i = nbLeadingInitsToSkip_ + 1; i <= ribInits_.Size(); ++i) {
    ribInits_[i]->UpdateSupports(bodies, creationBody, domainsToKeep, domainsToDelete);
  }
}

void VyrRibTopOp::RestoreSpecificContent(VyrKroJournalList* journal) {
  for (VyrRibInit* init : ribInits_) init->RestoreSpecificContent(journal);
}

void VyrRibTopOp::UpdateInitsForClosure(VyrShell* shell, VyrBody* body) {
  if (VyrIsMissing({shell, body})) return;
  for (VyrRibInit* init : ribInits_) init->Update(body, shell, journal_, nullptr, nullptr);
}

void VyrRibTopOp::GetAllInitialBodies(VyrListPtrVyrBody& bodies) {
  const bool knowsOriginals = VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_Fillet_R18SP1);
  for (VyrRibInit* init : ribInits_) {
    if (!knowsOriginals) {
      init->GetAllInitialBodies(bodies);
      continue;
    }
    VyrListPtrVyrBody originals;
    init->GetOriginalBodies(originals);
    bodies.Append(originals);
  }
}

VyrBody* VyrRibTopOp::GetInitialBodyOfCell(VyrCell* cell) {
  if (VyrIsMissing({cell})) return nullptr;
  VyrListPtrVyrBody bodies;
  GetAllInitialBodies(bodies);
  const auto found = std::find_if(bodies.begin(), bodies.end(), [&](VyrBody* body) { return body->Owns(cell) != 0; });
  return found == bodies.end() ? nullptr : *found;
}
