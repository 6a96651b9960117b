#include "VyrTopHealUtilities.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "BodiesFromCells.h"
#include "CommonEdges.h"
#include "ConnectionGaps.h"
#include "RibVersionSwitches.h"
#include "TopoUtilitiesForLight.h"
#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeCurveQuality.h"
#include "VyrErrors.h"
#include "VyrExtrapolSurface.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrLoop.h"
#include "VyrMathBox.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrSphere.h"
#include "VyrSurface.h"
#include "VyrTopData.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealErrors.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealVertex.h"
#include "VyrTopTools.h"
#include "VyrVertex.h"

namespace {
// What a measure gives that could not be made: above every trigger.
constexpr double kFailedGap = 1000.0;

// ---- Gaps

// False for a free border.
bool GetSides(VyrEdge* edge, VyrShell* shell, VyrBody* body, ConnectionGaps::Side (&sides)[2]) {
  VyrFace* faces[2] = {};
  const int count = VyrTopTools::GetBnddFacesOnShell(edge, shell, body, faces, 2);
  if (count == 0) ThrowBadTopology();
  return count > 1 && ConnectionGaps::GetSides(*edge, faces, sides);
}

// What exceeds the resolution.
void Trace(const ConnectionGaps& gaps, const VyrEdge& edge, double resolution) {
  const bool isTangent = gaps.GetTangent() > resolution;
  const bool hasGap = isTangent || gaps.GetNormal() > resolution;
  if (!hasGap && std::max(gaps.start, gaps.end) <= resolution) return;
  VyrKroOutput& out = VyrKroOutput::GetOut();
  out << (hasGap && !isTangent ? "\n              Edge : " : "\n\nEdge : ") << edge.GetTag();
  if (hasGap) gaps.Write(out);
  if (isTangent) out << "\n         ====> Gap tgtiel > Resolution!!";
  out << " StSnap = " << gaps.start << " EnSnap = " << gaps.end;
  if (!hasGap) out << "\n         ====> Snapping > Resolution!!";
}

void Put(double* output, double value) {
  if (output) *output = value;
}

VyrListPtrVyrEdge BeginReport(const char* name, const VyrShell* shell) {
  VyrListPtrVyrEdge edges = VyrCellsOf<VyrEdge>(shell);
  VyrKroOutput::GetOut() << "\n-------------------- Entree ds " << name << " -----------------"
                         << "\ntmpNb total edges ds le shell = " << edges.Size();
  return edges;
}

void EndReport() {
  VyrKroOutput::GetOut() << "\n---------------------------------------------------------------\n\n";
}

// ---- Places of a vertex on the two faces of an edge

struct VertexPlaces {
  VyrMathPoint points[2];
  VyrMathVector normals[2];
  bool hasNormal[2] = {false, false};
};

bool GetVertexPlaces(VyrSoftwareConfiguration* configuration, VyrVertex* vertex, VyrEdge* edge, VyrFace* const* faces,
                     VertexPlaces& places) {
  for (int i = 0; i < 2; ++i) {
    VyrCrvParam at;
    VyrPCurve* pcurve = nullptr;
    TopologicalBasic::GetGeometryOn(configuration, vertex, edge, faces[i], at, pcurve);
    if (VyrIsMissing({pcurve})) return false;
    const VyrSurParam place = pcurve->EvalSurParam(at);
    places.points[i] = pcurve->EvalPoint(at);
    places.hasNormal[i] = pcurve->GetSurface()->EvalNormal(place, places.normals[i]);
  }
  return true;
}

// The part of the gap that lies along the normals; the whole of it where there are none.
double GetNormalPart(const VertexPlaces& places) {
  const VyrMathVector gap = places.points[1] - places.points[0];
  if (!places.hasNormal[0] && !places.hasNormal[1]) {
    VyrKroOutput::GetOut() << "\nPb Eval noramle vtx irr\n";
    return gap.Norm();
  }
  VyrMathVector normal = places.hasNormal[0] ? places.normals[0] : places.normals[1];
  if (places.hasNormal[0] && places.hasNormal[1]) {
    normal += places.normals[0] * places.normals[1] < 0 ? -places.normals[1] : places.normals[1];
    normal.Normalize();
  }
  return std::abs(gap * normal);
}

// ---- Extrapolation

enum BorderSide { kBesideLowU = 1, kBesideHighU = 2, kBesideLowV = 3, kBesideHighV = 4 };
constexpr BorderSide kBorderSides[] = {kBesideLowU, kBesideHighU, kBesideLowV, kBesideHighV};

bool IsAcrossU(BorderSide side) {
  return side == kBesideLowU || side == kBesideHighU;
}

bool IsOnBorder(const VyrSurface& surface, const VyrSurParam& param, BorderSide side, double tolerance) {
  if (IsAcrossU(side) ? surface.IsClosedU() : surface.IsClosedV()) return false;
  const VyrSurLimits limits = surface.GetMaxLimits();
  const VyrSurParam corner = side == kBesideLowU || side == kBesideLowV ? limits.GetLow() : limits.GetHigh();
  return std::abs(IsAcrossU(side) ? param.GetU() - corner.GetU() : param.GetV() - corner.GetV()) < tolerance;
}

// Lengths of the two first derivatives.
void GetSpeeds(const VyrSurface& surface, const VyrSurParam& param, double& alongU, double& alongV) {
  VyrMathVector du, dv;
  surface.EvalFirstDerivatives(param, du, dv);
  alongU = du.Norm();
  alongV = dv.Norm();
}

// True when the surface has grown. One that cannot grow stays as it is.
bool Extrapolate(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrSurface* surface,
                 const VyrSurParam& from, BorderSide side, double length) {
  const VyrSurLimits before = surface->GetMaxLimits();
  const double way = side == kBesideLowU || side == kBesideLowV ? -length : length;
  const VyrMathVector2D amount(IsAcrossU(side) ? way : 0.0, IsAcrossU(side) ? 0.0 : way);
  try {
    const std::unique_ptr<VyrExtrapolSurface> extrapolation(
        CreateExtrapolation(factory, surface, from, side, amount, 0, VyrSkillAdvanced, configuration, 1));
    extrapolation->Run();
  } catch (const VyrError&) {
  }
  return !before.IsContaining(surface->GetMaxLimits(), factory->GetResolution());
}

// One end of a range grows by a fifth when the value comes near it or lies beyond.
bool Grow(double value, double& low, double& high, double lowest, double highest, double near) {
  const double step = 0.2 * (high - low), formerLow = low, formerHigh = high;
  if (value - formerLow < near) low = std::min(low, std::max(low - step, lowest));
  if (formerHigh - value < near) high = std::max(high, std::min(high + step, highest));
  return low != formerLow || high != formerHigh;
}

bool ExtendToParams(VyrGeoFactory* factory, VyrSurface* surface, VyrSurLimits& limits,
                    std::initializer_list<VyrSurParam> params) {
  bool isAny = false;
  for (const VyrSurParam& param : params) {
    bool isChanged = false;
    VyrTopHealExtendSurLimitsToParam(factory, surface, limits, param, isChanged);
    isAny |= isChanged;
  }
  return isAny;
}

// A length on the surface as a length of its parameter at that place; 0 where the surface does not move with it.
double GetParamTolerance(const VyrSurface& surface, const VyrSurParam& at, const VyrSurParam& beside,
                         double tolerance) {
  const double distance = surface.GetDistance(at, beside);
  constexpr double kSmallestRatio = 1e-3;
  return distance < kSmallestRatio * tolerance ? 0.0 : tolerance * tolerance / distance;
}
// What closes now may be able to run on for more than a turn.
VyrCrvLimits GetEnds(const VyrCurve& curve) {
  return curve.IsClosed() ? curve.GetLimits() : curve.GetMaxLimits();
}

}  // namespace

