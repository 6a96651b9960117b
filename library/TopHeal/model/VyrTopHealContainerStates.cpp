#include <algorithm>

#include "VyrErrors.h"
#include "VyrIsMissing.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealLoopCorner.h"
#include "VyrTopHealRules.h"
#include "VyrTopHealVertex.h"

namespace {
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

std::span<const VyrTopHealRule> VyrTopHealContainer::GetRules(const VyrTopHealEdge*) {
  return kVyrTopHealEdgeRules;
}
std::span<const VyrTopHealRule> VyrTopHealContainer::GetRules(const VyrTopHealVertex*) {
  return kVyrTopHealVertexRules;
}

template <class Object>
void VyrTopHealContainer::ChangeState(StateLists<Object>& lists, Object* object, VyrTopHealState to) {
  if (VyrIsMissing({object})) return;
  if (!lists.isActive) {
    lists.waiting[to].Append(object);
    return;
  }
  const VyrTopHealState state = GetState(*object);
  const auto rules = GetRules(object);
  const auto rule = std::ranges::find(rules, to, &VyrTopHealRule::to);
  if (rule == rules.end()) ThrowBadTopology();
  if (rule->passes & VyrTopHealBits(state)) return;
  if (!(rule->from & VyrTopHealBits(state))) ThrowBadTopology();
  lists.byState[state].Remove(object);
  lists.byState[to].Append(object);
  SetState(*object, to);
}

void VyrTopHealContainer::Change(VyrTopHealEdge* edge, VyrTopHealState to) {
  ChangeState(edgeLists_, edge, to);
}

void VyrTopHealContainer::Change(VyrTopHealVertex* vertex, VyrTopHealState to) {
  ChangeState(vertexLists_, vertex, to);
}

// ---- Changes that have waited

void VyrTopHealContainer::SetVertexListsActive(bool active) {
  vertexLists_.isActive = active;
  if (active) ReplayChanges(vertexLists_);
}

void VyrTopHealContainer::SetEdgeListsActive(bool active) {
  edgeLists_.isActive = active;
  if (active) ReplayChanges(edgeLists_);
}

template <class Object>
void VyrTopHealContainer::ReplayChanges(StateLists<Object>& lists) {
  for (const VyrTopHealRule& rule : GetRules(static_cast<const Object*>(nullptr))) {
    // Edges whose tangent curves are given leave their list before any of them goes.
    if constexpr (std::is_same_v<Object, VyrTopHealEdge>) {
      if (rule.to == VyrTopHealRemoved) {
        for (VyrTopHealEdge* const edge : std::exchange(waitingFixedTangentEdges_, {})) MoveToFixedTangentEdges(edge);
      }
    }
    VyrListPtr<Object> objects = std::exchange(lists.waiting[rule.to], {});
    objects.RemoveDuplicates();
    for (Object* const object : objects) ChangeState(lists, object, rule.to);
  }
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
  Change(edge, VyrTopHealFrozen);
  ListFrozen(edgeLists_, edge);
}

void VyrTopHealContainer::FreezeVertexAndList(VyrTopHealVertex* vertex) {
  Change(vertex, VyrTopHealFrozen);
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
