/*
 * Finds, for one vertex of one face, the parameters at which the pcurves of two neighbouring edges
 * should end so that they join. The result is the parameter kept in each of the two sides, which
 * the search methods overwrite in turn. A run first tries end parameters that the edges already
 * know; otherwise the angle between the edges decides whether to project a point or to intersect
 * the pcurves, with nearest approach as last resort. A corner that lacks a reference point is left
 * pending, and ComputeCorner settles it in a second pass. ComputeRlnc repeats the work on edges
 * that were relimited.
 */
#include "VyrTopHealLoopCorner.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "VyrCurveFoot.h"
#include "VyrDistanceMinCrvCrv.h"
#include "VyrDistanceMinPtCrv.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIntersectionPCrvPCrv.h"
#include "VyrIsMissing.h"
#include "VyrKroVersionLevels.h"
#include "VyrMoveToPole.h"
#include "VyrPCurve.h"
#include "VyrPointOnCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSpecialPCrvPCrvInitReconvOp.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealContext.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealUtilities.h"
#include "VyrTopHealVertex.h"
#include "VyrTopOpDump.h"

namespace {
// Values of pendingCase_, where 0 means that nothing waits for the second pass. RunPendingCase
// throws if the stored case no longer agrees with the angle between the edges.
constexpr int kTangentCase = 1;
constexpr int kSharpCase = 2;
// An intersection with more solutions is taken for an overlap.
constexpr int kMostIntersections = 99;

VyrMathPoint GetMiddle(const VyrMathPoint& a, const VyrMathPoint& b) {
  return a + (b - a) * 0.5;
}

unsigned int GetTagOf(const VyrCell* cell) {
  return cell ? cell->GetTag() : 0;
}
}  // namespace

VyrTopHealLoopCorner::VyrTopHealLoopCorner(VyrTopHealContainer* container, VyrTopHealVertex* vertex,
                                           VyrTopHealEdge* first, VyrTopHealEdge* second, VyrTopHealFace* face)
    : VyrTopOpLoopCorner(container, vertex, first, second, face), healVertex_(vertex), healFace_(face) {
  SetVariant(VyrTopOpStandard);
  sides_[0].edge = first;
  sides_[1].edge = second;
  context_ = container ? container->GetContext() : nullptr;
  if (VyrIsMissing({context_})) return;
  run_ = VyrTopHealRun(*container);
  // Remembers the state at construction. RunRlnc resets a corner built before the relimitation,
  // while one built after it has already read the final curves.
  relimitationWasDone_ = context_->IsRlncComputed();
  if (!vertex || !face) return;
  for (Side& side : sides_) {
    if (side.edge && !side.edge->IsFaceChanged(face)) side.inputPCurve = side.edge->GetPCurveOfFace(face);
  }
  ReadCurves();
}

VyrTopHealLoopCorner::~VyrTopHealLoopCorner() {
  CleanOperators();
}

// A healed pcurve or edge curve wins over the input one. RunRlnc calls this again, because the
// edges may have received other curves since construction.
void VyrTopHealLoopCorner::ReadCurves() {
  for (Side& side : sides_) {
    if (!side.edge || !healFace_) continue;
    side.pcurve = side.edge->GetHealedPCurve(healFace_);
    if (!side.pcurve) side.pcurve = side.inputPCurve;
    side.limits = side.edge->GetHealedPCurveLimits(healFace_);
    side.edgeCurve = side.edge->GetHealedCurve();
    if (!side.edgeCurve) side.edgeCurve = side.edge->GetEdgeCurve();
  }
}

// ---- Guarded steps

template <class Step, class Record>
void VyrTopHealLoopCorner::Guard(Step step, Record record) {
  // Level 0 runs the step bare, so an error goes straight to the caller and nothing is recorded.
  // On the other levels a VyrError is recorded in the container and marks the corner as failed;
  // levels 2 and 3 then swallow it, while level 1, for example, records it and throws it again.
  if (run_.errorDiagnosisLevel == 0) return step();
  try {
    step();
  } catch (const VyrError&) {
    record(VyrGetHealContainer(this));
    hasFailed_ = true;
    if (run_.errorDiagnosisLevel != 2 && run_.errorDiagnosisLevel != 3) throw;
  }
}

void VyrTopHealLoopCorner::Run() {
  Guard([this] { RunCorner(); }, [this](VyrTopHealContainer* container) { container->AddUnsolvedLoopCorner(this); });
}

void VyrTopHealLoopCorner::ComputeCorner() {
  Guard([this] { RunPendingCase(); },
        [this](VyrTopHealContainer* container) { container->AddUnsolvedLoopCorner(this); });
}

void VyrTopHealLoopCorner::ComputeRlnc() {
  Guard([this] { RunRlnc(); }, [this](VyrTopHealContainer* container) { container->AddUnsolvedLoopCorner(this); });
}

void VyrTopHealLoopCorner::ComputeHealedPoecs() {
  Guard([this] { UpdateHealedPoecs(); },
        [this](VyrTopHealContainer* container) { container->AddUnsolvedCell(healVertex_->GetVertex()); });
}

// ---- Measures

bool VyrTopHealLoopCorner::IsUsable() const {
  return !VyrIsMissing(
      {healVertex_, healFace_, context_, sides_[0].pcurve, sides_[1].pcurve, sides_[0].edgeCurve, sides_[1].edgeCurve});
}

VyrMathPoint VyrTopHealLoopCorner::GetPoint(const Side& side) const {
  return side.pcurve->EvalPoint(side.param);
}

double VyrTopHealLoopCorner::GetPCurveGap() const {
  return GetPoint(sides_[0]).DistanceTo(GetPoint(sides_[1]));
}

// Not a plain getter: the first call makes the vertex compute its gap. Other methods choose their
// tolerance by HasGap, so the moment of this call can matter to them.
double VyrTopHealLoopCorner::GetVertexGap() {
  if (!healVertex_->HasGap()) healVertex_->ComputeGap(true, false);
  return healVertex_->GetGap();
}

