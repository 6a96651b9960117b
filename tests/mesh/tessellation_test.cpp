/*
 * Checks the triangles made from bodies and faces against exact measures. Most tests follow one
 * path: build a body in factory_, tesselate it into a polygon, sum up area, volume or open sides
 * with the helpers below, compare, and remove the polygon from the factory. Others read the meshes
 * of single faces and edges, to check vertices, parameters, borders and the distance from the
 * surface. Areas tell much here, since gaps, folds and triangles across a hole all change them.
 */
#include <gtest/gtest.h>

#include "BodyMeasures.h"
#include "FactoryGuard.h"
#include "JoinedSheets.h"
#include "PatchBody.h"
#include "SplitFactories.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCircle.h"
#include "VyrCldPolygon.h"
#include "VyrCreatePolyBody.h"
#include "VyrCylinder.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrGMPolyOperUtil.h"
#include "VyrGeoFactory.h"
#include "VyrHybSplit.h"
#include "VyrIPolyMeshTriangleIterator.h"
#include "VyrKroContainer.h"
#include "VyrKroTessBody.h"
#include "VyrLine.h"
#include "VyrLoop.h"
#include "VyrMathOBB.h"
#include "VyrNurbsCurve.h"
#include "VyrNurbsSurface.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrShell.h"
#include "VyrSphere.h"
#include "VyrStatus.h"
#include "VyrSurface.h"
#include "VyrTessPolyMeshTessellator.h"
#include "VyrTessPolyMeshVertexAttributeLayer.h"
#include "VyrTessSettings.h"
#include "VyrTopData.h"
#include "VyrTorus.h"
#include "WavySheets.h"

namespace {
class Tessellation : public testing::Test {
protected:
  // The bodies live in the factory, so closing it here ends them after each test; gtest makes a
  // new fixture for every test.
  ~Tessellation() override { CloseFactoryOfBodies(&factory_); }

  struct Solid {
    std::string name;
    VyrBody* body;
    double area, volume;
  };
  std::vector<Solid> MakeSolids() {
    // The directions given are neither of unit length nor square to each other, while the expected
    // areas and volumes are those of upright solids.
    const VyrMathAxis axis({5, -3, 2}, {1, 2, 0}, {0, 1, 0}, {0.3, 0.1, 1});
    const double pi = VyrPI;
    return {{"box", MakeBox(factory_, {1, 2, 3}, 30, 40, 50), 2 * (1200 + 1500 + 2000), 60000},
            {"cylinder", MakeCylinder(factory_, axis, 20, 70), 2 * pi * 20 * (20 + 70), pi * 400 * 70},
            {"cone", MakeCone(factory_, axis, 20, 70), pi * 20 * (20 + std::hypot(20, 70)), pi * 400 * 70 / 3},
            {"sphere", MakeSphere(factory_, axis, 20), 4 * pi * 400, 4 * pi * 8000 / 3},
            {"torus", MakeTorus(factory_, axis, 40, 11), 4 * pi * pi * 40 * 11, 2 * pi * pi * 40 * 121}};
  }

  VyrGeoFactory& factory_ = *VyrCreateKroContainer();
};

// Area, and volume below the triangles, all turned outwards.
void Measure(const VyrCldPolygon& polygon, double& area, double& volume) {
  // GetTriangles allocates both arrays, which the caller has to free. Corners point into indices,
  // and indices into the vertices of the polygon, so a vertex takes two lookups.
  int nbVertices, nbTriangles, *indices, *corners;
  polygon.GetTriangles(nbVertices, indices, nbTriangles, corners);
  area = volume = 0;
  for (int i = 0; i < nbTriangles; ++i) {
    VyrMathPoint p[3];
    for (int k = 0; k < 3; ++k) polygon.GetVertexPoint(indices[corners[3 * i + k]], p[k]);
    area += ((p[1] - p[0]) ^ (p[2] - p[0])).Norm() / 2;
    // Each triangle adds the signed volume of the tetrahedron between it and the origin. The parts
    // outside the body cancel out only if the surface is closed and turned one way all over, so
    // for open faces the callers ignore this value.
    volume += (p[0] - VyrMathO) * ((p[1] - p[0]) ^ (p[2] - p[0])) / 6;
  }
  std::free(indices);
  std::free(corners);
}

// Length of the sides that have one triangle.
double MeasureOpenSides(const VyrCldPolygon& polygon) {
  int nbVertices, nbTriangles, *indices, *corners;
  polygon.GetTriangles(nbVertices, indices, nbTriangles, corners);
  std::map<std::pair<int, int>, int> sides;
  for (int i = 0; i < 3 * nbTriangles; ++i) {
    // The smaller index comes first, so both triangles of a side count under the same key. The
    // next corner wraps round within the triangle: after corner 5 comes corner 3.
    ++sides[std::minmax(indices[corners[i]], indices[corners[i % 3 == 2 ? i - 2 : i + 1]])];
  }
  double length = 0;
  for (const auto& [side, count] : sides) {
    VyrMathPoint ends[2];
    polygon.GetVertexPoint(side.first, ends[0]);
    polygon.GetVertexPoint(side.second, ends[1]);
    if (count == 1) length += ends[0].DistanceTo(ends[1]);
  }
  std::free(indices);
  std::free(corners);
  return length;
}
}  // namespace

