/*
 * Copies a body, parts the domains of the copy along the cutting body and collects the pieces as
 * packs. Cut wakes the links of the cutting body, duplicates the operand, hands each wire or shell
 * of the copy to CutDomain and puts the links to rest again. CutDomain disconnects the domain,
 * grows a pack from each cell that no pack has yet, and drops the disconnect data last.
 * CellsInOrder tells which cells may start a pack and marks those taken.
 */
#include "VyrWholeCut.h"

#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrDomainCuts.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrGeoFactory.h"
#include "VyrKroJournalList.h"
#include "VyrReportedCells.h"
#include "VyrShell.h"
#include "VyrSide.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopCutting.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {
// A cell that the domain uses twice has the sense of its first use.
short GetSense(const VyrDomain& domain, const VyrCell& cell) {
  // Stays set only if the domain uses the cell exactly once; then the sense comes from that use
  // without a search in the domain.
  const VyrUse* only = nullptr;
  for (const VyrUse& use : cell.GetHolders()) {
    if (use.holder != &domain) continue;
    if (only) {
      only = nullptr;
      break;
    }
    only = &use;
  }
  short sense = 1;
  if (!only) domain.GetPosition(&cell, &sense);
  return only ? (only->sense == -1 ? -1 : 1) : sense;
}

// Tells cells of a domain by their places there. Those of a pack mostly stand in the order of the domain, which saves
// asking each cell who holds it.
class CellsInOrder {
public:
  // Places count from 1, so entry 0 is spare. The steps are a budget for all packs together: 200
  // for a domain of 50 cells.
  explicit CellsInOrder(const VyrDomain& domain)
      : domain_(domain), isDone_(domain.GetNbCells() + 1), steps_(kTurns * domain.GetNbCells()) {}

  // The first use of a cell that no pack has yet.
  bool IsNext(int place) {
    // A cell used at places 2 and 7 can start a pack only from 2.
    const bool isNext = !isDone_[place] && domain_.GetPosition(domain_.GetCell(place)) == place;
    if (isNext) next_ = place;
    return isNext;
  }
  // Answers the sense of its first use.
  short Take(const VyrCell* cell) {
    short sense = 1;
    // Scans on from the last cell taken. For a pack of the cells at 3, 4 and 6, IsNext sets 3, the
    // first two take one step each and the third takes two; 5 is passed over and stays free. At
    // the end of the domain or of the budget, the domain is asked instead.
    while (next_ <= domain_.GetNbCells() && steps_-- > 0) {
      if (domain_.GetCell(next_++, &sense) != cell) continue;
      isDone_[next_ - 1] = true;
      return sense;
    }
    next_ = domain_.GetPosition(cell, &sense) + 1;
    isDone_[next_ - 1] = true;
    return sense;
  }

private:
  static constexpr int kTurns = 4;  // more packs than that leave most of the domain to others
  const VyrDomain& domain_;
  std::vector<bool> isDone_;
  int steps_, next_ = 1;
};

std::vector<VyrWholeCut::Pack::Rim> FindRims(const VyrShell& shell, VyrDomainCuts& cuts,
                                             const VyrDomainCuts::Pack& pack) {
  std::vector<VyrWholeCut::Pack::Rim> rims;
  for (const VyrCell* const barrier : pack.barriers) {
    if (barrier->GetDimension() != 1) continue;
    for (const VyrUse& use : barrier->GetHolders()) {
      for (const VyrUse& upper : use.holder->GetHolders()) {
        if (upper.holder->GetRole() != VyrTopology::kCell) continue;
        const auto* const face = static_cast<const VyrCell*>(upper.holder);
        // Skips faces of other packs and other shells. An edge with this pack on both sides gives
        // one rim for each use.
        if (cuts.FindPack(face) != &pack) continue;
        const bool isInside = VyrFaceBorder::GetLocation(upper) == 2 || std::abs(use.sense) != 1;
        // An edge used with -1 by a face that itself has -1 in the shell gives 1.
        rims.push_back({barrier, isInside ? short{2} : static_cast<short>(use.sense * GetSense(shell, *face))});
      }
    }
  }
  return rims;
}
}  // namespace

// Pieces of a wire may end where it branches, inside it.
void VyrWholeCut::ReportInnerVertices(const VyrBody* operand, const VyrSmartBodyDuplicator& duplicator) const {
  if (!data_.GetJournal() || operand->GetDimension() != 1) return;
  for (VyrVertex* const vertex : VyrCellsOf<VyrVertex>(operand)) {
    if (VyrIsReportedCell(operand, vertex)) continue;
    if (VyrCell* const copy = duplicator.GetImage(vertex)) data_.GetJournal()->ReportCreation({vertex}, copy);
  }
}

