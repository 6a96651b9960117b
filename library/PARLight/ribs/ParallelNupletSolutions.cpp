/*
 * Finds the curves at a given distance from a guide edge, or round a guide vertex, on one face and
 * turns them into nuplets. ComputeSolutions gets an operator from CreateOpConnect, which fits
 * curve, sides and limits to the kind of guide, and wraps each usable result as geometry. A preset
 * solution, left by ComputeTransitionNuplets or by the report on an edge, takes precedence over
 * these results. The radius and gap methods at the end tell ExtendGuide how far an edge must be
 * prolonged. Building the operator also sets the nuplet's orientation and the tool's side, so
 * those are read only afterwards.
 */
#include <algorithm>
#include <cmath>

#include "ParallelNuplets.h"
#include "TopologicalBasic.h"
#include "VyrArrayOfNupletsLists.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCompositeLaw.h"
#include "VyrConnect.h"
#include "VyrConnectSolution.h"
#include "VyrDomainBorders.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrEuclidianCornerTool.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsBoxIntersecting.h"
#include "VyrIsMissing.h"
#include "VyrLocalAnalysis1D.h"
#include "VyrMathBox.h"
#include "VyrParallelConnectTool.h"
#include "VyrParallelGeoNuplet.h"
#include "VyrParallelMacroTool.h"
#include "VyrParallelNuplet.h"
#include "VyrParallelTool.h"
#include "VyrPoint.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSelectCurveParallelTool.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTopData.h"
#include "VyrTopDistanceTool.h"
#include "VyrTopRibC1Utilities.h"
#include "VyrVertex.h"

// Solutions of a parallel nuplet: the parallel of its guide on its face, as the connection operator finds it.

namespace {

// The type is checked before the cast, so a corner tool gives null and not a wrongly typed
// pointer.
VyrParallelConnectTool* AsParallelTool(VyrIPGMConnectTool* tool) {
  return tool && tool->GetType() == VyrIPGMConnectTool::kParallel ? static_cast<VyrParallelConnectTool*>(tool)
                                                                  : nullptr;
}

VyrParallelTool* GetParallelTool(const VyrTopRibNuplet& nuplet) {
  return static_cast<VyrParallelTool*>(nuplet.GetTool());
}

VyrTopDistanceTool* GetDistanceTool(VyrTopRibMacroTool& macroTool) {
  VyrTopDistanceTool* tool = nullptr;
  macroTool.GetAsParallelMacroTool()->GetDistanceTool(tool);
  return tool;
}

// The guide edge, its sense in the wire and the tool that knows its distance.
struct Guide {
  Guide(VyrEdge* guideEdge, VyrTopRibMacroTool& macroTool, const VyrParallelTool& tool) : edge(guideEdge) {
    // GetPosition returns the edge's rank in the wire and fills inWire as well. The rank then
    // selects the connection tool, so edges of one wire can have different radius laws.
    rank = macroTool.GetSupportDomain(kGuide)->GetPosition(edge, &inWire);
    connectTool = AsParallelTool(tool.GetConnectTool(rank));
  }
  VyrEdge* edge;
  int rank = 0;
  short inWire = 1;
  VyrParallelConnectTool* connectTool;
};

// Whether something of the face is as far from the point as the round corner.
bool MayReach(const VyrMathPoint& point, const VyrFace& face, const VyrIPGMConnectTool& tool) {
  const auto* const corner = dynamic_cast<const VyrEuclidianCornerTool*>(&tool);
  VyrMathBox box = face.GetLooseBox();
  VyrMathPoint ends[8];
  // The box is widened a little so that a face just touching the reach is not lost. Without a
  // corner tool or box corners nothing can be ruled out, and the answer is true.
  box.Inflate(2 * face.GetTolerance().GetResolution());
  if (!corner || !box.GetExtremities(ends)) return true;
  const auto isBeyond = [&](const VyrMathPoint& end) { return end.DistanceTo(point) >= corner->GetRadius(); };
  // A sphere meets the box only if the nearest point is within the radius and some corner is at or
  // beyond it. With radius 5, a box from 2 to 8 away may be reached; one whose furthest corner is
  // 4 away lies wholly inside and cannot.
  return box.DistanceTo(point) <= corner->GetRadius() && std::any_of(std::begin(ends), std::end(ends), isBeyond);
}

// How far the parallel lies from its guide at most.
double GetGreatestDistance(const VyrParallelConnectTool& tool) {
  // Without a law the distance is unknown, and infinity keeps the box test from excluding the
  // face. A law from -3 to 2 gives 3, since the sign only tells the side.
  if (!tool.GetRadiusLaw()) return VyrGetDefaultTolerance().GetInfinite();
  double least = 0, greatest = 0;
  tool.GetRadiusLaw()->GetExtrema(least, greatest);
  return std::max(std::abs(least), std::abs(greatest));
}

}  // namespace

