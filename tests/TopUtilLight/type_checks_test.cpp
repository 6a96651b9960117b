/*
 * Runs topological checks over small bodies and compares the error keys they give. A check mostly
 * goes through Find, which asks it once silently and once throwing and requires both answers to
 * agree, so a table row needs just a body and the expected key. The throw mode is shared static
 * state: one test switches it off to receive errors as return values, and the fixture's destructor
 * puts it back. The last test sets two checks against each other, one that wants a single planar
 * face and one that also accepts several faces in a common plane.
 */
#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "PatchBody.h"
#include "TestBodies.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrPlane.h"
#include "VyrTopCheckType.h"

namespace {

class TypeChecks : public CellsTest {
protected:
  // The mode is static and outlives the test, so without this a test that set it to 0 would leave
  // later ones without exceptions.
  ~TypeChecks() override { VyrTopCheckType::SetThrowMode(1); }

  // Two squares of one shell, beside each other, each on a plane of its own. The second one may look down, stand on a
  // turned plane, or lie higher at its far side.
  VyrBody* MakePair(short orientation, const VyrMathVector& normal, double rise = 0) {
    PatchBody parts(*factory_);
    for (const double x : {0.0, 10.0}) {
      // The rise tilts just the second square: with 1 it climbs from z = 0 at x = 10 to z = 1 at x
      // = 20, and the side it shares with the first stays in place.
      const VyrMathVector along(10, 0, x > 0 ? rise : 0), across(0, 10, 0);
      // Swapping the two directions turns the normal over: (0, 10, 0) x (10, 0, 0) points to -z.
      VyrPlane* const plane = factory_->CreatePlane(
          normal.GetZ() < 0 && x > 0 ? VyrMathPlane({x, 0, 0}, across, along) : VyrMathPlane({x, 0, 0}, along, across));
      std::vector<VyrSurParam> corners;
      for (const VyrMathVector& corner : {VyrMathVector(), along, along + across, across}) {
        corners.emplace_back();
        plane->GetParam(VyrMathPoint(x, 0, 0) + corner, corners.back());
      }
      // With the directions swapped, the same corners run clockwise in the plane's own parameters.
      // Reversing them keeps the contour counterclockwise, as on the first square.
      if (normal.GetZ() < 0 && x > 0) std::reverse(corners.begin(), corners.end());
      parts.AddFace(plane, {parts.MakePolygon(plane, corners)}, x > 0 ? orientation : short(1));
    }
    return Keep(parts.MakeShell());
  }

  // The key of the error that is thrown, empty for a plain yes. Without throwing the answer must be the same.
  using Check = std::function<unsigned char(VyrBody*, int throws)>;
  static std::string Find(const Check& check, VyrBody* body) {
    const unsigned char answer = check(body, 0);
    try {
      // If this call throws, neither this comparison nor the next is made, and the handler expects
      // the silent answer to have been 0. An exception of another type is not caught and fails the
      // test.
      EXPECT_EQ(check(body, 1), 1);
      EXPECT_EQ(answer, 1);
      return "";
    } catch (const VyrTopOpInError& error) {
      EXPECT_EQ(answer, 0);
      return error.GetMsgId();
    }
  }
};

}  // namespace

TEST_F(TypeChecks, NameWhatIsWrong) {
  VyrBody* const two = Keep(MakePointBody(*factory_, {0, 0, 0}));
  two->AddDomain(Keep(MakePointBody(*factory_, {1, 0, 0}))->GetDomain(1));
  VyrBody* const point = Keep(MakePointBody(*factory_, {0, 0, 0}));
  VyrBody* const wire = Keep(MakePolyline(*factory_, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}));
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}));
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrBody* const tube = Keep(MakeSurfaceBody(*factory_, factory_->CreateCylinder(VyrMathAxis(), 5, 0, 3, 0, 10), 1, 1));

  const Check one = [](VyrBody* body, int throws) { return VyrTopCheckType::IsBodyOneDomainNotNull(body, throws); };
  // The bounds 2 and 1 enclose no dimension, so even a sheet, of dimension 2, is refused.
  const Check none = [](VyrBody* body, int throws) {
    return VyrTopCheckType::IsBodyOneDimensionValid(body, 2, 1, throws);
  };
  // Dimensions 1 to 2 pass, hence a wire is accepted here and a point is not.
  const Check shell = [](VyrBody* body, int throws) {
    return VyrTopCheckType::IsBodyOneDimensionValid(body, 1, 2, throws);
  };
  const Check cell = [](VyrBody* body, int throws) {
    return VyrTopCheckType::IsBodyOneDimensionSingleCell(body, 0, 2, throws);
  };
  const Check flat = [](VyrBody* body, int throws) {
    VyrPlane* plane = nullptr;
    short orientation = 0;
    return VyrTopCheckType::IsBodyShellMonoPlanar(body, plane, &orientation, throws);
  };
  const struct {
    const Check& check;
    VyrBody* body;
    const char* fault;
  } cases[] = {
      {one, nullptr, "TopOpInNull"},
      {one, two, "TopOpInInvalidBodySize"},
      {one, point, ""},
      {none, sheet, "TopOpInInvalidDimension"},
      {shell, point, "TopOpInInvalidDimension"},
      {shell, wire, ""},
      {cell, wire, "TopOpInMultiSurfaces_ERR_5002"},
      {cell, sheet, ""},
      {flat, wire, "TopOpInInvalidDimension"},
      {flat, bend, "TopOpInMultiSurfaces_ERR_5002"},
      {flat, tube, "TopOpInNotPlanar_ERR_5001"},
      {flat, sheet, ""},
  };
  // The row's index goes into the failure message, since the rows have no names.
  for (const auto& it : cases) EXPECT_EQ(Find(it.check, it.body), it.fault) << &it - cases;
}

