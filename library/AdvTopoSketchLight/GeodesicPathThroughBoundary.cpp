// The path from the first point along the section to a border wire, along an arc of it, and along the section to the
// second point.
#include "GeodesicInitialPath.h"
#include "HybridFactories.h"
#include "SaveForDebug.h"
#include "VyrBody.h"
#include "VyrCreateTopAssemble.h"
#include "VyrDomainsOf.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrGetBoundingWires.h"
#include "VyrHybAssemble.h"
#include "VyrHybIntersect.h"
#include "VyrIsMissing.h"
#include "VyrTopData.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

using Held = std::unique_ptr<VyrScratch<VyrBody>>;

VyrBody* Get(const Held& held) {
  return held ? held->Get() : nullptr;
}

// A border wire with the places where each point's piece of the section meets it, and the two of them that the shortest
// arc joins.
struct Crossing {
  Held wire;
  // `best` points into these bodies, so they must stay held while `best` is in use. Moving a
  // Crossing moves only the holders and leaves the bodies in place.
  Held points[2];
  VyrDomain* best[2] = {nullptr, nullptr};
  double length = 0.0;
  bool isFound = false;
};

class PathThroughBoundary {
public:
  PathThroughBoundary(const VyrGeodesicPtPtRun& run, const VyrGeodesicEnd& first, const VyrGeodesicEnd& second)
      : run_(run), ends_{first, second} {}

  // Cuts the shell by a plane, takes the pieces of the section on which the points lie, and tries
  // the border wires for the shortest arc between them. `found` is filled step by step, so an
  // early return or a throw leaves the later fields as they were.
  void Run(VyrPathThroughBoundary& found) {
    VyrMathVector normal;
    ComputeNormalOnShell(run_, ends_[0].laid, normal);
    section_ = Hold(IntersectShellByPlane(run_, ends_[0].point, ends_[1].point, normal));
    if (!Get(section_) || !FindPieces()) return;
    VyrBody* wires = nullptr;
    VyrGetBoundingWires(run_.factory, run_.topData, run_.shell, wires);
    if (!wires) return;
    const Held border = Hold(wires);
    // Only the first wire also takes the ends of stretches that it shares with a piece.
    Crossing chosen = Cross(wires->GetDomain(1), true);
    // Without a way along the first wire there is none.
    for (int i = 2; chosen.isFound && i <= wires->GetNbDomains(); ++i) {
      Crossing other = Cross(wires->GetDomain(i), false);
      if (other.isFound && other.length < chosen.length) chosen = std::move(other);
    }
    if (chosen.isFound) {
      // Set before the arc is built, so the target point is there even if the arc or the join
      // fails.
      found.targetPoint = MakeBodyOf(run_.factory, {chosen.best[1]});
      VyrBody* const arc = ExtractArc(run_, Get(chosen.wire), chosen.best[0], chosen.best[1], chosen.length);
      if (arc) found.path = Join(arc);
      found.boundaryWire = chosen.wire->Keep();
      SaveForDebug("GeodesicPtPt_BoundWire", {run_.shell, found.boundaryWire});
    }
    // Has to come after Join, which fills the second piece from the arc when that point has none.
    if (pieces_[1]) found.secondPiece = pieces_[1]->Keep();
  }

private:
  Held Hold(VyrBody* body) const { return std::make_unique<VyrScratch<VyrBody>>(run_.factory, body); }

