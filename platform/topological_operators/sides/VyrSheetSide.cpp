#include "VyrSheetSide.h"

#include <algorithm>
#include <optional>

#include "VyrAs.h"
#include "VyrDistanceMinPtSur.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrFace.h"
#include "VyrFaceLocator.h"
#include "VyrFaceTree.h"
#include "VyrMathBox.h"
#include "VyrMathConstants.h"
#include "VyrPackSide.h"
#include "VyrPlane.h"
#include "VyrShell.h"
#include "VyrSide.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

namespace {
// The nearest place of some faces seen from a point, and its side when they are those of a shell.
class NearestPlace {
public:
  NearestPlace(const VyrFaceTree& faces, const VyrMathPoint& point, const VyrShell* shell = nullptr)
      : shell_(shell), point_(point), resolution_(faces.GetFace(0)->GetTolerance().GetResolution()) {
    const auto isNear = [&](const VyrMathBox& box) { return box.DistanceTo(point_) <= distance_ + resolution_; };
    faces.GetTree().Walk(isNear, [&](int i) { LookAt(faces.GetFace(i)); });
  }
  const VyrMathPoint& GetPlace() const { return place_; }
  short GetSide() const {
    if (isOnFreeBorder_) return VyrSideUnknown;
    if (distance_ <= resolution_) return VyrSideOn;
    return side_ == 0 || isContested_ ? VyrSideUnknown : side_;
  }

private:
  void LookAt(VyrFace* face) {
    VyrDistanceMinPtSur feet(face->GetFactory(), nullptr, point_, face->GetSurface());
    VyrSurLimits limits;
    face->GetParamLimits(limits);
    feet.SetLimits(limits);
    feet.Run();
    for (feet.BeginningPoint(); feet.NextPoint();) {
      const VyrSurParam at = feet.GetSurParam();
      if (VyrLocateInFace(face, at).position == -1) Take(face->GetSurface()->EvalPoint(at), GetNormal(face, at));
    }
    VyrListPtrVyrCell edges;
    face->GetAllCells(edges, 1);
    for (const VyrCell* const edge : edges) LookAt(static_cast<const VyrEdge*>(edge));
  }

  // A sharp edge has the sides of the two faces between which it lies.
  void LookAt(const VyrEdge* edge) {
    const VyrMathPoint place = VyrGetFootOn(*edge, point_);
    VyrListPtrVyrCell beside;
    if (shell_) edge->GetBoundedCells(shell_, beside);
    VyrMathVector normal;
    for (VyrCell* const cell : beside) {
      auto* const face = static_cast<VyrFace*>(cell);
      VyrSurParam at;
      if (beside.Size() > 1 && face->GetSurface()->GetParam(place, at)) normal += GetNormal(face, at);
    }
    Take(place, normal);
  }

  VyrMathVector GetNormal(const VyrFace* face, const VyrSurParam& at) const {
    short sense = 1;
    VyrMathVector normal;
    if (shell_) shell_->GetPosition(face, &sense);
    return shell_ && face->EvalNormal(at, normal) ? normal * sense : VyrMathVector();
  }

  // Among places as near as each other those on a free border count where they are nearer after all.
  void Take(const VyrMathPoint& place, const VyrMathVector& normal) {
    const double distance = place.DistanceTo(point_), height = (point_ - place) * normal;
    if (distance > distance_ + resolution_) return;
    const short side = height > 0 ? -1 : height < 0 ? 1 : 0;
    const bool isNearer = distance < distance_ - resolution_;
    isContested_ = !isNearer && (isContested_ || side * side_ < 0);
    if (distance >= distance_) return;
    distance_ = distance;
    place_ = place;
    side_ = side;
    isOnFreeBorder_ = normal.SquareNorm() == 0;
  }

  const VyrShell* const shell_;
  const VyrMathPoint point_;
  const double resolution_;
  double distance_ = VyrMathInfinite;
  VyrMathPoint place_;
  short side_ = 0;
  bool isContested_ = false, isOnFreeBorder_ = false;
};

// Where a shell ends: the directions that lead out of it over its free border, each once, until `visit` answers false.
template <class Visit>
void VisitWaysOut(const VyrShell& shell, Visit visit) {
  constexpr double kSameWay = 0.9995;  // the cosine of two degrees
  std::vector<VyrMathVector> ways;
  for (VyrCell* const cell : VyrFaceTree::GetFreeBorder(shell)) {
    auto* const edge = static_cast<VyrEdge*>(cell);
    VyrListPtrVyrCell faces;
    edge->GetBoundedCells(&shell, faces);
    const int places = edge->GetCurve()->IsStraight() ? 1 : 16;
    for (int i = 0; i < places && faces.Size(); ++i) {
      auto* const face = static_cast<VyrFace*>(faces[1]);
      VyrCrvParam at;
      at.SetParam((i + 0.5) / places, edge->GetLimits());
      VyrSurParam there;
      VyrMathVector along, normal;
      if (!edge->GetTangent(at, along) || !face->GetSurface()->GetParam(edge->GetCurve()->EvalPoint(at), there) ||
          !face->EvalNormal(there, normal)) {
        continue;
      }
      VyrMathVector out = (along ^ normal) * edge->GetSideInFace(face);
      const auto isSame = [&](const VyrMathVector& way) { return way * out > kSameWay; };
      if (out.Normalize() == 0 || !std::ranges::none_of(ways, isSame)) continue;
      ways.push_back(out);
      if (!visit(out)) return;
    }
  }
}

// What lies beyond the border of a sheet in part reaches out there farthest.
class Outermost {
public:
  explicit Outermost(const VyrListPtrVyrCell& cells) : cells_(cells) {
    VyrListPtrVyrFace faces;
    for (VyrCell* const cell : cells) {
      VyrMathBox box;
      cell->GetBoundingBox(box);
      box_.AddInside(box);
      if (cell->GetDimension() == 2) faces.Append(static_cast<VyrFace*>(cell));
    }
    if (faces.Size()) faces_ = VyrFaceTree::Get(faces);
  }
  // Sheets side by side ask for the same ways.
  const VyrMathPoint& Get(const VyrMathVector& way) {
    constexpr double kRounding = 1e-24;  // square of the way between two directions
    const auto isSame = [&](const auto& one) { return (one.first - way).SquareNorm() < kRounding; };
    const auto known = std::ranges::find_if(found_, isSame);
    return known != found_.end() ? known->second : found_.emplace_back(way, Find(way)).second;
  }

private:
  VyrMathPoint Find(const VyrMathVector& way) const {
    constexpr double kFar = 1e4;
    VyrMathPoint low, high;
    box_.GetExtremities(low, high);
    const VyrMathPoint far = low + (high - low) * 0.5 + way * (kFar * low.DistanceTo(high));
    if (faces_) return NearestPlace(*faces_, far).GetPlace();
    VyrMathPoint found;
    double least = VyrMathInfinite;
    for (const VyrCell* const edge : cells_) {
      const VyrMathPoint place = VyrGetFootOn(static_cast<const VyrEdge&>(*edge), far);
      if (place.DistanceTo(far) >= least) continue;
      found = place;
      least = place.DistanceTo(far);
    }
    return found;
  }

