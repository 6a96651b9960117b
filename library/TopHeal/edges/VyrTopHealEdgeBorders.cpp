// Edges that are healed without a full intersection: between planes, along their former curves, or beside a tangency.
#include <algorithm>

#include "VyrAs.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeCurveComputation.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrIPGMFrFSimilarCurve.h"
#include "VyrInclusionPtSur.h"
#include "VyrIntersectionSurSurWithInits.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrMergedCurve.h"
#include "VyrPCurve.h"
#include "VyrPLine.h"
#include "VyrResultCurves.h"
#include "VyrSimCurve.h"
#include "VyrSurface.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealVertex.h"
#include "VyrTryConfusionCrvCrv.h"

namespace {
// Has its value again at the end, whatever happens.
template <class T>
class Kept {
public:
  // Keeps a reference beside the copy, so the place has to outlive this object.
  explicit Kept(T& place) : place_(place), value_(place) {}
  // A copy would write the old value back a second time, at the end of some other scope.
  Kept(const Kept&) = delete;
  Kept& operator=(const Kept&) = delete;
  ~Kept() { place_ = value_; }

private:
  T& place_;
  T value_;
};
}  // namespace

// The relative orientation is the product with that of the input edge's curve, so -1 and -1 give
// 1. Setting both here keeps them in step, as CopyHealedCurveFrom does for a shared curve.
void VyrTopHealEdge::SetHealedOrientation(short orientation) {
  healed_.orientation = orientation;
  healed_.relativeOrientation = orientation * edgeCurveOrientation_;
}

// ---- The curve of the intersection

VyrEdgeCurve* VyrTopHealEdge::GetUpdatedHealedCurve() {
  VyrEdgeCurve* const found = sharpIntersection_ ? sharpIntersection_->GetEdgeCurve() : nullptr;
  if (VyrIsMissing({found, GetEdge()})) return nullptr;
  // Between two faces the curve of the intersection is taken as it is; the rest handles free
  // borders.
  if (!IsFreeBorder()) return found;
  if (run_.keepFPC) return AddForeignPCurves(found);
  // Both sides are one surface: one of the two curves is enough.
  for (int i = 1; i <= found->GetNbCurves(); ++i) {
    const auto* const pcurve = VyrAs<VyrPCurve>(found->GetCurve(i));
    // There must be exactly two curves, and those that are p-curves must lie on the border's
    // surface. Otherwise dropping one of them would lose information.
    if (found->GetNbCurves() != 2 || (pcurve && pcurve->GetSurface() != sides_[0].surface)) ThrowBadTopology();
  }
  VyrEdgeCurve* const single = GetContainer()->GetFactory()->CreateSimCurve(found->GetReferenceCurve());
  if (VyrIsMissing({single})) return nullptr;
  // Held until FreeUnusedGeom and not removed here, because the new curve is built on its
  // reference curve.
  ReleaseLater(found);
  return single;
}

