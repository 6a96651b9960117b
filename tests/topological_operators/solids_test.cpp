/*
 * Unites pairs of bodies with VyrCreateCompatibleFull and holds the volume of the result against
 * that of both bodies less what they have in common. The common part comes from a count of points
 * or a closed formula, so the expected value does not depend on the operator. Check does this for
 * tables of named positions of two solids. Triangulated spheres, bodies that share cells and
 * sheets that part a solid have tests of their own. Each test calls Run on the operator first and
 * asks for its result afterwards.
 */
#include <cmath>
#include <functional>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "PatchBody.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "VyrCreatePolyBody.h"
#include "VyrErrors.h"
#include "VyrLump.h"
#include "VyrMathConstants.h"
#include "VyrNurbsSurface.h"
#include "VyrSphere.h"
#include "VyrTessSettings.h"
#include "VyrTopCompatible.h"
#include "VyrVolume.h"

// Two solids that touch, coincide or cross in special places part into their regions. What they hold together is
// counted over a grid of points.

namespace {

// The three members must describe the same shape: make builds it on an axis, holds tells whether a
// point given in the frame of that axis is inside, and volume is its exact content. If they
// disagree, Check fails although the operator is right.
struct Solid {
  std::function<VyrBody*(VyrGeoFactory&, const VyrMathAxis&)> make;
  std::function<bool(const VyrMathVector&)> holds;  // in the frame of its axis
  double volume;
};

// From the origin of the axis along its directions, which are those of space.
Solid Cube(double side) {
  return {[=](VyrGeoFactory& factory, const VyrMathAxis& axis) {
            VyrMathPoint low, high;
            // The axis may point towards negative coordinates, while MakeBox wants the lowest
            // corner. With side 8, origin (4, 4, 0) and directions -x, -y, z the opposite corner
            // is (-4, -4, 8) and the lowest one (-4, -4, 0). This gives a cube of the wanted side
            // only if the axis is parallel to those of space.
            VyrMathBox(axis.GetOrigin(), axis.FromFrame(side, side, side)).GetExtremities(low, high);
            return MakeBox(factory, low, side, side, side);
          },
          [=](const VyrMathVector& p) {
            return std::min({p.GetX(), p.GetY(), p.GetZ()}) > 0 && std::max({p.GetX(), p.GetY(), p.GetZ()}) < side;
          },
          side * side * side};
}

// Stands on the origin of its axis and is not centred on it: heights run from 0 to the given one.
Solid Cylinder(double radius, double height = 8) {
  return {[=](VyrGeoFactory& factory, const VyrMathAxis& axis) { return MakeCylinder(factory, axis, radius, height); },
          [=](const VyrMathVector& p) {
            return p.GetZ() > 0 && p.GetZ() < height && std::hypot(p.GetX(), p.GetY()) < radius;
          },
          VyrPI * radius * radius * height};
}

Solid Cone(double radius) {
  return {[=](VyrGeoFactory& factory, const VyrMathAxis& axis) { return MakeCone(factory, axis, radius, 8); },
          [=](const VyrMathVector& p) {
            // The radius shrinks evenly to 0 at height 8; a cone of radius 4 has 2 left at height
            // 4. No upper bound for the height is needed, since above the apex the right side is
            // negative and no distance is less than that.
            return p.GetZ() > 0 && std::hypot(p.GetX(), p.GetY()) < radius * (1 - p.GetZ() / 8);
          },
          8 * VyrPI * radius * radius / 3};
}

Solid Torus(double major) {
  // The tube has radius 2 around a circle of radius major. A point is inside when it is nearer
  // than 2 to that circle: for major 4, (5, 0, 1) is 1.41 away and inside. The volume is 2 * pi *
  // pi * major * 2 * 2.
  return {[=](VyrGeoFactory& factory, const VyrMathAxis& axis) { return MakeTorus(factory, axis, major, 2); },
          [=](const VyrMathVector& p) { return std::hypot(std::hypot(p.GetX(), p.GetY()) - major, p.GetZ()) < 2; },
          8 * VyrPI * VyrPI * major};
}

const Solid kCube = Cube(8), kCylinder = Cylinder(4), kCone = Cone(4), kTorus = Torus(4);
const Solid kSphere{[](VyrGeoFactory& factory, const VyrMathAxis& axis) { return MakeSphere(factory, axis, 4); },
                    [](const VyrMathVector& p) { return p.Norm() < 4; }, 256 * VyrPI / 3};

VyrMathAxis At(const VyrMathPoint& origin, const VyrMathVector& first, const VyrMathVector& third) {
  // The second direction follows from the other two and makes the system right-handed. Both given
  // directions have to be perpendicular and of length 1, which is left to the caller.
  return VyrMathAxis(origin, first, third ^ first, third);
}

// Counts the centres of small cubes that lie in both solids. The grid is centred on the origin of
// the first axis and reaches 14 to each side, so only the first solid has to fit into it: a point
// outside that one does not count anyway.
double MeasureCommon(const Solid& a, const VyrMathAxis& axisA, const Solid& b, const VyrMathAxis& axisB) {
  constexpr int kPlaces = 100;
  constexpr double kReach = 14, kStep = 2 * kReach / kPlaces;
  int count = 0;
  for (int i = 0; i < kPlaces * kPlaces * kPlaces; ++i) {
    // Reads i as a number of three digits to the base 100, one for each coordinate. For i = 12345
    // the digits are 45, 23 and 1, which gives -14 + 45.5 * 0.28 = -1.26 for x, -7.42 for y and
    // -13.58 for z. The half step puts the point in the middle of its cube.
    const auto get = [&](int k) { return -kReach + (k % kPlaces + 0.5) * kStep; };
    const VyrMathPoint point = axisA.GetOrigin() + VyrMathVector(get(i), get(i / kPlaces), get(i / kPlaces / kPlaces));
    count += a.holds(axisA.ToFrame(point)) && b.holds(axisB.ToFrame(point));
  }
  return count * kStep * kStep * kStep;
}

class Solids : public FactoryTest {
protected:
  struct Pair {
    const char* name;
    Solid first;
    VyrMathAxis firstAxis;
    Solid second;
    VyrMathAxis secondAxis;
  };
  // United they have the volume that a grid of points tells.
  void Check(const std::vector<Pair>& pairs) {
    for (const Pair& it : pairs) {
      SCOPED_TRACE(it.name);
      VyrBody* const first = Keep(it.first.make(*factory_, it.firstAxis));
      VyrBody* const second = Keep(it.second.make(*factory_, it.secondAxis));
      const std::unique_ptr<VyrTopCompatible> unite(VyrCreateCompatibleFull(factory_, nullptr, first, second));
      unite->Run();
      VyrBody* const result = Keep(unite->GetResult());
      EXPECT_EQ(FindFaults(result), "");
      const double common = MeasureCommon(it.first, it.firstAxis, it.second, it.secondAxis);
      // The bound of 3 allows for the coarseness of the grid. The smallest solid in the tables,
      // Cylinder(2), holds about 100, so one that is lost shows clearly.
      EXPECT_NEAR(MeasureVolume(result), it.first.volume + it.second.volume - common, 3);
    }
  }

