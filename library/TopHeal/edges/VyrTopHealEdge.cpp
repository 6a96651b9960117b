/*
 * Keeps what healing knows about one edge: the faces and surfaces on its two sides, the guide
 * points at its two ends, what was prescribed for it, and the healed curve with its p-curves, end
 * points and parameters. Prepare finds the faces, guides are then recorded per end, and the
 * computing steps read both and write into the healed data, which queries by vertex or face read
 * back. Pairs are indexed from 0, by side or with the start before the end. FreeUnusedGeom clears
 * away leftover geometry, and UpdateModel ties the edge to its image in the duplicated body.
 */
#include "VyrTopHealEdge.h"
#include "VyrTopHealStateText.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "VyrBody.h"
#include "VyrCloneAndMovePCurve.h"
#include "VyrDistanceMinPtCrv.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeCurveComputation.h"
#include "VyrErrors.h"
#include "VyrExtrapolAndReconvergeSharpCrvSur.h"
#include "VyrGeoFactory.h"
#include "VyrIPGMFrFSimilarCurve.h"
#include "VyrInclusionPtCrv.h"
#include "VyrInclusionPtSur.h"
#include "VyrIntersectionSurSurGen.h"
#include "VyrIntersectionSurSurWithInits.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrLayDownCrvSur.h"
#include "VyrPCurve.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrProjectionCrvSur.h"
#include "VyrResultCurves.h"
#include "VyrSetOfSurParams.h"
#include "VyrShell.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopData.h"
#include "VyrTopHealCanonicalX.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealContext.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealVertex.h"
#include "VyrTopOpDump.h"
#include "VyrTopTools.h"
#include "VyrTransfoManager.h"
#include "VyrTryConfusionCrvCrv.h"

namespace {
// What the factory still needs stays.
void RemoveIfUnused(VyrGeoFactory* factory, VyrGeometry* object) {
  // A null factory or object makes this a no-op. The deleted test keeps an object from being
  // removed twice when several places still point to it.
  if (factory && object && !object->IsUsed() && !object->IsDeleted()) factory->Remove(object);
}
}  // namespace

VyrTopHealEdge::VyrTopHealEdge(VyrEdge* edge, VyrTopHealContainer* container, VyrTopHealState state)
    : VyrTopOpEdge(edge, container), cellType_(state) {
  SetVariant(VyrTopOpStandard);
  // The run settings come from the container, so without one the rest of the setup is left out.
  if (VyrIsMissing({container})) return;
  run_ = VyrTopHealRun(*container);
  // IsSmooth makes its test on pairs of planes only while this value is -1, so a nonzero crt turns
  // that test off from the beginning.
  if (run_.crt != 0) planePairRule_ = 0;
}

VyrTopHealEdge::~VyrTopHealEdge() = default;

// At diagnosis level 0 an error goes straight to the caller and leaves no record. At other levels
// the edge is first listed as unsolved and its state changed, and the error goes on unless the
// level is 2 or 3. At those two levels the caller gets control back as if the step had succeeded,
// so it has to look at the state.
void VyrTopHealEdge::RunGuarded(void (VyrTopHealEdge::*step)()) {
  if (run_.errorDiagnosisLevel == 0) {
    (this->*step)();
    return;
  }
  try {
    (this->*step)();
  } catch (const VyrError&) {
    VyrTopHealContainer* const container = VyrGetHealContainer(this);
    container->AddUnsolvedCell(GetEdge());
    container->Change(this, VyrTopHealUnsolved);
    if (run_.errorDiagnosisLevel != 2 && run_.errorDiagnosisLevel != 3) throw;
  }
}

// The intersection knows much that nobody asks for any more; many edges would keep much memory.
void VyrTopHealEdge::RunComputeHealedCurve() {
  // When the step ends without a finished curve the intersection stays, because
  // GetUpdatedHealedCurve reads its curve and exit points from it.
  RunGuarded(&VyrTopHealEdge::ComputeHealedCurve);
  if (healed_.isDone) sharpIntersection_.reset();
}

// ---- Shell and faces

VyrShell* VyrTopHealEdge::GetShell() {
  const VyrTopHealContainer* const container = VyrGetHealContainer(this);
  // The container's shell goes before the one set on the edge; shell_ counts only where the
  // container has none.
  VyrShell* const shell = container && container->HasShell() ? container->GetShell() : shell_;
  if (!shell) VyrKronull();
  return shell;
}

