#include "QlmLightProtectedUtilities.h"

#include "PrimitiveFactories.h"
#include "VyrIsMissing.h"
#include "VyrSurLimits.h"
#include "VyrSurface.h"
#include "VyrTopData.h"
#include "VyrTopSkin.h"

VyrBody* QlmLightProtectedUtilities::CreateBodyFromSurfaceAndMaxLimits(VyrGeoFactory* factory,
                                                                       VyrSoftwareConfiguration* configuration,
                                                                       VyrSurface* surface, VyrKroJournalList* journal,
                                                                       bool flag) {
  if (VyrIsMissing({factory, surface})) return nullptr;
  VyrTopData data(configuration, journal);
  const VyrSurLimits limits = surface->GetMaxLimits();
  const std::unique_ptr<VyrTopSkin> skin(VyrCreateTopSkin(factory, &data, surface, &limits));
  if (VyrIsMissing({skin.get()})) return nullptr;
  skin->SetCheck(flag);
  skin->Run();
  return skin->GetResult();
}
