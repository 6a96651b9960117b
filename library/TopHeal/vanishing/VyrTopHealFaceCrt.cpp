/*
 * Rewrites the model from the point of view of one face. For a vanishing face, OrderPlis gives the
 * neighbours their roles, IsVanishModelValid counts the edges by kind, and ChangeHealModel_Chgf
 * splits the ring at its two smooth borders, merges one into the other and hands the sides between
 * them to VyrTopHealSideRun. ChangeHealModel_Vans is a stricter way into the same work. The roles
 * and counts set earlier help OrderSmoothBorders to choose the border that is kept. CompleteForCRT
 * fills in the surroundings of a face that the model knows just in part.
 */
#include <algorithm>
#include <utility>

#include "TopoUtilitiesForLight.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrLoop.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealSideRun.h"
#include "VyrTopHealVertex.h"
#include "VyrTopTools.h"

// Rewriting the model around vanishing faces: a thin band between two smooth borders goes, and its borders become one.

VyrTopHealFace* VyrTopHealFace::GetNeighbour(VyrTopHealEdge* edge) {
  return VyrCastToHealObject(edge->GetOtherFace(this));
}

VyrListPtrVyrTopHealEdge VyrTopHealFace::GetHealEdges() const {
  VyrListPtrVyrTopHealEdge edges;
  for (VyrTopOpEdge* const edge : edges_) edges.Append(VyrCastToHealObject(edge));
  return edges;
}

// ---- The model around a face

// An edge that no object stands for yet, with its ends and faces.
VyrTopHealEdge* VyrTopHealFace::CompleteEdge(VyrEdge* cell, VyrTopHealState state) {
  VyrTopHealContainer* const container = VyrGetHealContainer(this);
  VyrTopHealEdge* const edge = container->CreateHealEdge(cell, state);
  VyrVertex *start = nullptr, *end = nullptr;
  cell->GetVertices(start, end);
  // An edge closed on one vertex is refused, and so is one for which both pointers stay null,
  // since they are equal then too.
  if (start == end) {
    VyrKroOutput::GetOut() << "\nError - pb near Vertex " << GetTag() << "\n";
    ThrowBadTopology();
  }
  VyrTopHealVertex* const first = container->GetOrCreateHealVertex(start, state);
  VyrTopHealVertex* const second = container->GetOrCreateHealVertex(end, state);
  edge->SetStartVertex(first, false);
  edge->SetEndVertex(second, false);
  // The links go both ways, as CompleteForCRT sorts the edges round these vertices afterwards.
  first->AddEdge(edge);
  second->AddEdge(edge);
  VyrFace* faces[2] = {};
  // One face is enough. At a border of the shell the second slot stays null, and the edge gets no
  // second face.
  if (VyrTopTools::GetBnddFacesOnShell(cell, container->GetShell(), GetBody(), faces, 2) < 1) ThrowBadTopology();
  edge->SetFaces(container->GetOrCreateHealFace(faces[0]),
                 faces[1] ? container->GetOrCreateHealFace(faces[1]) : nullptr);
  return edge;
}

void VyrTopHealFace::CompleteForCRT(VyrTopHealState state) {
  // An ordered face counts as complete, so a repeated call ends here, before the requirements are
  // tested.
  if (IsOrdered()) return;
  VyrTopHealContainer* const container = VyrGetHealContainer(this);
  Require(crtLevel_ != 0 && state == VyrTopHealNtrl && container->HasShell());
  VyrListPtrVyrEdge cells;
  GetPseudoLoop(GetFace(), cells, nullptr, nullptr, nullptr);
  VyrListPtrVyrTopHealVertex vertices;
  for (VyrEdge* const cell : cells) {
    VyrTopOpObject* const known = container->GetObjectOfCell(cell);
    // Edges that already have an object are reused, and new ones are made for the rest, so that
    // edges_ covers the whole pseudo loop.
    VyrTopHealEdge* const edge = known ? VyrCastToHealEdge(known) : CompleteEdge(cell, state);
    edges_.AppendIfAbsent(edge);
    vertices.AppendIfAbsent(VyrCastToHealObject(edge->GetStartVertex()));
    vertices.AppendIfAbsent(VyrCastToHealObject(edge->GetEndVertex()));
  }
  for (VyrTopHealVertex* const vertex : vertices) vertex->SortRadiallyForCrt();
  OrderEdges();
}