double VyrTopHealLoopCorner::GetCornerAngle() {
  // A negative angle means not computed yet. The value is kept for later calls, so RunRlnc sets it
  // back to -1 when the curves may have changed.
  if (cornerAngle_ < 0 && !VyrIsMissing({healVertex_, sides_[0].edge, sides_[1].edge})) {
    cornerAngle_ =
        sides_[0].edge->GetTangentAtVertex(healVertex_).GetAngleTo(sides_[1].edge->GetTangentAtVertex(healVertex_));
  }
  return cornerAngle_;
}

bool VyrTopHealLoopCorner::IsTangent() {
  const double angle = GetCornerAngle();
  // Edges that continue each other and edges that fold back both count as tangent. With a
  // tolerance of 0.01, angles of 0.005 and 3.138 are tangent, while 1.57 is sharp.
  return angle < GetTolerance() || VyrPI - angle < GetTolerance();
}

bool VyrTopHealLoopCorner::IsAtGivenGeometry() {
  return healVertex_->TouchesGivenGeometry();
}

// Measures between the pcurves, or between the edge curves if asked; pcurveGap can only be
// requested along with the latter. Before the corner is computed, levels below R21SP1 get 1000 as
// a mark for unknown, and later levels throw.
double VyrTopHealLoopCorner::GetCornerGap(bool withEdgeCurves, double* pcurveGap) {
  if (pcurveGap && !withEdgeCurves) ThrowInvalidInput();
  constexpr double kUnknownGap = 1000.0;
  if (pcurveGap) *pcurveGap = kUnknownGap;
  if (!isComputed_) {
    if (!run_.IsAtLevel(VyrKroVersionLevel_TopHeal_R21SP1)) return kUnknownGap;
    ThrowInvalidInput();
  }
  if (!withEdgeCurves) return GetPCurveGap();
  if (pcurveGap) *pcurveGap = GetPCurveGap();
  const auto getPoint = [](const Side& side) {
    return side.edgeCurve->EvalPoint(side.edgeCurve->ConvertParam(side.param, side.edgeCurve));
  };
  return getPoint(sides_[0]).DistanceTo(getPoint(sides_[1]));
}

// Healed limits come first. A free border may use its whole pcurve; for other edges the limits of
// the edge curve are carried over to the pcurve, which is refused when the orientation between the
// two is 0.
VyrCrvLimits VyrTopHealLoopCorner::GetSearchLimits(const Side& side) {
  if (side.limits) return *side.limits;
  if (side.edge->IsFreeBorder()) return side.pcurve->GetLimits();
  if (side.edgeCurve->GetOrientation(side.pcurve) == 0) ThrowBadTopology();
  return side.edgeCurve->ConvertLimits(side.edgeCurve->GetLimits(), side.pcurve);
}

VyrCrvParam VyrTopHealLoopCorner::GetInputEnd(const Side& side) {
  VyrCrvParam start, end;
  side.edge->GetPCurveOfFaceWith(healFace_, nullptr, &start, &end);
  // A vertex that is not the start is taken for the end without a test, so RunLight and
  // RunRelimitationCorner check IsBoundedBy first.
  return side.edge->IsStartVertex(healVertex_) ? start : end;
}

// The pcurve is matched by pointer, so it must be the very one this corner works with: the healed
// pcurve if there is one, else the input one. TakeFromNeighbours makes the same choice before it
// calls.
void VyrTopHealLoopCorner::GetCornerPoint(const VyrPCurve* pcurve, VyrCrvParam& param) {
  if (!isComputed_ || !pcurve) ThrowBadTopology();
  if (pcurve == sides_[0].pcurve) {
    param = sides_[0].param;
  } else if (pcurve == sides_[1].pcurve) {
    param = sides_[1].param;
  } else {
    ThrowBadTopology();
  }
}

void VyrTopHealLoopCorner::GetMidPoint(VyrMathPoint& point) {
  if (!isComputed_) ThrowBadTopology();
  point = GetMiddle(GetPoint(sides_[0]), GetPoint(sides_[1]));
}

VyrTopHealEdge* VyrTopHealLoopCorner::GetOtherEdge(VyrTopHealEdge* edge) {
  if (VyrIsMissing({edge})) return nullptr;
  if (edge != sides_[0].edge && edge != sides_[1].edge) ThrowInvalidInput();
  return edge == sides_[0].edge ? sides_[1].edge : sides_[0].edge;
}

// ---- The corner

void VyrTopHealLoopCorner::RunCorner() {
  if (!IsUsable()) return;
  // A finished corner may only be entered again when one of its edges has an external curve; then
  // the earlier result stays. Any other second run is an error unless RunRlnc has reset the
  // corner.
  if (isDone_) {
    if (sides_[0].edge->HasExternalCurveSpec() || sides_[1].edge->HasExternalCurveSpec()) return;
    ThrowBadTopology();
  }
  if (sides_[0].pcurve->GetSurface() != sides_[1].pcurve->GetSurface()) ThrowBadTopology();
  if (RunCrtCorner()) return;

  ChooseLightRun();
  // ChooseLightRun leaves at once for a vertex created in state 4 and sets no flag for it, so that
  // case has to be added here.
  const bool isLight = isLightOneEnd_ || isLightBothEnds_ || isLightIsopar_ || healVertex_->WasCreatedInState4();
  if (isLight) {
    RunLight();
  } else {
    RunStd();
  }
  // A pending corner has no usable parameters yet. Everything below relies on them or would treat
  // the corner as failed, so it must wait for ComputeCorner.
  if (pendingCase_ != 0) return;
  if (run_.isDebug && !isComputed_) VyrKroOutput::GetOut() << "\n LoopC Pb de _Computed";

  if (!run_.flexibleMode && isComputed_) {
    for (Side& side : sides_) StayOnSameTurn(side);
  }
  if (run_.flexibleMode) {
    FinishFlexible();
  } else if (!context_->IsRlncComputed()) {
    // Without a corner the vertex has its healed edges relimited directly. With one, this happens
    // only if the edge curves turn out to lie too far apart.
    if (!isComputed_) {
      healVertex_->RelimitHealedEdges();
    } else if (healVertex_->NeedsRelimitation()) {
      CheckEdgeCurveGap();
    }
  }
}

