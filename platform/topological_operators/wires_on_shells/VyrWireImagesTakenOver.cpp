/*
 * Builds the images of a wire from lying links that its edges and vertices already have, instead
 * of computing them. TakeOver first asks FindLyingStep about every step and gives up before it
 * touches nodes_ or pieces_ if one has no clear image. Then it turns the steps into pieces whose
 * common source vertices become common nodes. For a cut, pieces that run past the border of their
 * face are shortened there, and new ones lead from that place along the joint or round a corner.
 */
#include "VyrWireImagesTakenOver.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>
#include <vector>

#include "VyrContactNodes.h"
#include "VyrCurveFoot.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrLyingLinks.h"
#include "VyrPCurve.h"
#include "VyrSurface.h"
#include "VyrVertex.h"

namespace {
// The cell of the lowest dimension among those that are meant; null for none, and where they are several places.
template <class IsMeant>
VyrCell* FindSupport(VyrCell& cell, IsMeant isMeant) {
  // With links to a face and to an edge of its border, the edge is returned. Two edges that do not
  // bound one another are different places, so the result is null rather than a guess. The links
  // count from 1 and end with a null.
  VyrCell* lowest = nullptr;
  if (!cell.HasLyingLinks()) return lowest;
  for (int i = 1; const VyrLyingLink* const link = cell.GetLyingLinks().GetLink(i); ++i) {
    VyrCell* const support = link->support;
    if (!isMeant(support)) continue;
    if (lowest && lowest != support && !lowest->IsBounding(support) && !support->IsBounding(lowest)) return nullptr;
    if (!lowest || support->GetDimension() < lowest->GetDimension()) lowest = support;
  }
  return lowest;
}

// A face gives an empty side, since the caller fills in the face and the place on it. The foot is
// set for an edge only.
VyrContactSide MakeSide(VyrCell& cell, const VyrMathPoint& point) {
  VyrContactSide side;
  if (cell.GetDimension() == 0) side.vertex = static_cast<VyrVertex*>(&cell);
  if (cell.GetDimension() == 1) {
    side.edge = static_cast<VyrEdge*>(&cell);
    side.onEdge = VyrFindFootOn(*side.edge, point);
  }
  return side;
}
}  // namespace

bool VyrWireImagesTakenOver::TakeOver() {
  std::vector<LyingStep> lying;
  for (int i = 0; i < wire_.Size(); ++i) {
    const std::optional<LyingStep> step = FindLyingStep(i);
    if (!step) return false;
    lying.push_back(*step);
  }
  for (auto& [piece, ends] : lying) {
    for (const int end : {0, 1}) {
      const auto& [source, carrier] = ends[end];
      // The steps before and after a vertex must come out with the same node, so a node already
      // made for this source vertex is used again.
      const std::vector<int> known = nodes_.FindOn(0, source.vertex);
      const int node = piece.nodes[end] =
          known.empty() ? nodes_.AddApart(source.vertex->GetMathPoint(), source, carrier) : known.front();
      // Where the shell touches itself in a corner, each of its sheets may have a vertex there.
      if (nodes_[node].sides[1].GetCell() != carrier.GetCell()) nodes_[node].passes.push_back(carrier);
      if (known.empty()) NoteFurtherSides(node, *source.vertex);
    }
    pieces_.push_back(piece);
  }
  if (parts_.isForCut) FollowJointsPassed();
  return true;
}

