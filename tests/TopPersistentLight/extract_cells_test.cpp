/*
 * Tests the operator that makes a new body out of chosen cells of existing ones. It is created
 * either for one body with its cells, or in fast mode, where inputs are appended one by one.
 * Options are set before Run, and the result is fetched afterwards. RunAndCheck does both steps,
 * checks the result and leaves a new journal in journal_, which CountDeletions then reads. The
 * tests go from single results through refused input to recording, replay and persistent cells.
 */
#include <sstream>

#include "BodyMeasures.h"
#include "Cutting.h"
#include "HybridTest.h"
#include "QuillonPersistent.h"
#include "TestBodies.h"
#include "VyrErrors.h"
#include "VyrExtractCellsImpl.h"
#include "VyrKroOutput.h"
#include "VyrKroReplayContext.h"
#include "VyrKroRunScope.h"
#include "VyrKroStream.h"
#include "VyrPersistentCellInfra.h"
#include "VyrRecordWriter.h"
#include "VyrReplay.h"
#include "VyrStatus.h"
#include "VyrVolume.h"
#include "VyrqmoBodyUtil.h"
#include "VyrqmoPersistentContext.h"

namespace {

// One call of Append on a fast operator, as MakeFast makes it.
struct Input {
  VyrBody* body;
  VyrListPtrVyrCell cells;  // none for the whole body
  // The cells are then the ones to leave out. Together with no cells this asks for nothing, which
  // the operator refuses at Run.
  bool complementary = false;
};

class ExtractCellsTest : public HybridTest {
protected:
  using Operator = std::unique_ptr<VyrExtractCellsOpe>;

  // The result is sound and is made of cells of the inputs.
  VyrBody* RunAndCheck(VyrExtractCellsOpe& op) {
    EXPECT_EQ(op.Run(), 0);
    // Each run gets its own journal, so a later CountDeletions speaks of the latest checked run
    // and not of earlier ones.
    journal_ = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    VyrBody* const result = op.GetResult(journal_.get());
    // Null is passed on without a failure, as it can be a proper outcome. Callers that need a body
    // assert it themselves.
    if (!result) return nullptr;
    EXPECT_EQ(FindFaults(Keep(result)), "");
    VyrListPtrVyrBody inputs;
    op.GetInputBodies(inputs);
    // Vertices, edges and faces must be the very cells of the inputs, not copies of them.
    for (const int dimension : {0, 1, 2}) {
      VyrListPtrVyrCell cells;
      result->GetAllCells(cells, dimension);
      for (const VyrCell* const cell : cells) {
        EXPECT_TRUE(std::any_of(inputs.begin(), inputs.end(), [&](VyrBody* input) { return cell->IsIn(input); }));
      }
    }
    return result;
  }
  VyrBody* Extract(VyrBody* body, const VyrListPtrVyrCell& cells) {
    return RunAndCheck(*Operator(VyrCreateExtractCellsOpe(factory_, &data_, body, cells)));
  }
  // The tables must live until the run.
  Operator MakeFast(const std::vector<Input>& inputs, bool makesVolume = false) {
    Operator op(VyrCreateExtractCellsOpe(factory_, &data_, FAST_EXTRACT, nullptr));
    op->SetVolumicResult(makesVolume);
    for (const Input& input : inputs) {
      // A null table stands for the whole body. Each table is allocated on its own, so its address
      // stays the same when the vector grows, and operators hold on to that address.
      VyrCellHashTable* const table = input.cells.Size() ? tables_.emplace_back(new VyrCellHashTable).get() : nullptr;
      if (table) table->Insert(input.cells);
      EXPECT_EQ(op->Append(input.body, table, input.complementary), 1);
      // The flag is flipped on purpose: if the second call were to take hold, the result would
      // hold the other cells and the tests would notice.
      EXPECT_EQ(op->Append(input.body, table, !input.complementary), 0) << "taken twice";
    }
    return op;
  }
  // How often the journal names a cell as deleted.
  int CountDeletions(VyrGeometry* cell) const {
    // The journal may tell several things about one cell, so the reports are filtered by type.
    VyrListPtrVyrKroJournal reports;
    journal_->SearchReportsAbout(cell, reports);
    return static_cast<int>(std::count_if(reports.begin(), reports.end(), [](const VyrKroJournal* report) {
      return report->GetType() == VyrKroJournal::Deletion;
    }));
  }

