/*
 * Checks how wires and single vertices are laid down on, or projected onto, a shell or solid whose
 * geometry is simple enough to work out the answer by hand. A test builds target and wire in the
 * fixture's factory, hands both to an operator, sets its options before Run and then reads
 * GetResult, which is null where nothing was laid down. Most results are judged by the number of
 * domains and edges, by total length and by the cell that carries a vertex, so the expected
 * figures follow from the coordinates in the test. Cells, domains and lists are counted from 1
 * throughout. One test drives the projection by hand, edge by edge and face by face, instead of
 * through an operator.
 */
#include <gtest/gtest.h>

#include "Cutting.h"
#include "FactoryGuard.h"
#include "StoppedRuns.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCrvParam.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceTree.h"
#include "VyrGeoFactory.h"
#include "VyrKroContainer.h"
#include "VyrKroJournalList.h"
#include "VyrLyingLinks.h"
#include "VyrMathConstants.h"
#include "VyrMathDirection.h"
#include "VyrMathSetOfPointsND.h"
#include "VyrNurbsCurve.h"
#include "VyrPCurve.h"
#include "VyrPLine.h"
#include "VyrProjectionCrvSur.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopData.h"
#include "VyrTopLayDownVxOnShell.h"
#include "VyrTopLayDownWiresOnShell.h"
#include "VyrTopProjectWiresOnShell.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {
// gtest makes a new fixture for each test, so factory and data are not shared between tests, but
// they are between the runs inside one test.
class LayOnShell : public testing::Test {
protected:
  // The tests release none of the bodies they make; the factory is closed here, once per test.
  // data_ is destroyed only after this body has run, so it is still there during the call.
  ~LayOnShell() override { CloseFactoryOfBodies(&factory_); }

  // Sums over all edges of the body, whatever domain they are in. The cast holds because only
  // cells of dimension 1 are asked for. A body without edges gives 0.
  static double GetLength(const VyrBody* body) {
    VyrListPtrVyrCell edges;
    body->GetAllCells(edges, 1);
    double length = 0;
    for (VyrCell* edge : edges) length += static_cast<VyrEdge*>(edge)->GetLength();
    return length;
  }
  // Gives the cell of the target on which this one lies, or null if it has no lying link. Only the
  // first link is looked at. The dimension of the answer tells a face (2) from an edge (1) and a
  // vertex (0).
  static VyrCell* GetCarrier(VyrCell* cell) {
    const VyrLyingLink* link = cell->GetLyingLinks().GetLink(1);
    return link ? link->support : nullptr;
  }

  VyrGeoFactory& factory_ = *VyrCreateKroContainer();
  VyrTopData data_;
};
}  // namespace

// The faces are 10 by 10, so the grid spans 0 to 30. The wire from x = 5 to 25 is cut at 10 and
// 20, which makes 3 edges; each side of the closed square crosses one inner edge, which makes 4 *
// 2 = 8. The wire round the shell's corner keeps 30 - 22 = 8 on one side and 8 on the other, 16 in
// all. The one that runs out to x = 40 keeps only 30 - 25 = 5 and is not whole.
TEST_F(LayOnShell, LaidWiresAreCutAtTheEdgesOfTheShell) {
  VyrBody* shell = MakeGridShell(factory_, 3);
  const struct {
    const char* name;
    std::vector<VyrMathPoint> points;
    bool isClosed;
    int domains, edges;
    double length;
    bool isWhole;
  } cases[] = {
      {"across two inner edges", {{5, 5, 0.01}, {25, 5, 0.01}}, false, 1, 3, 20, true},
      {"round a corner inside a face", {{2, 2, 0}, {8, 2, 0}, {8, 8, 0}}, false, 1, 2, 12, true},
      {"closed, over four faces", {{5, 5, 0}, {15, 5, 0}, {15, 15, 0}, {5, 15, 0}}, true, 1, 8, 40, true},
      {"along an inner edge", {{10, 0, 0}, {10, 10, 0}}, false, 1, 1, 10, true},
      {"outside the border", {{2, -0.01, 0}, {28, -0.01, 0}}, false, 1, 3, 26, true},
      {"round a corner of the shell", {{22, -0.01, 0}, {30.01, -0.01, 0}, {30.01, 8, 0}}, false, 1, 2, 16, true},
      {"beyond the border", {{25, 5, 0}, {40, 5, 0}}, false, 1, 1, 5, false},
      {"beside the shell", {{25, 5, 5}, {40, 5, 5}}, false, 0, 0, 0, false},
  };
  for (const auto& [name, points, isClosed, domains, edges, length, isWhole] : cases) {
    SCOPED_TRACE(name);
    VyrBody* wire = MakePolyline(factory_, points, isClosed);
    VyrTopLayDownWiresOnShell lay(&factory_, &data_, nullptr, wire, shell);
    lay.SetTolerance(0.05);
    lay.Run();
    EXPECT_EQ(lay.IsCompletelyLaidDown(), isWhole);
    VyrBody* result = lay.GetResult();
    // A wire that misses the shell altogether has no result at all, not an empty body.
    ASSERT_EQ(result != nullptr, domains > 0);
    if (!result) continue;
    EXPECT_EQ(result->GetNbDomains(), domains);
    EXPECT_EQ(result->GetDomain(1)->GetNbCells(), edges);
    EXPECT_EQ(result->GetDomain(1)->IsClosed(), isClosed);
    EXPECT_NEAR(GetLength(result), length, 1e-3);
    auto* first = static_cast<VyrEdge*>(result->GetDomain(1)->GetCell(1));
    // The first edge must begin at the image of the first point, so direction and start of the
    // wire are kept. Points of the cases lie up to 0.01 off the shell, hence a bound just above
    // that.
    EXPECT_NEAR(first->GetStartVertex()->GetMathPoint().DistanceTo(points[0]), 0, 0.011);
  }
}

