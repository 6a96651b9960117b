// Boxes along a direction, parameters that follow a move, and lines that go on over an edge.
#include <sstream>

#include "CellsTest.h"
#include "EdgeCrossing.h"
#include "FilletFaces.h"
#include "GeometricUtilities.h"
#include "LocalAngles.h"
#include "MovedBody.h"
#include "MovedParameters.h"
#include "PatchBody.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "VyrBlendData.h"
#include "VyrCircle.h"
#include "VyrCylinder.h"
#include "VyrFilletSurface.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathAxis.h"
#include "VyrMathConstants.h"
#include "VyrMathDirection.h"
#include "VyrMathLine.h"
#include "VyrMathPlane.h"
#include "VyrMathSetOfPointsND.h"
#include "VyrMathTransformation.h"
#include "VyrMathTransformation1D.h"
#include "VyrMathTransformation2D.h"
#include "VyrNurbsSurface.h"
#include "VyrPCurve.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrRibbonsReorderTracker.h"
#include "VyrSurLimits.h"

using MovedGeometry = CellsTest;

TEST_F(MovedGeometry, BoxesAlongADirection) {
  VyrMathBox box({0, 0, 0}, {1, 1, 1});
  VyrMathDirection x(1, 0, 0);
  VyrMathVector origin(0.5, 0, 0);
  double length = 0, lowest = 0, highest = 0, radius = 0, height = 0;
  // Lowest and highest are measured from the origin passed in, not from zero: the box spans 0 to 1
  // along x, and 0.5 taken off both ends gives -0.5 and 0.5. The length does not depend on the
  // origin.
  ComputeBoxExtension(x, box, length, &lowest, &highest, &origin);
  EXPECT_NEAR(length, 1, 1e-12);
  EXPECT_NEAR(lowest, -0.5, 1e-12);
  EXPECT_NEAR(highest, 0.5, 1e-12);
  VyrMathPoint base;
  ComputeCylinderBox(box, VyrMathDirection(0, 0, 1), base, radius, height);
  EXPECT_NEAR(height, 1, 1e-12);
  // The cylinder stands around the box, so its radius is half the diagonal of the unit square:
  // sqrt(2) / 2 = sqrt(0.5).
  EXPECT_NEAR(radius, std::sqrt(0.5), 1e-12);
  EXPECT_NEAR(base.DistanceTo({0.5, 0.5, 0}), 0, 1e-12);
  VyrMathBox wide({-5, -1, 0}, {1, 5, 1});
  ComputeBoxWithinMaxLimits(wide, 2);
  // The box is cut at -2 and 2 on each axis, not scaled or shifted. What remains is -2 to 1, -1 to
  // 2 and 0 to 1, with the centre (-0.5, 0.5, 0.5). Before the cut the centre was at (-2, 2, 0.5).
  EXPECT_NEAR(wide.GetCenter().DistanceTo({-0.5, 0.5, 0.5}), 0, 1e-12);

  VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 1, 0})));
  // The place lies beside the middle of the line and 0.05 away from it, so the tolerance 0.1 takes
  // it in and 0.01 does not. The line from a point to itself has no length, and the place is 5
  // away from that point.
  VyrSurParam from(0, 0), to(10, 0), near(5, 0.05);
  for (const short level : {short{8050}, VyrNewestKroLevel}) {
    level_->SetLevel(level);
    EXPECT_TRUE(IsParamIncludedInPLine(factory_, level_, plane, 0.1, near, from, to));
    EXPECT_FALSE(IsParamIncludedInPLine(factory_, level_, plane, 0.01, near, from, to));
    EXPECT_FALSE(IsParamIncludedInPLine(factory_, level_, plane, 0.1, near, from, from));
  }
  VyrSurLimits included(from, from), limits;
  // The limits to include are a single point, so the size of the result comes from the box alone.
  // On this plane u is x and v is y, and the height of the box plays no part.
  EXPECT_TRUE(GetExtrapolSurfaceHeuristicLimits(plane, included, from, VyrMathBox({-3, -1, 0}, {4, 2, 1}), limits));
  EXPECT_NEAR(limits.GetLow().DistanceTo({-3, -1}), 0, 1e-9);
  EXPECT_NEAR(limits.GetHigh().DistanceTo({4, 2}), 0, 1e-9);
}

