/*
 * Takes a body through one healing, from the check of the given geometry to the handing over of
 * the healed body. RunOperator calls ComputeNewTopo, which goes through CheckInputs, PreHeal,
 * RunHealing, CheckResult and CompleteNewTopo in that order, and later steps rely on what earlier
 * ones left in the members. PreHeal sets bodyToHeal_ and scarVertices_, RunHealing passes them
 * with the given geometry to healOperator_ and fills result_, and CompleteNewTopo gives result_
 * away. Failures travel as exceptions, and a result that is still held when ComputeNewTopo is left
 * gets removed.
 */
#include <algorithm>

#include "FlexibleUtilities.h"
#include "SaveForDebug.h"
#include "VyrAllDomainsOf.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCreateTopHealOperator.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrGrownShapes.h"
#include "VyrIsAtLevel.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrOperatorRecord.h"
#include "VyrShell.h"
#include "VyrSimplifyManager.h"
#include "VyrSurface.h"
#include "VyrTopFlexibleBRepImp.h"
#include "VyrTopHealErrors.h"
#include "VyrTopHealOpeImp.h"
#include "VyrTopHealRunTimes.h"
#include "VyrTopJournalTools.h"
#include "VyrTopTools.h"
#include "VyrVertex.h"

// The run: inputs that fit together, a body to heal, the healing, and the result that comes of it.

namespace {
// Check mode that RunHealing sets by itself when the new surfaces seem to be given the wrong way
// round; it replaces the mode the caller chose.
constexpr unsigned short kRejectedByOrientation = 4;
}  // namespace

// The one value returned is 0, so a failure reaches the caller as an exception. Times and closing
// debug lines are written for a run that did not throw, which includes a rejected one when
// accessCheckedRes is set.
int VyrTopFlexibleBRepImp::RunOperator() {
  if (times_.areTaken) times_.run.Start();
  Refuse(hasInvalidInput_, "an input was refused when it was given: missing, or given twice");
  // Has a name so that it lives until the method returns and spans the whole of ComputeNewTopo; a
  // temporary would end on this line.
  const VyrGrownShapes grownShapes(factory_);
  ComputeNewTopo();
  if (times_.areTaken) WriteTimes();
  if (dbgMode_) {
    const VyrString line(91, '=');
    VyrKroOutput::GetOut() << "\n\n\n                          FlexibleBRep :  Fin du Run\n"
                           << line << "\n"
                           << line << "\n";
  }
  return 0;
}

// Runs the steps in order and keeps runPhase_ at the number of the current one. After a throw the
// number stays: 10 means that PreHeal failed, 20 that healing or check did. As it does not go back
// to 0 here, a second call is refused even after a failure.
void VyrTopFlexibleBRepImp::ComputeNewTopo() {
  Refuse(runPhase_ != 0, "an operator runs once");
  runPhase_ = 1;
  inputs_.emplace(GetNewGeometry(given_));
  // Its destructor cleans up on a normal return and on an exception alike. After a success
  // CompleteNewTopo has already emptied result_, so the body given to the caller is not touched.
  struct Leftovers {
    VyrTopFlexibleBRepImp& run;
    ~Leftovers() { run.RemoveUnfinishedBodies(); }
  } const leftovers{*this};
  // Runs one step as a member function, with its phase set first so that a throw inside the step
  // leaves the right number behind.
  const auto run = [this](int phase, VyrTopHealPerf& timer, void (VyrTopFlexibleBRepImp::*step)()) {
    runPhase_ = phase;
    if (times_.areTaken) timer.Start();
    (this->*step)();
    timer.Stop();
  };
  // Saved before the freeze and before the checks below, so the input is also on record when they
  // refuse it.
  if (dbgMode_) SaveForDebug("FlexibleBRep", {inputBody_});
  if (freezesInput_) inputBody_->Freeze(GetTopOperator());
  run(1, times_.inputs, &VyrTopFlexibleBRepImp::CheckInputs);
  run(10, times_.preparation, &VyrTopFlexibleBRepImp::PreHeal);
  run(20, times_.healing, &VyrTopFlexibleBRepImp::RunHealing);
  run(20, times_.check, &VyrTopFlexibleBRepImp::CheckResult);
  // A rejected result skips this step, so SetResult is not called and the destructor of leftovers
  // deals with whatever result_ still holds.
  if (checkOK_) run(60, times_.completion, &VyrTopFlexibleBRepImp::CompleteNewTopo);
  runPhase_ = 80;
  if (checkOK_) inputs_.reset();
  // With accessCheckedRes a rejection ends without a throw. A normal return is therefore no proof
  // that there is a result.
  if (!checkOK_ && !options_.accessCheckedRes) ThrowBadTopology(FindReasonOfRejection());
}

