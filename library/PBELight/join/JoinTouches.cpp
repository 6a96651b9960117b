/*
 * Regroups faces where closed shells meet within the tolerance along an edge, then settles which
 * edges and vertices stay one there. Borders sorted round each place go through the layer order to
 * the search for matter, whose senses choose the new pairs, so these steps can't change places.
 * After that, edges of different skins that run together are tested for solids sunk into each
 * other, and held together from there on. At the end vertices with a gap are split by rounds of
 * faces. The steps share the cells and change them in place, so each sees what the one before
 * left.
 */
#include "JoinTouches.h"

#include <algorithm>
#include <map>
#include <optional>
#include <set>
#include <unordered_map>

#include "JoinCells.h"
#include "SunkSolids.h"
#include "TurnedGroups.h"
#include "VyrBlade.h"
#include "VyrExtHybAssemble.h"
#include "VyrFace.h"
#include "VyrFaceLayers.h"
#include "VyrFaceLocator.h"
#include "VyrHybNewFaceBounding.h"
#include "VyrKroVersionLevels.h"
#include "VyrMatterLocator.h"
#include "VyrPCurve.h"
#include "VyrPointTree.h"
#include "VyrSideBySide.h"
#include "VyrSurface.h"

namespace {

// The face where it leaves its border, at a part of the way along that. Turned, the edge runs the other way.
std::optional<VyrBlade> MakeBlade(const VyrHybNewFaceBounding& border, int number, short turn, double ratio) {
  // Gives nothing where the border has no VyrPCurve or the surface no normal, so callers must cope
  // without a blade. The derivative is brought by the sense of the curve to the direction of the
  // edge, and by turn to that of the edge it is compared with. The side changes with turn as well,
  // since left becomes right when an edge is walked the other way.
  short orientation = 1, sense = 1;
  VyrCrvParam start, end, place;
  const VyrSurface* const surface = border.GetFace()->GetSurface(&orientation);
  const auto* const pcurve = dynamic_cast<const VyrPCurve*>(border.GetCurveAndLimits(&sense, &start, &end));
  if (!pcurve) return std::nullopt;
  place.SetParam(ratio, start, end);
  const VyrSurParam at = pcurve->EvalSurParam(place);
  VyrMathVector normal, along = pcurve->EvalFirstDerivative(place) * (sense * turn);
  along.Normalize();
  if (!surface->EvalNormal(at, normal)) return std::nullopt;
  return VyrBlade(number, static_cast<short>(border.GetSide() * turn), *surface, at, normal * orientation, along);
}

// Judges by one inner point of the face: its foot on the other surface must be within the
// tolerance, and in the other face or on its border. A large face may have its inner point beside
// a small one that lies on it, so HaveOrder asks both ways.
bool LiesOn(const VyrHybNewFace& face, const VyrHybNewFace& other, double tolerance) {
  VyrSurParam middle, foot;
  if (!static_cast<const VyrFace*>(face.GetOriginCell())->GetInnerParam(middle)) return false;
  const VyrMathPoint place = face.GetSurface()->EvalPoint(middle);
  const VyrSurface* const surface = other.GetSurface();
  return surface->GetParam(place, foot) && surface->EvalPoint(foot).DistanceTo(place) <= tolerance &&
         VyrLocateInFace(static_cast<const VyrFace*>(other.GetOriginCell()), foot).position < 1;
}

// Whether a face at one edge and one at the other pass the test.
template <class Test>
bool HaveFaces(const VyrHybNewEdge& a, const VyrHybNewEdge& b, Test test) {
  return std::ranges::any_of(a.GetFaceBorders(), [&](const VyrHybNewFaceBounding* one) {
    return std::ranges::any_of(b.GetFaceBorders(), [&](const VyrHybNewFaceBounding* other) {
      return test(*one->GetFace(), *other->GetFace());
    });
  });
}

}  // namespace

// The vertex is read from the edge at each call and not stored, so a Way stays good when the
// vertices of its edge are merged or replaced.
VyrHybNewVertex* JoinTouches::Way::GetFrom() const {
  return isTurned ? edge->GetEndVertex() : edge->GetStartVertex();
}

VyrHybNewVertex* JoinTouches::Way::GetTo() const {
  return isTurned ? edge->GetStartVertex() : edge->GetEndVertex();
}

