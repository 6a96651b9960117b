/*
 * Divides a region of a surface, such as a face, into smaller ones along given segments, working
 * on the parameter curves of the edges. Border edges and segments become members with two sides,
 * and the member ends at one vertex form a star. Run collects the stars, refuses crossings, sorts
 * each star round its vertex, then walks from side to side into closed loops and drops segments
 * that separate nothing. The loops are grouped into regions, which VyrMakeFace turns into faces.
 * Members must be added before Run, and members, stars and places refer to each other by index.
 */
#include "VyrFaceArrangement.h"

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrBoxTree.h"
#include "VyrCutErrors.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrFlatBorder.h"
#include "VyrHashTable.h"
#include "VyrIntersectionPCrvPCrv.h"
#include "VyrLoop.h"
#include "VyrPCurve.h"
#include "VyrPlane.h"
#include "VyrSpokes.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

namespace {
// An edge that is straight in space and on its surface.
struct Line {
  VyrMathPoint2D ends[2];
  bool isStraight = false;

  // Ends are read only for a straight edge; for others they stay default, and AreApart does not
  // look at them.
  explicit Line(const VyrEdgeOnSurface& edge) : isStraight(edge.pcurve->IsStraight()) {
    for (const int end : {0, 1}) ends[end] = isStraight ? edge.EvalUV(end) : VyrMathPoint2D();
  }
  // Both ends of the other one lie on the same side of this one's way, clear of it.
  bool LeavesAside(const Line& other, double room) const {
    // Each cross product is the length of the way times the distance of an end from its line, so
    // comparing squares needs no root or division. For a way (4, 0), ends at heights 1 and 2 and a
    // room of 0.1, a is 4, b is 8, and 16 > 0.01 * 16 holds. A way of length zero does not pass,
    // as 0 > 0 fails.
    const VyrMathVector2D way = ends[1] - ends[0];
    const double a = way ^ (other.ends[0] - ends[0]), b = way ^ (other.ends[1] - ends[0]);
    const double least = std::min(std::abs(a), std::abs(b));
    return (a > 0) == (b > 0) && least * least > room * room * (way * way);
  }
};

// False does not mean that they cross, only that a closer check has to decide.
bool AreApart(const Line& a, const Line& b, double room) {
  return a.isStraight && b.isStraight && (a.LeavesAside(b, room) || b.LeavesAside(a, room));
}

// Of any face.
VyrHashTable<VyrTopology> FindLoopsAt(const std::vector<VyrEdgeOnSurface>& segments) {
  // Climbs from the vertices of each segment to the edges that hold them and on to the holders of
  // those edges. Loops of neighbouring faces may come along, which does no harm, as AddParted asks
  // only about those of its own face.
  VyrHashTable<VyrTopology> loops;
  for (const VyrEdgeOnSurface& segment : segments) {
    for (const VyrUse& end : segment.edge->GetUses()) {
      for (const VyrUse& edge : end.held->GetHolders()) {
        for (const VyrUse& use : edge.holder->GetHolders()) loops.Insert(use.holder);
      }
    }
  }
  return loops;
}

VyrMathBox GetBox(const VyrEdgeOnSurface& edge) {
  const VyrCrvLimits limits({edge.start, edge.pcurve}, {edge.end, edge.pcurve});
  double low[2], high[2];
  // The box is flat, with z at zero, so that a tree for boxes in space can hold parameters.
  edge.pcurve->GetParamBox(&limits).GetExtremities(low[0], low[1], high[0], high[1]);
  return {{low[0], low[1], 0}, {high[0], high[1], 0}};
}
}  // namespace

