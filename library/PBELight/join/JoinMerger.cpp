/*
 * Brings vertices together that lie within the tolerance, merges edges that run along each other,
 * and afterwards collapses short edges and takes out narrow faces that their neighbours have
 * merged past. Edge merges are first proposed through a search for near vertices, then sorted and
 * carried out, and each success spreads on from the ends of the new edge. The steps share the edge
 * list of JoinCells, which grows while merging goes on: removed edges stay in it with a mark, so
 * loops run by index and ask IsRemoved. Stamps from the same place tell what a search has already
 * visited.
 */
#include "JoinMerger.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <functional>
#include <limits>
#include <unordered_map>
#include <utility>

#include "JoinCells.h"
#include "SunkSolids.h"
#include "VyrAs.h"
#include "VyrBoxTree.h"
#include "VyrEdge.h"
#include "VyrExtHybAssemble.h"
#include "VyrFeatureLevel.h"
#include "VyrHybMergeFilterKinds.h"
#include "VyrHybNewFace.h"
#include "VyrHybNewFaceBounding.h"
#include "VyrHybNewVertex.h"
#include "VyrKroOutput.h"
#include "VyrKroProgressBar.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrPointTree.h"
#include "VyrSurface.h"
#include "VyrVertex.h"

namespace {

double GetCoordinate(const VyrMathPoint& point, int axis) {
  return axis == 0 ? point.GetX() : axis == 1 ? point.GetY() : point.GetZ();
}

// Coordinates are read once, before sorting. Vertices at the same coordinate follow their tags, so
// the result does not depend on the order in which they were gathered.
void SortAlong(std::vector<VyrHybNewVertex*>& vertices, int axis) {
  struct Place {
    double at;
    int tag;
    VyrHybNewVertex* vertex;
  };
  std::vector<Place> places;
  places.reserve(vertices.size());
  for (VyrHybNewVertex* const vertex : vertices) {
    places.push_back({GetCoordinate(vertex->GetBarycenter(), axis), vertex->GetTag(), vertex});
  }
  std::ranges::sort(places, {}, [](const Place& place) { return std::pair(place.at, place.tag); });
  std::ranges::transform(places, vertices.begin(), &Place::vertex);
}

// Finds vertices by where they are now: merging moves them.
class VertexGrid {
public:
  // Radii are measured first, because the size of the cells comes from the largest. With a
  // tolerance of 0.1 and a largest radius of 0.05 the reach is 0.1 + 1 + 0.1 = 1.2 and a cell is
  // 9.6 wide, so a search box of 2.4 covers a quarter of a cell along an axis.
  VertexGrid(const std::vector<VyrHybNewVertex*>& vertices, double tolerance)
      : vertices_(vertices), tolerance_(tolerance) {
    for (const VyrHybNewVertex* vertex : vertices) Measure(*vertex);
    // Most vertices then see a single cell, and still few others in it.
    size_ = std::max(8 * GetReach(largestRadius_), std::numeric_limits<double>::min());
    cells_.reserve(vertices.size());
    for (int i = 0; i < static_cast<int>(vertices.size()); ++i) Insert(i);
  }

  // The vertex has moved.
  void Insert(int position) {
    // A merged vertex may be wider than any before it. The reach then grows while size_ stays, so
    // entries made earlier can still be found and a search merely visits more cells.
    Measure(*vertices_[position]);
    // The entry at the former place is left there. It does no harm, since FindNext judges the
    // vertex by its present state, but one position may stand in several cells.
    cells_[GetCell(vertices_[position]->GetBarycenter())].push_back(position);
  }
  // The next one after a position, or before it, that may merge with the vertex; -1 when there is none.
  int FindNext(const VyrHybNewVertex& vertex, int from, int step) const {
    double radius = 0;
    const VyrMathPoint& at = vertex.GetBarycenter(&radius);
    // Covers the radius of this vertex and the largest one a partner may have, so a wide partner
    // is found from a narrow vertex too.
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
            // Next means next in the sorted list, not nearest in space. From 5 with step 1,
            // position 9 qualifies and 7 then replaces it, as (9 - 7) * 1 > 0. With step -1,
            // position 3 qualifies and 4 replaces it, as (3 - 4) * -1 > 0.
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
  // The map compares the indices themselves, so two cells with the same hash stay apart and a
  // collision costs nothing but time.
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
    // Rounds down rather than towards zero. With cells 10 wide, -3 falls into cell -1 and 3 into
    // cell 0; cutting off the fraction would put both into cell 0 and make it twice as wide as the
    // others.
    const auto index = [this](double x) { return static_cast<std::int64_t>(std::floor(x / size_)); };
    return {index(point.GetX()), index(point.GetY()), index(point.GetZ())};
  }

  // Held by reference: the vector must outlive the grid and keep its order, because cells_ stores
  // positions in it.
  const std::vector<VyrHybNewVertex*>& vertices_;
  double tolerance_, largestRadius_ = 0, size_ = 1;
  std::unordered_map<Cell, VyrFewList<int, 4>, Hash> cells_;
};

// The same for vertices that stay where they are, in any box.
class VertexTree {
public:
  explicit VertexTree(std::vector<VyrHybNewVertex*> vertices)
      : vertices_(std::move(vertices)), tree_(GetPlaces(vertices_)) {
    for (const VyrHybNewVertex* vertex : vertices_) {
      double radius = 0;
      vertex->GetBarycenter(&radius);
      largestRadius_ = std::max(largestRadius_, radius);
    }
  }
  int Size() const { return static_cast<int>(vertices_.size()); }
  double GetLargestRadius() const { return largestRadius_; }
  VyrMathBox GetBox() const { return tree_.GetBox(); }
  // The vertices there must not be sought from within `use`.
  template <class Use>
  void Find(const VyrMathBox& box, double margin, Use use) {
    // One buffer serves all searches. A search from within `use` would overwrite it while the loop
    // below still reads it.
    tree_.Find(box, margin, found_);
    for (const int i : found_) use(vertices_[i]);
  }

private:
  static std::vector<VyrMathPoint> GetPlaces(const std::vector<VyrHybNewVertex*>& vertices) {
    std::vector<VyrMathPoint> places;
    places.reserve(vertices.size());
    for (const VyrHybNewVertex* vertex : vertices) places.push_back(vertex->GetBarycenter());
    return places;
  }

  // Has to stand before tree_: members are initialised in the order of their declaration, and the
  // constructor builds the tree from this list.
  std::vector<VyrHybNewVertex*> vertices_;
  VyrPointTree tree_;
  std::vector<int> found_;
  double largestRadius_ = 0;
};

}  // namespace

