// Edges that run against the offset wire: they are bridged, kept or cut out.
#include <algorithm>
#include <cmath>

#include "ParallelChecks.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCompositeLaw.h"
#include "VyrCreateTopAssemble.h"
#include "VyrDistanceMinPtCrv.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrExtremityCode.h"
#include "VyrGeoFactory.h"
#include "VyrHybAssemble.h"
#include "VyrIntersectionEdgeCrvEdgeCrv.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrScratch.h"
#include "VyrTopDistanceTool.h"
#include "VyrTopParallelCx2.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrWire.h"
#include "VyrWireTopOp.h"

namespace {

using Positions = std::vector<int>;

// Last entry of the run that starts at an entry.
std::size_t FindEndOfRun(const Positions& twisted, std::size_t from) {
  while (from + 1 < twisted.size() && twisted[from + 1] == twisted[from] + 1) ++from;
  // With twisted positions 3, 4, 5, 9 and a start at entry 0 the result is entry 2, that of
  // position 5. The positions must be sorted, or a run would seem to end early.
  return from;
}

// Copies the edges from `first` to `last`, both included and counted from 1, with their
// orientations. The wire is created in the body but not yet one of its domains: the caller has to
// add it.
VyrWire* AddPart(VyrBody* body, const VyrDomain* wire, int first, int last) {
  VyrWire* const part = body->CreateWire();
  for (int i = first; i <= last; ++i) {
    short orientation = 1;
    VyrCell* const edge = wire->GetCell(i, &orientation);
    part->AddCell(edge, orientation);
  }
  return part;
}

// A closed wire may start anywhere. It is made to start behind a run, and between two other edges where there are such,
// so that no run goes over the start.
VyrWire* TurnStart(VyrBody* scratch, const VyrDomain* wire, Positions& twisted) {
  const int count = wire->GetNbCells();
  const auto isTwisted = [&](int i) {
    // The position is taken round the wire, so that 0 stands for the last edge. The search needs
    // sorted positions.
    return std::binary_search(twisted.begin(), twisted.end(), (i - 1 + count) % count + 1);
  };
  // Example: of 6 edges 1, 2 and 6 are twisted. Edge 3 follows a run and is noted, then 4 follows
  // an untwisted one and ends the search. The new order is 4, 5, 6, 1, 2, 3, and the run that went
  // over the start is now 3-5. At least one edge must be untwisted, or 0 would remain as start;
  // the caller sees to that.
  int start = 0;
  for (int i = 1; i <= count; ++i) {
    if (isTwisted(i)) continue;
    if (!start) start = i;
    if (isTwisted(i - 1)) start = i;
    if (!isTwisted(i - 1)) {
      start = i;
      break;
    }
  }
  VyrWire* const turned = scratch->CreateWire();
  Positions moved;
  for (int i = 0; i < count; ++i) {
    const int from = (start - 1 + i) % count + 1;
    short orientation = 1;
    VyrCell* const edge = wire->GetCell(from, &orientation);
    turned->AddCell(edge, orientation);
    if (isTwisted(from)) moved.push_back(i + 1);
  }
  scratch->AddDomain(turned, 3);
  // The caller goes on with the turned wire, so the positions have to change with it. They come
  // out sorted, as they are gathered in the new order.
  twisted = moved;
  return turned;
}

}  // namespace

// A cut may be a point made for it, or an end of the neighbour's edge. The latter belongs to the
// edge and must stay. The pointer is cleared in both cases, so a second call does no harm.
void VyrTopParallelCx2::RemoveCut(TwistNeighbour& neighbour) {
  if (neighbour.cut && neighbour.cut != neighbour.ends[0] && neighbour.cut != neighbour.ends[1])
    GetFactory()->Remove(neighbour.cut);
  neighbour.cut = nullptr;
}

