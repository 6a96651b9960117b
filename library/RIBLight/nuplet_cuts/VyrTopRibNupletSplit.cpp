/*
 * Divides a nuplet in two at a parameter, and cuts track edges at end vertices that do not bound
 * them. SplitAtParam asks CheckSplitAtParamOnSupport about the supports, joins the answers into
 * one decision, and changes tracks after that decision is a division. TrimTracks goes support by
 * support: IsTrackToSplit finds the vertex, SplitTrackOnSupport cuts there through a
 * TrackSplitter, and UpdateTrack receives the piece to keep. Supports count from 1 but the tracks
 * of the solution from 0, hence the subtractions. Side -1 is the start of a nuplet and side 1 its
 * end.
 */
#include <memory>

#include "NupletSplits.h"
#include "NupletTracks.h"
#include "TopologicalBasic.h"
#include "VyrBody.h"
#include "VyrConfusionPtCrv.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrMacroPoint.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrReverseTopology.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibTool.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"
#include "VyrWire.h"

// Dividing a nuplet at a parameter, and trimming its tracks where they leave their supports.

// ---- At a parameter

VyrTopRibNuplet::SplitPlace VyrTopRibNuplet::CheckSplitAtParamOnSupport(const VyrCrvParam& param, int paramSupport,
                                                                        int support) {
  // The cells before and after are what the two halves would get on this support. The position is
  // -1 at the start of the track, 1 at its end, 2 when both ends are there or the track is a
  // vertex, and 0 otherwise.
  SplitPlace place;
  place.param = param;
  VyrCell* const track = GetTrack(support);
  if (VyrIsMissing({track})) return place;
  place.before = place.after = track;
  if (track->GetDimension() == 0) {
    place.position = 2;
    return place;
  }
  VyrSoftwareConfiguration* const configuration = GetSoftwareConfiguration();
  const double resolution = GetFactory()->GetResolution();
  VyrCrvParam start, end;
  GetEndParam(-1, support, start);
  GetEndParam(1, support, end);
  bool isAtStart, isAtEnd;
  if (VyrTopRibGeoNuplet* const solution = ReadGeoNuplet()) {
    // A parameter given on another track means nothing here until the solution has mapped it. The
    // mapped value is stored, because SplitAtParam later places the cut vertex with it.
    if (paramSupport != support) {
      VyrCrvParam from(param);
      solution->GetPointOnTrack(paramSupport - 1, from, support - 1, place.param);
    }
    isAtStart = solution->IsDegenerate(configuration, support - 1, start, place.param, resolution);
    isAtEnd = solution->IsDegenerate(configuration, support - 1, place.param, end, resolution);
  } else {
    VyrEdgeCurve* const curve = static_cast<VyrEdge*>(track)->GetCurve();
    // Without a solution nothing can carry a parameter from one track to another, so this works on
    // the given support alone. In the other cases both cells become null, and SplitAtParam then
    // gives neither half a track here.
    if (!VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_R19SP5) || paramSupport != support || !curve) {
      VyrKronull();
      place.before = place.after = nullptr;
      return place;
    }
    const auto isOnePlace = [&](const VyrCrvParam& a, const VyrCrvParam& b) {
      const std::unique_ptr<VyrConfusionPtCrv> confusion(
          VyrCreateConfusion(GetFactory(), configuration, a, b, curve, resolution));
      return confusion->IsConfused() != 0;
    };
    isAtStart = isOnePlace(start, place.param);
    isAtEnd = isOnePlace(place.param, end);
  }
  // At the start, the first half shrinks to the start vertex and the second keeps the whole edge;
  // at the end it is the other way round. A track that is degenerate as a whole counts as a start,
  // with position 2.
  if (isAtStart) {
    place.before = GetEndVertex(-1, support);
    place.position = isAtEnd ? 2 : -1;
  } else if (isAtEnd) {
    place.after = GetEndVertex(1, support);
    place.position = 1;
  } else {
    // The end parameters may come in falling order: with start 5 and end 2, a parameter of 3
    // passes the second test. One beyond both ends leaves isInside false and the position 0.
    place.isInside = (start <= place.param && place.param <= end) || (end <= place.param && place.param <= start);
  }
  return place;
}

