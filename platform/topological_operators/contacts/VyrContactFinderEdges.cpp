/*
 * Finds where edges of one operand meet faces of the other, and where edges of two wires meet. Box
 * trees give the candidate pairs, and an intersection then yields points and stretches. Points of
 * an edge on a face wait in crossings_ until MakeNodesOfCrossings makes nodes of them, the most
 * exact first, while stretches become nodes and pieces at once through FollowStretch.
 * MakeNodesOfCrossings also consults pieces_, so it belongs after CrossEdges. For wires,
 * CrossWireEdges adds nodes and pieces directly.
 */
#include <algorithm>
#include <array>
#include <memory>
#include <optional>

#include "VyrBody.h"
#include "VyrContactFinder.h"
#include "VyrCurveFoot.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeCurveComputation.h"
#include "VyrEdgeFoot.h"
#include "VyrEdgePassage.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrFaceTrimmer.h"
#include "VyrFewList.h"
#include "VyrIntersectionCrvCrv.h"
#include "VyrIntersectionCrvSur.h"
#include "VyrLyingLinks.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrProjectionCrvSur.h"
#include "VyrSurface.h"
#include "VyrVertex.h"
#include "VyrWiden.h"

// ---- Edges against faces

void VyrContactFinder::CrossEdges(int number) {
  const Operand &own = operands_[number], &other = operands_[1 - number];
  const std::vector<std::pair<int, int>> pairs = own.edgeTree.FindPairs(other.faceTree, resolution_);
  // What is found out about a face serves all edges that come near it, and lasts until the last one.
  struct Shared {
    std::unique_ptr<VyrIntersectionCrvSur> crossing;
    int left = 0;
  };
  std::vector<Shared> shared(other.faces.Size());
  // Counting the pairs of a face beforehand tells when its intersection can be freed: with three
  // pairs, left runs 3, 2, 1, 0. Pairs skipped in the loop below were counted as well, so they are
  // counted down too.
  for (const auto& [edge, face] : pairs) ++shared[face].left;
  for (const auto& [edge, face] : pairs) {
    VyrEdge* const one = own.edges[edge + 1];
    VyrFace* const crossed = other.faces[face + 1];
    if (!one->IsBounding(crossed)) {
      // Held by reference because CrossEdge creates the intersection when first needed and
      // CrossFarSides goes on with it. It is still null if CrossEdge returned before that.
      std::unique_ptr<VyrIntersectionCrvSur>& crossing = shared[face].crossing;
      CrossEdge(number, one, own.edgeBoxes[edge], crossed, crossing);
      const bool isJoined = one->GetCurve() && GetGapOf(one) > resolution_;
      // An edge on the surface crosses it nowhere.
      if (isJoined && crossing && !one->GetCurve()->GetPCurve(crossed->GetSurface()))
        CrossFarSides(number, one, crossed, *crossing);
    }
    if (--shared[face].left == 0) shared[face].crossing.reset();
  }
}

