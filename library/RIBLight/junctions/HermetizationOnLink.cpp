/*
 * Closes the gap between two tracks whose support cells differ, where the rib passes from one cell
 * to the next. As there is no common cell to compute on, places are compared in space and the
 * parameters belong to the curve of each track. The main function looks for the best meeting place
 * and settles it; only then is the vertex on a shared link edge moved to follow, and in one mode
 * the tracks may be settled once more towards it. If one track is only a vertex, the sibling
 * function moves the other track alone.
 */
#include "EvalAndDebug.h"
#include "JunctionEnds.h"
#include "RibCodes.h"
#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroVersionLevels.h"
#include "VyrPoint.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"
#include "VyrTopRibHermetization.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrVertex.h"

// Two tracks that should meet where the rib passes from one cell of a support to the next.

namespace {

VyrMathPoint GetPlaceOfVertex(const Junction& junction, const JunctionEnd& end) {
  VyrMathPoint point;
  VyrCell* const track = end.contact.GetTrackCell();
  // The track serves as both cell and support, since the two ends have no base cell in common.
  EvalOnCell(junction.GetConfiguration(), end.contact.GetEndVertex(), track, track, kEvalPoint, &point, nullptr, false);
  return point;
}

// The gap between the vertices; when these are one, that between the solutions. None when the tracks meet.
std::optional<double> GetGap(const Junction& junction, const VyrMathPoint& point1, const VyrMathPoint& point2,
                             bool alsoOnGuides) {
  const double resolution = junction.GetTolerance().GetResolution();
  std::optional<double> gap = point1.DistanceTo(point2);
  // Callers multiply the gap by kWorthwhile to judge a result, so a gap that is returned is at
  // least the resolution and not 0.
  if (*gap >= resolution) return gap;
  // The contact type is a set of flags, and both ends must carry kOnLink before the solutions are
  // compared.
  if (!junction.IsAtLevel(VyrKroVersionLevel_BlendRibbon_Hermetisation_3) ||
      !(junction.first.contact.GetContactType() & VyrSupContact::kOnLink) ||
      !(junction.second.contact.GetContactType() & VyrSupContact::kOnLink)) {
    return std::nullopt;
  }
  gap = junction.GetGapOfSolutions(alsoOnGuides);
  return gap && *gap >= resolution ? gap : std::nullopt;
}

// A place on each track, and how far they are apart.
struct Meeting {
  VyrCrvParam first, second;
  double rest;
};

// Both ends move half of the way, or one of them all of it, whatever brings them closer.
std::optional<Meeting> FindMeeting(const Junction& junction, const VyrMathPoint& point1, const VyrMathPoint& point2,
                                   double gap) {
  VyrEdgeCurve *const curve1 = junction.first.GetTrack()->GetCurve(), *const curve2 =
                                                                          junction.second.GetTrack()->GetCurve();
  VyrCrvParam start1, end1, start2, end2;
  if (VyrIsMissing({curve1, curve2}) || !junction.first.GetRange(curve1, start1, end1) ||
      !junction.second.GetRange(curve2, start2, end2)) {
    return std::nullopt;
  }
  // The feet are crossed: the vertex of the first track is projected onto the second, and the
  // other way round.
  const auto foot2 = junction.Project(point1, curve2, curve2->GetLimits());
  const auto foot1 = junction.Project(point2, curve1, curve1->GetLimits());
  if (!foot1 || !foot2) return std::nullopt;

  Meeting best;
  // Halfway between the old end and the foot: with end1 at 10 and foot1 at 14 the first track goes
  // to 12.
  best.first.SetParam(0.5, foot1->param, end1);
  best.second.SetParam(0.5, start2, foot2->param);
  // Kept apart from best, which may be replaced before the projections from the middle are made.
  const VyrCrvParam middle1 = best.first, middle2 = best.second;
  const VyrMathPoint place1 = curve1->EvalPoint(middle1), place2 = curve2->EvalPoint(middle2);
  best.rest = place1.DistanceTo(place2);
  // A move longer than the gap means that the foot lies on some other part of the curve.
  if (place1.DistanceTo(point1) > gap || place2.DistanceTo(point2) > gap) return std::nullopt;

  const double resolution = junction.GetTolerance().GetResolution(), enough = 0.01 * resolution;
  const bool isCurrent = junction.IsAtLevel(VyrKroVersionLevel_BlendRibbon_Hermetisation_3);
  // In newer models a gain below this margin does not count, so tiny differences cannot switch the
  // choice; older models take any gain.
  const double gain = isCurrent ? resolution * junction.GetTolerance().GetThreshold() : 0;
  // Of two other pairs the closer one, when it is better than the best.
  const auto improve = [&](const Meeting& a, const Meeting& b) {
    const Meeting& closer = a.rest < b.rest ? a : b;
    // Two candidates that are nearly equal are both dropped, which keeps the balanced solution.
    // With a margin of 0.01, rests of 0.05 and 0.02 beat a best of 0.04 through the second; 0.05
    // and 0.045 change nothing, even against 0.09.
    if (std::abs(a.rest - b.rest) > gain && best.rest - closer.rest > gain) best = closer;
  };
  // In byFirst the first track stays and the second goes all the way to its foot; in bySecond it
  // is the reverse. The rest is then simply the distance of the projection.
  const Meeting byFirst{end1, foot2->param, foot2->distance}, bySecond{foot1->param, start2, foot1->distance};
  // The order matters, as each step has to beat the best so far. Older models try the full moves
  // before the mixed ones, newer models after them.
  if (best.rest > enough && !isCurrent) improve(byFirst, bySecond);
  if (best.rest > enough) {
    // One track keeps its middle and the other looks for the nearest point between its old end and
    // its foot, so no end goes beyond the full move.
    const auto onSecond = junction.Project(place1, curve2, {start2, foot2->param});
    const auto onFirst = junction.Project(place2, curve1, {foot1->param, end1});
    if (onFirst && onSecond) {
      improve({middle1, onSecond->param, onSecond->distance}, {onFirst->param, middle2, onFirst->distance});
    }
    if (isCurrent) improve(byFirst, bySecond);
  }
  return best;
}

// The vertex on a link edge that both ends share.
struct LinkVertex {
  VyrEdge* edge = nullptr;
  VyrPointOnEdgeCurve* point = nullptr;
  VyrMathPoint place;

