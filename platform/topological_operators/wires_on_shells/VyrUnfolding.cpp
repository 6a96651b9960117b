#include "VyrUnfolding.h"

#include <algorithm>
#include <memory>

#include "VyrAs.h"
#include "VyrCone.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFlatCone.h"
#include "VyrMathConstants.h"
#include "VyrNearestTurn.h"
#include "VyrPCurve.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrVertex.h"
#include "VyrVertexIterator.h"

namespace {

constexpr double kTenthOfDegree = VyrPI / 1800;
constexpr std::size_t kMostTurns = 100;  // round a vertex

[[noreturn]] void ThrowBadTopology() {
  throw VyrTopOpIntError(15, "TopOpIntBadTopology");
}

// A face as it is seen from a vertex of one of its edges, or from one that lies on the edge or in its gap.
struct Border {
  short side;
  VyrSurParam place;
  VyrMathVector normal, along, into;  // along the edge, and across it into the face
  bool isTip = false;                 // of a cone: the normal is that of the whole ruling

  Border(const VyrFace* face, const VyrEdge* edge, const VyrVertex* vertex, short ofSeam = 1)
      : side(edge->GetSideInFace(face)) {
    if (side == 2) side = ofSeam;
    VyrEdgeCurve* const curve = edge->GetCurve();
    short sense = 1;
    const VyrPCurve* const pcurve = side != 0 ? edge->GetPCurve(face, side, &sense) : nullptr;
    if (!curve || !pcurve) ThrowBadTopology();
    VyrCrvParam at;
    if (!vertex->GetParamOnEdge(edge, at)) at = VyrFindFootOn(*edge, vertex->GetMathPoint());
    const VyrCrvParam there = curve->ConvertParam(at, pcurve);
    place = pcurve->EvalSurParam(there);
    along = pcurve->EvalFirstDerivative(there) * sense;
    if (along.Normalize() == 0) ThrowBadTopology();
    if (!face->EvalNormal(place, normal)) {
      const auto* const cone = VyrAs<VyrCone>(face->GetSurface());
      isTip = cone && face->EvalNormal({place.GetU(), 0, cone}, normal);
      if (!isTip) ThrowBadTopology();
    }
    into = (normal ^ along) * side;
  }
};

// Of the two sides of a seam the one next to the place.
Border SeeBorder(const VyrFace* face, const VyrEdge* edge, const VyrVertex* vertex, const VyrSurParam& place) {
  const Border border(face, edge, vertex);
  if (edge->GetSideInFace(face) != 2) return border;
  const Border other(face, edge, vertex, -1);
  return other.place.DistanceTo(place) < border.place.DistanceTo(place) ? other : border;
}

// A vector of the face at a place close to the border, as it is seen from there. Around the tip of a cone both may lie
// on different rulings, however close they are.
VyrMathVector SeeFrom(const Border& border, const VyrFace* face, const VyrMathVector& vector,
                      const VyrSurParam& place) {
  const auto* const cone = VyrAs<VyrCone>(face->GetSurface());
  if (!cone) return vector;
  const VyrSurParam from = border.isTip ? place : VyrGetNearestTurn(*cone, place, border.place);
  return VyrFlatCone(*cone).Carry(vector, from, border.place);
}

// Along the edge away from the vertex.
VyrMathVector GetWayOut(const VyrEdge* edge, const Border& seen, const VyrVertex* vertex) {
  return vertex->GetSide(edge) == -1 ? -seen.along : seen.along;
}

// The corner of the face at the vertex, which begins at the edge, holds the direction.
bool IsInCorner(const VyrUnfoldedWay& way, const VyrEdge* edge, const VyrEdge* nextEdge, const VyrVertex* vertex) {
  if (nextEdge == edge) return true;
  const Border first = SeeBorder(way.face, edge, vertex, way.place),
               second = SeeBorder(way.face, nextEdge, vertex, way.place);
  const VyrMathVector from = GetWayOut(edge, first, vertex),
                      to = SeeFrom(first, way.face, GetWayOut(nextEdge, second, vertex), second.place);
  const VyrMathVector axis = from ^ first.into;
  const double turn = from.GetAngleTo(SeeFrom(first, way.face, way.direction, way.place), axis);
  return turn <= from.GetAngleTo(to, axis) + kTenthOfDegree || turn >= Vyr2PI - kTenthOfDegree;
}

// The face closes around the vertex: the way goes straight on, but not over an apex.
bool LeavePole(const VyrVertex* vertex, const VyrEdge* seam, VyrUnfoldedWay& way) {
  const VyrPCurve* const pcurve = seam->GetPCurve(way.face);
  VyrCrvParam at;
  VyrMathVector normal;
  if (!pcurve || !vertex->GetParamOnEdge(seam, at)) return false;
  way.place = pcurve->EvalSurParam(seam->GetCurve()->ConvertParam(at, pcurve));
  return way.face->EvalNormal(way.place, normal);
}

// Takes a way that leaves the first face to where it lies next. False when there is no such face.
bool FollowFan(VyrVertex* vertex, const std::vector<VyrFanStep>& fan, VyrUnfoldedWay& way) {
  if (fan.size() == 1 && fan.front().face == way.face) return LeavePole(vertex, fan.front().edge, way);
  if (SeeBorder(way.face, fan.front().edge, vertex, way.place).isTip) return false;
  for (std::size_t i = 0; i + 1 < fan.size(); ++i) {
    way = VyrUnfoldOverEdge(way, fan[i].face, fan[i].edge, vertex);
    if (IsInCorner(way, fan[i].edge, fan[i + 1].edge, vertex)) return true;
  }
  return false;
}

// A way that has its place beside a vertex, carried from face to face.
class Passage {
public:
  Passage(const VyrUnfoldedWay& way, const Border& start)
      : onward_{way.face, start.place, SeeFrom(start, way.face, way.direction, way.place)}, left_(onward_) {
    const VyrSurface& surface = *way.face->GetSurface();
    const VyrMathPoint vertex = surface.EvalPoint(start.place);
    place_ = vertex + SeeFrom(start, way.face, surface.EvalPoint(way.place) - vertex, way.place);
    onward_.direction.Normalize();
    left_.direction = start.normal ^ onward_.direction;
    firstOnward_ = onward_.direction, firstLeft_ = left_.direction;
    SeePlace(start.place);
  }

