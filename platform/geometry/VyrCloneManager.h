#pragma once
#include <vector>

#include "VyrForward.h"
#include "VyrKroVirtual.h"
#include "VyrRef.h"
#include "VyrSoftwareConfiguration.h"
#include "VyrTagTable.h"

// 1, 10 and 100 all make full copies.
using VyrCloneManagerType = int;

// Copies objects with all they rest on, in one run. What originals share, their copies share too. In its own factory a
// p-curve or point that comes without its face or edge stays on the same surface or curve. Originals never change;
// images outlive the manager and are removed like any other object.
class VyrCloneManager : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrCloneManager, VyrKroVirtual)
  // A null target is the factory of the first object added.
  explicit VyrCloneManager(VyrGeoFactory* target, VyrCloneManagerType type = 1,
                           VyrSoftwareConfiguration* configuration = nullptr);
  ~VyrCloneManager() override;

  // With an image, the object is replaced by it wherever another one refers to it.
  void Add(VyrGeometry* object, VyrGeometry* image = nullptr);
  // An imposed image need not match its source in space. Otherwise one of another kind or place is an error.
  void SetNoCheckInAdd() { checkInAdd_ = false; }
  // 0 on success. An error is thrown after everything made so far is removed.
  virtual int Run();
  // Image of every added object and of all that was copied with it; null for others.
  VyrGeometry* ReadImage(const VyrGeometry* object) const;
  // One item from a cell at any depth to its image.
  void WriteReport(VyrGeometry* cell, VyrKroJournalList* journal, int type, int unused = 0) const;

  // ---- For VyrGeometry::CreateImage
  VyrGeoFactory* GetFactory() const { return target_; }
  // Null for plain copies.
  virtual const VyrMathTransformation* GetMotion() const { return nullptr; }
  // What takes the place of a part in the image of its owner: the part's image, or the part itself where it stays. Null
  // where it is left out: for the curve or surface of a point that moves without it, so that the image is a free point,
  // and for such a point in a macro point.
  template <class T>
  T* GetPart(T* part) const {
    return static_cast<T*>(FindPart(part));
  }
  // How parameters change on the way to the image; null when they stay.
  virtual const VyrMathTransformation2D* GetTransfoUV(const VyrSurface*) const { return nullptr; }
  virtual const VyrMathTransformation1D* GetTransfoW(const VyrPCurve*) const { return nullptr; }

protected:
  VyrSoftwareConfiguration* GetSoftwareConfiguration() const { return configuration_.get(); }
  // What the next run copies.
  const std::vector<VyrRef<VyrGeometry>>& GetAdded() const { return added_; }
  // Unless it has an image, the object takes its own place in the copies.
  void Keep(VyrGeometry* object) {
    if (VyrGeometry*& image = images_[object]; !image) image = object;
  }
  // Whether the surface of a p-curve, and the curve or surface of a point, are copied for its sake.
  virtual bool DragsSurface(const VyrGeometry& pcurve) const;
  virtual bool DragsSupport(const VyrGeometry& point) const;
  // What stands in an image for a part that is not copied.
  virtual VyrGeometry* GetUncopied(VyrGeometry* part) const { return part; }

private:
  using Objects = std::vector<VyrGeometry*>;
  void CheckImage(VyrGeometry* object, VyrGeometry* image) const;
  Objects Collect() const;
  VyrGeometry* FindPart(VyrGeometry* part) const;
  void MakeImages(const Objects& originals, Objects& made);

  VyrGeoFactory* target_;
  VyrRef<VyrSoftwareConfiguration> configuration_;
  bool checkInAdd_ = true;
  std::vector<VyrRef<VyrGeometry>> added_;
  VyrObjectTable<VyrGeometry*> images_;
};
