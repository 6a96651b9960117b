#include "VyrSpaceRegions.h"

#include <map>
#include <set>
#include <unordered_set>

#include "VyrContactNodes.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeOnSurface.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrFaceLocator.h"
#include "VyrLoop.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrPlacesInFace.h"
#include "VyrSurface.h"
#include "VyrTagTable.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"

namespace {

std::vector<VyrMatterLocator::Skin> AsSkins(const VyrListPtrVyrFace& faces) {
  std::vector<VyrMatterLocator::Skin> skins;
  for (VyrFace* const face : faces) skins.push_back({face, 1});
  return skins;
}

bool BoundsSolid(const VyrFace* face) {
  VyrListPtrVyrCell volumes;
  face->GetBoundedCells(nullptr, volumes);
  return volumes.Size() > 0;
}

// How far a triangle or polygon reaches from the edge; no more than the edge is long.
double GetDepth(const VyrFace& face, const VyrEdge& edge) {
  const double length = edge.GetLength();
  if (!face.IsPolyhedral()) return length;
  const VyrMathPoint start = edge.GetStartVertex()->GetMathPoint();
  VyrMathVector along = edge.GetEndVertex()->GetMathPoint() - start;
  along.Normalize();
  double depth = 0;
  VyrListPtrVyrCell corners;
  face.GetAllCells(corners, 0);
  for (const VyrCell* const corner : corners) {
    depth = std::max(depth, ((static_cast<const VyrVertex*>(corner)->GetMathPoint() - start) ^ along).Norm());
  }
  return std::min(depth, length);
}

// The edges that go when free ends are taken away again and again.
std::vector<const VyrEdge*> FindLoose(const std::vector<const VyrEdge*>& edges) {
  std::unordered_map<const VyrVertex*, std::vector<const VyrEdge*>> at;
  std::vector<const VyrVertex*> waiting;
  for (const VyrEdge* const edge : edges) {
    for (const VyrVertex* const end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      at[end].push_back(edge);
      waiting.push_back(end);
    }
  }
  std::vector<const VyrEdge*> loose;
  for (std::size_t i = 0; i < waiting.size(); ++i) {
    if (at[waiting[i]].size() != 1) continue;
    const VyrEdge* const edge = loose.emplace_back(at[waiting[i]].front());
    for (const VyrVertex* const end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      std::erase(at[end], edge);
      waiting.push_back(end);
    }
  }
  return loose;
}

// The orders round an edge in which faces may lie that are hardly apart: the one given, then those with neighbours
// exchanged, some or all at once. Each place names a face that may come after the next one. Of many places the first
// ones count, since each doubles the orders.
std::vector<std::vector<VyrBlade>> GetOrdersAround(const std::vector<VyrBlade>& around,
                                                   const std::vector<std::size_t>& places) {
  constexpr std::size_t kMostOrders = 64;
  std::vector<std::vector<VyrBlade>> orders{around};
  for (const std::size_t place : places) {
    if (orders.size() == kMostOrders) break;
    for (std::size_t i = 0, count = orders.size(); i < count; ++i) {
      std::vector<VyrBlade> changed = orders[i];
      std::swap(changed[place], changed[(place + 1) % changed.size()]);
      orders.push_back(std::move(changed));
    }
  }
  return orders;
}

}  // namespace

VyrSpaceRegions::VyrSpaceRegions(const VyrListPtrVyrFace& faces, bool areClosed)
    : regions_(2 * faces.Size()),
      faces_(faces),
      areClosed_(areClosed),
      layers_([this](int face) -> const VyrFace& { return *faces_[face + 1]; },
              [this](int face) { return GetBorder(face); }) {
  // Most edges hold two faces: their sides join without a look at the shape.
  for (VyrEdge* const edge : JoinAcrossPlainEdges()) others_.push_back({edge, {}, false});
  if (!others_.empty()) {
    FindUsesOfOthers();
    DropLooseTouches();
  }
  for (const Other* const other : ChooseSurest()) JoinAround(*other);
  CollectSkins();
}

