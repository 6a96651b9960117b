/*
 * Keeps option values for a parallel operation and works out the mapping laws of a wire. The
 * setters write to options_, which the object holds. GetMappings uses none of that state: it
 * builds a temporary law over the wire's edges and takes the mappings out of it.
 */
#include "VyrTopParallelFreeze.h"

#include <cstdlib>

#include "VyrAs.h"
#include "VyrAtLeastResolution.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrSimplifyParallelTool.h"
#include "VyrVariableParallelLaw.h"
#include "VyrWire.h"

VyrTopParallelFreeze::VyrTopParallelFreeze(VyrGeoFactory* factory, VyrTopData* topData)
    : VyrTopParallel(factory, topData) {}

VyrTopParallelFreeze::~VyrTopParallelFreeze() = default;

void VyrTopParallelFreeze::SetExtrapolationMode(short mode) {
  options_.extrapolationMode = mode;
  // A nonzero mode also sets the direction to 2; going back to 0 leaves the direction as it is.
  if (mode) SetExtrapolationDirection(2);
}

int VyrTopParallelFreeze::SetSimplifyTool(VyrSimplifyParallelTool* tool) {
  if (!tool) VyrKronull();
  return 0;
}

void VyrTopParallelFreeze::SetLayDownTolerance(double tolerance) {
  // The lower bound comes from the factory, so without one the old tolerance stays.
  if (VyrIsMissing({GetFactory()})) return;
  options_.layDownTolerance = VyrAtLeastResolution(*GetFactory(), tolerance);
}

// The array comes from malloc, so the caller must release it with free. A missing or empty wire
// gives count 0 and a null array.
void VyrTopParallelFreeze::GetMappings(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire, int& count,
                                       VyrLaw**& laws) {
  count = 0;
  laws = nullptr;
  const auto* const domain = wire ? VyrAs<VyrWire>(wire->GetDomain(1)) : nullptr;
  if (!domain || !domain->GetNbCells() || VyrIsMissing({factory})) return;
  VyrListPtrVyrEdge edges;
  std::vector<int> orientations;
  for (int i = 1; i <= domain->GetNbCells(); ++i) {
    short orientation = 1;
    edges.Append(static_cast<VyrEdge*>(domain->GetCell(i, &orientation)));
    orientations.push_back(orientation);
  }
  VyrSoftwareConfiguration* const configuration = topData ? topData->GetSoftwareConfiguration() : nullptr;
  // Only the mappings are wanted: the law itself is 1 from end to end.
  const int ends[2] = {0, edges.Size() - 1}, types[2] = {0, 0};
  // Edges are counted from 0 here, unlike the cells above: for three edges the law runs from place
  // 0 on edge 0 to place 1 on edge 2.
  const double places[2] = {0, 1}, values[2] = {1, 1}, derivatives[2] = {0, 0};
  VyrVariableParallelLaw law(factory, configuration, edges.Size(), edges, orientations.data(), domain->IsClosed(), 2,
                             ends, places, values, types, derivatives,
                             VyrIsAtLevel(configuration, VyrKroVersionLevel_Parallel_MappingLaw));
  // The local law dies on return, while its mapping laws go to the caller and must outlive it.
  law.DontDeleteMappingLaw();
  count = edges.Size();
  laws = static_cast<VyrLaw**>(std::malloc(count * sizeof(VyrLaw*)));
  for (int i = 0; i < count; ++i) laws[i] = law.GetOneMappingLaw(i);
}
