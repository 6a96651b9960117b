// Tracks cut by the face or the edge on which they run.
#include <sstream>

#include "Cutting.h"
#include "JoinedSheets.h"
#include "NupletCuts.h"
#include "NupletGaps.h"
#include "NupletSplits.h"
#include "PlaneRib.h"
#include "TestBodies.h"
#include "TopologicalBasic.h"
#include "VyrErrors.h"
#include "VyrKroVersionLevels.h"
#include "VyrLine.h"
#include "VyrMacroPoint.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrPointOnSurface.h"
#include "VyrTopologicalOperator.h"

namespace {

// Nuplets are put together by hand here, so each case fixes its tracks exactly. In the results
// type 1 stands for inside, 2 for outside and 12 for a piece that lies on a border.
class TrackCuts : public PlaneRibTest {
protected:
  using Cells = std::vector<VyrCell*>;

  // A curve with the range of the track, by default all of it.
  struct Stretch {
    // Left implicit on purpose of use: the tests pass a bare curve in braces, and one of them
    // assigns a curve to an existing stretch.
    Stretch(VyrEdgeCurve* on) : curve(on), limits(on->GetLimits()) {}
    // Both limits are parameters on the same curve that the edge will get, so they can be handed
    // to BoundEdge as they are.
    Stretch(VyrEdgeCurve* on, double from, double to) : curve(on), limits({from, on}, {to, on}) {}
    VyrEdgeCurve* curve;
    VyrCrvLimits limits;
  };
  // A nuplet on these cells, whose tracks are edges along the stretches.
  std::unique_ptr<VyrTopRibNuplet> CreateNuplet(const Cells& supports, const std::vector<Stretch>& stretches) {
    // Curves and supports are paired by position: the first stretch gives the track on support 1.
    // There may be fewer stretches than supports, even none, and then the remaining supports have
    // no track.
    VyrTopRibTool* const tool = macroTool_->GetTool();
    auto nuplet = std::make_unique<LineNuplet>(static_cast<int>(supports.size()));
    nuplet->SetTool(tool);
    // The vector counts from 0, but supports and tracks of a nuplet count from 1.
    for (std::size_t i = 0; i < supports.size(); ++i)
      nuplet->SetSupport(i + 1, {supports[i], 1, 1, VyrTopRibSupport::kInside});
    std::vector<VyrGeometry*> curves;
    for (const Stretch& stretch : stretches) curves.push_back(stretch.curve);
    // The solution holds the whole curves. The limits of a stretch go into the edges below and
    // nowhere else, so a track may be shorter than its solution.
    nuplet->SetGeoNuplet(new LineGeoNuplet(curves));
    for (std::size_t i = 0; i < stretches.size(); ++i) {
      VyrEdge* const track = body_->CreateEdge(stretches[i].curve);
      // Gives the track its two vertices, from which the pieces are later chained.
      BoundEdge(body_, track, stretches[i].limits.GetLow(), stretches[i].limits.GetHigh());
      nuplet->AddTrack(track, i + 1, false);
    }
    return nuplet;
  }
  // The first sheet covers x = 0 to 10, the second one begins at 10 + gap. Both are 10 by 10 in
  // the plane z = 0.
  VyrBody* JoinSheets(double gap) {
    VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, VyrMathO, {10, 0, 0}, {0, 10, 0})),
                             Keep(MakeSheet(*factory_, {10 + gap, 0, 0}, {10, 0, 0}, {0, 10, 0}))};
    // The scope operator is needed because this method hides the free function of the same name.
    // The tolerance is twice the gap, 0.1 for a gap of 0.05, so the two borders are close enough
    // to be joined.
    return Keep(::JoinSheets(sheets, 2 * gap));
  }
  // The line is straight in the parameters of the surface, not in space: on a cylinder, with the
  // second parameter constant, it becomes an arc.
  VyrEdgeCurve* CreateCurve(VyrSurface* surface, const VyrSurParam& from, const VyrSurParam& to) {
    return factory_->CreateEdgeCurve({factory_->CreatePLine(surface, from, to)});
  }

  // Solution type and length of each piece. The pieces cut the first support's shell, and go.
  std::string Cut(VyrTopRibNuplet& nuplet) {
    // The support's domain is cut in two steps: CutTrackWithSupport finds the pieces and their
    // types, then DisconnectShell divides the shell by them. The check for faults comes after the
    // second step, so it covers the divided shell as well.
    VyrListPtrVyrCell cells, faces;
    VyrRawCollint types;
    CutTrackWithSupport(nuplet, 1, 1, cells, types, &faces, nullptr);
    macroTool_->GetTopologicalOperator().DisconnectShell(static_cast<VyrShell*>(macroTool_->GetSupportDomain(1)));
    EXPECT_EQ(FindFaults(body_), "");
    // The pieces are destroyed in here. A caller that still needs the track of the nuplet has to
    // read it before it calls Cut.
    return Describe(cells, types);
  }
  std::string Describe(const VyrListPtrVyrCell& cells, const VyrRawCollint& types) {
    // The two lists run in parallel: the type at a position belongs to the cell at the same
    // position.
    EXPECT_EQ(cells.Size(), types.Size());
    std::ostringstream text;
    for (int i = 1; i <= cells.Size(); ++i) {
      auto* const edge = static_cast<VyrEdge*>(cells[i]);
      // Rounding to five decimals hides numerical noise, so lengths can be compared as text. A
      // quarter turn at radius 2 is printed as 3.14159.
      text << (i > 1 ? ", " : "") << types[i] << ":" << std::round(edge->GetLength() * 1e5) / 1e5;
      if (i > 1) {
        // Neighbours must share one and the same vertex, not just two at the same place. This also
        // proves that the pieces come in their order along the track.
        EXPECT_EQ(edge->GetStartVertex(), static_cast<VyrEdge*>(cells[i - 1])->GetEndVertex());
      }
    }
    // A loop of its own, since the check above still reads the piece before the current one.
    for (VyrCell* const cell : cells) macroTool_->GetTopologicalOperator().DestroyEdge(static_cast<VyrEdge*>(cell), 1);
    return text.str();
  }
};

}  // namespace