namespace {

// What the supports say together; false when they contradict each other.
struct SplitDecision {
  bool isInside = false;
  int position = 0;

  // Two supports agree when both are divided or both are not. A divided one also goes with one
  // that has the place at an end: position 1 joined with an inside one gives inside with position
  // 0, so the nuplet is divided.
  bool Join(bool inside, int at, bool prefersEnds) {
    if (isInside == inside) {
      // Position 2 does not say which end is meant, so a later support that knows better replaces
      // it when ends are preferred. Otherwise the first position stands.
      if (!inside && prefersEnds && position == 2 && at != 2) position = at;
      return true;
    }
    // The one that is divided, and the end at which the other one lies.
    const int end = isInside ? at : position;
    const int middle = isInside ? position : at;
    // A support that is not divided and has no end at the place lies elsewhere, which contradicts
    // a division; SplitAtParam throws on this.
    if (end == 0 || middle != 0) return false;
    isInside = true;
    position = 0;
    return true;
  }
};

// The place of a parameter as a point on the curve; null when the curve does not reach there.
VyrPointOnEdgeCurve* MakePointAt(VyrEdgeCurve* curve, const VyrPoint* place) {
  VyrCrvParam at;
  // The parameter that the point already carries for this curve comes first; searching for one
  // from the position in space is the fallback.
  if (!place->GetCrvParamOn(curve, at) && !curve->GetParam(place->GetMathPoint(), at)) return nullptr;
  return curve->GetFactory()->CreatePointOnEdgeCurve(curve, curve, at);
}

VyrVertex* MakeCutVertex(VyrTopRibNuplet& nuplet, int support, VyrEdge* edge, const VyrCrvParam& param) {
  VyrEdgeCurve* const curve = edge->GetCurve();
  VyrTopRibGeoNuplet* const solution = nuplet.ReadGeoNuplet();
  const auto* const along = solution ? static_cast<VyrCurve*>(solution->GetTrack(support - 1)) : curve;
  // The parameter belongs to the track of the solution, while the edge may lie on a different
  // curve. If it cannot be converted, the point in space is evaluated on the solution and looked
  // up on the curve of the edge.
  VyrCrvParam at = curve->ConvertParam(param, curve);
  if (at.IsUnset() && !curve->GetParam(along->EvalPoint(param), at))
    throw QuillonInternalError(QuillonFault::NoGeometry);
  VyrVertex* const vertex = TopologicalBasic::CreateVertexOnEdge(nuplet.GetCreationBody(), edge, at);
  // On an edge support the vertex must lie on the support's curve as well as on the track, so it
  // gets a second point there. This is skipped when both are one curve or the support does not
  // reach the place.
  VyrCell* const cell = nuplet.GetSupp(support)->GetSuppCell();
  if (!cell || cell->GetDimension() != 1) return vertex;
  VyrEdgeCurve* const supportCurve = static_cast<VyrEdge*>(cell)->GetCurve();
  if (VyrIsMissing({supportCurve}) || supportCurve == curve) return vertex;
  if (VyrPointOnEdgeCurve* const point = MakePointAt(supportCurve, vertex->GetPoint())) vertex->JoinPoint(point);
  return vertex;
}

}  // namespace

