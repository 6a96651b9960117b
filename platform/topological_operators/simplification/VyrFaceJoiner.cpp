#include "VyrFaceJoiner.h"

#include <array>
#include <optional>
#include <unordered_map>

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrBoxTree.h"
#include "VyrCanonicalSurface.h"
#include "VyrContactNodes.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrEdgeOnSurface.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFaceArrangement.h"
#include "VyrFaceBorder.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrKroJournalList.h"
#include "VyrLoop.h"
#include "VyrLyingLinks.h"
#include "VyrMathTransformation2D.h"
#include "VyrPCurve.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"

namespace {
// What is missing from a face that runs nearly all the way round may be the gap of a vertex.
constexpr double kWholeTurn = 1e-3;

// The two different faces at an edge; false when there are others.
bool GetFaces(const VyrEdge* edge, const VyrTopology* within, VyrFace*& a, VyrFace*& b) {
  if (edge->GetNbBoundedCells(within) != 2) return false;
  VyrListPtrVyrCell faces;
  edge->GetBoundedCells(within, faces);
  if (faces.Size() != 2) return false;
  a = static_cast<VyrFace*>(faces[1]);
  b = static_cast<VyrFace*>(faces[2]);
  return true;
}

// 1 when both faces look the same way, each with its side on its surface.
short CompareNormals(const VyrFace* a, const VyrFace* b, const VyrEdge* edge) {
  const VyrMathPoint place =
      edge->GetStartVertex() ? edge->GetCurve()->EvalPoint(edge->GetLimits().GetLow()) : VyrMathO;
  VyrMathVector normals[2];
  const VyrFace* const faces[2] = {a, b};
  for (const int i : {0, 1}) {
    VyrSurParam at;
    faces[i]->GetSurface()->GetParam(place, at);
    faces[i]->EvalNormal(at, normals[i]);
  }
  return normals[0] * normals[1] < 0 ? -1 : 1;
}

// What divides a closed surface into the faces of a body runs along its seam, and goes last: so pieces grow together to
// the faces that they were before.
bool RunsAlongSeam(const VyrEdge* edge, const VyrFace* face) {
  const VyrPCurve* const pcurve = edge->GetPCurve(face, edge->GetSideInFace(face));
  const VyrIsoParameter along = pcurve ? pcurve->GetIsoParameter() : VyrIsoNone;
  return (along == VyrIsoU && face->GetSurface()->IsClosedU()) || (along == VyrIsoV && face->GetSurface()->IsClosedV());
}

// The faces lie on one another, on one side of their edge.
bool IsFold(const VyrEdge* edge, const VyrFace* a, const VyrFace* b) {
  return edge->GetSideInFace(a) * edge->GetSideInFace(b) * CompareNormals(a, b, edge) == 1;
}

// The p-curve of an edge that goes over to another surface. Other bodies may have edges on its curve, so that stays as
// it is. Null when no exact image is known.
VyrPCurve* BringOnto(VyrSurface* surface, const VyrPCurve* from, VyrEdge* edge) {
  const VyrEdgeCurve* const curve = edge->GetCurve();
  if (VyrPCurve* const known = curve->GetPCurve(surface)) return known;
  // The curve may go on beyond the edge, where the surface has no room.
  const VyrCrvLimits limits = edge->GetLimits();
  const VyrCrvParam a = curve->ConvertParam(limits.GetLow(), from), b = curve->ConvertParam(limits.GetHigh(), from);
  VyrPCurve* image = nullptr;
  VyrCrvParam start, end;
  if (from->GetImageOn(surface, std::min(a, b), std::max(a, b), image, start, end) != 0) return nullptr;
  if (!VyrTiePCurve(edge, image, image->GetLimits())) throw VyrTopOpIntError(15, "TopOpIntCurveOffEdge");
  return edge->GetCurve()->GetPCurve(surface);
}

// A range of parameters, and the whole turns there, as they lie on another surface of the same shape; false when no map
// is known.
bool MapRange(const VyrSurface* from, const VyrFaceJoiner::Range& range, const VyrSurface* onto,
              VyrFaceJoiner::Range& mapped) {
  VyrMathTransformation2D map;
  if (from != onto && !from->IsSameSurface(onto, nullptr, &map)) return false;
  const auto& [low, high, turn] = range;
  const VyrMathPoint2D a = map * VyrMathPoint2D(low[0], low[1]), b = map * VyrMathPoint2D(high[0], high[1]),
                       c = map * VyrMathPoint2D(low[0], high[1]), d = map * VyrMathPoint2D(high[0], low[1]);
  mapped.low[0] = std::min({a.GetX(), b.GetX(), c.GetX(), d.GetX()});
  mapped.high[0] = std::max({a.GetX(), b.GetX(), c.GetX(), d.GetX()});
  mapped.low[1] = std::min({a.GetY(), b.GetY(), c.GetY(), d.GetY()});
  mapped.high[1] = std::max({a.GetY(), b.GetY(), c.GetY(), d.GetY()});
  const VyrMathVector2D turns = map * VyrMathPoint2D(turn[0], turn[1]) - map * VyrMathPoint2D();
  mapped.turn[0] = std::max(std::abs(turns.GetX()), onto->GetPeriod(1));
  mapped.turn[1] = std::max(std::abs(turns.GetY()), onto->GetPeriod(2));
  return true;
}

// No border lies on the limits: the boxes of splines are somewhat wide.
double GetMargin(const VyrFaceJoiner::Range& range, int direction) {
  const double extent = range.high[direction] - range.low[direction], turn = range.turn[direction];
  return turn > 0 ? std::min(extent / 100, (turn - extent) / 4) : extent / 100;
}

// Lets a surface that was made for one face hold its neighbours too. False where it would close on itself.
bool MakeRoom(VyrSurface* surface, const VyrFaceJoiner::Range& range) {
  const auto& [low, high, turn] = range;
  const double middle[2] = {0.5 * (low[0] + high[0]), 0.5 * (low[1] + high[1])};
  for (const int i : {0, 1}) {
    VyrSurParam ends[2];
    for (const int end : {0, 1}) {
      const double at = end == 0 ? low[i] : high[i];
      ends[end] = i == 0 ? VyrSurParam(at, middle[1], surface) : VyrSurParam(middle[0], at, surface);
    }
    if (surface->GetDistance(ends[0], ends[1]) < kWholeTurn * (high[i] - low[i])) return false;
  }
  const double margin[2] = {GetMargin(range, 0), GetMargin(range, 1)};
  VyrSurLimits wanted, wide;
  wanted.SetExtremities(low[0], low[1], high[0], high[1], surface);
  wide.SetExtremities(low[0] - margin[0], low[1] - margin[1], high[0] + margin[0], high[1] + margin[1], surface);
  return surface->GetLimits().IsContaining(wanted) || surface->Extend(wide) || surface->Extend(wanted);
}

bool IsInside(const VyrSurface& surface, const VyrFaceJoiner::Range& range, int direction) {
  double low[2], high[2];
  surface.GetMaxLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  const double rounding = surface.GetTolerance().GetParametricTolerance();
  return low[direction] - rounding <= range.low[direction] && range.high[direction] <= high[direction] + rounding;
}

// Faces on both sides of a seam need a surface that goes on there. Null where that is not known.
VyrSurface* MakeOverSeam(const VyrSurface* surface, const VyrFaceJoiner::Range& range) {
  const auto* const canonical = VyrAs<VyrCanonicalSurface>(surface);
  if (!canonical) return nullptr;
  double low[2], high[2];
  surface->GetMaxLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  for (const int i : {0, 1}) {
    if (IsInside(*surface, range, i)) continue;
    low[i] = range.low[i] - GetMargin(range, i);
    high[i] = range.high[i] + GetMargin(range, i);
  }
  VyrSurLimits domain;
  domain.SetExtremities(low[0], low[1], high[0], high[1], surface);
  return canonical->CreateOver(domain);
}

// Edges of other bodies give way to own ones where they go over to another surface.
class OwnEdges {
public:
  explicit OwnEdges(VyrBody* body) : body_(body) {}

