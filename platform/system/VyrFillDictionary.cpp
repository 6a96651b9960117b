/*
 * Keeps one process-wide map from component name and interface to maker functions. Entries add
 * themselves in their constructor and take themselves out in their destructor, both under the
 * mutex of the map. VyrCreateClassInstance holds that mutex only for the lookup and calls the
 * maker afterwards, so a maker may itself create further components without a deadlock.
 */
#include "VyrFillDictionary.h"

#include <map>
#include <mutex>

#include "VyrStatus.h"

namespace {
using Maker = void* (*)();

// Made by the first entry, so that it is there before main and outlives all entries.
struct Dictionary {
  std::mutex mutex;
  std::map<std::pair<std::string, GUID>, std::map<const VyrFillDictionary*, Maker>> makers;
};
Dictionary& GetDictionary() {
  static Dictionary dictionary;
  return dictionary;
}

Maker FindMaker(const char* component, const GUID& interface) {
  Dictionary& dictionary = GetDictionary();
  const std::lock_guard lock(dictionary.mutex);
  const auto found = dictionary.makers.find({component, interface});
  // Among several entries for one key the first in pointer order answers, not the latest. There is
  // at least one, since the destructor drops an inner map with its last entry.
  return found == dictionary.makers.end() ? nullptr : found->second.begin()->second;
}
}  // namespace

VyrFillDictionary::VyrFillDictionary(const char* component, const GUID& interface, void* (*maker)())
    : component_(component), interface_(interface) {
  Dictionary& dictionary = GetDictionary();
  const std::lock_guard lock(dictionary.mutex);
  dictionary.makers[{component_, interface_}][this] = maker;
}

VyrFillDictionary::~VyrFillDictionary() {
  Dictionary& dictionary = GetDictionary();
  const std::lock_guard lock(dictionary.mutex);
  const auto found = dictionary.makers.find({component_, interface_});
  found->second.erase(this);
  if (found->second.empty()) dictionary.makers.erase(found);
}

int VyrCreateClassInstance(const char* component, const GUID& interface, void** out) {
  if (!out) return E_FAIL;
  const Maker maker = component ? FindMaker(component, interface) : nullptr;
  *out = maker ? maker() : nullptr;
  return *out ? S_OK : E_NOINTERFACE;
}
