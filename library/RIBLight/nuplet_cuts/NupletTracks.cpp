/*
 * Declares cuttings on support faces where two nuplets meet, and swaps and measures tracks.
 * UpdateCutting builds a MeetingOnSupport for each support in question: it reads the contacts,
 * settles on one link, an edge or a vertex, and has the operator cut faces around it at the end
 * vertex; then come edges that lead to a third face. Its tools and body are set by FindSupport, so
 * the cutting methods must run after it. The track functions at the end share no state with it.
 */
#include "NupletTracks.h"

#include "NupletLinks.h"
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
#include "VyrMassProperties1D.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrSupContact.h"
#include "VyrTopRib.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibTool.h"
#include "VyrTopTools.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

// ---- Cuts where two nuplets meet

namespace {
bool IsLinked(const VyrSupContact& contact) {
  return contact.GetContactType() & VyrSupContact::kOnLink;
}

// One support on which two nuplets meet.
class MeetingOnSupport {
public:
  MeetingOnSupport(VyrTopRibNuplet* nuplet1, int side1, VyrTopRibNuplet* nuplet2, int side2, int support)
      : nuplets_{nuplet1, nuplet2}, support_(support) {
    // Either nuplet may be null, and its contact then stays as constructed. The contacts are held
    // here, and the links are rewritten in them before the cut.
    if (nuplet1) nuplet1->GetSupContact(side1, VyrTopRibPropagationNormal, support, &contacts_[0]);
    if (nuplet2) nuplet2->GetSupContact(side2, VyrTopRibPropagationNormal, support, &contacts_[1]);
  }

  void Cut() {
    LinkThroughCommonCell();
    // Linking comes first, since a pair without a link can get one there; if neither contact is
    // linked after it, there is nothing to cut at.
    if (!IsLinked(contacts_[0]) && !IsLinked(contacts_[1])) return;
    if (!TidyLinks() || !FindSupport()) return;
    if (CutAtLink()) CutBorders();
  }

private:
  VyrFace* GetBaseFace(int i) const { return VyrAs<VyrFace>(contacts_[i].GetBaseCell()); }
  bool IsGiven(int i) const { return nuplets_[i]; }

  void LinkThroughCommonCell() {
    if (IsLinked(contacts_[0]) || IsLinked(contacts_[1]) || !IsGiven(0) || !IsGiven(1)) return;
    if (contacts_[0].GetBaseCell() == contacts_[1].GetBaseCell()) return;
    VyrCell* const common = FindCommonLinkCell(nuplets_[0], contacts_[0], nuplets_[1], contacts_[1]);
    if (!common) return;
    for (VyrSupContact& contact : contacts_) {
      contact.SetLinkCell(common);
      contact.SetContactType(VyrSupContact::kOnLink);
    }
  }

  // A link that ends at the contact goes through its vertex. False when nothing is left to cut.
  bool TidyLinks() {
    bool isOnVertex[2];
    for (int i = 0; i < 2; ++i) {
      VyrVertex* const vertex = contacts_[i].GetEndVertex();
      const auto* const edge = VyrAs<VyrEdge>(contacts_[i].GetLinkCell());
      if (edge && vertex && (edge->GetStartVertex() == vertex || edge->GetEndVertex() == vertex)) {
        contacts_[i].SetLinkCell(vertex);
      }
      isOnVertex[i] = IsLinked(contacts_[i]) && vertex && contacts_[i].GetLinkCell() == vertex;
    }
    if (!IsLinked(contacts_[0])) return true;
    // With both links on the end vertex nothing is left to cut. If just one is, its link is
    // dropped so that the other decides: when the first edge ends at the vertex and the second
    // runs past it, the first is cleared and the second is used.
    if (isOnVertex[0] && isOnVertex[1]) return false;
    if (isOnVertex[1]) contacts_[1].SetLinkCell(nullptr);
    if (isOnVertex[0] && IsLinked(contacts_[1])) contacts_[0].SetLinkCell(nullptr);
    return true;
  }

  bool FindSupport() {
    VyrTopRibNuplet* const reference = nuplets_[0] ? nuplets_[0] : nuplets_[1];
    tool_ = reference->GetTool();
    macroTool_ = tool_->GetMacroTool();
    body_ = reference->GetSupportBody(support_);
    if (VyrIsMissing({macroTool_, body_})) return false;
    shell_ = VyrAs<VyrShell>(tool_->GetSupportDomain(support_));
    op_ = &macroTool_->GetTopologicalOperator(body_);
    return true;
  }

