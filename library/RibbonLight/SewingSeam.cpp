/*
 * Gathers the edges to simplify after a sewing into hash tables of the caller. When a face is
 * split, FollowSplit must be called so that its pieces stand in for it. Faces that have left their
 * body are passed over with a message.
 */
#include "SewingSeam.h"

#include "SewingTrace.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrKroOutput.h"

void SewingSeam::FollowSplit(VyrFace* face, const VyrListPtrVyrFace& pieces) {
  if (facesToSplit_.Locate(face)) faces_.Append(pieces);
}

void SewingSeam::GetEdges(VyrCellHashTable& edges) const {
  if (onlyExtensions_) {
    edges.Insert(extensionEdges_);
  } else {
    for (VyrFace* const face : faces_) {
      TraceSewing("Simplif de la face ", face);
      if (face && face->GetBody()) {
        edges.Insert(VyrCellsOf<VyrEdge>(face));
      } else {
        VyrKroOutput::GetOut() << " CurFace a simplifier hors body\n";
      }
    }
  }
  edges.Insert(otherEdges_);
}

void SewingSeam::GetSkinEdges(const VyrListPtrVyrCell& skin, VyrCellHashTable& edges) const {
  if (!withSkin_) return;
  // Given edges replace those of the skin's cells, even if the list is empty.
  if (skinEdges_) return edges.Insert(*skinEdges_);
  for (const VyrCell* const cell : skin) edges.Insert(VyrCellsOf<VyrEdge>(cell));
}
