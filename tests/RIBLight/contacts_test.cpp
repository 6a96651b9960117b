// Where tracks on real bodies end: the cells they meet there, what follows for the next face, and what they cut.
#include "JoinedSheets.h"
#include "NupletComparisons.h"
#include "NupletLinks.h"
#include "NupletTracks.h"
#include "SmallRib.h"
#include "TestBodies.h"
#include "VyrErrors.h"
#include "VyrMathConstants.h"
#include "VyrPlane.h"
#include "VyrTopSharpness.h"
#include "VyrTopologicalOperator.h"

namespace {

// Runs single steps of the rib computation on one face at a time. SetBody chooses the body and the
// upright plane that cuts it, Cut computes the piece of the section on one face, and At finds the
// cells to compare with by a place on them. SetBody has to come first, since the other two work on
// the shell that it sets.
class Contacts : public SectionRibTest {
protected:
  // Plane through a point, upright, that runs along a direction of the floor.
  void SetBody(VyrBody* body, const VyrMathPoint& through, const VyrMathVector& along) {
    // Pieces of the former body go before its shell is replaced, so a pointer that Cut returned
    // must not be used after the next SetBody.
    nuplets_.clear();
    // The plane is given by three points, so the direction needs no unit length, but it must not
    // be upright itself.
    SetShell(Keep(body), Keep(factory_->CreatePlane(through, through + along, through + VyrMathVector(0, 0, 1))));
  }
  VyrBody* JoinSheets(double gap) {
    VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0})),
                             Keep(MakeSheet(*factory_, {10 + gap, 0, 0}, {10, 0, 0}, {0, 10, 0}))};
    // The tolerance has to exceed the gap for the borders to be joined: a gap of 0.05 gives 0.101.
    // The added 0.001 keeps it above zero when there is no gap.
    return ::JoinSheets(sheets, 2 * gap + 0.001);
  }
  template <class T>
  T* At(const VyrMathPoint& place) {
    return CellAt<T>(macroTool_->GetSupportDomain(1), place);
  }
  // The piece of the section that lies inside the face or along its border.
  VyrTopRibNuplet* Cut(const VyrMathPoint& face) {
    VyrTopRibTool& tool = *macroTool_->GetTool();
    VyrTopRibSupport support(At<VyrFace>(face), 1, 1, 0);
    VyrTopRibSupport* supports[] = {&support};
    // This nuplet only carries the support into the computation and is freed on return. The
    // results are separate nuplets, which ComputeNuplets puts into the lists.
    const std::unique_ptr<VyrTopRibNuplet> nuplet(tool.CreateNuplet(supports, 1));
    nuplet->SetTool(&tool);
    VyrArrayOfNupletsLists lists;
    nuplet->ComputeNuplets(1, lists, nullptr);
    VyrTopRibNuplet* inside = nullptr;
    for (int i = 1; i <= lists.GetNbLists(); ++i) {
      for (VyrTopRibNuplet* const piece : lists.GetList(i)) {
        // Every piece is kept, also those outside the face, because the lists hand out plain
        // pointers and someone has to delete them.
        nuplets_.emplace_back(piece);
        // Only the outside bit is tested, so a piece along the border counts as well. If several
        // pieces qualify the last one is returned, and if none does the result is null.
        if (!(piece->GetSolTypeOnSupport(1) & VyrTopRibSupport::kOutside)) inside = piece;
      }
    }
    return inside;
  }
  // The end at which a nuplet is linked to the cell, 0 for none.
  static int GetSideAt(VyrTopRibNuplet& nuplet, const VyrCell* link) {
    for (const int side : {-1, 1}) {
      // The link is compared by identity, so the cell must come from the same shell as the nuplet.
      if (nuplet.GetContactLinkCell(side, 1, VyrTopRibPropagationNormal) == link) return side;
    }
    return 0;
  }

  // Owns what Cut returns. A test that passes a piece on to another owner has to release it here
  // first.
  std::vector<std::unique_ptr<VyrTopRibNuplet>> nuplets_;
};

}  // namespace

