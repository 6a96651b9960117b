// Faces of the support are cut along the skin's border, and the scar is cleaned.

#include "BoundingOfDomain.h"
#include "CommonEdges.h"
#include "FaceBorders.h"
#include "FaceChecks.h"
#include "RibDebugDisplay.h"
#include "SaveForDebug.h"
#include "SewingChecks.h"
#include "SewingTrace.h"
#include "SplitFaceAndSort.h"
#include "TopologicalBasic.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeConvexitySplitter.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrRibTopOp.h"
#include "VyrSewing.h"
#include "VyrSewingCompl.h"
#include "VyrShell.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopRibObject.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

namespace {
constexpr double kConvexityAngle = 0.0087266463;  // half a degree

// Only while debugging: tells of vertices that cut an edge as seen from one of its faces alone.
void CheckCuttings(VyrSoftwareConfiguration* configuration, const VyrFaceSplit& split) {
  VyrKroActivateDebug* const debug = GetTopRibDebug(kSewingDebug);
  if (!split.shell || (!debug && !VyrTopRibObject::GetCheckOption())) return;
  CheckInsideShellCutting(split.body, configuration, split.shell, split.face, debug);
}

}  // namespace

// Splits one face of the support, or a complementary face when an initial face is given, and sorts
// its pieces into kept and removed. The sides are worked out first, then the split runs, then
// pieces without a clear side are decided, and the journal comes last.
void VyrSewing::SplitFace(VyrFace* face, VyrListPtrVyrFace& kept, VyrListPtrVyrFace& removed, VyrFace* initialFace) {
  // Holds the face during the split, as it is still named in the journal afterwards.
  const VyrRef<VyrFace> held(face);
  // The move comes first, because the side of the face is then asked against the support. The
  // entry is 0 for an ordinary face and at least 1 for a complementary one.
  const int entry = initialFace && complementDomain_ ? MoveIntoSupport(face, initialFace) : 0;
  const bool hasCuts = entry || cuttingEdges_.Find(face);
  Cuts cuts = GetCuts(face, entry, GetSideFaceVsShell(supportDomain_, face));
  cuttingEdges_.Remove(face);
  // Asked before the split, while the cuttings of the face can still be read. It matters only for
  // a face without cutting edges of its own.
  const bool isCovered = !hasCuts && IsCovered(face);
  if (hasCuts && IsSewingTraced()) {
    SaveForDebug("Sewing_SplitFace", {face});
    SaveForDebug("SewingSplitFaceCuttingEdges", cuts.edges);
    SaveForDebug("SewingSplitFaceSplittingEdges", splitting_.edges);
  }

  VyrFaceSplit split{finalBody_, GetSupportShell(), 1, face};
  // Without cutting edges both pointers keep their defaults, so the split gets no sides to sort
  // by.
  if (hasCuts) split.cuttingEdges = &cuts.edges, split.edgeSides = &cuts.sides;
  split.facesToRemove = facesToRemove_ ? &*facesToRemove_ : nullptr;
  split.forceRemoveCheck = modes_.removesIdenticalFaces;
  VyrSortedPieces pieces;
  // Stands in when there is no journal, so that the split has one to write to; nobody reads it.
  const auto unread = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(configuration_));
  CheckCuttings(configuration_, split);
  SplitFaceAndSort(configuration_, split, journal_ ? journal_ : unread.get(), edgesJournal_, pieces);
  if (entry) {
    // Only now: the edges that both share had to be cut for it, too.
    KeepInWorkDomain({initialFace});
    RemoveFromSupport({initialFace});
    removedFaces_.Append(initialFace);
  }
  sorted_.undecided.Append(pieces.untouched);
  if (!pieces.kept.Size() && !pieces.removed.Size()) {
    const int count = pieces.undecided.Size();
    if (isCovered && count == 2) {
      // Nothing was sorted and a covered face fell into two pieces, so both are removed. As the
      // other list is empty, the swap also leaves nothing undecided.
      std::swap(pieces.removed, pieces.undecided);
    } else if (modes_.keepsFreeFaces && count == 1) {
      // A single undecided piece is removed when its surface is among _G1FreeSurfaces and kept
      // otherwise.
      std::swap(_G1FreeSurfaces.Locate(pieces.undecided[1]->GetSurface()) ? pieces.removed : pieces.kept,
                pieces.undecided);
    }
  }
  if (VyrFatEdgeFixed(configuration_, 1)) scar_.TakePieces(pieces.newEdges, finalBody_);
  if (VyrIsAtLevel(configuration_, VyrKroVersionLevel_TopRibSewing_ErrorInCaseOfAmbiguousFace)) {
    sorted_.kept.Append(pieces.kept);
  }
  if (entry) {
    // For a complementary face, undecided pieces count as kept. What happens to the face is
    // journaled later, by SplitExtendedFace or ExtendInitialFace.
    pieces.kept.Append(pieces.undecided);
  } else {
    Journal(VyrKroJournal::Modification, {face}, pieces.kept);
    Journal(VyrKroJournal::Modification, {face}, pieces.undecided);
    // The removed pieces are reported only when nothing else is left of the face, so that the
    // journal still leads from the face to something.
    if (!pieces.kept.Size() && !pieces.undecided.Size()) Journal(VyrKroJournal::Modification, {face}, pieces.removed);
  }
  if (VyrIsAtLevel(configuration_, VyrKroVersionLevel_Rib_ValidRecursiveCompletion)) {
    // For a complementary face the removed pieces are looked at, because these are the ones that
    // SplitExtendedFace puts to use.
    for (VyrFace* const piece : entry ? pieces.removed : pieces.kept) {
      if (CheckFace(finalBody_, piece, nullptr)) sorted_.faulty.Append(piece);
    }
  }
  kept.Append(pieces.kept);
  removed.Append(pieces.removed);
}

