#pragma once
#include <vector>

#include "VyrTopHealEdge.h"

// Finds the healed curve of an edge where its two surfaces cross or touch each other, from guide point to guide point.
// When there is no such curve, the edge is frozen, or follows its former curves; in flexible mode that is an error.
class EdgeIntersection {
public:
  explicit EdgeIntersection(VyrTopHealEdge& edge);

  // Faces that meet at an angle.
  void HealSharp();
  // Where two surfaces had crossed twice in a point, their curves may have changed partners: the healed one then leads
  // from end to end by another way.
  bool LeadsRound();
  void InvalidateSharpCurve(bool hasEnds);

  // Faces that run smoothly into each other, at the start, the end or both.
  void HealSmooth(bool startSmooth, bool endSmooth);
  // For an edge that stands for a chain of merged ones.
  void HealSmoothChain(bool startSmooth, bool endSmooth);

private:
  int RunSharpIntersection();
  void SetSharpIntersectionDomains();
  bool IsAcrossFace(int side);
  void HoldFlexibleDomain();
  void HoldDomainAroundGuides(double leastMargin = 0);
  void ChooseJoiningCurve();
  void ExtrapolateSurfacesForSharp();
  void ExtrapolateSurfacesToEnd(const VyrTopHealEndRecord& missed);
  bool GrowWhereCurvesStop(const VyrListPtrVyrEdgeCurve& curves, const VyrTopHealEndRecord* missed);
  // The ends on the only curve. A whole loop is healed again, with the sides of the faces.
  void CompleteExitParams(bool& noStart, bool& noEnd, bool& isHealedAgain);
  bool FindExitNear(VyrTopOpVertex* vertex, const VyrTopHealEndRecord& record, VyrPCurve* reference,
                    VyrCrvParam& param);
  bool ConvertHealedParams();
  bool TakeOrientationFromEnds();

  // Init 0 is the start of the edge or chain.
  void CreateTangentIntersection();
  void HoldSmoothDomainAroundGuides();
  void HoldSmoothDomainForChain();
  void CreateInits(const std::vector<const VyrTopHealEndRecord*>& records);
  void AddGuides(VyrTopHealEdge& edge, double tolerance, int initAtStart, int initAtEnd);
  bool RunTangentIntersection();
  void TakeTangentCurve(int initAtStart, int initAtEnd);
  std::vector<VyrTopHealVertex*> GetChainVertices();

  VyrTopHealEdge& edge_;
  const VyrTopHealRun& run_;
  // Those of the edge.
  VyrTopHealEdge::Side (&sides_)[2];
  std::unique_ptr<VyrTopHealEndRecord> (&guides_)[2];
  VyrTopHealEdge::HealedCurve& healed_;
  VyrTopHealEdge::Trials& trials_;
  std::unique_ptr<VyrIntersectionSurSurWithInits>& intersection_;
  std::unique_ptr<VyrSetOfSurParams> (&inits_)[2];
};
