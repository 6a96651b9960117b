/*
 * Writes into the journal what the input edges, vertices and faces have become, and then tidies
 * the target bodies by simplifying them and cutting edges by convexity. Much of it reads edges_,
 * where the input edges come first, and follows each one to its images, the edges that now stand
 * for it. ListMergedEdges sorts the merged result edges into the two sets of merged_.
 * FollowSimplification and SplitByConvexity keep these sets current when edges are replaced, and
 * SplitByConvexity records the pieces so that GetImageEdgesFromInitialEdge can still find them.
 */
#include <algorithm>

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeConvexitySplitter.h"
#include "VyrFace.h"
#include "VyrFeatureLevel.h"
#include "VyrGeoFactory.h"
#include "VyrHybNewAssembleShell.h"
#include "VyrHybNewFace.h"
#include "VyrHybNewFaceBounding.h"
#include "VyrHybNewVertex.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrKronull.h"
#include "VyrSimplifyOperator.h"
#include "VyrTopBooleanOperator.h"

// Tells what became of the inputs' cells, and finishes the result: needless borders go, edges are cut where they turn
// from convex to concave.

namespace {

// In radians: pi / 360 = 0.0087266463. It is handed to the splitter.
constexpr double kHalfDegree = 0.0087266463;

}  // namespace

// ---- Journal

void VyrHybNewAssembleShell::MakeReport() {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  VyrKroJournalList* const report = GetReport();
  const auto dump = [&](const char* title) {
    if (!IsDumpReportActive() || !report) return;
    out << title;
    report->Dump(out);
  };
  if (IsDumpActive()) out << "\nVyrHybNewAssembleShell::MakeReport_NewAlgo\n";
  dump("entree MakeReport ...");
  // Lists count from 1, so [1] is the first target body. Without it or without a journal nothing
  // is reported, but the progress still advances.
  if (report && targetBodies_.Size() && targetBodies_[1]) {
    for (const auto& edge : edges_) {
      if (!edge->IsInitialEdge()) break;  // those of the inputs come first
      if (edge->IsOtherSide()) continue;
      if (edge->IsInitialBorder()) {
        ReportBorder(*edge, *report);
      } else {
        ReportInnerEdge(*edge, *report);
      }
    }
    if (!GetIsCVMFullReportingRequired()) {
      ReportSeams(*report);
      ReportVertices(*report);
    }
    ReportLostFaces(*report);
    dump("sortie MakeReport ...");
  }
  Advance(2);
}

// A seam of the result can be named by the edges that it was made of. They themselves have been told as lost: who asks
// a journal for the last images of what was created from such an edge gets the seam.
void VyrHybNewAssembleShell::ReportSeams(VyrKroJournalList& report) {
  for (const auto& edge : edges_) {
    if (!edge->IsInitialEdge()) break;
    if (edge->IsOtherSide()) continue;
    for (const VyrHybNewEdge* image : edge->GetImages()) {
      // More than one face border makes the image a seam. Several input edges may each name the
      // same seam.
      VyrCell* const seam = image->GetFaceBorders().size() > 1 ? image->GetCell() : nullptr;
      // A seam that is still the input cell itself needs no entry.
      if (seam && seam != edge->GetOriginCell()) report.ReportCreation({edge->GetOriginCell()}, seam);
    }
  }
}

// A vertex that the join has made can be named by those of which it was made, or else by the edges that now end there.
void VyrHybNewAssembleShell::ReportVertices(VyrKroJournalList& report) {
  // Filled completely before the edges are visited, so that a vertex which stems from an input
  // vertex is not also told as made from an edge.
  VyrCellHashTable named;
  for (const auto& vertex : vertices_) {
    VyrCell *const origin = vertex->GetOriginCell(), *const image = vertex->GetSurvivor().GetCell();
    if (!origin || !image) continue;
    // Inserted even if the vertex is unchanged: it gets no entry, but it must not be taken for a
    // new one below.
    named.Insert(image);
    if (image != origin) report.ReportCreation({origin}, image);
  }
  for (const auto& edge : edges_) {
    if (!edge->IsInitialEdge()) break;
    for (const VyrHybNewEdge* const image : edge->GetImages()) {
      for (const VyrHybNewVertex* const end : {image->GetStartVertex(), image->GetEndVertex()}) {
        // A new vertex is reported for each input edge with an image that ends there, since it is
        // not added to named.
        if (end && end->GetCell() && !named.Contains(end->GetCell())) {
          report.ReportCreation({edge->GetOriginCell()}, end->GetCell());
        }
      }
    }
  }
}

