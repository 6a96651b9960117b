/*
 * Decides whether an edge fits the contacts of a nuplet by testing single cross-sections. For one
 * ratio along the tracks, ReadSection collects contact points and normals, a plane is laid through
 * them or taken from a circle, FindPassage gives the point where the edge crosses it, and
 * MeasureDistance compares that point with the contacts. The shorter overloads choose the ratios
 * and repeat the test. distance is both limit and result: a passage counts only when it is nearer
 * than the value passed in, which it then replaces, so callers must set it first.
 */
#include <algorithm>
#include <optional>

#include "CellGaps.h"
#include "RibDebugDisplay.h"
#include "VyrAs.h"
#include "VyrCircle.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrIntersectionCrvSur.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroActivateDebug.h"
#include "VyrMathLine.h"
#include "VyrPlane.h"
#include "VyrScratch.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibTool.h"

// Whether an edge of the model runs where the solution touches its rolling supports. The edge is met by planes across
// the nuplet, and compared with the contact points there.

namespace {

constexpr int kMatchingDebug = 15;
constexpr int kMaxRolling = 2;

// The solution on its rolling supports, in one cross-section. One support stands for both.
struct Section {
  // Entries from count on stay unset. The second contact is therefore read at count - 1, which
  // with one support is points[0] again.
  int count = 0;
  VyrCrvParam atTrack[kMaxRolling];
  bool isOnCurve[kMaxRolling] = {};
  bool isEvaluated[kMaxRolling] = {};
  VyrMathPoint points[kMaxRolling];
  VyrMathDirection normals[kMaxRolling];
  VyrSurParam params[kMaxRolling];

