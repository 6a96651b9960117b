/*
 * Finds the stretches where two curves run together within a tolerance, and gives an edge curve
 * that stands for both along one of them. Run fills the list of parts, and BeginningConfusion and
 * NextConfusion walk through it. The limits and the edge curve are read from the part where the
 * walk stands. Asking for the number of parts runs the operator if needed, and the other readers
 * go through that call.
 */
#include "VyrTryConfusionCrvCrv.h"

#include "VyrAs.h"
#include "VyrCurveConfusion.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrKronull.h"
#include "VyrMakeOperator.h"
#include "VyrMathSetOfPointsND.h"
#include "VyrMergedCurve.h"
#include "VyrTolerance.h"

// The constructor fills these fields by position, so a field that is added or moved has to be
// changed there too.
struct VyrTryConfusionCrvCrv::Data {
  VyrCurve* curves[2];
  VyrCrvLimits limits[2];
  double tolerance;
  bool refusesInvalid = false;
  bool done = false;
  // Index into parts; -1 stands before the first.
  int present = -1;
  std::vector<VyrCurveConfusion> parts;
};

VyrTryConfusionCrvCrv::VyrTryConfusionCrvCrv(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                             VyrCurve* c1, const VyrCrvLimits& limits1, VyrCurve* c2,
                                             const VyrCrvLimits& limits2, double tolerance)
    : VyrGeoOperator(factory, configuration),
      data_(new Data{{c1, c2}, {limits1, limits2}, tolerance, false, false, -1, {}}) {}

VyrTryConfusionCrvCrv::~VyrTryConfusionCrvCrv() = default;

// Read when GetEdgeCurve makes a merged curve, so a change needs no new run.
void VyrTryConfusionCrvCrv::SetDetectInvalidMergedCurve(int mode) {
  data_->refusesInvalid = mode != 0;
}

int VyrTryConfusionCrvCrv::Run() {
  data_->present = -1;
  const auto view = [this](int i) {
    return VyrMakePartView(data_->curves[i], data_->limits[i].GetLow(), data_->limits[i].GetHigh());
  };
  // Both curves are compared at the resolution of the first one.
  data_->parts =
      VyrFindConfusions(view(0), view(1), data_->tolerance, data_->curves[0]->GetTolerance().GetResolution());
  data_->done = true;
  return 0;
}

int VyrTryConfusionCrvCrv::GetNumberOfConfusions() {
  if (!data_->done) Run();
  return static_cast<int>(data_->parts.size());
}

void VyrTryConfusionCrvCrv::BeginningConfusion() {
  data_->present = -1;
}

// With two parts present goes from -1 to 0 to 1, and the third call answers false and leaves it at
// 1.
bool VyrTryConfusionCrvCrv::NextConfusion() {
  if (data_->present + 1 >= GetNumberOfConfusions()) return false;
  ++data_->present;
  return true;
}

// Before the first NextConfusion this gives part 0. The reference points into parts, which the
// next Run replaces.
const VyrCurveConfusion& VyrTryConfusionCrvCrv::GetPart() {
  if (GetNumberOfConfusions() == 0) throw VyrKroInputError("GeoOpInputNoSolution_ERR_106");
  return data_->parts[std::max(data_->present, 0)];
}

void VyrTryConfusionCrvCrv::GetConfusionLimits(VyrCurve* on, VyrCrvParam& low, VyrCrvParam& high) {
  const VyrGeoStretch& part = GetPart().stretch;
  // Side a of a stretch belongs to the first curve, side b to the second. If both are the same
  // curve, side a answers; a curve that is neither is refused.
  const bool first = on == data_->curves[0];
  if (!first && on != data_->curves[1]) throw VyrKroInputError("GeoOpInputForeignCurve_ERR_109");
  VyrCrvLimits(VyrCrvParam(first ? part.start.a[0] : part.start.b[0], on),
               VyrCrvParam(first ? part.end.a[0] : part.end.b[0], on))
      .GetExtremities(low, high);
}

VyrEdgeCurve* VyrTryConfusionCrvCrv::GetEdgeCurve() {
  if (!GetFactory()) return VyrKronull(), nullptr;
  if (GetNumberOfConfusions() == 0) return nullptr;
  // An edge curve that already holds the other curve is handed back as it is, and nothing new is
  // made.
  for (int i = 0; i < 2; ++i) {
    auto* const holder = VyrAs<VyrEdgeCurve>(data_->curves[i]);
    if (holder && holder->IsContaining(data_->curves[1 - i])) return holder;
  }
  VyrMathSetOfPointsND pairs(2);
  for (const VyrGeoPlace& pair : GetPart().stretch.pairs) {
    // Each pair ties a parameter of the first curve to the one opposite on the second, such as
    // (0.5, 2.5).
    const double params[2] = {pair.a[0], pair.b[0]};
    pairs.AddPoint(params);
  }
  VyrCrvParam low1, high1, low2, high2;
  GetConfusionLimits(data_->curves[0], low1, high1);
  GetConfusionLimits(data_->curves[1], low2, high2);
  VyrMergedCurve* const merged =
      GetFactory()->CreateMergedCurve(data_->curves[0], VyrCrvLimits(low1, high1), data_->curves[1],
                                      VyrCrvLimits(low2, high2), &pairs, GetPart().stretch.distance);
  // A merged curve that fails the check is taken out of the factory again before null is returned,
  // so it does not stay behind there.
  if (merged && data_->refusesInvalid && !merged->CheckValidity()) {
    GetFactory()->Remove(merged, 0);
    return nullptr;
  }
  return merged;
}

VyrTryConfusionCrvCrv* VyrCreateTryConfusionCrvCrv(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                   VyrCurve* c1, const VyrCrvLimits& limits1, VyrCurve* c2,
                                                   const VyrCrvLimits& limits2, double tolerance) {
  // There is no skill to choose here: the run waits for Run or for the first question about the
  // result.
  return VyrMakeOperator<VyrTryConfusionCrvCrv>(VyrSkillAdvanced, {c1, c2}, factory, configuration, c1, limits1, c2,
                                                limits2, tolerance);
}
