/*
 * Cuts copies of wires into pieces where they touch one another or pass the same vertex again, and
 * then takes out the pieces that double others, turn back on themselves, form knots within gaps or
 * lie in bands. CutWires fills body_ with the pieces and has to run before the Drop methods, which
 * all remove wires from that one body. Pairs of overlapping edges are found on the copies held by
 * crossings_, and FindWire leads from such an edge to its piece. The Drop methods gather their
 * wires first and remove them at the end, since counts and positions in body_ change with each
 * removal.
 */
#include "ParallelPieces.h"

#include <algorithm>
#include <map>
#include <unordered_set>

#include "ParallelChecks.h"
#include "ParallelJunction.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrExtremityCode.h"
#include "VyrIsAtLevel.h"
#include "VyrKroJournalList.h"
#include "VyrLengthOfEdges.h"
#include "VyrNurbsCurve.h"
#include "VyrPNurbsCurve.h"
#include "VyrPoint.h"
#include "VyrShellGaps.h"
#include "VyrVertex.h"
#include "VyrWire.h"

ParallelPieces::ParallelPieces(VyrGeoFactory* factory, const VyrTopData& data, const ParallelCrossings& crossings)
    : factory_(factory),
      journal_(data.GetJournal()),
      crossings_(crossings),
      configuration_(data.GetSoftwareConfiguration()),
      body_(factory, factory->CreateBody()) {}

namespace {

// The wire's own vertex at that place, null when there is none; a piece of no length has no vertices at all.
const VyrVertex* FindVertex(const VyrWire* wire, const VyrVertex* vertex, double resolution) {
  // A shared vertex is the quick case. Otherwise the first vertex of the wire that is nearer than
  // the resolution stands for it, so that callers can compare pointers from there on.
  if (vertex->IsIn(wire)) return vertex;
  // A wire of n cells has the vertices 0 to n, hence the <=. The second condition keeps vertex 0
  // from being asked for when there are no cells.
  for (int i = 0; i <= wire->GetNbCells() && wire->GetNbCells(); ++i) {
    const VyrVertex* const own = wire->GetVertex(i);
    if (own->GetMathPoint().DistanceTo(vertex->GetMathPoint()) < resolution) return own;
  }
  return nullptr;
}

// Of the middle of one edge from the other one. Their parameters need not run alike.
double GetDistanceBeside(const VyrEdge* edge, const VyrEdge* other) {
  // One point is enough only because the callers compare edges that already share both end
  // vertices. It says nothing of edges that merely cross near the middle.
  VyrCrvParam middle;
  middle.SetParam(0.5, edge->GetLimits());
  return VyrGetDistanceFrom(*other, edge->GetCurve()->EvalPoint(middle));
}

bool IsSpline(const VyrEdge* edge) {
  const VyrCurve* const curve = edge->GetCurve()->GetReferenceCurve();
  return VyrAs<VyrPNurbsCurve>(curve) || VyrAs<VyrNurbsCurve>(curve);
}

// The edge of a wire that runs along a stretch: among those between the same vertices the nearest one.
VyrEdge* FindAlong(const VyrWire* wire, const VyrEdge* stretch, bool& runsAlike) {
  const VyrVertex *const start = stretch->GetStartVertex(), *const end = stretch->GetEndVertex();
  VyrEdge* nearest = nullptr;
  double least = 0;
  for (int i = 1; i <= wire->GetNbCells(); ++i) {
    const VyrVertex *const from = wire->GetVertex(i - 1), *const to = wire->GetVertex(i);
    // Both directions between the two vertices count. Two arcs that close a circle pass this test
    // alike, and only the distance at the middle tells which one lies along the stretch.
    if ((from != start || to != end) && (from != end || to != start)) continue;
    auto* const edge = static_cast<VyrEdge*>(wire->GetCell(i));
    const double distance = GetDistanceBeside(stretch, edge);
    if (nearest && distance >= least) continue;
    nearest = edge;
    least = distance;
    // Set together with the nearest edge, so it describes the one returned. When nothing is found
    // it keeps the caller's value.
    runsAlike = from == start;
  }
  return nearest;
}

}  // namespace

