#pragma once
#include <memory>

#include "PlaneRib.h"
#include "VyrIntersectionSurSurWithInits.h"
#include "VyrTopRib.h"

// A small rib that really propagates: the section of one shell with a surface, carried from face to face. It runs so
// that the support's normal, the cutter's normal and the track are a right-handed frame.

class SectionMacroTool : public LineMacroTool {
public:
  VYR_META_CLASS(SectionMacroTool, LineMacroTool)
  SectionMacroTool(VyrSoftwareConfiguration* configuration, VyrSurface* cutter)
      : LineMacroTool(configuration), cutter_(cutter) {}
  VyrSurface* GetCutter() const { return cutter_; }
  VyrTopRibTool* GetTool(VyrTopRibSupport** = nullptr, int = 0) override;

private:
  VyrSurface* cutter_;
};

class SectionNuplet : public LineNuplet {
public:
  VYR_META_CLASS(SectionNuplet, LineNuplet)
  using LineNuplet::LineNuplet;

  void ComputeSolutions(int direction, VyrListPtrVyrTopRibNuplet& solutions, int& usedInit, int&) override {
    auto* const face = static_cast<VyrFace*>(GetSupp(1)->GetSuppCell());
    VyrSurface* const cutter = static_cast<SectionMacroTool*>(GetMacroTool())->GetCutter();
    VyrSupContact start;
    const bool goesOn = GetTool()->GetContacts(0, direction, this, &start) && start.GetEndVertex();
    GetTool()->SetTopQuality(0, goesOn);
    usedInit = -1;
    const std::unique_ptr<VyrIntersectionSurSur> sections(
        VyrCreateIntersection(GetFactory(), GetSoftwareConfiguration(), face->GetSurface(), cutter));
    sections->Run();
    for (sections->BeginningCurve(); sections->NextCurve();) {
      VyrEdgeCurve* const curve = sections->GetEdgeCurve();
      if (goesOn && !Passes(*curve, start.GetEndVertex()->GetMathPoint())) continue;
      VyrTopRibNuplet* const nuplet = solutions.Size() ? CreateTwin() : this;
      nuplet->SetGeoNuplet(new LineGeoNuplet({curve}, FindSide(*face, *cutter, *curve)));
      solutions.Append(nuplet);
    }
  }

private:
  VyrTopRibNuplet* CreateTwin() {
    VyrTopRibSupport* support = GetSupp(1);
    VyrTopRibNuplet* const twin = GetTool()->CreateNuplet(&support, 1);
    twin->SetTool(GetTool());
    return twin;
  }
  bool Passes(VyrCurve& curve, const VyrMathPoint& point) {
    VyrCrvParam at;
    return curve.GetParam(point, at) && curve.EvalPoint(at).DistanceTo(point) < 10 * GetFactory()->GetResolution();
  }
  // -1 when the curve runs as the section does.
  int FindSide(VyrFace& face, VyrSurface& cutter, VyrCurve& curve) {
    const VyrCrvParam start = curve.GetLimits().GetLow();
    const VyrMathVector way = GetNormal(*face.GetSurface(), curve.EvalPoint(start)) *
                                  (face.GetGeometryOrientation() * GetSupp(1)->GetOrientation()) ^
                              GetNormal(cutter, curve.EvalPoint(start));
    return way * curve.EvalFirstDerivative(start) > 0 ? -1 : 1;
  }
  static VyrMathVector GetNormal(VyrSurface& surface, const VyrMathPoint& point) {
    VyrSurParam at;
    VyrMathVector normal;
    surface.GetParam(point, at);
    surface.EvalNormal(at, normal);
    return normal;
  }
};

class SectionRibTool : public LineRibTool {
public:
  VYR_META_CLASS(SectionRibTool, LineRibTool)
  using LineRibTool::LineRibTool;
  VyrTopRibNuplet* CreateEmptyNuplet() override { return new SectionNuplet(1); }
};

inline VyrTopRibTool* SectionMacroTool::GetTool(VyrTopRibSupport**, int) {
  if (ribTools_.empty()) {
    ribTools_.push_back(std::make_unique<SectionRibTool>(this, GetCreationBody(), GetSupportBody(),
                                                         VyrTopRibMacroTool::GetSupportDomain()));
  }
  return ribTools_.front().get();
}

class SectionRibTest : public CellsTest {
protected:
  // The rib is ready for its first nuplet.
  void SetShell(VyrBody* body, VyrSurface* cutter) {
    rib_.reset();  // before the macro tool that it uses
    body_ = Keep(factory_->CreateBody());
    macroTool_ = std::make_unique<SectionMacroTool>(level_, cutter);
    VyrListPtrVyrBody bodies{body};
    VyrListPtrVyrDomain shells{ShellOf(body)};
    macroTool_->Set(body_, 1, &bodies, &shells, nullptr, nullptr, nullptr);
    rib_ = std::make_unique<VyrTopRib>();
    rib_->SetMacroTool(macroTool_.get());
  }
  // Puts the section of the face nearest to the place into the rib, with nothing beyond the face.
  void StartAt(const VyrMathPoint& place) {
    VyrListPtrVyrCell faces{CellAt<VyrFace>(macroTool_->GetSupportDomain(1), place)};
    VyrArrayOfNupletsLists solutions;
    VyrRawCollint firsts, lasts;
    rib_->FindInitialNuplet({&faces}, {1}, nullptr, 0, solutions, firsts, lasts, 0, VyrTopRib::kCells, nullptr);
    ASSERT_EQ(solutions.GetNbLists(), 1);
    rib_->SetList(solutions.GetList(1), firsts[1], lasts[1], 1);
  }
  bool Grow(int direction) {
    rib_->SetDirection(direction, false);
    return rib_->ContinueRibbon(direction, VyrTopRibPropagationNormal);
  }
  double GetLength() {
    double length = 0;
    for (int i = rib_->GetStartOfRib(); i <= rib_->GetEndOfRib(); ++i) {
      if (auto* const edge = dynamic_cast<VyrEdge*>(rib_->GetNuplet(i)->GetTrack(1))) length += edge->GetLength();
    }
    return length;
  }
  VyrMathPoint GetEnd(int direction) { return rib_->GetEndVertex(direction, 1)->GetMathPoint(); }

  VyrBody* body_ = nullptr;
  std::unique_ptr<SectionMacroTool> macroTool_;
  std::unique_ptr<VyrTopRib> rib_;
};
