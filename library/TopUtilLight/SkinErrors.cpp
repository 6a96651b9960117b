/*
 * Builds input errors whose diagnosis points at bodies made for display, and keeps a numbered list
 * of faces in step with a body whose faces were replaced. The makers wrap cells in bodies of one
 * cell each and hand MakeLocatedError two groups: the faulty ones, and the rest of the shell where
 * a shell is given. The list update stands apart from them and takes its answers from the journal
 * of the operation.
 */
#include "SkinErrors.h"

#include <memory>

#include "BodiesFromCells.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroJournalList.h"
#include "VyrKronull.h"
#include "VyrShell.h"
#include "VyrVertex.h"

namespace {

// The unique_ptr holds the error until the diagnosis is attached, so a throw in between does not
// leak it; release then hands it to the caller.
VyrTopOpInError* MakeLocatedError(const char* key, const VyrListPtrVyrBody& located, const VyrListPtrVyrBody& others) {
  auto error = std::make_unique<VyrTopOpInError>(key);
  const auto diagnosis = VyrRef<VyrKroDiagnosis>::Adopt(new VyrKroDiagnosis(key));
  diagnosis->SetLocation(located, others);
  error->SetDiagnosisList({diagnosis.get()});
  return error.release();
}

// Dimensions 0, 1 and 2 give a vertex, wire or shell body; anything else, such as a volume of
// dimension 3, gives null, which MakeDiagError leaves out of the location.
VyrBody* MakeBody(VyrCell* cell, VyrGeoFactory* factory) {
  switch (cell->GetDimension()) {
    case 0:
      return CreateBodyMonoVertex(static_cast<VyrVertex*>(cell), factory, nullptr, 1);
    case 1:
      return CreateBodyMonoWireMonoEdge(static_cast<VyrEdge*>(cell), factory, nullptr, 0);
    case 2:
      return CreateBodyMonoShellMonoFace(static_cast<VyrFace*>(cell), factory, nullptr, 0);
    default:
      return nullptr;
  }
}

// A body for each face of the shell but the excluded ones.
VyrListPtrVyrBody MakeFaceBodies(const VyrShell& shell, VyrGeoFactory* factory, const VyrListPtrVyrFace& excluded) {
  VyrListPtrVyrBody bodies;
  for (int i = 1; i <= shell.GetNbCells(); ++i) {
    VyrCell* cell = shell.GetCell(i);
    // Locate counts from 1 and gives 0 for a face that is absent, so it serves as the test for
    // exclusion.
    if (!cell || !cell->IsATypeOf(VyrFace::kTypeId) || excluded.Locate(static_cast<VyrFace*>(cell))) continue;
    bodies.Append(MakeBody(cell, factory));
  }
  return bodies;
}

bool AreGiven(const VyrShell* shell, const VyrGeoFactory* factory) {
  if (shell && factory) return true;
  VyrKronull();
  return false;
}

}  // namespace

// Looks up the key and leaves the rest to the other overload. A number has an error only if it
// stands in this table.
VyrTopOpInError* MakeDiagError(int diagnosisId, VyrGeoFactory* factory, const VyrListPtrVyrCell& cells) {
  static constexpr std::pair<int, const char*> kKeys[] = {
      {5004, "TopOpInInitialization_ERR_5004"},
      {6104, "TopOpIntTopRibSewing_ERR_6104"},
      {6166, "TopOpInRibbonInitializationWithTangentIntersection_ERR_6166"},
      {6167, "TopOpInRibbonInitializationWithLocalAmbiguity_ERR_6167"},
      {6169, "TopOpInRibbonInitializationOnSelection_ERR_6169"},
      {6173, "TopOpInRibbonSewingFaceError_ERR_6173"},
  };
  for (const auto& [id, key] : kKeys) {
    if (id == diagnosisId) return MakeDiagError(key, factory, cells);
  }
  return nullptr;
}

