#pragma once
#include "VyrHashTable.h"
#include "VyrHybNewCell.h"

class JoinCells;
class VyrExtHybAssemble;

// The first phase of a join: makes the working copies of the inputs.
class JoinInputs {
public:
  explicit JoinInputs(JoinCells& cells);

  // Throws unless each group of cells that belong together holds vertices alone, or edges alone.
  static void CheckMatchingCells(const VyrExtHybAssemble& join);
  // Copies of all cells, in shells.
  void MakeHybTopo();
  // Edges and vertices are made in the given order of the bodies.
  void CreateHybCells(const VyrListPtrVyrBody& order);
  // True when the bodies have cells in common.
  bool CreateHybFaces(const VyrListPtrVyrBody& bodies, const VyrListPtrVyrBody& order);
  // Faces that lie on themselves along two neighbouring edges lose the fold.
  void CheckHybTopo();

private:
  void MarkInitialEdges();
  void MarkLocalJoin();
  void TreatAutoMergingFaces(const VyrHashTable<VyrHybNewFace>& faces, const VyrHashTable<VyrHybNewEdge>& edges);

  JoinCells& cells_;
  VyrExtHybAssemble& join_;
};
