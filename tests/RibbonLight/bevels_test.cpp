// A ribbon operator from start to end: edges of solids are bevelled along ribs.
#include "BevelRibbon.h"
#include "BodyMeasures.h"
#include "CutTest.h"
#include "Cutting.h"
#include "MovedBody.h"
#include "PatchBody.h"
#include "TestBodies.h"
#include "VyrCartesianPoint.h"
#include "VyrParting.h"

namespace {

// Its last nuplet may lie beyond the parting.
class LimitedRib : public VyrTopRib {
public:
  // The base decides first and may change the index, so the type is looked up afterwards. Growth
  // stops at the first nuplet of the far side, which is still in the rib then and is removed later
  // by LimitedRibbon::ComputeRibbon.
  bool CheckIfEnded(int direction, VyrTopRibPropagation propagation, int& index, bool flag1, bool flag2) override {
    if (VyrTopRib::CheckIfEnded(direction, propagation, index, flag1, flag2)) return true;
    return GetPartingTypes()[index] == VyrParting::kSide2;
  }
  // Computed anew at each call, because the rib gains nuplets while it grows. Entry i belongs to
  // nuplet i, counted from 1.
  VyrRawCollint GetPartingTypes() {
    VyrRawCollint types;
    GetMacroTool()->GetPartingTypesOfNuplets(1, GetSize(), 1, this, types);
    return types;
  }
};

// Starts in the part of its edge on which the ribbon stays.
class LimitedInit : public BevelInit {
public:
  using BevelInit::BevelInit;
  // First what has become of the edge, then where the shell is.
  void Update(VyrBody* body, VyrDomain* shell, VyrKroJournalList* journal, VyrCellHashTable*,
              VyrKroJournalList*) override {
    solid_ = body;
    // A call with a shell only records where that shell is. The edge was followed in an earlier
    // call, and the journal is not read again.
    if (shell) {
      shell_ = static_cast<VyrShell*>(shell);
      return;
    }
    VyrListPtrVyrGeometry parts;
    // The parting may have split the edge. Of its last descendants, one on the kept side, or one
    // that cannot be told, becomes the new start. If none qualifies, the edge stays as it was.
    journal->FindLasts(edge_, parts);
    for (VyrGeometry* const part : parts) {
      auto* const edge = static_cast<VyrEdge*>(part);
      if (parting_->EdgeIsInOrUnknown(edge, nullptr, nullptr)) edge_ = edge;
    }
  }

protected:
  // LimitedRibbon casts its ribs to LimitedRib, so its edges must be added through this kind of
  // initialisation.
  std::unique_ptr<VyrTopRib> CreateRib() override { return std::make_unique<LimitedRib>(); }
};

// Its ribbons end at one flat parting, which becomes the wall of a step there.
class LimitedRibbon : public BevelRibbon {
public:
  using BevelRibbon::BevelRibbon;

