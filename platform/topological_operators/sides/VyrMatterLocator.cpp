#include "VyrMatterLocator.h"

#include <unordered_map>

#include "VyrAs.h"
#include "VyrCellGroups.h"
#include "VyrDistanceMinPtSur.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrFaceLocator.h"
#include "VyrLocalAnalysis2D.h"
#include "VyrMathConstants.h"
#include "VyrMathDirection.h"
#include "VyrMathLine.h"
#include "VyrPlacesInFace.h"
#include "VyrPlane.h"
#include "VyrProjectionPtSur.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrVolume.h"
#include "VyrWiden.h"

namespace {
// Below the first sine a way runs too flat over a face to tell its side. Below the second one it may enter and leave
// within the resolution, so that another way is asked.
constexpr double kGrazing = 1e-3, kSteep = 0.1;
// In resolutions: how deep a way must get behind a round face.
constexpr double kDepth = 4;

// The sine at which a way meets a face, as a share of the one that is steep enough there.
double GetSteepness(const VyrFace& face, const VyrSurParam& at, const VyrMathVector& way, double sine) {
  double du = 0, dv = 0;
  const VyrLocalAnalysis2D shape(face.GetSurface(), at);
  shape.ProjectVector(way, du, dv);
  const double curvature = du != 0 || dv != 0 ? std::abs(shape.GetCurvatureAlongDirection(du, dv)) : 0;
  return sine / std::max(kSteep, std::sqrt(2 * kDepth * face.GetTolerance().GetResolution() * curvature));
}

std::vector<VyrMatterLocator::Skin> GetSkins(const VyrListPtrVyrShell& shells) {
  std::vector<VyrMatterLocator::Skin> skins;
  for (const VyrShell* const shell : shells) {
    for (int i = 1; i <= shell->GetNbCells(); ++i) {
      short sense = 1;
      auto* const face = static_cast<VyrFace*>(shell->GetCell(i, &sense));
      skins.push_back({face, sense});
    }
  }
  return skins;
}

struct Hit {
  VyrMathPoint point;
  VyrSurParam at;
  bool runsAlong = false;  // where a line begins or ends to run along the surface: it may change sides on the way
};

// Where a line through a point meets the surface of a face: beside the face, too.
std::vector<Hit> FindHits(VyrFace* face, const VyrMathPoint& point, const VyrMathDirection& direction) {
  VyrSurface* const surface = face->GetSurface();
  if (const auto* const plane = VyrAs<VyrPlane>(surface)) {
    // However flatly they meet: the next face would be seen from behind.
    const double sine = plane->GetNormal() * direction, depth = (plane->GetOrigin() - point) * plane->GetNormal();
    if (std::abs(depth) >= std::abs(sine) * VyrMathInfinite) return {};
    Hit hit{point + direction * (depth / sine), {}};
    plane->GetParam(hit.point, hit.at);
    return {hit};
  }
  VyrProjectionPtSur search(face->GetFactory(), nullptr, point, surface, &direction);
  VyrSurLimits limits;
  face->GetParamLimits(limits);
  // A way through the gap of an edge meets the faces there beside their borders.
  const double gap = VyrFaceBorder::Get(face)->GetGap();
  search.SetLimits(gap > face->GetTolerance().GetResolution() ? VyrWiden(*surface, limits) : limits);
  search.Run();
  std::vector<Hit> hits;
  for (search.BeginningPoint(); search.NextPoint();) hits.push_back({search.GetMathPoint(1), search.GetSurParam()});
  for (search.BeginningCurve(); search.NextCurve();) {
    VyrSurParam ends[2];
    search.GetCurveParams(1, ends[0], ends[1]);
    for (const VyrSurParam& end : ends) hits.push_back({surface->EvalPoint(end), end, true});
  }
  return hits;
}
}  // namespace

VyrMatterLocator::VyrMatterLocator(const VyrListPtrVyrShell& shells) {
  const std::shared_ptr<const VyrFaceTree> faces = shells.Size() == 1 ? VyrFaceTree::Find(*shells[1]) : nullptr;
  if (faces) {
    AddPart(*shells[1], faces);
  } else {
    *this = VyrMatterLocator(GetSkins(shells));
  }
}

