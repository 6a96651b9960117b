/*
 * Finds out whether a vertex or a track lies in the gap between two faces that share a border
 * edge, and ties it to that edge if so. GapBorder gathers the edges of a face with a noticeable
 * gap; its tests project points onto a stretch, check that they lie between both sides and compare
 * directions. The vertex functions turn the answer into a solution type and declare the cutting.
 * The track function may leave the track alone, remove it, or split it in three and merge the
 * middle part with the border edge.
 */
#include "NupletGaps.h"

#include <array>
#include <memory>

#include "EvalAndDebug.h"
#include "TopologicalBasic.h"
#include "VyrBody.h"
#include "VyrBorderIterator.h"
#include "VyrConfusionCrvCrv.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrInclusionPtCrv.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrMassProperties1D.h"
#include "VyrMathVector.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrPositionPtFaceOperator.h"
#include "VyrSurface.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopData.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibSupport.h"
#include "VyrVertex.h"

namespace {

// The border edges of a face whose two sides lie apart, and what lies between them.
class GapBorder {
public:
  // A curve in the face's surface with a stretch on it, which may run backwards.
  struct Stretch {
    VyrEdgeCurve* curve;
    VyrPCurve* pcurve;
    // Parameters on pcurve, not on curve. Whoever needs them on the edge itself has to convert
    // them first.
    VyrCrvParam ends[2];
  };
  struct Edge : Stretch {
    VyrEdge* edge;
    VyrPCurve* beyond;  // the same edge on the other face
    // Also serves as the search distance for FindPlace and as the length below which a stretch
    // counts as short.
    double gap;
  };

  // Without `anySense` only neighbours count that are oriented like the face.
  GapBorder(VyrTopRibNuplet& nuplet, VyrFace* face, bool anySense)
      : configuration_(nuplet.GetSoftwareConfiguration()), factory_(nuplet.GetFactory()), face_(face) {
    for (int s = 1; s <= nuplet.GetDimension() && !support_; ++s) {
      if (nuplet.GetSupp(s)->GetSuppCell() == face) support_ = s;
    }
    // A face that is no support leaves the list of edges empty, so callers find no candidate
    // instead of an error.
    VyrBody* const body = support_ ? nuplet.GetSupportBody(support_) : nullptr;
    if (!body) return;
    const std::unique_ptr<VyrBorderIterator> border(face->CreateBorderIterator());
    if (VyrIsMissing({border.get()})) return;
    short side = 2;
    while (VyrCell* const cell = border->Next(&side)) {
      auto* const edge = static_cast<VyrEdge*>(cell);
      VyrEdgeCurve* const curve = edge->GetCurve();
      // The far side is looked up as minus the side, which has no use for 2, so such edges are
      // passed over.
      if (!curve || side == 2) continue;
      const double gap = curve->GetGap();
      // Smaller gaps count as closed. With a length tolerance of 0.01 and a resolution of 0.001, a
      // gap of 0.010 is skipped and one of 0.012 is kept.
      if (gap < GetTolerance().GetLengthTolerance() + GetTolerance().GetResolution()) continue;
      VyrPCurve* const beyond = FindPCurveBeyond(edge, side, body, anySense);
      Edge found;
      // Fills both ends as well, in the parameters of this p-curve.
      found.pcurve = edge->GetPCurve(face, side, nullptr, &found.ends[0], &found.ends[1]);
      if (!found.pcurve || !beyond) continue;
      found.curve = curve, found.edge = edge, found.beyond = beyond, found.gap = gap;
      edges_.push_back(found);
    }
  }

  // 0 when the face is no support.
  int GetSupport() const { return support_; }
  const std::vector<Edge>& GetEdges() const { return edges_; }

  // The place on a stretch beside a point of the surface that lies in the gap.
  bool FindPlace(const Edge& edge, const Stretch& on, const VyrSurParam& param, VyrCrvParam& found) const {
    const std::unique_ptr<VyrInclusionPtCrv> inclusion(
        VyrCreateInclusion(factory_, configuration_, param, on.curve, on.pcurve, edge.gap));
    if (!inclusion) return false;
    // Without these limits a place on the curve beyond the stretch could be found.
    inclusion->SetLimits(VyrCrvLimits(on.ends[0], on.ends[1]));
    double nearest = 0;
    bool isFound = false;
    for (inclusion->BeginningPoint(); inclusion->NextPoint();) {
      // Keeps the nearest solution, and the first of equal ones: distances 0.3, 0.1 and 0.2 give
      // the second place. The flag is needed because the distance starts at 0, which no solution
      // could beat.
      if (isFound && inclusion->GetDistance() >= nearest) continue;
      nearest = inclusion->GetDistance();
      found = inclusion->GetCurveParam();
      isFound = true;
    }
    return isFound;
  }

