// How a healing runs. An edge has a curve on each of its two faces. Where faces were made apart, or get new surfaces,
// the two curves lie a gap apart: the surfaces are intersected again, and a copy of the body takes the new curves.
//
// Every cell that takes part has a double, its heal object. A scar is an edge or vertex to heal, a free one follows its
// neighbours, a frozen one stays. RunHealingTopo() is the list of the phases; each asks the objects of one kind, one
// after the other, for their step:
//   given curves   what the caller prescribes: tangent, isoparametric and laid-down curves
//   guides         where the ends of an edge are to lie on its surfaces, found by the vertices
//   healed curves  from guide to guide: an intersection, or along the former curve where the faces are tangent
//   loop corners   where the curves of two neighbours in a face meet; they give the edges their end points, the poecs
//   new topology   the copy of the body, with the healed curves and points
//
// Options, and how one is added: VyrTopHealOptions.h. What is given for single cells: VyrTopHealInputs.h.
#include <algorithm>
#include <exception>

#include "HealReasons.h"
#include "HealSelection.h"
#include "HealedCrossings.h"
#include "HealedTopology.h"
#include "VyrBody.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrGrownShapes.h"
#include "VyrIsAtLevel.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrPoint.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTopHealCanonicalXMgr.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealContext.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealEdgeSimplifier.h"
#include "VyrTopHealErrors.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealLoopCorner.h"
#include "VyrTopHealRunTimes.h"
#include "VyrTopHealVertex.h"
#include "VyrVertex.h"

namespace {
// While it lives, changes of state wait: the lists can be walked. They are forgotten when the walk fails.
template <void (VyrTopHealContainer::*activate)(bool)>
class Queued {
public:
  explicit Queued(VyrTopHealContainer& container, bool on = true) : container_(on ? &container : nullptr) {
    if (container_) (container_->*activate)(false);
  }
  ~Queued() noexcept(false) {
    if (container_ && std::uncaught_exceptions() == nbExceptions_) (container_->*activate)(true);
  }
  Queued(const Queued&) = delete;
  Queued& operator=(const Queued&) = delete;

private:
  VyrTopHealContainer* container_;
  int nbExceptions_ = std::uncaught_exceptions();
};
using QueuedEdges = Queued<&VyrTopHealContainer::SetEdgeListsActive>;
using QueuedVertices = Queued<&VyrTopHealContainer::SetVertexListsActive>;

using Container = VyrTopHealContainer;

// The number is read once: what the step adds is not visited.
template <class Object, class Step>
void ForEach(Container& container, int (Container::*count)() const, Object* (Container::*get)(int) const, Step step) {
  const int size = (container.*count)();
  for (int i = 1; i <= size; ++i) step((container.*get)(i));
}

template <class Step>
void ForScarEdges(Container& container, Step step) {
  ForEach(container, &Container::GetNbScarEdges, &Container::GetScarEdge, step);
}
template <class Step>
void ForFreeEdges(Container& container, Step step) {
  ForEach(container, &Container::GetNbFreeEdges, &Container::GetFreeEdge, step);
}
template <class Step>
void ForScarVertices(Container& container, Step step) {
  ForEach(container, &Container::GetNbScarVertices, &Container::GetScarVertex, step);
}
template <class Step>
void ForFreeVertices(Container& container, Step step) {
  ForEach(container, &Container::GetNbFreeVertices, &Container::GetFreeVertex, step);
}
template <class Step>
void ForLoopCorners(Container& container, Step step) {
  ForEach(container, &Container::GetNbLoopCorners, &Container::GetLoopCorner, step);
}
template <class Step>
void ForExcludedEdges(Container& container, Step step) {
  ForEach(container, &Container::GetNbExcludedEdges, &Container::GetExcludedEdge, step);
}

// Scar edges, then free ones.
template <class Step>
void ForHealedEdges(Container& container, Step step) {
  const auto ifHealed = [&](VyrTopHealEdge* edge) {
    if (edge->IsHealed()) step(edge);
  };
  {
    const QueuedEdges queued(container);
    ForScarEdges(container, ifHealed);
  }
  const QueuedEdges queued(container);
  ForFreeEdges(container, ifHealed);
}

// How far the ends of edges lie apart that meet there.
double GetWidth(const VyrVertex& vertex) {
  const VyrPoint& ends = *vertex.GetPoint();
  double width = 0;
  for (int i = 1; i <= ends.GetNbPoints(); ++i) {
    const VyrMathPoint end = ends.GetPoint(i)->GetMathPoint();
    for (int k = 1; k < i; ++k) width = std::max(width, end.DistanceTo(ends.GetPoint(k)->GetMathPoint()));
  }
  return width;
}

// The healed edges of corners that are much wider than before, since they went with their faces there and another edge
// could not. Corners of more than three faces may widen when all their edges are closed.
VyrListPtrVyrEdge FindEdgesThatPart(const Container& container, double resolution) {
  constexpr double kMost = 3;  // in gaps
  VyrListPtrVyrEdge found;
  for (int i = 1; i <= container.GetNbHealVertices(); ++i) {
    VyrTopHealVertex* const vertex = container.GetHealVertex(i);
    const VyrVertex* const result = vertex->GetNewVertex();
    if (!result || !vertex->HasGap() || GetWidth(*result) <= kMost * vertex->GetGap() + resolution) continue;
    VyrListPtrVyrTopHealEdge edges;
    vertex->GetEdges(edges);
    const auto isClosed = [&](const VyrTopHealEdge* edge) {
      return edge->IsHealed() && edge->GetHealedCurve()->GetGap() <= resolution;
    };
    if (std::ranges::all_of(edges, isClosed)) continue;
    for (const VyrTopHealEdge* const edge : edges) {
      if (edge->IsHealed()) found.AppendIfAbsent(edge->GetEdge());
    }
  }
  return found;
}

// Adds up its time when the run is timed.
class Timed {
public:
  Timed(VyrTopHealPerf& timer, bool on) : timer_(on ? &timer : nullptr) {
    if (timer_) timer_->Start();
  }
  ~Timed() {
    if (timer_) timer_->Stop();
  }
  Timed(const Timed&) = delete;
  Timed& operator=(const Timed&) = delete;

private:
  VyrTopHealPerf* timer_;
};
}  // namespace

