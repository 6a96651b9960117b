/*
 * Grows ribs over a shell, either as its section with a cutter or as the parallel of a guide.
 * SetShell or SetGuide comes first, since it creates the macro tool and an empty rib; StartAt,
 * StartWith or StartFrom then puts in the first nuplet, and Grow carries the rib on in one
 * direction. The macro tool's only tool creates the nuplets, and their ComputeSolutions takes the
 * start from PlaceStart, makes the tracks and appends the finished nuplets to the solutions.
 */
#pragma once
#include <memory>

#include "PlaneRib.h"
#include "VyrIntersectionSurSurWithInits.h"
#include "VyrPointOnSurface.h"
#include "VyrTopRib.h"
#include "VyrTopRibC1Utilities.h"
#include "VyrXParam.h"

// A small rib that really propagates: the section of one shell with a surface, carried from face to face. It runs so
// that the support's normal, the cutter's normal and the track are a right-handed frame.

class SectionMacroTool : public LineMacroTool {
public:
  VYR_META_CLASS(SectionMacroTool, LineMacroTool)
  SectionMacroTool(VyrSoftwareConfiguration* configuration, VyrSurface* cutter)
      : LineMacroTool(configuration), cutter_(cutter) {}
  VyrSurface* GetCutter() const { return cutter_; }
  // For the next rib.
  void SetCutter(VyrSurface* cutter) { cutter_ = cutter; }
  VyrTopRibTool* GetTool(VyrTopRibSupport** = nullptr, int = 0) override;

private:
  VyrSurface* cutter_;
};

// Finds where the nuplet begins on each support, when it follows another one, and tells the tool.
inline bool PlaceStart(VyrTopRibNuplet& nuplet, int direction, VyrSupContact* starts) {
  VyrTopRibTool& tool = *nuplet.GetTool();
  if (!tool.GetContacts(0, direction, &nuplet, starts)) return false;
  // Whoever gives contacts of his own gives their places too.
  for (int i = 1; i <= nuplet.GetDimension() && !tool.GetInitContact(); ++i) {
    VyrCell* const cell = nuplet.GetSupp(i)->GetSuppCell();
    // A reference into the tool, so the parameter found below is stored there. Supports count from
    // 1, but the array of contacts from 0.
    VyrXParam& place = *tool.GetContactXParam(0, i);
    if (cell->GetDimension() == 1) {
      starts[i - 1].GetCrvParam(static_cast<VyrEdge*>(cell), *place.GetCrvParam());
    } else {
      starts[i - 1].GetSurParam(nuplet.GetSoftwareConfiguration(), static_cast<VyrFace*>(cell), *place.GetSurParam());
    }
  }
  tool.SetTopQuality(0, true);
  return true;
}

// Intersects the whole surface of the face on support 1 with the cutter and makes one nuplet of
// each curve. The borders of the face play no part here.
class SectionNuplet : public LineNuplet {
public:
  VYR_META_CLASS(SectionNuplet, LineNuplet)
  using LineNuplet::LineNuplet;