// Looks for the place where the edges before and after a twisted run can be joined. It first
// intersects the two, and if they have nothing in common it takes an outer point of the run that
// lies close enough to the other edge. On false cuts may still be set, and the caller has to
// remove them.
bool VyrTopParallelCx2::FindTwistCuts(TwistNeighbour& before, TwistNeighbour& after,
                                      const VyrMathPoint (&outerPoints)[2], double& tolerance, bool& isUnmet) {
  VyrGeoFactory* const factory = GetFactory();
  VyrSoftwareConfiguration* const configuration = GetSoftwareConfiguration();
  const double resolution = factory->GetResolution();
  TwistNeighbour* const both[2] = {&before, &after};
  const auto cutAt = [&](VyrPointOnEdgeCurve* onBefore, VyrPointOnEdgeCurve* onAfter) {
    before.cut = onBefore;
    after.cut = onAfter;
  };
  if (before.edge && after.edge) {
    try {
      VyrIntersectionEdgeCrvEdgeCrv meeting(factory, configuration, before.edge->GetCurve(), before.ends[0],
                                            before.ends[1], after.edge->GetCurve(), after.ends[0], after.ends[1]);
      meeting.SetReconvergence(1);
      meeting.Run();
      const int points = meeting.GetNumberOfPoints(), curves = meeting.GetNumberOfCurves();
      if (curves == 1 && points == 0) {
        VyrPointOnEdgeCurve *onBefore = nullptr, *onAfter = nullptr;
        meeting.BeginningCurve();
        meeting.GetBestConfusionPoint(onBefore, onAfter);
        // The best pair of points is dropped when its two points lie further apart than the
        // resolution, as the bridge would then have a gap. The first pair of the common stretch
        // takes its place.
        if (onBefore && onAfter && onBefore->GetMathPoint().DistanceTo(onAfter->GetMathPoint()) > resolution &&
            VyrIsAtLevel(configuration, VyrKroVersionLevel_Parallel_InputClean)) {
          factory->Remove(onBefore);
          factory->Remove(onAfter);
          meeting.GetFirstConfusionPoint(onBefore, onAfter);
        }
        cutAt(onBefore, onAfter);
        return onBefore && onAfter;
      }
      if (points == 1 && curves == 0) {
        meeting.BeginningPoint();
        cutAt(meeting.GetPointOnEdgeCurve(1), meeting.GetPointOnEdgeCurve(2));
        const auto isAtEnd = [&](const TwistNeighbour& one) {
          return std::any_of(one.ends, one.ends + 2, [&](const VyrPointOnEdgeCurve* end) {
            return end && end->GetMathPoint().DistanceTo(one.cut->GetMathPoint()) < resolution;
          });
        };
        // Where the edges meet at an end of each, the distance between the two cuts can't be
        // trimmed away. The later join has to bridge it, so the tolerance grows to it.
        if (isAtEnd(before) && isAtEnd(after))
          tolerance = std::max(tolerance, before.cut->GetMathPoint().DistanceTo(after.cut->GetMathPoint()));
        return true;
      }
      // Several places leave it open which one to use. `isUnmet` stays false here, so the caller
      // doesn't take this for edges that fail to meet.
      if (points || curves) return false;
    } catch (const VyrError&) {
      return false;
    }
  }

  const int kind = extrapolationTool_ ? extrapolationTool_->GetExtrapInfo() : VyrExtrapolThickWireStraight;
  const bool isAtExtremity = (!before.edge || !after.edge) &&
                             (kind == VyrExtrapolCorner || kind == VyrExtrapolThickWireCorner) &&
                             VyrIsAtLevel(configuration, VyrKroVersionLevel_Parallel_TwistExtrForRoundExtrap);
  // Starting value for the search by distance; what the caller passed in is overwritten. Between
  // two neighbours it may grow to the cleaning tolerance below.
  tolerance = isAtExtremity ? resolution : 3 * resolution;
  double cleaning = 0;
  if (const auto* const tool = VyrTopDistanceTool::CastToTopDistanceTool(distanceTool_);
      tool && cleansOutput_ && before.edge && after.edge && tool->GetCleanOutputWireTolerance(cleaning))
    tolerance = std::max(tolerance, cleaning);
  // The neighbour's end beside the stretch.
  const auto getNearEnd = [](const TwistNeighbour& one, int side) {
    // Before the run that is the end of the edge as the wire runs, after it the start. For an edge
    // along the wire these are `ends[1]` and `ends[0]`, and for a reversed one the other way
    // round.
    return one.ends[(one.orientation > 0) != (side == 1)];
  };
  bool isMet = false;
  for (int side = 0; side < 2; ++side) {
    TwistNeighbour &own = *both[side], &other = *both[1 - side];
    if (!other.edge) continue;
    const std::unique_ptr<VyrDistanceMinPtCrv> nearest(VyrCreateDistanceMinLim(
        factory, configuration, outerPoints[side], other.edge->GetCurve(), other.edge->GetLimits(), VyrSkillBasic));
    const double distance = nearest->GetDistance();
    if (distance >= tolerance) continue;
    // The tolerance shrinks to just above the distance found. With a resolution of 0.001 it starts
    // at 0.003, and a distance of 0.002 makes it 0.0022. The second side then has to be nearer
    // than that to replace the first.
    if (1.1 * distance < tolerance) tolerance = std::max(resolution, 1.1 * distance);
    // The first side may have left cuts, which are no longer needed once the second one is better.
    for (TwistNeighbour* const one : both) RemoveCut(*one);
    if (own.edge) {
      own.cut = getNearEnd(own, side);
      VyrEdgeCurve* const curve = other.edge->GetCurve();
      other.cut = factory->CreatePointOnEdgeCurve(curve, curve, nearest->GetCurveParam());
    } else {
      // The run reaches the open end of the wire here, so there is no edge to trim on that side.
      // The remaining neighbour keeps its full length, and its near end becomes the new end of the
      // wire.
      other.cut = getNearEnd(other, 1 - side);
    }
    isMet = true;
    if (!VyrIsAtLevel(configuration, VyrKroVersionLevel_Parallel_ZStabilization)) break;
  }
  // Set only on this way: no point of the run came near enough. After several meetings or an error
  // it keeps the caller's value.
  isUnmet = !isMet;
  return isMet;
}

