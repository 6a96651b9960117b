#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "VyrFewList.h"
#include "VyrForward.h"

// Strictly monotone map from the parameters of one curve to those of another that runs along the same place: the same
// numbers, linear, or a table of pairs read with a monotone cubic. Pairs are met exactly both ways; beyond its ends the
// map goes on straight.
class VyrParamMap {
public:
  enum Kind : int { kSame = 1, kLinear = 2, kTable = 3 };
  struct Node {
    double t, s, slope;
  };
  // Fills s and slope for a given t; on entry s holds a near value.
  using Target = std::function<void(Node& node)>;

  VyrParamMap() = default;
  VyrParamMap(const VyrParamMap& other) : table_(other.table_ ? std::make_unique<Table>(*other.table_) : nullptr) {}
  VyrParamMap(VyrParamMap&&) noexcept = default;
  VyrParamMap& operator=(VyrParamMap other) noexcept {
    table_ = std::move(other.table_);
    return *this;
  }
  // Takes t0 to s0 and t1 to s1; s1 lies below s0 when the curves run opposite ways.
  VyrParamMap(double t0, double t1, double s0, double s1);
  // A table through rising nodes, refined until it meets the target within the tolerance. Throws when that is not
  // monotone.
  VyrParamMap(const std::vector<Node>& nodes, const Target& target, double tolerance);
  // From a curve by the first map to a common one, back from there by the second map, and on by the third.
  static VyrParamMap Chain(const VyrParamMap& first, const VyrParamMap& back, const VyrParamMap& third, double low,
                           double high, double tolerance);

  // The same map after a change of the parameters on either side; a range of t that both sides cover.
  VyrParamMap GetChanged(const VyrMathTransformation1D& changeT, const VyrMathTransformation1D& changeS, double low,
                         double high) const;

  Kind GetKind() const { return !table_ ? kSame : table_->isLinear ? kLinear : kTable; }
  bool IsReversed() const { return table_ && table_->nodes.back().s < table_->nodes.front().s; }
  double Eval(double t) const;
  double EvalSlope(double t) const;
  double Invert(double s) const;
  // The parameters strictly inside the range at which the second derivative may jump.
  void GetBreaks(double low, double high, std::vector<double>& breaks) const;

private:
  using Nodes = VyrFewList<Node, 2>;
  struct Table {
    VYR_IN_BLOCK_POOL()
    Nodes nodes;  // two at least
    bool isLinear = false;
  };
  VyrParamMap(Nodes nodes, bool isLinear);
  // Answers whether it changed any.
  static bool LimitSlopes(std::vector<Node>& nodes);
  const Node* FindPiece(double t) const;
  double EvalPiece(const Node& from, double t, double* slope) const;

  std::unique_ptr<Table> table_;  // none for the same numbers, which most maps have
};