void VyrParallelNuplet::ComputeSolutions(int, VyrListPtrVyrTopRibNuplet& solutions, int& usedInit, int& usedExit) {
  usedInit = usedExit = -1;
  VyrParallelTool* const tool = GetParallelTool(*this);
  VyrConnect* const connect = CreateOpConnect();
  if (connect && tool) tool->RegisterTool(connect);
  // The preset geometry goes into this nuplet itself and the list is left as it came. usedInit = 0
  // marks this case, against -1 for computed solutions.
  if (presetSolution_) {
    usedInit = 0;
    degenerateSolution_ = false;
    SetGeoNuplet(presetSolution_.get());
    return;
  }
  if (!connect) return;

  // The orientation is read after the operator exists, because building it along an edge sets it,
  // and before the loop, because the first solution may flip it on this nuplet. If it started at 1
  // and the first result runs against the guide, this nuplet turns to -1 but the second must still
  // start from 1.
  const int count = connect->GetNumberOfSolutions(), alongGuide = GetOrientation();
  connect->BeginningSolution();
  for (int i = 0; i < count && connect->NextSolution(); ++i) {
    const VyrRef<VyrTopRibGeoNuplet> solution(CreateGeoNuplet(connect->GetSolution()));
    if (!solution) continue;
    VyrParallelNuplet* nuplet = this;
    // While the list is empty the solution goes into this nuplet; further ones go into duplicates
    // of it. A duplicate carries the earlier solution's data, so the degenerate flag, the
    // orientation and the geometry are all set again below.
    if (solutions.Size()) {
      nuplet = new VyrParallelNuplet;
      nuplet->DuplicateContents(this);
    }
    solutions.Append(nuplet);
    nuplet->degenerateSolution_ = connect->IsTwistedSolution();
    nuplet->SetOrientation(connect->GetSolution()->RunsAgainstGuide() ? -alongGuide : alongGuide);
    nuplet->SetGeoNuplet(solution.get());
  }
  // Cutting information and connexity concern how several solutions relate to each other, so a
  // single one is finished here.
  if (solutions.Size() < 2) return;
  VyrRawCollVyrLONG32 starts, ends;
  GetGeometryCuttingInfoFromConnect(connect, starts, ends);
  ManageConnexity(starts, ends, &solutions);
}

VyrConnect* VyrParallelNuplet::CreateOpConnect() {
  // An operator already kept is handed back unchanged. A new one is not stored here: the caller
  // has to register it, and RenewConnect and ComputeTransitionNuplets also put it into connect_.
  if (connect_) return connect_;
  VyrParallelTool* const tool = GetParallelTool(*this);
  VyrTopRibMacroTool* const macroTool = tool ? tool->GetMacroTool() : nullptr;
  if (!macroTool) return nullptr;
  VyrCell* const guideCell = GetSupp(kGuide)->GetSuppCell();
  auto* const face = VyrAs<VyrFace>(GetSupp(kRolling)->GetSuppCell());
  if (!guideCell || !face) return nullptr;
  if (auto* const vertex = VyrAs<VyrVertex>(guideCell)) return CreateConnectAroundVertex(*vertex, *face);
  auto* const edge = VyrAs<VyrEdge>(guideCell);
  return edge ? CreateConnectAlongEdge(*edge, *face) : nullptr;
}

