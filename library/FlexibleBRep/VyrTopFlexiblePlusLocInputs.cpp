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
  cells.RemoveDuplicates();
  if (!cells.Size() || cells.Locate(nullptr) || mode > 1) ThrowInvalidInput(kMissing);
}
}  // namespace

// ---- Questions

bool VyrTopFlexiblePlusLoc::HasNewSurface(const VyrFace* face) const {
  return std::ranges::any_of(given_.newSurfaces, [&](const VyrTopHealNewSurface& given) { return given.face == face; });
}

bool VyrTopFlexiblePlusLoc::HasNewPoint(const VyrVertex* vertex) const {
  return std::ranges::any_of(newPoints_, [&](const VyrFlexibleVertexPoint& given) { return given.vertex == vertex; });
}

const VyrTopFlexiblePlusLoc::FaceSet* VyrTopFlexiblePlusLoc::FindFaceSet(const VyrFace* face) const {
  const auto found = std::ranges::find_if(faceSets_, [&](const FaceSet& set) { return set.faces.Locate(face) != 0; });
  return found == faceSets_.end() ? nullptr : &*found;
}

VyrListPtrVyrEdge VyrTopFlexiblePlusLoc::GetMovedEdges() const {
  VyrListPtrVyrEdge edges;
  for (const EdgeSet& set : edgeSets_) {
    if (set.isActive) edges.Append(set.edges);
  }
  return edges;
}

void VyrTopFlexiblePlusLoc::RefuseGivenEdge(const VyrEdge* edge) const {
  const auto isIt = [&](const auto& given) { return given.edge == edge; };
  if (GetMovedEdges().Locate(edge) || given_.tangentEdges.Locate(edge) || borderBlocEdges_.Locate(edge) ||
      std::ranges::any_of(given_.resCurves, isIt) || std::ranges::any_of(given_.laydowns, isIt)) {
    ThrowInvalidInput(kOnce);
  }
}

void VyrTopFlexiblePlusLoc::RefuseGivenVertex(const VyrVertex* vertex) const {
  const auto isIt = [&](const VyrFlexibleVertexTransfo& given) { return given.vertex == vertex; };
  if (HasNewPoint(vertex) || std::ranges::any_of(vertexTransfos_, isIt)) ThrowInvalidInput(kOnce);
}

// ---- Moved cells

void VyrTopFlexiblePlusLoc::AddFaceSet(VyrListPtrVyrFace& faces, const VyrMathTransformation& transfo,
                                       unsigned int mode) {
  TidyCells(faces, mode);
  for (const VyrFace* const face : faces) {
    if (FindFaceSet(face) || HasNewSurface(face)) ThrowInvalidInput(kOnce);
  }
  FaceSet& set = faceSets_.emplace_back();
  set.faces = faces;
  set.transfo = transfo;
}

void VyrTopFlexiblePlusLoc::AddEdgeSet(VyrListPtrVyrEdge& edges, const VyrMathTransformation& transfo,
                                       unsigned int mode) {
  TidyCells(edges, mode);
  if (!edgesComeInSets_ && !edgeSets_.empty()) ThrowInvalidInput(kEdgesAndSets);
  const VyrListPtrVyrEdge moved = GetMovedEdges();
  for (const VyrEdge* const edge : edges) {
    if (moved.Locate(edge)) ThrowInvalidInput(kOnce);
  }
  edgesComeInSets_ = true;
  EdgeSet& set = edgeSets_.emplace_back();
  set.edges = edges;
  set.transfo = transfo;
}

void VyrTopFlexiblePlusLoc::AddEdge(VyrEdge* edge, const VyrMathTransformation& transfo, unsigned int mode) {
  if (VyrIsMissing({edge}) || mode > 1) ThrowInvalidInput(kMissing);
  if (edgesComeInSets_) ThrowInvalidInput(kEdgesAndSets);
  RefuseGivenEdge(edge);
  EdgeSet& set = edgeSets_.emplace_back();
  set.edges = {edge};
  set.transfo = transfo;
}