  // Let the tables write an axis briefly, such as At({4, 4, 0}, -x, z).
  const VyrMathVector x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};  // of space
};

}  // namespace

// Two of the results can be told without counting. The sphere with two seams is the same ball
// twice, so the union has the volume of one. The last ball, of radius 4 about (0, 0, 4), touches
// all six sides of the cube from -4 to 4 and 0 to 8 from inside, so the union has the volume of
// the cube, 512.
TEST_F(Solids, PartIntoTheirRegionsInSpecialPositions) {
  Check({
      {"hole in the middle of a half sphere", kSphere, At({-2, -4, 0}, x, y), kSphere, At({2, 0, 4}, y, x)},
      {"circle across two seams", kSphere, At({2, -4, -4}, z, -y), kSphere, At({4, 2, -2}, x, z)},
      {"one sphere with two seams", kSphere, At({-2, -4, -4}, z, x), kSphere, At({-2, -4, -4}, y, -z)},
      {"curve that begins at a corner", kCone, At({4, 4, -2}, -y, z), kCylinder, At({2, 4, -4}, -z, y)},
      {"apex and base touch from inside", kSphere, At({4, -4, -2}, z, x), kCone, At({4, 0, -2}, -x, -y)},
      {"apex on a corner", kCube, At({-2, 2, 4}, -x, z), kCone, At({-4, -2, -4}, x, z)},
      {"branch that stays long beside an edge", kCylinder, At({4, -2, -4}, y, -x), kSphere, At({0, 2, 0}, -y, -x)},
      {"rim through both poles", kCone, At({0, 0, -2}, -y, z), kSphere, At({0, 0, -2}, -y, -x)},
      {"ball that touches a box from inside", kCube, At({4, 4, 0}, -x, z), kSphere, At({0, 0, 4}, -x, -z)},
  });
}