int VyrTopHealOpeImp::RunOperator() {
  // A second run would take what the first one has noted for its own, and lose the result. Options that did not go
  // together ended the first one before, and may be set right.
  if (runStage_ > 1) {
    VyrTopOpIntError error("TopOpIntHybOpInvalidRunManagement_ERR_7551");
    error.SetNLSParameters(1, "a healing runs once, also when it fails: make a new one");
    throw error;
  }
  if (!factory_ || !body_) ThrowInvalidInput();
  if (!container_->HasShell() && !options_.sketcherMode && !modes_.wireMode && !options_.allShells) {
    ThrowInvalidInput("the shell is missing: the maker without one takes the whole body");
  }
  if (shell_ && !shell_->IsIn(body_)) ThrowInvalidInput("the shell is of another body");
  if (debug_.timesRun) times_.run.Start();
  constexpr int kMostRuns = 4;
  for (int run = 1; !RunOnce(run < kMostRuns); ++run) StartAgain();
  if (debug_.timesRun) WriteTimes();
  if (debug_.isLight) {
    constexpr char line[] = "======================================================================\n";
    VyrKroOutput::GetOut() << "\n\n\nTOPHEAL Fin du Run\n" << line << line;
  }
  return 0;
}

// False when borders or faces of the result cross where they did not before, or a corner has come apart: edges there
// are frozen for the next run.
bool VyrTopHealOpeImp::RunOnce(bool mayRunAgain) {
  VyrGrownShapes grownShapes(factory_);
  grownShapes_ = &grownShapes;
  VyrKroJournalList* const journal = topData_.GetJournal();
  const VyrRef<VyrKroJournalList> own = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(configuration_));
  if (journal) topData_.SetJournal(own.get());
  const auto giveUp = [&] {
    topData_.SetJournal(journal);
    RemoveResult();
    // Nobody has taken them over. The points of the vertices hold those of the edges.
    for (int i = 1; i <= container_->GetNbHealVertices(); ++i) container_->GetHealVertex(i)->FreeUnusedGeom();
    for (int i = 1; i <= container_->GetNbHealEdges(); ++i) container_->GetHealEdge(i)->FreeHealedPoints();
    FreeUnusedGeom();
    FreeUnusedSurfaces();
  };
  try {
    RunHealingTopo();
    // In automatic light mode the caller checks the result, and may keep it. Moves are looked at before they are
    // healed.
    const bool isChecked = modes_.isAutoLight || !inputs_.faceTransfos.empty();
    if (options_.flexibleMode && !inputs_.newSurfaces.empty() && !isChecked && HasCrossedBorder()) {
      ThrowBadTopology(kCrossedBorder);
    }
    if (FreezeEdgesThatCross(mayRunAgain)) {
      giveUp();
      return false;
    }
    container_->Dump();
    context_->Dump();
    DumpStats();
  } catch (...) {
    giveUp();
    throw;
  }
  topData_.SetJournal(journal);
  if (journal) journal->TakeEntries(*own);
  return true;
}

