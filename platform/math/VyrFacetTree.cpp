/*
 * Finds how near two sets of triangles come to each other and which owners have facets within the
 * tolerance of that. The facets lie in a tree of turned boxes, parted when a search opens them.
 * Search goes down two trees at once, drops pairs of nodes whose lower bound is beyond the reach,
 * and measures triangles at the leaves. Both trees note the nearest facets as a start for the next
 * search, so even a const search changes them.
 */
#include "VyrFacetTree.h"

#include <algorithm>
#include <numeric>

namespace {

using Corners = std::array<VyrMathPoint, 3>;

// The whole is 0 for a segment that is a point and for parallel segments; any place will do then,
// and 0 is taken.
double FindRatio(double part, double whole) {
  return whole > 0 ? std::clamp(part / whole, 0.0, 1.0) : 0.0;
}

// The way from the nearest point of something to that of another thing, the shortest one so far.
struct Way {
  void Offer(const VyrMathVector& way) {
    const double square = way.SquareNorm();
    if (square < squaredLength) squaredLength = square, vector = way;
  }

  VyrMathVector vector;
  double squaredLength = VyrdoubleMax;
};

// A segment may be a point.
VyrMathVector FindWay(const VyrMathPoint& a, const VyrMathVector& alongA, const VyrMathPoint& b,
                      const VyrMathVector& alongB) {
  const VyrMathVector between = b - a;
  const double aa = alongA.SquareNorm(), bb = alongB.SquareNorm(), ab = alongA * alongB;
  const double towardsA = alongA * between, towardsB = alongB * between;
  // First the place on the endless lines, cut to the segment, then the best t for that s and the
  // best s for that t. With a = (0,0,0), alongA = (2,0,0), b = (3,1,0), alongB = (0,2,0): s =
  // 24/16, cut to 1, t = -2/4, cut to 0, s = 6/4, cut to 1, and the way is (1,1,0).
  double s = FindRatio(towardsA * bb - towardsB * ab, aa * bb - ab * ab);
  const double t = FindRatio(s * ab - towardsB, bb);
  s = FindRatio(t * ab + towardsA, aa);
  return between + alongB * t - alongA * s;
}

// A triangle with what every way to it needs.
struct Plate {
  explicit Plate(const Corners& all)
      : corners(all),
        sides{all[1] - all[0], all[2] - all[1], all[0] - all[2]},
        normal(sides[0] ^ sides[1]),
        squaredNormal(normal.SquareNorm()) {}

  // Tells whether the point, moved along the normal into the plane, falls on the triangle or its
  // border. It must not lie outside of any side.
  bool IsBelow(const VyrMathPoint& point) const {
    for (int i = 0; i < 3; ++i) {
      if ((sides[i] ^ (point - corners[i])) * normal < 0) return false;
    }
    // A triangle without area passes all three tests with products of 0. It is refused here, which
    // also keeps OfferInside from dividing by 0.
    return squaredNormal > 0;
  }