// Along an overlap each edge is a piece by itself, so that the edges of both wires can be compared. A wire that crosses
// itself is cut each time that it passes the vertex.
void ParallelPieces::CutWires() {
  // One set for each copy, with the copy's own vertices in it, as the parts are cut by comparing
  // pointers.
  std::vector<std::unordered_set<const VyrVertex*>> cuts(crossings_.GetNbCopies());
  for (const ParallelCrossings::Contact& contact : crossings_.GetContacts()) {
    for (const VyrVertex* const vertex : VyrCellsOf<VyrVertex>(contact.common)) {
      for (const int piece : contact.pieces) {
        // FindVertex may give null here. That does no harm in the set, since no vertex of a wire
        // compares equal to it.
        cuts[piece].insert(FindVertex(crossings_.GetCopy(piece), vertex, factory_->GetResolution()));
      }
    }
  }
  for (int piece = 0; piece < crossings_.GetNbCopies(); ++piece) {
    const VyrWire* const copy = crossings_.GetCopy(piece);
    std::unordered_set<const VyrVertex*> passed;
    // Vertex 0 of a closed wire is its last vertex too. Counting both would make the mere closing
    // look like a second pass and cut there.
    for (int i = copy->IsClosed() ? 1 : 0; i <= copy->GetNbCells(); ++i) {
      if (!passed.insert(copy->GetVertex(i)).second) cuts[piece].insert(copy->GetVertex(i));
    }
    VyrWire* part = nullptr;
    // With five edges and cuts at vertices 2 and 3 the parts are edges 1 to 2, edge 3, and edges 4
    // to 5. The last edge ends its part in any case, so a closed wire is also parted at its first
    // vertex, even without a cut there.
    for (int i = 1; i <= copy->GetNbCells(); ++i) {
      short sense = 1;
      VyrCell* const edge = copy->GetCell(i, &sense);
      if (!part) part = body_.Get()->CreateWire();
      // The sense is taken over from the copy, so that a part runs the same way as the wire it
      // comes from.
      part->AddCell(edge, sense);
      if (i < copy->GetNbCells() && !cuts[piece].contains(copy->GetVertex(i))) continue;
      body_.Get()->AddDomain(part, 3);
      part = nullptr;
    }
  }
}

// Collects the ends of the copies that were not made by a cut. The entries of pieces have to match
// the copies by index. An end shared by two copies is listed once.
void ParallelPieces::FindExtremities(const std::vector<VyrRelimitPiece>& pieces) {
  for (int piece = 0; piece < crossings_.GetNbCopies(); ++piece) {
    VyrVertex* ends[2] = {nullptr, nullptr};
    crossings_.GetCopy(piece)->GetExtremities(ends[0], ends[1]);
    const int codes[2] = {pieces[piece].startCode, pieces[piece].endCode};
    for (const int k : {0, 1}) {
      if (ends[k] && codes[k] != VyrExtremityCut) extremities_.AppendIfAbsent(ends[k]);
    }
  }
}

// ---- Overlaps

std::vector<ParallelPieces::Pair> ParallelPieces::FindPairs() const {
  // Each edge of a common stretch is looked up on both copies. Index k means the same copy in
  // edges, pieces and along.
  std::vector<Pair> pairs;
  for (const ParallelCrossings::Contact& contact : crossings_.GetContacts()) {
    // Along itself a piece has single edges there, which are compared as confused ones.
    if (contact.common->GetDimension() != 1 || contact.pieces[0] == contact.pieces[1]) continue;
    for (const VyrEdge* const stretch : VyrCellsOf<VyrEdge>(contact.common)) {
      bool along[2] = {true, true};
      VyrEdge* edges[2];
      for (const int k : {0, 1}) edges[k] = FindAlong(crossings_.GetCopy(contact.pieces[k]), stretch, along[k]);
      // A stretch without a matching edge on one of the copies yields no pair, and both sides stay
      // as they are.
      if (!edges[0] || !edges[1]) continue;
      // Only the relation of the two edges to each other matters: if both run against the stretch,
      // they still run alike.
      pairs.push_back({{edges[0], edges[1]},
                       {contact.pieces[0], contact.pieces[1]},
                       along[0] == along[1],
                       static_cast<const VyrWire*>(contact.common)});
    }
  }
  return pairs;
}

