/*
 * Joins the interface of VyrTopSkin to the extension that does the work. Settings, loops and
 * limits go through Forward to the extension, and the shell is read back the same way, so this
 * class holds no state. Each of these calls throws TopOpInNull when the extension is absent.
 */
#pragma once
#include "VyrGeoToTopFront.h"
#include "VyrQuillonLightFactory.h"
#include "VyrSkinOperatorExt.h"
#include "VyrTopSkin.h"

// The maker of skins behind VyrCreateTopSkin and VyrCreateTopOldSkin. Only a recorded kind leaves a record: see
// SetConstructorType.
class VyrSkinOperator : public VyrGeoToTopFront<VyrTopSkin, VyrSkinOperatorExt, VyrOperatorId_VyrTopSkin> {
public:
  VYR_META_CLASS(VyrSkinOperator, VyrTopSkin)
  using VyrGeoToTopFront::VyrGeoToTopFront;

  // Kind 0 leaves the answer to VyrTopSkin; other kinds give version 1.2 and a new factory for the
  // replay. The kind is read from the extension, so it must be set before this is asked, and even
  // an operator that is not recorded needs its extension here.
  VyrExtKroReplay* IsRecordable(short& major, short& minor) override {
    if (Forward().GetConstructorType() == 0) return VyrTopSkin::IsRecordable(major, minor);
    major = 1, minor = 2;
    return new VyrQuillonLightFactory;
  }
  // 0 not recorded, 1 made from a surface, 2 from p-curves.
  void SetConstructorType(short type) { Forward().SetConstructorType(type); }
  void SetResultInTargetBody(VyrBody* target) { Forward().SetResultInTargetBody(target); }
  // 0: the run ignores the limits of the p-curves.
  void GetUseLims(int& on) { Forward().GetUseLims(on); }
  void SetUseLims(int on) { Forward().SetUseLims(on); }

  void SetInternalLoop(int n, VyrPCurve** pcurves, VyrCrvLimits* limits, short* orientations) override {
    Forward().SetInternalLoop(n, pcurves, limits, orientations);
  }
  // Passes neither limits nor orientations; what holds in their place is up to the extension.
  void AddInternalLoop(int n, VyrPCurve** pcurves) { Forward().AddInternalLoop(n, pcurves); }
  void AddInternalLoop(int n, VyrPCurve** pcurves, VyrCrvLimits* limits) override {
    Forward().AddInternalLoop(n, pcurves, limits);
  }
  void AddInternalLoop(int n, VyrPCurve** pcurves, VyrCrvLimits* limits, short* orientations) override {
    Forward().AddInternalLoop(n, pcurves, limits, orientations);
  }
  void ForceSkinClosureInU() override { Forward().ForceSkinClosureInU(); }
  void ForceSkinClosureInV() override { Forward().ForceSkinClosureInV(); }
  // Forward is const yet gives an extension that can be changed, which lets this const method call
  // it.
  VyrShell* GetShell() const override { return Forward().GetShell(); }
  void GetLimits(VyrSurLimits& limits) override { Forward().GetLimits(limits); }
  void SetLimits(const VyrSurLimits& limits) override { Forward().SetLimits(limits); }
  void GetCheck(int& on) override { Forward().GetCheck(on); }
  void SetCheck(int on) override { Forward().SetCheck(on); }
};