// Wherever the host stops it, by its answer or an error of its own, nothing of it is left.
TEST_F(LayOnShell, CanBeStoppedAtAnyStep) {
  VyrBody* const shell = MakeGridShell(factory_, 3);
  VyrBody* const wire = MakePolyline(factory_, {{5, 5, 0}, {15, 5, 0}, {15, 25, 0}});
  const auto make = [&] {
    // Hands out a new operator on each call, while wire and shell stay the same, so anything a
    // stopped run left on them would meet the next one.
    return std::make_unique<VyrTopLayDownWiresOnShell>(&factory_, &data_, nullptr, wire, shell);
  };
  EXPECT_GT(RunWithStops(&factory_, make), 10);
}

// Also on those of which it only cuts a corner off.
TEST_F(LayOnShell, ALongWireHasAnImageOnEachFaceItCrosses) {
  constexpr int kCount = 24;
  VyrBody* shell = MakeGridShell(factory_, kCount);
  // The line crosses 23 inner edges in x and 23 in y, never two at once, which gives 46 cuts and
  // 47 = 2 * 24 - 1 edges. Near (20, 20) it passes x = 20 at y = 19.967 and y = 20 at x = 20.033,
  // so the piece between is only about 0.046 long. That is less than the tolerance of 0.05, and it
  // must still become an edge of its own.
  const VyrMathPoint start(0.3, 0.001, 0.01), end(237.1, 239.999, 0.01);
  VyrBody* wire = MakePolyline(factory_, {start, end});
  VyrMathDirection down(0, 0, -1);
  VyrTopLayDownWiresOnShell lay(&factory_, &data_, nullptr, wire, shell);
  lay.SetTolerance(0.05);
  lay.Run();
  VyrTopProjectWiresOnShell square(&factory_, &data_, nullptr, wire, shell, false);
  square.Run();
  VyrTopProjectWiresOnShell along(&factory_, &data_, &down, wire, shell, false);
  along.Run();
  // Laying down, projecting without a direction and projecting straight down must agree here: the
  // shell is flat and both ends of the wire are at the same height, so the image is as long as the
  // wire.
  for (VyrBody* const result : {lay.GetResult(), square.GetResult(), along.GetResult()}) {
    ASSERT_NE(result, nullptr);
    ASSERT_EQ(result->GetNbDomains(), 1);
    EXPECT_EQ(result->GetDomain(1)->GetNbCells(), 2 * kCount - 1);
    EXPECT_NEAR(GetLength(result), start.DistanceTo(end), 1e-3);
  }
}

