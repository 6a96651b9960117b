/*
 * Gathers the inputs for one flexible operation on a body, refuses malformed ones, and passes on
 * what the engine can tell after the run. Most setters do not report a bad input at once: they
 * raise the shared flag hasInvalidInput_, and usually store nothing. Accepted inputs collect in
 * given_, in the sets of moved faces and in the vertex lists, which the trial runs and the dump
 * read later. The questions at the end need engine_ and answer false or null as long as there is
 * none.
 */
#include "VyrTopFlexiblePlusImp.h"

#include <algorithm>

#include "FlexiblePlusSupport.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrGeoInput.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrOperatorIds.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrPointOnSurface.h"
#include "VyrSurface.h"
#include "VyrTopFlexiblePlusLoc.h"
#include "VyrTopHealSwitch.h"
#include "VyrTopTools.h"
#include "VyrTransfoManager.h"
#include "VyrVertex.h"

// What a caller gives, and what he may ask after the run.

namespace {
// Compares addresses, not contents. The field to look at comes in as a pointer to member, so one
// helper serves records of different kinds, for example the face of a new surface or the edge of a
// laydown.
template <class Records, class Member, class Cell>
bool HasRecordOf(const Records& records, Member member, const Cell* cell) {
  return std::ranges::any_of(records, [&](const auto& record) { return record.*member == cell; });
}

bool IsMode(int mode) {
  return mode == 0 || mode == 1;
}
}  // namespace

VyrTopFlexiblePlusImp::VyrTopFlexiblePlusImp(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body)
    : body_(body), factory_(factory) {
  SetOperatorId(VyrOperatorId_FlexiblePlus.c_str());
  VyrIsMissing({factory, topData, body});
  // The body is tested again because the check above does not stop the constructor when something
  // is null. A body without exact topology ends the construction with an exception, so no operator
  // comes into being for it.
  if (body && !VyrTopTools::IsAKroExactTopology(body)) throw VyrTopOpIntError("TopOpIntNotImplemented");
  SetFactory(factory);
  SetTopData(topData);
  configuration_ = GetSoftwareConfiguration();
  VyrIsMissing({configuration_});
  dbgMode_ = times_.areTaken = VyrTopHealIsSwitched("FlexPlus_DbgMode");
  trials_.useCopy = VyrTopHealIsSwitched("FlexPlus_DbgSimCRT");
  // A trial on a copy counts as local too. RunDebugCRT can therefore demand areLocal for both
  // kinds and choose between them by useCopy.
  trials_.areLocal = trials_.useCopy || VyrTopHealIsSwitched("FlexPlus_DbgLocCRT");
  // Vertex inputs need the version level, and neither of the two switches may be on. If this is
  // false, the vertex setters flag their input as invalid.
  takesVertices_ = VyrIsAtLevel(configuration_, VyrKroVersionLevel_FlexPlus_R25SP1) &&
                   !VyrTopHealIsSwitched("Inactivate_FlexPlus_ProtoVtxT3D") &&
                   !VyrTopHealIsSwitched("Inactivate_VyrQMOProject_Flexible", "3");
  // The switch wins over the level in both directions: "1" allows edge sets below the level, "0"
  // forbids them although the level is reached. With neither value set, the level decides.
  takesEdgeSets_ = VyrTopHealIsSwitched("VyrFlxLstEdg_Std", "1") ||
                   (VyrIsAtLevel(configuration_, VyrKroVersionLevel_FlexPlus_R29SP3_LstEdg) &&
                    !VyrTopHealIsSwitched("VyrFlxLstEdg_Std", "0"));
  regroupsEdgeSets_ = VyrTopHealIsSwitched("VyrFlxLstEdg_Rec", "1");
  if (times_.areTaken) times_.total.Start();
  if (dbgMode_ && body) {
    const VyrString line = "\n" + VyrString(91, '=');
    VyrKroOutput::GetOut() << "\n"
                           << line << line
                           << "\n                                  FlexiblePlus : iPart = " << body->GetTag() << line
                           << line << "\n";
  }
}