// An edge with a p-curve on the surface lies on it and is followed over its whole length.
// Otherwise points go to AddCrossing and stretches to FollowStretch, except where the passage
// object finds better places for them.
void VyrContactFinder::CrossEdge(int number, VyrEdge* edge, const VyrMathBox& box, VyrFace* face,
                                 std::unique_ptr<VyrIntersectionCrvSur>& crossing) {
  VyrEdgeCurve* const curve = edge->GetCurve();
  VyrSurface* const surface = face->GetSurface();
  if (!curve || !surface) return;
  const VyrCrvLimits limits = edge->GetLimits();
  if (curve->GetPCurve(surface)) return FollowStretch(number, edge, face, limits);

  if (!crossing) {
    VyrSurLimits around;
    face->GetParamLimits(around);
    // The first edge to arrive creates the intersection, and SetCurve exchanges the edge for later
    // ones. The limits are wider than the face's own parameters; AddCrossing sorts out what falls
    // outside its borders.
    crossing.reset(VyrCreateIntersection(into_->GetFactory(), configuration_, curve, surface));
    crossing->SetLimits(VyrWiden(*surface, around));
  }
  // The box is tested before SetCurve, so that an edge out of the surface's range costs little.
  if (!crossing->MayMeet(box)) return;
  crossing->SetCurve(curve, limits);
  if (!crossing->HasSolution()) return;
  const VyrListPtrVyrFace beside = GetFacesBeside(number, edge);
  const VyrEdgePassage passage(edge, beside, surface);
  // The passage object hands out curve parameters alone, so the surface parameter is found anew
  // from the point.
  const auto addPlaces = [&](const std::vector<double>& places) {
    for (const double place : places) {
      const VyrCrvParam onCurve(place, curve);
      const VyrMathPoint point = curve->EvalPoint(onCurve);
      VyrSurParam at;
      surface->GetParam(point, at);
      AddCrossing(number, edge, face, onCurve, at, point);
    }
  };
  crossing->BeginningPoint();
  while (crossing->NextPoint()) {
    const VyrCrvParam onCurve = crossing->GetCurveParam();
    const VyrSurParam at = crossing->GetSurParam();
    // A point where the edge does not clearly cross is replaced by the places found around it,
    // which may be none or several. An edge without faces beside it keeps the point as it was
    // found.
    if (beside.Size() && !passage.CrossesClearly(onCurve.GetParam(), at)) {
      addPlaces(passage.FindPlacesAround(onCurve.GetParam()));
    } else {
      AddCrossing(number, edge, face, onCurve, at, crossing->GetMathPoint(1));
    }
  }
  crossing->BeginningCurve();
  while (crossing->NextCurve()) {
    VyrCrvParam start, end;
    crossing->GetCurveParams(1, start, end);
    // An edge can stay close to the surface for a while and still only pass through it. Such a
    // stretch is turned into single places, and no piece is made of it.
    if (passage.OnlyPasses(start.GetParam(), end.GetParam())) {
      addPlaces(passage.FindPlaces(start.GetParam(), end.GetParam()));
    } else {
      FollowStretch(number, edge, face, {start, end});
    }
  }
}

namespace {

// Between two places of it.
bool RunsAlong(const VyrEdgeCurve& curve, double from, double to, const VyrSurface& surface, double reach) {
  // The ends are places the callers have already, so three points between them are tested: from 2
  // to 4 these are 2.5, 3 and 3.5. It makes no difference if from is the greater one.
  return std::ranges::all_of(std::array{0.25, 0.5, 0.75}, [&](double ratio) {
    const VyrMathPoint point = curve.EvalPoint({std::lerp(from, to, ratio), &curve});
    VyrSurParam foot;
    surface.GetParam(point, foot);
    return surface.EvalPoint(foot).DistanceTo(point) < reach;
  });
}

}  // namespace

// A face that passes through the gap of a joined edge may meet its further curves elsewhere than
// the first, so these are crossed as well. CrossEdge must have run just before for the same edge
// and face, as its crossings are looked for at the tail of crossings_.
void VyrContactFinder::CrossFarSides(int number, VyrEdge* edge, VyrFace* face, VyrIntersectionCrvSur& crossing) {
  VyrEdgeCurve* const curve = edge->GetCurve();
  const double gap = curve->GetGap(), near = gap + VyrContactNodes::kReach * resolution_;
  // Those of the edge itself were found just before.
  const int end = static_cast<int>(crossings_.size());
  int first = end;
  while (first > 0 && crossings_[first - 1].edge == edge && crossings_[first - 1].face == face) --first;
  for (int i = 2; i <= curve->GetNbCurves(); ++i) {
    VyrCurve* const side = curve->GetCurve(i);
    crossing.SetCurve(side, curve->ConvertLimits(edge->GetLimits(), side));
    crossing.BeginningPoint();
    while (crossing.NextPoint()) {
      const VyrMathPoint point = crossing.GetMathPoint(1);
      // AddCrossing and RunsAlong work with parameters of the edge curve, so the one found on the
      // side curve is converted back.
      const VyrCrvParam onCurve = curve->ConvertParam(crossing.GetCurveParam(), curve);
      const std::size_t count = crossings_.size();
      AddCrossing(number, edge, face, onCurve, crossing.GetSurParam(), point);
      // AddCrossing adds nothing for a point outside the face. The size then still equals count,
      // and back() would be some other crossing.
      for (int k = first; k < end && crossings_.size() > count; ++k) {
        const VyrContactSide &here = crossings_[k].sides[number], &there = crossings_.back().sides[number];
        const double apart = crossings_[k].point.DistanceTo(point);
        const bool isOnePlace = !here.vertex && !there.vertex && apart > near && apart < nodes_.GetReachAcross(gap) &&
                                RunsAlong(*curve, here.onEdge.GetParam(), onCurve.GetParam(), *face->GetSurface(), gap);
        // The index serves as a common mark and not as a position: MakeNodesOfCrossings sorts
        // crossings_ first, after which the marks still match each other. A negative passage means
        // that there is none.
        if (isOnePlace) crossings_[k].passage = crossings_.back().passage = k;
      }
    }
  }
}

