/*
 * Sorts the loose wires of a raw body into result wires on a support. The free function at the end
 * runs the steps of ParallelSorter in a fixed order: the raw body is tidied in place, close ends
 * are joined, and a graph with wire ends as nodes and wires as bars goes to the graph solver. The
 * steps share the raw body and a list of dropped edges, which is cleared of survivors and reported
 * to the journal at the end. The graph is built after the steps that remove wires and merge
 * vertices, since it refers to both.
 */
#include "VyrParallelSolver.h"

#include <algorithm>
#include <array>
#include <memory>
#include <unordered_map>

#include "HybridFactories.h"
#include "ParallelChecks.h"
#include "SaveForDebug.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrBoxTree.h"
#include "VyrCellsOf.h"
#include "VyrContactNodes.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrHybIntersect.h"
#include "VyrIsBetweenLevels.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrParalGraph.h"
#include "VyrScratch.h"
#include "VyrShellGaps.h"
#include "VyrTopData.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

class ParallelSorter {
public:
  ParallelSorter(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* raw)
      : factory_(factory),
        topData_(topData),
        silent_(topData->GetSoftwareConfiguration()),
        journal_(topData->GetJournal()),
        raw_(raw) {}

  void PartClosedWires();
  void DropReferences(const VyrListPtrVyrWire& references);
  // A cut beside a gap may leave pieces without a length, which have no direction for the graph.
  void DropPoints();
  // A piece that has come round may run on past its own start: what it has there is the same once more, and leads
  // nowhere.
  void DropOverruns();
  void JoinCloseEnds(VyrBody* support);
  std::unique_ptr<VyrParalGraph> BuildGraph(const VyrListPtrVyrVertex* extremities) const;
  void Solve(VyrParalGraph& graph, VyrBody* support, short orientation, VyrBody* result, bool thickWire);
  // The raw edges as they are, when nothing else was found between two free ends.
  bool ChainAll(VyrBody* result);
  void KeepWiresBetween(const VyrListPtrVyrVertex* extremities, VyrBody* result);
  void ReportDeletions(const VyrBody* result);

private:
  bool IsAtLevel(int level) const { return VyrIsAtLevel(silent_.GetSoftwareConfiguration(), level); }
  VyrListPtrVyrWire GetWires() const;
  bool Coincide(VyrWire* piece, VyrWire* reference, int sense);
  // Whether the piece goes.
  bool IsCoveredBy(VyrWire* piece, const VyrListPtrVyrWire& references, std::vector<VyrWire*>& firsts,
                   std::vector<int>& senses);
  void Report(VyrKroJournal::Type type, const VyrWire* from, const VyrWire* to) const;
  bool IsOverrun(const VyrEdge* edge) const;
  VyrListPtrVyrVertex FindFreeEnds() const;
  void Join(VyrVertex* kept, VyrVertex* merged);

  VyrGeoFactory* factory_;
  VyrTopData* topData_;
  // It has the same configuration but no journal, so helper operations run with it leave no
  // entries in journal_.
  VyrTopData silent_;
  VyrKroJournalList* journal_;
  VyrBody* raw_;
  VyrListPtrVyrVertex isolated_;  // two or none
  VyrListPtrVyrGeometry deleted_;
};

// Both ends, also where they are one vertex.
std::pair<VyrVertex*, VyrVertex*> GetEnds(const VyrWire* wire) {
  return {wire->GetVertex(0), wire->GetVertex(wire->GetNbCells())};
}

// The list is separate from the body, so callers may add and remove domains of raw_ while they go
// through it. Wires without edges are left out, so GetCell(1) has an edge to give.
VyrListPtrVyrWire ParallelSorter::GetWires() const {
  VyrListPtrVyrWire wires;
  for (VyrDomain* const domain : VyrDomainsOf(raw_)) {
    if (domain->GetDimension() == 1 && domain->GetNbCells()) wires.Append(static_cast<VyrWire*>(domain));
  }
  return wires;
}

void ParallelSorter::PartClosedWires() {
  for (VyrWire* const wire : GetWires()) {
    // A ring of four edges becomes four wires of one edge each, which turns its inner vertices
    // into wire ends that BuildGraph can make nodes of. A ring of one edge has nothing to part.
    if (!wire->IsClosed() || wire->GetNbCells() == 1) continue;
    for (int i = 1; i <= wire->GetNbCells(); ++i) {
      short sense = 1;
      VyrCell* const edge = wire->GetCell(i, &sense);
      VyrWire* const part = raw_->CreateWire();
      part->AddCell(edge, sense);
      raw_->AddDomain(part, wire->GetLocation());
    }
    raw_->RemoveDomain(wire, 1);
  }
}

