/*
 * Intersects shells, edges and coplanar faces, and judges how a piece of an edge lies beside the
 * edges it meets. Contacts come from VyrContactFinder or the boolean operator as strings of edges
 * and single vertices; they are then filtered, and what the caller does not want is destroyed.
 * Inter goes further and builds faces from the contact edges, keeping those that lie in both
 * bodies. Projected wires are handled by one VyrWireSolutions object, which is made on first use
 * and tied to the working body.
 */
#include "VyrBody.h"
#include "VyrContactFinder.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFaceArrangement.h"
#include "VyrFaceLocator.h"
#include "VyrGeoFactory.h"
#include "VyrHeapArray.h"
#include "VyrIsMissing.h"
#include "VyrIsOnFreeBorder.h"
#include "VyrLoop.h"
#include "VyrLyingLinks.h"
#include "VyrPCurve.h"
#include "VyrShell.h"
#include "VyrSide.h"
#include "VyrSurface.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"
#include "VyrWayMeeting.h"
#include "VyrWire.h"
#include "VyrWireSolutions.h"

// Intersections of single shells, edges and coplanar faces.

int VyrTopologicalOperator::ShellDisconnectable(VyrShell* shell, VyrWire* wire, unsigned char& startOnBorder,
                                                unsigned char& endOnBorder) {
  // The flags are cleared before the input is checked, so they are valid even when 0 is returned
  // for a missing shell or wire.
  startOnBorder = endOnBorder = 0;
  if (VyrIsMissing({shell, wire})) return 0;
  VyrVertex *first = nullptr, *last = nullptr;
  wire->GetExtremities(first, last);
  startOnBorder = first && VyrIsOnFreeBorder(first, shell);
  endOnBorder = last && VyrIsOnFreeBorder(last, shell);
  // The boolean operator compares bodies, so shell and wire are each wrapped in a temporary one.
  VyrBody* const bodies[2] = {GetFactory()->CreateBody(), GetFactory()->CreateBody()};
  bodies[0]->AddDomain(shell);
  bodies[1]->AddDomain(wire);
  const int answer = VyrTopBooleanOperator(GetFactory(), GetTopData()).BodyDisconnectable(bodies[0], bodies[1]);
  for (const int i : {0, 1}) {
    // The domain is taken out before its wrapper is removed, because shell and wire belong to the
    // caller and must outlive it.
    bodies[i]->RemoveDomain(bodies[i]->GetDomain(1));
    GetFactory()->Remove(bodies[i]);
  }
  return answer;
}

VyrBody* VyrTopologicalOperator::IntersectShells(VyrShell* first, VyrShell* second, VyrBody*, VyrBody*, int, int,
                                                 int& strings, VyrEdge**& edges, int*& counts, int*& closed,
                                                 VyrVertex**& starts, VyrVertex**& ends, VyrListPtrVyrFace* onlyFirst,
                                                 VyrListPtrVyrFace* onlySecond, VyrBody* result) {
  // All outputs are emptied first, so a return without a result leaves no stale pointers behind.
  strings = 0;
  edges = nullptr;
  counts = closed = nullptr;
  starts = ends = nullptr;
  if (VyrIsMissing({first, second})) return nullptr;
  VyrBody* const into = result ? result : GetFactory()->CreateBody();
  VyrContactFinder finder(into, GetSoftwareConfiguration());
  finder.SetOperand(0, VyrListPtrVyrDomain{first}, onlyFirst);
  finder.SetOperand(1, VyrListPtrVyrDomain{second}, onlySecond);
  finder.Run();
  // Only strings of edges are handed out, so places where the shells meet in a single point are
  // dropped.
  for (VyrVertex* const vertex : finder.GetIsolatedVertices()) DestroyVertex(vertex);
  VyrListPtrVyrEdge allEdges;
  VyrRawCollint sizes, marks;
  VyrListPtrVyrVertex firsts, lasts;
  // The edges of all strings go into one flat array, and the counts tell where each string begins.
  // Strings of 3 and 2 edges give five edges and counts 3, 2; the second string starts at index 3.
  for (const VyrContactFinder::String& string : finder.GetStrings()) {
    allEdges.Append(string.edges);
    sizes.Append(string.edges.Size());
    marks.Append(string.isClosed ? 1 : 0);
    firsts.Append(string.start);
    lasts.Append(string.end);
  }
  if (!sizes.Size()) {
    // Only a body made here is removed again; one that the caller supplied stays.
    if (!result) GetFactory()->Remove(into);
    return nullptr;
  }
  strings = sizes.Size();
  edges = VyrMakeHeapArray(allEdges);
  counts = VyrMakeHeapArray(sizes);
  closed = VyrMakeHeapArray(marks);
  starts = VyrMakeHeapArray(firsts);
  ends = VyrMakeHeapArray(lasts);
  return into;
}

