#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>
#include <utility>

#include "HealReasons.h"
#include "VyrAs.h"
#include "VyrCanonicalSurface.h"
#include "VyrCellsOf.h"
#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrIsAtLevel.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathLine.h"
#include "VyrMathTransformation.h"
#include "VyrPCurve.h"
#include "VyrTopHealCanonicalX.h"
#include "VyrTopHealCanonicalXMgr.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealErrors.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealVertex.h"
#include "VyrTorus.h"
#include "VyrVertex.h"

// Two faces that share one round surface: the edge between them is a ruling or a meridian of it. On the seam each face
// has a p-curve of its own, elsewhere both share one.

namespace {
const VyrSurface* GetInputSurface(VyrTopHealFace& face) {
  return face.HasReplacedSurface() ? face.GetInitialSurface() : face.GetSurface();
}

using Surfaces = std::pair<const VyrSurface*, const VyrSurface*>;

// Of both faces, in an order that does not depend on the edge.
Surfaces GetInputSurfaces(VyrTopHealEdge& edge) {
  return std::minmax({GetInputSurface(*edge.GetFaceAt(1)), GetInputSurface(*edge.GetFaceAt(2))}, std::less<>());
}

double GetAngleToSeam(const VyrSurface& surface, const VyrMathPoint& place) {
  VyrSurParam at;
  surface.GetBasicSurface()->GetParam(place, at);
  surface.Rebind(at);
  const VyrSurLimits limits = surface.GetLimits();
  return std::min(std::abs(at.GetU() - limits.GetLow().GetU()), std::abs(limits.GetHigh().GetU() - at.GetU()));
}

bool IsHalfWay(const VyrSurface& surface, const VyrMathPoint& place, double resolution) {
  const VyrSurLimits limits = surface.GetLimits();
  const double half = (limits.GetHigh().GetU() - limits.GetLow().GetU()) / 2;
  return std::abs(GetAngleToSeam(surface, place) - half) <= resolution;
}

double GetAngleToSeam(const VyrSurface& surface, const VyrTopHealEdge& edge) {
  VyrMathPoint start;
  edge.GetStartVertex()->GetAveragePoint(start);
  return GetAngleToSeam(surface, start);
}

bool IsOfSameSize(const VyrSurface& former, const VyrSurface& present, double resolution) {
  const auto* const cylinder = VyrAs<VyrCylinder>(former.GetBasicSurface());
  const auto* const newCylinder = VyrAs<VyrCylinder>(present.GetBasicSurface());
  if (cylinder && newCylinder) return std::abs(cylinder->GetRadius() - newCylinder->GetRadius()) <= resolution;
  const auto* const cone = VyrAs<VyrCone>(former.GetBasicSurface());
  const auto* const newCone = VyrAs<VyrCone>(present.GetBasicSurface());
  return cone && newCone && std::abs(cone->GetHalfAngle() - newCone->GetHalfAngle()) <= resolution;
}

// A wall that only moves, and what has cut it, too: the edges between its halves turn with both.
bool MovesWithItsCuts(VyrTopHealFace& face, const VyrSurface& former, double resolution) {
  if (!IsOfSameSize(former, *face.GetSurface(), resolution)) return false;
  VyrTopHealContainer* const container = VyrGetHealContainer(&face);
  for (int i = 1; i <= container->GetNbHealEdges(); ++i) {
    VyrTopHealEdge* const edge = container->GetHealEdge(i);
    if (edge->IsVanished() || !edge->IsFaceOf(&face)) continue;
    VyrTopOpFace* const beyond = edge->GetOtherFace(&face);
    if (beyond && beyond->HasReplacedSurface() && beyond->GetSurface() != face.GetSurface()) return true;
  }
  return false;
}

// What lies about the same axis cuts nothing, whatever size it gets.
bool HasMovedCut(VyrTopHealFace& face) {
  const auto* const wall = VyrAs<VyrCanonicalSurface>(face.GetSurface()->GetBasicSurface());
  if (!wall) return false;
  const VyrMathTransformation turn(1, {wall->GetAxis().GetOrigin(), wall->GetAxis().GetThirdDirection()});
  VyrTopHealContainer* const container = VyrGetHealContainer(&face);
  for (int i = 1; i <= container->GetNbHealEdges(); ++i) {
    VyrTopHealEdge* const edge = container->GetHealEdge(i);
    if (edge->IsVanished() || !edge->IsFaceOf(&face)) continue;
    VyrTopOpFace* const beyond = edge->GetOtherFace(&face);
    if (beyond && beyond->HasReplacedSurface() && !beyond->GetSurface()->IsInvariant(turn)) return true;
  }
  return false;
}

// Halves of a plain wall may go round with the seam. A mouth, notch or flat holds its place, and there the border has
// corners beside those of the two edges.
bool HasOtherCorners(const VyrTopHealFace& face, const VyrTopHealEdge& edge, const VyrTopHealEdge& other) {
  const auto isAtNeither = [&](const VyrVertex* corner) {
    return !corner->IsBounding(edge.GetEdge()) && !corner->IsBounding(other.GetEdge());
  };
  return std::ranges::any_of(VyrCellsOf<VyrVertex>(face.GetFace()), isAtNeither);
}

// So does the edge between the halves of a chamfer. That of a rounding goes round with the wall.
bool MeetsEdgeBeyond(VyrTopHealEdge& edge) {
  VyrTopOpFace *const face1 = edge.GetFace1(), *const face2 = edge.GetFace2();
  const auto isBeyond = [&](VyrTopHealEdge* next) {
    return !next->IsFaceOf(face1) && !next->IsFaceOf(face2) &&
           !(next->IsCanonicalTangent() && next->GetFace1()->IsTorus());
  };
  for (VyrTopOpVertex* const end : {edge.GetStartVertex(), edge.GetEndVertex()}) {
    VyrListPtrVyrTopHealEdge edges;
    VyrCastToHealObject(end)->GetEdges(edges);
    if (std::ranges::any_of(edges, isBeyond)) return true;
  }
  return false;
}

// The lines in which the edge goes on over a sharp rim, as that of a wall does in its chamfer. A corner with a given
// place does not need them to meet.
VyrListPtrVyrTopHealEdge FindLinesBeyond(VyrTopHealEdge& edge) {
  VyrListPtrVyrTopHealEdge lines;
  for (VyrTopOpVertex* const end : {edge.GetStartVertex(), edge.GetEndVertex()}) {
    VyrTopHealVertex* const corner = VyrCastToHealObject(end);
    if (corner->HasInputTargetPoint() || corner->HasTransfoPoint()) continue;
    VyrListPtrVyrTopHealEdge edges;
    corner->GetEdges(edges);
    const auto isRim = [](VyrTopHealEdge* next) { return !next->IsSmooth() && !next->HasExternalCurveSpec(); };
    if (edges.Size() != 4 || std::ranges::count_if(edges, isRim) != 2) continue;
    for (VyrTopHealEdge* const next : edges) {
      if (next != &edge && next->IsCanonicalTangent()) lines.Append(next);
    }
  }
  return lines;
}

// Whether the lines between the halves of a wall go round with it. Those of a wall and its chamfer stay together.
bool TurnWithTheirCuts(VyrTopHealEdge& edge, VyrTopHealEdge& other, double resolution) {
  VyrTopHealFace &face1 = *edge.GetFaceAt(1), &face2 = *edge.GetFaceAt(2);
  VyrListPtrVyrTopHealEdge lines = FindLinesBeyond(edge);
  lines.Append(FindLinesBeyond(other));
  if (!lines.Size()) {
    const VyrSurface& former = *GetInputSurface(face1);
    return MovesWithItsCuts(face1, former, resolution) || MovesWithItsCuts(face2, former, resolution);
  }
  lines.Append(&edge);
  return std::ranges::any_of(
      lines, [](VyrTopHealEdge* line) { return HasMovedCut(*line->GetFaceAt(1)) || HasMovedCut(*line->GetFaceAt(2)); });
}

VyrMathPoint MoveWithAxis(const VyrMathPoint& place, const VyrSurface& from, const VyrSurface& to) {
  const auto* const former = VyrAs<VyrCanonicalSurface>(from.GetBasicSurface());
  if (!former) return place;
  const VyrMathVector along = former->GetAxis().GetThirdDirection(), offset = place - former->GetAxis().GetOrigin();
  const auto* const present = static_cast<const VyrCanonicalSurface*>(to.GetBasicSurface());
  return present->GetAxis().GetOrigin() + offset - along * (offset * along);
}
}  // namespace