void VyrFaceArrangement::AddParted(const VyrFace& face, const std::vector<VyrEdgeOnSurface>& segments,
                                   const VyrListPtrVyrEdge& folds) {
  constexpr int kFewLoops = 4;  // are walked as fast as they are told apart
  parted_ = &face;
  // No loop is set aside when there are folds, since a loop that holds one has to be walked
  // without it.
  const bool areMany = face.GetNbDomains() > kFewLoops && !segments.empty() && !folds.Size();
  const VyrHashTable<VyrTopology> reached = areMany ? FindLoopsAt(segments) : VyrHashTable<VyrTopology>();
  // A whole loop shares no vertex with a segment, so no walk could change it. It must begin with
  // an edge, and domains of location 2 are not set aside.
  const auto isWhole = [&](const VyrUse& domain) {
    return areMany && VyrFaceBorder::GetLocation(domain) != 2 && !reached.Contains(domain.held) &&
           domain.held->GetUses().Size() > 0 && domain.held->GetUses().Get(1)->held->GetDimension() == 1;
  };
  int count = 0, number = 0;
  for (const VyrUse& domain : face.GetUses()) count += isWhole(domain) ? 0 : domain.held->GetUses().Size();
  members_.reserve(count + segments.size());
  borderMembers_ = VyrAssocTable<int, VyrEdge>(count);
  for (const VyrUse& domain : face.GetUses()) {
    ++number;
    if (isWhole(domain)) {
      // The count of members so far tells GroupRegions where the loop stood: with 4 members before
      // it, it comes ahead of walked loops that start at member 4 or later.
      wholeLoops_.push_back({static_cast<VyrLoop*>(domain.held), number - 1, static_cast<int>(members_.size())});
      continue;
    }
    const bool isInside = VyrFaceBorder::GetLocation(domain) == 2;
    for (const VyrUse& use : domain.held->GetUses()) {
      if (use.held->GetDimension() == 0) continue;
      auto* const edge = static_cast<VyrEdge*>(use.held);
      // A fold is skipped at each of its uses, so that the walk passes on to the next edge round
      // the vertex.
      if (folds.Size() && folds.Locate(edge)) continue;
      // A use may carry its own parameter curve; if not, the edge is asked for the one that fits
      // the sense, as a seam has two on the same face.
      auto* const pcurve = use.GetLink() ? static_cast<VyrPCurve*>(use.GetLink()) : edge->GetPCurve(&face, use.sense);
      if (!pcurve) VyrFaceBorder::Get(&face);  // throws, and tells what is missing
      AddBorder({edge, pcurve}, isInside ? 2 : use.sense == -1 ? -1 : 1);
    }
  }
  for (const VyrEdgeOnSurface& segment : segments) AddSegment(segment);
}

void VyrFaceArrangement::AddBorder(const VyrEdgeOnSurface& edge, short side) {
  // Side 0 runs along the edge and side 1 against it, so a sense of -1 gives side 1.
  const int number = side > 0 ? 0 : 1;
  // The second side of a seam joins the first one.
  int& known = borderMembers_[edge.edge];
  // Members are numbered from 1 in this table, so that 0 can mean not yet known. The first use
  // fills both sides with its edge, since the checks and the sorting read side 0 even where only
  // side 1 is used. A second use then replaces its own side alone.
  if (known == 0) {
    members_.emplace_back().edge[1 - number] = edge;
    known = static_cast<int>(members_.size());
  }
  Member& member = members_[known - 1];
  member.edge[number] = edge;
  member.isUsed[number] = true;
}

void VyrFaceArrangement::AddSegment(const VyrEdgeOnSurface& edge) {
  Member& member = members_.emplace_back();
  // A segment has the region on both sides, so both are walked.
  member.edge[0] = member.edge[1] = edge;
  member.isUsed[0] = member.isUsed[1] = member.isSegment = true;
}

std::vector<VyrFaceArrangement::Region> VyrFaceArrangement::Run() {
  // The order matters: the crossing check asks for common ends through the places that
  // CollectStars fills, and the walk relies on sorted stars.
  CollectStars();
  CheckCrossings();
  SortStars();
  // After a drop the loops are walked afresh, as one that ran along both sides of a segment may
  // fall into two. The stars need no new sorting, since GetNext passes over unused sides.
  std::vector<Halves> loops = WalkLoops();
  while (DropIdleSegments()) loops = WalkLoops();

  if (!HasOneLoopForEachRegion()) return GroupRegions(loops);
  std::vector<Region> regions;
  regions.reserve(loops.size());
  for (const Halves& halves : loops) regions.emplace_back().push_back(MakeLoop(halves));
  return regions;
}

VyrFaceArrangement::Loop VyrFaceArrangement::MakeLoop(const Halves& halves) const {
  Loop loop;
  loop.uses.reserve(halves.size());
  for (const auto& [number, side] : halves) {
    loop.uses.push_back({members_[number].edge[side], static_cast<short>(side == 0 ? 1 : -1)});
  }
  return loop;
}

