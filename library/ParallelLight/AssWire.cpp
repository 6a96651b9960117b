/*
 * Joins a piece before and a piece after to a result wire and puts the joined body in its place.
 * AssWire chooses the way: an empty result collects the domains of the pieces, a point gives way
 * to a piece, and a wire goes to JoinToWire. There WireJoiner first tries Chain, which merges the
 * two end vertices; where that returns null, Join runs a full assembly and Turn corrects where the
 * wire starts and how it runs. The first domain of a body is the one that counts, so empty ones
 * are dropped from the front first.
 */
#include "AssWire.h"

#include <algorithm>
#include <memory>

#include "HybridFactories.h"
#include "InputOrder.h"
#include "VyrBody.h"
#include "VyrCreateTopAssemble.h"
#include "VyrCrvParam.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrHybAssemble.h"
#include "VyrHybIntersect.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrScratch.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopData.h"
#include "VyrTopToolsDuplicateDomains.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"
#include "VyrWire.h"
#include "VyrWithReason.h"
#include "WireExtremities.h"

namespace {

struct Ends {
  VyrMathPoint start, end;
};

Ends GetEnds(const VyrBody* body) {
  Ends ends;
  VyrDomain* const domain = body->GetDomain(1);
  // For anything but a wire both points stay as they were constructed.
  if (domain && domain->GetDimension() == 1) {
    GetMathWireExtremity(static_cast<VyrWire*>(domain), 3, ends.start, ends.end);
  }
  return ends;
}

bool IsWire(const VyrBody* body) {
  // Only the first domain is looked at; a null or empty body is no wire.
  const VyrDomain* const domain = body ? body->GetDomain(1) : nullptr;
  return domain && domain->GetDimension() == 1;
}

// Over a gap of the shell, from one edge to the next.
bool Jumps(const VyrBody* body, double resolution) {
  const auto* const wire = static_cast<VyrWire*>(body->GetDomain(1));
  VyrMathPoint last;
  for (int i = 1; i <= wire->GetNbCells(); ++i) {
    short sense = 1;
    const auto* const edge = static_cast<VyrEdge*>(wire->GetCell(i, &sense));
    VyrCrvParam start, end;
    edge->GetEndParams(start, end);
    // An edge used backwards is entered at its end, so its parameters change places.
    if (sense < 0) std::swap(start, end);
    // The first edge has none before it to compare with. If one edge ends at x = 1 and the next
    // begins at x = 1.5, the gap of 0.5 counts as a jump.
    if (i > 1 && edge->GetCurve()->EvalPoint(start).DistanceTo(last) > resolution) return true;
    last = edge->GetCurve()->EvalPoint(end);
  }
  return false;
}

short GetFirstSense(const VyrBody* body) {
  short sense = 1;
  if (const VyrDomain* const domain = body->GetDomain(1)) domain->GetCell(1, &sense);
  return sense;
}

void DropEmptyDomains(VyrBody* body) {
  while (body->GetNbDomains() && !body->GetDomain(1)->GetNbCells()) body->RemoveDomain(body->GetDomain(1), 1);
}

VyrBody* CopyFirstDomain(VyrGeoFactory* factory, VyrBody* from) {
  VyrBody* const body = factory->CreateBody();
  body->AddDomain(from->GetDomain(1), 3);
  return body;
}

// Keeps the caller's journal, which may be null, apart from silent_, which carries only the
// configuration. Steps run with silent_ leave no trace in that journal.
class WireJoiner {
public:
  WireJoiner(VyrGeoFactory* factory, const VyrTopData& topData)
      : factory_(factory), silent_(topData.GetSoftwareConfiguration()), journal_(topData.GetJournal()) {}

