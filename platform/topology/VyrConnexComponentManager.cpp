/*
 * Splits the edges of a collector into connected sets and lets callers join, drop and look up
 * these sets. A computation clears what was there and walks from edge to edge, through the
 * collector's entries and through created faces that share edges. Joining by journal and finding
 * what a face touches both rest on GetComponentOf, so they make sense only after the components
 * are there. Copies of a manager share the components: a join changes the tables that a copy sees
 * too, but not the copy's own list.
 */
#include "VyrConnexComponentManager.h"

#include "VyrAssocTable.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"

// Null and components already present are passed over, so that GetTouchedComponents can hand in
// each result of a lookup unchecked.
void VyrConnexComponentManager::Add(VyrConnexComponent* component) {
  if (component && !Contains(component)) components_.emplace_back(component);
}

VyrConnexComponent* VyrConnexComponentManager::Get(int position) const {
  return position >= 1 && position <= GetCount() ? components_[position - 1].get() : nullptr;
}

bool VyrConnexComponentManager::Contains(const VyrConnexComponent* component) const {
  return std::any_of(components_.begin(), components_.end(), [&](const auto& it) { return it.get() == component; });
}

void VyrConnexComponentManager::Dump(VyrKroOutput& out) const {
  for (const auto& component : components_) {
    out << "Component : edges";
    for (const VyrCell* edge : component->GetEdges()) out << " " << edge->GetTag();
    out << ", created faces";
    for (const VyrCell* face : component->GetCreatedFaces()) out << " " << face->GetTag();
    out << "\n";
  }
}

void VyrConnexComponentManager::ComputeConnexComponentsWithConnexions(const VyrDrawerCollector* connexions,
                                                                      const VyrFaceHashTable* created) {
  // Cleared before the check, so a null collector leaves an empty manager and not the former
  // result.
  components_.clear();
  if (!connexions) return;
  std::unordered_map<const void*, std::vector<VyrFace*>> facesAt;
  VyrDrawerCollector edgesOf;
  for (int i = 1; created && i <= created->Size(); ++i) {
    VyrFace* const face = created->Get(i);
    VyrListPtrVyrCell edges;
    face->GetAllCells(edges, 1);
    for (VyrCell* edge : edges) {
      // Edges for which the collector has no entry stay out, so a created face ties together only
      // edges that take part. Both directions are noted: from edge to faces and from face to
      // edges.
      if (connexions->Find(edge)) facesAt[edge].push_back(face), edgesOf[face].Insert(edge);
    }
  }
  std::unordered_set<const void*> known;
  for (const auto& [start, unused] : *connexions) {
    // An edge that an earlier component has reached starts no new one. Entries are followed one
    // way only, so two connected edges have to name each other for the result not to depend on the
    // order.
    if (!known.insert(start).second) continue;
    const auto component = VyrRef<VyrConnexComponent>::Adopt(new VyrConnexComponent);
    std::vector<void*> open{start};
    const auto reach = [&](const VyrKroHashTable* edges) {
      for (int i = 1; edges && i <= edges->Size(); ++i) {
        // Marked when it is put in line, not when it is taken out, so that no edge waits twice.
        if (known.insert(edges->Get(i)).second) open.push_back(edges->Get(i));
      }
    };
    while (!open.empty()) {
      void* const next = open.back();
      open.pop_back();
      component->GetEdges().Insert(static_cast<VyrEdge*>(next));
      reach(connexions->Find(next));
      for (VyrFace* face : facesAt[next]) {
        // A face passes the walk on only when it is new to the component. If e1 and e2 name each
        // other, e3 and e4 do too, and a face has e2 and e3, the walk from e1 reaches e2, through
        // the face e3, and then e4: one component.
        if (component->GetCreatedFaces().Insert(face)) reach(edgesOf.Find(face));
      }
    }
    components_.push_back(component);
  }
}

void VyrConnexComponentManager::RemoveDegeneratedComponents() {
  // A computed component has at least the edge from which it started, so after a computation it is
  // the lack of created faces that drops one.
  std::erase_if(components_, [](const auto& component) {
    return component->GetEdges().Size() == 0 || component->GetCreatedFaces().Size() == 0;
  });
}

void VyrConnexComponentManager::GatherIsolatedComponents(VyrKroJournalList* old) {
  if (!old) return;
  // The walk steps through a duplicate, which is released at the end of the method.
  const auto items = VyrRef<VyrKroJournalList>::Adopt(old->Duplicate());
  for (VyrKroJournal* entry = nullptr; (entry = items->Next(entry));) {
    VyrListPtrVyrGeometry named;
    entry->GetItem()->GetFirstObjs(named);
    entry->GetItem()->GetLastObjs(named);
    VyrConnexComponent* first = nullptr;
    for (VyrGeometry* object : named) {
      if (!object || !object->IsATypeOf(VyrCell::kTypeId)) continue;
      VyrConnexComponent* const component = GetComponentOf(static_cast<VyrTopology*>(object));
      // The first component that the report names takes in the others. Cells that belong to no
      // component are passed over and leave the choice open.
      if (!first) first = component;
      if (!component || component == first) continue;
      // The tables are copied before the component is erased, as the erased reference may be its
      // last. A later cell of it in the same report is then found in the first one.
      first->GetEdges().Insert(component->GetEdges());
      first->GetCreatedFaces().Insert(component->GetCreatedFaces());
      std::erase_if(components_, [&](const auto& it) { return it.get() == component; });
    }
  }
}

VyrConnexComponent* VyrConnexComponentManager::GetComponentOf(const VyrTopology* edgeOrFace) const {
  for (const auto& component : components_) {
    if (component->GetEdges().Contains(edgeOrFace) || component->GetCreatedFaces().Contains(edgeOrFace)) {
      return component.get();
    }
  }
  return nullptr;
}

void VyrConnexComponentManager::GetTouchedComponents(VyrFace* face, VyrConnexComponentManager& touched) const {
  if (!face) return;
  VyrListPtrVyrCell cells;
  face->GetAllCells(cells, 1);
  // The face itself is looked up besides its edges, which also finds the component that lists it
  // as created.
  cells.Append(face);
  for (const VyrCell* cell : cells) touched.Add(GetComponentOf(cell));
}
