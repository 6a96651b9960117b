/*
 * Reads the dimensions by which the makers choose an operator, and checks their bodies before one
 * is built.
 */
#include "HybridFactoryFrame.h"

#include "SaveForDebug.h"
#include "VyrBody.h"
#include "VyrDomain.h"
#include "VyrHybErrors.h"

int VyrGetHybridDimension(const VyrBody* body) {
  return std::max(body->GetDimension(), 0);
}

int VyrGetFirstDimension(const VyrBody* body) {
  return body->GetNbDomains() ? body->GetDomain(1)->GetDimension() : -1;
}

void VyrCheckHybridInputs(const char* maker, const VyrListPtrVyrBody& bodies) {
  VyrListPtrVyrBody distinct(bodies);
  // Works on the copy, so the debug saver still gets the list with its nulls.
  distinct.RemoveNulls();
  if (distinct.RemoveDuplicates()) throw VyrUnexpectedHybInput("the same body is given twice");
  SaveForDebug(maker, bodies);
}