// Where the wire bends or has a gap, the guide goes on until the parallels of both edges can meet.
bool VyrParallelNuplet::ExtendGuide(VyrEdge& edge, VyrTopDistanceTool& distanceTool, VyrCurve*& curve,
                                    VyrCrvLimits& limits) {
  VyrSoftwareConfiguration* const configuration = GetSoftwareConfiguration();
  const double resolution = GetFactory()->GetResolution();
  double ratios[2] = {0, 0}, length = 0;
  bool isExtended = false;
  // This call also delivers the edge's length, by which the ratios below are divided; a degenerate
  // edge is left unextended.
  if (!IsEdgeDegenerate(configuration, &edge, resolution, &length)) {
    for (const int side : {1, -1}) {
      double adjusted = 0;
      if (GetVertexGap(side, &adjusted) <= resolution) continue;
      // The extension is given as a share of the edge's length, twice the adjusted gap: 0.5 on an
      // edge of length 10 gives 0.1. Index 0 belongs to side -1 and index 1 to side 1. Whether to
      // extend at all is decided by the plain gap.
      ratios[side == 1] = 2 * adjusted / std::abs(length);
      isExtended = true;
    }
  }
  VyrEdge* same = nullptr;
  VyrEdgeCurve* edgeCurve = nullptr;
  int orientation = 1;
  GetSupp(kGuide)->GetGeometry(configuration, same, edgeCurve, orientation, 0, limits, isExtended, &ratios[0],
                               &ratios[1]);
  curve = edgeCurve;
  // The distance maps of a library tool must cover the prolonged limits too, or the added pieces
  // would lie outside them.
  if (curve && isExtended && distanceTool.IsOfLibrary()) distanceTool.ExpandMaps(&edge, limits);
  return isExtended;
}

namespace {
// The curve that is offset, its sense along the wire, and the face beneath it, whose normal tells the side.
struct ChosenCurve {
  VyrCurve* curve = nullptr;
  VyrCrvLimits limits{};
  // The value 2 means that no sense was chosen; CreateConnectAlongEdge then works it out from edge
  // and wire. For supportSense anything but -1 leaves the side unchanged.
  short sense = 2;
  VyrFace* support = nullptr;
  short supportSense = 2;
};

ChosenCurve ChooseCurve(VyrEdge& edge, VyrTopRibMacroTool& macroTool, VyrTopDistanceTool& distanceTool,
                        VyrSoftwareConfiguration* configuration) {
  VyrTopData data(configuration, nullptr);
  VyrSelectCurveParallelTool selector(edge.GetFactory(), &data, macroTool.GetSupportDomain(kGuide),
                                      macroTool.GetSupportBody(kRolling), &distanceTool);
  ChosenCurve chosen;
  selector.GetCurveAndLimits(&edge, chosen.curve, chosen.sense, chosen.limits, chosen.support, chosen.supportSense);
  return chosen;
}
}  // namespace