VyrMatterLocator::VyrMatterLocator(std::vector<Skin> skins) : skins_(std::move(skins)) {
  if (!skins_.empty()) resolution_ = skins_.front().face->GetTolerance().GetResolution();
  std::vector<VyrMathBox> boxes;
  boxes.reserve(skins_.size());
  for (const Skin& skin : skins_) boxes.push_back(skin.face->GetLooseBox());
  tree_ = VyrBoxTree(boxes);
  box_ = tree_.GetBox();
}

VyrMatterLocator::VyrMatterLocator(const VyrVolume& volume) {
  VyrListPtrVyrShell shells;
  int faces = 0;
  for (VyrShell* const shell : VyrDomainsOf(&volume)) {
    shells.Append(shell);
    faces += shell->GetNbCells();
  }
  if (!volume.IsFrozen() || faces < kMany) {
    *this = VyrMatterLocator(shells);
  } else {
    for (const VyrShell* const shell : shells) AddPart(*shell, VyrFaceTree::Get(*shell));
  }
}

void VyrMatterLocator::AddPart(const VyrShell& shell, std::shared_ptr<const VyrFaceTree> faces) {
  box_.AddInside(faces->GetTree().GetBox());
  resolution_ = shell.GetTolerance().GetResolution();
  parts_.push_back({&shell, std::move(faces), GetNbSkins()});
}

int VyrMatterLocator::GetNbSkins() const {
  return parts_.empty() ? static_cast<int>(skins_.size()) : parts_.back().first + parts_.back().faces->GetNbFaces();
}

VyrMatterLocator::Skin VyrMatterLocator::GetSkin(int i) const {
  if (parts_.empty()) return skins_[i];
  const Part& part = *(std::ranges::upper_bound(parts_, i, {}, &Part::first) - 1);
  short sense = 1;
  auto* const face = static_cast<VyrFace*>(part.shell->GetCell(i - part.first + 1, &sense));
  return {face, sense};
}

double VyrMatterLocator::GetWidestGap() const {
  if (gap_) return *gap_;
  gap_ = 0;
  for (const Part& part : parts_) {
    // Polyhedral edges get no curves for this question.
    if (!part.shell->IsPolyhedral()) gap_ = std::max(*gap_, part.faces->GetWidestGap());
  }
  for (const Skin& skin : skins_) {
    VyrCellGroups::WalkBorder(skin.face, [this](const VyrCell* border, short) {
      if (border->GetDimension() == 1) gap_ = std::max(*gap_, static_cast<const VyrEdge*>(border)->GetGap());
    });
  }
  return *gap_;
}

template <class Test, class Visit>
void VyrMatterLocator::VisitFaces(const VyrMathPoint& point, Test test, Visit visit) const {
  if (parts_.empty()) return tree_.VisitNearest(point, test, visit);
  for (const Part& part : parts_) {
    part.faces->GetTree().VisitNearest(
        point, test, [&](int i, double squaredDistance) { return visit(part.first + i, squaredDistance); });
  }
}

int VyrMatterLocator::Locate(const VyrMathPoint& point) const {
  if (!box_.IsContaining(point, resolution_)) return 1;
  return IsNearSkin(point, resolution_) ? 0 : LookFrom(point);
}

int VyrMatterLocator::Locate(const std::vector<Skin>& faces) const {
  int answer = 0;
  const auto ask = [&](const VyrFace& face, const VyrSurParam& at, double reach) {
    const VyrMathPoint place = face.GetSurface()->EvalPoint(at);
    if (!box_.IsContaining(place, reach * resolution_)) {
      answer = 1;
    } else if (!IsNearSkin(place, reach * resolution_)) {
      answer = LookFrom(place);
    }
    return answer != 0;
  };
  for (const double reach : {kWidestGap, std::sqrt(kWidestGap), 1.0}) {
    for (const Skin& skin : faces) {
      VyrSurParam at;
      if (skin.face->GetInnerParam(at) && ask(*skin.face, at, reach)) return answer;
    }
    // The middle of a ball's halves may lie on its bearing.
    for (const Skin& skin : faces) {
      if (VyrServesInFace(*skin.face, [&](const VyrSurParam& at) { return ask(*skin.face, at, reach); })) return answer;
    }
  }
  return 0;
}