  // The wires of the section on which the points lie. One of them may lie where the plane only touches the shell.
  bool FindPieces() {
    // A domain of dimension 0 is a point where the plane only touches. The first one stands in for
    // a piece that an end lacks.
    for (VyrDomain* const domain : VyrDomainsOf(Get(section_))) {
      if (domain->GetDimension() == 0 && !touchingPoint_) touchingPoint_ = domain;
    }
    bool isOff[2];
    for (const int end : {0, 1}) {
      const VyrLaidBody laid(run_, ends_[end].laid, Get(section_));
      isOff[end] = !laid.Get();
      // One point may miss the section if a touching point takes its place. If both miss it, there
      // is no line to start from, and the check behind the loop throws.
      if (isOff[end] && !touchingPoint_) throw VyrTopOpInError(35, "TopOpInNotLyingOn");
      if (isOff[end]) continue;
      const VyrListPtrVyrCell edges = FindEdgesAt(laid.GetPoint(), Get(section_));
      VyrDomain* const wire = FindWireOf(Get(section_), edges);
      if (edges.Size() == 0 || !wire) return false;
      pieces_[end] = Hold(MakeBodyOf(run_.factory, {wire}));
    }
    if (isOff[0] && isOff[1]) throw VyrTopOpInError("TopOpInLineGeodesicPtPt_ERR_7101");
    return true;
  }

  // Both ends need points on this wire. If either has none, `isFound` stays false and the wire
  // does not count.
  Crossing Cross(VyrDomain* borderWire, bool takesStretches) const {
    Crossing crossing;
    crossing.wire = Hold(MakeBodyOf(run_.factory, {borderWire}));
    for (const int end : {0, 1}) {
      VyrBody* const points =
          pieces_[end] ? Meet(Get(crossing.wire), Get(pieces_[end]), takesStretches) : TouchAt(Get(crossing.wire));
      if (!points) return crossing;
      crossing.points[end] = Hold(points);
    }
    crossing.isFound = SearchBestPoints(run_, Get(crossing.points[0]), Get(crossing.points[1]), Get(crossing.wire),
                                        crossing.best[0], crossing.best[1], crossing.length);
    return crossing;
  }

  // The points that a piece shares with a border wire; of a stretch that both share, its ends.
  VyrBody* Meet(VyrBody* wire, VyrBody* piece, bool takesStretches) const {
    const std::unique_ptr<VyrHybIntersect> op(VyrCreateTopIntersect(run_.factory, run_.topData, wire, piece));
    if (!op) return nullptr;
    op->Run();
    VyrScratch<VyrBody> common(run_.factory, op->GetResult());
    VyrListPtrVyrCell ends;
    VyrRawCollint locations;
    for (int i = 1; common.Get() && takesStretches && i <= common.Get()->GetNbDomains(); ++i) {
      const VyrDomain* const stretch = common.Get()->GetDomain(i);
      if (stretch->GetDimension() != 1) continue;
      const auto& way = static_cast<const VyrWire&>(*stretch);
      ends.Append(way.GetVertex(0));
      // A closed stretch starts and ends at the same vertex, which is taken once.
      if (!way.IsClosed()) ends.Append(way.GetVertex(way.GetNbCells()));
    }
    // Without stretch ends the common body goes out as it is. Domains above dimension 0 in it are
    // later skipped by SearchBestPoints.
    if (!ends.Size()) return common.Keep();
    for (int i = 1; i <= ends.Size(); ++i) locations.Append(1);
    VyrScratch<VyrBody> points(run_.factory, run_.factory->CreateBody());
    VyrListPtrVyrDomain made;
    const std::unique_ptr<VyrTopToolsCreateDomains> tool(
        VyrCreateTopCreateDomains(points.Get(), ends, locations, made, run_.topData));
    tool->Run();
    return points.Keep();
  }

  // Reached only for an end without a piece, and FindPieces lets such an end pass only when it has
  // found a touching point.
  VyrBody* TouchAt(VyrBody* wire) const {
    const VyrScratch<VyrBody> point(run_.factory, MakeBodyOf(run_.factory, {touchingPoint_}));
    const VyrLaidBody laid(run_, point.Get(), wire);
    return MakeBodyOf(run_.factory, {laid.GetPoint()});
  }

