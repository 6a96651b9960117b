/*
 * Builds pairs of faces that touch smoothly along a line or a circle, and checks the curve their
 * common edge gets once the round surfaces are exchanged for whole ones. SetUp turns the two
 * patches of a case into a shell and makes heal objects for the edge and its ends. The test then
 * gives each round face a full-turn surface with its seam moved, adds the edge to the manager,
 * closes the manager and only then computes the curve. Gap, length and the place of the pcurves
 * relative to the seams decide the result.
 */
#include <gtest/gtest.h>

#include "CellsTest.h"
#include "JoinTest.h"
#include "PatchBody.h"
#include "VyrAs.h"
#include "VyrCone.h"
#include "VyrCurveLength.h"
#include "VyrCylinder.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrTopHealCanonicalX.h"
#include "VyrTopHealCanonicalXMgr.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealContext.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealVertex.h"
#include "VyrTorus.h"

namespace {
// Two smooth faces with one edge between them. The round ones get whole surfaces with a seam anywhere.
struct Tangency {
  // Becomes the last part of the test's name, so it must be unique and made of letters, digits or
  // underscores.
  const char* name;
  std::function<void(VyrGeoFactory&, PatchBody&)> addFaces;
  // SetUp looks the edge up by this point, so it has to lie on it. For the arcs it is the point at
  // 45 degrees, hence the factors sqrt(0.5).
  VyrMathPoint middle;  // of the edge
  double length;        // of a whole circle, 0 for a line
  // Compared with the type id of each whole surface. The circle cases name one of their two
  // surfaces, the line cases keep the default.
  int fixedFace = -1;   // keeps its seam where it is: the kind of its surface
};

void AddPolygon(VyrGeoFactory& factory, PatchBody& parts, const VyrMathPlane& plane,
                const std::vector<VyrSurParam>& corners) {
  VyrPlane* const surface = factory.CreatePlane(plane);
  parts.AddFace(surface, {parts.MakePolygon(surface, corners)});
}

VyrMathAxis AxisAt(double x) {
  return VyrMathAxis({x, 0, 0});
}

// Half angle in radians. The plane of PlaneCone leans by the same angle, so that a straight line
// of the cone lies in it.
constexpr double kSlope = 0.4;  // of cones

class TangencyTest : public JoinTest, public testing::WithParamInterface<Tangency> {
protected:
  void SetUp() override {
    JoinTest::SetUp();
    PatchBody parts(*factory_);
    GetParam().addFaces(*factory_, parts);
    VyrBody* const body = Keep(parts.MakeShell());
    context_.SetSmoothOnly(false);
    context_.SetSoftwareLevel(GetKroLevel(configuration_.get(), ""));
    context_.SetFlexibleMode(true);
    container_ = std::make_unique<VyrTopHealContainer>(factory_, &data_, body, ShellOf(body), false, &context_);
    // Container and context point at each other: the container took the context's address above,
    // and the context learns of the container here.
    context_.SetContainer(container_.get());
    VyrEdge* const cell = CellAt<VyrEdge>(body, GetParam().middle);
    edge_ = container_->GetOrCreateHealEdge(cell, VyrTopHealScar);
    for (VyrVertex* const end : {cell->GetStartVertex(), cell->GetEndVertex()}) {
      container_->GetOrCreateHealVertex(end, VyrTopHealScar)->CreateObjectForPropagation();
    }
  }

