/*
 * Closes the corner between two neighbouring pieces of a parallel by lengthening them along their
 * tangents until they meet, then trimming them there. Side 0 is the end of the first piece and
 * side 1 the start of the second. A Junction carries the state of one corner: first the sides that
 * go on are chosen, then the length is found, then the pieces are extended, crossed and trimmed.
 * ExtendToBorder is a second entry for one side alone, which turns the line at the tip of the
 * corner and goes on across the shell.
 */
#include "VyrExtrapParTangencyTool.h"

#include <cmath>

#include "AssWire.h"
#include "HybridFactories.h"
#include "ParallelImages.h"
#include "PlaceOnWire.h"
#include "SaveForDebug.h"
#include "TangencyJunction.h"
#include "VyrAs.h"
#include "VyrCX_NKro.h"
#include "VyrCompositeLaw.h"
#include "VyrDistanceTool.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrLengthOfEdges.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrMathTransformation.h"
#include "VyrParallelJoin.h"
#include "VyrScratch.h"
#include "VyrSurface.h"
#include "VyrTopDistanceTool.h"
#include "VyrVertex.h"
#include "VyrWire.h"
#include "VyrWithReason.h"

namespace {

// Two edges of the wire turn back on each other.
bool HasCusp(const VyrWire& wire, double angle) {
  // Neighbouring edges are compared, the end of one with the start of the next, so a wire of one
  // edge has no cusp. With an angle of 0.01 a turn has to exceed about 3.13 radians.
  for (int i = 1; i < wire.GetNbCells(); ++i) {
    if (wire.GetTangentAtEnd(i, -1).GetAngleTo(wire.GetTangentAtEnd(i + 1, 1)) > VyrPI - angle) return true;
  }
  return false;
}

// Along the piece where it ends or starts; null for a vertex.
VyrMathVector GetPieceTangent(const VyrBody* piece, int side) {
  // Side 1 reads the start of the first edge, side 0 the end of the last one. Both follow the
  // wire's own direction, so callers change the sign for side 1 to point away from the piece.
  const auto* const wire = VyrAs<VyrWire>(piece->GetDomain(1));
  return wire ? wire->GetTangentAtEnd(side ? 1 : wire->GetNbCells(), side ? 1 : -1) : VyrMathVector();
}

// Square to the face on which the piece ends: where that is on a fold, the vertex knows two of them.
std::optional<VyrMathVector> EvalNormalAtEnd(const VyrBody* piece, int side, VyrBody* shell) {
  VyrEdge* const edge = piece->GetDimension() == 1 ? GetJunctionEdge(piece, side) : nullptr;
  VyrListPtrVyrCell carriers;
  if (edge) edge->GetLyingOnCells(shell, carriers);
  // On a fold the edge may lie on several faces, and no single normal is right; then, as when the
  // point has no parameters, the caller falls back on the normal of the shell at the vertex.
  const auto* const face = carriers.Size() == 1 ? VyrAs<VyrFace>(carriers[1]) : nullptr;
  VyrSurParam at;
  VyrMathVector normal;
  if (!face || !face->GetSurface()->GetParam(GetJunctionVertex(piece, side)->GetMathPoint(), at) ||
      !face->GetSurface()->EvalNormal(at, normal)) {
    return std::nullopt;
  }
  return normal;
}

}  // namespace

VyrExtrapParTangencyTool::Ends VyrExtrapParTangencyTool::ReadEnds(const VyrBody* piece) {
  // Callers use both points without a test, so a piece that lacks either end throws here.
  const VyrVertex *const start = GetJunctionVertex(piece, 1), *const end = GetJunctionVertex(piece, 0);
  if (!start || !end)
    throw VyrWithReason(VyrTopOpInError(46, "TopOpInParallelExtrapolation"), "a piece of the parallel has no ends");
  return {start->GetMathPoint(), end->GetMathPoint()};
}

