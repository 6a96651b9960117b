// In which order the combinations of candidates and senses are tried for the first nuplets of a rib.
#include <string>

#include "SmallRib.h"
#include "TestBodies.h"
#include "VyrErrors.h"
#include "VyrPlane.h"

namespace {

// Writes down what it is asked, in place of computing it.
class AskedRib : public VyrTopRib {
public:
  // A letter for each cell, with a sign for its sense.
  std::string asked;
  // The place of a cell in this list gives its letter: the first is a, the second b.
  VyrListPtrVyrCell known;

private:
  // Stands in for the step that computes solutions for one combination. It leaves the result lists
  // empty, so the search finds nothing and goes on through all combinations, which makes the whole
  // order visible.
  void FindInitialNupletLow(RibArgType, const VyrRawCollPV& cells, const VyrRawCollint& senses, VyrXParam*, int,
                            VyrArrayOfNupletsLists&, VyrRawCollint&, VyrRawCollint&) override {
    for (int i = 1; i <= cells.Size(); ++i) {
      // Only a sense of -1 gets a sign. A sense of 0 looks like 1 in the text.
      if (senses[i] == -1) asked += '-';
      asked += static_cast<char>('a' + known.Locate(static_cast<VyrCell*>(cells[i])) - 1);
    }
    asked += ' ';
  }
};

class InitialSearch : public PlaneRibTest {
protected:
  void SetUp() override {
    // The six faces of the box become the letters a to f.
    for (VyrFace* const face : VyrCellsOf<VyrFace>(box_)) rib_.known.Append(face);
    SetNumberOfSupports(2);
  }
  // Prepares a macro tool for as many supports as a case has lists of candidates. The same box
  // serves for all of them, since nothing is computed from it.
  void SetNumberOfSupports(int count) {
    VyrListPtrVyrBody bodies;
    VyrListPtrVyrDomain domains;
    for (int i = 0; i < count; ++i) bodies.Append(box_), domains.Append(nullptr);
    body_ = Keep(factory_->CreateBody());
    macroTool_ = std::make_unique<LineMacroTool>(level_);
    macroTool_->Set(body_, count, &bodies, &domains, nullptr, nullptr, nullptr);
    // The assignment above destroyed the former macro tool, so the rib has to be given the new
    // one.
    rib_.SetMacroTool(macroTool_.get());
  }
  // Lists of candidates by their letters.
  VyrRawCollPV MakeLists(const std::vector<std::string>& letters) {
    VyrRawCollPV lists;
    for (const std::string& names : letters) {
      // The result holds plain pointers, so the lists have to live on in lists_. Each is allocated
      // by itself and keeps its address when the vector grows.
      VyrListPtrVyrCell& list = *lists_.emplace_back(std::make_unique<VyrListPtrVyrCell>());
      for (const char name : names) list.Append(rib_.known[name - 'a' + 1]);
      // An empty string becomes a null entry, which stands for a support without candidates.
      lists.Append(names.empty() ? nullptr : &list);
    }
    return lists;
  }
  // Runs one search and returns the combinations in the order they were tried, each followed by a
  // space.
  std::string Search(const std::vector<std::string>& letters, const VyrRawCollint& senses, int tryReversed,
                     int* linked = nullptr) {
    rib_.asked.clear();
    VyrArrayOfNupletsLists result;
    VyrRawCollint firsts, lasts;
    rib_.FindInitialNuplet(MakeLists(letters), senses, nullptr, 0, result, firsts, lasts, tryReversed,
                           VyrTopRib::kCells, linked);
    return rib_.asked;
  }

  VyrBody* const box_ = Keep(MakeBox(*factory_, VyrMathO, 1, 1, 1));
  AskedRib rib_;
  std::vector<std::unique_ptr<VyrListPtrVyrCell>> lists_;
};

}  // namespace