// Its fate is only told where it has become a border.
void VyrHybNewAssembleShell::ReportInnerEdge(const VyrHybNewEdge& edge, VyrKroJournalList& report) {
  VyrCell* const origin = edge.GetOriginCell();
  for (const VyrHybNewEdge* image : edge.GetImages()) {
    if (!image->GetCell()) continue;
    // With a single border left, the image has come loose. It is told as created from the input
    // faces that met at the edge, looked up in the bodies of the face that remains.
    if (image->GetFaceBorders().size() == 1) {
      VyrListPtrVyrGeometry around;
      for (const VyrBody* body : image->GetHFace(1)->GetBodies()) {
        VyrListPtrVyrCell faces;
        origin->GetBoundedCells(body, faces);
        // The same face can turn up through several bodies.
        for (VyrCell* face : faces) around.AppendIfAbsent(face);
      }
      if (!around.Size()) VyrKronull();
      report.Report(VyrKroJournal::Creation, around, {image->GetCell()});
    } else if (GetIsCVMFullReportingRequired()) {
      report.Report(VyrKroJournal::Modification, {origin}, {image->GetCell()});
    }
  }
}

// Chooses between deletion, modification, subdivision and no entry at all. An image counts as a
// continuation of the border if it still has one face; with full reporting the sewn ones count
// too.
void VyrHybNewAssembleShell::ReportBorder(const VyrHybNewEdge& edge, VyrKroJournalList& report) {
  VyrCell* const origin = edge.GetOriginCell();
  const auto& images = edge.GetImages();
  // Kept means that the input cell itself serves in the result, not a new cell in its place.
  const bool isKept = !edge.IsRemoved() && edge.GetCell() == origin;
  if (images.empty()) {
    if (IsDumpReportActive()) {
      VyrKroOutput::GetOut() << "Edge#" << origin->GetTag()
                             << " is initially on border and has no image ... DELETION\n";
    }
    report.ReportDeletion({origin});
    return;
  }
  if (isKept && edge.IsShared() && images.size() == 1 && edge.GetFaceBorders().size() > 1) {
    report.ReportDeletion({origin});  // the inputs shared it: it lies inside now
    return;
  }
  // A shared edge that is kept but still has one face goes on to the general case below.
  if (isKept && !edge.IsShared()) return;  // unchanged
  VyrListPtrVyrGeometry lasts;
  for (const VyrHybNewEdge* image : images) {
    if (!image->GetCell()) continue;
    if (GetIsCVMFullReportingRequired() || image->GetFaceBorders().size() == 1) lasts.Append(image->GetCell());
  }
  // All images were sewn to other faces or have no cell, so as a border the edge is gone.
  if (!lasts.Size()) {
    report.ReportDeletion({origin});
  } else {
    // A border cut in three of which one piece was sewn leaves two lasts, a subdivision. With two
    // pieces sewn, one last remains, a modification.
    report.Report(lasts.Size() > 1 ? VyrKroJournal::Subdivision : VyrKroJournal::Modification, {origin}, lasts);
  }
}

void VyrHybNewAssembleShell::ReportLostFaces(VyrKroJournalList& report) {
  // Serves two purposes: the first pass enters the input faces that survive in some piece, the
  // second those already reported.
  VyrCellHashTable kept;  // a face that was split may have lost only a part
  for (const auto& face : faces_) {
    if (!face->IsRemoved()) kept.Insert(face->GetOriginCell());
  }
  for (const auto& face : faces_) {
    // Insert succeeds once per input face, so a face split in two and lost entirely gives one
    // deletion, not two.
    if (face->IsRemoved() && kept.Insert(face->GetOriginCell())) report.ReportDeletion({face->GetOriginCell()});
  }
}

// ---- Merged edges

