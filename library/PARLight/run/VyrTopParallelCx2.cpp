// How a parallel runs. `ComputeParallel` lists the phases; what they make they hand on in one VyrParallelRun, each from
// a room of its own:
//   PrepareWire         `wire`: lays the wire down on the shell and parts it at its corners. Each tangent piece is a
//                       *guide*.
//   ComputeG1Parallels  `ribs`: offsets each guide by itself: *ribs* lead over the faces, edges that run against the
//                       guide, as behind a centre of curvature, are *twisted* and bridged (TwistBridge).
//   JoinParallels       `corners`: fills the corners that open (CornerFilling), with arcs or with tangents up to where
//                       they meet. The *extrapolation tool* does it, and so tells round corners from sharp ones.
//   RelimitParallels    `cuts`: cuts all of them against one another and drops what lies in *matter*, the band between
//                       the wire and the wanted distance.
//   JudgeParallels      `cuts`: looks for what is missing or too near in what is left.
//   TraceFront          `fronts`: draws the whole line at once (ShellFront). Along shells with folds and walls it takes
//                       the place of these four, as what lies behind a wall belongs to no single guide, and so it does
//                       past holes, over which guides would cut one another's lines. Elsewhere it does so where they
//                       fail; at a distance in space that is where the wire runs along an overhang (LevelLines).
//   DropHidden          `fronts`: parts it behind windows and notches, where along the shell no way leads.
//   CompleteJournal     `run`: leads, with MakeReport, from the wire's edges and the shell's faces to the result's
//                       edges.
// The *distance tool* measures in space or along the shell. Its law may vary along the wire; a *mapping* leads from an
// edge's curve to the place in the law. An end of the result is the *image* of one of the wire's ends, or it is cut or
// lies on the border of the shell (VyrExtremityCode, `ends`). VyrParallelOptions holds the options: one more is added
// there.

#include "VyrTopParallelCx2.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

#include "EndCuts.h"
#include "LayDownForParallel.h"
#include "ParallelCleaning.h"
#include "ParallelCorners.h"
#include "ParallelCuts.h"
#include "ParallelExtension.h"
#include "ParallelFront.h"
#include "ParallelReport.h"
#include "ParallelVerdict.h"
#include "RawParallels.h"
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
#include "VyrHostedRun.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrParallelRun.h"
#include "VyrRemoveLocated.h"
#include "VyrScratch.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrSubdBooleanCleaner.h"
#include "VyrTopDistanceTool.h"
#include "VyrWire.h"
#include "VyrWithReason.h"
#include "WirePreparation.h"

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
const char* FindHindrance(const ParallelTask& task) {
  if (task.Varies()) return "its pieces do not make one line: give it one distance";
  return task.options.noTrim ? "its pieces do not make one line: have it trimmed" : nullptr;
}

void RequireWires(const VyrBody& result) {
  for (const VyrDomain* const domain : VyrDomainsOf(&result)) {
    if (!VyrAs<VyrWire>(domain)) throw VyrTopOpIntError(0, "TopOpInNull");
  }
}

// The whole line takes the place of pieces that failed. Throws the error on where there is none.
void TraceInstead(VyrParallelRun& run, VyrError& error) {
  const bool isTraced = TraceFront(run, false);
  const bool isExplained = std::strcmp(error.GetMsgId(), "TopOpInParallelInvalidSol_ERR_6308") != 0;
  if (!isTraced && (isExplained || !LacksTip(run))) {
    const char* const hindrance = isExplained ? nullptr : FindHindrance(run);
    if (hindrance) error.SetNLSParameters(1, hindrance);
    throw;
  }
  VyrRemoveLocated(error);
  if (!isTraced) {
    throw VyrWithReason(VyrTopOpInError(46, "TopOpInParallelExtrapolation"),
                        "the lines on both sides of a sharp corner do not meet: ask for round corners");
  }
}

// Leaves the parallel in `run.relimited`.
void OffsetWire(VyrParallelRun& run) {
  if (TraceFront(run, true)) {
    if (!run.relimited) WarnThatNothingIsLeft(run);
    return;
  }
  try {
    ComputeG1Parallels(run);
    JoinParallels(run);
    RelimitParallels(run);
    JudgeParallels(run);
  } catch (VyrError& error) {
    TraceInstead(run, error);
  }
}

// What is left becomes the result: its cells are frozen, or new ones for a caller who wants to change them.
void TakeResult(VyrParallelRun& run) {
  if (!run.relimited || !run.relimited->GetNbDomains()) return;
  if (run.op->GetFreezeMode() == VyrBodyFreezeOn) {
    run.result = std::exchange(run.relimited, nullptr);
    run.result->Freeze(run.op);
  } else {
    VyrTopData data(run.configuration, run.journal.get());
    VyrScratch<VyrBody> copy(run.factory, run.factory->CreateBody());
    const std::unique_ptr<VyrSmartBodyDuplicator> copier(copy.Get()->CreateSmartDuplicator(run.relimited, &data));
    copier->SetFullDuplication(1);
    copier->TransferTouch(1);
    copier->Run();
    run.result = copy.Keep();
  }
  if (run.cleaning.in3D == 1) UpdateCellsThroughJournal(run.result, run.journal.get(), run.cleaning.keptCells);
}