  std::vector<std::unique_ptr<VyrCellHashTable>> tables_;
};

}  // namespace

TEST_F(ExtractCellsTest, CellsOfEachDimensionMakeABody) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 20, 30));
  VyrFace *const lid = CellAt<VyrFace>(box, {5, 10, 30}), *const floor = CellAt<VyrFace>(box, {5, 10, 0}),
                 *const wall = CellAt<VyrFace>(box, {0, 10, 15});
  const auto edge = [&](const VyrMathPoint& at) { return CellAt<VyrEdge>(box, at); };
  const auto vertex = [&](const VyrMathPoint& at) { return CellAt<VyrVertex>(box, at); };
  // Lengths count a shared edge once: lid and wall have borders of 60 and 100 and share an edge of
  // 20, which gives 140. For the branching edges, three meet at the origin and are cut apart
  // there. The fourth continues the one of length 20 at (0, 20, 0), so the domains measure 10, 20
  // + 30 and 30. The whole box has 4 * (10 + 20 + 30) = 240 and 2 * (200 + 300 + 600) = 2200.
  const struct {
    const char* name;
    VyrListPtrVyrCell cells;
    int domains;
    double length, area;
  } rows[] = {
      {"face", {lid}, 1, 60, 200},
      {"two that meet", {lid, wall}, 1, 140, 800},
      {"two apart", {lid, floor}, 2, 120, 400},
      {"edges out of order", {edge({5, 0, 0}), edge({5, 20, 0}), edge({10, 10, 0})}, 1, 40, 0},
      {"edges apart", {edge({5, 0, 0}), edge({5, 20, 30})}, 2, 20, 0},
      {"edges that branch", {edge({5, 0, 0}), edge({0, 10, 0}), edge({0, 0, 15}), edge({0, 20, 15})}, 3, 90, 0},
      {"vertices", {vertex({0, 0, 0}), vertex({10, 20, 30})}, 2, 0, 0},
      {"volume", {VyrCellsOf<VyrVolume>(box)[1]}, 1, 240, 2200},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    VyrBody* const result = Extract(box, row.cells);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), row.domains);
    EXPECT_NEAR(MeasureLength(result), row.length, 1e-6);
    EXPECT_NEAR(MeasureArea(result), row.area, 1e-4);
    VyrListPtrVyrCell made;
    // The cells of a row share one dimension, so the first can tell it. As many must come out as
    // went in, and none of them may be named as deleted.
    result->GetAllCells(made, row.cells[1]->GetDimension());
    EXPECT_EQ(made.Size(), row.cells.Size());
    for (VyrCell* const cell : made) EXPECT_EQ(CountDeletions(cell), 0);
  }
  // Extracting has left the input body as it was.
  EXPECT_NEAR(MeasureVolume(box), 6000, 1e-3);
}

TEST_F(ExtractCellsTest, TheOthersAreTakenAndTheJournalNamesWhatIsLeft) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrFace* const lid = CellAt<VyrFace>(box, {5, 5, 10});
  VyrFaceHashTable given;
  given.Insert(lid);
  const Operator op(VyrCreateExtractCellsOpe(factory_, &data_, box, given));
  op->SetComplementaryMode(1);
  EXPECT_EQ(CellsOf<VyrFace>(RunAndCheck(*op)).Size(), 5);
  // The comparison gives 1 for the lid and 0 for the others, so the lid must be reported exactly
  // once.
  for (VyrFace* const face : CellsOf<VyrFace>(box)) EXPECT_EQ(CountDeletions(face), face == lid);

  // An operator without inputs takes its cells once.
  const Operator late(VyrCreateExtractCellsOpe(factory_, &data_, BASIC_EXTRACT, nullptr));
  // Here Append answers 0 although the cells are taken. In fast mode 1 means taken and 0 means
  // refused. A second call on this operator throws instead.
  EXPECT_EQ(late->Append(box, &given, 1), 0);
  EXPECT_EQ(GetErrorOf([&] { late->Append(box, &given, 1); }), VyrqmoCreateInternalOperatorError().GetMsgId());
  EXPECT_EQ(CellsOf<VyrFace>(RunAndCheck(*late)).Size(), 5);

  // The table is read again by each run. With all faces given, none is left.
  for (VyrFace* const face : CellsOf<VyrFace>(box)) given.Insert(face);
  // Choosing nothing in this way is no error: Run still returns 0, and the result is null.
  EXPECT_EQ(op->Run(), 0);
  EXPECT_FALSE(op->GetResult());
}

