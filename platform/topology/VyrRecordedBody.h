#pragma once
#include "VyrForward.h"

struct VyrOperatorRecord;

// What the record hooks of operators and extensions have in common.

// Declared bodies: kind 33 in the first list, 32 in the second.
void VyrReadInputBodies(const VyrOperatorRecord& record, VyrListPtrVyrBody& first, VyrListPtrVyrBody& second);

// A result body by value; null is allowed.
void VyrWriteResultBody(VyrKroStream& stream, VyrBody* body);
// The check journal that comes back knows the recorded body and its factory; the caller deletes it.
VyrTopCheckJournal* VyrReadResultBody(VyrKroStream& stream, VyrTopOperator* op);
// The same topology in the same place, or no body on either side. Findings go to the output.
bool VyrAreSameBodies(const VyrBody* known, const VyrBody* body, double tolerance, VyrKroOutput& out);
bool VyrIsRecordedBody(VyrTopCheckJournal* recorded, VyrBody* body, VyrKroOutput& out);

// 0 when every cell is sound, 2 when one is not.
int VyrCheckBody(VyrGeometry* object, VyrKroOutput& out);