std::vector<VyrFaceArrangement::Region> VyrFaceArrangement::GroupRegions(const std::vector<Halves>& loops) const {
  const std::shared_ptr<const VyrFaceBorder> known = parted_ ? VyrFaceBorder::Get(parted_) : nullptr;
  VyrFlatBorder border(surface_, orientation_, known ? &known->GetFlatBorder() : nullptr);
  // Chains of the border and entries of this list are added in step, so that one index serves
  // both.
  std::vector<Loop> all;
  auto whole = wholeLoops_.begin();
  // Puts whole loops back where they stood on the face. Walked loops come in rising order of their
  // first member, so a single pass merges the two lists.
  const auto addWholeLoops = [&](int before) {
    for (; whole != wholeLoops_.end() && whole->before <= before; ++whole) {
      border.AddChain(known->GetChain(whole->number));
      all.emplace_back().whole = whole->loop;
    }
  };
  std::vector<const Halves*> halvesOf;  // of each chain; null for a whole loop
  for (const Halves& halves : loops) {
    addWholeLoops(halves.front().member);
    std::vector<VyrFlatBorder::Piece> pieces;
    for (const auto& [number, side] : halves) {
      const VyrEdgeOnSurface& edge = members_[number].edge[side];
      // Side 1 runs from the end to the start: limits 2 and 5 give a piece from 5 to 2.
      const double ends[] = {edge.start, edge.end};
      pieces.push_back({edge.pcurve, ends[side], ends[1 - side]});
    }
    border.AddChain(pieces);
    all.push_back(MakeLoop(halves));
    halvesOf.resize(all.size());
    halvesOf.back() = &halves;
  }
  // The count of members is at least as high as each stored position, so this adds the whole loops
  // that are left. The resize after it gives them null entries.
  addWholeLoops(static_cast<int>(members_.size()));
  halvesOf.resize(all.size());
  const std::vector<bool> isFlat = FindFlatLoops(halvesOf, border);
  // Only loops with a clear sense take part in the grouping, as the sign of a tiny area may be
  // mere rounding. The numbers lead from a chain of this border back to its loop in the full list.
  VyrFlatBorder wide(surface_, orientation_);
  std::vector<int> numbers;
  for (std::size_t i = 0; i < all.size(); ++i) {
    if (isFlat[i]) continue;
    wide.AddChain(border.GetChains()[i]);
    numbers.push_back(static_cast<int>(i));
  }
  std::vector<Region> regions;
  for (const std::vector<int>& chains : wide.GroupRegions()) {
    Region& region = regions.emplace_back();
    for (const int number : chains) {
      region.push_back(std::move(all[numbers[number]]));
      region.back().isHole = wide.GetChains()[number]->IsHole();
    }
  }
  // Each flat loop becomes a region of its own, marked as flat, so that none is lost.
  for (std::size_t i = 0; i < all.size(); ++i) {
    if (!isFlat[i]) continue;
    all[i].isFlat = true;
    regions.emplace_back().push_back(std::move(all[i]));
  }
  return regions;
}

std::vector<bool> VyrFaceArrangement::FindFlatLoops(const std::vector<const Halves*>& loops,
                                                    const VyrFlatBorder& border) const {
  // Holes have a negative area here. Members that hang together have at most one loop round their
  // outside, so a group can have one true hole; further ones are slivers whose sign came out
  // wrong.
  std::vector<bool> isFlat(loops.size(), false);
  const VyrUnitedSets groups = GroupStars();
  std::vector<int> holeOf(stars_.size(), -1);
  std::vector<double> largestOf(stars_.size(), 0);
  const auto getArea = [&](int number) { return border.GetChains()[number]->GetArea(); };
  for (int i = 0; i < static_cast<int>(loops.size()); ++i) {
    // Whole loops have no members to look up and are not judged flat.
    if (!loops[i]) continue;
    // One star is enough to find the group, as the members of a loop all hang together.
    const int group = groups.Find(places_[loops[i]->front().member][0].star);
    largestOf[group] = std::max(largestOf[group], getArea(i));
    if (!border.GetChains()[i]->IsHole()) continue;
    int& hole = holeOf[group];
    // The smaller of two holes is the flat one: with areas of -10 and -0.001 the second is marked
    // and the first stays the hole of its group.
    if (hole >= 0) isFlat[getArea(hole) < getArea(i) ? i : hole] = true;
    if (hole < 0 || isFlat[hole]) hole = i;
  }
  // A hole round all others has at least the area of each, but for rounding.
  for (std::size_t group = 0; group < holeOf.size(); ++group) {
    // Half the largest area leaves ample room for rounding: beside a loop of 6, a hole of -0.001
    // is flat, as 0.001 < 3, while one of -10 stays.
    const int hole = holeOf[group];
    if (hole >= 0 && -getArea(hole) < largestOf[group] / 2) isFlat[hole] = true;
  }
  return isFlat;
}

