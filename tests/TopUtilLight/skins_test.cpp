// Checks of faces and skins: they pass sound ones and find planted flaws.
#include "BodiesFromCells.h"
#include "CellsTest.h"
#include "FaceChecks.h"
#include "FaceSupports.h"
#include "JoinedSheets.h"
#include "JournalUtilities.h"
#include "PatchBody.h"
#include "SkinChecks.h"
#include "SkinErrors.h"
#include "TestBodies.h"
#include "VyrErrors.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroJournalList.h"
#include "VyrNurbsSurface.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrTopTools.h"

using Skins = CellsTest;

TEST_F(Skins, AreSoundOrNot) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(bend);
  // Two faces that do not touch, in one shell.
  VyrListPtrVyrFace apart{faces[1], faces[4]};
  VyrRawCollint senses{1, 1};
  VyrBody* const loose = Keep(CreateBodyMonoShellMultiFace(apart, senses, factory_, nullptr));
  // The last face comes back through the first one.
  VyrBody* const knot = Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {10, 0, 5}, {0, 0, -5}}));
  VyrBody* const wire = Keep(MakePolyline(*factory_, {{0, 0, 0}, {5, 0, 0}}));
  VyrBody* const box = Keep(MakeBox(*factory_, VyrMathO, 6, 8, 10));
  struct {
    const char* name;
    VyrBody* body;
    // Drafts is the number of bodies handed back. Where there is no skin to look at, as with a
    // wire, a solid or no body at all, there are none.
    int status, drafts;
    bool isConnected;
  } const cases[] = {{"bend", bend, VyrSkinValid, 1, true},
                     {"two parts in one shell", loose, VyrSkinShellsChanged, 2, false},
                     {"strip through itself", knot, VyrSkinIntersecting, 3, true},
                     {"wire", wire, VyrSkinNotASkin, 0, true},
                     {"solid", box, VyrSkinNotASkin, 0, true},
                     {"nothing", nullptr, VyrSkinNoBody, 0, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VyrListPtrVyrBody drafts;
    EXPECT_EQ(CheckValidSkin(level_, factory_, c.body, drafts), c.status);
    EXPECT_EQ(drafts.Size(), c.drafts);
    // The drafts are new bodies that belong to the caller, also where the skin is found valid.
    for (VyrBody* draft : drafts) Keep(draft);
    EXPECT_EQ(CheckBodyShellConnexity(level_, factory_, c.body), c.isConnected);
  }
}

// The end of the joint between floor and blend is moved along its edge, away from the faces' corners.
TEST_F(Skins, ShowGapsAtVertices) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrBody* out = nullptr;
  EXPECT_FALSE(CheckUnhermeticSkin(level_, bend, nullptr, &out));
  // Without a gap the body itself is handed back and not a copy, so it must not be kept a second
  // time.
  EXPECT_EQ(out, bend);
  VyrKroDiagnosis* diagnosis = nullptr;
  EXPECT_FALSE(CheckMaxGapOnShell(bend, ShellOf(bend), diagnosis, GapCheckPosition, nullptr));
  EXPECT_EQ(diagnosis, nullptr);

  auto* const joint = CellAt<VyrEdge>(bend, {10, 4, 0});
  VyrEdgeCurve* const curve = joint->GetCurve();
  VyrCrvParam inside;
  // The joint is 8 long, so its end moves by 0.08, while the borders of floor and blend still end
  // at the old corner.
  inside.SetParam(0.01, curve->GetLimits());
  joint->SetEndPoint(1, factory_->CreatePointOnEdgeCurve(curve, curve, inside));
  EXPECT_TRUE(CheckUnhermeticSkin(level_, bend, nullptr, &out));
  ASSERT_TRUE(out && out != bend);
  Keep(out);
  // The new body still has all four faces of the bend.
  EXPECT_EQ(out->GetNbCells(2), 4);
  VyrListPtrVyrBody drafts;
  // Only this one flag is tested, since the status can hold several at once.
  EXPECT_TRUE(CheckValidSkin(level_, factory_, bend, drafts) & VyrSkinUnhermetic);
  for (VyrBody* draft : drafts) Keep(draft);
}

