/*
 * Measures the gaps that remain at edges and vertices of a healed body and gives a verdict on it.
 * Two paths share ResultMeter: EvalResults() sums gaps once into edgeGaps_ and vertexGaps_, from
 * which the getters answer, and CheckResult() compares gaps with the resolution and writes what
 * fails. Both go from the chosen cells through their heal objects to the result, or take the cells
 * of the result shells in global healing. They therefore need a container whose result body has
 * been built. EvalTopHealResult() drives both as the last phase of a run, when its switch is on.
 */
#include <algorithm>

#include "TopoUtilitiesForLight.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrShell.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealContext.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealErrors.h"
#include "VyrTopHealOpeImp.h"
#include "VyrTopHealSwitch.h"
#include "VyrTopHealUtilities.h"
#include "VyrTopHealVertex.h"
#include "VyrTopTools.h"
#include "VyrVertex.h"

// The gaps that a run has left, and whether its result is sound.

namespace {
// Without allShells the list holds at most the one result holder. An empty list goes through
// VyrKronull() before the return.
VyrListPtrVyrShell GetResultShells(const VyrTopHealContainer& container, bool allShells) {
  VyrListPtrVyrShell shells;
  if (allShells) {
    container.GetResultShells(shells);
  } else if (VyrShell* const shell = container.GetResultHolder()) {
    shells.Append(shell);
  }
  if (!shells.Size()) VyrKronull();
  return shells;
}

template <class Cell>
VyrListPtr<Cell> GetCells(const VyrListPtrVyrShell& shells) {
  VyrListPtr<Cell> cells;
  for (const VyrShell* const shell : shells) cells.Append(VyrCellsOf<Cell>(shell));
  return cells;
}

// Of a cell of the result.
VyrShell* GetShellOf(const VyrTopHealContainer& container, VyrCell* cell) {
  // With a shell given, its holder stands for every cell and nothing is searched; otherwise the
  // shell is looked up in the result body by the cell.
  return container.HasShell() ? container.GetResultHolder() : VyrTopTools::GetShell(container.GetResultBody(), cell);
}
}  // namespace

// ---- Measures

// Gaps of cells of the result.
struct VyrTopHealOpeImp::ResultMeter {
  VyrGeoFactory* factory;
  VyrSoftwareConfiguration* configuration;
  // Held by reference, so a meter must not outlive the container of its run. StartAgain() replaces
  // that container, which is why GetMeter() builds a new meter for each use.
  const VyrTopHealContainer& container;
  // A gap equal to it still counts as closed: the comparisons against it are strict.
  double resolution;

  double MeasureGap(VyrEdge* edge) const;
  double MeasureGap(VyrVertex* vertex) const;
  template <class Cell>
  GapSums SumGaps(const VyrListPtr<Cell>& cells) const;
  // Whether they are closed; the others are told.
  bool CheckSmoothEdges(const VyrListPtrVyrEdge& edges) const;
  bool CheckSharpEdges(const VyrListPtrVyrEdge& edges) const;
  bool CheckVertices(const VyrListPtrVyrVertex& vertices) const;
};

double VyrTopHealOpeImp::ResultMeter::MeasureGap(VyrEdge* edge) const {
  // Starts at zero, so the edge counts as closed unless the call writes a larger gap.
  double gap = 0.0;
  VyrTopHealComputeEdgeGap(factory, configuration, GetShellOf(container, edge), container.GetResultBody(), edge, gap);
  return gap;
}

// Overloads the edge version, so that SumGaps() can serve both kinds of cell.
double VyrTopHealOpeImp::ResultMeter::MeasureGap(VyrVertex* vertex) const {
  double gap = 0.0;
  ComputeGapOnVertex(configuration, vertex, container.GetResultBody(), gap, GetShellOf(container, vertex), nullptr);
  return gap;
}