  void ComputeRibbon() override {
    // The shell has to be split before the ribs are computed, since they start from the pieces of
    // the edges that Part passes on.
    Part();
    BevelRibbon::ComputeRibbon();
    for (VyrTopRib* const rib : ribs_) {
      const VyrRawCollint types = static_cast<LimitedRib*>(rib)->GetPartingTypes();
      // Finds the first unbroken run of nuplets on the kept side. For the types 2, 1, 1, 2, with 1
      // for that side, first is 2 and last is 3.
      int first = types.Locate(VyrParting::kSide1), last = first;
      while (last < types.Size() && types[last + 1] == VyrParting::kSide1) ++last;
      // The upper part goes first. Removing at the lower end renumbers the nuplets, and last would
      // then point at the wrong one.
      rib->RemoveFrom(last, 1, false);
      rib->RemoveFrom(first, -1, false);
    }
  }
  void CreateRibbon() override {
    VyrShell *const skin = CreateSkin(), *const initial = GetRibInit(1)->GetInitialShell();
    // Only the skin shall cut.
    for (VyrFace* const face : VyrCellsOf<VyrFace>(initial)) {
      // The parting has left its own cuts in these faces. If they stayed, the faces would also be
      // divided along the parting, away from the band.
      for (VyrEdge* const edge : GetCuts(face)) GetVyrTopologicalOperator()->UnsetCutting(face, edge);
    }
    Sewing(skin, initial, 1, nullptr, nullptr, nullptr, nullptr, false, false, false, false, false, false, false, false,
           false, nullptr, nullptr, nullptr, nullptr, nullptr);
    // Merges what the parting has split but the ribbon did not need, so that edges away from the
    // band come out whole.
    Simplify(initial, nullptr, false);
  }

protected:
  void PrepareEnd(VyrTopRibNuplet& nuplet, int side, Link& link) override {
    // Without a cut at this end, the ribbon ends as usual and the base does the work. Otherwise
    // the band is closed by a straight line in the wall, between the ends of its two tracks.
    if (!FindCut(nuplet, side, 1)) return BevelRibbon::PrepareEnd(nuplet, side, link);
    link.curves.Append(CreateLine(GetWall(), nuplet.GetEndVertex(side, 1), nuplet.GetEndVertex(side, 2)));
  }
  // With the triangle between the band and the edge that goes on from there.
  void CloseEnd(VyrTopRibNuplet& nuplet, int side, Link& link, VyrShell* skin) override {
    if (link.endFace) return;
    VyrSurface* const wall = GetWall();
    // The cuts in the two support faces meet on the bevelled edge, at the point where the parting
    // crosses it. Both must exist here, as they are used without a test.
    VyrVertex* const corner = FindCommonEnd(*FindCut(nuplet, side, 1), *FindCut(nuplet, side, 2));
    VyrVertex* const top = body_->CreateVertex(GetFactory()->CreateCartesianPoint(corner->GetMathPoint()));
    // Registers the new vertex as the cut of the old corner, so that the rest of the edge ends at
    // the same vertex as the triangle.
    GetVyrTopologicalOperator()->SetCutting(nullptr, corner, top);
    Side sides[2];
    // For each support, makes the edge from the end of the track up to the corner. It carries one
    // curve on the support and one on the wall, so the face that it cuts and the triangle share a
    // single edge.
    for (const int i : {0, 1}) {
      auto* const face = static_cast<VyrFace*>(nuplet.GetSupp(i + 1)->GetSuppCell());
      VyrVertex* const foot = i ? link.to : link.from;
      VyrPLine* const cut = CreateLine(face->GetSurface(), foot, top);
      Link rise{foot, top, {cut, CreateLine(wall, foot, top)}};
      MakeEdge(rise);
      GetVyrTopologicalOperator()->SetCutting(face, rise.edge, cut);
      sides[i] = {rise.edge, 1, rise.edge->GetCurve()->GetPCurve(wall)};
    }
    // The band has the link on the other side.
    if (side == -1) std::swap(sides[0], sides[1]), std::swap(link.from, link.to);
    // Closes the loop: along the link, up the second side, and down the first one, which is why
    // that runs backwards. At side -1 the link itself is reversed, so sides and ends have been
    // exchanged to keep the pieces in sequence.
    sides[0].sense = -1;
    // The places follow the corners in the order of the loop: start of the link, its end, then the
    // top.
    VyrFace* const face = AddFace(wall, {{link.edge, side, link.edge->GetCurve()->GetPCurve(wall)}, sides[1], sides[0]},
                                  {FindPlace(wall, link.from), FindPlace(wall, link.to), FindPlace(wall, top)}, skin);
    if (journal_) journal_->ReportCreation({}, face);
  }

private:
  void Part() {
    // A journal of its own, for the splitting of edges only. It is needed until the pieces have
    // been traced back at the end of this method.
    const auto cuts = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
    parting_->SetSoftwareConfiguration(GetSoftwareConfiguration());
    parting_->SetRibTopOp(this);
    parting_->SetEdgeReporting(cuts.get());
    VyrListPtrVyrCell started;
    GetRibInit(1)->GetListOfInitCells(started);
    parting_->SetInitialData(GetInitialBodyOfCell(started[1]), GetRibInit(1)->GetInitialShell(), true);
    parting_->IntersectWithInitialShell(true);
    parting_->DisconnectParting();
    parting_->DisconnectInitialEdges();
    // A shared parting outlives this method, while the journal does not, so the parting must let
    // go of it.
    parting_->UnsetEdgeReporting();
    for (VyrRibInit* const init : ribInits_) {
      // Must come before the update below, because LimitedInit asks the parting about each piece
      // of its edge.
      if (!options_.isOneOfSeveral) init->SetParting(parting_);
    }
    UpdateInitsWithParting(cuts.get(), true);
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(parting_->GetInitialShell())) {
      VyrListPtrVyrGeometry origins;
      cuts->FindFirsts(edge, origins);
      // An edge that is not among its own origins is a piece of an older one. An untouched edge is
      // its own origin and needs no merging.
      if (!origins.Locate(edge)) trackedEdges_.emplace_back(edge);  // merged again at the end
    }
  }
  VyrListPtrVyrEdge GetCuts(VyrFace* face) const {
    VyrListPtrVyrEdge edges;
    parting_->GetCuttingEdges(face, edges);
    return edges;
  }
  // Of the parting, at which the track ends.
  VyrEdge* FindCut(VyrTopRibNuplet& nuplet, int side, int support) const {
    for (VyrEdge* const edge : GetCuts(static_cast<VyrFace*>(nuplet.GetSupp(support)->GetSuppCell()))) {
      VyrCrvParam at;
      // The end counts as lying at the parting if its point has a parameter on the cut. Null means
      // that this end is elsewhere, which PrepareEnd uses to choose between its two ways.
      if (edge->GetCurve()->GetParam(nuplet.GetEndVertex(side, support)->GetMathPoint(), at)) return edge;
    }
    return nullptr;
  }
  static VyrVertex* FindCommonEnd(const VyrEdge& one, const VyrEdge& other) {
    VyrVertex* const start = one.GetStartVertex();
    // Expects edges that share a vertex: if the start is not the common one, the end is returned
    // without a further test.
    return start == other.GetStartVertex() || start == other.GetEndVertex() ? start : one.GetEndVertex();
  }
  VyrSurface* GetWall() const {
    VyrListPtrVyrFace faces;
    parting_->GetPartingFaces(VyrParting::kSide1, faces);
    // The parting is a single flat one, so its first face gives the surface for all of them.
    return faces[1]->GetSurface();
  }
  static VyrSurParam FindPlace(VyrSurface* surface, const VyrVertex* vertex) {
    VyrSurParam at;
    surface->GetParam(vertex->GetMathPoint(), at);
    return at;
  }
  // The line is straight in the parameters of the surface, so both vertices must have a place on
  // it.
  VyrPLine* CreateLine(VyrSurface* surface, const VyrVertex* from, const VyrVertex* to) const {
    return GetFactory()->CreatePLine(surface, FindPlace(surface, from), FindPlace(surface, to));
  }
};