// Replaces the run `first` to `last` by a direct connection of its neighbours. Returns a new body
// with one wire, which the caller owns, or null, in which case the wire stays as it is and the
// journal gets no entry of the deleted run.
VyrBody* VyrTopParallelCx2::BridgeTwist(VyrDomain* wire, int first, int last, VyrKroJournalList* journal,
                                        int& nbRemoved, bool& isUnmet) {
  VyrGeoFactory* const factory = GetFactory();
  const int count = wire->GetNbCells();
  const auto getNeighbour = [&](int position) {
    TwistNeighbour one;
    one.position = position;
    // On a closed wire the neighbours are found round the start: with 10 edges position 0 becomes
    // 10, and 11 becomes 1.
    if (wire->IsClosed()) one.position = (position - 1 + count) % count + 1;
    one.edge = static_cast<VyrEdge*>(wire->GetCell(one.position, &one.orientation));
    if (one.edge) one.edge->GetEndPoints(one.ends[0], one.ends[1]);
    return one;
  };
  TwistNeighbour before = getNeighbour(first - 1), after = getNeighbour(last + 1);
  // At least one neighbour is needed. The two are the same where a closed wire has a single edge
  // beside the run, and that can't be joined to itself.
  if ((!before.edge && !after.edge) || before.edge == after.edge) return nullptr;
  auto* const chain = static_cast<VyrWire*>(wire);
  // Vertex `i` lies behind edge `i`, and vertex 0 at the start of the wire. A run 3-5 therefore
  // lies between vertices 2 and 5.
  VyrVertex* const outer[2] = {chain->GetVertex(first - 1), chain->GetVertex(last)};
  double tolerance = factory->GetResolution();
  if (!FindTwistCuts(before, after, {outer[0]->GetMathPoint(), outer[1]->GetMathPoint()}, tolerance, isUnmet)) {
    RemoveCut(before);
    RemoveCut(after);
    return nullptr;
  }

  // What it tells counts only when the bridge is accepted.
  const auto own = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
  VyrListPtrVyrGeometry deleted;
  nbRemoved = last - first + 1;
  VyrScratch<VyrBody> bridged(
      factory, SplitBeforeAndAfterTwist(wire, before, after, nbRemoved, deleted, journal, own.get(), true, tolerance));
  RemoveCut(before);
  RemoveCut(after);
  const int left = bridged.Get() && bridged.Get()->GetNbDomains() == 1 ? bridged.Get()->GetDomain(1)->GetNbCells() : 0;
  // Exactly the run may be missing: of 10 edges with 2 removed a single wire of 8 must be left.
  // Anything else is dropped with its own journal.
  if (left == 0 || left != count - nbRemoved) {
    VyrKroOutput::GetOut() << "Parallel:ComputeBodyWithoutTwist:on a retire plus d'edge que de twist!!\n";
    return nullptr;
  }
  if (cleansOutput_) bridged.Get()->Freeze(this);
  for (int i = last; i >= first; --i) deleted.Append(wire->GetCell(i));
  // Without a neighbour on this side the run held the end of the wire, and its outermost vertex
  // goes with it.
  if (!before.edge) deleted.Append(outer[0]);
  if (!after.edge) deleted.Append(outer[1]);
  if (journal) {
    own->ReportDeletion(deleted);
    journal->InsertJournal(own.get());
  }
  return bridged.Keep();
}

