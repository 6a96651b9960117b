/*
 * Joins the facing ends of two nuplets, support by support. Contacts are settled for all supports
 * first, while the end vertices are still distinct; then the vertices are merged, both lists are
 * told of the replacement, and cuttings noted in a connexion are handed to the nuplets. The
 * settling pass also yields one flag that governs the clean-up after each merge, so the two passes
 * can't be fused. Beside this, connexion data are created or cleared per index of a rib, and an
 * edge track can be collapsed into a vertex across the neighbouring nuplets that run on it.
 */
#include "VyrTopRibConnectNuplet.h"

#include <memory>

#include "NewTopoProtectedUtilities.h"
#include "NupletTracks.h"
#include "RibDebugDisplay.h"
#include "VertexGaps.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrTopData.h"
#include "VyrTopRib.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibNupletConnexion.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

namespace {

// One end of a nuplet on one support.
struct NupletEnd {
  // Held by reference, so a const NupletEnd still lets its nuplet be changed, and it must not
  // outlive the nuplet.
  VyrTopRibNuplet& nuplet;
  int side;

  VyrVertex* GetVertex(int support) const { return nuplet.GetEndVertex(side, support); }
};

// Both contacts must speak of the same link; true when the merged vertex may cut one cell twice.
bool SettleContacts(const NupletEnd& a, const NupletEnd& b, int support, VyrSoftwareConfiguration* configuration) {
  VyrSupContact contactA, contactB;
  a.nuplet.GetSupContact(a.side, VyrTopRibPropagationNormal, support, &contactA);
  b.nuplet.GetSupContact(b.side, VyrTopRibPropagationNormal, support, &contactB);
  const VyrCell *const linkA = contactA.GetLinkCell(), *const linkB = contactB.GetLinkCell();
  const VyrVertex *const vertexA = contactA.GetEndVertex(), *const vertexB = contactB.GetEndVertex();
  // A missing end vertex counts as not apart, so the steps that need two distinct vertices are
  // skipped.
  const bool areApart = vertexA && vertexB && vertexA != vertexB;
  const bool haveOneLink = areApart && linkA && linkA == linkB;
  // With a vertex as link on one side and an edge on the other, the cutting is cleared on the side
  // that has the edge.
  if (areApart && linkA && linkB && linkA != linkB) {
    // The vertex holds for both, and the edge must not be cut beside it.
    if (linkA->GetDimension() == 0 && linkB->GetDimension() == 1) b.nuplet.SetCutting(b.side, support, nullptr);
    if (linkA->GetDimension() == 1 && linkB->GetDimension() == 0) a.nuplet.SetCutting(a.side, support, nullptr);
  }
  // When just one side has a link, the other side's contact is emptied. For ends that are apart
  // this depends on the version level; otherwise it is done at each level.
  if (!areApart || VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_ClosedRibbon_Fixes)) {
    if (linkA && !linkB) b.nuplet.SetContactType(b.side, VyrSupContact::kEmpty, support);
    if (linkB && !linkA) a.nuplet.SetContactType(a.side, VyrSupContact::kEmpty, support);
  }
  return haveOneLink;
}

// The trace option serves as switch and as depth of the dump: 0 prints nothing.
void TraceMerge(const char* text, std::initializer_list<VyrVertex*> vertices) {
  const int depth = VyrTopRibObject::GetTraceOption(0);
  if (!depth) return;
  VyrKroOutput& out = VyrKroOutput::GetOut();
  out << text << '\n';
  for (VyrVertex* const vertex : vertices) DumpFamily(vertex, out, depth);
}

// The check for missing vertices comes first because the frozen flags are read through the
// pointers.
bool CanBeMerged(const VyrVertex* a, const VyrVertex* b) {
  return !VyrIsMissing({a, b}) && !a->IsFrozen() && !b->IsFrozen();
}

