// Candidates of supports: the order in which their combinations are tried.
#include "PlaneRib.h"
#include "TestBodies.h"

namespace {

// Candidates of one support differ in their solution type, as does the nuplet's own support.
constexpr int kTypes[] = {0, VyrTopRibSupport::kInside, VyrTopRibSupport::kConfused,
                          VyrTopRibSupport::kInside | VyrTopRibSupport::kConfused};

// Each test makes a nuplet with two supports, fills its candidate sets for direction 1 and then
// reads the combinations. The solution type serves as a label by which a support is recognised
// again.
class Candidates : public PlaneRibTest {
protected:
  Candidates() {
    SetSupports({Keep(MakeSheet(*factory_, {0, 0, 0}, {5, 0, 0}, {0, 8, 0})),
                 Keep(MakeSheet(*factory_, {0, 0, 0}, {0, 8, 0}, {0, 0, 5}))});
  }
  // The counts may not exceed 3, since kTypes has four entries and the first marks the own
  // support.
  void Fill(VyrTopRibNuplet& nuplet, const int (&counts)[2]) {
    for (const int i : {1, 2}) {
      nuplet.GetSupp(i)->SetSolType(kTypes[0]);
      for (int k = 1; k <= counts[i - 1]; ++k) {
        EXPECT_TRUE(nuplet.GetSupCand(1, i)->Add(new VyrTopRibSupport(GetFace(i), 1, 1, kTypes[k]), false, false));
      }
    }
  }
  // Numbers of the candidates, 0 for the own support; empty at the end.
  static std::string GetNext(VyrTopRibNupletCand& candidates, bool save = false) {
    // The result has one digit for each of the two supports: "20" is candidate 2 of the first with
    // the own support of the second. A type that is not in kTypes would show as 4.
    VyrTopRibSupport** supports = nullptr;
    std::string numbers;
    if (!candidates.GetNextCandidate(supports, save)) return numbers;
    for (int i = 0; i < 2; ++i) {
      numbers += std::to_string(std::find(kTypes, kTypes + 4, supports[i]->GetSolType()) - kTypes);
    }
    return numbers;
  }
};

}  // namespace

