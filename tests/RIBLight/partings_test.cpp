// Partings on real bodies: what they cut, their pieces with sides, and where edges and nuplets stand against them.
#include "BodyMeasures.h"
#include "Cutting.h"
#include "PatchBody.h"
#include "SmallRib.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrHybTrim.h"
#include "VyrKroJournalInfo.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrKroVersionLevels.h"
#include "VyrLimitingInfoForEdge.h"
#include "VyrMathConstants.h"
#include "VyrMathDirection.h"
#include "VyrNurbsCurve.h"
#include "VyrParting.h"
#include "VyrPlane.h"
#include "VyrTopPropagationEdge.h"

namespace {
// The body that partings cut is a box from the origin, 10 wide, unless another one is given. They work in a body of
// their own, so that all inputs stay as they are.
class Partings : public SectionRibTest {
protected:
  // A parallelogram that starts at the corner and is spanned by u and v. Side 1 of it is where u ^
  // v points, as long as the orientation is 1; -1 swaps the sides, and 0 leaves the orientation to
  // be found from the initial shell.
  struct Sheet {
    VyrMathPoint corner;
    VyrMathVector u, v;
    short orientation = 1;
    int crossMode = 0;
    bool until = false;
    int creationFlag = 0, journalInfo = 0;
  };

  // The users go before what they use: the rib has a raw pointer to the macro tool, and the macro
  // tool has one to the parting. The inputs are examined last, when nothing works with them any
  // more.
  ~Partings() override {
    rib_.reset(), macroTool_.reset(), parting_.reset();
    for (VyrBody* const input : inputs_) EXPECT_EQ(FindFaults(input), "");
  }

  // The partings are numbered from 1 in the order of the sheets. At least one sheet is needed,
  // because the initial shell is handed to the parting object that the first sheet creates.
  void Make(const std::vector<Sheet>& sheets) {
    Clear();
    for (const Sheet& sheet : sheets) AddParting(MakeSheet(*factory_, sheet.corner, sheet.u, sheet.v), sheet);
    SetInitial(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  }
  // The given body becomes parting 1, and the further sheets follow from 2 on. The orientation
  // applies to the given body alone; each sheet brings its own.
  void Make(VyrBody* initial, VyrBody* parting, short orientation = 1, const std::vector<Sheet>& further = {}) {
    Clear();
    Sheet as;
    as.orientation = orientation;
    AddParting(parting, as);
    for (const Sheet& sheet : further) AddParting(MakeSheet(*factory_, sheet.corner, sheet.u, sheet.v), sheet);
    SetInitial(initial);
  }
  // Returns how many partings cut the initial shell. Two sheets in one parting count once, and so
  // does a cut with branches. Without any cut the disconnecting steps are left out, and the
  // partings stay whole.
  int Cut() {
    const int count = parting_->IntersectWithInitialShell(true);
    if (!count) return 0;
    parting_->DisconnectParting();
    parting_->DisconnectInitialEdges();
    return count;
  }
  // Of the initial shell, from the face nearest to the place on.
  void StartSection(const VyrMathPlane& plane, const VyrMathPoint& place) {
    SetSection(plane);
    StartAt(place);
  }
  // Needs a preceding Make, since the support is the initial shell as the parting holds it in the
  // working body, not the input. The rib comes last because it is given the new macro tool.
  void SetSection(const VyrMathPlane& plane) {
    macroTool_ = std::make_unique<SectionMacroTool>(level_, Keep(factory_->CreatePlane(plane)));
    VyrListPtrVyrBody bodies{body_};
    VyrListPtrVyrDomain domains{parting_->GetInitialShell()};
    macroTool_->Set(body_, 1, &bodies, &domains, nullptr, nullptr, nullptr);
    macroTool_->SetPartingElement(parting_.get(), 0, 0);
    macroTool_->SetSuppPropagType(1, 1);
    rib_ = std::make_unique<VyrTopRib>();
    rib_->SetMacroTool(macroTool_.get());
  }
  // The type is a mask of sides, so that pieces on the initial shell have to be asked for with kOn
  // and a side together. Without a matching piece the area is 0.
  double GetArea(int type, int parting = 1) const {
    VyrListPtrVyrFace faces;
    parting_->GetPartingFaces(type, parting, faces);
    double area = 0;
    for (const VyrFace* const face : faces) area += MeasureArea(face);
    return area;
  }
  // Adds up the cutting edges of the whole working body. An edge at which pieces of the parting
  // and of the shell meet counts once: a level cut round the box gives 4 * 10 = 40.
  double GetCutLength() const {
    double length = 0;
    for (VyrEdge* const edge : CellsOf<VyrEdge>(body_)) {
      if (parting_->IsCuttingEdge(edge)) length += edge->GetLength();
    }
    return length;
  }

  // Declared before the parting, which gets a raw pointer to it, so that the journal is destroyed
  // after the parting.
  VyrRef<VyrKroJournalList> journal_;
  std::unique_ptr<VyrParting> parting_;

private:
  // Lets a test go through several cases. What belongs to the previous case is released first, as
  // it refers to the body and the journal that are replaced here.
  void Clear() {
    rib_.reset(), macroTool_.reset(), parting_.reset();
    body_ = Keep(factory_->CreateBody());
    journal_ = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
  }
  void AddParting(VyrBody* body, const Sheet& as) {
    VyrListPtrVyrFace faces = CellsOf<VyrFace>(AddInput(body));
    // Only the first body creates the object, together with the journal and the software
    // configuration; later ones are added to it and take the next numbers.
    if (parting_) {
      return parting_->Add(body, faces, as.orientation, 2, as.until, as.crossMode, nullptr, false, as.creationFlag,
                           as.journalInfo);
    }
    parting_ = std::make_unique<VyrParting>(body_, body, faces, as.orientation, journal_.get(), 2, as.until,
                                            as.crossMode, nullptr, false, as.creationFlag, as.journalInfo);
    parting_->SetSoftwareConfiguration(level_);
  }
  void SetInitial(VyrBody* body) {
    AddInput(body);
    parting_->SetInitialData(body, ShellOf(body), true);
  }
  // Inputs are frozen before they are used, and remembered so that the destructor can look for
  // faults in them.
  VyrBody* AddInput(VyrBody* body) {
    body->Freeze();
    inputs_.push_back(Keep(body));
    return body;
  }
  std::vector<VyrBody*> inputs_;
};

// For faces, kOn comes together with a side, which tells to which side the piece on the initial
// shell belongs. Edges and nuplets that lie on a parting can have kOn alone.
constexpr int kSide1 = VyrParting::kSide1, kSide2 = VyrParting::kSide2, kOn = VyrParting::kOn;
// Twice as long as the box is wide: a sheet that begins at -5 ends at 15 and stands out by 5 at
// both ends.
const VyrMathVector kAlongX(20, 0, 0), kAlongY(0, 20, 0), kAlongZ(0, 0, 20);
}  // namespace

// The seam of a face stands twice in its border.
TEST_F(Partings, PlaceTheRimsOfAFaceWithASeam) {
  VyrBody* const tube =
      MakeSurfaceBody(*factory_, factory_->CreateCylinder(VyrMathAxis(), 5, 0, 2 * VyrPI, 0, 10), 1, 1);
  // The tube reaches from 0 to 10 and is cut at 4, which leaves 4 of the seam below and 6 above.
  Make(tube, MakeSheet(*factory_, {-20, -20, 4}, {40, 0, 0}, {0, 40, 0}));
  ASSERT_GT(Cut(), 0);
  unsigned char noCut = 0, isConfused = 0;
  VyrListPtrVyrEdge edges;
  VyrRawCollint types;
  parting_->GetEdgesPositionVsParting(CellAt<VyrFace>(body_, {0, 0, 5}), noCut, isConfused, edges, types, nullptr,
                                      nullptr);
  EXPECT_FALSE(noCut);
  // The two rims, and both parts of the seam twice each: 2 + 2 * 2 = 6. The cut itself is not
  // among them.
  ASSERT_EQ(edges.Size(), 6);
  for (int i = 1; i <= 6; ++i) EXPECT_EQ(types[i], edges[i]->GetRepresentativePoint().GetZ() > 4 ? kSide1 : kSide2);
}

// A box stands under a cone and carries a part of its base, up to the border.
TEST_F(Partings, PlaceARoundBorderAlongWhichTheyEnd) {
  // The box ends at x = y = -2.5 and z = 0, so its top lies in the plane of the base. That corner
  // is about 3.5 from the axis and thus inside the radius of 5, while the opposite corner is far
  // outside.
  Make(MakeCone(*factory_, VyrMathAxis(), 5, 10), MakeBox(*factory_, {-7.5, -7.5, -5}, 5, 5, 5));
  ASSERT_EQ(Cut(), 1);
  for (VyrFace* const face : CellsOf<VyrFace>(parting_->GetInitialShell())) {
    unsigned char noCut = 0, isConfused = 0;
    VyrListPtrVyrEdge edges;
    VyrRawCollint types;
    parting_->GetEdgesPositionVsParting(face, noCut, isConfused, edges, types, nullptr, nullptr);
    // A face that is not cut has no positions to compare, so it is passed over.
    for (int i = 1; !noCut && i <= edges.Size(); ++i) {
      const VyrMathPoint middle = edges[i]->GetRepresentativePoint();
      // On the round border just the arc between the two sides of the box lies on the parting. Its
      // middle has both coordinates below -2.5; the rest is outside the solid.
      EXPECT_EQ(types[i], middle.GetX() < -2.5 && middle.GetY() < -2.5 ? kOn : kSide2);
    }
  }
}

TEST_F(Partings, FallApartWhereTheyMeetTheInitialShell) {
  // The first three areas of a case add up to the whole sheet wherever it cuts: 400 for a level
  // one, 400 * sqrt(2) for the one along the diagonal. A sheet that ends at x = 5 inside the box
  // is cut along 5 + 10 + 5 = 20, because its own border there is no cut.
  const struct {
    const char* name;
    Sheet sheet;
    int cuts;
    double inside, outside, on, cutLength;
  } cases[] = {
      {"larger than the box", {{-5, -5, 4}, kAlongX, kAlongY}, 1, 100, 300, 0, 40},
      {"ends in the box", {{5, -5, 4}, kAlongX, kAlongY}, 1, 50, 350, 0, 20},
      {"through two edges of the box",
       {{-5, -5, -5}, kAlongX + kAlongY, kAlongZ},
       1,
       100 * std::sqrt(2),
       300 * std::sqrt(2),
       0,
       20 + 20 * std::sqrt(2)},
      {"on a face of the box", {{-5, -5, 10}, kAlongX, kAlongY}, 1, 0, 300, 100, 40},
      {"beside the box", {{20, 0, 4}, kAlongX, kAlongY}, 0, 0, 0, 0, 0},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    Make({it.sheet});
    EXPECT_EQ(Cut(), it.cuts);
    EXPECT_NEAR(GetArea(kSide1), it.inside, 1e-6);
    EXPECT_NEAR(GetArea(kSide2), it.outside, 1e-6);
    // Both sides are added, since this test asks only how much lies on the shell and not to which
    // side it is reckoned.
    EXPECT_NEAR(GetArea(kOn | kSide1) + GetArea(kOn | kSide2), it.on, 1e-6);
    EXPECT_NEAR(GetCutLength(), it.cutLength, 1e-6);
    // Cutting divides the faces of the box but must neither lose nor double any area: 6 * 100.
    EXPECT_NEAR(MeasureArea(parting_->GetInitialShell()), 600, 1e-6);
    VyrListPtrVyrFace pieces, given;
    VyrRawCollint orientations;
    parting_->GetInitialPartingFaces(1, given, orientations);
    if (it.cuts) parting_->GetPartingFaces(7, pieces);
    // However small a piece is, the journal must lead back from it to the one face with which the
    // sheet began. Without a cut the list is empty, and nothing is compared.
    for (VyrFace* const piece : pieces) {
      VyrListPtrVyrGeometry origins;
      journal_->FindFirsts(piece, origins);
      EXPECT_EQ(origins, VyrListPtrVyrGeometry{given[1]});
    }
  }
}

// Of two sheets only one cuts the box.
TEST_F(Partings, PlaceSheetsThatCutNothing) {
  // The older level comes second, because it is set on the shared level and not put back. The
  // results must be the same for both.
  for (const bool isOlder : {false, true}) {
    if (isOlder) level_->SetLevel(VyrKroVersionLevel_RelimParting_R25SP3 - 1);
    for (const bool isInside : {true, false}) {
      VyrBody* const sheets = MakeSheet(*factory_, {-5, -5, 4}, kAlongX, kAlongY);
      // A small sheet of 2 * 2 = 4, either within the box or beside it. It meets no face of the
      // box, so its side has to be found without any cut to start from.
      VyrBody* const apart = Keep(MakeSheet(*factory_, {isInside ? 3. : 20., 3, 6}, {2, 0, 0}, {0, 2, 0}));
      // The face is shared with the body that made it, which is therefore kept as well.
      ShellOf(sheets)->AddCell(CellsOf<VyrFace>(apart)[1]);
      Make(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10), sheets);
      EXPECT_EQ(Cut(), 1);
      // Its 4 go to the side where it lies: 100 + 4 inside, or 300 + 4 outside.
      EXPECT_NEAR(GetArea(kSide1), isInside ? 104 : 100, 1e-6);
      EXPECT_NEAR(GetArea(kSide2), isInside ? 300 : 304, 1e-6);
    }
  }
}

