#pragma once
#include <vector>

#include "VyrHashTable.h"

class VyrHybNewEdge;
class VyrHybNewFace;

// Faces of the join that hang together over edges between two faces, each turned so that it fits its neighbours.
class VyrHybNewShell {
public:
  explicit VyrHybNewShell(int tag) : tag_(tag) {}

  int GetTag() const { return tag_; }
  void AddFace(VyrHybNewFace* face, short orientation);
  // Takes over the other shell's faces, turned when the orientation is -1.
  void Absorb(const VyrHybNewShell& other, short orientation);
  void RemoveFace(VyrHybNewFace* face);

  // The two faces at the edge lie on opposite sides of it, as the shell turns them. True also when they are in
  // different shells.
  static bool AreCoherentAt(const VyrHybNewEdge& edge);
  // Gathers what hangs together with a face into its shell and turns it to fit. False when some edge cannot be made to
  // fit; all faces are there then, too.
  bool Grow(VyrHybNewFace* first, int stamp);

private:
  int tag_;
  std::vector<VyrHybNewFace*> faces_;  // some may have gone on to another shell
};

// Turns faces to fit across edges between two faces. When that is impossible the edges are settled in the order of
// their worth, and those that then do not fit are told.
class VyrHybOrientation {
public:
  VyrHybOrientation() = default;
  // True when all that hangs together with the face can be turned to fit; `reached` receives it.
  static bool Check(VyrHybNewFace* face, VyrHashTable<VyrHybNewFace>& reached, VyrHashTable<VyrHybNewEdge>* problems);
};
