#include "VyrWireImagesInChains.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "VyrEdge.h"
#include "VyrMathConstants.h"

// Each piece goes on in the one that starts where it ends, the next one on the wire when there are several. Images on
// two sides of a round body may meet too, but an open wire never comes back to its start.
std::vector<VyrWireImagePhase::Chain> VyrWireImagesInChains::ChainPieces() const {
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
      const bool isOnWay = piece.from == piece.to && !wire_.IsInOrder(pieces_[i], piece);
      if (!wire_.IsClosed() && !isOnWay && !wire_.IsInOrder(piece, pieces_[i])) continue;
      const double way = wire_.GetWay(piece, pieces_[i]);
      const bool areAsNear = direction_ && best >= 0 && std::abs(way - nearest) < resolution_;
      if ((used[i] && i != first) || (areAsNear ? !StaysRather(piece, pieces_[i], pieces_[best]) : way >= nearest)) {
        continue;
      }
      nearest = way;
      best = i;
    }
    return best == first ? -1 : best;
  };
  std::vector<Chain> chains;
  // Open ones first, then what is left.
  for (const bool isOpen : {true, false}) {
    for (int i = 0; i < count; ++i) {
      if (used[i] || (isOpen && !ending[pieces_[i].nodes[0]].empty())) continue;
      Chain& chain = chains.emplace_back();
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

void VyrWireImagesInChains::DropNeedless(std::vector<Chain>& chains) {
  if (parts_.getSight) {
    std::erase_if(chains, [this](const Chain& chain) {
      return std::ranges::all_of(chain,
                                 [this](int i) { return parts_.getSight(pieces_[i].face) == VyrSight::kInPassing; });
    });
  }
  if (layDown_ && !parts_.isForCut) std::erase_if(chains, [this](const Chain& chain) { return IsGlimpse(chain); });
  for (Chain& chain : chains) DropStandstills(chain);
  std::erase_if(chains, [](const Chain& chain) { return chain.empty(); });
  const auto isOfPiece = [this](const VyrWireImageParts::Point& point) {
    return std::ranges::any_of(pieces_,
                               [&](const Piece& piece) { return std::ranges::count(piece.nodes, point.node) > 0; });
  };
  // Edges that shrink to points one after the other lean, each by less than the resolution.
  const double leaning = resolution_ * static_cast<double>(parts_.points.size());
  const auto isBesideChain = [&](const VyrWireImageParts::Point& point) {
    VyrEdge* const joint = nodes_[point.node].sides[1].edge;
    const double reach = leaning + (joint ? GetReach({joint}) : 0);
    const auto isThere = [&](int node) { return nodes_[node].point.DistanceTo(nodes_[point.node].point) < reach; };
    return std::ranges::any_of(chains, [&](const Chain& chain) {
      return std::ranges::any_of(chain, [&](int i) { return std::ranges::any_of(pieces_[i].nodes, isThere); });
    });
  };
  std::erase_if(parts_.points, [&](const auto& point) { return isOfPiece(point) || isBesideChain(point); });
}

bool VyrWireImagesInChains::IsGlimpse(const Chain& chain) const {
  constexpr double kLongest = 100;  // in resolutions
  const Piece &first = pieces_[chain.front()], &last = pieces_[chain.back()];
  const auto getWayDown = [this](const Piece& piece, double ratio) {
    return piece.GetPoint(ratio) - wire_.GetPoint(piece.step, std::lerp(piece.from, piece.to, ratio));
  };
  const VyrMathVector start = getWayDown(first, 0), end = getWayDown(last, 1);
  if (std::min(start.Norm(), end.Norm()) <= 0.99 * *layDown_) return false;
  // What comes back on the side where it came from touches the face, or an edge between two walls.
  if (start * end > -0.25 * start.Norm() * end.Norm()) return false;
  if (wire_.IsAtEnd(first, 0) || wire_.IsAtEnd(last, 1)) return false;
  // What lies on the face for a while leaves it slowly.
  if (std::min(getWayDown(first, 0.25).Norm(), getWayDown(last, 0.75).Norm()) < *layDown_ / 6) return false;
  double length = 0;
  for (const int i : chain) length += pieces_[i].GetLength();
  return length < kLongest * resolution_;
}

void VyrWireImagesInChains::DropStandstills(Chain& chain) const {
  const auto standsStill = [&](int number) { return pieces_[number].GetLength() < 0.1 * resolution_; };
  while (!chain.empty() && standsStill(chain.front())) chain.erase(chain.begin());
  while (!chain.empty() && standsStill(chain.back())) chain.pop_back();
  // A wire with short edges over the gap of a joint may come to one place of it twice.
  const auto isNear = [&](int number, int node) {
    const Piece& piece = pieces_[number];
    VyrEdge* const joint = nodes_[node].sides[1].edge;
    const double reach = joint ? GetReach({joint}) : 0;
    return std::ranges::all_of(std::array{0.0, 0.5, 1.0}, [&](double ratio) {
      return piece.GetPoint(ratio).DistanceTo(nodes_[node].point) < reach;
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

void VyrWireImagesInChains::KeepNearest(std::vector<Chain>& chains) {
  if (chains.size() + parts_.points.size() < 2) return;
  const auto nearest = std::min_element(chains.begin(), chains.end(),
                                        [&](const auto& a, const auto& b) { return GetDistance(a) < GetDistance(b); });
  const auto point = std::min_element(
      parts_.points.begin(), parts_.points.end(),
      [](const VyrWireImageParts::Point& a, const VyrWireImageParts::Point& b) { return a.distance < b.distance; });
  if (nearest != chains.end() && (point == parts_.points.end() || GetDistance(*nearest) <= point->distance)) {
    chains = {*nearest};
    parts_.points.clear();
  } else {
    parts_.points = {*point};
    chains.clear();
  }
}

bool VyrWireImagesInChains::StaysRather(const Piece& piece, const Piece& next, const Piece& other) const {
  if (next.face != piece.face || other.face != piece.face) return next.face == piece.face && other.face != piece.face;
  // The tangents at the ends are not sure of their way there.
  constexpr double kNear = 1.0 / 64;
  const VyrMathVector come = piece.GetPoint(1) - piece.GetPoint(1 - kNear);
  const auto getBend = [&](const Piece& one) { return come.GetAngleTo(one.GetPoint(kNear) - one.GetPoint(0)); };
  return getBend(next) > getBend(other);
}

double VyrWireImagesInChains::GetDistance(const Chain& chain) const {
  double nearest = VyrMathInfinite;
  for (const int i : chain) nearest = std::min(nearest, pieces_[i].distance);
  return nearest;
}
