// How a parallel runs. `ComputeParallel` lists the steps; what they make they hand on in one VyrParallelRun:
//   PrepareWire         lays the wire down on the shell and parts it at its corners. Each tangent piece is a *guide*.
//   ComputeG1Parallels  offsets each guide by itself: *ribs* lead over the faces, edges that run against the guide, as
//                       behind a centre of curvature, are *twisted* and bridged (TwistBridge).
//   JoinParallels       fills the corners that open, with arcs or with tangents up to where they meet. The
//                       *extrapolation tool* does it, and so tells round corners from sharp ones.
//   RelimitParallels    cuts all of them against one another and drops what lies in *matter*, the band between the wire
//                       and the wanted distance.
//   TraceFront          takes the place of these three along shells with folds and walls, where what lies behind a wall
//                       belongs to no single guide: it draws the whole line at once (ShellFront). At a distance in
//                       space it does so where they fail, as where the wire runs along an overhang (LevelLines).
//   CompleteJournal     and MakeReport lead from the wire's edges and the shell's faces to those of the result.
// The *distance tool* measures in space or along the shell. Its law may vary along the wire; a *mapping* leads from an
// edge's curve to the place in the law. An end of the result is the *image* of one of the wire's ends, or it is cut or
// lies on the border of the shell (VyrExtremityCode). VyrParallelOptions holds the options: one more is added there.

#include "VyrTopParallelCx2.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <exception>

#include "LayDownForParallel.h"
#include "SaveForDebug.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCompositeLaw.h"
#include "VyrDomainsOf.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrExtTopParallel.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroContainer.h"
#include "VyrKroOutput.h"
#include "VyrParallelRun.h"
#include "VyrRemoveLocated.h"
#include "VyrSimplifyParallelTool.h"
#include "VyrSubdBooleanCleaner.h"
#include "VyrTopDistanceTool.h"
#include "VyrVertex.h"
#include "VyrWire.h"
#include "VyrWireIntersectionChecker.h"
#include "VyrWithReason.h"

namespace {

VyrGeoFactory* GetFactoryOf(VyrExtrapolParallelTool* tool) {
  VyrGeoFactory* factory = nullptr;
  tool->GetFactory(factory);
  return factory;
}

void PrintLaw(const VyrCompositeLaw& law) {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  out << "UQB : ------------ Trace de la loi du parallel ------------ \n";
  for (int i = 0; i <= 200; ++i) out << i * 0.005 << "\t" << law.Eval(i * 0.005) << "\n";
}

// Why no whole line may stand in for pieces that fail; null where one may.
const char* FindHindrance(const VyrParallelRun& run, bool isUntrimmed) {
  if (run.greatestDistance - run.leastDistance > run.resolution)
    return "its pieces do not make one line: give it one distance";
  return isUntrimmed ? "its pieces do not make one line: have it trimmed" : nullptr;
}

void RequireWires(const VyrBody& result) {
  for (const VyrDomain* const domain : VyrDomainsOf(&result)) {
    if (!VyrAs<VyrWire>(domain)) throw VyrTopOpIntError(0, "TopOpInNull");
  }
}

}  // namespace

VyrTopParallelCx2::VyrTopParallelCx2(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire, VyrBody* support,
                                     VyrDistanceTool* distanceTool)
    : VyrTopParallelImp(factory, topData) {
  wire_ = wire;
  support_ = support;
  distanceTool_ = distanceTool;
  DuplicateDistTool();
  RenewExtrapolationTool(VyrExtrapolTangency);
  VyrTopParallelImp::SetExtensionInputs(static_cast<VyrExtTopParallel*>(RequireExtensible()));
}

VyrTopParallelCx2::VyrTopParallelCx2(VyrGeoFactory* factory, VyrTopData* topData,
                                     VyrExtrapolParallelTool* extrapolationTool, VyrBody* wire)
    : VyrTopParallelImp(factory ? factory : GetFactoryOf(extrapolationTool), topData) {
  wire_ = wire;
  extrapolationTool_ = extrapolationTool;
  extrapolationTool->GetSupport(support_);
  extrapolationTool->GetDistanceTool(distanceTool_);
  if (RequireExtensible()->IsSelfReportingActivated()) extrapolationTool->SetReport(GetJournal());
  DuplicateDistTool();
  RenewExtrapolationTool(extrapolationTool->GetExtrapInfo());
  VyrTopParallelImp::SetExtensionInputs(static_cast<VyrExtTopParallel*>(RequireExtensible()));
}

VyrTopParallelCx2::~VyrTopParallelCx2() {
  DropWorkingWire();
  const VyrRef<VyrLaw> law = ownsLaw_ && distanceTool_ ? distanceTool_->GetGivenLaw() : nullptr;
  ownExtrapolationTool_.reset();
  ownDistanceTool_.reset();
  if (law) GetFactory()->Remove(law.get());
}

