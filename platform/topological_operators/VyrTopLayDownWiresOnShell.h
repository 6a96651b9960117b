#pragma once
#include "VyrTopLayOnShell.h"

// Lays wires on a shell that they already follow within a tolerance. Each source vertex has one image, so corners stay
// joined and closed wires closed.
class VyrTopLayDownWiresOnShell : public VyrTopLayOnShell {
public:
  VYR_META_CLASS(VyrTopLayDownWiresOnShell, VyrTopLayOnShell)
  VyrTopLayDownWiresOnShell(VyrGeoFactory* factory, VyrTopData* data, VyrBody* target, VyrBody* wires,
                            VyrBody* support);

  // The largest gap between wire and shell that is accepted; parts farther away are left out.
  void SetTolerance(double tolerance);
  // Each edge of the result ends on the border of its face, also beside a corner in the gaps of joined sheets. From one
  // of these to the next the wire may be farther away, by the step between them.
  void SetForCut() { isForCut_ = true; }
  void ActivateOldJournal() { SetReportsCarriers(false); }
  unsigned char IsCompletelyLaidDown() { return losses_.empty(); }
  // 1 when nothing was lost, else 0 with the input edges that were cut short and the places.
  unsigned char GetEdgesWithParams(VyrListPtrVyrEdge& edges, VyrRawColl<VyrCrvParam>& params);

private:
  void Lay(VyrBody* target) override;

  double tolerance_;
  bool isForCut_ = false;
  std::vector<VyrWireImages::Loss> losses_;
};

VyrTopLayDownWiresOnShell* VyrCreateLayDownWiresOnShell(VyrGeoFactory* factory, VyrTopData* data, VyrBody* target,
                                                        VyrBody* wires, VyrBody* support);
