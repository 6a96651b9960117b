/*
 * Closes the gap between the ends of two tracks that lie on the same support cell, by finding the
 * parameter on each track where they should meet. The entry function filters out junctions it
 * cannot treat, hands a junction of a vertex track and an edge track to its sibling, and otherwise
 * measures the gap and goes on to the edge or the face case. There the last end of the first track
 * meets the start of the second, and this order holds in each Track and Pair. A result goes to the
 * junction through Settle, or through Refuse where the gain is too small. Version levels choose
 * between older and newer ways, so models of an older level keep their results.
 */
#include <algorithm>
#include <memory>

#include "EvalAndDebug.h"
#include "JunctionEnds.h"
#include "RibCodes.h"
#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIntersectionPCrvPCrv.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrPCurve.h"
#include "VyrPoint.h"
#include "VyrSpecialPCrvPCrvInitReconvOp.h"
#include "VyrSurface.h"
#include "VyrTopData.h"
#include "VyrTopRib.h"
#include "VyrTopRibHermetization.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrVertex.h"

// Two tracks on one cell of a support that should meet there.

namespace {

// A track as it runs on the common cell.
struct Track {
  const JunctionEnd* end = nullptr;
  VyrCurve* curve = nullptr;
  VyrCrvParam start, last;
  VyrMathPoint startPoint, lastPoint;
  VyrCrvLimits whole;