// Beside vanished faces one method must do.
bool VyrTopHealLoopCorner::RunCrtCorner() {
  // Returns false when the normal way should go on. Once a case applies there is no fallback: the
  // one method succeeds or the corner throws. Returning true also skips the turn correction and
  // the relimitation check in RunCorner.
  if (run_.crt != 2) return false;
  using Remodelling = VyrTopHealVertex::Remodelling;
  const Remodelling done = healVertex_->GetRemodelling();
  const bool isProjected = done == Remodelling::kGivenFourEdges || done == Remodelling::kGivenFiveEdges;
  const bool isIntersected = done == Remodelling::kJoined || sides_[0].edge->IsFaceChanged(healFace_) ||
                             sides_[1].edge->IsFaceChanged(healFace_);
  if (!isProjected && !isIntersected) return false;
  if (isComputed_) ThrowInvalidInput();
  // Has to be set before the search, since IsIntersectionNearVertex then leaves out the comparison
  // with the vertex position.
  isCrtCorner_ = true;
  isComputed_ = isProjected ? RunDistPtPCrv() : RunXPCrvPCrv();
  if (!isComputed_) ThrowBadTopology();
  return true;
}

// Where the curve of an edge closes one place has two parameters. An edge that keeps its curve ends beside its former
// end: else it would run the other way round.
void VyrTopHealLoopCorner::StayOnSameTurn(Side& side) {
  // Compares the estimated length of half the parameter step with the real distance between former
  // end and corner. On a circle of radius 10 with limits 0 to 6.28, a former end at 0 and a corner
  // at 6.28 give a length of 31.4 but a distance near 0, so the search is repeated between 0 and
  // 3.14 and returns to 0. A true move from 0 to 0.2 gives 1.0 against a distance of 2.0 and is
  // kept.
  if (!side.inputPCurve || side.inputPCurve != side.pcurve || side.pcurve->IsStraight()) return;
  const VyrCrvParam former = GetInputEnd(side);
  const double half = std::abs(side.param.GetParam() - former.GetParam()) / 2;
  const VyrMathPoint corner = GetPoint(side);
  const double way = half * side.pcurve->EvalFirstDerivative(former).Norm();
  if (way <= run_.resolution || side.pcurve->EvalPoint(former).DistanceTo(corner) >= way) return;
  const VyrCrvLimits limits = side.pcurve->GetLimits();
  const double low = std::max(limits.GetLow().GetParam(), former.GetParam() - half);
  const double high = std::min(limits.GetHigh().GetParam(), former.GetParam() + half);
  side.param = VyrCrvParam(VyrFindNearest(*side.pcurve, corner, low, high), side.pcurve);
}

// Sets at most one of the three light flags, testing isoparametric edges first and the pole next.
// If none is set, RunCorner takes the full search, except for vertices created in state 4.
void VyrTopHealLoopCorner::ChooseLightRun() {
  const bool isActive = run_.IsAtLevel(VyrKroVersionLevel_TopHeal_R17SP3) || run_.sasMode;
  if (!isActive || healVertex_->WasCreatedInState4() || healVertex_->NeedsRelimitation()) return;
  VyrTopHealEdge &first = *sides_[0].edge, &second = *sides_[1].edge;
  isLightIsopar_ = first.IsIsoparametric() && second.IsIsoparametric();
  if (isLightIsopar_ || !healVertex_->IsOrdered()) return;
  if (MeetInPole()) {
    isLightBothEnds_ = true;
  } else if (healVertex_->GetNbEdges() == 2) {
    const auto isKnown = [this](VyrTopHealEdge& edge) {
      return edge.IsFullyHealed() && edge.IsEndParamSet(healVertex_);
    };
    isLightOneEnd_ = isKnown(first) || isKnown(second);
  } else {
    const auto isKnown = [this](VyrTopHealEdge& edge) { return edge.IsHealed() && edge.IsEndParamSet(healVertex_); };
    isLightBothEnds_ = isKnown(first) && isKnown(second);
  }
}

// Every nearest place to a point beside a pole would lie on its own side of it.
bool VyrTopHealLoopCorner::MeetInPole() {
  return std::ranges::all_of(sides_, [this](const Side& side) {
    if (!side.edge->IsHealed() || !side.edge->IsEndParamSet(healVertex_)) return false;
    VyrCrvParam onEdgeCurve;
    side.edge->GetEndParam(healVertex_, onEdgeCurve);
    double at[2];
    // The known end is a parameter on the edge curve and must be converted before the surface
    // parameters can be read from the pcurve. Only the value returned by VyrMoveToPole counts; the
    // local pair is dropped.
    side.pcurve->EvalSurParam(side.edgeCurve->ConvertParam(onEdgeCurve, side.pcurve)).GetParams(at[0], at[1]);
    return VyrMoveToPole(*side.pcurve->GetSurface(), run_.resolution / 100, at) >= 0;
  });
}