// What other bodies have on the border's curve stays on the new one.
VyrEdgeCurve* VyrTopHealEdge::AddForeignPCurves(VyrEdgeCurve* found) {
  VyrCurve* const reference = found->GetReferenceCurve();
  VyrCrvLimits foreignLimits;
  int count = 0;
  VyrCurve* const foreign = MergeForeignPCurves(foreignLimits, count);
  // With no further p-curves on the former curve there is nothing to carry over.
  if (!foreign) return found;
  if (count > 1) VyrKroOutput::GetOut() << "\nGetUpdatedHealedCurve - cas avec NbFPC = " << count;
  const VyrRawCollint* const exits = sharpIntersection_->GetExitNumero();
  // The two exit points bound the stretch to be compared, so an intersection without exactly two
  // of them cannot be used.
  if (!VyrAs<VyrPCurve>(reference) || !exits || exits->Size() != 2) ThrowBadTopology();
  // The exit points are places on the found curve, while the comparison runs on its reference
  // curve, so they are converted first.
  const VyrCrvParam start = found->ConvertParam(sharpIntersection_->GetExitPoint(0), reference);
  const VyrCrvParam end = found->ConvertParam(sharpIntersection_->GetExitPoint(1), reference);

  double gap = 0;
  for (VyrTopOpVertex* const vertex : GetVertices()) {
    VyrTopHealVertex* const at = VyrCastToHealVertex(vertex);
    if (at && at->HasGap()) gap = std::max(gap, at->GetGap());
  }
  // The narrow tolerance comes first, so that a close match is preferred to a loose one. With a
  // vertex gap of 0.02, an edge gap of 0.01 and a resolution of 0.001 the trials use 0.011 and
  // then 0.031.
  const double tolerances[2] = {gap / 2 + run_.resolution, gap + edgeCurve_->GetGap() + run_.resolution};
  if (run_.isDebug) {
    Trace("\nGetUpdatedHealedCurve - ");
    VyrKroOutput::GetOut() << "\n EdGap         = " << edgeCurve_->GetGap() << "\n TolTry1       = " << tolerances[0]
                           << "\n TolTry2       = " << tolerances[1];
  }
  ReleaseLater(found);
  for (int trial = 0; trial < 2; ++trial) {
    VyrEdgeCurve* const merged = TryConfusion(reference, {start, end}, foreign, foreignLimits, tolerances[trial]);
    if (!merged) continue;
    // Start and end still refer to the reference curve; they are stored as places on the merged
    // one, which becomes the healed curve.
    healed_.params[0] = merged->ConvertParam(start, merged);
    healed_.params[1] = merged->ConvertParam(end, merged);
    VyrKroOutput::GetOut() << "\nGetUpdatedHealedCurve : courbe avec PC(s) additionnelle(s) trouvee pour l'edge "
                           << static_cast<int>(GetEdge()->GetTag())
                           << "\nGetUpdatedHealedCurve   nb iterations = " << trial + 1;
    return merged;
  }
  // Both tolerances have failed. Outside flexible mode the edge is frozen; in flexible mode its
  // state stays, and the null result and the count are what tells of the failure.
  ++trials_.nbFailed;
  Trace("\nGetUpdatedHealedCurve : pas de courbe updatee trouvee pour l'edge ");
  if (!run_.flexibleMode) VyrGetHealContainer(this)->Change(this, VyrTopHealFrozen);
  return nullptr;
}

// Joins the p-curves of the former curve other than the border's own into one, and gives back its
// limits and how many went in. A single one is returned as it is; with none the result is null and
// the count stays 0 as the caller set it.
VyrCurve* VyrTopHealEdge::MergeForeignPCurves(VyrCrvLimits& limits, int& count) {
  ResetPCurveIterator();
  const VyrPCurve* const own = NextPCurve();
  const VyrCrvLimits ofEdge = GetEdge()->GetLimits();
  VyrCurve* merged = nullptr;
  for (int i = 1; i <= edgeCurve_->GetNbCurves(); ++i) {
    VyrCurve* const curve = edgeCurve_->GetCurve(i);
    if (curve == own || !VyrAs<VyrPCurve>(curve)) continue;
    ++count;
    // The edge's limits are converted for each curve, since the parameters of one mean nothing on
    // another.
    const VyrCrvLimits onCurve = edgeCurve_->ConvertLimits(ofEdge, curve);
    merged = merged ? GetContainer()->GetFactory()->CreateMergedCurve(merged, limits, curve, onCurve) : curve;
    if (!merged) ThrowBadTopology();
    // A merged curve has its own range, which the next merge needs. For the first curve that range
    // is the edge's stretch on it, which may be shorter than the curve.
    limits = count == 1 ? onCurve : merged->GetLimits();
  }
  return merged;
}

// Null unless the two run together exactly once.
VyrEdgeCurve* VyrTopHealEdge::TryConfusion(VyrCurve* curve, const VyrCrvLimits& limits, VyrCurve* foreign,
                                           const VyrCrvLimits& foreignLimits, double tolerance) {
  try {
    VyrTryConfusionCrvCrv confusion(GetContainer()->GetFactory(), GetSoftwareConfiguration(), curve, limits, foreign,
                                    foreignLimits, tolerance);
    confusion.Run();
    if (confusion.GetNumberOfConfusions() > 1) {
      VyrKroOutput::GetOut() << "\nGetUpdatedHealedCurve : plus d'une confusion pour "
                             << static_cast<int>(GetEdge()->GetTag());
    }
    // With several matches it is open which one is meant, and with none the curves do not coincide
    // within the tolerance. In both cases, as after an error, null sends the caller on to its next
    // tolerance.
    if (confusion.GetNumberOfConfusions() != 1) return nullptr;
    confusion.BeginningConfusion();
    return confusion.NextConfusion() ? confusion.GetEdgeCurve() : nullptr;
  } catch (const VyrError&) {
    return nullptr;
  }
}

