#include <fcntl.h>
#include <unistd.h>

#include "VyrBody.h"
#include "VyrErrors.h"
#include "VyrFiles.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrTopHealCanonicalXMgr.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealContext.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealErrors.h"
#include "VyrTopHealOpeImp.h"
#include "VyrTopHealSwitch.h"
#include "VyrTopHealUtilities.h"

// What a run does with its options before it starts, and what it prints for debugging.

namespace {
// An empty file of the user's own: a link that somebody has put there is not followed.
bool CreatePrivateFile(const VyrString& path) {
  const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_NOFOLLOW | O_CLOEXEC, S_IRUSR | S_IWUSR);
  if (file < 0) return false;
  close(file);
  return true;
}
}  // namespace

void VyrTopHealOpeImp::CheckOptions() const {
  const bool hasPoints =
      !targetPoints_.empty() || !approxPoints_.empty() || !transfoPoints_.empty() || !borderPoints_.empty();
  const bool hasResCurves = !resCurves_.empty();
  const bool simplifiesCells = simplifEdgeMode_ || simplifFaceMode_;
  const bool createsGaps = gapCreationTolerance_ > 0;
  const bool hasCrt = crt_ != -1;
  const bool hasIsoParametricEdges = isoParametricEdges_.Size() != 0;
  const bool hasFolds = !edgeFolds_.empty() || !vertexFolds_.empty();

  Refuse(healEdgesOnly_ && !globalHealing_);
  Refuse(sketcherMode_ && (stepMode_ || !flexibleMode_));
  Refuse(flexibleMode_ ? keepFPC_ : hasPoints || hasResCurves);
  Refuse(globalHealing_ && (hasPoints || hasResCurves || flexibleMode_));
  Refuse(!flexibleMode_ && (simplifFaceMode_ || (simplifEdgeMode_ && xSimplifMode_ == 0)));
  Refuse(xSimplifMode_ != 0 &&
         (flexibleMode_ || globalHealing_ || sketcherMode_ || replaceFrontier_ || keepFPC_ || createsGaps));
  Refuse(allowGapReport_ && xSimplifMode_ == 0);
  Refuse(nonManifoldModel_ && simplifiesCells);
  Refuse(accesCheckRes_ && !autoLightMode_);
  Refuse(fixedCanonicalTangentEdges_.Size() && canonicalTangentEdges_.Size());
  Refuse(createsGaps &&
         (!flexibleMode_ || (!hasIsoParametricEdges && !laydownSmoothBordersCalled_ && faceTransfos_.empty())));
  Refuse(isoParametricLevel_ == 1 && hasIsoParametricEdges);
  Refuse(workingBody_ && !flexibleMode_);
  Refuse(replaceFrontier_ && (!flexibleMode_ || simplifiesCells || createsGaps || keepFPC_));
  Refuse(!laydowns_.empty() && (!flexibleMode_ || hasIsoParametricEdges || (isoParametricLevel_ == 1 && !hasCrt)));
  Refuse(errorDiagnosisLevel_ != 0 && (replaceFrontier_ || !flexibleMode_));
  Refuse(laydownSmoothBordersCalled_ && (!flexibleMode_ || hasIsoParametricEdges || isoParametricLevel_ == 1 ||
                                         replaceFrontier_ || workingBody_ || canonicalTangentEdges_.Size()));
  Refuse(invarMode_ < 0 || invarMode_ > 2);
  Refuse(wireMode_ && !flexibleMode_);
  Refuse(allShells_ && (flexibleMode_ || !globalHealing_ || shell_));
  Refuse(errorBodyRequired_ &&
         (!flexibleMode_ || errorDiagnosisLevel_ != 0 || (isoParametricLevel_ != 1 && !wireMode_)));
  Refuse(vanishingFaces_.Size() && !vanishingEdges_.Size() && adjFaceChanges_.empty());
  Refuse(!hasCrt && (vanishingFaces_.Size() || vanishingEdges_.Size() || !adjFaceChanges_.empty() || hasFolds));
  Refuse(vanishingFaces_.Size() && hasFolds);
  Refuse(hasCrt && (simplifiesCells || laydownSmoothBordersCalled_));
  Refuse(hasInconsistentInput_ && flexibleMode_);
  Refuse(scarEdges_.Size() && globalHealing_);
}

void VyrTopHealOpeImp::OptionInitialization() {
  CheckOptions();
  context_->SetSoftwareLevel(softwareLevel_);
  if (errorBodyRequired_) errorDiagnosisLevel_ = 1;
  context_->SetErrorDiagnosisLevel(errorDiagnosisLevel_);
  if (crt_ != -1) {
    crt_ = vanishingFaces_.Size() ? 200 : !edgeFolds_.empty() ? 300 : 100;
    // How the result takes faces between folded edges is not known.
    if (crt_ == 300) throw VyrTopOpIntError("TopOpIntNotImplemented");
    context_->SetCRT(crt_);
  }
  if (freezesInput_) body_->Freeze();
  context_->SetSmoothOnly(!sasMode_ && softwareLevel_ < VyrKroVersionLevel_TopHeal_SharpEdges);
  if (scarEdges_.Size()) context_->SetHealSpecifiedEdgesOnly(true);
  context_->SetHealFreeBorders(healFreeBorders_);
  if (softwareLevel_ >= VyrKroVersionLevel_TopHeal_RecupGapStocke) context_->SetRecupGapStocke(true);
  if (isoParametricEdges_.Size()) isoParametricLevel_ = 2;
  context_->SetIsoParametricLevel(isoParametricLevel_);
  if (gapCreationTolerance_ > 0) context_->SetGapCreationTolerance(gapCreationTolerance_);
  if (edgeGapTriggerValue_ > 0) context_->SetEdgeGapTriggerValue(edgeGapTriggerValue_);
  if (vertexGapTriggerValue_ > 0) context_->SetVertexGapTriggerValue(vertexGapTriggerValue_);
}

