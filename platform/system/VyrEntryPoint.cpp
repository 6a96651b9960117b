/*
 * Keeps one process-wide multimap from names to functions, guarded by a mutex. Constructing an
 * entry inserts a record, destroying it takes the record out, and a search narrows by name, then
 * by type and, if given, by library.
 */
#include "VyrEntryPoint.h"

#include <map>
#include <mutex>

namespace {
struct Entry {
  const VyrEntryPoint* owner;
  std::string library, name;
  std::type_index type;
  void (*function)();
};

// Made by the first entry, so that it is there before main and outlives all entries.
struct Registry {
  std::mutex mutex;
  std::multimap<std::string, Entry> entries;  // by name
};
Registry& GetRegistry() {
  static Registry registry;
  return registry;
}
}  // namespace

VyrEntryPoint::VyrEntryPoint(const char* library, const char* name, std::type_index type, void (*function)()) {
  Registry& registry = GetRegistry();
  const std::lock_guard lock(registry.mutex);
  registry.entries.insert({name, Entry{this, library ? library : "", name, type, function}});
}

VyrEntryPoint::~VyrEntryPoint() {
  Registry& registry = GetRegistry();
  const std::lock_guard lock(registry.mutex);
  // Goes by owner, not by name: another object may offer the same name, and its record must stay.
  std::erase_if(registry.entries, [this](const auto& item) { return item.second.owner == this; });
}

void (*VyrEntryPoint::Find(const char* library, const char* name, std::type_index type))() {
  if (!name) return nullptr;
  Registry& registry = GetRegistry();
  const std::lock_guard lock(registry.mutex);
  const auto [first, last] = registry.entries.equal_range(name);
  for (auto item = first; item != last; ++item) {
    const Entry& entry = item->second;
    // The pointer was cast to a common type when stored, so only an exact match of type makes the
    // cast back valid. Among several matches the one inserted first wins.
    if (entry.type == type && (!library || entry.library == library)) return entry.function;
  }
  return nullptr;
}
