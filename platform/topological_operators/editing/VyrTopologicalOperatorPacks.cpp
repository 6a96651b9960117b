/*
 * Finds the connected set of faces or wire edges around a seed, bounded by barriers, and tells on
 * which side of a reference it lies. For shells the packs are stored in VyrDomainCuts with the
 * position last found, so GetPropagationResult can read them back without computing; for wires
 * each call walks anew and stores nothing. The placing and the search for confused faces use the
 * operands given to SetOperands, which therefore has to be called first.
 */
#include <algorithm>

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCutErrors.h"
#include "VyrDomainCuts.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrHeapArray.h"
#include "VyrIsMissing.h"
#include "VyrLyingLinks.h"
#include "VyrMatterLocator.h"
#include "VyrPackSide.h"
#include "VyrShell.h"
#include "VyrSide.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"
#include "VyrVolume.h"
#include "VyrWire.h"
#include "VyrWirePackSide.h"

// Packs: the connected sets into which barriers part a domain, and where they lie.

namespace {

VyrDomainCuts::Pack& FindPackOf(VyrFace* seed, VyrShell* shell) {
  VyrDomainCuts& cuts = *VyrDomainCuts::Get(shell, true);
  if (VyrDomainCuts::Pack* const known = cuts.FindPack(seed)) return *known;
  // Packs are sought only when the seed is in none yet. A seed that is in none afterwards either
  // leads to the exception, so the caller always gets a real pack.
  cuts.FindPacks(*shell);
  VyrDomainCuts::Pack* const found = cuts.FindPack(seed);
  if (!found) throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
  return *found;
}

// Matter has an inside also for packs that nothing has cut.
short FindSideOfMatter(const VyrVolume& volume, const VyrListPtrVyrCell& faces) {
  VyrListPtrVyrShell shells;
  for (VyrShell* const shell : VyrDomainsOf(&volume)) shells.Append(shell);
  return VyrPackSide::FindNearby(VyrMatterLocator(shells), faces);
}

void Place(VyrDomainCuts::Pack& pack, VyrShell* shell, VyrTopology* reference, const VyrCutOperands& operands) {
  // A side noted from the pack behind holds only for the reference it was found against, hence the
  // comparison.
  if (pack.fromBehind && pack.fromBehind->reference == reference) {
    pack.position = pack.fromBehind->position;
    return;
  }
  if (const auto* const volume = VyrAs<VyrVolume>(reference); volume && !pack.barriers.Size()) {
    pack.position = FindSideOfMatter(*volume, pack.cells);
    return;
  }
  VyrDomainCuts& cuts = *VyrDomainCuts::Get(shell);
  const auto isInPack = [&](const VyrCell* face) { return cuts.FindPack(face) == &pack; };
  const VyrPackSide side(shell, pack.barriers, reference, operands);
  const VyrPackSide::Place place = side.Find(isInPack, &pack.confusedSense);
  pack.position = place.side;
  pack.isDoubtful = place.isDoubtful;
  VyrDomainCuts::Pack* const behind = place.behind ? cuts.FindPack(place.behind) : nullptr;
  // The side is handed on only to a pack with the same barriers in the same order, and only when
  // the face behind is not confused.
  if (!behind || !std::ranges::equal(behind->barriers, pack.barriers) || side.FindConfusedFace(place.behind)) return;
  // The pack behind lies on the opposite side: 1 here is noted as -1 there, and 0 stays 0.
  behind->fromBehind = {reference, static_cast<short>(-place.side)};
}

}  // namespace

void VyrTopologicalOperator::SetOperands(const VyrListPtrVyrBody& operands, bool mayHoldOriginal) {
  operands_ = VyrCutOperands(operands, mayHoldOriginal);
}

VyrFace** VyrTopologicalOperator::PropagatePositionVsDisconnector(VyrFace* seed, int& count, VyrShell* shell, VyrBody*,
                                                                  short* position, VyrTopology* reference,
                                                                  short* confusedSense, short* flattened, bool) {
  count = 0;
  if (VyrIsMissing({seed, shell})) return nullptr;
  VyrDomainCuts::Pack& pack = FindPackOf(seed, shell);
  if (position) {
    Place(pack, shell, reference, operands_);
    *position = pack.position;
    // Written only for position 0; otherwise the variable of the caller keeps its value.
    if (confusedSense && pack.position == 0) *confusedSense = pack.confusedSense;
  }
  // A pack is flattened when none of its faces yields an inner parameter, so a single face that
  // does settles the answer.
  if (flattened) {
    const auto hasArea = [](const VyrCell* cell) {
      VyrSurParam inner;
      return static_cast<const VyrFace*>(cell)->GetInnerParam(inner);
    };
    // A face without holes tells soonest.
    const VyrCell* const simplest = *std::ranges::min_element(pack.cells, {}, &VyrCell::GetNbDomains);
    *flattened = !hasArea(simplest) && std::ranges::none_of(pack.cells, hasArea);
  }
  count = pack.cells.Size();
  return VyrMakeHeapArray<VyrFace*>(pack.cells);
}

