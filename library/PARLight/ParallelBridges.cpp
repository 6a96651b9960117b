// Bridges over twisted stretches of a parallel: the edges beside them are cut where they meet.
#include <algorithm>
#include <deque>

#include "PrimitiveFactories.h"
#include "SplitFactories.h"
#include "VyrBody.h"
#include "VyrCrvLimits.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrGeoFactory.h"
#include "VyrHybSplit.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrScratch.h"
#include "VyrTopParallelCx2.h"
#include "VyrTryConfusionCrvCrv.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

// Wires of their own, in order.
class Pieces {
public:
  explicit Pieces(VyrGeoFactory* factory) : factory_(factory) {}

  void Add(VyrBody* body) { bodies_.emplace_back(factory_, body); }
  // Both ends of the range count, from 1 on. An empty range adds no body, so callers may pass 1 to
  // 0 when nothing comes before the first edge.
  void AddCells(const VyrDomain* wire, int first, int last) {
    if (first > last) return;
    Add(factory_->CreateBody());
    VyrBody* const body = bodies_.back().Get();
    VyrWire* const part = body->CreateWire();
    for (int i = first; i <= last; ++i) {
      short orientation = 1;
      VyrCell* const edge = wire->GetCell(i, &orientation);
      part->AddCell(edge, orientation);
    }
    body->AddDomain(part, 3);
  }
  // The bodies are the caller's from here on, in the order in which they were added.
  VyrListPtrVyrBody Release() {
    VyrListPtrVyrBody released;
    for (VyrScratch<VyrBody>& body : bodies_) released.Append(body.Keep());
    return released;
  }

private:
  VyrGeoFactory* factory_;
  std::deque<VyrScratch<VyrBody>> bodies_;
};

}  // namespace

// Extremity 0 asks about both ends of the stretch, 1 or 2 about that end alone. Below the version
// level both are looked at whatever was asked.
int VyrTopParallelCx2::HasExtremityOutOfMatter(VyrEdge* const (&edges)[2], const short (&orientations)[2],
                                               int extremity) {
  const bool asksOne =
      extremity && VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Parallel_RoundConfusion);
  for (const int end : {0, 1}) {
    if (asksOne && end != extremity - 1) continue;
    // The outer end along the wire, not along the edge: for the last edge with orientation -1 that
    // is its start vertex.
    const bool isStart = (end == 0) == (orientations[end] > 0);
    if (ComputeInMatterAtVertex(isStart ? edges[end]->GetStartVertex() : edges[end]->GetEndVertex()) < 1) return 1;
  }
  return 0;
}

// True when a single overlap with one of the two neighbours covers the whole edge.
bool VyrTopParallelCx2::LiesAlongNeighbour(VyrDomain* wire, int position) {
  VyrGeoFactory* const factory = GetFactory();
  const int count = wire->GetNbCells();
  // Numbers wrap round on a closed wire: of 5 edges, 0 gives (0 - 1 + 5) % 5 + 1 = 5, and 6 gives
  // 1. On an open one a missing neighbour comes back null, and the answer is false.
  const auto getEdge = [&](int at) {
    return static_cast<VyrEdge*>(wire->GetCell(wire->IsClosed() ? (at - 1 + count) % count + 1 : at));
  };
  VyrEdge *const edge = getEdge(position), *const neighbours[2] = {getEdge(position - 1), getEdge(position + 1)};
  if (!neighbours[0] || !neighbours[1]) return false;
  const double resolution = factory->GetResolution();
  return std::any_of(neighbours, neighbours + 2, [&](VyrEdge* neighbour) {
    const std::unique_ptr<VyrTryConfusionCrvCrv> common(
        VyrCreateTryConfusionCrvCrv(factory, GetSoftwareConfiguration(), edge->GetCurve(), edge->GetLimits(),
                                    neighbour->GetCurve(), neighbour->GetLimits(), resolution));
    common->Run();
    if (common->GetNumberOfConfusions() != 1) return false;
    common->BeginningConfusion();
    common->NextConfusion();
    VyrCrvParam low, high;
    // Asked for on the edge's own curve, so that they compare with its limits.
    common->GetConfusionLimits(edge->GetCurve(), low, high);
    return VyrCrvLimits(low, high).IsContaining(edge->GetLimits(), resolution);
  });
}

// Smooth means here that the wire turns by less than a right angle at both joints of the edge: a
// turn of 90 degrees gives a product of 0 and fails. The first and last place of the wire have no
// joint to test and pass.
bool VyrTopParallelCx2::GoesOnSmoothly(VyrDomain* wire, int position) {
  const auto* const chain = static_cast<VyrWire*>(wire);
  const auto isSmoothAfter = [&](int edge) {
    return edge < 1 || edge == wire->GetNbCells() ||
           chain->GetTangentAtEnd(edge, -1) * chain->GetTangentAtEnd(edge + 1, 1) >= GetFactory()->GetResolution();
  };
  return isSmoothAfter(position - 1) && isSmoothAfter(position);
}

