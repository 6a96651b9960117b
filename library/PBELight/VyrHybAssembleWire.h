#pragma once
#include <functional>
#include <vector>

#include "VyrExtHybAssemble.h"

// The join of wires: ends that lie within the tolerance become one vertex, and edges that hang together become wires.
// Each runs the way its earliest input edge ran. Edges that shrink to a point go, and of edges that run together all
// the way only the first stays.
class VyrHybAssembleWire : public VyrExtHybAssemble {
public:
  VYR_META_CLASS(VyrHybAssembleWire, VyrExtHybAssemble)
  VyrHybAssembleWire(VyrGeoFactory* factory, VyrTopData* topData, VyrListPtrVyrBody* bodies);

  const VyrString* GetOperatorId() override;
  int RunOperator() override;
  int RunPolyOperator() override;
  unsigned char Is_PolyInputs_Allowed() override { return 1; }
  unsigned char Is_MixedPolyExactInputs_Allowed() override;

private:
  // An input edge with its sense in the wire where it was first met, and its copy in the result.
  struct Member {
    VyrEdge* input;
    short sense;
    VyrEdge* edge = nullptr;
  };
  struct Pair {
    VyrVertex *kept, *merged;
  };
  void AssembleWires();
  std::vector<Member> CollectEdges(VyrBody* into) const;
  // Pairs of vertices that are one place; the second of a pair is in no other.
  void FindVerticesToMerge(VyrBody* body, double tolerance, const std::function<void(VyrVertex*, VyrVertex*)>& use);
  void DuplicateForMerge(VyrBody* from, VyrBody* into, std::vector<Member>& members, std::vector<Pair>& pairs);
  void MergeVertices(VyrVertex* kept, VyrVertex* merged, VyrBody* body);
  void ReportInnerVertices(const VyrBody* result);
  void DropCollapsedEdges(std::vector<Member>& members, double tolerance);
  void MergeRepeatedEdges(std::vector<Member>& members, double tolerance);
  void MakeDomains(VyrBody* result, const std::vector<Member>& members);
  void MakeWires(VyrBody* result, VyrBody* copies, const std::vector<Member>& members);
  void OrientLikeInput(const VyrListPtrVyrDomain& wires, const std::vector<Member>& members) const;
  void SimplifyResult(VyrBody* body);
  // Throws when two edges would turn too sharply where they are joined.
  void CheckAngleCriteria(VyrVertex* kept, VyrVertex* merged, VyrBody* body);
  bool CheckAngleBetweenEdges(VyrVertex* vertex1, VyrVertex* vertex2, VyrEdge* edge1, VyrEdge* edge2,
                              double most) const;
};
