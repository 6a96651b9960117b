/*
 * Checks the operator that intersects two bodies of wires, shells or solids. The fixture turns two
 * bodies into an operator, applies options to it, runs it and hands back the resulting body, whose
 * length, domains and journal are then compared with values found by other means: closed forms, a
 * marched grid, or areas before and after a split. Later tests cover options, tangency warnings,
 * refused input, replay from a stream and polyhedral bodies, and end with bodies joined over small
 * gaps. Options have to be set before the run, as a finished operator refuses them, and the
 * journal can only be asked about a result once its run is over.
 */
#include <cmath>

#include "BodyMeasures.h"
#include "Cutting.h"
#include "HybridFactories.h"
#include "HybridTest.h"
#include "JoinedSheets.h"
#include "MovedBody.h"
#include "PatchBody.h"
#include "PrimitiveFactories.h"
#include "SplitFactories.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "VyrCellsOf.h"
#include "VyrCreatePolyBody.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrExtHybIntersect.h"
#include "VyrHybExtrapolationMode.h"
#include "VyrHybIntersect.h"
#include "VyrHybIntersectShellShell.h"
#include "VyrHybSelectionMode.h"
#include "VyrHybSplit.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroReplayContext.h"
#include "VyrKroStream.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathConstants.h"
#include "VyrPlane.h"
#include "VyrPrismBasic.h"
#include "VyrSurLimits.h"
#include "VyrSurface.h"
#include "VyrTessSettings.h"
#include "VyrVertex.h"
#include "WavySheets.h"

