/*
 * Splits a region of a surface by walking round its parts. Border edges and segments are gathered
 * as members first; Run then checks that they don't cross, sorts their ends round each vertex into
 * stars, and follows the used sides from star to star until loops close. Segments with one loop on
 * both sides are dropped and the loops walked again. The flat border finally tells which loops
 * bound a region together, and VyrMakeFace turns such a region into a face. The steps share
 * members_, stars_ and places_, which refer to each other by index.
 */
#include "VyrFaceArrangement.h"

#include "VyrBody.h"
#include "VyrBoxTree.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFlatBorder.h"
#include "VyrIntersectionPCrvPCrv.h"
#include "VyrLoop.h"
#include "VyrPCurve.h"
#include "VyrSpokes.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

// Side 1 fills index 0, the left of the edge, and -1 fills index 1, the right. An edge added for
// both sides stays one member with both sides used.
void VyrFaceArrangement::AddBorder(const VyrEdgeOnSurface& edge, short side) {
  const int number = side > 0 ? 0 : 1;
  // The second side of a seam joins the first one.
  const auto [known, isNew] = borderMembers_.emplace(edge.edge, static_cast<int>(members_.size()));
  // The opposite side gets the edge too, though it stays unused: later steps read edge[0] for
  // geometry and vertices even where only the right side is in use.
  if (isNew) members_.emplace_back().edge[1 - number] = edge;
  Member& member = members_[known->second];
  member.edge[number] = edge;
  member.isUsed[number] = true;
}

void VyrFaceArrangement::AddSegment(const VyrEdgeOnSurface& edge) {
  Member& member = members_.emplace_back();
  member.edge[0] = member.edge[1] = edge;
  member.isUsed[0] = member.isUsed[1] = member.isSegment = true;
}

std::vector<VyrFaceArrangement::Region> VyrFaceArrangement::Run(const VyrFlatBorder* known) {
  CheckCrossings();
  BuildStars();
  // Stars are built once, as GetNext skips unused sides. The loops, however, still hold the halves
  // of dropped segments and must be walked anew until nothing more is dropped.
  std::vector<std::vector<Half>> loops = WalkLoops();
  while (DropIdleSegments()) loops = WalkLoops();

  VyrFlatBorder border(surface_, orientation_, known);
  std::vector<Loop> made;
  for (const std::vector<Half>& halves : loops) {
    std::vector<VyrFlatBorder::Piece> pieces;
    Loop loop;
    for (const auto& [number, side] : halves) {
      const VyrEdgeOnSurface& edge = members_[number].edge[side];
      // The right side runs against the edge: with start 2 and end 5, side 0 gives a piece from 2
      // to 5 and side 1 one from 5 to 2.
      pieces.push_back({edge.pcurve, edge.GetParam(side), edge.GetParam(1 - side)});
      loop.push_back({edge, static_cast<short>(side == 0 ? 1 : -1)});
    }
    border.AddChain(pieces);
    made.push_back(loop);
  }
  std::vector<Region> regions;
  // The chain numbers index `made`, so each loop must go into the border and into `made` in the
  // same order.
  for (const std::vector<int>& chains : border.GroupRegions()) {
    Region& region = regions.emplace_back();
    for (const int chain : chains) region.push_back(made[chain]);
  }
  return regions;
}

// Neighbours that share a vertex are taken to meet there only, and edges may pass each other closely.
void VyrFaceArrangement::CheckCrossings() const {
  std::vector<VyrMathBox> boxes;
  for (const Member& member : members_) {
    const VyrPCurve* const pcurve = member.edge[0].pcurve;
    const VyrCrvLimits limits({member.edge[0].start, pcurve}, {member.edge[0].end, pcurve});
    double low[2], high[2];
    pcurve->GetParamBox(&limits).GetExtremities(low[0], low[1], high[0], high[1]);
    boxes.push_back({{low[0], low[1], 0}, {high[0], high[1], 0}});
  }
  // The tree gets one box for each member, so that its numbers are those of members_; border edges
  // keep a default box, as only segments are to be found.
  std::vector<VyrMathBox> segments(boxes.size());
  for (std::size_t i = 0; i < boxes.size(); ++i) {
    if (members_[i].isSegment) segments[i] = boxes[i];
  }
  const VyrBoxTree tree(segments);
  const auto check = [&](const VyrEdgeOnSurface& a, const VyrEdgeOnSurface& b) {
    VyrListPtrVyrCell common;
    a.edge->GetCommonCells(b.edge, common, 0);
    if (common.Size()) return;
    const std::unique_ptr<VyrIntersectionPCrvPCrv> crossing(
        VyrCreateIntersection(surface_->GetFactory(), nullptr, a.pcurve, {{a.start, a.pcurve}, {a.end, a.pcurve}},
                              b.pcurve, {{b.start, b.pcurve}, {b.end, b.pcurve}}));
    crossing->Run();
    crossing->BeginningPoint();
    while (crossing->NextPoint()) {
      const VyrMathPoint point = a.pcurve->EvalPoint(crossing->GetCurveParam(1));
      const double distance = b.pcurve->EvalPoint(crossing->GetCurveParam(2)).DistanceTo(point);
      // A crossing in the parameters counts only if the two points in space are closer than the
      // length tolerance.
      if (distance < surface_->GetTolerance().GetLengthTolerance()) throw VyrSubdPropagatePositionIntError(0x20008);
    }
  };
  for (int i = 0; i < static_cast<int>(members_.size()); ++i) {
    for (const int j : tree.Find(boxes[i])) {
      // Two segments can find each other from both sides, so the pair is taken only where i < j: 4
      // and 6 are checked at i = 4 and skipped at i = 6. A border edge takes whatever it finds, as
      // a segment with a lower number would otherwise be missed. A segment never checks itself.
      if (i < j || !members_[i].isSegment) check(members_[std::min(i, j)].edge[0], members_[std::max(i, j)].edge[0]);
    }
  }
}

