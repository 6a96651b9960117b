/*
 * Works out where the tracks of a nuplet end, as curve parameters, and tests whether the end of
 * another nuplet lies on them. An end is read from the track cell and its end vertex where there
 * is a cell, and otherwise from the solution in geoNuplet_. IncludeEndNuplet turns each contact of
 * the other nuplet into a parameter on a support through EndOnSupport, looks for it on the track,
 * and settles ambiguous supports from a reference support. With a split side, PrepareSplit then
 * checks the places and UpdateVerticesOnNuplet hands over the vertices. Supports count from 1,
 * tracks of the solution from 0.
 */
#include "EvalAndDebug.h"
#include "RibVersionSwitches.h"
#include "TopologicalBasic.h"
#include "TrackParams.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrInclusionPtSur.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrMacroPoint.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrVertex.h"
#include "VyrXParam.h"

// Parameters of the ends of tracks, and ends of other nuplets that lie on them.

// ---- End parameters

namespace {
// Null stands for no solution, for a track that is a point and for one that is no VyrCurve, so
// callers test only the result.
VyrCurve* GetTrackCurve(VyrTopRibGeoNuplet* solution, int support) {
  return solution && solution->GetTrackDimension(support - 1) == 1 ? VyrAs<VyrCurve>(solution->GetTrack(support - 1))
                                                                   : nullptr;
}
}  // namespace

// On success param is valid on *curve, which may be the edge's own curve or that of the solution;
// a caller that needs it on the track of the solution has to convert it. A false answer can still
// leave a value in param.
bool VyrTopRibNuplet::GetEndParam(int side, int support, VyrCrvParam& param, VyrCurve** curve, VyrRawCollint* visited) {
  const VyrCell* const track = GetTrack(support);
  if (!track) return GetEndParamOfSolution(side, support, param, curve, visited);
  VyrCurve* const solutionCurve = GetTrackCurve(ReadGeoNuplet(), support);
  VyrVertex* const vertex = GetEndVertex(side, support);
  const auto give = [&](const VyrPoint& point, VyrCurve* on) {
    if (curve) *curve = on;
    return point.GetCrvParamOn(on, param);
  };

  if (track->GetDimension() == 1) {
    // The point on the edge curve goes before the vertex. If the edge's curve contains the curve
    // of the solution, the parameter is given on the latter, and the caller's conversion has
    // nothing left to do.
    if (const VyrPointOnEdgeCurve* const end = GetEndPointOnEdgeCurve(side, support)) {
      VyrEdgeCurve* const own = end->GetEdgeCurve();
      return give(*end, solutionCurve && own->IsContaining(solutionCurve) ? solutionCurve : own);
    }
    // Without such a point the vertex is the only source left, so an edge track with neither is an
    // error and not a plain false.
    if (!vertex) throw QuillonInternalError(QuillonFault::NoLink);
    const auto* const places = VyrAs<VyrMacroPoint>(vertex->GetPoint());
    const VyrPoint* const end = places && solutionCurve ? places->GetPointOn(solutionCurve) : nullptr;
    if (!end) throw QuillonInternalError(QuillonFault::NoGeometry);
    return give(*end, solutionCurve);
  }

  // From here the track is not of dimension 1, and its place is sought among the points of the end
  // vertex. Only a point whose edge curve contains the curve of the solution makes a full answer.
  const VyrPoint* const places = vertex ? vertex->GetPoint() : nullptr;
  VyrPointOnEdgeCurve* first = nullptr;
  for (int i = 1; places && i <= places->GetNbPoints(); ++i) {
    auto* const point = VyrAs<VyrPointOnEdgeCurve>(places->GetPoint(i));
    if (!point) continue;
    if (solutionCurve && point->GetEdgeCurve()->IsContaining(solutionCurve)) return give(*point, solutionCurve);
    if (!first) first = point;
  }
  // A fallback: param gets the place on the first edge curve met, but curve is left alone and the
  // answer is false, because that curve does not contain the track.
  if (first) first->GetCrvParamOn(first->GetEdgeCurve(), param);
  return false;
}

