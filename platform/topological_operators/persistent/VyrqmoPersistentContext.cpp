/*
 * Holds what a running persistent operator works with: the infrastructure, the operator itself and
 * the named chains of input elements. The chains stay owned by the context, which looks them up by
 * name and dumps them in their order. Changes to persistent bodies are passed on to the
 * infrastructure.
 */
#include "VyrqmoPersistentContext.h"

#include "VyrKroOutput.h"
#include "VyrKroProgressBar.h"
#include "VyrPersistentCellInfra.h"
#include "VyrTopResultNotes.h"
#include "VyrqmoStreamableAlgoElt.h"

VyrqmoPersistentContext::VyrqmoPersistentContext(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                 VyrPersistentCellInfra& infrastructure,
                                                 VyrPersistentExtTopOperator* running)
    : VyrqmoContext(factory, configuration), infrastructure_(infrastructure), running_(running) {}

VyrqmoPersistentContext::~VyrqmoPersistentContext() = default;

VyrKroProgressBar* VyrqmoPersistentContext::CreateAChildProgressBar(double low, double high, void*) const {
  return VyrKroProgressBar::OpenChild(bar_, low, high);
}

VyrqmoChainMaster* VyrqmoPersistentContext::GetChainMaster(const char* name) const {
  for (const auto& chain : chains_) {
    // The first chain of that name wins. The pointer is only lent, as chains_ keeps the chain.
    if (chain->GetName() == name) return chain.get();
  }
  return nullptr;
}

void VyrqmoPersistentContext::DumpChain(VyrKroOutput& out) const {
  for (const auto& chain : chains_) {
    out << chain->GetName().c_str() << "\n";
    // Next takes the element before; null asks for the first one, and a null answer ends the walk.
    for (VyrqmoStreamableAlgoElt* element = nullptr; (element = chain->Next(element));) element->DumpObj(out);
  }
}

void VyrqmoPersistentContext::PutNameAndColorOnInternalPBody(VyrPersistentBody* body, const char* name) {
  // The name goes on the plain body; without one there is nothing to name.
  if (VyrBody* const plain = infrastructure_.GetBodyFromPersistentBody(body)) VyrBodyPutName(plain, name);
}

void VyrqmoPersistentContext::MyRemoveBodyWithCheck(const VyrListPtrVyrPersistentBody& bodies) {
  for (VyrPersistentBody* const body : bodies) infrastructure_.RemovePersistentBody(body);
}
