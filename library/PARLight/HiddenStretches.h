#pragma once
#include <optional>
#include <vector>

#include "ShellRays.h"
#include "VyrBoxTree.h"
#include "WirePlaces.h"

// What of a parallel lies behind windows and notches of its shell: the straight way back from there, as long as the
// distance and square to the parallel, leads over the border. A sharp tip is seen from the corner of the wire, too.
class HiddenStretches {
public:
  // Side 1 is the left of the wire, with which its parallel runs.
  HiddenStretches(const ShellRays& rays, VyrBody* shell, const VyrWire& guide, int side, double distance);

  // A copy of the wires without them, null when there are none. The journal may be null.
  VyrBody* LeaveOut(const VyrBody& wires, VyrKroJournalList* journal) const;

private:
  class Look;
  // Parameters of an edge's curve, the first one below the second. What is shorter than the resolution is none.
  using Stretches = std::vector<std::pair<double, double>>;
  // Of each edge.
  std::vector<Stretches> Find(const VyrWire& parallel) const;
  // A short edge that leads aslant over the gap of a joint: no way back is square to it.
  bool IsBridge(const VyrWire& parallel, int position) const;
  // Between two hidden stretches less is no edge: the shadow of a window jumps at a gap, and a way back may slip past
  // the window where the gap ends there. Either sheet may end early.
  double GetLeastSeen() const { return 2 * (gap_ + resolution_); }
  // Between two edges on faces the parallel is hidden where it is on both sides. It may bend there, and the way back
  // look elsewhere: what is hidden on one side only, and no longer than the gap, is seen.
  void SettleAtGap(const VyrWire& parallel, int before, int after, std::vector<Stretches>& hidden) const;
  Stretches Find(const VyrWire& parallel, int position) const;
  // Where the side of the wire ends that would go on to the foot of the way back; none when the foot is on the wire.
  std::optional<VyrMathPoint> FindCorner(const VyrMathPoint& place, const VyrMathPoint& foot, const VyrMathVector& back,
                                         double room) const;
  // Where ways back that pass an edge of the border begin, if they only touch it or one of its ends.
  void AddPlacesBehind(const VyrEdge& border, const VyrEdge& edge, std::vector<double>& places) const;

  const ShellRays& rays_;
  VyrBody* shell_;
  WirePlaces guide_;
  std::vector<VyrMathPoint> corners_;
  int side_;
  double distance_, resolution_, gap_;
  std::vector<const VyrEdge*> border_;
  VyrBoxTree tree_;
};