TEST_F(LayOnShell, AnEndBeyondTheBorderIsTold) {
  VyrBody* shell = MakeGridShell(factory_, 1);
  VyrBody* wire = MakePolyline(factory_, {{5, 5, 0}, {25, 5, 0}});
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList);
  // The journal has to be in data_ before the run, as the origins of the new vertices are looked
  // up in it below.
  data_.SetJournal(journal.get());
  VyrTopLayDownWiresOnShell lay(&factory_, &data_, nullptr, wire, shell);
  lay.Run();
  VyrListPtrVyrEdge edges;
  VyrRawColl<VyrCrvParam> places;
  // Gives 0 for a wire that is not laid down whole, and with it the edge of the wire and the
  // parameter on its curve where the image ends. Here that is x = 10, the border of the single
  // face.
  EXPECT_EQ(lay.GetEdgesWithParams(edges, places), 0);
  ASSERT_EQ(edges.Size(), 1);
  EXPECT_NEAR(edges[1]->GetCurve()->EvalPoint(places[1]).GetX(), 10, 1e-3);

  VyrVertex *start, *end;
  lay.GetResult()->GetDomain(1)->GetExtremities(start, end);
  VyrListPtrVyrGeometry origins;
  journal->FindFirsts(end, origins);
  // The end arose from two things, the edge of the wire and the border edge it ran into, and the
  // journal must name both. The start simply fell inside the face, so its carrier has dimension 2.
  EXPECT_TRUE(origins.Locate(edges[1]));
  EXPECT_TRUE(origins.Locate(GetCarrier(end)));
  EXPECT_EQ(GetCarrier(end)->GetDimension(), 1);
  EXPECT_EQ(GetCarrier(start)->GetDimension(), 2);
}

// A ring comes as near as the tolerance over some hundredths there. What lies on the sheet stays, however short, also
// where a curve comes down to it and leaves again, on the same side or on the other one.
TEST_F(LayOnShell, AWireThatOnlyPassesThroughLeavesNothing) {
  VyrBody* sheet = MakeSheet(factory_, {0, 0, 0}, {20, 0, 0}, {0, 20, 0});
  const auto makeRing = [&](double tilt) {
    // The ring is turned about the x direction through its centre, so it goes through the sheet at
    // the angles 0 and pi, at (15, 10) and (5, 10). It starts at 0.7 to keep its own vertex away
    // from both places.
    const VyrMathVector x(1, 0, 0), y(0, std::cos(tilt), std::sin(tilt));
    return MakeArcs(factory_, VyrMathAxis({10, 10, 0}, x, y, x ^ y), 5, 0.7, 0.7 + Vyr2PI, 1);
  };
  // As high as a power of the way from its middle, 0.04 at its ends.
  const auto makeBow = [&](int power) {
    std::vector<VyrMathPoint> poles;
    // With poles of alternating sign the Bernstein sum becomes 0.04 * (2t - 1)^power. An even
    // power leaves on the side it came from, an odd one on the other side. The last pole is always
    // at +0.04.
    for (int i = 0; i <= power; ++i) poles.push_back({5 + 0.2 * i / power, 5, (power - i) % 2 == 0 ? 0.04 : -0.04});
    return MakeWireBody(factory_, {factory_.CreateNurbsCurve(power, {0, 1}, {power + 1, power + 1}, poles)});
  };
  // The polyline lies in the sheet and cuts its corner from (0, 0.04) to (0.04, 0), which is 0.04
  // * sqrt(2) = 0.0566. The lengths of the bows reach to where they are 0.001 high: 0.0795 / 0.2 =
  // 0.3975, and 0.04 * 0.3975^4 = 0.001; for the fifth power it is 0.0956 / 0.2 = 0.478.
  const std::pair<VyrBody*, double> cases[] = {{makeRing(0.1), 0},
                                               {makeRing(0.5), 0},
                                               {MakePolyline(factory_, {{-1, 1.04, 0}, {1.04, -1, 0}}), 0.0566},
                                               {makeBow(4), 0.0795},
                                               {makeBow(5), 0.0956}};
  for (const auto& [wire, length] : cases) {
    VyrTopLayDownWiresOnShell lay(&factory_, &data_, nullptr, wire, sheet);
    lay.Run();
    const VyrBody* const result = lay.GetResult();
    // No result counts as length 0, which is what the two rings must give.
    EXPECT_NEAR(result ? GetLength(result) : 0, length, 1e-3);
  }
}