// The sheet covers 0 to 10 in x and y, with a hole of radius 2 around (5, 5). At y = 5 the hole
// reaches from x = 3 to 7, so a track from 1 to 9 falls into 2 inside, 4 outside and 2 inside. At
// x = 10 a track from y = 2 to 14 has 8 on the border and 4 beyond it.
TEST_F(TrackCuts, APieceOutsideTheFaceIsCutOff) {
  const struct {
    VyrMathPoint from, to;
    const char* pieces;
  } cases[] = {{{1, 1, 0}, {9, 1, 0}, "1:8"},
               {{1, 1, 0}, {14, 1, 0}, "1:9, 2:4"},
               {{-3, 1, 0}, {14, 1, 0}, "2:3, 1:10, 2:4"},
               {{11, 1, 0}, {14, 1, 0}, "2:3"},
               {{1, 5, 0}, {9, 5, 0}, "1:2, 2:4, 1:2"},
               {{2, 0, 0}, {8, 0, 0}, "12:6"},
               {{10, 2, 0}, {10, 14, 0}, "12:8, 2:4"}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.pieces);
    // A new sheet for each case, because Cut divides the shell of the one before.
    SetSupports({Keep(MakeHoledSheet(*factory_, 10, 10, 2))});
    EXPECT_EQ(Cut(*CreateNuplet({GetFace(1)}, {CreateTrack(1, it.from, it.to)})), it.pieces);
  }
}

// A line at x = 5 that runs up, between y = 1 and y = 9.
TEST_F(TrackCuts, ACuttingEdgeTellsInsideFromOutside) {
  // Side 1 keeps what lies to the left of the line, -1 what lies to the right, 2 both and 0
  // neither. In the last case the track is divided at x = 5 by the line and at x = 10 by the
  // border, though both pieces beyond x = 5 are outside: 3, 5 and 2 long.
  const struct {
    bool turned;
    short side;
    VyrMathPoint from, to;
    const char* pieces;
  } cases[] = {{false, 1, {2, 5, 0}, {8, 5, 0}, "1:3, 2:3"},      {false, -1, {2, 5, 0}, {8, 5, 0}, "2:3, 1:3"},
               {true, 1, {2, 5, 0}, {8, 5, 0}, "2:3, 1:3"},       {false, 0, {2, 5, 0}, {8, 5, 0}, "2:3, 2:3"},
               {false, 2, {2, 5, 0}, {8, 5, 0}, "1:3, 1:3"},      {false, 1, {2, 5, 0}, {5, 5, 0}, "1:3"},
               {false, -1, {2, 5, 0}, {5, 5, 0}, "2:3"},          {false, -1, {5, 5, 0}, {8, 5, 0}, "1:3"},
               {false, 1, {2, 5, 0}, {12, 5, 0}, "1:3, 2:5, 2:2"}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.pieces);
    const VyrMathVector x(10, 0, 0), y(0, 10, 0);
    // Exchanging the two axes covers the same square but turns the normal round. Left and right of
    // the line change places with it, which is why the turned case expects the opposite types.
    SetSupports({Keep(MakeSheet(*factory_, VyrMathO, it.turned ? y : x, it.turned ? x : y))});
    VyrEdgeCurve* const curve = CreateTrack(1, {5, 1, 0}, {5, 9, 0});
    VyrEdge* const cutting = body_->CreateEdge(curve);
    BoundEdge(body_, cutting, curve->GetLimits().GetLow(), curve->GetLimits().GetHigh());
    // Has to come before the cut, which takes the side given here to tell inside from outside.
    macroTool_->AddSplittingEdge(GetFace(1), cutting, it.side, true);
    EXPECT_EQ(Cut(*CreateNuplet({GetFace(1)}, {CreateTrack(1, it.from, it.to)})), it.pieces);
    macroTool_->GetTopologicalOperator().DestroyEdge(cutting);
  }
}

