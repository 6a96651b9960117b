/*
 * Cuts the track of a nuplet by one support and classes the pieces as inside, outside or confused.
 * CutTrackWithSupport chooses the way from the dimensions of track and support: points are
 * located, edges are cut with an edge or a face, and cutting edges of the face may then split the
 * pieces further. The cells, their types and, when filled, their faces are parallel lists counted
 * from 1, so an insertion or removal in one must be repeated in the others. After each split
 * UpdateInOutInfoOfTrack sets the new types and turns to PositionVsSE where an angle has to
 * decide.
 */
#include "NupletCuts.h"

#include <limits>
#include <memory>

#include "NupletSplits.h"
#include "TopologicalBasic.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrLoop.h"
#include "VyrLoopExtension.h"
#include "VyrLyingLinks.h"
#include "VyrMathConstants.h"
#include "VyrMathVector.h"
#include "VyrPCurve.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibTool.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

namespace {

constexpr int kInside = VyrTopRibSupport::kInside, kOutside = VyrTopRibSupport::kOutside,
              kConfused = VyrTopRibSupport::kConfused;

// The located cell is appended to cutCells while solTypes is overwritten, so cutCells must come in
// empty for the two to match.
void LocatePoint(VyrTopRibNuplet& nuplet, VyrVertex* track, VyrCell* support, VyrListPtrVyrCell& cutCells,
                 VyrRawCollint& solTypes) {
  VyrListPtrVyrCell located;
  switch (support->GetDimension()) {
    case 0:
      // On a vertex support there is nothing to search: the track vertex itself is the result, and
      // inside.
      located.Append(track);
      solTypes = {kInside};
      break;
    case 1:
      nuplet.GetVertexLocationInEdge(track, static_cast<VyrEdge*>(support), located, solTypes);
      break;
    case 2:
      nuplet.GetVertexLocationInFace(track, static_cast<VyrFace*>(support), located, solTypes);
      break;
    default:
      throw QuillonInternalError(QuillonFault::WrongKind);
  }
  // A point has exactly one place on its support; none or several is an error.
  if (located.Size() != 1) throw QuillonInternalError(QuillonFault::NotLocated);
  cutCells.Append(located);
}

// The cells of a loop that the rib itself has made are cut by no end of the track.
void ReleaseCreatedLoop(VyrTopologicalOperator& op, VyrFace* face, const VyrLoop* loop,
                        const VyrListPtrVyrCell& cutCells) {
  // The first and last piece are read below, which an empty list doesn't have.
  if (!cutCells.Size()) return;
  // The two outer ends of the whole track: the start of the first piece and the end of the last.
  // Vertices between pieces are not touched.
  for (VyrVertex* const end : {static_cast<VyrEdge*>(cutCells[1])->GetStartVertex(),
                               static_cast<VyrEdge*>(cutCells[cutCells.Size()])->GetEndVertex()}) {
    VyrListPtrVyrCell supports;
    VyrTopologicalOperator::GetAllCellSupports(end, supports, 0);
    for (VyrCell* const support : supports) {
      // Faces among the supports are passed over, as are edges and vertices that the loop doesn't
      // own.
      if (support->GetDimension() > 1 || !loop->Owns(support)) continue;
      if (support->GetDimension() == 1) {
        op.UnsetCutting(face, static_cast<VyrEdge*>(support), 2, end);
      } else {
        op.UnsetCutting(face, static_cast<VyrVertex*>(support), end);
      }
    }
  }
}

void CutByFaceSupport(VyrTopRibNuplet& nuplet, int direction, int support, VyrEdge* track, VyrCurve* curve,
                      VyrFace* face, VyrListPtrVyrCell& cutCells, VyrRawCollint& solTypes, VyrListPtrVyrCell* faces,
                      unsigned char* severalFaces) {
  const VyrTopRibSupport* const supp = nuplet.GetSupp(support);
  VyrTopologicalOperator& op = nuplet.GetMacroTool()->GetTopologicalOperator();
  if (supp->IsSplitWithFaceMode()) {
    VyrLoopExtension* const extension = supp->GetLoopExtension();
    // The created loop is used only if the extension has a complementary face and neither splits
    // all loops nor is confused; otherwise the face is cut without a loop and no cutting is
    // released.
    const bool hasOwnLoop =
        extension && extension->HasComplFace() && !extension->GetSplitAllLoops() && !extension->GetSpcConfused();
    VyrLoop* const loop = hasOwnLoop ? extension->GetCreatedLoop() : nullptr;
    nuplet.CutEdgeWithFace(track, curve, face, cutCells, solTypes, loop, faces, severalFaces);
    if (loop) ReleaseCreatedLoop(op, face, loop, cutCells);
  } else {
    // Without splitting, the whole track counts as one inside piece and is merely tied to the face
    // by its curve there. The solution's own reference is preferred, and one is computed if it has
    // none.
    short orientation = 2;
    VyrPCurve* pcurve = nuplet.GetGeoNuplet()->GetReference(support - 1);
    if (!pcurve) {
      pcurve = TopologicalBasic::GetGeometryOn(nuplet.GetSoftwareConfiguration(), track, face, orientation);
    }
    op.SetCutting(face, track, pcurve);
    cutCells.Append(track);
    solTypes = {kInside};
  }
  // Cutting edges apply in both modes, so this comes after the branches, once cutCells and
  // solTypes are filled.
  CutWithCuttingEdges(nuplet, direction, face, cutCells, solTypes, faces);
}

// A solution that is a point on its edge support has one true piece on its face; what is cut off beside it is
// round-off.
void DropPiecesOfDegenerateSolution(VyrTopRibNuplet& nuplet, VyrListPtrVyrCell& cutCells, VyrRawCollint& solTypes,
                                    VyrListPtrVyrCell* faces) {
  if (!VyrIsAtLevel(nuplet.GetSoftwareConfiguration(), VyrKroVersionLevel_Parallel_DegenerateSolutionDeletion)) return;
  // Applies to two supports only, an edge without bumpers first and a face second.
  const VyrTopRibSupport* const guide = nuplet.GetDimension() == 2 ? nuplet.GetSupp(1) : nullptr;
  if (!guide || guide->GetDimension() != 1 || nuplet.GetSupp(2)->GetDimension() != 2) return;
  if (guide->GetNumberOfBumpers()) return;
  const VyrCrvParam* const start = nuplet.GetGeoNuplet()->GetEndParam(0, -1);
  const VyrCrvParam* const end = nuplet.GetGeoNuplet()->GetEndParam(0, 1);
  // A missing end parameter gives the greatest double, so the solution counts as long and nothing
  // is dropped.
  const double length =
      start && end ? std::abs(start->GetParam() - end->GetParam()) : std::numeric_limits<double>::max();
  const double resolution = nuplet.GetFactory()->GetResolution();
  if (length < 0.001 * resolution) {
    VyrKroOutput::GetOut() << "problem!! (small deltaparam)(VyrTopRibNuplet::CutTrackWithSupport)\n";
  }
  const int count = cutCells.Size();
  if (length >= resolution || (count != 2 && count != 3)) return;
  // The single inside piece is what stops the two loops below, so the list can't run empty. With
  // outside, inside, outside, position 3 goes first, then position 1, and the inside piece
  // remains.
  if (std::count(solTypes.begin(), solTypes.end(), int{kInside}) != 1) return;
  VyrKroOutput::GetOut() << "IR619794_fix_activated\n";
  // Removes one position from all parallel lists and destroys the edge; a cell that is not an edge
  // is only taken off the list.
  const auto drop = [&](int position) {
    if (cutCells[position]->GetDimension() == 1) {
      nuplet.GetMacroTool()->GetTopologicalOperator().DestroyEdge(static_cast<VyrEdge*>(cutCells[position]));
    }
    cutCells.RemovePosition(position);
    solTypes.RemovePosition(position);
    if (faces) faces->RemovePosition(position);
  };
  while (solTypes[solTypes.Size()] == kOutside) drop(solTypes.Size());
  while (solTypes[1] == kOutside) drop(1);
  if (cutCells.Size() == 1) solTypes[1] = kInside;
}

}  // namespace