namespace {

constexpr double kPi = VyrPI;
const VyrMathAxis kAxis;

class Intersections : public HybridTest {
protected:
  // The caller owns the operator. The pointer is null when an operand is null, while operands that
  // don't fit together raise an error right here.
  std::unique_ptr<VyrHybIntersect> Make(VyrBody* a, VyrBody* b) {
    return std::unique_ptr<VyrHybIntersect>(VyrCreateTopIntersect(factory_, NewData(), a, b));
  }
  using Options = std::function<void(VyrHybIntersect&)>;
  // Builds a fresh operator for each call, so nothing set for one intersection carries over to the
  // next. The operator is gone when this returns, and the callers go on using the result. That
  // result is null if the bodies have nothing in common.
  VyrBody* Intersect(VyrBody* a, VyrBody* b, const Options& setOptions = {}) {
    const std::unique_ptr<VyrHybIntersect> op = Make(a, b);
    if (setOptions) setOptions(*op);
    return Run(*op, {a, b});
  }
  // New edges and free vertices come from cells of both inputs.
  void ExpectOriginsInBoth(const VyrBody* result, const VyrListPtrVyrBody& inputs) {
    for (int i = 1; i <= result->GetNbDomains(); ++i) {
      for (int k = 1; k <= result->GetDomain(i)->GetNbCells(); ++k) {
        VyrListPtrVyrGeometry origins;
        journal_->FindFirsts(result->GetDomain(i)->GetCell(k), origins, 1);
        for (const VyrBody* input : inputs) {
          EXPECT_TRUE(std::any_of(origins.begin(), origins.end(), [&](const VyrGeometry* origin) {
            // The cast relies on the journal naming only cells as origins of these results.
            return static_cast<const VyrCell*>(origin)->IsIn(input);
          }));
        }
      }
    }
  }
};

// One row of the table of closed forms. The functions build the bodies anew for each run, so that
// no run sees bodies which an earlier one has used.
struct Case {
  const char* name;
  std::function<VyrBody*(VyrGeoFactory&)> first, second;
  // The domains of dimension 1 and the remaining ones, which are free vertices. Both zero means
  // that no result is expected at all.
  int wires, points;
  double length;
};

const VyrMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

// The third direction is the cross product of the other two, so the axis is right-handed. With kY
// and kZ it is kX, which lays a cylinder along x.
VyrMathAxis AxisAt(const VyrMathPoint& origin, const VyrMathVector& x, const VyrMathVector& y) {
  return VyrMathAxis(origin, x, y, x ^ y);
}

TEST_F(Intersections, HaveTheLengthsAndCountsOfClosedForms) {
  const auto box = [](VyrGeoFactory& f) { return MakeBox(f, {0, 0, 0}, 10, 10, 10); };
  const auto level = [](double z) {
    return [z](VyrGeoFactory& f) { return MakeSheet(f, {-20, -20, z}, {40, 0, 0}, {0, 40, 0}); };
  };
  // Stands around the z axis from -10 to 10, so the planes at 0 and 4 cut it well between its
  // ends.
  const auto cylinder = [](VyrGeoFactory& f) { return MakeCylinder(f, AxisAt({0, 0, -10}, kX, kY), 3, 20); };
  const auto sphere = [](VyrGeoFactory& f) { return MakeSphere(f, kAxis, 5); };
  const auto line = [](VyrMathPoint a, VyrMathPoint b) {
    return [a, b](VyrGeoFactory& f) { return MakePolyline(f, {a, b}); };
  };
  const auto circle = [](double x, double radius) {
    return [x, radius](VyrGeoFactory& f) { return MakeArcs(f, AxisAt({x, 0, 0}, kX, kY), radius, 0, 2 * kPi); };
  };
  // An ellipse with the half axes a and b has the length 4aE(m) with m = 1 - b²/a². Equal
  // cylinders of radius 3 meet in two ellipses with a = 3√2 and b = 3, hence m = 1/2 and 8 * 3√2 *
  // E for both, about 45.84.
  constexpr double kEllipse = 1.3506438810476755;  // complete elliptic integral E(1/2)
  // Lengths follow from elementary geometry. The sphere of radius 5 cut at z = 3 gives a circle of
  // radius √(25 - 9) = 4, so 8π. The cone has shrunk from radius 6 to 4 at a third of its height,
  // so 8π again. The torus has equators of radius 10 and 6, together 32π. Curves that cross each
  // other are parted at the crossing: two ellipses through two common points make four wires, and
  // the two lines of the saddle make four arms of 10√2.
  const Case cases[] = {
      {"boxes that overlap at a corner", box,
       [](VyrGeoFactory& f) {
         // The common cube reaches from 5 to 10 in each direction. The two skins meet in six of
         // its edges, 6 * 5 = 30, which form one closed wire.
         return MakeBox(f, {5, 5, 5}, 10, 10, 10);
       },
       1, 0, 30},
      {"plane through a box", box, level(4), 1, 0, 40},
      {"plane across a cylinder", cylinder, level(4), 1, 0, 6 * kPi},
      {"cylinders at right angles", cylinder,
       [](VyrGeoFactory& f) {
         return MakeCylinder(f, AxisAt({-10, 0, 0}, kY, kZ), 3, 20);
       },
       4, 0, 8 * 3 * std::sqrt(2) * kEllipse},
      {"plane across a cone", [](VyrGeoFactory& f) { return MakeCone(f, kAxis, 6, 12); }, level(4), 1, 0, 8 * kPi},
      {"plane across a sphere", sphere, level(3), 1, 0, 8 * kPi},
      {"spheres", sphere,
       [](VyrGeoFactory& f) {
         return MakeSphere(f, AxisAt({0, 6, 0}, kX, kY), 5);
       },
       1, 0, 8 * kPi},
      {"equator of a torus", [](VyrGeoFactory& f) { return MakeTorus(f, kAxis, 8, 2); }, level(0), 2, 0, 32 * kPi},
      {"plane through a saddle", [](VyrGeoFactory& f) { return MakeSaddle(f, 20, 10); }, level(0), 4, 0,
       40 * std::sqrt(2)},
      {"sphere that touches a plane", sphere, level(5), 0, 1, 0},
      {"cylinder that touches a plane", cylinder,
       [](VyrGeoFactory& f) {
         return MakeSheet(f, {3, -9, -20}, {0, 18, 0}, {0, 0, 40});
       },
       1, 0, 20},
      {"coplanar faces", level(0),
       [](VyrGeoFactory& f) {
         // The sheets share the square from 15 to 20, and the result is its border, 4 * 5 = 20,
         // not the common area.
         return MakeSheet(f, {15, 15, 0}, {10, 0, 0}, {0, 10, 0});
       },
       1, 0, 20},
      {"coplanar faces that meet in a corner", level(0),
       [](VyrGeoFactory& f) {
         return MakeSheet(f, {20, 20, 0}, {10, 0, 0}, {0, 10, 0});
       },
       0, 1, 0},
      {"line in the plane of a sheet up to its side", level(0), line({20, 5, 0}, {30, 8, 0}), 0, 1, 0},
      {"bodies apart", box, level(11), 0, 0, 0},
      {"line through a sphere", line({-9, 0, 3}, {9, 0, 3}), sphere, 0, 2, 0},
      {"line that touches a sphere", line({-9, 0, 5}, {9, 0, 5}), sphere, 0, 1, 0},
      {"line that enters a face", line({-30, 1, 0}, {5, 1, 0}), level(0), 1, 0, 25},
      {"line that lies in a face", line({-3, 1, 0}, {5, 1, 0}), level(0), 1, 0, 8},
      {"circle along a cylinder", circle(0, 3), cylinder, 1, 0, 6 * kPi},
      {"lines that cross", line({-5, 0, 0}, {5, 0, 0}), line({0, -5, 0}, {0, 5, 0}), 0, 1, 0},
      {"lines that overlap", line({-5, 0, 0}, {5, 0, 0}), line({9, 0, 0}, {2, 0, 0}), 1, 0, 3},
      {"line through a circle", line({-9, 1, 0}, {9, 1, 0}), circle(0, 5), 0, 2, 0},
      {"circles that touch", circle(0, 3), circle(5, 2), 0, 1, 0},
      {"lines apart", line({-5, 0, 0}, {5, 0, 0}), line({0, -5, 1}, {0, 5, 1}), 0, 0, 0},
  };
  for (const Case& it : cases) {
    // Each pair runs in both orders, as the count and length of the result must not depend on
    // which body comes first.
    for (const bool exchanged : {false, true}) {
      SCOPED_TRACE(std::string(it.name) + (exchanged ? ", exchanged" : ""));
      VyrBody *a = Keep(it.first(*factory_)), *b = Keep(it.second(*factory_));
      if (exchanged) std::swap(a, b);
      const VyrBody* const result = Intersect(a, b);
      // Bodies without anything in common give a null result rather than an empty body. The sum is
      // zero only for such rows.
      EXPECT_EQ(result != nullptr, it.wires + it.points > 0);
      if (!result) continue;
      int wires = 0;
      for (int i = 1; i <= result->GetNbDomains(); ++i) wires += result->GetDomain(i)->GetDimension() == 1;
      EXPECT_EQ(wires, it.wires);
      EXPECT_EQ(result->GetNbDomains() - wires, it.points);
      EXPECT_NEAR(MeasureLength(result), it.length, 1e-3);
      ExpectOriginsInBoth(result, {a, b});
    }
  }
}

// Length of the section of a surface by a plane, from the sides of the plane on which the nodes of a fine grid lie.
double MarchSection(const VyrSurface& surface, const VyrMathPoint& origin, const VyrMathVector& normal) {
  constexpr int kSteps = 300;
  const VyrSurLimits limits = surface.GetLimits();
  std::vector<VyrMathPoint> points;
  for (int j = 0; j <= kSteps; ++j) {
    for (int i = 0; i <= kSteps; ++i) {
      // std::lerp gives exactly the limits at the ratios 0 and 1, so the outermost nodes lie on
      // the border of the surface and never beyond it.
      const auto at = [](double ratio, double low, double high) { return std::lerp(low, high, ratio / kSteps); };
      points.push_back(surface.EvalPoint({at(i, limits.GetLow().GetU(), limits.GetHigh().GetU()),
                                          at(j, limits.GetLow().GetV(), limits.GetHigh().GetV())}));
    }
  }
  double length = 0;
  // Adds the piece of the section inside one triangle. If its corners lie on both sides of the
  // plane, exactly two of its sides are crossed, otherwise none.
  const auto cross = [&](int a, int b, int c) {
    std::vector<VyrMathPoint> ends;
    for (const auto& [from, to] : {std::pair(a, b), std::pair(b, c), std::pair(c, a)}) {
      const double x = (points[from] - origin) * normal, y = (points[to] - origin) * normal;
      // A corner in the plane counts as being below it, so a section through a node is not counted
      // twice. As one distance is above zero and the other is not, x - y can't be zero. With x = 3
      // and y = -1 the crossing lies at 3/4 of the side.
      if ((x > 0) != (y > 0)) ends.push_back(points[from] + (points[to] - points[from]) * (x / (x - y)));
    }
    if (ends.size() == 2) length += ends[0].DistanceTo(ends[1]);
  };
  for (int j = 0; j < kSteps; ++j) {
    for (int i = 0; i < kSteps; ++i) {
      // Nodes are stored row by row with kSteps + 1 nodes in each, so the node above is one full
      // row further on. The loops stop before the last node, which has no cell behind it.
      const int corner = j * (kSteps + 1) + i, above = corner + kSteps + 1;
      // Both triangles of a cell use the same diagonal, from corner + 1 to above, so the section
      // passes from one to the other without a break.
      cross(corner, corner + 1, above);
      cross(corner + 1, above + 1, above);
    }
  }
  return length;
}

TEST_F(Intersections, OfEverySurfaceHaveTheLengthOfItsSection) {
  for (const auto& [name, surface] : MakeSurfaceSamples(*factory_)) {
    SCOPED_TRACE(name);
    if (name == "plane") {  // has no end
      Keep(surface);
      continue;
    }
    VyrBody* const shell = Keep(MakeSurfaceBody(*factory_, surface, 3, 2));
    VyrSurParam middle;
    // A point off the middle in both parameters, so that the cut does not run along a symmetry of
    // the surface.
    middle.SetParam(0.43, 0.57, surface->GetLimits().GetLow(), surface->GetLimits().GetHigh());
    const VyrMathPoint origin = surface->EvalPoint(middle);
    const VyrMathVector u(300, 40, 70), v(-60, 200, 160);
    // The centre of the sheet is a point of the surface, so there is always something to find. The
    // sheet has sides of about 311 and 263 and must reach over the whole sample, because the
    // length it is compared with comes from an endless plane.
    VyrBody* const sheet = Keep(MakeSheet(*factory_, origin - u * 0.5 - v * 0.5, u, v));
    const VyrBody* const result = Intersect(shell, sheet);
    ASSERT_TRUE(result);
    const double length = MarchSection(*surface, origin, u ^ v);
    // The tolerance is a share of the length, since the samples differ in size and the marched
    // length is itself made of chords.
    EXPECT_NEAR(MeasureLength(result), length, 1e-3 * length);
    ExpectOriginsInBoth(result, {shell, sheet});
  }
}

// The sheet leans into the rod by less than the resolution. The section runs on both sides of the dip, and over its
// ends.
TEST_F(Intersections, FollowATouchUpToARim) {
  const VyrMathAxis axis({0, 0, 0}, {0.8, 0.6, 0}, {-0.6, 0.8, 0}, {0, 0, 1});
  VyrBody* const rod = Keep(MakeFreeShells(MakeCylinder(*factory_, axis, 4, 11)));
  // The sheet starts at the height 1 with a depth of 1.4e-4 in the rod and leans outwards by 1e-5
  // over 15. At the rim of the rod, at the height 11, the depth is still about 1.33e-4, so the dip
  // doesn't close before it.
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {4 - 1.4e-4, -10, 1}, {0, 20, 0}, {1e-5, 0, 15}));
  // A plane at the depth d cuts a circle of radius r in a chord of about 2√(2rd). With the mean
  // depth 1.37e-4 that is 0.066, so two sides of 10 and two such ends make about 20.13.
  EXPECT_NEAR(MeasureLength(Intersect(rod, sheet)), 2 * (10 + 2 * std::sqrt(2 * 4 * 1.37e-4)), 0.001);
}

