/*
 * Moves, copies and edits lists of shared pointers and compares them with a plain vector. The use
 * counts of the pointers show whether an item was leaked or released too often.
 */
#include <gtest/gtest.h>

#include <memory>
#include <vector>

#include "VyrFewList.h"

namespace {
using Item = std::shared_ptr<int>;
using List = VyrFewList<Item, 2>;

std::vector<int> Read(const List& list) {
  std::vector<int> values;
  for (const Item& item : list) values.push_back(*item);
  return values;
}
}  // namespace

// Each length stands once in the list itself and once outside, and is moved, copied and edited there.
TEST(FewList, HoldsEachItemOnceWhereverItStands) {
  for (int count : {0, 1, 2, 3, 9}) {
    std::vector<Item> items;
    std::vector<int> all;
    for (int i = 0; i < count; ++i) items.push_back(std::make_shared<int>(i));
    for (int i = 0; i < count; ++i) all.push_back(i);
    List list(items.begin(), items.end());
    // The target already holds one item or three, so the move has to replace contents on either
    // side of the room for two.
    for (const List& other : {List{Item()}, List{Item(), Item(), Item()}}) {
      List target = other;
      target = std::move(list);
      EXPECT_TRUE(list.empty());
      list = target;
      EXPECT_EQ(Read(target), all);
      EXPECT_TRUE(list == target);
    }
    // One owner is the vector, the other the list; the targets are gone by now.
    for (const Item& item : items) EXPECT_EQ(item.use_count(), 2);

    list.insert(count / 2, std::make_shared<int>(100));
    all.insert(all.begin() + count / 2, 100);
    EXPECT_EQ(Read(list), all);
    // For count 3 the list is 0, 100, 1, 2 in some order, and three even items go: 1 + 4 / 2.
    EXPECT_EQ(list.EraseIf([](const Item& item) { return *item % 2 == 0; }), 1 + (count + 1) / 2);
    std::erase_if(all, [](int value) { return value % 2 == 0; });
    EXPECT_EQ(Read(list), all);
    for (const Item& item : items) EXPECT_EQ(item.use_count(), *item % 2 == 0 ? 1 : 2);
  }
}
