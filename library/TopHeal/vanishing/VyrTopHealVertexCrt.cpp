/*
 * Rebuilds the ring of a vertex, its lists edges_ and faces_, when a face beside it vanishes. In a
 * finished ring face i lies between edge i and edge i + 1, and the last face between the last edge
 * and the first. The ChangeModel methods walk round neighbouring vertices and join them into one,
 * while the smaller methods exchange, insert or remove entries, or take over a ring put together
 * by the caller. An edit drops the stored answers about the former ring. UpdateTopoForCrt finally
 * hands the result vertex to the result edges.
 */
#include <algorithm>

#include "VyrEdge.h"
#include "VyrIsMissing.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealContext.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealVertex.h"

// New rings of edges and faces around vertices beside vanishing faces.

namespace {
// Goes from edge to edge, each time across the face that was met last, and keeps what stays.
class RingWalk {
public:
  // Crossing the start edge at once makes the first collected face the one opposite the vanished
  // face. From then on there is one face more than there are edges, which leaves room for the
  // start edge in the ring.
  RingWalk(VyrTopHealEdge* start, VyrTopHealFace* vanished) : edge_(start), face_(vanished) { Cross(); }

  // Over so many edges of the vertex; answers the one behind them.
  VyrTopHealEdge* GoAround(VyrTopHealVertex* vertex, int count) {
    for (int i = 0; i < count; ++i) {
      Turn(vertex);
      edges.Append(edge_);
      Cross();
    }
    // The edge reached last is neither stored nor crossed. That lets a walk pass from one vertex
    // to the next along a vanishing edge: the next call turns from this edge on the same face, but
    // round the other vertex.
    Turn(vertex);
    return edge_;
  }
  VyrTopHealFace* GetFaceBeyond() const { return VyrCastToHealObject(edge_->GetOtherFace(face_)); }

  VyrListPtrVyrTopHealEdge edges;
  VyrListPtrVyrTopHealFace faces;

private:
  void Turn(VyrTopHealVertex* vertex) { edge_ = VyrCastToHealObject(vertex->GetAdjacentEdgeOnFace(edge_, face_)); }
  void Cross() {
    face_ = GetFaceBeyond();
    faces.Append(face_);
  }

  VyrTopHealEdge* edge_;
  VyrTopHealFace* face_;
};

// Between neighbours, in the sense in which they follow each other. False: they are none.
template <class T, class Added>
bool InsertBetween(VyrListPtr<T>& list, const T* a, const T* b, const Added& added) {
  // Positions count from 1 and wrap round. In a list of five, a at 5 and b at 1 are forward
  // neighbours, since 5 % 5 + 1 = 1, and the additions go behind position 5. With a at 3 and b at
  // 2 the order is backward: x, y are inserted as y, x behind position 2, so that from a to b they
  // still read x, y. Both a and b must be in the list, which the callers check first.
  const int first = list.Locate(a), second = list.Locate(b), count = list.Size();
  const bool isForward = first % count + 1 == second;
  if (!isForward && second % count + 1 != first) return false;
  const int before = isForward ? first : second;
  for (int i = 1; i <= added.Size(); ++i) list.Insert(before + i, added[isForward ? i : added.Size() + 1 - i]);
  return true;
}
}  // namespace

// Expects exactly one such edge. A second one fails the check; with none, null is returned after
// VyrKronull, and callers test for it.
VyrTopHealEdge* VyrTopHealVertex::GetVanishingEdgeTo(const VyrTopHealVertex* vertex) {
  VyrTopHealEdge* found = nullptr;
  for (VyrTopHealEdge* const edge : GetHealEdges()) {
    if (!edge->IsToVanish() || edge->GetOtherVertex(this) != vertex) continue;
    Require(!found);
    found = edge;
  }
  if (!found) VyrKronull();
  return found;
}

VyrTopHealFace* VyrTopHealVertex::GetVanishedFace() {
  VyrTopHealFace* found = nullptr;
  for (VyrTopHealFace* const face : GetHealFaces()) {
    if (!face->IsVanished()) continue;
    Require(!found);
    found = face;
  }
  if (!found) VyrKronull();
  return found;
}