  bool IsComplete() const {
    return std::all_of(isEvaluated, isEvaluated + count, [](bool is) { return is; });
  }
  // Through the normals at both contacts.
  std::optional<VyrMathPlane> GetMeanPlane(double angularTolerance) const {
    VyrMathPlane plane;
    // Normals that are nearly parallel span no reliable plane, and a single support has just one
    // normal. Both cases give none, and the caller turns to the circle.
    const double angle = normals[0].GetAngleTo(normals[1]);
    const bool isWide = count == kMaxRolling && angle > angularTolerance;
    if (!isWide || !plane.Set(VyrMathPoint::Middle(points[0], points[1]), normals[0], normals[1])) return std::nullopt;
    return plane;
  }
};

// How far the edge passes from the contact points: from their line, and beyond its ends from them.
double MeasureDistance(const Section& section, const VyrMathPlane& plane, const VyrMathPoint& place, double resolution,
                       double limit) {
  const VyrMathPoint first = plane.Project(section.points[0]);
  const VyrMathPoint second = plane.Project(section.points[section.count - 1]);
  // Contacts that coincide, as with a single support, define no line, so the distance to the point
  // is taken.
  if (first.DistanceTo(second) <= resolution) return first.DistanceTo(place);
  const VyrMathLine line(first, second);
  const double distance = line.DistanceTo(place), along = line.GetParam(place);
  // The caller only asks whether the result is below limit, so what lies beyond the ends no longer
  // matters here.
  if (distance >= limit) return distance;
  // With contacts at (0, 0) and (10, 0), a place at (5, 4) gives 4. A place at (13, 4) lies at 1.3
  // along the line and 5 from the second contact, which gives 4 + 5 = 9.
  return distance + (along < 0 ? first.DistanceTo(place) : along > 1 ? second.DistanceTo(place) : 0);
}

// False where a rolling support has no track.
bool ReadSection(VyrTopRibNuplet& nuplet, double ratio, Section& section) {
  VyrTopRibTool& tool = *nuplet.GetTool();
  for (int k = 0; k < section.count; ++k) {
    const int support = tool.GetPosRolling(k + 1);
    const VyrCell* const track = nuplet.GetTrack(support);
    if (!track) return false;
    VyrCrvParam& at = section.atTrack[k];
    if (track->GetDimension() == 1) {
      VyrCrvParam start, end;
      // The ratio runs from the end at side -1 to the end at side 1, so 0.25 lies nearer to side
      // -1. A track that is a vertex has no such range and keeps the default parameter.
      nuplet.GetEndParam(-1, support, start), nuplet.GetEndParam(1, support, end);
      at.SetParam(ratio, start, end);
      section.isOnCurve[k] = true;
    }
    VyrMathVector normal;
    section.isEvaluated[k] =
        nuplet.EvalOnNuplet(support, at, &section.points[k], &normal, nullptr, nullptr, &section.params[k]);
    section.normals[k] = normal;
  }
  // A second pass, because the substitute direction needs both points: it leads from the middle of
  // the contacts to the one that could not be evaluated. A plane can then still be found, though
  // IsComplete stays false.
  for (int k = 0; k < section.count; ++k) {
    if (section.isEvaluated[k]) continue;
    section.normals[k] = section.points[k] - VyrMathPoint::Middle(section.points[0], section.points[section.count - 1]);
  }
  return true;
}

// Where the contacts tell no plane, that of the circle which the solution draws there.
std::optional<VyrMathPlane> FindPlaneOfCircle(VyrTopRibNuplet& nuplet, Section& section) {
  // Takes the first contact that lies on a track edge, since a vertex gives no parameter to draw a
  // section at. With one support, isOnCurve[1] is still false from its initial value.
  const int k = section.isOnCurve[0] ? 0 : 1;
  if (!section.isOnCurve[k]) return std::nullopt;
  // Below this level, two supports use the parameter of the second one, even when k is the first.
  const bool usesOwn =
      section.count == 1 || VyrIsAtLevel(nuplet.GetSoftwareConfiguration(), VyrKroVersionLevel_Fillet_R18SP5);
  VyrTopRibTool& tool = *nuplet.GetTool();
  try {
    VyrCurve* curve = nullptr;
    VyrCrvLimits limits;
    short orientation = 1;
    const bool found = nuplet.GetIsoparametricCurve(k + 1, section.atTrack[usesOwn ? k : 1], tool.GetPosRolling(1),
                                                    tool.GetPosRolling(section.count), curve, limits, orientation);
    const VyrScratch section2D(nuplet.GetFactory(), curve);
    const auto* const circle = VyrAs<VyrCircle>(curve);
    // Only a circle gives a plane here. With another curve or an error there is none, and the
    // cross-section does not match.
    if (found && circle) return circle->GetMathCircle().GetPlane();
  } catch (const VyrError&) {
  }
  return std::nullopt;
}

// Where the edge passes through the cross-section; none when it does not.
std::optional<VyrMathPoint> FindPassage(VyrTopRibNuplet& nuplet, VyrEdge& edge, const VyrMathPlane& plane,
                                        const Section& section) {
  VyrGeoFactory* const factory = nuplet.GetFactory();
  VyrSoftwareConfiguration* const configuration = nuplet.GetSoftwareConfiguration();
  const VyrCrvLimits limits = edge.GetLimits();
  const VyrScratch surface(factory, factory->CreatePlane(plane));
  VyrIntersectionCrvSur crossing(factory, configuration, edge.GetCurve(), surface.Get());
  crossing.SetLimits(limits);
  crossing.Run();
  // An edge that crosses the plane several times is judged by the first point found.
  if (crossing.GetNumberOfPoints() > 0) {
    crossing.BeginningPoint();
    return crossing.GetMathPoint(1);
  }
  if (crossing.GetNumberOfCurves() == 0) return std::nullopt;
  // The edge lies in the cross-section: it passes where it comes nearest.
  const VyrMathPoint target = VyrMathPoint::Middle(section.points[0], section.points[section.count - 1]);
  VyrCrvParam nearest;
  if (!VyrTopRibDistanceMin(factory, configuration, target, edge.GetCurve(), nearest, &limits, nullptr)) {
    return std::nullopt;
  }
  return edge.GetCurve()->EvalPoint(nearest);
}

}  // namespace

bool VyrTopRibNuplet::EdgeMatching(VyrEdge* edge, double& distance, double& unused, bool allowShifted) {
  // The strict test at several ratios comes first. The shifted test is a second chance, made at
  // ratio 0.5 only.
  if (EdgeMatching(edge, distance, unused)) return true;
  if (!allowShifted) return false;
  VyrMathBox box;
  double offset = 0;
  return EdgeMatching(edge, distance, unused, 0.5, box, offset, true);
}