TEST_F(MovedGeometry, TessellatedCurvesKeepTheSag) {
  VyrCircle* const circle = Keep(factory_->CreateCircle(VyrMathPlane(), 50, 0, VyrPI));
  VyrMathSetOfPointsND *points = nullptr, *params = nullptr;
  CurveTessellation(factory_, circle, points, params, 0.1);
  // The tessellation hands both sets over through plain pointers. They are owned before the first
  // assertion, which may leave the test early.
  const std::unique_ptr<VyrMathSetOfPointsND> ownedPoints(points), ownedParams(params);
  ASSERT_TRUE(points && params);
  ASSERT_EQ(points->GetNumberOfPoints(), params->GetNumberOfPoints());
  // An arc of the radius r over a chord c has the sag c * c / (8 * r).
  EXPECT_GE(points->GetNumberOfPoints(), 1 + VyrPI * 50 / std::sqrt(8 * 50 * 0.1));
}

TEST_F(MovedGeometry, ParametersFollowTheMove) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0}));
  VyrFace* const face = VyrCellsOf<VyrFace>(sheet)[1];
  auto* const edge = CellAt<VyrEdge>(sheet, {5, 0, 0});
  // The axis is tilted and does not pass through the origin, so the move both turns and shifts,
  // and a map that leaves out one of the two shows up.
  const VyrMathTransformation move(VyrPI / 3, VyrMathLine(VyrMathPoint(3, 1, 2), VyrMathVector(1, 2, 3)));
  // The same plane after the move, with another frame.
  VyrPlane* const target = Keep(factory_->CreatePlane(
      VyrMathPlane(move * VyrMathPoint(2, 3, 0), move * VyrMathVector(0, 1, 0), move * VyrMathVector(-1, 0, 0))));
  VyrMathTransformation2D map;
  unsigned char generic = 9;
  EXPECT_EQ(BuildUVTransformationFromEdge(level_, factory_, sheet, face->GetSurface(), target, face, edge, move, map,
                                          nullptr, &generic, nullptr),
            0u);
  // Three places that are not in one line are needed: with two, a mirrored map could pass as well.
  // In the target's frame the point (x, y, 0) from before the move has the parameters (y - 3, 2 -
  // x), so (7, 0, 0) is found at (-3, -5).
  for (const VyrMathPoint2D uv : {VyrMathPoint2D(0, 0), VyrMathPoint2D(7, 0), VyrMathPoint2D(2, 9)}) {
    const VyrMathPoint2D moved = map * uv;
    // Both ways round must end at the same point: evaluate on the old surface and then move, or
    // map the parameters and evaluate on the target.
    EXPECT_NEAR((move * face->GetSurface()->EvalPoint({uv.GetX(), uv.GetY()}))
                    .DistanceTo(target->EvalPoint({moved.GetX(), moved.GetY()})),
                0, 1e-6);
  }

  VyrBody* const solid = Keep(MakeCylinder(*factory_, VyrMathAxis(), 20, 50));
  VyrBody* const wavy = Keep(MakeSurfaceBody(*factory_, MakeWavySurface(*factory_)));
  // The place given for the rim is not on the circle of radius 20. It is the centre of the box
  // around one half of the rim, where y runs from 0 to 20. The same kind of place names the halves
  // of round faces further down.
  const std::pair<VyrEdge*, int> shapes[] = {{edge, kStraightShape},
                                             {CellAt<VyrEdge>(solid, {20, 0, 25}), kStraightShape},
                                             {CellAt<VyrEdge>(solid, {0, 10, 50}), kCircularShape},
                                             {VyrCellsOf<VyrEdge>(wavy)[1], kOtherShape}};
  for (const auto& [of, expected] : shapes) {
    // No expected shape may be -1, so that a call which leaves its output alone is noticed.
    int shape = -1;
    ClassifyEdgeCurveShape(of->GetCurve(), &shape);
    EXPECT_EQ(shape, expected);
  }
}

