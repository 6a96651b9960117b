#pragma once
#include <memory>
#include <vector>

#include "VyrFewList.h"
#include "VyrHybNewCell.h"

class VyrExtHybAssemble;
class VyrHybMergeFilters;
class JoinCells;

// What a join remembers of its merges: the filters that decide on them, pairs of edges that were tried, and pairs that
// were taken apart again and must not be merged anew.
class JoinMerges {
public:
  explicit JoinMerges(JoinCells& cells);
  ~JoinMerges();
  void Clear();

  // At the tolerance of the join (1) or at the resolution (0), with or without the tests that a single pair needs.
  VyrHybMergeFilters& GetOrCreateMergeFilter(short atTolerance, short moreTest);
  // Edges of one input shell are only merged when that is wanted.
  bool ObjectionForMerge(const VyrHybNewEdge* edge1, const VyrHybNewEdge* edge2) const;
  // Also when they have been merged within the tolerance before; older levels left such edges alone.
  bool MergesEdgesWithGap() const;

  void AddMergeAttempt(VyrHybNewEdge* edge1, VyrHybNewEdge* edge2) { attempts_.Insert(edge1, edge2); }
  bool LocateMergeAttempt(const VyrHybNewEdge* edge1, const VyrHybNewEdge* edge2) const {
    return attempts_.Contains(edge1, edge2);
  }
  void RemoveMergeAttempt(const VyrHybNewEdge* edge1, const VyrHybNewEdge* edge2) { attempts_.Remove(edge1, edge2); }
  void ForgetAttempts() { attempts_.RemoveAll(); }

  // Two edges that came out of one are not merged again.
  void AddDisassembledCouple(VyrHybNewEdge* edge1, VyrHybNewEdge* edge2);
  bool BelongToDisassembledEdges(const VyrHybNewEdge* edge1, const VyrHybNewEdge* edge2) const;
  // A new edge inherits the couples of another one that it was merged from and taken apart to.
  void EdgeMergedAndUnmerged(const VyrHybNewEdge* old, VyrHybNewEdge* now);

  bool HasMerged() const { return hasMerged_; }
  void SetHasMerged() { hasMerged_ = true; }
  // A vertex had several partners to choose from.
  bool WasAmbiguousVertexMet() const { return ambiguousVertexMet_; }
  void SetAmbiguousVertexMet() { ambiguousVertexMet_ = true; }
  // All closed skins, where solids side by side have slipped into each other and are held together; else 0.
  int GetNbSunkSolids() const { return nbSunkSolids_; }
  void SetNbSunkSolids(int count) { nbSunkSolids_ = count; }

private:
  // Pairs of edges, in either order: each edge knows its younger partners by their tags, in rising order.
  class Couples {
  public:
    bool IsEmpty() const { return partners_.empty(); }
    void Insert(const VyrHybNewEdge* a, const VyrHybNewEdge* b);
    bool Contains(const VyrHybNewEdge* a, const VyrHybNewEdge* b) const;
    void Remove(const VyrHybNewEdge* a, const VyrHybNewEdge* b);
    void RemoveAll() { partners_.clear(); }

  private:
    std::vector<VyrFewList<int>> partners_;  // by the tag of the elder edge
  };

  JoinCells& cells_;
  std::unique_ptr<VyrHybMergeFilters> filters_[4];
  Couples attempts_, disassembled_;
  bool hasMerged_ = false, ambiguousVertexMet_ = false;
  int nbSunkSolids_ = 0;
};
