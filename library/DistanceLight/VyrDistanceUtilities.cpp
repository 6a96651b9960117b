/*
 * Helpers for the distance computation: choices between older and newer algorithms, quick tests on
 * boxes that can spare a full search, projections and copies of points, and direct intersections
 * of lines, planes and circles. The choices weigh debug switches, environment variables and the
 * level of the configuration; DoUseKroTessBody and DoUseNewInitsAlgo underlie several others.
 * Variables are read once per process, so a later change has no effect. The tests on boxes rest on
 * the heights of the corners above a plane, and the optional results stay unset where points or
 * face give no usable slab.
 */
#include "VyrDistanceUtilities.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <memory>

#include "DistanceCells.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCartesianPoint.h"
#include "VyrCellsOf.h"
#include "VyrChamferSurface.h"
#include "VyrCloneManager.h"
#include "VyrCylinder.h"
#include "VyrDistanceComputationData.h"
#include "VyrDistanceTraceSwitch.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFilletSurface.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrKroOutput.h"
#include "VyrLoadTimeSwitches.h"
#include "VyrMacroPoint.h"
#include "VyrMassProperties1D.h"
#include "VyrMathBox.h"
#include "VyrMathCircle.h"
#include "VyrMathLine.h"
#include "VyrNurbsSurface.h"
#include "VyrPlane.h"
#include "VyrProjectionPtCrv.h"
#include "VyrProjectionPtSur.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"

namespace {

// Models older than that keep the first search for starts, whatever the environment says.
constexpr int kOldestLevel = 7086;
// From that many arcs on a surface is searched without starts from a tessellation.
constexpr int kManyArcs = 101;
constexpr long long kManyVertexPairs = 4096;

// Presence counts, not content: a variable set to 0 is set.
bool IsSet(const char* name) {
  return VyrGetEnv(name) != nullptr;
}

// One switch other than 0 is enough, and it overrules both the level and the variables that force
// the newer ways.
bool IsOldSearchForced() {
  return VyrDistanceUtilities::GetDebugSwitch(VyrDistanceUseConvergeGen) ||
         VyrDistanceUtilities::GetDebugSwitch(VyrDistanceUseNaiveDriver) ||
         VyrDistanceUtilities::GetDebugSwitch(VyrDistanceCallBPGMethod);
}

// Takes whole numbers from 1 on: 50 stays 50 and 2.7 is read as 2, while 0, a word or a missing
// variable give 200.
double ReadSagBoxFactor(const char* name) {
  const char* const text = VyrGetEnv(name);
  int factor = 0;
  return text && std::sscanf(text, "%d", &factor) == 1 && factor >= 1 ? factor : 200.0;
}

// Signed heights of the corners above the plane; false for an empty box.
bool GetHeights(const VyrMathBox& box, const VyrMathPlane& plane, double& lowest, double& highest) {
  VyrMathPoint corners[8];
  if (!box.GetExtremities(corners)) return false;
  lowest = VyrMathInfinite, highest = -VyrMathInfinite;
  for (const VyrMathPoint& corner : corners) {
    const double height = (corner - plane.GetOrigin()) * plane.GetNormal();
    lowest = std::min(lowest, height), highest = std::max(highest, height);
  }
  return true;
}

// Between the planes through both points at right angles to the way between them.
std::optional<bool> IsBetween(const VyrMathBox& box, const VyrMathPoint& start, const VyrMathPoint& end,
                              double distance) {
  // Both normals point away from the stretch between the points, so the box is out once its lowest
  // corner reaches the distance at either end. Equal points give no direction and hence no answer.
  const VyrMathVector way = end - start;
  if (way.SquareNorm() == 0) return std::nullopt;
  return !VyrDistanceUtilities::IsBoxBeyondPlane(box, VyrMathPlane(start, -way), distance) &&
         !VyrDistanceUtilities::IsBoxBeyondPlane(box, VyrMathPlane(end, way), distance);
}

// The surface of that kind with the face's limits; null when it is another one or unbounded.
template <class Surface>
Surface* GetBoundedSurface(const VyrFace* face, VyrSurLimits& limits) {
  auto* const surface = VyrAs<Surface>(face ? face->GetBasicSurface() : nullptr);
  if (!surface) return nullptr;
  face->GetParamLimits(limits);
  return limits.GetState() == 0 ? surface : nullptr;
}

VyrPoint* CreateNearestPoint(VyrGeoSolutions& feet) {
  feet.Run();
  // The first pass notes the position of the nearest solution, the second steps back to it.
  // Distances 5, 2, 3 make nearest 2, reached by two steps. Among equals the first stays, and
  // without a solution the result is null.
  int nearest = 0, count = 0;
  double least = VyrMathInfinite;
  for (feet.BeginningPoint(); feet.NextPoint();) {
    ++count;
    if (feet.GetDistance() < least) least = feet.GetDistance(), nearest = count;
  }
  if (!nearest) return nullptr;
  feet.BeginningPoint();
  while (nearest-- > 0) feet.NextPoint();
  return feet.CreatePoint();
}

}  // namespace