  // Only a reference: the corners must outlive the plate.
  const Corners& corners;
  VyrMathVector sides[3];
  VyrMathVector normal;
  double squaredNormal;
};

// To the corners of the other plate that lie above this one, and to the sides that pass through it. The sense is 1 from
// this plate to the other, else -1.
void OfferInside(const Plate& plate, const Plate& other, int sense, Way& way) {
  double heights[3];
  // These are heights times the length of the normal. With a normal of length 2, a corner 3 above
  // the plane gets 6.
  for (int i = 0; i < 3; ++i) heights[i] = (other.corners[i] - plate.corners[0]) * plate.normal;
  for (int i = 0; i < 3; ++i) {
    const double height = heights[i], next = heights[(i + 1) % 3];
    // Compared without a root or a division: 6 * 6 < squared length * 4 says the same as 3 * 3 <
    // squared length. Corners that cannot shorten the way skip the dearer test.
    if (height * height < way.squaredLength * plate.squaredNormal && plate.IsBelow(other.corners[i])) {
      way.Offer(plate.normal * (sense * height / plate.squaredNormal));
    }
    const bool passes = height * next < 0;
    // The side meets the plane where its height becomes 0: with heights 3 and -1 that is at 3/4 of
    // the side. If this point is on the plate, the triangles touch and the way is zero.
    if (passes && plate.IsBelow(other.corners[i] + other.sides[i] * (height / (height - next)))) way.Offer({});
  }
}

Way FindWay(const Corners& a, const Corners& b) {
  const Plate plateA(a), plateB(b);
  Way way;
  // The shortest way joins two sides, or a corner and a face, or is zero where a side goes through
  // a face. The sides come first, so OfferInside has a length to beat.
  for (int i = 0; i < 3; ++i) {
    for (int k = 0; k < 3; ++k) way.Offer(FindWay(a[i], plateA.sides[i], b[k], plateB.sides[k]));
  }
  OfferInside(plateA, plateB, 1, way);
  OfferInside(plateB, plateA, -1, way);
  return way;
}

// Along the direction from the first to the second one, which has the length 1 or 0.
bool LieApart(const Corners& a, const Corners& b, const VyrMathVector& direction, double reach) {
  // Measured from a[0], whose own place is thus the 0.0 below. With a zero direction all places
  // are 0, and nothing lies apart for a reach of 0 or more.
  const auto getPlace = [&](const VyrMathPoint& corner) { return (corner - a[0]) * direction; };
  return std::min({getPlace(b[0]), getPlace(b[1]), getPlace(b[2])}) - std::max({0.0, getPlace(a[1]), getPlace(a[2])}) >
         reach;
}

Corners GetSurePart(const VyrFacetTree::Facet& facet) {
  const Corners& corners = facet.corners;
  // A loose facet counts only with its side from corner 1 to corner 2. The doubled corner leaves
  // no area, so nothing is sought on its face.
  return facet.isLoose ? Corners{corners[1], corners[1], corners[2]} : corners;
}

VyrMathVector FindAcross(const VyrMathVector& way) {
  // Crossing with an axis nearly parallel to the way would give almost nothing, so Y replaces X
  // there.
  const bool isAlongX = std::abs(way.GetX()) > 0.9;
  return way ^ VyrMathVector(!isAlongX, isAlongX, 0);
}

}  // namespace

// Goes down both trees, nearer boxes first. Any two facets bound the distance, and those that were nearest before
// mostly nearly tell it.
class VyrFacetTree::Search {
public:
  Search(const VyrFacetTree& first, const VyrFacetTree& second, double tolerance)
      : first_(first), second_(second), tolerance_(tolerance) {}

  Nearest Run() {
    const Start start = first_.FindStart(second_);
    // Measured before the descent, so that there is a reach by which whole nodes can already be
    // dropped.
    Look(start.here, start.there);
    Descend(0, 0, GetLeast(0, 0));
    // Each tree notes the pair from its own side, so the facets change places for the second one.
    first_.NoteStart({&second_, nearest_[0], nearest_[1]});
    second_.NoteStart({&first_, nearest_[1], nearest_[0]});
    Nearest nearest;
    nearest.greatest = reach_;
    for (const Found& one : found_) {
      // Found while the reach was perhaps still longer: with a tolerance of 1, a pair at 5.5 is
      // kept at reach 5 but drops out once the reach is 3.
      if (one.distance > reach_ + tolerance_) continue;
      // Can be less than `greatest`: this takes loose facets whole, while the reach counts only
      // their sure part.
      nearest.distance = std::min(nearest.distance, one.distance);
      nearest.here.push_back(first_.facets_[one.here].owner);
      nearest.there.push_back(second_.facets_[one.there].owner);
    }
    for (std::vector<int>* const owners : {&nearest.here, &nearest.there}) {
      // Several facets can have one owner, and the starting pair can be found again in the
      // descent.
      std::sort(owners->begin(), owners->end());
      owners->erase(std::unique(owners->begin(), owners->end()), owners->end());
    }
    return nearest;
  }

private:
  // Half the extent of the box along the way, times the length of the way.
  static double GetReach(const Node& node, const VyrMathVector& way) {
    return std::abs(node.halves[0] * way) + std::abs(node.halves[1] * way) + std::abs(node.halves[2] * way);
  }

  // What both hold is no nearer than that.
  double GetLeast(int i, int j) const {
    const Node &a = first_.nodes_[i], &b = second_.nodes_[j];
    const VyrMathVector between = b.centre - a.centre;
    // The gap between the boxes along the last shortest way; this cheap test comes first, as it
    // often suffices.
    const double along = std::abs(between * way_) - GetReach(a, way_) - GetReach(b, way_);
    if (along > reach_ + tolerance_) return along;
    const double distance = between.Norm(), least = std::max(along, distance - a.radius - b.radius);
    if (least > reach_ || distance == 0) return least;
    // The same along the line between the centres, where thin boxes do better than their spheres.
    // With a distance of 10, radii of 6 and half extents of 1 along that line, the spheres give
    // -2, but this gives 10 - (10 + 10) / 10 = 8.
    return std::max(least, distance - (GetReach(a, between) + GetReach(b, between)) / distance);
  }

