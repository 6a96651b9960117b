/*
 * Cuts the track edges of a nuplet by the faces of its supports and hands back pieces with a side:
 * -1 inside the face, 0 along its border, 1 outside. SplitEdge with a face is the centre: the
 * operator cuts, then mixed solutions, end vertices and gaps at the border are dealt with, and a
 * failure there destroys the new pieces. SplitEdgeWithFacesOnSurface runs it over several faces of
 * one surface, and CutAgain runs it with support faces to see whether a piece holds. The edge
 * passed in stays the caller's.
 */
#include "NupletSplits.h"

#include <cstdlib>
#include <memory>

#include "CheckCutAgain.h"
#include "EdgeInFace.h"
#include "NupletGaps.h"
#include "TopologicalBasic.h"
#include "VyrBody.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrLoopExtension.h"
#include "VyrMacroPoint.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSupContact.h"
#include "VyrSurface.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibTool.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

// What the topological operator hands out, taken over.
VyrTrackPieces TakePieces(VyrEdge** edges, const short* sides, int count) {
  // Both arrays come from the operator and are freed here, while the edges in them live on in the
  // pieces. Without sides the pieces keep the side that VyrTrackPiece starts with.
  VyrTrackPieces pieces(count);
  for (int i = 0; i < count; ++i) {
    pieces[i].edge = edges[i];
    if (sides) pieces[i].side = sides[i];
  }
  std::free(edges);
  std::free(const_cast<short*>(sides));
  return pieces;
}

// Takes away new pieces; the given edge is the caller's.
void DestroyPieces(VyrTopologicalOperator& op, VyrTrackPieces& pieces, const VyrEdge* given) {
  for (const VyrTrackPiece& piece : pieces) {
    if (piece.edge && piece.edge != given) op.DestroyEdge(piece.edge);
  }
  pieces.clear();
}

// An edge that lies inside the face needs no cut: it is declared there and stays whole.
bool IsKeptWhole(VyrTopRibNuplet& nuplet, VyrTopologicalOperator& op, VyrEdge* edge, VyrFace* face) {
  VyrSoftwareConfiguration* const configuration = nuplet.GetSoftwareConfiguration();
  if (!VyrIsAtLevel(configuration, VyrKroVersionLevel_RibPerfo_SplitEdgeInhibitor)) return false;
  const bool isForAll = VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_FastSplitEdge);
  if (!isForAll && !nuplet.DoCutAgain()) return false;
  if (!IsEdgeInsideFace(configuration, op, edge, face)) return false;
  short orientation = 2;
  VyrPCurve* const pcurve = TopologicalBasic::GetGeometryOn(configuration, edge, face, orientation);
  if (!pcurve) return false;
  VyrListPtrVyrCell declared;
  // An edge the face already has is not declared twice. The list is filled at the isForAll level
  // alone, so below it the edge is not found and SetCutting runs.
  if (isForAll) op.DumpCutting(face, declared);
  if (!declared.Locate(edge)) op.SetCutting(face, edge, pcurve);
  return true;
}

void CheckCurves(const VyrTopRibNuplet& nuplet, const VyrTrackPieces& pieces, const VyrCurve* curve) {
  for (const VyrTrackPiece& piece : pieces) {
    const VyrEdgeCurve* const own = piece.edge->GetCurve();
    if (!own || (own != curve && !own->IsContaining(curve))) {
      nuplet.CheckKO("Invalid Edges Returned from Split Edge Method");
    }
  }
}

