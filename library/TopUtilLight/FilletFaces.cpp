/*
 * Decides whether a face is a fillet, and reads its radius, section and circular direction. One
 * entry matches the fillet's two supports with the neighbours found across the border edges. The
 * other reads a true fillet surface directly. At newer configuration levels it also asks a face
 * analyzer and then the ribbon tracker about other surfaces. The place of the vertex on the face
 * is found first in each branch, because the radius or the test sections are taken at that place.
 */
#include "FilletFaces.h"

#include <cstdlib>
#include <memory>

#include "EvalAndDebug.h"
#include "FaceBorders.h"
#include "TopoUtilitiesForLight.h"
#include "TopologicalBasic.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFilletSurface.h"
#include "VyrGMLiveFilletUtilities.h"
#include "VyrIsAtLevel.h"
#include "VyrLiveBody.h"
#include "VyrLoop.h"
#include "VyrMathCircle.h"
#include "VyrPCurve.h"
#include "VyrRibbonsReorderTracker.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"

namespace {

// A null answer makes the caller pass over this edge and go on with the next one.
VyrFace* FindNeighbour(VyrEdge* edge, VyrFace* face, VyrBody* body) {
  try {
    return GetAdjFace(edge, face, body, nullptr);
  } catch (const VyrError&) {
    return nullptr;  // several faces behind one edge: no support is told by it
  }
}

// The contact runs along the fillet and the sections run across it, so a contact in U means
// sections in V and the reverse. The second support is asked only when the contact on the first is
// absent or follows neither direction.
VyrIsoParameter FindIsoOnSupports(const VyrFilletSurface& fillet) {
  for (const int side : {0, 1}) {
    const VyrPCurve* contact = fillet.GetPCurveOnSupport(side);
    const VyrIsoParameter along = contact ? contact->GetIsoParameter() : VyrIsoNone;
    if (along == VyrIsoU) return VyrIsoV;
    if (along == VyrIsoV) return VyrIsoU;
  }
  return VyrIsoNone;
}

// With a live body the analyzer works on the manifold of the face in that body, otherwise on the
// face itself.
std::unique_ptr<VyrFaceAnalyzer> MakeAnalyzer(VyrSoftwareConfiguration* configuration, VyrFace* face,
                                              VyrLiveBody* liveBody) {
  if (!liveBody) return std::unique_ptr<VyrFaceAnalyzer>(VyrCreateFaceAnalyzer(configuration, face, 1, nullptr));
  return std::unique_ptr<VyrFaceAnalyzer>(
      VyrCreateFaceAnalyzer(configuration, liveBody->GetManifold(face), liveBody, 1));
}

// Reads the radius again between the two long sides of the face.
void UpdateRadius(VyrFace* face, const VyrSurParam& at, VyrIsoParameter iso, double section, VyrFilletRadiusType type,
                  double& radius) {
  VyrSurLimits limits;
  face->GetParamLimits(limits);
  // One parameter stays at the given place and the other goes to its high and then its low limit.
  // For iso U at (0.3, 0.5) with V from 0 to 1, the two places are (0.3, 1) and (0.3, 0).
  const VyrSurParam corners[2] = {limits.GetHigh(), limits.GetLow()};
  VyrMathPoint points[2];
  VyrMathDirection normals[2];
  for (int i = 0; i < 2; ++i) {
    VyrSurParam side = at;
    if (iso == VyrIsoU) {
      side.SetV(corners[i].GetV());
    } else {
      side.SetU(corners[i].GetU());
    }
    VyrMathVector normal;
    // Without a normal at both ends the radius and its type stay as they came in.
    if (!face->GetSurface()->EvalNormal(side, normal)) return;
    points[i] = face->GetSurface()->EvalPoint(side);
    normals[i] = normal;
  }
  VyrGMLiveFilletUtilities::ComputeConvexityAndRadius(points, normals, face->GetTolerance().GetResolution(), section,
                                                      type, radius, nullptr);
}

// -1 for a section that is no circle.
double GetSectionRadius(const VyrSurface& surface, const VyrSurParam& at, VyrIsoParameter iso) {
  // The -1 lets the caller test for "no circle" with a plain comparison to zero.
  const std::unique_ptr<VyrMathCurve> section(surface.CreateIsoCurve(at, iso));
  const bool isCircle = section && section->IsATypeOf(VyrMathCircle::kTypeId);
  return isCircle ? static_cast<const VyrMathCircle&>(*section).GetRadius() : -1.0;
}

}  // namespace