VyrTopFlexiblePlusImp::~VyrTopFlexiblePlusImp() {
  // The engine goes before the geometry below, so it is no longer there when the points and the
  // shown body leave the factory.
  engine_.reset();
  // Without a result the surfaces are still the caller's alone.
  for (VyrPoint* const point : surfacePoints_) factory_->Remove(point, resultBody_ ? 1 : 0);
  if (shownInputs_) factory_->Remove(shownInputs_);
  // The same flag decided in the constructor whether the clock was started, so Stop has its Start.
  if (!times_.areTaken) return;
  times_.total.Stop();
  VyrKroOutput::GetOut() << " Perfs p_Total : ";
  times_.total.WriteResults();
}

// ---- Moved faces and vertices

bool VyrTopFlexiblePlusImp::IsGivenFace(const VyrFace* face) const {
  // A face can have a new surface or a transformation, but not both and neither of them twice.
  // SetFacesTransfo and SetFaceSurface both ask here, so the order of the two calls does not
  // matter.
  return HasRecordOf(given_.newSurfaces, &VyrTopHealNewSurface::face, face) ||
         std::ranges::any_of(faceSets_, [&](const auto& set) { return set.cells.Locate(face) != 0; });
}

bool VyrTopFlexiblePlusImp::HasGivenVertex(const VyrVertex* vertex) const {
  // The same rule for vertices: a transformation and a target point exclude each other.
  return HasRecordOf(vertexTransfos_, &VyrFlexibleVertexTransfo::vertex, vertex) ||
         HasRecordOf(newPoints_, &VyrFlexibleVertexPoint::vertex, vertex);
}

void VyrTopFlexiblePlusImp::SetFacesTransfo(VyrListPtrVyrFace& faces, const VyrMathTransformation& transfo,
                                            const VyrRawCollint* modes) {
  // This shortens the caller's own list. A face named twice in one call is thus no error, while a
  // face known from an earlier call is one.
  faces.RemoveDuplicates();
  if (!faces.Size() || faces.Locate(nullptr)) hasInvalidInput_ = true;
  // The test has to come before the set is stored, or the faces would find themselves in it. A set
  // with bad faces is flagged but stored all the same.
  for (const VyrFace* const face : faces) {
    if (IsGivenFace(face)) hasInvalidInput_ = true;
  }
  faceSets_.push_back({faces, transfo, TakeModes(modes, faces.Size())});
}

void VyrTopFlexiblePlusImp::SetVertexTransfo(VyrVertex* vertex, const VyrMathTransformation& transfo, int mode) {
  // This raises the flag without leaving: a vertex that is otherwise in order is still stored.
  if (!takesVertices_) hasInvalidInput_ = true;
  if (!vertex || HasGivenVertex(vertex) || !IsMode(mode)) {
    hasInvalidInput_ = true;
  } else {
    vertexTransfos_.push_back({vertex, transfo, mode});
  }
}

void VyrTopFlexiblePlusImp::SetVerticesTransfo(VyrListPtrVyrVertex& vertices, const VyrMathTransformation& transfo,
                                               const VyrRawCollint* modes) {
  if (!vertices.Size()) hasInvalidInput_ = true;
  const VyrRawCollint taken = TakeModes(modes, vertices.Size());
  // The lists count from 1. A vertex listed twice is refused at its second turn, because the first
  // turn has already recorded it; duplicates are not removed here as they are for faces.
  for (int i = 1; i <= vertices.Size(); ++i) SetVertexTransfo(vertices[i], transfo, taken[i]);
}

