/*
 * Keeps the edges of the result at which faces were joined, and tidies the bodies along them. The
 * seams are held in two sets, depending on whether their curve is new. List empties both sets and
 * fills them from the working copies, whereas ListThoseOf only adds to one of them from a finished
 * body. Simplify and SplitByConvexity change the bodies and then put what became of the seams in
 * their place, so the getters give the edges as they are after the last step.
 */
#include "JoinSeams.h"

#include <algorithm>

#include "JoinCells.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeConvexitySplitter.h"
#include "VyrEdgeCurve.h"
#include "VyrExtHybAssemble.h"
#include "VyrFace.h"
#include "VyrFeatureLevel.h"
#include "VyrGeoFactory.h"
#include "VyrHybNewFaceBounding.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrKronull.h"
#include "VyrSimplifyOperator.h"
#include "VyrTopBooleanOperator.h"

namespace {

// In radians, 0.5 * pi / 180.
constexpr double kHalfDegree = 0.0087266463;

// Faces that the join has made anew, and those at edges that the inputs shared.
VyrCellHashTable FindFacesToSimplify(const JoinCells& cells, const VyrBody* body,
                                     const VyrListPtrVyrCell& rebuiltFaces) {
  VyrCellHashTable faces;
  for (VyrCell* face : rebuiltFaces) {
    // The list covers all results, so faces of other bodies are sorted out here.
    if (face->IsIn(body)) faces.Insert(face);
  }
  for (const auto& edge : cells.GetEdges()) {
    if (!edge->IsInitialEdge()) break;
    const bool isKept = !edge->IsRemoved() && edge->GetCell() == edge->GetOriginCell();
    // The edge is still the input's own and its faces may be too, in which case they are missing
    // from the rebuilt ones although they meet at a seam.
    if (!isKept || !edge->IsShared() || edge->GetImages().size() != 1) continue;
    for (const VyrHybNewFaceBounding* border : edge->GetFaceBorders()) {
      VyrCell* const face = border->GetFace()->GetCell();
      if (face && face->IsIn(body)) faces.Insert(face);
    }
  }
  return faces;
}

// A face that meets two others at one edge keeps its whole border.
VyrCellHashTable FindEdgesBetweenTwo(const VyrCellHashTable& faces) {
  VyrCellHashTable edges, atJunctions;
  std::vector<VyrListPtrVyrCell> around;
  for (VyrCell* face : faces) {
    VyrListPtrVyrCell border;
    face->GetAllCells(border, 1);
    for (VyrCell* edge : border) {
      if (edges.Insert(edge)) around.emplace_back();
      // The lists run parallel to the table, whose places count from 1: the first edge entered has
      // its faces in around[0].
      around[edges.Locate(edge) - 1].Append(face);
    }
  }
  for (const VyrListPtrVyrCell& meeting : around) {
    // If A, B and C meet at one edge, all three are barred, so an edge between A and D is not
    // returned either. Only the given faces are counted: an edge to a face outside the set has one
    // and drops out below.
    if (meeting.Size() > 2) atJunctions.Insert(meeting);
  }
  VyrCellHashTable between;
  for (int i = 1; i <= edges.Size(); ++i) {
    const VyrListPtrVyrCell& meeting = around[i - 1];
    if (meeting.Size() == 2 && !atJunctions.Contains(meeting[1]) && !atJunctions.Contains(meeting[2])) {
      between.Insert(edges.Get(i));
    }
  }
  return between;
}

void FollowSimplification(const VyrKroJournalList& journal, VyrHashTable<VyrEdge>& edges) {
  // The set is rebuilt from a copy, as it cannot be changed while it is walked. An edge without a
  // last image drops out, and an image shared by several edges is entered once.
  const VyrHashTable<VyrEdge> before = edges;
  edges.RemoveAll();
  for (VyrEdge* edge : before) {
    VyrListPtrVyrGeometry lasts;
    journal.FindLasts(edge, lasts);
    for (VyrGeometry* last : lasts) edges.Insert(static_cast<VyrEdge*>(last));
  }
}

}  // namespace