// The complementary face comes beside the initial one, turned round. Answers its entry.
int VyrSewing::MoveIntoSupport(VyrFace* complementaryFace, VyrFace* initialFace) {
  TraceSewing("Mode complementaire actif");
  const short side = GetSideFaceVsShell(supportDomain_, initialFace);
  // Works as a stack read at its top: the callers of SplitFace take the last side for the entry
  // they are working on.
  complementSides_.Append(side);
  complementDomain_->RemoveCell(complementaryFace);
  // The opposite side to that of the initial face: 1 becomes -1.
  AddToSupport({complementaryFace}, -side);
  const int entry = complement_ ? complement_->LocateComplementaryFace(complementaryFace) : 0;
  if (!entry) throw QuillonInternalError(QuillonFault::BadState);
  return entry;
}

// Each edge with the side on which the piece to keep lies, 2 when it does not tell.
VyrSewing::Cuts VyrSewing::GetCuts(VyrFace* face, int entry, short faceSide) {
  Cuts cuts;
  // A complementary face has its edges and sides in the record; any other face has its edges in
  // cuttingEdges_.
  const VyrListPtrVyrEdge* const edges = entry ? complement_->GetCuttingEdges(entry) : cuttingEdges_.Find(face);
  for (int i = 1; edges && i <= edges->Size(); ++i) {
    VyrEdge* const edge = (*edges)[i];
    int side = entry ? (*complement_->GetRefSides(entry))[i] : 2;
    const int additional = entry ? 0 : splitting_.edges.Locate(edge);
    // A position of 0 means that the edge is not a splitting edge, and one beyond the list that no
    // side was given. In both cases the side is worked out below.
    if (additional && additional <= splitting_.sides.Size()) {
      side = splitting_.sides[additional];
      if (side == 2) continue;  // it cuts complementary faces only
    }
    if (side == 2) {
      // The product of three signs: an edge on side -1 of the skin, a face on side -1 and a sewing
      // sign of 1 give 1. Turning one of them round turns the result round.
      side = TopologicalBasic::GetSideEdgeVsShell(finalBody_, domainToSew_, edge) * faceSide * sewingSign_;
    } else if (!entry) {
      // Given sides refer to the shell and are turned to the face here: 1 on a face of side -1
      // becomes -1. Sides from the record are taken as they are.
      side *= faceSide;
    }
    cuts.edges.Append(edge);
    // A product that is neither 1 nor -1, such as 0, tells nothing and becomes 2.
    cuts.sides.Append(side == 1 || side == -1 ? side : 2);
  }
  return cuts;
}

