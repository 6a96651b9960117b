#include "VyrBlockPool.h"

#include <sys/mman.h>

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <new>
#include <utility>

#include "VyrSpareMemory.h"

#ifdef __SANITIZE_ADDRESS__
void* VyrBlockPool::Allocate(std::size_t size) {
  return ::operator new(size);
}
void VyrBlockPool::Free(void* block, std::size_t) noexcept {
  ::operator delete(block);
}
void VyrReturnSpareMemory() {}
#else

namespace {
constexpr std::size_t kChunkSize = 1 << 16, kLargestBlock = 512;

// Stands at an address divisible by its size, so every block finds its chunk.
struct Chunk {
  static constexpr std::size_t kHeader = 64;

  explicit Chunk(std::size_t size) : blockSize(size), untouched(kHeader) {}
  bool IsFull() const { return !freed && untouched + blockSize > kChunkSize; }
  void* Take() {
    ++used;
    if (freed) {
      void* const block = std::exchange(freed, *static_cast<void**>(freed));
      __builtin_prefetch(freed);  // the next one lies anywhere
      return block;
    }
    return reinterpret_cast<char*>(this) + std::exchange(untouched, untouched + blockSize);
  }
  void PutBack(void* block) {
    --used;
    *static_cast<void**>(block) = std::exchange(freed, block);
  }
  static Chunk* Of(void* block) {
    return reinterpret_cast<Chunk*>(reinterpret_cast<std::uintptr_t>(block) & ~(kChunkSize - 1));
  }

  std::size_t blockSize;
  std::size_t untouched;  // offset of the first block that was never taken
  void* freed = nullptr;  // chain of the blocks put back
  int used = 0;
  Chunk *before = nullptr, *after = nullptr;
};
static_assert(sizeof(Chunk) <= Chunk::kHeader);

// Chunks with room. The first one serves, so the others have time to become empty.
struct ChunkList {
  void Append(Chunk* chunk) {
    chunk->before = last;
    chunk->after = nullptr;
    (last ? last->after : first) = chunk;
    last = chunk;
  }
  void Remove(Chunk* chunk) {
    (chunk->before ? chunk->before->after : first) = chunk->after;
    (chunk->after ? chunk->after->before : last) = chunk->before;
  }

  Chunk *first = nullptr, *last = nullptr;
};

// Chunks are cut from regions of the size of the system's large pages, which cost one fault each. Where the system has
// none at hand, as in a virtual machine that must first get them itself, a large page costs several times as much as
// the small ones in its place: then only every so many regions try again.
struct Region {
  static constexpr std::size_t kSize = 1 << 21;
  static constexpr std::chrono::microseconds kDear{600};
  static constexpr int kSmallAfterDear = 63;

