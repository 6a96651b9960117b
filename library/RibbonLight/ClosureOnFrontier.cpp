#include "ClosureOnFrontier.h"

#include <cmath>

#include "CommonEdges.h"
#include "EdgeSets.h"
#include "TopoUtilitiesForLight.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrMergedCurve.h"
#include "VyrPLine.h"
#include "VyrRibInit.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTopTools.h"
#include "VyrVertex.h"

namespace {
constexpr int kInvalidInput = 51, kBadTopology = 15;
constexpr double kNear = 10;  // resolutions

// One side of a closed surface's seam.
struct SeamSide {
  VyrIsoParameter constant = VyrIsoNone;
  double here = 0, opposite = 0;
};

SeamSide FindSeamSide(const VyrPLine& line, const VyrSurface& surface, double resolution) {
  const VyrSurLimits limits = surface.GetLimits();
  const VyrSurParam low = limits.GetLow(), high = limits.GetHigh(), at = line.GetStart();
  SeamSide side;
  const auto test = [&](VyrIsoParameter constant, double value, double from, double to) {
    if (std::abs(value - from) < resolution) side = {constant, from, to};
    if (std::abs(value - to) < resolution) side = {constant, to, from};
  };
  const VyrIsoParameter constant = line.GetIsoParameter();
  if (constant == VyrIsoU && surface.IsClosedU()) test(constant, at.GetU(), low.GetU(), high.GetU());
  if (constant == VyrIsoV && surface.IsClosedV()) test(constant, at.GetV(), low.GetV(), high.GetV());
  return side;
}

bool IsTiny(VyrSoftwareConfiguration* configuration, VyrEdge* edge, double resolution) {
  if (!VyrIsAtLevel(configuration, VyrKroVersionLevel_FilletRelim_R23SP2)) return false;
  const VyrVertex *const start = edge->GetStartVertex(), *const end = edge->GetEndVertex();
  if (VyrIsMissing({start, end})) return false;
  double length = 0;
  VyrTopTools::CalcLength(configuration, edge, 1, length);
  return start->GetMathPoint().DistanceTo(end->GetMathPoint()) < kNear * resolution && length < kNear * resolution;
}

VyrSurParam MoveAcross(const VyrSurParam& at, const SeamSide& side, VyrSurface* surface) {
  return side.constant == VyrIsoU ? VyrSurParam(side.opposite, at.GetV(), surface)
                                  : VyrSurParam(at.GetU(), side.opposite, surface);
}

bool IsOnBothSides(const VyrEdge& edge, const SeamSide& side, const VyrSurface& surface, double resolution) {
  const VyrEdgeCurve* const curve = edge.GetCurve();
  for (VyrPCurve* one = curve->GetPCurve(&surface); one; one = curve->GetPCurve(&surface, one)) {
    const auto* const line = dynamic_cast<VyrPLine*>(one);
    const SeamSide found = line ? FindSeamSide(*line, surface, resolution) : SeamSide();
    if (found.constant == side.constant && found.here == side.opposite) return true;
  }
  return false;
}

// The edge's curve with a further p-curve on the other side of the seam. Null when there is none.
VyrEdgeCurve* ComputeFrontierEdgeCurve(VyrGeoFactory& factory, VyrEdge& edge, const VyrPLine* existing,
                                       const SeamSide& side) {
  VyrSurface* const surface = existing->GetSurface();
  VyrEdgeCurve* const curve = edge.GetCurve();
  const VyrCrvLimits limits = edge.GetLimits(), onLine = curve->ConvertLimits(limits, existing);
  VyrPLine* const line =
      factory.CreatePLine(surface, MoveAcross(existing->EvalSurParam(onLine.GetLow()), side, surface),
                          MoveAcross(existing->EvalSurParam(onLine.GetHigh()), side, surface));
  if (VyrIsMissing({line})) return nullptr;
  VyrEdgeCurve* const merged = factory.CreateMergedCurve(curve, limits, line, line->GetLimits());
  if (!merged) factory.Remove(line);
  return merged;
}

struct SeamEdges {
  VyrListPtrVyrEdge edges;
  VyrListPtr<VyrEdgeCurve> curves;
  bool isAnyLost = false;  // no curve on the other side could be made
};

SeamEdges FindSeamEdges(VyrSoftwareConfiguration* configuration, VyrGeoFactory& factory, VyrBody* body,
                        const VyrListPtrVyrFace& closedFaces, VyrListPtrVyrSurface* seamSurfaces) {
  SeamEdges found;
  for (VyrFace* const face : closedFaces) {
    VyrSurface* const surface = face->GetSurface();
    if (!surface->IsClosedU() && !surface->IsClosedV()) throw VyrTopOpIntError(kBadTopology, "TopOpIntBadTopology");
    VyrListPtrVyrEdge edges;
    GetPseudoLoop(face, edges, nullptr, nullptr, nullptr);
    for (VyrEdge* const edge : edges) {
      if (found.edges.Locate(edge)) continue;
      const auto* const line = dynamic_cast<VyrPLine*>(edge->GetPCurve(face));
      const SeamSide side = line ? FindSeamSide(*line, *surface, factory.GetResolution()) : SeamSide();
      if (side.constant == VyrIsoNone || IsSmoothEdge(configuration, edge, face, body, nullptr)) continue;
      if (IsTiny(configuration, edge, factory.GetResolution())) continue;
      if (IsOnBothSides(*edge, side, *surface, factory.GetResolution())) continue;
      if (VyrEdgeCurve* const curve = ComputeFrontierEdgeCurve(factory, *edge, line, side)) {
        found.edges.Append(edge);
        found.curves.Append(curve);
      } else {
        found.isAnyLost = true;
      }
      if (seamSurfaces) seamSurfaces->AppendIfAbsent(surface);
    }
  }
  return found;
}
}  // namespace