// Tags count from 1: the face stands at tag - 1 in GetFaces, and tables by tag need one entry more
// than there are faces.
int JoinTouches::Place::Use::GetFace() const {
  return border->GetFace()->GetTag();
}

void JoinTouches::Run() {
  if (std::vector<Place> places = FindPlaces(); !places.empty()) {
    // Must come before FindMatter, which relates each face to its neighbour round the edge: two
    // faces on each other in the wrong order would give it wrong neighbours.
    SortLayers(places);
    const std::vector<int> senses = FindMatter(places);
    for (const Place& place : places) {
      if (!place.isShared) PairAnew(place, senses);
    }
  }
  KeepSunkSolidsTogether();
  // Where sharing is allowed, vertices with a gap keep all their rounds of faces. Otherwise the
  // loop below takes the number of vertices beforehand, since PartVertex appends to the same list.
  if (MayShareWithGap()) return;
  // Those that come new are whole.
  for (std::size_t i = 0, count = cells_.GetVertices().size(); i < count; ++i) PartVertex(*cells_.GetVertices()[i]);
}

std::vector<std::vector<VyrHybNewVertex*>> JoinTouches::FindSpots() const {
  constexpr std::size_t kLeastOfTwoRounds = 4;
  const double tolerance = cells_.GetJoin().GetTolerance();
  std::vector<std::vector<VyrHybNewVertex*>> spots;
  std::vector<VyrHybNewVertex*> vertices;
  std::vector<VyrMathPoint> at;
  for (const auto& vertex : cells_.GetVertices()) {
    if (vertex->IsRemoved()) continue;
    vertices.push_back(vertex.get());
    at.push_back(vertex->GetBarycenter());
  }
  const VyrPointTree tree(at);
  std::vector<int> near;
  for (std::size_t i = 0; i < vertices.size(); ++i) {
    VyrHybNewVertex* const vertex = vertices[i];
    const VyrHybNewVertex::Edges& edges = vertex->GetEdges();
    const auto isBetweenMore = [](const VyrHybNewEdge* edge) { return edge->GetFaceBorders().size() > 2; };
    // Each of two rounds needs two edges, so a vertex with three edges of two faces each is passed
    // over. One edge with more than two faces is enough to look closer, however few edges there
    // are.
    if (edges.size() < kLeastOfTwoRounds && std::ranges::none_of(edges, isBetweenMore)) continue;
    std::vector<VyrHybNewVertex*>& spot = spots.emplace_back(1, vertex);
    VyrMathBox box;
    box.AddInside(at[i]);
    tree.Find(box, tolerance, near);
    for (const int k : near) {
      // The box only narrows the search, and CanMergeWith decides. The vertex itself is found as
      // well, but already stands first in its spot.
      if (vertices[k] != vertex && vertex->CanMergeWith(vertices[k], tolerance)) {
        spot.push_back(vertices[k]);
      }
    }
  }
  return spots;
}

std::vector<JoinTouches::Place> JoinTouches::FindPlaces() const {
  const auto mayTouch = [](const VyrHybNewEdge* edge) {
    // An initial edge takes part only while it has a single border; others may have any number. A
    // closed edge has no two ends by which ways could be compared.
    return !edge->IsRemoved() && !edge->IsClosed() && (!edge->IsInitialEdge() || edge->GetFaceBorders().size() == 1);
  };
  std::vector<std::vector<VyrHybNewVertex*>> spots = FindSpots();
  std::vector<Place> places;
  const int stamp = cells_.TakeStamp();
  // Goes by index because spots grows in the loop, which also rules out keeping references into it
  // past the push_back below.
  for (std::size_t i = 0; i < spots.size(); ++i) {
    std::vector<Way> ways;
    bool hasGap = false;
    for (VyrHybNewVertex* vertex : spots[i]) {
      hasGap |= HasGap(*vertex);
      for (VyrHybNewEdge* edge : vertex->GetEdges()) {
        // Turned where needed, so that each way leads away from the spot. The stamp passes over
        // edges that a place already has, as they can be reached again from their far ends.
        if (!edge->IsVisited(stamp) && mayTouch(edge)) ways.push_back({edge, edge->GetEndVertex() == vertex});
      }
    }
    for (const Way& first : ways) {
      if (first.edge->IsVisited(stamp)) continue;
      Place place;
      std::ranges::copy_if(ways, std::back_inserter(place.ways), [&](const Way& way) {
        return way.edge == first.edge || (!way.edge->IsVisited(stamp) && RunTogether(first, way));
      });
      std::size_t nbFaces = 0;
      for (const Way& way : place.ways) nbFaces += way.edge->GetFaceBorders().size();
      // Two edges with two faces each give 4 and pass, one edge with three faces gives 3 and
      // doesn't. Matter and void take turns round a place, which can't work out with an odd number
      // of faces.
      if (nbFaces < 4 || nbFaces % 2 == 1) continue;
      place.isShared = place.ways.size() == 1 && (!hasGap || MayShareWithGap());
      std::vector<VyrHybNewVertex*> ends;
      for (const Way& way : place.ways) {
        way.edge->Visit(stamp);
        if (std::ranges::find(ends, way.GetTo()) == ends.end()) ends.push_back(way.GetTo());
      }
      // If the far ends are several vertices, they become a spot of their own, and the search
      // follows the touch along its next edges.
      if (ends.size() > 1) spots.push_back(ends);
      SortAround(place);
      if (!place.around.empty()) places.push_back(place);
    }
  }
  // Shared places only help others to find matter. With none but these there is nothing to pair,
  // and Run skips the costly steps.
  if (std::ranges::all_of(places, &Place::isShared)) places.clear();
  return places;
}