// Only the first cell of each wire is looked at, which is enough for edges that CutWires has made
// pieces by themselves. For an edge further inside a wire, or one whose wire has been dropped, the
// result is null.
VyrWire* ParallelPieces::FindWire(const VyrEdge* edge) const {
  for (int i = 1; i <= body_.Get()->GetNbDomains(); ++i) {
    if (body_.Get()->GetDomain(i)->GetCell(1) == edge) return static_cast<VyrWire*>(body_.Get()->GetDomain(i));
  }
  return nullptr;
}

// Accepts the null that FindWire may give, and passes over wires that are not in the body, so
// callers need not filter their lists.
void ParallelPieces::Drop(const VyrListPtrVyrWire& wires) {
  for (VyrWire* const wire : wires) {
    if (wire && wire->IsIn(body_.Get())) body_.Get()->RemoveDomain(wire, 1);
  }
}

// Edges that run along one another, on any number of pieces, cancel out in pairs of opposite senses. Of those that are
// left the last one stands for all.
void ParallelPieces::DropSurplus(const std::vector<Pair>& pairs) {
  // The sense is relative to the first edge of the bundle, which has 1. Only products and sums of
  // senses within one bundle mean something.
  struct Member {
    VyrEdge* edge;
    int sense;
  };
  std::vector<std::vector<Member>> bundles;
  // Gives the index of the bundle that holds the edge, and its sense there. For an unknown edge
  // the result is -1 and the sense keeps the 1 it was set to.
  const auto findBundle = [&](const VyrEdge* edge, int& sense) {
    for (std::size_t i = 0; i < bundles.size(); ++i) {
      for (const Member& member : bundles[i]) {
        if (member.edge != edge) continue;
        sense = member.sense;
        return static_cast<int>(i);
      }
    }
    return -1;
  };
  for (const Pair& pair : pairs) {
    int senses[2] = {1, 1}, found[2];
    for (const int k : {0, 1}) found[k] = findBundle(pair.edges[k], senses[k]);
    const int relation = pair.runsAlike ? 1 : -1;
    if (found[0] < 0 && found[1] < 0) {
      bundles.push_back({{pair.edges[0], 1}, {pair.edges[1], relation}});
    } else if (found[0] < 0 || found[1] < 0) {
      // The new edge gets the known one's sense times the relation: beside an edge of sense -1,
      // one that runs opposite to it gets 1.
      const int known = found[0] < 0 ? 1 : 0;
      bundles[found[known]].push_back({pair.edges[1 - known], senses[known] * relation});
    } else if (found[0] != found[1]) {
      // The second bundle is turned to fit the first. If the edges have the senses -1 and 1 and
      // run alike, the factor is -1, and the second edge becomes -1 like its partner. If both
      // edges are in one bundle already, there is nothing to add.
      for (const Member& member : bundles[found[1]]) {
        bundles[found[0]].push_back({member.edge, member.sense * senses[0] * senses[1] * relation});
      }
      // Emptied, so that its edges are found only in the bundle they moved to. The loop below
      // passes over it.
      bundles[found[1]].clear();
    }
  }
  VyrListPtrVyrWire dropped;
  VyrListPtrVyrGeometry deleted;
  for (const std::vector<Member>& bundle : bundles) {
    // Senses 1, 1 and -1 give 1, so one edge of sense 1 stays. Senses 1 and -1 give 0, no edge is
    // kept and all of the bundle goes.
    int sum = 0;
    for (const Member& member : bundle) sum += member.sense;
    // Lines and circles are kept before splines.
    VyrEdge* kept = nullptr;
    for (const Member& member : bundle) {
      // The kept edge has the sense that prevails. A later edge replaces it unless that would put
      // a spline in place of a line or circle: of line, spline, circle the circle stays.
      if (member.sense * sum > 0 && (!kept || !IsSpline(member.edge) || IsSpline(kept))) kept = member.edge;
    }
    for (const Member& member : bundle) {
      if (member.edge == kept) continue;
      dropped.Append(FindWire(member.edge));
      // With an edge left to stand for it, a dropped one is reported as changed into that edge,
      // not as deleted. Deletion is for bundles that vanish whole.
      if (kept && journal_) {
        journal_->ReportModification({member.edge}, {kept});
      } else {
        deleted.Append(member.edge);
      }
    }
  }
  Drop(dropped);
  if (journal_) journal_->ReportDeletion(deleted);
}

