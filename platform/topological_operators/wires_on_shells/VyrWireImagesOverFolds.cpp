/*
 * Tells whether two pieces meet beside the joints of folded faces, and bridges pieces that overlap
 * on the wire. FindJointsNear gathers the edges at an end of a piece, and MeetAtJoints tests the
 * images of both pieces against such edges. LeadOver shortens one piece and lets Leave draw a
 * straight line in the parameters of its face to the node of the other. The new curves are made by
 * the factory of parts_.into and noted in parts_.drawings.
 */
#include "VyrWireImagesOverFolds.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "VyrBody.h"
#include "VyrContactNodes.h"
#include "VyrCurveFoot.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgesAt.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrPLine.h"
#include "VyrShellGaps.h"
#include "VyrSurface.h"
#include "VyrVertex.h"

VyrListPtrVyrEdge VyrWireImagesOverFolds::FindJointsNear(const Piece& piece, int end) const {
  VyrListPtrVyrEdge joints = faces_.FindGapsNear(piece, end);
  const VyrContactSide& there = nodes_[piece.nodes[end]].sides[1];
  // With a direction or a distance to lay down, the gaps near the end are enough. Otherwise the
  // edges at the node itself count as well.
  if (direction_ || layDown_) return joints;
  if (there.vertex) {
    for (VyrEdge* const edge : VyrEdgesAt(*there.vertex, piece.face)) joints.AppendIfAbsent(edge);
  } else if (there.edge && there.edge->IsIn(piece.face)) {
    joints.AppendIfAbsent(there.edge);
  }
  return joints;
}

bool VyrWireImagesOverFolds::MeetAtJoints(const Piece& piece, const Piece& next,
                                          const VyrListPtrVyrEdge& joints) const {
  // The image of another piece may be asked for, too: round a corner both have to lie beside either joint.
  const auto isBeside = [&](const Piece& ending, int end, const VyrEdge& joint, const Piece& image, int imageEnd) {
    const VyrMathPoint source = wire_.GetPoint(ending.step, end == 0 ? ending.from : ending.to);
    const std::optional<VyrPlaceInGap> place = VyrFindPlaceInGap(joint, source, direction_);
    return place && VyrIsBesidePlaceInGap(joint, *place, source, *image.face, image.GetPoint(imageEnd));
  };
  // One joint will do if both images lie beside it. Two different ones must share a corner, and
  // then both images are tested against both joints.
  return std::ranges::any_of(joints, [&](const VyrEdge* from) {
    return isBeside(piece, 1, *from, piece, 1) && std::ranges::any_of(joints, [&](const VyrEdge* to) {
             if (to == from) return isBeside(next, 0, *to, next, 0);
             VyrListPtrVyrCell corners;
             from->GetCommonCells(to, corners, 0);
             return corners.Size() && isBeside(next, 0, *to, next, 0) && isBeside(piece, 1, *from, next, 0) &&
                    isBeside(next, 0, *to, piece, 1);
           });
  });
}

bool VyrWireImagesOverFolds::LeadOver(Piece& piece, Piece& next, std::vector<Piece>& between) {
  if (direction_ || layDown_ || !wire_.Overlaps(piece, next)) return false;
  // Leave refuses before it changes anything, so the second try starts from untouched pieces.
  return Leave(piece, 1, next, between) || Leave(next, 0, piece, between);
}

// Draws a straight line on the face from beside the end of the piece to where the other one begins.
bool VyrWireImagesOverFolds::Leave(Piece& piece, int end, Piece& other, std::vector<Piece>& between) {
  const int node = other.nodes[1 - end];
  const VyrContactSide there = nodes_[node].sides[1];
  if (piece.along || !there.edge || there.onEdge.IsUnset() || !there.edge->IsBounding(piece.face)) return false;
  const VyrMathPoint place = other.GetPoint(1 - end);
  const auto [low, high] = std::minmax(piece.start, piece.end);
  const VyrCrvParam foot(VyrFindNearest(*piece.curve, place, low, high), piece.curve);
  // As gently as there is room for.
  constexpr double kSlope = 4;
  const double aside = piece.curve->EvalPoint(foot).DistanceTo(place), far = end == 1 ? piece.start : piece.end;
  const double speed = piece.curve->EvalFirstDerivative(foot).Norm(), room = far - foot.GetParam();
  // A length in the parameter of the curve: 1 aside at a speed of 2 with room for 10 gives the
  // smaller of 2 and 5. Half the room is the most, so a part of the piece remains.
  const double way = std::min(kSlope * aside / speed, 0.5 * std::abs(room));
  const VyrCrvParam leaves(foot.GetParam() + std::copysign(way, room), piece.curve);
  if (way * speed <= resolution_) return false;

  VyrSurface* const surface = piece.face->GetSurface();
  const VyrSurParam from = piece.pcurve->EvalSurParam(piece.curve->ConvertParam(leaves, piece.pcurve));
  // A face that is rolled up has the edge on both sides.
  const VyrEdgeCurve* const border = there.edge->GetCurve();
  VyrSurParam to;
  double apart = VyrMathInfinite;
  for (VyrPCurve* side = border->GetPCurve(surface); side; side = border->GetPCurve(surface, side)) {
    const VyrSurParam at = side->EvalSurParam(border->ConvertParam(there.onEdge, side));
    const double distance = std::hypot(at.GetU() - from.GetU(), at.GetV() - from.GetV());
    if (distance < apart) apart = distance, to = at;
  }
  // Drawn in the sense of the wire, so the bridge can run from the low limit of its curve to the
  // high one.
  VyrPCurve* const line = end == 1 ? parts_.into->GetFactory()->CreatePLine(surface, from, to)
                                   : parts_.into->GetFactory()->CreatePLine(surface, to, from);
  VyrEdgeCurve* const curve = parts_.into->GetFactory()->CreateEdgeCurve({line});
  parts_.drawings.push_back({line, curve});

  Piece bridge = piece;
  bridge.pcurve = line;
  bridge.curve = curve;
  const VyrCrvLimits limits = curve->GetLimits();
  bridge.start = limits.GetLow().GetParam();
  bridge.end = limits.GetHigh().GetParam();
  // All follow one another on the wire now.
  const double ratio = (leaves.GetParam() - piece.start) / (piece.end - piece.start);
  // Has to be found before the limits of the piece change below. Leaving at 8 on a curve from 2 to
  // 10 is a ratio of 0.75, which is 3 on a source from 0 to 4.
  const double onSource = std::lerp(piece.from, piece.to, ratio);
  double& reached = end == 1 ? other.from : other.to;
  const double beyond = end == 1 ? other.to : other.from;
  // Keeps room for the bridge on the wire: leaving at 4 where the other piece runs from 3 to 9,
  // its start moves to 4.5.
  if ((reached - onSource) * (beyond - onSource) <= 0) reached = std::lerp(onSource, beyond, 0.1);
  (end == 1 ? piece.to : piece.from) = onSource;
  (end == 1 ? piece.end : piece.start) = leaves.GetParam();
  piece.nodes[end] = AddNode(piece.step, onSource, piece.face, {}, from);
  bridge.from = end == 1 ? onSource : reached;
  bridge.to = end == 1 ? reached : onSource;
  // The bridge takes the new node on the side of the shortened piece and the existing one on the
  // other side, which closes the chain.
  bridge.nodes[1 - end] = piece.nodes[end];
  bridge.nodes[end] = node;
  between.push_back(bridge);
  return true;
}
