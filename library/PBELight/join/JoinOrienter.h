#pragma once
#include <vector>

#include "VyrHashTable.h"
#include "VyrHybNewCell.h"

class JoinCells;
class JoinFindings;
class VyrExtHybAssemble;

// The third phase of a join: sees to it that the faces can be turned to fit each other, and takes merges apart that
// make it impossible.
class JoinOrienter {
public:
  using Faces = VyrHashTable<VyrHybNewFace>;

  explicit JoinOrienter(JoinCells& cells);

  void AnalyzeOrientation();
  // Faces at edges with three of them or more.
  const Faces& GetFacesAtJunctions() const { return facesAtJunctions_; }

private:
  using Edges = VyrHashTable<VyrHybNewEdge>;
  enum Blame { kUnorientableSkin, kFoldedEdge };

  void AnalyzeOrientationAtOnce();
  void CheckOrientability(bool findProblems);
  void LeaveOutTwistedStrips();
  void SolveEdgesWithProblems();
  void SolveSharpEdges();
  void SolveOrientationProblems(std::vector<VyrHybNewEdge*> edges, Blame blame);
  void TakeApart(VyrHybNewEdge& edge);
  void ChooseFacesToDiscard(const VyrHybNewEdge& edge, Faces& discarded) const;

  JoinCells& cells_;
  JoinFindings& findings_;
  VyrExtHybAssemble& join_;
  Edges& misfitEdges_;  // at which faces did not fit
  Faces misfitFaces_;   // of shells whose faces cannot be turned to fit
  Faces facesAtJunctions_;
};