// Before there is a track: from a given end vertex, or else from the solution.
bool VyrTopRibNuplet::GetEndParamOfSolution(int side, int support, VyrCrvParam& param, VyrCurve** curve,
                                            VyrRawCollint* visited) {
  VyrCurve* const track = GetTrackCurve(ReadGeoNuplet(), support);
  if (!geoNuplet_ || geoNuplet_->GetTrackDimension(support - 1) != 1) return false;
  if (VyrIsMissing({track})) return false;
  if (curve) *curve = track;
  const VyrVertex* const vertex = GetEndVertex(side, support);
  const auto* const places = vertex ? VyrAs<VyrMacroPoint>(vertex->GetPoint()) : nullptr;
  if (VyrPoint* const place = places ? places->GetPointOn(track) : nullptr) {
    // Null from the second call means that the vertex has a single place on this track, and that
    // settles the end.
    if (!places->GetPointOn(track, place)) return place->GetCrvParamOn(track, param);
    // A closed track begins and ends in one vertex: another track tells which place is meant.
    VyrRawCollint own{support};
    // The supports already asked are shared through the recursion, beginning with this one.
    // AppendIfAbsent turns down a support that is in the list, so two closed tracks cannot ask
    // each other without end. Of three supports with the second closed, the second asks 1 and then
    // 3.
    VyrRawCollint& asked = visited ? *visited : own;
    for (int i = 1; i <= GetDimension(); ++i) {
      VyrCrvParam there;
      if (!asked.AppendIfAbsent(i)) continue;
      VyrCurve* on = nullptr;
      if (!GetEndParam(side, i, there, &on, &asked)) continue;
      // The answer may be on the edge's own curve, while the solution is asked with a parameter on
      // its own track.
      if (on) there = ConvertTrackParam(there, on, GetTrackCurve(ReadGeoNuplet(), i));
      geoNuplet_->GetPointOnTrack(i - 1, there, support - 1, param);
      return true;
    }
    return false;
  }
  // A support asked on behalf of a closed one answers from its vertex or not at all, so that an
  // end of the solution does not pass for the place of the vertex.
  if (visited) return false;
  const int common = geoNuplet_->GetCommonTrackOrientation() == -1 ? -1 : 1;
  if (const VyrCrvParam* const end = geoNuplet_->GetEndParam(support - 1, common * side)) {
    param = *end;
    return true;
  }
  // The three signs multiply: common 1, track orientation -1 and side 1 give -1, so the end is the
  // low limit of the curve; for side -1 the product is 1 and it is the high one.
  const bool isAtHigh = common * geoNuplet_->GetTrackOrientation(support - 1) * side == 1;
  param = isAtHigh ? track->GetLimits().GetHigh() : track->GetLimits().GetLow();
  return true;
}

// Gives the end on the reference support. If the track there is a vertex, the end of the first
// other support with an edge track that knows its own is carried over by the solution instead.
bool VyrTopRibNuplet::GetEndParam(int side, VyrCrvParam& param, int* support) {
  const int reference = GetGeoNuplet()->GetSuppReference() + 1;
  if (support) *support = reference;
  if (VyrAs<VyrVertex>(GetTrack(reference))) {
    for (int i = 1; i <= GetDimension(); ++i) {
      VyrCrvParam there;
      VyrCurve* on = nullptr;
      if (i == reference || !VyrAs<VyrEdge>(GetTrack(i)) || !GetEndParam(side, i, there, &on)) continue;
      if (on) there = ConvertTrackParam(there, on, GetTrackCurve(ReadGeoNuplet(), i));
      geoNuplet_->GetPointOnTrack(i - 1, there, reference - 1, param);
      return true;
    }
  }
  return GetEndParam(side, reference, param);
}