VyrTrackPieces CutByFace(VyrTopRibNuplet& nuplet, VyrTopologicalOperator& op, VyrEdge* edge, VyrFace* face,
                         VyrLoop* loop, int again) {
  VyrTopRibTool* const tool = nuplet.GetTool();
  const bool updateTouched =
      !VyrIsAtLevel(nuplet.GetSoftwareConfiguration(), VyrKroVersionLevel_DestroyEdge_UpdateTouch) ||
      tool->QueryDoTouch();
  // Shells that are not touched during the cut are noted on the tool for a later update. This
  // comes before the shortcut below, so the note is made for an edge kept whole as well.
  if (!updateTouched) tool->SetNeedForUpdateTouchOnShells(true);
  if (IsKeptWhole(nuplet, op, edge, face)) return {{edge, -1}};
  int count = 0;
  short* sides = nullptr;
  try {
    VyrEdge** const edges = op.SplitEdge(edge, face, count, &sides, 1, nuplet.GetConditionalEdgeIntersectionState(), 1,
                                         loop, again, updateTouched);
    return TakePieces(edges, sides, count);
  } catch (const VyrError&) {
    if (!VyrIsAtLevel(nuplet.GetSoftwareConfiguration(), VyrKroVersionLevel_FilletRelim_R23SP2)) throw;
    throw QuillonInternalError(QuillonFault::Inconsistent);
  }
}

// The one of two pieces that runs along the face's border; null without one.
VyrEdge* FindPieceOnBorder(const VyrTrackPieces& pieces) {
  // Sides 0 and -1 give the first piece, 1 and 0 the second. Two pieces that both have side 0 give
  // null, as does a list of one or three. The size is tested first, so an empty list is not
  // indexed.
  for (const std::size_t k : {0, 1}) {
    if (pieces.size() == 2 && pieces[k].side == 0 && std::abs(pieces[1 - k].side) == 1) return pieces[k].edge;
  }
  return nullptr;
}

// Macro tools may keep it.
void TellPieceOnBorder(VyrTopRibNuplet& nuplet, const VyrFace* face, VyrEdge* piece) {
  for (int i = 1; nuplet.GetDimension() == 2 && i <= 2; ++i) {
    if (nuplet.GetSupp(i)->GetSuppCell() == face) return nuplet.GetMacroTool()->SetLastConfusedEdge(piece, i);
  }
}

}  // namespace

VyrTrackPieces SplitEdge(VyrTopRibNuplet& nuplet, VyrEdge* edge, VyrFace* face, VyrLoop* loop, int again) {
  if (VyrIsMissing({edge, face, nuplet.GetTool()->GetMacroTool()})) return {};
  const VyrCurve* const curve = edge->GetCurve();
  VyrTopologicalOperator& op = nuplet.GetMacroTool()->GetTopologicalOperator();
  VyrTrackPieces pieces = CutByFace(nuplet, op, edge, face, loop, again);
  if (VyrTopRibObject::GetCheckOption()) CheckCurves(nuplet, pieces, curve);
  TellPieceOnBorder(nuplet, face, nullptr);  // what is refused tells nothing
  VyrEdge* onBorder = nullptr;
  try {
    if (!ManageMixedSolutions(nuplet, pieces)) throw QuillonInternalError(QuillonFault::Inconsistent);
    // Looked for before CutEdgeWithFaceBorder, which can replace a piece by several: with sides 0
    // and 1 the second could become two, and a list of three gives no border piece. The one found
    // has side 0 and is not replaced there, so the pointer still holds afterwards.
    onBorder = FindPieceOnBorder(pieces);
    for (const VyrTrackPiece& piece : pieces) {
      if (piece.side == 1) continue;
      FlattenVertexInFace(nuplet, piece.edge->GetStartVertex(), face, nullptr, true);
      FlattenVertexInFace(nuplet, piece.edge->GetEndVertex(), face, nullptr, true);
    }
    CutEdgeWithFaceBorder(nuplet, face, edge, pieces);
  } catch (...) {
    DestroyPieces(op, pieces, edge);
    throw;
  }
  TellPieceOnBorder(nuplet, face, onBorder);
  return pieces;
}

VyrTrackPieces SplitEdge(VyrTopRibNuplet& nuplet, VyrEdge* edge, VyrPointOnEdgeCurve* point) {
  int count = 0;
  VyrEdge** const edges = nuplet.GetMacroTool()->GetTopologicalOperator().SplitEdge(edge, point, count);
  return TakePieces(edges, nullptr, count);
}

// ---- Several faces of one surface

