#pragma once
#include "VyrForward.h"

// Small services around the result of an operator.

// Appends a warning when the result has edges with more than two faces.
void CreateVoBForNonManifoldWarning(VyrExtTopOperator* extension, const VyrListPtrVyrBody& cutting);
// Name in records and dumps.
void VyrBodyPutName(VyrBody* body, const char* name);
const char* VyrBodyGetName(const VyrBody* body);
// Null for null and for what is no factory object.
VyrGeometry* ToKernelObject(VyrKroVirtual* object);
