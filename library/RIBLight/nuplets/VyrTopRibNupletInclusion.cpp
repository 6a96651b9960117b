/*
 * Finds where given points lie on the tracks of a nuplet, and uses this to make it begin or end in
 * a contact. IsPointIncludedOnTrack gives the candidate places on one support; PutEndFirst and
 * SolveUnknownParam then settle supports with several places, the latter from a reference support.
 * IncludeContact runs these steps over the supports, with tolerances widened by ContactGaps,
 * orients the solution if its sense is open, and evens out places that lie apart. Only then does
 * it set the end vertices and put them on the tracks.
 */
#include <numeric>

#include "TopoUtilitiesForLight.h"
#include "TrackParams.h"
#include "VertexGaps.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrInclusionPtCrv.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrMassProperties1D.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibTool.h"
#include "VyrVertex.h"
#include "VyrXParam.h"

// Points that are looked for on the tracks of a nuplet, and contacts in which it begins or ends.

namespace {
// Bound on the cosine in OrientByInitDirection: at or below it the direction counts as across the
// track and leaves the sense open.
constexpr double kSameDirection = 0.0087266463;

VyrCurve* GetTrackCurve(VyrTopRibGeoNuplet& solution, int support) {
  return solution.GetTrackDimension(support - 1) == 1 ? VyrAs<VyrCurve>(solution.GetTrack(support - 1)) : nullptr;
}

// Where the points count: from one end of the track to the other.
VyrCrvLimits GetTrackLimits(VyrTopRibNuplet& nuplet, int support, const VyrCurve* track, const VyrCurve* on,
                            bool useEndParams) {
  // Index 0 is for side -1 and index 1 for side 1.
  VyrCrvParam ends[2];
  if (useEndParams) {
    for (const int side : {-1, 1}) {
      VyrCurve* curve = nullptr;
      nuplet.GetEndParam(side, support, ends[side == 1], &curve);
      // Each end may come on a curve of its own, so both are first brought to the track and only
      // then to the curve that is searched.
      if (curve) ends[side == 1] = ConvertTrackParam(ends[side == 1], curve, track);
    }
  } else {
    nuplet.GetGeoNuplet()->GetParamsForInclusionTest(support - 1, ends[0], ends[1]);
  }
  for (VyrCrvParam& end : ends) end = ConvertTrackParam(end, track, on);
  // The searched curve may run against the track: ends converted to 7 and 2 become the limits 2 to
  // 7.
  if (ends[1] < ends[0]) std::swap(ends[0], ends[1]);
  return VyrCrvLimits(ends[0], ends[1]);
}

// A parameter that lies a little beyond an end of the solution moves to that end; one farther out is refused.
bool PutInsideLimits(VyrTopRibGeoNuplet& solution, int orientation, VyrCrvParam& param, const VyrCurve* curve,
                     int support, double tolerance) {
  VyrCurve* const track = GetTrackCurve(solution, support);
  if (VyrIsMissing({track})) return false;
  const auto* const edgeCurve = VyrAs<const VyrEdgeCurve>(track);
  // Sense of the track relative to the curve on which param is given; it matters only when the two
  // differ.
  const int onCurve = edgeCurve && track != curve ? edgeCurve->GetOrientation(curve) : 1;
  // An orientation that is still open counts as forwards.
  const int along = orientation == -1 ? -1 : 1;
  const int sense = along * (solution.GetTrackOrientation(support - 1) == -1 ? -1 : 1) * (onCurve == -1 ? -1 : 1);
  for (const int side : {-1, 1}) {
    // An end that the solution does not know sets no limit on its side.
    const VyrCrvParam* const known = solution.GetEndParam(support - 1, side * along);
    if (!known) continue;
    const VyrCrvParam end = ConvertTrackParam(*known, track, curve);
    const double speed = curve->EvalFirstDerivative(param).Norm();
    // The speed turns the parameter difference into a length, positive when the place lies outside
    // on this side. With parameter 10.2, end 10, speed 0.05, sense 1 and side 1 it is 0.01: a
    // tolerance of 0.02 moves the place to 10, one of 0.001 refuses it.
    const double beyond = (param.GetParam() - end.GetParam()) * speed * sense * side;
    if (beyond > tolerance) return false;
    if (beyond > 0) param = end;
  }
  return true;
}

// Whether a place on the curve is the end that the solution has on this side of a nuplet.
bool IsAtEnd(VyrTopRibGeoNuplet& solution, int side, int support, const VyrCurve& curve, const VyrCrvParam& at,
             double tolerance) {
  const VyrCurve* const track = GetTrackCurve(solution, support);
  if (!track) return false;
  VyrCrvParam ends[2];
  solution.GetParamsForInclusionTest(support - 1, ends[0], ends[1]);
  const bool isTurned = solution.GetCommonTrackOrientation() == -1;
  // A common orientation of -1 exchanges the ends, so side 1 then means index 0.
  const VyrCrvParam end = ConvertTrackParam(ends[(side == 1) != isTurned], track, &curve);
  // A length estimated from the speed at the place, which holds for the short distances compared
  // here.
  return std::abs(end.GetParam() - at.GetParam()) * curve.EvalFirstDerivative(at).Norm() <= tolerance;
}
}  // namespace

