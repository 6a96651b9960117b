/*
 * Finds curves on a surface that keep a distance from a guide: parallels to a guide curve, or arcs
 * about a guide point. Run picks between the two by the tool's type and fills a list of solutions,
 * which callers step through with BeginningSolution, NextSolution and GetSolution. Changing a
 * setting marks the results as stale, and the next query searches again. SearchStart stands apart:
 * it works out where a parallel starts on a border curve and leaves the solutions alone.
 */
#include "VyrConnect.h"

#include <algorithm>
#include <cmath>

#include "VyrConnectSolution.h"
#include "VyrCurve.h"
#include "VyrDistanceTool.h"
#include "VyrEquations.h"
#include "VyrErrors.h"
#include "VyrEuclidianCornerTool.h"
#include "VyrEuclidianParallelComputer.h"
#include "VyrGeoFactory.h"
#include "VyrGeoSearch.h"
#include "VyrGeoViews.h"
#include "VyrIsMissing.h"
#include "VyrLaw.h"
#include "VyrMathConstants.h"
#include "VyrParallelConnectTool.h"
#include "VyrPoint.h"
#include "VyrSphere.h"
#include "VyrSphereSection.h"
#include "VyrSurface.h"

namespace {

// Where a border curve passes a guide at the law's distance, square to it. The unknowns are the guide's parameter and
// the border's.
class StartEquations : public VyrEquations {
public:
  StartEquations(const VyrGeoView& guide, const VyrGeoView& border, const VyrParallelConnectTool& tool)
      : VyrEquations(2, 2), guide_(guide), border_(border), tool_(tool) {}
  double GetDistance(double t) const { return std::abs(tool_.GetDistanceAt(t)); }
  // Returns false where the guide stands still or the two points coincide, since the divisions
  // below would have a zero divisor.
  bool Eval(const double* x, double* values, double* derivatives) const override {
    VyrGeoJet c, e;
    guide_.Eval(x, 2, c);
    border_.Eval(x + 1, 1, e);
    const VyrMathVector way = e.point - c.point;
    const double distance = way.Norm(), speed = c.d[0].Norm();
    if (distance == 0 || speed == 0) return false;
    values[0] = way * c.d[0] / speed;
    // The change of the guide's speed is left out: its term carries the factor way * c.d[0], which
    // is zero at the solution.
    derivatives[0] = (way * c.dd[0] - c.d[0] * c.d[0]) / speed;
    derivatives[1] = e.d[0] * c.d[0] / speed;
    values[1] = distance - GetDistance(x[0]);
    // The slope of the distance law is taken by central difference, one step of VyrMathh1 to
    // either side.
    derivatives[2] =
        -(way * c.d[0]) / distance - (GetDistance(x[0] + VyrMathh1) - GetDistance(x[0] - VyrMathh1)) / (2 * VyrMathh1);
    derivatives[3] = way * e.d[0] / distance;
    return true;
  }

private:
  const VyrGeoView &guide_, &border_;
  const VyrParallelConnectTool& tool_;
};

}  // namespace

VyrConnect::VyrConnect(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrGeometry* guide,
                       short guideSense, VyrSurface* surface, short surfaceSense, VyrIPGMConnectTool* tool)
    : VyrGeoOperator(factory, configuration),
      guide_(guide),
      surface_(surface),
      tool_(tool),
      guideSense_(guideSense),
      surfaceSense_(surfaceSense),
      surfaceLimits_(surface->GetLimits()) {
  if (const auto* curve = dynamic_cast<const VyrCurve*>(guide)) guideLimits_ = curve->GetLimits();
}

VyrConnect::~VyrConnect() {
  ForgetSolutions();
}

// Run starts with this, so a pointer got from GetSolution should not be used once a setting has
// changed and results are asked for again.
void VyrConnect::ForgetSolutions() {
  for (VyrConnectSolution* solution : solutions_) solution->Release();
  solutions_.RemoveAll();
  present_ = 0;
  done_ = false;
}

// ---- Settings

void VyrConnect::SetLimits(const VyrCrvLimits& guideLimits) {
  guideLimits_ = guideLimits;
  done_ = false;
}

