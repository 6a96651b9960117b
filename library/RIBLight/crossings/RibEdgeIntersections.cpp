// Where the tracks of a rib meet one edge.
#include <algorithm>
#include <cstdlib>
#include <numeric>

#include "CellGaps.h"
#include "CellSupports.h"
#include "NewTopoProtectedUtilities.h"
#include "RibTopology.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrBoxedBlendUtilities.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIntersectRib.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathPoint.h"
#include "VyrMemVertMerger.h"
#include "VyrPoint.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrTopRib.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

namespace {

// Takes over an array from the C heap and frees it; the cells themselves stay. With a count of 0
// the pointer may be null.
template <class T>
VyrListPtr<T> TakeArray(T** cells, int count) {
  VyrListPtr<T> list;
  for (int i = 0; i < count; ++i) list.Append(cells[i]);
  std::free(cells);
  return list;
}

// Gives the cell of the reference that carries the cell, or null if one of the two is missing, so
// callers can pass vertices that do not exist.
VyrCell* GetCarrier(VyrTopologicalOperator& op, VyrCell* cell, VyrCell* reference) {
  return cell && reference ? AdvGetCellSupport(&op, cell, reference, nullptr, nullptr, nullptr) : nullptr;
}

// The vertex's own point on the edge, or a new one.
VyrPointOnEdgeCurve* GetPointOn(VyrEdge* edge, VyrVertex* vertex, const VyrCrvParam& at) {
  if (VyrPointOnEdgeCurve* const point = vertex->GetPointOnEdge(edge)) return point;
  return edge->GetFactory()->CreatePointOnEdgeCurve(edge->GetCurve(), edge->GetCurve(), at);
}

// Tells whether some cell in the body is bounded by both vertices.
bool ShareEdge(VyrVertex* a, VyrVertex* b, VyrBody* body) {
  VyrListPtrVyrCell edges, others;
  a->GetBoundedCells(body, edges);
  b->GetBoundedCells(body, others);
  return std::any_of(edges.begin(), edges.end(), [&](VyrCell* edge) { return others.Locate(edge) != 0; });
}

// Both vertices lie on the link, each as an end of a track on its face.
bool MeetOnLink(VyrSoftwareConfiguration* configuration, VyrBody* body, VyrCell* link, VyrVertex* const (&ends)[2],
                VyrFace* const (&faces)[2]) {
  if (VyrAs<VyrVertex>(link)) return true;
  double gap = 0, baseGap = 0;
  // On an edge the two ends must have a gap that can be computed. If it exceeds the resolution
  // they still meet, unless a cell joins them: then they are two separate places.
  return ComputeGap(configuration, ends[0], link, faces[0], ends[1], link, faces[1], gap, baseGap, nullptr, nullptr,
                    nullptr) &&
         (gap <= body->GetFactory()->GetResolution() || !ShareEdge(ends[0], ends[1], body));
}

// Asks the stored supports and not the geometry: a vertex that merely lies close by does not
// count.
bool VertexLiesOn(const VyrVertex* vertex, const VyrVertex* carrier) {
  VyrListPtrVyrCell carriers;
  VyrTopologicalOperator::GetAllCellSupports(vertex, carriers);
  return carriers.Locate(carrier) != 0;
}

}  // namespace

// A parameter already stored with the vertex comes first; the position on the curve is computed
// when there is none. False for a null vertex or when both ways fail, and param is then not to be
// used.
bool VyrIntersectRib::GetParamOn(VyrEdge* edge, VyrVertex* vertex, VyrCrvParam& param) {
  return vertex && (vertex->GetParamOnEdge(edge, param) || edge->GetCurve()->GetParam(vertex->GetMathPoint(), param));
}

// Returns the index of the cutting vertex that is also an end of the track, or -1. Index 1 wins if
// both are. Null vertices are skipped, as they would match a track without an end.
int VyrIntersectRib::FindTouchedVertex(const Track& track) const {
  for (const int end : {1, 0}) {
    VyrVertex* const vertex = cuttingVertices_[end];
    if (vertex && (track.ends[0] == vertex || track.ends[1] == vertex)) return end;
  }
  return -1;
}

