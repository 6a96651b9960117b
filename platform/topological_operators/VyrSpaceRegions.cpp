#include "VyrSpaceRegions.h"

#include <map>
#include <numeric>

#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeOnSurface.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrFaceLocator.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"

namespace {

// Faces that leave an edge within this angle are told apart by how they go on: where they touch, the edge may lie a
// little off the place.
constexpr double kTangent = 0.05;

double GetAngle(const VyrMathVector& way, const VyrMathVector& zero, const VyrMathVector& quarter) {
  const double angle = std::atan2(way * quarter, way * zero);
  return angle < 0 ? angle + Vyr2PI : angle;
}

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

}  // namespace

VyrSpaceRegions::VyrSpaceRegions(const VyrListPtrVyrFace& faces) : parents_(2 * faces.Size()), all_(AsSkins(faces)) {
  std::iota(parents_.begin(), parents_.end(), 0);
  struct Use {
    int face;
    const VyrPCurve* pcurve;
    short side;
  };
  std::unordered_map<const VyrCell*, int> numbers;
  std::vector<VyrEdge*> edges;
  std::unordered_map<const VyrEdge*, std::vector<Use>> uses;
  for (int i = 0; i < faces.Size(); ++i) {
    numbers.emplace(faces[i + 1], i);
    for (const auto border = VyrFaceBorder::Get(faces[i + 1]); const VyrBorderUse& use : border->GetUses()) {
      if (!use.edge || std::abs(use.side) != 1) continue;
      std::vector<Use>& around = uses[use.edge];
      if (around.empty()) edges.push_back(use.edge);
      around.push_back({i, use.pcurve, use.side});
    }
  }
  // A sheet that ends inside a solid leaves a slit in its skin: the skin runs on both ways from there.
  for (VyrEdge* const edge : edges) {
    VyrListPtrVyrCell supports;
    edge->GetLyingOnCells(nullptr, supports);
    for (const VyrCell* const support : supports) {
      const auto found = numbers.find(support);
      if (found == numbers.end() || edge->IsBounding(support)) continue;
      const VyrPCurve* const pcurve = edge->GetCurve()->GetPCurve(static_cast<const VyrFace*>(support)->GetSurface());
      for (const short side : {1, -1}) {
        if (pcurve) uses[edge].push_back({found->second, pcurve, side});
      }
    }
  }
  // The cut of two solids has no free end. What leads to one is a touch, where the order of the faces is unsure.
  std::vector<const VyrEdge*> cuts;
  for (const VyrEdge* const edge : edges) {
    const auto isOfSolid = [&](const Use& use) { return BoundsSolid(faces[use.face + 1]); };
    if (uses[edge].size() > 2 && std::ranges::all_of(uses[edge], isOfSolid)) cuts.push_back(edge);
  }
  for (const VyrEdge* const edge : FindLoose(cuts)) {
    std::erase_if(uses[edge], [&](const Use& use) { return !edge->IsBounding(faces[use.face + 1]); });
  }
  for (VyrEdge* const edge : edges) {
    VyrCrvParam middle;
    middle.SetParam(0.5, edge->GetLimits());
    VyrMathVector along;
    if (!edge->GetTangent(middle, along)) continue;
    along.Normalize();
    VyrMathVector zero, quarter;
    std::vector<Blade> blades;
    for (const Use& it : uses[edge]) {
      const VyrSurParam at = it.pcurve->EvalSurParam(edge->GetCurve()->ConvertParam(middle, it.pcurve));
      VyrMathVector normal;
      if (!faces[it.face + 1]->EvalNormal(at, normal)) continue;
      const VyrMathVector inwards = (normal ^ along) * it.side;
      if (blades.empty()) {
        zero = inwards;
        quarter = along ^ inwards;
      }
      blades.push_back({it.face, it.side, GetAngle(inwards, zero, quarter), faces[it.face + 1]->GetSurface(), at,
                        inwards, along ^ inwards});
    }
    JoinAround(blades, 0.25 * edge->GetLength());
  }

  std::map<int, std::size_t> skinOf;
  for (int i = 0; i < faces.Size(); ++i) {
    const int roots[] = {FindRoot(GetSide(i, 1)), FindRoot(GetSide(i, -1))};
    if (roots[0] == roots[1]) continue;
    for (const int k : {0, 1}) {
      const auto [number, isNew] = skinOf.emplace(roots[k], skins_.size());
      if (isNew) skins_.emplace_back();
      skins_[number->second].push_back({faces[i + 1], static_cast<short>(k == 0 ? 1 : -1)});
    }
  }
}