VyrUnitedSets VyrFaceArrangement::GroupStars() const {
  // Stars joined by a used member fall into one group. Dropped segments do not count, so a hole
  // that only such a segment tied to the outer border stands alone again.
  VyrUnitedSets groups(stars_.size());
  for (std::size_t i = 0; i < members_.size(); ++i) {
    if (members_[i].isUsed[0] || members_[i].isUsed[1]) groups.Unite(places_[i][0].star, places_[i][1].star);
  }
  return groups;
}

bool VyrFaceArrangement::HasOneLoopForEachRegion() const {
  // The outside of a parted face is not walked. When its used members all hang together on a plane
  // and no loop was set aside, no loop can be a hole in another, so each bounds its own region and
  // the grouping can be spared.
  if (!parted_ || !wholeLoops_.empty() || !VyrAs<VyrPlane>(surface_)) return false;
  const VyrUnitedSets groups = GroupStars();
  int only = -1;
  for (std::size_t i = 0; i < members_.size(); ++i) {
    if (!members_[i].isUsed[0] && !members_[i].isUsed[1]) continue;
    const int group = groups.Find(places_[i][0].star);
    if (only >= 0 && group != only) return false;
    only = group;
  }
  return true;
}

bool VyrFaceArrangement::HaveCommonEnd(int member, int other) const {
  // Compares vertices, not distances: ends that lie close together on separate vertices are not a
  // common end.
  const auto& [start, end] = places_[member];
  return std::ranges::any_of(places_[other],
                             [&](const Place& at) { return at.star == start.star || at.star == end.star; });
}

void VyrFaceArrangement::CheckFewCrossings() const {
  const double room = surface_->GetTolerance().GetLengthTolerance();
  VyrFewList<Line, 16> lines;
  for (const Member& member : members_) lines.push_back(Line(member.edge[0]));
  for (int i = 0; i < static_cast<int>(members_.size()); ++i) {
    for (int j = 0; j < i; ++j) {
      // Two border edges are not compared with each other. The cheap tests come first, a common
      // vertex, then straight lines, then boxes, so that few pairs reach the real intersection.
      if (!members_[i].isSegment && !members_[j].isSegment) continue;
      if (HaveCommonEnd(i, j) || AreApart(lines[i], lines[j], room)) continue;
      const VyrEdgeOnSurface &a = members_[j].edge[0], &b = members_[i].edge[0];
      if (GetBox(a).IsIntersecting(GetBox(b))) CheckCrossing(a, b);
    }
  }
}

// Neighbours that share a vertex are taken to meet there only, and edges may pass each other closely.
void VyrFaceArrangement::CheckCrossings() const {
  constexpr std::size_t kFew = 16;
  if (members_.size() <= kFew && wholeLoops_.empty()) return CheckFewCrossings();
  std::vector<VyrEdgeOnSurface> ofWholeLoops;
  const std::vector<VyrMathBox> boxes = GetBoxesBesideSegments(ofWholeLoops);
  // Border edges leave their box empty here, so that the search yields segments only.
  std::vector<VyrMathBox> segments(members_.size());
  for (std::size_t i = 0; i < boxes.size(); ++i) {
    if (members_[i].isSegment) segments[i] = boxes[i];
  }
  const VyrBoxTree tree(segments);
  for (int i = 0; i < static_cast<int>(members_.size()); ++i) {
    for (const int j : tree.Find(boxes[i])) {
      // Two segments would find each other twice, so the pair is taken from the lower index: 5 and
      // 7 are checked at 5 and skipped at 7. The same test keeps a segment from being checked
      // against itself.
      if (i >= j && members_[i].isSegment) continue;
      if (!HaveCommonEnd(i, j)) CheckCrossing(members_[std::min(i, j)].edge[0], members_[std::max(i, j)].edge[0]);
    }
  }
  // No common end needs to be asked for, as a loop that shares a vertex with a segment was not set
  // aside.
  for (const VyrEdgeOnSurface& edge : ofWholeLoops) {
    for (const int segment : tree.Find(GetBox(edge))) CheckCrossing(edge, members_[segment].edge[0]);
  }
}