  // Between both sides of the edge at a parameter of its own side.
  bool IsInGap(const Edge& edge, const VyrCrvParam& at, const VyrMathPoint& point) const {
    const VyrMathPoint near = edge.pcurve->EvalPoint(at);
    // The same place on the other face is found by converting the parameter, not by projecting, so
    // it belongs to the same point of the edge.
    const VyrMathVector across = edge.beyond->EvalPoint(edge.curve->ConvertParam(at, edge.beyond)) - near;
    const VyrMathVector away = point - near;
    // A point on the near side passes at once, as its direction would tell nothing. Otherwise it
    // must lie towards the far side and no further away than that: with the near side at 0 and the
    // far side at 3, a point at 1 passes (3 > 0, 9 >= 1), one at -1 fails by direction and one at
    // 4 by distance (9 < 16).
    return away.SquareNorm() < GetTolerance().GetSquareLengthTolerance() ||
           (across * away > 0 && across.SquareNorm() >= away.SquareNorm());
  }

  // Both ends of the border edge lie beside the track, or both ends of the track beside the edge. Gives the places on
  // the other one.
  bool FindEnds(const Edge& edge, const Stretch& track, bool ofTrack, std::array<VyrCrvParam, 2>& places) const {
    // The ends are taken from one stretch and looked for on the other, so a single loop serves
    // both questions.
    const Stretch& from = ofTrack ? track : static_cast<const Stretch&>(edge);
    const Stretch& to = ofTrack ? static_cast<const Stretch&>(edge) : track;
    try {
      for (const int end : {0, 1}) {
        // The first place may already be written when the second end fails, so the places count
        // only if the result is true.
        if (!FindPlace(edge, to, from.pcurve->EvalSurParam(from.ends[end]), places[end])) return false;
        // Whichever stretch was searched, the gap test wants a parameter of the border edge and a
        // point of the track.
        const VyrCrvParam onTrack = ofTrack ? track.ends[end] : places[end];
        const VyrCrvParam onEdge = ofTrack ? places[end] : edge.ends[end];
        if (!IsInGap(edge, onEdge, track.pcurve->EvalPoint(onTrack))) return false;
      }
      return true;
    } catch (const VyrError&) {
      return false;  // a curve that cannot be measured is not beside the gap
    }
  }

  enum Match { kApart, kShort, kAlong };
  // Whether the stretches run together; those shorter than the gap have no direction.
  Match Compare(const Edge& edge, const Stretch& track, const std::array<VyrCrvParam, 2>& onTrack,
                const std::array<VyrCrvParam, 2>& onEdge) const {
    const std::unique_ptr<VyrConfusionCrvCrv> confusion(
        VyrCreateConfusion(factory_, configuration_, track.pcurve, edge.pcurve, edge.gap, onTrack[0], onTrack[1],
                           onEdge[0], onEdge[1], track.curve, edge.curve));
    // Without an operator the stretches count as apart, which makes callers pass on to the next
    // edge.
    if (!confusion) return kApart;
    confusion->Run();
    // Asked first, so that kShort is given only where no common direction could be established.
    if (confusion->IsConfused()) return kAlong;
    return confusion->IsConfusedDegenerate() ? kShort : kApart;
  }

  bool IsShort(VyrPCurve* curve, const std::array<VyrCrvParam, 2>& ends, double length) const {
    // The absolute value lets the ends come in either order.
    return std::abs(VyrMassProperties1D(configuration_, curve).GetRoughLengthFromParams(ends[0], ends[1])) < length;
  }