// True when each edge that the face is cut by is among those known for covered faces. Cells of
// other dimensions do not count, and a face without cuttings is covered, too, as long as there is
// such a list.
bool VyrSewing::IsCovered(VyrFace* face) {
  if (!splittingEdgesOnCoveredFaces_) return false;
  VyrListPtrVyrCell cells;
  op_->DumpCutting(face, cells);
  return std::all_of(cells.begin(), cells.end(), [&](VyrCell* cell) {
    return cell->GetDimension() != 1 || splittingEdgesOnCoveredFaces_->Locate(static_cast<VyrEdge*>(cell));
  });
}

// ---- Complementary faces

void VyrSewing::SplitComplementaryFaces() {
  // Takes the entries one by one: split the complementary face, then either join it to its initial
  // face or keep its pieces beside it. An entry is emptied when it is done.
  const int count = complement_ ? complement_->GetNbCompl() : 0;
  if (!count) return;
  if (ribTopOp_ && ribTopOp_->GetAsBlendTopOp() &&
      VyrIsAtLevel(configuration_, VyrKroVersionLevel_Sewing_R31GA_SimplifForClosure)) {
    // Stops at the first entry that meets the condition, since the setting holds for the whole
    // seam.
    for (int k = 1; k <= count && !seam_.IsOnlyExtensions(); ++k) {
      if (complement_->GetNbComplFacesInLoopExtension(k) >= 2 &&
          MeetsItselfOnSeam(finalBody_, GetSupportShell(), complement_->GetInitialFace(k))) {
        seam_.SetOnlyExtensions();
      }
    }
  }
  VyrListPtrVyrFace discarded;
  for (int k = 1; k <= count; ++k) {
    VyrFace *const face = complement_->GetComplementaryFace(k), *const initialFace = complement_->GetInitialFace(k);
    const bool isVolume = supportDomain_->GetBoundedCell(finalBody_) != nullptr;
    // An entry is passed over when its initial face is gone. If the support bounds no cell, it is
    // also passed over when that face is no longer in the support.
    if (VyrIsMissing({initialFace}) || (!isVolume && !supportDomain_->GetPosition(initialFace))) continue;
    const VyrListPtrVyrEdge* const edges = cuttingEdges_.Find(initialFace);
    // The initial face has cuttings that the complementary face needs as well. With false, only
    // the vertices are set on it and the initial face keeps its own edges.
    if (edges && complement_->GetIniComplLink(k)) ReportCutting(initialFace, face, VyrListPtrVyrEdge(*edges), false);
    VyrListPtrVyrFace kept, removed;
    SplitFace(face, kept, removed, initialFace);
    // Below two faces in the loop extension, the kept pieces belong to the initial face. From two
    // on, it is the removed pieces that stay, and the kept ones are discarded.
    if (complement_->GetNbComplFacesInLoopExtension(k) < 2) {
      // AddComplementaryPieces puts the face or its successor back if it is to be split.
      facesToSplit_.Remove(initialFace);
      discarded.Append(kept);
      const bool isReplaced = AddComplementaryPieces(kept, k);
      (isReplaced ? sorted_.toRemove : discarded).Append(removed);
    } else {
      SplitExtendedFace(k, removed);
      discarded.Append(kept);
    }
    // From here on LocateComplementaryFace no longer finds this face.
    complement_->SetComplementaryFace(k, nullptr);
  }
  RemoveFromSupport(discarded);
  discardedComplementaryFaces_.Append(discarded);
}

// The pieces stay beside the initial face, which comes back.
void VyrSewing::SplitExtendedFace(int entry, VyrListPtrVyrFace& pieces) {
  VyrFace* const initialFace = complement_->GetInitialFace(entry);
  // The side that the initial face had before MoveIntoSupport, appended during the split just
  // before.
  const int side = complementSides_[complementSides_.Size()];
  aside_.AddGrown(initialFace, side);
  for (VyrFace* const piece : pieces) {
    aside_.AddPiece(piece, side);
    if (!journal_) continue;
    if (seam_.IsOnlyExtensions()) {
      GetCommonEdgesBetweenListOfFaces(supportDomain_, finalBody_, {piece}, {initialFace}, seam_.GetExtensionEdges());
    }
    const bool isLinked = complement_->GetIniComplLink(entry);
    const bool knowsFirsts =
        VyrIsAtLevel(configuration_, VyrKroVersionLevel_Rib_Relim_ClosedSurfaceLoopExtensionJournal);
    const bool keepsCurves = !ribTopOp_ || !ribTopOp_->GetReplaceECrvOnFrontier();
    VyrListPtrVyrGeometry origins{initialFace};
    // From this level on, the piece is traced back to the first origins of the initial face. Only
    // for a linked entry whose curves are kept does the initial face itself stay the origin.
    if (knowsFirsts && !(isLinked && keepsCurves)) {
      origins.RemoveAll();
      journal_->FindFirsts(initialFace, origins);
    }
    const bool isChange = knowsFirsts || isLinked;
    // Below the level, an entry without a link yields a creation; in the other cases the piece is
    // a modification of its origins.
    journal_->Report(isChange ? VyrKroJournal::Modification : VyrKroJournal::Creation, origins, {piece});
  }
  // SplitFace had taken the initial face out of the support; here it returns with its old side.
  AddToSupport({initialFace}, static_cast<short>(side));
  TakeFromWorkDomain(initialFace);
}