  void ComputeSolutions(int direction, VyrListPtrVyrTopRibNuplet& solutions, int& usedInit, int&) override {
    auto* const face = static_cast<VyrFace*>(GetSupp(1)->GetSuppCell());
    VyrSurface* const cutter = GetCutter();
    std::vector<VyrSupContact> starts(GetDimension());
    const bool goesOn = PlaceStart(*this, direction, starts.data());
    usedInit = -1;
    const std::unique_ptr<VyrIntersectionSurSur> sections(
        VyrCreateIntersection(GetFactory(), GetSoftwareConfiguration(), face->GetSurface(), cutter));
    sections->Run();
    VyrListPtrVyrEdgeCurve curves;
    for (sections->BeginningCurve(); sections->NextCurve();) curves.Append(sections->GetEdgeCurve());
    // A first nuplet takes all the curves, while one that follows another takes only those
    // connected with the place where it begins.
    for (VyrEdgeCurve* const curve : goesOn ? GetThrough(curves, starts[0].GetEndVertex()->GetMathPoint()) : curves) {
      // One nuplet holds one geometric nuplet. With three curves this nuplet takes the first, and
      // two twins on the same supports take the others.
      VyrTopRibNuplet* const nuplet = solutions.Size() ? CreateTwin() : this;
      nuplet->SetGeoNuplet(CreateSolution(curve, FindSide(*face, *cutter, *curve)));
      solutions.Append(nuplet);
    }
    Chain(solutions);
  }

protected:
  // With its sense against the normal.
  virtual VyrSurface* GetCutter(int* sense = nullptr) {
    if (sense) *sense = 1;
    return static_cast<SectionMacroTool*>(GetMacroTool())->GetCutter();
  }
  virtual VyrTopRibGeoNuplet* CreateSolution(VyrEdgeCurve* curve, int side) { return new LineGeoNuplet({curve}, side); }

private:
  // The curves through the point, and those that go on from them; the others leave the factory.
  VyrListPtrVyrEdgeCurve GetThrough(VyrListPtrVyrEdgeCurve& curves, const VyrMathPoint& point) {
    // Grows by both ends of each curve that is kept, so that the next pieces can be found through
    // them.
    std::vector<VyrMathPoint> places{point};
    VyrListPtrVyrEdgeCurve kept;
    for (int i = 1; i <= curves.Size(); ++i) {
      const auto passes = [&](const VyrMathPoint& place) { return curves[i] && Passes(*curves[i], place); };
      if (std::none_of(places.begin(), places.end(), passes)) continue;
      const VyrCrvLimits limits = curves[i]->GetLimits();
      places.push_back(curves[i]->EvalPoint(limits.GetLow()));
      places.push_back(curves[i]->EvalPoint(limits.GetHigh()));
      kept.Append(std::exchange(curves[i], nullptr));
      // Starts again at the first curve, since one passed over before may touch the new ends. If
      // the point lies on piece 2 only, piece 2 is kept first and piece 1 is then found through
      // their common end. Each restart follows an entry set to null, which the test above skips,
      // so the loop ends.
      i = 0;
    }
    for (VyrEdgeCurve* const curve : curves) {
      if (curve) GetFactory()->Remove(curve);
    }
    return kept;
  }
  // A section that passes a pole of one of the surfaces comes in pieces, which go on smoothly.
  void Chain(VyrListPtrVyrTopRibNuplet& solutions) {
    struct CurveEnd {
      VyrMathPoint point;
      VyrMathVector tangent;
    };
    // Each distinct end is entered once, and its number, counted from 1, stands for it in the
    // lists of starts and ends.
    std::vector<CurveEnd> ends;
    VyrRawCollVyrLONG32 places[2];
    for (VyrTopRibNuplet* const nuplet : solutions) {
      auto* const curve = static_cast<VyrCurve*>(nuplet->GetGeoNuplet()->GetTrack(0));
      const VyrCrvLimits limits = curve->GetLimits();
      for (const int side : {0, 1}) {
        const VyrCrvParam at = side ? limits.GetHigh() : limits.GetLow();
        CurveEnd end{curve->EvalPoint(at), curve->EvalFirstDerivative(at)};
        end.tangent.Normalize();
        // The tangents have length 1, so the norm of their cross product is the sine of the angle
        // between them, and 1e-3 allows about 0.06 degrees. Opposite tangents match as well, so
        // pieces may meet head to head.
        const auto found = std::find_if(ends.begin(), ends.end(), [&](const CurveEnd& other) {
          return other.point.DistanceTo(end.point) < GetFactory()->GetResolution() &&
                 (other.tangent ^ end.tangent).Norm() < 1e-3;
        });
        // An end not met before gets the number of the entry that is appended next, so this must
        // come before push_back, which may also invalidate the iterator. Two pieces in a row give
        // the starts 1, 2 and the ends 2, 3; the common 2 joins them.
        places[side].Append(static_cast<int>(found - ends.begin()) + 1);
        if (found == ends.end()) ends.push_back(end);
      }
    }
    ManageConnexity(places[0], places[1], &solutions);
  }
  VyrTopRibNuplet* CreateTwin() {
    std::vector<VyrTopRibSupport*> supports;
    for (int i = 1; i <= GetDimension(); ++i) supports.push_back(GetSupp(i));
    VyrTopRibNuplet* const twin = GetTool()->CreateNuplet(supports.data(), GetDimension());
    twin->SetTool(GetTool());
    return twin;
  }
  // Finding a parameter is not enough: the curve's point there must also lie within ten
  // resolutions, a wider bound than the one for the ends in Chain.
  bool Passes(VyrCurve& curve, const VyrMathPoint& point) {
    VyrCrvParam at;
    return curve.GetParam(point, at) && curve.EvalPoint(at).DistanceTo(point) < 10 * GetFactory()->GetResolution();
  }
  // -1 when the curve runs as the section does. Its ends may be apexes, where a surface has no normal.
  int FindSide(VyrFace& face, VyrSurface& cutter, VyrCurve& curve) {
    VyrCrvParam middle;
    middle.SetParam(0.5, curve.GetLimits());
    const VyrMathPoint point = curve.EvalPoint(middle);
    int sense = 1;
    GetCutter(&sense);
    // The multiplications bind tighter than ^, so both normals are turned by their senses before
    // the cross product is taken.
    const VyrMathVector way = GetNormal(*face.GetSurface(), point) * (face.GetGeometryOrientation() * GetSense()) ^
                              GetNormal(cutter, point) * sense;
    // With the normals (0, 0, 1) of the face and (1, 0, 0) of the cutter the section runs along
    // (0, 1, 0). A curve with that tangent gives 1 and so side -1.
    return way * curve.EvalFirstDerivative(middle) > 0 ? -1 : 1;
  }
  // A face beyond a loop counts as seen from the other side.
  int GetSense() { return GetSupp(1)->GetOrientation() * (GetSupp(1)->HasLoopExtension() ? -1 : 1); }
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
  return GetOnlyTool<SectionRibTool>();
}

