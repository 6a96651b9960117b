/*
 * Builds small sheet bodies of known shape, and gives the fixture helpers that bound an edge, lay
 * a wire on a shell and read an error's key. Flat shapes go through AddFlat, which hands a
 * PatchBody one rectangle at a time, while the saddle and the cylinder of the bend go in as
 * patches. MakeShell comes last, once the faces are in.
 */
#include "CellsTest.h"

#include "PatchBody.h"
#include "TopologicalBasic.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrLayDownOperator.h"
#include "VyrMathConstants.h"
#include "VyrNurbsSurface.h"
#include "VyrPlane.h"

namespace {
constexpr double kWidth = 8;

// A rectangle from a point of the plane y = 0 to another one, as wide as the strip.
void AddFlat(VyrGeoFactory& factory, PatchBody& parts, const VyrMathPoint& from, const VyrMathPoint& to) {
  const VyrMathVector width(0, kWidth, 0);
  // The width comes first: a floor from (0, 0, 0) to (10, 0, 0) has (0, 8, 0) ^ (10, 0, 0) = (0,
  // 0, -80) and so looks down. Swapped directions would turn the face over.
  VyrPlane* const plane = factory.CreatePlane(VyrMathPlane(from, width, to - from));
  std::vector<VyrSurParam> corners;
  for (const VyrMathPoint& point : {from, from + width, to + width, to}) {
    corners.emplace_back();
    plane->GetParam(point, corners.back());
  }
  parts.AddFace(plane, {parts.MakePolygon(plane, corners)});
}
}  // namespace

VyrBody* MakeStrip(VyrGeoFactory& factory, const std::vector<VyrMathPoint>& profile) {
  PatchBody parts(factory);
  for (std::size_t i = 1; i < profile.size(); ++i) AddFlat(factory, parts, profile[i - 1], profile[i]);
  return parts.MakeShell();
}

VyrBody* MakeFan(VyrGeoFactory& factory, const std::vector<VyrMathPoint>& ends) {
  PatchBody parts(factory);
  for (const VyrMathPoint& end : ends) AddFlat(factory, parts, VyrMathO, end);
  return parts.MakeShell();
}

VyrBody* MakeSaddle(VyrGeoFactory& factory, double radius, double halfSide) {
  const double lengths[] = {-halfSide, 0, halfSide};
  // Bezier ordinates of x * x between -halfSide and halfSide. For halfSide 2 they are 4, -4, 4,
  // and the middle comes to 4 / 4 - 4 / 2 + 4 / 4 = 0.
  const double squares[] = {halfSide * halfSide, -halfSide * halfSide, halfSide * halfSide};
  std::vector<VyrMathPoint> poles;
  for (int v = 0; v < 3; ++v) {
    for (int u = 0; u < 3; ++u) poles.push_back({lengths[u], lengths[v], (squares[u] - squares[v]) / (2 * radius)});
  }
  const VyrRawColldouble knots{0, 2 * halfSide};
  const VyrRawCollint ends{3, 3};
  PatchBody parts(factory);
  parts.AddPatches(factory.CreateNurbsSurface(2, knots, ends, 2, knots, ends, poles), 2, 2);
  return parts.MakeShell();
}

VyrBody* MakeBend(VyrGeoFactory& factory) {
  PatchBody parts(factory);
  AddFlat(factory, parts, {0, 0, 0}, {10, 0, 0});
  // Angle 0 points down and a quarter turn points along x, so the arc leads from x 10, z 0 to x
  // 15, z 5, where floor and wall end. The axis runs against y, hence its origin at kWidth.
  const VyrMathAxis axis({10, kWidth, 5}, {0, 0, -1}, {1, 0, 0}, {0, -1, 0});
  parts.AddPatches(factory.CreateCylinder(axis, 5, 0, VyrPI / 2, 0, kWidth), 1, 1);
  AddFlat(factory, parts, {15, 0, 5}, {15, 0, 15});
  AddFlat(factory, parts, {15, 0, 15}, {5, 0, 15});
  return parts.MakeShell();
}

void CellsTest::BoundEdge(VyrBody* body, VyrEdge* edge, const VyrCrvParam& start, const VyrCrvParam& end) {
  VyrEdgeCurve* const curve = edge->GetCurve();
  VyrVertex *first = nullptr, *last = nullptr;
  TopologicalBasic::CreateBorder(body, edge, factory_->CreatePointOnEdgeCurve(curve, curve, start),
                                 factory_->CreatePointOnEdgeCurve(curve, curve, end), &first, &last);
}

VyrBody* CellsTest::LayDown(VyrBody* wire, VyrBody* shell, std::optional<double> tolerance) {
  const std::unique_ptr<VyrLayDownOperator> op(VyrCreateTopLayDown(factory_, &data_, wire, shell));
  if (tolerance) op->SetTolerance(*tolerance);
  op->Run();
  return Keep(op->GetResult());
}

std::string CellsTest::GetErrorOf(const std::function<void()>& call) {
  try {
    call();
  } catch (const VyrError& error) {
    // Copied into the string while the error still lives. Exceptions of other types pass through
    // to the test.
    return error.GetMsgId();
  }
  return "";
}
