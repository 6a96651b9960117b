/*
 * Cuts the edges and faces of one body, within a domain or a single face, where guest cells are
 * linked as lying on them. Work rises by dimension: vertices split edges or replace corners, then
 * edges replace the stretches they run along, then faces are parted along edges. Later steps need
 * the common vertices that earlier ones make. FindCuts reads the links anew for each step, and
 * BecomeBarrier removes those of a cut that was dealt with, so it is not found twice. Cells
 * replaced on the way are followed to their successors through heirs_ and borders_.
 */
#include "VyrDisconnector.h"

#include <array>

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrComputeUVTolerance.h"
#include "VyrContactNodes.h"
#include "VyrCutErrors.h"
#include "VyrDomainCuts.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrFewList.h"
#include "VyrGeoFactory.h"
#include "VyrHostedRun.h"
#include "VyrLoop.h"
#include "VyrLyingLinks.h"
#include "VyrPCurve.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTouchMarks.h"
#include "VyrVertex.h"

namespace {
// What one body holds was found apart.
bool AreApart(const VyrVertex& guest, const VyrVertex& other, const VyrBody* cut) {
  VyrListPtrVyrBody bodies;
  guest.GetBodies(bodies);
  // The cut body is left out, since it may hold the guest by now, and its own vertices would then
  // count as apart from it.
  return std::ranges::any_of(bodies, [&](const VyrBody* body) { return body != cut && other.IsIn(body); });
}

// Those by guests of one dimension on supports of one dimension.
template <class Cuts>
Cuts Select(const Cuts& cuts, int guestDimension, int supportDimension) {
  Cuts selected;
  std::ranges::copy_if(cuts, std::back_inserter(selected), [&](const auto& cut) {
    return cut.guest->GetDimension() == guestDimension && cut.support->GetDimension() == supportDimension;
  });
  return selected;
}

}  // namespace

VyrDisconnector::VyrDisconnector(VyrBody* body, VyrDomain* domain, VyrKroJournalList* journal)
    : body_(body),
      scope_(domain),
      owner_(domain),
      isInBody_(domain->IsIn(body)),
      borders_(body, journal, domain->IsIn(body) ? nullptr : domain),
      faces_(body, journal, domain->IsIn(body) ? nullptr : domain) {}

// The shell may be null. Then there is no owner_, borders_ works on the face alone, and
// BecomeBarrier records nothing with VyrDomainCuts.
VyrDisconnector::VyrDisconnector(VyrBody* body, VyrFace* face, VyrShell* shell, VyrKroJournalList* journal)
    : body_(body),
      scope_(face),
      owner_(shell),
      borders_(body, journal, shell ? static_cast<VyrTopology*>(shell) : face),
      faces_(shell ? body : nullptr, journal, shell) {}

std::vector<VyrDisconnector::Cut> VyrDisconnector::FindCuts() const {
  std::vector<Cut> cuts;
  const VyrTouchMarks* const marks = VyrTouchMarks::Get(body_->GetFactory());
  if (!marks) return cuts;
  VyrListPtrVyrCell guests;
  // Cuts come out support by support, and FindPartedFaces relies on this grouping. For a support,
  // a guest gives one cut at most, from its first link there that is active and not seen from
  // outside scope_.
  for (VyrCell* const support : marks->GetCarriersIn(scope_)) {
    guests.RemoveAll();
    support->GetLyingLinks().GetGuests(guests);
    for (VyrCell* const guest : guests) {
      const VyrLyingLinks& links = guest->GetLyingLinks();
      for (int i = 1; const VyrLyingLink* const link = links.GetLink(i); ++i) {
        if (link->support != support || !link->active || (link->seenFrom && !link->seenFrom->IsIn(scope_))) continue;
        cuts.push_back({guest, support, link->place});
        break;
      }
    }
  }
  return cuts;
}

// Cells that other domains of the body share are cut there too.
void VyrDisconnector::TellNeighbours(const VyrTopology& support, VyrCell* barrier) const {
  for (const VyrUse& use : support.GetHolders()) {
    if (use.holder->GetRole() == VyrTopology::kDomain) {
      auto* const domain = static_cast<VyrDomain*>(use.holder);
      const bool isLike = domain->GetSpaceDimension() == 3 && domain->GetDimension() == owner_->GetDimension();
      if (isLike && domain != owner_ && domain->IsIn(body_)) VyrDomainCuts::Get(domain, true)->AddBarrier(barrier);
      // The climb ends at a domain of space dimension 3, told or not. Other holders are passed
      // through to reach the domains above them. As owner_ is dereferenced on the way, it must be
      // set.
      if (domain->GetSpaceDimension() == 3) continue;
    }
    TellNeighbours(*use.holder, barrier);
  }
}

