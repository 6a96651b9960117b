/*
 * Joins bodies by making one of the cells that lie within a tolerance of each other. Work copies
 * the inputs into one scratch body, on which Joiner merges vertices, cuts edges at vertices lying
 * on them, merges edges with the same ends and removes faces that have collapsed. New domains are
 * then built from the cells that are left and turned to the sense of the inputs, and shells may be
 * made into a solid. For tolerances beyond the resolution, OwnNeighbours remembers how the inputs
 * hung together, so that small facets survive the join.
 */
#include "VyrPolyJoinOper.h"

#include <queue>

#include "VyrAssocTable.h"
#include "VyrBody.h"
#include "VyrBoxTree.h"
#include "VyrCellGroups.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrMathSegment.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrSubstitution.h"
#include "VyrTopLumpFromShells.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrTopologicalOperator.h"
#include "VyrUnitedSets.h"
#include "VyrVertex.h"

namespace {
// Which vertices and edges of the inputs are near each other because one sheet or wire goes on from one to the other.
// Facets may be smaller than the tolerance of a join: these must not become one.
class OwnNeighbours {
public:
  // Has to see the body before anything is merged, as sheets, borders and lengths are those of the
  // inputs. With a tolerance of 0.1, ways along the edges count up to 0.3.
  OwnNeighbours(const VyrBody& body, double tolerance) : reach_(kDetour * tolerance) {
    VyrListPtrVyrCell edges;
    body.GetAllCells(edges, 1);
    const VyrCellGroups sheets(edges);
    for (int i = 0; i < sheets.Size(); ++i) {
      // A sheet is named by the tag of one of its vertices. A vertex without edges goes by its own
      // tag, so both kinds of number come from the same range.
      const unsigned sheet = static_cast<const VyrEdge*>(edges[sheets[i].front()])->GetStartVertex()->GetTag();
      for (const int edge : sheets[i]) Add(static_cast<const VyrEdge&>(*edges[edge]), body, sheet);
    }
  }

  // The first vertex takes the second one in.
  void Merge(const VyrVertex& kept, const VyrVertex& merged) {
    std::vector<unsigned>& others = merged_[kept.GetTag()];
    others.push_back(merged.GetTag());
    // What the merged vertex had taken in before comes along, which keeps the lists flat: if 9
    // holds 4 and 7 takes in 9, then 7 holds 9 and 4. The two vertices must differ.
    if (const auto taken = merged_.find(merged.GetTag()); taken != merged_.end()) {
      others.insert(others.end(), taken->second.begin(), taken->second.end());
    }
  }
  bool AreLinked(const VyrVertex& a, const VyrVertex& b) const {
    // After merges a vertex stands for several input vertices, and one linked pair among them is
    // enough.
    return AnyOf(a, [&](unsigned from) { return AnyOf(b, [&](unsigned to) { return AreLinked(from, to); }); });
  }
  bool AreLinked(const VyrVertex& vertex, const VyrEdge& edge) const {
    const auto ends = ends_.find(edge.GetTag());
    // Only edges of the inputs are known here; those made later by cuts count as not linked.
    if (ends == ends_.end()) return false;
    const auto& [start, end, isBorder] = ends->second;
    return AnyOf(vertex, [&](unsigned from) {
      // An edge inside a sheet has no gap beside it, so any vertex of that sheet counts as its
      // neighbour. For a border edge the way to one of its ends decides.
      if (!isBorder && GetSheet(from) == GetSheet(start)) return true;
      return AreLinked(from, start) || AreLinked(from, end);
    });
  }

  // Cells of one sheet have one number.
  unsigned GetSheet(const VyrVertex& vertex) const { return GetSheet(vertex.GetTag()); }
  unsigned GetSheet(const VyrEdge& edge) const {
    const auto ends = ends_.find(edge.GetTag());
    return ends == ends_.end() ? 0 : GetSheet(ends->second.start);
  }

private:
  static constexpr double kDetour = 3;  // times the tolerance: a way round a gap is longer
  struct Ends {
    unsigned start, end;
    bool isBorder;
  };