// Goes along the first stretch nuplet by nuplet, collects solutions, reduces them per nuplet and
// then along the rib, and turns the rest into contacts. contacts and indices grow together: the
// same position belongs to one solution.
void VyrIntersectRib::WithEdge(VyrListPtrVyrSupContact& contacts, VyrRawCollint& indices) {
  const Stretch& stretch = stretches_[0];
  if (VyrIsMissing({stretch.rib, cuttingEdge_}) || VyrIsMissing({stretch.rib->GetMacroTool()})) return;
  Solutions solutions;
  bool isConfused = false;
  int side = 0;
  for (const Step& step : Walk(stretch)) {
    Track track;
    if (!ReadTrack(stretch, step, track) || track.edge == cuttingEdge_) continue;
    const int touched = FindTouchedVertex(track);
    // After a confused nuplet the next track counts as touching even without a shared vertex, and
    // side keeps the value of the last real touch. This lets a confusion run on over several
    // nuplets.
    const bool isTouching =
        touched >= 0 || (isConfused && VyrIsAtLevel(GetConfiguration(), VyrKroVersionLevel_Fillet_R17SP2));
    if (touched >= 0) side = touched;
    isConfused = isTouching && sameRib_ && step.nuplet != cuttingNuplet_ && WithEdgeInConfusion(step, track, side);
    if (isConfused) continue;

    // Solutions from this position on belong to the current nuplet; the choice below needs the
    // border between them and the earlier ones.
    const std::size_t first = solutions.size();
    VyrListPtrVyrEdge confusion;
    // On the same face the edges can cross. On different faces they can meet just where both lie
    // on a common link.
    if (track.face == cuttingBase_) {
      IntersectOnFace(step, track, solutions, confusion);
    } else if (!isTouching && !onlySameSupport_) {
      IntersectOnLink(step, track, solutions);
    }
    if (cuttingIndex_ && !(isTouching && sameRib_) && !onlySameSupport_) IntersectInGap(step, track, solutions);
    ChooseOnNuplet(track, first, confusion, solutions);
    // With a direction the walk ends at the first nuplet that has a solution; without one it goes
    // through the whole stretch.
    if (!solutions.empty() && stretch.direction) break;
  }
  ChooseAlongRib(solutions);
  if (defaultVertexMerge_) {
    MergeAndContact(solutions, contacts, indices);
    return;
  }
  for (const Solution& solution : solutions) {
    // Without merging, the links are the two edges themselves, even if the vertex lies at an end
    // of one.
    contacts.Append(CreateContacts(solution, cuttingEdge_, solution.step.nuplet->GetTrack(stretch.support)));
    indices.Append(solution.step.index);
  }
}

// ---- Solutions on one nuplet

void VyrIntersectRib::IntersectOnFace(const Step& step, const Track& track, Solutions& solutions,
                                      VyrListPtrVyrEdge& confusion) {
  VyrTopologicalOperator& op = GetOperator();
  VyrCell *const cuttingCarrier = GetCarrier(op, cuttingEdge_, cuttingBase_), *const trackCarrier = GetCarrier(
                                                                                  op, track.edge, cuttingBase_);
  // Both edges must lie on the base or on its border. If one does not, a crossing is looked for
  // just when those outside the face are wanted.
  const bool isOnFace = cuttingCarrier && trackCarrier;
  VyrListPtrVyrVertex found;
  if (!isOnFace) {
    if (!searchForOut_) return;
    IntersectOutEdges(cuttingBase_, cuttingEdge_, track.edge, found);
  } else if (cuttingCarrier != trackCarrier || !VyrAs<VyrEdge>(cuttingCarrier) ||
             !VyrIsAtLevel(GetConfiguration(), VyrKroVersionLevel_HoldCurveChamfer) ||
             !IntersectOnCommonEdge(track.edge, found)) {
    // The general way also serves when the special one for a common border edge does not apply or
    // finds nothing.
    int count = 0, edgeCount = 0;
    VyrVertex** vertices = nullptr;
    VyrEdge** edges = nullptr;
    op.IntersectCuttingEdges(cuttingBase_, cuttingEdge_, track.edge, count, &vertices, !searchForTangent_,
                             confusionManagement_, &edgeCount, &edges);
    // The operator hands over both arrays, and they are freed here even if no vertex was found.
    found = TakeArray(vertices, count);
    confusion = TakeArray(edges, edgeCount);
  }

  const VyrListPtrVyrVertex invalid = FindInvalidSolutions(step, track, found, confusion);
  for (VyrVertex* const vertex : found) {
    // A vertex found on an earlier nuplet can turn up again, and must not become a second
    // solution.
    const bool isKnown = std::any_of(solutions.begin(), solutions.end(),
                                     [&](const Solution& solution) { return solution.vertex == vertex; });
    if (!isKnown && !invalid.Locate(vertex)) solutions.push_back({vertex, step});
  }
  for (VyrVertex* const vertex : invalid) {
    // The edges go before their vertex is dropped. The loop runs backwards because a removal moves
    // the later positions.
    for (int i = confusion.Size(); i > 0; --i) {
      if (!vertex->IsBounding(confusion[i])) continue;
      op.DestroyEdge(confusion[i], 0, nullptr, true);
      confusion.RemovePosition(i);
    }
    // The vertex may have become a solution on an earlier nuplet, and must not remain there once
    // it is dropped.
    std::erase_if(solutions, [&](const Solution& solution) { return solution.vertex == vertex; });
    Drop(vertex);
  }
}

