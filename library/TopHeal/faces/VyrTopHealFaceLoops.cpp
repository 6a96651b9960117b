/*
 * Finds loops of two or three edges that have collapsed into slivers, and chains of edges that run
 * along one neighbouring face. FreezeForFlattenedFaces collects the edges of such loops, judging
 * them by the angles at their vertices and, for thin triangles, by lengths and gaps. It needs
 * edges that are already in order, whereas CheckSimplifiableEdges_flx orders them itself and then
 * hands each chain to an edge simplifier of the container. Both go loop by loop through
 * GetEdgesOfLoop.
 */
#include <algorithm>

#include "VyrErrors.h"
#include "VyrIsAtLevel.h"
#include "VyrKroOutput.h"
#include "VyrLoop.h"
#include "VyrMathConstants.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealVertex.h"

// Loops that are slivers, and chains of edges along one neighbour. A sliver has a tip: where the edges go on straight
// at every vertex, the loop is round.

namespace {
// Angle between the tangents of two edges at their vertex: 0 where they leave it side by side.
double GetOpening(VyrTopHealEdge* a, VyrTopHealEdge* b, VyrTopOpVertex* vertex) {
  return a->GetTangentAtVertex(vertex).GetAngleTo(b->GetTangentAtVertex(vertex));
}

double GetKnownGap(VyrTopOpVertex* vertex) {
  // A gap that does not exceed the trigger counts as none.
  VyrTopHealVertex* const healed = VyrCastToHealObject(vertex);
  return healed->HasGap() && healed->IsGapAboveTrigger() ? healed->GetGap() : 0.0;
}

void WriteThinLoop(const char* text, const VyrFace* face, double ratio) {
  VyrKroOutput::GetOut() << text << face->GetTag() << " avec rappAg = " << ratio * 180 / VyrPI;
}

// A vertex of a three-edge loop with its two edges and the one across.
struct LoopVertex {
  VyrTopOpVertex* vertex;
  VyrTopHealEdge* a;
  VyrTopHealEdge* b;
  VyrTopHealEdge* across;
  double opening;
};
}  // namespace

VyrListPtrVyrTopHealEdge VyrTopHealFace::GetEdgesOfLoop(int number) {
  VyrListPtrVyrTopHealEdge edges;
  for (int i = 1; i <= edges_.Size(); ++i) {
    // The edge list counts from 1 and the loop numbers from 0, hence the shift.
    if (loopNumbers_[i - 1] == number) edges.Append(VyrCastToHealObject(edges_[i]));
  }
  return edges;
}

// ---- Slivers

void VyrTopHealFace::FreezeForFlattenedFaces(VyrListPtrVyrTopHealEdge& edges) {
  if (isVanished_) ThrowInvalidInput();
  // The check runs once per face. Later calls return before the list is emptied, so the caller's
  // edges stay in it.
  if (flattenedCheckIsDone_) return;
  if (!IsOrdered()) ThrowBadTopology();
  edges.RemoveAll();
  for (int number = 1; number <= GetNbLoops(); ++number) {
    const VyrListPtrVyrTopHealEdge loop = GetEdgesOfLoop(number);
    // Loops with one edge or with more than three are not taken for slivers.
    const bool isFlattened =
        loop.Size() == 2 ? IsFlattenedTwoEdgeLoop(loop) : loop.Size() == 3 && IsFlattenedThreeEdgeLoop(loop);
    if (!isFlattened) continue;
    VyrKroOutput::GetOut() << "\n Freeze pour Face : " << face_->GetTag() << "\n";
    edges.Append(loop);
  }
  flattenedCheckIsDone_ = true;
}