// The same line, with pieces that start (direction 1) or end (-1) on it.
TEST_F(TrackCuts, TheAngleAtACuttingEdgeTellsInsideFromOutside) {
  // A piece from x = 5 to 8 leaves the line to the right: it is outside (2) if the left is kept
  // and inside (1) if the right is. Nothing is decided in the last two cases. One piece runs along
  // the line, so there is no angle, and the other is asked about its start at x = 2, which is not
  // on the line.
  const struct {
    bool turned;
    int direction;
    VyrMathPoint from, to;
    int leftKept, rightKept;  // 0 where nothing is decided
  } cases[] = {{false, 1, {5, 5, 0}, {8, 5, 0}, 2, 1},
               {false, -1, {2, 5, 0}, {5, 5, 0}, 1, 2},
               {true, 1, {5, 5, 0}, {8, 5, 0}, 1, 2},
               {false, 1, {5, 5, 0}, {5, 8, 0}, 0, 0},
               {false, 1, {2, 5, 0}, {5, 5, 0}, 0, 0}};
  for (const auto& it : cases) {
    const VyrMathVector x(10, 0, 0), y(0, 10, 0);
    SetSupports({Keep(MakeSheet(*factory_, VyrMathO, it.turned ? y : x, it.turned ? x : y))});
    VyrEdge* const cutting = body_->CreateEdge(CreateTrack(1, {5, 1, 0}, {5, 9, 0}));
    const VyrCrvLimits limits = cutting->GetCurve()->GetLimits();
    BoundEdge(body_, cutting, limits.GetLow(), limits.GetHigh());
    const auto nuplet = CreateNuplet({GetFace(1)}, {CreateTrack(1, it.from, it.to)});
    auto* const piece = static_cast<VyrEdge*>(nuplet->GetTrack(1));
    // The comparison with 5 is exact because the coordinate is taken from the table and not
    // computed.
    VyrVertex* const meeting = it.from.GetX() == 5 ? piece->GetStartVertex() : piece->GetEndVertex();
    VyrTopologicalOperator& op = macroTool_->GetTopologicalOperator();
    // The cutting edge is given the piece's own vertex, so that the two edges meet in one vertex
    // before their angle is asked for.
    op.SplitVertex(body_, cutting, meeting, meeting->GetPoint());
    for (const short side : {1, -1}) {
      // Set back to 0 for each side. An undecided answer leaves it so, and the return value must
      // agree with that.
      int type = 0;
      const bool isDecided = PositionVsSE(*nuplet, it.direction, GetFace(1), piece, cutting, side, type);
      EXPECT_EQ(isDecided, type != 0);
      EXPECT_EQ(type, side == 1 ? it.leftKept : it.rightKept);
    }
    op.DestroyEdge(cutting);
  }
}

// The edge between floor and cylinder of a bend, 8 long. Where the track runs along it, it cuts the shell there.
TEST_F(TrackCuts, ATrackAlongAnEdgeIsCutAtItsEnds) {
  // The edge runs from y = 0 to 8. A track from 2 to 5 leaves 0 to 2, 2 to 5 and 5 to 8, thus
  // three edges. One from 3 to 10 has an end inside the edge only at 3, thus two. One that begins
  // at 8 or beyond does not divide the edge.
  const struct {
    double from, to;
    const char* pieces;
    int edges;  // that the support becomes
  } cases[] = {{2, 5, "1:3", 3},       {5, 2, "1:3", 3},       {0, 8, "1:8", 1},  {-2, 10, "2:2, 1:8, 2:2", 1},
               {3, 10, "1:5, 2:2", 2}, {10, 3, "2:2, 1:5", 2}, {9, 12, "2:3", 1}, {8, 12, "2:4", 1}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.pieces);
    SetSupports({Keep(MakeBend(*factory_))});
    VyrEdge* const border = CellAt<VyrEdge>(macroTool_->GetSupportDomain(1), {10, 4, 0});
    VyrEdgeCurve* const curve = CreateTrack(1, {10, it.from, 0}, {10, it.to, 0});
    const auto nuplet = CreateNuplet({border}, {curve});
    // Counted after the nuplet is made, so that creating its track cannot be mistaken for a cut.
    const int before = body_->GetNbCells(1);
    EXPECT_EQ(Cut(*nuplet), it.pieces);
    // One edge is replaced by several, so the count grows by one less than their number: by 2
    // where the edge becomes 3.
    EXPECT_EQ(body_->GetNbCells(1), before + it.edges - 1);
  }
}

// Two sheets 0.05 apart, joined along x = 10 between y = 0 and y = 10.
TEST_F(TrackCuts, WhatLiesInTheGapOfAJoinedEdgeLiesOnTheBorder) {
  // The gap reaches from x = 10 to 10.05. A track that crosses it is divided once, at x = 10, and
  // one that starts at 10.04 gets no small piece of its own: all 6.04 are inside. Along the gap,
  // 10.02 counts as on the border, whereas 10.07 is beyond the second sheet's edge and so outside.
  const struct {
    const char* name;
    VyrMathPoint from, to;
    const char* pieces;
  } cases[] = {{"crosses", {7, 5, 0}, {14, 5, 0}, "1:3, 2:4"},
               {"starts in it", {10.04, 5, 0}, {4, 5, 0}, "1:6.04"},
               {"runs along the gap", {10.02, -2, 0}, {10.02, 12, 0}, "2:2, 12:10, 2:2"},
               {"runs back", {10.02, 12, 0}, {10.02, -2, 0}, "2:2, 12:10, 2:2"},
               {"ends just beyond the corner", {10.02, -0.02, 0}, {10.02, 12, 0}, "2:0.02, 12:10, 2:2"},
               {"runs beside it", {10.07, -2, 0}, {10.07, 12, 0}, "2:14"},
               {"lies in it", {10.02, 2, 0}, {10.02, 5, 0}, "12:3"}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    SetSupports({JoinSheets(0.05)});
    const auto nuplet = CreateNuplet({GetFace(1)}, {CreateTrack(1, it.from, it.to)});
    // True for a track that lies in the gap over its whole length, not for one that leaves it at a
    // corner. It is asked before Cut, which destroys the pieces.
    EXPECT_EQ(IsEdgeLocationInEdgeOverlap(*nuplet, GetFace(1), static_cast<VyrEdge*>(nuplet->GetTrack(1))),
              std::string(it.name) == "lies in it");
    EXPECT_EQ(Cut(*nuplet), it.pieces);
  }
}

