/*
 * Checks the helpers that turn skins over, find their borders and build bodies from chosen faces,
 * edges, lines and planes. Results are judged by measures worked out by hand from simple shapes.
 * Plain results go through Sound, persistent ones through Plain, which first asks infra_ for the
 * plain body. Both therefore check for faults and keep the body before it is measured.
 */
#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "QuillonPersistent.h"
#include "TestBodies.h"
#include "VyrAssocTable.h"
#include "VyrErrors.h"
#include "VyrKroJournalList.h"
#include "VyrLine.h"
#include "VyrMathPlane.h"

namespace {

class BodyBuildingTest : public CellsTest {
protected:
  VyrBody* Plain(VyrPersistentBody* body) { return Sound(infra_.GetBodyFromPersistentBody(body)); }
  // Throws on null, because the calls around it measure the body at once. A fault is only
  // recorded, so the test goes on and still compares the measure.
  VyrBody* Sound(VyrBody* body) {
    if (!body) throw std::runtime_error("no result");
    EXPECT_EQ(FindFaults(body), "");
    return Keep(body);
  }
  // Normal of the first face, as its shell sees it.
  static VyrMathVector GetNormal(const VyrBody* body) {
    // GetCell sets this to the side on which the shell uses the face. A sense of -1 flips the
    // surface normal, so turning either the shell or the face shows up in the result.
    short sense = 1;
    auto* const face = static_cast<VyrFace*>(ShellOf(const_cast<VyrBody*>(body))->GetCell(1, &sense));
    VyrSurParam at;
    VyrMathVector normal;
    face->GetInnerParam(at);
    face->EvalNormal(at, normal);
    return normal * sense;
  }

  // Must stay above context_, which is built from it: members are initialised in the order of
  // declaration.
  VyrPersistentCellInfra infra_{*factory_, level_};
  VyrqmoPersistentContext context_{factory_, level_, infra_};
};

}  // namespace

TEST_F(BodyBuildingTest, SkinsAreTurnedOver) {
  VyrBody* const sheet = Keep(MakeHoledSheet(*factory_, 20, 10, 2));
  VyrPersistentBody* const skin = infra_.CreatePersistentBody(sheet);
  VyrListPtrVyrPersistentCell before, after;
  skin->GetAllCells(before, 2);
  // Both ways of turning must reverse the normal seen from the shell, and both must keep the area
  // and the persistent faces. Each starts again from the same skin, not from the other's result.
  for (const auto turn :
       {&VyrTopLightUtil::CallInvertShellOrientation, &VyrTopLightUtil::InvertFaceVsSurfaceOrientation}) {
    VyrPersistentBody* const turned = turn(skin, context_);
    VyrBody* const plain = Plain(turned);
    EXPECT_NEAR(GetNormal(plain) * GetNormal(sheet), -1, 1e-9);
    EXPECT_NEAR(MeasureArea(plain), MeasureArea(sheet), 1e-6);
    after.RemoveAll();
    turned->GetAllCells(after, 2);
    EXPECT_EQ(after, before);
  }
}

TEST_F(BodyBuildingTest, WiresBoundTheFirstSkin) {
  VyrPersistentBody* const small =
      infra_.CreatePersistentBody(Keep(MakeSheet(*factory_, {0, 0, 0}, {1, 0, 0}, {0, 2, 0})));
  VyrPersistentBody* const large = infra_.CreatePersistentBody(Keep(MakeHoledSheet(*factory_, 20, 10, 2)));
  VyrPersistentBody* const both =
      VyrTopLightUtil::CreatePersistentBodyByMergingPersistentBodyList({small, large}, context_, 0, nullptr);
  Keep(infra_.GetBodyFromPersistentBody(both));
  VyrPersistentBody* const wires = VyrTopLightUtil::ComputeBoundingWires(both, context_);
  // The first skin is 1 by 2, so its border is 2 * (1 + 2) = 6. The large sheet, merged second,
  // adds nothing, and the loop below finds each edge among those of the small one.
  EXPECT_NEAR(MeasureLength(Plain(wires)), 6, 1e-9);
  VyrListPtrVyrPersistentCell edges, ofSmall;
  wires->GetAllCells(edges, 1);
  small->GetAllCells(ofSmall, 1);
  for (VyrPersistentCell* const edge : edges) EXPECT_TRUE(ofSmall.Locate(edge));
  // A list of one is not merged: the body comes back itself, not a copy.
  EXPECT_EQ(VyrTopLightUtil::CreatePersistentBodyByMergingPersistentBodyList({small}, context_, 0, nullptr), small);
}

