// What ribbon operators make of a skin that is not sewn, and what they say of faulty ones.
#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "JoinedSheets.h"
#include "PatchBody.h"
#include "TestBodies.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrPlane.h"
#include "VyrRibInit.h"
#include "VyrRibTopOp.h"
#include "VyrTopRib.h"
#include "VyrTopRibMacroTool.h"

namespace {
// The using declarations make these base members callable from outside, so a test can run one step
// of the operator alone and look at the body right after it.
class OpenRibbon : public VyrRibTopOp {
public:
  using VyrRibTopOp::BuildDomains;
  using VyrRibTopOp::CleanUp;
  using VyrRibTopOp::CreateMultiRibbonError;
  using VyrRibTopOp::CreateWiresFromSkin;
  using VyrRibTopOp::IsolateSkin;
  using VyrRibTopOp::VyrRibTopOp;
  using VyrRibTopOp::WarningMaxGapOnListOfDomain;
};

// Starts from given cells, and shows a wire.
class GivenCells : public VyrRibInit {
public:
  // The list is kept in a member of its own, so a caller may pass a temporary. It may be empty
  // when a test needs nothing but the wires.
  GivenCells(VyrBody* body, const VyrListPtrVyrCell& cells) : VyrRibInit(nullptr, body, nullptr), cells_(cells) {}
  bool Init() override { return true; }
  void GetListOfInitCells(VyrListPtrVyrCell& cells) override { cells.Append(cells_); }
  // Hands out the body's own first domain, not a copy of it. Domains are numbered from 1, and the
  // body must have at least one.
  void CreateWires(VyrListPtrVyrDomain& wires) override { wires.Append(body_->GetDomain(1)); }

private:
  VyrListPtrVyrCell cells_;
};
}  // namespace

using RibbonResults = CellsTest;

TEST_F(RibbonResults, AreBuiltFromASkin) {
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
  VyrPlane* const plane = factory_->CreatePlane({0, 0, 0}, {1, 0, 0}, {0, 1, 0});
  plane->SetLimits({{0, 0, plane}, {10, 10, plane}});
  struct {
    const char* name;
    VyrBody* skin;
    // The cells are counted in the first domain alone: two separate faces give 2 domains and 1
    // cell.
    int domains, dimension, cells;  // of the result
    std::function<void(OpenRibbon&, VyrShell*)> build;
  } const cases[] = {
      {"connected domains", MakeFreeShells(MakeBox(*factory_, VyrMathO, 10, 10, 10)), 2, 2, 1,
       [](OpenRibbon& ribbon, VyrShell* skin) {
         // Runs downwards because RemoveCell closes the gap in the list; going upwards would skip
         // the face that moves into it.
         for (int i = skin->GetNbCells(); i > 0; --i) {
           VyrCell* const face = skin->GetCell(i);
           VyrMathBox box;
           face->GetBoundingBox(box);
           // The four walls have their centre at z = 5 and go. Floor and roof, at 0 and 10, are 5
           // away and stay. They do not touch, hence the two domains.
           if (std::abs(box.GetCenter().GetZ() - 5) > 1) continue;
           skin->RemoveCell(i);
           face->GetFactory()->Remove(face);
         }
         VyrListPtrVyrDomain created;
         ribbon.BuildDomains(skin, true, &created);
         EXPECT_EQ(created.Size(), 2);
       }},
      {"wires", MakeSurfaceBody(*factory_, plane, 1, 1), 1, 1, 4,
       [](OpenRibbon& ribbon, VyrShell* skin) {
         VyrListPtrVyrDomain wires;
         // The plane is a single square face here, so its border is one closed wire of 4 edges.
         ribbon.CreateWiresFromSkin(skin, wires);
         EXPECT_EQ(wires.Size(), 1);
         EXPECT_TRUE(wires[1]->IsClosed());
       }},
      {"the skin itself, merged", MakeSurfaceBody(*factory_, plane, 2, 1), 1, 2, 1,
       [](OpenRibbon& ribbon, VyrShell* skin) { ribbon.IsolateSkin(skin, skin); }},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VyrBody* const body = Keep(c.skin);
    OpenRibbon ribbon(level_, journal.get(), body);
    c.build(ribbon, ShellOf(body));
    // The counts below describe the body after this step. In the case of the wires the dimension
    // must be 1, so the face they came from has to be gone by then.
    ribbon.CleanUp(true);
    EXPECT_EQ(body->GetNbDomains(), c.domains);
    EXPECT_EQ(body->GetDimension(), c.dimension);
    EXPECT_EQ(body->GetDomain(1)->GetNbCells(), c.cells);
  }
}

TEST_F(RibbonResults, AreShownWhereOneWasExpected) {
  GivenCells first(Keep(MakePolyline(*factory_, {{0, 0, 0}, {1, 0, 0}})), {}),
      second(Keep(MakePolyline(*factory_, {{0, 5, 0}, {1, 5, 0}})), {});
  OpenRibbon ribbon(level_, nullptr, Keep(factory_->CreateBody()));
  // With no ribbon appended there must still be an error to ask for its id.
  EXPECT_STREQ(ribbon.CreateMultiRibbonError()->GetMsgId(), "TopOpInMultiRibbonDefinition_ERR_6102");
  ribbon.Append(&first);
  ribbon.Append(&second);
  const std::unique_ptr<VyrError> error = ribbon.CreateMultiRibbonError();
  VyrListPtr<VyrKroDiagnosis> diagnoses;
  error->GetDiagnosisList(diagnoses, 1);
  ASSERT_EQ(diagnoses.Size(), 1);
  VyrListPtrVyrBody located, others;
  diagnoses[1]->GetLocation(located, others);
  ASSERT_EQ(located.Size(), 1);
  // Both wires are shown in one body. They lie 5 apart, so they remain two domains, one from each
  // appended operator.
  EXPECT_EQ(Keep(located[1])->GetNbDomains(), 2);
}

