#pragma once
#include "VyrAs.h"
#include "VyrBody.h"

// The domains of a kind in a body and in its volumes, each once; none for null:
//
//   for (VyrShell* const shell : VyrAllDomainsOf<VyrShell>(body)) count += shell->GetNbCells();
template <class Kind>
VyrListPtr<Kind> VyrAllDomainsOf(const VyrBody* body) {
  VyrListPtrVyrDomain domains;
  if (body) body->GetAllDomains(domains);
  VyrListPtr<Kind> found;
  for (VyrDomain* const domain : domains) {
    if (auto* const one = VyrAs<Kind>(domain)) found.Append(one);
  }
  return found;
}
