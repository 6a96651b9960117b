/*
 * Chooses the edges along which a shell is opened so that its faces can be laid out while still
 * hanging together, then separates those edges in the topology. A full candidate pass over pairs
 * of input faces finds the edges that have to be torn, those that may be, and the smooth chains
 * that are torn as one. A proposal from the caller is judged against that pass, and its outcome
 * fixes both the edges to tear and the order in which faces hang from one another. The run then
 * splits the chosen edges, and after them their vertices, and records what each became. The choice
 * relies on state left by the full pass, so it starts that pass itself when none has been made.
 */
#include "VyrTopTearEdges.h"

#include "SkinErrors.h"
#include "TopologicalBasic.h"
#include "Unmerging.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrConfusionCrvCrv.h"
#include "VyrCrvParam.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrIsoParameter.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroJournalList.h"
#include "VyrLoop.h"
#include "VyrPCurve.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrScratch.h"
#include "VyrSurParam.h"
#include "VyrVertex.h"
#include "VyrWithReason.h"

namespace {

// What the continuity of two cells is called.
enum Continuity : int { kUnknown, kSharp, kSmooth };

// The 1 asks for cells of dimension one, which is what makes the cast to edges valid.
VyrListPtrVyrEdge GetCommonEdges(const VyrFace* a, const VyrFace* b) {
  VyrListPtrVyrCell cells;
  a->GetCommonCells(b, cells, 1);
  VyrListPtrVyrEdge edges;
  for (VyrCell* const cell : cells) edges.Append(static_cast<VyrEdge*>(cell));
  return edges;
}

// Whether the edges follow one another without a break.
bool AreOneSmoothChain(VyrListPtrVyrEdge edges) {
  // The chain starts as the first edge with two open ends. Each end keeps the edge it belongs to
  // and the vertex where the next edge has to attach. The list must hold at least one edge, since
  // edges[1] is read unconditionally.
  struct End {
    VyrEdge* edge;
    VyrVertex* vertex;
  } ends[] = {{edges[1], edges[1]->GetStartVertex()}, {edges[1], edges[1]->GetEndVertex()}};
  // The list was passed by value, so using it up here leaves the caller's list as it was.
  edges.Remove(edges[1]);
  // Attaches one more edge to either end. It returns right after the removal because the list
  // being walked has just changed.
  const auto grow = [&] {
    for (VyrEdge* const edge : edges) {
      VyrVertex* const vertices[] = {edge->GetStartVertex(), edge->GetEndVertex()};
      for (End& end : ends) {
        if (end.vertex != vertices[0] && end.vertex != vertices[1]) continue;
        // A sharp junction ends the search at once; an unknown continuity is let through.
        if (TopologicalBasic::CheckTangencyContinuity(edge, end.edge, end.vertex) == kSharp) return false;
        // The comparison serves as an index to the far vertex: for an edge from A to B met at A it
        // is 1 and picks B, met at B it is 0 and picks A.
        end = {edge, vertices[end.vertex == vertices[0]]};
        edges.Remove(edge);
        return true;
      }
    }
    return false;
  };
  // Each success removes one edge, so the loop ends. Edges left over were either out of reach or
  // met the chain at a sharp angle.
  while (edges.Size() && grow()) {
  }
  return edges.Size() == 0;
}

}  // namespace

VyrTopTearEdges::VyrTopTearEdges(VyrGeoFactory* factory, VyrTopData* data, VyrBody* shellBody,
                                 const VyrListPtrVyrEdge* edgesToTear)
    : VyrTopOperator(factory, data, 1), shellBody_(shellBody) {
  // A null list is accepted and leaves the choice empty.
  if (edgesToTear) edgesToTear_ = *edgesToTear;
}

// ---- Layout