// ---- Pieces along reference wires

bool ParallelSorter::Coincide(VyrWire* piece, VyrWire* reference, int sense) {
  const int count = piece->GetNbCells();
  bool isSame = reference->GetNbCells() == count;
  for (int i = 1; i <= count && isSame; ++i) {
    // Sense -1 reads the reference backwards: with three edges, edge 1 of the piece is compared
    // with edge 3 of the reference. Shared edges settle the matter without an intersection.
    isSame = piece->GetCell(i) == reference->GetCell(sense == 1 ? i : count + 1 - i);
  }
  if (isSame) return true;
  const VyrScratch<VyrBody> first(factory_, factory_->CreateBody()), second(factory_, factory_->CreateBody());
  first.Get()->AddDomain(piece, 3);
  second.Get()->AddDomain(reference, 3);
  for (VyrBody* const body : {first.Get(), second.Get()}) body->Completed(1, "PerformParallelSort", &silent_);
  const std::unique_ptr<VyrHybIntersect> intersect(
      VyrCreateTopIntersect(factory_, &silent_, first.Get(), second.Get()));
  intersect->Run();
  const VyrScratch<VyrBody> common(factory_, intersect->GetResult());
  if (!common.Get()) return false;
  for (VyrDomain* const domain : VyrDomainsOf(common.Get())) {
    // An isolated common point shows that the two wires meet somewhere without running along each
    // other there.
    if (domain->GetDimension() == 0) return false;
  }
  return true;
}

void ParallelSorter::Report(VyrKroJournal::Type type, const VyrWire* from, const VyrWire* to) const {
  if (journal_) journal_->Report(type, {from->GetCell(1)}, {to->GetCell(1)});
}

// The first piece along a reference wire goes, and so does each one that runs against it. Another one that runs with it
// stays: it stands for both.
bool ParallelSorter::IsCoveredBy(VyrWire* piece, const VyrListPtrVyrWire& references, std::vector<VyrWire*>& firsts,
                                 std::vector<int>& senses) {
  const auto [start, end] = GetEnds(piece);
  for (int i = 0; i < references.Size(); ++i) {
    VyrWire* const reference = references[i + 1];
    const auto [from, to] = GetEnds(reference);
    // Ends are compared as vertices, not as places, so two wires over the same path with separate
    // end vertices do not match. DropReferences leaves out closed pieces, whose single end vertex
    // could not tell the sense.
    const int sense = start == from && end == to ? 1 : start == to && end == from ? -1 : 0;
    if (!sense || !Coincide(piece, reference, sense)) continue;
    if (!firsts[i]) {
      firsts[i] = piece;
      senses[i] = sense;
      return true;
    }
    if (senses[i] != sense) {
      Report(VyrKroJournal::Creation, piece, firsts[i]);
      Report(VyrKroJournal::Creation, firsts[i], piece);
      return true;
    }
    if (!journal_) continue;
    Report(sense == 1 ? VyrKroJournal::Modification : VyrKroJournal::Creation, firsts[i], piece);
    return false;
  }
  return false;
}

void ParallelSorter::DropReferences(const VyrListPtrVyrWire& references) {
  std::vector<VyrWire*> firsts(references.Size(), nullptr);
  std::vector<int> senses(references.Size(), 0);
  VyrListPtrVyrWire covered;
  for (VyrWire* const piece : GetWires()) {
    if (!piece->IsClosed() && IsCoveredBy(piece, references, firsts, senses)) covered.Append(piece);
  }
  // Removal waits until all pieces are compared, because firsts still points to covered wires
  // whose edges Report reads.
  for (VyrWire* const piece : covered) {
    deleted_.Append(VyrCellsOf<VyrEdge>(piece));
    raw_->RemoveDomain(piece, 1);
  }
}

void ParallelSorter::DropPoints() {
  for (VyrWire* const piece : GetWires()) {
    // Going backwards keeps the numbers of the edges still to be checked valid after RemoveCell.
    // When one edge is left, i is 1, so a removed wire is not read again.
    for (int i = piece->GetNbCells(); i >= 1; --i) {
      auto* const edge = VyrAs<VyrEdge>(piece->GetCell(i));
      if (!edge || edge->GetLength() >= factory_->GetResolution()) continue;
      deleted_.Append(edge);
      // The end vertices are read before the edge goes and merged afterwards, so that its
      // neighbours still meet in one vertex. An edge that starts and ends in the same vertex needs
      // no merge.
      VyrVertex *const start = edge->GetStartVertex(), *const end = edge->GetEndVertex();
      if (piece->GetNbCells() == 1) {
        raw_->RemoveDomain(piece, 1);
      } else {
        piece->RemoveCell(i);
      }
      if (start != end) VyrTopologicalOperator(factory_, &silent_).MergeVertices(start, end);
    }
  }
}