// The two edges of such a pair of faces lie on the seam and half-way round. One that is alone lies on the seam, if not
// half-way as before.
void VyrTopHealCanonicalX::RunOnOneSurface() {
  VyrListPtrVyrTopHealCanonicalX pair;
  manager_->GetIntersectionsOnSurfacePair(sides_[0].surface, sides_[1].surface, pair);
  const bool isAlone = pair.Size() == 1 && sides_[0].isMobile;
  if (pair.Size() != 2 && !isAlone) ThrowBadTopology(kPartOfOneSurface);
  VyrTopHealCanonicalX* const twin = isAlone ? this : pair[pair[1] == this ? 2 : 1];
  bool isOnSeam = isAlone;
  // Halves with a surface each had no seam in common: the edge beside the new one takes it.
  const VyrSurface* const former = GetInputSurface(*sides_[0].face);
  const bool hadSeam = former == GetInputSurface(*sides_[1].face);
  const bool movesWithCuts = hadSeam && TurnWithTheirCuts(*edge_, *twin->edge_, resolution_);
  if (isAlone) {
    // Where the seam was in a flat, it may be there again.
    VyrMathPoint middle;
    VyrCrvLimits unused;
    edge_->GetMidPoint(middle, unused);
    const bool wasHalfWay = hadSeam && IsHalfWay(*former, middle, resolution_);
    const bool staysOnSeam = movesWithCuts && GetAngleToSeam(*former, middle) <= resolution_;
    isOnSeam =
        !wasHalfWay || !(movesWithCuts || IsHalfWay(*sides_[0].surface, GetMiddleOnSurface(*edge_), resolution_));
    if (isOnSeam && !staysOnSeam) TurnToEdge(*edge_);
  } else if (twin->isComputed_) {
    isOnSeam = !twin->GetSeamFlagOfFace(twin->edge_->GetFaceAt(1));
  } else {
    VyrTopHealEdge* const other = twin->edge_;
    const bool areSameFaces = other->IsFaceOf(sides_[0].face) && other->IsFaceOf(sides_[1].face);
    isOnSeam = hadSeam ? IsOnInputSeam()
                       : GetAngleToSeam(*sides_[0].surface, *edge_) <= GetAngleToSeam(*sides_[0].surface, *other);
    // A flat or another bore may have cut a half in pieces.
    if (GetInputSurfaces(*edge_) != GetInputSurfaces(*other)) ThrowBadTopology();
    if (hadSeam && twin->IsOnInputSeam() == isOnSeam) ThrowBadTopology();
    const bool isParted = !areSameFaces && hadSeam && sides_[0].isMobile;
    const bool mayStay =
        sides_[0].isMobile && VyrIsAtLevel(edge_->GetSoftwareConfiguration(), VyrKroVersionLevel_TopHeal_HalvesStay);
    const auto holdsItsPlace = [&] {
      return HasOtherCorners(*sides_[0].face, *edge_, *other) || HasOtherCorners(*sides_[1].face, *edge_, *other) ||
             MeetsEdgeBeyond(*edge_) || MeetsEdgeBeyond(*other);
    };
    if (!movesWithCuts && (isParted || (mayStay && holdsItsPlace()))) TurnToEdge(isOnSeam ? *edge_ : *other);
  }
  const VyrSurface& surface = *sides_[0].surface;

  const Ends reach = sides_[0].face->IsCone() ? GetReachFromApex(*sides_[0].face->GetCone())
                                              : GetReachAlong(sides_[0].face->GetCylinder()->GetAxis());
  Params line;
  for (int i : {0, 1}) {
    Require(surface.GetBasicSurface()->GetParam(reach[i], line[i]) >= 1);
    surface.Rebind(line[i]);
    line[i].SetU(surface.GetLimits().GetParam(isOnSeam ? 0 : 0.5, 0).GetU());
  }
  if (isOnSeam) ComputeOrientation({surface.EvalPoint(line[0]), surface.EvalPoint(line[1])});
  TakeSharedLine(line, VyrIsoU, isOnSeam, (surface.EvalPoint(line[1]) - surface.EvalPoint(line[0])) * orientation_);
  for (const Side& side : sides_) {
    if (side.isMobile) side.face->SetSurfaceFixed();
  }
}

