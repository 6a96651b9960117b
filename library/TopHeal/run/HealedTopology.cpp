/*
 * Builds the result body of a healing run: the input body is duplicated, and healed points, curves
 * and surfaces then go onto the cells of the duplicate. ComputeNewTopo sets the order: touching
 * comes before the copy that takes the touch over, and switching comes after it, once the heal
 * objects know their new cells. The later steps find edges, faces and shells that the moved
 * geometry has turned over, and turn them back or throw. orientationChanged_ carries the outcome
 * of the face checks to the check of the shell.
 */
#include <algorithm>

#include "HealReasons.h"
#include "HealedTopology.h"
#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCylinder.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFaceBorder.h"
#include "VyrGeoFactory.h"
#include "VyrGrownShapes.h"
#include "VyrIntersectionCrvSur.h"
#include "VyrIsAtLevel.h"
#include "VyrKroOutput.h"
#include "VyrLoop.h"
#include "VyrLoopOrientation.h"
#include "VyrPlane.h"
#include "VyrScratch.h"
#include "VyrShell.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrSurface.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealEdgeSimplifier.h"
#include "VyrTopHealErrors.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealFaceSimplifier.h"
#include "VyrTopHealVertex.h"
#include "VyrTopJournalTools.h"
#include "VyrTopSmallBodies.h"
#include "VyrUnfinishedBody.h"

// The result: a copy of the input body whose cells take the healed geometry.

namespace {
// A step may make more objects; they are not walked.
template <class Step>
void ForVertices(VyrTopHealContainer& container, Step step) {
  // The count is not read again, so a step must not remove objects: the last indices would then
  // point past the end.
  for (int i = 1, count = container.GetNbHealVertices(); i <= count; ++i) step(container.GetHealVertex(i));
}
template <class Step>
void ForEdges(VyrTopHealContainer& container, Step step) {
  for (int i = 1, count = container.GetNbHealEdges(); i <= count; ++i) step(container.GetHealEdge(i));
}
template <class Step>
void ForFaces(VyrTopHealContainer& container, Step step) {
  for (int i = 1, count = container.GetNbHealFaces(); i <= count; ++i) step(container.GetHealFace(i));
}

// Negates the side on which the face uses its surface, 1 becoming -1. The loops are not edited,
// but their sense is judged against that side.
void TurnOver(VyrFace* face) {
  short side = 1;
  VyrSurface* const surface = face->GetSurface(&side);
  face->SetSurface(surface, static_cast<short>(-side));
}
}  // namespace

HealedTopology::HealedTopology(VyrTopHealOpeImp& heal)
    : heal_(heal),
      options_(heal.options_),
      modes_(heal.modes_),
      inputs_(heal.inputs_),
      factory_(heal.factory_),
      configuration_(heal.configuration_),
      body_(heal.body_),
      resolution_(heal.resolution_),
      container_(heal.container_.get()) {}

void HealedTopology::ComputeNewTopo() {
  // Sharpness is computed while the edges still lie on their old geometry; the second phase hands
  // it over once the new geometry is in place.
  SaveSharpnessForFrozenEdges_Ph1();
  if (options_.flexibleMode && !modes_.wireMode) heal_.CheckPreproForFlexible();
  GenerateHealedMacroPoints();
  TouchModifiedVertices();
  TouchFacesWithGivenSurf();
  if (modes_.crt == 2) TouchEdgesOfVanishedFaces();
  // Has to come before the duplication, because cells on enlarged geometry are touched next and a
  // later touch would come too late for the copy.
  FindGrownGeometry();
  TouchCellsOnGrownGeometry();
  VyrBody* const result = SmartDuplicate();
  if (modes_.errorDiagnosisLevel == 2 || modes_.errorDiagnosisLevel == 3) heal_.ThrowForDelayedErrors();
  SwitchToHealedGeometry();
  if (options_.flexibleMode && !modes_.replacesFrontier && !modes_.wireMode && modes_.crt == 0) HandleSocketCases();
  if (options_.globalHealing) {
    FindFacesRoundPoles();
    if (VyrIsAtLevel(configuration_, VyrKroVersionLevel_TopHeal_R27SP3_LoopOri)) CheckLoopOri(1);
    if (VyrIsAtLevel(configuration_, VyrKroVersionLevel_TopHeal_R28SP1_Evol1)) CheckDegeneratedEdges();
  }
  SaveSharpnessForFrozenEdges_Ph2();
  RefuseLargerGaps();
  // Comes after the switching and turning, since it replaces the geometry that the cells have by
  // then; the loop below sees the final curves.
  LieOnCopies(result);
  // Curves that it shares with the input reach as far as its edges do.
  for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(result)) {
    heal_.grownShapes_->KeepReach(edge->GetCurve(), edge->GetLimits());
  }
  if (options_.freezeBody) {
    VyrTopData topData(configuration_, heal_.topData_.GetJournal());
    VyrKroOutput::GetOut() << "\nComputeNewTopo - Completed lance\n";
    result->Completed(1, "VyrTopHealOpeImp::ComputeNewTopo", &topData);
  }
  heal_.SetResult(result);
  if (options_.sketcherMode) {
    UpdateJournal();
  } else if (options_.globalHealing && !options_.fullJournal) {
    TrimJournal();
  }
}

