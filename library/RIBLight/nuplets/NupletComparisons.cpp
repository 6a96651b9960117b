/*
 * Compares nuplets support by support, answers yes-or-no questions about lists of nuplets, and
 * joins two rib ends. Supports and list places both count from 1. The comparisons and tests leave
 * the nuplets' types alone, while ConnectThisRib trims and links ribs and
 * AssessConfusionOfInternalNuplet rewrites solution types. Where a list is walked, the order of
 * its nuplets matters, since neighbours are compared with each other.
 */
#include "NupletComparisons.h"

#include "VyrCell.h"
#include "VyrIsMissing.h"
#include "VyrLoopExtension.h"
#include "VyrTopRib.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibTool.h"

bool NupletSupportsAreIdentical(VyrTopRibNuplet* nuplet1, VyrTopRibNuplet* nuplet2, bool mode, int skippedSupport) {
  // One and the same nuplet is identical to itself, but two null pointers give false.
  if (nuplet1 == nuplet2) return nuplet1;
  if (!nuplet1 || !nuplet2 || nuplet1->GetDimension() != nuplet2->GetDimension()) return false;
  for (int i = 1; i <= nuplet1->GetDimension(); ++i) {
    // skippedSupport is a support number; a value outside 1 to the dimension, such as 0, skips
    // nothing.
    if (i == skippedSupport) continue;
    const VyrTopRibSupport* const support1 = nuplet1->GetSupp(i);
    const VyrTopRibSupport* const support2 = nuplet2->GetSupp(i);
    if (support1 != support2 && !support1->IsEquivalentTo(support2, mode)) return false;
  }
  return true;
}

// Looser than NupletSupportsAreIdentical: a support may also differ if one nuplet is confused
// there and one cell is an edge that bounds the other, a face. Two different faces still fail,
// confused or not.
bool NupletSupportsAreAlmostIdentical(VyrTopRibNuplet* nuplet1, VyrTopRibNuplet* nuplet2, bool mode,
                                      int skippedSupport) {
  if (NupletSupportsAreIdentical(nuplet1, nuplet2, mode, skippedSupport)) return true;
  // The strict test also answers false for null nuplets and unequal dimensions, so both have to be
  // ruled out again before the loop.
  if (!nuplet1 || !nuplet2 || nuplet1->GetDimension() != nuplet2->GetDimension()) return false;
  for (int i = 1; i <= nuplet1->GetDimension(); ++i) {
    if (i == skippedSupport) continue;
    VyrCell* cells[2];
    bool isConfused = false;
    for (int k = 0; k < 2; ++k) {
      VyrTopRibNuplet* const nuplet = k == 0 ? nuplet1 : nuplet2;
      cells[k] = nuplet->GetSupp(i)->GetSuppCell();
      VyrCell* confused = nullptr;
      if (!nuplet->IsConfused(i, &confused)) continue;
      isConfused = true;
      // The cell reported with the confusion replaces the support cell; without one, the support
      // cell still counts.
      if (confused) cells[k] = confused;
    }
    if (cells[0] == cells[1]) continue;
    if (!isConfused || !cells[0] || !cells[1]) return false;
    const auto bounds = [](const VyrCell* edge, const VyrCell* face) {
      return edge->GetDimension() == 1 && face->GetDimension() == 2 && edge->IsBounding(face);
    };
    if (!bounds(cells[0], cells[1]) && !bounds(cells[1], cells[0])) return false;
  }
  return true;
}