// The second body has the box's own roof, and a plate through the box. The result can cut the box as it stands.
TEST_F(Intersections, OfBodiesThatShareCells) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrBody* const other = Keep(MakeSheet(*factory_, {-5, -5, 4}, {20, 0, 0}, {0, 20, 0}));
  VyrShell* const roof = other->CreateShell();
  // Adds the very face of the box, not a copy of it, so the two bodies have a cell in common and
  // not just the same geometry.
  roof->AddCell(CellAt<VyrFace>(box, {5, 5, 10}));
  other->AddDomain(roof);
  for (const bool exchanged : {false, true}) {
    VyrBody* const result = exchanged ? Intersect(other, box) : Intersect(box, other);
    ASSERT_TRUE(result);
    // The plate at z = 4 gives 40 around the walls, and the shared roof gives its own border of
    // 40.
    EXPECT_NEAR(MeasureLength(result), 80, 1e-6);
    ExpectOriginsInBoth(result, {box, other});
    const CutCopy copy(box, result);
    // The two closed wires part the skin of the box into the roof, the walls above the plate, and
    // the walls below it with the floor. The area stays 6 * 100, so no piece is lost or doubled.
    ASSERT_EQ(copy.GetPacks().size(), 3U);
    EXPECT_NEAR(MeasureArea(copy.GetBody()), 600, 1e-6);
  }
  VyrBody* const wire = Keep(factory_->CreateBody());
  VyrWire* const edges = wire->CreateWire();
  // The wire holds an edge of the box itself, so the whole edge of length 10 has to come back.
  edges->AddCell(CellAt<VyrEdge>(box, {5, 0, 10}));
  wire->AddDomain(edges);
  const VyrBody* const result = Intersect(wire, box);
  ASSERT_TRUE(result);
  EXPECT_NEAR(MeasureLength(result), 10, 1e-6);
  ExpectOriginsInBoth(result, {box, wire});
}