void VyrDisconnector::BecomeBarrier(const Cut& cut) {
  barriers_.insert(cut.guest);
  if (owner_) VyrDomainCuts::Get(owner_, true)->AddBarrier(cut.guest);
  if (isInBody_) TellNeighbours(*cut.support, cut.guest);
  VyrLyingLinks& links = cut.guest->GetLyingLinks();
  // Counting down keeps the positions still to be visited valid while links are removed. All links
  // to this support go, whatever they are seen from, or the next FindCuts could report the cut
  // again.
  for (int i = links.GetNbLinks(); i > 0; --i) {
    const VyrLyingLink* const link = links.GetLink(i);
    if (link->support == cut.support) links.Remove(link->support, link->seenFrom);
  }
}

// ---- Vertices

void VyrDisconnector::AddEnds(const Cut& along, std::vector<Cut>& onVertices, std::vector<Cut>& onEdges) const {
  // An edge that lies along another must later share both end vertices with it, so each end is
  // turned into a cut of its own: at a corner of the border if one is there, otherwise at a point
  // on the border. Only the first link with an end point is used; without one nothing is added.
  VyrLyingLinks& links = along.guest->GetLyingLinks();
  const VyrLyingLink* link = nullptr;
  for (int i = 1; i <= links.GetNbLinks() && !link; ++i) {
    const VyrLyingLink* const one = links.GetLink(i);
    if (one->support == along.support && (one->endPoints[0] || one->endPoints[1])) link = one;
  }
  if (!link) return;
  auto* const border = static_cast<VyrEdge*>(along.support);
  const double resolution = border->GetTolerance().GetResolution();
  VyrVertex *ends[2], *corners[2];
  static_cast<VyrEdge*>(along.guest)->GetVertices(ends[0], ends[1]);
  border->GetVertices(corners[0], corners[1]);
  for (VyrVertex* const end : ends) {
    if (!end || end == corners[0] || end == corners[1]) continue;
    const auto isThere = [&](const auto* place) {
      return place && place->GetMathPoint().DistanceTo(end->GetMathPoint()) < kVyrOnePlace * resolution;
    };
    const auto isKnown = [&](const Cut& cut) { return cut.guest == end; };
    if (std::any_of(onVertices.begin(), onVertices.end(), isKnown)) continue;
    VyrVertex* corner = isThere(corners[0]) ? corners[0] : isThere(corners[1]) ? corners[1] : nullptr;
    // A corner that was named may lie as far as the edge's gap.
    for (const int k : {0, 1}) {
      const VyrCell* const named = link->endSupports[k];
      if (corner || !isThere(link->endPoints[k])) continue;
      if (named == corners[0] || named == corners[1]) corner = corners[named == corners[0] ? 0 : 1];
    }
    if (corner) {
      onVertices.push_back({end, corner, nullptr});
      continue;
    }
    // This is asked only after no corner was found. An end already known on some edge can
    // therefore still be added at a corner above.
    if (std::any_of(onEdges.begin(), onEdges.end(), isKnown)) continue;
    // Which end point belongs to which end is settled by distance, not by position in the array.
    for (VyrPointOnEdgeCurve* const point : link->endPoints) {
      if (!isThere(point)) continue;
      onEdges.push_back({end, border, point});
      break;
    }
  }
}

