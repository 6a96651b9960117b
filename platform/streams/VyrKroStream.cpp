#include "VyrKroStream.h"

// What names geometry is defined in the geometry area, what names bodies in the topology area. The
// destructor stands with the operators, one of which may be about to write here.

VyrKroStream::VyrKroStream() = default;

void VyrKroStream::Rewind(VyrKroReplayContext* context) {
  context_ = context;
  Restart();
}

void VyrKroStream::OpenFactoryForWrite(VyrGeoFactory*, int) {}
void VyrKroStream::CloseFactoryForWrite(VyrGeoFactory*, int) {}
void VyrKroStream::OpenFactoryForRead(VyrGeoFactory*, int) {}
void VyrKroStream::CloseFactoryForRead(VyrGeoFactory*, int) {}