VyrFace** VyrTopologicalOperator::GetPropagationResult(VyrFace* seed, int& count, short* position) {
  count = 0;
  if (VyrIsMissing({seed})) return nullptr;
  // The first holder with a pack for the seed answers. The position is whatever was last placed
  // for that pack, against whichever reference that was.
  for (const VyrUse& use : seed->GetHolders()) {
    VyrDomainCuts* const cuts = VyrDomainCuts::Get(use.holder);
    const VyrDomainCuts::Pack* const pack = cuts ? cuts->FindPack(seed) : nullptr;
    if (!pack) continue;
    if (position) *position = pack->position;
    count = pack->cells.Size();
    return VyrMakeHeapArray<VyrFace*>(pack->cells);
  }
  return nullptr;
}

VyrFace* VyrTopologicalOperator::IsConfused(VyrFace* face) {
  if (VyrIsMissing({face})) return nullptr;
  for (const VyrUse& use : face->GetHolders()) {
    // Holders other than shells are passed over, and the first shell in which another face is
    // found ends the search.
    if (!use.holder->IsATypeOf(VyrShell::kTypeId)) continue;
    VyrDomainCuts* const cuts = VyrDomainCuts::Get(use.holder, true);
    auto* const shell = static_cast<VyrShell*>(use.holder);
    if (VyrFace* const other = VyrPackSide(shell, cuts->GetBarriers(), nullptr, operands_).FindConfusedFace(face)) {
      return other;
    }
  }
  return nullptr;
}

void VyrTopologicalOperator::PropagatePositionVsDisconnector(VyrWire* wire, VyrEdge* seed, bool stopAtClosure,
                                                             bool computePosition, VyrListPtrVyrEdge& edges,
                                                             short& position, short& flag) {
  flag = 0;
  position = VyrSideUnknown;
  if (VyrIsMissing({wire, seed})) return;
  const VyrDomainCuts* const cuts = VyrDomainCuts::Get(wire);
  const auto isBarrier = [&](int vertex) { return cuts && cuts->IsBarrier(wire->GetVertex(vertex)); };
  const int count = wire->GetNbCells(), at = wire->GetPosition(seed);
  if (!at) throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
  // Edge i runs from vertex i - 1 to vertex i; on a closed wire the walk goes on round its start.
  const bool isClosed = wire->IsClosed();
  // Brings a running number back to 1..count. With 4 edges, 0 gives (-1 + 8) % 4 + 1 = 4 and 5
  // gives 1; adding 2 * count keeps the remainder from going negative.
  const auto wrap = [&](int i) { return (i - 1 + 2 * count) % count + 1; };
  const auto stopsBefore = [&](int edge) { return isBarrier(wrap(edge) - 1) || (!isClosed && edge == 1); };
  // The range may run below 1 or past count. On a closed wire of 4 edges with barriers at vertices
  // 1 and 3, seed 4 cannot go back over vertex 3 but goes on to 5, which is edge 1, and stops at
  // vertex 1.
  int first = at, last = at;
  while (last - first + 1 < count && !stopsBefore(first)) --first;
  while (last - first + 1 < count && !stopsBefore(last + 1) && (isClosed || last < count)) ++last;
  // A full range alone is not enough: with a single barrier all edges are taken too, but the walk
  // then begins at that barrier and has not come round.
  const bool cameRound = isClosed && last - first + 1 == count && !stopsBefore(first);
  if (cameRound) first = 1, last = count;
  for (int i = first; i <= last; ++i) edges.Append(static_cast<VyrEdge*>(wire->GetCell(wrap(i))));
  // Thrown after the edges are filled in, with the position still unknown.
  if (cameRound && !stopAtClosure) throw VyrSubdPropagatePositionIntError(kVyrWireCameRound);
  // The numbers are handed over as they ran, not wrapped.
  if (computePosition && !cameRound) position = VyrFindWirePackSide(wire, first, last, operands_);
}