// The greatest gap is taken over all cells, but count and sum only over those above the
// resolution. With resolution 0.001 and gaps 0.0005, 0.002 and 0.004, count is 2, sum 0.006 and
// greatest 0.004. With 0.0005 alone, count and sum are 0 while greatest is 0.0005. An empty list
// gives zeros.
template <class Cell>
VyrTopHealOpeImp::GapSums VyrTopHealOpeImp::ResultMeter::SumGaps(const VyrListPtr<Cell>& cells) const {
  GapSums sums{0, 0.0, 0.0};
  for (Cell* const cell : cells) {
    const double gap = MeasureGap(cell);
    sums.greatest = std::max(sums.greatest, gap);
    if (gap <= resolution) continue;
    ++sums.count;
    sums.sum += gap;
  }
  return sums;
}

// Only the tangent gap and the larger of the two end gaps decide here. The loop goes on after a
// failure, so that each bad edge gets its message.
bool VyrTopHealOpeImp::ResultMeter::CheckSmoothEdges(const VyrListPtrVyrEdge& edges) const {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  bool isSound = true;
  for (VyrEdge* const edge : edges) {
    // Values of -1.0 lie below a positive resolution, so a measure that the call leaves untouched
    // does not fail the edge.
    double gap = -1.0, tangent = -1.0, normal = -1.0, start = -1.0, end = -1.0;
    bool isSmooth = false;
    VyrTopHealEvalEdgeConnection(factory, configuration, GetShellOf(container, edge), container.GetResultBody(), edge,
                                 false, gap, &tangent, &normal, &start, &end, &isSmooth, true);
    const bool isTorn = tangent > resolution, isSnapped = std::max(start, end) > resolution;
    if (isTorn) out << "\nCheckSmoEdgResult : Pb gap tangentiel en sortie";
    if (isSnapped) out << "\nCheckSmoEdgResult : Pb snapping en sortie";
    isSound = isSound && !isTorn && !isSnapped;
  }
  out << "\n\n\n";
  return isSound;
}

// Sharp edges are judged by their whole gap, with no regard to a tangent part.
bool VyrTopHealOpeImp::ResultMeter::CheckSharpEdges(const VyrListPtrVyrEdge& edges) const {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  bool isSound = true;
  for (VyrEdge* const edge : edges) {
    if (MeasureGap(edge) <= resolution) continue;
    out << "\nCheckShaEdgResult : Pb gap global en sortie";
    isSound = false;
  }
  out << "\n\n\n";
  return isSound;
}

bool VyrTopHealOpeImp::ResultMeter::CheckVertices(const VyrListPtrVyrVertex& vertices) const {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  // Smaller gaps are told only.
  const double largestSoundGap = 10 * resolution;
  bool isSound = true;
  for (VyrVertex* const vertex : vertices) {
    // CheckLocalResult() appends new vertices without testing them, so a missing one is caught
    // here. It ends the check as unsound, and the vertices after it are not measured.
    if (VyrIsMissing({vertex})) return false;
    const double gap = MeasureGap(vertex);
    // There are three bands. With resolution 0.001, a gap of 0.0005 passes silently, 0.005 is
    // written but still sound, and 0.02 is written and fails the result.
    if (gap > largestSoundGap) isSound = false;
    if (gap <= resolution) continue;
    out << "\nCheckVtxResult : Gap " << gap << " en sortie pour le vertex : " << vertex->GetTag();
  }
  out << "\n\n\n";
  return isSound;
}

VyrTopHealOpeImp::ResultMeter VyrTopHealOpeImp::GetMeter() const {
  return {factory_, configuration_, *container_, resolution_};
}