// ---- Cutting edges

void VyrSewing::AddCuttingEdgeOf(VyrEdge* edge, VyrFace* face, bool onlyOnce) {
  if (VyrIsMissing({face})) return;
  // The access makes an empty list for a face that has none yet.
  VyrListPtrVyrEdge& edges = cuttingEdges_[face];
  if (!onlyOnce || !edges.Locate(edge)) edges.Append(edge);
}

void VyrSewing::AddCuttingEdge(VyrEdge* edge) {
  // An edge that is already listed has its faces noted, so nothing is done twice.
  // ExtendInitialFace can therefore pass whole loops.
  if (!splitting_.edges.AppendIfAbsent(edge)) return;
  heldEdges_.emplace_back(edge);
  VyrListPtrVyrCell supports;
  VyrTopologicalOperator::GetAllCellSupports(edge, supports);
  for (VyrCell* const support : supports) {
    if (support->GetDimension() == 2) {
      // Unlike in AddFacesCutBy, the face need not lie in the support domain. True keeps the edge
      // from being listed twice for one face.
      AddCuttingEdgeOf(edge, static_cast<VyrFace*>(support), true);
    } else if (support->GetDimension() == 1) {
      for (VyrFace* const face : GetSupportFacesOf(static_cast<VyrEdge*>(support))) AddCuttingEdgeOf(edge, face, true);
    }
  }
}

// Moves the cuttings of a face over to the one that replaces it.
void VyrSewing::ReportCutting(VyrFace* initialFace, VyrFace* targetFace, const VyrListPtrVyrEdge& cuttingEdges,
                              bool transferEdges) {
  TraceSewing("Face ini avec des coupantes a reporter ", initialFace);
  VyrListPtrVyrEdge chain(cuttingEdges);
  BoundingOfDomain border(nullptr);
  // The bounding of the chain gives its open ends: for edges from a to b and from b to c, these
  // are a and c.
  border.Run(&chain);
  VyrListPtrVyrCell ends;
  border.GetCells(ends);
  if (chain.Size() >= 2) {
    for (VyrEdge* const edge : chain) {
      VyrCell* const support = op_->GetCellSupport(edge, initialFace);
      // An edge along a border is set as a whole by ReportStretch. When that fails, both its
      // vertices join the ends and are set one by one below, inner ones of the chain included.
      if (!support || ReportStretch(edge, initialFace, targetFace)) continue;
      for (VyrVertex* const end : {edge->GetStartVertex(), edge->GetEndVertex()}) ends.AppendIfAbsent(end);
    }
  }
  for (VyrCell* const end : ends) {
    if (!end) throw QuillonInternalError(QuillonFault::BadState);
    auto* const vertex = static_cast<VyrVertex*>(end);
    VyrCell* const support = op_->GetCellSupport(vertex, initialFace);
    if (!support) continue;
    TraceSewing("vertex pose sur = ", support);
    // A vertex on an edge is set with its point on the curve, one on another vertex without a
    // point. One that lies inside the face needs nothing here.
    if (support->GetDimension() == 1) {
      auto* const edge = static_cast<VyrEdge*>(support);
      op_->SetCutting(targetFace, edge, 2, vertex, TopologicalBasic::GetGeometryOn(vertex, edge));
    } else if (support->GetDimension() == 0) {
      op_->SetCutting(targetFace, static_cast<VyrVertex*>(support), vertex);
    }
  }
  // Up to here only cells on the border were set on the target. The edges themselves change over
  // only when the target replaces the initial face.
  if (!transferEdges) return;
  for (VyrEdge* const edge : chain) {
    // An edge that bounds the initial face does not lie in it as a cutting, so it is handed over
    // by the boolean operator instead.
    if (edge->IsBounding(initialFace)) {
      VyrTopData data(configuration_);
      VyrTopBooleanOperator(finalBody_->GetFactory(), &data, finalBody_)
          .TransferConfusedIEFromFace(edge, initialFace, targetFace);
      continue;
    }
    VyrListPtrVyrCell supports;
    VyrTopologicalOperator::GetAllCellSupports(edge, supports, 1);
    if (!supports.Locate(initialFace)) continue;
    short orientation = 1;
    op_->SetCutting(targetFace, edge, TopologicalBasic::GetGeometryOn(configuration_, edge, initialFace, orientation));
    // Unset last, as the geometry of the edge on the initial face is read for the line before.
    op_->UnsetCutting(initialFace, edge);
  }
  // The entry of the initial face is left alone; ExtendInitialFace removes it after this call.
  cuttingEdges_[targetFace] = chain;
}