// Answers the edges that hold more faces, or lie inside one.
std::vector<VyrEdge*> VyrSpaceRegions::JoinAcrossPlainEdges() {
  constexpr short kInside = 2;
  struct Around {
    VyrEdge* edge;
    int count;
    int sides[2];  // on which the normals turn round the edge, the other one is next to it
  };
  std::vector<Around> all;
  all.reserve(2 * faces_.Size());
  VyrTagMap<int> places;
  for (int i = 0; i < faces_.Size(); ++i) {
    short location = 1;
    for (int k = 1; const VyrLoop* const loop = faces_[i + 1]->GetDomain(k, &location); ++k) {
      for (const VyrUse& use : loop->GetUses()) {
        if (location == kInside || use.held->GetDimension() != 1) continue;
        int& place = places[use.held->GetTag()];
        if (!place) {
          all.push_back({static_cast<VyrEdge*>(use.held), 0, {}});
          place = static_cast<int>(all.size());
        }
        Around& around = all[place - 1];
        if (around.count < 2) around.sides[around.count] = GetSide(i, use.sense == -1 ? -1 : 1);
        ++around.count;
      }
    }
  }
  std::vector<VyrEdge*> others;
  for (const Around& around : all) {
    if (around.count > 2 || around.edge->HasLyingLinks()) {
      others.push_back(around.edge);
    } else {
      const int first = around.sides[0], second = around.sides[around.count - 1];
      regions_.Unite(GetBack(second), first);
      regions_.Unite(GetBack(first), second);
    }
  }
  return others;
}

void VyrSpaceRegions::FindUsesOfOthers() {
  VyrTagMap<int> places;
  for (std::size_t i = 0; i < others_.size(); ++i) places[others_[i].edge->GetTag()] = static_cast<int>(i + 1);
  for (int i = 0; i < faces_.Size(); ++i) numbers_[faces_[i + 1]->GetTag()] = i + 1;
  std::set<int> around;
  for (const Other& other : others_) {
    VyrListPtrVyrCell bounded;
    other.edge->GetBoundedCells(nullptr, bounded);
    for (const VyrCell* const face : bounded) around.insert(numbers_.Get(face->GetTag()));
  }
  around.erase(0);
  for (const int number : around) {
    for (const auto border = VyrFaceBorder::Get(faces_[number]); const VyrBorderUse& use : border->GetUses()) {
      const int place = use.edge && std::abs(use.side) == 1 ? places.Get(use.edge->GetTag()) : 0;
      if (place) others_[place - 1].uses.push_back({number - 1, use.pcurve, use.side});
    }
  }
  // A sheet that ends inside a solid leaves a slit in its skin: the skin runs on both ways from there.
  for (Other& other : others_) {
    VyrListPtrVyrCell supports;
    other.edge->GetLyingOnCells(nullptr, supports);
    for (const VyrCell* const support : supports) {
      const int number = numbers_.Get(support->GetTag());
      if (!number || other.edge->IsBounding(support)) continue;
      const VyrPCurve* const pcurve =
          other.edge->GetCurve()->GetPCurve(static_cast<const VyrFace*>(support)->GetSurface());
      for (const short side : {1, -1}) {
        if (pcurve) other.uses.push_back({number - 1, pcurve, side});
      }
    }
  }
}

// The cut of two solids has no free end. What leads to one is a touch, where the order of the faces is unsure.
void VyrSpaceRegions::DropLooseTouches() {
  const auto isOfSolid = [&](const Use& use) { return BoundsSolid(faces_[use.face + 1]); };
  std::vector<const VyrEdge*> cuts;
  for (const Other& other : others_) {
    if (other.uses.size() > 2 && std::ranges::all_of(other.uses, isOfSolid)) cuts.push_back(other.edge);
  }
  const std::vector<const VyrEdge*> loose = FindLoose(cuts);
  const std::unordered_set<const VyrEdge*> touches(loose.begin(), loose.end());
  for (Other& other : others_) {
    if (!touches.contains(other.edge)) continue;
    std::erase_if(other.uses, [&](const Use& use) { return !other.edge->IsBounding(faces_[use.face + 1]); });
  }
}

