/*
 * Stands in for real geometry where a test needs only objects that depend on each other. Each
 * listed part is marked as used on construction, is reported as a child, and is replaced by its
 * image when the object is cloned; Unbind is the way to let go of one. A shared counter tells how
 * many such objects exist.
 */
#pragma once
#include "VyrCloneManager.h"
#include "VyrGeometry.h"

// Factory object that rests on others, without any geometry. By default it counts as topology.
class LinkedObject : public VyrGeometry {
public:
  VYR_META_CLASS(LinkedObject, VyrGeometry)
  static constexpr int kCell = 0x8010004, kCurve = 0x3000002;

  LinkedObject(VyrGeoFactory* factory, const std::vector<VyrGeometry*>& parts = {}, int typeId = kCell,
               int dimension = 1)
      : VyrGeometry(factory), parts_(parts), typeId_(typeId), dimension_(dimension) {
    for (VyrGeometry* part : parts_) AddUse(part);
    ++alive;
  }
  ~LinkedObject() override { --alive; }

  int GetTypeId() const override { return typeId_; }
  int GetDimension() const override { return dimension_; }
  void GetChildren(VyrListPtrVyrGeometry& children, int) const override {
    for (VyrGeometry* part : parts_) children.Append(part);
  }
  // A negative dimension marks an object that cannot be cloned. Parts without an image are left
  // out, so the image may have fewer parts.
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override {
    if (dimension_ < 0) return nullptr;
    std::vector<VyrGeometry*> parts;
    for (VyrGeometry* part : parts_) {
      if (VyrGeometry* const image = manager.GetPart(part)) parts.push_back(image);
    }
    return new LinkedObject(manager.GetFactory(), parts, typeId_, dimension_);
  }
  const std::vector<VyrGeometry*>& GetParts() const { return parts_; }
  // The part must be in the list, since erasing at end() is undefined. It is taken out before
  // EndUse, so GetChildren no longer names it by then.
  void Unbind(VyrGeometry* part) {
    parts_.erase(std::find(parts_.begin(), parts_.end(), part));
    EndUse(part);
  }

  static inline int alive = 0;

private:
  std::vector<VyrGeometry*> parts_;
  int typeId_, dimension_;
};
