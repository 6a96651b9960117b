/*
 * Supplies the rib framework with its simplest kind of solution, straight tracks on plane
 * supports. The macro tool hands out one tool, the tool makes empty nuplets, and a test fills such
 * a nuplet with supports and with a geometric nuplet that holds the tracks and tells which places
 * on them belong together. SetSupports has to run before the fixture's other helpers, since they
 * read the supports and the tool from the macro tool that it creates.
 */
#pragma once
#include <memory>
#include <vector>

#include "CellsTest.h"
#include "VyrEdgeCurve.h"
#include "VyrPLine.h"
#include "VyrRef.h"
#include "VyrSurface.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibTool.h"

// A rib whose solution is one straight line on each of its plane supports.

// Places of two tracks belong together at one length from the start. A track may run against the first one, or be a
// point.
class LineGeoNuplet : public VyrTopRibGeoNuplet {
public:
  VYR_META_CLASS(LineGeoNuplet, VyrTopRibGeoNuplet)
  explicit LineGeoNuplet(std::vector<VyrGeometry*> tracks, int side = -1) : tracks_(std::move(tracks)), side_(side) {}

  int GetDimension() override { return static_cast<int>(tracks_.size()); }
  VyrGeometry* GetTrack(int track) override { return tracks_[track]; }
  short GetTrackDimension(int track) override { return static_cast<short>(tracks_[track]->GetDimension()); }
  void SetTrack(int track, VyrGeometry* geometry) override { tracks_[track] = geometry; }
  int GetSide(int) override { return side_; }
  // The sign of the dot product of the start tangents decides, so a track counts as turned when it
  // sets out against track 0.
  short GetTrackOrientation(int track) override { return GetDirection(0) * GetDirection(track) < 0 ? -1 : 1; }
  void GetPointOnTrack(int from, VyrCrvParam& param, int to, VyrCrvParam& result) override {
    // A point has no curve parameter, so the result stays as the caller left it.
    if (GetTrackDimension(to) != 1) return;
    auto* const curve = static_cast<VyrCurve*>(tracks_[to]);
    // Two tracks that both run against the first one are not turned against each other. If they
    // are turned, the length is taken from the far end: with a high limit of 10, parameter 3
    // becomes 7. This relies on limits that begin at 0.
    const bool isTurned = GetTrackOrientation(from) != GetTrackOrientation(to);
    const double length = curve->GetLimits().GetHigh().GetParam();
    result = VyrCrvParam(isTurned ? length - param.GetParam() : param.GetParam(), curve);
  }

private:
  VyrMathVector GetDirection(int track) {
    if (GetTrackDimension(track) != 1) return {};
    auto* const curve = static_cast<VyrCurve*>(tracks_[track]);
    return curve->EvalFirstDerivative(curve->GetLimits().GetLow());
  }

  std::vector<VyrGeometry*> tracks_;
  int side_;
};

class LineNuplet : public VyrTopRibNuplet {
public:
  VYR_META_CLASS(LineNuplet, VyrTopRibNuplet)
  explicit LineNuplet(int nbSupports) : VyrTopRibNuplet(nbSupports) {}
  // Adds nothing: the geometry is set from outside through SetGeoNuplet, or found by an override
  // in a derived class.
  void ComputeSolutions(int, VyrListPtrVyrTopRibNuplet&, int&, int&) override {}
  bool DegeneratedTrackAllowed(int) override { return true; }
  using VyrTopRibNuplet::CreateRawTracks;
};

class LineRibTool : public VyrTopRibTool {
public:
  VYR_META_CLASS(LineRibTool, VyrTopRibTool)
  LineRibTool(VyrTopRibMacroTool* macroTool, VyrBody* body, VyrListPtrVyrBody& bodies,
              const VyrListPtrVyrDomain& domains)
      : VyrTopRibTool(macroTool, body, bodies, domains) {}
  VyrTopRibNuplet* CreateEmptyNuplet() override { return new LineNuplet(GetMacroTool()->GetNbSupports()); }
  // The copy has its own list of tracks, but the list points to the same geometry as the
  // original's.
  VyrTopRibGeoNuplet* CloneGeoNuplet(VyrTopRibGeoNuplet* geo) override {
    return new LineGeoNuplet(static_cast<const LineGeoNuplet&>(*geo));
  }
  bool CutClosedEdge() override { return true; }
};