TEST_F(Intersections, OfFrozenBodiesAreTheSameForOlderModels) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {5, 5, 4}, {10, 0, 0}, {0, 10, 0}));
  VyrBody* const lines = Keep(MakePolyline(*factory_, {{-5, 5, 10}, {5, 5, 10}}));
  // Frozen before the first run, so each level starts from the same bodies.
  for (VyrBody* body : {box, sheet, lines}) body->Freeze();
  for (const short level : {short{7000}, VyrKroVersionLevel_Intersect_Journal_Vertex,
                            VyrKroVersionLevel_Intersect_NewReplaceOperands, VyrNewestKroLevel}) {
    SCOPED_TRACE(level);
    // Takes effect for the operators made after it, and each call of Intersect makes its own.
    level_->SetLevel(level);
    // The sheet covers x and y from 5 to 15, so it meets the walls x = 10 and y = 10 along 5 each.
    // The line below runs in the roof from x = 0 to 5.
    EXPECT_NEAR(MeasureLength(Intersect(box, sheet)), 10, 1e-6);
    EXPECT_NEAR(MeasureLength(Intersect(lines, box)), 5, 1e-6);
  }
}

// The result of each row stands on a grid of crossing lines and sheets.
TEST_F(Intersections, ObeyTheirOptions) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrBody* const lines = Keep(MakePolyline(*factory_, {{-5, 5, 10}, {5, 5, 10}}));
  VyrBody* const twoShells = Keep(MakeSheet(*factory_, {-5, -5, 4}, {20, 0, 0}, {0, 20, 0}));
  VyrBody* const second = Keep(MakeSheet(*factory_, {-5, -5, 6}, {20, 0, 0}, {0, 20, 0}));
  VyrDomain* const upper = second->GetDomain(1);
  // The domain now belongs to both bodies, and the same pointer later picks it out as the only one
  // to intersect. The sections at z = 4 and z = 6 have 40 each, so 80 falls to 40.
  twoShells->AddDomain(upper);
  EXPECT_NEAR(MeasureLength(Intersect(box, twoShells)), 80, 1e-6);
  EXPECT_NEAR(MeasureLength(Intersect(box, twoShells, [&](auto& op) { op.SetSecondDomainToIntersect(upper); })), 40,
              1e-6);

  // The line lies in the roof from x = 0 to 5 and would give one wire. This mode leaves the two
  // ends of that wire as free vertices.
  const VyrBody* const ends = Intersect(lines, box, [](auto& op) { op.SetBoundaryResultMode(5); });
  EXPECT_EQ(ends->GetNbDomains(), 2);
  EXPECT_EQ(ends->GetDimension(), 0);
  // A closed wire has no ends, and two shells keep their wires.
  VyrBody* const ring = Keep(MakeArcs(*factory_, AxisAt({5, 5, 10}, kX, kY), 2, 0, 2 * kPi));
  for (VyrBody* const other : {ring, twoShells}) {
    EXPECT_EQ(Intersect(other, box, [](auto& op) { op.SetBoundaryResultMode(1); })->GetDimension(), 1);
  }
}

// One list for each region in which the shells coincide.
TEST_F(Intersections, ListTheBordersOfCommonRegions) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrBody* const other = Keep(MakeBox(*factory_, {2, 2, 0}, 4, 4, 10));
  const std::unique_ptr<VyrHybIntersect> op = Make(box, other);
  // The cast holds because both operands are solids bounded by shells, for which the operator has
  // the shell extension. The lists are filled during the run, so they have to be asked for before
  // it.
  auto& extension = static_cast<VyrHybIntersectShellShell&>(*op->GetExtensible());
  extension.SetFillConfusionBordersList(1);
  const VyrBody* const result = Run(*op, {box, other});
  VyrListPtrKroVoidP lists;
  extension.GetConfusionBordersList(lists);
  // The smaller box is as high as the larger one and stands inside it, so they coincide in a
  // square of 4 by 4 on the floor and in another on the roof.
  ASSERT_EQ(lists.Size(), 2);
  for (void* const list : lists) {
    // The lists come as bare pointers and belong to the caller, who has to delete them. The edges
    // in them still belong to the result.
    const std::unique_ptr<VyrListPtrVyrEdge> border(static_cast<VyrListPtrVyrEdge*>(list));
    ASSERT_EQ(border->Size(), 4);
    for (const VyrEdge* edge : *border) {
      EXPECT_TRUE(edge->IsIn(result));
      EXPECT_NEAR(edge->GetLength(), 4, 1e-6);
    }
  }
}

TEST_F(Intersections, ReduceTheirCurvesToOneSurface) {
  VyrBody* const cylinder = Keep(MakeCylinder(*factory_, kAxis, 3, 20));
  // The sheet rises from z = 4 to 9 over a width of 18, so it crosses the cylinder between about
  // 5.7 and 7.3, away from both of its ends.
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-9, -9, 4}, {18, 0, 5}, {0, 18, 0}));
  const auto result = Intersect(cylinder, sheet, [&](auto& op) { op.SetSingleSupportMode(1, sheet); });
  for (const VyrEdge* edge : VyrCellsOf<VyrEdge>(result)) {
    // A single curve per edge, and it lies on the surface of the sheet that was named as the
    // reference, not on the cylinder.
    EXPECT_EQ(edge->GetCurve()->GetNbCurves(), 1);
    // Lists of this library count from 1, so this is the first and only face of the sheet.
    EXPECT_TRUE(edge->IsOnSurface(VyrCellsOf<VyrFace>(sheet)[1]->GetSurface()));
  }
}

