#pragma once
#include "VyrHybMergeFilters.h"

// What all kinds refuse: an edge with itself, closed and removed edges. The tolerance grows with the gaps of the ends.
class VyrHybEdgeMergeFilter : public VyrHybMergeFilters {
public:
  bool RefusesPair(VyrHybNewEdge* first, VyrHybNewEdge* second, double& tolerance, bool& severalFaces) override;

protected:
  using VyrHybMergeFilters::VyrHybMergeFilters;
  VyrHybEdgeMergeFilter(const VyrHybMergeFilters& other, int) : VyrHybMergeFilters(other) {}
  virtual bool RefusesMore(VyrHybNewEdge* first, VyrHybNewEdge* second, double tolerance, bool severalFaces) = 0;
};

// For the passes of the join.
class VyrHybJoinMergeFilter : public VyrHybEdgeMergeFilter {
public:
  using VyrHybEdgeMergeFilter::VyrHybEdgeMergeFilter;
  bool AcceptsEdge(VyrHybNewEdge* edge) override;

protected:
  bool RefusesMore(VyrHybNewEdge* first, VyrHybNewEdge* second, double tolerance, bool severalFaces) override;
};

// For the cleaning of borders.
class VyrHybBorderMergeFilter : public VyrHybEdgeMergeFilter {
public:
  VyrHybBorderMergeFilter(double mergeTolerance, double userTolerance, double referenceTolerance, short moreTest);
  bool AcceptsEdge(VyrHybNewEdge* edge) override;

protected:
  bool RefusesMore(VyrHybNewEdge* first, VyrHybNewEdge* second, double tolerance, bool severalFaces) override;
};

// For the search of coincident edges. Edges that were registered take no part.
class VyrHybCoincidenceMergeFilter : public VyrHybEdgeMergeFilter {
public:
  VyrHybCoincidenceMergeFilter(double mergeTolerance, double userTolerance, double referenceTolerance, short moreTest);
  explicit VyrHybCoincidenceMergeFilter(const VyrHybMergeFilters& other);
  bool AcceptsEdge(VyrHybNewEdge* edge) override;

protected:
  bool RefusesMore(VyrHybNewEdge* first, VyrHybNewEdge* second, double tolerance, bool severalFaces) override;
};
