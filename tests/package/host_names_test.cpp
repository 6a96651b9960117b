#include <memory>

#include "FactoryGuard.h"
#include "QuillonAnalysis.h"
#include "QuillonConstruction.h"

// Classes of a host, outside every namespace. The library has some of the same name.
struct FacePoint {
  virtual ~FacePoint() = default;
  virtual int Draw() { return 1; }
};
struct EdgePoint {
  virtual ~EdgePoint() = default;
  virtual int Draw() { return 2; }
};

using HostNames = FactoryTest;

TEST_F(HostNames, StandInForNothingInside) {
  const std::unique_ptr<FacePoint> face(new FacePoint);
  const std::unique_ptr<EdgePoint> edge(new EdgePoint);
  EXPECT_EQ(face->Draw() + edge->Draw(), 3);

  VyrTopData data;
  const auto makeSheet = [&](double z, double middle) {
    std::vector<VyrMathPoint> poles;
    for (const double y : {0, 5, 10}) {
      for (const double x : {0, 5, 10}) poles.emplace_back(x, y, x == 5 && y == 5 ? middle : z);
    }
    return Keep(VyrCreateSkin(factory_, &data,
                              factory_->CreateNurbsSurface(2, {0, 10}, {3, 3}, 2, {0, 10}, {3, 3}, poles), nullptr));
  };
  // In the middle a quarter of the way to the pole: 0 + 4 / 4 and 10 - 6 / 4.
  const std::unique_ptr<VyrDistanceMinBodyBody> distance(
      VyrCreateDistanceMinTopo(factory_, &data, makeSheet(0, 4), makeSheet(10, 4), VyrSkillAdvanced));
  EXPECT_EQ(distance->Run(), 0);
  EXPECT_NEAR(distance->GetDistance(), 7.5, 1e-6);
}