  bool Read(const JunctionEnd& of, VyrCurve* on) {
    // False can leave the track half filled, so callers must not use it then. The widest limits
    // are kept in whole, because a projection may have to go beyond the present end of the track.
    end = &of;
    curve = on;
    if (!on || !of.GetRange(on, start, last)) return false;
    startPoint = on->EvalPoint(start);
    lastPoint = on->EvalPoint(last);
    whole = on->GetMaxLimits();
    return true;
  }
  bool Holds(const VyrCrvParam& param, double tolerance) const {
    // A track may run against its curve, so the bounds are sorted first: from 8 to 3 with
    // tolerance 0.001, parameters from 2.999 to 8.001 are held. The braces matter, as minmax of a
    // list returns values, while the form with two arguments returns references that could outlive
    // their temporaries.
    const auto [low, high] = std::minmax({start.GetParam(), last.GetParam()});
    return param.GetParam() >= low - tolerance && param.GetParam() <= high + tolerance;
  }
  // Measures the chord between the ends, not the length along the curve, so a nearly closed track
  // counts as short.
  bool IsLongerThan(double length) const { return startPoint.DistanceTo(lastPoint) > length; }
};

struct Pair {
  VyrCrvParam first, second;
};

bool EvalVertex(const Junction& junction, const JunctionEnd& end, VyrCell* support, VyrMathPoint& point) {
  return EvalOnCell(junction.GetConfiguration(), end.contact.GetEndVertex(), end.contact.GetTrackCell(), support,
                    kEvalPoint, &point, nullptr, false);
}

// Distance of the end vertices as they lie on the tracks; 0 where nothing can be apart.
double MeasureGap(const Junction& junction, VyrCell* cell) {
  const JunctionEnd &first = junction.first, &second = junction.second;
  if (!first.GetTrack() || !second.GetTrack() || first.GetTrack() == second.GetTrack() ||
      !first.contact.GetEndVertex() || !second.contact.GetEndVertex()) {
    return 0;
  }
  const bool isFace = cell->GetDimension() == 2;
  // For older models a gap on an edge counts as 0, which makes IsTight true or, failing that, lets
  // CloseOnEdge give up.
  if (!isFace && !junction.IsAtLevel(VyrKroVersionLevel_BlendRibbon_Hermetisation_2)) return 0;
  VyrMathPoint point1, point2;
  // On a face both vertices are evaluated on that face; on an edge each is evaluated on its own
  // track.
  if (!EvalVertex(junction, first, isFace ? cell : first.GetTrack(), point1) ||
      !EvalVertex(junction, second, isFace ? cell : second.GetTrack(), point2)) {
    return 0;
  }
  return point1.DistanceTo(point2);
}

// The tracks meet, and their solutions do.
bool IsTight(const Junction& junction, double gap) {
  const double resolution = junction.GetTolerance().GetResolution();
  // A result of false for a gap within the resolution can come only from the solutions, so
  // GetGapOfSolutions has a value then. The function for vertex tracks relies on this.
  if (gap > resolution) return false;
  if (!junction.IsAtLevel(VyrKroVersionLevel_BlendRibbon_HermetisationByReport)) return true;
  const std::optional<double> ofSolutions = junction.GetGapOfSolutions(false);
  return !ofSolutions || *ofSolutions <= resolution;
}

// ---- On an edge

VyrCrvParam Clamp(const VyrCrvParam& param, const VyrCrvLimits& limits) {
  // With limits from 0 to 10, 12 becomes 10, -1 becomes 0, and 4 stays.
  return limits.IsContaining(param) ? param : param < limits.GetLow() ? limits.GetLow() : limits.GetHigh();
}

bool CloseOnEdge(const Junction& junction, const VyrEdge& edge, double gap) {
  VyrEdgeCurve* const along = edge.GetCurve();
  const VyrEdge *const edge1 = junction.first.GetTrack(), *const edge2 = junction.second.GetTrack();
  // A gap of 0 can get this far when only the solutions are apart. No gain could then be measured
  // against it, so the edge case stops.
  if (!edge1 || !edge2 || gap == 0) return false;
  VyrEdgeCurve *const curve1 = edge1->GetCurve(), *const curve2 = edge2->GetCurve();
  Track first, second;
  if (!along || !curve1 || !curve2 || !curve1->IsContaining(along) || !curve2->IsContaining(along) ||
      !first.Read(junction.first, along) || !second.Read(junction.second, along)) {
    return false;
  }
  const double tolerance = junction.GetTolerance().GetLengthTolerance();
  // Ends closer than this count as the same place. Cutting a track there would leave nothing of
  // it.
  const double apart = junction.GetTolerance().GetResolution() + tolerance;
  VyrCrvParam target;
  // The second track lies within the first, so the first is cut where the second begins: with 0 to
  // 10 and 4 to 9, the target is 4 and the first keeps 0 to 4.
  if (first.Holds(second.start, tolerance) && first.Holds(second.last, tolerance) &&
      first.startPoint.DistanceTo(second.startPoint) > apart) {
    // The mirrored case: with the first from 2 to 6 within the second from 0 to 10, the target is
    // 6 and the second keeps 6 to 10.
    target = second.start;
  } else if (second.Holds(first.start, tolerance) && second.Holds(first.last, tolerance) &&
             second.lastPoint.DistanceTo(first.lastPoint) > apart) {
    target = first.last;
  } else {
    // Tracks that are apart or overlap at their ends meet halfway: ends at 10 and 12 give 11.
    // Equal steps in the parameter need not be equal lengths, hence the check that neither end
    // moves farther than the gap.
    target.SetParam(0.5, first.last, second.start);
    const VyrMathPoint middle = along->EvalPoint(target);
    if (middle.DistanceTo(first.lastPoint) > gap || middle.DistanceTo(second.startPoint) > gap) return false;
  }
  // The target lies on the curve of the support edge and has to be converted to the curve of each
  // track. Clamping can pull the two places apart again, so the distance is measured afresh on the
  // results.
  const VyrCrvParam param1 = Clamp(curve1->ConvertParam(target, curve1), curve1->GetLimits());
  const VyrCrvParam param2 = Clamp(curve2->ConvertParam(target, curve2), curve2->GetLimits());
  const double rest = curve1->EvalPoint(param1).DistanceTo(curve2->EvalPoint(param2));
  // What remains must be below kWorthwhile times the old gap, or the move is not made; Refuse is
  // still told whether the remainder needs healing.
  if (rest >= kWorthwhile * gap) return junction.Refuse(junction.IsHealingNeeded(rest));
  return junction.Settle(param1, param2, junction.IsHealingNeeded(rest));
}

// ---- On a face

// One track within the other ends where that one begins, or begins where that one ends.
std::optional<Pair> FindContained(const Junction& junction, const Track& first, const Track& second) {
  const double resolution = junction.GetTolerance().GetResolution();
  const double tolerance = junction.GetTolerance().GetLengthTolerance();
  // Whether the place is the nearest one to it on the other track.
  const auto isNearest = [&](const VyrMathPoint& point, const Track& track, const VyrMathPoint& place) {
    // The place counts as nearest if no point of the track is closer by the resolution or more.
    // This rejects a foot that belongs to another stretch of a bent track.
    const auto foot = junction.Project(point, track.curve, track.whole);
    return foot && point.DistanceTo(place) < foot->distance + resolution;
  };
  // Both ends of the second track must project into the range of the first. With the first from 0
  // to 10 and feet at 3 and 7, the first is cut at 3 and the second keeps its start.
  const auto start2 = junction.Project(second.startPoint, first.curve, first.whole);
  const auto last2 = junction.Project(second.lastPoint, first.curve, first.whole);
  if (start2 && last2 && first.Holds(start2->param, tolerance) && first.Holds(last2->param, tolerance) &&
      first.startPoint.DistanceTo(start2->point) > tolerance + resolution &&
      isNearest(last2->point, second, second.lastPoint)) {
    return Pair{start2->param, second.start};
  }
  // The same with the roles changed: the first track keeps its last end, and the second now begins
  // at the foot of that end.
  const auto start1 = junction.Project(first.startPoint, second.curve, second.whole);
  const auto last1 = junction.Project(first.lastPoint, second.curve, second.whole);
  if (start1 && last1 && second.Holds(start1->param, tolerance) && second.Holds(last1->param, tolerance) &&
      second.lastPoint.DistanceTo(last1->point) > tolerance + resolution &&
      isNearest(start1->point, first, first.startPoint)) {
    return Pair{first.last, last1->param};
  }
  return std::nullopt;
}

// As older models have it: from each vertex to the other track, or half of the way.
std::optional<Pair> FindBetween(const Junction& junction, const Track& first, const Track& second, const Pair& ends) {
  // Each foot is the projection of the other track's vertex, so foot1 is where the first track
  // would have to end to reach the second vertex.
  const VyrMathPoint point1 = first.curve->EvalPoint(ends.first), point2 = second.curve->EvalPoint(ends.second);
  const auto foot1 = junction.Project(point2, first.curve, first.whole);
  const auto foot2 = junction.Project(point1, second.curve, second.whole);
  if (!foot1 || !foot2) return std::nullopt;
  const double tolerance = junction.GetTolerance().GetLengthTolerance();
  const auto isAtLimit = [tolerance](const VyrCrvParam& param, const VyrCrvLimits& limits) {
    return std::min(std::abs(param.GetParam() - limits.GetLow().GetParam()),
                    std::abs(param.GetParam() - limits.GetHigh().GetParam())) < tolerance;
  };
  Pair pair;
  // A foot at the limit means that this track cannot follow any farther, so the other one goes all
  // the way and this one stays. When neither case applies, each goes half: an end at 10 with its
  // foot at 14 moves to 12.
  if (isAtLimit(foot2->param, second.whole) && first.whole.IsContaining(foot1->param)) {
    pair = {foot1->param, ends.second};
  } else if (isAtLimit(foot1->param, first.whole) && second.whole.IsContaining(foot2->param)) {
    pair = {ends.first, foot2->param};
  } else {
    pair.first.SetParam(0.5, foot1->param, ends.first);
    pair.second.SetParam(0.5, foot2->param, ends.second);
  }
  const double gap = point1.DistanceTo(point2);
  const bool isFar = first.curve->EvalPoint(pair.first).DistanceTo(point1) > gap ||
                     second.curve->EvalPoint(pair.second).DistanceTo(point2) > gap;
  // A move longer than the gap is dropped, but the old ends are still returned as a pair, so the
  // caller settles with them instead of giving up.
  return isFar ? ends : pair;
}

// Round sections whose other supports meet smoothly may have a second meeting point not far away.
bool StaysNear(const Junction& junction) {
  const VyrTopRibMacroTool& macroTool = *junction.first.nuplet->GetMacroTool();
  const int count = junction.first.nuplet->GetDimension();
  if (count < 2 || !(macroTool.IsFilletG2SectionType() || macroTool.IsFilletIsoparCircularSectionType())) return false;
  // Takes a neighbouring support: from 1 of 2 it is 2, from 2 of 2 it is 1. The second nuplet may
  // have fewer supports, hence the check on its own count.
  const int other = junction.first.support < count ? junction.first.support + 1 : junction.first.support - 1;
  if (other > junction.second.nuplet->GetDimension()) return false;
  auto* const face1 = VyrAs<VyrFace>(junction.first.nuplet->GetSupp(other)->GetSuppCell());
  auto* const face2 = VyrAs<VyrFace>(junction.second.nuplet->GetSupp(other)->GetSuppCell());
  if (!face1 || !face2 || face1 == face2) return false;
  VyrListPtrVyrCell common;
  face1->GetCommonCells(face2, common);
  // Lists count from 1 here, and only the first common cell is looked at; if that is not an edge,
  // the answer is false.
  const VyrEdge* const edge = common.Size() ? VyrAs<VyrEdge>(common[1]) : nullptr;
  VyrTopData data(junction.GetConfiguration());
  return edge && edge->GetSharpness(&data, face1, face2).sharpness == 2;
}

// The parameter lies beyond a nuplet that has a neighbour there on the same face.
bool LeavesNuplet(const Track& track, const VyrCrvParam& param, double tolerance) {
  if (track.Holds(param, tolerance)) return false;
  VyrTopRib& rib = *track.end->rib;
  // An index of 0 stands for no neighbour, and then the track may go beyond its range.
  const int next = rib.GetAdjacentNupletIndex(track.end->side, track.end->index, true);
  return next && rib.CompareExportedFaces(track.end->index, next, track.end->support);
}

// Blends look at all crossings. False refuses the pair.
bool SelectWidely(const Junction& junction, const Track& first, const Track& second, bool isFound, Pair& pair) {
  const double resolution = junction.GetTolerance().GetResolution();
  const double tolerance = junction.GetTolerance().GetLengthTolerance();
  // When the local search failed, the pair still holds the end vertices, so rest is then the gap
  // between them.
  const VyrMathPoint point1 = first.curve->EvalPoint(pair.first), point2 = second.curve->EvalPoint(pair.second);
  const double rest = point1.DistanceTo(point2);
  // The local result already meets within the resolution, so the crossings are not computed; it is
  // refused only if it leaves one of the nuplets.
  if (isFound && rest <= resolution) {
    return !LeavesNuplet(first, pair.first, resolution) && !LeavesNuplet(second, pair.second, resolution);
  }
  const std::unique_ptr<VyrIntersectionPCrvPCrv> crossings(
      VyrCreateIntersection(junction.GetFactory(), junction.GetConfiguration(), static_cast<VyrPCurve*>(first.curve),
                            static_cast<VyrPCurve*>(second.curve)));
  crossings->Run();
  std::optional<Pair> candidate;
  int count = 0;
  // Where the tracks run together along a curve there is no single place to choose, so the points
  // are ignored.
  if (!crossings->GetNumberOfCurves()) {
    for (crossings->BeginningPoint(); crossings->NextPoint();) {
      const VyrMathPoint point = crossings->GetMathPoint(1);
      // A crossing counts only if it is closer to both points than they are to each other. With a
      // rest of 0.5, one at 0.3 and 0.2 counts, one at 0.6 and 0.1 does not.
      if (point.DistanceTo(point1) >= rest || point.DistanceTo(point2) >= rest) continue;
      candidate = Pair{crossings->GetCurveParam(1), crossings->GetCurveParam(2)};
      ++count;
    }
  }
  // Exactly one crossing has to qualify, as several would make the choice arbitrary. The count is
  // tested first because candidate is empty when it is 0. Otherwise the local result stands, if
  // there was one.
  if (count != 1 || LeavesNuplet(first, candidate->first, tolerance) ||
      LeavesNuplet(second, candidate->second, tolerance)) {
    return isFound;
  }
  pair = *candidate;
  return true;
}

// Where the two tracks cross, or come closest, near their ends.
std::optional<Pair> FindCrossing(const Junction& junction, const Track& first, const Track& second, Pair pair) {
  // The casts rely on CloseOnFace, which reads both tracks on curves it got from GetPCurve.
  auto *const curve1 = static_cast<VyrPCurve*>(first.curve), *const curve2 = static_cast<VyrPCurve*>(second.curve);
  VyrSpecialPCrvPCrvInitReconvOp search(junction.GetConfiguration(), curve1, curve2, curve1->GetLimits(),
                                        curve2->GetLimits(), pair.first, pair.second);
  if (StaysNear(junction)) {
    search.SetUseRestrictedProjectionDomain(1);
    VyrKroOutput::GetOut() << "KPWKPW: Using Restricted Projection Domain\n";
  }
  search.Run();
  Pair found;
  const bool isFound = search.GetResult(found.first, found.second) == 0;
  if (isFound) pair = found;
  const bool isWide = junction.first.rib->GetAsBlendRib() && junction.second.rib->GetAsBlendRib() &&
                      junction.IsAtLevel(VyrKroVersionLevel_Fillet_WideLocalSelection2);
  // After a failed search, SelectWidely returns true only when it has put a crossing into the
  // pair, so the vertices themselves do not pass as a result.
  if (isWide ? !SelectWidely(junction, first, second, isFound, pair) : !isFound) return std::nullopt;

  // No nuplet may shrink to nothing, or turn round.
  const double tolerance = junction.GetTolerance().GetLengthTolerance();
  const double resolution = junction.GetTolerance().GetResolution();
  // Tracks that are already about as short as the tolerances are exempt, since their two ends can
  // hardly be told apart.
  const auto isAt = [&](const Track& track, const VyrCrvParam& param, const VyrMathPoint& place) {
    return track.IsLongerThan(tolerance + resolution) &&
           track.curve->EvalPoint(param).DistanceTo(place) <= resolution - tolerance;
  };
  // The first track gets a new last end, so it is compared with its start; for the second it is
  // the other way round.
  if (isAt(first, pair.first, first.startPoint) || isAt(second, pair.second, second.lastPoint)) return std::nullopt;
  // The product of new and old direction is negative after a turn. From 0 to 10, a new end at -2
  // gives -20 and is refused; from 10 to 0, a new end at 4 gives 60 and passes.
  const auto turns = [](const VyrCrvParam& from, const VyrCrvParam& to, double before) {
    return (to.GetParam() - from.GetParam()) * before < 0;
  };
  if (turns(first.start, pair.first, first.last.GetParam() - first.start.GetParam()) ||
      turns(pair.second, second.last, second.last.GetParam() - second.start.GetParam())) {
    return std::nullopt;
  }
  return pair;
}

bool CloseOnFace(const Junction& junction, const VyrFace& face) {
  const VyrEdge *const edge1 = junction.first.GetTrack(), *const edge2 = junction.second.GetTrack();
  if (!edge1 || !edge2 || !edge1->GetCurve() || !edge2->GetCurve()) return false;
  Track first, second;
  if (!first.Read(junction.first, edge1->GetCurve()->GetPCurve(face.GetSurface())) ||
      !second.Read(junction.second, edge2->GetCurve()->GetPCurve(face.GetSurface()))) {
    return false;
  }
  // Containment is tried first, because the search from the vertices would look near the ends and
  // not where the inner track begins.
  if (const std::optional<Pair> pair = FindContained(junction, first, second)) {
    return junction.Settle(pair->first, pair->second, false);
  }
  Pair ends;
  if (!junction.first.GetVertexParam(first.curve, ends.first) ||
      !junction.second.GetVertexParam(second.curve, ends.second)) {
    VyrKronull();
    return false;
  }
  const bool isCurrent = junction.IsAtLevel(VyrKroVersionLevel_BlendRibbon_Hermetisation_2);
  const std::optional<Pair> pair =
      isCurrent ? FindCrossing(junction, first, second, ends) : FindBetween(junction, first, second, ends);
  if (!pair) return false;
  const double rest = first.curve->EvalPoint(pair->first).DistanceTo(second.curve->EvalPoint(pair->second));
  // Only the newer way asks for healing of what remains; older models settle without it.
  return junction.Settle(pair->first, pair->second, isCurrent && junction.IsHealingNeeded(rest));
}

// ---- Beside a vertex

// The edge track without the parts where its solution has turned over.
VyrCrvLimits GetSoundRange(const Junction& junction, const VyrEdgeCurve& curve) {
  VyrCrvLimits limits = curve.GetLimits();
  VyrCrvParam twist1, twist2, start, end;
  if (!junction.IsAtLevel(VyrKroVersionLevel_Fillet_HermetizationOnCommonSup_VerEdge) ||
      !junction.second.nuplet->GetOutsideOfUsefulLimitsTwistParams(twist1, twist2) ||
      !junction.second.GetRange(&curve, start, end)) {
    return limits;
  }
  // The twists must be on the same curve as the range before they can be compared with it.
  twist1 = curve.ConvertParam(twist1, &curve), twist2 = curve.ConvertParam(twist2, &curve);
  if (twist1.IsUnset() || twist2.IsUnset()) return limits;
  // For a track that runs against the curve, range and twists are swapped together, so that the
  // lower value comes first in both.
  if (end <= start) std::swap(twist1, twist2), std::swap(start, end);
  // A track from 2 to 8 with twists at 9 and 11 keeps the limits up to 9; with twists at -3 and -1
  // it keeps those from -1 on. Twists that reach into the track change nothing.
  if (twist1 > end) {
    limits.SetHigh(twist1);
  } else if (twist2 < start) {
    limits.SetLow(twist2);
  }
  return limits;
}

}  // namespace