TEST_F(Contacts, AreTheBorderCellsAtWhichATrackEnds) {
  const struct {
    const char* name;
    VyrBody* body;
    VyrMathPoint through;
    VyrMathVector along;
    VyrMathPoint face;
    // 1 if the links are edges and 0 if they are vertices. It decides which kind of cell is looked
    // up at the places below.
    int dimension;
    VyrMathPoint links[2];  // in any order
    double gap = 0;
  } cases[] = {
      {"edges of a box",
       MakeBox(*factory_, {0, 0, 0}, 10, 10, 10),
       {0, 4, 0},
       {1, 0, 0},
       {5, 5, 10},
       1,
       {{0, 5, 10}, {10, 5, 10}}},
      {"corners of a box",
       MakeBox(*factory_, {0, 0, 0}, 10, 10, 10),
       {0, 0, 0},
       {1, 1, 0},
       {5, 5, 10},
       0,
       {{0, 0, 10}, {10, 10, 10}}},
      {"ends of an edge",
       MakeBox(*factory_, {0, 0, 0}, 10, 10, 10),
       {10, 0, 0},
       {0, 1, 0},
       {5, 5, 10},
       0,
       {{10, 0, 10}, {10, 10, 10}}},
      {"rims of a cylinder",
       MakeCylinder(*factory_, {}, 5, 10),
       {0, 0, 0},
       {1, 2, 0},
       {0, 5, 5},
       1,
       {{0, 5, 0}, {0, 5, 10}}},
      {"one side of a gap", JoinSheets(0.05), {0, 4, 0}, {1, 0, 0}, {5, 5, 0}, 1, {{0, 5, 0}, {10, 5, 0}}, 0.05},
      {"its other side", JoinSheets(0.05), {0, 4, 0}, {1, 0, 0}, {15, 5, 0}, 1, {{20.05, 5, 0}, {10, 5, 0}}, 0.05},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    SetBody(c.body, c.through, c.along);
    VyrTopRibNuplet* const nuplet = Cut(c.face);
    ASSERT_TRUE(nuplet);
    for (const VyrMathPoint& place : c.links) {
      VyrCell* const link = c.dimension ? static_cast<VyrCell*>(At<VyrEdge>(place)) : At<VyrVertex>(place);
      // The direction of the track is not known beforehand, so the test asks at which end the link
      // lies instead of expecting a certain one.
      const int side = GetSideAt(*nuplet, link);
      ASSERT_NE(side, 0);
      EXPECT_EQ(nuplet->ReadContactType(side, 1), VyrSupContact::kOnLink);
      // Known again and found anew it is the same.
      EXPECT_EQ(nuplet->GetContactLinkCell(side, 1, VyrTopRibPropagationCoarse), link);
      // Emptying the contact also drops the stored link, as the null from GetLinkCell shows. The
      // last call therefore has to find the cell from the geometry again.
      nuplet->SetContactType(side, VyrSupContact::kEmpty, 1);
      EXPECT_FALSE(nuplet->GetLinkCell(side, 1));
      EXPECT_EQ(nuplet->GetContactLinkCell(side, 1, VyrTopRibPropagationNormal), link);
    }
  }
}

