/*
 * Holds the options of a distance tool for parallels and leaves the geometric work to an inner
 * tool, without which the requests passed on to it answer null. The tolerance and the smoothing
 * reach the computer that the inner tool makes. The tolerance can be split among cleaning the
 * input wire, computing the parallel and cleaning the output wire. The split uses the tolerance of
 * that moment, so the tolerance has to be set first.
 */
#include "VyrTopDistanceTool.h"

#include <algorithm>

#include "CleanCurveEdgeMap.h"
#include "VyrAtLeastResolution.h"
#include "VyrCompositeLaw.h"
#include "VyrCreateTopDistanceTools.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrParallelComputer.h"

VyrTopDistanceTool::VyrTopDistanceTool(VyrGeoFactory* factory, VyrTopData* topData, short orientation, VyrLaw* law)
    : VyrEnhancedDistanceTool(topData ? topData->GetSoftwareConfiguration() : nullptr, factory, law),
      orientation_(orientation) {
  // Another orientation is still stored in `orientation_`, but leaves the side as the base class
  // has it.
  if (orientation == 1 || orientation == -1) SetSide(orientation);
  if (topData) topData_ = *topData;
  VyrCompositeLaw* const composite = factory ? GetCompositeLaw() : nullptr;
  if (!composite) return;
  composite->SetScaleOption({1, 0, 1});
  double least, greatest;
  composite->GetExtrema(least, greatest);
  // Extremes closer than the resolution make a constant law: at 0.001, one from 5 to 5.0004 does
  // not vary.
  lawKind_ = factory->GetResolution() > greatest - least ? kConstant : kVariable;
}

VyrTopDistanceTool::~VyrTopDistanceTool() = default;

VyrTopDistanceTool* VyrTopDistanceTool::CastToTopDistanceTool(VyrDistanceTool* tool) {
  // The cast is tried only on a tool that says it is of the library; null and others give null.
  return tool && tool->IsOfLibrary() ? dynamic_cast<VyrTopDistanceTool*>(tool) : nullptr;
}

VyrParallelComputer* VyrTopDistanceTool::GetParallelComputer(VyrCurve* guide, VyrCrvLimits& guideLimits, int guideSense,
                                                             unsigned char flag1, VyrSurface* surface,
                                                             VyrSurLimits& surfaceLimits, int surfaceSense,
                                                             unsigned char flag2, VyrParallelConnectTool* connectTool,
                                                             VyrMathSetOfPointsND* initialPoints, unsigned char flag3) {
  if (VyrIsMissing({innerTool_.get()})) return nullptr;
  VyrParallelComputer* const computer =
      innerTool_->GetParallelComputer(guide, guideLimits, guideSense, flag1, surface, surfaceLimits, surfaceSense,
                                      flag2, connectTool, initialPoints, flag3);
  if (!computer) return nullptr;
  // Stays -1 when no tolerance was set; otherwise the computer gets the share meant for computing.
  double tolerance = -1;
  if (tolerance_) GetComputeParallelTolerance(tolerance);
  computer->SetTolerance(tolerance);
  computer->ToggleSmooth(smoothing_ == 1);
  return computer;
}

VyrKroOperator* VyrTopDistanceTool::GetProjectOpe(VyrGeoFactory* factory, VyrTopData* topData, VyrGeometry* points,
                                                  VyrGeometry* wire) {
  return VyrIsMissing({innerTool_.get()}) ? nullptr : innerTool_->GetProjectOpe(factory, topData, points, wire);
}

VyrKroOperator* VyrTopDistanceTool::GetDistOpe(VyrGeoFactory* factory, VyrTopData* topData, VyrGeometry* first,
                                               VyrGeometry* second) {
  return VyrIsMissing({innerTool_.get()}) ? nullptr : innerTool_->GetDistOpe(factory, topData, first, second);
}

VyrSoftwareConfiguration* VyrTopDistanceTool::GetSoftwareConfiguration() const {
  return topData_ ? topData_->GetSoftwareConfiguration() : nullptr;
}