// The oldest level is checked before the variable, so forcing does not reach older models.
bool VyrDistanceUtilities::DoUseKroTessBody(VyrSoftwareConfiguration* configuration) {
  if (IsOldSearchForced() || !VyrIsAtLevel(configuration, kOldestLevel)) return false;
  static const bool isForced = IsSet("DistOpe_UseVyrKroTessBody");
  return isForced || VyrIsAtLevel(configuration, VyrKroVersionLevel_DistBB_UseVyrKroTessBody);
}

// The tessellated body implies the new starts. Otherwise the same order holds: debug switches,
// oldest level, variable, level.
bool VyrDistanceUtilities::DoUseNewInitsAlgo(VyrSoftwareConfiguration* configuration) {
  if (DoUseKroTessBody(configuration)) return true;
  if (IsOldSearchForced() || !VyrIsAtLevel(configuration, kOldestLevel)) return false;
  static const bool isForced = IsSet("DistOpe_UseNewInitsAlgo");
  return isForced || VyrIsAtLevel(configuration, VyrKroVersionLevel_DistBB_UseNewInitsAlgo);
}

// The variable for the old traversal has no say once DoUseKroTessBody agrees.
bool VyrDistanceUtilities::DoUseNewTopoScan(VyrSoftwareConfiguration* configuration) {
  if (DoUseKroTessBody(configuration)) return true;
  static const bool isOld = IsSet("DistBBUseOldTopoTraversal");
  return !IsOldSearchForced() && !isOld && VyrIsAtLevel(configuration, VyrKroVersionLevel_DistBB_MiscPerfoImprove);
}

bool VyrDistanceUtilities::DoUseShortRangeDistPtSur(VyrSoftwareConfiguration* configuration, VyrGeoFactory* factory,
                                                    double distance) {
  static const bool isOff = IsSet("DistBB_DontUseShortRangeDistPtSur");
  // With a resolution of 0.001 this holds for distances below 0.01. Without a factory there is no
  // resolution to compare with, and the answer is no.
  return factory && !isOff && VyrIsAtLevel(configuration, VyrKroVersionLevel_DistBB_MiscPerfoImprove) &&
         10 * factory->GetResolution() > distance;
}

bool VyrDistanceUtilities::IsCompositeSolutionActivated(VyrSoftwareConfiguration* configuration) {
  return VyrGetLoadTimeSwitches().activateDistanceCompositeSolutionPoint ||
         VyrIsAtLevel(configuration, VyrKroVersionLevel_DistBB_CompositeSolution);
}

// Fillets and chamfers pass whatever their number of arcs. allowNurbsWithoutInits and the variable
// for nurbs govern the remaining surfaces too, not just nurbs.
bool VyrDistanceUtilities::AllowFaceWithoutInits(VyrFace* face, VyrSoftwareConfiguration* configuration,
                                                 bool allowNurbsWithoutInits) {
  static const bool isForbidden = IsSet("DistBB_DontAllowFaceWithoutInits");
  static const bool isForbiddenForNurbs = IsSet("DistBB_DontAllowNurbsWithoutInits");
  VyrSurface* const surface = face ? face->GetSurface() : nullptr;
  if (!surface || isForbidden || !DoUseNewInitsAlgo(configuration)) return false;
  if (VyrAs<VyrFilletSurface>(surface) || VyrAs<VyrChamferSurface>(surface)) return true;
  if (isForbiddenForNurbs || !allowNurbsWithoutInits) return false;
  int arcsU = 0, arcsV = 0;
  const bool hasKnots = surface->GetNbArcs(arcsU, arcsV);
  // 10 by 10 arcs stay below the limit of 101, 10 by 11 reach it.
  if (VyrAs<VyrNurbsSurface>(surface)) return hasKnots && arcsU * arcsV >= kManyArcs;
  // Other surfaces count at least two arcs each way, so 1 by 60 becomes 120 and passes, while 0 by
  // 0 becomes 4 and does not.
  return std::max(2, arcsU) * std::max(2, arcsV) >= kManyArcs;
}

