/*
 * Checks the distance tools that measure how far and to which side a parallel runs from a wire on
 * faces: Euclidian, directional and geodesic. The fixture builds laws and tools over the factory
 * and data of CellsTest, and the tests hand a tool bodies, laws and edge maps and compare its
 * answers with positions worked out by hand. Tests that use a cleaned wire set the edge maps
 * first, then the 3D body, then ask, and take the maps away at the end. Expected sides are derived
 * from the evaluated face normal where a test body could be oriented either way.
 */
#include "InnerNames.h"

#include "CellsTest.h"
#include "CleanCurveEdgeMap.h"
#include "TestBodies.h"
#include "VyrCircle.h"
#include "VyrCompositeLaw.h"
#include "VyrCreateTopDistanceTools.h"
#include "VyrDistanceMinBodyBody.h"
#include "VyrErrors.h"
#include "VyrInterpolatedLaw.h"
#include "VyrLawUtilities.h"
#include "VyrMathConstants.h"
#include "VyrMathPlane.h"
#include "VyrPCurve.h"
#include "VyrPLine.h"
#include "VyrPrismBasic.h"
#include "VyrSurface.h"
#include "VyrTopDirectionalDistanceTool.h"
#include "VyrTopEuclidianDistanceTool.h"
#include "VyrTopGeodesicDistanceTool.h"
#include "VyrVariableParallelLaw.h"

class DistanceTools : public CellsTest {
protected:
  // The two limits are infinite and carry the same value, so the law gives that value at whatever
  // parameter a tool evaluates it.
  VyrLaw* Constant(double value) {
    const double ends[2] = {-VyrMathInfinite, VyrMathInfinite}, values[2] = {value, value};
    return Keep(VyrLawUtilities(factory_).CreatePiecewiseConstantLaw(2, ends, values));
  }
  // The law must not be null: the creation function tested below answers null for a missing law.
  std::unique_ptr<VyrTopEuclidianDistanceTool> MakeTool(VyrLaw* law, short side = 1) {
    return std::make_unique<VyrTopEuclidianDistanceTool>(factory_, &data_, side, law);
  }
  // Places of the points of an image body, which goes.
  std::vector<VyrMathPoint> TakePoints(VyrGeometry* image) {
    // The coordinates are copied out before the body is removed, since its vertices go with it. A
    // null image gives an empty list, so a caller that checks the size fails there instead of
    // crashing. The cast is unchecked: the image has to be a body.
    std::vector<VyrMathPoint> points;
    if (!image) return points;
    for (const VyrVertex* const vertex : CellsOf<VyrVertex>(static_cast<VyrBody*>(image)))
      points.push_back(vertex->GetMathPoint());
    factory_->Remove(image);
    return points;
  }
};

TEST_F(DistanceTools, ShareTheToleranceOut) {
  const auto tool = MakeTool(Constant(5));
  double value = 0;
  // The return value tells whether a tolerance was set: 0 while the default of 0.001 stands, 1
  // after SetTolerance, as the duplication test expects.
  EXPECT_EQ(tool->GetTolerance(value), 0);
  EXPECT_DOUBLE_EQ(value, 0.001);
  EXPECT_EQ(tool->SetToleranceDistribution(1, -1), -1) << "three steps need more than one resolution";
  EXPECT_EQ(tool->SetToleranceDistribution(0, 7), 1);
  tool->SetTolerance(0.01);
  // With a total of 0.01 and 0.002 given to the cleaning of the input, the other two steps share
  // the remaining 0.008 as 0.0037 and 0.0043, so the three parts add up to the total again.
  EXPECT_EQ(tool->SetToleranceDistribution(2, 0.002), 1);
  EXPECT_EQ(tool->GetCleanInputWireTolerance(value), 1);
  EXPECT_NEAR(value, 0.002, 1e-12);
  EXPECT_EQ(tool->GetComputeParallelTolerance(value), 1);
  EXPECT_NEAR(value, 0.0037, 1e-12);
  EXPECT_EQ(tool->GetCleanOutputWireTolerance(value), 1);
  EXPECT_NEAR(value, 0.0043, 1e-12);
  double second = 0;
  EXPECT_EQ(tool->SetCurvatureRatio(0.5, 0.5), 1);
  // The refused pair must leave the earlier one in place, which is why 0.5 is read back below.
  EXPECT_EQ(tool->SetCurvatureRatio(0.4, 0.5), 0);
  EXPECT_EQ(tool->GetCurvatureRatio(value, second), 1);
  EXPECT_EQ(value, 0.5);
}