TEST_F(InitialSearch, TriesCandidatesOfOnePlaceTogetherFirst) {
  // Ties the third list to the second: c is tried only with e and d only with f, so cf and de
  // never occur.
  int linked[] = {0, 0, 1, 0};
  const struct {
    std::vector<std::string> candidates;
    VyrRawCollint senses;
    int tryReversed;
    int* linked;
    // Candidates of equal rank come first, as in "ad be", then the mixed pairs. Without given
    // senses, all four pairs of signs are tried for a and d. The next candidate, b, goes through
    // them backwards: it begins with -bd, because -ad was the last. With tryReversed the given
    // senses are followed by their opposites, so a-d leads to -ad.
    const char* asked;
  } cases[] = {
      {{"abc", "de"}, {1, 1}, 0, nullptr, "ad be ae bd cd ce "},
      {{"a", "d"}, {0, -1}, 0, nullptr, "a-d "},
      {{"a", "d"}, {1, -1}, 1, nullptr, "a-d -ad "},
      {{"a", "d"}, {}, 0, nullptr, "ad -a-d a-d -ad "},
      {{"ab", "d"}, {}, 0, nullptr, "ad -a-d a-d -ad -bd b-d -b-d bd "},
      {{"a"}, {}, 0, nullptr, "a -a a "},
      {{"ab", "cd", "ef"}, {1, 1, 1}, 0, linked, "ace bdf adf bce "},
      {{"ab", "cd", "ef"}, {}, 0, linked, "ace bdf -a-c-e -b-d-f -a-d-f -b-c-e adf bce "},
  };
  for (const auto& c : cases) {
    // The macro tool must have one support for each list.
    SetNumberOfSupports(static_cast<int>(c.candidates.size()));
    EXPECT_EQ(Search(c.candidates, c.senses, c.tryReversed, c.linked), c.asked);
  }
  // Five lists are more than the search accepts.
  EXPECT_THROW(Search({"a", "a", "a", "a", "a"}, {}, 0), QuillonInternalError);
}

TEST_F(InitialSearch, TriesAlternativesBeforeTheOwnCandidates) {
  // One sense for each alternative of a list: the first is tried forwards, the second backwards.
  // It therefore fits lists of two.
  VyrRawCollint senses{1, -1};
  VyrArrayOfNupletsLists result;
  VyrRawCollint firsts, lasts;
  const auto search = [&](const std::vector<std::string>& own, const std::vector<std::string>& others) {
    rib_.asked.clear();
    const VyrRawCollPV alternatives = MakeLists(others);
    VyrRawCollPV otherSenses;
    // A support without alternatives has no senses for them either.
    for (void* const list : alternatives) otherSenses.Append(list ? &senses : nullptr);
    rib_.FindInitialNuplet(MakeLists(own), alternatives, {1, 1}, otherSenses, result, firsts, lasts, 0,
                           VyrTopRib::kCells);
    return rib_.asked;
  };
  // First the alternatives a and -b of the first support meet c, -d and the own f. Then c and -d
  // of the second support meet a, -b and the own e. Pairs of two alternatives thus come up twice,
  // and the own pair ef is last.
  EXPECT_EQ(search({"e", "f"}, {"ab", "cd"}), "ac a-d af -bc -b-d -bf ac -bc ec a-d -b-d e-d ef ");
  // The first support has no candidate of its own and the second no alternatives, so only two
  // pairs can be formed and no final own pair.
  EXPECT_EQ(search({"", "f"}, {"ab", ""}), "af -bf ");
}

// The rib runs along an edge of a box and over one of the two faces there: the one beside the face of its other
// support.
using AlongEdges = SectionRibTest;
TEST_F(AlongEdges, TheFaceNextToTheOtherSupportIsCovered) {
  // Marks each bumper that the base class finds as covered. Coverage then no longer tells the two
  // faces apart, and the choice rests on the other support.
  class Covering : public VyrTopRib {
    int ComputeBumpers(int support, VyrCell* edge, VyrCell** bumpers, short* sides, int* covered) override {
      const int count = VyrTopRib::ComputeBumpers(support, edge, bumpers, sides, covered);
      std::fill(covered, covered + count, 1);
      return count;
    }
  };
  VyrBody* const box = Keep(MakeBox(*factory_, VyrMathO, 10, 8, 6));
  const VyrMathPoint front(5, 0, 3), top(5, 4, 6), back(5, 8, 3), side(0, 4, 3);
  const struct {
    VyrMathPoint face;
    const VyrMathPoint* covered;
  } cases[] = {{top, &front}, {back, &top}, {side, nullptr}};  // a side lies beside both
  // The edge lies between front and top. If the other support is top, front is the neighbour; if
  // it is back, only top touches it. The side touches front and top alike, so nothing decides.
  for (const auto& c : cases) {
    GuideMacroTool macroTool(level_, 1);
    VyrListPtrVyrBody bodies{box, box};
    VyrListPtrVyrDomain shells{ShellOf(box), ShellOf(box)};
    VyrRawCollint senses{1, 1}, firsts, lasts;
    macroTool.Set(Keep(factory_->CreateBody()), 2, &bodies, &shells, &senses, nullptr, nullptr);
    Covering rib;
    rib.SetMacroTool(&macroTool);
    // The cells are looked up in the domain that the tool works on.
    VyrDomain* const shell = macroTool.GetSupportDomain(1);
    VyrListPtrVyrCell edges{CellAt<VyrEdge>(shell, {5, 0, 6})}, faces{CellAt<VyrFace>(shell, c.face)};
    VyrArrayOfNupletsLists solutions;
    rib.FindInitialNuplet({&edges, &faces}, senses, nullptr, 0, solutions, firsts, lasts, 0, VyrTopRib::kCells,
                          nullptr);
    // An undecided case gives no solution at all; it does not throw.
    ASSERT_EQ(solutions.GetNbLists(), c.covered ? 1 : 0);
    if (!c.covered) continue;
    EXPECT_EQ(rib.GetCoveredBumper(*solutions.GetNupletInList(1, 1), 1), CellAt<VyrFace>(shell, *c.covered));
    solutions.CleanNuplets(0, false);
  }
}