void HealedTopology::RefuseLargerGaps() {
  // The check runs in light debug mode whatever the levels say; otherwise it needs both a
  // largerGapsLevel_ other than 0 and the newest level. Refusal hangs on the flag, not on the
  // count, so gaps may be counted and still accepted.
  if (!heal_.debug_.isLight && (heal_.largerGapsLevel_ == 0 || !VyrIsAtLevel(configuration_, VyrNewestKroLevel)))
    return;
  unsigned char isRefused = 0;
  const int count = heal_.CheckIfLargerGapsInResult(isRefused);
  if (heal_.debug_.isLight && count != 0) VyrKroOutput::GetOut() << "\nHT_NbLGG = " << count;
  if (isRefused) ThrowBadTopology();
}

// ---- Copy

void HealedTopology::GenerateHealedMacroPoints() {
  ForVertices(*container_, [](VyrTopHealVertex* vertex) { vertex->GenerateHealedMacroPoint(); });
}

void HealedTopology::TouchModifiedVertices() {
  ForVertices(*container_, [](VyrTopHealVertex* vertex) { vertex->TouchIfModified(); });
}

void HealedTopology::TouchFacesWithGivenSurf() {
  ForFaces(*container_, [](VyrTopHealFace* face) { face->TouchIfGivenSurface(); });
}

// Fills the working body if there is one, and a new body otherwise. A new one stays in the hands
// of its VyrUnfinishedBody until Run has returned; if Run throws, Keep is not reached.
VyrBody* HealedTopology::SmartDuplicate() {
  std::optional<VyrUnfinishedBody> made;
  VyrBody* const result = heal_.workingBody_ ? heal_.workingBody_ : made.emplace(factory_).Get();
  VyrTopData topData(configuration_, heal_.topData_.GetJournal());
  const std::unique_ptr<VyrSmartBodyDuplicator> duplicator(result->CreateSmartDuplicator(body_, &topData));
  if (VyrIsAtLevel(configuration_, VyrKroVersionLevel_TopHeal_R22SP3)) duplicator->SetOptimizedInCaseOfNoTouch(1);
  duplicator->TransferTouch(1);
  duplicator->SetFullDuplication(1);
  if (options_.flexibleMode && !modes_.replacesFrontier) duplicator->SetNoDuplicationOfLyingCells(1);
  duplicator->Run();
  if (made) made->Keep();
  // The duplicator is destroyed when this method returns, so the heal objects must take what they
  // need from it now.
  UpdateModel(result, duplicator.get());
  return result;
}

void HealedTopology::UpdateModel(VyrBody* body, VyrSmartBodyDuplicator* duplicator) {
  container_->SetResultBody(body, duplicator);
  ForVertices(*container_, [=](VyrTopHealVertex* vertex) { vertex->UpdateModel(duplicator); });
  ForEdges(*container_, [=](VyrTopHealEdge* edge) { edge->UpdateModel(duplicator); });
  ForFaces(*container_, [=](VyrTopHealFace* face) { face->UpdateModel(duplicator); });
}

// ---- Healed geometry

void HealedTopology::SwitchToHealedGeometry() {
  // A crt of 2 is decided first, before simplifiers are counted. Otherwise a single edge or face
  // simplifier is enough to wrap the standard steps in the two halves of the simplification.
  if (modes_.crt == 2) {
    SwitchToHealedGeometry_crt();
  } else if (container_->GetNbEdgeSimplifiers() == 0 && container_->GetNbFaceSimplifiers() == 0) {
    SwitchToHealedGeometry_std();
  } else {
    SwitchToHealedGeometry_sim();
  }
}