// Treats each wire in turn: bridges runs where it can, takes back those that may stay, and cuts
// out the rest, which can make several wires of one. `start` and `end` and both lists of codes are
// rewritten to fit the new domains.
void VyrTopParallelCx2::ComputeBodyWithoutTwist(VyrWireTopOp* wireOperator, VyrKroJournalList* journal,
                                                VyrBody*& parallel, int& start, int& end, std::vector<int>& startCodes,
                                                std::vector<int>& endCodes) {
  VyrGeoFactory* const factory = GetFactory();
  if (VyrIsMissing({factory, parallel, distanceTool_, wireOperator})) return;
  const short level = GetKroLevel(GetSoftwareConfiguration(), "Corner Offset");
  double least = 0, greatest = 0;
  if (const VyrLaw* const law = distanceTool_->GetLaw()) law->GetExtrema(least, greatest);
  const bool isVariable = greatest - least > factory->GetResolution();
  const bool isNew =
      level >= VyrKroVersionLevel_Parallel_KeepTwistForLaw || CheckEnvOrVersion("TarsenGI01", 0, nullptr);
  if (cleansOutput_ && twistedAuthorized_ == 1) parallel->Freeze(this);

  const auto getCode = [](const std::vector<int>& codes, int i) {
    // Wires are counted from 1 and the codes from 0. A wire without a code gets 0, and negative
    // codes are turned into that of a cut.
    const int code = static_cast<std::size_t>(i) <= codes.size() ? codes[i - 1] : 0;
    return code < 0 ? static_cast<int>(VyrExtremityCut) : code;
  };
  VyrUnfinishedBody result(factory);
  const VyrScratch<VyrBody> scratch(factory, factory->CreateBody());
  std::vector<int> newCodes[2];
  int newStart = 0, newEnd = 0;
  for (int w = 1; w <= parallel->GetNbDomains(); ++w) {
    VyrDomain* wire = parallel->GetDomain(w);
    VyrRawCollint found;
    if (twistedAuthorized_ == 1 && wire->GetDimension() == 1) wireOperator->GetTwistedEdges(w, &found);
    Positions twisted(found.begin(), found.end());
    std::sort(twisted.begin(), twisted.end());
    std::erase_if(twisted, [&](int at) { return at > wire->GetNbCells(); });
    const bool isWhole = static_cast<int>(twisted.size()) == wire->GetNbCells();
    const bool holdsStart = w == std::abs(start), holdsEnd = w == std::abs(end);
    VyrScratch<VyrBody> bridged(factory, nullptr);
    if (!twisted.empty() && (isVariable || isNew) && level >= VyrKroVersionLevel_CornerOnSupport_OffsetOrient) {
      // Without this a run over the start of a closed wire, such as the last and the first edge,
      // would be treated as two. A wire that is twisted as a whole has no place to start.
      if (wire->IsClosed() && !isWhole) wire = TurnStart(scratch.Get(), wire, twisted);
      for (std::size_t i = 0; i < twisted.size();) {
        const std::size_t last = isNew ? FindEndOfRun(twisted, i) : i;
        const bool mayBridge = !isWhole && (isNew || LiesAlongNeighbour(wire, twisted[i]));
        int nbRemoved = 0;
        bool isUnmet = false;
        VyrBody* const bridge =
            mayBridge ? BridgeTwist(wire, twisted[i], twisted[last], journal, nbRemoved, isUnmet) : nullptr;
        // At the image of an end it is dropped later, when the piece that takes its place is known.
        const bool isAtImage =
            !wire->IsClosed() && ((holdsStart && twisted[i] == 1) || (holdsEnd && twisted[last] == wire->GetNbCells()));
        // The run stays marked and is decided on below. Only in the newest level does a run away
        // from the images of the ends whose neighbours do not meet lose its mark, so that its
        // edges remain in the wire.
        if (!bridge && (!isUnmet || isAtImage || level < VyrNewestKroLevel)) {
          i = last + 1;
          continue;
        }
        twisted.erase(twisted.begin() + i, twisted.begin() + last + 1);
        if (!bridge) continue;
        // Positions behind the bridge move forward: after 3 and 4 are bridged out of 3, 4, 8, the
        // last one is 6. `i` stays, as the next run now stands at this entry.
        for (std::size_t k = i; k < twisted.size(); ++k) twisted[k] -= nbRemoved;
        bridged.Replace(bridge);
        wire = bridge->GetDomain(1);
        scratch.Get()->AddDomain(wire, 3);
      }
      for (std::size_t i = 0; isVariable && i < twisted.size();) {
        const std::size_t last = isNew ? FindEndOfRun(twisted, i) : i;
        short orientations[2] = {1, 1};
        VyrEdge* const edges[2] = {static_cast<VyrEdge*>(wire->GetCell(twisted[i], &orientations[0])),
                                   static_cast<VyrEdge*>(wire->GetCell(twisted[last], &orientations[1]))};
        const bool isAtImage = (holdsStart && twisted[i] == 1) || (holdsEnd && twisted[last] == wire->GetNbCells());
        const bool isInside = twisted[i] > 1 && twisted[i] < wire->GetNbCells();
        // Losing the mark here means that the edges stay in the wire. The wire itself does not
        // change, so the other positions hold.
        if (isNew ? !isAtImage && HasExtremityOutOfMatter(edges, orientations, 0)
                  : isInside && GoesOnSmoothly(wire, twisted[i]))
          twisted.erase(twisted.begin() + i, twisted.begin() + last + 1);
        else
          i = last + 1;
      }
    }

    // A twisted edge at the image of an end stays, and the sign tells of it. A closed wire has no ends.
    const int count = wire->GetNbCells();
    const bool isOpen = !wire->IsClosed();
    int startSign = 1, endSign = 1;
    // A negative position is what `CleanOutputWire` later takes as the sign to leave the wire
    // alone. Taking the edge off the list keeps it from being cut out below.
    if (isOpen && holdsEnd && !twisted.empty() && twisted.back() == count) endSign = -1, twisted.pop_back();
    if (isOpen && holdsStart && !twisted.empty() && twisted.front() == 1)
      startSign = -1, twisted.erase(twisted.begin());
    VyrListPtrVyrGeometry deleted;
    const int before = result.Get()->GetNbDomains();
    int from = 1;
    // One round more than there are twisted edges, for what follows the last one. With 8 edges and
    // 3 and 6 twisted the parts are 1-2, 4-5 and 7-8. Between neighbours such as 3 and 4 `from` is
    // greater than `to`, and no empty wire is made.
    for (std::size_t i = 0; i <= twisted.size(); ++i) {
      const int to = i < twisted.size() ? twisted[i] - 1 : count;
      if (i < twisted.size()) deleted.Append(wire->GetCell(twisted[i]));
      if (from <= to) {
        VyrDomain* const part = from == 1 && to == count ? wire : AddPart(result.Get(), wire, from, to);
        result.Get()->AddDomain(part, 3);
        // The outer ends of the wire keep their codes; those that appear where an edge was taken
        // out are cuts. The two lists grow together with the domains, so that an entry fits its
        // wire.
        newCodes[0].push_back(from == 1 ? getCode(startCodes, w) : static_cast<int>(VyrExtremityCut));
        newCodes[1].push_back(to == count ? getCode(endCodes, w) : static_cast<int>(VyrExtremityCut));
      }
      from = to + 2;
    }
    if (journal) journal->ReportDeletion(deleted);
    const int after = result.Get()->GetNbDomains();
    // Every edge was cut out. No domain stands for this wire, so it can't hold the start or the
    // end, which stay 0 unless another one does.
    if (after == before) continue;
    // Positions now count the new domains. If 2 were there before and this wire gives 3 parts, its
    // start lies in 3 and its end in 5.
    if (holdsStart) newStart = startSign * (before + 1);
    if (holdsEnd && (twisted.empty() || twisted.back() < count)) newEnd = endSign * after;
  }
  factory->Remove(parallel);
  parallel = result.Keep();
  start = newStart;
  end = newEnd;
  startCodes = newCodes[0];
  endCodes = newCodes[1];
}

