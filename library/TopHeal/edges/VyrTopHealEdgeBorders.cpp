// Edges that are healed without a full intersection: between planes, and on free borders in flexible mode.
#include <algorithm>

#include "VyrAs.h"
#include "VyrCloneAndMovePCurve.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeCurveComputation.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrIPGMFrFSimilarCurve.h"
#include "VyrInclusionPtSur.h"
#include "VyrIntersectionSurSurWithInits.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathAxis2D.h"
#include "VyrMergedCurve.h"
#include "VyrPCurve.h"
#include "VyrPLine.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrResultCurves.h"
#include "VyrSimCurve.h"
#include "VyrSurface.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealVertex.h"
#include "VyrTransfoManager.h"
#include "VyrTryConfusionCrvCrv.h"

namespace {
// Has its value again at the end, whatever happens.
template <class T>
class Kept {
public:
  explicit Kept(T& place) : place_(place), value_(place) {}
  Kept(const Kept&) = delete;
  Kept& operator=(const Kept&) = delete;
  ~Kept() { place_ = value_; }

private:
  T& place_;
  T value_;
};

VyrMathVector2D GetWay(const VyrSurParam& from, const VyrSurParam& to) {
  return {to.GetU() - from.GetU(), to.GetV() - from.GetV()};
}

VyrMathAxis2D GetFrame(const VyrSurParam& from, const VyrSurParam& to) {
  const VyrMathVector2D way = GetWay(from, to);
  return {VyrMathPoint2D(from.GetU(), from.GetV()), way, VyrMathVector2D(-way.GetY(), way.GetX())};
}
}  // namespace

void VyrTopHealEdge::SetHealedOrientation(short orientation) {
  healedOrientation_ = orientation;
  relativeOrientation_ = orientation * edgeCurveOrientation_;
}

// ---- The curve of the intersection

VyrEdgeCurve* VyrTopHealEdge::GetUpdatedHealedCurve() {
  VyrEdgeCurve* const found = sharpIntersection_ ? sharpIntersection_->GetEdgeCurve() : nullptr;
  if (VyrIsMissing({found, GetEdge()})) return nullptr;
  if (!IsFreeBorder()) return found;
  if (keepsForeignPCurves_) return AddForeignPCurves(found);
  // Both sides are one surface: one of the two curves is enough.
  for (int i = 1; i <= found->GetNbCurves(); ++i) {
    const auto* const pcurve = VyrAs<VyrPCurve>(found->GetCurve(i));
    if (found->GetNbCurves() != 2 || (pcurve && pcurve->GetSurface() != surface1_)) ThrowBadTopology();
  }
  VyrEdgeCurve* const single = GetContainer()->GetFactory()->CreateSimCurve(found->GetReferenceCurve());
  if (VyrIsMissing({single})) return nullptr;
  ReleaseLater(found);
  return single;
}

