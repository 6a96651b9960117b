#include "VyrCrossingEdge.h"

#include <algorithm>
#include <array>
#include <optional>

#include "VyrBlade.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrFaceLocator.h"
#include "VyrJointSides.h"
#include "VyrMathBox.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

namespace {

// Whether the face is there, or goes on there in a neighbour on its surface, as half of a cylinder does.
bool IsCovering(const VyrFace& face, const VyrSurParam& at, const VyrBody& body) {
  const auto isInside = [&](const VyrFace& one) { return VyrLocateInFace(&one, at).position == -1; };
  if (isInside(face)) return true;
  const std::shared_ptr<const VyrFaceBorder> border = VyrFaceBorder::Get(&face);
  for (const VyrBorderUse use : border->GetUses()) {
    VyrListPtrVyrCell beside;
    if (use.edge) use.edge->GetBoundedCells(&body, beside);
    for (const VyrCell* const cell : beside) {
      const auto& next = static_cast<const VyrFace&>(*cell);
      if (&next != &face && next.GetSurface() == face.GetSurface() && isInside(next)) return true;
    }
  }
  return false;
}

// The side of the surface on which a face first gets farther from it than `depth`, on its way from an edge; 0 where it
// ends before. `beside` is the place on the surface there.
int FindSide(const VyrFace& face, const VyrSurface& surface, const VyrMathPoint& from, const VyrMathVector& way,
             double depth, VyrSurParam& beside) {
  constexpr double kGrowth = 1.5;
  VyrMathBox box;
  face.GetBoundingBox(box);
  const double longest = box.GetSize().Norm();
  for (double step = 2 * depth; step < longest; step *= kGrowth) {
    VyrSurParam at;
    VyrMathVector normal;
    if (face.GetSurface()->GetParam(from + way * step, at) == 0 || VyrLocateInFace(&face, at).position != -1) return 0;
    const VyrMathPoint place = face.GetSurface()->EvalPoint(at);
    if (surface.GetParam(place, beside) == 0 || !surface.EvalNormal(beside, normal)) return 0;
    const VyrMathVector apart = place - surface.EvalPoint(beside);
    if (apart.Norm() > depth) return apart * normal < 0 ? -1 : 1;
  }
  return 0;
}

// The way leads from the edge into the face: behind a slit there may be another part of it, on the other side. Where
// the other face has ended before, they do not pass each other.
int FindSideBeside(const VyrEdge& edge, const VyrMathPoint& from, const VyrFace& face, const VyrFace& other,
                   double depth, const VyrBody& body) {
  std::optional<VyrMathVector> inwards = VyrJointSides::FindWayInto(face, edge, from);
  if (!inwards || inwards->Normalize() == 0) return 0;
  VyrSurParam beside;
  const int side = FindSide(face, *other.GetSurface(), from, *inwards, depth, beside);
  return side != 0 && IsCovering(other, beside, body) ? side : 0;
}

// How far faces may lie beside each other's places: as far as their gaps add up to.
double GetRoom(const VyrFace& face, const VyrListPtrVyrCell& beside) {
  double gap = VyrFaceBorder::Get(&face)->GetGap();
  for (const VyrCell* const other : beside) {
    gap = std::max(gap, VyrFaceBorder::Get(static_cast<const VyrFace*>(other))->GetGap());
  }
  return 2 * (gap + face.GetTolerance().GetResolution());
}

bool LiesOn(VyrEdge& edge, const VyrCell& cell) {
  VyrListPtrVyrCell supports;
  edge.GetLyingOnCells(nullptr, supports);
  return std::ranges::find(supports, &cell) != supports.end();
}

// The two faces of an edge and those of another one that runs over it, all of which leave a place there.
class CrossingFan {
public:
  CrossingFan(const VyrMathPoint& place, const VyrMathVector& along, double room)
      : place_(place), along_(along), room_(room) {}

  // False where they tell nothing.
  bool Add(VyrEdge& edge, const VyrCrvParam& at, const VyrBody& body) {
    VyrListPtrVyrCell beside;
    edge.GetBoundedCells(&body, beside);
    VyrMathVector tangent;
    if (beside.Size() != 2 || !edge.GetTangent(at, tangent)) return false;
    const short sense = tangent * along_ < 0 ? -1 : 1;
    for (const VyrCell* const cell : beside) {
      const auto* const face = static_cast<const VyrFace*>(cell);
      VyrSurParam foot;
      VyrMathVector normal;
      if (face->GetSurface()->GetParam(place_, foot) == 0 || !face->EvalNormal(foot, normal)) return false;
      const auto side = static_cast<short>(edge.GetSideInFace(face) * sense);
      blades_.emplace_back(static_cast<int>(faces_.size()), side, *face->GetSurface(), foot, normal, along_);
      faces_.push_back(face);
    }
    return true;
  }

