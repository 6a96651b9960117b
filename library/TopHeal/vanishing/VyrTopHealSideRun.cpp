/*
 * Rewires the vertices along one side of a vanished face, where a run of one to three edges lies
 * between the borders kept_ and merged_. Remodel picks the case by the length of the run and by
 * which of its edges vanish and which go over to another face. The cases read neighbours from the
 * old topology, edit the rings of edges and faces at the vertices, and move edge ends to match.
 * Replacing faces are applied to the edges last, once the case has run. A broken expectation is
 * reported through the vanished face.
 */
#include "VyrTopHealSideRun.h"

#include <utility>

#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealVertex.h"

namespace {
VyrTopHealEdge* GetNext(VyrTopHealVertex* vertex, VyrTopHealEdge* edge, VyrTopHealFace* face) {
  return VyrCastToHealObject(vertex->GetAdjacentEdgeOnFace(edge, face));
}

VyrTopHealFace* GetReplacing(VyrTopHealEdge* edge) {
  return VyrCastToHealObject(edge->GetReplacingFace());
}
}  // namespace

void VyrTopHealSideRun::Require(bool isAllowed, const char* reason, std::source_location place) const {
  if (!isAllowed) vanished_->ThrowInvalidInput(reason, place);
}

VyrTopHealFace* VyrTopHealSideRun::GetNeighbour(VyrTopHealEdge* edge) const {
  return VyrCastToHealObject(edge->GetOtherFace(vanished_));
}

// Turning at the vertex from the run's edge across the vanished face has to arrive at kept_ or
// merged_. Another edge is refused, because the cases below tell the two ends apart by comparing
// their borders with these two.
VyrTopHealSideRun::End VyrTopHealSideRun::MakeEnd(VyrTopHealEdge* edge, VyrTopHealVertex* vertex) const {
  VyrTopHealEdge* const border = GetNext(vertex, edge, vanished_);
  Require(border == kept_ || border == merged_);
  return {edge, vertex, border, GetNeighbour(border)};
}

// Passes the next two edges of the vertex, starting from an edge and a face beside it. With edges
// e, x, y, v around the vertex and a start at e, the answer is x, the face between x and y, and y.
// If e is the border and v the run's edge, x and y are the edges that have to find a new vertex
// when this one goes.
VyrTopHealSideRun::Way VyrTopHealSideRun::GoRound(VyrTopHealVertex* vertex, VyrTopHealEdge* edge,
                                                  VyrTopHealFace* face) const {
  VyrTopHealEdge* const first = GetNext(vertex, edge, face);
  VyrTopHealFace* const between = VyrCastToHealObject(first->GetOtherFace(face));
  return {first, between, GetNext(vertex, first, between)};
}

VyrTopHealSideRun::Way VyrTopHealSideRun::GoRound(const End& end) const {
  return GoRound(end.vertex, end.border, end.beyond);
}

void VyrTopHealSideRun::Remove(VyrTopHealVertex* vertex, VyrTopHealEdge* edge) const {
  VyrTopHealContainer* const container = VyrGetHealContainer(vanished_);
  container->Change(vertex, VyrTopHealRemoved);
  container->Change(edge, VyrTopHealRemoved);
}