std::vector<VyrMathBox> VyrFaceArrangement::GetBoxesBesideSegments(std::vector<VyrEdgeOnSurface>& ofWholeLoops) const {
  std::vector<VyrMathBox> boxes(members_.size());
  std::vector<int> usesOfWholeLoops;
  const std::shared_ptr<const VyrFaceBorder> border = parted_ ? VyrFaceBorder::Get(parted_) : nullptr;
  // With a known border, only edges within this reach of a segment get a box. The others keep an
  // empty one, which spares measuring the whole border of a large face.
  const double reach = border ? 2 * parted_->GetTolerance().GetResolution() + border->GetGap() : 0;
  for (std::size_t i = 0; i < boxes.size(); ++i) {
    const VyrEdgeOnSurface& edge = members_[i].edge[0];
    if (!border || members_[i].isSegment) boxes[i] = GetBox(edge);
    if (!border || !members_[i].isSegment) continue;
    VyrMathBox box;
    edge.edge->GetBoundingBox(box);
    for (const int use : border->FindUsesNear(box, reach)) {
      const int* const near = borderMembers_.Find(border->GetUses()[use].edge);
      if (near) {
        boxes[*near - 1] = GetBox(members_[*near - 1].edge[0]);
      } else if (!wholeLoops_.empty()) {  // folds have no crossing: they go
        usesOfWholeLoops.push_back(use);
      }
    }
  }
  // A use close to two segments is listed twice, and unique removes only neighbours, hence the
  // sorting.
  std::ranges::sort(usesOfWholeLoops);
  usesOfWholeLoops.erase(std::ranges::unique(usesOfWholeLoops).begin(), usesOfWholeLoops.end());
  for (const int number : usesOfWholeLoops) {
    const VyrBorderUse use = border->GetUses()[number];
    if (use.edge) ofWholeLoops.emplace_back(use.edge, use.pcurve);
  }
  return boxes;
}

void VyrFaceArrangement::CheckCrossing(const VyrEdgeOnSurface& a, const VyrEdgeOnSurface& b) const {
  const std::unique_ptr<VyrIntersectionPCrvPCrv> crossing(
      VyrCreateIntersection(surface_->GetFactory(), nullptr, a.pcurve, {{a.start, a.pcurve}, {a.end, a.pcurve}},
                            b.pcurve, {{b.start, b.pcurve}, {b.end, b.pcurve}}));
  crossing->Run();
  crossing->BeginningPoint();
  // A meeting counts only if its two points, one taken from each curve, are closer than the length
  // tolerance. One such point is enough to give up, since the walk knows of no vertex there.
  while (crossing->NextPoint()) {
    const VyrMathPoint point = a.pcurve->EvalPoint(crossing->GetCurveParam(1));
    const double distance = b.pcurve->EvalPoint(crossing->GetCurveParam(2)).DistanceTo(point);
    if (distance < surface_->GetTolerance().GetLengthTolerance())
      throw VyrSubdPropagatePositionIntError(kVyrWiresDoNotMeet);
  }
}

