#pragma once
#include "VyrForward.h"

// Objects by value in a record: copies in the record's own factory. Nulls keep their places. Readers remove what they
// get, and a record is read more than once: so each reading gives copies of its own.
void VyrWriteCopies(VyrKroStream& stream, const VyrListPtrVyrGeometry& objects, const char* key);
// Appends at most `count` entries, which may be any number. False, and nothing appended, without such an entry.
bool VyrReadCopies(VyrKroStream& stream, int count, VyrListPtrVyrGeometry& objects, const char* key);
