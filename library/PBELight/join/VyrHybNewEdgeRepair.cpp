/*
 * Cleans up edges during a join: folds in a face's loop, edges too short to keep, and loops that
 * pass twice through a vertex; it also measures the angle between faces. Fold repairs first have
 * CreateMergeEcrv find the part two borders share, then MergeFold changes the cells. Short edges
 * are gathered into groups whose vertices are merged if they fit into one. Nearly every step can
 * detach borders or remove edges and vertices, so the loops test IsRemoved or IsDetached again and
 * read sizes and vertices anew after each change. The angle functions change no cells; they feed a
 * stored value or a thrown diagnosis.
 */
#include <algorithm>
#include <cmath>
#include <set>

#include "JoinCells.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrExtHybAssemble.h"
#include "VyrGeoFactory.h"
#include "VyrHybMergeFilters.h"
#include "VyrHybNewEdge.h"
#include "VyrHybNewFace.h"
#include "VyrHybNewFaceBounding.h"
#include "VyrHybNewVertex.h"
#include "VyrInclusionPtCrv.h"
#include "VyrIsMissing.h"
#include "VyrJoinDiagnosis.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrKronull.h"
#include "VyrMassProperties1D.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

// Counts from 1, so that 0 is free to mean no particular border. The border must be in its edge's
// list.
int GetIndex(const VyrHybNewFaceBounding* border) {
  const auto& borders = border->GetEdge()->GetFaceBorders();
  return static_cast<int>(std::ranges::find(borders, border) - borders.begin()) + 1;
}

// A face runs along its first border and straight back along the second one, or the other way round. The two are merged
// and the face no longer passes there; what is left of the second border goes on in its loop.
bool MergeFold(VyrHybNewEdge& edge1, VyrHybNewEdge& edge2, VyrHybCommonPart& part) {
  // Curves, directions and the second edge's vertices are read before the merge, because the merge
  // may remove the edges they come from.
  VyrHybNewEdge* const edges[2] = {&edge1, &edge2};
  VyrRef<VyrEdgeCurve> curves[2];
  short orientations[2], alongCurves[2];
  for (int k = 0; k < 2; ++k) {
    curves[k] = edges[k]->GetEdgeCurve(&alongCurves[k]);
    orientations[k] = edges[k]->GetOrientationInCurve(part.curves[k], part.curve.get());
  }
  VyrHybNewVertex* const vertices[2] = {edge2.GetStartVertex(), edge2.GetEndVertex()};
  VyrHybNewEdge::Remainders remainders{};
  VyrHybNewEdge* const merged = VyrHybNewEdge::CreateMergedEdge(&edge1, &edge2, part, orientations, remainders);
  // No merged edge can also mean that an edge vanished on the way. That is a change as well, and
  // the caller has to hear of it.
  if (!merged) return edge1.IsRemoved() || edge2.IsRemoved();
  // Must come before the choice of curve: the folded borders would otherwise take part in the test
  // below, although they are about to go.
  merged->RemoveBackAndForthBorders();
  // The other faces along the edge keep its own curve.
  for (const int k : {1, 0}) {
    const auto isCarried = [&](const VyrHybNewFaceBounding* border) {
      return curves[k]->IsContaining(border->GetCurveAndLimits());
    };
    if (merged->IsRemoved() || !std::ranges::all_of(merged->GetFaceBorders(), isCarried)) continue;
    // The product turns the edge's direction on its own curve into that of the merged edge: -1
    // along the curve and -1 in the common part give 1.
    merged->SetEdgeCurve(curves[k].get(), static_cast<short>(alongCurves[k] * orientations[k]));
    break;
  }
  for (VyrHybNewVertex* vertex : vertices) {
    if (!vertex->IsRemoved()) vertex->UpdateVertexGap();
  }
  if (!merged->IsRemoved() && merged->GetDegeneracy() == 1 &&
      merged->GetJoin()->IsAtLevel(VyrKroVersionLevel_Assemble_OneShot)) {
    merged->GetStartVertex()->Absorb(merged->GetEndVertex());
  }
  return true;
}

}  // namespace

// ---- Folds

