/*
 * Gathers vertices and faces into lists made on first use, each item once and no nulls, and holds
 * an edge paired with its rib.
 */
#include "ExtrapolationBounds.h"

#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrIsMissing.h"
#include "VyrVertex.h"

namespace {
template <class T>
void AddEachOnce(std::unique_ptr<VyrListPtr<T>>& list, const VyrListPtr<T>* added) {
  // A missing input returns before the target list is made, so that list can stay null.
  if (VyrIsMissing({added})) return;
  if (!list) list = std::make_unique<VyrListPtr<T>>();
  list->Append(*added);
  list->RemoveDuplicates();
  list->RemoveNulls();
}
}  // namespace

void ExtrapolationBounds::AddVertices(const VyrListPtrVyrVertex* vertices) {
  AddEachOnce(vertices_, vertices);
}

void ExtrapolationBounds::AddFaces(const VyrListPtrVyrFace* faces) {
  AddEachOnce(faces_, faces);
}

void ExtrapolationBounds::RemoveFace(VyrFace* face) {
  if (!VyrIsMissing({face}) && faces_) faces_->Remove(face);
}

void ExtrapolationBounds::SetCommonEdge(VyrEdge* edge, VyrTopRib* rib) {
  // Both null clears the pair; one without the other throws before either member changes.
  if (!edge != !rib) throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
  commonEdge_ = edge;
  ribOfCommonEdge_ = rib;
}
