/*
 * Controls how a chain of nuplets grows into a parallel and when that growth stops. Candidates are
 * compared with the nuplets already present, then attached at an end, bridged over a face or
 * folded back onto the start. Nuplet positions count from 1, and the start and end of the rib mark
 * a range within the list, so nuplets may exist beyond it and be taken in later. Closure is judged
 * on the end vertices of that range, with separate handling for a guide edge and for a guide
 * vertex that the parallel circles. Distances are compared with the factory's resolution.
 */
#include "VyrParallelRib.h"

#include <algorithm>
#include <cstdlib>
#include <numbers>
#include <utility>

#include "NupletComparisons.h"
#include "NupletContinuity.h"
#include "ParallelNuplets.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCleanUp.h"
#include "VyrDistanceMinPtCrv.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrParallelMacroTool.h"
#include "VyrShellGaps.h"
#include "VyrSurface.h"
#include "VyrTopCutting.h"
#include "VyrTopData.h"
#include "VyrTopDistanceTool.h"
#include "VyrTopRibNupletConnexion.h"
#include "VyrTopRibTool.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"
#include "VyrWire.h"

// How new nuplets come into the rib, and where it ends.

namespace {

// Where a nuplet's parallel begins (-1) or ends.
VyrVertex* GetTrackEnd(const VyrTopRibNuplet& nuplet, int side) {
  const auto* const edge = VyrAs<VyrEdge>(nuplet.GetTrack(kRolling));
  if (!edge) return nullptr;
  // A reversed nuplet runs against its edge: side -1 with orientation -1 gives 1, so the parallel
  // begins at the edge's end vertex.
  return side * nuplet.GetOrientation() == 1 ? edge->GetEndVertex() : edge->GetStartVertex();
}

VyrMathVector GetTrackTangent(const VyrTopRibNuplet& nuplet, const VyrVertex* end) {
  const auto* const edge = VyrAs<VyrEdge>(nuplet.GetTrack(kRolling));
  VyrCrvParam at;
  VyrMathVector tangent;
  if (end && end->GetParamOnEdge(edge, at)) edge->GetTangent(at, tangent);
  return tangent;
}

bool AreOpposed(const VyrMathVector& a, const VyrMathVector& b, double angle) {
  const double product = a.Norm() * b.Norm();
  // The product test keeps zero-length vectors out of the division, and the clamp keeps rounding
  // from pushing the cosine outside the domain of acos. Exactly opposite vectors give a cosine of
  // -1, an angle of pi and a difference of 0, which passes.
  return product > 0 && std::numbers::pi - std::acos(std::clamp(a * b / product, -1.0, 1.0)) <= angle;
}

// Range of the guide that belongs to a nuplet's parallel.
struct GuideRange {
  explicit GuideRange(VyrTopRibNuplet& nuplet) {
    VyrParallelGeoNuplet& solution = GetSolution(nuplet);
    // Each end of the parallel is carried over to the guide through the solution. Taking minimum
    // and maximum makes the order irrelevant: ends at 8 and 3 give low 3 and high 8. If neither
    // end has a parameter, low stays above high and the range counts as empty.
    for (const int side : {-1, 1}) {
      VyrCrvParam onParallel, onGuide;
      VyrCurve* curve = nullptr;
      if (!nuplet.GetEndParam(side, kRolling, onParallel, &curve)) continue;
      solution.GetPointOnTrack(kParallelTrack, onParallel, kGuideTrack, onGuide);
      low = std::min(low, onGuide.GetParam()), high = std::max(high, onGuide.GetParam());
    }
  }
  bool IsEmpty() const { return low > high; }
  // Equal bounds count as contained. An empty range would pass as contained in any other, so
  // IsEmpty has to be asked first.
  bool Contains(const GuideRange& other) const { return low <= other.low && high >= other.high; }