  // Both pieces and the arc in one wire, cut at the two points. The arc stands for a piece that is missing.
  VyrBody* Join(VyrBody* arc) {
    arc = OrientFromPoint(run_, arc, ends_[0].point);
    const Held held = Hold(arc);
    VyrListPtrVyrBody parts;
    if (pieces_[0]) parts.Append(Get(pieces_[0]));
    parts.Append(arc);
    if (pieces_[1]) parts.Append(Get(pieces_[1]));
    const std::unique_ptr<VyrHybAssemble> op(VyrCreateTopAssemble(run_.factory, run_.topData, &parts));
    if (!op) return nullptr;
    op->Run();
    const VyrScratch<VyrBody> joined(run_.factory, op->GetResult());
    if (!joined.Get()) return nullptr;

    const VyrLaidBody start(run_, ends_[0].laid, joined.Get()), end(run_, ends_[1].laid, joined.Get());
    const VyrScratch<VyrBody> points(run_.factory, MakeBodyOf(run_.factory, {end.GetPoint(), start.GetPoint()}));
    const VyrCutWire cut(run_, joined.Get(), points.Get());
    int limits[2] = {cut.GetPosition(start.GetPoint()), cut.GetPosition(end.GetPoint())};
    // A point without a position counts as the end of the wire. With 5 edges, positions 2 and -1
    // become 2 and 5, and edges 3 to 5 are copied.
    for (int& limit : limits) limit = limit < 0 ? cut.GetNbEdges() : limit;
    // Stands before the return below, so the second piece is set even when no path comes out.
    if (!pieces_[1]) pieces_[1] = Hold(MakeBodyOf(run_.factory, {arc->GetDomain(1)}));
    if (limits[0] == limits[1]) return nullptr;
    // The smaller limit goes first because CopyEdges would otherwise wrap around the wire; the
    // direction is put right afterwards.
    return OrientFromPoint(run_, cut.CopyEdges(std::min(limits[0], limits[1]), std::max(limits[0], limits[1])),
                           ends_[0].point);
  }

  const VyrGeodesicPtPtRun& run_;
  const VyrGeodesicEnd ends_[2];
  Held section_;
  // Belongs to the body in `section_`, which has to stay held as long as this is used.
  VyrDomain* touchingPoint_ = nullptr;
  Held pieces_[2];
};

}  // namespace

// An error does not reach the caller: it is traced, and what was filled before it is returned.
VyrPathThroughBoundary CompleteIntersectionByBoundary(const VyrGeodesicPtPtRun& run, const VyrGeodesicEnd& first,
                                                      const VyrGeodesicEnd& second) {
  VyrPathThroughBoundary found;
  if (VyrIsMissing({run.factory, run.topData, first.point, second.point})) return found;
  try {
    PathThroughBoundary(run, first, second).Run(found);
  } catch (const VyrError& error) {
    TraceGeodesic(error.what());
  }
  return found;
}

// Tries pairs of points and keeps the one with the shortest arc on the wire. The three outputs are
// written only when a pair is taken, so they keep their old values when the answer is false.
bool SearchBestPoints(const VyrGeodesicPtPtRun& run, VyrBody* firstPoints, VyrBody* secondPoints, VyrBody* wire,
                      VyrDomain*& first, VyrDomain*& second, double& length) {
  if (VyrIsMissing({run.factory, run.topData, firstPoints, secondPoints, wire})) return false;
  bool isFound = false;
  try {
    for (int i = 1; i <= firstPoints->GetNbDomains(); ++i) {
      for (int k = 1; k <= secondPoints->GetNbDomains(); ++k) {
        VyrDomain *const a = firstPoints->GetDomain(i), *const b = secondPoints->GetDomain(k);
        if (a->GetDimension() > 0 || b->GetDimension() > 0) continue;
        double between = 0.0;
        const VyrScratch<VyrBody> arc(run.factory, ExtractArc(run, wire, a, b, between));
        // An arc that fails ends the search, and the best pair so far stands.
        if (!arc.Get()) return isFound;
        if (isFound && between >= length) continue;
        first = a;
        second = b;
        length = between;
        isFound = true;
      }
    }
  } catch (const VyrError& error) {
    TraceGeodesic(error.what());
  }
  return isFound;
}
