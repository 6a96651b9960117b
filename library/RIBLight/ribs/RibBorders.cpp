/*
 * Answers whether an end of a rib stops at a free border or a sharp edge of one of its supports,
 * which sharp edges the rib passes on its way, whether it crosses itself, and which end nuplets
 * still have to be completed. The border questions take the contact at the end nuplet and look up
 * the faces around its link through SupportShell. The crossing questions walk from nuplet to
 * nuplet and judge the edge between two neighbouring support faces. SetIsCompleted marks nuplets,
 * and IsToBeCompleted then passes over them.
 */
#include <algorithm>

#include "NupletContacts.h"
#include "RibCodes.h"
#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrIntersectRib.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrShell.h"
#include "VyrTopRib.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopTools.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

// Which borders and edges of its supports a rib reaches or crosses.

namespace {

// The solution type is a set of flags, so the test holds even when other bits are set beside
// kInside.
bool IsInside(const VyrTopRibNuplet& nuplet, int support) {
  return nuplet.GetSolTypeOnSupport(support) & VyrTopRibSupport::kInside;
}

// The outermost nuplet with an inner solution on the support, or the end; null for an empty rib.
VyrTopRibNuplet* FindEndNuplet(const VyrTopRib& rib, int direction, int support) {
  const int end = rib.GetEndNupletIndex(direction);
  if (!end) return nullptr;
  // Walks inwards, against the direction: with a rib from 2 to 5 and direction 1 it tries 5, 4, 3
  // and 2.
  for (int i = end; i >= rib.GetStartOfRib() && i <= rib.GetEndOfRib(); i -= direction) {
    if (IsInside(*rib.GetNuplet(i), support)) return rib.GetNuplet(i);
  }
  return rib.GetNuplet(end);
}

// Masks the flag, so a contact of mixed type counts as well. GetSharpLink and IsCrossingEdge are
// stricter and want kOnLink alone.
bool EndsOnLink(const VyrSupContact& contact) {
  return contact.GetContactType() & VyrSupContact::kOnLink;
}

// Edges on which a cell lies; false when that cannot be told.
bool GetEdgesUnder(const VyrCell* cell, VyrListPtrVyrEdge& edges) {
  try {
    VyrListPtrVyrCell cells;
    VyrTopologicalOperator::GetAllCellSupports(cell, cells);
    for (VyrCell* under : cells) {
      // Supports that are no edges are passed over. The list is added to, not emptied first.
      if (auto* const edge = VyrAs<VyrEdge>(under)) edges.Append(edge);
    }
    return true;
  } catch (const VyrError& error) {
    // Only errors that FilteredFlush accepts turn into the answer false; the others go on to the
    // caller.
    if (!VyrTopRibObject::FilteredFlush(error)) throw;
    return false;
  }
}

// The shell that a rib rolls on, and how its faces meet at an edge.
class SupportShell {
public:
  SupportShell(const VyrTopRibMacroTool& macroTool, int support)
      : configuration_(macroTool.GetSoftwareConfiguration()),
        body_(macroTool.GetSupportBody(support)),
        shell_(VyrAs<VyrShell>(macroTool.GetSupportDomain(support))) {}

