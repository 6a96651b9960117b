// Contacts between ribs and their supports: what they tell about the link cell, and what they leave behind.
#include "JoinedSheets.h"
#include "VyrSupContact.h"

#include "PlaneRib.h"
#include "TestBodies.h"
#include "VyrErrors.h"
#include "VyrMacroPoint.h"
#include "VyrMathConstants.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrTopologicalOperator.h"

namespace {

// Places contacts on edges, faces and vertices of small bodies and compares what they tell with
// values known from the shape. A contact joins an end vertex, a link cell, a track cell and a base
// cell, of which some may be null, and a type that says how it lies on the link. SetSupport hands
// a body to the macro tool and returns the support domain, whose cells the contacts have to use. A
// contact can also mark its base face as cut through a helper edge, and that mark may not outlive
// it.
class SupportContact : public PlaneRibTest {
protected:
  // The support as the rib sees it, in the creation body.
  VyrDomain* SetSupport(VyrBody* body) {
    SetSupports({Keep(body)});
    return macroTool_->GetSupportDomain(1);
  }
  VyrDomain* SetBox() { return SetSupport(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10)); }
};

}  // namespace

TEST_F(SupportContact, TellsHowSharpItsLinkIs) {
  struct Case {
    const char* name;
    VyrBody* body;
    VyrMathPoint face, edge;
    short sharpness;
    double angle;
  };
  // A right angle has sharpness 1, a smooth passage sharpness 2 and the angle 0. The bend has both
  // kinds, so the answer must come from the link edge and not from the body.
  const Case cases[] = {
      {"box", MakeBox(*factory_, {0, 0, 0}, 10, 10, 10), {5, 5, 10}, {10, 5, 10}, 1, VyrPI / 2},
      {"floor and round", MakeBend(*factory_), {5, 4, 0}, {10, 4, 0}, 2, 0},
      {"wall and roof", MakeBend(*factory_), {15, 4, 10}, {15, 4, 15}, 1, VyrPI / 2},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    const VyrDomain* const shell = SetSupport(c.body);
    VyrFace* const face = CellAt<VyrFace>(shell, c.face);
    VyrEdge* const edge = CellAt<VyrEdge>(shell, c.edge);
    VyrSupContact contact(edge->GetStartVertex(), edge, nullptr, face, VyrSupContact::kOnLink);
    VyrTopSharpness sharpness;
    // No angle is negative, so a value that was never written would show.
    double angle = -1;
    ASSERT_TRUE(contact.EvalSharpnessOnLink(macroTool_.get(), sharpness, angle));
    EXPECT_EQ(sharpness.sharpness, c.sharpness);
    EXPECT_NEAR(angle, c.angle, 1e-6);
    ASSERT_TRUE(contact.EvalGlobalSharpnessOfLink(macroTool_.get(), sharpness));
    EXPECT_EQ(sharpness.sharpness, c.sharpness);
    // With type 0 the contact no longer lies on its link, and there is no sharpness to tell.
    contact.SetContactType(0);
    EXPECT_FALSE(contact.EvalSharpnessOnLink(macroTool_.get(), sharpness, angle));
  }
}

TEST_F(SupportContact, MeasuresTheAngleAtWhichATrackArrives) {
  const double height = std::sqrt(3.0) / 2;
  const struct {
    VyrMathPoint end;
    // The link runs from (1, 0, 0) to the origin, the track from there to the end. The angle is
    // taken between lines, not directions: the track to (0.5, h, 0) turns by 120 degrees but
    // counts as 60, like the one to (-0.5, h, 0).
    double angle;
  } cases[] = {{{-0.5, height, 0}, VyrPI / 3}, {{0.5, height, 0}, VyrPI / 3}, {{0, 1, 0}, VyrPI / 2}, {{-1, 0, 0}, 0}};
  for (const auto& c : cases) {
    const VyrBody* const wire = Keep(MakePolyline(*factory_, {{1, 0, 0}, {0, 0, 0}, c.end}));
    // These lists count from 1, so edges 1 and 2 are the two pieces of the wire.
    const auto edges = CellsOf<VyrEdge>(wire);
    VyrSupContact contact(edges[1]->GetEndVertex(), edges[1], edges[2], nullptr, VyrSupContact::kOnLink);
    double angle = -1;
    VyrMathVector normal;
    ASSERT_TRUE(contact.EvalAngleOfIncidence(angle, &normal));
    EXPECT_NEAR(angle, c.angle, 1e-9);
    // The normal is not of unit length but as long as the sine of the angle, hence zero where the
    // track goes straight on.
    EXPECT_NEAR(normal.Norm(), std::sin(c.angle), 1e-9);
    contact.SetTrackCell(nullptr);
    EXPECT_FALSE(contact.EvalAngleOfIncidence(angle));
  }
}

