/*
 * Gathers what went wrong or looks doubtful in a join and turns it into warnings, failsafe
 * diagnoses or errors. Edges are first noted in two stores, one for warnings and one for refusals;
 * later calls build a diagnosis from a store and empty it. Other methods search the working copies
 * directly, for junctions of three or more faces, for cells shared between bodies, and for faces
 * that keep a shell from being built. Bodies of discarded faces are kept until somebody takes them
 * or Clear removes them.
 */
#include "JoinFindings.h"

#include <algorithm>
#include <utility>

#include "JoinCells.h"
#include "NewTopoProtectedUtilities.h"
#include "VyrBody.h"
#include "VyrConfusionCrvCrv.h"
#include "VyrErrors.h"
#include "VyrExtHybAssemble.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHybNewEdge.h"
#include "VyrHybNewFace.h"
#include "VyrHybNewFaceBounding.h"
#include "VyrHybNewVertex.h"
#include "VyrJoinDiagnosis.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"

namespace {

constexpr int kWarn = 701;  // warning mode in which doubtful results are told

bool HasSeveralBodies(const VyrHybNewCell* cell) {
  return cell->GetBodies().size() > 1;
}

// The first two parameters limit the curve of a, the last two that of b. They are filled while the
// curves are fetched, so the test compares just the stretches the borders use, within the
// tolerance of the join.
bool RunTogether(VyrExtHybAssemble& join, const VyrHybNewFaceBounding& a, const VyrHybNewFaceBounding& b) {
  VyrCrvParam ends[4];
  VyrCurve* const curves[2] = {a.GetCurveAndLimits(nullptr, &ends[0], &ends[1]),
                               b.GetCurveAndLimits(nullptr, &ends[2], &ends[3])};
  const std::unique_ptr<VyrConfusionCrvCrv> test(VyrCreateConfusion(join.GetFactory(), join.GetSoftwareConfiguration(),
                                                                    curves[0], curves[1], join.GetTolerance(), ends[0],
                                                                    ends[1], ends[2], ends[3]));
  test->Run();
  return test->IsConfused();
}

// The input bodies of the two agree on where the cell is: `agree` holds for one pair of them at least.
template <class Uses, class GetBody, class Agree>
bool DoBodiesAgree(const Uses& uses, GetBody getBody, Agree agree) {
  // Each pair is tried once: three uses give 0-1, 0-2 and 1-2. Pairs from the same body are
  // skipped, and the first agreement ends the search. With fewer than two uses the answer is
  // false.
  for (std::size_t i = 0; i < uses.size(); ++i) {
    for (std::size_t j = i + 1; j < uses.size(); ++j) {
      if (getBody(uses[i]) != getBody(uses[j]) && agree(uses[i], uses[j])) return true;
    }
  }
  return false;
}

}  // namespace

// JoinCells makes this object while it is itself still being built. That works because only
// GetJoin is asked here, and the reference behind it is set before.
JoinFindings::JoinFindings(JoinCells& cells) : cells_(cells), join_(cells.GetJoin()) {}

void JoinFindings::Clear() {
  // Taking the list also empties it, so a body that somebody fetched earlier is not removed here.
  for (VyrBody* body : TakeBodiesOfDiscardedFaces()) join_.GetFactory()->Remove(body);
  suspects_.RemoveAll();
}

bool JoinFindings::IsWarningWanted() const {
  return join_.GetWarningMode() == VyrKroWarning(kWarn);
}

// Nothing is told yet. The bodies wait in the store until WarnOfDisassembledEdges or
// ThrowForMobiusReason uses them.
void JoinFindings::AppendEdgeForWarningBody(VyrHybNewEdge* edge) {
  edge->CreateDiagnosisBodies(warned_.faces, warned_.edges);
}

// These lead to an error in CheckUnmergedEdges or ThrowForMobiusReason, not to a warning.
void JoinFindings::AppendEdgeForErrorBody(VyrHybNewEdge* edge) {
  edge->CreateDiagnosisBodies(refused_.faces, refused_.edges);
}

void JoinFindings::WarnOfDisassembledEdges() {
  if (warned_.IsEmpty()) return;
  join_.AppendWarning(VyrMakeDiagnosis("TopOpIntJoinWngOnRBE_ERR_6620", warned_.faces, warned_.edges).get());
  // Emptied because this method is called from several places, and the same edges would be told
  // again.
  warned_ = {};
}

