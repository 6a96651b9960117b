/*
 * Works on the junctions kept in connexionList_, where entry i belongs to the place before nuplet
 * i. The ComputeDataForHermetisation methods go over neighbouring nuplets and try each support on
 * a common cell first, then across a link. For a run from first to last, ComputeHermetisation
 * copies out the end parameters stored in the junctions on both sides, and ComputeDeformation
 * bends the solution to the stored targets, lets the end vertices follow and then clears the used
 * targets. The start of a run is side -1 and its end is side 1.
 */
#include <memory>
#include <vector>

#include "EvalAndDebug.h"
#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrTopRib.h"
#include "VyrTopRibGeoNuplet.h"
#include "VyrTopRibHermetization.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibNupletConnexion.h"
#include "VyrVertex.h"

// Makes a rib watertight: finds where the tracks must end at each junction, and hands that to whoever builds a run of
// nuplets anew; pulls the ends of a run to targets that were recorded before.

namespace {

// Bits that can be combined; with both set, the link is tried where the common cell gave no
// result.
enum HermetisationMode { kOnCommonCell = 1, kAcrossLink = 2 };

// Where an end is pulled to, for each support; null where it is free.
struct Targets {
  explicit Targets(int count) : onTrack(count), onFace(count) {}
  void Set(int i, const VyrCrvParam& param, const VyrSurParam& target) {
    // Each pair has its own place on the heap, so the addresses handed out below stay valid when
    // the list grows.
    params.push_back(std::make_unique<std::pair<VyrCrvParam, VyrSurParam>>(param, target));
    onTrack[i] = &params.back()->first;
    onFace[i] = &params.back()->second;
  }