// From what the edges already know at the vertex.
void VyrTopHealLoopCorner::RunLight() {
  // A healed edge that is not isoparametric supplies its stored end, converted from edge curve to
  // pcurve. Any other edge keeps its input end.
  for (Side& side : sides_) {
    const bool isIsoparametric = side.edge->IsIsoparametric();
    if (side.edge->IsHealed() && !isIsoparametric) {
      VyrCrvParam onEdgeCurve;
      side.edge->GetEndParam(healVertex_, onEdgeCurve);
      side.param = side.edgeCurve->ConvertParam(onEdgeCurve, side.pcurve);
      continue;
    }
    if (!side.edge->IsBoundedBy(healVertex_)) ThrowBadTopology();
    side.param = GetInputEnd(side);
    // Only the number of the input end is kept and tied to the current pcurve, which may be a
    // healed one in place of the input.
    if (isIsoparametric) side.param = VyrCrvParam(side.param.GetParam(), side.pcurve);
  }
  const double gap = GetPCurveGap();

  // The gap allowed between the two ends. With a resolution of 0.001 it is 0.1 by default, 0.0015
  // for two isoparametric edges, and otherwise the known gap of the vertex but at least 0.001.
  double largest = 100 * run_.resolution;
  if (isLightIsopar_) {
    largest = 1.5 * run_.resolution;
  } else if (healVertex_->HasGap()) {
    largest = std::max(run_.resolution, healVertex_->GetGap());
  }
  if (gap > largest && isLightIsopar_ && healFace_->IsFlexible() && healFace_->IsOrdered()) {
    VyrListPtrVyrTopOpEdge edges;
    healFace_->GetEdges(edges);
    // On a flexible, ordered face with just two edges more is allowed: a resolution of 0.001 and a
    // vertex gap of 0.02 give 0.01 + 0.022 = 0.032.
    if (edges.Size() == 2) largest = 10 * run_.resolution + 1.1 * GetVertexGap();
  }

  if (gap > largest) {
    if (run_.isDebug) {
      VyrKroOutput::GetOut() << "\nLoopC : Gros pb pour vtx " << GetTagOf(healVertex_->GetVertex())
                             << " : dist importante - Dist = " << gap;
    }
    // Known ends that lie too far apart are given up for the full search. Where only one end had
    // to be known they are kept, and the edge curves are checked instead.
    if (!isLightOneEnd_) return RunStd();
    isComputed_ = isDone_ = true;
    if (!context_->IsRlncComputed() && healVertex_->NeedsRelimitation()) CheckEdgeCurveGap();
    return;
  }
  if (run_.isDebug && gap > run_.resolution) VyrKroOutput::GetOut() << "\nLoopC : Dist avec Light = " << gap;
  isComputed_ = isDone_ = true;
}

void VyrTopHealLoopCorner::ExtrapolateEdges() {
  const VyrTopHealEdge &first = *sides_[0].edge, &second = *sides_[1].edge;
  // Nothing is extended if both edges are isoparametric, or if one is and the other is not healed.
  // An isoparametric edge beside a healed one of another kind still goes through the extension.
  const bool isSettled = (first.IsIsoparametric() && (second.IsIsoparametric() || !second.IsHealed())) ||
                         (second.IsIsoparametric() && !first.IsHealed());
  if (isSettled) return;
  for (const Side& side : sides_) {
    if (run_.crt == 0) {
      side.edge->Extrapolate(healVertex_, 2);
    } else if (!side.edge->HasExternalCurveSpec()) {
      // Curves that replace others come in their full length; what lies between them has to reach them. A short edge
      // may slide beyond its other end.
      side.edge->Extrapolate(side.edge->GetStartVertex(), 2);
      side.edge->Extrapolate(side.edge->GetEndVertex(), 2);
    }
  }
}

void VyrTopHealLoopCorner::RunStd() {
  // Comes before any search, so that curves which stop short of each other get the chance to meet.
  if (!run_.stepMode) ExtrapolateEdges();
  if (!IsTangent()) {
    RunSharpCase();
    // Leaves before isDone_ is set; the flag in the context tells that a corner is waiting for the
    // second pass.
    if (pendingCase_ == kSharpCase) return context_->SetLoopCornerFlag(true);
    // A corner found at the wrong shared vertex is dropped here, and RunCorner then has the healed
    // edges relimited.
    if (isComputed_ && !run_.flexibleMode) isComputed_ = !IsAtOtherCommonVertex();
  } else if (IsAtGivenGeometry() && !healVertex_->HasTargetPoint() && !healVertex_->HasBorderPoint()) {
    if (pendingCase_ != 0) ThrowBadTopology();
    pendingCase_ = kTangentCase;
    return context_->SetLoopCornerFlag(true);
  } else if (!isComputed_) {
    isComputed_ = RunDistPtPCrv() || RunSpecialX();
  }
  isDone_ = true;
}

void VyrTopHealLoopCorner::RunSharpCase() {
  if (checksWithTarget_) {
    // Without a target point the nearness check measures against the average point of the vertex.
    // At given geometry it is therefore kept only for a target that does not come from surface
    // parameters. Once switched off, it stays off until RunRlnc resets it.
    checksWithTarget_ =
        !IsAtGivenGeometry() || (healVertex_->HasTargetPoint() && !healVertex_->IsTargetFromSurParams());
  }
  isComputed_ = RunXPCrvPCrv();
  // Pending means that several crossings were found but nothing to choose by. The later methods
  // must not run then, since they would settle on a place without that reference.
  if (pendingCase_ == kSharpCase || isComputed_) return;
  isComputed_ = RunSpecialX();
  if (isComputed_) return;
  if (run_.isDebug) VyrKroOutput::GetOut() << "\nAppel de RunDistPCrvPCrv en rattrap des XPCrvPCrv\n";
  isComputed_ = RunDistPCrvPCrv();
}

// Runs inside RunXPCrvPCrv after its result was refused as too far from the vertex. The error
// thrown at the end is caught by the Try around that call and becomes an ordinary false.
void VyrTopHealLoopCorner::RunFallbacks() {
  if (isComputed_) return;
  isComputed_ = RunSpecialX();
  if (!isComputed_ && IsTangent()) {
    isComputed_ = RunDistPtPCrv();
  } else if (!isComputed_) {
    isComputed_ = RunXPCrvPCrv();
    if (!isComputed_) {
      if (run_.isDebug) VyrKroOutput::GetOut() << "\nAppel de RunDistPCrvPCrv en rattrap des XPCrvPCrv\n";
      isComputed_ = RunDistPCrvPCrv();
    }
  }
  if (!isComputed_) ThrowBadTopology();
}