TEST_F(Partings, CutBodiesOfEveryShape) {
  VyrGeoFactory& factory = *factory_;
  const VyrMathAxis up, through({5, 5, -5}, {1, 0, 0}, {0, 1, 0});
  VyrBody* const pair = MakeBox(factory, {0, 0, 0}, 10, 10, 10);
  // Two boxes in one body, of which the first alone is given as the initial shell and meets the
  // sheet.
  pair->AddDomain(Keep(MakeBox(factory, {50, 0, 0}, 10, 10, 10))->GetDomain(1));
  // In the slot the bottom and two sides lie inside: 20 + 40 + 40 = 100. Its top of 20 lies on the
  // roof and is counted in neither column, so that 160 - 100 - 20 = 40 remain outside. The cuts
  // are 10 on each of two walls, two lines of 10 on the roof and two of 2 at its border, together
  // 44.
  const struct {
    const char* name;
    VyrBody *initial, *parting;
    double inside, outside, cutLength;
  } cases[] = {
      {"sphere", MakeSphere(factory, up, 5), MakeSheet(factory, {-10, -10, 1}, kAlongX, kAlongY), 24 * VyrPI,
       400 - 24 * VyrPI, 4 * std::sqrt(6) * VyrPI},
      {"cylinder along its axis", MakeCylinder(factory, up, 5, 10), MakeSheet(factory, {0, -10, -5}, kAlongY, kAlongZ),
       100, 300, 40},
      {"box by a solid", MakeBox(factory, {0, 0, 0}, 10, 10, 10), MakeCylinder(factory, through, 3, 20), 60 * VyrPI,
       78 * VyrPI, 12 * VyrPI},
      {"box by a slot, whose cuts branch", MakeBox(factory, {0, 0, 0}, 10, 10, 10),
       MakeBox(factory, {-1, 4, 6}, 12, 2, 4), 100, 40, 44},
      {"open shell", MakeBend(factory), MakeSheet(factory, {5, 0, -5}, {0, 8, 0}, {0, 0, 10}), 40, 40, 8},
      {"tiny", MakeBox(factory, {0, 0, 0}, 0.1, 0.1, 0.1), MakeSheet(factory, {-1, -1, 0.04}, {2, 0, 0}, {0, 2, 0}),
       0.01, 3.99, 0.4},
      {"one of two solids", pair, MakeSheet(factory, {-5, -5, 4}, kAlongX, kAlongY), 100, 300, 40},
      {"huge", MakeBox(factory, {0, 0, 0}, 5e4, 5e4, 5e4), MakeSheet(factory, {-5, -5, 2e4}, {6e4, 0, 0}, {0, 6e4, 0}),
       25e8, 11e8, 2e5},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    Make(it.initial, it.parting);
    // Measured on the input, as the shell inside the parting is already being divided when it is
    // compared.
    const double area = MeasureArea(ShellOf(it.initial));
    EXPECT_EQ(Cut(), 1);
    // The tolerance is relative, since the boxes range from 0.1 to 50000 in width.
    EXPECT_NEAR(GetArea(kSide1), it.inside, 1e-6 * it.inside);
    EXPECT_NEAR(GetArea(kSide2), it.outside, 1e-6 * it.outside);
    EXPECT_NEAR(GetCutLength(), it.cutLength, 1e-6 * it.cutLength);
    EXPECT_NEAR(MeasureArea(parting_->GetInitialShell()), area, 1e-6 * area);
    // With the parting go its pieces and the initial shell it has worked on, so that the working
    // body is left empty.
    parting_.reset();
    EXPECT_EQ(body_->GetNbDomains(), 0);
  }
}

