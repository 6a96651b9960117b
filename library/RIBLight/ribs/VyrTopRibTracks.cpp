/*
 * Works on the tracks of a rib, a list of nuplets counted from 1 where startOfRib_ and endOfRib_
 * bound the part in use. Splitting a nuplet at a parameter inserts a second one and can then cut
 * the shared tracks, handing each outer part to the neighbour or destroying it. Other methods
 * unset or report the cuttings that the tracks make in a support's wire or shell, and translate
 * between nuplet indexes, curve parameters and wire edges. In directions, -1 means the start of a
 * nuplet and 1 its end.
 */
#include <array>
#include <memory>

#include "NupletTracks.h"
#include "RibCodes.h"
#include "RibWireUtilities.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrReverseTopology.h"
#include "VyrRibRegisters.h"
#include "VyrShell.h"
#include "VyrTopCutting.h"
#include "VyrTopData.h"
#include "VyrTopRib.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

// Start value of the two sides that a split reports. UpdateTypeAfterSplit reacts to -1 and 0 only,
// so a side that was not filled in leaves the solution type alone.
constexpr short kNotSided = 10;

// The wire that a split works with; it leaves the body at the end.
class SplitWire {
public:
  explicit SplitWire(VyrBody* body) : body_(body) {}
  ~SplitWire() {
    if (!wire) return;
    try {
      // The record is created before the domain goes and run after it, so that it spans the
      // removal.
      const std::unique_ptr<VyrReverseTopology> record(VyrReverseTopology::Create(body_));
      body_->RemoveDomain(wire, 1);
      record->Run();
    } catch (const VyrError&) {
    }
  }
  // A copy would remove the same wire from the body a second time.
  SplitWire(const SplitWire&) = delete;
  SplitWire& operator=(const SplitWire&) = delete;

  // Public because SplitTrackOnSupport receives it by reference; while it stays null the
  // destructor does nothing.
  VyrWire* wire = nullptr;

private:
  VyrBody* body_;
};

std::array<VyrVertex*, 2> GetEndsOfTrack(const VyrCell* edge) {
  std::array<VyrVertex*, 2> ends{};
  // The cast is unchecked, so callers must pass a cell of dimension 1. An end may come back null,
  // which callers test before they use it.
  static_cast<const VyrEdge*>(edge)->GetVertices(ends[0], ends[1]);
  return ends;
}

// Solution type of the part that stays inside: of one on the cutting edge, or beside it.
void UpdateTypeAfterSplit(VyrTopRibNuplet& nuplet, int support, short side) {
  if (!(nuplet.GetSolTypeOnSupport(support) & VyrTopRibSupport::kOutside)) return;
  if (side == -1) nuplet.SetSolType(VyrTopRibSupport::kInside, support);
  if (side == 0) nuplet.SetSolType(VyrTopRibSupport::kInside | VyrTopRibSupport::kConfused, support);
}

// Cells whose cutting the ribbon operator looks after.
VyrListPtrVyrCell GetProtectedCells(const VyrTopRibMacroTool& macroTool, int support) {
  VyrListPtrVyrCell cells;
  VyrRawCollint values;
  if (VyrRibRegisters* const op = macroTool.GetRegisters()) op->GetCuttingInfosOnSupport(support, cells, values);
  // Runs downwards from the size at the start, because the end vertices are appended to the same
  // list and must not be visited themselves.
  for (int i = cells.Size(); i > 0; --i) {
    if (!cells[i] || cells[i]->GetDimension() != 1) continue;
    for (VyrVertex* const end : GetEndsOfTrack(cells[i])) cells.Append(end);
  }
  return cells;
}

// What the track cuts of a wire: its edges, and the faces beside it.
void UnsetCuttingOnWire(VyrTopologicalOperator& op, VyrDomain* wire, const VyrTopRibSupport& support, VyrEdge* track) {
  VyrListPtrVyrCell carriers;
  VyrTopologicalOperator::GetAllCellSupports(track, carriers);
  for (VyrCell* const carrier : carriers) {
    // The track may also lie on cells that have nothing to do with this wire.
    if (!wire->GetPosition(carrier)) continue;
    if (auto* const edge = VyrAs<VyrEdge>(carrier)) {
      op.UnsetCutting(edge, track, nullptr);
    } else if (auto* const face = VyrAs<VyrFace>(carrier)) {
      op.UnsetCutting(face, track);
    } else {
      throw QuillonInternalError(QuillonFault::WrongKind);
    }
  }
  // The track's ends are unset on the wire as well, but only where the support cell is an edge
  // with bumpers.
  if (support.GetSuppCell()->GetDimension() != 1 || !support.GetNumberOfBumpers()) return;
  for (VyrVertex* const end : GetEndsOfTrack(track)) {
    if (end) op.UnsetCutting(wire, end);
  }
}

}  // namespace

