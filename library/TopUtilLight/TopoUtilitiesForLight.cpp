/*
 * Finds neighbours among vertices, edges and faces, and measures how far apart the geometry lies
 * at a vertex. For the gap, ComputeGapOnVertex gathers positions from the edges and faces around
 * the vertex, falls back on the vertex's own points on curves, and takes the largest distance.
 * GetPseudoLoop flattens the borders of a face into parallel lists that GetNextInPseudoLoop then
 * steps through. Some functions report bad input through VyrKronull and return, while others throw
 * BadTopology, so callers must know which kind they use. Several results depend on the software
 * level of the configuration.
 */
#include "TopoUtilitiesForLight.h"

#include "EvalAndDebug.h"
#include "TopoErrors.h"
#include "TopologicalBasic.h"
#include "VyrBody.h"
#include "VyrBorderIterator.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrHashTable.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKronull.h"
#include "VyrMacroPoint.h"
#include "VyrMathPoint.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrTopData.h"
#include "VyrTopSharpness.h"
#include "VyrTopTools.h"
#include "VyrVertex.h"
#include "VyrVertexIterator.h"

namespace {

bool HasVertex(const VyrEdge* edge, const VyrVertex* vertex) {
  return edge->GetStartVertex() == vertex || edge->GetEndVertex() == vertex;
}

// The largest distance between two of the points, and their mean.
double MeasureSpread(const VyrRawColl<VyrMathPoint>& points, VyrRawColldouble* centre) {
  // Squares are compared and one root is taken at the end. Points (0,0,0) and (3,4,0) give 25, so
  // a spread of 5, with the mean at (1.5,2,0). A single point gives 0.
  double square = 0.0;
  for (int i = 1; i <= points.Size(); ++i) {
    for (int j = i + 1; j <= points.Size(); ++j) square = std::max(square, points[i].SquareDistanceTo(points[j]));
  }
  if (centre) {
    VyrMathPoint sum;
    for (const VyrMathPoint& point : points) sum = sum + point;
    // The points must not be empty when a centre is wanted, as the count is the divisor;
    // ComputeGapOnVertex sees to that.
    const double count = points.Size();
    centre->Append(VyrRawColldouble{sum.GetX() / count, sum.GetY() / count, sum.GetZ() / count});
  }
  return std::sqrt(square);
}

// At most two faces of the shell meet at the edge; null entries for missing ones.
struct FacesAtEdge {
  // The array is nulled before this body runs, so an unfilled slot reads as no face. The count is
  // kept as well, so that a caller can refuse an edge with more than two faces.
  FacesAtEdge(VyrEdge* edge, VyrShell* shell, VyrBody* body) {
    count = VyrTopTools::GetBnddFacesOnShell(edge, shell, body, faces, 2);
  }
  VyrFace* faces[2] = {nullptr, nullptr};
  int count;
};

// Evaluates the vertex on each pair of an edge and a face that follow each other around it.
void WalkPairs(VyrSoftwareConfiguration* configuration, VyrVertex* vertex, VyrShell* shell, VyrVertexIterator& around,
               VyrRawColl<VyrMathPoint>& points) {
  VyrCell* first = nullptr;
  VyrEdge* edge = nullptr;
  VyrFace* face = nullptr;
  int lastDimension = -1;
  const auto visit = [&](VyrCell* cell) {
    const int dimension = cell->GetDimension();
    if (dimension == 1) edge = static_cast<VyrEdge*>(cell);
    if (dimension == 2) face = static_cast<VyrFace*>(cell);
    VyrMathPoint point;
    // A point is taken only where the walk changes between edge and face. For e1, f1, e2, f2 the
    // pairs are e1-f1, e2-f1, e2-f2 and, when e1 is visited again, e1-f2. If an open walk starts
    // and ends with an edge, the last visit repeats the dimension and adds nothing. A pair that
    // cannot be evaluated is left out.
    if (dimension != lastDimension && edge && face &&
        EvalOnCell(configuration, vertex, edge, face, kEvalPoint, &point, nullptr, 1)) {
      points.Append(point);
    }
    lastDimension = dimension;
  };
  VyrDomain* domain = nullptr;
  while (VyrCell* cell = around.Next(&domain)) {
    // Cells of other shells at the same vertex are passed over, so they do not enter the measure.
    if (domain != shell) continue;
    if (!first) first = cell;
    visit(cell);
  }
  if (first) visit(first);  // the pair that closes the turn
}

// The way used below level Fillet_R20SP1: it takes each edge at the vertex with its faces in the
// shell, in no order around the vertex. Unlike WalkPairs, it throws when an evaluation fails.
void EvalOnEdgesAndFaces(VyrSoftwareConfiguration* configuration, VyrVertex* vertex, VyrShell* shell, VyrBody* body,
                         VyrRawColl<VyrMathPoint>& points) {
  VyrListPtrVyrCell cells;
  TopologicalBasic::GetBnddCells(vertex, body, cells);
  for (VyrCell* cell : cells) {
    if (!cell || cell->GetDimension() != 1) continue;
    const FacesAtEdge at(static_cast<VyrEdge*>(cell), shell, body);
    if (at.count > 2) throw BadTopology();
    for (VyrFace* face : at.faces) {
      if (!face) continue;
      VyrMathPoint point;
      if (!EvalOnCell(configuration, vertex, cell, face, kEvalPoint, &point, nullptr, 1)) throw BadTopology();
      points.Append(point);
    }
  }
}

// The vertex's own points on the edges that end there in the body.
void GetEndPoints(VyrSoftwareConfiguration* configuration, VyrVertex* vertex, VyrBody* body,
                  VyrListPtrVyrPointOnEdgeCurve& points) {
  if (vertex->IsIn(body)) {
    VyrListPtrVyrEdge edges;
    GetBorderEdgesOnVertex(configuration, vertex, body, edges, 0);
    for (const VyrEdge* edge : edges) {
      const bool isClosed = edge->GetStartVertex() == vertex && edge->GetEndVertex() == vertex;
      // A closed edge has the vertex at both ends, so from this level on one end is named
      // explicitly.
      const short side = isClosed && VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_UnTwist_R28SP1) ? 1 : 2;
      if (VyrPointOnEdgeCurve* point = vertex->GetPointOnEdge(edge, side)) points.Append(point);
    }
  }
  // Reached when the vertex lies outside the body or none of its edges gave a point.
  if (!points.Size() && VyrIsAtLevel(configuration, VyrKroVersionLevel_Rib_InitVertexGapEval_Enhancement1)) {
    GetPOECsInMacroPointOfVertex(vertex, points);
  }
}

}  // namespace

