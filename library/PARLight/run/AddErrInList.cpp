/*
 * Raises the converted error, but where conversion changed its class or message id and an input is
 * given, throws a located one with a new body of the input's domains.
 */
#include "AddErrInList.h"

#include <cstring>

#include "ParallelJunction.h"
#include "VyrBody.h"
#include "VyrDomainsOf.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"

void AddErrInList(const VyrError& error, VyrBody* input) {
  const std::unique_ptr<VyrError> converted = VyrTopOpErrorConverter(error);
  const bool isOther =
      std::strcmp(converted->IsA(), error.IsA()) || std::strcmp(converted->GetMsgId(), error.GetMsgId());
  // Raise must not return, because input is used below.
  if (!isOther || !input) converted->Raise();
  VyrBody* const located = input->GetFactory()->CreateBody();
  for (VyrDomain* const domain : VyrDomainsOf(input)) located->AddDomain(domain);
  ThrowLocated(VyrTopOpInError("TopOpInParallelNotComputed_ERR_6313"), {located});
}
