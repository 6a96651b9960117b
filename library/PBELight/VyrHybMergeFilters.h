#pragma once
#include <memory>

#include "VyrForward.h"
#include "VyrHashTable.h"

class VyrHybNewEdge;

// Decides whether two edges of a join may be merged, and with which tolerance. The kinds bring the tests; the base
// holds their common tolerances and the edges that were registered with the filter.
class VyrHybMergeFilters {
public:
  VyrHybMergeFilters(double mergeTolerance, double userTolerance, double referenceTolerance, short moreTest);
  virtual ~VyrHybMergeFilters() = default;

  // True when the two may not be merged. The tolerance is the one to merge them with, widened by the gaps of their
  // ends.
  virtual bool RefusesPair(VyrHybNewEdge* first, VyrHybNewEdge* second, double& tolerance, bool& severalFaces) = 0;
  // True when the edge may take part at all.
  virtual bool AcceptsEdge(VyrHybNewEdge* edge) = 0;

  // Reads what Write wrote; null, and a report, for an unknown kind.
  static std::unique_ptr<VyrHybMergeFilters> Load(VyrKroStream& stream, double referenceTolerance,
                                                  double mergeTolerance);

  void AddEdge(VyrEdge* edge);
  bool ContainsEdge(const VyrEdge* edge) const { return edge && edges_.Locate(edge) != 0; }
  // Also within the tolerance, and at edges inside the shells of the inputs.
  static constexpr short kEverywhere = 3;
  void SetNonManifoldAllowed(short allowed) { nonManifoldAllowed_ = allowed; }

  double GetMergeTolerance() const { return mergeTolerance_; }
  short GetMoreTest() const { return moreTest_; }
  // It merges only what lies within the resolution.
  bool IsAtReferenceTolerance() const { return sameAsReferenceTolerance_; }

  void Write(VyrKroStream& stream) const;
  // The last line has no end: the caller ends it.
  void Dump(VyrKroOutput& out) const;

protected:
  int mergeFilterType_ = 0;
  double userTolerance_;
  double mergeTolerance_;
  double referenceTolerance_;
  short moreTest_;
  bool sameAsReferenceTolerance_;
  bool sameAsUserTolerance_;
  short nonManifoldAllowed_ = 0;

private:
  VyrHashTable<VyrEdge> edges_;
};