// The caller owns the iterator. A configuration is required here; GetBorderEdgesOnVertex, which
// can do without one, asks the vertex directly.
VyrVertexIterator* CreateRadialIterator(VyrVertex* vertex, VyrBody* body, VyrTopData* topData) {
  VyrVertexIterator* iterator = vertex && body && topData && topData->GetSoftwareConfiguration()
                                    ? vertex->CreateRadialIterator(body, topData)
                                    : nullptr;
  if (!iterator) VyrKronull();
  return iterator;
}

// Appends to the list without clearing it. A vertex whose point is not a macro point is reported
// and adds nothing, and parts of a macro point that are not on an edge curve are skipped.
void GetPOECsInMacroPointOfVertex(VyrVertex* vertex, VyrListPtrVyrPointOnEdgeCurve& points) {
  const VyrPoint* place = vertex ? vertex->GetPoint() : nullptr;
  if (!place || !place->IsATypeOf(VyrMacroPoint::kTypeId)) {
    VyrKronull();
    return;
  }
  for (int i = 1; i <= place->GetNbPoints(); ++i) {
    VyrPoint* point = place->GetPoint(i);
    if (point && point->IsATypeOf(VyrPointOnEdgeCurve::kTypeId)) {
      points.Append(static_cast<VyrPointOnEdgeCurve*>(point));
    }
  }
}

void ComputeMathPointsOnVertexAndShell(VyrSoftwareConfiguration* configuration, VyrVertex* vertex, VyrShell* shell,
                                       VyrBody* body, VyrRawColl<VyrMathPoint>& points) {
  if (VyrIsMissing({configuration, vertex, shell, body})) return;
  if (!VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_R20SP1)) {
    EvalOnEdgesAndFaces(configuration, vertex, shell, body, points);
    return;
  }
  // Declared before the iterator, so it is destroyed after it.
  VyrTopData data(configuration);
  const std::unique_ptr<VyrVertexIterator> around(CreateRadialIterator(vertex, body, &data));
  if (!around) return;
  try {
    WalkPairs(configuration, vertex, shell, *around, points);
  } catch (const VyrError&) {
    // A walk that breaks off leaves no partial set of points that could pass for a full measure.
    // This also drops what the list held on entry.
    points.RemoveAll();
    throw;
  }
}

