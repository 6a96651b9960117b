/*
 * Each function here only calls VyrThrowNotImplemented; the domain and the border stay untouched.
 */
#include "BoundingOfDomain.h"

#include "VyrErrors.h"

void BoundingOfDomain::Run() {
  VyrThrowNotImplemented();
}

void BoundingOfDomain::Run(VyrListPtrVyrEdge*) {
  VyrThrowNotImplemented();
}

void BoundingOfDomain::GetCells(VyrListPtrVyrCell&) const {
  VyrThrowNotImplemented();
}