// True when the nuplets agree on the loop of every support and at least one extension of the first
// nuplet has two or more complement faces. The four lists are filled for all supports even when
// the answer is false, and may receive null extensions.
bool NupletSuppOnSameLoopWithAtLeastOneMultiComplLoop(VyrTopRibNuplet* nuplet1, VyrTopRibNuplet* nuplet2,
                                                      VyrListPtrVyrTopRibSupport& supports1,
                                                      VyrListPtrVyrTopRibSupport& supports2,
                                                      VyrListPtrVyrLoopExtension& loopExtensions1,
                                                      VyrListPtrVyrLoopExtension& loopExtensions2) {
  if (VyrIsMissing({nuplet1, nuplet2})) return false;
  const int count = nuplet1->GetDimension();
  if (count != nuplet2->GetDimension()) return VyrKronull(), false;

  bool hasSeveralFaces = false, isSameLoop = true;
  for (int i = 1; i <= count; ++i) {
    VyrTopRibSupport* const support1 = nuplet1->GetSupp(i);
    VyrTopRibSupport* const support2 = nuplet2->GetSupp(i);
    VyrLoopExtension* const extension1 = support1->GetLoopExtension();
    VyrLoopExtension* const extension2 = support2->GetLoopExtension();
    supports1.Append(support1);
    supports2.Append(support2);
    loopExtensions1.Append(extension1);
    loopExtensions2.Append(extension2);
    hasSeveralFaces = hasSeveralFaces || (extension1 && extension1->GetNbComplFaces() >= 2);
    // Extensions are compared only when both exist; if either is missing, the support cells
    // decide.
    isSameLoop = isSameLoop && (extension1 && extension2 ? extension1 == extension2
                                                         : support1->GetSuppCell() == support2->GetSuppCell());
  }
  return hasSeveralFaces && isSameLoop;
}

// On each rolling support, the nuplets that are inside must follow one another without a gap. In,
// in, out, in makes two runs and gives false; out, in, in makes one and passes, as does no inside
// at all. The rolling supports are taken from the first nuplet's tool.
bool HasConnexIn(VyrListPtrVyrTopRibNuplet& nuplets, int, int) {
  if (VyrIsMissing({nuplets[1]})) return false;
  VyrTopRibTool* const tool = nuplets[1]->GetTool();
  for (int r = 1; r <= tool->GetNbRollingSupp(); ++r) {
    const int support = tool->GetPosRolling(r);
    int runs = 0;
    bool wasIn = false;
    for (VyrTopRibNuplet* const nuplet : nuplets) {
      if (VyrIsMissing({nuplet})) return false;
      const bool isIn = nuplet->GetSolTypeOnSupport(support) & VyrTopRibSupport::kInside;
      // Counts only the step from not inside to inside, so a run adds one however long it is.
      runs += isIn && !wasIn;
      wasIn = isIn;
    }
    if (runs > 1) return false;
  }
  return true;
}

// ends picks what is examined: -1 the nuplet at first, 1 the one at last, 2 both. One link is
// enough for true. linkCells gets an entry for each examined end, null if there is no link, but
// none for a null nuplet.
bool HasContacts(int ends, int support, VyrListPtrVyrTopRibNuplet& nuplets, int first, int last,
                 VyrListPtrVyrCell* linkCells) {
  bool isLinked = false;
  for (const int side : {-1, 1}) {
    VyrTopRibNuplet* const nuplet = nuplets[side == -1 ? first : last];
    if ((ends != side && ends != 2) || !nuplet) continue;
    VyrCell* const link = nuplet->GetContactLinkCell(side, support, VyrTopRibPropagationNormal);
    if (linkCells) linkCells->Append(link);
    isLinked = isLinked || link;
  }
  return isLinked;
}

// Stops at the first matching support. A null nuplet met before that ends the search with false.
bool HasIsotopoMatchingSet(VyrListPtrVyrTopRibNuplet& nuplets, int, int) {
  for (VyrTopRibNuplet* const nuplet : nuplets) {
    if (VyrIsMissing({nuplet})) return false;
    for (int i = 1; i <= nuplet->GetDimension(); ++i) {
      if (nuplet->IsIsoTopoSpecMatchingSet(i)) return true;
    }
  }
  return false;
}

// Moves one place within first to last. With 2 to 5, going forward from 5 gives 2 if closed and 0
// if open, so 0 means the end was reached. Any direction other than 1 goes backward, and an index
// outside the range comes back unchanged.
int GetNextIndexInList(VyrListPtrVyrTopRibNuplet* nuplets, int first, int last, bool closed, int direction, int index) {
  if (!nuplets || first < 1 || last < 1 || index < first || index > last) return index;
  if (direction == 1) return index < last ? index + 1 : closed ? first : 0;
  return index > first ? index - 1 : closed ? last : 0;
}