bool ParallelSorter::IsOverrun(const VyrEdge* edge) const {
  VyrListPtrVyrCell around;
  int freeEnds = 0;
  for (const VyrVertex* const end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
    VyrListPtrVyrCell here;
    if (end) end->GetBoundedCells(raw_, here);
    freeEnds += here.Size() == 1;
    around.Append(here);
  }
  const auto isAlong = [&](const VyrCell* cell) {
    // Start, middle and end of this edge must all lie within the resolution of the same neighbour.
    // Nearness at the shared vertex alone is not enough.
    return cell != edge && std::ranges::all_of(std::array{0.0, 0.5, 1.0}, [&](double ratio) {
             VyrCrvParam at;
             at.SetParam(ratio, edge->GetLimits());
             return VyrGetDistanceFrom(static_cast<const VyrEdge&>(*cell), edge->GetCurve()->EvalPoint(at)) <
                    factory_->GetResolution();
           });
  };
  // Exactly one free end is required. An edge held at both ends is a link between others, and one
  // that is loose at both has no neighbour to lie along.
  return freeEnds == 1 && std::ranges::any_of(around, isAlong);
}

void ParallelSorter::DropOverruns() {
  for (VyrWire* const piece : GetWires()) {
    if (piece->GetNbCells() != 1) continue;
    auto* const edge = static_cast<VyrEdge*>(piece->GetCell(1));
    if (!IsOverrun(edge)) continue;
    deleted_.Append(edge);
    raw_->RemoveDomain(piece, 1);
  }
}

// ---- Ends that nearly touch

VyrListPtrVyrVertex ParallelSorter::FindFreeEnds() const {
  VyrListPtrVyrVertex ends;
  VyrListPtrVyrWire wires = GetWires();
  wires.Reverse();
  for (const VyrWire* const wire : wires) {
    const auto [start, end] = GetEnds(wire);
    for (VyrVertex* const vertex : {start, end}) {
      VyrListPtrVyrCell edges;
      vertex->GetBoundedCells(raw_, edges);
      // The vertex of a closed wire with one edge also has just that edge, so the comparison of
      // start and end is needed to leave it out.
      if (edges.Size() == 1 && start != end) ends.AppendIfAbsent(vertex);
    }
  }
  return ends;
}

void ParallelSorter::Join(VyrVertex* kept, VyrVertex* merged) {
  VyrWire *first = nullptr, *second = nullptr;
  VyrListPtrVyrWire wires = GetWires();
  wires.Reverse();
  for (VyrWire* const wire : wires) {
    const auto [start, end] = GetEnds(wire);
    if (!first && (start == kept || end == kept)) first = wire;
    if (!second && (start == merged || end == merged)) second = wire;
  }
  if (!first || !second) return;
  // To append second to first, first must end in kept and second must start in merged. If first
  // runs from kept to A and second from merged to B, first is turned to run from A, grows to reach
  // B, and is turned back at the end to run from B to A. Its own edges thus keep their direction.
  const bool isReversed = first != second && first->GetVertex(0) == kept;
  if (isReversed) first->Reverse();
  if (first != second && second->GetVertex(0) != merged) second->Reverse();
  VyrTopologicalOperator(factory_, &silent_).MergeVertices(kept, merged);
  if (first == second) return;  // it is closed now
  for (int i = 1; i <= second->GetNbCells(); ++i) {
    short sense = 1;
    VyrCell* const edge = second->GetCell(i, &sense);
    first->AddCell(edge, sense);
  }
  if (isReversed) first->Reverse();
  raw_->RemoveDomain(second, 1);
}