// A sheet between two gaps. In older models only the first one takes a track that passes it.
TEST_F(TrackCuts, OlderModelsMissTheSecondGapOfAFace) {
  // The newer level has to be tried first: it is lowered below and not raised again within the
  // loop.
  for (const bool isOlder : {false, true}) {
    for (const double x : {10.02, -0.02}) {
      VyrListPtrVyrBody sheets;
      // The middle sheet is made first, so that it is the first face. The others leave gaps from
      // 10 to 10.05 and from -0.05 to 0, in which the tracks at 10.02 and -0.02 run.
      for (const double start : {0.0, 10.05, -10.05}) {
        sheets.Append(Keep(MakeSheet(*factory_, {start, 0, 0}, {10, 0, 0}, {0, 10, 0})));
      }
      SetSupports({Keep(::JoinSheets(sheets, 0.1))});
      if (isOlder) level_->SetLevel(VyrKroVersionLevel_Fillet_R19SP2 - 1);
      // Where the gap is missed, the track is not divided at the corners either, and its 14 are
      // outside in one piece.
      EXPECT_EQ(Cut(*CreateNuplet({GetFace(1)}, {CreateTrack(1, {x, -2, 0}, {x, 12, 0})})),
                isOlder && x < 0 ? "2:14" : "2:2, 12:10, 2:2");
    }
  }
}

// A track may also be a vertex. It gets the same types as a piece of an edge, and a place within
// the gap, such as x = 10.03, counts as on the border here too.
TEST_F(TrackCuts, APointIsInsideOutsideOrOnTheBorder) {
  SetSupports({JoinSheets(0.05)});
  const struct {
    VyrMathPoint at;
    int type;
    // On how many cells the vertex lies after the cut: one where it is on a border, even at the
    // corner (0, 0), and none inside or outside.
    int carriers;
  } cases[] = {{{5, 5, 0}, 1, 0},  {{12, 5, 0}, 2, 0},     {{10, 5, 0}, 12, 1},
               {{0, 0, 0}, 12, 1}, {{10.03, 5, 0}, 12, 1}, {{10.06, 5, 0}, 2, 0}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.at.GetX());
    VyrSurface* const surface = GetFace(1)->GetSurface();
    VyrSurParam uv;
    // The plane goes on beyond the sheet, so the places outside have parameters as well.
    surface->GetParam(it.at, uv);
    VyrPoint* const point = factory_->CreateMacroPoint(VyrListPtrVyrPoint{factory_->CreatePointOnSurface(surface, uv)});
    VyrVertex* const vertex = body_->CreateVertex(point);
    // CreateNuplet makes tracks from curves, so it is called without stretches, and the solution
    // and the vertex are put in afterwards.
    auto nuplet = CreateNuplet(Cells{GetFace(1)}, {});
    nuplet->SetGeoNuplet(new LineGeoNuplet(std::vector<VyrGeometry*>{point}));
    nuplet->AddTrack(vertex, 1, false);
    VyrListPtrVyrCell cells, carriers;
    VyrRawCollint types;
    // Called directly, since Cut treats the cells as edges.
    CutTrackWithSupport(*nuplet, 1, 1, cells, types, nullptr, nullptr);
    EXPECT_EQ(cells, VyrListPtrVyrCell{vertex});
    EXPECT_EQ(types, VyrRawCollint{it.type});
    VyrTopologicalOperator::GetAllCellSupports(vertex, carriers);
    EXPECT_EQ(carriers.Size(), it.carriers);
  }
}

// A guide: the track follows one edge of a wire, on the curve of that edge or on its own.
TEST_F(TrackCuts, ATrackAlongAWireCutsItsEdge) {
  // The wire has two edges, each 10 long. A track from 2 to 5 divides the first into three, which
  // makes 4 with the second one. If the track begins or ends at a vertex of the wire, there is one
  // edge less.
  const struct {
    double from, to;
    bool onOwnCurve;
    int edges;  // of the wire
  } cases[] = {{2, 5, false, 4}, {0, 5, false, 3}, {0, 10, false, 2}, {2, 5, true, 4}, {10, 4, true, 3}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.edges);
    SetSupports({Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}}))});
    auto* const guide = static_cast<VyrEdge*>(GetCell(1));
    // The pair from 10 to 4 would be reversed limits on the guide's curve, but that case replaces
    // the stretch by a line of its own.
    Stretch along(guide->GetCurve(), it.from, it.to);
    if (it.onOwnCurve) {
      VyrCurve* const line = factory_->CreateLine(VyrMathPoint(it.from, 0, 0), VyrMathPoint(it.to, 0, 0));
      // The line is made exactly as long as the track, so its full range is the right one.
      along = factory_->CreateEdgeCurve(VyrListPtrVyrCurve{line});
    }
    const auto nuplet = CreateNuplet({guide}, {along});
    VyrCell* const track = nuplet->GetTrack(1);
    VyrListPtrVyrCell cells;
    VyrRawCollint types;
    CutTrackWithSupport(*nuplet, 1, 1, cells, types, nullptr, nullptr);
    // The track comes back as it is, undivided and inside, because it stays within the one edge.
    EXPECT_EQ(cells, VyrListPtrVyrCell{track});
    EXPECT_EQ(types, VyrRawCollint{1});
    auto* const wire = static_cast<VyrWire*>(macroTool_->GetSupportDomain(1));
    // The wire has its old edges until this call, so they are counted afterwards.
    macroTool_->GetTopologicalOperator().DisconnectWire(wire);
    EXPECT_EQ(wire->GetNbCells(), it.edges);
    EXPECT_EQ(FindFaults(body_), "");
  }
}