void VyrTopHealEdge::SetShell(VyrShell* shell) {
  if (VyrIsMissing({shell})) return;
  // Setting the same shell again is harmless, but a different one is refused, as the faces may
  // already have been looked up on the first.
  if (shell_ && shell_ != shell) ThrowInvalidInput();
  shell_ = shell;
}

// Looks up at most two faces beside the edge on its shell and takes their heal faces from the
// container, which creates them when needed. Once faces are known a further call does nothing. One
// face found means null for the second side; none at all is reported.
void VyrTopHealEdge::Prepare() {
  if (IsInitialized() || HasFaces()) return;
  VyrFace* cells[2] = {};
  const int count = VyrTopTools::GetBnddFacesOnShell(GetEdge(), GetShell(), GetBody(), cells, 2);
  if (count < 1) return VyrKronull();
  VyrTopHealContainer* const container = VyrGetHealContainer(this);
  VyrTopHealFace* const first = container->GetOrCreateHealFace(cells[0]);
  SetFaces(first, count > 1 ? container->GetOrCreateHealFace(cells[1]) : nullptr);
}

int VyrTopHealEdge::GetNbFaces() {
  // Loops over the faces stop at this count, so the copy of the first side that OnFreeBorder makes
  // is not visited as a further face.
  return IsFreeBorder() ? 1 : 2;
}

VyrTopOpFace* VyrTopHealEdge::GetFace(int i) {
  // Faces are counted from 1 but sides_ from 0. An index other than 1 or 2 gives null here and
  // ends in the same report as a side without a face.
  VyrTopOpFace* const face = i == 1 || i == 2 ? sides_[i - 1].face : nullptr;
  if (!face) VyrKronull();
  return face;
}

VyrTopHealFace* VyrTopHealEdge::GetFaceAt(int i) {
  return VyrCastToHealFace(GetFace(i));
}

// Unlike GetFace, this raises no error of its own for a side that has no face.
void VyrTopHealEdge::GetStdHealFaces(VyrTopHealFace*& first, VyrTopHealFace*& second) {
  first = VyrCastToHealFace(sides_[0].face);
  second = VyrCastToHealFace(sides_[1].face);
}

// Lets the single face of a free border stand on both sides, so that steps written for two sides
// work there too. A second side that already holds a different face contradicts this and is
// refused.
void VyrTopHealEdge::OnFreeBorder() {
  if (!run_.healFreeBorders) return;
  Prepare();
  if (sides_[1].face && sides_[1].face != sides_[0].face) ThrowBadTopology();
  sides_[1].face = sides_[0].face;
  sides_[1].surface = sides_[0].surface;
  sides_[1].sideInFace = sides_[0].sideInFace;
  // The p-curve may not have been fetched yet. Stepping the iterator is relied on to fill it in,
  // and it must happen before the copy below.
  if (!sides_[0].pcurve) {
    ResetPCurveIterator();
    NextPCurve();
  }
  sides_[1].pcurve = sides_[0].pcurve;
}

// A face found on neither side may still be the replacement of one, and then changes_ tells which
// side is meant. Two equal entries there, such as two nulls, cannot tell the sides apart and count
// as an error. Where one face stands on both sides, both surfaces are set.
void VyrTopHealEdge::SetSurfaceOfFace(VyrTopOpFace* face, VyrSurface* surface) {
  bool isFirst = face && face == sides_[0].face;
  bool isSecond = face && face == sides_[1].face;
  if (!isFirst && !isSecond) {
    if (!face || changes_[0].replacing == changes_[1].replacing) ThrowBadTopology();
    isFirst = face == changes_[0].replacing;
    isSecond = face == changes_[1].replacing;
    if (!isFirst && !isSecond) ThrowBadTopology();
  }
  if (isFirst) sides_[0].surface = surface;
  if (isSecond) sides_[1].surface = surface;
}

bool VyrTopHealEdge::IsFaceChanged(const VyrTopOpFace* face) const {
  // Both sides are tested, since one face can stand on both and its replacement may be recorded
  // for either.
  return face && ((face == sides_[0].face && changes_[0].replaced) || (face == sides_[1].face && changes_[1].replaced));
}

int VyrTopHealEdge::CountFlaggedFaces() {
  int count = 0;
  for (int i = 1; i <= GetNbFaces(); ++i) count += GetFaceAt(i)->IsSurfaceFixed();
  return count;
}

bool VyrTopHealEdge::HasSpecialFace() {
  for (int i = 1; i <= GetNbFaces(); ++i) {
    VyrTopHealFace* const face = GetFaceAt(i);
    if (face->IsFlexible() || face->IsVanished()) return true;
  }
  return false;
}

