#pragma once
#include <vector>

#include "VyrEquations.h"
#include "VyrMathPoint.h"
#include "VyrMathVector.h"

// Equations whose solutions form curves: one fewer than the unknowns. They also tell how the traced point moves.
class VyrTracedEquations : public VyrEquations {
public:
  struct Motion {
    VyrMathPoint point;
    VyrMathVector d[kMost];  // by each unknown
  };
  explicit VyrTracedEquations(int count) : VyrEquations(count, count - 1) {}

  virtual bool EvalMotion(const double* x, double* values, double* derivatives, Motion& motion) const = 0;
  // Told before each step and each tangent: the direction in which the curve runs, for equations that need it.
  virtual void SetDirection(const VyrMathVector&) const {}
  // Below this ratio of their singular values they do not tell a single direction.
  virtual double GetAmbiguousRatio() const { return 1e-7; }
  bool Eval(const double* x, double* values, double* derivatives) const override {
    Motion unused;
    return EvalMotion(x, values, derivatives, unused);
  }
};

// What an unknown may be. Breaks are places where its derivatives may jump: the trace stops there exactly and goes on.
struct VyrTraceAxis {
  double low = 0, high = 0;
  // Above 0 the unknown runs on without limits: one turn leads back to the same place. The ends of the turn are breaks.
  double period = 0;
  std::vector<double> breaks;  // in rising order

  // The nearest break or limit below or above x, x itself left out; `limit` tells which one it is.
  double GetNextStop(double x, int side, bool& limit) const;
};

// Place on a traced curve: the unknowns, and their change for each unit of length in space. Where the curve has a
// corner two nodes stand at one place, the first with the derivatives before it, the second with those behind.
struct VyrTraceNode {
  double x[VyrEquations::kMost] = {}, dx[VyrEquations::kMost] = {};
  VyrMathPoint point;
  VyrMathVector tangent;  // of length 1
};

// The same curve the other way round.
void VyrReverse(std::vector<VyrTraceNode>& nodes);
// Nodes crowd where a curve begins or leaves a bound; between two of them no curve can be laid. A corner keeps both,
// exactly in one place.
void VyrJoinCrowded(std::vector<VyrTraceNode>& nodes, double resolution);
// Leaves out corners at the very ends, where there is nothing to turn from or to. Of nodes that all lie in one place,
// which make no curve, one stays.
void VyrDropEndCorners(std::vector<VyrTraceNode>& nodes);
// Sets tangents and derivatives of nodes that are known by their places alone, as of a smooth curve through them.
void VyrSetSmoothDerivatives(std::vector<VyrTraceNode>& nodes, int unknowns);
// Length of the chords.
double VyrGetLength(const std::vector<VyrTraceNode>& nodes);
// Length of the curve between two neighbouring nodes: that of the arc which has their chord and turn.
double VyrGetSpanLength(const VyrTraceNode& a, const VyrTraceNode& b);
// The cubic that leaves and arrives with the nodes' derivatives.
void VyrInterpolate(const VyrTraceNode& a, const VyrTraceNode& b, double ratio, VyrTraceNode& between);

enum class VyrTraceEnd {
  Limit,   // an unknown reached its limit
  Length,  // as long as was asked for, or a step more
  Stop,    // one of the given stops
  Closed,  // back at the start, which is repeated as the last node
  Lost     // the equations say no more which way to go
};

// Follows a solution curve by steps: along the tangent, then back onto the curve in the plane square to the step.
class VyrTracer {
public:
  VyrTracer(const VyrTracedEquations& equations, std::vector<VyrTraceAxis> axes, double resolution, double longestStep);

  // A place at which traces end and others begin, as where branches cross: its derivatives are those of a curve that
  // leaves it. Traces that arrive the same way end with these, also when they would bend past it at this distance.
  void AddStop(const VyrTraceNode& stop, double beside = 0) { stops_.push_back({stop, beside}); }