bool VyrHybNewEdge::SolveAutoMerging(VyrHybMergeFilters& filter, const VyrHashTable<VyrHybNewFace>* faces) {
  // Each border is compared with its neighbour at both ends. Without a face table all borders take
  // part; with one, those of other faces are left out. A neighbour on this same edge is passed
  // over.
  bool hasMerged = false;
  for (std::size_t i = 0; i < borders_.size() && !IsRemoved(); ++i) {
    VyrHybNewFaceBounding* const border = borders_[i];
    if (faces && !faces->Contains(border->GetFace())) continue;
    for (const int end : {1, 2}) {
      VyrHybNewFaceBounding* const next = border->FindNeighbourBorder(end, true);
      if (!next || next->GetEdge() == this || next->HasOriginOf(*border)) continue;
      if (!TreatAutoMerging(filter, border, next)) continue;
      hasMerged = true;
      // This is the largest std::size_t, which the ++i of the loop wraps round to 0.
      i = static_cast<std::size_t>(-1);  // the borders have changed: from the first one on
      break;
    }
  }
  return hasMerged;
}

bool VyrHybNewEdge::TreatAutoMerging(VyrHybMergeFilters& filter, VyrHybNewFaceBounding* border1,
                                     VyrHybNewFaceBounding* border2) {
  VyrHybNewEdge *const edge1 = border1->GetEdge(), *const edge2 = border2->GetEdge();
  VyrHybCommonPart part;
  if (!CreateMergeEcrv(filter, edge1, GetIndex(border1), edge2, GetIndex(border2), part, true)) return false;
  // A common part that lacks an end point is not merged, even though a curve was found.
  return part.ends[0] && part.ends[1] && MergeFold(*edge1, *edge2, part);
}

// The answer tells whether a border has gone, not whether MergeFold succeeded, since callers hold
// on to the two borders and must know if they can still use them.
bool VyrHybNewEdge::MergeConsecutiveBorders(VyrHybMergeFilters& filter, VyrHybNewFaceBounding* border1,
                                            VyrHybNewFaceBounding* border2) {
  if (border1->IsDetached() || border2->IsDetached() || border1->GetFace() != border2->GetFace()) {
    VyrKronull();
    return false;
  }
  VyrHybNewEdge *const edge1 = border1->GetEdge(), *const edge2 = border2->GetEdge();
  // If both edges have further borders, 0 is passed in place of an index, so that neither edge is
  // tied to one border. If either has a single border, the two given borders are named.
  const bool areShared = edge1->borders_.size() > 1 && edge2->borders_.size() > 1;
  VyrHybCommonPart part;
  if (CreateMergeEcrv(filter, edge1, areShared ? 0 : GetIndex(border1), edge2, areShared ? 0 : GetIndex(border2), part,
                      true)) {
    MergeFold(*edge1, *edge2, part);
  }
  return border1->IsDetached() || border2->IsDetached();
}

bool VyrHybNewEdge::MergeConsecutiveEdgesInLoops(VyrHybMergeFilters& filter, const VyrHashTable<VyrHybNewEdge>& edges) {
  bool hasMerged = false;
  // Pairs of tags already tried. After a merge the borders are gone through from the start, and
  // without this set every failed pair would be tried again. The pairs are ordered: 5 with 8 and 8
  // with 5 count separately, so a pair may be tried once from each edge.
  std::set<std::pair<int, int>> tried;
  for (VyrHybNewEdge* edge : edges) {
    for (std::size_t i = 0; !edge->IsRemoved() && i < edge->borders_.size(); ++i) {
      VyrHybNewFaceBounding* const border = edge->borders_[i];
      for (const int end : {1, 2}) {
        VyrHybNewFaceBounding* const next = border->FindNeighbourBorder(end);
        if (next && next->GetOrigin()->IsOtherSide() != border->GetOrigin()->IsOtherSide()) continue;
        // The emplace stands last so that a pair is noted only when it is really going to be
        // tried.
        if (!next || next->GetEdge() == edge || !tried.emplace(edge->GetTag(), next->GetEdge()->GetTag()).second) {
          continue;
        }
        if (!MergeConsecutiveBorders(filter, border, next)) continue;
        hasMerged = true;
        i = static_cast<std::size_t>(-1);
        break;
      }
    }
  }
  return hasMerged;
}

