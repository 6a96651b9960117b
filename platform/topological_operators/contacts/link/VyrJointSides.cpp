/*
 * Decides on which side of a face of one operand the sheets beside a joint of the other one lie,
 * and from that whether a piece parts them or merely touches. A side is 1 where the normal of the
 * other face points, -1 against it and 0 on it. FindSideBeside measures one sheet, FindSidesBeside
 * both sheets of a joint, and the questions about pieces compare the results. No piece is changed
 * here, but the answers depend on the other pieces that are not dropped, so they hold for the
 * pieces as they stand at the call.
 */
#include "VyrJointSides.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrPCurve.h"
#include "VyrShellGaps.h"
#include "VyrSurface.h"

// Crosses the normal of the face with the tangent of the border, which gives a direction in the
// face square to the border, and turns it by the side so that it leads inwards. A side other than
// 1 or -1 gives nothing, as does a parameter, normal or tangent that cannot be had.
std::optional<VyrMathVector> VyrJointSides::FindWayInto(const VyrFace& face, const VyrEdge& border,
                                                        const VyrMathPoint& point) {
  const short side = border.GetSideInFace(&face);
  VyrSurParam at;
  VyrMathVector normal, along;
  if (std::abs(side) != 1 || !face.GetSurface()->GetParam(point, at) || !face.EvalNormal(at, normal)) return {};
  if (!border.GetTangent(VyrFindFootOn(border, point), along)) return {};
  return (normal ^ along) * side;
}

// Compares the ways into both faces at the middle of the first edge. Where either way is missing
// the answer is true, so false means that opposite sides were really measured.
bool VyrJointSides::AreOnOneSide(const VyrEdge& edge, const VyrFace& face, const VyrEdge& other,
                                 const VyrFace& otherFace) {
  VyrCrvParam middle;
  middle.SetParam(0.5, edge.GetLimits());
  const VyrMathPoint point = edge.GetCurve()->EvalPoint(middle);
  const std::optional<VyrMathVector> own = FindWayInto(face, edge, point), there = FindWayInto(otherFace, other, point);
  return !own || !there || *own * *there > 0;
}

// The piece to leave out is known by its address, so it has to be the element of pieces_ itself: a
// copy would not keep its original from being found.
bool VyrJointSides::IsCutAt(const VyrFace& face, const VyrMathPoint& point, const Piece& but) const {
  return std::ranges::any_of(pieces_, [&](const Piece& piece) {
    return &piece != &but && !piece.isDropped && std::ranges::count(piece.supports, &face) > 0 &&
           piece.Passes(point, resolution_);
  });
}

bool VyrJointSides::IsCutFlatAtEndOf(const Piece& piece, const VyrFace& face, const VyrFace& other) const {
  constexpr double kFlat = 0.1;  // sine
  const VyrMathPoint middle = piece.GetMiddle();
  VyrSurParam at, there;
  VyrMathVector normal, across;
  if (!face.GetSurface()->GetParam(middle, at) || !other.GetSurface()->GetParam(middle, there)) return false;
  // The cross product of unit normals has the sine of their angle as its length, so 0.1 lets
  // through about 6 degrees. Normals that point against one another count as flat too.
  if (!face.EvalNormal(at, normal) || !other.EvalNormal(there, across) || (normal ^ across).Norm() > kFlat)
    return false;
  // United nodes keep their own numbers, so ends are the same if their main nodes are.
  const auto isEnd = [&](int node) {
    return std::ranges::any_of(piece.nodes, [&](int end) { return nodes_.GetMain(end) == nodes_.GetMain(node); });
  };
  const auto runsIn = [](const Piece& next, const VyrFace& one) {
    const auto isThere = [&](const VyrWayInFace& way) { return way.face == &one; };
    return std::ranges::count(next.supports, &one) > 0 ||
           std::ranges::any_of(next.others, [&](const auto& ways) { return std::ranges::any_of(ways, isThere); });
  };
  // Just one end may be shared. That rules out the piece itself, which shares both, and whatever
  // else leads between the same two nodes.
  return std::ranges::any_of(pieces_, [&](const Piece& next) {
    return !next.isDropped && next.branches > 0 && runsIn(next, face) && runsIn(next, other) &&
           isEnd(next.nodes[0]) != isEnd(next.nodes[1]);
  });
}