// The polygon of a solid is closed: every side has two triangles. Area and volume come near those of the solid, from
// below where it bulges.
TEST_F(Tessellation, OfSolidsIsClosedAndFits) {
  for (const Solid& solid : MakeSolids()) {
    SCOPED_TRACE(solid.name);
    VyrCldPolygon* polygon = factory_.CreateCldPolygon();
    ASSERT_EQ(TesselateInCl(solid.body, VyrTessSettings(0.05, VyrMathInfinite, VyrPIBY4), polygon, 1, 1, 0, nullptr),
              0);
    // A closed mesh of F triangles has 3F / 2 sides, so vertices - sides + triangles becomes
    // vertices - F / 2. A box with 8 vertices and 12 triangles gives 8 - 6 = 2, while a torus has
    // a hole and gives 0.
    EXPECT_TRUE(polygon->IsManifold());
    // Closed, with Euler's number.
    EXPECT_EQ(polygon->GetNbElements(0) - polygon->GetNbElements(1) / 2, solid.name == "torus" ? 0 : 2);
    double area, volume;
    Measure(*polygon, area, volume);
    EXPECT_NEAR(area / solid.area, 1, 0.01);
    EXPECT_NEAR(volume / solid.volume, 1, 0.01);
    for (int vertex = 1; vertex <= polygon->GetNbElements(0); ++vertex) {
      // A vertex on an edge belongs to several faces and has a chain of records, each with a face
      // and the parameters there. All of them must lead back to the same point.
      const VyrCldVertexRecord* record = polygon->GetVertexRecords(vertex);
      ASSERT_NE(record, nullptr);
      VyrMathPoint point;
      polygon->GetVertexPoint(vertex, point);
      for (; record; record = record->next) {
        ASSERT_LE(record->face->GetSurface()->EvalPoint({record->u, record->v}).DistanceTo(point), 0.001);
      }
    }
    factory_.Remove(polygon);
  }
}

// Its half turns are shorter than a hundred resolutions, and poles are poles all the same.
TEST_F(Tessellation, OfAGrainIsClosedToo) {
  const double radius = 0.02;
  VyrBody* const grain = MakeSphere(factory_, VyrMathAxis::FromNormal({0, 0, 0}, {1, 2, 3}), radius);
  VyrCldPolygon* const polygon = factory_.CreateCldPolygon();
  ASSERT_EQ(TesselateInCl(grain, VyrTessSettings(0.001, VyrMathInfinite, VyrPIBY4 / 2), polygon, 1, 1, 0, nullptr), 0);
  EXPECT_TRUE(polygon->IsManifold());
  double area, volume;
  Measure(*polygon, area, volume);
  // The sag is a twentieth of the radius here, so the triangles stay farther below the ball and a
  // tenth is allowed instead of a hundredth.
  EXPECT_NEAR(area / (4 * VyrPI * radius * radius), 1, 0.1);
  factory_.Remove(polygon);
}

// Cuts that pass a pole at 0.002: one border goes round it, the other ends beside it.
TEST_F(Tessellation, OfAFaceWhoseBorderPassesBesideAPole) {
  VyrTopData data;
  const struct {
    double radius, angle, slope, beside;
  } cases[] = {{1, 0.3, 0.7, 0.002},
               {1, 1.5, 0.7, 0.002},
               {1, 4.5, 0.7, 0.002},
               {1, 4.8, 0.7, 0.002},
               {10, 2.5 - VyrPIBY2, 0, -0.002}};
  for (const auto& [radius, angle, slope, beside] : cases) {
    VyrBody* const ball = MakeFreeShells(MakeSphere(factory_, {}, radius));
    // Along is the direction of the cut as seen from above, and aside is square to it. A slope of
    // 0.7 leans the sheet, a slope of 0 leaves it upright.
    const VyrMathVector along(std::cos(angle), std::sin(angle), 0), aside(-along.GetY(), along.GetX(), 0);
    const VyrMathVector down = aside * -slope - VyrMathVector(0, 0, 1);
    // The sheet passes through the point that lies beside from the pole. It reaches 2 radii both
    // ways along the cut, 1 radius above that point and 3 below, so its own border stays out of
    // the ball.
    VyrBody* const sheet =
        MakeSheet(factory_, VyrMathPoint(0, 0, radius) + aside * beside - (along * 2 + down) * radius,
                  along * 4 * radius, down * 4 * radius);
    // One side keeps the pole inside its border, the other has it just outside; both parts must
    // fit.
    for (const VyrHybSelectionMode side : {POSITIVE_POSITIVE_SIDE, NEGATIVE_POSITIVE_SIDE}) {
      SCOPED_TRACE(std::to_string(angle) + " " + std::to_string(side));
      const std::unique_ptr<VyrHybSplit> split(
          VyrCreateTopSplitShell(&factory_, &data, ball, sheet, side, NO_EXTRAPOLATION));
      split->Run();
      VyrBody* const part = split->GetResult();
      VyrCldPolygon* const polygon = factory_.CreateCldPolygon();
      ASSERT_EQ(TesselateInCl(part, VyrTessSettings(0.001, VyrMathInfinite, VyrPIBY4), polygon, 1, 1, 0, nullptr), 0);
      double area, volume;
      Measure(*polygon, area, volume);
      EXPECT_NEAR(area / MeasureArea(part), 1, 0.01);
      factory_.Remove(polygon);
    }
  }
}