// Recognises a closed track whose one point was found at both ends, and puts the end on the given
// side first. Any other number of places than two is left alone. The two may have been exchanged
// even when the answer is false.
bool PutEndFirst(VyrTopRibGeoNuplet& solution, int side, int support, const VyrCurve& curve,
                 std::vector<VyrCrvParam>& found, double tolerance) {
  if (found.size() != 2) return false;
  if (IsAtEnd(solution, side, support, curve, found[1], tolerance)) std::swap(found[0], found[1]);
  return IsAtEnd(solution, side, support, curve, found[0], tolerance) &&
         IsAtEnd(solution, -side, support, curve, found[1], tolerance);
}

// The point has to carry a surface parameter if the support is a face and a curve parameter if it
// is an edge. The count is the number of places found, param is the first of them, and curve is
// the one they are measured on; it stays null for a track that is a point.
VyrTopRibNuplet::Inclusion VyrTopRibNuplet::IsPointIncludedOnTrack(VyrXParam& point, int support, double tolerance,
                                                                   bool useEndParams) {
  CheckSupportIndex(support);
  VyrSoftwareConfiguration* const configuration = GetSoftwareConfiguration();
  Inclusion result;
  if (!geoNuplet_) {
    // Without a solution the result is empty either way; the level decides only whether VyrKronull
    // is called.
    if (!VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_R19SP3)) VyrKronull();
    return result;
  }
  VyrGeometry* const track = geoNuplet_->GetTrack(support - 1);
  VyrCell* const cell = GetSupp(support)->GetSuppCell();
  if (VyrIsMissing({track, cell})) return result;
  const auto* const face = VyrAs<VyrFace>(cell);
  const auto* const edge = VyrAs<VyrEdge>(cell);
  if (!face && !edge) return result;
  const int dimension = geoNuplet_->GetTrackDimension(support - 1);

  VyrMathPoint place;
  // The position in space is needed only for comparison with a point or a search along a space
  // curve; on a face the search runs in surface parameters.
  if (edge || dimension == 0) {
    place =
        face ? face->GetSurface()->EvalPoint(*point.GetSurParam()) : edge->GetCurve()->EvalPoint(*point.GetCrvParam());
  }
  if (dimension == 0) {
    const auto* const end = VyrAs<VyrPoint>(track);
    // Squared distances are compared, so a point at exactly the tolerance is already outside.
    result.count = end && place.SquareDistanceTo(end->GetMathPoint()) < tolerance * tolerance;
    return result;
  }
  auto* const curve = VyrAs<VyrCurve>(track);
  if (dimension != 1 || !curve) return result;

  if (face) {
    auto* const edgeCurve = VyrAs<VyrEdgeCurve>(curve);
    VyrPCurve* const pcurve = edgeCurve ? edgeCurve->GetPCurve(face->GetSurface()) : VyrAs<VyrPCurve>(curve);
    // The track of a face has to have a parameter curve on that very surface, as the surface
    // parameter of the point means nothing on another one.
    if (!pcurve || pcurve->GetSurface() != face->GetSurface()) throw QuillonInternalError(QuillonFault::NoSolution);
    result.curve = pcurve;
    const std::unique_ptr<VyrInclusionPtCrv> inclusion(
        VyrCreateInclusion(GetFactory(), configuration, *point.GetSurParam(), pcurve, tolerance));
    inclusion->SetLimits(GetTrackLimits(*this, support, curve, pcurve, useEndParams));
    inclusion->Run();
    for (inclusion->BeginningPoint(); inclusion->NextPoint();) result.found.push_back(inclusion->GetCurveParam());
  } else {
    result.curve = curve;
    // The track is the support's own curve, so the parameter is the place and no search is needed.
    if (edge->GetCurve() == curve) {
      result.found.push_back(*point.GetCrvParam());
    } else {
      const std::unique_ptr<VyrInclusionPtCrv> inclusion(
          VyrCreateInclusion(GetFactory(), configuration, place, curve, tolerance));
      if (VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_NewNotches_Two)) {
        const VyrCrvLimits limits = GetTrackLimits(*this, support, curve, curve, useEndParams);
        VyrMassProperties1D measure(configuration, curve);
        // A track no longer than the resolution has no stretch to search; the result then has a
        // curve but a count of 0.
        const bool isTooShort = VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_R19SP4) &&
                                std::abs(measure.GetRoughLengthFromParams(limits.GetLow(), limits.GetHigh())) <=
                                    GetFactory()->GetResolution();
        if (isTooShort) return result;
        inclusion->SetLimits(limits);
      }
      inclusion->Run();
      for (inclusion->BeginningPoint(); inclusion->NextPoint();) result.found.push_back(inclusion->GetCurveParam());
    }
    // On an edge the first place is checked against the ends of the solution and moved to an end
    // if it lies just beyond. If it is refused, the others are dropped with it.
    const bool isInside = !result.found.empty() && PutInsideLimits(*geoNuplet_, ComputeConventionalOrientation(),
                                                                   result.found.front(), curve, support, tolerance);
    if (!isInside) result.found.clear();
  }
  result.count = static_cast<int>(result.found.size());
  if (result.count) result.param = result.found.front();
  return result;
}