  // Traces end when they are this long.
  void SetLongest(double length) { longest_ = length; }

  // Sets tangent and derivatives of a solution, along the given direction in space when there is one. False where the
  // equations do not tell a single direction.
  bool SetTangent(VyrTraceNode& node, const VyrMathVector* along = nullptr) const;
  // Leads a place beside a curve that runs along a direction in space onto it, and sets its tangent. False where there
  // is none.
  bool PutOnCurve(VyrTraceNode& node, const VyrMathVector& along) const;
  // From the start, a solution, in the sense of its tangent. The nodes begin with the start. `stop` receives the number
  // of the stop that was reached.
  VyrTraceEnd Trace(const VyrTraceNode& start, std::vector<VyrTraceNode>& nodes, int* stop = nullptr) const;
  // The whole curve through a solution, in the sense of its tangent. Answers whether it is closed.
  bool TraceBothWays(const VyrTraceNode& start, std::vector<VyrTraceNode>& nodes) const;
  // The solution on the curve between two neighbouring nodes, at this ratio of the way. False when the curve is not
  // there.
  bool FindBetween(const VyrTraceNode& a, const VyrTraceNode& b, double ratio, VyrTraceNode& between) const;
  // Whether the curve between two neighbouring nodes runs through a place; `end` is then made at it.
  bool Passes(const VyrTraceNode& a, const VyrTraceNode& b, const VyrTraceNode& place, VyrTraceNode& end) const;

private:
  struct Stop {
    VyrTraceNode at;
    double beside;
  };
  // The smooth cell between breaks in which a step is made.
  struct Cell {
    double low[VyrEquations::kMost], high[VyrEquations::kMost];
    bool lowIsLimit[VyrEquations::kMost], highIsLimit[VyrEquations::kMost];
  };
  class Step;

  // A break that lies nearer to the node than this share of the way does not count: it is behind.
  Cell GetCell(const VyrTraceNode& node, const double* towards, double passed = 0) const;
  // The unknown that lies on a break at the side of the cell and leads into the cell (sense 1) or out of it (-1), or
  // -1.
  int FindBreak(const VyrTraceNode& node, const Cell& cell, int sense) const;
  bool SetTangent(VyrTraceNode& node, const Cell& cell, const VyrMathVector* along) const;
  // From a place near the curve onto it, square to the way between two nodes.
  bool PutBetween(const VyrTraceNode& a, const VyrTraceNode& b, VyrTraceNode& between, Cell& cell) const;
  bool PutInPlane(const VyrMathVector& normal, const Cell& cell, VyrTraceNode& node) const;
  void TakeValues(const VyrTraceNode& place, VyrTraceNode& node) const;
  bool EndsAt(const Cell& cell, const VyrTraceNode& from, double length, const Stop& stop, VyrTraceNode& end) const;
  // How far from the cubic between a stop and a place at this distance the curve may run.
  double GetRoomBesideStop(double distance) const;
  // Over a limit of the cell.
  bool LeadsOut(const VyrTraceNode& node, const Cell& cell) const;
  // The stop that ends the next step; -1 for none.
  int FindStop(const Cell& cell, const VyrTraceNode& from, double length, VyrTraceNode& end) const;
  // Makes a step, a shorter one where the curve bends too much. False when it gets nowhere.
  bool GoOn(Cell& cell, const VyrTraceNode& from, double& length, VyrTraceNode& to, int& reached) const;
  bool Advance(const Cell& cell, const VyrTraceNode& from, double length, VyrTraceNode& to, int& reached) const;
  // Sets the tangent there. False for a step that may have missed something, or come onto another branch.
  bool LeadsOn(const Cell& cell, const VyrTraceNode& from, double length, VyrTraceNode& to, bool isAtEnd) const;

  const VyrTracedEquations& equations_;
  std::vector<VyrTraceAxis> axes_;
  std::vector<Stop> stops_;
  double resolution_, longestStep_, longest_ = 1e30;
};