// Two sheets that meet at an angle, or along curves that lie apart.
TEST_F(Skins, ShowGapsInPositionAndTangency) {
  // Mode 0 looks at the distance and the other two at the angle. A rise of 0.5 over 10 is about
  // 2.9 degrees and a fault for both of them. A rise of 5 is about 26.6 degrees: mode 1 lets it
  // pass as an edge, while mode 2 reports it.
  const struct {
    const char* name;
    double rise, gap;
    bool faults[3];  // by mode
  } cases[] = {{"flat", 0, 0, {false, false, false}},
               {"nearly flat", 0.5, 0, {false, true, true}},
               {"bend", 5, 0, {false, false, true}},
               {"gap", 0, 0.2, {true, false, false}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0})),
                             Keep(MakeSheet(*factory_, {0, 10, c.gap}, {10, 0, 0}, {0, 10, c.rise}))};
    // The tolerance of 0.3 is wider than the gap of 0.2, so these sheets are joined as well and
    // the check has a common edge to measure.
    VyrBody* const skin = Keep(JoinSheets(sheets, 0.3));
    for (const int mode : {0, 1, 2}) {
      VyrKroDiagnosis* diagnosis = nullptr;
      VyrListPtrVyrEdge faulty;
      EXPECT_EQ(CheckMaxGapOnShell(skin, ShellOf(skin), diagnosis, GapCheckMode(mode), &faulty), c.faults[mode])
          << mode;
      // A diagnosis is handed out exactly when there is a fault, and has to be released here.
      ASSERT_EQ(diagnosis != nullptr, c.faults[mode]);
      if (!diagnosis) continue;
      EXPECT_EQ(faulty.Size(), 1);
      VyrListPtrVyrBody places, none;
      diagnosis->GetLocation(places, none);
      for (VyrBody* place : places) Keep(place);
      diagnosis->Release();
      // The edge found before is now passed in as one to leave out. It was the only faulty one, so
      // nothing is left to report.
      EXPECT_FALSE(CheckMaxGapOnShell(skin, ShellOf(skin), diagnosis, GapCheckMode(mode), nullptr, faulty, nullptr));
    }
  }
}

TEST_F(Skins, FacesFoldWhenOffsetTooFar) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(bend);
  for (VyrFace* face : faces) {
    for (const bool analysis : {false, true}) EXPECT_FALSE(IsTwistedFace(face, analysis, level_, true));
    EXPECT_FALSE(CheckFace(bend, face, nullptr));
  }
  EXPECT_EQ(CheckTwistedSkin(ShellOf(bend), level_, nullptr, true), nullptr);
  EXPECT_TRUE(IsFaceOffsetable(faces[1], level_, -100));
  EXPECT_TRUE(IsFaceOffsetable(faces[2], level_, 100));
  // The blend has the radius 5 and negative offsets go towards its axis. With -4.9 a radius of 0.1
  // is left, while -5.1 would pass the axis and turn the face over. Outwards there is no such
  // limit, and a plane has none on either side.
  EXPECT_TRUE(IsFaceOffsetable(faces[2], level_, -4.9));
  EXPECT_FALSE(IsFaceOffsetable(faces[2], level_, -5.1));
}