// ---- Lines in planes

VyrPLine* VyrTopHealEdge::MakeGuideLine(int side) {
  // The side is counted from 1. Both guides must be set, which the callers check beforehand, and
  // the line runs from the start guide to the end guide.
  VyrSurface* const surface = sides_[side - 1].surface;
  const VyrSurParam& start = guides_[0]->params[side - 1];
  const VyrSurParam& end = guides_[1]->params[side - 1];
  VyrPLine* const line = GetContainer()->GetFactory()->CreatePLine(surface, start, end);
  if (!line) VyrKronull();
  return line;
}

// The p-curve serves both sides and runs as `orientation` tells against the edge.
bool VyrTopHealEdge::TakeHealedPCurve(VyrPCurve* pcurve, short orientation) {
  // A null p-curve gives false before anything healed is touched.
  VyrEdgeCurve* const curve = pcurve ? GetContainer()->GetFactory()->CreateSimCurve(pcurve) : nullptr;
  if (VyrIsMissing({curve})) return false;
  healed_.curve = curve;
  healed_.pcurves[0] = healed_.pcurves[1] = pcurve;
  SetHealedOrientation(orientation);
  return healed_.isDone = true;
}

// Unlike TakeHealedPCurve, this sets neither the orientation nor isDone; both are left to the
// caller.
void VyrTopHealEdge::TakeSinglePCurve(VyrPCurve* pcurve) {
  healed_.pcurves[0] = healed_.pcurves[1] = pcurve;
  healed_.curve =
      VyrGeoFactoryProtected::GetFactoryProtectedInterface(GetContainer()->GetFactory())->CreateSimCurve(pcurve);
  if (!healed_.curve) ThrowBadTopology();
}

// Chooses the way by shape. A free border gets one line, a curved edge between planes follows its
// former curves, and a straight one gets a line in each plane from guide to guide. With a face
// that is not a plane, the sharp healing runs if exactly one end is smooth. False means that no
// curve was made here and another way is needed.
bool VyrTopHealEdge::HealByPLines(bool startSmooth, bool endSmooth) {
  if (!run_.flexibleMode || healed_.isDone || !guides_[0] || !guides_[1]) {
    VyrKronull();
    return false;
  }
  // Guides that coincide on either surface leave no direction for a line, so one short side is
  // enough to refuse.
  if (guides_[0]->params[0].DistanceTo(guides_[1]->params[0]) < run_.resolution ||
      guides_[0]->params[1].DistanceTo(guides_[1]->params[1]) < run_.resolution) {
    ThrowBadTopology();
  }
  if (IsFreeBorder()) return HealFreeBorderByPLine();
  if (VyrIsMissing({sides_[0].face, sides_[1].face, sides_[0].surface, sides_[1].surface})) return false;
  if (!sides_[0].face->IsPlane() || !sides_[1].face->IsPlane()) {
    // Both ends smooth or both sharp is a case left to the caller; true below means that HealSharp
    // was run, and healed_ tells its outcome.
    if (startSmooth == endSmooth) return false;
    HealSharp();
    return true;
  }
  if (!GetEdge()->IsStraight()) return FollowFormerCurves();
  // One surface on both sides needs a single line, which then serves as p-curve for both.
  if (sides_[0].surface == sides_[1].surface) return TakeHealedPCurve(MakeGuideLine(1), 1);
  VyrPLine *const first = MakeGuideLine(1), *const second = MakeGuideLine(2);
  if (!first || !second) return false;
  VyrListPtrVyrCurve lines;
  lines.Append(first);
  lines.Append(second);
  VyrRawCollint orientations;
  // Both lines were made from the start guide to the end guide, so they run the same way as each
  // other and as the edge.
  orientations.Append(1);
  orientations.Append(1);
  VyrEdgeCurve* const curve = GetContainer()->GetFactory()->CreateSimCurve(lines, orientations);
  if (VyrIsMissing({curve})) return false;
  healed_.curve = curve;
  healed_.pcurves[0] = first;
  healed_.pcurves[1] = second;
  SetHealedOrientation(1);
  return healed_.isDone = true;
}

