/*
 * Gathers the places that the join could not merge or is unsure of, and turns them into warnings,
 * failsafe diagnoses or errors. While merging goes on, edges are put into `warned_` or `refused_`;
 * CheckUnmergedEdges empties both, and throws if an edge was refused. Doubts about shared cells,
 * junctions and ambiguous vertices are told only in the warning mode that IsWarningWanted tests.
 * The last two methods look for faces that may keep a shell from being built and wrap them in an
 * error for the caller.
 */
#include <algorithm>
#include <memory>

#include "NewTopoProtectedUtilities.h"
#include "VyrBody.h"
#include "VyrConfusionCrvCrv.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHybNewAssembleShell.h"
#include "VyrHybNewFace.h"
#include "VyrHybNewFaceBounding.h"
#include "VyrHybNewVertex.h"
#include "VyrIsMissing.h"
#include "VyrJoinDiagnosis.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrShell.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrWire.h"

// What the join tells of places that it could not join, or is not sure of.

namespace {

constexpr int kWarn = 701;  // warning mode in which doubtful results are told

bool HasSeveralBodies(const VyrHybNewCell* cell) {
  return cell->GetBodies().size() > 1;
}

// Compares the curves by which two borders describe an edge, each between its own end parameters:
// `ends` holds two for the first curve and two for the second. The tolerance of the join decides
// whether they count as one.
bool RunTogether(VyrHybNewAssembleShell& join, const VyrHybNewFaceBounding& a, const VyrHybNewFaceBounding& b) {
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
  for (std::size_t i = 0; i < uses.size(); ++i) {
    for (std::size_t j = i + 1; j < uses.size(); ++j) {
      // Uses from the same body are not compared. Without a pair from different bodies the answer
      // is false, which WarnOfSharedCells takes as disagreement.
      if (getBody(uses[i]) != getBody(uses[j]) && agree(uses[i], uses[j])) return true;
    }
  }
  return false;
}

}  // namespace

bool VyrHybNewAssembleShell::IsWarningWanted() const {
  return GetWarningMode() == VyrKroWarning(kWarn);
}

void VyrHybNewAssembleShell::StoreSuppressedFaces(VyrFace* face) {
  if (VyrIsMissing({face})) return;
  // The body is made with the first suppressed face, so it stays null when there is none. Each
  // face gets a shell of its own.
  if (!suppressBody_) suppressBody_ = GetFactory()->CreateBody();
  VyrShell* const shell = suppressBody_->CreateShell();
  shell->AddCell(face);
  suppressBody_->AddDomain(shell);
}

void VyrHybNewAssembleShell::AppendEdgeForWarningBody(VyrHybNewEdge* edge) {
  // Edges collected here lead to a warning, while those of AppendEdgeForErrorBody make
  // CheckUnmergedEdges throw.
  edge->CreateDiagnosisBodies(warned_.faces, warned_.edges);
}

void VyrHybNewAssembleShell::AppendEdgeForErrorBody(VyrHybNewEdge* edge) {
  edge->CreateDiagnosisBodies(refused_.faces, refused_.edges);
}

void VyrHybNewAssembleShell::ForgetFindings() {
  warned_ = {};
  refused_ = {};
}

void VyrHybNewAssembleShell::WarnOfDisassembledEdges() {
  AppendWarning(VyrMakeDiagnosis("TopOpIntJoinWngOnRBE_ERR_6620", warned_.faces, warned_.edges).get());
  // Emptied once told, so that a later call does not repeat the same edges.
  warned_ = {};
}

// Gives back the diagnosis and, through `faceBodies`, the bodies made to show the faces, which
// TellDiscardedFaces uses again. The location has three parts: these bodies, the input bodies
// concerned, and the bodies of the edges.
VyrRef<VyrKroDiagnosis> VyrHybNewAssembleShell::MakeDiagnosisWithInputs(const char* key, const VyrListPtrVyrCell& faces,
                                                                        const VyrListPtrVyrCell& edges,
                                                                        VyrListPtrVyrBody& faceBodies) {
  VyrCellHashTable faceTable, edgeTable;
  faceTable.Insert(faces);
  edgeTable.Insert(edges);
  VyrListPtrVyrBody concerned, edgeBodies;
  NewTopoProtectedUtilities::CreateBodiesForError(GetInputBodies(), GetFactory(), GetSoftwareConfiguration(), concerned,
                                                  faceTable, faceBodies, &edgeTable, &edgeBodies);
  const VyrRef<VyrKroDiagnosis> diagnosis = VyrMakeDiagnosis(key);
  diagnosis->SetLocationWithInputBodies(faceBodies, concerned, edgeBodies);
  return diagnosis;
}