TEST_F(Partings, MayMeetAndCrossEachOther) {
  // The partings are cut by the box and not by each other: the crossing sheet keeps its full 10 *
  // 10 inside. The touching one begins at z = 4, where the first sheet lies, and has 10 * 6 = 60.
  const struct {
    const char* name;
    Sheet second;
    bool collide;
    double inside;
  } cases[] = {
      {"apart", {{-5, -5, 7}, kAlongX, kAlongY}, false, 100},
      {"crossing in the box", {{5, -5, -5}, kAlongY, kAlongZ}, true, 100},
      {"touching", {{5, -5, 4}, kAlongY, kAlongZ}, true, 60},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    Make({{{-5, -5, 4}, kAlongX, kAlongY}, it.second});
    // Asked before the cut, when the sheets are still whole.
    parting_->CheckPartingsCollision();
    EXPECT_EQ(parting_->CollisionHasBeenDetected(), it.collide);
    EXPECT_EQ(Cut(), 2);
    EXPECT_NEAR(GetArea(kSide1, 1), 100, 1e-6);
    EXPECT_NEAR(GetArea(kSide1, 2), it.inside, 1e-6);
    VyrListPtrVyrShell pieces;
    int mask = kSide1;
    parting_->GetAllPartingShells(pieces, &mask);
    ASSERT_EQ(pieces.Size(), 2);
    VyrListPtrVyrShell own{pieces[1]};
    // Asked again after the cut, now for the inner pieces alone. The answer must not change, as
    // these sheets meet inside the box if they meet at all.
    EXPECT_EQ(parting_->CheckPartingsCollision(pieces[1], pieces, own), it.collide);
  }
}

// Each with its own number, whatever the others have.
TEST_F(Partings, ReportTheirFacesAsTheirMakerWishes) {
  // The first sheet has creation flag 0 and number 7, the second one flag 1 and number 9. Only the
  // second number may reach the journal.
  Make({{{-5, -5, 4}, kAlongX, kAlongY, 1, 0, false, 0, 7}, {{-5, -5, 6}, kAlongX, kAlongY, 1, 0, false, 1, 9}});
  Cut();
  std::set<int> numbers;
  for (VyrKroJournal* entry = journal_->Next(nullptr); entry; entry = journal_->Next(entry)) {
    // Not every entry has an item, nor every item an info, so both are tested before the number is
    // read.
    const VyrKroJournalInfo* const info = entry->GetItem() ? entry->GetItem()->GetAssociatedInfo() : nullptr;
    if (info) numbers.insert(info->GetNumber());
  }
  EXPECT_EQ(numbers, std::set<int>{9});
}

TEST_F(Partings, WithoutCutStayOnlyWhenRibsRunUntilThem) {
  for (const bool until : {false, true}) {
    Make({{{-5, -5, 4}, kAlongX, kAlongY}, {{20, 0, 4}, kAlongX, kAlongY, 1, 0, until}});
    const int domains = body_->GetNbDomains();
    // The intersection is called alone, without the disconnecting steps of Cut. That way the
    // number of domains can change only by the sheet beside the box, which is dropped unless ribs
    // run until it.
    EXPECT_EQ(parting_->IntersectWithInitialShell(true), 1);
    EXPECT_EQ(body_->GetNbDomains(), until ? domains : domains - 1);
  }
}

// It is that of the shell on which the parting lies, and must be known for pieces inside.
TEST_F(Partings, FindTheirOrientation) {
  for (const bool isTurned : {false, true}) {
    // Swapping u and v turns the normal of the sheet from up to down while its place stays the
    // same.
    const VyrMathVector &u = isTurned ? kAlongY : kAlongX, &v = isTurned ? kAlongX : kAlongY;
    // Orientation 0 asks the parting to find it. The sheet lies on the roof, from whose face it
    // can be taken.
    Make({{{-5, -5, 10}, u, v, 0}});
    Cut();
    EXPECT_EQ(parting_->GetOrientation(1), isTurned ? 1 : -1);
    EXPECT_NEAR(GetArea(kOn | kSide1), 100, 1e-6);
    // With the opposite orientation the same piece on the roof changes to side 2, without a new
    // cut.
    parting_->SetOrientation(1, -parting_->GetOrientation(1));
    EXPECT_NEAR(GetArea(kOn | kSide2), 100, 1e-6);
  }
  // This sheet passes through the inside and lies on no face of the box, so there is nothing from
  // which the orientation could be taken.
  Make({{{-5, -5, 4}, kAlongX, kAlongY, 0}});
  EXPECT_THROW(Cut(), VyrTopOpInError);
}

// A shell that goes on from a face of the initial shell, in one body with it.
TEST_F(Partings, OnTheBoundaryShareFacesWithTheInitialShell) {
  // Make is not used here, as it would bring the inputs into a working body of their own, and the
  // shared face is the point of this test.
  VyrBody* const body = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10)));
  VyrShell* const initial = ShellOf(body);
  VyrFace* const roof = CellAt<VyrFace>(body, {5, 5, 10});
  VyrFace* const beyond = CellsOf<VyrFace>(Keep(MakeSheet(*factory_, {10, 0, 10}, kAlongX, {0, 10, 0})))[1];
  VyrShell* const shell = body->CreateShell();
  body->AddDomain(shell);
  // The roof itself goes into the second shell, not a copy of it. Both shells then have that face
  // in common.
  shell->AddCell(roof);
  shell->AddCell(beyond);
  VyrListPtrVyrFace faces{beyond, roof};
  parting_ = std::make_unique<VyrParting>(body, body, faces, 1, nullptr, 2, false, 2, nullptr, false, 0, 0);
  parting_->SetSoftwareConfiguration(level_);
  // The last argument is false, other than in SetInitial: the initial shell stands in this very
  // body already.
  parting_->SetInitialData(body, initial, false);
  EXPECT_EQ(Cut(), 1);
  EXPECT_NEAR(GetArea(kOn | kSide1), 100, 1e-6);
  // The sheet beyond the box is 20 * 10 and stays whole, since it meets the box only along the
  // edge at x = 10.
  EXPECT_NEAR(GetArea(kSide2), 200, 1e-6);
  // The roof is its own counterpart on the parting, because the face is shared.
  EXPECT_EQ(parting_->GetConfusedPartingFace(roof), roof);
  parting_.reset();
  // The shells of the parting are gone, while the initial shell, which the body had before,
  // remains.
  EXPECT_EQ(body->GetNbDomains(), 1);
  EXPECT_EQ(FindFaults(body), "");
}