void VyrHybNewAssembleShell::ListMergedEdges() {
  // Starting empty allows the list to be made again.
  merged_.withNewCurve.RemoveAll();
  merged_.withKeptCurve.RemoveAll();
  for (const auto& edge : edges_) {
    if (edge->IsRemoved() || !edge->IsShared() || edge->GetFaceBorders().size() < 2 || !edge->GetCell()) continue;
    auto* const cell = static_cast<VyrEdge*>(edge->GetCell());
    // The curve counts as new if the result cell is not the input's and at least one border came
    // from an input edge on another curve. A merged edge that took over the curve of all its
    // inputs goes to the kept ones.
    const bool hasNewCurve =
        cell != edge->GetOriginCell() && std::ranges::any_of(edge->GetFaceBorders(), [&](const auto* border) {
          VyrEdgeCurve* input = nullptr;
          return border->GetOriginInputEdge(&input) && input != edge->GetEdgeCurve();
        });
    (hasNewCurve ? merged_.withNewCurve : merged_.withKeptCurve).Insert(cell);
  }
}

VyrBody* VyrHybNewAssembleShell::GetAllMergedEdges() {
  if (IsDumpActive()) VyrKroOutput::GetOut() << "VyrHybNewAssembleShell::GetAllMergedEdges";
  VyrExtHybAssemble::GetAllMergedEdges();
  // The exchange empties fastResult first, so its edges are listed once. The temporary holds the
  // body until the call returns.
  if (merged_.fastResult) ListMergedEdgesOf(std::exchange(merged_.fastResult, nullptr).get());
  // Null stands for a join without merged edges.
  if (!merged_.withNewCurve.Size() && !merged_.withKeptCurve.Size()) return nullptr;
  VyrListPtrVyrCell edges;
  for (VyrEdge* edge : merged_.withNewCurve) edges.Append(edge);
  for (VyrEdge* edge : merged_.withKeptCurve) edges.Append(edge);
  return MakeBodyOfSeparateCells(edges);
}

void VyrHybNewAssembleShell::GetImageEdgesFromInitialEdge(VyrEdge* edge, VyrBody* body, VyrFace* face,
                                                          VyrListPtrVyrEdge& images) {
  images.RemoveAll();
  if (!edge || !body || edges_.empty()) {
    VyrKronull();
    return;
  }
  if (face && !CheckInputFace(face, body)) return;
  // Without a given face, the first fitting border with a face of the body settles which face is
  // meant. From then on the other faces are passed over, so the images are those along one face.
  const VyrCell* seenFrom = face;
  for (const auto& initial : edges_) {
    if (!initial->IsInitialEdge()) break;
    if (initial->GetOriginCell() != edge) continue;
    for (const VyrHybNewEdge* image : initial->GetImages()) {
      for (const VyrHybNewFaceBounding* border : image->GetFaceBorders()) {
        const VyrHybNewFace& own = *border->GetFace();
        // A merged edge also has borders that came from other input edges; only those from this
        // one count.
        if (border->GetOrigin() != initial.get() || !image->GetCell() || image->GetCell()->IsDeleted()) continue;
        if (!seenFrom && own.IsOf(body)) seenFrom = own.GetOriginCell();
        if (own.GetOriginCell() != seenFrom) continue;
        auto* const cell = static_cast<VyrEdge*>(image->GetCell());
        const auto pieces = convexityPieces_.find(cell);
        if (pieces == convexityPieces_.end()) {
          images.AppendIfAbsent(cell);
        } else {
          // The edge was cut by SplitByConvexity, and its pieces are handed out in its place.
          for (VyrEdge* piece : pieces->second) images.AppendIfAbsent(piece);
        }
      }
    }
  }
}

// False, and a report, for a face that was not joined. The wrong body is only reported.
bool VyrHybNewAssembleShell::CheckInputFace(const VyrFace* face, const VyrBody* body) const {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  const auto copy = std::ranges::find_if(faces_, [face](const auto& own) { return own->GetOriginCell() == face; });
  if (copy == faces_.end()) {
    out << " iInitFace#" << face->GetTag() << " is not in input faces of this Join operation, check your cell! \n";
    VyrKronull();
    return false;
  }
  if (!(*copy)->IsOf(body)) {
    out << " iInitFace#" << face->GetTag() << " body is not iInitBody#" << body->GetTag() << "\n";
    VyrKronull();
  }
  return true;
}