void VyrHybNewEdge::RemoveBackAndForthBorders() {
  // Collected first and detached afterwards, since detaching changes the list being walked. A
  // border found from both of its ends is still held once. The two borders of a seam follow one
  // another rightly and stay.
  VyrHashTable<VyrHybNewFaceBounding> folded;
  for (VyrHybNewFaceBounding* border : borders_) {
    for (const int end : {1, 2}) {
      VyrHybNewFaceBounding* const next = border->FindNeighbourBorder(end);
      if (!next || next == border || next->GetEdge() != this || border->GetFace()->IsSeam(*border, *next)) continue;
      folded.Insert(border);
      folded.Insert(next);
    }
  }
  for (VyrHybNewFaceBounding* border : folded) border->Detach();
}

// ---- Short edges

bool VyrHybNewEdge::IsSmallEdgeToCollapse() {
  // The answer depends on the level. From KeepShortInputEdges on, an edge goes unless it was in
  // the input or small edges are to be kept. Before, an edge with a border that was free in the
  // input goes first, unless small edges are kept; the others are decided by their surroundings.
  VyrExtHybAssemble& join = *GetJoin();
  JoinCells& cells = GetCells();
  if (join.IsAtLevel(VyrKroVersionLevel_Join_KeepShortInputEdges)) return !join.GetKeepSmallEdgesMode() && !initial_;
  const auto wasFree = [](const VyrHybNewFaceBounding* border) { return border->GetOrigin()->IsInitialBorder(); };
  if (!join.GetKeepSmallEdgesMode() && std::ranges::any_of(borders_, wasFree)) return true;
  if (initial_ || borders_.size() >= 2) return false;
  const int stamp = cells.TakeStamp();
  // The edge is marked before the search starts, so that the search from its first vertex does not
  // simply run back over it. It goes if no free edge can be reached over degenerate ones.
  Visit(stamp);
  return !vertices_[0]->FindFreeEdgeThroughDegenerateEdges(stamp);
}

// Tells whether, in some loop, the borders before and after this edge already meet within reach,
// so that the edge spans nothing between them.
bool VyrHybNewEdge::HasTouchingNeighbours() const {
  VyrExtHybAssemble& join = *GetJoin();
  JoinCells& cells = GetCells();
  const double reach = cells.GetResolution() + join.GetFactory()->GetTolerance().GetLengthTolerance();
  const auto passes = [&](VyrHybNewFaceBounding* border, const VyrMathPoint& point) {
    VyrCrvLimits limits;
    border->GetCurveAndLimits(nullptr, nullptr, nullptr, &limits);
    VyrInclusionPtCrv* const inclusion = border->GetInclusion(&join);
    inclusion->SetPoint(point);
    inclusion->SetTolerance(reach);
    inclusion->SetLimits(limits);
    inclusion->Run();
    // The search is rewound after the run; a first solution is enough.
    inclusion->BeginningPoint();
    return inclusion->NextPoint();
  };
  const auto getEnd = [](const VyrHybNewFaceBounding& border, const VyrHybNewVertex* vertex) {
    // A neighbour may start or end at the shared vertex, whatever its direction in the loop, so
    // the vertex decides which of its two ends is taken.
    return border.GetPoint(border.GetEdge()->vertices_[0] == vertex ? 1 : 2);
  };
  return std::ranges::any_of(borders_, [&](const VyrHybNewFaceBounding* border) {
    VyrHybNewFaceBounding* const neighbours[2] = {border->FindNeighbourBorder(1), border->FindNeighbourBorder(2)};
    // A missing neighbour leaves nothing to compare. The same one at both ends would be compared
    // with itself.
    if (!neighbours[0] || !neighbours[1] || neighbours[0] == neighbours[1]) return false;
    const VyrMathPoint ends[2] = {getEnd(*neighbours[0], vertices_[0]), getEnd(*neighbours[1], vertices_[1])};
    // The distance between the ends is tested first, as it is cheap. The projections find a
    // neighbour that runs past the other's end: two lines overlapping by 5 may have ends 5 apart
    // and still touch.
    return (ends[0] - ends[1]).Norm() <= reach || passes(neighbours[1], ends[0]) || passes(neighbours[0], ends[1]);
  });
}

