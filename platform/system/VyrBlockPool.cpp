#include "VyrBlockPool.h"

#include <sys/mman.h>

#include <cstdint>
#include <cstdlib>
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
// The system's allocator keeps a few bytes of its own beside each chunk: with these left out, chunks stand side by
// side.
constexpr std::size_t kUsable = kChunkSize - 128;

// Stands at an address divisible by its size, so every block finds its chunk.
struct Chunk {
  static constexpr std::size_t kHeader = 64;

  explicit Chunk(std::size_t size) : blockSize(size), untouched(kHeader) {}
  bool IsFull() const { return !freed && untouched + blockSize > kUsable; }
  void* Take() {
    ++used;
    if (freed) return std::exchange(freed, *static_cast<void**>(freed));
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

// Without constructor and destructor: global objects may use it before and after all others.
constinit ChunkList withRoom[kLargestBlock / VyrBlockPool::kGrain + 1];
constinit ChunkList empty;
constinit int countInUse = 0, countEmpty = 0;

Chunk* MakeChunk(std::size_t blockSize) {
  void* memory = empty.last;
  if (memory) {
    empty.Remove(empty.last);
    --countEmpty;
  } else if (posix_memalign(&memory, kChunkSize, kUsable) != 0) {
    throw std::bad_alloc();
  }
  ++countInUse;
  return new (memory) Chunk(blockSize);
}

// As many stay at hand as are in use, and some more.
void FreeEmpty(int more) {
  while (countEmpty > countInUse + more) {
    Chunk* const oldest = empty.first;
    empty.Remove(oldest);
    --countEmpty;
    // The allocator may keep the addresses; the pages between its own notes at both ends go back to the system.
    constexpr std::size_t kPage = 4096;
    madvise(reinterpret_cast<char*>(oldest) + kPage, kChunkSize - 2 * kPage, MADV_DONTNEED);
    std::free(oldest);
  }
}

// Operators make and remove much by turns, so that a wide margin saves asking the system for the same pages each time.
void Retire(Chunk* chunk) {
  constexpr int kMargin = 4096;
  --countInUse;
  empty.Append(chunk);
  ++countEmpty;
  FreeEmpty(kMargin);
}
}  // namespace

void* VyrBlockPool::Allocate(std::size_t size) {
  if (size > kLargestBlock) return ::operator new(size);
  const std::size_t grains = size == 0 ? 1 : (size + kGrain - 1) / kGrain;
  ChunkList& chunks = withRoom[grains];
  if (!chunks.first) chunks.Append(MakeChunk(grains * kGrain));
  Chunk* const chunk = chunks.first;
  void* const block = chunk->Take();
  if (chunk->IsFull()) chunks.Remove(chunk);
  return block;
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

void VyrReturnSpareMemory() {
  constexpr int kAlwaysAtHand = 64;
  FreeEmpty(kAlwaysAtHand);
}
#endif