  bool IsAtLevel(int level) const { return VyrIsAtLevel(macroTool_->GetSoftwareConfiguration(), level); }

  // False when the borders are not to be looked at either.
  bool CutAtLink() {
    VyrCell* const link1 = contacts_[0].GetLinkCell();
    VyrCell* const link2 = contacts_[1].GetLinkCell();
    VyrCell* link = link1 ? link1 : link2;
    // Two different links can be settled when one is a vertex and the other an edge: dimensions 1
    // and 0 give minimum 0 and maximum 1, and the vertex wins. Two edges, or two vertices, are not
    // cut here, though the borders are still looked at unless an error is thrown.
    if (link1 && link2 && link1 != link2) {
      const int dimension1 = link1->GetDimension(), dimension2 = link2->GetDimension();
      const bool isMixed = std::min(dimension1, dimension2) == 0 && std::max(dimension1, dimension2) == 1 &&
                           IsAtLevel(VyrKroVersionLevel_Ribbon_UpdateCutting_MixedVertexEdgeCase);
      if (!isMixed) {
        if (!IsAtLevel(VyrKroVersionLevel_Rib_FlatDegenNuplet) && HaveSameDomain())
          throw QuillonInternalError(QuillonFault::Inconsistent);
        return true;
      }
      link = dimension1 == 0 ? link1 : link2;
    }
    if (auto* const edge = VyrAs<VyrEdge>(link)) return CutAlong(edge);
    if (auto* const vertex = VyrAs<VyrVertex>(link)) CutAround(vertex);
    return true;
  }

  bool HaveSameDomain() const {
    if (!IsGiven(0) || !IsGiven(1)) return false;
    return nuplets_[0]->GetMacroTool()->GetSupportDomain(support_) ==
           nuplets_[1]->GetMacroTool()->GetSupportDomain(support_);
  }

  // The faces on which the nuplets lie at the link: those that were extended apart from the others.
  void GatherFaces(const VyrCell* link, VyrListPtrVyrFace& current, VyrListPtrVyrFace& old) const {
    for (int i = 0; i < 2; ++i) {
      if (!IsGiven(i) || contacts_[i].GetLinkCell() != link) continue;
      const VyrTopRibSupport* const support = nuplets_[i]->GetSupp(support_);
      auto* const face = VyrAs<VyrFace>(support->GetSuppCell());
      if (!face) continue;
      // An extended support is represented by its old face, and just when the link bounds that;
      // otherwise it adds nothing, not even its present face.
      if (VyrFace* const oldFace = support->GetOldSuppCell()) {
        if (link->IsBounding(oldFace)) old.AppendIfAbsent(oldFace);
      } else {
        current.AppendIfAbsent(face);
      }
    }
  }

  bool Bounds(const VyrEdge* edge, const VyrFace* face) const {
    try {
      return edge->IsBounding(face);
    } catch (const VyrError&) {
      if (IsAtLevel(VyrKroVersionLevel_Fillet_KeepFeature_ErrHandling)) return false;
      throw;
    }
  }

  // The link itself, or the last edge under it that belongs to the face.
  VyrEdge* FindCutEdge(VyrEdge* link, const VyrFace* face) const {
    if (Bounds(link, face)) return link;
    VyrEdge* found = nullptr;
    VyrListPtrVyrCell carriers;
    VyrTopologicalOperator::GetAllCellSupports(link, carriers);
    for (VyrCell* const cell : carriers) {
      auto* const edge = VyrAs<VyrEdge>(cell);
      if (edge && edge->IsBounding(face)) found = edge;
    }
    return found;
  }

