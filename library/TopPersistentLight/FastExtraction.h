#pragma once
#include "VyrForward.h"

class VyrqmoChainMaster;

// New body of the cells that the inputs (VyrExtractCellsInputData) choose: one shell of faces with the orientations
// that they have in their shells, one wire of edges that follow one another, one vertex or one volume. On demand the
// faces bound a volume instead. Throws an input error, and leaves nothing behind, when the cells cannot be that.
VyrBody* ExtractFromSeveralBodies(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                  const VyrqmoChainMaster& inputs, bool makesVolume);