// Needs a given curve, no flexible face and at least one transformed face. A transformed face
// beside an ordinary one gives true; a transformed face beside a flexible one gives false,
// whichever comes first.
bool VyrTopHealEdge::IsResCurveOnNonFlaggedFaces() {
  bool isTransformed = false;
  if (!given_.curve) return false;
  for (int i = 1; i <= GetNbFaces(); ++i) {
    VyrTopHealFace* const face = GetFaceAt(i);
    if (face->IsFlexible()) return false;
    isTransformed = isTransformed || face->IsTransformed();
  }
  return isTransformed;
}

int VyrTopHealEdge::GetAllCommonFaces(VyrTopHealEdge* edge, VyrListPtrVyrTopHealFace& faces) {
  // The list is emptied before the check, so a missing edge leaves no faces from an earlier call.
  faces.RemoveAll();
  if (VyrIsMissing({edge})) return 0;
  for (int i = 1; i <= edge->GetNbFaces(); ++i) {
    VyrTopHealFace* const face = edge->GetFaceAt(i);
    if (IsFaceOf(face)) faces.Append(face);
  }
  return faces.Size();
}

VyrTopOpFace* VyrTopHealEdge::FindSharedFace(VyrTopHealEdge* edge) {
  if (!edge || edge->IsNonManifold()) ThrowBadTopology();
  // Both edges must have reached the same stage: both initialized, or both with their faces.
  // Otherwise the surfaces compared below need not be set on both.
  if (!(IsInitialized() && edge->IsInitialized()) && !(HasFaces() && edge->HasFaces())) ThrowBadTopology();
  // Sides are matched by the identity of their surfaces, so two equal but separate surfaces do not
  // count as shared.
  const auto isOnSurface = [this](const VyrSurface* surface) {
    return surface == sides_[0].surface || surface == sides_[1].surface;
  };
  bool first = isOnSurface(edge->sides_[0].surface);
  // The second side of a border can repeat the first. Testing it too would make a single match
  // look like two.
  bool second = !edge->IsFreeBorder() && isOnSurface(edge->sides_[1].surface);
  if (first && second) {
    // Where both sheets are cut, the one that has changed is meant.
    first = edge->sides_[0].face->IsFlexible(), second = edge->sides_[1].face->IsFlexible();
    // Two matches can be told apart only when exactly one face is flexible; with both or neither
    // there is no ground for a choice.
    if (first == second) ThrowBadTopology();
  }
  return first ? edge->sides_[0].face : second ? edge->sides_[1].face : nullptr;
}

// ---- Prescriptions

bool VyrTopHealEdge::HasExternalCurveSpec() const {
  return given_.curve || given_.isTangent || given_.isIsoparametric || given_.laydownCurve;
}

bool VyrTopHealEdge::GetMergedEdge(VyrTopHealEdge** edge) const {
  if (edge) *edge = given_.mergeEdge;
  return given_.mergeEdge != nullptr;
}

bool VyrTopHealEdge::GetReplacingEdge(VyrTopHealEdge** edge) const {
  // Unlike GetMergedEdge, this says no for a vanished edge, and it then leaves the caller's
  // pointer as it was instead of writing null.
  if (!given_.mergeEdge || IsVanished()) return false;
  if (edge) *edge = given_.mergeEdge;
  return true;
}

int VyrTopHealEdge::GetEndCount(VyrTopOpVertex* vertex) {
  // The vertex must be checked first: the index below is 0 for the start and 1 for whatever is not
  // the start, so a vertex of another edge would pass for the end.
  if (!vertex || !IsBoundedBy(vertex)) ThrowInvalidInput();
  return given_.endCounts[!IsStartVertex(vertex)];
}

bool VyrTopHealEdge::IsEndSet(VyrTopOpVertex* vertex) {
  if (!vertex || !IsBoundedBy(vertex)) ThrowInvalidInput();
  return given_.hasNewVertex[!IsStartVertex(vertex)];
}

bool VyrTopHealEdge::HasInputPoecAtVertex(VyrTopOpVertex* vertex) {
  if (VyrIsMissing({vertex})) return false;
  return given_.poecs[IsAtEnd(vertex)] != nullptr;
}

void VyrTopHealEdge::GetInputPoecAtVertex(VyrTopOpVertex* vertex, VyrPointOnEdgeCurve*& point) {
  if (!vertex || !IsBoundedBy(vertex)) ThrowInvalidInput();
  point = given_.poecs[!IsStartVertex(vertex)];
}