void VyrTopHealSideRun::Remodel(const VyrListPtrVyrTopHealEdge& run) {
  if (run.Size() < 1 || run.Size() > 3) vanished_->ThrowBadTopology();
  if (run.Size() == 1) {
    run[1]->IsToVanish() ? VanishOne(run[1]) : ReplaceOne(run[1]);
  } else if (run.Size() == 3) {
    RemodelThree(run);
  } else {
    Require(run[1]->GetNbCommonVertices(run[2]) == 1);
    VyrTopHealVertex* const middle = VyrCastToHealObject(run[1]->GetSharedVertexWith(run[2]));
    const End a = MakeEnd(run[1], VyrCastToHealObject(run[1]->GetOtherVertex(middle)));
    const End b = MakeEnd(run[2], VyrCastToHealObject(run[2]->GetOtherVertex(middle)));
    VyrTopHealEdge* const rest = GetNext(middle, a.edge, GetNeighbour(a.edge));
    // Both edges of the run must lead to the same further edge across their outer faces, which
    // makes rest the third edge of the middle vertex.
    Require(rest == GetNext(middle, b.edge, GetNeighbour(b.edge)));
    if (a.edge->IsToVanish() && b.edge->IsToVanish()) {
      VanishTwo(middle, a, b);
    } else if (!a.edge->IsToVanish() && !b.edge->IsToVanish()) {
      ReplaceTwo(middle, rest, a, b);
    } else {
      // RemodelMixed expects the vanishing end first, wherever it stands in the run.
      a.edge->IsToVanish() ? RemodelMixed(middle, rest, a, b) : RemodelMixed(middle, rest, b, a);
    }
  }
  // Comes last because the cases still read the replacing faces and the edges' former neighbours,
  // and ReplaceEdgesAndFacesForCrt insists on a former edge that vanishes or has a replacing face.
  for (VyrTopHealEdge* const edge : run) {
    if (edge->HasReplacingFace()) edge->ApplyReplacingFace();
  }
}

// ---- Edges that vanish

void VyrTopHealSideRun::VanishOne(VyrTopHealEdge* edge) const {
  VyrTopHealVertex* const start = VyrCastToHealObject(edge->GetStartVertex());
  VyrTopHealVertex* const end = VyrCastToHealObject(edge->GetEndVertex());
  Require(!vanished_->HasAdjVtxInfo() && !edge->HasInputPoecAtVertex(start) && !edge->HasInputPoecAtVertex(end));
  // The start vertex survives and absorbs the end vertex; it must have four edges and four faces
  // for this.
  start->ChangeModel_Vanish4(end);
}

void VyrTopHealSideRun::VanishTwo(VyrTopHealVertex* middle, const End& a, const End& b) const {
  Require(!a.edge->HasInputPoecAtVertex(a.vertex) && !b.edge->HasInputPoecAtVertex(b.vertex));
  // With an adjacent vertex of the vanished face at either end the model stays as it is, and no
  // error is raised.
  if (vanished_->IsAdjVertex(a.vertex) || vanished_->IsAdjVertex(b.vertex)) return;
  middle->ChangeModel_Vanish3(a.vertex, b.vertex);
}

// ---- Edges that go to another face

void VyrTopHealSideRun::MoveBorder(const End& from, const End& to, VyrTopHealFace* face) const {
  // The run's edge moves onto the face beyond from.border, so that border no longer ends here:
  // from.vertex drops from four edges to three, while to.vertex keeps four.
  from.vertex->RemoveVanishedFaceAndEdge(vanished_, from.border);
  to.vertex->ReplaceVanishedFaceOf4(vanished_, face);
  // If merged_ is the border at to.vertex, kept_ takes its slot and brings over the end it had at
  // from.vertex. If kept_ is there already, nothing more has to move.
  if (to.border != merged_) return;
  to.vertex->ReplaceEdgeOf4(merged_, kept_);
  kept_->SetEndObject(from.vertex, to.vertex);
}

void VyrTopHealSideRun::ReplaceOne(VyrTopHealEdge* edge) const {
  const End start = MakeEnd(edge, VyrCastToHealObject(edge->GetStartVertex()));
  const End end = MakeEnd(edge, VyrCastToHealObject(edge->GetEndVertex()));
  VyrTopHealFace* const face = GetReplacing(edge);
  Require(face == start.beyond || face == end.beyond);
  // The end whose border has the new face behind it gives up that border. When this holds for
  // both, the start vertex does.
  face == start.beyond ? MoveBorder(start, end, face) : MoveBorder(end, start, face);
}