TEST_F(Partings, PlaceTheEdgesOfTheInitialShell) {
  // A level cut divides the four upright edges into 8. The diagonal one passes four corners: from
  // each, two level edges leave, and the two upright edges run along it, 8 + 2 = 10. On the roof
  // four edges go down and four run along the cut.
  const struct {
    const char* name;
    Sheet sheet;
    int edges, on;  // of all edges that leave the cut, and of those that run along it
  } cases[] = {
      {"between the edges", {{-5, -5, 4}, kAlongX, kAlongY}, 8, 0},
      {"through two edges", {{-5, -5, -5}, kAlongX + kAlongY, kAlongZ}, 10, 2},
      {"on a face", {{-5, -5, 10}, kAlongX, kAlongY}, 8, 4},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    Make({it.sheet});
    Cut();
    VyrListPtrVyrEdge edges;
    VyrRawCollint types;
    parting_->GetAllCutEdgesOfInitialBody(edges, &types, nullptr);
    EXPECT_EQ(edges.Size(), it.edges);
    const VyrMathVector normal = it.sheet.u ^ it.sheet.v;
    int on = 0;
    for (int i = 1; i <= edges.Size(); ++i) {
      // The normal is not of unit length, so this is a multiple of the distance; its sign tells
      // the side. For the diagonal sheet it is (400, -400, 0), and the edge with its middle at (5,
      // 0, 0) gives 2000, which means side 1.
      const double height = (edges[i]->GetRepresentativePoint() - it.sheet.corner) * normal;
      int type = 0;
      EXPECT_GT(parting_->IsLyingOnParting(edges[i], nullptr, nullptr, type, nullptr, nullptr, nullptr), 0);
      if (std::abs(height) < 1e-6) {
        ++on;
        // The list may combine kOn with a side, while the single question below has to answer with
        // kOn alone.
        EXPECT_TRUE(types[i] & kOn);
        EXPECT_EQ(type, kOn);
      } else {
        EXPECT_EQ(types[i], height > 0 ? kSide1 : kSide2);
        EXPECT_EQ(type, types[i]);
      }
    }
    EXPECT_EQ(on, it.on);
  }
}

// Edges inside a solid lie on side 1 of it, and on side 2 of the same solid turned inside out.
TEST_F(Partings, PlaceTheEdgesAgainstSolids) {
  const VyrMathAxis lying({5, 2.5, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), turned({2, -2, 3}, {-1, 2, 0});
  // The depth is positive inside the solid. The ball reaches three edges of the box, those that
  // meet at the origin, and divides each of them once: 3 * 2 = 6. With the other box the four
  // edges along y lie on its walls up to 7.5, and only the four parts beyond are counted.
  const struct {
    const char* name;
    std::function<VyrBody*()> make;
    std::function<double(const VyrMathPoint&)> depth;
    int edges;  // that leave it
  } cases[] = {
      {"ball whose cuts pass its seam", [&] { return MakeSphere(*factory_, turned, 5); },
       [](const VyrMathPoint& p) {
         return 5 - p.DistanceTo({2, -2, 3});
       },
       6},
      {"cylinder that touches a wall and stands on the plane of the floor",
       [&] { return MakeCylinder(*factory_, lying, 7.5, 15); },
       [](const VyrMathPoint& p) { return 7.5 - std::hypot(p.GetX() - 5, p.GetY() - 2.5); }, 12},
      {"box with three walls on those of the other",
       [&] {
         return MakeBox(*factory_, {0, -2.5, 0}, 10, 10, 10);
       },
       [](const VyrMathPoint& p) { return 7.5 - p.GetY(); }, 4},
  };
  for (const auto& it : cases) {
    for (const short orientation : {1, -1}) {
      SCOPED_TRACE(it.name);
      Make(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10), it.make(), orientation);
      ASSERT_EQ(Cut(), 1);
      VyrListPtrVyrEdge edges;
      VyrRawCollint types;
      parting_->GetAllCutEdgesOfInitialBody(edges, &types, nullptr);
      int count = 0;
      for (int i = 1; i <= edges.Size(); ++i) {
        const VyrMathPoint middle = edges[i]->GetRepresentativePoint();
        int type = 0;
        EXPECT_GT(parting_->IsLyingOnParting(edges[i], nullptr, nullptr, type, nullptr, nullptr, nullptr), 0);
        if (type == kOn) continue;
        ++count;
        // Inside with orientation 1 and outside with -1 are both side 1, hence the comparison of
        // two conditions.
        const int expected = (it.depth(middle) > 0) == (orientation == 1) ? kSide1 : kSide2;
        // The question about a single edge may leave the side open, but the list has to name it; a
        // kOn beside it is ignored.
        EXPECT_TRUE(type == expected || type == VyrParting::kUnknown) << i;
        EXPECT_EQ(types[i] & ~kOn, expected) << i;
      }
      EXPECT_EQ(count, it.edges);
    }
  }
}

