/*
 * Turns the faces of a shell and their borders into numbers, with flat tables of the borders that
 * each face uses. The constructor fills these in one walk, and the lookups and counts read them.
 * The faces beside a face are worked out at the first question whether they are known, which has
 * to come before they are read.
 */
#include "VyrFaceNeighbours.h"

#include <algorithm>
#include <numeric>

#include "VyrCellGroups.h"
#include "VyrFace.h"

VyrFaceNeighbours::VyrFaceNeighbours(const std::vector<VyrFace*>& faces) : faces_(faces.begin(), faces.end()) {
  constexpr std::size_t kMostlySides = 3;
  firstUses_.reserve(faces.size() + 1);
  uses_.reserve(kMostlySides * faces.size());
  borders_.reserve(kMostlySides * faces.size() / 2 + 1);
  firstUses_.push_back(0);
  for (const VyrCell* const face : faces_) {
    int& number = numbers_[face->GetTag()];
    isAnyTwice_ |= number != 0;
    // firstUses_ starts with one entry, so its size is the number of the face at hand. A face met
    // again keeps its first number, but still gets a part of its own in uses_.
    if (number == 0) number = static_cast<int>(firstUses_.size());
    VyrCellGroups::WalkBorder(face, [&](const VyrCell* border, short) {
      int& known = numbers_[border->GetTag()];
      if (known == 0) {
        borders_.push_back(border);
        known = -GetNbBorders();
      }
      uses_.push_back(-known);
    });
    firstUses_.push_back(static_cast<int>(uses_.size()));
  }
  uses_.shrink_to_fit();
}

bool VyrFaceNeighbours::KnowsFacesBeside() const {
  if (!isBesideSought_ && !isAnyTwice_) FindFacesBeside();
  // Also set after a search that gave up, which leaves firstBeside_ empty and is not tried again.
  isBesideSought_ = true;
  return !firstBeside_.empty();
}

void VyrFaceNeighbours::FindFacesBeside() const {
  constexpr int kMost = 16;                                           // at one border
  std::vector<int> facesAt(uses_.size()), ends(borders_.size() + 2);  // of each border
  for (const int border : uses_) ++ends[border + 1];
  if (*std::max_element(ends.begin(), ends.end()) > kMost) return;
  // The sum makes ends[border] the start of its part; filling moves it to the end, where GetPart
  // expects it. Two uses of border 1 and one of border 2 give 0 0 2 3, then 0 2 3 3.
  std::partial_sum(ends.begin(), ends.end(), ends.begin());
  for (int face = 1; face <= GetNbFaces(); ++face) {
    for (const int border : GetBordersOf(face)) facesAt[ends[border]++] = face;
  }
  std::vector<int> beside, firstBeside{0};
  beside.reserve(uses_.size());
  firstBeside.reserve(firstUses_.size());
  for (int face = 1; face <= GetNbFaces(); ++face) {
    for (const int border : GetBordersOf(face)) {
      for (const int other : GetPart(facesAt, ends, border)) {
        if (other != face) beside.push_back(other);
      }
    }
    firstBeside.push_back(static_cast<int>(beside.size()));
  }
  beside_ = std::move(beside);
  firstBeside_ = std::move(firstBeside);
}

std::vector<const VyrCell*> VyrFaceNeighbours::FindBordersUsedOnce() const {
  std::vector<int> counts(borders_.size());
  for (int face = 1; face <= GetNbFaces(); ++face) {
    // FindFace gives the first number of a face, so its repeats are skipped.
    if (isAnyTwice_ && FindFace(faces_[face - 1]) != face) continue;
    for (const int border : GetBordersOf(face)) ++counts[border - 1];
  }
  std::vector<const VyrCell*> found;
  for (std::size_t i = 0; i < counts.size(); ++i) {
    if (counts[i] == 1) found.push_back(borders_[i]);
  }
  return found;
}

int VyrFaceNeighbours::FindFace(const VyrCell* cell, int guess) const {
  if (guess > 0 && guess <= GetNbFaces() && faces_[guess - 1] == cell) return guess;
  const int number = numbers_.Get(cell->GetTag());
  return number > 0 && faces_[number - 1] == cell ? number : 0;
}

int VyrFaceNeighbours::FindBorder(const VyrCell* cell) const {
  const int number = -numbers_.Get(cell->GetTag());
  return number > 0 && borders_[number - 1] == cell ? number : 0;
}
