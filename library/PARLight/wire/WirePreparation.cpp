/*
 * Gets the input wire ready for offsetting: lays it on the support, cleans or cuts it, splits it
 * into tangent pieces and registers one parallel for each piece. PrepareWire drives these steps on
 * the shared run, whose working body each step may replace. The cleaning options come first
 * because the laying step reads them. When the offset distance is negligible, CheckIfIdentity sets
 * the result itself and the preparation ends there. A laid wire or a set of pieces that is missing
 * throws NothingToOffset.
 */
#include "WirePreparation.h"

#include <algorithm>
#include <cmath>

#include "LawBreaks.h"
#include "LayDownForParallel.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCompositeLaw.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrGetBoundingWires.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroContainer.h"
#include "VyrKroOutput.h"
#include "VyrLawUtilities.h"
#include "VyrParallelRun.h"
#include "VyrScratch.h"
#include "VyrSelectCurveParallelTool.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopDistanceTool.h"
#include "VyrTopOperator.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrWire.h"
#include "VyrWireAnalysis.h"
#include "WireExtremities.h"

namespace {

// Half a degree in radians. It is the default angle for a corner and, squared, the limit for the
// squared sine where a closed wire meets itself.
constexpr double kHalfDegree = 0.0087266463;

// Runs forth and back over the same edges.
bool IsThickWire(const VyrBody* wire) {
  // A path over 3 vertices, run forth and back, has 4 edges, and 2 * 3 - 2 = 4. A closed square
  // has 4 edges and 4 vertices, which would need 6. Two edges are too few to tell.
  int vertices, edges, faces, volumes;
  wire->CountCells(vertices, edges, faces, volumes);
  return edges > 2 && edges == 2 * vertices - 2;
}

// In the order of the tangent pieces: the first one of a closed wire may begin before its start.
std::vector<VyrLaw*> SortMappings(std::vector<VyrLaw*> mappings, const VyrDomain& wire, const VyrDomain& firstPiece) {
  short sense = 1, inWire = 1;
  const VyrCell* const start = firstPiece.GetCell(1, &sense);
  for (std::size_t i = 0; i < mappings.size(); ++i) {
    // Mapping i belongs to cell i + 1 of the wire. The orientation is compared too, since one edge
    // may be in the wire once each way.
    if (wire.GetCell(static_cast<int>(i) + 1, &inWire) != start || inWire != sense) continue;
    // If the first piece starts at the third cell, A B C D becomes C D A B. Without a match the
    // order stays as it was.
    std::rotate(mappings.begin(), mappings.begin() + i, mappings.end());
    break;
  }
  return mappings;
}

// The distance tool tells how far wires may be simplified, and gets the shares of its tolerance.
RunCleaning RetrieveCleanOption(const ParallelTask& task) {
  RunCleaning cleaning;
  VyrTopDistanceTool* const tool = VyrTopDistanceTool::CastToTopDistanceTool(task.distanceTool);
  if (!tool) return cleaning;
  const bool isGeodesic = !tool->MeasuresInSpace();
  // Cleared before any early return below, so the tool does not keep settings from an earlier use.
  tool->SetCleaningMode(0, nullptr);
  tool->SetEdgeMaps(0, nullptr);
  if (!VyrIsAtLevel(task.configuration, isGeodesic ? VyrKroVersionLevel_ParallelGeodesic_InputClean
                                                   : VyrKroVersionLevel_Parallel_InputClean)) {
    return cleaning;
  }
  cleaning.cleansInput = true;
  const bool debugs = VyrKroDebugAvailable();
  if (debugs) {
    const double tolerance = VyrMathDebug::_realGetEnv("KroParUserTol");
    if (tolerance > task.resolution) tool->SetTolerance(tolerance);
    if (VyrGetEnv("KroParSmoothing")) tool->SetNewSmoothing(VyrMathDebug::_integerGetEnv("KroParSmoothing"));
  }
  int smoothing = 0;
  tool->GetNewSmoothing(smoothing);
  // Cleaning the output needs both a smoothing mode and a simplify tool; without them only the
  // input is cleaned.
  if (!smoothing || !task.simplifyTool) return cleaning;
  double angle = VyrGetKroInternalTol(task.factory)->GetAngularTolerance();
  tool->SetCleaningMode(smoothing, &angle);
  cleaning.cleansOutput = true;
  if (debugs && VyrGetEnv("KroPar3DCleaning"))
    tool->SetOutputWireCleaning3DMode(VyrMathDebug::_integerGetEnv("KroPar3DCleaning"));
  // Read back from the tool, since the debug setting above may have changed it.
  tool->GetOutputWireCleaning3DMode(cleaning.in3D);
  tool->SetCurvatureRatio(0.55, task.resolution);
  tool->SetToleranceDistribution(1, -1.0);
  if (!cleaning.in3D && !isGeodesic && VyrIsAtLevel(task.configuration, VyrKroVersionLevel_Parallel_Hermetisation)) {
    // ComputeG1Wires reads this angle back and then splits by it.
    tool->SetAngleTolerance(kHalfDegree);
  }
  return cleaning;
}

void LayDownWire(VyrParallelRun& run) {
  const auto journal =
      VyrRef<VyrKroJournalList>::Adopt(run.journal ? new VyrKroJournalList(run.configuration) : nullptr);
  VyrTopData data(run.configuration, journal.get());
  VyrScratch<VyrBody> split(run.factory, nullptr);
  if (run.IsAtLevel(VyrKroVersionLevel_ParallelManagePointDiscontinuityEnhanced) && run.law->HasPointDiscontinuities())
    split.Replace(SplitAtPointDiscontinuities(run, run.journal.get()));

  const bool simplifies = run.cleaning.cleansOutput || !run.IsAtLevel(VyrKroVersionLevel_Parallel_SimplifLayDown);
  VyrBody* const given = split.Get() ? split.Get() : run.wire;
  VyrBody* laid = nullptr;
  LayDownForParallel(run.factory, &data, given, run.support, laid, run.options.layDownTolerance, simplifies);
  if (VyrIsMissing({laid})) throw NothingToOffset();
  // Laying down may hand back the split body itself. It must be kept before Replace drops the
  // scratch body, or the working wire would go with it.
  if (laid == split.Get()) split.Keep();
  split.Replace(nullptr);
  run.working.body = laid;

  // False only when the law stays near zero throughout. With a least distance of -5 and a greatest
  // of 0 the first test fails, but the span of 5 passes the second.
  const bool offsets =
      run.resolution <= std::abs(run.greatestDistance) || run.resolution <= run.greatestDistance - run.leastDistance;
  if (journal && (laid != run.wire || !offsets)) run.journal->InsertJournal(journal.get());
}

// One wire for each tangent piece of the working wire; isG1 when there is no corner at all.
VyrBody* ComputeG1Wires(const ParallelTask& task, VyrBody* body, bool& isG1) {
  VyrGeoFactory* const factory = task.factory;
  double angle = 0;
  const auto* const tool = VyrTopDistanceTool::CastToTopDistanceTool(task.distanceTool);
  const bool hasAngle =
      tool && tool->GetAngleTolerance(angle) && task.IsAtLevel(VyrKroVersionLevel_Parallel_Hermetisation);
  VyrSoftwareConfiguration* const configuration =
      task.IsAtLevel(VyrKroVersionLevel_Sweep_DeploySoftwareConfigurationV12) ? task.configuration : nullptr;
  angle = hasAngle ? std::max(angle, kHalfDegree) : kHalfDegree;
  // Where a break may have the angle, the gap that it opens must not count.
  const double ends[2] = {-factory->GetInfinite(), factory->GetInfinite()};
  // At distance d a break of angle a opens a gap of about d * a. With a resolution of 0.001 and an
  // angle of 0.1 the constant distance is 0.01, so a break up to that angle stays within the
  // resolution.
  const double offsets[2] = {task.resolution / angle, task.resolution / angle};
  // Lives as long as the analysis that uses it, and goes at the end of this method.
  const VyrScratch<VyrLaw> least(
      factory, hasAngle ? VyrLawUtilities(factory).CreatePiecewiseConstantLaw(2, ends, offsets) : nullptr);
  VyrWireAnalysis analysis(static_cast<VyrWire*>(body->GetDomain(1)), hasAngle ? least.Get() : task.law,
                           task.IsAtLevel(VyrKroVersionLevel_Parallel_MappingLaw), configuration);
  if (hasAngle) {
    analysis.SetCircleTreatmentOn(task.law);
    analysis.AcceptSmoothVertices(true);
  } else if (task.IsAtLevel(VyrKroVersionLevel_ParallelManagePointDiscontinuity)) {
    analysis.SetCircleTreatmentOn(task.law);
  }
  analysis.SetSupport(task.support);
  VyrTopData silent(task.configuration);
  VyrSelectCurveParallelTool selector(factory, &silent, body, task.support, task.distanceTool);
  if (task.IsAtLevel(VyrKroVersionLevel_Parallel_CurveConsistency)) analysis.SetSelectTool(&selector);
  VyrBody* const wires = analysis.SplitWireToG1Wires(factory, angle);
  // A single piece is not proof enough, since the split may have allowed a wider angle; the wire
  // is checked again at half a degree.
  isG1 = (!wires || wires->GetNbDomains() < 2) && analysis.IsG1(kHalfDegree);
  return wires;
}

void CutWorkingWire(VyrParallelRun& run) {
  MappedWire mapped = CutOnLawDiscontinuity(run, run.working.body, run.journal.get());
  run.working.mappings = std::move(mapped.mappings);
  if (!mapped.cut) return;
  // An intermediate body goes once its cut version replaces it, but the caller's own wire is left
  // alone.
  if (run.working.body != run.wire) run.factory->Remove(run.working.body);
  run.working.body = mapped.cut;
}

}  // namespace