// A face between two shells has another side in each.
TEST_F(ExtractCellsTest, TheJournalOfTheDataServesWithoutAnother) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrFace *const lid = CellAt<VyrFace>(box, {5, 5, 10}), *const floor = CellAt<VyrFace>(box, {5, 5, 0});
  journal_ = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
  // The journal is put into the data before the operator is built, and GetResult is called without
  // one below.
  data_.SetJournal(journal_.get());
  const Operator op(VyrCreateExtractCellsOpe(factory_, &data_, box, VyrListPtrVyrCell{lid}));
  op->Run();
  // The result is fetched twice, yet the floor is reported as deleted once: a second call must not
  // write its reports again.
  for (int i = 0; i < 2; ++i) EXPECT_TRUE(Keep(op->GetResult()));
  EXPECT_EQ(CountDeletions(lid), 0);
  EXPECT_EQ(CountDeletions(floor), 1);
}

TEST_F(ExtractCellsTest, PriorityDomainsSettleTheOrientation) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrFace *const lid = CellAt<VyrFace>(box, {5, 5, 10}), *const floor = CellAt<VyrFace>(box, {5, 5, 0});
  // The two shells share the lid but see it from opposite sides, so the sense of the lid in the
  // result depends on which shell has priority.
  VyrBody* const shells = Keep(factory_->CreateBody());
  VyrShell *const first = shells->CreateShell(), *const second = shells->CreateShell();
  for (VyrShell* const shell : {first, second}) shells->AddDomain(shell);
  first->AddCell(lid, 1);
  second->AddCell(lid, -1);
  second->AddCell(floor, -1);
  const Operator op(VyrCreateExtractCellsOpe(factory_, &data_, shells, VyrListPtrVyrCell{lid, floor}));
  // Filled beforehand to show that a call before the first run fails and also empties the list.
  VyrListPtrVyrCell inverted{floor};
  EXPECT_EQ(op->GetInvertedCells(inverted), E_FAIL);
  EXPECT_EQ(inverted.Size(), 0);
  for (const bool isFirst : {false, true}) {
    op->SetDomainsOrientationPriority({isFirst ? first : second});
    const VyrBody* const result = RunAndCheck(*op);
    ASSERT_TRUE(result);
    short sense = 0;
    EXPECT_TRUE(result->Owns(lid, &sense));
    EXPECT_EQ(sense, isFirst ? 1 : -1);
    EXPECT_EQ(op->GetInvertedCells(inverted), S_OK);
    // With the second shell in front, the lid comes out with -1, against its sense in the first
    // shell, and is listed as inverted. With the first shell in front nothing is. The same
    // operator serves both rounds, so neither the priority nor the list may linger from the run
    // before.
    EXPECT_EQ(inverted, isFirst ? VyrListPtrVyrCell() : VyrListPtrVyrCell{lid});
  }
}