TEST_F(BodyBuildingTest, BodiesAreMadeOfChosenFaces) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrFaceHashTable lid;
  VyrFace* const top = CellAt<VyrFace>(box, {5, 5, 10});
  // The face is given twice but counted once.
  EXPECT_EQ(VyrTopLightUtil::AddToHashTable({top, top}, lid), 1);
  EXPECT_NEAR(MeasureArea(Sound(VyrTopLightUtil::CallFastCreateBody(factory_, box, lid, 1, 0, 0))), 100, 1e-9);
  // The last argument switches to the faces that are not in the table: five sides of 100 each
  // instead of the lid alone.
  EXPECT_NEAR(MeasureArea(Sound(VyrTopLightUtil::CallFastCreateBody(factory_, box, lid, 1, 0, 1))), 500, 1e-9);
  VyrFaceHashTable all;
  all.Pickout(CellsOf<VyrFace>(box));
  EXPECT_NEAR(MeasureVolume(Sound(VyrTopLightUtil::CallFastCreateBody(factory_, box, all, 1, 1, 0))), 1000, 1e-6);
  // The table holds all six faces, so nothing remains for the complement and the result is null.
  EXPECT_FALSE(VyrTopLightUtil::CallFastCreateBody(factory_, box, all, 1, 1, 1));

  VyrListPtrVyrCell faces = CellsOf<VyrFace>(box);
  VyrRawCollint senses;
  EXPECT_NEAR(MeasureArea(Sound(VyrTopLightUtil::CreateShellsFromFaces(context_, faces, senses, 0))), 600, 1e-9);
  // Edges that meet in a star make no wire.
  VyrListPtrVyrCell star{CellAt<VyrEdge>(box, {5, 0, 0}), CellAt<VyrEdge>(box, {0, 5, 0}),
                         CellAt<VyrEdge>(box, {0, 0, 5})};
  EXPECT_FALSE(VyrTopLightUtil::CreateShellsFromFaces(context_, star, senses, 0));

  VyrListPtrVyrDomain domains;
  VyrRawCollint sides;
  // The box has one shell, so the face bounds one domain, and sides gets its entry at the same
  // index.
  VyrTopLightUtil::GetBoundedDomains(faces[1], box, domains, &sides);
  ASSERT_EQ(domains.Size(), 1);
  EXPECT_EQ(domains[1], ShellOf(box));
  EXPECT_EQ(sides[1], -1);
}

TEST_F(BodyBuildingTest, PlanesAndLinesBecomeBodies) {
  VyrLine* const line = Keep(factory_->CreateLine(VyrMathPoint(0, 0, 0), VyrMathPoint(3, 4, 0)));
  EXPECT_NEAR(MeasureLength(Sound(VyrTopLightUtil::CreateBodyFromLine(factory_, level_, line))), 5, 1e-9);
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 20, 30));
  VyrMathPlane plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0});
  EXPECT_NEAR(MeasureArea(Sound(VyrTopLightUtil::CreateBodyFromMathPlane(factory_, level_, plane, box, 0))), 200, 1e-6);
  // With the last argument at 1 the sheet reaches beyond the 10 by 20 section of the box: 3200 is
  // 16 times 200. Without a box, as below, it has no limits at all.
  EXPECT_NEAR(MeasureArea(Sound(VyrTopLightUtil::CreateBodyFromMathPlane(factory_, level_, plane, box, 1))), 3200,
              1e-6);
  EXPECT_TRUE(Keep(VyrTopLightUtil::CreateBodyFromMathPlane(factory_, level_, plane))->IsInfinite());
}

TEST_F(BodyBuildingTest, AChainTellsHowItRunsThroughItsEdges) {
  // Round the square, whose sides do not all run the same way.
  VyrBody* const fan = Keep(MakePolyline(*factory_, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}));
  VyrListPtrVyrEdge edges = CellsOf<VyrEdge>(fan);
  for (const bool isBackwards : {false, true}) {
    VyrCellHashTable chain;
    // Backwards the edges go in as 3, 2, 1, so the chain runs against each of them and all
    // orientations become -1.
    for (int i = 1; i <= 3; ++i) chain.Insert(edges[isBackwards ? 4 - i : i]);
    VyrHashTableWithIntAssoc orientations;
    // An entry from before, which must be gone afterwards: the size checked below is 3, not 4.
    orientations.Insert(fan, 7);
    VyrTopLightUtil::SetOrientationToOrderedEdgeHT(chain, orientations);
    ASSERT_EQ(orientations.Size(), 3);
    for (int i = 1; i <= 3; ++i) EXPECT_EQ(orientations.Get(i), isBackwards ? -1 : 1);
  }
}
