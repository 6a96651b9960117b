/*
 * Decides whether closed skins have slipped into each other farther than their own gaps explain,
 * yet no farther than the tolerance. The constructor groups faces into skins across edges with two
 * faces and marks skins with free edges as open. The test over potential merges takes pairs of
 * closed skins beside each other, finds close faces by their boxes and intersects them until one
 * pair has sunk. Then it refuses if the skins have matter on the same side of a long enough merge.
 * The groups are built once, so they hold for the cells as they were at construction.
 */
#include "SunkSolids.h"

#include <algorithm>
#include <array>
#include <set>
#include <utility>
#include <vector>

#include "JoinCells.h"
#include "TurnedGroups.h"
#include "VyrBody.h"
#include "VyrBoxTree.h"
#include "VyrCellCrossings.h"
#include "VyrCrossingDepth.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrExtHybAssemble.h"
#include "VyrFace.h"
#include "VyrFaceLocator.h"
#include "VyrHybNewFaceBounding.h"
#include "VyrMatterLocator.h"
#include "VyrScratch.h"
#include "VyrSideBySide.h"
#include "VyrSurface.h"

namespace {

// The tests measure on the faces as they came in, while tags and borders come from the join's own
// cells.
VyrFace& GetOrigin(const VyrHybNewFace& face) {
  return static_cast<VyrFace&>(*face.GetOriginCell());
}

// What other solids have merged with it is no gap of its own.
double GetGap(const VyrHybNewFace& face) {
  double gap = 0;
  for (const VyrHybNewFaceBounding* border : face.GetBorders()) {
    // An edge with three faces or more may owe its gap to a merge with another solid, so it
    // doesn't count here. An edge with two faces or fewer does.
    if (border->GetEdge()->GetFaceBorders().size() <= 2) gap = std::max(gap, border->GetEdge()->GetGap());
  }
  return gap;
}

// Of two faces on one surface: they share no more than a strip at their borders, or all but that.
bool MeetNearBorders(const VyrFace& a, const VyrFace& b, const VyrBody& crossings, double tolerance) {
  VyrListPtrVyrCell edges;
  crossings.GetAllCells(edges, 1);
  // Each crossing edge is judged by its middle, which must lie on the border of both faces within
  // the tolerance. One edge through the interior of either makes the answer false; no edges at all
  // make it true.
  return std::ranges::all_of(edges, [&](const VyrCell* cell) {
    const auto& edge = static_cast<const VyrEdge&>(*cell);
    VyrCrvParam middle;
    middle.SetParam(0.5, edge.GetLimits());
    const VyrMathPoint place = edge.GetCurve()->EvalPoint(middle);
    return std::ranges::all_of(std::array{&a, &b}, [&](const VyrFace* face) {
      VyrSurParam at;
      return face->GetSurface()->GetParam(place, at) && VyrLocateInFace(face, at, tolerance).position == 0;
    });
  });
}

// On which side of its faces each closed skin has matter.
class Matter {
public:
  explicit Matter(const JoinCells& cells) : groups_(static_cast<int>(cells.GetFaces().size()) + 1) {
    for (const auto& edge : cells.GetEdges()) {
      const auto& borders = edge->GetFaceBorders();
      if (edge->IsRemoved() || borders.size() != 2) continue;
      // Faces on opposite sides of their edge, 1 and -1, give 1 and look the same way; equal sides
      // give -1.
      groups_.Join(borders[0]->GetFace()->GetTag(), borders[1]->GetFace()->GetTag(),
                   -borders[0]->GetSide() * borders[1]->GetSide());
    }
    for (const auto& face : cells.GetFaces()) {
      if (face->IsRemoved()) continue;
      const int tag = face->GetTag();
      // Filled after all joins, as a face's group and turn are final only then.
      skins_[groups_.Find(tag)].push_back({&GetOrigin(*face), static_cast<short>(groups_.GetTurn(tag))});
    }
  }