// Direction must be 1 or -1. The solution counts tracks from 0 and the nuplet from 1, hence
// support - 1 below. A missing cell or track returns with the output lists as they came.
void CutTrackWithSupport(VyrTopRibNuplet& nuplet, int direction, int support, VyrListPtrVyrCell& cutCells,
                         VyrRawCollint& solTypes, VyrListPtrVyrCell* faces, unsigned char* severalFaces) {
  if (direction != 1 && direction != -1) throw QuillonInternalError(QuillonFault::BadDirection);
  VyrTopRibGeoNuplet* const solution = nuplet.ReadGeoNuplet();
  if (!solution) throw QuillonInternalError(QuillonFault::NoSolution);
  VyrTopRibSupport* const supp = nuplet.GetSupp(support);
  VyrCell* const cell = supp->GetSuppCell();
  VyrCell* const track = nuplet.GetTrack(support);
  if (VyrIsMissing({cell, track})) return;
  const int dimension = solution->GetTrackDimension(support - 1);
  if (track->GetDimension() != dimension) throw QuillonInternalError(QuillonFault::WrongKind);
  // Both end vertices are cleared before the cut, because those of an earlier cut would no longer
  // fit the new pieces.
  nuplet.AddEndVertex(-1, nullptr, support);
  nuplet.AddEndVertex(1, nullptr, support);
  if (dimension == 0) return LocatePoint(nuplet, static_cast<VyrVertex*>(track), cell, cutCells, solTypes);

  auto* const edge = static_cast<VyrEdge*>(track);
  auto* const curve = static_cast<VyrCurve*>(solution->GetTrack(support - 1));
  if (VyrIsMissing({curve})) return;
  if (cell->GetDimension() == 2) {
    CutByFaceSupport(nuplet, direction, support, edge, curve, static_cast<VyrFace*>(cell), cutCells, solTypes, faces,
                     severalFaces);
    // The degenerate case has its face as second support, so other supports need no look.
    if (support == 2) DropPiecesOfDegenerateSolution(nuplet, cutCells, solTypes, faces);
  } else if (cell->GetDimension() == 1) {
    nuplet.CutEdgeWithEdge(edge, static_cast<VyrEdge*>(cell), direction, supp, cutCells, solTypes);
    // Below this level an edge support is cut by the edge alone. From it on, bumpers that are
    // faces add their cutting edges to the pieces already found.
    if (!VyrIsAtLevel(nuplet.GetSoftwareConfiguration(), VyrKroVersionLevel_Fillet_R17SP4)) return;
    for (int i = 1; i <= supp->GetNumberOfBumpers(); ++i) {
      VyrCell* const bumper = supp->GetBumper(i);
      if (!bumper || bumper->GetDimension() != 2) continue;
      CutWithCuttingEdges(nuplet, direction, static_cast<VyrFace*>(bumper), cutCells, solTypes, faces);
    }
  } else {
    throw QuillonInternalError(QuillonFault::WrongKind);
  }
}

