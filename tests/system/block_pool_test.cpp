#include <gtest/gtest.h>

#include "VyrBlockPool.h"
#include "VyrSpareMemory.h"

namespace {
struct Block {
  VYR_IN_BLOCK_POOL()
  explicit Block(int number) : first(number), last(number) {}

  int first;
  char between[496] = {};
  int last;
};
}  // namespace

// Of the large model some blocks stay, so that the memory goes back in pieces of all sizes.
TEST(BlockPool, WhatALargeModelLeavesServesTheNextOneBesideWhatStays) {
  constexpr int kCount = 180000, kStaying = 20000;
  std::vector<std::unique_ptr<Block>> blocks(kCount);
  for (int model = 0; model < 3; ++model) {
    for (int i = 0; i < kCount; ++i) {
      if (!blocks[i]) blocks[i] = std::make_unique<Block>(i);
    }
    for (int i = 0; i < kCount; ++i) ASSERT_TRUE(blocks[i]->first == i && blocks[i]->last == i) << model << ", " << i;
    for (int i = 0; i < kCount; ++i) {
      if (i % kStaying != model) blocks[i].reset();
    }
    VyrReturnSpareMemory();
  }
}