JoinMerger::JoinMerger(JoinCells& cells) : cells_(cells), merges_(cells.GetMerges()), join_(cells.GetJoin()) {}

// ---- Vertices

std::vector<VyrHybNewVertex*> JoinMerger::SelectVertices(VyrHybMergeFilters& filter) {
  // The ends of accepted edges, each taken once, sorted along the longest side of their common
  // box. Vertices that several edges share would otherwise come up again with every edge.
  const int stamp = cells_.TakeStamp();
  std::vector<VyrHybNewVertex*> vertices;
  for (const auto& edge : cells_.GetEdges()) {
    if (!filter.AcceptsEdge(edge.get())) continue;
    for (VyrHybNewVertex* const vertex : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      if (vertex->VisitFirst(stamp)) vertices.push_back(vertex);
    }
  }
  VyrMathBox box;
  for (const VyrHybNewVertex* vertex : vertices) box.AddInside(vertex->GetBarycenter());
  const VyrMathVector size = vertices.empty() ? VyrMathVector() : box.GetSize();
  // A box of 10 by 30 by 20 gives axis 1, one of 10 by 20 by 30 gives axis 2. Where sizes are
  // equal the earlier axis stays.
  int axis = 0;
  if (size.GetY() > size.GetX()) axis = 1;
  if (size.GetZ() > std::max(size.GetX(), size.GetY())) axis = 2;
  SortAlong(vertices, axis);
  return vertices;
}

// Works in two stages. First vertices come together, either in the groups that the caller has
// named or by distance; then edges are merged outwards from them. Absorbed vertices are still in
// the list, and PropagateMergeFromVertex passes them over.
void JoinMerger::MergeVertices(VyrHybMergeFilters& filter) {
  if (join_.IsDumpActive()) VyrKroOutput::GetOut() << "\nVyrHybNewAssembleShell::MergeVertices_NewAlgo\n";
  std::vector<VyrHybNewVertex*> vertices;
  if (join_.GetCellsToMatchMode()) {
    vertices = MergeMatchingVertices();
  } else {
    vertices = SelectVertices(filter);
    join_.Advance(4);
    MergeNearVertices(filter, vertices);
  }
  join_.Advance(4);
  // Simple places first: what is merged there decides the doubtful ones.
  const int stamp = cells_.TakeStamp();
  for (const bool onlySimple : {true, false}) {
    // Both rounds use the same stamp. A vertex that the first round has finished is not tried
    // again, while one that it skipped as not simple carries no mark and gets its turn in the
    // second.
    for (VyrHybNewVertex* vertex : vertices) PropagateMergeFromVertex(vertex, filter, stamp, onlySimple, false);
    join_.Advance(10);
  }
}

std::vector<std::vector<VyrHybNewVertex*>> JoinMerger::FindMatchingVertices() const {
  std::vector<std::vector<VyrHybNewVertex*>> groups;
  VyrHashTable<VyrHybNewVertex> known;  // a vertex belongs to the first group that names it
  // Runs in step with `known`: the vertex that Locate finds at n has its group at n - 1. Nothing
  // may be taken out of `known`, or the two would no longer match.
  std::vector<int> groupOf;
  const auto add = [&](VyrHybNewVertex* vertex, int group) {
    if (!known.Insert(vertex)) return;
    groupOf.push_back(group);
    groups[group].push_back(vertex);
  };
  // An end that no list of vertices has named opens a group of its own.
  const auto getGroup = [&](VyrHybNewVertex* vertex) {
    if (!known.Contains(vertex)) {
      groups.emplace_back();
      add(vertex, static_cast<int>(groups.size()) - 1);
    }
    return groupOf[known.Locate(vertex) - 1];
  };
  // Groups of vertices go first, so that ends of edges handled further down join a group that was
  // named outright instead of opening another.
  for (const VyrListPtrVyrCell& cells : join_.GetListOfListOfCellsToMatch()) {
    if (!cells.Size() || cells[1]->GetDimension() != 0) continue;
    groups.emplace_back();
    for (VyrCell* cell : cells) {
      VyrHybNewVertex* const vertex = cells_.GetHVtx(static_cast<VyrVertex*>(cell));
      if (vertex) add(vertex, static_cast<int>(groups.size()) - 1);
    }
  }
  // Of edges the ends belong together that lie near each other.
  for (const VyrListPtrVyrCell& cells : join_.GetListOfListOfCellsToMatch()) {
    if (!cells.Size() || cells[1]->GetDimension() != 1) continue;
    const VyrHybNewEdge* const first = cells_.GetHEdge(static_cast<VyrEdge*>(cells[1]));
    for (int i = 2; first && i <= cells.Size(); ++i) {
      const VyrHybNewEdge* const edge = cells_.GetHEdge(static_cast<VyrEdge*>(cells[i]));
      if (!edge) continue;
      VyrHybNewVertex* const ends[2] = {first->GetStartVertex(), first->GetEndVertex()};
      VyrHybNewVertex* others[2] = {edge->GetStartVertex(), edge->GetEndVertex()};
      const auto isNear = [&](int a, int b) { return ends[a]->CanMergeWith(others[b], join_.GetTolerance()); };
      // Turns an edge that runs the other way. If the first goes from A to B and this one from
      // near B to near A, its start is not near A but its end is, and the two are exchanged.
      if (!isNear(0, 0) && isNear(0, 1)) std::swap(others[0], others[1]);
      for (int end = 0; end < 2; ++end) {
        // An end that lies too far away is left alone, even though the edges were named as
        // matching.
        if (isNear(end, end)) add(others[end], getGroup(ends[end]));
      }
    }
  }
  return groups;
}

// Merges each group into one vertex without asking for the distance again, since the caller or
// FindMatchingVertices has decided that already. The returned list holds the absorbed vertices
// too.
std::vector<VyrHybNewVertex*> JoinMerger::MergeMatchingVertices() {
  std::vector<VyrHybNewVertex*> vertices;
  for (const std::vector<VyrHybNewVertex*>& group : FindMatchingVertices()) {
    vertices.insert(vertices.end(), group.begin(), group.end());
    VyrHybNewVertex* survivor = nullptr;
    for (VyrHybNewVertex* vertex : group) {
      if (vertex->IsRemoved() || vertex == survivor) continue;
      if (!survivor) {
        survivor = vertex;
        continue;
      }
      // The lowest tag survives. With tags 7, 4 and 9 the first survivor is 7, then 4 takes over
      // and absorbs 7, and at last it absorbs 9.
      if (vertex->GetTag() < survivor->GetTag()) std::swap(survivor, vertex);
      survivor->Absorb(vertex);
      merges_.SetHasMerged();
    }
    // Edges between such vertices may lie as far apart.
    if (survivor && !survivor->IsRemoved()) survivor->UpdateVertexGap();
  }
  return vertices;
}