// Edges are simplified before the switch, so that healed curves go onto the edges that remain;
// merged faces are built after it, from borders with healed geometry.
void HealedTopology::SwitchToHealedGeometry_sim() {
  SimplifyCells_1();
  SwitchToHealedGeometry_std();
  SimplifyCells_2();
}

void HealedTopology::SwitchToHealedGeometry_std() {
  SwitchToHealedMacroPoints();
  SwitchToHealedPOECs();
  SwitchToHealedEdgeCurves();
  // P-curves are looked for on the surfaces that the faces will have.
  const bool hasNewSurfaces = !inputs_.newSurfaces.empty();
  if (options_.flexibleMode && hasNewSurfaces) SwitchToGivenSurfaces();
  if (!modes_.wireMode) SwitchToHealedPCurves();
  if (options_.flexibleMode && !hasNewSurfaces) SwitchToGivenSurfaces();
}

void HealedTopology::SwitchToHealedMacroPoints() {
  ForVertices(*container_, [](VyrTopHealVertex* vertex) { vertex->SwitchToHealedMacroPoint(); });
}

void HealedTopology::SwitchToHealedPOECs() {
  ForVertices(*container_, [](VyrTopHealVertex* vertex) { vertex->SwitchToHealedPoecs(); });
}

void HealedTopology::SwitchToHealedEdgeCurves() {
  ForEdges(*container_, [](VyrTopHealEdge* edge) { edge->SwitchToHealedEdgeCurve(); });
}

void HealedTopology::SwitchToGivenSurfaces() {
  ForFaces(*container_, [](VyrTopHealFace* face) { face->SwitchToGivenSurface(); });
}

void HealedTopology::SwitchToHealedPCurves() {
  ForEdges(*container_, [](VyrTopHealEdge* edge) { edge->SwitchToHealedPCurves(); });
}

// Works in three passes: every edge simplifier without an unsolved edge has run Simplify before a
// face loses its internal edges, and Finish comes after that removal.
void HealedTopology::SimplifyCells_1() {
  const auto forEdgeSimplifiers = [this](void (VyrTopHealEdgeSimplifier::*step)()) {
    for (int i = 1; i <= container_->GetNbEdgeSimplifiers(); ++i) {
      VyrTopHealEdgeSimplifier* const simplifier = container_->GetEdgeSimplifier(i);
      if (!simplifier->HasUnsolvedEdge()) (simplifier->*step)();
    }
  };
  forEdgeSimplifiers(&VyrTopHealEdgeSimplifier::Simplify);
  SimplifyFaces(&VyrTopHealFaceSimplifier::RemoveInternalEdges);
  forEdgeSimplifiers(&VyrTopHealEdgeSimplifier::Finish);
}

void HealedTopology::SimplifyCells_2() {
  SimplifyFaces(&VyrTopHealFaceSimplifier::BuildMergedFace);
}

void HealedTopology::SimplifyFaces(void (VyrTopHealFaceSimplifier::*step)()) {
  for (int i = 1; i <= container_->GetNbFaceSimplifiers(); ++i) {
    VyrTopHealFaceSimplifier* const simplifier = container_->GetFaceSimplifier(i);
    if (!simplifier->HasUnsolvedCell()) (simplifier->*step)();
  }
}

// ---- Sharpness

void HealedTopology::SaveSharpnessForFrozenEdges_Ph1() {
  if (!VyrIsAtLevel(configuration_, VyrKroVersionLevel_Fillet_R19SP4)) return;
  for (int i = 1; i <= container_->GetNbFrozenAtStartEdges(); ++i) {
    container_->GetFrozenAtStartEdge(i)->ComputeSharpnessIfSmooth();
  }
}

void HealedTopology::SaveSharpnessForFrozenEdges_Ph2() {
  for (int i = 1; i <= container_->GetNbFrozenAtStartEdges(); ++i) {
    container_->GetFrozenAtStartEdge(i)->TransferSharpness();
  }
}

// ---- Faces that the new geometry has turned over

int HealedTopology::GetLoopOrientation(VyrFace* face, int loop) {
  VyrSoftwareConfiguration* const configuration =
      VyrIsAtLevel(configuration_, VyrKroVersionLevel_Boolean_SoftwareConfig1) ? configuration_ : nullptr;
  const std::unique_ptr<VyrLoopOrientation> orientation(
      CreateLoopOrientationOperator(factory_, configuration, face, face->GetDomain(loop)));
  orientation->Run();
  return orientation->GetResult();
}

