/*
 * Runs the operator on inputs that were collected earlier in members, and sets the result body.
 * Control goes from RunOperator through RunWithTurnedSeams to RunWithRetry, which builds a new
 * engine for each pass, feeds it the same cells, geometry, topology changes and options, and
 * repeats in another invariant mode while the engine reports that this may help. When a plain
 * motion of one face set is refused and turned seams are found, the whole sequence runs once more
 * with those seams moved as well. The engine and the invariant mode are shared members, so a new
 * sequence needs both reset first.
 */
#include "FlexiblePlusSupport.h"
#include "FlexibleUtilities.h"
#include "TurnedSeams.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrGrownShapes.h"
#include "VyrIsAtLevel.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrOperatorRecord.h"
#include "VyrRemoveLocated.h"
#include "VyrTopFlexiblePlusImp.h"
#include "VyrTopFlexiblePlusLoc.h"
#include "VyrTopHealRunTimes.h"
#include "VyrTopHealSwitch.h"
#include "VyrTorus.h"
#include "VyrTransfoManager.h"
#include "VyrVertex.h"

// The run: one pass, and a second one in the other invariant mode where that may help.

int VyrTopFlexiblePlusImp::RunOperator() {
  if (trials_.areLocal && !trials_.isOne) return RunDebugCRT();
  Refuse(hasInvalidInput_, "an input was refused when it was given: missing, given twice, or in an unknown mode");
  const VyrGrownShapes grownShapes(factory_);
  inputs_.emplace(GetNewGeometry(given_));
  {
    // The inner block ends this timer before WriteTimes reads times_.run.
    const VyrFlexibleTimer timer(times_.run, times_.areTaken);
    RunWithTurnedSeams();
  }
  inputs_.reset();
  if (times_.areTaken) WriteTimes();
  return 0;
}

void VyrTopFlexiblePlusImp::RunWithTurnedSeams() {
  const auto isRefusal = [](const VyrError& error) {  // not the host's wish to stop
    return error.IsAKindOf(VyrTopOpIntError::kName) || error.IsAKindOf(VyrTopOpInError::kName);
  };
  try {
    RunWithRetry();
  } catch (const VyrError& error) {
    // A place or a curve that the host gives would be overruled.
    const bool onlyMovesFaces = faceSets_.size() == 1 && edgeSets_.empty() && vertexTransfos_.empty() &&
                                newPoints_.empty() && !given_.tangentEdges.Size() && given_.newSurfaces.empty() &&
                                given_.resCurves.empty() && given_.laydowns.empty() && options_.levelCRT <= 0;
    if (!isRefusal(error) || !onlyMovesFaces || options_.keepsRejectedResult) throw;
    try {
      if (RunWithSeams(FindTurnedSeams(*body_, configuration_, faceSets_[0]))) return VyrRemoveLocated(error);
    } catch (const VyrError& other) {
      // Just one of the two errors goes on to the caller, and VyrRemoveLocated is applied to the
      // other. If the attempt with seams is refused as well, the caller gets the first refusal;
      // any other kind of error replaces it.
      VyrRemoveLocated(isRefusal(other) ? other : error);
      if (!isRefusal(other)) throw;
    }
    // Outside the inner handler this rethrows the first error, not the one from the attempt with
    // seams.
    throw;
  }
}

// False when there are none.
bool VyrTopFlexiblePlusImp::RunWithSeams(const std::vector<VyrFlexibleSet<VyrEdge>>& seams) {
  if (seams.empty()) return false;
  // Puts the edge inputs back on every way out, also when RunWithRetry throws, so that the seams
  // do not stay behind as if the host had given them. Clearing edgeSets_ loses nothing, because
  // the caller has checked that it was empty.
  struct Given {
    VyrTopFlexiblePlusImp& run;
    EdgeLayout layout;
    ~Given() {
      run.edgeSets_.clear();
      run.edgesComeInSets_ = false;
      run.edgeLayout_ = layout;
    }
  } const given{*this, std::exchange(edgeLayout_, kNothingGiven)};
  for (const VyrFlexibleSet<VyrEdge>& seam : seams) SetEdgeTransfo(seam.cells[1], seam.transfo, 0);
  // A failed attempt leaves its engine behind, and RunWithRetry throws if it finds one. The failed
  // attempt may also have raised invarMode_.
  engine_.reset();
  invarMode_ = 0;
  RunWithRetry();
  return true;
}