int VyrMatterLocator::LookFrom(const VyrMathPoint& point) const {
  if (const int answer = TryToLookFrom(point)) return answer;
  // In a volume that others enclose all ways end at the walls between them.
  const std::vector<Skin> border = GetSkinsWithoutWalls();
  const bool hasWalls = static_cast<int>(border.size()) < GetNbSkins();
  const int answer = hasWalls && !border.empty() ? VyrMatterLocator(border).TryToLookFrom(point) : 0;
  if (answer) return answer;
  throw VyrTopOpIntError(15, "TopOpIntBadTopology");
}

std::vector<VyrMatterLocator::Skin> VyrMatterLocator::GetSkinsWithoutWalls() const {
  std::unordered_map<const VyrFace*, int> balance;
  for (int i = 0; i < GetNbSkins(); ++i) balance[GetSkin(i).face] += GetSkin(i).sense;
  std::vector<Skin> border;
  for (int i = 0; i < GetNbSkins(); ++i) {
    if (balance[GetSkin(i).face] != 0) border.push_back(GetSkin(i));
  }
  return border;
}

int VyrMatterLocator::TryToLookFrom(const VyrMathPoint& point) const {
  if (const int answer = LookAtFaces(point, false)) return answer;
  // Beside a sharp tip all ways to the faces pass the tip.
  if (IsOpenToAfar(point)) return TryToLookFromAfar();
  // Right below an edge they may all lead through it. What other places tell then counts only where it is clear.
  Sight best;
  return GetNbSkins() > 1 && LookAtQuarters(point, false, best) ? best.answer : 0;
}

bool VyrMatterLocator::IsOpenToAfar(const VyrMathPoint& point) const {
  const VyrMathVector away = point - box_.GetCenter();
  for (const VyrMathVector& way : {away, VyrMathVector(1, 0, 0), VyrMathVector(0, 1, 0), VyrMathVector(0, 0, 1)}) {
    for (const double sense : {1.0, -1.0}) {
      if (away * way * sense > 0 && LookAlong(point, way * sense, false).meetsNothing) return true;
    }
  }
  return false;
}

int VyrMatterLocator::LookFromAfar() const {
  if (const int answer = TryToLookFromAfar()) return answer;
  throw VyrTopOpIntError(15, "TopOpIntBadTopology");
}

int VyrMatterLocator::TryToLookFromAfar() const {
  VyrMathPoint low, high;
  if (!box_.GetExtremities(low, high)) return 0;
  // Off the diagonal of the box, from where the ways to the middle of a face pass through edges.
  const VyrMathVector size = high - low;
  const VyrMathPoint far = high + VyrMathVector(1.13 * size.GetX(), 0.71 * size.GetY(), 1.57 * size.GetZ());
  const int answer = LookAtFaces(far, true);
  return answer ? answer : LookAtFaces(far, false);
}

bool VyrMatterLocator::MayRunThroughGaps(const VyrFace& face, const VyrSurParam& at, const VyrMathVector& way) const {
  const double gap = GetWidestGap();
  VyrMathVector normal;
  return gap > resolution_ && face.EvalNormal(at, normal) && std::abs(normal * way) <= 2 * gap;
}

bool VyrMatterLocator::Look(const VyrMathPoint& point, const VyrMathVector& way, bool throughAll, Sight& best) const {
  const Sight sight = LookAlong(point, way, throughAll);
  if (sight.answer && sight.steepness > best.steepness) best = sight;
  return best.steepness > 1;
}

int VyrMatterLocator::LookAtFaces(const VyrMathPoint& point, bool throughAll) const {
  // The way to an inner point of a face meets that face at the latest.
  Sight best;
  VyrMathVector ways[2];
  for (int i = 0; i < GetNbSkins(); ++i) {
    const VyrFace* const face = GetSkin(i).face;
    VyrSurParam inner;
    if (!face->GetInnerParam(inner)) continue;
    ways[1] = face->GetSurface()->EvalPoint(inner) - point;
    if (!MayRunThroughGaps(*face, inner, ways[1]) && Look(point, ways[1], throughAll, best)) return best.answer;
    if (i == 0) ways[0] = ways[1];
  }
  // Ways between two of them, or between the one and the middle.
  if (GetNbSkins() == 1) ways[0] = box_.GetCenter() - point;
  for (int i = 1; i < 8; ++i) {
    if (Look(point, ways[0] * (i / 8.0) + ways[1] * (1 - i / 8.0), throughAll, best)) return best.answer;
  }
  // They may all lead through the hole of a ring.
  if (GetNbSkins() == 1) LookAtQuarters(point, throughAll, best);
  return best.answer;
}