// Two pieces on neighbouring faces meet at the common edge; the angle there is seen along the rib.
TEST_F(Contacts, LinkPiecesOnNeighbouringFaces) {
  const struct {
    const char* name;
    VyrBody* body;
    VyrMathPoint through;
    VyrMathVector along;
    VyrMathPoint faces[2], edge;
    // 1 where the faces meet at an angle and 2 where they go on smoothly, judged with an angular
    // tolerance of 0.
    short sharpness;
    double angle;
  } cases[] = {
      {"box",
       MakeBox(*factory_, {0, 0, 0}, 10, 10, 10),
       {0, 4, 0},
       {1, 0, 0},
       {{5, 5, 10}, {10, 5, 5}},
       {10, 5, 10},
       1,
       VyrPI / 2},
      {"floor and round", MakeBend(*factory_), {0, 4, 0}, {1, 0, 0}, {{5, 4, 0}, {13, 4, 2}}, {10, 4, 0}, 2, 0},
      {"joined sheets", JoinSheets(0.05), {0, 4, 0}, {1, 0, 0}, {{5, 5, 0}, {15, 5, 0}}, {10, 5, 0}, 2, 0},
      {"flat roof",
       MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {20, 0, 1}}),
       {0, 4, 0},
       {1, 0, 0},
       {{5, 4, 0}, {15, 4, 0.5}},
       {10, 4, 0},
       1,
       std::atan(0.1)},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    SetBody(c.body, c.through, c.along);
    VyrEdge* const edge = At<VyrEdge>(c.edge);
    VyrTopRibNuplet* nuplets[] = {Cut(c.faces[0]), Cut(c.faces[1])};
    ASSERT_TRUE(nuplets[0] && nuplets[1]);
    int sides[] = {GetSideAt(*nuplets[0], edge), GetSideAt(*nuplets[1], edge)};
    // The common edge is the far end of one piece and the near end of the other, so both tracks
    // run the same way through it.
    EXPECT_EQ(sides[0], -sides[1]);
    EXPECT_EQ(GetBestLinkCell(nuplets[0], sides[0], nuplets[1], sides[1], 1), edge);
    EXPECT_FALSE(GetBestLinkCell(nuplets[0], -sides[0], nuplets[1], sides[1], 1));

    // The sharpness is computed from end 1 of the first nuplet to the start of the second. If the
    // edge lies at end -1 of the first piece, that piece is the later one and the two change
    // places.
    if (sides[0] == -1) std::swap(nuplets[0], nuplets[1]);
    VyrTopSharpness sharpness;
    double angle = -1;
    ASSERT_TRUE(ComputeSharpnessBetweenNupletWithCommonLinkCell(nuplets[0], nuplets[1], 1, 1, sharpness, 0, &angle));
    EXPECT_EQ(sharpness.sharpness, c.sharpness);
    EXPECT_NEAR(angle, c.angle, 1e-6);
    // With a tolerance of 0.2 the flat roof counts as smooth, since atan(0.1) is about 0.0997,
    // while the box with its angle of about 1.57 stays sharp.
    ComputeSharpnessBetweenNupletWithCommonLinkCell(nuplets[0], nuplets[1], 1, 1, sharpness, 0.2, &angle);
    EXPECT_EQ(sharpness.sharpness, c.angle > 0.2 ? 1 : 2);
    // In the wrong order end 1 of the first nuplet is not at the common edge, so there is nothing
    // to measure.
    EXPECT_FALSE(ComputeSharpnessBetweenNupletWithCommonLinkCell(nuplets[1], nuplets[0], 1, 1, sharpness, 0));
  }
}

// The track runs along the edge between two faces. The side to keep tells over which of them the rib goes on, the same
// one at both ends.
TEST_F(Contacts, OfATrackAlongAnEdgeLeadToOneFace) {
  SetBody(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {20, 0, 0}}), {10, 0, 0}, {0, 1, 0});
  // The track lies on the border of this face, not inside it. Cut still returns it, because such a
  // piece is not outside.
  VyrTopRibNuplet* const nuplet = Cut({5, 4, 0});
  VyrListPtrVyrCell faces;
  for (const short keep : {-1, 1}) {
    for (const int side : {-1, 1}) {
      VyrSupContact contact;
      nuplet->GetSupContact(side, VyrTopRibPropagationNormal, 1, &contact);
      int orientation = 0;
      VyrEdge* arrival = nullptr;
      FindEdgeAsLink(side, nuplet, 1, keep, contact, orientation, &arrival);
      EXPECT_EQ(arrival, At<VyrEdge>({10, 4, 0}));
      // The base cell is the face over which the rib goes on. Its link has to be the border edge
      // of that same face at the end of the track, looked up at the middle of the face, x = 5 or
      // 15.
      const double x = contact.GetBaseCell()->GetRepresentativePoint().GetX() > 10 ? 15 : 5;
      EXPECT_EQ(contact.GetLinkCell(), At<VyrEdge>({x, contact.GetEndVertex()->GetMathPoint().GetY(), 0}));
      faces.Append(contact.GetBaseCell());
    }
  }
  // The list counts from 1 and the side to keep is the outer loop, so entries 1 and 2 are the two
  // ends for -1, and entries 3 and 4 those for 1.
  EXPECT_EQ(faces[1], faces[2]);
  EXPECT_EQ(faces[3], faces[4]);
  EXPECT_NE(faces[1], faces[3]);
}

