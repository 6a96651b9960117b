/*
 * Stores a message key with the bodies that show the trouble, and tells bodies given as input from
 * the rest.
 */
#include "VyrKroDiagnosis.h"

VyrKroDiagnosis::VyrKroDiagnosis(const char* key, const char* catalogue)
    : key_(key ? key : ""), catalogue_(catalogue ? catalogue : "") {}

void VyrKroDiagnosis::SetLocation(const VyrListPtr<VyrBody>& located, const VyrListPtr<VyrBody>& others, int) {
  const VyrListPtr<VyrBody> newLocated(located), newOthers(others);  // the lists may be this object's own
  located_ = newLocated;
  others_ = newOthers;
  // Inputs of an earlier call would still hide bodies from GetBodiesMade.
  // SetLocationWithInputBodies therefore stores its own only after this call.
  inputs_.RemoveAll();
}

void VyrKroDiagnosis::SetLocationWithInputBodies(const VyrListPtr<VyrBody>& located, const VyrListPtr<VyrBody>& inputs,
                                                 const VyrListPtr<VyrBody>& third, int mode) {
  VyrListPtr<VyrBody> others(inputs);
  others.Append(third);
  SetLocation(located, others, mode);
  inputs_ = inputs;
}

void VyrKroDiagnosis::GetLocation(VyrListPtr<VyrBody>& located, VyrListPtr<VyrBody>& others) const {
  located.Append(located_);
  others.Append(others_);
}

void VyrKroDiagnosis::GetBodiesMade(VyrListPtr<VyrBody>& made) const {
  VyrListPtr<VyrBody> all;
  GetLocation(all, all);
  for (VyrBody* const body : all) {
    // A body named both as located and as other stands twice in the joined list but is answered
    // once.
    if (!inputs_.Locate(body)) made.AppendIfAbsent(body);
  }
}