  // False when there is a common link edge on which the vertex has no place.
  bool Read(const JunctionEnd& first, const JunctionEnd& second) {
    VyrEdge* const link = VyrAs<VyrEdge>(first.contact.GetLinkCell());
    // No shared link edge is not a failure: the result is true and edge stays null, which callers
    // must test before they use the rest.
    if (!link || link != second.contact.GetLinkCell()) return true;
    VyrVertex* const vertex = first.contact.GetEndVertex();
    point = vertex ? vertex->GetPointOnEdge(link) : nullptr;
    if (VyrIsMissing({link->GetCurve(), point})) return false;
    edge = link;
    // Remembers where the vertex stood when it was read; MoveTo does not update it.
    place = point->GetMathPoint();
    return true;
  }
  void MoveTo(const JunctionFoot& foot) const {
    VyrCrvParam param = foot.param;
    // Needs a Read that has set edge, and a foot that was projected onto the curve of that edge.
    UpdatePoecWithParam(edge->GetCurve(), param, point, nullptr);
  }
};

// With the link vertex moved, the tracks may come closer to it.
void FollowLink(const Junction& junction, const VyrMathPoint& onLink, const VyrMathPoint& place1,
                const VyrMathPoint& place2, double distance1, double distance2) {
  VyrEdgeCurve *const curve1 = junction.first.GetTrack()->GetCurve(), *const curve2 =
                                                                          junction.second.GetTrack()->GetCurve();
  const auto foot1 = junction.Project(onLink, curve1, curve1->GetLimits());
  const auto foot2 = junction.Project(onLink, curve2, curve2->GetLimits());
  if (!foot1 || !foot2) return;
  const double rest = foot1->point.DistanceTo(foot2->point);
  // The second move must pay off twice: the tracks come together or clearly closer than before,
  // and both come clearly closer to the link vertex than they were to the link edge. Otherwise the
  // first settlement stands.
  if ((rest < junction.GetTolerance().GetResolution() || rest < kWorthwhile * place1.DistanceTo(place2)) &&
      foot1->distance < kWorthwhile * distance1 && foot2->distance < kWorthwhile * distance2) {
    junction.Settle(foot1->param, foot2->param, false);
  }
}

}  // namespace