TEST_F(RibbonResults, WarnOfGaps) {
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0})),
                           Keep(MakeSheet(*factory_, {0, 10, 0.2}, {10, 0, 0}, {0, 10, 0}))};
  // The second sheet begins where the first ends, at y = 10, but 0.2 higher. The tolerance of 0.3
  // bridges that, so the joined skin has a gap worth a warning.
  VyrBody* const skin = Keep(JoinSheets(sheets, 0.3));
  for (const int mode : {0, 701}) {
    OpenRibbon ribbon(level_, nullptr, skin);
    ribbon.AddDomainsToKeep();
    ribbon.SetWarningMode(mode);
    ribbon.WarningMaxGapOnListOfDomain({ShellOf(skin)});
    // The pointer takes ownership of the warning and is null in mode 0, where the gap must pass in
    // silence.
    const std::unique_ptr<VyrError> warning(ribbon.GetWarning());
    ASSERT_EQ(warning != nullptr, mode == 701);
    if (!warning) continue;
    VyrListPtr<VyrKroDiagnosis> diagnoses;
    warning->GetDiagnosisList(diagnoses, 1);
    EXPECT_STREQ(diagnoses[1]->GetMsgId(), "TopOpInMaxGapDetection_ERR_5012");
    VyrListPtrVyrBody located, others;
    diagnoses[1]->GetLocation(located, others);
    for (VyrBody* const place : located) Keep(place);
  }
}

// A half cylinder whose flat side meets the round one on its seam, and one where it does not. The edge on the seam gets
// a curve on both sides of it.
TEST_F(RibbonResults, CloseOnASeam) {
  const VyrMathAxis axis;
  for (const double start : {0.0, 1.0}) {
    SCOPED_TRACE(start);
    PatchBody parts(*factory_);
    VyrSurface* const round = factory_->CreateCylinder(axis, 5, 0, Vyr2PI, 0, 10);
    // Converts angles to parameters of the surface: a whole period stands for 2 pi. The round face
    // covers half a turn from the start angle.
    const double turn = round->GetPeriod(1) / Vyr2PI, from = start * turn, to = (start + VyrPI) * turn;
    parts.AddFace(round,
                  {parts.MakePolygon(round, {{from, 0, round}, {to, 0, round}, {to, 10, round}, {from, 10, round}})});
    // The flat side runs through the axis, from the point opposite the start angle to the one at
    // it. For 0 these are (-5, 0, 0) and (5, 0, 0), which makes it 10 wide.
    const VyrMathPoint near(5 * std::cos(start), 5 * std::sin(start), 0), far = VyrMathO - (near - VyrMathO);
    VyrPlane* const flat = factory_->CreatePlane(far, near, far + VyrMathVector(0, 0, 1));
    parts.AddFace(flat, {parts.MakePolygon(flat, {{0, 0, flat}, {10, 0, flat}, {10, 10, flat}, {0, 10, flat}})});
    VyrBody* const body = Keep(parts.MakeShell());
    // The input is frozen, so the changed edge has to appear in the working body.
    body->Freeze();
    VyrBody* const working = Keep(factory_->CreateBody());
    GivenCells init(body, {CellsOf<VyrFace>(body)[2]});
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    OpenRibbon ribbon(level_, journal.get(), working);
    ribbon.Append(&init);
    VyrShell* shell = nullptr;
    // Asks for a curve on the round surface, then for a further one after it. An edge on the seam
    // needs two, one for each end of the period.
    const auto count = [&](VyrBody* of) {
      const VyrEdgeCurve* const curve = CellAt<VyrEdge>(of, near + VyrMathVector(0, 0, 5))->GetCurve();
      VyrPCurve* const first = curve->GetPCurve(round);
      return curve->GetPCurve(round, first) ? 2 : 1;
    };
    EXPECT_EQ(ribbon.CheckAndManageClosureOnFrontier(ShellOf(body), body, working, nullptr, shell),
              start == 0 ? VyrRibTopOp::ReplaceEdgCrvDone : VyrRibTopOp::ReplaceEdgCrvUseless);
    EXPECT_EQ(ribbon.IsLyingOnCompl2Surface(round), start == 0);
    // The input keeps its single curve even when the seam was closed in the copy.
    EXPECT_EQ(count(body), 1);
    if (start != 0) continue;
    EXPECT_EQ(shell, ShellOf(working));
    EXPECT_EQ(count(working), 2);
    EXPECT_EQ(FindFaults(working), "");
    EXPECT_NEAR(MeasureArea(working), MeasureArea(body), 1e-6);
    VyrListPtrVyrGeometry lasts;
    // The journal must lead from the old edge to its replacement, or later steps could not follow
    // it. Both are found by their middle, at half the height of 10.
    journal->FindLasts(CellAt<VyrEdge>(body, near + VyrMathVector(0, 0, 5)), lasts);
    EXPECT_EQ(lasts, VyrListPtrVyrGeometry{CellAt<VyrEdge>(working, near + VyrMathVector(0, 0, 5))});
  }
}
