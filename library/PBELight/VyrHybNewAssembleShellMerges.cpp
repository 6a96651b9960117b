/*
 * Decides which vertices and edges of the inputs are the same and makes one of them. MergeVertices
 * joins vertices that match or lie near, then walks from vertex to vertex merging edges that leave
 * together. MergeEdges searches by boxes for further couples and repeats for the edges this
 * creates. The short edge and border steps work on the same growing edges_ list. The walks share
 * stamp_, which marks finished vertices, and cellWasRemoved_, which tells that a neighbourhood has
 * changed and must be read again.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <limits>
#include <unordered_map>

#include "VyrBoxTree.h"
#include "VyrHybMergeFilterKinds.h"
#include "VyrHybNewAssembleShell.h"
#include "VyrHybNewFace.h"
#include "VyrHybNewFaceBounding.h"
#include "VyrHybNewVertex.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"

namespace {

double GetCoordinate(const VyrMathPoint& point, int axis) {
  return axis == 0 ? point.GetX() : axis == 1 ? point.GetY() : point.GetZ();
}

double GetCoordinate(const VyrHybNewVertex* vertex, int axis) {
  return GetCoordinate(vertex->GetBarycenter(), axis);
}

void SortAlong(std::vector<VyrHybNewVertex*>& vertices, int axis) {
  // Equal coordinates fall back on the tag, so that the order does not hang on how the vertices
  // came out of a hash table.
  std::ranges::sort(vertices, {}, [axis](const VyrHybNewVertex* vertex) {
    return std::pair(GetCoordinate(vertex, axis), vertex->GetTag());
  });
}

std::uint64_t MakeCouple(const VyrHybNewEdge* a, const VyrHybNewEdge* b) {
  const auto [low, high] = std::minmax(a->GetTag(), b->GetTag());
  return static_cast<std::uint64_t>(low) << 32 | static_cast<std::uint64_t>(high);
}

// Finds vertices by where they are now: merging moves them.
class VertexGrid {
public:
  VertexGrid(const std::vector<VyrHybNewVertex*>& vertices, double tolerance)
      : vertices_(vertices), tolerance_(tolerance) {
    // The radii are measured before the cell size is fixed, and the size before anything is
    // inserted, because a cell index is worked out from size_. The lower limit keeps that divisor
    // above zero when radii and tolerance are zero.
    for (const VyrHybNewVertex* vertex : vertices) Measure(*vertex);
    size_ = std::max(GetReach(largestRadius_), std::numeric_limits<double>::min());
    for (int i = 0; i < static_cast<int>(vertices.size()); ++i) Insert(i);
  }

  // The vertex has moved.
  void Insert(int position) {
    // A merged vertex may have a larger radius. Later searches then reach further, while size_
    // stays as it is, since changing it would make the stored indices wrong.
    Measure(*vertices_[position]);
    // The entry in the old cell stays, so a vertex can be found twice. FindNext tests the present
    // position, so this costs a repeated test and gives no wrong answer.
    cells_[GetCell(vertices_[position]->GetBarycenter())].push_back(position);
  }
  // The next one after a position, or before it, that may merge with the vertex; -1 when there is none.
  int FindNext(const VyrHybNewVertex& vertex, int from, int step) const {
    double radius = 0;
    const VyrMathPoint& at = vertex.GetBarycenter(&radius);
    const VyrMathVector reach = VyrMathVector(1, 1, 1) * GetReach(radius);
    const Cell low = GetCell(at - reach), high = GetCell(at + reach);
    int next = -1;
    for (Cell cell = low; cell[0] <= high[0]; ++cell[0]) {
      for (cell[1] = low[1]; cell[1] <= high[1]; ++cell[1]) {
        for (cell[2] = low[2]; cell[2] <= high[2]; ++cell[2]) {
          const auto found = cells_.find(cell);
          if (found == cells_.end()) continue;
          for (const int position : found->second) {
            const VyrHybNewVertex* const other = vertices_[position];
            // Keeps the nearest position on the wanted side, whatever order the cells give. From 4
            // with step 1, candidates 9 and 6 give 6; with step -1, candidates 1 and 3 give 3. The
            // test on positions comes first and spares the one on geometry.
            const bool isBetween = (position - from) * step > 0 && (next < 0 || (next - position) * step > 0);
            if (!isBetween || other == &vertex || other->IsRemoved()) continue;
            if (vertex.CanMergeWith(other, tolerance_)) next = position;
          }
        }
      }
    }
    return next;
  }

private:
  using Cell = std::array<std::int64_t, 3>;
  struct Hash {
    std::size_t operator()(const Cell& cell) const {
      std::size_t hash = 0;
      for (const std::int64_t index : cell) {
        hash = (hash ^ static_cast<std::size_t>(index)) * 0x9E3779B97F4A7C15u + (hash >> 29);
      }
      return hash;
    }
  };
  void Measure(const VyrHybNewVertex& vertex) {
    double radius = 0;
    vertex.GetBarycenter(&radius);
    largestRadius_ = std::max(largestRadius_, radius);
  }
  // No vertex further away can merge with one of that radius.
  double GetReach(double radius) const { return 2 * radius + 10 * tolerance_ + 2 * largestRadius_; }
  Cell GetCell(const VyrMathPoint& point) const {
    // Rounds down rather than towards zero: -0.5 and 0.5 cells give -1 and 0, where a plain cast
    // would put both into cell 0 and make it twice as wide.
    const auto index = [this](double x) { return static_cast<std::int64_t>(std::floor(x / size_)); };
    return {index(point.GetX()), index(point.GetY()), index(point.GetZ())};
  }

  // A reference to the caller's list. The grid stores positions in it, so the list must outlive
  // the grid and keep its order.
  const std::vector<VyrHybNewVertex*>& vertices_;
  double tolerance_, largestRadius_ = 0, size_ = 1;
  std::unordered_map<Cell, std::vector<int>, Hash> cells_;
};

}  // namespace

// ---------------------------------------------------------------------------------------------------- Vertices

std::vector<VyrHybNewVertex*> VyrHybNewAssembleShell::SelectVertices(VyrHybMergeFilters& filter) const {
  // Edges share their ends, so the table takes care that a vertex is listed once.
  VyrHashTable<VyrHybNewVertex> met;
  for (const auto& edge : edges_) {
    if (!filter.AcceptsEdge(edge.get())) continue;
    met.Insert(edge->GetStartVertex());
    met.Insert(edge->GetEndVertex());
  }
  std::vector<VyrHybNewVertex*> vertices(met.begin(), met.end());
  VyrMathBox box;
  for (const VyrHybNewVertex* vertex : vertices) box.AddInside(vertex->GetBarycenter());
  const VyrMathVector size = vertices.empty() ? VyrMathVector() : box.GetSize();
  // Picks the longest side of the box; a tie stays with the earlier axis. For 10 by 30 by 20 the
  // second line chooses 1, and the third leaves it, as 20 is not above 30.
  int axis = 0;
  if (size.GetY() > size.GetX()) axis = 1;
  if (size.GetZ() > std::max(size.GetX(), size.GetY())) axis = 2;
  SortAlong(vertices, axis);
  return vertices;
}

void VyrHybNewAssembleShell::MergeVertices(VyrHybMergeFilters& filter) {
  if (IsDumpActive()) VyrKroOutput::GetOut() << "\nVyrHybNewAssembleShell::MergeVertices_NewAlgo\n";
  // The list is made before merging and not renewed. Absorbed vertices remain in it and are passed
  // over by IsRemoved, so they must stay allocated until the walks are done.
  const std::vector<VyrHybNewVertex*> vertices = SelectVertices(filter);
  Advance(4);
  if (GetCellsToMatchMode()) {
    MergeMatchingVertices();
  } else {
    MergeNearVertices(filter, vertices);
  }
  Advance(4);
  // Simple places first: what is merged there decides the doubtful ones.
  const int stamp = ++stamp_;
  // Both passes use one stamp. A vertex that ran out of partners in the first is skipped in the
  // second, while one put off for its several pairs was not stamped and gets its turn.
  for (const bool onlySimple : {true, false}) {
    for (VyrHybNewVertex* vertex : vertices) PropagateMergeFromVertex(vertex, filter, stamp, onlySimple);
    Advance(10);
  }
}

void VyrHybNewAssembleShell::MergeMatchingVertices() {
  for (const std::vector<VyrHybNewVertex*>& group : FindMatchingVertices()) {
    VyrHybNewVertex* survivor = nullptr;
    for (VyrHybNewVertex* vertex : group) {
      if (vertex->IsRemoved() || vertex == survivor) continue;
      if (!survivor) {
        survivor = vertex;
        continue;
      }
      // The lowest tag survives, whatever the order in the group: with tags 12, 5 and 9, vertex 5
      // absorbs 12 and then 9. The swap changes the local pointers, not the group.
      if (vertex->GetTag() < survivor->GetTag()) std::swap(survivor, vertex);
      survivor->Absorb(vertex);
      verticesMerged_ = true;
    }
  }
}

void VyrHybNewAssembleShell::MergeNearVertices(VyrHybMergeFilters& filter,
                                               const std::vector<VyrHybNewVertex*>& vertices) {
  VertexGrid grid(vertices, filter.GetMergeTolerance());
  VyrHashTable<VyrHybNewVertex> touched;
  for (int i = 0; i < static_cast<int>(vertices.size()); ++i) {
    int current = i;  // where the vertex stands that took over the one at i
    const auto merge = [&](int with) {
      VyrHybNewVertex *survivor = vertices[current], *other = vertices[with];
      // When the other one survives, the search goes on from its position. If the vertex at 4 has
      // tag 20 and the one at 9 has tag 11, current becomes 9, while the outer loop still
      // continues at 5.
      if (other->GetTag() < survivor->GetTag()) std::swap(survivor, other), current = with;
      bool deletedEdges = false;
      const bool wasTouched = touched.Contains(survivor) || touched.Contains(other);
      survivor->Absorb(other, &deletedEdges);
      verticesMerged_ = true;
      // The mark passes from either partner to the survivor, so a chain of merges does not lose
      // it.
      if (deletedEdges || wasTouched) touched.Insert(survivor);
      // Absorbing can remove the survivor as well. If it is still there, it is entered at its new
      // place, or searches from other vertices would miss it.
      if (!survivor->IsRemoved()) grid.Insert(current);
    };
    const auto findNext = [&](int from, int step) {
      return vertices[current]->IsRemoved() ? -1 : grid.FindNext(*vertices[current], from, step);
    };
    // After a merge with position 5, the positions below 5 are tried again, downwards, before
    // going on to 6. A removed vertex makes findNext answer -1, which ends both loops.
    for (int j = findNext(i, 1); j >= 0; j = findNext(j, 1)) {
      merge(j);
      // The vertex has moved, perhaps towards earlier ones.
      for (int k = findNext(j, -1); k >= 0; k = findNext(k, -1)) merge(k);
    }
  }
  // Below this level the touched vertices are left as the merging made them.
  if (!IsAtLevel(VyrKroVersionLevel_Join_SolveAllAutoMerging)) return;
  for (VyrHybNewVertex* vertex : touched) {
    if (!vertex->IsRemoved()) vertex->SolveAutoMerging(GetOrCreateMergeFilter(0, 0));
  }
}

VyrHybNewEdge* VyrHybNewAssembleShell::MergeAround(VyrHybNewVertex* vertex, VyrHybMergeFilters& filter,
                                                   bool onlyTangent) {
  // A copy, since merging changes the vertex's own list. The copy is out of date as soon as
  // something is merged or removed, which is why the method returns at once in both cases.
  const std::vector<VyrHybNewEdge*> edges = vertex->GetEdges();
  for (std::size_t i = 0; i < edges.size(); ++i) {
    for (std::size_t j = i + 1; j < edges.size(); ++j) {
      if (edges[i]->SharesFaceWith(edges[j])) continue;
      // For unit tangents the product is the cosine, so 0.98 lets through directions within about
      // 11.5 degrees. Edges leaving in opposite directions give -1 and are passed over.
      if (onlyTangent && edges[i]->GetTangentAt(vertex) * edges[j]->GetTangentAt(vertex) <= 0.98) continue;
      cellWasRemoved_ = false;
      VyrHybCommonPart part;
      if (!VyrHybNewEdge::CreateMergeEcrv(filter, edges[j], -1, edges[i], -1, part, true)) continue;
      if (VyrHybNewEdge* merged = edges[j]->MergeWith(edges[i], part)) return merged;
      // The part was filled for a merge that did not take place, so it is discarded before another
      // couple is tried.
      part.Discard(*this);
      // Null has two meanings here. With cellWasRemoved_ set the caller must read the vertex
      // again; without it no couple around the vertex could be merged.
      if (cellWasRemoved_) return nullptr;
    }
  }
  return nullptr;
}

void VyrHybNewAssembleShell::PropagateMergeFromVertex(VyrHybNewVertex* vertex, VyrHybMergeFilters& filter, int stamp,
                                                      bool onlySimple) {
  // A stack instead of recursion, so that long chains of edges do not use up the call stack.
  std::vector<VyrHybNewVertex*> waiting{vertex};
  while (!waiting.empty()) {
    VyrHybNewVertex* const current = waiting.back();
    waiting.pop_back();
    if (!current || current->IsRemoved() || current->IsVisited(stamp)) continue;
    const VyrHybNewVertex::TangentPairs pairs = current->GetTangentPairStatus();
    if (pairs == VyrHybNewVertex::kNoPairs || (onlySimple && pairs != VyrHybNewVertex::kOnePair)) continue;
    cellWasRemoved_ = false;
    // Edges that run closely together are merged first, and the others are tried when that yields
    // nothing. If a cell went away meanwhile, the second try is left out, because the tangent test
    // has to start afresh.
    VyrHybNewEdge* merged = MergeAround(current, filter, true);
    if (!merged && !cellWasRemoved_) merged = MergeAround(current, filter, false);
    if (merged) {
      // First on to the other end of the new edge, then back here.
      waiting.push_back(current);
      VyrHybNewVertex *const start = merged->GetStartVertex(), *const end = merged->GetEndVertex();
      if (start != current) waiting.push_back(start);
      if (end != current) waiting.push_back(end);
    } else if (cellWasRemoved_) {
      waiting.push_back(current);
    } else {
      // The stamp is set just when nothing more can be done here. A vertex that merged or lost a
      // cell goes back on the stack instead.
      current->Visit(stamp);
    }
  }
}

void VyrHybNewAssembleShell::PropagateMergeFromVertices(VyrHybNewEdge& edge, VyrHybMergeFilters& filter) {
  const int stamp = ++stamp_;
  // Both ends are read before the first walk, which may merge this edge away.
  VyrHybNewVertex *const start = edge.GetStartVertex(), *const end = edge.GetEndVertex();
  PropagateMergeFromVertex(start, filter, stamp, false);
  PropagateMergeFromVertex(end, filter, stamp, false);
}

// ---------------------------------------------------------------------------------------------------- Edges

void VyrHybNewAssembleShell::MergeEdges() {
  if (IsDumpActive()) VyrKroOutput::GetOut() << "\nVyrHybNewAssembleShell::MergeEdges_NewAlgo\n";
  // The second filter argument is 0 when internal edges are to be merged and 1 otherwise.
  const short moreTest = GetMergeInternalEdges() == 1 ? 0 : 1;
  // With a tolerance above the resolution there are two rounds, with different filters; otherwise
  // just the second is run. The attempts are forgotten in between, or LocateMergeAttempt would
  // still know couples that were tried with the first filter.
  if (GetTolerance() > resolution_) {
    MergeEdgesWithTol(GetOrCreateMergeFilter(0, moreTest));
    attempts_.clear();
  }
  MergeEdgesWithTol(GetOrCreateMergeFilter(1, moreTest));
  Advance(24);
}

void VyrHybNewAssembleShell::MergeEdgesWithTol(VyrHybMergeFilters& filter) {
  // Merging makes new edges, which may find partners in their turn.
  for (std::size_t known = 0; known < edges_.size();) {
    VyrHybPotentialMerge::List list;
    IdentifyPotentialMerges(filter, list, known);
    // Taken before the merges are carried out, so that edges they append lie beyond it. If 100
    // edges are known and merging adds 6, the next round starts from those with tags 101 to 106.
    // The loop ends when a round adds none.
    known = edges_.size();
    VyrHybPotentialMerge::SortAndExecute(list, filter, IsDumpActive());
  }
}

void VyrHybNewAssembleShell::IdentifyPotentialMerges(VyrHybMergeFilters& filter, VyrHybPotentialMerge::List& list,
                                                     std::size_t from) {
  Edges selected;
  // Older edges are selected too, since a new edge may find its partner among them. The limit on
  // tags applies further down, to the edge that searches.
  for (const auto& edge : edges_) {
    if (filter.AcceptsEdge(edge.get())) selected.Insert(edge.get());
  }
  VyrHashTable<VyrHybNewVertex> vertices;
  for (const VyrHybNewEdge* edge : selected) {
    vertices.Insert(edge->GetStartVertex());
    vertices.Insert(edge->GetEndVertex());
  }
  std::vector<VyrMathBox> places;
  double largestRadius = 0;
  for (const VyrHybNewVertex* vertex : vertices) {
    double radius = 0;
    const VyrMathPoint& at = vertex->GetBarycenter(&radius);
    largestRadius = std::max(largestRadius, radius);
    places.emplace_back(at, at);
  }
  const VyrBoxTree tree(places);
  // The radius counts up to 100 resolutions, so that one very wide vertex does not blow up the
  // whole search. With resolution 0.001, radius 0.5 and tolerance 0.01 the margin is 0.2 + 0.02 =
  // 0.22.
  const double margin = 2 * std::min(largestRadius, 100 * resolution_) + 2 * filter.GetMergeTolerance();

  for (VyrHybNewEdge* edge : selected) {
    if (edge->GetTag() <= static_cast<int>(from)) continue;
    Edges partners;
    const int stamp = ++stamp_;
    for (const VyrMathBox& box : edge->GetSubBoxes(CountPieces(*edge, tree.GetBox(), vertices.Size()))) {
      for (const int i : tree.Find(box, margin)) {
        // The tree counts boxes from 0 and the table counts from 1. Box i belongs to vertex i + 1
        // because places was filled in the table's order, so the table must not change in between.
        VyrHybNewVertex* const vertex = vertices.Get(i + 1);
        // Neighbouring pieces of an edge can find the same vertex; the fresh stamp lets it through
        // once for this edge.
        if (!vertex->VisitFirst(stamp)) continue;
        // Partners are found by their end vertices. A short edge along the middle of a long one is
        // thus found from the long one, whose own ends may be far from the short one's box.
        for (VyrHybNewEdge* partner : vertex->GetEdges()) {
          if (partner != edge && selected.Contains(partner)) partners.Insert(partner);
        }
      }
    }
    for (VyrHybNewEdge* partner : partners) {
      if (edge->SharesFaceWith(partner)) continue;
      if (auto merge = VyrHybPotentialMerge::Create(*this, edge, -1, partner, -1, filter)) {
        list.push_back(std::move(merge));
      }
    }
  }
}

// A long edge that runs askew or bends is looked at in pieces, so that its box does not catch half of the model.
int VyrHybNewAssembleShell::CountPieces(VyrHybNewEdge& edge, const VyrMathBox& model, int nbVertices) const {
  constexpr double kPieces = 200, kThin = 0.05;
  const VyrMathBox* const box = edge.GetBoundingBox();
  if (nbVertices <= 10 || !box) return 1;
  const VyrMathVector size = box->GetSize(), whole = model.GetSize();
  double extents[] = {size.GetX(), size.GetY(), size.GetZ()};
  const double all[] = {whole.GetX(), whole.GetY(), whole.GetZ()};
  double ratio = 0;
  for (int axis = 0; axis < 3; ++axis) {
    if (extents[axis] > 0) ratio = std::max(ratio, all[axis] / extents[axis]);
  }
  std::ranges::sort(extents);
  // One box will do when the edge is small against the model, or when its second extent is under a
  // twentieth of the largest, as for an edge along an axis. A ratio of zero means there is no
  // extent to divide.
  if (ratio <= 0 || ratio >= kPieces || extents[1] < kThin * extents[2]) return 1;
  const double most = std::ceil(edge.GetMinRoughLength() / resolution_);
  // In a model of 100 each way, an edge with a box of 50 by 40 by 0 has the ratio 100 / 40 = 2.5
  // and gets 200 / 2.5 = 80 pieces, or fewer if they would be shorter than the resolution.
  return static_cast<int>(std::clamp(std::min(std::ceil(kPieces / ratio), most), 1.0, kPieces));
}

void VyrHybNewAssembleShell::IdentifyCoincidentEdges() {
  CreateHybCells();
  CreateHybShells();
  // Emptied before the filter is asked for, so that results of an earlier search do not remain
  // when there is none. The couples found are kept as a list and not merged.
  coincidentEdges_.clear();
  if (VyrHybMergeFilters* filter = GetCoincidenceDetectionMergeFilter()) {
    IdentifyPotentialMerges(*filter, coincidentEdges_, 0);
  } else {
    VyrKronull();
  }
}

bool VyrHybNewAssembleShell::ObjectionForMerge(const VyrHybNewEdge* edge1, const VyrHybNewEdge* edge2) const {
  return GetMergeEdgesFromSameShell() == 0 && edge1->SharesBaseShellWith(edge2);
}

void VyrHybNewAssembleShell::AddMergeAttempt(const VyrHybNewEdge* edge1, const VyrHybNewEdge* edge2) {
  attempts_.insert(MakeCouple(edge1, edge2));
}

bool VyrHybNewAssembleShell::LocateMergeAttempt(const VyrHybNewEdge* edge1, const VyrHybNewEdge* edge2) const {
  return attempts_.contains(MakeCouple(edge1, edge2));
}

void VyrHybNewAssembleShell::RemoveMergeAttempt(const VyrHybNewEdge* edge1, const VyrHybNewEdge* edge2) {
  attempts_.erase(MakeCouple(edge1, edge2));
}

void VyrHybNewAssembleShell::AddDisassembledCouple(const VyrHybNewEdge* edge1, const VyrHybNewEdge* edge2) {
  if (edge1 && edge2) disassembled_.insert(MakeCouple(edge1, edge2));
}

bool VyrHybNewAssembleShell::BelongToDisassembledEdges(const VyrHybNewEdge* edge1, const VyrHybNewEdge* edge2) const {
  return disassembled_.contains(MakeCouple(edge1, edge2));
}

// ---------------------------------------------------------------------------------------------------- Short edges

void VyrHybNewAssembleShell::CollapseShortEdges() {
  if (IsDumpActive()) VyrKroOutput::GetOut() << "\nVyrHybNewAssembleShell::RemoveDegeneratedEdgesIfNecessary\n";
  // The edges are gathered first and collapsed afterwards, so edges_ is not walked while it may
  // change. Degeneracy 1 suffices by itself; degeneracy 2 also needs IsSmallEdgeToCollapse to
  // agree.
  Edges points, small;
  for (const auto& edge : edges_) {
    if (edge->IsRemoved()) continue;
    const int degeneracy = edge->GetDegeneracy();
    if (degeneracy == 1) points.Insert(edge.get());
    if (degeneracy == 2 && edge->IsSmallEdgeToCollapse()) small.Insert(edge.get());
  }
  VyrHybNewEdge::DegenerateEdgeGroups(points);
  VyrHybNewEdge::DegenerateEdgeGroups(small);
}

void VyrHybNewAssembleShell::CleanBorders() {
  // The filter is built from the resolution, so the tolerance of the join has no say here.
  VyrHybBorderMergeFilter filter(resolution_, resolution_, resolution_, 1);
  Edges points, small;
  for (const auto& edge : edges_) {
    if (edge->IsRemoved()) continue;
    if (edge->GetDegeneracy() == 1) points.Insert(edge.get());
    if (edge->IsSmallAtBorder(resolution_)) small.Insert(edge.get());
  }
  VyrHybNewEdge::DegenerateEdgeGroups(points);
  VyrHybNewEdge::DegenerateEdgeGroups(small);
  for (std::size_t from = 0; from < edges_.size();) {
    Edges fresh;
    // Takes the edges not yet looked at, up to the present end. Those that the merging appends
    // make up the next round, until none are added.
    for (; from < edges_.size(); ++from) {
      if (!edges_[from]->IsRemoved()) fresh.Insert(edges_[from].get());
    }
    VyrHybNewEdge::MergeConsecutiveEdgesInLoops(filter, fresh);
  }
}

void VyrHybNewAssembleShell::Regularize() {
  VyrHybMergeFilters& filter = GetOrCreateMergeFilter(1, 0);
  MergeVertices(filter);
  // Each edge is looked at once; collapsing and merging make new ones.
  std::size_t collapsed = 0, merged = 0;
  // The two counters move apart. With 50 edges, if collapsing adds 2, merging already takes 52 in
  // this round. If merging then adds 1, the next round collapses from position 50 on but merges
  // from 52 on.
  while (collapsed < edges_.size() || merged < edges_.size()) {
    Edges small, fresh;
    for (; collapsed < edges_.size(); ++collapsed) {
      VyrHybNewEdge* const edge = edges_[collapsed].get();
      if (!edge->IsRemoved() && edge->GetDegeneracy()) small.Insert(edge);
    }
    VyrHybNewEdge::DegenerateEdgeGroups(small);
    for (; merged < edges_.size(); ++merged) {
      if (!edges_[merged]->IsRemoved()) fresh.Insert(edges_[merged].get());
    }
    VyrHybNewEdge::MergeConsecutiveEdgesInLoops(filter, fresh);
  }
}