bool ComputeHermetizationOnCommonSupport(VyrTopRib* rib1, int index1, int support1, int end1, VyrTopRib* rib2,
                                         int index2, int support2, int end2, int mode) {
  Junction junction({rib1, index1, support1, end1}, {rib2, index2, support2, end2}, mode, index2);
  if (!junction.Read()) return false;
  VyrCell* const cell = junction.first.nuplet->GetSupp(support1)->GetSuppCell();
  // Both ends must lie on the very same cell, as gap and meeting place are computed on it.
  if (!cell || cell != junction.second.nuplet->GetSupp(support2)->GetSuppCell()) return false;
  const VyrSupContact &contact1 = junction.first.contact, &contact2 = junction.second.contact;
  if (VyrIsMissing({contact1.GetTrackCell(), contact2.GetTrackCell()})) return false;
  const bool isCurrent = junction.IsAtLevel(VyrKroVersionLevel_BlendRibbon_Hermetisation_3);
  if (!isCurrent && (contact1.GetLinkCell() || contact2.GetLinkCell())) return false;
  // The dimensions add up to 1 only for a vertex and an edge, as 0 + 1. The sibling wants the
  // vertex track first, so the ends may change places, but index2 is passed as the junction index
  // in both calls.
  if (contact1.GetTrackCell()->GetDimension() + contact2.GetTrackCell()->GetDimension() == 1) {
    if (!isCurrent) return false;
    return junction.second.GetTrack() ? ComputeHermetizationOnCommonSupportWithVertexTrack(
                                            rib1, index1, support1, end1, rib2, index2, support2, end2, mode, index2)
                                      : ComputeHermetizationOnCommonSupportWithVertexTrack(
                                            rib2, index2, support2, end2, rib1, index1, support1, end1, mode, index2);
  }
  const double gap = MeasureGap(junction, cell);
  if (IsTight(junction, gap)) return false;
  if (const VyrFace* const face = VyrAs<VyrFace>(cell)) return CloseOnFace(junction, *face);
  const VyrEdge* const edge = VyrAs<VyrEdge>(cell);
  return edge && CloseOnEdge(junction, *edge, gap);
}