// ---- Cutting edges

namespace {

VyrTrackPieces SplitByCuttingEdge(VyrTopRibNuplet& nuplet, VyrFace* face, VyrEdge* cutting, VyrEdge* edge) {
  VyrTopologicalOperator& op = nuplet.GetMacroTool()->GetTopologicalOperator();
  int places = 0;
  VyrVertex** vertices = nullptr;
  op.IntersectCuttingEdges(face, cutting, edge, places, &vertices, 1, 1);
  // Those that end no piece are wanted as long as the run.
  for (int i = 0; i < places; ++i) nuplet.GetFactory()->GiveUp(vertices[i]);
  // Just the array is freed here; the vertices in it were handed to the factory above.
  std::free(vertices);
  return SplitCuttingEdge(nuplet, face, edge, 1, false);
}

// Each piece is cut alone by the edges of its own face.
void CutOnSeveralFaces(VyrTopRibNuplet& nuplet, int direction, VyrListPtrVyrCell& cutCells, VyrRawCollint& solTypes,
                       VyrListPtrVyrCell& faces) {
  // No step in the loop head: the body moves on by the number of pieces made, so a new piece is
  // not cut again in this pass.
  for (int i = 1; i <= cutCells.Size();) {
    if (!(solTypes[i] & (kInside | kConfused))) {
      ++i;
      continue;
    }
    VyrListPtrVyrCell pieces{cutCells[i]};
    VyrRawCollint types{solTypes[i]};
    VyrCell* const face = faces[i];
    // Passing nullptr for the faces makes the call take the single-face way instead of coming back
    // here.
    CutWithCuttingEdges(nuplet, direction, static_cast<VyrFace*>(face), pieces, types, nullptr);
    cutCells[i] = pieces[1];
    solTypes[i] = types[1];
    for (int k = 2; k <= pieces.Size(); ++k) {
      // The first piece takes the old position and the others follow it: three pieces at i = 2
      // fill 2, 3 and 4, and the loop goes on at 5. Each inherits the face of the piece it came
      // from.
      cutCells.Insert(i + k - 1, pieces[k]);
      solTypes.Insert(i + k - 1, types[k]);
      faces.Insert(i + k - 1, face);
    }
    i += pieces.Size();
  }
}

}  // namespace

