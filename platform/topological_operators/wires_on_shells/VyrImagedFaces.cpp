/*
 * Tells which faces of a given list lie beside an edge, and which gaps near the ends of an image
 * piece join two of them. Questions about an edge walk its uses and keep those whose cell passes
 * Contains. From the count of sides follow free borders, with one, and joints, with two; the gap
 * searches return joints alone.
 */
#include "VyrImagedFaces.h"

#include <algorithm>

#include "VyrBoundedWalk.h"
#include "VyrEdge.h"
#include "VyrEdgesAt.h"
#include "VyrFace.h"
#include "VyrShellGaps.h"
#include "VyrVertex.h"

VyrImagedFaces::VyrImagedFaces(const VyrListPtrVyrFace& faces) : faces_(faces), tree_(VyrFaceTree::Get(faces)) {}

bool VyrImagedFaces::Contains(const VyrCell* face) const {
  if (takingPart_.Size() == 0) takingPart_.Insert(faces_);
  return takingPart_.Contains(face);
}

// Needs an edge with at least one face of the list beside it, as the smallest element of an empty
// list cannot be read. GetFacesBeside goes first because its calls of Contains fill the set that
// Locate reads.
VyrFace* VyrImagedFaces::GetFaceBeside(const VyrEdge& edge) const {
  const VyrListPtrVyrFace beside = GetFacesBeside(edge);
  return *std::ranges::min_element(beside, {}, [this](VyrFace* face) { return takingPart_.Locate(face); });
}

VyrListPtrVyrFace VyrImagedFaces::GetFacesBeside(const VyrEdge& edge) const {
  VyrListPtrVyrFace beside;
  VyrWalkBounded(edge, nullptr, [&](const VyrBoundedUse& use) {
    if (Contains(use.cell)) beside.AppendIfAbsent(static_cast<VyrFace*>(use.cell));
    return true;
  });
  return beside;
}

int VyrImagedFaces::CountSides(const VyrEdge& edge) const {
  int sides = 0;
  VyrWalkBounded(edge, nullptr, [&](const VyrBoundedUse& use) {
    sides += Contains(use.cell);
    // Two stands for two or more. Uses are counted, not faces, so a face met twice gives two
    // sides.
    return sides < 2;
  });
  return sides;
}

bool VyrImagedFaces::IsOnFreeBorder(const VyrVertex& corner) const {
  return std::ranges::any_of(VyrEdgesAt(corner), [this](const VyrEdge* edge) { return CountSides(*edge) == 1; });
}

VyrListPtrVyrEdge VyrImagedFaces::FindGapsNear(const VyrWireImagePiece& piece, int end) const {
  VyrListPtrVyrEdge joined;
  for (VyrEdge* const edge : VyrFindGapsBeside(piece.face, piece.GetPoint(end))) {
    if (CountSides(*edge) == 2) joined.Append(edge);
  }
  return joined;
}

VyrListPtrVyrEdge VyrImagedFaces::FindGapsNear(const VyrWireImagePiece& piece) const {
  VyrListPtrVyrEdge gaps = FindGapsNear(piece, 0);
  gaps.Append(FindGapsNear(piece, 1));
  return gaps;
}

VyrListPtrVyrEdge VyrImagedFaces::FindGapsBetween(const VyrWireImagePiece& piece, const VyrWireImagePiece& next) const {
  VyrListPtrVyrEdge gaps = FindGapsNear(piece, 1);
  gaps.Append(FindGapsNear(next, 0));
  return gaps;
}