// ---- Inputs

void VyrTopFlexibleBRepImp::CheckInputs() {
  const bool createsGaps = options_.gapCreationTolerance > 0;
  const bool replacesSurfaces = given_.oldSurfaces.Size() != 0;
  const bool movesEdges = edgesMoveOnly_.Size() != 0;
  const bool hasTangentEdges = given_.tangentEdges.Size() != 0;
  const bool hasFixedTangentEdges = given_.fixedTangentEdges.Size() != 0;
  const auto hasCurve = [this](const VyrEdge* edge) {
    return std::ranges::any_of(given_.resCurves,
                               [edge](const VyrTopHealResCurve& curve) { return curve.edge == edge; });
  };

  Refuse(options_.accessCheckedRes && options_.checkResultMode == 0, "a checked result needs a check mode");
  Refuse(hasTangentEdges && hasFixedTangentEdges, "tangent edges are all fixed, or none is");
  Refuse(createsGaps && (hasTangentEdges ||
                         (hasFixedTangentEdges && !VyrIsAtLevel(configuration_, VyrKroVersionLevel_FlexPlus_R25SP3))),
         "tangent edges have no gap: no gap creation tolerance beside them");
  Refuse(createsGaps && !given_.isoParametricEdges.Size() && !options_.laydownSmooth && given_.faceTransfos.empty(),
         "a gap creation tolerance is for moved faces, iso-parametric edges and smooth borders that are laid down");
  Refuse(createsGaps && options_.confusionCase,
         "borders that coincide have no gap: no gap creation tolerance for them");
  Refuse(movesEdges && replacesSurfaces, "edges that move alone and replaced surfaces exclude each other");
  // Border points stand in for a missing curve from this version level on. The test is made once
  // for the whole input: one border point lifts the demand for a curve from each edge that moves
  // alone.
  const bool takesBorderPoints =
      !given_.borderPoints.empty() && VyrIsAtLevel(configuration_, VyrKroVersionLevel_FlexBRep_R26SP3_EdgMovOnly);
  for (VyrEdge* const edge : edgesMoveOnly_) {
    Refuse(!hasCurve(edge) && !takesBorderPoints, "an edge that moves alone needs its new curve");
    Refuse(given_.tangentEdges.Locate(edge) || given_.fixedTangentEdges.Locate(edge) ||
               given_.isoParametricEdges.Locate(edge),
           "an edge that moves alone is neither tangent nor iso-parametric");
  }
  Refuse(options_.replaceFrontier && (!movesEdges || replacesSurfaces || !given_.newSurfaces.empty() || createsGaps),
         "a border is replaced by edges that move alone, without new surfaces and new gaps");
  Refuse(options_.followsEdges && !options_.replaceFrontier, "edges are followed where a border is replaced only");
  Refuse(options_.errorDiagnosisLevel < 0 || options_.errorDiagnosisLevel > 3, "levels of diagnosis are 0 to 3");
  Refuse(options_.accessCheckedRes && (!given_.faceTransfos.empty() || movesEdges || options_.replaceFrontier),
         "a checked result is for new surfaces only");
}

