#pragma once
#include <memory>

#include "CellHashTableAssocList.h"

// Upward links over several bodies. The tables live as long as the manager.
class VyrTopUpwardLinksManager {
public:
  explicit VyrTopUpwardLinksManager(const VyrListPtrVyrBody& bodies);
  ~VyrTopUpwardLinksManager();

  // Cell to the bodies that hold it.
  HashTableAssocList* GetBodiesOfCell();
  // Cell to the cells that it bounds, over all bodies, or in one.
  HashTableAssocList* GetUpwardCells();
  HashTableAssocList* GetBodyLinks(VyrBody* body);
  // The edge bounds one face, once. The bodies that hold it are appended in any case.
  bool IsFreeEdge(VyrEdge* edge, VyrListPtrVyrBody* bodies = nullptr);

private:
  VyrListPtrVyrBody bodies_;
  std::vector<std::unique_ptr<CellHashTableAssocList>> links_;
  std::unique_ptr<CellHashTableAssocList> upward_;
  std::unique_ptr<HashTableAssocList> bodiesOfCell_;
};