// When the nuplet is not divided, second stays null, nothing is changed and position tells the
// end. When it is divided, this nuplet keeps the part before the parameter, second is the part
// after it, owned by the caller, and position is 0.
void VyrTopRibNuplet::SplitAtParam(VyrCrvParam& param, int support, VyrTopRibNuplet*& second, int* position) {
  second = nullptr;
  if (position) *position = 0;
  VyrTopRibTool* const tool = GetTool();
  VyrSoftwareConfiguration* const configuration = GetSoftwareConfiguration();
  const int count = GetDimension();
  std::vector<SplitPlace> places(count);
  std::vector<int> twins(count, -1);  // an earlier support with the same track
  // All places are found before a track or end vertex is swapped, since the check reads both.
  // Supports with the same track share one answer and later one vertex; otherwise one edge would
  // get two vertices at one place. For three equal tracks the twins are -1, 0 and 1, so the answer
  // is passed along.
  for (int i = 0; i < count; ++i) {
    for (int k = 0; k < i; ++k) {
      if (GetTrack(k + 1) == GetTrack(i + 1)) twins[i] = k;
    }
    places[i] = twins[i] >= 0 ? places[twins[i]] : CheckSplitAtParamOnSupport(param, support, i + 1);
  }

  SplitDecision decision;
  bool isFirst = true;
  const bool prefersEnds = VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_UnTwist_R23SP1);
  for (int i = 0; i < count; ++i) {
    const VyrTopRibSupport* const supp = GetSupp(i + 1);
    // These supports have no say in the decision, but their tracks are still shared out below.
    if (supp->GetSupportType() == 2 && supp->GetDimension() == 1) continue;
    if (isFirst) {
      decision = {places[i].isInside, places[i].position};
    } else if (!decision.Join(places[i].isInside, places[i].position, prefersEnds)) {
      throw QuillonInternalError(QuillonFault::Inconsistent);
    }
    isFirst = false;
  }
  if (position) *position = decision.position;
  if (!decision.isInside) return;

  std::unique_ptr<VyrTopRibNuplet> rest(tool->CloneNuplet(this));
  if (VyrIsMissing({rest.get()})) return;
  // What followed this nuplet on side 1 now has to follow the second half, behind the extra nuplet
  // the clone may already have there. The extraction runs at every level; below the one tested,
  // the extracted nuplet is destroyed at the end of this statement.
  if (std::unique_ptr<VyrTopRibNuplet> extra{ExtractExtraNuplet(1)};
      extra && VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_Untwist_BothSideTwist)) {
    VyrTopRibNuplet* const head = rest->NextExtraNuplet(1);
    extra->DisplayAsExtra();
    (head ? head : rest.get())->SetExtraNuplet(1, extra.release());
  }
  const bool rederivesEnds = VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_R16SP3);
  std::vector<VyrVertex*> vertices(count);
  for (int i = 0; i < count; ++i) {
    const SplitPlace& place = places[i];
    SwapTrack(i + 1, place.before, nullptr, false);
    rest->SwapTrack(i + 1, place.after, nullptr, false);
    if (!place.before || !place.after) continue;
    if (rederivesEnds && place.before->GetDimension() == 0) AddEndVertex(1, nullptr, i + 1);
    if (rederivesEnds && place.after->GetDimension() == 0) rest->AddEndVertex(-1, nullptr, i + 1);
    // The same edge on both sides means that the cut falls within it. Both halves keep that edge
    // and differ in their end vertex: the new vertex ends the first half and starts the second.
    if (place.before != place.after || place.before->GetDimension() != 1) continue;
    vertices[i] = twins[i] >= 0 ? vertices[twins[i]]
                                : MakeCutVertex(*this, i + 1, static_cast<VyrEdge*>(place.before), place.param);
    SwapEndVertex(vertices[i], i + 1, 1);
    rest->SwapEndVertex(vertices[i], i + 1, -1);
    SetSplitEnd(1);
    rest->SetSplitEnd(-1);
  }
  second = rest.release();
}

void VyrTopRibNuplet::SplitTrackEdge(VyrEdge* edge, VyrCrvParam& param, VyrVertex*& vertex, VyrEdge*& first,
                                     VyrEdge*& second, VyrPointOnEdgeCurve* extraPoint) {
  // Both results name the edge that came in, and the cut is just the vertex placed on it.
  // SplitTrackAndUpdatePoint compares them with the edge to see that it is still whole.
  first = second = edge;
  vertex = nullptr;
  if (VyrIsMissing({edge})) return;
  vertex = TopologicalBasic::CreateVertexOnEdge(GetCreationBody(), edge, param);
  if (extraPoint) vertex->JoinPoint(extraPoint);
}

// ---- Where tracks leave their supports

VyrVertex* VyrTopRibNuplet::IsTrackToSplit(int side, int support) {
  const VyrTopRibSupport* const supp = GetSupp(support);
  if (!(supp->GetSupportType() & 1) && supp->GetDimension() != 2) return nullptr;
  const VyrCell* const track = GetTrack(support);
  // Starts as true, so that a track whose end vertex reports nothing is left alone.
  unsigned char isBounding = true;
  VyrVertex* const vertex = GetEndVertex(side, support, &isBounding);
  return !isBounding && track && track->GetDimension() == 1 ? vertex : nullptr;
}