// Pieces against each other both go, unless one of them is the way on at the end where more pieces meet.
void ParallelPieces::DropSurplusOfThickWire(const std::vector<Pair>& pairs) {
  VyrListPtrVyrWire dropped;
  VyrListPtrVyrGeometry deleted;
  for (const Pair& pair : pairs) {
    VyrVertex *start = nullptr, *end = nullptr;
    pair.overlap->GetExtremities(start, end);
    // Counts the cells that meet at each end of the overlap in the cut body. As nothing is removed
    // before the loop is over, all pairs see the same counts, whatever their order.
    const int atStart = start ? start->GetNbBoundedCells(body_.Get()) : 0;
    const int atEnd = end ? end->GetNbBoundedCells(body_.Get()) : 0;
    // Edges that run alike lose the first and keep the second. Opposite ones both go, as long as
    // the counts at the two ends are equal.
    bool drops[2] = {true, !pair.runsAlike};
    if (!pair.runsAlike && atStart != atEnd) {
      const VyrVertex* const busy = atStart > atEnd ? start : end;
      const VyrWire* const first = crossings_.GetCopy(pair.pieces[0]);
      // With three cells at the start and two at the end, the start is the busy one. If the first
      // piece begins there, its edge goes and the second's stays; if it ends there, it is the
      // other way round. If it does neither, both stay.
      drops[0] = busy == first->GetVertex(0);
      drops[1] = !drops[0] && busy == first->GetVertex(first->GetNbCells());
    }
    for (const int k : {0, 1}) {
      if (!drops[k]) continue;
      dropped.Append(FindWire(pair.edges[k]));
      deleted.Append(pair.edges[k]);
    }
  }
  Drop(dropped);
  if (journal_) journal_->ReportDeletion(deleted);
}

void ParallelPieces::DropOverlaps(bool thickWire) {
  const std::vector<Pair> pairs = FindPairs();
  // Needs both the option and a model of that level. Otherwise thick wires are treated like all
  // others.
  if (thickWire && VyrIsAtLevel(configuration_, VyrKroVersionLevel_Parallel_ThickWireImpl)) {
    DropSurplusOfThickWire(pairs);
  } else {
    DropSurplus(pairs);
  }
}

void ParallelPieces::DropReturns() {
  VyrListPtrVyrWire returns;
  for (VyrDomain* const domain : VyrDomainsOf(body_.Get())) {
    auto* const wire = static_cast<VyrWire*>(domain);
    // Edges are compared two by two, 1 with 2 and 3 with 4, so an odd number cannot be a return.
    bool isReturn = wire->GetNbCells() % 2 == 0;
    for (int k = 1; k < wire->GetNbCells() && isReturn; k += 2) {
      auto *const edge = static_cast<VyrEdge*>(wire->GetCell(k)), *const next =
                                                                      static_cast<VyrEdge*>(wire->GetCell(k + 1));
      // Two different edges have to come back to the vertex they left and also lie on each other
      // at the middle. Without the second test a circle of two arcs would be taken for a return.
      isReturn = edge == next || (wire->GetVertex(k - 1) == wire->GetVertex(k + 1) &&
                                  GetDistanceBeside(edge, next) < factory_->GetResolution());
    }
    if (isReturn) returns.Append(wire);
  }
  Drop(returns);
}