TEST_F(Intersections, TellWhereTheInputsTouch) {
  VyrBody* const cylinder = Keep(MakeCylinder(*factory_, AxisAt({0, 0, -10}, kX + kY, kY - kX), 3, 20));
  VyrBody* const plate = Keep(MakeSheet(*factory_, {3, -9, -20}, {0, 18, 0}, {0, 0, 40}));
  VyrBody* const across = Keep(MakeSheet(*factory_, {-9, -9, 0}, {18, 0, 0}, {0, 18, 0}));
  VyrBody* const ring = Keep(MakeArcs(*factory_, kAxis, 3, 0, 2 * kPi));
  VyrBody* const tangent = Keep(MakePolyline(*factory_, {{3, -5, 0}, {3, 5, 0}}));
  VyrBody* const secant = Keep(MakePolyline(*factory_, {{1, -5, 0}, {1, 5, 0}}));
  // The number of tangent cells also decides the rest: with zero there is no warning and no
  // tangent result. The support shell is null unless a row names one, and the wires of that row
  // both lie in it.
  const struct {
    const char* name;
    VyrBody *first, *second;
    int cells;
    VyrShell* support = nullptr;
  } cases[] = {{"shells that touch", cylinder, plate, 2},
               {"shells that cross", cylinder, across, 0},
               {"wires that touch", ring, tangent, 1},
               {"wires that touch on a shell", ring, tangent, 1, ShellOf(across)},
               {"wires that cross", ring, secant, 0}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    const std::unique_ptr<VyrHybIntersect> op = Make(it.first, it.second);
    // Has to come before the run, as the warning is put together there.
    op->SetWarningMode(701);
    op->SetOnShellMode(it.support, it.support != nullptr);
    Run(*op, {it.first, it.second});
    VyrListPtrVyrCell cells;
    EXPECT_EQ(op->GetTangentDesignCells(cells), it.cells);
    EXPECT_EQ(op->IsResultTangentDesign(), it.cells > 0);
    // The caller owns the warning, and the early exit below releases it as well.
    const std::unique_ptr<VyrError> warning(op->GetWarning());
    ASSERT_EQ(warning != nullptr, it.cells > 0);
    if (!warning) continue;
    VyrListPtrVyrKroDiagnosis diagnoses;
    warning->GetDiagnosisList(diagnoses, 1);
    ASSERT_EQ(diagnoses.Size(), 1);
    EXPECT_STREQ(diagnoses[1]->GetMsgId(), "TopOpInHybOpWarningTangentDesignCells_ERR_6611");
    VyrListPtrVyrBody located, others;
    diagnoses[1]->GetLocation(located, others);
    VyrListPtrVyrCell shown;
    // The diagnosis shows the tangent cells in a body of its own. Its cells of the same dimension
    // must be the cells that the operator lists, in the same order. The first cell can be asked
    // because a warning means there is at least one.
    Keep(located[1])->GetAllCells(shown, cells[1]->GetDimension());
    EXPECT_EQ(shown, cells);
  }
}

TEST_F(Intersections, RefuseWhatDoesNotFit) {
  constexpr char kUnexpected[] = "TopOpIntHybOpUnexpectedOperatorInput_ERR_7550";
  constexpr char kTooLate[] = "TopOpIntHybOpInvalidRunManagement_ERR_7551";
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-5, -5, 4}, {20, 0, 0}, {0, 20, 0}));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{-5, 5, 5}, {15, 5, 5}}));
  VyrBody* const point = Keep(MakePointBody(*factory_, {0, 0, 0}));
  VyrBody* const empty = Keep(factory_->CreateBody());
  // A missing operand is no error but gives no operator, so callers have to test the pointer.
  EXPECT_EQ(Make(box, nullptr), nullptr);
  // The same body twice, a body of a lone point and a body without domains are all refused at
  // creation, before any run.
  for (VyrBody* const other : {box, point, empty}) {
    EXPECT_EQ(GetErrorOf([&] { Make(box, other); }), kUnexpected);
  }
  // The domain of another dimension; then the same operator does its work after all, but for shells.
  const struct {
    VyrBody *first, *second;
    VyrDomain* wrong;
    bool isDone;
  } cases[] = {{sheet, box, line->GetDomain(1), true},
               {line, box, sheet->GetDomain(1), false},
               {line, Keep(MakePolyline(*factory_, {{5, -5, 5}, {5, 15, 5}})), sheet->GetDomain(1), false}};
  for (const auto& it : cases) {
    const std::unique_ptr<VyrHybIntersect> op = Make(it.first, it.second);
    // The setter takes the unfit domain without complaint, and the error comes only with the run.
    op->SetFirstDomainToIntersect(it.wrong);
    EXPECT_EQ(GetErrorOf([&] { op->Run(); }), kUnexpected);
    // For wires, a run refused for its domain doesn't use up the operator: without that domain it
    // runs. For shells the failed run counts as the one run, and the next attempt is already too
    // late.
    if (!it.isDone) {
      op->SetFirstDomainToIntersect(nullptr);
      EXPECT_TRUE(Run(*op, {it.first, it.second}));
    }
    // By now each operator has had its run, so a further run and a change of options are refused
    // with the same error.
    EXPECT_EQ(GetErrorOf([&] { op->Run(); }), kTooLate);
    EXPECT_EQ(GetErrorOf([&] { op->SetBoundaryResultMode(1); }), kTooLate);
  }
}

