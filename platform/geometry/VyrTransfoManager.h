#pragma once
#include "VyrCloneManager.h"
#include "VyrMathTransformation.h"
#include "VyrMathTransformation1D.h"
#include "VyrMathTransformation2D.h"

// Images under a motion; the identity makes plain copies. Kinds and parameters are kept, and a motion that a class
// cannot follow is an error. Points drag no curve or surface along: one that comes without them gives a free point.
class VyrTransfoManager : public VyrCloneManager {
public:
  VYR_META_CLASS(VyrTransfoManager, VyrCloneManager)
  VyrTransfoManager(const VyrMathTransformation& motion, VyrGeoFactory* target, int type = 10,
                    VyrSoftwareConfiguration* configuration = nullptr);

  const VyrMathTransformation* GetMotion() const override { return &motion_; }
  // How parameters on a surface with imposed image become those on the image: every p-curve on it is rebuilt there.
  void SetTransfoUV(VyrSurface* surface, const VyrMathTransformation2D& map);
  // The same along a p-curve with imposed image, for the edge curves and points that refer to it.
  void SetTransfoW(VyrPCurve* curve, const VyrMathTransformation1D& map);
  const VyrMathTransformation2D* GetTransfoUV(const VyrSurface* surface) const override;
  const VyrMathTransformation1D* GetTransfoW(const VyrPCurve* curve) const override;

protected:
  bool DragsSurface(const VyrGeometry&) const override { return true; }
  bool DragsSupport(const VyrGeometry&) const override { return false; }
  VyrGeometry* GetUncopied(VyrGeometry*) const override { return nullptr; }

private:
  const VyrMathTransformation motion_;
  std::unordered_map<const VyrSurface*, VyrMathTransformation2D> uvMaps_;
  std::unordered_map<const VyrPCurve*, VyrMathTransformation1D> wMaps_;
};