// Supports with two or more places get the one that corresponds to the reference: with counts 1,
// 2, 1 and reference 1 only the second is computed. Its curve then becomes the track of the
// solution, which matters because param is valid only there. A count of 0 makes the answer false,
// but the rest is still solved.
bool VyrTopRibNuplet::SolveUnknownParam(std::vector<Inclusion>& inclusions, int reference) {
  if (!geoNuplet_ || reference < 1 || reference > static_cast<int>(inclusions.size())) return false;
  const Inclusion& known = inclusions[reference - 1];
  // The reference place may be on a parameter curve of a face, while the solution is asked on its
  // own track.
  VyrCrvParam from = ConvertTrackParam(known.param, known.curve, GetTrackCurve(*geoNuplet_, reference));
  bool isSolved = true;
  for (int i = 1; i <= static_cast<int>(inclusions.size()); ++i) {
    Inclusion& inclusion = inclusions[i - 1];
    if (inclusion.count == 0) isSolved = false;
    if (inclusion.count < 2) continue;
    geoNuplet_->GetPointOnTrack(reference - 1, from, i - 1, inclusion.param);
    inclusion.curve = GetTrackCurve(*geoNuplet_, i);
  }
  return isSolved;
}

// ---- Contacts in which the nuplet begins or ends

// Contact points that lie apart on the solution. Supports that only follow take the place of those that are linked.
void VyrTopRibNuplet::ManageErrorOnInclusion(const VyrSupContact* contacts, std::vector<Inclusion>& inclusions,
                                             int reference, int side) {
  VyrTopRibGeoNuplet& solution = *GetGeoNuplet();
  const bool isHermetic = VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_BlendRibbon_Hermetisation_3);
  // From the level on, a link counts only if the contact says so and the link is another cell than
  // the support itself.
  const auto isLinked = [&](int i) {
    const VyrCell* const link = contacts[i - 1].GetLinkCell();
    if (!isHermetic) return link != nullptr;
    return (contacts[i - 1].GetContactType() & VyrSupContact::kOnLink) && link != GetSupp(i)->GetSuppCell();
  };
  const auto takesPart = [&](int i) { return inclusions[i - 1].count == 1 && inclusions[i - 1].curve; };
  const auto isFollowing = [&](int i) { return takesPart(i) && (GetSupp(i)->GetSupportType() & 1); };
  const auto getOnTrack = [&](int i) {
    return ConvertTrackParam(inclusions[i - 1].param, inclusions[i - 1].curve, GetTrackCurve(solution, i));
  };

  // Places on different tracks cannot be compared directly, so each is carried to the reference
  // track, where low and high enclose them.
  VyrCrvParam low = getOnTrack(reference), high = low, last = low, onLinked;
  int linked = 0, following = 0;
  for (int i = 1; i <= GetDimension(); ++i) {
    if (!takesPart(i)) continue;
    VyrCrvParam at = getOnTrack(i);
    try {
      solution.GetPointOnTrack(i - 1, at, reference - 1, last);
    } catch (const VyrError&) {
      // Nothing has been changed so far, so the inclusions stay as they were found.
      return;
    }
    if (i == 1) low = high = last;
    if (last < low) {
      low = last;
    } else if (last > high) {
      high = last;
    }
    following += isFollowing(i);
    if (!isLinked(i)) continue;
    ++linked;
    onLinked = i == reference ? at : last;
  }
  // Places that coincide on the reference track need no correction, and without a side there is no
  // outermost one.
  if (side == 0 || solution.IsEqual(low, reference - 1, high, reference - 1)) return;

  const int orientation = solution.GetCommonTrackOrientation();
  VyrCrvParam target = last;
  if (linked == 1) {
    // A single linked support decides. Otherwise the outermost place on this side is taken: from 2
    // to 5 with orientation -1 and side 1 the product is -1, so the target is 2. With an open
    // orientation it is the last place computed.
    target = onLinked;
  } else if (orientation != 2) {
    target = orientation * side == 1 ? high : low;
  }
  // Without a single linked support the correction is made only if as many supports follow as are
  // linked.
  if (linked != 1 && following != linked) return;
  for (int i = 1; i <= GetDimension(); ++i) {
    if (!isFollowing(i) || isLinked(i)) continue;
    inclusions[i - 1].curve = GetTrackCurve(solution, i);
    if (i == reference) {
      inclusions[i - 1].param = target;
    } else {
      // The target is on the reference track and has to be carried to each other track; the
      // reference takes it directly.
      solution.GetPointOnTrack(reference - 1, target, i - 1, inclusions[i - 1].param);
    }
  }
}