bool VyrHybNewEdge::IsSmallAtBorder(double tolerance) const {
  if (VyrIsMissing({vertices_[0], vertices_[1]})) return false;
  const bool isScaled = GetJoin()->IsAtLevel(VyrKroVersionLevel_Sweep_XScaleR28SP2);
  const double scale = isScaled ? GetJoin()->GetFactory()->GetTolerance().GetScale() : 1.0;
  // Gives the square of the largest distance: points 3 apart give 9. No point or a single one
  // gives 0.
  const auto getSpread = [](const std::vector<VyrMathPoint>& points) {
    double largest = 0;
    for (const VyrMathPoint& a : points) {
      for (const VyrMathPoint& b : points) largest = std::max(largest, (a - b).SquareNorm());
    }
    return largest;
  };
  VyrHashTable<VyrHybNewEdge> self;
  self.Insert(const_cast<VyrHybNewEdge*>(this));
  // Without the edge its neighbours' ends would meet in one vertex, which may spread less than one has already.
  std::vector<VyrMathPoint> neighbours;
  double widest = 0;
  bool reaches = false;
  const double length = GetMinRoughLength();
  for (const VyrHybNewVertex* vertex : vertices_) {
    std::vector<VyrMathPoint> points;
    vertex->GetExtremityPoints(points);
    // Appends for both vertices to the one list, leaving out this edge's own ends. What it holds
    // after the loop is what a single merged vertex would have to cover.
    vertex->GetExtremityPoints(neighbours, &self);
    const double spread = getSpread(points);
    widest = std::max(widest, spread);
    reaches |= 2 * spread * (tolerance / scale) + tolerance * tolerance + spread > length * length;
  }
  return reaches && widest > getSpread(neighbours);
}

namespace {
using Vertices = VyrHashTable<VyrHybNewVertex>;

// Of a group that is too wide for one vertex: around its shortest edges there are some that are not.
std::vector<Vertices> FindNarrowGroups(std::vector<VyrHybNewEdge*> edges, double tolerance) {
  // Shortest edges come first, so close vertices find each other before longer edges can use up
  // the tolerance. Say edge 1-2 is 0.03 long and edge 2-3 is 0.04: vertices 1 and 2 are grouped
  // first, and if AreOne then refuses all three, vertex 3 stays alone and is dropped at the end.
  // Equal lengths keep the given order.
  std::ranges::stable_sort(edges, {}, [](const VyrHybNewEdge* edge) { return edge->GetMinRoughLength(); });
  std::vector<Vertices> groups;
  // Takes the group out of the list, or starts a new one for an unknown vertex. Whoever calls it
  // must put the group back, or its vertices are lost.
  const auto take = [&groups](VyrHybNewVertex* vertex) {
    const auto found = std::ranges::find_if(groups, [vertex](const Vertices& own) { return own.Contains(vertex); });
    Vertices own;
    if (found == groups.end()) {
      own.Insert(vertex);
    } else {
      own = std::move(*found);
      groups.erase(found);
    }
    return own;
  };
  for (const VyrHybNewEdge* const edge : edges) {
    Vertices first = take(edge->GetStartVertex());
    // Both ends are in one group already, through shorter edges. Asking for the end vertex now
    // would start a second group for it, as the first is out of the list.
    if (first.Contains(edge->GetEndVertex())) {
      groups.push_back(std::move(first));
      continue;
    }
    // The union is tested as a copy, so that both groups can go back unchanged if it is too wide.
    Vertices second = take(edge->GetEndVertex()), both = first;
    both.Insert(second);
    if (VyrHybNewVertex::AreOne(both, tolerance)) {
      groups.push_back(std::move(both));
    } else {
      groups.push_back(std::move(first));
      groups.push_back(std::move(second));
    }
  }
  std::erase_if(groups, [](const Vertices& group) { return group.Size() < 2; });
  return groups;
}
}  // namespace