bool ComputeHermetizationOnLink(VyrTopRib* rib1, int index1, int support1, int end1, VyrTopRib* rib2, int index2,
                                int support2, int end2, int mode) {
  Junction junction({rib1, index1, support1, end1}, {rib2, index2, support2, end2}, mode, index2);
  if (!junction.Read()) return false;
  const VyrSupContact &contact1 = junction.first.contact, &contact2 = junction.second.contact;
  const VyrCell *const track1 = contact1.GetTrackCell(), *const track2 = contact2.GetTrackCell();
  // Ends on the same base cell belong to the case of a common support.
  if (!track1 || !track2 || contact1.GetBaseCell() == contact2.GetBaseCell()) return false;
  if (!contact1.GetLinkCell() && !contact2.GetLinkCell() &&
      !junction.IsAtLevel(VyrKroVersionLevel_RibSweep_SupportExtrapolation)) {
    return false;
  }
  if (track1->GetDimension() + track2->GetDimension() == 1) {
    if (!junction.IsAtLevel(VyrKroVersionLevel_BlendRibbon_Hermetisation_3)) return false;
    // The vertex track has to come first, so the ends may be swapped, while index2 remains the
    // junction index.
    return track1->GetDimension() == 0 ? ComputeHermetizationOnLinkWithVertexTrack(rib1, index1, support1, end1, rib2,
                                                                                   index2, support2, end2, mode, index2)
                                       : ComputeHermetizationOnLinkWithVertexTrack(
                                             rib2, index2, support2, end2, rib1, index1, support1, end1, mode, index2);
  }
  // Two vertices, which pass the test for a sum of 1, end here, because FindMeeting needs a curve
  // on both sides.
  if (track1->GetDimension() != 1 || track2->GetDimension() != 1) return false;

  const VyrMathPoint point1 = GetPlaceOfVertex(junction, junction.first);
  const VyrMathPoint point2 = GetPlaceOfVertex(junction, junction.second);
  const std::optional<double> gap = GetGap(junction, point1, point2, false);
  const std::optional<Meeting> meeting = gap ? FindMeeting(junction, point1, point2, *gap) : std::nullopt;
  if (!meeting) return false;
  if (meeting->rest > kWorthwhile * *gap) {
    const VyrTolerance& tolerance = junction.GetTolerance();
    // These sections do not use the usual healing limit: any rest above resolution plus length
    // tolerance is reported as in need of healing.
    const bool isStrict = junction.first.nuplet->GetMacroTool()->IsFilletG2SectionType();
    return junction.Refuse(isStrict ? meeting->rest > tolerance.GetResolution() + tolerance.GetLengthTolerance()
                                    : junction.IsHealingNeeded(meeting->rest));
  }
  const VyrMathPoint place1 = junction.first.GetTrack()->GetCurve()->EvalPoint(meeting->first);
  const VyrMathPoint place2 = junction.second.GetTrack()->GetCurve()->EvalPoint(meeting->second);
  // The tracks are settled before the link vertex is touched, so a refusal leaves that vertex
  // where it was.
  if (!junction.Settle(meeting->first, meeting->second, junction.IsHealingNeeded(meeting->rest))) return false;

  LinkVertex link;
  if (!link.Read(junction.first, junction.second)) return false;
  if (!link.edge) return true;
  const auto foot1 = junction.Project(place1, link.edge->GetCurve(), link.edge->GetLimits());
  const auto foot2 = junction.Project(place2, link.edge->GetCurve(), link.edge->GetLimits());
  // The tracks have already been settled, so the result is true even if the link vertex cannot
  // follow.
  if (!foot1 || !foot2) return true;
  // The foot nearer to the old place wins, so the vertex moves as little as possible: at 0.2 and
  // 0.5 away the first is taken, and a tie goes to the second.
  const JunctionFoot& chosen =
      foot2->point.DistanceTo(link.place) > foot1->point.DistanceTo(link.place) ? *foot1 : *foot2;
  link.MoveTo(chosen);
  // If the chosen track already passes the link edge within the resolution, a second move could
  // gain nothing.
  if (mode == 0 && chosen.distance > junction.GetTolerance().GetResolution() &&
      junction.IsAtLevel(VyrKroVersionLevel_Parallel_Hermetisation)) {
    FollowLink(junction, chosen.point, place1, place2, foot1->distance, foot2->distance);
  }
  return true;
}

