/*
 * Works out how a contact piece can end at another node than it does now, and puts the new piece
 * in place of the old one. Find changes nothing: it follows the edge where a support is one,
 * otherwise it bends the piece across both surfaces, and answers nothing if no such way holds
 * within the resolution. Take then overwrites the piece by its number, so a detour is good only
 * while the pieces keep their numbers. The node left behind is united with the new one as soon as
 * no piece that counts ends there.
 */
#include "VyrDetours.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>
#include <vector>

#include "VyrCurveFoot.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrFace.h"
#include "VyrNearestTurn.h"
#include "VyrPCurve.h"
#include "VyrResultCurves.h"
#include "VyrSolveInPlane.h"
#include "VyrSurface.h"
#include "VyrVertex.h"

namespace {

// Where a node is on a surface, and how its curve runs there.
void Lay(const VyrSurface& surface, const VyrSurParam& at, int first, VyrTraceNode& node) {
  VyrMathVector du, dv;
  surface.EvalFirstDerivatives(at, du, dv);
  // Entries 0 and 1 belong to the first surface, 2 and 3 to the second. The tangent must be set
  // before, as its parts along du and dv become the rates of u and v.
  node.x[first] = at.GetU();
  node.x[first + 1] = at.GetV();
  VyrSolveInPlane(du, dv, node.tangent, node.dx[first], node.dx[first + 1]);
}

// The sense is -1 when the piece is walked towards lower parameters, so that the tangent points
// the way of the walk.
VyrTraceNode MakeNode(const VyrContactPiece& piece, double at, int sense) {
  VyrTraceNode node;
  const VyrCrvParam on(at, piece.curve);
  node.point = piece.curve->EvalPoint(on);
  node.tangent = piece.curve->EvalFirstDerivative(on) * sense;
  node.tangent.Normalize();
  for (const int k : {0, 1}) {
    const VyrSurParam there = piece.pcurves[k]->EvalSurParam(piece.curve->ConvertParam(on, piece.pcurves[k]));
    Lay(*piece.pcurves[k]->GetSurface(), there, 2 * k, node);
  }
  return node;
}

// Of a piece that gives way as a whole. One that is short beside the way to its new end may lead elsewhere: then it
// begins straight to there.
VyrTraceNode MakeStart(const VyrContactPiece& piece, double at, int sense, const VyrMathPoint& target) {
  constexpr double kShort = 0.25;
  VyrTraceNode node = MakeNode(piece, at, sense);
  VyrMathVector chord = target - node.point;
  // Normalize gives the former length and leaves the chord a unit vector, which serves as tangent
  // below. With a chord of 4 a piece of length 2 keeps its own direction, one of length 0.5 does
  // not.
  if (piece.GetLength() > kShort * chord.Normalize()) return node;
  node.tangent = chord;
  for (const int k : {0, 1}) {
    const VyrSurface& surface = *piece.pcurves[k]->GetSurface();
    Lay(surface, {node.x[2 * k], node.x[2 * k + 1], &surface}, 2 * k, node);
  }
  return node;
}

VyrTraceNode MakeEnd(const VyrContactPiece& piece, const VyrMathPoint& target, const VyrTraceNode& before) {
  VyrTraceNode node;
  node.point = target;
  VyrMathVector chord = target - before.point;
  chord.Normalize();
  // Mirrors the tangent at the chord, as at both ends of a circular arc: with the chord (1, 0),
  // (0.8, 0.6) becomes (0.8, -0.6). The target must differ from the point before, or the chord has
  // no direction.
  node.tangent = chord * (2 * (before.tangent * chord)) - before.tangent;
  for (const int k : {0, 1}) {
    const VyrSurface& surface = *piece.pcurves[k]->GetSurface();
    VyrSurParam at;
    surface.GetParam(target, at);
    // On a closed surface the parameters found may be a whole turn away from those of the node
    // before, and the cubic between them would run around it.
    Lay(surface, VyrGetNearestTurn(surface, at, {before.x[2 * k], before.x[2 * k + 1], &surface}), 2 * k, node);
  }
  return node;
}

// Places along a part of the piece, so many that the cubics between them follow it.
std::vector<VyrTraceNode> Follow(const VyrContactPiece& piece, double from, double to, double tolerance) {
  constexpr int kMost = 256;
  const int sense = from < to ? 1 : -1;
  std::vector<VyrTraceNode> nodes;
  // Doubles the number of cubics from 1 up to 256 until they follow. The nodes of the last try are
  // returned in any case.
  for (int count = 1; count <= kMost; count *= 2) {
    nodes.clear();
    for (int i = 0; i <= count; ++i) nodes.push_back(MakeNode(piece, std::lerp(from, to, double(i) / count), sense));
    const auto isOnPiece = [&](const VyrMathPoint& point) {
      const double at = VyrFindNearest(*piece.curve, point, std::min(from, to), std::max(from, to));
      return piece.curve->EvalPoint({at, piece.curve}).DistanceTo(point) < tolerance;
    };
    // A cubic may cross the piece in the middle.
    bool follows = true;
    for (int i = 0; i < count && follows; ++i) {
      for (const double ratio : {0.25, 0.5, 0.75}) {
        VyrTraceNode guess;
        VyrInterpolate(nodes[i], nodes[i + 1], ratio, guess);
        // A guess has separate parameters on each surface, so both points must be close to the
        // piece.
        for (const int k : {0, 1}) {
          const VyrSurface* const surface = piece.pcurves[k]->GetSurface();
          follows = follows && isOnPiece(surface->EvalPoint({guess.x[2 * k], guess.x[2 * k + 1], surface}));
        }
      }
    }
    if (follows) break;
  }
  return nodes;
}

}  // namespace

