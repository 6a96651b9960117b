#include <algorithm>

#include "FlexibleUtilities.h"
#include "SaveForDebug.h"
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
constexpr unsigned short kRejectedByOrientation = 4;
}  // namespace

int VyrTopFlexibleBRepImp::RunOperator() {
  if (timesRun_) p_Run_.Start();
  Refuse(hasInvalidInput_);
  const VyrGrownShapes grownShapes(factory_);
  ComputeNewTopo();
  if (timesRun_) WriteTimes();
  if (dbgMode_) {
    const VyrString line(91, '=');
    VyrKroOutput::GetOut() << "\n\n\n                          FlexibleBRep :  Fin du Run\n"
                           << line << "\n"
                           << line << "\n";
  }
  return 0;
}

void VyrTopFlexibleBRepImp::ComputeNewTopo() {
  Refuse(runPhase_ != 0);
  runPhase_ = 1;
  struct Leftovers {
    VyrTopFlexibleBRepImp& run;
    ~Leftovers() { run.RemoveUnfinishedBodies(); }
  } const leftovers{*this};
  const auto run = [this](int phase, VyrTopHealPerf& timer, void (VyrTopFlexibleBRepImp::*step)()) {
    runPhase_ = phase;
    if (timesRun_) timer.Start();
    (this->*step)();
    timer.Stop();
  };
  if (dbgMode_) SaveForDebug("FlexibleBRep", {inputBody_});
  if (freezesInput_) inputBody_->Freeze(GetTopOperator());
  run(1, p_OptInit_, &VyrTopFlexibleBRepImp::CheckInputs);
  run(10, p_PreHeal_, &VyrTopFlexibleBRepImp::PreHeal);
  run(20, p_TopHeal_, &VyrTopFlexibleBRepImp::RunHealing);
  run(20, p_Check_, &VyrTopFlexibleBRepImp::CheckResult);
  if (checkOK_) run(60, p_CptNTopo_, &VyrTopFlexibleBRepImp::CompleteNewTopo);
  runPhase_ = 80;
  if (!checkOK_ && !accessCheckedRes_) ThrowBadTopology();
}

// ---- Inputs

void VyrTopFlexibleBRepImp::CheckInputs() {
  const bool createsGaps = gapCreationTolerance_ > 0;
  const bool replacesSurfaces = oldSurfs_.Size() != 0;
  const bool movesEdges = edgesMoveOnly_.Size() != 0;
  const bool hasTangentEdges = canonicalTangentEdges_.Size() != 0;
  const bool hasFixedTangentEdges = fixedCanonicalTangentEdges_.Size() != 0;
  const auto hasCurve = [this](const VyrEdge* edge) {
    return std::ranges::any_of(resCurves_, [edge](const VyrTopHealResCurve& curve) { return curve.edge == edge; });
  };

  Refuse(accessCheckedRes_ && checkResultMode_ == 0);
  Refuse(hasTangentEdges && hasFixedTangentEdges);
  Refuse(createsGaps && (hasTangentEdges ||
                         (hasFixedTangentEdges && !VyrIsAtLevel(configuration_, VyrKroVersionLevel_FlexPlus_R25SP3))));
  Refuse(createsGaps && !isoParametricEdges_.Size() && !laydownSmooth_ && faceTransfos_.empty());
  Refuse(createsGaps && confusionCase_);
  Refuse(movesEdges && replacesSurfaces);
  const bool takesBorderPoints =
      !borderPoints_.empty() && VyrIsAtLevel(configuration_, VyrKroVersionLevel_FlexBRep_R26SP3_EdgMovOnly);
  for (VyrEdge* const edge : edgesMoveOnly_) {
    Refuse(!hasCurve(edge) && !takesBorderPoints);
    Refuse(canonicalTangentEdges_.Locate(edge) || fixedCanonicalTangentEdges_.Locate(edge) ||
           isoParametricEdges_.Locate(edge));
  }
  Refuse(replaceFrontier_ && (!movesEdges || replacesSurfaces || !newSurfaces_.empty() || createsGaps));
  Refuse(followsEdges_ && !replaceFrontier_);
  Refuse(errorDiagnosisLevel_ < 0 || errorDiagnosisLevel_ > 3);
  Refuse(accessCheckedRes_ && (!faceTransfos_.empty() || movesEdges || replaceFrontier_));
}