void VyrDisconnector::CutAtVertices() {
  // The cuts are gathered before anything is changed, because cutting the edges and replacing the
  // vertices removes links.
  const std::vector<Cut> cuts = FindCuts();
  std::vector<Cut> onVertices = Select(cuts, 0, 0), onEdges = Select(cuts, 0, 1);
  const std::vector<Cut> stretches = Select(cuts, 1, 1);
  mayHaveStretches_ = !stretches.empty();
  for (const Cut& along : stretches) AddEnds(along, onVertices, onEdges);
  // Iterating over the hash map would give no dependable order, so edges are cut in the order in
  // which they were first met.
  std::vector<VyrEdge*> order;
  std::unordered_map<VyrEdge*, std::vector<Cut>> cutsOfEdges;
  for (const Cut& cut : onEdges) {
    auto* const edge = static_cast<VyrEdge*>(cut.support);
    if (cutsOfEdges[edge].empty()) order.push_back(edge);
    cutsOfEdges[edge].push_back(cut);
  }
  VyrTagSet corners;  // that others are to replace
  for (const Cut& cut : onVertices) corners.Insert(cut.support->GetTag());
  // Edges are split while the old corners still stand; the corners passed along keep CutEdge from
  // exchanging one that is replaced just below.
  for (VyrEdge* const edge : order) CutEdge(edge, cutsOfEdges[edge], corners);
  for (const Cut& cut : onVertices) {
    BecomeBarrier(cut);
    ReplaceVertex(static_cast<VyrVertex*>(cut.support), static_cast<VyrVertex*>(cut.guest));
  }
  // This waits for all replacements, because an edge may become closed only when its second end is
  // replaced. The guest may have been replaced as well, hence GetPresent.
  for (const Cut& cut : onVertices) DropShrunkEdges(GetPresent(static_cast<VyrVertex*>(cut.guest)));
}

namespace {
// Of an edge closed on the vertex: beside a joined corner its ends may be apart from that.
bool LeavesPlaceOf(const VyrEdge& edge, const VyrVertex& vertex) {
  const double reach = VyrContactNodes::kReach * vertex.GetTolerance().GetResolution();
  const auto getDistance = [&](double ratio) {
    VyrCrvParam at;
    at.SetParam(ratio, edge.GetLimits());
    return edge.GetCurve()->EvalPoint(at).DistanceTo(vertex.GetMathPoint());
  };
  // The middle must lie farther out than the reach plus the larger gap at the ends. With a reach
  // of 0.01 and gaps of 0.002 and 0.005, a middle 0.012 away is not beyond 0.015, so the edge
  // counts as shrunk.
  return getDistance(0.5) > reach + std::max(getDistance(0), getDistance(1));
}
}  // namespace

void VyrDisconnector::DropShrunkEdges(VyrVertex* vertex) {
  VyrListPtrVyrCell edges;
  vertex->GetBoundedCells(scope_, edges);
  for (VyrCell* const cell : edges) {
    if (cell->GetDimension() != 1) continue;
    auto* const edge = static_cast<VyrEdge*>(cell);
    if (edge->GetStartVertex() != edge->GetEndVertex() || LeavesPlaceOf(*edge, *vertex)) continue;
    bool isNeeded = false;  // for a face keeps two edges at least
    // One holder with two uses or fewer is enough to keep the edge, even if its other holders
    // could spare it.
    for (const VyrUse& use : edge->GetHolders()) isNeeded = isNeeded || use.holder->GetUses().Size() <= 2;
    if (isNeeded) continue;
    newEdges_.Remove(edge);
    borders_.ReplaceEdge(edge, {});
  }
}

VyrVertex* VyrDisconnector::GetPresent(VyrVertex* vertex) const {
  // The chain is followed to its end: if A gave way to B and B to C, A leads to C. It cannot run
  // in a circle, because ReplaceVertex links only two different vertices that have no heir yet.
  for (auto next = heirs_.find(vertex); next != heirs_.end(); next = heirs_.find(vertex)) vertex = next->second;
  return vertex;
}

void VyrDisconnector::ReplaceVertex(VyrVertex* old, VyrVertex* by) {
  old = GetPresent(old);
  by = GetPresent(by);
  if (old == by) return;
  borders_.ReplaceVertex(old, by);
  heirs_[old] = by;
}