VyrConnect* VyrParallelNuplet::CreateConnectAlongEdge(VyrEdge& edge, VyrFace& face) {
  VyrParallelTool& tool = *GetParallelTool(*this);
  VyrTopRibMacroTool& macroTool = *tool.GetMacroTool();
  VyrSoftwareConfiguration* const configuration = GetSoftwareConfiguration();
  VyrTopDistanceTool* const distanceTool = GetDistanceTool(macroTool);
  const Guide guide(&edge, macroTool, tool);
  if (VyrIsMissing({guide.connectTool, edge.GetCurve()})) return nullptr;

  VyrCurve* curve = edge.GetCurve();
  VyrCrvLimits limits = edge.GetLimits();
  const bool isExtended =
      distanceTool && distanceTool->MeasuresInSpace() && ExtendGuide(edge, *distanceTool, curve, limits);
  // ExtendGuide overwrites the curve with what the support returns, which may be null, so it is
  // checked again although the edge's own curve was present.
  if (VyrIsMissing({curve})) return nullptr;

  VyrFace* sameFace = nullptr;
  VyrSurface* surface = nullptr;
  int onSurface = 1;
  VyrSurLimits surfaceLimits;
  GetSupp(kRolling)->GetGeometry(0, configuration, sameFace, surface, onSurface, surfaceLimits, false);
  VyrMathBox box;
  if (!surface || !face.GetBoundingBox(box)) return nullptr;
  // Tested with the guide before another curve may replace it. The answer is only acted on further
  // down.
  const bool isNear = VyrIsBoxIntersecting(curve, limits, box, GetGreatestDistance(*guide.connectTool));

  ChosenCurve chosen;
  if (distanceTool) chosen = ChooseCurve(edge, macroTool, *distanceTool, configuration);
  if (chosen.curve && chosen.curve != curve) {
    // Extended limits belong to the edge's curve and would be lost with the limits of the chosen
    // one, so they are converted; without an extension the chosen limits serve as they are.
    limits = isExtended ? edge.GetCurve()->ConvertLimits(limits, chosen.curve) : chosen.limits;
    curve = chosen.curve;
  }
  short onCurve = 1;
  edge.GetCurve(&onCurve);
  // If nothing was chosen, the two senses multiply: an edge that runs against both its curve and
  // the wire gives -1 * -1 = 1.
  const short sense = chosen.sense == 2 ? onCurve * guide.inWire : chosen.sense;

  const short sideOfSupport = chosen.supportSense == -1 ? -1 : 1;
  connectSide_ = tool.GetSide() * sense * sideOfSupport;
  guide.connectTool->SetSide(connectSide_);
  guide.connectTool->SetVariableAttribute(&face);
  // A distance tool that knows faces needs no surface beneath the guide. Otherwise the support's
  // surface has to supply the normal, and without one no operator can be made.
  if (!distanceTool || !distanceTool->KnowsFaces()) {
    if (!chosen.support) return nullptr;
    guide.connectTool->SetSupportSurface(chosen.support->GetSurface(), 1);
  }
  short inShell = 1;
  macroTool.GetSupportDomain(kRolling)->GetPosition(&face, &inShell);
  const short sideOfFace = inShell * face.GetGeometryOrientation();
  if (macroTool.GetAsParallelMacroTool()->GetFlag()) {
    // On one plane the face itself tells the side.
    guide.connectTool->SetSide(tool.GetSide() * sense * sideOfFace);
    guide.connectTool->SetSupportSurface(nullptr, 1);
  }
  // The operator takes the side of the face normal relative to the side held by the tool, so this
  // must follow the last SetSide. With side 1, sense -1, face side 1 and a tool side of -1 the
  // product is 1.
  const short sideOfNormal = static_cast<short>(tool.GetSide() * sense * sideOfFace * guide.connectTool->GetSide());
  SetOrientation(guide.inWire * onCurve);
  // A face out of reach gives no operator, but only after the sides and the orientation have been
  // set, so those are up to date even when null is returned.
  if (!isNear) return nullptr;

  VyrConnect* const connect =
      CreateConnect(GetFactory(), configuration, curve, 1, surface, sideOfNormal, guide.connectTool, VyrSkillAdvanced);
  connect->SetLimits(limits);
  connect->SetLimits(surfaceLimits);
  return connect;
}

VyrConnect* VyrParallelNuplet::CreateConnectAroundVertex(VyrVertex& vertex, VyrFace& face) {
  VyrParallelTool& tool = *GetParallelTool(*this);
  VyrTopRibMacroTool& macroTool = *tool.GetMacroTool();
  // A vertex has no rank in the wire, so tool 0 is used, the same one that EdgeReport asks for its
  // corner test.
  VyrIPGMConnectTool* const connectTool = tool.GetConnectTool(0);
  VyrPoint* const point = vertex.GetPoint();
  if (VyrIsMissing({connectTool, point})) return nullptr;
  short inShell = 1;
  macroTool.GetSupportDomain(kRolling)->GetPosition(&face, &inShell);
  // The face's sense in the shell and that of its geometry both count: side 1, inShell -1 and a
  // reversed face give 1.
  connectSide_ = tool.GetSide() * inShell * face.GetGeometryOrientation();
  connectTool->SetSide(connectSide_);
  if (!MayReach(point->GetMathPoint(), face, *connectTool)) return nullptr;

  VyrConnect* const connect = CreateConnect(GetFactory(), GetSoftwareConfiguration(), point, face.GetSurface(), 1,
                                            connectTool, VyrSkillAdvanced);
  if (pointsForConnect_) connect->SetInitialPoints(*pointsForConnect_);
  double uv[2];
  if (macroTool.GetAsParallelMacroTool()->GetStartingPoint(&face, uv)) {
    const double* const first = pointsForConnect_ ? pointsForConnect_->GetPoint(0) : nullptr;
    const double tolerance = GetFactory()->GetTolerance().GetParametricTolerance();
    // The macro tool's starting point is added only if it differs in u or v from the first point
    // already given, so that the operator does not start twice from one place. Only the first
    // point is compared.
    const bool isKnown = first && std::abs(first[0] - uv[0]) < tolerance && std::abs(first[1] - uv[1]) < tolerance;
    if (!isKnown) connect->AddInitialPoint(uv[0], uv[1]);
  }
  VyrFace* same = nullptr;
  VyrSurface* surface = nullptr;
  int orientation = 1;
  VyrSurLimits limits;
  GetSupp(kRolling)->GetGeometry(0, GetSoftwareConfiguration(), same, surface, orientation, limits, false);
  connect->SetLimits(limits);
  return connect;
}

