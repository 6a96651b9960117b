#include "CutsOverGaps.h"

#include <functional>

#include "QlmLightProtectedUtilities.h"
#include "VyrAs.h"
#include "VyrAssocTable.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrIsOnFreeBorder.h"
#include "VyrKroJournalList.h"
#include "VyrMathBox.h"
#include "VyrPCurve.h"
#include "VyrScratch.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopCutting.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

// Faces on one surface, with the ends of the cut that lie on their free borders.
struct Gapped {
  VyrSurface* surface;
  VyrListPtrVyrFace faces;
  VyrListPtrVyrVertex ends;
};

bool IsOnFreeBorderOf(VyrVertex* vertex, const VyrBody* body) {
  VyrListPtrVyrDomain shells;
  body->GetAllDomains(shells, 2, 2);
  return std::any_of(shells.begin(), shells.end(), [&](const VyrDomain* shell) {
    return VyrIsOnFreeBorder(vertex, static_cast<const VyrShell*>(shell));
  });
}

std::vector<Gapped> FindGaps(VyrBody* cut, const VyrBody* shell, VyrBody* gapped) {
  std::vector<Gapped> found;
  for (VyrVertex* const vertex : VyrCellsOf<VyrVertex>(cut)) {
    VyrListPtrVyrCell edges, supports;
    vertex->GetBoundedCells(cut, edges);
    if (edges.Size() != 1 || IsOnFreeBorderOf(vertex, shell) || !IsOnFreeBorderOf(vertex, gapped)) continue;
    edges[1]->GetLyingOnCells(gapped, supports);
    const auto* const face = supports.Size() == 1 ? VyrAs<VyrFace>(supports[1]) : nullptr;
    if (!face) continue;
    const auto isSame = [&](const Gapped& known) { return known.surface == face->GetSurface(); };
    const auto known = std::find_if(found.begin(), found.end(), isSame);
    if (known != found.end()) {
      known->ends.Append(vertex);
    } else {
      found.push_back({face->GetSurface(), {}, {vertex}});
    }
  }
  std::erase_if(found, [](const Gapped& known) { return known.ends.Size() < 2; });
  if (found.empty()) return found;
  for (VyrFace* const face : VyrCellsOf<VyrFace>(gapped)) {
    for (Gapped& known : found) {
      if (known.surface == face->GetSurface()) known.faces.Append(face);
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
    limits.AddInside(own);
  }
  return QlmLightProtectedUtilities::CreateBodyFromSurfaceAndSurLimits(factory, topData->GetSoftwareConfiguration(),
                                                                       gapped.surface, limits, nullptr, false);
}

// The vertex of the body at a place, which cuts the edge that leads over it. Null when none does.
VyrVertex* FindVertexAt(const VyrMathPoint& place, VyrBody* body, VyrTopologicalOperator& op) {
  const double resolution = body->GetTolerance().GetResolution();
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(body)) {
    VyrMathBox box;
    edge->GetBoundingBox(box);
    if (!box.IsContaining(place, resolution)) continue;
    for (VyrVertex* const vertex : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      if (vertex->GetMathPoint().DistanceTo(place) < 2 * resolution) return vertex;
    }
    VyrCrvParam at;
    if (!edge->GetCurve()->GetParam(place, at) || !edge->GetLimits().IsContaining(at)) continue;
    int count = 0;
    VyrEdge** const pieces = op.SplitEdge(edge, at, count);
    VyrVertex* const made = pieces[0]->GetEndVertex();
    std::free(pieces);
    return made;
  }
  return nullptr;
}

bool IsOverGap(const VyrEdge* edge, const Gapped& gapped, VyrTopologicalOperator& op) {
  VyrEdgeCurve* const curve = edge->GetCurve();
  VyrPCurve* const pcurve = curve->GetPCurve(gapped.surface);
  if (!pcurve) return false;
  VyrCrvParam middle;
  middle.SetParam(0.5, edge->GetLimits());
  const VyrSurParam at = pcurve->EvalSurParam(curve->ConvertParam(middle, pcurve));
  return std::all_of(gapped.faces.begin(), gapped.faces.end(),
                     [&](VyrFace* face) { return op.CalculatePosition(face, at) == 1; });
}

// The edges that lead from the vertex over the gap to the next place where the cut goes on; none when there is no such
// place. Each edge is taken once.
VyrListPtrVyrEdge TakeWayOverGap(VyrVertex*& at, const VyrBody* whole,
                                 const VyrAssocTable<VyrVertex*, VyrVertex>& stops, VyrCellHashTable& taken,
                                 const std::function<bool(const VyrEdge*)>& isOverGap) {
  VyrListPtrVyrEdge way;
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
  const VyrScratch<VyrBody> whole(factory, op.IntersectShells(shell, face.Get(), nullptr, nullptr, 0, nullptr));
  if (!whole.Get()) return;
  VyrTopCutting::DesactivateCutting(whole.Get());
  op.SetWorkingBody(whole.Get());
  VyrAssocTable<VyrVertex*, VyrVertex> stops;  // with the vertex of the cut there
  for (VyrVertex* const vertex : VyrCellsOf<VyrVertex>(cut)) {
    if (VyrVertex* const twin = FindVertexAt(vertex->GetMathPoint(), whole.Get(), op)) stops.Insert(twin, vertex);
  }
  VyrCellHashTable taken;
  for (int i = 1; i <= stops.Size(); ++i) {
    VyrVertex *const start = stops.GetKey(i), *end = start;
    if (!gapped.ends.Locate(stops.Get(i))) continue;
    const VyrListPtrVyrEdge way = TakeWayOverGap(end, whole.Get(), stops, taken,
                                                 [&](const VyrEdge* edge) { return IsOverGap(edge, gapped, op); });
    if (!way.Size() || !gapped.ends.Locate(*stops.Find(end))) continue;
    VyrWire* const bridge = cut->CreateWire();
    const VyrVertex* at = start;
    for (VyrEdge* const edge : way) {
      const bool isForward = edge->GetStartVertex() == at;
      bridge->AddCell(edge, isForward ? 1 : -1);
      at = isForward ? edge->GetEndVertex() : edge->GetStartVertex();
      VyrListPtrVyrCell origins;
      edge->GetLyingOnCells(shell, origins);
      if (topData->GetJournal()) topData->GetJournal()->ReportCreation({origins[1], gapped.faces[1]}, edge);
    }
    cut->AddDomain(bridge, 3);
    for (VyrVertex* const twin : {start, end}) op.MergeVertices(*stops.Find(twin), twin);
    VyrTopCutting::DestroyCutting(bridge, face.Get());
  }
}

}  // namespace

bool VyrBridgeGaps(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* cut, VyrBody* shell, VyrBody* gapped) {
  const int before = cut->GetNbDomains();
  for (const Gapped& faces : FindGaps(cut, shell, gapped)) Bridge(factory, topData, cut, shell, faces);
  return cut->GetNbDomains() > before;
}