bool VyrTopHealOpeImp::FreezeEdgesThatCross(bool mayFreeze) {
  if (!options_.globalHealing || options_.sketcherMode || !container_->GetResultBodyIfAny()) return false;
  const auto freeze = [&](const VyrListPtrVyrEdge& edges) {
    bool isAnyFrozen = false;
    for (VyrEdge* const edge : edges) {
      if (!mayFreeze || named_.Has(edge)) continue;
      named_.Add(named_.frozenEdges, edge);
      crossingEdges_.Append(edge);
      isAnyFrozen = true;
    }
    return isAnyFrozen;
  };
  const VyrListPtrVyrEdge crossing = HealedCrossings(*container_, resolution_).FindEdges(named_);
  const bool isAnyFrozen = freeze(crossing);
  if (crossing.Size() && !isAnyFrozen) ThrowBadTopology(kStillCross);
  return freeze(FindEdgesThatPart(*container_, resolution_)) || isAnyFrozen;
}

void VyrTopHealOpeImp::StartAgain() {
  canonicalXMgr_.reset();
  container_ =
      std::make_unique<VyrTopHealContainer>(factory_, &topData_, body_, shell_, options_.allShells, context_.get());
  context_->ForgetRun();
  context_->SetContainer(container_.get());
  chosen_ = {};
  facesHaveEdges_ = shellOrientationToCheck_ = false;
  junctionCheckEdges_.RemoveAll();
}

// Neither the base nor the caller may keep a body that is gone.
void VyrTopHealOpeImp::RemoveResult() {
  VyrBody* const result = container_->GetResultBodyIfAny();
  SetResult(nullptr);
  if (!result || workingBody_ || result == body_) return;
  container_->ForgetResult();
  factory_->Remove(result);
}

void VyrTopHealOpeImp::WriteTimes() {
  VyrWriteRunTimes(times_.run,
                   {{" Perfs p_OptInit : ", times_.options},
                    {" Perfs p_MdlInit : ", times_.model},
                    {" Perfs p_CptTgts : ", times_.tangents},
                    {" Perfs p_CptLays : ", times_.laydowns},
                    {" Perfs p_CptGuid : ", times_.guides},
                    {" Perfs p_CptHCrv : ", times_.curves},
                    {" Perfs p_CptHCor : ", times_.corners},
                    {" Perfs p_CptHPoec: ", times_.endPoints},
                    {" Perfs p_CptNTopo: ", times_.topology},
                    {" Perfs p_CptEvalR: ", times_.evaluation}},
                   VyrTopHealSum::kCpu);
  VyrKroOutput::GetOut() << "\n\n";
}