// Chooses the body to heal and the vertices that must be healed in it.
void VyrTopFlexibleBRepImp::PreHeal() {
  const bool replacesSurfaces = oldSurfs_.Size() != 0;
  const bool hasGivenPoints = !transfoPoints_.empty() || !borderPoints_.empty();
  Refuse(resCurveWithLimits_ && resCurveWithPoecs_);
  Refuse(replacesSurfaces && (!newSurfaces_.empty() || !resCurves_.empty() || checkResultMode_ != 0 || hasGivenPoints ||
                              !approxPoints_.empty()));
  Refuse(!replacesSurfaces && newSurfaces_.empty() && !edgesMoveOnly_.Size() && !hasGivenPoints);
  // Nothing would take them there.
  Refuse(!replacesSurfaces && newSurfaces_.empty() && !targetPoints_.empty());
  for (VyrTopHealTargetPoint& target : targetPoints_) {
    double x = 0, y = 0, z = 0;
    if (!VyrTopFlexGetVertexMeanPoint(configuration_, target.vertex, x, y, z)) ThrowBadTopology();
    target.initialPoint = VyrMathPoint(x, y, z);
  }
  const bool healsUnfrozen = isoParametricLevel_ == 1 && !replacesSurfaces;
  if (!inputBody_->IsFrozen() && !healsUnfrozen) inputBody_->Freeze(GetTopOperator());
  if (replacesSurfaces) return ReplaceSurfacesByTransformation();

  bodyToHeal_ = inputBody_;
  for (const VyrTopHealTargetPoint& target : targetPoints_) scarVertices_.AppendIfAbsent(target.vertex);
  for (const VyrEdge* const edge : edgesMoveOnly_) {
    scarVertices_.AppendIfAbsent(edge->GetStartVertex());
    scarVertices_.AppendIfAbsent(edge->GetEndVertex());
  }
  for (const VyrTopHealBorderPoint& point : borderPoints_) scarVertices_.AppendIfAbsent(point.vertex);
}

// The healing gets a copy of the input body in which the new surfaces lie under the old borders.
void VyrTopFlexibleBRepImp::ReplaceSurfacesByTransformation() {
  surfaceReplacement_ = std::make_unique<VyrSimplifyManager>();
  VyrSimplifyManager& manager = *surfaceReplacement_;
  manager.SetResultStatus(0, 1);
  manager.SetNoCheckInAdd();
  manager.Add(inputBody_);
  for (int i = 1; i <= oldSurfs_.Size(); ++i) manager.Add(oldSurfs_[i], newSurfs_[i]);
  manager.Run();
  bodyToHeal_ = VyrAs<VyrBody>(manager.ReadImage(inputBody_));
  if (!bodyToHeal_ || bodyToHeal_ == inputBody_) ThrowBadTopology();
  if (VyrKroJournalList* const journal = GetTopData()->GetJournal()) {
    manager.WriteReport(journal, VyrKroJournal::Modification);
  }
  for (VyrVertex* const vertex : VyrCellsOf<VyrVertex>(inputBody_)) {
    VyrVertex* const image = GetCellToHeal(vertex);
    if (image != vertex) scarVertices_.AppendIfAbsent(image);
  }
}

// ---- Healing

// Null when the changed cells lie in several shells, or in none.
VyrShell* VyrTopFlexibleBRepImp::FindShellToHeal() {
  if (wireMode_) return nullptr;
  VyrListPtrVyrDomain domains;
  bodyToHeal_->GetAllDomains(domains, 2, 3);
  VyrListPtrVyrShell shells;
  for (VyrDomain* const domain : domains) {
    if (VyrShell* const shell = VyrAs<VyrShell>(domain)) shells.Append(shell);
  }
  if (shells.Size() == 1) return shells[1];
  if (sketcherMode_) return nullptr;
  VyrListPtrVyrCell cells;
  for (const VyrTopHealNewSurface& given : newSurfaces_) cells.Append(given.face);
  if (!cells.Size()) {
    for (VyrEdge* const edge : edgesMoveOnly_) cells.Append(edge);
  }
  if (!cells.Size()) return shells.Size() ? shells[shells.Size()] : nullptr;
  VyrShell* const shell = VyrTopTools::GetShell(bodyToHeal_, cells[1]);
  const bool holdsAll =
      shell && std::ranges::all_of(cells, [shell](const VyrCell* cell) { return shell->Owns(cell) != 0; });
  return holdsAll ? shell : nullptr;
}