  bool CutAlong(VyrEdge* link) {
    VyrListPtrVyrFace current, faces;
    GatherFaces(link, current, faces);
    VyrFace* const first = current.Size() ? current[1] : faces[1];
    if (!first) return true;
    VyrEdge* const edge = FindCutEdge(link, first);
    // False here also keeps CutBorders from running, unlike the other early returns of this
    // method.
    if (!edge) return false;

    // The same face in both lists would count as two and hide that the neighbour is still wanted.
    if (faces.Size() == 1 && current.Size() == 1 && faces[1] == current[1]) faces.RemoveAll();
    // A single face is completed by the one on the other side of the edge in the shell. With A as
    // the current face and B beside it, faces holds B and is what gets cut; A is not added here,
    // though its out face may be.
    if (faces.Size() + current.Size() < 2) {
      VyrFace* beside[2];
      VyrTopTools::GetBnddFacesOnShell(edge, shell_, body_, beside, 2);
      for (VyrFace* const face : beside) {
        if (face && face != first) faces.Append(face);
      }
    }
    const auto addOutFaces = [&](const VyrListPtrVyrFace& from) {
      for (int i = from.Size(); i >= 1; --i) {
        if (VyrFace* const out = macroTool_->GetOutFace(from[i], edge, nullptr, false)) faces.Append(out);
      }
    };
    // Passed as a copy, since the lambda appends to the list it would be reading.
    addOutFaces(VyrListPtrVyrFace(faces));
    addOutFaces(current);
    if (!faces.Size()) return true;

    VyrVertex* const end2 = contacts_[1].GetEndVertex();
    VyrVertex* const vertex = contacts_[0].GetEndVertex() ? contacts_[0].GetEndVertex() : end2;
    if (VyrIsMissing({vertex})) return true;
    VyrPointOnEdgeCurve* const point = GetPointOn(vertex, edge, link);
    // Two nuplets must end on the same vertex, and that vertex needs a point on the edge. This is
    // checked before the first cutting is declared, so an error here leaves none of the faces cut.
    if ((IsGiven(0) && IsGiven(1) && vertex != end2) || !point) throw QuillonInternalError(QuillonFault::Inconsistent);
    for (VyrFace* const face : faces) op_->SetCutting(face, edge, 2, vertex, point);
    return true;
  }

  // The vertex's point on the edge's curve, made from that on the link where there is none.
  VyrPointOnEdgeCurve* GetPointOn(VyrVertex* vertex, VyrEdge* edge, const VyrEdge* link) const {
    if (VyrPointOnEdgeCurve* const known = vertex->GetPointOnEdge(edge)) return known;
    const VyrPointOnEdgeCurve* const onLink = link == edge ? nullptr : vertex->GetPointOnEdge(link);
    VyrCrvParam at;
    // The parameter is carried over from the link's point to the curve of the edge. The result is
    // null when the link is the edge itself, has no point there, or the parameter cannot be found;
    // CutAlong turns that into an error.
    if (!onLink || !onLink->GetCrvParamOn(edge->GetCurve(), at)) return nullptr;
    VyrPointOnEdgeCurve* const point =
        body_->GetFactory()->CreatePointOnEdgeCurve(edge->GetCurve(), edge->GetCurve(), at);
    vertex->JoinPoint(point);
    return point;
  }

  void CutAround(VyrVertex* link) {
    if (!shell_ || !VyrIsAtLevel(macroTool_->GetSoftwareConfiguration(),
                                 VyrKroVersionLevel_Rib_RelimUpdateCuttingVertexOnVertex)) {
      return;
    }
    VyrVertex* vertex = nullptr;
    VyrFace* start = nullptr;
    for (int i = 0; i < 2; ++i) {
      VyrFace* const face = GetBaseFace(i);
      if (!face) continue;
      if (contacts_[i].GetEndVertex()) vertex = contacts_[i].GetEndVertex();
      if (!start && link->IsBounding(face) && face->IsIn(shell_)) start = face;
    }
    if (!vertex || !start) return;
    VyrListPtrVyrEdge edges;
    VyrListPtrVyrFace faces;
    tool_->GetAdjacentCells(body_, link, true, nullptr, start, false, support_, edges, faces, nullptr);
    faces.RemoveDuplicates();
    for (VyrFace* const face : faces) {
      // A base face whose contact still has a link is left alone. A contact that lost its link in
      // TidyLinks no longer shields its face.
      const bool isOwn = (face == GetBaseFace(0) && contacts_[0].GetLinkCell()) ||
                         (face == GetBaseFace(1) && contacts_[1].GetLinkCell());
      if (face && !isOwn && face->IsIn(shell_)) op_->SetCutting(face, link, vertex);
    }
  }