void PrepareWire(VyrParallelRun& run) {
  WorkingWire& working = run.working;
  working.isThick = run.IsAtLevel(VyrKroVersionLevel_Parallel_ThickWireImpl) && IsThickWire(run.wire);
  run.cleaning = RetrieveCleanOption(run);
  LayDownWire(run);
  double distance = 0;
  // Also sets distance for a constant law. For a varying one it stays 0, which later makes the
  // closing check evaluate the law itself.
  if (CheckIfIdentity(run, distance)) return;

  if (!VyrAs<VyrWire>(working.GetWire())) throw VyrTopOpInError("TopOpInNonWireBody_ERR_5009");
  if (run.cleaning.cleansInput) {
    CleanInputWire(run);
  } else {
    CutWorkingWire(run);
  }
  bool isG1 = false;
  working.pieces = ComputeG1Wires(run, working.body, isG1);
  if (VyrIsMissing({working.pieces})) throw NothingToOffset();
  working.pieceMappings = SortMappings(working.mappings, *working.GetWire(), *working.pieces->GetDomain(1));
  working.isClosedG1 = CheckIfOnlyOneClosedG1Wire(run, working.pieces, working.pieceMappings, distance, isG1);
  const int count = working.pieces->GetNbDomains();
  // mapping counts the cells of the pieces before this one: pieces of 3 and 2 cells start at 0 and
  // 3. The cells are added before i moves on.
  for (int i = 1, mapping = 0; i <= count; mapping += working.pieces->GetDomain(i++)->GetNbCells()) {
    run.parallels.push_back(run.MakePiece(i, mapping));
  }

  if (auto* const wire = VyrAs<VyrWire>(run.wire->GetDomain(1))) wire->GetExtremities(run.inputStart, run.inputEnd);
  VyrTopData silent(run.configuration);
  // A result other than zero counts as failure; whatever was built is removed, so the boundary is
  // complete or null.
  if (VyrGetBoundingWires(run.factory, &silent, run.support, run.boundary) && run.boundary) {
    run.factory->Remove(run.boundary);
    run.boundary = nullptr;
  }
  const VyrTopDistanceTool* const tool = VyrTopDistanceTool::CastToTopDistanceTool(run.distanceTool);
  if (tool && tool->IsAutoParallelRequested() && count > 1)
    VyrKroOutput::GetOut() << "AutoPar: G1 wires are more than 1!! " << count << "\n";
}

