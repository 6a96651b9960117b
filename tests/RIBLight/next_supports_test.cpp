// The cells on which a rib may go on from the end of a nuplet.
#include "SmallRib.h"
#include "TestBodies.h"
#include "VyrPlane.h"

namespace {

// Rolls along edges too.
class EdgeRib : public VyrTopRib {
public:
  // Tests switch this off to see the faces alone.
  bool acceptsEdges = true;
  bool CanAcceptCandidate(VyrEdge*, int) override { return acceptsEdges; }
};

class NextSupports : public SectionRibTest {
protected:
  // Puts an EdgeRib in place of the fixture's rib and starts it at the given place. The reference
  // is valid until rib_ is replaced or reset.
  EdgeRib& StartRib(const VyrMathPoint& place) {
    auto rib = std::make_unique<EdgeRib>();
    EdgeRib& result = *rib;
    rib_ = std::move(rib);
    rib_->SetMacroTool(macroTool_.get());
    StartAt(place);
    return result;
  }
  // Cells by the centres of their boxes, the highest first.
  std::vector<VyrMathPoint> GetNext(int direction, VyrTopRibPropagation propagation = VyrTopRibPropagationNormal) {
    // The candidates are stored in the end nuplet, and tests read them there again after this call
    // for more than their places.
    VyrTopRibNuplet* const end = rib_->GetEndNuplet(direction);
    rib_->GetSupportCandidates(direction, propagation, end, false);
    std::vector<VyrMathPoint> places;
    for (const VyrTopRibSupport* const next : end->GetSupCand(direction, 1)->GetSupportCandidatesList()) {
      VyrMathBox box;
      next->GetSuppCell()->GetBoundingBox(box);
      places.push_back(box.GetCenter());
    }
    // The order in which candidates are found does not matter to the tests. Sorting by height
    // makes it definite as long as no two centres are equally high.
    std::sort(places.begin(), places.end(), [](const auto& a, const auto& b) { return a.GetZ() > b.GetZ(); });
    return places;
  }
  // The assertion on the sizes leaves this helper alone, before the loop can index past the
  // shorter list. The calling test goes on.
  static void ExpectPlaces(const std::vector<VyrMathPoint>& found, const std::vector<VyrMathPoint>& expected) {
    ASSERT_EQ(found.size(), expected.size());
    for (std::size_t i = 0; i < found.size(); ++i) EXPECT_LT(found[i].DistanceTo(expected[i]), 1e-3) << i;
  }
};

}  // namespace

TEST_F(NextSupports, AreTheEdgeAndTheFaceBehindIt) {
  SetShell(Keep(MakeBox(*factory_, VyrMathO, 10, 8, 6)), Keep(factory_->CreatePlane({0, 4, 0}, {1, 4, 0}, {0, 4, 1})));
  // This setting lets the rib pass the sharp edges of the box. AreNoneBeyondASharpEdgeOfASmoothRib
  // leaves it out and finds nothing there.
  macroTool_->SetSuppPropagType(1, 1);
  EdgeRib& rib = StartRib({5, 4, 6});
  // Which way direction 1 runs is not fixed, so the expected places follow from the end that was
  // found. If it is at x = 10, the edge has its centre at (10, 4, 6) and the side face at (10, 4,
  // 3); the other end then has x = 0.
  const bool endsRight = GetEnd(1).GetX() > 5;
  const double x = endsRight ? 10 : 0;
  ExpectPlaces(GetNext(1), {{x, 4, 6}, {x, 4, 3}});
  for (const VyrTopRibSupport* const next : rib.GetEndNuplet(1)->GetSupCand(1, 1)->GetSupportCandidatesList()) {
    // The edge has two bumpers, one for each of its faces, and one of them is the face that the
    // rib comes from. A face has none.
    const bool isEdge = next->GetDimension() == 1;  // it lies between both faces
    EXPECT_EQ(next->GetNumberOfBumpers(), isEdge ? 2 : 0);
    EXPECT_EQ(next->GetCoveredBumper(), isEdge ? 1 : 0);
  }
  rib.acceptsEdges = false;
  ExpectPlaces(GetNext(-1), {{10 - x, 4, 3}});
  EXPECT_TRUE(rib.HasCandidate(-1, VyrTopRibPropagationNormal, rib.GetEndNuplet(-1)));
  // A coarse rib may stay on its support, beyond the border.
  ExpectPlaces(GetNext(-1, VyrTopRibPropagationCoarse), {{5, 4, 6}, {10 - x, 4, 3}});
}