void VyrTopHealOpeImp::DebugInit() {
  if (VyrTopHealIsSwitched("VyrTopHeal_PerfoMode", "No")) perfoMode_ = false;
  if (VyrTopHealIsSwitched("VyrTopHeal_PerfoPrioritaire")) perfoMode_ = true;
  context_->SetDbgMode(dbgMode_);
  if (VyrTopHealIsSwitched("VyrTopHeal_ForSTEP") || VyrTopHealIsSwitched("VyrTopHeal_ForSTEP", "YES")) stepMode_ = true;
  context_->SetSTEPMode(stepMode_);
  freezesInput_ = VyrTopHealIsSwitched("VyrTopHeal_ForFreeze");
  if (globalHealing_) {
    if (VyrTopHealIsSwitched("VyrTopHeal_LargerGaps") ||
        softwareLevel_ >= VyrKroVersionLevel_TopHeal_R27SP1_LargerGaps_1) {
      largerGapsLevel_ = 1;
    }
    if (largerGapsLevel_ != 0) context_->SetLargerGapsMode(largerGapsLevel_);
    context_->SetGlobalHealing(true);
  }
  if (VyrTopHealIsSwitched("VyrTopHeal_CovLgg")) largerGapsLevel_ = 1;
  if (VyrTopHealIsSwitched("VyrTopHeal_CovEvalR")) {
    context_->SetSurfaceAnalyse(true);
    context_->SetOffsetAnalyse(true);
    context_->SetIsoparAnalyse(true);
    context_->SetEdgeGapAnalyse(true);
    if (shell_) EdgeGapAnalyse(factory_, configuration_, shell_, body_, false);
  }
  if (container_->GetDumpLevel() >= 10) OpenDebugFile();
}

void VyrTopHealOpeImp::OpenDebugFile() {
  const VyrString path = VyrMakePath(VyrGetTempDirectory(), "_HealingDbg.txt");
  if (!CreatePrivateFile(path)) return;
  debugPath_ = path;
  container_->SetDumpStream(path.c_str());
  constexpr char line[] = "====================================================================================\n";
  VyrKroOutput(path.c_str()) << line << line
                             << "==================                Debug pour Healing                 "
                                "===============\n"
                             << line << line;
}

// ---- After the run

void VyrTopHealOpeImp::DumpStats() {
  if (allShells_) return;
  VyrKroOutput& out = VyrKroOutput::GetOut();
  if (perfoMode_) {
    if (dbgModeLight_) DumpReducedStats(out);
    return;
  }
  if (!evaluationDone_) EvalResults();
  const auto write = [this](VyrKroOutput& to) {
    to << "\n---------------------- Stats for Healing ----------------------"
       << "\n NbXKo     = " << GetNbIntersectionsKO() << "\n NbEdgGaps = " << nbEdgeGaps_
       << "\n EdgMaxGap = " << edgeMaxGap_ << "\n EdgSumGap = " << edgeSumGaps_ << "\n NbVtxGaps = " << nbVertexGaps_
       << "\n VtxMaxGap = " << vertexMaxGap_ << "\n VtxSumGap = " << vertexSumGaps_ << "\n"
       << std::string(63, '-') << "\n"
       << std::string(63, '-') << "\n";
  };
  write(out);
  if (!debugPath_.empty()) {
    VyrKroOutput file(debugPath_.c_str());
    write(file);
  }
  EdgeGapAnalyse(factory_, configuration_, container_->GetResultHolder(), container_->GetResultBody(), false);
  DumpStats2();
}

void VyrTopHealOpeImp::DumpReducedStats(VyrKroOutput& out) {
  int nbHealed = 0, nbFailed = 0;
  for (int i = 1; i <= container_->GetNbHealEdges(); ++i) {
    const VyrTopHealEdge* const edge = container_->GetHealEdge(i);
    nbHealed += edge->IsHealed();
    nbFailed += edge->GetNbKO() == 1;
  }
  constexpr char kTitle[] = "\n--------------------    Stats reduites   ----------------------";
  out << "Mode perfo : Stats reduites!\n"
      << kTitle << "\n Nb Edges recalculees       = " << nbHealed << "\n Nb X KOs                   = " << nbFailed;
  if (nbHealed + nbFailed > 0) {
    out << (nbHealed ? "\n TOPHEAL a traite " : "\n TOPHEAL aurait du traiter ") << nbHealed << " Edges sur "
        << nbHealed + nbFailed;
  }
  out << kTitle << "\n";
}

void VyrTopHealOpeImp::DbgWrt() {
  if (container_->GetDumpLevel() != 1) return;
  VyrKroOutput& out = VyrKroOutput::GetOut();
  out << "\n\n---  Correspondance anciennes et nouvelles edges  ---"
      << "\n-----------------------------------------------------";
  for (int i = 1; i <= container_->GetNbHealEdges(); ++i) {
    VyrTopHealEdge* const edge = container_->GetHealEdge(i);
    if (!edge->IsModified()) continue;
    out << "\nEdge : " << edge->GetEdge()->GetTag() << " devient : " << edge->GetResultEdge()->GetTag();
  }
  out << "\n\n\n";
}
