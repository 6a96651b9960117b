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

namespace {
// Supports see the domain in the creation body; a face that could not stay itself was touched by the caller.
void RequireUntouchedFaces(const VyrSmartBodyDuplicator& duplicator, const VyrDomain& domain) {
  for (int i = 1; i <= domain.GetNbCells(); ++i) {
    VyrCell* const cell = domain.GetCell(i);
    if (cell->GetDimension() != 2 || duplicator.GetImage(cell) == cell) continue;
    VyrKroOutput::GetOut() << "Fillet Severe Input Error: Cell " << cell->GetPersistentTag()
                           << " is touched. Check input body.\n";
    throw QuillonInputError(14);
  }
}
}  // namespace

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
    nuplet->ExtractExtraNuplet(-1);
    nuplet->ExtractExtraNuplet(1);
  }
  for (int i = 1; i <= linkedNuplets_.Size(); ++i) delete UnLinkNuplet(i);
  ribTools_.clear();
  ClearSplittingEdge(splittingFaces_.release(), splittingEdges_.release(), splittingSides_.release(),
                     splittingFlags_.release());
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
  isSet_ = false;
  creationBody_ = creationBody;
  nbSupports_ = nbSupports;
  registers_ = registers;
  supportBodies_ = *supportBodies;
  supportOrientations_ = orientations ? *orientations : VyrRawCollint();
  supportDomains_.RemoveAll();
  supportDomainUses_.clear();
  additionalDomains_ = {};
  additionalDomains_.Size(supportBodies_.Size());
  initialDomains_.RemoveAll();
  duplicatedDomains_.RemoveAll();
  supportFlags_.RemoveAll();
  for (int i = 1; i <= supportDomains->Size(); ++i) supportFlags_.Append(flags ? (*flags)[i] & 0xFF : 1);

  if (creationBody) {
    CopyTouchedSupports(*supportBodies, *supportDomains, flags);
  } else {
    VyrKroOutput::GetOut() << "WARNING : VyrTopRibMacroTool sans domaine\n";
  }
  if (registers) registers->UpdateSupports(supportBodies, creationBody, supportDomains, &supportDomains_);
  supportRelimModes_.RemoveAll();
  for (int i = 1; i <= nbSupports; ++i) supportRelimModes_.Append(1);
  isSet_ = true;
}

void VyrTopRibMacroTool::CopyTouchedSupports(const VyrListPtrVyrBody& bodies, const VyrListPtrVyrDomain& domains,
                                             const VyrRawCollint* flags) {
  VyrListPtrVyrBody touched;
  for (int i = 1; i <= domains.Size(); ++i) {
    VyrDomain* const domain = domains[i];
    if (domain && !supportDomains_.Locate(domain) && bodies[i] &&
        (bodies[i] != creationBody_ || (!domain->IsTouched() && (!flags || (*flags)[i])))) {
      domain->Touch(bodies[i]);
      touched.AppendIfAbsent(bodies[i]);
    }
    supportDomains_.Append(domain);
    supportDomainUses_.emplace_back(domain);
  }
  for (VyrBody* body : touched) CopySupportBody(*body, bodies, domains);
}

void VyrTopRibMacroTool::CopySupportBody(VyrBody& body, const VyrListPtrVyrBody& bodies,
                                         const VyrListPtrVyrDomain& domains) {
  VyrListPtrVyrDomain originals;
  for (int i = 1; i <= body.GetNbDomains(); ++i) originals.Append(body.GetDomain(i));
  VyrTopData data(configuration_.get());
  const std::unique_ptr<VyrSmartBodyDuplicator> duplicator(creationBody_->CreateSmartDuplicator(&body, &data));
  if (!duplicator) return VyrKronull();
  duplicator->TransferTouch(1);
  duplicator->Run();

  for (VyrDomain* original : originals) {
    // What an earlier support has brought into this body is its own image.
    if (duplicatedDomains_.Locate(original)) continue;
    VyrDomain* const image = duplicator->GetImage(original);
    const int position = initialDomains_.Locate(original);
    if (position != duplicatedDomains_.Locate(image)) throw QuillonInternalError(0x20002);
    if (position) continue;
    initialDomains_.Append(original);
    duplicatedDomains_.Append(image);
  }
  for (int i = 1; i <= bodies.Size(); ++i) {
    if (bodies[i] != &body) continue;
    supportBodies_[i] = creationBody_;
    if (!domains[i]) continue;
    SetSupportDomain(i, duplicator->GetImage(domains[i]));
    RequireUntouchedFaces(*duplicator, *domains[i]);
  }
}

