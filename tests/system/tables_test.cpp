/*
 * Checks tables that are both hashed and ordered: items are found by key, yet keep positions
 * counted from one in the order of insertion. Small cases are spelled out, and a long run of
 * changes is compared with a plain vector. Further tests cover values kept with the keys, equality
 * defined by the caller, and pairs without order.
 */
#include <gtest/gtest.h>

#include "VyrAssocTable.h"
#include "VyrHashTable.h"
#include "VyrNewHashTable2Entries.h"

namespace {
// Only the addresses serve as keys; an item's distance from the start of the array tells which one
// it is.
int objects[20000];

std::vector<int> Indices(const VyrKroHashTable& table) {
  std::vector<int> indices;
  for (void* item : table) indices.push_back(static_cast<int>(static_cast<int*>(item) - objects));
  return indices;
}
}  // namespace

TEST(Tables, KeepTheOrderOfInsertionThroughRemovals) {
  VyrKroHashTable table;
  for (int i = 0; i < 10; ++i) EXPECT_EQ(table.Insert(&objects[i]), 1);
  EXPECT_EQ(table.Insert(&objects[3]), 0);
  // This leaves 1, 2, 3, 5, 6, 7, 8: object 5 moves up to position 4, and position 7 is the last.
  // Object 4, inserted again later, goes to the end and not to its old place.
  for (int i : {0, 4, 9}) EXPECT_EQ(table.Remove(&objects[i]), 1);
  EXPECT_EQ(table.Remove(&objects[4]), 0);
  EXPECT_EQ(table.Locate(&objects[5]), 4);
  EXPECT_EQ(table.Get(7), &objects[8]);
  EXPECT_EQ(table.Get(8), nullptr);
  table.Insert(&objects[4]);
  EXPECT_EQ(Indices(table), (std::vector<int>{1, 2, 3, 5, 6, 7, 8, 4}));

  VyrKroHashTable some;
  for (int i : {4, 2, 15}) some.Insert(&objects[i]);
  VyrKroHashTable kept(table);
  // The order is that of the table, not of the argument: 4, 2, 15 keeps 2, 4. Object 15 is in
  // neither result, as the table never held it.
  kept.KeepOnly(some);
  table.Remove(some);
  EXPECT_EQ(Indices(kept), (std::vector<int>{2, 4}));
  EXPECT_EQ(Indices(table), (std::vector<int>{1, 3, 5, 6, 7, 8}));
  // The argument is the table that shrinks, so the removal must cope with its own list changing.
  table.Remove(table);
  EXPECT_EQ(table.Size(), 0);
}

TEST(Tables, AgreeWithASetUnderManyChanges) {
  VyrKroHashTable table;
  std::vector<int> expected;
  // A fixed start gives the same changes in each run, so a failure can be repeated.
  unsigned random = 1;
  for (int step = 0; step < 20000; ++step) {
    random = random * 1664525u + 1013904223u;
    // The upper bits are used because the low bits of such a generator repeat after a short
    // period.
    const int i = static_cast<int>(random >> 16) % 300;
    const auto place = std::find(expected.begin(), expected.end(), i);
    if (random % 7 < 3) {
      EXPECT_EQ(table.Remove(&objects[i]), place != expected.end());
      if (place != expected.end()) expected.erase(place);
    } else {
      EXPECT_EQ(table.Insert(&objects[i]), place == expected.end());
      if (place == expected.end()) expected.push_back(i);
    }
    if (random % 11 == 0) {
      const auto found = std::find(expected.begin(), expected.end(), i);
      ASSERT_EQ(table.Locate(&objects[i]), found == expected.end() ? 0 : found - expected.begin() + 1);
      if (found != expected.end()) {
        ASSERT_EQ(table.Get(static_cast<int>(found - expected.begin()) + 1), &objects[i]);
      }
    }
  }
  EXPECT_EQ(Indices(table), expected);
}

// A table that is worked off from its front: no step may cost a pass over the rest.
TEST(Tables, LeaveTheirValuesInPlaceWhenReadAfterARemoval) {
  VyrHashTableWithIntAssoc table;
  for (int& object : objects) table.Insert(&object, 0);
  int* const last = std::end(objects) - 1;
  // The address of the last value is kept; no removal at the front may move it.
  const int* const value = table.Find(last);
  for (int* first = objects; first != last; ++first) {
    ASSERT_EQ(table.GetKey(1), first);
    table.Remove(first);
    // After object 0 is gone, the last of 20000 stands at 19999, which is last - first.
    ASSERT_EQ(table.Locate(last), last - first);
    ASSERT_EQ(table.Find(last), value);
  }
}

TEST(Tables, CountEqualItemsAsOneWithFunctionsOfTheirOwn) {
  const auto hash = [](const void* item) { return static_cast<unsigned>(*static_cast<const int*>(item)); };
  const auto compare = [](const void* a, const void* b) {
    return *static_cast<const int*>(a) - *static_cast<const int*>(b);
  };
  VyrHashTable<int> table(hash, compare);
  int first = 5, second = 5, third = 6;
  EXPECT_EQ(table.Insert(&first), 1);
  EXPECT_EQ(table.Insert(&second), 0);
  // The item inserted first stays in the table; an equal one is only found through it.
  EXPECT_EQ(table.Get(table.Locate(&second)), &first);
  EXPECT_EQ(table.Insert(&third), 1);
}

TEST(Tables, HoldAValueForEachKey) {
  HashTableAssocList lists;
  lists[&objects[1]].Append(&objects[7]);
  // Access alone creates the key with an empty list, while Find below creates nothing.
  lists[&objects[2]];
  lists[&objects[1]].Append(&objects[7]);
  EXPECT_EQ(lists.Size(), 2);
  EXPECT_EQ(lists.Find(&objects[1])->Size(), 2);
  EXPECT_EQ(lists.Find(&objects[3]), nullptr);

  VyrHashTableWithIntAssoc numbers;
  numbers.Insert(&objects[5], 50);
  numbers.Insert(&objects[6], 60);
  // A known key keeps its position and gets the new value.
  numbers.Insert(&objects[5], 55);
  EXPECT_EQ(numbers.Get(1), 55);
  EXPECT_EQ(numbers.Remove(&objects[5]), 1);
  EXPECT_EQ(numbers.GetKey(1), &objects[6]);
  int sum = 0;
  // The value is a reference into the table, so the increment changes what is stored: 60 becomes
  // 61.
  for (auto [key, value] : numbers) sum += ++value;
  EXPECT_EQ(sum, 61);
  EXPECT_EQ(numbers.Get(1), 61);
}

TEST(Tables, FindAPairInEitherOrder) {
  VyrNewHashTable2Entries pairs;
  EXPECT_EQ(pairs.Insert(&objects[2], &objects[1]), 1);
  EXPECT_EQ(pairs.Insert(&objects[1], &objects[2]), 0);
  EXPECT_EQ(pairs.Insert(&objects[1], &objects[1]), 1);
  EXPECT_EQ(pairs.Locate(&objects[1], &objects[2]), 1);
  void *a, *b;
  pairs.Get(1, a, b);
  // The pair comes back in the order in which it was first inserted.
  EXPECT_EQ(a, &objects[2]);
  EXPECT_EQ(b, &objects[1]);
}