void CutWithCuttingEdges(VyrTopRibNuplet& nuplet, int direction, VyrFace* face, VyrListPtrVyrCell& cutCells,
                         VyrRawCollint& solTypes, VyrListPtrVyrCell* faces) {
  // A filled list of faces means that pieces may lie on different faces, so the face argument is
  // not used then.
  if (faces && faces->Size()) return CutOnSeveralFaces(nuplet, direction, cutCells, solTypes, *faces);
  if (VyrIsMissing({face})) return;
  const VyrTopRibTool* const tool = nuplet.GetTool();
  short sense = 1;
  face->GetSurface(&sense);
  // What was inside at first is cut by every cutting edge, whatever an earlier one has made of it.
  VyrRawCollint first(solTypes);
  for (int c = 1; c <= tool->GetNbCuttingEdges(face); ++c) {
    // Starts at 2, which UpdateInOutInfoOfTrack takes as no side known and answers with the old
    // type.
    short side = 2;
    unsigned char byAngle = 0;
    VyrEdge* const cutting = tool->GetCuttingEdge(face, c, &side, &byAngle);
    for (int p = 1; p <= cutCells.Size();) {
      VyrCell* const cell = cutCells[p];
      if (!(first[p] & (kInside | kConfused)) || !cell || cell->GetDimension() != 1) {
        ++p;
        continue;
      }
      const VyrTrackPieces pieces = SplitByCuttingEdge(nuplet, face, cutting, static_cast<VyrEdge*>(cell));
      const int oldType = solTypes[p];
      // This loop also advances p past the new pieces. From p = 1 with three pieces it ends at 4,
      // and the next loop reaches 1, 2 and 3 through p - pieces.size() + k.
      for (std::size_t k = 0; k < pieces.size(); ++k, ++p) {
        if (k > 0) {
          cutCells.Insert(p, nullptr);
          solTypes.Insert(p, oldType);
          // The copied first type keeps each new piece open to the later cutting edges, as its
          // parent was.
          first.Insert(p, first[p - 1]);
        }
        cutCells[p] = pieces[k].edge;
      }
      for (std::size_t k = 0; k < pieces.size(); ++k) {
        // Pieces know their side on the surface, cutting edges theirs on the face.
        const short onFace = std::abs(pieces[k].side) == 1 ? pieces[k].side * sense : pieces[k].side;
        // Each piece is judged from the type before the split, so the verdict on one doesn't leak
        // into the next.
        solTypes[p - pieces.size() + k] =
            UpdateInOutInfoOfTrack(nuplet, oldType, onFace, side, byAngle, direction, face, pieces[k].edge, cutting);
      }
    }
  }
}

