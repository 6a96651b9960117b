/*
 * Finds where a stretch of one rib meets an edge or a stretch of another rib, and appends contact
 * pairs with nuplet indices to the caller's lists. A target is set first, through SetVsRib,
 * SetVsEdge or SetVsEdgeOfNuplet. The Run with two index lists walks the cutting stretch nuplet by
 * nuplet, makes a copy of the object for each one, turns that copy into a rib against edge problem
 * and lets the other Run solve it. With a direction the first accepted solution ends the walk;
 * without one the whole stretch is searched. Each pair is an array of two contacts and is freed
 * with delete[].
 */
#include "VyrIntersectRib.h"
#include "VyrAs.h"

#include <utility>

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathDirection.h"
#include "VyrMathPoint.h"
#include "VyrPoint.h"
#include "VyrTopRib.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

// The second stretch stays empty, so its rib is null until SetVsRib fills it, and the Run with two
// index lists returns at once when either rib is missing.
VyrIntersectRib::VyrIntersectRib(VyrTopRib* rib, int direction, int start, int end, int support, int nupletOrder)
    : stretches_{{rib, direction, start, end, support, nupletOrder}, {}} {}

void VyrIntersectRib::SetVsRib(VyrTopRib* rib, int direction, int start, int end, int support, int nupletOrder) {
  stretches_[1] = {rib, direction, start, end, support, nupletOrder};
}

void VyrIntersectRib::SetVsEdge(VyrEdge* edge, int orientation, VyrVertex* startVertex, VyrVertex* endVertex,
                                VyrFace* base) {
  cuttingEdge_ = edge;
  cuttingVertices_[0] = startVertex;
  cuttingVertices_[1] = endVertex;
  cuttingBase_ = base;
  // The sense is stored twice because SetVsEdgeOfNuplet may give the two fields different values;
  // here they are equal.
  stretches_[1].direction = cuttingDirection_ = orientation;
}

// Makes one nuplet's track the cutting edge. A missing nuplet leaves the previous target as it
// was.
void VyrIntersectRib::SetVsEdgeOfNuplet(VyrTopRibNuplet* nuplet, int support, int direction) {
  if (VyrIsMissing({nuplet})) return;
  const VyrTopRibSupport* const base = nuplet->GetSupp(support);
  int orientation = 1;
  cuttingNuplet_ = nuplet;
  cuttingEdge_ = VyrAs<VyrEdge>(nuplet->GetTrack(support, &orientation));
  cuttingBase_ = VyrAs<VyrFace>(base->GetSuppCell());
  cuttingDirection_ = direction;
  stretches_[1].support = support;
  // The stretch gets the sense along the edge, while cuttingDirection_ keeps the sense along the
  // rib. A track of orientation -1 walked with direction 1 gives -1 here and 1 there.
  stretches_[1].direction = orientation * direction;
  for (const int end : {0, 1}) {
    const int side = end ? 1 : -1;
    cuttingLinkCells_[end] = nullptr;
    // Without a direction the ends are simply backward and forward, and the link cells stay null.
    // Otherwise end 0 lies behind in the walking sense: with direction -1 it is side -1 * -1 = 1,
    // the forward end of the nuplet.
    if (!direction) {
      cuttingVertices_[end] = nuplet->GetEndVertex(side, support);
      continue;
    }
    VyrSupContact contact;
    nuplet->GetSupContact(side * direction, VyrTopRibPropagationNormal, support, &contact);
    cuttingVertices_[end] = contact.GetEndVertex();
    cuttingLinkCells_[end] = contact.GetLinkCell();
  }
}

void VyrIntersectRib::AppendRibToSynchronize(VyrTopRib* rib) {
  if (rib) ribsToSynchronize_.Append(rib);
}

void VyrIntersectRib::GetIntersectionParams(VyrCrvParam& onCutting, VyrCrvParam& onTrack) const {
  onCutting = intersectionParams_[0];
  onTrack = intersectionParams_[1];
}

int VyrIntersectRib::restoreOriginalIntersection(VyrRawCollint& saved, int, int second, bool dropLast,
                                                 VyrListPtrVyrSupContact& contacts, VyrRawCollint& indices0,
                                                 VyrRawCollint& indices1) {
  // Positions count from 1, so Size() is the last pair. It has to be freed before its position is
  // removed, as the pointer is lost afterwards.
  if (dropLast && contacts.Size()) {
    delete[] contacts[contacts.Size()];
    contacts.RemovePosition(contacts.Size());
  }
  (second ? indices1 : indices0) = saved;
  return saved.Size();
}

// ---- Along a stretch

