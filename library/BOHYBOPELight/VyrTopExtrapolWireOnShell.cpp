/*
 * Extends a wire on a shell and joins the extended domains into one body. A first inner operator
 * makes the extension, each domain of it is put into a body of its own, and a second inner
 * operator assembles these pieces. The intermediate bodies are held by scratch owners for the
 * length of the run. The assembled body belongs to this operator until GetResult hands it over.
 */
#include "VyrTopExtrapolWireOnShell.h"

#include "SaveForDebug.h"
#include "VyrBody.h"
#include "VyrCreateTopAssemble.h"
#include "VyrDomain.h"
#include "VyrDomainsOf.h"
#include "VyrExtrapolOpWireOnShell.h"
#include "VyrGeoFactory.h"
#include "VyrHybAssemble.h"
#include "VyrIsMissing.h"
#include "VyrOperatorIds.h"
#include "VyrScratch.h"

VyrTopExtrapolWireOnShell::VyrTopExtrapolWireOnShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire,
                                                     VyrBody* shell)
    : VyrTopOperator(factory, topData), wireBody_(wire), shellBody_(shell) {}

VyrTopExtrapolWireOnShell::~VyrTopExtrapolWireOnShell() {
  // A result nobody asked for is removed with the operator; once GetResult was called it is the
  // caller's.
  if (!resultIsHandedOver_ && resultBody_) GetFactory()->Remove(resultBody_);
}

VyrTopExtrapolWireOnShell* VyrCreateTopExtrapolWireOnShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire,
                                                           VyrBody* shell) {
  return new VyrTopExtrapolWireOnShell(factory, topData, wire, shell);
}

const VyrString* VyrTopExtrapolWireOnShell::GetDefaultOperatorId() {
  return &VyrOperatorId_VyrTopExtrapolWireOnShell;
}

void VyrTopExtrapolWireOnShell::RequireDefinitionOfInputAndOutputObjects() {
  if (wireBody_) AddInputBody(wireBody_, VyrTopCheckJournalInputBody);
  if (shellBody_) AddInputBody(shellBody_, VyrTopCheckJournalInputObject);
  VyrTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

int VyrTopExtrapolWireOnShell::RunOperator() {
  // That of an earlier run.
  if (!std::exchange(resultIsHandedOver_, false) && resultBody_) GetFactory()->Remove(resultBody_);
  // Cleared in both cases: the earlier body has either just been removed or belongs to the caller.
  resultBody_ = nullptr;
  if (VyrIsMissing({GetFactory(), wireBody_, shellBody_})) return 0;
  VyrExtrapolOpWireOnShell extension(GetFactory(), GetTopData(), wireBody_, shellBody_);
  extension.Run();
  const VyrScratch<VyrBody> extended(GetFactory(), extension.GetResult());
  if (VyrIsMissing({extended.Get()})) return 0;
  VyrListPtrVyrBody pieces;
  // Holds the pieces until the method ends. Locals go in reverse order, so the assembling operator
  // is destroyed before the pieces it was given, and the pieces before the extended body.
  std::vector<std::unique_ptr<VyrScratch<VyrBody>>> owners;
  for (VyrDomain* const domain : VyrDomainsOf(extended.Get())) {
    VyrBody* const piece = GetFactory()->CreateBody();
    owners.push_back(std::make_unique<VyrScratch<VyrBody>>(GetFactory(), piece));
    piece->AddDomain(domain, 3);
    pieces.Append(piece);
  }
  const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(GetFactory(), GetTopData(), &pieces));
  if (VyrIsMissing({join.get()})) return 0;
  join->Run();
  resultBody_ = join->GetResult();
  SaveForDebug("AssembleExtrapol", {resultBody_, shellBody_});
  return 1;
}

VyrBody* VyrTopExtrapolWireOnShell::GetResult() {
  // Asking is enough to pass ownership: from here on neither the destructor nor another run
  // removes the body, even if the caller ignores the pointer.
  resultIsHandedOver_ = true;
  if (resultBody_) resultBody_->Freeze(this);
  return resultBody_;
}
