// Which common points of a track and the cutting edge are real crossings.
#include <algorithm>

#include "CellGaps.h"
#include "VyrAs.h"
#include "VyrCrvLimits.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIntersectRib.h"
#include "VyrIsAtLevel.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathVector.h"
#include "VyrTopRib.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

namespace {

// A null cell gives an empty list, so callers can loop over the result without a check.
VyrListPtrVyrCell GetCarriers(const VyrCell* cell) {
  VyrListPtrVyrCell carriers;
  if (cell) VyrTopologicalOperator::GetAllCellSupports(cell, carriers);
  return carriers;
}

// Ends of stretches that leave the solution and lie on an edge of the border which another edge follows already.
void FindFarEndsOnBorder(VyrVertex* solution, VyrEdge* cutting, VyrFace* face, const VyrListPtrVyrEdge& confusion,
                         VyrListPtrVyrVertex& ends) {
  for (VyrCell* const carrier : GetCarriers(cutting)) {
    // Only an edge that carries the cutting edge and also bounds the face of the track counts as
    // border here.
    if (!VyrAs<VyrEdge>(carrier) || !carrier->IsBounding(face)) continue;
    for (VyrCell* const along : GetCarriers(solution)) {
      if (!VyrAs<VyrEdge>(along) || !GetCarriers(along).Locate(carrier)) continue;
      for (VyrEdge* const stretch : confusion) {
        if (!solution->IsBounding(stretch)) continue;
        // The solution is one end of the stretch, so the other end is the one to reject.
        ends.AppendIfAbsent(stretch->GetStartVertex() == solution ? stretch->GetEndVertex()
                                                                  : stretch->GetStartVertex());
      }
    }
  }
}

}  // namespace

// Collects the vertices to reject, each once. IsNewMeeting has to come last, because it writes to
// meetings_ and should see only solutions that passed the other tests. Far ends of stretches are
// added too, so a vertex in the result need not be the solution being tested.
VyrListPtrVyrVertex VyrIntersectRib::FindInvalidSolutions(const Step& step, const Track& track,
                                                          const VyrListPtrVyrVertex& found,
                                                          const VyrListPtrVyrEdge& confusion) {
  const double resolution = track.edge->GetFactory()->GetResolution();
  // On an edge that closes on one vertex every place is good.
  const auto isBeyond = [&](int e, VyrVertex* solution) {
    VyrEdge* const edge = e ? track.edge : cuttingEdge_;
    VyrVertex* const* const ends = e ? track.ends : cuttingVertices_;
    VyrCrvParam start, end;
    // A reference, so the test also stores the parameter: entry 0 is for the cutting edge, entry 1
    // for the track. GetPlace reads both afterwards.
    VyrCrvParam& at = intersectionParams_[e];
    // A solution without a parameter on the edge counts as beyond it, while an end without one
    // only switches the range test off.
    if (!GetParamOn(edge, solution, at)) return true;
    if (ends[0] == ends[1] || !GetParamOn(edge, ends[0], start) || !GetParamOn(edge, ends[1], end)) return false;
    // The resolution is a length, and dividing by the speed makes it a parameter margin: 0.001 at
    // speed 10 gives 0.0001. At speed zero the plain resolution serves, which avoids a division by
    // zero.
    const double speed = edge->GetCurve()->EvalFirstDerivative(at).Norm();
    return !VyrCrvLimits(start, end).IsContaining(at, speed > 0 ? resolution / speed : resolution);
  };
  const bool isJoined = step.nuplet != cuttingNuplet_ && FindTouchedVertex(track) >= 0;
  VyrListPtrVyrVertex invalid;
  for (VyrVertex* const solution : found) {
    if (isBeyond(0, solution) ||
        (isJoined && (sameRib_ || sameRibToRelimit_) && IsJointOfConfusion(solution, track, confusion))) {
      invalid.AppendIfAbsent(solution);
      continue;
    }
    if (VyrIsAtLevel(GetConfiguration(), VyrKroVersionLevel_RibRelim4Aretes)) {
      FindFarEndsOnBorder(solution, cuttingEdge_, track.face, confusion, invalid);
    }
    const bool isEndOfStretch = std::any_of(confusion.begin(), confusion.end(), [&](const VyrEdge* stretch) {
      return solution->IsBounding(stretch) && VyrRunTogether(*stretch, *cuttingEdge_, *track.edge);
    });
    // isBeyond(1, ...) must run before GetPlace, which needs the parameter on the track that it
    // stores.
    if ((isJoined && sameRib_ && IsSharedVertex(solution, track)) || isBeyond(1, solution) ||
        !IsNewMeeting(solution, isEndOfStretch, GetPlace(solution->GetMathPoint(), step, track))) {
      invalid.AppendIfAbsent(solution);
    }
  }
  return invalid;
}

// The track comes first in the place but has parameter 1, and the cutting edge comes second with
// parameter 0. With a cutting index of zero the rib is null, and FindWay then follows the edge
// alone.
CommonPlace VyrIntersectRib::GetPlace(const VyrMathPoint& point, const Step& step, const Track& track) const {
  const Stretch &rib = stretches_[0], &cutting = stretches_[1];
  return {point,
          {{track.edge, intersectionParams_[1], track.face, rib.rib, step.index, rib.support},
           {cuttingEdge_, intersectionParams_[0], cuttingBase_, cuttingIndex_ ? cutting.rib : nullptr, cuttingIndex_,
            cutting.support}}};
}

