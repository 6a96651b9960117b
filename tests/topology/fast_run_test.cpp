/*
 * Checks what a finished run tells about its cells when its input body, its result body and its
 * journal are read together. The fixture builds both bodies from numbered corners, so faces that
 * name the same two corners share the edge between them. The tests compare the bodies cell by
 * cell, follow cells and domains to their images through the journal, and gather connected edges
 * into components with the faces created on them.
 */
#include <gtest/gtest.h>

#include "BareCells.h"
#include "FactoryGuard.h"
#include "VyrAssocTable.h"
#include "VyrConnexComponentManager.h"
#include "VyrContextForFastRunExt.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrKroContainer.h"
#include "VyrKroJournalList.h"
#include "VyrLoop.h"
#include "VyrPAD.h"
#include "VyrShell.h"
#include "VyrSuperJournalForFastRun.h"

namespace {

// An old run on two squares side by side: it has kept the left one, cut the right one along its diagonal and added a
// triangle above the left one.
class FastRunTest : public testing::Test {
protected:
  FastRunTest() {
    journal_->ReportModification({right_}, {lower_, upper_});
    // The origin given here is an edge, so added_ counts as created and brings no face into the
    // list of origin faces.
    journal_->ReportCreation({cells_.Edge(4, 5)}, added_);
  }
  ~FastRunTest() override { CloseFactoryOfBodies(factory_); }

  VyrBody* Body(const VyrListPtrVyrCell& faces) {
    VyrBody* const body = factory_->CreateBody();
    VyrShell* const shell = body->CreateShell();
    for (VyrCell* face : faces) shell->AddCell(face);
    body->AddDomain(shell);
    return body;
  }
  template <class Table>
  static VyrListPtrVyrCell List(const Table& table) {
    VyrListPtrVyrCell cells;
    for (VyrCell* cell : table) cells.Append(cell);
    return cells;
  }

  static constexpr int kVertices = 1, kEdges = 4, kFaces = 7;
  // The order of these members matters: the cells need the factory, and the bodies need the faces.
  VyrGeoFactory* factory_ = VyrCreateKroContainer();
  BareCells cells_{factory_->CreateBody()};
  VyrFace *left_ = cells_.Face({1, 2, 5, 4}), *right_ = cells_.Face({2, 3, 6, 5});
  VyrFace *lower_ = cells_.Face({2, 3, 6}), *upper_ = cells_.Face({2, 6, 5}), *added_ = cells_.Face({4, 5, 7});
  VyrBody *input_ = Body({left_, right_}), *result_ = Body({left_, lower_, upper_, added_});
  VyrRef<VyrKroJournalList> journal_ = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList);
};

TEST_F(FastRunTest, BodiesAreComparedByTheirCellsDownToADimension) {
  VyrPAD comparison(input_, result_);
  // This stops at the faces, so the new edges are not counted yet; the second run of the same
  // object goes down to the vertices.
  comparison.SetDimensionToGo(2);
  comparison.Run();
  EXPECT_EQ(0, comparison.GetCount(1, kEdges));
  comparison.SetDimensionToGo(0);
  comparison.Run();
  EXPECT_EQ((VyrListPtrVyrCell{lower_, upper_, added_}), comparison.GetElements(1, kFaces));
  EXPECT_EQ(VyrListPtrVyrCell{right_}, comparison.GetElements(-1, kFaces));
  // The new edges are 2-6, 5-7 and 7-4. None is lost, since the two triangles still use all four
  // sides of right_, and corner 7 is the one new vertex.
  EXPECT_EQ(3, comparison.GetCount(1, kEdges));
  EXPECT_EQ(0, comparison.GetCount(-1, kEdges));
  EXPECT_EQ(1, comparison.GetCount(1, kVertices));
  EXPECT_TRUE(comparison.Is(left_->GetDomain(1), 0));
  EXPECT_TRUE(comparison.Is(input_->GetDomain(1), -1));
}

TEST_F(FastRunTest, TheOldJournalTellsImagesOfCellsAndDomains) {
  VyrPAD comparison(input_, result_);
  comparison.Run();
  VyrSuperJournalForFastRun images(journal_.get(), &comparison, nullptr);
  images.Compute(0);
  const std::pair<VyrTopology*, VyrListPtr<VyrTopology>> cases[] = {
      {left_, {left_}},
      {right_, {lower_, upper_}},
      {right_->GetDomain(1), {lower_->GetDomain(1), upper_->GetDomain(1)}},
      {input_->GetDomain(1), {result_->GetDomain(1)}}};
  for (const auto& [original, expected] : cases) {
    ASSERT_NE(nullptr, images.LocateItem(original)) << original->GetTypeName();
    EXPECT_EQ(expected, *images.LocateItem(original)) << original->GetTypeName();
  }

  VyrContextForFastRunExt context;
  context.SetRuns({input_}, {Body({left_})}, {result_}, {journal_.get()});
  EXPECT_EQ(VyrListPtrVyrCell{right_}, List(*context.GetOrigineFacesFromJournal()));
  EXPECT_EQ((VyrListPtrVyrCell{lower_, upper_}), List(*context.GetModifiedFacesFromJournal()));
  EXPECT_EQ(VyrListPtrVyrCell{added_}, List(*context.GetCreatedFacesFromJournal()));
  context.ComputeMultiPAD(1, false);
  EXPECT_EQ(VyrListPtrVyrCell{right_}, context.GetMultiPAD()->GetCells(1, -1, kFaces));
}

TEST_F(FastRunTest, ConnectedEdgesMakeAComponentWithTheirCreatedFaces) {
  VyrEdge *const top = cells_.Edge(4, 5), *const side = cells_.Edge(5, 7), *const apart = cells_.Edge(2, 3);
  VyrDrawerCollector connexions;
  connexions[top].Insert(side);
  connexions[side].Insert(top);
  // Looking up the key is enough to enter it, with no neighbours, so this edge makes a second
  // component, which does not survive RemoveDegeneratedComponents.
  connexions[apart];
  VyrFaceHashTable created;
  created.Insert(added_);
  VyrConnexComponentManager components, touched;
  components.ComputeConnexComponentsWithConnexions(&connexions, &created);
  EXPECT_EQ(2, components.GetCount());
  components.RemoveDegeneratedComponents();
  ASSERT_EQ(1, components.GetCount());
  EXPECT_EQ((VyrListPtrVyrCell{top, side}), List(components.GetComponentOf(added_)->GetEdges()));
  // lower_ shares just the edge 2-3 with the connexions, and the component of that edge is gone.
  // left_ has the edge 4-5 and so touches the component that remains.
  components.GetTouchedComponents(lower_, touched);
  EXPECT_TRUE(touched.IsEmpty());
  components.GetTouchedComponents(left_, touched);
  EXPECT_EQ(1, touched.GetCount());
}

}  // namespace
