#pragma once
#include <functional>
#include <optional>

#include "VyrTopLayOnShell.h"

// Projects wires on a shell, along the normals or along a direction. All solutions on all faces are joined into wires
// that run as the source does.
class VyrTopProjectWiresOnShell : public VyrTopLayOnShell {
public:
  VYR_META_CLASS(VyrTopProjectWiresOnShell, VyrTopLayOnShell)
  // With trapErrors, pieces that fail are left out instead of throwing.
  VyrTopProjectWiresOnShell(VyrGeoFactory* factory, VyrTopData* data, const VyrMathDirection* direction, VyrBody* wires,
                            VyrBody* support, bool trapErrors);

  void SetMaxDistanceValue(double distance);
  // Not 0: only the solution nearest to the wire.
  void SetSmartContext(int context) { onlyNearest_ = context != 0; }
  void SetSight(std::function<VyrSight(VyrFace*)> getSight) { getSight_ = std::move(getSight); }
  // Four parallel lists, one entry for each solution edge or vertex.
  void GetCorrespondences(VyrListPtrVyrCell& results, VyrListPtrVyrCell& references, VyrListPtrVyrCell& supports,
                          VyrRawColldouble& distances);

private:
  void Lay(VyrBody* target) override;

  // The run reports here; the caller's journal receives it with the result.
  VyrRef<VyrKroJournalList> journal_;
  std::optional<VyrMathDirection> direction_;
  std::optional<double> maxDistance_;
  bool trapErrors_, onlyNearest_ = false;
  std::function<VyrSight(VyrFace*)> getSight_;  // none: all of each
  std::vector<VyrWireImages::Image> images_;
};

VyrTopProjectWiresOnShell* VyrCreateTopProjectWiresOnShell(VyrGeoFactory* factory, VyrTopData* data,
                                                           VyrMathDirection* direction, VyrBody* wires,
                                                           VyrBody* support);
VyrTopProjectWiresOnShell* VyrCreateTopProjectWiresOnShellTrapError(VyrGeoFactory* factory, VyrTopData* data,
                                                                    VyrMathDirection* direction, VyrBody* wires,
                                                                    VyrBody* support);