// Judges the face by its first loop alone and takes that as the outer one. An answer other than 1
// turns the face over, and true tells the caller so.
bool HealedTopology::TurnOverIfWrong(VyrFace* face) {
  if (GetLoopOrientation(face, 1) == 1) return false;
  TurnOver(face);
  return true;
}

namespace {
// A piece with no curve marks a pole: there the border runs on in the surface's parameters but
// stays at one point in space.
bool RunsThroughPole(const VyrFace* face) {
  const auto border = VyrFaceBorder::Get(face);
  return std::ranges::any_of(border->GetFlatBorder().GetChains(), [](const auto& chain) {
    return std::ranges::any_of(chain->GetPieces(), [](const auto& piece) { return !piece.curve; });
  });
}

// Away from the ends.
bool IsCrossedInside(const VyrEdge& edge, VyrSurface& surface) {
  // Walks the points where the curve meets the surface and stops at the first that is farther than
  // the edge's tolerance from both ends. With a tolerance of 0.001, a meeting 0.0004 from an end
  // is the end itself, while one 5 away counts.
  const std::unique_ptr<VyrIntersectionCrvSur> crossing(
      VyrCreateIntersection(edge.GetFactory(), nullptr, edge.GetCurve(), &surface));
  crossing->SetLimits(edge.GetLimits());
  crossing->Run();
  VyrCrvParam ends[2];
  edge.GetEndParams(ends[0], ends[1]);
  crossing->BeginningPoint();
  while (crossing->NextPoint()) {
    const auto isThere = [&](const VyrCrvParam& end) {
      const double away = edge.GetCurve()->EvalPoint(end).DistanceTo(crossing->GetMathPoint());
      return away <= edge.GetTolerance().GetResolution();
    };
    if (std::ranges::none_of(ends, isThere)) return true;
  }
  return false;
}

bool Meet(const VyrFace* face, const VyrFace* other) {
  VyrListPtrVyrCell common;
  face->GetCommonCells(other, common);
  return common.Size() != 0;
}

// A side of a cut turns over once the new wall of its shaft or bore has passed the foot of it. Where that wall now
// crosses the floor, it has left a part of the cut.
void RefuseFinBeside(const VyrFace* side, VyrTopHealContainer& container) {
  // Walls are the faces with a replaced surface. The search goes from the edges of the side to the
  // plane floors beside them and throws kFin at the first floor that a wall crosses.
  std::vector<VyrTopHealFace*> walls;
  ForFaces(container, [&walls](VyrTopHealFace* face) {
    if (face->HasReplacedSurface()) walls.push_back(face);
  });
  const auto endsOnWall = [&walls](const VyrEdge* edge) {
    return std::ranges::any_of(walls, [edge](const VyrTopHealFace* wall) {
      return edge->GetStartVertex()->IsIn(wall->GetNewFace()) || edge->GetEndVertex()->IsIn(wall->GetNewFace());
    });
  };
  // A wall that ends there, as the arc of a cam does, is no wall where its surface crosses the floor.
  const auto goesOnBehind = [&](VyrTopHealFace* wall, const VyrFace* floor) {
    // A wall may be split into several faces on one surface, so these parts are gathered first.
    // The floor must then border on one of them, or on a face that touches a part but not the
    // side, which tells a face beyond the cut from one next to it.
    std::vector<const VyrFace*> parts;
    for (VyrTopHealFace* const other : walls) {
      if (other->GetSurface()->IsSameSurface(wall->GetSurface())) parts.push_back(other->GetNewFace());
    }
    const auto isReached = [&](const VyrFace* face) {
      const bool isOpposite = !Meet(face, side);
      return std::ranges::any_of(parts,
                                 [&](const VyrFace* part) { return face == part || (isOpposite && Meet(face, part)); });
    };
    return std::ranges::any_of(VyrCellsOf<VyrEdge>(floor), [&](VyrEdge* edge) {
      VyrListPtrVyrFace beside;
      TopologicalBasic::GetBnddFaces(edge, container.GetResultBody(), beside);
      return std::ranges::any_of(beside, isReached);
    });
  };
  const auto crosses = [&](VyrTopHealFace* wall, const VyrFace* floor) {
    constexpr double kFar = 1e6;  // beyond any model
    VyrGeoFactory* const factory = floor->GetFactory();
    // Only walls that were cylinders before and still touch the side are looked at; another former
    // surface is not refused here.
    const auto* const former = VyrAs<VyrCylinder>(wall->GetInitialSurface()->GetBasicSurface());
    if (!former || !Meet(wall->GetNewFace(), side)) return false;
    // The former cylinder is rebuilt with a full turn and nearly endless length, since the wall
    // may have covered just a part of it, and an edge that crossed its extension before is no
    // news.
    const VyrScratch<VyrCylinder> whole(
        factory, factory->CreateCylinder(former->GetAxis(), former->GetRadius(), 0, Vyr2PI, -kFar, kFar));
    const auto isCrossed = [&](const VyrEdge* edge) {
      // What ends on a wall has come with it; all else may have crossed it before.
      return IsCrossedInside(*edge, *wall->GetSurface()) && (endsOnWall(edge) || !IsCrossedInside(*edge, *whole.Get()));
    };
    return std::ranges::any_of(VyrCellsOf<VyrEdge>(floor), isCrossed) && goesOnBehind(wall, floor);
  };
  for (VyrEdge* const foot : VyrCellsOf<VyrEdge>(side)) {
    VyrListPtrVyrFace beside;
    if (!endsOnWall(foot)) TopologicalBasic::GetBnddFaces(foot, container.GetResultBody(), beside);
    for (const VyrFace* const floor : beside) {
      if (floor == side || !VyrAs<VyrPlane>(floor->GetSurface())) continue;
      if (std::ranges::any_of(walls, [&](VyrTopHealFace* wall) { return crosses(wall, floor); }))
        ThrowBadTopology(kFin);
    }
  }
}
}  // namespace