// ---- Ways to find the corner

template <class Method>
bool VyrTopHealLoopCorner::Try(Method method) {
  if (VyrIsMissing({healVertex_, sides_[0].edge, sides_[1].edge, sides_[0].pcurve, sides_[1].pcurve})) return false;
  // Turns an error into false, so that the caller can go on to the next method. Parameters already
  // written by the failed method are not restored.
  try {
    return method();
  } catch (const VyrError&) {
    return false;
  }
}

bool VyrTopHealLoopCorner::RunXPCrvPCrv() {
  return Try([this] {
    // One intersection at a time: whoever wants another run must release the old one first, or
    // this attempt fails.
    if (intersection_) ThrowBadTopology();
    const VyrCrvLimits limits1 = GetSearchLimits(sides_[0]), limits2 = GetSearchLimits(sides_[1]);
    intersection_.reset(VyrCreateIntersection(GetContainer()->GetFactory(), GetSoftwareConfiguration(),
                                              sides_[0].pcurve, limits1, sides_[1].pcurve, limits2));
    if (!intersection_) return false;
    intersection_->Run();
    // Caps the count at 100, which then stands for any number above 99: 250 solutions become 100
    // and are refused below as an overlap.
    nbIntersections_ = std::min(intersection_->GetNumberOfPoints(), kMostIntersections + 1);
    if (nbIntersections_ == 0) return false;

    VyrMathPoint reference;
    if (nbIntersections_ > 1 && !FindReferencePoint(reference)) {
      // Released and reset so that the second pass can intersect again, when FindReferencePoint
      // may draw on the other corners.
      intersection_.reset();
      nbIntersections_ = 0;
      pendingCase_ = kSharpCase;
      return false;
    }
    if (nbIntersections_ > kMostIntersections) ThrowBadTopology();
    TakeNearestIntersection(nbIntersections_ > 1 ? &reference : nullptr);
    SetTracePoints();

    const bool isChecked = run_.IsAtLevel(VyrKroVersionLevel_TopHeal_R17SP3) || run_.sasMode;
    if (!isChecked || !checksWithTarget_ || IsIntersectionNearVertex()) return true;
    // RunFallbacks may call this method again. Without the release the nested call would fail at
    // its first test, and without the switched-off check it could refuse the same crossing and
    // come back here again.
    intersection_.reset();
    checksWithTarget_ = false;
    RunFallbacks();
    return isComputed_;
  });
}

// Of an edge that was given its curve and its ends.
bool VyrTopHealLoopCorner::FindGivenEnd(VyrMathPoint& point) {
  for (const Side& side : sides_) {
    VyrPointOnEdgeCurve* given = nullptr;
    if (side.edge->HasResCurve()) side.edge->GetInputPoecAtVertex(healVertex_, given);
    if (!given) continue;
    point = given->GetMathPoint();
    return true;
  }
  return false;
}

// Tries a target point first. The second pass then uses the barycentre of the corners at the
// vertex or a given end; the first pass tries the guides. False means that the corner can wait,
// while an error means that it cannot and makes the intersection fail.
bool VyrTopHealLoopCorner::FindReferencePoint(VyrMathPoint& point) {
  if (healVertex_->HasTargetPoint()) {
    healVertex_->GetTargetPoint(point);
    return true;
  }
  if (pendingCase_ == kSharpCase) {
    if (!healVertex_->GetLoopCornerBarycenter(point) && !FindGivenEnd(point)) ThrowBadTopology();
    // The choice can now be made, so the case is no longer pending and RunSharpCase may go on to
    // its other methods if this one fails.
    pendingCase_ = 0;
    return true;
  }
  if (pendingCase_ != 0) ThrowBadTopology();
  if (healVertex_->ComputeTargetFromGuides()) {
    healVertex_->GetTargetPoint(point);
    return true;
  }
  const bool canWait =
      IsAtGivenGeometry() || (run_.simplificationMode != 0 && run_.IsAtLevel(VyrKroVersionLevel_XSimplif_R28SP1));
  if (!canWait) ThrowBadTopology();
  return false;
}

// Without a reference there is one.
void VyrTopHealLoopCorner::TakeNearestIntersection(const VyrMathPoint* reference) {
  double nearest = -1;
  for (intersection_->BeginningPoint(); intersection_->NextPoint();) {
    const VyrMathPoint middle = GetMiddle(intersection_->GetMathPoint(1), intersection_->GetMathPoint(2));
    const double distance = reference ? middle.DistanceTo(*reference) : 0;
    // A negative value means that none is taken yet, and on a tie the earlier one stays: distances
    // 5, 2, 2 select the second. The distance is 0 without a reference, so the first solution
    // wins.
    if (nearest >= 0 && distance >= nearest) continue;
    nearest = distance;
    for (int i : {0, 1}) sides_[i].param = intersection_->GetCurveParam(i + 1);
  }
}

bool VyrTopHealLoopCorner::IsIntersectionNearVertex() {
  const VyrMathPoint points[2] = {GetPoint(sides_[0]), GetPoint(sides_[1])};
  const double between = points[0].DistanceTo(points[1]);
  // Used twice: for the gap between the two points and for the way of each to the reference. With
  // a resolution of 0.001, a vertex gap of 0.05 allows 0.05, and an unknown gap allows 0.1.
  const double largest =
      healVertex_->HasGap() ? std::max(run_.resolution, healVertex_->GetGap()) : 100 * run_.resolution;
  if (between > largest) {
    if (run_.isDebug) {
      VyrKroOutput::GetOut() << "\nLoopC : pb pour vtx " << GetTagOf(healVertex_->GetVertex())
                             << " : dMP1MP2 important =  " << between;
    }
    return false;
  }
  if (isCrtCorner_) return true;
  VyrMathPoint reference;
  if (healVertex_->HasTargetPoint()) {
    healVertex_->GetTargetPoint(reference);
  } else {
    healVertex_->GetAveragePointChecked(reference);
  }
  const double first = points[0].DistanceTo(reference), second = points[1].DistanceTo(reference);
  if (first <= largest && second <= largest) return true;
  if (run_.isDebug) {
    VyrKroOutput::GetOut() << "\nLoopC : pb pour vtx " << GetTagOf(healVertex_->GetVertex())
                           << " : dMPMPi important =  " << first << " - " << second;
  }
  return false;
}