void JoinFindings::WarnOfDoubleFaces() {
  if (!IsWarningWanted()) return;
  for (const auto& edge : cells_.GetEdges()) {
    // Only edges that the join has made count, and only those with exactly two borders.
    const bool isMerged = !edge->IsRemoved() && !edge->IsInitialEdge() && edge->GetFaceBorders().size() == 2;
    if (isMerged && edge->IsHiddenSeam() && edge->GetAngle() > kRazorBladeAngle) AppendEdgeForWarningBody(edge.get());
  }
  // This also tells what was put in the store before this search.
  WarnOfDisassembledEdges();
}

void JoinFindings::ThrowForMobiusReason() {
  // Both stores are copied and then emptied before the throw, so that nothing of this failure
  // turns up in a later message. Without any face bodies, a diagnosis without a location is used
  // and the edge bodies are left out.
  VyrListPtrVyrBody faceBodies(warned_.faces), edgeBodies(warned_.edges);
  faceBodies.Append(refused_.faces);
  edgeBodies.Append(refused_.edges);
  warned_ = refused_ = {};
  VyrThrowDiagnosis("TopOpIntJoinError_ERR_6618",
                    faceBodies.Size() ? VyrMakeDiagnosis("TopOpIntJoinUnoriSkin_ERR_6622", faceBodies, edgeBodies)
                                      : VyrMakeDiagnosis("TopOpIntJoinUnoriSkin_ERR_6621"));
}

VyrListPtrVyrBody JoinFindings::TakeBodiesOfDiscardedFaces() {
  return std::exchange(bodiesOfDiscardedFaces_, {});
}

// The face bodies made for the diagnosis are also handed back through the last parameter, as
// TellDiscardedFaces goes on to duplicate them.
VyrRef<VyrKroDiagnosis> JoinFindings::MakeDiagnosisWithInputs(const char* key, const VyrListPtrVyrCell& faces,
                                                              const VyrListPtrVyrCell& edges,
                                                              VyrListPtrVyrBody& faceBodies) {
  VyrCellHashTable faceTable, edgeTable;
  faceTable.Insert(faces);
  edgeTable.Insert(edges);
  VyrListPtrVyrBody concerned, edgeBodies;
  NewTopoProtectedUtilities::CreateBodiesForError(join_.GetInputBodies(), join_.GetFactory(),
                                                  join_.GetSoftwareConfiguration(), concerned, faceTable, faceBodies,
                                                  &edgeTable, &edgeBodies);
  const VyrRef<VyrKroDiagnosis> diagnosis = VyrMakeDiagnosis(key);
  diagnosis->SetLocationWithInputBodies(faceBodies, concerned, edgeBodies);
  return diagnosis;
}

void JoinFindings::TellDiscardedFaces(const VyrListPtrVyrCell& faces, const VyrListPtrVyrCell& edges, const char* key) {
  if (join_.GetSuppressMode()) return;  // they stand in the body of suppressed faces
  VyrListPtrVyrBody shown;
  const VyrRef<VyrKroDiagnosis> diagnosis = MakeDiagnosisWithInputs(key, faces, edges, shown);
  // Outside failsafe mode the run ends here with an error.
  if (!join_.GetFailsafeMode()) VyrThrowDiagnosis(key, diagnosis);
  // Duplicates are kept, so the bodies handed out later are not the ones that the diagnosis refers
  // to.
  for (VyrBody* body : shown) {
    bodiesOfDiscardedFaces_.Append(
        NewTopoProtectedUtilities::DuplicateOnlyBody(body, join_.GetSoftwareConfiguration()));
  }
  join_.AppendFailsafeDiagnosis(diagnosis.get());
}

void JoinFindings::CheckUnmergedEdges() {
  // Warnings go out before the refusals are looked at, since the throw below would otherwise take
  // them with it.
  WarnOfDisassembledEdges();
  if (!refused_.IsEmpty()) {
    // The diagnosis is made before the stores are emptied, because it is built from their lists.
    const auto diagnosis = VyrMakeDiagnosis("TopOpIntJoinStopOnRBE_ERR_6619", refused_.faces, refused_.edges);
    warned_ = refused_ = {};
    VyrThrowDiagnosis("TopOpIntJoinError_ERR_6618", diagnosis);
  }
  if (IsWarningWanted() && cells_.GetMerges().WasAmbiguousVertexMet() &&
      join_.IsAtLevel(VyrKroVersionLevel_NewJoin_WngOnNonManifold_Case1)) {
    WarnOfAmbiguousVertices();
  }
}