// Chooses the body to heal and the vertices that must be healed in it.
void VyrTopFlexibleBRepImp::PreHeal() {
  const bool replacesSurfaces = given_.oldSurfaces.Size() != 0;
  const bool hasGivenPoints = !given_.transfoPoints.empty() || !given_.borderPoints.empty();
  Refuse(resCurveWithLimits_ && resCurveWithPoecs_, "new curves come all with limits, or all with end points");
  Refuse(replacesSurfaces && (!given_.newSurfaces.empty() || !given_.resCurves.empty() ||
                              options_.checkResultMode != 0 || hasGivenPoints || !given_.approxPoints.empty()),
         "replaced surfaces take no other new geometry and no check");
  Refuse(!replacesSurfaces && given_.newSurfaces.empty() && !edgesMoveOnly_.Size() && !hasGivenPoints,
         "no face or edge gets new geometry; vertices move with their faces");
  Refuse(!replacesSurfaces && given_.newSurfaces.empty() && !given_.targetPoints.empty(),
         "without a new surface nothing takes a vertex to its target point");
  // Notes where the vertex lies now, before the healing moves anything; HandGeometryOn passes this
  // point on together with the target.
  for (VyrTopHealTargetPoint& target : given_.targetPoints) {
    double x = 0, y = 0, z = 0;
    if (!VyrTopFlexGetVertexMeanPoint(configuration_, target.vertex, x, y, z)) ThrowBadTopology();
    target.initialPoint = VyrMathPoint(x, y, z);
  }
  const bool healsUnfrozen = options_.isoParametricLevel == 1 && !replacesSurfaces;
  // An input that is still unfrozen gets frozen here, even if freezesInput_ did not ask for it.
  // The exception is isoParametricLevel 1 without replaced surfaces.
  if (!inputBody_->IsFrozen() && !healsUnfrozen) inputBody_->Freeze(GetTopOperator());
  if (replacesSurfaces) return ReplaceSurfacesByTransformation();

  bodyToHeal_ = inputBody_;
  // Vertices are collected without duplicates, as neighbouring edges share them: edges from A to B
  // and from B to C give A, B and C, not four entries.
  for (const VyrTopHealTargetPoint& target : given_.targetPoints) scarVertices_.AppendIfAbsent(target.vertex);
  for (const VyrEdge* const edge : edgesMoveOnly_) {
    scarVertices_.AppendIfAbsent(edge->GetStartVertex());
    scarVertices_.AppendIfAbsent(edge->GetEndVertex());
  }
  for (const VyrTopHealBorderPoint& point : given_.borderPoints) scarVertices_.AppendIfAbsent(point.vertex);
}

// The healing gets a copy of the input body in which the new surfaces lie under the old borders.
void VyrTopFlexibleBRepImp::ReplaceSurfacesByTransformation() {
  // Held in a member, so the link from old cells to their images is still there after this method
  // has returned.
  surfaceReplacement_ = std::make_unique<VyrSimplifyManager>();
  VyrSimplifyManager& manager = *surfaceReplacement_;
  manager.SetResultStatus(0, 1);
  manager.SetNoCheckInAdd();
  manager.Add(inputBody_);
  // The two lists are parallel and count from 1: the surface at index i in the one is replaced by
  // the surface at index i in the other.
  for (int i = 1; i <= given_.oldSurfaces.Size(); ++i) manager.Add(given_.oldSurfaces[i], given_.flexibleSurfaces[i]);
  manager.Run();
  bodyToHeal_ = VyrAs<VyrBody>(manager.ReadImage(inputBody_));
  // An image that is the input body itself means that nothing was replaced, and healing it would
  // work on the caller's body instead of a copy.
  if (!bodyToHeal_ || bodyToHeal_ == inputBody_) ThrowBadTopology();
  // Goes to the same journal that RunHealing hands to the healing, so the replacement is recorded
  // before the healing adds its own entries.
  if (VyrKroJournalList* const journal = GetTopData()->GetJournal()) {
    manager.WriteReport(journal, VyrKroJournal::Modification);
  }
  // Vertices that the replacement left as they were map to themselves and are skipped; those with
  // a new image must be healed, and it is the image that is listed.
  for (VyrVertex* const vertex : VyrCellsOf<VyrVertex>(inputBody_)) {
    VyrVertex* const image = GetCellToHeal(vertex);
    if (image != vertex) scarVertices_.AppendIfAbsent(image);
  }
}

// ---- Healing

// Null when no shell holds what changes.
VyrShell* VyrTopFlexibleBRepImp::FindShellToHeal() {
  if (options_.wireMode) return nullptr;
  const VyrListPtrVyrShell shells = VyrAllDomainsOf<VyrShell>(bodyToHeal_);
  if (shells.Size() == 1) return shells[1];
  if (options_.sketcherMode) return nullptr;
  VyrListPtrVyrCell cells;
  for (const VyrTopHealNewSurface& given : given_.newSurfaces) cells.Append(given.face);
  if (!cells.Size()) {
    for (VyrEdge* const edge : edgesMoveOnly_) cells.Append(edge);
  }
  // Nothing points to a shell here, as when only points are given, so the last one is taken; lists
  // count from 1, which makes Size() the last index.
  if (!cells.Size()) return shells.Size() ? shells[shells.Size()] : nullptr;
  VyrShell* const shell = VyrTopTools::GetShell(bodyToHeal_, cells[1]);
  for (const VyrCell* const cell : cells) Refuse(shell && !shell->Owns(cell), kSeveralShells);
  return shell;
}