TEST_F(LayOnShell, AWireThatPassesAFoldAtADistanceStaysWhole) {
  VyrBody* box = MakeBox(factory_, VyrMathO, 10, 10, 10);
  // The wire runs 0.05 above the top and then 0.05 outside the wall, so its corner is 0.05 *
  // sqrt(2) = 0.071 from the fold, within the tolerance of 0.1. It passes x = 10 at y = 6.96 and
  // sinks below z = 10 only at y = 7.02. Between the two, the nearest place is the fold itself,
  // which fits three edges: top, fold and wall.
  VyrBody* wire = MakePolyline(factory_, {{5, 3, 10.05}, {10.05, 7, 10.05}, {10.05, 9, 5}});
  VyrTopLayDownWiresOnShell lay(&factory_, &data_, nullptr, wire, box);
  lay.SetTolerance(0.1);
  lay.Run();
  EXPECT_TRUE(lay.IsCompletelyLaidDown());
  VyrBody* result = lay.GetResult();
  ASSERT_NE(result, nullptr);
  ASSERT_EQ(result->GetNbDomains(), 1);
  EXPECT_EQ(result->GetDomain(1)->GetNbCells(), 3);
}

// Beside the rim it is as near to the wall as to the floor.
TEST_F(LayOnShell, AWireThatTouchesARimIsLaidDownOnBothSides) {
  VyrBody* post = MakeCone(factory_, VyrMathAxis(), 10, 1000);
  // The wire follows z = x - 10.03 past the rim at x = 10, z = 0. It is within 0.05 of the floor
  // from x = 9.98 to 10 and of the wall from z = 0 to 0.02, so each side gets 0.02 and together
  // they make 0.04. In between, the nearest place is the rim point itself, which adds no length.
  VyrTopLayDownWiresOnShell lay(&factory_, &data_, nullptr,
                                MakePolyline(factory_, {{7.015, 0, -3.015}, {13.015, 0, 2.985}}), post);
  lay.SetTolerance(0.05);
  lay.Run();
  ASSERT_NE(lay.GetResult(), nullptr);
  EXPECT_NEAR(GetLength(lay.GetResult()), 0.04, 1e-3);
}

TEST_F(LayOnShell, ProjectionGivesAllImagesOrTheNearestOne) {
  VyrBody* sphere = MakeSphere(factory_, VyrMathAxis(), 10);
  VyrBody* line = MakePolyline(factory_, {{-3, 4, 20}, {3, 4, 20}});
  VyrMathDirection down(0, 0, -1);
  // Straight down, the line meets the sphere twice, above and below. The smart context keeps only
  // the upper image.
  for (const bool onlyNearest : {false, true}) {
    VyrTopProjectWiresOnShell project(&factory_, &data_, &down, line, sphere, false);
    project.SetSmartContext(onlyNearest);
    project.Run();
    VyrBody* result = project.GetResult();
    ASSERT_NE(result, nullptr);
    ASSERT_EQ(result->GetNbDomains(), onlyNearest ? 1 : 2);
    VyrListPtrVyrCell made, sources, faces;
    VyrRawColldouble distances;
    // The four lists run in parallel: entry i of distances belongs to edge i of made.
    project.GetCorrespondences(made, sources, faces, distances);
    ASSERT_GT(made.Size(), 0);
    for (int i = 1; i <= made.Size(); ++i) {
      auto* edge = static_cast<VyrEdge*>(made[i]);
      const double z = edge->GetStartVertex()->GetMathPoint().GetZ();
      // An image runs the same way as its source, also on the lower half.
      EXPECT_LT(edge->GetStartVertex()->GetMathPoint().GetX(), edge->GetEndVertex()->GetMathPoint().GetX());
      // The distance is the greatest along the edge, so it cannot be less than the one at its
      // start. On top the ends are at z = 8.66, which gives 11.34, while the middle is only 10.83
      // away. For the lower image the bound is merely a loose one.
      EXPECT_GE(distances[i], 20 - std::abs(z));
      EXPECT_TRUE(z > 0 || !onlyNearest);
    }
  }
}

TEST_F(LayOnShell, ARingAroundACylinderStaysClosed) {
  VyrBody* cylinder = MakeCylinder(factory_, VyrMathAxis(), 10, 20);
  VyrBody* ring = MakeArcs(factory_, VyrMathAxis({0, 0, 7}, {1, 0, 0}, {0, 1, 0}), 12, 0.5, 0.5 + Vyr2PI, 3);
  VyrTopProjectWiresOnShell project(&factory_, &data_, nullptr, ring, cylinder, false);
  // The wall is 2 away on the near side and 22 on the far side, so a limit of 3 leaves just the
  // near image.
  project.SetMaxDistanceValue(3);
  project.Run();
  VyrBody* result = project.GetResult();
  ASSERT_NE(result, nullptr);
  ASSERT_EQ(result->GetNbDomains(), 1);
  EXPECT_TRUE(result->GetDomain(1)->IsClosed());
  EXPECT_NEAR(GetLength(result), 10 * Vyr2PI, 1e-3);
}