// Its middle, as the new surface sees it: an axis that has moved takes the edge along.
VyrMathPoint VyrTopHealCanonicalX::GetMiddleOnSurface(VyrTopHealEdge& edge) const {
  VyrMathPoint middle;
  VyrCrvLimits unused;
  edge.GetMidPoint(middle, unused);
  return MoveWithAxis(middle, *GetInputSurface(*edge.GetFaceAt(1)), *sides_[0].surface);
}

// A slot has parted the wall where its halves met: the seam stays in it.
void VyrTopHealCanonicalX::KeepSeam(Side& side) {
  const VyrSurface& former = *GetInputSurface(*side.face);
  Require(former.IsClosedU() && !HasMovedCut(*side.face));
  const VyrMathPoint place = MoveWithAxis(former.EvalPoint(former.GetLimits().GetParam(0, 0.5)), former, *side.surface);
  if (GetAngleToSeam(*side.surface, place) > resolution_) return TurnSurface(side, place);
  side.face->SetSurfaceFixed();
  side.isMobile = false;
}

// The seam of the surface that both faces share goes to the edge.
void VyrTopHealCanonicalX::TurnToEdge(VyrTopHealEdge& edge) {
  const VyrMathPoint place = GetMiddleOnSurface(edge);
  if (GetAngleToSeam(*sides_[0].surface, place) <= resolution_) return;
  TurnSurface(sides_[0], place);
  sides_[1].surface = sides_[0].surface;
  sides_[1].isMobile = false;
}