  // The track as it runs in the face; without p-curve when it has none there.
  Stretch GetStretch(VyrEdge* track) const {
    Stretch stretch{track->GetCurve(), nullptr, {}};
    if (stretch.curve) stretch.pcurve = stretch.curve->GetPCurve(face_->GetSurface());
    // Callers have to test the p-curve before they use the ends, which are not set here.
    if (!stretch.pcurve) return stretch;
    VyrCrvParam ends[2];
    track->GetEndParams(ends[0], ends[1]);
    // The edge gives its ends on its own curve, while the projections and comparisons work on the
    // p-curve.
    for (const int end : {0, 1}) stretch.ends[end] = stretch.curve->ConvertParam(ends[end], stretch.pcurve);
    return stretch;
  }

private:
  const VyrTolerance& GetTolerance() const { return face_->GetTolerance(); }

  VyrPCurve* FindPCurveBeyond(VyrEdge* edge, short side, VyrBody* body, bool anySense) const {
    VyrListPtrVyrCell others;
    TopologicalBasic::GetBoundedCellsOnSide(edge, side, body, others);
    // Only a single neighbour on this side is unambiguous. With none or several the edge has no
    // far side, unless any sense is allowed.
    if (others.Size() == 1) return edge->GetPCurve(static_cast<VyrFace*>(others[1]), -side);
    if (!anySense) return nullptr;
    others.RemoveAll();
    TopologicalBasic::GetBoundedCellsOnSide(edge, -side, body, others);
    // The face itself can be in this list and would otherwise be taken for its own neighbour.
    others.Remove(face_);
    return others.Size() ? edge->GetPCurve(static_cast<VyrFace*>(others[1]), side) : nullptr;
  }

  VyrSoftwareConfiguration* configuration_;
  VyrGeoFactory* factory_;
  VyrFace* face_;
  int support_ = 0;
  std::vector<Edge> edges_;
};

}  // namespace

// ---- Vertices

bool IsVertexLocationInEdgeGap(VyrTopRibNuplet& nuplet, VyrFace* face, const VyrSurParam& param, VyrEdge*& edge,
                               VyrCrvParam& onEdge) {
  // Cleared first, so that a false result always comes with a null edge. The parameter is then
  // left as it was.
  edge = nullptr;
  if (VyrIsMissing({face})) return false;
  const GapBorder border(nuplet, face, true);
  for (const GapBorder::Edge& candidate : border.GetEdges()) {
    try {
      VyrCrvParam at;
      // The candidate is passed twice, once for its gap and once as the stretch to search. The
      // first edge that fits wins, even if a later one is nearer.
      if (!border.FindPlace(candidate, candidate, param, at)) continue;
      if (!border.IsInGap(candidate, at, face->GetSurface()->EvalPoint(param))) continue;
      edge = candidate.edge;
      // The place was found on the p-curve, but callers measure lengths on the curve of the edge.
      onEdge = candidate.curve->ConvertParam(at, candidate.curve);
      return true;
    } catch (const VyrError&) {
      continue;  // the other edges can still tell
    }
  }
  return false;
}

namespace {

// The vertex cuts the face where it lies on its border: at an end of the edge or on it.
void DeclareOnBorder(VyrTopRibNuplet& nuplet, VyrFace* face, VyrVertex* vertex, VyrEdge* edge,
                     const VyrCrvParam& onEdge) {
  VyrTopologicalOperator& op = nuplet.GetMacroTool()->GetTopologicalOperator();
  VyrEdgeCurve* const curve = edge->GetCurve();
  VyrCrvParam at[2];
  VyrVertex* ends[2];
  edge->GetEndParams(at[0], at[1]);
  edge->GetVertices(ends[0], ends[1]);
  VyrMassProperties1D lengths(nuplet.GetSoftwareConfiguration(), curve);
  bool isAtEnd = false;
  for (const int end : {0, 1}) {
    // Compared as length along the curve, since a difference of parameters says nothing about
    // distance. The loop goes on after a hit, because on a very short edge both ends can coincide
    // with the vertex.
    if (std::abs(lengths.GetLengthFromParams(at[end], onEdge)) >= edge->GetTolerance().GetResolution()) continue;
    op.SetCutting(face, ends[end], vertex);
    isAtEnd = true;
  }
  if (isAtEnd) return;
  // Reached only for a vertex inside the edge, which needs a point of its own on the curve; at an
  // end the existing vertex is enough.
  op.SetCutting(face, edge, edge->GetSideInFace(face), vertex,
                nuplet.GetFactory()->CreatePointOnEdgeCurve(curve, curve, onEdge));
}

}  // namespace