TEST_F(Intersections, ReplayToAnEqualResult) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-5, -5, 4}, {20, 0, 0}, {0, 20, 0}));
  VyrBody* const line = Keep(MakePolyline(*factory_, {{2, 5, 4}, {15, 5, 4}}));
  VyrBody* const cross = Keep(MakePolyline(*factory_, {{5, 0, 4}, {5, 15, 4}}));
  const struct {
    VyrBody *first, *second;
    // Each row sets other options, so that the replay has to carry domains, modes, a reference
    // body and a support shell, and not only the operands.
    Options setOptions;
  } cases[] = {{box, sheet,
                [&](auto& op) {
                  op.SetSecondDomainToIntersect(sheet->GetDomain(1));
                  op.SetSingleSupportMode(1, sheet);
                  op.SetBooleanOperationWillFollow(2);
                }},
               {line, sheet, [](auto& op) { op.SetBoundaryResultMode(1); }},
               {line, cross, [&](auto& op) {
                  op.SetOnShellMode(ShellOf(sheet), 1);
                  op.SetWarningOnTangentDesign(1);
                }}};
  for (const auto& it : cases) {
    const std::unique_ptr<VyrHybIntersect> op = Make(it.first, it.second);
    it.setOptions(*op);
    // The options have to be in place before this, since the replay is compared with a run of this
    // very operator.
    ExpectSameReplay(*op, {it.first, it.second});
  }
}

// Version 2 told first whether there is an object, and had the reference body only for the mode 1.
TEST_F(Intersections, OfOldRecordsKeepWhatTheyHeld) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-5, -5, 4}, {20, 0, 0}, {0, 20, 0}));
  const std::unique_ptr<VyrHybIntersect> op = Make(box, sheet);
  VyrKroStream stream;
  op->RequireDefinitionOfInputAndOutputObjects();
  // The qualified call writes only the part of the base class. The part of the intersection
  // follows by hand in the layout of version 2, so the order of these writes is the format itself
  // and must not change.
  op->GetExtensible()->VyrExtTopOperator::WriteInput(stream);
  long position = 0;
  short version = 0;
  stream.OpenWriteStreamHeader(position, version);
  stream.WriteShort(2, "iVersion");
  // A flag without an object behind it. The next flag is true and so is followed by its domain.
  stream.WriteBoolean(false, "IsDomain1ToIntersect");
  stream.WriteBoolean(true, "IsDomain2ToIntersect");
  stream.WriteObject(sheet->GetDomain(1), "Domain2ToIntersect");
  stream.WriteBoolean(false, "IsShellSupport");
  // Five modes in a fixed order. The single 1 comes back as the boundary mode, and the values 2 as
  // the single support mode and the one for a following boolean operation. The support mode is not
  // 1, so no reference body is written after them.
  for (const int option : {0, 1, 0, 2, 2}) stream.WriteLong(option);
  stream.CloseWriteStreamHeader(position, version);

  VyrKroReplayContext context(factory_);
  stream.Rewind(&context);
  const std::unique_ptr<VyrHybIntersect> loaded(VyrExtHybIntersect::Load(stream, 1, 2));
  ASSERT_TRUE(loaded);
  EXPECT_EQ(loaded->GetBoundaryResultMode(), 1);
  EXPECT_EQ(loaded->IsBooleanOperationWillFollow(), 2);
  // Starts with a body, so that the null expected below shows that the call has overwritten it.
  VyrBody* reference = box;
  EXPECT_EQ(loaded->GetSingleSupportMode(reference), 2);
  EXPECT_EQ(reference, nullptr);
  // The restored operator still has to work: the box cut by the sheet at z = 4 gives 40.
  loaded->Run();
  EXPECT_NEAR(MeasureLength(Keep(loaded->GetResult())), 40, 1e-6);
}

TEST_F(Intersections, OfPolyhedralBodies) {
  const VyrTessSettings fine(0.01, VyrMathInfinite, VyrPIBY4);
  // Both the exact body and its polyhedral copy are kept for the length of the test.
  const auto makePoly = [&](VyrBody* exact) { return Keep(VyrCreatePolyBody(factory_, &data_, Keep(exact), fine)); };
  VyrBody* const ball = makePoly(MakeSphere(*factory_, kAxis, 5));
  VyrBody* const sheet = makePoly(MakeSheet(*factory_, {-9, -9, 3}, {18, 0, 0}, {0, 18, 0}));
  VyrBody* const line = makePoly(MakePolyline(*factory_, {{-9, 0, 3}, {9, 0.5, 3}}));
  // An exact body may only be a whole plane.
  VyrBody* const plane = Keep(factory_->CreateBody());
  VyrShell* const shell = plane->CreateShell();
  // A plane given no limits, hence a face without borders.
  shell->AddCell(plane->CreateFace(factory_->CreatePlane(VyrMathPlane({0, 0, 3}, kX, kY))));
  plane->AddDomain(shell);
  for (VyrBody* const other : {sheet, plane}) {
    const VyrBody* const section = Intersect(ball, other);
    ASSERT_EQ(section->GetNbDomains(), 1);
    EXPECT_TRUE(section->IsPolyhedral() && section->GetDomain(1)->IsClosed());
    // The section is a polygon near the circle of radius 4, so its length only comes close to 8π,
    // and the tolerance is much wider than for exact bodies.
    EXPECT_NEAR(MeasureLength(section), 8 * kPi, 0.05);
  }
  // The mixture with an exact body that is not a plane is refused.
  EXPECT_EQ(GetErrorOf([&] {
              Make(ball, Keep(MakeBox(*factory_, {0, 0, 0}, 9, 9, 9)))->Run();
            }),
            "TopOpIntNotImplemented");
  EXPECT_EQ(Intersect(ball, line)->GetNbDomains(), 2);
}