bool VyrSewing::ReportStretch(VyrEdge* edge, VyrFace* initialFace, VyrFace* targetFace) {
  // The caller has made sure that the edge has a support on the initial face; it is not tested
  // again here.
  VyrCell* const support = op_->GetCellSupport(edge, initialFace);
  if (support->GetDimension() != 1 || !support->IsBounding(initialFace)) return false;
  auto* const border = static_cast<VyrEdge*>(support);
  VyrCell* supports[2];
  VyrPointOnEdgeCurve* points[2];
  VyrVertex* const ends[] = {edge->GetStartVertex(), edge->GetEndVertex()};
  for (const int i : {0, 1}) {
    supports[i] = op_->GetCellSupport(ends[i], initialFace);
    points[i] = supports[i] == border ? TopologicalBasic::GetGeometryOn(ends[i], border) : nullptr;
    // Each end must lie on the same border edge or on a vertex that bounds it. Otherwise nothing
    // has been set yet, and the caller falls back on single vertices.
    if (!supports[i] || (supports[i] != border && !supports[i]->IsBounding(border))) return false;
  }
  // An end inside the border edge comes with its point, an end on a vertex with null: a start
  // inside and an end on the last vertex give a point and null.
  op_->SetCutting(nullptr, targetFace, border, border->GetSideInFace(targetFace), edge, supports[0], supports[1],
                  points[0], points[1]);
  return true;
}

// Splits edges where their convexity changes and takes the split ones out of both lists of the
// caller, so that they are not handed on for simplification.
void VyrSewing::SplitEdgesForConvexityChange(VyrCellHashTable* cellsToSimplify, VyrListPtrVyrEdge& edges) {
  if (VyrIsMissing({cellsToSimplify, finalBody_})) return;
  const bool takesGivenOnly = VyrIsAtLevel(configuration_, VyrKroVersionLevel_Fillet_R19SP2);
  VyrListPtrVyrEdge candidates;
  for (VyrCell* const cell : *cellsToSimplify) {
    // Below this level, the edges among the cells to simplify are candidates, too; from it on only
    // the given edges are.
    if (!takesGivenOnly && cell->GetDimension() == 1) candidates.Append(static_cast<VyrEdge*>(cell));
  }
  candidates.Append(edges);
  // An edge may come from both sources and must be handed to the splitter once.
  candidates.RemoveDuplicates();
  if (!candidates.Size()) return;
  VyrTopData data(configuration_, edgesJournal_);
  const std::unique_ptr<VyrEdgeConvexitySplitter> splitter(
      VyrCreateEdgeConvexitySplitter(finalBody_->GetFactory(), &data, finalBody_, kConvexityAngle));
  splitter->SetFreezeMode(0);
  splitter->SetEdges(candidates);
  splitter->Run();
  VyrListPtrVyrEdge split;
  splitter->GetSplitEdges(split);
  // The results are copied to a list first, so the loop does not walk a container from which it
  // removes.
  for (VyrEdge* const edge : split) {
    cellsToSimplify->Remove(edge);
    edges.Remove(edge);
  }
}