namespace {
// Tracks are cut by all faces of a support that lie on one surface.
class SurfaceMacroTool : public LineMacroTool {
public:
  using LineMacroTool::LineMacroTool;
  bool GetLookForEdgesOnFacesOnSupportSurfaceActivated(VyrFace*) override { return true; }
};
}  // namespace

// Track and pieces go from x = -2 over a first face, up to 10, into the second one. The longer
// track to 17 gives 2 outside, then 10 and 7 inside; the shorter one to 8 ends in the first face.
TEST_F(TrackCuts, ATrackMayRunOverSeveralFacesOfASurface) {
  VyrListPtrVyrBody grid{Keep(MakeGridShell(*factory_, 2))};
  VyrListPtrVyrDomain shell{grid[1]->GetDomain(1)};
  // Set up by hand instead of with SetSupports, because the macro tool has to be the special one.
  body_ = Keep(factory_->CreateBody());
  macroTool_ = std::make_unique<SurfaceMacroTool>(level_);
  macroTool_->Set(body_, 1, &grid, &shell, nullptr, nullptr, nullptr);
  VyrFace* const first = CellAt<VyrFace>(macroTool_->GetSupportDomain(1), {5, 5, 0});
  VyrFace* const second = CellAt<VyrFace>(macroTool_->GetSupportDomain(1), {15, 5, 0});
  for (const bool reachesSecond : {true, false}) {
    const auto nuplet = CreateNuplet({first}, {CreateTrack(1, {-2, 5, 0}, {reachesSecond ? 17.0 : 8.0, 5, 0})});
    VyrListPtrVyrCell cells, faces;
    VyrRawCollint types;
    // Neither 0 nor 1, so the expected 1 proves that the call has written it.
    unsigned char severalFaces = 2;
    // The shell is not disconnected after this, so the two faces found before the loop serve both
    // rounds.
    CutTrackWithSupport(*nuplet, 1, 1, cells, types, &faces, &severalFaces);
    EXPECT_EQ(severalFaces, 1);
    // The faces go with the pieces: the first piece is outside, the second lies on the first face,
    // and a third exists for the longer track alone.
    EXPECT_EQ(faces[2], first);
    EXPECT_EQ(faces[3], reachesSecond ? second : nullptr);
    EXPECT_EQ(Describe(cells, types), reachesSecond ? "2:2, 1:10, 1:7" : "2:2, 1:8");
  }
}

namespace {
// Keeps the length of the piece of which it is told, for each support.
class KeepingMacroTool : public LineMacroTool {
public:
  using LineMacroTool::LineMacroTool;
  // Supports count from 1, the vector from 0. A null edge is kept as 0.
  void SetLastConfusedEdge(VyrEdge* edge, int support) override { told[support - 1] = edge ? edge->GetLength() : 0; }
  // Starts at -1, which neither a length nor a null edge gives, so it shows that nothing was told
  // for a support.
  std::vector<double> told{-1, -1};
};
}  // namespace

TEST_F(TrackCuts, TheMacroToolLearnsOfAPieceAlongABorder) {
  VyrListPtrVyrBody sheets{Keep(MakeSheet(*factory_, VyrMathO, {5, 0, 0}, {0, 8, 0})),
                           Keep(MakeSheet(*factory_, VyrMathO, {0, 8, 0}, {0, 0, 5}))};
  VyrListPtrVyrDomain shells{ShellOf(sheets[1]), ShellOf(sheets[2])};
  body_ = Keep(factory_->CreateBody());
  // The raw pointer gives access to the lengths told, while the fixture's pointer owns the tool.
  auto* const macroTool = new KeepingMacroTool(level_);
  macroTool_.reset(macroTool);
  macroTool_->Set(body_, 2, &sheets, &shells, nullptr, nullptr, nullptr);
  // The border comes first: it leaves 6 in the tool, and the 0 expected for the track at x = 2
  // proves that the tool is told again, with a null edge. The second support stays at -1, as the
  // cut is made with the first.
  for (const double x : {5., 2.}) {
    const auto nuplet = CreateNuplet({GetFace(1), GetFace(2)}, {CreateTrack(1, {x, 2, 0}, {x, 12, 0})});
    EXPECT_EQ(Cut(*nuplet), x == 5 ? "12:6, 2:4" : "1:6, 2:4");
    EXPECT_EQ(macroTool->told, (std::vector<double>{x == 5 ? 6. : 0., -1}));
  }
}