  // Where the end also lies on an edge that leads from one of the faces to a third one.
  void CutBorders() {
    VyrFace* const bases[] = {GetBaseFace(0), GetBaseFace(1)};
    if (!IsGiven(0) || !IsGiven(1) || !bases[0] || !bases[1]) return;
    VyrVertex* const vertex = contacts_[0].GetEndVertex();
    for (int i = 0; i < 2; ++i) {
      VyrListPtrVyrCell cells;
      nuplets_[i]->GetAllLinkCellsOnBorder(vertex, bases[i], cells);
      for (VyrCell* const cell : cells) {
        auto* const edge = VyrAs<VyrEdge>(cell);
        // With base faces A and B, an edge between A and C has C cut at the vertex. An edge that
        // also bounds B is passed over, as is one without a further face beside it.
        if (!edge || edge->IsBounding(bases[1 - i])) continue;
        VyrFace* beside[2];
        VyrTopTools::GetBnddFacesOnShell(edge, shell_, body_, beside, 2);
        if (beside[0] != bases[i] && beside[1] != bases[i]) continue;
        VyrFace* const other = beside[0] == bases[i] ? beside[1] : beside[0];
        if (!other || other == bases[0] || other == bases[1]) continue;
        op_->SetCutting(other, edge, 2, vertex, TopologicalBasic::GetGeometryOn(vertex, edge));
      }
    }
  }

  VyrTopRibNuplet* nuplets_[2];
  int support_;
  VyrSupContact contacts_[2];
  VyrTopRibTool* tool_ = nullptr;
  VyrTopRibMacroTool* macroTool_ = nullptr;
  VyrBody* body_ = nullptr;
  VyrShell* shell_ = nullptr;
  VyrTopologicalOperator* op_ = nullptr;
};
}  // namespace

void UpdateCutting(VyrTopRibNuplet* nuplet1, int side1, VyrTopRibNuplet* nuplet2, int side2, int support) {
  const VyrTopRibNuplet* const reference = nuplet1 ? nuplet1 : nuplet2;
  if (VyrIsMissing({reference})) return;
  if (nuplet1 && nuplet2 && nuplet1->GetDimension() != nuplet2->GetDimension())
    throw QuillonInternalError(QuillonFault::Inconsistent);
  // Support 0 stands for all of them: with dimension 2 the loop runs over 1 and 2, while support 2
  // gives 2 alone.
  const int first = support ? support : 1, last = support ? support : reference->GetDimension();
  for (int i = first; i <= last; ++i) MeetingOnSupport(nuplet1, side1, nuplet2, side2, i).Cut();
}

// ---- Tracks

VyrCell* UpdateTrack(VyrListPtrVyrTopRibNuplet& nuplets, int index, int support, VyrCell* newCell, int step) {
  if (VyrIsMissing({nuplets[index]})) return nullptr;
  VyrCell* const old = nuplets[index]->SwapTrack(support, newCell, nullptr, false);
  // Walks from the nuplet in the direction of step and stops at the first neighbour whose swap
  // gives nothing back, so a run with the old cell is changed together. Step 0 or no old cell
  // leaves it at the one nuplet.
  for (int i = index + step; old && step && nuplets[i]; i += step) {
    if (!nuplets[i]->SwapTrack(support, newCell, old, false)) break;
  }
  return old;
}

double GetLengthOfATrack(VyrTopRibNuplet* nuplet, int support) {
  if (VyrIsMissing({nuplet}) || nuplet->IsVertexTrack(support)) return 0;
  VyrCrvParam start, end;
  VyrCurve* curve = nullptr;
  // Both ends must be known. The curve set by the second call is the one measured, so the two
  // parameters have to lie on the same curve.
  if (!nuplet->GetEndParam(-1, support, start, &curve) || !nuplet->GetEndParam(1, support, end, &curve)) return 0;
  if (VyrIsMissing({curve})) return 0;
  VyrMassProperties1D measure(nuplet->GetSoftwareConfiguration(), curve);
  return std::abs(measure.GetLengthFromParams(start, end));
}

double GetLengthOfATrack(VyrTopRib* rib, int first, int last, int support) {
  if (VyrIsMissing({rib})) return 0;
  double length = 0;
  int index = first;
  do {
    // Added before the test for the end, so last is included and first equal to last gives one
    // nuplet. The walk also stops when there is no next nuplet or it is back at first. From 3 to 1
    // with neighbours 3, 4, 1, three lengths are summed.
    length += GetLengthOfATrack(rib->GetNuplet(index), support);
    if (index == last) break;
    index = rib->GetAdjacentNupletIndex(1, index, true);
  } while (index && index != first);
  return length;
}
