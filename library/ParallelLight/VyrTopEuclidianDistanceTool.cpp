/*
 * Finds the points of a shell at a straight-line distance from a place on a wire. A circle of that
 * radius, in the plane across the wire's tangent, is cut with the shell, and crossings on the
 * wrong side are dropped. ComputeParallelImage and ComputeParallelImageFromTangent gather centre,
 * tangent and radius differently, then share ComputeImageByIntersection. IsParallelImage and
 * ValidateInitSide test a given point instead, for distance, right angle and side. The side always
 * comes from the cross product of shell normal and tangent, turned by GetSide() and again by a
 * negative distance.
 */
#include "VyrTopEuclidianDistanceTool.h"

#include <cmath>

#include "HybridFactories.h"
#include "ParallelImages.h"
#include "PlaceOnWire.h"
#include "PrimitiveFactories.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCircle.h"
#include "VyrCompositeLaw.h"
#include "VyrCreateTopDistanceTools.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrEuclidianDistanceToolOld.h"
#include "VyrFace.h"
#include "VyrHybIntersect.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrLayDownOperator.h"
#include "VyrMathPlane.h"
#include "VyrProjectionPtCrv.h"
#include "VyrScratch.h"
#include "VyrSurface.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"
#include "VyrWire.h"

VyrTopEuclidianDistanceTool::VyrTopEuclidianDistanceTool(VyrGeoFactory* factory, VyrTopData* topData, short orientation,
                                                         VyrLaw* law)
    : VyrTopDistanceTool(factory, topData, orientation, law) {
  // The inner tool takes its configuration from topData, so without topData none is set.
  if (topData)
    SetInnerTool(
        std::make_unique<VyrEuclidianDistanceToolOld>(factory, topData->GetSoftwareConfiguration(), orientation, law));
}

// From the Parallel_InputClean level on, the computation type is added: a type of 1 gives 4, while
// older levels still answer 3.
short VyrTopEuclidianDistanceTool::GetType() const {
  return VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Parallel_InputClean) ? 3 + GetComputationType()
                                                                                          : 3;
}

void VyrTopEuclidianDistanceTool::DuplicateTool(VyrTopDistanceTool*& copy) {
  // The creator takes only factory, data, side and law, so the other options must be copied
  // afterwards.
  copy = CastToTopDistanceTool(VyrCreateTopEuclidianDistanceTool(GetFactory(), GetTopData(), GetSide(), GetGivenLaw()));
  if (copy) CopyOptionsTo(*copy);
}

void VyrTopEuclidianDistanceTool::ComputeParallelImage(VyrGeoFactory* factory, VyrTopData* topData, VyrGeometry* shell,
                                                       VyrGeometry* wire, VyrLaw** mappings, VyrGeometry*& image,
                                                       VyrGeometry* vertex) {
  // Cleared first, so each early way out leaves the caller with null and not with an old pointer.
  image = nullptr;
  auto* const shellBody = VyrAs<VyrBody>(shell);
  if (VyrIsMissing({factory, shellBody})) return;
  const ImageStart start(factory, topData, GetCompositeLaw(), mappings, wire, vertex);
  if (start.IsFound())
    image = ComputeImageByIntersection(factory, topData, shellBody, start.body.Get(), start.place.GetTangent(),
                                       start.distance);
}

// Unlike ComputeParallelImage, the circle's centre and plane come from the caller; the wire and
// wireVertex serve only to read the distance from the law.
void VyrTopEuclidianDistanceTool::ComputeParallelImageFromTangent(VyrGeoFactory* factory, VyrTopData* topData,
                                                                  VyrGeometry* shell, VyrGeometry* wire,
                                                                  VyrLaw** mappings, VyrGeometry*& image,
                                                                  VyrGeometry* centre, VyrVertex* wireVertex,
                                                                  VyrMathVector& tangent) {
  image = nullptr;
  auto* const shellBody = VyrAs<VyrBody>(shell);
  if (VyrIsMissing({factory, topData, shellBody})) return;
  const AsBody wireBody(factory, wire), centreBody(factory, centre);
  if (VyrIsMissing({wireBody.Get(), GetFirstVertex(centreBody.Get())})) return;
  image = ComputeImageByIntersection(factory, topData, shellBody, centreBody.Get(), tangent,
                                     ComputeRadius(factory, topData, wireVertex, wireBody.Get(), mappings));
}