// Pieces that were taken for inside, along a border and across a round hole.
TEST_F(TrackCuts, APieceBetweenTwoPlacesOfOneBorderIsCutAgain) {
  SetSupports({Keep(MakeHoledSheet(*factory_, 10, 10, 2))});
  VyrFace* const face = GetFace(1);
  for (const bool isAlong : {true, false}) {
    VyrMathPoint from(3, 0, 0), to(7, 0, 0);
    // The ends lie on the rim of the hole, at angles 0.2 and 1 around (5, 5). The straight line
    // between them runs through the hole, hence outside the face.
    if (!isAlong)
      from = {5 + 2 * std::cos(0.2), 5 + 2 * std::sin(0.2), 0}, to = {5 + 2 * std::cos(1), 5 + 2 * std::sin(1), 0};
    const auto nuplet = CreateNuplet({face}, {CreateTrack(1, from, to)});
    auto* const track = static_cast<VyrEdge*>(nuplet->GetTrack(1));
    // Both tracks touch the border at their ends, so the ordinary division leaves one piece and
    // cannot tell where it lies.
    EXPECT_EQ(SplitEdge(*nuplet, track, face).size(), 1U);
    VyrTrackPieces pieces{{track, -1}};
    if (isAlong) {
      CutAgain(*nuplet, face, track, pieces, {true, true, true, true});
      EXPECT_EQ(pieces[0].edge, track);
      // The side was set to -1 above. Along the border it becomes 0 and the edge stays undivided.
      EXPECT_EQ(pieces[0].side, 0);
    } else {
      EXPECT_THROW(CutAgain(*nuplet, face, track, pieces, {true, true, true, true}), QuillonInternalError);
    }
  }
}

// Half a cylinder, on which a track goes round three quarters.
TEST_F(TrackCuts, ATrackLeavesARoundFace) {
  SetSupports(VyrListPtrVyrBody{Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis(), 2, 5)))});
  VyrFace* const face = CellAt<VyrFace>(macroTool_->GetSupportDomain(1), {0, 1, 2.5});
  VyrSurLimits limits;
  face->GetParamLimits(limits);
  double low, high, bottom, top;
  // Returned as corners, first the low pair and then the high one, which explains the order of the
  // arguments.
  limits.GetExtremities(low, bottom, high, top);
  // Half the range of the face. The track is as long as the face is wide but shifted by this much,
  // so it starts in the middle: a quarter turn at radius 2, or 3.14159, is inside and as much
  // again lies beyond.
  const double quarter = (high - low) / 2;
  EXPECT_EQ(Cut(*CreateNuplet({face}, {CreateCurve(face->GetSurface(), {low + quarter, 2}, {high + quarter, 2})})),
            "1:3.14159, 2:3.14159");
}

// ---- Nuplets on two sheets, with tracks 8 long

namespace {

// The sheets lie in the planes z = 0 and x = 0 and meet along the y axis. Tracks run parallel to
// it, so one y value describes the same place on both supports.
class NupletPieces : public TrackCuts {
protected:
  void SetUp() override {
    SetSupports({Keep(MakeSheet(*factory_, VyrMathO, {5, 0, 0}, {0, 8, 0})),
                 Keep(MakeSheet(*factory_, VyrMathO, {0, 8, 0}, {0, 0, 5}))});
  }
  std::unique_ptr<VyrTopRibNuplet> CreateLines(double offset) {
    return CreateNuplet({GetFace(1), GetFace(2)}, {CreateTrack(1, {offset, 0, 0}, {offset, 8, 0}),
                                                   CreateTrack(2, {0, 0, offset}, {0, 8, offset})});
  }
  // Direction -1 stands for the start of the nuplet and 1 for its end.
  static std::pair<double, double> GetRange(const VyrTopRibNuplet& nuplet, int support) {
    return {nuplet.GetEndVertex(-1, support)->GetMathPoint().GetY(),
            nuplet.GetEndVertex(1, support)->GetMathPoint().GetY()};
  }
};

}  // namespace

TEST_F(NupletPieces, MeetWhereANupletWasDivided) {
  // A division at y = 3 gives two nuplets and position 0. At 0 or 8 there is nothing to divide: no
  // second nuplet is made, and the position names the end that was hit.
  const struct {
    double at;
    int position;
    bool isDivided;
  } cases[] = {{3, 0, true}, {0, -1, false}, {8, 1, false}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.at);
    const auto nuplet = CreateLines(2);
    VyrTopRibNuplet* rest = nullptr;
    // None of the expected values, so a position that was not written would show.
    int position = 10;
    VyrCrvParam param(it.at, static_cast<VyrCurve*>(nuplet->GetGeoNuplet()->GetTrack(0)));
    nuplet->SplitAtParam(param, 1, rest, &position);
    // The second nuplet belongs to the caller, and may be null.
    const std::unique_ptr<VyrTopRibNuplet> owned(rest);
    EXPECT_EQ(position, it.position);
    ASSERT_EQ(rest != nullptr, it.isDivided);
    if (!rest) continue;
    for (const int support : {1, 2}) {
      EXPECT_EQ(GetRange(*nuplet, support), std::pair(0.0, it.at));
      EXPECT_EQ(GetRange(*rest, support), std::pair(it.at, 8.0));
      // The two halves share the vertex at the division on both supports, although the parameter
      // was given on the first track alone.
      EXPECT_EQ(nuplet->GetEndVertex(1, support), rest->GetEndVertex(-1, support));
    }
  }
}