// The result may be null: transitions pass nullptr to get geometry without a computed curve, and
// its sense then counts as 1. The object is new and the caller has to take hold of it, as
// ComputeSolutions does with a VyrRef.
VyrParallelGeoNuplet* VyrParallelNuplet::CreateGeoNuplet(VyrConnectSolution* result) {
  VyrTopRibMacroTool* const macroTool = GetMacroTool();
  VyrCell* const guide = GetSupp(kGuide)->GetSuppCell();
  VyrGeoFactory* const factory = GetFactory();
  if (VyrIsMissing({macroTool, guide, factory})) return nullptr;
  if (auto* const edge = VyrAs<VyrEdge>(guide)) {
    short inWire = 1, onCurve = 1;
    macroTool->GetSupportDomain(kGuide)->GetPosition(edge, &inWire);
    VyrEdgeCurve* const curve = edge->GetCurve(&onCurve);
    const int sense = result && result->RunsAgainstGuide() ? -1 : 1;
    // The last argument combines three senses: an edge reversed in the wire, along its curve, with
    // a result against the guide gives -1 * 1 * -1 = 1.
    return new VyrParallelGeoNuplet(result, factory, curve, inWire * onCurve * sense);
  }
  auto* const point = VyrAs<VyrPoint>(guide->GetGeometry());
  if (VyrIsMissing({point})) return nullptr;
  return new VyrParallelGeoNuplet(result, factory, point, 1);
}

void VyrParallelNuplet::ComputeTransitionNuplets(VyrCurve* curve, int direction, VyrArrayOfNupletsLists& lists) {
  if (!connect_) {
    connect_ = CreateOpConnect();
    if (connect_ && GetTool()) GetParallelTool(*this)->RegisterTool(connect_);
  }
  VyrParallelGeoNuplet* const solution = CreateGeoNuplet(nullptr);
  // Has to be set before ComputeNuplets runs, so that ComputeSolutions finds it and skips the
  // operator's results.
  presetSolution_ = solution;
  if (VyrIsMissing({solution})) return;
  const auto setEnds = [&](int track, const VyrCurve& along) {
    solution->SetEndParam(track, -1, along.GetLimits().GetLow());
    solution->SetEndParam(track, 1, along.GetLimits().GetHigh());
  };
  if (curve) {
    solution->SetTrack(1, curve);
    setEnds(1, *curve);
  }
  // The cast holds only when the guide's track is a curve; for a vertex guide it is a point and
  // has no ends to set.
  if (solution->GetTrackDimension(0) == 1) setEnds(0, static_cast<VyrCurve&>(*solution->GetTrack(0)));
  ComputeNuplets(direction, lists, nullptr);
  // The flag is raised after ComputeNuplets, so a query of IsTransition during that call still
  // sees the earlier value.
  SetTransition(true);
}

// ---- Distances at the wire