  VyrBody* Join(VyrListPtrVyrBody bodies, double tolerance) {
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(
        journal_ ? new VyrKroJournalList(silent_.GetSoftwareConfiguration()) : nullptr);
    VyrTopData data(silent_.GetSoftwareConfiguration(), journal.get());
    const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory_, &data, &bodies));
    if (VyrIsMissing({join.get()})) throw VyrTopOpIntError("TopOpInNull");
    join->SetTolerance(tolerance);
    join->SetFreezeMode(VyrBodyFreezeOff);  // the next junction may carry the wire on
    join->Run();
    VyrBody* const joined = join->GetResult();
    if (!joined) throw VyrTopOpIntError("TopOpInNull");
    // The join writes to a journal of its own, which is passed on only now, so a failed join adds
    // nothing to the caller's.
    if (journal_) journal_->InsertJournal(journal.get());
    DropEmptyDomains(joined);
    return joined;
  }

  // Wires without jumps that go on in one another share a vertex there. Null for others, which take a join.
  VyrBody* Chain(VyrBody* first, VyrBody* second) {
    // Journals of older models tell also of the cells that a join makes on the way.
    if (journal_ && !VyrIsAtLevel(silent_.GetSoftwareConfiguration(), VyrKroVersionLevel_Parallel_Journal_UnknownCells))
      return nullptr;
    if (!IsWire(first) || !IsWire(second) || first->GetNbDomains() != 1 || second->GetNbDomains() != 1) return nullptr;
    const double resolution = factory_->GetResolution();
    const Ends ends[2] = {GetEnds(first), GetEnds(second)};
    // The end of the first must meet the start of the second and nothing else may touch. Wires
    // from 0 to 5 and from 5 to 9 pass; if the second led back to 0, there would be two contacts,
    // and one merge would not do.
    if (first->GetDomain(1)->IsClosed() || second->GetDomain(1)->IsClosed() ||
        ends[0].end.DistanceTo(ends[1].start) > resolution || ends[0].start.DistanceTo(ends[1].end) <= resolution ||
        Jumps(first, resolution) || Jumps(second, resolution)) {
      return nullptr;
    }

    // As in a join, the vertex of the first input keeps its place.
    const bool keepsFirst = VyrOrderInputs({first, second})[1] == first;
    const VyrScratch<VyrBody> copies(factory_, factory_->CreateBody());
    // Merging changes vertices, which frozen cells do not allow, hence the copies.
    const VyrWire* const wires[2] = {Open(first, copies.Get()), Open(second, copies.Get())};
    // The last vertex of the first wire and the first vertex of the second are the two that meet.
    VyrVertex *kept = wires[0]->GetVertex(wires[0]->GetNbCells()), *merged = wires[1]->GetVertex(0);
    if (!keepsFirst) std::swap(kept, merged);
    VyrTopData data(silent_.GetSoftwareConfiguration(), journal_);
    VyrTopologicalOperator(factory_, &data).MergeVertices(kept, merged);
    if (journal_) journal_->ReportDeletion({kept});

    VyrScratch<VyrBody> body(factory_, factory_->CreateBody());
    VyrWire* const chain = body.Get()->CreateWire();
    // The edges of the first wire go in before those of the second and keep their senses, so the
    // chain runs as its parts did.
    for (const VyrWire* const wire : wires) {
      for (int i = 1; i <= wire->GetNbCells(); ++i) {
        short sense = 1;
        VyrCell* const edge = wire->GetCell(i, &sense);
        chain->AddCell(edge, sense);
      }
    }
    body.Get()->AddDomain(chain, 3);
    return body.Keep();
  }

  // The joined wire is to start where its first part does, and a closed one to run as that did.
  void Turn(VyrScratch<VyrBody>& joined, const VyrMathPoint& start, bool runsBack) {
    const double resolution = factory_->GetResolution();
    const Ends ends = GetEnds(joined.Get());
    const bool startsThere = ends.start.DistanceTo(start) < resolution;
    const bool endsThere = ends.end.DistanceTo(start) < resolution;
    // Two cases go on from here: an open wire that ends where it should start, and a closed one
    // that runs back. A closed wire starts and ends at the same point, so only runsBack can tell.
    if (!endsThere || (startsThere && !runsBack)) return;
    VyrScratch<VyrBody> turned(factory_, factory_->CreateBody());
    const std::unique_ptr<VyrTopToolsDuplicateDomains> duplicate(
        VyrCreateTopToolsDuplicateDomains(joined.Get(), 1, 3, {}, &silent_, turned.Get(), 1));
    duplicate->Run();
    joined.Replace(turned.Keep());
  }

private:
  // The wire, or a copy of a frozen one.
  const VyrWire* Open(VyrBody* from, VyrBody* copies) {
    auto* const wire = static_cast<VyrWire*>(from->GetDomain(1));
    VyrListPtrVyrCell cells;
    wire->GetAllCells(cells);
    // A wire without frozen cells is returned itself, and Chain then merges vertices on it
    // directly.
    if (std::none_of(cells.begin(), cells.end(), [](const VyrCell* cell) { return cell->IsFrozen(); })) return wire;
    VyrTopData data(silent_.GetSoftwareConfiguration(), journal_);
    const std::unique_ptr<VyrSmartBodyDuplicator> copier(copies->CreateSmartDuplicator(from, &data));
    copier->SetFullDuplication(1);
    copier->Run();
    return static_cast<VyrWire*>(copier->GetImage(wire));
  }

  VyrGeoFactory* factory_;
  VyrTopData silent_;
  VyrKroJournalList* journal_;
};