VyrTopOpInError* MakeDiagError(const char* key, VyrGeoFactory* factory, const VyrListPtrVyrCell& cells) {
  if (!key) return nullptr;
  // Without a factory or cells the error is still made, only without a diagnosis.
  if (!factory || !cells.Size()) return new VyrTopOpInError(key);
  // Tested before the first body is made, so this way out has nothing to take back from the
  // factory.
  if (cells.Locate(nullptr)) {
    VyrKronull();
    return nullptr;
  }
  VyrListPtrVyrBody located;
  try {
    for (VyrCell* cell : cells) {
      if (VyrBody* body = MakeBody(cell, factory)) located.Append(body);
    }
  } catch (const VyrError&) {
    // A failure halfway removes the bodies already made, then throws the bare error by value
    // instead of handing back a pointer.
    for (VyrBody* body : located) factory->Remove(body);
    throw VyrTopOpInError(key);
  }
  return MakeLocatedError(key, located, {});
}

VyrTopOpInError* MakeTwistError(VyrShell* shell, VyrListPtrVyrFace& twistedFaces, VyrGeoFactory* factory) {
  if (!AreGiven(shell, factory)) return nullptr;
  VyrListPtrVyrBody twisted;
  for (VyrFace* face : twistedFaces) {
    if (face) twisted.Append(MakeBody(face, factory));
  }
  // The twisted faces go in the first group and the other faces of the shell in the second: with 2
  // twisted out of 5, that is 2 bodies and 3.
  return MakeLocatedError("TopOpInDraftInternalTwist_ERR_6153", twisted, MakeFaceBodies(*shell, factory, twistedFaces));
}

VyrTopOpInError* MakeCollisionError(VyrShell* shell, VyrListPtrVyrBody& bodies, VyrGeoFactory* factory,
                                    bool vertexBlend) {
  if (!AreGiven(shell, factory)) return nullptr;
  // The caller's bodies are located as they are. No face is excluded, so the second group holds
  // the whole shell.
  return MakeLocatedError(vertexBlend ? "TopOpInVertexBlendSurfaceSewing_ERR_6132" : "TopOpInRibbonCollision_ERR_6136",
                          bodies, MakeFaceBodies(*shell, factory, {}));
}

// With faces A, B, C numbered 1, 2, 3 and B replaced by B1 and B2, the lists become A, C, B1, B2
// and 1, 3, 2, 2. A face that left the body without an image drops out together with its number,
// as does a null entry. Both lists are assigned only at the end, so a throw leaves them as they
// were.
void UpdateListOfSkinFaces(VyrListPtrVyrFace& faces, VyrRawCollint& numbers, VyrBody* body,
                           VyrKroJournalList* journal) {
  if (VyrIsMissing({body, journal})) return;
  if (faces.Size() != numbers.Size()) throw QuillonInternalError(QuillonFault::Inconsistent);
  VyrListPtrVyrFace kept, images;
  VyrRawCollint keptNumbers, imageNumbers;
  for (int i = 1; i <= faces.Size(); ++i) {
    if (!faces[i]) continue;
    if (faces[i]->IsIn(body)) {
      kept.Append(faces[i]);
      keptNumbers.Append(numbers[i]);
      continue;
    }
    VyrListPtrVyrGeometry lasts;
    journal->FindLasts(faces[i], lasts, 0);
    for (VyrGeometry* last : lasts) {
      if (!last || !last->IsATypeOf(VyrFace::kTypeId)) continue;
      auto* image = static_cast<VyrFace*>(last);
      // An image outside the body means that journal and body do not belong to the same state.
      if (!image->IsIn(body)) throw QuillonInternalError(QuillonFault::Inconsistent);
      images.Append(image);
      imageNumbers.Append(numbers[i]);
    }
  }
  kept.Append(images);
  keptNumbers.Append(imageNumbers);
  faces = kept;
  numbers = keptNumbers;
}
