/*
 * Runs the operators behind VyrTopLightUtil on sheets, boxes, cylinders and wires whose lengths,
 * areas and volumes can be worked out by hand. The fixture turns plain bodies into persistent ones
 * through infra_, which the context shares, so that a face's identity can be looked up by a place
 * on it before a run and again in the result. Several tests feed the result of one run into the
 * next. Two of the sewing tests drive VyrTopSewSkin directly on plain bodies.
 */
#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "TestBodies.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrGMMorphantUtilities.h"
#include "VyrKroJournalList.h"
#include "VyrMathTransformation.h"
#include "VyrNurbsSurface.h"
#include "VyrPersistentCellInfra.h"
#include "VyrPlane.h"
#include "VyrTopHealOperator.h"
#include "VyrTopLightUtil.h"
#include "VyrTopSewSkin.h"
#include "VyrqmoPersistentContext.h"

namespace {

class RunnersTest : public CellsTest {
protected:
  VyrPersistentBody* Persist(VyrBody* body) { return infra_.CreatePersistentBody(Keep(body)); }
  // The plain body of a result, which must be sound.
  VyrBody* Plain(VyrPersistentBody* body) {
    VyrBody* const plain = infra_.GetBodyFromPersistentBody(body);
    // A null result throws, which ends the test at once; a faulty body is only recorded as a
    // failure and the test goes on.
    if (!plain) throw std::runtime_error("no result");
    EXPECT_EQ(FindFaults(plain), "");
    return Keep(plain);
  }
  // Finds the cell at the place in the plain body and asks infra_ which identity it stands for.
  // The place should lie inside a face and not on an edge, as {5, 5, 10} does for the top of a box
  // of side 10.
  VyrPersistentFace* FaceAt(VyrPersistentBody* body, const VyrMathPoint& place) {
    VyrListPtrVyrPersistentFace found;
    infra_.GetListOfPersistentFacesInContainer({CellAt<VyrFace>(infra_.GetBodyFromPersistentBody(body), place)}, found,
                                               body);
    return found[1];
  }
  // Area of the faces that stand for the identity now.
  double AreaOf(VyrPersistentBody* body, VyrPersistentFace* identity) {
    // A split can leave one identity with several faces and a removal with none; the sum then
    // stays at 0.
    VyrListPtrVyrFace faces;
    infra_.GetPersistentFaceRepresentation(body, identity, faces);
    double area = 0;
    for (const VyrFace* const face : faces) area += MeasureArea(face);
    return area;
  }

  // A body of one wire for each pair of places.
  VyrBody* MakeLines(const std::vector<std::vector<VyrMathPoint>>& lines) {
    VyrListPtrVyrBody bodies;
    for (const auto& line : lines) bodies.Append(Keep(MakePolyline(*factory_, line)));
    VyrBody* const all = VyrGMMorphantUtilities::CreateNewBodyByMergingBodyList(bodies, level_, 0, nullptr);
    all->Completed(1);
    return all;
  }

  // Has to stand before context_, which is built from it: members are made in the order of their
  // declaration.
  VyrPersistentCellInfra infra_{*factory_, level_};
  VyrqmoPersistentContext context_{factory_, level_, infra_};
};

}  // namespace