// Takes charge of a vertex just created: it becomes a solution or is dropped, so callers must not
// touch it afterwards.
void VyrIntersectRib::AddIfNew(VyrVertex* vertex, const Step& step, const CommonPlace& place, Solutions& solutions) {
  if (IsNewMeeting(vertex, false, place)) {
    solutions.push_back({vertex, step});
  } else {
    Drop(vertex);
  }
}

// An edge on its face, with what its ends lie on. Side 0 is the cutting edge, side 1 the track.
struct VyrIntersectRib::LinkedSide {
  VyrEdge* edge;
  VyrFace* face;
  VyrVertex* ends[2];
  // What carries each end, or null for an end that is missing, has no carrier or lies beside a
  // gap.
  VyrCell* links[2]{};
  // The edge that the whole side runs along; null if it lies within a face or is carried by
  // nothing.
  VyrEdge* carrier = nullptr;
};

void VyrIntersectRib::IntersectOnLink(const Step& step, const Track& track, Solutions& solutions) {
  VyrTopologicalOperator& op = GetOperator();
  LinkedSide sides[2] = {{cuttingEdge_, cuttingBase_, {cuttingVertices_[0], cuttingVertices_[1]}},
                         {track.edge, track.face, {track.ends[0], track.ends[1]}}};
  const CommonPlace nuplets = GetPlace({}, step, track);
  for (LinkedSide& side : sides) {
    side.carrier = VyrAs<VyrEdge>(GetCarrier(op, side.edge, side.face));
    for (const int end : {0, 1}) {
      // End 0 asks for the side before and end 1 for the side behind, as -1 and 1. A cutting edge
      // with direction -1 swaps them to 1 and -1.
      const int sense = &side == sides && cuttingDirection_ == -1 ? -1 : 1;
      // Such an end keeps a null link, which rules it out in both searches below.
      if (gaps_->IsBeside(nuplets.on[&side == sides ? 1 : 0], end ? sense : -sense)) continue;
      // A link cell given for the cutting edge takes precedence over the one that the operator
      // would find.
      side.links[end] =
          &side == sides && cuttingLinkCells_[end] ? cuttingLinkCells_[end] : GetCarrier(op, side.ends[end], side.face);
    }
  }
  const auto isInFace = [&](VyrCell* cell) { return cell && (cell == track.face || cell->IsBounding(track.face)); };
  // Unless the cutting edge or one of its ends rests on the track's face or its border, the two
  // sides have nothing in common.
  if (!isInFace(sides[0].carrier) && !isInFace(sides[0].links[0]) && !isInFace(sides[0].links[1])) return;
  // The border is searched just when no pair of ends has met; otherwise the same meeting could be
  // found twice.
  if (!MeetAtEnds(sides, step, track, solutions)) MeetAlongBorder(sides, step, track, solutions);
}

