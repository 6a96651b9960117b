/*
 * Records which cells cut or merely lie on other cells, answers questions about that, and takes it
 * back. A link is kept on the cutting cell; it names the support, an optional face from which it
 * is seen, and an active flag that tells cutting from lying. SetCutting adds active links,
 * UnsetCutting removes them, and the status and dump calls read them, going through the guests of
 * a support when its cutters are wanted. CleanDisconnectInfo ends a cut: it quiets the links,
 * removes them on request, and drops the barriers held in VyrDomainCuts. Links are numbered from
 * 1, and a null from GetLink ends a loop.
 */
#include <functional>

#include "VyrBody.h"
#include "VyrDomain.h"
#include "VyrDomainCuts.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrFewList.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrLyingLinks.h"
#include "VyrMacroPoint.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrTopCutting.h"
#include "VyrTopologicalOperator.h"
#include "VyrTouchMarks.h"
#include "VyrVertex.h"

// Declaring what cuts, and taking it back.

namespace {

// The link starts out active, so what is declared counts as cutting until MakeQuiet turns it off.
// The fields not set here are left for the caller to fill before the link is added.
VyrLyingLink MakeCut(VyrCell* cell, VyrCell* support, VyrFace* seenFrom, VyrGeometry* place) {
  VyrLyingLink link;
  link.cell = cell;
  link.support = support;
  link.seenFrom = seenFrom;
  link.place = place;
  link.active = true;
  return link;
}

// Links of a cell to the support that hold for the face; those of all faces when it is null.
VyrFewList<VyrLyingLink*, 4> FindLinks(VyrCell* cell, const VyrCell* support, const VyrFace* seenFrom) {
  VyrFewList<VyrLyingLink*, 4> found;
  if (!cell->HasLyingLinks()) return found;
  for (int i = 1; VyrLyingLink* const link = cell->GetLyingLinks().GetLink(i); ++i) {
    // Null is a wildcard on both sides. A link seen from face A is passed over only when some
    // other face B is asked for.
    const bool isSeen = !seenFrom || !link->seenFrom || link->seenFrom == seenFrom;
    if (link->support == support && isSeen) found.push_back(link);
  }
  return found;
}

template <class Test>
void RemoveLinks(VyrCell* cell, Test test) {
  if (!cell->HasLyingLinks()) return;
  VyrLyingLinks& links = cell->GetLyingLinks();
  // Goes from the last link to the first, so that a removal does not shift those still to be
  // tested.
  for (int i = links.GetNbLinks(); i > 0; --i) {
    const VyrLyingLink* const link = links.GetLink(i);
    if (test(*link)) links.Remove(link->support, link->seenFrom);
  }
}

// What GetStatus sees, and so also what was declared for all faces.
void RemoveLinksTo(VyrCell* cell, const VyrCell* support, const VyrFace* seenFrom) {
  for (const VyrLyingLink* const link : FindLinks(cell, support, seenFrom)) {
    cell->GetLyingLinks().Remove(link->support, link->seenFrom);
  }
}

// Gives 0 without a matching link, 1 when all matching links are quiet, and 2 when at least one is
// active. A quiet link for face A and an active one for all faces give max(1, 2) = 2 when A is
// asked for.
int GetStatus(VyrCell* cell, const VyrCell* support, const VyrFace* seenFrom) {
  int status = 0;
  for (const VyrLyingLink* const link : FindLinks(cell, support, seenFrom)) {
    status = std::max(status, link->active ? 2 : 1);
  }
  return status;
}

void AppendCuttingCells(VyrCell* support, const VyrFace* seenFrom, VyrListPtrVyrCell& cells) {
  if (!support->HasLyingLinks()) return;
  VyrListPtrVyrCell guests;
  support->GetLyingLinks().GetGuests(guests);
  for (VyrCell* const guest : guests) {
    // Guests that have only quiet links here give 1 and stay out. The list is added to, not
    // emptied first.
    if (GetStatus(guest, support, seenFrom) == 2) cells.Append(guest);
  }
}

bool HasActiveLink(VyrCell* cell, const std::function<bool(const VyrLyingLink&)>& test) {
  if (!cell->HasLyingLinks()) return false;
  const VyrLyingLinks& links = cell->GetLyingLinks();
  for (int i = 1; const VyrLyingLink* const link = links.GetLink(i); ++i) {
    if (link->active && test(*link)) return true;
  }
  return false;
}

// Active links that pass the test stay in place but no longer cut: GetStatus then counts them as 1
// instead of 2.
void MakeQuiet(VyrCell* cell, const std::function<bool(const VyrLyingLink&)>& test) {
  if (!cell->HasLyingLinks()) return;
  VyrLyingLinks& links = cell->GetLyingLinks();
  for (int i = 1; VyrLyingLink* const link = links.GetLink(i); ++i) {
    if (link->active && test(*link)) links.SetActive(link, false);
  }
}

// Whether the barrier parts a domain of the body. Those that it parts hold it; with thousands of domains, all others
// are not asked.
bool PartsDomain(const VyrTopology& held, const VyrCell& barrier, const VyrBody& body) {
  // Climbs from holder to holder until it meets a domain of space dimension 3, and goes no higher
  // there. A topology without holders ends its branch of the climb with false.
  for (const VyrUse& use : held.GetHolders()) {
    const VyrTopology& holder = *use.holder;
    const bool isDomain =
        holder.GetRole() == VyrTopology::kDomain && static_cast<const VyrDomain&>(holder).GetSpaceDimension() == 3;
    const VyrDomainCuts* const cuts = isDomain ? VyrDomainCuts::Get(&holder) : nullptr;
    const bool parts =
        isDomain ? cuts && cuts->IsBarrier(&barrier) && holder.IsIn(&body) : PartsDomain(holder, barrier, body);
    if (parts) return true;
  }
  return false;
}

}  // namespace