// The vertex only splits an edge that goes elsewhere, and keeps its place along it. False where a new end has come
// there or passed it.
bool VyrTopHealLoopCorner::FindPlaceOnSplitEdge(VyrMathPoint& point) {
  const VyrMathPoint before = point;
  const auto project = [this, &point](const Side& side) {
    const VyrPCurve& curve = *side.pcurve;
    return curve.EvalPoint(VyrCrvParam(VyrFindNearest(curve, point, GetSearchLimits(side)), &curve));
  };
  // The new curve of each half may only reach to the other one.
  for (const Side& side : sides_) point = project(side);
  for (const Side& side : sides_) {
    VyrTopHealVertex* const other = VyrCastToHealVertex(side.edge->GetOtherVertex(healVertex_));
    VyrMathPoint endBefore, end;
    if (!other) return false;
    other->GetAveragePoint(endBefore);
    const VyrMathVector way = endBefore - before;
    // Looks along the way from the vertex to the former other end. With the vertex at 0 and that
    // end at 10, a point at 3 and a new end at 7 give 10 * 4, which passes; a new end at 2 gives
    // 10 * -1 and is refused.
    if (other->GetLoopCornerBarycenter(end) && way * (end - point) <= run_.resolution * way.Norm()) return false;
  }
  // The point lies on the second pcurve, so its distance to the first one tells whether both
  // halves still run together here.
  return point.DistanceTo(project(sides_[0])) <= std::max(100 * run_.resolution, GetVertexGap());
}

bool VyrTopHealLoopCorner::FindPointToProject(VyrMathPoint& point) {
  if (run_.flexibleMode || run_.IsAtLevel(VyrKroVersionLevel_TopHeal_AvoidInvalidElt)) {
    if (healVertex_->HasTargetPoint()) {
      healVertex_->GetTargetPoint(point);
      return true;
    }
    if (healVertex_->HasBorderPoint()) {
      healVertex_->GetBorderPoint(point);
      return true;
    }
    if (pendingCase_ == kTangentCase && (healVertex_->GetLoopCornerBarycenter(point) || FindGivenEnd(point)))
      return true;
    if (IsAtGivenGeometry()) {
      const bool isLaidDown = sides_[0].edge->HasLaydownCurve() && sides_[1].edge->HasLaydownCurve();
      // In the first pass only edges that both have a laydown curve may use the average point at
      // given geometry. Others must wait for the second pass, and their place is then checked
      // along the split edge.
      const bool isTooEarly = !isLaidDown && pendingCase_ != kTangentCase;
      if (isTooEarly || !healVertex_->IsOrdered() || healVertex_->GetNbEdges() != 2) return false;
      healVertex_->GetAveragePoint(point);
      return isLaidDown || FindPlaceOnSplitEdge(point);
    }
  }
  healVertex_->GetAveragePointChecked(point);
  return true;
}

bool VyrTopHealLoopCorner::RunDistPtPCrv() {
  return Try([this] {
    VyrMathPoint point;
    if (!FindPointToProject(point)) return false;
    for (Side& side : sides_) {
      const std::unique_ptr<VyrDistanceMinPtCrv> distance(VyrCreateDistanceMin(
          GetContainer()->GetFactory(), GetSoftwareConfiguration(), point, side.pcurve, VyrSkillAdvanced));
      if (VyrIsMissing({distance.get()})) return false;
      if (run_.IsAtLevel(VyrKroVersionLevel_Fillet_R19SP4)) distance->SetLimits(GetSearchLimits(side));
      distance->Run();
      // Both sides are written before the distances are judged. RunSpecialX relies on this: it
      // starts from these parameters even when the projection counts as failed.
      side.distance = distance->GetDistance();
      side.param = distance->GetCurveParam();
    }
    SetTracePoints();

    double largest = 100 * run_.resolution;
    if (run_.IsAtLevel(VyrKroVersionLevel_Fillet_R18SP3) && healVertex_->HasGap()) {
      const double gap = healVertex_->GetGap();
      // A known gap is added, not substituted. With a resolution of 0.001, a gap of 0.3 allows
      // 0.4; a gap of 0.05 leaves 0.1, but allows 0.15 in step mode because it exceeds 0.01.
      if (gap > largest || (run_.stepMode && gap > 10 * run_.resolution)) largest += gap;
    }
    return sides_[0].distance <= largest && sides_[1].distance <= largest;
  });
}

bool VyrTopHealLoopCorner::RunSpecialX() {
  return Try([this] {
    // The search needs start values on both pcurves. At given geometry without a target they must
    // be there from an earlier method; otherwise a projection supplies them.
    if (IsAtGivenGeometry() && !healVertex_->HasTargetPoint()) {
      for (const Side& side : sides_) {
        if (!side.param.IsOnCurve(side.pcurve)) return false;
      }
    } else if (!RunDistPtPCrv() && run_.isDebug) {
      VyrKroOutput::GetOut() << "\nRunDistPtPCrv KO en prepro de RunSpecialX\n";
    }
    const auto getLimits = [](const Side& side) { return side.limits ? *side.limits : side.pcurve->GetLimits(); };
    const int failure =
        VyrSpecialPCrvPCrvInitReconv(GetSoftwareConfiguration(), sides_[0].pcurve, sides_[1].pcurve,
                                     getLimits(sides_[0]), getLimits(sides_[1]), sides_[0].param, sides_[1].param);
    if (failure) return false;
    const double gap = GetPCurveGap();
    // Above 100 times the resolution the result passes only if the vertex had a gap at least as
    // large. With a resolution of 0.001, a gap of 0.25 is accepted beside a vertex gap of 0.3 and
    // refused if that is unknown.
    if (gap > 100 * run_.resolution && (!healVertex_->HasGap() || gap > healVertex_->GetGap())) {
      if (run_.isDebug) {
        VyrKroOutput::GetOut() << "\nSpecXisKO trouve des pts distants de +100*Tol"
                               << (healVertex_->HasGap() ? " et + gap initial \n" : "\n");
      }
      return false;
    }
    SetTracePoints();
    return true;
  });
}

