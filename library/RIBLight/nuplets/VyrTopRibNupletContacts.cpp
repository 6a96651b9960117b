/*
 * Finds the cell on which the end of a track meets the border of its support. GetSupContact leads:
 * it answers from what is stored with the end where it may, and otherwise takes the vertex from
 * GetSupportContact, looks for a link with SupportBrdrContact, and falls back on a confused edge
 * or on the support itself. The type kEmpty marks an end with nothing stored, so setting it makes
 * the next call search again.
 */
#include "CellSupports.h"
#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibTool.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

// Contacts of the ends of tracks with the borders of their supports. What is found stays with the end until something
// there changes.

namespace {
constexpr int kOnSupportItself = 8;
}  // namespace

void VyrTopRibNuplet::SetLinkCell(int side, VyrCell* cell, int support) {
  CheckSupportIndex(support);
  VyrRef<VyrCell>& link = GetEnd(side, support).linkCell;
  if (link.get() == cell) return;
  if (link && link->IsDeleted()) VyrKronull();
  link = cell;
}

void VyrTopRibNuplet::SetContactType(int side, int type, int support) {
  CheckSupportIndex(support);
  GetEnd(side, support).contactType = type;
  // The link goes together with the type, so an end that counts as empty refers to no cell.
  if (type == VyrSupContact::kEmpty) SetLinkCell(side, nullptr, support);
}

VyrVertex* VyrTopRibNuplet::GetSupportContact(int side, int support, VyrCell*& track) {
  if (side != 1 && side != -1) throw QuillonInternalError(QuillonFault::BadDirection);
  track = GetTrack(support);
  if (!track) return nullptr;
  // A track that is a vertex is its own contact, on both sides.
  if (auto* const vertex = VyrAs<VyrVertex>(track)) return vertex;
  if (track->GetDimension() != 1) throw QuillonInternalError(QuillonFault::WrongKind);
  VyrVertex* const vertex = GetEndVertex(side, support);
  // Null is kept for a support without a track. A track edge that lacks its end vertex is an error
  // instead, so callers can tell the two apart.
  if (!vertex) throw QuillonInternalError(QuillonFault::BadStructure);
  return vertex;
}

VyrCell* VyrTopRibNuplet::GetContactLinkCell(int side, int support, VyrTopRibPropagation propagation) {
  // This can search and store a contact, not just read one, because it goes through GetSupContact.
  VyrSupContact contact;
  GetSupContact(side, propagation, support, &contact);
  return contact.GetLinkCell();
}

namespace {
// Supports that lie in several layers tell what lies beyond the link.
bool MustAskBeyondLink(VyrTopRibMacroTool* macroTool, int support, const VyrSoftwareConfiguration* configuration) {
  // Below this level the question is always asked. From it on, it takes a recursive search at the
  // later level, or a support whose domain differs between the arguments 0 and 1.
  if (!VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_RecursiveSupportCutting)) return true;
  if (!macroTool) return false;
  if (macroTool->GetRecursiveSupportSearch() && VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_R20SP5))
    return true;
  return macroTool->GetRecursiveSupportDomain(support, nullptr, 0) !=
         macroTool->GetRecursiveSupportDomain(support, nullptr, 1);
}

// A track that runs along an edge goes on through that edge: its end vertex gets a point there. Null when it does not.
VyrCell* LinkThroughConfusedEdge(VyrTopRibNuplet& nuplet, int support, VyrEdge* track, VyrVertex* vertex) {
  try {
    VyrCell* confused = nullptr;
    if (!nuplet.IsConfused(support, &confused)) return nullptr;
    auto* const edge = VyrAs<VyrEdge>(confused);
    if (!edge || nuplet.IsKeepEdge(edge)) return nullptr;
    const VyrPointOnEdgeCurve* const point = TopologicalBasic::GetGeometryOn(vertex, track);
    VyrEdgeCurve* const curve = edge->GetCurve();
    if (VyrIsMissing({point, curve})) return nullptr;
    VyrCrvParam at;
    if (!point->GetCrvParamOn(curve, at)) return nullptr;
    // This changes the vertex, so it comes last, once the edge is accepted and the parameter on
    // its curve is known.
    vertex->JoinPoint(nuplet.GetFactory()->CreatePointOnEdgeCurve(curve, curve, at));
    return edge;
  } catch (const VyrError&) {
    // A failure counts as no link, and the caller goes on to its next choice.
    return nullptr;
  }
}
}  // namespace