void VyrTopParallelCx2::DropWorkingWire() {
  for (VyrLaw* const law : mappings_) {
    if (law) GetFactory()->Remove(law);
  }
  mappings_.clear();
  inMatter_.clear();
  if (workingWire_ && workingWire_ != wire_) GetFactory()->Remove(workingWire_);
  workingWire_ = nullptr;
}

void VyrTopParallelCx2::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(wire_, VyrTopCheckJournalInputObject);
  AddInputBody(support_, VyrTopCheckJournalInputObject);
  VyrTopParallelImp::RequireDefinitionOfInputAndOutputObjects();
}

// ---- Exact run

int VyrTopParallelCx2::RunExactOperator() {
  if (VyrIsMissing({distanceTool_})) return 99;
  VyrTopData data(*GetTopData());
  const short level = GetKroLevel(GetSoftwareConfiguration(), "ParallelExtremity");
  constexpr short kTwistsAllowed = 10;
  if (level >= kTwistsAllowed) options_.allowsTwists = 1;
  DropResult();
  DropWorkingWire();
  keptCells_.RemoveAll();
  cleansOutput_ = false;
  VyrCompositeLaw* const law = distanceTool_->GetLaw();
  SaveForDebug("PbLaidOfParallel", {support_, wire_, law});

  // Cleaning and the extension up to the shell follow cells through the journal, also when the caller wants none.
  const bool isFollowed = simplifyTool_ || options_.extrapolationDirection;
  const auto own = VyrRef<VyrKroJournalList>::Adopt(
      isFollowed && !GetJournal() ? new VyrKroJournalList(GetSoftwareConfiguration()) : nullptr);
  VyrKroJournalList* const journal = GetJournal() ? GetJournal() : own.get();
  const int status = ComputeParallel(level, &data, law, journal);
  if (status || !result_) return status;
  if (const VyrTopDistanceTool* const tool = VyrTopDistanceTool::CastToTopDistanceTool(distanceTool_)) {
    int mode = 0, in3D = 0;
    tool->GetCleaningMode(mode, nullptr);
    if (mode > 0) tool->GetOutputWireCleaning3DMode(in3D);
    if (in3D == 1) {
      UpdateCellsThroughJournal(result_, journal, keptCells_);
      CleanOutputWire(result_, level, journal, 0, 0, &keptCells_, true);
    }
  }
  if (options_.extrapolationDirection) ExtrapolateUptoShell(journal);
  SetResult(result_);
  return 0;
}

void VyrTopParallelCx2::RetrieveCleanOption(unsigned char& cleansInput, int& cleaning3D) {
  VyrTopDistanceTool* const tool = VyrTopDistanceTool::CastToTopDistanceTool(distanceTool_);
  if (!tool) return;
  const VyrSoftwareConfiguration* const configuration = GetSoftwareConfiguration();
  const double resolution = GetFactory()->GetResolution();
  const bool isGeodesic = !tool->MeasuresInSpace();
  tool->SetCleaningMode(0, nullptr);
  tool->SetEdgeMaps(0, nullptr);
  if (VyrIsAtLevel(configuration, isGeodesic ? VyrKroVersionLevel_ParallelGeodesic_InputClean
                                             : VyrKroVersionLevel_Parallel_InputClean)) {
    cleansInput = 1;
    const bool debugs = VyrKroDebugAvailable();
    if (debugs) {
      const double tolerance = VyrMathDebug::_realGetEnv("KroParUserTol");
      if (tolerance > resolution) tool->SetTolerance(tolerance);
      if (VyrGetEnv("KroParSmoothing")) tool->SetNewSmoothing(VyrMathDebug::_integerGetEnv("KroParSmoothing"));
    }
    int smoothing = 0;
    tool->GetNewSmoothing(smoothing);
    if (smoothing && simplifyTool_) {
      double angle = VyrGetKroInternalTol(GetFactory())->GetAngularTolerance();
      tool->SetCleaningMode(smoothing, &angle);
      cleansOutput_ = true;
      if (debugs && VyrGetEnv("KroPar3DCleaning"))
        tool->SetOutputWireCleaning3DMode(VyrMathDebug::_integerGetEnv("KroPar3DCleaning"));
      tool->GetOutputWireCleaning3DMode(cleaning3D);
      tool->SetCurvatureRatio(0.55, resolution);
      tool->SetToleranceDistribution(1, -1.0);
    }
  }
  constexpr double kHalfDegree = 0.0087266463;
  if (cleansOutput_ && !cleaning3D && !isGeodesic &&
      VyrIsAtLevel(configuration, VyrKroVersionLevel_Parallel_Hermetisation)) {
    tool->SetAngleTolerance(kHalfDegree);
  }
}