void VyrTopFlexiblePlusImp::SetVertexPoint(VyrVertex* vertex, const VyrMathPoint& point, int mode) {
  if (!takesVertices_) hasInvalidInput_ = true;
  // Coordinates that are infinite or not a number are refused here, before they can reach any
  // computation.
  if (!vertex || HasGivenVertex(vertex) || !IsMode(mode) || !VyrIsFinite(point)) {
    hasInvalidInput_ = true;
    return;
  }
  VyrFlexibleVertexPoint& given = newPoints_.emplace_back();
  given.vertex = vertex;
  given.point = point;
  given.mode = mode;
}

// ---- New geometry

void VyrTopFlexiblePlusImp::SetFaceSurface(VyrFace* face, VyrSurface* surface, const VyrSurLimits* domain,
                                           short orientation) {
  // A wrong orientation does not just raise the flag as the null and duplicate tests below do; it
  // goes through ThrowInvalidInput.
  if (orientation != 1 && orientation != -1) ThrowInvalidInput();
  if (!face || !surface || !domain || IsGivenFace(face)) {
    hasInvalidInput_ = true;
    return;
  }
  given_.newSurfaces.push_back({face, surface, *domain, orientation});
  // The surface has a user as long as the operator lives.
  VyrPoint* const point = factory_->CreatePointOnSurface(surface, surface->GetDefaultParam());
  // Kept so that the destructor can remove the point again.
  if (!VyrIsMissing({point})) surfacePoints_.Append(point);
}

void VyrTopFlexiblePlusImp::SetCanoTgtEdge(VyrEdge* edge) {
  if (!edge || IsTangentOrMoved(edge)) {
    hasInvalidInput_ = true;
  } else {
    given_.tangentEdges.Append(edge);
  }
}

void VyrTopFlexiblePlusImp::SetResCurve(VyrEdge* edge, VyrEdgeCurve* curve, VyrPointOnEdgeCurve* start,
                                        VyrPointOnEdgeCurve* end) {
  // A missing end point is allowed, but one that is given must lie on this very curve and not on
  // another one of the same shape.
  const auto isElsewhere = [&](const VyrPointOnEdgeCurve* point) { return point && point->GetEdgeCurve() != curve; };
  if (!edge || !curve || isElsewhere(start) || isElsewhere(end) ||
      HasRecordOf(given_.resCurves, &VyrTopHealResCurve::edge, edge)) {
    hasInvalidInput_ = true;
  } else {
    given_.resCurves.push_back({edge, curve, start, end, std::nullopt, 0});
  }
}

void VyrTopFlexiblePlusImp::SetLayTrBrdrEdge(VyrEdge* edge) {
  if (!edge || borderBlocEdges_.Locate(edge)) {
    hasInvalidInput_ = true;
  } else {
    borderBlocEdges_.Append(edge);
  }
}

void VyrTopFlexiblePlusImp::SetLaydownEdge(VyrEdge* edge, VyrCurve* curve, const VyrCrvLimits& limits) {
  if (!edge || !curve || HasRecordOf(given_.laydowns, &VyrTopHealLaydown::edge, edge)) {
    hasInvalidInput_ = true;
  } else {
    given_.laydowns.push_back({edge, curve, limits});
  }
}

// ---- Changes of the topology

void VyrTopFlexiblePlusImp::VanishEdge(VyrEdge* edge) {
  // Naming an edge twice is no error here, unlike in the setters that keep one record per edge.
  // The casts to void give both branches the same type.
  edge ? void(given_.vanishingEdges.AppendIfAbsent(edge)) : void(hasInvalidInput_ = true);
}

void VyrTopFlexiblePlusImp::VanishFace(VyrFace* face) {
  face ? void(given_.vanishingFaces.AppendIfAbsent(face)) : void(hasInvalidInput_ = true);
}

void VyrTopFlexiblePlusImp::ChangeAdjFace(VyrEdge* edge, VyrFace* currentFace, VyrFace* newFace) {
  if (!edge || !currentFace || !newFace || HasRecordOf(given_.adjFaceChanges, &VyrTopHealAdjFaceChange::edge, edge)) {
    hasInvalidInput_ = true;
  } else {
    given_.adjFaceChanges.push_back({edge, currentFace, newFace});
  }
}

