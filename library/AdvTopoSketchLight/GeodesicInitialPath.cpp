/*
 * Finds a path on a shell between two points, from which a geodesic can be started. ComputeInit
 * asks FindPath once for a first point and keeps the answer in the run. FindPath cuts the shell
 * with planes through both points, one normal after another, and FindPathInPlane keeps the
 * shortest piece of a section that joins the points, turned to begin at the first. Planes that
 * fail or miss a point are passed over, so the outcome may be null. Bodies that the functions
 * return belong to the caller, while intermediate ones live in scratches.
 */
#include "GeodesicInitialPath.h"

#include <algorithm>

#include "HybridFactories.h"
#include "PrimitiveFactories.h"
#include "SaveForDebug.h"
#include "StraightWay.h"
#include "UnrolledWay.h"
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
  // Two edges may join the same vertices, as two half circles do; neither is preferred then, and
  // the answer is null.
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

// The parts of a wire between two of its points, one or two. Throws when the wire does not hold them.
std::vector<std::unique_ptr<VyrScratch<VyrBody>>> ExtractArcs(const VyrGeodesicPtPtRun& run, VyrBody* wire,
                                                              VyrDomain* first, VyrDomain* second) {
  const VyrWire* const whole = GetFirstWire(wire);
  const VyrScratch<VyrBody> points(run.factory, MakeBodyOf(run.factory, {second, first}));
  const VyrCutWire cut(run, wire, points.Get());
  // After the cut both points are ends of edges, so positions count the edges before them. On a
  // closed wire of 5 edges, positions 1 and 3 give the arc from 1 to 3 and the one from 3 over the
  // seam to 1. With positions 0 and 5 the first arc is already the whole wire, and no second one
  // is added.
  const int a = cut.GetPosition(first), b = cut.GetPosition(second), low = std::min(a, b), high = std::max(a, b);
  if (low < 0) throw VyrTopOpInError(35, "TopOpInNotLyingOn");
  std::vector<std::unique_ptr<VyrScratch<VyrBody>>> arcs;
  const auto add = [&](int from, int to) {
    arcs.push_back(std::make_unique<VyrScratch<VyrBody>>(run.factory, cut.CopyEdges(from, to)));
  };
  // Both points at one place of the wire leave nothing between them: the list is empty, which
  // callers must expect.
  if (low == high) return arcs;
  add(low, high);
  if (whole && whole->IsClosed() && (low > 0 || high < cut.GetNbEdges())) add(high, low);
  return arcs;
}

}  // namespace

// The plane holds the chord and the given normal, so it stands upright on the shell where that is
// the shell's normal. Null when the points are missing or the operator gives no result.
VyrBody* IntersectShellByPlane(const VyrGeodesicPtPtRun& run, VyrBody* first, VyrBody* second,
                               const VyrMathVector& normal) {
  VyrVertex *const from = GetFirstVertex(first), *const to = GetFirstVertex(second);
  if (VyrIsMissing({run.factory, run.topData, from, to})) return nullptr;
  VyrMathVector chord = to->GetMathPoint() - from->GetMathPoint();
  chord.Normalize();
  VyrMathVector across = normal ^ chord;
  // For a normal of length 1 this is the sine of its angle to the chord. Near zero, both span no
  // plane, and another direction has to fix it.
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
  // The cutting is set on the result while it can still be changed, hence before the freeze, which
  // the operator was told not to do itself.
  VyrTopCutting::ActivateCutting(result, nullptr, 1);
  result->Freeze(op.get());
  return result;
}

// Edges that end at the point or carry it inside. Where it lies on another vertex of the wires,
// the edges of that vertex count.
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

// The first wire that holds one of the edges; null when none does, so also for an empty list.
VyrDomain* FindWireOf(const VyrBody* wires, const VyrListPtrVyrCell& edges) {
  for (VyrDomain* const wire : VyrDomainsOf(wires)) {
    if (wire->GetDimension() != 1) continue;
    for (const VyrCell* const edge : edges) {
      if (wire->GetPosition(edge)) return wire;
    }
  }
  return nullptr;
}

// Takes the part between the points of the section that holds a normal of the shell, when the line beside it is shorter
// than the known one.
void FindPathInPlane(const VyrGeodesicPtPtRun& run, const VyrGeodesicEnd& first, const VyrGeodesicEnd& second,
                     const VyrMathVector& normal, VyrScratch<VyrBody>& path, double& length) {
  try {
    const VyrScratch<VyrBody> section(run.factory, IntersectShellByPlane(run, first.point, second.point, normal));
    if (!section.Get()) return;
    SaveForDebug("GeodesicPtPt_InitComputation", {run.shell, section.Get()});
    const VyrLaidBody start(run, first.laid, section.Get()), end(run, second.laid, section.Get());
    VyrDomain* const wire = FindWireOf(section.Get(), FindEdgesAt(start.GetPoint(), section.Get()));
    // A plane may cut the shell in several separate wires. Both points have to lie on the same
    // one, otherwise no piece of it joins them.
    if (!wire || wire != FindWireOf(section.Get(), FindEdgesAt(end.GetPoint(), section.Get()))) return;
    const VyrScratch<VyrBody> whole(run.factory, MakeBodyOf(run.factory, {wire}));
    for (const auto& arc : ExtractArcs(run, whole.Get(), start.GetPoint(), end.GetPoint())) {
      VyrWire* const way = GetFirstWire(arc->Get());
      // Walked 10 and unrolled 4 counts as 4, since 10 is less than 12; walked 10 and unrolled 3
      // counts as 10. Both are measured before the arc is handed on, as turning it may replace the
      // wire.
      const double walked = ComputeLengthWire(run.topData, way), unrolled = UnrollAlong(run.shell, *way).length;
      // Far ways round a ring may unroll to short ones.
      const double own = walked < 3 * unrolled ? unrolled : walked;
      if (path.Get() && own >= length) continue;
      path.Replace(OrientFromPoint(run, arc->Keep(), first.point));
      length = own;
    }
  } catch (const VyrError& error) {
    // One failing plane does not end the search: the path found so far stays, and FindPath goes on
    // with its next normal.
    TraceGeodesic(error.what());
  }
}

