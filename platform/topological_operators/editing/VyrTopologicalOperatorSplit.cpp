/*
 * Cuts edges, wires, faces and shells into pieces and records through SetCutting which vertices
 * and edges lie on other cells. An edge is split at a parameter, at a point, along the border of a
 * face or at the vertices already declared on it. The parameter form hands over to the point form,
 * which lets VyrSubstitution put the pieces in place, while the face form takes its pieces from
 * VyrFaceTrimmer. The disconnecting methods run the steps of a VyrDisconnector in a fixed order.
 * Arrays returned to the caller are heap copies whose length is in count; missing input gives null
 * and a count of zero.
 */
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrContactNodes.h"
#include "VyrCurve.h"
#include "VyrDisconnector.h"
#include "VyrDomainCuts.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrFaceTrimmer.h"
#include "VyrFlatBorder.h"
#include "VyrGeoFactory.h"
#include "VyrHeapArray.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrKronull.h"
#include "VyrLayDownCrvSur.h"
#include "VyrLyingLinks.h"
#include "VyrMacroPoint.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrPointOnSurface.h"
#include "VyrShell.h"
#include "VyrSubstitution.h"
#include "VyrSurface.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"
#include "VyrWire.h"
#include "VyrWithReason.h"

// Splitting of edges, wires, faces and shells.

namespace {

// The p-curve of an edge on a surface on which it lies; laid down when the edge has none yet.
VyrPCurve* RequirePCurve(VyrEdge* edge, VyrFace* face) {
  VyrSurface* const surface = face->GetSurface();
  VyrEdgeCurve* const curve = edge->GetCurve();
  if (!curve || !surface) throw VyrTopOpIntError(15, "TopOpIntBadTopology");
  if (VyrPCurve* const known = curve->GetPCurve(surface)) return known;
  const std::unique_ptr<VyrLayDownCrvSur> layDown(
      VyrCreateLayDownCrvSur(edge->GetFactory(), nullptr, curve, edge->GetLimits(), surface, surface->GetLimits()));
  // A lay-down that falls apart into several curves, or gives none, cannot stand for the whole
  // edge, so only a single result is taken.
  if (layDown->GetNumberOfCurves() != 1) throw VyrTopOpIntError(15, "TopOpIntBadTopology");
  // The iteration has to be begun and moved on to the first curve before GetPCurve has something
  // to return.
  layDown->BeginningCurve();
  layDown->NextCurve();
  VyrPCurve* const made = layDown->GetPCurve();
  edge->AddPCurve(made, 1);
  return made;
}

// The parameter must already refer to the edge's own curve, because that curve is passed both as
// the carrier and as the reference of the point. Callers holding a parameter of a p-curve convert
// it first.
VyrPointOnEdgeCurve* MakePoint(VyrEdge* edge, const VyrCrvParam& at) {
  VyrEdgeCurve* const curve = edge->GetCurve();
  return edge->GetFactory()->CreatePointOnEdgeCurve(curve, curve, at);
}

// Not at an end. A frozen body would keep the edge beside its pieces.
bool CanSplitAt(const VyrEdge& edge, const VyrCrvParam& place, const VyrBody* body) {
  const VyrEdgeCurve* const curve = edge.GetCurve();
  VyrCrvParam start, end;
  edge.GetEndParams(start, end);
  // The ends and the limits are tested before the frozen state, so asking for a cut at an end of a
  // frozen edge yields false and not an exception.
  if (curve->IsEqualForCrvParam(place, start) || curve->IsEqualForCrvParam(place, end) ||
      !edge.GetLimits().IsContaining(place)) {
    return false;
  }
  // Without a body from the operator, the edge's own body decides. Both the edge and that body
  // have to be frozen for the split to be refused.
  if (edge.IsFrozen() && (body ? body : edge.GetBody())->IsFrozen()) {
    throw VyrWithReason(VyrTopOpIntError(15, "TopOpIntFrozenObject"), "the body is frozen: split the edge in a copy");
  }
  return true;
}

}  // namespace

// ---- Edges