// Each vertex takes in the partners after it in the list. After every merge the survivor also
// looks back, as its new place may bring earlier ones within reach that were out of it before. The
// grid is refilled on the way, so the search works with present places.
void JoinMerger::MergeNearVertices(VyrHybMergeFilters& filter, const std::vector<VyrHybNewVertex*>& vertices) {
  VertexGrid grid(vertices, filter.GetMergeTolerance());
  VyrHashTable<VyrHybNewVertex> touched;
  for (int i = 0; i < static_cast<int>(vertices.size()); ++i) {
    int current = i;  // where the vertex stands that took over the one at i
    const auto merge = [&](int with) {
      VyrHybNewVertex *survivor = vertices[current], *other = vertices[with];
      // The lower tag survives, whichever vertex began the search, and `current` follows it. If
      // position 2 with tag 12 meets position 5 with tag 8, the one at 5 goes on and `current`
      // becomes 5.
      if (other->GetTag() < survivor->GetTag()) std::swap(survivor, other), current = with;
      bool deletedEdges = false;
      // The mark has to pass on to whichever vertex survives, since an absorbed one is skipped at
      // the end. It starts with a merge that deleted edges and then stays with the chain.
      const bool wasTouched = touched.Contains(survivor) || touched.Contains(other);
      survivor->Absorb(other, &deletedEdges);
      merges_.SetHasMerged();
      if (deletedEdges || wasTouched) touched.Insert(survivor);
      if (!survivor->IsRemoved()) grid.Insert(current);
    };
    const auto findNext = [&](int from, int step) {
      // A merge may remove the survivor as well; -1 then ends both loops.
      return vertices[current]->IsRemoved() ? -1 : grid.FindNext(*vertices[current], from, step);
    };
    for (int j = findNext(i, 1); j >= 0; j = findNext(j, 1)) {
      merge(j);
      // The vertex has moved, perhaps towards earlier ones.
      for (int k = findNext(j, -1); k >= 0; k = findNext(k, -1)) merge(k);
    }
  }
  // Older levels leave the edges at such vertices as the merges made them.
  if (!join_.IsAtLevel(VyrKroVersionLevel_Join_SolveAllAutoMerging)) return;
  for (VyrHybNewVertex* vertex : touched) {
    if (!vertex->IsRemoved()) vertex->SolveAutoMerging(merges_.GetOrCreateMergeFilter(0, 0));
  }
}

bool JoinMerger::LeaveDoubtful(VyrHybPotentialMerge& merge) {
  constexpr double kPlain = 5;  // as many times as it is wide a plain merge is long
  if (merge.GetCommonLength() >= kPlain * merge.GetGap()) return false;
  merges_.RemoveMergeAttempt(merge.GetEdge(1), merge.GetEdge(2));
  return true;
}

// Tries the pairs of edges at a vertex and stops at the first success, because the edges around
// the vertex are then no longer those in the copied list. Null has two meanings: nothing merged,
// or cells were removed during the attempt. The caller tells them apart by GetHCellRemovedStatus.
VyrHybNewEdge* JoinMerger::MergeAround(VyrHybNewVertex* vertex, VyrHybMergeFilters& filter, bool onlyTangent,
                                       bool leavesDoubtful) {
  const VyrHybNewVertex::Edges edges = vertex->GetEdges();
  for (std::size_t i = 0; i < edges.size(); ++i) {
    for (std::size_t j = i + 1; j < edges.size(); ++j) {
      if (edges[i]->SharesFaceWith(edges[j])) continue;
      // For tangents of length 1, a product of 0.98 is an angle of about 11.5 degrees. Edges that
      // leave in opposite directions give a negative product and are skipped too.
      if (onlyTangent && edges[i]->GetTangentAt(vertex) * edges[j]->GetTangentAt(vertex) <= 0.98) continue;
      // Reset for each pair, so that the answer asked for below belongs to this attempt.
      cells_.SetHCellRemovedStatus(false);
      const auto merge = VyrHybPotentialMerge::Create(edges[j], -1, edges[i], -1, filter);
      if (!merge) continue;
      if (leavesDoubtful && LeaveDoubtful(*merge)) continue;
      if (VyrHybNewEdge* const merged = merge->Merge()) return merged;
      if (cells_.GetHCellRemovedStatus()) return nullptr;
    }
  }
  return nullptr;
}

void JoinMerger::PropagateMergeFromVertex(VyrHybNewVertex* vertex, VyrHybMergeFilters& filter, int stamp,
                                          bool onlySimple, bool leavesDoubtful) {
  // A stack of its own instead of recursion, so a long chain of edges does not deepen the calls. A
  // vertex may wait in it more than once, or be removed while it waits, which is why it is checked
  // when its turn comes.
  std::vector<VyrHybNewVertex*> waiting{vertex};
  while (!waiting.empty()) {
    VyrHybNewVertex* const current = waiting.back();
    waiting.pop_back();
    if (!current || current->IsRemoved() || current->IsVisited(stamp)) continue;
    const VyrHybNewVertex::TangentPairs pairs = current->GetTangentPairStatus();
    if (pairs == VyrHybNewVertex::kNoPairs || (onlySimple && pairs != VyrHybNewVertex::kOnePair)) continue;
    if (join_.IsDumpLongActive()) {
      VyrKroOutput::GetOut() << " Try to merge around HVertex = ";
      current->DumpTags(VyrKroOutput::GetOut());
      VyrKroOutput::GetOut() << "\n";
    }
    cells_.SetHCellRemovedStatus(false);
    VyrHybNewEdge* merged = MergeAround(current, filter, true, leavesDoubtful);
    // Edges at a wider angle are tried when the tangent ones neither merged nor removed anything.
    // After a removal the vertex is looked at from the start instead.
    if (!merged && !cells_.GetHCellRemovedStatus()) merged = MergeAround(current, filter, false, leavesDoubtful);
    if (merged) {
      // First on to the other end of the new edge, then back here.
      waiting.push_back(current);
      VyrHybNewVertex *const start = merged->GetStartVertex(), *const end = merged->GetEndVertex();
      if (start != current) waiting.push_back(start);
      if (end != current) waiting.push_back(end);
    } else if (cells_.GetHCellRemovedStatus()) {
      // Something around the vertex has gone without a merge, so the remaining edges deserve
      // another try.
      waiting.push_back(current);
    } else {
      // The mark is set here alone: a vertex is finished when neither attempt changes anything
      // around it.
      current->Visit(stamp);
    }
  }
}

