#include "VyrConnexComponentManager.h"

#include "VyrAssocTable.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"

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
                                                                      const VyrFaceHashTable* created,
                                                                      const VyrFaceHashTable*) {
  components_.clear();
  if (!connexions) return;
  std::unordered_map<const void*, VyrConnexComponent*> componentOf;
  for (const auto& [start, unused] : *connexions) {
    if (componentOf.contains(start)) continue;
    const auto component = VyrRef<VyrConnexComponent>::Adopt(new VyrConnexComponent);
    componentOf[start] = component.get();
    std::vector<void*> open{start};
    while (!open.empty()) {
      void* const next = open.back();
      open.pop_back();
      component->GetEdges().Insert(static_cast<VyrEdge*>(next));
      const VyrKroHashTable* const connected = connexions->Find(next);
      if (!connected) continue;
      for (void* neighbour : *connected) {
        if (componentOf.try_emplace(neighbour, component.get()).second) open.push_back(neighbour);
      }
    }
    components_.push_back(component);
  }
  if (!created) return;
  for (VyrCell* face : *created) {
    VyrListPtrVyrCell edges;
    face->GetAllCells(edges, 1);
    for (const VyrCell* edge : edges) {
      const auto found = componentOf.find(edge);
      if (found != componentOf.end()) found->second->GetCreatedFaces().Insert(face);
    }
  }
}

void VyrConnexComponentManager::RemoveDegeneratedComponents() {
  std::erase_if(components_, [](const auto& component) {
    return component->GetEdges().Size() == 0 || component->GetCreatedFaces().Size() == 0;
  });
}

void VyrConnexComponentManager::GatherIsolatedComponents(VyrKroJournalList* old) {
  if (!old) return;
  const auto items = VyrRef<VyrKroJournalList>::Adopt(old->Duplicate());
  for (VyrKroJournal* entry = nullptr; (entry = items->Next(entry));) {
    VyrListPtrVyrGeometry named;
    entry->GetItem()->GetFirstObjs(named);
    entry->GetItem()->GetLastObjs(named);
    VyrConnexComponent* first = nullptr;
    for (VyrGeometry* object : named) {
      if (!object || !object->IsATypeOf(VyrCell::kTypeId)) continue;
      VyrConnexComponent* const component = GetComponentOf(static_cast<VyrTopology*>(object));
      if (!first) first = component;
      if (!component || component == first) continue;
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
  cells.Append(face);
  for (const VyrCell* cell : cells) touched.Add(GetComponentOf(cell));
}