std::vector<VyrIntersectRib::Step> VyrIntersectRib::Walk(const Stretch& stretch) const {
  // Lists the nuplets from one end of the stretch to the other, both included, in walking order. A
  // missing rib gives an empty walk.
  if (VyrIsMissing({stretch.rib})) return {};
  const VyrTopRib& rib = *stretch.rib;
  const int direction = stretch.direction == -1 ? -1 : 1;
  // Going backward swaps the ends: start 2 and end 5 with direction -1 walk from 5 down to 2.
  // Direction 0 walks forward.
  const int first = direction == 1 ? stretch.start : stretch.end, last = direction == 1 ? stretch.end : stretch.start;
  // A closed rib turns back at its end and would never arrive.
  if (rib.IsClosed() == VyrTopRib::kClosed && rib.GetEndOfRib() < last && first != last) {
    throw QuillonInternalError(QuillonFault::BadNuplet);
  }
  std::vector<Step> steps;
  // Index 0 means there is no neighbour. The size bound ends the walk after one turn at most if
  // the last index is never met.
  for (int i = first; i && static_cast<int>(steps.size()) < rib.GetSize();
       i = rib.GetAdjacentNupletIndex(direction, i, true)) {
    steps.push_back({rib.GetNuplet(i), i});
    if (i == last) break;
  }
  return steps;
}

// Tells whether a nuplet can cut, and fills its track. Transitions, nuplets outside their support
// unless searchForOut_ is set, and tracks without a face or an edge are refused. The ends are in
// rib order, backward first, whatever the direction; on false the track may be partly filled.
bool VyrIntersectRib::ReadTrack(const Stretch& stretch, const Step& step, Track& track) const {
  const VyrTopRibSupport& support = *step.nuplet->GetSupp(stretch.support);
  if (step.nuplet->IsTransition() || (support.GetSolType() & VyrTopRibSupport::kOutside && !searchForOut_)) {
    return false;
  }
  track.face = VyrAs<VyrFace>(support.GetSuppCell());
  track.edge = VyrAs<VyrEdge>(step.nuplet->GetTrack(stretch.support, &track.orientation));
  if (!track.face || !track.edge) return false;
  track.ends[0] = step.nuplet->GetEndVertex(-1, stretch.support);
  track.ends[1] = step.nuplet->GetEndVertex(1, stretch.support);
  return true;
}

// ---- Runs

void VyrIntersectRib::Run(VyrListPtrVyrSupContact& contacts, VyrRawCollint& indices) {
  try {
    WithEdge(contacts, indices);
  } catch (...) {
    // Exit pairs are also held by the macro tool under the same address, so freeing them here
    // would leave it with dangling pointers.
    const auto isExit = [this](const VyrSupContact* pair) {
      for (int i = 1; macroTool_ && i <= macroTool_->GetNbExitContact(); ++i) {
        if (macroTool_->GetExitContact(i) == pair) return true;
      }
      return false;
    };
    // This covers the whole list, including pairs that were there before the call. Freed entries
    // become null but keep their place, so the list keeps its size.
    for (VyrSupContact*& pair : contacts) {
      if (isExit(pair)) continue;
      delete[] pair;
      pair = nullptr;
    }
    ribsToSynchronize_.RemoveAll();
    confusionEdges_.RemoveAll();
    throw;
  }
}

// What a walk along the cutting rib collects, with the index in either rib.
struct VyrIntersectRib::FoundContacts {
  VyrListPtrVyrSupContact& contacts;
  VyrRawCollint &cuttingIndices, &otherIndices;
  bool isCuttingSecond;

  // The next pair slides into the same position, so from doesn't move. The index lists may differ
  // in length from contacts at the front, so the index is found by its distance from the end: with
  // 5 pairs, 3 indices and from 4, it is 3 - (4 + 1 - 4) = 2. cuttingIndices needs no removal
  // because only Accept fills it.
  void Drop(int from, int count) {
    for (; count > 0; --count) {
      delete[] contacts[from];
      contacts.RemovePosition(from);
      otherIndices.RemovePosition(otherIndices.Size() - (contacts.Size() + 1 - from));
    }
  }
  // The last pairs belong to this nuplet of the cutting rib.
  void Accept(const Step& owner, int support, int count) {
    for (int k = contacts.Size() - count + 1; k <= contacts.Size(); ++k) {
      cuttingIndices.Append(owner.index);
      // The swap waits for acceptance, so pairs that are still waiting are compared in the order
      // in which they were found.
      if (isCuttingSecond) std::swap(contacts[k][0], contacts[k][1]);
    }
    for (const int side : {-1, 1}) owner.nuplet->SetContactType(side, VyrSupContact::kEmpty, support);
  }
};