int VyrTopHealOpeImp::RunHealingTopo() {
  runStage_ = 1;
  DebugInit();
  if (modes_.replacesFrontier) return ReplaceFrontier();
  if (debug_.showsVanishingFaces) return DbgVisuCRT();
  const auto run = [this](int stage, VyrTopHealPerf& timer, auto... phases) {
    const Timed timed(timer, debug_.timesRun);
    runStage_ = stage;
    MustInterruptExecution(stage);
    try {
      (((this->*phases)()), ...);
    } catch (VyrTopOpIntError& error) {
      if (error.GetNLSParameter(1)) throw;
      const char* const reason =
          !options_.globalHealing && HealSelection(*this).IsAtSeam() ? kSeam : GetHealReason(stage);
      if (reason) error.SetNLSParameters(1, reason);
      throw;
    }
  };
  using Self = VyrTopHealOpeImp;
  run(1, times_.options, &Self::InitializationForWire, &Self::OptionInitialization);
  run(10, times_.model, &Self::ModelInitialization);
  run(20, times_.tangents, &Self::ComputeTangentCurves);
  run(25, times_.tangents, &Self::UpdateInputDomains);
  run(30, times_.tangents, &Self::UpdateInputCurves);
  run(40, times_.tangents, &Self::ComputeIsoparamCurves);
  run(45, times_.laydowns, &Self::ComputeLaydownCurves);
  run(50, times_.guides, &Self::ComputeGuides);
  run(60, times_.curves, &Self::ComputeHealedCurves);
  run(70, times_.corners, &Self::ComputeLoopCorners);
  run(75, times_.corners, &Self::PpgRlncEdgs, &Self::ComputeRlncCrvsAndCorners);
  run(80, times_.endPoints, &Self::ComputeHealedPoecs);
  run(90, times_.topology, &Self::ComputeNewTopo, &Self::FreeUnusedGeom);
  run(100, times_.evaluation, &Self::EvalTopHealResult);
  runStage_ = 110;
  DbgWrt();
  return 0;
}

int VyrTopHealOpeImp::ReplaceFrontier() {
  OptionInitialization();
  runStage_ = 10;
  ModelInitialization();
  CheckReplaceFrontierInputs();
  ReportPoecs();
  ComputeNewTopo();
  return 0;
}

void VyrTopHealOpeImp::ThrowForUnsolvedCells() {
  if (modes_.errorDiagnosisLevel == 2 && container_->GetNbUnsolvedCells() != 0) ThrowBadTopology();
}

void VyrTopHealOpeImp::ThrowForDelayedErrorsAtLevel2() {
  if (modes_.errorDiagnosisLevel == 2) ThrowForDelayedErrors();
}

// ---- Tangent curves

void VyrTopHealOpeImp::ComputeTangentCurves() {
  if (!inputs_.computeModes.empty()) PreproTangentCurves_Transfo();
  if (inputs_.fixedTangentEdges.Size()) PreproTangentCurves_Fixed();
  const int count = container_->GetNbFixedTangentEdges();
  if (count == 0) return;
  canonicalXMgr_ = std::make_unique<VyrTopHealCanonicalXMgr>();
  std::vector<VyrTopHealEdge*> edges;
  for (int i = 1; i <= count; ++i) edges.push_back(container_->GetFixedTangentEdge(i));
  for (VyrTopHealEdge* const edge : edges) {
    canonicalXMgr_->AddEdge(edge);
    // A part of a round surface cannot be turned about its axis.
    for (VyrTopHealFace* const face : {edge->GetFaceAt(1), edge->GetFaceAt(2)}) {
      if (!face->IsNotOfKind1()) face->SetSurfaceFixed();
    }
  }
  canonicalXMgr_->Close();
  // The most shared surfaces first.
  std::vector<std::pair<unsigned int, VyrTopHealEdge*>> ordered;
  for (VyrTopHealEdge* const edge : edges) ordered.emplace_back(canonicalXMgr_->CountSurfaceUses(edge), edge);
  std::ranges::stable_sort(ordered, [](const auto& a, const auto& b) { return a.first > b.first; });
  std::ranges::transform(ordered, edges.begin(), [](const auto& entry) { return entry.second; });
  if (!RunTangentSweeps(edges)) return;
  for (int i = 1; i <= container_->GetNbHealEdges(); ++i) container_->GetHealEdge(i)->GetCanonicalFaceSurfaces();
}