  void Add(const VyrEdge& edge, const VyrBody& body, unsigned sheet) {
    const VyrVertex &a = *edge.GetStartVertex(), &b = *edge.GetEndVertex();
    const double length = a.GetMathPoint().DistanceTo(b.GetMathPoint());
    // The edges of wires bound no face, so they count as border too.
    const bool isBorder = edge.GetNbBoundedCells(&body) < 2;
    ends_[edge.GetTag()] = {a.GetTag(), b.GetTag(), isBorder};
    ways_[a.GetTag()].push_back({b.GetTag(), length});
    ways_[b.GetTag()].push_back({a.GetTag(), length});
    for (const unsigned end : {a.GetTag(), b.GetTag()}) {
      // One border edge is enough to put a vertex on the border.
      if (isBorder) onBorder_.insert(end);
      sheets_[end] = sheet;
    }
  }

  // One of its vertices stands for it.
  unsigned GetSheet(unsigned vertex) const {
    const auto known = sheets_.find(vertex);
    return known == sheets_.end() ? vertex : known->second;
  }

  template <class Test>
  bool AnyOf(const VyrVertex& vertex, Test test) const {
    // One lookup will do, because Merge keeps the lists flat.
    const auto others = merged_.find(vertex.GetTag());
    return test(vertex.GetTag()) || (others != merged_.end() && std::ranges::any_of(others->second, test));
  }

  bool AreLinked(unsigned from, unsigned to) const {
    if (GetSheet(from) != GetSheet(to)) return false;
    // A vertex inside a sheet has nothing to be joined to on that sheet. Two on the border are
    // linked only if the way along the edges is within reach_. With tolerance 0.1, vertices 0.08
    // apart with edges of 0.1 and 0.12 between them are linked and stay two; with a way of 0.5
    // they face each other over a seam and may become one.
    if (!onBorder_.contains(from) || !onBorder_.contains(to)) return true;
    // The shortest way, the nearest vertices first.
    using Place = std::pair<double, unsigned>;
    std::unordered_map<unsigned, double> reached{{from, 0}};
    std::priority_queue<Place, std::vector<Place>, std::greater<>> open;
    open.push({0, from});
    while (!open.empty()) {
      const auto [way, at] = open.top();
      open.pop();
      if (at == to) return true;
      // A vertex is queued again whenever a shorter way to it turns up; the older, longer entries
      // are skipped here.
      if (way > reached[at]) continue;
      for (const auto& [next, length] : ways_.at(at)) {
        const double farther = way + length;
        const auto known = reached.find(next);
        // Leaving out ways beyond reach_ keeps the search to a small surrounding, however large
        // the sheet is.
        if (farther > reach_ || (known != reached.end() && known->second <= farther)) continue;
        reached[next] = farther;
        open.push({farther, next});
      }
    }
    return false;
  }

  double reach_;
  // All by the tags of the inputs' cells.
  std::unordered_map<unsigned, std::vector<std::pair<unsigned, double>>> ways_;
  std::unordered_map<unsigned, Ends> ends_;
  std::unordered_map<unsigned, unsigned> sheets_;
  std::unordered_map<unsigned, std::vector<unsigned>> merged_;
  std::unordered_set<unsigned> onBorder_;
};

// Joins the cells of one body that stand apart by the tolerance at most.
class Joiner {
public:
  Joiner(VyrBody* body, VyrTopData& data, double tolerance)
      : body_(body), tolerance_(tolerance), op_(body->GetFactory(), &data, body), journal_(data.GetJournal()) {
    // Taken here, before Run changes the body. Up to the resolution it is not needed, since cells
    // that near are one in any case.
    if (tolerance > body->GetFactory()->GetResolution()) neighbours_.emplace(*body, tolerance);
  }