// Faces beside inverted edges are turned first; if none was, the faces with a single loop and no
// replaced surface are tested instead. New surfaces get their side afterwards, and the shell comes
// last, when this method turns no more faces.
void HealedTopology::HandleSocketCases() {
  if (!options_.flexibleMode) ThrowInvalidInput();
  TurnOverFacesOfInvertedEdges();
  if (!orientationChanged_) {
    ForFaces(*container_, [this](VyrTopHealFace* face) {
      if (face->HasReplacedSurface() || face->GetNewFace()->GetNbDomains() != 1) return;
      if (!TurnOverIfWrong(face->GetNewFace())) return;
      // What lay between the poles would have to reach round both of them.
      if (RunsThroughPole(face->GetFace()) && !RunsThroughPole(face->GetNewFace())) ThrowBadTopology(kRoundPoles);
      orientationChanged_ = true;
    });
  }
  ChooseSidesOfNewSurfaces();
  if (!orientationChanged_) {
    orientationChanged_ = container_->GetNbHealFaces() == 6 && inputs_.newSurfaces.size() == 5 &&
                          container_->GetResultHolder()->GetNbCells() == 6;
  }
  if (orientationChanged_) CheckShellOrientation();
}

// Where nobody gave the side of a new surface, the border tells it, however far the face was turned.
void HealedTopology::ChooseSidesOfNewSurfaces() {
  ForFaces(*container_, [this](VyrTopHealFace* face) {
    if (!face->HasReplacedSurface() || !face->IsFlexible() || face->HasUnitSurfaceOrientation() ||
        face->GetNewFace()->GetNbDomains() == 0)
      return;
    if (TurnOverIfWrong(face->GetNewFace())) orientationChanged_ = true;
  });
}