// Tries the four pairs of ends. A pair meets if both ends rest on the same link and have a
// parameter on their edges.
bool VyrIntersectRib::MeetAtEnds(const LinkedSide (&sides)[2], const Step& step, const Track& track,
                                 Solutions& solutions) {
  VyrTopologicalOperator& op = GetOperator();
  VyrBody* const body = GetBody();
  bool hasMet = false;
  for (const int a : {0, 1}) {
    for (const int b : {0, 1}) {
      VyrVertex *const cutting = sides[0].ends[a], *const end = sides[1].ends[b];
      VyrCell* const link = sides[0].links[a];
      // Place 0 belongs to the cutting edge and place 1 to the track; MeetAlongBorder keeps to the
      // same order. A rejected pair overwrites them too.
      VyrCrvParam &onCutting = intersectionParams_[0], &onTrack = intersectionParams_[1];
      if (!cutting || !end || !link || link != sides[1].links[b] || !GetParamOn(track.edge, end, onTrack) ||
          !GetParamOn(cuttingEdge_, cutting, onCutting) ||
          !MeetOnLink(GetConfiguration(), body, link, {cutting, end}, {cuttingBase_, track.face})) {
        continue;
      }
      VyrVertex* const vertex = body->CreateVertex();
      // The new vertex gets a point on each edge, so that it has a place on both curves before it
      // is declared as cutting the two ends.
      vertex->JoinPoint(GetPointOn(track.edge, end, onTrack));
      vertex->JoinPoint(GetPointOn(cuttingEdge_, cutting, onCutting));
      op.SetCutting(cuttingBase_, cutting, vertex);
      op.SetCutting(track.face, end, vertex);
      AddIfNew(vertex, step, GetPlace(vertex->GetMathPoint(), step, track), solutions);
      // This counts even if AddIfNew has dropped the vertex as already known, so the border is not
      // searched for it again.
      hasMet = true;
    }
  }
  return hasMet;
}

// Covers an end of one side that touches the other side between its ends, where both rest on the
// same border edge. Both roles are tried, first with the cutting edge as the side that runs along.
void VyrIntersectRib::MeetAlongBorder(const LinkedSide (&sides)[2], const Step& step, const Track& track,
                                      Solutions& solutions) {
  VyrTopologicalOperator& op = GetOperator();
  VyrBody* const body = GetBody();
  for (const int s : {0, 1}) {
    const LinkedSide &along = sides[s], &other = sides[1 - s];
    VyrCrvParam start, end;
    if (!along.carrier || !GetParamOn(along.carrier, along.ends[0], start) ||
        !GetParamOn(along.carrier, along.ends[1], end)) {
      continue;
    }
    // An edge can run against its carrier, so the interval is put in rising order before the
    // comparison.
    if (end < start) std::swap(start, end);
    for (const int j : {0, 1}) {
      VyrCrvParam between;
      VyrCrvParam &at = intersectionParams_[s], &onOther = intersectionParams_[1 - s];
      // The end must lie strictly inside. On a stretch from 2 to 7, an end at 4 meets it, while 2
      // and 7 themselves are meetings of ends and do not count here.
      if (!other.ends[j] || other.links[j] != along.carrier || !GetParamOn(along.carrier, other.ends[j], between) ||
          between <= start || end <= between || !GetParamOn(along.edge, other.ends[j], at) ||
          !GetParamOn(other.edge, other.ends[j], onOther)) {
        continue;
      }
      VyrVertex* const vertex = body->CreateVertex();
      VyrPointOnEdgeCurve* const point = GetPointOn(along.edge, other.ends[j], at);
      vertex->JoinPoint(point);
      vertex->JoinPoint(GetPointOn(other.edge, other.ends[j], onOther));
      // The side that runs along is cut inside the edge, at the new point; the other side is cut
      // at its end vertex.
      op.SetCutting(along.face, along.edge, 2, vertex, point);
      op.SetCutting(other.face, other.ends[j], vertex);
      AddIfNew(vertex, step, GetPlace(vertex->GetMathPoint(), step, track), solutions);
    }
  }
}

