/*
 * Makes joins, runs them with checks, and prepares sheets to be joined. MakeJoin sets up journal
 * and operator; RunJoin measures the inputs, runs the operator, and puts the result through the
 * body checker and the journal check; Join does both in one call. The journal check reads the
 * journal_ of the latest MakeJoin, so run a join before making the next. TakeApart and
 * TakeApartAndSlip turn one body into separate sheets, which are kept for removal at the end of
 * the test.
 */
#include "JoinTest.h"

#include "BodyMeasures.h"
#include "MovedBody.h"
#include "PatchBody.h"
#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrCellsOf.h"
#include "VyrCheckDiagnosis.h"
#include "VyrCheckerBody.h"
#include "VyrCreateTopAssemble.h"
#include "VyrEdge.h"
#include "VyrGeoFactory.h"
#include "VyrMathPlane.h"
#include "VyrPlane.h"
#include "VyrShell.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopData.h"

JoinTest::Counts JoinTest::Count(const VyrBody* body) {
  return {body->GetNbDomains(), body->GetNbCells(2), body->GetNbCells(1), body->GetNbCells(0)};
}

std::unique_ptr<VyrHybAssemble> JoinTest::MakeJoin(VyrListPtrVyrBody bodies, double tolerance,
                                                   const Options& setOptions) {
  journal_ = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(configuration_.get()));
  VyrTopData data(configuration_.get(), journal_.get());
  std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory_, &data, &bodies));
  join->SetTolerance(tolerance);
  // Comes after the tolerance, so the options can still replace it.
  if (setOptions) setOptions(*join);
  return join;
}

VyrBody* JoinTest::Join(const VyrListPtrVyrBody& bodies, double tolerance, const Options& setOptions) {
  return RunJoin(*MakeJoin(bodies, tolerance, setOptions), bodies);
}

VyrBody* JoinTest::RunJoin(VyrHybAssemble& join, const VyrListPtrVyrBody& bodies) {
  std::vector<std::pair<Counts, double>> before;
  for (const VyrBody* body : bodies) before.emplace_back(Count(body), MeasureArea(body));
  join.Run();
  // The library's lists count from 1 but the vector from 0, so input i is compared with entry i -
  // 1.
  for (int i = 1; i <= bodies.Size(); ++i) {
    EXPECT_EQ(Count(bodies[i]), before[i - 1].first) << "input " << i << " has changed";
    EXPECT_EQ(MeasureArea(bodies[i]), before[i - 1].second) << "input " << i << " has changed";
  }
  VyrBody* const result = join.GetResult();
  if (!result) return nullptr;
  CheckBody(Keep(result));
  CheckJournal(bodies, result);
  return result;
}

void JoinTest::CheckBody(VyrBody* body) {
  VyrTopData data(configuration_.get());
  const std::unique_ptr<VyrCheckerBody> checker(VyrCreateBodyChecker(factory_, &data, body, nullptr));
  checker->SetDiagnosisMode(1);
  checker->Run();
  for (int i = 0; i < checker->GetNbDiagnoses(); ++i) ADD_FAILURE() << checker->GetDiagnosis(i)->GetFault();
}