void VyrTopFlexiblePlusImp::InflateEdge(VyrEdge* edge, VyrFace* face, short orientation, VyrEdge* edge1, VyrFace* face1,
                                        VyrEdge* edge2, VyrFace* face2) {
  if (orientation != 1 && orientation != -1) {
    hasInvalidInput_ = true;
    return;
  }
  // The shorter overload does the checks and tells nothing back, so the growth of the list shows
  // whether the fold was accepted. With two folds known, an accepted one makes three and its
  // orientation is appended; after a refused one the list still has two, and no orientation is
  // added that would belong to no fold.
  const std::size_t known = given_.edgeFolds.size();
  InflateEdge(edge, face, edge1, face1, edge2, face2);
  if (given_.edgeFolds.size() > known) foldOrientations_.Append(orientation);
}

void VyrTopFlexiblePlusImp::InflateEdge(VyrEdge* edge, VyrFace* face, VyrEdge* edge1, VyrFace* face1, VyrEdge* edge2,
                                        VyrFace* face2) {
  if (!edge || !face || !edge1 || !face1 || !edge2 || !face2 ||
      HasRecordOf(given_.edgeFolds, &VyrTopHealEdgeFold::edge, edge)) {
    hasInvalidInput_ = true;
  } else {
    given_.edgeFolds.push_back({edge, face, edge1, face1, edge2, face2});
  }
}

void VyrTopFlexiblePlusImp::InflateVertex(VyrVertex* vertex, VyrEdge* edge1, VyrFace* face1, VyrEdge* edge2,
                                          VyrFace* face2) {
  // The second edge and face may be null, which stands for a fold with a single face. Vertex and
  // first pair are required.
  if (!vertex || !edge1 || !face1 || HasRecordOf(given_.vertexFolds, &VyrTopHealVertexFold::vertex, vertex)) {
    hasInvalidInput_ = true;
  } else {
    given_.vertexFolds.push_back({vertex, edge1, face1, edge2, face2});
  }
}

// ---- Options

void VyrTopFlexiblePlusImp::SetFreezeOff() {
  options_.freezeBody = false;
  SetFreezeMode(0);
}

void VyrTopFlexiblePlusImp::SetCheckResultMode(short mode) {
  // A mode outside 0 to 2 is flagged but stored nevertheless.
  if (mode < 0 || mode > 2) hasInvalidInput_ = true;
  options_.checkResultMode = mode;
  // With regrouping switched on, this call also prepares the edge sets, so it matters whether it
  // comes before or after the edges are given. RunOnSubset calls it after all cells have been
  // copied.
  if (regroupsEdgeSets_) PrepareEdgeSets();
}

// ---- Questions after the run

bool VyrTopFlexiblePlusImp::GetFullMoveDone() {
  // The test comes first so that a null engine is not followed. Before a run has made one, the
  // answer is false.
  return !VyrIsMissing({engine_.get()}) && engine_->GetFullMoveDone();
}

bool VyrTopFlexiblePlusImp::GetFlexDone() {
  return !VyrIsMissing({engine_.get()}) && engine_->GetFlexDone();
}

void VyrTopFlexiblePlusImp::ReservedQuery(int, int) {
  VyrIsMissing({engine_.get()});
}

VyrBody* VyrTopFlexiblePlusImp::GetInterruptedResult(VyrKroJournalList*& journal) {
  // Without an engine the result is null, and journal keeps the value the caller passed in.
  return VyrIsMissing({engine_.get()}) ? nullptr : engine_->TakeInterruptedResult(journal);
}

VyrBody* VyrTopFlexiblePlusImp::GetRejectedResult(VyrKroJournalList*& journal) {
  return VyrIsMissing({engine_.get()}) ? nullptr : engine_->TakeRejectedResult(journal);
}
