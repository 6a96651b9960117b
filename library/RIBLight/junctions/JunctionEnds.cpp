/*
 * Reads the two rib ends that meet at a junction, measures how far apart they are, and writes an
 * agreed position back to the model. Junction::Read has to succeed first, because it fills the
 * nuplet and contact of both ends, which the other methods use without testing. Positions travel
 * as curve parameters and are converted whenever they pass from one curve to another, an unset
 * parameter meaning that there is none. Settle then either moves the end vertices or stores
 * connexion data on the second rib, depending on mode_, while Refuse stores a failure instead.
 */
#include "JunctionEnds.h"

#include "CellGaps.h"
#include "RibCodes.h"
#include "RibVersionSwitches.h"
#include "VyrAs.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrMacroPoint.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrTopRib.h"
#include "VyrTopRibHermetization.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrVertex.h"

namespace {

// Where the solution ends on the support when it ends at a border of its reference support.
std::optional<VyrMathPoint> GetEndOfSolution(const JunctionEnd& end) {
  const int reference = end.nuplet->GetMacroTool()->GetRefSupport();
  VyrCrvParam onReference, param;
  // The reference support has to end on a link; otherwise there is no border whose position could
  // be carried over to the other support.
  if (!(end.nuplet->ReadContactType(end.side, reference) & VyrSupContact::kOnLink) ||
      !end.nuplet->GetEndParam(end.side, reference, onReference)) {
    return std::nullopt;
  }
  VyrTopRibGeoNuplet& solution = *end.nuplet->GetGeoNuplet();
  if (!solution.GetTrackDimension(end.support - 1)) return std::nullopt;
  // Supports count from 1 but the tracks of the solution from 0, hence the subtractions: support 2
  // is track 1.
  solution.GetPointOnTrack(reference - 1, onReference, end.support - 1, param);
  const VyrCurve* const track = VyrTopRibObject::ConvertToCurve(solution.GetTrack(end.support - 1));
  if (VyrIsMissing({track})) return std::nullopt;
  return track->EvalPoint(param);
}

// The parameter on a curve that a point names, which may itself hold several.
VyrCrvParam ConvertThrough(const VyrEdgeCurve& from, const VyrCrvParam& param, const VyrCurve* to) {
  // The direct conversion comes first. Only if it fails and the target is itself an edge curve
  // does the loop go through a member curve that both share, stopping at the first that works.
  VyrCrvParam converted = from.ConvertParam(param, to);
  const VyrEdgeCurve* const whole = VyrAs<VyrEdgeCurve>(to);
  for (int i = 1; converted.IsUnset() && whole && i <= from.GetNbCurves(); ++i) {
    if (!whole->IsContaining(from.GetCurve(i))) continue;
    converted = whole->ConvertParam(from.ConvertParam(param, from.GetCurve(i)), whole);
  }
  return converted;
}

}  // namespace

// ---- One end

VyrEdge* JunctionEnd::GetTrack() const {
  return VyrAs<VyrEdge>(contact.GetTrackCell());
}

// Start belongs to side -1 and end to side 1, so the range follows the nuplet and not necessarily
// the curve. The track must be an edge, and on failure the outputs may already be overwritten.
bool JunctionEnd::GetRange(const VyrCurve* curve, VyrCrvParam& start, VyrCrvParam& end) const {
  const VyrEdgeCurve* const along = GetTrack()->GetCurve();
  if (!along || !nuplet->GetEndParam(-1, support, start) || !nuplet->GetEndParam(1, support, end)) return false;
  start = along->ConvertParam(start, curve);
  end = along->ConvertParam(end, curve);
  return !start.IsUnset() && !end.IsUnset();
}

bool JunctionEnd::GetVertexParam(const VyrCurve* curve, VyrCrvParam& param) const {
  const VyrEdge* const track = GetTrack();
  const VyrVertex* const vertex = contact.GetEndVertex();
  if (!vertex || !vertex->GetParamOnEdge(track, param)) return false;
  param = track->GetCurve()->ConvertParam(param, curve);
  return !param.IsUnset();
}