void VyrTopRibNuplet::GetSupContact(int side, VyrTopRibPropagation propagation, int support, VyrSupContact* contact) {
  VyrTopRibSupport* const supp = GetSupp(support);
  if (VyrIsMissing({contact})) return;
  VyrCell* const supportCell = supp->GetSuppCell();
  End& end = GetEnd(side, support);
  // Just the normal propagation reads the stored contact; others search each time. This path sets
  // no upper link.
  if (propagation == VyrTopRibPropagationNormal && end.contactType != VyrSupContact::kEmpty) {
    return contact->Set(GetEndVertex(side, support), end.linkCell.get(), GetTrack(support), supportCell,
                        end.contactType, end.isLinkConfused);
  }

  VyrCell *track = nullptr, *link = nullptr, *upperLink = nullptr;
  VyrVertex* const vertex = GetSupportContact(side, support, track);
  int type = 0;
  bool isConfused = false;
  if (vertex) {
    const bool asksBeyond = MustAskBeyondLink(GetMacroTool(), support, GetSoftwareConfiguration());
    link = SupportBrdrContact(side, supp, vertex, asksBeyond ? &upperLink : nullptr, support);
    auto* const trackEdge = VyrAs<VyrEdge>(track);
    const bool mayBeConfused =
        !link && trackEdge && supportCell && supportCell->GetDimension() == 2 && supp->GetSupportType() == 1 &&
        VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Fillet_ContinuePropagAfterConfusion);
    if (mayBeConfused) {
      link = LinkThroughConfusedEdge(*this, support, trackEdge, vertex);
      isConfused = link;
    }
  }
  // The type stays 0 without a link, is kOnLink for a link on the border or through a confused
  // edge, and is 8 when the support itself serves. The two values are never added, since the
  // second case requires that no link was found.
  if (link) type += VyrSupContact::kOnLink;
  const bool isOnEdge = supportCell && supportCell->GetDimension() < 2 && supp->GetSupportType() == 1;
  if (!link && isOnEdge && !IsStillRolling(side, supp)) {
    link = supportCell;
    type += kOnSupportItself;
  }
  contact->Set(vertex, link, track, supportCell, type, isConfused);
  contact->SetUpperLinkCell(upperLink);

  // Below this level, a link that can still be changed in the creation body is not stored, so the
  // next call searches anew and does not return a cell that may have changed since.
  const bool isTemporary = link &&
                           !VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Fillet_SupContactBuffer) &&
                           link->CanBeChangedIn(GetCreationBody());
  if (isTemporary) return;
  end.isLinkConfused = isConfused;
  // Stored whichever propagation asked, so a later normal call reads this result.
  end.contactType = type;
  SetLinkCell(side, link, support);
}

namespace {
// The vertex among the carriers on which all others end.
VyrCell* FindVertexOfAll(const VyrListPtrVyrCell& carriers, const VyrCell* supportCell) {
  const auto isOnSupport = [&](const VyrCell* cell) {
    return cell->GetDimension() == 0 && cell->IsBounding(supportCell);
  };
  // Only the first vertex that bounds the support is tried. With carriers V, E1 and E2 it is
  // returned if V bounds both edges; if it does not bound E2, the result is null, as for an empty
  // list.
  const auto candidate = std::find_if(carriers.begin(), carriers.end(), isOnSupport);
  if (candidate == carriers.end()) return nullptr;
  const auto endsThere = [&](const VyrCell* cell) { return cell == *candidate || (*candidate)->IsBounding(cell); };
  return std::all_of(carriers.begin(), carriers.end(), endsThere) ? *candidate : nullptr;
}
}  // namespace

VyrCell* VyrTopRibNuplet::SupportBrdrContact(int, VyrTopRibSupport* support, VyrVertex* vertex, VyrCell** upperLinkCell,
                                             int) {
  if (VyrIsMissing({support, vertex, GetMacroTool()})) return nullptr;
  VyrCell* const supportCell = support->GetSuppCell();
  if (!supportCell) return nullptr;
  VyrTopologicalOperator& op = GetMacroTool()->GetTopologicalOperator();
  int count = 0;
  VyrCell* link = AdvGetCellSupport(&op, vertex, supportCell, &count, upperLinkCell, GetCreationBody());
  // An edge does not serve as the border of an edge support. Once dropped, the vertex itself may
  // still become the link at the end.
  if (link && link->GetDimension() == 1 && supportCell->GetDimension() == 1) link = nullptr;

  // With several cells found, the single answer is given up and the link is chosen anew among all
  // carriers of the vertex.
  if (count > 1) {
    link = nullptr;
    VyrListPtrVyrCell carriers;
    VyrTopologicalOperator::GetAllCellSupports(vertex, carriers);
    if (carriers.Locate(nullptr)) return VyrKronull(), nullptr;
    if (carriers.Size() == 2) {
      VyrCell* other = nullptr;
      for (int i = 1; i <= 2 && !link; ++i) {
        // With two carriers, 3 - i is the index of the other one: 1 gives 2 and 2 gives 1. The
        // first good cell wins.
        if (GetTool()->IsGoodLinkCell(carriers[i])) link = carriers[i], other = carriers[3 - i];
      }
      if (!link && VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Fillet_R19SP6))
        GetGoodAndBadCutCells(carriers, link, other);
      auto* const face = VyrAs<VyrFace>(supportCell);
      auto* const edge = VyrAs<VyrEdge>(other);
      const bool isConfused = support->GetSolType() & VyrTopRibSupport::kConfused;
      // This acts on the topology, not just on the result: the cutting between the support face
      // and the carrier that was not chosen is unset at this vertex. From the named level on,
      // confused supports are left out.
      if (face && edge &&
          (!isConfused || !VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Fillet_R20SP5))) {
        op.UnsetCutting(face, edge, 2, vertex);
      }
      if (!link && !other) GetGoodAndBadCutCellsWithParting(carriers, link, other);
    }
    if (!link) link = FindVertexOfAll(carriers, supportCell);
  }
  if (link) return link;
  // With no other cell found, the vertex is its own link, provided that it bounds the support.
  try {
    return vertex->IsBounding(supportCell) ? vertex : nullptr;
  } catch (const VyrError&) {
    // Below this level the error goes on to the caller; from it on, it counts as no contact.
    if (!VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Fillet_KeepFeature_ErrHandling)) throw;
    return nullptr;
  }
}
