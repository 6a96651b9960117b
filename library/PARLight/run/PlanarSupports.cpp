/*
 * Answers yes or no about a support body, from its first domain alone: whether its faces share one
 * plane, and whether an edge between faces carries a curve gap of about thirty resolutions or
 * more. A null body or a first domain that is no shell gives false instead of an error.
 */
#include "PlanarSupports.h"

#include <algorithm>
#include <cmath>

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrPlane.h"

namespace {

// Null for another surface.
const VyrPlane* GetPlane(const VyrFace* face) {
  VyrSurface* const surface = face->GetSurface();
  return surface ? VyrAs<VyrPlane>(surface->GetBasicSurface()) : nullptr;
}

bool IsInner(const VyrEdge* edge, const VyrBody* body) {
  VyrListPtrVyrCell faces;
  edge->GetBoundedCells(body, faces);
  // Lists start at 1, so the size is asked first. An edge that bounds just one face, a free
  // border, does not count.
  return faces.Size() && edge->GetNbBoundedCells(body) != 1 && edge->GetPlaceIn(faces[1]) != 2;
}

}  // namespace

bool VyrIsPlanarSupportCase(VyrBody* support) {
  const VyrDomain* const shell = support ? support->GetDomain(1) : nullptr;
  if (VyrIsMissing({shell}) || shell->GetDimension() != 2) return false;
  const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(shell);
  const VyrPlane* const first = faces.Size() ? GetPlane(faces[1]) : nullptr;
  // An empty shell must stop at `first`, since all_of over no faces would say yes.
  return first && std::all_of(faces.begin(), faces.end(), [&](const VyrFace* face) {
           const VyrPlane* const plane = GetPlane(face);
           return plane && plane->GetNormal().IsParallel(first->GetNormal()) &&
                  first->GetMathPlane().DistanceTo(plane->GetOrigin()) < support->GetFactory()->GetResolution();
         });
}

bool VyrIsShellOnOnePlane(VyrBody* support) {
  return VyrIsPlanarSupportCase(support);
}

bool VyrHasTolerantInnerEdge(VyrBody* support) {
  const VyrDomain* const shell = support ? support->GetDomain(1) : nullptr;
  if (VyrIsMissing({shell && shell->GetDimension() == 2 ? shell : nullptr})) return false;
  const double least = 30 * support->GetFactory()->GetResolution();
  const VyrListPtrVyrEdge edges = VyrCellsOf<VyrEdge>(shell);
  return std::any_of(edges.begin(), edges.end(), [&](const VyrEdge* edge) {
    const VyrEdgeCurve* const curve = edge->GetCurve();
    if (!curve) return false;
    // The + 1 keeps the margin from vanishing at small lengths: with a resolution of 0.001, least
    // is 0.03, and a gap of 0.02 gives 1.03 times the relative precision.
    const double margin = (std::max(curve->GetGap(), least) + 1) * VyrGetDefaultTolerance().GetRelativePrecision();
    return curve->GetGap() >= least - margin && IsInner(edge, support);
  });
}