void ConnectThisRib(VyrTopRib* rib1, int& index1, int direction1, VyrTopRib* rib2, int& index2, int direction2,
                    VyrTopRibNupletConnexion* connexion) {
  if (VyrIsMissing({rib1, rib2})) return;
  const bool isSame = rib1 == rib2;
  // Both nuplets are kept by pointer, because trimming can shift their indices when the two ribs
  // are one. If two nuplets are removed ahead of place 8, that nuplet is found at 6.
  VyrTopRibNuplet* const nuplet1 = rib1->GetNuplet(index1);
  VyrTopRibNuplet* const nuplet2 = rib2->GetNuplet(index2);
  // What goes before the start moves the places of all others.
  rib1->RemoveFrom(index1, direction1, true);
  if (isSame && direction1 == -1) index2 = rib2->GetNupletIndex(nuplet2);
  rib2->RemoveFrom(index2, direction2, true);
  if (isSame && direction2 == -1) index1 = rib1->GetNupletIndex(nuplet1);

  // Both tracks are split at their final places before the nuplets are connected; the rib ends are
  // updated last.
  rib1->SplitTrackOnNuplet(direction1, index1, false, false, nullptr);
  rib2->SplitTrackOnNuplet(direction2, index2, false, false, nullptr);
  rib1->ConnectNuplet(rib1->GetNupletList(), direction1, index1, rib2->GetNupletList(), direction2, index2, connexion);

  const auto end = [](VyrTopRib* rib, int direction, int index) {
    rib->UpdateLocation(direction, index);
    if (direction == 1) {
      rib->SetEndOfRib(index, 1);
    } else {
      rib->SetStartOfRib(index);
    }
  };
  end(rib1, direction1, index1);
  end(rib2, direction2, index2);
  // A rib joined to itself has no free end left.
  if (isSame) rib1->SetType(VyrTopRib::kClosed);
}

namespace {
// Compares whole values, not single flags, so a nuplet that is inside with a further flag does not
// count as plain inside.
bool HasSolTypes(const VyrTopRibNuplet& nuplet, int type) {
  return nuplet.GetSolTypeOnSupport(1) == type && nuplet.GetSolTypeOnSupport(2) == type;
}

// It is linked on both supports at both ends, and not only through vertices.
bool IsLinkedThroughCells(VyrTopRibNuplet& nuplet) {
  int vertices = 0;
  for (const int side : {1, -1}) {
    for (const int support : {1, 2}) {
      const VyrCell* const link = nuplet.GetContactLinkCell(side, support, VyrTopRibPropagationNormal);
      if (!link) return false;
      vertices += link->GetDimension() == 0;
    }
  }
  // Of the four links, at least one must be more than a vertex: three vertices and an edge pass,
  // four vertices do not.
  return vertices < 4;
}
}  // namespace

// A nuplet with two supports that is confused and outside on both becomes inside on both when its
// two neighbours are inside on both. Two such nuplets in a row stay as they are, since each has
// the other as a neighbour that is not inside.
void AssessConfusionOfInternalNuplet(VyrListPtrVyrTopRibNuplet& nuplets) {
  constexpr int kConfusedOutside = VyrTopRibSupport::kOutside | VyrTopRibSupport::kConfused;
  const int count = nuplets.Size();
  // The third nuplet stands for the whole list here; a null one does not stop the work.
  if (count < 5 || (nuplets[3] && !nuplets[3]->IsSortOfBlendNuplet())) return;
  // The first two and last two nuplets are never changed: with 5 only the third is looked at, with
  // 7 the third to fifth.
  for (int i = 3; i <= count - 2; ++i) {
    VyrTopRibNuplet* const nuplet = nuplets[i];
    const VyrTopRibNuplet* const before = nuplets[i - 1];
    const VyrTopRibNuplet* const after = nuplets[i + 1];
    if (!nuplet || !before || !after || nuplet->GetDimension() != 2) continue;
    if (!HasSolTypes(*nuplet, kConfusedOutside) || !IsLinkedThroughCells(*nuplet)) continue;
    if (!HasSolTypes(*before, VyrTopRibSupport::kInside) || !HasSolTypes(*after, VyrTopRibSupport::kInside)) continue;
    nuplet->SetSolType(VyrTopRibSupport::kInside, 1);
    nuplet->SetSolType(VyrTopRibSupport::kInside, 2);
  }
}