// Takes the slope of the face against the normal of the other one first, and falls back on the
// height of its border above the other surface where the two are nearly parallel. The normal is
// taken at the point of the piece, the height at the border of the face itself, which may lie off
// the joint by part of its gap.
std::optional<VyrJointSides::SideBeside> VyrJointSides::FindSideBeside(const VyrEdge& joint, const VyrFace& face,
                                                                       const VyrFace& other, const Piece& piece,
                                                                       double ratio) const {
  constexpr double kParallel = 0.01;
  const VyrMathPoint point = piece.curve->EvalPoint({std::lerp(piece.from, piece.to, ratio), piece.curve});
  const std::optional<VyrMathVector> way = FindWayInto(face, joint, point);
  const VyrSurface& surface = *other.GetSurface();
  VyrSurParam at;
  VyrMathVector normal;
  if (!way || !surface.GetParam(point, at) || !other.EvalNormal(at, normal)) return std::nullopt;
  const double rise = *way * normal;
  VyrPCurve* const border = joint.GetPCurve(&face);
  const VyrMathPoint end = border->EvalPoint(joint.GetCurve()->ConvertParam(VyrFindFootOn(joint, point), border));
  if (!surface.GetParam(end, at)) return std::nullopt;
  const double height = (end - surface.EvalPoint(at)) * normal;
  if (std::abs(rise) > kParallel) {
    // Where the section runs on the face beside the joint, the face has not passed through the other one there yet.
    const double away = -height / rise;
    // With a height of -0.2 and a rise of 0.5 the face meets the other one 0.4 further in. If
    // another piece cuts it there, the face is still below beside the joint, and the side is -1
    // although it rises.
    const bool passesLater = away > resolution_ && IsCutAt(face, end + *way * away, piece);
    return SideBeside{(rise > 0) != passesLater ? 1 : -1, false, passesLater};
  }
  // All joints of a face that coincides with the other one have to tell the same.
  const bool isThere = std::abs(height) <= resolution_ || face.GetSurface()->IsSameSurface(&surface);
  // The height goes along even with side 0, as FindSidesBeside may still need its sign.
  return SideBeside{isThere ? 0 : height > 0 ? 1 : -1, true, false, height};
}

std::optional<std::array<VyrJointSides::SideBeside, 2>> VyrJointSides::FindSidesBeside(const VyrEdge& joint,
                                                                                       const VyrListPtrVyrFace& sheets,
                                                                                       const VyrFace& other,
                                                                                       const Piece& piece,
                                                                                       double ratio) const {
  if (sheets.Size() != 2) return std::nullopt;
  std::optional<SideBeside> first = FindSideBeside(joint, *sheets[1], other, piece, ratio),
                            second = FindSideBeside(joint, *sheets[2], other, piece, ratio);
  if (!first || !second) return std::nullopt;
  // Sheets that go on from one another are cut at a flat angle: next to that each is on either side, however little.
  if (first->isParallel && second->isParallel) {
    // The pairs hold pointers, so that the change reaches the two results and not copies of them.
    // The lists of faces count from 1.
    for (const auto& [side, sheet] : {std::pair(&*first, sheets[1]), {&*second, sheets[2]}}) {
      if (side->side == 0 && IsCutFlatAtEndOf(piece, *sheet, other)) side->side = side->height > 0 ? 1 : -1;
    }
  }
  return std::array{*first, *second};
}