void VyrTopFlexibleBRepImp::RunHealing() {
  VyrTopData data(configuration_, GetTopData()->GetJournal());
  try {
    healOperator_.reset(VyrCreateTopHealOperator(factory_, &data, bodyToHeal_, FindShellToHeal()));
    HandInputsOn(*healOperator_);
    healDone_ = healOperator_->Run() == 0;
    result_ = healOperator_->GetResult();
    if (!result_) ThrowBadTopology();
    VyrTopHealOpeImp& healing = *healOperator_->GetImplementation();
    VyrListPtrVyrVertex newVertices, vertices;
    VyrListPtrVyrFace newFaces, faces;
    if (healing.CheckFlexibleResults(newVertices, vertices, newFaces, faces) != 0) {
      ThrowBadTopology("a gap of the body would grow: allow it with a gap creation tolerance");
    }
    unsigned char hasChangedJunctions = 0;
    healing.CheckFlexibleResults(hasChangedJunctions);
    if (errorDiagnosisLevel_ == 3 && healing.HasUncomputedCells()) ThrowBadTopology();
    CleanJournal();
    const bool checksOrientation = isoParametricLevel_ == -1 && !replaceFrontier_ && !isoParametricEdges_.Size() &&
                                   gapCreationTolerance_ < 0 && !sketcherMode_ && !hasChangedJunctions &&
                                   !laydownSmooth_;
    if (!checksOrientation || !healing.SurfOrientationDefault()) return;
    VyrKroOutput::GetOut() << "\n\nMauvaise orientation donnee au FRS?\n";
    if (accessCheckedRes_) KeepRejectedResult();
    for (const VyrTopHealNewSurface& given : newSurfaces_) rejectedFaces_.Append(given.face);
    checkResultMode_ = kRejectedByOrientation;
  } catch (...) {
    healDone_ = false;
    // It still knows the cells that it could not compute.
    if (errorDiagnosisLevel_ == 0 && !createErrorBody_) healOperator_.reset();
    throw;
  }
}

void VyrTopFlexibleBRepImp::HandInputsOn(VyrTopHealOperator& healOperator) {
  VyrTopHealOpeImp& healing = *healOperator.GetImplementation();
  healing.SetFreezeOff();
  healOperator.SetFreezeOff();
  healing.SetSharpAndSmoothMode();
  if (sketcherMode_) {
    healing.Set3DSketcherMode();
  } else {
    healing.SetFlexibleMode();
  }
  if (wireMode_) healing.SetWireMode();
  if (createErrorBody_) healing.SetErrorBodyRequired();
  if (workingBody_) healing.SetWorkingBody(workingBody_);
  if (isoParametricLevel_ != -1) healing.SetIsoParametricLevel(isoParametricLevel_);
  healing.SetSimplifEdgeMode(simplifEdgeMode_);
  if (HasFacesToSimplify()) healing.SetSimplifInputFaceMode();
  healing.SetSimplifFaceMode(simplifFaceMode_);
  if (checkResultMode_ != 0) healing.SetAutoLightMode();

  if (oldSurfs_.Size()) healing.SetFlexibleSurfaces(newSurfs_, oldSurfs_);
  if (!newSurfaces_.empty()) {
    VyrListPtrVyrFace faces;
    VyrListPtrVyrSurface surfaces;
    VyrListPtrVyrSurLimits limits;
    VyrRawCollint orientations;
    for (VyrTopHealNewSurface& given : newSurfaces_) {
      faces.Append(given.face);
      surfaces.Append(given.surface);
      limits.Append(given.limits ? &*given.limits : nullptr);
      orientations.Append(given.orientation);
    }
    healing.SetNewSurfsOfFaces(faces, surfaces, limits, orientations);
    for (const VyrTopHealFaceTransfo& given : faceTransfos_) healing.SetTransfo(given.face, given.transfo, given.level);
  }

  for (VyrVertex* const vertex : scarVertices_) healing.AddScarVertex(vertex);
  for (const VyrTopHealTargetPoint& target : targetPoints_) {
    healing.SetTargetPoint(GetCellToHeal(target.vertex), target.point, target.initialPoint);
  }
  for (const VyrTopHealVertexPoint& given : approxPoints_) healing.SetApproxPoint(given.vertex, given.point);
  for (const VyrTopHealVertexPoint& given : transfoPoints_) healing.SetTransfoPoint(given.vertex, given.point);
  for (const VyrTopHealBorderPoint& given : borderPoints_) {
    healing.SetBorderPoint(given.vertex, given.point, given.level, given.transfo ? &*given.transfo : nullptr);
  }
  for (const VyrTopHealResCurve& given : resCurves_) {
    if (given.limits) {
      healing.SetResCurve(given.edge, given.curve, &*given.limits, given.level);
    } else {
      healing.SetResCurve(given.edge, given.curve, given.start, given.end);
    }
  }
  const auto get = [this](auto* cell) { return GetCellToHeal(cell); };
  for (VyrEdge* const edge : canonicalTangentEdges_) healing.SetCanonicalTangentEdge(get(edge));
  for (VyrEdge* const edge : fixedCanonicalTangentEdges_) healing.SetCanonicalTangentEdgeFixed(get(edge));
  for (VyrEdge* const edge : isoParametricEdges_) healing.SetIsoParametricCurve(get(edge));
  for (const VyrTopHealLaydown& given : laydowns_) healing.SetLaydownEdge(get(given.edge), given.curve, given.limits);
  for (const VyrTopHealComputeMode& given : computeModes_) healing.SetComputeMode(get(given.edge), given.mode);
  for (VyrFace* const face : vanishingFaces_) healing.Vanish(get(face));
  for (VyrEdge* const edge : vanishingEdges_) healing.Vanish(get(edge));
  for (const VyrTopHealAdjFaceChange& it : adjFaceChanges_) {
    healing.ChangeAdjFace(get(it.edge), get(it.oldFace), get(it.newFace));
  }
  for (const VyrTopHealEdgeFold& fold : edgeFolds_) {
    healing.InflateEdgFold(get(fold.edge), get(fold.face), get(fold.edge1), get(fold.face1), get(fold.edge2),
                           get(fold.face2));
  }
  for (const VyrTopHealVertexFold& fold : vertexFolds_) {
    healing.InflateVtxFold(get(fold.vertex), get(fold.edge1), get(fold.face1), get(fold.edge2), get(fold.face2));
  }

  if (gapCreationTolerance_ > 0) healing.SetGapCreationTolerance(gapCreationTolerance_);
  if (errorDiagnosisLevel_ != 0) healing.SetErrorDiagnosisLevel(errorDiagnosisLevel_);
  if (replaceFrontier_) healing.SetReplaceFrontier();
  if (laydownSmooth_) healing.LaydownAllSmoothBorderEdges(confusionCase_);
  healing.SetInvarMode(invarMode_);
  if (crt_ >= 0) healing.SetCRT(crt_);
}