TEST_F(MovedGeometry, ParametersOfRoundFacesFollowTheMove) {
  const VyrMathTransformation move(0.7, VyrMathLine(VyrMathPoint(3, 1, 2), VyrMathVector(1, 2, 3)));
  const VyrMathAxis axis;
  for (VyrBody* const body : {MakeCylinder(*factory_, axis, 20, 50), MakeCone(*factory_, axis, 20, 50),
                              MakeSphere(*factory_, axis, 20), MakeTorus(*factory_, axis, 40, 10)}) {
    const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(Keep(body));
    // Faces of the two bodies are paired by their number below, so the moved copy has to list its
    // faces in the order of the original.
    const VyrListPtrVyrFace moved = VyrCellsOf<VyrFace>(Keep(MakeMoved(body, move)));
    for (int i = 1; i <= faces.Size(); ++i) {
      for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(faces[i])) {
        VyrSurface *const from = faces[i]->GetSurface(), *const to = moved[i]->GetSurface();
        VyrMathTransformation2D map;
        ASSERT_EQ(BuildUVTransformationFromEdge(level_, factory_, body, from, to, faces[i], edge, move, map, nullptr,
                                                nullptr, nullptr),
                  0u);
        VyrCrvParam start, end, at;
        edge->GetEndParams(start, end);
        // The place is off the middle of the edge on purpose: a map that runs along the edge the
        // wrong way would arrive at 0.7 instead of 0.3, while the middle would hide it.
        at.SetParam(0.3, start, end);
        const VyrPCurve* const border = edge->GetPCurve(faces[i]);
        // The parameter belongs to the curve of the edge. It has to be converted to the curve on
        // this face before that one can give the surface parameters.
        const VyrSurParam uv = border->EvalSurParam(edge->GetCurve()->ConvertParam(at, border));
        const VyrMathPoint2D there = map * VyrMathPoint2D(uv.GetU(), uv.GetV());
        EXPECT_NEAR((move * from->EvalPoint(uv)).DistanceTo(to->EvalPoint({there.GetX(), there.GetY()})), 0, 1e-5);
      }
    }
  }
}

// Surfaces without an axis or rulings are followed since level 20500, there at edges of one face only.
TEST_F(MovedGeometry, ParametersOfFreeFormsFollowTheMove) {
  VyrBody* const body = Keep(MakeSurfaceBody(*factory_, MakeWavySurface(*factory_, 4, 60, 2), 2, 1));
  const VyrMathTransformation move(0.7, VyrMathLine(VyrMathPoint(3, 1, 2), VyrMathVector(1, 2, 3)));
  VyrFace* const face = VyrCellsOf<VyrFace>(body)[1];
  VyrSurface *const from = face->GetSurface(), *const to =
                                                   VyrCellsOf<VyrFace>(Keep(MakeMoved(body, move)))[1]->GetSurface();
  // The face has four edges. Level 20400 follows the move at none of them, 20500 at the three that
  // belong to this face alone, and from 20700 on the shared one counts too. The first pair spells
  // out its type because none can be deduced from the bare braces after it.
  for (const auto& [level, followed] : {std::pair(short{20400}, 0), {20500, 3}, {20700, 4}, {VyrNewestKroLevel, 4}}) {
    level_->SetLevel(level);
    int count = 0;
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(face)) {
      VyrMathTransformation2D map;
      unsigned char isGeneric = 0;
      // A result other than 0 means that no map was found. That is no failure by itself at this
      // point, since the count after the loop decides whether the level found as many as it
      // should.
      if (BuildUVTransformationFromEdge(level_, factory_, body, from, to, face, edge, move, map, nullptr, &isGeneric,
                                        nullptr)) {
        continue;
      }
      ++count;
      EXPECT_TRUE(isGeneric);
      // The place is not taken from the edge that built the map, so the map has to hold for the
      // surface and not just along that edge.
      const VyrMathPoint2D there = map * VyrMathPoint2D(0.3, 0.4);
      EXPECT_NEAR((move * from->EvalPoint({0.3, 0.4})).DistanceTo(to->EvalPoint({there.GetX(), there.GetY()})), 0,
                  1e-6);
    }
    EXPECT_EQ(count, followed) << level;
  }
}