// Faces from the equator of a ball up to a pole whose edges have curves in space only, over the seam or not; and whole
// balls, round which a meridian leads there and back.
TEST_F(Tessellation, OfFacesWithoutCurvesOnThem) {
  constexpr double kRadius = 10;
  // By numbers of its edges, below 0 against them.
  const auto measureFace = [&](VyrBody* border, const std::vector<int>& uses) {
    // Builds a body with a single face on the ball, bounded by one loop of the given edges. The
    // loop gets edges and senses only, so the tessellator has to find their course in the
    // parameters by itself.
    VyrBody* const body = factory_.CreateBody();
    VyrFace* const face = body->CreateFace(factory_.CreateSphere(VyrMathAxis(), kRadius));
    VyrLoop* const loop = body->CreateLoop(1);
    face->AddDomain(loop);
    const VyrListPtrVyrEdge edges = VyrCellsOf<VyrEdge>(border);
    // The numbers start at 1, which leaves the sign free to tell the sense.
    for (const int use : uses) loop->AddCell(edges[std::abs(use)], use < 0 ? -1 : 1);
    VyrShell* const shell = body->CreateShell(3);
    shell->AddCell(face);
    body->AddDomain(shell);
    VyrCldPolygon* const polygon = factory_.CreateCldPolygon();
    EXPECT_EQ(TesselateInCl(body, VyrTessSettings(0.01, VyrMathInfinite, VyrPIBY4), polygon, 1, 1, 0, nullptr), 0);
    double area, volume;
    Measure(*polygon, area, volume);
    factory_.Remove(polygon);
    return area;
  };
  // The face spans turn from the angle from, up to the north pole or down to the south pole. The
  // turn from 5.5 by 0.5 ends at 6.0, short of the full turn at 6.28; from 5.5 by 3 it passes it.
  const struct {
    double from, turn, up;
  } cases[] = {{0, VyrPIBY2, 1}, {5.5, 0.5, 1}, {5.5, 3, 1}, {3, 4.5, -1}, {1, 6, -1}};
  for (const auto& [from, turn, up] : cases) {
    const auto getWay = [](double angle) { return VyrMathVector(std::cos(angle), std::sin(angle), 0); };
    const VyrMathVector pole(0, 0, up);
    // For the south pole start and end are swapped, and pole ^ start then turns the other way. The
    // loop thus keeps the face on its left as seen from outside, whichever pole it goes to.
    const VyrMathVector start = getWay(up > 0 ? from : from + turn), end = getWay(up > 0 ? from + turn : from);
    VyrBody* const border =
        MakeWireBody(factory_, {factory_.CreateCircle(VyrMathPlane(VyrMathO, start, pole ^ start), kRadius, 0, turn),
                                factory_.CreateCircle(VyrMathPlane(VyrMathO, end, pole), kRadius, 0, VyrPIBY2),
                                factory_.CreateCircle(VyrMathPlane(VyrMathO, pole, start), kRadius, 0, VyrPIBY2)});
    // The area between equator and pole is the radius squared times the turn: a quarter turn gives
    // 157.1, an eighth of the whole ball.
    EXPECT_NEAR(measureFace(border, {1, 2, 3}) / (kRadius * kRadius * turn), 1, 0.01) << from << " " << turn;
  }
  for (const double at : {0, 4}) {
    const VyrMathPlane across(VyrMathO, {std::cos(at), std::sin(at), 0}, {0, 0, 1});
    VyrBody* const whole = MakeWireBody(factory_, {factory_.CreateCircle(across, kRadius, -VyrPIBY2, VyrPIBY2)});
    VyrBody* const halves = MakeWireBody(factory_, {factory_.CreateCircle(across, kRadius, -VyrPIBY2, 0),
                                                    factory_.CreateCircle(across, kRadius, 0, VyrPIBY2)});
    // Each loop runs up and down the same meridian and encloses no area of its own, so the face is
    // the whole ball. The last one starts at the equator instead of a pole, so the poles come in
    // the middle of the loop.
    for (const double area :
         {measureFace(whole, {1, -1}), measureFace(halves, {1, 2, -2, -1}), measureFace(halves, {2, -2, -1, 1})}) {
      EXPECT_NEAR(area / (4 * VyrPI * kRadius * kRadius), 1, 0.01) << at;
    }
  }
}