void VyrTopHealOpeImp::EvalResults() {
  // A negative edge count means not yet evaluated; SumGaps() never returns one, so later calls
  // stop here. In fast mode nothing is measured and the getters return the members as they stand.
  if (debug_.isFast || edgeGaps_.count >= 0) return;
  VyrListPtrVyrEdge edges;
  VyrListPtrVyrVertex vertices;
  if (options_.globalHealing) {
    if (!shell_ && !options_.allShells) ThrowInvalidInput();
    const VyrListPtrVyrShell shells = GetResultShells(*container_, options_.allShells);
    edges = GetCells<VyrEdge>(shells);
    vertices = GetCells<VyrVertex>(shells);
  } else {
    // Scar edges that have no heal object, have vanished or have no result edge are passed over
    // here, whereas CheckLocalResult() fails for a missing object or result.
    for (const VyrEdge* const edge : chosen_.scarEdges) {
      VyrTopHealEdge* const healed = VyrCastToHealEdge(container_->GetObjectOfCell(edge));
      if (!healed || healed->IsVanished()) continue;
      if (VyrEdge* const result = healed->GetResultEdge()) edges.Append(result);
    }
    // These lists count from 1, and only the first nbGivenScarVertices entries take part.
    for (int i = 1; i <= chosen_.nbGivenScarVertices; ++i) {
      const VyrTopHealVertex* const healed = VyrCastToHealVertex(container_->GetObjectOfCell(chosen_.scarVertices[i]));
      if (!healed || healed->IsVanished()) continue;
      if (VyrVertex* const result = healed->GetNewVertex()) vertices.Append(result);
    }
  }
  const ResultMeter meter = GetMeter();
  const GapSums ofEdges = meter.SumGaps(edges);
  vertexGaps_ = meter.SumGaps(vertices);
  // Stored last because its count marks the evaluation as done. If measuring the vertices throws,
  // the count stays negative and the next call starts over.
  edgeGaps_ = ofEdges;
}

// Like the getters below, it evaluates first, so they can be called in any order and only the
// first call measures.
int VyrTopHealOpeImp::GetNbEdgeGaps() {
  EvalResults();
  return edgeGaps_.count;
}

int VyrTopHealOpeImp::GetNbVertexGaps() {
  EvalResults();
  return vertexGaps_.count;
}

double VyrTopHealOpeImp::GetEdgeMaxGap() {
  EvalResults();
  return edgeGaps_.greatest;
}

double VyrTopHealOpeImp::GetEdgeSumGaps() {
  EvalResults();
  return edgeGaps_.sum;
}

double VyrTopHealOpeImp::GetVertexMaxGap() {
  EvalResults();
  return vertexGaps_.greatest;
}

double VyrTopHealOpeImp::GetVertexSumGaps() {
  EvalResults();
  return vertexGaps_.sum;
}

// ---- Verdict

bool VyrTopHealOpeImp::CheckResult() {
  // Fast mode answers true without measuring anything.
  if (debug_.isFast) return true;
  // The flag is set when a check reaches its end, and a further call then throws. A check that
  // leaves early with false does not set it.
  if (checkDone_) ThrowBadTopology();
  const bool isSound = options_.globalHealing ? CheckGlobalResult() : CheckLocalResult();
  VyrKroOutput::GetOut() << (isSound ? "\n\n CheckResult : OK\n" : "\n\n CheckResult : KO\n");
  return isSound;
}