// The surface turns back on itself in the middle. The frame around it is sound.
TEST_F(Skins, AreTwistedOnlyInsideTheirFaces) {
  constexpr int kPoles = 11;
  // 11 poles of degree 3 give 8 spans, so the parameters run from 0 to 8 and the frame's inner
  // border from 1.5 to 6.5.
  constexpr double kEnd = kPoles - 3, kRim = 1.5, kInner = kEnd - kRim;
  std::vector<VyrMathPoint> poles;
  for (int i = 0; i < kPoles * kPoles; ++i) poles.emplace_back(i % kPoles, i / kPoles, 0);
  // The poles form a grid with the step 1, stored row by row. In row 5 the poles from x = 4 and x
  // = 6 change sides, to 6.5 and 3.5, so the surface runs backwards between them.
  poles[5 * kPoles + 4] = {6.5, 5, 0};
  poles[5 * kPoles + 6] = {3.5, 5, 0.3};
  VyrRawColldouble knots;
  VyrRawCollint multiplicities;
  for (int i = 0; i <= kEnd; ++i) {
    knots.Append(i);
    // The end knots count 4 times, one more than the degree, so that the surface reaches its outer
    // poles. 4 + 7 + 4 = 15 knots fit 11 poles of degree 3.
    multiplicities.Append(i == 0 || i == kEnd ? 4 : 1);
  }
  VyrSurface* const surface = factory_->CreateNurbsSurface(3, knots, multiplicities, 3, knots, multiplicities, poles);
  for (const bool isFrame : {false, true}) {
    PatchBody patch(*factory_);
    std::vector<PatchBody::Loop> loops{patch.MakePolygon(surface, {{0, 0}, {kEnd, 0}, {kEnd, kEnd}, {0, kEnd}})};
    if (isFrame) {
      // The hole takes out the part where the surface turns back. Its corners are listed the other
      // way round from those of the outer border.
      loops.push_back(patch.MakePolygon(surface, {{kRim, kRim}, {kRim, kInner}, {kInner, kInner}, {kInner, kRim}}));
    }
    patch.AddFace(surface, loops);
    VyrFace* const face = VyrCellsOf<VyrFace>(Keep(patch.MakeShell()))[1];
    EXPECT_TRUE(IsTwistedFace(face, true, level_, false));
    // With the last argument false the whole surface is judged, and with true only what lies
    // inside the face. So the frame passes here, although its surface is as twisted as before.
    EXPECT_EQ(IsTwistedFace(face, true, level_, true), !isFrame);
  }
}

TEST_F(Skins, ErrorsShowTheFaultyCells) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(bend), twisted{faces[2]};
  VyrListPtrVyrBody bodies{bend};
  struct {
    const char* key;
    VyrTopOpInError* error;
    // Located counts the faulty cells and others the ones shown around them: one twisted face
    // leaves three of the bend's four. The value -1 stands for an error without any diagnosis.
    int located, others;
  } const cases[] = {
      {"TopOpInInitialization_ERR_5004",
       MakeDiagError(5004, factory_, {faces[1], VyrCellsOf<VyrEdge>(bend)[1], VyrCellsOf<VyrVertex>(bend)[1]}), 3, 0},
      {"TopOpInDraftInternalTwist_ERR_6153", MakeTwistError(ShellOf(bend), twisted, factory_), 1, 3},
      {"TopOpInRibbonCollision_ERR_6136", MakeCollisionError(ShellOf(bend), bodies, factory_, false), 1, 4},
      {"TopOpInVertexBlendSurfaceSewing_ERR_6132", MakeCollisionError(ShellOf(bend), bodies, factory_, true), 1, 4},
      {"TopOpIntTopRibSewing_ERR_6104", MakeDiagError(6104, factory_, {}), -1, 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.key);
    // The errors are made while the table is filled, and each is owned from here on.
    const std::unique_ptr<VyrTopOpInError> error(c.error);
    ASSERT_TRUE(error);
    EXPECT_STREQ(error->GetMsgId(), c.key);
    VyrListPtr<VyrKroDiagnosis> diagnoses;
    error->GetDiagnosisList(diagnoses, 1);
    ASSERT_EQ(diagnoses.Size(), c.located < 0 ? 0 : 1);
    if (!diagnoses.Size()) continue;
    VyrListPtrVyrBody located, others;
    diagnoses[1]->GetLocation(located, others);
    EXPECT_EQ(located.Size(), c.located);
    EXPECT_EQ(others.Size(), c.others);
    located.Append(others);
    for (VyrBody* body : located) {
      // The bend itself can be among the bodies shown, and it is kept already.
      if (body != bend) Keep(body);
    }
  }
  // Not every number has an error: this one gives null, even with a cell to show.
  EXPECT_EQ(MakeDiagError(6170, factory_, {faces[1]}), nullptr);
}