int VyrSpaceRegions::FindRoot(int side) {
  while (parents_[side] != side) side = parents_[side] = parents_[parents_[side]];
  return side;
}

VyrMathPoint VyrSpaceRegions::Blade::StepInside(double length) const {
  return surface->EvalPoint(VyrStepOnSurface(surface, at, inwards * length));
}

bool VyrSpaceRegions::CurvesBefore(const Blade& a, const Blade& b, double reach) {
  const double resolution = a.surface->GetTolerance().GetResolution();
  // The faces may lie apart a little at the edge itself.
  const VyrMathVector atEdge = b.StepInside(0) - a.StepInside(0);
  double apart = 0;
  for (double step = std::min(10 * resolution, reach); step <= reach; step *= 2) {
    apart = (b.StepInside(step) - a.StepInside(step) - atEdge) * a.turn;
    if (std::abs(apart) > resolution) break;
  }
  return apart > 0;
}

// What lies between two neighbours round the edge is one region. The edge's side in a face is the sense in which the
// face's normal turns round the edge.
void VyrSpaceRegions::JoinAround(std::vector<Blade>& blades, double reach) {
  // Just before a full turn is as good as just behind its start.
  for (Blade& blade : blades) {
    if (blade.angle > Vyr2PI - kTangent) blade.angle -= Vyr2PI;
  }
  std::stable_sort(blades.begin(), blades.end(), [](const Blade& a, const Blade& b) { return a.angle < b.angle; });
  for (std::size_t i = 1; i < blades.size(); ++i) {
    for (std::size_t k = i; k > 0 && blades[k].angle - blades[k - 1].angle < kTangent; --k) {
      if (!CurvesBefore(blades[k], blades[k - 1], reach)) break;
      std::swap(blades[k], blades[k - 1]);
    }
  }
  for (std::size_t i = 0; i < blades.size(); ++i) {
    const Blade &blade = blades[i], &next = blades[(i + 1) % blades.size()];
    parents_[FindRoot(GetSide(blade.face, blade.side))] = FindRoot(GetSide(next.face, -next.side));
  }
}

bool VyrSpaceRegions::GetPointBeside(const Skin& skin, VyrMathPoint& point) const {
  // Where another face touches, of this skin or not, the region has no room.
  const auto hasRoom = [&](const Side& side, const VyrSurParam& at) {
    VyrMathVector normal;
    if (!side.face->EvalNormal(at, normal)) return false;
    const double step = 10 * side.face->GetTolerance().GetResolution();
    point = side.face->GetSurface()->EvalPoint(at) + normal * (step * side.sense);
    return !all_.IsNearSkin(point, 2 * step, side.face);
  };
  for (const Side& side : skin) {
    VyrSurParam at;
    if (side.face->GetInnerParam(at) && hasRoom(side, at)) return true;
  }
  constexpr double kRatios[] = {0.37, 0.71, 0.13, 0.89};
  for (const Side& side : skin) {
    VyrSurLimits limits;
    side.face->GetParamLimits(limits);
    for (const double u : kRatios) {
      for (const double v : kRatios) {
        const VyrSurParam at = limits.GetParam(u, v);
        if (VyrLocateInFace(side.face, at).position == -1 && hasRoom(side, at)) return true;
      }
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
