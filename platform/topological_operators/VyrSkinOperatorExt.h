#pragma once
#include <optional>

#include "VyrGeoToTopOperatorExt.h"
#include "VyrSkinMaker.h"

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

  ~VyrSkinOperatorExt() override;

  // Kept for the front: 0 not recorded, 1 made from a surface, 2 from p-curves.
  short GetConstructorType() const { return constructorType_; }
  void SetConstructorType(short type) { constructorType_ = type; }
  // Both add a hole.
  void SetInternalLoop(int n, VyrPCurve** pcurves, VyrCrvLimits* limits = nullptr, short* orientations = nullptr);
  void AddInternalLoop(int n, VyrPCurve** pcurves, VyrCrvLimits* limits = nullptr, short* orientations = nullptr);
  VyrShell* GetShell() const;
  // Of the surface; its own by default.
  void GetLimits(VyrSurLimits& limits);
  void SetLimits(const VyrSurLimits& limits) { limits_ = limits; }
  // Takes a closed surface all round, whatever the limits.
  void ForceSkinClosureInU() { closes_[0] = true; }
  void ForceSkinClosureInV() { closes_[1] = true; }
  // 0: a border that crosses itself is let through, not refused.
  void GetCheck(int& on) { on = checks_; }
  void SetCheck(int on) { checks_ = on; }
  // 0: the run ignores the limits of the p-curves.
  void GetUseLims(int& on) { on = usesLimits_; }
  void SetUseLims(int on) { usesLimits_ = on; }
  void SetResultInTargetBody(VyrBody* body) { SetTarget(body); }

  static void CreateArraysForSkinOperator(const VyrListPtrVyrPCurve& list, const VyrRawColl<VyrCrvLimits>& limitList,
                                          const VyrRawCollint& orientationList, VyrPCurve**& pcurves,
                                          VyrCrvLimits*& limits, short*& orientations);
  static void DeleteArraysForSkinOperator(VyrPCurve** pcurves, VyrCrvLimits* limits, short* orientations);

protected:
  VyrDomain* Build(VyrBody* into) override;
  VyrGeometry* FindSource(const VyrCell* cell) const override;
  void WriteBlock(VyrKroStream& stream) const override;

private:
  void SetSurface(VyrSurface* surface);
  void LimitByBox(VyrPlane* plane, const VyrMathBox& box);
  void AddBorder(int n, VyrPCurve** pcurves, const VyrCrvLimits* limits, const short* orientations);
  void CheckBorders(VyrShell* shell) const;

  short constructorType_ = 0;
  VyrSurface* surface_ = nullptr;
  std::optional<VyrSurLimits> limits_;
  std::vector<VyrSkinMaker::Border> borders_;  // the outer one first; holes alone cut a whole surface
  bool closes_[2] = {false, false};
  int checks_ = 1, usesLimits_ = 1;
  std::unique_ptr<VyrSkinMaker> maker_;
};