// Makes at most three passes, since RunOnePass gives false only while pass_ is below 3. From the
// second pass on the invariant mode equals the pass number, so with levelCRT -1 the modes are 1, 2
// and 3.
void VyrTopFlexiblePlusImp::RunWithRetry() {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  const bool vanishes = given_.vanishingFaces.Size() || given_.vanishingEdges.Size();
  // Without the switch, folds and changes of adjacent faces are refused at every level, but
  // vanishing cells only below the level named here.
  if (VyrTopHealIsSwitched("FlxForCRT_Enabled")) {
    out << "\n=== === ===   FlxForCRT_Enabled   === === ===\n";
  } else if (!given_.adjFaceChanges.empty() || !given_.edgeFolds.empty() || !given_.vertexFolds.empty() ||
             (vanishes && !VyrIsAtLevel(configuration_, VyrKroVersionLevel_ExtrusionsReK_R31GA_Perf))) {
    out << "\n=== === ===   Vanish elements detectes - Dev non encore actif. Faire un set FlxForCRT_Enabled=Yes   === "
           "=== ===\n";
    ThrowHealError("TopOpIntNotImplemented",
                   "edges change or open faces with VyrDevelopmentStage=TRUE and FlxForCRT_Enabled=Yes only",
                   std::source_location::current());
  }
  // An engine serves one sequence of passes; a second run ends here unless the engine was dropped
  // in between.
  if (engine_) ThrowBadTopology();
  if (takesEdgeSets_ && !regroupsEdgeSets_) PrepareEdgeSets();
  pass_ = 1;
  if (options_.levelCRT == -1) invarMode_ = 1;
  bool isDone;
  {
    const VyrFlexibleTimer timer(times_.firstPass, times_.areTaken);
    isDone = RunOnePass();
  }
  while (!isDone) {
    engine_.reset();
    invarMode_ = ++pass_;
    // A third pass is timed under secondPass, too.
    const VyrFlexibleTimer timer(times_.secondPass, times_.areTaken);
    isDone = RunOnePass();
  }
  SetResult(resultBody_);
}

// The journal lives as long as the engine, which may still be asked for a result that was not accepted.
bool VyrTopFlexiblePlusImp::RunOnePass() {
  // The engine gets a journal of its own, so a pass that fails adds nothing to the caller's; the
  // entries are taken over at the end. The former engine has to be gone by now, since it was built
  // on the data replaced here.
  localJournal_ = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(configuration_));
  localTopData_ = std::make_unique<VyrTopData>(configuration_, localJournal_.get());
  engine_ = std::make_unique<VyrTopFlexiblePlusLoc>(factory_, localTopData_.get(), body_);
  GiveMovedCells();
  GiveNewGeometry();
  GiveTopologyChanges();
  GiveOptions();
  // Run writes the status also when it throws, and the handler relies on that. It stays
  // VyrFlxLR_NotRun if the engine refuses a missing factory or body at once.
  short status = VyrFlxLR_NotRun;
  try {
    engine_->Run(status);
  } catch (const VyrError& error) {
    // VyrFlxLR_KO_Inv means that flexing failed while there were invariant candidates, the one
    // case that leads to another pass.
    if (pass_ < 3 && status == VyrFlxLR_KO_Inv) {
      VyrRemoveLocated(error);
      return false;
    }
    // After the first pass the error goes through VyrTopFlexConvertToBadTopology, so callers may
    // see another error than the engine threw.
    std::unique_ptr<VyrError> kept = error.Clone();
    if (pass_ > 1) VyrTopFlexConvertToBadTopology(kept);
    kept->Raise();
  }
  engine_->TakeResultBody(resultBody_);
  if (VyrKroJournalList* const journal = GetTopData()->GetJournal()) journal->TakeEntries(*localJournal_);
  return true;
}

// ---- Inputs of the engine

