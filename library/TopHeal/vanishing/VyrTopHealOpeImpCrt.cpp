/*
 * Prepares the model for vanishing faces and later carries the outcome over to the result body.
 * UpdateInputsForCRT settles the orientations and end points of given curves. ChangeHealModel
 * marks corners, neighbours and cylinders before it rewrites the vanishing faces, either with
 * edges that pass to other faces or with edges that simply go, and CompleteForCRT adds the
 * surroundings of the faces that remain. SwitchToHealedGeometry_crt then works on the result, with
 * loops changed after the edge curves and before the surfaces. The lists and marks in container_
 * link these phases.
 */
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealContext.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealErrors.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealOpeImp.h"
#include "VyrTopHealVertex.h"

// Changes the model before anything is healed: faces vanish, and the edges around them go or change sides.

namespace {
// One face of the edge fulfils the condition, and the other one has a new surface.
template <class Test>
bool IsBesideNewSurface(VyrTopHealEdge* edge, Test test) {
  if (edge->GetNbFaces() != 2) return false;
  VyrTopHealFace* const first = edge->GetFaceAt(1);
  VyrTopHealFace* const second = edge->GetFaceAt(2);
  // Just one side may meet the test, so an edge between two vanished faces fails as much as one
  // that touches none.
  if (test(first) == test(second)) return false;
  return (test(first) ? second : first)->HasReplacedSurface();
}

bool IsVanished(const VyrTopHealFace* face) {
  return face->IsVanished();
}

// A vertex of the border of vanishing faces, with the edge that leads round each of them.
struct Corner {
  VyrTopHealVertex* vertex;
  // Edges and faces go by the same index: edges[1] lies on faces[1]. As long as edges[1] is null,
  // the vertex has been reached once and isn't shared.
  VyrTopHealEdge* edges[2];
  VyrTopHealFace* faces[2];
};

short FindCrtCode(const Corner& corner) {
  const bool vanish[2] = {corner.edges[0]->IsToVanish(), corner.edges[1]->IsToVanish()};
  const bool change[2] = {corner.edges[0]->HasReplacingFace(), corner.edges[1]->HasReplacingFace()};
  // The pairs come before the single cases, since a corner with code 8 or 10 would also match the
  // test for 6. A vanishing edge beside one with a replacing face gives 10, and a vanishing edge
  // beside a plain one gives 6. Two plain edges have no code and end in the throw.
  if (vanish[0] && vanish[1]) return 8;
  if (change[0] && change[1]) return 9;
  if ((vanish[0] && change[1]) || (change[0] && vanish[1])) return 10;
  if (vanish[0] || vanish[1]) return 6;
  if (change[0] || change[1]) return 7;
  VyrThrowNotImplemented();
}
}  // namespace

void VyrTopHealOpeImp::UpdateInputsForCRT() {
  Require(modes_.crt != 0);
  // Orientations come first, because the next step tells the ends of each curve apart as start and
  // end.
  UpdateEdgOris_CRT();
  UpdateInputPoecs_CRT();
}

void VyrTopHealOpeImp::UpdateEdgOris_CRT() {
  for (int i = 1; i <= container_->GetNbScarEdges(); ++i) container_->GetScarEdge(i)->UpdateEdgOri_CRT();
}

