#pragma once
#include <array>
#include <optional>
#include <vector>

#include "VyrBoxTree.h"
#include "VyrContactPhase.h"

// Joined sheets end on either side of a gap. A branch lies on a sheet only as far as the sheet's own border; from there
// to where it comes back or crosses the joined edge, that edge takes its place.
class VyrJointFollower : VyrContactPhase {
public:
  explicit VyrJointFollower(VyrContacts& contacts) : VyrContactPhase(contacts) {}

  // A branch that leaves a face over its edge at a small angle may end some way before or behind the place where the
  // edge itself meets the other operand: it leads there, also over a vertex. False when there is nothing like that.
  bool FollowEdgesBetweenEnds();
  // Where a branch runs in the gap of a joined edge, the edge takes its place.
  void FollowGaps();

private:
  class EndFollower;
  // To look up those pieces that come into question.
  class PiecesByPlace {
  public:
    explicit PiecesByPlace(int nodeCount) : atNodes_(nodeCount) {}
    // A known piece again, when it may run elsewhere now.
    void Add(int number, const Piece& piece);
    const std::vector<int>& GetAt(int node) const { return atNodes_[node]; }
    // Calls `visit` with the number and the supports of each one near the box, until it answers true.
    template <class Visit>
    bool VisitNear(const VyrMathBox& box, double room, Visit visit);

  private:
    struct Entry {
      int number;
      std::array<const VyrCell*, 2> supports;
    };
    std::vector<std::vector<int>> atNodes_;
    std::vector<Entry> entries_;
    std::vector<VyrMathBox> boxes_;  // of the entries
    VyrBoxTree tree_;                // over the first of them
    std::size_t inTree_ = 0;
  };

  // Whether edges of both operands lead together from one node to the other.
  bool RunsWithEdge(int operand, const VyrEdge& edge, int from, int to) const;
  // From where a branch ends on the edge to another node there; none when that is not within the resolution of the
  // face in which the branch runs, or of an edge.
  std::optional<Piece> FollowEdge(int operand, VyrEdge& edge, int end, int to) const;
  // Where an edge of the other operand passes a joint within its gap, between two ends of the section, both faces
  // beside that edge tell a part of the way.
  void AddNodesInGaps(int operand);
  // The nodes where edges pass between the faces in which both ends lie, in rising order along the joint.
  std::vector<int> AddNodesBetween(int operand, VyrEdge* joint, int from, int to);
  void AddWaysAlongGaps(int operand);
  // Whether the way has to wait for a piece that lets it begin. Else it is followed, if it leads anywhere.
  bool FollowOrWait(const VyrWayInGap& way, PiecesByPlace& known, std::vector<int>& counts, std::vector<int>& degrees);
  // Ways that wait for each other lead on through the corner between them.
  void FollowToEmptyCorners(const std::vector<VyrWayInGap>& ways, PiecesByPlace& known, std::vector<int>& degrees);
  // What faces on one surface have in common is bounded all round: where the section leaves a part of the border out,
  // the joint leads there.
  void CloseCommonRegions(PiecesByPlace& known, std::vector<int>& degrees);
  // Where a section comes to a joint so flatly that both sheets there lie on one side of the other operand, it goes on
  // along the joint.
  void GoOnFromEnds(PiecesByPlace& known, std::vector<int>& degrees);
  // By nodes, the numbers of the regions whose border breaks off there.
  std::vector<std::vector<int>> FindOpenRegions() const;
  // In which the piece lies, or on whose border.
  VyrListPtrVyrFace FindAllFacesAlong(const Piece& piece, int operand) const;
  // Whether a joint leads all the way, or what runs there is known.
  bool FollowJoint(const VyrWayInGap& way, const int (&nodes)[2], PiecesByPlace& known, std::vector<int>& degrees);
  // The piece's number, -1 for none.
  int AddPieceAlong(const VyrWayInGap& way, VyrEdge* joint);
  // Of the operand at a node, with those that begin within the gap.
  VyrListPtrVyrFace FindFacesAround(int node, int operand, double gap) const;
  // Of the operand along an edge of the other one, by the middle between both nodes.
  std::vector<VyrFace*> FindFacesOnWay(const int (&nodes)[2], int operand, const VyrEdge& edge,
                                       const VyrMathPoint& middle) const;
  double GetGapAtCorners(const int (&nodes)[2], int operand) const;
  // None when the edge leaves the other operand by more than its gap.
  std::optional<Piece> MakePieceInGap(const VyrWayInGap& way, VyrEdge* edge) const;
  // Whether a piece leads from one node towards the other one within the gap of the edge.
  bool IsFollowed(const PiecesByPlace& known, const VyrEdge& edge, int from, int to) const;
  // Whether a piece of any other nodes runs along the edge, within its gap, on a part of the way between the two.
  bool IsCutBetween(PiecesByPlace& known, int operand, const VyrEdge& edge, const int (&nodes)[2]) const;
  // Of the pieces made there, by how many meet at each node.
  void DropFreeWays(std::size_t first, const std::vector<int>& degrees);
};