void VyrHybNewAssembleShell::TellDiscardedFaces(const VyrListPtrVyrCell& faces, const VyrListPtrVyrCell& edges,
                                                const char* key) {
  if (GetSuppressMode()) return;  // they stand in the body of suppressed faces
  VyrListPtrVyrBody shown;
  const VyrRef<VyrKroDiagnosis> diagnosis = MakeDiagnosisWithInputs(key, faces, edges, shown);
  // Without failsafe mode the join ends here. What follows runs only when the join is to go on
  // without these faces.
  if (!GetFailsafeMode()) VyrThrowDiagnosis(key, diagnosis);
  for (VyrBody* body : shown) {
    // Duplicates are added because the shown bodies already serve as the location of the
    // diagnosis.
    AddBodyFromSuppressedFaces(NewTopoProtectedUtilities::DuplicateOnlyBody(body, GetSoftwareConfiguration()));
  }
  AppendFailsafeDiagnosis(diagnosis.get());
}

void VyrHybNewAssembleShell::CheckUnmergedEdges() {
  // Warnings go first, since the refused edges below end the method with an error and the warnings
  // would be lost.
  if (!warned_.IsEmpty()) WarnOfDisassembledEdges();
  if (!refused_.IsEmpty()) {
    const auto diagnosis = VyrMakeDiagnosis("TopOpIntJoinStopOnRBE_ERR_6619", refused_.faces, refused_.edges);
    // The diagnosis already holds the bodies, so the lists can be emptied. This has to come before
    // the throw, or the findings would remain for the next check.
    ForgetFindings();
    VyrThrowDiagnosis("TopOpIntJoinError_ERR_6618", diagnosis);
  }
  if (!IsWarningWanted()) return;
  const char* const key = IsAtLevel(VyrKroVersionLevel_Join_NewNonManifoldWarning) ? "TopOpIntJoinNonManifold_ERR_6624"
                                                                                   : "TopOpIntJoinNonManifold_ERR_6623";
  // The two kinds of doubt are tested separately, so one run can give both warnings under the same
  // key.
  if (GetNonManifoldAllowed_InternalValue() >= 1) WarnOfJunctions(key);
  if (ambiguousVertexMet_ && IsAtLevel(VyrKroVersionLevel_NewJoin_WngOnNonManifold_Case1)) {
    WarnOfAmbiguousVertices(key);
  }
}

// Merged edges with three faces or more.
void VyrHybNewAssembleShell::WarnOfJunctions(const char* key) {
  VyrListPtrVyrCell faces, edges;
  for (const auto& edge : edges_) {
    // Edges that already stood in the inputs are left out, whatever their number of faces. A merge
    // of two sheets gives two borders and is not told; a third sheet on the same edge makes three,
    // and it is.
    const bool isMerged = !edge->IsRemoved() && edge->IsShared() && !edge->IsInitialEdge();
    if (isMerged && edge->GetFaceBorders().size() >= 3) edge->CollectOriginalCells(faces, edges);
  }
  if (!faces.Size()) return;
  VyrListPtrVyrBody shown;
  AppendWarning(MakeDiagnosisWithInputs(key, faces, edges, shown).get());
}

void VyrHybNewAssembleShell::WarnOfAmbiguousVertices(const char* key) {
  VyrHybMergeFilters& filter = GetOrCreateMergeFilter(1, 0);
  Edges around;
  for (std::size_t i = 0, count = vertices_.size(); i < count; ++i) {
    VyrHybNewVertex& vertex = *vertices_[i];
    // The edges go into a table, so an edge between two ambiguous vertices is shown once.
    if (!vertex.IsRemoved() && vertex.WasAmbiguous()) vertex.CollectMergeableEdges(around, filter);
  }
  if (!around.Size()) return;
  VyrListPtrVyrBody faceBodies, edgeBodies;
  for (VyrHybNewEdge* edge : around) edge->CreateDiagnosisBodies(faceBodies, edgeBodies);
  AppendWarning(VyrMakeDiagnosis(key, faceBodies, edgeBodies).get());
}

