#pragma once
#include "VyrAssocTable.h"
#include "VyrPolyTopOper.h"

// Cuts a wire at vertices and keeps all its pieces, told apart as packs.
class VyrPolyDisconnectWireOper : public VyrPolyTopOper {
public:
  VYR_META_CLASS(VyrPolyDisconnectWireOper, VyrPolyTopOper)
  VyrPolyDisconnectWireOper(VyrGeoFactory* factory, VyrTopData* data, VyrBody* wire, VyrBody* disconnecting);

  void ActivateCellPacks(bool sides) { packs_ = true, sides_ = sides; }
  void ActivateMapping() { mapping_ = true; }
  // Parallel lists, for each edge of the result.
  void GetSeparateLists(VyrRawCollint& packs, VyrRawCollint& sides, VyrListPtrVyrCell& cells,
                        VyrRawCollint& orientations) const;
  // Vertex made by the cut to disconnecting vertex.
  const VyrMapOfPtrToPtr& GetMapOfNewVertices() const { return vertices_; }

protected:
  VyrBody* Work(const VyrListPtrVyrBody& inputs, VyrTopData& data) override;

private:
  bool packs_ = false, sides_ = false, mapping_ = false;
  VyrListPtrVyrCell cells_;
  VyrRawCollint orientations_, packNumbers_, packSides_;
  VyrMapOfPtrToPtr vertices_;
};

VyrPolyDisconnectWireOper* VyrCreatePolyDisconnectWireByVtx(VyrGeoFactory* factory, VyrTopData* data, VyrBody* wire,
                                                            VyrBody* disconnecting);