// Of two border uses and a segment between them the region tells the order.
VyrFewList<int, 4> VyrFaceArrangement::SortAround(const Star& star) const {
  int arriving = -1, leaving = -1, segment = -1;
  for (int i = 0; i < 3 && star.size() == 3; ++i) {
    const auto& [number, end] = star[i];
    // A border use leaves the vertex if the side that starts at this end is the used one, and
    // arrives if it is the other. A seam used on both sides fits neither, so its star is sorted by
    // angle.
    const Member& member = members_[number];
    if (member.isSegment) {
      segment = i;
    } else if (member.isUsed[0] != member.isUsed[1]) {
      (member.isUsed[end] ? leaving : arriving) = i;
    }
  }
  // Take the corner (0, 0) of a square walked counter-clockwise: the border leaves along x,
  // arrives along y, and a segment at 45 degrees lies between. Counter-clockwise that reads
  // leaving, segment, arriving; the other orientation reverses it. No angle is measured, so a
  // narrow corner cannot upset the order.
  if (arriving >= 0 && leaving >= 0 && segment >= 0) {
    if (orientation_ > 0) return {leaving, segment, arriving};
    return {arriving, segment, leaving};
  }
  VyrSpokes spokes(surface_);
  for (const auto& [member, end] : star) spokes.Add(members_[member].edge[0], end);
  const std::vector<int> sorted = spokes.Sort();
  VyrFewList<int, 4> order(sorted.begin(), sorted.end());
  PutShortOnesRight(star, order);
  return order;
}

// Whether each border use has the region on its own side only, and each segment on both.
bool VyrFaceArrangement::EnclosesRegion(const Star& star, const VyrFewList<int, 4>& order) const {
  // Tells whether the region fills the gap just after or just before a spoke. For a positive
  // orientation the gap after it belongs to the side that leaves the vertex here, and the gap
  // before it to the side that arrives.
  const auto isInRegion = [&](int position, bool isAfter) {
    const auto& [number, end] = star[order[position]];
    const Member& member = members_[number];
    return member.isUsed[isAfter == (orientation_ > 0) ? end : 1 - end];
  };
  const int count = static_cast<int>(order.size());
  // Both spokes beside a gap must agree about it, the last and the first included. For leaving,
  // segment, arriving the three gaps read yes, yes, no from either spoke.
  for (int i = 0; i < count; ++i) {
    if (isInRegion(i, true) != isInRegion((i + 1) % count, false)) return false;
  }
  return true;
}

// Edges of a few resolutions that lead from their vertex to a corner close by may seem to have changed sides, and so
// may two that lead to the same corner.
void VyrFaceArrangement::PutShortOnesRight(const Star& star, VyrFewList<int, 4>& order) const {
  constexpr double kShort = 10;  // resolutions
  if (EnclosesRegion(star, order)) return;
  const double shortest = kShort * surface_->GetTolerance().GetResolution();
  const auto isShort = [&](int spoke) { return members_[star[spoke].first].edge[0].edge->GetLength() < shortest; };
  const auto leadToOne = [&](int spoke, int other) {
    const auto getFarStar = [&](int one) { return places_[star[one].first][1 - star[one].second].star; };
    return getFarStar(spoke) == getFarStar(other);
  };
  // Between those that lead to one corner there is no room for anything else: they go first.
  const int count = static_cast<int>(order.size());
  // One swap of neighbours is tried at a time and taken back if the star still does not fit. When
  // none helps, the order by angle stands.
  for (const bool toOneCorner : {true, false}) {
    for (int i = 0; i < count; ++i) {
      int &first = order[i], &second = order[(i + 1) % count];
      if (toOneCorner ? !leadToOne(first, second) : !isShort(first) || !isShort(second)) continue;
      std::swap(first, second);
      if (EnclosesRegion(star, order)) return;
      std::swap(first, second);
    }
  }
}

void VyrFaceArrangement::CollectStars() {
  VyrAssocTable<int, VyrVertex> starOf(static_cast<int>(members_.size()));  // from 1
  stars_.reserve(members_.size());
  places_.resize(members_.size());
  for (int i = 0; i < static_cast<int>(members_.size()); ++i) {
    VyrVertex* ends[2];
    members_[i].edge[0].edge->GetVertices(ends[0], ends[1]);
    for (const int end : {0, 1}) {
      if (!ends[end]) throw VyrTopOpIntError(15, "TopOpIntBadTopology");
      // Stars are numbered from 1 in this table, so a new entry of 0 tells a vertex not met
      // before.
      int& number = starOf[ends[end]];
      if (number == 0) {
        stars_.emplace_back();
        number = static_cast<int>(stars_.size());
      }
      Star& star = stars_[number - 1];
      // This position holds only until SortStars sets it anew. A closed edge enters its one star
      // twice, once for each end.
      places_[i][end] = {number - 1, static_cast<int>(star.size())};
      star.push_back({i, end});
    }
  }
}

