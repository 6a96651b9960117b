/*
 * Answers two questions put to the replay extension: the library's name, as a fresh C string, and
 * the operator ids, appended to the caller's list in a fixed order from the shared constants.
 * Neither method keeps state in the factory.
 */
#include "VyrQuillonLightFactory.h"

#include <cstdlib>
#include <cstring>

#include "VyrLibraryName.h"
#include "VyrOperatorIds.h"

void VyrQuillonLightFactory::GetLibraryName(char*& name) {
  name = nullptr;
  // The size counts the closing zero, 16 bytes for 15 letters. The block comes from malloc, so it
  // has to be released with free, not delete.
  char* copy = static_cast<char*>(std::malloc(sizeof kVyrLibraryName));
  if (copy) std::memcpy(copy, kVyrLibraryName, sizeof kVyrLibraryName);
  // Null when there was no memory; the caller gets no other sign of it.
  name = copy;
}

int VyrQuillonLightFactory::ListOperatorIds(VyrListValVyrString& ids) {
  // Hosts store positions in this list: the order stays.
  const VyrString* const all[] = {
      &VyrOperatorId_TopHeal,
      &VyrOperatorId_FlexibleBRep,
      &VyrOperatorId_FlexiblePlus,
      &VyrOperatorId_TopXSimplif,
      &VyrOperatorId_SketchGeodesic,
      &VyrOperatorId_TopLayDownOperator,
      &VyrOperatorId_VyrRemoveFacesInShell,
      &VyrOperatorId_ExtrapolWireToShellBoundary,
      &VyrOperatorId_TopParallel,
      &VyrOperatorId_ExtrapolOpWireOnShell,
      &VyrOperatorId_TopAssembleShell,
      &VyrOperatorId_TopNewJoinShell,
      &VyrOperatorId_TopAssembleWire,
      &VyrOperatorId_ProjectVxOnShell,
      &VyrOperatorId_ProjectVxOnWire,
      &VyrOperatorId_ProjectWireOnShell,
      &VyrOperatorId_TrimWire,
      &VyrOperatorId_TrimShell,
      &VyrOperatorId_TrimWireOnSupport,
      &VyrOperatorId_SplitWireOnSupport,
      &VyrOperatorId_SplitWire,
      &VyrOperatorId_SplitShell,
      &VyrOperatorId_TopBoundaryWire,
      &VyrOperatorId_TopBoundaryShell,
      &VyrOperatorId_IntersectWireWire,
      &VyrOperatorId_IntersectWireShell,
      &VyrOperatorId_IntersectShellShell,
      &VyrOperatorId_SolidSphere,
      &VyrOperatorId_VyrTopWire,
      &VyrOperatorId_VyrTopVertex,
      &VyrOperatorId_VyrTopSkin,
      &VyrOperatorId_VyrLocationWireOnShell,
      &VyrOperatorId_VyrTopTopOperator,
  };
  // Appended behind whatever the list already holds, so TopHeal comes first only in a list that
  // was empty.
  for (const VyrString* id : all) ids.Append(*id);
  return 0;
}
