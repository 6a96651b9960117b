/*
 * Prepares the settings of a run and reports on it afterwards. OptionInitialization first has
 * CheckOptions refuse combinations that do not go together, then derives further modes and passes
 * settings on to the context. DebugInit lets named switches override the debug flags and may open
 * a debug file. After the run, DumpStats and DbgWrt print statistics and the old and new edges,
 * guided by the same debug flags and the container's dump level.
 */
#include <fcntl.h>
#include <unistd.h>

#include "SaveForDebug.h"
#include "VyrBody.h"
#include "VyrErrors.h"
#include "VyrFiles.h"
#include "VyrIsAtLevel.h"
#include "VyrKroOutput.h"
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
  // O_NOFOLLOW makes open fail when the last part of the path is a symbolic link, and O_TRUNC
  // empties a file left by an earlier run. The descriptor is closed at once, since later output
  // opens the file again by its path.
  const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_NOFOLLOW | O_CLOEXEC, S_IRUSR | S_IWUSR);
  if (file < 0) return false;
  close(file);
  return true;
}
}  // namespace

// Each Refuse states a condition that must not hold, so a new option needs its forbidden partners
// listed here. Nothing is changed, and the modes are judged as the caller set them, before
// OptionInitialization derives others.
void VyrTopHealOpeImp::CheckOptions() const {
  const bool hasPoints = !inputs_.targetPoints.empty() || !inputs_.approxPoints.empty() ||
                         !inputs_.transfoPoints.empty() || !inputs_.borderPoints.empty();
  const bool hasResCurves = !inputs_.resCurves.empty();
  const bool simplifiesCells = modes_.simplifiesEdges || modes_.simplifiesFaces;
  const bool createsGaps = modes_.gapCreationTolerance > 0;
  const bool hasCrt = modes_.crt != 0;
  const bool hasIsoParametricEdges = inputs_.isoParametricEdges.Size() != 0;
  const bool hasFolds = !inputs_.edgeFolds.empty() || !inputs_.vertexFolds.empty();

  // Both levels are switches in number form: 0 and 1 pass, 2 or -1 is refused.
  for (const short level : {options_.surfaceExtrapolationLevel, options_.frsLevel}) Refuse(level != 0 && level != 1);
  Refuse(options_.healEdgesOnly && !options_.globalHealing, "only a global healing leaves vertices out");
  Refuse(options_.sketcherMode && (options_.stepMode || !options_.flexibleMode));
  // The condition depends on the kind of run. A flexible one may have points and result curves but
  // not keepFPC; any other may have keepFPC but neither points nor curves.
  Refuse(options_.flexibleMode ? options_.keepFPC : hasPoints || hasResCurves);
  Refuse(options_.globalHealing && (hasPoints || hasResCurves || options_.flexibleMode));
  // Together with the next check this splits edge merging in two: mode 0 needs a flexible run, and
  // any other mode needs a run that is not flexible. Merging faces is left to flexible runs.
  Refuse(!options_.flexibleMode &&
         (modes_.simplifiesFaces || (modes_.simplifiesEdges && modes_.simplificationMode == 0)));
  Refuse(modes_.simplificationMode != 0 && (options_.flexibleMode || options_.globalHealing || options_.sketcherMode ||
                                            modes_.replacesFrontier || options_.keepFPC || createsGaps));
  Refuse(modes_.reportsGaps && modes_.simplificationMode == 0);
  Refuse(options_.sketcherMode && simplifiesCells);
  Refuse(modes_.checksResult && !modes_.isAutoLight);
  Refuse(inputs_.fixedTangentEdges.Size() && inputs_.tangentEdges.Size());
  // Creating gaps needs a flexible run and something that causes them: isoparametric edges, a
  // laydown or transformed faces. A tolerance of 0 counts as not asking for gaps.
  Refuse(createsGaps &&
         (!options_.flexibleMode || (!hasIsoParametricEdges && !modes_.laydownIsSet && inputs_.faceTransfos.empty())));
  // Level 1 and a list of edges exclude each other as input. When edges are given,
  // OptionInitialization sets the level to 2 itself.
  Refuse(modes_.isoParametricLevel == 1 && hasIsoParametricEdges);
  Refuse(workingBody_ && !options_.flexibleMode);
  Refuse(modes_.replacesFrontier && (!options_.flexibleMode || simplifiesCells || createsGaps || options_.keepFPC));
  Refuse(!inputs_.laydowns.empty() &&
         (!options_.flexibleMode || hasIsoParametricEdges || (modes_.isoParametricLevel == 1 && !hasCrt)));
  Refuse(modes_.errorDiagnosisLevel != 0 && (modes_.replacesFrontier || !options_.flexibleMode));
  Refuse(modes_.laydownIsSet && (!options_.flexibleMode || hasIsoParametricEdges || modes_.isoParametricLevel == 1 ||
                                 modes_.replacesFrontier || workingBody_ || inputs_.tangentEdges.Size()));
  Refuse(modes_.invarMode < 0 || modes_.invarMode > 2);
  Refuse(modes_.wireMode && !options_.flexibleMode);
  Refuse(options_.allShells && (options_.flexibleMode || !options_.globalHealing || shell_),
         "without a shell of its own the whole body is healed: SetGlobalHealing(1)");
  // An error body is asked for with the diagnosis level still 0, because OptionInitialization
  // raises it to 1 afterwards. Checking the options again after that step would refuse the same
  // run. It also takes isoparametric level 1 or wire mode.
  Refuse(modes_.wantsErrorBody && (!options_.flexibleMode || modes_.errorDiagnosisLevel != 0 ||
                                   (modes_.isoParametricLevel != 1 && !modes_.wireMode)));
  // Vanishing faces have to come with vanishing edges or changes of adjacent faces. The next check
  // ties all of these, and the folds, to a crt other than 0.
  Refuse(inputs_.vanishingFaces.Size() && !inputs_.vanishingEdges.Size() && inputs_.adjFaceChanges.empty());
  Refuse(!hasCrt && (inputs_.vanishingFaces.Size() || inputs_.vanishingEdges.Size() ||
                     !inputs_.adjFaceChanges.empty() || hasFolds));
  Refuse(inputs_.vanishingFaces.Size() && hasFolds);
  Refuse(hasCrt && (simplifiesCells || modes_.laydownIsSet));
  Refuse(hasInconsistentInput_ && options_.flexibleMode);
  Refuse(named_.scarEdges.Size() && options_.globalHealing, "either all gaps are healed or those of the given edges");
}