// The roof is a wave whose middle lies flat on the parting.
TEST_F(Partings, PlaceEdgesThatTurnOnThem) {
  // The poles are evenly spaced in x, so x = -5 + 20 t, and the height is 10 + 64 (t - 0.5)^3. At
  // x = 5 the wave is level and yet passes through the height 10, where the sheet lies. At the
  // walls it is 9 for x = 0 and 11 for x = 10.
  VyrCurve* const wave = Keep(
      factory_->CreateNurbsCurve(3, {0, 1}, {4, 4}, {{-5, -5, 2}, {5 / 3.0, -5, 18}, {25 / 3.0, -5, 2}, {15, -5, 18}}));
  // Begins at y = -5 and is 20 long, so that it passes over the whole depth of the box.
  VyrSurface* const roof = factory_->CreateExtrusionSurface(wave, VyrMathDirection(0, 1, 0), 0, 20);
  VyrBody* const box = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 10, 10, 20)));
  // The box is made 20 high, well above the wave, which then becomes its roof by trimming.
  const std::unique_ptr<VyrHybTrim> trim(VyrCreateTopTrimShell(
      factory_, &data_, box, Keep(MakeSurfaceBody(*factory_, roof)), POSITIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
  trim->Run();
  Make(trim->GetResult(), MakeSheet(*factory_, {-5, -5, 10}, kAlongX, kAlongY));
  ASSERT_EQ(Cut(), 1);
  VyrListPtrVyrEdge edges;
  VyrRawCollint types;
  parting_->GetAllCutEdgesOfInitialBody(edges, &types, nullptr);
  // The two upright edges at x = 10 are cut at height 10, and the two curved edges of the roof at
  // x = 5: 4 * 2 = 8. The uprights at x = 0 end at 9 and stay below the sheet.
  EXPECT_EQ(edges.Size(), 8);
  for (int i = 1; i <= edges.Size(); ++i) {
    EXPECT_EQ(types[i], edges[i]->GetRepresentativePoint().GetZ() > 10 ? kSide1 : kSide2) << i;
  }
}

// A cut that runs along an edge of the box concerns the faces on both sides of it.
TEST_F(Partings, KnowTheFacesAtTheirCuts) {
  // Gives both kinds of cuts: diagonals across roof and floor, each within one face, and two cuts
  // along upright edges of the box.
  Make({{{-5, -5, -5}, kAlongX + kAlongY, kAlongZ}});
  Cut();
  for (VyrEdge* const edge : CellsOf<VyrEdge>(body_)) {
    VyrCell* support = nullptr;
    if (!parting_->IsCuttingEdge(edge, &support)) continue;
    VyrListPtrVyrEdge edges;
    VyrListPtrVyrFace faces;
    parting_->GetSupportCandidatesOfInitialShell(edge, edges, faces);
    // The support is the cell of the box that carries the cut. Dimension 1 means an edge with a
    // face on either side, otherwise it is the one face through which the cut runs.
    EXPECT_EQ(faces.Size(), support->GetDimension() == 1 ? 2 : 1);
    int parting = 0;
    if (support->GetDimension() == 1) {
      // For a cut along an edge the request for a single shell is refused with an error.
      EXPECT_THROW(parting_->GetPartingShell(edge, parting), QuillonInternalError);
    } else {
      EXPECT_TRUE(edge->IsIn(parting_->GetPartingShell(edge, parting)));
    }
  }
}

// One sheet lies on the roof and goes on beyond it, the other one cuts the box. Two that stand beside it stay whole.
TEST_F(Partings, KnowTheirFacesAndShells) {
  for (const bool areBeside : {false, true}) {
    SCOPED_TRACE(areBeside);
    const Sheet beside{{20, 0, 4}, kAlongX, kAlongY, 1, 0, true};
    // Either two sheets at the same place beside the box, or one on the roof and one through the
    // box.
    Make(areBeside ? std::vector<Sheet>{beside, beside}
                   : std::vector<Sheet>{{{-5, -5, 10}, kAlongX, kAlongY}, {{-5, -5, 4}, kAlongX, kAlongY}});
    EXPECT_EQ(Cut(), areBeside ? 0 : 2);
    EXPECT_EQ(parting_->IsPartingUntil(2), areBeside);
    VyrListPtrVyrFace faces;
    parting_->GetPartingFaces(kSide1 | kSide2 | kOn, faces);
    // Each sheet that meets the box falls into two pieces, 2 * 2 = 4, while those beside it remain
    // one face each.
    EXPECT_EQ(faces.Size(), areBeside ? 2 : 4);
    for (VyrFace* const face : faces) {
      int parting = 0;
      VyrShell* const shell = parting_->GetPartingShell(face, parting);
      ASSERT_TRUE(shell && shell->GetPosition(face));
      EXPECT_EQ(parting_->GetBodyOfPartingShell(face), body_);
      const int type = parting_->GetPartingFaceType(face);
      // A shell is classified by side alone; that it lies on the initial shell is known of its
      // faces.
      EXPECT_EQ(parting_->GetPartingShellType(shell), type & ~kOn);
      if (areBeside) {
        EXPECT_EQ(parting_->GetNumParting(shell), parting);
      }
      VyrFace* const under = parting_->GetSupportFaceOnInitialShell(face);
      EXPECT_EQ(under != nullptr, (type & kOn) != 0);
      // The way back from the box leads to the same piece. Where nothing lies under the piece, a
      // null is passed on and null must come back.
      EXPECT_EQ(parting_->GetConfusedPartingFace(under), under ? face : nullptr);
    }
  }
}

// What one deadlock has asked of its own parting says nothing about the others.
TEST_F(Partings, OfAnotherDeadlockCutNoEdges) {
  // Only the addresses of these two matter: they tell one deadlock from the other, and the test
  // never reads them as ribbons.
  int own = 0, other = 0;
  Make({{{-5, -5, 4}, kAlongX, kAlongY}, {{-5, -5, 7}, kAlongX, kAlongY}});
  Cut();
  VyrListPtrVyrFace given;
  VyrRawCollint orientations;
  parting_->GetInitialPartingFaces(2, given, orientations);
  // The body of the given face is what ties the info to parting 2.
  VyrLimitingInfoForEdge info(given[1]->GetBody(), {});
  info.SetSpecForDeadLock(reinterpret_cast<VyrDynEdgeFilletRibbon*>(&own));
  VyrRawCollPV infos{&info};
  parting_->AddLimitingInfoForEdge(infos);
  for (int* const spec : {&own, &other}) {
    VyrListPtrVyrEdge edges;
    VyrRawCollint types;
    parting_->GetAllCutEdgesOfInitialBody(edges, &types, spec);
    double length = 0;
    for (const VyrEdge* const edge : edges) length += edge->GetLength();
    // The deadlock that owns the info sees the four upright edges in full, 4 * 10 = 40. For the
    // other one the parts above z = 7 are missing: 4 * 7 = 28.
    EXPECT_NEAR(length, spec == &own ? 40 : 28, 1e-6) << "up to the second parting";
  }
}

TEST_F(Partings, LeadRibbonsOnAroundTheirCuts) {
  Make({{{-5, -5, 4}, kAlongX, kAlongY}});
  Cut();
  VyrFace* const wall = CellAt<VyrFace>(parting_->GetInitialShell(), {0, 5, 5});
  VyrFace* const front = CellAt<VyrFace>(parting_->GetInitialShell(), {5, 0, 5});
  // Here the cuts on two walls meet at the upright edge of the box, so this vertex belongs to both
  // walls.
  VyrVertex* const corner = CellAt<VyrVertex>(body_, {0, 0, 4});
  VyrListPtrVyrEdge cuts;
  parting_->GetCuttingEdges(wall, cuts);
  ASSERT_EQ(cuts.Size(), 1);
  for (const int type : {kSide1, kSide2}) {
    VyrEdge* next = nullptr;
    VyrFace *face = nullptr, *other = nullptr;
    ASSERT_TRUE(parting_->GetSurroundingCandidatesOfInitialShell(cuts[1], corner, type, next, face, other, 0, nullptr));
    // The edge that goes on from the corner depends on the wanted side: above the cut it runs from
    // 4 to 10 with its middle at 7, below from 0 to 4 with its middle at 2.
    EXPECT_EQ(next, CellAt<VyrEdge>(parting_->GetInitialShell(), {0, 0, type == kSide1 ? 7.0 : 2.0}));
    EXPECT_EQ(face, wall);
    EXPECT_EQ(other, front);
  }
  VyrListPtrVyrEdge edges;
  VyrListPtrVyrFace faces;
  parting_->GetSupportCandidatesOfInitialShell(corner, edges, faces);
  EXPECT_EQ(faces.Size(), 2);

  // From the piece outside one comes to the piece inside, when that is asked for.
  VyrListPtrVyrFace inside, outside;
  parting_->GetPartingFaces(kSide1, 1, inside);
  parting_->GetPartingFaces(kSide2, 1, outside);
  VyrShell* shell = nullptr;
  // Without the last argument the way leads only outwards; the same question from the outer piece
  // gives null.
  EXPECT_EQ(parting_->GetOutPartingFace(inside[1], cuts[1], &shell, false), outside[1]);
  EXPECT_EQ(parting_->GetPartingShellType(shell), kSide2);
  EXPECT_EQ(parting_->GetOutPartingFace(outside[1], cuts[1], nullptr, false), nullptr);
  EXPECT_EQ(parting_->GetOutPartingFace(outside[1], cuts[1], nullptr, true), inside[1]);
  SetSection({{0, 5, 0}, {0, 1, 0}});
  // The corner lies on the cut and touches the parting, whereas the upper end of the same upright
  // edge does not.
  EXPECT_TRUE(macroTool_->IsTouchingParting(corner, wall));
  EXPECT_FALSE(macroTool_->IsTouchingParting(CellAt<VyrVertex>(wall, {0, 0, 10}), wall));
  EXPECT_TRUE(macroTool_->IsEdgeCuttingOnInitialBody(cuts[1], outside[1]));
  // An edge of the outer border of the sheet belongs to the piece but is no cut.
  EXPECT_FALSE(macroTool_->IsEdgeCuttingOnInitialBody(CellAt<VyrEdge>(outside[1], {-5, 5, 4}), outside[1]));

  VyrEdge* const upright = CellAt<VyrEdge>(parting_->GetInitialShell(), {0, 0, 7});
  VyrListPtrVyrEdge here, beyond;
  for (VyrFace* const face : {wall, front}) {
    parting_->GetDataForExtrSupport(corner, upright, face, nullptr, here, beyond, nullptr, &faces);
    // The cut runs on the wall only. Seen from the wall it is therefore on the near side of the
    // upright edge, and seen from the front beyond it.
    EXPECT_EQ(here.Locate(cuts[1]), face == wall ? 1 : 0);
    EXPECT_EQ(beyond.Locate(cuts[1]), face == wall ? 0 : 1);
    EXPECT_EQ(faces, outside) << "the edge is convex";
  }
}

// Faces that another body uses too are copied before a change, and the parting goes on with the copies.
TEST_F(Partings, CopyFacesThatAreShared) {
  Make({{{-5, -5, 4}, kAlongX, kAlongY}});
  Cut();
  VyrListPtrVyrFace inside, copies;
  parting_->GetPartingFaces(kSide1, 1, inside);
  VyrBody* const other = Keep(factory_->CreateBody());
  VyrShell* const shell = other->CreateShell();
  // From here on the inner piece has two users, the parting and this other body.
  shell->AddCell(inside[1]);
  other->AddDomain(shell);
  parting_->SmartDuplicatePartingFaces(nullptr, nullptr, nullptr);
  parting_->GetPartingFaces(kSide1, 1, copies);
  ASSERT_EQ(copies.Size(), 1);
  EXPECT_NE(copies[1], inside[1]);
  EXPECT_NEAR(MeasureArea(copies[1]), 100, 1e-6);
  int parting = 0;
  // The copy has to take the old face's place in the shell, not just exist beside it.
  EXPECT_EQ(parting_->GetPartingShell(copies[1], parting)->GetPosition(copies[1]), 1);
  VyrListPtrVyrGeometry lasts;
  // The journal must lead on from the old face to its copy, so that whoever knows the old one can
  // find the new one.
  journal_->FindLasts(inside[1], lasts, 4);
  EXPECT_EQ(lasts, VyrListPtrVyrGeometry{copies[1]});
  // The copy has no other user, so a second call has to leave it as it is.
  parting_->SmartDuplicatePartingFaces(nullptr, nullptr, nullptr);
  EXPECT_TRUE(parting_->IsPartingFace(copies[1])) << "it is the parting's own";
}

// An unbounded plane counts where it passes the reference box, as seen along a direction.
TEST_F(Partings, TellTheRoomThatTheyNeed) {
  // This plane has no limits of its own, so the size can only come from the reference box.
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane({0, 0, 5}, {0, 0, 1}));
  VyrBody* const body = Keep(factory_->CreateBody());
  VyrFace* const face = body->CreateFace(plane);
  VyrShell* const shell = body->CreateShell();
  shell->AddCell(face);
  body->AddDomain(shell);
  VyrListPtrVyrFace faces{face};
  const VyrParting parting(body, body, faces, 1, nullptr, 2, false, 0, nullptr, false, 0, 0);
  VyrMathBox reference({-1, -1, -1}, {1, 1, 1}), straight, slanted;
  VyrMathDirection slope(1, 0, 1);
  parting.ComputePartingBox(reference, straight, nullptr);
  parting.ComputePartingBox(reference, slanted, &slope);
  // Seen straight, the reference box covers -1 to 1 on the plane, and 4 times that is -4 to 4: a
  // point at 4 is in, one at 4.1 is out.
  EXPECT_TRUE(straight.IsContaining({4, 4, 5}) && !straight.IsContaining({4.1, 0, 5}));
  // Along (1, 0, 1) a point moves in x by as much as it rises to z = 5. The corners (-1, 1) and
  // (1, -1) in x and z arrive at -1 + 4 = 3 and 1 + 6 = 7, so the centre is 5 and the width 4.
  EXPECT_NEAR(slanted.GetCenter().GetX(), 5, 1e-9);
  EXPECT_NEAR(slanted.GetSize().GetX(), 16, 1e-9) << "from 3 to 7, times 4";
}