// What other bodies have on the border's curve stays on the new one.
VyrEdgeCurve* VyrTopHealEdge::AddForeignPCurves(VyrEdgeCurve* found) {
  VyrCurve* const reference = found->GetReferenceCurve();
  VyrCrvLimits foreignLimits;
  int count = 0;
  VyrCurve* const foreign = MergeForeignPCurves(foreignLimits, count);
  if (!foreign) return found;
  if (count > 1) VyrKroOutput::GetOut() << "\nGetUpdatedHealedCurve - cas avec NbFPC = " << count;
  const VyrRawCollint* const exits = sharpIntersection_->GetExitNumero();
  if (!VyrAs<VyrPCurve>(reference) || !exits || exits->Size() != 2) ThrowBadTopology();
  const VyrCrvParam start = found->ConvertParam(sharpIntersection_->GetExitPoint(0), reference);
  const VyrCrvParam end = found->ConvertParam(sharpIntersection_->GetExitPoint(1), reference);

  double gap = 0;
  for (VyrTopOpVertex* const vertex : {startVertex_, endVertex_}) {
    VyrTopHealVertex* const at = VyrCastToHealVertex(vertex);
    if (at && at->HasGap()) gap = std::max(gap, at->GetGap());
  }
  const double tolerances[2] = {gap / 2 + resolution_, gap + edgeCurve_->GetGap() + resolution_};
  if (isDebug_) {
    Trace("\nGetUpdatedHealedCurve - ");
    VyrKroOutput::GetOut() << "\n EdGap         = " << edgeCurve_->GetGap() << "\n TolTry1       = " << tolerances[0]
                           << "\n TolTry2       = " << tolerances[1];
  }
  for (int trial = 0; trial < 2; ++trial) {
    VyrEdgeCurve* const merged = TryConfusion(reference, {start, end}, foreign, foreignLimits, tolerances[trial]);
    if (!merged) continue;
    healedStartParam_ = merged->ConvertParam(start, merged);
    healedEndParam_ = merged->ConvertParam(end, merged);
    VyrKroOutput::GetOut() << "\nGetUpdatedHealedCurve : courbe avec PC(s) additionnelle(s) trouvee pour l'edge "
                           << static_cast<int>(GetEdge()->GetTag())
                           << "\nGetUpdatedHealedCurve   nb iterations = " << trial + 1;
    return merged;
  }
  ++nbKO_;
  Trace("\nGetUpdatedHealedCurve : pas de courbe updatee trouvee pour l'edge ");
  if (!isFlexible_) VyrGetHealContainer(this)->FreezeEdge(this);
  return nullptr;
}

VyrCurve* VyrTopHealEdge::MergeForeignPCurves(VyrCrvLimits& limits, int& count) {
  ResetPCurveIterator();
  const VyrPCurve* const own = NextPCurve();
  const VyrCrvLimits ofEdge = GetEdge()->GetLimits();
  VyrCurve* merged = nullptr;
  for (int i = 1; i <= edgeCurve_->GetNbCurves(); ++i) {
    VyrCurve* const curve = edgeCurve_->GetCurve(i);
    if (curve == own || !VyrAs<VyrPCurve>(curve)) continue;
    ++count;
    const VyrCrvLimits onCurve = edgeCurve_->ConvertLimits(ofEdge, curve);
    merged = merged ? GetContainer()->GetFactory()->CreateMergedCurve(merged, limits, curve, onCurve) : curve;
    if (!merged) ThrowBadTopology();
    limits = count == 1 ? onCurve : merged->GetLimits();
  }
  return merged;
}

// Null unless the two run together exactly once.
VyrEdgeCurve* VyrTopHealEdge::TryConfusion(VyrCurve* curve, const VyrCrvLimits& limits, VyrCurve* foreign,
                                           const VyrCrvLimits& foreignLimits, double tolerance) {
  try {
    confusion_ = std::make_unique<VyrTryConfusionCrvCrv>(GetContainer()->GetFactory(), GetSoftwareConfiguration(),
                                                         curve, limits, foreign, foreignLimits, tolerance);
    confusion_->Run();
    if (confusion_->GetNumberOfConfusions() > 1) {
      VyrKroOutput::GetOut() << "\nGetUpdatedHealedCurve : plus d'une confusion pour "
                             << static_cast<int>(GetEdge()->GetTag());
    }
    if (confusion_->GetNumberOfConfusions() != 1) return nullptr;
    confusion_->BeginningConfusion();
    return confusion_->NextConfusion() ? confusion_->GetEdgeCurve() : nullptr;
  } catch (const VyrError&) {
    return nullptr;
  }
}

// ---- Lines in planes

VyrPLine* VyrTopHealEdge::MakeGuideLine(int side) {
  VyrSurface* const surface = side == 1 ? surface1_ : surface2_;
  const VyrSurParam& start = side == 1 ? startSurParams_->param1 : startSurParams_->param2;
  const VyrSurParam& end = side == 1 ? endSurParams_->param1 : endSurParams_->param2;
  VyrPLine* const line = GetContainer()->GetFactory()->CreatePLine(surface, start, end);
  if (!line) VyrKronull();
  return line;
}