// A positive angle from the environment wins over the configuration; zero, a negative or an
// unreadable one leaves the choice to it.
double VyrDistanceUtilities::GetTessMaxAngle(VyrSoftwareConfiguration* configuration) {
  static const double given = [] {
    const char* const text = VyrGetEnv("DistBBTessMaxAngle");
    double angle = 0;
    return text && std::sscanf(text, "%le", &angle) == 1 ? angle : 0.0;
  }();
  if (given > 0) return given;
  return DoUseNewInitsAlgo(configuration) ? VyrPIBY4 : VyrPI / 8;
}

double VyrDistanceUtilities::GetEdgeSagBoxFactor() {
  static const double factor = ReadSagBoxFactor("DistBB_EdgeSagBoxFactor");
  return factor;
}

double VyrDistanceUtilities::GetFaceSagBoxFactor() {
  static const double factor = ReadSagBoxFactor("DistBB_FaceSagBoxFactor");
  return factor;
}

bool VyrDistanceUtilities::GetDebugSwitch(VyrDistanceTraceSwitch& debugSwitch) {
  return debugSwitch.GetValue() != 0;
}

bool VyrDistanceUtilities::IsManyVertexPairs(int count1, int count2) {
  // Widened before the product, so large counts do not overflow an int. 64 by 64 is 4096 and not
  // yet many, 64 by 65 is 4160 and is.
  return static_cast<long long>(count1) * count2 > kManyVertexPairs;
}

// An edge lies in both its faces and so in the common part of their boxes, which is the reduced
// box. The cell's own box serves for other cells, for edges without faces and when the common part
// is empty.
void VyrDistanceUtilities::GetCellBoundingBox(VyrCell* cell, VyrBody* body, VyrMathBox& box, bool reducedEdgeBox) {
  box.SetEmpty();
  if (reducedEdgeBox && cell->GetDimension() == 1) {
    VyrListPtrVyrCell faces;
    cell->GetBoundedCells(body, faces);
    if (faces.Size() > 0) box = GetBox(faces[1]);
    // The list counts from 1. With more than two faces, just the first and the last are used.
    if (faces.Size() > 1) box.SetToIntersection(GetBox(faces[1]), GetBox(faces[faces.Size()]));
    const VyrLoadTimeSwitches& switches = VyrGetLoadTimeSwitches();
    // A number below 1 in distBBCellBox keeps the box of the single face. From 1 on the box is
    // emptied, so that the edge's own is taken below.
    if (faces.Size() == 1 && (switches.distBBCellBox.empty() || std::atoi(switches.distBBCellBox.c_str()) >= 1)) {
      box.SetEmpty();
      if (VyrDistanceComputationData::IsOutputEnabled(3)) {
        VyrKroOutput::GetOut() << "VyrDistanceUtilities::GetCellBoundingBox"
                               << " var distbb_cellbox activated, no other face found, forcing edge box\n";
      }
    }
  }
  if (box.IsEmpty()) cell->GetBoundingBox(box);
}

void VyrDistanceUtilities::GetEdgeCrvLimits(VyrEdge* edge, VyrCrvLimits& limits, VyrCrvParam* first,
                                            VyrCrvParam* last) {
  VyrCrvParam start, end;
  edge->GetEndParams(start, end);
  limits.SetExtremities(start, end);
  if (first) *first = start;
  if (last) *last = end;
}

// Returns 1 for a param inside, 2 at the lower end, 3 at the upper end and 0 otherwise, judged by
// length along the curve. With a resolution of 0.001, lengths of 4 and 6 give 1, 0 and 10 give 2,
// 10 and 0 give 3. Lower means the smaller parameter, whichever extremity holds it.
int VyrDistanceUtilities::CheckCurveLength(const VyrCrvParam& param, VyrCurve* curve, const VyrCrvParam& extremityA,
                                           const VyrCrvParam& extremityB, VyrSoftwareConfiguration* configuration,
                                           VyrGeoFactory* factory) {
  const double resolution = factory ? factory->GetResolution() : VyrGetDefaultTolerance().GetResolution();
  VyrMassProperties1D lengths(configuration, curve);
  const double before = lengths.GetLengthFromParams(std::min(extremityA, extremityB), param);
  const double after = lengths.GetLengthFromParams(param, std::max(extremityA, extremityB));
  if (before > resolution && after > resolution) return 1;
  if (std::abs(before) <= resolution) return 2;
  return std::abs(after) <= resolution ? 3 : 0;
}

