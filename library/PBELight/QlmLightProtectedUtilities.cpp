/*
 * Thin wrappers that each set up one topological operation, run it and hand back its result.
 * Boundary and CreateBodyFromSurfaceAndMaxLimits follow one path: data from configuration and
 * journal, an operator from a factory function, Run, then the result body. IsAThinFace instead
 * puts a face into a body of its own and lets the thin face detection judge that.
 */
#include "QlmLightProtectedUtilities.h"

#include "HybridFactories.h"
#include "NewTopoProtectedUtilities.h"
#include "PrimitiveFactories.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrFace.h"
#include "VyrHybBoundary.h"
#include "VyrIsMissing.h"
#include "VyrScratch.h"
#include "VyrSurLimits.h"
#include "VyrSurface.h"
#include "VyrTBHUtilities.h"
#include "VyrTopData.h"
#include "VyrTopSkin.h"

VyrBody* QlmLightProtectedUtilities::Boundary(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                              VyrBody* body, VyrKroJournalList* journal) {
  VyrTopData data(configuration, journal);
  // The operator is deleted on return, while the body it made goes to the caller.
  const std::unique_ptr<VyrHybBoundary> boundary(
      VyrCreateTopBoundary(factory, &data, body, nullptr, nullptr, NO_CONTINUITY));
  if (VyrIsMissing({boundary.get()})) return nullptr;
  boundary->Run();
  return boundary->GetResult();
}

VyrBody* QlmLightProtectedUtilities::CreateBodyFromSurfaceAndMaxLimits(VyrGeoFactory* factory,
                                                                       VyrSoftwareConfiguration* configuration,
                                                                       VyrSurface* surface, VyrKroJournalList* journal,
                                                                       bool flag) {
  if (VyrIsMissing({factory, surface})) return nullptr;
  VyrTopData data(configuration, journal);
  // The skin gets the largest limits that the surface reports, so the body spans all of it and not
  // a part.
  const VyrSurLimits limits = surface->GetMaxLimits();
  const std::unique_ptr<VyrTopSkin> skin(VyrCreateTopSkin(factory, &data, surface, &limits));
  if (VyrIsMissing({skin.get()})) return nullptr;
  skin->SetCheck(flag);
  skin->Run();
  return skin->GetResult();
}

bool QlmLightProtectedUtilities::IsAThinFace(VyrCell* cell, VyrGeoFactory* factory,
                                             VyrSoftwareConfiguration* configuration, double tolerance) {
  auto* const face = VyrAs<VyrFace>(cell);
  if (!face) return false;
  const VyrScratch<VyrBody> alone(factory,
                                  NewTopoProtectedUtilities::CreateBodyFromTopology(factory, configuration, face));
  VyrListPtrVyrFace thin;
  if (alone.Get()) VyrTBHUtilities::DetectThinFaces(factory, configuration, alone.Get(), tolerance, thin);
  // The body was made from one face, so a count of 1 means that this face is thin. If no body
  // could be made, the list stays empty and the answer is false.
  return thin.Size() == 1;
}
