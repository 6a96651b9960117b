/*
 * Projects vertices onto the edges of wires and joins images that meet at one place. Each pair of
 * domains is either kept, if the vertices already lie on the wire, or worked through vertex by
 * edge. Accepted images go into the result tables and into a spatial store of known vertices,
 * which later images are compared with, so that two edges meeting at a corner give one vertex.
 * Where a whole stretch of an edge is a solution, an edge is created instead of a vertex. The ends
 * of resulting wires are reported last.
 */
#include "VyrHybProjectVxOnWire.h"

#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrGeoFactory.h"
#include "VyrKroJournalInfo.h"
#include "VyrKroVersionLevels.h"
#include "VyrLyingOn.h"
#include "VyrOperatorIds.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrProjectionPtCrv.h"
#include "VyrQuillonLightFactory.h"
#include "VyrTopBooleanOperator.h"
#include "VyrVertex.h"
#include "VyrWire.h"

VyrHybProjectVxOnWire::VyrHybProjectVxOnWire(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* vertices,
                                             VyrBody* support, const VyrMathDirection* direction)
    : VyrExtHybProject(factory, topData, vertices, support, direction) {
  SetOperatorId(VyrOperatorId_ProjectVxOnWire.c_str());
}

const VyrString* VyrHybProjectVxOnWire::GetOperatorId() {
  return &VyrOperatorId_ProjectVxOnWire;
}

VyrExtKroReplay* VyrHybProjectVxOnWire::IsRecordable(short& major, short& minor) {
  major = 1;
  minor = 2;
  return new VyrQuillonLightFactory;
}

int VyrHybProjectVxOnWire::RunOperator() {
  return RunSteps([this] {
    // All pairs have to be done before the ends are reported, because ReportWireEnds walks the
    // finished wires of the target body.
    ProjectDomains(0, 1, [this](VyrDomain* vertices, VyrDomain* wire) { ProjectDomain(vertices, wire); });
    if (IsAtLevel(VyrKroVersionLevel_Projection_VertexOnWireCanReturnEdges)) ReportWireEnds();
  });
}

void VyrHybProjectVxOnWire::ProjectDomain(VyrDomain* vertices, VyrDomain* wire) {
  DumpStep(" --- Projection VxOnWire : VxVol ", vertices->GetPersistentTag(), " on Wire ", wire->GetPersistentTag());
  // The domain must lie wholly on the wire to be taken over as it is. Otherwise all its vertices
  // are projected, including those that already touch the wire.
  if (vertices->IsLyingOn(wire) == VyrLiesWholly) {
    DumpStep("      --- VxVol (", vertices->GetPersistentTag(), ") Is LyingOn Wire (", wire->GetPersistentTag(), ")");
    GetTargetBody()->AddDomain(vertices);
    if (IsAtLevel(VyrKroVersionLevel_Project_Journal_LyingOn3)) {
      ReportKeepOnDomain(vertices, nullptr);
    } else {
      ReportCreationOnDomain(vertices, nullptr);
    }
    return;
  }
  constexpr double kBeside = 2;  // in resolutions: farther than what counts as one place
  // The store survives from one pair to the next while results are waiting, so that their images
  // can still merge. Otherwise it starts empty. Its tolerance is twice the resolution: at a
  // resolution of 0.001, neighbours are sought within 0.002.
  if (!known_ || !HasWaiting()) known_.emplace(kBeside * GetFactory()->GetResolution());
  for (VyrVertex* const vertex : VyrCellsOf<VyrVertex>(vertices)) {
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(wire)) ProjectOnEdge(vertex, edge);
  }
}

// Handles points first and curves second. Curve solutions are skipped when laying down and below
// the level at which a vertex may yield edges.
void VyrHybProjectVxOnWire::ProjectOnEdge(VyrVertex* vertex, VyrEdge* edge) {
  DumpStep("    --- Projection VxOnWire : Vertex ", vertex->GetPersistentTag(), " on Edge ", edge->GetPersistentTag());
  // A vertex that already has a point on this edge needs no projection when laying down, and the
  // edge is finished with it.
  if (context_ == POSAGE && PlaceLying(vertex, edge)) return;
  const std::unique_ptr<VyrProjectionPtCrv> feet(VyrCreateProjection(
      GetFactory(), GetSoftwareConfiguration(), vertex->GetPoint(), edge->GetCurve(), direction_.get()));
  feet->SetLimits(edge->GetLimits());
  feet->Run();
  DumpStep("         --- Nombre de Points solutions geometriques = ", feet->GetNumberOfPoints());
  feet->BeginningPoint();
  while (feet->NextPoint()) {
    if (IsInReach(feet->GetDistance())) Place(vertex, edge, feet->CreatePoint(), feet->GetDistance());
  }
  if (context_ == POSAGE || !IsAtLevel(VyrKroVersionLevel_Projection_VertexOnWireCanReturnEdges)) return;
  DumpStep("         --- Nombre de Curves solutions geometriques = ", feet->GetNumberOfCurves());
  feet->BeginningCurve();
  while (feet->NextCurve()) {
    if (feet->GetCurveDistance() > GetReach()) continue;
    VyrCrvParam start, end;
    feet->GetCurveParams(1, start, end);
    const VyrCrvLimits stretch(start, end);
    // A stretch inside one that is already an image gets no edge of its own. The vertex is
    // reported as a further parent, and the entry keeps the larger distance: with 4 stored and 5
    // arriving it becomes 5.
    if (const int known = FindStretch(edge, stretch)) {
      distances_[known] = std::max(distances_[known], feet->GetCurveDistance());
      ReportCreationOnElem(vertex, resultCells_[known], nullptr);
      continue;
    }
    VyrEdge* const image = MakeIsolateEdge(GetStockBody(), edge->GetCurve(), &stretch);
    StoreAndReport(image, vertex, edge, feet->GetCurveDistance());
    // Both ends of the new edge join the known vertices, so that a point image falling on an end
    // later merges with it instead of lying beside it.
    AddKnown(image->GetStartVertex());
    AddKnown(image->GetEndVertex());
    DumpStep("       --- Distance de Projection (E_", image->GetPersistentTag(), ") = ", feet->GetCurveDistance());
  }
}