void JoinMerger::Execute(VyrHybPotentialMerge& merge, VyrHybMergeFilters& filter) {
  // Merges further up the list may have used up the edges of this one. It is then set up anew from
  // what has become of them, and what results may be too short to trust.
  if (!merge.HasEdges() && (!merge.Renew(filter) || LeaveDoubtful(merge))) return;
  VyrHybNewEdge* const merged = merge.Merge();
  if (!merged) return;
  // What hardly runs along is left to the list of all merges, where safer ones come first.
  const int stamp = cells_.TakeStamp();
  VyrHybNewVertex *const start = merged->GetStartVertex(), *const end = merged->GetEndVertex();
  // Both ends share the stamp, so a vertex finished from the start is not tried again from the
  // end. The first call may remove `end`; the second then returns at once.
  PropagateMergeFromVertex(start, filter, stamp, false, true);
  PropagateMergeFromVertex(end, filter, stamp, false, true);
}

// ---- Edges

void JoinMerger::MergeEdges() {
  if (join_.IsDumpActive()) VyrKroOutput::GetOut() << "\nVyrHybNewAssembleShell::MergeEdges_NewAlgo\n";
  const short moreTest = join_.GetMergeInternalEdges() == 1 ? 0 : 1;
  constexpr int kProgress = 24;
  // Where the tolerance is no more than the resolution, one pass does. Otherwise the exact filter
  // goes first, so that edges which fit are paired before looser partners may claim them, and
  // attempts are forgotten in between so that refused pairs get a second chance. Progress adds up
  // to 24 either way.
  if (join_.GetTolerance() <= cells_.GetResolution())
    return MergeEdgesWithTol(merges_.GetOrCreateMergeFilter(1, moreTest), kProgress);
  MergeEdgesWithTol(merges_.GetOrCreateMergeFilter(0, moreTest), kProgress / 2);
  merges_.ForgetAttempts();
  MergeEdgesWithTol(merges_.GetOrCreateMergeFilter(1, moreTest), kProgress / 2);
}

// A further round in which more than two faces may meet at an edge. It looks for partners first
// and merges when solids have sunk into each other or an unsure edge has found one. True tells
// that the list of merges was carried out.
bool JoinMerger::MergeWalls(bool holdsSunk) {
  // Faces that fit exactly have been paired for good.
  const auto isUnsure = [this](const VyrHybNewEdge* edge) {
    return edge->GetFaceBorders().size() == 1 || edge->GetGap() > cells_.GetResolution();
  };
  const SunkSolids solids(cells_);
  const bool mayHaveSunk = holdsSunk && solids.Size() > 1 && join_.IsAtLevel(VyrKroVersionLevel_Assemble_SunkSolids);
  // Spares the search below when every remaining edge is sure and no sunk solids are to be
  // expected.
  if (!mayHaveSunk && std::ranges::none_of(cells_.GetEdges(), [&](const auto& edge) {
        return !edge->IsRemoved() && isUnsure(edge.get());
      })) {
    return false;
  }
  VyrHybMergeFilters& filter = merges_.GetOrCreateMergeFilter(1, join_.GetMergeInternalEdges() == 1 ? 0 : 1);
  // The filter is shared through merges_, so this permission has to be taken back before
  // returning, whether or not anything is merged.
  filter.SetNonManifoldAllowed(VyrHybMergeFilters::kEverywhere);
  merges_.ForgetAttempts();
  VyrHybPotentialMerge::List list;
  IdentifyPotentialMerges(filter, list, 0);
  if (mayHaveSunk && solids.HaveSunk(list)) merges_.SetNbSunkSolids(solids.Size());
  const bool areThere =
      merges_.GetNbSunkSolids() > 0 || std::ranges::any_of(list, [&](const auto& merge) {
        return merge->GetNbSharedEdges() > 0 && (isUnsure(merge->GetEdge(1)) || isUnsure(merge->GetEdge(2)));
      });
  if (areThere) {
    // The list moves on with its merges, which saves the first search in there.
    MergeEdgesWithTol(filter, 0, std::move(list));
  } else {
    // The search alone has left attempts behind, though none of them was carried out.
    merges_.ForgetAttempts();
  }
  filter.SetNonManifoldAllowed(join_.GetNonManifoldAllowed_InternalValue());
  return areThere;
}

// Repeats search, sorting and merging until a round adds no edge. With 100 edges at first and 6
// new ones from merging, the second round looks for partners of those 6; if it adds none, `known`
// is 106 like the size of the list, and the loop ends. A list that is handed in stands for the
// first search.
void JoinMerger::MergeEdgesWithTol(VyrHybMergeFilters& filter, int progress, VyrHybPotentialMerge::List list) {
  if (!join_.IsAtLevel(VyrKroVersionLevel_Assemble_OneShot)) return MergeEdgesOfFaces(filter, progress);
  static const int searchLevel =
      VyrGetFeatureLevel("Assemble_NewPotentialMergesPerf1", VyrKroVersionLevel_Assemble_NewPotentialMergesPerf1);
  // Merging makes new edges, which may find partners in their turn.
  for (std::size_t known = 0; known < cells_.GetEdges().size();) {
    if (!known && !list.empty()) {
      // They have been found already.
    } else if (!known && !join_.IsAtLevel(VyrKroVersionLevel_Join_EdgeMerging_Perfos)) {
      IdentifyMergesOfFaces(filter, list);
    } else if (known && !join_.IsAtLevel(searchLevel)) {
      IdentifyMergesOfNewEdges(filter, list, known);
    } else {
      IdentifyPotentialMerges(filter, list, known);
    }
    // Taken before the merges run: edges that they append must count as new in the next round.
    known = cells_.GetEdges().size();
    VyrHybPotentialMerge::Sort(list, join_.IsDumpActive());
    for (const auto& merge : list) Execute(*merge, filter);
    list.clear();
  }
  join_.Advance(progress);
}