  VyrEdge* GetOn(const VyrSurface* surface, VyrEdge* edge) {
    if (!edge->IsFrozen() || edge->GetCurve()->GetPCurve(surface)) return edge;
    VyrEdge*& copy = copyOf_[edge];
    if (!copy) {
      copy = VyrMakeEdgeOnSameCurve(body_, edge, edge->GetStartVertex(), nullptr, edge->GetEndVertex(), nullptr);
      replaced_.Append(edge);
      copies_.Append(copy);
    }
    return copy;
  }
  void GiveUp() const {
    for (VyrEdge* const copy : copies_) body_->GetFactory()->GiveUp(copy);
  }
  template <class Use>
  void ForEachCopy(Use use) const {
    for (int i = 1; i <= copies_.Size(); ++i) use(replaced_[i], copies_[i]);
  }

private:
  VyrBody* body_;
  VyrListPtrVyrEdge replaced_, copies_;
  std::unordered_map<const VyrEdge*, VyrEdge*> copyOf_;
};

// What the faces cover together on a surface that runs as that of the first one does. None where they overlap, and
// where a border has no exact image there though the surfaces agree.
std::optional<VyrFaceArrangement::Region> FindCommonRegion(const VyrListPtrVyrFace& faces, VyrSurface* surface,
                                                           const VyrHashTable<VyrEdge>& inside, OwnEdges& ownEdges) {
  VyrFace* const first = faces[1];
  short orientation = 1;
  first->GetSurface(&orientation);
  VyrFaceArrangement arrangement(surface, orientation);
  for (VyrFace* const face : faces) {
    for (const VyrLoop* const loop : VyrDomainsOf(face)) {
      for (int k = 1; k <= loop->GetNbCells(); ++k) {
        short side = 1;
        auto* const edge = static_cast<VyrEdge*>(loop->GetCell(k, &side));
        if (inside.Contains(edge)) continue;
        VyrPCurve* pcurve = edge->GetPCurve(face, side);
        VyrEdge* own = edge;
        if (pcurve && pcurve->GetSurface() != surface) {
          own = ownEdges.GetOn(surface, edge);
          pcurve = BringOnto(surface, pcurve, own);
        }
        if (!pcurve) return std::nullopt;
        arrangement.AddBorder({own, pcurve}, side * (face == first ? 1 : CompareNormals(first, face, edge)));
      }
    }
  }
  try {
    std::vector<VyrFaceArrangement::Region> regions = arrangement.Run();
    if (regions.size() == 1) return std::move(regions.front());
  } catch (const VyrSubdPropagatePositionIntError&) {
    // Borders run together without being one edge.
  }
  return std::nullopt;
}

// A short edge is as near to another one where it only goes on from its end.
bool LiesBeside(const VyrEdge& edge, const VyrEdge& other, double reach) {
  if (!VyrRunsAlong(edge, other, reach)) return false;
  VyrMathPoint places[2];
  for (const int i : {0, 1}) {
    VyrCrvParam at;
    at.SetParam(i == 0 ? 0.25 : 0.75, edge.GetLimits());
    places[i] = edge.GetCurve()->EvalPoint(at);
  }
  const double advance = VyrGetFootOn(other, places[0]).DistanceTo(VyrGetFootOn(other, places[1]));
  return advance > places[0].DistanceTo(places[1]) / 2;
}

// In the shells of the faces.
void ReplaceFaces(const VyrListPtrVyrFace& faces, VyrFace* joined, const VyrTopology* within) {
  VyrListPtrVyrDomain shells;
  for (const VyrFace* const face : faces) {
    for (const VyrUse& use : face->GetHolders()) {
      if (use.holder->GetRole() == VyrTopology::kDomain) shells.AppendIfAbsent(static_cast<VyrDomain*>(use.holder));
    }
  }
  for (VyrDomain* const shell : shells) {
    if (shell->IsFrozen() || !shell->IsIn(within)) continue;
    short sense = 1;
    const int position = shell->GetPosition(faces[1], &sense);
    if (position > 0) shell->AddCell(joined, sense, position);
    for (VyrFace* const face : faces) shell->RemoveCell(face);
  }
}

}  // namespace