// All supports roll.
class LineMacroTool : public VyrTopRibMacroTool {
public:
  VYR_META_CLASS(LineMacroTool, VyrTopRibMacroTool)
  using VyrTopRibMacroTool::VyrTopRibMacroTool;
  int GetNbRollingSupp() override { return GetNbSupports(); }
  int GetNbGuideSupp() override { return 0; }
  int GetPosRolling(int i) override { return i; }
  int GetPosGuide(int) override { return 0; }
  VyrTopRibTool* GetTool(VyrTopRibSupport** = nullptr, int = 0) override { return GetOnlyTool<LineRibTool>(); }

protected:
  // The tool is made on the first call and not in the constructor, because the bodies and domains
  // it takes come in through Set. Later calls return that same tool, whatever type they name.
  template <class Tool>
  VyrTopRibTool* GetOnlyTool() {
    if (ribTools_.empty()) {
      ribTools_.push_back(
          std::make_unique<Tool>(this, GetCreationBody(), GetSupportBody(), VyrTopRibMacroTool::GetSupportDomain()));
    }
    return ribTools_.front().get();
  }
};

class PlaneRibTest : public CellsTest {
protected:
  // The first face of a sheet, or the first edge of a wire, becomes a support.
  void SetSupports(VyrListPtrVyrBody bodies) {
    VyrListPtrVyrDomain shells;
    for (VyrBody* const body : bodies) shells.Append(body->GetDimension() == 1 ? body->GetDomain(1) : ShellOf(body));
    body_ = Keep(factory_->CreateBody());
    macroTool_ = std::make_unique<LineMacroTool>(level_);
    macroTool_->Set(body_, bodies.Size(), &bodies, &shells, nullptr, nullptr, nullptr);
  }
  VyrFace* GetFace(int i) const { return VyrCellsOf<VyrFace>(macroTool_->GetSupportDomain(i))[1]; }
  VyrCell* GetCell(int i) const {
    VyrDomain* const domain = macroTool_->GetSupportDomain(i);
    if (domain->GetDimension() == 2) return GetFace(i);
    return VyrCellsOf<VyrEdge>(domain)[1];
  }
  // The line is drawn between two parameters of the surface, so it is straight in space only
  // because the support is a plane.
  VyrEdgeCurve* CreateTrack(int i, const VyrMathPoint& from, const VyrMathPoint& to) {
    VyrSurface* const surface = GetFace(i)->GetSurface();
    VyrSurParam start, end;
    surface->GetParam(from, start), surface->GetParam(to, end);
    return factory_->CreateEdgeCurve({factory_->CreatePLine(surface, start, end)});
  }
  // Each support gets the first cell of its domain, so the nuplet may not have more supports than
  // SetSupports was given bodies.
  void Prepare(VyrTopRibNuplet& nuplet, VyrTopRibGeoNuplet* geo) {
    nuplet.SetTool(macroTool_->GetTool());
    for (int i = 1; i <= nuplet.GetDimension(); ++i) nuplet.SetSupport(i, {GetCell(i), 1, 1, 0});
    nuplet.SetGeoNuplet(geo);
  }
  std::unique_ptr<VyrTopRibNuplet> CreateNuplet(VyrTopRibGeoNuplet* geo) {
    std::unique_ptr<VyrTopRibNuplet> nuplet(macroTool_->GetTool()->CreateEmptyNuplet());
    Prepare(*nuplet, geo);
    return nuplet;
  }

  VyrBody* body_ = nullptr;
  // Nuplets must be gone before SetSupports runs again, as it replaces the macro tool and their
  // tool goes with the old one.
  std::unique_ptr<LineMacroTool> macroTool_;
};