namespace {
// Gaps of the vertices of contacts, which widen the search around them.
class ContactGaps {
public:
  ContactGaps(VyrTopRibNuplet& nuplet, int contact, const VyrSupContact* contacts, double tolerance)
      : nuplet_(nuplet),
        contacts_(contacts),
        configuration_(nuplet.GetSoftwareConfiguration()),
        resolution_(nuplet.GetFactory()->GetResolution()),
        isMeasured_(VyrIsAtLevel(configuration_, VyrKroVersionLevel_Rib_Relim_GestionInitExit)),
        isBySupport_(VyrIsAtLevel(configuration_, VyrKroVersionLevel_Rib_GestionInitExitGap)),
        gaps_(nuplet.GetDimension()),
        tolerances_(nuplet.GetDimension(), tolerance) {
    // Below this level the gaps stay 0 and the given tolerance applies to each support.
    if (!isMeasured_) return;
    VyrBody* const body = nuplet.GetCreationBody();
    for (int i = 1; i <= nuplet.GetDimension(); ++i) {
      // Beyond a joined edge the solution begins where the face does: no track lies in the gap, whichever way ribs run.
      const VyrCell* const link = contacts[i - 1].GetLinkCell();
      if (isBySupport_ && VyrAs<const VyrEdge>(link) && link != nuplet.GetSupp(i)->GetSuppCell()) continue;
      double& gap = gaps_[i - 1];
      ComputeGapOnVertex(configuration_, GetVertex(i), body, gap, GetShell(i), nullptr);
      // On this support the vertex may lie beyond all places that its own edges know.
      VyrXParam* const param = nuplet.GetTool()->GetContactXParam(contact, i);
      const auto* const face = VyrAs<VyrFace>(nuplet.GetSupp(i)->GetSuppCell());
      // A second measurement from the place on the face is made only where the vertex already has
      // a gap that counts.
      if (gap >= resolution_ && face && param && !param->IsEmpty()) {
        VyrMathPoint place = face->GetSurface()->EvalPoint(*param->GetSurParam());
        ComputeGapOnVertex(configuration_, GetVertex(i), place, body, gap, GetShell(i));
      }
      if (gap < resolution_) continue;
      // The search reaches at least over the gap: tolerance 0.001, resolution 0.001 and gap 0.01
      // give 0.011. Smaller gaps than the resolution leave the given tolerance.
      tolerances_[i - 1] = std::max(tolerance, resolution_ + gap);
    }
    Trace();
  }