  double low = VyrMathInfinite, high = -VyrMathInfinite;
};

bool LooksForCoveredGuide(const VyrSoftwareConfiguration* configuration) {
  // The environment is read once, on the first call; later changes to the variable have no effect.
  // A nonzero number switches the check on whatever the configuration's level.
  static const bool isForced = [] {
    const char* const value = VyrGetEnv("Fix_IR_835164");
    return value && std::atoi(value) != 0;
  }();
  return isForced || VyrIsAtLevel(configuration, VyrKroVersionLevel_GeoParCheckNupWireTrackIfAlreadyUsed);
}

// A parallel that is compared: not a point, and not around a point along an edge.
bool IsComparable(const VyrTopRibNuplet& nuplet) {
  const VyrCell *const guide = GetSupportCell(nuplet, kGuide), *const cell = GetSupportCell(nuplet, kRolling);
  return guide && cell && (cell->GetDimension() == 2 || guide->GetDimension() == 1) && !nuplet.IsVertexTrack(kRolling);
}

// The nuplet ends at the point given for a corner on that face.
bool EndsAt(VyrTopRibNuplet& nuplet, int direction, VyrFace* face, const double (&uv)[2], double resolution) {
  const VyrSurface* const surface = face->GetSurface();
  const VyrVertex* const end = nuplet.GetEndVertex(direction, kRolling);
  // The surface parameters are evaluated to a point in space, so the comparison uses a real length
  // and not a difference in uv. A nuplet without an end vertex there does not match.
  return end && surface->EvalPoint(VyrSurParam(uv[0], uv[1], surface)).DistanceTo(end->GetMathPoint()) < resolution;
}

// Both lie on the same cells, and the middle of the one parallel on the other one. That may have shrunk to a point.
bool RunsOver(const VyrTopRibNuplet& nuplet, const VyrTopRibNuplet& other, double resolution) {
  const bool isPoint = other.IsVertexTrack(kRolling);
  const auto* const track = VyrAs<VyrEdge>(nuplet.GetTrack(kRolling));
  // If the other parallel is a point, the roles swap: its end vertex is measured against this
  // nuplet's own track. Otherwise the middle of this track is measured against the other track.
  const auto* const below = isPoint ? track : VyrAs<VyrEdge>(other.GetTrack(kRolling));
  const VyrVertex* const end = other.GetEndVertex(1, kRolling);
  if (!track || !below || !end || GetSupportCell(nuplet, kGuide) != GetSupportCell(other, kGuide) ||
      GetSupportCell(nuplet, kRolling) != GetSupportCell(other, kRolling)) {
    return false;
  }
  VyrCrvParam middle;
  middle.SetParam(0.5, track->GetLimits());
  const VyrMathPoint place = isPoint ? end->GetMathPoint() : track->GetCurve()->EvalPoint(middle);
  const std::unique_ptr<VyrDistanceMinPtCrv> measure(VyrCreateDistanceMinLim(
      track->GetFactory(), nullptr, place, below->GetCurve(), below->GetLimits(), VyrSkillBasic));
  // A negative distance is rejected. With a resolution of 0 nothing can pass, so a rib without a
  // factory never reports an overlap.
  return measure && measure->GetDistance() >= 0 && measure->GetDistance() < resolution;
}

// Over a gap a full circle comes back beside its start, or farther along the edge: what is left lies in the gap.
bool HasComeRoundOverGap(const VyrTopRibNuplet& first, const VyrTopRibNuplet& last, const VyrMathPoint& centre,
                         VyrBody* support) {
  VyrVertex *const start = first.GetEndVertex(-1, kRolling), *const end = last.GetEndVertex(1, kRolling);
  // A single nuplet is excluded, since its two ends belong to the same stretch.
  if (&first == &last || !start || !end) return false;
  const VyrMathPoint from = end->GetMathPoint(), to = start->GetMathPoint();
  // Only gaps found under both vertices count, because the missing arc has to lie between them.
  const VyrListPtrVyrEdge others = VyrFindGapsUnder(end, support);
  VyrListPtrVyrEdge gaps;
  for (VyrEdge* const edge : VyrFindGapsUnder(start, support)) {
    if (others.Locate(edge)) gaps.Append(edge);
  }
  // The tangent follows the edge; multiplying by the orientation turns it into the direction in
  // which the rib advances.
  const VyrMathVector onwards = GetTrackTangent(last, GetTrackEnd(last, 1)) * last.GetOrientation();
  // The arc from the last end to the first start must lie in the shared gaps. In addition, the
  // start must lie ahead, shown by a positive scalar product, or on the far side of the gaps.
  return VyrIsArcInGaps(gaps, centre, from, to) && (onwards * (to - from) > 0 || VyrIsAcrossGaps(gaps, from, to));
}

}  // namespace