TEST_F(DistanceTools, AreDuplicatedWithTheirOptions) {
  VyrMathDirection up(0, 0, 1);
  VyrLaw* const law = Constant(5);
  std::unique_ptr<VyrDistanceTool> tools[] = {
      std::unique_ptr<VyrDistanceTool>(VyrCreateTopEuclidianDistanceTool(factory_, &data_, -1, law)),
      std::unique_ptr<VyrDistanceTool>(VyrCreateTopDirectionalDistanceTool(factory_, &data_, up, -1, law))};
  EXPECT_EQ(VyrCreateTopEuclidianDistanceTool(factory_, &data_, 1, nullptr), nullptr);
  for (std::unique_ptr<VyrDistanceTool>& given : tools) {
    VyrTopDistanceTool* copy = VyrTopDistanceTool::CastToTopDistanceTool(given.get());
    ASSERT_NE(copy, nullptr);
    copy->SetTolerance(0.02);
    copy->SetSmoothing(0);
    const short type = copy->GetType();
    // The argument is overwritten with the new tool, so from here on copy no longer points to the
    // one that given owns. If it still did, two owners would delete the same object.
    copy->DuplicateTool(copy);
    const std::unique_ptr<VyrTopDistanceTool> duplicate(copy);
    ASSERT_NE(copy, nullptr);
    given.reset();  // the copy lives on by itself
    double tolerance, least, greatest;
    int smoothing;
    EXPECT_EQ(copy->GetTolerance(tolerance), 1);
    EXPECT_EQ(tolerance, 0.02);
    copy->GetSmoothing(smoothing);
    EXPECT_EQ(smoothing, 0);
    EXPECT_EQ(copy->GetType(), type);
    EXPECT_EQ(copy->GetSide(), -1);
    // The law keeps its value of 5 although the side is -1: side and distance are stored apart.
    copy->GetCompositeLaw()->GetExtrema(least, greatest);
    EXPECT_EQ(least, 5);
    const auto* const directional = VyrTopDirectionalDistanceTool::CastToDirectionalDistanceTool(copy);
    // Type 7 marks the directional tool, so the cast has to succeed for that type and fail for the
    // Euclidian one.
    ASSERT_EQ(directional != nullptr, type == 7);
    if (!directional) continue;
    VyrMathDirection direction;
    directional->GetDirection(direction);
    // The product of two unit directions is 1 just when they are the same.
    EXPECT_EQ(direction * up, 1);
    VyrGeometry* image = nullptr;
    // A directional tool given neither support nor wire has to throw rather than hand back an
    // empty image.
    EXPECT_THROW(copy->ComputeParallelImage(factory_, &data_, nullptr, nullptr, nullptr, image, nullptr), VyrError);
  }
}