  VyrBody* GetBody() const { return body_; }
  // Without an array for the faces the call serves just to count them.
  int CountFaces(VyrEdge* edge) const { return VyrTopTools::GetBnddFacesOnShell(edge, shell_, body_, nullptr, 0); }
  // An edge with no face on the shell counts as a border here, just like one with a single face.
  // IsFreeEdge tells the two apart from a certain level on.
  bool IsBorder(VyrEdge* edge) const { return CountFaces(edge) < 2; }
  // An edge apart from the shell is none of its free edges.
  bool IsFreeEdge(VyrEdge* edge) const {
    return VyrIsAtLevel(configuration_, VyrKroVersionLevel_Fillet_CorrectActivationOfRlmRibs) ? CountFaces(edge) == 1
                                                                                              : IsBorder(edge);
  }
  bool IsSharp(VyrEdge* edge) const {
    VyrFace* faces[2];
    // Sharpness is an angle between two faces, so an edge with fewer than two on the shell is not
    // sharp, whatever else it is.
    if (VyrTopTools::GetBnddFacesOnShell(edge, shell_, body_, faces, 2) < 2) return false;
    VyrTopSharpness sharpness;
    TopologicalBasic::GetGlobalSharpness(configuration_, edge, faces[0], faces[1], sharpness, nullptr, shell_);
    return sharpness.sharpness == kSharp;
  }

private:
  VyrSoftwareConfiguration* configuration_;
  VyrBody* body_;
  VyrShell* shell_;
};

bool IsSmooth(VyrSoftwareConfiguration* configuration, VyrEdge* edge, VyrFace* face1, VyrFace* face2) {
  VyrTopSharpness sharpness;
  TopologicalBasic::GetGlobalSharpness(configuration, edge, face1, face2, sharpness);
  return sharpness.sharpness == kSmooth;
}

// Calls with both faces of a support wherever a nuplet ends and the next one begins; a false answer ends the walk.
template <class Visit>
void ForEachPassage(const VyrTopRib& rib, int support, Visit visit) {
  // Runs over the whole list and not just from the start to the end of the rib. A list of n
  // nuplets has n - 1 passages; the one from the last back to the first in a closed rib is not
  // visited. A face is null where the support cell is no face, and the visitor has to deal with
  // that.
  for (int k = 1; k < rib.GetSize(); ++k) {
    auto* const face1 = VyrAs<VyrFace>(rib.GetNuplet(k)->GetSupp(support)->GetSuppCell());
    auto* const face2 = VyrAs<VyrFace>(rib.GetNuplet(k + 1)->GetSupp(support)->GetSuppCell());
    if (!visit(*rib.GetNuplet(k), face1, face2)) return;
  }
}

// The edge through which a nuplet ends, unless the passage there is smooth.
VyrEdge* GetSharpLink(VyrSoftwareConfiguration* configuration, VyrTopRibNuplet& nuplet, int support, VyrFace* face1,
                      VyrFace* face2) {
  const VyrSupContact contact = GetContact(nuplet, 1, support);
  auto* const edge =
      contact.GetContactType() == VyrSupContact::kOnLink ? VyrAs<VyrEdge>(contact.GetLinkCell()) : nullptr;
  // Asks for "not smooth" rather than for kSharp, so any sharpness other than kSmooth counts as
  // sharp here.
  return edge && !IsSmooth(configuration, edge, face1, face2) ? edge : nullptr;
}

}  // namespace

// Takes the contact at the end nuplet and distinguishes three cases: no link, where a confused
// edge may still be a border; a link that is an edge; and a link that is a vertex, where the edges
// of the base face around it are tried.
bool VyrTopRib::IsOnFreeBrdr(int direction, int support, bool underTrackToo) {
  const VyrDomain* const domain = macroTool_->GetSupportDomain(support);
  // Only a domain of faces has free edges in this sense. A missing domain is let through.
  if (domain && domain->GetDimension() != 2) return false;
  const VyrSoftwareConfiguration* const configuration = GetSoftwareConfiguration();
  const bool seesConfusion = VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_ConfusionsOnFreeEdges);
  // From this level on, nuplets at the end without an inner solution on the support are skipped,
  // as their contact says nothing about its border.
  VyrTopRibNuplet* const nuplet =
      seesConfusion ? FindEndNuplet(*this, direction, support) : GetLastNupletInList(direction);
  if (VyrIsMissing({nuplet})) return false;
  if (VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_LongPropagation_Three) &&
      nuplet->GetSolType(1, &support) & VyrTopRibSupport::kOutside) {
    return false;
  }

  const SupportShell shell(*macroTool_, support);
  const VyrSupContact contact = GetContact(*nuplet, direction, support);
  if (!EndsOnLink(contact)) {
    VyrCell* confused = nullptr;
    auto* const edge = nuplet->IsConfused(support, &confused) ? VyrAs<VyrEdge>(confused) : nullptr;
    return edge && shell.IsBorder(edge);
  }
  VyrCell* const link = contact.GetLinkCell();
  if (VyrIsMissing({link})) return false;

  // A free edge along which the track itself runs is no end.
  VyrListPtrVyrEdge underTrack;
  // In the other cases the list stays empty, so that Locate finds nothing and no edge is left out
  // below.
  if (seesConfusion && !underTrackToo && VyrAs<VyrEdge>(contact.GetTrackCell())) {
    GetEdgesUnder(contact.GetTrackCell(), underTrack);
  }
  if (auto* const edge = VyrAs<VyrEdge>(link)) {
    if (shell.IsFreeEdge(edge)) return !underTrack.Locate(edge);
    VyrListPtrVyrEdge others;
    // The link itself is not free, but the rib may end in a corner where another edge is. The edge
    // just tested is taken out before the others are asked.
    if (!GetEdgesUnder(contact.GetEndVertex(), others)) return false;
    others.Remove(edge);
    return std::any_of(others.begin(), others.end(), [&](VyrEdge* other) { return shell.IsFreeEdge(other); });
  }
  auto* const base = VyrAs<VyrFace>(contact.GetBaseCell());
  // From here on the link must be a vertex on a face; only edges of that face which the vertex
  // bounds are considered.
  if (!base || link->GetDimension() != 0) return false;
  VyrListPtrVyrEdge edges;
  VyrTopTools::GetAllEdges(base, edges);
  return std::any_of(edges.begin(), edges.end(), [&](VyrEdge* edge) {
    return link->GetPlaceIn(edge) && shell.IsBorder(edge) && !underTrack.Locate(edge);
  });
}