  // The same surface with its seam elsewhere.
  VyrSurface* MakeWhole(VyrTopHealFace& face, double turn) {
    const auto* const round = VyrAs<VyrCanonicalSurface>(face.GetSurface());
    if (!round) return nullptr;
    const VyrMathAxis& old = round->GetAxis();
    // The seam lies where the first direction points. After a turn of 2, a point that had the
    // angle 0 has 2 pi - 2, about 4.28.
    const VyrMathAxis axis(old.GetOrigin(),
                           old.GetFirstDirection() * std::cos(turn) + old.GetSecondDirection() * std::sin(turn),
                           VyrMathVector(), old.GetThirdDirection());
    if (face.IsCylinder()) return factory_->CreateCylinder(axis, face.GetCylinder()->GetRadius(), 0, Vyr2PI, 0, 4);
    if (face.IsCone()) {
      return factory_->CreateCone(axis, face.GetCone()->GetRadius(), face.GetCone()->GetHalfAngle(), 0, Vyr2PI, 0, 4);
    }
    // Whatever is neither cylinder nor cone must be a torus here, as the pointer is used
    // unchecked.
    const VyrTorus& torus = *face.GetTorus();
    // The second seam goes to v = 1. An edge at v = -pi/2 is then found at 3 pi/2, about 4.71.
    return factory_->CreateTorus(axis, torus.GetMajorRadius(), torus.GetMinorRadius(), 0, Vyr2PI, 1, 1 + Vyr2PI);
  }

