#pragma once
#include "VyrExtKroReplay.h"
#include "VyrString.h"

// The library's replay extension: names the library and the operators whose records it can replay. An operator that can
// be recorded answers with a new one each time it is asked.
class VyrQuillonLightFactory : public VyrExtKroReplay {
public:
  VYR_META_CLASS(VyrQuillonLightFactory, VyrExtKroReplay)
  void GetLibraryName(char*& name) override;
  int ListOperatorIds(VyrListValVyrString& ids) override;
};