std::vector<VyrSubstitution::Stop> VyrDisconnector::FindStops(VyrEdge* edge, const std::vector<Cut>& cuts) {
  short orientation = 1;
  VyrEdgeCurve* const curve = edge->GetCurve(&orientation);
  std::vector<std::pair<double, VyrSubstitution::Stop>> places;
  for (const Cut& cut : cuts) {
    auto* const vertex = static_cast<VyrVertex*>(cut.guest);
    auto* point = static_cast<VyrPointOnEdgeCurve*>(cut.place);
    // A cut without a place falls back on the point that the vertex itself has on this edge. If
    // neither can be expressed on the edge's curve, the cut fails with an error.
    if (!point) point = vertex->GetPointOnEdge(edge);
    VyrCrvParam at;
    if (!point || !point->GetCrvParamOn(curve, at)) throw VyrTopOpIntError(15, "TopOpIntBadTopology");
    // The factor makes the order follow the edge and not its curve: with orientation -1,
    // parameters 0.2 and 0.7 become -0.2 and -0.7, so the stop at 0.7 comes first. Stops at equal
    // parameters keep the order of the cuts.
    places.push_back({at.GetParam() * orientation, {vertex, point}});
    // Finding the stops thus also uses up the links, including those of stops that CutEdge then
    // skips or exchanges.
    BecomeBarrier(cut);
  }
  std::ranges::stable_sort(places, {}, &std::pair<double, VyrSubstitution::Stop>::first);
  std::vector<VyrSubstitution::Stop> stops;
  for (const auto& [at, stop] : places) stops.push_back(stop);
  return stops;
}

// All at once: piece by piece, the journal would lead through all pieces before the last one.
void VyrDisconnector::CutEdge(VyrEdge* edge, const std::vector<Cut>& cuts, const VyrTagSet& corners) {
  const double resolution = edge->GetTolerance().GetResolution();
  std::vector<VyrSubstitution::Stop> kept;
  std::vector<std::pair<VyrVertex*, VyrVertex*>> exchanges;
  VyrVertex* ends[2];  // of what is left to cut
  edge->GetVertices(ends[0], ends[1]);
  // Stops are taken along the edge, and ends[0] moves on to the last one kept. Suppose an edge
  // from 0 to 10 and a closeness of 0.01: a stop at 0.005 takes the place of the start, one at 4
  // splits the edge, and one at 9.995 takes the place of the end. Two pieces result, with no tiny
  // ones beside the ends.
  for (const VyrSubstitution::Stop& stop : FindStops(edge, cuts)) {
    if (stop.vertex == ends[0] || stop.vertex == ends[1]) continue;
    const VyrMathPoint place = stop.point->GetMathPoint();
    const auto isMet = [&](const VyrVertex* vertex) {
      // An end that is a corner to be replaced anyway is not exchanged, nor one that shares
      // another body with the stop, as those two must stay distinct.
      return place.DistanceTo(vertex->GetMathPoint()) < kVyrOnePlace * resolution &&
             !corners.Contains(vertex->GetTag()) && !AreApart(*stop.vertex, *vertex, body_);
    };
    if (VyrVertex* const met = isMet(ends[0]) ? ends[0] : isMet(ends[1]) ? ends[1] : nullptr) {
      exchanges.emplace_back(met, stop.vertex);
      // Later stops are compared with the new vertex. On an edge closed at the met vertex both
      // entries change.
      std::ranges::replace(ends, met, stop.vertex);
      continue;
    }
    // A vertex is noted once, when it splits for the second time; FindPinchedFaces starts from
    // these.
    if (++cutsAt_[stop.vertex] == 2) pinches_.push_back(stop.vertex);
    kept.push_back(stop);
    ends[0] = stop.vertex;
  }
  if (!kept.empty()) {
    const VyrListPtrVyrEdge pieces = borders_.SplitEdge(edge, kept).edges;
    piecesOfEdges_[edge] = pieces;
    newEdges_.Append(pieces);
  }
  // Exchanges follow the split because the vertex to be replaced may be a stop that the split has
  // only just put in.
  for (const auto& [old, by] : exchanges) ReplaceVertex(old, by);
}

// ---- Edges along edges

void VyrDisconnector::ReplaceStretches() {
  if (!mayHaveStretches_) return;
  VyrTagSet replacing;
  // The links are read again, since CutAtVertices may have split the borders. It must have run
  // before, both for this and to set mayHaveStretches_.
  for (const Cut& cut : Select(FindCuts(), 1, 1)) {
    auto* const guest = static_cast<VyrEdge*>(cut.guest);
    auto* const border = static_cast<VyrEdge*>(cut.support);
    VyrVertex *start = nullptr, *end = nullptr, *from = nullptr, *to = nullptr;
    guest->GetVertices(start, end);
    border->GetVertices(from, to);
    // Where both edges are closed at the same vertex both tests hold, and the chain then gets
    // sense 1.
    const bool runsAlong = start == from && end == to, runsAgainst = start == to && end == from;
    if (!runsAlong && !runsAgainst) throw VyrSubdPropagatePositionIntError(kVyrWiresDoNotMeet);
    BecomeBarrier(cut);
    VyrEdgeChain chain;
    chain.edges.Append(guest);
    chain.senses.Append(runsAlong ? 1 : -1);
    borders_.ReplaceEdge(border, chain);
    newEdges_.Append(guest);
    // A guest that replaces a second border now stands where two edges were, so a face between
    // them may be folded onto it.
    if (!replacing.Insert(guest->GetTag())) folds_.push_back(guest);
  }
}

