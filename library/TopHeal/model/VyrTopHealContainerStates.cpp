#include "VyrErrors.h"
#include "VyrIsMissing.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealLoopCorner.h"
#include "VyrTopHealVertex.h"

namespace {
constexpr unsigned int Bit(VyrTopHealState state) {
  return 1u << state;
}
constexpr unsigned int kScar = Bit(VyrTopHealScar), kFree = Bit(VyrTopHealFree), kFrozen = Bit(VyrTopHealFrozen),
                       kBorder = Bit(VyrTopHealBorder), kSimplified = Bit(VyrTopHealSimplified);

VyrTopHealState GetState(const VyrTopHealVertex& vertex) {
  return vertex.GetType();
}
VyrTopHealState GetState(const VyrTopHealEdge& edge) {
  return edge.GetCellType();
}
void SetState(VyrTopHealVertex& vertex, VyrTopHealState state) {
  vertex.SetType(state);
}
void SetState(VyrTopHealEdge& edge, VyrTopHealState state) {
  edge.SetCellType(state);
}

template <class Object>
void AddOnce(VyrListPtr<Object>& list, Object* object) {
  if (!VyrIsMissing({object})) list.AppendIfAbsent(object);
}

// For lists whose callers add each edge once.
void AddNew(VyrListPtrVyrTopHealEdge& list, VyrTopHealEdge* edge) {
  if (!VyrIsMissing({edge}) && !list.AppendIfAbsent(edge)) VyrKronull();
}
}  // namespace

// States as sets of bits. From a state in `passes` nothing happens.
struct VyrTopHealContainer::Change {
  VyrTopHealState to;
  unsigned int from;
  unsigned int passes = 0;
};

template <class Object>
void VyrTopHealContainer::ChangeState(StateLists<Object>& lists, Object* object, const Change& change) {
  if (VyrIsMissing({object})) return;
  if (!lists.isActive) {
    lists.waiting[change.to].AppendIfAbsent(object);
    return;
  }
  const VyrTopHealState state = GetState(*object);
  if (change.passes & Bit(state)) return;
  if (!(change.from & Bit(state))) ThrowBadTopology();
  lists.byState[state].Remove(object);
  lists.byState[change.to].Append(object);
  SetState(*object, change.to);
}

void VyrTopHealContainer::MakeEdgeScar(VyrTopHealEdge* edge) {
  ChangeState(edgeLists_, edge, {VyrTopHealScar, kFree | kFrozen | kSimplified});
}

void VyrTopHealContainer::MakeVertexScar(VyrTopHealVertex* vertex) {
  ChangeState(vertexLists_, vertex, {VyrTopHealScar, kFree | kFrozen | kBorder});
}

void VyrTopHealContainer::MakeEdgeFree(VyrTopHealEdge* edge) {
  ChangeState(edgeLists_, edge, {VyrTopHealFree, kScar});
}

void VyrTopHealContainer::MakeVertexFree(VyrTopHealVertex* vertex) {
  ChangeState(vertexLists_, vertex, {VyrTopHealFree, kScar | kFrozen | kBorder, kFree});
}

void VyrTopHealContainer::FreezeEdge(VyrTopHealEdge* edge) {
  ChangeState(edgeLists_, edge, {VyrTopHealFrozen, kScar | kFree, kFrozen});
}

void VyrTopHealContainer::FreezeVertex(VyrTopHealVertex* vertex) {
  ChangeState(vertexLists_, vertex, {VyrTopHealFrozen, kScar | kFree | kBorder, kFrozen});
}

void VyrTopHealContainer::SetEdgeState5(VyrTopHealEdge* edge) {
  ChangeState(edgeLists_, edge, {VyrTopHealInvariant, kScar | kFree});
}

void VyrTopHealContainer::SetVertexState5(VyrTopHealVertex* vertex) {
  ChangeState(vertexLists_, vertex, {VyrTopHealInvariant, kScar | kFree});
}

void VyrTopHealContainer::SetEdgeState6(VyrTopHealEdge* edge) {
  ChangeState(edgeLists_, edge, {VyrTopHealSimplified, kScar | kFree, kSimplified | Bit(VyrTopHealMerged)});
}