// Models of old levels extract from one domain after the other.
// Two cubes that touch along an edge: of the four faces there, two in one plane look opposite ways.
TEST_F(ExtractCellsTest, FacesThatTouchedAtAnEdgeMakeACoherentShell) {
  std::vector<VyrMathPoint> points;
  // Seven points at z = 0 and the same seven at z = 10, so the point above number n is n + 7.
  for (const double z : {0, 10}) {
    for (const auto& [x, y] : {std::pair(0, 0), {10, 0}, {10, 10}, {0, 10}, {20, 10}, {20, 20}, {10, 20}}) {
      points.emplace_back(x, y, z);
    }
  }
  std::vector<std::vector<int>> polygons;
  // Both squares contain point 2, so the cubes share the edge from 2 to 9 and nothing more.
  for (const auto& base : {std::vector<int>{0, 1, 2, 3}, {2, 4, 5, 6}}) {
    // The bottom is listed backwards and the top forwards, so both look outwards. The sides follow
    // the base: for i = 1 of the first cube the polygon is 1, 2, 9, 8, the wall at x = 10.
    polygons.push_back({base[3], base[2], base[1], base[0]});
    polygons.push_back({base[0] + 7, base[1] + 7, base[2] + 7, base[3] + 7});
    for (int i = 0; i < 4; ++i) {
      const int next = base[(i + 1) % 4];
      polygons.push_back({base[i], next, next + 7, base[i] + 7});
    }
  }
  VyrBody* const cubes = Keep(factory_->CreatePolyBody(points, polygons));
  // Four faces meet at the shared edge, which is what makes the case hard.
  ASSERT_FALSE(cubes->IsManifold());
  const VyrListPtrVyrCell walls{CellAt<VyrFace>(cubes, {10, 5, 5}), CellAt<VyrFace>(cubes, {10, 15, 5})};
  const Operator op(VyrCreateExtractCellsOpe(factory_, &data_, cubes, walls));
  EXPECT_EQ(CellsOf<VyrFace>(RunAndCheck(*op)).Size(), 2);
  VyrListPtrVyrCell inverted;
  EXPECT_EQ(op->GetInvertedCells(inverted), S_OK);
  // The first cube lies below x = 10 and the second above it, so their walls look along +x and -x.
  // One of them has to turn for a coherent shell, and it does not matter which.
  EXPECT_EQ(inverted.Size(), 1);
  EXPECT_EQ(CellsOf<VyrFace>(RunAndCheck(*MakeFast({{cubes, walls}}))).Size(), 2);
}

TEST_F(ExtractCellsTest, OlderModelsJoinWhatTheirDomainsGive) {
  held_->SetLevel(7000);
  VyrBody* const boxes = Keep(factory_->CreateBody());
  for (const double x : {0, 10}) {
    boxes->AddDomain(Keep(MakeBox(*factory_, {x, 0, 0}, 10, 10, 10))->GetDomain(1));
  }
  const Operator lids(VyrCreateExtractCellsOpe(
      factory_, &data_, boxes,
      VyrListPtrVyrCell{CellAt<VyrFace>(boxes, {5, 5, 10}), CellAt<VyrFace>(boxes, {15, 5, 10})}));
  EXPECT_EQ(lids->Run(), 0);
  VyrBody* const roof = Keep(lids->GetResult());
  ASSERT_TRUE(roof);
  EXPECT_EQ(roof->GetNbDomains(), 1);
  // Two squares have 4 + 4 edges. Seven means that the two lids, taken from separate boxes, now
  // share the edge at x = 10.
  EXPECT_EQ(CellsOf<VyrEdge>(roof).Size(), 7);

  // Wires run like the priority wire, which goes against the order of the edges.
  VyrBody* const line = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {20, 10, 0}}));
  const VyrListPtrVyrEdge edges = CellsOf<VyrEdge>(line);
  VyrBody* const both = Keep(factory_->CreateBody());
  VyrWire* const against = both->CreateWire();
  both->AddDomain(line->GetDomain(1));
  both->AddDomain(against);
  // The priority wire holds just the first edge, reversed. The second edge must follow suit, so
  // the result starts with edges[2] and runs through both with -1.
  against->AddCell(edges[1], -1);
  const Operator wire(VyrCreateExtractCellsOpe(factory_, &data_, both, VyrListPtrVyrCell{edges[1], edges[2]}));
  wire->SetDomainsOrientationPriority({against});
  const VyrBody* const turned = RunAndCheck(*wire);
  ASSERT_TRUE(turned);
  EXPECT_EQ(turned->GetNbDomains(), 1);
  short sense = 0;
  EXPECT_EQ(turned->GetDomain(1)->GetCell(1, &sense), edges[2]);
  EXPECT_EQ(sense, -1);

  const Operator foreign(
      VyrCreateExtractCellsOpe(factory_, &data_, line, VyrListPtrVyrCell{roof->GetDomain(1)->GetCell(1)}));
  // At this level a cell from elsewhere makes Run return 1 and leave no result.
  // InputsThatMakeNoSenseAreRefused, which does not lower the level, expects an exception for a
  // foreign edge.
  EXPECT_EQ(foreign->Run(), 1);
  EXPECT_FALSE(foreign->GetResult());
}