void JoinSeams::List(const JoinCells& cells) {
  withNewCurve_.RemoveAll();
  withKeptCurve_.RemoveAll();
  for (const auto& edge : cells.GetEdges()) {
    if (edge->IsRemoved() || !edge->IsShared() || edge->GetFaceBorders().size() < 2 || !edge->GetCell()) continue;
    auto* const cell = static_cast<VyrEdge*>(edge->GetCell());
    // An edge that is still the input's own never counts as new. Otherwise one deviating border is
    // enough: if inputs on curves a and b were merged on a, the border from b makes the curve a
    // new one.
    const bool hasNewCurve =
        cell != edge->GetOriginCell() && std::ranges::any_of(edge->GetFaceBorders(), [&](const auto* border) {
          VyrEdgeCurve* input = nullptr;
          return border->GetOriginInputEdge(&input) && input != edge->GetEdgeCurve();
        });
    (hasNewCurve ? withNewCurve_ : withKeptCurve_).Insert(cell);
  }
}

// Rebuilt faces have copies of those, on the same curves.
void JoinSeams::ListThoseOf(const VyrBody* result) {
  VyrHashTable<VyrEdgeCurve> innerCurves;
  for (const VyrBody* const input : join_.GetInputBodies()) {
    for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(input)) {
      // Edges with one face in their input are borders there and stay out of this set, so they are
      // found as seams below once a second face has joined them.
      if (edge->GetNbBoundedCells(input) > 1) innerCurves.Insert(edge->GetCurve());
    }
  }
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(result)) {
    if (edge->GetNbBoundedCells(result) > 1 && !innerCurves.Contains(edge->GetCurve())) withNewCurve_.Insert(edge);
  }
}

VyrListPtrVyrCell JoinSeams::GetAll() const {
  VyrListPtrVyrCell edges;
  for (VyrEdge* edge : withNewCurve_) edges.Append(edge);
  for (VyrEdge* edge : withKeptCurve_) edges.Append(edge);
  return edges;
}

VyrListPtrVyrEdge JoinSeams::GetWithNewCurve() const {
  VyrListPtrVyrEdge edges;
  for (VyrEdge* edge : withNewCurve_) edges.Append(edge);
  return edges;
}

void JoinSeams::Simplify(const JoinCells& cells, const VyrListPtrVyrBody& results,
                         const VyrListPtrVyrCell& rebuiltFaces) {
  // Curves are dealt with before the faces, using one list of seams for all bodies.
  if (join_.GetUseEdgeCurveForMerge() == 1) {
    const VyrListPtrVyrEdge edges = GetWithNewCurve();
    for (VyrBody* body : results) {
      if (body) join_.GetTopoOperator()->SimplifyECrvs(edges, body, 0);
    }
  }
  if (join_.IsDumpActive()) VyrKroOutput::GetOut() << "\nVyrHybNewAssembleShell::MakeSimplify\n";
  if (!results.Size() || !results[1]) VyrKronull();
  static const int keptFacesLevel =
      VyrGetFeatureLevel("Assemble_SimplifForKeptFaces", VyrKroVersionLevel_Assemble_SimplifForKeptFaces);
  const int mode = join_.GetSimplifyModeForNoChange();
  // Mode 2 simplifies in any case. Mode 1 does so if a face was rebuilt, or from the given level
  // on even if none was; with other modes the bodies keep their faces as they are.
  if (mode == 2 || (mode == 1 && (rebuiltFaces.Size() || join_.IsAtLevel(keptFacesLevel)))) {
    if (join_.GetKeepElemTillDelete() == 1) VyrKronull();  // the copies would not follow
    for (VyrBody* body : results) {
      if (body) SimplifyBody(body, FindFacesToSimplify(cells, body, rebuiltFaces));
    }
  } else if (join_.IsAtLevel(VyrKroVersionLevel_QuickerJoin)) {
    join_.SetNoRattrapJournalInGetResult();
  }
}

