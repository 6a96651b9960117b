#pragma once
#include "VyrForward.h"
#include "VyrMathStream.h"

// The record of one operator: its inputs, or its output. Linked objects are kept by reference: reading gives their
// twins in the factory of the replay. Embedded ones are copies in a factory of the record's own, and whoever reads them
// clones them.
class VyrKroStream : public VyrMathStream {
public:
  VyrKroStream();
  ~VyrKroStream() override;

  // Back to the first value for reading; a context turns the reading into a replay.
  void Rewind(VyrKroReplayContext* context = nullptr);
  // Null when no replay is under way.
  VyrKroReplayContext* GetReplayContext() const { return context_; }

  // Stand around linked objects. Only links are kept: the factory's content stays out of the record.
  void OpenFactoryForWrite(VyrGeoFactory* factory, int linksOnly = 1);
  void CloseFactoryForWrite(VyrGeoFactory* factory, int linksOnly = 1);
  void OpenFactoryForRead(VyrGeoFactory* factory, int linksOnly = 1);
  void CloseFactoryForRead(VyrGeoFactory* factory, int linksOnly = 1);

  // One reference, null allowed. Callers test the kind of what they get.
  void WriteObject(VyrGeometry* object, const char* key = "");
  bool ReadObject(VyrGeometry*& object, const char* key = "");
  // A missing twin is a null entry.
  void WriteLinkedObjects(const VyrListPtrVyrGeometry& objects, const char* key = "");
  bool ReadLinkedObjects(VyrListPtrVyrGeometry& objects, const char* key = "");

  // Geometry by value.
  void WriteGeometryW8(VyrGeometry** objects, int count, const char* key = "");
  bool ReadGeometryW8(VyrGeometry** objects, int count, const char* key = "");
  // Whole bodies by value, in order. No more are read than were written; what is no body comes as null.
  void WriteGeometry(const VyrListPtrVyrBody& bodies, const char* key = "");
  bool ReadGeometry(int count, VyrListPtrVyrBody& bodies, const char* key = "");

  // Numbers, made again on the curve or the surface that the reader gives.
  void WriteCrvParam(const VyrCrvParam& parameter, const char* key = "");
  bool ReadCrvParam(VyrCrvParam& parameter, VyrCurve* curve, const char* key = "");
  void WriteSurParam(const VyrSurParam& parameter, const char* key = "");
  bool ReadSurParam(VyrSurParam& parameter, VyrSurface* surface, const char* key = "");
  void WriteCrvLimits(const VyrCrvLimits& limits, const char* key = "");
  bool ReadCrvLimits(VyrCrvLimits& limits, VyrCurve* curve, const char* key = "");
  void WriteSurLimits(const VyrSurLimits& limits, const char* key = "");
  bool ReadSurLimits(VyrSurLimits& limits, VyrSurface* surface, const char* key = "");

  // The record's own factory for embedded objects, null until the first one is written.
  std::shared_ptr<void>& GetOwnFactory() { return ownFactory_; }

private:
  VyrKroReplayContext* context_ = nullptr;
  std::shared_ptr<void> ownFactory_;  // a VyrGeoFactory, which this area does not know
};