TEST_F(SupportContact, KnowsItsPlaceOnItsCells) {
  const VyrDomain* const shell = SetSupport(MakeCylinder(*factory_, {}, 5, 10));
  for (VyrFace* const face : CellsOf<VyrFace>(shell)) {
    for (VyrEdge* const edge : CellsOf<VyrEdge>(face)) {
      const VyrSupContact contact(edge->GetEndVertex(), edge, nullptr, face, VyrSupContact::kOnLink);
      const VyrMathPoint place = edge->GetEndVertex()->GetMathPoint();
      VyrCrvParam onEdge;
      VyrSurParam onFace;
      contact.GetCrvParam(edge, onEdge);
      contact.GetSurParam(level_, face, onFace);
      // Parameters on edge and face are checked through the points they lead to, which must both
      // be the end vertex. This needs no knowledge of how the curves and surfaces are
      // parametrized.
      EXPECT_NEAR(edge->GetCurve()->EvalPoint(onEdge).DistanceTo(place), 0, 1e-6);
      EXPECT_NEAR(face->GetSurface()->EvalPoint(onFace).DistanceTo(place), 0, 1e-6);
      EXPECT_EQ(contact.GetLinkCellSideVsBaseCell(), edge->GetSideInFace(face));
      // Where cells meet without a gap the resolution is returned, not 0. The contact that has
      // only a vertex gives the same.
      EXPECT_EQ(contact.EvalGapOnLink(level_), factory_->GetResolution());
      EXPECT_EQ(VyrSupContact(edge->GetEndVertex()).EvalGapOnLink(level_), factory_->GetResolution());
    }
  }
  // Without any cell there is nothing to measure, and only then is the gap 0.
  EXPECT_EQ(VyrSupContact().EvalGapOnLink(level_), 0);
}

TEST_F(SupportContact, TellsTheGapBetweenJoinedSheets) {
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0})),
                           Keep(MakeSheet(*factory_, {10.05, 0, 0}, {10, 0, 0}, {0, 10, 0}))};
  const VyrBody* const joined = Keep(JoinSheets(sheets, 0.1));
  VyrEdge* const common = CellAt<VyrEdge>(joined, {10, 5, 0});
  VyrEdge* const border = CellAt<VyrEdge>(joined, {0, 5, 0});
  VyrVertex* const end = common->GetStartVertex();
  EXPECT_NEAR(VyrSupContact(end, common, nullptr, nullptr, VyrSupContact::kOnLink).EvalGapOnLink(level_), 0.05, 1e-6);
  EXPECT_NEAR(VyrSupContact(end, end, nullptr, nullptr, VyrSupContact::kOnLink).EvalGapOnLink(level_), 0.05, 1e-6);
  EXPECT_EQ(VyrSupContact(border->GetStartVertex(), border, nullptr, nullptr, 16).EvalGapOnLink(level_),
            factory_->GetResolution());
}