TEST_F(Candidates, AreTriedTogetherAndThenCrosswise) {
  // Sets first advance side by side, and a shorter one stays at its last candidate: counts 2 and 1
  // give "11", "21". Then come the remaining mixtures with the own supports, "01", "10", "20".
  // Freezing the first set brings "01" to the front, and a second candidate that is invalid as the
  // single new one loses "01" altogether.
  const struct {
    int counts[2];
    bool isFirstFrozen, mustSecondComeWithFirst;
    std::vector<std::string> expected;
  } cases[] = {
      {{1, 1}, false, false, {"11", "01", "10"}},
      {{3, 0}, false, false, {"10", "20", "30"}},
      {{2, 1}, false, false, {"11", "21", "01", "10", "20"}},
      {{2, 2}, false, false, {"11", "22", "01", "02", "10", "12", "20", "21"}},
      {{1, 1}, true, false, {"01", "11", "10"}},
      {{1, 1}, false, true, {"11", "10"}},
      {{0, 0}, false, false, {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::PrintToString(c.counts) + (c.isFirstFrozen ? " frozen" : ""));
    const auto nuplet = CreateNuplet(nullptr);
    Fill(*nuplet, c.counts);
    if (c.isFirstFrozen) nuplet->GetSupCand(1, 1)->Freeze();
    if (c.mustSecondComeWithFirst) nuplet->GetSupCand(1, 2)->ReadSupportCandidate(1)->SetInvalidIfSingleNewCandidate();
    VyrTopRibNupletCand& candidates = *nuplet->GetNupletCand(1);
    EXPECT_EQ(candidates.HasCandidate(), !c.expected.empty());
    std::vector<std::string> found;
    // The longest expected list has 8 entries, so the limit of 20 only ends a sequence that would
    // not stop by itself.
    for (std::string next = GetNext(candidates); !next.empty() && found.size() < 20; next = GetNext(candidates)) {
      found.push_back(next);
      EXPECT_EQ(candidates.HasCandidate(), found.size() < c.expected.size());
    }
    EXPECT_EQ(found, c.expected);
    // Once the combinations are exhausted, neither set may still report a candidate as new.
    for (const int i : {1, 2}) EXPECT_EQ(nuplet->GetSupCand(1, i)->HasNewSupport(), 0);
  }
}

TEST_F(Candidates, GoBackToASavedPosition) {
  const auto nuplet = CreateNuplet(nullptr);
  Fill(*nuplet, {2, 1});
  VyrTopRibNupletCand& candidates = *nuplet->GetNupletCand(1);
  // Saving keeps the position before this step, so "11" comes again after the reset. Only one
  // position is kept, and a second reset in a row fails.
  EXPECT_EQ(GetNext(candidates, true), "11");
  EXPECT_TRUE(candidates.ResetToPrevCandidate());
  EXPECT_FALSE(candidates.ResetToPrevCandidate());
  EXPECT_EQ(GetNext(candidates), "11");
  EXPECT_EQ(GetNext(candidates, true), "21");
  EXPECT_TRUE(candidates.ResetToPrevCandidate());
  EXPECT_EQ(GetNext(candidates), "21");
}

TEST_F(Candidates, AreTakenOnlyWhenTheyAreNew) {
  const auto nuplet = CreateNuplet(nullptr);
  Fill(*nuplet, {2, 0});
  VyrTopRibSupCand& set = *nuplet->GetSupCand(1, 1);
  // Both live on the stack, unlike the candidates in Fill, which come from new and are added with
  // false as the last argument.
  const VyrTopRibSupport same(GetFace(1), 1, 1, kTypes[1]), undetermined(GetFace(1), 0, 1, kTypes[1]);
  EXPECT_FALSE(set.AddIfNew(const_cast<VyrTopRibSupport*>(&undetermined), true));
  EXPECT_TRUE(set.Add(const_cast<VyrTopRibSupport*>(&same), false, true));
  // Add reports success, yet the count stays at 2, because the set already has a candidate with
  // this face and type.
  EXPECT_EQ(set.GetNbSupportCandidates(), 2);
  VyrListPtrVyrTopRibSupport supports{new VyrTopRibSupport(same), new VyrTopRibSupport(GetFace(2), 1, 1, kTypes[1])};
  // The first of the two repeats a known candidate and the second lies on the other face, so one
  // is added. The call also writes null into the list, whose pointers must not be relied on
  // afterwards.
  EXPECT_EQ(set.AddIfNew(supports, false), 1);
  EXPECT_EQ(supports[1], nullptr);
  EXPECT_EQ(set.GetNbSupportCandidates(), 3);
}

// A kind of rib puts its own candidates among the others, takes double ones away and comes back to the last one.
TEST_F(Candidates, AreChangedBetweenTheSteps) {
  const auto nuplet = CreateNuplet(nullptr);
  Fill(*nuplet, {2, 0});
  VyrTopRibSupCand& set = *nuplet->GetSupCand(1, 1);
  // The types now stand as 2, 1, 2. Removing the double at the front leaves 1, 2, and the new
  // front has no equal, so the second removal is refused.
  set.InsertSupportCandidate(1, new VyrTopRibSupport(GetFace(1), 1, 1, kTypes[2]));
  EXPECT_EQ(set.GetNbSupportCandidates(), 3);
  EXPECT_TRUE(set.RemoveIfOld(1)) << "the same stands at the end";
  EXPECT_FALSE(set.RemoveIfOld(1));
  VyrTopRibSupport* seen = nullptr;
  EXPECT_TRUE(nuplet->GetNupletCand(1)->GetSupportCandidate(2, 1, seen));
  EXPECT_EQ(set.HasNewSupport(), 1) << "who only looks takes none";
  // HasNewSupport gives the number of the first new candidate, or 0. Taking candidate 2 also uses
  // up candidate 1 before it, and the reset makes only the last one new again.
  EXPECT_EQ(set.GetSupportCandidate(2, 1, nuplet.get(), 1), seen);
  EXPECT_EQ(set.HasNewSupport(), 0);
  set.ResetLastAsNew();
  EXPECT_EQ(set.HasNewSupport(), 2);
}