VyrIntersectRib VyrIntersectRib::ForOneNuplet(const Stretch& cutting, const Step& step, const Stretch& other,
                                              bool isOneStretch) const {
  VyrIntersectRib sub(*this);
  sub.stretches_[0] = other;
  sub.stretches_[1] = cutting;
  // This has to follow the assignment of stretches_[1], since it replaces that stretch's direction
  // with the one along the edge.
  sub.SetVsEdgeOfNuplet(step.nuplet, cutting.support, cutting.direction);
  sub.cuttingIndex_ = step.index;
  sub.SetSameRib(isOneStretch);
  // The copy brought the edges found so far, and Run appends the copy's list to its own; without
  // clearing they would be appended again for each nuplet.
  sub.confusionEdges_.RemoveAll();
  return sub;
}

void VyrIntersectRib::Run(VyrListPtrVyrSupContact& contacts, VyrRawCollint& indices0, VyrRawCollint& indices1) {
  // The first stretch cuts unless it has no direction and the second has one. Directions 0 and -1
  // give i = 1 and j = 0; directions 1 and 1 give i = 0.
  const int i = !stretches_[0].direction && stretches_[1].direction ? 1 : 0, j = 1 - i;
  const Stretch &cutting = stretches_[i], &other = stretches_[j];
  if (VyrIsMissing({cutting.rib, other.rib})) return;
  const bool isOneStretch = cutting.rib == other.rib && cutting.start == other.start && cutting.end == other.end;
  const bool isForward = cutting.direction != -1;
  const bool endsWithFirst = cutting.direction != 0;
  FoundContacts found{contacts, i ? indices1 : indices0, i ? indices0 : indices1, i == 1};

  // Solutions at the end of a nuplet that look wrong wait for what the next one gives.
  struct {
    // This is a position in steps, counted from 0, not a nuplet index. A count of 0 means that
    // nothing waits.
    std::size_t position = 0;
    int count = 0;
  } waiting;
  // Once set it stays set for the rest of the walk, so a later solution also waits for its
  // successor when none is waiting yet.
  bool isWrong = false;
  const std::vector<Step> steps = Walk(cutting);
  for (std::size_t k = 0; k < steps.size(); ++k) {
    const Step& step = steps[k];
    Track track;
    if (!ReadTrack(cutting, step, track)) continue;
    Stretch rest = other;
    if (isOneStretch) {
      // A stretch crossed with itself is searched only from the current nuplet onward, so no
      // couple is tried in both orders. For 2 to 6 walked forward, nuplet 4 is run against 4 to 6,
      // and nuplet 6 is skipped; walked backward, 4 is run against 2 to 4.
      if (step.index == (isForward ? rest.end : rest.start)) continue;
      (isForward ? rest.start : rest.end) = step.index;
    }
    VyrIntersectRib sub = ForOneNuplet(cutting, step, rest, isOneStretch);
    const int before = contacts.Size();
    sub.Run(contacts, found.otherIndices);
    confusionEdges_.Append(sub.confusionEdges_);
    const int count = contacts.Size() - before;

    const auto isAtWaitingEnd = [&] {
      // Position before is the last waiting pair, so this may be called only while something
      // waits.
      const VyrVertex* const end1 = contacts[before][0].GetEndVertex();
      const VyrSupContact& newest = contacts[contacts.Size()][0];
      return end1 && (newest.GetEndVertex() == end1 || newest.GetLinkCell() == end1);
    };
    if (findTrueSolution_ && count && !isWrong && k + 1 < steps.size()) {
      isWrong = CheckIfWrongIntersection(contacts[contacts.Size()], steps[k + 1].nuplet, track, i, j, step.nuplet);
    }
    if (waiting.count) {
      const Step& owner = steps[waiting.position];
      // The count is cleared first, so the waiting pairs are settled in this step whichever branch
      // follows.
      const int waitingCount = std::exchange(waiting.count, 0);
      // The waiting pairs win when this nuplet gives nothing, when a nuplet between was skipped,
      // or when the new solution sits at the same vertex. Waiting at position 2 with 3 skipped
      // arrives here at k = 4, and 2 + 1 != 4 keeps them.
      if (!count || waiting.position + 1 != k || isAtWaitingEnd()) {
        found.Drop(before + 1, count);
        found.Accept(owner, cutting.support, waitingCount);
        if (endsWithFirst) return;
        continue;
      }
      // The waiting pairs lie just before the new ones: with before = 5 and two waiting, positions
      // 4 and 5 go.
      found.Drop(before - waitingCount + 1, waitingCount);
    } else if (count && isWrong) {
      waiting = {k, count};
      continue;
    }
    meetings_ = sub.meetings_;
    if (!count) continue;
    found.Accept(step, cutting.support, count);
    if (endsWithFirst) return;
  }
  // Pairs still waiting after the last step have no successor to replace them, so they count.
  if (waiting.count) found.Accept(steps[waiting.position], cutting.support, waiting.count);
}