// A point of a line on the floor has its image at the distance, square to the line and on the side asked.
TEST_F(DistanceTools, FindTheImageOfAPoint) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrBody* const wire = Keep(MakePolyline(*factory_, {{1, 4, 0}, {5, 4, 0}, {9, 4, 0}}));
  VyrMathVector normal;
  CellAt<VyrFace>(bend, {5, 4, 0})
      ->EvalNormal(CellAt<VyrFace>(bend, {5, 4, 0})->GetSurface()->GetDefaultParam(), normal);
  // The floor is flat, so the normal at any parameter will do. Its z is 1 or -1, and multiplying
  // the offsets by it keeps the expected positions right for either orientation of the face.
  const double up = normal.GetZ();
  const double places[2] = {0, 1}, values[2] = {1, 3};
  VyrLaw* const growing = Keep(factory_->CreateInterpolatedLaw(2, places, values));
  const VyrListPtrVyrEdge edges = CellsOf<VyrEdge>(wire);
  const int senses[] = {1, 1}, ends[] = {0, 1}, types[] = {0, 0};
  const double along[] = {0, 1}, ones[] = {1, 1}, none[] = {0, 0};
  VyrVariableParallelLaw variable(factory_, level_, 2, edges, senses, 0, 2, ends, along, ones, types, none, 1);
  // One mapping per edge brings its own parameters onto the common range from 0 to 1 over the
  // whole wire. The wire runs from x = 1 to 9, so x = 3 lies at 0.25, where the growing law gives
  // 1 + 0.25 * 2 = 1.5, and x = 9 lies at 1, where it gives 3.
  VyrLaw* mappings[] = {variable.GetOneMappingLaw(0), variable.GetOneMappingLaw(1)};
  struct {
    const char* what;
    VyrLaw* law;
    short side;
    double x, image;
  } const cases[] = {{"left", Constant(2), 1, 3, 4 + 2 * up},
                     {"right", Constant(2), -1, 3, 4 - 2 * up},
                     {"a negative distance", Constant(-2), 1, 3, 4 - 2 * up},
                     {"at the start", Constant(2), 1, 1, 4 + 2 * up},
                     {"at a vertex", Constant(2), 1, 5, 4 + 2 * up},
                     {"a growing distance", growing, 1, 3, 4 + 1.5 * up},
                     {"its end", growing, 1, 9, 4 + 3 * up}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.what);
    const auto tool = MakeTool(one.law, one.side);
    VyrBody* const point = Keep(MakePointBody(*factory_, {one.x, 4, 0}));
    VyrGeometry* image = nullptr;
    tool->ComputeParallelImage(factory_, &data_, bend, wire, mappings, image, point);
    const std::vector<VyrMathPoint> points = TakePoints(image);
    ASSERT_EQ(points.size(), 1u);
    const VyrMathPoint expected(one.x, one.image, 0);
    EXPECT_LT(points[0].DistanceTo(expected), 1e-5);
    // The second candidate is moved by 0.5 along the wire. It keeps its offset across the line but
    // is no longer square to the point, so it must be rejected.
    VyrBody *const right = Keep(MakePointBody(*factory_, expected)), *const aslant = Keep(MakePointBody(
                                                                         *factory_,
                                                                         expected + VyrMathVector(-0.5, 0, 0)));
    EXPECT_EQ(tool->IsParallelImage(factory_, &data_, bend, wire, mappings, right, point), 1);
    EXPECT_EQ(tool->IsParallelImage(factory_, &data_, bend, wire, mappings, aslant, point), 0);
    EXPECT_EQ(tool->IsParallelImage(factory_, &data_, bend, wire, mappings, nullptr, point), 0);
  }
  // Around the end of the floor the circle meets the quarter cylinder too.
  const auto tool = MakeTool(Constant(2));
  VyrMathVector along_y(0, 1, 0);
  VyrGeometry* image = nullptr;
  VyrVertex* const end = CellAt<VyrVertex>(wire, {9, 4, 0});
  tool->ComputeParallelImageFromTangent(factory_, &data_, bend, wire, nullptr, image, end, end, along_y);
  const std::vector<VyrMathPoint> points = TakePoints(image);
  // Several points of the circle may lie at the distance, but just one may be returned. Only the
  // straight distance is checked, so the test holds whichever way the floor's normal points.
  ASSERT_EQ(points.size(), 1u);
  EXPECT_NEAR(points[0].DistanceTo({9, 4, 0}), 2, 1e-5);
}

// The surface of a hollow looks down, its face up.
TEST_F(DistanceTools, TellTheSideOnAFaceAgainstItsSurface) {
  constexpr double kRadius = 10, kAt = 0.3, kDistance = 1;
  // The arc starts at the lowest point, the origin, and rises towards positive x: an angle a gives
  // x = 10 sin a and z = 10 (1 - cos a), the same formula getPlace uses to find surface
  // parameters.
  VyrCurve* const arc = factory_->CreateCircle(VyrMathPlane({0, 0, kRadius}, {0, 0, -1}, {1, 0, 0}), kRadius, 0, 1);
  VyrPrismBasic prism(factory_, &data_, Keep(MakeWireBody(*factory_, {arc})), {0, 1, 0}, 0, 20);
  prism.SetSurfacicResult(0);
  prism.Run();
  VyrFace* const face = CellsOf<VyrFace>(Keep(prism.GetResult()))[1];
  ASSERT_EQ(face->GetGeometryOrientation(), -1);
  VyrSurface* const surface = face->GetSurface();
  const auto getPlace = [&](double angle, double y) {
    VyrSurParam at;
    surface->GetParam({kRadius * std::sin(angle), y, kRadius * (1 - std::cos(angle))}, at);
    return at;
  };
  const VyrMathPoint start = surface->EvalPoint(getPlace(kAt, 5)), end = surface->EvalPoint(getPlace(kAt, 15));
  VyrBody* const wire = Keep(MakePolyline(*factory_, {start, end}));
  VyrEdge* const guide = CellsOf<VyrEdge>(wire)[1];
  VyrCurve* const below = factory_->CreatePLine(surface, getPlace(kAt, 5), getPlace(kAt, 15));
  VyrEdge* const piece = CellsOf<VyrEdge>(Keep(MakeWireBody(*factory_, {below})))[1];
  // The sense of -1 tells the tool that the face is turned against its surface. Working from the
  // surface normal alone would swap the two answers expected below.
  CleanCurveEdgeMap* maps[] = {new CleanCurveEdgeMap(guide, guide->GetLimits(), piece, {face}, {-1}, nullptr)};
  const auto tool = MakeTool(Constant(kDistance));
  tool->SetEdgeMaps(1, maps);
  tool->SetBody3D(wire);
  VyrCurve* const curve = guide->GetCurve()->GetCurve(1);
  VyrCrvParam middle;
  middle.SetParam(0.5, curve->GetLimits());
  for (const int side : {1, -1}) {  // the left one lies downhill
    // The distance is a straight chord, so the angle it spans is 2 asin(1 / 20), about 0.1. Side 1
    // therefore lies at an angle of about 0.2, lower in the hollow, and side -1 at about 0.4.
    VyrSurParam aside = getPlace(kAt - side * 2 * std::asin(kDistance / 2 / kRadius), 10);
    EXPECT_EQ(tool->ValidateInitSide(curve, middle, surface, aside, kDistance, nullptr, nullptr), side == 1);
  }
  tool->SetEdgeMaps(0, nullptr);
}