// The parallel of a guide on flat faces, to its left as seen against their normals: support 1 is an edge of the guide,
// support 2 a face.
class GuideMacroTool : public LineMacroTool {
public:
  VYR_META_CLASS(GuideMacroTool, LineMacroTool)
  GuideMacroTool(VyrSoftwareConfiguration* configuration, double distance)
      : LineMacroTool(configuration), distance_(distance) {}
  double GetDistance() const { return distance_; }
  int GetNbRollingSupp() override { return 1; }
  int GetNbGuideSupp() override { return 1; }
  int GetPosRolling(int) override { return 2; }
  int GetPosGuide(int) override { return 1; }
  VyrTopRibTool* GetTool(VyrTopRibSupport** = nullptr, int = 0) override;

private:
  // Counts to the left of the guide; a negative distance puts the parallel on its right.
  double distance_;
};

class GuideGeoNuplet : public LineGeoNuplet {
public:
  VYR_META_CLASS(GuideGeoNuplet, LineGeoNuplet)
  using LineGeoNuplet::LineGeoNuplet;
  // Goes the same length from the low limit of each track: when the source begins at 2 and the
  // target at 5, parameter 3 gives 6. No turn is needed because GuideNuplet draws the parallel
  // from the guide's low end to its high end.
  void GetPointOnTrack(int from, VyrCrvParam& param, int to, VyrCrvParam& result) override {
    auto *const source = static_cast<VyrCurve*>(GetTrack(from)), *const target = static_cast<VyrCurve*>(GetTrack(to));
    const double length = param.GetParam() - source->GetLimits().GetLow().GetParam();
    result = VyrCrvParam(target->GetLimits().GetLow().GetParam() + length, target);
  }
};

// The guide has to be straight, since only its two ends are moved aside, both in the direction
// found at its low end.
class GuideNuplet : public LineNuplet {
public:
  VYR_META_CLASS(GuideNuplet, LineNuplet)
  using LineNuplet::LineNuplet;