// Breadth first from the first face: a face hangs from the first one that reaches it.
bool VyrTopTearEdges::AreEdgesToTear(const VyrListPtrVyrEdge& edges, bool record) {
  // Answers whether each input face can still be reached when the given edges no longer connect
  // anything. With no input faces the answer is true.
  VyrListPtrVyrFace order, bases, left(inputFaces_);
  VyrListPtrVyrCell links;
  // The three result lists stay parallel: entry i of bases and links holds the parent and the
  // connecting edge of face i. The first face has null for both.
  const auto hang = [&](VyrFace* face, VyrFace* base, VyrEdge* link) {
    left.Remove(face);
    order.Append(face);
    bases.Append(base);
    links.Append(link);
  };
  if (left.Size()) hang(left[1], nullptr, nullptr);
  // The list doubles as the queue, so its size is read again on each turn while hang appends to
  // it.
  for (int at = 1; at <= order.Size(); ++at) {
    VyrFace* const face = order[at];
    VyrListPtrVyrFace neighbours;
    face->GetAdjacentFaces(shellBody_, neighbours);
    for (VyrFace* const neighbour : neighbours) {
      // Skips faces of the shell that are not input faces as well as those already placed.
      if (!left.Locate(neighbour)) continue;
      for (VyrEdge* const edge : GetCommonEdges(face, neighbour)) {
        // One common edge that stays whole is enough to hold the neighbour. The break below keeps
        // a second such edge from hanging the same face twice.
        if (edges.Locate(edge)) continue;
        hang(neighbour, face, edge);
        break;
      }
    }
  }
  // Trial calls pass false so that they don't overwrite the layout of the last real choice. The
  // record is made before the result is known, so after a false answer it covers just the faces
  // that were reached.
  if (record) {
    facesInAssemblyOrder_ = order;
    baseFacesForAssembly_ = bases;
    commonEdgesForAssembly_ = links;
  }
  return left.Size() == 0;
}

// ---- Candidates

bool VyrTopTearEdges::IsLinear(VyrEdge* edge, int face) const {
  VyrSurface* const surface = inputFaces_[face]->GetSurface();
  if (!surface) throw QuillonInputError(QuillonFault::Inconsistent);
  // On a plane the edge counts as linear whatever its shape.
  if (VyrAs<VyrPlane>(surface)) return true;
  // The list of directions may be shorter than the list of faces; a face beyond its end has no
  // known ruling.
  const int kept = face <= ruleDirections_.Size() ? ruleDirections_[face] : VyrIsoNone;
  VyrCrvParam start, end;
  VyrPCurve* const pcurve = edge->GetPCurve(inputFaces_[face], 2, nullptr, &start, &end);
  if (kept == VyrIsoNone || !pcurve) return false;
  const VyrSurParam from = pcurve->EvalSurParam(start), to = pcurve->EvalSurParam(end);
  // Builds the end point the edge would have if it followed the ruling exactly. From (2, 0) to
  // (2.1, 5) with U kept, the line runs to (2, 5); with V kept it runs to (2.1, 0). The p-curve is
  // then compared with that line within the factory's resolution.
  const VyrSurParam ruled = kept == VyrIsoU ? VyrSurParam(from.GetU(), to.GetV()) : VyrSurParam(to.GetU(), from.GetV());
  const VyrScratch<VyrPLine> rule(GetFactory(), GetFactory()->CreatePLine(surface, from, ruled));
  if (!rule.Get()) return false;
  const VyrCrvLimits limits = rule.Get()->GetLimits();
  const std::unique_ptr<VyrConfusionCrvCrv> confusion(
      VyrCreateConfusion(GetFactory(), GetSoftwareConfiguration(), pcurve, rule.Get(), GetFactory()->GetResolution(),
                         start, end, limits.GetLow(), limits.GetHigh()));
  confusion->SetOnlyWhole();
  confusion->Run();
  return confusion->IsConfused() != 0;
}

// An edge can stay as a fold only if it is linear on both of its faces; failing on one side is
// enough to force the tear.
bool VyrTopTearEdges::MustBeTorn(VyrEdge* edge, int first, int second) const {
  return !IsLinear(edge, first) || !IsLinear(edge, second);
}

// In a full pass torn comes in empty, so an edge is tested as if it were torn alone. In a later
// pass it already holds the forced and chosen edges, and the test asks whether one more can go.
void VyrTopTearEdges::FindCandidatesBetween(int first, int second, bool anew, VyrListPtrVyrEdge& torn,
                                            VyrListPtrVyrEdge& candidates) {
  const VyrListPtrVyrEdge common = GetCommonEdges(inputFaces_[first], inputFaces_[second]);
  // Two faces joined by a single edge would fall apart if it were torn, so from this version level
  // on its shape no longer forces a tear.
  const bool holdsAlone = VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_CheckEdgeLinearityFix) &&
                          inputFaces_.Size() == 2 && common.Size() == 1;
  int nbTearable = 0;
  for (VyrEdge* const edge : common) {
    // Linearity is examined in a full pass by rules alone; the cheaper conditions come first to
    // spare the curve comparison.
    const bool mustBeTorn = anew && unfoldType_ == kByRules && !holdsAlone && MustBeTorn(edge, first, second);
    if (edgesMustTear_.Locate(edge)) continue;
    torn.Append(edge);
    const bool canBeTorn = AreEdgesToTear(torn, false);
    torn.Remove(edge);
    if (canBeTorn) ++nbTearable;
    if (edgesToTear_.Locate(edge)) continue;
    if (mustBeTorn) {
      // Below this level an edge that must be torn is still recorded as such, even if tearing it
      // disconnects the faces.
      if (!canBeTorn && VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Unfold_ThrowOnImpossMustTearEdge)) {
        const std::unique_ptr<VyrTopOpInError> error(
            MakeDiagError("TopOpInTearingLeadsToNonConnexResult_ERR_7660", GetFactory(), {edge}));
        throw VyrTopOpInError(*error);
      }
      edgesMustTear_.Append(edge);
    } else if (canBeTorn) {
      candidates.Append(edge);
    }
  }
  // The edge count and the clusters belong to the full pass. Adding to them in a later pass would
  // count the same edges again.
  if (!anew) return;
  nbCommonEdges_ += common.Size();
  const bool mayBeClustered =
      treatAsCluster_ && (unfoldType_ == kByConnection ||
                          VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Unfold_ClusterEdgesToTear));
  // A pair of faces gives a cluster only if it shares several edges, each could be torn alone, and
  // they form one smooth chain.
  if (mayBeClustered && common.Size() > 1 && nbTearable == common.Size() && AreOneSmoothChain(common)) {
    clusters_.emplace_back(common);
  }
}

