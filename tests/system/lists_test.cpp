/*
 * Exercises a list of numbers that counts from one: access outside its range, removal, sorting
 * with bad comparisons, and growth.
 */
#include <gtest/gtest.h>

#include "VyrRawColl.h"

namespace {
std::vector<int> Values(const VyrRawCollint& list) {
  return {list.begin(), list.end()};
}
}  // namespace

TEST(Lists, CountFromOneAndReadNothingOutside) {
  VyrRawCollint list{5, 6, 7};
  EXPECT_EQ(list[1], 5);
  EXPECT_EQ(list[0], 0);
  list[4] = 9;
  EXPECT_EQ(list[4], 0);
  EXPECT_EQ(list.Size(), 3);
  list.Append(list);
  // The search starts at position 2, so it passes over the 5 at position 1 and finds the one at 4.
  EXPECT_EQ(list.Locate(5, 2), 4);
  list.Insert(7, 1);
  EXPECT_EQ(Values(list), (std::vector<int>{5, 6, 7, 5, 6, 7, 1}));
  EXPECT_EQ(list.RemoveDuplicates(), 3);
  EXPECT_EQ(list.Remove(VyrRawCollint{6, 1, 8}), 2);
  EXPECT_EQ(Values(list), (std::vector<int>{5, 7}));
}

TEST(Lists, SortSurvivesComparisonsThatContradictThemselvesOrThrow) {
  VyrRawCollint list;
  // 37 and 100 have no common factor, so these are the numbers 0 to 99, each once.
  for (int i = 0; i < 100; ++i) list.Append(i * 37 % 100);
  list.QuickSort([](int, int) { return -1; });
  // The order after such a comparison is open, so it is recorded here; the sort that throws must
  // leave just this order behind.
  VyrRawCollint all(list);
  EXPECT_EQ(all.RemoveDuplicates(), 0);
  EXPECT_ANY_THROW(list.QuickSort([](int a, int b) { return a == 50 ? throw 1 : a - b; }));
  EXPECT_EQ(Values(list), Values(all));
  list.QuickSort([](int a, int b) { return a / 10 - b / 10; });
  EXPECT_EQ(list[1] / 10, 0);
  EXPECT_EQ(list[100] / 10, 9);
}

// Each short list that is appended must not make the long one move.
TEST(Lists, StayQuickWhenTheyGrowByShortLists) {
  VyrRawCollint list;
  int moves = 0;
  for (int i = 0; i < 1000; ++i) {
    const int* const before = &list[1];
    list.Append(VyrRawCollint{i, i});
    moves += &list[1] != before;
  }
  // Growing by a factor needs few moves: doubling reaches 2000 items in about eleven.
  EXPECT_LT(moves, 30);
}
