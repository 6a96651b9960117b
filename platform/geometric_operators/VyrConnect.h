#pragma once
#include <memory>

#include "VyrCrvLimits.h"
#include "VyrGeoOperator.h"
#include "VyrMathSetOfPointsND.h"
#include "VyrSkillValue.h"
#include "VyrSurLimits.h"

// Parallels of a curve on a surface, or arcs at constant distance about a point. Every branch inside the limits and on
// the side asked; a branch is cut where it turns back on itself, so that each solution runs one way. The computer comes
// from the connect tool's distance tool; without such a tool distances are measured in space.
class VyrConnect : public VyrGeoOperator {
public:
  VYR_META_CLASS(VyrConnect, VyrGeoOperator)
  // The guide is a curve or a point.
  VyrConnect(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrGeometry* guide, short guideSense,
             VyrSurface* surface, short surfaceSense, VyrIPGMConnectTool* tool);
  ~VyrConnect() override;

  void SetLimits(const VyrCrvLimits& guideLimits);
  void SetLimits(const VyrSurLimits& surfaceLimits);
  // Which way along the guide the parallel is to run on, for the search of a start; the solutions stay on the connect
  // tool's side.
  void SetSide(int side) { side_ = side; }
  // (guide parameter, u, v), or (u, v) about a point: only the branch through them is wanted.
  void SetInitialPoints(const VyrMathSetOfPointsND& points, int mode = 5);
  void AddInitialPoint(double u, double v);
  // Looks near the initial point for a solution that starts on a border curve of the face; refines both in place. True
  // when there is one; `start` tells whether the parallel leads into the face from there.
  bool SearchStart(VyrCurve* curve, int support, double* initialPoint, VyrCrvParam& t, bool& start,
                   const VyrCrvLimits* limits = nullptr);

  int Run() override;
  int GetNumberOfSolutions();
  void BeginningSolution();
  bool NextSolution();
  VyrConnectSolution* GetSolution();
  // The present solution runs backwards against the guide, or shrinks to a point.
  bool IsTwistedSolution();

private:
  void RunIfNeeded();
  void ForgetSolutions();
  void MakeArcs();
  void MakeParallels();

  VyrGeometry* guide_;
  VyrSurface* surface_;
  VyrIPGMConnectTool* tool_;
  short guideSense_, surfaceSense_;
  VyrCrvLimits guideLimits_;
  VyrSurLimits surfaceLimits_;
  std::unique_ptr<VyrMathSetOfPointsND> initialPoints_;
  int side_ = 1, present_ = 0;
  bool done_ = false;
  VyrListPtr<VyrConnectSolution> solutions_;
};

VyrConnect* CreateConnect(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrCurve* guide,
                          short guideSense, VyrSurface* surface, short surfaceSense, VyrIPGMConnectTool* tool,
                          VyrSkillValue skill = VyrSkillAdvanced);
VyrConnect* CreateConnect(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrGeometry* point,
                          VyrSurface* surface, short surfaceSense, VyrIPGMConnectTool* tool,
                          VyrSkillValue skill = VyrSkillAdvanced);