// ---- Gaps

void VyrTopHealComputeEdgeGap(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrShell* shell,
                              VyrBody* body, VyrEdge* edge, double& gap) {
  if (VyrIsMissing({factory, shell, body, edge})) return;
  ConnectionGaps::Side sides[2];
  if (!GetSides(edge, shell, body, sides)) return;
  VyrPointOnEdgeCurve *start = nullptr, *end = nullptr;
  edge->GetEndPoints(start, end);
  VyrEdgeCurveQuality quality(factory, GetControlledConfiguration_R19SP4Deployment(configuration), edge->GetCurve(),
                              start, end, sides[0].pcurve, sides[1].pcurve);
  gap = quality.ComputeMaxGap();
}

void VyrTopHealEvalEdgeConnection(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrShell* shell,
                                  VyrBody* body, VyrEdge* edge, bool optimalSampling, double& gap,
                                  double* tangentialGap, double* normalGap, double* startSnapping, double* endSnapping,
                                  bool* isSmooth, bool trace) {
  gap = -1.0;
  for (double* const output : {tangentialGap, normalGap, startSnapping, endSnapping}) Put(output, -1.0);
  if (isSmooth) *isSmooth = false;
  if (VyrIsMissing({factory, shell, body, edge})) return;
  ConnectionGaps::Side sides[2];
  if (!GetSides(edge, shell, body, sides)) return;
  const bool smooth = IsSmoothEdge(configuration, edge, sides[0].face, body, nullptr);
  if (isSmooth) *isSmooth = smooth;
  try {
    const ConnectionGaps gaps(factory, configuration, *edge, sides, smooth, optimalSampling);
    gap = gaps.GetGap();
    Put(tangentialGap, gaps.GetTangent());
    Put(normalGap, gaps.GetNormal());
    Put(startSnapping, gaps.start);
    Put(endSnapping, gaps.end);
    if (trace) Trace(gaps, *edge, factory->GetResolution());
  } catch (const VyrError&) {
    VyrKroOutput::GetOut() << "\nEdge : " << edge->GetTag() << " : Le checker fait un THROW\n";
    gap = kFailedGap;
    // Callers may look at these alone, and must not take the edge for a sound one.
    for (double* const output : {tangentialGap, normalGap, startSnapping, endSnapping}) Put(output, kFailedGap);
  }
}