bool VyrTopHealEdge::HealFreeBorderByPLine() {
  if (!run_.flexibleMode || healed_.isDone || !IsFreeBorder()) {
    VyrKronull();
    return false;
  }
  ResetPCurveIterator();
  VyrPCurve* const own = NextPCurve();
  if (VyrIsMissing({sides_[0].face, own, guides_[0].get(), guides_[1].get()})) return false;
  // A line between the guides can stand in for the border only if the face is a plane and the
  // former p-curve was itself a line.
  if (!sides_[0].face->IsPlane() || !VyrAs<VyrPLine>(own)) ThrowBadTopology();
  return TakeHealedPCurve(MakeGuideLine(1), 1);
}

// ---- Beside the former curves

// Faces that no longer meet all the way have no curve in common. Their edge keeps its gap, but its ends go with those
// of its neighbours: else it would hold them where they were, and they theirs.
void VyrTopHealEdge::FollowFormerCurvesOrFreeze() {
  if (!FollowFormerCurves()) VyrGetHealContainer(this)->Change(this, VyrTopHealFrozen);
}

bool VyrTopHealEdge::FollowFormerCurves() {
  if (IsNonManifold()) return false;
  VyrCrvParam former[2];
  // The same p-curve on both sides means that there is no gap to keep small, so one similar curve
  // is enough and nothing has to be tied.
  if (VyrPCurve* const own = GetPCurveAtSide(1, nullptr, &former[0], &former[1]); own == GetPCurveAtSide(2)) {
    // The ends come in the order of the edge, so 3 and 7 give 1, while 7 and 3 give -1.
    const short orientation = former[0] < former[1] ? 1 : -1;
    return TakeHealedPCurve(MakeSimilar(own, 0, former), orientation);
  }
  if (!TieSimilarCurves()) return false;
  // TieSimilarCurves leaves places on the first p-curve. They are moved to the edge curve first,
  // because the comparison below must tell how that curve runs against the edge.
  for (const int end : {0, 1}) healed_.params[end] = healed_.curve->ConvertParam(healed_.params[end], healed_.curve);
  SetHealedOrientation(healed_.params[0] < healed_.params[1] ? 1 : -1);
  trials_.nbFailed = 0;
  return healed_.isDone = healed_.isSharp = true;
}

// False when the curves would lie farther apart than before.
bool VyrTopHealEdge::TieSimilarCurves() {
  const VyrMathPoint start = sides_[0].surface->EvalPoint(guides_[0]->params[0]);
  // Guides that have come too close would squeeze the former shape to almost nothing. With a
  // resolution of 0.001 the limit is 0.005.
  if (start.DistanceTo(sides_[0].surface->EvalPoint(guides_[1]->params[0])) < 5 * run_.resolution) return false;
  VyrPCurve* made[2] = {};
  VyrCrvParam ends[2][2];
  try {
    for (const int i : {0, 1}) {
      VyrPCurve* const former = GetPCurveAtSide(i + 1, nullptr, &ends[i][0], &ends[i][1]);
      made[i] = MakeSimilar(former, i, ends[i]);
    }
    VyrEdgeCurveComputation computation(GetContainer()->GetFactory(), GetSoftwareConfiguration(), made[0], made[1]);
    computation.SetLimits(ends[0][0], ends[0][1], ends[1][0], ends[1][1]);
    // The former gap plus the resolution is the bar: after a gap of 0.02 and with a resolution of
    // 0.001 the new curves may be 0.021 apart.
    computation.SetTolerance(edgeCurve_->GetGap() + run_.resolution);
    computation.Run();
    healed_.curve = computation.GetEdgeCurve();
  } catch (const VyrError&) {
    healed_.curve = nullptr;
  }
  if (!healed_.curve) {
    for (VyrPCurve* const pcurve : made) {
      // Nothing has stored these p-curves yet, so FreeUnusedGeom could not find them later. The
      // null test is for an error that came before the second was made.
      if (pcurve) GetContainer()->GetFactory()->Remove(pcurve);
    }
    return false;
  }
  // The ends are those on the first p-curve; FollowFormerCurves still has to convert them.
  for (const int i : {0, 1}) healed_.pcurves[i] = made[i], healed_.params[i] = ends[0][i];
  return true;
}