// Creates one vertex for each place where the two nuplets can meet around a gap. A side is either
// cut on its track or, if the place lies over the gap, at its end vertex.
void VyrIntersectRib::IntersectInGap(const Step& step, const Track& track, Solutions& solutions) {
  const CommonPlace nuplets = GetPlace({}, step, track);
  // The order matches the places: 0 is the track, 1 the cutting edge.
  VyrVertex* const ends[] = {track.ends[1], cuttingNuplet_->GetEndVertex(1, stretches_[1].support)};
  for (const CommonPlace& place : gaps_->FindPlaces(nuplets.on[0], nuplets.on[1])) {
    VyrVertex* const vertex = GetBody()->CreateVertex();
    // On this side of the gap or on the other one.
    VyrPoint* points[] = {nullptr, nullptr};
    double distances[2];
    for (const int i : {0, 1}) {
      const PlaceOnRib& on = place.on[i];
      distances[i] = on.track->GetCurve()->EvalPoint(on.at).DistanceTo(place.point);
      // Over a gap the end vertex can have several points, one of which may lie nearer to the
      // place than the curve does. Without a nearer one, points[i] stays null.
      const VyrPoint* const all = on.overGap && ends[i] ? ends[i]->GetPoint() : nullptr;
      for (int k = 1; all && k <= all->GetNbPoints(); ++k) {
        const double distance = all->GetPoint(k)->GetMathPoint().DistanceTo(place.point);
        if (distance < distances[i]) distances[i] = distance, points[i] = all->GetPoint(k);
      }
    }
    // The side with the nearer point joins first: distances of 0.02 and 0.005 put the cutting edge
    // in front. If they are equal, the track comes first.
    const int nearest = distances[1] < distances[0] ? 1 : 0;
    for (const int i : {nearest, 1 - nearest}) {
      const PlaceOnRib& on = place.on[i];
      if (on.overGap && ends[i]) {
        if (points[i]) vertex->JoinPoint(points[i]);
        vertex->JoinPoint(GetPointOn(on.track, ends[i], on.at));
        GetOperator().SetCutting(on.face, ends[i], vertex);
        continue;
      }
      VyrPointOnEdgeCurve* const point =
          vertex->GetFactory()->CreatePointOnEdgeCurve(on.track->GetCurve(), on.track->GetCurve(), on.at);
      vertex->JoinPoint(point);
      GetOperator().SetCutting(on.face, on.track, 2, vertex, point);
    }
    AddIfNew(vertex, step, place, solutions);
  }
}

// ---- Choice among several

std::vector<int> VyrIntersectRib::KeepBest(VyrEdge* edge, int side, std::size_t first, bool withConfused,
                                           const Solutions& solutions) {
  VyrListPtrVyrVertex vertices;
  for (const Solution& solution : solutions) vertices.Append(solution.vertex);
  // Room for every candidate from first on, so there must be at least one; the callers see to
  // that.
  std::vector<int> kept(solutions.size() - first);
  int count = 1;
  // Positions count from 1 here. With first = 2 and five solutions, 3 to 5 are offered, and an
  // answer of 4 becomes index 3 below. Without a place for the count, one result is taken.
  KeepOnlyBestVertexOnEdge(GetBody(), GetConfiguration(), nullptr, edge, vertices, side, nullptr,
                           static_cast<int>(first) + 1, vertices.Size(), kept.data(), withConfused ? &count : nullptr,
                           true);
  kept.resize(count);
  for (int& position : kept) --position;
  return kept;
}

// Keeps, from first on, the solution nearest to the point, and destroys the vertices of the
// others. It needs at least one candidate there. Squared distances are enough, as just their order
// counts.
void VyrIntersectRib::KeepNearest(const VyrMathPoint& point, std::size_t first, Solutions& solutions) {
  const auto begin = solutions.begin() + static_cast<std::ptrdiff_t>(first);
  const auto nearest = std::min_element(begin, solutions.end(), [&](const Solution& a, const Solution& b) {
    return a.vertex->GetMathPoint().SquareDistanceTo(point) < b.vertex->GetMathPoint().SquareDistanceTo(point);
  });
  std::iter_swap(begin, nearest);
  for (auto other = begin + 1; other != solutions.end(); ++other) GetOperator().DestroyVertex(other->vertex);
  solutions.resize(first + 1);
}