// A nonzero argument starts afresh and forgets earlier forced edges and clusters. Zero keeps them
// and looks for what can still be torn beside the current choice.
VyrListPtrVyrEdge VyrTopTearEdges::FindCandidateEdgesToTear(int compute) {
  const bool anew = compute != 0;
  VyrListPtrVyrEdge candidates, torn;
  if (anew) {
    nbCommonEdges_ = 0;
    edgesMustTear_.RemoveAll();
    clusters_.clear();
  } else {
    torn.Append(edgesMustTear_);
    torn.Append(edgesToTear_);
  }
  // Has to precede the count, since the pair loop dereferences the faces without a test.
  inputFaces_.RemoveNulls();
  // For the other unfold types the count is 0, so no pair is visited and the result is empty.
  const int count = unfoldType_ == kByRules || unfoldType_ == kByConnection ? inputFaces_.Size() : 0;
  for (int i = 1; i <= count; ++i) {
    // Starting at i + 1 visits a pair once: 4 faces give 6 pairs.
    for (int j = i + 1; j <= count; ++j) FindCandidatesBetween(i, j, anew, torn, candidates);
  }
  candidates.RemoveDuplicates();
  edgesCanTear_ = candidates;
  // Kept from the full pass because Choose judges proposals by it and falls back on it after a
  // failure.
  if (anew) tearableAlone_ = candidates;
  return candidates;
}

// Clusters are flattened into one list with a null after each: {a, b} and {c, d} become a, b,
// null, c, d, null.
VyrListPtrVyrCell VyrTopTearEdges::GetCommonEdgesCluster() const {
  VyrListPtrVyrCell edges;
  for (const VyrListPtrVyrCell& cluster : clusters_) {
    edges.Append(cluster);
    edges.Append(nullptr);
  }
  return edges;
}

// ---- Choice

void VyrTopTearEdges::CompleteClusters(VyrListPtrVyrEdge& edges) {
  // Choosing one edge of a cluster brings in the rest of it; untouched clusters stay out.
  for (const VyrListPtrVyrCell& cluster : clusters_) {
    const auto isChosen = [&](VyrCell* edge) { return edges.Locate(static_cast<VyrEdge*>(edge)) != 0; };
    if (std::none_of(cluster.begin(), cluster.end(), isChosen)) continue;
    for (VyrCell* const edge : cluster) edges.AppendIfAbsent(static_cast<VyrEdge*>(edge));
    // CountAmbiguities takes a cluster for one edge, but once chosen its edges are all in the torn
    // list. A cluster of 3 adds 2 here to make up for that.
    correctionForAmbiguities_ += cluster.Size() - 1;
  }
}

// Edges that must still be torn until the faces hang together as a tree. A cluster counts as one edge.
int VyrTopTearEdges::CountAmbiguities() const {
  // Take 3 faces with 5 common edges, 3 of them in one cluster. With nothing torn this gives 5 - 2
  // - 0 - 2 = 1. With the cluster torn the correction is 2, and 5 + 2 - 2 - 3 - 2 = 0.
  int nbEdges = nbCommonEdges_ + correctionForAmbiguities_;
  for (const VyrListPtrVyrCell& cluster : clusters_) nbEdges -= cluster.Size() - 1;
  // A choice made by Choose already includes the forced edges, so adding both lists would count
  // those twice.
  const int nbTorn = edgesToTear_.Size() ? edgesToTear_.Size() : edgesMustTear_.Size();
  return nbEdges - nbTorn - (inputFaces_.Size() - 1);
}

