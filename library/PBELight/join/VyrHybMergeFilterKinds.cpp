/*
 * Decides which edges, and which pairs of edges, may be merged, by three sets of rules, and
 * rebuilds such a filter from a stream. RefusesPair makes the checks that all kinds share, widens
 * the tolerance by the gaps of both edges and hands the pair to the RefusesMore of the kind.
 * AcceptsEdge judges an edge by itself. Many of the stricter tests, such as that of the bounding
 * boxes, count only while moreTest_ is 1.
 */
#include "VyrHybMergeFilterKinds.h"

#include <algorithm>

#include "JoinCells.h"
#include "VyrEdge.h"
#include "VyrExtHybAssemble.h"
#include "VyrHybNewEdge.h"
#include "VyrHybNewFace.h"
#include "VyrHybNewFaceBounding.h"
#include "VyrHybNewVertex.h"
#include "VyrIsMissing.h"
#include "VyrKroStream.h"
#include "VyrKronull.h"

namespace {

// These numbers go into streams through mergeFilterType_ and come back in Load, so a changed value
// would misread what is already stored.
enum FilterKind { kJoin = 0, kBorder = 1, kCoincidence = 2, kNone = 3 };

bool AreApart(VyrHybNewEdge* first, VyrHybNewEdge* second, double tolerance) {
  const VyrMathBox *const a = first->GetBoundingBox(), *const b = second->GetBoundingBox();
  // An edge without a box counts as apart, so NeedNoTrial turns its pair down.
  return !a || !b || !a->IsIntersecting(*b, tolerance);
}

// The whole of one of them beside the other.
bool MayLieAlong(VyrHybNewEdge* first, VyrHybNewEdge* second, double tolerance) {
  constexpr double kWithGaps = 4;  // of the vertices
  const VyrMathBox *const a = first->GetBoundingBox(), *const b = second->GetBoundingBox();
  // With a tolerance of 0.01 the boxes must meet within 0.01, but containment is tested with 0.04.
  return a && b && a->IsIntersecting(*b, tolerance) &&
         (a->IsContaining(*b, kWithGaps * tolerance) || b->IsContaining(*a, kWithGaps * tolerance));
}

bool NeedNoTrial(VyrHybNewEdge* first, VyrHybNewEdge* second, double tolerance) {
  return AreApart(first, second, tolerance) || first->GetCells().GetMerges().LocateMergeAttempt(first, second);
}

bool HasDegenerate(VyrHybNewEdge* first, VyrHybNewEdge* second) {
  return first->GetDegeneracy() || second->GetDegeneracy();
}

// One of its faces is narrower there than the tolerance, and joined on its other side, too. Were the edge merged with
// more that runs along, that side could not follow: the face would hang on the others by itself.
bool BoundsStrip(VyrHybNewEdge* edge, double tolerance) {
  // Looks through the other borders of each face at this edge for a shared edge alongside. The
  // cheap tests come first, as the last one tries a merge curve. Both ends of one pair must be
  // set: ends[0] with ends[1] will do, ends[0] with ends[2] will not.
  VyrHybMergeFilters& filter = edge->GetCells().GetMerges().GetOrCreateMergeFilter(1, 0);
  const auto runsAlong = [&](const VyrHybNewFaceBounding* border) {
    VyrHybNewEdge* const other = border->GetEdge();
    VyrHybCommonPart part;
    return other != edge && other->GetFaceBorders().size() > 1 && !HasDegenerate(edge, other) &&
           MayLieAlong(edge, other, tolerance) &&
           VyrHybNewEdge::CreateMergeEcrv(filter, edge, 0, other, 0, part, true) &&
           ((part.ends[0] && part.ends[1]) || (part.ends[2] && part.ends[3]));
  };
  return std::ranges::any_of(edge->GetFaceBorders(), [&](const VyrHybNewFaceBounding* border) {
    return std::ranges::any_of(border->GetFace()->GetBorders(), runsAlong);
  });
}

}  // namespace

std::unique_ptr<VyrHybMergeFilters> VyrHybMergeFilters::Load(VyrKroStream& stream, double referenceTolerance,
                                                             double mergeTolerance) {
  double userTolerance = 0;
  short moreTest = 0, kind = kNone;
  // Same order as in VyrHybMergeFilters::Write. The other two tolerances are not in the stream;
  // the caller supplies them.
  stream.ReadDouble(userTolerance);
  stream.ReadShort(moreTest);
  stream.ReadShort(kind);
  switch (kind) {
    case kJoin:
      return std::make_unique<VyrHybJoinMergeFilter>(mergeTolerance, userTolerance, referenceTolerance, moreTest);
    case kBorder:
      return std::make_unique<VyrHybBorderMergeFilter>(mergeTolerance, userTolerance, referenceTolerance, moreTest);
    case kCoincidence:
      return std::make_unique<VyrHybCoincidenceMergeFilter>(mergeTolerance, userTolerance, referenceTolerance,
                                                            moreTest);
    default:
      // An unknown kind, or kNone, gives null, so the caller must be ready for it.
      VyrKronull();
      return nullptr;
  }
}