// Looks at the edges between smooth vertices. The heal objects of the run are still asked for its results, so the
// result gets a model of its own.
bool VyrTopHealOpeImp::CheckGlobalResult() {
  if (!context_->GetSmoothOnly() && !options_.sasMode) ThrowBadTopology();
  const VyrListPtrVyrShell shells = GetResultShells(*container_, options_.allShells);
  if (!shells.Size()) return false;
  VyrListPtrVyrEdge smoothEdges;
  for (VyrShell* const shell : shells) {
    // One context and container per shell, gone at the end of each pass. The context is declared
    // first because the container is given its address and locals are destroyed in reverse order.
    // Only edges of the result body are kept beyond the pass, no heal objects.
    VyrTopHealContext context;
    context.SetSoftwareLevel(GetKroLevel(configuration_, ""));
    context.SetHealFreeBorders(options_.healFreeBorders);
    VyrTopHealContainer container(factory_, &topData_, container_->GetResultBody(), shell, false, &context);
    context.SetContainer(&container);
    const auto isSmoothAt = [&](VyrVertex* cell) {
      VyrTopHealVertex* const vertex = container.GetOrCreateHealVertex(cell, VyrTopHealFree);
      // A vertex without a heal object counts as not smooth, so its edges are left out of the
      // check rather than failed.
      if (!vertex) return false;
      vertex->Order();
      return vertex->IsLocallyFullSmooth();
    };
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(shell)) {
      if (isSmoothAt(edge->GetStartVertex()) && isSmoothAt(edge->GetEndVertex())) smoothEdges.Append(edge);
    }
  }
  // The temporary containers only pick the edges; the gaps are measured with the container of the
  // run.
  const bool isSound = GetMeter().CheckSmoothEdges(smoothEdges);
  checkDone_ = true;
  return isSound;
}

bool VyrTopHealOpeImp::CheckLocalResult() {
  VyrListPtrVyrEdge smoothEdges, sharpEdges;
  for (const VyrEdge* const cell : chosen_.scarEdges) {
    VyrTopHealEdge* const edge = VyrCastToHealEdge(container_->GetObjectOfCell(cell));
    if (!edge) return false;
    if (edge->IsVanished()) continue;
    // With smooth-only healing, an edge that has an end which is not fully smooth is skipped, not
    // counted as a failure.
    if (context_->GetSmoothOnly()) {
      VyrTopOpVertex *const start = edge->GetStartVertex(), *const end = edge->GetEndVertex();
      if (!start || !end) return false;
      if (!start->IsLocallyFullSmooth() || !end->IsLocallyFullSmooth()) continue;
    }
    VyrEdge* const result = edge->GetResultEdge();
    if (!result) return false;
    (edge->IsSmooth() ? smoothEdges : sharpEdges).Append(result);
  }
  VyrListPtrVyrVertex vertices;
  for (int i = 1; i <= chosen_.nbGivenScarVertices; ++i) {
    const VyrTopHealVertex* const vertex = VyrCastToHealVertex(container_->GetObjectOfCell(chosen_.scarVertices[i]));
    if (!vertex) return false;
    if (!vertex->IsVanished()) vertices.Append(vertex->GetNewVertex());
  }
  const ResultMeter meter = GetMeter();
  // Each verdict is stored before they are combined, since a direct && would skip the later checks
  // and their messages after the first failure.
  const bool isSmoothSound = meter.CheckSmoothEdges(smoothEdges);
  const bool isSharpSound = meter.CheckSharpEdges(sharpEdges);
  const bool isVertexSound = meter.CheckVertices(vertices);
  checkDone_ = true;
  return isSmoothSound && isSharpSound && isVertexSound;
}

// ---- For debugging

// The result of the run stands, whatever comes out.
void VyrTopHealOpeImp::EvalTopHealResult() {
  if (!VyrTopHealIsSwitched("VyrTopHeal_CovEvalR")) return;
  const bool mode = debug_.isFast;
  // EvalResults() and CheckResult() return at once in fast mode, so it is switched off here and
  // put back after the try block, also when a VyrError was caught.
  debug_.isFast = false;
  try {
    unsigned char flag = 0;
    VyrListPtrVyrEdge edges;
    GetRecomputedEdges(flag, edges);
    GetResidualGapEdges(edges);
    EvalResults();
    GetOldAndNewGaps();
    CheckResult();
  } catch (const VyrError& error) {
    VyrKroOutput::GetOut() << "\nEvalTopHealResult : " << error.what() << "\n";
  }
  debug_.isFast = mode;
}