void VyrTopRibNuplet::GetVertexLocationInFace(VyrVertex* vertex, VyrFace* face, VyrListPtrVyrCell& cutCells,
                                              VyrRawCollint& solTypes) {
  // Only the types are emptied. Cells already in cutCells stay in front of the new one, so the two
  // lists match only if the caller passes an empty one.
  solTypes.RemoveAll();
  if (VyrIsMissing({vertex, face})) return;
  VyrSoftwareConfiguration* const configuration = GetSoftwareConfiguration();
  VyrSurParam param;
  GetGeometryOn(configuration, face, face, vertex, param);
  // No valid position: if no locator can be made, the check further down throws instead of
  // reporting a place.
  int position = 10;
  VyrEdge* edge = nullptr;
  VyrCrvParam onEdge;
  if (!VyrIsAtLevel(configuration, VyrKroVersionLevel_Rib_ConfusedVertexTrack_SetAsCutting)) {
    const std::unique_ptr<VyrPositionPtFaceOperator> locator(
        VyrCreatePositionPtFaceOperator(GetFactory(), configuration, param, face));
    if (locator) {
      locator->Run();
      position = locator->GetPosition();
    }
  } else {
    const double tolerance = face->GetTolerance().GetResolution();
    position = GetMacroTool()->GetTopologicalOperator().CalculatePosition(face, param, &edge, &onEdge, &tolerance);
    // From here on 0 and 2 are the same answer, on the border.
    if (position == 0) position = 2;
    // The gap is searched only if the vertex is not on the border already, because the search
    // overwrites the edge found above.
    if (position != 2 && VyrIsAtLevel(configuration, VyrKroVersionLevel_BlendRibbon_Hermetisation_3) &&
        IsVertexLocationInEdgeGap(*this, face, param, edge, onEdge)) {
      position = 2;
    }
    // A place on the border without a known edge still gives the border type below, but no cutting
    // is declared for it.
    if (position == 2 && edge) DeclareOnBorder(*this, face, vertex, edge, onEdge);
  }
  if (position != -1 && position != 1 && position != 2) throw QuillonInternalError(QuillonFault::BadPlace);
  cutCells.Append(vertex);
  // -1 is inside and 1 outside; 2 sets both the confused and the border flag.
  solTypes.Append(position == -1  ? VyrTopRibSupport::kInside
                  : position == 1 ? VyrTopRibSupport::kOutside
                                  : VyrTopRibSupport::kConfused | VyrTopRibSupport::kOnBorder);
}

void VyrTopRibNuplet::GetVertexLocationInEdge(VyrVertex* vertex, VyrEdge* edge, VyrListPtrVyrCell& cutCells,
                                              VyrRawCollint& solTypes) {
  solTypes.RemoveAll();
  if (VyrIsMissing({vertex, edge})) return;
  cutCells.Append(vertex);
  // No position is computed: the vertex counts as inside as soon as it has a geometry on the edge.
  solTypes.Append(TopologicalBasic::GetGeometryOn(vertex, edge) ? VyrTopRibSupport::kInside
                                                                : VyrTopRibSupport::kOutside);
}

void VyrTopRibNuplet::GetAllLinkCellsOnBorder(VyrVertex* vertex, VyrFace* face, VyrListPtrVyrCell& cells) {
  cells.RemoveAll();
  if (VyrIsMissing({vertex, face})) return;
  VyrListPtrVyrCell supports;
  VyrTopologicalOperator::GetAllCellSupports(vertex, supports, 0);
  // A vertex with a single support gives an empty list, even if that support bounds the face.
  if (supports.Size() < 2) return;
  for (VyrCell* const support : supports) {
    if (support->IsBounding(face)) cells.AppendIfAbsent(support);
  }
}

