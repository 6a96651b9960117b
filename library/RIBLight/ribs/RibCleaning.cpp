/*
 * Shortens and clears ribs. Simplify merges a nuplet with its neighbour when their tracks coincide
 * or continue each other on every support, and it compares all tracks before it changes one. The
 * cleaning methods destroy track edges that nobody holds, replace degenerate edges by vertices,
 * and undo the cuts and support cells that tie a rib to its domains. The searches at the end share
 * one stepping loop, which returns 0 when no nuplet fits.
 */
#include <array>

#include "NupletContacts.h"
#include "NupletTracks.h"
#include "RibDebugDisplay.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroActivateDebug.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrTopRib.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibNupletConnexion.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"
#include "VyrWire.h"

// Tidying a rib: nuplets that could be one are merged, tracks without length become points, and what the rib left on
// its supports and in the model is taken back.

namespace {

// Two neighbours on one support.
struct TrackPair {
  VyrEdge *kept = nullptr, *merged = nullptr;
  int keptOrientation = 1, mergedOrientation = 1;
  // kSame is one and the same track cell, kOnOneCurve two edges on one curve with the same sense.
  // With kToSwitch the merged nuplet must first be moved to the kept one's geometry. kApart, the
  // default, prevents a merge.
  enum Relation { kSame, kOnOneCurve, kToSwitch, kApart } relation = kApart;
};

// The merged edge lies on the kept one's curve, though it has another one of its own.
bool IsOnCurveOf(const VyrEdge& kept, const VyrEdge& merged, double tolerance) {
  const VyrEdgeCurve *const curve = kept.GetCurve(), *const other = merged.GetCurve();
  if (!curve || !other || !curve->IsContaining(other->GetCurve(1))) return false;
  std::array<VyrCrvParam, 2> ends;
  merged.GetEndParams(ends[0], ends[1]);
  for (const VyrCrvParam& end : ends) {
    // The end is first expressed on the first curve beneath the merged edge's own curve, and from
    // there on the kept curve. An unset parameter means that it has no counterpart there.
    const VyrCrvParam param = curve->ConvertParam(other->ConvertParam(end, other->GetCurve(1)), curve);
    if (param.IsUnset() || !curve->GetLimits().IsContaining(param, tolerance)) return false;
  }
  return true;
}

TrackPair ComparePair(const VyrTopRibNuplet& kept, const VyrTopRibNuplet& merged, int support, double tolerance) {
  TrackPair pair;
  VyrCell* const keptTrack = kept.GetTrack(support, &pair.keptOrientation);
  VyrCell* const mergedTrack = merged.GetTrack(support, &pair.mergedOrientation);
  pair.kept = VyrAs<VyrEdge>(keptTrack);
  pair.merged = VyrAs<VyrEdge>(mergedTrack);
  // Also true for a common vertex or when both tracks are missing; pair.kept is then null, which
  // Simplify checks.
  if (keptTrack == mergedTrack) {
    pair.relation = TrackPair::kSame;
  } else if (pair.kept && pair.merged) {
    short keptSense = 1, mergedSense = 1;
    const VyrEdgeCurve* const curve = pair.kept->GetCurve(&keptSense);
    // On the same curve the edges must also run in the same sense, for Prolong derives the ends
    // from the orientations alone.
    if (curve && curve == pair.merged->GetCurve(&mergedSense) && keptSense == mergedSense) {
      pair.relation = TrackPair::kOnOneCurve;
    } else if (IsOnCurveOf(*pair.kept, *pair.merged, tolerance)) {
      pair.relation = TrackPair::kToSwitch;
    }
  }
  return pair;
}

// The kept edge reaches as far as the merged one.
void Prolong(const TrackPair& pair, int direction) {
  std::array<VyrVertex*, 2> vertices{};
  std::array<VyrPointOnEdgeCurve*, 2> points{};
  pair.merged->GetVertices(vertices[0], vertices[1]);
  pair.merged->GetEndPoints(points[0], points[1]);
  // Picks the vertex of the merged edge that lies away from the kept one: orientation 1 with
  // direction 1, or -1 with -1, gives the second vertex, otherwise it is the first.
  const int far = pair.mergedOrientation == direction ? 1 : 0;
  pair.kept->SetVertex(vertices[far], pair.keptOrientation == direction ? -1 : 1, points[far]);
}

void TakeEnd(VyrTopRibNuplet& nuplet, const VyrTopRibNuplet& from, int support, int direction) {
  unsigned char isBounding = false;
  VyrVertex* const end = from.GetEndVertex(direction, support, &isBounding);
  // A vertex that already bounds the track is not handed over as a separate end; null takes its
  // place.
  nuplet.SwapEndVertex(isBounding ? nullptr : end, support, direction);
}

template <class Test>
int FindNuplet(const VyrTopRib& rib, int step, int from, Test test) {
  // A step of 0 would test the same nuplet forever.
  if (!step) return VyrKronull(), 0;
  for (int i = from; i >= 1 && i <= rib.GetSize(); i += step) {
    if (test(*rib.GetNuplet(i))) return i;
  }
  return 0;
}

}  // namespace