void GetFacesOnSurface(VyrTopRibNuplet& nuplet, int support, VyrDomain* domain, VyrFace* face,
                       VyrListPtrVyrFace& faces) {
  faces.RemoveAll();
  if (VyrIsMissing({domain, face})) return;
  const VyrSurface* const surface = face->GetSurface();
  const VyrSoftwareConfiguration* const configuration = nuplet.GetSoftwareConfiguration();
  const bool checksBoxes = support && VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_R19SP3);
  const bool avoidsNeighbours = !VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_NewNotches_Four);
  std::vector<VyrTopRibSupport*> supports;
  for (int i = 1; i <= nuplet.GetDimension(); ++i) supports.push_back(nuplet.GetSupp(i));
  std::unique_ptr<VyrTopRibSupport> moved;
  if (checksBoxes) {
    // The cell of the copy is changed for each candidate, which leaves the nuplet's own support as
    // it is. Supports count from 1 and the vector from 0, so support 2 is replaced at index 1.
    moved = std::make_unique<VyrTopRibSupport>(*supports[support - 1]);
    supports[support - 1] = moved.get();
  }
  for (int i = 1; i <= domain->GetNbCells(); ++i) {
    VyrCell* const cell = domain->GetCell(i);
    if (!cell) throw QuillonInternalError(QuillonFault::Inconsistent);
    // The given face skips the tests and is appended where the domain lists it, so it need not
    // come first; when the domain lacks it, it is left out.
    if (cell != face) {
      if (cell->GetDimension() != 2 || !cell->IsOnSurface(surface)) continue;
      VyrListPtrVyrCell common;
      if (avoidsNeighbours) cell->GetCommonCells(face, common);
      if (common.Size()) continue;
      if (checksBoxes) {
        moved->SetSuppCell(cell);
        if (!nuplet.GetTool()->DoBoxesIntersect(static_cast<int>(supports.size()), supports.data())) continue;
      }
    }
    faces.Append(static_cast<VyrFace*>(cell));
  }
}

VyrTrackPieces SplitEdgeWithFacesOnSurface(VyrTopRibNuplet& nuplet, VyrEdge* edge, VyrFace* face, VyrDomain* domain,
                                           VyrLoop* loop, bool& byAnotherFace) {
  byAnotherFace = false;
  if (VyrIsMissing({edge, face, domain})) return {};
  int support = 0;
  for (int i = 1; i <= nuplet.GetDimension(); ++i) {
    if (nuplet.GetTrack(i) == edge) support = i;
  }
  VyrListPtrVyrFace faces;
  GetFacesOnSurface(nuplet, support, domain, face, faces);

  // What lies outside one face may lie inside the next one.
  VyrTrackPieces pieces{{edge, 1}};
  // Set once a split gives a result, even the edge unchanged.
  bool isCut = false;
  try {
    for (VyrFace* const next : faces) {
      VyrTrackPieces left;
      // The pieces so far become the work list and the result is built anew in their order. Say
      // face A turns edge e into a with side -1 and b with side 1. In the round of face B, a is
      // carried over while b is cut into c inside and d outside. That leaves a marked with A, and
      // c and d marked with B.
      left.swap(pieces);
      for (std::size_t i = 0; i < left.size(); ++i) {
        VyrTrackPieces parts;
        try {
          // A piece that is already inside or on a border is settled by an earlier face; its parts
          // stay empty and it is carried over.
          if (left[i].side == 1) parts = SplitEdge(nuplet, left[i].edge, next, loop);
        } catch (...) {
          // SplitEdge has destroyed its own new pieces. This piece and those after it are still in
          // the work list and must go back, or the outer handler would miss them.
          pieces.insert(pieces.end(), left.begin() + i, left.end());
          throw;
        }
        isCut = isCut || !parts.empty();
        // A piece that comes back the same keeps the face it had, so one that stays outside is not
        // marked with the face it was tried on.
        if (parts.empty() || (parts.size() == 1 && parts[0].edge == left[i].edge && parts[0].side == left[i].side)) {
          pieces.push_back(left[i]);
          continue;
        }
        for (VyrTrackPiece& part : parts) part.face = next;
        pieces.insert(pieces.end(), parts.begin(), parts.end());
      }
      byAnotherFace = byAnotherFace || next != face;
    }
  } catch (...) {
    DestroyPieces(nuplet.GetMacroTool()->GetTopologicalOperator(), pieces, edge);
    throw;
  }
  // If no face gave a result, or the list was empty, the edge is cut by the given face alone.
  if (isCut) return pieces;
  byAnotherFace = false;
  return SplitEdge(nuplet, edge, face, loop);
}