TEST_F(ExtractCellsTest, CellsOfSeveralBodiesMakeOneDomain) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  const VyrListPtrVyrFace faces = CellsOf<VyrFace>(bend);
  VyrBody* const lower = Extract(bend, {faces[1], faces[2]});
  VyrBody* const upper = Extract(bend, {faces[3], faces[4]});

  // All of lower, and upper without faces[4], leave faces 1, 2 and 3. They come from two bodies
  // but must form one shell.
  VyrBody* const shell = RunAndCheck(*MakeFast({{lower, {}}, {upper, {faces[4]}, true}}));
  ASSERT_TRUE(shell);
  EXPECT_EQ(shell->GetNbDomains(), 1);
  EXPECT_EQ(CellsOf<VyrFace>(shell).Size(), 3);
  EXPECT_EQ(CountDeletions(faces[3]), 0);
  EXPECT_EQ(CountDeletions(faces[4]), 1);
  // The edge between the last two faces has become a border, which comes from the face beyond it.
  VyrListPtrVyrCell common;
  // Asks for the edge that both faces share, by passing dimension 1.
  faces[3]->GetCommonCells(faces[4], common, 1);
  VyrListPtrVyrGeometry origins;
  journal_->FindFirsts(common[1], origins, 1);
  EXPECT_EQ(origins, VyrListPtrVyrGeometry{faces[4]});

  // From the end that lies nearer to the origin, whatever way the edges run.
  const auto edge = [&](const VyrMathPoint& at) { return CellAt<VyrEdge>(box, at); };
  VyrEdge *const start = edge({0, 0, 5}), *const middle = edge({5, 0, 0}), *const end = edge({10, 5, 0});
  VyrBody* const part = Extract(box, {start, middle});
  // The free ends are (0, 0, 10), at distance 10 from the origin, and (10, 10, 0), at about 14.1.
  // The wire therefore starts with the edge called start, although the edge called end is appended
  // first.
  VyrBody* const wire = RunAndCheck(*MakeFast({{box, {end}}, {part, {}}}));
  ASSERT_TRUE(wire);
  VyrVertex *first = nullptr, *last = nullptr;
  wire->GetDomain(1)->GetExtremities(first, last);
  EXPECT_EQ(wire->GetDomain(1)->GetCell(1), start);
  EXPECT_EQ(first, CellAt<VyrVertex>(box, {0, 0, 10}));
  EXPECT_EQ(last, CellAt<VyrVertex>(box, {10, 10, 0}));

  const VyrListPtrVyrCell apart{CellAt<VyrFace>(box, {5, 5, 0}), CellAt<VyrFace>(box, {5, 5, 10})};
  // The fast operator puts even faces that do not touch into one domain. The basic one makes two
  // of them, as the case "two apart" shows.
  EXPECT_EQ(RunAndCheck(*MakeFast({{box, apart}}))->GetNbDomains(), 1);

  VyrVertex* const corner = CellAt<VyrVertex>(box, {0, 0, 0});
  EXPECT_EQ(CellsOf<VyrVertex>(RunAndCheck(*MakeFast({{box, {corner}}}))), VyrListPtrVyrVertex{corner});
  // A whole solid stays a solid even when no volume is asked for.
  EXPECT_NEAR(MeasureVolume(RunAndCheck(*MakeFast({{box, {}}}))), 1000, 1e-3);
}

TEST_F(ExtractCellsTest, FacesOfSeveralBodiesBoundAVolume) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 20, 30));
  std::vector<Input> sheets;
  for (VyrFace* const face : CellsOf<VyrFace>(box)) {
    VyrBody* const sheet = Keep(factory_->CreateBody());
    VyrShell* const shell = sheet->CreateShell();
    // The senses alternate between -1 and 1, so the sheets do not agree on an outside and the
    // operator has to settle it before they can bound a volume.
    shell->AddCell(face, sheets.size() % 2 ? 1 : -1);
    sheet->AddDomain(shell);
    sheets.push_back({sheet, {}});
  }
  VyrBody* const solid = RunAndCheck(*MakeFast(sheets, true));
  ASSERT_TRUE(solid);
  EXPECT_NEAR(MeasureVolume(solid), 6000, 1e-3);
  // Each edge is a border in the sheets but not in the closed solid, and for that the journal
  // names it as deleted at least once.
  for (VyrEdge* const edge : CellsOf<VyrEdge>(box)) EXPECT_EQ(CountDeletions(edge) > 0, true);
  // Five faces leave the shell open, so it bounds no volume and Run must refuse it.
  sheets.pop_back();
  EXPECT_EQ(GetErrorOf([&] { MakeFast(sheets, true)->Run(); }), "TopOpIntInvalidInput") << "open";
}

