#include <sstream>

#include "BodyMeasures.h"
#include "HybridFactories.h"
#include "HybridTest.h"
#include "TestBodies.h"
#include "VyrHybIntersect.h"
#include "VyrMathConstants.h"
#include "VyrTransfoManager.h"

namespace {

constexpr double kPi = VyrPI;
const VyrMathAxis kAxis;

class Intersections : public HybridTest {
protected:
  std::unique_ptr<VyrHybIntersect> Make(VyrBody* a, VyrBody* b) {
    return std::unique_ptr<VyrHybIntersect>(VyrCreateTopIntersect(factory_, NewData(), a, b));
  }
  using Options = std::function<void(VyrHybIntersect&)>;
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
            return static_cast<const VyrCell*>(origin)->IsIn(input);
          }));
        }
      }
    }
  }
};

struct Case {
  const char* name;
  std::function<VyrBody*(VyrGeoFactory&)> first, second;
  int wires, points;
  double length;
};

const VyrMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

VyrMathAxis AxisAt(const VyrMathPoint& origin, const VyrMathVector& x, const VyrMathVector& y) {
  return VyrMathAxis(origin, x, y, x ^ y);
}

TEST_F(Intersections, HaveTheLengthsAndCountsOfClosedForms) {
  const auto box = [](VyrGeoFactory& f) { return MakeBox(f, {0, 0, 0}, 10, 10, 10); };
  const auto level = [](double z) {
    return [z](VyrGeoFactory& f) { return MakeSheet(f, {-20, -20, z}, {40, 0, 0}, {0, 40, 0}); };
  };
  const auto cylinder = [](VyrGeoFactory& f) { return MakeCylinder(f, AxisAt({0, 0, -10}, kX, kY), 3, 20); };
  const auto sphere = [](VyrGeoFactory& f) { return MakeSphere(f, kAxis, 5); };
  const auto line = [](VyrMathPoint a, VyrMathPoint b) {
    return [a, b](VyrGeoFactory& f) { return MakePolyline(f, {a, b}); };
  };
  const auto circle = [](double x, double radius) {
    return [x, radius](VyrGeoFactory& f) { return MakeArcs(f, AxisAt({x, 0, 0}, kX, kY), radius, 0, 2 * kPi); };
  };
  constexpr double kEllipse = 1.3506438810476755;  // complete elliptic integral E(1/2)
  const Case cases[] = {
      {"boxes that overlap at a corner", box,
       [](VyrGeoFactory& f) {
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
         return MakeSheet(f, {15, 15, 0}, {10, 0, 0}, {0, 10, 0});
       },
       1, 0, 20},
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
    for (const bool exchanged : {false, true}) {
      SCOPED_TRACE(std::string(it.name) + (exchanged ? ", exchanged" : ""));
      VyrBody *a = Keep(it.first(*factory_)), *b = Keep(it.second(*factory_));
      if (exchanged) std::swap(a, b);
      const VyrBody* const result = Intersect(a, b);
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

// The second body is made of faces of the first one, or of its whole shell beside another.
TEST_F(Intersections, OfBodiesThatShareCells) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrBody* const roof = Keep(factory_->CreateBody());
  VyrShell* const shell = roof->CreateShell();
  shell->AddCell(CellAt<VyrFace>(box, {5, 5, 10}));
  roof->AddDomain(shell);
  for (const bool exchanged : {false, true}) {
    const VyrBody* const result = exchanged ? Intersect(roof, box) : Intersect(box, roof);
    ASSERT_TRUE(result);
    EXPECT_NEAR(MeasureLength(result), 40, 1e-6);
    ExpectOriginsInBoth(result, {box, roof});
  }
  VyrBody* const wire = Keep(factory_->CreateBody());
  VyrWire* const edges = wire->CreateWire();
  edges->AddCell(CellAt<VyrEdge>(box, {5, 0, 10}));
  wire->AddDomain(edges);
  const VyrBody* const result = Intersect(wire, box);
  ASSERT_TRUE(result);
  EXPECT_NEAR(MeasureLength(result), 10, 1e-6);
  ExpectOriginsInBoth(result, {box, wire});
}

}  // namespace