void ParallelSorter::JoinCloseEnds(VyrBody* support) {
  if (!IsAtLevel(VyrKroVersionLevel_ParallelGraphMultiDomainManagement)) return;
  const VyrListPtrVyrVertex ends = FindFreeEnds();
  if (IsAtLevel(VyrKroVersionLevel_ParallelGraphIsolatedExtremities) && ends.Size() == 2) isolated_ = ends;
  const bool isLeftAlone = IsAtLevel(VyrKroVersionLevel_ParallelGraphCheckMergeForMultiWire) ||
                           VyrIsBetweenLevels(silent_.GetSoftwareConfiguration(), VyrKroVersionLevel_KroZwr31SP5HF3,
                                              VyrKroVersionLevel_KroR423FD10HF15);
  // A single wire is only closed where it has come round to the other side of a gap.
  const bool isAlone = isLeftAlone && GetWires().Size() < 2;
  constexpr double kReach = 2.5;
  // With a resolution of 0.001, ends closer than 0.0025 can be joined without a gap, and the
  // search below goes out to at least 0.005.
  const double reach = kReach * factory_->GetResolution();
  std::vector<VyrMathBox> places;
  for (const VyrVertex* const end : ends) places.emplace_back(end->GetMathPoint(), end->GetMathPoint());
  const VyrBoxTree tree(places);
  // Only ends with another one in reach of some gap are asked for theirs.
  const double widestReach =
      std::max(2 * reach, kVyrLongestWayAcross * std::max(GetWidestGap(support), factory_->GetResolution()));
  std::vector<VyrListPtrVyrEdge> gaps(ends.Size());
  for (int i = 0; i < ends.Size(); ++i) {
    // The tree also finds the end itself, so more than one hit means a neighbour. The entries of
    // gaps and places count from 0, those of ends from 1.
    if (tree.Find(places[i], widestReach).size() > 1) gaps[i] = VyrFindGapsUnder(ends[i + 1], support);
  }
  for (int i = 0; i < ends.Size(); ++i) {
    double farthest = 2 * reach;  // an end may move when another one joins it
    for (const VyrEdge* const gap : gaps[i]) {
      farthest = std::max(farthest, kVyrLongestWayAcross * gap->GetCurve()->GetGap());
    }
    std::vector<int> others = tree.Find(places[i], farthest);
    // Sorting makes the order of the joins independent of the order in which the tree gives its
    // hits.
    std::ranges::sort(others);
    for (const int j : others) {
      VyrVertex *const end = ends[i + 1], *const other = ends[j + 1];
      // Each pair is tried once, as j must exceed i. An earlier join may have deleted either
      // vertex, and the positions are read afresh below because a kept vertex may have moved.
      if (j <= i || end->IsDeleted() || other->IsDeleted()) continue;
      const VyrMathPoint from = end->GetMathPoint(), to = other->GetMathPoint();
      VyrListPtrVyrEdge between = gaps[i];
      between.Append(gaps[j]);
      // The piece may have ended a trifle beside it.
      const auto isOnePlaceOf = [&](const VyrEdge* joint) {
        const double gap = joint->GetCurve()->GetGap();
        // A gap of 0.01 allows 0.04 between the two ends, plus the contact reach.
        return from.DistanceTo(to) < 4 * gap + VyrContactNodes::kReach * factory_->GetResolution();
      };
      const bool isInGap = VyrIsAcrossGaps(between, from, to) || std::ranges::any_of(between, isOnePlaceOf);
      if (isInGap || (!isAlone && from.DistanceTo(to) < reach)) Join(end, other);
    }
  }
}

// ---- The graph

std::unique_ptr<VyrParalGraph> ParallelSorter::BuildGraph(const VyrListPtrVyrVertex* extremities) const {
  const VyrListPtrVyrWire wires = GetWires();
  std::unordered_map<const VyrVertex*, VyrListPtrVyrWire> wiresAt;
  VyrListPtrVyrVertex vertices;
  for (VyrWire* const wire : wires) {
    const auto [start, end] = GetEnds(wire);
    for (VyrVertex* const vertex : {start, end}) {
      // A vertex enters the list with its first wire only, in wire order. A closed wire is noted
      // once, although both its ends are the same vertex.
      if (wiresAt[vertex].AppendIfAbsent(wire) && wiresAt[vertex].Size() == 1) vertices.Append(vertex);
    }
  }
  if (!IsAtLevel(VyrKroVersionLevel_Parallel_ReorderVtxInParallelSort)) vertices = VyrCellsOf<VyrVertex>(raw_);
  auto graph = std::make_unique<VyrParalGraph>(vertices.Size(), wires.Size() + 10);
  for (VyrVertex* const vertex : vertices) {
    const VyrListPtrVyrWire& here = wiresAt[vertex];
    // The older order takes the vertices of the whole raw body, also those inside wires, where no
    // wire ends and no node is wanted.
    if (!here.Size()) continue;
    const bool isExtremity = extremities && extremities->Locate(vertex) &&
                             (here.Size() == 1 || IsAtLevel(VyrKroVersionLevel_Parallel_CutBySphere));
    const int node = graph->InsertNode(vertex->GetTag(), here.Size(), vertex, isExtremity);
    for (VyrWire* const wire : here) {
      const auto [start, end] = GetEnds(wire);
      // A wire is inserted from each end with the same tag, and -1 stands for the end not known in
      // that call. A wire from node 3 to node 7 comes as (3, -1) and (-1, 7), a closed one at node
      // 3 comes once as (3, 3).
      graph->InsertBar(wire->GetTag(), start == vertex ? node : -1, end == vertex ? node : -1, wire);
    }
  }
  return graph;
}