bool VyrTopRib::IsOnFreeBrdr(int direction) {
  for (int k = 1; k <= macroTool_->GetNbRollingSupp(); ++k) {
    // The loop counts rolling supports, while GetPosRolling gives the number under which the
    // support is known elsewhere. One support at its border is enough.
    if (IsOnFreeBrdr(direction, macroTool_->GetPosRolling(k), false)) return true;
  }
  return false;
}

// Works like IsOnFreeBrdr, but an edge that the rib could accept as its next support is no place
// to stop, and a free border is never reported as sharp.
bool VyrTopRib::IsOnSharpBrdr(int direction, int support) {
  VyrTopRibNuplet* const nuplet = FindEndNuplet(*this, direction, support);
  if (!nuplet) return false;
  const SupportShell shell(*macroTool_, support);
  const VyrSupContact contact = GetContact(*nuplet, direction, support);
  if (!EndsOnLink(contact)) {
    VyrCell* confused = nullptr;
    auto* const edge = nuplet->IsConfused(support, &confused) ? VyrAs<VyrEdge>(confused) : nullptr;
    return edge && !CanAcceptCandidate(edge, support) && shell.IsSharp(edge);
  }
  VyrCell* const link = contact.GetLinkCell();
  if (VyrIsMissing({link})) return false;

  VyrListPtrVyrEdge edges;
  if (auto* const edge = VyrAs<VyrEdge>(link)) {
    // Borders are left to IsOnFreeBrdr.
    if (CanAcceptCandidate(edge, support) || shell.IsBorder(edge)) return false;
    VyrTopSharpness sharpness;
    double angle = 0;
    // The contact's own evaluation has precedence; the two faces on the shell are asked only when
    // it gives no result.
    if (contact.EvalSharpnessOnLink(macroTool_, sharpness, angle) ? sharpness.sharpness == kSharp
                                                                  : shell.IsSharp(edge)) {
      return true;
    }
    if (!GetEdgesUnder(contact.GetEndVertex(), edges)) return false;
    edges.Remove(edge);
    // The edges at the end vertex are taken in list order, and the first that is a border or sharp
    // decides.
    for (VyrEdge* other : edges) {
      if (shell.IsBorder(other)) return false;
      if (shell.IsSharp(other)) return true;
    }
    return false;
  }

  // Beside a support edge the rib needs two sharp edges to stop at, in a face one.
  VyrCell* const base = contact.GetBaseCell();
  const bool isOnFace = VyrAs<VyrFace>(base), isOnEdge = VyrAs<VyrEdge>(base);
  if (!isOnFace && !isOnEdge) return false;
  VyrListPtrVyrCell cells;
  TopologicalBasic::GetBnddCells(link, shell.GetBody(), cells);
  // The sharp edges are counted below, and an edge listed twice would pass for two.
  cells.RemoveDuplicates();
  for (VyrCell* cell : cells) {
    auto* const around = VyrAs<VyrEdge>(cell);
    // The base is left out because the rib already lies on it. Acceptable candidates are dropped
    // on a face only; beside a support edge they remain and are counted.
    if (around && around != base && !(isOnFace && CanAcceptCandidate(around, support))) edges.Append(around);
  }
  if (std::any_of(edges.begin(), edges.end(), [&](VyrEdge* edge) { return shell.IsBorder(edge); })) return false;
  // With an edge as base, one sharp edge around the vertex gives false and two give true; on a
  // face one is enough.
  return std::count_if(edges.begin(), edges.end(), [&](VyrEdge* edge) { return shell.IsSharp(edge); }) >=
         (isOnEdge ? 2 : 1);
}