// The p-curve serves both sides and runs as `orientation` tells against the edge.
bool VyrTopHealEdge::TakeHealedPCurve(VyrPCurve* pcurve, short orientation) {
  VyrEdgeCurve* const curve = pcurve ? GetContainer()->GetFactory()->CreateSimCurve(pcurve) : nullptr;
  if (VyrIsMissing({curve})) return false;
  healedCurve_ = curve;
  healedPCurve1_ = healedPCurve2_ = pcurve;
  SetHealedOrientation(orientation);
  return isHealed_ = true;
}

bool VyrTopHealEdge::HealByPLines(bool startSmooth, bool endSmooth) {
  if (!isFlexible_ || isHealed_ || !startSurParams_ || !endSurParams_) {
    VyrKronull();
    return false;
  }
  if (startSurParams_->param1.DistanceTo(endSurParams_->param1) < resolution_ ||
      startSurParams_->param2.DistanceTo(endSurParams_->param2) < resolution_) {
    ThrowBadTopology();
  }
  if (IsFreeBorder()) return HealFreeBorderByPLine();
  if (VyrIsMissing({face1_, face2_, surface1_, surface2_})) return false;
  if (!face1_->IsPlane() || !face2_->IsPlane()) {
    if (startSmooth == endSmooth) return false;
    HealSharp();
    return true;
  }
  if (surface1_ == surface2_) return TakeHealedPCurve(MakeGuideLine(1), 1);
  VyrPLine *const first = MakeGuideLine(1), *const second = MakeGuideLine(2);
  if (!first || !second) return false;
  VyrListPtrVyrCurve lines;
  lines.Append(first);
  lines.Append(second);
  VyrRawCollint orientations;
  orientations.Append(1);
  orientations.Append(1);
  VyrEdgeCurve* const curve = GetContainer()->GetFactory()->CreateSimCurve(lines, orientations);
  if (VyrIsMissing({curve})) return false;
  healedCurve_ = curve;
  healedPCurve1_ = first;
  healedPCurve2_ = second;
  SetHealedOrientation(1);
  return isHealed_ = true;
}

bool VyrTopHealEdge::HealFreeBorderByPLine() {
  if (!isFlexible_ || isHealed_ || !IsFreeBorder()) {
    VyrKronull();
    return false;
  }
  ResetPCurveIterator();
  VyrPCurve* const own = NextPCurve();
  if (VyrIsMissing({face1_, own, startSurParams_.get(), endSurParams_.get()})) return false;
  if (!face1_->IsPlane() || !VyrAs<VyrPLine>(own)) ThrowBadTopology();
  return TakeHealedPCurve(MakeGuideLine(1), 1);
}

// ---- Free borders in flexible mode

bool VyrTopHealEdge::HasTransfoPointAtEnd() {
  const VyrTopHealVertex *const start = VyrCastToHealVertex(startVertex_), *const end = VyrCastToHealVertex(endVertex_);
  return (start && start->HasTransfoPoint()) || (end && end->HasTransfoPoint());
}

bool VyrTopHealEdge::HealForFreeBorderCases() {
  if (!isFlexible_ || !IsFreeBorder()) ThrowInvalidInput();
  if (VyrIsMissing({face1_})) return false;
  ResetPCurveIterator();
  VyrPCurve* const own = NextPCurve();
  if (HasTransfoPointAtEnd()) {
    if (!own) ThrowInvalidInput();
  } else {
    if (startSurParams_ && endSurParams_ && (!face1_->IsFlexible() || healedCurve_)) {
      MoveFreeBorderPCurve();
      return isHealed_;
    }
    if (!isForced_) return isHealed_;
    if (level_ >= VyrKroVersionLevel_TopHeal_R25SP1 && (!startSurParams_ || (!endSurParams_ && resCurve_))) {
      VyrKroOutput::GetOut() << "\nVyrTopHealEdge::HealForFreeBorderCases sans StGP ou sans EnGP\n";
      return isHealed_ = healedCurve_ != nullptr;
    }
    if (VyrIsMissing({own})) return false;
  }
  if (VyrAs<VyrPLine>(own)) {
    HealFreeBorderPLine();
  } else {
    DeformFreeBorderCurve();
  }
  return isHealed_;
}