void VyrConnect::SetLimits(const VyrSurLimits& surfaceLimits) {
  surfaceLimits_ = surfaceLimits;
  done_ = false;
}

void VyrConnect::SetInitialPoints(const VyrMathSetOfPointsND& points, int) {
  initialPoints_ = std::make_unique<VyrMathSetOfPointsND>(points);
  done_ = false;
}

void VyrConnect::AddInitialPoint(double u, double v) {
  // No set and an empty set differ: MakeArcs keeps every arc for the former and none for the
  // latter.
  if (!initialPoints_) initialPoints_ = std::make_unique<VyrMathSetOfPointsND>(2);
  const double point[2] = {u, v};
  initialPoints_->AddPoint(point);
  done_ = false;
}

// ---- Solving

int VyrConnect::Run() {
  ForgetSolutions();
  if (!tool_) throw VyrKroInputError("GeoOpInputMissing_ERR_110");
  if (tool_->GetType() == VyrIPGMConnectTool::kCorner) {
    MakeArcs();
  } else {
    MakeParallels();
  }
  // Set last, so that a run that throws is tried again at the next query.
  done_ = true;
  return 0;
}

void VyrConnect::MakeParallels() {
  auto* const tool = dynamic_cast<VyrParallelConnectTool*>(tool_);
  auto* const guide = dynamic_cast<VyrCurve*>(guide_);
  if (!tool || !guide) throw VyrKroInputError("GeoOpInputMissing_ERR_110");
  std::unique_ptr<VyrParallelComputer> computer;
  // A distance tool supplies the computer for its own way of measuring; without one the Euclidian
  // computer is used.
  if (tool->GetDistanceTool()) {
    computer.reset(tool->GetDistanceTool()->GetParallelComputer(guide, guideLimits_, guideSense_, 0, surface_,
                                                                surfaceLimits_, surfaceSense_, 0, tool,
                                                                initialPoints_.get(), 0));
  } else {
    computer = std::make_unique<VyrEuclidianParallelComputer>(GetSoftwareConfiguration(), GetFactory(), guide,
                                                              guideLimits_, guideSense_, 0, surface_, surfaceLimits_,
                                                              surfaceSense_, 0, tool, initialPoints_.get(), 0);
  }
  if (!computer) throw VyrGeometricObjectsInternalError("GeoObIntNoComputer_ERR_104");
  computer->Compute(solutions_);
  // A point is no way back: the parallel goes on through it.
  if (tool->GetCheckTwist() != 1) return;
  VyrListPtr<VyrConnectSolution> kept;
  // Dropped solutions are released here, because the kept list replaces solutions_ and nothing in
  // it would point to them afterwards.
  for (VyrConnectSolution* solution : solutions_) {
    if (solution->IsTwisted() && !solution->IsPoint()) {
      solution->Release();
    } else {
      kept.Append(solution);
    }
  }
  solutions_ = kept;
}

namespace {
// Measures from a point to the polyline through the nodes. For a segment from (0, 0) to (4, 0) and
// the point (1, 3), ratio is 4 / 16 = 0.25 and the distance 3. The clamp makes a point beyond an
// end measure to that end, and a single node yields VyrMathInfinite.
double GetDistance(const std::vector<VyrTraceNode>& nodes, const VyrMathPoint& point) {
  double least = VyrMathInfinite;
  for (std::size_t i = 1; i < nodes.size(); ++i) {
    const VyrMathVector along = nodes[i].point - nodes[i - 1].point, way = point - nodes[i - 1].point;
    const double square = along * along;
    const double ratio = square > 0 ? std::clamp(way * along / square, 0.0, 1.0) : 0;
    least = std::min(least, (way - along * ratio).Norm());
  }
  return least;
}
}  // namespace