// ---- Codes

void VyrTopHealFace::FlagCrtFac() {
  Require(!isVanished_ && IsCylinder());
  CompleteForCRT(VyrTopHealNtrl);
  for (VyrTopHealEdge* const edge : GetHealEdges()) {
    VyrTopHealFace* const neighbour = GetNeighbour(edge);
    if (VyrIsMissing({neighbour})) return;
    // OrderPlis has to run before this method, because the role it gives to faces beside a
    // vanishing one takes precedence here.
    if (neighbour->role_ == Role::kBesideVanishing) continue;
    neighbour->SetRoleInCrt(!edge->IsSmooth()         ? Role::kBehindSharpEdge
                            : neighbour->IsFlexible() ? Role::kFlexibleBehindSmoothEdge
                                                      : Role::kBehindSmoothEdge);
  }
}

void VyrTopHealFace::OrderPlis() {
  Require(isVanished_ && IsOrdered());
  VyrListPtrVyrTopHealVertex vertices;
  for (VyrTopHealEdge* const edge : GetHealEdges()) {
    vertices.AppendIfAbsent(VyrCastToHealObject(edge->GetStartVertex()));
    vertices.AppendIfAbsent(VyrCastToHealObject(edge->GetEndVertex()));
    VyrTopHealFace* const neighbour = GetNeighbour(edge);
    if (VyrIsMissing({neighbour})) return;
    if (!edge->IsSmooth()) {
      neighbour->SetRoleInCrt(Role::kBehindSharpEdge);
      continue;
    }
    Require(!edge->IsToVanish());
    neighbour->SetRoleInCrt(Role::kBesideVanishing);
    // Counted per smooth edge, so a face between two vanishing bands, with one border on each,
    // comes to 2. The count breaks ties in OrderSmoothBorders.
    ++neighbour->nbSmoothToVanishing_;
  }
  for (VyrTopHealVertex* const vertex : vertices) vertex->SortRadiallyForCrt();
}

// ---- A vanishing face

bool VyrTopHealFace::IsVanishModelValid() {
  Require(isVanished_);
  OrderEdges();
  Require(GetNbLoops() == 1);
  int nbToVanish = 0, nbReplaced = 0, nbBorders = 0;
  for (VyrTopHealEdge* const edge : GetHealEdges()) {
    Require(!edge->IsFreeBorder());
    if (edge->IsToVanish()) {
      ++nbToVanish;
    } else if (edge->HasReplacingFace()) {
      ++nbReplaced;
    } else {
      nbBorders += edge->HasLaydownCurve();
    }
  }
  if (nbBorders != 2) return false;
  // With replaced edges, each edge has to fall into one of the three counts: 4 replaced and 2
  // borders fill a ring of 6, while 1 replaced, 1 vanishing and 2 borders in a ring of 5 leave one
  // edge over and fail. Without them, two to four edges have to vanish.
  return nbReplaced != 0 ? nbToVanish + nbReplaced + nbBorders == edges_.Size() : nbToVanish >= 2 && nbToVanish <= 4;
}

// Puts the border to be kept first by swapping the caller's own pointers. A vertex with exactly
// five edges decides; if both borders or neither have one, a shared corner decides, and two
// borders with shared corners are refused. If neither has a shared corner, the faces beyond the
// borders are compared.
void VyrTopHealFace::OrderSmoothBorders(VyrTopHealEdge*& first, VyrTopHealEdge*& second) {
  const auto countEnds = [](VyrTopHealEdge* edge, auto test) {
    return test(VyrCastToHealObject(edge->GetStartVertex())) + test(VyrCastToHealObject(edge->GetEndVertex()));
  };
  const auto hasFiveEdges = [](VyrTopHealVertex* vertex) { return vertex->GetNbEdges() == 5; };
  const auto isShared = [](const VyrTopHealVertex* vertex) {
    return vertex->GetRemodelling() == VyrTopHealVertex::Remodelling::kShared;
  };
  const auto getRank = [this](VyrTopHealEdge* edge) {
    const VyrTopHealFace* const beyond = GetNeighbour(edge);
    return std::pair(beyond->role_, beyond->nbSmoothToVanishing_);
  };
  const bool firstIsLarge = countEnds(first, hasFiveEdges) != 0, secondIsLarge = countEnds(second, hasFiveEdges) != 0;
  const bool firstIsShared = countEnds(first, isShared) != 0, secondIsShared = countEnds(second, isShared) != 0;
  bool isSwapped = secondIsLarge;
  if (firstIsLarge == secondIsLarge) {
    if (firstIsShared && secondIsShared) ThrowBadTopology();
    isSwapped = secondIsShared;
    // Pairs compare by role and then by count. With equal roles and the counts 1 and 2, the second
    // border moves to the front; on a full tie the order stays.
    if (!firstIsShared && !secondIsShared) isSwapped = getRank(first) < getRank(second);
  }
  if (isSwapped) std::swap(first, second);
}

