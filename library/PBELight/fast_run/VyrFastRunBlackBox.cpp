/*
 * Rebuilds the domains and faces that neither the old result nor the new input can supply whole,
 * and brings the journal into line with them. RebuildMixedDomain works its way down from domain to
 * shell, where RebuildFace cuts a face anew from borders of the new input and valid edges of the
 * old run, and AddOtherFaces adds what else the old result has nearby. All of it reads the
 * components, tables and partitions of the context, which must be complete before. An empty list
 * means failure and is passed up.
 */
#include "VyrFastRunBlackBox.h"

#include "EdgeSpan.h"
#include "VyrAllDomainsOf.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrContextForFastRunBoxSolutionExt.h"
#include "VyrDomainsOf.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeManagerForFastRun.h"
#include "VyrFace.h"
#include "VyrFaceArrangement.h"
#include "VyrFaceLocator.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrLoop.h"
#include "VyrPAD.h"
#include "VyrPCurve.h"
#include "VyrPartitionTableForFastRun.h"
#include "VyrShell.h"
#include "VyrSuperJournalForFastRun.h"
#include "VyrSurface.h"
#include "VyrTopData.h"
#include "VyrTopologiesSetForFastRun.h"

const VyrListPtrVyrTopology* VyrFastRunBlackBox::GetOldResultImage(const VyrTopology* oldInput) const {
  // Null in, null out, and null as well before ComputeJ has built the journal.
  return oldInput && context_.superJournal_ ? context_.superJournal_->LocateItem(oldInput) : nullptr;
}

// ---- Domains

VyrListPtrVyrTopology VyrFastRunBlackBox::RebuildMixedDomain(VyrTopology* newInput, int kind, VyrBody* result,
                                                             VyrKroJournalList* fastJournal) {
  // Replaces each part of the domain by what its partition asks for, then puts the replacements
  // together again. It calls itself with the next lower kind until it reaches the faces of a
  // shell.
  const VyrTopologiesSetForFastRun parts(newInput, kind);
  VyrTopologiesSetForFastRun build(kind);
  for (int i = 0; i < parts.Size(); ++i) {
    VyrTopology* const part = parts.GetTopology(i);
    const int partition = context_.classification_->GetPartition(part);
    VyrListPtrVyrTopology found;
    if (partition == VyrPartitionUnchanged || partition == VyrPartitionFromNewInput) {
      found.Append(part);
    } else if (partition == VyrPartitionFromOldResult) {
      // AddOtherFaces brings in these faces, since their images count as wanted there.
      if (kind == VyrKindShell) continue;  // comes with its neighbours
      if (const VyrListPtrVyrTopology* const images = GetOldResultImage(part)) found = *images;
    } else if (kind == VyrKindShell) {
      auto* const face = static_cast<VyrFace*>(part);
      const VyrListPtrVyrFace faces = RebuildFace(face, result);
      // The report is made per face, while it is still known which new faces replace it.
      ReportFace(fastJournal, face, faces);
      for (VyrFace* made : faces) found.Append(made);
    } else if (kind > VyrKindShell) {
      // Mixed parts below the shell are not handled: they leave the list empty and the domain
      // fails.
      found = RebuildMixedDomain(part, kind - 1, result, fastJournal);
    }
    // One part without replacement would leave a gap, so the whole domain is given up.
    if (found.Size() == 0) return {};
    // The replacements keep the state that the part had in its domain.
    for (VyrTopology* topology : found) build.Insert(topology, parts.GetState(i));
  }
  if (kind != VyrKindShell) {
    VyrTopData data(context_.GetSoftwareConfiguration());
    // Odd kinds are domains and have a location to pass on. Even kinds are cells, for which 1 is
    // used.
    const auto* const domain = kind % 2 == 1 ? static_cast<const VyrDomain*>(newInput) : nullptr;
    return build.CreateDomainsInBody(result, domain ? domain->GetLocation() : 1, &data);
  }
  AddOtherFaces(parts, build);
  VyrShell* const shell = result->CreateShell(static_cast<const VyrDomain*>(newInput)->GetLocation());
  for (int i = 0; i < build.Size(); ++i) {
    shell->AddCell(static_cast<VyrCell*>(build.GetTopology(i)), static_cast<short>(build.GetState(i)));
  }
  VyrListPtrVyrTopology made;
  made.Append(shell);
  return made;
}

