/*
 * Thins out pieces_, the images of the wire's steps, where several of them stand for the same
 * stretch of wire near edges, on farther faces or in the gaps of joined faces. The Drop methods
 * remove, and the const queries below them compare ranges on the source wire (from, to) and points
 * on the images. Pieces of one step are found by binary search, so pieces_ must be sorted by step,
 * and the removals keep that order. Nodes link the pieces, so some removals also merge the two
 * nodes that the lost piece had connected. One overload thins out chains of piece numbers instead
 * and leaves pieces_ alone.
 */
#include "VyrWireImageSifter.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <unordered_set>
#include <utility>
#include <vector>

#include "VyrContactNodes.h"
#include "VyrContactOperands.h"
#include "VyrCurveFoot.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrShellGaps.h"

// Close to an edge the wire may cross it: then one face has the whole way beside the edge, and the other one its parts.
// What follows the edge stays: the parts would cut a strip off their face that has no width.
void VyrWireImageSifter::DropSeenInParts() {
  // Follows the nodes from the start of the whole piece to its end in one pass, so the parts must
  // be listed in the order they run. An empty result means that no complete set was found.
  const auto findParts = [&](const Piece& whole) {
    std::vector<const Piece*> parts;
    int reached = whole.nodes[0];
    for (const Piece& part : std::ranges::equal_range(pieces_, whole.step, {}, &Piece::step)) {
      if (&part == &whole || part.nodes[0] != reached) continue;
      if (part.nodes[1] == whole.nodes[1]) {
        // A single piece between the same two nodes is no set of parts but another whole way.
        if (!parts.empty()) parts.push_back(&part);
        return parts;
      }
      // Where the part ends, as a ratio of the whole: for a whole from 2 to 6 and a part ending at
      // 3 it is 0.25. Both images must be at nearly the same point there. A whole of zero range
      // never passes the test.
      const double ratio = (part.to - whole.from) / (whole.to - whole.from);
      if (ratio > 0 && ratio < 1 && whole.GetPoint(ratio).DistanceTo(part.GetPoint(1)) < 2 * resolution_) {
        reached = part.nodes[1];
        parts.push_back(&part);
      }
    }
    return std::vector<const Piece*>();
  };
  // Holds addresses into pieces_, so the list must stay untouched until the kept ones are copied.
  std::unordered_set<const Piece*> dropped;
  for (const Piece& piece : pieces_) {
    const std::vector<const Piece*> parts = findParts(piece);
    if (parts.empty()) continue;
    if (piece.along) {
      dropped.insert(parts.begin(), parts.end());
    } else {
      dropped.insert(&piece);
    }
  }
  std::vector<Piece> kept;
  std::ranges::copy_if(pieces_, std::back_inserter(kept),
                       [&](const Piece& piece) { return !dropped.contains(&piece); });
  pieces_ = std::move(kept);
}

// Judges all pieces against the full list, so one that goes itself can still push out another.
void VyrWireImageSifter::DropFarther() {
  std::vector<Piece> kept;
  std::ranges::copy_if(pieces_, std::back_inserter(kept), [&](const Piece& piece) { return !IsFarther(piece); });
  pieces_ = std::move(kept);
}

void VyrWireImageSifter::DropWithinGaps() {
  std::size_t known = 0;
  do {
    known = pieces_.size();
    // First what follows the border of a face: the other image runs as the wire does.
    for (const bool isAlong : {true, false}) DropWithinGaps(isAlong);
    // What has gone may have been nearer than one that now stands for another.
  } while (layDown_ && pieces_.size() < known);
}

void VyrWireImageSifter::DropWithinGaps(bool isAlong) {
  // Going backwards, an erased piece moves only those already visited. It also no longer counts as
  // cover for the rest, so two pieces cannot remove one another.
  for (std::size_t i = pieces_.size(); i-- > 0;) {
    const Piece& piece = pieces_[i];
    if ((piece.along != nullptr) != isAlong || !IsWithinGaps(piece)) continue;
    // What goes as the farther one itself stands for nothing, unless only what follows the border is nearer.
    const Piece* const leftOut = isAlong ? &piece : nullptr;
    std::vector<std::pair<double, double>> seen;
    for (const Piece& other : std::ranges::equal_range(pieces_, piece.step, {}, &Piece::step)) {
      if (other.face == piece.face || !IsBesideInGap(piece, other) || (layDown_ && IsFarther(other, leftOut))) continue;
      seen.emplace_back(std::minmax(other.from, other.to));
    }
    // The others must cover the whole range together; one that covers half of it is not enough.
    if (!IsCovered(piece, std::move(seen), faces_.FindGapsNear(piece)) || PartsStrip(piece)) continue;
    // Copied now, since erasing ends the life of what the reference shows.
    const std::array ends{piece.nodes[0], piece.nodes[1]};
    const bool isAtEnd = piece.from == wire_[piece.step].start || piece.to == wire_[piece.step].end;
    pieces_.erase(pieces_.begin() + static_cast<std::ptrdiff_t>(i));
    if (isAtEnd) UniteBeside(ends);
  }
}

