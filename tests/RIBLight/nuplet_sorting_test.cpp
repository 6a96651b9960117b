// Runs of nuplets around initial solutions: how they are sorted, compared and stepped through.
#include "NupletSorting.h"

#include "NupletComparisons.h"
#include "PlaneRib.h"
#include "TestBodies.h"
#include "VyrArrayOfNupletsLists.h"

namespace {
// The types are bits that can be combined, as kConfusedOut shows further down. Unknown means that
// none of them is set.
constexpr int kIn = VyrTopRibSupport::kInside, kOut = VyrTopRibSupport::kOutside, kUnknown = 0;

class NupletSorting : public PlaneRibTest {
protected:
  void SetUp() override {
    VyrListPtrVyrBody sheets;
    // Two parallel sheets give each nuplet two different faces to stand on, at z = 0 and z = 1.
    for (const double z : {0., 1.}) sheets.Append(Keep(MakeSheet(*factory_, {0, 0, z}, {5, 0, 0}, {0, 5, 0})));
    SetSupports(sheets);
  }
  // Creates a nuplet with the same type on both supports. The fixture keeps it; callers and lists
  // hold plain pointers.
  VyrTopRibNuplet* Create(int type) {
    nuplets_.push_back(std::make_unique<LineNuplet>(2));
    VyrTopRibNuplet& nuplet = *nuplets_.back();
    nuplet.SetTool(macroTool_->GetTool());
    for (const int i : {1, 2}) nuplet.SetSupport(i, {GetFace(i), 1, 1, type});
    return &nuplet;
  }
  VyrListPtrVyrTopRibNuplet CreateList(const std::vector<int>& types) {
    VyrListPtrVyrTopRibNuplet list;
    for (const int type : types) list.Append(Create(type));
    return list;
  }

  // Owns the nuplets for the whole test. Their addresses stay valid while the vector grows,
  // because it holds pointers and not the nuplets themselves.
  std::vector<std::unique_ptr<VyrTopRibNuplet>> nuplets_;
};

}  // namespace

TEST_F(NupletSorting, PutsOnePackageAroundEachSolution) {
  // Positions count from 1, and 0 means that the package has no solution. In out, in, out the
  // first package spans 1 to 3 around the solution at 2, and the trailing nuplet at 3 starts a
  // package without one. A list that ends with a solution gets no such extra package.
  const struct {
    std::vector<int> types;
    // Decides about unknown nuplets: out, unknown, out has no solution when this is false, and is
    // sorted like out, in, out when it is true.
    bool nonOutIsIn;
    std::vector<std::array<int, 4>> packages;  // start, end, first and last that is in
    int inCount;
  } cases[] = {
      {{kOut, kOut, kOut}, false, {{1, 3, 0, 0}}, 0},
      {{kOut, kIn, kOut}, false, {{1, 3, 2, 2}, {3, 3, 0, 0}}, 1},
      {{kIn, kIn, kOut, kIn}, false, {{1, 3, 1, 2}, {3, 4, 4, 4}}, 3},
      // What lies outside between two solutions belongs to both.
      {{kIn, kOut, kOut, kIn}, false, {{1, 3, 1, 1}, {2, 4, 4, 4}}, 2},
      {{kOut, kUnknown, kOut}, false, {{1, 3, 0, 0}}, 0},
      {{kOut, kUnknown, kOut}, true, {{1, 3, 2, 2}, {3, 3, 0, 0}}, 1},
  };
  for (std::size_t k = 0; k < std::size(cases); ++k) {
    SCOPED_TRACE(k);
    int lastPackage = 0, inCount = 0, lastInPackage = 0;
    const auto packages = SortInAndOutNuplets(CreateList(cases[k].types), 1, static_cast<int>(cases[k].types.size()),
                                              lastPackage, inCount, lastInPackage, level_, cases[k].nonOutIsIn);
    // lastPackage is an index that starts at 0, hence the 1 to get the number of packages.
    ASSERT_EQ(lastPackage + 1, static_cast<int>(cases[k].packages.size()));
    for (int i = 0; i <= lastPackage; ++i) {
      const VyrFilletPaquage& found = packages[i];
      EXPECT_EQ((std::array{found.start, found.end, found.firstIn, found.lastIn}), cases[k].packages[i]) << i;
    }
    EXPECT_EQ(inCount, cases[k].inCount);
  }
}