TEST_F(Intersections, GoOnOverTheGapsOfJoinedSheets) {
  // A positive gap leaves the sheets apart, a negative one lets them overlap. Both are below the
  // tolerance of 0.1 with which they are joined.
  for (const double gap : {0.05, -0.01}) {
    VyrListPtrVyrBody sheets = MakeWavySheets(*factory_, 2, 10, gap);
    for (VyrBody* const sheet : sheets) Keep(sheet);
    VyrBody* const panel = Keep(JoinSheets(sheets, 0.1));
    // At a right angle, at a slant and nearly along the gap.
    for (const auto& [x, y, way] :
         {std::tuple(-5.0, 1.0, VyrMathVector(30, 0, 0)), {-5.0, 1.0, {30, 10, 0}}, {9.0, -5.0, {4, 30, 0}}}) {
      SCOPED_TRACE(gap);
      VyrBody* const cutter = Keep(MakeSheet(*factory_, {x, y, -10}, way, {0, 0, 20}));
      const VyrBody* const section = Intersect(panel, cutter);
      ASSERT_TRUE(section);
      EXPECT_EQ(section->GetNbDomains(), 1) << way.GetY();
      double area = 0;
      // The two sides of the cut together must have the area of the panel. A section that stopped
      // at the joint would leave the panel uncut, and then the sum could not come out right.
      for (const VyrHybSelectionMode side : {POSITIVE_POSITIVE_SIDE, NEGATIVE_POSITIVE_SIDE}) {
        const std::unique_ptr<VyrHybSplit> split(
            VyrCreateTopSplitShell(factory_, NewData(), panel, cutter, side, NO_EXTRAPOLATION));
        area += MeasureArea(Run(*split, {panel, cutter}));
      }
      EXPECT_NEAR(area, MeasureArea(panel), 0.05) << way.GetY();
    }
  }
}

// The section lies so flat to the roof or the floor that it meets the two sides of the joints there far apart.
TEST_F(Intersections, CrossABoxOfJoinedSheetsAtFlatAngles) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 30, 20, 10));
  VyrBody* const joined = Keep(JoinShiftedFaces(box));
  const struct {
    VyrMathVector along, across;
    double width, height, slope, end;  // the cut starts at the height and leaves the box through its end
  } cases[] = {{{1, 0, 0}, {0, 1, 0}, 20, 9.316, 0.07, 10},
               {{0, 1, 0}, {1, 0, 0}, 30, 1, -0.07, 0},
               {{0, 1, 0}, {1, 0, 0}, 30, 0.5, -0.05, 0}};
  for (const auto& it : cases) {
    const VyrMathVector way = it.along + VyrMathVector(0, 0, it.slope);
    // Starts 60 before the origin in both directions and is 120 wide, so the sheet reaches out of
    // the box on all sides while still passing through the given height at the wall.
    const VyrMathPoint corner = VyrMathPoint(0, 0, it.height) + way * -60 + it.across * -60;
    const VyrBody* const section = Intersect(joined, Keep(MakeSheet(*factory_, corner, way * 120, it.across * 120)));
    ASSERT_TRUE(section);
    EXPECT_EQ(section->GetNbDomains(), 1) << it.slope;
    // The way to the roof or floor, measured along the slope. In the first row (10 - 9.316) / 0.07
    // = 9.77, stretched by √(1 + 0.07²) to 9.80, so the closed section has 2 * (20 + 9.80) = 59.6.
    // Falling cuts have a negative height and slope, and the signs cancel.
    const double length = way.Norm() * (it.end - it.height) / it.slope;
    EXPECT_NEAR(MeasureLength(section), 2 * (it.width + length), 0.1);
  }
}

