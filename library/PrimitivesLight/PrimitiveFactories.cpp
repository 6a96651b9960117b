/*
 * Creates the operators that build vertices, edges, wires, skins and spheres or remove faces from
 * a shell. Most functions return an operator that has not been run, which the caller owns. The
 * short forms pass theirs through RunAndTake, which keeps only the body. Wire makers first ask
 * OwnsAll whether the curves fit the factory, and a refusal travels on as null. Skins made from a
 * surface share CreateSkin, and AimAt adds the target body for the old skin forms.
 */
#include "PrimitiveFactories.h"

#include "VyrCurvePart.h"
#include "VyrEdgeOperator.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKronull.h"
#include "VyrPCurve.h"
#include "VyrRemoveFacesInShell.h"
#include "VyrSkinOperator.h"
#include "VyrSolidSphereImpl.h"
#include "VyrVertexOperator.h"
#include "VyrWireOperator.h"

namespace {

// With n at 0 or below, the curves are not looked at and may be null. With n of 1 or more, a null
// array, a null entry or a curve of another factory calls VyrKronull and gives false.
bool OwnsAll(const VyrGeoFactory* factory, int n, VyrCurve* const* curves) {
  const auto isOwn = [&](const VyrCurve* curve) { return curve && curve->GetFactory() == factory; };
  if (factory && (n <= 0 || (curves && std::all_of(curves, curves + n, isOwn)))) return true;
  VyrKronull();
  return false;
}

VyrBody* RunAndTake(const std::unique_ptr<VyrTopOperator>& op) {
  // VyrCreateTopWire gives null for curves it refuses, and VyrCreateWire hands that straight on.
  if (!op) return nullptr;
  op->Run();
  // The callers pass a temporary owner, so the operator is deleted once the body has been taken.
  return op->GetResult();
}

VyrSkinOperator* CreateSkin(VyrGeoFactory* factory, VyrTopData* data, VyrSurface* surface, const VyrSurLimits* limits) {
  auto op = std::make_unique<VyrSkinOperator>(factory, data, surface);
  if (limits) op->SetLimits(*limits);
  // Type 1 marks a skin from a surface, and 2 one from p-curves; CreateSkin in the loaders tells
  // its kinds apart by the same numbers.
  op->SetConstructorType(1);
  return op.release();
}

// A null target leaves the operator as it was constructed. Ownership passes to the caller.
VyrTopSkin* AimAt(VyrBody* target, std::unique_ptr<VyrSkinOperator> op) {
  if (target) op->SetResultInTargetBody(target);
  return op.release();
}

}  // namespace

// ---- Vertices and edges

VyrTopVertex* VyrCreateTopVertex(VyrGeoFactory* factory, VyrTopData* data, VyrPoint* point) {
  return new VyrVertexOperator(factory, data, point);
}

VyrBody* VyrCreateVertex(VyrGeoFactory* factory, VyrTopData* data, VyrPoint* point) {
  return RunAndTake(std::unique_ptr<VyrTopOperator>(VyrCreateTopVertex(factory, data, point)));
}

VyrEdgeOperator* VyrCreateEdgeOperator(VyrGeoFactory* factory, VyrTopData* data, VyrCurve* curve,
                                       const VyrCrvLimits& limits) {
  // A missing curve throws here, whereas the wire makers answer null.
  if (!curve) VyrThrowMissingCurve();
  return new VyrEdgeOperator(factory, data, curve, limits);
}

// ---- Wires

VyrTopWire* VyrCreateTopWire(VyrGeoFactory* factory, VyrTopData* data, int n, VyrCurve** curves, VyrCrvLimits* limits,
                             short* orientations) {
  if (!OwnsAll(factory, n, curves)) return nullptr;
  return new VyrWireOperator(factory, data, n, curves, limits, orientations);
}

VyrBody* VyrCreateWire(VyrGeoFactory* factory, VyrTopData* data, int n, VyrCurve** curves, VyrCrvLimits* limits,
                       short* orientations) {
  return RunAndTake(std::unique_ptr<VyrTopOperator>(VyrCreateTopWire(factory, data, n, curves, limits, orientations)));
}

// Builds the same operator as VyrCreateTopWire but returns it as VyrTopWireExtr, the type through
// which LoadWire sets closure and cut.
VyrTopWireExtr* VyrCreateTopOldWire(VyrGeoFactory* factory, VyrTopData* data, int n, VyrCurve** curves,
                                    VyrCrvLimits* limits, short* orientations) {
  if (!OwnsAll(factory, n, curves)) return nullptr;
  return new VyrWireOperator(factory, data, n, curves, limits, orientations);
}

