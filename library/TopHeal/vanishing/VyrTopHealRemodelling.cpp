/*
 * Changes the model around vanishing faces before healing, with Run as the way through. Given
 * curves are oriented and their end vertices placed; in the full mode, edges are then tied to
 * vertices, corners, neighbours and cylinders get their marks, and the vanishing faces are
 * rewritten. The marks have to be there first, because the faces read them when they choose which
 * border to keep. At the end the remaining faces around the changed edges are completed. The steps
 * work on the shared container_ and take their branch from inputs_ and modes_.
 */
#include "VyrTopHealRemodelling.h"

#include <algorithm>
#include <vector>

#include "VyrErrors.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealErrors.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealVertex.h"

namespace {
// One face of the edge fulfils the condition, and the other one has a new surface.
template <class Test>
bool IsBesideNewSurface(VyrTopHealEdge* edge, Test test) {
  if (edge->GetNbFaces() != 2) return false;
  VyrTopHealFace* const first = edge->GetFaceAt(1);
  VyrTopHealFace* const second = edge->GetFaceAt(2);
  if (test(first) == test(second)) return false;
  return (test(first) ? second : first)->HasReplacedSurface();
}

bool IsVanished(const VyrTopHealFace* face) {
  return face->IsVanished();
}

// A vertex of the border of vanishing faces, with the edge that leads round each of them.
struct Corner {
  VyrTopHealVertex* vertex;
  VyrTopHealEdge* edges[2];
  VyrTopHealFace* faces[2];
};
}  // namespace

void VyrTopHealRemodelling::Run() {
  OrientEdges();
  PlaceEndVertices();
  // With crt at 1 the work ends once the vertices are placed. From 2 on the model itself changes,
  // and ChangeModel accepts no value but 2.
  if (modes_.crt < 2) return;
  // The marks and the choice of borders depend on the edges at each vertex, so these links have to
  // exist before the model changes.
  container_.ConnectEdgesToVertices();
  ChangeModel();
  CompleteFacesAround();
}

void VyrTopHealRemodelling::OrientEdges() {
  for (int i = 1; i <= container_.GetNbScarEdges(); ++i) container_.GetScarEdge(i)->UpdateEdgOri_CRT();
}

// Each end vertex of given curves gets the mean of their ends as its place. The other edges there grow by the way from
// its former place.
void VyrTopHealRemodelling::PlaceEndVertices() {
  struct Mean {
    VyrTopHealVertex* vertex;
    VyrMathVector sum;
    int count;
  };
  std::vector<Mean> means;
  const auto add = [&](VyrTopOpVertex* end, const VyrPointOnEdgeCurve* point) {
    if (!point) return;
    VyrTopHealVertex* const vertex = VyrCastToHealObject(end);
    const auto known =
        std::find_if(means.begin(), means.end(), [&](const Mean& mean) { return mean.vertex == vertex; });
    Mean& mean = known == means.end() ? means.emplace_back(Mean{vertex, {}, 0}) : *known;
    // Points are summed as vectors from VyrMathO and turned back into a point at the end. Three
    // ends at x = 1, 2 and 6 give the sum 9 and the place x = 3.
    mean.sum += point->GetMathPoint() - VyrMathO;
    ++mean.count;
  };
  for (int i = 1; i <= container_.GetNbScarEdges(); ++i) {
    VyrTopHealEdge* const edge = container_.GetScarEdge(i);
    VyrPointOnEdgeCurve *start = nullptr, *end = nullptr;
    edge->UpdateInputPoecs_CRT(start, end);
    add(edge->GetStartVertex(), start);
    add(edge->GetEndVertex(), end);
  }
  for (const Mean& mean : means) {
    if (mean.vertex->HasInputTargetPoint()) ThrowBadTopology();
    VyrMathPoint former;
    // The former place is read before the new target is set, so that the target can't affect it.
    mean.vertex->GetAveragePoint(former);
    mean.vertex->SetInputTargetPoint(VyrMathO + mean.sum / mean.count);
    mean.vertex->SetInputTargetPoint2(former);
  }
}

void VyrTopHealRemodelling::ChangeModel() {
  Require(modes_.crt == 2 && isFlexible_ && inputs_.vanishingFaces.Size() != 0 && inputs_.edgeFolds.empty());
  MarkSharedCorners();
  OrderVanishingFaces();
  // Has to follow OrderVanishingFaces, whose role for faces beside a vanishing one is respected
  // when a cylinder marks its neighbours.
  MarkCylinders();
  if (!inputs_.adjFaceChanges.empty()) {
    GiveEdgesToOtherFaces();
  } else {
    RemoveEdges();
  }
}