// The face is small, its surface goes on.
TEST_F(AlongEdges, SolutionsMayReachBeyondTheirFace) {
  // Notes how wide the limits are that its support offers, then computes as usual. The width is
  // kept by reference in the tool, because the nuplet may be gone when the test reads it.
  class Looking : public SectionNuplet {
  public:
    explicit Looking(double& width) : SectionNuplet(1), width_(width) {}
    void ComputeSolutions(int direction, VyrListPtrVyrTopRibNuplet& solutions, int& usedInit, int& usedExit) override {
      VyrFace* face;
      VyrSurface* surface;
      int orientation;
      VyrSurLimits limits;
      GetSupp(1)->GetGeometry(0, GetSoftwareConfiguration(), face, surface, orientation, limits, false);
      width_ = limits.GetHigh().GetU() - limits.GetLow().GetU();
      SectionNuplet::ComputeSolutions(direction, solutions, usedInit, usedExit);
    }

  private:
    double& width_;
  };
  class Tool : public SectionRibTool {
  public:
    using SectionRibTool::SectionRibTool;
    // The search gets its nuplets from here, so each of them is one that looks at its limits.
    VyrTopRibNuplet* CreateEmptyNuplet() override { return new Looking(width); }
    double width = 0;
  };
  class MacroTool : public SectionMacroTool {
  public:
    using SectionMacroTool::SectionMacroTool;
    VyrTopRibTool* GetTool(VyrTopRibSupport** = nullptr, int = 0) override { return GetOnlyTool<Tool>(); }
  };
  VyrPlane* const plane = factory_->CreatePlane(VyrMathO, {1, 0, 0}, {0, 1, 0});
  plane->SetLimits({VyrSurParam(0, 0, plane), VyrSurParam(30, 30, plane)});
  // The plane from 0 to 30 is divided into three by three faces, each 10 wide.
  VyrBody* const shell = Keep(MakeSurfaceBody(*factory_, plane, 3, 3));
  // The plane y = 15 runs through the middle row, and so through the face that is picked at (15,
  // 15, 0).
  VyrSurface* const cutter = Keep(factory_->CreatePlane({0, 15, 0}, {1, 15, 0}, {0, 15, 1}));
  const VyrSurLimits whole = plane->GetMaxLimits();
  // Indexed by mode: with 0 the limits are those of the face, 10 wide, with 1 those of the whole
  // surface.
  const double widths[] = {10, whole.GetHigh().GetU() - whole.GetLow().GetU()};
  for (const int mode : {0, 1}) {
    MacroTool macroTool(level_, cutter);
    VyrListPtrVyrBody bodies{shell};
    VyrListPtrVyrDomain shells{ShellOf(shell)};
    macroTool.Set(Keep(factory_->CreateBody()), 1, &bodies, &shells, nullptr, nullptr, nullptr);
    VyrTopRib rib;
    rib.SetMacroTool(&macroTool);
    VyrListPtrVyrCell faces{CellAt<VyrFace>(macroTool.GetSupportDomain(1), {15, 15, 0})};
    VyrArrayOfNupletsLists solutions;
    VyrRawCollint firsts, lasts;
    rib.FindInitialNuplet({&faces}, {1}, nullptr, mode, solutions, firsts, lasts, 0, VyrTopRib::kCells, nullptr);
    EXPECT_EQ(solutions.GetNbLists(), 1);
    EXPECT_NEAR(static_cast<Tool*>(macroTool.GetTool())->width, widths[mode], 1e-6);
    // The solutions are disposed of before the rib and the macro tool of this pass are destroyed.
    solutions.CleanNuplets(0, false);
  }
}