// Faces must lie on planes, and edges of known shape must be lines. An edge without a curve or a
// shape does not count against the cell.
bool VyrDistanceUtilities::CheckEdgeCurveTypes(VyrCell* cell) {
  for (VyrFace* const face : VyrCellsOf<VyrFace>(cell)) {
    if (!VyrAs<VyrPlane>(face->GetBasicSurface())) return false;
  }
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(cell)) {
    const VyrEdgeCurve* const curve = edge->GetCurve();
    const std::unique_ptr<VyrMathCurve> shape(curve ? curve->GetMathCurve() : nullptr);
    if (shape && !VyrAs<VyrMathLine>(shape.get())) return false;
  }
  return true;
}

// Holds for infinite straight edges whose line passes VyrMathO at more than the model size; a
// missing argument or another shape gives false.
bool VyrDistanceUtilities::IsInfiniteEdgeBeyondModel(VyrEdge* edge, VyrGeoFactory* factory) {
  if (!factory || !edge || !edge->GetCurve() || !edge->IsInfinite()) return false;
  const std::unique_ptr<VyrMathCurve> shape(edge->GetCurve()->GetMathCurve());
  const auto* const line = VyrAs<VyrMathLine>(shape.get());
  return line && line->DistanceTo(VyrMathO) > factory->GetModelSize();
}

// The limits hold the feet to the edge's stretch of the curve. Null covers a missing curve, no
// foot within the limits and a VyrError on the way, so a caller cannot tell these apart.
VyrPoint* VyrDistanceUtilities::NearestProjectionOnEdge(VyrEdge* edge, const VyrMathPoint& point,
                                                        VyrSoftwareConfiguration* configuration,
                                                        VyrGeoFactory* factory) {
  if (!edge || !edge->GetCurve()) return nullptr;
  try {
    VyrProjectionPtCrv feet(factory, configuration, point, edge->GetCurve());
    VyrCrvLimits limits;
    GetEdgeCrvLimits(edge, limits);
    feet.SetLimits(limits);
    return CreateNearestPoint(feet);
  } catch (const VyrError&) {
    return nullptr;
  }
}

// Works like the projection on an edge, with the parameter range of the face as limits.
VyrPoint* VyrDistanceUtilities::NearestProjectionOnFace(VyrFace* face, const VyrMathPoint& point,
                                                        VyrSoftwareConfiguration* configuration,
                                                        VyrGeoFactory* factory) {
  if (!face || !face->GetSurface()) return nullptr;
  try {
    VyrProjectionPtSur feet(factory, configuration, point, face->GetSurface());
    VyrSurLimits limits;
    face->GetParamLimits(limits);
    feet.SetLimits(limits);
    return CreateNearestPoint(feet);
  } catch (const VyrError&) {
    return nullptr;
  }
}

// body must be null on entry, so that an existing one is not overwritten. 0 means done, 1 that
// body was left as it was.
int VyrDistanceUtilities::CreateVertexBody(VyrGeoFactory* factory, const VyrMathPoint& point, VyrBody*& body) {
  if (!factory || body) return 1;
  VyrPoint* const place = factory->CreateCartesianPoint(point);
  if (!place) return 1;
  body = factory->CreateBody();
  VyrVertexInVolume* const domain = body->CreateVertexDomain();
  domain->AddCell(body->CreateVertex(factory->CreateMacroPoint({place})));
  body->AddDomain(domain);
  return 0;
}

VyrPoint* VyrDistanceUtilities::ClonePoint(VyrPoint* point, VyrGeoFactory* target,
                                           VyrSoftwareConfiguration* configuration) {
  if (!point || !target) return nullptr;
  VyrCloneManager copier(target, 1, configuration);
  copier.Add(point);
  copier.Run();
  VyrGeometry* const image = copier.ReadImage(point);
  if (auto* const copy = VyrAs<VyrPoint>(image)) return copy;
  // An image that is not a point is removed, so that it does not stay behind in the target.
  target->Remove(image);
  return nullptr;
}