bool ComputeHermetizationOnCommonSupportWithVertexTrack(VyrTopRib* ribA, int indexA, int supportA, int endA,
                                                        VyrTopRib* ribB, int indexB, int supportB, int endB, int mode,
                                                        int junctionIndex) {
  Junction junction({ribA, indexA, supportA, endA}, {ribB, indexB, supportB, endB}, mode, junctionIndex);
  if (!junction.Read()) return false;
  const VyrSupContact& contact = junction.first.contact;
  VyrCell* const base = contact.GetBaseCell();
  // The first end has a vertex as its track and cannot slide, so only the second one, on an edge,
  // is moved.
  const VyrEdge* const track = junction.second.GetTrack();
  if (!base || !junction.second.contact.GetBaseCell() || !contact.GetEndVertex() ||
      !junction.second.contact.GetEndVertex() || !VyrAs<VyrVertex>(contact.GetTrackCell()) || !track) {
    return false;
  }
  const VyrEdgeCurve* const whole = track->GetCurve();
  if (VyrIsMissing({whole})) return false;

  // The track and both ends as they lie on the common cell.
  VyrCurve* curve = nullptr;
  VyrMathPoint pointA, pointB;
  if (const VyrFace* const face = VyrAs<VyrFace>(base)) {
    const VyrSurface* const surface = face->GetSurface();
    VyrSurParam at;
    if (VyrIsMissing({surface})) return false;
    curve = whole->GetPCurve(surface);
    // A position that the point already has on the surface is preferred; evaluating the vertex by
    // way of its track is the fallback.
    if (contact.GetEndVertex()->GetPoint()->GetSurParamOn(surface, at)) {
      pointA = surface->EvalPoint(at);
    } else if (!EvalVertex(junction, junction.first, base, pointA)) {
      return false;
    }
    if (!curve || !EvalVertex(junction, junction.second, base, pointB)) return false;
  } else if (const VyrEdge* const edge = VyrAs<VyrEdge>(base)) {
    curve = edge->GetCurve();
    // The track must contain the curve of the support edge, or its limits could not be converted
    // to that curve further down.
    if (!curve || !whole->IsContaining(curve) ||
        !EvalVertex(junction, junction.first, contact.GetTrackCell(), pointA) ||
        !EvalVertex(junction, junction.second, junction.second.GetTrack(), pointB)) {
      return false;
    }
  } else {
    return false;
  }

  double gap = pointA.DistanceTo(pointB);
  if (gap < junction.GetTolerance().GetResolution()) {
    if (IsTight(junction, gap)) return false;
    // The vertices coincide but the solutions do not, so their distance becomes the measure of
    // what is worth doing. IsTight was false, so the value exists.
    gap = *junction.GetGapOfSolutions(false);
  }
  const auto foot = junction.Project(pointA, curve, whole->ConvertLimits(GetSoundRange(junction, *whole), curve));
  if (!foot) return false;
  const bool isHealingNeeded = junction.IsHealingNeeded(foot->distance);
  // Refused when the end would travel too far for the gap, or too much of the gap would remain. On
  // a straight track with the vertex 4 away and its foot 3 from the old end, the gap is 5: 3 is
  // the travel and 4 the remainder.
  if (gap < kWorthwhile * pointB.DistanceTo(foot->point) || foot->distance > kWorthwhile * gap) {
    return junction.Refuse(isHealingNeeded);
  }
  // The empty first parameter stands for the vertex track, which has no place to move to.
  return junction.Settle({}, foot->param, isHealingNeeded);
}
