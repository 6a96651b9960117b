#pragma once
#include <optional>
#include <vector>

#include "VyrContactPhase.h"

// Lays the nodes in gaps of joined sheets on the cells that all pieces there have in common.
class VyrNodeLayer : VyrContactPhase {
public:
  explicit VyrNodeLayer(VyrContacts& contacts) : VyrContactPhase(contacts) {}

  // A piece that runs along a joint from beside its end begins at that end. From the given piece on.
  void BeginAtJoinedVertices(std::size_t first);
  // A node at which pieces in several cells meet lies on what these have in common, though it may be as far from that
  // as its gap is wide.
  void LayBetweenCells();

private:
  struct PieceEnd {
    const Piece* piece;
    int number;  // 0 where it starts
  };
  // The gap of the other operand there counts, too.
  VyrVertex* FindJoinedVertexAt(int operand, int node, double gapThere) const;
  // The place that the pieces around tell; none when the node lies well.
  std::optional<VyrContactSide> FindSideBetween(const std::vector<PieceEnd>& ends, int node, int operand) const;
  // A face may be as narrow as the gap of the other operand, and lie in it as a whole: what leads over the gap passes
  // both its sides.
  void LayOverNarrowFaces(const std::vector<PieceEnd>& ends, int node, int operand);
  // As near to the node as that reaches.
  VyrListPtrVyrEdge FindBordersNear(const VyrFace* face, int node) const;
  // In one face: what only passes an edge within its gap does not touch it. None where any end is on the border.
  std::optional<VyrContactSide> FindSideInside(const std::vector<PieceEnd>& ends, int operand) const;
  // What runs nearer to a joint than its gap is wide lies on it: beside it would be a sliver.
  void LayNodesOnJoints();
  // The end of the edge at which the foot of a point lies; null for none.
  VyrVertex* FindEndBeside(const VyrEdge& edge, const VyrMathPoint& point) const;
  // A place in a gap that lies beside the end of an edge is that end: between the two no edge has a length.
  void LayNodesOnVertices();
  // An edge that another node on a short way lies on is passed there only.
  void DropPassesBesideNodes();
  // What crosses a joint at a flat angle leaves the face there a way before its node: the piece ends on the border.
  void EndOnBorders();
  double FindEndOnBorder(const Piece& piece, int end, int operand) const;
  // From there to its node, when that is a long way.
  void GoOnAlongJoint(std::size_t piece, int end, int operand, double from);
  // Their ends are one place on the joint, or in one corner.
  void DropPiecesAcrossJoints();
};