// Its sides are all but straight, but not in the parameter plane: triangles there reached out by a tenth of a
// millimetre.
TEST_F(Tessellation, OfAWindowBesideAPole) {
  VyrTopData data;
  VyrBody* const ball = MakeFreeShells(MakeSphere(factory_, {}, 100));
  // The box covers x from -3 to 0 and y from -3 to 3, which puts the pole in the middle of one
  // side of the window. Its area is 3 * 6 = 18, and the bulge of the ball adds less than 0.01.
  VyrBody* const box = MakeFreeShells(MakeBox(factory_, {-3, -3, 90}, 3, 6, 20));
  const std::unique_ptr<VyrHybSplit> split(
      VyrCreateTopSplitShell(&factory_, &data, ball, box, POSITIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
  split->Run();
  VyrCldPolygon* const polygon = factory_.CreateCldPolygon();
  const VyrTessSettings settings(0.006, VyrMathInfinite, VyrPIBY4);
  ASSERT_EQ(TesselateInCl(split->GetResult(), settings, polygon, 1, 1, 0, nullptr), 0);
  double area, volume;
  Measure(*polygon, area, volume);
  EXPECT_NEAR(area, 18, 0.02);
  factory_.Remove(polygon);
}

// A cap, a ring, or all but a window: each is whole, with nothing open but its border.
TEST_F(Tessellation, OfFacesThatGoRoundWithoutASeam) {
  // The parameters of these surfaces are taken as lengths, so a full turn is 2 * pi * 20 and v / r
  // is the angle above the equator.
  const double r = 20, pi = VyrPI, turn = Vyr2PI * r;
  const VyrMathAxis axis({5, -3, 2}, {1, 2, 0}, {0, 1, 0}, {0.3, 0.1, 1});
  VyrSurface* const ball = VyrCellsOf<VyrFace>(MakeSphere(factory_, axis, r))[1]->GetSurface();
  VyrSurface* const pipe = VyrCellsOf<VyrFace>(MakeCylinder(factory_, axis, r, 50))[1]->GetSurface();
  VyrSurface* const cone = VyrCellsOf<VyrFace>(MakeCone(factory_, axis, r, 20))[1]->GetSurface();
  // A full circle at height v in two halves, so that each curve has two different ends. Against
  // its sense the halves also change places, as the loop must run from the end through the middle
  // back to the start.
  const auto round = [&](VyrSurface* surface, double v, int sense) {
    const VyrSurParam start(0, v), middle(turn / 2, v), end(turn, v);
    PatchBody::Loop loop{{factory_.CreatePLine(surface, start, middle), static_cast<short>(sense)},
                         {factory_.CreatePLine(surface, middle, end), static_cast<short>(sense)}};
    if (sense < 0) std::swap(loop[0], loop[1]);
    return loop;
  };
  const double high = r * 0.9, low = -r * 0.3;  // of the ball's circles, along the meridian
  const auto window = [&](VyrSurface* surface, double u, double v) {
    PatchBody parts(factory_);
    // The corners run clockwise in the parameter plane, so the window is a hole and the face lies
    // outside it.
    const std::vector<VyrSurParam> corners = {{u, v}, {u, v + 8}, {u + 10, v + 8}, {u + 10, v}};
    return parts.MakePolygon(surface, corners);
  };
  // Circles shrink with the cosine of the height, so the window has 10 * 20 * sin(0.4) = 77.9 of
  // area. Its border is two sides of 8, one of 10 at the equator and one of 10 * cos(0.4) = 9.2.
  // This holds only for windows that start at v = 0, as both do.
  const double windowArea = 10 * r * (std::sin(8 / r)), windowLength = 16 + 10 * (1 + std::cos(8 / r));
  // The window at turn - 5 is 10 wide and so lies across the end of the parameter range. The loop
  // of the tip is the only border of its face, and the apex lies inside.
  const struct {
    const char* name;
    VyrSurface* surface;
    std::vector<PatchBody::Loop> loops;
    double area, border;
  } cases[] = {
      {"cap", ball, {round(ball, high, 1)}, 2 * pi * r * r * (1 - std::sin(0.9)), turn * std::cos(0.9)},
      {"rest", ball, {round(ball, high, -1)}, 2 * pi * r * r * (1 + std::sin(0.9)), turn * std::cos(0.9)},
      {"zone",
       ball,
       {round(ball, low, 1), round(ball, high, -1)},
       2 * pi * r * r * (std::sin(0.9) + std::sin(0.3)),
       turn * (std::cos(0.9) + std::cos(0.3))},
      {"dome with a window",
       ball,
       {round(ball, low, 1), window(ball, turn - 5, 0)},
       2 * pi * r * r * (1 + std::sin(0.3)) - windowArea,
       turn * std::cos(0.3) + windowLength},
      {"all but a window", ball, {window(ball, 3, 0)}, 4 * pi * r * r - windowArea, windowLength},
      {"pipe", pipe, {round(pipe, 10, 1), round(pipe, 40, -1)}, turn * 30, 2 * turn},
      {"tip", cone, {round(cone, 0, -1)}, pi * r * std::hypot(r, 20), turn},
  };
  for (const auto& [name, surface, loops, area, border] : cases) {
    SCOPED_TRACE(name);
    PatchBody parts(factory_);
    parts.AddFace(surface, loops);
    VyrCldPolygon* const polygon = factory_.CreateCldPolygon();
    ASSERT_EQ(
        TesselateInCl(parts.MakeShell(), VyrTessSettings(0.02, VyrMathInfinite, VyrPIBY4), polygon, 1, 1, 0, nullptr),
        0);
    double measured, volume;
    Measure(*polygon, measured, volume);
    EXPECT_NEAR(measured / area, 1, 0.005);
    // This catches a slit that the area would not show. If the pipe were left open where its
    // parameters begin again, two sides of 30 would add to the 251.3 of its circles.
    EXPECT_NEAR(MeasureOpenSides(*polygon) / border, 1, 0.005);
    factory_.Remove(polygon);
  }
}

// A crease inside a face keeps its angle however small the triangles are: they end on it.
TEST_F(Tessellation, EndsOnCreasesInsideAFace) {
  const VyrRawColldouble knots{0, 1, 2}, ends{0, 1};
  // A curve of degree 1 has a corner at the inner knot, here at (13, 0, 5), which becomes a crease
  // across the swept surfaces.
  VyrNurbsCurve* const profile =
      factory_.CreateNurbsCurve(1, knots, {2, 1, 2}, std::vector<VyrMathPoint>{{10, 0, 0}, {13, 0, 5}, {10, 0, 10}});
  const struct {
    const char* name;
    VyrSurface* surface;
    // On the flat surfaces the crease divides the four-sided face into two four-sided parts of two
    // triangles each, hence 4. The revolution is round as well and needs more.
    int most;  // triangles
  } cases[] = {
      {"roof",
       factory_.CreateNurbsSurface(
           1, knots, {2, 1, 2}, 1, ends, {2, 2},
           std::vector<VyrMathPoint>{{0, 0, 0}, {10, 0, 5}, {20, 0, 0}, {0, 20, 0}, {10, 20, 5}, {20, 20, 0}}),
       4},
      {"extrusion", factory_.CreateExtrusionSurface(profile, VyrMathVector(0, 1, 0), 0, 20), 4},
      {"revolution", factory_.CreateRevolutionSurface(profile, VyrMathAxis(), 0, 2), 200},
  };
  for (const auto& [name, surface, most] : cases) {
    SCOPED_TRACE(name);
    double low[2], high[2];
    surface->GetMaxLimits().GetExtremities(low[0], low[1], high[0], high[1]);
    // Takes fractions of the parameter range, as the ranges differ from surface to surface.
    const auto at = [&](double u, double v) {
      return VyrSurParam(std::lerp(low[0], high[0], u), std::lerp(low[1], high[1], v));
    };
    PatchBody parts(factory_);
    // Askew: the crease meets the border between its corners.
    const std::vector<VyrSurParam> corners = {at(0.11, 0.07), at(0.93, 0.21), at(0.77, 0.88), at(0.07, 0.93)};
    parts.AddFace(surface, {parts.MakePolygon(surface, corners)});
    VyrBody* const face = parts.MakeShell();
    VyrCldPolygon* const polygon = factory_.CreateCldPolygon();
    ASSERT_EQ(TesselateInCl(face, VyrTessSettings(0.05, VyrMathInfinite, 0.3), polygon, 1, 1, 0, nullptr), 0);
    EXPECT_LE(polygon->GetNbElements(1), most);
    double area, volume;
    Measure(*polygon, area, volume);
    EXPECT_NEAR(area / MeasureArea(face), 1, 0.001);
    factory_.Remove(polygon);
  }
}

// Between the nodes, too: no place of a triangle is farther from the surface than the sag.
TEST_F(Tessellation, KeepsTheSagOnEverySurface) {
  std::vector<SurfaceSample> samples = MakeSurfaceSamples(factory_);
  // Straight along one parameter, but not along the diagonals.
  VyrCurve* const slanted = factory_.CreateLine(VyrMathPoint(20, 0, 0), VyrMathPoint(22, 40, 30));
  // A line that does not meet the axis, turned round it, gives a surface that is straight along
  // the line but saddle-shaped: both diagonals of a cell leave it.
  samples.push_back({"twisted", factory_.CreateRevolutionSurface(slanted, VyrMathAxis(), 0, Vyr2PI)});
  for (const SurfaceSample& sample : samples) {
    // Two sags for each surface, so that both coarse and fine meshes are held to their own limit.
    for (double sag : {1.0, 0.1}) {
      SCOPED_TRACE(sample.name + " " + std::to_string(sag));
      VyrBody* body = MakeSurfaceBody(factory_, sample.surface, 2, 2);
      VyrRef<VyrKroTessBody> tess =
          VyrRef<VyrKroTessBody>::Adopt(VyrKroCreateTessBody(body, nullptr, VyrKroTessellateParam(sag)));
      VyrListPtrVyrCell faces;
      body->GetAllCells(faces, 2);
      for (VyrCell* face : faces) {
        VyrKroFaceTess* faceTess;
        ASSERT_EQ(tess->GetFaceTess(static_cast<VyrFace*>(face), faceTess), S_OK);
        // The references from these calls are adopted and given back when the face is done.
        const auto mesh = VyrRef<VyrIPolyMesh>::Adopt(faceTess->GetMesh());
        const auto params = VyrRef<VyrPolySurfaceParamLayer>::Adopt(faceTess->GetSurfaceParamLayer());
        const auto walk = VyrRef<VyrIPolyMeshTriangleIterator>::Adopt(mesh->CreateTriangleIterator());
        ASSERT_GT(mesh->GetNbTriangles(), 0);
        for (walk->Begin(); !walk->IsAtEnd(); walk->Next()) {
          int corners[3];
          mesh->GetTriangleVertices(walk->GetIndex(), corners);
          VyrMathPoint p[3], sum;
          for (int i = 0; i < 3; ++i) {
            mesh->GetVertexPoint(corners[i], p[i]);
            double u, v;
            ASSERT_EQ(params->GetUV(corners[i], u, v), S_OK);
            // The corners must lie on the surface at their own parameters, whatever the sag is;
            // only places between them may leave it.
            ASSERT_LE(sample.surface->EvalPoint({u, v}).DistanceTo(p[i]), 0.001);
            // The sum relies on a default point being the origin.
            sum = sum + p[i];
          }
          // The centre and the middles of the three sides are tested, as a triangle with its
          // corners on the surface strays between them. Each place is brought back to the surface
          // by GetParam and the distance taken there.
          for (const VyrMathPoint& place : {sum * (1.0 / 3), VyrMathPoint::Middle(p[0], p[1]),
                                            VyrMathPoint::Middle(p[1], p[2]), VyrMathPoint::Middle(p[2], p[0])}) {
            VyrSurParam foot;
            ASSERT_NE(sample.surface->GetParam(place, foot), 0);
            ASSERT_LE(sample.surface->EvalPoint(foot).DistanceTo(place), 1.01 * sag);
          }
        }
      }
    }
  }
}

// Triangles from one side of a seam to the other go round the surface.
TEST_F(Tessellation, CoversFacesThatMeetThemselves) {
  // The arc has its centre 10 beside the axis and a radius of 20. At 60 degrees either way x is
  // -10 + 20 * 0.5 = 0, so both ends lie on the axis and the turned surface has two tips.
  VyrCurve* const arc =
      factory_.CreateCircle(VyrMathPlane({-10, 0, 0}, {1, 0, 0}, {0, 0, 1}), 20, -VyrPI / 3, VyrPI / 3);
  // The torus and the tube start their ranges at 1 and 2 instead of 0, so a seam may not be taken
  // for granted at parameter 0. The area of the lemon is 2 * pi times the integral of x along the
  // arc, 1721.
  const struct {
    const char* name;
    VyrSurface* surface;
    double area;
  } rows[] = {
      {"sphere", factory_.CreateSphere(VyrMathAxis(), 20), 4 * VyrPI * 400},
      {"torus", factory_.CreateTorus(VyrMathAxis(), 40, 11, 1, 1 + Vyr2PI, 2, 2 + Vyr2PI), 4 * VyrPI * VyrPI * 440},
      {"tube", factory_.CreateCylinder(VyrMathAxis(), 20, 1, 1 + Vyr2PI, 0, 200), 2 * VyrPI * 4000},
      {"lemon", factory_.CreateRevolutionSurface(arc, VyrMathAxis(), 0, Vyr2PI),
       4 * VyrPI * 400 * (std::sqrt(0.75) - VyrPI / 6)}};
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    VyrBody* const body = MakeSurfaceBody(factory_, row.surface);
    VyrCldPolygon* const polygon = factory_.CreateCldPolygon();
    ASSERT_EQ(TesselateInCl(body, VyrTessSettings(0.05, VyrMathInfinite, VyrPIBY4), polygon, 1, 1, 0, nullptr), 0);
    double area, volume;
    Measure(*polygon, area, volume);
    EXPECT_NEAR(area / row.area, 1, 0.01);
    factory_.Remove(polygon);
  }
}

// The sag alone would let long triangles stand up in folds round a thin ring.
TEST_F(Tessellation, LiesFlatOnThinRings) {
  // The tube has a radius of 1, so a sag of 0.5 allows very coarse triangles and the angle of 0.2
  // has to hold them down. Folds would show as too much area.
  VyrBody* const body = MakeSurfaceBody(factory_, factory_.CreateTorus(VyrMathAxis(), 30, 1, 0, Vyr2PI, 0, Vyr2PI));
  VyrCldPolygon* const polygon = factory_.CreateCldPolygon();
  ASSERT_EQ(TesselateInCl(body, VyrTessSettings(0.5, VyrMathInfinite, 0.2), polygon, 1, 1, 0, nullptr), 0);
  double area, volume;
  Measure(*polygon, area, volume);
  EXPECT_NEAR(area / (4 * VyrPI * VyrPI * 30), 1, 0.03);
  factory_.Remove(polygon);
}

// What the limits ask for, and not much more.
TEST_F(Tessellation, IsNoFinerThanNeeded) {
  VyrTopData data;
  // The sheet follows z = x + 30, so it cuts the pipe of radius 10 aslant between z = 20 and z =
  // 40.
  const std::unique_ptr<VyrHybSplit> aslant(VyrCreateTopSplitShell(
      &factory_, &data, MakeFreeShells(MakeCylinder(factory_, VyrMathAxis(), 10, 60)),
      MakeSheet(factory_, {-50, -50, -20}, {100, 0, 100}, {0, 100, 0}), POSITIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
  aslant->Run();
  // The sheet at z = 30 has its normal upwards, so the negative side is the lower half, with a
  // radius of 10 at the foot and 5 at the top.
  const std::unique_ptr<VyrHybSplit> stump(VyrCreateTopSplitShell(
      &factory_, &data, MakeFreeShells(MakeCone(factory_, VyrMathAxis(), 10, 60)),
      MakeSheet(factory_, {-50, -50, 30}, {100, 0, 0}, {0, 100, 0}), NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
  stump->Run();
  // Its tip is a point but for rounding.
  VyrCurve* const spline = factory_.CreateNurbsCurve(2, {0, 1}, {3, 3}, {{1e-15, 0, 0}, {10, 0, 15}, {20, 0, 40}});
  VyrBody* const bullet = MakeSurfaceBody(factory_, factory_.CreateRevolutionSurface(spline, VyrMathAxis(), 0, Vyr2PI));
  // The centre is 20 * cos(1) from the axis, so the ends of the arc at -1 and 1 meet the axis. The
  // surface turns by 2.5 only and comes to a point at both ends.
  VyrCurve* const arc = factory_.CreateCircle(VyrMathPlane({-20 * std::cos(1), 0, 0}, {1, 0, 0}, {0, 0, 1}), 20, -1, 1);
  VyrBody* const slice = MakeSurfaceBody(factory_, factory_.CreateRevolutionSurface(arc, VyrMathAxis(), 0, 2.5));
  // Small beside the sag: the angle alone keeps it round.
  VyrBody* const bead = MakeSurfaceBody(factory_, factory_.CreateSphere(VyrMathAxis(), 1));
  const struct {
    VyrBody* body;
    double sag, step;
    // The plain box needs 2 triangles on each of 6 sides, exactly 12. A step of 2.5 divides its
    // edges of 10 into 4, so a side has at least 4 * 4 * 2 = 32; the upper limit of 128 leaves
    // room for halving the cells once more.
    int least, most;
  } cases[] = {{MakeBox(factory_, VyrMathO, 10, 10, 10), 0.01, VyrMathInfinite, 12, 12},
               {MakeBox(factory_, VyrMathO, 10, 10, 10), 0.01, 2.5, 6 * 32, 6 * 128},
               {MakeSphere(factory_, VyrMathAxis(), 100), 0.5, VyrMathInfinite, 400, 3000},
               {aslant->GetResult(), 0.01, VyrMathInfinite, 70, 700},
               {stump->GetResult(), 0.002, VyrMathInfinite, 300, 1500},
               {bullet, 0.1, VyrMathInfinite, 300, 1500},
               {slice, 10, VyrMathInfinite, 2, 20},
               {bead, 5, VyrMathInfinite, 60, 200},
               {JoinSheets(MakeWavySheets(factory_, 2, 30, 0.02), 0.05), 0.01, VyrMathInfinite, 150, 600}};
  for (const auto& [body, sag, step, least, most] : cases) {
    VyrRef<VyrIPolyMesh> mesh = VyrRef<VyrIPolyMesh>::Adopt(new VyrIPolyMesh);
    VyrTessPolyMeshVertexAttributeLayer layer;
    VyrTessPolyMeshTessellator tessellator;
    ASSERT_EQ(tessellator.Compute(VyrTessSettings(sag, step, VyrPIBY4), 1, body, mesh.get(), &layer, nullptr), 0);
    EXPECT_GE(mesh->GetNbTriangles(), least);
    EXPECT_LE(mesh->GetNbTriangles(), most);
    // Vertices count from 0 here, and each one must have parameters on at least one face.
    for (int i = 0; i <= mesh->GetMaxVertexIndex(); ++i) ASSERT_FALSE(layer.GetUVs(i).empty());
  }
}

TEST_F(Tessellation, CutsCirclesIntoEvenChordsAsLongAsTheSagAllows) {
  VyrTopData data;
  VyrBody* const cylinder = MakeCylinder(factory_, VyrMathAxis(), 50, 20);
  for (const double sag : {1.0, 0.1, 0.01}) {
    VyrBody* const triangles =
        VyrCreatePolyBody(&factory_, &data, cylinder, VyrTessSettings(sag, VyrMathInfinite, VyrPIBY2));
    // A chord over the angle t leaves a sag of r * (1 - cos(t / 2)), so the longest allowed one
    // has t = 2 * acos(1 - sag / r). With a sag of 1 and a radius of 50 this gives 15.7, rounded
    // up to 16 chords.
    const int chords = static_cast<int>(std::ceil(VyrPI / std::acos(1 - sag / 50)));
    // The wall takes 2 triangles for each chord and each of the two caps takes chords - 2,
    // together 4 * (chords - 1). For 16 chords that is 60.
    EXPECT_GE(triangles->GetNbCells(2), 4 * (chords - 1)) << sag;
    EXPECT_LE(triangles->GetNbCells(2), 4 * (chords + 1)) << sag << ": each half may need one more";
  }
}

TEST_F(Tessellation, KnowsTheBorderOfTheFace) {
  VyrBody* body = MakeCylinder(factory_, VyrMathAxis(), 10, 30);
  VyrRef<VyrKroTessBody> tess =
      VyrRef<VyrKroTessBody>::Adopt(VyrKroCreateTessBody(body, nullptr, VyrKroTessellateParam(0.01)));
  VyrListPtrVyrCell faces, edges;
  body->GetAllCells(faces, 2);
  for (VyrCell* face : faces) {
    VyrKroFaceTess* faceTess;
    ASSERT_EQ(tess->GetFaceTess(static_cast<VyrFace*>(face), faceTess), S_OK);
    const auto mesh = VyrRef<VyrIPolyMesh>::Adopt(faceTess->GetMesh());
    const auto layer = VyrRef<VyrPolyNeighbourhoodLayer>::Adopt(faceTess->GetNeighbourhoodLayer());
    int onBorder = 0, expected = 0;
    for (int i = 0; i <= mesh->GetMaxVertexIndex(); ++i) onBorder += layer->IsBorderVertex(i);
    // The list serves all faces in turn, so the edges of the last one must not stay in it.
    edges.RemoveAll();
    face->GetAllCells(edges, 1);
    for (VyrCell* edge : edges) {
      const VyrKroEdgeTess* edgeTess;
      ASSERT_EQ(tess->GetEdgeTess(static_cast<VyrEdge*>(edge), edgeTess), S_OK);
      // Neighbouring edges share their end points. Each edge therefore counts all its points but
      // one, so that a closed border has every point once: an edge of 5 points adds 4.
      expected += edgeTess->GetNbPoints() - 1;
    }
    EXPECT_EQ(onBorder, expected);
  }
}
TEST_F(Tessellation, GivesTightBoxesAndTheSideOfAnArea) {
  const VyrMathAxis slanted({10, 20, 30}, {1, 2, 0.5}, {0, 1, 0}, {-0.4, 0.3, 1});
  const VyrMathVector &x = slanted.GetFirstDirection(), &y = slanted.GetSecondDirection();
  VyrBody* sheet = MakeSheet(factory_, slanted.GetOrigin(), x * 100, y * 10);
  // The sheet lies askew in space. A box along the world axes would also hold the points beside
  // and above its middle that are refused below, so the box has to follow the sheet.
  const std::unique_ptr<VyrMathAdvancedBox> box(VyrGMPolyOperUtil::ComputeTopMathAdvancedBox(nullptr, sheet));
  ASSERT_NE(box, nullptr);
  for (double u : {0.0, 50.0, 100.0}) {
    for (double v : {0.0, 10.0}) EXPECT_TRUE(box->IsContaining(slanted.FromFrame(u, v)));
    // The sheet is 10 wide and flat, so 3 beyond its side and 2 above it are outside.
    EXPECT_FALSE(box->IsContaining(slanted.FromFrame(u, 13)));
    EXPECT_FALSE(box->IsContaining(slanted.FromFrame(u, 5, 2)));
  }
  short side = 0;
  EXPECT_EQ(VyrGMPolyOperUtil::EstimateTopoAreaOrientation(nullptr, sheet, slanted.GetThirdDirection(), side), 0);
  EXPECT_EQ(side, 1);
  // This direction lies in the sheet, so neither side faces it and the call has to fail.
  EXPECT_NE(VyrGMPolyOperUtil::EstimateTopoAreaOrientation(nullptr, sheet, x, side), 0);
}

TEST_F(Tessellation, AnInfiniteFaceIsMeshedToo) {
  // The plane is given no limits, so the face has no border to start from; a mesh must be returned
  // all the same.
  VyrBody* const body = MakeSurfaceBody(factory_, factory_.CreatePlane(VyrMathPlane(VyrMathO)));
  EXPECT_TRUE(body->IsInfinite());
  VyrListPtrVyrCell faces;
  body->GetAllCells(faces, 2);
  const VyrRef<VyrKroTessBody> tess =
      VyrRef<VyrKroTessBody>::Adopt(VyrKroCreateTessBody(body, nullptr, VyrKroTessellateParam(0.01)));
  VyrKroFaceTess* mesh = nullptr;
  EXPECT_EQ(tess->GetFaceTess(static_cast<VyrFace*>(faces[1]), mesh), S_OK);
  EXPECT_TRUE(mesh);
}