  // Both skins have it on the same side of the edges that run together.
  bool IsShared(const VyrHybPotentialMerge& merge) {
    const VyrMathPoint place = merge.GetMiddle();
    std::map<int, std::vector<VyrMathVector>> normals;
    for (const int i : {1, 2}) {
      for (const VyrHybNewFaceBounding* border : merge.GetEdge(i)->GetFaceBorders()) {
        const int tag = border->GetFace()->GetTag();
        // At most two faces of a skin are expected at the merge. If both edges belong to one skin,
        // it collects four normals and yields no wedge.
        normals[groups_.Find(tag)].push_back(GetWayIn(*border->GetFace(), place));
      }
    }
    std::vector<Wedge> wedges;
    for (const auto& [skin, ways] : normals) {
      VyrMathVector middle = ways.front() + ways.back();
      // For a box corner the inward normals are 90 degrees apart and each is 45 from the middle.
      // The sine of the half angle is then cos 45, about 0.707, which gives 45 degrees, half of
      // the corner. Opposite normals have no middle and are left out; the limit of 1 keeps
      // rounding from breaking asin.
      if (ways.size() == 2 && middle.Normalize() != 0)
        wedges.push_back({middle, std::asin(std::min(ways[0] * middle, 1.0))});
    }
    for (std::size_t i = 1; i < wedges.size(); ++i) {
      for (std::size_t k = 0; k < i; ++k) {
        const double angle = std::acos(std::clamp(wedges[i].middle * wedges[k].middle, -1.0, 1.0));
        // Two box corners have a limit of (45 + 45) / 2 = 45 degrees. Side by side their middles
        // are 90 degrees apart, which is not shared; looking the same way they are 0 apart, which
        // is.
        if (angle < (wedges[i].half + wedges[k].half) / 2) return true;
      }
    }
    return false;
  }

private:
  // Between the two faces of a skin at an edge. A notch counts by the smaller angle, too: what fills it looks the other
  // way.
  struct Wedge {
    VyrMathVector middle;
    // In radians, from the middle to either face.
    double half;
  };

  // Null where nothing tells.
  VyrMathVector GetWayIn(const VyrHybNewFace& face, const VyrMathPoint& place) {
    const int tag = face.GetTag(), skin = groups_.Find(tag);
    // The look from afar is made once for each skin, when first asked for. A look of 0 turns the
    // normal into null below.
    const auto [look, isNew] = looks_.emplace(skin, 0);
    if (isNew) look->second = VyrMatterLocator(skins_[skin]).TryToLookFromAfar();
    VyrSurParam at;
    VyrMathVector normal;
    const VyrFace& origin = GetOrigin(face);
    if (origin.GetSurface()->GetParam(place, at) == 0 || !origin.EvalNormal(at, normal)) return {};
    return normal * (groups_.GetTurn(tag) * look->second);
  }

  TurnedGroups groups_;
  std::unordered_map<int, std::vector<VyrMatterLocator::Skin>> skins_;
  std::unordered_map<int, int> looks_;
};

}  // namespace

SunkSolids::SunkSolids(const JoinCells& cells) : cells_(cells), skins_(cells.GetFaces().size() + 1) {
  for (const auto& edge : cells.GetEdges()) {
    const auto& borders = edge->GetFaceBorders();
    // Edges with more than two faces unite nothing, so solids that already share one stay separate
    // skins.
    if (!edge->IsRemoved() && borders.size() == 2) {
      skins_.Unite(borders[0]->GetFace()->GetTag(), borders[1]->GetFace()->GetTag());
    }
  }
  for (const auto& edge : cells.GetEdges()) {
    // In a second pass, because the skin of a face is settled only when all edges have united
    // theirs.
    if (!edge->IsRemoved() && edge->GetFaceBorders().size() == 1) open_.Insert(GetSkin(*edge));
  }
  for (const auto& face : cells.GetFaces()) {
    const int tag = face->GetTag();
    // Each closed skin is counted at the one face that stands for it.
    count_ += !face->IsRemoved() && skins_.Find(tag) == tag && !open_.Contains(tag);
  }
}