void VyrTopRibMacroTool::UpdateWithNewBody(VyrBody* oldBody, VyrBody* newBody) {
  if (creationBody_ == oldBody) creationBody_ = newBody;
  for (const auto& tool : ribTools_) {
    if (tool) tool->UpdateWithNewBody(oldBody, newBody);
  }
}

// ---------------------------------------------------------------------------------------------- Ribbon operator

void VyrTopRibMacroTool::SetRibTopOp(const VyrRibRegisters* registers) {
  registers_ = const_cast<VyrRibRegisters*>(registers);
}

VyrRibTopOp* VyrTopRibMacroTool::ReadRibTopOp() const {
  return registers_ ? registers_->GetAsRibTopOp() : nullptr;
}

void VyrTopRibMacroTool::SetRibTopOpFromOtherMacroTool(const VyrTopRibMacroTool* other) {
  if (!other || !other->registers_) throw QuillonInternalError(0x20002);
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

// ------------------------------------------------------------------------------------------------------ Supports

int VyrTopRibMacroTool::GetSideToKeep(int support) {
  if (support == 1) return 1;
  return support == supportBodies_.Size() ? -1 : 2;
}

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
  return nbSupports_ < 3;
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

VyrBody* VyrTopRibMacroTool::GetSupportBody(int i) const {
  RequirePosition(i, supportBodies_.Size());
  return supportBodies_[i];
}

VyrDomain* VyrTopRibMacroTool::GetSupportDomain(int i, unsigned char* flag) const {
  RequirePosition(i, supportDomains_.Size());
  if (flag) *flag = static_cast<unsigned char>(supportFlags_[i]);
  return supportDomains_[i];
}

void VyrTopRibMacroTool::SetSupportDomain(int i, VyrDomain* domain) {
  RequirePosition(i, i);
  if (supportDomains_.Size() < i) supportDomains_.Size(i);
  supportDomainUses_.resize(supportDomains_.Size());
  supportDomains_[i] = domain;
  supportDomainUses_[i - 1] = domain;
}

int VyrTopRibMacroTool::GetSupportOrientation(int i, int) const {
  RequirePosition(i, supportOrientations_.Size());
  return supportOrientations_[i];
}

int VyrTopRibMacroTool::GetSuppPropagType(int i) const {
  if (!supportPropagationTypes_.Size()) return 2;
  RequirePosition(i, nbSupports_);
  return supportPropagationTypes_[i];
}

void VyrTopRibMacroTool::SetSuppPropagType(int i, int type) {
  RequirePosition(i, nbSupports_);
  while (supportPropagationTypes_.Size() < nbSupports_) supportPropagationTypes_.Append(2);
  supportPropagationTypes_[i] = type;
}

int VyrTopRibMacroTool::GetSupportRelimMode(int i) const {
  return supportRelimModes_[i];
}

void VyrTopRibMacroTool::SetSupportRelimMode(int i, int mode) {
  if (i >= 1 && i <= supportRelimModes_.Size()) supportRelimModes_[i] = mode;
}

void VyrTopRibMacroTool::UnsetPropag(int i) {
  supportsNotToPropagate_.Append(i);
}

bool VyrTopRibMacroTool::HasToPropag(int i) const {
  return !supportsNotToPropagate_.Locate(i);
}

VyrDomain* VyrTopRibMacroTool::GetAdditionalDomain(int i) const {
  return additionalDomains_[i];
}

void VyrTopRibMacroTool::SetAdditionalDomain(int i, VyrDomain* domain) {
  RequirePosition(i, additionalDomains_.Size());
  additionalDomains_[i] = domain;
}

VyrDomain* VyrTopRibMacroTool::GetDuplicatedDomain(VyrDomain* initial) const {
  return duplicatedDomains_[initialDomains_.Locate(initial)];
}

VyrDomain* VyrTopRibMacroTool::GetInitialDomain(VyrDomain* duplicated) const {
  return initialDomains_[duplicatedDomains_.Locate(duplicated)];
}

// ------------------------------------------------------------------------------------------------------- Options

void VyrTopRibMacroTool::SetDefaultTypeSol(int type) {
  if (type != 1 && type != 2 && type != 4 && type != 8) throw QuillonInternalError(0x20019);
  defaultTypeSol_ = type;
}

int VyrTopRibMacroTool::GetSaveExtrSurf() const {
  return saveExtrSurf_;
}

void VyrTopRibMacroTool::SetSaveExtrSurf(int mode) {
  if (mode != 0 && mode != 1) throw QuillonInternalError(0x20002);
  saveExtrSurf_ = mode;
}