// Skins of solids that meet at several edges lie in one order round all of them, and the one whose faces reach farthest
// shows it best. What is sure comes first, so that it helps where faces are hardly wider than the resolution.
std::vector<const VyrSpaceRegions::Other*> VyrSpaceRegions::ChooseSurest() {
  std::vector<std::pair<double, const Other*>> chosen;
  std::map<std::vector<int>, std::size_t> places;
  for (Other& other : others_) {
    other.isOfSolids = areClosed_ || std::ranges::all_of(
                                         other.uses, [&](const Use& use) { return BoundsSolid(faces_[use.face + 1]); });
    std::vector<int> skins;
    for (const Use& use : other.uses) skins.push_back(regions_.Find(GetSide(use.face, use.side)));
    std::ranges::sort(skins);
    double reach = other.edge->GetLength();
    for (const Use& use : other.uses) reach = std::min(reach, GetDepth(*faces_[use.face + 1], *other.edge));
    const std::pair<double, const Other*> candidate(-reach, &other);
    const auto [place, isNew] = places.emplace(skins, chosen.size());
    if (isNew || !other.isOfSolids) {
      chosen.push_back(candidate);
    } else if (candidate.first < chosen[place->second].first) {
      chosen[place->second] = candidate;
    }
  }
  std::ranges::stable_sort(chosen, {}, &std::pair<double, const Other*>::first);
  std::vector<const Other*> order;
  for (const auto& [reach, other] : chosen) order.push_back(other);
  return order;
}

void VyrSpaceRegions::JoinAround(const Other& other) {
  VyrEdge* const edge = other.edge;
  VyrCrvParam middle;
  middle.SetParam(0.5, edge->GetLimits());
  VyrMathVector along;
  if (!edge->GetTangent(middle, along)) return;
  along.Normalize();
  std::vector<VyrBlade> blades;
  for (const Use& it : other.uses) {
    const VyrFace* const face = faces_[it.face + 1];
    const VyrSurParam at = it.pcurve->EvalSurParam(edge->GetCurve()->ConvertParam(middle, it.pcurve));
    VyrMathVector normal;
    if (!face->EvalNormal(at, normal)) continue;
    blades.emplace_back(it.face, it.side, *face->GetSurface(), at, normal, along);
  }
  VyrBlade::Sort(blades, 0.25 * edge->GetLength());
  if (other.isOfSolids) KeepSolidsApart(blades, *edge);
  for (std::size_t i = 0; i < blades.size(); ++i) {
    const auto& [side, next] = GetJoint(blades, i);
    regions_.Unite(next, side);
  }
}

void VyrSpaceRegions::CollectSkins() {
  std::vector<int> skinOf(regions_.Size(), -1);
  for (int i = 0; i < faces_.Size(); ++i) {
    const int roots[] = {regions_.Find(GetSide(i, 1)), regions_.Find(GetSide(i, -1))};
    if (roots[0] == roots[1]) continue;
    for (const int k : {0, 1}) {
      int& number = skinOf[roots[k]];
      if (number < 0) {
        number = static_cast<int>(skins_.size());
        skins_.emplace_back();
      }
      skins_[number].push_back({faces_[i + 1], static_cast<short>(k == 0 ? 1 : -1)});
    }
  }
}

// What lies between two neighbours round the edge is one region. The edge's side in a face is the sense in which the
// face's normal turns round the edge.
std::pair<int, int> VyrSpaceRegions::GetJoint(const std::vector<VyrBlade>& blades, std::size_t i) {
  const VyrBlade &blade = blades[i], &next = blades[(i + 1) % blades.size()];
  return {GetSide(blade.face, blade.side), GetSide(next.face, -next.side)};
}