// The piece ends there; the face beyond is cut where its border is met.
TEST_F(Contacts, CutTheFaceBeyondTheirLink) {
  SetBody(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10), {0, 4, 0}, {1, 0, 0});
  VyrTopRibNuplet* const nuplet = Cut({5, 5, 10});
  VyrEdge* const edge = At<VyrEdge>({10, 5, 10});
  VyrFace* const beyond = At<VyrFace>({10, 5, 5});
  const int side = GetSideAt(*nuplet, edge);
  VyrTopologicalOperator& op = macroTool_->GetTopologicalOperator();
  const auto getStatus = [&] { return op.RetrieveCuttingStatus(beyond, edge, 2, nuplet->GetEndVertex(side, 1)); };
  // The status is cleared first, so that the 2 found later can only come from UpdateCutting.
  op.UnsetCutting(beyond, edge, 2, nuplet->GetEndVertex(side, 1));
  EXPECT_EQ(getStatus(), 0);
  UpdateCutting(nuplet, side, nullptr, 0, 0);
  EXPECT_EQ(getStatus(), 2);
  EXPECT_THROW(UpdateCutting(nuplet, side, nullptr, 0, 2), QuillonInternalError);
}

// At a corner the other faces there are cut, but not the one that the track crosses.
TEST_F(Contacts, CutTheFacesAroundACorner) {
  SetBody(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10), {0, 0, 0}, {1, 1, 0});
  VyrTopRibNuplet* const nuplet = Cut({5, 5, 10});
  VyrVertex* const corner = At<VyrVertex>({10, 10, 10});
  const int side = GetSideAt(*nuplet, corner);
  VyrTopologicalOperator& op = macroTool_->GetTopologicalOperator();
  VyrVertex* const end = nuplet->GetEndVertex(side, 1);
  const struct {
    VyrMathPoint face;
    // Three faces meet at the corner. The top one is crossed by the track and stays at 0, and the
    // two upright ones get 2. The face at x = 0 does not touch the corner and shows that nothing
    // else is cut.
    int status;
  } cases[] = {{{5, 5, 10}, 0}, {{10, 5, 5}, 2}, {{5, 10, 5}, 2}, {{0, 5, 5}, 0}};
  // All four are cleared before the update, as one call has to account for every status checked
  // below.
  for (const auto& c : cases) op.UnsetCutting(At<VyrFace>(c.face), corner, end);
  UpdateCutting(nuplet, side, nullptr, 0, 1);
  for (const auto& c : cases) {
    EXPECT_EQ(op.RetrieveCuttingStatus(At<VyrFace>(c.face), corner, end), c.status) << c.face.GetX();
  }
}

// On an edge support the face to the left of the track is the one to keep.
TEST_F(Contacts, TellFacesBesideAnEdgeSupport) {
  SetBody(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {20, 0, 0}}), {10, 0, 0}, {0, 1, 0});
  VyrEdge* const edge = At<VyrEdge>({10, 4, 0});
  VyrFace* const faces[] = {At<VyrFace>({5, 4, 0}), At<VyrFace>({15, 4, 0})};
  VyrTopRibSupport support(edge, faces[0], 1, faces[1], 1);
  VyrTopRibSupport* supports[] = {&support};
  VyrTopRibNuplet* const nuplet = macroTool_->GetTool()->CreateNuplet(supports, 1);
  nuplets_.emplace_back(nuplet);
  nuplet->SetTool(macroTool_->GetTool());
  VyrFace *kept = nullptr, *other = nullptr;
  GetAdjFacesOfEdgeSupport(macroTool_.get(), nuplet, 1, kept, other);
  EXPECT_FALSE(kept || other);  // without a track

  VyrCrvParam start, end;
  edge->GetEndParams(start, end);
  // The track gets the curve, orientation and bounds of the edge, so with orientation 1 the nuplet
  // runs the same way as the edge and their left sides agree.
  VyrEdge* const track = body_->CreateEdge(edge->GetCurve(), edge->GetGeometryOrientation());
  BoundEdge(body_, track, start, end);
  nuplet->AddTrack(track, 1, false);
  VyrFace* const left = edge->GetSideInFace(faces[0]) == 1 ? faces[0] : faces[1];
  // Turning the nuplet round swaps left and right: the face on the left of the edge is kept for 1
  // and becomes the other one for -1.
  for (const int orientation : {1, -1}) {
    nuplet->SetOrientation(orientation);
    int orientationOfKept = 0;
    GetAdjFacesOfEdgeSupport(macroTool_.get(), nuplet, 1, kept, other, &orientationOfKept);
    EXPECT_EQ(orientation == 1 ? kept : other, left);
    EXPECT_NE(kept, other);
    EXPECT_EQ(orientationOfKept, 1);
  }
  // A piece from Cut has a face as its support, not an edge, and is refused although it has a
  // track.
  EXPECT_THROW(GetAdjFacesOfEdgeSupport(macroTool_.get(), Cut({5, 4, 0}), 1, kept, other), QuillonInternalError);
}