bool VyrTopHealEdge::IsFreeBorderMoveCase() {
  return isFlexible_ && IsFreeBorder() && !HasExternalCurveSpec() && !HasTransfoPointAtEnd() && startSurParams_ &&
         endSurParams_ && face1_ && (!face1_->IsFlexible() || healedCurve_);
}

// The end goes with the border when the next border edge moves as well.
bool VyrTopHealEdge::IsEndCarried(VyrTopOpVertex* vertex) {
  const bool isStart = IsStartVertex(vertex);
  if (isStart ? healedStartPoec_ || inputStartPoec_ : healedEndPoec_ || inputEndPoec_) return false;
  VyrTopHealVertex* const end = VyrCastToHealVertex(vertex);
  if (!end || !end->IsBorderPointAway() || !end->IsOrdered() || end->GetNbEdges() != 2) return false;
  VyrTopHealEdge* const next = VyrCastToHealEdge(end->GetAdjacentEdgeOnFace(this, face1_));
  return next && !next->HasInputPoecAtVertex(vertex) && next->IsFreeBorderMoveCase();
}

void VyrTopHealEdge::MoveFreeBorderPCurve() {
  if (!IsFreeBorder() || !startSurParams_ || !endSurParams_) ThrowInvalidInput();
  VyrGeoFactory* const factory = GetContainer()->GetFactory();
  short sense = 1;
  VyrCrvParam ends[2];
  VyrPCurve* const own = GetPCurveAtSide(1, &sense, &ends[0], &ends[1]);
  if (VyrIsMissing({own, surface1_})) return;
  const VyrMathTransformation2D map(GetFrame(own->EvalSurParam(ends[0]), own->EvalSurParam(ends[1])),
                                    GetFrame(startSurParams_->param1, endSurParams_->param1));
  if (level_ < VyrKroVersionLevel_FlexPlus_R26SP3_FreeBorder) {
    const VyrEdgeCurve* const curve = face1_->IsFlexible() ? healedCurve_ : edgeCurve_;
    VyrPCurve* const source = curve ? curve->GetPCurve(surface1_) : nullptr;
    if (VyrIsMissing({source})) return;
    cloneAndMove_ = std::make_unique<VyrCloneAndMovePCurve>(factory, GetSoftwareConfiguration(), source,
                                                            source->GetLimits(), surface1_, resolution_ / 10);
    cloneAndMove_->SetTransformation(map);
    cloneAndMove_->Run();
    TakeHealedPCurve(cloneAndMove_->GetPCurve(), sense);
    return;
  }

  VyrTransfoManager manager(VyrMathTransformation(), factory, 10, GetSoftwareConfiguration());
  manager.SetNoCheckInAdd();
  manager.Add(own->GetSurface(), surface1_);
  manager.SetTransfoUV(own->GetSurface(), map);
  manager.Add(own);
  VyrTopOpVertex* const vertices[2] = {startVertex_, endVertex_};
  VyrPointOnCurve* carried[2] = {};
  for (int i = 0; i < 2; ++i) {
    if (!IsEndCarried(vertices[i])) continue;
    carried[i] = factory->CreatePointOnCurve(own, ends[i]);
    manager.Add(carried[i]);
  }
  manager.Run();
  auto* const moved = VyrAs<VyrPCurve>(manager.ReadImage(own));
  if (!moved) ThrowBadTopology();
  TakeHealedPCurve(moved, sense);
  for (int i = 0; i < 2; ++i) {
    if (!carried[i]) continue;
    auto* const image = VyrAs<VyrPointOnCurve>(manager.ReadImage(carried[i]));
    if (!image) ThrowBadTopology();
    (i == 0 ? healedStartPoec_ : healedEndPoec_) =
        factory->CreatePointOnEdgeCurve(healedCurve_, moved, image->GetParam());
    factory->Remove(image, 0);
    factory->Remove(carried[i], 0);
  }
}