namespace {

// Makes the vertex cut the track, and then the track itself cut.
class TrackSplitter {
public:
  // Declare must come before Split, which chooses its way by what Declare has set, and
  // MergeVertexOf comes after both. If Declare returns early, Split runs with no face, wire or
  // place.
  TrackSplitter(VyrTopRibNuplet& nuplet, int support, VyrEdge* track, VyrVertex* vertex)
      : nuplet_(nuplet),
        op_(nuplet.GetMacroTool()->GetTopologicalOperator()),
        support_(support),
        track_(track),
        vertex_(vertex) {}

  void Declare(VyrWire*& wire) {
    VyrListPtrVyrCell carriers;
    VyrTopologicalOperator::GetAllCellSupports(vertex_, carriers, 0);
    // A vertex that already lies on the track or bounds it needs no new declaration.
    if (carriers.Locate(track_) || vertex_->IsBounding(track_)) return;
    VyrPointOnEdgeCurve* const point = GetPointOnTrack();
    const VyrTopRibSupport* const supp = nuplet_.GetSupp(support_);
    if (!(supp->GetSolType() & VyrTopRibSupport::kInside)) return;
    VyrListPtrVyrFace faces;
    if (supp->GetDimension() == 2) {
      faces.Append(static_cast<VyrFace*>(supp->GetSuppCell()));
    } else {
      TopologicalBasic::GetBnddFaces(static_cast<VyrEdge*>(supp->GetSuppCell()), nuplet_.GetSupportBody(support_),
                                     faces);
    }
    // The cut is declared in every face found, but face_ keeps the last one, and Split starts from
    // that.
    for (VyrFace* const face : faces) op_.SetCutting(face_ = face, track_, 2, vertex_, point);
    if (faces.Size()) return;
    // An edge support without faces can borrow its bumper face. There the support edge is what
    // gets cut, so the track itself has to be divided separately at place_.
    if (supp->GetNumberOfBumpers()) {
      VyrCell* const bumper = supp->GetBumper(1);
      if (!bumper || bumper->GetDimension() != 2) return;
      auto* const edge = static_cast<VyrEdge*>(supp->GetSuppCell());
      VyrPointOnEdgeCurve* onSupport = vertex_->GetPointOnEdge(edge);
      if (!onSupport) onSupport = MakePoint(edge->GetCurve(), point);
      op_.SetCutting(face_ = static_cast<VyrFace*>(bumper), edge, 2, vertex_, onSupport, track_);
      place_ = point;
      return;
    }
    VyrBody* const body = nuplet_.GetCreationBody();
    // With no face at all, a temporary wire carries the track. The caller's pointer is set before
    // the wire enters the body, so that TrimTracks can remove it even if a later step throws.
    wire = wire_ = body->CreateWire();
    body->AddDomain(wire);
    wire->AddCell(track_);
    op_.SplitVertex(body, track_, vertex_, point);
  }

  VyrTrackPieces Split() {
    // Asked first, because the bumper case sets face_ as well.
    if (place_) return SplitEdge(nuplet_, track_, place_);
    if (wire_) return SplitCuttingEdgeWithWorkingWire(nuplet_, wire_);
    return SplitCuttingEdge(nuplet_, face_, track_, 0, nuplet_.IsSingleTrack());
  }

  // The cut made a vertex of its own there.
  void MergeVertexOf(VyrEdge* inner, int end) {
    if (place_) op_.MergeVertices(vertex_, end == 1 ? inner->GetEndVertex() : inner->GetStartVertex());
  }

private:
  static VyrPointOnEdgeCurve* MakePoint(VyrEdgeCurve* curve, const VyrPoint* place) {
    VyrPointOnEdgeCurve* const point = MakePointAt(curve, place);
    if (!point) throw QuillonInternalError(QuillonFault::NoGeometry);
    return point;
  }