namespace {
// From one end towards the other, whichever way the edge is said to run.
VyrMathVector GetWayFrom(const VyrVertex* end, const VyrEdge* edge) {
  // Gives a unit vector that leaves the vertex along the edge. The derivative points to growing
  // parameters, so it is negated when the other end has the smaller one: for ends at 5 and 2, seen
  // from 5, the result is minus the derivative at 5. A vertex that is not the start is taken for
  // the other end without a test.
  const VyrEdgeCurve* const curve = edge->GetCurve();
  if (!curve) return {};
  VyrCrvParam from, to;
  edge->GetEndParams(from, to);
  if (edge->GetStartVertex() != end) std::swap(from, to);
  VyrMathVector way = curve->EvalFirstDerivative(from);
  way.Normalize();
  return from < to ? way : -way;
}

// One half of an edge that a vertex only splits runs back along the other half once its end has passed that vertex.
bool FoldsBack(const VyrEdge* edge, const VyrBody* body) {
  // Two halves that go on straight leave their vertex in opposite ways, with a cosine near -1; one
  // above this limit, an angle under about 0.08 degrees, means that one lies on the other.
  constexpr double kLeastCosine = 1 - 1e-6;
  for (const VyrVertex* const end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
    VyrListPtrVyrCell around;
    end->GetBoundedCells(body, around);
    if (around.Size() != 2) continue;
    const auto *const first = VyrAs<VyrEdge>(around[1]), *const second = VyrAs<VyrEdge>(around[2]);
    if (first && second && GetWayFrom(end, first) * GetWayFrom(end, second) > kLeastCosine) return true;
  }
  return false;
}

// The halves of an edge that moves as a whole may end before the vertex between them, too.
void CheckHalvesOfMovedEdges(VyrTopHealContainer& container) {
  ForEdges(container, [&](VyrTopHealEdge* edge) {
    const VyrEdge* const moved = edge->HasResCurve() ? edge->GetResultEdge() : nullptr;
    if (moved && FoldsBack(moved, container.GetResultBody()) && !FoldsBack(edge->GetEdge(), container.GetBody())) {
      ThrowBadTopology(kPassedVertex);
    }
  });
}

// A border that goes straight on where an edge ends on it runs back along itself once a corner has passed that edge.
// Where faces have gaps its two ways lie apart, and no check of the result sees it.
void CheckCornersBesideEdgeEnds(VyrTopHealContainer& container) {
  constexpr double kStraight = 0.99;
  ForVertices(container, [&container](VyrTopHealVertex* vertex) {
    const VyrVertex *const before = vertex->GetVertex(), *const after = vertex->GetResultVertex();
    VyrListPtrVyrTopHealEdge edges;
    // One between edges that became one is gone.
    if (vertex->IsComplete() && after && after->IsIn(container.GetResultBody())) vertex->GetEdges(edges);
    // Three edges are the least for this case: two that form the straight border and one that ends
    // on it.
    if (edges.Size() < 3) return;
    for (VyrTopHealEdge* const a : edges) {
      for (VyrTopHealEdge* const b : edges) {
        // Stopping at the edge itself gives each pair once: the second edge meets the first, and
        // the third meets the first and second.
        if (a == b) break;
        if (a->GetNbCommonFaces(b) != 1 || !a->GetResultEdge() || !b->GetResultEdge()) continue;
        // A cosine of 0.99 is an angle of about 8 degrees. The two edges must have left the vertex
        // nearly opposite before and leave it nearly the same way now, so a corner that was sharp
        // in the input passes.
        if (GetWayFrom(before, a->GetEdge()) * GetWayFrom(before, b->GetEdge()) < -kStraight &&
            GetWayFrom(after, a->GetResultEdge()) * GetWayFrom(after, b->GetResultEdge()) > kStraight) {
          ThrowBadTopology(kLostEnd);
        }
      }
    }
  });
}
}  // namespace

void HealedTopology::TurnOverFacesOfInvertedEdges() {
  CheckHalvesOfMovedEdges(*container_);
  CheckCornersBesideEdgeEnds(*container_);
  const bool acceptsHoles = GetLevel_HandleSockets() != 0;
  VyrListPtrVyrFace handled;
  for (int i = 1; i <= container_->GetNbFreeEdges(); ++i) {
    VyrTopHealEdge* const edge = container_->GetFreeEdge(i);
    // A healed edge that is not excluded is passed over before InvertOriIfNecessary is asked, so
    // its orientation is left as it is.
    if ((edge->IsHealed() && !edge->IsExcluded()) || !edge->InvertOriIfNecessary()) continue;
    if (FoldsBack(edge->GetResultEdge(), container_->GetResultBody())) ThrowBadTopology(kPassedVertex);
    for (int side = 1; side <= edge->GetNbFaces(); ++side) {
      VyrTopHealFace* const healed = edge->GetFaceAt(side);
      VyrFace* const face = healed->GetNewFace();
      if (handled.Locate(face)) continue;
      handled.Append(face);
      const bool hasHoles = face->GetNbDomains() > 1;
      if (healed->HasReplacedSurface() || (hasHoles && !acceptsHoles)) ThrowBadTopology();
      if (hasHoles) {
        // With holes nothing is turned: the outer loop must still be right and the holes run
        // against it. A face with one loop may be turned, and is then searched for a leftover part
        // of the cut.
        CheckOtherLoops(face, GetLoopOrientation(face, 1) != 1);
      } else if (TurnOverIfWrong(face)) {
        RefuseFinBeside(face, *container_);
        orientationChanged_ = true;
      }
    }
  }
}