TEST_F(NupletPieces, LoseWhatLiesBeyondTheirEndVertices) {
  for (const int side : {-1, 1}) {
    SCOPED_TRACE(side);
    const auto nuplet = CreateLines(2);
    auto* const track = static_cast<VyrEdge*>(nuplet->GetTrack(1));
    VyrVertex* const end = TopologicalBasic::CreateVertexOnEdge(body_, track, {3, track->GetCurve()});
    // The nuplet now ends in the middle of its track, at y = 3, while the edge still runs from 0
    // to 8. TrimTracks removes the surplus: 3 remain if the end was moved, 5 if the start was.
    nuplet->SwapEndVertex(end, 1, side);
    EXPECT_EQ(nuplet->IsTrackToSplit(side, 1), end);
    EXPECT_EQ(nuplet->IsTrackToSplit(side, 2), nullptr);
    nuplet->TrimTracks(side, nullptr);
    EXPECT_EQ(GetRange(*nuplet, 1), side == 1 ? std::pair(0.0, 3.0) : std::pair(3.0, 8.0));
    EXPECT_EQ(static_cast<VyrEdge*>(nuplet->GetTrack(1))->GetLength(), side == 1 ? 3 : 5);
    EXPECT_EQ(GetRange(*nuplet, 2), std::pair(0.0, 8.0));
  }
}

// On an edge of a wire, alone and beside a bumper, on one between faces, and on a face with a track of its own.
TEST_F(TrackCuts, AnySupportLetsATrackBeTrimmed) {
  // The order matters: the two wires come first, and the choice of the body below compares with
  // the second.
  enum Kind { kWire, kWireWithBumper, kBorder, kFace };
  for (const Kind kind : {kWire, kWireWithBumper, kBorder, kFace}) {
    for (const int side : {-1, 1}) {
      SCOPED_TRACE(std::to_string(kind) + " side " + std::to_string(side));
      SetSupports({Keep(kind <= kWireWithBumper ? MakePolyline(*factory_, {{10, 0, 0}, {10, 8, 0}, {0, 8, 0}})
                                                : MakeBend(*factory_))});
      VyrDomain* const domain = macroTool_->GetSupportDomain(1);
      auto* const edge = CellAt<VyrEdge>(domain, {10, 4, 0});
      const auto nuplet =
          kind == kFace ? CreateNuplet({CellAt<VyrFace>(domain, {5, 4, 0})}, {CreateTrack(1, {5, 0, 0}, {5, 8, 0})})
                        : CreateNuplet({edge}, {edge->GetCurve()});
      VyrBody* const bumper = Keep(MakeSheet(*factory_, {10, 0, 0}, {0, 8, 0}, {0, 0, 5}));
      if (kind == kWireWithBumper) nuplet->GetSupp(1)->AddBumper(VyrCellsOf<VyrFace>(bumper)[1], 1);
      auto* const track = static_cast<VyrEdge*>(nuplet->GetTrack(1));
      VyrCrvParam at;
      // Found from the place, because the parameter on the curve of an existing edge need not be
      // its y.
      track->GetCurve()->GetParam({kind == kFace ? 5.0 : 10.0, 3, 0}, at);
      VyrVertex* const end = TopologicalBasic::CreateVertexOnEdge(body_, track, at);
      nuplet->SwapEndVertex(end, 1, side);
      // Taken before the trimming moves an end. If the curve runs down, the start is at y = 8, and
      // the end moved to 3 leaves 5 instead of 3.
      const bool runsUp = track->GetStartVertex()->GetMathPoint().GetY() < 1;
      const int domains = body_->GetNbDomains();
      nuplet->TrimTracks(side, nullptr);
      // Fetched again, so that the check also holds if the trimming puts a new edge in place of
      // the old one.
      auto* const trimmed = static_cast<VyrEdge*>(nuplet->GetTrack(1));
      EXPECT_NEAR(trimmed->GetLength(), runsUp == (side == 1) ? 3 : 5, 1e-6);
      EXPECT_EQ(nuplet->GetEndVertex(side, 1), end);
      EXPECT_EQ(body_->GetNbDomains(), domains);
      EXPECT_EQ(FindFaults(body_), "");
    }
  }
}

// Two nuplets share the tracks, and a vertex in their middle.
TEST_F(NupletPieces, GoOverToANewSolutionTogether) {
  const auto first = CreateLines(2);
  VyrTopRibNuplet* other = nullptr;
  VyrCrvParam middle(3, static_cast<VyrCurve*>(first->GetGeoNuplet()->GetTrack(0)));
  first->SplitAtParam(middle, 1, other, nullptr);
  const std::unique_ptr<VyrTopRibNuplet> second(other);
  auto* const solution =
      new LineGeoNuplet({CreateTrack(1, {4, 0, 0}, {4, 8, 0}), CreateTrack(2, {0, 0, 4}, {0, 8, 4})});
  // Keeps a reference of its own, so that the solution can still be compared after the nuplets
  // have taken it over.
  const VyrRef<VyrTopRibGeoNuplet> held(solution);
  VyrListPtrVyrGeometry lists[6];
  for (VyrTopRibNuplet* const nuplet : {first.get(), second.get()}) {
    // With recordOnly the nuplet keeps its old solution. The real change follows in the second
    // round, with the same lists.
    for (const bool recordOnly : {true, false}) {
      nuplet->SwitchToNewGeoNuplet(solution, &lists[0], &lists[1], &lists[2], &lists[3], &lists[4], &lists[5],
                                   recordOnly);
      EXPECT_EQ(nuplet->GetGeoNuplet() == solution, !recordOnly);
    }
  }
  for (const int support : {1, 2}) {
    auto* const track = static_cast<VyrEdge*>(first->GetTrack(support));
    EXPECT_EQ(second->GetTrack(support), track);
    EXPECT_EQ(track->GetCurve(), solution->GetTrack(support - 1));
    VyrPointOnEdgeCurve* ends[2];
    track->GetEndPoints(ends[0], ends[1]);
    const VyrMathVector offset = support == 1 ? VyrMathVector(4, 0, 0) : VyrMathVector(0, 0, 4);
    EXPECT_NEAR(ends[0]->GetMathPoint().DistanceTo(VyrMathO + offset), 0, 1e-6);
    EXPECT_NEAR(ends[1]->GetMathPoint().DistanceTo(VyrMathPoint(0, 8, 0) + offset), 0, 1e-6);
    // The vertex between the two nuplets must move as well, from offset 2 to 4, and stay at y = 3.
    VyrPointOnEdgeCurve* const cut = first->GetEndVertex(1, support)->GetPointOnEdge(track);
    ASSERT_NE(cut, nullptr);
    EXPECT_NEAR(cut->GetMathPoint().DistanceTo(VyrMathPoint(0, 3, 0) + offset), 0, 1e-6);
  }
}