  void Descend(int i, int j, double least) {
    // Asked again on entry, since the sibling visited before may have shortened the reach after
    // this bound was found.
    if (least > reach_ + tolerance_) return;
    const Node &a = first_.nodes_[i], &b = second_.nodes_[j];
    const bool isLeafA = a.to - a.from == 1, isLeafB = b.to - b.from == 1;
    if (isLeafA && isLeafB) return Look(first_.order_[a.from], second_.order_[b.from]);
    const bool opensFirst = !isLeafA && (isLeafB || a.radius >= b.radius);
    // Opening may move the nodes, so `a` and `b` must not be used from here on.
    const int child = opensFirst ? first_.Open(i) : second_.Open(j);
    int pairs[2][2] = {{i, j}, {i, j}};
    // Index 0 is the first tree, 1 the second. If node 3 of the second is opened against node 2
    // and its children start at 7, the pairs are {2, 7} and {2, 8}.
    for (const int k : {0, 1}) pairs[k][!opensFirst] = child + k;
    const double leasts[2] = {GetLeast(pairs[0][0], pairs[0][1]), GetLeast(pairs[1][0], pairs[1][1])};
    const int nearer = leasts[1] < leasts[0];
    Descend(pairs[nearer][0], pairs[nearer][1], leasts[nearer]);
    Descend(pairs[!nearer][0], pairs[!nearer][1], leasts[!nearer]);
  }

  void Look(int i, int j) {
    const Facet &a = first_.facets_[i], &b = second_.facets_[j];
    if (LieApart(a.corners, b.corners, way_, reach_ + tolerance_)) return;
    const Way way = FindWay(a.corners, b.corners);
    const double distance = std::sqrt(way.squaredLength);
    if (distance > reach_ + tolerance_) return;
    found_.push_back({distance, i, j});
    // Whether a loose facet is noted depends on all of it, but only its sure part may shorten the
    // reach; otherwise pairs could be dropped on the strength of something uncertain.
    const Way sure = a.isLoose || b.isLoose ? FindWay(GetSurePart(a), GetSurePart(b)) : way;
    if (sure.squaredLength >= reach_ * reach_) return;
    reach_ = std::sqrt(sure.squaredLength);
    way_ = sure.vector;
    way_.Normalize();
    nearest_ = {i, j};
  }

  struct Found {
    double distance;
    int here, there;  // facets
  };
  const VyrFacetTree &first_, &second_;
  const double tolerance_;
  double reach_ = VyrMathInfinite;
  std::array<int, 2> nearest_{};
  VyrMathVector way_;  // between the nearest facets so far: along it most boxes lie apart
  std::vector<Found> found_;
};

// The parameter has been moved from, so the size comes from the member: `facets_` must be declared
// before `order_`.
VyrFacetTree::VyrFacetTree(std::vector<Facet> facets) : facets_(std::move(facets)), order_(facets_.size()) {
  std::iota(order_.begin(), order_.end(), 0);
  if (!facets_.empty()) nodes_.push_back(Fit(0, static_cast<int>(facets_.size())));
}

VyrFacetTree::Start VyrFacetTree::FindStart(const VyrFacetTree& other) const {
  const auto known = std::ranges::find(starts_, &other, &Start::other);
  // Trees are known by address alone, and another tree may be there by now. The number is
  // therefore checked against its size; a poor start costs time but does not change the distance.
  if (known != starts_.end() && known->there < static_cast<int>(other.facets_.size())) return *known;
  // For a new partner, the facets that each tree noted last are tried, or else facet 0.
  return {&other, starts_.empty() ? 0 : starts_.back().here, other.starts_.empty() ? 0 : other.starts_.back().here};
}

void VyrFacetTree::NoteStart(const Start& start) const {
  constexpr std::size_t kMost = 32;
  // One entry for each partner, the newest at the back. So the first one, erased when the list is
  // full, is the one not renewed for longest.
  std::erase_if(starts_, [&](const Start& known) { return known.other == start.other; });
  if (starts_.size() == kMost) starts_.erase(starts_.begin());
  starts_.push_back(start);
}