TEST_F(Contacts, ChangeWithATrackThatNupletsShare) {
  SetBody(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {20, 0, 0}}), {0, 4, 0}, {1, 0, 0});
  // Four separate cuts of one face give tracks that coincide but are different cells. Only the
  // third nuplet is then made to share the track of the second.
  VyrListPtrVyrTopRibNuplet list{Cut({5, 4, 0}), Cut({5, 4, 0}), Cut({5, 4, 0}), Cut({5, 4, 0})};
  VyrCell* const shared = list[2]->GetTrack(1);
  VyrCell* const other = list[1]->GetTrack(1);
  list[3]->AddTrack(shared, 1, false);
  // The old track is returned, and each nuplet that held it gets the new one. The fourth keeps its
  // own although it lies in the same place, so cells are compared and not geometry.
  EXPECT_EQ(UpdateTrack(list, 2, 1, other, 1), shared);
  EXPECT_EQ(list[2]->GetTrack(1), other);
  EXPECT_EQ(list[3]->GetTrack(1), other);
  EXPECT_NE(list[4]->GetTrack(1), other);
  // The list has only four nuplets, so position 5 yields null.
  EXPECT_FALSE(UpdateTrack(list, 5, 1, other, 1));
}

TEST_F(Contacts, GiveTracksTheirLength) {
  SetBody(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10), {0, 4, 0}, {3, 4, 0});
  // From (0, 4) along (3, 4) the track reaches the border y = 10 after 1.5 steps, at x = 4.5. Each
  // step is 5 long, which makes 7.5.
  EXPECT_NEAR(GetLengthOfATrack(Cut({5, 5, 10}), 1), 7.5, 1e-6);
  SetBody(MakeBend(*factory_), {0, 4, 0}, {1, 0, 0});
  // A quarter of a circle of radius 5 is about 7.854 long. The chord would be only 7.071, so the
  // length is taken along the curve.
  EXPECT_NEAR(GetLengthOfATrack(Cut({13, 4, 2}), 1), 5 * VyrPI / 2, 1e-6);
}

// ---- Ends that are prolonged

TEST_F(Contacts, OfProlongedEndsLieOnTheSupport) {
  SetBody(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10), {0, 4, 0}, {1, 0, 0});
  VyrTopRibNuplet& nuplet = *Cut({5, 5, 10});
  VyrEdge* const border = At<VyrEdge>({10, 5, 10});
  const struct {
    VyrCell *cell, *stored;
  } cases[] = {{border, border},
               {At<VyrEdge>({10, 10, 5}), At<VyrVertex>({10, 10, 10})},
               {At<VyrVertex>({0, 0, 10}), At<VyrVertex>({0, 0, 10})},
               {nullptr, nullptr}};
  EXPECT_FALSE(nuplet.GetExtrapolationContactCell(1, 1));
  for (const auto& c : cases) {
    // Each call replaces what the one before stored at end 1, and end -1 stays empty throughout.
    nuplet.SetExtrapolationContactCell(1, 1, c.cell, false, nullptr, false);
    EXPECT_EQ(nuplet.GetExtrapolationContactCell(1, 1), c.stored);
    EXPECT_FALSE(nuplet.GetExtrapolationContactCell(-1, 1));
  }
  nuplet.SetExtrapolationContactCell(1, 1, border, true, nullptr, false);
  // An edge that does not touch the support is ignored altogether: both the border and the flag
  // from the call before remain.
  nuplet.SetExtrapolationContactCell(1, 1, At<VyrEdge>({5, 0, 0}), false, nullptr, false);  // has nothing to do with it
  unsigned char flag = 0, isKnown = 0;
  EXPECT_EQ(nuplet.GetExtrapolationContactCell(1, 1, &flag), border);
  EXPECT_TRUE(flag);
  VyrCrvParam place;
  // No place on the edge has been given so far, so it is reported as unknown until a parameter is
  // passed along with the cell.
  nuplet.GetCrvParamOnExtrapolationContactCell(1, 1, place, isKnown);
  EXPECT_FALSE(isKnown);
  const VyrCrvParam middle(5, border->GetCurve());
  nuplet.SetExtrapolationContactCell(1, 1, border, true, &middle, true);
  nuplet.GetCrvParamOnExtrapolationContactCell(1, 1, place, isKnown);
  EXPECT_TRUE(isKnown);
  EXPECT_EQ(place, middle);
  EXPECT_THROW(nuplet.GetExtrapolationContactCell(0, 1), QuillonInternalError);
}