VyrBody* FindPath(const VyrGeodesicPtPtRun& run, const VyrGeodesicEnd& first, const VyrGeodesicEnd& second) {
  VyrScratch<VyrBody> path(run.factory, nullptr);
  double length = 0;
  VyrMathVector normals[2];
  ComputeNormalOnShell(run, first.laid, normals[0]);
  ComputeNormalOnShell(run, second.laid, normals[1]);
  const VyrMathVector chord =
      GetFirstVertex(second.point)->GetMathPoint() - GetFirstVertex(first.point)->GetMathPoint();
  // With normals of length 1, less than 60 degrees apart.
  const bool isLevel = normals[0] * normals[1] > 0.5;
  // Where the shell may close between the points, the first section may run the longer way round. On a pin the second
  // one runs evenly from one height to the other, on a cone near half a turn the third one.
  VyrMathVector along = normals[0] + normals[1], across = normals[0] ^ chord;
  along.Normalize();
  across.Normalize();
  constexpr double kNear = 1.5;
  // The order matters, as the loop may stop early. The last two lean away from the across
  // direction to either side. Sums and products can vanish, such as the sum of opposite normals,
  // and are skipped below.
  for (VyrMathVector normal : {normals[0], normals[1], along, across, across + along * 0.5, across - along * 0.5}) {
    // For a chord of 100, a path under 105 ends the search if the normals agree; one under 150
    // does so only if the shell runs straight there.
    if (path.Get() && isLevel && length < 1.05 * chord.Norm()) break;
    // What is shorter is found by itself there.
    const VyrMathPoint start = GetFirstVertex(first.point)->GetMathPoint();
    if (path.Get() && length < kNear * chord.Norm() && RunsStraight(run.shell, start, start + chord, length)) break;
    if (normal.Normalize() > 0) FindPathInPlane(run, first, second, normal, path, length);
  }
  return path.Keep();
}

// Only the first point is compared, so within a run it must go with one second point. A null path
// is stored as well, and a search that failed is not repeated.
VyrBody* ComputeInit(const VyrGeodesicPtPtRun& run, const VyrGeodesicEnd& first, const VyrGeodesicEnd& second) {
  if (VyrIsMissing({run.factory, run.topData, first.point, second.point})) return nullptr;
  auto known = std::ranges::find(run.paths, first.point, &VyrGeodesicPtPtRun::Path::from);
  if (known == run.paths.end())
    known = run.paths.emplace(known, run.factory, first.point, FindPath(run, first, second));
  VyrBody* const path = known->body.Get();
  return path ? MakeBodyOf(run.factory, {GetFirstWire(path)}) : nullptr;
}

// Compares lengths along the wire, without unrolling. Of equal arcs the earlier stays. Without an
// arc the result is null and the length keeps its old value.
VyrBody* ExtractArc(const VyrGeodesicPtPtRun& run, VyrBody* wire, VyrDomain* first, VyrDomain* second, double& length) {
  VyrBody* shortest = nullptr;
  for (const auto& arc : ExtractArcs(run, wire, first, second)) {
    const double own = ComputeLengthWire(run.topData, arc->Get()->GetDomain(1));
    if (shortest && own >= length) continue;
    run.factory->Remove(shortest);
    shortest = arc->Keep();
    length = own;
  }
  return shortest;
}

// Takes over the wire: hands back either the same body or a reversed copy, so the caller must go
// on with the result alone. Bodies of several domains, or without two end vertices, come back as
// they are.
VyrBody* OrientFromPoint(const VyrGeodesicPtPtRun& run, VyrBody* wire, VyrBody* point) {
  VyrScratch<VyrBody> given(run.factory, wire);
  VyrVertex *start = nullptr, *end = nullptr;
  const VyrVertex* const wanted = GetFirstVertex(point);
  if (wire->GetNbDomains() == 1 && GetFirstWire(wire)) GetFirstWire(wire)->GetExtremities(start, end);
  if (!start || !end || !wanted) return given.Keep();
  const VyrMathPoint place = wanted->GetMathPoint();
  const double away = start->GetMathPoint().DistanceTo(place);
  // Starting 5 away and ending 2 away, the wire is reversed. On equal distances, as on a closed
  // wire, it keeps its sense.
  if (away <= run.tolerance || away <= end->GetMathPoint().DistanceTo(place)) return given.Keep();
  return ReverseWires(run, wire);
}

// Builds a new body and leaves the given one to its owner; OrientFromPoint holds that in a
// scratch.
VyrBody* ReverseWires(const VyrGeodesicPtPtRun& run, VyrBody* wires) {
  VyrScratch<VyrBody> reversed(run.factory, run.factory->CreateBody());
  const std::unique_ptr<VyrTopToolsDuplicateDomains> tool(
      VyrCreateTopToolsDuplicateDomains(wires, 1, 3, {}, run.topData, reversed.Get(), 1));
  tool->Run();
  return reversed.Keep();
}