  std::vector<VyrCrvParam*> onTrack;
  std::vector<VyrSurParam*> onFace;
  // Owns what the two lists above point to, so those pointers must not be used after this object
  // is gone.
  std::vector<std::unique_ptr<std::pair<VyrCrvParam, VyrSurParam>>> params;
};

// What a junction says of the run on one side of it: the run after it (-1) or before it (1).
const VyrTopRibSuppConnexion::Deformation* GetDeformation(const VyrTopRibNupletConnexion* junction, int i, int side) {
  const VyrTopRibSuppConnexion* const onSupport =
      junction && junction->HasDeformationData() ? junction->GetSupp(i) : nullptr;
  if (!onSupport) return nullptr;
  // The sides swap roles here: the start of a run lies at the end of the junction before it, and
  // the end of a run at the start of the junction after it.
  return side == -1 ? onSupport->GetDataForDeformationEnd() : onSupport->GetDataForDeformationStart();
}

// Unlike GetDeformation it does not ask whether the junction has such data at all;
// ComputeHermetisation does that first.
const VyrCrvParam* GetHermetisation(const VyrTopRibNupletConnexion& junction, int i, int side) {
  const VyrTopRibSuppConnexion* const onSupport = junction.GetSupp(i);
  if (!onSupport) return nullptr;
  return side == -1 ? onSupport->GetDataForHermetisationEnd() : onSupport->GetDataForHermetisationStart();
}

void ReadTargets(const VyrTopRibNupletConnexion* junction, int side, Targets& targets) {
  // Supports count from 0 in junctions and targets, but from 1 in nuplets, hence the i + 1 in the
  // functions below.
  for (int i = 0; i < static_cast<int>(targets.onTrack.size()); ++i) {
    if (const auto* const data = GetDeformation(junction, i, side))
      targets.Set(i, data->paramOnTrack, data->targetParam);
  }
}

// An end without targets stays where it is, on the supports on which the other end moves.
void Hold(VyrTopRibNuplet& nuplet, int side, const Targets& moving, Targets& held) {
  VyrSoftwareConfiguration* const configuration = nuplet.GetSoftwareConfiguration();
  for (int i = 0; i < static_cast<int>(moving.onTrack.size()); ++i) {
    // Where the other end is free, this one may stay free too.
    if (!moving.onTrack[i]) continue;
    VyrSupContact contact;
    nuplet.GetSupContact(side, VyrTopRibPropagationNormal, i + 1, &contact);
    VyrEdge* const track = VyrAs<VyrEdge>(contact.GetTrackCell());
    VyrFace* const face = VyrAs<VyrFace>(contact.GetBaseCell());
    VyrCrvParam param;
    VyrPCurve* pcurve = nullptr;
    VyrSurParam place;
    // The place is taken from the present end vertex, both on the track and on the face. If one of
    // the two cannot be found, the support is left free at this end and the others are still held.
    if (!track || !face || !contact.GetEndVertex() ||
        !TopologicalBasic::GetGeometryOn(configuration, contact.GetEndVertex(), track, face, param, pcurve) ||
        !GetGeometryOn(configuration, face, track, contact.GetEndVertex(), place)) {
      continue;
    }
    held.Set(i, param, place);
  }
}

void PutVertex(VyrVertex* vertex, VyrCell* on, const VyrCrvParam& param) {
  VyrEdge* const edge = VyrAs<VyrEdge>(on);
  if (!vertex || !edge || !edge->GetCurve()) return;
  // The parameter may come from elsewhere and is first expressed on this very curve. If that gives
  // an unset value, the vertex stays where it was.
  VyrCrvParam at = edge->GetCurve()->ConvertParam(param, edge->GetCurve());
  VyrPointOnEdgeCurve* const point = vertex->GetPointOnEdge(edge);
  if (point && !at.IsUnset()) UpdatePoecWithParam(edge->GetCurve(), at, point, nullptr);
}

// The end vertices follow the solution, which was deformed.
void PutVertices(VyrTopRibNuplet& nuplet, int side, const VyrTopRibNupletConnexion* junction, const Targets& targets) {
  // Reads the junction once more, so it has to run before Clean takes the data away.
  for (int i = 0; i < static_cast<int>(targets.onTrack.size()); ++i) {
    const VyrTopRibSuppConnexion::Deformation* const data = GetDeformation(junction, i, side);
    if (!data) continue;
    VyrSupContact contact;
    nuplet.GetSupContact(side, VyrTopRibPropagationNormal, i + 1, &contact);
    // The parameter on the link is optional. PutVertex passes over a link that is not an edge.
    if (data->paramOnEC) PutVertex(contact.GetEndVertex(), contact.GetLinkCell(), *data->paramOnEC);
    // The target is set here, because ReadTargets filled it from the same entry of the same
    // junction.
    PutVertex(contact.GetEndVertex(), contact.GetTrackCell(), *targets.onTrack[i]);
  }
}

// Takes the used targets out of a junction. What serves another purpose stays.
void Clean(VyrTopRibNupletConnexion*& junction, int side) {
  if (!junction || !junction->HasDeformationData() || junction->HasHermetisationData()) return;
  std::vector<unsigned char> needsHealing(junction->GetNbSupports());
  // A junction that still has hermetisation data or needs healing is kept as a whole.
  if (junction->IsHealingNeeded(needsHealing.data())) return;
  bool isUsed = false;
  for (int i = 0; i < junction->GetNbSupports(); ++i) {
    VyrTopRibSuppConnexion* const onSupport = junction->GetSupp(i);
    if (!onSupport) continue;
    side == -1 ? onSupport->RemoveDataForDeformationEnd() : onSupport->RemoveDataForDeformationStart();
    // The run on the other side of the junction may still need its own targets. Only a support
    // with nothing left for either side is removed.
    if (onSupport->GetDataForDeformationStart() || onSupport->GetDataForDeformationEnd()) {
      isUsed = true;
    } else {
      junction->RemoveSupp(i);
    }
  }
  // The reference leads into connexionList_, so the entry becomes null together with the deletion.
  if (!isUsed) delete std::exchange(junction, nullptr);
}

// Older models close one gap inside a face, where the ribbon passes a link edge on another support.
int FindGapBesideLink(const VyrTopRib& rib, int index, int next, int count) {
  VyrTopRibNuplet &before = *rib.GetNuplet(index), &after = *rib.GetNuplet(next);
  VyrSoftwareConfiguration* const configuration = rib.GetSoftwareConfiguration();
  int gap = 0, link = 0;
  for (int s = 1; s <= count; ++s) {
    VyrSupContact end, start;
    before.GetSupContact(1, VyrTopRibPropagationNormal, s, &end);
    after.GetSupContact(-1, VyrTopRibPropagationNormal, s, &start);
    VyrFace* const face = VyrAs<VyrFace>(before.GetSupp(s)->GetSuppCell());
    VyrEdge *const track1 = VyrAs<VyrEdge>(end.GetTrackCell()), *const track2 = VyrAs<VyrEdge>(start.GetTrackCell());
    // A candidate for the gap: two different track edges on one face, with no link at either end.
    if (track1 && track2 && track1 != track2 && !end.GetLinkCell() && !start.GetLinkCell() && face &&
        face == after.GetSupp(s)->GetSuppCell()) {
      VyrMathPoint point1, point2;
      if (end.GetEndVertex() && start.GetEndVertex() &&
          EvalOnCell(configuration, end.GetEndVertex(), track1, face, kEvalPoint, &point1, nullptr, false) &&
          EvalOnCell(configuration, start.GetEndVertex(), track2, face, kEvalPoint, &point2, nullptr, false) &&
          point1.DistanceTo(point2) > 1.7 * rib.GetFactory()->GetResolution()) {
        gap = s;
      }
    } else if (end.GetContactType() & VyrSupContact::kOnLink && end.GetContactType() == start.GetContactType() &&
               VyrAs<VyrEdge>(end.GetLinkCell()) && end.GetLinkCell() == start.GetLinkCell()) {
      link = s;
    }
  }
  // The gap is answered only when another support passes a link edge at the same junction. Should
  // several supports have a gap, the last one wins.
  return link && link != gap ? gap : 0;
}

}  // namespace