// Of the two ends of the merged border the one that stays opens the ring: the last face lies between it and the last
// edge.
void VyrTopHealVertex::TakeRing(VyrTopHealEdge* first, VyrTopHealEdge* last, const VyrListPtrVyrTopHealEdge& edges,
                                const VyrListPtrVyrTopHealFace& faces, const VyrListPtrVyrTopHealVertex& absorbed) {
  Require(first->IsVanished() != last->IsVanished());
  VyrListPtrVyrTopHealEdge ring{first->IsVanished() ? last : first};
  ring.Append(edges);
  // Checked before an edge end is touched, since a face without its edge would shift the pairing
  // of the whole ring.
  if (ring.Size() != faces.Size()) ThrowBadTopology();
  for (VyrTopHealVertex* const vertex : absorbed) {
    for (VyrTopHealEdge* const edge : ring) {
      // Edges that ended at an absorbed vertex now end here. The vanishing edges between the
      // vertices are not in the ring and keep their ends.
      if (edge->IsBoundedBy(vertex)) edge->SetEndObject(vertex, this);
    }
    VyrGetHealContainer(this)->Change(vertex, VyrTopHealRemoved);
  }
  edges_ = ring;
  faces_ = faces;
  ForgetAnswers();
  remodelling_ = Remodelling::kJoined;
}

void VyrTopHealVertex::ChangeModel_Vanish3(VyrTopHealVertex* first, VyrTopHealVertex* second) {
  if (VyrIsMissing({first, second})) return;
  // This vertex stays and absorbs the two at the far ends of its vanishing edges. It has three
  // edges, those two and one more.
  Require(IsOrdered() && first->remodelling_ != Remodelling::kShared && second->remodelling_ != Remodelling::kShared);
  Require(edges_.Size() == 3 && faces_.Size() == 3);
  first->SortRadiallyForCrt();
  second->SortRadiallyForCrt();
  VyrTopHealFace* const vanished = GetVanishedFace();
  VyrTopHealEdge *const toFirst = GetVanishingEdgeTo(first), *const toSecond = GetVanishingEdgeTo(second);
  if (VyrIsMissing({vanished, toFirst, toSecond})) return;
  VyrTopHealEdge* const start = VyrCastToHealObject(first->GetAdjacentEdgeOnFace(toFirst, vanished));
  VyrTopHealEdge* const end = VyrCastToHealObject(second->GetAdjacentEdgeOnFace(toSecond, vanished));
  RingWalk walk(start, vanished);
  // The three steps pass two edges at the first vertex, one here and two at the second, and each
  // must stop at the expected edge. That gives five edges and, with the face behind the start, six
  // faces; TakeRing adds the border for a ring of six.
  Require(walk.GoAround(first, 2) == toFirst);
  Require(walk.GoAround(this, 1) == toSecond);
  Require(walk.GoAround(second, 2) == end);
  TakeRing(start, end, walk.edges, walk.faces, {first, second});
}

void VyrTopHealVertex::ChangeModel_Vanish4(VyrTopHealVertex* vertex) {
  if (VyrIsMissing({vertex})) return;
  Require(IsOrdered() && edges_.Size() == 4 && faces_.Size() == 4);
  vertex->SortRadiallyForCrt();
  VyrTopHealFace* const vanished = GetVanishedFace();
  VyrTopHealEdge* const between = GetVanishingEdgeTo(vertex);
  if (VyrIsMissing({vanished, between})) return;
  VyrTopHealEdge* const start = VyrCastToHealObject(GetAdjacentEdgeOnFace(between, vanished));
  RingWalk walk(start, vanished);
  // Two edges here and two at the other vertex give four edges and five faces, and the border
  // completes a ring of five.
  Require(walk.GoAround(this, 2) == between);
  VyrTopHealEdge* const end = walk.GoAround(vertex, 2);
  // The far border must have the vanished face on its other side, or the walk has not come full
  // circle.
  Require(walk.GetFaceBeyond() == vanished);
  TakeRing(start, end, walk.edges, walk.faces, {vertex});
}

// ---- Single changes

void VyrTopHealVertex::RebuildForCrt2(VyrTopHealEdge* e1, VyrTopHealFace* f1, VyrTopHealEdge* e2, VyrTopHealFace* f2,
                                      VyrTopHealEdge* e3, VyrTopHealFace* f3, VyrTopHealEdge* e4, VyrTopHealFace* f4) {
  // Only the former size is checked here. f1 lies between e1 and e2, and f4 between e4 and e1.
  Require(edges_.Size() == 3 && faces_.Size() == 3);
  edges_ = {e1, e2, e3, e4};
  faces_ = {f1, f2, f3, f4};
  ForgetAnswers();
  remodelling_ = Remodelling::kGivenFourEdges;
}

// Two faces stay, the third one vanishes.
void VyrTopHealVertex::RequireStaying(const VyrTopHealFace* a, const VyrTopHealFace* b) {
  // The two given faces must differ and both belong to the vertex already, so the remaining one of
  // the three has to be the vanished face.
  Require(edges_.Size() == 3 && faces_.Size() == 3 && a != b && IsFaceOf(a) && IsFaceOf(b));
  for (VyrTopHealFace* const face : GetHealFaces()) Require(face == a || face == b || face->IsVanished());
}

