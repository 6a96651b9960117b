#pragma once
#include <map>
#include <vector>

#include "VyrHashTable.h"
#include "VyrRawColl.h"
#include "VyrRef.h"

class JoinCells;
class VyrExtHybAssemble;

// Edges of the result that the join has made of several. They are followed while the result is finished: needless
// borders go, and edges are cut where they turn from convex to concave.
class JoinSeams {
public:
  explicit JoinSeams(VyrExtHybAssemble& join) : join_(join) {}

  void List(const JoinCells& cells);
  // The inner edges of a result that were none of an input.
  void ListThoseOf(const VyrBody* result);
  VyrListPtrVyrCell GetAll() const;

  // Among the faces that the join has made anew, and those at edges that the inputs shared.
  void Simplify(const JoinCells& cells, const VyrListPtrVyrBody& results, const VyrListPtrVyrCell& rebuiltFaces);
  void SplitByConvexity(JoinCells& cells, const VyrListPtrVyrBody& results);
  // An edge of the result, or the pieces into which it was cut. Those that have gone since are left out.
  void AppendPieces(VyrEdge* edge, VyrListPtrVyrEdge& pieces) const;
  void ForgetPieces() { pieces_.clear(); }

private:
  VyrListPtrVyrEdge GetWithNewCurve() const;
  void SimplifyBody(VyrBody* body, const VyrCellHashTable& faces);

  VyrExtHybAssemble& join_;
  VyrHashTable<VyrEdge> withNewCurve_, withKeptCurve_;
  std::map<VyrEdge*, std::vector<VyrRef<VyrEdge>>> pieces_;
};