bool FlattenVertexInFace(VyrTopRibNuplet& nuplet, VyrVertex* vertex, VyrFace* face, VyrListPtrVyrCell* linkCells,
                         bool flatten) {
  VyrListPtrVyrCell cells;
  nuplet.GetAllLinkCellsOnBorder(vertex, face, cells);
  // Handed over before the count is tested, so the caller also receives a lone cell when the
  // result is false.
  if (linkCells) linkCells->Append(cells);
  if (cells.Size() < 2) return false;
  // Without flattening this is a mere question, and true means that there would be something to
  // flatten.
  if (!flatten) return true;
  VyrSoftwareConfiguration* const configuration = nuplet.GetSoftwareConfiguration();
  VyrTopData data(configuration);
  VyrTopBooleanOperator(nuplet.GetFactory(), &data, nuplet.GetCreationBody()).FlattenVertexInFace(vertex, face);
  VyrTopRibMacroTool* const macroTool = nuplet.GetMacroTool();
  if (macroTool->GetRegisters() && VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_R17SP5)) {
    macroTool->SetUseFullDuplication(true);
  }
  return true;
}

// ---- Edges

namespace {

VyrListPtrVyrEdge SplitAt(VyrTopologicalOperator& op, VyrEdge* edge, const VyrCrvParam& at) {
  int count = 0;
  // The array is released with free; the edges in it live on and belong to the topology.
  const std::unique_ptr<VyrEdge*[], decltype(&std::free)> pieces(op.SplitEdge(edge, at, count), &std::free);
  VyrListPtrVyrEdge list;
  for (int i = 0; i < count; ++i) list.Append(pieces[i]);
  return list;
}

// The middle part of the track, between two places on its curve in its own order, becomes one with the border edge.
VyrTrackPieces MergeWithBorder(VyrTopRibNuplet& nuplet, VyrDomain* domain, VyrEdge* track, VyrEdge* border,
                               const VyrCrvParam& from, const VyrCrvParam& to, bool reversed) {
  VyrTopologicalOperator& op = nuplet.GetMacroTool()->GetTopologicalOperator();
  // Leaves two pieces, before and after the first place. For a track from 0 to 10 with places 3
  // and 7 these are 0-3 and 3-10.
  VyrListPtrVyrEdge made = SplitAt(op, track, from);
  try {
    made.Append(SplitAt(op, made[2], to));
    // The second split gave 3-7 and 7-10, so the piece 3-10 they came from leaves the list and
    // three remain in track order.
    made.RemovePosition(2);
    VyrEdge* const middle = made[2];
    op.MergeEdges(middle, border, reversed);
    VyrVertex* ends[2];
    VyrPointOnEdgeCurve* points[2];
    border->GetVertices(ends[0], ends[1]);
    middle->GetEndPoints(points[0], points[1]);
    // Afterwards each border vertex has the same index as the point of the middle part it meets.
    if (reversed) std::swap(ends[0], ends[1]);
    // A track that ends just beyond a corner lies there too, and would take the corner over.
    op.UnsetCutting(nullptr, ends[0], track->GetStartVertex());
    op.UnsetCutting(nullptr, ends[1], track->GetEndVertex());
    op.SetCutting(domain, nullptr, border, 2, middle, ends[0], ends[1], points[0], points[1]);
    return {{made[1], 1}, {middle, 0}, {made[3], 1}};
  } catch (...) {
    // Destroys the pieces listed so far, so that a failure leaves no half-divided track behind;
    // the error still reaches the caller.
    for (VyrEdge* const edge : made) op.DestroyEdge(edge);
    throw;
  }
}

}  // namespace