void EdgeGapAnalyse(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrShell* shell, VyrBody* body,
                    bool optimalSampling) {
  if (VyrIsMissing({factory, shell, body})) return;
  for (VyrEdge* const edge : BeginReport("EdgeGapAnalyse", shell)) {
    double gap = -1.0;
    VyrTopHealEvalEdgeConnection(factory, configuration, shell, body, edge, optimalSampling, gap, nullptr, nullptr,
                                 nullptr, nullptr, nullptr, true);
  }
  EndReport();
}

void GetGlobalGap(const VyrKroVirtual*, VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                  VyrShell* shell, VyrBody* body, bool optimalSampling, double& sum, double& weightedSum) {
  sum = weightedSum = 0.0;
  if (VyrIsMissing({factory, shell, body})) return;
  const double resolution = factory->GetResolution();
  for (VyrEdge* const edge : BeginReport("GetGlobalGap", shell)) {
    double gap = -1.0, tangent = -1.0, normal = -1.0;
    bool isSmooth = false;
    VyrTopHealEvalEdgeConnection(factory, configuration, shell, body, edge, optimalSampling, gap, &tangent, &normal,
                                 nullptr, nullptr, &isSmooth);
    if ((isSmooth || gap <= resolution) && tangent <= resolution) continue;
    const double left = isSmooth ? tangent : gap;
    sum += left;
    weightedSum += left * VyrTopHealGetChordLength(edge);
  }
  EndReport();
}

double VyrTopHealGetChordLength(const VyrEdge* edge) {
  VyrCrvParam start, end;
  edge->GetEndParams(start, end);
  return edge->GetCurve()->EvalPoint(start).DistanceTo(edge->GetCurve()->EvalPoint(end));
}

void ComputeReductibleGap(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrBody* body,
                          VyrShell* shell, VyrVertex* vertex, double& gap) {
  gap = 0.0;
  if (VyrIsMissing({factory, body, vertex})) return;
  if (!shell) shell = VyrTopTools::GetShell(body, vertex);
  if (!shell) {
    VyrKroOutput::GetOut() << "\nComputeReductibleGap - Pb NMF\n";
    return;
  }
  constexpr double kLargestAngle = 5 * VyrPI / 180;
  const double threshold = factory->GetResolution() / 10;
  VyrTopData data(configuration);
  VyrListPtrVyrCell cells;
  vertex->GetBoundedCells(shell, cells);
  for (VyrCell* const cell : cells) {
    auto* const edge = VyrAs<VyrEdge>(cell);
    if (!edge) continue;
    VyrFace* faces[2] = {};
    if (VyrTopTools::GetBnddFacesOnShell(edge, shell, body, faces, 2) < 2) continue;
    VyrCrvParam start, end;
    edge->GetEndParams(start, end);
    const VyrCrvParam at = edge->GetStartVertex() == vertex ? start : end;
    const double angle = std::abs(edge->EvalSharpness(&data, at, faces[0], faces[1]));
    if (angle > kLargestAngle && VyrPI - angle > kLargestAngle) continue;
    VertexPlaces places;
    if (!GetVertexPlaces(configuration, vertex, edge, faces, places)) continue;
    if (places.points[0].DistanceTo(places.points[1]) < threshold) continue;
    const double part = GetNormalPart(places);
    if (part >= threshold) gap = std::max(gap, part);
  }
}