// Nuplets of which only one support is known may tell it.
TEST_F(NupletSorting, NotesOnWhichSupportsNupletsAreUnknown) {
  // Answers with a fixed support, or 0 for none, while its supports are set to unknown below. So
  // the sorting has to learn it from this method.
  class HalfKnown : public LineNuplet {
  public:
    explicit HalfKnown(int support) : LineNuplet(2), support_(support) {}
    int GetSupportInOrConfused(unsigned char*) override { return support_; }

  private:
    int support_;
  };
  // The first support that is told goes into first, and a different one after it into other. So 1,
  // 1 gives 1 and 0, while 1, 2 gives 1 and 2; a nuplet that tells nothing is passed over, as 0, 2
  // shows.
  const struct {
    std::vector<int> supports;
    int first, other;
  } cases[] = {{{1, 1}, 1, 0}, {{1, 2}, 1, 2}, {{0, 2}, 2, 0}, {{0, 0}, 0, 0}};
  for (const auto& it : cases) {
    VyrListPtrVyrTopRibNuplet list;
    for (const int support : it.supports) {
      nuplets_.push_back(std::make_unique<HalfKnown>(support));
      for (const int i : {1, 2}) nuplets_.back()->SetSupport(i, {GetFace(i), 1, 1, kUnknown});
      list.Append(nuplets_.back().get());
    }
    // A solution behind the unknown nuplets, so that they belong to the first package as its
    // beginning.
    list.Append(Create(kIn));
    int lastPackage = 0, inCount = 0, lastInPackage = 0;
    const auto packages = SortInAndOutNuplets(list, 1, list.Size(), lastPackage, inCount, lastInPackage, level_, false);
    EXPECT_EQ(packages[0].firstUnknownWithSupport, it.first);
    EXPECT_EQ(packages[0].otherUnknown, it.other);
  }
}

// Both nuplets of a pair point at each other: one of the two lists has to stay.
TEST_F(NupletSorting, RemovesClonesButNotTheirOriginals) {
  // Without a reference (-1) the clone in the second list goes, and index 1 is reported. With
  // reference 1 that list is the one to keep, so the original goes instead, as index 0. These
  // indices count from 0, those of the lists from 1.
  for (const int reference : {-1, 1}) {
    VyrTopRibNuplet* const original = Create(kIn);
    VyrTopRibNuplet* const clone = Create(kIn);
    original->SetCloneNuplet(clone), clone->SetCloneNuplet(original);
    VyrArrayOfNupletsLists lists;
    lists.AppendSize(3);
    for (VyrTopRibNuplet* const nuplet : {original, clone, Create(kIn)}) {
      lists.AddNextList();
      lists.GetLastList().Append(nuplet);
    }
    VyrRawCollint removed;
    RemoveCloneInits(lists, reference, false, &removed);
    EXPECT_EQ(removed, VyrRawCollint{reference == -1 ? 1 : 0});
    EXPECT_EQ(lists.GetNbNupletsInList(1) + lists.GetNbNupletsInList(2), 1);
    // The third list has no clone and must survive in both runs.
    EXPECT_EQ(lists.GetNbNupletsInList(3), 1);
  }
}

TEST_F(NupletSorting, ComparesSupports) {
  const auto nuplets = CreateList({kIn, kIn, kIn});
  EXPECT_TRUE(NupletSupportsAreIdentical(nuplets[1], nuplets[2], false, 0));
  nuplets[2]->SetSupport(2, {GetFace(1), 1, 1, kIn});
  EXPECT_FALSE(NupletSupportsAreIdentical(nuplets[1], nuplets[2], false, 0));
  // The last argument names a support to leave out of the comparison; with 0 both are compared.
  // The two nuplets differ on support 2 alone, so they are identical without it.
  EXPECT_TRUE(NupletSupportsAreIdentical(nuplets[1], nuplets[2], false, 2));
  EXPECT_FALSE(NupletSupportsAreIdentical(nuplets[1], nullptr, false, 0));
  // An edge of the face may stand against it, but only for a nuplet that is confused there.
  nuplets[3]->SetSupport(2, {CellsOf<VyrEdge>(GetFace(2))[1], 1, 1, kIn});
  EXPECT_FALSE(NupletSupportsAreAlmostIdentical(nuplets[1], nuplets[3], false, 0));
}

