/*
 * Drives a ribbon operator through computing, creating and cleaning up, and keeps the
 * initialisations that the ribbon starts from. ComputeRibbon, CreateRibbon and AdvSewing only
 * throw here, so a working operator has to supply its own. The queries about initial bodies go
 * through ribInits_ and gather what each one reports.
 */
#include "VyrRibTopOp.h"

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrRibInit.h"
#include "VyrSewingOpt.h"
#include "VyrShell.h"
#include "VyrSoftwareConfiguration.h"
#include "VyrTopData.h"
#include "VyrTopologicalOperator.h"

VyrRibTopOp::VyrRibTopOp(VyrSoftwareConfiguration* configuration, VyrKroJournalList* journal, VyrBody* body)
    : VyrRibRegisters(configuration, journal, body) {}

VyrRibTopOp::VyrRibTopOp(VyrTopData* topData, VyrBody* body)
    : VyrRibTopOp(topData ? topData->GetSoftwareConfiguration() : nullptr, topData ? topData->GetJournal() : nullptr,
                  body) {
  // The delegation above merely avoids reading through a null topData. The object counts as built
  // by now, so the destructor runs if this throws.
  if (!topData) VyrKronull();
}

VyrRibTopOp::~VyrRibTopOp() {
  // An exception must not leave a destructor. After a finished Run, cleaned_ keeps CleanUp from
  // working on the body a second time.
  try {
    options_.cleansLoopExtensionsOnly ? CleanLoopExtensions() : VyrRibTopOp::CleanUp(false);
  } catch (const VyrError&) {
    // The body keeps what could not be taken out.
  }
}

// ---- Run

void VyrRibTopOp::Run(int mode) {
  runMode_ = mode;
  try {
    ComputeRibbon();
    CreateRibbon();
    CleanUp(false);
    // Mode 0 stops here, with the body cleaned but not completed.
    if (!runMode_ || !body_) return;
    VyrTopOperator::CleanNewerUnused(body_);
    if (!configuration_) VyrKronull();
    VyrTopData data(configuration_.get());
    body_->Completed(1, "Ribbon", &data);
  } catch (const VyrError& error) {
    // Two kinds of error become the internal error of the ribbon; others go up unchanged, with
    // their own type.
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

void VyrRibTopOp::AdvSewing(VyrShell*, VyrShell*, VyrListPtrVyrFace*, int) {
  VyrThrowNotImplemented();
}

// ---- Initialisations and ribs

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
  // The first body that owns the cell wins; without one the result is null.
  const auto found = std::find_if(bodies.begin(), bodies.end(), [&](VyrBody* body) { return body->Owns(cell) != 0; });
  return found == bodies.end() ? nullptr : *found;
}