// The end vertex of the second is merged into that of the first.
void MergeEndVertices(const NupletEnd& keeping, const NupletEnd& losing, int support, VyrTopologicalOperator& op,
                      bool eliminateRedundantCuttings, VyrListPtrVyrTopRibNuplet& list1,
                      VyrListPtrVyrTopRibNuplet& list2) {
  VyrVertex* const kept = keeping.GetVertex(support);
  // The reference holds the merged vertex beyond MergeVertices, because its pointer is still
  // needed to tell lists and nuplets what was replaced.
  const VyrRef<VyrVertex> merged(losing.GetVertex(support));
  VyrCell* const track = losing.nuplet.GetTrack(support);
  if (VyrIsMissing({track})) return;
  TraceMerge("\nConnectNuplet start merging first vertex into second one:", {merged.get(), kept});
  VyrCell* const cell = losing.nuplet.GetSupp(support)->GetSuppCell();
  VyrRef<VyrPointOnEdgeCurve> point;
  // A track that is a vertex hands its points over before the merge. For an edge support, the
  // losing end's point is remembered instead and put back at the end if the merge has left that
  // end without one.
  if (track->GetDimension() == 0) {
    TransfertPoecAndPosBeforeMergingVertices(kept, merged.get(), cell);
  } else if (cell && cell->GetDimension() == 1) {
    point = losing.nuplet.GetEndPointOnEdgeCurve(losing.side, support);
  }
  op.MergeVertices(kept, merged.get());
  if (eliminateRedundantCuttings) NewTopoProtectedUtilities::EliminateCuttingRedondancies(kept);
  VyrTopRib::NotifyCellChange(list1, kept, merged.get());
  VyrTopRib::NotifyCellChange(list2, kept, merged.get());
  TraceMerge("ConnectNuplet ended merging vertices. Result is :", {kept});
  // Both nuplets are updated, the keeping one too, since either may refer to the merged vertex on
  // this or another support.
  for (VyrTopRibNuplet* const nuplet : {&keeping.nuplet, &losing.nuplet}) {
    nuplet->UpdateEndVertex(merged.get(), kept);
    nuplet->UpdateGeoNupletOnEndVertex(support);
  }
  if (point && !losing.nuplet.GetEndPointOnEdgeCurve(losing.side, support)) {
    losing.nuplet.AddEndPointOnEdgeCurve(losing.side, support, point.get());
  }
}

// Status 0 belongs to the first end and status 1 to the second. Just the kCutByCommonCell bit is
// tested, so other bits don't matter.
void PassOnCuttings(const VyrTopRibSuppConnexion& connexion, const NupletEnd& a, const NupletEnd& b, int support) {
  const NupletEnd* const ends[] = {&a, &b};
  for (const int i : {0, 1}) {
    if (!(connexion.GetStatus(i) & VyrTopRibSuppConnexion::kCutByCommonCell)) continue;
    ends[i]->nuplet.SetCutting(ends[i]->side, support, connexion.GetCommonCell());
  }
}

}  // namespace

// Positions and supports count from 1. The two indices are read and not moved, and nuplets of
// different dimension are left unconnected without an error.
void VyrTopRibConnectNuplet(VyrListPtrVyrTopRibNuplet& list1, int direction1, int& index1,
                            VyrListPtrVyrTopRibNuplet& list2, int direction2, int& index2,
                            VyrTopRibNupletConnexion* connexion) {
  if (VyrIsMissing({list1[index1], list2[index2]})) return;
  const NupletEnd a{*list1[index1], direction1}, b{*list2[index2], direction2};
  const int count = a.nuplet.GetDimension();
  if (b.nuplet.GetDimension() != count) return;
  VyrTopRibMacroTool* const macroTool = a.nuplet.GetMacroTool();
  if (VyrIsMissing({macroTool})) return;
  VyrTopologicalOperator& op = macroTool->GetTopologicalOperator();

  bool eliminateRedundantCuttings = false;
  for (int i = 1; i <= count; ++i) {
    const VyrTopRibSupport* const support = a.nuplet.GetSupp(i);
    // Contacts are compared only where both nuplets lie on the same support cell.
    if (!support->HasSuppCell() || support->GetSuppCell() != b.nuplet.GetSupp(i)->GetSuppCell()) continue;
    if (SettleContacts(a, b, i, macroTool->GetSoftwareConfiguration())) eliminateRedundantCuttings = true;
  }
  for (int i = 1; i <= count; ++i) {
    // The vertices are read afresh for each support, because a merge for an earlier support can
    // already have replaced them.
    VyrVertex *const vertexA = a.GetVertex(i), *const vertexB = b.GetVertex(i);
    if (vertexA != vertexB && CanBeMerged(vertexA, vertexB)) {
      const bool isLockedA = a.nuplet.IsSolLocked(), isLockedB = b.nuplet.IsSolLocked();
      if (isLockedA && isLockedB) throw QuillonInternalError(QuillonFault::BadState);
      // A locked nuplet keeps its vertex: if b alone is locked, a's vertex is merged into b's.
      // With neither locked, a keeps. Two locked nuplets with different vertices can't be
      // reconciled, hence the throw.
      MergeEndVertices(isLockedB ? b : a, isLockedB ? a : b, i, op, eliminateRedundantCuttings, list1, list2);
    }
    // The connexion counts supports from 0, the nuplets from 1. Cuttings are passed on even when
    // no merge was needed.
    const VyrTopRibSuppConnexion* const onSupport = connexion ? connexion->GetSupp(i - 1) : nullptr;
    if (onSupport) PassOnCuttings(*onSupport, a, b, i);
  }
}

void VyrTopRib::ConnectNuplet(VyrListPtrVyrTopRibNuplet& list1, int direction1, int& index1,
                              VyrListPtrVyrTopRibNuplet& list2, int direction2, int& index2,
                              VyrTopRibNupletConnexion* connexion) {
  VyrTopRibConnectNuplet(list1, direction1, index1, list2, direction2, index2, connexion);
}

