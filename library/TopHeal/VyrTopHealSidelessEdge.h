/*
 * Answers the two-sided part of the edge interface for an edge without sides, so that code holding
 * a plain VyrTopHealEdge may call it all the same. Each override ignores its arguments and ends in
 * VyrRefuse where a value is returned, or in VyrKronull where there is none. Nothing is stored and
 * no override calls another, so their order does not matter. Arguments meant for output are left
 * as the caller set them.
 */
#pragma once
#include "VyrRefuse.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealEndRecord.h"

// An edge without a first and a second side: that of a wire, or one where more than two faces meet. What asks for the
// two sides, their guide points or their smoothness is refused: a null pointer is reported and the answer is neutral.
class VyrTopHealSidelessEdge : public VyrTopHealEdge {
public:
  VYR_META_CLASS(VyrTopHealSidelessEdge, VyrTopHealEdge)
  using VyrTopHealEdge::VyrTopHealEdge;

  VyrShell* GetShell() override { return VyrRefuse(); }
  void Prepare() override { VyrKronull(); }
  VyrTopOpFace* GetFace1() override { return VyrRefuse(); }
  VyrTopOpFace* GetFace2() override { return VyrRefuse(); }
  VyrSurface* GetSurface1() override { return VyrRefuse(); }
  VyrSurface* GetSurface2() override { return VyrRefuse(); }
  // The given faces are dropped: GetFace1 and GetFace2 refuse after this call as they did before.
  void SetFaces(VyrTopOpFace*, VyrTopOpFace*) override { VyrKronull(); }
  VyrTopOpFace* GetOtherFace(VyrTopOpFace*) override { return VyrRefuse(); }
  bool IsFaceOf(VyrTopOpFace*) override { return VyrRefuse(false); }
  // The count is 0 but the list is not emptied, so a caller that reuses a list still finds its old
  // entries there.
  int GetCommonFaces(VyrTopOpEdge*, VyrListPtrVyrTopOpFace&) override { return VyrRefuse(0); }
  // The optional outputs are not written, so the returned pointer must be tested before they are
  // read.
  VyrPCurve* GetPCurveOfFaceWith(VyrTopOpFace*, short* = nullptr, VyrCrvParam* = nullptr,
                                 VyrCrvParam* = nullptr) override {
    return VyrRefuse();
  }
  VyrPCurve* GetPCurveAndLimits(int, short* = nullptr, VyrCrvLimits* = nullptr) override { return VyrRefuse(); }
  void GetEndPointsAt(VyrTopOpVertex*, int&, VyrMathPoint&, VyrMathPoint&) override { VyrKronull(); }
  void GetEndPointAt(VyrTopOpVertex*, VyrMathPoint&) override { VyrKronull(); }
  void OnFreeBorder() override { VyrKronull(); }
  bool IsSmooth() override { return VyrRefuse(false); }
  void ReadEndPointsFromInfo() override { VyrKronull(); }
  void SetShell(VyrShell*) override { VyrKronull(); }
  void GetStdHealFaces(VyrTopHealFace*&, VyrTopHealFace*&) override { VyrKronull(); }
  // The record is taken by value and destroyed with the parameter; a raw pointer to it that the
  // caller kept is dangling afterwards.
  void SetEndSurParams(VyrTopOpVertex*, std::unique_ptr<VyrTopHealEndRecord>, bool* = nullptr) override {
    VyrKronull();
  }
  void SetEndSurParamsOnSurfaces(VyrTopOpVertex*, VyrSurface*, VyrSurface*, const VyrSurParam&, const VyrSurParam&,
                                 bool* = nullptr) override {
    VyrKronull();
  }
  // The pointer is not set to null, so the caller has to initialise it.
  void GetEndSurParams(VyrTopOpVertex*, VyrTopHealEndRecord*&) override { VyrKronull(); }
  void GetEndSurParamsPoint(const VyrTopHealEndRecord*, VyrMathPoint&) override { VyrKronull(); }
  void ComputePointInNormalPlane(const VyrMathPoint&, VyrTopOpVertex*, VyrMathPoint&) override { VyrKronull(); }
  void SetEndSurParamsFromTopology(VyrTopOpVertex*) override { VyrKronull(); }
  bool IsTargetPointsDistanceSet() override { return VyrRefuse(false); }
  // The 0.0 is no measured distance; IsTargetPointsDistanceSet answers false beside it.
  double GetTargetPointsDistance() override { return VyrRefuse(0.0); }
  void ComputeSharpnessIfSmooth() override { VyrKronull(); }
  void TransferSharpness() override { VyrKronull(); }
  void ComputeSharpness() override { VyrKronull(); }
  const VyrTopSharpness* GetSharpness() override { return VyrRefuse(); }
  // False means that the double was not written.
  bool GetStartGuideGap(double&) override { return VyrRefuse(false); }
  bool GetEndGuideGap(double&) override { return VyrRefuse(false); }
  void HealSmooth(bool, bool) override { VyrKronull(); }
  bool IsHealSmoothInvalidated() override { return VyrRefuse(false); }
  void ChooseSameSurfacePCurves() override { VyrKronull(); }
  void HealSharp() override { VyrKronull(); }
  void ComputeRawCurve() override { VyrKronull(); }
  void ComputeHealedPoecOnFreeBorder(VyrTopOpVertex*) override { VyrKronull(); }
  void TraceCornerOfUnhealedEdge(VyrTopOpVertex*, VyrTopHealLoopCorner*, VyrTopHealLoopCorner*) override {
    VyrKronull();
  }
};