int SunkSolids::GetSkin(const VyrHybNewEdge& edge) const {
  // Needs an edge with at least one border; the first will do, since both faces of an edge are in
  // the same skin.
  return skins_.Find(edge.GetFaceBorders()[0]->GetFace()->GetTag());
}

bool SunkSolids::HaveSunk(const VyrHybPotentialMerge::List& merges) const {
  std::set<std::pair<int, int>> beside;
  for (const auto& merge : merges) {
    const int a = GetSkin(*merge->GetEdge(1)), b = GetSkin(*merge->GetEdge(2));
    // Pairs are stored with the smaller skin first, so that the lookup below finds them in either
    // order. Merges within one skin or with an open one can't show sunk solids.
    if (a != b && !open_.Contains(a) && !open_.Contains(b)) beside.insert(std::minmax(a, b));
  }
  if (beside.empty()) return false;
  std::vector<const VyrHybNewFace*> faces;
  std::vector<VyrMathBox> boxes;
  for (const auto& face : cells_.GetFaces()) {
    if (face->IsRemoved()) continue;
    faces.push_back(face.get());
    GetOrigin(*face).GetBoundingBox(boxes.emplace_back());
  }
  const VyrBoxTree tree(boxes);
  VyrSideBySide views;
  bool haveSunk = false;
  tree.VisitPairs(tree, cells_.GetResolution(), [&](int i, int k) {
    // The tree is visited against itself: this drops a face with itself and the second of (2, 5)
    // and (5, 2). The last line ends the visit at the first sunk pair.
    if (i >= k) return true;
    const int a = skins_.Find(faces[i]->GetTag()), b = skins_.Find(faces[k]->GetTag());
    haveSunk = beside.contains(std::minmax(a, b)) && HaveSunk(cells_, *faces[i], *faces[k], views);
    return !haveSunk;
  });
  if (!haveSunk) return false;
  // Solids that reach farther into each other run side by side for longer than that. With one edge for all their faces
  // they would be one solid.
  Matter matter(cells_);
  const double tolerance = cells_.GetJoin().GetTolerance();
  return std::ranges::none_of(
      merges, [&](const auto& merge) { return merge->GetCommonLength() > tolerance && matter.IsShared(*merge); });
}

bool SunkSolids::HaveSunk(const JoinCells& cells, const VyrHybNewFace& a, const VyrHybNewFace& b,
                          VyrSideBySide& views) {
  VyrFace &first = GetOrigin(a), &second = GetOrigin(b);
  const bool areOnOneSurface = first.GetSurface()->IsSameSurface(second.GetSurface());
  // The view is a cheap way out before the intersection; it can't help with faces on one surface.
  if (!areOnOneSurface && views.Shows(first, second, [](const VyrMathPoint&) { return false; })) return false;
  VyrGeoFactory* const factory = cells.GetJoin().GetFactory();
  const VyrScratch<VyrBody> crossings(factory, factory->CreateBody());
  const auto contact = VyrFindContact(&first, &second, crossings.Get());
  if (!contact || *contact == VyrCheckDiagnosis::kTouch) return false;
  const double tolerance = cells.GetJoin().GetTolerance();
  if (areOnOneSurface) return MeetNearBorders(first, second, *crossings.Get(), tolerance);
  const auto crossWithin = [&](double depth) { return VyrCrossWithin(first, second, *crossings.Get(), depth); };
  // With gaps of 0.002 and 0.005, a resolution of 0.001 and a tolerance of 0.05, crossings within
  // 0.006 are put down to the gaps. Deeper ones count as sunk if they stay within 0.05; beyond
  // that the solids really intersect.
  return !crossWithin(std::max(GetGap(a), GetGap(b)) + cells.GetResolution()) && crossWithin(tolerance);
}