// An edge whose neighbours must go first answers the level at which it has its turn.
bool VyrTopHealOpeImp::RunTangentSweeps(std::vector<VyrTopHealEdge*> edges) {
  constexpr int kNoLevel = 1000;
  bool isAnySurfaceReplaced = false;
  int level = 1;
  for (std::size_t sweep = 2 * edges.size() + 1; sweep > 0 && !edges.empty(); --sweep) {
    bool isFirstCall = true, hasProgress = false;
    int nextLevel = kNoLevel;
    for (std::size_t i = 0; i < edges.size();) {
      const int nbFlagged = edges[i]->CountFlaggedFaces();
      bool isSurfaceReplaced = false;
      const int wanted = edges[i]->ComputeTangentCurve(level, isFirstCall, isSurfaceReplaced);
      if (wanted < 0) ThrowBadTopology();
      if (wanted > 0) {
        nextLevel = std::min(nextLevel, wanted);
        ++i;
        continue;
      }
      hasProgress = true;
      isAnySurfaceReplaced = isAnySurfaceReplaced || isSurfaceReplaced;
      const bool hasFixedSurface = edges[i]->CountFlaggedFaces() > nbFlagged;
      edges.erase(edges.begin() + static_cast<std::ptrdiff_t>(i));
      if (hasFixedSurface) {
        isFirstCall = false;
        i = 0;
      }
    }
    if (!hasProgress && nextLevel <= level) break;
    level = nextLevel;
  }
  if (!edges.empty()) ThrowBadTopology();
  return isAnySurfaceReplaced;
}

void VyrTopHealOpeImp::PreproTangentCurves_Transfo() {
  if (inputs_.fixedTangentEdges.Size() || inputs_.tangentEdges.Size() || container_->GetNbIsoparametricEdges()) {
    return;
  }
  VyrListPtrVyrTopHealEdge kept;
  ForEach(*container_, &Container::GetNbTransfoTangentEdges, &Container::GetTransfoTangentEdge,
          [&](VyrTopHealEdge* edge) {
            if (edge->PreproTangentCurve_Transfo()) kept.Append(edge);
          });
  VyrListPtrVyrTopHealFace givenFaces;
  for (int i = 1; i <= container_->GetNbHealEdges(); ++i) {
    VyrTopHealEdge* const edge = container_->GetHealEdge(i);
    if (!edge->HasResCurve() || kept.Locate(edge)) continue;
    for (int side = 1; side <= edge->GetNbFaces(); ++side) givenFaces.AppendIfAbsent(edge->GetFaceAt(side));
  }
  const QueuedEdges queued(*container_);
  for (VyrTopHealEdge* const edge : kept) {
    bool isBesideGiven = false;
    for (int side = 1; side <= edge->GetNbFaces(); ++side) {
      isBesideGiven = isBesideGiven || givenFaces.Locate(edge->GetFaceAt(side));
    }
    if (isBesideGiven) continue;
    container_->MoveToFixedTangentEdges(edge);
    edge->PreproTangentCurveRes();
  }
}

void VyrTopHealOpeImp::PreproTangentCurves_Fixed() {
  if (container_->GetNbFixedTangentEdges() != inputs_.fixedTangentEdges.Size()) return;
  ForEach(*container_, &Container::GetNbFixedTangentEdges, &Container::GetFixedTangentEdge, [](VyrTopHealEdge* edge) {
    if (edge->GetNbFaces() != 2) ThrowInvalidInput();
    for (int side = 1; side <= 2; ++side) {
      if (edge->GetFaceAt(side)->IsFlexible()) edge->GetFaceAt(side)->SetSurfaceFixed();
    }
  });
  inputs_.tangentEdges.Append(inputs_.fixedTangentEdges);
  inputs_.fixedTangentEdges.RemoveAll();
}

// ---- Given geometry

void VyrTopHealOpeImp::UpdateInputDomains() {
  ForEach(*container_, &Container::GetNbHealFaces, &Container::GetHealFace,
          [](VyrTopHealFace* face) { face->GenInputDomain(); });
}

void VyrTopHealOpeImp::UpdateInputCurves() {
  ForScarEdges(*container_, [](VyrTopHealEdge* edge) {
    if (!edge->HasResCurve()) return;
    if (edge->IsNonManifold()) ThrowInvalidInput();
    edge->UpdateInputCurve();
  });
}