void VyrContactFinder::AddCrossing(int number, VyrEdge* edge, VyrFace* face, const VyrCrvParam& onCurve,
                                   const VyrSurParam& at, const VyrMathPoint& point) {
  const VyrFacePlace place = VyrLocateBesideGaps(face, at);
  if (place.position == 1) return;
  VyrContactSide sides[2];
  sides[number] = MakeSide(edge, point, onCurve);
  sides[1 - number] = MakeSide(face, place, at);
  // doubt tells how far the point is from the cells it is said to lie on, and MakeNodesOfCrossings
  // sorts by it. A point taken for one on the border although it lies beyond the flat border adds
  // its distance to that vertex or edge.
  double doubt = face->GetSurface()->EvalPoint(at).DistanceTo(point);
  if (place.position == 0 && !VyrFaceBorder::Get(face)->GetFlatBorder().IsInside({at.GetU(), at.GetV()})) {
    doubt += place.vertex ? place.vertex->GetMathPoint().DistanceTo(point)
                          : place.edge->GetCurve()->EvalPoint(place.onEdge).DistanceTo(point);
  }
  constexpr double kExact = 0.01;
  // Below a hundredth of the resolution the doubt counts as 0, so that rounding does not decide
  // which crossing goes first. With a resolution of 0.001, 0.000008 becomes 0 and 0.00002 stays.
  crossings_.push_back({number, edge, face, point, {sides[0], sides[1]}, doubt < kExact * resolution_ ? 0 : doubt});
}

void VyrContactFinder::UniteFar(int first, int second) {
  const int main = nodes_.GetMain(first), other = nodes_.GetMain(second);
  if (main == other) return;
  // The reach must cover the node that is taken in, so it is widened before the union. For points
  // 0.03 apart and a resolution of 0.001 it becomes at least 0.031.
  nodes_[main].reach = std::max(nodes_[main].reach, nodes_[main].point.DistanceTo(nodes_[other].point) + resolution_);
  nodes_.Unite(main, other);
}

bool VyrContactFinder::RunTogether(const VyrEdge& first, const VyrEdge& second, const VyrMathPoint& from,
                                   const VyrMathPoint& to) const {
  // Points on the straight line between the two places are projected onto both edges. If the feet
  // are farther apart than the resolution at one of them, the edges have parted in between.
  return std::ranges::all_of(std::array{0.25, 0.5, 0.75}, [&](double part) {
    const VyrMathPoint between = from + (to - from) * part;
    return VyrGetFootOn(first, between).DistanceTo(VyrGetFootOn(second, between)) <= resolution_;
  });
}

// Edges that leave a corner close together may be reported to meet again a little way off. Returns
// the corner such a node belongs to, or -1. A node at a vertex or inside a face on either side is
// a place of its own.
int VyrContactFinder::FindCornerBefore(int node) const {
  const VyrContactNode& own = nodes_[node];
  if (own.sides[0].vertex || own.sides[1].vertex || !own.sides[0].edge || !own.sides[1].edge) return -1;
  constexpr double kFarthest = 50;  // in resolutions
  // A piece that leads from the node to somewhere else needs the node as its end, so the node is
  // kept then. A node without pieces passes this test.
  const auto leadsOnlyTo = [&](int corner) {
    return std::ranges::all_of(pieces_, [&](const Piece& piece) {
      const int ends[] = {nodes_.GetMain(piece.nodes[0]), nodes_.GetMain(piece.nodes[1])};
      return (ends[0] != node || ends[1] == corner) && (ends[1] != node || ends[0] == corner);
    });
  };
  for (const int k : {0, 1}) {
    const VyrEdge &edge = *own.sides[k].edge, &other = *own.sides[1 - k].edge;
    VyrVertex* ends[2];
    edge.GetVertices(ends[0], ends[1]);
    for (const VyrVertex* const end : ends) {
      if (!end) continue;
      for (const int corner : nodes_.FindOn(k, end)) {
        const VyrContactSide& there = nodes_[corner].sides[1 - k];
        const bool isOnOther = there.vertex ? there.vertex->IsBounding(&other) : there.edge == &other;
        const VyrMathPoint& point = nodes_[corner].point;
        // With a resolution of 0.001 the corner may be at most 0.05 away. Corners already united
        // are skipped, since UniteFar is to receive a main node.
        if (nodes_[corner].main >= 0 || !isOnOther || point.DistanceTo(own.point) > kFarthest * resolution_) continue;
        if (RunTogether(edge, other, point, own.point) && leadsOnlyTo(corner)) return corner;
      }
    }
  }
  return -1;
}

