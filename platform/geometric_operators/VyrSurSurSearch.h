#pragma once
#include <memory>
#include <optional>
#include <vector>

#include "VyrCommonArea.h"
#include "VyrGeoSearch.h"
#include "VyrShallowPair.h"
#include "VyrSurSurBranch.h"
#include "VyrSurSurEquations.h"
#include "VyrTouchGrowth.h"
#include "VyrTracer.h"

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

private:
  // In resolutions: a gap that is as good as none, and one that traced curves leave where there is none.
  static constexpr double kTogether = 0.02, kNoGap = 1e-3;
  // So many times more slightly than the other way surfaces hardly part.
  static constexpr double kMuchSteeper = 100;

  // A place where the surfaces touch; within its reach they have nothing else in common.
  struct Touch {
    VyrTraceNode at;
    double reach;
    std::vector<VyrMathVector> ways;  // in which branches leave
    // Any number of branches may leave a flat touch in one way: they are traced towards it.
    bool isFlat = false;
    // How far from it branches bend past one another that are said to cross there.
    double beside = 0;
    // Two branches bend past one another there, nearer than the resolution.
    bool isPassed = false;

    bool Holds(const VyrMathPoint& point, double radius) const { return at.point.DistanceTo(point) + radius < reach; }
  };

  // Pieces that meet along one line at most.
  struct Crossing {
    int a, b;
    std::optional<VyrShallowPair> shallow;
    bool mayComeBack = false;  // over a limit beside which it runs
  };

  // With boxes of some nodes at a time.
  struct Index {
    std::vector<VyrMathBox> boxes;
    double reach;  // how near to the branch nothing else is common
  };

  void FindPoles();
  void StartAtPole(int surface, int held, double value);
  void CollectPairs();
  bool BelongsToTip(const VyrPiece& piece) const;
  bool LiesInTouch(const VyrPiece& a, const VyrPiece& b) const;
  VyrPairFate JudgeFlatPair(int i, int j);
  std::optional<VyrPairFate> JudgeShallowPair(int i, int j, const VyrShallowPair& shallow);
  bool IsNoMoreThanTouch(const VyrPiece& a, const VyrPiece& b);
  // Whether no curve or area runs through two small pieces on which the surfaces stay within the resolution.
  bool IsClearOfValleys(const VyrPiece& a, const VyrPiece& b);
  bool AreFinest(const VyrPiece& a, const VyrPiece& b) const;
  bool IsShort(const VyrPiece& a, const VyrPiece& b) const;
  bool MayComeBack(const VyrPiece& a, const VyrPiece& b, const VyrMathVector& way, double bend) const;
  static bool MayComeBack(const VyrPieceTree& tree, const VyrPiece& piece, const VyrPiece& facing,
                          const VyrMathVector& way, double bend);
  void FindTouch(const VyrPiece& a, const VyrPiece& b);
  bool TakeArea(const VyrTraceNode& at, const VyrTouchGrowth& growth);
  static double GetChangeOfBend(const VyrPiece& a, const VyrPiece& b);
  bool FindCommonNormal(const VyrPiece& a, const VyrPiece& b, VyrTraceNode& at, double& apart) const;
  double GetTogether(double curvature) const;
  double GetReach(double curvature, double change) const;
  double GetGapOfCrossing(const VyrTouchGrowth& growth) const;
  // Where the surfaces part in one direction only: as one place or as a curve of contact. False when it is neither.
  bool TakeValley(const VyrTraceNode& at, const VyrTouchGrowth& growth, double change);
  double MeasureChange(const VyrTraceNode& at, const VyrTouchGrowth& growth) const;
  bool SettleBeyondPieces(VyrTraceNode& at) const;
  bool IsInTouch(const VyrMathPoint& point, double radius) const;
  static bool IsBeside(const VyrSurSurBranch& branch, const Index& index, const VyrMathPoint& point, double room);
  Index MakeIndex(const VyrSurSurBranch& branch, double reach) const;

  void FindContactCurveNodes();
  void TraceFromTouches();
  void TracePassing();
  void StartIn(const Crossing& crossing);
  bool FindOnLimit(const double* low, const double* high, double exactness, double bend, double* x) const;
  bool DipsIntoLimits(const VyrSurSurBranch& branch) const;
  void TraceShort(const VyrTraceNode& start, double step, VyrSurSurBranch& branch) const;
  VyrTraceNode FindLevelPlace(const std::vector<VyrTraceNode>& nodes, int unknown) const;
  bool OnlyTouchesLimit(const VyrSurSurBranch& branch, VyrTraceNode& at) const;
  void EndInContact(std::vector<VyrTraceNode>& nodes) const;
  void EndInTouch(std::vector<VyrTraceNode>& nodes) const;
  // The nearest limit on a straight way: how far it is, of which unknown, and where. None (-1) as far as asked for.
  struct LimitAhead {
    double way;
    int unknown;
    double value;
  };
  LimitAhead FindLimitAhead(const VyrTraceNode& from, double farthest) const;
  void EndOnLimit(std::vector<VyrTraceNode>& nodes) const;
  bool IsKnown(const VyrTraceNode& place) const;
  void AddBranch(VyrSurSurBranch branch, double reach);
  void BeginInRange(VyrSurSurBranch& branch) const;
  bool SetDerivatives(VyrTraceNode& node, const VyrMathVector& way) const;

  VyrPieceTree &a_, &b_;
  double resolution_, size_;
  VyrMeetingEquations meeting_;
  VyrContactEquations contact_;
  VyrCommonArea area_;
  std::unique_ptr<VyrTracer> tracer_, contactTracer_;
  std::vector<Crossing> crossing_;
  // Surfaces that go on from each other along a border are together there in many small pieces, and part beside it.
  std::vector<VyrMathPoint> partings_;
  std::vector<Touch> touches_;
  // Starts of branches at poles and apexes, where the equations do not tell the way.
  std::vector<VyrTraceNode> atPoles_;
  std::vector<VyrTraceNode> tips_;  // of both surfaces in one place
  std::vector<VyrSurSurBranch> branches_;
  std::vector<Index> indexes_;  // one for each branch
  // Along these the surfaces go on into each other, between the branches on both sides.
  std::vector<VyrSurSurBranch> partedValleys_;
  std::vector<Index> partedIndexes_;
  std::vector<VyrTraceNode> contacts_;
  bool commonArea_ = false;
};