void VyrHybNewAssembleShell::WarnOfSharedCells() {
  VyrListPtrVyrCell faces, edges, vertices;
  int nbEdges = 0, nbVertices = 0;
  for (const auto& face : faces_) {
    // A shared face is told without further tests, unlike the edges and vertices below.
    if (!face->IsRemoved() && HasSeveralBodies(face.get())) faces.Append(face->GetOriginCell());
  }
  // Edges and vertices are only told when the bodies do not agree on where they are. A shared face tells its border.
  for (const auto& edge : edges_) {
    if (edge->IsRemoved() || !HasSeveralBodies(edge.get())) continue;
    // Counts each shared edge, told or not. The dump sets it against the number told: 5/2 means
    // five shared edges, two of them with a warning.
    ++nbEdges;
    const auto getFace = [](const VyrHybNewFaceBounding* border) { return border->GetFace(); };
    if (std::ranges::any_of(edge->GetFaceBorders(), HasSeveralBodies, getFace)) continue;
    // GetSingleBody is enough here, because edges with a face in several bodies were left out just
    // above.
    const auto getBody = [](const VyrHybNewFaceBounding* border) { return border->GetFace()->GetSingleBody(); };
    const auto agree = [this](const auto* a, const auto* b) { return RunTogether(*this, *a, *b); };
    if (!DoBodiesAgree(edge->GetFaceBorders(), getBody, agree)) edges.Append(edge->GetOriginCell());
  }
  for (const auto& vertex : vertices_) {
    if (vertex->IsRemoved() || !HasSeveralBodies(vertex.get())) continue;
    ++nbVertices;
    // An edge in several bodies accounts for its vertices in the same way as a shared face
    // accounts for its edges.
    if (std::ranges::any_of(vertex->GetEdges(), HasSeveralBodies)) continue;
    const auto agree = [&](const VyrHybNewEdge* a, const VyrHybNewEdge* b) {
      // Finds at which end of each edge the vertex lies, 1 for the start and 2 for the end. If it
      // starts `a` and ends `b`, point 1 of the borders of `a` is compared with point 2 of those
      // of `b`.
      const int ends[2] = {a->GetStartVertex() == vertex.get() ? 1 : 2, b->GetStartVertex() == vertex.get() ? 1 : 2};
      return std::ranges::any_of(a->GetFaceBorders(), [&](const VyrHybNewFaceBounding* p) {
        return std::ranges::any_of(b->GetFaceBorders(), [&](const VyrHybNewFaceBounding* q) {
          // One pair of borders within the tolerance is enough, and a distance equal to the
          // tolerance still agrees.
          return (p->GetPoint(ends[0]) - q->GetPoint(ends[1])).Norm() <= GetTolerance();
        });
      });
    };
    const auto getBody = [](const VyrHybNewEdge* edge) { return edge->GetSingleBody(); };
    if (!DoBodiesAgree(vertex->GetEdges(), getBody, agree)) vertices.Append(vertex->GetOriginCell());
  }
  const auto warn = [this](const char* key, const VyrListPtrVyrCell& cells) {
    if (cells.Size()) AppendWarning(VyrMakeDiagnosis(key, {MakeBodyOfCells(cells)}).get());
  };
  warn("TopOpInJoinSharedFaces_ERR_6614", faces);
  warn("TopOpInJoinSharedCells_ERR_6613", edges);
  warn("TopOpInJoinSharedCells_ERR_6615", vertices);
  if (!IsDumpActive()) return;
  VyrKroOutput::GetOut() << "VyrHybNewAssembleShell::WarningForSharedCells_NewAlgo\n"
                         << "   NbSharedFaces                        = " << faces.Size() << "\n"
                         << "   NbSharedEdges/NbWarningOnEdges       = " << nbEdges << "/" << edges.Size() << "\n"
                         << "   NbSharedVertices/NbWarningOnVertices = " << nbVertices << "/" << vertices.Size()
                         << "\n";
}

// ---- Faces that keep a shell from being built

VyrHybNewAssembleShell::Culprits VyrHybNewAssembleShell::FindCulprits() const {
  constexpr double kFolded = 170;
  Culprits culprits;
  // These are the faces that CreateHybFaces set aside. Those removed since then no longer count.
  for (VyrHybNewFace* face : facesToSearch_) {
    if (face->IsRemoved()) continue;
    culprits.faces.Insert(face);
    culprits.touchingThemselves.Append(face->GetOriginCell());
  }
  for (const auto& edge : edges_) {
    // A fold is an edge with exactly two borders whose angle is above 170: 175 counts, 170 does
    // not.
    if (edge->IsRemoved() || edge->GetFaceBorders().size() != 2 || edge->GetAngle() <= kFolded) continue;
    VyrHybNewFace* const faces[2] = {edge->GetHFace(1), edge->GetHFace(2)};
    // A face that touches itself is already told as such, so its folds are not told a second time.
    if (facesToSearch_.Contains(faces[0]) || facesToSearch_.Contains(faces[1])) continue;
    edge->CollectOriginalCells(culprits.foldedFaces, culprits.folds);
    for (VyrHybNewFace* face : faces) culprits.faces.Insert(face);
  }
  return culprits;
}

std::unique_ptr<VyrError> VyrHybNewAssembleShell::MakeErrorOfCulprits() {
  const Culprits culprits = FindCulprits();
  auto error = std::make_unique<VyrTopOpInError>("TopOpIntJoinError_ERR_6618");
  if (culprits.touchingThemselves.Size()) {
    VyrListPtrVyrBody bodies;
    // Each face that touches itself gets its own body, whereas the folded faces below go together
    // into one and their edges into another.
    for (VyrCell* face : culprits.touchingThemselves) bodies.Append(MakeBodyOfSeparateCells({face}));
    error->AppendDiagnosis(VyrMakeDiagnosis("TopOpIntHybOpInvalidAutoIntersectFace_ERR_7555", bodies).get());
  }
  if (culprits.folds.Size()) {
    error->AppendDiagnosis(VyrMakeDiagnosis("TopOpInJoinRazorBladeEdges_ERR_6616",
                                            {MakeBodyOfSeparateCells(culprits.foldedFaces)},
                                            {MakeBodyOfSeparateCells(culprits.folds)})
                               .get());
  }
  // Null means that no culprit was found. Otherwise the caller owns the error and decides whether
  // to throw it; nothing is thrown here.
  if (error->IsEmpty()) return nullptr;
  return error;
}