void VyrContactFinder::MakeNodesOfCrossings() {
  // Stable, so crossings of equal doubt keep the order in which they were found. From here on
  // nodes runs parallel to crossings_, and the last loop below relies on that, so neither may be
  // reordered.
  std::ranges::stable_sort(crossings_, {}, &Crossing::doubt);
  std::map<std::pair<const VyrVertex*, const VyrFace*>, int> atPoles;  // only looked up
  std::map<int, int> passages;
  std::vector<int> nodes;
  for (const Crossing& it : crossings_) {
    const int node = nodes.emplace_back(nodes_.Add(it.point, it.sides[0], it.sides[1]));
    NoteOnSurfaces(it.operand, it.edge, it.face, node);
    // The first crossing of a passage leaves its node in the map, and later ones are united with
    // that node although they lie a gap apart.
    if (it.passage >= 0) UniteFar(passages.emplace(it.passage, node).first->second, node);
    const VyrVertex* const vertex = it.sides[it.operand].vertex;
    if (vertex && IsAtPole(it.operand, it.edge, *vertex)) atPoles.emplace(std::pair(vertex, it.face), node);
  }
  // Waits until the crossings all have nodes, because a corner can come later in the sorted order
  // than the node that belongs to it.
  for (int node = 0; node < nodes_.Size(); ++node) {
    if (nodes_[node].main >= 0) continue;
    if (const int corner = FindCornerBefore(node); corner >= 0) UniteFar(corner, node);
  }
  for (std::size_t i = 0; i < crossings_.size() && !atPoles.empty(); ++i) {
    const Crossing& it = crossings_[i];
    VyrVertex* ends[2];
    it.edge->GetVertices(ends[0], ends[1]);
    for (const VyrVertex* const end : ends) {
      const auto known = atPoles.find({end, it.face});
      // Near a pole an edge may be found to cross the face again beside its end. If it stays on
      // the surface from the end to the crossing, both are one contact, and the node at the pole
      // takes the other in.
      if (known == atPoles.end() || !StaysOnFace(it, *end)) continue;
      const int pole = nodes_.GetMain(known->second), node = nodes_.GetMain(nodes[i]);
      if (pole == node) break;
      nodes_[pole].isCorner = true;
      UniteFar(pole, node);
      break;
    }
  }
}

// Of a surface beside the edge.
bool VyrContactFinder::IsAtPole(int number, const VyrEdge* edge, const VyrVertex& vertex) const {
  return std::ranges::any_of(GetFacesBeside(number, edge), [&](const VyrFace* face) {
    const VyrSurface& surface = *face->GetSurface();
    if (!surface.IsClosedU() && !surface.IsClosedV()) return false;
    VyrSurParam at;
    VyrMathVector du, dv;
    surface.GetParam(vertex.GetMathPoint(), at);
    surface.EvalFirstDerivatives(at, du, dv);
    // The derivative times the period is about the length of one turn at this place. At a
    // derivative of 0.0001 and a period of 6.28 that is 0.000628, below a resolution of 0.001, so
    // the turn has shrunk to a point.
    return (surface.IsClosedU() && du.Norm() * surface.GetPeriod(1) < resolution_) ||
           (surface.IsClosedV() && dv.Norm() * surface.GetPeriod(2) < resolution_);
  });
}

// The crossing may be at most ten resolutions from the end, and the curve between them must keep
// to the surface. The face's borders are not looked at here.
bool VyrContactFinder::StaysOnFace(const Crossing& crossing, const VyrVertex& end) const {
  constexpr double kFarthest = 10;  // in resolutions
  if (end.GetMathPoint().DistanceTo(crossing.point) > kFarthest * resolution_) return false;
  VyrCrvParam at;
  if (!end.GetParamOnEdge(crossing.edge, at)) return false;
  const VyrEdgeCurve* const curve = crossing.edge->GetCurve();
  const double from = at.GetParam(), to = crossing.sides[crossing.operand].onEdge.GetParam();
  return RunsAlong(*curve, from, to, *crossing.face->GetSurface(), resolution_);
}