void VyrTopHealContainer::SetVertexState6(VyrTopHealVertex* vertex) {
  ChangeState(vertexLists_, vertex, {VyrTopHealSimplified, kScar | kFree | kBorder, kSimplified});
}

void VyrTopHealContainer::SetEdgeState8(VyrTopHealEdge* edge) {
  ChangeState(edgeLists_, edge, {VyrTopHealRemoved, kScar | kFree | kSimplified, Bit(VyrTopHealRemoved)});
}

void VyrTopHealContainer::SetVertexState8(VyrTopHealVertex* vertex) {
  ChangeState(vertexLists_, vertex, {VyrTopHealRemoved, kScar | kFree | kSimplified, Bit(VyrTopHealRemoved)});
}

void VyrTopHealContainer::SetEdgeState10(VyrTopHealEdge* edge) {
  ChangeState(edgeLists_, edge, {VyrTopHealUnsolved, kScar | kFree | kSimplified, Bit(VyrTopHealUnsolved)});
}

void VyrTopHealContainer::SetVertexState10(VyrTopHealVertex* vertex) {
  ChangeState(vertexLists_, vertex, {VyrTopHealUnsolved, kScar | kFree | kSimplified, Bit(VyrTopHealUnsolved)});
}

// ---- Changes that have waited

void VyrTopHealContainer::SetVertexListsActive(bool active) {
  vertexLists_.isActive = active;
  if (active) ReplayVertexChanges();
}

void VyrTopHealContainer::SetEdgeListsActive(bool active) {
  edgeLists_.isActive = active;
  if (active) ReplayEdgeChanges();
}

void VyrTopHealContainer::ReplayVertexChanges() {
  const auto replay = [&](VyrTopHealState state, void (VyrTopHealContainer::*change)(VyrTopHealVertex*)) {
    for (VyrTopHealVertex* const vertex : std::exchange(vertexLists_.waiting[state], {})) (this->*change)(vertex);
  };
  replay(VyrTopHealScar, &VyrTopHealContainer::MakeVertexScar);
  replay(VyrTopHealFree, &VyrTopHealContainer::MakeVertexFree);
  replay(VyrTopHealFrozen, &VyrTopHealContainer::FreezeVertex);
  replay(VyrTopHealSimplified, &VyrTopHealContainer::SetVertexState6);
  replay(VyrTopHealRemoved, &VyrTopHealContainer::SetVertexState8);
  replay(VyrTopHealUnsolved, &VyrTopHealContainer::SetVertexState10);
  replay(VyrTopHealInvariant, &VyrTopHealContainer::SetVertexState5);
}

void VyrTopHealContainer::ReplayEdgeChanges() {
  const auto replay = [&](VyrListPtrVyrTopHealEdge& waiting, void (VyrTopHealContainer::*change)(VyrTopHealEdge*)) {
    for (VyrTopHealEdge* const edge : std::exchange(waiting, {})) (this->*change)(edge);
  };
  auto& waiting = edgeLists_.waiting;
  replay(waiting[VyrTopHealScar], &VyrTopHealContainer::MakeEdgeScar);
  replay(waiting[VyrTopHealFree], &VyrTopHealContainer::MakeEdgeFree);
  replay(waiting[VyrTopHealFrozen], &VyrTopHealContainer::FreezeEdge);
  replay(waiting[VyrTopHealSimplified], &VyrTopHealContainer::SetEdgeState6);
  replay(waitingFixedTangentEdges_, &VyrTopHealContainer::MoveToFixedTangentEdges);
  replay(waiting[VyrTopHealRemoved], &VyrTopHealContainer::SetEdgeState8);
  replay(waiting[VyrTopHealUnsolved], &VyrTopHealContainer::SetEdgeState10);
  replay(waiting[VyrTopHealInvariant], &VyrTopHealContainer::SetEdgeState5);
}

void VyrTopHealContainer::MoveToFixedTangentEdges(VyrTopHealEdge* edge) {
  if (VyrIsMissing({edge})) return;
  if (!transfoTangentEdges_.Locate(edge) || fixedTangentEdges_.Locate(edge)) {
    throw VyrTopOpIntError("TopOpIntInvalidInput");
  }
  if (!edgeLists_.isActive) {
    waitingFixedTangentEdges_.AppendIfAbsent(edge);
    return;
  }
  transfoTangentEdges_.Remove(edge);
  fixedTangentEdges_.Append(edge);
}