// The corner of the wire lies beside the edge of the box, on any side of it.
TEST_F(LayOnShell, AWireOverASharpEdgeStaysWhole) {
  VyrBody* const box = MakeBox(factory_, VyrMathO, 10, 10, 10);
  for (const double y : {-0.004, 0.004}) {
    for (const double z : {9.996, 10.004}) {
      SCOPED_TRACE(std::to_string(y) + " " + std::to_string(z));
      // The edge of the box is at y = 0, z = 10. The corner of the wire is 0.004 off in both
      // directions, 0.0057 in all and within the tolerance of 0.01, but each sign puts it over
      // another combination of faces.
      VyrBody* const wire = MakePolyline(factory_, {{5, 5, z}, {5, y, z}, {5, y, 5}});
      VyrTopLayDownWiresOnShell lay(&factory_, &data_, nullptr, wire, box);
      lay.SetTolerance(0.01);
      lay.Run();
      EXPECT_TRUE(lay.IsCompletelyLaidDown());
      EXPECT_EQ(lay.GetResult()->GetNbDomains(), 1);
      EXPECT_EQ(FindFaults(lay.GetResult()), "");
    }
  }
}

// The near and the far image of half a ring meet at both ends.
TEST_F(LayOnShell, ImagesOnTwoSidesOfACylinderStayApart) {
  VyrBody* const cylinder = MakeCylinder(factory_, VyrMathAxis(), 5, 20);
  VyrBody* const arc = MakeArcs(factory_, VyrMathAxis({0, 0, 7}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), 6, 0.3, VyrPI + 0.3);
  VyrTopProjectWiresOnShell project(&factory_, &data_, nullptr, arc, cylinder, false);
  // No maximum distance is set, so the arc has an image 1 away and another 11 away on the opposite
  // wall. Each covers half the circle, and chaining them by their common ends would wrongly give
  // one closed wire.
  project.Run();
  ASSERT_EQ(project.GetResult()->GetNbDomains(), 2);
  for (const int i : {1, 2}) EXPECT_FALSE(project.GetResult()->GetDomain(i)->IsClosed());
}

TEST_F(LayOnShell, PiecesOfOneLineBecomeOneEdge) {
  VyrBody* const sheet = MakeSheet(factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0});
  VyrBody* const line = MakePolyline(factory_, {{1, 2, 3}, {4, 2, 3}, {9, 2, 3}});
  VyrTopProjectWiresOnShell project(&factory_, &data_, nullptr, line, sheet, false);
  // Both pieces lie on the line y = 2, z = 3, so the vertex at x = 4 has no purpose in the image
  // and has to vanish.
  project.SetSimplification(true);
  project.Run();
  EXPECT_EQ(project.GetResult()->GetNbCells(1), 1);
}

TEST_F(LayOnShell, TheNearestImageOfARingRoundABoxGoesRoundOnce) {
  VyrBody* box = MakeBox(factory_, VyrMathO, 10, 8, 6);
  VyrBody* ring = MakePolyline(factory_, {{-1, -1, 3}, {11, -1, 3}, {11, 9, 3}, {-1, 9, 3}}, true);
  VyrTopProjectWiresOnShell project(&factory_, &data_, nullptr, ring, box, false);
  // Each side of the ring also has an image on the opposite wall. With only the nearest kept, the
  // four walls give 10 + 8 + 10 + 8 = 36; the parts of the ring that stick out past the corners
  // add nothing.
  project.SetSmartContext(true);
  project.Run();
  ASSERT_NE(project.GetResult(), nullptr);
  EXPECT_EQ(project.GetResult()->GetNbDomains(), 1);
  EXPECT_NEAR(GetLength(project.GetResult()), 36, 1e-3);
}