VyrParallelRib::VyrParallelRib(VyrTopRibMacroTool* macroTool) {
  if (macroTool) SetMacroTool(macroTool);
  SetMultiSolutionSelection(false);
}

VyrParallelRib::~VyrParallelRib() {
  VyrCleanUp([this] {
    for (const VyrRef<VyrEdge>& edge : exportedEdges_) {
      // An edge may have been deleted since it was exported, so its state is asked before the
      // cutting is undone.
      if (!edge->IsDeleted()) VyrTopCutting::DesactivateCutting(edge.get());
    }
  });
}

bool VyrParallelRib::GetCandid(VyrTopRibNuplet* nuplet) {
  return nuplet && VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Parallel_MissingSolTask) &&
         VyrAs<VyrEdge>(GetSupportCell(*nuplet, kRolling)) && GetSolution(*nuplet).IsCoupled();
}

int VyrParallelRib::InsertAt(int& position, int direction, VyrTopRibNupletConnexion*& connexion,
                             VyrListPtrVyrTopRibNuplet& list, int& first, int& last, bool flag,
                             VyrTopRibNupletConnexion* second) {
  // Folding is considered only while the list holds two nuplets but the rib's range covers just
  // the first, and a single candidate arrives at the forward end. The size test also guarantees
  // that TurnsBackOnStart can read nuplets 1 and 2.
  const bool mayFold =
      direction == 1 && GetStartOfRib() == 1 && GetEndOfRib() == 1 && GetSize() == 2 && list.Size() == 1 &&
      first == 1 && last == 1 && (!connexion || !connexion->HasDefGeo()) &&
      VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Parallel_ConfusedSolutionPropagation);
  if (!mayFold || !list[1] || !TurnsBackOnStart(*list[1])) {
    VyrTopRibNuplet *const end = GetNuplet(position), *const next = list[first];
    VyrNewConnexion made;
    // A bridge is built only when one is needed and the two nuplets are not continuous by
    // themselves. The position then moves to the bridge, so the base class attaches the candidate
    // there and not to the old end.
    if (std::abs(direction) == 1 && next && NeedsBridge(*end, direction, *next) &&
        !VyrTopRib::CheckContinuity(end, direction, next, -direction, made.Renew(), nullptr, false, nullptr)) {
      position = BridgeOnFace(position, direction, *next);
    }
    return VyrTopRib::InsertAt(position, direction, connexion, list, first, last, flag, second);
  }

  // The candidate would repeat what the rib already holds, so this path destroys it and empties
  // its slot; the caller must not use it afterwards. The second nuplet, already in the list, takes
  // its place.
  delete list[1];
  list[1] = nullptr;
  // With position 1, before is 1 and after is 2: the existing neighbours are split at their facing
  // ends and then connected to each other.
  int before = position, after = position + 1;
  UpdateLocation(1, after);
  SplitTrackOnNuplet(1, before, false, false, nullptr);
  SplitTrackOnNuplet(-1, after, false, false, nullptr);
  SetType(kOpen);
  ConnectNuplet(GetNupletList(), 1, before, GetNupletList(), -1, after, connexion);
  SetEndOfRib(after, 1);
  delete std::exchange(connexion, nullptr);
  VyrTopRibNupletConnexion*& own = GetConnexionList()[after];
  if (own != connexion) delete std::exchange(own, connexion);
  return after;
}

