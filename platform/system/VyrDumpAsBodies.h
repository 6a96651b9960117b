#pragma once
#include "VyrForward.h"
#include "VyrString.h"

// Takes the cells that a dump shows. Whoever calls a dump brings his own.
class VyrDumpAsBodies {
public:
  virtual ~VyrDumpAsBodies() = default;
  virtual void Save(const VyrListPtrVyrCell& cells, const VyrUnicodeString& name) = 0;
};