void VyrTopHealSideRun::ReplaceTwo(VyrTopHealVertex* middle, VyrTopHealEdge* rest, const End& a, const End& b) const {
  VyrTopHealFace *const onA = GetReplacing(a.edge), *const onB = GetReplacing(b.edge);
  // With one common target face the middle vertex keeps its edges and just exchanges the vanished
  // face; the ends are then treated as for a single edge.
  if (onA == onB) {
    Require(onA == a.beyond || onA == b.beyond);
    middle->ReplaceVanishedFace_Crt4(vanished_, onA);
    onA == a.beyond ? MoveBorder(a, b, onA) : MoveBorder(b, a, onA);
  } else if (onA == GetNeighbour(b.edge)) {
    Require(onB == a.beyond);
    ReplaceCrossed(middle, b, a);
  } else if (onB == GetNeighbour(a.edge)) {
    Require(onA == b.beyond);
    ReplaceCrossed(middle, a, b);
  } else {
    ReplaceApart(middle, rest, a, b);
  }
}

// The edge of q goes to the outer face of p's edge, and p's edge to the face beyond q's border. So
// the middle vertex loses p.edge, which now ends at q.vertex in the slot of q.border. The border
// reaches p.vertex instead: kept_ replaces merged_ there, or moves its end over from q.vertex.
void VyrTopHealSideRun::ReplaceCrossed(VyrTopHealVertex* middle, const End& p, const End& q) const {
  middle->RemoveEdgeAndVanishedFace(p.edge, vanished_);
  q.vertex->ReplaceVanishedFace_Crt4(vanished_, GetNeighbour(p.edge));
  q.vertex->ReplaceEdgeForCrt(q.border, p.edge);
  p.vertex->ReplaceVanishedFace_Crt4(vanished_, q.beyond);
  if (p.border == merged_) p.vertex->ReplaceEdgeForCrt(merged_, kept_);
  p.edge->SetEndObject(middle, q.vertex);
  if (q.border == kept_) kept_->SetEndObject(q.vertex, p.vertex);
}

void VyrTopHealSideRun::ReplaceApart(VyrTopHealVertex* middle, VyrTopHealEdge* rest, const End& a, const End& b) const {
  VyrTopHealFace *const onA = GetReplacing(a.edge), *const onB = GetReplacing(b.edge);
  // If a's edge goes beyond a's own border, b's must go beyond b's; if it goes beyond b's border,
  // b's must go beyond a's.
  Require((onA != a.beyond || onB == b.beyond) && (onA != b.beyond || onB == a.beyond));
  for (const End& end : {a, b}) end.vertex->RemoveEdgeAndVanishedFace(end.border, vanished_);
  kept_->SetEndObject((a.border == kept_ ? a : b).vertex, middle);
  // Read as a ring: a.edge, onA, kept_, onB, b.edge, b's outer face, rest, a's outer face, and
  // back to a.edge. The border now runs into the middle vertex between the two replaced edges.
  middle->RebuildForCrt2_Checked(a.edge, onA, kept_, onB, b.edge, GetNeighbour(b.edge), rest, GetNeighbour(a.edge));
}

// ---- Both