bool VyrTopHealFace::IsFlattenedTwoEdgeLoop(const VyrListPtrVyrTopHealEdge& edges) {
  if (edges.Size() != 2) ThrowInvalidInput();
  // The two edges share both vertices, so the ends of the first one are those of the loop.
  VyrTopOpVertex* const ends[2] = {edges[1]->GetStartVertex(), edges[1]->GetEndVertex()};
  const auto isSmoothAt = [&](VyrTopOpVertex* end) {
    return edges[1]->IsLocallySmoothAt(end) || edges[2]->IsLocallySmoothAt(end);
  };
  if (!isSmoothAt(ends[0]) && !isSmoothAt(ends[1])) return false;
  bool isRound = true;
  for (VyrTopOpVertex* const end : ends) {
    const double opening = GetOpening(edges[1], edges[2], end);
    isRound = isRound && VyrPI - opening < GetTolerance();
    // Angles near 0 or near a straight line leave the question open. Anything between, say 1.2
    // radians, is a real corner: the loop encloses an area, and the flag records that.
    if (opening < GetTolerance() || VyrPI - opening < GetTolerance()) continue;
    loopOrientationFlag_ = true;
    return false;
  }
  // Openings of 0 and 0, or of 0 and 180 degrees, make a sliver. Twice 180 degrees is a round
  // loop.
  return !isRound;
}

bool VyrTopHealFace::IsFlattenedThreeEdgeLoop(const VyrListPtrVyrTopHealEdge& edges) {
  if (edges.Size() != 3) ThrowInvalidInput();
  const double tolerance = GetTolerance();
  LoopVertex corners[3];
  bool isSmooth = false, isSquare = true;
  for (int i = 0; i < 3; ++i) {
    VyrTopHealEdge* const a = edges[i + 1];
    // The indices wrap around: the third corner joins edges 3 and 1 and lies across from edge 2.
    VyrTopHealEdge* const b = edges[(i + 1) % 3 + 1];
    VyrTopOpVertex* const vertex = a->GetSharedVertexWith(b);
    if (!vertex) ThrowBadTopology();
    corners[i] = {vertex, a, b, edges[(i + 2) % 3 + 1], GetOpening(a, b, vertex)};
    for (VyrTopHealEdge* const edge : {a, b}) {
      // One edge that is smooth at one end is enough for isSmooth, while isSquare needs a right
      // angle, of either sign, for both edges at every corner.
      isSmooth = isSmooth || edge->IsLocallySmoothAt(vertex);
      isSquare = isSquare && std::abs(std::abs(edge->GetAngleAt(vertex)) - VyrPIBY2) < tolerance;
    }
  }
  // Without a smooth edge, only a loop that is square throughout is examined further, and that
  // from the named level on.
  if (!isSmooth && (!VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_TopHeal_R22SP3) || !isSquare))
    return false;

  const auto isTangent = [&](const LoopVertex& corner) { return corner.opening < tolerance; };
  const auto isFlat = [&](const LoopVertex& corner) { return isTangent(corner) || VyrPI - corner.opening < tolerance; };
  // If every corner is either a tip or straight, the loop encloses nothing, unless all three are
  // straight and it is round.
  if (std::all_of(corners, corners + 3, isFlat)) return std::any_of(corners, corners + 3, isTangent);
  if (std::count_if(corners, corners + 3, isTangent) != 1) return false;

  const LoopVertex& tip = *std::find_if(corners, corners + 3, isTangent);
  const double across = tip.across->GetVertexDistance();
  // The far side relative to the two long ones, times the angle at the tip. A far side of 0.01,
  // long sides of 5 each and an opening of 0.005 give 0.000005. With a tolerance of 0.01 the limit
  // is 0.0001, so this loop counts as thin.
  const double ratio = across / (tip.a->GetVertexDistance() + tip.b->GetVertexDistance()) * tip.opening;
  if (tolerance / 100 <= ratio) return false;
  // Square loops without a smooth edge are flattened at this point; for the others the gaps have
  // the last word.
  return !isSmooth || IsThinLoopFlattened(corners, across, ratio);
}