namespace {
// Rings of the sphere that pass its pole at a distance, along its surface.
class RingsOnASphere : public LayOnShell {
protected:
  // They cross the seam at all angles, also along it and square to it.
  void CheckAround(double distance) {
    constexpr int kTurns = 24;
    // The shift of 0.04 keeps these turns off the quarter turns, which the second loop then takes
    // exactly.
    for (int i = 0; i < kTurns; ++i) Check(distance, Vyr2PI * i / kTurns + 0.04);
    for (int i = 0; i < 4; ++i) Check(distance, VyrPIBY2 * i);
  }
  // Builds a circle about an axis leaning by tilt from the pole. Its angular radius is tilt +
  // distance / 4 on the sphere of radius 4, so it passes the pole at the given arc length: with
  // the pole inside for a positive distance, outside for a negative one and on the ring for 0. For
  // 0.1 and a tilt of 0.8 the angle is 0.825, the radius 2.938 and the length 18.46.
  void Check(double distance, double turn, double tilt = 0.8, double start = 0.3) {
    SCOPED_TRACE(testing::Message() << distance << ", " << turn);
    const double reach = tilt + distance / 4;
    const VyrMathVector aside(std::cos(turn), std::sin(turn), 0), up(0, 0, 1), across = up ^ aside;
    const VyrMathVector normal = up * std::cos(tilt) + aside * std::sin(tilt);
    // The x axis is chosen so that angle 0 is the point of the ring nearest to the pole. A start
    // of 0 therefore puts the ring's vertex right there, and the usual 0.3 puts it beside.
    const VyrMathAxis axis(VyrMathO + normal * (4 * std::cos(reach)), normal ^ across, -across, normal);
    VyrBody* ring = MakeArcs(factory_, axis, 4 * std::sin(reach), start, start + Vyr2PI);
    VyrTopLayDownWiresOnShell lay(&factory_, &data_, nullptr, ring, sphere_);
    lay.Run();
    EXPECT_TRUE(lay.IsCompletelyLaidDown());
    ASSERT_NE(lay.GetResult(), nullptr);
    EXPECT_EQ(lay.GetResult()->GetNbDomains(), 1);
    EXPECT_NEAR(GetLength(lay.GetResult()), 8 * VyrPI * std::sin(reach), 1e-3);
    // Cutting the sphere along the result shows whether it really closes: there must be exactly
    // two parts. The smaller one is the cap inside the ring, with area 2 * pi * 16 * (1 -
    // cos(reach)), as reach stays below a quarter turn.
    const CutCopy parted(sphere_, lay.GetResult());
    EXPECT_EQ(FindFaults(parted.GetBody()), "");
    ASSERT_EQ(parted.GetPacks().size(), 2u);
    EXPECT_NEAR(std::min(parted.GetPacks()[0].area, parted.GetPacks()[1].area), 32 * VyrPI * (1 - std::cos(reach)),
                1e-2);
  }

  // The radius 4 is also written into the formulas of Check, so both must change together.
  VyrBody* sphere_ = MakeSphere(factory_, VyrMathAxis(), 4);
};
}  // namespace

TEST_F(RingsOnASphere, StayWholeBesideItsPole) {
  for (const double distance : {0.1, 0.008, -0.0025}) CheckAround(distance);
}

TEST_F(RingsOnASphere, StayWholeWithinTheResolutionOfItsPole) {
  for (const double distance : {0.0007, -0.00002, 0.0}) CheckAround(distance);
}

TEST_F(RingsOnASphere, MayBeginWhereTheyAreNearestToItsPole) {
  // Start 0 puts the vertex of the ring at its nearest point, 0.001661 from the pole, which then
  // lies just outside the ring.
  Check(-0.001661, 4.811, 0.24, 0);
}

TEST_F(LayOnShell, ALineAlongTheDirectionIsAPoint) {
  VyrBody* sheet = MakeGridShell(factory_, 1);
  VyrBody* line = MakePolyline(factory_, {{5, 5, 10}, {5, 5, 20}});
  VyrMathDirection down(0, 0, -1);
  // Seen along the direction the line shrinks to the point (5, 5). By default this gives a body of
  // dimension 0 whose vertex has a carrier; with suppression there is no result.
  for (const bool suppress : {false, true}) {
    VyrTopProjectWiresOnShell project(&factory_, &data_, &down, line, sheet, false);
    project.SetSuppressFlattenDomain(suppress);
    project.Run();
    VyrBody* result = project.GetResult();
    ASSERT_EQ(result == nullptr, suppress);
    if (!result) continue;
    EXPECT_EQ(result->GetDimension(), 0);
    EXPECT_TRUE(GetCarrier(result->GetDomain(1)->GetCell(1)));
  }
}