class Bevels : public CutTest {
protected:
  using Corners = std::vector<VyrMathPoint>;

  void AddFlatFace(PatchBody& parts, const Corners& corners) {
    // The first three corners define the plane and the way it faces, so they must not lie on one
    // line, and their order matters.
    VyrPlane* const plane = factory_->CreatePlane(corners[0], corners[1], corners[2]);
    std::vector<VyrSurParam> places(corners.size());
    for (std::size_t i = 0; i < corners.size(); ++i) plane->GetParam(corners[i], places[i]);
    parts.AddFace(plane, {parts.MakePolygon(plane, places)});
  }
  // A profile in the plane y = 0, 10 deep.
  VyrBody* MakeProfile(const Corners& profile) {
    const VyrMathVector deep(0, 10, 0);
    PatchBody parts(*factory_);
    AddFlatFace(parts, profile);
    Corners back;
    // The far face takes the corners in reverse, so that it faces away from the near one.
    for (std::size_t i = profile.size(); i-- > 0;) back.push_back(profile[i] + deep);
    AddFlatFace(parts, back);
    for (std::size_t i = 0; i < profile.size(); ++i) {
      // The remainder leads from the last corner back to the first and so closes the ring of side
      // faces.
      const VyrMathPoint &from = profile[i], &to = profile[(i + 1) % profile.size()];
      AddFlatFace(parts, {from, from + deep, to + deep, to});
    }
    return Keep(parts.MakeSolid());
  }
  // The solid with bevels 2 wide along the edges that are nearest to the places.
  VyrBody* Bevel(VyrBody* solid, const std::vector<VyrMathPoint>& places, bool copiesAll) {
    // Each call gets a fresh journal and an empty body, so that results do not mix when the same
    // solid is used again.
    journal_ = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    VyrBody* const body = Keep(factory_->CreateBody());
    BevelRibbon ribbon(level_, journal_.get(), body);
    ribbon.SetUseFullDuplication(copiesAll);
    for (const VyrMathPoint& place : places) ribbon.Bevel(solid, CellAt<VyrEdge>(solid, place), 2);
    ribbon.Run(1);
    return body;
  }
};

}  // namespace