// Each end vertex of given curves gets the mean of their ends as its place. The other edges there grow by the way from
// its former place.
void VyrTopHealOpeImp::UpdateInputPoecs_CRT() {
  struct Mean {
    VyrTopHealVertex* vertex;
    VyrMathVector sum;
    int count;
  };
  std::vector<Mean> means;
  const auto add = [&](VyrTopOpVertex* end, const VyrPointOnEdgeCurve* point) {
    // A null point means that the curve gives no place for this end. A vertex that gets no point
    // from any curve has no entry and so no new target.
    if (!point) return;
    VyrTopHealVertex* const vertex = VyrCastToHealObject(end);
    const auto known =
        std::find_if(means.begin(), means.end(), [&](const Mean& mean) { return mean.vertex == vertex; });
    // A new entry starts at 0 and is counted up at once, so the division below has a count of at
    // least 1. Two curves ending at (0,0,0) and (2,0,0) sum to (2,0,0) and place their vertex at
    // (1,0,0).
    Mean& mean = known == means.end() ? means.emplace_back(Mean{vertex, {}, 0}) : *known;
    mean.sum += point->GetMathPoint() - VyrMathO;
    ++mean.count;
  };
  for (int i = 1; i <= container_->GetNbScarEdges(); ++i) {
    VyrTopHealEdge* const edge = container_->GetScarEdge(i);
    VyrPointOnEdgeCurve *start = nullptr, *end = nullptr;
    edge->UpdateInputPoecs_CRT(start, end);
    add(edge->GetStartVertex(), start);
    add(edge->GetEndVertex(), end);
  }
  for (const Mean& mean : means) {
    // A target that is already there would be overwritten by the mean, so such a vertex is
    // refused.
    if (mean.vertex->HasInputTargetPoint()) ThrowBadTopology();
    VyrMathPoint former;
    mean.vertex->GetAveragePoint(former);
    mean.vertex->SetInputTargetPoint(VyrMathO + mean.sum / mean.count);
    mean.vertex->SetInputTargetPoint2(former);
  }
}

void VyrTopHealOpeImp::ChangeHealModel() {
  Require(modes_.crt == 2 && options_.flexibleMode && inputs_.vanishingFaces.Size() != 0 && inputs_.edgeFolds.empty());
  FlagAdjVtx();
  // OrderPlis gives the faces beside vanishing ones a role that FlagCrtFac leaves in place, so
  // these two calls can't be exchanged.
  OrderPlis();
  FlagCrtFac();
  // One entry is enough to choose the first branch, which can also remove edges. The second one
  // accepts no face changes at all.
  if (!inputs_.adjFaceChanges.empty()) {
    ChangeHealModel_Chgf();
  } else {
    ChangeHealModel_Vans();
  }
}

void VyrTopHealOpeImp::FlagAdjVtx() {
  std::vector<Corner> corners;
  for (int i = 1; i <= container_->GetNbFacesToVanish(); ++i) {
    VyrTopHealFace* const face = container_->GetFaceToVanish(i);
    face->OrderEdges();
    Require(face->GetNbLoops() == 1);
    VyrListPtrVyrTopOpEdge edges;
    face->GetEdges(edges);
    for (VyrTopOpEdge* const edge : edges) {
      if (!edge->IsSmooth()) continue;
      for (VyrTopOpVertex* const end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
        VyrTopHealVertex* const vertex = VyrCastToHealObject(end);
        // The edges at the vertex are put in order first, so that the next edge on this face can
        // be asked for.
        vertex->Order();
        VyrTopHealEdge* const next = VyrCastToHealObject(vertex->GetAdjacentEdgeOnFace(edge, face));
        const auto known =
            std::find_if(corners.begin(), corners.end(), [&](const Corner& corner) { return corner.vertex == vertex; });
        if (known == corners.end()) {
          corners.push_back({vertex, {next, nullptr}, {face, nullptr}});
        } else {
          // There is room for two visits to a vertex, and a third one throws.
          if (known->edges[1]) ThrowBadTopology();
          known->edges[1] = next;
          known->faces[1] = face;
        }
      }
    }
  }
  for (const Corner& corner : corners) {
    if (!corner.edges[1]) continue;
    corner.faces[0]->SetAdjVtxInfo(corner.vertex, corner.faces[1]);
    corner.faces[1]->SetAdjVtxInfo(corner.vertex, corner.faces[0]);
    corner.vertex->SetCrtCode(FindCrtCode(corner));
    // Both edges need a replacing face to go on, so corners that were given 6, 7 or 10 above end
    // here.
    if (!corner.edges[0]->HasReplacingFace() || !corner.edges[1]->HasReplacingFace()) VyrThrowNotImplemented();
  }
}