VyrFaceJoiner::VyrFaceJoiner(VyrBody* body, VyrDomain* only, VyrKroJournalList* journal, VyrKroJournalList* edgeJournal)
    : body_(body),
      within_(only ? static_cast<VyrTopology*>(only) : body),
      journal_(journal),
      edgeJournal_(edgeJournal),
      substitution_(body, journal, only) {}

bool VyrFaceJoiner::IsRemovable(const VyrEdge* edge, const VyrTopology* within) {
  VyrFace *a, *b;
  return GetFaces(edge, within, a, b) && a->GetSurface()->IsSameSurface(b->GetSurface()) && !IsFold(edge, a, b);
}

int VyrFaceJoiner::FindGroup(VyrFace* face) {
  const auto [place, isNew] = numbers_.try_emplace(face, static_cast<int>(groups_.size()));
  if (!isNew) return together_.Find(place->second);
  VyrMathPoint2D low, high;
  VyrFaceBorder::Get(face)->GetFlatBorder().GetExtremities(low, high);
  VyrSurface* const surface = face->GetSurface();
  Group group{{face},
              {},
              surface,
              {{low.GetX(), low.GetY()}, {high.GetX(), high.GetY()}, {surface->GetPeriod(1), surface->GetPeriod(2)}}};
  groups_.push_back(std::move(group));
  return together_.Add();
}