int VyrExtrapParTangencyTool::ComputeExtrapolationPar(VyrBody** guides, VyrLaw** mappings0, VyrLaw** mappings1,
                                                      VyrBody** pieces, VyrBody** results, VyrKroJournalList* journal,
                                                      int* twists) {
  connexionInfo_ = 0;
  // Cleared ahead of the checks, so that an early return leaves no stale bodies with the caller.
  results[0] = results[1] = nullptr;
  // Reads the mark of a shortened first try and clears it at once; the repeated call sees true and
  // cannot repeat again.
  const bool isSecondTry = std::exchange(isShortened_, false);
  if (VyrIsMissing({GetFactory()})) return 1;
  SaveForDebug("ParallelExtrapParTangency_WireToExtrap", {guides[0], guides[1], GetSupport(), pieces[0], pieces[1]});
  pieceEnds_ = {ReadEnds(pieces[0]), ReadEnds(pieces[1])};
  const VyrLaw* const law = GetDistanceTool() ? GetDistanceTool()->GetCompositeLaw() : nullptr;
  VyrEdge *const lastEdge = GetJunctionEdge(guides[0], 0), *const firstEdge = GetJunctionEdge(guides[1], 1);
  if (VyrIsMissing({law, lastEdge, firstEdge, GetSupport()})) return -999;

  Junction junction(GetFactory(), GetData().GetSoftwareConfiguration(), journal);
  junction.guides = guides;
  junction.pieces = pieces;
  junction.mappings[0] = mappings0, junction.mappings[1] = mappings1;
  junction.twists = twists;
  VyrVertex* const guideEnds[2] = {GetJunctionVertex(guides[0], 0), GetJunctionVertex(guides[1], 1)};
  for (const int side : {0, 1}) junction.guideEnds[side] = guideEnds[side]->GetMathPoint();
  // Below this level guides count as consecutive whatever their vertices are; from it on they have
  // to share the very same vertex.
  junction.areConsecutive =
      guideEnds[0] == guideEnds[1] || !junction.IsAtLevel(VyrKroVersionLevel_Parallel_ExtrapOnConsecutivesWires);
  double least = 0, greatest = 0;
  law->GetExtrema(least, greatest);
  junction.isConstant = greatest - least <= junction.resolution;
  junction.distance = std::abs(EvalDistanceAtEnd(*law, mappings0, guides[0]->GetDomain(1), 0));
  // The gap is measured for a constant distance alone, so ChooseSides asks for isConstant before
  // it reads the gap.
  if (junction.isConstant) junction.guideGap = junction.guideEnds[0].DistanceTo(junction.guideEnds[1]);

  // The order matters: the length is sought when both sides have been chosen to go on, and the
  // extension then works with that length.
  ChooseSides(junction);
  junction.extensionLength = FindExtensionLength(junction);
  // The tests run from left to right: pieces that meet on a plane are not extended, and a corner
  // where no side goes on is not stuck.
  const bool isStuck =
      !MeetOnPlane(junction) && (junction.extends[0] || junction.extends[1]) && !ExtendPieces(junction);
  const bool wasExtended[2] = {junction.extends[0], junction.extends[1]};
  const bool hasMet = junction.crossing != nullptr;
  if (hasMet) RelimitateExtrapolation(junction);
  SaveForDebug("ParallelExtrapParTangency_RelimComplete",
               {guides[0], guides[1], GetSupport(), pieces[0], pieces[1], junction.results[0], junction.results[1]});

  const bool hasResult = junction.results[0] || junction.results[1];
  // Both sides went on and nothing came of it: if the degenerated situation can be solved, the
  // whole computation starts afresh with the same arguments. This comes before the throw, so a
  // stuck corner gets its second try first.
  if (!isSecondTry && !hasResult && wasExtended[0] && wasExtended[1] && SolveDegeneratedSituation(junction)) {
    isShortened_ = true;
    return ComputeExtrapolationPar(guides, mappings0, mappings1, pieces, results, journal, twists);
  }
  if (isStuck) {
    ThrowCannotExtrapolate(junction.factory, pieces,
                           "the parallels on both sides of a corner do not meet straight on: ask for round corners");
  }
  // Pieces that cross are cut later; the others may meet all the same.
  if (junction.IsAtLevel(VyrKroVersionLevel_Parallel_SolveGapInExtrapolation3) && !hasMet && !wasExtended[0] &&
      !wasExtended[1] && !junction.IsOnePiece()) {
    // Pieces that already have something in common need no closing of a gap, so the check is made
    // when the intersection is empty.
    const VyrScratch<VyrBody> common(junction.factory, junction.Intersect(pieces[0], pieces[1], false));
    if (!common.Get() && CheckGapBetweenWireToExtrap(junction, kBeforeExtensions)) {
      RelimitateExtrapolation(junction);
      ConnectPieces(junction);
    }
  }
  // Taking the bodies out of the junction leaves it null pointers, so the caller alone holds them.
  // The status is 1 even when both results are null.
  for (const int side : {0, 1}) results[side] = std::exchange(junction.results[side], nullptr);
  return 1;
}