std::optional<VyrDetours::Detour> VyrDetours::Find(int number, int end, int to) const {
  const Piece& piece = pieces_[number];
  std::optional<Piece> way;
  const bool isOnEdge[] = {piece.supports[0]->GetDimension() == 1, piece.supports[1]->GetDimension() == 1};
  if (isOnEdge[0] || isOnEdge[1]) {
    // If both supports are edges, the first one leads.
    way = FindAlongEdge(piece, end, to, isOnEdge[0] ? 0 : 1);
  } else {
    way = FindBetweenFaces(piece, end, to);
  }
  if (!way) return std::nullopt;
  return Detour{number, piece.nodes[end], to, *way};
}

// Tests five places on the edge between both parameters, for example 2, 3, 4, 5 and 6 from 2 to 6.
// A face counts with its whole surface here, not only within its borders.
bool VyrDetours::LieTogether(const Piece& piece, int operand, const VyrCrvParam& from, const VyrCrvParam& to) const {
  const auto& edge = static_cast<const VyrEdge&>(*piece.supports[operand]);
  const VyrCell* const other = piece.supports[1 - operand];
  return std::ranges::all_of(std::array{0.0, 0.25, 0.5, 0.75, 1.0}, [&](double ratio) {
    const VyrEdgeCurve* const curve = edge.GetCurve();
    const VyrMathPoint point = curve->EvalPoint({std::lerp(from.GetParam(), to.GetParam(), ratio), curve});
    if (other->GetDimension() == 1) return VyrGetDistanceFrom(static_cast<const VyrEdge&>(*other), point) < resolution_;
    const VyrSurface& surface = *static_cast<const VyrFace*>(other)->GetSurface();
    VyrSurParam at;
    surface.GetParam(point, at);
    return surface.EvalPoint(at).DistanceTo(point) < resolution_;
  });
}

std::optional<VyrContactPiece> VyrDetours::FindAlongEdge(const Piece& piece, int end, int to, int k) const {
  auto* const edge = static_cast<VyrEdge*>(piece.supports[k]);
  if (!piece.others[0].empty() || !piece.others[1].empty()) return std::nullopt;
  // Feet on the edge of the end that is given up, of the new end and of the end that stays.
  const VyrCrvParam last = VyrFindFootOn(*edge, piece.GetEnd(piece.nodes[end])),
                    target = VyrFindFootOn(*edge, nodes_[to].point),
                    other = VyrFindFootOn(*edge, piece.GetEnd(piece.nodes[1 - end]));
  // Only the stretch between the old and the new end is tested.
  if (!LieTogether(piece, k, last, target)) return std::nullopt;
  const VyrListPtrVyrFace there = operands_.GetFacesAt(1 - k, piece.supports[1 - k]);
  VyrFace* face = nullptr;
  for (VyrFace* const one : there) {
    if (!face && one->GetSurface() == piece.pcurves[1 - k]->GetSurface()) face = one;
  }
  const auto [low, high] = std::minmax({other.GetParam(), target.GetParam()});
  const VyrEdgeCurve* const own = edge->GetCurve();
  // Nothing is left of the piece when the new end falls on the one that stays.
  if (!face || low >= high) return std::nullopt;
  const std::vector<Tied> ties = TieToSurface(edge, face, {{low, own}, {high, own}});
  // One piece has one curve, so a stretch that is tied in several parts, or not at all, cannot
  // replace it.
  if (ties.size() != 1) return std::nullopt;
  const Tied& tied = ties.front();
  Piece way = piece;
  way.curve = tied.curve;
  way.from = tied.curve->ConvertParam(tied.limits.GetLow(), tied.curve).GetParam();
  way.to = tied.curve->ConvertParam(tied.limits.GetHigh(), tied.curve).GetParam();
  way.nodes[0] = piece.nodes[1 - end];
  way.nodes[1] = to;
  // The lower parameter on the edge belongs to nodes[0]. With the kept end at 7 and the target at
  // 3 that is the target.
  if (target.GetParam() < other.GetParam()) std::swap(way.nodes[0], way.nodes[1]);
  // The tied curve may run against the edge. Limits and nodes are swapped together, so each node
  // stays at its own limit; the new node need not have the index of the old one.
  if (way.from > way.to) {
    std::swap(way.from, way.to);
    std::swap(way.nodes[0], way.nodes[1]);
  }
  way.pcurves[1 - k] = tied.pcurve;
  for (VyrFace* const beside : operands_.GetFacesBeside(k, edge)) {
    if (VyrPCurve* const pcurve = edge->GetPCurve(beside)) {
      way.pcurves[k] = pcurve;
      break;
    }
  }
  return way;
}

