/*
 * Writes objects and everything below them to a text file, each object once, and hands out one
 * saver for each name that the environment switches on.
 */
#include "VyrCX_NKro.h"

#include <map>
#include <memory>

#include "VyrEnvironment.h"
#include "VyrFiles.h"
#include "VyrGeometry.h"
#include "VyrKroDebug.h"
#include "VyrKroOutput.h"

VyrCX_NKro* VyrCX_NKro::GetDebug(const char* name, const char*, int) {
  if (!name || !*name || !VyrKroDebugAvailable() || VyrMathDebug::_integerGetEnv(name) == 0) return nullptr;
  // The map owns the savers until the program ends, so a repeated name gets the same pointer.
  static std::map<std::string, std::unique_ptr<VyrCX_NKro>> savers;
  std::unique_ptr<VyrCX_NKro>& saver = savers[name];
  if (!saver) saver.reset(new VyrCX_NKro(name));
  return saver.get();
}

void VyrCX_NKro::Save(const VyrListPtrVyrGeometry& objects, const char* name, void*, int) {
  Write(objects, VyrMakePath(VyrGetTempDirectory(), name_ + ".txt").c_str(), name);
}

void VyrCX_NKro::Write(const VyrListPtrVyrGeometry& objects, const char* path, const char* title) {
  VyrKroOutput out(path);
  out << "---- " << title << "\n";
  std::vector<const VyrGeometry*> waiting;
  std::unordered_set<const VyrGeometry*> seen;
  const auto add = [&](const VyrListPtrVyrGeometry& list) {
    for (const VyrGeometry* object : list) {
      if (object && seen.insert(object).second) waiting.push_back(object);
    }
  };
  add(objects);
  // The list grows while it is walked, hence the index instead of an iterator. The set of seen
  // objects ends the walk even where children are shared or lead back.
  for (std::size_t i = 0; i < waiting.size(); ++i) {
    VyrKroDebug::Dump(waiting[i], out);
    VyrListPtrVyrGeometry children;
    waiting[i]->GetChildren(children);
    add(children);
  }
}
