#include "GeodesicInitialPath.h"

#include "HybridFactories.h"
#include "PrimitiveFactories.h"
#include "SaveForDebug.h"
#include "VyrBody.h"
#include "VyrCrvParam.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrHybIntersect.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathPlane.h"
#include "VyrPlane.h"
#include "VyrTopCutting.h"
#include "VyrTopData.h"
#include "VyrTopToolsDuplicateDomains.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

// The only edge of the shell that joins two vertices of it, or null.
VyrEdge* FindCommonEdge(const VyrGeodesicPtPtRun& run, const VyrVertex* first, const VyrVertex* second) {
  VyrListPtrVyrCell edges, common;
  first->GetBoundedCells(run.shell, edges);
  for (VyrCell* const edge : edges) {
    if (second->IsBounding(edge)) common.Append(edge);
  }
  return common.Size() == 1 ? static_cast<VyrEdge*>(common[1]) : nullptr;
}

// Normal of a plane through both points when the shell's normal runs along their chord: along the edge that joins them,
// else any.
VyrMathVector FindPlaneAcross(const VyrGeodesicPtPtRun& run, const VyrVertex* first, const VyrVertex* second,
                              const VyrMathVector& chord) {
  if (VyrEdge* const edge = FindCommonEdge(run, first, second)) {
    VyrCrvParam at;
    VyrMathVector tangent;
    if (first->GetParamOnEdge(edge, at) && edge->GetTangent(at, tangent)) return tangent;
  }
  return VyrMathPlane(VyrMathO, chord).GetFirstDirection();
}

}  // namespace

VyrBody* IntersectShellByPlane(const VyrGeodesicPtPtRun& run, VyrBody* first, VyrBody* second, VyrBody* normalPoint) {
  VyrVertex *const from = GetFirstVertex(first), *const to = GetFirstVertex(second);
  if (VyrIsMissing({run.factory, run.topData, from, to})) return nullptr;
  VyrMathVector chord = to->GetMathPoint() - from->GetMathPoint(), normal;
  chord.Normalize();
  ComputeNormalOnShell(run, normalPoint, normal);
  VyrMathVector across = normal ^ chord;
  if (across.Norm() < run.tolerance) {
    if (!VyrIsAtLevel(run.topData->GetSoftwareConfiguration(), VyrKroVersionLevel_GeodesicLinePtPt_RobR28)) {
      return VyrKronull(), nullptr;
    }
    across = FindPlaneAcross(run, from, to, chord);
  }

  const VyrScratch<VyrPlane> plane(run.factory, run.factory->CreatePlane(VyrMathPlane(from->GetMathPoint(), across)));
  const VyrSurLimits limits = plane.Get()->GetLimits();
  const VyrScratch<VyrBody> section(run.factory, VyrCreateSkin(run.factory, run.topData, plane.Get(), &limits));
  const std::unique_ptr<VyrHybIntersect> op(VyrCreateTopIntersect(run.factory, run.topData, section.Get(), run.shell));
  if (!op) return nullptr;
  op->SetFreezeMode(0);
  op->Run();
  VyrBody* const result = op->GetResult();
  if (!result) return nullptr;
  VyrTopCutting::ActivateCutting(result, nullptr, 1);
  result->Freeze(op.get());
  return result;
}

VyrListPtrVyrCell FindEdgesAt(const VyrDomain* point, VyrBody* wires) {
  VyrListPtrVyrCell carriers, edges;
  VyrCell* const vertex = point->GetCell(1);
  vertex->GetBoundedCells(wires, edges);
  vertex->GetLyingOnCells(wires, carriers);
  for (VyrCell* const carrier : carriers) {
    if (carrier->GetDimension() == 1 && !edges.Locate(carrier)) edges.Append(carrier);
    if (carrier->GetDimension() == 0) carrier->GetBoundedCells(wires, edges);
  }
  return edges;
}

