/*
 * Brings the topology of the result body in line with the healed model once faces have vanished.
 * SwitchToHealedGeometry_crt drives it: scar vertices are updated first, points and edge curves
 * follow, then edges change loops and the vanished faces leave the body, and surfaces and pcurves
 * come before a final check. The steps share container_, whose lists decide which edges are
 * touched, moved and reported and which faces are removed.
 */
#include "HealedTopology.h"
#include "VyrGeoFactory.h"
#include "VyrKroJournalList.h"
#include "VyrShell.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealErrors.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealVertex.h"

// The result around faces that have vanished.

// Those that went, and those that now bound other faces.
VyrListPtrVyrTopHealEdge HealedTopology::GetEdgesOfVanishedFaces() const {
  VyrListPtrVyrTopHealEdge edges;
  for (int i = 1; i <= container_->GetNbEdgesToVanish(); ++i) edges.Append(container_->GetEdgeToVanish(i));
  for (int i = 1; i <= container_->GetNbFaceChangeEdges(); ++i) edges.Append(container_->GetFaceChangeEdge(i));
  for (int i = 1; i <= container_->GetNbAdjFaceChangeEdges(); ++i) edges.Append(container_->GetAdjFaceChangeEdge(i));
  return edges;
}

// The result needs edges and loops of its own there, also where no vertex moves.
void HealedTopology::TouchEdgesOfVanishedFaces() {
  for (const VyrTopHealEdge* const edge : GetEdgesOfVanishedFaces()) {
    if (!edge->GetEdge()->IsTouched(body_)) edge->GetEdge()->Touch(body_);
  }
}

void HealedTopology::SwitchToHealedGeometry_crt() {
  UpdateTopo_CRT_1();
  SwitchToHealedMacroPoints();
  SwitchToHealedPOECs();
  SwitchToHealedEdgeCurves();
  UpdateTopo_CRT_2();
  SwitchToGivenSurfaces();
  SwitchToHealedPCurves();
  CheckModel_CRT();
}

void HealedTopology::UpdateTopo_CRT_1() {
  for (int i = 1; i <= container_->GetNbScarVertices(); ++i) container_->GetScarVertex(i)->UpdateTopoForCrt();
}

void HealedTopology::UpdateTopo_CRT_2() {
  const VyrListPtrVyrTopHealEdge edges = GetEdgesOfVanishedFaces();
  // All edges leave their former loops before the first one joins a new loop, so none is put into
  // a loop that still holds others about to leave.
  for (VyrTopHealEdge* const edge : edges) edge->LeaveFormerLoops();
  for (VyrTopHealEdge* const edge : edges) edge->JoinNewLoop();
  container_->UpdateListedDomains();
  // The journal is written before the faces are taken away below, because it names them through
  // GetNewFace.
  UpdateJournal_CRT();
  for (int i = 1; i <= container_->GetNbFacesToVanish(); ++i) {
    VyrFace* const face = container_->GetFaceToVanish(i)->GetNewFace();
    container_->GetResultHolder()->RemoveCell(face);
    factory_->GiveUp(face);
  }
}

void HealedTopology::UpdateJournal_CRT() {
  VyrKroJournalList* const journal = heal_.topData_.GetJournal();
  if (!journal) return;
  VyrListPtrVyrGeometry gone;
  for (int i = 1; i <= container_->GetNbFacesToVanish(); ++i) gone.Append(container_->GetFaceToVanish(i)->GetNewFace());
  for (int i = 1; i <= container_->GetNbEdgesToVanish(); ++i)
    gone.Append(container_->GetEdgeToVanish(i)->GetResultEdge());
  journal->ReportDeletion(gone);
  // Two cells go in, the kept one first, and the kept one alone comes out.
  const auto report = [journal](VyrCell* former, VyrCell* kept) {
    journal->Report(VyrKroJournal::Absorption, {kept, former}, {kept});
  };
  for (int i = 1; i <= container_->GetNbFaceChangeEdges(); ++i) {
    VyrTopHealEdge* const edge = container_->GetFaceChangeEdge(i);
    VyrTopHealEdge* kept = nullptr;
    // Merged borders point at each other, so asking for the vanished one keeps the pair from being
    // reported from the kept side too.
    if (edge->IsVanished() && edge->GetMergedEdge(&kept)) report(edge->GetResultEdge(), kept->GetResultEdge());
  }
  // The edges of a vertex that went end in the one that took its place.
  VyrListPtrVyrTopHealVertex known;
  for (int i = 1; i <= container_->GetNbHealEdges(); ++i) {
    VyrTopHealEdge* const edge = container_->GetHealEdge(i);
    if (edge->IsVanished()) continue;
    // Sets each end of the input edge against the end that the healed edge has now. If the input
    // vertex has vanished, the present end is named as the one that absorbed it, once, though
    // several edges may have met there.
    for (const auto& [cell, end] : {std::pair(edge->GetEdge()->GetStartVertex(), edge->GetStartVertex()),
                                    std::pair(edge->GetEdge()->GetEndVertex(), edge->GetEndVertex())}) {
      if (!container_->HasObject(cell)) continue;
      VyrTopHealVertex* const former = VyrCastToHealVertex(container_->GetObjectOfCell(cell));
      if (!former->IsVanished() || known.Locate(former)) continue;
      known.Append(former);
      report(former->GetResultVertex(), VyrCastToHealVertex(end)->GetResultVertex());
    }
  }
}

void HealedTopology::CheckModel_CRT() {
  VyrListPtrVyrVertex newVertices, inputVertices;
  VyrListPtrVyrFace newFaces, inputFaces;
  if (heal_.CheckFlexibleResults(newVertices, inputVertices, newFaces, inputFaces) != 0) ThrowBadTopology();
  for (int i = 1; i <= container_->GetNbHealFaces(); ++i) {
    const VyrTopHealFace* const face = container_->GetHealFace(i);
    if (face->IsVanished() || !face->HasNewFace()) continue;
    for (int loop = 1; loop <= face->GetNewFace()->GetNbDomains(); ++loop) {
      // A face with three loops passes with the orientations 1, -1, -1.
      if (GetLoopOrientation(face->GetNewFace(), loop) != (loop == 1 ? 1 : -1)) ThrowBadTopology();
    }
  }
}
