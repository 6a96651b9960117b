/*
 * Keeps two records of a cut in step: what the topological operator has been told for a face, and
 * the contact type and link cell that the nuplet stores at an end of its track. SetCutting changes
 * both for one end, and GetCuttingStatus starts from the stored contact to find what to ask the
 * operator. The track as a cutting line is handled apart, by UnsetTrackCutting and ReportCutting.
 * SwitchCuttingOnSupport compares what the track and its ends lie on, seen from an old and a new
 * face, and declares on the new one what it lacks.
 */
#include "TopologicalBasic.h"
#include "VyrBody.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrLoopExtension.h"
#include "VyrLyingLinks.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSupContact.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibSupCand.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

// Cells that are to cut the supports of a nuplet, at the ends of its tracks and along them.

namespace {

// The bit that SetCutting stores along with a link cell. Later calls take it as the sign that the
// operator knows this link, so bit and declaration have to change together.
constexpr int kDeclared = VyrSupContact::kOnLink;

// The cell of the reference's body that carries another one. Where the macro tool says so, a failing search finds none.
VyrCell* FindCarrier(VyrTopRibNuplet& nuplet, VyrCell* cell, VyrCell* reference) {
  VyrTopRibMacroTool* const macroTool = nuplet.GetMacroTool();
  // Both conditions are needed: below that level an error from the search still reaches the
  // caller, even when the macro tool asks for the guard.
  const bool isGuarded =
      macroTool->IsCellSupportSearchGuarded() &&
      VyrIsAtLevel(nuplet.GetSoftwareConfiguration(), VyrKroVersionLevel_Relim_R29SP3_FreeBrdrExtrapol);
  try {
    return macroTool->GetTopologicalOperator().GetCellSupport(cell, reference);
  } catch (const VyrError&) {
    if (!isGuarded) throw;
    return nullptr;
  }
}

void Withdraw(VyrTopologicalOperator& op, VyrFace* face, VyrCell* from, VyrVertex* end) {
  if (from->GetDimension() == 1) {
    op.UnsetCutting(face, static_cast<VyrEdge*>(from), 2, end);
  } else if (from->GetDimension() == 0) {
    op.UnsetCutting(face, static_cast<VyrVertex*>(from), end);
  }
}

// A border edge needs an existing end vertex, because the point of that vertex on the edge is
// asked for; a border vertex needs no such point. A cell of another dimension is passed over
// silently.
void Declare(VyrTopologicalOperator& op, VyrFace* face, VyrCell* on, short side, VyrVertex* end, VyrEdge* track) {
  if (on->GetDimension() == 1) {
    auto* const border = static_cast<VyrEdge*>(on);
    op.SetCutting(face, border, side, end, end->GetPointOnEdge(border), track);
  } else if (on->GetDimension() == 0) {
    op.SetCutting(face, static_cast<VyrVertex*>(on), end, track);
  }
}

VyrEdge* GetEdge(VyrCell* cell) {
  return cell && cell->GetDimension() == 1 ? static_cast<VyrEdge*>(cell) : nullptr;
}

}  // namespace

// Replaces the cell that cuts the support at one end of the track; null takes the cut away.
// Nothing changes when the support has no cell or is a vertex, or when the new cell lies neither
// on the support nor on its border.
void VyrTopRibNuplet::SetCutting(int side, int support, VyrCell* cutting) {
  VyrCell* const cell = GetSupp(support)->GetSuppCell();
  VyrTopologicalOperator& op = GetMacroTool()->GetTopologicalOperator();
  if (VyrIsMissing({cell})) return;
  if (cutting && !cutting->IsBounding(cell)) {
    VyrCell* const carrier = FindCarrier(*this, cutting, cell);
    if (!carrier || (carrier != cell && !carrier->IsBounding(cell))) return;
  }
  VyrSupContact contact;
  GetSupContact(side, VyrTopRibPropagationNormal, support, &contact);
  // The empty type is ruled out before the bit is tested, since it is a marker and not a set of
  // bits.
  const bool isDeclared = contact.GetContactType() != VyrSupContact::kEmpty && (contact.GetContactType() & kDeclared);
  if (isDeclared && contact.GetLinkCell() == cutting) return;
  VyrVertex* const end = contact.GetEndVertex();

  VyrListPtrVyrFace faces;
  if (cell->GetDimension() == 2) {
    faces.Append(static_cast<VyrFace*>(cell));
  } else if (cell->GetDimension() == 1) {
    // An edge support has no inside to cut, so the cut is declared on the faces that it bounds in
    // the support's body.
    TopologicalBasic::GetBnddFaces(static_cast<VyrEdge*>(cell), GetSupportBody(support), faces);
  } else {
    return;
  }
  // The old link has to be withdrawn while the contact still names it; once SetLinkCell has run,
  // nothing here could find it again.
  if (isDeclared && contact.GetLinkCell()) {
    for (VyrFace* const face : faces) Withdraw(op, face, contact.GetLinkCell(), end);
  }
  // A track end cannot be cut by its own vertex. This comes after the withdrawal, so passing the
  // end vertex removes an earlier cut just as null does.
  if (cutting == end) cutting = nullptr;
  if (cutting) {
    for (VyrFace* const face : faces) Declare(op, face, cutting, 2, end, GetEdge(contact.GetTrackCell()));
  }
  // The empty marker becomes 0 first, so that adding the bit gives a clean type. Other bits
  // survive a new cut, whereas removal writes 0 and drops them too.
  const int type = contact.GetContactType() == VyrSupContact::kEmpty ? 0 : contact.GetContactType();
  SetContactType(side, cutting ? type | kDeclared : 0, support);
  SetLinkCell(side, cutting, support);
  if (VyrTopRibSupCand* const candidates = HasSupCand(side, support)) candidates->UnLock();
}