namespace {
// Without going over to the other side of each other.
bool OnlyTouch(const VyrFace& face, const VyrEdge& first, const VyrEdge& second, const VyrVertex& vertex) {
  const VyrMathPoint place = vertex.GetMathPoint();
  const VyrEdge* const edges[] = {&first, &second};
  VyrCrvParam at[2];
  for (const int i : {0, 1}) {
    // The vertex is asked for its parameter first, and the curve is searched only if that fails.
    // If neither knows the place, the edges do not count as touching, so the vertex is kept.
    if (!vertex.GetParamOnEdge(edges[i], at[i]) && !edges[i]->GetCurve()->GetParam(place, at[i])) return false;
  }
  const auto getWay = [&](int i, int side) { return VyrWay::Along(&face, *edges[i], at[i], side, place); };
  // Each edge gives two ways out of the vertex, one towards its start and one towards its end.
  // Their order round the vertex tells touching from crossing.
  const VyrWay own[] = {getWay(0, -1), getWay(0, 1)}, other[] = {getWay(1, -1), getWay(1, 1)};
  return VyrFindMeeting(place, own, other, face.GetFactory()->GetResolution()).kind == VyrMeeting::kTouching;
}
}  // namespace

void VyrTopologicalOperator::IntersectCuttingEdges(VyrFace* face, VyrEdge* cutting, VyrEdge* edge, int& count,
                                                   VyrVertex*** vertices, int skipTangent, int, int* edgeCount,
                                                   VyrEdge*** edges) {
  // Cleared before the input check, so that a caller reading the outputs after missing input finds
  // zeros and nulls.
  count = 0;
  if (vertices) *vertices = nullptr;
  if (edgeCount) *edgeCount = 0;
  if (edges) *edges = nullptr;
  if (VyrIsMissing({face, cutting, edge})) return;
  VyrContactFinder finder(GetBodyOf(face), GetSoftwareConfiguration());
  finder.SetOperand(0, cutting);
  finder.SetOperand(1, edge);
  finder.SetCommonFaces({face}, false);
  // Vertices that the two edges already share are left out only when the caller also asks for the
  // common stretches.
  finder.SetIgnoreSharedVertices(edges != nullptr);
  finder.Run();
  VyrListPtrVyrVertex found;
  for (VyrVertex* const vertex : finder.GetIsolatedVertices()) {
    if (skipTangent && OnlyTouch(*face, *cutting, *edge, *vertex)) {
      DestroyVertex(vertex);
    } else {
      found.Append(vertex);
    }
  }
  VyrListPtrVyrEdge stretches;
  for (const VyrContactFinder::String& string : finder.GetStrings()) {
    stretches.Append(string.edges);
    for (VyrEdge* const stretch : string.edges) {
      // The ends of a common stretch count as intersection vertices too. Neighbouring stretches
      // meet in one vertex, which must appear only once.
      found.AppendIfAbsent(stretch->GetStartVertex());
      found.AppendIfAbsent(stretch->GetEndVertex());
    }
  }
  count = found.Size();
  if (vertices) *vertices = VyrMakeHeapArray(found);
  // The number of stretches is reported even if the stretches themselves are not asked for.
  if (edgeCount) *edgeCount = stretches.Size();
  if (edges) {
    *edges = VyrMakeHeapArray(stretches);
  } else {
    // Nobody receives the stretches here, so they are destroyed, but only after their end vertices
    // have been collected.
    for (VyrEdge* const stretch : stretches) DestroyEdge(stretch, 0, nullptr, true);
  }
}

