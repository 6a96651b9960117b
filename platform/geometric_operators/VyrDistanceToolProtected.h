#pragma once
#include <memory>

#include "VyrDistanceTool.h"

// A distance tool that can hold the explicit function of a geodesic parallel.
class VyrDistanceToolProtected : public VyrDistanceTool {
public:
  VYR_META_CLASS(VyrDistanceToolProtected, VyrDistanceTool)
  using VyrDistanceTool::VyrDistanceTool;

  // Builds and stores the function; nothing here.
  virtual void ComputeExplicitFunction(VyrSoftwareConfiguration* configuration, VyrGeoFactory* factory,
                                       VyrParallelConnectTool* connectTool, VyrRawColldouble& distances);
  // The tool owns the function until it is removed or the last copy of the tool goes.
  void SetExplicitFunction(VyrMathQuickDiscretizeFunctionX* function);
  VyrMathQuickDiscretizeFunctionX* GetExplicitFunction() const { return function_.get(); }
  void RemoveExpliFunction() { function_.reset(); }

private:
  std::shared_ptr<VyrMathQuickDiscretizeFunctionX> function_;
};