void VyrFaceJoiner::Remove(const VyrListPtrVyrEdge& edges) {
  for (VyrEdge* const edge : edges) {
    VyrFace *a, *b;
    if (!GetFaces(edge, within_, a, b)) continue;
    FindGroup(a);
    FindGroup(b);
  }
  ForbidAcross(edges);
  ForbidAcrossTouches();
  const auto join = [this](const VyrEdge* edge) {
    VyrFace *a, *b;
    if (GetFaces(edge, within_, a, b)) TryToJoin(FindGroup(a), FindGroup(b));
  };
  Ranked alongSeam;
  for (const auto& [rank, edge] : RankByEnds(edges)) {
    VyrFace *a, *b;
    if (GetFaces(edge, within_, a, b) && RunsAlongSeam(edge, a)) {
      alongSeam.emplace_back(rank, edge);
    } else {
      join(edge);
    }
  }
  RankByOthers(alongSeam);
  for (const auto& [rank, edge] : alongSeam) join(edge);
  for (std::size_t i = 0; i < groups_.size(); ++i) {
    if (groups_[i].faces.Size() > 1) JoinFaces(groups_[i], edges);
  }
}

void VyrFaceJoiner::ForbidAcross(const VyrListPtrVyrEdge& removable) {
  VyrHashTable<VyrEdge> table;
  table.Insert(removable);
  VyrHashTable<VyrCell> others;
  for (const Group& group : groups_) {
    VyrListPtrVyrCell edges;
    group.faces[1]->GetAllCells(edges, 1);
    for (VyrCell* const edge : edges) {
      if (!table.Contains(edge)) others.Insert(edge);
    }
  }
  for (VyrCell* const edge : others) {
    VyrListPtrVyrCell faces;
    edge->GetBoundedCells(within_, faces);
    for (VyrCell* const a : faces) {
      for (VyrCell* const b : faces) {
        Forbid(static_cast<VyrFace*>(a), static_cast<VyrFace*>(b));
      }
    }
  }
  ForbidAcrossSlits(others);
}

// Free edges that run together, as at a joint that was left open: a face on both sides would touch itself there.
void VyrFaceJoiner::ForbidAcrossSlits(const VyrHashTable<VyrCell>& edges) {
  std::vector<VyrEdge*> free;
  std::vector<VyrMathBox> boxes;
  for (VyrCell* const cell : edges) {
    if (cell->GetNbBoundedCells(within_) != 1 || !static_cast<VyrEdge*>(cell)->GetCurve()) continue;
    free.push_back(static_cast<VyrEdge*>(cell));
    cell->GetBoundingBox(boxes.emplace_back());
  }
  const double resolution = body_->GetTolerance().GetResolution();
  const VyrBoxTree tree(boxes);
  for (const auto& [i, j] : tree.FindPairs(tree, resolution)) {
    if (j <= i) continue;
    if (!LiesBeside(*free[i], *free[j], resolution) && !LiesBeside(*free[j], *free[i], resolution)) continue;
    VyrListPtrVyrCell faces;
    free[i]->GetBoundedCells(within_, faces);
    free[j]->GetBoundedCells(within_, faces);
    Forbid(static_cast<VyrFace*>(faces[1]), static_cast<VyrFace*>(faces[2]));
  }
}