// A box that just reaches the distance is beyond. An empty box is not, so the slab and prism tests
// do not exclude it.
bool VyrDistanceUtilities::IsBoxBeyondPlane(const VyrMathBox& box, const VyrMathPlane& plane, double distance) {
  double lowest, highest;
  return GetHeights(box, plane, lowest, highest) && lowest >= distance;
}

bool VyrDistanceUtilities::IsBoxNearPlane(const VyrMathBox& box, const VyrMathPlane& plane, double squaredDistance) {
  double lowest, highest;
  if (!GetHeights(box, plane, lowest, highest)) return false;
  // One of the first two is positive when the box lies wholly on one side. Corners from -7 to -3
  // give a gap of 3, near for a squared distance of 16 but not for 9; a box across the plane gives
  // 0.
  const double gap = std::max({lowest, -highest, 0.0});
  return squaredDistance > gap * gap;
}

std::optional<bool> VyrDistanceUtilities::IsBoxInSegmentSlab(VyrCell* cell, const VyrMathPoint& start,
                                                             const VyrMathPoint& end, double distance) {
  return IsBetween(GetBox(cell), start, end, distance);
}

std::optional<bool> VyrDistanceUtilities::IsBoxInCylinderSlab(VyrCell* cell, VyrFace* face, double distance) {
  VyrSurLimits limits;
  const auto* const cylinder = GetBoundedSurface<VyrCylinder>(face, limits);
  if (!cylinder) return std::nullopt;
  // The slab ends where the low and high corners of the face's parameter range fall on the axis.
  // If both fall on one point, there is no answer.
  const VyrMathLine axis(cylinder->GetAxis().GetOrigin(), cylinder->GetAxis().GetThirdDirection());
  return IsBetween(GetBox(cell), axis.Project(cylinder->EvalPoint(limits.GetLow())),
                   axis.Project(cylinder->EvalPoint(limits.GetHigh())), distance);
}

// Four planes along the sides of the parameter rectangle, with normals outward, bound the prism;
// nothing bounds it along the face's normal. The derivatives at the low corner serve the high one
// too, since they are constant on a plane.
std::optional<bool> VyrDistanceUtilities::IsBoxInPlanarFacePrism(VyrCell* cell, VyrFace* face, double distance) {
  VyrSurLimits limits;
  const auto* const plane = GetBoundedSurface<VyrPlane>(face, limits);
  if (!plane) return std::nullopt;
  const VyrMathPoint low = plane->EvalPoint(limits.GetLow()), high = plane->EvalPoint(limits.GetHigh());
  VyrMathVector du, dv;
  plane->EvalFirstDerivatives(limits.GetLow(), du, dv);
  const VyrMathBox box = GetBox(cell);
  for (const VyrMathPlane& side :
       {VyrMathPlane(low, -du), VyrMathPlane(low, -dv), VyrMathPlane(high, du), VyrMathPlane(high, dv)}) {
    if (IsBoxBeyondPlane(box, side, distance)) return false;
  }
  return true;
}

// A negative tolerance asks for the resolution. The comparison is strict, so a tolerance of 0
// finds nothing, not even an equal point.
bool VyrDistanceUtilities::FindPointInList(const VyrMathPoint& point, const VyrListValVyrMathPoint& points,
                                           VyrGeoFactory* factory, double tolerance) {
  if (tolerance < 0) tolerance = factory ? factory->GetResolution() : VyrGetDefaultTolerance().GetResolution();
  return std::any_of(points.begin(), points.end(),
                     [&](const VyrMathPoint& known) { return known.DistanceTo(point) < tolerance; });
}

// Returns the number of points filled. onCircle and onLine are set just when the line misses the
// circle, as the nearest pair.
int VyrDistanceUtilities::IntersectCircleLine(const VyrMathCircle& circle, const VyrMathLine& line, double tolerance,
                                              VyrMathPoint points[2], VyrMathPoint* onCircle, VyrMathPoint* onLine) {
  const VyrMathPoint foot = line.Project(circle.GetCenter());
  const double radius = circle.GetRadius();
  // Half the chord squared, by Pythagoras: a radius of 5 and a foot 3 from the centre leave 16, so
  // the points lie 4 to either side of the foot.
  const double square = radius * radius - foot.SquareDistanceTo(circle.GetCenter());
  if (square < 0) {
    if (onCircle) *onCircle = circle.GetCenter() + VyrMathDirection(foot - circle.GetCenter()) * radius;
    if (onLine) *onLine = foot;
    return 0;
  }
  // The line runs in the plane of the circle up to rounding.
  const VyrMathDirection& normal = circle.GetPlane().GetNormal();
  const VyrMathVector& way = line.GetDirection();
  // The part of the way that lies in the plane. Its mean with the line's own direction splits the
  // rounding between circle and line.
  const VyrMathDirection inPlane(normal ^ (way ^ normal));
  const VyrMathVector half = VyrMathDirection(way + inPlane) * std::sqrt(square);
  points[0] = foot + half;
  // A chord no longer than the tolerance counts as one contact, and points[1] is left alone.
  if (2 * half.Norm() <= tolerance) return 1;
  points[1] = foot - half;
  return 2;
}

