/*
 * Checks which curve, orientation, limits and support face are chosen for a wire's edge when a
 * parallel is to run on one side of it. A strip of two faces joined along x = 10 and a stub
 * distance tool feed the selector. With tool type 3 the expected face follows from the shell's
 * orientation, the wire's direction and the side, while with type 5 it is the face the stub names.
 * The last test hands the selector to a wire analysis instead of reading its answers.
 */
#include "CellsTest.h"
#include "PatchBody.h"
#include "TestBodies.h"
#include "VyrCylinder.h"
#include "VyrEnhancedDistanceTool.h"
#include "VyrLine.h"
#include "VyrMathConstants.h"
#include "VyrPCircle.h"
#include "VyrPCurve.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrSelectCurveParallelTool.h"
#include "VyrSimCurve.h"
#include "VyrSurface.h"
#include "VyrWireAnalysis.h"

namespace {

// A distance tool that only tells its kind, and one face that it knows by itself.
class GivenDistance : public VyrEnhancedDistanceTool {
public:
  GivenDistance(VyrGeoFactory* factory, short type, short side, VyrFace* face = nullptr)
      : VyrEnhancedDistanceTool(nullptr, factory, nullptr), type_(type), face_(face) {
    SetSide(side);
  }
  short GetType() const override { return type_; }
  VyrParallelComputer* GetParallelComputer(VyrCurve*, VyrCrvLimits&, int, unsigned char, VyrSurface*, VyrSurLimits&,
                                           int, unsigned char, VyrParallelConnectTool*, VyrMathSetOfPointsND*,
                                           unsigned char) override {
    return nullptr;
  }
  VyrKroOperator* GetProjectOpe(VyrGeoFactory*, VyrTopData*, VyrGeometry*, VyrGeometry*) override { return nullptr; }
  VyrKroOperator* GetDistOpe(VyrGeoFactory*, VyrTopData*, VyrGeometry*, VyrGeometry*) override { return nullptr; }
  // Both lists are replaced by one entry, so face and orientation pair up by position. The -1 has
  // to come back as faceOrientation in AToolThatKnowsItsFacesIsAsked.
  void FindSupportFaces(VyrEdge*, VyrListPtrVyrCell& faces, VyrRawCollint& orientations) override {
    faces = {face_};
    orientations = {-1};
  }

private:
  short type_;
  VyrFace* face_;
};

class CurveSelection : public CellsTest {
protected:
  struct Choice {
    VyrCurve* curve = nullptr;
    short orientation = 0;
    VyrCrvLimits limits;
    VyrFace* face = nullptr;
    short faceOrientation = 0;
  };
  Choice Choose(VyrEdge* edge, VyrBody* wire, VyrDistanceTool& distance) {
    Choice choice;
    VyrSelectCurveParallelTool(factory_, &data_, wire, strip_, &distance)
        .GetCurveAndLimits(edge, choice.curve, choice.orientation, choice.limits, choice.face, choice.faceOrientation);
    return choice;
  }

  // Between the two faces, either an edge of the strip itself or one with a line of its own that runs the other way.
  VyrBody* MakeWire(bool isOwn, short sense) {
    VyrBody* wire = nullptr;
    if (isOwn) {
      const VyrMathPoint start(10, 0, 0), end(10, 8, 0);
      // The line in space runs from y = 8 down to y = 0, the curves added for the faces from y = 0
      // up to 8, hence the orientations 1, -1, -1 given with them below.
      VyrListPtrVyrCurve curves{factory_->CreateLine(end, start)};
      for (const VyrFace* const face : CellsOf<VyrFace>(strip_)) {
        VyrSurParam from, to;
        face->GetSurface()->GetParam(start, from);
        face->GetSurface()->GetParam(end, to);
        curves.Append(factory_->CreatePLine(face->GetSurface(), from, to));
      }
      wire = MakeWireBody(*factory_, {VyrGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateSimCurve(
                                         curves, {1, -1, -1})});
    } else {
      wire = factory_->CreateBody();
      VyrWire* const domain = wire->CreateWire();
      domain->AddCell(CellAt<VyrEdge>(strip_, {10, 4, 0}));
      wire->AddDomain(domain);
    }
    if (sense == -1) wire->GetDomain(1)->Reverse();
    return Keep(wire);
  }

