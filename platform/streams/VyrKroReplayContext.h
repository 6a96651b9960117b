#pragma once
#include <unordered_map>

#include "VyrForward.h"
#include "VyrMathTransformation.h"

// What surrounds a replay: made by whoever starts it and given to VyrKroStream::Rewind. Without maps and scale every
// object is its own twin.
class VyrKroReplayContext {
public:
  explicit VyrKroReplayContext(VyrGeoFactory* factory, VyrExtKroReplay* extension = nullptr)
      : factory_(factory), extension_(extension) {}

  VyrGeoFactory* GetFactory() const { return factory_; }
  VyrExtKroReplay* GetExtension() const { return extension_; }

  // For a replay on a copy of the model: the copy of the object that had this tag when recorded.
  void MapObject(unsigned int recordedTag, VyrGeometry* twin) { twins_[recordedTag] = twin; }
  // False for a tag that was not mapped.
  bool FindTwin(unsigned int recordedTag, VyrGeometry*& twin) const;
  // With maps a tag that was not mapped has no twin.
  bool HasMaps() const { return !twins_.empty(); }

  // For a replay at another scale.
  void SetScale(double ratio, const VyrMathTransformation& transformation);
  double GetScaleRatio() const { return scaleRatio_; }
  const VyrMathTransformation& GetTransformation() const { return transformation_; }

private:
  VyrGeoFactory* factory_;
  VyrExtKroReplay* extension_;
  std::unordered_map<unsigned int, VyrGeometry*> twins_;
  double scaleRatio_ = 1.0;
  VyrMathTransformation transformation_;
};