const char* JoinFindings::GetJunctionKey() const {
  return join_.IsAtLevel(VyrKroVersionLevel_Join_NewNonManifoldWarning) ? "TopOpIntJoinNonManifold_ERR_6624"
                                                                        : "TopOpIntJoinNonManifold_ERR_6623";
}

void JoinFindings::WarnOfJunctions() {
  if (!IsWarningWanted() || join_.GetNonManifoldAllowed_InternalValue() < 1) return;
  VyrListPtrVyrCell faces, edges;
  for (const auto& edge : cells_.GetEdges()) {
    const bool isMerged = !edge->IsRemoved() && edge->IsShared() && !edge->IsInitialEdge();
    // Two faces at an edge are the ordinary case; from the third on it is a junction. Edges that
    // came in with the inputs are not told, as the join did not make them.
    if (isMerged && edge->GetFaceBorders().size() >= 3) edge->CollectOriginalCells(faces, edges);
  }
  if (!faces.Size()) return;
  VyrListPtrVyrBody shown;
  join_.AppendWarning(MakeDiagnosisWithInputs(GetJunctionKey(), faces, edges, shown).get());
}

void JoinFindings::WarnOfAmbiguousVertices() {
  VyrHybMergeFilters& filter = cells_.GetMerges().GetOrCreateMergeFilter(1, 0);
  // An edge between two ambiguous vertices is met twice, but the table holds it once.
  VyrHashTable<VyrHybNewEdge> around;
  // The walk goes by index up to a count taken beforehand, so it would hold even if vertices were
  // added meanwhile; those would not be visited.
  for (std::size_t i = 0, count = cells_.GetVertices().size(); i < count; ++i) {
    VyrHybNewVertex& vertex = *cells_.GetVertices()[i];
    if (!vertex.IsRemoved() && vertex.WasAmbiguous()) vertex.CollectMergeableEdges(around, filter);
  }
  if (!around.Size()) return;
  VyrListPtrVyrBody faceBodies, edgeBodies;
  for (VyrHybNewEdge* edge : around) edge->CreateDiagnosisBodies(faceBodies, edgeBodies);
  join_.AppendWarning(VyrMakeDiagnosis(GetJunctionKey(), faceBodies, edgeBodies).get());
}

void JoinFindings::WarnOfSharedCells() {
  VyrListPtrVyrCell faces, edges, vertices;
  int nbEdges = 0, nbVertices = 0;
  for (const auto& face : cells_.GetFaces()) {
    if (!face->IsRemoved() && HasSeveralBodies(face.get())) faces.Append(face->GetOriginCell());
  }
  // Edges and vertices are only told when the bodies do not agree on where they are. A shared face tells its border.
  for (const auto& edge : cells_.GetEdges()) {
    if (edge->IsRemoved() || !HasSeveralBodies(edge.get())) continue;
    // Counted before the tests below, so the dump can show both numbers: 5/2 means five shared
    // edges, of which two are told.
    ++nbEdges;
    const auto getFace = [](const VyrHybNewFaceBounding* border) { return border->GetFace(); };
    // Past this point no face at the edge belongs to several bodies, which is what the use of
    // GetSingleBody below rests on.
    if (std::ranges::any_of(edge->GetFaceBorders(), HasSeveralBodies, getFace)) continue;
    const auto getBody = [](const VyrHybNewFaceBounding* border) { return border->GetFace()->GetSingleBody(); };
    const auto agree = [this](const auto* a, const auto* b) { return RunTogether(join_, *a, *b); };
    if (!DoBodiesAgree(edge->GetFaceBorders(), getBody, agree)) edges.Append(edge->GetOriginCell());
  }
  for (const auto& vertex : cells_.GetVertices()) {
    if (vertex->IsRemoved() || !HasSeveralBodies(vertex.get())) continue;
    ++nbVertices;
    // As with the faces above: a shared edge already speaks for its vertices, and the edges that
    // are left have a single body.
    if (std::ranges::any_of(vertex->GetEdges(), HasSeveralBodies)) continue;
    const auto agree = [&](const VyrHybNewEdge* a, const VyrHybNewEdge* b) {
      // The number of the end at which the edge meets this vertex: 1 for its start, otherwise 2. A
      // closed edge, with the vertex at both ends, gives 1.
      const int ends[2] = {a->GetStartVertex() == vertex.get() ? 1 : 2, b->GetStartVertex() == vertex.get() ? 1 : 2};
      // One pair of borders is enough, if their points lie no farther apart than the tolerance. A
      // distance equal to it still agrees.
      return std::ranges::any_of(a->GetFaceBorders(), [&](const VyrHybNewFaceBounding* p) {
        return std::ranges::any_of(b->GetFaceBorders(), [&](const VyrHybNewFaceBounding* q) {
          return (p->GetPoint(ends[0]) - q->GetPoint(ends[1])).Norm() <= join_.GetTolerance();
        });
      });
    };
    const auto getBody = [](const VyrHybNewEdge* edge) { return edge->GetSingleBody(); };
    if (!DoBodiesAgree(vertex->GetEdges(), getBody, agree)) vertices.Append(vertex->GetOriginCell());
  }
  // All cells of a kind go into one body and one warning; an empty list gives none.
  const auto warn = [this](const char* key, const VyrListPtrVyrCell& cells) {
    if (cells.Size()) join_.AppendWarning(VyrMakeDiagnosis(key, {join_.MakeBodyOfCells(cells)}).get());
  };
  warn("TopOpInJoinSharedFaces_ERR_6614", faces);
  warn("TopOpInJoinSharedCells_ERR_6613", edges);
  warn("TopOpInJoinSharedCells_ERR_6615", vertices);
  if (!join_.IsDumpActive()) return;
  VyrKroOutput::GetOut() << "VyrHybNewAssembleShell::WarningForSharedCells_NewAlgo\n"
                         << "   NbSharedFaces                        = " << faces.Size() << "\n"
                         << "   NbSharedEdges/NbWarningOnEdges       = " << nbEdges << "/" << edges.Size() << "\n"
                         << "   NbSharedVertices/NbWarningOnVertices = " << nbVertices << "/" << vertices.Size()
                         << "\n";
}