bool JoinTouches::RunTogether(const Way& a, const Way& b) const {
  // The tangents at the near ends must be less than a right angle apart and the far ends one
  // vertex or able to merge. These cheap tests go first, as the comparison of the curves below is
  // the last word.
  if (a.edge->GetTangentAt(a.GetFrom()) * b.edge->GetTangentAt(b.GetFrom()) <= 0) return false;
  if (a.GetTo() != b.GetTo() && !a.GetTo()->CanMergeWith(b.GetTo(), cells_.GetJoin().GetTolerance())) return false;
  VyrHybCommonPart part;
  // The common part is dropped here. PairAnew and HoldTogether compute it again when they really
  // merge.
  return VyrHybNewEdge::CreateMergeEcrv(cells_.GetMerges().GetOrCreateMergeFilter(1, 0), a.edge, 0, b.edge, 0, part,
                                        false);
}

void JoinTouches::SortAround(Place& place) {
  std::vector<Place::Use> uses;
  std::vector<VyrBlade> blades;
  for (const Way& way : place.ways) {
    // Relative to the first way: if that one is turned, another turned way counts as 1. All sides
    // and directions in the place thus refer to the first edge.
    const short turn = way.isTurned == place.ways.front().isTurned ? 1 : -1;
    for (VyrHybNewFaceBounding* border : way.edge->GetFaceBorders()) {
      const bool isSlit =
          std::ranges::any_of(uses, [&](const Place::Use& use) { return use.border->GetFace() == border->GetFace(); });
      const std::optional<VyrBlade> blade = MakeBlade(*border, static_cast<int>(blades.size()), turn, 0.5);
      // One face that comes twice, or one border without a blade, gives up the whole place: around
      // is still empty then, and FindPlaces drops it.
      if (isSlit || !blade) return;
      uses.push_back({border, blade->side, {}});
      blades.push_back(*blade);
    }
  }
  // Each blade carries its index in uses as its number, and by this the sorted blades find their
  // borders again below.
  VyrBlade::Sort(blades, 0.25 * place.ways.front().edge->GetMinRoughLength());
  for (const VyrBlade& blade : blades) {
    place.around.push_back(uses[blade.face]);
    place.around.back().inwards = blade.inwards;
  }
}

bool JoinTouches::LeaveTogether(const Place::Use& a, const Place::Use& b) const {
  // Compares the directions at the middle of the edge first. Faces that part soon after, such as a
  // plane and a cylinder that touch, pass this and are told apart by RunsBeside, up to a quarter
  // of the edge's length: for a length of 8 the reach is 2.
  if ((a.inwards - b.inwards).Norm() >= VyrBlade::kSameAngle) return false;
  const auto makeBlade = [](const Place::Use& use) {
    // The turn isn't stored but follows from both sides. Border side -1 with turn -1 was stored as
    // side 1, and 1 * -1 gives the turn -1 again.
    return MakeBlade(*use.border, use.GetFace(), static_cast<short>(use.side * use.border->GetSide()), 0.5);
  };
  const std::optional<VyrBlade> one = makeBlade(a), other = makeBlade(b);
  const double reach = 0.25 * a.border->GetEdge()->GetMinRoughLength();
  return one && other && one->RunsBeside(*other, reach, cells_.GetJoin().GetTolerance());
}