// Merges the neighbour in the given direction into the nuplet at index and removes it from the
// list. Returns false when there is no other neighbour or when the tracks do not fit together.
bool VyrTopRib::Simplify(int index, int direction) {
  if (index < 1 || index >= GetSize()) return false;
  const int neighbour = GetAdjacentNupletIndex(direction == 1 ? 1 : -1, index, true);
  if (!neighbour || neighbour == index) return false;
  VyrTopRibNuplet* const kept = GetNuplet(index);
  VyrTopRibNuplet* const merged = GetNuplet(neighbour);
  // A nuplet with a single track has nothing to compare on further supports.
  const int count = kept->IsSingleTrack() ? 1 : kept->GetDimension();
  const double tolerance =
      GetFactory() ? GetFactory()->GetTolerance().GetLengthTolerance() : VyrGetDefaultTolerance().GetLengthTolerance();
  bool isToSwitch = false;
  for (int i = 1; i <= count; ++i) {
    const TrackPair pair = ComparePair(*kept, *merged, i, tolerance);
    // One support that does not fit rules out the merge. Nothing has been changed up to here.
    if (pair.relation == TrackPair::kApart) return false;
    isToSwitch |= pair.relation == TrackPair::kToSwitch;
  }
  if (isToSwitch) {
    std::array<VyrListPtrVyrGeometry, 6> lists;
    // The first pass only records what the switch affects, and the second carries it out with the
    // same lists.
    for (const bool recordOnly : {true, false}) {
      merged->SwitchToNewGeoNuplet(kept->GetGeoNuplet(), &lists[0], &lists[1], &lists[2], &lists[3], &lists[4],
                                   &lists[5], recordOnly);
    }
  }
  for (int i = 1; i <= count; ++i) {
    // The relations are worked out anew because the switch may have given the merged nuplet other
    // edges. Pairs that were to be switched should now lie on one curve; if not, the merge is
    // given up.
    const TrackPair pair = ComparePair(*kept, *merged, i, tolerance);
    // A common vertex, or no track at all, has no end to move.
    if (pair.relation == TrackPair::kSame && !pair.kept) continue;
    if (pair.relation != TrackPair::kSame && pair.relation != TrackPair::kOnOneCurve) return false;
    if (pair.relation == TrackPair::kOnOneCurve) Prolong(pair, direction);
    TakeEnd(*kept, *merged, i, direction);
    if (pair.relation == TrackPair::kOnOneCurve) UpdateTrack(nupletList_, neighbour, i, pair.kept, direction);
  }
  // The exported range must not refer to a nuplet that is about to leave the list.
  if (firstExportedNuplet_ == merged) firstExportedNuplet_ = kept;
  if (lastExportedNuplet_ == merged) lastExportedNuplet_ = kept;
  // The junction between the two goes, the one beyond stays.
  if (direction != 1) std::swap(connexionList_[neighbour], connexionList_[index]);
  RemoveNuplet(neighbour, false);
  if (VyrKroActivateDebug* const debug = GetTopRibDebug(1)) {
    kept->CleanDebug();
    kept->ShowTrack(GetFactory(), debug, nullptr, nullptr);
    debug->CheckPoint("After Nuplet Simplify");
  }
  if (GetCheckOption()) Check();
  return true;
}

void VyrTopRib::FixDegeneratedTracks(int from, int to, bool onlyFirst) {
  if (!GetSize()) return;
  // A bound outside the list is replaced by the end of the list on its side: with 5 nuplets, 0 and
  // 9 become 1 and 5.
  if (from < 1 || from > GetSize()) from = 1;
  if (to < 1 || to > GetSize()) to = GetSize();
  // The first nuplet stands for the whole rib here, which is why an empty list has to return
  // earlier.
  const int nbSupports = GetNuplet(1)->GetDimension();
  for (int i = from; i <= to; ++i) {
    for (int s = 1; s <= nbSupports; ++s) {
      if (GetNuplet(i)->DegenerateTrackEdgeMustBeFixed(s, onlyFirst)) ReplaceEdgeByVertex(1, i, s, onlyFirst);
    }
  }
}