// A ribbon along an edge of the box keeps what lies before the partings that concern it.
TEST_F(Partings, TakeEdgesBeyondThemOutOfARibbon) {
  // With 0 no info ties the ribbon to a parting, and both of them count.
  for (const int concerned : {0, 1, 2}) {
    SCOPED_TRACE(concerned);
    Make({{{-5, -5, 4}, kAlongX, kAlongY}, {{5, -5, -5}, kAlongY, kAlongZ}});
    ASSERT_EQ(Cut(), 2);
    // The first sheet divides this upright edge at z = 4. The lower part lies on its side 2, the
    // upper one on side 1; both parts are on side 1 of the second sheet, because x = 10 is beyond
    // 5.
    VyrListPtrVyrEdge edges{CellAt<VyrEdge>(parting_->GetInitialShell(), {10, 0, 2}),
                            CellAt<VyrEdge>(parting_->GetInitialShell(), {10, 0, 7})};
    VyrTopPropagationEdge ribbon(edges, {1, 1});
    std::unique_ptr<VyrLimitingInfoForEdge> info;
    if (concerned) {
      VyrListPtrVyrFace given;
      VyrRawCollint orientations;
      parting_->GetInitialPartingFaces(concerned, given, orientations);
      info = std::make_unique<VyrLimitingInfoForEdge>(given[1]->GetBody(), edges);
      VyrRawCollPV infos{info.get()};
      parting_->AddLimitingInfoForEdge(infos);
      parting_->SetWithRibbonEdges(&ribbon);
      EXPECT_EQ(info->GetNumberPartingShell(), concerned);
      EXPECT_EQ(info->GetNumberOfRibbonEdges(), 2);
    }
    VyrListPtrVyrEdge removed;
    parting_->UpdateSA(&ribbon, &removed, nullptr);
    // The lower part goes unless the ribbon is concerned with the second sheet alone, which has
    // both parts on the side that is kept.
    EXPECT_EQ(removed, concerned == 2 ? VyrListPtrVyrEdge() : VyrListPtrVyrEdge{edges[1]});
    EXPECT_EQ(ribbon.GetEdges().Size() + removed.Size(), 2);
    // The question about a single edge goes by all partings, whichever of them the ribbon is tied
    // to.
    EXPECT_FALSE(parting_->EdgeIsInOrUnknown(edges[1], nullptr, nullptr));
    EXPECT_TRUE(parting_->EdgeIsInOrUnknown(edges[2], nullptr, nullptr));
  }
}

// The upright edge of the box belongs to a ribbon that a deadlock limits. It is known as it was before the partings
// have divided it; what lies beyond that of the deadlock is kept, whatever the other one does.
TEST_F(Partings, LimitARibbonWhoseEdgesTheyDivide) {
  Make({{{-5, -5, 4}, kAlongX, kAlongY}, {{-5, -5, 7}, kAlongX, kAlongY}});
  VyrListPtrVyrFace given;
  VyrRawCollint orientations;
  parting_->GetInitialPartingFaces(1, given, orientations);
  // Taken before the cut, while the edge still runs undivided from 0 to 10.
  const VyrListPtrVyrEdge before{CellAt<VyrEdge>(parting_->GetInitialShell(), {10, 0, 5})};
  VyrLimitingInfoForEdge info(given[1]->GetBody(), before);
  int deadlock = 0;
  info.SetSpecForDeadLock(reinterpret_cast<VyrDynEdgeFilletRibbon*>(&deadlock));
  VyrRawCollPV infos{&info};
  parting_->AddLimitingInfoForEdge(infos);
  EXPECT_TRUE(parting_->IsAssocWithRibbon(1) && !parting_->IsAssocWithRibbon(2));
  VyrTopPropagationEdge whole(before, {1});
  // The infos and the ribbon have to be known before the cut; the edge they name is divided by it.
  parting_->SetWithRibbonEdges(&whole);
  Cut();
  // The journal tells what has become of the edge. The info then holds the parts from 0 to 4, 4 to
  // 7 and 7 to 10 instead of the whole.
  parting_->UpdateLimitingInfoForEdge(journal_.get());
  ASSERT_EQ(info.GetNumberOfRibbonEdges(), 3);
  EXPECT_EQ(info.GetSpecEdges(), info.GetRibbonEdges());
  VyrTopPropagationEdge ribbon(info.GetRibbonEdges(), {1, 1, 1});
  VyrListPtrVyrEdge removed;
  parting_->UpdateSA(&ribbon, &removed, &deadlock);
  // Only the part below z = 4, with its middle at 2, is taken out. The one from 4 to 7 stays
  // although it is on side 2 of the second parting, with which this deadlock has nothing to do.
  ASSERT_EQ(removed.Size(), 1);
  EXPECT_NEAR(removed[1]->GetRepresentativePoint().GetZ(), 2, 1e-6);
  EXPECT_EQ(info.GetKeptEdges(), ribbon.GetEdges());
}