  void ComputeSolutions(int direction, VyrListPtrVyrTopRibNuplet& solutions, int& usedInit, int&) override {
    auto* const edge = static_cast<VyrEdge*>(GetSupp(1)->GetSuppCell());
    auto* const face = static_cast<VyrFace*>(GetSupp(2)->GetSuppCell());
    VyrSupContact starts[2];
    // The answer does not matter here, as the solution covers the whole edge either way; the call
    // is made for the places that it stores in the tool.
    PlaceStart(*this, direction, starts);
    usedInit = -1;
    VyrEdgeCurve* const curve = edge->GetCurve();
    VyrSurface* const surface = face->GetSurface();
    const VyrCrvLimits limits = curve->GetLimits();
    VyrMathVector normal;
    surface->EvalNormal(surface->GetDefaultParam(), normal);
    // The normal (0, 0, 1) and the tangent (1, 0, 0) give (0, 1, 0), which is left of the curve.
    VyrMathVector aside = normal * face->GetGeometryOrientation() ^ curve->EvalFirstDerivative(limits.GetLow());
    aside.Normalize();
    // The vector aside follows the curve, not the edge. For an edge that runs against its curve,
    // left is on the other side, so a distance of 5 becomes -5.
    const double distance =
        static_cast<GuideMacroTool*>(GetMacroTool())->GetDistance() * edge->GetGeometryOrientation();
    VyrSurParam ends[2];
    surface->GetParam(curve->EvalPoint(limits.GetLow()) + aside * distance, ends[0]);
    surface->GetParam(curve->EvalPoint(limits.GetHigh()) + aside * distance, ends[1]);
    VyrEdgeCurve* const parallel =
        GetFactory()->CreateEdgeCurve({GetFactory()->CreatePLine(surface, ends[0], ends[1])});
    // The side is -1 when both orientations agree and 1 when they differ.
    SetGeoNuplet(new GuideGeoNuplet({curve, parallel}, -edge->GetGeometryOrientation() * GetSupp(1)->GetOrientation()));
    solutions.Append(this);
  }
};

class GuideRibTool : public LineRibTool {
public:
  VYR_META_CLASS(GuideRibTool, LineRibTool)
  using LineRibTool::LineRibTool;
  VyrTopRibNuplet* CreateEmptyNuplet() override { return new GuideNuplet(2); }
};

inline VyrTopRibTool* GuideMacroTool::GetTool(VyrTopRibSupport**, int) {
  return GetOnlyTool<GuideRibTool>();
}