// ---- Faces

void VyrDisconnector::LayBeside(const VyrEdge& old, VyrListPtrVyrEdge& edges) {
  VyrListPtrVyrCell faces;
  // The faces round the old edge are those the new edges will bound, so each new edge needs an
  // image on every one of their surfaces. Open may return another edge, which is why the list is
  // changed in place.
  old.GetBoundedCells(scope_, faces);
  for (VyrEdge*& edge : edges) {
    const auto liesOn = [&](const VyrCell* face) {
      return edge->GetCurve()->GetPCurve(static_cast<const VyrFace*>(face)->GetSurface()) != nullptr;
    };
    // What is frozen takes no image.
    if (!std::ranges::all_of(faces, liesOn)) edge = borders_.Open(edge);
  }
  VyrLayOnFaces(edges, faces);
}

namespace {
bool IsPole(const VyrVertex& vertex, VyrSurface* surface) {
  VyrSurParam at;
  surface->GetParam(vertex.GetMathPoint(), at);
  double step = 0;
  bool isPoleU = false, isPoleV = false;
  const double resolution = vertex.GetTolerance().GetResolution();
  VyrComputeUVTolerance::VyrGetUVTolerance(nullptr, surface, at, resolution, step, isPoleU, isPoleV);
  return isPoleU || isPoleV;
}

// Position from which a loop with other edges, too, runs along one of these and at once back; 0 for none. A seam does
// so at a pole, and stays.
int FindSpur(const VyrLoop& loop, VyrSurface* surface, const VyrListPtrVyrEdge& edges) {
  const int count = loop.GetNbCells();
  // A loop of two edges or fewer is never searched, so an edge that makes up the whole loop stays.
  for (int i = 1; count > 2 && i <= count; ++i) {
    short there = 0, back = 0;
    auto* const edge = static_cast<VyrEdge*>(loop.GetCell(i, &there));
    // The position after the last is the first: with 4 cells, cell 4 is compared with cell 1.
    if (loop.GetCell(i % count + 1, &back) != edge || there != -back || !edges.Locate(edge)) continue;
    if (!IsPole(there == 1 ? *edge->GetEndVertex() : *edge->GetStartVertex(), surface)) return i;
  }
  return 0;
}
}  // namespace

// Where one edge has taken the place of two that followed each other round a face, nothing of it is between them.
void VyrDisconnector::DropSpurs(const VyrListPtrVyrEdge& united) {
  VyrListPtrVyrCell faces;
  for (const VyrEdge* const edge : united) edge->GetBoundedCells(scope_, faces);
  for (const VyrCell* const cell : faces) {
    const auto* const face = static_cast<const VyrFace*>(cell);
    for (int i = 1; VyrLoop* const loop = face->GetDomain(i); ++i) {
      // Removing one pair can bring another together, so the search starts over until none is
      // found.
      while (const int there = FindSpur(*loop, face->GetSurface(), united)) {
        const int back = there % loop->GetNbCells() + 1;
        // The larger position goes first, or the smaller removal would shift it. For a spur at 4
        // of 4 cells, back is 1, and cell 4 goes before cell 1.
        loop->RemoveCell(std::max(there, back));
        loop->RemoveCell(std::min(there, back));
      }
    }
  }
}

void VyrDisconnector::UniteEdges(const VyrNarrowRegions& narrow) {
  VyrListPtrVyrEdge united;
  for (const auto& [replaced, by, isDrawnAnew] : narrow.GetExchanges()) {
    // An earlier exchange may have replaced either side of this one, so both are brought up to
    // date first. The chain is copied for that reason.
    VyrEdge* const old = borders_.GetPresent(replaced);
    VyrEdgeChain chain = by;
    for (VyrEdge*& edge : chain.edges) edge = borders_.GetPresent(edge);
    if (isDrawnAnew) LayBeside(*old, chain.edges);
    newEdges_.Remove(old);
    borders_.ReplaceEdge(old, chain);
    for (VyrEdge* const edge : chain.edges) united.AppendIfAbsent(edge);
  }
  DropSpurs(united);
  // Of a tip without width nothing is left.
  for (VyrEdge* const edge : narrow.GetLeftOver()) {
    if (edge->IsGivenUp()) continue;
    newEdges_.Remove(edge);
    edge->GetFactory()->GiveUp(edge);
  }
}

