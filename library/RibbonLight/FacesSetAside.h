#pragma once
#include "VyrAssocTable.h"
#include "VyrRibForward.h"

// Faces that grow by loop extensions, and the pieces beside them, each with its side in the support. They leave it
// while the removal of faces spreads, which would go on over them.
class FacesSetAside {
public:
  struct Sided {
    VyrListPtrVyrFace faces;
    VyrRawCollint sides;
    void Append(VyrFace* face, int side) { faces.Append(face), sides.Append(side); }
  };

  // Once.
  void AddGrown(VyrFace* face, int side);
  bool IsGrown(const VyrFace* face) const { return grown_.faces.Locate(face) != 0; }
  void AddPiece(VyrFace* face, int side) { pieces_.Append(face, side); }
  // Pieces of a grown face come in its place; without any it stays.
  void FollowSplit(VyrFace* face, const VyrListPtrVyrFace& pieces);
  // The face stands for the grown one from the next update on.
  void AddSuccessor(VyrFace* grown, VyrFace* face) { successors_[grown].Append(face); }
  void Update();

  const Sided& GetGrown() const { return grown_; }
  const Sided& GetPieces() const { return pieces_; }

private:
  Sided grown_, pieces_;
  VyrAssocTable<VyrListPtrVyrFace, VyrFace> successors_;
};