// The nuplet runs in confusion along the guide's cell back to the start, where the rib already has its solution.
bool VyrParallelRib::TurnsBackOnStart(const VyrTopRibNuplet& nuplet) const {
  const VyrTopRibNuplet &start = *GetNuplet(1), &second = *GetNuplet(2);
  const VyrCell* const guide = GetSupportCell(nuplet, kGuide);
  // Candidate, first and second nuplet must share one guide cell, and the first two one solution.
  // The combined mask is nonzero only if both the candidate and the second nuplet carry the
  // confused type.
  if (nuplet.GetDimension() != 2 || guide != GetSupportCell(start, kGuide) || guide != GetSupportCell(second, kGuide) ||
      start.GetGeoNuplet() != second.GetGeoNuplet() ||
      !(GetSolTypeOfBoth(nuplet) & GetSolTypeOfBoth(second) & VyrTopRibSupport::kConfused)) {
    return false;
  }
  const VyrVertex *const end = GetTrackEnd(nuplet, 1), *const begin = GetTrackEnd(start, -1);
  if (!end || !begin) return false;
  const VyrGeoFactory* const factory = GetFactory();
  const VyrTolerance& tolerance = factory ? factory->GetTolerance() : VyrGetDefaultTolerance();
  // Only directions are compared here, not positions: the edge tangents at the candidate's end and
  // at the rib's beginning must be opposite within the angular tolerance.
  return AreOpposed(GetTrackTangent(nuplet, end), GetTrackTangent(start, begin), tolerance.GetAngularTolerance());
}

bool VyrParallelRib::ContainsInvalidCopyOf(VyrTopRibNuplet* nuplet) {
  if (!nuplet || !nuplet->GetTrack(kRolling)) return VyrKronull(), false;
  const auto& own = GetNupletList();
  // One nuplet in the rib that cannot be compared switches off the whole test, and the candidate
  // is then not rejected.
  if (!IsComparable(*nuplet) ||
      !std::all_of(own.begin(), own.end(), [](const VyrTopRibNuplet* each) { return each && IsComparable(*each); })) {
    return false;
  }
  if (LooksForCoveredGuide(GetSoftwareConfiguration()) && CheckNupWireTrackIfAlreadyUsed(nuplet)) return true;

  const auto isSamePair = [nuplet](VyrTopRibNuplet& each) {
    return NupletSupportsAreAlmostIdentical(&each, nuplet, false, 0);
  };
  bool isInvalid = false;
  // Fewer than three nuplets give no pass through this loop, so short ribs are judged by the guide
  // check alone.
  for (int k = 2; k < GetSize(); ++k) {
    VyrTopRibNuplet &present = *GetNuplet(k), &previous = *GetNuplet(k - 1);
    const int sense = present.GetOrientation();
    // Neighbours with different orientations have no common direction in which containment could
    // be asked.
    if (previous.GetOrientation() != sense) continue;
    VyrTopRibNuplet& before = sense == 1 ? previous : present;
    VyrTopRibNuplet& a = sense == 1 ? present : previous;
    if (GetContact(before, sense, kRolling).GetContactType() != VyrSupContact::kOnLink) continue;
    VyrTopRibNuplet& c = *GetNuplet(k + sense);
    // The containment must be one-sided: the candidate covers one of the present nuplets while
    // neither covers the candidate. At least one of the two must also be marked as degenerate, so
    // ordinary repeated supports are not reported.
    if (isSamePair(a) && isSamePair(c) &&
        (AsParallel(a).IsDegenerateSolution() || AsParallel(c).IsDegenerateSolution()) &&
        (nuplet->Contains(sense, &a) || nuplet->Contains(sense, &c)) && !a.Contains(sense, nuplet) &&
        !c.Contains(sense, nuplet)) {
      VyrKroOutput::GetOut() << "KPWwk46: Wrong Geometry solution detected for same pair of supports\n";
      isInvalid = true;
    }
  }
  return isInvalid;
}

bool VyrParallelRib::CheckNupWireTrackIfAlreadyUsed(VyrTopRibNuplet* nuplet) {
  VyrParallelMacroTool* const macroTool = nuplet->GetTool()->GetMacroTool()->GetAsParallelMacroTool();
  VyrTopDistanceTool* distanceTool = nullptr;
  // Without a distance tool, as for a rib made from a plain radius, the check does not apply and
  // nothing is rejected.
  if (macroTool) macroTool->GetDistanceTool(distanceTool);
  // Distances in space may give several parallels of one place.
  if (!distanceTool || distanceTool->MeasuresInSpace()) return false;
  const auto* const guide = VyrAs<VyrEdge>(GetSupportCell(*nuplet, kGuide));
  const GuideRange range(*nuplet);
  if (!guide || range.IsEmpty()) return false;
  // What lies beyond the ends of the rib is not handed out.
  for (int i = std::max(GetStartOfRib(), 1); i <= GetEndOfRib(); ++i) {
    const auto* const ownGuide = VyrAs<VyrEdge>(GetSupportCell(*GetNuplet(i), kGuide));
    // Curves are compared, not edges, since ranges on one curve share its parameters. A single
    // nuplet must cover the whole range: [2, 9] covers [3, 8], but [0, 5] and [5, 9] together do
    // not.
    if (ownGuide && ownGuide->GetCurve() == guide->GetCurve() && GuideRange(*GetNuplet(i)).Contains(range)) return true;
  }
  return false;
}