  void GoOver(const VyrEdge* edge, VyrFace* to, const VyrVertex* vertex) {
    onward_ = VyrUnfoldOverEdge(onward_, to, edge, vertex);
    left_ = VyrUnfoldOverEdge(left_, to, edge, vertex);
    SeePlace(onward_.place);
  }
  // How far ahead it crosses an edge that leads out of the vertex.
  std::optional<double> FindCrossing(const VyrEdge* edge, const VyrVertex* vertex) const {
    const VyrFace* const face = onward_.face;
    const Border border = SeeBorder(face, edge, vertex, onward_.place);
    const VyrMathVector wayOut = GetWayOut(edge, border, vertex),
                        onward = SeeFrom(border, face, onward_.direction, onward_.place),
                        left = SeeFrom(border, face, left_.direction, onward_.place);
    const double aside = beside_ * left_.direction, slope = wayOut * left;
    if (aside * slope <= 0) return std::nullopt;
    return aside / slope * (wayOut * onward) - beside_ * onward_.direction;
  }
  VyrUnfoldedPass Enter(double ahead) const { return {onward_, beside_, onward_.direction * ahead}; }

  const VyrUnfoldedWay& GetWay() const { return onward_; }
  const VyrMathVector& GetBeside() const { return beside_; }

private:
  // Faces that are a little off each other see the vertex in places of their own.
  void SeePlace(const VyrSurParam& vertex) {
    const VyrMathVector off = place_ - onward_.face->GetSurface()->EvalPoint(vertex);
    beside_ = onward_.direction * (off * firstOnward_) + left_.direction * (off * firstLeft_);
  }

  VyrMathPoint place_;
  VyrUnfoldedWay onward_, left_;
  VyrMathVector firstOnward_, firstLeft_, beside_;
};

// One side of the vertex, and where a way crosses the first edge there; none when it passes on the other side.
struct SideOfVertex {
  std::vector<VyrFanStep> fan;
  std::optional<double> crossing = std::nullopt;
};

}  // namespace

VyrUnfoldedWay VyrUnfoldOverEdge(const VyrUnfoldedWay& way, VyrFace* to, const VyrEdge* edge, const VyrVertex* vertex) {
  const Border left = SeeBorder(way.face, edge, vertex, way.place);
  const Border entered(to, edge, vertex, static_cast<short>(-left.side));
  const VyrMathVector direction = SeeFrom(left, way.face, way.direction, way.place);
  return {to, entered.place, entered.along * (direction * left.along) - entered.into * (direction * left.into)};
}