VyrEdge** VyrTopologicalOperator::SplitEdge(VyrEdge* edge, VyrFace* face, int& count, short** positions, int, int, int,
                                            VyrLoop* only, int, bool) {
  count = 0;
  if (positions) *positions = nullptr;
  if (VyrIsMissing({edge, face})) return nullptr;
  VyrPCurve* const pcurve = RequirePCurve(edge, face);
  const VyrEdgeOnSurface there(edge, pcurve);
  // An end that lies on nothing yet, close outside, may give way to the crossing before it.
  const auto isLoose = [&](VyrVertex* end, int ratio) {
    // The ratio picks the end on the edge: 0 evaluates the start and 1 the end. A vertex with any
    // support stays where it is, even if it is outside the border.
    VyrListPtrVyrCell supports;
    GetAllCellSupports(end, supports);
    return !supports.Size() && !VyrFaceBorder::Get(face)->GetFlatBorder().IsInside(there.EvalUV(ratio));
  };
  const std::vector<VyrFaceTrimmer::Piece> pieces =
      VyrFaceTrimmer(face, only)
          .LoosenEnds(isLoose(edge->GetStartVertex(), 0), isLoose(edge->GetEndVertex(), 1))
          .Trim(pcurve, there.start, there.end);

  VyrBody* const body = body_ ? body_.get() : edge->GetBody();
  const auto declareEnd = [&](VyrVertex* vertex, const VyrFacePlace& place) {
    // Position 0 means that the place is on the border, at a vertex or on an edge of it. Nothing
    // is declared elsewhere, nor when the vertex is the border's own, which would otherwise be
    // declared on itself.
    if (place.position != 0 || vertex == place.vertex) return;
    if (place.vertex) {
      SetCutting(nullptr, place.vertex, vertex);
    } else {
      SetCutting(nullptr, place.edge, 2, vertex, MakePoint(place.edge, place.onEdge));
    }
  };
  VyrListPtrVyrEdge made;
  VyrRawCollint sides;
  // A place of the edge with its vertex there; ends that have stayed keep theirs.
  struct Stop {
    VyrVertex* vertex;
    VyrPointOnEdgeCurve* point;
  };
  Stop ends[2] = {{edge->GetStartVertex(), nullptr}, {edge->GetEndVertex(), nullptr}};
  // Fetches the points of the existing ends, so that a piece reaching an old end is built with the
  // old vertex and point and not with a second pair at the same spot.
  edge->GetEndPoints(ends[0].point, ends[1].point);
  const double close = edge->GetTolerance().GetLengthTolerance();
  const auto stopAt = [&](double at) {
    // The nearer end by parameter is the only candidate, and the distance in space then decides.
    // With limits 0 and 10, a stop at 9 is compared with end 1; if it is within the length
    // tolerance, that end is reused, otherwise a new vertex is made.
    const int end = std::abs(at - there.start) < std::abs(at - there.end) ? 0 : 1;
    if (there.EvalPoint(end).DistanceTo(pcurve->EvalPoint({at, pcurve})) < close) return ends[end];
    // The stop is a parameter of the p-curve, whereas MakePoint needs one of the edge curve, hence
    // the conversion.
    VyrPointOnEdgeCurve* const point = MakePoint(edge, edge->GetCurve()->ConvertParam({at, pcurve}, edge->GetCurve()));
    return Stop{body->CreateVertex(body->GetFactory()->CreateMacroPoint({point})), point};
  };
  // The first start is declared here and each later stop once, as the end of its piece. The
  // trimmer must therefore deliver at least one piece.
  Stop from = stopAt(pieces.front().start.at);
  declareEnd(from.vertex, pieces.front().start.place);
  for (const VyrFaceTrimmer::Piece& piece : pieces) {
    const Stop to = stopAt(piece.end.at);
    // A piece that still runs between both old vertices is the edge itself. Reusing it keeps the
    // edge's identity and leaves nothing to report.
    const bool isWhole = from.vertex == ends[0].vertex && to.vertex == ends[1].vertex;
    VyrEdge* const made1 =
        isWhole ? edge : VyrMakeEdgeOnSameCurve(body, edge, from.vertex, from.point, to.vertex, to.point);
    declareEnd(to.vertex, piece.end.place);
    if (piece.position == -1) SetCutting(face, made1, pcurve);
    // A piece that follows a border edge is declared on that edge, together with the border
    // vertices at its two ends, which may be null.
    if (piece.along) {
      SetCutting(nullptr, nullptr, piece.along, 2, made1, piece.start.place.vertex, piece.end.place.vertex, nullptr,
                 nullptr);
    }
    made.Append(made1);
    sides.Append(piece.position);
    // Handing the stop on, instead of computing it again, is what makes adjacent pieces meet in
    // one vertex.
    from = to;
  }
  // Lists count from 1. If the first piece is not the edge, the edge has been replaced, even when
  // a single shortened piece is left. The journal is told before the edge is given up, as the
  // report still refers to it.
  if (made[1] != edge) {
    if (VyrKroJournalList* const journal = GetJournal()) journal->ReportModification({edge}, made);
    edge->GetFactory()->GiveUp(edge);
  }
  count = made.Size();
  if (positions) *positions = VyrMakeHeapArray<short>(sides);
  return VyrMakeHeapArray(made);
}