void RequireOneContact(VyrGeoFactory* factory, const VyrTopData& topData, VyrBody* first, VyrBody* second) {
  VyrTopData silent(topData.GetSoftwareConfiguration());
  const std::unique_ptr<VyrHybIntersect> intersect(VyrCreateTopIntersect(factory, &silent, first, second));
  intersect->Run();
  const VyrScratch<VyrBody> common(factory, intersect->GetResult());
  // Two contacts give two domains and are refused. A null result passes, as there is nothing to
  // count.
  if (common.Get() && common.Get()->GetNbDomains() != 1)
    throw VyrWithReason(VyrTopOpInError(46, "TopOpInParallelExtrapolation"),
                        "pieces of the parallel meet at several places");
}

// What was built so far is only the image of a point.
VyrBody* JoinToVertex(VyrGeoFactory* factory, VyrBody* before, VyrBody* after) {
  // The piece after takes precedence; the one before is used only if there is no other. With
  // neither, null tells AssWire to leave the result alone.
  if (!after) return before ? CopyFirstDomain(factory, before) : nullptr;
  if (!IsWire(after)) throw VyrTopOpIntError("TopOpInNull");
  return CopyFirstDomain(factory, after);
}

VyrBody* JoinToWire(VyrGeoFactory* factory, const VyrTopData& topData, VyrBody* before, VyrBody* wire, VyrBody* after,
                    bool keepsSense) {
  WireJoiner joiner(factory, topData);
  VyrScratch<VyrBody> joined(factory, nullptr);
  if (before) {
    if (!VyrIsAtLevel(topData.GetSoftwareConfiguration(), VyrKroVersionLevel_CornerOnSupport_OffsetOrient)) {
      RequireOneContact(factory, topData, before, wire);
    }
    // Must come before Chain and GetEnds, which read the first domain. It changes the bodies that
    // were passed in.
    DropEmptyDomains(before);
    DropEmptyDomains(wire);
    joined.Replace(joiner.Chain(before, wire));
    if (!joined.Get()) {
      const Ends first = GetEnds(before);
      const bool runsBack = !keepsSense && GetFirstSense(wire) == -1;
      // The tolerance is the gap itself, so that the join can reach across it.
      joined.Replace(joiner.Join({wire, before}, GetEnds(wire).start.DistanceTo(first.end)));
      joiner.Turn(joined, first.start, runsBack);
    }
  }
  if (after) {
    // The piece after is joined to what the first step made, or to the wire itself if there was no
    // piece before.
    VyrBody* const present = joined.Get() ? joined.Get() : wire;
    DropEmptyDomains(present);
    if (VyrBody* const chain = joiner.Chain(present, after)) {
      joined.Replace(chain);
      return joined.Keep();
    }
    const Ends ends = GetEnds(present);
    const bool runsBack = !keepsSense && GetFirstSense(present) == -1;
    VyrListPtrVyrBody parts;
    for (VyrBody* const part : {present, after}) {
      // A body that is not a wire is left out. If only one part remains, it is copied instead of
      // joined.
      if (IsWire(part)) parts.Append(part);
    }
    if (!parts.Size()) throw VyrTopOpIntError("TopOpInNull");
    constexpr double kMargin = 0.1;
    const double gap = ends.end.DistanceTo(GetEnds(after).start);
    // A tenth of the resolution is added, so that rounding does not leave the gap just out of
    // reach. A gap of 0.05 with a resolution of 0.001 gives 0.0501.
    joined.Replace(parts.Size() == 2 ? joiner.Join(parts, gap + kMargin * factory->GetResolution())
                                     : CopyFirstDomain(factory, parts[1]));
    joiner.Turn(joined, ends.start, runsBack);
  }
  // Callers go on with one wire: what lies too far away to be joined would be lost.
  if (joined.Get() && joined.Get()->GetNbDomains() > 1)
    throw VyrWithReason(VyrTopOpInError(46, "TopOpInParallelExtrapolation"),
                        "pieces of the parallel lie too far apart to be joined");
  return joined.Keep();
}

}  // namespace

void AssWire(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* pieceBefore, VyrBody*& result, VyrBody* pieceAfter,
             int, int keep) {
  if (VyrIsMissing({factory, topData})) return;
  if (result && result->GetNbDomains()) {
    VyrBody* const joined = result->GetDomain(1)->GetDimension() == 0
                                ? JoinToVertex(factory, pieceBefore, pieceAfter)
                                : JoinToWire(factory, *topData, pieceBefore, result, pieceAfter, keep != 0);
    // Null means there was nothing to join, and the result stays.
    if (!joined) return;
    // The old result goes only once the joined body exists; after an exception the caller still
    // has it.
    factory->Remove(result);
    result = joined;
    return;
  }
  for (const VyrBody* const piece : {pieceBefore, pieceAfter}) {
    for (VyrDomain* const domain : VyrDomainsOf(piece)) {
      // Created with the first domain found, so a null result stays null when the pieces hold
      // none. The domains of the piece before come first.
      if (!result) result = factory->CreateBody();
      result->AddDomain(domain, 3);
    }
  }
}