// Gives nothing as soon as the image is in doubt: no single support in these faces, a missing or
// common end vertex, no curve on the surface, or an image of no length.
std::optional<VyrWireImagesTakenOver::LyingStep> VyrWireImagesTakenOver::FindLyingStep(int number) const {
  const Step& step = wire_[number];
  const auto findFace = [&](VyrCell* support) -> VyrFace* {
    VyrListPtrVyrCell beside;
    support->GetDimension() == 2 ? beside.Append(support) : support->GetBoundedCells(nullptr, beside);
    const auto face = std::ranges::find_if(beside, [&](const VyrCell* cell) { return faces_.Contains(cell); });
    return face == beside.end() ? nullptr : static_cast<VyrFace*>(*face);
  };
  VyrCell* const carrying = FindSupport(*step.edge, findFace);
  VyrVertex* ends[2];
  step.edge->GetVertices(ends[0], ends[1]);
  if (!carrying || !ends[0] || !ends[1] || ends[0] == ends[1]) return std::nullopt;
  VyrCrvParam first, last;
  step.edge->GetEndParams(first, last);
  // Puts the vertices in the order of the step, which may run against its edge. The comparison is
  // exact, so the step must hold the very parameter of the edge's end.
  if (first.GetParam() != step.start) std::swap(ends[0], ends[1]);

  LyingStep lying;
  Piece& piece = lying.piece;
  piece.step = number;
  piece.from = step.start;
  piece.to = step.end;
  piece.face = findFace(carrying);
  if (carrying->GetDimension() == 1) piece.along = static_cast<VyrEdge*>(carrying);
  // On a ring two ways lead from one end to the other.
  if (piece.along && piece.along->GetStartVertex() == piece.along->GetEndVertex()) return std::nullopt;
  piece.curve = piece.along ? piece.along->GetCurve() : step.edge->GetCurve();
  piece.pcurve = piece.curve->GetPCurve(piece.face->GetSurface());
  if (!piece.pcurve) return std::nullopt;
  const auto isBesideFace = [&](const VyrCell* cell) { return cell == piece.face || cell->IsBounding(piece.face); };
  for (const int end : {0, 1}) {
    VyrCell* const there = FindSupport(*ends[end], isBesideFace);
    if (!there) return std::nullopt;
    const VyrMathPoint point = ends[end]->GetMathPoint();
    double& at = end == 0 ? piece.start : piece.end;
    // Along a joint the piece uses the joint's curve, whose parameters are not those of the
    // source, so the end is found by its foot. Elsewhere the source curve itself is used and the
    // parameters carry over.
    at = piece.along ? VyrFindFootOn(*piece.along, point).GetParam() : end == 0 ? step.start : step.end;
    auto& [source, carrier] = lying.ends[end];
    source.vertex = ends[end];
    carrier.face = piece.face;
    carrier.onFace = piece.pcurve->EvalSurParam(piece.curve->ConvertParam({at, piece.curve}, piece.pcurve));
    carrier.Join(MakeSide(*there, point));
  }
  if (piece.start == piece.end) return std::nullopt;
  // Beside a joint both ends may count as on it though the piece runs on towards it.
  const VyrEdge* const joint = lying.ends[0].second.edge;
  if (!piece.along && joint && joint == lying.ends[1].second.edge &&
      ends[0]->GetMathPoint().DistanceTo(ends[1]->GetMathPoint()) <=
          nodes_.GetReachAcross(joint->GetCurve()->GetGap())) {
    return std::nullopt;
  }
  return lying;
}

// A source vertex may be linked to an edge on either side of a face. The further one is noted as
// passed if a face of the shell has both on its border. Called for new nodes, whose vertex is
// known to have links from FindLyingStep.
void VyrWireImagesTakenOver::NoteFurtherSides(int number, VyrVertex& source) {
  VyrContactNode& node = nodes_[number];
  VyrCell* const known = node.sides[1].GetCell();
  for (int i = 1; const VyrLyingLink* const link = source.GetLyingLinks().GetLink(i); ++i) {
    VyrCell* const support = link->support;
    if (support->GetDimension() != 1 || known->GetDimension() != 1 || support == known) continue;
    VyrListPtrVyrCell between;
    support->GetBoundedCells(nullptr, between);
    const bool isAcross = std::ranges::any_of(
        between, [&](const VyrCell* face) { return faces_.Contains(face) && known->IsBounding(face); });
    if (isAcross) node.passes.push_back(MakeSide(*support, source.GetMathPoint()));
  }
}

// Pieces are shortened in place, while the new ones wait until the loop is done. Inserting them
// earlier would upset the references and the iteration.
void VyrWireImagesTakenOver::FollowJointsPassed() {
  std::vector<Piece> ways;
  for (Piece& piece : pieces_) {
    for (const int end : {0, 1}) EndAtJointPassed(piece, end, ways);
  }
  Insert(ways);
}