  VyrPointOnEdgeCurve* GetPointOnTrack() {
    if (VyrPointOnEdgeCurve* const known = vertex_->GetPointOnEdge(track_)) return known;
    VyrTopRibGeoNuplet* const solution = nuplet_.ReadGeoNuplet();
    auto* const along = VyrTopRibObject::ConvertToCurve(solution ? solution->GetTrack(support_ - 1) : nullptr);
    VyrPointOnEdgeCurve* made = nullptr;
    VyrCrvParam at;
    // The solution's own parameter is preferred when the edge curve contains that curve; otherwise
    // the place is computed on the edge curve. The result is joined to the vertex, so a later call
    // finds it at once.
    if (along && track_->GetCurve()->IsContaining(along) && vertex_->GetPoint()->GetCrvParamOn(along, at)) {
      made = track_->GetFactory()->CreatePointOnEdgeCurve(track_->GetCurve(), along, at);
    }
    if (!made) made = MakePoint(track_->GetCurve(), vertex_->GetPoint());
    vertex_->JoinPoint(made);
    return made;
  }

  VyrTopRibNuplet& nuplet_;
  VyrTopologicalOperator& op_;
  int support_;
  VyrEdge* track_;
  VyrVertex* vertex_;
  VyrFace* face_ = nullptr;
  VyrWire* wire_ = nullptr;
  VyrPointOnEdgeCurve* place_ = nullptr;
};

bool EndsAt(const VyrEdge* edge, const VyrVertex* vertex) {
  return edge->GetStartVertex() == vertex || edge->GetEndVertex() == vertex;
}

}  // namespace

VyrVertex* VyrTopRibNuplet::SplitTrackOnSupport(int side, int support, VyrCell*& inner, VyrCell*& outer, VyrWire*& wire,
                                                VyrVertex* vertex, short* innerOrientation, short* outerOrientation) {
  // The inner piece is the one this nuplet keeps, the outer one lies beyond the vertex. A null
  // return means nothing was cut, and the wire must be null on entry because Declare may hand one
  // back through it.
  inner = outer = nullptr;
  if (innerOrientation) *innerOrientation = 10;
  if (outerOrientation) *outerOrientation = 10;
  if (wire) throw QuillonInternalError(QuillonFault::BadState);
  const VyrTopRibSupport* const supp = GetSupp(support);
  VyrCell* const cell = supp->GetSuppCell();
  if (!vertex) vertex = IsTrackToSplit(side, support);
  int sense = 1;
  VyrCell* const track = GetTrack(support, &sense);
  if (!cell || !vertex || VyrIsMissing({track}) || track->GetDimension() != 1) return nullptr;
  if (cell->GetDimension() != 1 && cell->GetDimension() != 2) throw QuillonInternalError(QuillonFault::BadStructure);
  // With sense -1 and side 1 this is -1: the end of the nuplet is where the edge starts.
  const int end = sense * side;  // of the track edge, 1 where it ends
  VyrTopologicalOperator& op = GetMacroTool()->GetTopologicalOperator();
  VyrSoftwareConfiguration* const configuration = GetSoftwareConfiguration();

  // The old track is still needed after the split, as the cell to be replaced in the extra
  // nuplets.
  const VyrRef<VyrCell> held(track);
  TrackSplitter splitter(*this, support, static_cast<VyrEdge*>(track), vertex);
  splitter.Declare(wire);
  VyrTrackPieces pieces = splitter.Split();
  if (pieces.size() == 1) {
    // A track that does not end there was not divided, and stays.
    VyrEdge* const whole = pieces[0].edge;
    if ((end == 1 ? whole->GetEndVertex() : whole->GetStartVertex()) != vertex) return nullptr;
    inner = whole;
    if (innerOrientation) *innerOrientation = pieces[0].side;
    return vertex;
  }
  if (cell->GetDimension() == 2 && supp->GetSolType() == VyrTopRibSupport::kOutside && !IsSingleTrack() &&
      VyrIsAtLevel(configuration, VyrKroVersionLevel_Regul_NewFill)) {
    for (VyrTrackPiece& piece : pieces) piece.side = 1;
    CutAgain(*this, static_cast<VyrFace*>(cell), nullptr, pieces, {.sameFace = true});
  }
  // Seen from the side to keep: what lies before the vertex, what lies after it, and the rest.
  if (end == -1) std::reverse(pieces.begin(), pieces.end());
  // With pieces A, B and C and the vertex between B and C, A is destroyed, and B and C become
  // inner and outer. Without this step A would be taken as the inner piece. The predicate runs
  // once for each piece, so no edge is destroyed twice.
  if (pieces.size() == 3 && VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_R19SP5)) {
    std::erase_if(pieces, [&](const VyrTrackPiece& piece) {
      if (EndsAt(piece.edge, vertex)) return false;
      op.DestroyEdge(piece.edge);
      return true;
    });
  }
  if (pieces.size() != 2 && pieces.size() != 3) {
    for (const VyrTrackPiece& piece : pieces) op.DestroyEdge(piece.edge);
    throw VyrTopOpInError("TopOpInCouldNotBePropagatedAsExpected_6115");
  }
  if (pieces.size() == 3) op.DestroyEdge(pieces[2].edge);
  inner = pieces[0].edge;
  outer = pieces[1].edge;
  if (innerOrientation) *innerOrientation = pieces[0].side;
  if (outerOrientation) *outerOrientation = pieces[1].side;

  VyrCell* const rest = outer;
  bool isFirst = true;
  // Extra nuplets beyond the cut that used the old track take over the outer piece. Then outer
  // becomes null, which tells the caller that the piece is in use, while rest still holds it for
  // the following ones. The nearest neighbour alone touches the cut, so just its facing end vertex
  // is reset.
  for (VyrTopRibNuplet* extra = NextExtraNuplet(side); extra; extra = extra->NextExtraNuplet(side)) {
    extra->DisplayAsExtra();
    if (extra->SwapTrack(support, rest, track, false)) {
      outer = nullptr;
      if (isFirst) extra->SwapEndVertex(nullptr, support, -side);
    }
    isFirst = false;
  }
  splitter.MergeVertexOf(static_cast<VyrEdge*>(inner), end);
  return vertex;
}