// Takes out a chain when each of its pieces is seen in some other chain as well. At least one
// chain stays, and of two that match only one goes, as an erased chain no longer counts as the
// other.
void VyrWireImageSifter::DropWithinGaps(std::vector<Chain>& chains) const {
  for (std::size_t i = chains.size(); i-- > 0 && chains.size() > 1;) {
    const auto isInOtherChain = [&](const Piece& other) {
      return std::ranges::any_of(chains, [&](const Chain& chain) {
        // Pieces are told apart by address, so the argument must be an element of pieces_ and not
        // a copy.
        return &chain != &chains[i] &&
               std::ranges::any_of(chain, [&](int number) { return &pieces_[number] == &other; });
      });
    };
    const bool isSeenTwice = std::ranges::all_of(chains[i], [&](int number) {
      const Piece& piece = pieces_[number];
      const auto isBeside = [&](const Piece& other) { return IsBesideInGap(piece, other) && isInOtherChain(other); };
      // A way between two others stands for no part of the wire.
      return piece.from == piece.to || (IsWithinGaps(piece) && std::ranges::any_of(pieces_, isBeside)) ||
             IsSeenBeside(piece, FindJointsUnder(piece), isInOtherChain);
    });
    if (isSeenTwice) chains.erase(chains.begin() + static_cast<std::ptrdiff_t>(i));
  }
}

// Drops loose ends that another face shows too. Without joints under the piece IsSeenBeside is
// false, so nothing goes while direction_ or layDown_ is set.
void VyrWireImageSifter::DropEndsSeenTwice() {
  const auto goesOn = [&](std::vector<Piece>::iterator piece) {
    const auto follows = [&](const Piece& next) {
      return next.nodes[0] == piece->nodes[1] && (wire_.IsClosed() || wire_.IsInOrder(*piece, next));
    };
    // Mostly the next one does.
    return std::any_of(piece, pieces_.end(), follows) || std::any_of(pieces_.begin(), piece, follows);
  };
  const auto isGoneOn = [&](const Piece& piece) {
    return std::ranges::any_of(pieces_, [&](const Piece& before) { return before.nodes[1] == piece.nodes[0]; });
  };
  // From the back, a piece earlier in the list that loses its continuation here still gets its
  // turn in the same pass.
  for (std::size_t i = pieces_.size(); i-- > 0;) {
    const Piece& piece = pieces_[i];
    if (goesOn(pieces_.begin() + static_cast<std::ptrdiff_t>(i))) continue;
    const bool isAlone = !isGoneOn(piece);
    // If something leads up to this piece, only pieces that are led up to as well may replace it;
    // otherwise the wire would lose its connection.
    const bool isSeenTwice =
        IsSeenBeside(piece, FindJointsUnder(piece), [&](const Piece& other) { return isAlone || isGoneOn(other); });
    if (isSeenTwice) pieces_.erase(pieces_.begin() + static_cast<std::ptrdiff_t>(i));
  }
}

// Where an open wire starts and ends it keeps its part.
void VyrWireImageSifter::DropWaysAcrossGaps() {
  for (std::size_t first = wire_.IsClosed() ? 0 : 1; first < pieces_.size(); ++first) {
    const std::size_t end = FindEndOfWayAcross(first), count = end - first;
    // The way must not be all there is, nor the tail of an open wire.
    if (count == 0 || count == pieces_.size() || (!wire_.IsClosed() && end == pieces_.size())) continue;
    const int start = pieces_[first].nodes[0], last = pieces_[end - 1].nodes[1];
    pieces_.erase(pieces_.begin() + static_cast<std::ptrdiff_t>(first),
                  pieces_.begin() + static_cast<std::ptrdiff_t>(end));
    // Closes the hole: if the way ran from node 3 over 7 to 4, what went on from 4 now goes on
    // from 3.
    for (Piece& piece : pieces_) std::ranges::replace(piece.nodes, last, start);
  }
}

