/*
 * Answers whether a body has one domain of the wanted dimension, and whether its faces lie on one
 * plane. The Check functions build on each other, from the domain to its dimension to the
 * surfaces, and return the key of the first fault or null. Answer turns that key into 1 or 0, or
 * throws when the caller asks for it. The methods that return an error go through GiveOrThrow
 * instead, which follows the throw mode shared by the whole program. Later steps use the domain
 * without a test of their own, so the order of the checks matters.
 */
#include "VyrTopCheckType.h"

#include <atomic>
#include <memory>

#include "PrimitiveFactories.h"
#include "VyrBody.h"
#include "VyrDomain.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKronull.h"
#include "VyrMathBox.h"
#include "VyrPlane.h"
#include "VyrScratch.h"
#include "VyrTopSkin.h"
#include "VyrWithReason.h"

namespace {

// Only the value 1 makes GiveOrThrow throw; with other values the caller receives the error. A
// change holds for all threads at once.
std::atomic<int> throwMode = 1;

// Faults are keys of errors; null is none.
using Fault = const char*;
// Recognised by its address and not by its text, so it has to be passed on as this constant.
constexpr Fault kReported = "";  // without an error
constexpr Fault kNull = "TopOpInNull";
constexpr Fault kSize = "TopOpInInvalidBodySize";
constexpr Fault kDimension = "TopOpInInvalidDimension";
constexpr Fault kSeveralSurfaces = "TopOpInMultiSurfaces_ERR_5002";
constexpr Fault kNotPlanar = "TopOpInNotPlanar_ERR_5001";

// Tells also how a body comes to have one domain.
VyrTopOpInError MakeError(Fault fault) {
  const VyrTopOpInError error(fault);
  if (fault != kSize) return error;
  return VyrWithReason(error,
                       "the body has not just one domain: VyrCreateExtractCellsOpe makes a body of the cells of one");
}

unsigned char Answer(Fault fault, int throws) {
  // A fault that has already been reported gives 0 and does not throw, even when throws is set.
  if (fault && fault != kReported && throws) throw MakeError(fault);
  return !fault;
}

VyrError* GiveOrThrow(const VyrTopOpInError& error) {
  if (throwMode == 1) throw error;
  // Made with new and kept nowhere here, so it passes to the caller.
  return new VyrTopOpInError(error);
}

Fault CheckOneDomain(const VyrBody* body) {
  if (!body) return kNull;
  if (body->GetNbDomains() != 1) return kSize;
  // A body may count one domain and still give null for it.
  return body->GetDomain(1) ? nullptr : kNull;
}

Fault CheckDimension(const VyrBody* body, int least, int greatest) {
  if (const Fault fault = CheckOneDomain(body)) return fault;
  const int dimension = body->GetDomain(1)->GetDimension();
  // Both limits are included: with 1 and 2, a domain of dimension 3 is a fault.
  return least <= dimension && dimension <= greatest ? nullptr : kDimension;
}

// A face of a shell on its surface. The side is that of the shell.
struct Placed {
  Placed(const VyrDomain& shell, int position) {
    short inShell = 1, onSurface = 1;
    const auto* const face = static_cast<const VyrFace*>(shell.GetCell(position, &inShell));
    surface = face ? face->GetSurface(&onSurface) : nullptr;
    // Two reversals cancel out: a face that is turned in the shell (-1) and lies turned on its
    // surface (-1) has side 1.
    side = static_cast<short>(inShell * onSurface);
  }
  VyrPlane* GetPlane() const {
    return surface && surface->IsATypeOf(VyrPlane::kTypeId) ? static_cast<VyrPlane*>(surface) : nullptr;
  }

  VyrSurface* surface;
  short side;
};

// The plane is given whenever the first face has one.
Fault CheckMonoPlanar(const VyrDomain& shell, VyrPlane*& plane, short* orientation) {
  const Placed first(shell, 1);
  if (!first.surface) return kNull;
  if (orientation) *orientation = first.side;
  plane = first.GetPlane();
  for (int i = 2; i <= shell.GetNbCells(); ++i) {
    // Surfaces are compared as objects, so two separate planes in the same position are a fault
    // here, unlike in CheckCoplanar. A later face that is missing also ends up here, as its
    // surface is null.
    if (Placed(shell, i).surface != first.surface) return kSeveralSurfaces;
  }
  // Reached when all faces share one surface, which may still be curved: two faces on one cylinder
  // give kNotPlanar.
  return plane ? nullptr : kNotPlanar;
}

Fault CheckCoplanar(const VyrDomain& shell) {
  const Placed first(shell, 1);
  if (!first.surface) return kNull;
  const VyrPlane* const plane = first.GetPlane();
  if (!plane) return kNotPlanar;
  const VyrTolerance& tolerance = plane->GetTolerance();
  for (int i = 2; i <= shell.GetNbCells(); ++i) {
    const Placed next(shell, i);
    // The comma reports first and then returns the key that keeps Answer from throwing.
    if (!next.surface) return VyrKronull(), kReported;
    const VyrPlane* const other = next.GetPlane();
    if (!other) return kNotPlanar;
    if (other == plane) continue;
    // Another plane counts as the same when the side agrees, the normals differ by no more than
    // the angular tolerance, and its origin lies within the resolution of the first plane.
    if (next.side != first.side ||
        plane->GetNormal().GetAngleTo(other->GetNormal()) > tolerance.GetAngularTolerance() ||
        plane->GetMathPlane().DistanceTo(other->GetOrigin()) > tolerance.GetResolution())
      return kSeveralSurfaces;
  }
  return nullptr;
}

// One face, open for changes, over all of the model space; its normal is that of the first face.
VyrBody* MakePlaneBody(VyrGeoFactory* factory, VyrTopData* topData, const VyrDomain& shell) {
  const Placed first(shell, 1);
  VyrPlane* plane = first.GetPlane();
  // CheckCoplanar has to come first, as the plane is used here without a test for null.
  if (first.side == -1) plane = factory->CreatePlane(VyrMathPlane(plane->GetOrigin(), -plane->GetNormal()));
  // Stays when the body rests on it.
  const VyrScratch<VyrPlane> turned(factory, plane == first.surface ? nullptr : plane);
  const double size = factory->GetModelSize();
  VyrMathBox space({-size, -size, -size}, {size, size, size});
  const std::unique_ptr<VyrTopSkin> skin(VyrCreateTopSkin(factory, topData, plane, space));
  if (!skin) return nullptr;
  skin->SetFreezeMode(VyrBodyFreezeOff);
  skin->Run();
  return skin->GetResult();
}

}  // namespace

