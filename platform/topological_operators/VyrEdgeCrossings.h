#pragma once
#include <map>
#include <memory>
#include <utility>
#include <vector>

#include "VyrContactPhase.h"
#include "VyrFewList.h"

// Where the edges of each operand cross the faces of the other one or lie on them, and what passes the vertices of
// joined sheets. Knows by then at which nodes the branches of two surfaces are cut.
class VyrEdgeCrossings : VyrContactPhase {
public:
  using Surfaces = std::pair<VyrSurface*, VyrSurface*>;

  explicit VyrEdgeCrossings(VyrContacts& contacts) : VyrContactPhase(contacts) {}
  void Run();
  // Places at which two edges cross that have not parted since a corner, or a crossing before, are one with that. Also
  // of wires.
  void UniteWithPlacesBefore();

  std::vector<int> GetNodesOf(const Surfaces& surfaces) const;
  // Whether the edge was found to lie on the surface there.
  bool LiesOn(const VyrEdge& edge, const VyrCrvParam& at, const VyrSurface* surface) const;

private:
  // Each edge of one operand against the faces of the other.
  void CrossEdges(int operand);
  // The crossing with the face is made for its first edge.
  void CrossEdge(int operand, VyrEdge* edge, const VyrMathBox& box, VyrFace* face,
                 std::unique_ptr<VyrIntersectionCrvSur>& crossing);
  // The sheets of a joined edge end apart: those beside which it does not run itself are crossed where they do.
  void CrossFarSides(int operand, VyrEdge* edge, VyrFace* face, VyrIntersectionCrvSur& crossing);
  // A place that the tolerance alone has made is one with an exact place near it, whichever was found first: the exact
  // ones get their nodes first.
  struct Crossing {
    int operand;
    VyrEdge* edge;
    VyrFace* face;
    VyrMathPoint point;
    VyrContactSide sides[2];
    double doubt;      // how far edge and face stay apart there
    int passage = -1;  // equal for both sides of a gap that the face passes at a slant, in one place
  };
  void AddCrossing(int operand, VyrEdge* edge, VyrFace* face, const VyrCrvParam& onCurve, const VyrSurParam& at,
                   const VyrMathPoint& point);
  // A vertex that lies on a face is where all edges cross it that have hardly left the vertex by then: what runs
  // between them would part a needle. At a pole it turns round that within the resolution.
  void MakeNodesOfCrossings();
  // The corner that two edges leave so closely side by side that they have not parted where they cross, or an earlier
  // node at which they cross and do not part before this one; -1 for none. Pieces along edges lead from the node to
  // those that are reached.
  int FindPlaceBefore(int node, const VyrFewList<int>& reached) const;
  bool IsAtPole(int operand, const VyrEdge* edge, const VyrVertex& vertex) const;
  // Whether the edge lies on the face all the way from its end to the crossing.
  bool StaysOnFace(const Crossing& crossing, const VyrVertex& end) const;
  // Branches of the face with those beside the edge are cut at the node.
  void NoteOnSurfaces(int operand, const VyrEdge* edge, const VyrFace* face, int node);

  // The sheet of a joined edge that lies there may be as far from its curve as the gap.
  void FollowStretch(int operand, VyrEdge* edge, VyrFace* face, const VyrCrvLimits& limits, double gap = 0);
  // A face that passes between two sheets has left the one before it meets the other one: the edge leads from there to
  // there.
  void FollowBetweenSheets(int operand, VyrEdge* edge, VyrFace* face,
                           const std::vector<std::pair<double, double>>& ways);
  // Answers which parts of the edge lie in the face.
  std::vector<VyrCrvLimits> FollowTied(int operand, VyrEdge* edge, VyrFace* face, const Tied& tied);

  // What comes as near to a joined vertex as the curves around end apart passes through it.
  void MakeNodesOfJoinedVertices();
  void UniteWithCornersThatTouch(int node);
  void MakeNodesOfJoinedVertex(int operand, VyrVertex* vertex);
  // Faces that are joined there pass the vertex as one: whether the node has become one with another one of the vertex.
  bool JoinToCorner(const std::vector<int>& corners, int operand, int node, double reach);
  // Those that may be one with it where the face of the other operand passes it.
  std::vector<int> FindNodesAround(int operand, const VyrVertex& vertex, const VyrListPtrVyrEdge& around,
                                   const VyrFace* face, double reach) const;
  // Its node takes in those on the edges around. The faces that pass there grow by those that meet them there.
  int AddCorner(const VyrMathPoint& point, const VyrContactSide (&sides)[2], int operand,
                const VyrListPtrVyrEdge& around, VyrListPtrVyrFace& passing, double reach);

  std::vector<Crossing> crossings_;
  std::vector<Crossing> corners_;  // where edges end outside a face: only they count when it is all that is in common
  std::map<Surfaces, std::vector<int>> nodesOfSurfaces_;  // only looked up, never walked
  // Where edges lie in faces of the other operand, by their surfaces; only looked up.
  std::map<std::pair<const VyrEdge*, const VyrSurface*>, std::vector<VyrCrvLimits>> lying_;
};
