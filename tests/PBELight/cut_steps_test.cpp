/*
 * Runs the shared steps of a cut through SmallCut, which copies the operands and the cutting body,
 * disconnects the copies along the cut, selects the cells that stay and sews them into a new body.
 * Selection goes either by side or by chosen cells to keep and remove, and for shells by side it
 * can also run in two steps. The tests cover shells and wires and compare areas, lengths and
 * volumes with values worked out by hand. Others look at the journal, the errors raised and the
 * options written to a stream.
 */
#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "TestBodies.h"
#include "VyrCutErrors.h"
#include "VyrErrors.h"
#include "VyrExtHybBoolean.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroJournalList.h"
#include "VyrKroStream.h"
#include "VyrMathConstants.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopCutting.h"
#include "VyrTopLayDownWiresOnShell.h"
#include "VyrTopToolsCreateDomains.h"

// The steps that all cuts share, run by a small cut of its own.

namespace {

// For shells trimming each other, side 1 keeps what is outside of the other and -1 what is inside.
// Against a wire, -1 keeps its left and 1 its right. When cells are chosen instead, the side is
// not read and the tests pass 0.
struct Operand {
  VyrBody* body;
  short side;
};

// Makes the protected steps of the base class callable as one cut. The order of the steps in Cut
// matters, since later ones work on the copies, journals and cell lists that earlier ones leave
// behind.
class SmallCut : public VyrExtHybBoolean {
public:
  SmallCut(VyrGeoFactory* factory, VyrTopData* data) : VyrExtHybBoolean(factory, data) {}

  using VyrExtHybBoolean::ThrowWithErrorBodies;

  VyrCell* GetCellVsKeepRemoveAndLayDown(VyrCell* cell, VyrBody* body) override {
    return GetCellThruLaydown(cell, body);
  }

  // Shells are positioned before anything is selected.
  void SetTwoSteps() { inTwoSteps_ = true; }