// Returns the position in the result table, counted from 1, or 0 if there is none. The search
// starts at the first unassembled result, so earlier ones are not matched.
int VyrHybProjectVxOnWire::FindStretch(const VyrEdge* edge, const VyrCrvLimits& stretch) const {
  for (int i = firstUnassembled_; i <= resultCells_.Size(); ++i) {
    if (supportCells_[i] != edge || resultCells_[i]->GetDimension() != 1) continue;
    // The known stretch must contain the new one. A longer stretch arriving after a shorter one is
    // not matched and gets its own edge.
    if (static_cast<VyrEdge*>(resultCells_[i])->GetLimits().IsContaining(stretch)) return i;
  }
  return 0;
}

// The return value says that the vertex has a point on the edge, even if Place then rejects the
// image. The distance is 0 because nothing moves.
bool VyrHybProjectVxOnWire::PlaceLying(VyrVertex* vertex, VyrEdge* edge) {
  VyrPointOnEdgeCurve* const point = vertex->GetPointOnEdge(edge);
  if (point) Place(vertex, edge, point, 0);
  return point;
}

// An image ends in one of three ways: it is removed if the edge does not accept it, merged if a
// known vertex is already there, or stored as a new solution. Just the last case adds a row to the
// tables and a vertex to the store.
void VyrHybProjectVxOnWire::Place(VyrVertex* vertex, VyrEdge* edge, VyrPoint* point, double distance) {
  DumpStep("       --- Relimitation PtOnCrv ", point->GetPersistentTag(), " on Edge ", edge->GetPersistentTag(),
           " ---");
  VyrVertex* const image = MakeIsolateVertex(GetStockBody(), point);
  short status = 0;
  GetTopoOperator()->SplitVertex(support_, edge, image, point, &status);
  int placed = 0;
  if (status == 1) {
    GetFactory()->Remove(image);
  } else if (VyrVertex* const known = MergeWithKnown(image)) {
    // At a corner both edges lead there. Told twice, the vertex would count as one parent of several.
    if (referenceCells_[resultCells_.Locate(known)] != vertex) ReportCreationOnElem(vertex, known, nullptr);
    // The edge is told as a parent as well, so the merged vertex leads back to each edge whose
    // image ended there.
    ReportCreationOnElem(edge, known, nullptr);
  } else {
    placed = 1;
    DumpStep("       --- Distance de Projection (V_", image->GetPersistentTag(), ") = ", distance);
    StoreAndReport(image, vertex, edge, distance);
    AddKnown(image);
  }
  DumpStep("       --- Nombre de Points solutions apres TopoTrim = ", placed);
}

void VyrHybProjectVxOnWire::AddKnown(VyrVertex* image) {
  known_->Insert(image, image->GetMathPoint());
}

// Being near is not enough: the neighbours are tried in turn, and the first with which the merge
// succeeds is returned. Null means that the image stays a vertex of its own and the caller has to
// store it.
VyrVertex* VyrHybProjectVxOnWire::MergeWithKnown(VyrVertex* image) {
  VyrListPtrVyrVertex near;
  known_->RetrieveNeighbours(image->GetMathPoint(), near);
  for (VyrVertex* const known : near) {
    if (TryToMergeVertices(image, known)) return known;
  }
  return nullptr;
}

// Gives the two ends of each resulting wire an entry of their own in the report, numbered 1 for
// the start and 2 for the end, which tells them apart although they may share their parents.
void VyrHybProjectVxOnWire::ReportWireEnds() {
  for (const VyrDomain* const wire : VyrDomainsOf(GetTargetBody())) {
    if (wire->GetDimension() != 1) continue;
    const VyrListPtrVyrEdge edges = VyrCellsOf<VyrEdge>(wire);
    VyrVertex* const ends[] = {static_cast<const VyrWire*>(wire)->GetVertex(0),
                               static_cast<const VyrWire*>(wire)->GetVertex(wire->GetNbCells())};
    for (const int end : {0, 1}) {
      VyrListPtrVyrGeometry origins;
      // The parents of an end are those of the edge next to it: the first edge for the start, the
      // last for the end. In a wire of one edge both ends take the same parents.
      GetReport()->FindFirsts(edges[end == 0 ? 1 : edges.Size()], origins, 1);
      GetReport()->ReportCreation(origins, ends[end], new VyrKroJournalInfo(end + 1));
    }
  }
}
