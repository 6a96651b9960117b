/*
 * Finds a class name by walking from a record up through its bases, comparing text, not addresses.
 */
#include "VyrKroVirtualMetaClass.h"

#include <cstring>

bool VyrKroVirtualMetaClass::IsAKindOf(const char* name) const {
  if (!name) return false;
  for (const VyrKroVirtualMetaClass* record = this; record; record = record->parent_) {
    if (std::strcmp(record->name_, name) == 0) return true;
  }
  return false;
}