// ---- Guides

void VyrTopHealEdge::SetEndSurParamsOnSurfaces(VyrTopOpVertex* vertex, VyrSurface* a, VyrSurface* b,
                                               const VyrSurParam& onA, const VyrSurParam& onB, bool* accepted) {
  // The caller may name the surfaces in either order, but the record is stored in the order of the
  // sides. GetEndSurParamsPoint and MakeGuideLine pick parameters by side and depend on that. If
  // both sides have the same surface, the first branch takes the parameters as given.
  if (a == sides_[0].surface && b == sides_[1].surface) {
    SetEndSurParams(vertex, std::make_unique<VyrTopHealEndRecord>(VyrTopHealEndRecord{a, b, onA, onB}), accepted);
  } else if (a == sides_[1].surface && b == sides_[0].surface) {
    SetEndSurParams(vertex, std::make_unique<VyrTopHealEndRecord>(VyrTopHealEndRecord{b, a, onB, onA}), accepted);
  } else {
    ThrowBadTopology();
  }
}

void VyrTopHealEdge::GetEndSurParams(VyrTopOpVertex* vertex, VyrTopHealEndRecord*& record) {
  record = guides_[IsAtEnd(vertex)].get();
}

bool VyrTopHealEdge::HasEndInfoAtVertex(VyrTopOpVertex* vertex) {
  VyrTopHealEndRecord* record = nullptr;
  GetEndSurParams(vertex, record);
  return record != nullptr;
}

// Passes ownership of the record to the caller. The slot is null afterwards, so HasEndInfoAtVertex
// then answers false for this end.
std::unique_ptr<VyrTopHealEndRecord> VyrTopHealEdge::ClearEndSurParams(VyrTopOpVertex* vertex) {
  if (!vertex || IsNonManifold()) VyrKronull();
  return std::move(guides_[IsAtEnd(vertex)]);
}

void VyrTopHealEdge::FreeEndData(VyrTopOpVertex* vertex) {
  ClearEndSurParams(vertex).reset();
}

// Gives the point halfway between the guide's places on the two surfaces, so that a gap is shared
// evenly: heights 0 and 2 give 1. A free border uses its first surface alone. The record must be
// one of the two held here, compared by address.
void VyrTopHealEdge::GetEndSurParamsPoint(const VyrTopHealEndRecord* record, VyrMathPoint& point) {
  if (!record || (record != guides_[0].get() && record != guides_[1].get()) || !sides_[0].surface) return VyrKronull();
  point = sides_[0].surface->EvalPoint(record->params[0]);
  if (IsFreeBorder()) return;
  if (sides_[1].surface) {
    point = point + (sides_[1].surface->EvalPoint(record->params[1]) - point) * 0.5;
  } else if (!run_.IsAtLevel(VyrKroVersionLevel_TopHeal_R26SP4_1)) {
    VyrKronull();
  }
}

bool VyrTopHealEdge::GetGuideGap(const VyrTopHealEndRecord* record, double& distance) {
  // Set to 0 first, so the caller has a defined value whenever the answer is false, also after an
  // evaluation that fails.
  distance = 0;
  if (!sides_[0].surface || !sides_[1].surface || !record) return false;
  try {
    distance =
        sides_[0].surface->EvalPoint(record->params[0]).DistanceTo(sides_[1].surface->EvalPoint(record->params[1]));
    return true;
  } catch (const VyrError&) {
    return false;
  }
}

bool VyrTopHealEdge::GetStartGuideGap(double& distance) {
  return GetGuideGap(guides_[0].get(), distance);
}

bool VyrTopHealEdge::GetEndGuideGap(double& distance) {
  return GetGuideGap(guides_[1].get(), distance);
}

double VyrTopHealEdge::GetTargetPointsDistance() {
  if (!targetPointsDistance_) ThrowBadTopology();
  return *targetPointsDistance_;
}

bool VyrTopHealEdge::IsTargetPointsDistanceSet() {
  return targetPointsDistance_.has_value();
}

void VyrTopHealEdge::UpdateEndVertices() {
  if (!IsInitialized()) ThrowBadTopology();
  for (VyrTopOpVertex* const vertex : GetVertices()) {
    if (VyrTopHealVertex* const end = VyrCastToHealVertex(vertex)) end->GenLoopCorners(this);
  }
}

// ---- Smoothness

