// Tracks cut by the face or the edge on which they run.
#include <sstream>

#include "NupletCuts.h"
#include "NupletSplits.h"
#include "PlaneRib.h"
#include "TestBodies.h"
#include "VyrCylinder.h"
#include "VyrMathConstants.h"
#include "VyrTopologicalOperator.h"

namespace {

class TrackCuts : public PlaneRibTest {
protected:
  using Cells = std::vector<VyrCell*>;

  // A nuplet on these cells, whose tracks are whole edges on the curves.
  std::unique_ptr<VyrTopRibNuplet> CreateNuplet(const Cells& supports, const std::vector<VyrEdgeCurve*>& curves,
                                                int solType = 1) {
    VyrTopRibTool* const tool = macroTool_->GetTool();
    auto nuplet = std::make_unique<LineNuplet>(static_cast<int>(supports.size()));
    nuplet->SetTool(tool);
    for (std::size_t i = 0; i < supports.size(); ++i) nuplet->SetSupport(i + 1, {supports[i], 1, 1, solType});
    nuplet->SetGeoNuplet(new LineGeoNuplet({curves.begin(), curves.end()}));
    for (std::size_t i = 0; i < curves.size(); ++i) {
      VyrEdge* const track = body_->CreateEdge(curves[i]);
      BoundEdge(body_, track, curves[i]->GetLimits().GetLow(), curves[i]->GetLimits().GetHigh());
      nuplet->AddTrack(track, i + 1, false);
    }
    return nuplet;
  }
  VyrEdgeCurve* CreateCurve(VyrSurface* surface, const VyrSurParam& from, const VyrSurParam& to) {
    return factory_->CreateEdgeCurve({factory_->CreatePLine(surface, from, to)});
  }

  // Solution type and length of each piece. The pieces go.
  std::string Cut(VyrTopRibNuplet& nuplet, int support = 1) {
    VyrListPtrVyrCell cells, faces;
    VyrRawCollint types;
    CutTrackWithSupport(nuplet, 1, support, cells, types, &faces, nullptr);
    return Describe(cells, types);
  }
  std::string Describe(const VyrListPtrVyrCell& cells, const VyrRawCollint& types) {
    EXPECT_EQ(cells.Size(), types.Size());
    std::ostringstream text;
    for (int i = 1; i <= cells.Size(); ++i) {
      auto* const edge = static_cast<VyrEdge*>(cells[i]);
      text << (i > 1 ? ", " : "") << types[i] << ":" << std::round(edge->GetLength() * 1e5) / 1e5;
      if (i > 1) {
        EXPECT_EQ(edge->GetStartVertex(), static_cast<VyrEdge*>(cells[i - 1])->GetEndVertex());
      }
    }
    for (VyrCell* const cell : cells) macroTool_->GetTopologicalOperator().DestroyEdge(static_cast<VyrEdge*>(cell));
    return text.str();
  }
};

}  // namespace

TEST_F(TrackCuts, APieceOutsideTheFaceIsCutOff) {
  SetSupports({Keep(MakeHoledSheet(*factory_, 10, 10, 2))});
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
    EXPECT_EQ(Cut(*CreateNuplet({GetFace(1)}, {CreateTrack(1, it.from, it.to)})), it.pieces);
  }
}

// Half a cylinder, on which a track goes round three quarters.
TEST_F(TrackCuts, ATrackLeavesARoundFace) {
  SetSupports(VyrListPtrVyrBody{Keep(MakeFreeShells(MakeCylinder(*factory_, VyrMathAxis(), 2, 5)))});
  for (VyrFace* const face : VyrCellsOf<VyrFace>(macroTool_->GetSupportDomain(1))) {
    if (!face->GetSurface()->IsATypeOf(VyrCylinder::kTypeId)) continue;
    VyrSurLimits limits;
    face->GetParamLimits(limits);
    double low, high, bottom, top;
    limits.GetExtremities(low, bottom, high, top);
    const double quarter = (high - low) / 2;
    EXPECT_EQ(Cut(*CreateNuplet({face}, {CreateCurve(face->GetSurface(), {low + quarter, 2}, {high + quarter, 2})})),
              "1:3.14159, 2:3.14159");
  }
}
