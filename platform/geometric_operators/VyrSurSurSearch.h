#pragma once
#include <memory>
#include <vector>

#include "VyrGeoSearch.h"
#include "VyrSurSurEquations.h"
#include "VyrTracer.h"

// One continuous branch of an intersection. It ends at the limits, at its own start, or where branches cross.
struct VyrSurSurBranch {
  std::vector<VyrTraceNode> nodes;
  bool closed = false;
  // The surfaces touch along it instead of crossing.
  bool touches = false;
};

// All that two surfaces have in common inside the ranges of two views: branches, isolated contacts, or a whole area.
// Each branch is found once, small closed ones too. The piece trees may be kept from run to run.
class VyrSurSurSearch {
public:
  VyrSurSurSearch(VyrPieceTree& a, VyrPieceTree& b, double resolution);

  void Run();
  const std::vector<VyrSurSurBranch>& GetBranches() const { return branches_; }
  const std::vector<VyrTraceNode>& GetContacts() const { return contacts_; }
  // The surfaces coincide over an area; branches and contacts are then not complete.
  bool HasCommonArea() const { return commonArea_; }

  // The solution between two nodes of a branch.
  bool FindBetween(const VyrSurSurBranch& branch, const VyrTraceNode& a, const VyrTraceNode& b, double ratio,
                   VyrTraceNode& between) const;
  // Traces the branch through a solution both ways. False when it is known already or there is none.
  bool AddBranchThrough(const double* x);

private:
  // A place where the surfaces touch, and how their distance grows around it.
  struct Touch {
    VyrTraceNode at;
    double reach;  // within it the surfaces stay closer than the resolution
    // Directions in which branches leave.
    std::vector<VyrMathVector> ways;
  };

  void CollectPairs();
  bool IsTransversal(const VyrPiece& a, const VyrPiece& b) const;
  bool IsInTouch(const VyrPiece& a) const;
  void FindTouch(const VyrPiece& a, const VyrPiece& b);
  void AddTouch(const VyrTraceNode& at);
  bool IsSameNearby(const VyrTraceNode& at, double radius) const;
  void TraceFromTouches();
  void StartIn(const VyrPiece& a, const VyrPiece& b);
  bool IsKnown(const VyrTraceNode& place) const;
  void Trace(const VyrTracer& tracer, const VyrTraceNode& start, bool bothWays, bool touches);
  void AddBranch(VyrSurSurBranch branch);
  void BeginOnSeam(VyrSurSurBranch& branch) const;

  // Boxes of a branch's nodes, some at a time: most questions whether a place lies on it end here.
  struct Index {
    std::vector<VyrMathBox> boxes;
  };

  VyrPieceTree &a_, &b_;
  double resolution_;
  VyrMeetingEquations meeting_;
  VyrContactEquations contact_;
  std::unique_ptr<VyrTracer> tracer_, contactTracer_;
  std::vector<std::pair<int, int>> crossing_;
  std::vector<Touch> touches_;
  std::vector<VyrSurSurBranch> branches_;
  std::vector<Index> indexes_;
  std::vector<VyrTraceNode> contacts_;
  bool commonArea_ = false;
};