bool VyrTopHealEdge::IsSmooth() {
  // The value -1 means that the pair of planes has not been looked at yet, so this part runs once.
  // For two planes the angle between them replaces whatever isSmooth_ held; that is why a value
  // already known is first kept as the geometric one.
  if (planePairRule_ == -1) {
    planePairRule_ = 0;
    if (isSmooth_ >= 0) isGeometricallySmooth_ = isSmooth_;
    if (sides_[0].face && sides_[1].face && sides_[0].face->IsPlane() && sides_[1].face->IsPlane()) {
      planePairRule_ = 1;
      const VyrMathVector normal1(sides_[0].face->GetPlane()->GetNormal()),
          normal2(sides_[1].face->GetPlane()->GetNormal());
      const double angle = normal1.GetAngleTo(normal2);
      // The normals of two planes that continue each other may point in opposite directions, so an
      // angle near pi counts like one near 0. With a tolerance of 0.01, angles of 0.005 and 3.14
      // are smooth and 1.57 is not.
      isSmooth_ = angle < GetTolerance() || std::numbers::pi - angle < GetTolerance();
    }
  }
  return VyrTopOpEdge::IsSmooth();
}

// Tells what the base class finds without the rule for planes. Where that rule has set isSmooth_,
// the value is taken out and replaced by -1 while the base class runs, then put back, so later
// calls of IsSmooth still see the planes' answer.
bool VyrTopHealEdge::IsGeometricallySmooth() {
  if (isGeometricallySmooth_ >= 0) return isGeometricallySmooth_ == 1;
  IsSmooth();
  if (planePairRule_ == 1) {
    const int ofPlanes = std::exchange(isSmooth_, -1);
    VyrTopOpEdge::IsSmooth();
    isGeometricallySmooth_ = std::exchange(isSmooth_, ofPlanes);
  } else {
    isGeometricallySmooth_ = isSmooth_;
  }
  if (isGeometricallySmooth_ < 0) VyrKronull();
  return isGeometricallySmooth_ == 1;
}

// Their surfaces would meet far beside it, or nowhere. As long as both stay it keeps its curve.
void VyrTopHealEdge::GoOnOverGap() {
  constexpr double kFlat = 10 * std::numbers::pi / 180;
  if (IsFreeBorder() || IsNonManifold() || HasSpecialFace() || !edgeCurve_) return;
  const double gap = edgeCurve_->GetGap();
  if (gap <= run_.lengthTolerance) return;
  // Called for its effect on the members. The test on planes has to be over before isSmooth_ is
  // set below, or the next call of IsSmooth would overwrite it.
  IsSmooth();
  for (const End& end : ends_) {
    // An end without a vertex counts as 10 degrees, which fails the test below, so such an edge is
    // left as it is.
    const double angle = end.vertex ? std::abs(GetAngleAt(end.vertex)) : kFlat;
    // Both ends must pass: the angle is below 10 degrees and the gap is wider than the angle times
    // the resolution. An angle of 0.1 with a resolution of 0.001 asks for a gap above 0.0001.
    if (angle >= kFlat || gap <= angle * run_.resolution) return;
  }
  isSmooth_ = ends_[0].isLocallySmooth = ends_[1].isLocallySmooth = 1;
}

void VyrTopHealEdge::MeasureSharpness(VyrShell* shell) {
  if (VyrIsMissing({GetEdge(), sides_[0].face, sides_[1].face})) return;
  // A measurement that is still held may not be replaced, so ComputeSharpness must not follow one
  // that has left a result.
  if (sharpness_) ThrowInvalidInput();
  constexpr double kHalfDegree = std::numbers::pi / 360;
  sharpness_ =
      GetEdge()->GetSharpness(GetTopData(), sides_[0].face->GetFace(), sides_[1].face->GetFace(), shell, kHalfDegree);
}

void VyrTopHealEdge::ComputeSharpness() {
  // The shell takes part only in flexible mode and for a manifold edge; otherwise the measurement
  // gets null for it.
  MeasureSharpness(run_.flexibleMode && !IsNonManifold() ? GetShell() : nullptr);
}

void VyrTopHealEdge::ComputeSharpnessIfSmooth() {
  if (!GetEdge()->IsSmooth()) return;
  if (run_.flexibleMode || !IsFrozen()) ThrowInvalidInput();
  MeasureSharpness(nullptr);
  // A sharpness of 0 is dropped, so GetSharpness gives null and TransferSharpness writes nothing
  // for an edge that is smooth after all.
  if (sharpness_ && sharpness_->sharpness == 0) sharpness_.reset();
}