// The gap is 0 both when the points coincide and when no point was found; in the second case
// nothing is added to the centre.
void ComputeGapOnVertex(VyrSoftwareConfiguration* configuration, VyrVertex* vertex, VyrBody* body, double& gap,
                        VyrShell* shell, VyrRawColldouble* centre) {
  gap = 0.0;
  if (VyrIsMissing({vertex})) return;
  const bool knowsForeignShells =
      VyrIsAtLevel(configuration, VyrKroVersionLevel_Rib_InitVertexGapEval_Enhancement1) ||
      VyrIsAtLevel(configuration, VyrKroVersionLevel_Relim_Compl_DiffDomains_DuplicConfSupp);
  // A vertex outside the body has no surroundings there to walk around. Dropping the shell skips
  // that step and leads to the points on curves.
  if (knowsForeignShells && body && !vertex->IsIn(body)) shell = nullptr;

  VyrRawColl<VyrMathPoint> places;
  if (body && shell) ComputeMathPointsOnVertexAndShell(configuration, vertex, shell, body, places);
  // Also reached when the walk ran but evaluated nothing. Without a body only the macro point is
  // left to ask.
  if (!places.Size()) {
    VyrListPtrVyrPointOnEdgeCurve points;
    if (body) {
      GetEndPoints(configuration, vertex, body, points);
    } else {
      GetPOECsInMacroPointOfVertex(vertex, points);
    }
    for (const VyrPointOnEdgeCurve* point : points) places.Append(point->GetMathPoint());
  }
  if (places.Size()) gap = MeasureSpread(places, centre);
}

// Without sharpOnly the list is replaced by all edges around the vertex; with it, sharp edges are
// appended to what the list already holds.
void GetBorderEdgesOnVertex(VyrSoftwareConfiguration* configuration, VyrVertex* vertex, VyrBody* body,
                            VyrListPtrVyrEdge& edges, unsigned char sharpOnly) {
  VyrTopData data(configuration);
  // A run without configuration works too.
  const std::unique_ptr<VyrVertexIterator> around(vertex && body ? vertex->CreateRadialIterator(body, &data) : nullptr);
  if (VyrIsMissing({around.get()})) return;
  VyrListPtrVyrEdge found;
  while (VyrCell* cell = around->Next()) {
    if (cell->GetDimension() == 1) found.Append(static_cast<VyrEdge*>(cell));
  }
  if (!sharpOnly) {
    edges = found;
    return;
  }
  for (VyrEdge* edge : found) {
    VyrListPtrVyrCell beside;
    edge->GetBoundedCells(body, beside);
    // Sharpness is measured between two cells, so an edge that bounds one cell, or more than two,
    // is not listed.
    if (beside.Size() != 2) continue;
    VyrTopSharpness sharpness;
    TopologicalBasic::GetGlobalSharpness(configuration, edge, beside[1], beside[2], sharpness, nullptr, nullptr);
    if (sharpness.sharpness == 1) edges.Append(edge);
  }
}

// For a closed edge the answer is the same vertex again. A vertex that is not an end of the edge
// throws.
VyrVertex* GetOtherVertex(VyrEdge* edge, VyrVertex* vertex) {
  if (!edge || !vertex || !HasVertex(edge, vertex)) throw BadTopology();
  return edge->GetStartVertex() == vertex ? edge->GetEndVertex() : edge->GetStartVertex();
}

// The side says which ends of edge1 may match: -1 the start, 1 the end, 0 both. With edge1 from A
// to B, edge2 from B to A and side 0, A is returned and B goes to otherShared. If only B is
// shared, B is returned and otherShared stays null.
VyrVertex* GetSharedVertex(VyrEdge* edge1, VyrEdge* edge2, int side, VyrVertex** otherShared) {
  if (!edge1 || !edge2) throw BadTopology();
  if (otherShared) *otherShared = nullptr;
  VyrVertex* const start = edge1->GetStartVertex();
  VyrVertex* const end = edge1->GetEndVertex();
  VyrVertex* const first = (side == -1 || side == 0) && HasVertex(edge2, start) ? start : nullptr;
  VyrVertex* const last = (side == 0 || side == 1) && HasVertex(edge2, end) ? end : nullptr;
  if (!first) return last;
  if (otherShared) *otherShared = last;
  return first;
}

VyrEdge* GetAdjEdge(VyrEdge* edge, VyrVertex* vertex, VyrFace* face, unsigned char throwIfAbsent) {
  if (!edge || !vertex || !face) throw BadTopology();
  if (!HasVertex(edge, vertex)) {
    if (throwIfAbsent) throw BadTopology();
    return nullptr;
  }
  // Both directions along the border are tried, since the vertex may be at either end of the edge.
  // The first neighbour that has the vertex wins, and if neither has it the answer is null.
  for (const int step : {1, -1}) {
    VyrEdge* neighbour = face->GetNeighbourEdge(edge, 2, step);
    if (neighbour && HasVertex(neighbour, vertex)) return neighbour;
  }
  return nullptr;
}