// ---- Whether a solution belongs to the next nuplet

namespace {

VyrMathVector GetTangent(const VyrEdge& edge, const VyrCrvParam& at) {
  VyrMathVector tangent;
  edge.GetTangent(at, tangent);
  return tangent;
}

// Where the track's nuplet ends, along the nuplet.
VyrMathVector GetTangentAtEnd(const VyrEdge& track, int orientation, int side) {
  VyrCrvParam start, end;
  track.GetEndParams(start, end);
  // On a reversed edge the nuplet's forward end is the edge's start: side 1 with orientation -1
  // gives -1, so start is taken and its tangent is turned round.
  return GetTangent(track, side * orientation == 1 ? end : start) * orientation;
}

// The points of the nuplet's end vertices lie close together.
bool HasTightVertices(const VyrTopRibNuplet& nuplet, double tolerance) {
  for (int support = 1; support <= nuplet.GetDimension(); ++support) {
    for (const int side : {-1, 1}) {
      const VyrVertex* const vertex = nuplet.GetEndVertex(side, support);
      const VyrPoint* const point = vertex ? vertex->GetPoint() : nullptr;
      if (!point) return false;
      // The points are compared with the first one only, so a vertex with a single point passes. A
      // missing vertex or point fails the whole nuplet.
      for (int i = 2; i <= point->GetNbPoints(); ++i) {
        if (point->GetPoint(i)->GetMathPoint().DistanceTo(point->GetPoint(1)->GetMathPoint()) >= tolerance) {
          return false;
        }
      }
    }
  }
  return true;
}

}  // namespace

bool VyrIntersectRib::CheckIfWrongIntersection(const VyrSupContact* contacts, VyrTopRibNuplet* next,
                                               const Track& cutting, int i, int j,
                                               VyrTopRibNuplet* cuttingNuplet) const {
  // Whatever can't be judged counts as not wrong, so the solution is kept.
  if (!contacts || !next || next->IsTransition()) return false;
  int nextOrientation = 1;
  VyrEdge* const nextTrack = VyrAs<VyrEdge>(next->GetTrack(stretches_[i].support, &nextOrientation));
  VyrEdge *const first = VyrAs<VyrEdge>(contacts[0].GetTrackCell()), *const second =
                                                                         VyrAs<VyrEdge>(contacts[1].GetTrackCell());
  // The doubt arises only where the track changes edge and the first contact is linked to a
  // vertex.
  if (!nextTrack || nextTrack == cutting.edge || !first || !second || !VyrAs<VyrVertex>(contacts[0].GetLinkCell())) {
    return false;
  }
  const double resolution = GetBody()->GetFactory()->GetResolution();
  if (VyrIsAtLevel(GetConfiguration(), VyrKroVersionLevel_Fillet_Untwist_TrueIntersectRib_Cx2) &&
      !HasTightVertices(*cuttingNuplet, 100 * resolution)) {
    return false;
  }
  VyrCrvParam onFirst, onSecond;
  if (!GetParamOn(first, contacts[0].GetEndVertex(), onFirst) ||
      !GetParamOn(second, contacts[1].GetEndVertex(), onSecond)) {
    return false;
  }
  const VyrMathVector across = GetTangent(*first, onFirst) ^ GetTangent(*second, onSecond);
  const int way = stretches_[i].direction;
  const VyrMathVector ahead = GetTangentAtEnd(*nextTrack, nextOrientation, way);
  const VyrMathVector behind = GetTangentAtEnd(*cutting.edge, cutting.orientation, -way);
  // Both ends turn back against each other, while the tracks cross at a real angle.
  return way && stretches_[j].direction && ahead * behind < 0 && across.Norm() > resolution;
}

// ---- What the rib stands in

VyrTopologicalOperator& VyrIntersectRib::GetOperator() const {
  // This and the next two read the rib of stretch 0, which has to exist; in a copy made by
  // ForOneNuplet that is the crossed rib.
  return stretches_[0].rib->GetMacroTool()->GetTopologicalOperator();
}

VyrBody* VyrIntersectRib::GetBody() const {
  return stretches_[0].rib->GetCreationBody();
}

VyrSoftwareConfiguration* VyrIntersectRib::GetConfiguration() const {
  return stretches_[0].rib->GetSoftwareConfiguration();
}