// The rib runs round the box, from the floor on.
TEST_F(Partings, PlaceTheNupletsOfARib) {
  const auto height = [](const VyrMathPoint& p) { return p.GetZ(); };
  // Without a divided face the ring has four nuplets. The level sheet divides two walls, 4 + 2 =
  // 6, and the cylinder one wall at z = 2.5, 4 + 1 = 5. The slanting sheet passes through edges of
  // the box and divides none of the faces on which the rib runs.
  const struct {
    const char* name;
    std::function<VyrBody*()> make;
    std::function<double(const VyrMathPoint&)> depth;  // 0 on the parting
    int nuplets;
  } cases[] = {
      {"between the edges",
       [&] {
         return MakeSheet(*factory_, {-5, -5, 4}, kAlongX, kAlongY);
       },
       [&](const VyrMathPoint& p) { return height(p) - 4; }, 6},
      {"through two edges",
       [&] {
         return MakeSheet(*factory_, {-5, -5, -5}, kAlongY, kAlongX + kAlongZ);
       },
       [&](const VyrMathPoint& p) { return p.GetX() - height(p); }, 4},
      {"on the floor",
       [&] {
         return MakeSheet(*factory_, {-5, -5, 0}, kAlongX, kAlongY);
       },
       height, 4},
      {"a cylinder that ends on a wall and reaches beyond it",
       [&] {
         return MakeCylinder(*factory_, VyrMathAxis::FromNormal({10, 5, 7.5}, {1, 0, 0}), 5, 10);
       },
       [&](const VyrMathPoint& p) { return p.GetX() > 9 && height(p) > 2.5 ? 0 : -1; }, 5},
      {"in the plane of the rib",
       [&] {
         return MakeSheet(*factory_, {-5, 5, -5}, kAlongX, kAlongZ);
       },
       [](const VyrMathPoint& p) { return p.GetY() - 5; }, 4},
  };
  for (const auto& it : cases) {
    for (const short orientation : {1, -1}) {
      // Turning the normal of the section reverses the run of the rib, which must not change any
      // side.
      for (const double way : {1, -1}) {
        SCOPED_TRACE(it.name);
        Make(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10), it.make(), orientation);
        Cut();
        StartSection({{0, 5, 0}, {0, way, 0}}, {5, 5, 0});
        EXPECT_TRUE(Grow(1));
        EXPECT_NEAR(GetLength(), 40, 1e-6);

        VyrRawCollint types;
        macroTool_->GetPartingTypesOfNuplets(1, rib_->GetSize(), 1, rib_.get(), types);
        EXPECT_EQ(types.Size(), it.nuplets);
        bool isCut = false;
        for (int i = 1; i <= types.Size(); ++i) {
          // The opposite orientation swaps the sides, and so the sign of the depth. On the parting
          // it stays 0.
          const double depth = it.depth(rib_->GetNuplet(i)->GetTrack(1)->GetRepresentativePoint()) * orientation;
          EXPECT_EQ(types[i], std::abs(depth) < 1e-6 ? kOn : depth > 0 ? kSide1 : kSide2) << i;
          // The parting counts as cutting the rib only where two neighbours lie on different
          // sides. A rib that merely runs along it for a while is not cut.
          isCut |= i > 1 && types[i] + types[i - 1] == kSide1 + kSide2;
        }
        EXPECT_EQ(parting_->DoesPartingCutOneRib(), isCut);
      }
    }
  }
}

// The rib runs along a seam of the torus, inside or outside, in quarters from one cut or seam to the next.
TEST_F(Partings, LetARingCloseThatTheyCut) {
  for (const double way : {1, -1}) {
    // In the plane y = 0 the torus has two circles, of radius 6 - 2 = 4 and 6 + 2 = 8, and a start
    // on it finds both.
    for (const int solution : {1, 2}) {
      Make(MakeTorus(*factory_, VyrMathAxis::FromNormal({0, 0, 0}, {0, 1, 0}), 6, 2),
           MakeSheet(*factory_, {-10, -10, 0}, kAlongX, kAlongY));
      Cut();
      SetSection({{0, 0, 0}, {0, way, 0}});
      ASSERT_EQ(StartWith(solution, {8, 0, 0}), 2);
      EXPECT_TRUE(Grow(1));
      EXPECT_NEAR(GetLength(), 2 * VyrPI * (solution == 1 ? 4 : 8), 1e-6);
      VyrRawCollint types;
      macroTool_->GetPartingTypesOfNuplets(1, rib_->GetSize(), 1, rib_.get(), types);
      EXPECT_EQ(types.Size(), 4);
      for (int i = 1; i <= types.Size(); ++i) {
        EXPECT_EQ(types[i], rib_->GetNuplet(i)->GetTrack(1)->GetRepresentativePoint().GetZ() > 0 ? kSide1 : kSide2);
      }
    }
  }
}

// It comes back to the parting through the walls and the roof or the floor of the box, on the side where ribs stay.
TEST_F(Partings, LetARingCloseThatBeginsOnThem) {
  // The mask is handed to the macro tool in place of the 0 that SetSection has set. The ring has
  // to come out the same for each of them.
  for (const int mask : {0, kSide1, kSide1 | kSide2}) {
    for (const int direction : {1, -1}) {
      for (const short orientation : {1, -1}) {
        Make({{{-5, -5, 4}, kAlongX, kAlongY, orientation}});
        Cut();
        SetSection({{0, 5, 0}, {0, 1, 0}});
        macroTool_->SetPartingElement(parting_.get(), mask, 1);
        VyrListPtrVyrFace inside;
        parting_->GetPartingFaces(kSide1, 1, inside);
        // The rib starts on the inner piece of the sheet, not on the box.
        ASSERT_EQ(StartWith(1, VyrListPtrVyrCell{inside[1]}), 1);
        EXPECT_TRUE(Grow(direction));
        // The piece itself is 10 long. Upwards the ring adds 6 + 10 + 6, which makes 32; downwards
        // it adds 4 + 10 + 4, which makes 28.
        EXPECT_NEAR(GetLength(), orientation == 1 ? 32 : 28, 1e-6);
        EXPECT_TRUE(rib_->CheckIfClosed(VyrTopRibPropagationNormal, false, false));
        VyrRawCollint types;
        macroTool_->GetPartingTypesOfNuplets(1, rib_->GetSize(), 1, rib_.get(), types);
        for (const int type : types) EXPECT_NE(type, kSide2);
      }
    }
  }
}

// It begins beside a hole of the parting, whose border it follows then.
TEST_F(Partings, LeadARingAlongTheirHole) {
  PatchBody sheet(*factory_);
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane({0, 0, 4}, {1, 0, 0}, {0, 1, 0}));
  const auto at = [&](double u, double v) { return VyrSurParam(u, v, plane); };
  // The hole runs in the opposite sense to the outer border.
  sheet.AddFace(plane, {sheet.MakePolygon(plane, {at(-5, -5), at(15, -5), at(15, 15), at(-5, 15)}),
                        sheet.MakePolygon(plane, {at(3, 3), at(3, 7), at(7, 7), at(7, 3)})});
  Make(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10), sheet.MakeShell());
  ASSERT_EQ(Cut(), 1);
  // The plane y = 3 contains one side of the hole, from x = 3 to x = 7.
  SetSection({{0, 3, 0}, {0, 1, 0}});
  VyrListPtrVyrFace inside;
  parting_->GetPartingFaces(kSide1, 1, inside);
  ASSERT_EQ(StartWith(1, VyrListPtrVyrCell{inside[1]}), 1);
  // The section along y = 3 meets two corners of the hole, so the next support has to be the same
  // piece again and not yet a wall. The caller owns the support it gets.
  const std::unique_ptr<VyrTopRibSupport> next(
      macroTool_->GetPrioritySupportFromNextNuplet(1, rib_.get(), rib_->GetEndNuplet(1), 1));
  ASSERT_TRUE(next);
  EXPECT_EQ(next->GetSuppCell(), inside[1]);
  EXPECT_TRUE(Grow(1));
  EXPECT_EQ(rib_->IsClosed(), VyrTopRib::kClosed);
  // The border of the hole counts as part of the way: 10 along the sheet and 6 + 10 + 6 over the
  // box.
  EXPECT_NEAR(GetLength(), 32, 1e-6);
}