void VyrTopHealOpeImp::ComputeIsoparamCurves() {
  ForEach(*container_, &Container::GetNbIsoparametricEdges, &Container::GetIsoparametricEdge,
          [](VyrTopHealEdge* edge) { edge->RunComputeIsoparamCurve(); });
  ForScarVertices(*container_, [](VyrTopHealVertex* vertex) {
    if (vertex->HasIsoparamEdge()) vertex->ComputeIsoparamCurves();
  });
}

void VyrTopHealOpeImp::ComputeLaydownCurves() {
  const auto forLaydowns = [this](auto step) {
    ForEach(*container_, &Container::GetNbLaydownEdges, &Container::GetLaydownEdge, step);
  };
  if ((modes_.crt == 0 && context_->GetProtoSmoothLaydown() >= 1) || modes_.laysSmoothBordersDown) {
    forLaydowns([](VyrTopHealEdge* edge) { edge->RunComputeLaydownLine(); });
  }
  forLaydowns([](VyrTopHealEdge* edge) {
    if (!edge->IsVanished()) edge->RunComputeLaydownCurve();
  });
  ThrowForDelayedErrorsAtLevel2();
}

// ---- Guide points

void VyrTopHealOpeImp::ComputeGuides() {
  if (options_.flexibleMode || options_.sketcherMode) {
    ComputeGuides_nmf();
  } else {
    ComputeGuides_std();
  }
  ThrowForDelayedErrorsAtLevel2();
}

// Vertices with sharp edges decide for the smooth ones around them.
void VyrTopHealOpeImp::ComputeGuides_std() {
  const bool queuesEdges = VyrIsAtLevel(configuration_, VyrKroVersionLevel_TopHeal_R28SP1_Evol1);
  const auto computeGuides = [this, queuesEdges](auto forVertices, auto isWanted) {
    const QueuedVertices queued(*container_);
    const QueuedEdges queuedEdges(*container_, queuesEdges);
    forVertices([&](VyrTopHealVertex* vertex) {
      if (isWanted(vertex)) vertex->ComputeGuides();
    });
  };
  const auto forScars = [this](auto step) { ForScarVertices(*container_, step); };
  const auto isSmooth = [](VyrTopHealVertex* vertex) { return vertex->IsLocallyFullSmooth(); };
  computeGuides(forScars, [](VyrTopHealVertex* vertex) { return !vertex->IsLocallyFullSmooth(); });
  computeGuides([this](auto step) { ForFreeVertices(*container_, step); }, [](VyrTopHealVertex*) { return true; });
  PropagateFreezing();
  computeGuides(forScars, isSmooth);
  {
    const QueuedEdges queued(*container_);
    const auto spread = [](VyrTopHealEdge* edge) { edge->SpreadCloseTargetPoints(); };
    ForScarEdges(*container_, spread);
    ForFreeEdges(*container_, spread);
  }
  const QueuedVertices queued(*container_);
  ForScarVertices(*container_, [&](VyrTopHealVertex* vertex) {
    if (isSmooth(vertex)) vertex->ComputeGuidesForSmoothCase();
  });
}

// A frozen cell may freeze its neighbours, until nothing more is frozen.
void VyrTopHealOpeImp::PropagateFreezing() {
  int nbEdges = 0, nbVertices = 0;
  while (container_->HasFrozenDuringRun() && (container_->GetNbEdgesFrozenDuringRun() != nbEdges ||
                                              container_->GetNbVerticesFrozenDuringRun() != nbVertices)) {
    nbEdges = container_->GetNbEdgesFrozenDuringRun();
    nbVertices = container_->GetNbVerticesFrozenDuringRun();
    const QueuedEdges queued(*container_);
    PropagFrozenComputation();
  }
}

void VyrTopHealOpeImp::PropagFrozenComputation() {
  if (!container_->HasFrozenDuringRun()) ThrowBadTopology();
  const QueuedVertices queued(*container_);
  ForScarVertices(*container_, [](VyrTopHealVertex* vertex) { vertex->PropagFrozenComputation(); });
}