// A result of 0 also stands for failure. ComputeImageByIntersection refuses radii below the
// resolution, so a failed reading ends as a null image. A failed projection is fatal only when the
// place has no parameter yet.
double VyrTopEuclidianDistanceTool::ComputeRadius(VyrGeoFactory* factory, VyrTopData* topData, VyrVertex* vertex,
                                                  VyrBody* wire, VyrLaw** mappings) {
  if (VyrIsMissing({factory, topData, vertex, GetFirstWire(wire), GetCompositeLaw()})) return 0;
  PlaceOnWire place = FindPlaceOnWire(vertex, wire);
  if (!place.edge) return 0;
  // Across a gap the edge ends beside its vertex, which knows the place all the same.
  if (!ProjectOnEdge(*vertex, factory, topData->GetSoftwareConfiguration(), place) && place.at.IsUnset()) return 0;
  return EvalDistance(*GetCompositeLaw(), mappings, place, factory->GetResolution());
}

VyrBody* VyrTopEuclidianDistanceTool::ComputeImageByIntersection(VyrGeoFactory* factory, VyrTopData* topData,
                                                                 VyrBody* shell, VyrBody* vertex,
                                                                 const VyrMathVector& normal, double radius) {
  VyrVertex* const centre = GetFirstVertex(vertex);
  if (VyrIsMissing({factory, topData, shell, centre})) return nullptr;
  const double resolution = factory->GetResolution();
  // A circle needs a real radius and a plane normal, so a zero distance has no image here.
  // IsParallelImage does accept a zero distance, for a candidate at the start itself.
  if (std::abs(radius) < resolution || normal.Norm() == 0) return nullptr;
  // Built from the configuration alone and handed to the inner operators, so that these helper
  // steps do not go through the caller's topData.
  VyrTopData silent(topData->GetSoftwareConfiguration());

  const VyrMathPoint at = centre->GetMathPoint();
  // The sign of the radius says only which side is wanted, so the circle takes its absolute value.
  // Null limits and orientations below give the full circle.
  VyrCurve* circle = factory->CreateCircle(VyrMathPlane(at, normal), std::abs(radius));
  const VyrScratch<VyrBody> wire(factory, VyrCreateWire(factory, &silent, 1, &circle, nullptr, nullptr));
  if (VyrIsMissing({wire.Get()})) return nullptr;
  const std::unique_ptr<VyrHybIntersect> crossing(VyrCreateTopIntersect(factory, &silent, wire.Get(), shell));
  crossing->Run();
  const VyrScratch<VyrBody> points(factory, crossing->GetResult());
  if (!points.Get()) return nullptr;

  VyrUnfinishedBody image(factory);
  // A negative distance means the other side.
  const int side = radius < 0 ? -GetSide() : GetSide();
  // With shell normal (0,0,1), tangent (1,0,0) and GetSide() 1, the cross product points to
  // (0,1,0). A radius of 5 then keeps the crossing at (0,5,0) from the centre; a radius of -5
  // turns aside round and keeps (0,-5,0).
  const VyrMathVector aside = (EvalShellNormal(factory, &silent, shell, centre) ^ normal) * side;
  for (VyrDomain* const domain : VyrDomainsOf(points.Get())) {
    // Only point domains count: where the circle runs along the shell the intersection has a
    // curve, which gives no single image. Crossings level with the centre or behind it fail the
    // product test.
    if (domain->GetDimension() == 0 && (domain->GetCell(1)->GetRepresentativePoint() - at) * aside >= resolution)
      image.Get()->AddDomain(domain, 3);
  }
  return image.Keep();
}

