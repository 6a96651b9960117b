#pragma once
#include <vector>

#include "VyrCellHashTableKro.h"
#include "VyrForward.h"
#include "VyrKroUseCounted.h"
#include "VyrRef.h"

// Connected edges, and the created faces that they bound.
class VyrConnexComponent : public VyrKroUseCounted {
public:
  VYR_META_CLASS(VyrConnexComponent, VyrKroUseCounted)
  VyrEdgeHashTable& GetEdges() { return edges_; }
  VyrFaceHashTable& GetCreatedFaces() { return createdFaces_; }
  int Size() const { return edges_.Size(); }

private:
  VyrEdgeHashTable edges_;
  VyrFaceHashTable createdFaces_;
};

// Ordered, copyable set of connected components of edges, each with the created faces that its edges bound. Copies
// share the components.
class VyrConnexComponentManager {
public:
  void Add(VyrConnexComponent* component);
  int GetCount() const { return static_cast<int>(components_.size()); }
  VyrConnexComponent* Get(int position) const;  // from 1
  bool IsEmpty() const { return components_.empty(); }
  bool Contains(const VyrConnexComponent* component) const;
  void Dump(VyrKroOutput& out) const;

  // Maximal connected sets of the collector's edges. A created face connects its edges too.
  void ComputeConnexComponentsWithConnexions(const VyrDrawerCollector* connexions, const VyrFaceHashTable* created);
  // Drops components without edge or created face.
  void RemoveDegeneratedComponents();
  // Joins those that one report of the old journal ties together.
  void GatherIsolatedComponents(VyrKroJournalList* old);
  // Null when the cell is in none.
  VyrConnexComponent* GetComponentOf(const VyrTopology* edgeOrFace) const;
  // Components with an edge or a created face on the given face of the old result.
  void GetTouchedComponents(VyrFace* face, VyrConnexComponentManager& touched) const;

private:
  std::vector<VyrRef<VyrConnexComponent>> components_;
};