void VyrTopCheckType::SetThrowMode(int mode) {
  throwMode = mode;
}
void VyrTopCheckType::GetThrowMode(int& mode) {
  mode = throwMode;
}

unsigned char VyrTopCheckType::IsBodyOneDomainNotNull(VyrBody* body, int throws) {
  return Answer(CheckOneDomain(body), throws);
}

unsigned char VyrTopCheckType::IsBodyOneDimensionValid(VyrBody* body, int dimensionMin, int dimensionMax, int throws) {
  return Answer(CheckDimension(body, dimensionMin, dimensionMax), throws);
}

unsigned char VyrTopCheckType::IsBodyOneDimensionSingleCell(VyrBody* body, int dimensionMin, int dimensionMax,
                                                            int throws) {
  Fault fault = CheckDimension(body, dimensionMin, dimensionMax);
  // Two cells of any allowed dimension give this fault, so it can also concern edges or vertices.
  if (!fault && body->GetDomain(1)->GetNbCells() != 1) fault = kSeveralSurfaces;
  return Answer(fault, throws);
}

unsigned char VyrTopCheckType::IsBodyShellMonoPlanar(VyrBody* body, VyrPlane*& plane, short* orientation, int throws) {
  plane = nullptr;
  Fault fault = CheckDimension(body, 2, 2);
  // The plane can be set although the answer is 0, for example when the first face is planar and
  // the second lies on another surface.
  if (!fault) fault = CheckMonoPlanar(*body->GetDomain(1), plane, orientation);
  return Answer(fault, throws);
}

VyrError* VyrTopCheckType::IsBodyShellMonoPlanar(VyrBody* body, VyrPlane*& plane, short* orientation) {
  plane = nullptr;
  if (!body) return GiveOrThrow({0, kNull});
  // The domain is checked here and not through CheckDimension, because other errors are given for
  // the count and the dimension.
  if (body->GetNbDomains() != 1) return GiveOrThrow({6, "TopOpInNonManifold"});
  const VyrDomain* const shell = body->GetDomain(1);
  if (!shell) return GiveOrThrow(kNull);
  if (shell->GetDimension() != 2) {
    VyrTopOpInError error(7, kDimension);
    error.SetNLSParameters(1, "2");
    return GiveOrThrow(error);
  }
  // Kept apart until the check has passed, so that the caller's plane stays null on a fault. The
  // orientation is written directly and may be set even then.
  VyrPlane* found = nullptr;
  if (const Fault fault = CheckMonoPlanar(*shell, found, orientation)) return GiveOrThrow(fault);
  plane = found;
  return nullptr;
}

unsigned char VyrTopCheckType::IsBodyShellIsAPlane(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                                   VyrBody*& planeBody, int throws) {
  planeBody = nullptr;
  // Returns 0 without a throw, whatever throws says.
  if (VyrIsMissing({factory, topData})) return 0;
  Fault fault = CheckDimension(body, 2, 2);
  if (!fault) fault = CheckCoplanar(*body->GetDomain(1));
  if (fault) return Answer(fault, throws);
  const VyrDomain& shell = *body->GetDomain(1);
  // A single face needs no new body: the caller gets the very body that was passed in, and must
  // not treat the two pointers as separate bodies.
  planeBody = shell.GetNbCells() == 1 ? body : MakePlaneBody(factory, topData, shell);
  if (!planeBody && throws) VyrKronull();
  return planeBody != nullptr;
}

VyrError* VyrTopCheckType::IsBodyVIVValid(VyrBody* body) {
  if (!body) return GiveOrThrow(kNull);
  if (body->GetNbDomains() != 1) return GiveOrThrow(MakeError(kSize));
  const VyrDomain* const domain = body->GetDomain(1);
  // A null domain gives the same error as one that is not of dimension 0.
  return domain && domain->GetDimension() == 0 ? nullptr : GiveOrThrow("TopOpInNotVertex_ERR_5017");
}