void VyrTopFlexiblePlusLoc::AddNewPoint(VyrVertex* vertex, const VyrMathPoint& point, unsigned int mode) {
  if (VyrIsMissing({vertex}) || mode > 1) ThrowInvalidInput(kMissing);
  RefuseGivenVertex(vertex);
  VyrFlexibleVertexPoint& given = newPoints_.emplace_back();
  given.vertex = vertex;
  given.point = point;
  given.mode = static_cast<int>(mode);
}

void VyrTopFlexiblePlusLoc::AddVertexTransfo(VyrVertex* vertex, const VyrMathTransformation& transfo,
                                             unsigned int mode) {
  if (VyrIsMissing({vertex}) || mode > 1) ThrowInvalidInput(kMissing);
  if (VyrTopHealIsSwitched("FlexPlus_NoTrReplace")) {
    RefuseGivenVertex(vertex);
    vertexTransfos_.push_back({vertex, transfo, static_cast<int>(mode)});
    return;
  }
  AddNewPoint(vertex, transfo * vertex->GetMathPoint(), mode);
  newPoints_.back().transfo = transfo;
}

// ---- New geometry

void VyrTopFlexiblePlusLoc::AddNewSurface(VyrFace* face, VyrSurface* surface, const VyrSurLimits* domain,
                                          short orientation) {
  if (!face || !surface || !domain) ThrowInvalidInput(kMissing);
  if (orientation != 1 && orientation != -1) ThrowInvalidInput("a sense is 1 or -1");
  if (FindFaceSet(face) || HasNewSurface(face)) ThrowInvalidInput(kOnce);
  given_.newSurfaces.push_back({face, surface, *domain, orientation});
  if (VyrAs<VyrTorus>(surface)) return;
  if (!IsAtLevel(VyrKroVersionLevel_FlexPlus_R31SP2_MixedInputs) || !VyrAs<VyrCone>(surface)) generalSurfaces_ = true;
}

void VyrTopFlexiblePlusLoc::AddCanoTgtEdge(VyrEdge* edge) {
  if (VyrIsMissing({edge})) ThrowInvalidInput(kMissing);
  RefuseGivenEdge(edge);
  given_.tangentEdges.Append(edge);
}

void VyrTopFlexiblePlusLoc::AddBorderBlocEdge(VyrEdge* edge) {
  if (VyrIsMissing({edge})) ThrowInvalidInput(kMissing);
  RefuseGivenEdge(edge);
  borderBlocEdges_.Append(edge);
}

void VyrTopFlexiblePlusLoc::AddLaydownEdge(VyrEdge* edge, VyrCurve* curve, const VyrCrvLimits& limits) {
  if (VyrIsMissing({edge, curve})) ThrowInvalidInput(kMissing);
  try {
    RefuseGivenEdge(edge);
  } catch (const VyrTopOpIntError&) {
    // Unfolding tools give an edge twice.
    if (!given_.edgeFolds.empty() && VyrTopHealIsSwitched("FlxForCRT_Enabled")) return;
    throw;
  }
  given_.laydowns.push_back({edge, curve, limits});
}

void VyrTopFlexiblePlusLoc::AddEdgeCurve(VyrEdge* edge, VyrEdgeCurve* curve, VyrPointOnEdgeCurve* start,
                                         VyrPointOnEdgeCurve* end) {
  if (VyrIsMissing({edge, curve})) ThrowInvalidInput(kMissing);
  for (const VyrPointOnEdgeCurve* const point : {start, end}) {
    if (point && point->GetEdgeCurve() != curve) ThrowInvalidInput("an end point lies on another curve");
  }
  RefuseGivenEdge(edge);
  VyrTopHealResCurve& given = given_.resCurves.emplace_back();
  given.edge = edge;
  given.curve = curve;
  given.start = start;
  given.end = end;
}