  void* TakeChunk() {
    if (next == end) {
      next = countSpare > 0 ? spare[--countSpare] : Map();
      end = next + kSize;
    }
    return std::exchange(next, next + kChunkSize);
  }
  char* Map() {
    void* const memory = mmap(nullptr, 2 * kSize, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (memory == MAP_FAILED) throw std::bad_alloc();
    char* const low = static_cast<char*>(memory);
    const std::size_t before = -reinterpret_cast<std::uintptr_t>(low) & (kSize - 1);
    if (before > 0) munmap(low, before);
    munmap(low + before + kSize, kSize - before);
    char* const start = low + before;
    if (countSmall > 0) {
      --countSmall;
      return start;
    }
    madvise(start, kSize, MADV_HUGEPAGE);
    const auto begin = std::chrono::steady_clock::now();
    *static_cast<volatile char*>(start) = 0;
    if (std::chrono::steady_clock::now() - begin > kDear) countSmall = kSmallAfterDear;
    return start;
  }
  // The system takes the pages when it runs short of memory. Until then using them again costs nothing, while a new
  // large page can cost as much as making all that fits in it.
  bool Offer(char* region) {
    if (countSpare == kMostSpare || madvise(region, kSize, MADV_FREE) != 0) return false;
    spare[countSpare++] = region;
    return true;
  }

  static constexpr int kMostSpare = 512;
  char *next = nullptr, *end = nullptr;
  int countSmall = 0;  // regions that take small pages
  char* spare[kMostSpare] = {};
  int countSpare = 0;
};

// Without constructor and destructor: global objects may use it before and after all others.
constinit ChunkList withRoom[kLargestBlock / VyrBlockPool::kGrain + 1];
constinit ChunkList empty;
constinit Region region;
constinit int countInUse = 0, countEmpty = 0;

Chunk* MakeChunk(std::size_t blockSize) {
  void* memory = empty.last;
  if (memory) {
    empty.Remove(empty.last);
    --countEmpty;
  } else {
    memory = region.TakeChunk();
  }
  ++countInUse;
  return new (memory) Chunk(blockSize);
}

void Unmap(char* start, char* end) {
  // The system counts the holes in a process and may refuse one more: then it gets the pages alone.
  if (start < end && munmap(start, end - start) != 0) madvise(start, end - start, MADV_DONTNEED);
}

// Whole regions stay in the process as spare ones.
void GiveBack(char* start, char* end) {
  char* whole = start + (-reinterpret_cast<std::uintptr_t>(start) & (Region::kSize - 1));
  for (; whole + Region::kSize <= end; whole += Region::kSize) {
    if (!region.Offer(whole)) continue;
    Unmap(start, whole);
    start = whole + Region::kSize;
  }
  Unmap(start, end);
}

// Each call to the system is dear, and chunks side by side go back in one.
void GiveBackOldest(int count) {
  constexpr int kAtOnce = 1 << 14;
  static Chunk* chunks[kAtOnce];
  while (count > 0) {
    const int some = std::min(count, kAtOnce);
    for (int i = 0; i < some; ++i) {
      chunks[i] = empty.first;
      empty.Remove(chunks[i]);
    }
    count -= some;
    countEmpty -= some;
    std::sort(chunks, chunks + some);
    for (int i = 0, next = 0; i < some; i = next) {
      char* const start = reinterpret_cast<char*>(chunks[i]);
      const auto isBeside = [&] { return reinterpret_cast<char*>(chunks[next]) == start + (next - i) * kChunkSize; };
      while (next < some && (next == i || isBeside())) ++next;
      GiveBack(start, start + (next - i) * kChunkSize);
    }
  }
}

// A host may unload the library and go on. Global objects may still free their blocks afterwards.
[[gnu::destructor]] void GiveBackAll() {
  GiveBackOldest(countEmpty);
  while (region.countSpare > 0) {
    char* const spare = region.spare[--region.countSpare];
    Unmap(spare, spare + Region::kSize);
  }
  Unmap(region.next, region.end);
  region.next = region.end = nullptr;
}

// Operators make and remove much by turns, so that a wide margin saves asking the system for the same pages each time.
void Retire(Chunk* chunk) {
  constexpr int kMargin = 4096;
  --countInUse;
  empty.Append(chunk);
  ++countEmpty;
  if (countEmpty > countInUse + 2 * kMargin) GiveBackOldest(kMargin);
}
}  // namespace

namespace {
// What few requests need stands apart, so that the others save no registers.
[[gnu::noinline]] void* TakeFromNewChunk(std::size_t grains) {
  Chunk* const chunk = MakeChunk(grains * VyrBlockPool::kGrain);
  withRoom[grains].Append(chunk);
  return chunk->Take();
}
[[gnu::noinline]] void* CloseBehind(void* block) {
  Chunk* const chunk = Chunk::Of(block);
  withRoom[chunk->blockSize / VyrBlockPool::kGrain].Remove(chunk);
  return block;
}
}  // namespace

void* VyrBlockPool::Allocate(std::size_t size) {
  if (size > kLargestBlock) return ::operator new(size);
  const std::size_t grains = size == 0 ? 1 : (size + kGrain - 1) / kGrain;
  Chunk* const chunk = withRoom[grains].first;
  if (!chunk) return TakeFromNewChunk(grains);
  void* const block = chunk->Take();
  return chunk->IsFull() ? CloseBehind(block) : block;
}

void VyrBlockPool::Free(void* block, std::size_t size) noexcept {
  if (!block) return;
  if (size > kLargestBlock) return ::operator delete(block);
  Chunk* const chunk = Chunk::Of(block);
  ChunkList& chunks = withRoom[chunk->blockSize / kGrain];
  if (chunk->IsFull()) chunks.Append(chunk);
  chunk->PutBack(block);
  if (chunk->used > 0) return;
  chunks.Remove(chunk);
  Retire(chunk);
}

// As much stays at hand as is in use. Up to 64 MB more are not worth the calls.
void VyrReturnSpareMemory() {
  constexpr int kSmall = 1024;
  if (countEmpty - countInUse > kSmall) GiveBackOldest(countEmpty - countInUse);
}
#endif