TEST_F(ExtractCellsTest, InputsThatMakeNoSenseAreRefused) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrBody* const other = Keep(MakeBox(*factory_, {20, 0, 0}, 10, 10, 10));
  VyrBody* const twin = Keep(factory_->CreateBody());
  // The twin shares the lump of the box, so the lid belongs to both bodies and can be asked for
  // through either.
  twin->AddDomain(box->GetDomain(1));
  VyrFace *const lid = CellAt<VyrFace>(box, {5, 5, 10}), *const strange = CellAt<VyrFace>(other, {25, 5, 10});
  VyrEdge* const edge = CellAt<VyrEdge>(box, {5, 0, 0});
  const VyrListPtrVyrVertex corners = CellsOf<VyrVertex>(box);

  const struct {
    const char* name;
    VyrListPtrVyrCell cells;
    VyrListPtrVyrDomain priority;
    std::string error;
  } basic[] = {
      {"no cells", {}, {}, "TopOpIntInvalidInput"},
      {"faces and edges", {lid, edge}, {}, "TopOpIntInvalidType"},
      {"an edge of another body",
       {CellAt<VyrEdge>(other, {25, 0, 0})},
       {},
       VyrqmoCreateInternalOperatorError().GetMsgId()},
      {"a lump for orientation", {lid}, {box->GetDomain(1)}, "TopOpIntInvalidType"},
      {"a shell of another body", {lid}, {ShellOf(other)}, "TopOpInBoundaryImmersedCell"},
  };
  for (const auto& row : basic) {
    SCOPED_TRACE(row.name);
    const Operator op(VyrCreateExtractCellsOpe(factory_, &data_, box, row.cells));
    op->SetDomainsOrientationPriority(row.priority);
    // Creating the operator and setting the priority lie outside the guarded call: bad cells and
    // domains are reported by Run, not earlier.
    EXPECT_EQ(GetErrorOf([&] { op->Run(); }), row.error);
    EXPECT_FALSE(op->GetResult());
  }

  // The reasons are pieces of the expected message. "gives no cells" leaves out a whole body, and
  // "as one wire" has edges over x = 0 to 10 and x = 20 to 30, with a gap between them.
  const struct {
    const char* reason;
    std::vector<Input> inputs;
  } fast[] = {
      {"different dimensions", {{box, {lid}}, {other, {CellAt<VyrEdge>(other, {25, 0, 0})}}}},
      {"taken from two shells", {{box, {lid}}, {twin, {lid}}}},
      {"not in its body", {{box, {strange}}}},
      {"only one vertex", {{box, {corners[1], corners[2]}}}},
      {"gives no cells", {{box, {}, true}}},
      {"as one wire", {{box, {edge}}, {other, {CellAt<VyrEdge>(other, {25, 0, 0})}}}},
  };
  for (const auto& row : fast) {
    SCOPED_TRACE(row.reason);
    const Operator op = MakeFast(row.inputs);
    // These refusals share one message id, so the text has to be compared too, and that needs the
    // exception itself.
    try {
      op->Run();
      ADD_FAILURE() << "not refused";
    } catch (const VyrTopOpInError& error) {
      EXPECT_STREQ(error.GetMsgId(), "TopOpIntInvalidInput");
      EXPECT_NE(std::string(error.what()).find(row.reason), std::string::npos) << error.what();
    }
    EXPECT_FALSE(op->GetResult());
  }

  // Not handed to Keep, because the test removes it itself. The operator is built while the face
  // still exists and must notice at Run that it is gone, even after other run scopes have come and
  // gone.
  VyrBody* const gone = MakeBox(*factory_, {0, 0, 0}, 10, 10, 10);
  const Operator late(VyrCreateExtractCellsOpe(factory_, &data_, box, VyrListPtrVyrCell{VyrCellsOf<VyrFace>(gone)[1]}));
  factory_->Remove(gone);
  for (int i = 0; i < 3; ++i) VyrKroRunScope anyOtherRun;
  EXPECT_EQ(GetErrorOf([&] { late->Run(); }), "TopOpIntInvalidInput");

  const std::string missing = VyrqmoCreateInvalidInternalDataError().GetMsgId();
  VyrTopData bare;
  bare.SetSoftwareConfiguration(nullptr);
  // Unlike bad cells, a lack of configuration or of a body is refused when the operator is
  // created.
  EXPECT_EQ(GetErrorOf([&] { VyrCreateExtractCellsOpe(factory_, &bare, FAST_EXTRACT, nullptr); }), missing);
  EXPECT_EQ(GetErrorOf([&] { VyrCreateExtractCellsOpe(factory_, &data_, nullptr, VyrListPtrVyrCell{lid}); }), missing);
}

