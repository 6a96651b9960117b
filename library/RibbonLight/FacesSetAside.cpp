/*
 * Keeps the list of grown faces current while faces are split or replaced, pairing each with its
 * side by position.
 */
#include "FacesSetAside.h"

#include "VyrFace.h"

void FacesSetAside::AddGrown(VyrFace* face, int side) {
  if (!IsGrown(face)) grown_.Append(face, side);
}

void FacesSetAside::FollowSplit(VyrFace* face, const VyrListPtrVyrFace& pieces) {
  const int position = grown_.faces.Locate(face);
  if (!position || !pieces.Size()) return;
  // Read before the removal; both lists then lose the same position and stay parallel.
  const int side = grown_.sides[position];
  grown_.faces.RemovePosition(position);
  grown_.sides.RemovePosition(position);
  for (VyrFace* const piece : pieces) grown_.Append(piece, side);
}

void FacesSetAside::Update() {
  // Filled apart, since the old list is still being read.
  Sided present;
  for (int i = 1; i <= grown_.faces.Size(); ++i) {
    VyrFace* const face = grown_.faces[i];
    const VyrListPtrVyrFace* const successors = successors_.Find(face);
    for (VyrFace* const one : successors ? *successors : VyrListPtrVyrFace{face}) {
      if (!present.faces.Locate(one)) present.Append(one, grown_.sides[i]);
    }
  }
  grown_ = present;
}