// Faces that have got one surface may become one; around a closed surface they stay apart.
bool VyrTopFlexibleBRepImp::HasFacesToSimplify() const {
  if (simplifFaceMode_ || isoParametricLevel_ == 1 || isoParametricEdges_.Size()) return false;
  VyrListPtrVyrSurface surfaces;
  int nbFaces = 0;
  for (const VyrTopHealNewSurface& given : newSurfaces_) {
    const VyrSurface* const basic = given.surface->GetBasicSurface();
    if (basic->IsClosedU() || basic->IsClosedV()) continue;
    ++nbFaces;
    surfaces.AppendIfAbsent(given.surface);
  }
  return nbFaces > surfaces.Size();
}

void VyrTopFlexibleBRepImp::CleanJournal() {
  VyrKroJournalList* const journal = GetTopData()->GetJournal();
  if (!journal) return;
  if (wireMode_) {
    DelAndCreatePurgedJournal(journal, result_, GetHealedWire());
  } else if (followsEdges_) {
    DelAndCreatePurgedJournal(journal, configuration_, result_, true, false, followEdgesJournal_);
  } else if (!sketcherMode_) {
    VyrTopJournalTools(journal, result_).TrimJournal(1, 1);
  }
}

// ---- Result

void VyrTopFlexibleBRepImp::CompleteNewTopo() {
  VyrTopData data(configuration_);
  if (freezeBody_) result_->Completed(1, "nVyrTopFlexibleBRepImp::ComputeNewTopo", &data);
  if (result_ == bodyToHeal_) bodyToHeal_ = nullptr;
  SetResult(std::exchange(result_, nullptr));
}

void VyrTopFlexibleBRepImp::RemoveUnfinishedBodies() {
  if (result_) healDone_ = false;
  RemoveBody(std::exchange(result_, nullptr));
  if (!healOperator_) RemoveBody(std::exchange(bodyToHeal_, nullptr));
}

void VyrTopFlexibleBRepImp::RemoveBody(VyrBody* body) {
  if (body && body != inputBody_ && body != workingBody_ && !body->IsDeleted()) factory_->Remove(body);
}

void VyrTopFlexibleBRepImp::WriteTimes() {
  VyrWriteRunTimes(p_Run_,
                   {{" Perfs p_OptInit : ", p_OptInit_},
                    {" Perfs p_PreHeal : ", p_PreHeal_},
                    {" Perfs p_TopHeal : ", p_TopHeal_},
                    {" Perfs p_Check(" + std::to_string(checkResultMode_) + "): ", p_Check_},
                    {" Perfs p_CptNTopo: ", p_CptNTopo_}},
                   VyrTopHealSum::kElapsed);
  VyrKroOutput::GetOut() << "\n\n";
}