// Finds single edges that lie on each other without a contact between two copies to tell of it, as
// where a piece runs along itself. Wires of several edges and closed ones are left alone.
void ParallelPieces::DropConfusedEdges() {
  std::map<std::pair<unsigned int, unsigned int>, VyrListPtrVyrWire> wiresBetween;
  std::vector<Pair> pairs;
  for (VyrDomain* const domain : VyrDomainsOf(body_.Get())) {
    auto* const wire = static_cast<VyrWire*>(domain);
    if (wire->GetNbCells() != 1 || wire->IsClosed()) continue;
    auto* const edge = static_cast<VyrEdge*>(wire->GetCell(1));
    const VyrVertex *const start = wire->GetVertex(0), *const end = wire->GetVertex(1);
    // The tags are put in order, so wires in either direction between two vertices share an entry.
    // The references from minmax are copied into the key within this statement and must not be
    // kept longer.
    VyrListPtrVyrWire& others = wiresBetween[std::minmax(start->GetTag(), end->GetTag())];
    for (VyrWire* const other : others) {
      auto* const beside = static_cast<VyrEdge*>(other->GetCell(1));
      if (GetDistanceBeside(beside, edge) >= factory_->GetResolution()) continue;
      // No pieces and no overlap are known here. DropSurplus reads neither, unlike
      // DropSurplusOfThickWire.
      pairs.push_back({{beside, edge}, {}, other->GetVertex(0) == start, nullptr});
    }
    // Each wire is compared with all earlier ones. Three confused edges thus give three pairs, and
    // the third finds both its edges in one bundle.
    others.Append(wire);
  }
  DropSurplus(pairs);
}

// Removes runs of pieces that come back to their start within a way so short that the gaps of the
// support explain it.
void ParallelPieces::DropKnotsInGaps(VyrBody* support) {
  const int count = body_.Get()->GetNbDomains();
  // After the last one comes the first: the pieces of a closed wire begin anywhere.
  const auto getWire = [&](int i) { return static_cast<VyrWire*>(body_.Get()->GetDomain((i - 1) % count + 1)); };
  // The last wire of a way that comes back to its start; 0 for none.
  const auto findLast = [&](int first) {
    const VyrVertex *const start = getWire(first)->GetVertex(0), *end = start;
    // Follows wires as long as each begins where the one before ended, at most once round. The
    // result may be greater than the count, which getWire allows for.
    for (int i = first; i < first + count && getWire(i)->GetVertex(0) == end; ++i) {
      end = getWire(i)->GetVertex(getWire(i)->GetNbCells());
      if (end == start) return i;
    }
    return 0;
  };
  const auto isInGap = [&, widest = GetWidestGap(support)](int first, int last) {
    double length = 0, gap = 0;
    for (int i = first; i <= last; ++i) {
      const VyrWire* const wire = getWire(i);
      for (int v = 0; v <= wire->GetNbCells(); ++v) {
        gap = std::max({gap, VyrGetGapUnder(wire->GetVertex(v), support), GetJump(*wire->GetVertex(v))});
      }
      length += VyrGetLengthOfEdges(wire);
      // Where ends were moved to meet over a gap, curves may turn back beside it.
      constexpr double kThereAndBack = 4;  // widths, over a corner of four faces
      // The way may be as long as the greater of two limits, one from the gaps and jumps met so
      // far, the other from the widest gap of the support. With a widest gap of 0.01, at least
      // 0.04 is allowed.
      if (length > std::max(kVyrLongestWayAcross * gap, kThereAndBack * widest)) return false;
    }
    return true;
  };
  VyrListPtrVyrWire knots;
  for (int i = 1; i <= count; ++i) {
    const int last = findLast(i);
    if (!last || !isInGap(i, last)) continue;
    // A knot of all wires is kept, since nothing would be left. With five wires, a knot from 4 to
    // 6 takes wires 4, 5 and 1, and wire 1 may be in the list already from a knot at the
    // beginning.
    for (int k = i; k <= last && last - i + 1 < count; ++k) knots.AppendIfAbsent(getWire(k));
    i = last;
  }
  Drop(knots);
}

// Removes a wire only when all places tested on all its edges are held by bands. Different places
// may lie in different bands, and one place outside is enough to keep the wire.
void ParallelPieces::DropInBands(const std::vector<OffsetBand>& bands) {
  const auto isInBand = [&](const VyrMathPoint& place) {
    return std::ranges::any_of(bands, [&](const OffsetBand& band) { return band.Holds(place); });
  };
  VyrListPtrVyrWire dropped;
  for (VyrDomain* const domain : VyrDomainsOf(body_.Get())) {
    const bool isInMatter = std::ranges::all_of(VyrCellsOf<VyrEdge>(domain), [&](const VyrEdge* edge) {
      return std::ranges::all_of(OffsetBand::GetPlacesInside(*edge), isInBand);
    });
    if (isInMatter) dropped.Append(static_cast<VyrWire*>(domain));
  }
  Drop(dropped);
}