// The points at one distance from a point are where a sphere about it meets the surface.
void VyrConnect::MakeArcs() {
  const auto* const tool = dynamic_cast<const VyrEuclidianCornerTool*>(tool_);
  const auto* const point = dynamic_cast<const VyrPoint*>(guide_);
  if (!tool || !point) throw VyrKroInputError("GeoOpInputMissing_ERR_110");
  const VyrMathPoint centre = point->GetMathPoint();
  VyrSurParam foot;
  VyrMathVector normal(0, 0, 1);
  if (surface_->GetParam(centre, foot) != 0) surface_->EvalNormal(foot, normal);
  // The poles lie above and below the surface.
  VyrSphere* const sphere = GetFactory()->CreateSphere(VyrMathAxis::FromNormal(centre, normal), tool->GetRadius());
  std::vector<std::vector<VyrTraceNode>> arcs;
  for (std::vector<VyrTraceNode>& nodes : VyrFindSphereSection(surface_, surfaceLimits_, sphere)) {
    // Counter-clockwise about the surface's normal for side 1.
    const VyrTraceNode& middle = nodes[nodes.size() / 2];
    VyrMathVector up;
    surface_->EvalNormal({middle.x[0], middle.x[1], surface_}, up);
    // The cross product is the counter-clockwise direction at the middle node. With up along z and
    // the middle at (1, 0, 0) from the centre it is (0, 1, 0); a tangent of (0, -1, 0) then gives
    // -1 for side 1, and the arc is reversed.
    if ((up ^ (middle.point - centre)) * middle.tangent * tool->GetSide() < 0) VyrReverse(nodes);
    // The guide is a point: it has no parameter.
    for (VyrTraceNode& node : nodes) {
      // The section has u and v at places 0 and 1, while a solution reads them at 1 and 2, after
      // the guide's parameter. The copy is needed because x[1] is overwritten before its old value
      // moves on to x[2].
      const VyrTraceNode old = node;
      node.x[0] = node.dx[0] = 0;
      for (int i = 0; i < 2; ++i) node.x[1 + i] = old.x[i], node.dx[1 + i] = old.dx[i];
    }
    arcs.push_back(std::move(nodes));
  }
  // The arcs hold the traced values themselves, so the sphere can go before the solutions are
  // made.
  GetFactory()->Remove(sphere, 0);

  // Each initial point asks for the arc that passes it; one that none passes asks for nothing.
  std::vector<bool> isWanted(arcs.size(), !initialPoints_);
  for (int i = 0; initialPoints_ && i < initialPoints_->GetNumberOfPoints(); ++i) {
    const double* const init = initialPoints_->GetPoint(i);
    const VyrMathPoint start = surface_->EvalPoint({init[0], init[1], surface_});
    const auto nearest = std::min_element(arcs.begin(), arcs.end(), [&](const auto& one, const auto& other) {
      return GetDistance(one, start) < GetDistance(other, start);
    });
    // The arc must pass within a quarter of the radius: with a radius of 8, a point 1.5 away
    // selects it and one 3 away selects nothing.
    if (nearest != arcs.end() && GetDistance(*nearest, start) < tool->GetRadius() / 4) {
      isWanted[nearest - arcs.begin()] = true;
    }
  }
  for (std::size_t i = 0; i < arcs.size(); ++i) {
    if (isWanted[i]) solutions_.Append(new VyrConnectSolution(GetFactory(), guide_, surface_, arcs[i], false));
  }
}