// The p-curve keeps its shape and runs from guide point to guide point.
VyrPCurve* VyrTopHealEdge::MakeSimilar(VyrPCurve* pcurve, int side, VyrCrvParam (&ends)[2]) {
  if (!pcurve) ThrowBadTopology();
  const short orientation = ends[0] < ends[1] ? 1 : -1;
  VyrCrvLimits limits(ends[0], ends[1]);
  VyrListPtr<VyrPCurve> curves, results;
  VyrListPtr<VyrCrvLimits> ranges, resultRanges;
  VyrRawCollint orientations;
  curves.Append(pcurve);
  // The list takes the address of a local, so the computation has to be over before this method
  // returns.
  ranges.Append(&limits);
  orientations.Append(orientation);
  VyrIPGMFrFSimilarCurve similar(curves, ranges, orientations, 1);
  similar.SetTargetEnds(guides_[0]->params[side], guides_[1]->params[side]);
  similar.Run();
  similar.GetResult(results, resultRanges);
  // The range is owned here, and the smart pointer frees it also when the check below throws.
  const std::unique_ptr<const VyrCrvLimits> range(resultRanges[1]);
  if (results.Size() != 1 || !results[1] || !range) ThrowBadTopology();
  // The new range goes back to the caller in the order of the edge. If the ends were 7 and 3 and
  // the new range is 2 to 5, they become 5 and 2.
  ends[orientation == 1 ? 0 : 1] = range->GetLow();
  ends[orientation == 1 ? 1 : 0] = range->GetHigh();
  return results[1];
}

// ---- Beside a canonical tangency

void VyrTopHealEdge::ComputeCanonicalCircleCurve(VyrSurface* surfaceA, VyrSurface* surfaceB,
                                                 const VyrSurParam& startOnA, const VyrSurParam& endOnA,
                                                 const VyrSurParam& startOnB, const VyrSurParam& endOnB,
                                                 VyrSurface* auxiliary, VyrPCurve* pcurveOnA, bool swap) {
  if (IsNonManifold()) ThrowInvalidInput();
  if (VyrIsMissing({surfaceA, surfaceB, auxiliary, pcurveOnA})) return;
  VyrPCurve* onB = nullptr;
  VyrCrvParam ends[2];
  {
    // HealSharp takes the mode and both surfaces from the members. They are exchanged for this
    // block only and come back at its end, also when something throws.
    const Kept flexible(run_.flexibleMode);
    const Kept first(sides_[0].surface), second(sides_[1].surface);
    run_.flexibleMode = false;
    // The auxiliary surface stands in for the first one, so that the crossing with the second can
    // be computed sharply. Here swap tells which side each of the two takes.
    sides_[0].surface = swap ? auxiliary : surfaceB;
    sides_[1].surface = swap ? surfaceB : auxiliary;
    // The ends are known on the first surface, so their points are looked up on the auxiliary one.
    // The surfaces must already be in place, as the guides are sorted by them.
    SetEndSurParamsOnSurfaces(ends_[0].vertex, auxiliary, surfaceB, FindOn(auxiliary, surfaceA->EvalPoint(startOnA)),
                              startOnB);
    SetEndSurParamsOnSurfaces(ends_[1].vertex, auxiliary, surfaceB, FindOn(auxiliary, surfaceA->EvalPoint(endOnA)),
                              endOnB);
    SetFaceSidesAlong(*pcurveOnA, surfaceA->EvalPoint(startOnA));
    HealSharp();
    // Guides and face sides belong to the auxiliary surface and would be wrong for the real ones
    // that return after this block.
    guides_[0].reset();
    guides_[1].reset();
    faceSides_.reset();
    if (!healed_.isDone || !healed_.curve) ThrowBadTopology();
    // The second surface lies on side 1 when swapped and on side 0 otherwise, so swap itself is
    // the index.
    onB = healed_.pcurves[swap];
    // Converted now, because the crossing that these parameters refer to is removed further down.
    ends[0] = healed_.curve->ConvertParam(healed_.params[0], onB);
    ends[1] = healed_.curve->ConvertParam(healed_.params[1], onB);
  }
  VyrEdgeCurve* const crossing = healed_.curve;
  healed_.curve = TieCurves(pcurveOnA, onB, ends);
  VyrRemoveScratch(GetContainer()->GetFactory(), crossing);
  healed_.pcurves[0] = swap ? pcurveOnA : onB;
  healed_.pcurves[1] = swap ? onB : pcurveOnA;
  // The orientation found was that of the crossing and says nothing about the tied curve.
  healed_.orientation = 0;
  healed_.relativeOrientation = 0;
  // They were places on the crossing.
  healed_.params[0] = healed_.params[1] = VyrCrvParam();
  if (healed_.curve) return;
  // Without a tied curve, isDone and the p-curves would still claim a result, so they are cleared
  // before the error goes out.
  ResetHealedGeometry();
  ThrowBadTopology();
}