unsigned char IsAFilletFace(VyrSoftwareConfiguration* configuration, VyrFace* face, VyrBody* body,
                            VyrFace** supportFaces) {
  // Both outputs are cleared before the first return, so a caller can read them after a 0 too.
  supportFaces[0] = supportFaces[1] = nullptr;
  const VyrSurface* surface = face && body ? face->GetSurface() : nullptr;
  if (!surface || !surface->IsATypeOf(VyrFilletSurface::kTypeId)) return 0;
  const auto* fillet = static_cast<const VyrFilletSurface*>(surface);
  // This level decides what happens when one neighbour meets the fillet along several edges.
  const bool keepsSame = VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_BothSideTwist1);

  VyrListPtrVyrCell borders;
  short* orientations = nullptr;
  GetBorderCells(face, face->GetDomain(1), borders, orientations);
  // Only the cells are needed, so the array of orientations is freed at once.
  std::free(orientations);
  for (VyrCell* border : borders) {
    if (!border->IsATypeOf(VyrEdge::kTypeId)) continue;
    VyrFace* neighbour = FindNeighbour(static_cast<VyrEdge*>(border), face, body);
    if (!neighbour || !neighbour->GetSurface()) continue;
    for (int side = 0; side < 2; ++side) {
      // A neighbour is matched by the identity of its surface object, not by comparing shapes.
      if (fillet->GetSupportGeometry(side) != neighbour->GetSurface()) continue;
      // The first match fills the slot. A second edge to the same neighbour leaves it filled at
      // the newer level but clears it at older ones; a different neighbour clears it at both.
      if (!supportFaces[side]) {
        supportFaces[side] = neighbour;
      } else if (supportFaces[side] != neighbour || !keepsSame) {
        supportFaces[side] = nullptr;
      }
    }
  }
  // The answer concerns the surface alone, so it is 1 even when no support was found.
  return 1;
}

unsigned char IsAFilletFace(VyrSoftwareConfiguration* configuration, VyrRibbonsReorderTracker* tracker,
                            VyrLiveBody* liveBody, VyrFace* face, VyrVertex* vertex, VyrCell* cell, VyrSurParam& param,
                            double& radius, VyrFilletRadiusType& radiusType, VyrFilletSectionType& sectionType,
                            VyrIsoParameter& iso, unsigned char& property) {
  // The direction and both types get neutral values before any return; radius, place and property
  // do not, so they mean nothing after an early 0.
  iso = VyrIsoNone;
  radiusType = VyrFilletRadiusUnknown;
  sectionType = VyrFilletSectionUnknown;
  VyrSurface* surface = face ? face->GetSurface() : nullptr;
  if (!surface) return 0;
  const bool isRecent = VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_BothSideTwist1);

  if (surface->IsATypeOf(VyrFilletSurface::kTypeId)) {
    const auto* fillet = static_cast<const VyrFilletSurface*>(surface);
    GetGeometryOn(configuration, face, cell, vertex, param);
    radius = fillet->GetRadius(param);
    property = fillet->GetProperty();
    iso = fillet->GetIsoParameter();
    // Unknown differs from none: only an unknown direction is looked up on the supports, and older
    // levels turn it into none.
    if (iso == VyrIsoUnknown) iso = isRecent ? FindIsoOnSupports(*fillet) : VyrIsoNone;
    return 1;
  }
  if (!isRecent) return 0;

  // Dropping the tracker here switches off both of its later uses, the radius below and the
  // circular direction at the end.
  if (!VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_StopOnCorner_InitEdge)) tracker = nullptr;
  const std::unique_ptr<VyrFaceAnalyzer> analyzer = MakeAnalyzer(configuration, face, liveBody);
  if (!analyzer) return 0;
  double ratio = 0.5;
  // The analyzer reports success with 0, while the tracker's calls report it with values from 0
  // upwards.
  const bool isAnalysed = analyzer->GetFillet(radius, radiusType, sectionType, &ratio) == 0;
  const bool isKnown =
      isAnalysed || (tracker && tracker->GetRadius(face, radius) >= 0 &&
                     tracker->GetRadiusType(face, radiusType) >= 0 && tracker->GetSectionType(face, sectionType) >= 0);
  if (!isKnown) return 0;

  GetGeometryOn(configuration, face, cell, vertex, param);
  iso = surface->GetIsoParameter();
  property = 1;
  const double resolution = face->GetTolerance().GetResolution();
  const bool hasDirection = iso == VyrIsoU || iso == VyrIsoV;
  double a = 0, b = 0;
  // The second reading needs a direction to walk across the face, and is made only if the two
  // section values differ by more than the resolution.
  if (VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_UnTwist_R27SP3) && isAnalysed && hasDirection &&
      analyzer->GetSection(radius, a, b) == 0 && std::abs(b - a) > resolution) {
    property = 0;
    UpdateRadius(face, param, iso, b, radiusType, radius);
  }
  if (hasDirection) return 1;

  const double radius1 = GetSectionRadius(*surface, param, VyrIsoU);
  const double radius2 = GetSectionRadius(*surface, param, VyrIsoV);
  // Neither direction gives a circle, so the direction can only come from the edge, at the place
  // of the vertex on it.
  if (radius1 <= 0 && radius2 <= 0) {
    if (!tracker || !cell || !cell->IsATypeOf(VyrEdge::kTypeId)) return 0;
    auto* edge = static_cast<VyrEdge*>(cell);
    VyrCrvParam onEdge;
    if (!TopologicalBasic::GetGeometryOn(vertex, edge, onEdge)) return 0;
    return VyrGMLiveFilletUtilities::GetCircularIsopar(face, onEdge, edge->GetCurve(), iso, nullptr) >= 0;
  }
  const double miss1 = std::abs(radius1 - radius), miss2 = std::abs(radius2 - radius);
  // For a radius of 5, circles of 5 and 20 miss by 0 and 15, so U is taken. Circles of 4 and 6
  // both miss by 1, and such a tie gives no fillet.
  if (std::abs(miss1 - miss2) <= resolution) return 0;
  iso = miss1 < miss2 ? VyrIsoU : VyrIsoV;
  return 1;
}