// Two edges that run together have an end of one near the other. So the box of an edge is used to
// find vertices, and the edges at those vertices are its possible partners. With `known` at 0 all
// accepted edges are searched; otherwise a pair needs at least one edge made since.
void JoinMerger::IdentifyPotentialMerges(VyrHybMergeFilters& filter, VyrHybPotentialMerge::List& list,
                                         std::size_t known, VyrKroProgressBar* progress) {
  // Tags follow the places in the edge list and start at 1. With 100 known edges, tag 101 is the
  // first new one.
  const auto isNew = [known](const VyrHybNewEdge* edge) { return edge->GetTag() > static_cast<int>(known); };
  const int selection = cells_.TakeStamp(), ends = cells_.TakeStamp(), endsOfNew = cells_.TakeStamp();
  std::vector<VyrHybNewEdge*> selected;
  for (const auto& edge : cells_.GetEdges()) {
    if (!filter.AcceptsEdge(edge.get())) continue;
    edge->Visit(selection);
    selected.push_back(edge.get());
  }
  std::vector<VyrHybNewVertex*> vertices, atNewEdges;
  for (const VyrHybNewEdge* edge : selected) {
    for (VyrHybNewVertex* vertex : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      if (vertex->VisitFirst(ends)) vertices.push_back(vertex);
    }
  }
  for (const VyrHybNewEdge* edge : selected) {
    for (VyrHybNewVertex* vertex : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      if (known && isNew(edge) && vertex->VisitFirst(endsOfNew)) atNewEdges.push_back(vertex);
    }
  }
  VertexTree tree(std::move(vertices)), treeAtNewEdges(std::move(atNewEdges));
  // The cap keeps a single very wide vertex from widening every search. With a largest radius of
  // 0.5, a resolution of 0.001 and a tolerance of 0.1 the margin is 2 * 0.1 + 2 * 0.1 = 0.4.
  const double margin =
      2 * std::min(tree.GetLargestRadius(), 100 * cells_.GetResolution()) + 2 * filter.GetMergeTolerance();
  // Those with two ends there are found twice.
  const auto findPartners = [&](VyrHybNewEdge* edge, VertexTree& among, int pieces, const auto& use) {
    // The boxes of the pieces may overlap; the stamp lets a vertex count once per search.
    const int stamp = cells_.TakeStamp();
    for (const VyrMathBox& box : edge->GetSubBoxes(pieces)) {
      among.Find(box, margin, [&](VyrHybNewVertex* vertex) {
        if (!vertex->VisitFirst(stamp)) return;
        for (VyrHybNewEdge* partner : vertex->GetEdges()) {
          if (partner != edge && partner->IsVisited(selection) && !edge->SharesFaceWith(partner)) use(partner);
        }
      });
    }
  };
  const auto findAllPartners = [&](VyrHybNewEdge* edge, const auto& use) {
    findPartners(edge, tree, CountPieces(*edge, tree.GetBox(), tree.Size()), use);
  };
  std::vector<int> lastEdge(cells_.GetEdges().size() + 1);  // for which a partner was proposed
  const auto propose = [&](VyrHybNewEdge* edge, VyrHybNewEdge* partner) {
    // Drops a partner that comes up again for the same edge. When 7 is proposed for 3, place 7
    // holds 3, and the second time is noticed. This works as long as the proposals for one edge
    // follow each other.
    if (std::exchange(lastEdge[partner->GetTag()], edge->GetTag()) == edge->GetTag()) return;
    ProposeMerge(edge, partner, filter, list);
  };
  if (!known) {
    std::vector<VyrHybNewEdge*> partners;
    for (std::size_t i = 0; i < selected.size(); ++i) {
      partners.clear();
      findAllPartners(selected[i], [&](VyrHybNewEdge* partner) { partners.push_back(partner); });
      for (VyrHybNewEdge* partner : partners) propose(selected[i], partner);
      VyrKroProgressBar::SetProgress(progress, static_cast<int>(i) + 1, static_cast<int>(selected.size()));
    }
    return;
  }
  // A new edge is found from its own place, or from that of a long one that passes by.
  std::vector<std::pair<VyrHybNewEdge*, VyrHybNewEdge*>> pairs;
  for (VyrHybNewEdge* edge : selected) {
    if (isNew(edge)) findAllPartners(edge, [&](VyrHybNewEdge* partner) { pairs.emplace_back(edge, partner); });
    // The search runs from the other side here: a long old edge may pass by a short new one whose
    // own box reaches none of its ends. The new edge is put first in the pair in both cases.
    findPartners(edge, treeAtNewEdges, 1, [&](VyrHybNewEdge* partner) {
      if (isNew(partner)) pairs.emplace_back(partner, edge);
    });
  }
  // Brings the partners of one edge together, which `propose` needs to notice repeats. A stable
  // sort keeps them in the order in which they were found.
  std::ranges::stable_sort(pairs, {}, [](const auto& pair) { return pair.first->GetTag(); });
  for (const auto& [edge, partner] : pairs) propose(edge, partner);
}

// A long edge that runs askew or bends is looked at in pieces, so that its box does not catch half of the model.
int JoinMerger::CountPieces(VyrHybNewEdge& edge, const VyrMathBox& model, int nbVertices) const {
  constexpr double kPieces = 200, kThin = 0.05;
  const VyrMathBox* const box = edge.GetBoundingBox();
  // Among so few vertices a box that catches too many costs little.
  if (nbVertices <= 10 || !box) return 1;
  const VyrMathVector size = box->GetSize(), whole = model.GetSize();
  double extents[] = {size.GetX(), size.GetY(), size.GetZ()};
  const double all[] = {whole.GetX(), whole.GetY(), whole.GetZ()};
  double ratio = 0;
  for (int axis = 0; axis < 3; ++axis) {
    // A flat box has sides of zero, which must not be divided by. If all three are zero the ratio
    // stays 0 and one piece is returned.
    if (extents[axis] > 0) ratio = std::max(ratio, all[axis] / extents[axis]);
  }
  std::ranges::sort(extents);
  // One piece also does for an edge that is tiny beside the model, and for one that runs nearly
  // along an axis: its box is a thin rod already.
  if (ratio <= 0 || ratio >= kPieces || extents[1] < kThin * extents[2]) return 1;
  const double most = std::ceil(edge.GetMinRoughLength() / cells_.GetResolution());
  // In a model of 100 each way, a box of 50 by 10 by 20 has the ratio 100 / 10 = 10 and is cut
  // into 200 / 10 = 20 pieces. An edge 5 resolutions long gets 5 at most, as no piece is to be
  // shorter than the resolution.
  return static_cast<int>(std::clamp(std::min(std::ceil(kPieces / ratio), most), 1.0, kPieces));
}