// A piece side of 1 or -1 decides alone: side 1 against cutting side -1 is inside, against 1 or 0
// outside. Side 0 keeps the old type, with kConfused added if the cutting side is 0 or the angle
// is asked for. Other values leave the decision to PositionVsSE, if byAngle allows it.
int UpdateInOutInfoOfTrack(VyrTopRibNuplet& nuplet, int oldType, short pieceSide, short cuttingSide, bool byAngle,
                           int direction, VyrFace* face, VyrEdge* piece, VyrEdge* cuttingEdge) {
  if (cuttingSide < -1 || cuttingSide > 1) return oldType;
  if (pieceSide == -1 || pieceSide == 1) return cuttingSide == -pieceSide ? kInside : kOutside;
  if (pieceSide == 0) return cuttingSide != 0 && !byAngle ? oldType : oldType | kConfused;
  int type = oldType;
  // The result can be ignored: on failure type still holds the old value.
  if (byAngle) PositionVsSE(nuplet, direction, face, piece, cuttingEdge, cuttingSide, type);
  return type;
}

namespace {

// The vertex lies on the edge or on one of its ends, by itself or by a vertex that was put on it.
bool IsLinkedTo(VyrVertex* vertex, const VyrEdge* edge) {
  // The list starts with the vertex itself and is extended by the guests lying on it; supports of
  // all these points are gathered before the comparison.
  VyrListPtrVyrCell places{vertex}, supports;
  if (vertex->HasLyingLinks()) vertex->GetLyingLinks().GetGuests(places);
  for (const VyrCell* const place : places) {
    if (place->GetDimension() == 0) VyrTopologicalOperator::GetAllCellSupports(place, supports, 0);
  }
  return supports.Locate(const_cast<VyrEdge*>(edge)) || supports.Locate(edge->GetStartVertex()) ||
         supports.Locate(edge->GetEndVertex());
}

}  // namespace

// Decides by the angle at which the piece leaves the cutting edge. Returns false and leaves
// solType alone when the angle can't be found or says nothing.
bool PositionVsSE(VyrTopRibNuplet& nuplet, int direction, VyrFace* face, VyrEdge* piece, VyrEdge* cuttingEdge,
                  short cuttingSide, int& solType) {
  if (VyrIsMissing({face, piece, cuttingEdge})) return false;
  if (cuttingSide != 1 && cuttingSide != -1) return false;
  // A product of 1 looks at the start vertex of the piece, otherwise the end vertex is taken.
  const int end = direction * nuplet.GetOrientation() == 1 ? 1 : -1;
  VyrVertex* const vertex = end == 1 ? piece->GetStartVertex() : piece->GetEndVertex();
  if (VyrIsMissing({vertex}) || !IsLinkedTo(vertex, cuttingEdge)) return false;

  // The turn from the cutting edge to the piece, seen from above the face.
  VyrCrvParam onPiece, onCutting, onFace;
  VyrMathVector leaving, along, normal;
  VyrPCurve* pcurve = nullptr;
  if (!vertex->GetParamOnEdge(piece, onPiece, end) || !piece->GetTangent(onPiece, leaving)) return false;
  // If the vertex has no parameter on the cutting edge, its point is looked up on the edge's curve
  // instead.
  if (!vertex->GetParamOnEdge(cuttingEdge, onCutting) &&
      !cuttingEdge->GetCurve()->GetParam(vertex->GetMathPoint(), onCutting)) {
    return false;
  }
  if (!cuttingEdge->GetTangent(onCutting, along)) return false;
  TopologicalBasic::GetGeometryOn(nuplet.GetSoftwareConfiguration(), vertex, piece, face, onFace, pcurve);
  if (VyrIsMissing({pcurve}) || !face->EvalNormal(pcurve->EvalSurParam(onFace), normal)) return false;
  // At an end vertex the tangent runs into the vertex; multiplying by end, then -1, makes it point
  // along the piece away from it.
  const double turn = along.GetAngleTo(leaving * end, normal);
  const double tolerance = face->GetTolerance().GetAngularTolerance();
  // Near 0 or pi the piece runs along the cutting edge, and round-off would choose the side.
  if (std::abs(std::sin(turn)) <= tolerance) return false;
  // The comparison takes the angle as running from 0 to 2 pi. A turn of pi/2 with cutting side 1
  // is inside, with -1 outside; 3 pi/2 with -1 is inside again.
  solType = (turn < VyrPI) == (cuttingSide == 1) ? kInside : kOutside;
  return true;
}
