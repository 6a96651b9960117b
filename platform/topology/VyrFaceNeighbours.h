#pragma once
#include <span>
#include <vector>

#include "VyrForward.h"
#include "VyrTagTable.h"

// What bounds the faces of a frozen shell, in numbers: a walk from neighbour to neighbour reads nothing of the model.
// Faces and the cells on their borders are numbered from 1, each by itself; 0 stands for every other cell.
class VyrFaceNeighbours {
public:
  explicit VyrFaceNeighbours(const std::vector<VyrFace*>& faces);

  int GetNbFaces() const { return static_cast<int>(faces_.size()); }
  int GetNbBorders() const { return static_cast<int>(borders_.size()); }
  // A right guess saves the search.
  int FindFace(const VyrCell* cell, int guess = 0) const;
  int FindBorder(const VyrCell* cell) const;
  // Once for each use that the face makes of them.
  std::span<const int> GetBordersOf(int face) const { return GetPart(uses_, firstUses_, face); }
  // In the order of the faces. A face that the shell uses twice counts as one.
  std::vector<const VyrCell*> FindBordersUsedOnce() const;
  // Faces that have a border in common with it, each once for every such border. Not known where the shell uses a face
  // twice, or many faces meet at one border.
  bool KnowsFacesBeside() const;
  std::span<const int> GetFacesBeside(int face) const { return GetPart(beside_, firstBeside_, face); }

private:
  void FindFacesBeside() const;
  static std::span<const int> GetPart(const std::vector<int>& values, const std::vector<int>& firsts, int part) {
    return {values.data() + firsts[part - 1], values.data() + firsts[part]};
  }

  std::vector<const VyrCell*> faces_, borders_;
  VyrTagMap<int> numbers_;  // of faces, negative for borders
  std::vector<int> uses_, firstUses_;
  bool isAnyTwice_ = false;
  mutable bool isBesideSought_ = false;  // by the first who asked
  mutable std::vector<int> beside_, firstBeside_;
};
