#pragma once
#include "VyrCX_NKro.h"

// Keeps the objects in a file where debugging under this name is on.
inline void SaveForDebug(const char* name, const VyrListPtrVyrGeometry& objects) {
  if (VyrCX_NKro* const saver = VyrCX_NKro::GetDebug(name)) saver->Save(objects);
}