// Joins the pieces of a wire around a bridged run. It takes over the bodies in the list: they are
// held in scratches and go when the method ends, and the caller gets the joined one.
VyrBody* VyrTopParallelCx2::AssembleBeforeAndAfterTwist(VyrGeoFactory* factory, VyrTopData* topData,
                                                        const VyrListPtrVyrBody& pieces, VyrKroJournalList* journal,
                                                        bool usesTolerance, double tolerance) {
  if (!factory || !topData) return nullptr;
  std::vector<std::unique_ptr<VyrScratch<VyrBody>>> held;
  VyrListPtrVyrBody bodies;
  for (VyrBody* const piece : pieces) {
    if (!piece) continue;
    held.push_back(std::make_unique<VyrScratch<VyrBody>>(factory, piece));
    bodies.Append(piece);
  }
  // A single piece needs no join. It is handed on when the tolerance is in use, and otherwise the
  // result is null and the piece goes.
  if (bodies.Size() < 2) return bodies.Size() && usesTolerance ? held[0]->Keep() : nullptr;
  // A copy, so that setting the journal does not change the data of the caller.
  VyrTopData data = *topData;
  if (journal && VyrIsAtLevel(data.GetSoftwareConfiguration(), VyrKroVersionLevel_Parallel_Journal_UnknownCells))
    data.SetJournal(journal);
  const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory, &data, &bodies));
  if (!join) return nullptr;
  if (usesTolerance && tolerance > factory->GetResolution()) join->SetTolerance(tolerance);
  if (cleansOutput_) join->SetCheckReport(0);
  join->SetFreezeMode(VyrBodyFreezeOff);
  join->Run();
  return join->GetResult();
}