void JoinMerger::ProposeMerge(VyrHybNewEdge* edge1, VyrHybNewEdge* edge2, VyrHybMergeFilters& filter,
                              VyrHybPotentialMerge::List& list) {
  if (auto merge = VyrHybPotentialMerge::Create(edge1, -1, edge2, -1, filter)) list.push_back(std::move(merge));
}

// ---- Short edges

void JoinMerger::CollapseShortEdges() {
  if (join_.IsDumpActive()) VyrKroOutput::GetOut() << "\nVyrHybNewAssembleShell::RemoveDegeneratedEdgesIfNecessary\n";
  const bool worksInGroups = join_.IsAtLevel(VyrKroVersionLevel_Join_NewCollapsing);
  Edges points, small;
  // Older levels absorb vertices inside this loop, which may change the edge list; an index stays
  // usable then.
  for (std::size_t i = 0; i < cells_.GetEdges().size(); ++i) {
    VyrHybNewEdge* const edge = cells_.GetEdges()[i].get();
    int degeneracy = edge->IsRemoved() ? 0 : edge->GetDegeneracy();
    // A rest that the merges left at a corner may be longer than the resolution and yet keep nothing apart.
    if (worksInGroups && degeneracy == 2 && !edge->IsInitialEdge() && edge->HasTouchingNeighbours()) degeneracy = 1;
    if (!degeneracy || (degeneracy == 2 && !edge->IsSmallEdgeToCollapse())) continue;
    if (worksInGroups) {
      (degeneracy == 1 ? points : small).Insert(edge);
    } else {
      // Older levels collapse at once. Both tables stay empty for them, so the grouped steps below
      // have nothing to do.
      edge->GetStartVertex()->Absorb(edge->GetEndVertex());
    }
  }
  // What has to stay must leave the table before the groups collapse. CloseHoles comes after them,
  // because it looks for edges that the groups have left standing.
  KeepThinWalls(small);
  KeepScrapsAttached(small);
  VyrHybNewEdge::DegenerateEdgeGroups(points);
  VyrHybNewEdge::DegenerateEdgeGroups(small);
  CloseHoles(small);
  if (cells_.LeavesProblemsToTheEnd()) MergeFreeTwins();
}

// Where a border touches itself, no edge was merged that would have brought its vertices together. Short edges between
// them may have done so since.
void JoinMerger::MergeFreeTwins() {
  VyrHybMergeFilters& filter = merges_.GetOrCreateMergeFilter(1, 0);
  const auto isFree = [](const VyrHybNewEdge* edge) {
    return !edge->IsRemoved() && !edge->IsClosed() && edge->GetFaceBorders().size() == 1 &&
           !edge->IsExcludedFromLocalJoin();
  };
  for (std::size_t i = 0; i < cells_.GetEdges().size(); ++i) {
    VyrHybNewEdge* const edge = cells_.GetEdges()[i].get();
    if (!isFree(edge)) continue;
    // A copy, as merging or absorbing changes the edges at the vertex while the loop runs.
    const VyrHybNewVertex::Edges around = edge->GetStartVertex()->GetEdges();
    for (VyrHybNewEdge* const twin : around) {
      // A twin is another free edge between the same two vertices, on a different face.
      if (twin == edge || !isFree(twin) || edge->GetNbCommonVertices(twin) != 2 || edge->SharesFaceWith(twin)) continue;
      VyrHybCommonPart part;
      const bool runTogether = VyrHybNewEdge::CreateMergeEcrv(filter, edge, -1, twin, -1, part, true) && part.IsWhole();
      // The edge is used up by the merge. If the merge fails, the next twin is tried.
      if (runTogether && edge->MergeWith(twin, part)) break;
      // So short that their curves lie beside each other, they keep nothing apart.
      if (!runTogether && edge->GetDegeneracy() && twin->GetDegeneracy() && !join_.GetKeepSmallEdgesMode()) {
        edge->GetStartVertex()->Absorb(edge->GetEndVertex());
        break;
      }
    }
  }
}

namespace {
// From the middle of its border; null where that has no curve on the face.
VyrMathVector GetWayInto(const VyrHybNewFaceBounding& border) {
  // The normal of the surface crossed with the direction of the border points across the border.
  // The sign chosen below turns it to the side on which the face lies.
  VyrCrvParam start, end, middle;
  const auto* const curve = VyrAs<VyrPCurve>(border.GetCurveAndLimits(nullptr, &start, &end));
  if (!curve) return {};
  middle.SetParam(0.5, start, end);
  short orientation = 1;
  VyrMathVector normal;
  if (!border.GetFace()->GetSurface(&orientation)->EvalNormal(curve->EvalSurParam(middle), normal)) return {};
  // Each reversal flips the sign and two cancel out: a surface turned to -1, side 1 and limits
  // that run backwards give -1 * 1 * -1 = 1.
  const int side = orientation * border.GetSide() * (start < end ? 1 : -1);
  // The * binds tighter than the ^, so the derivative is turned before the cross product; the
  // result is the same as turning the product.
  VyrMathVector way = normal ^ curve->EvalFirstDerivative(middle) * side;
  way.Normalize();
  return way;
}

// Beyond the edges before and after it on a face, two other faces run back to back.
bool KeepsSidesApart(const VyrHybNewFaceBounding& border) {
  const VyrHybNewFaceBounding* beyond[2];
  for (const int k : {0, 1}) {
    const VyrHybNewFaceBounding* const neighbour = border.FindNeighbourBorder(k + 1);
    // With any other number of faces there is no single face beyond the neighbour.
    if (!neighbour || neighbour->GetEdge()->GetFaceBorders().size() != 2) return false;
    const auto& both = neighbour->GetEdge()->GetFaceBorders();
    beyond[k] = both[both[0] == neighbour ? 1 : 0];
  }
  static const double kBackToBack = -std::cos(kRazorBladeAngle / VyrRadianToDegree);
  // From the two edges of a thin plate its sides lead off the same way, with a product near 1.
  // Faces that continue each other lead off in opposite ways, near -1, and do not count.
  return beyond[0]->GetFace() != beyond[1]->GetFace() && GetWayInto(*beyond[0]) * GetWayInto(*beyond[1]) > kBackToBack;
}

// It was there in all its faces, and no merge has left a rest of it.
bool IsWholeInputEdge(const VyrHybNewEdge& edge) {
  return std::ranges::all_of(edge.GetFaceBorders(), [](const VyrHybNewFaceBounding* border) {
    // An origin that merging has cut up has more than one image.
    return border->GetOrigin()->IsInitialEdge() && border->GetOrigin()->GetImages().size() == 1;
  });
}
}  // namespace