void VyrTopHealOpeImp::OrderPlis() {
  Require(modes_.crt != 0 && options_.flexibleMode);
  for (int i = 1; i <= container_->GetNbFacesToVanish(); ++i) {
    container_->GetFaceToVanish(i)->OrderEdges();
    container_->GetFaceToVanish(i)->OrderPlis();
  }
}

void VyrTopHealOpeImp::FlagCrtFac() {
  Require(modes_.crt != 0 && options_.flexibleMode);
  // The count is read anew at each step, because FlagCrtFac completes faces and may create objects
  // for their neighbours during the loop.
  for (int i = 1; i <= container_->GetNbHealFaces(); ++i) {
    VyrTopHealFace* const face = container_->GetHealFace(i);
    if (!face->HasReplacedSurface() || face->IsVanished() || face->IsTransfoOfKind(0) || !face->IsCylinder()) continue;
    face->SetCrtCode(1);
    face->FlagCrtFac();
  }
}

void VyrTopHealOpeImp::CheckInputsForRemodelling() {
  Require(modes_.crt != 0 && !modes_.simplifiesFaces && !modes_.simplifiesEdges && !modes_.simplifiesInputFaces);
  // Counts in the container have to match the inputs, so an entry that was lost or added on the
  // way stops the work before the model changes.
  Require(inputs_.vanishingFaces.Size() != 0 && container_->GetNbFacesToVanish() == inputs_.vanishingFaces.Size());
  Require(container_->GetNbEdgesToVanish() == inputs_.vanishingEdges.Size());
  Require(container_->GetNbAdjFaceChangeEdges() == static_cast<int>(inputs_.adjFaceChanges.size()));
  for (int i = 1; i <= container_->GetNbEdgesToVanish(); ++i) {
    Require(IsBesideNewSurface(container_->GetEdgeToVanish(i), IsVanished));
  }
}

void VyrTopHealOpeImp::ChangeHealModel_Chgf() {
  CheckInputsForRemodelling();
  Require(!inputs_.adjFaceChanges.empty());
  for (int i = 1; i <= container_->GetNbAdjFaceChangeEdges(); ++i) {
    VyrTopHealEdge* const edge = container_->GetAdjFaceChangeEdge(i);
    Require(IsBesideNewSurface(edge,
                               [&](VyrTopHealFace* face) { return face->IsVanished() || edge->IsFaceChanged(face); }));
  }
  // All faces are tested before the first one is changed, since a change may reach edges and
  // vertices that the next face shares.
  for (int i = 1; i <= container_->GetNbFacesToVanish(); ++i) {
    Require(container_->GetFaceToVanish(i)->IsVanishModelValid());
  }
  for (int i = 1; i <= container_->GetNbFacesToVanish(); ++i) container_->GetFaceToVanish(i)->ChangeHealModel_Chgf();
  // The faces sort their edges by IsToVanish while they are rewritten, so the removal waits until
  // the last of them is done.
  for (int i = 1; i <= container_->GetNbEdgesToVanish(); ++i)
    container_->Change(container_->GetEdgeToVanish(i), VyrTopHealRemoved);
  // Rewriting the faces must leave the number of these edges as it was, because each one is now
  // handed to the face it changes to.
  Require(container_->GetNbAdjFaceChangeEdges() == static_cast<int>(inputs_.adjFaceChanges.size()));
  for (int i = 1; i <= container_->GetNbAdjFaceChangeEdges(); ++i) {
    VyrTopHealEdge* const edge = container_->GetAdjFaceChangeEdge(i);
    VyrCastToHealObject(edge->GetChangedFace())->AddCrtEdge(edge);
  }
}