void VyrTopRibNuplet::UnsetTrackCutting(int support) {
  VyrTopologicalOperator& op = GetMacroTool()->GetTopologicalOperator();
  VyrEdge* const track = GetEdge(GetTrack(support));
  VyrCell* const cell = GetSupp(support)->GetSuppCell();
  if (VyrIsMissing({cell}) || !track || cell->GetDimension() != 2) return;
  // A track lying on the support face itself is withdrawn by face. Otherwise it has to lie on an
  // edge and the support needs a domain of dimension 2, through which the operator is told;
  // anything else throws.
  VyrCell* const carrier = op.GetCellSupport(track, cell);
  if (carrier == cell) {
    op.UnsetCutting(static_cast<VyrFace*>(cell), track);
    return;
  }
  VyrDomain* const domain = GetSupportDomain(support);
  if (!GetEdge(carrier) || !domain || domain->GetDimension() != 2)
    throw QuillonInternalError(QuillonFault::Inconsistent);
  op.UnsetCutting(GetEdge(carrier), track, domain);
}

void VyrTopRibNuplet::ReportCutting(int support) {
  VyrTopologicalOperator& op = GetMacroTool()->GetTopologicalOperator();
  VyrEdge* const track = support >= 1 ? GetEdge(GetTrack(support)) : nullptr;
  if (track) op.ReportContents(track);
}

unsigned char VyrTopRibNuplet::GetCuttingStatus(int side, int support) {
  const VyrTopRibSupport* const supp = GetSupp(support);
  VyrCell* const cell = supp->GetSuppCell();
  // A status exists just for a confused solution on a face support; elsewhere, and for an end
  // without a declared link, the answer is 0.
  if (!(supp->GetSolType() & VyrTopRibSupport::kConfused) || !cell || cell->GetDimension() != 2) return 0;
  VyrSupContact contact;
  GetSupContact(side, VyrTopRibPropagationNormal, support, &contact);
  VyrCell* const link = contact.GetLinkCell();
  if (!link || !(contact.GetContactType() & kDeclared)) return 0;
  VyrTopologicalOperator& op = GetMacroTool()->GetTopologicalOperator();
  auto* const face = static_cast<VyrFace*>(cell);
  if (link->GetDimension() == 1) {
    return op.RetrieveCuttingStatus(face, static_cast<VyrEdge*>(link), 2, contact.GetEndVertex());
  }
  if (link->GetDimension() == 0) {
    return op.RetrieveCuttingStatus(face, static_cast<VyrVertex*>(link), contact.GetEndVertex());
  }
  return 0;
}

bool VyrTopRibNuplet::GetSplitWithMoreThanOneFace(int support) const {
  if (support != -1) return GetSupp(support)->GetSplitWithMoreThanOneFace();
  for (int i = 1; i <= GetDimension(); ++i) GetSupp(i);  // an empty one throws
  return true;
}

void VyrTopRibNuplet::SetSplitWithMoreThanOneFace(const unsigned char* flags) {
  if (VyrIsMissing({flags})) return;
  // Supports count from 1 and flags from 0, so the array must hold at least GetDimension()
  // entries.
  for (int i = 1; i <= GetDimension(); ++i) GetSupp(i)->SetSplitWithMoreThanOneFace(flags[i - 1]);
}

// ---- The support stands on another face