VyrTopWireExtr* VyrCreateTopWire(VyrGeoFactory* factory, VyrTopData* data, VyrBody* wire, VyrVertex* vertex,
                                 VyrCurve* curve) {
  // The address of the single curve serves as an array of one, so a null curve is refused too.
  if (!OwnsAll(factory, 1, &curve)) return nullptr;
  return new VyrWireOperator(factory, data, wire, vertex, curve);
}

// ---- Skins

VyrTopSkin* VyrCreateTopSkin(VyrGeoFactory* factory, VyrTopData* data, VyrSurface* surface,
                             const VyrSurLimits* limits) {
  return CreateSkin(factory, data, surface, limits);
}

VyrBody* VyrCreateSkin(VyrGeoFactory* factory, VyrTopData* data, VyrSurface* surface, const VyrSurLimits* limits) {
  return RunAndTake(std::unique_ptr<VyrTopOperator>(CreateSkin(factory, data, surface, limits)));
}

VyrTopSkin* VyrCreateTopSkin(VyrGeoFactory* factory, VyrTopData* data, VyrPlane* plane, VyrMathBox& box) {
  return new VyrSkinOperator(factory, data, plane, box);
}

VyrTopSkin* VyrCreateTopSkin(VyrGeoFactory* factory, VyrTopData* data, VyrSurface*, int n, VyrPCurve** pcurves,
                             VyrCrvLimits* limits, short* orientations) {
  auto op = std::make_unique<VyrSkinOperator>(factory, data, n, pcurves, limits, orientations);
  op->SetConstructorType(2);
  return op.release();
}

VyrTopSkin* VyrCreateTopOldSkin(VyrGeoFactory* factory, VyrTopData* data, VyrPlane* plane, VyrMathBox& box,
                                VyrBody* target) {
  return AimAt(target, std::make_unique<VyrSkinOperator>(factory, data, plane, box));
}

VyrTopSkin* VyrCreateTopOldSkin(VyrGeoFactory* factory, VyrTopData* data, VyrSurface*, int n, VyrPCurve** pcurves,
                                VyrBody* target) {
  // The cast gives the null pointer the type of a limits array, which settles the overload.
  // SetUseLims(0) then tells the operator not to use limits.
  auto op = std::make_unique<VyrSkinOperator>(factory, data, n, pcurves, static_cast<VyrCrvLimits*>(nullptr));
  op->SetUseLims(0);
  return AimAt(target, std::move(op));
}

VyrTopSkin* VyrCreateTopOldSkin(VyrGeoFactory* factory, VyrTopData* data, VyrSurface*, int n, VyrPCurve** pcurves,
                                VyrCrvLimits* limits, VyrBody* target) {
  return AimAt(target, std::make_unique<VyrSkinOperator>(factory, data, n, pcurves, limits));
}

// ---- Spheres and shells

VyrSolidSphere* VyrCreateSolidSphere(VyrGeoFactory* factory, VyrTopData* data, const VyrMathPoint& centre,
                                     double radius) {
  std::unique_ptr<VyrSolidSphere> op(VyrTopCreateSolidSphere(factory, data, centre, radius));
  // Run before it is handed out, so the caller must not expect later options to shape the sphere.
  // VyrTopCreateSolidSphere leaves the run to its caller.
  op->Run();
  return op.release();
}

VyrSolidSphere* VyrTopCreateSolidSphere(VyrGeoFactory* factory, VyrTopData* data, const VyrMathPoint& centre,
                                        double radius) {
  return new VyrSolidSphereImpl(factory, data, centre, radius);
}

VyrRemoveFacesInShell* VyrCreateRemoveFacesInShell(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body,
                                                   VyrListPtrVyrCell* faces) {
  if (VyrIsMissing({body, faces, data})) return nullptr;
  // Exactly one place does the checking: here for configurations whose run does not check,
  // otherwise the run itself. Checking before the operator is allocated means that a throw leaves
  // nothing half made.
  if (!VyrRemoveFacesInShell::ChecksInRun(data->GetSoftwareConfiguration())) {
    VyrRemoveFacesInShell::CheckFaces(body, *faces, true);
  }
  auto op = std::make_unique<VyrRemoveFacesInShell>(factory, data, body, faces);
  op->SetCheckManifold(1);
  return op.release();
}