bool VyrTopHealIsGapAcrossSmoothEdge(VyrVertex* vertex, double gap, double resolution, const VyrListPtrVyrEdge& edges,
                                     VyrSoftwareConfiguration* configuration, VyrShell* shell, VyrBody* body) {
  if (VyrIsMissing({vertex, shell, body})) return false;
  for (VyrEdge* const edge : edges) {
    if (!edge || (edge->GetStartVertex() != vertex && edge->GetEndVertex() != vertex)) continue;
    VyrFace* faces[2] = {};
    if (VyrTopTools::GetBnddFacesOnShell(edge, shell, body, faces, 2) < 2) continue;
    if (!IsSmoothEdge(configuration, edge, faces[0], body, shell)) continue;
    VertexPlaces places;
    VyrCrvParam at;
    VyrMathVector tangent;
    if (!GetVertexPlaces(configuration, vertex, edge, faces, places)) return false;
    if (!TopologicalBasic::GetGeometryOn(vertex, edge, at) || !edge->GetTangent(at, tangent)) continue;
    VyrMathVector across = places.points[1] - places.points[0];
    const double distance = across.Norm();
    // Without a distance there is no direction either.
    if (distance < VyrGetDefaultTolerance().GetSmallLength()) continue;
    constexpr double kAlongEdge = 0.9;
    if (std::abs(across * tangent) < kAlongEdge * distance && distance >= gap - resolution) return true;
  }
  return false;
}

// ---- Limits and extrapolation

void VyrTopHealExtendSurLimitsToParam(VyrGeoFactory* factory, VyrSurface* surface, VyrSurLimits& limits,
                                      const VyrSurParam& param, bool& changed) {
  changed = false;
  if (VyrIsMissing({factory, surface})) return;
  const double resolution = factory->GetResolution(), near = 10 * resolution;
  const VyrSurLimits largest = surface->GetMaxLimits();
  if (!limits.IsContaining(largest, resolution) && !limits.IsEmpty()) {
    double lowU, lowV, highU, highV, leastU, leastV, mostU, mostV;
    limits.GetExtremities(lowU, lowV, highU, highV);
    largest.GetExtremities(leastU, leastV, mostU, mostV);
    const bool growsU = Grow(param.GetU(), lowU, highU, leastU, mostU, near);
    const bool growsV = Grow(param.GetV(), lowV, highV, leastV, mostV, near);
    changed = growsU || growsV;
    if (changed) limits.SetExtremities(lowU, lowV, highU, highV, surface);
  }
  limits.AddInside(param);
  if (!largest.IsContaining(limits, resolution)) VyrKronull();
}

void VyrTopHealExtrapolateSurfaceLimits(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                        VyrSurface* surface, VyrSurLimits& limits, const VyrSurParam& first,
                                        const VyrSurParam& second, bool& limitsChanged, bool& surfaceExtrapolated,
                                        double times) {
  limitsChanged = surfaceExtrapolated = false;
  if (VyrIsMissing({factory, surface})) return;
  const double resolution = factory->GetResolution(), near = 10 * resolution;
  // Curves on the way there may have led beyond the surface.
  VyrSurLimits reached = surface->GetMaxLimits();
  for (const VyrSurParam& param : {first, second}) reached.AddInside(param);
  if (!surface->GetMaxLimits().IsContaining(reached, resolution)) surface->Extend(reached);
  const auto* const side = std::find_if(std::begin(kBorderSides), std::end(kBorderSides), [&](BorderSide border) {
    return IsOnBorder(*surface, first, border, near) && IsOnBorder(*surface, second, border, near);
  });
  const auto isRegular = [&](const VyrSurParam& param) {
    double alongU = 0.0, alongV = 0.0;
    GetSpeeds(*surface, param, alongU, alongV);
    return alongU > resolution && alongV > resolution;
  };
  if (side != std::end(kBorderSides) && isRegular(first) && isRegular(second)) {
    constexpr double kShare = 0.05;
    VyrSurParam middle(0.0, 0.0, surface);
    middle.SetParam(0.5, 0.5, first, second);
    const VyrSurParam low = limits.GetLow(), high = limits.GetHigh();
    const double extent = IsAcrossU(*side) ? high.GetU() - low.GetU() : high.GetV() - low.GetV();
    surfaceExtrapolated = Extrapolate(factory, configuration, surface, middle, *side, times * kShare * extent);
  }
  limitsChanged = ExtendToParams(factory, surface, limits, {first, second});
}