TEST_F(NupletPieces, TakeBackWhatTheirTracksCut) {
  // Replaces the two sheets made in SetUp.
  SetSupports({Keep(MakeBend(*factory_))});
  VyrFace* const floor = CellAt<VyrFace>(macroTool_->GetSupportDomain(1), {5, 4, 0});
  for (const double x : {5.0, 10.0}) {  // inside, and along the border
    const auto nuplet = CreateNuplet({floor}, {CreateTrack(1, {x, 2, 0}, {x, 5, 0})});
    VyrCell* const track = nuplet->GetTrack(1);
    VyrListPtrVyrCell cells, before, after;
    VyrRawCollint types;
    // The shell is not disconnected, so the cut is still only noted and can be taken back: the
    // track has one carrier before and none after.
    CutTrackWithSupport(*nuplet, 1, 1, cells, types, nullptr, nullptr);
    EXPECT_EQ(cells, VyrListPtrVyrCell{track});
    VyrTopologicalOperator::GetAllCellSupports(track, before);
    EXPECT_EQ(before.Size(), 1);
    nuplet->UnsetTrackCutting(1);
    VyrTopologicalOperator::GetAllCellSupports(track, after);
    EXPECT_EQ(after.Size(), 0);
  }
}

TEST_F(NupletPieces, CutTheBorderOnWhichTheyEnd) {
  const auto nuplet = CreateLines(2);
  nuplet->SetSolType(VyrTopRibSupport::kInside | VyrTopRibSupport::kConfused);
  VyrEdge* const border = CellAt<VyrEdge>(GetFace(1), {2.5, 8, 0});
  VyrEdge* const other = CellAt<VyrEdge>(GetFace(1), {2.5, 0, 0});
  VyrVertex* const end = nuplet->GetEndVertex(1, 1);
  VyrCrvParam at;
  ASSERT_TRUE(border->GetCurve()->GetParam(end->GetMathPoint(), at));
  // The vertex so far has a place on the track alone. It needs one on the border too before the
  // border can be named as cut by it.
  end->JoinPoint(factory_->CreatePointOnEdgeCurve(border->GetCurve(), border->GetCurve(), at));
  nuplet->SetCutting(1, 1, border);
  EXPECT_EQ(nuplet->GetCuttingStatus(1, 1), 2);
  EXPECT_EQ(nuplet->GetLinkCell(1, 1), border);
  EXPECT_EQ(nuplet->GetCuttingStatus(-1, 1), 0);
  VyrTopologicalOperator& op = macroTool_->GetTopologicalOperator();
  // The opposite border, at y = 0, is untouched. Passing null below removes both the link and the
  // cut.
  EXPECT_EQ(op.RetrieveCuttingStatus(GetFace(1), other, 2, end), 0);
  nuplet->SetCutting(1, 1, nullptr);
  EXPECT_EQ(nuplet->GetLinkCell(1, 1), nullptr);
  EXPECT_EQ(op.RetrieveCuttingStatus(GetFace(1), border, 2, end), 0);
}

// The track runs along the edge between floor and cylinder, and cuts the floor only.
TEST_F(TrackCuts, ACutPassesToTheNextFace) {
  SetSupports({Keep(MakeBend(*factory_))});
  VyrDomain* const shell = macroTool_->GetSupportDomain(1);
  VyrFace *const floor = CellAt<VyrFace>(shell, {5, 4, 0}), *const cylinder = CellAt<VyrFace>(shell, {12.5, 4, 2.5});
  VyrEdge* const border = CellAt<VyrEdge>(shell, {10, 4, 0});
  const auto nuplet = CreateNuplet({floor}, {{border->GetCurve(), 2, 5}});
  auto* const track = static_cast<VyrEdge*>(nuplet->GetTrack(1));
  VyrTopologicalOperator& op = macroTool_->GetTopologicalOperator();
  VyrPointOnEdgeCurve* ends[2];
  track->GetEndPoints(ends[0], ends[1]);
  // Noted on the floor by hand: the track as a cut of the border between its two ends, then its
  // start vertex. The end vertex is left out, so the cylinder must list exactly these two cells.
  op.SetCutting(nullptr, floor, border, 2, track, border, border, ends[0], ends[1]);
  op.SetCutting(floor, border, 2, track->GetStartVertex(), ends[0], track);
  nuplet->SwitchCuttingOnSupport(1, nullptr, nullptr, floor, cylinder);
  VyrListPtrVyrCell cutting;
  op.DumpCutting(cylinder, border, cutting);
  EXPECT_EQ(cutting, (VyrListPtrVyrCell{track, track->GetStartVertex()}));
}