// ---- Dividing

bool VyrTopRib::Split(int index, VyrCrvParam& param, int support, int& before, int& after, bool splitTracks,
                      VyrKroJournalList*, bool) {
  before = after = index;
  VyrTopRibNuplet* second = nullptr;
  int position = 0;
  GetNuplet(index)->SplitAtParam(param, support, second, &position);
  if (!second) {
    // Without a second nuplet the parameter did not divide this one, and the position tells which
    // side is empty. For index 3, position -1 gives before 0 and after 3, position 1 gives before
    // 3 and after 0, and position 0 gives 0 for both.
    if (position == 0 || position == -1) before = 0;
    if (position == 0 || position == 1) after = 0;
    return false;
  }
  VyrListPtrVyrTopRibNuplet inserted{second};
  VyrTopRibNupletConnexion* connexion = nullptr;
  int place = index, first = 1, last = 1;
  const int oldEnd = endOfRib_;
  InsertAt(place, kInsideRib, connexion, inserted, first, last, false, nullptr);
  // Moves the end on only if the divided nuplet was the last and InsertAt left the end where it
  // was; otherwise the new nuplet would fall outside the rib or the end would move twice.
  if (index == oldEnd && endOfRib_ == oldEnd) ++endOfRib_;
  after = index + 1;
  if (!splitTracks) return true;
  VyrSoftwareConfiguration* const configuration = GetSoftwareConfiguration();
  const bool force = VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_R17SP2);
  // Both calls keep the other part, since each half needs its own piece of the track.
  SplitTrackOnNuplet(1, before, true, force, nullptr);
  if (VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_R20SP6))
    SplitTrackOnNuplet(-1, after, true, false, nullptr);
  return true;
}

// Cuts the tracks of one nuplet at its end in the given direction. Without force it refuses a
// nuplet within the exported range. True means that the supports were gone through, not that a
// track was really cut.
bool VyrTopRib::SplitTrackOnNuplet(int direction, int index, bool keepOtherPart, bool force,
                                   VyrRawCollint* excludedSupports) {
  VyrTopRibNuplet* const nuplet = GetNuplet(index);
  if (!force && index >= LastExported(-1) && index <= LastExported(1)) return false;
  VyrBody* const body = GetCreationBody();
  if (VyrIsMissing({body})) return false;
  // With direction -1 and index 4, next is 3 and afterNext is 2.
  const int next = index + direction, afterNext = next + direction;
  for (int i = 1; i <= nuplet->GetDimension(); ++i) {
    if (excludedSupports && excludedSupports->Locate(i)) continue;
    const bool hasNext = next >= 1 && next <= GetSize();
    // Where the supports change one after the other, a point stands between both parts of the track.
    const auto isTwist = [&] {
      // The neighbour has a point on support i while the nuplet beyond has the same edge there
      // again, and the opposite track runs on from this nuplet to the neighbour. The rest of the
      // edge then belongs to the nuplet beyond.
      const VyrTopRibNuplet *const between = nupletList_[next], *const beyond = nupletList_[afterNext];
      return between && beyond && nuplet->GetDimension() == 2 && between->IsVertexTrack(i) &&
             beyond->GetTrack(i) == nuplet->GetTrack(i) && nuplet->GetTrack(3 - i) &&
             between->GetTrack(3 - i) == nuplet->GetTrack(3 - i) &&
             VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Fillet_SplitTwist);
    };
    const int other = hasNext && isTwist() ? afterNext : next;
    // One that goes on along the same edge needs the other part in any case.
    const bool isShared = hasNext && nupletList_[other] && nupletList_[other]->GetTrack(i) == nuplet->GetTrack(i);
    // Declared inside the loop so that the wire leaves the body after each support, also when the
    // loop continues early.
    SplitWire working(body);
    VyrCell *inner = nullptr, *outer = nullptr;
    short innerSide = kNotSided, outerSide = kNotSided;
    VyrVertex* const vertex =
        nuplet->SplitTrackOnSupport(direction, i, inner, outer, working.wire, nullptr, &innerSide, &outerSide);
    if (!vertex) continue;
    UpdateTrack(nupletList_, index, i, inner, -direction);
    UpdateTypeAfterSplit(*nuplet, i, innerSide);
    // An outer part that no neighbour uses is destroyed. A shared one must stay, or the neighbour
    // would still hold the old edge as its track.
    if (!keepOtherPart && !isShared) {
      if (VyrEdge* const rest = VyrAs<VyrEdge>(outer)) {
        VyrTopData data(GetSoftwareConfiguration());
        VyrTopologicalOperator(GetFactory(), &data, body).DestroyEdge(rest, 0, nullptr, false, true);
      }
    } else if (hasNext) {
      // If nothing is left outside, the splitting vertex becomes the neighbour's track. In the
      // twist case the track goes to the nuplet beyond, while the end vertex is swapped on the
      // adjacent one.
      UpdateTrack(nupletList_, other, i, outer ? outer : vertex, direction);
      if (nupletList_[next]) nupletList_[next]->SwapEndVertex(nullptr, i, -direction);
    }
    nuplet->SwapEndVertex(nullptr, i, direction);
  }
  return true;
}