const VyrTopSharpness* VyrTopHealEdge::GetSharpness() {
  return sharpness_ ? &*sharpness_ : nullptr;
}

void VyrTopHealEdge::TransferSharpness() {
  // IsModified makes sure that there is a result edge and that it is not the input edge, which
  // must not be written to here.
  if (IsFrozen() && sharpness_ && IsModified()) resultEdge_->SetStoredSharpness(*sharpness_);
}

// ---- Healed curve

bool VyrTopHealEdge::HasHealedPoecAtVertex(VyrTopOpVertex* vertex) {
  if (VyrIsMissing({vertex})) return false;
  return healed_.poecs[IsAtEnd(vertex)] != nullptr;
}

VyrPointOnEdgeCurve* VyrTopHealEdge::GetHealedPoecAtVertex(VyrTopOpVertex* vertex, short* side) {
  if (!vertex || !IsBoundedBy(vertex)) {
    VyrKronull();
    return nullptr;
  }
  if (side) *side = IsStartVertex(vertex) ? 1 : -1;
  return healed_.poecs[!IsStartVertex(vertex)];
}

// True when the healed point at this end differs from the edge's own, either because the own one
// was dropped or because another has taken its place. The point is handed out even when the answer
// is false, but side then stays 2 instead of 1 for the start or -1 for the end.
bool VyrTopHealEdge::GetEndPoecState(VyrTopOpVertex* vertex, VyrPointOnEdgeCurve*& point, short* side) {
  point = nullptr;
  if (side) *side = 2;
  if (!vertex || !IsBoundedBy(vertex)) {
    VyrKronull();
    return false;
  }
  const bool isStart = IsStartVertex(vertex);
  point = healed_.poecs[!isStart];
  const VyrPointOnEdgeCurve* const own = ends_[!isStart].poec;
  const bool isOther = ends_[!isStart].poecDropped;
  if (!point || !(isOther || (own && own != point))) return false;
  if (side) *side = isStart ? 1 : -1;
  return true;
}

bool VyrTopHealEdge::IsEndParamSet(VyrTopOpVertex* vertex) {
  if (VyrIsMissing({vertex})) return false;
  return !healed_.params[IsAtEnd(vertex)].IsUnset();
}

void VyrTopHealEdge::GetEndParam(VyrTopOpVertex* vertex, VyrCrvParam& param) {
  const VyrCrvParam& kept = healed_.params[IsAtEnd(vertex)];
  if (kept.IsUnset()) ThrowBadTopology();
  param = kept;
}

VyrPCurve* VyrTopHealEdge::GetHealedPCurve(VyrTopOpFace* face) {
  if (VyrIsMissing({face})) return nullptr;
  return healed_.pcurves[GetSideOf(face) - 1];
}

const VyrCrvLimits* VyrTopHealEdge::GetHealedPCurveLimits(VyrTopOpFace* face) {
  if (VyrIsMissing({face})) return nullptr;
  // The pointer returned leads into healed_, so it must not be used after ResetHealedGeometry has
  // cleared the limits.
  const std::optional<VyrCrvLimits>& limits = healed_.limits[GetSideOf(face) - 1];
  return limits ? &*limits : nullptr;
}

void VyrTopHealEdge::SetEndStatus(VyrTopOpVertex* vertex, VyrPointOnEdgeCurve* point) {
  if (!vertex || !IsBoundedBy(vertex)) return;
  const bool isStart = IsStartVertex(vertex);
  // The caller can confirm only the point that is already the healed one. A confirmed start makes
  // FreeUnusedGeom leave the points in pointsToRelease_ alone; confirming the end leaves no mark.
  if (point != healed_.poecs[!isStart]) ThrowBadTopology();
  if (isStart) startIsConfirmed_ = true;
}

void VyrTopHealEdge::SetCanonicalX(std::unique_ptr<VyrTopHealCanonicalX> intersection) {
  // An intersection already held is not replaced.
  if (!intersection || canonicalX_) return VyrKronull();
  canonicalX_ = std::move(intersection);
}

const double* VyrTopHealEdge::GetCanonicalIsoU(VyrTopOpFace* face) {
  if (!given_.isTangent) ThrowInvalidInput();
  return VyrIsMissing({face, canonicalX_.get()}) ? nullptr : canonicalX_->GetIsoUOfFace(face);
}

const double* VyrTopHealEdge::GetCanonicalIsoV(VyrTopOpFace* face) {
  if (!given_.isTangent) ThrowInvalidInput();
  return VyrIsMissing({face, canonicalX_.get()}) ? nullptr : canonicalX_->GetIsoVOfFace(face);
}