// Where the shell touches itself in a point, each side has a vertex of its own: so would a face on both sides.
void VyrFaceJoiner::ForbidAcrossTouches() {
  VyrHashTable<VyrCell> vertices;
  for (const Group& group : groups_) {
    VyrListPtrVyrCell corners;
    group.faces[1]->GetAllCells(corners, 0);
    vertices.Insert(corners);
  }
  std::vector<VyrMathBox> places;
  for (VyrCell* const vertex : vertices) {
    const VyrMathPoint place = static_cast<VyrVertex*>(vertex)->GetMathPoint();
    places.emplace_back(place, place);
  }
  const auto getFaces = [&](const VyrCell* vertex) {
    VyrListPtrVyrCell edges, faces;
    vertex->GetBoundedCells(within_, edges);
    for (const VyrCell* const edge : edges) edge->GetBoundedCells(within_, faces);
    return faces;
  };
  const VyrBoxTree tree(places);
  for (const auto& [i, j] : tree.FindPairs(tree, body_->GetTolerance().GetResolution())) {
    if (j <= i) continue;
    for (VyrCell* const a : getFaces(vertices.Get(i + 1))) {
      for (VyrCell* const b : getFaces(vertices.Get(j + 1))) Forbid(static_cast<VyrFace*>(a), static_cast<VyrFace*>(b));
    }
  }
}

// Of the edges that divide a closed surface some must stay. Best they do so where their ends stay anyway.
VyrFaceJoiner::Ranked VyrFaceJoiner::RankByEnds(const VyrListPtrVyrEdge& edges) const {
  constexpr int kSmooth = 2;
  VyrHashTable<VyrCell> removable;
  for (VyrEdge* const edge : edges) removable.Insert(edge);
  std::unordered_map<const VyrVertex*, bool> known;  // thousands of edges may meet at one
  const auto isFree = [&](const VyrVertex* end) {
    VyrListPtrVyrCell around;
    std::vector<VyrEdge*> others;
    if (end) end->GetBoundedCells(within_, around);
    for (VyrCell* const edge : around) {
      if (!removable.Contains(edge)) others.push_back(static_cast<VyrEdge*>(edge));
    }
    return others.empty() || (others.size() == 2 && end->GetContinuity(others[0], others[1]) == kSmooth);
  };
  const auto mayGo = [&](const VyrVertex* end) {
    const auto [found, isNew] = known.try_emplace(end);
    if (isNew) found->second = isFree(end);
    return found->second;
  };
  Ranked ranked;
  for (VyrEdge* const edge : edges) {
    ranked.emplace_back(-mayGo(edge->GetStartVertex()) - mayGo(edge->GetEndVertex()), edge);
  }
  std::ranges::stable_sort(ranked, {}, &Ranked::value_type::first);
  return ranked;
}

// Where a pin ends in half a ball, the lines on both meet: a cut leaves others that end at the rim.
void VyrFaceJoiner::RankByOthers(Ranked& edges) {
  std::unordered_map<const VyrVertex*, int> left;
  for (const auto& [rank, edge] : edges) {
    VyrFace *a, *b;
    if (!GetFaces(edge, within_, a, b) || FindGroup(a) == FindGroup(b)) continue;
    for (const VyrVertex* const end : {edge->GetStartVertex(), edge->GetEndVertex()}) ++left[end];
  }
  for (auto& [rank, edge] : edges) {
    constexpr int kEnds = 2;
    rank = rank * (kEnds + 1) + (left[edge->GetStartVertex()] > 1) + (left[edge->GetEndVertex()] > 1);
  }
  std::ranges::stable_sort(edges, {}, &Ranked::value_type::first);
}

