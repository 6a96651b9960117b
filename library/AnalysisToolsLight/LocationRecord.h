#pragma once
#include "VyrForward.h"

// The own block of a location's record, version 1. Every value is told on the platform's output, too.
class LocationRecordWriter {
public:
  explicit LocationRecordWriter(VyrKroStream& stream);
  ~LocationRecordWriter();
  LocationRecordWriter(const LocationRecordWriter&) = delete;
  LocationRecordWriter& operator=(const LocationRecordWriter&) = delete;

  void WriteShort(short value, const char* key);
  // By its tag, 0 for null.
  void WriteTag(const VyrGeometry* object, const char* key);

private:
  VyrKroStream& stream_;
  long position_ = 0;
  short version_ = 1;
};