void VyrTopologicalOperator::SetCutting(VyrFace* face, VyrEdge* cutting, VyrPCurve* pcurve) {
  if (VyrIsMissing({face, cutting})) return;
  cutting->GetLyingLinks().Add(MakeCut(cutting, face, nullptr, pcurve));
}

void VyrTopologicalOperator::SetCutting(VyrFace* face, VyrEdge* border, short side, VyrVertex* cutting,
                                        VyrPointOnEdgeCurve* point, VyrEdge* track) {
  // The face is not checked, because null has a meaning for it: the link then holds for all faces.
  if (VyrIsMissing({border, cutting})) return;
  VyrLyingLink link = MakeCut(cutting, border, face, point);
  link.side = side;
  link.track = track;
  cutting->GetLyingLinks().Add(link);
  cutting->JoinPoint(point);
}

void VyrTopologicalOperator::SetCutting(VyrFace* face, VyrVertex* border, VyrVertex* cutting, VyrEdge* track) {
  if (VyrIsMissing({border, cutting})) return;
  // A vertex gets no link to itself; the call changes nothing.
  if (border == cutting) return;
  VyrLyingLink link = MakeCut(cutting, border, face, nullptr);
  link.track = track;
  cutting->GetLyingLinks().Add(link);
}

void VyrTopologicalOperator::SetCutting(VyrDomain*, VyrFace* face, VyrEdge* border, short side, VyrEdge* cutting,
                                        VyrCell* startOn, VyrCell* endOn, VyrPointOnEdgeCurve* start,
                                        VyrPointOnEdgeCurve* end) {
  if (VyrIsMissing({border, cutting})) return;
  VyrLyingLink link = MakeCut(cutting, border, face, nullptr);
  link.side = side;
  // Index 0 belongs to the start and index 1 to the end, for supports and points alike.
  link.endSupports[0] = startOn;
  link.endSupports[1] = endOn;
  link.endPoints[0] = start;
  link.endPoints[1] = end;
  cutting->GetLyingLinks().Add(link);
}

void VyrTopologicalOperator::UnsetCutting(VyrFace* face, VyrEdge* cutting) {
  if (VyrIsMissing({face, cutting})) return;
  // With null as the face asked for, links to this support go whatever face they are seen from,
  // quiet ones included.
  RemoveLinksTo(cutting, face, nullptr);
}

void VyrTopologicalOperator::UnsetCutting(VyrFace* face, VyrEdge* border, short, VyrVertex* cutting) {
  if (VyrIsMissing({border, cutting})) return;
  // The side plays no part, so links declared for different sides of the border go together.
  RemoveLinksTo(cutting, border, face);
}

void VyrTopologicalOperator::UnsetCutting(VyrFace* face, VyrVertex* border, VyrVertex* cutting) {
  if (VyrIsMissing({border, cutting})) return;
  RemoveLinksTo(cutting, border, face);
}

void VyrTopologicalOperator::UnsetCutting(VyrEdge* border, VyrEdge* cutting, VyrDomain* in) {
  if (VyrIsMissing({border, cutting})) return;
  RemoveLinks(cutting, [&](const VyrLyingLink& link) {
    // A link seen from a face goes only if that face is in the given domain; one without a face is
    // judged by the border itself. Without a domain, all links to the border go.
    const VyrCell* const seen = link.seenFrom ? static_cast<VyrCell*>(link.seenFrom) : border;
    return link.support == border && (!in || seen->IsIn(in));
  });
}

void VyrTopologicalOperator::UnsetCutting(VyrDomain* domain, VyrCell* cutting) {
  if (VyrIsMissing({domain, cutting})) return;
  // Only the place of the support counts, not the face or whether the link is active.
  RemoveLinks(cutting, [&](const VyrLyingLink& link) { return link.support->IsIn(domain); });
}

int VyrTopologicalOperator::RetrieveCuttingStatus(VyrFace* face, VyrEdge* border, short, VyrVertex* cutting) {
  // A missing border or cutter gives 0, the same answer as two cells without a link.
  return border && cutting ? GetStatus(cutting, border, face) : 0;
}

int VyrTopologicalOperator::RetrieveCuttingStatus(VyrFace* face, VyrVertex* border, VyrVertex* cutting) {
  return border && cutting ? GetStatus(cutting, border, face) : 0;
}