  // What stays of the operands, sewn along the cut; the caller's. Sides are seen against the wires of the cutting body
  // or, without them, against each other.
  VyrBody* Cut(const std::vector<Operand>& operands, VyrBody* cutting, bool byWire) {
    // Comes first because the reference below is the copy of the cutting body that this call
    // makes.
    MakeCopies(operands, cutting);
    // Holds on to the current report while a separate journal takes its place, so that the cut can
    // be journaled by itself and merged into the report at the end.
    const VyrRef<VyrKroJournalList> whole(GetInternalReport());
    auto ofCut = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
    GetTopoOperator()->SetJournal(ofCut.get());
    std::vector<std::vector<VyrDomain*>> copies;
    // One entry for each operand, in the same order, so copies[i] goes with operands[i] below.
    for (const Operand& operand : operands) copies.push_back(Disconnect(operand.body));
    SetInternalReport(ofCut.get());

    VyrBody* const reference = byWire ? duplicatedCuttingBody_ : nullptr;
    VyrListPtrVyrCell cells;
    VyrRawCollint senses;
    // All shells of all operands are positioned before the first one is selected. The cast assumes
    // that the operands hold shells and no wires in this mode.
    if (inTwoSteps_) {
      CreateInitialFlattenedFacesTable(10);
      for (const auto& domains : copies) {
        for (VyrDomain* const domain : domains) FinalizePositioningOfShell(static_cast<VyrShell*>(domain), reference);
      }
    }
    // Operands are numbered from 1 for the base class. Cells of both operands go into one list,
    // while the senses are gathered for each operand first: those of the first operand are taken
    // over as they are, those of the second are replaced by the free orientation.
    for (std::size_t i = 0; i < operands.size(); ++i) {
      VyrRawCollint own;
      for (VyrDomain* const domain : copies[i]) {
        Separate(domain, operands[i].side, static_cast<int>(i) + 1, reference, cells, own);
      }
      for (const int sense : own) senses.Append(i == 0 ? sense : kFreeOrientation);
    }
    // Choosing by cells needs the pieces of all operands in the list, so it waits until the loop
    // above is done. Without keep and remove the loop does not run.
    for (std::size_t i = 1; IsKeepRemoveActive() && i <= operands.size(); ++i) {
      SelectWithKeepRemoveCriteria(static_cast<int>(i), cells, senses);
    }
    // The selection is finished here, so the disconnection data of the copies can go.
    for (const auto& domains : copies) {
      for (VyrDomain* const domain : domains) GetTopoOperator()->CleanDisconnectInfo(domain);
    }
    // The disconnection is journaled from the separate journal into the report before that journal
    // is merged. Only then do the report and the topological operator get the original journal
    // back, so that what follows is written there.
    JournalDisconnectBoundary(ofCut, whole.get(), operands[0].body);
    whole->InsertJournal(ofCut.get());
    SetInternalReport(whole.get());
    GetTopoOperator()->SetJournal(whole.get());
    return Build(cells, senses);
  }

private:
  // The cutting body is copied first, its copy is activated against each operand, and the operands
  // are copied after that. There must be at least one operand, and a third would not be copied.
  void MakeCopies(const std::vector<Operand>& operands, VyrBody* cutting) {
    SmartDuplicateCutting(cutting);
    for (const Operand& operand : operands) {
      VyrTopCutting::ActivateCutting(duplicatedCuttingBody_, operand.body, 0);
      GetTopoOperator()->RecalculateTouched(operand.body);
    }
    SmartDuplicateOperandes(operands[0].body, operands.size() > 1 ? operands[1].body : nullptr);
  }
  // Returns the disconnected copies of the wires and shells of a body. Wires are disconnected with
  // signs when the selection goes by side, and without them when cells are chosen. A domain that
  // is not of dimension 1 is taken for a shell.
  std::vector<VyrDomain*> Disconnect(VyrBody* body) {
    std::vector<VyrDomain*> copies;
    VyrListPtrVyrDomain domains;
    body->GetAllDomains(domains, 1, 2);
    for (VyrDomain* const domain : domains) {
      if (domain->GetDimension() == 1) {
        copies.push_back(MakeDisconnectionWithSigns(body, static_cast<VyrWire*>(domain), !IsKeepRemoveActive()));
      } else {
        copies.push_back(MakeDisconnection(body, static_cast<VyrShell*>(domain)));
      }
    }
    return copies;
  }
  // Adds the pieces of one copy to cells and senses, by the route that fits its dimension and the
  // mode. Keep and remove goes before the two steps if both are set.
  void Separate(VyrDomain* copy, short side, int operand, VyrBody* reference, VyrListPtrVyrCell& cells,
                VyrRawCollint& senses) {
    // Set for operand 1 alone, so that the two operands do not both ask for the part they have in
    // common.
    const short keepsCommon = operand == 1;
    if (copy->GetDimension() == 1) {
      auto* const wire = static_cast<VyrWire*>(copy);
      if (IsKeepRemoveActive()) {
        SeparateDomainsWithKeepRemove(wire, operand, cells, senses, 1);
      } else {
        SeparateDomainsWithSigns(wire, side, keepsCommon, reference, cells, senses);
      }
      return;
    }
    auto* const shell = static_cast<VyrShell*>(copy);
    if (IsKeepRemoveActive()) {
      SeparateDomainsWithKeepRemove(shell, operand, cells, senses);
    } else if (inTwoSteps_) {
      VyrListPtrVyrCell waiting;
      VyrRawCollint packs;
      SelectShell(shell, side, keepsCommon, cells, senses, waiting, packs, 1);
    } else {
      SeparateDomains(shell, side, keepsCommon, reference, cells, senses);
    }
  }
  // Without any cell the result is an empty body and no domains are created. The body is also set
  // as the result of the operator, but the caller has to dispose of it.
  VyrBody* Build(const VyrListPtrVyrCell& cells, const VyrRawCollint& senses) {
    VyrBody* const result = GetFactory()->CreateBody();
    VyrListPtrVyrDomain made;
    VyrTopData data(GetSoftwareConfiguration());
    if (cells.Size()) {
      std::unique_ptr<VyrTopToolsCreateDomains>(VyrCreateTopCreateDomains(result, cells, senses, made, &data))->Run();
    }
    RemoveTargetBody();
    SetResult(result);
    return result;
  }