VyrBody* VyrExtrapParTangencyTool::ExtendToBorder(VyrBody** guides, VyrLaw** mappings, VyrBody** pieces, int side,
                                                  VyrKroJournalList* journal) {
  const VyrLaw* const law = GetDistanceTool() ? GetDistanceTool()->GetCompositeLaw() : nullptr;
  // A piece that has shrunk to a vertex has no line to go on with, so it is refused along with
  // missing inputs.
  if (VyrIsMissing({GetFactory(), GetSupport(), law, pieces[side]}) || pieces[side]->GetDimension() != 1)
    return nullptr;
  Junction junction(GetFactory(), GetData().GetSoftwareConfiguration(), journal);
  junction.guides = guides;
  junction.pieces = pieces;
  junction.distance = std::abs(EvalDistanceAtEnd(*law, mappings, guides[side]->GetDomain(1), side));
  // Only at a convex corner does a line have to go on around the guide's end; elsewhere the answer
  // is null.
  if (Convexity(&junction.silent, GetDistanceTool(), GetSupport(), guides[0], guides[1], pieces[0], pieces[1],
                GetDistanceTool()->GetSide(), 4) != ConvexJunction) {
    return nullptr;
  }
  // Where the other guide leaves the shell's side there is no tip: the line goes on past the next corner, too, and
  // meets what begins behind it.
  const VyrMathVector aside = GetPieceTangent(guides[1 - side], 1 - side);
  // From the guide's end to the piece's end, square to the first guide. On a plane with a right
  // corner and a distance of 5 its product with the other guide's unit tangent is 5 or -5; where
  // that guide rises off the shell it is 0, which counts as folded.
  const VyrMathVector way = junction.GetEnd(side)->GetMathPoint() - GetJunctionPlace(guides[side], side);
  const bool isFolded = std::abs(way * aside) <= junction.resolution;
  constexpr double kFarthest = 2;  // in distances
  if (isFolded) junction.extensionLength = kFarthest * way.Norm();
  ExtrapolWireOnShell(junction, side);
  // The extension is built into the junction's slot for this side, and an empty slot means that it
  // failed.
  if (!junction.extensions[side]) return nullptr;
  if (!isFolded) TurnAtTip(junction, side);
  // TurnAtTip may have dropped the extension, and then this is null too.
  return std::exchange(junction.extensions[side], nullptr);
}

void VyrExtrapParTangencyTool::TurnAtTip(Junction& junction, int side) {
  VyrGeoFactory* const factory = junction.factory;
  VyrVertex* const corner = GetJunctionVertex(junction.guides[side], side);
  const VyrMathPoint centre = corner->GetMathPoint();
  VyrMathVector along[2] = {GetPieceTangent(junction.guides[0], 0), GetPieceTangent(junction.guides[1], 1)};
  for (VyrMathVector& tangent : along) tangent.Normalize();
  // Along the sum of both tangents, with the sign that makes the projection grow as the line
  // leaves the piece. Guides along (1,0) and then (0,1) give about (0.71, 0.71) for side 0.
  VyrMathVector across = (along[0] + along[1]) * (side ? -1 : 1);
  across.Normalize();

  // The tip lies as far from one guide as from the other one.
  const auto* const wire = static_cast<VyrWire*>(junction.extensions[side]->GetDomain(1));
  const double length = VyrGetLengthOfEdges(wire);
  // For side 1 the extension ends at the piece, so the way is counted back from its end; a way of
  // 0 is at the piece for both sides.
  const auto evalAt = [&](double way) { return EvalAlongWire(*wire, side ? length - way : way); };
  // Measured along the shell it is known how far: a fold on the way turns the line aside in space.
  const VyrTopDistanceTool* const tool = VyrTopDistanceTool::CastToTopDistanceTool(GetDistanceTool());
  // Without a topological tool, or when it finds no turn, the tip is found in space from the
  // bisector instead.
  const std::optional<double> turnOnShell =
      tool ? tool->FindTurn(GetSupport(), corner, along[0], along[1]) : std::nullopt;
  const auto getWayPastTip = [&](double way) {
    // Negative before the tip and 0 on it. With a distance of 5 and a right corner both forms give
    // 0 at a way of 5, as 5 * tan(45°) = 5 and the point (5,-5) has no part along (0.71, 0.71).
    return turnOnShell ? way - junction.distance * std::tan(*turnOnShell / 2) : (evalAt(way) - centre) * across;
  };
  // An extension that ends before the tip, or on it, needs no turn and stays as it is.
  if (getWayPastTip(length) <= junction.resolution) return;
  double before = 0, beyond = length;
  // Halving keeps the tip between before and beyond. From a length of 10 with a resolution of
  // 0.001 it takes 20 steps.
  while (beyond - before > junction.resolution / 100) {
    const double middle = (before + beyond) / 2;
    (getWayPastTip(middle) < 0 ? before : beyond) = middle;
  }
  const VyrMathPoint tip = evalAt(before);
  VyrScratch<VyrBody> upToTip(factory, nullptr);
  // A tip at the very start leaves no part worth cutting, and the extension is then dropped as a
  // whole.
  if (before > junction.resolution) {
    const VyrScratch<VyrBody> cut(factory, MakeBodyAt(factory, tip, &junction.silent));
    // Of the two halves the one beside the piece is kept, which is the later one for side 1.
    upToTip.Replace(CutPiece(factory, &junction.reporting, junction.extensions[side], cut.Get(),
                             side ? POSITIVE_POSITIVE_SIDE : NEGATIVE_NEGATIVE_SIDE));
  }
  // The slot has to be free, as GoOnFromTip builds the onward part in the same place. If that
  // fails the slot stays empty and the caller gets no extension.
  junction.DropExtension(side);
  if (!upToTip.Get() || !GoOnFromTip(junction, side, *upToTip.Get(), tip, along, turnOnShell)) return;
  VyrBody* joined = upToTip.Keep();
  const VyrScratch<VyrBody> onwards(factory, std::exchange(junction.extensions[side], nullptr));
  // The parts are joined in the direction of the wire: the onward part comes first for side 1 and
  // last for side 0.
  AssWire(factory, &junction.reporting, side ? onwards.Get() : nullptr, joined, side ? nullptr : onwards.Get(), 0, 1);
  junction.extensions[side] = joined;
}