// A plate or a slit that is thinner than the tolerance, and fits, keeps its thickness: without the faces across it its
// sides would come to lie on each other.
void JoinMerger::KeepThinWalls(Edges& small) const {
  // Gathered first and taken out afterwards, so that the table does not change while the loop runs
  // over it.
  std::vector<VyrHybNewEdge*> kept;
  for (VyrHybNewEdge* const edge : small) {
    const auto& borders = edge->GetFaceBorders();
    const auto keepsSidesApart = [](const VyrHybNewFaceBounding* border) { return KeepsSidesApart(*border); };
    if (borders.size() == 2 && IsWholeInputEdge(*edge) && std::ranges::any_of(borders, keepsSidesApart)) {
      kept.push_back(edge);
    }
  }
  for (VyrHybNewEdge* const edge : kept) small.Remove(edge);
}

// Where all edges that a face shares with others would go and free ones of its own stay, it would be a shell by itself.
void JoinMerger::KeepScrapsAttached(Edges& small) const {
  const auto isShared = [](const VyrHybNewFaceBounding* border) {
    return border->GetEdge()->GetFaceBorders().size() > 1;
  };
  const auto stays = [&small](const VyrHybNewFaceBounding* border) { return !small.Contains(border->GetEdge()); };
  for (const auto& face : cells_.GetFaces()) {
    if (small.Size() == 0 || face->IsRemoved() || !face->IsDetached() || !face->IsTiny()) continue;
    const auto& borders = face->GetBorders();
    // One shared edge that stays is enough to hold the face.
    if (std::ranges::any_of(borders, [&](const auto* border) { return isShared(border) && stays(border); })) continue;
    // If none of its edges stays, the face goes as a whole and leaves no scrap.
    if (std::ranges::none_of(borders, stays)) continue;
    for (const VyrHybNewFaceBounding* border : borders) {
      // With one shared edge in the table and two free ones outside it, the shared one is kept.
      // The lambdas read the same table, so faces that come later already see this.
      if (isShared(border)) small.Remove(border->GetEdge());
    }
  }
}

// Edges at which faces have merged.
class JoinMerger::Joints {
public:
  explicit Joints(JoinMerger& merger) : cells_(merger.cells_), join_(merger.join_) {}
  // Other faces have merged all along the border of this one.
  bool RunAlong(const VyrHybNewFaceBounding& border) {
    // Gathered at the first question and not renewed, so edges that come later are missing here.
    // The faces at an edge are read anew each time.
    if (edges_.empty()) Collect();
    return std::ranges::all_of(border.GetInnerPlaces(), [&](const VyrMathPoint& place) {
      VyrMathBox box;
      box.AddInside(place);
      return std::ranges::any_of(tree_.Find(box, join_.GetTolerance()), [&](int i) {
        const auto& uses = edges_[i]->GetFaceBorders();
        const auto isOther = [&](const VyrHybNewFaceBounding* use) { return use->GetFace() != border.GetFace(); };
        // Two borders of other faces have to meet at the edge; the face in question does not count
        // itself. A near box alone is not enough either: one of the borders must really pass the
        // place.
        return std::ranges::count_if(uses, isOther) > 1 &&
               std::ranges::any_of(uses, [&](VyrHybNewFaceBounding* use) { return use->Passes(place, &join_); });
      });
    });
  }

private:
  void Collect() {
    std::vector<VyrMathBox> boxes;
    for (const auto& edge : cells_.GetEdges()) {
      // An edge without a box is left out of both lists, as the tree answers with positions that
      // must fit edges_.
      if (edge->IsRemoved() || edge->GetFaceBorders().size() < 2 || !edge->GetBoundingBox()) continue;
      edges_.push_back(edge.get());
      boxes.push_back(*edge->GetBoundingBox());
    }
    tree_ = VyrBoxTree(boxes);
  }

  JoinCells& cells_;
  VyrExtHybAssemble& join_;
  std::vector<VyrHybNewEdge*> edges_;
  VyrBoxTree tree_;
};

// Narrower than the tolerance, a face may be passed by: its neighbours have merged with each other, and it hangs on
// them by itself. Where nothing has merged beside it, it is a tongue, and stays.
void JoinMerger::RemovePassedFaces() {
  Joints joints(*this);
  if (join_.GetVolumeCreationMode() == 1) RemovePassedStrips(joints);
  const auto isFree = [](const VyrHybNewFaceBounding* border) {
    return border->GetEdge()->GetFaceBorders().size() == 1;
  };
  // An edge with exactly two faces still holds this face to one neighbour. With three or more, the
  // others have met without it.
  const auto isPassed = [&](const VyrHybNewFaceBounding* border) {
    return isFree(border) || border->GetEdge()->GetFaceBorders().size() > 2;
  };
  std::vector<VyrHybNewFace*> passed;
  for (const auto& face : cells_.GetFaces()) {
    if (face->IsRemoved() || !face->IsDetached() || std::ranges::none_of(face->GetBorders(), isFree)) continue;
    // The ends of a strip hold no solid together.
    std::vector<VyrHybNewFaceBounding*> sides;
    if (join_.GetVolumeCreationMode() == 1) sides = face->GetSidesOfStrip();
    // Outside volume mode, or where the face is no strip, its whole border is tested.
    if (sides.empty()) sides = face->GetBorders();
    if (!std::ranges::all_of(sides, isPassed)) continue;
    const bool hangsOnOthers = !std::ranges::all_of(face->GetBorders(), isFree);
    // A face that is free all around counts when it has lost borders; otherwise it is a separate
    // face that was never passed.
    if ((!hangsOnOthers && !face->HasLostBorders()) || !face->IsNarrow()) continue;
    const auto isAtJoint = [&](const VyrHybNewFaceBounding* border) { return joints.RunAlong(*border); };
    if (std::ranges::any_of(sides, isAtJoint)) passed.push_back(face.get());
  }
  // Removed after the search: taking one out lowers the number of faces at its edges from three to
  // two, say, and the next face there would no longer seem passed.
  for (VyrHybNewFace* const face : passed) face->Remove(1);
  // Edges of the removed faces now have fewer faces, so the short ones are judged again.
  if (!passed.empty()) CollapseShortEdges();
}