// The cleaned wire runs above two edges, which lie on two faces and leave a gap between them.
TEST_F(DistanceTools, FindTheFacesUnderTheCleanedWire) {
  VyrBody* const strip = Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {20, 0, 0}}));
  VyrBody* const cleaned = Keep(MakePolyline(*factory_, {{20, 4, 0}, {10, 4, 0}, {0, 4, 0}}));
  const VyrListPtrVyrEdge edges = CellsOf<VyrEdge>(cleaned);
  VyrListPtrVyrEdge pieces;
  VyrListPtrVyrFace faces;
  CleanCurveEdgeMap* maps[2];
  // The cleaned wire runs towards smaller x. The first piece goes from 20 to 10 on the face at x =
  // 15, the second from 9.5 to 0 on the face at x = 5, which leaves a gap of 0.5 after the joint.
  // Lists count from 1 and the arrays from 0, hence the i + 1.
  for (int i : {0, 1}) {
    VyrFace* const face = CellAt<VyrFace>(strip, {15.0 - 10 * i, 4, 0});
    VyrSurface* const surface = face->GetSurface();
    VyrSurParam from, to;
    surface->GetParam({20.0 - 10.5 * i, 4, 0}, from);
    surface->GetParam({10.0 - 10 * i, 4, 0}, to);
    pieces.Append(CellsOf<VyrEdge>(Keep(MakeWireBody(*factory_, {factory_->CreatePLine(surface, from, to)})))[1]);
    faces.Append(face);
    // The second map is given sense -1 and also the piece before it, while the first has no
    // predecessor.
    maps[i] = new CleanCurveEdgeMap(edges[i + 1], edges[i + 1]->GetLimits(), pieces[i + 1], {face}, {1 - 2 * i},
                                    i ? pieces[1] : nullptr);
  }
  const auto tool = MakeTool(Constant(2));
  EXPECT_EQ(tool->GetType(), 3);
  tool->SetEdgeMaps(2, maps);
  tool->SetBody3D(cleaned);
  // The type depends on the state of the tool: 3 without edge maps, 5 with them.
  EXPECT_EQ(tool->GetType(), 5);

  VyrCrvParam at, start, end;
  for (int i : {0, 1}) {
    SCOPED_TRACE(i);
    const double x = 15 - 10 * i;
    const VyrFace* const face = faces[i + 1];
    VyrCurve* const curve = edges[i + 1]->GetCurve()->GetCurve(1);
    at.SetParam(0.5, curve->GetLimits());
    VyrListPtrVyrCell found;
    VyrRawCollint senses;
    VyrListPtrVyrSurParam places;
    tool->FindSupportFaces(curve, at, found, senses, &places);
    ASSERT_EQ(found.Size(), 1);
    EXPECT_EQ(found[1], face);
    EXPECT_EQ(senses[1], 1 - 2 * i);
    EXPECT_LT(face->GetSurface()->EvalPoint(*places[1]).DistanceTo({x, 4, 0}), 1e-9);
    // The places are allocated by FindSupportFaces and belong to the caller.
    delete places[1];
    VyrSurface* surface = nullptr;
    VyrPCurve* below = nullptr;
    VyrCrvParam onPCurve;
    VyrSurParam onSurface;
    EXPECT_EQ(tool->ProjectOnOriginalSurface(curve, at, surface, below, onPCurve, onSurface), 1);
    EXPECT_EQ(surface, face->GetSurface());
    ASSERT_TRUE(below);
    EXPECT_LT(below->EvalPoint(onPCurve).DistanceTo({x, 4, 0}), 1e-9);
    EXPECT_LT(surface->EvalPoint(onSurface).DistanceTo({x, 4, 0}), 1e-9);
    EXPECT_EQ(tool->GetCurve3DOrientation(curve, at), 1);
    EXPECT_EQ(tool->GetMaps2DCurve(curve, at), pieces[i + 1]->GetCurve());

    VyrMathVector normal;
    face->EvalNormal(face->GetSurface()->GetDefaultParam(), normal);
    // The wire runs along negative x, so with a normal pointing up its left is negative y. The
    // sense of -1 in the second map turns this round: for an upward normal, y = -2 is valid on the
    // first edge and y = 2 on the second.
    const double left = -normal.GetZ() * (1 - 2 * i);
    for (const double y : {2.0, -2.0}) {
      VyrSurParam aside;
      double measure = 0;
      face->GetSurface()->GetParam({x, 4 + y, 0}, aside);
      EXPECT_EQ(tool->ValidateInitSide(curve, at, face->GetSurface(), aside, 2, nullptr, &measure), y * left > 0);
    }
  }
  VyrEdgeCurve* const second = edges[2]->GetCurve();
  start.SetParam(0, second->GetLimits()), end.SetParam(1, second->GetLimits());
  // This relies on the loop having left the middle of the second edge in the variable at. The
  // expected 0.5 is the stretch from the joint at x = 10 to the start of the second piece at 9.5.
  EXPECT_NEAR(tool->FindFalseGap(factory_, &data_, second, at, start), 0.5, 1e-9);
  VyrSurParam before, after;
  VyrListPtrVyrCell facesBefore, facesAfter;
  int side = 0;
  EXPECT_EQ(tool->IsInGap(second, end, before, after, facesBefore, facesAfter, side), 1);
  EXPECT_EQ(side, 2);
  // Before and after follow the direction of the wire, so the face at larger x comes first.
  EXPECT_EQ(facesBefore[1], faces[1]);
  EXPECT_EQ(facesAfter[1], faces[2]);
  tool->SetEdgeMaps(0, nullptr);
  EXPECT_EQ(tool->GetType(), 3);
  // Without maps the curve can no longer be related to a piece, and the answer is 2 instead of the
  // 1 found above.
  EXPECT_EQ(tool->GetCurve3DOrientation(second, start), 2);
}