// Completes a shell with faces of the old result: those that the old run created or took from
// other inputs, and the images of parts that are kept from the old result.
void VyrFastRunBlackBox::AddOtherFaces(const VyrTopologiesSetForFastRun& parts,
                                       VyrTopologiesSetForFastRun& build) const {
  // What the changed input has given to the old result; of that only some is wanted.
  VyrKroHashTable given, wanted, near;
  for (VyrFace* face : VyrCellsOf<VyrFace>(context_.inputToResultPAD_->GetBody(1))) {
    const VyrListPtrVyrTopology* const images = GetOldResultImage(face);
    if (!images) continue;
    given.Insert(*images);
    const VyrKroHashTable* const newFaces = context_.GetRelatedNIFaces(face);
    const auto isPart = [&](void* newFace) { return parts.Contains(static_cast<VyrFace*>(newFace)); };
    const bool stands = parts.Contains(face);
    // Marks the images that show where this shell lies in the old result. A face counts directly
    // or through the new faces that stand for it.
    if (stands || (newFaces && std::any_of(newFaces->begin(), newFaces->end(), isPart))) near.Insert(*images);
    if (stands && context_.classification_->GetPartition(face) == VyrPartitionFromOldResult) wanted.Insert(*images);
  }
  for (VyrShell* const shell : VyrAllDomainsOf<VyrShell>(context_.GetOldResult(1))) {
    const VyrTopologiesSetForFastRun faces(shell, VyrKindShell);
    bool isNear = false;
    // An old shell with no such image belongs elsewhere and adds nothing.
    for (int i = 0; i < faces.Size() && !isNear; ++i) isNear = near.Contains(faces.GetTopology(i));
    for (int i = 0; i < faces.Size() && isNear; ++i) {
      VyrTopology* const face = faces.GetTopology(i);
      // Say F is mixed and G comes from the old result. The image of F is given but not wanted, as
      // F has been rebuilt, and is skipped; the image of G is wanted and goes in. A face that is
      // not given passes as well.
      if (build.Contains(face) || (given.Contains(face) && !wanted.Contains(face))) continue;
      const VyrConnexComponent* const component = context_.components_.GetComponentOf(face);
      // Faces of an invalid component are left out, because the edges that they rest on no longer
      // hold. Faces without a component stay.
      if (!component || !context_.invalidComponents_.Contains(component)) build.Insert(face, faces.GetState(i));
    }
  }
}

// ---- Faces

VyrListPtrVyrFace VyrFastRunBlackBox::RebuildFace(VyrFace* newFace, VyrBody* result) {
  // The old run knew the face that this one stands for, so its image has to be looked up under
  // that one. Without an image nothing can be rebuilt.
  VyrFace* const related = context_.GetRelatedOIFace(newFace);
  const VyrListPtrVyrTopology* const images = GetOldResultImage(related ? related : newFace);
  if (!images) return {};
  short side = 1;
  VyrSurface* const surface = newFace->GetSurface(&side);
  VyrFaceArrangement border(surface, side);
  for (const VyrLoop* const loop : VyrDomainsOf(newFace)) {
    for (int j = 1; j <= loop->GetNbCells(); ++j) {
      short sense = 1;
      auto* const edge = static_cast<VyrEdge*>(loop->GetCell(j, &sense));
      const int partition = context_.classification_->GetPartition(edge);
      // Only edges that the new input supplies go in here. The others are replaced by what
      // AddEdgesOfOldRun finds in the images.
      if (partition != VyrPartitionUnchanged && partition != VyrPartitionFromNewInput) continue;
      border.AddBorder({edge, edge->GetPCurve(newFace, sense)}, sense);
    }
  }
  for (VyrTopology* image : *images) {
    VyrListPtrVyrGeometry origins;
    context_.GetOldJournal(1)->FindFirsts(image, origins);
    short oldSide = 1;
    auto* const face = static_cast<VyrFace*>(image);
    // Two faces that became one cannot be told apart.
    if (origins.Size() > 1 || face->GetSurface(&oldSide) != surface || oldSide != side) return {};
    AddEdgesOfOldRun(newFace, face, border);
  }
  VyrListPtrVyrFace faces;
  // Each closed region of the borders becomes a face, so one input face can yield several.
  for (const VyrFaceArrangement::Region& region : border.Run()) {
    faces.Append(VyrMakeFace(result, surface, side, region));
  }
  return faces;
}