namespace {
// The edges on which the end of a piece lies, by its own links or by those of a vertex that was put on it; those that
// end there, too, come into `touching`.
void FindTracksAt(VyrVertex* end, const VyrEdge* piece, VyrListPtrVyrEdge& crossed, VyrListPtrVyrEdge& touching) {
  VyrListPtrVyrCell places{end};
  // Vertices that were put on this end may carry the links instead of the end itself, so they are
  // searched as well.
  if (end->HasLyingLinks()) end->GetLyingLinks().GetGuests(places);
  for (VyrCell* const place : places) {
    if (place->GetDimension() != 0 || !place->HasLyingLinks()) continue;
    // Links count from 1, and a null link marks the end of the list.
    for (int i = 1; const VyrLyingLink* const link = place->GetLyingLinks().GetLink(i); ++i) {
      // A link to an edge means that the end lies on that edge. A link to another vertex leads to
      // the edges that meet there. The piece itself is left out of both lists.
      if (link->support->GetDimension() == 1 && link->support != piece) {
        crossed.AppendIfAbsent(static_cast<VyrEdge*>(link->support));
      } else if (link->support->GetDimension() == 0 && link->support != end) {
        VyrListPtrVyrCell edges;
        link->support->GetBoundedCells(nullptr, edges);
        for (VyrCell* const edge : edges) {
          if (edge != piece) touching.AppendIfAbsent(static_cast<VyrEdge*>(edge));
        }
      }
    }
  }
}

bool IsOnEdge(const VyrEdge* edge, const VyrMathPoint& point) {
  VyrCrvParam at;
  // Lying on the curve is not enough, as the curve may run on beyond the ends of the edge.
  return edge->GetCurve()->GetParam(point, at) && edge->GetLimits().IsContaining(at);
}
}  // namespace

// Judged where the piece leaves a vertex that lies on another edge, with the surface's own normal up.
short VyrTopologicalOperator::FindSideOfTrack(VyrFace* face, VyrEdge* piece) const {
  VyrVertex* ends[2];
  piece->GetVertices(ends[0], ends[1]);
  VyrCrvParam middle;
  middle.SetParam(0.5, piece->GetLimits());
  // The middle of the piece is the test point for a piece that runs along a track: its ends may
  // lie on the track even if the rest does not.
  const VyrMathPoint inside = piece->GetCurve()->EvalPoint(middle);
  for (const int end : {0, 1}) {
    if (!ends[end]) continue;
    VyrListPtrVyrEdge crossed, touching;
    FindTracksAt(ends[end], piece, crossed, touching);
    const auto holdsPiece = [&](const VyrEdge* track) { return IsOnEdge(track, inside); };
    // A piece whose middle lies on a track is on neither side of it, which is answered with 0
    // before any direction is compared.
    if (std::any_of(crossed.begin(), crossed.end(), holdsPiece)) return 0;
    if (std::any_of(touching.begin(), touching.end(), holdsPiece)) return 0;
    const VyrMathPoint place = ends[end]->GetMathPoint();
    for (const VyrEdge* const track : crossed) {
      VyrCrvParam at, onTrack;
      VyrMathVector leaves, along, normal;
      VyrSurParam uv;
      // The parameter is asked for on the side that belongs to this end, which matters if the
      // piece is closed and both ends are one vertex. Where a direction cannot be had, the next
      // track is tried.
      if (!ends[end]->GetParamOnEdge(piece, at, end == 0 ? 1 : -1) || !piece->GetTangent(at, leaves)) continue;
      if (!track->GetCurve()->GetParam(place, onTrack) || !track->GetTangent(onTrack, along)) continue;
      if (face->GetSurface()->GetParam(place, uv) == 0 || !face->GetSurface()->EvalNormal(uv, normal)) continue;
      // Normal times track direction points to the left of the track. At the far end the tangent
      // runs into the vertex, so the sign is turned to look back into the piece. With the normal
      // along z and the track along x, a piece leaving along y gives 1, hence side -1.
      const double left = (normal ^ along) * leaves * (end == 0 ? 1 : -1);
      // A piece that leaves almost along the track says nothing about its side, so another track
      // or the other end has to decide.
      if (std::abs(left) > 1e-4) return left > 0 ? -1 : 1;
    }
  }
  return VyrSideUnknown;
}