int VyrTopEuclidianDistanceTool::IsParallelImage(VyrGeoFactory* factory, VyrTopData* topData, VyrGeometry* shell,
                                                 VyrGeometry* wire, VyrLaw** mappings, VyrGeometry* candidate,
                                                 VyrGeometry* vertex) {
  auto* const shellBody = VyrAs<VyrBody>(shell);
  if (VyrIsMissing({factory, shellBody})) return 0;
  const AsBody candidateBody(factory, candidate);
  const VyrVertex* const to = GetFirstVertex(candidateBody.Get());
  const ImageStart start(factory, topData, GetCompositeLaw(), mappings, wire, vertex);
  if (VyrIsMissing({to}) || !start.IsFound()) return 0;
  VyrTopData silent(topData->GetSoftwareConfiguration());
  const auto& [vertexBody, from, place, wanted] = start;
  const double resolution = factory->GetResolution();
  // The parameter on the edge gives the exact starting point; the vertex stands in when the place
  // has none.
  const VyrMathPoint origin = place.at.IsUnset() ? from->GetMathPoint() : place.edge->GetCurve()->EvalPoint(place.at);
  const VyrMathVector way = to->GetMathPoint() - origin;
  const double length = way.Norm();
  // Without a distance there is no direction to test, so coinciding within the resolution is
  // enough.
  if (std::abs(wanted) < resolution) return length < resolution;
  if (std::abs(length - std::abs(wanted)) >= resolution) return 0;
  const VyrMathVector tangent = place.GetTangent();
  const int side = wanted < 0 ? -GetSide() : GetSide();
  const VyrMathVector aside = (EvalShellNormal(factory, &silent, shellBody, from) ^ tangent) * side;
  // The bound grows with both lengths, so the second test limits the cosine of the angle. With
  // resolution 0.001, length 5 and a tangent of length 2, the product must stay below 0.01.
  return way * aside >= resolution && std::abs(way * tangent) < resolution * length * tangent.Norm();
}

// Answers -1 when surface or guide is missing, 1 when the point on the surface lies at the
// distance and on the asked side, else 0. The measure, if wanted, is positive on the asked side.
int VyrTopEuclidianDistanceTool::ValidateInitSide(VyrCurve* guide, VyrCrvParam& onGuide, VyrSurface* surface,
                                                  VyrSurParam& onSurface, double distance, double*, double* measure) {
  if (VyrIsMissing({surface, guide})) return -1;
  const VyrTolerance& tolerance = GetFactory() ? GetFactory()->GetTolerance() : VyrGetDefaultTolerance();
  // Set before the tests, so that a refusal leaves a large negative measure.
  if (measure) *measure = -tolerance.GetModelSize();
  const double resolution = tolerance.GetResolution();
  const VyrMathVector way = surface->EvalPoint(onSurface) - guide->EvalPoint(onGuide);
  const double length = way.Norm();
  const short sense = GetCurve3DOrientation(guide, onGuide);
  if (distance == 0 || sense == 2 || std::abs(length - std::abs(distance)) >= resolution) return 0;
  const VyrMathVector tangent = guide->EvalFirstDerivative(onGuide) * sense;
  const double product = length * tangent.Norm();
  // Very short vectors are refused first, since no angle can be judged from them.
  if (product <= tolerance.GetSquareSmallLength() || std::abs(way * tangent) >= resolution * product) return 0;

  VyrListPtrVyrCell faces;
  VyrRawCollint orientations;
  VyrListPtrVyrSurParam places;
  // The list of places is filled with parameters that must be deleted here. That is done before
  // the return for an empty face list, and after the first one has served to evaluate the normal.
  FindSupportFaces(guide, onGuide, faces, orientations, &places);
  VyrMathVector normal(1, 0, 0);
  if (faces.Size()) static_cast<VyrFace*>(faces[1])->GetSurface()->EvalNormal(*places[1], normal);
  for (VyrSurParam* const place : places) delete place;
  if (!faces.Size()) return 0;
  // The surface normal is turned to follow the orientation of the face.
  if (orientations[1] < 0) normal = -normal;
  // Normal (0,0,1), tangent (1,0,0) and way (0,5,0) give 5 with GetSide() 1 and a positive
  // distance, and -5 with a negative one, which is then refused.
  const double found = ((normal ^ tangent) * way) * GetSide() * (distance < 0 ? -1 : 1);
  if (measure) *measure = found;
  return found >= resolution * resolution / tolerance.GetModelSize();
}