TEST_F(ExtractCellsTest, ReplaysToAnEqualResult) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 20, 30));
  VyrBody* const other = Keep(MakeBox(*factory_, {20, 0, 0}, 10, 10, 10));
  VyrFace *const lid = CellAt<VyrFace>(box, {5, 10, 30}), *const wall = CellAt<VyrFace>(other, {25, 0, 5});
  const auto dump = [](VyrTopOperator& op) {
    std::ostringstream text;
    VyrKroOutput out(text);
    op.Dump(out);
    return text.str();
  };
  // One basic and one fast operator, with complement, priority and several inputs between them, so
  // that these settings have to survive the record.
  std::vector<Operator> operators;
  operators.emplace_back(VyrCreateExtractCellsOpe(factory_, &data_, box, VyrListPtrVyrCell{lid}));
  operators.back()->SetComplementaryMode(1);
  operators.back()->SetDomainsOrientationPriority({ShellOf(box)});
  operators.push_back(MakeFast({{box, {lid}, true}, {other, {wall}}}));
  for (const Operator& op : operators) {
    VyrKroStream record, output;
    // The stream is set on the class, not on one operator, and must be in place before Run, which
    // writes the inputs to it.
    VyrKroOperator::SetRecordStream(&record);
    op->Run();
    const VyrBody* const result = Keep(op->GetResult());
    op->WriteOutput(output);

    VyrKroReplayContext context(factory_);
    record.Rewind(&context);
    const std::unique_ptr<VyrKroOperator> loaded(VyrReplayOperator(record));
    ASSERT_TRUE(loaded);
    // Loading must use up exactly what was written. A value left over would mean that reading and
    // writing disagree.
    EXPECT_EQ(record.GetNbValuesLeft(), 0);
    auto& replayed = dynamic_cast<VyrExtractCellsOpe&>(*loaded);
    // Compared before the replayed run, so this is about inputs and options. The faces compared
    // below are about the result.
    EXPECT_EQ(dump(replayed), dump(*op));
    replayed.Run();
    const VyrBody* const again = Keep(replayed.GetResult());
    ASSERT_TRUE(again);
    EXPECT_EQ(CellsOf<VyrFace>(again), CellsOf<VyrFace>(result));
    output.Rewind(&context);
    std::ostringstream text;
    VyrKroOutput out(text);
    EXPECT_TRUE(replayed.ValidateOutput(output, out)) << text.str();
  }
}