  // Read during Cut, so SetTwoSteps has to be called before it.
  bool inTwoSteps_ = false;
};

class CutSteps : public CellsTest {
protected:
  VyrBody* MakeFreeShell(VyrBody* solid) { return Keep(MakeFreeShells(solid)); }
  // Takes over the wire and returns it laid down on the shell; both bodies are kept for the test
  // to dispose of.
  VyrBody* LayDown(VyrBody* wire, VyrBody* shell) {
    VyrTopLayDownWiresOnShell lay(factory_, &data_, nullptr, Keep(wire), shell);
    lay.Run();
    return Keep(lay.GetResult());
  }
  VyrBody* MakeBoxShell(const VyrMathPoint& corner, double size) {
    return MakeFreeShell(MakeBox(*factory_, corner, size, size, size));
  }
};

}  // namespace

TEST_F(CutSteps, TwoShellsTrimEachOther) {
  const VyrMathAxis up{{5, 5, -5}, VyrMathVector(1, 0, 0), VyrMathVector(0, 1, 0), VyrMathVector(0, 0, 1)},
      across{{-5, 5, 5}, VyrMathVector(0, 1, 0), VyrMathVector(0, 0, 1), VyrMathVector(1, 0, 0)};
  const auto makeCylinder = [&](const VyrMathAxis& axis) {
    return MakeFreeShell(MakeCylinder(*factory_, axis, 3, 20));
  };
  const auto makePair = [&] { return std::pair(MakeBoxShell({0, 0, 0}, 10), MakeBoxShell({5, 5, 5}, 10)); };
  // The boxes overlap in a cube of side 5, with 75 of each surface inside the other: 1200 - 150 =
  // 1050 and 2000 - 125 = 1875. The hole of radius 3 takes two discs of 9 pi and adds a wall of 60
  // pi, hence 42 pi. Crossing cylinders of radius 3 share 16 * 27 / 3 = 144 in volume and 16 * 9 =
  // 144 in area. The small box on top loses its wall of 25 on both sides: 750 - 50 = 700.
  const struct {
    const char* name;
    std::pair<VyrBody*, VyrBody*> shells;
    short side1, side2;
    double area, volume;
    bool keepsConfusion = true;
  } cases[] = {
      {"what is outside of both", makePair(), 1, 1, 1050, 1875},
      {"what is inside of both", makePair(), -1, -1, 150, 125},
      {"the first without the second", makePair(), 1, -1, 600, 875},
      {"a hole", {MakeBoxShell({0, 0, 0}, 10), makeCylinder(up)}, 1, -1, 600 + 42 * VyrPI, 1000 - 90 * VyrPI},
      {"crossing cylinders", {makeCylinder(up), makeCylinder(across)}, -1, -1, 144, 144},
      {"without the common wall", {MakeBoxShell({0, 0, 0}, 10), MakeBoxShell({2, 2, 10}, 5)}, 1, 1, 700, 1125, false}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    const auto [first, second] = it.shells;
    VyrTopBooleanOperator intersect(factory_);
    VyrBody* const cutting = Keep(intersect.IntersectShells(first, second, nullptr, nullptr, 1, nullptr));
    // Cut activates its own copy against the operands, so the cutting body itself starts out
    // inactive. It serves both rounds of the loop below, as do the shells.
    VyrTopCutting::DesactivateCutting(cutting);
    for (const bool inTwoSteps : {false, true}) {
      SmallCut cut(factory_, &data_);
      cut.SetKeepConfusion(it.keepsConfusion);
      if (inTwoSteps) cut.SetTwoSteps();
      VyrBody* const result = Keep(cut.Cut({{first, it.side1}, {second, it.side2}}, cutting, false));
      EXPECT_EQ(FindFaults(result), "");
      EXPECT_NEAR(MeasureArea(result), it.area, 1e-3);
      EXPECT_NEAR(MeasureVolume(result), it.volume, 1e-3);
    }
  }
}