void VyrTopHealExtrapolateSurfaceForPoints(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                           VyrSurface* surface, VyrSurLimits& limits,
                                           const VyrRawColl<VyrSurParam>& params, bool& limitsChanged,
                                           bool& surfaceExtrapolated, double times) {
  limitsChanged = surfaceExtrapolated = false;
  if (VyrIsMissing({factory, surface})) return;
  struct Border {
    int count = 0;
    double u = 0.0, v = 0.0, speed = 0.0;
  } borders[std::size(kBorderSides)];
  const double resolution = factory->GetResolution();
  for (const VyrSurParam& param : params) {
    double alongU = 0.0, alongV = 0.0;
    GetSpeeds(*surface, param, alongU, alongV);
    if (alongU < resolution || alongV < resolution) continue;
    for (const BorderSide side : kBorderSides) {
      if (!IsOnBorder(*surface, param, side, 10 * resolution)) continue;
      Border& border = borders[side - 1];
      ++border.count;
      border.u += param.GetU();
      border.v += param.GetV();
      border.speed = IsAcrossU(side) ? alongU : alongV;
    }
  }
  constexpr double kShare = 0.1;
  const bool takesParamLength = VyrIsAtLevel(configuration, VyrKroVersionLevel_TopHeal_R29SP1_Extrapol);
  const VyrSurParam low = limits.GetLow(), high = limits.GetHigh();
  for (const BorderSide side : kBorderSides) {
    const Border& border = borders[side - 1];
    if (border.count < 2) continue;
    const double extent = IsAcrossU(side) ? high.GetU() - low.GetU() : high.GetV() - low.GetV();
    const double length = times * kShare * extent / (takesParamLength ? 1.0 : border.speed);
    const VyrSurParam from(border.u / border.count, border.v / border.count, surface);
    surfaceExtrapolated |= Extrapolate(factory, configuration, surface, from, side, length);
  }
  for (const VyrSurParam& param : params) limitsChanged |= ExtendToParams(factory, surface, limits, {param});
}

