/*
 * Turns draft failures, known by number, into errors with a message key and, where bodies are at
 * hand, a diagnosis that points at them. One table pairs codes with keys; the overloads that take
 * a body or faces only gather lists for the one that reads the table. Two further functions deal
 * with errors raised elsewhere: one replaces those that say too little, the other rebuilds two of
 * the table's errors with a body as their location.
 */
#include "DraftErrors.h"

#include <algorithm>
#include <cstring>

#include "BodiesFromCells.h"
#include "VyrBody.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrIsMissing.h"
#include "VyrKroDiagnosis.h"
#include "VyrRef.h"

namespace {

struct DraftError {
  int code;
  const char* key;
};

constexpr DraftError kDraftErrors[] = {
    {6152, "TopOpInDraftTwistOnNeutral_ERR_6152"},
    {6153, "TopOpInDraftInternalTwist_ERR_6153"},
    {6154, "TopOpInDraftCollision_ERR_6154"},
    {6155, "TopOpInDraftCurvatureInversion_ERR_6155"},
    {6156, "TopOpInDraftRelimitation_ERR_6156"},
    {6157, "TopOpInDraftCreationDraftFaces_ERR_6157"},
    {6158, "TopOpInDraftCreationDraftFaces_ERR_6158"},
    {6159, "TopOpInDraftInternalDiscontinuity_ERR_6159"},
    {6164, "TopOpInMultiLimitingIntersection_ERR_6164"},
    {6165, "TopOpInMultiLimitingIntersection_ERR_6165"},
    {6166, "TopOpInRibbonInitializationWithTangentIntersection_ERR_6166"},
    {6167, "TopOpInRibbonInitializationWithLocalAmbiguity_ERR_6167"},
    {6180, "TopOpInDraftAutomaticUntwistFailure_ERR_6180"},
    {6188, "TopOpInDraftAddRemoveDefinition_ERR_6188"},
};

// A face listed twice gets one body. Null faces, and faces for which no body could be made, are
// passed over.
void AppendFaceBodies(VyrGeoFactory* factory, const VyrListPtrVyrFace& faces, VyrListPtrVyrBody& bodies) {
  VyrListPtrVyrFace shown;
  for (VyrFace* const face : faces) {
    if (!face || !shown.AppendIfAbsent(face)) continue;
    if (VyrBody* const body = CreateBodyMonoShellMonoFace(face, factory, nullptr, 0)) bodies.Append(body);
  }
}

}  // namespace

// An error says too little when it is of one of these general classes or has one of the two
// identifiers. Null gives false.
bool CheckIfErrorIsNonExplicit(VyrError* error) {
  if (VyrIsMissing({error})) return false;
  constexpr const char* kBareClasses[] = {
      "QuillonInternalError", "QuillonInputError",   "VyrTopObjInternalError", "VyrTopObjInputError",
      "VyrHybInputError",     "VyrHybInternalError", "VyrSubdInternalError",   "VyrGeometricObjectsInternalError",
      "VyrMathIntError",      "VyrMathInputError"};
  const auto isOf = [&](const char* name) { return error->IsAKindOf(name); };
  return std::any_of(std::begin(kBareClasses), std::end(kBareClasses), isOf) || error->GetIdentifier() == 15 ||
         error->GetIdentifier() == 38;
}

// Hands back the same error, or null, when there is nothing to replace; otherwise a new one.
VyrError* VyrRedefineError(VyrError* error, unsigned int identifier, const char* key) {
  if (VyrIsMissing({error}) || !CheckIfErrorIsNonExplicit(error)) return error;
  return new VyrTopOpIntError(static_cast<int>(identifier), key, "VyrQuillon");
}

VyrError* VyrDraftDefineError(int code, VyrListPtrVyrBody& located, VyrListPtrVyrBody& others) {
  for (VyrListPtrVyrBody* const bodies : {&located, &others}) {
    // Empties the caller's own lists of null entries. Going backwards keeps the positions still to
    // come valid: A, null, null, B loses 3, then 2, and leaves A, B.
    for (int i = bodies->Size(); i > 0; --i) {
      if (!(*bodies)[i]) bodies->RemovePosition(i);
    }
  }
  const auto* const known = std::find_if(std::begin(kDraftErrors), std::end(kDraftErrors),
                                         [code](const DraftError& error) { return error.code == code; });
  // An unknown code gives null, not a general error.
  if (known == std::end(kDraftErrors)) return nullptr;
  auto* const error = new VyrTopOpInError(known->key, "VyrQuillon");
  // Without a located body the error carries only its key, even when there are other bodies.
  if (located.Size()) {
    const auto diagnosis = VyrRef<VyrKroDiagnosis>::Adopt(new VyrKroDiagnosis(known->key, "VyrQuillon"));
    diagnosis->SetLocation(located, others);
    error->SetDiagnosisList({diagnosis.get()});
  }
  return error;
}

VyrError* VyrDraftDefineError(int code, VyrBody* body) {
  // A null body is dropped from the list later and just leaves the error without a diagnosis.
  VyrListPtrVyrBody located{body}, others;
  return VyrDraftDefineError(code, located, others);
}

VyrError* VyrDraftDefineError(int code, VyrGeoFactory* factory, VyrBody* body, VyrListPtrVyrFace& locatedFaces,
                              VyrListPtrVyrFace& otherFaces) {
  VyrListPtrVyrBody located{body}, others;
  AppendFaceBodies(factory, locatedFaces, located);
  AppendFaceBodies(factory, otherFaces, others);
  return VyrDraftDefineError(code, located, others);
}

VyrError* VyrDraftUpdateError(VyrError* error, VyrBody* body) {
  if (!error) return nullptr;
  // Both codes must stand in the table, since the result of the search is used unchecked.
  for (const int code : {6164, 6165}) {
    const auto* const known = std::find_if(std::begin(kDraftErrors), std::end(kDraftErrors),
                                           [code](const DraftError& one) { return one.code == code; });
    if (!std::strcmp(error->GetMsgId(), known->key)) return VyrDraftDefineError(code, body);
  }
  // Null also stands for an error that is neither of the two, not only for a missing one.
  return nullptr;
}