// Builds the operator, hands it the inputs, runs it and judges the outcome by several tests before
// CheckResult gets its turn. A test that fails throws with result_ still set;
// RemoveUnfinishedBodies then removes that body.
void VyrTopFlexibleBRepImp::RunHealing() {
  VyrTopData data(configuration_, GetTopData()->GetJournal());
  try {
    healOperator_.reset(VyrCreateTopHealOperator(factory_, &data, bodyToHeal_, FindShellToHeal()));
    HandInputsOn(*healOperator_);
    healOperator_->EnableInterrupt(GetRecord().interrupt);  // its steps are all there are
    healDone_ = healOperator_->Run() == 0;
    result_ = healOperator_->GetResult();
    if (!result_) ThrowBadTopology();
    VyrTopHealOpeImp& healing = *healOperator_->GetImplementation();
    VyrListPtrVyrVertex newVertices, vertices;
    VyrListPtrVyrFace newFaces, faces;
    // The four lists are there because the call asks for them; the return value alone decides
    // here.
    if (healing.CheckFlexibleResults(newVertices, vertices, newFaces, faces) != 0) {
      ThrowBadTopology(
          "a gap of the body would grow: move the neighbours alike; for moved faces a gap creation tolerance allows up "
          "to 100 resolutions");
    }
    healing.CheckBorderPoints();
    unsigned char hasChangedJunctions = 0;
    healing.CheckFlexibleResults(hasChangedJunctions);
    if (options_.errorDiagnosisLevel == 3 && healing.HasUncomputedCells()) ThrowBadTopology();
    CleanJournal();
    // Orientation is judged in the plain case alone, where nothing but new surfaces can explain an
    // odd result. A gap tolerance of exactly 0 is not handed to the healing, yet it turns this
    // test off too, since a negative one is asked for.
    const bool checksOrientation = options_.isoParametricLevel == -1 && !options_.replaceFrontier &&
                                   !given_.isoParametricEdges.Size() && options_.gapCreationTolerance < 0 &&
                                   !options_.sketcherMode && !hasChangedJunctions && !options_.laydownSmooth;
    if (!checksOrientation || !healing.SurfOrientationDefault()) return;
    VyrKroOutput::GetOut() << "\n\nMauvaise orientation donnee au FRS?\n";
    if (options_.accessCheckedRes) KeepRejectedResult();
    // The test does not say which face is wrong, so each face with a new surface is listed.
    for (const VyrTopHealNewSurface& given : given_.newSurfaces) rejectedFaces_.Append(given.face);
    options_.checkResultMode = kRejectedByOrientation;
  } catch (...) {
    // The operator is kept if a diagnosis or an error body was asked for. Keeping it also keeps
    // bodyToHeal_, which RemoveUnfinishedBodies removes only when there is no operator.
    healDone_ = false;
    // It still knows the cells that it could not compute.
    if (options_.errorDiagnosisLevel == 0 && !options_.createErrorBody) healOperator_.reset();
    throw;
  }
}

// Translates the options into settings of the healing, before its Run. Values such as -1 for
// isoParametricLevel or a negative crt mean that the option was not given, and the healing keeps
// its own default.
void VyrTopFlexibleBRepImp::HandInputsOn(VyrTopHealOperator& healOperator) {
  VyrTopHealOpeImp& healing = *healOperator.GetImplementation();
  // The healing must not freeze its result, because CompleteNewTopo decides on that later through
  // freezeBody.
  healing.SetFreezeOff();
  healOperator.SetFreezeOff();
  healing.SetSharpAndSmoothMode();
  if (options_.sketcherMode) {
    healing.Set3DSketcherMode();
  } else {
    healing.SetFlexibleMode();
  }
  if (options_.wireMode) healing.SetWireMode();
  if (options_.createErrorBody) healing.SetErrorBodyRequired();
  if (workingBody_) healing.SetWorkingBody(workingBody_);
  if (options_.isoParametricLevel != -1) healing.SetIsoParametricLevel(options_.isoParametricLevel);
  healing.SetSimplifEdgeMode(options_.simplifEdgeMode);
  if (HasFacesToSimplify()) healing.SetSimplifInputFaceMode();
  healing.SetSimplifFaceMode(options_.simplifFaceMode);
  if (options_.checkResultMode != 0) healing.SetAutoLightMode();
  HandGeometryOn(healing);
  HandCellsOn(healing);
  if (options_.gapCreationTolerance > 0) healing.SetGapCreationTolerance(options_.gapCreationTolerance);
  if (options_.errorDiagnosisLevel != 0) healing.SetErrorDiagnosisLevel(options_.errorDiagnosisLevel);
  if (options_.replaceFrontier) healing.SetReplaceFrontier();
  if (options_.laydownSmooth) healing.LaydownAllSmoothBorderEdges(options_.confusionCase);
  healing.SetInvarMode(options_.invarMode);
  if (options_.crt >= 0) healing.SetCRT(options_.crt);
}