// Decides whether a solution is kept and remembers its meeting, so the answer depends on the
// solutions handled before it.
bool VyrIntersectRib::IsNewMeeting(VyrVertex* solution, bool isEndOfStretch, const CommonPlace& place) {
  const Stretch &rib = stretches_[0], &cutting = stretches_[1];
  const int index = place.on[0].nuplet;
  const auto isFoundAgain = [&](const KnownMeeting& known) {
    return known.vertex == solution->GetTag() && known.cuttingIndex == cuttingIndex_;
  };
  // The same vertex met again with the same cutting nuplet stays accepted and is not recorded
  // twice.
  if (std::any_of(meetings_.begin(), meetings_.end(), isFoundAgain)) return true;
  // Ways that pass each other at a joint may still cross close by.
  const auto isOneWith = [&](const KnownMeeting& known, const VyrMeeting& wider) {
    return known.how.kind != VyrMeeting::kPassing && known.how.place.DistanceTo(place.point) <= wider.reach &&
           IsLinkedWithin(wider, cutting.rib, known.cuttingIndex, cuttingIndex_, cutting.support) &&
           IsLinkedWithin(wider, rib.rib, known.index, index, rib.support);
  };
  const bool isKnown = std::any_of(meetings_.begin(), meetings_.end(),
                                   [&](const KnownMeeting& known) { return isOneWith(known, known.how); });
  // A known meeting close by settles it without the costlier FindRibMeeting. The end of a common
  // stretch goes on, since it is wanted in any case.
  if (isKnown && !isEndOfStretch) return false;
  const VyrMeeting how = FindRibMeeting(place);
  // Now the reach of the new meeting counts. If a known one reaches 0.01, the new one 0.05 and
  // they lie 0.03 apart, only this second test finds them to be one.
  const bool isAgain = std::any_of(meetings_.begin(), meetings_.end(), [&](const KnownMeeting& known) {
    return known.how.kind == how.kind && isOneWith(known, how);
  });
  const bool isWanted =
      isEndOfStretch ||
      (!isAgain && (how.kind == VyrMeeting::kCrossing || (searchForTangent_ && how.kind == VyrMeeting::kTouching)));
  // Unwanted meetings are kept too, with 0 in place of a vertex, so that later solutions near them
  // can be compared.
  meetings_.push_back({how, isWanted ? solution->GetTag() : 0, cuttingIndex_, index});
  return isWanted;
}

// Destroys a rejected vertex unless it bounds a cell or a meeting of another cutting nuplet refers
// to it.
void VyrIntersectRib::Drop(VyrVertex* solution) {
  VyrListPtrVyrCell bounded;
  solution->GetBoundedCells(nullptr, bounded);
  // Contacts of another cutting nuplet may hold it.
  const auto isHeld = [&](const KnownMeeting& known) {
    return known.vertex == solution->GetTag() && known.cuttingIndex != cuttingIndex_;
  };
  if (bounded.Size() || std::any_of(meetings_.begin(), meetings_.end(), isHeld)) return;
  // The records go first, as the tag has to be read while the vertex still exists. Otherwise later
  // solutions could be taken for one with a meeting whose vertex is gone.
  std::erase_if(meetings_, [&](const KnownMeeting& known) { return known.vertex == solution->GetTag(); });
  GetOperator().DestroyVertex(solution);
}

// The stretch that both have in common begins at the vertex that joins them.
bool VyrIntersectRib::IsJointOfConfusion(VyrVertex* solution, const Track& track,
                                         const VyrListPtrVyrEdge& confusion) const {
  // Only the first stretch that the solution bounds is examined, and without one the answer is
  // false.
  const auto stretch =
      std::find_if(confusion.begin(), confusion.end(), [&](const VyrEdge* edge) { return solution->IsBounding(edge); });
  if (stretch == confusion.end()) return false;
  // The joint must be an end of both edges, and both ends of the stretch must have it among their
  // supports.
  return std::any_of(std::begin(cuttingVertices_), std::end(cuttingVertices_), [&](VyrVertex* joint) {
    return joint && (joint == track.ends[0] || joint == track.ends[1]) &&
           GetCarriers((*stretch)->GetStartVertex()).Locate(joint) &&
           GetCarriers((*stretch)->GetEndVertex()).Locate(joint);
  });
}

bool VyrIntersectRib::IsSharedVertex(VyrVertex* solution, const Track& track) const {
  const auto isAt = [&](VyrVertex* joint, VyrEdge* edge, VyrFace* face) {
    double gap = 0, baseGap = 0;
    // Only the return value counts here; the two gaps are required as outputs and not read.
    return ComputeGap(GetConfiguration(), joint, edge, face, solution, edge, face, gap, baseGap, nullptr, nullptr,
                      nullptr) != 0;
  };
  for (VyrVertex* const end : track.ends) {
    for (VyrVertex* const joint : cuttingVertices_) {
      if (!end || end != joint) continue;
      // The first vertex that both edges share decides alone, and it is enough if the solution
      // matches it along either edge.
      return isAt(end, track.edge, track.face) || isAt(joint, cuttingEdge_, cuttingBase_);
    }
  }
  return false;
}