// Compares the scar gaps before and after healing, in step mode only. An edge enters the old and
// new sums together or not at all. The weighted sums multiply each gap by the chord length of the
// result edge: gaps 0.1 and 0.3 on chords 10 and 2 give a plain sum of 0.4 and a weighted one of
// 1.6.
void VyrTopHealOpeImp::GetOldAndNewGaps() {
  if (!options_.stepMode) return;
  VyrBody* const body = container_->GetResultBody();
  double oldSum = 0.0, newSum = 0.0, oldWeighted = 0.0, newWeighted = 0.0;
  for (const VyrEdge* const cell : chosen_.scarEdges) {
    VyrTopHealEdge* const edge = VyrCastToHealEdge(container_->GetObjectOfCell(cell));
    VyrEdge* const result = edge && !edge->IsVanished() ? edge->GetResultEdge() : nullptr;
    if (!result || VyrIsMissing({edge->GetStartVertex(), edge->GetEndVertex()})) continue;
    const bool isSmoothAtStart = edge->GetStartVertex()->IsLocallyFullSmooth();
    const bool isSmoothAtEnd = edge->GetEndVertex()->IsLocallyFullSmooth();
    if (context_->GetSmoothOnly() && (!isSmoothAtStart || !isSmoothAtEnd)) continue;
    // One smooth end is enough to compare tangent gaps instead of whole ones. In smooth-only mode
    // both ends are smooth by now, so the tangent gap is taken.
    const bool countsTangent = isSmoothAtStart || isSmoothAtEnd;
    // The stored gaps read below must be there first, so they are computed on demand.
    if (!edge->IsGapLoaded()) edge->ComputeGaps();
    // Below the trigger the tangency gap was never measured.
    if (!edge->IsStoredGapAboveTrigger()) continue;
    const double before = countsTangent ? edge->GetStoredGap4() : edge->GetStoredGap();
    if (before <= options_.edgeTriggerGap) continue;

    double gap = -1.0, tangent = -1.0;
    VyrTopHealEvalEdgeConnection(factory_, configuration_, GetShellOf(*container_, result), body, result, false, gap,
                                 &tangent);
    // The whole gap decides whether anything is left, even where the tangent gap is counted. With
    // a trigger of 0.01, a gap of 0.008 gives 0; a gap of 0.05 with tangent 0.03 gives 0.03 if
    // tangents count, else 0.05.
    const double after = gap <= options_.edgeTriggerGap ? 0.0 : countsTangent ? tangent : gap;
    const double chord = VyrTopHealGetChordLength(result);
    oldSum += before;
    newSum += after;
    oldWeighted += chord * before;
    newWeighted += chord * after;
  }
  double oldVertexSum = 0.0, newVertexSum = 0.0;
  // Walks the whole list of scar vertices, not just the given ones.
  for (const VyrVertex* const cell : chosen_.scarVertices) {
    VyrTopHealVertex* const vertex = VyrCastToHealVertex(container_->GetObjectOfCell(cell));
    if (!vertex || vertex->IsVanished() || !vertex->HasGap()) continue;
    const double before = vertex->GetGap();
    VyrVertex* const result = vertex->GetNewVertex();
    const double after = result ? GetMeter().MeasureGap(result) : 0.0;
    // Unlike for edges, each side is tested by itself. With a trigger of 0.01, a vertex going from
    // 0.05 to 0.005 adds only to the old sum, and one going from 0.005 to 0.02 only to the new.
    if (before > options_.vertexTriggerGap) oldVertexSum += before;
    if (after > options_.vertexTriggerGap) newVertexSum += after;
  }
  const auto write = [](const char* name, double before, double after) {
    VyrKroOutput::GetOut() << "\n\nVyrTopHealOpeImp " << name << before << " en entree et " << after << " en sortie\n";
  };
  write("GlobalGap     = ", oldSum, newSum);
  write("GlobalScarGap = ", oldWeighted, newWeighted);
  write("Gap de vertex     = ", oldVertexSum, newVertexSum);
}