  void Run() {
    // The order matters. Edges are recognised as the same by their end vertices, so vertices are
    // merged first; cutting gives partly overlapping edges common ends, so edges are merged once
    // more after it; and faces collapse only through these merges.
    MergeVertices();
    if (neighbours_) MergeEdges();  // what has found its partner is not cut at places that are merely near
    CutEdges();
    MergeEdges();
    RemoveCollapsedFaces();
  }

private:
  template <class T>
  VyrListPtr<T> GetCells(int dimension) const {
    // The list is made at the call, so callers can merge and remove cells while they walk it. The
    // casts are not checked: T has to fit the dimension.
    VyrListPtrVyrCell cells;
    body_->GetAllCells(cells, dimension);
    VyrListPtr<T> typed;
    for (VyrCell* cell : cells) typed.Append(static_cast<T*>(cell));
    return typed;
  }

  bool AreOne(const VyrMathPoint& a, const VyrMathPoint& b) const { return !body_->GetFactory()->AreDistinct(a, b); }

  using Pair = std::tuple<double, int, int>;  // a distance, and two vertices

  // Beyond the resolution a vertex only meets the nearest one of another sheet: those behind a seam are no partners.
  void DropFartherPairs(const VyrListPtrVyrVertex& vertices, std::vector<Pair>& pairs) const {
    const double resolution = body_->GetFactory()->GetResolution();
    // Holds the first distance seen for each vertex and sheet, which is the least only because the
    // pairs come in sorted. With a resolution of 0.001 and distances of 0.04, 0.0405 and 0.09 to
    // one sheet, the first two pass and the third is dropped.
    std::map<std::pair<int, unsigned>, double> nearest;  // to a vertex, on a sheet
    const auto isNearest = [&](int vertex, int other, double distance) {
      const unsigned sheet = neighbours_->GetSheet(*vertices[other + 1]);
      return distance <= nearest.try_emplace({vertex, sheet}, distance).first->second + resolution;
    };
    std::vector<Pair> kept;
    for (const auto& [distance, a, b] : pairs) {
      // Linked pairs are left out before they can count as nearest; otherwise they would push out
      // the true partner across the gap.
      if (distance > resolution && neighbours_->AreLinked(*vertices[a + 1], *vertices[b + 1])) continue;
      // Both are worked out before they are combined, because each call also records the nearest
      // distance for its vertex. A short cut would lose the second record.
      const bool isForA = isNearest(a, b, distance), isForB = isNearest(b, a, distance);
      if (isForA && isForB) kept.emplace_back(distance, a, b);
    }
    pairs = std::move(kept);
  }

  // Those nearest to each other first, and of two the one that comes first stays.
  void MergeVertices() {
    const VyrListPtrVyrVertex vertices = GetCells<VyrVertex>(0);
    std::vector<VyrMathBox> places;
    for (const VyrVertex* vertex : vertices) places.emplace_back(vertex->GetMathPoint(), vertex->GetMathPoint());
    const VyrBoxTree tree(places);
    std::vector<Pair> pairs;
    for (int b = 0; b < vertices.Size(); ++b) {
      for (const int a : tree.Find(places[b], tolerance_)) {
        // Each pair is taken once, with the lower index first. Breaking off relies on Find giving
        // its indices in rising order.
        if (a >= b) break;
        const double distance = vertices[a + 1]->GetMathPoint().DistanceTo(vertices[b + 1]->GetMathPoint());
        if (distance <= tolerance_) pairs.emplace_back(distance, a, b);
      }
    }
    // By distance, then by index. The merging below and DropFartherPairs both depend on this
    // order.
    std::ranges::sort(pairs);
    if (neighbours_) DropFartherPairs(vertices, pairs);
    VyrUnitedSets merged(vertices.Size());  // told by those that stay
    for (const auto& [distance, a, b] : pairs) {
      // The vertices may have been merged already, so those that stand for them now are compared.
      // After 5 has gone into 3, the pair 2 and 5 becomes 2 and 3, and 2 stays.
      const auto [first, second] = std::minmax({merged.Find(a), merged.Find(b)});
      VyrVertex *const kept = vertices[first + 1], *const other = vertices[second + 1];
      // Measured anew, so that a chain of near vertices does not creep beyond the tolerance. With
      // 0.1 and vertices at 0, 0.07 and 0.15, the second goes into the first, and the third, now
      // 0.15 away, stays.
      if (first == second || kept->GetMathPoint().DistanceTo(other->GetMathPoint()) > tolerance_) continue;
      // Within the resolution even linked vertices become one; beyond it they stay apart.
      if (!AreOne(kept->GetMathPoint(), other->GetMathPoint()) && neighbours_ &&
          neighbours_->AreLinked(*kept, *other)) {
        continue;
      }
      // Comes before the merge, while the tag of the other vertex can still be read.
      if (neighbours_) neighbours_->Merge(*kept, *other);
      op_.MergeVertices(kept, other);
      merged.Unite(first, second);
    }
    for (VyrEdge* edge : GetCells<VyrEdge>(1)) {
      // An edge whose two ends have become one vertex has no length left.
      if (edge->GetStartVertex() == edge->GetEndVertex()) op_.DestroyEdge(edge);
    }
  }