// A small rib prolongs the end on the next face. When it goes, the edge that it started from is remembered.
TEST_F(Contacts, OfAProlongingRibStay) {
  SetBody(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10), {0, 4, 0}, {1, 0, 0});
  VyrTopRibNuplet& nuplet = *Cut({5, 5, 10});
  VyrEdge* const edge = At<VyrEdge>({10, 5, 10});
  const int side = GetSideAt(nuplet, edge);
  VyrTopRibNuplet* const beyond = Cut({10, 5, 5});
  for (auto& owned : nuplets_) {
    // The piece is about to enter the list of the ribbon. If nuplets_ kept it too, it would have
    // two owners.
    if (owned.get() == beyond) owned.release();
  }
  // The ribbon gets a macro tool of its own, but with the same level and cutter, so that it
  // belongs to the same section.
  auto* const macroTool = new SectionMacroTool(level_, static_cast<SectionMacroTool&>(*macroTool_).GetCutter());
  auto* const ribbon = new VyrTopRib;
  ribbon->SetMacroTool(macroTool);
  VyrListPtrVyrTopRibNuplet list{beyond};
  ribbon->SetList(list, 1, 1, 1);

  EXPECT_FALSE(nuplet.GetExtrapolationEdgeRibbon(side, 1));
  // Direction 0 names neither end and is refused. The ribbon remains usable for the next call.
  EXPECT_THROW(nuplet.SetExtrapolationEdgeRibbon(side, 1, ribbon, 0, 1), QuillonInternalError);
  // The ribbon leads away from the edge at which it begins: if the piece beyond is linked there at
  // end -1, the direction is 1.
  nuplet.SetExtrapolationEdgeRibbon(side, 1, ribbon, -GetSideAt(*beyond, edge), 1);
  EXPECT_EQ(nuplet.GetExtrapolationEdgeRibbon(side, 1), ribbon);
  EXPECT_EQ(nuplet.GetLastExtrapolationEdgeNuplet(side, 1), beyond);
  EXPECT_EQ(nuplet.GetExtrapolationContactCell(side, 1), edge);
  EXPECT_FALSE(nuplet.QueryEdgeExtrapolationDone(side, 1, nullptr, 0, 0));
  int direction = 0;
  // Stealing takes the ribbon off the nuplet without destroying it and tells its direction, so the
  // same ribbon can be put back unchanged.
  EXPECT_EQ(nuplet.StealExtrapolationEdgeRibbon(side, 1, &direction), ribbon);
  EXPECT_FALSE(nuplet.GetExtrapolationEdgeRibbon(side, 1));
  nuplet.SetExtrapolationEdgeRibbon(side, 1, ribbon, direction, 1);
  EXPECT_TRUE(nuplet.RemoveExtrapolationEdgeRibbon(side, 1, true));
  EXPECT_FALSE(nuplet.GetExtrapolationEdgeRibbon(side, 1));
  // The ribbon is gone now, so the edge can only come from what the nuplet itself has stored.
  EXPECT_EQ(nuplet.GetExtrapolationContactCell(side, 1), edge);
}
