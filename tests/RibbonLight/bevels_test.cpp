// A ribbon operator from start to end: edges of solids are bevelled along ribs.
#include "BevelRibbon.h"
#include "BodyMeasures.h"
#include "Cutting.h"
#include "MovedBody.h"
#include "PatchBody.h"
#include "TestBodies.h"

namespace {

class Bevels : public CellsTest {
protected:
  using Corners = std::vector<VyrMathPoint>;

  void AddFlatFace(PatchBody& parts, const Corners& corners) {
    VyrPlane* const plane = factory_->CreatePlane(corners[0], corners[1], corners[2]);
    std::vector<VyrSurParam> places(corners.size());
    for (std::size_t i = 0; i < corners.size(); ++i) plane->GetParam(corners[i], places[i]);
    parts.AddFace(plane, {parts.MakePolygon(plane, places)});
  }
  // A profile in the plane y = 0, 10 deep.
  VyrBody* MakeProfile(const Corners& profile) {
    const VyrMathVector deep(0, 10, 0);
    PatchBody parts(*factory_);
    AddFlatFace(parts, profile);
    Corners back;
    for (std::size_t i = profile.size(); i-- > 0;) back.push_back(profile[i] + deep);
    AddFlatFace(parts, back);
    for (std::size_t i = 0; i < profile.size(); ++i) {
      const VyrMathPoint &from = profile[i], &to = profile[(i + 1) % profile.size()];
      AddFlatFace(parts, {from, from + deep, to + deep, to});
    }
    return Keep(parts.MakeSolid());
  }
  // The solid with bevels 2 wide along the edges that are nearest to the places.
  VyrBody* Bevel(VyrBody* solid, const std::vector<VyrMathPoint>& places) {
    journal_ = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    VyrBody* const body = Keep(factory_->CreateBody());
    BevelRibbon ribbon(level_, journal_.get(), body);
    for (const VyrMathPoint& place : places) ribbon.Bevel(solid, CellAt<VyrEdge>(solid, place), 2);
    ribbon.Run(1);
    return body;
  }

  VyrRef<VyrKroJournalList> journal_;
};

}  // namespace

TEST_F(Bevels, CutOffOrFillEdges) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrBody* const cylinder = Keep(MakeCylinder(*factory_, VyrMathAxis(), 5, 10));
  const double ring = VyrPI * (50 - 98 / 3.0);  // what a round edge loses
  const struct {
    const char* name;
    VyrBody* solid;
    std::vector<VyrMathPoint> places;
    int faces;
    double volume;
  } cases[] = {
      {"one edge", box, {{10, 5, 10}}, 7, 980},
      {"two edges of one face", box, {{10, 5, 10}, {0, 5, 10}}, 8, 960},
      {"a concave edge",
       MakeProfile({{0, 0, 0}, {10, 0, 0}, {10, 0, 4}, {4, 0, 4}, {4, 0, 10}, {0, 0, 10}}),
       {{4, 5, 4}},
       9,
       660},
      {"a round edge", cylinder, {{0, 5, 10}}, 6, 250 * VyrPI - ring},
      {"two of them", cylinder, {{0, 5, 10}, {0, 5, 0}}, 8, 250 * VyrPI - 2 * ring},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    const double volume = MeasureVolume(one.solid);
    VyrBody* const result = Bevel(one.solid, one.places);
    EXPECT_EQ(FindFaults(result), "");
    EXPECT_EQ(result->GetNbCells(2), one.faces);
    EXPECT_NEAR(MeasureVolume(result), one.volume, 1e-6 * one.volume);
    EXPECT_EQ(MeasureVolume(one.solid), volume) << "the input has changed";
  }
}