bool CheckIfIdentity(VyrParallelRun& run, double& distance) {
  const double least = run.leastDistance, greatest = run.greatestDistance;
  if (greatest - least >= run.resolution) {
    const auto* const wire = VyrAs<VyrWire>(run.wire->GetDomain(1));
    if (!wire) throw VyrTopOpInError("TopOpInNonWireBody_ERR_5009");
    // With a varying law the two ends of a closed wire could get different distances, so this
    // needs jumps to be allowed.
    if (wire->IsClosed() && !run.options.allowsJumps) throw VyrTopOpInError("TopOpInParallelClosedWire_ERR_6301");
    return false;
  }
  distance = VyrIsAtLevel(run.configuration, VyrKroVersionLevel_Parallel_NegativeLawCst)
                 ? std::abs(least + greatest) / 2
                 : least / 2 + greatest;
  if (distance >= run.resolution) return false;

  VyrBody* const wires = run.working.body;
  VyrUnfinishedBody same(run.factory);
  // When frozen, the result takes the domains of the working wire as they are; otherwise it gets a
  // duplicate that the journal records.
  if (run.op->GetFreezeMode() == VyrBodyFreezeOn) {
    for (VyrDomain* const domain : VyrDomainsOf(wires)) same.Get()->AddDomain(domain, 3);
  } else {
    VyrTopData data(run.configuration, run.journal.get());
    // The cells are touched before the duplicator runs, since TransferTouch carries those marks
    // over to the copies.
    for (VyrVertex* const vertex : VyrCellsOf<VyrVertex>(wires)) vertex->Touch(wires);
    if (VyrDomain* const wire = wires->GetDomain(1)) wire->Touch(wires);
    const std::unique_ptr<VyrSmartBodyDuplicator> copies(same.Get()->CreateSmartDuplicator(wires, &data));
    copies->TransferTouch(1);
    copies->Run();
  }
  run.result = same.Keep();
  return true;
}