TEST_F(CutSteps, ASideOfAWireStaysAndTheJournalTellsTheRest) {
  // The wire runs along x = 4 on a sheet of 20 by 20, leaving 4 * 20 = 80 on its left and 16 * 20
  // = 320 on its right.
  for (const auto& [side, area] : {std::pair<short, double>(-1, 80), {1, 320}}) {
    VyrBody* const sheet = Keep(MakeGridShell(*factory_, 2));
    VyrBody* const cutting = LayDown(MakePolyline(*factory_, {{4, 0, 0}, {4, 20, 0}}), sheet);
    SmallCut cut(factory_, &data_);
    VyrBody* const result = Keep(cut.Cut({{sheet, side}}, cutting, true));
    EXPECT_NEAR(MeasureArea(result), area, 1e-6);
    const auto findLasts = [&](VyrCell* cell) {
      VyrListPtrVyrGeometry lasts;
      cut.GetReport()->FindLasts(cell, lasts);
      return lasts;
    };
    const auto expectFate = [&](VyrCell* cell, bool stays) {
      const VyrListPtrVyrGeometry lasts = findLasts(cell);
      ASSERT_EQ(lasts.Size(), stays);
      EXPECT_TRUE(!stays || static_cast<VyrCell*>(lasts[1])->IsIn(result));
    };
    // The cut passes through this face, so a piece of it stays on either side. The face at x = 15
    // and the border edges lie wholly on one side and have no successor when that side goes.
    expectFate(CellAt<VyrFace>(sheet, {5, 5, 0}), true);
    expectFate(CellAt<VyrFace>(sheet, {15, 5, 0}), side == 1);
    expectFate(CellAt<VyrEdge>(sheet, {0, 5, 0}), side == -1);
    expectFate(CellAt<VyrEdge>(sheet, {20, 5, 0}), side == 1);
    // This edge crosses the wire at x = 4 and is split there, so exactly one of its pieces can be
    // in the result.
    const VyrListPtrVyrGeometry pieces = findLasts(CellAt<VyrEdge>(sheet, {5, 10, 0}));
    EXPECT_EQ(std::ranges::count_if(
                  pieces, [&](const VyrGeometry* piece) { return static_cast<const VyrCell*>(piece)->IsIn(result); }),
              1);
  }
}

TEST_F(CutSteps, PiecesOfWiresStayBySideOrByChoice) {
  const auto line = [&] { return Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}})); };
  const auto step = [&] { return Keep(MakePolyline(*factory_, {{3, -5, 0}, {3, 0, 0}, {5, 0, 0}, {5, 5, 0}})); };
  const auto intersect = [&](VyrBody* a, VyrBody* b) {
    VyrTopBooleanOperator finder(factory_);
    return Keep(finder.IntersectWires(static_cast<VyrWire*>(a->GetDomain(1)), static_cast<VyrWire*>(b->GetDomain(1)), a,
                                      b, 0, 0, 1, 0));
  };
  // The step runs along the line from x = 3 to 5 and divides it into 3, 2 and 5. The common 2
  // stays in each case: 3 + 2 = 5 on the left, 2 + 5 = 7 on the right, and side 10 keeps all 10.
  for (const auto& [side, length] : {std::pair<short, double>(-1, 5), {1, 7}, {10, 10}}) {
    VyrBody* const wire = line();
    SmallCut cut(factory_, &data_);
    EXPECT_NEAR(MeasureLength(Keep(cut.Cut({{wire, side}}, intersect(wire, step()), true))), length, 1e-6);
    EXPECT_EQ(cut.GetNbConfusionCells(), 1);
    VyrListPtrListPOfVyrCell packs;
    cut.GetCellPacks(packs);
    ASSERT_EQ(packs.Size(), 3);
    EXPECT_EQ(packs[2]->Size(), 1);
    // GetCellPacks hands over the lists, but not the cells in them.
    for (VyrListPtrVyrCell* const pack : packs) delete pack;
  }
  // A closed wire that one vertex cuts is one piece.
  VyrBody* const ring = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}}, true));
  VyrBody* const touching = Keep(MakePolyline(*factory_, {{5, -5, 0}, {5, 0, 0}}));
  SmallCut choice(factory_, &data_);
  choice.SetKeepRemoveActive(1);
  choice.SetSelectedCells({}, {CellsOf<VyrVertex>(ring)[1]});
  EXPECT_NEAR(MeasureLength(Keep(choice.Cut({{ring, 0}}, intersect(ring, touching), true))), 40, 1e-6);

  VyrBody *const wire = line(), *const other = line();
  SmallCut cut(factory_, &data_);
  // The intersection was made with wire. The other line has the same shape, but it is a different
  // body, and the cut must refuse it.
  EXPECT_THROW(cut.Cut({{other, 1}}, intersect(wire, step()), true), VyrTopOpInError);
}

