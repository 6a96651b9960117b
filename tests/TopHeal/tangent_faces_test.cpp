/*
 * Gives faces of small solids new surfaces and compares what the flexible operator makes of them
 * with a solid built or cut directly at the wanted size. The builders put the solids together
 * patch by patch, and Cut takes a tool away from them. A test makes an operator for the solid,
 * hands it surfaces face by face, tells it how smooth edges are to follow, and then calls Run and
 * asks for the result, in that order. Faults, volume and in places area or corners are measured;
 * some tests expect a refusal instead.
 */
#include <gtest/gtest.h>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "CommonEdges.h"
#include "Cutting.h"
#include "MovedBody.h"
#include "PatchBody.h"
#include "QuillonCuts.h"
#include "TestBodies.h"
#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrCheckerBody.h"
#include "VyrCone.h"
#include "VyrCreateFlexibleOperators.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrLine.h"
#include "VyrMathLine.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrSphere.h"
#include "VyrTopFlexibleBRep.h"
#include "VyrTopFlexibleBRepImp.h"
#include "VyrTorus.h"
#include "VyrVertex.h"

namespace {
// Solids with a rounding of some radius, which touches its neighbours in lines or circles.

// A post, getting narrower by a slope, whose upper rim is rounded.
VyrBody* MakePost(VyrGeoFactory& factory, double slope, double rounding) {
  constexpr double kFoot = 8, kHeight = 10;
  const double level = kHeight - rounding;  // of the rounding's centre
  // The rounding touches the wall when its centre is one rounding away from it, measured square to
  // the slope, hence the division by the cosine. They touch at the height rim, above the centre by
  // rounding * sin(slope). With slope 0 and rounding 1 this gives level 9, major 7 and rim 9; with
  // slope 0.2 about 9, 5.16 and 9.20.
  const double major = kFoot - level * std::tan(slope) - rounding / std::cos(slope);
  const double rim = level + rounding * std::sin(slope);
  PatchBody parts(factory);
  if (slope == 0) {
    parts.AddPatches(factory.CreateCylinder(VyrMathAxis(), kFoot, 0, Vyr2PI, 0, rim), 2, 1);
  } else {
    // The frame looks down, so the radius of 8 at the foot gets smaller upwards. The length
    // parameter follows the slant, which is why the rim lies at -rim / cos(slope) and the foot at
    // 0.
    const VyrMathAxis down({0, 0, 0}, {1, 0, 0}, {0, -1, 0}, {0, 0, -1});
    parts.AddPatches(factory.CreateCone(down, kFoot, slope, 0, Vyr2PI, -rim / std::cos(slope), 0), 2, 1);
  }
  // Around the tube the patch starts at the angle slope, where it touches the wall, and ends at a
  // quarter turn, where it touches the lid.
  parts.AddPatches(factory.CreateTorus(VyrMathAxis({0, 0, level}), major, rounding, 0, Vyr2PI, slope, VyrPIBY2), 2, 1);
  // The sign of side turns the plane over: -1 makes the foot look down, 1 makes the lid look up.
  // Two half circles bound the disc, because wall and rounding come in two patches around the axis
  // and their borders have to match.
  const auto addDisc = [&](double z, double radius, double side) {
    VyrPlane* const plane = factory.CreatePlane({0, 0, z}, {1, 0, z}, {0, side, z});
    const VyrSurParam centre(0, 0, plane);
    parts.AddFace(plane, {{{factory.CreatePCircle(plane, centre, radius, 0, VyrPI)},
                           {factory.CreatePCircle(plane, centre, radius, VyrPI, Vyr2PI)}}});
  };
  addDisc(0, kFoot, -1);
  addDisc(kHeight, major, 1);
  return parts.MakeSolid();
}

VyrBody* Cut(VyrGeoFactory& factory, VyrBody* solid, VyrBody* tool) {
  VyrTopData data;
  // The trim works on free shells made from both bodies. They are taken out of the factory after
  // the run, and the caller has to keep the result.
  VyrBody *const skin = MakeFreeShells(solid), *const removed = MakeFreeShells(tool);
  const std::unique_ptr<VyrHybTrim> cut(
      VyrCreateTopTrimShell(&factory, &data, skin, removed, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
  cut->Run();
  factory.Remove(skin);
  factory.Remove(removed);
  return cut->GetResult();
}

// A square whose far corner is rounded.
void AddRoundedSquare(VyrGeoFactory& factory, PatchBody& parts, const VyrMathPlane& frame, double side, double radius,
                      short outward) {
  VyrPlane* const plane = factory.CreatePlane(frame);
  const double end = side - radius;
  const auto at = [&](double u, double v) { return VyrSurParam(u, v, plane); };
  // The loop runs round once, counterclockwise in the frame. With side 10 and radius 1 the
  // straight side stops at (10, 9), the arc about (9, 9) leads to (9, 10), and the rest goes back
  // over (0, 10). The radius has to be smaller than the side. The sense outward is -1 where the
  // frame's normal points into the solid.
  parts.AddFace(plane,
                {{{factory.CreatePLine(plane, at(0, 0), at(side, 0))},
                  {factory.CreatePLine(plane, at(side, 0), at(side, end))},
                  {factory.CreatePCircle(plane, at(end, end), radius, 0, VyrPIBY2)},
                  {factory.CreatePLine(plane, at(end, side), at(0, side))},
                  {factory.CreatePLine(plane, at(0, side), at(0, 0))}}},
                outward);
}

// A square bar along y with one round edge.
VyrBody* MakeBar(VyrGeoFactory& factory, double rounding) {
  constexpr double kSide = 10, kLength = 8;
  const double end = kSide - rounding;
  PatchBody parts(factory);
  // The axis of the cylinder runs against y, so its lengths from -8 to 0 cover y from 8 to 0. The
  // angle goes from x towards z: 0 touches the wall x = 10 and a quarter turn touches the top z =
  // 10.
  const VyrMathAxis axis({end, 0, end}, {1, 0, 0}, {0, 0, 1}, {0, -1, 0});
  parts.AddPatches(factory.CreateCylinder(axis, rounding, 0, VyrPIBY2, -kLength, 0), 1, 1);
  const VyrMathPoint profile[] = {{0, 0, 0}, {kSide, 0, 0}, {kSide, 0, end}, {end, 0, kSide}, {0, 0, kSide}};
  // Side 2 of the profile, from (10, end) to (end, 10), is left out because the round face takes
  // its place. Side 4 closes the profile through the remainder by 5. The normal of each plane
  // points into the bar, hence the sense of -1.
  for (int i : {0, 1, 3, 4}) {
    const VyrMathPoint &from = profile[i], &to = profile[(i + 1) % 5];
    VyrPlane* const plane = factory.CreatePlane(from, to, from + VyrMathVector(0, 1, 0));
    const double width = from.DistanceTo(to);
    parts.AddFace(plane, {parts.MakePolygon(plane, {{0, 0}, {width, 0}, {width, kLength}, {0, kLength}})}, -1);
  }
  for (const double y : {0.0, kLength}) {
    const VyrMathPlane frame({0, y, 0}, {1, 0, 0}, {0, 0, 1});
    // Both frames have their normal against y. That is outward at y = 0 and inward at y = 8.
    AddRoundedSquare(factory, parts, frame, kSide, rounding, y == 0 ? 1 : -1);
  }
  return parts.MakeSolid();
}

// A cube with three rounded edges that meet in a ball.
VyrBody* MakeRoundCorner(VyrGeoFactory& factory, double rounding) {
  constexpr double kSide = 10;
  // Cylinders and spheres are parametrized by lengths, so a quarter turn ends at rounding * pi / 2
  // and not at pi / 2.
  const double end = kSide - rounding, quarter = rounding * VyrPIBY2;
  const VyrMathVector axes[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  PatchBody parts(factory);
  for (int i = 0; i < 3; ++i) {
    // The three axes take turns as up, and x and y follow in cyclic order, so each frame stays
    // right-handed. Every turn adds one rounded edge, the flat lid where that edge points, and the
    // square opposite to it through the origin.
    const VyrMathVector &up = axes[i], &x = axes[(i + 1) % 3], &y = axes[(i + 2) % 3];
    const VyrMathAxis axis(VyrMathO + (x + y) * end, x, y, up);
    VyrSurface* const cylinder = factory.CreateCylinder(axis, rounding, 0, Vyr2PI, -kSide, 2 * kSide);
    parts.AddFace(cylinder, {parts.MakePolygon(cylinder, {{0, 0}, {quarter, 0}, {quarter, end}, {0, end}})});
    VyrPlane* const lid = factory.CreatePlane(VyrMathPlane(VyrMathO + up * kSide, x, y));
    parts.AddFace(lid, {parts.MakePolygon(lid, {{0, 0}, {end, 0}, {end, end}, {0, end}})});
    AddRoundedSquare(factory, parts, VyrMathPlane(VyrMathO, x, y), kSide, rounding, -1);
  }
  VyrSurface* const ball = factory.CreateSphere(VyrMathAxis({end, end, end}), rounding, 0, Vyr2PI);
  // This eighth of the ball reaches a quarter turn both ways and starts where the three cylinders
  // end, each of them at the length end.
  parts.AddFace(ball, {parts.MakePolygon(ball, {{0, 0}, {quarter, 0}, {quarter, quarter}, {0, quarter}})});
  return parts.MakeSolid();
}

// A cube with a rounded upright edge, whose upper rim is rounded along it.
VyrBody* MakeRoundRim(VyrGeoFactory& factory, double corner, double rounding) {
  constexpr double kSide = 10;
  // The corner radius has to be larger than the rounding, as the lid is rounded by their
  // difference. With corner 4 and rounding 1, end is 9 and bend 6; the lid has side 9 and radius
  // 3, so its arc begins at 6 too and fits the patches of wall and rim.
  const double end = kSide - rounding, bend = kSide - corner;
  const VyrMathVector x(1, 0, 0), y(0, 1, 0), up(0, 0, 1);
  PatchBody parts(factory);
  AddRoundedSquare(factory, parts, VyrMathPlane(VyrMathO, x, y), kSide, corner, -1);
  AddRoundedSquare(factory, parts, VyrMathPlane({0, 0, kSide}, x, y), end, corner - rounding, 1);
  parts.AddPatches(factory.CreateCylinder(VyrMathAxis({bend, bend, 0}), corner, 0, VyrPIBY2, 0, end), 1, 1);
  const VyrMathAxis middle({bend, bend, end});
  // The tube's centre runs at corner - rounding from the upright axis. Its outermost circle thus
  // has the corner's radius, and its top the radius of the lid's arc.
  parts.AddPatches(factory.CreateTorus(middle, corner - rounding, rounding, 0, VyrPIBY2, 0, VyrPIBY2), 1, 1);
  for (const bool isAlongY : {true, false}) {
    const VyrMathVector &out = isAlongY ? x : y, &along = isAlongY ? y : x;
    // Exchanging x and y mirrors the frames, so the normals of both planes below change sides. The
    // sense makes up for that.
    const short sense = isAlongY ? 1 : -1;
    AddRoundedSquare(factory, parts, VyrMathPlane(VyrMathO, out, up), kSide, rounding, sense);
    VyrPlane* const wall = factory.CreatePlane(VyrMathPlane(VyrMathO + out * kSide, along, up));
    parts.AddFace(wall, {parts.MakePolygon(wall, {{0, 0}, {bend, 0}, {bend, end}, {0, end}})}, sense);
    // The axis has to complete a right-handed frame with out and up, which gives -y beside one
    // wall and +x beside the other. The first therefore starts at y = bend and runs back to 0, the
    // second starts at x = 0.
    const VyrMathAxis axis(VyrMathO + (out + up) * end + y * (isAlongY ? bend : 0), out, up, along * -sense);
    parts.AddPatches(factory.CreateCylinder(axis, rounding, 0, VyrPIBY2, 0, bend), 1, 1);
  }
  return parts.MakeSolid();
}

// One case of the parametrized test. The maker is called twice, with rounding 1 for the solid to
// change and 2 for the one to compare with.
struct Rounding {
  const char* name;
  std::function<VyrBody*(VyrGeoFactory& factory, double rounding)> make;
  double gap;           // between surfaces that are to touch, in resolutions
  bool replacesCurves;  // the level at which curves are given too
};

// The TEST_F tests below share this fixture for its helpers but have no parameter, so only a
// TEST_P may call GetParam.
class RoundingTest : public CellsTest, public testing::WithParamInterface<Rounding> {
protected:
  static bool IsRounding(const VyrFace* face, double radius) {
    const VyrSurface* const surface = face->GetSurface();
    const auto* const torus = VyrAs<VyrTorus>(surface);
    const auto* const cylinder = VyrAs<VyrCylinder>(surface);
    // The radii are compared exactly. That works for surfaces built with the same number, while a
    // neighbour of another radius, such as the wall of 8 of a post, is left out.
    return (torus && torus->GetMinorRadius() == radius) || (cylinder && cylinder->GetRadius() == radius);
  }

  // A whole surface with its seam anywhere.
  VyrSurface* MakeWhole(const VyrBody* body, double radius, double gap) {
    // The first face with that radius decides, as the other pieces of the rounding lie on an equal
    // surface. The cylinder's seam is put at angle 1 and its length goes far beyond the solid.
    // Without such a face the answer is null, which MakeOperator does not expect.
    for (const VyrFace* const face : CellsOf<VyrFace>(body)) {
      if (!IsRounding(face, radius)) continue;
      if (const auto* const torus = VyrAs<VyrTorus>(face->GetSurface())) {
        return factory_->CreateTorus(torus->GetAxis(), torus->GetMajorRadius(), radius + gap, 0, Vyr2PI, 0, Vyr2PI);
      }
      const VyrMathAxis& axis = VyrAs<VyrCylinder>(face->GetSurface())->GetAxis();
      return factory_->CreateCylinder(axis, radius + gap, 1, 1 + Vyr2PI, -50, 50);
    }
    return nullptr;
  }

  // From radius 1 to 2.
  std::unique_ptr<VyrTopFlexibleBRep> MakeOperator(const Rounding& it, bool isMoved) {
    VyrBody* const solid = solid_ = Keep(it.make(*factory_, 1));
    wanted_ = Keep(it.make(*factory_, 2));
    // A gap of 0.4 makes the new radius 2 plus 0.4 resolutions, so the surface misses its
    // neighbours by less than one resolution.
    VyrSurface* const whole = Keep(MakeWhole(wanted_, 2, it.gap * factory_->GetResolution()));
    const VyrSurLimits limits = whole->GetLimits();
    std::unique_ptr<VyrTopFlexibleBRep> flexible(VyrCreateFlexibleBRepOperator(factory_, &data_, solid));
    VyrTopFlexibleBRepImp& options = *flexible->GetImplementation();
    options.SetIsoParametricLevel(1);
    if (it.replacesCurves) options.SetCRT(100);
    VyrListPtrVyrEdge edges;
    for (VyrFace* const face : CellsOf<VyrFace>(solid)) {
      if (!IsRounding(face, 1)) continue;
      const short side = 1;
      flexible->SetNewSurface(face, whole, &limits, &side);
      // The transformation is the identity: the face counts as moved, but its place comes from the
      // new surface alone.
      if (isMoved) options.SetTransfo(face, VyrMathTransformation(), 0);
      for (VyrEdge* const edge : CellsOf<VyrEdge>(face)) {
        VyrListPtrVyrFace faces;
        TopologicalBasic::GetBnddFaces(edge, solid, faces);
        // An edge between two pieces of the rounding is met once from each of them, so it is added
        // only if absent. Edges that are not smooth get no instruction.
        if (IsSmoothEdge(level_, edge, faces[1], solid, ShellOf(solid))) edges.AppendIfAbsent(edge);
      }
    }
    for (VyrEdge* const edge : edges) flexible->SetCanonicalTangentEdge(edge);
    return flexible;
  }

  VyrBody *solid_ = nullptr, *wanted_ = nullptr;
};

TEST_P(RoundingTest, Grows) {
  const std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator(GetParam(), GetParam().replacesCurves);
  flexible->Run();
  VyrBody* const body = Keep(flexible->GetResult());
  ASSERT_TRUE(body);
  const std::unique_ptr<VyrCheckerBody> checker(VyrCreateBodyChecker(factory_, &data_, body, nullptr));
  checker->SetExhaustiveCheck(1);
  checker->Run();
  EXPECT_TRUE(checker->GetLogicalResult());
  // The bounds are relative to the wanted solid, a ten-thousandth of its volume and of its area.
  EXPECT_NEAR(MeasureVolume(body), MeasureVolume(wanted_), 1e-4 * MeasureVolume(wanted_));
  EXPECT_NEAR(MeasureArea(body), MeasureArea(wanted_), 1e-4 * MeasureArea(wanted_));
}

// Round faces change together with those that they touch.
TEST_F(RoundingTest, GrowsWithItsNeighbours) {
  const std::pair<VyrBody*, VyrBody*> changes[] = {
      {Keep(MakePost(*factory_, 0.2, 1)), Keep(MakePost(*factory_, 0.3, 2))},
      {Keep(MakeRoundCorner(*factory_, 1)), Keep(MakeRoundCorner(*factory_, 2))},
      {Keep(MakeRoundRim(*factory_, 4, 1)), Keep(MakeRoundRim(*factory_, 5, 2))}};
  for (const auto& [solid, wanted] : changes) {
    const std::unique_ptr<VyrTopFlexibleBRep> flexible(VyrCreateFlexibleBRepOperator(factory_, &data_, solid));
    const VyrListPtrVyrFace faces = CellsOf<VyrFace>(solid), wantedFaces = CellsOf<VyrFace>(wanted);
    // Faces are paired by their number. That holds because both solids of a pair come from the
    // same builder, which adds its faces in the same order whatever the radii.
    for (int i = 1; i <= faces.Size(); ++i) {
      // The planes keep their surfaces: foot, lids and walls lie at the same place in both solids,
      // and only their borders change.
      if (VyrAs<VyrPlane>(faces[i]->GetSurface())) continue;
      const VyrSurLimits limits = wantedFaces[i]->GetSurface()->GetLimits();
      flexible->SetNewSurface(faces[i], wantedFaces[i]->GetSurface(), &limits);
    }
    for (VyrEdge* const edge : CellsOf<VyrEdge>(solid)) {
      VyrListPtrVyrFace beside;
      TopologicalBasic::GetBnddFaces(edge, solid, beside);
      if (IsSmoothEdge(level_, edge, beside[1], solid, ShellOf(solid))) flexible->SetCanonicalTangentEdge(edge);
    }
    EXPECT_EQ(GetErrorOf([&] { flexible->Run(); }), "");
    VyrBody* const body = Keep(flexible->GetResult());
    // A failure has been reported above already; going on lets the other pairs run.
    if (!body) continue;
    EXPECT_EQ(FindFaults(body), "");
    EXPECT_NEAR(MeasureVolume(body), MeasureVolume(wanted), 1e-3);
  }
}

// The seam of the new surface lies anywhere, and the edges between the halves stay, for what has cut the shaft does: a
// flat that takes one of them, one that parts a half, a hole, and a cone with halves of its own.
TEST_F(RoundingTest, AShaftThatIsCutGetsANewRadius) {
  const std::function<VyrBody*()> tools[] = {
      [&] {
        // The edges between the halves lie at x = 5 and x = -5. This flat at x = 4 takes the
        // first.
        return MakeBox(*factory_, {4, -9, -1}, 9, 18, 19);
      },
      [&] {
        // The flat at y = 4 cuts into the middle of one half and leaves both edges alone.
        return MakeBox(*factory_, {-9, 4, -1}, 18, 9, 19);
      },
      [&] {
        // The hole goes through along y at half height and opens in the middle of each half.
        return MakeCylinder(*factory_, VyrMathAxis({0, -9, 5}, {1, 0, 0}, {0, 0, -1}, {0, 1, 0}), 1, 18);
      },
      [&] {
        // The cone narrows downwards from radius 7 at z = 11 to its tip at z = 4, so it meets the
        // wall of radius 5 at z = 9.
        return MakeCone(*factory_, VyrMathAxis({0, 0, 11}, {1, 0, 0}, {0, -1, 0}, {0, 0, -1}), 7, 7);
      }};
  const auto run = [&](VyrBody* shaft, VyrSurface* wall, const VyrSurLimits* limits) {
    const std::unique_ptr<VyrTopFlexibleBRep> flexible(VyrCreateFlexibleBRepOperator(factory_, &data_, shaft));
    for (VyrFace* const face : CellsOf<VyrFace>(shaft)) {
      if (IsRounding(face, 5)) flexible->SetNewSurface(face, wall, limits);
    }
    for (VyrEdge* const edge : CellsOf<VyrEdge>(shaft)) {
      VyrListPtrVyrFace beside;
      TopologicalBasic::GetBnddFaces(edge, shaft, beside);
      // Only edges with the wall on both sides are told to stay tangent. Asking for radius 5
      // leaves out those inside the hole or the cone.
      if (IsRounding(beside[1], 5) && IsRounding(beside[2], 5)) flexible->SetCanonicalTangentEdge(edge);
    }
    flexible->Run();
    return Keep(flexible->GetResult());
  };
  for (const auto& makeTool : tools) {
    const auto make = [&](const VyrMathAxis& axis, double radius) {
      // The wanted shaft is cut afresh by the same tool, so nothing in it depends on the operator.
      return Keep(Cut(*factory_, MakeCylinder(*factory_, axis, radius, 10), makeTool()));
    };
    VyrBody* const shaft = make(VyrMathAxis(), 5);
    VyrSurface* const wall = Keep(factory_->CreateCylinder(VyrMathAxis(), 5.5, 2, 2 + Vyr2PI, -50, 50));
    const VyrSurLimits limits = wall->GetLimits();
    // The surface is given once with its limits and once without, and both have to lead to the
    // same shaft.
    for (const VyrSurLimits* const given : {&limits, static_cast<const VyrSurLimits*>(nullptr)}) {
      VyrBody* const result = run(shaft, wall, given);
      EXPECT_EQ(FindFaults(result), "");
      EXPECT_NEAR(MeasureVolume(result), MeasureVolume(make(VyrMathAxis(), 5.5)), 1e-3);
    }

    // A wall that only moves has its seam where it was.
    const VyrMathAxis aside({0.1, 0, 0});
    // Here the radius stays at 5 and the axis moves by 0.1 along x, so that the depth of the cut
    // changes although the tool does not.
    VyrBody* const moved = run(shaft, Keep(factory_->CreateCylinder(aside, 5, 0, Vyr2PI, -50, 50)), nullptr);
    EXPECT_EQ(FindFaults(moved), "");
    EXPECT_NEAR(MeasureVolume(moved), MeasureVolume(make(aside, 5)), 1e-3);
  }
}

// A flat that would reach over the edge between the halves is refused without a check of the result, too. The edge may
// move out of its way.
TEST_F(RoundingTest, AFlatDoesNotReachOverAnEdgeOfItsShaft) {
  const auto makeAxis = [](double turn) {
    const double x = std::cos(turn), y = std::sin(turn);
    return VyrMathAxis(VyrMathO, {x, y, 0}, {-y, x, 0}, {0, 0, 1});
  };
  // The flat at x = 4 meets a wall of radius 5 at the angle acos(4 / 5) = 0.64, just short of the
  // edge at 0.7. With radius 5.5 it meets it at 0.76 and would have passed the edge. At 1.5 the
  // edge is well out of its way.
  constexpr double kBeside = -0.7, kClear = -1.5;
  VyrBody* const pattern = Keep(MakeCylinder(*factory_, makeAxis(kClear), 5.5, 10));
  VyrSurface* const wall = CellAt<VyrFace>(pattern, makeAxis(kClear).FromFrame(0, 5.5, 5))->GetSurface();
  // A foot of 5 lets the flat start at half height; -1 takes it through the whole length.
  for (const double foot : {5.0, -1.0}) {
    const auto make = [&](double radius) {
      VyrBody* const cutter = MakeBox(*factory_, {4, -9, foot}, 9, 18, 19);
      return Keep(Cut(*factory_, MakeCylinder(*factory_, makeAxis(kBeside), radius, 10), cutter));
    };
    VyrBody* const shaft = make(5);
    for (const bool isGiven : {false, true}) {
      SCOPED_TRACE(testing::Message() << foot << " " << isGiven);
      const std::unique_ptr<VyrTopFlexibleBRep> flexible(VyrCreateFlexibleBRepOperator(factory_, &data_, shaft));
      for (VyrFace* const face : CellsOf<VyrFace>(shaft)) {
        if (IsRounding(face, 5)) flexible->SetNewSurface(face, wall);
      }
      for (const double side : {-5.0, 5.0}) {
        VyrEdge* const edge = CellAt<VyrEdge>(shaft, makeAxis(kBeside).FromFrame(side, 0, 5));
        if (!isGiven) {
          flexible->SetCanonicalTangentEdge(edge);
          continue;
        }
        // The same side of the pattern, at 5.5 instead of 5 from the axis, has the line that this
        // edge is to get.
        const VyrEdge* const line = CellAt<VyrEdge>(pattern, makeAxis(kClear).FromFrame(1.1 * side, 0, 5));
        const VyrCrvLimits limits = line->GetLimits();
        // The line may run the other way than the edge. Both count as starting low or high by
        // their start vertex, and if they differ the curve is given with sense -1.
        const bool isAlong =
            (line->GetStartVertex()->GetMathPoint().GetZ() < 5) == (edge->GetStartVertex()->GetMathPoint().GetZ() < 5);
        flexible->SetResCurve(edge, line->GetCurve(), &limits, isAlong ? 1 : -1);
      }
      try {
        // Run throws when it refuses, so reaching the next lines means success. That is right only
        // if the edges were given their curves; the catch expects the opposite.
        flexible->Run();
        VyrBody* const result = Keep(flexible->GetResult());
        EXPECT_TRUE(isGiven) << "is not refused";
        EXPECT_EQ(FindFaults(result), "");
        EXPECT_NEAR(MeasureVolume(result), MeasureVolume(make(5.5)), 1e-3);
      } catch (const VyrError& error) {
        EXPECT_FALSE(isGiven) << error.what();
        EXPECT_NE(std::string(error.what()).find("give that edge a curve beside the cut"), std::string::npos)
            << error.what();
      }
    }
  }
}

// A corner of the keyway is 4.74 from the axis. Beyond a smaller wall a fin would stand on that.
TEST_F(RoundingTest, AShaftLosesNoSideOfItsKeyway) {
  const auto make = [&](double radius) {
    // The keyway covers y from -3.2 to 0.8 and starts at x = 3.5. Its farther corner is at
    // sqrt(3.5 * 3.5 + 3.2 * 3.2) = 4.74, inside a wall of 4.8 but outside one of 4.7.
    VyrBody* const cutter = MakeBox(*factory_, {3.5, -3.2, -1}, 9, 4, 19);
    return Keep(Cut(*factory_, MakeCylinder(*factory_, VyrMathAxis(), radius, 10), cutter));
  };
  VyrBody* const shaft = make(5);
  for (const double radius : {4.8, 4.7}) {
    VyrSurface* const wall = Keep(factory_->CreateCylinder(VyrMathAxis(), radius, 0, Vyr2PI, 0, 10));
    const std::unique_ptr<VyrTopFlexibleBRep> flexible(VyrCreateFlexibleBRepOperator(factory_, &data_, shaft));
    for (VyrFace* const face : CellsOf<VyrFace>(shaft)) {
      if (IsRounding(face, 5)) flexible->SetNewSurface(face, wall);
    }
    // The other edge between the halves, at x = 5 and y = 0, has gone with the keyway.
    flexible->SetCanonicalTangentEdge(CellAt<VyrEdge>(shaft, {-5, 0, 5}));
    try {
      flexible->Run();
      VyrBody* const result = Keep(flexible->GetResult());
      EXPECT_EQ(radius, 4.8) << "is not refused";
      EXPECT_NEAR(MeasureVolume(result), MeasureVolume(make(radius)), 1e-3);
    } catch (const VyrError& error) {
      EXPECT_EQ(radius, 4.7) << error.what();
      EXPECT_NE(std::string(error.what()).find("leave a fin"), std::string::npos) << error.what();
    }
  }
}

// The arc ends at the flat, which its whole circle would cross farther on.
TEST_F(RoundingTest, AnArcPassesTheEdgeOfAFlat) {
  VyrBody* const block =
      Cut(*factory_, MakeBox(*factory_, {0, -9, 0}, 9, 18, 10), MakeBox(*factory_, {-1, -10, -1}, 7, 10, 12));
  VyrBody* const hollow = Keep(Cut(*factory_, block, MakeCylinder(*factory_, VyrMathAxis({0, 0, -1}), 5, 12)));
  const std::unique_ptr<VyrTopFlexibleBRep> flexible(VyrCreateFlexibleBRepOperator(factory_, &data_, hollow));
  // The seam lies at the angle -2, outside the quarter from 0 to pi / 2 that the face uses.
  VyrSurface* const wall = Keep(factory_->CreateCylinder(VyrMathAxis(), 7, -2, Vyr2PI - 2, -1, 11));
  flexible->SetNewSurface(CellAt<VyrFace>(hollow, {3, 4, 5}), wall);
  flexible->Run();
  VyrBody* const result = Keep(flexible->GetResult());
  EXPECT_EQ(FindFaults(result), "");
  // From the full 9 by 18 go the 6 by 9 of the second box and a quarter disc of radius 7. The arc
  // thus ends at (7, 0), beyond x = 6 where the flat at y = 0 used to stop.
  EXPECT_NEAR(MeasureVolume(result), 10 * (9 * 18 - 6 * 9 - VyrPI * 49 / 4), 1e-3);
}

// Both surfaces have their seams anywhere. The lines between the halves of wall and countersink stay together, unless a
// notch beside them would reach over them; where two flats have taken those of a rounded post, the seam stays in a
// flat.
TEST_F(RoundingTest, AWallAndItsRimGetNewSurfaces) {
  const auto makeSunk = [&](double radius, double apex, double turn = 0) {
    // The turn sets where the edges between the halves lie, on the shaft and on the countersink
    // alike. The cone opens by 45 degrees above its apex, so wall and countersink meet at the
    // height apex + radius.
    const VyrMathVector out(std::cos(turn), std::sin(turn), 0), aside(-out.GetY(), out.GetX(), 0), up(0, 0, 1);
    VyrBody* const shaft = MakeCylinder(*factory_, {VyrMathO, out, aside, up}, radius, 10);
    return Cut(*factory_, shaft, MakeCone(*factory_, {{0, 0, apex + 7}, out, -aside, -up}, 7, 7));
  };
  // Turned by -0.2, one edge lies at y = 5 * sin(-0.2) = -0.99, just beside the notch, which ends
  // at y = -1.05. On a wall of 5.5 it would lie at -1.09 and thus inside the notch.
  VyrBody* const notched = Cut(*factory_, makeSunk(5, 4, -0.2), MakeBox(*factory_, {3.5, -3, -1}, 9, 1.95, 19));
  const auto makeFlat = [&](double rounding) {
    VyrBody* post = MakePost(*factory_, 0, rounding);
    // The flats at x = 5 and x = -5 take both edges between the halves of the post, which has
    // radius 8.
    for (const double x : {5.0, -14.0}) post = Cut(*factory_, post, MakeBox(*factory_, {x, -9, -1}, 9, 18, 19));
    return post;
  };
  // Radius 7 at z = 11.4 with a slope of 45 degrees puts the apex at 4.4, as in the wanted solid.
  // The torus below has the centre at 8 and the major radius 6 that MakePost works out for a
  // rounding of 2.
  VyrSurface* const cone = Keep(factory_->CreateCone(VyrMathAxis({0, 0, 11.4}), 7, VyrPI / 4, 1, 1 + Vyr2PI, -9, 9));
  VyrSurface* const torus = Keep(factory_->CreateTorus(VyrMathAxis({0, 0, 8}), 6, 2, 1, 1 + Vyr2PI, 0, Vyr2PI));
  const struct {
    VyrBody *solid, *wanted;  // null where it is refused
    double radius;
    VyrSurface* rim;
  } changes[] = {{Keep(makeSunk(5, 4)), Keep(makeSunk(5.5, 4.4)), 5.5, cone},
                 {Keep(notched), nullptr, 5.5, cone},
                 {Keep(makeFlat(1)), Keep(makeFlat(2)), 8, torus}};
  for (const auto& [solid, wanted, radius, rim] : changes) {
    VyrSurface* const wall = Keep(factory_->CreateCylinder(VyrMathAxis(), radius, 2, 2 + Vyr2PI, -50, 50));
    const std::unique_ptr<VyrTopFlexibleBRep> flexible(VyrCreateFlexibleBRepOperator(factory_, &data_, solid));
    for (VyrFace* const face : CellsOf<VyrFace>(solid)) {
      if (VyrAs<VyrPlane>(face->GetSurface())) continue;
      // Planes have been passed over, so what is no cylinder here is the countersink or the
      // rounded rim.
      VyrSurface* const surface = VyrAs<VyrCylinder>(face->GetSurface()) ? wall : rim;
      const VyrSurLimits limits = surface->GetLimits();
      flexible->SetNewSurface(face, surface, &limits);
    }
    for (VyrEdge* const edge : CellsOf<VyrEdge>(solid)) {
      VyrListPtrVyrFace beside;
      TopologicalBasic::GetBnddFaces(edge, solid, beside);
      if (IsSmoothEdge(level_, edge, beside[1], solid, ShellOf(solid))) flexible->SetCanonicalTangentEdge(edge);
    }
    EXPECT_EQ(GetErrorOf([&] { flexible->Run(); }), wanted ? "" : "TopOpIntBadTopology");
    VyrBody* const result = wanted ? Keep(flexible->GetResult()) : nullptr;
    if (!result) continue;
    EXPECT_EQ(FindFaults(result), "");
    EXPECT_NEAR(MeasureVolume(result), MeasureVolume(wanted), 1e-3);
  }
}

// There the edges between the halves go round with the wall. In the end the corners lie where a copy has them.
class TurnedShaftTest : public RoundingTest {
protected:
  VyrBody* CutShaft(VyrBody* tool) { return Keep(Cut(*factory_, MakeCylinder(*factory_, VyrMathAxis(), 5, 10), tool)); }
  // Which faces get their surfaces after the turn: the others slide on theirs.
  enum class Given { kNotch, kNotchAndWall, kAll };
  // Turns the shaft's faces about z, as far as given says, and compares corners with a copy that
  // was turned as a whole. The shaft has to have radius 5 and height 10 about the z axis, as
  // CutShaft makes it, since faces and corners are told apart by these numbers.
  VyrBody* ExpectTurned(VyrBody* shaft, double angle, Given given) {
    const VyrMathTransformation turn(angle, VyrMathLine(VyrMathO, VyrMathVector(0, 0, 1)));
    VyrBody* const wanted = Keep(MakeMoved(shaft, turn));
    const VyrListPtrVyrFace faces = CellsOf<VyrFace>(shaft), turned = CellsOf<VyrFace>(wanted);
    const std::unique_ptr<VyrTopFlexibleBRep> flexible(VyrCreateFlexibleBRepOperator(factory_, &data_, shaft));
    for (int i = 1; i <= faces.Size(); ++i) {
      const double height = faces[i]->GetRepresentativePoint().GetZ();
      // A face whose representative point lies at height 0 or 10 is an end, one of radius 5 is
      // wall, and the rest belongs to the cut.
      const Given kind = height < 0.001 || height > 9.999 ? Given::kAll
                         : IsRounding(faces[i], 5)        ? Given::kNotchAndWall
                                                          : Given::kNotch;
      // This relies on the order of the enumerators: each value includes those before it. The
      // copy's faces have the same numbers as the shaft's.
      if (kind <= given) flexible->SetNewSurface(faces[i], turned[i]->GetSurface());
    }
    for (VyrEdge* const edge : CellsOf<VyrEdge>(shaft)) {
      VyrListPtrVyrFace beside;
      TopologicalBasic::GetBnddFaces(edge, shaft, beside);
      for (const double radius : {1, 5}) {
        const bool isBetweenHalves = IsRounding(beside[1], radius) && IsRounding(beside[2], radius);
        // A drilled hole of radius 1 has halves too, and their edges follow in every case. Those
        // of the wall get no instruction when only the notch turns, because the wall keeps its
        // surface.
        if (isBetweenHalves && (radius != 5 || given != Given::kNotch)) flexible->SetCanonicalTangentEdge(edge);
      }
    }
    flexible->Run();
    VyrBody* const result = Keep(flexible->GetResult());
    EXPECT_EQ(FindFaults(result), "");
    const VyrListPtrVyrVertex corners = CellsOf<VyrVertex>(result);
    for (const VyrVertex* const corner : CellsOf<VyrVertex>(wanted)) {
      const VyrMathPoint place = corner->GetMathPoint();
      const bool isOnWall = std::abs(std::hypot(place.GetX(), place.GetY()) - 5) < 0.001;
      // When only the notch turns, corners on the rims of the wall may stay where they were, while
      // the copy has them turned. So they are not looked for.
      if (given == Given::kNotch && isOnWall && (place.GetZ() < 0.001 || place.GetZ() > 9.999)) continue;
      EXPECT_TRUE(std::ranges::any_of(
          corners, [&](const VyrVertex* found) { return found->GetMathPoint().DistanceTo(place) < 0.001; }));
    }
    return result;
  }
};

TEST_F(TurnedShaftTest, GoesRoundWithWhatHasCutIt) {
  const std::function<VyrBody*()> tools[] = {
      [&] {
        // The pocket spans y from -1 to 1 and z from 3 to 7 and so interrupts the edge at x = 5, y
        // = 0.
        return MakeBox(*factory_, {3.5, -1, 3}, 7, 2, 4);
      },
      [&] {
        return MakeBox(*factory_, {4, -9, -1}, 9, 18, 19);
      },
      [&] {
        // The step takes the front half of the shaft above z = 6 and leaves a flat through the
        // axis.
        return MakeBox(*factory_, {0, -9, 6}, 9, 18, 9);
      },
      // Its mouth lies on the edge between the halves of the wall.
      [&] {
        return MakeCylinder(*factory_, VyrMathAxis::FromNormal({1, 0, 5}, {1, 0, 0}), 1, 18);
      }};
  for (const auto& makeTool : tools) {
    VyrBody* const shaft = CutShaft(makeTool());
    for (const double angle : {0.1, 1.0, -2.0, VyrPI}) {
      SCOPED_TRACE("tool " + std::to_string(&makeTool - tools) + " turned by " + std::to_string(angle));
      // The ends are turned in the second call only. In the first they keep their planes, and
      // their borders have to slide on them.
      ExpectTurned(shaft, angle, Given::kNotchAndWall);
      ExpectTurned(shaft, angle, Given::kAll);
    }
  }
}

// Where the wall stays, so do the edges between its halves, and a notch cannot pass them.
TEST_F(TurnedShaftTest, StaysWhileItsKeywayGoesRoundInOneHalf) {
  const VyrMathTransformation aside(0.6, VyrMathLine(VyrMathO, VyrMathVector(0, 0, 1)));
  // At radius 5 the keyway reaches asin(1 / 5) = 0.2 to either side of its middle at 0.6, so it
  // covers angles from 0.4 to 0.8.
  VyrBody* const shaft = CutShaft(MakeMoved(Keep(MakeBox(*factory_, {3.5, -1, 3}, 7, 2, 4)), aside));
  // Turned by 2 it covers 2.4 to 2.8 and stays short of the edge at pi. Turned by 3 it would lie
  // between 3.4 and 3.8, beyond that edge, and is refused.
  ExpectTurned(shaft, 2, Given::kNotch);
  EXPECT_THROW(ExpectTurned(shaft, 3, Given::kNotch), VyrTopOpIntError);
}

// There the edges between the halves go round with the wall. So do those of wall and countersink, when the places of
// their corners are given.
TEST_F(RoundingTest, AShaftTurnsWithItsCuts) {
  const VyrMathAxis down({0, 0, 11}, {1, 0, 0}, {0, -1, 0}, {0, 0, -1});
  const VyrMathTransformation turn(1, VyrMathLine(VyrMathO, VyrMathVector(0, 0, 1)));
  for (VyrBody* const tool : {MakeBox(*factory_, {3.5, -1, 3}, 7, 2, 4), MakeCone(*factory_, down, 7, 7)}) {
    VyrBody* const shaft = Keep(Cut(*factory_, MakeCylinder(*factory_, VyrMathAxis(), 5, 10), tool));
    const VyrListPtrVyrFace faces = CellsOf<VyrFace>(shaft), turned = CellsOf<VyrFace>(Keep(MakeMoved(shaft, turn)));
    const std::unique_ptr<VyrTopFlexibleBRep> flexible(VyrCreateFlexibleBRepOperator(factory_, &data_, shaft));
    // Here the ends get turned surfaces as well, so every face goes along.
    for (int i = 1; i <= faces.Size(); ++i) flexible->SetNewSurface(faces[i], turned[i]->GetSurface());
    for (VyrEdge* const edge : CellsOf<VyrEdge>(shaft)) {
      VyrListPtrVyrFace beside;
      TopologicalBasic::GetBnddFaces(edge, shaft, beside);
      if (IsSmoothEdge(level_, edge, beside[1], shaft, ShellOf(shaft))) flexible->SetCanonicalTangentEdge(edge);
    }
    for (VyrVertex* const corner : CellsOf<VyrVertex>(shaft)) {
      const VyrMathPoint place = corner->GetMathPoint();
      // The countersink, with its tip at z = 4 and a slope of 45 degrees, meets the wall of radius
      // 5 at z = 9. The pocket has no corners at that height, so no target is set for it.
      if (std::abs(place.GetZ() - 9) < 1e-6) flexible->SetTargetPoint(corner, turn * place);
    }
    EXPECT_EQ(GetErrorOf([&] { flexible->Run(); }), "");
    VyrBody* const result = Keep(flexible->GetResult());
    if (!result) continue;
    EXPECT_EQ(FindFaults(result), "");
    // A turn does not change the volume, so the old shaft itself can be measured.
    EXPECT_NEAR(MeasureVolume(result), MeasureVolume(shaft), 1e-3);
  }
}

// Turned by half, a flat through the axis is the same plane seen from behind.
TEST_F(TurnedShaftTest, StaysWhereItsFlatOnlyLooksTheOtherWay) {
  VyrBody* const shaft = CutShaft(MakeBox(*factory_, {0, -9, -1}, 9, 18, 19));
  for (VyrFace* const face : CellsOf<VyrFace>(ExpectTurned(shaft, VyrPI, Given::kNotch))) {
    // The corners of this half shaft lie on the rims of the wall, which ExpectTurned passes over
    // for kNotch. It is this look at the faces that shows that the material is still on the side
    // of negative x.
    EXPECT_LT(face->GetRepresentativePoint().GetX(), 0.001);
  }
}

// Nobody tells to which side the new surface looks, and the old one lies behind its axis.
TEST_F(RoundingTest, ShrinksToAFraction) {
  VyrBody* const solid = Keep(MakeBar(*factory_, 4));
  VyrBody* const wanted = Keep(MakeBar(*factory_, 0.5));
  // The axis moves from x = z = 6 to 9.5. The middle of the old face is at 6 + 4 * cos(45 degrees)
  // = 8.83, short of the new axis, so the old face cannot tell which quarter of the new cylinder
  // is meant.
  VyrSurface* const whole = Keep(MakeWhole(wanted, 0.5, 0));
  const VyrSurLimits limits = whole->GetLimits();
  const std::unique_ptr<VyrTopFlexibleBRep> flexible(VyrCreateFlexibleBRepOperator(factory_, &data_, solid));
  for (VyrFace* const face : CellsOf<VyrFace>(solid)) {
    if (IsRounding(face, 4)) flexible->SetNewSurface(face, whole, &limits);
  }
  // These are the middles of the two lines where the rounding of 4 touches wall and top.
  for (const VyrMathPoint& middle : {VyrMathPoint(10, 4, 6), VyrMathPoint(6, 4, 10)}) {
    flexible->SetCanonicalTangentEdge(CellAt<VyrEdge>(solid, middle));
  }
  flexible->Run();
  EXPECT_NEAR(MeasureVolume(Keep(flexible->GetResult())), MeasureVolume(wanted), 1e-3);
}

// The seam of the new surface may lie on a border of its face, also the one across it.
TEST_F(RoundingTest, KeepsItsBordersOnANewSurface) {
  // The radius stays at 3, so the result has to be equal to the solid. On the torus the seam in
  // question is the one around the tube.
  const auto makeNew = [&](const VyrSurface* surface, double seam) -> VyrSurface* {
    if (const auto* const torus = VyrAs<VyrTorus>(surface)) {
      return factory_->CreateTorus(torus->GetAxis(), torus->GetMajorRadius(), 3, 0, Vyr2PI, seam, seam + Vyr2PI);
    }
    return factory_->CreateCylinder(VyrAs<VyrCylinder>(surface)->GetAxis(), 3, seam, seam + Vyr2PI, -50, 50);
  };
  for (VyrBody* const solid : {Keep(MakeBar(*factory_, 3)), Keep(MakePost(*factory_, 0, 3))}) {
    // The face covers the angles from 0 to pi / 2. The seam lies off it, on its first border and
    // on its last.
    for (const double seam : {-0.5, 0.0, VyrPIBY2}) {
      SCOPED_TRACE(seam);
      const std::unique_ptr<VyrTopFlexibleBRep> flexible(VyrCreateFlexibleBRepOperator(factory_, &data_, solid));
      VyrSurface* whole = nullptr;
      for (VyrFace* const face : CellsOf<VyrFace>(solid)) {
        if (!IsRounding(face, 3)) continue;
        // The two pieces of the post's rim share one new surface, which is made when the first of
        // them is met.
        if (!whole) whole = Keep(makeNew(face->GetSurface(), seam));
        flexible->SetNewSurface(face, whole);
      }
      flexible->LaydownAllSmoothBorderEdges(false);
      flexible->Run();
      VyrBody* const result = Keep(flexible->GetResult());
      EXPECT_EQ(FindFaults(result), "");
      EXPECT_NEAR(MeasureVolume(result), MeasureVolume(solid), 1e-6);
    }
  }
}

// A new surface that ends a little before its borders is carried on to them where the borders are to stay.
TEST_F(RoundingTest, GrowsToItsBorders) {
  VyrBody* const solid = Keep(MakeBar(*factory_, 3));
  const VyrListPtrVyrFace faces = CellsOf<VyrFace>(solid);
  // The bar has one such face. The search has to succeed, as its end is not checked before it is
  // read.
  VyrFace* const round = *std::ranges::find_if(faces, [](VyrFace* face) { return IsRounding(face, 3); });
  const VyrMathAxis& axis = VyrAs<VyrCylinder>(round->GetSurface())->GetAxis();
  const auto run = [&](double missing, bool bordersStay) {
    // The surface stops short of both borders by the angle missing: 0.01 leaves 0.03 at radius 3,
    // and 0.1 leaves 0.3.
    VyrSurface* const surface = Keep(factory_->CreateCylinder(axis, 3, missing, VyrPIBY2 - missing, -50, 50));
    const VyrSurLimits limits = surface->GetLimits();
    const std::unique_ptr<VyrTopFlexibleBRep> flexible(VyrCreateFlexibleBRepOperator(factory_, &data_, solid));
    flexible->SetNewSurface(round, surface, &limits);
    flexible->LaydownAllSmoothBorderEdges(bordersStay);
    flexible->Run();
    return Keep(flexible->GetResult());
  };
  VyrBody* const result = run(0.01, true);
  EXPECT_EQ(FindFaults(result), "");
  EXPECT_NEAR(MeasureVolume(result), MeasureVolume(solid), 1e-6);
  // Without the wish that the borders stay, even the small strip is refused, and a strip of 0.3 is
  // too wide in either case.
  EXPECT_THROW(run(0.01, false), VyrTopOpIntError);
  EXPECT_THROW(run(0.1, true), VyrTopOpIntError);
}

// A given line on the seam of the new surface has two images there: the border takes the one on its face's side.
TEST_F(RoundingTest, EndsOnTheRightSideOfItsSeam) {
  VyrBody* const solid = Keep(MakeBar(*factory_, 3));
  VyrBody* const wanted = Keep(MakeBar(*factory_, 4));
  const auto getRound = [](VyrBody* bar, double radius) {
    const VyrListPtrVyrFace faces = CellsOf<VyrFace>(bar);
    return *std::ranges::find_if(faces, [&](VyrFace* face) { return IsRounding(face, radius); });
  };
  // With the seam at 0 the border at x = 10 has images at 0 and 2 * pi, and the face needs the
  // first. With the seam at pi / 2 the other border has images at pi / 2 and 5 * pi / 2; the face
  // then reaches from 2 * pi to 5 * pi / 2 and needs the second.
  for (const double seam : {0.0, VyrPIBY2}) {
    const std::unique_ptr<VyrTopFlexibleBRep> flexible(VyrCreateFlexibleBRepOperator(factory_, &data_, solid));
    flexible->GetImplementation()->SetCRT(100);
    const VyrMathAxis& axis = VyrAs<VyrCylinder>(getRound(wanted, 4)->GetSurface())->GetAxis();
    flexible->SetNewSurface(getRound(solid, 3), Keep(factory_->CreateCylinder(axis, 4, seam, seam + Vyr2PI, -50, 50)));
    for (const auto& [before, after] : {std::pair(VyrMathPoint(10, 4, 7), VyrMathPoint(10, 4, 6)),
                                        {VyrMathPoint(7, 4, 10), VyrMathPoint(6, 4, 10)}}) {
      // The curves come from the finished bar of rounding 4, whose borders lie at 6 where those of
      // the solid lie at 7.
      const VyrEdge* const border = CellAt<VyrEdge>(wanted, after);
      flexible->SetLaydownEdge(CellAt<VyrEdge>(solid, before), border->GetCurve(), border->GetLimits());
    }
    flexible->Run();
    VyrBody* const result = Keep(flexible->GetResult());
    EXPECT_EQ(FindFaults(result), "");
    EXPECT_NEAR(MeasureVolume(result), MeasureVolume(wanted), 1e-6);
  }
}

// An end of the bar gets a plane along it, where nothing can end.
TEST_F(RoundingTest, LeavesNothingWhenItFails) {
  const std::unique_ptr<VyrTopFlexibleBRep> flexible = MakeOperator({"", MakeBar, 0, true}, false);
  // The end at y = 8 gets the plane x = 3, which is parallel to the bar's long edges. They cannot
  // meet it, so no new corners can be found.
  flexible->SetNewSurface(CellAt<VyrFace>(solid_, {5, 8, 5}),
                          Keep(factory_->CreatePlane({3, 0, 0}, {3, 1, 0}, {3, 0, 1})));
  EXPECT_THROW(flexible->Run(), VyrTopOpIntError);
  EXPECT_FALSE(flexible->GetResult());
}

// Nor do curves that lie on one side of their edge only.
TEST_F(RoundingTest, LeavesNoCurvesBesideAnEdge) {
  VyrBody* const bar = Keep(MakeBar(*factory_, 3));
  VyrFace* const floor = CellAt<VyrFace>(bar, {5, 4, 0});
  // The edge lies between the floor z = 0 and the wall x = 0. The first line is on the floor but 1
  // away from the wall, the second on the wall but 1 above the floor, and both are refused.
  for (const VyrMathPoint& start : {VyrMathPoint(1, 0, 0), VyrMathPoint(0, 0, 1)}) {
    VyrCurve* const line = Keep(factory_->CreateLine(start, start + VyrMathVector(0, 8, 0)));
    const std::unique_ptr<VyrTopFlexibleBRep> flexible(VyrCreateFlexibleBRepOperator(factory_, &data_, bar));
    flexible->SetNewSurface(floor, Keep(factory_->CreatePlane({0, 0, 0}, {1, 0, 0}, {0, 1, 0})));
    flexible->SetLaydownEdge(CellAt<VyrEdge>(bar, {0, 4, 0}), line, line->GetLimits());
    EXPECT_THROW(flexible->Run(), VyrTopOpIntError);
  }
}

std::vector<Rounding> MakeRoundings() {
  const auto makePost = [](VyrGeoFactory& factory, double rounding) { return MakePost(factory, 0, rounding); };
  const auto makeCone = [](VyrGeoFactory& factory, double rounding) { return MakePost(factory, 0.2, rounding); };
  // The pieces of the round faces share their surfaces and rims.
  const auto makeSlotted = [](VyrGeoFactory& factory, double rounding) {
    // The slot is 2 wide, goes across along y and starts at z = 5, so it parts each half of wall
    // and rim.
    return Cut(factory, MakePost(factory, 0, rounding), MakeBox(factory, {-1, -9, 5}, 2, 18, 9));
  };
  // The edge between the halves of the rim ends in the flat.
  const auto makeFlattened = [](VyrGeoFactory& factory, double rounding) {
    // The edge between the halves of the rim lies at y = 0 and is cut at x = 7.4. With rounding 1
    // that is at z = 9.92, with rounding 2 at 9.43, so its end has to move along the flat.
    return Cut(factory, MakePost(factory, 0, rounding), MakeBox(factory, {7.4, -9, -1}, 9, 18, 19));
  };
  return {{"Bar", MakeBar, 0.4, false},           {"Post", makePost, 0, false},
          {"Cone", makeCone, 0, false},           {"BarWithCurves", MakeBar, 0.4, true},
          {"PostWithCurves", makePost, 0, true},  {"ConeWithCurves", makeCone, 0, true},
          {"SlottedPost", makeSlotted, 0, false}, {"FlattenedPost", makeFlattened, 0, false}};
}
// The name becomes part of the test's name, where GoogleTest accepts letters, digits and
// underscores only, and it has to be different for each case.
INSTANTIATE_TEST_SUITE_P(Solids, RoundingTest, testing::ValuesIn(MakeRoundings()),
                         [](const auto& test) { return test.param.name; });
}  // namespace