// Curves that pass each other in a gap may come as near elsewhere: the end of an edge that was made anew tells where.
bool VyrTopHealLoopCorner::RunDistFromGuide() {
  return Try([this] {
    // Picks the second edge when the first is not healed, whether or not that one is, hence the
    // test on the next line.
    VyrTopHealEdge* const healed = sides_[sides_[0].edge->IsHealed() ? 0 : 1].edge;
    VyrTopHealEndRecord* guide = nullptr;
    if (healed->IsHealed()) healed->GetEndSurParams(healVertex_, guide);
    if (!guide) return false;
    VyrMathPoint place;
    healed->GetEndSurParamsPoint(guide, place);
    const double largest = std::max(100 * run_.resolution, GetVertexGap());
    // Collected apart and copied only after both projections succeed, so a failure leaves the
    // sides as they were.
    VyrCrvParam params[2];
    for (const int i : {0, 1}) {
      const std::unique_ptr<VyrDistanceMinPtCrv> distance(VyrCreateDistanceMin(
          GetContainer()->GetFactory(), GetSoftwareConfiguration(), place, sides_[i].pcurve, VyrSkillAdvanced));
      distance->SetLimits(GetSearchLimits(sides_[i]));
      distance->Run();
      if (!distance->HasSolution() || distance->GetDistance() > largest) return false;
      params[i] = distance->GetCurveParam();
    }
    for (const int i : {0, 1}) sides_[i].param = params[i];
    SetTracePoints();
    return true;
  });
}

bool VyrTopHealLoopCorner::RunDistPCrvPCrv() {
  if (RunDistFromGuide()) return true;
  return Try([this] {
    if (distanceCrvCrv_) ThrowBadTopology();
    distanceCrvCrv_.reset(VyrCreateDistanceMin(GetContainer()->GetFactory(), GetSoftwareConfiguration(),
                                               sides_[0].pcurve, sides_[1].pcurve, VyrSkillBasic));
    if (VyrIsMissing({distanceCrvCrv_.get()})) return false;
    // The nearest approach is accepted whatever its length. The distance is kept for the dump, and
    // judging the corner is left to the callers.
    minDistance_ = distanceCrvCrv_->GetDistance();
    for (int i : {0, 1}) sides_[i].param = distanceCrvCrv_->GetCurveParam(i + 1);
    SetTracePoints();
    return true;
  });
}

// Two edges that meet at both ends may cross or come nearest to each other at the other one.
bool VyrTopHealLoopCorner::IsAtOtherCommonVertex() {
  VyrTopOpVertex* const other = sides_[0].edge->GetOtherVertex(healVertex_);
  // An edge that closes on this vertex has no other end to confuse it with, and edges with
  // different far ends share only this one.
  if (other == healVertex_ || other != sides_[1].edge->GetOtherVertex(healVertex_)) return false;
  const VyrMathPoint found = GetMiddle(GetPoint(sides_[0]), GetPoint(sides_[1]));
  VyrMathPoint here, there;
  healVertex_->GetAveragePoint(here);
  other->GetAveragePoint(there);
  return found.DistanceTo(there) < found.DistanceTo(here);
}

// ---- Second pass

void VyrTopHealLoopCorner::RunPendingCase() {
  if (pendingCase_ == 0 || pendingCase_ != (IsTangent() ? kTangentCase : kSharpCase)) ThrowBadTopology();
  if (pendingCase_ == kTangentCase) {
    RunTangentCase();
  } else {
    RunSharpCase();
  }
  // Comes before the check below, so that the gap is judged with the final parameters.
  for (Side& side : sides_) SnapParamToGivenEnd(side);
  pendingCase_ = 0;
  isDone_ = true;
  // A computed corner must pass the gap test. One that was not computed is accepted only if its
  // ends came from the neighbouring corners.
  if (isComputed_ ? !IsPendingResultGood() : !isTakenFromNeighbours_) ThrowBadTopology();
}

bool VyrTopHealLoopCorner::IsPendingResultGood() {
  for (const Side& side : sides_) {
    if (!side.param.IsOnCurve(side.pcurve)) return false;
  }
  const double gap = GetPCurveGap();
  // One of three limits is enough. With a resolution of 0.001 and a vertex gap of 0.2, the first
  // allows 0.1 and the second just under 0.221; the third depends on the tolerance for creating
  // gaps.
  return gap <= 100 * run_.resolution || gap < 1.1 * GetVertexGap() + run_.resolution ||
         gap < run_.gapCreationTolerance + run_.resolution;
}

void VyrTopHealLoopCorner::RunTangentCase() {
  const bool isBesideTangent = sides_[0].edge->IsCanonicalTangent() || sides_[1].edge->IsCanonicalTangent();
  if (isBesideTangent && healFace_->IsCanonical()) {
    TakeFromNeighbours();
  } else if (!isComputed_) {
    isComputed_ = RunDistPtPCrv() || RunSpecialX();
  }
}

