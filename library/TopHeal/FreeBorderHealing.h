#pragma once
#include "VyrTopHealEdge.h"

// Makes the healed curve of a free border in flexible mode: its former curve, moved, stretched or bent so that it leads
// from guide point to guide point.
class FreeBorderHealing {
public:
  explicit FreeBorderHealing(VyrTopHealEdge& edge);

  // False: the edge is to be healed in another way.
  bool HealForFreeBorderCases();

private:
  bool HasTransfoPointAtEnd();
  bool WouldLoseOwnMotion();
  bool IsFreeBorderMoveCase();
  bool IsEndCarried(VyrTopOpVertex* vertex);
  void MoveFreeBorderPCurve();
  bool SlidesAlongItself();
  void SlideAlongCircle(const VyrPCircle& own, const VyrCrvParam (&ends)[2]);
  void HealFreeBorderPLine();
  void DeformFreeBorderCurve();
  void DeformForcedFreeBorderCurve();
  void DeformFreeBorderPCurve();
  void DeformTo(VyrPCurve* pcurve, const VyrCrvParam& start, const VyrCrvParam& end);

  VyrTopHealEdge& edge_;
  const VyrTopHealRun& run_;
  const VyrTopHealEdge::Given& given_;
  // Those of the edge.
  VyrTopHealEdge::Side (&sides_)[2];
  std::unique_ptr<VyrTopHealEndRecord> (&guides_)[2];
  VyrTopHealEdge::HealedCurve& healed_;
};
