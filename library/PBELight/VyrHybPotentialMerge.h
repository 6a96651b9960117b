#pragma once
#include <memory>
#include <optional>
#include <tuple>
#include <vector>

#include "VyrCEFCoincidentEdges.h"
#include "VyrHybNewEdge.h"

class JoinCells;
class VyrHybMergeFilters;
class VyrKroOutput;
struct VyrTBHCoincidence;

// Two edges that could become one, with the curve that they would share. Of all that a pass finds the safest are merged
// first; the others may then have lost an edge.
class VyrHybPotentialMerge {
public:
  VYR_IN_BLOCK_POOL()
  using List = std::vector<std::unique_ptr<VyrHybPotentialMerge>>;

  // Null when the two do not run together.
  static std::unique_ptr<VyrHybPotentialMerge> Create(VyrHybNewEdge* edge1, int side1, VyrHybNewEdge* edge2, int side2,
                                                      VyrHybMergeFilters& filter);
  VyrHybPotentialMerge(const VyrHybPotentialMerge&) = delete;
  VyrHybPotentialMerge& operator=(const VyrHybPotentialMerge&) = delete;

  // -1 when a is the safer one, 1 when b is, 0 when they are alike but for rounding.
  static int Compare(VyrHybPotentialMerge& a, VyrHybPotentialMerge& b);
  // The safest first.
  static void Sort(List& list, bool dump);
  // False when another merge has taken one.
  bool HasEdges() const;
  // The rest of such an edge that holds the common part takes its place. False when there is none, or when the two do
  // not run together any more.
  bool Renew(VyrHybMergeFilters& filter);
  // The merged edge, or null.
  VyrHybNewEdge* Merge();

  VyrHybNewEdge* GetEdge(int i) const { return i == 1 ? edges_[0] : edges_[1]; }
  double GetGap() const;
  // A place in the common part.
  VyrMathPoint GetMiddle() const;
  // Distance between the ends of the common part.
  double GetCommonLength();
  // How many of the two lie between faces already.
  int GetNbSharedEdges() const;
  int GetNbCommonVertices() const;
  bool IsCommonLengthOverResolution();
  // The two also lie on one surface.
  bool IsRealCoincidence();
  // Appends a record for each pair of faces whose bodies reach their edge only there, and hands the curve over. Whoever
  // takes the records deletes them.
  void FillCoincidentEdges(VyrListPtrVyrCEFCoincidentEdges& records, VyrHashTable<VyrEdgeCurve>& keptCurves);
  // Answers the sense of the second input edge against the first.
  int FillCoincidenceRecord(VyrTBHCoincidence& record);
  void Dump(VyrKroOutput& out) const;

private:
  VyrHybPotentialMerge(JoinCells& cells, VyrHybNewEdge* edge1, VyrHybNewEdge* edge2, VyrHybCommonPart part)
      : cells_(cells), edges_{edge1, edge2}, part_(std::move(part)) {}
  // The safer merge has the smaller one.
  using Rank = std::tuple<bool, bool, int, int, double, bool, float>;
  Rank GetRank();

  JoinCells& cells_;
  VyrHybNewEdge* edges_[2];
  VyrHybCommonPart part_;
  std::optional<double> commonLength_;
};