bool VyrTopTearEdges::Choose(const VyrListPtrVyrEdge& proposal, VyrListPtrVyrEdge& candidates,
                             VyrListPtrVyrEdge& refused) {
  VyrListPtrVyrEdge proposed(proposal), accepted;
  proposed.RemoveNulls();
  proposed.RemoveDuplicates();
  // A negative count means that no full pass has run. It must run before the lists and clusters it
  // fills are consulted.
  if (nbCommonEdges_ < 0) FindCandidateEdgesToTear(1);
  const bool knowsClusters = VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Unfold_ClusterEdgesToTear);
  // Reset first, because CompleteClusters adds to it.
  correctionForAmbiguities_ = 0;
  if (knowsClusters) CompleteClusters(proposed);
  for (VyrEdge* const edge : proposed) {
    (tearableAlone_.Locate(edge) || edgesMustTear_.Locate(edge) ? accepted : refused).Append(edge);
  }
  accepted.Append(edgesMustTear_);
  accepted.RemoveDuplicates();
  // If the faces would come apart the proposal is refused as a whole, and the state returns to no
  // chosen edges.
  if (!AreEdgesToTear(accepted, true)) {
    refused = proposal;
    candidates = edgesCanTear_ = tearableAlone_;
    edgesToTear_.RemoveAll();
    correctionForAmbiguities_ = 0;
    return false;
  }
  // Must be stored before the next call, which takes the edges already torn from this member.
  edgesToTear_ = accepted;
  candidates = FindCandidateEdgesToTear(0);
  if (knowsClusters && CountAmbiguities() == 0) candidates.RemoveAll();
  // A negative count would mean more edges torn than a tree of faces allows.
  return CountAmbiguities() >= 0;
}

unsigned char VyrTopTearEdges::SetEdgesToTear(const VyrListPtrVyrEdge& proposal, int& ambiguities,
                                              VyrListPtrVyrEdge& candidates, VyrListPtrVyrEdge& refused,
                                              VyrListPtrVyrEdge* nearSharpCorner, VyrListPtrVyrEdge* others) {
  candidates.RemoveAll();
  const bool isSound = Choose(proposal, candidates, refused);
  // Counted after the choice, so after a refusal it describes the state with no chosen edges.
  ambiguities = CountAmbiguities();
  if (unfoldType_ != kByRules && nearSharpCorner && others) RegroupEdgesToTear(candidates, *nearSharpCorner, *others);
  return isSound;
}

bool VyrTopTearEdges::IsSharpCorner(VyrVertex* vertex) const {
  VyrListPtrVyrCell around;
  TopologicalBasic::GetBnddCells(vertex, shellBody_, around);
  // A corner needs at least three edges around the vertex.
  if (around.Size() <= 2) return false;
  VyrListPtrVyrEdge sharp;
  for (VyrCell* const cell : around) {
    auto* const edge = static_cast<VyrEdge*>(cell);
    VyrListPtrVyrFace faces;
    TopologicalBasic::GetBnddFaces(edge, shellBody_, faces);
    // A vertex on the border of the shell or on an edge already chosen is open there and no longer
    // counts.
    if (faces.Size() == 1 || edgesToTear_.Locate(edge)) return false;
    const bool isSharp = faces.Size() == 2 && TopologicalBasic::CheckNormalContinuity(
                                                  GetSoftwareConfiguration(), faces[1], faces[2], vertex) == kSharp;
    if (isSharp) sharp.Append(edge);
  }
  constexpr double kUsualAngle = -1;
  // Two sharp edges that run smoothly into each other are one crease passing through, not a
  // corner. A single sharp edge, or three, does make one.
  const bool goesOn = sharp.Size() == 2 &&
                      TopologicalBasic::CheckTangencyContinuity(sharp[1], sharp[2], vertex, kUsualAngle) == kSmooth;
  return sharp.Size() && !goesOn;
}

void VyrTopTearEdges::RegroupEdgesToTear(const VyrListPtrVyrEdge& edges, VyrListPtrVyrEdge& nearSharpCorner,
                                         VyrListPtrVyrEdge& others) const {
  // The groups are built apart from the outputs, so an output may be the very list passed as
  // edges.
  VyrListPtrVyrEdge near, far;
  for (VyrEdge* const edge : edges) {
    (IsSharpCorner(edge->GetStartVertex()) || IsSharpCorner(edge->GetEndVertex()) ? near : far).Append(edge);
  }
  nearSharpCorner = near;
  others = far;
}

// ---- Run

