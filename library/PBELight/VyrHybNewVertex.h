#pragma once
#include <optional>
#include <vector>

#include "VyrFewList.h"
#include "VyrHashTable.h"
#include "VyrHybNewCell.h"
#include "VyrMathPoint.h"

class VyrHybMergeFilters;

// A vertex of the join. Edges of different shells do not meet exactly, so it is where their ends are: their mean, and
// how far they lie from it.
class VyrHybNewVertex : public VyrHybNewCell {
public:
  VYR_META_CLASS(VyrHybNewVertex, VyrHybNewCell)
  VyrHybNewVertex(JoinCells& cells, VyrVertex* vertex);
  ~VyrHybNewVertex() override;

  void Remove(short full) override;
  void ReleaseInputCell() override;
  int GetDimension() const override { return 0; }
  void Dump() override;
  void DumpHTagAndOrigCellTags(VyrKroOutput& out) override;
  VyrHybNewVertex* AsVertex() override { return this; }

  // Each edge once, also when it starts and ends here.
  using Edges = VyrFewList<VyrHybNewEdge*, 2>;
  const Edges& GetEdges() const { return edges_; }
  void AddEdge(VyrHybNewEdge* edge);
  // True when none is left.
  bool RemoveEdge(VyrHybNewEdge* edge);
  // The ends that make the vertex have moved.
  void Forget();

  const VyrMathPoint& GetBarycenter(double* radius = nullptr) const;
  void GetExtremityPoints(std::vector<VyrMathPoint>& points,
                          const VyrHashTable<VyrHybNewEdge>* excluded = nullptr) const;
  // Largest distance between two ends, never smaller than before.
  double UpdateVertexGap();
  double GetVertexGap() const { return gap_; }
  double GetMaxDistanceTo(const VyrHybNewVertex& other) const;

  bool IsLinkedTo(const VyrHybNewVertex* other) const;
  // The means, or else two of the ends, lie within the tolerance.
  bool CanMergeWith(const VyrHybNewVertex* other, double tolerance) const;
  // Takes over the other's edges. Edges that shrink to a point go, which is told.
  void Absorb(VyrHybNewVertex* other, bool* deletedEdges = nullptr);
  // The one that it has become part of; itself as long as none has absorbed it.
  const VyrHybNewVertex& GetSurvivor() const;
  // All into the one with the smallest tag; null when they spread too far to be one.
  static VyrHybNewVertex* MergeVertices(const VyrHashTable<VyrHybNewVertex>& vertices, double tolerance);
  // They lie so near that they may become one.
  static bool AreOne(const VyrHashTable<VyrHybNewVertex>& vertices, double tolerance);

  // Merges edges around the vertex that lie on one another within one face.
  bool SolveAutoMerging(VyrHybMergeFilters& filter);
  void CollectMergeableEdges(VyrHashTable<VyrHybNewEdge>& edges, VyrHybMergeFilters& filter);

  // How free edges leave the vertex side by side: nothing to compare, none, one pair, or more than one partner.
  enum TangentPairs : short { kNoPairs = -1, kNoneTangent = 0, kOnePair = 1, kAmbiguous = 2 };
  TangentPairs GetTangentPairStatus();
  // Stays true when edges have merged since: some of them may still be free.
  bool WasAmbiguous() const { return wasAmbiguous_; }

  static void GetCommonFaces(const VyrHybNewVertex* first, const VyrHybNewVertex* second,
                             VyrHashTable<VyrHybNewFace>& faces);
  bool HasFaceThreeTimes(const VyrHybNewFace* face) const;
  // A free edge here, or behind edges that are shorter than the tolerance.
  VyrHybNewEdge* FindFreeEdgeThroughDegenerateEdges(int stamp);

  // The vertex of the result, at the matching end of the edge's result.
  void MakeTopology(VyrHybNewEdge* edge);

private:
  void CollectEdgesToDelete(VyrHybNewVertex* other, VyrHashTable<VyrHybNewEdge>& edges);
  TangentPairs ComputeTangentPairStatus();

  Edges edges_;
  VyrHybNewVertex* absorbedBy_ = nullptr;
  std::optional<TangentPairs> tangentPairs_;
  bool wasAmbiguous_ = false;
  mutable std::optional<VyrMathPoint> barycenter_;
  mutable double radius_ = 0;
  double gap_ = 0;
};