// The check comes first because the lines below overwrite modes that it tests, such as
// errorDiagnosisLevel and isoParametricLevel.
void VyrTopHealOpeImp::OptionInitialization() {
  CheckOptions();
  context_->SetSoftwareLevel(GetKroLevel(configuration_, ""));
  if (modes_.wantsErrorBody) modes_.errorDiagnosisLevel = 1;
  if (modes_.crt != 0) {
    // How the result takes faces between folded edges is not known.
    if (!inputs_.vanishingFaces.Size() && !inputs_.edgeFolds.empty()) throw VyrTopOpIntError("TopOpIntNotImplemented");
    // The context gets 200 when faces vanish and 100 otherwise, for instance when there are vertex
    // folds alone, whatever nonzero value modes_.crt has.
    context_->SetCRT(inputs_.vanishingFaces.Size() ? 200 : 100);
  }
  if (debug_.freezesInput) body_->Freeze();
  // Smooth-only holds outside SAS mode as long as the configuration has not reached the sharp
  // edges level. It decides whether ModelInitialization_std removes and freezes sharp cells.
  context_->SetSmoothOnly(!options_.sasMode && !VyrIsAtLevel(configuration_, VyrKroVersionLevel_TopHeal_SharpEdges));
  if (named_.scarEdges.Size()) context_->SetHealSpecifiedEdgesOnly(true);
  if (VyrIsAtLevel(configuration_, VyrKroVersionLevel_TopHeal_RecupGapStocke)) context_->SetRecupGapStocke(true);
  if (inputs_.isoParametricEdges.Size()) modes_.isoParametricLevel = 2;
}