// Works on a piece that crosses a face and ends on an edge with a real gap. It stays as it is if
// it leaves the face within reach of its end, or if that end lies on the border curve of this very
// face.
void VyrWireImagesTakenOver::EndAtJointPassed(Piece& piece, int end, std::vector<Piece>& ways) {
  const VyrContactSide side = nodes_[piece.nodes[end]].sides[1];
  if (piece.along || side.vertex || !side.edge || side.edge->GetCurve()->GetGap() <= resolution_) return;
  const std::optional<double> left = FindPlaceLeft(piece, end);
  if (!left) return;
  // The end may lie on the border as the face has it.
  const VyrPCurve* const own = side.edge->GetCurve()->GetPCurve(piece.face->GetSurface());
  const VyrMathPoint last = piece.GetPoint(end), place = piece.curve->EvalPoint({*left, piece.curve});
  if (!own || place.DistanceTo(last) <= GetReach({side.edge})) return;
  const VyrCrvLimits limits = side.edge->GetCurve()->ConvertLimits(side.edge->GetLimits(), own);
  const double foot = VyrFindNearest(*own, last, limits);
  if (own->EvalPoint({foot, own}).DistanceTo(last) <= resolution_) return;

  VyrSurParam at;
  piece.face->GetSurface()->GetParam(place, at);
  const VyrFacePlace passed = VyrLocateInFace(piece.face, at);
  if (!passed.edge) return;
  VyrListPtrVyrCell corners;
  if (passed.vertex) {
    if (passed.vertex->IsBounding(side.edge)) corners.Append(passed.vertex);
  } else if (passed.edge != side.edge) {
    side.edge->GetCommonCells(passed.edge, corners, 0);
  }
  const bool isOnOneEdge = passed.edge == side.edge && !passed.vertex;
  if (!isOnOneEdge && corners.Size() != 1) return;
  // Stands for the old end alone: both its nodes are the one there, and its range on the source
  // shrinks to that parameter. The piece itself then stops where it leaves the face. One parameter
  // does for curve and source, as a piece that is not along a joint lies on the source curve.
  Piece rest = piece;
  rest.nodes[1 - end] = piece.nodes[end];
  (end == 0 ? rest.to : rest.from) = end == 0 ? piece.from : piece.to;
  (end == 0 ? piece.start : piece.end) = (end == 0 ? piece.from : piece.to) = *left;
  piece.nodes[end] = AddNode(piece.step, *left, piece.face, passed, at, true);
  // The ways must run with the wire, so what is left of a start comes before the piece and what is
  // left of an end after it.
  Piece &first = end == 0 ? rest : piece, &next = end == 0 ? piece : rest;
  if (isOnOneEdge) {
    ways.push_back(ways_.LeadAlong(first, next));
  } else {
    ways_.LeadRound(static_cast<VyrVertex&>(*corners[1]), first, next, ways);
  }
}

// Halves the stretch between the middle, which must be inside the face, and the end, which must be
// outside. With the border at 0.8 and the end at 1, it tries 0.75, 0.875, 0.8125 and so on. The
// last ratio found inside is returned, so that the shortened piece does not stick out.
std::optional<double> VyrWireImagesTakenOver::FindPlaceLeft(const Piece& piece, int end) const {
  constexpr int kHalvings = 40;
  const auto border = VyrFaceBorder::Get(piece.face);
  // The surface itself may end there.
  const auto isInside = [&](double ratio) {
    const VyrCrvParam onCurve(std::lerp(piece.start, piece.end, ratio), piece.curve);
    const VyrSurParam at = piece.pcurve->EvalSurParam(piece.curve->ConvertParam(onCurve, piece.pcurve));
    return border->GetFlatBorder().IsInside({at.GetU(), at.GetV()});
  };
  double in = 0.5, out = end;
  if (isInside(out) || !isInside(in)) return std::nullopt;
  for (int i = 0; i < kHalvings; ++i) {
    const double middle = 0.5 * (in + out);
    (isInside(middle) ? in : out) = middle;
  }
  return std::lerp(piece.start, piece.end, in);
}