// Gathers the given edges into connected groups and merges the vertices of each, as far as the
// tolerance lets them be one. True if a vertex merge or a removal took place.
bool VyrHybNewEdge::DegenerateEdgeGroups(const VyrHashTable<VyrHybNewEdge>& edges) {
  bool hasMerged = false;
  VyrHashTable<VyrHybNewEdge> handled;
  for (VyrHybNewEdge* start : edges) {
    // Merging an earlier group may have removed edges that are still in the table.
    if (start->IsRemoved() || handled.Contains(start)) continue;
    Vertices vertices;
    std::vector<VyrHybNewEdge*> group{start};
    handled.Insert(start);
    vertices.Insert(start->vertices_[0]);
    vertices.Insert(start->vertices_[1]);
    // The table grows while it is walked: new vertices are appended and the size is read again
    // each time, until no given edge leads any further. Counting starts at 1.
    for (int i = 1; i <= vertices.Size(); ++i) {
      for (VyrHybNewEdge* edge : vertices.Get(i)->GetEdges()) {
        if (!edges.Contains(edge) || !handled.Insert(edge)) continue;
        group.push_back(edge);
        vertices.Insert(edge->vertices_[0]);
        vertices.Insert(edge->vertices_[1]);
      }
    }
    if (vertices.Size() < 2) {
      start->Remove(1);  // a closed edge without length
      hasMerged = true;
      continue;
    }
    const double tolerance = start->GetJoin()->GetTolerance();
    std::vector<Vertices> groups;
    if (VyrHybNewVertex::AreOne(vertices, tolerance)) {
      groups.push_back(std::move(vertices));
    } else if (std::ranges::any_of(group, [](const VyrHybNewEdge* edge) { return edge->borders_.size() == 1; })) {
      // They leave a hole. Between faces all along, they are a finely parted joint.
      groups = FindNarrowGroups(std::move(group), tolerance);
    }
    // The groups share no vertex, so merging one does not use up another. The |= makes the call
    // for every group, even after a success.
    for (const Vertices& own : groups) hasMerged |= VyrHybNewVertex::MergeVertices(own, tolerance) != nullptr;
  }
  return hasMerged;
}

// ---- Borders that pass twice through a vertex

namespace {

// Two borders of one face between the same vertices that lie on one another enclose nothing: they go.
void MergeLoopClosingBorders(VyrHybNewFaceBounding& first, VyrHybNewFaceBounding& second,
                             const VyrHybNewVertex* opposite) {
  VyrHybNewEdge *const a = first.GetEdge(), *const b = second.GetEdge();
  // Both edges must join the same two vertices and neither of these may be the opposite one;
  // borders on a seam are left alone.
  if (a->GetNbCommonVertices(b) != 2 || a->GetOtherVertex(opposite) || first.GetFace()->IsSeam(first, second)) return;
  JoinCells& cells = a->GetCells();
  // Kept aside now, because detaching the borders may remove the edges. The vertices that remain
  // get their gap anew without them.
  VyrHybNewVertex* const vertices[2] = {a->GetStartVertex(), a->GetEndVertex()};
  VyrHybCommonPart part;
  // Serves as a test of whether the borders lie on one another; no merged edge is made from it.
  // The attempt is therefore taken off the list again when problems are left to the end.
  VyrHybNewEdge::CreateMergeEcrv(cells.GetMerges().GetOrCreateMergeFilter(1, 0), a, GetIndex(&first), b,
                                 GetIndex(&second), part, false);
  if (cells.LeavesProblemsToTheEnd()) cells.GetMerges().RemoveMergeAttempt(a, b);
  // Borders that coincide just in part still enclose something between them.
  if (!part.IsWhole()) return;
  first.Detach();
  second.Detach();
  for (VyrHybNewVertex* vertex : vertices) {
    if (!vertex->IsRemoved()) vertex->UpdateVertexGap();
  }
}

}  // namespace

