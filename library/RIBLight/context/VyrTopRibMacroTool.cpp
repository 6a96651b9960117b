/*
 * Holds the context that the nuplets and tools of one rib operation work in: the creation body,
 * the supports, the ribbon registers, the options and a reusable topological operator. Set stores
 * the supports, copies the touched ones when there is a creation body and then lets the registers
 * update their initialisations. Methods that need the creation body go through GetCreationBody,
 * which throws while there is none. The destructor takes the nuplets down before the tools, since
 * they still turn to them while they are destroyed.
 */
#include "VyrTopRibMacroTool.h"

#include "RequirePosition.h"
#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrErrors.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroFormol.h"
#include "VyrKroOutput.h"
#include "VyrRibRegisters.h"
#include "VyrShell.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrSoftwareConfiguration.h"
#include "VyrSupContact.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibSupport.h"
#include "VyrTopRibTool.h"
#include "VyrTopologicalOperator.h"

VyrTopRibMacroTool::VyrTopRibMacroTool(VyrSoftwareConfiguration* configuration) : configuration_(configuration) {
  if (VyrIsAtLevel(configuration, VyrKroVersionLevel_DefaultExtrapolRatioVsVolumeBoxValueChange)) {
    faceExtrapolRatio_ = 1.4;
  }
}

VyrTopRibMacroTool::~VyrTopRibMacroTool() {
  // Nuplets ask their tool and this context while they go, and an extra nuplet may be linked here by itself.
  for (SpecialNuplet& special : specialNuplets_) {
    if (special.nuplet) special.nuplet->ClearOutputs();
    special.nuplet.reset();
  }
  for (VyrTopRibNuplet* nuplet : linkedNuplets_) {
    if (!nuplet) continue;
    // Extra nuplets are taken out on both sides before the loop below deletes the first linked
    // one, so the order of the links does not matter.
    nuplet->ExtractExtraNuplet(-1);
    nuplet->ExtractExtraNuplet(1);
  }
  // UnLinkNuplet blanks the slot before the nuplet is deleted, so the list no longer shows a
  // nuplet that is being destroyed. Slots that were unlinked earlier give null, which delete
  // accepts.
  for (int i = 1; i <= linkedNuplets_.Size(); ++i) delete UnLinkNuplet(i);
  ribTools_.clear();
}

void VyrTopRibMacroTool::Check() {
  if (!creationBody_) CheckKO("CreationBody is NULL.");
  if (!configuration_) CheckKO("SoftwareConfiguration is NULL.");
}

void VyrTopRibMacroTool::Set(VyrBody* creationBody, int nbSupports, VyrListPtrVyrBody* supportBodies,
                             VyrListPtrVyrDomain* supportDomains, VyrRawCollint* orientations, VyrRawCollint* flags,
                             VyrRibRegisters* registers) {
  if (isSet_) VyrKronull();
  if (VyrIsMissing({supportBodies, supportDomains})) return;
  // Stays false until the last step, so an exception on the way leaves QueryIsSet answering false.
  isSet_ = false;
  creationBody_ = creationBody;
  registers_ = registers;
  supports_.Set(nbSupports, *supportBodies, *supportDomains, orientations, flags);
  // Without a creation body nothing is copied and only a warning is written, yet the tool still
  // ends up set.
  if (creationBody) {
    supports_.CopyTouched(*creationBody, configuration_.get(), *supportBodies, *supportDomains, flags);
  } else {
    VyrKroOutput::GetOut() << "WARNING : VyrTopRibMacroTool sans domaine\n";
  }
  // Comes after the copying, so the registers receive the stored domains as CopyTouched has left
  // them.
  if (registers) registers->UpdateSupports(supportBodies, creationBody, supportDomains, &supports_.GetDomains());
  isSet_ = true;
}

// Swaps the body wherever it is held as a creation or support body, then in the tools. The
// topological operator needs no change here, because GetTopologicalOperator compares its working
// body on each call.
void VyrTopRibMacroTool::UpdateWithNewBody(VyrBody* oldBody, VyrBody* newBody) {
  if (creationBody_ == oldBody) creationBody_ = newBody;
  for (VyrBody*& body : supports_.GetBodies()) {
    if (body == oldBody) body = newBody;
  }
  for (const auto& tool : ribTools_) {
    if (tool) tool->UpdateWithNewBody(oldBody, newBody);
  }
}