TEST_F(MovedGeometry, CurvesFollowTheMove) {
  VyrBody* const solid = Keep(MakeCylinder(*factory_, VyrMathAxis(), 20, 50));
  auto* const ruling = CellAt<VyrEdge>(solid, {20, 0, 25});
  VyrMathTransformation still;
  VyrMathTransformation1D along(0, 5, 1, 7);
  // The curve is the same on both sides and the move is the default one, so each parameter has to
  // stay where it is, whatever the map held before the call.
  BuildParamTransformation1D(level_, factory_, ruling->GetCurve(), ruling->GetCurve(), ruling, still, along, nullptr);
  EXPECT_NEAR(along * 3.0, 3.0, 1e-6);

  // A turn about the axis moves the parameters of a cylinder and keeps the cylinder and its rims.
  auto* const face = CellAt<VyrFace>(solid, {0, 10, 25});
  VyrMathTransformation turn(0.2, VyrMathLine(VyrMathO, VyrMathVector(0, 0, 1)));
  VyrMathTransformation2D map;
  ASSERT_EQ(BuildUVTransformationFromPCurve(level_, factory_, face->GetSurface(), face->GetSurface(),
                                            ruling->GetPCurve(face), turn, map, 0),
            0u);
  const VyrMathPoint2D moved = map * VyrMathPoint2D(10, 5);
  EXPECT_NEAR((turn * face->GetSurface()->EvalPoint({10, 5}))
                  .DistanceTo(face->GetSurface()->EvalPoint({moved.GetX(), moved.GetY()})),
              0, 1e-6);
  // A torus has two seams: places there are found on both sides.
  for (VyrFace* const part : VyrCellsOf<VyrFace>(Keep(MakeTorus(*factory_, VyrMathAxis(), 40, 10)))) {
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(part)) {
      VyrSurface* const torus = part->GetSurface();
      ASSERT_EQ(BuildUVTransformationFromPCurve(level_, factory_, torus, torus, edge->GetPCurve(part), still, map, 1),
                0u);
      // Parameters are compared here and not points. A map that is off by a full turn would still
      // reach the same point of the torus and go unnoticed.
      EXPECT_NEAR((map * VyrMathPoint2D(10, 5) - VyrMathPoint2D(10, 5)).Norm(), 0, 1e-6);
    }
  }
  // The question is whether the move leaves the shape where it is. A turn about its own axis
  // carries the cylinder onto itself, but takes the ruling from (20, 0) to about (19.6, 3.97).
  EXPECT_TRUE(AskCurveOrSurface(&turn, face->GetSurface()));
  EXPECT_FALSE(AskCurveOrSurface(&turn, ruling->GetCurve()));

  std::ostringstream text;
  VyrKroOutput output(text);
  DumpTransformation(turn, output);
  // Searching backwards from position 0 can match only at the very start, so this asks whether the
  // text begins with the line. What follows it is left open.
  EXPECT_EQ(text.str().rfind("Rotation A[0.2] V[0,0,1] O[0,0,0]\n", 0), 0u) << text.str();
}

// A floor and a wall with a fillet between them.
TEST_F(MovedGeometry, FilletsKnowTheirNeighbours) {
  constexpr double kRadius = 3;
  VyrPlane* const floor = factory_->CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 1, 0}));
  // On the wall u is y and v is z. The wall stands at x = 3, so a fillet of radius 3 that leaves
  // the floor at x = 0 reaches it at the height 3.
  VyrPlane* const wall = factory_->CreatePlane(VyrMathPlane({kRadius, 0, 0}, {0, 1, 0}, {0, 0, 1}));
  VyrBlendData data;
  data.supports[0] = floor;
  data.supports[1] = wall;
  data.radius = kRadius;
  VyrPLine* const contact = factory_->CreatePLine(floor, {0, 0}, {0, 20});
  data.curves = {contact};
  // The cylinder's axis runs through (0, 0, 3) against y. Angle 0 points straight down and touches
  // the floor at (0, 0, 0), and a quarter turn points along x and touches the wall at (3, 0, 3).
  // Since the axis runs against y, the range -20 to 0 covers y from 20 to 0.
  VyrFilletSurface* const fillet = factory_->CreateFilletSurface(
      factory_->CreateCylinder(VyrMathAxis({0, 0, kRadius}, {0, 0, -1}, {1, 0, 0}, {0, -1, 0}), kRadius, 0, VyrPIBY2,
                               -20, 0),
      data);
  PatchBody parts(*factory_);
  PatchBody::Loop border = parts.MakePolygon(floor, {{-10, 0}, {0, 0}, {0, 20}, {-10, 20}});
  // Side 1 of the polygon runs from (0, 0) to (0, 20), just like the contact line. The contact
  // takes its place, so that the floor's border and the blend data name the same curve, and the
  // curve that it replaces is removed from the factory.
  factory_->Remove(std::exchange(border[1].curve, contact));
  parts.AddFace(floor, {border});
  parts.AddFace(wall, {parts.MakePolygon(wall, {{0, kRadius}, {20, kRadius}, {20, 13}, {0, 13}})});
  // Around the cylinder u is a length and not an angle: a quarter turn at radius 3 is 4.71 long.
  const double turn = kRadius * VyrPIBY2;
  parts.AddFace(fillet, {parts.MakePolygon(fillet, {{0, -20}, {turn, -20}, {turn, 0}, {0, 0}})});
  VyrBody* const body = Keep(parts.MakeShell());
  const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(body);
  // Three faces with four sides each have 12 sides. The fillet shares one with the floor and one
  // with the wall, which leaves 10 edges. Any more would mean that the shell was not joined, and
  // the supports could not be found as neighbours.
  ASSERT_EQ(body->GetNbCells(1), 10);
  VyrFace* supports[2];
  EXPECT_TRUE(IsAFilletFace(level_, faces[3], body, supports));
  // The supports come back in the order of the blend data, floor first and wall second.
  EXPECT_EQ(supports[0], faces[1]);
  EXPECT_EQ(supports[1], faces[2]);
  EXPECT_FALSE(IsAFilletFace(level_, faces[1], body, supports));
  EXPECT_EQ(GetFilletTangencyIsoParam(faces[3]), VyrIsoV);  // it meets the floor where u is constant
  EXPECT_EQ(GetFilletTangencyIsoParam(faces[1]), VyrIsoNone);
}

