/*
 * Decides whether a face is a fillet of constant radius and circular section. The surface must be
 * a cylinder or a torus, and on both sides across the circle the face must run on smoothly into a
 * face on another surface. The section query uses the same surface test but leaves the neighbours
 * out, so it also succeeds on a plain cylinder that GetFillet turns down.
 */
#include "VyrFaceAnalyzer.h"

#include "VyrCylinder.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrPCurve.h"
#include "VyrStatus.h"
#include "VyrTolerance.h"
#include "VyrTopData.h"
#include "VyrTopSharpness.h"
#include "VyrTorus.h"

namespace {

// A surface that a circle sweeps: U runs along the circle of a cylinder, V along that of a torus.
struct Tube {
  // Zero means that no circle sweeps the surface; both queries then return E_FAIL.
  double radius = 0;
  bool isAlongV = false;
};

Tube FindTube(const VyrSurface* surface) {
  // The kind is read from the basic surface, so the casts see what lies beneath a derived one.
  const VyrSurface* const basic = surface ? surface->GetBasicSurface() : nullptr;
  if (const auto* const cylinder = dynamic_cast<const VyrCylinder*>(basic)) return {cylinder->GetRadius(), false};
  if (const auto* const torus = dynamic_cast<const VyrTorus*>(basic)) return {torus->GetMinorRadius(), true};
  return {};
}

// In a face of another shape.
bool RunsOnSmoothly(VyrEdge* edge, VyrFace* face, VyrSoftwareConfiguration* configuration) {
  constexpr short kSmooth = 2;
  VyrTopData data(configuration);
  VyrListPtrVyrCell faces;
  edge->GetBoundedCells(nullptr, faces);
  return std::any_of(faces.begin(), faces.end(), [&](VyrCell* const cell) {
    auto* const other = static_cast<VyrFace*>(cell);
    // A neighbour on the same surface does not count: a cylinder face cut in two runs on smoothly
    // across the cut, yet that says nothing about a fillet.
    return other != face && !other->GetSurface()->IsSameSurface(face->GetSurface()) &&
           edge->GetSharpness(&data, face, other).sharpness == kSmooth;
  });
}

}  // namespace

VyrFaceAnalyzer::VyrFaceAnalyzer(VyrSoftwareConfiguration* configuration, VyrFace* face)
    : configuration_(configuration), face_(face) {}

int VyrFaceAnalyzer::GetFillet(double& radius, VyrFilletRadiusType& radiusType, VyrFilletSectionType& sectionType,
                               double*) {
  const Tube tube = FindTube(face_->GetSurface());
  if (tube.radius <= 0) return E_FAIL;
  const auto getAcross = [&](const VyrSurParam& at) { return tube.isAlongV ? at.GetV() : at.GetU(); };
  VyrSurLimits limits;
  face_->GetParamLimits(limits);
  // The two ends of the face's range around the circle. If U goes from 0 to 1.5 on a cylinder, the
  // sides are 0 and 1.5; an edge across the face has its middle near 0.75, matches neither and is
  // ignored.
  const double sides[2] = {getAcross(limits.GetLow()), getAcross(limits.GetHigh())};
  bool isSmooth[2] = {false, false};
  for (const auto border = VyrFaceBorder::Get(face_); const VyrBorderUse& use : border->GetUses()) {
    if (!use.edge) continue;
    // The middle of the edge's use stands for the whole edge, as its ends may be corners shared
    // with edges that run the other way.
    const VyrCrvParam middle(0.5 * (use.start.GetParam() + use.end.GetParam()), use.pcurve);
    const double across = getAcross(use.pcurve->EvalSurParam(middle));
    for (const int k : {0, 1}) {
      const bool isThere = std::abs(across - sides[k]) < face_->GetTolerance().GetResolution();
      // One smooth edge is enough for a side made of several. The sharpness is computed only for
      // edges that lie on a side not yet known to be smooth.
      isSmooth[k] = isSmooth[k] || (isThere && RunsOnSmoothly(use.edge, face_, configuration_.get()));
    }
  }
  // The outputs are written only past this point, so a failed call leaves them as they were.
  if (!isSmooth[0] || !isSmooth[1]) return E_FAIL;
  radius = tube.radius;
  radiusType = VyrFilletRadiusConstant;
  sectionType = VyrFilletSectionCircle;
  return 0;
}

int VyrFaceAnalyzer::GetSection(double, double& a, double& b) {
  const Tube tube = FindTube(face_->GetSurface());
  if (tube.radius <= 0) return E_FAIL;
  // The section is a circle, so both values are the tube's radius. The position argument is
  // ignored because the radius does not change along the surface.
  a = b = tube.radius;
  return 0;
}

VyrFaceAnalyzer* VyrCreateFaceAnalyzer(VyrSoftwareConfiguration* configuration, VyrFace* face, int, void*) {
  return face ? new VyrFaceAnalyzer(configuration, face) : nullptr;
}

VyrFaceAnalyzer* VyrCreateFaceAnalyzer(VyrSoftwareConfiguration*, VyrCellManifold*, VyrLiveBody*, int) {
  return nullptr;
}