// The three lists are indexed by support - 1 and need at least one entry for each support. With
// side 0 only the points on the tracks are set, and the end vertices of the nuplet stay.
bool VyrTopRibNuplet::UpdateVerticesOnNuplet(int side, const std::vector<VyrCrvParam>& params,
                                             const std::vector<VyrCurve*>& curves,
                                             const std::vector<VyrVertex*>& vertices) {
  if (!geoNuplet_) return false;
  const std::size_t count = GetDimension();
  if (params.size() < count || curves.size() < count || vertices.size() < count) return VyrKronull(), false;
  bool isGood = true;
  for (int i = 1; i <= GetDimension(); ++i) {
    VyrVertex* const vertex = vertices[i - 1];
    if (vertex && curves[i - 1]) {
      const auto* const edge = VyrAs<VyrEdge>(GetTrack(i));
      auto* const track = edge ? edge->GetCurve() : VyrAs<VyrEdgeCurve>(GetTrackCurve(ReadGeoNuplet(), i));
      if (track) {
        PutOnTrack(vertex, track, curves[i - 1], params[i - 1]);
      } else {
        // A vertex without an edge curve to lie on makes the answer false, but the loop goes on
        // and the remaining supports are still updated.
        isGood = false;
      }
    }
    if (side != 0 && GetEndVertex(side, i) != vertex) SwapEndVertex(vertex, i, side);
  }
  return isGood;
}

// Leaves the vertex with a point on this track: one that it already has is moved, and a new one is
// joined only when there is none, so repeated calls do not pile up points on one curve.
void VyrTopRibNuplet::PutOnTrack(VyrVertex* vertex, VyrEdgeCurve* track, VyrCurve* on, const VyrCrvParam& at) const {
  const VyrPoint* const places = vertex->GetPoint();
  for (int i = 1; places && i <= places->GetNbPoints(); ++i) {
    auto* const point = VyrAs<VyrPointOnEdgeCurve>(places->GetPoint(i));
    if (!point || point->GetEdgeCurve() != track) continue;
    // A vertex of an input keeps its place.
    if (vertex->CanBeChangedIn(GetCreationBody())) point->SetParam(on, at);
    return;
  }
  vertex->JoinPoint(GetFactory()->CreatePointOnEdgeCurve(track, on, at));
}

// ---- End of another nuplet

namespace {
// Place of the end of another nuplet on a support of this one.
class EndOnSupport {
public:
  // Keeps references to other and contact, so both have to outlive the object; IncludeEndNuplet
  // uses it as a temporary within one statement.
  EndOnSupport(VyrTopRibNuplet& nuplet, VyrTopRibNuplet& other, int support, const VyrSupContact& contact)
      : other_(other),
        support_(support),
        contact_(contact),
        cell_(nuplet.GetSupp(support)->GetSuppCell()),
        factory_(nuplet.GetFactory()),
        configuration_(nuplet.GetSoftwareConfiguration()) {}

  // Empty when there is none.
  VyrXParam Get() const {
    // The kind of the base cell decides the kind of parameter: a face mostly leads to a surface
    // parameter, an edge to a curve parameter.
    VyrCell* const base = contact_.GetBaseCell();
    if (auto* const face = VyrAs<VyrFace>(base)) return GetFromFace(face);
    if (auto* const edge = VyrAs<VyrEdge>(base)) return GetFromEdge(edge);
    return {};
  }

private:
  VyrXParam GetOnFace(VyrFace* face, VyrCell* through) const {
    VyrSurParam param;
    return GetGeometryOn(configuration_, face, through, contact_.GetEndVertex(), param) ? VyrXParam(param)
                                                                                        : VyrXParam();
  }

  // The cases go from the surest to the least sure: one shared surface, then a border of this
  // face, then an edge as support, and last a comparison of two surface objects.
  VyrXParam GetFromFace(VyrFace* base) const {
    auto* const face = VyrAs<VyrFace>(cell_);
    if (face && face->GetSurface() == base->GetSurface()) return GetOnFace(base, contact_.GetTrackCell());
    VyrCell* confused = nullptr;
    const bool isConfused = other_.IsConfused(support_, &confused);
    if (!isConfused && !contact_.GetLinkCell()) return GetAcrossSurfaces(base);
    for (VyrCell* const border : {confused, contact_.GetLinkCell()}) {
      // The confused cell is tried before the link, and counts only if it is an edge; either has
      // to bound the face of this support.
      const bool isChosen =
          face && border && border->IsBounding(face) && (border != confused || VyrAs<VyrEdge>(border));
      if (isChosen) return GetOnFace(face, border);
    }
    auto* const edge = VyrAs<VyrEdge>(cell_);
    if (!edge) return GetAcrossSurfaces(base);
    VyrCrvParam param;
    TopologicalBasic::GetGeometryOn(contact_.GetEndVertex(), edge, param);
    return param;
  }

