/*
 * Closes the breaks in a cut that stem from holes or notches in the shell that made it. Open ends
 * of the cut are grouped by the surface they end on; for each group one face without gaps is laid
 * over all faces of that surface and intersected with the shell again. From this second section
 * only the edges that lead over a gap from one end of the cut to another are taken over as new
 * wires. The section is split at the vertices of the cut before the walk, and the vertices are
 * merged after it.
 */
#include "CutsOverGaps.h"

#include <functional>

#include "QlmLightProtectedUtilities.h"
#include "VyrAs.h"
#include "VyrAssocTable.h"
#include "VyrBody.h"
#include "VyrBoxTree.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrIsOnFreeBorder.h"
#include "VyrKroJournalList.h"
#include "VyrMathBox.h"
#include "VyrScratch.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopCutting.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

// Where parameters have a period, equal surfaces may count from another place.
bool AreOne(const VyrSurface* a, const VyrSurface* b) {
  return a == b || (a->GetPeriod(1) == 0 && a->GetPeriod(2) == 0 && a->IsSameSurface(b));
}

// Faces on one surface, with the ends of the cut that lie on their free borders.
struct Gapped {
  VyrSurface* surface;
  VyrListPtrVyrFace faces;
  VyrHashTable<VyrVertex> ends;
};

std::vector<Gapped> FindGaps(VyrBody* cut, const VyrBody* shell, VyrBody* gapped) {
  std::vector<Gapped> found;
  for (VyrVertex* const vertex : VyrCellsOf<VyrVertex>(cut)) {
    VyrListPtrVyrCell edges, supports;
    vertex->GetBoundedCells(cut, edges);
    // An open end has one edge in the cut. On the free border of the shell the cut is finished
    // there; only an end on the border of the gapped body is one to go on from.
    if (edges.Size() != 1 || VyrIsOnFreeBorder(vertex, shell) || !VyrIsOnFreeBorder(vertex, gapped)) continue;
    edges[1]->GetLyingOnCells(gapped, supports);
    // An edge that lies on two faces, or on an edge, names no single surface to go on along.
    const auto* const face = supports.Size() == 1 ? VyrAs<VyrFace>(supports[1]) : nullptr;
    if (!face) continue;
    auto known = std::find_if(found.begin(), found.end(),
                              [&](const Gapped& other) { return AreOne(other.surface, face->GetSurface()); });
    if (known == found.end()) known = found.insert(known, Gapped{face->GetSurface(), {}, VyrHashTable<VyrVertex>()});
    known->ends.Insert(vertex);
  }
  std::erase_if(found, [](const Gapped& known) { return known.ends.Size() < 2; });
  if (found.empty()) return found;
  // All faces of the surface are needed, also those where no end lies: they set the size of the
  // whole face, and a place is over a gap only if none of them covers it.
  for (VyrFace* const face : VyrCellsOf<VyrFace>(gapped)) {
    for (Gapped& known : found) {
      if (AreOne(known.surface, face->GetSurface())) known.faces.Append(face);
    }
  }
  return found;
}

// One face without gaps in the place of all.
VyrBody* MakeWholeFace(VyrGeoFactory* factory, VyrTopData* topData, const Gapped& gapped) {
  VyrSurLimits limits;
  for (const VyrFace* const face : gapped.faces) {
    VyrSurLimits own;
    face->GetParamLimits(own);
    // The corners of all faces span the limits: faces from 0 to 10 and from 14 to 20 give 0 to 20,
    // gap included.
    for (const auto& [u, v] : {std::pair(0, 0), {1, 0}, {0, 1}, {1, 1}}) {
      VyrSurParam corner = own.GetParam(u, v);
      // An equal surface in another object may count its parameters differently, so the corner is
      // carried over by its point in space.
      if (face->GetSurface() == gapped.surface ||
          gapped.surface->GetParam(face->GetSurface()->EvalPoint(corner), corner)) {
        limits.AddInside(corner);
      }
    }
  }
  return QlmLightProtectedUtilities::CreateBodyFromSurfaceAndSurLimits(factory, topData->GetSoftwareConfiguration(),
                                                                       gapped.surface, limits, nullptr, false);
}

// The vertices of a body at given places. The edge that leads over a place is split there.
class VerticesAt {
public:
  VerticesAt(VyrBody* body, VyrTopologicalOperator& op) : resolution_(body->GetTolerance().GetResolution()), op_(op) {
    std::vector<VyrMathBox> boxes;
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(body)) {
      boxes.emplace_back();
      edge->GetBoundingBox(boxes.back());
      pieces_.push_back({edge});
    }
    tree_ = VyrBoxTree(boxes);
  }

  // Null when no edge leads there.
  VyrVertex* Find(const VyrMathPoint& place) {
    VyrMathBox box;
    box.AddInside(place);
    for (const int i : tree_.Find(box, resolution_)) {
      for (std::size_t k = 0; k < pieces_[i].size(); ++k) {
        VyrEdge* const edge = pieces_[i][k];
        for (VyrVertex* const vertex : {edge->GetStartVertex(), edge->GetEndVertex()}) {
          // Ends come before a split, or a sliver would be cut off: with a resolution of 0.001 a
          // place 0.0015 from an end takes that end.
          if (vertex->GetMathPoint().DistanceTo(place) < 2 * resolution_) return vertex;
        }
        VyrCrvParam at;
        if (edge->GetCurve()->GetParam(place, at) && edge->GetLimits().IsContaining(at))
          return Split(pieces_[i], k, at);
      }
    }
    return nullptr;
  }