// A fillet surface says what it is; other faces are told by their shape and neighbours, or by what is remembered of
// them. Older levels only know fillet surfaces.
TEST_F(MovedGeometry, AFilletHasARadiusAndCircularSections) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  // Two halves of a pin run on in each other only.
  VyrBody* const pin = Keep(MakeCylinder(*factory_, VyrMathAxis(), 5, 10));
  auto* const half = CellAt<VyrFace>(pin, {0, 2.5, 5});
  VyrRibbonsReorderTracker tracker;
  // The same face is asked about with and without this memory below. Only what is remembered makes
  // half a pin a fillet.
  tracker.Remember(half, 5, VyrFilletRadiusConstant, VyrFilletSectionCircle);
  // A quarter circle of degree 2 needs the weight sqrt(0.5) at its middle pole, once for each of
  // the two rows. Halfway round, the surface then passes through (3.54, 3.54), which is 5 from the
  // axis. With equal weights it would bulge outwards.
  const VyrRawColldouble weights = {1, std::sqrt(0.5), 1, 1, std::sqrt(0.5), 1};
  VyrBody* const quarter = Keep(MakeSurfaceBody(
      *factory_,
      factory_->CreateNurbsSurface(2, {0, 1}, {3, 3}, 1, {0, 1}, {2, 2},
                                   {{5, 0, 0}, {5, 5, 0}, {0, 5, 0}, {5, 0, 9}, {5, 5, 9}, {0, 5, 9}}, &weights)));
  auto* const spline = VyrCellsOf<VyrFace>(quarter)[1];
  tracker.Remember(spline, 5, VyrFilletRadiusConstant, VyrFilletSectionCircle);
  VyrPlane* const floor = factory_->CreatePlane(VyrMathPlane());
  VyrBlendData data;
  data.supports[0] = floor;
  data.contacts[0] = factory_->CreatePLine(floor, {3, 0}, {3, 40});
  data.radius = 4;
  // The surface underneath is wavy and has no radius of its own, so the 4 expected below can only
  // come from the blend data.
  VyrBody* const freeForm =
      Keep(MakeSurfaceBody(*factory_, factory_->CreateFilletSurface(MakeWavySurface(*factory_), data)));
  struct {
    const char* name;
    VyrFace* face;
    VyrRibbonsReorderTracker* tracker;
    double radius;  // 0 for no fillet
    // The older answer is compared only for a row that older levels recognise as a fillet. There
    // the free-form fillet is found with its radius, but without a direction.
    VyrIsoParameter iso, olderIso;
    bool isKnownToOlderLevels;
  } const cases[] = {
      {"blend", CellAt<VyrFace>(bend, {12.5, 4, 2.5}), nullptr, 5, VyrIsoV, VyrIsoNone, false},
      {"wall", CellAt<VyrFace>(bend, {15, 4, 10}), nullptr, 0, VyrIsoNone, VyrIsoNone, false},
      {"half a pin", half, nullptr, 0, VyrIsoNone, VyrIsoNone, false},
      {"half a pin that was a fillet", half, &tracker, 5, VyrIsoV, VyrIsoNone, false},
      {"spline that was a fillet", spline, &tracker, 5, VyrIsoV, VyrIsoNone, false},
      {"free-form fillet", VyrCellsOf<VyrFace>(freeForm)[1], nullptr, 4, VyrIsoV, VyrIsoNone, true},
  };
  for (const auto& c : cases) {
    for (const bool isOlder : {false, true}) {
      SCOPED_TRACE(std::string(c.name) + (isOlder ? ", older level" : ""));
      // One below the named level is the last that still answers the old way.
      level_->SetLevel(isOlder ? VyrKroVersionLevel_Fillet_BothSideTwist1 - 1 : VyrNewestKroLevel);
      VyrSurParam at;
      double radius = 0;
      VyrFilletRadiusType radiusType;
      VyrFilletSectionType sectionType;
      VyrIsoParameter iso;
      unsigned char property = 0;
      const bool isFillet = isOlder ? c.isKnownToOlderLevels : c.radius > 0;
      EXPECT_EQ(IsAFilletFace(level_, c.tracker, nullptr, c.face, VyrCellsOf<VyrVertex>(c.face)[1],
                              VyrCellsOf<VyrEdge>(c.face)[1], at, radius, radiusType, sectionType, iso, property),
                isFillet);
      // Radius and direction mean something only for a fillet. For other faces iso may not have
      // been written at all, so it must not be read.
      if (!isFillet) continue;
      EXPECT_NEAR(radius, c.radius, 1e-12);
      EXPECT_EQ(iso, isOlder ? c.olderIso : c.iso);
    }
  }
}