void JoinTouches::SortLayers(std::vector<Place>& places) const {
  std::unordered_map<const VyrHybNewEdge*, std::vector<Place::Use>> touching;
  for (const Place& place : places) {
    // These are copies, so the swaps at the end don't change the surroundings that the comparison
    // of layers sees.
    for (const Way& way : place.ways) touching[way.edge] = place.around;
  }
  const auto getFace = [&](int tag) -> const VyrHybNewFace& { return *cells_.GetFaces()[tag - 1]; };
  const auto getAround = [&](const VyrHybNewFaceBounding& own) {
    // At an edge of a place the faces of all its edges count as neighbours, though they aren't
    // connected yet. Elsewhere the edge's own borders do.
    if (const auto found = touching.find(own.GetEdge()); found != touching.end()) return found->second;
    std::vector<Place::Use> around;
    for (VyrHybNewFaceBounding* const border : own.GetEdge()->GetFaceBorders()) {
      around.push_back({border, border->GetSide(), {}});
    }
    return around;
  };
  const auto getBorder = [&](int tag) {
    std::vector<VyrFaceLayers::Around> all;
    for (const VyrHybNewFaceBounding* const own : getFace(tag).GetBorders()) {
      std::vector<Place::Use> uses = getAround(*own);
      // The border's own face goes to the front, where the check after the loop expects it; the
      // others keep their order.
      std::ranges::stable_partition(uses, [own](const Place::Use& use) { return use.border == own; });
      for (const double ratio : {0.5, 0.1, 0.9}) {
        VyrFaceLayers::Around around;
        for (const auto& [border, side, inwards] : uses) {
          const auto turn = static_cast<short>(side * border->GetSide());
          // A turned border is measured from its other end, so that all blades of one sample stand
          // at about the same spot: 0.1 becomes 0.9.
          const auto blade = MakeBlade(*border, border->GetFace()->GetTag(), turn, turn == 1 ? ratio : 1 - ratio);
          if (blade) around.push_back(*blade);
        }
        // Blades of neighbours may be missing, but a sample without its own face in front is
        // dropped.
        if (!around.empty() && around.front().face == tag) all.push_back(std::move(around));
      }
    }
    return all;
  };
  VyrFaceLayers layers(
      [&](int tag) -> const VyrFace& { return *static_cast<const VyrFace*>(getFace(tag).GetOriginCell()); }, getBorder,
      cells_.GetJoin().GetTolerance());
  for (Place& place : places) {
    for (std::size_t i = 0; i < place.around.size(); ++i) {
      Place::Use &use = place.around[i], &next = place.around[(i + 1) % place.around.size()];
      // A face that is swapped onwards meets its next neighbour in the following step. The last is
      // compared with the first, since the order is a ring.
      if (LeaveTogether(use, next) && layers.Compare(use.GetFace(), use.side, next.GetFace(), next.side) < 0) {
        std::swap(use, next);
      }
    }
  }
}

