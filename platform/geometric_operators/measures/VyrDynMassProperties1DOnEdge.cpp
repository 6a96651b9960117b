/*
 * Looks up the creating function by name at run time and passes on its result, or null if the
 * lookup fails.
 */
#include "VyrDynMassProperties1DOnEdge.h"

#include "VyrEntryPoint.h"

VyrDynMassProperties1DOnEdge* VyrDynCreateMassProperties1DOnEdge(VyrTopData* data, VyrEdge* edge) {
  using Creator = VyrDynMassProperties1DOnEdge*(VyrTopData*, VyrEdge*);
  Creator* const create = VyrGetFunctionAddress<Creator>(nullptr, "CreateMassProperties1DOnEdge");
  return create ? create(data, edge) : nullptr;
}
