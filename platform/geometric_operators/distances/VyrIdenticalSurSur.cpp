/*
 * Tells whether two surfaces are the same, asking IsSameSurface after a quick test of their kinds.
 * GetAnswer runs the operator when that has not been done.
 */
#include "VyrIdenticalSurSur.h"

#include <memory>

#include "VyrExactBranches.h"
#include "VyrIsMissing.h"
#include "VyrSurface.h"

VyrIdenticalSurSur::VyrIdenticalSurSur(VyrGeoFactory* factory, VyrSurface* s1, VyrSurface* s2)
    : VyrGeoOperator(factory), s1_(s1), s2_(s2) {}

bool VyrIdenticalSurSur::FilterSurfacesToTestTested(VyrSurface* s1, VyrSurface* s2) {
  if (VyrIsMissing({s1, s2})) return false;
  return s1 == s2 || VyrGetCanonicalShape(s1).kind == VyrGetCanonicalShape(s2).kind;
}

int VyrIdenticalSurSur::Run() {
  // The filter goes first: it turns away missing surfaces before s1_ is used, and spares the full
  // comparison when the canonical kinds differ.
  answer_ = FilterSurfacesToTestTested(s1_, s2_) && (s1_ == s2_ || s1_->IsSameSurface(s2_));
  done_ = true;
  return 0;
}

bool VyrIdenticalSurSur::GetAnswer() {
  if (!done_) Run();
  return answer_;
}

VyrIdenticalSurSur* CreateIdentical(VyrGeoFactory* factory, VyrSurface* s1, VyrSurface* s2, VyrSkillValue skill) {
  if (VyrIsMissing({s1, s2})) return nullptr;
  auto operation = std::make_unique<VyrIdenticalSurSur>(factory, s1, s2);
  if (skill == VyrSkillBasic) operation->Run();
  return operation.release();
}