double VyrParallelNuplet::GetLocalRadius(VyrEdge* edge, const VyrCrvParam& param) {
  // Gives the signed radius at a place of the edge, or 0 when there is no tool or law.
  // GetVertexGap takes absolute values for that reason.
  const VyrParallelTool* const tool = GetParallelTool(*this);
  if (!tool || !tool->GetMacroTool()) return 0;
  const VyrParallelConnectTool* const connectTool = Guide(edge, *tool->GetMacroTool(), *tool).connectTool;
  const VyrLaw* const radius = connectTool ? connectTool->GetRadiusLaw() : nullptr;
  if (!radius) return 0;
  double least = 0, greatest = 0;
  radius->GetExtrema(least, greatest);
  const VyrLaw* const mapping = connectTool->GetMappingLaw();
  // Only a radius that really varies is evaluated, and the edge's parameter must first pass
  // through the mapping to reach the law's own range. Otherwise the mean serves: extremes of 2 and
  // 4 without a mapping give 3.
  if (greatest - least > GetFactory()->GetResolution() && mapping) {
    return radius->Eval(mapping->Eval(param.GetParam()));
  }
  return (least + greatest) / 2;
}

double VyrParallelNuplet::GetVertexGap(int side, double* adjustedGap) {
  if (adjustedGap) *adjustedGap = 0;
  const VyrTopRibMacroTool* const macroTool = GetMacroTool();
  auto* const edge = VyrAs<VyrEdge>(GetSupp(kGuide)->GetSuppCell());
  if (!macroTool || !edge) return 0;
  const int sense = GetSupp(kGuide)->GetOrientation();
  // Side is counted along the nuplet's guide, so a reversed support swaps the ends: side 1 with
  // sense -1 takes the start vertex.
  VyrVertex* const vertex = side * sense < 0 ? edge->GetStartVertex() : edge->GetEndVertex();
  const VyrPointOnEdgeCurve* const onEdge = vertex ? TopologicalBasic::GetGeometryOn(vertex, edge) : nullptr;
  if (!onEdge) return 0;
  const VyrCrvParam at = onEdge->GetParam();
  const double radius = GetLocalRadius(edge, at);

  const VyrDomain& wire = *macroTool->GetSupportDomain(kGuide);
  short inWire = 1;
  // The neighbour's direction also depends on the edge's sense in the wire. At rank 3 with inWire
  // 1, sense -1 and side -1 the product is 1 and the next rank is 4. A rank beyond either end of
  // the wire means no neighbour and no gap.
  const int rank = wire.GetPosition(edge, &inWire), nextRank = rank + (inWire * sense * side < 1 ? -1 : 1);
  if (nextRank < 1 || nextRank > wire.GetNbCells()) return 0;
  auto* const next = static_cast<VyrEdge*>(wire.GetCell(nextRank));
  double angle = 0;
  if (!TopologicalBasic::CheckTangencyContinuity(edge, next, vertex, 0, &angle))
    throw QuillonInternalError(QuillonFault::Inconsistent);
  const VyrPointOnEdgeCurve* const onNext = TopologicalBasic::GetGeometryOn(vertex, next);
  const double distance = onNext ? onEdge->GetMathPoint().DistanceTo(onNext->GetMathPoint()) : 0;

  // A bend opens an arc of angle times radius between the two parallels, and a break between the
  // edges adds to it: 0.1 * 5 + 0.02 = 0.52.
  const double gap = std::abs(angle * radius) + distance;
  const VyrTolerance& tolerance = GetFactory()->GetTolerance();
  // Below the resolution the adjusted gap stays 0. Otherwise the gap is divided by the parallel's
  // length relative to the guide: curvature 0.1 and radius 5 give a ratio of 0.5, so 0.52 becomes
  // 1.04. A ratio near 0 would blow the value up, and one of 1 or more needs no lengthening; both
  // keep the plain gap.
  if (!adjustedGap || gap <= tolerance.GetResolution()) return gap;
  // Towards the centre of curvature the parallel is shorter than its guide.
  const double ratio = std::abs(1 - std::abs(VyrLocalAnalysis1D(edge->GetCurve(), at).GetCurvature() * radius));
  *adjustedGap = ratio > tolerance.GetResolution() && ratio < 1 ? gap / ratio : gap;
  return gap;
}