// Keeps the wire outside the twisted stretch, with both neighbours shortened to their cuts, and
// has the pieces assembled. Neighbours of which nothing stays are counted in nbRemoved.
VyrBody* VyrTopParallelCx2::SplitBeforeAndAfterTwist(VyrDomain* wire, const TwistNeighbour& before,
                                                     const TwistNeighbour& after, int& nbRemoved,
                                                     VyrListPtrVyrGeometry& deletedCells, VyrKroJournalList* journal,
                                                     VyrKroJournalList* localJournal, bool reports, double tolerance) {
  VyrGeoFactory* const factory = GetFactory();
  if (VyrIsMissing({factory, wire})) return nullptr;
  const double resolution = factory->GetResolution();
  const bool isNew = VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Parallel_Journal_UnknownCells);
  VyrTopData data(GetSoftwareConfiguration(), isNew && localJournal ? localJournal : journal);

  // The rest of a neighbour between its cut and its end away from the stretch.
  const auto addRest = [&](Pieces& pieces, const TwistNeighbour& one, bool isBefore) {
    if (!one.edge) return;
    // The ends are in the order of the edge's curve, so orientation decides: the far end of the
    // neighbour before is ends[0] when it runs with the wire, ends[1] when reversed. For the one
    // after it is the other way round.
    const bool startsFar = isBefore == (one.orientation > 0);
    const VyrPointOnEdgeCurve *const far = one.ends[startsFar ? 0 : 1], *const near = one.ends[startsFar ? 1 : 0];
    const auto isCutAt = [&](const VyrPointOnEdgeCurve* end) {
      return end && one.cut->GetMathPoint().DistanceTo(end->GetMathPoint()) <= resolution;
    };
    // Cut at its near end only, the neighbour stays whole: it is not split and not listed as
    // deleted. One so short that both ends lie at the cut falls through and is removed.
    if (one.cut && !isCutAt(far) && isCutAt(near)) return pieces.AddCells(wire, one.position, one.position);
    deletedCells.Append(one.edge);
    if (!one.cut || isCutAt(far)) {
      ++nbRemoved;
      return;
    }
    Pieces whole(factory);
    whole.AddCells(wire, one.position, one.position);
    const VyrListPtrVyrBody edgeBody = whole.Release();
    // Release has given the body up, so it needs a holder again while the split uses it.
    const VyrScratch<VyrBody> held(factory, edgeBody[1]);
    // Has no journal, so that making the cutting point leaves no entry there.
    VyrTopData silent(GetSoftwareConfiguration());
    const VyrScratch<VyrBody> point(factory, VyrCreateVertex(factory, &silent, one.cut));
    // AddCells kept the orientation, so the sides follow the wire: the part ahead of the cut stays
    // of the neighbour before, the part behind it of the one after.
    const std::unique_ptr<VyrHybSplit> split(VyrCreateTopSplitWire(
        factory, &data, edgeBody[1], point.Get(), isBefore ? NEGATIVE_NEGATIVE_SIDE : POSITIVE_POSITIVE_SIDE));
    split->Run();
    VyrBody* const rest = split->GetResult();
    if (!rest) return;
    pieces.Add(rest);
    if (!reports) return;
    auto* const vertex = static_cast<VyrVertex*>(point.Get()->GetDomain(1)->GetCell(1));
    VyrVertex *first = nullptr, *last = nullptr;
    rest->GetDomain(1)->GetExtremities(first, last);
    VyrKroJournalList* const report = isNew ? localJournal : journal;
    // Only a vertex that did not become an end of the rest is reported here.
    if (report && vertex != first && vertex != last) report->ReportCreation({}, vertex);
    deletedCells.Append(vertex);
  };

  Pieces pieces(factory);
  const int count = wire->GetNbCells();
  // With 6 edges and a stretch over 6 and 1, the neighbours are 5 and 2: what stays is the rest of
  // 2, then 3 to 4, then the rest of 5.
  if (before.edge && after.edge && after.position < before.position) {
    // The stretch holds the start of a closed wire.
    addRest(pieces, after, false);
    pieces.AddCells(wire, after.position + 1, before.position - 1);
    addRest(pieces, before, true);
  } else {
    // A neighbour without an edge adds no rest, but its position still bounds the cells that are
    // kept.
    pieces.AddCells(wire, 1, before.position - 1);
    addRest(pieces, before, true);
    addRest(pieces, after, false);
    pieces.AddCells(wire, after.position + 1, count);
  }
  return AssembleBeforeAndAfterTwist(factory, &data, pieces.Release(), localJournal, reports, tolerance);
}