// Tells whether the sheet lies between the two faces of the fold: 1 between them, 0 on one of
// them, -1 outside. It is between if it lies on the same side of each face as the other face does.
// Being outside one face outweighs lying on the other.
std::optional<int> VyrJointSides::FindSideOfFold(const VyrEdge& joint, const VyrFace& sheet, const VyrEdge& fold,
                                                 const VyrListPtrVyrFace& faces, const Piece& piece) const {
  bool isOn = false, isBetween = true;
  for (const int i : {1, 2}) {
    const std::optional<SideBeside> own = FindSideBeside(joint, sheet, *faces[i], piece),
                                    next = FindSideBeside(fold, *faces[3 - i], *faces[i], piece);
    // A fold whose faces go on flat has no inside to compare with, so the caller has to measure
    // against a single face instead.
    if (!own || !next || next->isParallel) return std::nullopt;
    if (own->side == 0) isOn = true;
    if (own->side == -next->side) isBetween = false;
  }
  return !isBetween ? -1 : isOn ? 0 : 1;
}

// The first operand whose support is an edge with two measurable sheets decides; the other one is
// then not asked.
bool VyrJointSides::PartsJoinedFaces(const Piece& piece) const {
  for (const int k : {0, 1}) {
    if (piece.supports[k]->GetDimension() != 1) continue;
    const auto& joint = static_cast<const VyrEdge&>(*piece.supports[k]);
    const VyrListPtrVyrFace sheets = operands_.GetFacesBeside(k, &joint);
    const VyrListPtrVyrFace others = operands_.GetFacesAt(1 - k, piece.supports[1 - k]);
    if (!others.Size() || sheets.Size() != 2) continue;
    std::optional<int> first, second;
    if (const VyrEdge* const fold = FindFoldAlong(piece, 1 - k, VyrGetGapOf(&joint))) {
      const VyrListPtrVyrFace both = operands_.GetFacesBeside(1 - k, fold);
      first = FindSideOfFold(joint, *sheets[1], *fold, both, piece);
      second = FindSideOfFold(joint, *sheets[2], *fold, both, piece);
    }
    // Both sides are measured anew even if one was found at the fold, since they can be compared
    // only against the same thing.
    if (!first || !second) {
      const auto sides = FindSidesBeside(joint, sheets, *others[1], piece);
      if (!sides) continue;
      first = sides->front().side, second = sides->back().side;
    }
    // Beside a tight joint a sheet on neither side tells nothing.
    return VyrGetGapOf(&joint) > resolution_ ? *first != *second : *first * *second < 0;
  }
  return false;
}

// Holds if, for a joint with a gap, both sheets are on the same side of the one face opposite and
// at least one passes through it further in. This has to be so at the middle and near both ends,
// so that a piece that crosses along part of its length stays.
bool VyrJointSides::TouchesBeforeCrossing(const Piece& piece) const {
  return std::ranges::any_of(std::array{0, 1}, [&](int k) {
    if (VyrGetGapOf(piece.supports[k]) <= resolution_) return false;
    const auto& joint = static_cast<const VyrEdge&>(*piece.supports[k]);
    const VyrListPtrVyrFace sheets = operands_.GetFacesBeside(k, &joint),
                            others = operands_.GetFacesAt(1 - k, piece.supports[1 - k]);
    return others.Size() == 1 && std::ranges::all_of(std::array{0.5, 0.1, 0.9}, [&](double ratio) {
             const auto sides = FindSidesBeside(joint, sheets, *others[1], piece, ratio);
             return sides && sides->front().side == sides->back().side &&
                    (sides->front().passesLater || sides->back().passesLater);
           });
  });
}