// Of all faces under a cleaned wire the one is left on which the parallel starts: up the bend, or on the floor.
TEST_F(DistanceTools, FindTheFaceOnWhichAGeodesicParallelStarts) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrFace* const floor = CellAt<VyrFace>(bend, {5, 4, 0});
  VyrSurface* const surface = floor->GetSurface();
  VyrBody* const cleaned = Keep(MakePolyline(*factory_, {{6, 1, 0}, {6, 7, 0}}));
  VyrEdge* const edge = CellsOf<VyrEdge>(cleaned)[1];
  VyrSurParam from, to;
  surface->GetParam({6, 1, 0}, from);
  surface->GetParam({6, 7, 0}, to);
  VyrEdge* const below = CellsOf<VyrEdge>(Keep(MakeWireBody(*factory_, {factory_->CreatePLine(surface, from, to)})))[1];
  VyrMathVector normal;
  floor->EvalNormal(from, normal);
  // Multiplying the law by this sign makes a positive distance in the cases run towards positive
  // x, whichever way the floor's normal points.
  const double ahead = (normal ^ VyrMathVector(0, 1, 0)).GetX();  // the side of a positive distance
  const struct {
    double distance;
    VyrMathPoint end;
  } cases[] = {{2, {5, 4, 0}}, {4 + 2.5 * VyrPI + 3, {15, 4, 10}}, {-3, {5, 4, 0}}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.distance);
    VyrTopGeodesicDistanceTool tool(factory_, &data_, 1, Constant(one.distance * ahead));
    CleanCurveEdgeMap* maps[] = {new CleanCurveEdgeMap(edge, edge->GetLimits(), below, {floor}, {1}, nullptr)};
    tool.SetEdgeMaps(1, maps);
    tool.SetBody3D(cleaned);
    // Both lists are input and output: they go in with the floor under the wire and come back with
    // the one face where the parallel starts.
    VyrListPtrVyrCell faces{floor};
    VyrRawCollint orientations{1};
    tool.SearchInitSupportFromAdjacentFace(edge, bend, faces, orientations);
    ASSERT_EQ(faces.Size(), 1);
    EXPECT_EQ(faces[1], CellAt<VyrFace>(bend, one.end));
    // The array of maps is declared after the tool and so ends before it, which is why the tool
    // gives the maps up first.
    tool.SetEdgeMaps(0, nullptr);
  }
}
