#pragma once
#include "VyrAssocTable.h"
#include "VyrPolyTopOper.h"

// Cuts a shell with another body and keeps all its pieces, told apart as packs.
class VyrPolyDisconnectShellOper : public VyrPolyTopOper {
public:
  VYR_META_CLASS(VyrPolyDisconnectShellOper, VyrPolyTopOper)
  VyrPolyDisconnectShellOper(VyrGeoFactory* factory, VyrTopData* data, VyrBody* shell, VyrBody* disconnecting);

  // Ask for the lists, for the map, and for cutting edges inside the result to stay in the journal.
  void ActivateCellPacks(bool sides) { packs_ = true, sides_ = sides; }
  void ActivateMapping() { mapping_ = true; }
  void ReportInternalEdges() { reportInternalEdges_ = true; }
  // Parallel lists: each face of the result with its orientation, its pack from 1, and the pack's position.
  void GetSeparateLists(VyrListPtrVyrCell& cells, VyrRawCollint& orientations, VyrRawCollint& packs,
                        VyrRawCollint* sides) const;
  // Edge made by the cut to disconnecting edge.
  const VyrMapOfPtrToPtr& GetBackwardMapOfDisconnectingEdges() const { return edges_; }

protected:
  VyrBody* Work(const VyrListPtrVyrBody& inputs, VyrTopData& data) override;

private:
  bool packs_ = false, sides_ = false, mapping_ = false, reportInternalEdges_ = false;
  VyrListPtrVyrCell cells_;
  VyrRawCollint orientations_, packNumbers_, packSides_;
  VyrMapOfPtrToPtr edges_;
};

VyrPolyDisconnectShellOper* VyrCreatePolyDisconnectShellTopOper(VyrGeoFactory* factory, VyrTopData* data,
                                                                VyrBody* shell, VyrBody* disconnecting);