// ---- What is frozen, and since when

template <class Object>
void VyrTopHealContainer::ListFrozen(StateLists<Object>& lists, Object* object) {
  if (object && !lists.frozenAtStart.Locate(object)) lists.frozenDuringRun.AppendIfAbsent(object);
}

void VyrTopHealContainer::FreezeEdgeAndList(VyrTopHealEdge* edge) {
  FreezeEdge(edge);
  ListFrozen(edgeLists_, edge);
}

void VyrTopHealContainer::FreezeVertexAndList(VyrTopHealVertex* vertex) {
  FreezeVertex(vertex);
  ListFrozen(vertexLists_, vertex);
}

bool VyrTopHealContainer::IsListedFrozenEdge(VyrTopHealEdge* edge) const {
  return !VyrIsMissing({edge}) && edgeLists_.frozenDuringRun.Locate(edge);
}

bool VyrTopHealContainer::HasFrozenDuringRun() const {
  return GetNbEdgesFrozenDuringRun() != 0 || GetNbVerticesFrozenDuringRun() != 0;
}

template <class Object>
void VyrTopHealContainer::CloseFrozenAtStart(StateLists<Object>& lists) {
  lists.frozenAtStart.Append(lists.byState[VyrTopHealFrozen]);
  lists.frozenAtStart.RemoveDuplicates();
}

void VyrTopHealContainer::StartFreezeLists() {
  if (HasFrozenDuringRun()) ThrowBadTopology();
  if (!edgeLists_.isActive) {
    SetEdgeListsActive(true);
    SetEdgeListsActive(false);
  }
  if (!vertexLists_.isActive) {
    SetVertexListsActive(true);
    SetVertexListsActive(false);
  }
  CloseFrozenAtStart(edgeLists_);
  CloseFrozenAtStart(vertexLists_);
}

// ---- Shared lists

int VyrTopHealContainer::AddEdgeIndexToFirstList(VyrTopHealEdge* edge) {
  if (VyrIsMissing({edge})) return 0;
  if (GetObjectOfCell(edge->GetEdge()) != edge) {
    VyrKronull();
    return 0;
  }
  if (excludedEdges_.AppendIfAbsent(edge)) edge->SetExclusion();
  return excludedEdges_.Locate(edge);
}

void VyrTopHealContainer::AddEdgeIndexToSecondList(VyrTopHealEdge* edge) {
  AddOnce(faceChangeEdges_, edge);
}

void VyrTopHealContainer::AddAdjFaceChangeEdge(VyrTopHealEdge* edge) {
  AddOnce(adjFaceChangeEdges_, edge);
}

void VyrTopHealContainer::AddRlncCornerIndex(VyrTopHealLoopCorner* corner) {
  AddOnce(rlncCorners_, corner);
}

void VyrTopHealContainer::AddEdgeToVanish(VyrTopHealEdge* edge) {
  if (!VyrIsMissing({edge}) && edgesToVanish_.AppendIfAbsent(edge)) edge->SetToVanish();
}

void VyrTopHealContainer::AddFaceToVanish(VyrTopHealFace* face) {
  if (!VyrIsMissing({face}) && facesToVanish_.AppendIfAbsent(face)) face->SetVanish();
}

void VyrTopHealContainer::AddFixedTangentEdge(VyrTopHealEdge* edge) {
  AddNew(fixedTangentEdges_, edge);
}

void VyrTopHealContainer::AddIsoparametricEdge(VyrTopHealEdge* edge) {
  AddNew(isoparametricEdges_, edge);
}

void VyrTopHealContainer::AddTransfoTangentEdge(VyrTopHealEdge* edge) {
  AddNew(transfoTangentEdges_, edge);
}

void VyrTopHealContainer::AddLaydownEdge(VyrTopHealEdge* edge) {
  AddNew(laydownEdges_, edge);
}

void VyrTopHealContainer::AddDomain(VyrDomain* domain) {
  AddOnce(domainsToUpdate_, domain);
}