bool VyrExtrapParTangencyTool::GoOnFromTip(Junction& junction, int side, VyrBody& upToTip, const VyrMathPoint& tip,
                                           const VyrMathVector (&along)[2], std::optional<double> turnOnShell) {
  VyrGeoFactory* const factory = junction.factory;
  VyrVertex* const corner = GetJunctionVertex(junction.guides[side], side);
  const VyrMathPoint centre = corner->GetMathPoint();
  // The other parallel would begin at the image of the corner that is square to its guide. Where the shell holds all of
  // the way there, it has begun.
  const VyrMathVector normal = EvalShellNormal(factory, &junction.silent, GetSupport(), corner);
  // The angle itself has no sign; the shell normal tells whether the guides turn left, positive,
  // or right, negative.
  const double turn = along[0].GetAngleTo(along[1]) * ((along[0] ^ along[1]) * normal < 0 ? -1 : 1);
  // Turns the piece's end about the corner by the guides' own turn, backwards for side 1. With the
  // corner at the origin, (0,-5) turned by 90° gives (5,0), where the other parallel begins, and
  // the way there from a tip at (5,-5) is (0,5).
  const VyrMathPoint image =
      VyrMathTransformation(side ? -turn : turn, VyrMathLine(centre, normal)) * junction.GetEnd(side)->GetMathPoint();
  const VyrMathVector beside = image - centre;
  VyrMathVector direction = image - tip;
  // Measured along the shell the line turns at the tip as the guide does at its corner.
  if (turnOnShell) {
    const VyrMathVector onwards = GetPieceTangent(&upToTip, side) * (side ? -1 : 1);
    const VyrMathVector up =
        EvalShellNormal(factory, &junction.silent, GetSupport(), GetJunctionVertex(&upToTip, side));
    // The size comes from the turn on the shell and the sign from the turn in space, reversed for
    // side 1.
    const double own = std::copysign(*turnOnShell, side ? -turn : turn);
    direction = VyrMathTransformation(own, VyrMathLine(tip, up)) * onwards;
  }
  constexpr int kMostSteps = 5;
  for (int step = 0; step < kMostSteps; ++step) {
    // Removes the try of the step before, so that the slot holds one extension at a time.
    junction.DropExtension(side);
    ExtrapFromVertexAndDir(junction, side, tip, direction);
    const VyrVertex* const last = GetJunctionVertex(junction.extensions[side], side);
    // The line went farther than the image, so the shell reaches as far as the start of the other
    // parallel and nothing has to be added here.
    if (!last || last->GetMathPoint().DistanceTo(tip) > image.DistanceTo(tip) + junction.resolution) {
      junction.DropExtension(side);
      return false;
    }
    // The direction is already the right one on the shell, so one pass is enough.
    if (turnOnShell) break;
    // Over a bent shell the way turns aside: it has to end as far from the line of the other guide as it began.
    const VyrMathVector end = last->GetMathPoint() - centre;
    // How much longer the vector to the end would be if it lay as far from the guide's line as the
    // image does. With 5 wanted, an end 4 aside and 3 along has length 5 where about 5.83 is
    // needed, so off is 0.83. It relies on unit tangents in along.
    const double off = std::hypot(beside.Norm(), end * along[1 - side]) - end.Norm();
    if (std::abs(off) <= junction.resolution) break;
    // Leans the direction towards the image by the error, or away from it when off is negative,
    // scaled from the length reached to the length of the first direction. After the last step the
    // extension is taken as it is.
    direction =
        direction + beside * (off / beside.Norm() * image.DistanceTo(tip) / last->GetMathPoint().DistanceTo(tip));
  }
  return true;
}