// The same of a strip at the side of a wider face: its borders are free, and run together from end to end.
void JoinMerger::RemovePassedStrips(Joints& joints) {
  VyrHybMergeFilters& filter = merges_.GetOrCreateMergeFilter(1, 0);
  const auto isFree = [](const VyrHybNewEdge* edge) {
    return !edge->IsRemoved() && edge->GetFaceBorders().size() == 1;
  };
  for (std::size_t i = 0; i < cells_.GetEdges().size(); ++i) {
    VyrHybNewEdge* const edge = cells_.GetEdges()[i].get();
    if (!isFree(edge) || edge->IsClosed() || edge->GetDegeneracy()) continue;
    VyrHybNewFaceBounding* const side = edge->GetFaceBorders()[0];
    for (const int end : {1, 2}) {
      VyrHybNewFaceBounding* const back = side->FindNeighbourBorder(end);
      // The neighbour must share both vertices, so that the two borders enclose the strip from tip
      // to tip.
      if (!back || !isFree(back->GetEdge()) || edge->GetNbCommonVertices(back->GetEdge()) != 2) continue;
      VyrHybCommonPart part;
      // A face with just these two borders would have none left, and a seam belongs to the shape
      // of its surface. For the rest, the two must run together over their whole length.
      if (side->GetFace()->GetNbBorders() == 2 || side->GetFace()->IsSeam(*side, *back) ||
          !VyrHybNewEdge::CreateMergeEcrv(filter, edge, 1, back->GetEdge(), 1, part, false) || !part.IsWhole()) {
        continue;
      }
      if (!joints.RunAlong(*side) && !joints.RunAlong(*back)) continue;
      // Both go together; with only one of them detached the loop would stay open. The edge is
      // done then, so the other end is not tried.
      side->Detach();
      back->Detach();
      break;
    }
  }
}

// A group that is too wide for one vertex keeps some of its edges. A few of them may still bound a hole smaller than
// the tolerance.
void JoinMerger::CloseHoles(const Edges& small) {
  constexpr int kMostSides = 4;
  const auto isFree = [&small](VyrHybNewEdge* edge) {
    return !edge->IsRemoved() && !edge->IsClosed() && edge->GetFaceBorders().size() == 1 && small.Contains(edge);
  };
  // Around a hole there are several faces, around a scrap there is one.
  const std::function<bool(VyrHybNewEdge*, const VyrHybNewVertex*, VyrHybNewEdge*, int, bool)> leadsBack =
      [&](VyrHybNewEdge* edge, const VyrHybNewVertex* at, VyrHybNewEdge* last, int sides, bool hasMetOthers) {
        return std::ranges::any_of(at->GetEdges(), [&](VyrHybNewEdge* next) {
          if (next == edge || next == last || !isFree(next)) return false;
          const VyrHybNewVertex* const end = next->GetOtherVertex(at);
          const bool meetsOthers = hasMetOthers || !next->SharesFaceWith(edge);
          if (end == edge->GetStartVertex()) return meetsOthers;
          return sides < kMostSides && end != edge->GetEndVertex() &&
                 leadsBack(edge, end, next, sides + 1, meetsOthers);
        });
      };
  // Each edge that goes brings vertices together, which may close another hole.
  for (bool hasChanged = true; hasChanged;) {
    hasChanged = false;
    for (VyrHybNewEdge* edge : small) {
      // Starts at 2, since the edge itself is the first side.
      if (!isFree(edge) || !leadsBack(edge, edge->GetEndVertex(), edge, 2, false)) continue;
      // An edge whose ends are one vertex is closed or removed, so isFree turns it down from now
      // on and the repetition comes to an end.
      edge->GetStartVertex()->Absorb(edge->GetEndVertex());
      hasChanged = true;
    }
  }
}

// Works with the resolution instead of the tolerance of the join. Points and small border edges
// collapse first, so that the edges beside them follow each other directly when consecutive ones
// are merged.
void JoinMerger::CleanBorders() {
  VyrHybBorderMergeFilter filter(cells_.GetResolution(), cells_.GetResolution(), cells_.GetResolution(), 1);
  Edges points, small;
  for (const auto& edge : cells_.GetEdges()) {
    if (edge->IsRemoved()) continue;
    if (edge->GetDegeneracy() == 1) points.Insert(edge.get());
    if (edge->IsSmallAtBorder(cells_.GetResolution())) small.Insert(edge.get());
  }
  VyrHybNewEdge::DegenerateEdgeGroups(points);
  VyrHybNewEdge::DegenerateEdgeGroups(small);
  // `from` moves up to the end of the list in each round. Merging appends new edges, which alone
  // make up the next round; when none are added, the loop ends.
  for (std::size_t from = 0; from < cells_.GetEdges().size();) {
    Edges fresh;
    for (; from < cells_.GetEdges().size(); ++from) {
      if (!cells_.GetEdges()[from]->IsRemoved()) fresh.Insert(cells_.GetEdges()[from].get());
    }
    VyrHybNewEdge::MergeConsecutiveEdgesInLoops(filter, fresh);
  }
}

// Merges within the loops of faces: vertices first, then short edges collapse and consecutive
// edges become one, in turns until no new edge is left to look at.
void JoinMerger::Regularize() {
  VyrHybMergeFilters& filter = merges_.GetOrCreateMergeFilter(1, 0);
  MergeVertices(filter);
  // Each edge is looked at once; collapsing and merging make new ones. Older models looked at all again.
  const bool looksOnce = join_.IsAtLevel(VyrKroVersionLevel_Regularize_MoreThoroughAndStable);
  // Two places in the same growing list. With 50 edges both move to 50; if merging then adds 3,
  // the next round handles just those, first for collapsing and then for merging.
  std::size_t collapsed = 0, merged = 0;
  while (collapsed < cells_.GetEdges().size() || (looksOnce && merged < cells_.GetEdges().size())) {
    const bool isFirst = collapsed == 0;
    Edges small, fresh;
    for (; collapsed < cells_.GetEdges().size(); ++collapsed) {
      VyrHybNewEdge* const edge = cells_.GetEdges()[collapsed].get();
      if (!edge->IsRemoved() && edge->GetDegeneracy()) small.Insert(edge);
    }
    const bool hasChanged = VyrHybNewEdge::DegenerateEdgeGroups(small);
    // Older levels start merging from the beginning in the first round and after a collapse, and
    // otherwise skip it by moving straight to the end.
    if (!looksOnce) merged = isFirst || hasChanged ? 0 : cells_.GetEdges().size();
    for (; merged < cells_.GetEdges().size(); ++merged) {
      if (!cells_.GetEdges()[merged]->IsRemoved()) fresh.Insert(cells_.GetEdges()[merged].get());
    }
    VyrHybNewEdge::MergeConsecutiveEdgesInLoops(filter, fresh);
  }
}