// ---- What cuts is cut itself

VyrTrackPieces SplitCuttingEdge(VyrTopRibNuplet& nuplet, VyrFace* face, VyrEdge* edge, int mode, bool cutAgain) {
  int count = 0;
  short* sides = nullptr;
  VyrEdge** const edges =
      nuplet.GetMacroTool()->GetTopologicalOperator().SplitCuttingEdge(face, edge, count, &sides, mode);
  VyrTrackPieces pieces = TakePieces(edges, sides, count);
  if (cutAgain) CutAgain(nuplet, face, edge, pieces, {.sameEdge = true, .strict = true});
  return pieces;
}

VyrTrackPieces SplitCuttingEdgeWithWorkingWire(VyrTopRibNuplet& nuplet, VyrWire* wire) {
  auto* const whole = wire && wire->GetNbCells() == 1 ? static_cast<VyrEdge*>(wire->GetCell(1)) : nullptr;
  VyrBody* const body = nuplet.GetCreationBody();
  if (!whole || !body) throw QuillonInternalError(QuillonFault::BadState);
  // The old edge is still used after the wire has been disconnected, so a reference is held on it
  // until the end.
  const VyrRef<VyrEdge> held(whole);
  nuplet.GetMacroTool()->GetTopologicalOperator().DisconnectWire(wire);
  VyrTrackPieces pieces(wire->GetNbCells());
  for (std::size_t i = 0; i < pieces.size(); ++i) pieces[i].edge = static_cast<VyrEdge*>(wire->GetCell(i + 1));
  if (pieces.size() == 1 || whole->IsDeleted()) return pieces;
  // The old edge may go now without its ends, which are those of the pieces.
  for (const short side : {1, -1}) {
    // Side 1 is the start vertex here and -1 the end vertex, unlike in FindSupportsToCutAgain,
    // where the start is asked for with -1.
    VyrVertex* const end = side == 1 ? whole->GetStartVertex() : whole->GetEndVertex();
    VyrPoint* const points = end ? end->GetPoint() : nullptr;
    if (!points) continue;
    VyrListPtrVyrPoint members;
    for (int i = 1; i <= points->GetNbPoints(); ++i) members.Append(points->GetPoint(i));
    // Asked before SetVertex puts another vertex at this end. The new vertex gets a macro point
    // with the same points, so the old edge keeps its place while the pieces keep their vertices.
    VyrPointOnEdgeCurve* const place = end->GetPointOnEdge(whole, side);
    whole->SetVertex(body->CreateVertex(body->GetFactory()->CreateMacroPoint(members)), side, place);
  }
  return pieces;
}

void MergeEdges(VyrTopRibNuplet& nuplet, VyrEdge* kept, VyrEdge* merged, int reversed) {
  nuplet.GetMacroTool()->GetTopologicalOperator().MergeEdges(kept, merged, reversed);
}

// ---- Pieces cut a second time