// Two halves of one cylinder: each is entered at its own end of the turn.
TEST_F(MovedGeometry, PlacesGoOverASeam) {
  VyrBody* const solid = Keep(MakeCylinder(*factory_, VyrMathAxis(), 20, 50));
  auto* const seam = CellAt<VyrEdge>(solid, {20, 0, 25});
  for (const double side : {1.0, -1.0}) {
    auto* const from = CellAt<VyrFace>(solid, {0, 10 * side, 25});
    auto* const to = CellAt<VyrFace>(solid, {0, -10 * side, 25});
    VyrCrvParam middle;
    middle.SetParam(0.5, seam->GetLimits());
    const VyrPCurve* const border = seam->GetPCurve(from);
    VyrSurParam place = border->EvalSurParam(seam->GetCurve()->ConvertParam(middle, border));
    VyrSurLimits inside;
    to->GetParamLimits(inside);
    // The direction leads out of the first half: the half with positive y is left towards negative
    // y at the seam, and the other one the opposite way.
    VyrMathVector onwards(0, -side, 0);
    // Without a direction the neighbour has to be found just the same. The cast gives both entries
    // one type, which the list needs.
    for (VyrMathVector* const direction : {&onwards, static_cast<VyrMathVector*>(nullptr)}) {
      VyrListPtrVyrFace faces;
      VyrListPtrVyrSurParam places;
      EXPECT_EQ(FindAdjacentFaceFromParam(factory_, level_, solid, from, &place, faces, places, 0.001, nullptr,
                                          ShellOf(solid), direction, nullptr),
                1);
      ASSERT_EQ(faces, VyrListPtrVyrFace{to});
      // Finding the right face is not enough. The parameters have to be those of the half that is
      // entered, and not a full turn away from its limits.
      EXPECT_TRUE(inside.IsContaining(*places[1], 1e-6));
      // The parameters found are allocated for the caller, who has to delete them.
      delete places[1];
    }
  }
}