// Edges that pass each other closely may be cut at one place: a face between them falls apart there.
VyrListPtrVyrFace VyrDisconnector::FindPinchedFaces() const {
  VyrListPtrVyrFace pinched;
  for (VyrVertex* const vertex : pinches_) {
    VyrListPtrVyrCell edges, faces;
    GetPresent(vertex)->GetBoundedCells(scope_, edges);
    std::unordered_map<const VyrCell*, int> ends;
    for (VyrCell* const edge : edges) {
      if (edge->GetDimension() != 1) continue;
      faces.RemoveAll();
      edge->GetBoundedCells(scope_, faces);
      for (VyrCell* const face : faces) {
        // A border that passes the vertex once brings two edges of the face to it, so the fourth
        // edge shows a second pass. Counts start anew at each vertex, and the exact comparison
        // reports a face once there.
        if (face->GetDimension() == 2 && ++ends[face] == 4) pinched.AppendIfAbsent(static_cast<VyrFace*>(face));
      }
    }
  }
  return pinched;
}

std::vector<std::pair<VyrFace*, VyrListPtrVyrEdge>> VyrDisconnector::FindFolds() const {
  std::vector<std::pair<VyrFace*, VyrListPtrVyrEdge>> folds;
  for (VyrEdge* const edge : folds_) {
    VyrListPtrVyrCell faces;
    edge->GetBoundedCells(scope_, faces);
    for (VyrCell* const cell : faces) {
      auto* const face = static_cast<VyrFace*>(cell);
      if (edge->GetSideInFace(face) != 2) continue;
      // Each face gets one entry with all its folded edges, because FindPartedFaces assigns the
      // list as a whole and a second entry would overwrite the first.
      const auto known = std::ranges::find(folds, face, &std::pair<VyrFace*, VyrListPtrVyrEdge>::first);
      if (known == folds.end()) {
        folds.push_back({face, {edge}});
      } else {
        known->second.AppendIfAbsent(edge);
      }
    }
  }
  return folds;
}

struct VyrDisconnector::PartedFace {
  explicit PartedFace(VyrFace* parted) : face(parted), surface(parted->GetSurface(&orientation)) {}

  void FindRegions() {
    VyrFaceArrangement arrangement(surface, orientation);
    std::vector<VyrEdgeOnSurface> segments;
    segments.reserve(cuts.size());
    for (const Cut& cut : cuts) {
      auto* const edge = static_cast<VyrEdge*>(cut.guest);
      // A cut without a place uses the image that the guest's curve already has on this surface.
      VyrGeometry* const place = cut.place ? cut.place : edge->GetCurve()->GetPCurve(surface);
      segments.emplace_back(edge, static_cast<VyrPCurve*>(place));
    }
    arrangement.AddParted(*face, segments, folds);
    regions = arrangement.Run();
    idle = arrangement.GetIdleSegments();
  }
  bool IsParted() const {
    // A fold alone is reason enough. Without cuts the face was only pinched and must fall into
    // several regions. Otherwise one working guest suffices: with 3 cuts and 2 idle guests it is
    // parted, with 3 idle ones it is not.
    if (folds.Size()) return true;
    return cuts.empty() ? regions.size() > 1 : idle.Size() != static_cast<int>(cuts.size());
  }

  VyrFace* face;
  // This must be declared before surface, whose initializer writes the real orientation here; the
  // other way round, the 1 would overwrite it.
  short orientation = 1;
  VyrSurface* surface;
  VyrFewList<Cut, 2> cuts{};
  VyrListPtrVyrEdge folds{};
  std::vector<VyrFaceArrangement::Region> regions{};
  VyrListPtrVyrEdge idle{};  // guests that part nothing
};

