#pragma once
#include "VyrForward.h"

class VyrHybAssemble;
class VyrTopData;

// Makers of the join. The caller owns the operator, sets its options, runs it and takes the result.

// Joins shells or wires; the largest dimension among the bodies' domains decides. Null when a body in the list is null.
VyrHybAssemble* VyrCreateTopAssemble(VyrGeoFactory* factory, VyrTopData* topData, VyrListPtrVyrBody* bodies);
// The same, but bodies of different dimensions are refused.
VyrHybAssemble* VyrCreateNewTopAssemble(VyrGeoFactory* factory, VyrTopData* topData, VyrListPtrVyrBody* bodies);
// Joins shells and reports every cell.
VyrHybAssemble* VyrCreateNewTopAssembleForCVM(VyrGeoFactory* factory, VyrTopData* topData, VyrListPtrVyrBody* bodies);
// Joins, and drops edges within the tolerance. Faces that continue each other are merged with SetSimplifyMode(1).
VyrHybAssemble* VyrCreateTopAssembleForRegularize(VyrGeoFactory* factory, VyrTopData* topData,
                                                  VyrListPtrVyrBody* bodies);