int HealedTopology::GetLevel_HandleSockets() {
  // Gives 1 when, from this level on, exactly one face is transformed and it is a plane, and 0
  // otherwise. With 0, a face with holes beside an inverted edge is refused.
  if (!VyrIsAtLevel(configuration_, VyrKroVersionLevel_FlexiblePlus_R30SP1_Socket) || inputs_.faceTransfos.size() != 1)
    return 0;
  VyrTopHealFace* const face = VyrCastToHealFace(container_->GetObjectOfCell(inputs_.faceTransfos.front().face));
  return face && face->IsPlane();
}

void HealedTopology::CheckOtherLoops(VyrFace* face, bool inverted) {
  // Expects an outer loop already found right and at least one hole; else the input counts as
  // invalid. Orientations of 1, -1, -1 pass, while 1, -1, 1 throws.
  const int count = face->GetNbDomains();
  if (inverted || count <= 1) ThrowInvalidInput();
  for (int i = 2; i <= count; ++i) {
    if (GetLoopOrientation(face, i) != -1) ThrowBadTopology();
  }
}

void HealedTopology::CheckShellOrientation() {
  if (modes_.invarMode == 2) ThrowBadTopology();
  VyrShell* const shell = container_->GetResultHolder();
  // A closed shell without a volume may look either way. It goes on as it was.
  const bool hasVolume = shell->GetBoundedCell(container_->GetResultBody()) != nullptr;
  // A shell that bounds a volume has to give 1. One without is compared with the input's shell: if
  // that gave -1, then -1 is right here, too.
  const short wanted = hasVolume ? 1 : VyrTopOriShellVsVolume(factory_, container_->GetShell(), configuration_);
  if (VyrTopOriShellVsVolume(factory_, shell, configuration_) == wanted) return;
  // At level -1 the decision is put off, and the flag makes SurfOrientationDefault report it. With
  // a replaced frontier, isoparametric edges, a gap tolerance of 0 or more, or the sketcher, a
  // wrong shell is refused at once.
  if (modes_.isoParametricLevel == -1) {
    if (modes_.replacesFrontier || inputs_.isoParametricEdges.Size() || modes_.gapCreationTolerance >= 0 ||
        options_.sketcherMode) {
      ThrowBadTopology();
    }
    heal_.shellOrientationToCheck_ = true;
    return;
  }
  if (modes_.isoParametricLevel != 1) ThrowBadTopology();
  if (!hasVolume && !VyrIsAtLevel(configuration_, VyrKroVersionLevel_FlexPlus_R26SP3_FreeBorderReverse))
    ThrowBadTopology();
  ReverseShell(shell);
}

void HealedTopology::ReverseShell(VyrShell* shell) {
  // Orientation belongs to the use of a face in the shell, so a new shell takes the same faces
  // with opposite signs and replaces the old one in its volume, or in the body when there is none.
  VyrBody* const body = container_->GetResultBody();
  VyrCell* const volume = shell->GetBoundedCell(body);
  VyrTopology* const holder = volume ? static_cast<VyrTopology*>(volume) : body;
  VyrShell* const reversed = body->CreateShell();
  for (int i = 1; i <= shell->GetNbCells(); ++i) {
    short orientation = 1;
    VyrCell* const face = shell->GetCell(i, &orientation);
    reversed->AddCell(face, static_cast<short>(-orientation));
  }
  reversed->Completed();
  // Read before the shell leaves its holder, so that the new one goes in with the same location.
  // The container gets the new shell before the factory removes the old, to which it would
  // otherwise still point.
  const short location = shell->GetLocation();
  holder->RemoveDomain(shell);
  holder->AddDomain(reversed, location);
  container_->ReplaceResultShell(reversed);
  factory_->Remove(shell);
}