// Goes upwards because the rest of a shared track passes to the next nuplet, which is then cut at
// its own end. The start of the rib comes last, and the first refusal stops everything.
bool VyrTopRib::SplitTracksForExport(VyrRawCollint* excludedSupports) {
  for (int i = startOfRib_; i <= endOfRib_; ++i) {
    if (!SplitTrackOnNuplet(1, i, false, false, excludedSupports)) return false;
  }
  return SplitTrackOnNuplet(-1, startOfRib_, false, false, excludedSupports);
}

// ---- Cuttings

void VyrTopRib::UnsetCutting(int support, bool handleVertices, bool cleanDisconnect, bool recalcTouched,
                             bool deactivateOnly, bool ignoreOperatorCuttings) {
  if (VyrIsMissing({macroTool_})) return;
  VyrTopData data(GetSoftwareConfiguration());
  VyrTopologicalOperator op(GetFactory(), &data, GetCreationBody());
  // Merely deactivating needs no domain, unless the touched cells are to be recalculated.
  VyrDomain* const domain = recalcTouched || !deactivateOnly ? macroTool_->GetSupportDomain(support) : nullptr;
  const int dimension = domain ? domain->GetDimension() : 0;
  VyrListPtrVyrCell kept;
  if (!ignoreOperatorCuttings) kept = GetProtectedCells(*macroTool_, support);

  for (int i = startOfRib_; i <= endOfRib_ && GetSize(); ++i) {
    VyrTopRibNuplet* const nuplet = GetNuplet(i);
    VyrEdge* const track = VyrAs<VyrEdge>(nuplet->GetTrack(support));
    // Points, empty tracks and protected edges are passed over entirely, including the disconnect
    // clean-up below.
    if (!track || kept.Locate(track)) continue;
    const std::array<VyrVertex*, 2> ends = GetEndsOfTrack(track);
    if (deactivateOnly) {
      VyrTopCutting::DesactivateCutting(track);
      for (VyrVertex* const end : ends) {
        if (end) VyrTopCutting::DesactivateCutting(end);
      }
    } else if (domain) {
      if (dimension == 1) {
        UnsetCuttingOnWire(op, domain, *nuplet->GetSupp(support), track);
      } else if (dimension == 2) {
        try {
          op.UnsetCutting(domain, track);
        } catch (const VyrError& error) {
          // Errors that the filter accepts are dropped so that the remaining tracks are still
          // handled; others go on to the caller.
          if (!FilteredFlush(error)) throw;  // it did not cut the shell
        }
      } else {
        throw QuillonInternalError(QuillonFault::WrongKind);
      }
      for (VyrVertex* const end : ends) {
        if (!handleVertices || !end || kept.Locate(end)) continue;
        // On a shell at this level the vertex only stops cutting; on a wire, or below the level,
        // it goes through DestroyVertex.
        if (dimension == 2 && VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Fillet_R17SP3)) {
          op.UnsetCutting(domain, end);
        } else {
          op.DestroyVertex(end);
        }
      }
    }
    if (cleanDisconnect) op.CleanDisconnectInfo(track, handleVertices ? 1 : 0, 1);
  }
  // Done once after the loop, when all tracks have been dealt with.
  if (recalcTouched && !VyrIsMissing({domain})) op.RecalculateTouched(domain);
}

// Takes -1 for the start, 1 for the end and 2 for both; other values do nothing. There is no
// neighbour at an end, hence the null.
void VyrTopRib::UpdateEndCutting(int which) {
  if (which == -1 || which == 2) UpdateCutting(GetNuplet(startOfRib_), -1, nullptr, 0, 0);
  if (which == 1 || which == 2) UpdateCutting(GetNuplet(endOfRib_), 1, nullptr, 0, 0);
}

void VyrTopRib::UpdateInternalCutting(int from, int to, int mode) {
  if (!from) from = startOfRib_;
  if (!to) to = endOfRib_;
  // Every nuplet reports before any pair is joined. From 2 to 4 this reports 2, 3 and 4, then
  // joins 2 with 3 and 3 with 4.
  for (int i = from; i <= to; ++i) GetNuplet(i)->ReportCutting(mode);
  for (int i = from; i < to; ++i) UpdateCutting(GetNuplet(i), 1, GetNuplet(i + 1), -1, 0);
}