// From each end of the edge, walks the face's loop over short edges towards the other end. If the
// walk succeeds, the vertices it passed become one; if it fails after exactly two borders, those
// two may close a loop of their own.
void VyrHybNewEdge::RepairLoopAroundEnds(const VyrHybNewFaceBounding* border, const VyrHybNewVertex* opposite) {
  const VyrHybNewFace& face = *border->GetFace();
  for (int end = 0; end < 2 && !IsRemoved() && !border->IsDetached(); ++end) {
    VyrHybNewVertex *const from = vertices_[end], *const to = vertices_[1 - end];
    std::vector<VyrHybNewFaceBounding*> passed;
    VyrHashTable<VyrHybNewVertex> vertices;
    if (!face.WalkOverShortEdges(border, from, to, passed, &vertices)) {
      if (passed.size() == 2) MergeLoopClosingBorders(*passed[0], *passed[1], opposite);
      continue;
    }
    // A degenerate edge has its other end so near that this vertex must join the rest.
    if (GetDegeneracy()) vertices.Insert(to);
    // The first vertex takes in the others, hence the start at 2. One of them may have gone
    // already with an earlier one.
    for (int i = 2; i <= vertices.Size(); ++i) {
      if (!vertices.Get(i)->IsRemoved()) vertices.Get(1)->Absorb(vertices.Get(i));
    }
  }
}

// The answer says that such a place was found, not that it could be repaired.
bool VyrHybNewEdge::AnalyseLoopsAtVertices() {
  const bool settlesLater = GetCells().LeavesProblemsToTheEnd();
  bool isFound = false;
  for (int end = 0; end < 2; ++end) {
    for (std::size_t i = 0; !IsRemoved() && i < borders_.size(); ++i) {
      // Read anew for each border, since a repair may have put another vertex at this end.
      VyrHybNewVertex* const vertex = vertices_[end];
      const VyrHybNewVertex* const opposite = OtherVertex(vertex);
      VyrHybNewFaceBounding* const border = borders_[i];
      const VyrHybNewFace* const face = border->GetFace();
      const auto passes = [&](const VyrHybNewEdge* edge) {
        return edge != this && !edge->IsRemoved() && edge->BordersFace(face);
      };
      // A loop that passes once has one other edge of the face here. A second pass brings two
      // more, which makes three; from two on, the vertex is looked at.
      if (std::ranges::count_if(vertex->GetEdges(), passes) < 2) continue;
      isFound = true;
      VyrHybNewFaceBounding *first = nullptr, *second = nullptr;
      if (!settlesLater) {
        RepairLoopAroundEnds(border, opposite);
      } else if (face->FindLoopClosingBorders(border, vertex, first, second)) {
        MergeLoopClosingBorders(*first, *second, opposite);
      }
    }
  }
  return isFound;
}

// ---- Angle between the faces

double VyrHybNewEdge::ComputeAngle(const VyrHybNewFaceBounding* a, const VyrHybNewFaceBounding* b,
                                   const VyrEdgeCurve* curve, short sign) {
  // The result is in degrees. 0 is also the answer if the angle cannot be computed, so it does not
  // prove that the faces run on smoothly.
  if (!a || !b || !curve || a->GetFace() == b->GetFace()) {
    VyrKronull();
    return 0;
  }
  VyrCrvParam middle;
  middle.SetParam(0.5, curve->GetLimits());
  VyrMathVector normals[2];
  const VyrHybNewFaceBounding* const borders[2] = {a, b};
  for (int k = 0; k < 2; ++k) {
    short orientation = 1;
    VyrSurface* const surface = borders[k]->GetFace()->GetSurface(&orientation);
    const VyrCurve* const own = borders[k]->GetCurveAndLimits();
    if (!own->IsATypeOf(VyrPCurve::kTypeId)) return 0;
    // The middle of the common curve is converted to each border's own curve, so both normals are
    // taken at the same place along the edge.
    const VyrSurParam at = static_cast<const VyrPCurve*>(own)->EvalSurParam(curve->ConvertParam(middle, own));
    if (!surface->EvalNormal(at, normals[k])) {
      VyrKronull();
      return 0;
    }
    if (orientation * (borders[k]->GetSide() == 1 ? 1 : -1) < 0) normals[k] = -normals[k];
  }
  // With sign 1, opposite normals give cosine 1 and 0 degrees, perpendicular ones 90, equal ones
  // 180: faces folded onto one another. The clamp is needed because rounding may give
  // 1.0000000000000002, for which acos yields NaN.
  const double cosine = -sign * (normals[0] * normals[1]);
  return std::acos(std::clamp(cosine, -1.0, 1.0)) * VyrRadianToDegree;
}

