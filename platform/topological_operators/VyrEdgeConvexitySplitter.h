#pragma once
#include <vector>

#include "VyrAssocTable.h"
#include "VyrTopOperator.h"

// Cuts edges in place where their two faces change between convex, concave and tangent. The result is always null: the
// given body itself is cut.
class VyrEdgeConvexitySplitter : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrEdgeConvexitySplitter, VyrTopOperator)
  VyrEdgeConvexitySplitter(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body, double angle);

  void SetEdges(const VyrListPtrVyrEdge& edges);
  int RunOperator() override;
  // Edges that were cut and are gone, and the pieces of one in order.
  void GetSplitEdges(VyrListPtrVyrEdge& edges);
  void GetPieces(VyrEdge* edge, VyrListPtrVyrEdge& pieces);

private:
  // By which the faces turn at the edge: positive where it is convex.
  double GetAngle(const VyrEdge& edge, double ratio, VyrFace* first, VyrFace* second) const;
  std::vector<double> FindChanges(const VyrEdge& edge, VyrFace* first, VyrFace* second) const;
  void Cut(VyrEdge* edge);

  VyrBody* body_;
  double angle_;
  VyrListPtrVyrEdge edges_;
  VyrAssocTable<VyrListPtrVyrEdge, VyrEdge> pieces_;
};

VyrEdgeConvexitySplitter* VyrCreateEdgeConvexitySplitter(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body,
                                                         double angle);
