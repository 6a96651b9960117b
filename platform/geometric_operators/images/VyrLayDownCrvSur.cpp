/*
 * Accepts the image of a curve on a surface only if it covers the curve from end to end within the
 * tolerance. The base class searches in lay-down mode, then the Solve here sifts what it found.
 */
#include "VyrLayDownCrvSur.h"

#include "VyrCurve.h"
#include "VyrIsMissing.h"

VyrLayDownCrvSur::VyrLayDownCrvSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrCurve* curve,
                                   const VyrCrvLimits& curveLimits, VyrSurface* surface,
                                   const VyrSurLimits& surfaceLimits)
    : VyrProjectionCrvSur(factory, configuration, curve, curveLimits, surface, surfaceLimits) {
  SetLayDownMode(1);
}

void VyrLayDownCrvSur::Solve() {
  VyrProjectionCrvSur::Solve();
  const VyrCrvLimits& limits =
      inputs_[0].curveLimits.GetState() == 0 ? inputs_[0].curveLimits : inputs_[0].curve->GetLimits();
  const double low = limits.GetLow().GetParam() + GetResolution(), high = limits.GetHigh().GetParam() - GetResolution();
  // With limits 0 and 10 and a resolution of 0.001, a stretch from 0.0005 to 10 stays and one from
  // 0.5 to 10 goes. The images themselves are kept, since each stretch refers to its own by index.
  std::erase_if(stretches_, [&](const Stretch& one) { return one.start.at[0][0] > low || one.end.at[0][0] < high; });
  places_.clear();
}

VyrLayDownCrvSur* VyrCreateLayDownCrvSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                         VyrCurve* curve, const VyrCrvLimits& curveLimits, VyrSurface* surface,
                                         const VyrSurLimits& surfaceLimits, VyrSkillValue skill) {
  if (VyrIsMissing({factory, curve, surface})) return nullptr;
  auto operation =
      std::make_unique<VyrLayDownCrvSur>(factory, configuration, curve, curveLimits, surface, surfaceLimits);
  if (skill == VyrSkillBasic) operation->Run();
  return operation.release();
}