void VyrTopHealEdge::AddChain(const VyrListPtrVyrTopHealEdge& edges) {
  // A chain needs at least two edges and can be given once.
  if (edges.Size() < 2 || chain_.Size() != 0) ThrowInvalidInput();
  chain_.Append(edges);
}

// Takes over the curve and p-curves of another edge without owning them: isShared keeps
// FreeUnusedGeom from removing the curve on behalf of this edge. Points at the ends are not
// copied; ShareHealedPoec brings them over one by one.
void VyrTopHealEdge::CopyHealedCurveFrom(VyrTopHealEdge* edge, bool sameDirection) {
  if (VyrIsMissing({edge})) return;
  trials_.nbCurves = edge->trials_.nbCurves;
  healed_.curve = edge->healed_.curve;
  healed_.pcurves[0] = edge->healed_.pcurves[0];
  healed_.pcurves[1] = edge->healed_.pcurves[1];
  healed_.isDone = edge->healed_.isDone;
  healed_.isSharp = edge->healed_.isSharp;
  healed_.isShared = true;
  healed_.orientation = sameDirection ? edge->healed_.orientation : -edge->healed_.orientation;
  healed_.params[0] = edge->healed_.params[0];
  healed_.params[1] = edge->healed_.params[1];
  // For edges that run against each other, the start of one is the end of the other, so parameters
  // 2 and 5 become 5 and 2 here. Below this level they keep the other edge's order.
  if (!sameDirection && run_.IsAtLevel(VyrKroVersionLevel_XSimplif_R26SP4_HealedCrvPar)) {
    std::swap(healed_.params[0], healed_.params[1]);
  }
  healed_.relativeOrientation = edgeCurveOrientation_ * healed_.orientation;
}

void VyrTopHealEdge::ShareHealedPoec(VyrTopHealEdge* edge, VyrTopOpVertex* itsVertex, VyrTopOpVertex* vertex) {
  if (VyrIsMissing({edge, itsVertex, vertex, healed_.curve})) return;
  if (!IsBoundedBy(vertex)) ThrowInvalidInput();
  // Each edge works out the index from its own start vertex, so one point can be the start here
  // and the end there.
  VyrPointOnEdgeCurve*& own = healed_.poecs[!IsStartVertex(vertex)];
  VyrPointOnEdgeCurve* const point = edge->healed_.poecs[!edge->IsStartVertex(itsVertex)];
  // A point already present is not replaced, and the shared one must lie on the very curve that
  // this edge has as healed.
  if (own || !point || point->GetEdgeCurve() != healed_.curve) ThrowInvalidInput();
  own = point;
}

void VyrTopHealEdge::ResetHealedGeometry() {
  sharpIntersection_.reset();
  inits_[0].reset();
  inits_[1].reset();
  healed_.isDone = healed_.isSharp = false;
  // The curve is not removed at once but kept for FreeUnusedGeom, which decides whether it may go.
  ReleaseLater(std::exchange(healed_.curve, nullptr));
  healed_.pcurves[0] = healed_.pcurves[1] = nullptr;
  healed_.limits[0].reset();
  healed_.limits[1].reset();
  healed_.poecs[0] = healed_.poecs[1] = nullptr;
  healed_.relativeOrientation = 0;
  healed_.orientation = 1;
  trials_.nbFailed = 0;
}

void VyrTopHealEdge::ReleaseLater(VyrEdgeCurve* curve) {
  const auto isCurve = [curve](const VyrRef<VyrEdgeCurve>& kept) { return kept.get() == curve; };
  // A curve is listed once even if it is handed in several times, so FreeUnusedGeom does not meet
  // it again after removing it.
  if (curve && std::ranges::none_of(curvesToRelease_, isCurve)) curvesToRelease_.emplace_back(curve);
}

// A curve that the caller gave, or that is the input edge's, was not made here.
void VyrTopHealEdge::RemoveOwnCurve(VyrEdgeCurve* curve) {
  const bool isGiven = curve == given_.curve || curve == edgeCurve_;
  // Surfaces that are new have no other users yet.
  if (curve && !isGiven && !curve->IsUsed() && !curve->IsDeleted()) {
    VyrRemoveScratch(GetContainer()->GetFactory(), curve);
  }
}