void VyrFaceJoiner::Forbid(VyrFace* a, VyrFace* b) {
  const auto first = numbers_.find(a), second = numbers_.find(b);
  if (a == b || first == numbers_.end() || second == numbers_.end()) return;
  groups_[first->second].forbidden.insert(second->second);
  groups_[second->second].forbidden.insert(first->second);
}

void VyrFaceJoiner::TryToJoin(int a, int b) {
  if (a == b || groups_[a].forbidden.contains(b)) return;
  Group &into = groups_[a], &from = groups_[b];
  Range range;
  if (!MapRange(from.surface, from.range, into.surface, range)) return;
  bool leadsOverSeam = false;
  for (const int i : {0, 1}) {
    const double turn = range.turn[i] = std::max(range.turn[i], into.range.turn[i]);
    const double middle = (into.range.low[i] + into.range.high[i]) / 2, other = (range.low[i] + range.high[i]) / 2;
    const double shift = turn > 0 ? std::round((middle - other) / turn) * turn : 0;
    range.low[i] = std::min(into.range.low[i], range.low[i] + shift);
    range.high[i] = std::max(into.range.high[i], range.high[i] + shift);
    if (turn > 0 && range.high[i] - range.low[i] >= turn * (1 - kWholeTurn)) return;
    leadsOverSeam |= into.surface->GetPeriod(i + 1) > 0 && !IsInside(*into.surface, range, i);
  }
  if (leadsOverSeam) {
    VyrSurface* const wider = MakeOverSeam(into.surface, range);
    if (!wider) return;
    body_->GetFactory()->GiveUp(wider);  // unless the faces are joined
    into.surface = wider;
  } else if (from.surface != into.surface && !MakeRoom(into.surface, range)) {
    return;
  }
  into.range = range;
  into.faces.Append(from.faces);
  from.faces.RemoveAll();
  for (const int other : from.forbidden) {
    groups_[other].forbidden.erase(b);
    groups_[other].forbidden.insert(a);
    into.forbidden.insert(other);
  }
  from.forbidden.clear();
  together_.Unite(a, b);
}

void VyrFaceJoiner::JoinFaces(Group& group, const VyrListPtrVyrEdge& removable) {
  VyrListPtrVyrFace& faces = group.faces;
  VyrKroHashTable together;
  for (VyrFace*& face : faces) together.Insert(face = substitution_.GetPresent(face));
  VyrHashTable<VyrEdge> inside;
  for (VyrEdge* const edge : removable) {
    VyrFace *a, *b;
    if (GetFaces(edge, within_, a, b) && together.Contains(a) && together.Contains(b)) inside.Insert(edge);
  }
  OwnEdges ownEdges(body_);
  const std::optional<VyrFaceArrangement::Region> region = FindCommonRegion(faces, group.surface, inside, ownEdges);
  if (!region) return ownEdges.GiveUp();  // the faces stay

  short orientation = 1;
  faces[1]->GetSurface(&orientation);
  VyrFace* const joined = VyrMakeFace(body_, group.surface, orientation, *region);
  ReplaceFaces(faces, joined, within_);
  VyrListPtrVyrGeometry gone;
  for (VyrEdge* const edge : inside) gone.Append(edge);
  if (journal_) {
    journal_->Report(VyrKroJournal::Absorption, faces, {joined});
    journal_->ReportDeletion(gone);
  }
  if (edgeJournal_) edgeJournal_->ReportDeletion(gone);
  for (VyrFace* const face : faces) {
    VyrCarryLinksToSurvivor(face, joined);
    if (!face->IsProtected()) body_->GetFactory()->GiveUp(face);
  }
  // The neighbours take the copies too.
  ownEdges.ForEachCopy([this](VyrEdge* replaced, VyrEdge* copy) {
    substitution_.ReplaceEdge(replaced, {{copy}, {1}});
    if (edgeJournal_) edgeJournal_->ReportModification({replaced}, {copy});
  });
}