std::vector<int> JoinTouches::FindMatter(const std::vector<Place>& places) const {
  std::set<const VyrHybNewEdge*> touching;
  TurnedGroups groups(static_cast<int>(cells_.GetFaces().size()) + 1);
  std::vector<int> doubtful;
  const auto join = [&](int a, short sideA, int b, short sideB) {
    // Sense times side must change its sign from one face to the next round an edge. Sides 1 and
    // -1 thus give 1, the same sense for both faces, while sides 1 and 1 give -1. If the join
    // fails, the group is in doubt and gets no sense.
    if (!groups.Join(a, b, -sideA * sideB)) doubtful.push_back(a);
  };
  for (const Place& place : places) {
    for (const Way& way : place.ways) touching.insert(way.edge);
  }
  for (const auto& edge : cells_.GetEdges()) {
    if (edge->IsRemoved() || touching.contains(edge.get())) continue;
    const VyrHybNewEdge::Borders& borders = edge->GetFaceBorders();
    // An odd number of faces can't separate matter from void, so their groups are given up. Edges
    // with four or more faces outside the places tell nothing about neighbours and join nothing.
    if (borders.size() % 2 == 1) {
      for (const VyrHybNewFaceBounding* border : borders) doubtful.push_back(border->GetFace()->GetTag());
    }
    if (borders.size() != 2 || borders[0]->GetFace() == borders[1]->GetFace()) continue;
    join(borders[0]->GetFace()->GetTag(), borders[0]->GetSide(), borders[1]->GetFace()->GetTag(),
         borders[1]->GetSide());
  }
  for (const Place& place : places) {
    for (std::size_t i = 0; i < place.around.size(); ++i) {
      const Place::Use &use = place.around[i], &next = place.GetNext(i);
      join(use.GetFace(), use.side, next.GetFace(), next.side);
    }
  }

  std::map<int, std::vector<VyrMatterLocator::Skin>> skins;
  // Done after the last join, since joining can change the group that a face belongs to. Only
  // groups that take part in a place are looked at, and one doubtful face drops its whole group.
  for (const Place& place : places) skins[groups.Find(place.around.front().GetFace())];
  for (const int face : doubtful) skins.erase(groups.Find(face));
  for (const auto& face : cells_.GetFaces()) {
    const auto skin = face->IsRemoved() ? skins.end() : skins.find(groups.Find(face->GetTag()));
    if (skin == skins.end()) continue;
    skin->second.push_back(
        {static_cast<VyrFace*>(face->GetOriginCell()), static_cast<short>(groups.GetTurn(face->GetTag()))});
  }
  std::vector<int> senses(cells_.GetFaces().size() + 1);
  std::map<int, int> looks;
  for (const auto& [group, skin] : skins) looks[group] = VyrMatterLocator(skin).TryToLookFromAfar();
  for (int face = 1; face < static_cast<int>(senses.size()); ++face) {
    const auto look = looks.find(groups.Find(face));
    // The look holds for the group, the turn brings it to the single face. Faces of groups without
    // a look keep 0, for which PairAnew finds no matter.
    if (look != looks.end()) senses[face] = look->second * groups.GetTurn(face);
  }
  return senses;
}

void JoinTouches::PairAnew(const Place& place, const std::vector<int>& senses) {
  // Vertices that met elsewhere may have taken short edges with them.
  if (std::ranges::any_of(place.around, [](const Place::Use& use) { return use.border->IsDetached(); })) return;
  std::vector<std::pair<VyrHybNewFaceBounding*, VyrHybNewFaceBounding*>> pairs;
  for (std::size_t i = 0; i < place.around.size(); ++i) {
    const Place::Use &use = place.around[i], &next = place.GetNext(i);
    // With products of 1, -1, 1, -1 round the edge, faces 0 and 1 become a pair, and 2 and 3. With
    // -1, 1, -1, 1 these are 1 and 2, and 3 with 0 across the end of the list.
    const bool isMatterBetween = senses[use.GetFace()] * use.side > 0;
    const VyrHybNewEdge* const edge = use.border->GetEdge();
    // Two borders alone on one edge are already the pair wanted, and taking them apart would gain
    // nothing.
    const bool isPair = edge == next.border->GetEdge() && edge->GetFaceBorders().size() == 2;
    if (isMatterBetween && !isPair) pairs.emplace_back(use.border, next.border);
  }
  if (pairs.empty()) return;
  const Way& first = place.ways.front();
  // All ways get the same two end vertices first, so that edges of any two of them can be merged
  // whole afterwards.
  for (const Way& way : place.ways) {
    if (way.GetFrom() != first.GetFrom()) first.GetFrom()->Absorb(way.GetFrom());
    if (way.GetTo() != first.GetTo()) first.GetTo()->Absorb(way.GetTo());
  }
  for (const auto& [a, b] : pairs) {
    for (VyrHybNewFaceBounding* border : {a, b}) {
      VyrHybNewEdge* const edge = border->GetEdge();
      edge->ReleaseInputCell();
      // Each border leaves the edge it had, between the same vertices, and the old edge goes with
      // its last border. Merging waits until all are off, so no pair meets faces of another on its
      // edge.
      VyrHybNewEdge::TakeOff(*border, edge->GetStartVertex(), edge->GetEndVertex());
      if (edge->GetFaceBorders().empty()) edge->Remove(1);
    }
  }
  for (const auto& [a, b] : pairs) {
    VyrHybCommonPart part;
    VyrHybMergeFilters& filter = cells_.GetMerges().GetOrCreateMergeFilter(1, 0);
    // Where no common curve is found, the two borders keep separate edges between common vertices.
    if (VyrHybNewEdge::CreateMergeEcrv(filter, a->GetEdge(), -1, b->GetEdge(), -1, part, true)) {
      a->GetEdge()->MergeWith(b->GetEdge(), part);
    }
  }
}