// ---- Parameters and places

void VyrTopRib::GetParameters(int from, int to, VyrCrvParam& start, VyrCrvParam& end, int& orientation,
                              VyrListPtrVyrCrvParam* intermediate) {
  VyrTopRibNuplet* const first = GetNuplet(from);
  const VyrTopRibGeoNuplet* const solution = first->GetGeoNuplet();
  first->GetEndParam(-1, start, nullptr);
  for (int i = from; i <= to; ++i) {
    // Without an intermediate list only the two outer nuplets are read, so only these are checked
    // for a common solution.
    if (!intermediate && i != from && i != to) continue;
    VyrTopRibNuplet* const nuplet = GetNuplet(i);
    if (nuplet->ReadGeoNuplet() != solution) throw QuillonInternalError(QuillonFault::BadNuplet);
    VyrCrvParam param;
    nuplet->GetEndParam(1, param, nullptr);
    if (i == to) {
      end = param;
    } else if (intermediate) {
      // One parameter for each inner boundary: from 2 to 5 yields the ends of 2, 3 and 4.
      intermediate->Append(new VyrCrvParam(param));
    }
  }
  orientation = first->GetCommonTrackOrientation();
  if (orientation != 1 && orientation != -1) throw QuillonInternalError(QuillonFault::BadOrientation);
  if (orientation == 1) return;
  // Tracks against the curve give their values backwards, so the ends change places and the list
  // is reversed to stay in line with them.
  std::swap(start, end);
  if (intermediate) intermediate->Reverse();
}

void VyrTopRib::GetEndParam(int direction, int index, VyrCrvParam& param, int* support) {
  VyrTopRibNuplet* const nuplet = GetNuplet(index);
  int reference = 0;
  nuplet->GetEndParam(direction, param, &reference);
  if (support) *support = reference;
  const int next = GetAdjacentNupletIndex(direction, index, true);
  if (!next || !GetNuplet(next)->IsVertexTrack(reference)) return;
  // The neighbour is a point there, so that the other tracks tell the place better.
  VyrTopRibGeoNuplet* const solution = nuplet->GetGeoNuplet();
  for (int i = 1; i <= nuplet->GetDimension(); ++i) {
    VyrCrvParam other;
    if (i == reference || !VyrAs<VyrEdge>(nuplet->GetTrack(i)) || !nuplet->GetEndParam(direction, i, other)) continue;
    // The nuplet counts its supports from 1, the solution from 0.
    solution->GetPointOnTrack(i - 1, other, reference - 1, param);
  }
}

VyrVertex* VyrTopRib::GetEndVertex(int direction, int support) {
  return GetEndNuplet(direction)->GetEndVertex(direction, support);
}

int VyrTopRib::FindNupletFromParam(int from, int to, int support, VyrEdge* edge, VyrCrvParam& param) {
  short edgeSense = 1;
  if (!VyrIsMissing({edge})) edge->GetCurve(&edgeSense);
  for (int i = from; i <= to && edge; ++i) {
    VyrTopRibNuplet* const nuplet = GetNuplet(i);
    int trackSense = 1;
    VyrCrvParam start, end;
    if (nuplet->GetTrack(support, &trackSense) != edge || !nuplet->GetEndParam(-1, support, start) ||
        !nuplet->GetEndParam(1, support, end)) {
      continue;
    }
    // If the track runs against the curve its ends come in falling order: 8 and 3 become 3 and 8
    // before the comparison. Both bounds count as inside, so a parameter on a common boundary goes
    // to the lower index.
    if (edgeSense * trackSense < 0) std::swap(start, end);
    if (start <= param && param <= end) return i;
  }
  return 0;
}

void VyrTopRib::FindNupletsFromTrack(VyrCell* track, int support, VyrRawCollint& indexes) {
  // Goes through the whole list, not just from startOfRib_ to endOfRib_, and appends to whatever
  // the caller's list already holds.
  for (int i = 1; i <= GetSize(); ++i) {
    if (GetNuplet(i)->GetTrack(support) == track) indexes.Append(i);
  }
}

bool VyrTopRib::MoveAlongWire(int position, VyrCrvParam& param, double length, int& sense, int& position2,
                              VyrCrvParam& param2) {
  const int offset = startOfRib_ - 1;  // the wire counts its edges from there
  int edge = 0;
  if (VyrIsMissing({wireUtilities_.get()}) ||
      !wireUtilities_->CalcPosition(nupletWireEdge_[position] + offset, param, length, sense, edge, param2)) {
    return false;
  }
  // With startOfRib_ 3 the offset is 2, so wire edge 5 is looked up as 3. The result is the first
  // nuplet on that edge, not necessarily the one that holds param2.
  position2 = wireEdgeFirstNuplet_[edge - offset];
  return true;
}