TEST_F(ExtractCellsTest, DamagedRecordsAreRefused) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  const Operator op = MakeFast({{box, {}}});
  for (const bool isNewer : {false, true}) {
    VyrKroStream record;
    op->RequireDefinitionOfInputAndOutputObjects();
    op->GetExtensible()->VyrExtTopOperator::WriteInput(record);
    {
      // In a scope of its own, so that the block ends before the record is rewound.
      const VyrRecordWriter block(record, isNewer ? 3 : 2);
      VyrqmoBodyUtil::StreamCellList(record, {});
      record.WriteShort(FAST_EXTRACT, "EfficiencyMode");
      VyrqmoBodyUtil::StreamDomainList(record, {});
      record.WriteBoolean(false, "ComplementaryMode");
      record.WriteBoolean(false, "VolumResult");
      record.WriteLong(1);
      record.WriteShort(2, "iVersion");
      VyrqmoBodyUtil::StreamBody(record, box);
      record.WriteBoolean(true, "HTExists");
      // The number fits a signed 32-bit value, so the size itself can be read. What is missing is
      // the cells it promises, as nothing follows.
      record.WriteLong(2000000000, "HTSize");  // more than any record holds
    }
    VyrKroReplayContext context(factory_);
    record.Rewind(&context);
    VyrKroOperator* loaded = nullptr;
    const std::string error = GetErrorOf([&] { loaded = VyrExtractCellsImpl::Load(record, 1, 2); });
    EXPECT_FALSE(loaded);
    // Nothing is loaded in either case, but the answers differ: a block of version 3 raises an
    // error, while the impossible size just gives null.
    EXPECT_EQ(error, isNewer ? VyrqmoCreateInvalidInternalDataError().GetMsgId() : "");
  }
}

// With the infrastructure of a longer run.
TEST_F(ExtractCellsTest, CellsKeepTheirIdentity) {
  VyrPersistentCellInfra infrastructure(*factory_, level_);
  VyrqmoPersistentContext context(factory_, level_, infrastructure);
  VyrPersistentBody* const box = infrastructure.CreatePersistentBody(Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10)));
  VyrFace* const lid = CellAt<VyrFace>(infrastructure.GetBodyFromPersistentBody(box), {5, 5, 10});
  VyrCellHashTable chosen;
  chosen.Insert(lid);
  const Operator op(VyrCreateExtractCellsOpe(factory_, &data_, FAST_EXTRACT, &infrastructure));
  EXPECT_EQ(op->Append(box, &chosen, 0), 1);
  VyrPersistentBody* result = nullptr;
  infrastructure.RunSameInfraOperator(op.get(), result, context, false);
  ASSERT_TRUE(result);
  Keep(infrastructure.GetBodyFromPersistentBody(result));
  VyrListPtrVyrPersistentFace before, after;
  infrastructure.GetListOfPersistentFacesInContainer({lid}, before, box);
  infrastructure.GetListOfPersistentFacesInContainer({lid}, after, result);
  // Without this, two empty lists would pass as equal below.
  EXPECT_EQ(before.Size(), 1);
  // The lid must be held by the same persistent face in the result as in the box.
  EXPECT_EQ(after, before);
}

TEST_F(ExtractCellsTest, PolyhedralCellsMakePolyhedralBodies) {
  VyrBody* const grid = Keep(MakeGridShell(*factory_, 3));
  const VyrListPtrVyrFace faces = CellsOf<VyrFace>(grid);
  const VyrListPtrVyrCell chosen{faces[1], faces[2]};
  // Both ways of extracting must keep the body polyhedral. Each face of the grid measures 100.
  for (const bool isFast : {false, true}) {
    const VyrBody* const result = isFast ? RunAndCheck(*MakeFast({{grid, chosen}})) : Extract(grid, chosen);
    ASSERT_TRUE(result);
    EXPECT_TRUE(result->IsPolyhedral());
    EXPECT_NEAR(MeasureArea(result), 200, 1e-6);
  }
  VyrBody* const corner = Keep(factory_->CreatePolyBody({{0, 0, 0}, {10, 0, 0}, {0, 10, 0}, {0, 0, 10}},
                                                        {{0, 2, 1}, {0, 1, 3}, {1, 2, 3}, {0, 3, 2}}));
  const VyrBody* const solid = RunAndCheck(*MakeFast({{corner, {}}}, true));
  ASSERT_TRUE(solid);
  EXPECT_TRUE(solid->IsPolyhedral());
  // A corner cut from a cube of side 10: base 50 times height 10, divided by 3.
  EXPECT_NEAR(MeasureVolume(solid), 1000 / 6.0, 1e-6);

  VyrBody* const sheet = Keep(MakeSheet(*factory_, {100, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  // A polyhedral body and an ordinary sheet cannot be combined, even though each is accepted
  // alone.
  EXPECT_EQ(GetErrorOf([&] { MakeFast({{grid, {}}, {sheet, {}}})->Run(); }), "TopOpIntNotImplemented");
}