namespace {

// Supports of the nuplet whose tracks end on a cell of the border.
std::vector<int> FindSupportsToCutAgain(VyrTopRibNuplet& nuplet, const VyrFace* face, const VyrEdge* edge,
                                        const VyrCutAgainMode& mode) {
  std::vector<int> found;
  for (int s = 1; s <= nuplet.GetDimension(); ++s) {
    const VyrTopRibSupport* const support = nuplet.GetSupp(s);
    const bool isInside = (support->GetSolType() & (VyrTopRibSupport::kInside | VyrTopRibSupport::kConfused)) ==
                          VyrTopRibSupport::kInside;
    if (!mode.insideOnly && mode.strict && !isInside) continue;
    const VyrCell* const cell = support->GetSuppCell();
    if (!cell || cell->GetDimension() != 2 || (mode.sameFace && cell != face)) continue;
    const VyrCell* const track = nuplet.GetTrack(s);
    if (!track || track->GetDimension() != 1 || (mode.sameEdge && track != edge)) continue;
    VyrSupContact start, end;
    nuplet.GetSupContact(-1, VyrTopRibPropagationNormal, s, &start);
    nuplet.GetSupContact(1, VyrTopRibPropagationNormal, s, &end);
    if (start.GetLinkCell() || end.GetLinkCell()) found.push_back(s);
  }
  return found;
}

bool StaysWhole(VyrTopRibNuplet& nuplet, const VyrTrackPieces& parts, bool strict) {
  if (parts.size() != 1) return false;
  const VyrTrackPiece& part = parts[0];
  // In the loose mode a single part is enough; in strict mode it must lie inside or on the border.
  // Side 1 is let through for an edge that starts and ends at the same vertex, at the level asked
  // for below.
  if (!strict || part.side == -1 || part.side == 0) return true;
  return part.side == 1 && part.edge->GetStartVertex() == part.edge->GetEndVertex() &&
         VyrIsAtLevel(nuplet.GetSoftwareConfiguration(), VyrKroVersionLevel_TrackEdgeCut_DegenerateEdge);
}

}  // namespace

void CutAgain(VyrTopRibNuplet& nuplet, VyrFace* face, VyrEdge* edge, VyrTrackPieces& pieces, VyrCutAgainMode mode) {
  VyrSoftwareConfiguration* const configuration = nuplet.GetSoftwareConfiguration();
  for (const int s : FindSupportsToCutAgain(nuplet, face, edge, mode)) {
    auto* const by = static_cast<VyrFace*>(nuplet.GetSupp(s)->GetSuppCell());
    VyrLoopExtension* const extension = nuplet.GetSupp(s)->GetLoopExtension();
    VyrLoop* const loop = extension && extension->HasComplFace() ? extension->GetCreatedLoop() : nullptr;
    const bool again = VyrIsAtLevel(configuration, VyrKroVersionLevel_Rib_CutTracksAgainWithSupports);
    for (VyrTrackPiece& piece : pieces) {
      // The side may come from an earlier support in this loop: with insideOnly, a piece that one
      // support found on its border is not taken to the next.
      if (VyrIsMissing({piece.edge}) || (mode.insideOnly && piece.side != -1)) continue;
      if (!CheckCutAgain(configuration, piece.edge, by, mode.strict)) continue;
      VyrTrackPieces parts = SplitEdge(nuplet, piece.edge, by, loop, again);
      if (!StaysWhole(nuplet, parts, mode.strict)) {
        DestroyPieces(nuplet.GetMacroTool()->GetTopologicalOperator(), parts, piece.edge);
        throw QuillonInternalError(QuillonFault::NoGeometry);
      }
      // The edge may be another one than before, and its side now refers to this support's face
      // instead of the face given.
      piece.edge = parts[0].edge;
      piece.side = parts[0].side;
    }
  }
}

void CutEdgeWithFaceBorder(VyrTopRibNuplet& nuplet, VyrFace* face, VyrEdge*, VyrTrackPieces& pieces) {
  const VyrSoftwareConfiguration* const configuration = nuplet.GetSoftwareConfiguration();
  if (!VyrIsAtLevel(configuration, VyrKroVersionLevel_BlendRibbon_Hermetisation_3)) return;
  const bool looksAtAll = VyrIsAtLevel(configuration, VyrKroVersionLevel_Rib_InitVertexGapEval_Enhancement2);
  if (!looksAtAll && pieces.size() != 1) return;
  for (std::size_t i = 0; i < pieces.size();) {
    VyrTrackPieces inGap;
    // The index moves past a piece that stays, or below past the ones put in its place, so these
    // are not tested again. If piece 1 gives way to two, the loop goes on at index 3.
    if (pieces[i].side != 1 || !IsEdgeLocationInEdgeGap(nuplet, face, pieces[i].edge, inGap)) {
      ++i;
      continue;
    }
    pieces.erase(pieces.begin() + i);
    pieces.insert(pieces.begin() + i, inGap.begin(), inGap.end());
    i += inGap.size();
  }
}