  double GetTolerance(int i) const { return tolerances_[i - 1]; }
  // The place found is not beside the vertex, for all its gap.
  bool IsTooFar(int i, const VyrCurve* curve, const VyrCrvParam& at) const {
    // The widened tolerance may also catch a place elsewhere around the vertex, so the gap is
    // measured again from the place found. With gap 0.01 and resolution 0.001, a value of 0.0105
    // passes and 0.012 is refused.
    if (!isMeasured_ || !curve || gaps_[i - 1] < resolution_) return false;
    VyrMathPoint place = curve->EvalPoint(at);
    double gap = 0;
    ComputeGapOnVertex(configuration_, GetVertex(i), place, nuplet_.GetCreationBody(), gap, GetShell(i));
    return gap > gaps_[i - 1] + resolution_;
  }

private:
  // Below the level for single supports, the vertex of the first contact stands for all of them.
  VyrVertex* GetVertex(int i) const { return contacts_[isBySupport_ ? i - 1 : 0].GetEndVertex(); }
  VyrShell* GetShell(int i) const {
    const VyrSupContact& contact = contacts_[i - 1];
    return isBySupport_ && contact.GetLinkCell() == contact.GetEndVertex()
               ? VyrAs<VyrShell>(nuplet_.GetSupportDomain(i))
               : nullptr;
  }
  void Trace() const {
    if (!VyrTopRibObject::GetTraceOption(0)) return;
    for (const double gap : gaps_) {
      if (gap < resolution_) continue;
      VyrKroOutput& out = VyrKroOutput::GetOut();
      out << "GXT_VyrTopRibNuplet_SetInitExitOnGeometry : GapVertex = ";
      for (const double each : gaps_) out << each << " ";
      out << "\n";
    }
  }

  VyrTopRibNuplet& nuplet_;
  const VyrSupContact* contacts_;
  // Has to be declared before the two flags, which are initialised from it; members are
  // initialised in the order of declaration.
  VyrSoftwareConfiguration* configuration_;
  double resolution_;
  bool isMeasured_, isBySupport_;
  std::vector<double> gaps_, tolerances_;
};
}  // namespace

// Makes the nuplet end on the given side in a contact, if the contact lies on its tracks. Up to
// the last false answer the end vertices are untouched, so a caller can go on to another contact.
// contacts holds one entry for each support, and its vertices may be replaced.
bool VyrTopRibNuplet::IncludeContact(int side, int contact, VyrSupContact* contacts, double tolerance) {
  VyrTopRibTool* const tool = GetTool();
  if (!geoNuplet_) return false;
  if ((side != 1 && side != -1) || contact < 0 || !contacts) throw QuillonInternalError(QuillonFault::NoLink);
  const int count = GetDimension();
  for (int i = 0; i < count; ++i) {
    // ContactGaps and the later steps use these vertices without a test of their own.
    if (!contacts[i].GetEndVertex()) return false;
  }

  const ContactGaps gaps(*this, contact, contacts, tolerance);
  std::vector<Inclusion> inclusions(count);
  int reference = 0;
  for (int i = 1; i <= count; ++i) {
    VyrXParam* const param = tool->GetContactXParam(contact, i);
    // A support without a stored parameter keeps a count of 0, which makes the whole answer false
    // further down.
    if (!param || param->IsEmpty()) continue;
    Inclusion& inclusion = inclusions[i - 1];
    inclusion = IsPointIncludedOnTrack(*param, i, gaps.GetTolerance(i), false);
    if (inclusion.curve && PutEndFirst(*geoNuplet_, side, i, *inclusion.curve, inclusion.found, gaps.GetTolerance(i))) {
      inclusion.count = 1;
      inclusion.param = inclusion.found.front();
    }
    // Refused before the reference is chosen, so a place that is too far off cannot decide for
    // other supports.
    if (inclusion.count && gaps.IsTooFar(i, inclusion.curve, inclusion.param)) inclusion.count = 0;
    if (!reference && inclusion.count == 1 && inclusion.curve) reference = i;
  }
  int places = std::accumulate(inclusions.begin(), inclusions.end(), 0,
                               [](int sum, const Inclusion& inclusion) { return sum + inclusion.count; });
  // More places than supports means that at least one is ambiguous: 1, 2 and 1 make 4 for three
  // supports. What the report leaves undecided is refused below.
  if (places > count && reference && !IsSingleTrack()) places = SelectIncludedPointUsingReport(inclusions, reference);
  const bool isEverywhere = std::all_of(inclusions.begin(), inclusions.end(), [](const auto& it) { return it.count; });
  if (!isEverywhere || places > count || !reference) return false;

  // A chain that comes back to the contact ends there, and does not begin.
  const Inclusion& first = inclusions[reference - 1];
  if (contact == 0 && GetNeighbour(*geoNuplet_, side) &&
      IsAtEnd(*geoNuplet_, -side, reference, *first.curve, first.param, tolerance)) {
    return false;
  }

  SolveUnknownParam(inclusions, reference);
  // The orientation comes first because ManageErrorOnInclusion chooses the outermost place by it.
  // The vertices come last, as they are put at the corrected places and PutEndVerticesOnTracks
  // reads them back from the nuplet.
  if (contact == 0) OrientByInitDirection(inclusions[reference - 1], reference, tolerance);
  ManageErrorOnInclusion(contacts, inclusions, reference, side);
  SetInitOrExitVertices(side, contacts);
  PutEndVerticesOnTracks(side, contacts, inclusions);
  return true;
}