  // Two surface objects may be one surface: the point is looked for on the other one.
  VyrXParam GetAcrossSurfaces(VyrFace* base) const {
    VyrXParam onBase = GetOnFace(base, contact_.GetTrackCell());
    // Below this level the parameter on the base surface is given as it is, without a look at the
    // surface of this support.
    if (!VyrIsAtLevel(configuration_, VyrKroVersionLevel_IncludeEndNuplet_ConfusionSurfaces)) return onBase;
    auto* const face = VyrAs<VyrFace>(cell_);
    VyrSurface* const surface = face ? face->GetSurface() : nullptr;
    if (onBase.IsEmpty() || !surface || !surface->IsSameSurface(base->GetSurface())) return {};
    const VyrMathPoint point = base->GetSurface()->EvalPoint(*onBase.GetSurParam());
    const std::unique_ptr<VyrInclusionPtSur> inclusion(
        VyrCreateInclusion(factory_, configuration_, point, surface, factory_->GetResolution()));
    inclusion->SetLimits(surface->GetLimits());
    inclusion->Run();
    // No place or several places give no answer, since nothing here could choose between them.
    if (inclusion->GetNumberOfPoints() != 1) return {};
    inclusion->BeginningPoint();
    inclusion->NextPoint();
    return inclusion->GetSurParam();
  }

  VyrXParam GetFromEdge(VyrEdge* base) const {
    VyrCell* const track = contact_.GetTrackCell();
    if (VyrIsMissing({track})) return {};
    VyrCrvParam param;
    auto* const edge = VyrAs<VyrEdge>(track);
    // An edge track gives a parameter on its own curve, which is then converted to the curve of
    // the base edge. A vertex is measured on the base edge directly, but only from the given level
    // on; below it a vertex ends in the error, as other cells do.
    if (edge) {
      TopologicalBasic::GetGeometryOn(contact_.GetEndVertex(), edge, param);
      param = ConvertTrackParam(param, edge->GetCurve(), base->GetCurve());
    } else if (auto* const vertex = VyrAs<VyrVertex>(track);
               vertex && VyrIsAtLevel(configuration_, VyrKroVersionLevel_Fillet_LongPropagation_One)) {
      TopologicalBasic::GetGeometryOn(vertex, base, param);
    } else {
      throw QuillonInternalError(QuillonFault::NoLink);
    }
    return param.IsUnset() ? VyrXParam() : param;
  }

  VyrTopRibNuplet& other_;
  int support_;
  const VyrSupContact& contact_;
  VyrCell* cell_;
  VyrGeoFactory* factory_;
  VyrSoftwareConfiguration* configuration_;
};
}  // namespace

