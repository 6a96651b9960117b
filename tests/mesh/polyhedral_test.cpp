/*
 * Checks polyhedral bodies made in three ways: as copies of exact bodies, directly from points and
 * index lists, and by joining other polyhedral bodies. The fixture supplies a factory and two
 * helpers, one that tessellates a body and one that counts its cells by dimension. Most
 * expectations are exact cell counts or the sum vertices - edges + faces, which reveal cracks and
 * doubled cells, with volume or area as a check on the shape. One test works on bare triangles and
 * needs no factory.
 */
#include <gtest/gtest.h>

#include <map>

#include "BodyMeasures.h"
#include "Cutting.h"
#include "FactoryGuard.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrCellsOf.h"
#include "VyrCreatePolyBody.h"
#include "VyrCylinder.h"
#include "VyrDomain.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFlatTriangles.h"
#include "VyrGeoFactory.h"
#include "VyrHybTrim.h"
#include "VyrKroContainer.h"
#include "VyrKroJournalList.h"
#include "VyrLine.h"
#include "VyrLoop.h"
#include "VyrMathConstants.h"
#include "VyrNurbsCurve.h"
#include "VyrPlane.h"
#include "VyrPolyJoinOper.h"
#include "VyrRevolutionSurface.h"
#include "VyrTessSettings.h"
#include "VyrTopologicalOperator.h"

namespace {
// GoogleTest builds a new fixture for each test, so each one starts with its own factory and the
// destructor closes it. The bodies are made in that factory and must not be used after it is
// closed.
class Polyhedral : public testing::Test {
protected:
  ~Polyhedral() override { CloseFactoryOfBodies(&factory_); }

  // Leaves the second limit infinite, so the sag and the angle of VyrPIBY4 decide how fine the
  // copy gets. With a journal, the caller can look up afterwards what became of the cells of the
  // exact body.
  VyrBody* MakePoly(VyrBody* exact, double sag = 0.1, VyrKroJournalList* journal = nullptr) {
    VyrTopData data(nullptr, journal);
    return VyrCreatePolyBody(&factory_, &data, exact, VyrTessSettings(sag, VyrMathInfinite, VyrPIBY4));
  }
  // Vertices, edges, faces, volumes.
  static std::vector<int> Count(const VyrBody* body) {
    std::vector<int> counts(4);
    body->CountCells(counts[0], counts[1], counts[2], counts[3]);
    return counts;
  }

  VyrGeoFactory& factory_ = *VyrCreateKroContainer();
};
}  // namespace

TEST_F(Polyhedral, CopyOfASolidHasItsDomainsAndReportsEachCell) {
  VyrBody* box = MakeBox(factory_, VyrMathO, 10, 20, 30);
  VyrRef<VyrKroJournalList> journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList);
  VyrBody* poly = MakePoly(box, 0.1, journal.get());
  EXPECT_TRUE(poly->IsPolyhedral());
  // Each of the 6 rectangles becomes two triangles with one diagonal, which gives 12 + 6 = 18
  // edges and 12 faces.
  EXPECT_EQ(Count(poly), (std::vector<int>{8, 18, 12, 1}));
  VyrListPtrVyrCell cells;
  box->GetAllCells(cells);
  for (VyrCell* cell : cells) {
    VyrListPtrVyrGeometry lasts;
    journal->FindLasts(cell, lasts);
    // A face is followed by its two triangles, while a vertex, an edge or the volume has just one
    // successor.
    EXPECT_EQ(lasts.Size(), cell->GetDimension() == 2 ? 2 : 1);
    for (VyrGeometry* last : lasts) EXPECT_EQ(poly->Owns(static_cast<VyrCell*>(last)), 1);
  }
  // At these limits several places of one meridian are neighbours of the tip of the cone.
  for (VyrBody* const solid : {MakeSphere(factory_, VyrMathAxis(), 5), MakeCone(factory_, VyrMathAxis(), 5, 5)}) {
    const std::vector<int> counts =
        Count(VyrCreatePolyBody(&factory_, nullptr, solid, VyrTessSettings(0.02, 0.4, 0.3)));
    // The sum is 2 for a closed surface without handles, so a vertex left double at a pole or at
    // the tip would upset it.
    EXPECT_EQ(counts[0] - counts[1] + counts[2], 2);
    EXPECT_EQ(counts[3], 1);
  }
}