double VyrHybNewEdge::GetAngle() const {
  // An angle once stored is returned whatever the number of borders is now. The 0 for an edge
  // without two borders is not stored, so the angle can still be computed later.
  if (!angle_ && borders_.size() != 2) return 0;
  if (!angle_) angle_ = ComputeAngle(borders_[0], borders_[1], curve_.get(), 1);
  return *angle_;
}

namespace {

// A body with one wire that shows the curve between two points of it.
VyrBody* MakeWireOnCurve(VyrGeoFactory& factory, VyrEdgeCurve& curve, VyrPointOnEdgeCurve* start,
                         VyrPointOnEdgeCurve* end) {
  VyrBody* const body = factory.CreateBody();
  // The edge runs from start to end: parameters 2 and 5 give 1, and 5 and 2 give -1, against the
  // curve.
  VyrEdge* const edge = body->CreateEdge(&curve, start->GetParam() < end->GetParam() ? 1 : -1);
  for (VyrPointOnEdgeCurve* point : {start, end}) {
    VyrVertex* const vertex = body->CreateVertex();
    vertex->JoinPoint(point);
    edge->SetVertex(vertex, point == start ? 1 : -1, point);
  }
  VyrWire* const wire = body->CreateWire();
  wire->AddCell(edge);
  body->AddDomain(wire);
  return body;
}

}  // namespace

// Returns quietly if the merge is allowed and throws otherwise. The first border stands for each
// edge; an angle equal to the limit still passes.
void VyrHybNewEdge::TestAngleCriteria(VyrHybNewEdge* other, VyrEdgeCurve& merged, short orientationProduct) {
  VyrExtHybAssemble* const join = GetJoin();
  if (!join->GetAngleMode() || borders_.empty() || other->borders_.empty()) return;
  const double angle = ComputeAngle(borders_[0], other->borders_[0], &merged, orientationProduct);
  if (angle <= join->GetAngleValue()) return;
  // Sheets that overlap a little run back along each other at the sides of the overlap, which shrink to points.
  const VyrCrvLimits limits = merged.GetLimits();
  VyrMassProperties1D length(join->GetSoftwareConfiguration(), &merged);
  if (std::abs(length.GetRoughLengthFromParams(limits.GetLow(), limits.GetHigh())) < join->GetTolerance()) return;
  VyrKroOutput& out = VyrKroOutput::GetOut();
  out << " --> VyrHybEdge::TestAngleCriteria : Angle  Criteria KO entre E1=";
  DumpTags(out);
  out << " et E2=";
  other->DumpTags(out);
  out << "\n";
  constexpr const char* kKey = "TopOpIntHybOpInvalidAngleBetweenFaces_ERR_7558";
  // Bodies are made after all the early returns, so an accepted merge leaves none behind in the
  // factory.
  VyrBody* const faces = join->MakeBodyOfCells({GetHFace(1)->GetOriginCell(), other->GetHFace(1)->GetOriginCell()});
  VyrGeoFactory& factory = *join->GetFactory();
  VyrBody* const wire =
      MakeWireOnCurve(factory, merged, factory.CreatePointOnEdgeCurve(&merged, &merged, limits.GetLow()),
                      factory.CreatePointOnEdgeCurve(&merged, &merged, limits.GetHigh()));
  VyrThrowDiagnosis(kKey, VyrMakeDiagnosis(kKey, {faces}, {wire}));
}

// Adds one body to each list or, for an edge with no border or more than two, nothing to either,
// so the calls keep both lists in step. A face that lies on both sides is shown once.
void VyrHybNewEdge::CreateDiagnosisBodies(VyrListPtrVyrBody& faceBodies, VyrListPtrVyrBody& edgeBodies) {
  if (borders_.empty() || borders_.size() > 2) return;
  VyrListPtrVyrCell faces;
  for (const VyrHybNewFaceBounding* border : borders_) faces.AppendIfAbsent(border->GetFace()->GetOriginCell());
  faceBodies.Append(GetJoin()->MakeBodyOfCells(faces));
  edgeBodies.Append(MakeWireOnCurve(*GetJoin()->GetFactory(), *curve_, GetOrCreateEndPoint(1), GetOrCreateEndPoint(2)));
}