void VyrTopHealCutToSurface(VyrSurLimits& limits, const VyrSurface& surface) {
  double low[2], high[2], least[2], greatest[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  surface.GetLimits().GetExtremities(least[0], least[1], greatest[0], greatest[1]);
  for (const int k : {0, 1}) {
    const double period = surface.GetPeriod(k + 1);
    if (period > 0 && high[k] - low[k] < period) continue;
    low[k] = std::max(low[k], least[k]);
    high[k] = std::min(high[k], greatest[k]);
  }
  limits.SetExtremities(low[0], low[1], high[0], high[1], &surface);
}

void VyrTopHealExtendCurveLimits(VyrCurve* curve, VyrGeoFactory* factory, VyrCrvLimits& limits, double percentage) {
  if (VyrIsMissing({curve, factory})) return;
  VyrCrvParam low, high;
  limits.GetExtremities(low, high);
  const double extent = (high.GetParam() - low.GetParam()) * percentage / 100;
  const auto getStep = [&](const VyrCrvParam& at) {
    const double speed = curve->EvalFirstDerivative(at).Norm();
    return speed > factory->GetTolerance().GetLengthTolerance() ? extent / speed : extent;
  };
  const double before = getStep(low), after = getStep(high);
  low.SetParam(low.GetParam() - before);
  high.SetParam(high.GetParam() + after);
  limits.SetExtremities(low, high);
  limits.SetToIntersection(curve->GetMaxLimits());
}

bool VyrTopHealClampSurLimits(VyrGeoFactory* factory, VyrSurLimits& limits) {
  if (VyrIsMissing({factory})) return false;
  const double most = 9 * factory->GetModelSize();
  double lowU, lowV, highU, highV;
  limits.GetExtremities(lowU, lowV, highU, highV);
  if (lowU >= -most && lowV >= -most && highU <= most && highV <= most) return false;
  limits.SetExtremities(std::max(lowU, -most), std::max(lowV, -most), std::min(highU, most), std::min(highV, most));
  return true;
}

void VyrTopHealGetScaledBox(VyrGeometry* object, VyrGeoFactory* factory, VyrMathPoint& low, VyrMathPoint& high) {
  if (VyrIsMissing({object, factory})) return;
  VyrMathBox box;
  object->GetBoundingBox(box);
  box.LocalScale(4.0);
  if (!box.GetExtremities(low, high) || low.DistanceTo(high) > factory->GetModelSize()) ThrowBadTopology();
}

void VyrTopHealGetCurveExtremityParam(VyrCurve* curve, int extremity, VyrCrvParam& param) {
  if (extremity != 1 && extremity != 2) ThrowInvalidInput();
  if (VyrIsMissing({curve})) return;
  const VyrCrvLimits limits = GetEnds(*curve);
  param = extremity == 1 ? limits.GetLow() : limits.GetHigh();
}

// ---- Classification

namespace {
constexpr int kBordersInV = VyrTopHealLowV | VyrTopHealHighV;
}

bool VyrTopHealLocateParamOnSurfaceBorders(const VyrSurParam& param, VyrSurface* surface, double tolerance, int& code,
                                           bool sphere) {
  code = 0;
  if (VyrIsMissing({surface})) return false;
  double lowU, lowV, highU, highV;
  surface->GetMaxLimits().GetExtremities(lowU, lowV, highU, highV);
  const double u = param.GetU(), v = param.GetV();
  const auto isAtBoth = [tolerance](double at, double low, double high) {
    return at <= low + tolerance && at >= high - tolerance;
  };
  if (isAtBoth(u, lowU, highU) || isAtBoth(v, lowV, highV)) {
    VyrKronull();
    return false;
  }
  const VyrSurParam besideU(u - lowU < highU - u ? u + tolerance : u - tolerance, v, surface);
  const VyrSurParam besideV(u, v - lowV < highV - v ? v + tolerance : v - tolerance, surface);
  const double nearU = GetParamTolerance(*surface, param, besideU, tolerance);
  const double nearV = GetParamTolerance(*surface, param, besideV, tolerance);
  const auto add = [&code](double near, double toLow, double toHigh, int low, int high) {
    if (near > 0) code += toLow < near ? low : toHigh < near ? high : 0;
  };
  add(nearU, u - lowU, highU - u, VyrTopHealLowU, VyrTopHealHighU);
  add(nearV, v - lowV, highV - v, VyrTopHealLowV, VyrTopHealHighV);
  if (sphere && (code & kBordersInV) && VyrAs<VyrSphere>(surface)) code += VyrTopHealSpherePole;
  return code != 0;
}

bool VyrTopHealLocateParamOnFaceBorders(const VyrSurParam& param, VyrTopOpFace* face, int& code) {
  code = 0;
  if (VyrIsMissing({face})) return false;
  VyrTopHealLocateParamOnSurfaceBorders(param, face->GetSurface(), face->GetResolution(), code, false);
  if ((code & kBordersInV) && face->IsSphere()) code += VyrTopHealSpherePole;
  return code != 0;
}

bool VyrTopHealDistanceToCurveLimits(const VyrCrvParam& param, VyrCurve* curve, double tolerance, int& code) {
  code = 0;
  if (VyrIsMissing({curve})) return false;
  VyrCrvParam low, high;
  GetEnds(*curve).GetExtremities(low, high);
  const VyrMathPoint start = curve->EvalPoint(low), end = curve->EvalPoint(high);
  if (start.DistanceTo(end) > tolerance) ThrowInvalidInput();
  if (curve->EvalPoint(param).DistanceTo(start + (end - start) * 0.5) > tolerance) return false;
  const double toLow = std::abs(param.GetParam() - low.GetParam());
  const double toHigh = std::abs(param.GetParam() - high.GetParam());
  if (std::min(toLow, toHigh) < tolerance) code = toLow < toHigh ? 1 : 2;
  return code != 0;
}

bool VyrTopHealIsSameSurfaceOrientation(VyrSurface* first, VyrSurface* second) {
  if (VyrIsMissing({first, second})) return false;
  // A place off the middle, where many surfaces have an axis of symmetry.
  constexpr double kPlace = 0.43, kOppositeAngle = VyrPI - 0.05;
  const VyrSurParam onFirst = first->GetMaxLimits().GetParam(kPlace, kPlace);
  VyrSurParam onSecond;
  if (second->GetParam(first->EvalPoint(onFirst), onSecond) == 0) ThrowBadTopology();
  VyrMathVector normals[2];
  if (!first->EvalNormal(onFirst, normals[0]) || !second->EvalNormal(onSecond, normals[1])) ThrowBadTopology();
  return normals[0] * normals[1] >= std::cos(kOppositeAngle);
}

// ---- Topology

void VyrTopHealInsertEdgeInLoop(VyrSoftwareConfiguration* configuration, const VyrKroVirtual* caller, VyrLoop* loop,
                                VyrEdge* edge, int position) {
  if (VyrIsMissing({configuration, caller, loop, edge})) return;
  if (loop->GetPosition(edge) != 0 || position > loop->GetNbCells()) ThrowInvalidInput();
  InsertEdgeInLoop(loop, edge, position, configuration);
}

void VyrTopHealInsertEdgesInLoop(VyrSoftwareConfiguration* configuration, VyrFace* face, VyrLoop* loop, VyrEdge* first,
                                 VyrEdge* second, const VyrListPtrVyrEdge& edges, const VyrListPtrVyrPCurve* pcurves) {
  if (VyrIsMissing({configuration, face, loop, first, second})) return;
  if (pcurves && pcurves->Size() != edges.Size()) ThrowInvalidInput();
  const int size = loop->GetNbCells(), at1 = loop->GetPosition(first), at2 = loop->GetPosition(second);
  if (at1 == 0 || at2 == 0) ThrowBadTopology();
  const auto follows = [size](int after, int before) { return after == before % size + 1; };
  if (follows(at2, at1)) {
    for (int i = edges.Size(); i >= 1; --i) VyrTopHealInsertEdgeInLoop(configuration, face, loop, edges[i], at2);
  } else if (follows(at1, at2)) {
    for (VyrEdge* const edge : edges) VyrTopHealInsertEdgeInLoop(configuration, face, loop, edge, at1);
  } else {
    ThrowBadTopology();
  }
  for (int i = 1; pcurves && i <= edges.Size(); ++i) edges[i]->SetPCurve(face, (*pcurves)[i], 2);
}

void VyrTopHealOrderEdgeChain(VyrListPtrVyrTopHealEdge& edges, VyrSurface* surface) {
  if (edges.Size() < 2 || !surface) {
    VyrKronull();
    return;
  }
  VyrListPtrVyrTopHealEdge left = edges, chain;
  VyrTopHealEdge* current = edges[1];
  left.Remove(current);
  chain.Append(current);
  const auto isLeft = [&](VyrTopOpEdge* edge) { return edge && left.Locate(VyrCastToHealEdge(edge)) != 0; };
  const auto getNext = [&](VyrTopOpVertex& vertex) -> VyrTopHealEdge* {
    if (!vertex.IsOrdered()) ThrowBadTopology();
    for (VyrTopOpFace* const face : {current->GetFace1(), current->GetFace2()}) {
      if (!face || face->GetSurface() != surface) continue;
      VyrTopOpEdge* const next = vertex.GetAdjacentEdgeOnFace(current, face);
      if (isLeft(next)) return VyrCastToHealEdge(next);
    }
    vertex.ResetIterator();
    while (VyrTopOpEdge* const next = vertex.NextEdge()) {
      if (isLeft(next)) return VyrCastToHealEdge(next);
    }
    return nullptr;
  };
  VyrTopOpVertex* vertex = current->GetEndVertex();
  if (!getNext(*vertex)) vertex = current->GetStartVertex();
  while (left.Size() != 0) {
    VyrTopHealEdge* const next = getNext(*vertex);
    if (!next) ThrowBadTopology();
    left.Remove(next);
    chain.Append(next);
    vertex = next->GetOtherVertex(vertex);
    current = next;
  }
  edges = chain;
}