  // The faces of one edge go through those of the other one when they leave by turns, each clear of the one before.
  bool Crosses(double reach) {
    VyrBlade::Sort(blades_, reach);
    for (std::size_t i = 0; i < blades_.size(); ++i) {
      const VyrBlade &blade = blades_[i], &next = blades_[(i + 1) % blades_.size()];
      if (blade.face / 2 == next.face / 2 || !IsBehind(next, blade)) return false;
    }
    return true;
  }

private:
  // Round the edge, by more than the room: both edges may lie so far apart.
  bool IsBehind(const VyrBlade& blade, const VyrBlade& before) const {
    const VyrFace& face = *faces_[blade.face];
    if (blade.inwards * before.inwards > 0) {
      VyrMathVector normal;
      if (!before.surface->EvalNormal(before.at, normal)) return false;
      VyrSurParam beside;
      return FindSide(face, *before.surface, place_, blade.inwards, room_, beside) * (normal * before.turn) > 0;
    }
    VyrSurParam inside;
    return face.GetSurface()->GetParam(place_ + blade.inwards * (2 * room_), inside) != 0 &&
           VyrLocateInFace(&face, inside, room_).position == -1;
  }

  VyrMathPoint place_;
  VyrMathVector along_;
  double room_;
  std::vector<const VyrFace*> faces_;
  std::vector<VyrBlade> blades_;
};

// The same where the edge runs over one of the face's border. Those that leave one vertex lie side by side there.
bool LeadsThroughAt(const VyrFacePlace& border, VyrEdge& edge, const VyrCrvParam& at, const VyrBody& body,
                    double room) {
  VyrListPtrVyrCell common;
  edge.GetCommonCells(border.edge, common);
  if (border.vertex || common.Size() || LiesOn(edge, *border.edge)) return false;
  VyrMathVector along;
  if (!edge.GetTangent(at, along) || along.Normalize() == 0) return false;
  CrossingFan faces(edge.GetCurve()->EvalPoint(at), along, room);
  return faces.Add(edge, at, body) && faces.Add(*border.edge, border.onEdge, body) &&
         faces.Crosses(edge.GetLength() / 4);
}

}  // namespace

bool VyrLeadsThrough(VyrEdge& edge, const VyrFace& face, const VyrBody& body) {
  const VyrSurface& surface = *face.GetSurface();
  const double reach = 2 * edge.GetTolerance().GetResolution();
  VyrMathBox box;
  face.GetBoundingBox(box);
  VyrCrvParam at;
  VyrSurParam foot;
  VyrMathPoint place;
  const auto evaluate = [&](double ratio) {
    at.SetParam(ratio, edge.GetLimits());
    place = edge.GetCurve()->EvalPoint(at);
  };
  const auto comesNear = [&](double ratio) {
    evaluate(ratio);
    return box.IsContaining(place, reach);
  };
  const auto liesOnSurface = [&](double ratio) {
    evaluate(ratio);
    return surface.GetParam(place, foot) != 0 && surface.EvalPoint(foot).DistanceTo(place) < reach;
  };
  // Nearly all edges of neighbours are told by this: it takes long to find a place on a free surface.
  constexpr std::array kRatios{0.5, 0.1, 0.3, 0.7, 0.9};
  if (std::ranges::none_of(kRatios, comesNear) || !liesOnSurface(0.5)) return false;

  VyrListPtrVyrCell beside;
  edge.GetBoundedCells(&body, beside);
  if (beside.Size() != 2 || LiesOn(edge, face)) return false;  // where it was laid on the face it may pass
  const double room = GetRoom(face, beside);
  return std::ranges::any_of(kRatios, [&](double ratio) {
    if (!comesNear(ratio) || !liesOnSurface(ratio)) return false;
    const VyrFacePlace located = VyrLocateInFace(&face, foot, room);
    if (located.edge) return LeadsThroughAt(located, edge, at, body, room);
    if (located.position != -1) return false;
    const auto findSide = [&](int i) {
      return FindSideBeside(edge, place, static_cast<const VyrFace&>(*beside[i]), face, room, body);
    };
    return findSide(1) * findSide(2) == -1;
  });
}
