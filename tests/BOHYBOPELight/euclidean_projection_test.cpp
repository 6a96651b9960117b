/*
 * Projects points onto boxes, sheets and faceted bodies and checks which feet come back, how far
 * off they are and what line joins them. The tests set limits on an operator before running it,
 * then ask it for the result body, whose domains serve as keys for distances and lines. A null key
 * is accepted too.
 */
#include "BodyMeasures.h"
#include "Cutting.h"
#include "HybridTest.h"
#include "TestBodies.h"
#include "VyrCreatePolyBody.h"
#include "VyrTessSettings.h"
#include "VyrTopProjection.h"

namespace {

class EuclideanProjections : public HybridTest {
protected:
  // Hands the operator to a unique_ptr, so it ends with the caller's scope. Null bodies pass
  // straight through, which the error test relies on.
  std::unique_ptr<VyrTopProjection> Make(VyrBody* body, VyrBody* support) {
    return std::unique_ptr<VyrTopProjection>(
        VyrCreateTopEuclideanProjection(factory_, NewData(), body, support, nullptr));
  }
};

// A point in a box.
TEST_F(EuclideanProjections, KeepTheSolutionsThatAreWanted) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 5, 7, 9));
  VyrBody* const point = Keep(MakePointBody(*factory_, {2, 2, 4}));
  // The point lies 2 and 3 from the walls across x, 2 and 5 across y, 4 and 5 across z. A limit of
  // zero or less means none, and a foot exactly at the limit is left out: 5 drops both fives, 2
  // drops everything. Asking for the nearest keeps ties and overrides the limit.
  const struct {
    const char* name;
    double maxDistance;
    int onlyNearest;
    std::vector<double> distances;
  } cases[] = {
      {"all", 0, 0, {2, 2, 3, 4, 5, 5}}, {"not positive", -1, 0, {2, 2, 3, 4, 5, 5}},
      {"near ones", 5, 0, {2, 2, 3, 4}}, {"none is so near", 2, 0, {}},
      {"nearest", 0, 1, {2, 2}},         {"nearest, whatever its distance", 1, 1, {2, 2}},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    const std::unique_ptr<VyrTopProjection> op = Make(point, box);
    op->SetMaxDistance(it.maxDistance);
    op->SetBestSolWanted(it.onlyNearest);
    // A second run must give the same answer, with a result of its own to keep.
    for (const int run : {1, 2}) {
      SCOPED_TRACE(run);
      EXPECT_EQ(op->Run(), 0);
      VyrBody* const result = op->GetResult();
      ASSERT_TRUE(result);
      // Holds even where the limit leaves a result without domains.
      EXPECT_EQ(op->GetDistance(nullptr), 2);
      Keep(result);
      std::vector<double> distances;
      for (int i = 1; i <= result->GetNbDomains(); ++i) {
        VyrDomain* const domain = result->GetDomain(i);
        distances.push_back(op->GetDistance(domain));
        VyrListPtrVyrGeometry origins;
        journal_->FindFirsts(domain->GetCell(1), origins, 1);
        // The journal must trace the vertex of each foot back to the projected point.
        EXPECT_TRUE(origins.Locate(point->GetDomain(1)->GetCell(1)));
      }
      std::sort(distances.begin(), distances.end());
      EXPECT_EQ(distances, it.distances);
    }
  }
}