// An open sense of the solution follows from the direction in which the rib is to begin.
void VyrTopRibNuplet::OrientByInitDirection(const Inclusion& inclusion, int support, double tolerance) {
  // 2 marks a sense that is still open; one that is already settled is not overruled.
  if (geoNuplet_->GetCommonTrackOrientation() != 2) return;
  VyrMathDirection* directions = nullptr;
  GetTool()->GetInitContact(&directions);
  if (!directions) return;
  const VyrMathVector along = inclusion.curve->EvalFirstDerivative(inclusion.param);
  // The lower bound in the divisor avoids a division by zero where the derivative vanishes. A
  // derivative (0, 2, 0) and a direction (0, -1, 0) give -1, so the solution is turned.
  const double cosine = along * VyrMathVector(directions[support - 1]) / std::max(tolerance, along.Norm());
  if (std::abs(cosine) > kSameDirection) geoNuplet_->SetCommonTrackOrientation(cosine > 0 ? 1 : -1);
}

// Replaces the vertices of the contacts by those of the nuplet and gives each a point on its track
// at the place found.
void VyrTopRibNuplet::PutEndVerticesOnTracks(int side, VyrSupContact* contacts,
                                             const std::vector<Inclusion>& inclusions) {
  const VyrGeometry* const firstTrack = geoNuplet_->GetTrack(0);
  // True only if the tracks are one and the same curve object, in which case supports with the
  // same vertex share one point.
  bool isOneCurve = true;
  for (int i = 1; i <= GetDimension(); ++i) {
    isOneCurve = isOneCurve && GetTrackCurve(*geoNuplet_, i) && geoNuplet_->GetTrack(i - 1) == firstTrack;
  }
  VyrPointOnEdgeCurve* common = nullptr;
  const VyrVertex* commonVertex = nullptr;  // the one that has it
  VyrVertex* firstVertex = nullptr;
  for (int i = 1; i <= GetDimension(); ++i) {
    VyrSupContact& contact = contacts[i - 1];
    if (!contact.GetEndVertex()) continue;
    if (contact.GetEndVertex() != GetEndVertex(side, i)) contact.SetEndVertex(GetEndVertex(side, i));
    auto* const track = VyrAs<VyrEdgeCurve>(GetTrackCurve(*geoNuplet_, i));
    // A support without a curve whose vertex has already been dealt with has nothing to add.
    if (firstVertex && contact.GetEndVertex() == firstVertex && !track) continue;

    VyrVertex* end = nullptr;
    VyrVertex* const own = GetVertexInNuplet(side, i, &end);
    if (!own || contact.GetEndVertex() != end) throw QuillonInternalError(QuillonFault::NoLink);
    // The vertex given for the nuplet may differ from its end vertex; the contact has to follow,
    // so that both name the same one.
    if (own != end) contact.SetEndVertex(own);
    if (!firstVertex || firstVertex == end) firstVertex = own;
    const Inclusion& inclusion = inclusions[i - 1];
    if (!track || !inclusion.curve) continue;
    if (isOneCurve && own == commonVertex) {
      // The vertex already has its point on this curve, so that point is set again and no second
      // one is joined; the last support decides the place.
      common->SetParam(inclusion.curve, inclusion.param);
      continue;
    }
    common = GetFactory()->CreatePointOnEdgeCurve(track, inclusion.curve, inclusion.param);
    commonVertex = own;
    // Joined before Remove is called, so that the vertex already needs the point by then; a later
    // support may still set it through common.
    own->JoinPoint(common);
    GetFactory()->Remove(common, 0);  // from now on it lives as long as the vertex needs it
  }
}