private:
  VyrVertex* Split(std::vector<VyrEdge*>& pieces, std::size_t which, const VyrCrvParam& at) {
    int count = 0;
    VyrEdge** const made = op_.SplitEdge(pieces[which], at, count);
    // The first part keeps the slot, and its end is taken as the new vertex; the other parts go to
    // the end of the same list.
    pieces[which] = made[0];
    pieces.insert(pieces.end(), made + 1, made + count);
    std::free(made);
    return pieces[which]->GetEndVertex();
  }

  double resolution_;
  VyrTopologicalOperator& op_;
  VyrBoxTree tree_;
  // Entry i holds what has become of the edge with box i in the tree, so the tree need not be
  // built again after a split.
  std::vector<std::vector<VyrEdge*>> pieces_;
};

bool IsOverGap(const VyrEdge* edge, const Gapped& gapped, VyrTopologicalOperator& op) {
  VyrCrvParam middle;
  // The middle stands for the whole edge. This counts on the edges having been split at the
  // vertices of the cut before.
  middle.SetParam(0.5, edge->GetLimits());
  const VyrMathPoint place = edge->GetCurve()->EvalPoint(middle);
  return std::all_of(gapped.faces.begin(), gapped.faces.end(), [&](VyrFace* face) {
    VyrSurParam at;
    return !face->GetLooseBox().IsContaining(place, face->GetTolerance().GetResolution()) ||
           !face->GetSurface()->GetParam(place, at) || op.CalculatePosition(face, at) == 1;
  });
}

// The edges that lead from the vertex over the gap to the next place where the cut goes on; none when there is no such
// place. Each edge is taken once.
VyrListPtrVyrEdge TakeWayOverGap(VyrVertex*& at, const VyrBody* whole,
                                 const VyrAssocTable<VyrVertex*, VyrVertex>& stops, VyrCellHashTable& taken,
                                 const std::function<bool(const VyrEdge*)>& isOverGap) {
  VyrListPtrVyrEdge way;
  // The stop is tested after the first step, as the start is a stop itself.
  do {
    VyrListPtrVyrCell edges;
    at->GetBoundedCells(whole, edges);
    VyrEdge* next = nullptr;
    for (VyrCell* const edge : edges) {
      if (!taken.Locate(edge) && isOverGap(static_cast<VyrEdge*>(edge))) next = static_cast<VyrEdge*>(edge);
    }
    if (!next) return {};
    taken.Insert(next);
    way.Append(next);
    at = next->GetStartVertex() == at ? next->GetEndVertex() : next->GetStartVertex();
  } while (!stops.Find(at));
  return way;
}

void Bridge(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* cut, VyrBody* shell, const Gapped& gapped) {
  const VyrScratch<VyrBody> face(factory, MakeWholeFace(factory, topData, gapped));
  if (!face.Get()) return;
  VyrTopData silent(topData->GetSoftwareConfiguration());
  VyrTopBooleanOperator op(factory, &silent);
  const VyrScratch<VyrBody> whole(factory, op.IntersectShells(shell, face.Get(), nullptr, nullptr, 1, nullptr));
  if (!whole.Get()) return;
  VyrTopCutting::DesactivateCutting(whole.Get());
  op.SetWorkingBody(whole.Get());
  VyrAssocTable<VyrVertex*, VyrVertex> stops;  // with the vertex of the cut there
  VerticesAt places(whole.Get(), op);
  for (VyrVertex* const vertex : VyrCellsOf<VyrVertex>(cut)) {
    if (VyrVertex* const twin = places.Find(vertex->GetMathPoint())) stops.Insert(twin, vertex);
  }
  VyrCellHashTable taken;
  VyrListPtrVyrVertex reached;
  // The far end of a bridge gets its turn here too, but finds the edges taken, so no bridge is
  // made twice.
  for (int i = 1; i <= stops.Size(); ++i) {
    VyrVertex *const start = stops.GetKey(i), *end = start;
    if (!gapped.ends.Locate(stops.Get(i))) continue;
    const VyrListPtrVyrEdge way = TakeWayOverGap(end, whole.Get(), stops, taken,
                                                 [&](const VyrEdge* edge) { return IsOverGap(edge, gapped, op); });
    if (!way.Size() || !gapped.ends.Locate(*stops.Find(end))) continue;
    VyrWire* const bridge = cut->CreateWire();
    const auto report = [&](VyrCell* cell) {
      VyrListPtrVyrCell origins;
      cell->GetLyingOnCells(shell, origins);
      if (topData->GetJournal()) topData->GetJournal()->ReportCreation({origins[1], gapped.faces[1]}, cell);
    };
    VyrVertex* at = start;
    for (VyrEdge* const edge : way) {
      const bool isForward = edge->GetStartVertex() == at;
      // From A over the edges A-B and C-B to C the senses are 1 and -1.
      bridge->AddCell(edge, isForward ? 1 : -1);
      at = isForward ? edge->GetEndVertex() : edge->GetStartVertex();
      report(edge);
      // Both ends of the way are left out, as vertices of the cut take their place.
      if (at != end) report(at);
    }
    cut->AddDomain(bridge, 3);
    VyrTopCutting::DestroyCutting(bridge, face.Get());
    for (VyrVertex* const twin : {start, end}) reached.AppendIfAbsent(twin);
  }
  // Merged after all walks, since these find the stops by the twins.
  for (VyrVertex* const twin : reached) op.MergeVertices(*stops.Find(twin), twin);
}

}  // namespace

bool VyrBridgeGaps(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* cut, VyrBody* shell, VyrBody* gapped) {
  const int before = cut->GetNbDomains();
  for (const Gapped& faces : FindGaps(cut, shell, gapped)) Bridge(factory, topData, cut, shell, faces);
  return cut->GetNbDomains() > before;
}
