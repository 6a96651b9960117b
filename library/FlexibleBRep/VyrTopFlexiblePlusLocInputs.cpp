/*
 * Takes the requests of a caller into the pass and hands the results out. Methods that move cells
 * or give new geometry check their arguments before they append, so a refused call leaves the pass
 * as it was. Whether the requests suit each other is settled later by Init, when all of them are
 * known. Cells are recorded as pointers to the caller's own. The Take methods empty the member
 * that holds the body, so a result can be taken once.
 */
#include <algorithm>

#include "FlexiblePlusSupport.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCone.h"
#include "VyrEdge.h"
#include "VyrEnvironment.h"
#include "VyrFace.h"
#include "VyrIsMissing.h"
#include "VyrKroVersionLevels.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrTopFlexibleBRep.h"
#include "VyrTopFlexibleBRepImp.h"
#include "VyrTopFlexiblePlusLoc.h"
#include "VyrTopHealSwitch.h"
#include "VyrTorus.h"
#include "VyrVertex.h"

// What a caller may give to the engine, and what he takes from it.

namespace {
constexpr const char *kMissing = "an input is missing, or its mode is neither 0 nor 1",
                     *kOnce = "a cell that moves or has new geometry takes no second change",
                     *kEdgesAndSets = "edges are moved one by one, or in sets";

template <class Cell>
void TidyCells(VyrListPtr<Cell>& cells, unsigned int mode) {
  // The list is the caller's own, so its duplicates are gone for him too. As mode is unsigned, a
  // negative number arrives as a large one and is refused with the rest.
  cells.RemoveDuplicates();
  if (!cells.Size() || cells.Locate(nullptr) || mode > 1) ThrowInvalidInput(kMissing);
}
}  // namespace

// ---- Questions

void VyrTopFlexiblePlusLoc::RefuseGivenEdge(const VyrEdge* edge) const {
  const auto isIt = [&](const auto& given) { return given.edge == edge; };
  // An edge can already stand in five places: among the moved edges, the tangent ones, the border
  // edges, the given curves and the laydowns. A further kind of request that gives an edge its
  // geometry has to be looked up here as well, or one edge could take two changes.
  if (pass_.GetMovedEdges().Locate(edge) || pass_.given.tangentEdges.Locate(edge) ||
      pass_.borderBlocEdges.Locate(edge) || std::ranges::any_of(pass_.given.resCurves, isIt) ||
      std::ranges::any_of(pass_.given.laydowns, isIt)) {
    ThrowInvalidInput(kOnce);
  }
}

void VyrTopFlexiblePlusLoc::RefuseGivenVertex(const VyrVertex* vertex) const {
  const auto isIt = [&](const VyrFlexibleVertexTransfo& given) { return given.vertex == vertex; };
  // A new point and a transformation both decide the place of the vertex, so either one excludes
  // the other.
  if (pass_.FindNewPoint(vertex) || std::ranges::any_of(pass_.vertexTransfos, isIt)) ThrowInvalidInput(kOnce);
}

// ---- Moved cells

void VyrTopFlexiblePlusLoc::AddFaceSet(VyrListPtrVyrFace& faces, const VyrMathTransformation& transfo,
                                       unsigned int mode) {
  TidyCells(faces, mode);
  for (const VyrFace* const face : faces) {
    if (pass_.FindFaceSet(face) || pass_.HasNewSurface(face)) ThrowInvalidInput(kOnce);
  }
  // Made after the last check, so no half-filled set is left by a refusal. The reference points
  // into the vector and must be used up before another set is added.
  VyrFlexiblePass::FaceSet& set = pass_.faceSets.emplace_back();
  set.faces = faces;
  set.transfo = transfo;
}

void VyrTopFlexiblePlusLoc::AddEdgeSet(VyrListPtrVyrEdge& edges, const VyrMathTransformation& transfo,
                                       unsigned int mode) {
  TidyCells(edges, mode);
  // AddEdge leaves edgesComeInSets false, so sets that exist without the flag come from single
  // edges.
  if (!pass_.edgesComeInSets && !pass_.edgeSets.empty()) ThrowInvalidInput(kEdgesAndSets);
  const VyrListPtrVyrEdge moved = pass_.GetMovedEdges();
  for (const VyrEdge* const edge : edges) {
    if (moved.Locate(edge)) ThrowInvalidInput(kOnce);
  }
  // Raised after the checks, so that a refused first call does not shut out AddEdge.
  pass_.edgesComeInSets = true;
  VyrFlexiblePass::EdgeSet& set = pass_.edgeSets.emplace_back();
  set.edges = edges;
  set.transfo = transfo;
  set.mayStay = mode == 1;
}

void VyrTopFlexiblePlusLoc::AddEdge(VyrEdge* edge, const VyrMathTransformation& transfo, unsigned int mode) {
  if (VyrIsMissing({edge}) || mode > 1) ThrowInvalidInput(kMissing);
  if (pass_.edgesComeInSets) ThrowInvalidInput(kEdgesAndSets);
  RefuseGivenEdge(edge);
  VyrFlexiblePass::EdgeSet& set = pass_.edgeSets.emplace_back();
  // A single edge is stored as a set of one, so later steps can loop over sets without a special
  // case.
  set.edges = {edge};
  set.transfo = transfo;
  set.mayStay = mode == 1;
}

