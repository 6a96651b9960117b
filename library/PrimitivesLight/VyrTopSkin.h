#pragma once
#include "VyrGeoToTopOperator.h"

// Makes a shell from a surface, from a plane that a box limits, or from the p-curves around a face.
class VyrTopSkin : public VyrGeoToTopOperator {
public:
  VYR_META_CLASS(VyrTopSkin, VyrGeoToTopOperator)
  int Run() override = 0;
  // Each adds a hole. Null limits mean the curves' own, null orientations all 1.
  virtual void SetInternalLoop(int n, VyrPCurve** pcurves, VyrCrvLimits* limits, short* orientations) = 0;
  virtual void AddInternalLoop(int n, VyrPCurve** pcurves, VyrCrvLimits* limits) = 0;
  virtual void AddInternalLoop(int n, VyrPCurve** pcurves, VyrCrvLimits* limits, short* orientations) = 0;
  // Takes a closed surface all round, whatever the limits.
  virtual void ForceSkinClosureInU() = 0;
  virtual void ForceSkinClosureInV() = 0;
  // Null before the run.
  virtual VyrShell* GetShell() const = 0;
  virtual void GetLimits(VyrSurLimits& limits) = 0;
  virtual void SetLimits(const VyrSurLimits& limits) = 0;
  // 0: a border that crosses itself is let through, not refused.
  virtual void GetCheck(int& on) = 0;
  virtual void SetCheck(int on) = 0;

protected:
  using VyrGeoToTopOperator::VyrGeoToTopOperator;
};
