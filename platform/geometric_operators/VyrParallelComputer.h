#pragma once
#include "VyrCrvLimits.h"
#include "VyrForward.h"
#include "VyrKroVirtual.h"
#include "VyrRawColl.h"
#include "VyrSurLimits.h"
#include "VyrTracer.h"

// Solves the offset of a guide on one surface; made by a distance tool, run by a VyrConnect.
class VyrParallelComputer : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrParallelComputer, VyrKroVirtual)
  // -1: a tenth of the resolution.
  void SetTolerance(double tolerance) { tolerance_ = tolerance; }
  // Bends of the guide so small that the parallel can pass them smoothly within the tolerance leave no corner.
  void ToggleSmooth(bool on) { smooth_ = on; }
  // Keeps a parallel that shrinks to a point.
  void ToggleAcceptPointSol(bool on) { acceptPoint_ = on; }
  // Appends the solutions; each belongs to the caller, who releases it.
  virtual void Compute(VyrListPtr<VyrConnectSolution>& solutions) = 0;

protected:
  VyrParallelComputer(VyrGeoFactory* factory, VyrCurve* guide, const VyrCrvLimits& guideLimits, VyrSurface* surface,
                      const VyrSurLimits& surfaceLimits);
  // They go when a later one fails.
  struct Solutions {
    ~Solutions();
    void HandOver(VyrListPtr<VyrConnectSolution>& to);
    VyrListPtr<VyrConnectSolution> list;
  };

  double GetTolerance() const;
  static void SmoothCorners(std::vector<VyrTraceNode>& nodes, double tolerance);
  // Numbers the ends: those that two solutions share get one number.
  static void NumberEnds(const VyrListPtr<VyrConnectSolution>& solutions, double resolution);

  VyrGeoFactory* factory_;
  VyrCurve* guide_;
  VyrCrvLimits guideLimits_;
  VyrSurface* surface_;
  VyrSurLimits surfaceLimits_;
  double tolerance_ = -1;
  bool smooth_ = false, acceptPoint_ = false;
};