// A support of -1 tests them all, another value just that one. With neither params nor a split
// side asked for, a support with several places is accepted as it is and no reference is needed.
bool VyrTopRibNuplet::IncludeEndNuplet(int otherSide, VyrTopRibNuplet* other, int splitSide,
                                       std::vector<VyrCrvParam>* params, std::vector<VyrCurve*>* curves,
                                       std::vector<VyrVertex*>* vertices, unsigned char* allAtOppositeEnd,
                                       bool useEndParams, int support) {
  if (VyrIsMissing({other}) || other->GetDimension() != GetDimension()) return false;
  const int count = GetDimension();
  const double tolerance = GetFactory()->GetResolution();
  std::vector<Inclusion> inclusions(count);
  std::vector<VyrVertex*> ends(count);
  int reference = 0;
  bool isIncluded = true;
  for (int i = 1; i <= count && isIncluded; ++i) {
    if (support != -1 && support != i) continue;
    VyrSupContact contact;
    other->GetSupContact(otherSide, VyrTopRibPropagationNormal, i, &contact);
    if (VyrIsMissing({contact.GetBaseCell()})) return false;
    ends[i - 1] = contact.GetEndVertex();
    VyrXParam place = EndOnSupport(*this, *other, i, contact).Get();
    Inclusion& inclusion = inclusions[i - 1];
    if (!place.IsEmpty()) inclusion = IsPointIncludedOnTrack(place, i, tolerance, useEndParams);
    // Two places that are the two ends of the track count as one: the end on otherSide comes first
    // and is kept, so this support can even serve as reference.
    if (inclusion.curve && PutEndFirst(*geoNuplet_, otherSide, i, *inclusion.curve, inclusion.found, tolerance)) {
      inclusion.count = 1;
      inclusion.param = inclusion.found.front();
    }
    isIncluded = inclusion.count;
    // A track that is a point can have a count of 1 but has no curve, so it cannot be the
    // reference from which others are solved.
    if (!reference && inclusions[i - 1].count == 1 && inclusions[i - 1].curve) reference = i;
  }

  const bool needsParams = params || splitSide != 0;
  if (isIncluded && needsParams) {
    isIncluded = SolveUnknownParam(inclusions, reference);
    for (Inclusion& inclusion : inclusions) inclusion.count = std::min(inclusion.count, 1);
  }
  std::vector<VyrCrvParam> ownParams(count);
  std::vector<VyrCurve*> ownCurves(count);
  for (int i = 0; i < count; ++i) {
    ownParams[i] = inclusions[i].param;
    ownCurves[i] = inclusions[i].curve;
  }
  if (isIncluded && splitSide != 0) isIncluded = PrepareSplit(splitSide, ownParams, ownCurves, ends, allAtOppositeEnd);
  // The lists are handed out even when the answer is false; entries of supports that were not
  // reached then keep their default values.
  if (params) *params = std::move(ownParams);
  if (curves) *curves = std::move(ownCurves);
  if (vertices) *vertices = std::move(ends);
  return isIncluded;
}

// The other end takes the place of this nuplet's own, unless it lies at the opposite end everywhere.
bool VyrTopRibNuplet::PrepareSplit(int side, const std::vector<VyrCrvParam>& params,
                                   const std::vector<VyrCurve*>& curves, const std::vector<VyrVertex*>& ends,
                                   unsigned char* allAtOppositeEnd) {
  // isAtOppositeEnd survives only if each position is neither 0 nor side. For side 1, positions
  // -1, -1, -1 keep it and the vertices stay; -1, 0, -1 clear it, and the vertices are replaced if
  // the middle place is inside. The answer can be true in both cases, so the caller needs the flag
  // to tell them apart.
  bool isPossible = true, isAtOppositeEnd = true;
  for (int i = 1; i <= GetDimension(); ++i) {
    const VyrCrvParam onTrack = ConvertTrackParam(params[i - 1], curves[i - 1], GetTrackCurve(ReadGeoNuplet(), i));
    const SplitPlace place = CheckSplitAtParamOnSupport(onTrack, i, i);
    if (place.position == 0 && !place.isInside) isPossible = false;
    if (place.position == 0 || place.position == side) isAtOppositeEnd = false;
  }
  if (!isAtOppositeEnd && isPossible && geoNuplet_) UpdateVerticesOnNuplet(side, params, curves, ends);
  if (allAtOppositeEnd) *allAtOppositeEnd = isAtOppositeEnd;
  return isPossible;
}

// The place found may be on a parameter curve of a face, so it is converted to the track of the
// solution before it is given out. No split side is passed, so nothing in this nuplet's ends
// changes.
bool VyrTopRibNuplet::IncludeEndNuplet(int otherSide, VyrTopRibNuplet* other, int support, VyrCrvParam& param) {
  std::vector<VyrCrvParam> params;
  std::vector<VyrCurve*> curves;
  if (!IncludeEndNuplet(otherSide, other, 0, &params, &curves, nullptr, nullptr, false, -1)) return false;
  VyrCurve* const track = GetTrackCurve(ReadGeoNuplet(), support);
  if (VyrIsMissing({track})) return false;
  if (!VyrAs<VyrEdgeCurve>(track)) return false;
  param = ConvertTrackParam(params[support - 1], curves[support - 1], track);
  return true;
}