void JoinTouches::KeepSunkSolidsTogether() {
  const std::vector<Touch> touches = FindTouches();
  std::unordered_map<const VyrHybNewEdge*, std::vector<std::size_t>> touchesOf;
  std::vector<bool> areHeld(touches.size());
  std::vector<VyrHybNewVertex*> held;
  const auto hold = [&](std::size_t i) {
    areHeld[i] = true;
    HoldTogether(touches[i], held);
  };
  VyrSideBySide views;
  std::vector<std::size_t> sunk;
  for (std::size_t i = 0; i < touches.size(); ++i) {
    // All touches are judged before the first is held, because merging changes which faces an edge
    // has and so the answer for its neighbours.
    if (HaveSunk(touches[i], views)) sunk.push_back(i);
    for (const Way& way : {touches[i].a, touches[i].b}) touchesOf[way.edge].push_back(i);
  }
  std::ranges::for_each(sunk, hold);
  // So is all that runs on from there.
  for (std::size_t next = 0; next < held.size(); ++next) {
    const VyrHybNewVertex* const vertex = held[next];
    // Works on a copy of the edges, since holding a touch changes the list at the vertex. The
    // outer loop goes by index because held grows meanwhile.
    for (const VyrHybNewEdge* edge : VyrHybNewVertex::Edges(vertex->GetEdges())) {
      const auto found = touchesOf.find(edge);
      if (found == touchesOf.end()) continue;
      for (const std::size_t i : found->second) {
        const auto& [a, b] = touches[i];
        if (areHeld[i] || a.edge->IsRemoved() || b.edge->IsRemoved()) continue;
        // One common end is enough, but it must be the same end of both ways.
        const bool runsOn =
            (a.GetFrom() == vertex && b.GetFrom() == vertex) || (a.GetTo() == vertex && b.GetTo() == vertex);
        if (runsOn) hold(i);
      }
    }
  }
}

void JoinTouches::HoldTogether(const Touch& touch, std::vector<VyrHybNewVertex*>& held) {
  const auto& [a, b] = touch;
  // An earlier touch may have merged either edge away.
  if (a.edge->IsRemoved() || b.edge->IsRemoved()) return;
  if (a.GetFrom() != b.GetFrom()) a.GetFrom()->Absorb(b.GetFrom());
  if (a.GetTo() != b.GetTo()) a.GetTo()->Absorb(b.GetTo());
  // Taken after the vertices are merged, so these are the ones that remain. They are noted even if
  // the edges below don't merge, as further touches can start from them.
  held.push_back(a.GetFrom());
  held.push_back(a.GetTo());
  VyrHybCommonPart part;
  VyrHybMergeFilters& filter = cells_.GetMerges().GetOrCreateMergeFilter(1, 0);
  if (VyrHybNewEdge::CreateMergeEcrv(filter, a.edge, -1, b.edge, -1, part, true)) a.edge->MergeWith(b.edge, part);
}

std::vector<JoinTouches::Touch> JoinTouches::FindTouches() const {
  const double tolerance = cells_.GetJoin().GetTolerance();
  std::vector<VyrHybNewVertex*> vertices;
  std::vector<VyrMathPoint> places;
  for (const auto& vertex : cells_.GetVertices()) {
    if (vertex->IsRemoved()) continue;
    vertices.push_back(vertex.get());
    places.push_back(vertex->GetBarycenter());
  }
  const VyrPointTree tree(places);
  std::vector<Touch> touches;
  std::vector<int> near;
  const auto addAll = [&](VyrHybNewVertex* v, VyrHybNewVertex* w) {
    for (VyrHybNewEdge* a : v->GetEdges()) {
      for (VyrHybNewEdge* b : w->GetEdges()) {
        const Touch touch{{a, a->GetEndVertex() == v}, {b, b->GetEndVertex() == w}};
        const bool isClosed = a->GetFaceBorders().size() > 1 && b->GetFaceBorders().size() > 1;
        // Two that run together come up at both ends, and twice where they share one.
        const Way& lower = a->GetTag() < b->GetTag() ? touch.a : touch.b;
        // Edges 5 and 8 between vertices 2 and 3 come up at both. The lower, 5, leads from 2 to 3
        // at the first and is taken, and from 3 to 2 at the second and is not. At one shared
        // vertex both (5, 8) and (8, 5) come up, and the one with 5 in front is kept. Edges that
        // end where they start fall out, as their tags are equal.
        const bool isFirst = lower.GetFrom()->GetTag() < lower.GetTo()->GetTag() && (v != w || &lower == &touch.a);
        if (isClosed && isFirst && !a->SharesFaceWith(b) && RunTogether(touch.a, touch.b) && HaveOrder(touch))
          touches.push_back(touch);
      }
    }
  };
  for (std::size_t i = 0; i < vertices.size(); ++i) {
    VyrMathBox box;
    box.AddInside(places[i]);
    tree.Find(box, tolerance, near);
    for (const int k : near) {
      // Each pair of vertices is handled once. A vertex is paired with itself only if it has a
      // gap: without one, edges there already meet exactly.
      if (k > static_cast<int>(i) || (k == static_cast<int>(i) && HasGap(*vertices[i])))
        addAll(vertices[i], vertices[k]);
    }
  }
  return touches;
}

