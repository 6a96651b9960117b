#pragma once
#include <memory>
#include <vector>

#include "VyrCellHashTableKro.h"
#include "VyrForward.h"
#include "VyrRef.h"

// Comparison of two bodies, or of two sets of faces, by identity: the same object, not the same geometry. Built unrun.
class VyrPAD {
public:
  VyrPAD(VyrBody* before, VyrBody* after);
  // Down to edges unless told otherwise.
  VyrPAD(const VyrFaceHashTable* before, const VyrFaceHashTable* after, int dimensionToGo);
  ~VyrPAD();
  VyrPAD(const VyrPAD&) = delete;
  VyrPAD& operator=(const VyrPAD&) = delete;

  // Lowest dimension compared: 2 faces, 1 edges, 0 vertices. Kinds that are skipped count 0.
  void SetDimensionToGo(int dimension) { dimensionToGo_ = dimension; }
  void SetTypeToGo(int) {}
  // Needed before any question. May be run again after a lower dimension was set.
  void Run();

  enum Side : int { kDisappeared = -1, kPersistent = 0, kAppeared = 1 };
  enum Kind : int { kVertices = 1, kEdges = 4, kFaces = 7 };
  // Positions count from 1.
  int GetCount(int side, int kind) const;
  VyrCell* GetElement(int side, int kind, int position) const;
  const VyrListPtrVyrCell& GetElements(int side, int kind) const;
  // Asked of cells and of domains.
  bool Is(const VyrTopology* topology, int side) const;
  VyrBody* GetBody(int which) const;

private:
  struct Content;
  std::unique_ptr<Content> content_;
  int dimensionToGo_;
};

// One comparison for each pair of inputs, made when it is first asked for.
class VyrMultiPAD {
public:
  VyrMultiPAD(const VyrListPtrVyrBody& before, const VyrListPtrVyrBody& after);
  // Type and kind as in VyrPAD, of input pair i, from 1.
  VyrListPtrVyrCell GetCells(int inputIndex, int type, int kind) const;
  VyrPAD* Get(int inputIndex) const;

private:
  VyrListPtrVyrBody before_, after_;
  mutable std::vector<std::unique_ptr<VyrPAD>> pairs_;
};