  // At the vertices that lie on them.
  void CutEdges() {
    const VyrListPtrVyrEdge edges = GetCells<VyrEdge>(1);
    const VyrListPtrVyrVertex vertices = GetCells<VyrVertex>(0);
    std::vector<VyrMathBox> edgeBoxes, vertexBoxes;
    for (const VyrEdge* edge : edges) {
      edgeBoxes.emplace_back(edge->GetStartVertex()->GetMathPoint(), edge->GetEndVertex()->GetMathPoint());
    }
    for (const VyrVertex* vertex : vertices) vertexBoxes.emplace_back(vertex->GetMathPoint(), vertex->GetMathPoint());
    const double resolution = body_->GetFactory()->GetResolution();
    // For each edge its vertices, sorted by their place from start to end; a multimap, as two may
    // share a place.
    std::vector<std::multimap<double, VyrVertex*>> stops(edges.Size());
    std::map<std::pair<int, unsigned>, std::pair<int, Stop>> nearest;  // of each vertex on each sheet
    for (const auto& [edge, vertex] : VyrBoxTree(edgeBoxes).FindPairs(VyrBoxTree(vertexBoxes), tolerance_)) {
      const std::optional<Stop> stop = FindStop(*edges[edge + 1], *vertices[vertex + 1]);
      if (!stop) continue;
      // Within the resolution a vertex cuts each edge it lies on. Beyond it, only the nearest edge
      // of each sheet is cut, and that is settled after all pairs have been seen.
      if (!neighbours_ || stop->distance <= resolution) stops[edge].emplace(stop->ratio, vertices[vertex + 1]);
      if (!neighbours_) continue;
      const auto [known, isNew] =
          nearest.try_emplace({vertex, neighbours_->GetSheet(*edges[edge + 1])}, std::pair(edge, *stop));
      if (!isNew && stop->distance < known->second.second.distance) known->second = {edge, *stop};
    }
    for (const auto& [place, found] : nearest) {
      // At an end another vertex has its partner; places within the resolution are known.
      if (IsAtEnd(found.second) || found.second.distance <= resolution) continue;
      stops[found.first].emplace(found.second.ratio, vertices[place.first + 1]);
    }
    for (int i = 0; i < edges.Size(); ++i) {
      // Cutting waits until all stops are known, because the boxes and ratios belong to the uncut
      // edges.
      if (!stops[i].empty()) VyrSubstitution(body_, journal_).SplitEdge(edges[i + 1], stops[i]);
    }
  }

  struct Stop {
    double ratio, distance;
  };
  static bool IsAtEnd(const Stop& stop) { return stop.ratio <= 0 || stop.ratio >= 1; }