// At the corner of a box the upright edge leaves the roof; all edges in the middle of a saddle go on smoothly.
TEST_F(NextSupports, BehindACornerAreEdgesThatTheFaceTouches) {
  // The plane x = y runs along the diagonal in both cases. On the box it leads from the middle of
  // the roof to a corner where three edges meet, of which two border the roof. On the saddle it
  // leads to the middle, where all four edges count.
  const struct {
    const char* name;
    VyrBody* shell;
    VyrMathPoint start, corner;
    int edges;
  } cases[] = {{"box", Keep(MakeBox(*factory_, VyrMathO, 10, 10, 6)), {5, 5, 6}, {10, 10, 6}, 2},
               {"saddle", Keep(MakeSaddle(*factory_, 20, 8)), {4, 4, 0}, VyrMathO, 4}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    SetShell(c.shell, Keep(factory_->CreatePlane({0, 0, 0}, {1, 1, 0}, {0, 0, 1})));
    macroTool_->SetSuppPropagType(1, 1);
    StartRib(c.start);
    // Takes the end that reached the corner. The assertion below catches the case that neither
    // did, as -1 is chosen without a look.
    const int direction = GetEnd(1).DistanceTo(c.corner) < 1e-6 ? 1 : -1;
    ASSERT_LT(GetEnd(direction).DistanceTo(c.corner), 1e-6);
    // Called for the candidates that it leaves in the end nuplet; the places are not needed.
    GetNext(direction);
    int edges = 0;
    for (const VyrTopRibSupport* const next :
         rib_->GetEndNuplet(direction)->GetSupCand(direction, 1)->GetSupportCandidatesList()) {
      if (next->GetDimension() != 1) continue;
      ++edges;
      EXPECT_EQ(next->GetNumberOfBumpers(), 2);
    }
    EXPECT_EQ(edges, c.edges);
    // The rib refers to the macro tool and the present shell, so it has to go before the next case
    // sets another one.
    rib_.reset();
  }
}

// The rib runs along the border of the first of two faces, to the edge between them.
TEST_F(NextSupports, BehindAnEdgeAreTheFaceBesideItAndWhatGoesOnFromThat) {
  // A rise of 5 over a length of 10 bends the strip by about 27 degrees. Type 2 goes on across the
  // flat joint and stops at this bend, while type 1 passes it.
  const struct {
    double rise;
    int propagation;
    bool goesOn;
  } cases[] = {{0, 2, true}, {5, 2, false}, {5, 1, true}};
  for (const auto& c : cases) {
    SetShell(Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {20, 0, c.rise}})),
             Keep(factory_->CreatePlane({0, 0, 0}, {1, 0, 0}, {0, 0, 1})));
    macroTool_->SetSuppPropagType(1, c.propagation);
    VyrDomain* const shell = macroTool_->GetSupportDomain(1);
    auto *const beside = CellAt<VyrFace>(shell, {5, 4, 0}), *const next = CellAt<VyrFace>(shell, {15, 4, c.rise / 2});
    auto *const border = CellAt<VyrEdge>(shell, {5, 0, 0}), *const link = CellAt<VyrEdge>(shell, {10, 4, 0});
    SectionNuplet nuplet(1);
    nuplet.SetTool(macroTool_->GetTool());
    nuplet.SetSupport(1, {border, 1, 1, VyrTopRibSupport::kInside});
    // The contact is the vertex at the end of the border, and the link is the edge across the
    // strip that both faces share.
    VyrSupContact contact(CellAt<VyrVertex>(shell, {10, 0, 0}), link, border, border, VyrSupContact::kOnLink);
    const auto isRolling = [&](VyrFace* candidate) {
      int orientation = 0;
      return rib_->IsNextRolling(1, &nuplet, 1, &contact, candidate, true, orientation);
    };
    EXPECT_FALSE(isRolling(beside)) << "it lies over neither side yet";
    // A nuplet on an edge knows its neighbouring faces as bumpers. Once the first face is one, the
    // rib may roll on it, and the second face is judged by how it continues the first.
    nuplet.GetSupp(1)->AddBumper(beside, 1);
    EXPECT_TRUE(isRolling(beside));
    EXPECT_EQ(isRolling(next), c.goesOn);
  }
}

TEST_F(NextSupports, AreNoneBeyondASharpEdgeOfASmoothRib) {
  SetShell(Keep(MakeBox(*factory_, VyrMathO, 10, 8, 6)), Keep(factory_->CreatePlane({0, 4, 0}, {1, 4, 0}, {0, 4, 1})));
  StartRib({5, 4, 6}).acceptsEdges = false;
  ExpectPlaces(GetNext(1), {});
  EXPECT_FALSE(rib_->HasCandidate(1, VyrTopRibPropagationNormal, rib_->GetEndNuplet(1)));
  // Removing the propagation of the support altogether must not open the way either; the opposite
  // end is used, which has no candidates yet.
  macroTool_->UnsetPropag(1);
  ExpectPlaces(GetNext(-1), {});
}