namespace {

void RemoveWorkingWire(VyrBody* body, VyrWire* wire) {
  if (wire) body->RemoveDomain(wire, 1);
}

}  // namespace

void VyrTopRibNuplet::TrimTracks(int side, VyrListPtrVyrTopRibNuplet* others) {
  // All that may share the tracks, in the order of the rib.
  VyrListPtrVyrTopRibNuplet nuplets{this};
  for (VyrTopRibNuplet* next = NextExtraNuplet(1); next; next = next->NextExtraNuplet(1)) nuplets.Append(next);
  for (VyrTopRibNuplet* next = NextExtraNuplet(-1); next; next = next->NextExtraNuplet(-1)) nuplets.Insert(1, next);
  if (others && !NextExtraNuplet(-side)) {
    for (VyrTopRibNuplet* const other : *others) {
      if (side == -1) {
        nuplets.Append(other);
      } else {
        nuplets.Insert(1, other);
      }
    }
  }
  VyrBody* const body = GetCreationBody();
  for (int i = 1; i <= GetDimension(); ++i) {
    VyrWire* wire = nullptr;
    try {
      VyrCell *inner = nullptr, *outer = nullptr;
      if (!IsTrackToSplit(side, i) || !SplitTrackOnSupport(side, i, inner, outer, wire, nullptr, nullptr, nullptr)) {
        RemoveWorkingWire(body, wire);
        continue;
      }
      UpdateTrack(nuplets, nuplets.Locate(this), i, inner, -side);
      // The stored end vertex is dropped, because the new track now ends there by itself.
      SwapEndVertex(nullptr, i, side);
      if (outer) {
        AddReference(outer);
        ReleaseReference(outer, GetMacroTool(), false);
      }
    } catch (const VyrError& error) {
      // The other supports are trimmed all the same.
      RemoveWorkingWire(body, wire);
      if (!FilteredFlush(error)) throw;
      continue;
    }
    if (!wire) continue;
    // The object is created while the working wire is still in the body, and run after the wire
    // has gone.
    const std::unique_ptr<VyrReverseTopology> reverse(VyrReverseTopology::Create(body));
    RemoveWorkingWire(body, wire);
    reverse->Run();
  }
}
