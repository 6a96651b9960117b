#include "VyrLocationVertexOnShell.h"

#include "VyrShell.h"
#include "VyrVertexInVolume.h"

VyrLocationVertexOnShell::VyrLocationVertexOnShell(VyrGeoFactory* factory, VyrTopData* topData, const VyrBody* located,
                                                   VyrVertexInVolume* vertexDomain, const VyrBody* support,
                                                   VyrShell* shell)
    : VyrLocationTopology(factory, topData, located, vertexDomain, support, shell, 0) {}

int VyrLocationVertexOnShell::RunOperator() {
  if (!StartRun()) return 0;
  result_ = FindOnShell(GetLocatedVertex());
  return result_ != nullptr;
}