void ComputeParallel(VyrParallelRun& run) {
  try {
    PrepareWire(run);
    const bool isIdentity = run.result != nullptr;
    if (!isIdentity) {
      OffsetWire(run);
      if (run.relimited) DropHidden(run);
      TakeResult(run);
    }
    const bool isReported = run.result && run.journal;
    if (isReported) CompleteJournal(run);
    run.Erase();
    if (run.result) RequireWires(*run.result);
    if (run.journal) CloseRemoved(*run.journal);
    if (isReported) MakeReport(run);
  } catch (...) {
    try {
      BooleanCleanerForParallel(run.factory, run.op->GetTopData(), run.support, run.op);
    } catch (const VyrError&) {
      // The first error counts.
    }
    throw;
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
  const VyrRef<VyrLaw> law = ownsLaw_ && distanceTool_ ? distanceTool_->GetGivenLaw() : nullptr;
  ownExtrapolationTool_.reset();
  ownDistanceTool_.reset();
  if (law) GetFactory()->Remove(law.get());
}

void VyrTopParallelCx2::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(wire_, VyrTopCheckJournalInputObject);
  AddInputBody(support_, VyrTopCheckJournalInputObject);
  VyrTopParallelImp::RequireDefinitionOfInputAndOutputObjects();
}

// ---- Exact run

ParallelTask VyrTopParallelCx2::GetTask() {
  ParallelTask task;
  task.op = this;
  task.options = options_;
  task.configuration = GetSoftwareConfiguration();
  task.factory = GetFactory();
  task.resolution = task.factory->GetResolution();
  task.wire = wire_;
  task.support = support_;
  task.distanceTool = distanceTool_;
  task.isAlongPlane = isAlongPlane_;
  task.extrapolationTool = extrapolationTool_;
  task.simplifyTool = simplifyTool_.get();
  task.law = distanceTool_->GetLaw();
  if (task.law) task.law->GetExtrema(task.leastDistance, task.greatestDistance);
  const short side = distanceTool_->GetSide();
  task.side = static_cast<short>(task.greatestDistance < 0 ? -side : side);
  return task;
}

int VyrTopParallelCx2::RunExactOperator() {
  constexpr int kNoTools = 99, kNoWire = 1, kNoLaw = -1;
  if (VyrIsMissing({distanceTool_, GetFactory(), extrapolationTool_})) return kNoTools;
  DropResult();
  constexpr short kTwistsAllowed = 10;
  if (VyrIsAtLevel(GetSoftwareConfiguration(), kTwistsAllowed)) options_.allowsTwists = 1;
  const ParallelTask task = GetTask();
  SaveForDebug("PbLaidOfParallel", {support_, wire_, task.law});
  if (VyrIsMissing({wire_})) return kNoWire;
  constexpr short kDirectional = 7;
  if (distanceTool_->GetType() == kDirectional) VyrThrowNotImplemented();
  if (VyrIsMissing({task.law})) return kNoLaw;
  static const bool printsLaw = VyrKroDebugAvailable() && VyrGetEnv("PrintParallelLaw");
  if (printsLaw) PrintLaw(*task.law);
  // No place of a model is as far away, and squares of such distances cannot be told apart.
  if (!(std::max(std::abs(task.leastDistance), std::abs(task.greatestDistance)) < task.factory->GetInfinite()))
    throw VyrWithReason(VyrTopOpInError(10, "TopOpInInvalidGeometry"), "the distance is greater than any model");

  // Cleaning and the extension up to the shell follow cells through the journal, also when the caller wants none.
  VyrParallelRun run(task, GetJournal() || simplifyTool_ || options_.extrapolationDirection);
  try {
    ComputeParallel(run);
  } catch (const NothingToOffset&) {
    return kNoWire;
  }
  result_ = std::exchange(run.result, nullptr);
  if (result_) VyrSubdBooleanCleaner({result_}, this);
  SaveForDebug("ParallelDone", {support_, wire_, task.law, result_});
  if (result_ && run.cleaning.in3D == 1) {
    UpdateCellsThroughJournal(result_, run.journal.get(), run.cleaning.keptCells);
    CleanOutputWire(task, result_, run.journal.get(), 0, 0, &run.cleaning.keptCells, true);
  }
  if (result_ && options_.extrapolationDirection) ExtrapolateUptoShell(task, result_, run.journal.get());
  if (run.journal) CloseRemoved(*run.journal);
  VyrHostedRun::Ask();  // the caller's journal learns nothing of a run that was stopped
  if (GetJournal()) GetJournal()->InsertJournal(run.journal.get());
  if (!isPart_) ReportCopies();
  if (result_) SetResult(result_);
  return 0;
}

void VyrTopParallelCx2::BuildCornerOffset(VyrBody** arcs, VyrBody** vertexBodies, const int* skip, VyrLaw** mappings) {
  BuildArcsAroundEnds(GetTask(), wire_, mappings, skip, arcs, vertexBodies);
}