TEST_F(Bevels, CutOffOrFillEdges) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrBody* const cylinder = Keep(MakeCylinder(*factory_, VyrMathAxis(), 5, 10));
  // The triangle removed has an area of 2 and its centre at radius 5 - 2/3 = 13/3. Turned once
  // around, it gives 2 * 2 * pi * 13/3 = 52/3 * pi, which is 50 - 98/3.
  const double ring = VyrPI * (50 - 98 / 3.0);  // what a round edge loses
  VyrBody* const bored =
      Trim(Keep(Box(VyrMathO, 10)(*factory_)), Keep(Cylinder(AxisAt({5, 5, -1}, kX, kY), 2, 12)(*factory_)), 1, -1);
  // A straight bevel 2 wide takes 2 * 2 / 2 * 10 = 20 from the box. The concave edge gains the
  // same 20 on a profile of 640. At a rim of the hole the triangle's centre is at radius 2 + 2/3,
  // so each rim loses 32/3 * pi. Each ring adds two faces, each straight edge one.
  const struct {
    const char* name;
    VyrBody* solid;
    std::vector<VyrMathPoint> places;
    int faces;
    double volume;
  } cases[] = {
      {"one edge", box, {{10, 5, 10}}, 7, 980},
      {"two edges of one face", box, {{10, 5, 10}, {0, 5, 10}}, 8, 960},
      {"a concave edge",
       MakeProfile({{0, 0, 0}, {10, 0, 0}, {10, 0, 4}, {4, 0, 4}, {4, 0, 10}, {0, 0, 10}}),
       {{4, 5, 4}},
       9,
       660},
      {"a round edge", cylinder, {{0, 5, 10}}, 6, 250 * VyrPI - ring},
      {"two of them", cylinder, {{0, 5, 10}, {0, 5, 0}}, 8, 250 * VyrPI - 2 * ring},
      {"the rims of a hole", bored, {{5, 7, 10}, {5, 3, 0}}, 12, 1000 - 40 * VyrPI - 2 * VyrPI * 32 / 3},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    const double volume = MeasureVolume(one.solid);
    for (const bool copiesAll : {false, true}) {
      VyrBody* const result = Bevel(one.solid, one.places, copiesAll);
      EXPECT_EQ(FindFaults(result), "");
      EXPECT_EQ(result->GetNbCells(2), one.faces);
      EXPECT_NEAR(MeasureVolume(result), one.volume, 1e-6 * one.volume);
      EXPECT_EQ(MeasureVolume(one.solid), volume) << "the input has changed";
    }
  }
}

TEST_F(Bevels, EndAtAParting) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  for (const short orientation : {1, -1}) {
    for (const bool areTwo : {false, true}) {
      SCOPED_TRACE(orientation);
      // The sheet lies in y = 4 and reaches beyond the box on all sides. It divides the bevelled
      // edges into lengths of 4 and 6, and the orientation chooses which one is bevelled.
      VyrBody* const sheet = Keep(MakeSheet(*factory_, {-5, 4, -5}, {0, 0, 20}, {20, 0, 0}));
      journal_ = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
      VyrBody* const body = Keep(factory_->CreateBody());
      LimitedRibbon ribbon(level_, journal_.get(), body);
      ribbon.Bevel<LimitedInit>(box, CellAt<VyrEdge>(box, {10, 5, 10}), 2);
      if (areTwo) ribbon.Bevel<LimitedInit>(box, CellAt<VyrEdge>(box, {0, 5, 10}), 2);
      // Several operations share a parting, which belongs to none of them.
      std::unique_ptr<VyrParting> shared;
      if (areTwo) {
        VyrListPtrVyrFace faces = CellsOf<VyrFace>(sheet);
        shared = std::make_unique<VyrParting>(body, sheet, faces, orientation, journal_.get(), 2, false, 0, nullptr,
                                              false, 0, 0);
        ribbon.SetPartingElement(shared.get());
      } else {
        ribbon.SetPartingElement(sheet, sheet->GetDomain(1), orientation, 0, nullptr, 0, 0);
      }
      ribbon.SetMultiOperationContext(areTwo);  // then it tells its initialisations of the parting by itself
      ribbon.Run(1);
      // The ribbon only borrows the shared parting, so it may be released only after the run.
      shared.reset();
      const double length = orientation == 1 ? 6 : 4;
      EXPECT_EQ(FindFaults(body), "");
      EXPECT_EQ(body->GetNbDomains(), 1);
      // Each bevel adds two faces to the six of the box, the band and the triangle at the parting,
      // and six edges to its twelve.
      EXPECT_EQ(body->GetNbCells(2), areTwo ? 10 : 8);
      EXPECT_EQ(body->GetNbCells(1), areTwo ? 24 : 18) << "the edges that the parting cut are whole again";
      // A bevel takes 2 per unit of length: one that is 6 long leaves 988, and two leave 976.
      EXPECT_NEAR(MeasureVolume(body), 1000 - 2 * length * (areTwo ? 2 : 1), 1e-6);
      EXPECT_EQ(FindFaults(box) + FindFaults(sheet), "");
    }
  }
}

