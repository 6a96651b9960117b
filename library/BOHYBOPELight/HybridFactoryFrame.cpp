#include "HybridFactoryFrame.h"

#include "VyrBody.h"
#include "VyrCX_NKro.h"
#include "VyrHybErrors.h"

int VyrGetHybridDimension(const VyrBody* body) {
  return std::max(body->GetDimension(), 0);
}

void VyrCheckHybridInputs(const char* maker, const VyrListPtrVyrBody& bodies) {
  VyrListPtrVyrBody distinct(bodies);
  distinct.RemoveNulls();
  if (distinct.RemoveDuplicates()) throw VyrUnexpectedHybInput();
  if (VyrCX_NKro* const saver = VyrCX_NKro::GetDebug(maker)) saver->Save(bodies);
}