VyrMathQuickDiscretizeFunctionX* VyrTopDistanceTool::GetExplicitFunctionForAutoParallel(
    VyrSoftwareConfiguration* configuration, VyrGeoFactory* factory, VyrParallelConnectTool* connectTool,
    VyrRawColldouble& distances) {
  if (VyrIsMissing({innerTool_.get()})) return nullptr;
  auto* const tool = dynamic_cast<VyrDistanceToolProtected*>(innerTool_.get());
  if (!tool) return nullptr;
  // The function has to be computed before it is fetched in the next step.
  tool->ComputeExplicitFunction(configuration, factory, connectTool, distances);
  return tool->GetExplicitFunction();
}

void VyrTopDistanceTool::RemoveExpliFunc() {
  if (VyrIsMissing({innerTool_.get()})) return;
  if (auto* const tool = dynamic_cast<VyrDistanceToolProtected*>(innerTool_.get())) tool->RemoveExpliFunction();
}

void VyrTopDistanceTool::SetTolerance(double tolerance) {
  if (VyrIsMissing({GetFactory()})) return;
  // Shares that were already split off are not worked out anew here.
  tolerance_ = VyrAtLeastResolution(*GetFactory(), tolerance);
}

int VyrTopDistanceTool::GetTolerance(double& tolerance) const {
  if (VyrIsMissing({GetFactory()})) return 0;
  // Without a set tolerance the caller still gets a usable value, the resolution, but the answer
  // is 0.
  tolerance = tolerance_.value_or(GetFactory()->GetResolution());
  return tolerance_.has_value();
}

void VyrTopDistanceTool::SetCleaningMode(int mode, double* value) {
  cleaningMode_ = mode;
  // Null leaves the earlier value in place.
  if (value) cleaningTolerance_ = *value;
  if (VyrIsMissing({GetTopData()})) return;
  // A cleaned wire is smooth enough.
  if (mode >= 0 && VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Parallel_InputClean))
    smoothing_ = mode == 0;
}

void VyrTopDistanceTool::GetCleaningMode(int& mode, double* value) const {
  mode = cleaningMode_;
  if (value) *value = cleaningTolerance_;
}

int VyrTopDistanceTool::GetAngleTolerance(double& angle) const {
  angle = angleTolerance_;
  return angle >= 0;
}

int VyrTopDistanceTool::SetCurvatureRatio(const double& first, const double& second) {
  // The second ratio may not exceed the first: (0.8, 0.5) is taken, (0.5, 0.8) is refused and the
  // earlier pair stays. Written as a negation, the test refuses NaN too.
  if (!(0 < second && second <= first && first <= 1)) return 0;
  curvatureRatios_[0] = first;
  curvatureRatios_[1] = second;
  return 1;
}

int VyrTopDistanceTool::GetCurvatureRatio(double& first, double& second) const {
  // The setter lets in positive ratios only, so a negative one means that none was set.
  if (curvatureRatios_[0] < 0) return 0;
  first = curvatureRatios_[0];
  second = curvatureRatios_[1];
  return 1;
}

// The answer is 1 when the shares fit, -1 when they exceed the tolerance and 0 without a factory.
// Except for 0, the stored distribution follows from whether a value is given, not from `mode`.
int VyrTopDistanceTool::SetToleranceDistribution(const short& mode, double value) {
  if (mode == toleranceDistribution_ && value < 0) return 1;
  if (mode == 0) {
    cleanInputTolerance_ = computeTolerance_ = cleanOutputTolerance_ = -1;
    toleranceDistribution_ = 0;
    return 1;
  }
  if (VyrIsMissing({GetFactory()})) return 0;
  const double resolution = GetFactory()->GetResolution();
  double tolerance = resolution;
  int answer = GetTolerance(tolerance);
  // Each step needs the resolution at least.
  const double spare = tolerance - 2 * resolution;
  const bool isGiven = value >= 0;
  toleranceDistribution_ = isGiven ? 2 : 1;
  cleanInputTolerance_ = isGiven ? value : std::max(spare, resolution);
  computeTolerance_ = cleanOutputTolerance_ = resolution;
  // Happens when the given value is above the spare, or when the tolerance is below three
  // resolutions. A tolerance that was never set counts as one resolution and ends here too. The
  // shares stay as set.
  if (cleanInputTolerance_ + 2 * resolution > tolerance) {
    answer = -1;
    VyrKroOutput::GetOut()
        << "WARNING: VyrTopDistanceTool::SetToleranceDistribution: User Tolerance not respected !!\n";
  }
  // What the value leaves is split 45 to 55. With tolerance 0.1, resolution 0.001 and value 0.058,
  // 0.04 is left: computing gets 0.001 + 0.018 = 0.019, the output 0.001 + 0.022 = 0.023, and all
  // three add up to 0.1.
  if (isGiven && spare - value > 0) {
    computeTolerance_ += 0.45 * (spare - value);
    cleanOutputTolerance_ += 0.55 * (spare - value);
  }
  return answer;
}