void VyrTopFlexiblePlusLoc::AddNewPoint(VyrVertex* vertex, const VyrMathPoint& point, unsigned int mode) {
  if (VyrIsMissing({vertex}) || mode > 1) ThrowInvalidInput(kMissing);
  RefuseGivenVertex(vertex);
  VyrFlexibleVertexPoint& given = pass_.newPoints.emplace_back();
  given.vertex = vertex;
  given.point = point;
  given.mode = static_cast<int>(mode);
}

void VyrTopFlexiblePlusLoc::AddVertexTransfo(VyrVertex* vertex, const VyrMathTransformation& transfo,
                                             unsigned int mode) {
  if (VyrIsMissing({vertex}) || mode > 1) ThrowInvalidInput(kMissing);
  // With the switch on, the transformation itself is kept. Otherwise the vertex gets its target as
  // a new point: one at (1, 0, 0) that moves by 5 along x is recorded with (6, 0, 0).
  if (VyrTopHealIsSwitched("FlexPlus_NoTrReplace")) {
    RefuseGivenVertex(vertex);
    pass_.vertexTransfos.push_back({vertex, transfo, static_cast<int>(mode)});
    return;
  }
  AddNewPoint(vertex, transfo * vertex->GetMathPoint(), mode);
  // AddNewPoint has either thrown or appended its entry at the end, so the last one belongs to
  // this vertex.
  pass_.newPoints.back().transfo = transfo;
}

// ---- New geometry

void VyrTopFlexiblePlusLoc::AddNewSurface(VyrFace* face, VyrSurface* surface, const VyrSurLimits* domain,
                                          short orientation) {
  if (!face || !surface || !domain) ThrowInvalidInput(kMissing);
  if (orientation != 1 && orientation != -1) ThrowInvalidInput("a sense is 1 or -1");
  if (pass_.FindFaceSet(face) || pass_.HasNewSurface(face)) ThrowInvalidInput(kOnce);
  pass_.given.newSurfaces.push_back({face, surface, *domain, orientation});
  // A torus never raises the flag, and from the MixedInputs level on a cone does not either; below
  // that level a cone counts like any other surface. Once raised, the flag makes Init demand a
  // positive levelCRT.
  if (VyrAs<VyrTorus>(surface)) return;
  if (!pass_.IsAtLevel(VyrKroVersionLevel_FlexPlus_R31SP2_MixedInputs) || !VyrAs<VyrCone>(surface))
    generalSurfaces_ = true;
}

void VyrTopFlexiblePlusLoc::AddCanoTgtEdge(VyrEdge* edge) {
  if (VyrIsMissing({edge})) ThrowInvalidInput(kMissing);
  RefuseGivenEdge(edge);
  pass_.given.tangentEdges.Append(edge);
}

void VyrTopFlexiblePlusLoc::AddBorderBlocEdge(VyrEdge* edge) {
  if (VyrIsMissing({edge})) ThrowInvalidInput(kMissing);
  RefuseGivenEdge(edge);
  // Its image is read from the face set on whose border it lies; if there is none, ComputeImages
  // throws.
  pass_.borderBlocEdges.Append(edge);
}

void VyrTopFlexiblePlusLoc::AddLaydownEdge(VyrEdge* edge, VyrCurve* curve, const VyrCrvLimits& limits) {
  if (VyrIsMissing({edge, curve})) ThrowInvalidInput(kMissing);
  // After an edge fold has been given, and with the switch on, an edge that is already taken is
  // passed over in silence and its earlier entry stays. This depends on the order of calls: the
  // fold has to come before the repeated laydown. Otherwise the exception goes on unchanged.
  try {
    RefuseGivenEdge(edge);
  } catch (const VyrTopOpIntError&) {
    // Unfolding tools give an edge twice.
    if (!pass_.given.edgeFolds.empty() && VyrTopHealIsSwitched("FlxForCRT_Enabled")) return;
    throw;
  }
  pass_.given.laydowns.push_back({edge, curve, limits});
}

void VyrTopFlexiblePlusLoc::AddEdgeCurve(VyrEdge* edge, VyrEdgeCurve* curve, VyrPointOnEdgeCurve* start,
                                         VyrPointOnEdgeCurve* end) {
  if (VyrIsMissing({edge, curve})) ThrowInvalidInput(kMissing);
  // Either end point may be null, but one that is given must refer to this very curve object.
  for (const VyrPointOnEdgeCurve* const point : {start, end}) {
    if (point && point->GetEdgeCurve() != curve) ThrowInvalidInput("an end point lies on another curve");
  }
  RefuseGivenEdge(edge);
  VyrTopHealResCurve& given = pass_.given.resCurves.emplace_back();
  given.edge = edge;
  given.curve = curve;
  given.start = start;
  given.end = end;
}