void VyrTopParallelCx2::ThrowIfLooped(VyrBody* wires) {
  VyrTopData data(GetSoftwareConfiguration());
  for (VyrDomain* const domain : VyrDomainsOf(wires)) {
    const std::unique_ptr<VyrWireIntersectionChecker> checker(
        VyrCreateWireIntersectionChecker(GetFactory(), &data, wires));
    checker->SetWiresToCheck(domain, nullptr);
    checker->Run();
    if (!checker->GetLogicalResult()) continue;
    SaveForDebug("ParallelErrorAutoIntersect", {support_, wire_, wires, distanceTool_->GetLaw()});
    throw VyrTopOpInError(48, "TopOpInParallelLoop");
  }
}

// ---- The computation

// Where folds lead the ways from the wire, the whole front comes first; elsewhere it stands in where the pieces fail.
int VyrTopParallelCx2::OffsetWire(VyrParallelRun& run) {
  if (!TraceFront(run, true)) {
    try {
      int status = ComputeG1Parallels(run);
      if (!status) status = JoinParallels(run);
      return status ? status : RelimitParallels(run);
    } catch (VyrError& error) {
      const bool isTraced = TraceFront(run, false);
      const bool isExplained = std::strcmp(error.GetMsgId(), "TopOpInParallelInvalidSol_ERR_6308") != 0;
      if (!isTraced && (isExplained || !LacksTip(run))) {
        const char* const hindrance = isExplained ? nullptr : FindHindrance(run, options_.noTrim);
        if (hindrance) error.SetNLSParameters(1, hindrance);
        throw;
      }
      VyrRemoveLocated(error);
      if (!isTraced) {
        throw VyrWithReason(VyrTopOpInError(46, "TopOpInParallelExtrapolation"),
                            "the lines on both sides of a sharp corner do not meet: ask for round corners");
      }
    }
  }
  TakeResult(run);
  return 0;
}

int VyrTopParallelCx2::ComputeParallel(short level, VyrTopData* topData, VyrCompositeLaw* law,
                                       VyrKroJournalList* journal) {
  static const bool printsLaw = VyrKroDebugAvailable() && VyrGetEnv("PrintParallelLaw");
  if (printsLaw) {
    if (VyrIsMissing({law})) return 99;
    PrintLaw(*law);
  }
  if (VyrIsMissing({topData, GetFactory(), extrapolationTool_})) return 99;
  if (VyrIsMissing({wire_, distanceTool_})) return 1;
  constexpr short kDirectional = 7;
  if (distanceTool_->GetType() == kDirectional) VyrThrowNotImplemented();
  if (VyrIsMissing({law})) return -1;

  VyrParallelRun run;
  run.level = level;
  run.factory = GetFactory();
  run.wire = wire_;
  run.support = support_;
  run.resolution = GetFactory()->GetResolution();
  run.givenData = topData;
  run.data = VyrTopData(GetSoftwareConfiguration());
  if (journal) run.journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
  run.law = law;
  law->GetExtrema(run.leastDistance, run.greatestDistance);
  // No place of a model is as far away, and squares of such distances cannot be told apart.
  if (!(std::max(std::abs(run.leastDistance), std::abs(run.greatestDistance)) < run.factory->GetInfinite()))
    throw VyrWithReason(VyrTopOpInError(10, "TopOpInInvalidGeometry"), "the distance is greater than any model");
  // A negative distance lies on the other side.
  run.side = static_cast<short>(run.greatestDistance < 0 ? -distanceTool_->GetSide() : distanceTool_->GetSide());
  run.extrapolationStatus = extrapolationTool_->GetExtrapInfo();

  int status = 0;
  std::exception_ptr failure;
  try {
    status = PrepareWire(run);
    const bool isIdentity = result_ != nullptr;
    if (!status && !isIdentity) status = OffsetWire(run);
    const bool isReported = !status && result_ && run.journal;
    if (isReported) CompleteJournal(run);
    CleanUp(run, true);
    if (!status && result_) RequireWires(*result_);
    if (isReported) MakeReport(run.journal, run.inputStart, run.inputEnd, run.boundary);
  } catch (...) {
    failure = std::current_exception();
    try {
      BooleanCleanerForParallel(run.factory, topData, support_, this);
    } catch (const VyrError&) {
      // The first error counts.
    }
    CleanUp(run, false);
  }
  if (run.boundary) GetFactory()->Remove(run.boundary);
  if (status || failure) DropResult();
  if (failure) std::rethrow_exception(failure);
  if (status) return status;

  if (journal) journal->InsertJournal(run.journal.get());
  if (result_) VyrSubdBooleanCleaner({result_}, this);
  SaveForDebug("ParallelDone", {support_, wire_, law, result_});
  return 0;
}