  std::optional<Stop> FindStop(const VyrEdge& edge, const VyrVertex& vertex) const {
    if (&vertex == edge.GetStartVertex() || &vertex == edge.GetEndVertex()) return {};
    VyrMathPoint nearest;
    double ratio;
    const double distance = DistanceMinToSegment(vertex.GetMathPoint(), edge.GetStartVertex()->GetMathPoint(),
                                                 edge.GetEndVertex()->GetMathPoint(), nearest, ratio);
    const Stop stop{ratio, distance};
    const bool isSure = !neighbours_ || AreOne(nearest, vertex.GetMathPoint());
    // Beyond the resolution a stop at an end is still returned. CutEdges needs it to see that the
    // nearest place on that sheet is an end; without it a farther edge would be cut instead.
    if (distance > tolerance_ || (isSure && IsAtEnd(stop))) return {};
    // A gap can only lie between borders, so an inner edge or vertex is left alone unless it
    // really touches.
    if (!isSure && (!IsOpen(edge) || !IsOpen(vertex))) return {};
    // A vertex that went over the gap may have drawn an edge close to others of its sheet.
    if (neighbours_ && neighbours_->AreLinked(vertex, edge)) return {};
    return stop;
  }

  // Counted in the body as it stands now, so an edge already joined to its partner is no longer
  // open. OwnNeighbours keeps the state before the join.
  bool IsOpen(const VyrEdge& edge) const { return edge.GetNbBoundedCells(body_) < 2; }
  bool IsOpen(const VyrVertex& vertex) const {
    VyrListPtrVyrCell edges;
    vertex.GetBoundedCells(body_, edges);
    return std::ranges::any_of(edges, [&](const VyrCell* edge) { return IsOpen(*static_cast<const VyrEdge*>(edge)); });
  }

  // Edges are straight: those between the same vertices run together.
  void MergeEdges() {
    std::map<std::pair<unsigned, unsigned>, VyrEdge*> kept;
    for (VyrEdge* edge : GetCells<VyrEdge>(1)) {
      // The smaller tag goes first, so that edges from 4 to 9 and from 9 to 4 meet under one key.
      VyrEdge*& first = kept[std::minmax(edge->GetStartVertex()->GetTag(), edge->GetEndVertex()->GetTag())];
      if (!first) {
        first = edge;
        continue;
      }
      const int reversed = first->GetStartVertex() != edge->GetStartVertex();
      // First they get one curve, then they become one.
      if (first->GetCurve() != edge->GetCurve()) op_.MergeEdges(first, edge, reversed);
      op_.MergeEdges(first, edge, reversed);
    }
  }

  // Their border runs back along itself.
  void RemoveCollapsedFaces() {
    for (VyrFace* face : GetCells<VyrFace>(2)) {
      VyrListPtrVyrCell edges;
      face->GetAllCells(edges, 1);
      const auto bounds = [&](const VyrCell* edge) {
        return std::abs(static_cast<const VyrEdge*>(edge)->GetSideInFace(face)) == 1;
      };
      // One edge with side 1 or -1 is enough to keep the face.
      if (std::ranges::any_of(edges, bounds)) continue;
      VyrListPtrVyrDomain shells;
      // The holders are copied first, since taking the face out of a shell changes the very list
      // that is walked.
      for (const VyrUse& use : face->GetHolders()) shells.Append(static_cast<VyrDomain*>(use.holder));
      for (VyrDomain* const shell : shells) shell->RemoveCell(face);
      op_.RemoveCell(face);
    }
  }

