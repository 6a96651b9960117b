/*
 * Decides whether an edge on a face needs another cut at the face's border, from what its two end
 * vertices hang on. CheckCutAgain gathers the supports of both ends in two HangingEnd objects and
 * first lets AreJoined compare them. From the level that works with supports on, it goes further
 * to BorderRun, which compares the edge's tangent at an end with the edges found there and asks
 * whether they stay together over the edge's length.
 */
#include "CheckCutAgain.h"

#include "EvalAndDebug.h"
#include "TopologicalBasic.h"
#include "VyrCrvParam.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKronull.h"
#include "VyrMathVector.h"
#include "VyrTolerance.h"
#include "VyrTopTools.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

namespace {

// One end of the edge with the cells on which it hangs.
struct HangingEnd {
  VyrVertex* vertex;
  VyrVertex* other;
  VyrListPtrVyrCell supports;

  HangingEnd(VyrVertex* at, VyrVertex* opposite, const VyrFace* face, bool countsItself) : vertex(at), other(opposite) {
    VyrTopologicalOperator::GetAllCellSupports(at, supports, 0);
    // An end that is itself a vertex of the face's border then counts as its own support, so it
    // can be joined to the other end even without recorded supports.
    if (countsItself && at->IsBounding(face)) supports.AppendIfAbsent(at);
  }
};

// Joined means the same cell, or a vertex and a border edge of the face that it bounds. Two
// different edges that meet in a vertex are not joined, nor are two ends that both lie merely on
// the face.
bool AreJoined(VyrCell* a, const VyrListPtrVyrCell& supports, const VyrFace* face) {
  if (a->GetDimension() == 0) {
    return std::any_of(supports.begin(), supports.end(), [&](const VyrCell* b) {
      return b == a || (b->GetDimension() == 1 && a->IsBounding(b) && b->IsBounding(face));
    });
  }
  if (a->GetDimension() != 1 || !a->IsBounding(face)) return false;
  return std::any_of(supports.begin(), supports.end(),
                     [&](const VyrCell* b) { return b == a || (b->GetDimension() == 0 && b->IsBounding(a)); });
}

// Whether the edge runs along a border edge over its whole length.
class BorderRun {
public:
  BorderRun(VyrSoftwareConfiguration* configuration, VyrEdge* edge, VyrFace* face)
      : configuration_(configuration),
        edge_(edge),
        face_(face),
        onlyBorder_(VyrIsAtLevel(configuration, VyrKroVersionLevel_Relim_BadAndBestCandidate)) {}

  bool StartsAt(const HangingEnd& end, bool isSecond) const {
    VyrMathVector tangent;
    if (!end.supports.Size() ||
        !EvalOnCell(configuration_, end.vertex, edge_, edge_, kEvalDirection, nullptr, &tangent, 0)) {
      return false;
    }
    const double speed = tangent.Normalize();
    if (speed <= edge_->GetTolerance().GetSmallLength()) return false;
    // The tangent follows the edge's own sense, so at the second end it is turned to point back
    // into the edge.
    if (isSecond) tangent = -tangent;
    VyrCrvParam p, q;
    TopologicalBasic::GetGeometryOn(end.vertex, edge_, p);
    TopologicalBasic::GetGeometryOn(end.other, edge_, q);
    // The length is estimated from the speed at this end: parameters 0 and 2 with a speed of 5
    // give 10.
    const double length = std::abs(p.GetParam() - q.GetParam()) * speed;
    for (VyrCell* support : end.supports) {
      if (RunsAlong(support, end.vertex, tangent, length)) return true;
    }
    return false;
  }

private:
  bool RunsAlong(VyrCell* support, VyrVertex* vertex, const VyrMathVector& tangent, double length) const {
    VyrListPtrVyrEdge candidates;
    if (support->GetDimension() == 0) {
      // The candidate edges start at the supporting vertex, so their directions must be taken
      // there and not at the end of the edge.
      vertex = static_cast<VyrVertex*>(support);
      VyrTopTools::GetBnddEdgesOnFace(vertex, face_, candidates);
    } else if (support->GetDimension() == 1 && (!onlyBorder_ || support->IsBounding(face_))) {
      candidates.Append(static_cast<VyrEdge*>(support));
    }
    const double resolution = edge_->GetTolerance().GetResolution();
    const auto agrees = [&](const VyrMathVector& along) {
      // Angle times length approximates how far the two edges drift apart at the far end. With a
      // length of 100 and a resolution of 0.001 the angle must stay below 0.00001.
      return length > resolution && tangent.GetAngleTo(along) * length < resolution;
    };
    for (VyrEdge* candidate : candidates) {
      VyrMathVector along;
      if (!EvalOnCell(configuration_, vertex, candidate, candidate, kEvalDirection, nullptr, &along, 1)) continue;
      const bool starts = candidate->GetStartVertex() == vertex, ends = candidate->GetEndVertex() == vertex;
      // A vertex that is neither end of the candidate tries both directions. At its start alone
      // only the forward direction leads along the candidate, at its end alone only the backward
      // one.
      if ((!ends && agrees(along)) || (!starts && agrees(-along)) || (ends && agrees(-along))) return true;
    }
    return false;
  }

  VyrSoftwareConfiguration* configuration_;
  VyrEdge* edge_;
  VyrFace* face_;
  bool onlyBorder_;
};

}  // namespace

unsigned char CheckCutAgain(VyrSoftwareConfiguration* configuration, VyrEdge* edge, VyrFace* face,
                            unsigned char faceMustSupportEdge) {
  if (VyrIsMissing({edge, face})) return 0;
  VyrVertex *start = edge->GetStartVertex(), *stop = edge->GetEndVertex();
  // This turns away a closed edge, whose ends are one vertex, and also an edge that has neither
  // end.
  if (start == stop) return 0;
  const bool usesSupports = VyrIsAtLevel(configuration, VyrKroVersionLevel_Rib_CutTracksAgainWithSupports);
  const HangingEnd first(start, stop, face, usesSupports), second(stop, start, face, usesSupports);
  // The supports are dereferenced without further tests below, so a null entry at either end must
  // stop the work here.
  if (first.supports.Locate(nullptr) || second.supports.Locate(nullptr)) {
    VyrKronull();
    return 0;
  }
  for (VyrCell* support : first.supports) {
    if (AreJoined(support, second.supports, face)) return 1;
  }
  if (!usesSupports) return 0;
  VyrListPtrVyrCell supports;
  VyrTopologicalOperator::GetAllCellSupports(edge, supports, 0);
  if (faceMustSupportEdge && !supports.Locate(face)) return 0;
  const BorderRun run(configuration, edge, face);
  return run.StartsAt(first, false) || run.StartsAt(second, true);
}