// Where the old run has consumed edges of the face, and holes that it has cut into its middle.
void VyrFastRunBlackBox::AddEdgesOfOldRun(VyrFace* newFace, VyrFace* oldResult, VyrFaceArrangement& border) {
  // Takes from one image the edges that also bound the new face. An old face may have been divided
  // by the change, so not every edge of the image belongs to this part of it.
  const VyrEdgeManagerForFastRun& manager = *context_.edgeManager_;
  const VyrConnexComponentManager& components = context_.components_;
  VyrKroHashTable reached;
  for (VyrEdge* edge : VyrCellsOf<VyrEdge>(newFace)) {
    // The components that the new face touches with its own edges or their halves. They decide
    // below which edges of the old run concern it.
    reached.Insert(components.GetComponentOf(edge));
    const VyrKroHashTable* const pieces = manager.GetPieces(edge);
    for (int i = 1; pieces && i <= pieces->Size(); ++i) {
      reached.Insert(components.GetComponentOf(static_cast<VyrEdge*>(pieces->Get(i))));
    }
  }
  for (const VyrLoop* const loop : VyrDomainsOf(oldResult)) {
    const auto* const first = static_cast<const VyrEdge*>(loop->GetCell(1));
    bool isOwnHole = loop->GetLocation() == -1;
    for (int j = 1; isOwnHole && j <= loop->GetNbCells(); ++j) {
      // A single edge that comes from the input is enough to make this an ordinary loop, which
      // goes through the component test.
      isOwnHole = context_.inputToResultPAD_->Is(loop->GetCell(j), VyrPAD::kAppeared);
    }
    if (isOwnHole) {
      VyrSurParam at;
      newFace->GetSurface()->GetParam(first->GetRepresentativePoint(), at);
      // A hole of the old run touches no edge of the face, so no component links the two. A point
      // of its first edge decides instead, and the whole loop is dropped when it does not lie in
      // the new face.
      if (VyrLocateInFace(newFace, at).position != -1) continue;
    }
    for (int j = 1; j <= loop->GetNbCells(); ++j) {
      short sense = 1;
      auto* const edge = static_cast<VyrEdge*>(loop->GetCell(j, &sense));
      VyrPCurve* const pcurve = edge->GetPCurve(oldResult, sense);
      // The pcurve of the old edge serves for its replacements too, as they are made on the same
      // curve.
      for (VyrEdge* made : GetNewEdges(edge)) {
        const VyrKroHashTable* const pieces = manager.GetPieces(made);
        // A split edge is in the components through its halves only, so the first half answers for
        // it.
        const VyrEdge* const inComponent = pieces ? static_cast<VyrEdge*>(pieces->Get(1)) : made;
        const VyrConnexComponent* const component = components.GetComponentOf(inComponent);
        // An edge in a component that the new face does not touch belongs to another part of the
        // divided face. Edges without a component pass.
        if (isOwnHole || !component || reached.Contains(component)) border.AddBorder({made, pcurve}, sense);
      }
    }
  }
}

// Tells what becomes of an edge of the old result: the bridges that replace it, the edge itself, a
// joined edge, or nothing when its component is not valid.
VyrListPtrVyrEdge VyrFastRunBlackBox::GetNewEdges(VyrEdge* oldResult) {
  VyrEdgeManagerForFastRun& manager = *context_.edgeManager_;
  const auto isValid = [this](void* edge) { return context_.TouchOldResult(static_cast<VyrEdge*>(edge), VyrKindEdge); };
  VyrListPtrVyrEdge edges;
  if (const VyrKroHashTable* const bridges = manager.GetBridgeEdges(oldResult)) {
    for (void* edge : *bridges) {
      if (isValid(edge)) edges.Append(static_cast<VyrEdge*>(edge));
    }
  } else if (const VyrKroHashTable* const pieces = manager.GetPieces(oldResult)) {
    const bool holds[] = {isValid(pieces->Get(1)), isValid(pieces->Get(2))};
    if (holds[0] && holds[1]) {
      // Both halves hold, so the uncut edge is used and the cut leaves no trace in the result.
      edges.Append(oldResult);
    } else if (holds[0] || holds[1]) {
      // Kept per old edge, so that the two faces that meet there get the same new edge and stay
      // connected.
      VyrEdge*& joined = joinedEdges_[oldResult];
      auto *const kept = static_cast<VyrEdge*>(pieces->Get(holds[0] ? 1 : 2)), *const lost = static_cast<VyrEdge*>(
                                                                                   pieces->Get(holds[0] ? 2 : 1));
      // The half that no longer holds is replaced by the input half at the same end. With a result
      // edge P-Q from an input edge A-B, cut at M, a valid P-M is joined with M-B to P-B.
      if (!joined) joined = manager.JoinEdges(kept, manager.GetCounterpartPiece(lost));
      edges.Append(joined);
    }
  } else if (isValid(oldResult)) {
    edges.Append(oldResult);
  }
  return edges;
}