void VyrIntersectRib::ChooseOnNuplet(const Track& track, std::size_t first, VyrListPtrVyrEdge& confusion,
                                     Solutions& solutions) {
  const int direction = stretches_[0].direction;
  // Nothing demands a choice: no vertex to be near to, and no direction on either side.
  const bool keepsAll = !vertexForSelection_ && !cuttingDirection_ && !direction;
  const bool isG2 = solutions.size() == first + 2 && confusion.Size() == 1 &&
                    stretches_[0].rib->GetMacroTool()->IsFilletG2SectionType() &&
                    VyrIsAtLevel(GetConfiguration(), VyrKroVersionLevel_Fillet_SelfIntG2Ribbon);
  const int touched = isG2 ? FindTouchedVertex(track) : -1;
  // The edges are handed on with their solutions, which remain as they are. On the other ways the
  // edges are destroyed, as nobody takes them over.
  if (touched < 0 && keepsAll && confusionManagement_) {
    confusionEdges_.Append(confusion);
    return;
  }
  for (VyrEdge* const edge : confusion) GetOperator().DestroyEdge(edge, 0, nullptr, true);
  if (solutions.size() <= first + 1) return;
  if (touched >= 0) {
    KeepNearest(cuttingVertices_[touched]->GetMathPoint(), 0, solutions);
  } else if (vertexForSelection_) {
    KeepNearest(vertexForSelection_->GetMathPoint(), first, solutions);
  } else if (!keepsAll) {
    // The first one on the way along what has a direction.
    const std::vector<int> kept = cuttingDirection_
                                      ? KeepBest(cuttingEdge_, -stretches_[1].direction, first, false, solutions)
                                      : KeepBest(track.edge, -track.orientation * direction, first, false, solutions);
    // Here at least one of the two directions is set, so KeepBest had a sense to go by. The kept
    // solution may be the first itself.
    solutions[first] = solutions[kept.front()];
    solutions.resize(first + 1);
  }
}

// Reduces the solutions of the whole walk to one when the cutting edge has a direction. Otherwise
// they remain as they are.
void VyrIntersectRib::ChooseAlongRib(Solutions& solutions) {
  if (solutions.size() < 2 || !cuttingDirection_) return;
  const int order = stretches_[0].nupletOrder;
  // Several results, the best and those confused with it, are asked for just when the nuplet order
  // is 1 or -1, as the order then decides between them.
  const std::vector<int> kept =
      KeepBest(cuttingEdge_, -stretches_[1].direction, 0, order == 1 || order == -1, solutions);
  const int wanted = VyrComplementairesFixed(GetConfiguration()) ? -order : order;
  Solution best = solutions[kept.front()];
  for (std::size_t i = 1; i < kept.size(); ++i) {
    Solution other = solutions[kept[i]];
    // With wanted at 1, a best index of 3 and another of 5, the difference is 2, so 5 becomes the
    // best and the vertex at 3 is destroyed. With -1 it is the other way round. Equal indices keep
    // the earlier result.
    if ((other.step.index - best.step.index) * wanted >= 1) std::swap(best, other);
    GetOperator().DestroyVertex(other.vertex);
  }
  solutions = {best};
}

// ---- Contacts

VyrSupContact* VyrIntersectRib::CreateContacts(const Solution& solution, VyrCell* cuttingLink,
                                               VyrCell* trackLink) const {
  const int support = stretches_[0].support;
  VyrTopRibNuplet& nuplet = *solution.step.nuplet;
  // A contact is an array of two, first the cutting edge and then the track; FollowMerges relies
  // on this. It passes to the caller, and has to be released as an array.
  auto* const pair = new VyrSupContact[2];
  pair[0].Set(solution.vertex, cuttingLink, cuttingEdge_, cuttingBase_, VyrSupContact::kOnLink, false);
  pair[1].Set(solution.vertex, trackLink, nuplet.GetTrack(support), nuplet.GetSupp(support)->GetSuppCell(),
              VyrSupContact::kOnLink, false);
  return pair;
}