  const VyrListPtrVyrCell& cells_;
  VyrMathBox box_;
  std::shared_ptr<const VyrFaceTree> faces_;
  std::vector<std::pair<VyrMathVector, VyrMathPoint>> found_;
};

short FindSideOfPoint(const VyrShell& sheet, const VyrFaceTree& faces, const VyrMathPoint& point) {
  const VyrFace* const face = faces.GetFace(0);
  const double resolution = face->GetTolerance().GetResolution();
  const auto* const plane = faces.GetNbFaces() == 1 ? VyrAs<VyrPlane>(face->GetSurface()) : nullptr;
  if (!plane) return NearestPlace(faces, point, &sheet).GetSide();
  // Beside a flat sheet its border is the nearest place.
  const VyrMathPoint foot = plane->GetMathPlane().Project(point);
  if (!faces.GetTree().GetBox().IsContaining(foot, resolution)) return VyrSideUnknown;
  VyrSurParam at;
  VyrMathVector normal;
  face->GetSurface()->GetParam(foot, at);
  if (VyrLocateInFace(face, at).position != -1) return VyrSideUnknown;
  if (foot.DistanceTo(point) <= resolution) return VyrSideOn;
  short sense = 1;
  sheet.GetPosition(face, &sense);
  face->EvalNormal(at, normal);
  return (point - foot) * normal * sense > 0 ? -1 : 1;
}

// By the middles of all cells of a piece and of their borders, as far as they are before the sheet. A tip without width
// has none of them, but what goes round the sheet or through a hole in it has some on either side: then it is unknown.
short FindSideOfMiddles(const VyrShell& sheet, const VyrFaceTree& faces, const VyrListPtrVyrCell& cells) {
  VyrListPtrVyrCell all = cells;
  for (const VyrCell* const cell : cells) cell->GetAllCells(all, cell->GetDimension() - 1);
  short side = VyrSideOn;
  for (const VyrCell* const cell : all) {
    const short there = FindSideOfPoint(sheet, faces, cell->GetRepresentativePoint());
    if (there == VyrSideUnknown || there == VyrSideOn) continue;
    if (there == -side) return VyrSideUnknown;
    side = there;
  }
  return side;
}

// Of a whole piece, which may touch the sheet; unknown where it does not lie before that, or not wholly.
short FindSide(const VyrShell& sheet, Outermost& outermost, const VyrListPtrVyrCell& cells) {
  const std::shared_ptr<const VyrFaceTree> faces = VyrFaceTree::Get(sheet);
  std::optional<short> side;
  VisitWaysOut(sheet, [&](const VyrMathVector& way) {
    const short there = FindSideOfPoint(sheet, *faces, outermost.Get(way));
    if (!side || there != VyrSideOn) side = there;
    return there != VyrSideUnknown;
  });
  if (!side || side == VyrSideUnknown) return VyrSideUnknown;
  const short ofMiddles = FindSideOfMiddles(sheet, *faces, cells);
  return ofMiddles == VyrSideOn ? *side : ofMiddles;
}
}  // namespace

short VyrFindSideOfSheets(const VyrListPtrVyrShell& sheets, const VyrListPtrVyrCell& cells) {
  Outermost outermost(cells);
  short side = VyrSideUnknown;
  for (const VyrShell* const sheet : sheets) {
    const short here = FindSide(*sheet, outermost, cells);
    if (here == VyrSideUnknown || here == VyrSideOn) continue;
    if (here == -side) return VyrSideUnknown;
    side = here;
  }
  return side;
}

short VyrFindSideOfSheet(const VyrShell& sheet, const VyrMathPoint& point) {
  const short side = FindSideOfPoint(sheet, *VyrFaceTree::Get(sheet), point);
  return side == VyrSideUnknown ? VyrSideOn : side;
}