// Asks whether a crossing of two faces runs along a joint of face k so closely that the border of
// that face, all along the piece, is within the gap of the other surface. Pieces on an edge or
// vertex are not judged.
bool VyrJointSides::OnlyGrazesJoint(const Piece& piece, int k) const {
  const auto isEdge = [](const VyrCell* support) { return support->GetDimension() < 2; };
  if (std::ranges::any_of(piece.supports, isEdge)) return false;
  const auto* const face = static_cast<const VyrFace*>(piece.supports[k]);
  const VyrSurface& other = *static_cast<const VyrFace*>(piece.supports[1 - k])->GetSurface();
  const auto isBeside = [&](const VyrEdge& joint, double ratio) {
    const VyrMathPoint point = piece.curve->EvalPoint({std::lerp(piece.from, piece.to, ratio), piece.curve});
    const double gap = VyrGetGapOf(&joint);
    VyrPCurve* const end = joint.GetPCurve(face);
    // Measured from the border as this face has it, not from the curve of the joint, since the two
    // may differ by the gap.
    const VyrMathPoint there = end->EvalPoint(joint.GetCurve()->ConvertParam(VyrFindFootOn(joint, point), end));
    VyrSurParam foot;
    return there.DistanceTo(point) < kVyrLongestWayAcross * gap && other.GetParam(there, foot) &&
           other.EvalPoint(foot).DistanceTo(there) <= gap + resolution_;
  };
  const auto border = VyrFaceBorder::Get(face);
  const VyrMathPoint middle = piece.GetMiddle();
  for (const int use : border->FindUsesNear({middle, middle}, kVyrLongestWayAcross * border->GetGap())) {
    const VyrEdge* const joint = border->GetUses()[use].edge;
    // Start, middle and end all have to be beside the same joint; a piece that leaves it on the
    // way is a real crossing.
    if (joint && VyrGetGapOf(joint) > resolution_ && isBeside(*joint, 0) && isBeside(*joint, 0.5) &&
        isBeside(*joint, 1)) {
      return true;
    }
  }
  return false;
}

VyrListPtrVyrFace VyrJointSides::FindFacesAlong(const Piece& piece, int k, double gap) const {
  VyrListPtrVyrFace faces = operands_.GetFacesAt(k, piece.supports[k]);
  if (piece.supports[k]->GetDimension() < 2) return faces;
  const auto border = VyrFaceBorder::Get(static_cast<VyrFace*>(piece.supports[k]));
  const VyrMathPoint middle = piece.GetMiddle();
  for (const int use : border->FindUsesNear({middle, middle}, gap + resolution_)) {
    const VyrEdge* const edge = border->GetUses()[use].edge;
    if (edge && pieces_.RunsAlongEdge(piece, k, *edge)) faces.Append(operands_.GetFacesBeside(k, edge));
  }
  // The supporting face comes again with each of its edges that the piece runs along.
  faces.RemoveDuplicates();
  return faces;
}

// A fold is an edge with two faces beside it. It is the support itself or, for a face, a border
// edge that the piece runs along; null if there is none.
const VyrEdge* VyrJointSides::FindFoldAlong(const Piece& piece, int k, double gap) const {
  const auto isFold = [&](const VyrEdge* edge) { return edge && operands_.GetFacesBeside(k, edge).Size() == 2; };
  if (piece.supports[k]->GetDimension() == 1) {
    const auto* const edge = static_cast<const VyrEdge*>(piece.supports[k]);
    return isFold(edge) ? edge : nullptr;
  }
  const auto border = VyrFaceBorder::Get(static_cast<VyrFace*>(piece.supports[k]));
  const VyrMathPoint middle = piece.GetMiddle();
  for (const int use : border->FindUsesNear({middle, middle}, gap + resolution_)) {
    const VyrEdge* const edge = border->GetUses()[use].edge;
    if (isFold(edge) && pieces_.RunsAlongEdge(piece, k, *edge)) return edge;
  }
  return nullptr;
}

bool VyrJointSides::AreSheetsOnOneSide(const Piece& piece, int k) const {
  // An edge beside which one sheet ends clear of the other operand may itself have hardly any gap.
  const VyrEdge* const joint = piece.supports[k]->GetDimension() == 1 ? static_cast<VyrEdge*>(piece.supports[k])
                                                                      : pieces_.FindJointAlong(piece, k);
  if (!joint) return false;
  const VyrListPtrVyrFace others = FindFacesAlong(piece, 1 - k, VyrGetGapOf(joint));
  const VyrListPtrVyrFace sheets = operands_.GetFacesBeside(k, joint);
  // The test for size comes first because all_of holds for an empty list, which would let a piece
  // go that has no face opposite. One face that cannot be measured is enough for a no.
  return others.Size() && std::ranges::all_of(others, [&](const VyrFace* other) {
           const auto sides = FindSidesBeside(*joint, sheets, *other, piece);
           if (!sides) return false;
           const auto& [first, second] = *sides;
           return first.side != 0 && first.side == second.side && (first.isParallel || second.isParallel);
         });
}