void VyrIntersectRib::MergeAndContact(const Solutions& solutions, VyrListPtrVyrSupContact& contacts,
                                      VyrRawCollint& indices) {
  // The merger records the old and new vertices over the whole loop, and FollowMerges needs that
  // record at the end.
  VyrMemVertMerger merger(&GetOperator());
  const int support = stretches_[0].support;
  for (const Solution& solution : solutions) {
    VyrVertex* vertex = solution.vertex;
    // Of two vertices that become one in a gap, that beside the solution keeps its point.
    const VyrMathPoint place = vertex->GetMathPoint();
    // Compares with the place where the solution was found, even after vertex has changed. With a
    // resolution of 0.001, an end 0.0005 away is not farther and takes over; one 0.01 away is
    // merged into the vertex.
    const auto isFarther = [&](const VyrVertex* end) {
      return end->GetMathPoint().DistanceTo(place) >
             vertex->GetMathPoint().DistanceTo(place) + vertex->GetFactory()->GetResolution();
    };
    VyrTopRibNuplet& nuplet = *solution.step.nuplet;
    const VyrCell* const face = nuplet.GetSupp(support)->GetSuppCell();
    bool isCuttingEnd = false, isTrackEnd = false;
    for (const int side : {-1, 1}) {
      VyrVertex* const end = nuplet.GetEndVertex(side, support);
      // Ends that do not carry the vertex are left alone, however near they are.
      if (!end || end == vertex || !VertexLiesOn(vertex, end)) continue;
      if (isFarther(end)) {
        merger.Merge(vertex, end, false, 0);
      } else {
        merger.Merge(end, vertex, false, 0);
        // The first argument of Merge is the vertex that remains, so the work goes on with the
        // end.
        vertex = end;
      }
      isTrackEnd = true;
    }
    // The ends are taken by reference: when one is merged away, the cutting vertex has to change
    // with it, or later solutions would use a vertex that is gone.
    for (VyrVertex*& end : cuttingVertices_) {
      if (!end || end == vertex || !VertexLiesOn(vertex, end)) continue;
      // A vertex on the border of the track's face must not be given up for an end that does not
      // bound that face, even if the end is near enough.
      const bool staysInFace =
          VyrIsAtLevel(GetConfiguration(), VyrKroVersionLevel_Relim_Compl_DiffDomains_DuplicConfSupp) &&
          vertex->IsBounding(face) && !end->IsBounding(face);
      if (staysInFace || isFarther(end)) {
        merger.Merge(vertex, end, false, 0);
        end = vertex;
      } else {
        merger.Merge(end, vertex, false, 0);
        vertex = end;
      }
      isCuttingEnd = true;
    }
    // The survivor must not itself have been merged away, or the contacts would refer to a vertex
    // that no longer counts.
    if (merger.GetOldVertices().Locate(vertex)) throw QuillonInternalError(QuillonFault::Inconsistent);
    // A merge can leave the same cutting declared more than once on the vertex; without a merge
    // there is nothing to tidy.
    if (isCuttingEnd || isTrackEnd) NewTopoProtectedUtilities::EliminateCuttingRedondancies(vertex);

    VyrCell *const track = nuplet.GetTrack(support), *const end = vertex;
    // At an end the link is the common vertex, elsewhere the edge itself.
    contacts.Append(
        CreateContacts({vertex, solution.step}, isCuttingEnd ? end : cuttingEdge_, isTrackEnd ? end : track));
    indices.Append(solution.step.index);
    // Both end contacts of the nuplet are reset, whether or not the solution lies at an end.
    for (const int side : {-1, 1}) nuplet.SetContactType(side, VyrSupContact::kEmpty, support);
  }

  // This waits until all solutions are done, because a later merge can replace a vertex that an
  // earlier contact already names.
  FollowMerges(merger, contacts);
}

// Applies the merges one after another. If a became b and b became c, a contact on a moves to b in
// the first round and on to c in the second, so the order of the record must be kept.
void VyrIntersectRib::FollowMerges(VyrMemVertMerger& merger, const VyrListPtrVyrSupContact& contacts) {
  const VyrListPtrVyrVertex &old = merger.GetOldVertices(), &present = merger.GetNewVertices();
  for (int i = 1; i <= old.Size(); ++i) {
    for (VyrSupContact* const pair : contacts) {
      if (!pair || pair[0].GetEndVertex() != old[i]) continue;
      for (const int k : {0, 1}) {
        // The link changes just if it was the old vertex; an edge as link stays.
        VyrCell* const link = pair[k].GetLinkCell() == old[i] ? present[i] : pair[k].GetLinkCell();
        pair[k].Set(present[i], link, pair[k].GetTrackCell(), pair[k].GetBaseCell(), pair[k].GetContactType(),
                    pair[k].IsConfusedLinkCell());
      }
    }
    // Below this level the contacts are brought up to date, but the ribs are not told.
    if (!VyrIsAtLevel(GetConfiguration(), VyrKroVersionLevel_Fillet_SupContactBuffer)) continue;
    VyrListPtrVyrTopRib ribs{stretches_[0].rib};
    // The two stretches can belong to one rib, and that rib may also be among those to
    // synchronize. Adding it once avoids telling it twice of the same change.
    if (stretches_[1].rib) ribs.AppendIfAbsent(stretches_[1].rib);
    for (VyrTopRib* const rib : ribsToSynchronize_) ribs.AppendIfAbsent(rib);
    for (VyrTopRib* const rib : ribs) rib->NotifyCellChange(present[i], old[i]);
  }
}