void VyrTopHealOpeImp::ComputeGuides_nmf() {
  const auto computeGuides = [](VyrTopHealVertex* vertex) { vertex->ComputeGuides(); };
  {
    const QueuedVertices queued(*container_);
    ForScarVertices(*container_, computeGuides);
  }
  const QueuedVertices queued(*container_);
  ForFreeVertices(*container_, computeGuides);
}

// ---- Healed curves

void VyrTopHealOpeImp::ComputeHealedCurves() {
  const auto compute = [this](VyrTopHealEdge* edge) {
    MustInterruptExecution(runStage_);
    edge->RunComputeHealedCurve();
  };
  {
    const QueuedEdges queued(*container_);
    ForScarEdges(*container_, compute);
  }
  {
    const QueuedEdges queued(*container_);
    ForFreeEdges(*container_, compute);
  }
  if (options_.flexibleMode && container_->GetNbFrozenEdges() != 0) ThrowBadTopology();
  ThrowForDelayedErrorsAtLevel2();
  if (modes_.simplifiesEdges) ComputeSimplifiedHealedCurves();
  if (largerGapsLevel_ != 0) CheckHealedCurvesRes();
}

void VyrTopHealOpeImp::ComputeSimplifiedHealedCurves() {
  ForEach(*container_, &Container::GetNbEdgeSimplifiers, &Container::GetEdgeSimplifier,
          [](VyrTopHealEdgeSimplifier* simplifier) { simplifier->RunComputeHealedCurve(); });
  ThrowForUnsolvedCells();
}

// ---- Loop corners

void VyrTopHealOpeImp::ComputeLoopCorners() {
  if (modes_.wireMode) return;
  GenLoopCorners();
  RunLoopCorners();
}

void VyrTopHealOpeImp::GenLoopCorners() {
  ForHealedEdges(*container_, [](VyrTopHealEdge* edge) { edge->EnsureEndNewVertices(); });
  ForHealedEdges(*container_, [](VyrTopHealEdge* edge) { edge->UpdateEndVertices(); });
}

void VyrTopHealOpeImp::RunLoopCorners() {
  ForLoopCorners(*container_, [](VyrTopHealLoopCorner* corner) { corner->Run(); });
  if (context_->GetLoopCornerFlag()) {
    ForLoopCorners(*container_, [](VyrTopHealLoopCorner* corner) {
      if (corner->GetPendingCase() != 0) corner->ComputeCorner();
    });
  }
  ThrowForUnsolvedCells();
}

// ---- Relimitation

void VyrTopHealOpeImp::PpgRlncEdgs() {
  if (options_.flexibleMode || !options_.globalHealing || largerGapsLevel_ == 0) return;
  VyrListPtrVyrTopHealVertex visited;
  // The list grows while its vertices are checked.
  for (int i = 1; i <= container_->GetNbExcludedEdges(); ++i) {
    const VyrTopHealEdge* const edge = container_->GetExcludedEdge(i);
    for (VyrTopOpVertex* const end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      VyrTopHealVertex* const vertex = VyrCastToHealVertex(end);
      if (vertex->NeedsRelimitation() || visited.Locate(vertex)) continue;
      visited.Append(vertex);
      vertex->CheckRlncEdges();
    }
  }
}

void VyrTopHealOpeImp::ComputeRlncCrvsAndCorners() {
  if (container_->GetNbExcludedEdges() == 0) return;
  context_->SetRlncComputed();
  ComputeRlncCrvs();
  GenerateRlncCorners();
  ComputeRlncCorners();
  ThrowForDelayedErrorsAtLevel2();
}

void VyrTopHealOpeImp::ComputeRlncCrvs() {
  {
    const QueuedEdges queued(*container_);
    ForExcludedEdges(*container_, [](VyrTopHealEdge* edge) { edge->RunComputeRlncCrv(); });
  }
  if (options_.flexibleMode && container_->GetNbFrozenEdges() != 0) ThrowBadTopology();
}

