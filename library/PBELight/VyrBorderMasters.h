#pragma once
#include "VyrAssocTable.h"
#include "VyrTBHCoincidence.h"
#include "VyrTopUpwardLinksManager.h"

// Finds free edges of different bodies that run together, and says which of them is to take the geometry of which. An
// edge gives way to one that it lies along from end to end. Edges that follow one another without a corner give way
// together where they can. Those along which most others lie become masters, between equals the one of the earlier
// body; a master keeps its own geometry.
class VyrBorderMasters {
public:
  struct Choice {
    const VyrTBHCoincidence* coincidence = nullptr;
    int side = 0;  // of the edge that gives way, from 0

    const VyrTBHCoincidence::Side& GetOwn() const { return coincidence->sides[side]; }
    const VyrTBHCoincidence::Side& GetMaster() const { return coincidence->sides[1 - side]; }
  };

  VyrBorderMasters(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, const VyrListPtrVyrBody& bodies,
                   double tolerance);
  const VyrAssocTable<Choice, VyrEdge>& GetChoices() const { return choices_; }

private:
  // Edges of one body that follow one another without a corner.
  struct Chain {
    int body;
    std::vector<VyrEdge*> edges;
  };

  void FindCoincidences(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, double tolerance);
  bool IsBetweenFreeBorders(const VyrTBHCoincidence& coincidence);
  const std::vector<Choice>& GetPartners(const VyrEdge* edge) const;

  void BuildChains();
  bool CollectChain(VyrEdge* edge, int end, VyrHashTable<VyrEdge>& visited, Chain& chain);
  int GetBodyIndex(VyrEdge* edge);

  void ChooseForChains();
  // The only edge of a chain along which this one lies from end to end.
  const Choice* FindMasterIn(const VyrEdge* edge, int chain) const;
  void ChooseForEdges();
  void Choose(VyrEdge* edge, const Choice& choice);

  VyrListPtrVyrBody bodies_;
  VyrTopUpwardLinksManager links_;
  std::vector<VyrTBHCoincidence> coincidences_;
  // For each edge its coincidences, seen from it.
  VyrAssocTable<std::vector<Choice>, VyrEdge> partners_;
  std::vector<Chain> chains_;
  VyrAssocTable<int, VyrEdge> chainOfEdge_;  // position from 0
  VyrAssocTable<Choice, VyrEdge> choices_;
  VyrHashTable<VyrEdge> masters_;
};