// True has two meanings: with pieces the track was divided into them, without pieces it was
// removed. In both cases the caller must not go on with the old track. False leaves it untouched.
bool IsEdgeLocationInEdgeGap(VyrTopRibNuplet& nuplet, VyrFace* face, VyrEdge* track, VyrTrackPieces& pieces) {
  pieces.clear();
  if (VyrIsMissing({face, track})) return false;
  const VyrSoftwareConfiguration* const configuration = nuplet.GetSoftwareConfiguration();
  const bool looksAtTrackEnds = VyrIsAtLevel(configuration, VyrKroVersionLevel_Rib_InitVertexGapEval_Enhancement2);
  // Older models go on as if the track ended in the gap, once one edge was asked for that.
  const bool looksAnew = VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_R19SP2);
  const GapBorder border(nuplet, face, VyrIsAtLevel(configuration, VyrKroVersionLevel_RibSweep_Remove180ArcInit));
  if (!border.GetEdges().size()) return false;
  const GapBorder::Stretch whole = border.GetStretch(track);
  if (!whole.pcurve) return false;

  // True while the track is taken to run past both ends of the border edge, false once its own
  // ends had to be looked for in the gap.
  bool passes = true;
  for (const GapBorder::Edge& edge : border.GetEdges()) {
    // A track on this very p-curve would match itself.
    if (edge.pcurve == whole.pcurve) continue;
    // The whole border edge is the right stretch as long as its ends are the ones projected. The
    // other case replaces both arrays.
    std::array<VyrCrvParam, 2> onTrack, onEdge{edge.ends[0], edge.ends[1]};
    passes = passes || looksAnew;
    if (!border.FindEnds(edge, whole, false, onTrack)) {
      if (!looksAtTrackEnds) continue;
      passes = false;
      if (!border.FindEnds(edge, whole, true, onEdge)) continue;
      // The failed search may have filled one of these places, so both are set anew to the whole
      // track.
      onTrack = {whole.ends[0], whole.ends[1]};
    }
    const GapBorder::Match match = border.Compare(edge, whole, onTrack, onEdge);
    if (match == GapBorder::kApart) continue;

    // For a track that ends in the gap, length decides as well: with a gap of 0.5, a common
    // stretch of 0.3 is short even if its direction agrees.
    const bool isShort =
        match == GapBorder::kShort ||
        (!passes && (border.IsShort(whole.pcurve, onTrack, edge.gap) || border.IsShort(edge.pcurve, onEdge, edge.gap)));
    const bool mayBeShort = VyrIsAtLevel(configuration, VyrKroVersionLevel_PartingLine_DegeneratedTrackAllowed) &&
                            nuplet.DegeneratedTrackAllowed(border.GetSupport());
    if (isShort && !mayBeShort) {
      nuplet.GetFactory()->Remove(track);
      return true;
    }
    // A longer track that ends in the gap cannot be divided, and the remaining edges are not
    // asked.
    if (!passes) return false;

    VyrCrvParam ends[2], from = whole.curve->ConvertParam(onTrack[0], whole.curve),
                         to = whole.curve->ConvertParam(onTrack[1], whole.curve);
    track->GetEndParams(ends[0], ends[1]);
    // A track from 0 to 10 with places 7 and 3 runs against the border edge; the swap gives 3 and
    // 7, the order in which the track is split. For a track from 10 to 0 the places 3 and 7 are
    // swapped for the same reason.
    const bool reversed = (ends[0] < ends[1]) != (from < to);
    if (reversed) std::swap(from, to);
    // Only a track that goes on beyond both ends of the gap can be divided there.
    const auto isEqual = [&](const VyrCrvParam& a, const VyrCrvParam& b) {
      return whole.curve->IsEqualForCrvParam(a, b);
    };
    if (isEqual(ends[0], from) || isEqual(from, to) || isEqual(to, ends[1])) return false;
    VyrDomain* domain = nuplet.GetSupportDomain(border.GetSupport());
    if (!domain) domain = TopologicalBasic::GetDomain(face, nuplet.GetSupportBody(border.GetSupport()));
    if (!domain) return false;
    // Keeps the track alive through the splitting, since its start and end vertices are still read
    // after it.
    const VyrRef<VyrEdge> held(track);
    pieces = MergeWithBorder(nuplet, domain, track, edge.edge, from, to, reversed);
    return true;
  }
  return false;
}

// Changes nothing. The track has to lie beside one edge with both its ends and in a common
// direction; a match that is merely short does not count.
bool IsEdgeLocationInEdgeOverlap(VyrTopRibNuplet& nuplet, VyrFace* face, VyrEdge* track) {
  if (VyrIsMissing({face, track})) return false;
  const GapBorder border(nuplet, face, true);
  const GapBorder::Stretch whole = border.GetStretch(track);
  if (!whole.pcurve) return false;
  const std::array<VyrCrvParam, 2> onTrack{whole.ends[0], whole.ends[1]};
  return std::any_of(border.GetEdges().begin(), border.GetEdges().end(), [&](const GapBorder::Edge& edge) {
    std::array<VyrCrvParam, 2> onEdge;
    return edge.pcurve != whole.pcurve && border.FindEnds(edge, whole, true, onEdge) &&
           border.Compare(edge, whole, onTrack, onEdge) == GapBorder::kAlong;
  });
}