void VyrTopHealEdge::FreeHealedPoints() {
  for (VyrPointOnEdgeCurve* const point : {healed_.poecs[0], healed_.poecs[1]}) {
    const bool isGiven = point == given_.poecs[0] || point == given_.poecs[1];
    if (!isGiven) RemoveIfUnused(GetContainer()->GetFactory(), point);
  }
  // Cleared for given points as well, so no pointer to a removed point is left.
  healed_.poecs[0] = healed_.poecs[1] = nullptr;
}

void VyrTopHealEdge::FreeUnusedGeom() {
  VyrGeoFactory* const factory = GetContainer()->GetFactory();
  if (!healed_.curve) {
    // A failed step has made them, and nothing has tied them yet.
    for (VyrPCurve* const pcurve : {healed_.pcurves[0], healed_.pcurves[1]}) {
      const bool isGiven = pcurve == sides_[0].pcurve || pcurve == sides_[1].pcurve || pcurve == given_.laydownCurve;
      if (!isGiven) RemoveIfUnused(factory, pcurve);
    }
    healed_.pcurves[0] = healed_.pcurves[1] = nullptr;
  }
  // The pointer is cleared before the curve is judged, so it cannot dangle. Given and shared
  // curves keep their pointer, because they are not this edge's to remove.
  if (healed_.curve != given_.curve && !healed_.isShared) RemoveOwnCurve(std::exchange(healed_.curve, nullptr));
  for (VyrRef<VyrEdgeCurve>& kept : curvesToRelease_) {
    RemoveOwnCurve(kept.get());
    // The handle is let go only after the removal was tried, since the curve is reached through
    // it.
    kept = {};
  }
  curvesToRelease_.clear();
  if (!startIsConfirmed_) {
    for (VyrGeometry* const point : pointsToRelease_) RemoveIfUnused(factory, point);
  }
  pointsToRelease_.RemoveAll();
}

// ---- Result

void VyrTopHealEdge::UpdateModel(VyrSmartBodyDuplicator* duplicator) {
  // A result already set is reported rather than replaced, so this is meant to run once for an
  // edge.
  if (resultEdge_) return VyrKronull();
  if (VyrIsMissing({duplicator})) return;
  resultEdge_ = static_cast<VyrEdge*>(duplicator->GetImage(GetEdge()));
  if (!resultEdge_) VyrKronull();
}

VyrEdge* VyrTopHealEdge::GetResultEdge() {
  if (!resultEdge_) VyrKronull();
  return resultEdge_;
}

bool VyrTopHealEdge::IsModified() const {
  return resultEdge_ && resultEdge_ != GetEdge();
}

// Lets a simplified edge point to the result of the edge that stands for it. UpdateModel has to
// come first, because an edge without a result of its own is turned away.
void VyrTopHealEdge::TakeResultEdgeFrom(VyrTopHealEdge* edge) {
  if (VyrIsMissing({resultEdge_, edge})) return;
  if (!IsSimplified() || !edge->IsSimplifiedResult()) ThrowInvalidInput();
  resultEdge_ = edge->GetResultEdge();
}

void VyrTopHealEdge::Dump() {
  VyrTopOpEdge::Dump();
  VyrTopOpDump out(dumpLevel_, GetDumpStream());
  if (!out) return;
  out << "\n" << std::string(47, ' ') << "--- HealEdge ---";
  if (gaps_.distance) out << "\n  Gap calcule : " << *gaps_.distance;
  out << "\n  CellType    : " << VyrTopHealGetStateText(cellType_)
      << "\n  _Healed     : " << VyrGetFlagText(healed_.isDone) << "\n  _NbKO       : " << trials_.nbFailed
      << "\n  _Healed     : " << VyrGetFlagText(healed_.isDone) << "\n  _HOri       : " << healed_.orientation
      << "\n  _HOriRel    : " << healed_.relativeOrientation;
  if (out.IsFile()) {
    out << "\n  _HEdge      = ";
    if (!resultEdge_) {
      out << "NULL";
    } else if (resultEdge_ == GetEdge()) {
      out << "_HEdge";
    } else {
      out << resultEdge_->GetTag();
    }
  }
  // GetGuideGap writes 0 when it cannot measure, so the second line does not show the distance
  // left over from the start.
  double distance = 0;
  const bool hasStart = GetStartGuideGap(distance);
  out << "\n  GP : StOK = " << (hasStart ? "TRUE " : "FALSE") << " StDist = " << distance;
  const bool hasEnd = GetEndGuideGap(distance);
  out << "\n  GP : EnOK = " << (hasEnd ? "TRUE " : "FALSE") << " EnDist = " << distance;
}
