#pragma once
#include "VyrForward.h"

// Ribbon operator, as far as functions on cells need it: the domains that its result is to keep.
class VyrRibTopOp {
public:
  void AddDomainsToKeep(VyrDomain* domain) { domainsToKeep_.AppendIfAbsent(domain); }
  const VyrListPtrVyrDomain& GetDomainsToKeep() const { return domainsToKeep_; }

private:
  VyrListPtrVyrDomain domainsToKeep_;
};