// The parameter may refer to another curve and is converted to the edge curve first. Where no cut
// is possible, at an end or outside the limits, the result is the untouched edge with a count of
// 1.
VyrEdge** VyrTopologicalOperator::SplitEdge(VyrEdge* edge, const VyrCrvParam& at, int& count) {
  count = 0;
  VyrEdgeCurve* const curve = edge ? edge->GetCurve() : nullptr;
  if (VyrIsMissing({curve})) return nullptr;
  const VyrCrvParam place = curve->ConvertParam(at, curve);
  if (CanSplitAt(*edge, place, body_.get())) return SplitEdge(edge, MakePoint(edge, place), count);
  count = 1;
  return VyrMakeHeapArray(VyrListPtrVyrEdge{edge});
}

VyrEdge** VyrTopologicalOperator::SplitEdge(VyrEdge* edge, VyrPointOnEdgeCurve* at, int& count) {
  count = 0;
  if (!edge || !at || !edge->GetCurve()) {
    VyrKronull();
    return nullptr;
  }
  VyrCrvParam place;
  // A point that has no parameter on the edge curve is an error in the input, unlike a point at an
  // end, which simply leaves the edge whole.
  if (!at->GetCrvParamOn(edge->GetCurve(), place)) throw VyrTopOpIntError(15, "TopOpIntBadTopology");
  VyrListPtrVyrEdge pieces{edge};
  if (CanSplitAt(*edge, place, body_.get())) {
    VyrBody* const body = body_ ? body_.get() : edge->GetBody();
    // Made only after the check, so that a refused cut leaves no stray vertex in the body.
    VyrVertex* const vertex = body->CreateVertex(body->GetFactory()->CreateMacroPoint({at}));
    pieces = VyrSubstitution(body, GetJournal()).SplitEdge(edge, {{vertex, at}}).edges;
  }
  count = pieces.Size();
  return VyrMakeHeapArray(pieces);
}

// Turns the vertices declared on the edge into real ends of its pieces. The face is needed only
// for the sides, which are computed when mode is not 0 and sides is given; otherwise sides stays
// null.
VyrEdge** VyrTopologicalOperator::SplitCuttingEdge(VyrFace* face, VyrEdge* edge, int& count, short** sides, int mode) {
  count = 0;
  if (sides) *sides = nullptr;
  if (VyrIsMissing({edge})) return nullptr;
  std::vector<std::pair<VyrCrvParam, VyrSubstitution::Stop>> places;
  VyrListPtrVyrCell declared;
  DumpCutting(nullptr, edge, declared);
  short orientation = 1;
  edge->GetCurve(&orientation);
  for (VyrCell* const cell : declared) {
    // Only vertices can cut an edge, and one that already bounds it needs no cut.
    if (cell->GetDimension() != 0 || cell->IsBounding(edge)) continue;
    auto* const vertex = static_cast<VyrVertex*>(cell);
    VyrPointOnEdgeCurve* const point = vertex->GetPointOnEdge(edge);
    VyrCrvParam at;
    if (!point || !vertex->GetParamOnEdge(edge, at)) throw VyrTopOpIntError(15, "TopOpIntBadTopology");
    // The vertex is about to become an end of two pieces, so its declaration on the inside of the
    // edge is withdrawn. Its point and parameter have been read before that.
    UnsetCutting(nullptr, edge, 2, vertex);
    places.push_back({at, {vertex, point}});
  }
  std::stable_sort(places.begin(), places.end(), [&](const auto& a, const auto& b) {
    // Stops have to follow the direction of the edge, not of its curve. Parameters 2, 5 and 8 are
    // used as 8, 5, 2 when the orientation is negative.
    return orientation > 0 ? a.first < b.first : b.first < a.first;
  });
  std::vector<VyrSubstitution::Stop> stops;
  for (const auto& [at, stop] : places) stops.push_back(stop);
  const VyrListPtrVyrEdge pieces = VyrSubstitution(GetBodyOf(edge), GetJournal()).SplitEdge(edge, stops).edges;
  if (mode != 0 && sides && face) {
    VyrRawCollint found;
    for (VyrEdge* const piece : pieces) found.Append(FindSideOfTrack(face, piece));
    *sides = VyrMakeHeapArray<short>(found);
  }
  count = pieces.Size();
  return VyrMakeHeapArray(pieces);
}

