#include "VyrWholeCut.h"

#include "VyrBody.h"
#include "VyrDomainCuts.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrShell.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopCutting.h"
#include "VyrTopologicalOperator.h"
#include "VyrWire.h"

VyrBody* VyrWholeCut::Cut(VyrBody* operand, VyrBody* reference, std::vector<Pack>& packs, bool stopAtClosure) {
  if (cutting_) VyrTopCutting::ActivateCutting(cutting_, operand, 0);
  VyrTopologicalOperator(factory_, &data_).RecalculateTouched(operand);
  VyrBody* const copy = factory_->CreateBody();
  try {
    const std::unique_ptr<VyrSmartBodyDuplicator> duplicator(copy->CreateSmartDuplicator(operand, &data_));
    duplicator->TransferTouch(1);
    duplicator->Run();
    VyrListPtrVyrDomain domains;
    copy->GetAllDomains(domains, 1, 2);
    VyrTopologicalOperator op(factory_, &data_, copy);
    VyrListPtrVyrBody operands{operand, copy, reference, cutting_};
    operands.RemoveNulls();
    op.SetOperands(operands);
    for (VyrDomain* domain : domains) CutDomain(op, domain, reference, packs, stopAtClosure);
  } catch (...) {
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
  const bool isReached = isShell && VyrDomainCuts::IsReached(*static_cast<VyrShell*>(domain));
  VyrKroHashTable done;
  for (int i = 1; i <= domain->GetNbCells(); ++i) {
    VyrCell* const seed = domain->GetCell(i);
    if (done.Contains(seed)) continue;
    Pack pack;
    pack.position = 10;
    if (isShell) {
      int count = 0;
      VyrFace** const faces = op.PropagatePositionVsDisconnector(
          static_cast<VyrFace*>(seed), count, static_cast<VyrShell*>(domain), nullptr, &pack.position,
          reference ? reference : cutting_, &pack.commonSense);
      for (int k = 0; k < count; ++k) pack.cells.Append(faces[k]);
      std::free(faces);
    } else {
      short flag = 0;
      VyrListPtrVyrEdge edges;
      op.PropagatePositionVsDisconnector(static_cast<VyrWire*>(domain), static_cast<VyrEdge*>(seed), stopAtClosure,
                                         true, edges, pack.position, flag);
      pack.cells.Append(edges);
    }
    for (VyrCell* cell : pack.cells) {
      short sense = 1;
      domain->GetPosition(cell, &sense);
      pack.senses.Append(sense);
      done.Insert(cell);
    }
    pack.isPart = pack.cells.Size() < domain->GetNbCells();
    pack.isReached = isReached;
    if (isReached && pack.position == 10) pack.idle = VyrDomainCuts::GetIdleEdges(*static_cast<VyrShell*>(domain));
    packs.push_back(std::move(pack));
  }
  op.CleanDisconnectInfo(domain);
}
