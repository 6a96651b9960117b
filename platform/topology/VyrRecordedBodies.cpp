// Bodies by value in records.
#include "VyrBody.h"
#include "VyrKroStream.h"
#include "VyrRecordCopies.h"

void VyrKroStream::WriteGeometry(const VyrListPtrVyrBody& bodies, const char* key) {
  VyrListPtrVyrGeometry objects;
  for (VyrBody* body : bodies) objects.Append(body);
  VyrWriteCopies(*this, objects, key);
}

bool VyrKroStream::ReadGeometry(int count, VyrListPtrVyrBody& bodies, const char* key) {
  VyrListPtrVyrGeometry objects;
  // On failure the caller's list stays as it was.
  if (!VyrReadCopies(*this, count, objects, key)) return false;
  for (VyrGeometry* object : objects) {
    // An object of another kind leaves a null in its place, so that the later bodies keep their
    // positions.
    bodies.Append(object && object->IsATypeOf(VyrBody::kTypeId) ? static_cast<VyrBody*>(object) : nullptr);
  }
  return true;
}