// Ties the point to the vertex, then declares the vertex on a face or an edge if it lies there.
// Status becomes 1 as soon as the input is complete and -1 only after a declaration, so each early
// return below leaves 1. The point stays joined to the vertex in either case.
void VyrTopologicalOperator::SplitVertex(VyrBody* body, VyrCell* support, VyrVertex* vertex, VyrPoint* point,
                                         short* status) {
  if (VyrIsMissing({body, support, vertex, point})) return;
  if (!vertex->GetPoint()) vertex->SetPoint(body->GetFactory()->CreateMacroPoint({point}));
  vertex->JoinPoint(point);
  const double resolution = support->GetTolerance().GetResolution();
  if (status) *status = 1;
  if (support->GetDimension() == 2) {
    auto* const face = static_cast<VyrFace*>(support);
    VyrSurface* const surface = face->GetSurface();
    VyrSurParam at;
    // A parameter the point already has on the surface is preferred; only without one is it
    // searched from the position in space.
    if (!point->GetSurParamOn(surface, at) && surface->GetParam(point->GetMathPoint(), at) == 0) return;
    const VyrFacePlace place = VyrLocateInFace(face, at);
    if (place.position == 1) return;
    // On the border the vertex is declared on the border vertex or edge that it meets. Only a
    // vertex in the interior gets a link to the face itself.
    if (place.vertex) {
      SetCutting(nullptr, place.vertex, vertex);
    } else if (place.edge) {
      SetCutting(nullptr, place.edge, 2, vertex, MakePoint(place.edge, place.onEdge));
    } else {
      VyrLyingLink link;
      link.cell = vertex;
      link.support = face;
      link.place = body->GetFactory()->CreatePointOnSurface(surface, at);
      link.active = true;
      vertex->GetLyingLinks().Add(link);
      vertex->JoinPoint(static_cast<VyrPoint*>(link.place));
    }
  } else if (support->GetDimension() == 1) {
    auto* const edge = static_cast<VyrEdge*>(support);
    VyrEdgeCurve* const curve = edge->GetCurve();
    VyrCrvParam at;
    if (!curve || (!point->GetCrvParamOn(curve, at) && !curve->GetParam(point->GetMathPoint(), at))) return;
    if (!edge->GetLimits().IsContaining(at, resolution)) return;
    // Close to an end, the two vertices are declared to coincide, rather than placing one inside
    // the edge right beside its end.
    if (VyrVertex* const met = VyrFindEndAt(*edge, curve->EvalPoint(at))) {
      SetCutting(nullptr, met, vertex);
    } else {
      auto* const onCurve = VyrAs<VyrPointOnEdgeCurve>(point);
      // A point already on this very curve is used as it is; any other gets a counterpart on the
      // curve.
      const bool isThere = onCurve && onCurve->GetEdgeCurve() == curve;
      SetCutting(nullptr, edge, 2, vertex, isThere ? onCurve : MakePoint(edge, at));
    }
  } else {
    return;
  }
  if (status) *status = -1;
}

// ---- Wires

void VyrTopologicalOperator::SplitSingleEdgeWire(VyrWire* wire) {
  if (VyrIsMissing({wire})) return;
  auto* const edge = static_cast<VyrEdge*>(wire->GetCell(1));
  if (!edge || wire->GetNbCells() != 1) return;
  VyrCrvParam middle;
  middle.SetParam(0.5, edge->GetLimits());
  int count = 0;
  // Only the array is released here; the pieces themselves belong to the body.
  std::free(SplitEdge(edge, middle, count));
}

void VyrTopologicalOperator::DisconnectWire(VyrWire* wire) {
  if (VyrIsMissing({wire})) return;
  VyrDisconnector(GetBodyOf(wire), wire, GetJournal()).CutAtVertices();
}

// ---- Faces and shells

VyrFace** VyrTopologicalOperator::DisconnectFace(VyrFace* face, int& count, VyrBody* body, VyrShell* shell, int,
                                                 VyrListPtrVyrEdge* newEdges) {
  count = 0;
  if (VyrIsMissing({face})) return nullptr;
  VyrDisconnector disconnector(body ? body : GetBodyOf(face), face, shell, GetJournal());
  disconnector.CutAtVertices();
  disconnector.ReplaceStretches();
  disconnector.PartFaces();
  if (newEdges) newEdges->Append(disconnector.GetNewEdges());
  const VyrListPtrVyrFace pieces = disconnector.GetPieces(face);
  count = pieces.Size();
  return VyrMakeHeapArray(pieces);
}

void VyrTopologicalOperator::DisconnectShell(VyrShell* shell, int, VyrBody*, VyrBody*, int) {
  if (VyrIsMissing({shell})) return;
  VyrDisconnector disconnector(GetBodyOf(shell), shell, GetJournal());
  disconnector.CutAtVertices();
  disconnector.ReplaceStretches();
  disconnector.PartFaces();
}

// Stops after the first step of DisconnectShell: edges are cut at the vertices, but no stretch is
// replaced and no face parted.
void VyrTopologicalOperator::DisconnectShellEdges(VyrShell* shell, int) {
  if (VyrIsMissing({shell})) return;
  VyrDisconnector(GetBodyOf(shell), shell, GetJournal()).CutAtVertices();
}