TEST_F(LayOnShell, VerticesFallOnTheNearestCell) {
  VyrBody* sheet = MakeGridShell(factory_, 1);
  const struct {
    VyrMathPoint at;
    int carrier;  // dimension, -1 for none
  } cases[] = {{{5, 5, 0.1}, 2}, {{10.1, 5, 0}, 1}, {{-0.1, -0.1, 0}, 0}, {{0, 5, 0.1}, 1}, {{5, 5, 1}, -1}};
  // The sheet spans 0 to 10 and the tolerance is 0.2. A point 0.1 beyond a side falls on that
  // edge, and one 0.14 off the corner falls on the vertex. Above the border, at (0, 5, 0.1), face
  // and edge are equally near and the edge wins. At a height of 1 nothing is in reach and the
  // result is null.
  for (const auto& [at, carrier] : cases) {
    SCOPED_TRACE(at.GetX());
    VyrTopLayDownVxOnShell lay(&factory_, &data_, MakePointBody(factory_, at), sheet);
    lay.SetTolerance(0.2);
    lay.Run();
    VyrBody* result = lay.GetResult();
    ASSERT_EQ(result != nullptr, carrier >= 0);
    if (!result) continue;
    VyrCell* vertex = result->GetDomain(1)->GetCell(1);
    ASSERT_NE(GetCarrier(vertex), nullptr);
    EXPECT_EQ(GetCarrier(vertex)->GetDimension(), carrier);
    EXPECT_LT(static_cast<VyrVertex*>(vertex)->GetMathPoint().DistanceTo(at), 0.2);
  }
}

TEST_F(LayOnShell, WhatHasItsGeometryOnAFaceLiesThere) {
  VyrBody* sheet = MakeGridShell(factory_, 1);
  VyrListPtrVyrCell faces;
  sheet->GetAllCells(faces, 2);
  VyrSurface* plane = static_cast<VyrFace*>(faces[1])->GetSurface();
  const auto makeLine = [&](const VyrMathPoint& a, const VyrMathPoint& b) {
    // The line is made from parameters on the surface of the face itself, so it has its geometry
    // there and needs no projection.
    VyrSurParam ends[2];
    plane->GetParam(a, ends[0]);
    plane->GetParam(b, ends[1]);
    return factory_.CreatePLine(plane, ends[0], ends[1]);
  };
  const struct {
    const char* name;
    VyrListPtrVyrCurve curves;
    int expected;
  } cases[] = {
      {"inside", {makeLine({2, 2, 0}, {8, 2, 0}), makeLine({8, 2, 0}, {8, 8, 0})}, 2},
      {"half outside", {makeLine({2, 2, 0}, {8, 2, 0}), makeLine({8, 2, 0}, {18, 2, 0})}, 1},
      {"outside", {makeLine({12, 2, 0}, {18, 2, 0})}, 0},
  };
  // The order matters: the first round runs before the tree of faces has been asked for, the
  // second after it.
  for (const bool hasTree : {false, true}) {
    for (const auto& [name, curves, expected] : cases) {
      SCOPED_TRACE(testing::Message() << name << (hasTree ? ", found by the tree of faces" : ""));
      VyrBody* wire = MakeWireBody(factory_, curves);
      // 2 means that all of the wire lies on the sheet, 1 a part and 0 nothing. The line outside
      // shares the plane but not the area of the face, so it has no carrier.
      EXPECT_EQ(wire->IsLyingOn(sheet), expected);
      EXPECT_EQ(GetCarrier(wire->GetDomain(1)->GetCell(1)), expected ? faces[1] : nullptr);
      // The relation has a direction: a sheet does not lie on a wire.
      EXPECT_EQ(sheet->IsLyingOn(wire), 0);
    }
    sheet->Freeze();
    VyrFaceTree::Get(static_cast<const VyrShell&>(*sheet->GetDomain(1)));
  }
}