namespace {

// The support's own record comes first, then the single complementary face of the extension. With
// several complementary faces, or with no extension, the choice falls to the default, which may be
// null; the caller throws on that.
VyrFace* FindOldFace(const VyrTopRibSupport& support, VyrLoopExtension* extension, VyrFace* defaultFace) {
  if (support.HasLoopExtension()) return support.GetOldSuppCell();
  if (extension && !extension->HasComplFace()) throw QuillonInternalError(QuillonFault::Inconsistent);
  if (extension && extension->GetNbComplFaces() == 1) return extension->GetComplementaryFace(1);
  return defaultFace;
}

// The face, or the cells of its border, on which a cell lies, as declared for that face or for all.
VyrListPtrVyrCell GetCarriers(VyrCell* cell, VyrFace* face) {
  VyrListPtrVyrCell carriers;
  if (!cell->HasLyingLinks()) return carriers;
  for (int i = 1; const VyrLyingLink* const link = cell->GetLyingLinks().GetLink(i); ++i) {
    const bool isSeen = !link->seenFrom || link->seenFrom == face;
    // A carrier may be linked once for this face and once for all faces. It must count once,
    // because FindCarriers judges by the size of the list.
    if (isSeen && link->support->IsIn(face)) carriers.AppendIfAbsent(link->support);
  }
  return carriers;
}

// What one end of a track lies on, seen from both faces.
struct EndCarriers {
  VyrVertex* vertex = nullptr;
  VyrListPtrVyrCell old, now;
};

EndCarriers FindCarriers(VyrVertex* vertex, VyrFace* oldFace, VyrFace* newFace, bool isTrackOnOld) {
  EndCarriers found{vertex, GetCarriers(vertex, oldFace), GetCarriers(vertex, newFace)};
  if (found.old.Size() <= 1 && found.now.Size() <= 1) return found;
  // Several carriers are accepted in one case: the track is not on the old face's carriers, the
  // old face gives two or more and the new face none. Two old and one new throws, and so does one
  // old and two new.
  if (isTrackOnOld || found.old.Size() < 2 || found.now.Size()) throw QuillonInternalError(QuillonFault::Inconsistent);
  return found;
}

}  // namespace

void VyrTopRibNuplet::SwitchCuttingOnSupport(int support, VyrLoopExtension* loopExtension, VyrFace* defaultOldFace,
                                             VyrFace* oldFace, VyrFace* newFace) {
  VyrTopologicalOperator& op = GetMacroTool()->GetTopologicalOperator();
  const VyrTopRibSupport* const supp = GetSupp(support);
  VyrCell* const cell = supp->GetSuppCell();
  VyrEdge* const track = GetEdge(GetTrack(support));
  if (VyrIsMissing({cell}) || cell->GetDimension() != 2 || !track) return;
  // The faces are used as a pair: if either is missing, both are worked out again and the one
  // given is dropped.
  if (!oldFace || !newFace) {
    newFace = static_cast<VyrFace*>(cell);
    oldFace = FindOldFace(*supp, loopExtension, defaultOldFace);
    if (!oldFace) throw QuillonInternalError(QuillonFault::Inconsistent);
  }

  VyrCell* const onOld = GetCarriers(track, oldFace)[1];
  VyrCell* const onNew = GetCarriers(track, newFace)[1];
  EndCarriers ends[2];
  for (const int k : {0, 1}) {
    ends[k] = FindCarriers(GetEndVertex(k == 0 ? -1 : 1, support), oldFace, newFace, onOld != nullptr);
  }

  short side = 2;
  // On neither face does the track lie on anything, so it cuts the new face as a curve of its own.
  // If it follows an edge of the old face that also bounds the new one, it is declared along that
  // edge instead. A track already carried on the new face needs nothing.
  if (!onOld && !onNew) {
    short orientation = 2;
    VyrPCurve* const pcurve = TopologicalBasic::GetGeometryOn(GetSoftwareConfiguration(), track, newFace, orientation);
    op.SetCutting(newFace, track, pcurve);
  } else if (VyrEdge* const border = GetEdge(onOld); border && !onNew && border->IsBounding(newFace, &side)) {
    VyrCell* on[2];
    VyrPointOnEdgeCurve* points[2];
    for (const int k : {0, 1}) {
      // With orientation_ at 1, k = 0 takes ends[0], the end on side -1; otherwise it takes
      // ends[1], so the two ends are handed over in reverse.
      const EndCarriers& end = ends[orientation_ == 1 ? k : 1 - k];
      on[k] = end.old[1];
      const bool isVertex = on[k] && on[k]->GetDimension() == 0;
      // An end lying on a vertex uses that vertex's point on the border, and any other end uses
      // its own.
      points[k] = (isVertex ? static_cast<VyrVertex*>(on[k]) : end.vertex)->GetPointOnEdge(border);
    }
    op.SetCutting(nullptr, newFace, border, side, track, on[0], on[1], points[0], points[1]);
  }
  for (const EndCarriers& end : ends) {
    for (VyrCell* const carrier : end.old) {
      short sideInNew = 2;
      // Carriers already known from the new face are skipped, so no end is declared twice.
      // IsBounding also fills in the side on which the carrier borders the new face.
      if (end.now.Locate(carrier) || !carrier->IsBounding(newFace, &sideInNew)) continue;
      Declare(op, newFace, carrier, sideInNew, end.vertex, track);
    }
  }
}