// Files the node under the surface of each face beside the edge, paired with the crossed face's
// surface. Operand 0's surface comes first whichever operand the edge is from, so both directions
// share one key. An edge without faces files nothing.
void VyrContactFinder::NoteOnSurfaces(int number, const VyrEdge* edge, const VyrFace* face, int node) {
  for (VyrFace* const neighbour : GetFacesBeside(number, edge)) {
    VyrSurface *const own = neighbour->GetSurface(), *const other = face->GetSurface();
    nodesOfSurfaces_[number == 0 ? Surfaces(own, other) : Surfaces(other, own)].push_back(node);
  }
}

// An edge may also bound faces that are not in the operand; FindSense leaves those out. Callers
// such as NoteOnSurfaces and IsAtPole use the surfaces of the result without a check.
VyrListPtrVyrFace VyrContactFinder::GetFacesBeside(int number, const VyrEdge* edge) const {
  VyrListPtrVyrCell cells;
  edge->GetBoundedCells(nullptr, cells);
  VyrListPtrVyrFace faces;
  for (VyrCell* const cell : cells) {
    if (FindSense(number, cell)) faces.Append(static_cast<VyrFace*>(cell));
  }
  return faces;
}

// Edge curves that hold the edge's curve and its images on the face's surface: more than one where it runs over a pole.
std::vector<VyrContactFinder::Tied> VyrContactFinder::TieToSurface(VyrEdge* edge, VyrFace* face,
                                                                   const VyrCrvLimits& limits, double gap) const {
  VyrEdgeCurve* const curve = edge->GetCurve();
  VyrSurface* const surface = face->GetSurface();
  // A curve that already has its p-curve on this surface needs no projection and is returned with
  // the limits as given.
  if (VyrPCurve* const pcurve = curve->GetPCurve(surface)) return {{curve, pcurve, limits}};
  VyrSurLimits around;
  face->GetParamLimits(around);
  const std::unique_ptr<VyrProjectionCrvSur> image(
      VyrCreateProjection(into_->GetFactory(), configuration_, curve, limits, surface, VyrWiden(*surface, around)));
  image->SetLayDownMode(gap == 0);
  std::vector<Tied> all;
  image->BeginningCurve();
  while (image->NextCurve()) {
    VyrPCurve* const pcurve = image->GetPCurve();
    const std::unique_ptr<VyrEdgeCurveComputation> tie(
        VyrCreateEdgeCurveComputation(into_->GetFactory(), configuration_, curve, pcurve));
    VyrCrvParam from, to;
    image->GetCurveParams(1, from, to);
    const VyrCrvLimits whole = pcurve->GetLimits();
    tie->SetLimits(from, to, whole.GetLow(), whole.GetHigh());
    // The curve and its image may be a gap apart, which the tolerance has to allow for: a
    // resolution of 0.001 and a gap of 0.05 give 0.052. An image that gets no edge curve is
    // missing from the result.
    tie->SetTolerance(2 * resolution_ + gap);
    tie->Run();
    if (VyrEdgeCurve* const tied = tie->GetEdgeCurve()) all.push_back({tied, pcurve, {from, to}});
  }
  return all;
}

void VyrContactFinder::FollowStretch(int number, VyrEdge* edge, VyrFace* face, const VyrCrvLimits& limits) {
  // Noted before the trimming, so the entry covers the stretch on the surface even where it lies
  // outside the face.
  lying_[{edge, face->GetSurface()}].push_back(limits);
  for (const Tied& tied : TieToSurface(edge, face, limits)) FollowTied(number, edge, face, tied);
}

