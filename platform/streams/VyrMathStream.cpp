/*
 * Keeps a record as a tree of blocks, where an entry holds a key, a value and a read mark. The
 * open blocks form a path from the root: writes append to the innermost block and reads take from
 * it, so a block must be closed before its parent is used again. Reading only marks entries, which
 * lets Restart make the whole record readable again.
 */
#include "VyrMathStream.h"

struct VyrMathStream::Block {
  struct Entry {
    std::string key;
    std::any value;  // a nested block is a std::shared_ptr<Block>
    bool isRead = false;
  };

  // The first unread entry, null at the end.
  Entry* Next() {
    while (next < entries.size() && entries[next].isRead) ++next;
    return next < entries.size() ? &entries[next] : nullptr;
  }
  // The first unread entry of this key and type, null for none.
  Entry* Find(const std::string& key, const std::type_info& type) {
    if (!isIndexed) {
      // Filled from back to front, so the earliest place is last and cheap to pop: a key at
      // entries 1 and 4 gives {4, 1}.
      for (size_t i = entries.size(); i-- > 0;) placesByKey[entries[i].key].push_back(i);
      isIndexed = true;
    }
    const auto found = placesByKey.find(key);
    if (found == placesByKey.end()) return nullptr;
    std::vector<size_t>& places = found->second;  // the earliest last
    while (!places.empty() && entries[places.back()].isRead) places.pop_back();
    // Unread entries of another type are passed over but stay listed for a later read.
    for (size_t i = places.size(); i-- > 0;) {
      Entry& entry = entries[places[i]];
      if (!entry.isRead && entry.value.type() == type) return &entry;
    }
    return nullptr;
  }
  void Restart() {
    next = 0;
    nbRead = 0;
    isIndexed = false;
    placesByKey.clear();
    for (Entry& entry : entries) {
      entry.isRead = false;
      if (auto* block = std::any_cast<std::shared_ptr<Block>>(&entry.value)) (*block)->Restart();
    }
  }

  std::vector<Entry> entries;
  short version = 0;
  size_t next = 0;
  int nbRead = 0;
  bool isIndexed = false;
  std::unordered_map<std::string, std::vector<size_t>> placesByKey;
};

VyrMathStream::VyrMathStream() : root_(std::make_shared<Block>()), open_{root_} {}
VyrMathStream::~VyrMathStream() = default;

void VyrMathStream::Write(std::any value, const char* key) {
  open_.back()->entries.push_back({key ? key : "", std::move(value)});
}

void VyrMathStream::OpenWriteStreamHeader(long& position, short& version, int) {
  auto block = std::make_shared<Block>();
  block->version = version;
  Write(block, "");
  open_.push_back(block);
  position = static_cast<long>(open_.size());
}

// Closes what was left open inside, too.
void VyrMathStream::CloseWriteStreamHeader(long position, short version) {
  // The root has depth 1, so the first block gets position 2. Closing 2 while four blocks are open
  // drops the inner two, then the block itself.
  if (position < 2 || position > static_cast<long>(open_.size())) return;
  open_.resize(position);
  open_.back()->version = version;
  open_.pop_back();
}

void VyrMathStream::OpenReadStreamHeader(long& position, short& version, int) {
  Block& outer = *open_.back();
  std::shared_ptr<Block> block;
  outer.Next();
  // Plain values ahead of the block are passed over unmarked and can still be read after it
  // closes.
  for (size_t i = outer.next; i < outer.entries.size() && !block; ++i) {
    Block::Entry& entry = outer.entries[i];
    const auto* nested = std::any_cast<std::shared_ptr<Block>>(&entry.value);
    if (!nested || entry.isRead) continue;
    entry.isRead = true;
    ++outer.nbRead;
    block = *nested;
    version = block->version;
  }
  open_.push_back(block ? block : std::make_shared<Block>());
  position = static_cast<long>(open_.size());
}

void VyrMathStream::CloseReadStreamHeader(long position, short) {
  if (position >= 2 && position <= static_cast<long>(open_.size())) open_.resize(position - 1);
}

int VyrMathStream::GetNbValuesLeft() const {
  return static_cast<int>(open_.back()->entries.size()) - open_.back()->nbRead;
}

void VyrMathStream::Restart() {
  open_ = {root_};
  root_->Restart();
}

const std::any* VyrMathStream::TakeNext(const std::type_info& type, const char* key) {
  Block& block = *open_.back();
  Block::Entry* entry = block.Next();
  // With doubles A and B unread, asking for B takes B and leaves A as the next value; an unknown
  // key takes A.
  if (entry && key && *key && entry->key != key) {
    if (Block::Entry* later = block.Find(key, type)) entry = later;
  }
  if (!entry || entry->value.type() != type) return nullptr;
  entry->isRead = true;
  ++block.nbRead;
  return &entry->value;
}