bool VyrTopRib::IsOnSharpBrdr(int direction) {
  for (int k = 1; k <= macroTool_->GetNbRollingSupp(); ++k) {
    if (IsOnSharpBrdr(direction, macroTool_->GetPosRolling(k))) return true;
  }
  return false;
}

// Compares cells by identity at each passage between nuplets. Going through an end vertex of the
// edge counts as crossing it. A null edge is never crossed, since the loop then does not start.
bool VyrTopRib::IsCrossingEdge(int support, VyrEdge* edge) {
  for (int k = 1; edge && k < GetSize(); ++k) {
    const VyrSupContact contact = GetContact(*GetNuplet(k), 1, support);
    const VyrCell* const link = contact.GetLinkCell();
    if (contact.GetContactType() != VyrSupContact::kOnLink || !link) continue;
    if (link == edge || link == edge->GetStartVertex() || link == edge->GetEndVertex()) return true;
  }
  return false;
}

bool VyrTopRib::IsCrossingSharpEdgeOnSupport(int support, VyrListPtrVyrGeometry* excluded) {
  bool isCrossing = false;
  ForEachPassage(*this, support, [&](VyrTopRibNuplet& nuplet, VyrFace* face1, VyrFace* face2) {
    // A passage without two faces ends the walk. The answer is then false, as the walk would have
    // stopped earlier at a crossing.
    if (VyrIsMissing({face1, face2})) return false;
    const VyrEdge* const edge = GetSharpLink(GetSoftwareConfiguration(), nuplet, support, face1, face2);
    isCrossing = edge && !(excluded && excluded->Locate(edge));
    return !isCrossing;
  });
  return isCrossing;
}

void VyrTopRib::GetCrossedSharpEdges(int support, VyrListPtrVyrEdge& edges) {
  ForEachPassage(*this, support, [&](VyrTopRibNuplet& nuplet, VyrFace* face1, VyrFace* face2) {
    // Unlike in IsCrossingSharpEdgeOnSupport, a passage without two faces is skipped and the walk
    // goes on, so that sharp edges further on are still collected.
    if (VyrIsMissing({face1, face2})) return true;
    VyrEdge* const edge = GetSharpLink(GetSoftwareConfiguration(), nuplet, support, face1, face2);
    if (edge) edges.AppendIfAbsent(edge);
    return true;
  });
}

// Differs from IsCrossingSharpEdgeOnSupport in that a passage through a vertex counts, too. A
// passage without a link, or with an excluded one, is passed over.
bool VyrTopRib::IsCrossingSharpEdge(int support, VyrListPtrVyrGeometry* excluded) {
  bool isCrossing = false;
  ForEachPassage(*this, support, [&](VyrTopRibNuplet& nuplet, VyrFace* face1, VyrFace* face2) {
    if (VyrIsMissing({face1, face2})) return false;
    VyrCell* const link = nuplet.GetLinkCell(1, support);
    if (!link || (excluded && excluded->Locate(link))) return true;
    VyrListPtrVyrCell edges;
    if (link->GetDimension() == 1) {
      edges.Append(link);
    } else {
      face1->GetCommonCells(face2, edges, 1);
    }
    // Across a vertex the faces may still meet smoothly along an edge there.
    isCrossing = std::none_of(edges.begin(), edges.end(), [&](VyrCell* cell) {
      auto* const edge = VyrAs<VyrEdge>(cell);
      return edge && (edge == link || link->IsBounding(edge)) &&
             IsSmooth(GetSoftwareConfiguration(), edge, face1, face2);
    });
    return !isCrossing;
  });
  return isCrossing;
}