void VyrTopFlexiblePlusImp::GiveMovedCells() {
  for (VyrFlexibleSet<VyrFace>& set : faceSets_) engine_->AddFaceSet(set.cells, set.transfo, set.modes[1]);
  for (VyrFlexibleSet<VyrEdge>& set : edgeSets_) {
    // Edges given in sets stay together; otherwise only the first cell, at index 1, is passed on.
    if (edgesComeInSets_) {
      engine_->AddEdgeSet(set.cells, set.transfo, set.modes[1]);
    } else {
      engine_->AddEdge(set.cells[1], set.transfo, set.modes[1]);
    }
  }
  for (const VyrFlexibleVertexTransfo& given : vertexTransfos_) {
    engine_->AddVertexTransfo(given.vertex, given.transfo, given.mode);
  }
  for (const VyrFlexibleVertexPoint& given : newPoints_) engine_->AddNewPoint(given.vertex, given.point, given.mode);
}

void VyrTopFlexiblePlusImp::GiveNewGeometry() {
  // Below that version level and with a levelCRT under 1, a new surface has to be a torus.
  const bool takesAnySurface =
      options_.levelCRT >= 1 || VyrIsAtLevel(configuration_, VyrKroVersionLevel_FlexPlus_R31SP2_MixedInputs);
  for (const VyrTopHealNewSurface& given : given_.newSurfaces) {
    if (!takesAnySurface && !VyrAs<VyrTorus>(given.surface)) ThrowInvalidInput();
    engine_->AddNewSurface(given.face, given.surface, &*given.limits, static_cast<short>(given.orientation));
  }
  for (VyrEdge* const edge : given_.tangentEdges) engine_->AddCanoTgtEdge(edge);
  for (const VyrTopHealResCurve& given : given_.resCurves) {
    engine_->AddEdgeCurve(given.edge, given.curve, given.start, given.end);
  }
  for (VyrEdge* const edge : borderBlocEdges_) engine_->AddBorderBlocEdge(edge);
}

void VyrTopFlexiblePlusImp::GiveTopologyChanges() {
  for (VyrFace* const face : given_.vanishingFaces) engine_->VanishFace(face);
  for (VyrEdge* const edge : given_.vanishingEdges) engine_->VanishEdge(edge);
  for (const VyrTopHealAdjFaceChange& change : given_.adjFaceChanges) {
    engine_->AddAdjChgEdge(change.edge, change.oldFace, change.newFace);
  }
  for (const VyrTopHealEdgeFold& fold : given_.edgeFolds) {
    engine_->InflateEdgFold(fold.edge, fold.face, fold.edge1, fold.face1, fold.edge2, fold.face2);
  }
  for (const VyrTopHealVertexFold& fold : given_.vertexFolds) {
    engine_->InflateVtxFold(fold.vertex, fold.edge1, fold.face1, fold.edge2, fold.face2);
  }
  // After the folds: an unfolded edge may be given twice.
  for (const VyrTopHealLaydown& given : given_.laydowns) engine_->AddLaydownEdge(given.edge, given.curve, given.limits);
}

void VyrTopFlexiblePlusImp::GiveOptions() {
  // Levels 0 and -1 are not passed on; the engine then keeps the level that it was built with.
  if (options_.levelCRT > 0) engine_->SetLevelCRT(options_.levelCRT);
  engine_->SetCheckResultMode(options_.checkResultMode);
  if (options_.keepsRejectedResult) engine_->SetAATICR();
  if (options_.meanDim) engine_->SetMeanDim();
  if (options_.gapCreationTolerance > 0) engine_->SetGapCreationTol(options_.gapCreationTolerance);
  engine_->SetProgressBar(GetProgressBar());
  engine_->SetHost(GetRecord().interrupt);
  // This is the input that RunWithRetry changes from pass to pass.
  engine_->SetInvarFacesMode(invarMode_);
  if (options_.createErrorBody) engine_->SetCreateErrorBody();
  if (!options_.freezeBody) engine_->SetFreezeOff();
}

void VyrTopFlexiblePlusImp::WriteTimes() {
  VyrWriteRunTimes(times_.run, {{" Perfs p_Run1    : ", times_.firstPass}, {" Perfs p_Run2    : ", times_.secondPass}},
                   VyrTopHealSum::kCpu);
  const VyrString line(91, '=');
  VyrKroOutput::GetOut() << "\n\n\n\n\n                          FlexiblePlus :  Fin du Run\n"
                         << line << "\n"
                         << line << "\n";
}