std::optional<VyrContactPiece> VyrDetours::FindBetweenFaces(const Piece& piece, int end, int to) const {
  constexpr double kAway = 3, kLeast = 20;  // in distances between both nodes, and in resolutions
  constexpr int kHalvings = 30;
  if (!piece.others[0].empty() || !piece.others[1].empty()) return std::nullopt;
  const VyrMathPoint last = piece.GetEnd(piece.nodes[end]), target = nodes_[to].point;
  const double start = end == 0 ? piece.to : piece.from;
  double near = end == 0 ? piece.from : piece.to, far = start;
  // Nodes 0.5 apart at a resolution of 0.01 give max(1.5, 0.2) = 1.5: the piece is left that far
  // before its old end, which gives the new part room to bend.
  const double away = std::max(kAway * last.DistanceTo(target), kLeast * resolution_);
  const auto isAway = [&](double at) { return piece.curve->EvalPoint({at, piece.curve}).DistanceTo(last) > away; };
  // If even the middle of the piece is not far enough away, far stays at the start and the whole
  // piece gives way.
  far = isAway(0.5 * (near + far)) ? 0.5 * (near + far) : far;
  // Near stays within the distance and far beyond it, so far closes in on the place where the
  // piece leaves the old end's surroundings.
  for (int i = 0; i < kHalvings && far != start; ++i) {
    const double middle = 0.5 * (near + far);
    (isAway(middle) ? far : near) = middle;
  }
  const int sense = end == 0 ? -1 : 1;
  std::vector<VyrTraceNode> nodes;
  if (far == start) {
    nodes.push_back(MakeStart(piece, start, sense, target));
  } else {
    nodes = Follow(piece, start, far, resolution_ / 20);
  }
  // It would have to turn back.
  if (nodes.back().tangent * (target - nodes.back().point) <= 0) return std::nullopt;
  nodes.push_back(MakeEnd(piece, target, nodes.back()));
  // With end 0 the nodes were gathered from the upper limit down. Reversed, the curve runs as the
  // piece does, and nodes[end] below is the right one to replace.
  if (end == 0) VyrReverse(nodes);
  VyrEdgeCurve* const curve =
      VyrMakeEdgeCurve(factory_, piece.pcurves[0]->GetSurface(), piece.pcurves[1]->GetSurface(), nodes);
  if (!curve || curve->GetGap() > resolution_) return std::nullopt;
  Piece way = piece;
  way.curve = curve;
  const VyrCrvLimits limits = curve->GetLimits();
  way.from = limits.GetLow().GetParam();
  way.to = limits.GetHigh().GetParam();
  way.nodes[end] = to;
  for (const int k : {0, 1}) way.pcurves[k] = curve->GetPCurve(piece.pcurves[k]->GetSurface());
  return way;
}

void VyrDetours::Take(const Detour& detour) {
  pieces_[detour.piece] = detour.way;
  const auto endsThere = [&](const Piece& one) {
    return !one.isDropped && std::ranges::count(one.nodes, detour.left) > 0;
  };
  // Asked after the piece is replaced, or its old state would still hold the node.
  if (std::ranges::none_of(pieces_, endsThere)) GiveUp(detour.left, detour.to);
}

void VyrDetours::GiveUp(int node, int other) {
  const int main = nodes_.GetMain(other);
  // A negative main marks a node that stands for itself. One that is already united, or is the
  // main node of the other, stays as it is.
  if (main != node && nodes_[node].main < 0) nodes_.Unite(main, node);
}
