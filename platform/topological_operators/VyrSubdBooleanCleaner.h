#pragma once
#include "VyrForward.h"

// Ends all that a cut has left on the bodies; their cells stay as they are.
void VyrSubdBooleanCleaner(const VyrListPtrVyrBody& bodies, VyrTopOperator* owner, VyrTopData* data = nullptr);
// Always throws the input error for a face that is not in the support.
[[noreturn]] void VyrComputeAndThrowErrorForCoveredFaces(VyrGeoFactory* factory,
                                                         VyrSoftwareConfiguration* configuration, VyrFace* face);
// Prepares the optional check of a trim; nothing when that is off.
void CreateVoBForBooleanOperator(VyrExtTopOperator* extension, VyrTopBooleanOperator* tool, int);