// Drops short or doubled branches that leave a node together with a piece whose chord is at least
// as long. Dropped pieces are only marked at first, so the numbers in the node table stay valid
// until the end.
void VyrWireImageSifter::DropStumps() {
  const double reach = GetWidestReach();
  const auto getChord = [](const Piece& piece) { return piece.GetPoint(0).DistanceTo(piece.GetPoint(1)); };
  ByNode<std::vector<int>> meeting;
  for (int i = 0; i < static_cast<int>(pieces_.size()); ++i) {
    for (const int node : pieces_[i].nodes) meeting[node].push_back(i);
  }
  // Feet on both sides of a ring may run the same way, each for another part of the wire.
  const auto isOfSamePart = [](const Piece& piece, const Piece& other) {
    const double middle = (piece.from + piece.to) / 2;
    // The product is negative just when the middle lies strictly between both ends, whichever way
    // the other runs: for middle 3 and 5 to 1 it is -2 times 2.
    return other.step == piece.step && (middle - other.from) * (middle - other.to) < 0;
  };
  // But for the end that both have in common.
  const auto isBeside = [&](const Piece& piece, const Piece& other, int end, double room) {
    const auto [low, high] = std::minmax(other.start, other.end);
    return isOfSamePart(piece, other) && std::ranges::all_of(std::array{0.5, 1.0}, [&](double ratio) {
             // Probes the middle and the far end, as seen from the shared one: ratios 0.5 and 1
             // for end 0, 0.5 and 0 for end 1.
             const VyrMathPoint point = piece.GetPoint(end == 0 ? ratio : 1 - ratio);
             const double foot = VyrFindNearest(*other.curve, point, low, high);
             return other.curve->EvalPoint({foot, other.curve}).DistanceTo(point) < room;
           });
  };
  // Along a joint both sheets, or one of them and the joint itself, have an image of what stays within its gap.
  const auto getRoom = [&](const Piece& piece, int end) {
    const VyrEdge* const joint = piece.along ? piece.along : nodes_[piece.nodes[end]].sides[1].edge;
    return 2 * resolution_ + (joint ? VyrGetGapOf(joint) : 0);
  };
  const auto isStump = [&](int number, int end) {
    const Piece& piece = pieces_[number];
    return std::ranges::any_of(meeting[piece.nodes[end]], [&](int i) {
      const Piece& other = pieces_[i];
      if (i == number || other.nodes[end] != piece.nodes[end] || getChord(other) < getChord(piece)) return false;
      // Nothing else meets at the far end, so no neighbour loses its link.
      const bool isLoose = meeting[piece.nodes[1 - end]].size() == 1;
      return (isLoose && getChord(piece) <= reach) || (isLoose && isBeside(piece, other, end, getRoom(piece, end))) ||
             (other.nodes[1 - end] == piece.nodes[1 - end] && isBeside(piece, other, end, 2 * resolution_));
    });
  };
  for (int i = static_cast<int>(pieces_.size()); i-- > 0;) {
    if (!isStump(i, 0) && !isStump(i, 1)) continue;
    // Later tests must not count this piece any more. Of two equally long ones that match, the
    // second thus goes and the first stays.
    for (const int node : pieces_[i].nodes) std::erase(meeting[node], i);
    pieces_[i].nodes[0] = -1;
  }
  std::erase_if(pieces_, [](const Piece& piece) { return piece.nodes[0] < 0; });
}

// True if a strictly nearer image on another face shares more than half of the range. For a piece
// from 0 to 4, one from 1 to 3.5 shares 2.5, which is enough. At equal distance both stay.
bool VyrWireImageSifter::IsFarther(const Piece& piece, const Piece* leftOut) const {
  const auto [low, high] = std::minmax(piece.from, piece.to);
  return std::ranges::any_of(std::ranges::equal_range(pieces_, piece.step, {}, &Piece::step), [&](const Piece& other) {
    if (&other == leftOut || other.face == piece.face || other.distance >= piece.distance) return false;
    const auto [otherLow, otherHigh] = std::minmax(other.from, other.to);
    return std::min(high, otherHigh) - std::max(low, otherLow) > 0.5 * (high - low);
  });
}

bool VyrWireImageSifter::IsWithinGaps(const Piece& piece) const {
  const auto getPoint = [&](double ratio) { return piece.GetPoint(ratio); };
  return VyrRunsInGaps(faces_.FindGapsNear(piece), getPoint, resolution_);
}