// Before the healing; else the edge lies half-way round.
bool VyrTopHealCanonicalX::IsOnInputSeam() const {
  VyrTopHealFace* const face = edge_->GetFaceAt(1);
  const VyrSurface* const surface = GetInputSurface(*face);
  const VyrPCurve* const pcurve = edge_->GetPCurveOfFace(face);
  if (!surface || !pcurve || pcurve->GetIsoParameter() != VyrIsoU) ThrowBadTopology();
  const double resolution = edge_->GetResolution(), u = pcurve->EvalSurParam(pcurve->GetLimits().GetLow()).GetU();
  const auto isAt = [&](double ratio) {
    return std::abs(u - surface->GetLimits().GetParam(ratio, 0).GetU()) <= resolution;
  };
  if (isAt(0) || isAt(1)) return true;
  if (!isAt(0.5)) ThrowBadTopology();
  return false;
}

void VyrTopHealCanonicalX::TakeSharedLine(Params line, VyrIsoParameter kind, bool isOnSeam,
                                          const VyrMathVector& tangent) {
  if (!isOnSeam) {
    sides_[0].pcurve = sides_[1].pcurve = CreatePLine(sides_[0], line);
    return TieCurves(1);
  }
  const VyrSurLimits limits = sides_[0].surface->GetLimits();
  const VyrSurParam middle(line[0].GetU(), (line[0].GetV() + line[1].GetV()) / 2, sides_[0].surface);
  const bool isLow = IsAtLowSide(sides_[0], kind, middle, tangent);
  if (isLow == IsAtLowSide(sides_[1], kind, middle, tangent)) ThrowBadTopology();
  for (int i : {0, 1}) {
    const double u = (isLow == (i == 0) ? limits.GetLow() : limits.GetHigh()).GetU();
    for (VyrSurParam& param : line) param.SetU(u);
    sides_[i].isOnSeam = true;
    sides_[i].pcurve = CreatePLine(sides_[i], line);
  }
  TieCurves(1);
}