void VyrTopHealSideRun::RemodelMixed(VyrTopHealVertex* middle, VyrTopHealEdge* rest, const End& vanishing,
                                     const End& replaced) const {
  VyrTopHealFace* const face = GetReplacing(replaced.edge);
  VyrTopHealFace* const besideVanishing = GetNeighbour(vanishing.edge);
  VyrTopHealFace* const besideReplaced = GetNeighbour(replaced.edge);
  const int nbEdges[2] = {vanishing.vertex->GetNbEdges(), replaced.vertex->GetNbEdges()};
  const bool isAcross = face == besideVanishing;
  // The ring built further down passes two more edges at each end, which suits vertices of four
  // edges. Five at one end and four at the other need their own treatment.
  if (isAcross && ((nbEdges[0] == 5 && nbEdges[1] == 4) || (nbEdges[0] == 4 && nbEdges[1] == 5))) {
    return RemodelFiveEdges(middle, vanishing, replaced);
  }
  if (!isAcross && face != replaced.beyond && face != vanishing.beyond) vanished_->ThrowBadTopology();
  Require(kept_->GetMergedEdge());
  const Way way = GoRound(vanishing);
  VyrTopHealVertex* const target = isAcross ? replaced.vertex : middle;
  if (isAcross) {
    const Way other = GoRound(replaced);
    // Each face stands between the edge of the same position and the next: replaced.beyond between
    // kept_ and other.first, and so on to vanishing.beyond between way.first and kept_.
    // GoRound(replaced) has to run before this call, as it reads the ring that is overwritten
    // here.
    target->ReplaceEdgesAndFacesForCrt(
        {kept_, other.first, other.second, replaced.edge, way.second, way.first},
        {replaced.beyond, other.between, besideReplaced, besideVanishing, way.between, vanishing.beyond});
    if (vanishing.border == kept_) kept_->SetEndObject(vanishing.vertex, target);
    middle->RemoveEdgeAndVanishedFace(vanishing.edge, vanished_);
  } else if (face == replaced.beyond) {
    // The replaced edge goes beyond its own border, so kept_ leaves the end vertices and ends at
    // the middle one, which grows from three edges to five.
    replaced.vertex->RemoveEdgeAndVanishedFace(replaced.border, vanished_);
    middle->RebuildForCrt5(vanishing.beyond, kept_, replaced.beyond, replaced.edge, besideReplaced, rest,
                           besideVanishing, way.second, way.between, way.first);
    kept_->SetEndObject((vanishing.border == kept_ ? vanishing : replaced).vertex, middle);
  } else {
    middle->RebuildForCrt2(replaced.edge, besideReplaced, rest, besideVanishing, way.second, way.between, way.first,
                           vanishing.beyond);
    // Here the border ends at replaced.vertex. If kept_ was at the vanishing end, it moves over
    // and takes the slot of merged_.
    if (vanishing.border == kept_) {
      kept_->SetEndObject(vanishing.vertex, replaced.vertex);
      replaced.vertex->ReplaceEdgeForCrt(merged_, kept_);
    }
    replaced.vertex->ReplaceVanishedFace_Crt4(vanished_, vanishing.beyond);
  }
  // The two edges that outlive the vanishing vertex must be moved to the target before that vertex
  // is marked as removed.
  for (VyrTopHealEdge* const edge : {way.first, way.second}) edge->SetEndObject(vanishing.vertex, target);
  Remove(vanishing.vertex, vanishing.edge);
}

void VyrTopHealSideRun::RemodelFiveEdges(VyrTopHealVertex* middle, const End& vanishing, const End& replaced) const {
  VyrTopHealVertex* const large = (vanishing.vertex->GetNbEdges() == 5 ? vanishing : replaced).vertex;
  if (!kept_->IsBoundedBy(large) || !large->IsCrtFiveFaceVertex()) vanished_->ThrowBadTopology();
  Require(kept_->GetMergedEdge());
  const bool isVanishingBeside = kept_->GetNbCommonVertices(vanishing.edge) != 0;
  Require(isVanishingBeside != (kept_->GetNbCommonVertices(replaced.edge) != 0));
  const End& beside = isVanishingBeside ? vanishing : replaced;
  const End& other = isVanishingBeside ? replaced : vanishing;
  // kept_ ends at the five-edge vertex and not at the other end, so the five-edge vertex takes
  // over the edges of the other one.
  if (kept_->IsBoundedBy(other.vertex)) vanished_->ThrowBadTopology();
  VyrTopHealFace* const next = GetNeighbour(other.edge);
  const Way way = GoRound(other.vertex, other.edge, next);
  VyrTopHealFace* const beyond = GetNeighbour(merged_);
  // The order matters: InsertFaces needs beyond in the ring already, and InsertEdges needs
  // replaced.edge there. The two insertions take the five faces to seven.
  large->SubstituteVanishedFace(vanished_, beyond);
  large->InsertFaces(GetNeighbour(beside.edge), beyond, {next, way.between});
  if (isVanishingBeside) large->ReplaceEdgeForCrt(vanishing.edge, replaced.edge);
  large->InsertEdges(replaced.edge, kept_, {way.first, way.second});
  large->SetRemodelling(VyrTopHealVertex::Remodelling::kGivenFiveEdges);
  for (VyrTopHealEdge* const edge : {way.first, way.second, replaced.edge}) {
    if (edge->IsBoundedBy(other.vertex)) edge->SetEndObject(other.vertex, large);
  }
  middle->RemoveEdgeAndVanishedFace(vanishing.edge, vanished_);
  // The vertex away from kept_ goes in either case, even when the vanishing edge ends at the
  // five-edge vertex.
  Remove(other.vertex, vanishing.edge);
}

