/*
 * Cuts the wires of a body and keeps apart the cells on either side of the cut. The base class
 * holds the bodies and the general run; the overrides here pick the wires, disconnect each one and
 * pass the outcome to Separate. On the polyhedral way a separate operator cuts, and its cells and
 * new vertices are stored afterwards.
 */
#include "VyrHybDisconnectWire.h"

#include "VyrBody.h"
#include "VyrKronull.h"
#include "VyrOperatorIds.h"
#include "VyrPolyDisconnectWireOper.h"
#include "VyrTopTools.h"
#include "VyrWire.h"

VyrHybDisconnectWire::VyrHybDisconnectWire(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* bodyToDisconnect,
                                           VyrBody* disconnectingBody, VyrBody* cuttingBody, VyrHybDisconnect* front)
    : VyrExtHybDisconnect(factory, topData, bodyToDisconnect, disconnectingBody, cuttingBody, front) {
  SetOperatorId("DisconnectWire");
}

const VyrString* VyrHybDisconnectWire::GetOperatorId() {
  return &VyrOperatorId_TopDisconnectWire;
}

void VyrHybDisconnectWire::SetResultCleaning(unsigned char, double) {
  VyrKronull();
}

bool VyrHybDisconnectWire::CanBeCut(int dimension, int disconnectingDimension) const {
  return dimension == 1 && disconnectingDimension == 0;
}

VyrListPtrVyrDomain VyrHybDisconnectWire::GetDomainsToCut() const {
  return VyrListPtrVyrDomain(GetWires(bodyToCut_));
}

void VyrHybDisconnectWire::Cut(VyrDomain* domain) {
  auto* const wire = static_cast<VyrWire*>(domain);
  const bool isCutByShell = disconnectingBody_->GetDimension() == 2;
  Separate(wire, isCutByShell ? MakeDisconnectionWithSigns(bodyToCut_, wire, 0) : MakeDisconnection(bodyToCut_, wire));
}

// ---- Polyhedral bodies

unsigned char VyrHybDisconnectWire::Is_MixedPolyExactInputs_Allowed() {
  // The kind of the disconnecting body does not matter here, unlike for shells.
  return VyrTopTools::IsAKroPolyhedralTopology(bodyToDisconnect_);
}

int VyrHybDisconnectWire::RunPolyOperator() {
  // Borrowed: the unique_ptr made in the first lambda owns the operator, and the second lambda
  // still reads from it.
  VyrPolyDisconnectWireOper* poly = nullptr;
  return RunPolyCut(
      [&](VyrTopData& data) {
        std::unique_ptr<VyrPolyTopOper> made(
            poly = VyrCreatePolyDisconnectWireByVtx(GetFactory(), &data, bodyToDisconnect_, disconnectingBody_));
        if (!poly) return made;
        if (GetQueryMode()) poly->ActivateCellPacks(GetQueryMode() == 1);
        if (GetQueryMode() || options_.trackDisconnectingCells) poly->ActivateMapping();
        return made;
      },
      [&] {
        VyrListPtrVyrCell cells;
        VyrRawCollint senses, packs, sides;
        // The lists come in another order than from the operator for shells; packs and sides share
        // a type, so a swap would compile.
        if (GetQueryMode()) poly->GetSeparateLists(packs, sides, cells, senses);
        for (int i = 1; i <= cells.Size(); ++i) {
          // A missing side is stored as 0 here, not as 2.
          if (cells[i]) StoreCell(cells[i], sides.Size() ? sides[i] : 0, packs[i]);
        }
        StoreMadeCells(poly->GetMapOfNewVertices());
      });
}