void VyrTopHealEdge::HealFreeBorderPLine() {
  if (VyrIsMissing({startSurParams_.get(), endSurParams_.get()})) return;
  if (isForced_ == HasTransfoPointAtEnd()) ThrowInvalidInput();
  if (isComputeModeFixed_) {
    MoveFreeBorderPCurve();
    return;
  }
  if (isForced_) ThrowInvalidInput();
  TakeHealedPCurve(MakeGuideLine(1), 1);
}

void VyrTopHealEdge::DeformFreeBorderCurve() {
  if (isForced_ == HasTransfoPointAtEnd()) ThrowInvalidInput();
  if (isForced_) {
    DeformForcedFreeBorderCurve();
  } else {
    DeformFreeBorderPCurve();
  }
}

void VyrTopHealEdge::DeformForcedFreeBorderCurve() {
  if (!isForced_ || !isComputeModeFixed_ || !startSurParams_ || !endSurParams_) ThrowInvalidInput();
  if (VyrIsMissing({healedCurve_, inputStartPoec_, inputEndPoec_})) return;
  for (VyrTopOpVertex* const vertex : {startVertex_, endVertex_}) {
    if (GetEndCount(vertex) != 1 && GetEndCount(vertex) != 2) ThrowBadTopology();
  }
  if (!healedPCurve1_) healedPCurve1_ = healedCurve_->GetPCurve(surface1_);
  VyrCrvParam start, end;
  if (!healedPCurve1_ || !inputStartPoec_->GetCrvParamOn(healedPCurve1_, start) ||
      !inputEndPoec_->GetCrvParamOn(healedPCurve1_, end)) {
    return VyrKronull();
  }
  VyrEdgeCurve* const former = healedCurve_;
  DeformTo(healedPCurve1_, start, end);
  VyrRemoveScratch(GetContainer()->GetFactory(), former);
}

void VyrTopHealEdge::DeformFreeBorderPCurve() {
  if (!startSurParams_ || !endSurParams_ || !HasTransfoPointAtEnd()) ThrowInvalidInput();
  if (healedCurve_ || HasExternalCurveSpec() || HasSpecialFace()) ThrowInvalidInput();
  VyrCrvParam start, end;
  VyrPCurve* const own = GetPCurveAtSide(1, nullptr, &start, &end);
  if (own) DeformTo(own, start, end);
}

