#pragma once
#include <memory>
#include <vector>

#include "ShellFront.h"
#include "VyrBoxTree.h"

class SweptBand;
class VyrFaceTree;

// What is left of a front where no place is nearer to the wire than the distance: it is cut where it crosses itself and
// where holes of the shell end what strings sweep, and parts within the band that they have swept go.
class FrontWires {
public:
  FrontWires(VyrBody* shell, const ShellFront& front, double distance);
  ~FrontWires();

  // The pieces of each wire, one after another on one face each.
  struct Piece {
    int face, family;
    std::vector<VyrTraceNode> nodes;
  };
  struct Chain {
    std::vector<Piece> pieces;
    bool isClosed = false;
    // Its ends lie on the border of the shell or are those of the front.
    bool isWhole = true;
  };
  std::vector<Chain> Find();
  // Every place of the front that was found is nearer to the wire: there is no parallel.
  bool IsAllSwept() const { return isAllSwept_; }
  // A string that is shorter than the distance leads there, or on from there.
  bool IsSwept(int face, const VyrMathPoint2D& at) const;
  // The least length at which a string passes the place.
  double MeasureDepth(int face, const VyrMathPoint2D& at) const;
  // As much as lines may be off over bent faces, and beside gaps.
  double GetSlack() const;
  // Some place of other wires on the shell is nearer to the wire than the distance, by more than the slack and room.
  bool Sweeps(const VyrBody* wires, double room = 0) const;

private:
  // So far apart may the ends of one line lie where sheets do.
  double GetJump() const;
  // A joint is a place where pieces meet, by number.
  struct Part : Piece {
    int joints[2];
    bool isFree[2] = {false, false};  // at an end of the front, or at a border
    bool isTorn[2] = {false, false};  // where it breaks off inside the shell, beside a wire that runs along a border
    bool isTurned = false;            // beyond a centre of curvature, where shorter strings come too
    bool isHidden = false;            // behind a hole, over which its strings lead
  };
  struct Cut {
    double at;  // number of the node before, and the ratio of the way to the next
    int joint;
  };
  class PartFinder;
  void FindParts();
  struct End {
    bool isFree = false, isTorn = false;
  };
  End JudgeEnd(const ShellFront::String& string, const ShellFront::String& next) const;
  void CloseRing();
  static void MarkTurned(Part& part);
  VyrTraceNode MoveTo(const VyrMathPoint& place, int face, VyrTraceNode node) const;
  void CutParts();
  VyrBoxTree MakeTreeOfParts() const;
  void AddCutsAtCrossings(const VyrBoxTree& tree, std::vector<std::vector<Cut>>& cuts);
  void AddCutsAtEnds(const VyrBoxTree& tree, std::vector<std::vector<Cut>>& cuts) const;
  bool MeetAtJoint(const Part& a, const Part& b, const VyrMathPoint& place) const;
  void SplitPart(const Part& whole, std::vector<Cut> cuts, std::vector<Part>& parts) const;
  // Its middle lies on the curve of the nodes.
  bool IsBeside(const Piece& piece, const std::vector<VyrTraceNode>& nodes) const;
  bool IsSwept(const Part& part) const;
  std::vector<Part> TakeLeft();
  struct Ends;
  template <class Fits>
  void DropLoose(std::vector<Part>& parts, Fits fits) const;
  void JoinOnEdges(std::vector<Part>& parts) const;
  void MergeShort(std::vector<Part>& parts, double longest) const;
  void JoinInGaps(std::vector<Part>& parts) const;
  template <class Test>
  const Part* FindNextInGap(const VyrFaceTree& faces, const std::vector<Part>& parts, const Part& part, int side,
                            Test isOpen) const;
  std::vector<Chain> JoinParts(std::vector<Part> kept) const;
  // What was left out between them may be longer than a place.
  void Connect(Piece& piece, Piece& next) const;

  VyrBody* shell_;
  const ShellFront& front_;
  std::unique_ptr<const SweptBand> band_;
  double distance_, resolution_, gap_;
  std::vector<Part> parts_;
  int joints_ = 0;
  bool isAllSwept_ = false;
};
