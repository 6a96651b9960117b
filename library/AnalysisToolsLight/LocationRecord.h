#pragma once
#include "VyrForward.h"
#include "VyrRecordWriter.h"

// The own block of a location's record. Every value is told on the platform's output, too.
class LocationRecordWriter {
public:
  explicit LocationRecordWriter(VyrKroStream& stream);

  void WriteShort(short value, const char* key);
  // By its tag, 0 for null.
  void WriteTag(const VyrGeometry* object, const char* key);

private:
  VyrKroStream& stream_;
  VyrRecordWriter record_;
};