class SectionRibTest : public CellsTest {
protected:
  // The rib is then ready for its first nuplet.
  void SetShell(VyrBody* body, VyrSurface* cutter) {
    Prepare(std::make_unique<SectionMacroTool>(level_, cutter), {body}, {ShellOf(body)});
  }
  // The wire must come before the shell, because the guide's macro tool and nuplet expect the edge
  // as support 1 and the face as support 2.
  void SetGuide(VyrBody* wire, VyrBody* shell, double distance) {
    VyrListPtrVyrDomain wires;
    wire->GetAllDomains(wires, 1, 1);
    Prepare(std::make_unique<GuideMacroTool>(level_, distance), {wire, shell}, {wires[1], ShellOf(shell)});
  }
  // Puts the solution on the cells nearest to the place into the rib.
  void StartAt(const VyrMathPoint& place) { ASSERT_EQ(StartWith(1, place), 1) << "solutions on these cells"; }
  // One of several; the answer is their number.
  int StartWith(int solution, const VyrMathPoint& place) {
    VyrListPtrVyrCell cells;
    for (int i = 1; i <= macroTool_->GetNbSupports(); ++i) {
      VyrDomain* const domain = macroTool_->GetSupportDomain(i);
      cells.Append(domain->GetDimension() == 1 ? static_cast<VyrCell*>(CellAt<VyrEdge>(domain, place))
                                               : CellAt<VyrFace>(domain, place));
    }
    return StartWith(solution, cells);
  }
  // On one cell for each support.
  int StartWith(int solution, const VyrListPtrVyrCell& cells) {
    // Has to be complete before the next loop takes the addresses of its entries, as growing would
    // move them.
    std::vector<VyrListPtrVyrCell> lists;
    for (VyrCell* const cell : cells) lists.push_back({cell});
    VyrRawCollPV supports;
    VyrRawCollint senses;
    for (VyrListPtrVyrCell& list : lists) {
      supports.Append(&list);
      senses.Append(1);
    }
    VyrArrayOfNupletsLists solutions;
    VyrRawCollint firsts, lasts;
    rib_->FindInitialNuplet(supports, senses, nullptr, 0, solutions, firsts, lasts, 0, VyrTopRib::kCells, nullptr);
    int found = 0;
    for (int i = 1; i <= solutions.GetNbLists(); ++i) {
      // Lists without a first nuplet are not counted. With the firsts 3, 0, 1 and solution 2 the
      // third list goes into the rib and the answer is 2. A number beyond the last solution leaves
      // the rib as it was, yet the answer still tells how many there are.
      if (!firsts[i] || ++found != solution) continue;
      rib_->SetList(solutions.GetList(i), firsts[i], lasts[i], 1);
      // These nuplets now belong to the rib, so they leave the list before CleanNuplets clears up
      // the rest.
      solutions.GetList(i).RemoveAll();
    }
    solutions.CleanNuplets(0, false);
    return found;
  }
  // Begins in a place on the face, in which the tool's initial contact lies; false when nothing goes on from there.
  bool StartFrom(VyrFace* face, const VyrMathPoint& place, int direction) {
    rib_ = std::make_unique<VyrTopRib>();
    rib_->SetMacroTool(macroTool_.get());
    VyrTopRibTool* const tool = macroTool_->GetTool();
    VyrSurParam at;
    face->GetSurface()->GetParam(place, at);
    auto contacts = std::make_unique<VyrSupContact[]>(1);
    contacts[0] = VyrSupContact(body_->CreateVertex(factory_->CreatePointOnSurface(face->GetSurface(), at)), face);
    // Once the tool has an initial contact, PlaceStart works out no places, so the parameter has
    // to be written into the tool here as well.
    tool->SetInitContact(std::move(contacts));
    *tool->GetContactXParam(0, 1)->GetSurParam() = at;
    tool->SetTopQuality(0, true);
    VyrTopRibSupport support(face, 1, 1, VyrTopRibSupport::kInside);
    VyrTopRibSupport* supports = &support;
    return rib_->MakeAndAddNuplets(direction, tool, &supports, 1, nullptr, nullptr, false, nullptr, true);
  }
  bool Grow(int direction) {
    rib_->SetDirection(direction, false);
    const bool hasGrown = rib_->ContinueRibbon(direction, VyrTopRibPropagationNormal);
    // The count is shared by all ribs, so it is compared with its value before the check and not
    // with 0.
    const int faults = VyrTopRib::GetNbCheckKO();
    rib_->Check();
    EXPECT_EQ(VyrTopRib::GetNbCheckKO(), faults) << "neighbours do not share their ends";
    return hasGrown;
  }
  double GetLength(int support = 1) {
    double length = 0;
    for (int i = rib_->GetStartOfRib(); i <= rib_->GetEndOfRib(); ++i) {
      // A track that is not an edge, as where it shrinks to a point, adds no length.
      if (auto* const edge = dynamic_cast<VyrEdge*>(rib_->GetNuplet(i)->GetTrack(support))) length += edge->GetLength();
    }
    return length;
  }
  VyrMathPoint GetEnd(int direction) { return rib_->GetEndVertex(direction, 1)->GetMathPoint(); }

  VyrBody* body_ = nullptr;
  std::unique_ptr<LineMacroTool> macroTool_;
  // Declared after the macro tool, because members are destroyed in reverse order and the rib uses
  // that tool.
  std::unique_ptr<VyrTopRib> rib_;

private:
  void Prepare(std::unique_ptr<LineMacroTool> macroTool, VyrListPtrVyrBody bodies, VyrListPtrVyrDomain domains) {
    rib_.reset();  // before the macro tool that it uses
    body_ = Keep(factory_->CreateBody());
    macroTool_ = std::move(macroTool);
    macroTool_->Set(body_, bodies.Size(), &bodies, &domains, nullptr, nullptr, nullptr);
    rib_ = std::make_unique<VyrTopRib>();
    rib_->SetMacroTool(macroTool_.get());
  }
};