void JoinTest::CheckJournal(const VyrListPtrVyrBody& bodies, const VyrBody* result) {
  for (const int dimension : {1, 2}) {
    for (const VyrBody* body : bodies) {
      VyrListPtrVyrCell cells;
      body->GetAllCells(cells, dimension);
      for (VyrCell* cell : cells) {
        if (dimension == 1 && cell->GetNbBoundedCells(body) > 1) continue;  // only told where it becomes a border
        SCOPED_TRACE(cell->GetTypeName() + std::string("#") + std::to_string(cell->GetTag()));
        VyrListPtrVyrKroJournal items;
        journal_->SearchReportsAbout(cell, items);
        // Creation records are left out of the count. A cell may have no other record at all, but
        // two would give it two fates.
        const auto isFate = [](const VyrKroJournal* item) { return item->GetType() != VyrKroJournal::Creation; };
        EXPECT_LE(std::ranges::count_if(items, isFate), 1);
        // An empty list passes, so a cell may end without an image; an image that is not in the
        // result fails.
        VyrListPtrVyrGeometry images;
        journal_->FindLasts(cell, images);
        for (VyrGeometry* image : images) EXPECT_TRUE(static_cast<VyrCell*>(image)->IsIn(result)) << "lost on its way";
      }
    }
  }
  const auto isInput = [&](const VyrGeometry* cell) {
    return std::ranges::any_of(bodies,
                               [cell](const VyrBody* body) { return static_cast<const VyrCell*>(cell)->IsIn(body); });
  };
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(result)) {
    VyrListPtrVyrGeometry origins;
    journal_->FindFirsts(edge, origins);
    // The size is tested first because all_of holds for an empty list, which would let an edge
    // without origins pass.
    EXPECT_TRUE(origins.Size() && std::ranges::all_of(origins, isInput)) << "edge " << edge->GetTag() << " has no name";
  }
}

VyrListPtrVyrBody JoinTest::TakeApart(VyrBody* body) {
  VyrListPtrVyrCell faces;
  body->GetAllCells(faces, 2);
  VyrListPtrVyrBody sheets;
  // Goes 1, -1, 1 and so on through the faces, so the join has to bring the orientations together
  // again.
  short sense = 1;
  for (VyrCell* face : faces) {
    // A passing body around the single face, because the duplicator takes a whole body as its
    // source. It is not kept, so it must be removed below, or the factory guard would report it.
    VyrBody* const alone = factory_->CreateBody();
    VyrShell* const shell = alone->CreateShell();
    shell->AddCell(face, sense);
    sense = static_cast<short>(-sense);
    alone->AddDomain(shell);
    VyrBody* const sheet = Keep(factory_->CreateBody());
    const std::unique_ptr<VyrSmartBodyDuplicator> copier(sheet->CreateSmartDuplicator(alone, nullptr));
    copier->SetFullDuplication(1);
    copier->Run();
    factory_->Remove(alone);
    sheets.Append(sheet);
  }
  return sheets;
}

VyrListPtrVyrBody JoinTest::TakeApartAndSlip(VyrBody* body, double slip, double way, double phase) {
  VyrListPtrVyrBody sheets = TakeApart(body);
  for (int i = 1; i <= sheets.Size(); ++i) {
    // Sines of k, 2k and 3k give moves that differ from sheet to sheet and yet repeat from run to
    // run. With way 1 and phase 0, the first sheet moves by about (0.84, 0.91, 0.14) times the
    // slip. No component exceeds the slip, so the length stays within the square root of 3 times
    // it.
    const double k = way * i;
    const VyrMathVector move(std::sin(k + phase), std::sin(2 * k + phase), std::sin(3 * k + phase));
    // Replaces the sheet in the list, while the unmoved one stays kept and goes at the end of the
    // test as well.
    sheets[i] = Keep(MakeMoved(sheets[i], VyrMathTransformation({}, move * slip)));
  }
  return sheets;
}

VyrBody* JoinTest::MakeFlatFace(const std::vector<VyrSurParam>& corners, double z) {
  PatchBody parts(*factory_);
  // The axes of the plane run along x and y, so the corners can be given as plain x and y in the
  // plane at height z.
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane({0, 0, z}, {1, 0, 0}, {0, 1, 0}));
  parts.AddFace(plane, {parts.MakePolygon(plane, corners)});
  return Keep(parts.MakeShell());
}

// Returns the list it was given, so a call can be wrapped around the expression that makes the
// bodies.
VyrListPtrVyrBody JoinTest::KeepAll(const VyrListPtrVyrBody& bodies) {
  for (VyrBody* body : bodies) Keep(body);
  return bodies;
}
