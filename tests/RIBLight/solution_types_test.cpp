// Where solutions lie on their supports, and which of them can follow one another.
#include "PlaneRib.h"
#include "TestBodies.h"
#include "VyrErrors.h"

namespace {

// Compares nuplets that carry little more than supports and solution types. The fixture stacks
// four parallel sheets, so that each support has a face of its own, and CreateNuplet sets one type
// per support on the faces it is told. The tests then merge types within one nuplet, take them
// over from another, or ask whether two nuplets may follow one another. The answers depend on the
// types and on whether both nuplets name the same face.
class SolutionTypes : public PlaneRibTest {
protected:
  void SetUp() override {
    VyrListPtrVyrBody sheets;
    for (const double z : {0., 1., 2., 3.}) sheets.Append(Keep(MakeSheet(*factory_, {0, 0, z}, {5, 0, 0}, {0, 5, 0})));
    SetSupports(sheets);
  }
  std::unique_ptr<VyrTopRibNuplet> CreateNuplet(const std::vector<int>& types, const std::vector<int>& faces = {}) {
    auto nuplet = std::make_unique<LineNuplet>(static_cast<int>(types.size()));
    nuplet->SetTool(macroTool_->GetTool());
    // Supports count from 1, the vectors from 0. Without a list of faces, support i lies on face
    // i, so at most four types fit the four sheets.
    for (int i = 1; i <= nuplet->GetDimension(); ++i) {
      nuplet->SetSupport(i, {GetFace(faces.empty() ? i : faces[i - 1]), 1, 1, types[i - 1]});
    }
    return nuplet;
  }
};

}  // namespace

TEST_F(SolutionTypes, OfSeveralSupportsKeepTheWorst) {
  const struct {
    std::vector<int> types;
    // The worst is not the highest number: 2 wins over 8, though 8 wins over 1.
    int expected;
  } cases[] = {{{1, 8}, 8}, {{2, 8}, 2}, {{5, 0}, 5}, {{12, 1}, 12}, {{0, 0}, 0}};
  for (const auto& c : cases) EXPECT_EQ(CreateNuplet(c.types)->GetGlobalSolType(), c.expected);
}

TEST_F(SolutionTypes, AreTakenOverWhereTheyDoNotContradict) {
  const auto nuplet = CreateNuplet({9, 1, 4}), other = CreateNuplet({1, 2, 6});
  nuplet->SetSolType(other.get());
  EXPECT_EQ(nuplet->GetSolTypeOnSupport(1), 1);
  EXPECT_EQ(nuplet->GetSolTypeOnSupport(2), 1);
  EXPECT_EQ(nuplet->GetSolTypeOnSupport(3), 6);
  // The type comes first, then the support. Support 1 now has type 3, which contradicts the 1 of
  // the other nuplet.
  nuplet->SetSolType(3, 1);
  EXPECT_THROW(nuplet->SetSolType(other.get()), QuillonInternalError);
}

TEST_F(SolutionTypes, TellWhetherOneSolutionGoesOn) {
  const struct {
    int own, other;
    bool isOk, onOtherCell;  // the second in the coarse propagation, with another support cell
  } cases[] = {{1, 1, true, true}, {1, 2, false, false}, {1, 4, true, true},  {4, 2, true, true},
               {8, 2, true, true}, {1, 12, true, true},  {2, 2, true, false}, {5, 2, false, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.own << " and " << c.other);
    const auto nuplet = CreateNuplet({c.own}), same = CreateNuplet({c.other}), apart = CreateNuplet({c.other}, {2});
    EXPECT_EQ(nuplet->IsSolOk(*same, true, VyrTopRibPropagationNormal), c.isOk);
    // In the normal propagation another face ends the solution, whatever the types.
    EXPECT_FALSE(nuplet->IsSolOk(*apart, true, VyrTopRibPropagationNormal));
    EXPECT_TRUE(nuplet->IsSolOk(*same, false, VyrTopRibPropagationCoarse));
    EXPECT_EQ(nuplet->IsSolOk(*apart, false, VyrTopRibPropagationCoarse), c.onOtherCell);
  }
}

TEST_F(SolutionTypes, SupportsChangeOneAfterTheOther) {
  const auto nuplet = CreateNuplet({1, 1, 1}, {1, 2, 3});
  const auto leavesFirst = CreateNuplet({1, 1, 1}, {4, 2, 3}), leavesSecond = CreateNuplet({1, 1, 1}, {1, 4, 3});
  // The two neighbours have to leave different supports. A neighbour that changes nothing, or the
  // same change on both sides, is refused.
  EXPECT_TRUE(nuplet->CheckSupportCrossing(leavesSecond.get(), leavesFirst.get()));
  EXPECT_FALSE(nuplet->CheckSupportCrossing(nuplet.get(), leavesFirst.get()));
  EXPECT_FALSE(nuplet->CheckSupportCrossing(leavesFirst.get(), leavesFirst.get()));
}