  VyrBody* body_;
  double tolerance_;
  VyrTopologicalOperator op_;
  VyrKroJournalList* journal_;
  std::optional<OwnNeighbours> neighbours_;  // only for tolerances beyond the resolution
};

// The cells of all domains, each with its sense where it stands first.
void GetOrientedCells(const VyrBody& body, VyrCellHashTable& cells, std::vector<short>& senses) {
  VyrListPtrVyrDomain domains;
  body.GetAllDomains(domains, 1, 2);
  for (const VyrDomain* domain : domains) {
    for (int i = 1; i <= domain->GetNbCells(); ++i) {
      short sense = 1;
      // A sense is added only for a cell that is new to the table. The cell at position p, counted
      // from 1, thus has its sense at p - 1.
      if (cells.Insert(domain->GetCell(i, &sense))) senses.push_back(sense);
    }
  }
}

// The earliest input cell keeps its sense.
void TurnLikeInput(VyrDomain* domain, const VyrCellHashTable& cells, const std::vector<short>& senses) {
  int first = cells.Size() + 1;
  short turn = 1;
  for (int i = 1; i <= domain->GetNbCells(); ++i) {
    short sense = 1;
    const int position = cells.Locate(domain->GetCell(i, &sense));
    // Compares the sense in the new domain with the one in the input. If the earliest cell has 1
    // here and had -1 there, turn is -1 and the whole domain is reversed.
    if (position < first) first = position, turn = sense * senses[position - 1];
  }
  if (turn == -1) domain->Reverse();
}
}  // namespace

VyrPolyJoinOper::VyrPolyJoinOper(VyrGeoFactory* factory, VyrTopData* data, const VyrListPtrVyrBody& bodies,
                                 int dimension)
    : VyrPolyTopOper(factory, data, bodies), dimension_(dimension) {}

VyrBody* VyrPolyJoinOper::Work(const VyrListPtrVyrBody& inputs, VyrTopData& data) {
  // The join changes cells in place, so it works on copies and leaves the inputs as they are.
  VyrBody* const copies = GetFactory()->CreateBody();
  for (VyrBody* input : inputs) {
    const std::unique_ptr<VyrSmartBodyDuplicator> duplicator(copies->CreateSmartDuplicator(input, &data));
    duplicator->SetFullDuplication(1);
    duplicator->Run();
  }
  Joiner(copies, data, tolerance_).Run();

  VyrCellHashTable cells;
  std::vector<short> senses;
  // Read after the join, so that only cells that are left go on, but before the new domains are
  // built, whose senses are then compared with these.
  GetOrientedCells(*copies, cells, senses);
  VyrBody* result = GetFactory()->CreateBody();
  VyrListPtrVyrDomain made;
  VyrListPtrVyrCell given;
  for (VyrCell* cell : cells) given.Append(cell);
  const std::unique_ptr<VyrTopToolsCreateDomains> builder(VyrCreateTopCreateDomains(result, given, {}, made, &data));
  builder->Run();
  for (VyrDomain* domain : made) TurnLikeInput(domain, cells, senses);
  // Only now, as the table still points to cells of the copies while the domains are turned.
  GetFactory()->Remove(copies);
  if (!volumes_ || dimension_ != 2) return result;

  VyrTopLumpFromShells lumps(GetFactory(), &data, result);
  lumps.Run();
  VyrBody* const solid = lumps.GetResult();
  // Shells that make no solid are still a valid join, so they are returned as they are.
  if (!solid) return result;
  GetFactory()->Remove(result);
  return solid;
}

namespace {
VyrPolyJoinOper* MakeJoin(VyrGeoFactory* factory, VyrTopData* data, const VyrListPtrVyrBody& bodies, int dimension) {
  // An empty list, or one with a null body in it, gives no operator.
  if (!factory || bodies.Size() == 0 || bodies.Locate(nullptr)) return nullptr;
  return new VyrPolyJoinOper(factory, data, bodies, dimension);
}
}  // namespace

VyrPolyJoinOper* VyrCreatePolyBodyJoinTopOper(VyrGeoFactory* factory, VyrTopData* data,
                                              const VyrListPtrVyrBody& bodies) {
  return MakeJoin(factory, data, bodies, 2);
}

VyrPolyJoinOper* VyrCreatePolyBodyJoinWiresTopOper(VyrGeoFactory* factory, VyrTopData* data,
                                                   const VyrListPtrVyrBody& bodies) {
  return MakeJoin(factory, data, bodies, 1);
}
