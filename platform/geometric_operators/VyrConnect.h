#pragma once
#include "VyrCrvLimits.h"
#include "VyrGeoOperator.h"
#include "VyrSkillValue.h"
#include "VyrSurLimits.h"

// Parallels of a curve on a surface, or arcs at constant distance about a point. Every branch inside the limits and on
// the side asked; a branch is cut where it turns back on itself, so that each solution runs one way.
class VyrConnect : public VyrGeoOperator {
public:
  VYR_META_CLASS(VyrConnect, VyrGeoOperator)
  // The guide is a curve or a point.
  VyrConnect(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrGeometry* guide, short guideSense,
             VyrSurface* surface, short surfaceSense, VyrIPGMConnectTool* tool);

  void SetLimits(const VyrCrvLimits& guideLimits);
  void SetLimits(const VyrSurLimits& surfaceLimits);
  // Which way along the guide the parallel is to run on; the solutions stay on the connect tool's side.
  void SetSide(int side);
  // (guide parameter, u, v), or (u, v) about a point: only the branch through them is wanted.
  void SetInitialPoints(const VyrMathSetOfPointsND& points, int mode = 5);
  void AddInitialPoint(double u, double v);
  // Looks near the initial point for a solution that starts on a border curve of the face; refines both in place.
  bool SearchStart(VyrCurve* curve, int support, double* initialPoint, VyrCrvParam& t, bool& start,
                   const VyrCrvLimits* limits = nullptr);

  int Run() override;
  int GetNumberOfSolutions();
  void BeginningSolution();
  bool NextSolution();
  VyrConnectSolution* GetSolution();
  // The present solution runs backwards against the guide, or shrinks to a point.
  bool IsTwistedSolution();
};

VyrConnect* CreateConnect(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrCurve* guide,
                          short guideSense, VyrSurface* surface, short surfaceSense, VyrIPGMConnectTool* tool,
                          VyrSkillValue skill = VyrSkillAdvanced);
VyrConnect* CreateConnect(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrGeometry* point,
                          VyrSurface* surface, short surfaceSense, VyrIPGMConnectTool* tool,
                          VyrSkillValue skill = VyrSkillAdvanced);