void VyrTopRib::ComputeDataForHermetisation() {
  if (VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_BlendRibbon_Hermetisation_2)) {
    // The two -1 stand for the whole rib.
    return ComputeDataForHermetisationNew(kOnCommonCell | kAcrossLink, -1, -1);
  }
  ForEachJunction(-1, -1, [this](int index, int next, int nbSupports) {
    if (const int gap = FindGapBesideLink(*this, index, next, nbSupports)) {
      ComputeHermetizationOnCommonSupport(this, index, gap, 1, this, next, gap, -1, 1);
    }
  });
}

void VyrTopRib::ComputeDataForHermetisationNew(int mode, int first, int last) {
  ForEachJunction(first, last, [this, mode](int index, int next, int nbSupports) {
    for (int s = 1; s <= nbSupports; ++s) {
      // A support closed on a common cell is finished, and its link is not looked at.
      if (mode & kOnCommonCell && ComputeHermetizationOnCommonSupport(this, index, s, 1, this, next, s, -1, 1))
        continue;
      if (mode & kAcrossLink) ComputeHermetizationOnLink(this, index, s, 1, this, next, s, -1, 1);
    }
  });
}

// Visits pairs of neighbours, including the one that closes a closed rib. For nuplets 1 to 4 these
// are (1,2), (2,3), (3,4) and (4,1); an open rib stops after (3,4). A bound below 1 means the
// start or the end of the rib.
void VyrTopRib::ForEachJunction(int first, int last, const std::function<void(int, int, int)>& visit) {
  if (first < 1) first = startOfRib_;
  if (last < 1) last = endOfRib_;
  const int nbSupports = GetNuplet(first)->GetDimension();
  for (int i = first; i <= last; ++i) {
    if (i == endOfRib_ && ribType_ != kClosed) return;
    // The closing junction is kept at entry 1, which fits only a rib that starts there.
    if (i == endOfRib_ && startOfRib_ != 1) throw QuillonInternalError(QuillonFault::BadState);
    visit(i, i == endOfRib_ ? startOfRib_ : i + 1, nbSupports);
  }
}