// Each edge ends where the corner on its other face has put it.
void VyrTopHealLoopCorner::TakeFromNeighbours() {
  // The corners on the other faces must be computed already, or GetCornerPoint throws. The
  // parameters taken belong to the pcurves of those faces, not to the ones of this corner, and
  // isComputed_ is not set for them.
  for (Side& side : sides_) {
    VyrTopOpFace* const otherFace = side.edge->GetOtherFace(healFace_);
    VyrTopOpEdge* const neighbour = healVertex_->GetAdjacentEdgeOnFace(side.edge, otherFace);
    VyrTopHealLoopCorner* const corner =
        VyrCastToHealLoopCorner(healVertex_->FindLoopCornerOnFace(neighbour, otherFace));
    if (!corner) ThrowBadTopology();
    const VyrPCurve* const healed = side.edge->GetHealedPCurve(otherFace);
    corner->GetCornerPoint(healed ? healed : side.edge->GetPCurveOfFace(otherFace), side.param);
  }
  isTakenFromNeighbours_ = true;
}

// ---- Relimitation

void VyrTopHealLoopCorner::RunRlnc() {
  if (VyrIsMissing({healVertex_, healFace_, sides_[0].edge, sides_[1].edge})) return;
  if (!relimitationWasDone_) {
    // Needed before a new run: a kept intersection would make the next one fail, the old curves
    // may be out of date, and a corner still marked as done would be refused by RunCorner.
    CleanOperators();
    ReadCurves();
    isLightOneEnd_ = isLightBothEnds_ = isLightIsopar_ = false;
    isComputed_ = isDone_ = isTakenFromNeighbours_ = false;
    pendingCase_ = 0;
    cornerAngle_ = minDistance_ = sides_[0].distance = sides_[1].distance = -1;
    nbIntersections_ = -1;
    checksWithTarget_ = true;
  }
  const VyrTopHealEdge &first = *sides_[0].edge, &second = *sides_[1].edge;
  // An excluded edge beside one that is not healed has nothing new to meet, so outside flexible
  // mode both edges keep their input ends without a search.
  const bool keepsInputEnds = (first.IsExcluded() && !second.IsHealed()) || (second.IsExcluded() && !first.IsHealed());
  if (!run_.flexibleMode && keepsInputEnds) {
    RunRelimitationCorner();
  } else {
    RunCorner();
  }
}

void VyrTopHealLoopCorner::RunRelimitationCorner() {
  for (Side& side : sides_) {
    if (!side.edge->IsBoundedBy(healVertex_)) ThrowInvalidInput();
    side.param = GetInputEnd(side);
  }
  isComputed_ = isByRelimitation_ = true;
}

// Edges whose curves do not meet are made anew.
void VyrTopHealLoopCorner::CheckEdgeCurveGap() {
  if (!healVertex_->NeedsRelimitation() || !healVertex_->IsOrdered() || relimitationWasDone_) ThrowInvalidInput();
  const double vertexGap = GetVertexGap();
  const double gap = GetCornerGap(true);
  // The edge curves may lie as far apart as the vertex already did. With a vertex gap of 0.05 and
  // a resolution of 0.001, 0.0505 is left alone and 0.052 has the edges relimited.
  if (gap <= vertexGap + run_.resolution) return;
  if (run_.isDebug) {
    VyrKroOutput::GetOut() << "\n LoopC_Vtx_" << GetTagOf(healVertex_->GetVertex()) << "_Fac_"
                           << GetTagOf(healFace_->GetFace()) << " distWithEC=" << gap << "  prOrigGap= " << vertexGap;
  }
  healVertex_->RelimitHealedEdges();
}

// ---- End points, clean-up, dump

void VyrTopHealLoopCorner::UpdateHealedPoecs() {
  if (VyrIsMissing({healVertex_, sides_[0].edge, sides_[1].edge})) return;
  for (int i : {0, 1}) {
    VyrTopHealEdge& edge = *sides_[i].edge;
    // A neutral edge keeps its end point. So does an invariant one, unless the edge on the other
    // side is a scar.
    const bool isKept = edge.IsNeutral() || (edge.IsInvariant() && !sides_[1 - i].edge->IsScar());
    if (!isKept) edge.ComputeHealedPoec(healVertex_);
  }
}

// For whoever looks into the model after a debug run; the first method's points stay.
void VyrTopHealLoopCorner::SetTracePoints() {
  if (!run_.isDebug || sides_[0].tracePoint || sides_[1].tracePoint) return;
  for (Side& side : sides_) {
    side.tracePoint = GetContainer()->GetFactory()->CreatePointOnCurve(side.pcurve, side.param);
  }
}

// Trace points are made by the factory and must be removed through it. Clearing the pointers lets
// SetTracePoints make new ones and keeps a second call, as from the destructor, from removing them
// twice.
void VyrTopHealLoopCorner::CleanOperators() {
  intersection_.reset();
  distanceCrvCrv_.reset();
  for (Side& side : sides_) {
    if (side.tracePoint) GetContainer()->GetFactory()->Remove(side.tracePoint);
    side.tracePoint = nullptr;
  }
}

void VyrTopHealLoopCorner::Dump() {
  VyrTopOpLoopCorner::Dump();
  VyrTopOpDump out(dumpLevel_, GetDumpStream());
  if (!out) return;
  // Values still at -1 were never computed; the angle then shows as about -57.3, since it is
  // converted to degrees.
  out << "\n"
      << std::string(47, ' ') << "-- HealCorner --"
      << "\n  _CornerAngle  : " << cornerAngle_ * VyrRadianToDegree << "\n  _distMin      : " << minDistance_
      << "\n  _distMin1     : " << sides_[0].distance << "\n  _distMin2     : " << sides_[1].distance
      << "\n  _NbX          : " << nbIntersections_ << "\n  Gap Corner    : ";
  // GetCornerGap throws or returns its placeholder for a corner that is not computed, so it must
  // not be asked then.
  if (isComputed_) {
    out << GetCornerGap();
  } else {
    out << "unknown";
  }
  for (int i : {0, 1}) {
    if (sides_[i].tracePoint) out << "\n  tag de _Poc" << i + 1 << "  : " << sides_[i].tracePoint->GetTag();
  }
}