// Of the arcs of a circle the one beside the p-curve is meant.
void VyrTopHealEdge::SetFaceSidesAlong(const VyrPCurve& pcurve, const VyrMathPoint& start) {
  // Reads the surfaces and the start guide from the members, so it has to run while the auxiliary
  // surface and the guides are in place.
  const VyrCrvParam low = pcurve.GetLimits().GetLow(), high = pcurve.GetLimits().GetHigh();
  const bool isAlong = pcurve.EvalPoint(low).DistanceTo(start) < pcurve.EvalPoint(high).DistanceTo(start);
  // The tangent is taken at the end nearest to the start point and turned to lead into the curve.
  // If the start lies at the high end, the derivative there points out of the curve and is
  // negated.
  const VyrMathVector inwards = isAlong ? pcurve.EvalFirstDerivative(low) : -pcurve.EvalFirstDerivative(high);
  VyrMathVector normals[2];
  sides_[0].surface->EvalNormal(guides_[0]->params[0], normals[0]);
  sides_[1].surface->EvalNormal(guides_[0]->params[1], normals[1]);
  SetFaceSides(normals[0], normals[1], inwards);
}

VyrSurParam VyrTopHealEdge::FindOn(VyrSurface* surface, const VyrMathPoint& point) {
  VyrInclusionPtSur inclusion(GetContainer()->GetFactory(), GetSoftwareConfiguration(), point, surface,
                              run_.resolution);
  inclusion.SetLimits(surface->GetLimits());
  // A guide has to be one definite place: no point, several points or one farther off than the
  // resolution would lead the intersection astray.
  if (inclusion.GetNumberOfPoints() != 1 || inclusion.GetDistance() > run_.resolution) ThrowBadTopology();
  return inclusion.GetSurParam();
}

// Null when the two do not run together.
VyrEdgeCurve* VyrTopHealEdge::TieCurves(VyrPCurve* first, VyrPCurve* second, const VyrCrvParam (&ends)[2]) {
  const VyrCrvLimits limits = first->GetLimits();
  const VyrMathPoint low = first->EvalPoint(limits.GetLow());
  // The second curve may run the other way. If the low end of the first lies nearer to ends[1],
  // the limits are passed as ends[1] and ends[0], so that matching ends are paired.
  const bool isOpposite = low.DistanceTo(second->EvalPoint(ends[1])) < low.DistanceTo(second->EvalPoint(ends[0]));
  VyrEdgeCurveComputation computation(GetContainer()->GetFactory(), GetSoftwareConfiguration(), first, second);
  try {
    computation.SetLimits(limits.GetLow(), limits.GetHigh(), ends[isOpposite], ends[!isOpposite]);
    computation.Run();
    return computation.GetEdgeCurve();
  } catch (const VyrError&) {
    // An error counts like curves that do not fit; the caller then resets the healed data and
    // throws.
    return nullptr;
  }
}
