/*
 * Default answers of a replay factory, with no library and no ids, and the taking over of tools.
 */
#include "VyrExtKroReplay.h"

VyrExtKroReplay::VyrExtKroReplay() = default;
VyrExtKroReplay::~VyrExtKroReplay() = default;

void VyrExtKroReplay::GetLibraryName(char*& name) {
  name = nullptr;
}
int VyrExtKroReplay::ListOperatorIds(VyrRawColl<std::string>&) {
  return 0;
}

void VyrExtKroReplay::AddToolsToDelete(VyrKroVirtual* tool) {
  if (tool) tools_.emplace_back(tool);
}