// Compares both images at the middle of the range they share and asks whether the straight way
// between them stays in the gaps.
bool VyrWireImageSifter::IsBesideInGap(const Piece& piece, const Piece& other) const {
  if (&other == &piece || other.step != piece.step) return false;
  const auto [low, high] = std::minmax(piece.from, piece.to);
  const auto [otherLow, otherHigh] = std::minmax(other.from, other.to);
  const double start = std::max(low, otherLow), end = std::min(high, otherHigh);
  // Also turns away pieces of zero range, by which the ratio below would divide.
  if (start >= end) return false;
  const auto getPoint = [&](const Piece& there) {
    // With ranges 0 to 4 and 8 to 2 the shared middle is 3, at ratio 0.75 of the first and 5/6 of
    // the second.
    return there.GetPoint((0.5 * (start + end) - there.from) / (there.to - there.from));
  };
  const VyrMathPoint here = getPoint(piece), there = getPoint(other);
  const auto getWay = [&](double ratio) { return here + (there - here) * ratio; };
  return VyrRunsInGaps(faces_.FindGapsNear(piece), getWay, resolution_);
}

bool VyrWireImageSifter::IsCovered(const Piece& piece, std::vector<std::pair<double, double>> stretches,
                                   const VyrListPtrVyrEdge& gaps) const {
  const auto [low, high] = std::minmax(piece.from, piece.to);
  // What is as near to one another as both sides of a gap leaves nothing out, but not of short pieces.
  const Step& step = wire_[piece.step];
  // The reach is a length, while the stretches are parameters of the step, so it is scaled by
  // parameter range over chord. A reach of 0.2 on a step from 0 to 10 with chord 5 gives 0.4.
  const double room =
      GetReach(gaps) * std::abs(step.end - step.start) / std::max(wire_.GetChord(piece.step), resolution_);
  // For a piece from 0 to 3 and a room of 0.4 the slack is 0.3. Stretches 0.2 to 1.5 and 1.7 to
  // 2.8 then cover it, as no hole is wider than that.
  const double slack = std::min(room, 0.1 * (high - low));
  std::ranges::sort(stretches);
  double reached = low;
  for (const auto& [from, to] : stretches) {
    if (from > reached + slack) return false;
    // A stretch may lie within an earlier one and must not pull the mark back.
    reached = std::max(reached, to);
  }
  return !stretches.empty() && reached + slack >= high;
}

// True for a piece that runs from inside a free edge to inside a joint of two sides, or the other
// way. DropWithinGaps keeps it even when others cover it.
bool VyrWireImageSifter::PartsStrip(const Piece& piece) const {
  const auto isOnJoint = [&](int node) {
    const VyrContactSide& side = nodes_[node].sides[1];
    return side.edge && !side.vertex && faces_.CountSides(*side.edge) == 2;
  };
  return !piece.along && ((IsOnFreeEdge(piece.nodes[0]) && isOnJoint(piece.nodes[1])) ||
                          (isOnJoint(piece.nodes[0]) && IsOnFreeEdge(piece.nodes[1])));
}

// Where an edge of the wire begins in the gap, the short way over it was what linked its neighbours.
void VyrWireImageSifter::UniteBeside(const std::array<int, 2>& ends) {
  const auto isHeld = [&](int node) {
    return std::ranges::any_of(pieces_, [&](const Piece& one) { return std::ranges::count(one.nodes, node) > 0; });
  };
  const bool isOnePlace = nodes_[ends[0]].point.DistanceTo(nodes_[ends[1]].point) < GetWidestReach();
  // Both nodes must still be in use, or there is nothing left to link.
  if (ends[0] == ends[1] || !isOnePlace || !isHeld(ends[0]) || !isHeld(ends[1])) return;
  const auto linksBoth = [&](const Piece& one) { return std::ranges::is_permutation(one.nodes, ends); };
  if (std::ranges::any_of(pieces_, linksBoth)) return;
  // A corner is the place of what goes on along another edge there.
  const auto getDimension = [&](int node) { return nodes_[node].sides[1].GetCell()->GetDimension(); };
  const bool staysFirst = getDimension(ends[0]) <= getDimension(ends[1]);
  // The flag serves as an index: when the first node stays, ends[1] is replaced by ends[0]. The
  // cell of lower dimension wins, and the first one on a tie.
  for (Piece& piece : pieces_) std::ranges::replace(piece.nodes, ends[staysFirst], ends[!staysFirst]);
}