// Both outputs count only when the answer is false: a missing edge leaves them untouched, and a
// refusal within the loop leaves them half summed.
bool VyrHybEdgeMergeFilter::RefusesPair(VyrHybNewEdge* first, VyrHybNewEdge* second, double& tolerance,
                                        bool& severalFaces) {
  if (VyrIsMissing({first, second})) return true;
  tolerance = mergeTolerance_;
  severalFaces = false;
  if (first == second) return true;
  for (const VyrHybNewEdge* edge : {first, second}) {
    if (edge->IsRemoved() || edge->IsClosed() || edge->IsInError()) return true;
    // A merge tolerance of 0.1 with gaps of 0.02 and 0.03 gives 0.15 for this pair.
    tolerance += edge->GetGapOfEnds();
    // Counts borders, not faces: a seam, used twice by one face, sets it too.
    severalFaces |= edge->GetFaceBorders().size() >= 2;
  }
  return RefusesMore(first, second, tolerance, severalFaces);
}

// ---- Join

bool VyrHybJoinMergeFilter::RefusesMore(VyrHybNewEdge* first, VyrHybNewEdge* second, double tolerance,
                                        bool severalFaces) {
  const JoinMerges& merges = first->GetCells().GetMerges();
  // These objections hold whatever moreTest_ is.
  if (merges.ObjectionForMerge(first, second) || merges.BelongToDisassembledEdges(first, second)) return true;
  if (moreTest_ != 1) return false;
  if (!AcceptsEdge(first) || !AcceptsEdge(second) || NeedNoTrial(first, second, tolerance)) return true;
  if (!severalFaces) return false;
  if (HasDegenerate(first, second)) return true;
  // Below kEverywhere a common base shell alone decides; the search for strips is left to
  // kEverywhere, and there to pairs in which both edges are shared.
  if (nonManifoldAllowed_ != kEverywhere) return first->SharesBaseShellWith(second);
  const bool areShared = first->GetFaceBorders().size() > 1 && second->GetFaceBorders().size() > 1;
  return areShared && (BoundsStrip(first, tolerance) || BoundsStrip(second, tolerance));
}

bool VyrHybJoinMergeFilter::AcceptsEdge(VyrHybNewEdge* edge) {
  if (!edge || edge->IsRemoved()) return false;
  if (moreTest_ != 1) return true;
  if (edge->IsExcludedFromLocalJoin() || edge->GetFaceBorders().empty()) return false;
  if (edge->GetFaceBorders().size() == 1) return true;
  // From here on the edge has two borders or more. Level 1 is enough if the merge tolerance equals
  // the reference tolerance; otherwise it takes level 2.
  if (nonManifoldAllowed_ < (sameAsReferenceTolerance_ ? 1 : 2)) return false;
  if (nonManifoldAllowed_ == kEverywhere) return true;
  if (!edge->GetCells().GetMerges().MergesEdgesWithGap() && edge->GetGap() > referenceTolerance_) return false;
  if (!edge->IsInitialEdge()) return edge->IsShared();
  return edge->IsInitialBorder() || edge->IsTwiceInLoop();
}

// ---- Border

VyrHybBorderMergeFilter::VyrHybBorderMergeFilter(double mergeTolerance, double userTolerance, double referenceTolerance,
                                                 short moreTest)
    : VyrHybEdgeMergeFilter(mergeTolerance, userTolerance, referenceTolerance, moreTest) {
  mergeFilterType_ = kBorder;
}

bool VyrHybBorderMergeFilter::RefusesMore(VyrHybNewEdge* first, VyrHybNewEdge* second, double tolerance,
                                          bool severalFaces) {
  if (moreTest_ == 1) {
    // Free means exactly one border: 1 and 2 pass, 2 and 2 are refused.
    const bool hasFree = first->GetFaceBorders().size() == 1 || second->GetFaceBorders().size() == 1;
    if (!hasFree || NeedNoTrial(first, second, tolerance)) return true;
  }
  return severalFaces && HasDegenerate(first, second);
}

bool VyrHybBorderMergeFilter::AcceptsEdge(VyrHybNewEdge* edge) {
  // The number of borders is left to RefusesMore, since a shared edge may still pair with a free
  // one.
  return edge && !edge->IsRemoved();
}

// ---- Coincidence

VyrHybCoincidenceMergeFilter::VyrHybCoincidenceMergeFilter(double mergeTolerance, double userTolerance,
                                                           double referenceTolerance, short moreTest)
    : VyrHybEdgeMergeFilter(mergeTolerance, userTolerance, referenceTolerance, moreTest) {
  mergeFilterType_ = kCoincidence;
}

VyrHybCoincidenceMergeFilter::VyrHybCoincidenceMergeFilter(const VyrHybMergeFilters& other)
    : VyrHybEdgeMergeFilter(other, 0) {
  // Set anew, so that the copy is written as a coincidence filter whatever kind it was made from.
  mergeFilterType_ = kCoincidence;
}

bool VyrHybCoincidenceMergeFilter::RefusesMore(VyrHybNewEdge* first, VyrHybNewEdge* second, double tolerance,
                                               bool severalFaces) {
  // Unlike the border filter, this one lets two shared edges meet.
  if (moreTest_ == 1 && NeedNoTrial(first, second, tolerance)) return true;
  return severalFaces && HasDegenerate(first, second);
}

bool VyrHybCoincidenceMergeFilter::AcceptsEdge(VyrHybNewEdge* edge) {
  // The lookup goes by the input edge, not by its working copy.
  if (!edge || edge->IsRemoved() || ContainsEdge(static_cast<const VyrEdge*>(edge->GetOriginCell()))) return false;
  if (moreTest_ != 1 || edge->GetFaceBorders().size() == 1) return true;
  // Reached with no border or with several; without any the edge is refused.
  return !edge->GetFaceBorders().empty() && edge->IsInitialBorder();
}
