#pragma once
#include <memory>

#include "VyrFaceTree.h"
#include "VyrForward.h"
#include "VyrHashTable.h"
#include "VyrWireImagePiece.h"

// The faces on which images of wires are sought. Others beside them take no part: where one ends there is no gap to
// cross.
class VyrImagedFaces {
public:
  explicit VyrImagedFaces(const VyrListPtrVyrFace& faces);

  const VyrListPtrVyrFace& GetAll() const { return faces_; }
  const VyrFaceTree& GetTree() const { return *tree_; }
  bool Contains(const VyrCell* face) const;
  // The first one that the edge bounds, which must be there.
  VyrFace* GetFaceBeside(const VyrEdge& edge) const;
  VyrListPtrVyrFace GetFacesBeside(const VyrEdge& edge) const;
  // How many of the faces an edge bounds: 2 where there are more.
  int CountSides(const VyrEdge& edge) const;
  bool IsOnFreeBorder(const VyrVertex& corner) const;
  // The joints in whose gaps a piece ends, or beside which it does.
  VyrListPtrVyrEdge FindGapsNear(const VyrWireImagePiece& piece, int end) const;
  VyrListPtrVyrEdge FindGapsNear(const VyrWireImagePiece& piece) const;  // at both ends
  // Where one piece ends and the next one starts.
  VyrListPtrVyrEdge FindGapsBetween(const VyrWireImagePiece& piece, const VyrWireImagePiece& next) const;

private:
  VyrListPtrVyrFace faces_;
  std::shared_ptr<const VyrFaceTree> tree_;
  mutable VyrCellHashTable takingPart_;  // the faces, once there is a gap
};
