/*
 * Checks which cells the journal names as origins of the edges that a plate cuts into a cube, and
 * whether they count as created or modified. The tests write the journal from the cutting body or
 * through a parted copy, name the cube and the plate as inputs to VyrTopJournalTools, let it
 * rework the items, and look the edges up by their middle points.
 */
#include "CellsTest.h"
#include "Cutting.h"
#include "NewTopoProtectedUtilities.h"
#include "TestBodies.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopCutting.h"
#include "VyrTopJournalTools.h"

namespace {

// The plate enters the cube along the edge x = y = 0, crosses floor and roof, and leaves through the wall x = 10.
class CutJournals : public FactoryTest {
protected:
  VyrBody* Intersect() {
    VyrTopBooleanOperator intersect(factory_);
    VyrBody* const cutting = Keep(intersect.IntersectShells(cube_, plate_, nullptr, nullptr, 0, nullptr));
    VyrTopCutting::DesactivateCutting(cutting);
    return cutting;
  }
  // Exactly one item has made the cell.
  void ExpectItem(const VyrGeometry* cell, int type, const std::set<VyrGeometry*>& parents) {
    // An item belongs to the cell if the cell is among its last objects. Parents are compared as
    // sets, so neither their order nor repeats matter.
    VyrListPtr<VyrKroJournal> items;
    VyrTopJournalTools::GetAllItemsWithoutTass(&journal_, items);
    int count = 0;
    for (VyrKroJournal* item : items) {
      VyrListPtrVyrGeometry firsts, lasts;
      item->GetItem()->GetFirstObjs(firsts);
      item->GetItem()->GetLastObjs(lasts);
      if (std::find(lasts.begin(), lasts.end(), cell) == lasts.end()) continue;
      ++count;
      EXPECT_EQ(item->GetType(), type);
      EXPECT_EQ(std::set<VyrGeometry*>(firsts.begin(), firsts.end()), parents);
    }
    EXPECT_EQ(count, 1);
  }
  // The edges across faces are created from these and the plate's.
  void ExpectCrossings(VyrBody* body) {
    // The plate follows y = x / 2, so on floor and roof the edge runs from (0, 0) to (10, 5), with
    // its middle at (5, 2.5). The second point of a pair finds the cube's face.
    const std::pair<VyrMathPoint, VyrMathPoint> middles[] = {
        {{5, 2.5, 0}, {5, 5, 0}}, {{5, 2.5, 10}, {5, 5, 10}}, {{10, 5, 5}, {10, 5, 5}}};
    for (const auto& [edge, face] : middles) {
      ExpectItem(CellAt<VyrEdge>(body, edge), VyrKroJournal::Creation,
                 {CellAt<VyrFace>(cube_, face), VyrCellsOf<VyrFace>(plate_)[1]});
    }
  }

  VyrBody* const cube_ = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrBody* const plate_ = Keep(MakeSheet(*factory_, {-4, -2, -5}, {20, 10, 0}, {0, 0, 20}));
  VyrKroJournalList journal_;
};

TEST_F(CutJournals, WhatIsCreatedOnACellOfItsOwnKindModifiesIt) {
  VyrBody* const cutting = Intersect();
  NewTopoProtectedUtilities::CreateOrdersFromCuttingBody(nullptr, cube_, plate_, cutting, &journal_, 0);
  VyrTopJournalTools tools(&journal_, cutting);
  tools.AddInputCopyBody(cube_);
  tools.AddInputNoCopyBody(plate_);
  // The edge at x = y = 0 lies on an edge of the cube, so it becomes a modification of that edge
  // alone, without the plate as a parent. The crossings lie on faces and stay creations.
  tools.ConvertCreationToModify();
  ExpectItem(CellAt<VyrEdge>(cutting, {0, 0, 5}), VyrKroJournal::Modification, {CellAt<VyrEdge>(cube_, {0, 0, 5})});
  ExpectCrossings(cutting);
}

TEST_F(CutJournals, InnerEdgesOfACutGetTheirOriginsOnce) {
  const CutCopy copy(cube_, Intersect(), &journal_);
  VyrTopJournalTools tools(&journal_, copy.GetBody());
  tools.AddInputCopyBody(cube_);
  tools.AddInputNoCopyBody(plate_);
  // A second call must add nothing, or ExpectItem would count two items for one edge.
  for (int call = 0; call < 2; ++call) {
    tools.ImprintNewInternalEdges();
    ExpectCrossings(copy.GetBody());
  }
  // The edge that was there before is no new one.
  VyrListPtrVyrGeometry origins;
  journal_.FindFirsts(CellAt<VyrEdge>(copy.GetBody(), {0, 0, 5}), origins);
  EXPECT_EQ(origins, VyrListPtrVyrGeometry{CellAt<VyrEdge>(cube_, {0, 0, 5})});
}

}  // namespace