bool VyrTopRibNuplet::EdgeMatching(VyrEdge* edge, double& distance, double& unused) {
  struct Try {
    double ratio, offset;
  };
  // The middle comes first and the ends last, as the first match stops the search. Each try also
  // notes in offset, with a sign, how far the middle of the edge lies from its plane.
  Try tries[] = {{0.5, 0}, {0.75, 0}, {0.25, 0}, {0.9, 0}, {0.1, 0}};
  // Shared by the tries below, so the bounding box of the edge is computed only while it is still
  // empty.
  VyrMathBox box;
  for (Try& one : tries) {
    if (EdgeMatching(edge, distance, unused, one.ratio, box, one.offset, false)) return true;
  }
  // Where the middle of the edge passes from one side of the cross-sections to the other.
  std::sort(std::begin(tries), std::end(tries), [](const Try& a, const Try& b) { return a.ratio < b.ratio; });
  for (int i = 1; i < 5; ++i) {
    const Try &a = tries[i - 1], &b = tries[i];
    // Offsets of opposite sign enclose the wanted section. An offset of 0 is passed over, as it is
    // also what a try leaves when it ends before its plane is known.
    if (a.offset * b.offset >= 0) continue;
    // Linear interpolation to offset 0: offsets -1 at ratio 0.25 and 3 at ratio 0.5 give (-0.5 -
    // 0.75) / -4 = 0.3125. The signs differ, so the divisor is not zero.
    const double ratio = (a.offset * b.ratio - b.offset * a.ratio) / (a.offset - b.offset);
    double offset = 0;
    // Only the first change of sign is followed, and its answer is final.
    return EdgeMatching(edge, distance, unused, ratio, box, offset, false);
  }
  return false;
}

bool VyrTopRibNuplet::EdgeMatching(VyrEdge* edge, double& distance, double&, double ratio, VyrMathBox& box,
                                   double& offset, bool allowShifted) {
  offset = 0;
  VyrGeoFactory* const factory = edge ? GetFactory() : nullptr;
  if (!edge || VyrIsMissing({factory})) return false;
  Section section;
  section.count = GetTool()->GetNbRollingSupp();
  // The arrays in Section hold two supports, so this must come before ReadSection fills them.
  if (section.count > kMaxRolling) throw QuillonInternalError(QuillonFault::BadSupport);
  if (section.count < 1) return false;

  if (!ReadSection(*this, ratio, section)) return false;
  std::optional<VyrMathPlane> plane = section.GetMeanPlane(factory->GetTolerance().GetAngularTolerance());
  if (!plane) plane = FindPlaneOfCircle(*this, section);
  if (!plane) return false;

  const VyrEdgeCurve* const curve = edge->GetCurve();
  if (VyrIsMissing({curve})) return false;
  VyrCrvParam middleParam;
  middleParam.SetParam(0.5, edge->GetLimits());
  VyrMathPoint middle = curve->EvalPoint(middleParam);
  offset = (middle - plane->GetOrigin()) * plane->GetNormal();

  if (box.IsEmpty()) edge->GetBoundingBox(box);
  std::optional<VyrMathPoint> place;
  // A plane that misses the box cannot meet the edge, which spares the intersection.
  if (box.IsIntersecting(*plane)) {
    place = FindPassage(*this, *edge, *plane, section);
    if (VyrKroActivateDebug* const debug = GetTopRibDebug(kMatchingDebug)) {
      ShowTrack(factory, debug, nullptr, nullptr);
      VyrKroActivateDebug::CheckPoint("Plan Moyen et Edge");
      ClearDebugGeometry(debugGeometries_);
    }
  }

  bool found = false;
  if (place) {
    const double measured = MeasureDistance(section, *plane, *place, factory->GetResolution(), distance);
    found = measured < distance;
    if (found) distance = measured;
  }
  // With a contact that could not be evaluated, the checks below would lack its data, so the
  // distance alone decides.
  if (!section.IsComplete()) return found;
  if (found) return CheckEdgeMatching(edge, *place, section.count, section.points, section.params, section.normals);
  // An edge that crosses the plane too far away is refused here. The shifted test is for an edge
  // with no passage through this cross-section.
  if (place || !allowShifted) return false;
  if (!CheckEdgeMatchingForShiftedTracks(edge, middle, section.count, section.points, section.params,
                                         section.normals)) {
    return false;
  }
  // Takes the larger distance from the middle of the edge to the contacts, but does not raise the
  // value passed in: with a limit of 2, a farthest of 5 leaves 2, and a farthest of 1 gives 1.
  const double farthest =
      std::max(middle.DistanceTo(section.points[0]), middle.DistanceTo(section.points[section.count - 1]));
  distance = std::min(distance, farthest);
  return true;
}
