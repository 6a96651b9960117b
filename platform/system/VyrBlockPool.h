#pragma once
#include <cstddef>
#include <cstdint>

// Memory for small objects that come and go by the hundred thousand. Blocks of one size stand side by side in the order
// in which they were asked for, and a chunk that has become empty starts afresh. So a walk over a model in its order of
// creation reads memory in order too, whatever was made and removed before. Serves one thread at a time, like the
// geometry that lives in it.
class VyrBlockPool {
public:
  // Sizes of blocks are multiples of it.
  static constexpr std::size_t kGrain = 8;

  static void* Allocate(std::size_t size);
  // With the size that was asked for.
  static void Free(void* block, std::size_t size) noexcept;

  // For walks in order of creation that read one member of each object of a class, which is too thin a trail for the
  // processor to foresee: fetches that member of a later block. Only a hint, harmless where no such block stands.
  template <class Class, class Member>
  static void ReadAhead(const Member& member) {
    constexpr std::size_t kBlocksAhead = 8, kBlockSize = (sizeof(Class) + kGrain - 1) / kGrain * kGrain;
    const std::uintptr_t later = reinterpret_cast<std::uintptr_t>(&member) + kBlocksAhead * kBlockSize;
    __builtin_prefetch(reinterpret_cast<const void*>(later));
    __builtin_prefetch(reinterpret_cast<const void*>(later + sizeof(Member)));  // it may lie across two lines
  }
};

// For the containers inside such objects.
template <class T>
struct VyrBlockAllocator {
  using value_type = T;
  VyrBlockAllocator() = default;
  template <class U>
  VyrBlockAllocator(const VyrBlockAllocator<U>&) {}
  T* allocate(std::size_t count) {
    static_assert(alignof(T) <= VyrBlockPool::kGrain);
    return static_cast<T*>(VyrBlockPool::Allocate(count * sizeof(T)));
  }
  void deallocate(T* items, std::size_t count) noexcept { VyrBlockPool::Free(items, count * sizeof(T)); }
  template <class U>
  bool operator==(const VyrBlockAllocator<U>&) const {
    return true;
  }
};

// In the public section of a class: its objects, and those of derived classes, live in the pool.
#define VYR_IN_BLOCK_POOL()                                             \
  static void* operator new(std::size_t size) {                         \
    return VyrBlockPool::Allocate(size);                                \
  }                                                                     \
  static void operator delete(void* block, std::size_t size) noexcept { \
    VyrBlockPool::Free(block, size);                                    \
  }