// How many regions would be lost to others; nothing when a face would get one region on both sides that has two so far.
std::optional<std::size_t> VyrSpaceRegions::CountLost(const std::vector<VyrBlade>& blades) {
  std::map<int, int> next;
  const auto find = [&](int root) {
    for (auto it = next.find(root); it != next.end(); it = next.find(root)) root = it->second;
    return root;
  };
  for (std::size_t i = 0; i < blades.size(); ++i) {
    const auto [side, other] = GetJoint(blades, i);
    const int a = find(regions_.Find(side)), b = find(regions_.Find(other));
    if (a != b) next[a] = b;
  }
  const bool joinsSides = std::ranges::any_of(blades, [&](const VyrBlade& blade) {
    const int front = regions_.Find(GetSide(blade.face, 1)), back = regions_.Find(GetSide(blade.face, -1));
    return front != back && find(front) == find(back);
  });
  return joinsSides ? std::nullopt : std::optional(next.size());
}

// A solid has its matter on one side of its skin, and a region of its own. Of neighbours that are hardly apart as far
// as they reach either may come first: several at once where solids meet round a line. The order that loses the fewest
// regions holds.
void VyrSpaceRegions::KeepSolidsApart(std::vector<VyrBlade>& blades, const VyrEdge& edge) {
  constexpr double kWidestLean = 0.5;
  const bool isWrong = !CountLost(blades);
  std::vector<std::pair<double, std::size_t>> gaps;
  for (std::size_t i = 0; i < blades.size(); ++i) {
    const VyrBlade &blade = blades[i], &next = blades[(i + 1) % blades.size()];
    const double turn = next.angle - blade.angle;
    const double angle = turn < -VyrBlade::kSameAngle ? turn + Vyr2PI : turn;
    const double gap =
        angle * std::min(GetDepth(*faces_[blade.face + 1], edge), GetDepth(*faces_[next.face + 1], edge));
    const double ownGap = VyrFaceBorder::Get(faces_[blade.face + 1])->GetGap(),
                 nextGap = VyrFaceBorder::Get(faces_[next.face + 1])->GetGap();
    // Walls that lean may lie as far apart at this edge as at the far ends, and cross in between.
    const double joined = angle < kWidestLean ? 2 * (ownGap + nextGap) : std::max(ownGap, nextGap);
    const bool isNarrow = gap < joined + VyrContactNodes::kReach * edge.GetTolerance().GetResolution();
    // Solids that were joined with a gap may lean into each other by more.
    if (isNarrow || (isWrong && angle < VyrBlade::kSameAngle)) gaps.emplace_back(gap, i);
  }
  if (gaps.empty()) return;
  std::ranges::sort(gaps);
  std::vector<std::size_t> narrowest, all;
  for (const auto& [gap, i] : gaps) {
    VyrBlade &blade = blades[i], &next = blades[(i + 1) % blades.size()];
    all.push_back(i);
    // Cuts leave one face where two lay on each other.
    const int order = areClosed_ ? layers_.Compare(blade.face, blade.side, next.face, next.side) : 0;
    if (order == 0) narrowest.push_back(i);
    if (order < 0) std::swap(blade, next);
  }
  // Where faces end beside each other, not on each other, their layers may mislead.
  if (!ChooseOrder(blades, narrowest)) ChooseOrder(blades, all);
}

// False when none is possible.
bool VyrSpaceRegions::ChooseOrder(std::vector<VyrBlade>& blades, const std::vector<std::size_t>& places) {
  std::optional<std::size_t> fewest;
  for (const std::vector<VyrBlade>& order : GetOrdersAround(blades, places)) {
    const std::optional<std::size_t> lost = CountLost(order);
    if (!lost || (fewest && *lost >= *fewest)) continue;
    fewest = lost;
    blades = order;
  }
  return fewest.has_value();
}