// A fillet round a boss whose wall is in two faces: the wall's edge goes on over the torus. Where a cut ends it, it
// keeps its place.
void VyrTopHealCanonicalX::RunTorusTorus() {
  if (sides_[0].surface != sides_[1].surface) ThrowBadTopology();
  Params line;
  VyrTopOpVertex* const vertices[2] = {edge_->GetStartVertex(), edge_->GetEndVertex()};
  VyrTopHealEdge* ruling = nullptr;
  std::optional<int> cut;
  for (int i : {0, 1}) {
    VyrTopHealEdge* beside[2];
    VyrTopOpFace* beyond[2];
    for (int j : {0, 1}) {
      beside[j] = VyrCastToHealObject(vertices[i]->GetAdjacentEdgeOnFace(edge_, sides_[j].face));
      if (!beside[j]) ThrowBadTopology();
      beyond[j] = beside[j]->GetOtherFace(sides_[j].face);
      if (!beyond[j]) ThrowBadTopology();
    }
    if (!beside[0]->IsCanonicalTangent() && !beside[1]->IsCanonicalTangent()) {
      if (cut) ThrowBadTopology();
      cut = i;
      continue;
    }
    for (int j : {0, 1}) {
      if (!beside[j]->GetCanonicalIsoV(sides_[j].face)) ThrowBadTopology();
    }
    line[i].SetV(*beside[0]->GetCanonicalIsoV(sides_[0].face));
    if (beyond[0] == beyond[1]) {
      if (!beyond[0]->IsPlane()) ThrowBadTopology();
      continue;
    }
    const bool isWall =
        (beyond[0]->IsCylinder() || beyond[0]->IsCone()) && beyond[0]->GetSurface() == beyond[1]->GetSurface();
    if (!isWall || ruling) ThrowBadTopology();
    ruling = VyrCastToHealObject(vertices[i]->GetAdjacentEdgeOnFace(beside[0], beyond[0]));
  }
  if (!ruling && !cut) ThrowBadTopology();

  VyrMathPoint place;
  VyrCrvLimits unused;
  edge_->GetMidPoint(place, unused);
  if (ruling) {
    // A line on a cone may begin in its apex, on the axis.
    const VyrEdgeCurve* const curve = ruling->GetHealedCurve() ? ruling->GetHealedCurve() : ruling->GetEdgeCurve();
    VyrCrvParam middle;
    middle.SetParam(0.5, curve->GetLimits());
    place = curve->EvalPoint(middle);
  }
  const VyrSurface& torus = *sides_[0].surface;
  VyrSurParam at;
  const int found = torus.GetBasicSurface()->GetParam(place, at);
  Require(found == 1 || found == 2);
  for (VyrSurParam& param : line) param = VyrSurParam(at.GetU(), param.GetV(), &torus);
  if (cut) line[*cut].SetV(GetVBehindCut(*vertices[*cut], *vertices[1 - *cut], line[1 - *cut]));
  const VyrSurLimits limits = torus.GetLimits();
  const bool isOnSeam = std::min(std::abs(at.GetU() - limits.GetLow().GetU()),
                                 std::abs(at.GetU() - limits.GetHigh().GetU())) <= resolution_;
  // The edge may have gone round with the seam.
  TakeSharedLine(line, VyrIsoU, isOnSeam, torus.EvalPoint(line[1]) - torus.EvalPoint(line[0]));
}

// Almost half round the tube, the way that the edge has gone.
double VyrTopHealCanonicalX::GetVBehindCut(VyrTopOpVertex& cut, VyrTopOpVertex& start, const VyrSurParam& from) const {
  constexpr double kShare = 0.45;
  const VyrSurface& torus = *sides_[0].surface;
  VyrMathPoint places[2];
  start.GetAveragePoint(places[0]);
  cut.GetAveragePoint(places[1]);
  VyrMathVector du, dv;
  torus.EvalFirstDerivatives(from, du, dv);
  const double way = kShare * Vyr2PI * sides_[0].face->GetTorus()->GetMinorRadius();
  const VyrSurLimits limits = torus.GetLimits();
  return std::clamp(from.GetV() + ((places[1] - places[0]) * dv > 0 ? way : -way), limits.GetLow().GetV(),
                    limits.GetHigh().GetV());
}