// Refines a guess, initialPoint = (guide parameter, u, v), to the place where the parallel meets
// the border curve. On success t is the border's parameter, and start tells whether any guide is
// left to follow. When the result is false, initialPoint and t are as they came.
bool VyrConnect::SearchStart(VyrCurve* curve, int, double* initialPoint, VyrCrvParam& t, bool& start,
                             const VyrCrvLimits* limits) {
  start = false;
  const auto* const tool = dynamic_cast<const VyrParallelConnectTool*>(tool_);
  auto* const guide = dynamic_cast<VyrCurve*>(guide_);
  if (!curve || !initialPoint || !tool || !guide || !tool->GetRadiusLaw()) return VyrKronull(), false;
  const std::shared_ptr<const VyrGeoView> onGuide = VyrMakeView(guide, &guideLimits_);
  const std::shared_ptr<const VyrGeoView> onBorder = VyrMakeView(curve, limits);
  const VyrMathPoint near = surface_->EvalPoint({initialPoint[1], initialPoint[2], surface_});
  // The border's middle is the fallback guess; the place nearest to the initial point replaces it
  // if one is found.
  double x[2] = {initialPoint[0], onBorder->GetRange().Middle(0)};
  VyrPieceTree point(VyrMakeView(near)), border(onBorder);
  VyrGeoPlace place;
  if (VyrFindNearest(point, border, VyrMathInfinite, place)) x[1] = place.b[0];
  const double low[2] = {onGuide->GetRange().low[0], onBorder->GetRange().low[0]};
  const double high[2] = {onGuide->GetRange().high[0], onBorder->GetRange().high[0]};
  const double resolution = surface_->GetTolerance().GetResolution();
  // At the end of the guide that the way leads to, nothing is left to run on along.
  const auto leadsOn = [&] { return side_ > 0 ? x[0] < high[0] - resolution : x[0] > low[0] + resolution; };
  if (tool->GetDistanceTool() && !tool->GetDistanceTool()->MeasuresInSpace()) {
    // Places in space tell nothing of a distance along the shell: the parallel goes on where it has arrived.
    t = VyrCrvParam(x[1], curve->GetParamOwner());
    start = leadsOn();
    return true;
  }
  const StartEquations equations(*onGuide, *onBorder, *tool);
  const VyrRefinement refined = VyrRefine(equations, x, low, high);
  // Two tests decide on this point: the residual must be within a hundredth of the resolution, and
  // the point no farther from the initial one than the parallel's distance. With a distance of 5,
  // a solution 6 away is refused.
  const VyrMathPoint found = onBorder->EvalPoint(x + 1);
  // Farther away it is another start.
  if (refined.residual > resolution / 100 || found.DistanceTo(near) > equations.GetDistance(x[0])) return false;
  VyrSurParam at(initialPoint[1], initialPoint[2], surface_);
  double uv[2] = {at.GetU(), at.GetV()};
  const std::shared_ptr<const VyrGeoView> onSurface = VyrMakeView(surface_, &surfaceLimits_);
  // The search starts from the old u and v, which lie close to the wanted ones.
  VyrFindNear(*onSurface, found, uv);
  initialPoint[0] = x[0];
  initialPoint[1] = uv[0];
  initialPoint[2] = uv[1];
  t = VyrCrvParam(x[1], curve->GetParamOwner());
  start = leadsOn();
  return true;
}

// ---- Results

void VyrConnect::RunIfNeeded() {
  if (!done_) Run();
}

int VyrConnect::GetNumberOfSolutions() {
  RunIfNeeded();
  return solutions_.Size();
}

void VyrConnect::BeginningSolution() {
  RunIfNeeded();
  present_ = 0;
}

// present_ counts from 1, and 0 stands before the first solution, so call BeginningSolution once
// and then NextSolution before each GetSolution.
bool VyrConnect::NextSolution() {
  RunIfNeeded();
  if (present_ >= solutions_.Size()) return false;
  ++present_;
  return true;
}

VyrConnectSolution* VyrConnect::GetSolution() {
  RunIfNeeded();
  // Before any call to NextSolution this picks the first solution.
  return solutions_[std::max(present_, 1)];
}

bool VyrConnect::IsTwistedSolution() {
  const VyrConnectSolution* const solution = GetSolution();
  return solution && solution->IsTwisted();
}

// With VyrSkillBasic the search runs at once, otherwise on the first query. The unique_ptr frees
// the operator if Run throws; after that the caller owns it.
VyrConnect* CreateConnect(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrCurve* guide,
                          short guideSense, VyrSurface* surface, short surfaceSense, VyrIPGMConnectTool* tool,
                          VyrSkillValue skill) {
  if (VyrIsMissing({factory, guide, surface, tool})) return nullptr;
  auto operation = std::make_unique<VyrConnect>(factory, configuration, guide, guideSense, surface, surfaceSense, tool);
  if (skill == VyrSkillBasic) operation->Run();
  return operation.release();
}

VyrConnect* CreateConnect(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrGeometry* point,
                          VyrSurface* surface, short surfaceSense, VyrIPGMConnectTool* tool, VyrSkillValue skill) {
  if (VyrIsMissing({factory, point, surface, tool})) return nullptr;
  auto operation = std::make_unique<VyrConnect>(factory, configuration, point, 1, surface, surfaceSense, tool);
  if (skill == VyrSkillBasic) operation->Run();
  return operation.release();
}