// Mode 0 clears, bit 1 sets the start and bit 2 the end, so 3 sets both. Mode -1 sets the healing
// flag alone and is refused without healing.
bool VyrTopRib::SetConnexionData(int index, int support, const VyrCrvParam& start, const VyrCrvParam& end, int mode,
                                 bool healing) {
  if (index < 1 || index > connexionList_.Size() || (mode == -1 && !healing)) return false;
  const int count = GetNuplet(startOfRib_)->GetDimension();
  // Support 0 is admitted in mode 0 only, where it stands for the whole connexion.
  if (support < (mode == 0 ? 0 : 1) || support > count) return false;
  // A reference to the list's slot, so that creating or deleting the connexion also updates the
  // list.
  VyrTopRibNupletConnexion*& connexion = connexionList_[index];
  if (mode == 0) {
    if (!connexion) return true;
    if (support) connexion->RemoveSupp(support - 1);
    bool isUsed = false;
    // With two supports, removing support 2 while support 1 still has data keeps the connexion;
    // support 0 skips the loop and deletes it.
    for (int i = 0; support && i < count; ++i) isUsed = isUsed || connexion->GetSupp(i);
    if (!isUsed) delete std::exchange(connexion, nullptr);
    return true;
  }
  if (!connexion) connexion = new VyrTopRibNupletConnexion(count);
  VyrTopRibSuppConnexion* onSupport = connexion->GetSupp(support - 1);
  if (!onSupport) onSupport = new VyrTopRibSuppConnexion;
  if (mode > 0) {
    connexion->SetHasHermetisationData(true);
    if (mode & 1) onSupport->SetDataForHermetisationStart(start);
    if (mode & 2) onSupport->SetDataForHermetisationEnd(end);
  }
  onSupport->SetHealingNeeded(healing);
  // SetSupp takes over a new object and accepts the one it already holds. It comes last because it
  // adds the finished data to the summary.
  connexion->SetSupp(support - 1, onSupport);
  return true;
}

// Merges the far end vertex of the edge into the one at the near end of nuplet index, then walks
// on in direction as long as the track is the edge or the vertex just merged. Returns the kept
// vertex, or nullptr when the track is not an edge or something needed is missing.
VyrVertex* VyrTopRib::ReplaceEdgeByVertex(int direction, int index, int support, bool onlyFirst) {
  VyrTopRibNuplet* nuplet = GetNuplet(index);
  VyrSupContact start;
  nuplet->GetSupContact(-direction, VyrTopRibPropagationNormal, support, &start);
  VyrVertex* const kept = start.GetEndVertex();
  VyrCell* const edge = start.GetTrackCell();
  if (VyrIsMissing({macroTool_, kept}) || !edge || edge->GetDimension() != 1) return nullptr;
  VyrTopData data(GetSoftwareConfiguration());
  VyrTopologicalOperator op(GetFactory(), &data, GetCreationBody());

  VyrRef<VyrVertex> merged;
  bool isOnTrack = false;
  for (int i = index;;) {
    // With onlyFirst one merge is made, at index; otherwise each nuplet still running on the edge
    // has its far vertex merged too.
    if (onlyFirst ? i == index : !isOnTrack) {
      VyrSupContact end;
      nuplet->GetSupContact(direction, VyrTopRibPropagationNormal, support, &end);
      VyrVertex* const vertex = end.GetEndVertex();
      if (vertex && vertex != kept) {
        const bool isSameContact = end.GetBaseCell() == start.GetBaseCell() && end.GetLinkCell() == start.GetLinkCell();
        if (end.GetLinkCell() && isSameContact) nuplet->SetCutting(direction, support, nullptr);
        merged = vertex;
        TransfertPoecAndPosBeforeMergingVertices(kept, vertex, nuplet->GetSupp(support)->GetSuppCell());
        op.MergeVertices(kept, vertex);
      }
    }
    if (merged) nuplet->UpdateEndVertex(merged.get(), kept);
    // A neighbour whose track was the merged vertex must now run on the kept one.
    if (isOnTrack) nuplet->SwapTrack(support, kept, nullptr, false);
    i += direction;
    if (i < 1 || i > GetSize()) break;
    nuplet = nupletList_[i];
    if (VyrIsMissing({nuplet})) return nullptr;
    const VyrCell* const track = nuplet->GetTrack(support);
    isOnTrack = merged && track == merged.get();
    if (track != edge && !isOnTrack) break;
  }

  const VyrCell* const replaced = onlyFirst ? GetNuplet(index)->SwapTrack(support, kept, nullptr, false)
                                            : UpdateTrack(nupletList_, index, support, kept, direction);
  // The track given back has to be the edge examined at the start; anything else means the nuplets
  // disagree about it.
  if (replaced != edge) throw QuillonInternalError(QuillonFault::BadState);
  return kept;
}
