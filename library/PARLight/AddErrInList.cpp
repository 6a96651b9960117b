/*
 * Rethrows an operator's error. It goes out as converted when type and message stay the same or
 * there is no input; otherwise a VyrTopOpInError takes its place, with a diagnosis located on the
 * input's domains.
 */
#include "AddErrInList.h"

#include <cstring>

#include "VyrBody.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrKroDiagnosis.h"

void AddErrInList(const VyrError& error, VyrBody* input) {
  const std::unique_ptr<VyrError> converted = VyrTopOpErrorConverter(error);
  const bool isOther =
      std::strcmp(converted->IsA(), error.IsA()) || std::strcmp(converted->GetMsgId(), error.GetMsgId());
  // Raise has to throw, as input is dereferenced next.
  if (!isOther || !input) converted->Raise();
  VyrBody* const located = input->GetFactory()->CreateBody();
  for (int i = 1; i <= input->GetNbDomains(); ++i) located->AddDomain(input->GetDomain(i));
  VyrTopOpInError shown("TopOpInParallelNotComputed_ERR_6313");
  const auto diagnosis = VyrRef<VyrKroDiagnosis>::Adopt(new VyrKroDiagnosis(shown.GetMsgId()));
  diagnosis->SetLocation({located});
  shown.AppendDiagnosis(diagnosis.get());
  throw shown;
}