// ---- Simplification

void VyrHybNewAssembleShell::Simplify() {
  // Merged curves are simplified before the faces, and independently of the mode read below.
  if (GetUseEdgeCurveForMerge() == 1) {
    const VyrListPtrVyrEdge edges = GetMergedEdges();
    for (VyrBody* body : targetBodies_) {
      if (body) GetTopoOperator()->SimplifyECrvs(edges, body, 0);
    }
  }
  if (IsDumpActive()) VyrKroOutput::GetOut() << "\nVyrHybNewAssembleShell::MakeSimplify\n";
  if (!targetBodies_.Size() || !targetBodies_[1]) VyrKronull();
  static const int keptFacesLevel =
      VyrGetFeatureLevel("Assemble_SimplifForKeptFaces", VyrKroVersionLevel_Assemble_SimplifForKeptFaces);
  const int mode = GetSimplifyModeForNoChange();
  // Mode 2 simplifies in any case. Mode 1 does so if faces were rebuilt, or from the given level
  // on even if the join kept them all.
  if (mode == 2 || (mode == 1 && (rebuiltFaces_.Size() || IsAtLevel(keptFacesLevel)))) {
    if (GetKeepElemTillDelete() == 1) VyrKronull();  // the copies would not follow
    for (VyrBody* body : targetBodies_) {
      if (body) SimplifyBody(body);
    }
  } else if (IsAtLevel(VyrKroVersionLevel_QuickerJoin)) {
    SetNoRattrapJournalInGetResult();
  }
}

void VyrHybNewAssembleShell::SimplifyBody(VyrBody* body) {
  // Chosen per body, as a join may have several target bodies.
  const VyrCellHashTable faces = FindFacesToSimplify(body);
  if (IsDumpLongActive()) {
    VyrKroOutput& out = VyrKroOutput::GetOut();
    out << " Simplify Operator Inputs : \n  iBody=" << body << " , tag=" << body->GetTag()
        << "\n  NbSimplifiedFace=" << faces.Size();
    for (int i = 1; i <= faces.Size(); ++i) {
      out << " FacesToSimplify[" << i << "]=" << faces.Get(i)->GetTypeName() << "#" << faces.Get(i)->GetTag();
    }
  }
  if (!faces.Size()) return;
  // A journal of its own for edges: afterwards the sets in merged_ are brought up to date from it.
  // It has to be set before Run and read after it.
  const auto edgeJournal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
  VyrTopData data(GetSoftwareConfiguration(), GetReport());
  VyrSimplifyOperator simplify(GetFactory(), &data);
  simplify.SetBody(body, nullptr);
  if (IsAtLevel(VyrKroVersionLevel_Join_SimplifyNonManifold)) {
    simplify.SimplifyByCells(FindEdgesBetweenTwo(faces));
  } else {
    simplify.SimplifyCells(faces);
  }
  simplify.SetEdgeReporting(edgeJournal.get());
  simplify.Run();
  // Both sets must follow, or they would still name edges that the simplification has replaced.
  FollowSimplification(*edgeJournal, merged_.withNewCurve);
  FollowSimplification(*edgeJournal, merged_.withKeptCurve);
}

// Faces that the join has made anew, and those at edges that the inputs shared.
VyrCellHashTable VyrHybNewAssembleShell::FindFacesToSimplify(const VyrBody* body) const {
  VyrCellHashTable faces;
  for (VyrCell* face : rebuiltFaces_) {
    if (face->IsIn(body)) faces.Insert(face);
  }
  for (const auto& edge : edges_) {
    if (!edge->IsInitialEdge()) break;
    const bool isKept = !edge->IsRemoved() && edge->GetCell() == edge->GetOriginCell();
    // The input cell itself must still be in place, with a single image. Faces around edges that
    // got a new cell are not added here.
    if (!isKept || !edge->IsShared() || edge->GetImages().size() != 1) continue;
    for (const VyrHybNewFaceBounding* border : edge->GetFaceBorders()) {
      VyrCell* const face = border->GetFace()->GetCell();
      if (face && face->IsIn(body)) faces.Insert(face);
    }
  }
  return faces;
}