bool ComputeHermetizationOnLinkWithVertexTrack(VyrTopRib* ribA, int indexA, int supportA, int endA, VyrTopRib* ribB,
                                               int indexB, int supportB, int endB, int mode, int junctionIndex) {
  Junction junction({ribA, indexA, supportA, endA}, {ribB, indexB, supportB, endB}, mode, junctionIndex);
  if (!junction.Read()) return false;
  const VyrSupContact& contact = junction.first.contact;
  VyrVertex* const vertex = contact.GetEndVertex();
  VyrEdge* const track = junction.second.GetTrack();
  if (!VyrAs<VyrVertex>(contact.GetTrackCell()) || !track || !vertex || !contact.GetBaseCell() ||
      !junction.second.contact.GetEndVertex()) {
    return false;
  }
  // The place on the track is only a first value. On a face it is replaced by the place on the
  // surface, if the point has one or one can be computed; otherwise it stays.
  VyrMathPoint pointA = GetPlaceOfVertex(junction, junction.first);
  if (VyrFace* const face = VyrAs<VyrFace>(contact.GetBaseCell())) {
    VyrSurParam at;
    if (VyrIsMissing({face->GetSurface()})) return false;
    if (vertex->GetPoint()->GetSurParamOn(face->GetSurface(), at) ||
        GetGeometryOn(junction.GetConfiguration(), face, contact.GetTrackCell(), vertex, at)) {
      pointA = face->GetSurface()->EvalPoint(at);
    }
  }
  const VyrMathPoint pointB = GetPlaceOfVertex(junction, junction.second);
  // Unlike the case of two edge tracks, the comparison of the solutions takes in the guides here.
  const std::optional<double> gap = GetGap(junction, pointA, pointB, true);
  VyrEdgeCurve* const curve = track->GetCurve();
  if (!gap || VyrIsMissing({curve})) return false;
  const auto foot = junction.Project(pointA, curve, curve->GetLimits());
  if (!foot) return false;
  const bool isHealingNeeded = junction.IsHealingNeeded(foot->distance);
  // The end may neither travel too far for the gap it closes nor leave too much of it open.
  if (*gap < kWorthwhile * pointB.DistanceTo(foot->point) || foot->distance > kWorthwhile * *gap) {
    return junction.Refuse(isHealingNeeded);
  }
  // Only the second end gets a parameter, as the vertex track cannot slide.
  if (!junction.Settle({}, foot->param, isHealingNeeded)) return false;

  LinkVertex link;
  if (!link.Read(junction.first, junction.second)) return false;
  if (!link.edge) return true;
  const auto footA = junction.Project(pointA, link.edge->GetCurve(), link.edge->GetLimits());
  const auto footB = junction.Project(pointB, link.edge->GetCurve(), link.edge->GetLimits());
  // Both feet are needed for a choice; without them the link vertex stays, and the settled track
  // still counts as a success.
  if (footA && footB) {
    link.MoveTo(footA->point.DistanceTo(link.place) < footB->point.DistanceTo(link.place) ? *footA : *footB);
  }
  return true;
}