// Faces, edges and vertices are handed on here without GetCellToHeal, except for target points.
// The others are refused beside replaced surfaces, so they already belong to the body being
// healed.
void VyrTopFlexibleBRepImp::HandGeometryOn(VyrTopHealOpeImp& healing) {
  if (given_.oldSurfaces.Size()) healing.SetFlexibleSurfaces(given_.flexibleSurfaces, given_.oldSurfaces);
  if (!given_.newSurfaces.empty()) {
    // Four parallel lists, one entry per new surface; a surface without limits gets a null entry
    // so that the indices still match.
    VyrListPtrVyrFace faces;
    VyrListPtrVyrSurface surfaces;
    VyrListPtrVyrSurLimits limits;
    VyrRawCollint orientations;
    for (VyrTopHealNewSurface& given : given_.newSurfaces) {
      faces.Append(given.face);
      surfaces.Append(given.surface);
      limits.Append(given.limits ? &*given.limits : nullptr);
      orientations.Append(given.orientation);
    }
    healing.SetNewSurfsOfFaces(faces, surfaces, limits, orientations);
    for (const VyrTopHealFaceTransfo& given : given_.faceTransfos)
      healing.SetTransfo(given.face, given.transfo, given.level);
  }

  for (VyrVertex* const vertex : scarVertices_) healing.AddScarVertex(vertex);
  for (const VyrTopHealTargetPoint& target : given_.targetPoints) {
    healing.SetTargetPoint(GetCellToHeal(target.vertex), target.point, target.initialPoint);
  }
  for (const VyrTopHealVertexPoint& given : given_.approxPoints) healing.SetApproxPoint(given.vertex, given.point);
  for (const VyrTopHealVertexPoint& given : given_.transfoPoints) healing.SetTransfoPoint(given.vertex, given.point);
  for (const VyrTopHealBorderPoint& given : given_.borderPoints) {
    healing.SetBorderPoint(given.vertex, given.point, given.level, given.transfo ? &*given.transfo : nullptr);
  }
  for (const VyrTopHealResCurve& given : given_.resCurves) {
    // A curve comes with limits or with two end points. PreHeal has refused a mix of the two over
    // the whole input.
    if (given.limits) {
      healing.SetResCurve(given.edge, given.curve, &*given.limits, given.level);
    } else {
      healing.SetResCurve(given.edge, given.curve, given.start, given.end);
    }
  }
}

// These inputs may come together with replaced surfaces, where the healing works on a copy. The
// caller named cells of the input body, so each one is mapped by GetCellToHeal first.
void VyrTopFlexibleBRepImp::HandCellsOn(VyrTopHealOpeImp& healing) {
  const auto get = [this](auto* cell) { return GetCellToHeal(cell); };
  for (VyrEdge* const edge : given_.tangentEdges) healing.SetCanonicalTangentEdge(get(edge));
  for (VyrEdge* const edge : given_.fixedTangentEdges) healing.SetCanonicalTangentEdgeFixed(get(edge));
  for (VyrEdge* const edge : given_.isoParametricEdges) healing.SetIsoParametricCurve(get(edge));
  for (const VyrTopHealLaydown& given : given_.laydowns)
    healing.SetLaydownEdge(get(given.edge), given.curve, given.limits);
  for (const VyrTopHealComputeMode& given : given_.computeModes) healing.SetComputeMode(get(given.edge), given.mode);
  for (VyrFace* const face : given_.vanishingFaces) healing.Vanish(get(face));
  for (VyrEdge* const edge : given_.vanishingEdges) healing.Vanish(get(edge));
  for (const VyrTopHealAdjFaceChange& it : given_.adjFaceChanges) {
    healing.ChangeAdjFace(get(it.edge), get(it.oldFace), get(it.newFace));
  }
  for (const VyrTopHealEdgeFold& fold : given_.edgeFolds) {
    healing.InflateEdgFold(get(fold.edge), get(fold.face), get(fold.edge1), get(fold.face1), get(fold.edge2),
                           get(fold.face2));
  }
  for (const VyrTopHealVertexFold& fold : given_.vertexFolds) {
    healing.InflateVtxFold(get(fold.vertex), get(fold.edge1), get(fold.face1), get(fold.edge2), get(fold.face2));
  }
}