// Along the edge between two faces a line runs into the side of a third one.
TEST_F(MovedGeometry, LinesGoOnOverTheEndOfAnEdge) {
  for (const double way : {1.0, -1.0}) {
    SCOPED_TRACE(way);
    PatchBody parts(*factory_);
    // With -1 both axes of the plane are reversed, which is half a turn about the origin. The
    // parameters below stay as they are, while the points change sign.
    VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO, {way, 0, 0}, {0, way, 0}));
    parts.AddFace(plane, {parts.MakePolygon(plane, {{-10, 0}, {0, 0}, {0, 10}, {-10, 10}})});
    parts.AddFace(plane, {parts.MakePolygon(plane, {{-10, -10}, {0, -10}, {0, 0}, {-10, 0}})});
    // The corner (0, 0) in the middle of the long side splits it into two edges, one against each
    // of the first two faces. It is also where the edge between those two ends, and so where the
    // line arrives.
    parts.AddFace(plane, {parts.MakePolygon(plane, {{0, -10}, {10, -10}, {10, 10}, {0, 10}, {0, 0}})});
    VyrBody* const body = Keep(parts.MakeShell());
    const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(body);
    auto* const edge = CellAt<VyrEdge>(body, {-5 * way, 0, 0});
    VyrCrvParam middle;
    middle.SetParam(0.5, edge->GetLimits());
    VyrPointOnEdgeCurve* const point =
        Keep(factory_->CreatePointOnEdgeCurve(edge->GetCurve(), edge->GetCurve(), middle));
    for (const int from : {1, 2}) {
      VyrMathVector ahead(way, 0, 0), onwards;
      VyrSurParam at;
      double distance = 0;
      VyrFace* next = nullptr;
      // The line starts at the middle of the edge and runs along it, so it enters neither of the
      // two faces named. The answer has to be the third face, whichever of the two it is said to
      // come from.
      EXPECT_TRUE(TopoGeodesicEvalTangent(factory_, level_, ShellOf(body), faces[from], faces[3 - from], edge, point,
                                          ahead, at, onwards, distance, body, &next));
      ASSERT_EQ(next, faces[3]);
      // The way from the middle of the edge at -5 to its end at 0.
      EXPECT_NEAR(distance, 5, 1e-6);
      EXPECT_NEAR(next->GetSurface()->EvalPoint(at).DistanceTo(VyrMathO), 0, 1e-6);
      EXPECT_NEAR((onwards - ahead).Norm(), 0, 1e-6);
    }
  }
}

TEST_F(MovedGeometry, LinesGoOnOverAnEdge) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(bend);
  struct {
    const char* name;
    int from, to;
    VyrMathPoint edge;
    // The part of the direction along the edge stays, and the part across it turns into the next
    // face. Over the fold, 0.6 along y is kept, while 0.8 up the wall becomes 0.8 towards negative
    // x. The length remains 1.
    VyrMathVector direction, expected;
  } const cases[] = {{"smooth", 1, 2, {10, 4, 0}, {0.8, 0.6, 0}, {0.8, 0.6, 0}},
                     {"over the fold", 3, 4, {15, 4, 15}, {0, 0.6, 0.8}, {-0.8, 0.6, 0}},
                     {"back over the fold", 4, 3, {15, 4, 15}, {0.8, 0.6, 0}, {0, 0.6, -0.8}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    auto* const edge = CellAt<VyrEdge>(bend, c.edge);
    VyrEdgeCurve* const curve = edge->GetCurve();
    VyrCrvParam middle;
    middle.SetParam(0.5, edge->GetLimits());
    VyrPointOnEdgeCurve* const point = Keep(factory_->CreatePointOnEdgeCurve(curve, curve, middle));
    VyrMathVector direction = c.direction, out;
    VyrSurParam at;
    // Starts away from the expected 0, so that the call has to write it. The line crosses the edge
    // right where it starts, with no way to go first.
    double distance = 9;
    VyrFace* face = nullptr;
    EXPECT_TRUE(TopoGeodesicEvalTangent(factory_, level_, ShellOf(bend), faces[c.from], faces[c.to], edge, point,
                                        direction, at, out, distance, bend, &face));
    EXPECT_NEAR((out - c.expected).Norm(), 0, 1e-6);
    EXPECT_NEAR(distance, 0, 1e-6);
    EXPECT_NEAR(faces[c.to]->GetSurface()->EvalPoint(at).DistanceTo(c.edge), 0, 1e-6);

    VyrSurParam place;
    faces[c.from]->GetSurface()->GetParam(c.edge, place);
    VyrListPtrVyrFace beside;
    VyrListPtrVyrSurParam places;
    EXPECT_EQ(FindAdjacentFaceFromParam(factory_, level_, bend, faces[c.from], &place, beside, places, 0.001, nullptr,
                                        ShellOf(bend), nullptr, nullptr),
              1);
    EXPECT_EQ(beside, VyrListPtrVyrFace{faces[c.to]});
    for (const VyrSurParam* owned : places) delete owned;
  }
  VyrFace* supports[2] = {faces[1], faces[1]};
  // Even the blend, face 2, is no fillet for this form of the question, although the form that
  // takes a tracker finds its radius of 5 at the newest level.
  for (VyrFace* face : faces) EXPECT_FALSE(IsAFilletFace(level_, face, bend, supports));
}
