// How images follow each other along their wire.
#include <algorithm>

#include "VyrMathConstants.h"
#include "VyrWireImages.h"

void VyrWireImages::KeepNearest(std::vector<std::vector<int>>& chains) {
  const auto nearest = std::min_element(chains.begin(), chains.end(),
                                        [&](const auto& a, const auto& b) { return GetDistance(a) < GetDistance(b); });
  const auto point = std::min_element(points_.begin(), points_.end(),
                                      [](const Point& a, const Point& b) { return a.distance < b.distance; });
  if (nearest != chains.end() && (point == points_.end() || GetDistance(*nearest) <= point->distance)) {
    chains = {*nearest};
    points_.clear();
  } else {
    points_ = {*point};
    chains.clear();
  }
}

// Each piece goes on in the one that starts where it ends, the next one on the wire when there are several. Images on
// two sides of a round body may meet too, but an open wire never comes back to its start.
std::vector<std::vector<int>> VyrWireImages::ChainPieces() const {
  const int count = static_cast<int>(pieces_.size());
  ByNode<std::vector<int>> starting, ending;
  for (int i = 0; i < count; ++i) {
    starting[pieces_[i].nodes[0]].push_back(i);
    ending[pieces_[i].nodes[1]].push_back(i);
  }
  std::vector<bool> used(count, false);
  // None where the chain closes.
  const auto findNext = [&](const Piece& piece, int first) {
    int best = -1;
    double nearest = VyrMathInfinite;
    for (const int i : starting[piece.nodes[1]]) {
      // A way round a corner may stand for no part of the wire.
      const bool isOnWay = piece.from == piece.to && !IsInOrder(pieces_[i], piece);
      if (!isClosed_ && !isOnWay && !IsInOrder(piece, pieces_[i])) continue;
      const double way = GetWay(piece, pieces_[i]);
      const bool areAsNear = direction_ && best >= 0 && std::abs(way - nearest) < resolution_;
      if ((used[i] && i != first) || (areAsNear ? !StaysRather(piece, pieces_[i], pieces_[best]) : way >= nearest)) {
        continue;
      }
      nearest = way;
      best = i;
    }
    return best == first ? -1 : best;
  };
  std::vector<std::vector<int>> chains;
  // Open ones first, then what is left.
  for (const bool isOpen : {true, false}) {
    for (int i = 0; i < count; ++i) {
      if (used[i] || (isOpen && !ending[pieces_[i].nodes[0]].empty())) continue;
      std::vector<int>& chain = chains.emplace_back();
      for (int next = i; next >= 0; next = findNext(pieces_[next], i)) {
        used[next] = true;
        chain.push_back(next);
      }
    }
  }
  // In the order of the wire.
  std::sort(chains.begin(), chains.end());
  return chains;
}

void VyrWireImages::DropStandstills(std::vector<int>& chain) const {
  const auto standsStill = [&](int number) {
    const Piece& piece = pieces_[number];
    const VyrMathPoint middle = GetPoint(piece, 0.5);
    return GetPoint(piece, 0).DistanceTo(middle) + middle.DistanceTo(GetPoint(piece, 1)) < 0.1 * resolution_;
  };
  while (!chain.empty() && standsStill(chain.front())) chain.erase(chain.begin());
  while (!chain.empty() && standsStill(chain.back())) chain.pop_back();
  // A wire with short edges over the gap of a joint may come to one place of it twice.
  const auto isNear = [&](int number, int node) {
    const Piece& piece = pieces_[number];
    VyrEdge* const joint = nodes_[node].sides[1].edge;
    const double reach = joint ? GetReach({joint}) : 0;
    return std::ranges::all_of(std::array{0.0, 0.5, 1.0}, [&](double ratio) {
      return GetPoint(piece, ratio).DistanceTo(nodes_[node].point) < reach;
    });
  };
  for (auto from = chain.begin(); from != chain.end();) {
    const int node = pieces_[*from].nodes[0];
    auto to = from;
    while (to != chain.end() && isNear(*to, node) && pieces_[*to].nodes[1] != node) ++to;
    const bool comesBack = to != chain.end() && isNear(*to, node);
    from = comesBack ? chain.erase(from, to + 1) : from + 1;
  }
}

bool VyrWireImages::StaysRather(const Piece& piece, const Piece& next, const Piece& other) const {
  if (next.face != piece.face || other.face != piece.face) return next.face == piece.face && other.face != piece.face;
  // The tangents at the ends are not sure of their way there.
  constexpr double kNear = 1.0 / 64;
  const VyrMathVector come = GetPoint(piece, 1) - GetPoint(piece, 1 - kNear);
  const auto getBend = [&](const Piece& one) { return come.GetAngleTo(GetPoint(one, kNear) - GetPoint(one, 0)); };
  return getBend(next) > getBend(other);
}

bool VyrWireImages::GoesRound(const Piece& from, const Piece& to) const {
  return isClosed_ && from.step == to.step && !IsInOrder(from, to);
}

// Along the wire, by the vertices on the way.
double VyrWireImages::GetWay(const Piece& from, const Piece& to) const {
  VyrMathPoint reached = GetSourcePoint(from.step, from.to);
  double way = 0;
  bool goesRound = GoesRound(from, to);
  for (int i = from.step; i != to.step || goesRound; i = (i + 1) % static_cast<int>(steps_.size())) {
    goesRound = false;
    const VyrMathPoint corner = GetSourcePoint(i, steps_[i].end);
    way += reached.DistanceTo(corner);
    reached = corner;
  }
  return way + reached.DistanceTo(GetSourcePoint(to.step, to.from));
}

double VyrWireImages::GetDistance(const std::vector<int>& chain) const {
  double nearest = VyrMathInfinite;
  for (const int i : chain) nearest = std::min(nearest, pieces_[i].distance);
  return nearest;
}