void VyrTopHealOpeImp::GenerateRlncCorners() {
  {
    const QueuedEdges queued(*container_);
    ForExcludedEdges(*container_, [](VyrTopHealEdge* edge) { edge->EnsureEndNewVertices(); });
  }
  {
    const QueuedEdges queued(*container_);
    ForExcludedEdges(*container_, [](VyrTopHealEdge* edge) { edge->UpdateEndVertices(); });
  }
  ForExcludedEdges(*container_, [this](VyrTopHealEdge* edge) {
    VyrListPtrVyrTopOpLoopCorner corners;
    edge->GetLoopCorners(corners);
    for (VyrTopOpLoopCorner* const corner : corners) container_->AddRlncCornerIndex(VyrCastToHealLoopCorner(corner));
  });
}

void VyrTopHealOpeImp::ComputeRlncCorners() {
  const QueuedEdges queued(*container_);
  ForEach(*container_, &Container::GetNbRlncCorners, &Container::GetRlncCorner,
          [](VyrTopHealLoopCorner* corner) { corner->ComputeRlnc(); });
}

// ---- End points

void VyrTopHealOpeImp::ComputeHealedPoecs() {
  if (modes_.wireMode) {
    ComputeHealedPoecs_wir();
  } else {
    ComputeHealedPoecs_std();
  }
}

void VyrTopHealOpeImp::ComputeHealedPoecs_std() {
  const QueuedEdges queued(*container_, modes_.errorDiagnosisLevel == 3);
  ForLoopCorners(*container_, [](VyrTopHealLoopCorner* corner) { corner->ComputeHealedPoecs(); });
}

void VyrTopHealOpeImp::ComputeHealedPoecs_wir() {
  if (!modes_.wireMode) ThrowInvalidInput();
  ForHealedEdges(*container_, [](VyrTopHealEdge* edge) { edge->ComputeHealedPoecs_wir(); });
}

// ---- Edges that only take other ends

void VyrTopHealOpeImp::CheckReplaceFrontierInputs() {
  if (!modes_.replacesFrontier || container_->GetNbScarEdges() != 0) ThrowInvalidInput();
  for (int i = 1; i <= container_->GetNbHealFaces(); ++i) {
    if (container_->GetHealFace(i)->HasReplacedSurface()) ThrowInvalidInput();
  }
  ForFreeEdges(*container_, [](VyrTopHealEdge* edge) {
    if (edge->HasResCurve()) edge->CheckReplaceFrontierInput();
  });
}

void VyrTopHealOpeImp::ReportPoecs() {
  if (!modes_.replacesFrontier) ThrowInvalidInput();
  ForFreeEdges(*container_, [](VyrTopHealEdge* edge) {
    if (edge->HasResCurve()) edge->ReportPoec();
  });
}

// ---- Result

void VyrTopHealOpeImp::ComputeNewTopo() {
  HealedTopology(*this).ComputeNewTopo();
}

unsigned char VyrTopHealOpeImp::SurfOrientationDefault() {
  return HealedTopology(*this).SurfOrientationDefault();
}

void VyrTopHealOpeImp::FreeUnusedGeom() {
  const auto free = [](VyrTopHealEdge* edge) { edge->FreeUnusedGeom(); };
  for (int i = 1; i <= container_->GetNbScarEdges(); ++i) free(container_->GetScarEdge(i));
  for (int i = 1; i <= container_->GetNbFreeEdges(); ++i) free(container_->GetFreeEdge(i));
  if (!VyrIsAtLevel(configuration_, VyrKroVersionLevel_TopHeal_R27SP3_SmallFreeze)) return;
  for (int i = 1; i <= container_->GetNbFrozenEdges(); ++i) free(container_->GetFrozenEdge(i));
  if (!VyrIsAtLevel(configuration_, VyrKroVersionLevel_XSimplif_R28SP1)) return;
  for (int i = 1; i <= container_->GetNbState6Edges(); ++i) free(container_->GetState6Edge(i));
}

// Those that were built for tangent edges and that no face has got.
void VyrTopHealOpeImp::FreeUnusedSurfaces() {
  VyrListPtrVyrSurface surfaces;
  ForEach(*container_, &Container::GetNbHealFaces, &Container::GetHealFace, [&](VyrTopHealFace* face) {
    if (face->HasCanonicalSurface()) surfaces.AppendIfAbsent(face->GetSurface());
  });
  for (VyrSurface* const surface : surfaces) {
    if (!surface->IsUsed()) factory_->Remove(surface);
  }
}