// Trims the image by the face's borders and makes a piece of each part that is not outside. Along
// a border the piece rests on the border edge instead of the face, and faces of the edge on the
// same surface are noted as coinciding.
void VyrContactFinder::FollowTied(int number, VyrEdge* edge, VyrFace* face, const Tied& tied) {
  VyrEdgeCurve* const curve = tied.curve;
  VyrPCurve* const pcurve = tied.pcurve;
  // Faces of the edge that share the other one's surface coincide with it beside the edge.
  VyrPCurve* ownPCurve = nullptr;
  VyrFewList<VyrFace*, 2> coplanar;
  for (VyrFace* const neighbour : GetFacesBeside(number, edge)) {
    if (!ownPCurve) ownPCurve = edge->GetPCurve(neighbour);
    VyrSurface* const own = neighbour->GetSurface();
    if (own == face->GetSurface() || own->IsSameSurface(face->GetSurface())) coplanar.push_back(neighbour);
  }

  const VyrCrvParam start = curve->ConvertParam(tied.limits.GetLow(), pcurve),
                    end = curve->ConvertParam(tied.limits.GetHigh(), pcurve);
  std::vector<VyrFaceTrimmer::Stop> touches;
  const auto addNode = [&](const VyrFaceTrimmer::Stop& stop) {
    const VyrCrvParam at(stop.at, pcurve);
    const VyrMathPoint point = pcurve->EvalPoint(at);
    VyrContactSide sides[2];
    // The tied curve can differ from the edge's own one, so the parameter is converted to the
    // latter before the side is made.
    sides[number] = MakeSide(edge, point, curve->ConvertParam(at, edge->GetCurve()));
    sides[1 - number] = MakeSide(face, stop.place, pcurve->EvalSurParam(at));
    const int node = nodes_.Add(point, sides[0], sides[1]);
    NoteOnSurfaces(number, edge, face, node);
    return node;
  };
  const VyrCrvLimits whole = edge->GetLimits();
  // Tells for each end whether the stretch stops inside the edge. The trimmer treats such an end
  // more loosely, since no vertex of the edge marks it.
  const bool isPart[] = {tied.limits.GetLow().GetParam() > whole.GetLow().GetParam(),
                         tied.limits.GetHigh().GetParam() < whole.GetHigh().GetParam()};
  VyrFaceTrimmer trimmer(face);
  trimmer.LoosenEnds(isPart[0], isPart[1]);
  if (isPart[0] || isPart[1]) trimmer.SetWhole(curve);
  for (const VyrFaceTrimmer::Piece& part : trimmer.Trim(pcurve, start.GetParam(), end.GetParam(), &touches)) {
    if (part.position == 1) continue;
    Piece piece{curve, 0, 0, {addNode(part.start), addNode(part.end)}, {}, {}};
    piece.from = curve->ConvertParam({part.start.at, pcurve}, curve).GetParam();
    piece.to = curve->ConvertParam({part.end.at, pcurve}, curve).GetParam();
    // The p-curve may run against the edge curve. Parameters and nodes are swapped together, say
    // from 5 to 2 into 2 to 5, because nodes[0] has to stay the node at from; FindSideInside
    // depends on it.
    if (piece.from > piece.to) {
      std::swap(piece.from, piece.to);
      std::swap(piece.nodes[0], piece.nodes[1]);
    }
    piece.supports[number] = edge;
    piece.supports[1 - number] = part.along ? static_cast<VyrCell*>(part.along) : face;
    piece.pcurves[number] = ownPCurve;
    piece.pcurves[1 - number] = pcurve;
    // This is the index the piece gets if AddPiece appends it. If the size is still the same
    // afterwards nothing was appended, and no rim entry may point there.
    const int found = static_cast<int>(pieces_.size());
    AddPiece(piece);
    for (VyrFace* const own : coplanar) {
      // Along a border edge, two faces on one surface may lie on opposite sides and merely touch.
      // They coincide beside the edge only if both lie on the same side of it.
      if (part.position == 1 || (part.along && !AreOnOneSide(*edge, *own, *part.along, *face))) continue;
      VyrFace *const first = number == 0 ? own : face, *const second = number == 0 ? face : own;
      NoteCoincidence(first, second);
      if (found == static_cast<int>(pieces_.size())) continue;
      rimPieces_[{static_cast<int>(first->GetTag()), static_cast<int>(second->GetTag())}].push_back(found);
    }
  }
  // The border is touched at these stops without a part of the edge necessarily lying there, so
  // they get nodes but no piece.
  for (const VyrFaceTrimmer::Stop& touch : touches) addNode(touch);
}

std::optional<VyrMathVector> VyrContactFinder::FindWayInto(const VyrFace& face, const VyrEdge& border,
                                                           const VyrMathPoint& point) {
  const short side = border.GetSideInFace(&face);
  VyrSurParam at;
  VyrMathVector normal, along;
  if (std::abs(side) != 1 || !face.GetSurface()->GetParam(point, at) || !face.EvalNormal(at, normal)) return {};
  if (!border.GetTangent(VyrFindFootOn(border, point), along)) return {};
  // The cross product lies in the face at right angles to the border, and side turns it inward. A
  // normal of (0,0,1) and a tangent of (1,0,0) give (0,1,0), or (0,-1,0) for side -1. If side is
  // neither 1 nor -1, or a normal or tangent cannot be had, the result is empty.
  return (normal ^ along) * side;
}