// Two floors of 100 meet at x = 10 and are joined, then parted along x = 4 and last cut by the
// wall itself. The identities taken before the join have to answer in the later results.
TEST_F(RunnersTest, FacesAreFollowedThroughAJoinADisconnectionASplitAndATrim) {
  VyrPersistentBody* const left = Persist(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  VyrPersistentBody* const right = Persist(MakeSheet(*factory_, {10, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  VyrPersistentFace *const ofLeft = FaceAt(left, {5, 5, 0}), *const ofRight = FaceAt(right, {15, 5, 0});

  VyrPersistentBody* const floor = VyrTopLightUtil::CallAssembleShell(left, right, context_, 0, nullptr);
  ASSERT_EQ(CellsOf<VyrFace>(Plain(floor)).Size(), 2);

  VyrPersistentBody* const wall = Persist(MakeSheet(*factory_, {4, -1, -5}, {0, 12, 0}, {0, 0, 10}));
  EXPECT_TRUE(VyrTopLightUtil::CallIsIntersecting(floor, wall, context_));
  VyrPersistentBody* const cut = VyrTopLightUtil::CallIntersect(floor, wall, context_, nullptr, false);
  // The wall reaches from y = -1 to 11 but the floor only from 0 to 10, so the cut is 10 long.
  EXPECT_NEAR(MeasureLength(Plain(cut)), 10, 1e-6);
  VyrListPtrVyrCell minus, plus;
  VyrPersistentBody* const parted = VyrTopLightUtil::CallDisconnect(floor, cut, context_, &minus, &plus);
  // The left face falls into strips of 40 and 60, which together still stand for ofLeft; the right
  // face stays whole.
  ASSERT_EQ(CellsOf<VyrFace>(Plain(parted)).Size(), 3);
  EXPECT_NEAR(AreaOf(parted, ofLeft), 100, 1e-6);
  // One face lies on one side of the cut and two on the other; which list gets which is left open.
  // The right face does not touch the cut, but has to be listed too.
  EXPECT_EQ(minus.Size() + plus.Size(), 3);
  EXPECT_EQ(std::abs(minus.Size() - plus.Size()), 1);

  VyrKroJournalList journal(level_);
  VyrPersistentBody* const half = VyrTopLightUtil::CallSplitShell(floor, wall, NEGATIVE_POSITIVE_SIDE, context_, 0,
                                                                  NO_EXTRAPOLATION, nullptr, &journal);
  // The test does not fix whether 40 or 160 is kept. What counts is that the two identities cover
  // the whole result, and that the trim below keeps as much of the floor.
  const double rest = MeasureArea(Plain(half));
  EXPECT_NEAR(AreaOf(half, ofLeft) + AreaOf(half, ofRight), rest, 1e-6);
  EXPECT_TRUE(journal.HasItems());

  VyrPersistentBody* const bend = VyrTopLightUtil::CallTrimShell(floor, wall, context_, 0, NEGATIVE_POSITIVE_SIDE);
  Plain(bend);
  EXPECT_NEAR(AreaOf(bend, ofLeft) + AreaOf(bend, ofRight), rest, 1e-6);
  // Half of the wall is 12 by 5 = 60. The floor is only 10 wide, so the cut has to be carried on
  // by 1 at each end to part the wall.
  EXPECT_NEAR(AreaOf(bend, FaceAt(wall, {4, 5, 0})), 60, 1e-6);
}

// Lists are made as far as the packs go, and each face stands in the list of its pack.
TEST_F(RunnersTest, PacksOfADisconnectionGoIntoTheirLists) {
  VyrPersistentBody* const floor = Persist(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  // Cuts at x = 2 and x = 5 leave strips 2, 3 and 5 wide and 10 long, hence areas of 20, 30 and
  // 50.
  VyrPersistentBody* const cuts = Persist(MakeLines({{{2, 0, 0}, {2, 10, 0}}, {{5, 0, 0}, {5, 10, 0}}}));
  VyrListPtrListPOfVyrCell packs;
  VyrKroJournalList journal(level_);
  VyrPersistentBody* const parted = VyrTopLightUtil::CallDisconnect(floor, cuts, context_, &journal, &packs, 0);
  Plain(parted);
  ASSERT_EQ(packs.Size(), 3);
  std::vector<double> areas;
  // The test relies on no order of the packs and sorts the areas before it compares them. The
  // lists belong to the caller, who deletes each after reading it.
  for (VyrListPtrVyrCell* const pack : packs) {
    ASSERT_EQ(pack->Size(), 1);
    areas.push_back(MeasureArea((*pack)[1]));
    delete pack;
  }
  std::sort(areas.begin(), areas.end());
  EXPECT_NEAR(areas[0], 20, 1e-6);
  EXPECT_NEAR(areas[1], 30, 1e-6);
  EXPECT_NEAR(areas[2], 50, 1e-6);
  EXPECT_TRUE(journal.HasItems());
}

TEST_F(RunnersTest, AFailedRunGivesNullAndLeavesNothing) {
  VyrPersistentBody* const floor = Persist(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  VyrPersistentBody* const wire = Persist(MakePolyline(*factory_, {{20, 0, 5}, {20, 10, 5}}));
  VyrPersistentBody* const wall = Persist(MakeSheet(*factory_, {40, 0, 0}, {0, 10, 0}, {0, 0, 10}));
  // Ends inside the floor at y = 3 and y = 7, so it reaches no border.
  VyrPersistentBody* const slit = Persist(MakePolyline(*factory_, {{5, 3, 0}, {5, 7, 0}}));
  VyrPersistentBody* const rod =
      Persist(MakeFreeShells(MakeCylinder(*factory_, {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, 5, 10)));
  // Pokes into the side of the rod at z = 5 and meets it in a short arc from y = -1 to 1, which
  // does not go round and so parts nothing.
  VyrPersistentBody* const flag = Persist(MakeSheet(*factory_, {4, -1, 5}, {0, 2, 0}, {3, 0, 0}));
  // The inputs are made above and the guard lives to the end of the test, so it spans the runs but
  // not the making of their inputs.
  const FactoryGuard guard(factory_);
  // The error shows the wire, which parts nothing.
  EXPECT_FALSE(VyrTopLightUtil::CallSplitShell(floor, slit, POSITIVE_POSITIVE_SIDE, context_, 0, NO_EXTRAPOLATION,
                                               nullptr, nullptr));
  EXPECT_FALSE(VyrTopLightUtil::CallAssembleShell(floor, wire, context_, 0, nullptr));
  EXPECT_FALSE(VyrTopLightUtil::CallDisconnect(floor, wall, context_, nullptr, nullptr));
  EXPECT_FALSE(VyrTopLightUtil::CallTrimShell(floor, wall, context_, 0, POSITIVE_POSITIVE_SIDE));
  // The error shows the wire of the cut, and how far it was carried on.
  EXPECT_FALSE(VyrTopLightUtil::CallTrimShell(rod, flag, context_, 0, POSITIVE_POSITIVE_SIDE));
  EXPECT_FALSE(VyrTopLightUtil::CallIntersect(floor, wall, context_, nullptr, false));
  EXPECT_FALSE(VyrTopLightUtil::CallHybSplit(floor, wall, context_, {}, {}, nullptr, nullptr));
  // An empty list gives null like the failures above, but a null entry in the list throws.
  EXPECT_FALSE(VyrTopLightUtil::CallAssembleShell({}, context_, 0, nullptr, 0, 0));
  EXPECT_THROW(VyrTopLightUtil::CallAssembleShell({floor, nullptr}, context_, 0, nullptr, 0, 0), VyrTopOpInError);
  EXPECT_FALSE(VyrTopLightUtil::CallIsIntersecting(floor, wall, context_));
  EXPECT_FALSE(VyrTopLightUtil::CallTopExtractFace(factory_, level_, context_, floor, nullptr, 0, VyrBodyFreezeOn));
  VyrListPtrVyrPersistentBody moved;
  // Three null columns send every point to the same place. The runner answers with a code other
  // than 0 and leaves the list of results empty.
  const VyrMathTransformation toOnePlace(VyrMath3x3Matrix({}, {}, {}), {});
  EXPECT_NE(VyrTopLightUtil::CallTransfoManager({floor, wall}, toOnePlace, context_, moved, false, nullptr), 0);
  EXPECT_EQ(moved.Size(), 0);
}

TEST_F(RunnersTest, FacesAreFollowedThroughRemovalAMoveAndHealing) {
  VyrPersistentBody* const box = Persist(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10)));
  VyrPersistentFace *const lid = FaceAt(box, {5, 5, 10}), *const side = FaceAt(box, {10, 5, 5});
  VyrListPtrVyrPersistentFace faces{lid};
  VyrPersistentBody* const open = VyrTopLightUtil::CallRemoveFacesInShell(box, faces, context_, nullptr, true);
  Plain(open);
  EXPECT_EQ(AreaOf(open, lid), 0);
  // Nothing is left to remove the second time, and the input itself comes back, so a caller must
  // not take the result for a new body.
  EXPECT_EQ(VyrTopLightUtil::CallRemoveFacesInShell(open, faces, context_, nullptr, true), open);

  VyrBody* const removed = MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0});
  // The persistent body outlives its plain one, which the next line removes from the factory; the
  // move has to pass over it.
  VyrPersistentBody* const gone = infra_.CreatePersistentBody(removed);
  factory_->Remove(removed);
  VyrListPtrVyrPersistentBody moved;
  // Journals are placed by the number of the input, counted from 1, hence three places for two
  // bodies. The list of results has no gaps: the image of open is moved[1], but its journal is
  // journals[2], which the caller has to release.
  VyrKroJournalList* journals[3] = {};
  const VyrMathTransformation up({}, {0, 0, 50});
  ASSERT_EQ(VyrTopLightUtil::CallTransfoManager({gone, open}, up, context_, moved, false, journals), 0);
  ASSERT_EQ(moved.Size(), 1);
  EXPECT_FALSE(journals[1]);
  Plain(moved[1]);
  EXPECT_TRUE(journals[2]->HasItems());
  journals[2]->Release();
  EXPECT_EQ(FaceAt(moved[1], {10, 5, 55}), side);

  // The run hands its operator out so that it can be asked about gaps; the caller deletes it.
  VyrTopHealOperator* healing = nullptr;
  VyrPersistentBody* const healed = VyrTopLightUtil::CallHealingTopo(moved[1], context_, nullptr, &healing);
  ASSERT_TRUE(healing);
  EXPECT_EQ(healing->GetNbResidualGapEdges(), 0);
  delete healing;
  Plain(healed);
  EXPECT_EQ(FaceAt(healed, {10, 5, 55}), side);
}

TEST_F(RunnersTest, ASkinIsSewnAlongItsBorder) {
  VyrPersistentBody* const box = Persist(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10)));
  VyrListPtrVyrPersistentFace faces{FaceAt(box, {5, 5, 10})};
  VyrPersistentBody* const open = VyrTopLightUtil::CallRemoveFacesInShell(box, faces, context_, nullptr, true);
  Plain(open);
  // Two pieces cover the opening, so that its border is cut.
  VyrPersistentBody* const left = Persist(MakeSheet(*factory_, {0, 0, 10}, {4, 0, 0}, {0, 10, 0}));
  // Its directions come in the other order than those of left, so the two pieces look opposite
  // ways and the sewing has to make them agree.
  VyrPersistentBody* const right = Persist(MakeSheet(*factory_, {4, 0, 10}, {0, 10, 0}, {6, 0, 0}));
  VyrPersistentBody* const half = VyrTopLightUtil::CallSew(open, left, 1, context_);
  // Five faces remain of the box without its lid, and left is the sixth.
  EXPECT_EQ(CellsOf<VyrFace>(Plain(half)).Size(), 6);
  VyrPersistentBody* const whole = VyrTopLightUtil::CallSew(half, right, 1, context_);
  VyrBody* const plain = Plain(whole);
  EXPECT_EQ(plain->GetNbDomains(), 1);
  EXPECT_TRUE(plain->GetDomain(1)->IsClosed());
  EXPECT_NEAR(std::abs(MeasureVolume(plain)), 1000, 1e-6);
  EXPECT_EQ(FaceAt(whole, {10, 5, 5}), FaceAt(box, {10, 5, 5}));
  EXPECT_EQ(FaceAt(whole, {7, 5, 10}), FaceAt(right, {7, 5, 10}));

  // Without MakeFreeShells the box stays a solid, and the runner refuses it with null.
  VyrPersistentBody* const solid = Persist(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  EXPECT_FALSE(VyrTopLightUtil::CallSew(solid, left, 1, context_));
}

// The skin ties two sheets together that look opposite ways.
TEST_F(RunnersTest, ASewnBodyLooksOneWay) {
  VyrBody* const apart = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  apart->AddDomain(Keep(MakeSheet(*factory_, {20, 0, 0}, {0, 10, 0}, {10, 0, 0}))->GetDomain(1), 3);
  // The first sheet looks up and the second down, so whichever way the skin is turned, it agrees
  // with one and not with the other. In both rounds the sewing has to turn something to get a body
  // without faults.
  for (const bool isTurned : {false, true}) {
    const VyrMathVector x(10, 0, 0), y(0, 10, 0);
    VyrBody* const skin = Keep(MakeSheet(*factory_, {10, 0, 0}, isTurned ? y : x, isTurned ? x : y));
    const std::unique_ptr<VyrTopSewSkin> sewing(VyrCreateSewSkin(factory_, &data_, apart, skin));
    sewing->Run();
    VyrBody* const sewn = Keep(sewing->GetResult());
    EXPECT_EQ(FindFaults(sewn), "");
    EXPECT_EQ(sewn->GetNbDomains(), 1);
  }
}

// The lid is turned against the pipe, so that its halves begin elsewhere, and does not quite reach it.
TEST_F(RunnersTest, ARoundLidIsSewnOnAcrossAGap) {
  VyrPersistentBody* const rod =
      Persist(MakeFreeShells(MakeCylinder(*factory_, {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, 5, 10)));
  VyrListPtrVyrPersistentFace end{FaceAt(rod, {0, 0, 10})};
  VyrBody* const pipe = Plain(VyrTopLightUtil::CallRemoveFacesInShell(rod, end, context_, nullptr, true));
  // The directions are a turn of about 37 degrees round the axis (cosine 0.8, sine 0.6), and the
  // disc lies 0.02 above the end of the pipe.
  const VyrMathAxis above({0, 0, 10.02}, {0.8, 0.6, 0}, {-0.6, 0.8, 0});
  VyrBody* const other = Keep(MakeFreeShells(MakeCylinder(*factory_, above, 5, 3)));
  VyrFaceHashTable disc;
  disc.Insert(CellAt<VyrFace>(other, {0, 0, 10.02}));
  VyrBody* const lid = Keep(VyrTopLightUtil::CallFastCreateBody(factory_, other, disc, true, false, false));
  const std::unique_ptr<VyrTopSewSkin> sewing(VyrCreateSewSkin(factory_, &data_, pipe, lid));
  // Has to be set before the run and to be wider than the gap of 0.02.
  sewing->SetTolerance(0.1);
  sewing->Run();
  VyrBody* const sewn = Keep(sewing->GetResult());
  EXPECT_EQ(FindFaults(sewn), "");
  EXPECT_EQ(sewn->GetNbDomains(), 1);
  EXPECT_TRUE(sewn->GetDomain(1)->IsClosed());
}

TEST_F(RunnersTest, NurbsThatArePlanesAndCylindersBecomeSuch) {
  const VyrRawColldouble unit{0, 1};
  const auto makeNurbs = [&](std::vector<VyrMathPoint> poles) {
    return MakeSurfaceBody(*factory_, factory_->CreateNurbsSurface(1, unit, {2, 2}, 1, unit, {2, 2}, poles), 2, 2);
  };
  // The whole pipe is cut in halves, which meet on the seam.
  const VyrRawColldouble knots{0, 1, 2, 3, 4};
  const auto makePipe = [&](const VyrMathAxis& frame) {
    std::vector<VyrMathPoint> poles;
    VyrRawColldouble weights;
    for (const double z : {0, 7}) {
      for (int i = 0; i < 9; ++i) {
        // Nine poles go round in steps of 45 degrees, the last on the first. Even ones lie on the
        // circle, odd ones at the corners of the square around it, sqrt(2) times as far out with
        // weight 1 / sqrt(2). This makes the rational curve of degree 2 an exact circle of radius
        // 3.
        const double angle = i * VyrPI / 4, reach = i % 2 ? std::sqrt(2) : 1;
        poles.push_back(frame.FromFrame(3 * reach * std::cos(angle), 3 * reach * std::sin(angle), z));
        weights.Append(1 / reach);
      }
    }
    // The multiplicities 3, 2, 2, 2, 3 add up to 12, which is 9 poles plus degree 2 plus 1. The
    // poles run round first and up second, as the loops above fill them.
    return MakeSurfaceBody(
        *factory_, factory_->CreateNurbsSurface(2, knots, {3, 2, 2, 2, 3}, 1, unit, {2, 2}, poles, &weights), 2, 1);
  };
  // The two patches differ in one pole: with all four at z = 1 they are flat, with the last raised
  // to z = 2 they are not, and the surface has to stay as it is. The second pipe lies aslant; its
  // directions are neither of unit length nor square to each other, so VyrMathAxis has to make
  // them so for a cylinder to come out.
  const struct {
    VyrBody* body;
    int type;
  } cases[] = {{makePipe(VyrMathAxis()), VyrCylinder::kTypeId},
               {makePipe(VyrMathAxis({1, 2, 3}, {0, 3, 1}, {-2, 0, 1})), VyrCylinder::kTypeId},
               {makeNurbs({{0, 0, 1}, {3, 0, 1}, {1, 4, 1}, {5, 6, 1}}), VyrPlane::kTypeId},
               {makeNurbs({{0, 0, 1}, {3, 0, 1}, {1, 4, 1}, {5, 6, 2}}), VyrNurbsSurface::kTypeId}};
  for (const auto& [body, type] : cases) {
    VyrPersistentBody* const before = Persist(body);
    VyrPersistentBody* const after = VyrTopLightUtil::CallGeoSimplify(before, context_);
    VyrBody* const simple = Plain(after);
    EXPECT_NEAR(MeasureArea(simple), MeasureArea(body), 1e-4);
    for (const VyrFace* const face : CellsOf<VyrFace>(simple)) EXPECT_EQ(face->GetSurface()->GetTypeId(), type);
    VyrListPtrVyrPersistentCell old, now;
    // The faces may get new surfaces but have to keep their identities, with none added or lost.
    before->GetAllCells(old, 2);
    after->GetAllCells(now, 2);
    EXPECT_EQ(now, old);
  }
}

TEST_F(RunnersTest, WiresAreLaidDownAndPartsOfShellsKept) {
  VyrPersistentBody* const floor = Persist(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  VyrKroJournalList journals[4];
  VyrPersistentBody* const high = Persist(MakePolyline(*factory_, {{2, 5, 3}, {8, 5, 3}}));
  EXPECT_NEAR(
      MeasureLength(Plain(VyrTopLightUtil::CallHybProject(high, floor, context_, nullptr, &journals[0], nullptr))), 6,
      1e-6);
  // The wire hangs 0.005 above the floor, within this reach, so its whole length of 10 is laid
  // down.
  const double tolerance = 0.01;
  VyrPersistentBody* const low = Persist(MakePolyline(*factory_, {{0, 5, 0.005}, {10, 5, 0.005}}));
  EXPECT_NEAR(MeasureLength(Plain(VyrTopLightUtil::CallLayDown(low, floor, context_, &journals[1], &tolerance))), 10,
              1e-6);

  VyrPersistentBody* const wall = Persist(MakeSheet(*factory_, {4, -1, -5}, {0, 12, 0}, {0, 0, 10}));
  // The corner at the origin lies on the side of the wall where x < 4, which leaves 4 by 10 = 40.
  const VyrListPtrVyrCell kept{CellAt<VyrVertex>(infra_.GetBodyFromPersistentBody(floor), {0, 0, 0})};
  VyrPersistentBody* const part = VyrTopLightUtil::CallHybSplit(floor, wall, context_, {}, kept, nullptr, &journals[2]);
  EXPECT_NEAR(MeasureArea(Plain(part)), 40, 1e-6);

  VyrPersistentBody* const box = Persist(MakeBox(*factory_, {2, 2, -5}, 3, 4, 10));
  VyrPersistentBody* const skin = Persist(MakeFreeShells(MakeBox(*factory_, {2, 2, -5}, 3, 4, 10)));  // as of a sweep
  // Sheet and volume may come in either order, and the volume may be a solid or only its closed
  // skin. Each time 3 by 4 of the floor lies inside and keeps the floor's identity.
  for (const auto& [first, second] :
       {std::pair(floor, box), std::pair(box, floor), std::pair(floor, skin), std::pair(skin, floor)}) {
    VyrPersistentBody* const inside = VyrTopLightUtil::CallRelimitByVolume(first, second, 1, context_, &journals[3]);
    EXPECT_NEAR(MeasureArea(Plain(inside)), 12, 1e-6);
    EXPECT_EQ(FaceAt(inside, {3, 3, 0}), FaceAt(floor, {3, 3, 0}));
  }
  for (const VyrKroJournalList& journal : journals) EXPECT_TRUE(journal.HasItems());
}

TEST_F(RunnersTest, ABodyFollowsAFaceThatMoves) {
  VyrPersistentBody* const box = Persist(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10)));
  VyrListPtrVyrPersistentFace lid{FaceAt(box, {5, 5, 10})}, none;
  VyrMathTransformation up({}, {0, 0, 2});
  // The walls stretch with the lid: 10 by 10 by 12 = 1200.
  VyrPersistentBody* const higher = VyrTopLightUtil::CallFlexiblePlus(box, lid, up, context_, nullptr);
  EXPECT_NEAR(std::abs(MeasureVolume(Plain(higher))), 1200, 1e-6);
  EXPECT_EQ(FaceAt(higher, {5, 5, 12}), lid[1]);
  EXPECT_FALSE(VyrTopLightUtil::CallFlexiblePlus(box, none, up, context_, nullptr));
}

TEST_F(RunnersTest, CopiesOfFacesAreNewOrStandForTheirOriginals) {
  VyrPersistentBody* const box = Persist(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10)));
  VyrBody* const plain = infra_.GetBodyFromPersistentBody(box);
  VyrListPtrVyrCell faces{CellAt<VyrFace>(plain, {5, 5, 10}), CellAt<VyrFace>(plain, {10, 5, 5})};
  for (const bool keeps : {false, true}) {
    VyrPersistentBody* const skin =
        VyrTopLightUtil::CallTopExtractFace(factory_, level_, context_, {box}, &faces, keeps, VyrBodyFreezeOn);
    EXPECT_EQ(Plain(skin)->GetNbDomains(), 1);
    // The two faces share one edge: 4 + 4 - 1 = 7. They hang together in one domain, whether or
    // not they keep their identities.
    EXPECT_EQ(CellsOf<VyrEdge>(infra_.GetBodyFromPersistentBody(skin)).Size(), 7);
    EXPECT_EQ(FaceAt(skin, {5, 5, 10}) == FaceAt(box, {5, 5, 10}), keeps);
  }
}