void VyrParallelRib::IncludeNextNupletInRibbon(int direction, VyrTopRibNuplet*& end, int& index, int& result,
                                               bool force) {
  // Taken from the index passed in, before GetEndNuplet overwrites it. If there is no such
  // neighbour, the method returns with all outputs unchanged.
  const int next = index + direction;
  if (next < 1 || next > GetSize() || GetMacroTool()->GetDefaultTypeSol() == VyrTopRibSupport::kOnBorder) return;
  end = GetEndNuplet(direction, &index);
  // An end lying on a border stops the growth unless the caller forces it.
  const bool mayGrow = force || !(end->GetSolType(0, nullptr) & VyrTopRibSupport::kOnBorder);
  const bool mayRearrange =
      GetNeedToRearrange() &&
      VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Corner_NupletRelimitedByGeometryFix);
  const auto accepts = [end](VyrTopRibNuplet* nuplet) {
    return nuplet->IsSolOk(*end, false, VyrTopRibPropagationNormal);
  };
  // The neighbour is already in the list, so accepting it only moves the end of the rib; nothing
  // is inserted.
  if (mayGrow && accepts(GetNuplet(next))) {
    SetEndOfRib(next, direction);
    UpdateLocation(direction, next);
    result = next;
  } else if (mayRearrange && mayGrow && next != GetSize() &&
             !end->GetContactLinkCell(direction, kRolling, VyrTopRibPropagationNormal) &&
             accepts(GetNuplet(GetSize()))) {
    const int last = GetSize();
    SetEndOfRib(last - 1, direction);
    UpdateLocation(direction, last);
    result = last - 1;
  }
  // The request is used up even if no nuplet was accepted, so a rearrangement is tried once per
  // request.
  if (mayRearrange) SetNeedToRearrange(false);
}

bool VyrParallelRib::RearrangeNupletsInsideList(VyrListPtrVyrTopRibNuplet& list, int direction, int position) {
  VyrGeoFactory* const factory = GetFactory();
  VyrTopRibNuplet *const first = list[1], *const last = list[list.Size()];
  // Only a parallel around a guide vertex and on a face can be rearranged; the first nuplet stands
  // for the list in this test.
  if (!factory || !first || !last || !VyrAs<VyrVertex>(GetSupportCell(*first, kGuide)) ||
      !VyrAs<VyrFace>(GetSupportCell(*first, kRolling))) {
    return false;
  }
  VyrVertex* const start = first->GetEndVertex(-direction, kRolling);
  VyrVertex* const end = last->GetEndVertex(direction, kRolling);
  if (!start || !end) return false;
  if (start == end || start->GetMathPoint().DistanceTo(end->GetMathPoint()) > factory->GetResolution()) {
    const auto* const track = VyrAs<VyrEdge>(first->GetTrack(kRolling));
    if (!track || !track->GetCurve()->IsClosed()) return false;
  }
  if (start != end) {
    VyrTopData data(GetSoftwareConfiguration());
    // The reference holds the vertex through the merge, because the nuplets must afterwards be
    // told which vertex replaced start.
    const VyrRef<VyrVertex> merged(end);
    VyrTopologicalOperator(factory, &data, GetCreationBody()).MergeVertices(start, end);
    NotifyCellChange(list, start, merged.get());
  }
  // The nuplet at position becomes the first while the cyclic order stays: position 3 of five
  // turns 1 2 3 4 5 into 3 4 5 1 2. Positions 0 and 1 change nothing, and the clamp keeps larger
  // values within the list.
  std::rotate(list.begin(), list.begin() + std::clamp(position - 1, 0, list.Size()), list.end());
  return true;
}

