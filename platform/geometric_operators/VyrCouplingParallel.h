#pragma once
#include "VyrCouplingRibbon.h"
#include "VyrCrvLimits.h"
#include "VyrCrvParam.h"
#include "VyrSurLimits.h"

// Coupling of a parallel across a gap: the rolling edge's curves lie apart, so the parallel reaches them at two places,
// and runs along the edge from the first to the second. It may also stay between the curves all along its guide. Owns
// nothing of what it is given.
class VyrCouplingParallel : public VyrCouplingRibbon {
public:
  VYR_META_CLASS(VyrCouplingParallel, VyrCouplingRibbon)
  // Of several places on one curve the one nearest to its end point is taken, with edge initialisation the one whose
  // foot is nearest to the guide's point. The second guide may be null.
  VyrCouplingParallel(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrCurve* guide1,
                      VyrPointOnEdgeCurve* point1, VyrCurve* guide2, VyrPointOnEdgeCurve* point2, VyrEdgeCurve* rolling,
                      VyrPointOnEdgeCurve* end1, VyrPCurve* on1, VyrPointOnEdgeCurve* end2, VyrPCurve* on2,
                      short orientation, bool edgeInitialisation);

  // Ends of a guide; once for each guide, once more for the guide's track, which is not looked at.
  void SetInputLimitsInfo(VyrPointOnEdgeCurve* first, VyrPointOnEdgeCurve* second, int orientation, int track = 0);
  // The distance and the side come from the connect tool and the guide's support.
  void SetParallelInfo(VyrDistanceTool* tool, VyrSurface* a, VyrSurface* b, double gap, VyrCurve* guide, short sense,
                       const VyrCrvLimits& guideLimits, VyrSurface* guideSupport, short supportSense,
                       const VyrSurLimits& supportLimits, VyrParallelConnectTool* connectTool, VyrCurve* track);
  // Chooses the end of the rolling edge towards which the coupling runs, and gives its parameter there; false gives it
  // up. The coupling then stays between the two ends, and stops at the one chosen when the parallel is not reached
  // before.
  bool DecideGoodPOEC(VyrPointOnEdgeCurve* a, VyrPointOnEdgeCurve* b, double& value, bool edgeInitialisation);
  int Run() override;

  // Ends on the guide, and on the rolling edge curve, where they may be null.
  VyrCrvParam GetStartParam() const { return places_[0].onGuide; }
  VyrCrvParam GetEndParam() const { return places_[1].onGuide; }
  VyrPointOnEdgeCurve* GetStartPOEC() const { return GetStart(); }
  VyrPointOnEdgeCurve* GetEndPOEC() const { return GetEnd(); }
  // The gap closes before the coupling ends.
  bool IsEndOfGap() const { return isEndOfGap_; }

private:
  // The guide on one side of the gap, and the rolling edge's curve there.
  struct Side {
    VyrCurve* guide;
    VyrPointOnEdgeCurve* onGuide;
    VyrPCurve* edge;
    VyrPointOnEdgeCurve* onEdge;
    Stretch guideEnds;
  };
  struct Place {
    VyrCrvParam onEdge, onGuide;  // unset: none
  };
  class Measure;

  // Where the parallel reaches the rolling edge's curve on that side, farther on than a place where it did so before.
  Place FindPlace(const Side& side, const Place* after = nullptr) const;
  // The stretch along which the parallel stays between the edge's curves.
  bool FindInside(Place (&ends)[2]) const;
  VyrCrvParam GetOnRolling(const Place& place) const;

  Side sides_[2];
  bool edgeInitialisation_;
  int guideCount_ = 0;
  VyrCrvLimits guideLimits_;
  VyrSurface* support_ = nullptr;
  VyrParallelConnectTool* tool_ = nullptr;
  Stretch rolling_;
  VyrPointOnEdgeCurve* chosen_ = nullptr;
  Place places_[2];
  bool isInside_ = false;  // the places are those of the whole way between the curves
  bool isEndOfGap_ = false;
};