unsigned char HealedTopology::SurfOrientationDefault() {
  if (!options_.flexibleMode) ThrowInvalidInput();
  // Turns the new surfaces whose first loop is wrong. The answer is also 1 when
  // CheckShellOrientation has put its decision off.
  bool isAnyTurned = false;
  ForFaces(*container_, [&](VyrTopHealFace* face) {
    if (!face->HasReplacedSurface()) return;
    if (!face->GetNewFace() || face->GetNewFace()->GetNbDomains() == 0) ThrowBadTopology();
    // The call stands on the left so that it runs even if an earlier face was turned; the other
    // way round, || would skip it.
    isAnyTurned = TurnOverIfWrong(face->GetNewFace()) || isAnyTurned;
  });
  return heal_.shellOrientationToCheck_ || isAnyTurned;
}

// ---- Checks after global healing

// A border that ran from pole to pole may have moved behind both of them: it is a hole in the whole surface then.
void HealedTopology::FindFacesRoundPoles() {
  ForFaces(*container_, [](VyrTopHealFace* healed) {
    VyrFace* const face = healed->GetNewFace();
    if (!face || face->GetNbDomains() != 1 || !RunsThroughPole(healed->GetFace()) || RunsThroughPole(face)) return;
    const VyrFlatChain& border = *VyrFaceBorder::Get(face)->GetFlatBorder().GetChains().front();
    // The face is kept and its loop marked by a location of -1, whereas HandleSocketCases throws
    // kRoundPoles for a turned face that has lost its poles.
    if (border.IsHole()) face->GetDomain(1)->SetLocation(-1);
  });
}

// Mode 1 looks only at faces with a loop that can turn over.
void HealedTopology::CheckLoopOri(short mode) {
  if (options_.flexibleMode || (mode != 1 && mode != 2)) ThrowInvalidInput();
  ForFaces(*container_, [&](VyrTopHealFace* face) {
    face->ReadLoopOriFlag();
    if (mode == 1 && !face->GetLoopOriFlag()) return;
    // A face that is neither new nor bounded by a healed edge is taken to have kept its sense and
    // is not tested.
    if (face->HasNewFace() || HasHealedEdge(face->GetFace())) TurnOverIfWrong(face->GetNewFace());
  });
}

bool HealedTopology::HasHealedEdge(const VyrFace* face) const {
  for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(face)) {
    if (!container_->HasObject(edge)) continue;
    if (VyrCastToHealEdge(container_->GetObjectOfCell(edge))->IsHealed()) return true;
  }
  return false;
}

void HealedTopology::CheckDegeneratedEdges() {
  if (options_.flexibleMode) ThrowInvalidInput();
  ForEdges(*container_, [this](VyrTopHealEdge* edge) {
    // Unknown ends were not healed; one vertex at both ends makes a closed edge.
    if (!edge->HasStartVertex() || !edge->HasEndVertex() || edge->GetStartVertex() == edge->GetEndVertex()) return;
    VyrTopHealVertex* const start = VyrCastToHealVertex(edge->GetStartVertex());
    VyrTopHealVertex* const end = VyrCastToHealVertex(edge->GetEndVertex());
    // An edge that was short in the input is left alone unless it or an edge at its ends was
    // healed.
    if (!edge->IsHealed() && !start->HasHealedEdge() && !end->HasHealedEdge()) return;
    const VyrMathPoint from = start->GetResultVertex()->GetMathPoint(), to = end->GetResultVertex()->GetMathPoint();
    // Two vertices closer than the resolution leave an edge without length: with 0.001, a distance
    // of 0.0004 throws and 0.001 itself passes.
    if (from.DistanceTo(to) < resolution_) ThrowBadTopology();
  });
}

// ---- Journal

void HealedTopology::UpdateJournal() {
  VyrKroJournalList* const journal = heal_.topData_.GetJournal();
  if (!journal) return;
  ForEdges(*container_, [&](VyrTopHealEdge* edge) {
    if (!edge->IsModified() || edge->IsFreeBorder()) return;
    journal->Report(VyrKroJournal::Modification, {edge->GetEdge()}, {edge->GetResultEdge()});
  });
  ForVertices(*container_, [&](VyrTopHealVertex* vertex) {
    // Compared as objects, so a vertex that was copied is reported even if its point did not move.
    if (vertex->GetResultVertex() == vertex->GetVertex()) return;
    journal->Report(VyrKroJournal::Modification, {vertex->GetVertex()}, {vertex->GetResultVertex()});
  });
}

void HealedTopology::TrimJournal() {
  VyrKroJournalList* const journal = heal_.topData_.GetJournal();
  if (!journal) return;
  VyrTopJournalTools(journal, container_->GetResultBody(), configuration_).TrimJournal(1, 1);
  journal->Tass();
}