VyrBody* VyrWholeCut::Cut(VyrBody* operand, VyrBody* reference, std::vector<Pack>& packs, bool stopAtClosure) {
  VyrTopologicalOperator(factory_, &data_).RecalculateTouched(operand);
  if (cutting_) VyrTopCutting::ActivateCutting(cutting_, operand, 0);
  VyrBody* const copy = factory_->CreateBody();
  try {
    const std::unique_ptr<VyrSmartBodyDuplicator> duplicator(copy->CreateSmartDuplicator(operand, &data_));
    duplicator->TransferTouch(1);
    duplicator->Run();
    ReportInnerVertices(operand, *duplicator);
    VyrListPtrVyrDomain domains;
    copy->GetAllDomains(domains, 1, 2);
    VyrTopologicalOperator op(factory_, &data_, copy);
    VyrListPtrVyrBody operands{copy, reference, cutting_};
    operands.RemoveNulls();
    op.SetOperands(operands, false);
    for (VyrDomain* domain : domains) CutDomain(op, domain, reference, packs, stopAtClosure);
  } catch (...) {
    // The links must go quiet on this way out as well. The operator and the duplicator, local to
    // the try block, are gone before the copy is removed.
    if (cutting_) VyrTopCutting::ActivateCutting(cutting_, operand, 1);
    factory_->Remove(copy);
    throw;
  }
  if (cutting_) VyrTopCutting::ActivateCutting(cutting_, operand, 1);
  return copy;
}

void VyrWholeCut::CutDomain(VyrTopologicalOperator& op, VyrDomain* domain, VyrBody* reference, std::vector<Pack>& packs,
                            bool stopAtClosure) {
  const bool isShell = domain->GetDimension() == 2;
  if (isShell) {
    op.DisconnectShell(static_cast<VyrShell*>(domain));
  } else {
    op.DisconnectWire(static_cast<VyrWire*>(domain));
  }
  // For a wire it is enough that cuts exist; a shell is asked further, as its cuts alone do not
  // tell.
  const bool isReached =
      isShell ? VyrDomainCuts::IsReached(*static_cast<VyrShell*>(domain)) : VyrDomainCuts::Get(domain) != nullptr;
  CellsInOrder cells(*domain);
  for (int i = 1; i <= domain->GetNbCells(); ++i) {
    if (!cells.IsNext(i)) continue;
    VyrCell* const seed = domain->GetCell(i);
    Pack pack;
    pack.domain = domain;
    pack.position = VyrSideUnknown;
    if (isShell) {
      int count = 0;
      VyrFace** const faces = op.PropagatePositionVsDisconnector(
          static_cast<VyrFace*>(seed), count, static_cast<VyrShell*>(domain), nullptr, &pack.position,
          reference ? reference : cutting_, &pack.commonSense);
      pack.cells = VyrListPtrVyrCell(count);
      for (int k = 0; k < count; ++k) pack.cells.Append(faces[k]);
      // The array is the caller's to free, once its faces are in the pack.
      std::free(faces);
      VyrDomainCuts* const cuts = VyrDomainCuts::Get(domain);
      if (const VyrDomainCuts::Pack* const found = cuts ? cuts->FindPack(seed) : nullptr) {
        pack.rims = FindRims(static_cast<VyrShell&>(*domain), *cuts, *found);
        pack.isPartedOff = cuts->IsPartedOff(*found);
      }
    } else {
      short flag = 0;
      VyrListPtrVyrEdge edges;
      // A wire that the cut does not reach stops at its closure whatever the caller asked;
      // `comesRound` below then tells a caller who wanted to run through.
      op.PropagatePositionVsDisconnector(static_cast<VyrWire*>(domain), static_cast<VyrEdge*>(seed),
                                         stopAtClosure || !isReached, true, edges, pack.position, flag);
      pack.cells.Append(edges);
    }
    pack.senses = VyrRawCollint(pack.cells.Size());
    // Keeps the senses parallel to the cells. Take also marks each cell as done; without that, the
    // loop would start further packs from cells of this one.
    for (const VyrCell* const cell : pack.cells) pack.senses.Append(cells.Take(cell));
    pack.isPart = pack.cells.Size() < domain->GetNbCells();
    pack.isReached = isReached;
    pack.comesRound = !isShell && !isReached && !stopAtClosure && static_cast<VyrWire*>(domain)->IsClosed();
    if (isShell && isReached && pack.position == VyrSideUnknown)
      pack.idle = VyrDomainCuts::GetIdleEdges(*static_cast<VyrShell*>(domain));
    packs.push_back(std::move(pack));
  }
  op.CleanDisconnectInfo(domain);
}