void VyrTopologicalOperator::DumpCutting(VyrFace* face, VyrListPtrVyrCell& cells) {
  if (VyrIsMissing({face})) return;
  AppendCuttingCells(face, nullptr, cells);
}

void VyrTopologicalOperator::DumpCutting(VyrFace* face, VyrCell* border, VyrListPtrVyrCell& cells) {
  if (VyrIsMissing({border})) return;
  AppendCuttingCells(border, face, cells);
}

void VyrTopologicalOperator::DumpCutting(VyrCell* cell) {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  if (!cell || !cell->HasLyingLinks()) return;
  // Lists the links of the cell to its supports, not those that its guests have to it.
  for (int i = 1; const VyrLyingLink* const link = cell->GetLyingLinks().GetLink(i); ++i) {
    out << "  " << static_cast<int>(cell->GetTag()) << (link->active ? " cuts " : " lies on ")
        << link->support->GetTypeName() << " " << static_cast<int>(link->support->GetTag()) << "\n";
  }
}

void VyrTopologicalOperator::RecalculateTouched(VyrTopology* object) {
  if (VyrIsMissing({object})) return;
  if (VyrTouchMarks* const marks = VyrTouchMarks::Get(object->GetFactory())) marks->EndMarksIn(object);
}

void VyrTopologicalOperator::CleanDisconnectInfo(VyrTopology* domainOrEdge, int withVertices, int withLinks) {
  if (VyrIsMissing({domainOrEdge})) return;
  // A cell stops being a barrier in all domains of the working body, and its links go quiet
  // wherever they lead. A domain, handled further down, touches only what lies on it or parts it.
  if (domainOrEdge->GetRole() == VyrTopology::kCell) {
    auto* const edge = static_cast<VyrCell*>(domainOrEdge);
    VyrListPtrVyrCell cells{edge};
    if (withVertices) edge->GetAllCells(cells, 0);
    VyrListPtrVyrDomain parted;
    if (body_) body_->GetAllDomains(parted);
    for (const VyrDomain* const domain : parted) {
      VyrDomainCuts* const cuts = VyrDomainCuts::Get(domain);
      for (int i = 1; cuts && i <= cells.Size(); ++i) cuts->RemoveBarrier(cells[i]);
    }
    for (VyrCell* const cell : cells) {
      // Without withLinks the quiet links remain, so it is still known where the cell lies.
      MakeQuiet(cell, [](const VyrLyingLink&) { return true; });
      if (withLinks) RemoveLinks(cell, [](const VyrLyingLink&) { return true; });
    }
    return;
  }

  // What still lies on the domain has cut there or never will.
  VyrListPtrVyrCell carriers;
  if (const VyrTouchMarks* const marks = VyrTouchMarks::Get(domainOrEdge->GetFactory())) {
    carriers = marks->GetCarriersIn(domainOrEdge);
  }
  const auto isOnDomain = [&](const VyrLyingLink& link) { return link.support->IsIn(domainOrEdge); };
  for (VyrCell* const carrier : carriers) {
    VyrListPtrVyrCell guests;
    // The links hang on the guests and not on the carrier. The test spares links that a guest has
    // to supports outside this domain.
    carrier->GetLyingLinks().GetGuests(guests);
    for (VyrCell* const guest : guests) {
      MakeQuiet(guest, isOnDomain);
      if (withLinks) RemoveLinks(guest, isOnDomain);
    }
  }
  const VyrDomainCuts* const cuts = VyrDomainCuts::Get(domainOrEdge);
  if (!cuts) return;
  // The barriers go on cutting other domains of the working body, and wait for those that they still part.
  VyrListPtrVyrCell cells;
  // Gathered before Forget, since the barriers are read from the cuts that it drops. The cells
  // that bound a barrier come along because they can have links of their own; barriers that meet
  // share them, hence the removal of duplicates.
  for (VyrCell* const barrier : cuts->GetBarriers()) {
    cells.Append(barrier);
    for (const VyrUse& end : barrier->GetUses()) cells.Append(static_cast<VyrCell*>(end.held));
  }
  cells.RemoveDuplicates();
  // Has to come before PartsDomain is asked, or the barriers of this very domain could still count
  // as parting it and keep their links active.
  VyrDomainCuts::Forget(domainOrEdge);
  // Without a working body, every link counts as lying elsewhere.
  const auto isElsewhere = [&](const VyrLyingLink& link) { return !body_ || !link.support->IsIn(body_.get()); };
  // When no active link leads elsewhere there is nothing to quiet, and the climb through the
  // holders is spared.
  if (std::ranges::none_of(cells, [&](VyrCell* cell) { return HasActiveLink(cell, isElsewhere); })) return;
  for (VyrCell* const cell : cells) {
    // If a barrier parts two volumes A and B of the body, cleaning A leaves its links elsewhere
    // active because B still has it; cleaning B then quiets them.
    if (!body_ || !PartsDomain(*cell, *cell, *body_)) MakeQuiet(cell, isElsewhere);
  }
}
