#pragma once
#include "VyrTopOperator.h"

// Puts domains of one body into another one with the opposite running direction. The cells are shared.
class VyrTopToolsDuplicateDomains : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrTopToolsDuplicateDomains, VyrTopOperator)
  VyrTopToolsDuplicateDomains(VyrBody* source, const VyrListPtrVyrDomain& which, VyrTopData* data, VyrBody* into,
                              int reverse);
  int RunOperator() override;

private:
  VyrBody* source_;
  VyrListPtrVyrDomain which_;
  VyrBody* into_;
  bool reverses_;
};

// An empty list takes all domains.
VyrTopToolsDuplicateDomains* VyrCreateTopToolsDuplicateDomains(VyrBody* source, short, short,
                                                               const VyrListPtrVyrDomain& which, VyrTopData* data,
                                                               VyrBody* into, int reverse);