// ---- Changes of the topology

void VyrTopFlexiblePlusLoc::AddAdjChgEdge(VyrEdge* edge, VyrFace* currentFace, VyrFace* newFace) {
  VyrIsMissing({edge, currentFace, newFace});
  given_.adjFaceChanges.push_back({edge, currentFace, newFace});
}

void VyrTopFlexiblePlusLoc::InflateEdgFold(VyrEdge* edge, VyrFace* face, VyrEdge* edge1, VyrFace* face1, VyrEdge* edge2,
                                           VyrFace* face2) {
  VyrIsMissing({edge, face, edge1, face1, edge2, face2});
  given_.edgeFolds.push_back({edge, face, edge1, face1, edge2, face2});
}

void VyrTopFlexiblePlusLoc::InflateVtxFold(VyrVertex* vertex, VyrEdge* edge1, VyrFace* face1, VyrEdge* edge2,
                                           VyrFace* face2) {
  VyrIsMissing({vertex, edge1, face1});
  given_.vertexFolds.push_back({vertex, edge1, face1, edge2, face2});
}

void VyrTopFlexiblePlusLoc::VanishEdge(VyrEdge* edge) {
  if (!VyrIsMissing({edge})) given_.vanishingEdges.Append(edge);
}

void VyrTopFlexiblePlusLoc::VanishFace(VyrFace* face) {
  if (!VyrIsMissing({face})) given_.vanishingFaces.Append(face);
}

// ---- Options

void VyrTopFlexiblePlusLoc::SetLevelCRT(int level) {
  if (level != 100) ThrowInvalidInput("the only level is 100");
  options_.levelCRT = level;
  options_.checkResultMode = 0;
}

void VyrTopFlexiblePlusLoc::SetCheckResultMode(short mode) {
  if (mode < 0 || mode > 2 || (mode != 0 && options_.levelCRT != -1))
    ThrowInvalidInput("modes are 0 to 2, and 0 where the topology changes");
  options_.checkResultMode = mode;
}

void VyrTopFlexiblePlusLoc::SetInvarFacesMode(short mode) {
  if (mode < 0 || mode > 2) ThrowInvalidInput("modes are 0 to 2");
  invarFacesMode_ = mode;
}

// ---- Results

void VyrTopFlexiblePlusLoc::TakeResultBody(VyrBody*& body) {
  if (!resultBody_) ThrowInvalidInput("there is no result to take");
  body = std::exchange(resultBody_, nullptr);
}

VyrBody* VyrTopFlexiblePlusLoc::TakeInterruptedResult(VyrKroJournalList*& journal) {
  if (!outcome_.isInterrupted || !resultBody_) ThrowInvalidInput("there is no result to take");
  return TakeBodyWithJournal(journal);
}

VyrBody* VyrTopFlexiblePlusLoc::TakeRejectedResult(VyrKroJournalList*& journal) {
  if (!std::exchange(options_.keepsRejectedResult, false) || options_.checkResultMode != 2)
    ThrowInvalidInput("a rejected result is kept on demand, for one call, in check mode 2");
  VyrTopFlexibleBRepImp* const flexible = flexOperator_ ? flexOperator_->GetImplementation() : nullptr;
  if (VyrIsMissing({flexible})) return nullptr;
  if (!resultBody_ || !outcome_.isRejected || !flexible->GetAutoLightResult()) return nullptr;
  return TakeBodyWithJournal(journal);
}

VyrBody* VyrTopFlexiblePlusLoc::TakeBodyWithJournal(VyrKroJournalList*& journal) {
  if (VyrIsMissing({journal_, flexJournal_.get()})) return nullptr;
  VyrKroJournalList* const whole = new VyrKroJournalList(configuration_);
  journal_->Duplicate(whole);
  flexJournal_->Duplicate(whole);
  journal_ = nullptr;
  flexJournal_ = nullptr;
  journal = whole;
  return std::exchange(resultBody_, nullptr);
}
