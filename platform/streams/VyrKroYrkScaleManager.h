#pragma once
#include "VyrKroReplayContext.h"
#include "VyrKroVirtual.h"

// Scale and object map of one loaded record. Made empty by the loader, filled from the replay context while the generic
// part is read, then owned by the loaded operator.
class VyrKroYrkScaleManager : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrKroYrkScaleManager, VyrKroVirtual)
  VyrKroYrkScaleManager() : context_(nullptr) {}
  // Takes over the factory, the maps and the scale.
  void SetReplayContext(const VyrKroReplayContext& context) { context_ = context; }

  // Multiplies every recorded length; the transformation maps recorded points.
  double GetScaleRatio() const { return context_.GetScaleRatio(); }
  const VyrMathTransformation& GetTransformation() const { return context_.GetTransformation(); }

  // Object of the reloaded model that had this tag when recorded; null when unknown.
  VyrGeometry* FindObjectFromTag(unsigned int recordedTag) const;
  // Every object is its own twin unless the context says otherwise.
  VyrGeometry* MapObject(VyrGeometry* object) const;
  void SetReadingContainer(VyrGeoFactory* factory) { readingContainer_ = factory; }
  VyrGeoFactory* GetWorkingContainer() const {
    return context_.GetFactory() ? context_.GetFactory() : readingContainer_;
  }

private:
  VyrKroReplayContext context_;
  VyrGeoFactory* readingContainer_ = nullptr;
};

// The operator owns the manager from then on, and its extension reports it; null is allowed.
void SetKroYrkScaleManager(VyrKroOperator* op, VyrKroYrkScaleManager* manager);