// The band stays beside the shell, whose faces are whole.
TEST_F(Bevels, ThatAreIsolatedNoLongerCut) {
  struct Ribbon : BevelRibbon {
    using BevelRibbon::BevelRibbon;
    // Replaces the sewing: the skin is set apart, and the initial shell is then disconnected from
    // its cuts, so that its faces keep their full extent.
    void CreateRibbon() override {
      VyrShell *const skin = CreateSkin(), *const initial = GetRibInit(1)->GetInitialShell();
      IsolateSkin(skin, initial);
      RemoveShellToDelete(skin);
      GetVyrTopologicalOperator()->DisconnectShell(initial);
    }
  };
  VyrBody *const box = Keep(MakeBox(*factory_, VyrMathO, 10, 10, 10)), *const body = Keep(factory_->CreateBody());
  Ribbon ribbon(level_, journal_.get(), body);
  ribbon.SetNoTrim(true);
  ribbon.Bevel(box, CellAt<VyrEdge>(box, {5, 0, 10}), 2);
  ribbon.Run(1);
  EXPECT_EQ(CellsOf<VyrFace>(body).Size(), 6 + 1);
}

TEST_F(Bevels, TellWhereTheyAddAndWhereTheyTakeMatter) {
  VyrBody* const corner = MakeProfile({{0, 0, 0}, {10, 0, 0}, {10, 0, 4}, {4, 0, 4}, {4, 0, 10}, {0, 0, 10}});
  VyrBody* const body = Keep(factory_->CreateBody());
  BevelRibbon ribbon(level_, nullptr, body);
  ribbon.Bevel(corner, CellAt<VyrEdge>(corner, {4, 5, 4}), 2);
  ribbon.Bevel(corner, CellAt<VyrEdge>(corner, {10, 5, 4}), 1);
  ribbon.Bevel(corner, CellAt<VyrEdge>(corner, {0, 5, 10}), 1);
  ribbon.Run(1);
  EXPECT_EQ(FindFaults(body), "");
  // The profile holds 640. The concave bevel of width 2 adds 20, and the two convex ones of width
  // 1 take 1 * 1 / 2 * 10 = 5 each, which leaves 650.
  EXPECT_NEAR(MeasureVolume(body), 640 + 20 - 2 * 5, 1e-6);
  double areas[2] = {};
  for (const short side : {1, -1}) {
    VyrListPtrVyrFace faces;
    VyrRawCollint orientations;
    ribbon.GetStoredSkinFaces(faces, orientations, side);
    // Side 1 goes to slot 1 and side -1 to slot 0. Slot 0 then holds the band that adds matter, 2
    // * sqrt(2) wide and 10 long, and slot 1 the two that take it away, each sqrt(2) wide.
    for (const VyrFace* const face : faces) areas[side == 1] += MeasureArea(face);
  }
  EXPECT_NEAR(areas[0], 20 * std::sqrt(2), 1e-6);
  EXPECT_NEAR(areas[1], 2 * 10 * std::sqrt(2), 1e-6);
}

// The sheet halves the cylinder. Its seam lies here and there.
TEST_F(Bevels, OfARingEndAtAPartingTwice) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, -10, -5}, {0, 20, 0}, {0, 0, 20}));
  for (const double seam : {0.0, 1.7}) {
    for (const short orientation : {1, -1}) {
      SCOPED_TRACE(seam);
      const VyrMathVector x(std::cos(seam), std::sin(seam), 0), up(0, 0, 1);
      VyrBody* const cylinder = Keep(MakeCylinder(*factory_, VyrMathAxis(VyrMathO, x, up ^ x, up), 5, 10));
      VyrBody* const body = Keep(factory_->CreateBody());
      LimitedRibbon ribbon(level_, nullptr, body);
      // Points a quarter turn away from the seam. A place on the axis would be equally near to
      // every point of the rim, so it could not select an edge.
      const VyrMathVector aside = (up ^ x) * 2.5;
      ribbon.Bevel<LimitedInit>(cylinder, CellAt<VyrEdge>(cylinder, VyrMathPoint(0, 0, 10) + aside), 2);
      ribbon.SetPartingElement(sheet, sheet->GetDomain(1), orientation, 0, nullptr, 0, 0);
      ribbon.Run(1);
      EXPECT_EQ(FindFaults(body), "");
      EXPECT_EQ(body->GetNbCells(2), 7);
      // The band covers half the ring and ends at the sheet on both sides, so half of a whole
      // ring's loss is expected wherever the seam lies.
      EXPECT_NEAR(MeasureVolume(body), 250 * VyrPI - VyrPI * (50 - 98 / 3.0) / 2, 1e-4);
    }
  }
}
