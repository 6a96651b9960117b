#include "VyrInputKeeper.h"

#include <map>

namespace {
struct Entry {
  std::function<VyrInputKeeper::Objects()> find;
  VyrInputKeeper::Objects kept;
};

// Never destroyed: operators may be global objects. The order does not count.
std::map<const void*, Entry>& GetEntries() {
  static auto* const entries = new std::map<const void*, Entry>;
  return *entries;
}
}  // namespace

void VyrInputKeeper::Enter(const void* op, std::function<Objects()> find) {
  GetEntries()[op] = {std::move(find), {}};
}

void VyrInputKeeper::Leave(const void* op) noexcept {
  GetEntries().erase(op);
}

std::size_t VyrInputKeeper::CountOperators() {
  return GetEntries().size();
}

void VyrInputKeeper::AskAll() {
  for (auto& [op, entry] : GetEntries()) {
    Objects now = entry.find();  // before the former ones go: the operator may still name them
    entry.kept.swap(now);
  }
}