// The owner takes away the piece outside and moves the rest to another body, where the initial shell stays.
TEST_F(Partings, FollowTheirOwner) {
  Make({{{-5, -5, 4}, kAlongX, kAlongY}});
  Cut();
  VyrListPtrVyrShell outside;
  int mask = kSide2;
  parting_->GetAllPartingShells(outside, &mask);
  body_->RemoveDomain(outside[1], 1);
  // The parting has to be told, since it would otherwise go on with a shell that its body no
  // longer has.
  parting_->UpdateWithRemovedShell(outside[1]);
  VyrBody* const other = Keep(factory_->CreateBody());
  // Each domain is added to the new body before it leaves the old one. The first is taken every
  // time, because the list gets shorter with each removal.
  while (VyrDomain* const domain = body_->GetNbDomains() ? body_->GetDomain(1) : nullptr) {
    other->AddDomain(domain, domain->GetLocation());
    body_->RemoveDomain(domain, 0);
  }
  // The exchange passes the old body on and makes the new one the working body, which the section
  // below relies on.
  parting_->UpdateWithNewBody(std::exchange(body_, other), other);
  StartSection({{0, 5, 0}, {0, 1, 0}}, {5, 5, 0});
  EXPECT_TRUE(Grow(1));
  VyrRawCollint types;
  macroTool_->GetPartingTypesOfNuplets(1, rib_->GetSize(), 1, rib_.get(), types);
  for (int i = 1; i <= types.Size(); ++i)
    EXPECT_EQ(types[i], rib_->GetNuplet(i)->GetTrack(1)->GetRepresentativePoint().GetZ() > 4 ? kSide1 : kSide2);
  // Released here and not in the destructor, so that what remains in the new body can be counted.
  rib_.reset(), macroTool_.reset(), parting_.reset();
  EXPECT_EQ(other->GetNbDomains(), 1);
}

// A rib begins below a folded strip, on a sheet that parts one of its faces or runs along the fold, and goes on over
// the side where ribs stay: also between two rows of faces.
TEST_F(Partings, LeadRibsOnOverTheInitialShell) {
  const VyrMathPoint profile[] = {{0, 0, 0}, {10, 0, 0}, {20, 0, 3}};
  const double second = std::hypot(10, 3);
  for (const int rows : {1, 2}) {
    // At 5 the sheet divides the first face; at 10 it runs along the fold and divides none.
    for (const double x : {5., 10.}) {
      for (const short orientation : {1, -1}) {
        SCOPED_TRACE(testing::Message() << rows << " rows, parting at " << x << ", " << orientation);
        PatchBody strip(*factory_);
        for (const int i : {0, 1}) {
          VyrPlane* const plane =
              factory_->CreatePlane(VyrMathPlane(profile[i], {0, 1, 0}, profile[i + 1] - profile[i]));
          plane->SetLimits({{0, 0, plane}, {8, profile[i].DistanceTo(profile[i + 1]), plane}});
          // The rows lie side by side across the strip, which is 8 wide. With two of them the
          // section at y = 4 runs exactly along their common edge.
          strip.AddPatches(plane, rows, 1);
        }
        Make(strip.MakeShell(), MakeSheet(*factory_, {x, 0, -5}, {0, 8, 0}, {0, 0, 10}), orientation);
        Cut();
        SetSection({{0, 4, 0}, {0, 1, 0}});
        VyrListPtrVyrFace below;
        parting_->GetPartingFaces(kSide1, 1, below);
        ASSERT_EQ(StartWith(1, VyrListPtrVyrCell{below[1]}), 1);
        EXPECT_TRUE(Grow(1));
        // 5 is the way up the sheet to the strip. At x = 5 the rib goes on either over 5 and the
        // whole second face, about 10.44, or back over the 5 to the beginning.
        EXPECT_NEAR(GetLength(), 5 + (orientation == 1 ? 10 - x + second : x), 1e-6);
      }
    }
  }
}

// The rib runs round a corner of the box and touches neither parting. It lies before the first one and beyond the
// other.
TEST_F(Partings, PlaceARibThatTheyDoNotTouch) {
  // The normal of the second sheet points towards -x, so the corner at x = 10 is on its side 2,
  // while it is on side 1 of the first.
  Make({{{-5, -5, 4}, kAlongX, kAlongY}, {{5, -5, -5}, kAlongZ, kAlongY}});
  ASSERT_EQ(Cut(), 2);
  // The plane x + y + z = 28 cuts a small triangle off the corner; it comes no lower than z = 8.
  StartSection({{10, 10, 8}, {1, 1, 1}}, {10, 10, 10});
  EXPECT_TRUE(Grow(1));
  VyrRawCollint types;
  macroTool_->GetPartingTypesOfNuplets(1, rib_->GetSize(), 1, rib_.get(), types);
  // One parting that has the rib beyond it is enough to outweigh the other.
  EXPECT_EQ(types, (VyrRawCollint{kSide2, kSide2, kSide2}));
}

// The piece between them leaves the first one forwards and the other one backwards.
TEST_F(Partings, PlaceARibThatRunsFromOneToAnother) {
  Make({{{3, -5, -5}, kAlongY, kAlongZ}, {{7, -5, -5}, kAlongY, kAlongZ}});
  ASSERT_EQ(Cut(), 2);
  StartSection({{0, 5, 0}, {0, 1, 0}}, {5, 5, 0});
  EXPECT_TRUE(Grow(1));
  VyrRawCollint types;
  macroTool_->GetPartingTypesOfNuplets(1, rib_->GetSize(), 1, rib_.get(), types);
  for (int i = 1; i <= types.Size(); ++i) {
    // Both normals point towards +x. The piece from 3 to 7 is on side 1 of the first sheet but on
    // side 2 of the other, and side 2 prevails. Beyond 7 both agree on side 1.
    const bool isBefore = rib_->GetNuplet(i)->GetTrack(1)->GetRepresentativePoint().GetX() > 7;
    EXPECT_EQ(types[i], isBefore ? kSide1 : kSide2) << i;
  }
}

// A ball that cuts nothing but the inside of a wall, and perhaps a sheet above it. The rib runs round a corner of the
// roof.
TEST_F(Partings, PlaceARibAgainstOneThatCutsNoEdge) {
  for (const bool withSheet : {false, true}) {
    for (const short orientation : {1, -1}) {
      SCOPED_TRACE(withSheet);
      Make(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10),
           MakeSphere(*factory_, VyrMathAxis::FromNormal({5, 10, 3}, {0, 0, 1}), 2), orientation,
           withSheet ? std::vector<Sheet>{{{-5, -5, 7}, kAlongX, kAlongY}} : std::vector<Sheet>{});
      ASSERT_EQ(Cut(), withSheet ? 2 : 1);
      StartSection({{10, 10, 8}, {1, 1, 1}}, {10, 10, 10});
      EXPECT_TRUE(Grow(1));
      VyrRawCollint types;
      macroTool_->GetPartingTypesOfNuplets(1, rib_->GetSize(), 1, rib_.get(), types);
      // The sheet at z = 7 changes nothing, because the rib stays above 8 and so on its side 1.
      const int side = orientation == 1 ? kSide2 : kSide1;  // the faces of the ball look inwards
      EXPECT_EQ(types.Size(), 3);
      for (const int type : types) EXPECT_EQ(type, side);
    }
  }
}

// A ring round a box passes the place where a ball that parts the roof comes closest to it; the cut begins there, or
// elsewhere.
TEST_F(Partings, PlaceARibThatTouchesTheirCut) {
  // Turns the ball about the upright axis through its centre. The cut on the roof stays the same
  // circle of radius 3, but its beginning moves away from (8, 5, 10).
  for (const double turn : {0.0, 0.4, 1.7}) {
    SCOPED_TRACE(turn);
    const VyrMathVector x(std::cos(turn), std::sin(turn), 0), z(0, 0, 1);
    Make(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10), MakeSphere(*factory_, VyrMathAxis({5, 5, 10}, x, z ^ x, z), 3));
    ASSERT_EQ(Cut(), 1);
    // The plane x = 8 touches that circle in one point, 5 + 3 = 8.
    StartSection({{8, 0, 0}, {1, 0, 0}}, {8, 5, 0});
    EXPECT_TRUE(Grow(1));
    VyrRawCollint types;
    macroTool_->GetPartingTypesOfNuplets(1, rib_->GetSize(), 1, rib_.get(), types);
    EXPECT_NEAR(GetLength(), 40, 1e-6);
    // Touching is no crossing: whichever nuplets meet at that place, all have to be on the same
    // side.
    for (const int type : types) EXPECT_EQ(type, types[1]);
  }
}