TEST_F(CutSteps, ChosenCellsKeepAndRemoveTheirPacks) {
  const VyrMathPoint left{0, 0, 0}, right{10, 0, 0};
  // The lines at x = 2 and 7 leave strips of 20, 50 and 30. Once something is kept, strips that
  // nobody chose go as well, so keeping the left one gives 20 with or without removing the right
  // one. Removing the left one alone leaves 50 + 30 = 80.
  const struct {
    const char* name;
    std::vector<VyrMathPoint> remove, keep;
    double area;  // 0: refused
  } cases[] = {{"one kept", {}, {left}, 20},
               {"one removed", {left}, {}, 80},
               {"one kept, one removed", {right}, {left}, 20},
               {"kept and removed", {left}, {left}, 0}};
  for (const bool byLayDown : {false, true}) {
    for (const auto& it : cases) {
      SCOPED_TRACE(it.name);
      VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0}));
      VyrBody* const lines = Keep(factory_->CreateBody());
      for (const double x : {2.0, 7.0}) {
        VyrBody* const line = LayDown(MakePolyline(*factory_, {{x, 0, 0}, {x, 10, 0}}), sheet);
        lines->AddDomain(line->GetDomain(1));
      }
      SmallCut cut(factory_, &data_);
      cut.SetKeepRemoveActive(1);
      if (byLayDown) cut.SetSelectedCellsByLayDownMode(1);
      const auto choose = [&](const std::vector<VyrMathPoint>& places) {
        VyrListPtrVyrCell cells;
        for (const VyrMathPoint& place : places) {
          // In lay-down mode the chosen vertex belongs to a point body of its own, not to the
          // sheet, and has to be located on it by position.
          cells.Append(CellAt<VyrVertex>(byLayDown ? Keep(MakePointBody(*factory_, place)) : sheet, place));
        }
        return cells;
      };
      cut.SetSelectedCells(choose(it.remove), choose(it.keep));
      if (it.area > 0) {
        EXPECT_NEAR(MeasureArea(Keep(cut.Cut({{sheet, 0}}, lines, false))), it.area, 1e-6);
        continue;
      }
      try {
        cut.Cut({{sheet, 0}}, lines, false);
        FAIL();
      } catch (const VyrTopOpInError& error) {
        EXPECT_STREQ(error.GetMsgId(), "TopOpInHybOpInvalidKeepRemoveConflict_ERR_6607");
        VyrListPtr<VyrKroDiagnosis> diagnoses;
        error.GetDiagnosisList(diagnoses, 1);
        VyrListPtrVyrBody located, others;
        diagnoses[1]->GetLocation(located, others);
        // The body shown with the error is the strip chosen both ways, 2 * 10 = 20.
        EXPECT_NEAR(MeasureArea(Keep(located[1])), 20, 1e-6);
      }
    }
  }
}