// Chords of one border would cut through the other one where a face is narrower than the sag, or ends in a tip between
// two circles that touch.
TEST_F(Polyhedral, CopyOfASolidWithNarrowFacesIsClosed) {
  const double height = 5, sag = 0.05;
  const struct {
    const char* name;
    // The walls are 9 - 8.988 = 0.012 thick in the first case and 0.015 to 0.025 in the second,
    // all below the sag of 0.05. In the third, 2 + 1 = 3 puts the bore in contact with the outer
    // circle.
    double radius, bore, aside;
  } cases[] = {{"thin pipe", 9, 8.988, 0}, {"uneven pipe", 9, 8.98, 0.005}, {"bore that touches the side", 3, 1, 2}};
  VyrTopData data;
  for (const auto& [name, radius, bore, aside] : cases) {
    SCOPED_TRACE(name);
    VyrBody* const pin = MakeFreeShells(MakeCylinder(factory_, VyrMathAxis(), radius, height));
    // The tool runs from z = -1 to z = 6 and so passes both ends of the pin, which keeps its caps
    // from coinciding with those of the pin.
    VyrBody* const tool = MakeFreeShells(MakeCylinder(factory_, VyrMathAxis({aside, 0, -1}), bore, height + 2));
    const std::unique_ptr<VyrHybTrim> trim(
        VyrCreateTopTrimShell(&factory_, &data, pin, tool, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
    trim->Run();
    VyrBody* const poly = MakePoly(trim->GetResult(), sag);
    for (int i = 1; i <= poly->GetNbDomains(); ++i) EXPECT_TRUE(poly->GetDomain(i)->IsClosed());
    EXPECT_EQ(FindFaults(poly), "");
    // Moving a surface by no more than the sag changes the volume by about sag times area at most,
    // hence the allowance.
    EXPECT_NEAR(MeasureVolume(poly), VyrPI * height * (radius * radius - bore * bore),
                sag * MeasureArea(trim->GetResult()));
  }
}

// Whatever corners the other mesh has, and wherever it ends.
TEST_F(Polyhedral, CopyThatFitsAnotherMeshKeepsItsShape) {
  const VyrMathVector x(std::cos(0.4), std::sin(0.4), 0), z(0, 0, 1);
  // The third vector is z ^ x, which keeps the axes right-handed for whatever x was chosen.
  const VyrMathAxis turned(VyrMathO, x, z ^ x, z), higher({0, 0, 3}, x, z ^ x, z);
  // Corners of the other mesh lie beside the vertices of the body.
  const VyrMathVector near(std::cos(0.01), std::sin(0.01), 0);
  // A turn of 0.01 on a radius of 4 shifts the corners by only 0.04.
  const VyrMathAxis hardlyTurned(VyrMathO, near, z ^ near, z);
  const struct {
    const char* name;
    VyrBody *exact, *other;
    // Rows that give no value of their own take this sag.
    double sag = 0.005;
  } cases[] = {
      {"cylinder in nearly the same place", MakeCylinder(factory_, VyrMathAxis(), 4, 10),
       MakeCylinder(factory_, hardlyTurned, 4, 10), 0.002},
      {"cylinder", MakeCylinder(factory_, VyrMathAxis(), 4, 10), MakeCylinder(factory_, higher, 4, 10)},
      {"cone", MakeCone(factory_, VyrMathAxis(), 4, 10), MakeCone(factory_, higher, 4 * 0.7, 7)},
      {"cone much finer than the other", MakeCone(factory_, VyrMathAxis(), 40, 100),
       MakeCone(factory_, {{0, 0, 30}, x, z ^ x, z}, 40 * 0.7, 70), 0.001},
      {"ball", MakeSphere(factory_, VyrMathAxis(), 2), MakeSphere(factory_, turned, 2)},
      {"ring", MakeTorus(factory_, VyrMathAxis(), 3, 1), MakeTorus(factory_, turned, 3, 1)},
  };
  VyrTopData data;
  for (const auto& [name, exact, other, sag] : cases) {
    SCOPED_TRACE(name);
    // The angle limit of VyrPI leaves the fineness to the sag. The other mesh is made with 0.05,
    // at least ten times coarser, yet the volume is measured against the finer sag of the copy.
    VyrBody* const fitting = VyrCreateFittingPolyBody(
        &factory_, &data, exact, VyrTessSettings(sag, VyrMathInfinite, VyrPI), *MakePoly(other, 0.05));
    EXPECT_EQ(FindFaults(fitting), "");
    EXPECT_NEAR(MeasureVolume(fitting), MeasureVolume(exact), 4 * sag * MeasureArea(exact));
  }
}

// The side of the first gives way to its corner, which leaves another one beside it that is narrow, but has a width.
// Were that dropped as well, the first would be back.
TEST(FlatTriangles, GiveWayToNoneThatAreFlatter) {
  const std::vector<VyrMathPoint> points{{0, 0, 0}, {0.0158, 0, 0}, {0.188, 0, 0}, {-0.1877, 0.0113, 0}};
  // Points 0, 1 and 2 are on one line, so the first triangle has no height. Exchanging the side
  // 0-2 for 1-3 gives {0, 1, 3} and {1, 2, 3}. The former is about 0.0009 high, still under the
  // tolerance of 1e-3, and exchanging its side 1-3 would bring 0-2 back.
  std::vector<std::vector<int>> triangles{{0, 1, 2}, {0, 2, 3}};
  std::vector<VyrFace*> owners(2);
  VyrFlatTriangles flats(points, triangles, owners, 1e-3);
  flats.Drop();
  EXPECT_EQ(triangles.size(), 2u);
  for (const std::vector<int>& corners : triangles) {
    const VyrMathPoint start = points[corners[0]];
    // The norm is twice the area. For {0, 1, 3} it is 0.0158 * 0.0113, about 1.8e-4, whereas the
    // flat triangle would give 0.
    EXPECT_GT(((points[corners[1]] - start) ^ (points[corners[2]] - start)).Norm(), 1e-5);
  }
  // Point 1 now divides the side from 0 to 2, so a chain along that side has to pass through it to
  // stay on the edges of the triangles.
  EXPECT_EQ(flats.Refine({0, 2}), (std::vector<int>{0, 1, 2}));
}

// Facets as small as that would have corners in one place.
TEST_F(Polyhedral, CopyIsNoFinerThanTheResolutionAllows) {
  const double radius = 0.05, height = 0.1;
  VyrBody* const pin = MakeCylinder(factory_, VyrMathAxis(), radius, height);
  // On a radius of 0.05 this sag asks for chords of about sqrt(8 * 0.05 * 1e-7) = 2e-4.
  VyrBody* const copy = MakePoly(pin, 1e-7);
  EXPECT_EQ(FindFaults(copy), "");
  EXPECT_NEAR(MeasureVolume(copy) / MeasureVolume(pin), 1, 1e-3);
}

// Points on its straight side are there for the turn of the surface.
TEST_F(Polyhedral, CopyBesideAnotherMeshIsAsFineAsByItself) {
  // The line neither meets the axis nor runs parallel to it, so the surface it sweeps has straight
  // lines along which its normal still turns. A sag measured on such a side alone is zero and
  // would call for no points there.
  VyrCurve* const slanted = factory_.CreateLine(VyrMathPoint(20, 0, 0), VyrMathPoint(22, 40, 30));
  VyrBody* const twisted =
      MakeSurfaceBody(factory_, factory_.CreateRevolutionSurface(slanted, VyrMathAxis(), 0, VyrPIBY2), 1, 1);
  // The box stands at x = 100, while the twisted sheet stays within about 46 of the axis. There is
  // nothing to fit to, so both copies must have equally many facets.
  VyrBody* const apart = MakePoly(MakeBox(factory_, {100, 0, 0}, 1, 1, 1));
  const VyrTessSettings settings(0.1, VyrMathInfinite, VyrPIBY4);
  VyrTopData data;
  const VyrBody *const alone = VyrCreatePolyBody(&factory_, &data, twisted, settings), *const beside =
                                                                                           VyrCreateFittingPolyBody(
                                                                                               &factory_, &data,
                                                                                               twisted, settings,
                                                                                               *apart);
  EXPECT_EQ(beside->GetNbCells(2), alone->GetNbCells(2));
}

// A cap and a wall stand on surfaces to which no edge was fitted.
TEST_F(Polyhedral, CopyNeedsNoPCurves) {
  const double radius = 10, height = 20;
  VyrBody* const pin = MakeCylinder(factory_, VyrMathAxis(), radius, height);
  VyrListPtrVyrDomain shells;
  pin->GetAllDomains(shells, 2, 2);
  VyrSurface* const wall = factory_.CreateCylinder(VyrMathAxis(), radius, 0, Vyr2PI, 0, height);
  VyrTopData data;
  bool isReplaced[2] = {false, false};
  for (VyrFace* const face : VyrCellsOf<VyrFace>(pin)) {
    const bool isCap = face->GetSurface()->IsATypeOf(VyrPlane::kTypeId);
    // Only the first cap and the first wall are exchanged; the flag is set on the first visit and
    // later faces of that kind are skipped.
    if (std::exchange(isReplaced[isCap], true)) continue;
    VyrFace* const bare =
        pin->CreateFace(isCap ? factory_.CreatePlane(VyrMathPlane(face->GetRepresentativePoint())) : wall);
    // The new face is bounded by the very edges of the old one, in the same order and senses, so
    // it stays connected to its neighbours. The loop is filled while the old face still exists.
    VyrLoop* const loop = pin->CreateLoop();
    short sense = 1;
    for (int i = 1; i <= face->GetDomain(1)->GetNbCells(); ++i) {
      VyrCell* const edge = face->GetDomain(1)->GetCell(i, &sense);
      loop->AddCell(edge, sense);
    }
    bare->AddDomain(loop);
    // The sense must be read before the face leaves the shell, because the new face is added with
    // it.
    shells[1]->GetPosition(face, &sense);
    shells[1]->RemoveCell(face);
    VyrTopologicalOperator(&factory_, &data, pin).RemoveCell(face);
    shells[1]->AddCell(bare, sense);
  }
  const VyrTessSettings settings(0.05, VyrMathInfinite, VyrPIBY4);
  VyrBody* const other = MakePoly(MakeCylinder(factory_, VyrMathAxis({0, 0, 5}), radius, height));
  // Tries the plain copy and the fitting one. The other cylinder is 5 higher on the same wall, so
  // its mesh overlaps only part of the pin.
  for (VyrBody* const copy : {VyrCreatePolyBody(&factory_, &data, pin, settings),
                              VyrCreateFittingPolyBody(&factory_, &data, pin, settings, *other)}) {
    EXPECT_EQ(FindFaults(copy), "");
    EXPECT_NEAR(MeasureVolume(copy), VyrPI * radius * radius * height, 0.01 * VyrPI * radius * radius * height);
  }
}

// Two tetrahedra, piece by piece in turn: each shell is closed, and its faces look one way, whatever way the pieces do.
TEST_F(Polyhedral, EachConnectedSetOfPiecesIsOneCoherentShell) {
  std::vector<VyrMathPoint> points;
  // Points 0 to 3 belong to the first tetrahedron and 4 to 7 to the second, 50 further along x, so
  // the pieces of the two have no point in common.
  for (const double x : {0, 50}) {
    for (const VyrMathPoint& corner : {VyrMathPoint(x, 0, 0), {x + 10, 0, 0}, {x, 10, 0}, {x, 0, 10}}) {
      points.push_back(corner);
    }
  }
  for (const bool isTurned : {false, true}) {
    std::vector<std::vector<int>> pieces{{0, 2, 1}, {4, 6, 5}, {0, 1, 3}, {4, 5, 7},
                                         {1, 2, 3}, {5, 6, 7}, {0, 3, 2}, {4, 7, 6}};
    // Turns {0, 1, 3} into {1, 0, 3}, so that one piece runs against the others. The expectations
    // below stay the same.
    if (isTurned) std::swap(pieces[2][0], pieces[2][1]);
    const VyrBody* const body = factory_.CreatePolyBody(points, pieces);
    ASSERT_EQ(body->GetNbDomains(), 2);
    // The shells are closed, but no volume is made from them.
    EXPECT_EQ(Count(body), (std::vector<int>{8, 12, 8, 0}));
    for (int i : {1, 2}) {
      std::map<const VyrTopology*, int> sums;  // of the senses in which an edge is run through
      for (const VyrUse& face : body->GetDomain(i)->GetUses()) {
        for (const VyrUse& loop : face.held->GetUses()) {
          // Two faces that look the same way run through their common edge in opposite senses, so
          // their products are +1 and -1 and cancel. An edge with one face, or with a neighbour
          // turned over, leaves a sum other than 0.
          for (const VyrUse& edge : loop.held->GetUses()) sums[edge.held] += face.sense * edge.sense;
        }
      }
      EXPECT_EQ(sums.size(), 6u);
      for (const auto& [edge, sum] : sums) EXPECT_EQ(sum, 0);
    }
  }
}

// Squares that touch, partly also along halves of sides and with a gap below the tolerance.
TEST_F(Polyhedral, RefusedPiecesAreNamed) {
  // The last two points are only 0.0005 apart and count as one place. Pieces are numbered from 0,
  // and since a good triangle goes first, each bad one is piece 1.
  const std::vector<VyrMathPoint> points{{0, 0, 0}, {10, 0, 0}, {0, 10, 0}, {0, 10.0005, 0}};
  const std::pair<std::vector<int>, const char*> cases[] = {{{1, 2, 3}, "piece 1 has the points 2 and 3 in one place"},
                                                            {{2, 0, 3}, "piece 1 has the points 3 and 2 in one place"},
                                                            {{0, 1, 4}, "piece 1 has no point 4"},
                                                            {{0, 1}, "piece 1 does not fit the dimension"}};
  for (const auto& [piece, reason] : cases) {
    try {
      factory_.CreatePolyBody(points, {{0, 1, 2}, piece});
      // Reached only if nothing was thrown. It records the failure and lets the remaining cases
      // run.
      ADD_FAILURE() << reason;
    } catch (const VyrError& error) {
      EXPECT_STREQ(error.GetNLSParameter(1), reason);
    }
  }
}

TEST_F(Polyhedral, JoinSewsSheets) {
  const auto sheet = [&](double x, double y, double dx, double dy) {
    return MakePoly(MakeSheet(factory_, {x, y, 0}, {dx, 0, 0}, {0, dy, 0}));
  };
  // The gap of 0.005 is below the tolerance of 0.01. The two sheets on the right meet at y = 5,
  // halfway along the side of the left one.
  const VyrListPtrVyrBody sheets = {sheet(0, 0, 10, 10), sheet(10.005, 0, 10, 5), sheet(10.005, 5, 10, 5)};
  VyrTopData data;
  const std::unique_ptr<VyrPolyJoinOper> join(VyrCreatePolyBodyJoinTopOper(&factory_, &data, sheets));
  join->SetTolerance(0.01);
  EXPECT_EQ(join->Run(), 0);
  VyrBody* result = join->GetResult();
  ASSERT_NE(result, nullptr);
  EXPECT_TRUE(result->IsPolyhedral());
  EXPECT_EQ(result->GetNbDomains(), 1);
  // Each sheet has two triangles; the long side between the sheets is cut in two.
  EXPECT_EQ(Count(result), (std::vector<int>{8, 13, 6, 0}));
  // The join must leave its inputs as they were.
  for (VyrBody* input : sheets) EXPECT_EQ(Count(input), (std::vector<int>{4, 5, 2, 0}));
}

// Three thirds of a bent sheet, a little apart. Their facets are far narrower than the tolerance, and none goes.
TEST_F(Polyhedral, JoinKeepsFacetsThatAreFinerThanItsTolerance) {
  // Each third is a half cylinder of radius 1 and length 5, placed 5.02 from the last, which
  // leaves gaps of 0.02. With a sag of 4e-4 the chords are about sqrt(8 * 4e-4) = 0.057 wide, less
  // than the tolerance of 0.1.
  const auto makeThird = [&](int i) {
    const VyrMathAxis axis(VyrMathPoint(0, 0, 5.02 * i), {1, 0, 0}, {0, 1, 0});
    return MakePoly(MakeSurfaceBody(factory_, factory_.CreateCylinder(axis, 1, 0, VyrPI, 0, 5)), 4e-4);
  };
  const VyrListPtrVyrBody thirds = {makeThird(0), makeThird(1), makeThird(2)};
  const std::vector<int> one = Count(thirds[1]);
  ASSERT_GT(one[2], 50);
  VyrTopData data;
  const std::unique_ptr<VyrPolyJoinOper> join(VyrCreatePolyBodyJoinTopOper(&factory_, &data, thirds));
  join->SetTolerance(0.1);
  join->Run();
  const int seam = one[0] / 2;  // vertices on each rim
  // Each of the two seams merges one rim of vertices and the seam - 1 edges between them. All
  // facets must survive, hence exactly three times the faces of one third.
  EXPECT_EQ(Count(join->GetResult()),
            (std::vector<int>{3 * one[0] - 2 * seam, 3 * one[1] - 2 * (seam - 1), 3 * one[2], 0}));
  EXPECT_NEAR(MeasureArea(join->GetResult()), 15 * VyrPI, 0.01);
}

// Also where a join reaches over several rows of facets on either side, and where the facets do not match.
TEST_F(Polyhedral, JoinSewsFineSheetsOnlyAlongTheirSeam) {
  // Builds a sheet of height 1 whose points are numbered row by row, 11 to a row. A negative width
  // lets it extend to the left of x, so the first sheet ends at the seam on x = 0.
  const auto makeSheet = [&](double x, double width, int rows) {
    constexpr int kColumns = 10;
    std::vector<VyrMathPoint> points;
    std::vector<std::vector<int>> pieces;
    for (int i = 0; i <= rows; ++i) {
      for (int k = 0; k <= kColumns; ++k) points.push_back({x + width * k / kColumns, i * (1.0 / rows), 0});
    }
    for (int at = 0; at < rows * (kColumns + 1); ++at) {
      const int above = at + kColumns + 1;
      // The last point of a row has no right neighbour; without this skip its triangles would
      // reach across to the next row.
      if (at % (kColumns + 1) == kColumns) continue;
      pieces.push_back({at, at + 1, above + 1});
      pieces.push_back({at, above + 1, above});
    }
    return factory_.CreatePolyBody(points, pieces);
  };
  // In the last case a vertex that goes over the gap draws its edges close to the next ones there.
  const struct {
    int rows[2];
    // The tolerance of 0.1 is wider than several columns, which are 0.02 wide in the left sheet
    // and 0.04 or about 0.009 in the right one. Vertices away from the seam are therefore within
    // reach too, but must not be merged.
    double gap, width;
  } cases[] = {{{11, 11}, 0.05, 0.4}, {{11, 58}, 0.05, 0.4}, {{57, 49}, 0.09, 0.4}, {{30, 55}, 0.0877, 0.0916}};
  for (const auto& [rows, gap, width] : cases) {
    VyrTopData data;
    const std::unique_ptr<VyrPolyJoinOper> join(
        VyrCreatePolyBodyJoinTopOper(&factory_, &data, {makeSheet(0, -0.2, rows[0]), makeSheet(gap, width, rows[1])}));
    join->SetTolerance(0.1);
    join->Run();
    const VyrBody* const joined = join->GetResult();
    const std::vector<int> counts = Count(joined);
    // Ten columns of two triangles make 20 facets per row, and none may be lost.
    EXPECT_EQ(counts[2], 20 * (rows[0] + rows[1]));
    EXPECT_EQ(counts[0] - counts[1] + counts[2], 1) << rows[1];  // no holes, nor places where it touches itself
    EXPECT_EQ(joined->GetNbDomains(), 1);
  }
}

// A scan often has a triangle without a height where a corner of one neighbour lies on the side of another one.
TEST_F(Polyhedral, JoinDropsFacesThatCollapse) {
  VyrBody* const scan =
      factory_.CreatePolyBody({{0, 0, 0}, {10, 0, 0}, {0, 10, 0}, {5, -0.0005, 0}, {0, -10, 0}, {10, -10, 0}},
                              {{0, 1, 2}, {0, 3, 1}, {0, 4, 3}, {3, 4, 5}, {3, 5, 1}});
  VyrTopData data;
  const std::unique_ptr<VyrPolyJoinOper> join(VyrCreatePolyBodyJoinTopOper(&factory_, &data, {scan}));
  join->Run();
  // Four faces remain, with areas 50 + 25 + 50 + 25 = 150.
  EXPECT_EQ(Count(join->GetResult()), (std::vector<int>{6, 9, 4, 0}));
  EXPECT_NEAR(MeasureArea(join->GetResult()), 150, 0.01);
}

TEST_F(Polyhedral, JoinOfClosedShellsIsAVolume) {
  VyrListPtrVyrBody sides;
  const VyrMathVector x(10, 0, 0), y(0, 10, 0), z(0, 0, 10);
  // The product u ^ v points out of the cube for five sides but into it for the one at y = 10, so
  // the sheets do not all agree in orientation.
  for (const auto& [corner, u, v] :
       {std::tuple(VyrMathO, y, x), std::tuple(VyrMathO, x, z), std::tuple(VyrMathO, z, y),
        std::tuple(VyrMathO + z, x, y), std::tuple(VyrMathO + y, x, z), std::tuple(VyrMathO + x, y, z)}) {
    sides.Append(MakePoly(MakeSheet(factory_, corner, u, v)));
  }
  VyrTopData data;
  const std::unique_ptr<VyrPolyJoinOper> join(VyrCreatePolyBodyJoinTopOper(&factory_, &data, sides));
  join->SetVolumeCreationMode(1);
  EXPECT_EQ(join->Run(), 0);
  // The 24 corners of the sheets merge by threes into 8, and their 24 border edges by twos into
  // 12, to which the 6 diagonals are added.
  EXPECT_EQ(Count(join->GetResult()), (std::vector<int>{8, 18, 12, 1}));
}

TEST_F(Polyhedral, CopyOfWiresIsAPolyline) {
  VyrBody* circle = MakePoly(MakeArcs(factory_, VyrMathAxis(), 10, 0, Vyr2PI), 0.05);
  const std::vector<int> counts = Count(circle);
  EXPECT_EQ(circle->GetNbDomains(), 1);
  EXPECT_TRUE(circle->GetDomain(1)->IsClosed());
  // In a closed chain there are as many vertices as edges; an open one would have one vertex more.
  EXPECT_EQ(counts[0], counts[1]);
  // The angle limit alone would be met by 8 chords, so 16 or more show that the sag was taken into
  // account.
  EXPECT_GE(counts[1], 16);
}
TEST_F(Polyhedral, CopyHasNoPointsInOnePlaceWhereACurveHasABreakBesideItsEnd) {
  // The inner knot at 1e-5 lies at about (1e-4, 1e-4, 0), hardly 1.5e-4 from the start of the
  // curve. Points placed at both the start and this break would nearly coincide.
  VyrNurbsCurve* const curve =
      factory_.CreateNurbsCurve(2, {0, 1e-5, 1}, {3, 1, 3}, {{0, 0, 0}, {5e-5, 5e-5, 0}, {5, 5, 0}, {10, 0, 0}});
  const VyrBody* const copy = MakePoly(MakeWireBody(factory_, {curve}));
  EXPECT_GT(copy->GetNbCells(1), 3);
}

TEST_F(Polyhedral, JoinOfWiresChainsThem) {
  // The first line ends where the second begins, so 2 + 3 vertices become 4 and the three edges
  // form one chain.
  const VyrListPtrVyrBody lines = {MakePoly(MakePolyline(factory_, {{0, 0, 0}, {10, 0, 0}})),
                                   MakePoly(MakePolyline(factory_, {{10, 0, 0}, {10, 10, 0}, {0, 10, 0}}))};
  VyrTopData data;
  const std::unique_ptr<VyrPolyJoinOper> join(VyrCreatePolyBodyJoinWiresTopOper(&factory_, &data, lines));
  EXPECT_EQ(join->Run(), 0);
  VyrBody* result = join->GetResult();
  ASSERT_EQ(result->GetNbDomains(), 1);
  EXPECT_EQ(Count(result), (std::vector<int>{4, 3, 0, 0}));
  // A null body in the list yields no operator at all, which is visible before anything is run.
  EXPECT_EQ(VyrCreatePolyBodyJoinWiresTopOper(&factory_, &data, {lines[1], nullptr}), nullptr);
}