VyrFace* GetAdjFace(VyrEdge* edge, VyrFace* face, VyrBody* body, VyrShell* shell) {
  if (VyrIsMissing({edge, face, body})) return nullptr;
  const FacesAtEdge at(edge, shell ? shell : VyrTopTools::GetShell(body, face, nullptr), body);
  // Null for an edge with no second face. The face is expected to be at the edge, because for any
  // other face the first one found is returned.
  return at.faces[0] == face ? at.faces[1] : at.faces[0];
}

void GetAdjFaces(VyrBody* body, VyrListPtrVyrFace& faces, VyrListPtrVyrEdge& edges, VyrListPtrVyrFace& adjacentFaces,
                 VyrListPtrVyrEdge& freeEdges) {
  adjacentFaces.RemoveAll();
  freeEdges.RemoveAll();
  // Alters the caller's list, so that the first entry can be used to find the shell. The other
  // faces are expected in that same shell, as edges are looked up only there.
  faces.RemoveNulls();
  VyrShell* shell = body && faces.Size() ? VyrTopTools::GetShell(body, faces[1], nullptr) : nullptr;
  if (VyrIsMissing({shell})) return;
  VyrHashTable<VyrFace> own, adjacent;
  own.Insert(faces);
  for (VyrEdge* edge : edges) {
    if (!edge) {
      VyrKronull();
      continue;
    }
    const FacesAtEdge at(edge, shell, body);
    // Fewer than two faces in the shell make the edge a free one.
    if (!at.faces[1]) {
      freeEdges.AppendIfAbsent(edge);
      continue;
    }
    const bool hasFirst = own.Contains(at.faces[0]), hasSecond = own.Contains(at.faces[1]);
    if (hasFirst && hasSecond) VyrKronull();
    VyrFace* const other = hasFirst ? at.faces[1] : at.faces[0];
    // Insert tells whether the face is new, so a face met across several edges is listed once, in
    // the order of the edges. An edge that touches none of the given faces adds nothing.
    if ((hasFirst || hasSecond) && adjacent.Insert(other)) adjacentFaces.Append(other);
  }
}

// The edge list is cleared, but numbers and orientations are appended to, so they must come in
// empty for their positions to match the edges. A face with an outer border of 4 edges and a hole
// of 1 gives the numbers 1, 1, 1, 1, 2 and a count of 2.
void GetPseudoLoop(VyrFace* face, VyrListPtrVyrEdge& edges, VyrRawCollint* loopNumbers, int* loopCount,
                   VyrRawCollint* orientations) {
  if (!face) throw BadTopology();
  edges.RemoveAll();
  if (loopCount) *loopCount = 0;
  const std::unique_ptr<VyrBorderIterator> border(face->CreateBorderIterator());
  if (VyrIsMissing({border.get()})) return;
  int loop = 0;
  short orientation = 1;
  bool isNewLoop = false;
  while (VyrCell* cell = border->Next(&orientation, nullptr, &isNewLoop)) {
    // Other cells are passed over before the loop is counted, so the number goes up only at an
    // edge.
    if (cell->GetDimension() != 1) continue;
    if (isNewLoop) ++loop;
    edges.Append(static_cast<VyrEdge*>(cell));
    if (orientations) orientations->Append(orientation);
    if (loopNumbers) loopNumbers->Append(loop);
  }
  if (loopCount) *loopCount = loop;
}

// Expects the lists as GetPseudoLoop fills them, with the edges of a loop side by side and the
// numbers rising from 1.
VyrEdge* GetNextInPseudoLoop(VyrEdge* edge, VyrListPtrVyrEdge* edges, VyrRawCollint* loopNumbers, int loopCount,
                             short direction) {
  const int position = edge && edges && loopNumbers ? edges->Locate(edge) : 0;
  if (!position) throw BadTopology();
  const int loop = (*loopNumbers)[position], count = edges->Size();
  if (loop < 1 || loop > loopCount) throw BadTopology();
  int first = 1, last = count;
  if (loopCount > 1) {
    first = loopNumbers->Locate(loop);
    const int next = loopNumbers->Locate(loop + 1);
    // The loop ends just before the next one starts. With numbers 1, 1, 1, 1, 2, 2, 2, loop 1
    // spans positions 1 to 4; loop 2 starts at 5 and, with no loop 3, keeps the end of the list,
    // 7.
    if (next) last = next - 1;
  }
  if (first < 1 || last > count || last < first) throw BadTopology();
  // Steps wrap within the loop: in a loop from 5 to 7, forward from 7 gives 5 and backward from 5
  // gives 7. Any direction other than 1 goes backward.
  if (direction == 1) return (*edges)[position == last ? first : position + 1];
  return (*edges)[position == first ? last : position - 1];
}