// ---- Ribbon operator

void VyrTopRibMacroTool::SetRibTopOp(const VyrRibRegisters* registers) {
  registers_ = const_cast<VyrRibRegisters*>(registers);
  SetMasterOperator(registers_);
}

VyrRibTopOp* VyrTopRibMacroTool::ReadRibTopOp() const {
  return registers_ ? registers_->GetAsRibTopOp() : nullptr;
}

void VyrTopRibMacroTool::SetRibTopOpFromOtherMacroTool(const VyrTopRibMacroTool* other) {
  if (!other || !other->registers_) throw QuillonInternalError(QuillonFault::Inconsistent);
  // Takes over the registers alone; unlike SetRibTopOp, this does not set the master operator.
  registers_ = other->registers_;
}

bool VyrTopRibMacroTool::RibTopOpIsBlend() const {
  return registers_ && registers_->GetAsBlendTopOp();
}

bool VyrTopRibMacroTool::RibTopOpIsDraft() const {
  return registers_ && registers_->GetAsDraft();
}

VyrBody* VyrTopRibMacroTool::GetCreationBody() const {
  if (!creationBody_) throw VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
  return creationBody_;
}

// One operator serves all calls and is turned to the requested body and journal each time. A
// reference kept from an earlier call therefore changes its target as soon as another body or
// journal is asked for.
VyrTopologicalOperator& VyrTopRibMacroTool::GetTopologicalOperator(VyrBody* body, VyrKroJournalList* journal) {
  if (!body) body = GetCreationBody();
  if (!op_) {
    VyrTopData data(configuration_.get(), journal);
    op_ = std::make_unique<VyrTopologicalOperator>(body->GetFactory(), &data, body);
  }
  if (op_->GetWorkingBody() != body) op_->SetWorkingBody(body);
  if (op_->GetJournal() != journal) op_->SetJournal(journal);
  return *op_;
}

// ---- Supports

int VyrTopRibMacroTool::GetSideToKeep(int support) {
  // With three support bodies the answers are 1, 2 and -1. A single support counts as the first
  // and gives 1.
  if (support == 1) return 1;
  return support == supports_.GetBodies().Size() ? -1 : 2;
}

// The level is ignored, so the same support domain comes back for each level.
VyrDomain* VyrTopRibMacroTool::GetRecursiveSupportDomain(int i, unsigned char* flag, int) {
  return GetSupportDomain(i, flag);
}

VyrBody* VyrTopRibMacroTool::GetRecursiveSupportBody(int i, int) {
  return GetSupportBody(i);
}

void VyrTopRibMacroTool::SetRecursiveSupportSearch(bool on) {
  recursiveSupportSearch_ = on;
}

VyrVirtualTopologicalModeling* VyrTopRibMacroTool::GetVirtualTopologicalModeling() {
  return virtualTopologicalModeling_;
}

void VyrTopRibMacroTool::SetVirtualTopologicalModeling(VyrVirtualTopologicalModeling* modeling) {
  virtualTopologicalModeling_ = modeling;
}

bool VyrTopRibMacroTool::IndividualSwitchOfSupportOriAllowed(int) {
  // The support number plays no part: what counts is that there are at most two supports.
  return supports_.GetCount() < 3;
}

void VyrTopRibMacroTool::ForgetSupCell(VyrTopRibSupport* support) const {
  if (VyrIsMissing({support})) return;
  support->SetSuppCell(nullptr);
}

bool VyrTopRibMacroTool::QueryIsSet() {
  return isSet_;
}

bool VyrTopRibMacroTool::ShouldConsiderInternalExits() {
  VyrKronull();
  return false;
}

// ---- Options

void VyrTopRibMacroTool::SetDefaultTypeSol(int type) {
  // Exactly one of the four bits must be given; a combination such as 3 is refused.
  if (type != 1 && type != 2 && type != 4 && type != 8) throw QuillonInternalError(QuillonFault::BadType);
  defaultTypeSol_ = type;
}

int VyrTopRibMacroTool::GetSaveExtrSurf() const {
  return saveExtrSurf_;
}

void VyrTopRibMacroTool::SetSaveExtrSurf(int mode) {
  if (mode != 0 && mode != 1) throw QuillonInternalError(QuillonFault::Inconsistent);
  saveExtrSurf_ = mode;
}