// Destroys the track edges between the start and the end of the rib, together with their vertices.
// Tracks that are vertices are left alone.
void VyrTopRib::CleanEdgesFromTracks() {
  VyrTopData data(GetSoftwareConfiguration());
  VyrTopologicalOperator op(GetFactory(), &data, GetCreationBody());
  for (int i = startOfRib_; i <= endOfRib_ && GetSize(); ++i) {
    for (int s = 1; s <= macroTool_->GetNbSupports(); ++s) {
      VyrEdge* const edge = VyrAs<VyrEdge>(GetNuplet(i)->GetTrack(s));
      // An edge that was handed out keeps its vertices.
      if (!edge || edge->GetHolders().Size()) continue;
      std::array<VyrVertex*, 2> ends{};
      // The vertices are fetched while the edge still exists, as it is destroyed last.
      edge->GetVertices(ends[0], ends[1]);
      for (VyrVertex* const end : ends) op.DestroyVertex(end);
      op.DestroyEdge(edge, 1);
    }
  }
}

void VyrTopRib::CleanDebug(bool alsoNuplets) {
  ClearDebugGeometry(debugGeometry_);
  for (int i = 1; alsoNuplets && i <= GetSize(); ++i) GetNuplet(i)->CleanDebug();
}

void VyrTopRib::Isolate(bool wiresOnly) {
  if (VyrIsMissing({macroTool_})) return;
  const int nbSupports = macroTool_->GetNbSupports();
  // A domain of several supports is looked at once, with the last of them.
  VyrListPtrVyrDomain seen;
  VyrRawCollint toRecompute;
  for (int s = nbSupports; s >= 1; --s) {
    VyrDomain* const domain = macroTool_->GetSupportDomain(s);
    // With supports 1 and 2 on one domain and 3 on another, 3 and 2 are listed and 1 is not. A
    // domain is noted as seen even if it is then refused for not being a wire.
    if (seen.AppendIfAbsent(domain) && (!wiresOnly || VyrAs<VyrWire>(domain))) toRecompute.Append(s);
  }
  // Every support is uncut, but just the listed ones ask for a recomputation, so a shared domain
  // is not recomputed twice.
  for (int s = 1; s <= nbSupports; ++s) UnsetCutting(s, true, false, toRecompute.Locate(s) != 0, false, false);

  const int nbDomains = macroTool_->GetRegisters() ? macroTool_->GetNumberOfDomsToDelete() : 0;
  for (int i = startOfRib_; i <= endOfRib_ && GetSize(); ++i) {
    VyrTopRibNuplet* const nuplet = GetNuplet(i);
    nuplet->DeleteNupletCand(2);
    for (int d = 1; d <= nbDomains; ++d) {
      const VyrDomain* const domain = macroTool_->GetDomToDelete(d);
      if (!domain) continue;
      nuplet->SetIsolated();
      for (int s = 1; s <= nbSupports; ++s) {
        VyrTopRibSupport* const support = nuplet->GetSupp(s);
        // A support cell with a loop extension is dropped whichever domain is being deleted. Other
        // cells are forgotten only if they have no factory or belong to that domain; the rest keep
        // their link.
        if (support->HasLoopExtension()) {
          support->SetSuppCell(nullptr);
          support->SetLoopExtension(nullptr);
        } else if (support->HasSuppCell()) {
          const VyrCell* const cell = support->GetSuppCell();
          if (!cell->GetFactory() || domain->Owns(cell)) macroTool_->ForgetSupCell(support);
        }
      }
    }
  }
}

// Starts with the nuplet at from itself and searches the whole list, beyond the ends of the rib if
// need be.
int VyrTopRib::FindFirstNupletInOnSupport(int step, int from, int support) {
  return FindNuplet(*this, step, from,
                    [support](const VyrTopRibNuplet& nuplet) { return IsNupletIn(nuplet, support); });
}

int VyrTopRib::FindFirstNupletOutOnSupport(int step, int from, int support) {
  return FindNuplet(*this, step, from,
                    [support](const VyrTopRibNuplet& nuplet) { return !IsNupletIn(nuplet, support); });
}

int VyrTopRib::FindFirstNupletOutOnOneOtherRollingSupport(int step, int from, int support) {
  return FindNuplet(*this, step, from, [support](const VyrTopRibNuplet& nuplet) {
    // Fits as soon as the nuplet is not in on one of the other rolling supports; the given support
    // does not matter.
    return !nuplet.IsNupletInOnAllOtherRollingSupports(support);
  });
}