void VyrTopHealOpeImp::ChangeHealModel_Vans() {
  CheckInputsForRemodelling();
  Require(inputs_.vanishingEdges.Size() != 0 && inputs_.adjFaceChanges.empty());
  for (int i = 1; i <= container_->GetNbFacesToVanish(); ++i) {
    VyrTopHealFace* const face = container_->GetFaceToVanish(i);
    // Each face is tested right before its own change here, so a later face is judged after the
    // earlier ones have been rewritten.
    Require(face->IsVanishModelValid());
    face->ChangeHealModel_Vans();
  }
  for (int i = 1; i <= container_->GetNbEdgesToVanish(); ++i)
    container_->Change(container_->GetEdgeToVanish(i), VyrTopHealRemoved);
}

void VyrTopHealOpeImp::CompleteForCRT() {
  Require(modes_.crt != 0);
  // Faces are gathered first, each one once, since completing a face can create further edges,
  // vertices and faces in the container.
  VyrListPtrVyrTopHealFace around;
  const auto gather = [&](VyrTopHealEdge* edge) {
    Require(edge->GetNbFaces() == 2);
    for (int i = 1; i <= 2; ++i) {
      if (!edge->GetFaceAt(i)->IsVanished()) around.AppendIfAbsent(edge->GetFaceAt(i));
    }
  };
  for (int i = 1; i <= container_->GetNbFaceChangeEdges(); ++i) gather(container_->GetFaceChangeEdge(i));
  for (int i = 1; i <= container_->GetNbAdjFaceChangeEdges(); ++i) gather(container_->GetAdjFaceChangeEdge(i));
  for (VyrTopHealFace* const face : around) face->CompleteForCRT(VyrTopHealNtrl);
}

// ---- The result

// Those that went, and those that now bound other faces.
VyrListPtrVyrTopHealEdge VyrTopHealOpeImp::GetEdgesOfVanishedFaces() const {
  VyrListPtrVyrTopHealEdge edges;
  for (int i = 1; i <= container_->GetNbEdgesToVanish(); ++i) edges.Append(container_->GetEdgeToVanish(i));
  for (int i = 1; i <= container_->GetNbFaceChangeEdges(); ++i) edges.Append(container_->GetFaceChangeEdge(i));
  for (int i = 1; i <= container_->GetNbAdjFaceChangeEdges(); ++i) edges.Append(container_->GetAdjFaceChangeEdge(i));
  return edges;
}

// The result needs edges and loops of its own there, also where no vertex moves.
void VyrTopHealOpeImp::TouchEdgesOfVanishedFaces() {
  for (const VyrTopHealEdge* const edge : GetEdgesOfVanishedFaces()) {
    // An edge that is already touched for this body is left as it is.
    if (!edge->GetEdge()->IsTouched(body_)) edge->GetEdge()->Touch(body_);
  }
}

// The order matters: vertices are updated before points and curves switch, and edges are in their
// new loops before surfaces and pcurves follow. The check comes last, as it judges the finished
// loops.
void VyrTopHealOpeImp::SwitchToHealedGeometry_crt() {
  UpdateTopo_CRT_1();
  SwitchToHealedMacroPoints();
  SwitchToHealedPOECs();
  SwitchToHealedEdgeCurves();
  UpdateTopo_CRT_2();
  SwitchToGivenSurfaces();
  SwitchToHealedPCurves();
  CheckModel_CRT();
}

void VyrTopHealOpeImp::UpdateTopo_CRT_1() {
  for (int i = 1; i <= container_->GetNbScarVertices(); ++i) container_->GetScarVertex(i)->UpdateTopoForCrt();
}