// ---- Changes of the topology

void VyrTopFlexiblePlusLoc::AddAdjChgEdge(VyrEdge* edge, VyrFace* currentFace, VyrFace* newFace) {
  VyrIsMissing({edge, currentFace, newFace});
  // Not compared with other requests here, since the vanishing faces that belong to it may be
  // given later; CheckCRTInputs looks at them together.
  pass_.given.adjFaceChanges.push_back({edge, currentFace, newFace});
}

void VyrTopFlexiblePlusLoc::InflateEdgFold(VyrEdge* edge, VyrFace* face, VyrEdge* edge1, VyrFace* face1, VyrEdge* edge2,
                                           VyrFace* face2) {
  VyrIsMissing({edge, face, edge1, face1, edge2, face2});
  pass_.given.edgeFolds.push_back({edge, face, edge1, face1, edge2, face2});
}

void VyrTopFlexiblePlusLoc::InflateVtxFold(VyrVertex* vertex, VyrEdge* edge1, VyrFace* face1, VyrEdge* edge2,
                                           VyrFace* face2) {
  VyrIsMissing({vertex, edge1, face1});
  pass_.given.vertexFolds.push_back({vertex, edge1, face1, edge2, face2});
}

void VyrTopFlexiblePlusLoc::VanishEdge(VyrEdge* edge) {
  // A missing edge is passed over, not refused with an exception as in AddEdge.
  if (!VyrIsMissing({edge})) pass_.given.vanishingEdges.Append(edge);
}

void VyrTopFlexiblePlusLoc::VanishFace(VyrFace* face) {
  if (!VyrIsMissing({face})) pass_.given.vanishingFaces.Append(face);
}

// ---- Options

void VyrTopFlexiblePlusLoc::SetLevelCRT(int level) {
  if (level != 100) ThrowInvalidInput("the only level is 100");
  pass_.options.levelCRT = level;
  // A check mode chosen earlier is lost here, and from now on SetCheckResultMode accepts nothing
  // but 0.
  pass_.options.checkResultMode = 0;
}

void VyrTopFlexiblePlusLoc::SetCheckResultMode(short mode) {
  if (mode < 0 || mode > 2 || (mode != 0 && pass_.options.levelCRT != -1))
    ThrowInvalidInput("modes are 0 to 2, and 0 where the topology changes");
  pass_.options.checkResultMode = mode;
}

void VyrTopFlexiblePlusLoc::SetInvarFacesMode(short mode) {
  if (mode < 0 || mode > 3) ThrowInvalidInput("modes are 0 to 3");
  pass_.invarFacesMode = mode;
}

// ---- Results

void VyrTopFlexiblePlusLoc::TakeResultBody(VyrBody*& body) {
  if (!resultBody_) ThrowInvalidInput("there is no result to take");
  // The member is emptied as the body is handed over, so a second call throws instead of giving
  // the same body twice.
  body = std::exchange(resultBody_, nullptr);
}

VyrBody* VyrTopFlexiblePlusLoc::TakeInterruptedResult(VyrKroJournalList*& journal) {
  if (!outcome_.isInterrupted || !resultBody_) ThrowInvalidInput("there is no result to take");
  return TakeBodyWithJournal(journal);
}

VyrBody* VyrTopFlexiblePlusLoc::TakeRejectedResult(VyrKroJournalList*& journal) {
  // The wish is withdrawn as it is read, so it serves one call whatever comes of it, even if the
  // check mode is then refused.
  if (!std::exchange(pass_.options.keepsRejectedResult, false) || pass_.options.checkResultMode != 2)
    ThrowInvalidInput("a rejected result is kept on demand, for one call, in check mode 2");
  VyrTopFlexibleBRepImp* const flexible = flexOperator_ ? flexOperator_->GetImplementation() : nullptr;
  if (VyrIsMissing({flexible})) return nullptr;
  // Having no rejected result is not an error: the caller gets null, and a body that is present
  // stays in resultBody_.
  if (!resultBody_ || !outcome_.isRejected || !flexible->GetAutoLightResult()) return nullptr;
  return TakeBodyWithJournal(journal);
}

VyrBody* VyrTopFlexiblePlusLoc::TakeBodyWithJournal(VyrKroJournalList*& journal) {
  // Both journals are needed for a complete account; if one is missing, the body stays where it is
  // and journal is not touched.
  if (VyrIsMissing({journal_, flexJournal_.get()})) return nullptr;
  VyrKroJournalList* const whole = new VyrKroJournalList(pass_.configuration);
  // The entries of journal_ go in before those of flexJournal_, so the merged list begins with
  // what this operator reported itself. Both members are emptied afterwards, and a further call
  // ends at the check above.
  journal_->Duplicate(whole);
  flexJournal_->Duplicate(whole);
  journal_ = nullptr;
  flexJournal_ = nullptr;
  journal = whole;
  return std::exchange(resultBody_, nullptr);
}