TEST_F(TypeChecks, GiveTheirErrorsInSilentMode) {
  VyrBody* const wire = Keep(MakePolyline(*factory_, {{0, 0, 0}, {1, 0, 0}}));
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}));
  VyrPlane* plane = nullptr;
  EXPECT_THROW(VyrTopCheckType::IsBodyVIVValid(wire), VyrTopOpInError);
  EXPECT_THROW(VyrTopCheckType::IsBodyShellMonoPlanar(wire, plane, nullptr), VyrTopOpInError);
  VyrTopCheckType::SetThrowMode(0);
  // In silent mode the same call returns the error as an object that the caller has to delete, and
  // null when the body passes.
  std::unique_ptr<VyrError> error(VyrTopCheckType::IsBodyVIVValid(wire));
  ASSERT_NE(error, nullptr);
  EXPECT_STREQ(error->GetMsgId(), "TopOpInNotVertex_ERR_5017");
  error.reset(VyrTopCheckType::IsBodyShellMonoPlanar(wire, plane, nullptr));
  ASSERT_NE(error, nullptr);
  EXPECT_STREQ(error->GetMsgId(), "TopOpInInvalidDimension");
  EXPECT_STREQ(error->GetNLSParameter(1), "2");
  EXPECT_EQ(VyrTopCheckType::IsBodyVIVValid(Keep(MakePointBody(*factory_, {0, 0, 0}))), nullptr);
  EXPECT_EQ(VyrTopCheckType::IsBodyShellMonoPlanar(sheet, plane, nullptr), nullptr);
  EXPECT_EQ(plane, VyrCellsOf<VyrFace>(sheet)[1]->GetSurface());
}

TEST_F(TypeChecks, FindOnePlaneUnderSeveralFaces) {
  const Check check = [](VyrBody* body, int throws) {
    VyrPlane* plane = nullptr;
    return VyrTopCheckType::IsBodyShellMonoPlanar(body, plane, nullptr, throws);
  };
  const char kSeveral[] = "TopOpInMultiSurfaces_ERR_5002";
  // The third pair lies in one plane in space, yet its second plane faces down. That is enough for
  // it to count as a different plane, even with the face orientation of -1.
  const struct {
    VyrBody* body;
    const char* fault;
  } cases[] = {
      {MakePair(1, {0, 0, 1}), ""}, {MakePair(1, {0, 0, 1}, 1), kSeveral}, {MakePair(-1, {0, 0, -1}), kSeveral}};
  for (const auto& it : cases) {
    SCOPED_TRACE(&it - cases);
    EXPECT_EQ(Find(check, it.body), kSeveral);
    VyrBody* plane = nullptr;
    const Check coplanar = [&](VyrBody* body, int throws) {
      const unsigned char answer = VyrTopCheckType::IsBodyShellIsAPlane(factory_, &data_, body, plane, throws);
      // Find runs the check twice into the same pointer, so a body from the first run has to be
      // kept before the second one overwrites it.
      if (plane) Keep(plane);
      return answer;
    };
    EXPECT_EQ(Find(coplanar, it.body), it.fault);
    if (*it.fault) continue;
    ASSERT_NE(plane, nullptr);
    EXPECT_EQ(FindFaults(plane), "");
    ASSERT_EQ(VyrCellsOf<VyrFace>(plane).Size(), 1);
    // Over the whole model space.
    EXPECT_NEAR(MeasureArea(plane) / std::pow(2 * factory_->GetModelSize(), 2), 1, 1e-6);
  }
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}));
  VyrBody* plane = nullptr;
  EXPECT_TRUE(VyrTopCheckType::IsBodyShellIsAPlane(factory_, &data_, sheet, plane, 1));
  // A shell of one face is handed back itself, so there is no new body to keep here.
  EXPECT_EQ(plane, sheet);
}