  VyrBody* const strip_ = Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {20, 0, 0}}));
};

}  // namespace

TEST_F(CurveSelection, BetweenTwoFacesTheSideOfTheParallelDecides) {
  VyrShell* const shell = ShellOf(strip_);
  // Bits 0 to 2 of i pick the edge, the sense and the side. The shell is reversed once, at 8, and
  // stays so for the second half. Round 5, for instance, has a line of its own, sense -1, side 1
  // and the shell not yet reversed.
  for (int i = 0; i < 16; ++i) {
    SCOPED_TRACE(i);
    const bool isOwn = i & 1;
    const short sense = i & 2 ? 1 : -1, side = i & 4 ? 1 : -1;
    if (i == 8) shell->Reverse();
    VyrBody* const wire = MakeWire(isOwn, sense);
    VyrEdge* const edge = CellsOf<VyrEdge>(wire)[1];
    GivenDistance distance(factory_, 3, side);
    const Choice choice = Choose(edge, wire, distance);

    short inShell = 1;
    VyrFace* const first = static_cast<VyrFace*>(shell->GetCell(1, &inShell));
    VyrMathVector up, along;
    ASSERT_TRUE(first->EvalNormal(first->GetSurface()->GetDefaultParam(), up));
    along = static_cast<VyrWire*>(wire->GetDomain(1))->GetTangentAtEnd(1, 1);
    // The product * binds tighter than ^, so the face normal is first turned to the shell's side
    // and then crossed with the wire's direction. With up (0, 0, 1), inShell 1 and along (0, 1,
    // 0), left is (-1, 0, 0), and side 1 leads to (5, 4, 0), the middle of the face from x = 0 to
    // 10.
    const VyrMathVector left = up * inShell ^ along;
    EXPECT_EQ(choice.face, CellAt<VyrFace>(strip_, VyrMathPoint(10, 4, 0) + left * (5 * side)));

    // A curve in space is kept; one that lies on the faces is taken there.
    ASSERT_NE(choice.curve, nullptr);
    EXPECT_EQ(choice.curve, isOwn ? static_cast<VyrCurve*>(edge->GetCurve())
                                  : edge->GetCurve()->GetPCurve(choice.face->GetSurface()));
    VyrCrvParam middle;
    middle.SetParam(0.5, choice.limits);
    EXPECT_LT(choice.curve->EvalPoint(middle).DistanceTo({10, 4, 0}), 1e-6);
    // Positive when the orientation turns the curve's own direction into that of the wire.
    EXPECT_GT(choice.curve->EvalFirstDerivative(middle) * along * choice.orientation, 0);
  }
}

// A disc in a sheet with a hole. The wire is a circle of its own that begins elsewhere than the edge between them.
TEST_F(CurveSelection, RoundAClosedEdgeTheSideOfTheParallelDecidesToo) {
  PatchBody parts(*factory_);
  const VyrMathPlane place(VyrMathO, {1, 0, 0}, {0, 1, 0});
  VyrPlane* const planes[] = {factory_->CreatePlane(place), factory_->CreatePlane(place)};
  const auto makeRing = [&](int i, double start, double end) {
    return factory_->CreatePCircle(planes[i], {0, 0}, 5, start, end);
  };
  parts.AddFace(planes[0], {{{makeRing(0, 0, Vyr2PI)}}});
  parts.AddFace(planes[1],
                {parts.MakePolygon(planes[1], {{-9, -9}, {9, -9}, {9, 9}, {-9, 9}}), {{makeRing(1, 0, Vyr2PI), -1}}});
  VyrBody* const target = Keep(parts.MakeShell());
  for (const short sense : {1, -1}) {
    for (const short side : {1, -1}) {
      VyrListPtrVyrCurve rings;
      // A full turn from angle 1, backwards for sense -1, whereas the edge between the faces
      // starts at angle 0.
      for (const int i : {0, 1}) rings.Append(makeRing(i, 1, 1 + sense * Vyr2PI));
      VyrBody* const wire = Keep(MakeWireBody(
          *factory_, {VyrGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateSimCurve(rings, {1, 1})}));
      GivenDistance distance(factory_, 3, side);
      VyrCurve* curve = nullptr;
      VyrCrvLimits limits;
      VyrFace* face = nullptr;
      short orientation = 0, faceOrientation = 0;
      VyrSelectCurveParallelTool(factory_, &data_, wire, target, &distance)
          .GetCurveAndLimits(CellsOf<VyrEdge>(wire)[1], curve, orientation, limits, face, faceOrientation);
      // Running counterclockwise, the disc lies on the left; turning either the sense or the side
      // leads to the sheet, turning both leads back to the disc.
      EXPECT_EQ(face, ShellOf(target)->GetCell(sense * side == 1 ? 1 : 2)) << sense << " " << side;
    }
  }
}