bool JoinTouches::HaveOrder(const Touch& touch) const {
  const double tolerance = cells_.GetJoin().GetTolerance();
  // One pair of faces that lie on each other, in either direction, rules the touch out.
  return !HaveFaces(*touch.a.edge, *touch.b.edge, [&](const VyrHybNewFace& a, const VyrHybNewFace& b) {
    return LiesOn(a, b, tolerance) || LiesOn(b, a, tolerance);
  });
}

bool JoinTouches::HaveSunk(const Touch& touch, VyrSideBySide& views) const {
  return HaveFaces(*touch.a.edge, *touch.b.edge, [&](const VyrHybNewFace& a, const VyrHybNewFace& b) {
    // On one surface none reaches through the other.
    return !a.GetSurface()->IsSameSurface(b.GetSurface()) && SunkSolids::HaveSunk(cells_, a, b, views);
  });
}

bool JoinTouches::MayShareWithGap() const {
  const VyrExtHybAssemble& join = cells_.GetJoin();
  // Internal edges count here only when merging them is set to 1 and the level is reached; the
  // other two reasons hold at any level.
  return cells_.GetMerges().GetNbSunkSolids() > 0 || join.GetNonManifoldAllowed_InternalValue() > 1 ||
         (join.GetMergeInternalEdges() == 1 && join.IsAtLevel(VyrKroVersionLevel_Assemble_InternalEdgesOverGaps));
}

bool JoinTouches::HasGap(const VyrHybNewVertex& vertex) const {
  double radius = 0;
  vertex.GetBarycenter(&radius);
  // The diameter counts, not the radius: with a resolution of 0.001, a radius of 0.0004 is no gap,
  // as 0.0008 is below it, but 0.0006 is one.
  return 2 * radius > cells_.GetResolution();
}

void JoinTouches::PartVertex(VyrHybNewVertex& vertex) {
  constexpr int kLeastOfTwoRounds = 4;
  const auto isFree = [](const VyrHybNewEdge* edge) { return edge->GetFaceBorders().size() < 2; };
  // A copy, since the edges are moved to other vertices below. A vertex with any edge of fewer
  // than two faces stays whole, as rounds there wouldn't be closed.
  const VyrHybNewVertex::Edges edges = vertex.GetEdges();
  if (vertex.IsRemoved() || edges.size() < kLeastOfTwoRounds || std::ranges::any_of(edges, isFree)) return;
  if (!HasGap(vertex)) return;
  VyrHashTable<VyrHybNewEdge> around;
  for (VyrHybNewEdge* edge : edges) {
    if (around.Contains(edge)) continue;
    const int first = around.Size() + 1;
    around.Insert(edge);
    // The table is its own queue: its size grows while the loop runs, until no further edge shares
    // a face with one from first on.
    for (int i = first; i <= around.Size(); ++i) {
      for (VyrHybNewEdge* other : edges) {
        if (around.Get(i)->SharesFaceWith(other)) around.Insert(other);
      }
    }
    // The first round keeps the vertex, each later one gets a new vertex. If edges 1 and 2 share
    // faces, and 3 and 4 do, then the second round starts at first = 3, and both its edges move.
    if (first == 1) continue;
    vertex.ReleaseInputCell();
    VyrHybNewVertex* const own = cells_.CreateHVertex(nullptr);
    for (int i = first; i <= around.Size(); ++i) around.Get(i)->VertexChanged(&vertex, own);
  }
}