// Over a gap the rib may come back to its first stretch from another side, and then holds all of it once more.
bool VyrParallelRib::ClosesOverStart(int direction, VyrTopRibPropagation propagation) {
  const double resolution = GetFactory() ? GetFactory()->GetResolution() : 0;
  const auto runsOver = [&] {
    // A difference of 2 means at least three nuplets, so two neighbours are never taken for a
    // closed turn.
    return GetEndOfRib() - GetStartOfRib() >= 2 &&
           RunsOver(*GetEndNuplet(direction), *GetEndNuplet(-direction), resolution);
  };
  if (!runsOver()) return false;
  do {
    // Nuplets are removed at the opposite end, where the rib began, since the newly arrived end
    // covers them. The test is repeated because each removal exposes another nuplet.
    RemoveNuplet(GetEndNupletIndex(-direction), true);
  } while (runsOver());
  // Closure is checked after the trimming, when the ends meet instead of overlapping.
  CheckIfClosed(propagation, true, false);
  return true;
}

bool VyrParallelRib::CheckIfEnded(int direction, VyrTopRibPropagation propagation, int& index, bool, bool) {
  const VyrSoftwareConfiguration* const configuration = GetSoftwareConfiguration();
  VyrTopRibNuplet* const nuplet = GetNuplet(index);
  const VyrCell* const guide = GetSupportCell(*nuplet, kGuide);
  const bool isAroundVertex = guide && guide->GetDimension() == 0;
  const bool forSmallEdges = VyrIsAtLevel(configuration, VyrKroVersionLevel_Parallel_LogicForSmallEdge);
  if ((isAroundVertex || !forSmallEdges ||
       VyrIsAtLevel(configuration, VyrKroVersionLevel_GeodesicParallel_CompositesDevs)) &&
      CheckIfClosed(propagation, true, false)) {
    return true;
  }
  const VyrGeoFactory* const factory = GetFactory();
  const double resolution = factory ? factory->GetResolution() : 0;
  // Only the nuplet at the rib's current end can finish it; an inner one, or one without a guide
  // cell, never does.
  if (nuplet != GetEndNuplet(direction) || !guide) return false;

  if (!isAroundVertex) {
    const VyrDomain* const wire = GetMacroTool()->GetSupportDomain(kGuide);
    // Along edges, coming back to the start is possible only on a closed guide wire and with more
    // than one nuplet.
    if (!wire || wire->GetDimension() != 1 || !wire->IsClosed() || GetStartOfRib() == GetEndOfRib()) return false;
    if (ClosesOverStart(direction, propagation)) return true;
    const VyrVertex* const start = GetEndNuplet(-1)->GetEndVertex(-1, kGuide);
    const VyrVertex* const end = GetEndNuplet(1)->GetEndVertex(1, kGuide);
    const bool hasComeRound =
        start == end || (start && end && start->GetMathPoint().DistanceTo(end->GetMathPoint()) < resolution);
    // The rib ends whatever this check answers. Without the small-edge level the same check has
    // already run at the top.
    if (hasComeRound && forSmallEdges) CheckIfClosed(propagation, true, false);
    return hasComeRound;
  }

  if (ClosesOverStart(direction, propagation)) return true;
  // The cast relies on the guide having dimension 0, which was established above. The vertex is
  // the centre of the circle.
  if (HasComeRoundOverGap(*GetEndNuplet(-1), *GetEndNuplet(1), static_cast<const VyrVertex*>(guide)->GetMathPoint(),
                          GetMacroTool()->GetSupportBody(kRolling))) {
    return true;
  }
  auto* const face = VyrAs<VyrFace>(GetSupportCell(*nuplet, kRolling));
  VyrParallelMacroTool* const macroTool = nuplet->GetMacroTool()->GetAsParallelMacroTool();
  if (!face || VyrIsMissing({macroTool})) return false;
  double uv[2];
  // The given ending point stops the rib as soon as the nuplet's end falls on it. The starting
  // point does so only from the named level on. Both are looked up by face, so a point given for
  // another face is not considered.
  return (macroTool->GetEndingPoint(face, uv) && EndsAt(*nuplet, direction, face, uv, resolution)) ||
         (VyrIsAtLevel(configuration, VyrKroVersionLevel_Parallel_StopPropagationOnInit) &&
          macroTool->GetStartingPoint(face, uv) && EndsAt(*nuplet, direction, face, uv, resolution));
}