// Crosses the rib with itself, then asks each nuplet on its own. A bound below 1 stands for the
// matching end of the list, so 0 and 0 take all nuplets.
bool VyrTopRib::IsAutoIntersecting(int support, int from, int to) {
  if (from < 1) from = 1;
  if (to < 1) to = GetSize();
  VyrIntersectRib crossing(this, 1, from, to, support, 0);
  crossing.SetVsRib(this, 1, from, to, support, 0);
  crossing.SetDefaultVertexMerge(false);  // only a question: nothing may stay
  VyrListPtrVyrSupContact contacts;
  VyrRawCollint indexes, otherIndexes;
  crossing.Run(contacts, indexes, otherIndexes);
  // Each entry is an array that belongs to this method after Run. The vertex made for the crossing
  // has to go before the array that refers to it.
  for (const VyrSupContact* pair : contacts) {
    macroTool_->GetTopologicalOperator().DestroyVertex(pair[0].GetEndVertex());
    delete[] pair;
  }
  // The list still holds its pointers after the arrays are gone; only their number is used.
  if (contacts.Size()) return true;
  for (int i = from; i <= to; ++i) {
    if (GetNuplet(i)->IsAutoIntersecting(support)) return true;
  }
  return false;
}

// True if exactly one rolling support is free, at least one other is held, and the nuplet has not
// been completed. With two supports, inside on 1 and outside on 2, freeSupport becomes 2 and the
// answer is true; outside on both gives 0 and false.
bool VyrTopRib::IsNupletToBeCompleted(int index, int& freeSupport) {
  constexpr int kHeld = VyrTopRibSupport::kInside | VyrTopRibSupport::kConfused;
  freeSupport = 0;
  const VyrTopRibNuplet& nuplet = *GetNuplet(index);
  bool isHeld = false;
  for (int k = 1; k <= macroTool_->GetNbRollingSupp(); ++k) {
    const int support = macroTool_->GetPosRolling(k);
    if (nuplet.GetSolTypeOnSupport(support) & kHeld) {
      isHeld = true;
    } else if (freeSupport) {
      freeSupport = 0;
      return false;
    } else {
      freeSupport = support;
    }
  }
  return freeSupport && isHeld && !nuplet.HasAlreadyBeenCompleted();
}

int VyrTopRib::IsToBeCompleted(int direction, int& freeSupport) {
  const int end = GetEndNupletIndex(direction);
  // The nuplet just beyond the end of the rib is the second choice.
  for (const int index : {end, end + direction}) {
    if (index >= 1 && index <= GetSize() && IsNupletToBeCompleted(index, freeSupport)) return index;
  }
  // An already completed nuplet is refused with freeSupport still set, so it has to be cleared
  // here.
  freeSupport = 0;
  return 0;
}

bool VyrTopRib::SetIsCompleted(int direction) {
  // With direction 0 the index would never move and the loop below would not end.
  if (direction == 0) {
    VyrKronull();
    return false;
  }
  bool hasChanged = false;
  const int end = GetEndNupletIndex(direction);
  // Goes outwards to the end of the list: with 7 nuplets and the end at 5, direction 1 marks 5, 6
  // and 7. The result tells whether at least one of them was not marked before.
  for (int i = end; end && i >= 1 && i <= GetSize(); i += direction) {
    VyrTopRibNuplet& nuplet = *GetNuplet(i);
    if (nuplet.HasAlreadyBeenCompleted()) continue;
    nuplet.SetAlreadyCompleted(true);
    hasChanged = true;
  }
  return hasChanged;
}

void VyrTopRib::CleanCompletionRibs() {
  for (VyrTopRibNuplet* nuplet : nupletList_) {
    for (const int side : {1, -1}) nuplet->DeleteCompletionRibbon(side);
  }
}