void VyrTopHealRemodelling::MarkSharedCorners() {
  std::vector<Corner> corners;
  for (int i = 1; i <= container_.GetNbFacesToVanish(); ++i) {
    VyrTopHealFace* const face = container_.GetFaceToVanish(i);
    face->OrderEdges();
    Require(face->GetNbLoops() == 1);
    VyrListPtrVyrTopOpEdge edges;
    face->GetEdges(edges);
    for (VyrTopOpEdge* const edge : edges) {
      if (!edge->IsSmooth()) continue;
      for (VyrTopOpVertex* const end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
        VyrTopHealVertex* const vertex = VyrCastToHealObject(end);
        vertex->Order();
        VyrTopHealEdge* const next = VyrCastToHealObject(vertex->GetAdjacentEdgeOnFace(edge, face));
        const auto known =
            std::find_if(corners.begin(), corners.end(), [&](const Corner& corner) { return corner.vertex == vertex; });
        if (known == corners.end()) {
          // The first visit leaves the second slot empty, and the loop below passes over a corner
          // that still has it empty.
          corners.push_back({vertex, {next, nullptr}, {face, nullptr}});
        } else {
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
    // A corner where one of the edges has no replacing face stops the work before it is marked.
    // The mark makes OrderSmoothBorders prefer the border that ends at this corner, unless a
    // vertex with five edges decides first.
    if (!corner.edges[0]->HasReplacingFace() || !corner.edges[1]->HasReplacingFace()) VyrThrowNotImplemented();
    corner.vertex->SetRemodelling(VyrTopHealVertex::Remodelling::kShared);
  }
}

void VyrTopHealRemodelling::OrderVanishingFaces() {
  for (int i = 1; i <= container_.GetNbFacesToVanish(); ++i) {
    container_.GetFaceToVanish(i)->OrderEdges();
    // OrderPlis requires ordered edges, hence the call before it. It also adds to the counts of
    // the neighbours, so a second run over the same face would count its smooth edges twice.
    container_.GetFaceToVanish(i)->OrderPlis();
  }
}

void VyrTopHealRemodelling::MarkCylinders() {
  for (int i = 1; i <= container_.GetNbHealFaces(); ++i) {
    VyrTopHealFace* const face = container_.GetHealFace(i);
    if (!face->HasReplacedSurface() || face->IsVanished() || face->IsTransfoOfKind(0) || !face->IsCylinder()) continue;
    // This role goes to the cylinder itself, while FlagCrtFac gives roles to the faces around it.
    face->SetRoleInCrt(VyrTopHealFace::Role::kMovedCylinder);
    face->FlagCrtFac();
  }
}

void VyrTopHealRemodelling::CheckInputs() {
  Require(!modes_.simplifiesFaces && !modes_.simplifiesEdges && !modes_.simplifiesInputFaces);
  Require(inputs_.vanishingFaces.Size() != 0 && container_.GetNbFacesToVanish() == inputs_.vanishingFaces.Size());
  Require(container_.GetNbEdgesToVanish() == inputs_.vanishingEdges.Size());
  Require(container_.GetNbAdjFaceChangeEdges() == static_cast<int>(inputs_.adjFaceChanges.size()));
  for (int i = 1; i <= container_.GetNbEdgesToVanish(); ++i) {
    // An edge that goes has to lie between one vanishing face and one that stays with a new
    // surface.
    Require(IsBesideNewSurface(container_.GetEdgeToVanish(i), IsVanished));
  }
}

void VyrTopHealRemodelling::GiveEdgesToOtherFaces() {
  CheckInputs();
  Require(!inputs_.adjFaceChanges.empty());
  for (int i = 1; i <= container_.GetNbAdjFaceChangeEdges(); ++i) {
    VyrTopHealEdge* const edge = container_.GetAdjFaceChangeEdge(i);
    // Vanished and changed faces count as one side here. An edge with a vanished face on one side
    // and a changed face on the other fails, as both meet the test.
    Require(IsBesideNewSurface(edge,
                               [&](VyrTopHealFace* face) { return face->IsVanished() || edge->IsFaceChanged(face); }));
  }
  for (int i = 1; i <= container_.GetNbFacesToVanish(); ++i) {
    Require(container_.GetFaceToVanish(i)->IsVanishModelValid());
  }
  // Starts after each face has passed its test, so a face that doesn't fit is found while the
  // model is still as it was.
  for (int i = 1; i <= container_.GetNbFacesToVanish(); ++i) container_.GetFaceToVanish(i)->ChangeHealModel_Chgf();
  for (int i = 1; i <= container_.GetNbEdgesToVanish(); ++i)
    container_.Change(container_.GetEdgeToVanish(i), VyrTopHealRemoved);
  Require(container_.GetNbAdjFaceChangeEdges() == static_cast<int>(inputs_.adjFaceChanges.size()));
  for (int i = 1; i <= container_.GetNbAdjFaceChangeEdges(); ++i) {
    VyrTopHealEdge* const edge = container_.GetAdjFaceChangeEdge(i);
    // Comes after the rewriting and the removals, so the changed face receives the edge in its
    // final surroundings.
    VyrCastToHealObject(edge->GetChangedFace())->AddCrtEdge(edge);
  }
}

void VyrTopHealRemodelling::RemoveEdges() {
  CheckInputs();
  Require(inputs_.vanishingEdges.Size() != 0 && inputs_.adjFaceChanges.empty());
  for (int i = 1; i <= container_.GetNbFacesToVanish(); ++i) {
    VyrTopHealFace* const face = container_.GetFaceToVanish(i);
    // The test fills the order that the rewriting requires, and it also holds the face to two
    // borders with laydown curves.
    Require(face->IsVanishModelValid());
    face->ChangeHealModel_Vans();
  }
  for (int i = 1; i <= container_.GetNbEdgesToVanish(); ++i)
    container_.Change(container_.GetEdgeToVanish(i), VyrTopHealRemoved);
}

void VyrTopHealRemodelling::CompleteFacesAround() {
  VyrListPtrVyrTopHealFace around;
  const auto gather = [&](VyrTopHealEdge* edge) {
    // Both sides are looked at below, so an edge with a single face can't be used here.
    Require(edge->GetNbFaces() == 2);
    for (int i = 1; i <= 2; ++i) {
      if (!edge->GetFaceAt(i)->IsVanished()) around.AppendIfAbsent(edge->GetFaceAt(i));
    }
  };
  for (int i = 1; i <= container_.GetNbFaceChangeEdges(); ++i) gather(container_.GetFaceChangeEdge(i));
  for (int i = 1; i <= container_.GetNbAdjFaceChangeEdges(); ++i) gather(container_.GetAdjFaceChangeEdge(i));
  // A face that is already ordered, such as a cylinder completed by FlagCrtFac, returns at once.
  for (VyrTopHealFace* const face : around) face->CompleteForCRT(VyrTopHealNtrl);
}