// Expresses a parameter given on one of the track's curves on the edge curve as a whole. Unset
// stays unset, which Settle relies on to tell which sides have a value.
VyrCrvParam JunctionEnd::ToTrack(const VyrCrvParam& param) const {
  return param.IsUnset() ? param : GetTrack()->GetCurve()->ConvertParam(param, GetTrack()->GetCurve());
}

bool JunctionEnd::MoveVertex(const VyrCrvParam& param) const {
  VyrEdge* const track = GetTrack();
  VyrVertex* const vertex = contact.GetEndVertex();
  VyrPointOnEdgeCurve* const point = vertex && track ? vertex->GetPointOnEdge(track) : nullptr;
  if (VyrIsMissing({point})) return false;
  VyrCrvParam at = ToTrack(param);
  return UpdatePoecWithParam(track->GetCurve(), at, point, nullptr);
}

// Rewrites the pairs of a point so that they all name the same position, keeping to the curves it
// already has. The result tells only whether this point was updated, not the others of the macro
// point.
bool UpdatePoecWithParam(VyrEdgeCurve* edgeCurve, VyrCrvParam& param, VyrPointOnEdgeCurve* point,
                         VyrMacroPoint* macroPoint) {
  if (VyrIsMissing({edgeCurve, point})) return false;
  VyrListPtrVyrCurve curves;
  VyrRawColl<VyrCrvParam> params;
  for (int i = 0; i < point->GetNbPairs(); ++i) {
    VyrCurve* curve = nullptr;
    VyrCrvParam present;
    point->GetPair(i, curve, present);
    // A curve is taken once even if several pairs name it, since curves and params must stay
    // parallel lists.
    if (VyrIsMissing({curve}) || curves.Locate(curve)) continue;
    const VyrCrvParam converted = ConvertThrough(*edgeCurve, param, curve);
    if (converted.IsUnset()) continue;
    curves.Append(curve);
    params.Append(converted);
  }
  // If no curve could be converted, the point keeps its old pairs rather than losing them all.
  if (curves.Size()) point->SetPairs(curves, params, edgeCurve);
  VyrEdgeCurve* const merged = edgeCurve->GetContainingCurve();
  for (int i = 1; macroPoint && merged && i <= macroPoint->GetNbPoints(); ++i) {
    auto* const other = VyrAs<VyrPointOnEdgeCurve>(macroPoint->GetPoint(i));
    if (!other || other == point || other->GetEdgeCurve() != merged) continue;
    VyrCrvParam onMerged = merged->ConvertParam(param, merged);
    // Passing no macro point ends the recursion after one level.
    if (!onMerged.IsUnset()) UpdatePoecWithParam(merged, onMerged, other, nullptr);
  }
  return curves.Size() != 0;
}

// ---- Both ends

bool Junction::Read() {
  if (VyrIsMissing({first.rib, second.rib})) return false;
  // Both nuplets are set before any support is checked, so they are filled even when a bad support
  // makes Read fail.
  for (JunctionEnd* const end : {&first, &second}) end->nuplet = end->rib->GetNuplet(end->index);
  for (JunctionEnd* const end : {&first, &second}) {
    if (end->support < 1 || end->support > end->nuplet->GetDimension()) {
      VyrKronull();
      return false;
    }
    end->nuplet->GetSupContact(end->side, VyrTopRibPropagationNormal, end->support, &end->contact);
  }
  return true;
}

VyrSoftwareConfiguration* Junction::GetConfiguration() const {
  return first.nuplet->GetMacroTool()->GetSoftwareConfiguration();
}

VyrGeoFactory* Junction::GetFactory() const {
  return first.rib->GetFactory();
}