// As an example of contact, the ring about (4, 0, 0) in the third case reaches down to z = -2. It
// meets that plane in a circle of radius 4, and the bottom of the cube lies in the same plane, so
// the faces touch along a curve without crossing there.
TEST_F(Solids, PartIntoTheirRegionsOnRings) {
  Check({
      {"curve that touches a seam", kSphere, At({2, 2, -2}, -z, -y), kTorus, At({4, 2, 0}, -z, x)},
      {"ring and side of a pin", kTorus, At({-4, -2, 4}, -y, z), kCylinder, At({2, 0, -2}, x, z)},
      {"plane that touches a ring along a circle", kTorus, At({4, 0, 0}, -y, -z), kCube, At({4, 4, -2}, z, x)},
      {"two branches that touch each other", kTorus, At({0, 0, -2}, -y, x), kCylinder, At({-2, -2, 2}, x, y)},
      {"long touch in one point", kTorus, At({-4, 2, 2}, y, z), kCylinder, At({0, 2, -4}, -x, y)},
      {"edges that stay long on a ring, and touch it", kTorus, At({0, 4, 2}, -y, -z), kCube, At({-4, 0, 0}, x, y)},
      {"branches that cross in a pole", kTorus, At({4, 0, 0}, -y, -x), kSphere, At({4, 0, 2}, -y, z)},
      {"branch that leaves a pole along the seam", kTorus, At({2, 0, 0}, -z, x), kSphere, At({-2, 0, -2}, -y, -x)},
      {"branch across a circle of contact", kTorus, At({-2, 4, 4}, -y, -x), kTorus, At({2, 4, 0}, y, z)},
      {"in general position", kTorus, At({-4.6, -1.7, 0}, VyrMathVector(0.6, -0.8, 0), z), kCylinder,
       At({-4.8, 1.3, -0.4}, VyrMathVector(0, 0.6, -0.8), x)},
  });
}

// Offsets of thousandths or less carry these cases, and rounding them would turn them into others.
// The pin that enters a box, for example, ends at y = -2 while the box begins at y = -2.0003: they
// overlap by 0.0003.
TEST_F(Solids, PartIntoTheirRegionsHardlyBesideSpecialPositions) {
  Check({
      {"branch that stops a trifle before a pole", kCylinder, At({2, -4, 0}, z, -x), kSphere, At({-2, 0, 4}, x, y)},
      {"cut that stands still at its end", Cube(6), At({4, 2, -2}, -x, -y), Torus(6), At({0, 4, -4}, -y, -x)},
      {"circle a trifle beside a pole", Cube(6), At({4, -2, -4}, -x, y), kSphere, At({0, 0, -3.99999}, z, -y)},
      {"cut a little more than the resolution beside a rim", Cylinder(2), At({-2, 0, 2}, -z, -x), kCone,
       At({0, -1.9985, 2}, x, -y)},
      {"pin that enters a box by less than the resolution", Cylinder(2), At({4, -4, -2}, y, z), Cube(6),
       At({0, -2.0003, 2}, y, -z)},
      {"ball that enters a pin by less than the resolution", kSphere, At({2, 0, -4}, -y, x), Cylinder(6, 6),
       At({2.0008, 2, 2}, -x, -z)},
      {"sliver of a rim that sticks out", kCone, At({4, 0, 4}, x, y), Cone(6), At({2, -4, 0.004}, -y, z)},
  });
}

// Their sides and rims meet by less than the resolution. That may be refused, but no solid may get lost.
TEST_F(Solids, DoNotFallApartIntoTheirFaces) {
  const Solid thick = Cylinder(3, 5), thin = Cylinder(2, 5);
  // The thick cylinder begins at y = -1. The thin one, of radius 2 about y = 0.9997, reaches to y
  // = -1.0003 and so sticks out by 0.0003.
  const VyrMathAxis thickAxis = At({2, -1, 0}, z, y), thinAxis = At({0, 0.9997, 1}, -y, z);
  VyrBody *const first = Keep(thick.make(*factory_, thickAxis)), *const second = Keep(thin.make(*factory_, thinAxis));
  const std::unique_ptr<VyrTopCompatible> unite(VyrCreateCompatibleFull(factory_, nullptr, first, second));
  try {
    unite->Run();
  } catch (const VyrSubdPropagatePositionIntError&) {
    // A refusal ends the test with success. It is accepted as this one type only; another
    // exception still makes the test fail.
    return;
  }
  const double common = MeasureCommon(thick, thickAxis, thin, thinAxis);
  EXPECT_NEAR(MeasureVolume(Keep(unite->GetResult())), thick.volume + thin.volume - common, 3);
}