void JoinSeams::SimplifyBody(VyrBody* body, const VyrCellHashTable& faces) {
  if (join_.IsDumpLongActive()) {
    VyrKroOutput& out = VyrKroOutput::GetOut();
    out << " Simplify Operator Inputs : \n  iBody=" << body << " , tag=" << body->GetTag()
        << "\n  NbSimplifiedFace=" << faces.Size();
    for (int i = 1; i <= faces.Size(); ++i) {
      out << " FacesToSimplify[" << i << "]=" << faces.Get(i)->GetTypeName() << "#" << faces.Get(i)->GetTag();
    }
  }
  // Without faces nothing runs, and both sets of seams stay as they are.
  if (!faces.Size()) return;
  // A journal of its own for the edges, used only to bring the two sets up to date; the join's own
  // report is handed over with the data.
  const auto edgeJournal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(join_.GetSoftwareConfiguration()));
  VyrTopData data(join_.GetSoftwareConfiguration(), join_.GetReport());
  VyrSimplifyOperator simplify(join_.GetFactory(), &data);
  simplify.SetBody(body, nullptr);
  if (join_.IsAtLevel(VyrKroVersionLevel_Join_SimplifyNonManifold)) {
    // From this level on the edges that may vanish are named one by one, which leaves out the
    // borders of faces at junctions. Before it the faces are handed over whole.
    simplify.SimplifyByCells(FindEdgesBetweenTwo(faces));
  } else {
    simplify.SimplifyCells(faces);
  }
  simplify.SetEdgeReporting(edgeJournal.get());
  simplify.Run();
  // Both sets have to follow, or they would go on naming edges that the simplification has
  // replaced. They span all bodies, so edges of the others are looked up in this journal too.
  FollowSimplification(*edgeJournal, withNewCurve_);
  FollowSimplification(*edgeJournal, withKeptCurve_);
}

void JoinSeams::SplitByConvexity(JoinCells& cells, const VyrListPtrVyrBody& results) {
  if (join_.IsDumpActive()) VyrKroOutput::GetOut() << "\nVyrHybNewAssembleShell::MakeConvexity\n";
  VyrTopData data(join_.GetSoftwareConfiguration(), join_.GetReport());
  for (VyrBody* body : results) {
    if (!body || !withNewCurve_.Size()) continue;
    const std::unique_ptr<VyrEdgeConvexitySplitter> splitter(
        VyrCreateEdgeConvexitySplitter(join_.GetFactory(), &data, body, kHalfDegree));
    splitter->SetFreezeMode(VyrBodyFreezeOff);
    // Listed anew for each body, because cuts made in the one before have replaced edges in the
    // set.
    const VyrListPtrVyrEdge edges = GetWithNewCurve();
    splitter->SetEdges(edges);
    splitter->Run();
    VyrListPtrVyrEdge cut;
    splitter->GetSplitEdges(cut);
    for (VyrEdge* edge : cut) {
      VyrListPtrVyrEdge pieces;
      splitter->GetPieces(edge, pieces);
      if (VyrHybNewEdge* copy = cells.GetHEdge(edge)) copy->SetConvexityEdge();
      // The pieces take the place of the edge among the seams, while pieces_ remembers under the
      // old edge what it was cut into, for AppendPieces.
      withNewCurve_.Remove(edge);
      withNewCurve_.Insert(pieces);
      pieces_[edge].assign(pieces.begin(), pieces.end());
    }
  }
  join_.Advance(40);
}

void JoinSeams::AppendPieces(VyrEdge* edge, VyrListPtrVyrEdge& pieces) const {
  const auto append = [&pieces](VyrEdge* left) {
    // Deleted edges are skipped and an edge already listed is not added twice, so one list can be
    // filled by several calls.
    if (!left->IsDeleted()) pieces.AppendIfAbsent(left);
  };
  const auto cut = pieces_.find(edge);
  // An edge that was never cut stands for itself.
  if (cut == pieces_.end()) return append(edge);
  for (const VyrRef<VyrEdge>& piece : cut->second) append(piece.get());
}