// A face that meets two others at one edge keeps its whole border.
VyrCellHashTable VyrHybNewAssembleShell::FindEdgesBetweenTwo(const VyrCellHashTable& faces) {
  // The list at around[n - 1] belongs to the edge at place n of edges, because a list is added
  // exactly when an edge is new.
  VyrCellHashTable edges, atJunctions;
  std::vector<VyrListPtrVyrCell> around;
  for (VyrCell* face : faces) {
    VyrListPtrVyrCell border;
    face->GetAllCells(border, 1);
    for (VyrCell* edge : border) {
      if (edges.Insert(edge)) around.emplace_back();
      around[edges.Locate(edge) - 1].Append(face);
    }
  }
  for (const VyrListPtrVyrCell& meeting : around) {
    // Counts only the faces handed in, not others that may meet at the edge.
    if (meeting.Size() > 2) atJunctions.Insert(meeting);
  }
  VyrCellHashTable between;
  for (int i = 1; i <= edges.Size(); ++i) {
    const VyrListPtrVyrCell& meeting = around[i - 1];
    // Example: A, B and C meet at one edge, A and D at a second, D and E at a third. A is at a
    // junction, so only the third edge is returned.
    if (meeting.Size() == 2 && !atJunctions.Contains(meeting[1]) && !atJunctions.Contains(meeting[2])) {
      between.Insert(edges.Get(i));
    }
  }
  return between;
}

void VyrHybNewAssembleShell::FollowSimplification(const VyrKroJournalList& journal, VyrHashTable<VyrEdge>& edges) {
  // A copy is needed, since the set is emptied and refilled while its old content is walked
  // through.
  const VyrHashTable<VyrEdge> before = edges;
  edges.RemoveAll();
  for (VyrEdge* edge : before) {
    VyrListPtrVyrGeometry lasts;
    journal.FindLasts(edge, lasts);
    // An edge with several last images is replaced by all of them; one without any drops out.
    for (VyrGeometry* last : lasts) edges.Insert(static_cast<VyrEdge*>(last));
  }
}

// ---- Convexity

VyrListPtrVyrEdge VyrHybNewAssembleShell::GetMergedEdges() const {
  // Leaves out the edges with a kept curve, unlike GetAllMergedEdges.
  VyrListPtrVyrEdge edges;
  for (VyrEdge* edge : merged_.withNewCurve) edges.Append(edge);
  return edges;
}

void VyrHybNewAssembleShell::SplitByConvexity() {
  if (IsDumpActive()) VyrKroOutput::GetOut() << "\nVyrHybNewAssembleShell::MakeConvexity\n";
  VyrTopData data(GetSoftwareConfiguration(), GetReport());
  for (VyrBody* body : targetBodies_) {
    if (!body || !merged_.withNewCurve.Size()) continue;
    const std::unique_ptr<VyrEdgeConvexitySplitter> splitter(
        VyrCreateEdgeConvexitySplitter(GetFactory(), &data, body, kHalfDegree));
    splitter->SetFreezeMode(VyrBodyFreezeOff);
    // Taken anew for each body, so that pieces cut for an earlier body stand in for their edge.
    // Being a copy, it is not disturbed by the changes to the set below.
    const VyrListPtrVyrEdge edges = GetMergedEdges();
    splitter->SetEdges(edges);
    splitter->Run();
    VyrListPtrVyrEdge cut;
    splitter->GetSplitEdges(cut);
    for (VyrEdge* edge : cut) {
      VyrListPtrVyrEdge pieces;
      splitter->GetPieces(edge, pieces);
      if (VyrHybNewEdge* copy = GetHEdge(edge)) copy->SetConvexityEdge();
      // The pieces take the place of the edge in the set, and the map leads from the old edge to
      // them.
      merged_.withNewCurve.Remove(edge);
      merged_.withNewCurve.Insert(pieces);
      convexityPieces_[edge] = pieces;
    }
  }
  Advance(40);
}