void VyrTopHealOpeImp::DebugInit() {
  if (VyrTopHealIsSwitched("VyrTopHeal_PerfoMode", "No")) debug_.isFast = false;
  // Read after the switch that turns fast mode off, so this one wins when both are set.
  if (VyrTopHealIsSwitched("VyrTopHeal_PerfoPrioritaire")) debug_.isFast = true;
  context_->SetDbgMode(debug_.isOn);
  if (VyrTopHealIsSwitched("VyrTopHeal_ForSTEP") || VyrTopHealIsSwitched("VyrTopHeal_ForSTEP", "YES"))
    options_.stepMode = true;
  debug_.freezesInput = VyrTopHealIsSwitched("VyrTopHeal_ForFreeze");
  // For a global healing the level goes to the context too, whether it was set before or is raised
  // here by the switch or the configuration.
  if (options_.globalHealing) {
    if (VyrTopHealIsSwitched("VyrTopHeal_LargerGaps") ||
        VyrIsAtLevel(configuration_, VyrKroVersionLevel_TopHeal_R27SP1_LargerGaps_1)) {
      largerGapsLevel_ = 1;
    }
    if (largerGapsLevel_ != 0) context_->SetLargerGapsMode(largerGapsLevel_);
  }
  // Applies to any kind of healing and sets the member alone, after the context was told. It is
  // enough to make ModelInitialization_std check the result for larger gaps.
  if (VyrTopHealIsSwitched("VyrTopHeal_CovLgg")) largerGapsLevel_ = 1;
  if (VyrTopHealIsSwitched("VyrTopHeal_CovEvalR")) {
    context_->SetAnalyses(true);
    if (shell_) EdgeGapAnalyse(factory_, configuration_, shell_, body_, false);
  }
  if (debug_.isOn) SaveForDebug("TopHeal", {body_});
  if (container_->GetDumpLevel() >= 10) OpenDebugFile();
}

void VyrTopHealOpeImp::OpenDebugFile() {
  const VyrString path = VyrMakePath(VyrGetTempDirectory(), "_HealingDbg.txt");
  // Without the file, debug_.path stays as it was and no dump stream is set, so the run goes on.
  // DumpStats writes to a file only if that path is not empty.
  if (!CreatePrivateFile(path)) return;
  debug_.path = path;
  container_->SetDumpStream(path.c_str());
  constexpr char line[] = "====================================================================================\n";
  VyrKroOutput(path.c_str()) << line << line
                             << "==================                Debug pour Healing                 "
                                "===============\n"
                             << line << line;
}

// ---- After the run

void VyrTopHealOpeImp::DumpStats() {
  // In fast mode the full evaluation is left out: light debugging gets the reduced statistics,
  // other fast runs print nothing. EvalResults therefore runs only for the full text.
  if (options_.allShells) return;
  VyrKroOutput& out = VyrKroOutput::GetOut();
  if (debug_.isFast) {
    if (debug_.isLight) DumpReducedStats(out);
    return;
  }
  EvalResults();
  // One text for two targets, so that the console and the debug file show the same figures.
  const auto write = [this](VyrKroOutput& to) {
    to << "\n---------------------- Stats for Healing ----------------------"
       << "\n NbXKo     = " << GetNbIntersectionsKO() << "\n NbEdgGaps = " << edgeGaps_.count
       << "\n EdgMaxGap = " << edgeGaps_.greatest << "\n EdgSumGap = " << edgeGaps_.sum
       << "\n NbVtxGaps = " << vertexGaps_.count << "\n VtxMaxGap = " << vertexGaps_.greatest
       << "\n VtxSumGap = " << vertexGaps_.sum << "\n"
       << std::string(63, '-') << "\n"
       << std::string(63, '-') << "\n";
  };
  write(out);
  if (!debug_.path.empty()) {
    VyrKroOutput file(debug_.path.c_str());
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
    // Counts edges with exactly one KO, by adding the comparison as 0 or 1.
    nbFailed += edge->GetNbKO() == 1;
  }
  constexpr char kTitle[] = "\n--------------------    Stats reduites   ----------------------";
  out << "Mode perfo : Stats reduites!\n"
      << kTitle << "\n Nb Edges recalculees       = " << nbHealed << "\n Nb X KOs                   = " << nbFailed;
  // The share is left out when nothing was counted. With 7 healed and 3 failed edges the line
  // tells of 7 out of 10.
  if (nbHealed + nbFailed > 0) {
    out << (nbHealed ? "\n TOPHEAL a traite " : "\n TOPHEAL aurait du traiter ") << nbHealed << " Edges sur "
        << nbHealed + nbFailed;
  }
  out << kTitle << "\n";
}

void VyrTopHealOpeImp::DbgWrt() {
  if (debug_.isOn && container_->GetDumpLevel() >= 1) SaveForDebug("TopHeal", {container_->GetResultBodyIfAny()});
  // The list of edges belongs to dump level 1 exactly. Higher levels still save the result body
  // above when debugging is on, but leave here.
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