void VyrTopHealFace::ChangeHealModel_Vans() {
  Require(std::none_of(edges_.begin(), edges_.end(),
                       [](VyrTopOpEdge* edge) { return VyrCastToHealObject(edge)->HasReplacingFace(); }));
  // With two borders, this limit leaves at most four edges to vanish, the same bound as in
  // IsVanishModelValid.
  Require(edges_.Size() <= 6 && !HasAdjVtxInfo());
  ChangeHealModel_Chgf();
}

void VyrTopHealFace::ChangeHealModel_Chgf() {
  VyrTopHealContainer* const container = VyrGetHealContainer(this);
  Require(crtLevel_ != 0 && isVanished_ && IsOrdered() && GetNbLoops() == 1 && container->GetNbLoopCorners() == 0);
  Require(edges_.Size() >= 4 && edges_.Size() <= 8);

  VyrTopHealEdge* borders[2] = {};
  VyrListPtrVyrTopHealEdge runs[2], beforeFirst;
  int nbBorders = 0, nbToVanish = 0, nbReplaced = 0;
  for (VyrTopHealEdge* const edge : GetHealEdges()) {
    const bool isToVanish = edge->IsToVanish(), isReplaced = edge->HasReplacingFace();
    if (isToVanish && isReplaced) ThrowBadTopology();
    if (isToVanish || isReplaced) {
      ++(isToVanish ? nbToVanish : nbReplaced);
      (nbBorders == 0 ? beforeFirst : runs[nbBorders - 1]).Append(edge);
      continue;
    }
    Require(edge->IsSmooth() && edge->HasLaydownCurve() && nbBorders < 2);
    borders[nbBorders++] = edge;
  }
  Require(nbBorders == 2 && nbReplaced <= 4);
  // In a ring with two borders, four replaced edges thus mean exactly six edges, none of them
  // vanishing.
  Require(edges_.Size() == 4 || nbReplaced < 4 || nbToVanish == 0);
  // The ring may start in the middle of a side. For the edges a, B1, b, B2, c with borders B1 and
  // B2, the first run is b, and the second is c and then a, which is their order round the ring.
  runs[1].Append(beforeFirst);

  OrderSmoothBorders(borders[0], borders[1]);
  VyrTopHealEdge *const kept = borders[0], *const merged = borders[1];
  container->AddEdgeIndexToSecondList(kept);
  container->AddEdgeIndexToSecondList(merged);
  container->Change(merged, VyrTopHealRemoved);
  // Linked both ways, so that the kept edge can be found from the removed one when the journal is
  // written.
  kept->SetMergeEdge(merged);
  merged->SetMergeEdge(kept);
  for (const VyrListPtrVyrTopHealEdge& run : runs) VyrTopHealSideRun(this, kept, merged).Remodel(run);
  kept->TransferToMergeEdge();
}

// ---- Questions of edges

bool VyrTopHealFace::HasNoSpecialEdgeOnFirstLoop() {
  const VyrLoop* const first = GetFace() ? GetFace()->GetDomain(1) : nullptr;
  for (VyrTopHealEdge* const edge : GetHealEdges()) {
    if (VyrIsMissing({edge})) return false;
    // The loop matters just for edges with a special face, so a face without such edges passes
    // even if it has no first loop.
    if (!edge->HasSpecialFace()) continue;
    if (VyrIsMissing({first})) return false;
    if (first->GetPosition(edge->GetEdge())) return false;
  }
  return true;
}