// ---- Which sides go on

void VyrExtrapParTangencyTool::ChooseSides(Junction& junction) {
  VyrBody** const pieces = junction.pieces;
  const ConvexValue convexity = Convexity(&junction.silent, GetDistanceTool(), GetSupport(), junction.guides[0],
                                          junction.guides[1], pieces[0], pieces[1], GetDistanceTool()->GetSide(), 4);
  // Guides that touch at a constant distance have parallels that cross at a concave corner, so no
  // side has to go on there.
  const bool isTouching = junction.isConstant && junction.guideGap <= junction.resolution;
  if (convexity == ConcaveJunction) {
    if (!isTouching) ChooseSidesOfCrossingPieces(junction);
    return;
  }
  // A single closed piece has no open ends to lengthen.
  if (junction.IsOnePiece() && pieces[0]->GetDomain(1)->IsClosed()) return;
  junction.extends[0] = junction.extends[1] = true;
  if (convexity != MixedJunction || !isTouching) return;
  const auto *const first = VyrAs<VyrWire>(pieces[0]->GetDomain(1)), *const second =
                                                                         VyrAs<VyrWire>(pieces[1]->GetDomain(1));
  const double angle = junction.factory->GetTolerance().GetAngularTolerance();
  // A mixed corner loses its extensions only when one piece turns back on itself and both already
  // have something in common.
  if (!first || !second || (!HasCusp(*first, angle) && !HasCusp(*second, angle))) return;
  const VyrScratch<VyrBody> common(junction.factory, junction.Intersect(pieces[0], pieces[1], false));
  if (common.Get()) junction.extends[0] = junction.extends[1] = false;
}

// The guides end apart, or the distance varies: an end may lie in the band of the other guide.
void VyrExtrapParTangencyTool::ChooseSidesOfCrossingPieces(Junction& junction) {
  double depths[2];
  for (const int side : {0, 1}) {
    const VyrScratch<VyrBody> end(junction.factory, MakeVertexBody(junction.factory, junction.GetEnd(side)));
    double offset = 0, distance = 0;
    ComputeInMatter(junction.guides[1 - side], junction.mappings[1 - side], end.Get(), offset, distance);
    // Negative inside the band of the other guide: an offset of 3 against a distance of 5 gives
    // -2.
    depths[side] = offset - distance;
  }
  if (depths[0] * depths[1] < 0) {
    // One end is inside and one outside, and the inner one is the candidate to go on: depths of 2
    // and -1 choose side 1. CheckExtrap has the last word, and its answer also sets
    // triesOtherSide.
    const int side = depths[0] > 0 ? 1 : 0;
    junction.extends[side] = junction.triesOtherSide = CheckExtrap(junction, side);
  } else if (depths[0] < 0 && junction.IsAtLevel(VyrKroVersionLevel_W8R7SP5_Parallel_Error)) {
    // With the first end inside and the second not outside, the pieces are crossed at once without
    // going on. When both are outside nothing is chosen.
    junction.crossing = junction.Intersect(junction.pieces[0], junction.pieces[1]);
  }
}