int VyrTopDistanceTool::GetShare(double share, double& tolerance) const {
  // A share of -1 means none and comes out as 0.
  tolerance = std::max(share, 0.0);
  return share > 0 && tolerance_;
}

int VyrTopDistanceTool::GetCleanInputWireTolerance(double& tolerance) const {
  return GetShare(cleanInputTolerance_, tolerance);
}

int VyrTopDistanceTool::GetComputeParallelTolerance(double& tolerance) const {
  // Without a distribution the computation may use the whole tolerance.
  return toleranceDistribution_ == 0 ? GetTolerance(tolerance) : GetShare(computeTolerance_, tolerance);
}

int VyrTopDistanceTool::GetCleanOutputWireTolerance(double& tolerance) const {
  return GetShare(cleanOutputTolerance_, tolerance);
}

void VyrTopDistanceTool::SetNonApproxLaw(VyrCompositeLaw* law) {
  // A tool that does not measure in space ignores the call without a sign; the next two setters do
  // the same.
  if (MeasuresInSpace()) nonApproxLaw_ = law;
}

void VyrTopDistanceTool::SetApproxDiagnostic(VyrApproxDiagnostic diagnostic) {
  if (MeasuresInSpace()) approxDiagnostic_ = diagnostic;
}

void VyrTopDistanceTool::SetApproxDeviation(double deviation) {
  if (MeasuresInSpace()) approxDeviation_ = deviation;
}

void VyrTopDistanceTool::CopyOptionsTo(VyrTopDistanceTool& copy) const {
  double tolerance;
  // Only a tolerance that was set is passed on; otherwise the copy would hold the default
  // resolution as if it had been chosen. The cleaning mode, the curvature ratios and the
  // distribution are not carried over.
  if (GetTolerance(tolerance)) copy.SetTolerance(tolerance);
  copy.SetSmoothing(smoothing_);
  copy.SetNewSmoothing(newSmoothing_);
  copy.SetOutputWireCleaning3DMode(outputCleaning3D_);
  if (nonApproxLaw_) copy.SetNonApproxLaw(nonApproxLaw_);
  copy.SetApproxDiagnostic(approxDiagnostic_);
  copy.SetApproxDeviation(approxDeviation_);
}

void VyrTopDistanceTool::GetEquivalentEuclideanTool(VyrTopDistanceTool*& tool) {
  // Same side and law, but measured as Euclidean. Unlike `CopyOptionsTo`, this passes on the
  // number of parallels and leaves out what concerns the approximation.
  tool = CastToTopDistanceTool(VyrCreateTopEuclidianDistanceTool(GetFactory(), GetTopData(), GetSide(), GetGivenLaw()));
  if (!tool) return;
  double tolerance;
  if (GetTolerance(tolerance)) tool->SetTolerance(tolerance);
  tool->SetSmoothing(smoothing_);
  tool->SetNewSmoothing(newSmoothing_);
  tool->SetNumberOfAutoParallels(autoParallels_);
  tool->SetOutputWireCleaning3DMode(outputCleaning3D_);
}