// Collects the shared ranges of images on other faces that lie beside the same joint, and asks
// whether they cover the piece. The filter lets the caller rule out pieces that may not stand in
// for it.
bool VyrWireImageSifter::IsSeenBeside(const Piece& piece, const VyrListPtrVyrEdge& joints,
                                      const std::function<bool(const Piece&)>& mayBe) const {
  if (!joints.Size()) return false;
  const auto [low, high] = std::minmax(piece.from, piece.to);
  std::vector<std::pair<double, double>> seen;
  for (const Piece& other : std::ranges::equal_range(pieces_, piece.step, {}, &Piece::step)) {
    const auto [otherLow, otherHigh] = std::minmax(other.from, other.to);
    const double from = std::max(low, otherLow), to = std::min(high, otherHigh);
    if (other.face == piece.face || from >= to || !mayBe(other)) continue;
    if (AreBesideJoint(piece, other, 0.5 * (from + to), joints)) seen.emplace_back(from, to);
  }
  return IsCovered(piece, std::move(seen), joints);
}

bool VyrWireImageSifter::AreBesideJoint(const Piece& piece, const Piece& other, double onSource,
                                        const VyrListPtrVyrEdge& joints) const {
  const VyrMathPoint source = wire_.GetPoint(piece.step, onSource),
                     image = piece.GetPoint((onSource - piece.from) / (piece.to - piece.from));
  const auto [start, end] = std::minmax(other.start, other.end);
  // The other image is taken at its point nearest to this one, within its own range, not at the
  // same source parameter.
  const VyrCrvParam foot(VyrFindNearest(*other.curve, image, start, end), other.curve);
  // One and the same joint must have the source in its gap and both images beside that place.
  return std::ranges::any_of(joints, [&](const VyrEdge* joint) {
    const std::optional<VyrPlaceInGap> place = VyrFindPlaceInGap(*joint, source, nullptr);
    return place && VyrIsBesidePlaceInGap(*joint, *place, source, *piece.face, image) &&
           VyrIsBesidePlaceInGap(*joint, *place, source, *other.face, other.curve->EvalPoint(foot));
  });
}

VyrListPtrVyrEdge VyrWireImageSifter::FindJointsUnder(const Piece& piece) const {
  VyrListPtrVyrEdge joints;
  if (direction_ || layDown_) return joints;
  // Mostly only the ends lie there.
  for (const double ratio : {0.5, 0.25, 0.75, 0.0, 1.0}) {
    const VyrMathPoint point = wire_.GetPoint(piece.step, std::lerp(piece.from, piece.to, ratio));
    const VyrListPtrVyrEdge near = faces_.GetTree().FindGapsUnder(point, nullptr, parts_.maxDistance);
    const auto isUnder = [&](const VyrEdge* joint) { return VyrFindPlaceInGap(*joint, point, nullptr).has_value(); };
    if (std::ranges::none_of(near, isUnder)) return {};
    for (VyrEdge* const joint : near) joints.AppendIfAbsent(joint);
  }
  return joints;
}

// Returns the position after the last piece of a way that leaves an edge and comes back to it
// while only crossing its gap. If there is none, it returns first, so the caller counts zero
// pieces.
std::size_t VyrWireImageSifter::FindEndOfWayAcross(std::size_t first) const {
  const VyrContactSide& from = nodes_[pieces_[first].nodes[0]].sides[1];
  std::size_t end = first;
  if (!from.edge || from.vertex) return end;
  const VyrMathPoint start = pieces_[first].GetPoint(0);
  int reached = pieces_[first].nodes[0];
  bool hasCrumb = false;
  for (std::size_t i = first; i < pieces_.size(); ++i) {
    const Piece& piece = pieces_[i];
    const auto isStillThere = [&](double ratio) { return OnlyCrosses(*from.edge, start, piece.GetPoint(ratio)); };
    if (piece.nodes[0] != reached || piece.along || !isStillThere(0.5) || !isStillThere(1)) break;
    hasCrumb |= piece.GetLength() < VyrContactNodes::kReach * resolution_;
    reached = piece.nodes[1];
    const VyrContactSide& to = nodes_[reached].sides[1];
    // Does not stop here, as a later piece may return to the edge again; the longest way counts.
    // Without a very short piece so far, a return does not count.
    if (hasCrumb && to.edge == from.edge && !to.vertex) end = i + 1;
  }
  return end;
}