TEST_F(CutSteps, CellsOfBothShellsChooseInATrim) {
  VyrBody* const floor = Keep(MakeSheet(*factory_, {-5, 0, 0}, {20, 0, 0}, {0, 10, 0}));
  VyrBody* const wall = Keep(MakeSheet(*factory_, {0, 0, -2}, {0, 10, 0}, {0, 0, 10}));
  VyrTopBooleanOperator intersect(factory_);
  VyrBody* const cutting = Keep(intersect.IntersectShells(floor, wall, nullptr, nullptr, 1, nullptr));
  VyrTopCutting::DesactivateCutting(cutting);
  SmallCut cut(factory_, &data_);
  cut.SetKeepRemoveActive(1);
  // The floor keeps its part from x = -5 to 0, which is 50, and the wall its part from z = 0 to 8,
  // which is 80. Sewn along the cut, they make one domain.
  cut.SetSelectedCells({}, {CellAt<VyrVertex>(floor, {-5, 0, 0}), CellAt<VyrVertex>(wall, {0, 0, 8})});
  VyrBody* const result = Keep(cut.Cut({{floor, 0}, {wall, 0}}, cutting, false));
  EXPECT_EQ(result->GetNbDomains(), 1);
  EXPECT_NEAR(MeasureArea(result), 50 + 80, 1e-6);
}

TEST_F(CutSteps, AnErrorShowsCopiesOfTheBodiesThatFailed) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0}));
  SmallCut cut(factory_, &data_);
  cut.SetErrorBody(sheet);
  try {
    cut.ThrowWithErrorBodies(VyrInvalidPosition(kVyrFailedStep));
  } catch (const VyrTopOpInError& error) {
    EXPECT_STREQ(error.GetMsgId(), "TopOpInHybOpInvalidPosition_ERR_6605");
    VyrListPtr<VyrKroDiagnosis> diagnoses;
    error.GetDiagnosisList(diagnoses, 1);
    VyrListPtrVyrBody located, others;
    diagnoses[1]->GetLocation(located, others);
    ASSERT_EQ(located.Size(), 1);
    // The body located by the error has to be a copy with the same area, not the sheet itself.
    EXPECT_NE(located[1], sheet);
    EXPECT_NEAR(MeasureArea(Keep(located[1])), 100, 1e-6);
  }
}

TEST_F(CutSteps, OptionsAndChosenCellsGoThroughARecord) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0}));
  const VyrListPtr<VyrEdge> edges = CellsOf<VyrEdge>(sheet);
  SmallCut cut(factory_, &data_), replayed(factory_, &data_);
  // Cells cannot be chosen before keep and remove is active.
  EXPECT_THROW(cut.SetSelectedCells({edges[1]}, {}), VyrTopOpIntError);
  cut.SetKeepRemoveActive(5);
  cut.SetExtrapolMode(5);
  cut.SetKeepConfusion(0);
  // The null entry is dropped, so two cells to keep are read back. A second choice is refused
  // until CleanSelectedCells has been called.
  cut.SetSelectedCells({edges[1]}, {edges[2], nullptr, edges[3]});
  EXPECT_THROW(cut.SetSelectedCells({edges[1]}, {}), VyrTopOpIntError);
  VyrKroStream stream;
  cut.WriteNonBodyInputs(stream);
  stream.Rewind();
  // Both cuts share one factory, so the cells read back can be compared as pointers with the edges
  // of the sheet.
  replayed.ReadNonBodyInputs(stream);
  VyrListPtrVyrCell remove, keep;
  replayed.GetSelectedCells(remove, keep);
  EXPECT_EQ(std::vector(remove.begin(), remove.end()), (std::vector<VyrCell*>{edges[1]}));
  EXPECT_EQ(std::vector(keep.begin(), keep.end()), (std::vector<VyrCell*>{edges[2], edges[3]}));
  replayed.CleanSelectedCells();
  replayed.SetSelectedCells({edges[4]}, {});
  remove.RemoveAll(), keep.RemoveAll();
  replayed.GetSelectedCells(remove, keep);
  EXPECT_EQ(remove, VyrListPtrVyrCell{edges[4]});
  EXPECT_EQ(keep.Size(), 0);
  // The mode for keep and remove comes back as the 5 that was set, whereas the extrapolation mode,
  // also set to 5, comes back as 1.
  EXPECT_EQ(replayed.IsKeepRemoveActive(), 5);
  EXPECT_EQ(replayed.GetExtrapolMode(), 1);
  EXPECT_EQ(replayed.GetKeepConfusion(), 0);
}