TEST_F(EuclideanProjections, DrawTheLineToAPoint) {
  for (const bool isPolyhedral : {false, true}) {
    SCOPED_TRACE(isPolyhedral ? "triangles" : "exact");
    VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
    if (isPolyhedral) sheet->MarkPolyhedral();
    VyrBody* const points = Keep(MakePointBody(*factory_, {2, 2, 4}));
    // The first of these has no foot, since x = -5 is off the sheet. The other two become domains
    // 2 and 3.
    for (const VyrMathPoint& at : {VyrMathPoint(-5, 2, 4), VyrMathPoint(5, 5, 7), VyrMathPoint(6, 6, 0)}) {
      points->AddDomain(Keep(MakePointBody(*factory_, at))->GetDomain(1));
    }
    const std::unique_ptr<VyrTopProjection> op = Make(points, sheet);
    VyrBody* const result = Run(*op, {points, sheet});
    ASSERT_EQ(result->GetNbDomains(), 3);
    // Null picks the line of the first point, 4 long, though the last point is at distance 0. The
    // reference lets the body be asked below whether it is deleted.
    VyrRef<VyrBody> first(op->GetLine(nullptr));
    ASSERT_TRUE(first);
    EXPECT_NEAR(MeasureLength(first.get()), 4, 1e-6);
    EXPECT_EQ(FindFaults(first.get()), "");
    VyrBody* const second = op->GetLine(result->GetDomain(2));
    EXPECT_NEAR(MeasureLength(second), 7, 1e-6);
    // Asking for another line deletes the one before, so the first had to be measured earlier.
    EXPECT_TRUE(first->IsDeleted());
    EXPECT_FALSE(op->GetLine(result->GetDomain(3))) << "the point lies on the sheet";
  }
}

// Beside a round body the nearest place mostly lies on a fold between facets. A sharp edge is no place, as on the body
// that the facets stand for.
TEST_F(EuclideanProjections, FindTheNearestPlaceOnFacets) {
  const VyrTessSettings coarse(0.1, VyrMathInfinite, VyrPIBY4);
  const auto makeFacets = [&](VyrBody* body) {
    return Keep(VyrCreatePolyBody(factory_, NewData(), Keep(body), coarse));
  };
  VyrBody* const pin = makeFacets(MakeCylinder(*factory_, VyrMathAxis(VyrMathO), 4, 10));
  VyrBody* const box = makeFacets(MakeBox(*factory_, VyrMathO, 10, 10, 10));
  for (const double angle : {0.0, 0.2, 0.5, 1.3, 4.0}) {
    SCOPED_TRACE(angle);
    VyrBody* const point = Keep(MakePointBody(*factory_, {9 * std::cos(angle), 9 * std::sin(angle), 3}));
    const std::unique_ptr<VyrTopProjection> op = Make(point, pin);
    op->SetBestSolWanted(1);
    op->Run();
    ASSERT_TRUE(Keep(op->GetResult()));
    // The exact distance is 9 - 4 = 5. The tolerance leaves room for facets that cut inside the
    // round wall.
    EXPECT_NEAR(op->GetDistance(nullptr), 5, 0.15);
  }
  // Nearest to this point is the upright edge at x = y = 0, and no face has a foot for it. The
  // result is then null, not an empty body.
  const std::unique_ptr<VyrTopProjection> beside = Make(Keep(MakePointBody(*factory_, {-3, -4, 5})), box);
  beside->Run();
  EXPECT_FALSE(beside->GetResult());
}

TEST_F(EuclideanProjections, TellWhatCannotBeProjected) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  VyrBody* const other = Keep(MakeSheet(*factory_, {0, 0, 5}, {10, 0, 0}, {0, 10, 0}));
  EXPECT_EQ(GetErrorOf([&] { Make(other, sheet)->Run(); }), "TopOpInNotVertex_ERR_5017");
  // The kind of body is checked before the missing support, so the error is the same as above.
  EXPECT_EQ(GetErrorOf([&] { Make(other, nullptr)->Run(); }), "TopOpInNotVertex_ERR_5017");
  EXPECT_EQ(GetErrorOf([&] { Make(nullptr, sheet)->Run(); }), "TopOpInNull");
  // With a proper point, a missing support raises no error but shows in the return code.
  EXPECT_EQ(Make(Keep(MakePointBody(*factory_, {2, 2, 4})), nullptr)->Run(), 999);
}

}  // namespace