TEST_F(Solids, ShareAFaceThatClosesWithoutAnEdge) {
  const auto makeBall = [&] {
    PatchBody parts(*factory_);
    // The face gets the whole sphere and no loop, so there is neither an edge nor a vertex by
    // which the two equal balls could be matched.
    parts.AddFace(factory_->CreateSphere(VyrMathAxis(), 10), {});
    return Keep(parts.MakeSolid());
  };
  VyrBody *const first = makeBall(), *const second = makeBall();
  const std::unique_ptr<VyrTopCompatible> unite(VyrCreateCompatibleFull(factory_, nullptr, first, second));
  unite->Run();
  VyrListPtrVyrCell faces;
  Keep(unite->GetResult())->GetAllCells(faces, 2);
  // Both balls must share one face. Two faces would mean that the coincidence went unnoticed.
  EXPECT_EQ(faces.Size(), 1);
}

// Another box stands on it and uses one of its faces, or it is given twice.
TEST_F(Solids, AreOneWhereTheyUseTheSameCells) {
  VyrBody *const box = Keep(MakeBox(*factory_, {0, 0, 0}, 4, 4, 4)), *const low =
                                                                         Keep(MakeBox(*factory_, {0, 0, 4}, 4, 4, 2));
  const auto unite = [&](VyrBody* first, VyrBody* second) {
    const std::unique_ptr<VyrTopCompatible> op(VyrCreateCompatibleFull(factory_, nullptr, first, second));
    op->Run();
    return Keep(op->GetResult());
  };
  const VyrBody* const both = unite(box, low);
  // Wraps one volume of the united body in a body of its own without copying it, so two bodies
  // made this way have the face between the volumes in common.
  const auto makeBody = [&](int volume) {
    VyrBody* const body = Keep(factory_->CreateBody());
    VyrLump* const lump = body->CreateLump();
    lump->AddCell(CellsOf<VyrVolume>(both)[volume]);
    body->AddDomain(lump);
    return body;
  };
  const struct {
    VyrBody *first, *second;
    double volume;
    // The box holds 64 and the low one on it 32, together 96. Their 6 faces each make 11, as the
    // face between them counts once. The same body given twice stays as it is.
    int faces;
  } cases[] = {{box, box, 64, 6}, {makeBody(1), makeBody(2), 96, 11}, {makeBody(2), unite(box, low), 96, 11}};
  for (const auto& it : cases) {
    const VyrBody* const result = unite(it.first, it.second);
    EXPECT_NEAR(MeasureVolume(result), it.volume, 1e-6);
    EXPECT_EQ(result->GetNbCells(2), it.faces);
  }
}

// Two spheres of fine triangles, the first one about the origin with radius 1.
class FineTriangles : public Solids {
protected:
  // The formula for the common part holds only for spheres that cross, that is when the distance
  // of the centres lies between the difference and the sum of the radii.
  void ExpectUnion(const VyrMathPoint& centre, double radius) {
    SCOPED_TRACE(radius);
    VyrBody *const unit = Make(VyrMathO, 1), *const other = Make(centre, radius);
    const std::unique_ptr<VyrTopCompatible> unite(VyrCreateCompatibleFull(factory_, nullptr, unit, other));
    unite->Run();
    // Two caps.
    const double apart = centre.DistanceTo(VyrMathO), depth = 1 + radius - apart;
    // The volume of the lens between two spheres, one of them with radius 1. With radius 1 for the
    // other as well and a distance of 1, depth is 1 and the lens holds 5 * pi / 12, about 1.31.
    const double common = VyrPI * depth * depth *
                          (apart * apart + 2 * apart * (1 + radius) - 3 * (1 - radius) * (1 - radius)) / (12 * apart);
    // The triangulated bodies hold less than the balls, so their own volumes are measured, while
    // the lens is that of exact spheres. The bound covers this difference: the area of the unit
    // sphere times the sag, about 0.126.
    EXPECT_NEAR(MeasureVolume(Keep(unite->GetResult())), MeasureVolume(unit) + MeasureVolume(other) - common,
                4 * VyrPI * kSag);
  }

private:
  // Sets the fineness of the triangles and the bound in ExpectUnion together. A larger sag gives
  // coarser bodies and a looser check.
  static constexpr double kSag = 0.01;
  VyrBody* Make(const VyrMathPoint& centre, double radius) {
    VyrTopData data;
    const VyrMathAxis axis(centre, {1, 0, 0}, {0, 1, 0}, {0, 0, 1});
    VyrBody* const exact = Keep(MakeSphere(*factory_, axis, radius));
    return Keep(VyrCreatePolyBody(factory_, &data, exact, VyrTessSettings(kSag, VyrMathInfinite, VyrPIBY4)));
  }
};