void VyrFaceArrangement::SortStars() {
  for (Star& star : stars_) {
    if (star.size() <= 2) continue;  // they have no order
    // The copy is needed because the star is overwritten while the order still counts in old
    // positions. The places are rewritten along with it, as GetNext starts from them.
    const Star given = star;
    const VyrFewList<int, 4> order = SortAround(given);
    for (int position = 0; position < static_cast<int>(given.size()); ++position) {
      const auto& [member, end] = star[position] = given[order[position]];
      places_[member][end].position = position;
    }
  }
}

std::vector<VyrFaceArrangement::Halves> VyrFaceArrangement::WalkLoops() {
  // Clears the marks of an earlier walk, as -1 is what tells a side not yet walked.
  for (Member& member : members_) member.loop[0] = member.loop[1] = -1;
  std::vector<Halves> loops;
  loops.reserve(2);  // as a segment mostly leaves them
  for (int i = 0; i < static_cast<int>(members_.size()); ++i) {
    for (const int side : {0, 1}) {
      if (!members_[i].isUsed[side] || members_[i].loop[side] >= 0) continue;
      const int number = static_cast<int>(loops.size());
      Halves& loop = loops.emplace_back();
      Half at{i, side};
      // Stops at the first side that already has a number. In a well-ordered star that is the side
      // the walk began with, so each used side belongs to exactly one loop.
      for (; members_[at.member].loop[at.side] < 0; at = GetNext(at)) {
        members_[at.member].loop[at.side] = number;
        loop.push_back(at);
      }
      // Edges that run together from a vertex, though they are not one, have no order round it.
      if (at.member != i || at.side != side) throw VyrSubdPropagatePositionIntError(kVyrWiresDoNotMeet);
    }
  }
  return loops;
}

VyrFaceArrangement::Half VyrFaceArrangement::GetNext(const Half& half) const {
  // The walk goes on from the far end, which for side 0 is end 1.
  const Place& back = places_[half.member][1 - half.side];
  const Star& star = stars_[back.star];
  const int count = static_cast<int>(star.size());
  for (int step = 1; step <= count; ++step) {
    // A positive orientation turns to the spoke before its own in the order. With 3 spokes and
    // position 2 it tries 1, then 0, then 2 itself, so at a loose end the walk turns back along
    // the other side of its own segment.
    const auto& [member, end] = star[(back.position + (orientation_ > 0 ? count - step : step)) % count];
    // What leaves the vertex from its start runs on the left of its edge.
    if (members_[member].isUsed[end]) return {member, end};
  }
  throw VyrTopOpIntError(15, "TopOpIntBadTopology");
}

// A segment that one loop runs both ways separates nothing.
bool VyrFaceArrangement::DropIdleSegments() {
  bool any = false;
  for (Member& member : members_) {
    // Border edges stay even where one loop runs both of their sides, as it may on a seam. Without
    // the test for use, a dropped segment would match again with two marks of -1, and the loop in
    // Run would not end.
    if (!member.isSegment || !member.isUsed[0] || member.loop[0] != member.loop[1]) continue;
    member.isUsed[0] = member.isUsed[1] = false;
    idle_.Append(member.edge[0].edge);
    any = true;
  }
  return any;
}

VyrFace* VyrMakeFace(VyrBody* body, VyrSurface* surface, short orientation, const VyrFaceArrangement::Region& region) {
  VyrFace* const face = body->CreateFace(surface, orientation);
  for (const VyrFaceArrangement::Loop& made : region) {
    // The first loop of a region is taken as its outer border unless it is a hole, so the order
    // within a region matters.
    const short location = &made == &region.front() && !made.isHole ? 1 : -1;
    // What may be changed is the parted face's, which goes.
    if (made.whole && made.whole->CanBeChangedIn(body)) {
      face->AddDomain(made.whole, location);
      continue;
    }
    VyrLoop* const loop = body->CreateLoop(location);
    face->AddDomain(loop);
    // A loop that must stay as it is gets a new one that holds the very same edges, not copies.
    if (made.whole) loop->HoldAs(*made.whole, [](VyrTopology* edge) { return edge; });
    for (const VyrFaceArrangement::Use& use : made.uses) loop->AddCell(use.edge.edge, use.side, 0, use.edge.pcurve);
  }
  return face;
}