bool CheckIfOnlyOneClosedG1Wire(const ParallelTask& task, VyrBody* pieces, const std::vector<VyrLaw*>& mappings,
                                double distance, bool isG1) {
  // The number of pieces is tested on the split wire, but closedness on the input wire.
  if (pieces->GetNbDomains() != 1 || !task.wire->GetDomain(1)->IsClosed()) return false;
  constexpr int kAsksTangents = 3, kAsksPieces = 10;
  if (!task.IsAtLevel(kAsksTangents)) return isG1;
  VyrBody* const body = task.IsAtLevel(kAsksPieces) ? pieces : task.wire;
  VyrMathVector start, end;
  VyrEdge* edge = nullptr;
  GetMathWireTangent(body, 1, start, edge);
  GetMathWireTangent(body, 2, end, edge);
  const double cosine = start * end, squareSine = 1 - cosine * cosine;
  // Opposite tangents have a sine of 0 as well, so the sign of the cosine must rule them out.
  if (cosine <= 0 || squareSine >= kHalfDegree * kHalfDegree) return false;

  // A distance this small comes from a varying law, for which CheckIfIdentity gave none, so the
  // law is evaluated where the wire begins.
  if (distance <= task.resolution) {
    if (mappings.empty()) return true;
    const auto* const wire = VyrAs<VyrWire>(body->GetDomain(1));
    if (VyrIsMissing({wire, mappings[0]})) return false;
    short inWire = 1;
    const auto* const first = static_cast<VyrEdge*>(wire->GetCell(1, &inWire));
    const VyrCrvLimits limits = first->GetLimits();
    const bool isReversed = inWire * first->GetGeometryOrientation() < 0;
    // An edge that runs backwards in the wire begins at its high limit.
    distance = task.law->EvalThrough(*mappings[0], (isReversed ? limits.GetHigh() : limits.GetLow()).GetParam());
  }
  // The gap at the closing point is about distance times sine. With 10 and 0.00005 it is 0.0005,
  // below a resolution of 0.001, so the wire counts as closed and smooth. Squares avoid a root.
  return task.resolution * task.resolution > distance * distance * squareSine;
}