// The rims of the common region bound it: of what they part on the surface, the pieces inside both faces count.
VyrBody* VyrTopologicalOperator::Inter(VyrBody* a, VyrBody* b) {
  if (VyrIsMissing({a, b})) return nullptr;
  VyrTopBooleanOperator finder(GetFactory(), GetTopData());
  VyrBody* const contacts = finder.IntersectShells(a, b, nullptr, nullptr, 0, nullptr);
  VyrBody* const result = GetFactory()->CreateBody();
  // Without contacts the answer is an empty body; null is kept for missing input.
  if (!contacts) return result;
  VyrListPtrVyrCell first, second, edges, used;
  a->GetAllCells(first, 2);
  b->GetAllCells(second, 2);
  contacts->GetAllCells(edges, 1);
  for (VyrCell* const cellA : first) {
    auto* const faceA = static_cast<VyrFace*>(cellA);
    short orientation = 1;
    VyrSurface* const surface = faceA->GetSurface(&orientation);
    VyrFaceArrangement arrangement(surface, orientation);
    for (VyrCell* const edge : edges) {
      auto* const rim = static_cast<VyrEdge*>(edge);
      // Only contact edges with a pcurve on this very surface can part it; the others do not
      // concern this face.
      VyrPCurve* const pcurve = rim->GetCurve()->GetPCurve(surface);
      if (pcurve) arrangement.AddSegment({rim, pcurve});
    }
    for (const VyrFaceArrangement::Region& region : arrangement.Run()) {
      // The face is built before it is judged, because the test needs a point in its interior.
      VyrFace* const piece = VyrMakeFace(result, surface, orientation, region);
      VyrSurParam inner;
      // One inner point speaks for the whole region, since the contact edges already part the
      // surface. It must lie strictly inside the face of the first body and, within the surface's
      // resolution, strictly inside some face of the second. A region that yields no inner point
      // is dropped.
      const bool isInside = piece->GetInnerParam(inner) && VyrLocateInFace(faceA, inner).position == -1 &&
                            std::any_of(second.begin(), second.end(), [&](VyrCell* cellB) {
                              auto* const faceB = static_cast<VyrFace*>(cellB);
                              VyrSurParam at;
                              // The point is carried over through space, as the two surfaces may
                              // have different parameters; the distance check rejects faces that
                              // lie elsewhere.
                              return faceB->GetSurface()->GetParam(surface->EvalPoint(inner), at) &&
                                     faceB->GetSurface()->EvalPoint(at).DistanceTo(surface->EvalPoint(inner)) <
                                         surface->GetTolerance().GetResolution() &&
                                     VyrLocateInFace(faceB, at).position == -1;
                            });
      if (!isInside) {
        GetFactory()->Remove(piece);
        continue;
      }
      // Each accepted region gets a shell of its own, so neighbouring regions are not joined.
      VyrShell* const shell = result->CreateShell();
      shell->AddCell(piece);
      result->AddDomain(shell);
      // Remembers the borders of the accepted pieces, so that the last step does not add the same
      // contacts a second time.
      piece->GetAllCells(used);
    }
  }
  // Edges and vertices that bound no common area are contacts of their own.
  for (VyrDomain* const domain : VyrDomainsOf(contacts)) {
    // The first cell stands for its whole domain: if it bounds an accepted piece, the domain is
    // not added.
    if (!used.Locate(domain->GetCell(1))) result->AddDomain(domain);
  }
  GetFactory()->Remove(contacts);
  return result;
}

VyrWireSolutions& VyrTopologicalOperator::GetWireSolutions() {
  // The solutions are built on the working body, so one must be set before the first call.
  if (!body_) throw VyrTopOpIntError(15, "TopOpIntBadTopology");
  // Made once and reused, so later calls see the same solutions until SetWorkingBody switches to
  // another body.
  if (!wireSolutions_) wireSolutions_ = std::make_unique<VyrWireSolutions>(body_.get());
  return *wireSolutions_;
}

void VyrTopologicalOperator::CreateWiresFromWiresProjection(VyrBody*, VyrShell*, VyrBody*,
                                                            VyrListPtrVyrVertex* vertices, bool, bool suppressFlatten,
                                                            bool smart, int, VyrBody* into) {
  if (VyrIsMissing({into})) return;
  // Without a list of vertices an empty one is passed on, so FillBody gets a valid list in either
  // case.
  GetWireSolutions().FillBody(into, vertices ? *vertices : VyrListPtrVyrVertex(), smart, suppressFlatten);
}