// ---- Faces that keep a shell from being built

JoinFindings::Culprits JoinFindings::SearchCulprits() const {
  constexpr double kFolded = 170;
  Culprits culprits;
  // Suspects come first, since the search for folds below leaves out the edges beside them. Those
  // removed in the meantime are no longer culprits.
  for (VyrHybNewFace* face : suspects_) {
    if (face->IsRemoved()) continue;
    culprits.faces.Insert(face);
    culprits.touchingThemselves.Append(face->GetOriginCell());
  }
  for (const auto& edge : cells_.GetEdges()) {
    // A fold lies between exactly two faces and needs an angle above the limit: 175 counts, 170
    // does not.
    if (edge->IsRemoved() || edge->GetFaceBorders().size() != 2 || edge->GetAngle() <= kFolded) continue;
    VyrHybNewFace* const faces[2] = {edge->GetHFace(1), edge->GetHFace(2)};
    // A fold beside a suspect is left out, so that a face already under suspicion is not told
    // again for another reason.
    if (suspects_.Contains(faces[0]) || suspects_.Contains(faces[1])) continue;
    edge->CollectOriginalCells(culprits.foldedFaces, culprits.folds);
    for (VyrHybNewFace* face : faces) culprits.faces.Insert(face);
  }
  return culprits;
}

std::unique_ptr<VyrError> JoinFindings::MakeErrorOfCulprits() const {
  const Culprits culprits = SearchCulprits();
  auto error = std::make_unique<VyrTopOpInError>("TopOpIntJoinError_ERR_6618");
  if (culprits.touchingThemselves.Size()) {
    VyrListPtrVyrBody bodies;
    // Each face gets a body of its own here, while the folds below share one body for their faces
    // and one for their edges.
    for (VyrCell* face : culprits.touchingThemselves) bodies.Append(join_.MakeBodyOfSeparateCells({face}));
    error->AppendDiagnosis(VyrMakeDiagnosis("TopOpIntHybOpInvalidAutoIntersectFace_ERR_7555", bodies).get());
  }
  if (culprits.folds.Size()) {
    error->AppendDiagnosis(VyrMakeDiagnosis("TopOpInJoinRazorBladeEdges_ERR_6616",
                                            {join_.MakeBodyOfSeparateCells(culprits.foldedFaces)},
                                            {join_.MakeBodyOfSeparateCells(culprits.folds)})
                               .get());
  }
  // Null means that no culprit was found, so the caller has to test for it before raising.
  if (error->IsEmpty()) return nullptr;
  return error;
}