TEST_F(Skins, ListsFollowTheJournal) {
  VyrBody* const old = Keep(MakeBend(*factory_));
  VyrBody* const now = Keep(MakeBend(*factory_));
  const VyrListPtrVyrFace before = VyrCellsOf<VyrFace>(old), after = VyrCellsOf<VyrFace>(now);
  const VyrListPtrVyrEdge edges = VyrCellsOf<VyrEdge>(old), pieces = VyrCellsOf<VyrEdge>(now);
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
  journal->ReportModification({before[1]}, {after[1], after[2]});
  journal->ReportDeletion({before[2]});
  journal->ReportModification({edges[1]}, {pieces[1], pieces[2], pieces[3]});
  journal->ReportModification({edges[2]}, {pieces[4]});

  // The first face was split, the second is already one of the new body, and the third was
  // deleted.
  VyrListPtrVyrFace faces{before[1], after[3], before[2]};
  VyrRawCollint numbers{7, 0, 9};
  UpdateListOfSkinFaces(faces, numbers, now, journal.get());
  // Images go to the end of the list, behind the faces that stay, and both take over the number 7
  // of the face they come from. The deleted face disappears together with its 9, so the two lists
  // remain in step.
  EXPECT_EQ(faces, (VyrListPtrVyrFace{after[3], after[1], after[2]}));
  EXPECT_EQ(numbers, (VyrRawCollint{0, 7, 7}));

  VyrListPtrVyrEdge list{edges[1], edges[2], edges[3]};
  UpdateEdgesListWithJournal(&list, journal.get(), 0);
  // Unlike the faces above, edges keep their position: the first piece takes the place of the old
  // edge, and further pieces go to the end. The third edge was never reported and stays as it is.
  EXPECT_EQ(list, (VyrListPtrVyrEdge{pieces[1], pieces[4], edges[3], pieces[2], pieces[3]}));

  VyrListPtrVyrBody bodies{old, now}, without;
  VyrBody* const other = Keep(MakeSheet(*factory_, VyrMathO, {4, 0, 0}, {0, 3, 0}));
  bodies.Append(other);
  GetBodiesWithoutImage(bodies, *journal, without);
  // The old body has images through the journal and the new one holds them. Only the sheet has
  // nothing to do with either.
  EXPECT_EQ(without, VyrListPtrVyrBody{other});

  // Only what is said about faces goes over.
  const auto count = [](const VyrKroJournalList& in, int typeId) {
    VyrListPtrVyrKroJournal reports;
    return in.SearchReportsAbout(typeId, reports);
  };
  // Both ways of copying must agree: the change and the deletion of a face go over, which makes 2
  // reports, and the two reports about edges do not.
  for (const bool filtered : {true, false}) {
    const auto target = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    VyrRawCollint types{VyrFace::kTypeId};
    if (filtered) {
      FilterAndInsertJournal(journal.get(), target.get(), &types);
    } else {
      UpdateOfficialJournalWithPrivate(target.get(), journal.get(), nullptr, 0);
    }
    EXPECT_EQ(count(*target, VyrFace::kTypeId), 2);
    EXPECT_EQ(count(*target, VyrEdge::kTypeId), 0);
  }
  const auto official = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
  // Only reports about the chosen faces go over. The third face has none and the deletion of the
  // second was not asked for, so a single report arrives.
  VyrListPtrVyrGeometry chosen{before[1], before[3]};
  UpdateOfficialJournalWithPrivate(official.get(), journal.get(), &chosen, 0);
  VyrListPtrVyrGeometry images;
  official->FindLasts(before[1], images);
  EXPECT_EQ(images, (VyrListPtrVyrGeometry{after[1], after[2]}));
  EXPECT_EQ(count(*official, VyrFace::kTypeId), 1);

  // Of the reported vertices the one that two cells have in common.
  const VyrListPtrVyrVertex vertices = VyrCellsOf<VyrVertex>(now);
  // This vertex comes from two edges and the next one from a single edge, so only this one counts
  // as a crossing.
  official->ReportCreation({edges[4], edges[5]}, vertices[1]);
  official->ReportCreation({edges[4]}, vertices[2]);
  VyrListPtrVyrCell crossings;
  EXPECT_TRUE(FindIntersectionVertices(now, official.get(), crossings));
  EXPECT_EQ(crossings, VyrListPtrVyrCell{vertices[1]});

  const auto kept = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
  AddKeepOrderForFacesFromNoCopyBodies(bodies, kept.get(), now);
  EXPECT_EQ(count(*kept, VyrFace::kTypeId), 4);
}