// Faces that have got one surface may become one; around a closed surface they stay apart, and so do those of a sketch
// of several shells.
bool VyrTopFlexibleBRepImp::HasFacesToSimplify() const {
  if (options_.sketcherMode && VyrAllDomainsOf<VyrShell>(bodyToHeal_).Size() > 1) return false;
  if (options_.simplifFaceMode || options_.isoParametricLevel == 1 || given_.isoParametricEdges.Size()) return false;
  VyrListPtrVyrSurface surfaces;
  int nbFaces = 0;
  for (const VyrTopHealNewSurface& given : given_.newSurfaces) {
    const VyrSurface* const basic = given.surface->GetBasicSurface();
    if (basic->IsClosedU() || basic->IsClosedV()) continue;
    ++nbFaces;
    surfaces.AppendIfAbsent(given.surface);
  }
  return nbFaces > surfaces.Size();
}

// The three ways exclude each other, and wire mode goes first. A sketch that is neither a wire nor
// follows edges keeps its journal as the healing wrote it.
void VyrTopFlexibleBRepImp::CleanJournal() {
  VyrKroJournalList* const journal = GetTopData()->GetJournal();
  if (!journal) return;
  if (options_.wireMode) {
    DelAndCreatePurgedJournal(journal, result_, GetHealedWire());
  } else if (options_.followsEdges) {
    DelAndCreatePurgedJournal(journal, configuration_, result_, true, false, followEdgesJournal_);
  } else if (!options_.sketcherMode) {
    VyrTopJournalTools(journal, result_).TrimJournal(1, 1);
  }
}

// ---- Result

void VyrTopFlexibleBRepImp::CompleteNewTopo() {
  VyrTopData data(configuration_);
  if (options_.freezeBody) result_->Completed(1, "nVyrTopFlexibleBRepImp::ComputeNewTopo", &data);
  // Healing may return the body it was given. Forgetting it here leaves the result with one
  // holder.
  if (result_ == bodyToHeal_) bodyToHeal_ = nullptr;
  // result_ is emptied as it is handed over, so the cleanup that follows finds nothing to remove.
  SetResult(std::exchange(result_, nullptr));
}

// Called through the destructor in ComputeNewTopo, whichever way that ends. A result still present
// was not handed over, so the healing no longer counts as done.
void VyrTopFlexibleBRepImp::RemoveUnfinishedBodies() {
  if (result_) healDone_ = false;
  RemoveBody(std::exchange(result_, nullptr));
  if (!healOperator_) RemoveBody(std::exchange(bodyToHeal_, nullptr));
}

// Leaves alone the bodies that came from outside, inputBody_ and workingBody_; bodyToHeal_ is
// often the input body itself. Null and bodies already deleted are accepted and ignored.
void VyrTopFlexibleBRepImp::RemoveBody(VyrBody* body) {
  if (body && body != inputBody_ && body != workingBody_ && !body->IsDeleted()) factory_->Remove(body);
}

// The check mode is read after the run, so the label shows 4 if RunHealing replaced the caller's
// mode.
void VyrTopFlexibleBRepImp::WriteTimes() {
  VyrWriteRunTimes(times_.run,
                   {{" Perfs p_OptInit : ", times_.inputs},
                    {" Perfs p_PreHeal : ", times_.preparation},
                    {" Perfs p_TopHeal : ", times_.healing},
                    {" Perfs p_Check(" + std::to_string(options_.checkResultMode) + "): ", times_.check},
                    {" Perfs p_CptNTopo: ", times_.completion}},
                   VyrTopHealSum::kElapsed);
  VyrKroOutput::GetOut() << "\n\n";
}