TEST_F(RunnersTest, ExtractedCellsKeepTheirIdentities) {
  VyrPersistentBody* const box = Persist(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10)));
  VyrBody* const plain = infra_.GetBodyFromPersistentBody(box);
  VyrFaceHashTable lid;
  lid.Insert(CellAt<VyrFace>(plain, {5, 5, 10}));
  const VyrListPtrVyrCell listed{lid.Get(1)};
  // isRest turns the choice round: the lid alone has 100, the five other faces 500. The lid may be
  // named by a hash table or a list, for persistent and for plain bodies, with the same outcome.
  for (const bool isRest : {false, true}) {
    VyrKroJournalList journals[3];
    VyrPersistentBody* const skins[] = {
        VyrTopLightUtil::CallExtractCells(box, lid, context_, isRest, nullptr, &journals[0]),
        VyrTopLightUtil::CallExtractCells(box, listed, context_, isRest, nullptr, nullptr),
        VyrTopLightUtil::CallFastExtractCells(box, lid, context_, 0, isRest, &journals[1])};
    for (VyrPersistentBody* const skin : skins) {
      EXPECT_NEAR(MeasureArea(Plain(skin)), isRest ? 500 : 100, 1e-6);
      EXPECT_NEAR(AreaOf(skin, FaceAt(box, {5, 5, 10})), isRest ? 0 : 100, 1e-6);
    }
    VyrBody* const copies[] = {
        VyrTopLightUtil::CallExtractCells(plain, listed, context_, isRest, nullptr, &journals[2]),
        VyrTopLightUtil::CallExtractCells(level_, plain, lid, isRest, nullptr, nullptr)};
    for (VyrBody* const copy : copies) EXPECT_NEAR(MeasureArea(Keep(copy)), isRest ? 500 : 100, 1e-6);
    for (const VyrKroJournalList& journal : journals) EXPECT_TRUE(journal.HasItems());
  }
  VyrListPtrVyrBody parts{plain, Keep(MakeSheet(*factory_, {20, 0, 0}, {1, 0, 0}, {0, 2, 0}))};
  // The box and the loose sheet add up to 600 + 2, though they do not touch. A null among the
  // parts gives null here, where CallAssembleShell throws.
  EXPECT_NEAR(MeasureArea(Keep(VyrTopLightUtil::CallFastAssemble(parts, context_))), 602, 1e-6);
  parts.Append(nullptr);
  EXPECT_FALSE(VyrTopLightUtil::CallFastAssemble(parts, context_));
  EXPECT_FALSE(VyrTopLightUtil::CallExtractCells(plain, {}, context_, 0, nullptr, nullptr));
}