// The digits of the centre and the radius decide how the triangles meet, so they belong to the
// case just as the name does. The check is the same for each of these tests.
TEST_F(FineTriangles, UniteWhereTheyCutEachOtherBesideACorner) {
  ExpectUnion({0.138623, -0.757343, 0.679898}, 0.570725);
  ExpectUnion({0.967899, -0.365024, -0.894291}, 0.794434);
}

TEST_F(FineTriangles, UniteWhereAnEdgePassesSeveralOthersOfOneCorner) {
  ExpectUnion({0.370768, 0.133064, -0.371131}, 1.003912);
}

TEST_F(FineTriangles, KeepTheCommonPartInTheirUnion) {
  ExpectUnion({-0.442427, -0.939165, 0.447052}, 0.859385);
}

TEST_F(FineTriangles, UniteWhereTheyShareTrianglesOfAFewResolutions) {
  ExpectUnion({-0.226972, 0.045952, 0.010602}, 0.81739);
  ExpectUnion({-0.507786, 0.353047, -0.10041}, 0.519688);
  ExpectUnion({0.022968, -0.290517, -0.388009}, 0.572581);
}

TEST_F(FineTriangles, UniteWhereACutRunsAlongAnEdgeToANearbyCorner) {
  ExpectUnion({-0.382766, -0.888626, -0.346688}, 0.597436);
}

// Right through, or only into the solid.
TEST_F(Solids, KeepTheirVolumeWhenAWavySheetPartsThem) {
  VyrBody* const sheet = Keep(MakeSurfaceBody(*factory_, MakeWavySurface(*factory_, 4, 16, 2), 3, 3));
  const VyrMathAxis axis = At({7, 5, 0.5}, VyrMathVector(0.6, 0, -0.8), VyrMathVector(0, 1, 0));
  // Shifted by 8 along x, to the border of the sheet, so that the sheet ends within the solid and
  // does not divide it.
  const VyrMathAxis atBorder = At({15, 5, 0.5}, VyrMathVector(0.6, 0, -0.8), VyrMathVector(0, 1, 0));
  // An inner edge of this one passes the rim of a cone at little more than the resolution.
  VyrBody* const close = Keep(MakeSurfaceBody(*factory_, MakeWavySurface(*factory_, 5, 16, 2), 2, 2));
  const VyrMathAxis beside = At({12.5054, 9.98499, -1.14297}, VyrMathVector(0.799459, -0.481636, 0.359016),
                                VyrMathVector(0.127589, -0.447867, -0.88495));
  const struct {
    const Solid& solid;
    VyrMathAxis axis;
    int regions;
    VyrBody* sheet;
  } cases[] = {{kCylinder, axis, 2, sheet}, {kCone, axis, 2, sheet},         {kSphere, axis, 2, sheet},
               {kTorus, axis, 2, sheet},    {kCylinder, atBorder, 1, sheet}, {kSphere, atBorder, 1, sheet},
               {kCone, beside, 1, close}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.solid.volume);
    VyrBody* const solid = Keep(it.solid.make(*factory_, it.axis));
    const std::unique_ptr<VyrTopCompatible> unite(VyrCreateCompatibleFull(factory_, nullptr, solid, it.sheet));
    unite->Run();
    VyrBody* const result = Keep(unite->GetResult());
    EXPECT_EQ(FindFaults(result), "");
    // A sheet that goes right through leaves two volumes, one that only enters leaves a single
    // volume.
    EXPECT_EQ(result->GetNbCells(3), it.regions);
    // Takes out the domains that are no solids, so that only the volumes are measured. The loop
    // runs from the last domain to the first, because a removal moves up those behind it.
    for (int i = result->GetNbDomains(); i > 0; --i) {
      if (result->GetDomain(i)->GetDimension() < 3) result->RemoveDomain(result->GetDomain(i), 1);
    }
    // A sheet has no thickness, so the regions add up to the whole solid. No grid is involved
    // here, which allows a far closer bound than in Check.
    EXPECT_NEAR(MeasureVolume(result), it.solid.volume, 1e-2);
  }
}