VyrUnfoldedPass VyrUnfoldPastEdge(const VyrUnfoldedWay& way, VyrFace* to, const VyrEdge* edge, const VyrVertex* vertex,
                                  double most) {
  const Border left = SeeBorder(way.face, edge, vertex, way.place);
  Passage passage(way, left);
  passage.GoOver(edge, to, vertex);
  const Border entered(to, edge, vertex, static_cast<short>(-left.side));
  const double missing = -(passage.GetBeside() * entered.into), speed = passage.GetWay().direction * entered.into;
  if (missing <= 0) return passage.Enter(0);
  if (missing <= speed * most) return passage.Enter(missing / speed);
  return {passage.GetWay(), passage.GetBeside(), entered.into * missing};
}

std::vector<VyrFanStep> VyrWalkAround(VyrVertex* vertex, VyrShell* shell, const VyrFace* first, int sense,
                                      VyrTopData* data) {
  const std::unique_ptr<VyrVertexIterator> walk(vertex->CreateRadialIterator(shell, data));
  if (!walk) ThrowBadTopology();
  std::vector<VyrCell*> cells;
  while (VyrCell* const cell = walk->Next()) cells.push_back(cell);
  const int count = static_cast<int>(cells.size());
  const int start = static_cast<int>(std::find(cells.begin(), cells.end(), first) - cells.begin());
  if (start == count) return {};
  const bool isClosed = count % 2 == 0;  // an open fan ends with an edge, as it begins
  const auto getCell = [&](int distance) {
    const int i = start + sense * distance;
    return isClosed ? cells[(i % count + count) % count] : i >= 0 && i < count ? cells[i] : nullptr;
  };
  std::vector<VyrFanStep> steps;
  for (int i = 1; VyrEdge* const edge = VyrAs<VyrEdge>(getCell(i)); i += 2) {
    steps.push_back({edge, VyrAs<VyrFace>(getCell(i + 1))});
    if (!steps.back().face || i + 1 == count) break;
  }
  return steps;
}

std::vector<VyrUnfoldedWay> VyrUnfoldAround(VyrVertex* vertex, VyrShell* shell, const VyrUnfoldedWay& way,
                                            VyrTopData* data) {
  std::vector<VyrUnfoldedWay> found;
  for (const int sense : {1, -1}) {
    VyrUnfoldedWay next = way;
    const std::vector<VyrFanStep> fan = VyrWalkAround(vertex, shell, way.face, sense, data);
    try {
      if (!FollowFan(vertex, fan, next)) continue;
    } catch (const VyrError&) {
      continue;  // there is no way round here
    }
    const bool isKnown =
        !found.empty() && found[0].face == next.face && found[0].direction.GetAngleTo(next.direction) < kTenthOfDegree;
    if (!isKnown) found.push_back(next);
  }
  return found;
}

std::optional<VyrUnfoldedPass> VyrUnfoldPast(VyrVertex* vertex, VyrShell* shell, const VyrUnfoldedWay& way,
                                             double least, VyrTopData* data) {
  try {
    SideOfVertex sides[] = {{VyrWalkAround(vertex, shell, way.face, 1, data)},
                            {VyrWalkAround(vertex, shell, way.face, -1, data)}};
    if (sides[0].fan.empty() || sides[1].fan.empty()) return std::nullopt;
    Passage passage(way, SeeBorder(way.face, sides[0].fan.front().edge, vertex, way.place));
    for (SideOfVertex& side : sides) side.crossing = passage.FindCrossing(side.fan.front().edge, vertex);
    // A way across the corner of its face has come over the one edge, and leaves it over the other.
    const SideOfVertex& side = sides[sides[1].crossing > sides[0].crossing ? 1 : 0];
    // Around a sharp tip it comes back to its first face, and may wind round again.
    const std::size_t count = side.fan.size();
    const std::size_t most = count > 1 && side.fan.back().face ? kMostTurns * count : count - 1;
    for (std::size_t i = 0; side.crossing && i < most; ++i) {
      const VyrFanStep& step = side.fan[i % count];
      passage.GoOver(step.edge, step.face, vertex);
      const double entered = std::max(passage.FindCrossing(step.edge, vertex).value_or(0), 0.0);
      const std::optional<double> left = passage.FindCrossing(side.fan[(i + 1) % count].edge, vertex);
      if (!left || *left - entered > least) return passage.Enter(entered);
    }
  } catch (const VyrError&) {
    // there is no way round here
  }
  return std::nullopt;
}
