// What stands between nuplets where they meet at vertices of their supports.
#include "NupletCuts.h"
#include "PlaneRib.h"
#include "TestBodies.h"
#include "VyrArrayOfNupletsLists.h"
#include "VyrMacroPoint.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrTopologicalOperator.h"

namespace {

// Sets up nuplets by hand around the corners and edges of one square face and checks what is done
// between them. The first test lets two outside tracks meet at a corner and expects a nuplet to be
// inserted whose track is that vertex. The second gives the tool a contact and checks whether the
// previous nuplet keeps its own contact when a new one is made. Both read the previous nuplet from
// the tool, so it has to be set before the call.
class FlatSolutions : public PlaneRibTest {
protected:
  // A line outside the face, from one place to another.
  std::unique_ptr<VyrTopRibNuplet> CreateOutside(const VyrMathPoint& from, const VyrMathPoint& to) {
    auto nuplet = CreateNuplet(new LineGeoNuplet({CreateTrack(1, from, to)}));
    nuplet->GetGeoNuplet()->SetCommonTrackOrientation(1);
    // The sense of the solution is set before the raw tracks are made from it.
    EXPECT_TRUE(static_cast<LineNuplet&>(*nuplet).CreateRawTracks(1, false));
    nuplet->SetSolType(VyrTopRibSupport::kOutside);
    return nuplet;
  }
  // The vertex lies on the edge, too.
  void PutOn(VyrEdge* edge, VyrVertex* vertex) {
    VyrEdgeCurve* const curve = edge->GetCurve();
    VyrCrvParam at;
    at.SetParam(0.5, edge->GetLimits());
    macroTool_->GetTopologicalOperator().SplitVertex(body_, edge, vertex,
                                                     factory_->CreatePointOnEdgeCurve(curve, curve, at));
  }
};

}  // namespace

TEST_F(FlatSolutions, PassThroughTheVertexWhereTheyMeet) {
  SetSupports({Keep(MakeSheet(*factory_, VyrMathO, {5, 0, 0}, {0, 5, 0}))});
  // Both tracks lie on the line x + y = 10, which touches the square from 0 to 5 at its corner (5,
  // 5) alone.
  auto previous = CreateOutside({3, 7, 0}, {5, 5, 0}), next = CreateOutside({5, 5, 0}, {7, 3, 0});
  VyrVertex* const vertex = previous->GetEndVertex(1, 1);
  auto *const top = CellAt<VyrEdge>(GetFace(1), {2.5, 5, 0}), *const right = CellAt<VyrEdge>(GetFace(1), {5, 2.5, 0});
  PutOn(top, vertex);
  // With the vertex on both edges, the way can lead from the top edge through the vertex to the
  // right one.
  PutOn(right, vertex);
  // The previous nuplet arrives linked to the top edge, so the other edge at the vertex is the one
  // to go on with.
  previous->SetLinkCell(1, top, 1);
  previous->SetContactType(1, VyrSupContact::kOnLink, 1);
  macroTool_->GetTool()->SetPrevNuplet(previous.get());

  const auto nuplet = CreateNuplet(nullptr);
  VyrArrayOfNupletsLists lists;
  lists.AppendSize(1);
  lists.AddNextList();
  // Ownership passes to the list here; CleanNuplets at the end of the test disposes of these two
  // and of the inserted one.
  lists.GetLastList() = {previous.release(), next.release()};
  InsertDegeneratesForFlatSolutions(*nuplet, 1, lists);
  ASSERT_EQ(lists.GetNbNupletsInList(1), 3);
  // The new nuplet stands second, between the two that were given.
  VyrTopRibNuplet& between = *lists.GetNupletInList(1, 2);
  EXPECT_EQ(between.GetTrack(1), vertex);
  EXPECT_EQ(between.GetGlobalSolType(), VyrTopRibSupport::kInside);
  EXPECT_EQ(between.GetLinkCell(1, 1), right);
  // Only the side towards the next nuplet has a link.
  EXPECT_EQ(between.GetLinkCell(-1, 1), nullptr);
  EXPECT_TRUE(between.IsTransition());
  lists.CleanNuplets(0, true);
}

// The tool's contact there lies on another edge; the new nuplet found its vertex.
TEST_F(FlatSolutions, ForgetTheContactBeforeANewVertex) {
  SetSupports({Keep(MakeSheet(*factory_, VyrMathO, {5, 0, 0}, {0, 5, 0}))});
  const VyrListPtrVyrEdge edges = VyrCellsOf<VyrEdge>(GetFace(1));
  VyrVertex *const end = edges[1]->GetEndVertex(), *const other = edges[1]->GetStartVertex();
  const struct {
    VyrVertex* end;
    // If the new vertex is the one of the tool's contact, the contact of the previous nuplet is
    // emptied. At the other end of the edge it stays as it was.
    int expected;
  } cases[] = {{end, VyrSupContact::kEmpty}, {other, VyrSupContact::kOnLink}};
  for (const auto& c : cases) {
    const auto previous = CreateNuplet(nullptr), nuplet = CreateNuplet(nullptr), made = CreateNuplet(nullptr);
    for (VyrTopRibNuplet* const one : {previous.get(), nuplet.get(), made.get()})
      one->SetSupport(1, {edges[1], 1, 1, 0});
    made->AddTrack(c.end, 1, false);
    for (VyrTopRibNuplet* const one : {previous.get(), made.get()}) {
      one->SetContactType(1, VyrSupContact::kOnLink, 1);
      one->SetLinkCell(1, c.end, 1);
    }
    VyrTopRibTool& tool = *macroTool_->GetTool();
    auto contacts = std::make_unique<VyrSupContact[]>(1);
    // The contact lies at the end of the first edge, but is linked to the second one.
    contacts[0] = VyrSupContact(end, edges[2], nullptr, edges[1], VyrSupContact::kOnLink);
    tool.SetInitContact(std::move(contacts));
    tool.SetPrevNuplet(previous.get());
    VyrArrayOfNupletsLists lists;
    lists.AppendSize(1);
    lists.AddNextList();
    // The list only borrows this nuplet, which still belongs to made, so the lists are not cleaned
    // here.
    lists.GetLastList().Append(made.get());
    UpdateCuttingForPropagation(*nuplet, 1, lists);
    EXPECT_EQ(previous->ReadContactType(1, 1), c.expected);
    // The tool still points to the previous nuplet, which is destroyed at the end of this pass.
    tool.Clear();
  }
}
