#pragma once
#include "VyrGeoToTopOperatorExt.h"

// Makes a shell from a surface, from a plane limited by a box, or from p-curves. Where the limits span a closed
// direction it is cut at their start and middle, so that no face is closed on itself; a pole or apex is a vertex
// without edge. Every face has orientation 1 on the surface and in the shell.
class VyrSkinOperatorExt : public VyrGeoToTopOperatorExt {
public:
  VYR_META_CLASS(VyrSkinOperatorExt, VyrGeoToTopOperatorExt)
  VyrSkinOperatorExt(VyrGeoFactory* factory, int n, VyrPCurve** pcurves, short* orientations, VyrBody* body,
                     VyrBodyFreezeMode mode, VyrKroJournalList* journal);
  VyrSkinOperatorExt(VyrGeoFactory* factory, int n, VyrPCurve** pcurves, VyrBody* body, VyrBodyFreezeMode mode,
                     VyrKroJournalList* journal);
  VyrSkinOperatorExt(VyrGeoFactory* factory, int n, VyrPCurve** pcurves, VyrCrvLimits* limits, short* orientations,
                     VyrBody* body, VyrBodyFreezeMode mode, VyrKroJournalList* journal);
  VyrSkinOperatorExt(VyrGeoFactory* factory, int n, VyrPCurve** pcurves, VyrCrvLimits* limits, VyrBody* body,
                     VyrBodyFreezeMode mode, VyrKroJournalList* journal);
  VyrSkinOperatorExt(VyrGeoFactory* factory, VyrPlane* plane, VyrMathBox& box, VyrBody* body, VyrBodyFreezeMode mode,
                     VyrKroJournalList* journal);
  VyrSkinOperatorExt(VyrGeoFactory* factory, VyrSurface* surface, VyrBody* body, VyrBodyFreezeMode mode,
                     VyrKroJournalList* journal);
  VyrSkinOperatorExt(VyrGeoFactory* factory, VyrTopData* data, int n, VyrPCurve** pcurves, VyrCrvLimits* limits);
  VyrSkinOperatorExt(VyrGeoFactory* factory, VyrTopData* data, int n, VyrPCurve** pcurves, VyrCrvLimits* limits,
                     short* orientations);
  VyrSkinOperatorExt(VyrGeoFactory* factory, VyrTopData* data, VyrPlane* plane, VyrMathBox& box);
  VyrSkinOperatorExt(VyrGeoFactory* factory, VyrTopData* data, VyrSurface* surface);

  // Kept for the front: 0 not recorded, 1 made from a surface, 2 from p-curves.
  short GetConstructorType() const { return constructorType_; }
  void SetConstructorType(short type) { constructorType_ = type; }
  void SetInternalLoop(int n, VyrPCurve** pcurves, VyrCrvLimits* limits = nullptr, short* orientations = nullptr);
  void AddInternalLoop(int n, VyrPCurve** pcurves, VyrCrvLimits* limits = nullptr, short* orientations = nullptr);
  VyrShell* GetShell() const;
  void GetLimits(VyrSurLimits& limits);
  void SetLimits(const VyrSurLimits& limits);
  void ForceSkinClosureInU();
  void ForceSkinClosureInV();
  void GetCheck(int& on);
  void SetCheck(int on);
  void GetUseLims(int& on);
  // 0: the run ignores the limits of the p-curves.
  void SetUseLims(int on);
  void SetResultInTargetBody(VyrBody* body);
  int RunOperator() override;

  static void CreateArraysForSkinOperator(const VyrListPtrVyrPCurve& list, const VyrRawColl<VyrCrvLimits>& limitList,
                                          const VyrRawCollint& orientationList, VyrPCurve**& pcurves,
                                          VyrCrvLimits*& limits, short*& orientations);
  static void DeleteArraysForSkinOperator(VyrPCurve** pcurves, VyrCrvLimits* limits, short* orientations);

private:
  short constructorType_ = 0;
};
