/*
 * Checks that faces can be taken out of a shell and that what remains is sound: its shells, its
 * free edges, its area and the journal of the change. The tests go through Remove, which makes the
 * operator, runs it and keeps the result, except where they need to act between creation and run
 * or to look at the operator itself. Expected values come from counting edges on simple shapes and
 * from areas measured before the removal.
 */
#include <sstream>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "PrimitiveFactories.h"
#include "TestBodies.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKroRunScope.h"
#include "VyrMathAxis.h"
#include "VyrRemoveFacesInShell.h"

namespace {

class RemoveFaces : public CellsTest {
protected:
  // The list is taken by value because the operator is handed its address. Creation and run both
  // happen here, so a refusal by either reaches the caller as the same kind of exception.
  VyrBody* Remove(VyrBody* body, VyrListPtrVyrCell faces) {
    const std::unique_ptr<VyrRemoveFacesInShell> op(VyrCreateRemoveFacesInShell(factory_, &data_, body, &faces));
    op->Run();
    return Keep(op->GetResult());
  }
  // Counts the edges that bound the body's faces taken together. An edge between two of them drops
  // out, so a box without its lid gives 4.
  int CountFreeEdges(VyrBody* body) {
    VyrListPtrVyrCell faces, border;
    body->GetAllCells(faces, 2);
    body->GetBorderOfCells(faces, border);
    return border.Size();
  }
};

}  // namespace

TEST_F(RemoveFaces, FromShellsOfEachShape) {
  const VyrMathAxis axis({1, 2, 3}, VyrMathVector(1, 0, 0), VyrMathVector(0, 1, 0), VyrMathVector(0, 0, 1));
  struct Case {
    const char* name;
    VyrBody* body;
    std::vector<int> faces;  // by number, from 1
    int shells, border;      // of the result
  };
  // A grid of three by three faces has 12 border edges. Taking the middle face adds 4, which makes
  // 16; taking a corner loses 2 and adds 2, so it stays at 12; taking the middle row leaves two
  // strips with 8 each. That row names face 5 twice, which must change nothing.
  const Case cases[] = {
      {"box without lid", MakeBox(*factory_, {0, 0, 0}, 10, 20, 30), {1}, 1, 4},
      {"grid with a hole", MakeGridShell(*factory_, 3), {5}, 1, 16},
      {"grid without a corner", MakeGridShell(*factory_, 3), {1}, 1, 12},
      {"grid in two", MakeGridShell(*factory_, 3), {4, 5, 6, 5}, 2, 16},
      {"grid untouched", MakeGridShell(*factory_, 3), {}, 1, 12},
      {"all of a sheet", MakeHoledSheet(*factory_, 30, 20, 5), {1}, 0, 0},
      {"tube", MakeCylinder(*factory_, axis, 5, 20), {1}, 1, 4},
      {"sphere", MakeSphere(*factory_, axis, 5), {2}, 1, 2},
      {"torus", MakeTorus(*factory_, axis, 20, 5), {1}, 1, 4},
      {"bend", MakeBend(*factory_), {2}, 2, 10},
  };
  for (const Case& it : cases) {
    SCOPED_TRACE(it.name);
    VyrBody* const body = Keep(it.body);
    const VyrListPtr<VyrFace> faces = VyrCellsOf<VyrFace>(body);
    VyrListPtrVyrCell removed;
    double area = MeasureArea(body);
    for (const int i : it.faces) {
      // A face named twice is subtracted once from the expected area, though the operator gets
      // both entries.
      if (!removed.Locate(faces[i])) area -= MeasureArea(faces[i]);
      removed.Append(faces[i]);
    }
    const int before = faces.Size();
    VyrBody* const result = Remove(body, removed);
    EXPECT_EQ(FindFaults(result), "");
    EXPECT_EQ(result->GetNbDomains(), it.shells);
    EXPECT_EQ(CountFreeEdges(result), it.border);
    EXPECT_NEAR(MeasureArea(result), area, 1e-6);
    // The result is made of the original faces, not of copies, and the input body still has its
    // full number of them afterwards.
    for (VyrFace* const face : VyrCellsOf<VyrFace>(result)) EXPECT_NE(faces.Locate(face), 0);
    EXPECT_EQ(body->GetNbCells(2), before);
  }
}