// The helper edge marks its face as cut. Whatever ends it has to take the mark back.
TEST_F(SupportContact, WithdrawsTheCutOfItsHelperEdge) {
  const VyrDomain* const shell = SetBox();
  VyrFace* const face = CellAt<VyrFace>(shell, {5, 5, 10});
  VyrEdge* const edge = CellAt<VyrEdge>(shell, {10, 5, 10});
  VyrTopologicalOperator& op = macroTool_->GetTopologicalOperator();
  // Counts the cells that cut the face according to the operator, which is where a forgotten mark
  // would remain.
  const auto countCuts = [&] {
    VyrListPtrVyrCell cuts;
    op.DumpCutting(face, cuts);
    return cuts.Size();
  };
  using Contact = std::unique_ptr<VyrSupContact>;
  const struct {
    const char* name;
    // Takes the pointer by reference, because one of the cases deletes the contact itself.
    std::function<void(Contact&)> end;
  } cases[] = {{"deleted", [](Contact& contact) { contact.reset(); }},
               {"cleared", [](Contact& contact) { contact->Clear(); }},
               {"withdrawn alone", [](Contact& contact) { contact->UnsetCuttingOnEdgeForEV(); }},
               {"set anew", [](Contact& contact) { contact->Set(nullptr, nullptr, nullptr, nullptr, 0, false); }},
               {"overwritten", [](Contact& contact) { *contact = VyrSupContact(); }}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VyrCrvParam start, end, middle;
    edge->GetEndParams(start, end);
    middle.SetParam(0.5, start, end);
    // The vertex lies in the middle of the edge, tied to its curve by a macro point, and not at
    // one of the ends that the box already has.
    VyrVertex* const vertex = body_->CreateVertex(
        factory_->CreateMacroPoint({factory_->CreatePointOnEdgeCurve(edge->GetCurve(), edge->GetCurve(), middle)}));
    auto contact = std::make_unique<VyrSupContact>(vertex, edge, nullptr, face, VyrSupContact::kOnLink);
    // Only this call makes the cut; the contact alone leaves the face as it was.
    contact->AddRefOnEndVertex(macroTool_.get(), true);
    EXPECT_EQ(countCuts(), 1);
    EXPECT_FALSE(vertex->IsDeleted());
    {
      // The helper edge stays with the original. If the copy shared it, clearing the copy would
      // take the cut away too early.
      VyrSupContact copy(*contact);
      copy.Clear();
    }
    EXPECT_EQ(countCuts(), 1);
    c.end(contact);
    // All cases use the same face, so a mark left by one would also spoil the counts of the next.
    EXPECT_EQ(countCuts(), 0);
  }
}

TEST_F(SupportContact, RefusesCellsThatAreGone) {
  VyrBody* const body = Keep(factory_->CreateBody());
  VyrVertex* const vertex = body->CreateVertex();
  VyrSupContact contact(vertex);
  // The contact still refers to the removed vertex. Each way of changing it has to throw, while
  // its destructor at the end of the test must get by without doing so.
  factory_->Remove(vertex);
  EXPECT_THROW(contact.SetEndVertex(nullptr), QuillonInternalError);
  EXPECT_THROW(contact = VyrSupContact(), QuillonInternalError);
  EXPECT_THROW(contact.Clear(), QuillonInternalError);
}

// Places follow the nuplet, also where its track edge runs against it.
TEST_F(SupportContact, LiesOnTheTrackOfANuplet) {
  SetSupport(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  for (const int orientation : {1, -1}) {
    SCOPED_TRACE(orientation);
    VyrEdgeCurve* const curve = CreateTrack(1, {2, 3, 0}, {6, 3, 0});
    const auto nuplet = CreateNuplet(new LineGeoNuplet({curve}));
    VyrEdge* const track = body_->CreateEdge(curve, 1);
    BoundEdge(body_, track, curve->GetLimits().GetLow(), curve->GetLimits().GetHigh());
    nuplet->SetOrientation(orientation);
    nuplet->AddTrack(track, 1, false);
    // The ratio runs along the nuplet, not along the curve from x = 2 to x = 6. At 0.25 the place
    // is x = 3 with orientation 1 and x = 5 with -1.
    for (const double t : {0., 0.25, 1.}) {
      VyrSupContact contact(nuplet.get(), 1, t);
      EXPECT_EQ(contact.GetLinkCell(), track);
      EXPECT_EQ(contact.GetBaseCell(), GetFace(1));
      EXPECT_NEAR(contact.GetEndVertex()->GetMathPoint().GetX(), orientation == 1 ? 2 + 4 * t : 6 - 4 * t, 1e-6);
      // At 0 and 1 the contact takes the end vertices that the nuplet already has, in between it
      // gets another.
      EXPECT_EQ(contact.GetEndVertex() == nuplet->GetEndVertex(-1, 1), t == 0);
      EXPECT_EQ(contact.GetEndVertex() == nuplet->GetEndVertex(1, 1), t == 1);
      // Only the vertex in between belongs to the contact alone; the others are still needed by
      // the nuplet.
      if (t == 0.25) contact.DestroyVertex();
    }
  }
}