// Of two edges that run together, each on the border of a face: whether the faces lie beside them the same way.
bool VyrContactFinder::AreOnOneSide(const VyrEdge& edge, const VyrFace& face, const VyrEdge& other,
                                    const VyrFace& otherFace) {
  VyrCrvParam middle;
  middle.SetParam(0.5, edge.GetLimits());
  const VyrMathPoint point = edge.GetCurve()->EvalPoint(middle);
  const std::optional<VyrMathVector> own = FindWayInto(face, edge, point), there = FindWayInto(otherFace, other, point);
  // The directions are compared at the middle of the first edge. If one is unknown the faces count
  // as lying on the same side, so a coincidence is noted in doubt.
  return !own || !there || *own * *there > 0;
}

// Faces on one surface lie on each other: the first one on the second one, with the relative sense.
void VyrContactFinder::NoteCoincidence(VyrFace* first, VyrFace* second) const {
  // The normals are compared at a point inside the first face: side is 1 if they agree and -1 if
  // they are opposed. The link is stored with the first face, and nothing is noted if a point or
  // normal cannot be had.
  VyrSurParam inner, at;
  VyrMathVector own, other;
  if (!first->GetInnerParam(inner) || !first->EvalNormal(inner, own)) return;
  second->GetSurface()->GetParam(first->GetSurface()->EvalPoint(inner), at);
  if (!second->EvalNormal(at, other)) return;
  VyrLyingLink link;
  link.cell = first;
  link.support = second;
  link.side = own * other > 0 ? 1 : -1;
  first->GetLyingLinks().Add(link);
}

// ---- Wires against wires

void VyrContactFinder::CrossWires() {
  const auto isShared = [&](int i) { return operands_[0].edges[i + 1] == operands_[1].edges[i + 1]; };
  for (const auto& [i, j] : operands_[0].edgeTree.FindPairs(operands_[1].edgeTree, resolution_)) {
    // For edges 2 and 5 that both operands hold at the same index, the pairs (2,5) and (5,2) mean
    // the same two edges. The first is handled and the second skipped.
    if (j < i && isShared(i) && isShared(j)) continue;  // met already, the other way round
    VyrEdge *const first = operands_[0].edges[i + 1], *const second = operands_[1].edges[j + 1];
    if (first != second && first->GetCurve() && second->GetCurve()) CrossWireEdges(first, second);
  }
}

// A face of the common shell on whose surface both edges have a p-curve.
VyrFace* VyrContactFinder::FindCommonFace(VyrEdge* first, VyrEdge* second, VyrPCurve*& onFirst,
                                          VyrPCurve*& onSecond) const {
  // The first face that fits is taken. When null is returned onFirst may still hold a p-curve of
  // the last face tried, so the caller has to go by the face.
  for (VyrFace* const face : commonFaces_) {
    onFirst = first->GetCurve()->GetPCurve(face->GetSurface());
    onSecond = onFirst ? second->GetCurve()->GetPCurve(face->GetSurface()) : nullptr;
    if (onSecond) return face;
  }
  return nullptr;
}

// Edges that leave a common vertex the same way are met once more where they part.
bool VyrContactFinder::IsContactOfSharedVertex(VyrEdge* const (&edges)[2], const VyrMathPoint& point) const {
  return std::ranges::any_of(std::array{edges[0]->GetStartVertex(), edges[0]->GetEndVertex()}, [&](VyrVertex* vertex) {
    return vertex && vertex->IsBounding(edges[1]) && RunTogether(*edges[0], *edges[1], vertex->GetMathPoint(), point);
  });
}

bool VyrContactFinder::IsInGapOfSharedVertex(VyrEdge* const (&edges)[2], const VyrMathPoint& point) const {
  return std::ranges::any_of(std::array{edges[0]->GetStartVertex(), edges[0]->GetEndVertex()}, [&](VyrVertex* vertex) {
    if (!vertex || !vertex->IsBounding(edges[1])) return false;
    const VyrMathPoint corner = vertex->GetMathPoint();
    // The gap is measured on these two edges alone, from where their curves end to the vertex. A
    // contact within its room belongs to the vertex the edges share.
    double gap = 0;
    for (const VyrEdge* const edge : edges) {
      if (const VyrPointOnEdgeCurve* const end = vertex->GetPointOnEdge(edge))
        gap = std::max(gap, end->GetMathPoint().DistanceTo(corner));
    }
    return corner.DistanceTo(point) < nodes_.GetRoomInGap(gap);
  });
}