// A thin loop stays only when one large gap alone holds it open, between edges that are sharp there.
template <class Corners>
bool VyrTopHealFace::IsThinLoopFlattened(const Corners& corners, double across, double ratio) {
  const double resolution = GetResolution();
  const auto isGapAbove = [&](double factor) {
    return [=](const LoopVertex& corner) { return GetKnownGap(corner.vertex) > factor * resolution; };
  };
  // With a resolution of 0.001, the loop is small if no gap exceeds 0.1 or if the far side is
  // shorter than 0.1.
  const bool isSmall = std::none_of(corners, corners + 3, isGapAbove(100)) || across < 100 * resolution;
  // The large gap must stand alone: gaps of 0.15 and 0.02 at two vertices both exceed 0.01, so the
  // loop is flattened.
  if (isSmall || std::count_if(corners, corners + 3, isGapAbove(10)) != 1) {
    WriteThinLoop("\nFreeze via rappAg pour face : ", GetFace(), ratio);
    return true;
  }
  const LoopVertex& open = *std::find_if(corners, corners + 3, isGapAbove(10));
  const auto isNearlySmooth = [&](VyrTopHealEdge* edge) {
    const double angle = std::abs(edge->GetAngleAt(open.vertex));
    // Within 11.25 degrees of 0 or of 180, the edge counts as smooth at the open vertex.
    return angle < VyrPI / 16 || angle > VyrPI - VyrPI / 16;
  };
  const bool isFlattened = isNearlySmooth(open.a) || isNearlySmooth(open.b);
  WriteThinLoop(isFlattened ? "\nFreeze fait avec Gros Gap car smooth edges (local)  : "
                            : "\nFreeze non fait car Gros Gap (via rappAg pour face) : ",
                GetFace(), ratio);
  return isFlattened;
}

// ---- Chains along one neighbour

void VyrTopHealFace::CheckSimplifiableEdges_flx() {
  if (!isFlexible_) ThrowBadTopology();
  if (isVanished_) ThrowInvalidInput();
  OrderEdges();
  const auto getNeighbour = [this](VyrTopHealEdge* edge) {
    VyrTopOpFace* const beside = edge->GetNbFaces() == 2 ? edge->GetOtherFace(this) : nullptr;
    return beside ? VyrCastToHealObject(beside) : nullptr;
  };
  for (int number = 1; number <= GetNbLoops(); ++number) {
    VyrListPtrVyrTopHealEdge loop;
    for (VyrTopHealEdge* const edge : GetEdgesOfLoop(number)) {
      // Vanished edges go first, so that the edges on either side of one can join in the same
      // chain.
      if (!edge->IsVanished()) loop.Append(edge);
    }
    // No chain may run across the start of the list.
    for (int i = 2; i <= loop.Size(); ++i) {
      VyrTopHealFace *const before = getNeighbour(loop[i - 1]), *const here = getNeighbour(loop[i]);
      if (!before || !here || before == here) continue;
      // The list starts anew at the first change of neighbour. A A B B A becomes B B A A A, so the
      // chain along A is found whole. With a single neighbour nothing is moved.
      std::rotate(loop.begin(), loop.begin() + (i - 1), loop.end());
      break;
    }
    VyrTopHealFace* neighbour = nullptr;
    VyrTopHealEdge* first = nullptr;
    for (VyrTopHealEdge* const edge : loop) {
      // An edge with an external curve, or with no neighbour, ends the chain and joins none.
      VyrTopHealFace* const beside = edge->HasExternalCurveSpec() ? nullptr : getNeighbour(edge);
      if (beside && beside == neighbour) {
        bool wasThere = false;
        // Reached from the second edge of a chain on, so a single edge creates no simplifier. The
        // first edge identifies the chain and is passed each time.
        VyrGetHealContainer(this)->GetOrCreateEdgeSimplifier(this, neighbour, first, wasThere)->AddEdge(edge);
        continue;
      }
      neighbour = beside;
      first = edge;
    }
  }
}