TEST_F(RemoveFaces, TheJournalNamesWhatWentAndTheNewBorder) {
  VyrBody* const grid = Keep(MakeGridShell(*factory_, 3));
  const VyrListPtr<VyrFace> faces = VyrCellsOf<VyrFace>(grid);
  VyrKroJournalList journal;
  // The journal has to be in data_ before the operator is made from it.
  data_.SetJournal(&journal);
  Remove(grid, {faces[1], faces[2]});  // a corner and the face beside it
  int deleted = 0, created = 0;
  VyrListPtrVyrKroJournal reports;
  journal.SearchReportsAbout(VyrEdge::kTypeId, reports);
  for (VyrKroJournal* const report : reports) {
    VyrListPtrVyrGeometry firsts, lasts;
    report->GetItem()->GetFirstObjs(firsts);
    report->GetItem()->GetLastObjs(lasts);
    if (report->GetType() == VyrKroJournal::Deletion) deleted += firsts.Size();
    if (report->GetType() != VyrKroJournal::Creation) continue;
    ++created;
    EXPECT_EQ(firsts.Size(), 2);  // the faces on both sides
  }
  EXPECT_EQ(deleted, 2 + 3);
  // The corner meets one remaining face and its neighbour meets two, so three edges become border.
  // The edge between the two removed faces is not among them.
  EXPECT_EQ(created, 3);
}

TEST_F(RemoveFaces, RefusesWhatIsNoFaceOfAShell) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrBody* const other = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrBody* const wire = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}}));
  struct Case {
    VyrBody* body;
    VyrCell* cell;
    const char* key;
  };
  // An edge, no cell, and a face asked of a wire body fail for their dimension. The last face has
  // the right dimension but belongs to another box of the same size and place, so lying at the
  // same spot is not enough.
  const Case cases[] = {{box, VyrCellsOf<VyrEdge>(box)[1], "TopOpInInvalidDimension"},
                        {box, nullptr, "TopOpInInvalidDimension"},
                        {wire, VyrCellsOf<VyrFace>(box)[1], "TopOpInInvalidDimension"},
                        {box, VyrCellsOf<VyrFace>(other)[1], "TopOpInBoundaryImmersedCell"}};
  // The run checks; for models of older levels its maker does.
  const auto older = VyrRef<VyrSoftwareConfiguration>::Adopt(new VyrSoftwareConfiguration(1000));
  for (VyrSoftwareConfiguration* const level : {level_, older.get()}) {
    data_.SetSoftwareConfiguration(level);
    for (const Case& it : cases) {
      try {
        Remove(it.body, {it.cell});
        ADD_FAILURE() << it.key;
      } catch (const VyrTopOpInError& error) {
        EXPECT_STREQ(error.GetMsgId(), it.key);
      }
    }
  }
  // The loop leaves data_ on the older configuration, and the operators below are to work at the
  // usual level.
  data_.SetSoftwareConfiguration(level_);
  VyrBody* const gone = MakeBox(*factory_, {0, 0, 0}, 10, 10, 10);
  VyrListPtrVyrCell strange{VyrCellsOf<VyrFace>(gone)[1]};
  // Made while the face still exists, so creation succeeds. The body is removed afterwards and
  // other runs come between, and the late run has to notice the loss itself.
  const std::unique_ptr<VyrRemoveFacesInShell> late(VyrCreateRemoveFacesInShell(factory_, &data_, box, &strange));
  factory_->Remove(gone);
  for (int i = 0; i < 3; ++i) VyrKroRunScope anyOtherRun;
  EXPECT_EQ(GetErrorOf([&] { late->Run(); }), "TopOpIntInvalidInput");
  VyrListPtrVyrCell faces;
  // A missing body or list gives no operator instead of an exception.
  EXPECT_EQ(VyrCreateRemoveFacesInShell(factory_, &data_, nullptr, &faces), nullptr);
  EXPECT_EQ(VyrCreateRemoveFacesInShell(factory_, &data_, box, nullptr), nullptr);
}

TEST_F(RemoveFaces, TellTheirInputsInADump) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 20, 30));
  // The point is the middle of the face at z = 30.
  VyrListPtrVyrCell lid{CellAt<VyrFace>(box, {5, 10, 30})};
  const std::unique_ptr<VyrRemoveFacesInShell> op(VyrCreateRemoveFacesInShell(factory_, &data_, box, &lid));
  std::ostringstream text;
  VyrKroOutput out(text);
  // The dump is taken without a run: it tells the inputs, which are named by their tags.
  op->Dump(out);
  for (const std::string& line : {"  _InitialBody = tag" + std::to_string(box->GetTag()) + "\n",
                                  "  _FacesToRemove[1] =" + std::to_string(lid[1]->GetTag()) + "\n"}) {
    EXPECT_NE(text.str().find(line), std::string::npos) << text.str();
  }
}