// The p-curve keeps its shape and runs from guide point to guide point.
void VyrTopHealEdge::DeformTo(VyrPCurve* pcurve, const VyrCrvParam& start, const VyrCrvParam& end) {
  if (similarCurve_) ThrowInvalidInput();
  const short orientation = start < end ? 1 : -1;
  VyrCrvLimits limits(start, end);
  VyrListPtr<VyrPCurve> curves, results;
  VyrListPtr<VyrCrvLimits> ranges, resultRanges;
  VyrRawCollint orientations;
  curves.Append(pcurve);
  ranges.Append(&limits);
  orientations.Append(orientation);
  similarCurve_ = std::make_unique<VyrIPGMFrFSimilarCurve>(curves, ranges, orientations, 1);
  similarCurve_->SetTargetEnds(startSurParams_->param1, endSurParams_->param1);
  similarCurve_->Run();
  similarCurve_->GetResult(results, resultRanges);
  for (VyrCrvLimits* const range : resultRanges) delete range;
  if (results.Size() != 1 || !results[1]) ThrowBadTopology();
  TakeHealedPCurve(results[1], orientation);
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
    const Kept flexible(isFlexible_);
    const Kept first(surface1_), second(surface2_);
    isFlexible_ = false;
    surface1_ = swap ? auxiliary : surfaceB;
    surface2_ = swap ? surfaceB : auxiliary;
    SetEndSurParamsOnSurfaces(startVertex_, auxiliary, surfaceB, FindOn(auxiliary, surfaceA->EvalPoint(startOnA)),
                              startOnB);
    SetEndSurParamsOnSurfaces(endVertex_, auxiliary, surfaceB, FindOn(auxiliary, surfaceA->EvalPoint(endOnA)), endOnB);
    SetFaceSidesAlong(*pcurveOnA, surfaceA->EvalPoint(startOnA));
    HealSharp();
    startSurParams_.reset();
    endSurParams_.reset();
    faceSides_.reset();
    if (!isHealed_ || !healedCurve_) ThrowBadTopology();
    onB = swap ? healedPCurve2_ : healedPCurve1_;
    ends[0] = healedCurve_->ConvertParam(healedStartParam_, onB);
    ends[1] = healedCurve_->ConvertParam(healedEndParam_, onB);
  }
  VyrEdgeCurve* const crossing = healedCurve_;
  healedCurve_ = TieCurves(pcurveOnA, onB, ends);
  VyrRemoveScratch(GetContainer()->GetFactory(), crossing);
  healedPCurve1_ = swap ? pcurveOnA : onB;
  healedPCurve2_ = swap ? onB : pcurveOnA;
  healedOrientation_ = 0;
  relativeOrientation_ = 0;
  if (healedCurve_) return;
  ResetHealedGeometry();
  ThrowBadTopology();
}

// Of the arcs of a circle the one beside the p-curve is meant.
void VyrTopHealEdge::SetFaceSidesAlong(const VyrPCurve& pcurve, const VyrMathPoint& start) {
  const VyrCrvParam low = pcurve.GetLimits().GetLow(), high = pcurve.GetLimits().GetHigh();
  const bool isAlong = pcurve.EvalPoint(low).DistanceTo(start) < pcurve.EvalPoint(high).DistanceTo(start);
  const VyrMathVector inwards = isAlong ? pcurve.EvalFirstDerivative(low) : -pcurve.EvalFirstDerivative(high);
  VyrMathVector normals[2];
  surface1_->EvalNormal(startSurParams_->param1, normals[0]);
  surface2_->EvalNormal(startSurParams_->param2, normals[1]);
  SetFaceSides(normals[0], normals[1], inwards);
}

VyrSurParam VyrTopHealEdge::FindOn(VyrSurface* surface, const VyrMathPoint& point) {
  inclusion_ = std::make_unique<VyrInclusionPtSur>(GetContainer()->GetFactory(), GetSoftwareConfiguration(), point,
                                                   surface, resolution_);
  inclusion_->SetLimits(surface->GetLimits());
  if (inclusion_->GetNumberOfPoints() != 1 || inclusion_->GetDistance() > resolution_) ThrowBadTopology();
  return inclusion_->GetSurParam();
}

// Null when the two do not run together.
VyrEdgeCurve* VyrTopHealEdge::TieCurves(VyrPCurve* first, VyrPCurve* second, const VyrCrvParam (&ends)[2]) {
  const VyrCrvLimits limits = first->GetLimits();
  const VyrMathPoint low = first->EvalPoint(limits.GetLow());
  const bool isOpposite = low.DistanceTo(second->EvalPoint(ends[1])) < low.DistanceTo(second->EvalPoint(ends[0]));
  edgeCurveComputation_ = std::make_unique<VyrEdgeCurveComputation>(GetContainer()->GetFactory(),
                                                                    GetSoftwareConfiguration(), first, second);
  try {
    edgeCurveComputation_->SetLimits(limits.GetLow(), limits.GetHigh(), ends[isOpposite], ends[!isOpposite]);
    edgeCurveComputation_->Run();
    return edgeCurveComputation_->GetEdgeCurve();
  } catch (const VyrError&) {
    return nullptr;
  }
}