VyrRibTopOp::ReplaceEdgCrvType CheckAndManageClosureOnFrontierImp(
    VyrBody* body, VyrBody* workingBody, VyrBody* operatorBody, VyrKroJournalList*,
    VyrSoftwareConfiguration* configuration, VyrGeoFactory* factory, VyrListPtrVyrFace& closedFaces,
    VyrShell** newShell, VyrTopFlexibleBRep**, VyrKroJournalList** flexJournalOut, VyrListPtrVyrSurface* seamSurfaces,
    VyrKroJournalList*, bool) {
  if (VyrIsMissing({operatorBody})) return VyrRibTopOp::ReplaceEdgCrvNone;
  if (workingBody != operatorBody || (newShell && *newShell)) {
    throw VyrTopOpIntError(kInvalidInput, "TopOpIntInvalidInput");
  }
  if (VyrIsMissing({factory, body})) return VyrRibTopOp::ReplaceEdgCrvUseless;
  const SeamEdges seam = FindSeamEdges(configuration, *factory, body, closedFaces, seamSurfaces);
  if (!seam.edges.Size() || body == workingBody || !body->IsFrozen()) {
    for (VyrEdgeCurve* const curve : seam.curves) factory->Remove(curve);
    return seam.isAnyLost ? VyrRibTopOp::ReplaceEdgCrvFailed : VyrRibTopOp::ReplaceEdgCrvUseless;
  }
  if (flexJournalOut && *flexJournalOut) throw VyrTopOpIntError(kBadTopology, "TopOpIntBadTopology");
  // The flexible operator, which moves the edges onto these curves, comes later.
  for (VyrEdgeCurve* const curve : seam.curves) factory->Remove(curve);
  VyrThrowNotImplemented();
}

VyrRibTopOp::ReplaceEdgCrvType VyrRibTopOp::CheckAndManageClosureOnFrontier(VyrShell* shell, VyrBody* body,
                                                                            VyrBody* workingBody,
                                                                            VyrKroJournalList* journal,
                                                                            VyrShell*& newShell) {
  VyrListPtrVyrFace faces;
  for (int i = 1; i <= ribInits_.Size() && !nbLeadingInitsToSkip_; ++i) {
    VyrListPtrVyrCell cells;
    ribInits_[i]->GetListOfInitCells(cells);
    for (VyrCell* const cell : cells) {
      if (VyrIsMissing({cell})) return ReplaceEdgCrvUseless;
      if (cell->GetDimension() != 2) {
        VyrKroOutput::GetOut() << "\nInitCell de dimension <> 2\n";
        throw VyrTopOpIntError(kInvalidInput, "TopOpIntInvalidInput");
      }
      if (VyrTopTools::GetShell(body, cell) == shell) faces.AppendIfAbsent(static_cast<VyrFace*>(cell));
    }
  }
  if (faces.Size()) {
    VyrListPtrVyrEdge inner, border, free;
    VyrListPtrVyrFace adjacent;
    GetInternalAndBorderEdge(body, faces, inner, border);
    GetAdjFaces(body, faces, border, adjacent, free);
    for (VyrFace* const face : adjacent) faces.AppendIfAbsent(face);
  }
  VyrListPtrVyrFace closedFaces;
  for (VyrFace* const face : faces) {
    const VyrSurface* const surface = face->GetSurface();
    if (VyrIsMissing({surface})) return ReplaceEdgCrvUseless;
    if (surface->IsClosedU() || surface->IsClosedV()) closedFaces.Append(face);
  }
  const ReplaceEdgCrvType answer = CheckAndManageClosureOnFrontierImp(
      body, workingBody, body_, journal_, configuration_.get(), GetFactory(), closedFaces, &newShell, nullptr, nullptr,
      &surfacesLyingOnCompl2_, journal, GetAsBlendTopOp() != nullptr);
  if (answer == ReplaceEdgCrvDone && newShell) UpdateInitsForClosure(newShell, body_);
  return answer;
}