VyrFacetTree::Nearest VyrFacetTree::FindNearest(const VyrFacetTree& other, double tolerance) const {
  // A tree without facets has no root from which to descend.
  if (nodes_.empty() || other.nodes_.empty()) return {};
  return Search(*this, other, tolerance).Run();
}

// The thin side lies along the mean normal, the long one towards the farthest corner.
VyrFacetTree::Node VyrFacetTree::Fit(int from, int to) const {
  VyrMathVector normal, sum;
  // Sums are taken from a corner nearby, which loses fewer digits when the facets lie far from
  // zero.
  const VyrMathPoint origin = facets_[order_[from]].corners[0];
  const auto visitCorners = [&](auto visit) {
    for (int i = from; i < to; ++i) {
      for (const VyrMathPoint& corner : facets_[order_[i]].corners) visit(corner);
    }
  };
  for (int i = from; i < to; ++i) {
    const auto& [a, b, c] = facets_[order_[i]].corners;
    // The cross product grows with the area, so large facets weigh more in the mean normal.
    normal += (b - a) ^ (c - a);
    sum += (a - origin) + (b - origin) + (c - origin);
  }
  const VyrMathPoint middle = origin + sum / (3.0 * (to - from));
  // The normals of a closed shape can cancel out; any direction still gives a box that holds
  // everything.
  if (normal.Normalize() == 0) normal = {0, 0, 1};
  VyrMathVector farthest;
  visitCorners([&](const VyrMathPoint& corner) {
    if ((corner - middle).SquareNorm() > farthest.SquareNorm()) farthest = corner - middle;
  });
  VyrMathVector along = farthest - normal * (farthest * normal);
  // If the farthest corner lies nearly along the normal, what is left is mostly rounding, so some
  // other direction across is taken.
  if (along.Normalize() < 1e-9 * farthest.Norm()) along = FindAcross(normal), along.Normalize();
  const std::array<VyrMathVector, 3> axes{normal, along, normal ^ along};
  // Starting at 0 does not widen the box, as the mean of the corners lies between their extremes.
  std::array<double, 3> low{}, high{};
  visitCorners([&](const VyrMathPoint& corner) {
    for (int k = 0; k < 3; ++k) {
      const double place = (corner - middle) * axes[k];
      low[k] = std::min(low[k], place), high[k] = std::max(high[k], place);
    }
  });
  Node node{middle, {}, 0, from, to};
  VyrMathVector diagonal;
  for (int k = 0; k < 3; ++k) {
    // The mean need not be in the middle: extents from -1 to 3 move the centre by 1 and give a
    // half of 2.
    node.centre += axes[k] * (0.5 * (low[k] + high[k]));
    node.halves[k] = axes[k] * (0.5 * (high[k] - low[k]));
    diagonal += node.halves[k];
  }
  // The halves stand at right angles, so their sum reaches from the centre to a corner of the box:
  // lengths 2, 3 and 6 give a radius of 7.
  node.radius = diagonal.Norm();
  return node;
}

int VyrFacetTree::Open(int at) const {
  // Place 0 is the root, which is nobody's child, so 0 means not opened yet.
  if (nodes_[at].first) return nodes_[at].first;
  // Copied, as push_back may move the nodes. The node must hold at least two facets, or the first
  // group would be empty; Descend never opens a leaf.
  const auto [centre, halves, radius, from, to, first] = nodes_[at];
  const VyrMathVector longest = *std::max_element(
      halves.begin(), halves.end(), [](const auto& a, const auto& b) { return a.SquareNorm() < b.SquareNorm(); });
  const auto getPlace = [&](int facet) {
    const auto& [a, b, c] = facets_[facet].corners;
    // Three times the place of the facet's centre, which sorts the same way without a division.
    return ((a - centre) + (b - centre) + (c - centre)) * longest;
  };
  // Halves by count: facets 10 up to 15 part at 12, into 2 and 3.
  const int middle = from + (to - from) / 2;
  std::nth_element(order_.begin() + from, order_.begin() + middle, order_.begin() + to, [&](int a, int b) {
    const double placeA = getPlace(a), placeB = getPlace(b);
    // Equal places are parted by facet number, so the result does not depend on how `order_` stood
    // before.
    return placeA != placeB ? placeA < placeB : a < b;
  });
  nodes_[at].first = static_cast<int>(nodes_.size());
  nodes_.push_back(Fit(from, middle));
  nodes_.push_back(Fit(middle, to));
  return nodes_[at].first;
}