void ParallelSorter::Solve(VyrParalGraph& graph, VyrBody* support, short orientation, VyrBody* result, bool thickWire) {
  const bool isThick = thickWire && IsAtLevel(VyrKroVersionLevel_Parallel_ThickWireImpl);
  const auto solve = isThick ? &VyrParalGraph::ParallelGraphSolver_ThickWire : &VyrParalGraph::ParallelGraphSolver;
  (graph.*solve)(factory_, topData_, support, static_cast<short>(-orientation), result);
  if (graph.GetListEdgeToRemove()) deleted_.Append(*graph.GetListEdgeToRemove());
}

// ---- The result

bool ParallelSorter::ChainAll(VyrBody* result) {
  // This applies only if the solver gave no wire and exactly two free ends were noted before the
  // joining.
  if (!IsAtLevel(VyrKroVersionLevel_ParallelGraphIsolatedExtremities) || !isolated_.Size() || result->GetNbDomains()) {
    return false;
  }
  VyrListPtrVyrCell edges;
  for (const VyrWire* const wire : GetWires()) edges.Append(VyrCellsOf<VyrEdge>(wire));
  VyrListPtrVyrDomain made;
  const std::unique_ptr<VyrTopToolsCreateDomains> builder(VyrCreateTopCreateDomains(result, edges, {}, made, &silent_));
  builder->Run();
  if (!journal_) return true;
  VyrListPtrVyrGeometry forgotten;
  for (VyrVertex* const end : isolated_) journal_->FindFirsts(end, forgotten);
  forgotten.Append(isolated_);
  journal_->ForgetObjects(forgotten);
  return true;
}

void ParallelSorter::KeepWiresBetween(const VyrListPtrVyrVertex* extremities, VyrBody* result) {
  SaveForDebug("ParallelGraphSolver", {result});
  for (int i = result->GetNbDomains(); i > 0; --i) {
    VyrDomain* const wire = result->GetDomain(i);
    VyrVertex *start = nullptr, *end = nullptr;
    wire->GetExtremities(start, end);
    if (!start || !end || (extremities && extremities->Locate(start) && extremities->Locate(end))) continue;
    deleted_.Append(VyrCellsOf<VyrEdge>(wire));
    result->RemoveDomain(wire, 1);
  }
}

void ParallelSorter::ReportDeletions(const VyrBody* result) {
  deleted_.RemoveDuplicates();
  // An edge dropped with one wire may live on in another wire of the result and must then not be
  // reported as deleted.
  deleted_.Remove(VyrCellsOf<VyrEdge>(result));
  if (journal_) journal_->ReportDeletion(deleted_);
}

}  // namespace

void VyrParallelSolver(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* raw, VyrBody* support, short orientation,
                       const VyrListPtrVyrVertex* extremities, VyrBody* result, const VyrListPtrVyrWire* references,
                       bool thickWire) {
  // A missing factory is an error, while missing top data, raw body or result body ends the call
  // quietly with nothing changed.
  if (!factory) throw VyrTopOpIntError("TopOpInNull");
  if (VyrIsMissing({topData, raw, result})) return;
  ParallelSorter sorter(factory, topData, raw);
  sorter.PartClosedWires();
  if (references) sorter.DropReferences(*references);
  sorter.DropPoints();
  sorter.DropOverruns();
  sorter.JoinCloseEnds(support);
  const std::unique_ptr<VyrParalGraph> graph = sorter.BuildGraph(extremities);
  sorter.Solve(*graph, support, orientation, result, thickWire);
  // Once the raw edges have been chained, the result stands as it is: no wire is dropped for its
  // ends and no deletions are reported.
  if (sorter.ChainAll(result)) return;
  sorter.KeepWiresBetween(extremities, result);
  sorter.ReportDeletions(result);
}