// The junction after a nuplet is stored with the next one, and after the last one of a closed rib
// with the first. The end of an open rib has none.
VyrTopRibNupletConnexion** VyrTopRib::GetJunctionAfter(int index) {
  if (index < endOfRib_) return &connexionList_[index + 1];
  return ribType_ == kClosed ? &connexionList_[1] : nullptr;
}

// Both parameter arrays, and the parameters in them, are new copies that the caller has to delete.
// An array stays null where its junction holds no data, and single entries are null for supports
// without a parameter.
bool VyrTopRib::ComputeHermetisation(VyrTopRibGeoNuplet*, int first, int last, unsigned char* hasData,
                                     VyrCrvParam**& startParams, VyrCrvParam**& endParams, unsigned char* startHealing,
                                     unsigned char* endHealing) {
  startParams = endParams = nullptr;
  hasData[0] = hasData[1] = false;
  const int count = GetNuplet(first)->GetDimension();
  GetNuplet(last);
  VyrTopRibNupletConnexion** const after = GetJunctionAfter(last);
  const auto read = [count](const VyrTopRibNupletConnexion* junction, int side, unsigned char* healing,
                            VyrCrvParam**& params) {
    // The healing flags are cleared even when there is no junction, so the caller can read them in
    // each case.
    std::fill_n(healing, count, static_cast<unsigned char>(false));
    if (!junction) return false;
    // Asked before the check for data, because a junction may need healing without having
    // parameters.
    junction->IsHealingNeeded(healing);
    if (!junction->HasHermetisationData()) return false;
    params = new VyrCrvParam*[count]();
    for (int i = 0; i < count; ++i) {
      if (const VyrCrvParam* const param = GetHermetisation(*junction, i, side)) params[i] = new VyrCrvParam(*param);
    }
    return true;
  };
  hasData[0] = read(connexionList_[first], -1, startHealing, startParams);
  hasData[1] = read(after ? *after : nullptr, 1, endHealing, endParams);
  return hasData[0] || hasData[1];
}

int VyrTopRib::ComputeDeformation(VyrTopRibGeoNuplet* solution, int first, int last) {
  if (VyrIsMissing({solution})) return 0;
  VyrTopRibNuplet &firstNuplet = *GetNuplet(first), &lastNuplet = *GetNuplet(last);
  // A reference to the list entry, so that Clean can set it to null.
  VyrTopRibNupletConnexion*& before = connexionList_[first];
  VyrTopRibNupletConnexion** const after = GetJunctionAfter(last);
  const bool movesStart = before && before->HasDeformationData();
  const bool movesEnd = after && *after && (*after)->HasDeformationData();
  if (!movesStart && !movesEnd) return 0;

  // Without a known sense nothing is deformed, and the targets stay.
  const int orientation = solution->GetCommonTrackOrientation();
  if (orientation == 0) return 0;
  Targets start(firstNuplet.GetDimension()), end(firstNuplet.GetDimension());
  ReadTargets(before, -1, start);
  if (after) ReadTargets(*after, 1, end);
  // With targets at just one end, the other end is pinned where it is; otherwise the deformation
  // could move it as well.
  if (!movesStart) Hold(firstNuplet, -1, end, start);
  if (!movesEnd) Hold(lastNuplet, 1, start, end);
  // The solution has its own sense, which may run against the rib. With a negative orientation the
  // start of the run is its high end.
  Targets &low = orientation > 0 ? start : end, &high = orientation > 0 ? end : start;
  const int diagnosis = solution->Deform(low.onTrack.data(), low.onFace.data(), high.onTrack.data(), high.onFace.data(),
                                         nullptr, nullptr, nullptr, nullptr);
  // Any answer but 1 is a failure. The vertices and the stored targets are then left untouched.
  if (diagnosis != 1) {
    VyrKroOutput::GetOut() << "Deformation non realisee avec diagnostique = " << diagnosis << "\n";
    return 0;
  }
  // The vertices move first and the targets go last, since PutVertices still needs them.
  PutVertices(firstNuplet, -1, before, start);
  if (after) PutVertices(lastNuplet, 1, *after, end);
  Clean(before, -1);
  if (after) Clean(*after, 1);
  return 1;
}