// ---- Journal

void VyrFastRunBlackBox::ReportFace(VyrKroJournalList* fastJournal, VyrFace* newFace,
                                    const VyrListPtrVyrFace& faces) const {
  VyrFace* const oldFace = context_.GetRelatedOIFace(newFace);
  VyrListPtrVyrKroJournal reports;
  // The old journal speaks of the old face, so its reports are found under that one where there is
  // a pair.
  fastJournal->SearchReportsAbout(oldFace ? oldFace : newFace, reports);
  for (VyrKroJournal* report : reports) {
    if (report->GetType() != VyrKroJournal::Creation && report->GetType() != VyrKroJournal::Deletion) {
      // The old modification is replaced by the one reported at the end of this method.
      report->SetActiveMode(0);
      continue;
    }
    VyrListPtrVyrGeometry firsts, now;
    report->GetItem()->GetFirstObjs(firsts);
    for (VyrGeometry* first : firsts) {
      // The report stays, but its origins have to be faces of the new input. Origins F and G, with
      // F replaced by F1 and F2, become F1, F2 and G.
      const VyrKroHashTable* const newFaces = context_.GetRelatedNIFaces(static_cast<VyrFace*>(first));
      if (!newFaces) now.Append(first);
      for (int i = 1; newFaces && i <= newFaces->Size(); ++i) now.Append(static_cast<VyrFace*>(newFaces->Get(i)));
    }
    report->GetItem()->SetFirstObjs(now);
  }
  VyrListPtrVyrGeometry lasts;
  for (VyrFace* face : faces) lasts.Append(face);
  fastJournal->ReportModification({newFace}, lasts);
}

namespace {

// Edges of one side of the comparison that lie where the given ones do.
VyrListPtrVyrEdge FindInPlace(const VyrListPtrVyrGeometry& edges, const VyrPAD& comparison, VyrPAD::Side side,
                              const VyrDrawerCollector& edgesOnCurve) {
  // An edge that the comparison has on the wanted side is taken itself. For any other one the
  // edges nested with it on the same curve are used instead, which may be none or several.
  VyrListPtrVyrEdge found;
  for (VyrGeometry* object : edges) {
    auto* const edge = VyrAs<VyrEdge>(object);
    if (!edge) continue;
    if (comparison.Is(edge, side)) {
      found.Append(edge);
      continue;
    }
    const VyrKroHashTable* const others = edgesOnCurve.Find(edge->GetCurve());
    for (int i = 1; others && i <= others->Size(); ++i) {
      auto* const other = static_cast<VyrEdge*>(others->Get(i));
      if (EdgeSpan(edge).IsNestedWith(EdgeSpan(other))) found.Append(other);
    }
  }
  // Two of the given edges may be nested with the same one, which would then be reported twice.
  found.RemoveDuplicates();
  return found;
}

// Moves the edges that are nested with one of the others out of `from`, which keeps the rest in
// its order.
VyrListPtrVyrGeometry TakeNested(VyrListPtrVyrEdge& from, const VyrListPtrVyrGeometry& with) {
  VyrListPtrVyrGeometry taken;
  VyrListPtrVyrEdge left;
  for (VyrEdge* edge : from) {
    const auto isNested = [&](VyrGeometry* other) {
      const auto* const there = static_cast<const VyrEdge*>(other);
      // Spans hold parameters, which can be compared only on one curve.
      return there->GetCurve() == edge->GetCurve() && EdgeSpan(edge).IsNestedWith(EdgeSpan(there));
    };
    if (std::any_of(with.begin(), with.end(), isNested)) {
      taken.Append(edge);
    } else {
      left.Append(edge);
    }
  }
  from = left;
  return taken;
}

// The lists are copies, because each round takes out the edges it has reported until no origin is
// left.
void ReportReplacement(VyrKroJournalList& journal, VyrListPtrVyrEdge firsts, VyrListPtrVyrEdge lasts) {
  while (firsts.Size() > 0) {
    VyrListPtrVyrGeometry origin;
    origin.Append(firsts[1]);
    const VyrListPtrVyrGeometry now = TakeNested(lasts, origin);
    if (now.Size() > 0) {
      // The search goes back from the new edges to further origins. If 0 to 5 and 5 to 10 have
      // become 0 to 10, the first finds the long edge, the long edge finds both, and one
      // modification covers them.
      origin = TakeNested(firsts, now);
      journal.ReportModification(origin, now);
    } else {
      TakeNested(firsts, origin);
      journal.ReportDeletion(origin);
    }
  }
  // What no origin has claimed is new.
  for (VyrEdge* edge : lasts) journal.ReportCreation({}, edge);
}

}  // namespace