void VyrTopHealVertex::RebuildForCrt2_Checked(VyrTopHealEdge* e1, VyrTopHealFace* f1, VyrTopHealEdge* e2,
                                              VyrTopHealFace* f2, VyrTopHealEdge* e3, VyrTopHealFace* f3,
                                              VyrTopHealEdge* e4, VyrTopHealFace* f4) {
  RequireStaying(f3, f4);
  // e2 is not asked for, because it may be new to this vertex: ReplaceApart passes the kept border
  // there.
  Require(HasEdge(e1) && HasEdge(e3) && HasEdge(e4));
  RebuildForCrt2(e1, f1, e2, f2, e3, f3, e4, f4);
}

void VyrTopHealVertex::RebuildForCrt5(VyrTopHealFace* f1, VyrTopHealEdge* e1, VyrTopHealFace* f2, VyrTopHealEdge* e2,
                                      VyrTopHealFace* f3, VyrTopHealEdge* e3, VyrTopHealFace* f4, VyrTopHealEdge* e4,
                                      VyrTopHealFace* f5, VyrTopHealEdge* e5) {
  RequireStaying(f3, f4);
  Require(HasEdge(e2) && HasEdge(e3));
  edges_ = {e1, e2, e3, e4, e5};
  // The arguments begin with a face, the lists with an edge. f1 lies between e5 and e1 and
  // therefore goes to the end.
  faces_ = {f2, f3, f4, f5, f1};
  ForgetAnswers();
  remodelling_ = Remodelling::kGivenFiveEdges;
}

// a and b may follow each other in either sense; the new edges are given in the order from a to b.
// The matching faces need a call of InsertFaces, and until both are done the two lists differ in
// length. The remodelling mark is left to the caller.
void VyrTopHealVertex::InsertEdges(VyrTopHealEdge* a, VyrTopHealEdge* b, const VyrListPtrVyrTopHealEdge& edges) {
  if (!HasEdge(a) || !HasEdge(b) || edges.Size() == 0) return VyrKronull();
  Require(IsOrdered() && run_.crt != 0);
  Require(InsertBetween<VyrTopOpEdge>(edges_, a, b, edges));
  ForgetAnswers();
}

void VyrTopHealVertex::InsertFaces(VyrTopHealFace* a, VyrTopHealFace* b, const VyrListPtrVyrTopHealFace& faces) {
  if (!IsFaceOf(a) || !IsFaceOf(b) || faces.Size() == 0) return VyrKronull();
  Require(IsOrdered() && run_.crt != 0);
  Require(InsertBetween<VyrTopOpFace>(faces_, a, b, faces));
  ForgetAnswers();
}

void VyrTopHealVertex::SubstituteVanishedFace(VyrTopHealFace* vanished, VyrTopHealFace* face) {
  if (VyrIsMissing({vanished, face})) return;
  // A face that is already in the ring is refused, so it cannot come up twice. The new face takes
  // the exact position of the old one, which keeps its edges on both sides.
  Require(vanished->IsVanished() && IsFaceOf(vanished) && !IsFaceOf(face));
  faces_[faces_.Locate(vanished)] = face;
  ForgetAnswers();
}

void VyrTopHealVertex::ReplaceVanishedFace_Crt4(VyrTopHealFace* vanished, VyrTopHealFace* face) {
  SubstituteVanishedFace(vanished, face);
  remodelling_ = Remodelling::kFaceReplaced;
}

void VyrTopHealVertex::ReplaceVanishedFaceOf4(VyrTopHealFace* vanished, VyrTopHealFace* face) {
  Require(edges_.Size() == 4 && faces_.Size() == 4);
  ReplaceVanishedFace_Crt4(vanished, face);
}

void VyrTopHealVertex::ReplaceEdgeForCrt(VyrTopHealEdge* former, VyrTopHealEdge* edge) {
  if (VyrIsMissing({former, edge})) return;
  Require(HasEdge(former) && !HasEdge(edge));
  // Exchanges the entry in this ring alone. The ends of the edge are not touched; the callers set
  // them with SetEndObject.
  edges_[edges_.Locate(former)] = edge;
  ForgetAnswers();
}

void VyrTopHealVertex::ReplaceEdgeOf4(VyrTopHealEdge* former, VyrTopHealEdge* edge) {
  Require(edges_.Size() == 4 && faces_.Size() == 4);
  ReplaceEdgeForCrt(former, edge);
}

