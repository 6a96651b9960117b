/*
 * Checks nearest-facet queries between two trees against answers got without the tree's search:
 * pair by pair, from geometry worked out by hand, or from a fresh tree. MakeWaves supplies sheets
 * whose distance has no simple formula. A query returns the distance together with sorted owner
 * lists for both sides, and the tests compare these parts. Trees are asked several times and in
 * both directions, since an answer must depend neither on earlier questions nor on which tree is
 * asked.
 */
#include <gtest/gtest.h>

#include "VyrFacetTree.h"

namespace {

// A wavy sheet of 2 * n * n triangles, one owner for each square.
std::vector<VyrFacetTree::Facet> MakeWaves(int n, double height, double phase) {
  // The wave adds at most 1 to either side of height, so the sheets at 0, 4 and 9 used below
  // cannot touch. Owners count squares along j first: with n = 12, square (2, 3) gets 2 * 12 + 3 =
  // 27.
  const auto eval = [&](int i, int j) {
    return VyrMathPoint(i, j, height + std::sin(0.7 * i + phase) * std::cos(0.4 * j - phase));
  };
  std::vector<VyrFacetTree::Facet> facets;
  for (int i = 0; i < n; ++i) {
    for (int j = 0; j < n; ++j) {
      facets.push_back({{eval(i, j), eval(i + 1, j), eval(i + 1, j + 1)}, i * n + j});
      facets.push_back({{eval(i, j), eval(i + 1, j + 1), eval(i, j + 1)}, i * n + j});
    }
  }
  return facets;
}

using Facet = VyrFacetTree::Facet;
using Owners = std::vector<int>;

}  // namespace

TEST(FacetTree, FindsTheNearestOfAll) {
  const std::vector<Facet> low = MakeWaves(12, 0, 0), high = MakeWaves(12, 4, 1);
  double least = 100;
  int here = -1, there = -1;
  for (const Facet& a : low) {
    for (const Facet& b : high) {
      // A tree of one facet has nothing to skip, so these 288 * 288 pairs give a reference that no
      // pruning can spoil.
      const double distance = VyrFacetTree({a}).FindNearest(VyrFacetTree({b}), 0).distance;
      if (distance < least) least = distance, here = a.owner, there = b.owner;
    }
  }
  const VyrFacetTree::Nearest found = VyrFacetTree(low).FindNearest(VyrFacetTree(high), 1e-9);
  EXPECT_NEAR(found.distance, least, 1e-12);
  // binary_search needs sorted input, so this tests the order of the owners along with the
  // presence of the reference pair.
  EXPECT_TRUE(std::binary_search(found.here.begin(), found.here.end(), here));
  EXPECT_TRUE(std::binary_search(found.there.begin(), found.there.end(), there));
  EXPECT_LE(found.here.size() + found.there.size(), 8u);
}

TEST(FacetTree, AnswersTheSameAfterOtherQuestions) {
  const VyrFacetTree low(MakeWaves(12, 0, 0)), high(MakeWaves(12, 4, 1)), far(MakeWaves(12, 9, 2));
  const VyrFacetTree::Nearest first = low.FindNearest(high, 1e-9);
  // This holds by construction: low ends at height 1 and far starts at 8, at least 7 apart, while
  // corners of low and high above one another are at most 6 apart.
  EXPECT_GT(low.FindNearest(far, 1e-9).distance, first.distance);
  EXPECT_GT(far.FindNearest(high, 1e-9).distance, 0);
  const VyrFacetTree::Nearest again = low.FindNearest(high, 1e-9);
  EXPECT_DOUBLE_EQ(again.distance, first.distance);
  EXPECT_EQ(again.here, first.here);
  EXPECT_EQ(again.there, first.there);
  // A small partner may stand where a large one was.
  const std::vector<Facet> all = MakeWaves(12, 4, 1), few(all.end() - 2, all.end());
  // emplace builds the small tree at the address of the large one, so anything low kept by address
  // alone would now be stale.
  std::optional<VyrFacetTree> partner(all);
  low.FindNearest(*partner, 1e-9);
  partner.emplace(few);
  EXPECT_DOUBLE_EQ(low.FindNearest(*partner, 1e-9).distance,
                   VyrFacetTree(MakeWaves(12, 0, 0)).FindNearest(VyrFacetTree(few), 1e-9).distance);
}

TEST(FacetTree, MeasuresSidesCornersAndCrossings) {
  const Facet floor{{VyrMathPoint(0, 0, 0), VyrMathPoint(10, 0, 0), VyrMathPoint(0, 10, 0)}, 0};
  const auto measure = [&](const VyrMathPoint& a, const VyrMathPoint& b, const VyrMathPoint& c) {
    const VyrFacetTree own({floor}), other({{{a, b, c}, 0}});
    const double distance = own.FindNearest(other, 0).distance;
    // Swapping the roles must give the same distance, whichever facet brings the corner or the
    // side.
    EXPECT_DOUBLE_EQ(other.FindNearest(own, 0).distance, distance);
    return distance;
  };
  // In the third case the side from (5, -2, 1) to (5, 1, -2) follows y + z = -1 and so passes the
  // floor's side y = z = 0 at sqrt(0.5).
  EXPECT_DOUBLE_EQ(measure({2, 2, 1}, {2, 3, 5}, {3, 2, 5}), 1);                   // a corner above the floor
  EXPECT_DOUBLE_EQ(measure({-3, 1, 0}, {-2, 0, 0}, {-3, -1, 0}), 2);               // corner to corner
  EXPECT_DOUBLE_EQ(measure({5, -2, 1}, {5, 1, -2}, {5, -9, -4}), std::sqrt(0.5));  // side to side
  EXPECT_DOUBLE_EQ(measure({1, 1, -9}, {1, 1, 9}, {1, 2, 9}), 0);                  // through the floor
}

TEST(FacetTree, LooseFacetsHideNothing) {
  const Facet above{{VyrMathPoint(1, 1, 3), VyrMathPoint(2, 1, 3), VyrMathPoint(1, 2, 3)}, 0};
  const Facet firm{{VyrMathPoint(0, 0, 0), VyrMathPoint(9, 0, 0), VyrMathPoint(0, 9, 0)}, 1};
  const Facet loose{{VyrMathPoint(0, 0, 1), VyrMathPoint(9, 0, 1), VyrMathPoint(0, 9, 1)}, 2, true};
  const VyrFacetTree::Nearest found = VyrFacetTree({above}).FindNearest(VyrFacetTree({firm, loose}), 0);
  // The loose facet is nearest, at 3 - 1 = 2, but must not rule out the firm one at 3: both owners
  // are listed, and greatest reports the firm distance.
  EXPECT_EQ(found.there, (Owners{1, 2}));
  EXPECT_DOUBLE_EQ(found.distance, 2);
  EXPECT_DOUBLE_EQ(found.greatest, 3);
}