VyrDomain* FindWireOf(const VyrBody* wires, const VyrListPtrVyrCell& edges) {
  for (VyrDomain* const wire : VyrDomainsOf(wires)) {
    if (wire->GetDimension() != 1) continue;
    for (const VyrCell* const edge : edges) {
      if (wire->GetPosition(edge)) return wire;
    }
  }
  return nullptr;
}

VyrBody* ComputeInit(const VyrGeodesicPtPtRun& run, const VyrGeodesicEnd& first, const VyrGeodesicEnd& second) {
  if (VyrIsMissing({run.factory, run.topData, first.point, second.point})) return nullptr;
  try {
    const VyrScratch<VyrBody> section(run.factory, IntersectShellByPlane(run, first.point, second.point, first.laid));
    if (!section.Get()) return nullptr;
    SaveForDebug("GeodesicPtPt_InitComputation", {run.shell, section.Get()});
    const VyrLaidBody start(run, first.laid, section.Get()), end(run, second.laid, section.Get());
    VyrDomain* const wire = FindWireOf(section.Get(), FindEdgesAt(start.GetPoint(), section.Get()));
    if (!wire || wire != FindWireOf(section.Get(), FindEdgesAt(end.GetPoint(), section.Get()))) return nullptr;
    const VyrScratch<VyrBody> chosen(run.factory, MakeBodyOf(run.factory, {wire}));
    double length = 0.0;
    VyrBody* const arc = ExtractArc(run, chosen.Get(), start.GetPoint(), end.GetPoint(), length);
    return arc ? OrientFromPoint(run, arc, first.point) : nullptr;
  } catch (const VyrError& error) {
    TraceGeodesic(error.what());
    return nullptr;
  }
}

VyrBody* ExtractArc(const VyrGeodesicPtPtRun& run, VyrBody* wire, VyrDomain* first, VyrDomain* second, double& length) {
  const VyrWire* const whole = GetFirstWire(wire);
  const VyrScratch<VyrBody> points(run.factory, MakeBodyOf(run.factory, {second, first}));
  const VyrCutWire cut(run, wire, points.Get());
  const int a = cut.GetPosition(first), b = cut.GetPosition(second), low = std::min(a, b), high = std::max(a, b);
  if (low < 0) throw VyrTopOpInError(35, "TopOpInNotLyingOn");
  if (low == high) return nullptr;
  const auto measure = [&](const VyrBody* arc) { return ComputeLengthWire(run.topData, arc->GetDomain(1)); };
  VyrScratch<VyrBody> arc(run.factory, cut.CopyEdges(low, high));
  length = measure(arc.Get());
  if (whole && whole->IsClosed() && (low > 0 || high < cut.GetNbEdges())) {
    VyrScratch<VyrBody> other(run.factory, cut.CopyEdges(high, low));
    const double otherLength = measure(other.Get());
    if (otherLength < length) {
      length = otherLength;
      return other.Keep();
    }
  }
  return arc.Keep();
}

VyrBody* OrientFromPoint(const VyrGeodesicPtPtRun& run, VyrBody* wire, VyrBody* point) {
  VyrScratch<VyrBody> given(run.factory, wire);
  VyrVertex *start = nullptr, *end = nullptr;
  const VyrVertex* const wanted = GetFirstVertex(point);
  if (wire->GetNbDomains() == 1 && GetFirstWire(wire)) GetFirstWire(wire)->GetExtremities(start, end);
  if (!start || !wanted || start->GetMathPoint().DistanceTo(wanted->GetMathPoint()) <= run.tolerance) {
    return given.Keep();
  }
  return ReverseWires(run, wire);
}

VyrBody* ReverseWires(const VyrGeodesicPtPtRun& run, VyrBody* wires) {
  VyrScratch<VyrBody> reversed(run.factory, run.factory->CreateBody());
  const std::unique_ptr<VyrTopToolsDuplicateDomains> tool(
      VyrCreateTopToolsDuplicateDomains(wires, 1, 3, {}, run.topData, reversed.Get(), 1));
  tool->Run();
  return reversed.Keep();
}