VyrMathVector VyrExtrapParTangencyTool::ComputeExtrapolTangency(const Junction& junction, int side) const {
  VyrVertex* const end = junction.GetEnd(side);
  // Points away from the guide at the corner and settles which of the two opposite tangents is
  // meant.
  const VyrMathVector outwards = GetPieceTangent(junction.guides[side], side) * (side ? -1 : 1);
  VyrTopData silent(junction.silent);
  const std::optional<VyrMathVector> onPiece = EvalNormalAtEnd(junction.pieces[side], side, GetSupport());
  const VyrMathVector normal = onPiece ? *onPiece : EvalShellNormal(junction.factory, &silent, GetSupport(), end);
  // Square to both the shell normal and the line from the guide to the piece, so it is the
  // direction a parallel should have even where the piece itself is a vertex. Its length is not 1,
  // and it is null where the distance is 0.
  const VyrMathVector tangent = normal ^ (end->GetMathPoint() - junction.guideEnds[side]);
  return tangent * outwards < 0 ? -tangent : tangent;
}

// Beyond the centre of an arc a parallel runs back; in the centre it is a point.
bool VyrExtrapParTangencyTool::IsTwisted(const Junction& junction, int side, VyrMathVector tangent) const {
  // Where the distance is 0 the tangent has no direction.
  if (junction.GetEnd(side)->GetMathPoint().DistanceTo(junction.guideEnds[side]) < junction.resolution) return false;
  VyrMathVector onwards = GetPieceTangent(junction.pieces[side], side) * (side ? -1 : 1);
  if (tangent.Normalize() == 0 || onwards.Normalize() == 0) return false;
  const double sameWay = tangent * onwards;
  // Relative to the model size, as both vectors have length 1: a resolution of 0.001 in a model of
  // 1000000 gives 1e-9.
  const double precision = junction.resolution / junction.factory->GetModelSize();
  // Opposite directions are a twist by themselves. A smaller deviation counts only in the centre
  // of an arc, where the direction of a point tells nothing.
  return sameWay < 0 || (sameWay < 1 - precision && TestDegeneratedSolution(junction, side));
}

// The end lies in the centre of the guide's last edge, an arc whose parallel is a point.
bool VyrExtrapParTangencyTool::TestDegeneratedSolution(const Junction& junction, int side) const {
  const VyrEdge* const edge = GetJunctionEdge(junction.guides[side], side);
  const VyrMathPoint end = junction.GetEnd(side)->GetMathPoint();
  const VyrMathVector fromStart = end - edge->GetStartVertex()->GetMathPoint(),
                      fromEnd = end - edge->GetEndVertex()->GetMathPoint();
  VyrCrvParam first, last;
  VyrMathVector atStart, atEnd;
  edge->GetEndParams(first, last);
  edge->GetTangent(first, atStart);
  edge->GetTangent(last, atEnd);
  // The centre is as far from both ends of the arc and square to both end tangents. An arc from
  // (5,0) to (0,5) about the origin gives lengths of 5 and 5 and two products of 0.
  return std::abs(fromStart.Norm() - fromEnd.Norm()) < junction.resolution &&
         fromStart * atStart < junction.resolution && -(fromEnd * atEnd) < junction.resolution;
}

std::optional<VyrExtrapParTangencyTool::Meeting> VyrExtrapParTangencyTool::FindMeeting(const Junction& junction) const {
  VyrMathLine lines[2];
  for (const int side : {0, 1}) {
    VyrMathVector outwards = GetPieceTangent(junction.pieces[side], side) * (side ? -1 : 1);
    // A piece that is a vertex has no tangent of its own, so the one expected from guide and shell
    // takes its place.
    if (outwards.Norm() == 0) outwards = ComputeExtrapolTangency(junction, side);
    lines[side].Set(junction.GetEnd(side)->GetMathPoint(), outwards);
  }
  Meeting meeting;
  int diagnostic = 0;
  meeting.distance = lines[0].DistanceTo(lines[1], meeting.ways[0], meeting.ways[1], diagnostic);
  if (diagnostic != 1) return std::nullopt;
  // The ways come as parameters of the lines and are scaled to lengths, so that they can be added
  // to the distance.
  for (const int side : {0, 1}) meeting.ways[side] *= lines[side].GetScale();
  return meeting;
}

// Up to where the tangents meet, and a little more.
double VyrExtrapParTangencyTool::FindExtensionLength(const Junction& junction) const {
  // -1 stands for no length: one side alone has no partner to meet, and lines without a usable
  // meeting give the same.
  if (!junction.extends[0] || !junction.extends[1]) return -1;
  const std::optional<Meeting> meeting = FindMeeting(junction);
  // Each side gets the sum of both ways and the gap: 5 and 5 without a gap give 10, though 5 would
  // reach the meeting point.
  return meeting ? std::abs(meeting->ways[0]) + std::abs(meeting->ways[1]) + meeting->distance : -1;
}