std::vector<VyrDisconnector::PartedFace> VyrDisconnector::FindPartedFaces() {
  std::vector<PartedFace> parted;
  for (const Cut& cut : Select(FindCuts(), 1, 2)) {
    auto* const face = static_cast<VyrFace*>(cut.support);
    // Comparing with the last entry is enough because the cuts of one face follow each other.
    if (parted.empty() || parted.back().face != face) parted.emplace_back(face);
    parted.back().cuts.push_back(cut);
  }
  // The reference holds only until the next call, since adding a face may move the entries.
  const auto require = [&](VyrFace* face) -> PartedFace& {
    const auto known = std::ranges::find(parted, face, &PartedFace::face);
    return known == parted.end() ? parted.emplace_back(face) : *known;
  };
  for (VyrFace* const face : FindPinchedFaces()) require(face);
  for (auto& [face, edges] : FindFolds()) require(face).folds = std::move(edges);
  return parted;
}

void VyrDisconnector::PartFaces() {
  std::vector<PartedFace> parted = FindPartedFaces();
  for (PartedFace& one : parted) {
    VyrHostedRun::Ask();
    one.FindRegions();
  }
  std::erase_if(parted, [](const PartedFace& one) { return !one.IsParted(); });
  for (const PartedFace& one : parted) {
    for (const Cut& cut : one.cuts) {
      auto* const edge = static_cast<VyrEdge*>(cut.guest);
      // An idle guest keeps its link and does not become a barrier.
      if (one.idle.Locate(edge)) continue;
      BecomeBarrier(cut);
      newEdges_.Append(edge);
    }
  }
  std::vector<std::pair<VyrFace*, VyrListPtrVyrFace>> replaced;
  // It is created after the loop above so that barriers_ already contains the guests that part
  // faces.
  VyrNarrowRegions narrow(body_, scope_, barriers_);
  for (const PartedFace& one : parted) {
    VyrListPtrVyrFace pieces = MakePieces(one, narrow);
    piecesOfFaces_[one.face] = pieces;
    replaced.emplace_back(one.face, std::move(pieces));
  }
  // All faces are replaced in one call, and edges are united only afterwards, when the new pieces
  // are in place. Folded pieces are sought last, by the edges they have then.
  faces_.ReplaceFaces(replaced);
  UniteEdges(narrow);
  DropFoldedPieces(replaced);
}

void VyrDisconnector::DropFoldedPieces(const std::vector<std::pair<VyrFace*, VyrListPtrVyrFace>>& parted) {
  std::vector<std::pair<VyrFace*, VyrListPtrVyrFace>> folded;
  for (const auto& [face, pieces] : parted) {
    if (!VyrAs<VyrPlane>(face->GetSurface())) continue;  // others may have nothing but seams
    for (VyrFace* const piece : pieces) {
      const VyrListPtrVyrEdge edges = VyrCellsOf<VyrEdge>(piece);
      // A single edge with another side keeps the piece. One without edges would be dropped too.
      if (std::ranges::any_of(edges, [&](VyrEdge* edge) { return edge->GetSideInFace(piece) != 2; })) continue;
      piecesOfFaces_[face].Remove(piece);
      folded.emplace_back(piece, VyrListPtrVyrFace());
    }
  }
  // An empty list of successors takes the piece away without putting anything in its place.
  faces_.ReplaceFaces(folded);
}

VyrListPtrVyrFace VyrDisconnector::MakePieces(const PartedFace& parted, VyrNarrowRegions& narrow) const {
  constexpr std::size_t kFewLoops = 4;
  VyrListPtrVyrFace pieces;
  for (const VyrFaceArrangement::Region& region : parted.regions) {
    // A region that narrow takes over gets no face. If this happens to all regions, the parted
    // face is replaced by nothing.
    if (narrow.Add(region)) continue;
    const VyrFaceArrangement::Region open = narrow.CloseSlits(region);
    if (open.empty()) continue;  // nothing but slits
    pieces.Append(VyrMakeFace(body_, parted.surface, parted.orientation, open));
    // It has most loops in common with the parted face, whose border stands ready now.
    if (region.size() > kFewLoops) VyrFaceBorder::Get(pieces[pieces.Size()]);
  }
  return pieces;
}

VyrListPtrVyrFace VyrDisconnector::GetPieces(VyrFace* face) const {
  // The map is keyed by the face as it stood when it was parted, so the face asked for is first
  // brought up to date. A face never parted is its own only piece, while an empty list means that
  // nothing of it remained.
  VyrFace* const present = borders_.GetPresent(face);
  const auto found = piecesOfFaces_.find(present);
  return found == piecesOfFaces_.end() ? VyrListPtrVyrFace{present} : found->second;
}
