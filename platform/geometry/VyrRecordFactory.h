#pragma once
#include "VyrForward.h"

// Copies objects into the record's own factory, which is made for the first ones. Nulls keep their places.
VyrListPtrVyrGeometry VyrCopyIntoRecord(VyrKroStream& stream, const VyrListPtrVyrGeometry& objects);