// With a common face the two p-curves on its surface are intersected in place of the edges' own
// curves. Parameters are converted back to the edge curves wherever a side or a piece is made.
void VyrContactFinder::CrossWireEdges(VyrEdge* first, VyrEdge* second) {
  VyrEdge* const edges[2] = {first, second};
  VyrEdgeCurve* const curves[2] = {first->GetCurve(), second->GetCurve()};
  VyrPCurve* pcurves[2] = {nullptr, nullptr};
  VyrFace* const face = FindCommonFace(first, second, pcurves[0], pcurves[1]);
  VyrCurve* used[2];
  VyrCrvLimits limits[2];
  for (const int k : {0, 1}) {
    used[k] = face ? static_cast<VyrCurve*>(pcurves[k]) : curves[k];
    limits[k] = curves[k]->ConvertLimits(edges[k]->GetLimits(), used[k]);
  }
  const auto addNode = [&](const VyrCrvParam(&at)[2], bool endsStretch) {
    const VyrMathPoint point = used[0]->EvalPoint(at[0]);
    VyrContactSide sides[2];
    for (const int k : {0, 1}) sides[k] = MakeSide(edges[k], point, curves[k]->ConvertParam(at[k], curves[k]));
    // With the first edge at a vertex, the contact is shared if the second edge is at the same
    // one. Elsewhere it counts as shared if the edges run together from a common vertex up to it.
    const bool isShared = sides[0].vertex ? sides[0].vertex == sides[1].vertex : IsContactOfSharedVertex(edges, point);
    // -1 tells that the contact was left out. The end of a stretch that is kept gets its node even
    // at a shared vertex, since the piece needs both ends.
    if (ignoresShared_ && !endsStretch && (isShared || IsInGapOfSharedVertex(edges, point))) return -1;
    const int node = nodes_.Add(point, sides[0], sides[1]);
    if (face && linksToFaces_) commonFaceOf_[node] = face;
    return node;
  };

  const std::unique_ptr<VyrIntersectionCrvCrv> crossing(
      VyrCreateIntersection(into_->GetFactory(), configuration_, used[0], used[1]));
  for (const int k : {0, 1}) crossing->SetLimits(limits[k], k + 1);
  crossing->Run();
  crossing->BeginningPoint();
  while (crossing->NextPoint()) addNode({crossing->GetCurveParam(1), crossing->GetCurveParam(2)}, false);
  crossing->BeginningCurve();
  while (crossing->NextCurve()) {
    VyrCrvParam from[2], to[2];
    for (const int k : {0, 1}) crossing->GetCurveParams(k + 1, from[k], to[k]);
    const std::unique_ptr<VyrEdgeCurveComputation> tie(
        VyrCreateEdgeCurveComputation(into_->GetFactory(), configuration_, curves[0], curves[1]));
    tie->SetLimits(curves[0]->ConvertParam(from[0], curves[0]), curves[0]->ConvertParam(to[0], curves[0]),
                   curves[1]->ConvertParam(from[1], curves[1]), curves[1]->ConvertParam(to[1], curves[1]));
    tie->SetTolerance(2 * resolution_);
    tie->Run();
    VyrEdgeCurve* const common = tie->GetEdgeCurve();
    // Ends count as those of a stretch only if a common curve came out and stretches are wanted.
    // Otherwise they are treated like single points and can be left out at a shared vertex, and
    // then no piece is made below.
    const bool isKept = common && keepsStretches_;
    const int start = addNode(from, isKept), end = addNode(to, isKept);
    if (!common || start < 0 || end < 0) continue;
    Piece piece{common,
                common->ConvertParam(from[0], common).GetParam(),
                common->ConvertParam(to[0], common).GetParam(),
                {start, end},
                {first, second},
                {}};
    if (piece.from > piece.to) {
      std::swap(piece.from, piece.to);
      std::swap(piece.nodes[0], piece.nodes[1]);
    }
    AddPiece(piece);
  }
}