  VyrTopData data_{configuration_.get()};
  VyrTopHealContext context_;
  // Declared after the data and the context it was given pointers to, so it is destroyed before
  // them.
  std::unique_ptr<VyrTopHealContainer> container_;
  VyrTopHealCanonicalXMgr manager_;
  VyrTopHealEdge* edge_ = nullptr;
};

TEST_P(TangencyTest, TheEdgeGetsTheLineOnItsSideOfEachSeam) {
  VyrMathPoint inside[2];
  VyrListPtrVyrSurface given;
  for (int i : {0, 1}) {
    VyrTopHealFace* const face = edge_->GetFaceAt(i + 1);
    // Taken from the patch before its surface is exchanged: the middle of a whole surface says
    // nothing about where the face lies.
    inside[i] = face->GetSurface()->EvalPoint(face->GetSurface()->GetLimits().GetParam(0.5, 0.5));
    // The two faces get different turns, 2 and 3, so their seams do not match each other either.
    VyrSurface* const whole = MakeWhole(*face, 2 + i);
    if (!whole) continue;
    short side = 0;
    // A turn about the third direction does not change which side of the surface the face uses, so
    // the side is carried over.
    face->GetFace()->GetSurface(&side);
    face->SetNewSurface(Keep(whole), nullptr, side);
    // Holds the round surfaces only: one for PlaneCylinder, two for CylindersOutside.
    given.Append(whole);
    edge_->SetSurfaceOfFace(face, whole);
    if (whole->GetTypeId() == GetParam().fixedFace) face->SetSurfaceFixed();
  }
  context_.SetFlexibleSurfaces(given);
  edge_->SetCanonicalTangent();
  manager_.AddEdge(edge_);
  manager_.Close();
  bool isReplaced = false;
  ASSERT_EQ(edge_->ComputeTangentCurve(10000, true, isReplaced), 0);

  const VyrEdgeCurve* const curve = Keep(edge_->GetHealedCurve());
  ASSERT_TRUE(curve);
  EXPECT_LT(curve->GetGap(), 1e-6);
  const VyrCrvLimits limits = curve->GetLimits();
  const double length = VyrGetCurveLength(*curve, limits.GetLow().GetParam(), limits.GetHigh().GetParam());
  // A circle must come back whole although the edge is a quarter of it: 10 pi instead of 2.5 pi
  // for CylinderTorus. A line must reach beyond the edge, which is 4 long in each line case.
  if (GetParam().length > 0) {
    EXPECT_NEAR(length, GetParam().length, 1e-6);
  } else {
    EXPECT_GT(length, 4);
  }
  for (int i : {0, 1}) {
    VyrTopHealFace* const face = edge_->GetFaceAt(i + 1);
    const VyrPCurve* const pcurve = edge_->GetHealedPCurve(face);
    const VyrSurface* const surface = face->GetSurface();
    ASSERT_EQ(pcurve->GetSurface(), surface);
    // No seam between the edge and the middle of its face.
    if (face->IsPlane()) continue;
    VyrSurParam middle;
    surface->GetParam(inside[i], middle);
    const VyrSurParam start = pcurve->EvalSurParam(pcurve->GetLimits().GetLow());
    // Along a line of constant u only u can be on the wrong side. In PlaneCylinder the edge is
    // pi/4 away from the middle of its patch, below the limit of pi/2; one period off would make
    // it at least 7 pi/4.
    if (pcurve->GetIsoParameter() == VyrIsoU) {
      EXPECT_LT(std::abs(start.GetU() - middle.GetU()), surface->GetPeriod(1) / 4);
    } else if (surface->GetPeriod(2) > 0) {
      EXPECT_LT(std::abs(start.GetV() - middle.GetV()), surface->GetPeriod(2) / 4);
    }
  }
}

// The first five cases touch along a straight line, the other four along a circle.
INSTANTIATE_TEST_SUITE_P(
    Pairs, TangencyTest,
    testing::Values(
        Tangency{"PlaneCylinder",
                 [](VyrGeoFactory& factory, PatchBody& parts) {
                   // The plane x = 3 with u along y and v along z; the face covers y from -6 to 0
                   // and ends at the line of contact.
                   AddPolygon(factory, parts, VyrMathPlane({3, 0, 0}, {0, 1, 0}, {0, 0, 1}),
                              {{-6, 0}, {0, 0}, {0, 4}, {-6, 4}});
                   parts.AddPatches(factory.CreateCylinder(AxisAt(0), 3, 0, VyrPIBY2, 0, 4), 1, 1);
                 },
                 {3, 0, 2},
                 0},
        Tangency{"PlaneCone",
                 [](VyrGeoFactory& factory, PatchBody& parts) {
                   AddPolygon(factory, parts,
                              VyrMathPlane({3, 0, 0}, {0, 1, 0}, {std::sin(kSlope), 0, std::cos(kSlope)}),
                              {{-6, 0}, {0, 0}, {0, 4}, {-6, 4}});
                   parts.AddPatches(factory.CreateCone(AxisAt(0), 3, kSlope, 0, VyrPIBY2, 0, 4), 1, 1);
                 },
                 {3 + 2 * std::sin(kSlope), 0, 2 * std::cos(kSlope)},
                 0},
        Tangency{"CylindersOutside",
                 [](VyrGeoFactory& factory, PatchBody& parts) {
                   parts.AddPatches(factory.CreateCylinder(AxisAt(0), 3, 0, VyrPIBY2, 0, 4), 1, 1);
                   // 8 - 5 = 3 puts the contact at this cylinder's angle pi. The outward normals
                   // are opposed there, so this patch is turned by the -1.
                   parts.AddPatches(factory.CreateCylinder(AxisAt(8), 5, VyrPI, 3 * VyrPIBY2, 0, 4), 1, 1, -1);
                 },
                 {3, 0, 2},
                 0},
        Tangency{"CylindersInside",
                 [](VyrGeoFactory& factory, PatchBody& parts) {
                   parts.AddPatches(factory.CreateCylinder(AxisAt(0), 3, 0, VyrPIBY2, 0, 4), 1, 1);
                   // -2 + 5 = 3: the smaller cylinder touches the larger one from within, and the
                   // outward normals agree.
                   parts.AddPatches(factory.CreateCylinder(AxisAt(-2), 5, -VyrPIBY2, 0, 0, 4), 1, 1);
                 },
                 {3, 0, 2},
                 0},
        Tangency{"Cones",
                 [](VyrGeoFactory& factory, PatchBody& parts) {
                   parts.AddPatches(factory.CreateCone(AxisAt(0), 3, kSlope, 0, VyrPIBY2, 0, 4), 1, 1);
                   parts.AddPatches(factory.CreateCone(AxisAt(-2), 5, kSlope, -VyrPIBY2, 0, 0, 4), 1, 1);
                 },
                 {3 + 2 * std::sin(kSlope), 0, 2 * std::cos(kSlope)},
                 0},
        Tangency{"CylinderTorus",
                 [](VyrGeoFactory& factory, PatchBody& parts) {
                   parts.AddPatches(factory.CreateCylinder(AxisAt(0), 5, 0, VyrPIBY2, 0, 4), 1, 1, -1);
                   // At v = pi the torus has its smallest radius, 8 - 3 = 5, which is that of the
                   // cylinder.
                   parts.AddPatches(factory.CreateTorus(AxisAt(0), 8, 3, 0, VyrPIBY2, VyrPI, 3 * VyrPIBY2), 1, 1);
                 },
                 {5 * std::sqrt(0.5), 5 * std::sqrt(0.5), 0},
                 5 * Vyr2PI,
                 VyrCylinder::kTypeId},
        Tangency{"ConeTorus",
                 [](VyrGeoFactory& factory, PatchBody& parts) {
                   // The point of the torus at v = -kSlope, about 10.76 from the axis and 1.17
                   // below the centre. The torus rises there in the direction (sin, cos) of
                   // kSlope, just as the cone does.
                   const double radius = 8 + 3 * std::cos(kSlope), height = -3 * std::sin(kSlope);
                   parts.AddPatches(factory.CreateCone(VyrMathAxis({0, 0, height}), radius, kSlope, 0, VyrPIBY2, 0, 4),
                                    1, 1);
                   parts.AddPatches(factory.CreateTorus(AxisAt(0), 8, 3, 0, VyrPIBY2, -1.5, -kSlope), 1, 1);
                 },
                 {(8 + 3 * std::cos(kSlope)) * std::sqrt(0.5), (8 + 3 * std::cos(kSlope)) * std::sqrt(0.5),
                  -3 * std::sin(kSlope)},
                 (8 + 3 * std::cos(kSlope)) * Vyr2PI,
                 VyrCone::kTypeId},
        Tangency{"PlaneTorus",
                 [](VyrGeoFactory& factory, PatchBody& parts) {
                   // With u along y and v along x the plane's normal points down, like that of the
                   // torus at its lowest circle.
                   VyrPlane* const floor = factory.CreatePlane(VyrMathPlane({0, 0, -3}, {0, 1, 0}, {1, 0, 0}));
                   const auto at = [&](double u, double v) { return VyrSurParam(u, v, floor); };
                   // A quarter disc: out to u = 8, along the arc to v = 8, and back to the centre.
                   // Each piece has to start where the one before ends.
                   parts.AddFace(floor, {{{factory.CreatePLine(floor, at(0, 0), at(8, 0))},
                                          {factory.CreatePCircle(floor, at(0, 0), 8, 0, VyrPIBY2)},
                                          {factory.CreatePLine(floor, at(0, 8), at(0, 0))}}});
                   parts.AddPatches(factory.CreateTorus(AxisAt(0), 8, 3, 0, VyrPIBY2, -VyrPIBY2, 0), 1, 1);
                 },
                 {8 * std::sqrt(0.5), 8 * std::sqrt(0.5), -3},
                 8 * Vyr2PI,
                 VyrTorus::kTypeId},
        Tangency{"Elbow",
                 [](VyrGeoFactory& factory, PatchBody& parts) {
                   // The pipe runs along -y, and its angles 0 and pi/2 point to x and z. That
                   // matches the cross-section of the torus at u = 0, so the edge crosses the
                   // torus at constant u.
                   const VyrMathAxis pipe({6, 0, 0}, {1, 0, 0}, {0, 0, 1}, {0, -1, 0});
                   parts.AddPatches(factory.CreateCylinder(pipe, 2, 0, VyrPIBY2, 0, 4), 1, 1);
                   parts.AddPatches(factory.CreateTorus(AxisAt(0), 6, 2, 0, VyrPIBY2, 0, VyrPIBY2), 1, 1);
                 },
                 {6 + 2 * std::sqrt(0.5), 0, 2 * std::sqrt(0.5)},
                 2 * Vyr2PI,
                 VyrCylinder::kTypeId}),
    [](const auto& test) { return test.param.name; });
}  // namespace