// Such nuplets come from a gap between two faces. Their links are cells of the border.
TEST_F(NupletSorting, TakesAConfusedNupletBetweenTwoSolutionsForOne) {
  // Stands in for a nuplet that lies in such a gap, as the plain LineNuplet does not report itself
  // as one.
  class Blend : public LineNuplet {
  public:
    using LineNuplet::LineNuplet;
    bool IsSortOfBlendNuplet() override { return true; }
  };
  constexpr int kConfusedOut = kOut | VyrTopRibSupport::kConfused;
  // The middle nuplet becomes a solution in the first case alone. Each other case takes away one
  // condition: the link by an edge, the blend, a solution directly behind it, and a second nuplet
  // after it.
  const struct {
    std::vector<int> types;
    bool isBlend, isLinkedByEdge;
    int expected;
  } cases[] = {{{kIn, kIn, kConfusedOut, kIn, kIn}, true, true, kIn},
               {{kIn, kIn, kConfusedOut, kIn, kIn}, true, false, kConfusedOut},
               {{kIn, kIn, kConfusedOut, kIn, kIn}, false, true, kConfusedOut},
               {{kIn, kIn, kConfusedOut, kOut, kIn}, true, true, kConfusedOut},
               {{kIn, kIn, kConfusedOut, kIn}, true, true, kConfusedOut}};
  VyrEdge* const edge = CellsOf<VyrEdge>(GetFace(1))[1];
  VyrVertex* const vertex = edge->GetStartVertex();
  for (std::size_t k = 0; k < std::size(cases); ++k) {
    SCOPED_TRACE(k);
    VyrListPtrVyrTopRibNuplet list;
    for (const int type : cases[k].types) {
      nuplets_.push_back(cases[k].isBlend ? std::make_unique<Blend>(2) : std::make_unique<LineNuplet>(2));
      VyrTopRibNuplet& nuplet = *nuplets_.back();
      nuplet.SetTool(macroTool_->GetTool());
      for (const int i : {1, 2}) {
        nuplet.SetSupport(i, {GetFace(i), 1, 1, type});
        for (const int side : {-1, 1}) {
          nuplet.SetContactType(side, VyrSupContact::kOnLink, i);
          // Support 2 is linked by a vertex in every case. An edge on support 1 is enough for the
          // nuplet to be taken for a solution.
          nuplet.SetLinkCell(side, cases[k].isLinkedByEdge && i == 1 ? static_cast<VyrCell*>(edge) : vertex, i);
        }
      }
      list.Append(&nuplet);
    }
    AssessConfusionOfInternalNuplet(list);
    // The confused nuplet is third in every list. When it is accepted, its confused bit goes too,
    // as the type is then exactly kIn.
    EXPECT_EQ(list[3]->GetSolTypeOnSupport(1), cases[k].expected);
    EXPECT_EQ(list[3]->GetSolTypeOnSupport(2), cases[k].expected);
  }
}

TEST_F(NupletSorting, TellsWhetherSolutionsStandSideBySide) {
  auto together = CreateList({kOut, kIn, kIn, kOut}), apart = CreateList({kIn, kOut, kIn});
  EXPECT_TRUE(HasConnexIn(together, 0, 0));
  EXPECT_FALSE(HasConnexIn(apart, 0, 0));
  // Steps through the range 1 to 3. Past an end the answer is 0 in an open list, and the opposite
  // end in a closed one: 3 goes to 1 forwards, and 1 to 3 backwards. The index 4 lies outside the
  // range and comes back as it is.
  const struct {
    int index, direction;
    bool closed;
    int next;
  } steps[] = {{2, 1, false, 3}, {3, 1, false, 0},  {3, 1, true, 1},
               {1, -1, true, 3}, {1, -1, false, 0}, {4, 1, true, 4}};
  for (const auto& s : steps) EXPECT_EQ(GetNextIndexInList(&apart, 1, 3, s.closed, s.direction, s.index), s.next);
}