TEST_F(CurveSelection, AToolThatKnowsItsFacesIsAsked) {
  VyrBody* const wire = MakeWire(true, -1);
  VyrEdge* const edge = CellsOf<VyrEdge>(wire)[1];
  VyrFace* const face = CellsOf<VyrFace>(strip_)[2];
  GivenDistance distance(factory_, 5, 1, face);
  const Choice choice = Choose(edge, wire, distance);
  EXPECT_EQ(choice.curve, edge->GetCurve());
  EXPECT_EQ(choice.orientation, -1);
  EXPECT_EQ(choice.face, face);
  EXPECT_EQ(choice.faceOrientation, -1);

  // Without a place in the wire the orientation is not known.
  VyrBody* const other = MakeWire(true, 1);
  // This edge belongs to another wire, and the null below to none: 2 is the answer for both.
  EXPECT_EQ(Choose(CellsOf<VyrEdge>(other)[1], wire, distance).orientation, 2);
  EXPECT_EQ(Choose(nullptr, wire, distance).orientation, 2);
  VyrCurve* curve = nullptr;
  short orientation = 0;
  VyrSelectCurveTool(factory_, &data_).GetCurve(edge, curve, orientation);
  EXPECT_EQ(curve, edge->GetCurve());
  EXPECT_EQ(orientation, 1);
}

// The middle ring of a half cylinder in four faces, made of two of its edges.
TEST_F(CurveSelection, AWireIsSmoothOnTheFacesToo) {
  VyrBody* const pipe =
      Keep(MakeSurfaceBody(*factory_, factory_->CreateCylinder(VyrMathAxis(), 5, 0, VyrPI, 0, 10), 2, 2));
  VyrBody* const body = Keep(factory_->CreateBody());
  VyrWire* const ring = body->CreateWire();
  // The middles of the two quarter arcs lie at 45 and 135 degrees on radius 5, so x and y are 5 *
  // sqrt(0.5) in size, about 3.54.
  const double side = 5 * std::sqrt(0.5);
  for (const double x : {side, -side}) {
    VyrEdge* const edge = CellAt<VyrEdge>(pipe, {x, side, 5});
    // An edge counts as forward if it runs towards smaller x, so the ring goes from (5, 0, 5) over
    // (0, 5, 5) to (-5, 0, 5) however its edges were built.
    ring->AddCell(edge,
                  edge->GetStartVertex()->GetMathPoint().GetX() > edge->GetEndVertex()->GetMathPoint().GetX() ? 1 : -1);
  }
  body->AddDomain(ring);
  for (const short sideOfParallel : {1, -1}) {
    GivenDistance distance(factory_, 3, sideOfParallel);
    // Declared before the analysis, which is given its address, so it is destroyed after it.
    VyrSelectCurveParallelTool selector(factory_, &data_, ring, pipe, &distance);
    VyrWireAnalysis analysis(ring, nullptr, 1, level_);
    analysis.SetSelectTool(&selector);
    EXPECT_EQ(analysis.IsG1(1e-6), 1);
    EXPECT_EQ(analysis.IsG2(0.999), 1);
  }
}