// The roof reaches out beyond the wall below it, and both lines of the section are one there.
TEST_F(Intersections, EndWhereASolidHasNoWidthLeft) {
  constexpr double kWidth = 0.0006;
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO, kX, kY));
  std::vector<VyrSurParam> corners;
  // The last two corners make a spike that runs out to x = -1 and is only 0.0006 high at its root,
  // where x = 0.
  for (const auto& [x, y] : {std::pair(0.0, 0.0), {10.0, 0.0}, {10.0, 10.0}, {-1.0, 10.0}, {0.0, 10 - kWidth}})
    corners.emplace_back(x, y, plane);
  PatchBody profile(*factory_);
  profile.AddFace(plane, {profile.MakePolygon(plane, corners)});
  VyrPrismBasic prism(factory_, NewData(), Keep(profile.MakeShell()), kZ, 0, 10);
  prism.SetSurfacicResult(0);
  prism.Run();
  VyrBody* const body = Keep(MakeFreeShells(prism.GetResult()));
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {-20, -20, 5}, kX * 40, kY * 40));
  const VyrBody* const section = Intersect(body, sheet);
  ASSERT_TRUE(section);
  ASSERT_EQ(section->GetNbDomains(), 1);
  EXPECT_TRUE(section->GetDomain(1)->IsClosed());
  // The spike adds nothing: its two lines, about 1 long each, would bring the length to 42, but
  // the wire closes at its root and keeps the 40 of the square.
  EXPECT_NEAR(MeasureLength(section), 40, 2 * kWidth);
  // A cut parts both walls there, also in models of older levels.
  const auto older = VyrRef<VyrSoftwareConfiguration>::Adopt(new VyrSoftwareConfiguration(1000));
  for (VyrSoftwareConfiguration* const level : {level_, older.get()}) {
    // Has to come before NewData, so that the split is made for this level.
    data_.SetSoftwareConfiguration(level);
    const std::unique_ptr<VyrHybSplit> split(
        VyrCreateTopSplitShell(factory_, NewData(), body, sheet, POSITIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    // The sheet cuts the prism at half its height, so one side of the split keeps half the area of
    // the walls.
    EXPECT_NEAR(MeasureArea(Run(*split, {body, sheet})), MeasureArea(body) / 2, 0.01);
  }
}

// The sheet lies flat to the wall, and leaves the round side over the border right behind their joint.
TEST_F(Intersections, LeadOverAJointToABorderCloseBy) {
  // At the angle 0 the round side lies at x = -0.0005 and z = 0, so it misses the lower edge of
  // the wall by 0.0005. The tolerance of the join is wider than that.
  const VyrMathAxis axis({2 - 0.0005, 0, 0}, -kX, -kZ, -kY);
  VyrSurface* const round = factory_->CreateCylinder(axis, 2, -0.5, 2, -20, 20);
  // Keeps the angles from 0 to 1, which lie below z = 0. The axis points against y, so the heights
  // from -10 to 0 are y from 0 to 10, the same as on the wall.
  const VyrSurLimits below({0, -10, round}, {1, 0, round});
  VyrBody* const side = Keep(VyrCreateSkin(factory_, NewData(), round, &below));
  VyrBody* const wall = Keep(MakeSheet(*factory_, VyrMathO, kY * 10, kZ * 5));
  VyrBody* const shell = Keep(JoinSheets({wall, side}, 0.0075));
  const VyrMathVector up(0, -0.657, 0.754), across(-0.0926, 0.9957, 0);
  // The cut meets the joint at y = 9.97. Going down it moves towards larger y and reaches the
  // border at y = 10 about 0.03 below the joint.
  const VyrMathPoint corner = VyrMathPoint(0, 9.97, 0) - up * 8 - across * 20;
  const VyrBody* const section = Intersect(shell, Keep(MakeSheet(*factory_, corner, up * 16, across * 40)));
  ASSERT_TRUE(section);
  for (const VyrVertex* const vertex : VyrCellsOf<VyrVertex>(section)) {
    const bool isOnJoint = std::abs(vertex->GetMathPoint().GetZ()) < 0.001;
    // A vertex on the joint must link two edges, so that the section goes on there. Any other
    // vertex is an end with one edge.
    EXPECT_EQ(vertex->GetNbBoundedCells(section), isOnJoint ? 2 : 1);
  }
}

// The dome and the sheet below its top lie on one circle, but nowhere together, or only on a part of it: the sheet has
// a window there.
TEST_F(Intersections, OfJoinedSheetsEndWithBothFaces) {
  constexpr double kRadius = 5, kGap = 0.004;
  const auto makeSheet = [&](const VyrMathPoint& corner, double x) {
    return Keep(MakeSheet(*factory_, corner, {x, 0, 0}, {0, 40, 0}));
  };
  const auto split = [&](VyrBody* shell, VyrBody* cutter, VyrHybSelectionMode side) {
    const std::unique_ptr<VyrHybSplit> op(
        VyrCreateTopSplitShell(factory_, NewData(), shell, cutter, side, NO_EXTRAPOLATION));
    return Run(*op, {shell, cutter});
  };
  VyrBody* const ball = Keep(MakeFreeShells(MakeSphere(*factory_, kAxis, kRadius)));
  VyrBody* const wall = Keep(MakeSheet(*factory_, {-20, 0, -20}, {40, 0, 0}, {0, 0, 40}));
  VyrBody *const half = split(ball, wall, NEGATIVE_POSITIVE_SIDE), *const low = makeSheet({-20, -20, -2}, 40);
  // Lifts the upper part by the gap, so that its lower border no longer meets the other part. The
  // join bridges this with twice the gap as tolerance.
  VyrBody* const upper =
      Keep(MakeMoved(split(half, low, POSITIVE_POSITIVE_SIDE), VyrMathTransformation({}, {0, 0, kGap})));
  VyrBody* const dome = Keep(JoinSheets({upper, split(half, low, NEGATIVE_POSITIVE_SIDE)}, 2 * kGap));
  // Radius of the dome at z = 1, √24 = 4.90.
  const double below = std::sqrt(kRadius * kRadius - 1);
  // With the window up to x = 6 nothing of the circle at z = 1 is left on the sheet. Up to x = 2,
  // the arc from there to the wall remains: its angle is acos(2 / 4.90) = 1.15, its length 5.63.
  for (const auto& [end, common] : {std::pair(6.0, 0.0), {2.0, below * std::acos(2 / below)}}) {
    SCOPED_TRACE(end);
    // The box reaches from z = 0 to 2 and so cuts its outline out of the sheet at z = 1. In y it
    // spans -3 to 9, which covers the half of the ball that was kept.
    VyrBody* const window = Keep(MakeFreeShells(MakeBox(*factory_, {-6, -3, 0}, end + 6, 12, 2)));
    VyrBody* const level = split(makeSheet({-20, -20, 1}, 40), window, NEGATIVE_POSITIVE_SIDE);
    VyrListPtrVyrBody sheets{level, makeSheet({20 + kGap, -20, 1}, 5), makeSheet({-20, -20, 3}, 40)};
    // The sheet at z = 3 always gives a half circle of radius 4, which is 4π. The shift of the
    // dome by 0.004 changes this by less than the tolerance.
    EXPECT_NEAR(MeasureLength(Intersect(dome, Keep(JoinSheets(sheets, 2 * kGap)))), 4 * kPi + common, 0.02);
  }
}

// As the images of lines do that cross over the gap of a joined panel.
TEST_F(Intersections, OfJoinedWiresThatCrossInTheirGaps) {
  const auto makeWire = [&](const VyrMathPoint& place, const VyrMathVector& way) {
    // Scaled so that each line stops 0.005 short of the place in x, on both sides. The way must
    // therefore not be at a right angle to x.
    const VyrMathVector inGap = way * (0.005 / way.GetX());
    VyrListPtrVyrBody lines{Keep(MakePolyline(*factory_, {place - way, place - inGap})),
                            Keep(MakePolyline(*factory_, {place + inGap, place + way}))};
    return Keep(JoinSheets(lines, 0.1));
  };
  // The full lines would cross at about x = 10.0011, which is in the gap of both wires, so neither
  // has an edge at that point. The joints still have to give one common vertex, and not none or
  // one for each end.
  const VyrBody* const common = Intersect(makeWire({10, 0, 0}, {8, 1, 0}), makeWire({10.001, 0, 0}, {6, 9, 0}));
  ASSERT_TRUE(common);
  EXPECT_EQ(common->GetNbDomains(), 1);
  EXPECT_EQ(common->GetNbCells(0), 1);
}

}  // namespace