// Edge by edge and face by face, as older callers do it.
TEST_F(LayOnShell, SingleImagesAreStrungTogether) {
  VyrBody* const shell = MakeGridShell(factory_, 2);
  VyrBody* const wires = MakePolyline(factory_, {{5, 5, 3}, {15, 5, 3}, {15, 15, 4}, {25, 15, 4}});
  auto* const wire = static_cast<VyrWire*>(wires->GetDomain(1));
  VyrTopBooleanOperator builder(&factory_, &data_, factory_.CreateBody());
  VyrMathDirection down(0, 0, -1);
  VyrListPtrVyrCell edges, faces;
  wires->GetAllCells(edges, 1);
  shell->GetAllCells(faces, 2);
  VyrRawColldouble distances;
  for (VyrCell* const cell : edges) {
    for (VyrCell* const face : faces) {
      auto* const edge = static_cast<VyrEdge*>(cell);
      VyrSurface* const plane = static_cast<VyrFace*>(face)->GetSurface();
      const std::unique_ptr<VyrProjectionCrvSur> projection(VyrCreateProjection(
          &factory_, nullptr, edge->GetCurve(), edge->GetLimits(), plane, plane->GetLimits(), &down));
      projection->Run();
      projection->BeginningCurve();
      // Every pair must give an image, also where the edge passes beside the face, because the
      // projection goes onto the surface and not onto the bounded face. RelimitWireProjection gets
      // the face as well, to cut the image down to it.
      ASSERT_TRUE(projection->NextCurve());
      VyrPCurve* const image = projection->GetPCurve();
      VyrMathSetOfPointsND* map = projection->GetCurveMap();
      VyrEdgeCurve* const curve = factory_.CreateEdgeCurve({image});
      VyrListPtrVyrEdge made;
      VyrListPtrVyrVertex ends;
      builder.RelimitWireProjection(edge, wire, static_cast<VyrFace*>(face), image, curve, curve->GetLimits().GetLow(),
                                    curve->GetLimits().GetHigh(), &down, 1, &map, made, ends, distances);
      factory_.GiveUp(curve);
    }
  }
  VyrBody* const result = factory_.CreateBody();
  // No edges are passed here: the builder has kept those of the calls above and strings them
  // together. The three source edges give 2 + 2 + 1 = 5 pieces with lengths 10 + 10 + 5 = 25, as
  // the last one leaves the shell at x = 20.
  builder.CreateWiresFromWiresProjection(shell, nullptr, wires, nullptr, false, false, false, 1, result);
  ASSERT_EQ(result->GetNbDomains(), 1);
  EXPECT_EQ(result->GetDomain(1)->GetNbCells(), 5);
  EXPECT_NEAR(GetLength(result), 25, 1e-6);
  const VyrVertex* const start = static_cast<VyrEdge*>(result->GetDomain(1)->GetCell(1))->GetStartVertex();
  EXPECT_NEAR(start->GetMathPoint().DistanceTo({5, 5, 0}), 0, 1e-9);
  // The distances of all calls gather in one list, and the highest part of the wire is at z = 4.
  EXPECT_NEAR(*std::max_element(distances.begin(), distances.end()), 4, 1e-9);

  // What lies on the shell is taken over as it is.
  VyrListPtrVyrFace covered;
  VyrListPtrVyrEdge left;
  VyrListPtrVyrCell references, copies, supports;
  auto* const laid = static_cast<VyrWire*>(result->GetDomain(1));
  EXPECT_EQ(builder.DuplicateLyingEdges(laid, static_cast<VyrShell*>(shell->GetDomain(1)), 1, covered, left, references,
                                        copies, supports, distances),
            VyrTopLyingOnAll);
  VyrBody* const again = factory_.CreateBody();
  // Nothing was projected for this second wire; its edges come from DuplicateLyingEdges on the
  // same builder, which therefore has to be called first.
  builder.CreateWiresFromWiresProjection(shell, nullptr, result, nullptr, true, false, false, 1, again);
  ASSERT_EQ(again->GetNbDomains(), 1);
  EXPECT_NEAR(GetLength(again), 25, 1e-6);
  EXPECT_EQ(again->IsLyingOn(shell), 2);
}

// The edges of a joined wire may end apart at their common vertex.
TEST_F(LayOnShell, AWireWithAGapAtAVertexStaysWhole) {
  VyrBody* const sheet = MakeSheet(factory_, {0, 0, 0}, {20, 0, 0}, {0, 10, 0});
  VyrBody *const wire = MakePolyline(factory_, {{1, 2, 0}, {9, 2, 0}}), *const next = MakePolyline(
                                                                            factory_, {{9.02, 2, 0}, {15, 2, 0}});
  auto *const first = static_cast<VyrWire*>(wire->GetDomain(1)), *const second =
                                                                     static_cast<VyrWire*>(next->GetDomain(1));
  // Merging gives both edges one common vertex before the second is added to the first wire. The
  // curves themselves still end at 9 and 9.02.
  VyrTopologicalOperator(&factory_, &data_).MergeVertices(first->GetVertex(1), second->GetVertex(0));
  first->AddCell(second->GetCell(1));
  VyrTopLayDownWiresOnShell lay(&factory_, &data_, nullptr, wire, sheet);
  lay.Run();
  VyrBody* const result = lay.GetResult();
  ASSERT_NE(result, nullptr);
  EXPECT_EQ(result->GetNbDomains(), 1);
  // The gap of 0.02 is neither filled nor allowed to split the wire: 8 + 5.98 = 13.98 in one
  // domain.
  EXPECT_NEAR(GetLength(result), 8 + 5.98, 1e-6);
}