bool VyrMatterLocator::LookAtQuarters(const VyrMathPoint& point, bool throughAll, Sight& best) const {
  constexpr int kMostFaces = 16;
  for (int i = 0; i < std::min(GetNbSkins(), kMostFaces); ++i) {
    const VyrFace* const face = GetSkin(i).face;
    VyrSurLimits limits;
    face->GetParamLimits(limits);
    for (const double u : {0.25, 0.75}) {
      for (const double v : {0.25, 0.75}) {
        const VyrSurParam at = limits.GetParam(u, v);
        const VyrMathVector way = face->GetSurface()->EvalPoint(at) - point;
        if (!MayRunThroughGaps(*face, at, way) && Look(point, way, throughAll, best)) return true;
      }
    }
  }
  return false;
}

bool VyrMatterLocator::IsNearSkin(const VyrMathPoint& point, double reach, const VyrFace* except) const {
  const VyrMathBox place(point, point);
  bool isNear = false;
  const auto look = [&](int i, double) {
    VyrFace* const face = GetSkin(i).face;
    if (face == except) return true;
    VyrDistanceMinPtSur feet(face->GetFactory(), nullptr, point, face->GetSurface());
    VyrSurLimits limits;
    face->GetParamLimits(limits);
    feet.SetLimits(limits);
    feet.SetMaxDistance(reach);
    feet.Run();
    feet.BeginningPoint();
    while (!isNear && feet.NextPoint()) isNear = VyrLocateInFace(face, feet.GetSurParam()).position != 1;
    return !isNear;
  };
  VisitFaces(
      point, [&](const VyrMathBox& box) { return !isNear && box.IsIntersecting(place, reach); }, look);
  return isNear;
}

VyrMatterLocator::Sight VyrMatterLocator::LookAlong(const VyrMathPoint& point, const VyrMathVector& way,
                                                    bool throughAll) const {
  const VyrMathDirection direction(way);
  const VyrMathLine line(point, direction);
  const VyrMathPoint end = point + direction * (point.DistanceTo(box_.GetCenter()) + box_.GetSize().Norm());
  const double beside = 2 * resolution_;  // of their boxes faces may be met
  const auto isAhead = [&](VyrMathBox box) {
    if (!box.IsIntersecting(line)) return false;
    box.Inflate(beside);
    return box.IsIntersecting(point, end);
  };
  double nearest = VyrMathInfinite;
  int balance = 0;
  bool isClearThroughout = true;
  Sight sight;
  const auto look = [&](int i, double squaredDistance) {
    const double reach = nearest + beside;
    if (!throughAll && squaredDistance > reach * reach) return false;
    const auto [face, sense] = GetSkin(i);
    for (const Hit& hit : FindHits(face, point, direction)) {
      const double at = (hit.point - point) * direction;
      // An edge is met on both its faces, at places that may lie apart a little.
      const bool isBehind = at > nearest + resolution_;
      if (at < 0 || (isBehind && !throughAll)) continue;
      const int position = VyrLocateBesideGaps(face, hit.at).position;
      if (position == 1) continue;
      VyrMathVector normal;
      const bool isClear = !hit.runsAlong && position == -1 && face->EvalNormal(hit.at, normal) &&
                           std::abs(normal * direction) > kGrazing;
      const int side = isClear ? (normal * direction * sense > 0 ? 1 : -1) : 0;
      balance += side;
      isClearThroughout = isClearThroughout && isClear;
      if (isBehind) continue;
      const double steepness = isClear ? GetSteepness(*face, hit.at, direction, std::abs(normal * direction)) : 0;
      if (at < nearest - resolution_) {
        sight = {side, steepness};
      } else {
        sight = {side == sight.answer ? side : 0, std::min(steepness, sight.steepness)};
      }
      nearest = std::min(nearest, at);
    }
    return true;
  };
  try {
    VisitFaces(point, isAhead, look);
  } catch (const VyrGeoObIntError&) {
    return {};  // the way runs along a curved face
  }
  if (throughAll && (balance != 0 || !isClearThroughout)) return {};
  sight.meetsNothing = nearest == VyrMathInfinite;
  return sight;
}