// Face i stays between edge i and the next one.
void VyrTopHealVertex::TakeOut(VyrTopHealEdge* edge, VyrTopHealFace* face) {
  if (VyrIsMissing({edge, face})) return;
  Require(face->IsVanished() && HasEdge(edge) && IsFaceOf(face));
  // Has to be found out before the removal. With edges e1 to e4 and faces f1 to f4, taking out e1
  // and f4 leaves e2, e3, e4 and f1, f2, f3, but f1 now lies between e4 and e2. The rotation to
  // f2, f3, f1 restores the pairing. For e1 with f1, or e2 with f1 or f2, the order is right
  // already.
  const bool turns = edges_[1] == edge && faces_[faces_.Size()] == face;
  edges_.Remove(edge);
  faces_.Remove(face);
  if (turns) std::rotate(faces_.begin(), faces_.begin() + 1, faces_.end());
  ForgetAnswers();
}

void VyrTopHealVertex::RemoveVanishedFaceAndEdge(VyrTopHealFace* vanished, VyrTopHealEdge* edge) {
  // Meant for a border: the edge must have a merged edge, and four edges become three. Unlike
  // RemoveEdgeAndVanishedFace this sets no remodelling mark.
  Require(edges_.Size() == 4 && faces_.Size() == 4 && edge && edge->GetMergedEdge());
  TakeOut(edge, vanished);
}

void VyrTopHealVertex::RemoveEdgeAndVanishedFace(VyrTopHealEdge* edge, VyrTopHealFace* vanished) {
  Require(IsOrdered() && (edges_.Size() == 3 || edges_.Size() == 4));
  TakeOut(edge, vanished);
  remodelling_ = Remodelling::kEdgeLost;
}

bool VyrTopHealVertex::IsCrtFiveFaceVertex() const {
  using Role = VyrTopHealFace::Role;
  const VyrListPtrVyrTopHealFace faces = GetHealFaces();
  const auto count = [&](Role role) { return std::ranges::count(faces, role, &VyrTopHealFace::GetRoleInCrt); };
  // Tests the number of faces in each role, not their order round the vertex.
  return faces.Size() == 5 && std::ranges::count_if(faces, &VyrTopHealFace::IsVanished) == 1 &&
         count(Role::kMovedCylinder) == 1 && count(Role::kBehindSharpEdge) == 2 && count(Role::kBesideVanishing) == 1;
}

// ---- Result

void VyrTopHealVertex::UpdateTopoForCrt() {
  if (VyrIsMissing({resultVertex_})) return;
  for (VyrTopHealEdge* const edge : GetHealEdges()) {
    // Edges whose end at this vertex is not set are passed over.
    if (!edge->IsEndSet(this)) continue;
    VyrEdge* const result = edge->GetResultEdge();
    if (VyrIsMissing({result, result->GetStartVertex(), result->GetEndVertex()})) return;
    const bool isStart = edge->IsStartVertex(this);
    // The result vertex must not be at that end yet; finding it there means that the topology is
    // inconsistent.
    if ((isStart ? result->GetStartVertex() : result->GetEndVertex()) == resultVertex_) ThrowBadTopology();
    result->SetVertex(resultVertex_, isStart ? 1 : -1);
  }
}

void VyrTopHealVertex::ReplaceEdgesAndFacesForCrt(const VyrListPtrVyrTopHealEdge& edges,
                                                  const VyrListPtrVyrTopHealFace& faces) {
  const int count = edges.Size();
  // The former ring has three or four edges with as many faces, and the new one up to six of each.
  const bool hasRoom = (edges_.Size() == 3 || edges_.Size() == 4) && faces_.Size() == edges_.Size();
  if (run_.crt == 0 || count == 0 || count > 6 || faces.Size() != count || !hasRoom) {
    ThrowInvalidInput();
  }
  const VyrListPtrVyrTopHealEdge formerEdges = GetHealEdges();
  const VyrListPtrVyrTopHealFace formerFaces = GetHealFaces();
  const auto changes = [](VyrTopHealEdge* edge) { return edge->IsToVanish() || edge->HasReplacingFace(); };
  const auto vanishes = [](VyrTopHealFace* face) { return face->IsVanished(); };
  // An edge that has a merged edge may enter the new ring only if it has a replacing edge too.
  // This applies to the kept border as well, which the callers pass in.
  const auto isMergedAway = [](VyrTopHealEdge* edge) { return edge->GetMergedEdge() && !edge->GetReplacingEdge(); };
  if (std::none_of(formerEdges.begin(), formerEdges.end(), changes) ||
      std::none_of(formerFaces.begin(), formerFaces.end(), vanishes) ||
      std::any_of(edges.begin(), edges.end(), isMergedAway)) {
    ThrowInvalidInput();
  }
  edges_ = edges;
  faces_ = faces;
  // These values described the former ring, so they go back to -1 together with the exchange.
  isLocallyFullSmooth_ = isLocallyFullSharp_ = isMixed_ = isFreeLinked_ = -1;
  nbSmoothEdges_ = nbSharpEdges_ = nbFreeEdges_ = -1;
  remodelling_ = Remodelling::kJoined;
}