void VyrTopTearEdges::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(shellBody_, VyrTopCheckJournalInputBody);
  VyrTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

// Called before anything is split, so a refusal leaves the shell unchanged. Edges with at most one
// face are not examined.
void VyrTopTearEdges::RequireOpenFaces() const {
  for (VyrEdge* const edge : edgesToTear_) {
    VyrListPtrVyrFace faces;
    if (edge) TopologicalBasic::GetBnddFaces(edge, shellBody_, faces);
    if (faces.Size() > 1 && std::ranges::any_of(faces, [](const VyrFace* face) { return face->IsFrozen(); })) {
      throw VyrWithReason(VyrTopOpIntError(15, "TopOpIntFrozenObject"), "faces of the shell are frozen: tear a copy");
    }
  }
}

int VyrTopTearEdges::RunOperator() {
  // Cleared so that a second run doesn't add to the records of the first.
  edgesMap_.clear();
  verticesMap_.clear();
  tornCells_.clear();
  if (VyrIsMissing({shellBody_})) return 0;
  RequireOpenFaces();
  VyrListPtrVyrVertex vertices;
  VyrListPtrVyrDomain loops;
  for (VyrEdge* const edge : edgesToTear_) {
    if (VyrIsMissing({edge})) continue;
    tornCells_.emplace_back(edge);
    // Vertices are only collected here and separated after the loop, once the edges meeting at
    // them have been split. Neighbouring edges share vertices, hence the check for duplicates.
    for (VyrVertex* const vertex : {edge->GetStartVertex(), edge->GetEndVertex()}) vertices.AppendIfAbsent(vertex);
    VyrListPtrVyrCell faces, made;
    // The pieces and their faces are asked for only when there is a journal. Without one both
    // lists stay empty and the record below holds just the input edge.
    UnMergeEdge(GetSoftwareConfiguration(), shellBody_, edge, &loops, localJournal_ ? &faces : nullptr,
                localJournal_ ? &made : nullptr);
    InputToOutputTearEdgesMap& record = edgesMap_.emplace_back();
    record.inputEdge = edge;
    for (int i = 1; i <= made.Size(); ++i) {
      record.outputEdges.Append(static_cast<VyrEdge*>(made[i]));
      record.faces.Append(static_cast<VyrFace*>(faces[i]));
      if (!localJournal_) continue;
      // The new edge is traced either to its own face or to the whole list of faces, depending on
      // perFaceOrigin_.
      localJournal_->ReportCreation(perFaceOrigin_ ? VyrListPtrVyrGeometry{faces[i]} : VyrListPtrVyrGeometry(faces),
                                    made[i]);
    }
  }
  for (VyrVertex* const vertex : vertices) SeparateVertex(vertex);
  // Several edges can lie on one loop, and it should be completed once, after the edges and
  // vertices have been split.
  loops.RemoveDuplicates();
  for (VyrDomain* const loop : loops) loop->Completed();
  return 0;
}

void VyrTopTearEdges::SeparateVertex(VyrVertex* vertex) {
  if (VyrIsMissing({vertex})) return;
  tornCells_.emplace_back(vertex);
  VyrListPtrVyrCell made;
  try {
    UnMergeVertex2(GetSoftwareConfiguration(), shellBody_, vertex, localJournal_ ? &made : nullptr);
  } catch (const VyrError& error) {
    // A vertex that can't be separated doesn't stop the run: the error becomes a warning and the
    // vertex gets no entry in verticesMap_.
    const auto warning = VyrRef<VyrKroDiagnosis>::Adopt(new VyrKroDiagnosis(error.GetMsgId(), error.GetCatalogue()));
    AppendWarning(warning.get());
    return;
  }
  InputToOutputTearVerticesMap& record = verticesMap_.emplace_back();
  record.inputVertex = vertex;
  for (VyrCell* const cell : made) {
    record.outputVertices.Append(static_cast<VyrVertex*>(cell));
    // Needs no test of the journal, because made has entries only when there is one.
    localJournal_->ReportCreation({vertex}, cell);
  }
}

// The pointer leads into the operator's own vector, so the caller must not free it, and the next
// run invalidates it. It is null when nothing was recorded.
int VyrTopTearEdges::GetInputToOutputTearEdgesMap(InputToOutputTearEdgesMap*& records) {
  records = edgesMap_.empty() ? nullptr : edgesMap_.data();
  return static_cast<int>(edgesMap_.size());
}
int VyrTopTearEdges::GetInputToOutputTearVerticesMap(InputToOutputTearVerticesMap*& records) {
  records = verticesMap_.empty() ? nullptr : verticesMap_.data();
  return static_cast<int>(verticesMap_.size());
}
