/*
 * Offers functions of this library through the VyrTopOperItf interface: the overrides pass their
 * arguments on unchanged and the class keeps no state.
 */
#include "QlmLightProtectedUtilities.h"
#include "VyrExtrapolDefaultTool.h"
#include "VyrTopOperItf.h"

namespace {

class QlmLightTopOperItf : public VyrTopOperItf {
public:
  VyrTopSplitShellByWires* CreateSplitShellByWiresBasicExtrapol(VyrGeoFactory* factory, VyrTopData* topData,
                                                                VyrListPtrVyrBody* wires, VyrBody* shell) override {
    return VyrCreateSplitShellByWiresBasicExtrapol(factory, topData, wires, shell);
  }
  bool IsAThinFace(VyrCell* cell, VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                   double tolerance) override {
    return QlmLightProtectedUtilities::IsAThinFace(cell, factory, configuration, tolerance);
  }
  bool AreFacesCoincident(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrCell* cell1,
                          VyrCell* cell2, double tolerance) override {
    return QlmLightProtectedUtilities::AreFacesCoincident(factory, configuration, cell1, cell2, tolerance);
  }
};

}  // namespace

VyrTopOperItf* GetTopOperItfQlmLight() {
  // Built on the first call and kept until the program ends. Later calls return the same object,
  // so callers must not delete it.
  static QlmLightTopOperItf services;
  return &services;
}