void VyrTopHealOpeImp::UpdateTopo_CRT_2() {
  const VyrListPtrVyrTopHealEdge edges = GetEdgesOfVanishedFaces();
  // Two passes are needed. If an edge joined its new loop while others were still in their former
  // ones, old and new neighbours would be mixed.
  for (VyrTopHealEdge* const edge : edges) edge->LeaveFormerLoops();
  for (VyrTopHealEdge* const edge : edges) edge->JoinNewLoop();
  container_->UpdateListedDomains();
  UpdateJournal_CRT();
  for (int i = 1; i <= container_->GetNbFacesToVanish(); ++i) {
    VyrFace* const face = container_->GetFaceToVanish(i)->GetNewFace();
    // The face leaves the body before the factory gives it up, so the body doesn't hold on to a
    // cell that is gone.
    container_->GetResultHolder()->RemoveCell(face);
    factory_->GiveUp(face);
  }
}

void VyrTopHealOpeImp::UpdateJournal_CRT() {
  VyrKroJournalList* const journal = topData_.GetJournal();
  // A journal is optional, and without one the topology changes all the same.
  if (!journal) return;
  VyrListPtrVyrGeometry gone;
  for (int i = 1; i <= container_->GetNbFacesToVanish(); ++i) gone.Append(container_->GetFaceToVanish(i)->GetNewFace());
  for (int i = 1; i <= container_->GetNbEdgesToVanish(); ++i)
    gone.Append(container_->GetEdgeToVanish(i)->GetResultEdge());
  journal->ReportDeletion(gone);
  const auto report = [journal](VyrCell* former, VyrCell* kept) {
    journal->Report(VyrKroJournal::Absorption, {kept, former}, {kept});
  };
  for (int i = 1; i <= container_->GetNbFaceChangeEdges(); ++i) {
    VyrTopHealEdge* const edge = container_->GetFaceChangeEdge(i);
    VyrTopHealEdge* kept = nullptr;
    // A border that vanished was merged into another one, so it is reported as absorbed and not
    // among the deletions above.
    if (edge->IsVanished() && edge->GetMergedEdge(&kept)) report(edge->GetResultEdge(), kept->GetResultEdge());
  }
  // The edges of a vertex that went end in the one that took its place.
  VyrListPtrVyrTopHealVertex known;
  for (int i = 1; i <= container_->GetNbHealEdges(); ++i) {
    VyrTopHealEdge* const edge = container_->GetHealEdge(i);
    if (edge->IsVanished()) continue;
    for (const auto& [cell, end] : {std::pair(edge->GetEdge()->GetStartVertex(), edge->GetStartVertex()),
                                    std::pair(edge->GetEdge()->GetEndVertex(), edge->GetEndVertex())}) {
      if (!container_->HasObject(cell)) continue;
      VyrTopHealVertex* const former = VyrCastToHealVertex(container_->GetObjectOfCell(cell));
      // A vertex still in place needs no entry, and one met before through another edge has its
      // entry already.
      if (!former->IsVanished() || known.Locate(former)) continue;
      known.Append(former);
      report(former->GetResultVertex(), VyrCastToHealVertex(end)->GetResultVertex());
    }
  }
}

void VyrTopHealOpeImp::CheckModel_CRT() {
  VyrListPtrVyrVertex newVertices, inputVertices;
  VyrListPtrVyrFace newFaces, inputFaces;
  // The four lists are needed for the call and aren't read afterwards. The return value alone
  // decides, and anything but 0 throws.
  if (CheckFlexibleResults(newVertices, inputVertices, newFaces, inputFaces) != 0) ThrowBadTopology();
  for (int i = 1; i <= container_->GetNbHealFaces(); ++i) {
    const VyrTopHealFace* const face = container_->GetHealFace(i);
    if (face->IsVanished() || !face->HasNewFace()) continue;
    for (int loop = 1; loop <= face->GetNewFace()->GetNbDomains(); ++loop) {
      // The first loop has to have orientation 1 and each further one -1, so a face with two loops
      // that both give 1 is refused.
      if (GetLoopOrientation(face->GetNewFace(), loop) != (loop == 1 ? 1 : -1)) ThrowBadTopology();
    }
  }
}