// Gathers the ends of members by vertex, then puts each star in order and records in places_ where
// each end went. An edge that closes on one vertex has both ends in the same star.
void VyrFaceArrangement::BuildStars() {
  std::unordered_map<const VyrVertex*, int> starOf;
  for (int i = 0; i < static_cast<int>(members_.size()); ++i) {
    VyrVertex* ends[2];
    members_[i].edge[0].edge->GetVertices(ends[0], ends[1]);
    for (const int end : {0, 1}) {
      if (!ends[end]) throw VyrTopOpIntError(15, "TopOpIntBadTopology");
      const auto [star, isNew] = starOf.emplace(ends[end], static_cast<int>(stars_.size()));
      if (isNew) stars_.emplace_back();
      stars_[star->second].push_back({i, end});
    }
  }
  places_.resize(members_.size());
  for (int number = 0; number < static_cast<int>(stars_.size()); ++number) {
    // A copy, because the star is overwritten in its new order while the old one is still being
    // read.
    const Star given = stars_[number];
    // One or two ends have only one cyclic order, so they need no sorting; a single end uses just
    // the first entry.
    std::vector<int> order{0, 1};
    if (given.size() > 2) {
      VyrSpokes spokes(surface_);
      for (const auto& [member, end] : given) spokes.Add(members_[member].edge[0], end);
      order = spokes.Sort();
    }
    for (int position = 0; position < static_cast<int>(given.size()); ++position) {
      const auto& [member, end] = stars_[number][position] = given[order[position]];
      places_[member][end] = {number, position};
    }
  }
}

std::vector<std::vector<VyrFaceArrangement::Half>> VyrFaceArrangement::WalkLoops() {
  // Numbers from an earlier walk would make the sides look visited.
  for (Member& member : members_) member.loop[0] = member.loop[1] = -1;
  std::vector<std::vector<Half>> loops;
  for (int i = 0; i < static_cast<int>(members_.size()); ++i) {
    for (const int side : {0, 1}) {
      if (!members_[i].isUsed[side] || members_[i].loop[side] >= 0) continue;
      const int number = static_cast<int>(loops.size());
      std::vector<Half>& loop = loops.emplace_back();
      Half at{i, side};
      // Each half is marked as it is taken, so the walk ends at the first half that already has a
      // loop; this must be the one it began with.
      for (; members_[at.member].loop[at.side] < 0; at = GetNext(at)) {
        members_[at.member].loop[at.side] = number;
        loop.push_back(at);
      }
      // Edges that run together from a vertex, though they are not one, have no order round it.
      if (at.member != i || at.side != side) throw VyrSubdPropagatePositionIntError(0x20008);
    }
  }
  return loops;
}

// Side 0 arrives at the edge's end and side 1 at its start, hence 1 - side. With four ends,
// position 1 and a positive orientation, the ends tried are 0, 3, 2, 1; with a negative one 2, 3,
// 0, 1. The last step is the edge itself, so the walk turns back at the free end of a segment.
VyrFaceArrangement::Half VyrFaceArrangement::GetNext(const Half& half) const {
  const Place& back = places_[half.member][1 - half.side];
  const Star& star = stars_[back.star];
  const int count = static_cast<int>(star.size());
  for (int step = 1; step <= count; ++step) {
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
    // Testing one side is enough, since a segment's sides are set and cleared together. Border
    // edges stay even if one loop has both their sides, as a seam may.
    if (!member.isSegment || !member.isUsed[0] || member.loop[0] != member.loop[1]) continue;
    member.isUsed[0] = member.isUsed[1] = false;
    idle_.Append(member.edge[0].edge);
    any = true;
  }
  return any;
}

// Relies on the outer loop being first in the region: it is created with 1, all others with -1.
// The uses go in as they were walked, each with its side and its own p-curve, which keeps the two
// sides of a seam apart.
VyrFace* VyrMakeFace(VyrBody* body, VyrSurface* surface, short orientation, const VyrFaceArrangement::Region& region) {
  VyrFace* const face = body->CreateFace(surface, orientation);
  for (const VyrFaceArrangement::Loop& uses : region) {
    VyrLoop* const loop = body->CreateLoop(&uses == &region.front() ? 1 : -1);
    face->AddDomain(loop);
    for (const VyrFaceArrangement::Use& use : uses) loop->AddCell(use.edge.edge, use.side, 0, use.edge.pcurve);
  }
  return face;
}