// Status 1 means that the nearest points were found, whether or not the lines meet; 0 stands for
// parallel lines apart, 2 for coincident ones. For 0 and 2 the points are not set.
double VyrDistanceUtilities::LineLineDistance(const VyrMathLine& line1, const VyrMathLine& line2,
                                              double lengthTolerance, double angleTolerance, VyrMathPoint& point1,
                                              VyrMathPoint& point2, int& status) {
  const VyrMathVector &way1 = line1.GetDirection(), &way2 = line2.GetDirection();
  const VyrMathVector between = line2.GetOrigin() - line1.GetOrigin();
  const double angle = way1.GetAngleTo(way2);
  // The smaller of the two angles makes opposite directions count as parallel.
  if (std::min(angle, VyrPI - angle) < angleTolerance) {
    const double distance = (way1 ^ between).Norm();
    status = distance < lengthTolerance ? 2 : 0;
    return distance;
  }
  const VyrMathVector normal = way1 ^ way2;
  point1 = line1.GetOrigin() + way1 * ((between ^ way2) * normal / normal.SquareNorm());
  point2 = line2.Project(point1);
  status = 1;
  return point1.DistanceTo(point2);
}

// Returns 1 with the common line, or 0 with line untouched; coincident planes get 0 just like
// parallel ones.
int VyrDistanceUtilities::IntersectPlanes(const VyrMathPlane& plane1, const VyrMathPlane& plane2,
                                          double lengthTolerance, double angleTolerance, VyrMathLine& line) {
  const VyrMathVector &normal1 = plane1.GetNormal(), &normal2 = plane2.GetNormal();
  const VyrMathVector common = normal1 ^ normal2;
  // For unit normals the cross product is as long as the sine of the angle, so comparing squares
  // spares a root.
  if (angleTolerance * angleTolerance > common.SquareNorm()) return 0;
  const VyrMathDirection way(common);
  // From each origin within its own plane straight to the other one.
  const VyrMathLine inPlane1(plane1.GetOrigin(), VyrMathDirection(normal1 ^ way));
  const VyrMathLine inPlane2(plane2.GetOrigin(), VyrMathDirection(normal2 ^ way));
  double t1, t2, u, v;
  if (IntersectPlaneLine(plane2, inPlane1, lengthTolerance, angleTolerance, t1, u, v) != 1 ||
      IntersectPlaneLine(plane1, inPlane2, lengthTolerance, angleTolerance, t2, u, v) != 1) {
    return 0;
  }
  // Both crossings lie on the common line up to rounding, and their middle favours neither plane.
  line.Set(VyrMathPoint::Middle(inPlane1.Eval(t1), inPlane2.Eval(t2)), way);
  return 1;
}

// Returns 1 for a crossing, 2 for a line within the plane and 0 for a parallel one apart from it.
// Without a crossing the outputs stay 0.
int VyrDistanceUtilities::IntersectPlaneLine(const VyrMathPlane& plane, const VyrMathLine& line, double lengthTolerance,
                                             double determinantTolerance, double& onLine, double& u, double& v) {
  onLine = u = v = 0;
  const VyrMathVector& way = line.GetDirection();
  const double determinant = way * plane.GetNormal();
  const double height = (line.GetOrigin() - plane.GetOrigin()) * plane.GetNormal();
  // A scale of 0 takes this way out too, since the length is divided by it below.
  if (std::abs(determinant) < determinantTolerance || line.GetScale() == 0) {
    return std::abs(height) < lengthTolerance ? 2 : 0;
  }
  const double length = -height / determinant;
  // A height of 6 and a determinant of -0.5 give a length of 12, which at a scale of 2 is
  // parameter 6.
  onLine = length / line.GetScale();
  plane.Project(line.GetOrigin() + way * length, u, v);
  return 1;
}