const VyrTolerance& Junction::GetTolerance() const {
  const VyrGeoFactory* const factory = GetFactory();
  return factory ? factory->GetTolerance() : VyrGetDefaultTolerance();
}

bool Junction::IsAtLevel(int level) const {
  return VyrIsAtLevel(GetConfiguration(), level);
}

bool Junction::IsHealingNeeded(double rest) const {
  // The comparison is strict. With a resolution of 0.001 and a length tolerance of 0.01, a rest of
  // 0.012 needs no healing but 0.013 does.
  return rest > 2 * GetTolerance().GetResolution() + GetTolerance().GetLengthTolerance();
}

std::optional<JunctionFoot> Junction::Project(const VyrMathPoint& point, VyrCurve* curve,
                                              const VyrCrvLimits& limits) const {
  JunctionFoot foot;
  if (!VyrTopRibDistanceMin(GetFactory(), GetControlledConfiguration_R19SP4Deployment(GetConfiguration()), point, curve,
                            foot.param, &limits, nullptr)) {
    return std::nullopt;
  }
  foot.point = curve->EvalPoint(foot.param);
  foot.distance = foot.point.DistanceTo(point);
  // A foot farther away than the model size is treated as no foot at all.
  if (foot.distance > GetTolerance().GetModelSize()) return std::nullopt;
  return foot;
}

std::optional<double> Junction::GetGapOfSolutions(bool alsoOnGuides) const {
  bool isReference = true;
  for (const JunctionEnd* const end : {&first, &second}) {
    VyrTopRibMacroTool* const macroTool = end->nuplet->GetMacroTool();
    if (VyrIsMissing({macroTool})) return std::nullopt;
    const int reference = macroTool->GetRefSupport();
    if (!alsoOnGuides && macroTool->GetSupportType(reference) == kGuideSupport) return std::nullopt;
    // Stays true only if both ends lie on their reference supports, where there is nothing to
    // compare. With reference 1 on both sides, supports 1 and 1 give no gap, while 1 and 2 are
    // measured.
    isReference = isReference && reference == end->support;
  }
  if (isReference) return std::nullopt;
  const std::optional<VyrMathPoint> point1 = GetEndOfSolution(first);
  const std::optional<VyrMathPoint> point2 = point1 ? GetEndOfSolution(second) : std::nullopt;
  if (!point2) return std::nullopt;
  return point1->DistanceTo(*point2);
}

bool Junction::Settle(const VyrCrvParam& onFirst, const VyrCrvParam& onSecond, bool isHealingNeeded) const {
  if (mode_ == 0) {
    // The first move is made before the return, so the second vertex is moved even when the first
    // fails.
    const bool isFirstMoved = onFirst.IsUnset() || first.MoveVertex(onFirst);
    return (onSecond.IsUnset() || second.MoveVertex(onSecond)) && isFirstMoved;
  }
  if (!IsOnOneSupport()) return true;
  // The nuplet that starts at the junction may be either of the two.
  const bool isTurned = first.index == index_ && second.index != index_;
  const VyrCrvParam before = isTurned ? second.ToTrack(onSecond) : first.ToTrack(onFirst);
  const VyrCrvParam after = isTurned ? first.ToTrack(onFirst) : second.ToTrack(onSecond);
  // Bit 1 stands for a value before the junction and bit 2 for one after it: both give 3, only the
  // later one gives 2, none gives 0.
  const int which = (before.IsUnset() ? 0 : 1) | (after.IsUnset() ? 0 : 2);
  second.rib->SetConnexionData(index_, second.support, before, after, which, isHealingNeeded);
  return true;
}

bool Junction::Refuse(bool isHealingNeeded) const {
  if (mode_ != 0 && IsOnOneSupport()) {
    // The code -1 cannot be confused with the 0 to 3 that Settle stores.
    second.rib->SetConnexionData(index_, second.support, {}, {}, -1, isHealingNeeded);
  }
  return false;
}