std::vector<VyrFaceLayers::Around> VyrSpaceRegions::GetBorder(int face) const {
  std::vector<VyrFaceLayers::Around> border;
  const VyrFace* const own = faces_[face + 1];
  for (const VyrBorderUse& use : VyrFaceBorder::Get(own)->GetUses()) {
    if (!use.edge || std::abs(use.side) != 1) continue;
    VyrListPtrVyrCell bounded;
    use.edge->GetBoundedCells(nullptr, bounded);
    for (const double ratio : {0.5, 0.1, 0.9}) {
      VyrCrvParam place;
      place.SetParam(ratio, use.edge->GetLimits());
      VyrMathVector along;
      if (!use.edge->GetTangent(place, along)) continue;
      along.Normalize();
      VyrFaceLayers::Around around;
      around.reserve(bounded.Size());
      const auto add = [&](const VyrCell* cell) {
        const auto* const at = static_cast<const VyrFace*>(cell);
        const int number = numbers_.Get(at->GetTag()) - 1;
        const short side = use.edge->GetSideInFace(at);
        const VyrPCurve* const pcurve = use.edge->GetPCurve(at);
        VyrMathVector normal;
        if (number < 0 || std::abs(side) != 1 || !pcurve) return;
        const VyrSurParam on = pcurve->EvalSurParam(use.edge->GetCurve()->ConvertParam(place, pcurve));
        if (at->EvalNormal(on, normal)) around.emplace_back(number, side, *at->GetSurface(), on, normal, along);
      };
      add(own);
      if (around.empty()) continue;
      for (const VyrCell* const cell : bounded) {
        if (cell != own) add(cell);
      }
      border.push_back(std::move(around));
    }
  }
  return border;
}

bool VyrSpaceRegions::GetPointBeside(const Skin& skin, VyrMathPoint& point) const {
  if (!all_) all_.emplace(AsSkins(faces_));
  // Where another face touches, of this skin or not, the region has no room. Thin walls have a little.
  for (const double away : {10.0, 1.2}) {  // in resolutions
    const auto hasRoom = [&](const Side& side, const VyrSurParam& at) {
      VyrMathVector normal;
      if (!side.face->EvalNormal(at, normal)) return false;
      const double step = away * side.face->GetTolerance().GetResolution();
      point = side.face->GetSurface()->EvalPoint(at) + normal * (step * side.sense);
      return !all_->IsNearSkin(point, 2 * step, side.face);
    };
    for (const Side& side : skin) {
      VyrSurParam at;
      if (side.face->GetInnerParam(at) && hasRoom(side, at)) return true;
    }
    for (const Side& side : skin) {
      if (VyrServesInFace(*side.face, [&](const VyrSurParam& at) { return hasRoom(side, at); })) return true;
    }
  }
  return GetPointInThinRegion(skin, point);
}

// The faces of the skin itself tell on which side of them a point lies.
bool VyrSpaceRegions::GetPointInThinRegion(const Skin& skin, VyrMathPoint& point) {
  std::vector<VyrMatterLocator::Skin> seen;
  for (const Side& side : skin) seen.push_back({side.face, side.sense});
  const VyrMatterLocator locator(std::move(seen));
  constexpr int kLooking = -1;
  bool isFound = false;
  for (const Side& side : skin) {
    VyrSurParam at;
    VyrMathVector normal;
    if (!side.face->GetInnerParam(at) || !side.face->EvalNormal(at, normal)) continue;
    const VyrMathPoint beside =
        side.face->GetSurface()->EvalPoint(at) + normal * (10 * side.face->GetTolerance().GetResolution() * side.sense);
    // Where faces touch, the region may have no room beside one of them.
    const bool isInside = locator.LookFrom(beside) == kLooking;
    if (!isFound || isInside) point = beside;
    isFound = true;
    if (isInside) break;
  }
  return isFound;
}
