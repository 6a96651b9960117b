#pragma once
#include <optional>
#include <vector>

#include "VyrContactPhase.h"
#include "VyrDetours.h"

// Where faces of both operands touch all but exactly, as roundings do with the flat faces beside them, a hair's breadth
// decides where their crossings run and end. Here they run along the edges of the touch and end in its corners: what
// would lie between is a wedge thinner than the resolution.
class VyrThinWedges : VyrContactPhase {
public:
  explicit VyrThinWedges(VyrContacts& contacts) : VyrContactPhase(contacts), detours_(contacts) {}

  void Close();
  // Crossings whose ends became one with nodes beside them lead to these: an edge that ends beside its vertex would
  // leave a gap.
  void EndAtNodes();

private:
  // A piece that was led elsewhere may lie where there is one already.
  void UniteWhatIsOne();
  bool HasTightJoint(int operand) const;
  // Of a wedge: the crossing on its one side goes, with what led from there to the edge on the other side.
  struct Closing {
    std::vector<int> dropped;
    std::vector<VyrDetours::Detour> detours;
    std::vector<std::pair<int, int>> united;  // nodes in one place, between which the section would break off
  };

  // Where a ball reaches out of a flat face by less than the resolution, round a corner that both operands have there.
  void DropCaps();
  // Along an edge of an operand.
  bool LeadsTo(int node, int corner) const;
  bool IsCapThin(const Piece& crossing, int corner) const;

  // Where a crossing that runs beside an edge parts from it for good.
  struct Parting {
    double at;  // on the crossing
    int edge;   // a piece along it
    double onEdge, distance;
  };
  // A face that is pushed from an edge on a round side, past where that is upright, touches it along the edge and
  // crosses it farther on: only the wedge before is thin.
  void PartWhereWedgesOpen();
  std::optional<Parting> FindParting(const Piece& crossing, int end, const VyrBoxTree& tree) const;
  std::optional<Parting> FindThinBeside(const Piece& crossing, double at, const VyrBoxTree& tree) const;
  void CloseBesideEdges();
  // Which nothing else has.
  void GiveUpEndsOf(const Piece& crossing, const Piece& edge);
  // Whether both faces lie nearly along each other there.
  bool IsFlat(const Piece& crossing) const;
  // A piece along an edge where one of both faces ends, and goes on in one that lies on the other operand; null for
  // none.
  const Piece* FindEdgeBeside(const Piece& crossing, const VyrBoxTree& tree) const;
  // At a place of the crossing.
  const Piece* FindEdgeBeside(const Piece& crossing, double at, const VyrBoxTree& tree) const;
  bool IsWedgeThin(const Piece& crossing, double at, const Piece& edge, int operand) const;
  // Whether the faces of the crossing stay together from it to the edge.
  bool IsThinBetween(const Piece& crossing, double at, const Piece& edge, int operand) const;
  // Beside a place, in a sheet that goes on there.
  bool IsNearAcross(const VyrFace& sheet, const VyrFace& other, const VyrMathPoint& point,
                    const VyrMathVector& way) const;
  // Then nothing has any width between both.
  bool LeadEdgesBetweenEndsOf(const Piece& crossing) const;
  // The node nearest to the target that pieces along edges lead to, each nearer than the last.
  int FollowEdges(int from, const VyrMathPoint& target) const;
  // None where something that ends at the crossing can't be led to the edge.
  std::optional<Closing> FindClosing(int crossing, const Piece& edge, const VyrBoxTree& tree) const;
  // Whether just one piece would be left at a node.
  bool BreaksOffAt(int node, const Closing& closing) const;

  // Where an edge that lies all but along the other operand parts from it, a hair's breadth decides how far from their
  // corner: what ends there leads to the corner.
  bool LeadToCorners();
  // In whose border the node lies, the nearest one first.
  std::vector<int> FindCornersNear(int node) const;
  // None where something that ends at the node leads elsewhere.
  std::optional<Closing> FindWayTo(int corner, int node, const std::vector<VyrFewList<int>>& around) const;
  void Take(const Closing& closing);

  VyrDetours detours_;
};