// The replaced edge lies between two that vanish.
void VyrTopHealSideRun::RemodelThree(const VyrListPtrVyrTopHealEdge& run) const {
  VyrTopHealEdge* middle = nullptr;
  VyrListPtrVyrTopHealEdge sides;
  for (VyrTopHealEdge* const edge : run) {
    if (edge->IsToVanish()) {
      sides.Append(edge);
    } else {
      middle = edge;
    }
  }
  Require(sides.Size() == 2);
  Require(middle->GetNbCommonVertices(sides[1]) == 1 && middle->GetNbCommonVertices(sides[2]) == 1);
  VyrTopHealVertex* inner[2];
  End ends[2];
  VyrTopHealEdge* rests[2];
  VyrTopHealFace* const besideMiddle = GetNeighbour(middle);
  for (int i : {0, 1}) {
    VyrTopHealEdge* const side = sides[i + 1];
    inner[i] = VyrCastToHealObject(middle->GetSharedVertexWith(side));
    ends[i] = MakeEnd(side, VyrCastToHealObject(side->GetOtherVertex(inner[i])));
    rests[i] = GetNext(inner[i], side, GetNeighbour(side));
    Require(rests[i] == GetNext(inner[i], middle, besideMiddle));
  }
  VyrTopHealFace* const face = GetReplacing(middle);
  Require(face == ends[0].beyond || face == ends[1].beyond);
  // a is the end whose border has the middle edge's new face behind it; if both have, it is the
  // second.
  const int a = face == ends[1].beyond ? 1 : 0, b = 1 - a;

  const Way way = GoRound(ends[b]);
  ends[a].vertex->ReplaceVanishedFaceOf4(vanished_, besideMiddle);
  // At end a the middle edge takes the slot of the border, and the inner vertex's further edge
  // that of the vanishing side.
  ends[a].vertex->ReplaceEdgeOf4(ends[a].border, middle);
  ends[a].vertex->ReplaceEdgeOf4(ends[a].edge, rests[a]);
  ends[a].vertex->SetRemodelling(VyrTopHealVertex::Remodelling::kJoined);
  ends[b].vertex->ReplaceEdgesAndFacesForCrt(
      {kept_, way.first, way.second, rests[b], middle},
      {ends[b].beyond, way.between, GetNeighbour(ends[b].edge), besideMiddle, ends[a].beyond});
  // Both inner vertices disappear: the middle edge now spans the two end vertices, and each
  // further edge starts from the end on its side.
  for (int i : {a, b}) {
    middle->SetEndObject(inner[i], ends[i].vertex);
    rests[i]->SetEndObject(inner[i], ends[i].vertex);
    VyrGetHealContainer(vanished_)->Change(inner[i], VyrTopHealRemoved);
  }
  if (ends[a].border == kept_) kept_->SetEndObject(ends[a].vertex, ends[b].vertex);
}