// Makes the edge reports speak of the new input and of the result just built, where the copied
// journal still names edges of the old run. The body has to be filled before, as it is one side of
// the comparison.
void VyrFastRunBlackBox::RewriteEdgeReports(VyrKroJournalList* fastJournal, VyrBody* result) const {
  VyrPAD comparison(context_.oldToNewInputPAD_->GetBody(2), result);
  comparison.Run();
  const VyrDrawerCollector before = SortByCurve(comparison.GetElements(VyrPAD::kDisappeared, VyrPAD::kEdges));
  const VyrDrawerCollector now = SortByCurve(comparison.GetElements(VyrPAD::kAppeared, VyrPAD::kEdges));
  VyrListPtrVyrKroJournal reports;
  fastJournal->SearchReportsAbout(VyrEdge::kTypeId, reports);
  for (VyrKroJournal* report : reports) {
    const VyrKroJournal::Type type = report->GetType();
    // These are left as they are; the test below is for reports that lead from one edge to
    // another.
    if (type == VyrKroJournal::Creation || type == VyrKroJournal::Deletion || type == VyrKroJournal::Keeping) continue;
    VyrListPtrVyrGeometry firsts, lasts;
    report->GetItem()->GetFirstObjs(firsts);
    report->GetItem()->GetLastObjs(lasts);
    const auto is = [&](int side) {
      return [&comparison, side](VyrGeometry* edge) { return comparison.Is(static_cast<VyrTopology*>(edge), side); };
    };
    // Such a report already leads from edges that are gone to edges that are there. An empty side
    // passes too.
    if (std::all_of(firsts.begin(), firsts.end(), is(VyrPAD::kDisappeared)) &&
        std::all_of(lasts.begin(), lasts.end(), is(VyrPAD::kAppeared))) {
      continue;
    }
    // The loop runs over a list gathered beforehand, so the replacements added here are not
    // visited again.
    report->SetActiveMode(0);
    ReportReplacement(*fastJournal, FindInPlace(firsts, comparison, VyrPAD::kDisappeared, before),
                      FindInPlace(lasts, comparison, VyrPAD::kAppeared, now));
  }
}

// Switches off reports on objects that did not get into the result.
void VyrFastRunBlackBox::DeactivateReportsOutsideBody(VyrKroJournalList* fastJournal, VyrBody* result) {
  for (VyrKroJournal* entry = nullptr; (entry = fastJournal->Next(entry));) {
    VyrListPtrVyrGeometry lasts;
    // A report without an item or without last objects stays active, as the test on an empty list
    // is false.
    if (entry->GetItem()) entry->GetItem()->GetLastObjs(lasts);
    const auto isOutside = [&](VyrGeometry* last) {
      const auto* const cell = VyrAs<VyrCell>(last);
      return !cell || !cell->IsIn(result);
    };
    // One object outside is enough: a report that leads to two edges, one of them not in the body,
    // is switched off as a whole.
    if (std::any_of(lasts.begin(), lasts.end(), isOutside)) entry->SetActiveMode(0);
  }
}
