// How a distance runs. `RunOperator` picks a *driver* by what is asked, and hands out what it finds.
//   MeasureMinimum    the nearest two places. VyrDistanceMinBodyBodyDriver measures pairs of cells, vertices first and
//                     faces last, each only where its boxes come nearer than the best answer so far, the *bound*. A
//                     *kernel* measures one kind of pair: by a closed form (VyrCanonicalDistance…), or from *starts*,
//                     near places of the tessellations, which are refined until the distance is a local minimum
//                     (VyrDistanceBodyBodyConverge).
//   MeasureDeviation  how far the second body strays from the first, from the vertices of a mesh of it.
// The driver stays from run to run: what it knows of a body, its cells, boxes and tessellations, stands in
// VyrDistanceComputationData until the body is replaced. Models of older levels take the drivers R16 and R17.
// VyrDistanceOptions holds the options: one more is added there, and given to the driver in `MeasureMinimum`.

#include "VyrDistanceBodyBodyImpl.h"

#include <algorithm>
#include <cmath>

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrDeviationPerBodyBodyR17Driver.h"
#include "VyrDistanceComputationData.h"
#include "VyrDistanceMinBodyBodyDriver.h"
#include "VyrDistanceMinBodyBodyR16Driver.h"
#include "VyrDistanceMinBodyBodyR17Driver.h"
#include "VyrDistancePolyPointMeshDistance.h"
#include "VyrDomain.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrExactText.h"
#include "VyrFace.h"
#include "VyrHashTable.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"
#include "VyrLoadTimeSwitches.h"
#include "VyrOperatorIds.h"
#include "VyrPlane.h"
#include "VyrPoint.h"
#include "VyrProjectionPtSur.h"
#include "VyrStatus.h"
#include "VyrTimer.h"
#include "VyrTopResultNotes.h"
#include "VyrTopTools.h"
#include "VyrWithReason.h"

namespace {

// A bound near this number asks for multiple use: hosts that know no other way.
constexpr double kMultipleUseBound = -12345.0;

// Falls back to VyrMathO when there is no point, so a caller must ask hasPoints to tell this from
// a real place.
VyrMathPoint GetCoordinates(const VyrDistanceResultPoint& point) {
  return point.Get() ? point.Get()->GetMathPoint() : VyrMathO;
}

// One face on a surface other than a plane is enough. Faces without a surface do not count, and a
// body without faces is not round.
bool IsRound(const VyrBody* body) {
  const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(body);
  return std::any_of(faces.begin(), faces.end(),
                     [](const VyrFace* face) { return face->GetSurface() && !VyrAs<VyrPlane>(face->GetSurface()); });
}

// Wires and points may take the newer engine in older models, too.
bool IsNewEngineAskedFor(const VyrBody* body1, const VyrBody* body2) {
  // The variable is read once per process; a later change of it has no effect.
  static const bool isAsked = VyrKroDebugAvailable() && VyrMathDebug::_integerGetEnv("HYX_WIREBODYNEWIMPL") != 0;
  // With the braces minmax returns values. Given the two calls as plain arguments, it would return
  // references to temporaries that are gone after this line.
  const auto [least, greatest] = std::minmax({body1->GetDimension(), body2->GetDimension()});
  // Two wires (1, 1) or a point and a shell (0, 2) qualify, a wire and a shell (1, 2) do not.
  return isAsked && (greatest <= 1 || (least == 0 && greatest == 2));
}

// The older engine knows bodies with faces, and unbounded planes and lines.
bool IsForMeshes(const VyrBody* body1, const VyrBody* body2) {
  // Two unbounded bodies pass whatever their dimension. Otherwise both need faces and at least one
  // must be round, so two boxes with plane faces give false.
  if (body1->IsInfinite() && body2->IsInfinite()) return true;
  return body1->GetDimension() >= 2 && body2->GetDimension() >= 2 && (IsRound(body1) || IsRound(body2));
}

// Between polyhedral bodies a bound of 0 is none. Their free vertices beside an exact body are exact points.
bool IsBoundOfZeroNone(const VyrBody* body1, const VyrBody* body2) {
  const auto isMesh = [](const VyrBody* body) { return body->IsPolyhedral() && body->GetDimension() > 0; };
  // Polyhedral vertices beside an exact body give false and keep a bound of 0, while two bodies of
  // polyhedral vertices give true.
  return isMesh(body1) || isMesh(body2) || (body1->IsPolyhedral() && body2->IsPolyhedral());
}

void TraceStart() {
  const char* const line = "---------------------------------------------\n";
  const bool hasCreator = VyrDistancePolyPointMeshDistance::Creator::Get();
  VyrKroOutput::GetOut() << line << "VyrDistanceBodyBody Output Log ...\n"
                         << "  to disable set VyrDistBBOutputLevelOfDetail=NoOutput\n"
                         << line << "VyrDistancePolyPointMeshDistance Creator "
                         << (hasCreator ? "Registered\n" : "NOT Registered\n");
}

void Report(const char* problem) {
  VyrKroOutput::GetOut() << "Error in VyrDistanceBodyBodyImpl::" << problem << "\n";
  VyrKronull();
}

}  // namespace

// The factory must not be null, since its tolerance is read at once. Either body may be null if
// target cells are given for that side before the run.
VyrDistanceBodyBodyImpl::VyrDistanceBodyBodyImpl(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1,
                                                 VyrBody* body2, VyrDistanceType type, VyrDistanceMode mode)
    : VyrDistanceBodyBody(factory, topData),
      ownTopData_(GetSoftwareConfiguration()),
      bodies_{body1, body2},
      result_(&factory->GetTolerance(), factory),
      withNormalProjection_(VyrGetLoadTimeSwitches().distanceBodyBodyForceNormalProjection != 0) {
  SetOperatorId(VyrOperatorId_DistanceBodyBody);
  options_.type = type;
  options_.mode = mode;
  options_.multipleUse = VyrGetLoadTimeSwitches().distBBActivateMultipleUse;
  ClearResults();
}

VyrDistanceBodyBodyImpl::~VyrDistanceBodyBodyImpl() {
  if (GetExtensible() && GetExtensible()->GetKroYrkScaleManager()) VyrDistanceComputationData::EndReplayOutput();
}

const std::string* VyrDistanceBodyBodyImpl::GetOperatorId() {
  return &VyrOperatorId_DistanceBodyBody;
}

// ---- Options

double VyrDistanceBodyBodyImpl::GetDistance() {
  return result_.distance;
}

// The model is a cube around the origin: with a size of 1000, a point at x = 1200 is outside. Both
// points must be inside.
bool VyrDistanceBodyBodyImpl::IsInModel() const {
  const double size = GetFactory()->GetModelSize();
  const VyrMathBox model({-size, -size, -size}, {size, size, size});
  return model.IsContaining(GetCoordinates(result_.points[0])) && model.IsContaining(GetCoordinates(result_.points[1]));
}

// There are three outcomes: null without points, the points when both are in the model, and
// otherwise both arguments stay as the caller set them. The result keeps its hold on the points.
void VyrDistanceBodyBodyImpl::GetPoints_forDebug(VyrPoint*& first, VyrPoint*& second) {
  if (!result_.hasPoints) {
    first = second = nullptr;
  } else if (IsInModel()) {
    first = result_.points[0].Get();
    second = result_.points[1].Get();
  }
}

void VyrDistanceBodyBodyImpl::GetPoints(VyrPoint*& first, VyrPoint*& second) {
  GetPoints_forDebug(first, second);
  // The same conditions as in GetPoints_forDebug, so that the result gives up its points exactly
  // when they were handed out.
  if (!result_.hasPoints || !IsInModel()) return;
  result_.TakePoint1();
  result_.TakePoint2();
}

void VyrDistanceBodyBodyImpl::GetPoints(VyrMathPoint& first, VyrMathPoint& second) {
  first = GetCoordinates(result_.points[0]);
  second = GetCoordinates(result_.points[1]);
}

void VyrDistanceBodyBodyImpl::GetSupportCells(VyrCell*& first, VyrCell*& second) {
  first = result_.cells[0];
  second = result_.cells[1];
}

void VyrDistanceBodyBodyImpl::SetReferencePoint(const VyrMathPoint& point) {
  VyrKroOutput::GetOut() << "VyrDistanceBodyBodyImpl::SetReferencePoint() - (" << VyrToExactText(point.GetX()) << " "
                         << VyrToExactText(point.GetY()) << " " << VyrToExactText(point.GetZ()) << ")\n";
  // The point is stored at each level, as the R17 driver takes it without looking at the flag. The
  // newer driver gets it only when the flag is set.
  options_.referencePoint = point;
  if (VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_DistanceBodyBody_RefPointCorrection)) {
    options_.useReferencePoint = true;
  }
}

void VyrDistanceBodyBodyImpl::GetReferencePoint(VyrMathPoint& point) {
  point = options_.referencePoint;
}

void VyrDistanceBodyBodyImpl::SetDistanceMax(double distance) {
  SetDistanceUpperBound(distance);
}

void VyrDistanceBodyBodyImpl::SetDistanceUpperBound(double distance) {
  // This test must come first: the number is negative, and the next branch would take it for a
  // reset. So -12344.5 turns multiple use on and leaves the bound alone, -1 removes the bound, and
  // 0.25 becomes the bound.
  if (std::abs(distance - kMultipleUseBound) < 1) {
    ActivateMultipleUse(true);
  } else if (distance < 0 || distance == GetFactory()->GetInfinite()) {
    ResetDistanceUpperBound();
  } else {
    options_.upperBound = distance;
  }
}

double VyrDistanceBodyBodyImpl::GetDistanceUpperBound() const {
  // The -1 for no bound can be given back to SetDistanceUpperBound, which reads a negative value
  // as a reset.
  return options_.upperBound.value_or(-1.0);
}

void VyrDistanceBodyBodyImpl::ResetDistanceUpperBound() {
  options_.upperBound.reset();
}

void VyrDistanceBodyBodyImpl::EnableNormalProjectionInfo() {
  withNormalProjection_ = true;
}

int VyrDistanceBodyBodyImpl::GetNormalProjectionInfo(unsigned char& first, unsigned char& second) {
  // Both answers must be known. They are filled by a run with normal projection enabled, and
  // emptied by the start of the next run or by ReplaceBody.
  if (!isNormalProjection_[0] || !isNormalProjection_[1]) return E_FAIL;
  first = *isNormalProjection_[0];
  second = *isNormalProjection_[1];
  return S_OK;
}

// The cells must be complete before the first run: GetWorkingBody makes a body of them once and
// keeps it until RemoveInput.
void VyrDistanceBodyBodyImpl::SetTargetCells(const VyrListPtrVyrCell& first, const VyrListPtrVyrCell& second) {
  if (targetCells_[0].Size() > 0 || targetCells_[1].Size() > 0) Report("SetTargetCells(): TargetCells already filled.");
  targetCells_[0].Append(first);
  targetCells_[1].Append(second);
}

void VyrDistanceBodyBodyImpl::SetDistanceType(VyrDistanceType type) {
  options_.type = type;
}
VyrDistanceBodyBody::VyrDistanceType VyrDistanceBodyBodyImpl::GetDistanceType() {
  return options_.type;
}
void VyrDistanceBodyBodyImpl::SetDistanceMode(VyrDistanceMode mode) {
  options_.mode = mode;
}
VyrDistanceBodyBody::VyrDistanceMode VyrDistanceBodyBodyImpl::GetDistanceMode() {
  return options_.mode;
}
void VyrDistanceBodyBodyImpl::ActivateMultipleUse(bool on) {
  // The load-time switch wins, so off has no effect while it is set.
  options_.multipleUse = on || VyrGetLoadTimeSwitches().distBBActivateMultipleUse;
}
void VyrDistanceBodyBodyImpl::SetIsCalledFromOldOpe(bool on) {
  // Set this before the first run. The minimum driver gets the value when it is created and is
  // then kept.
  isCalledFromOldOpe_ = on;
}
void VyrDistanceBodyBodyImpl::ActivateSignedDistance(bool on) {
  options_.signedDistance = on;
}
void VyrDistanceBodyBodyImpl::ActivateVolumeContainmentCheck(bool on) {
  options_.volumeContainment = on;
}

// ---- Inputs

void VyrDistanceBodyBodyImpl::GetBody(int index, VyrBody*& body) {
  const bool isSide = index == 1 || index == 2;
  if (!isSide) VyrKronull();
  // The index counts from 1. A side given by target cells alone yields null, as the temporary body
  // is not handed out.
  body = isSide ? bodies_[index - 1] : nullptr;
}

void VyrDistanceBodyBodyImpl::RequireDefinitionOfInputAndOutputObjects() {
  constexpr const char* kNames[] = {"_Body1", "_Body2"};
  for (int side : {0, 1}) {
    if (!bodies_[side]) continue;
    VyrBodyPutName(bodies_[side], kNames[side]);
    AddInputBody(bodies_[side], VyrTopCheckJournalInputObject);
  }
  for (const VyrListPtrVyrCell& cells : targetCells_) {
    for (VyrCell* const cell : cells) {
      if (cell) AddInputObject(cell, VyrTopCheckJournalInputObject);
    }
  }
  VyrDistanceBodyBody::RequireDefinitionOfInputAndOutputObjects();
}

// The temporary body goes together with its cells; if it stayed, GetWorkingBody would prefer it to
// a new body.
void VyrDistanceBodyBodyImpl::RemoveInput(VyrDistanceSide side) {
  bodies_[side] = nullptr;
  temporaryBodies_[side].reset();
  targetCells_[side].RemoveAll();
  if (IsFullyDefinedForInputAndOutputObjects()) CleanDefinedInputAndOutputForMultiRun();
}

void VyrDistanceBodyBodyImpl::ReplaceBody(VyrBody* old, VyrBody* now) {
  // A refused replacement returns before ClearResults, so the inputs and the last result stay as
  // they are.
  if (!now) return Report("ReplaceBody(): iNewBody is NULL");
  // The old pointer is compared but not followed, so it may belong to a body that is gone. Null
  // matches a side that was given by target cells alone.
  if (old != bodies_[0] && old != bodies_[1]) {
    return Report("ReplaceBody(): iPointerToReplace_MayBeInvalid does not match with any of the existing bodies");
  }
  // The side serves as an index, and 1 - side as the other one, so the two enumerators must stay 0
  // and 1.
  const VyrDistanceSide side = old == bodies_[0] ? VyrDistanceSide1 : VyrDistanceSide2;
  if (now == bodies_[1 - side]) return Report("ReplaceBody(): The two bodies would be same after replace");
  ClearResults();
  // This must come before RemoveInput. The driver knows the side by its working body, which for
  // target cells is the temporary body that RemoveInput destroys.
  if (minimumDriver_) minimumDriver_->ResetBody(GetWorkingBody(side));
  RemoveInput(side);
  bodies_[side] = now;
}

// Gives the body that is really measured: one made from the target cells if there are any,
// otherwise the caller's. It is made at first need and kept, so that the driver meets the same
// body in each run.
VyrBody* VyrDistanceBodyBodyImpl::GetWorkingBody(VyrDistanceSide side) {
  std::optional<VyrScratch<VyrBody>>& temporary = temporaryBodies_[side];
  if (!temporary && targetCells_[side].Size() > 0) {
    // Each cell stands for itself: they need not fit together. Only the faces of a volume come with it: a second shell
    // would tell of matter on both sides.
    VyrCellHashTable cells, ofVolumes;
    for (VyrCell* const cell : targetCells_[side]) {
      if (cell && cell->GetDimension() == 3) ofVolumes.Insert(VyrCellsOf<VyrFace>(cell));
    }
    // A second pass is needed because a face may stand before its volume in the list. Given a
    // volume and its six faces, the volume alone is left.
    for (VyrCell* const cell : targetCells_[side]) {
      if (cell && !ofVolumes.Locate(cell)) cells.Insert(cell);
    }
    temporary.emplace(GetFactory(), VyrTopTools::CreateBodyWithTheSameTypeOf(cells.Get(1), GetFactory(), 1));
    for (VyrCell* const cell : cells) {
      VyrDomain* const domain = temporary->Get()->CreateDomain(cell->GetDimension());
      domain->AddCell(cell);
      temporary->Get()->AddDomain(domain);
    }
  }
  return temporary ? temporary->Get() : bodies_[side];
}

// ---- Run

void VyrDistanceBodyBodyImpl::ClearResults() {
  // Until a run succeeds, the distance is infinite and there are no points, so an early return
  // cannot show an older answer.
  result_ = VyrDistanceDriverResult(&GetFactory()->GetTolerance(), GetFactory());
  result_.distance = GetFactory()->GetInfinite();
  result_.hasPoints = false;
  isNormalProjection_[0] = isNormalProjection_[1] = std::nullopt;
}

// Returns 0 for success and 1 for failure, whatever code the driver gave. An unsupported pair of
// type and mode, or an unfit body, throws instead.
int VyrDistanceBodyBodyImpl::RunOperator() {
  static const bool warnsAlways =
      VyrKroDebugAvailable() && VyrMathDebug::_integerGetEnv("VYRDISTANCEBODYBODY_Warning_ForceOn") != 0;
  if (warnsAlways) SetWarningMode(VyrKroWarningOn);
  const bool isTraced = VyrDistanceComputationData::IsOutputEnabled(1);
  if (isTraced) TraceStart();
  const VyrTimer timer;
  ClearResults();
  if (!options_.HasKnownKind()) return 1;
  const bool isDeviation = options_.type == Deviation && options_.mode == Perpendicular;
  if (!isDeviation && (options_.type != Minimum || options_.mode != General)) {
    throw VyrWithReason(VyrTopOpIntError("TopOpIntNotImplemented"),
                        "there are the type Minimum with the mode General, and Deviation with Perpendicular");
  }
  VyrBody *const body1 = GetWorkingBody(VyrDistanceSide1), *const body2 = GetWorkingBody(VyrDistanceSide2);
  if (VyrIsMissing({body1, body2})) return 1;
  // Nothing is near an empty body, but no caller means one.
  const auto isFit = [this](const VyrBody* body) { return body->GetFactory() == GetFactory() && body->GetNbDomains(); };
  if (!isFit(body1) || !isFit(body2)) {
    throw VyrWithReason(VyrTopOpIntError("TopOpIntInvalidInput"), "a body or a list of cells is empty");
  }
  const int status = (isDeviation ? MeasureDeviation(body1, body2) : MeasureMinimum(body1, body2)) == S_OK ? 0 : 1;
  // Traced before the rounding below, so the log shows the distance as the driver found it.
  TraceResult(status);
  const bool isRounded =
      !isCalledFromOldOpe_ && VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_DistanceBodyBody_RoundOff);
  // With a resolution of 0.001, both 0.0004 and -0.0004 become 0. The absolute value is needed
  // because signed distances can be negative.
  if (isRounded && std::abs(result_.distance) < GetFactory()->GetResolution()) {
    result_.distance = 0.0;
    if (isTraced) VyrKroOutput::GetOut() << "DistBB-->,Distance = 0.0 (rounded off)\n";
  }
  if (withNormalProjection_) ComputeNormalProjectionInfo();
  if (isTraced) {
    VyrKroOutput::GetOut() << "  CPU CPU CPU > Total DistanceBodyBody  computation is iCPU : "
                           << timer.GetCPUTime() / 1000.0 << " s \t, Elapsed : " << timer.GetElapsedTime() / 1000.0
                           << " s \n";
  }
  return status;
}

// Where two places could not be told, as of a body inside another one, there may still be a distance.
int VyrDistanceBodyBodyImpl::RunDriver(VyrDistanceBodyBodyDriverBase& search) {
  const int status = search.Run();
  std::unique_ptr<VyrDistanceDriverResult> found;
  // The driver must fill the result even when its run failed, as the next line uses it unchecked
  // by status.
  search.TransferResult(found);
  result_ = std::move(*found);
  return status;
}

int VyrDistanceBodyBodyImpl::MeasureDeviation(VyrBody* body1, VyrBody* body2) {
  // This driver lives for one run, unlike minimumDriver_, so nothing it learns of the bodies is
  // kept.
  VyrDeviationPerBodyBodyR17Driver search(GetFactory(), &ownTopData_, body1, body2);
  return RunDriver(search);
}

// Chooses among three engines. Older levels take R17 for the pairs of IsForMeshes and R16 for
// other exact pairs; whatever is left goes to the kept driver. The bound and the signed,
// containment and multiple-use options reach that last one alone.
int VyrDistanceBodyBodyImpl::MeasureMinimum(VyrBody* body1, VyrBody* body2) {
  const bool isOld = !VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_DistanceBodyBody_FaceFaceNewImpl) &&
                     !IsNewEngineAskedFor(body1, body2);
  if (isOld && IsForMeshes(body1, body2)) {
    VyrDistanceMinBodyBodyR17Driver search(GetFactory(), &ownTopData_, body1, body2, options_.referencePoint);
    return RunDriver(search);
  }
  // An older model with a polyhedral body, or a call from the old operator, passes by R16 and goes
  // on to the kept driver.
  if (isOld && !isCalledFromOldOpe_ && !body1->IsPolyhedral() && !body2->IsPolyhedral()) {
    VyrDistanceMinBodyBodyR16Driver classic(GetFactory(), &ownTopData_, body1, body2);
    return RunDriver(classic);
  }
  const double infinite = GetFactory()->GetInfinite();
  double bound = options_.upperBound.value_or(infinite);
  if (bound == 0 && IsBoundOfZeroNone(body1, body2)) bound = infinite;
  // What lies just at the bound still counts.
  if (bound < infinite && VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_DistBB_PadUpperBound)) {
    // With a resolution of 0.001, a bound of 0 between exact bodies becomes 0.001 and is passed on
    // squared, as 0.000001. An infinite bound is not padded.
    bound += GetFactory()->GetResolution();
  }
  if (!minimumDriver_) {
    minimumDriver_ = std::make_unique<VyrDistanceMinBodyBodyDriver>(GetFactory(), &ownTopData_, isCalledFromOldOpe_);
  }
  // The driver outlives the run, so each option is set again here; otherwise one from an earlier
  // run would still hold.
  minimumDriver_->SetInitialPoint(options_.useReferencePoint ? std::optional(options_.referencePoint) : std::nullopt);
  minimumDriver_->SetSquaredBound(bound * bound);
  minimumDriver_->SetSignedMode(options_.signedDistance);
  minimumDriver_->SetVolumeStep(options_.volumeContainment);
  minimumDriver_->SetMultipleUse(options_.multipleUse);
  std::unique_ptr<VyrDistanceDriverResult> found;
  int status;
  try {
    status = minimumDriver_->RunOnBodies(body1, body2, found);
  } catch (...) {
    VyrKroOutput::GetOut() << "DistOpe: Exception occurred in DistDriver->Run()\n";
    // The driver was interrupted in the middle of its work. Dropping it makes the next run start
    // with a new one.
    minimumDriver_ = nullptr;
    throw;
  }
  // Unlike in RunDriver, a failure leaves the cleared result in place, with an infinite distance.
  if (status != S_OK) return status;
  result_ = std::move(*found);
  if (isCalledFromOldOpe_ && result_.solution) {
    result_.solution->GetCells(SolutionPointLowestCell, result_.cells[0], result_.cells[1]);
  }
  // When one body is inside a volume of the other, the signed distance is negative: 2.5 becomes
  // -2.5. Both the enclosed body and the enclosing volume must be known.
  if (options_.signedDistance && result_.enclosedBody && result_.enclosingVolume) result_.distance *= -1.0;
  return S_OK;
}

void VyrDistanceBodyBodyImpl::TraceResult(int status) const {
  if (!VyrDistanceComputationData::IsOutputEnabled(1)) return;
  VyrKroOutput& out = VyrKroOutput::GetOut();
  const std::string distance = VyrToExactText(result_.distance);
  out << "DistanceBodyBody returned Distance=" << distance
      << "\nDistBB-->,Result Summary: \nDistBB-->,  Distance=" << distance << "\nDistBB-->,  rc=" << status
      << "\nDistBB-->,  Resolution=" << VyrToExactText(GetFactory()->GetResolution())
      << "\nDistBB-->,  DistanceUpperBound=" << options_.upperBound.value_or(GetFactory()->GetInfinite()) << "\n";
  for (int side : {0, 1}) {
    const std::string number = std::to_string(side + 1);
    const VyrCell* const cell = result_.cells[side];
    const VyrPoint* const point = result_.points[side].Get();
    out << "\nDistBB-->,  Body" << number << " results:\nDistBB-->,    Body" << number << "Tag";
    if (bodies_[side]) {
      out << "=" << bodies_[side]->GetTag();
    } else if (temporaryBodies_[side]) {
      // The bodies are asked first, so the tag of the temporary body shows when the side has no
      // body of its own.
      out << " (temporary) =" << temporaryBodies_[side]->Get()->GetTag();
    } else {
      out << "=none!";
    }
    out << "\nDistBB-->,    Cell" << number << "Type=" << (cell ? cell->GetTypeName() : "null")
        << "\nDistBB-->,    Cell" << number << "Tag=" << (cell ? cell->GetTag() : 0) << "\nDistBB-->,    Point"
        << number << "Type=" << (point ? point->GetTypeName() : "null") << "\nDistBB-->,    _ResultMathPoint" << number
        << (point ? "\n" : " (NULL VyrMathPoint) (NULL VyrPoint)\n");
    if (!point) continue;
    const VyrMathPoint at = point->GetMathPoint();
    out << "DistBB-->,      X" << number << "=" << VyrToExactText(at.GetX()) << "\nDistBB-->,      Y" << number << "="
        << VyrToExactText(at.GetY()) << "\nDistBB-->,      Z" << number << "=" << VyrToExactText(at.GetZ()) << "\n";
  }
}

// ---- Normal projections

void VyrDistanceBodyBodyImpl::ComputeNormalProjectionInfo() {
  for (const VyrDistanceSide side : {VyrDistanceSide1, VyrDistanceSide2}) isNormalProjection_[side] = IsNormalTo(side);
}

// Tells whether the line between the two places meets this side at a right angle; nullopt means
// that it cannot be told. A place inside a face, or inside an edge of a wire, counts as such
// without a test. On an edge or vertex of a body with faces, the surfaces around it are tried one
// by one.
std::optional<bool> VyrDistanceBodyBodyImpl::IsNormalTo(VyrDistanceSide side) {
  VyrCell* const cell = result_.cells[side];
  if (!cell) return std::nullopt;
  VyrBody* const body = GetWorkingBody(side);
  if (cell->GetDimension() == 2) return true;
  if (body->GetDimension() < 2) {
    if (cell->GetDimension() == 1) return true;
    // The end of a wire leaves it open.
    return body->GetDimension() == 0 ? std::optional(false) : std::nullopt;
  }
  // The test below compares coordinates, and the fallback of GetCoordinates would pass for a real
  // place.
  if (!HasPoints()) return std::nullopt;
  const VyrMathPoint own = GetCoordinates(result_.points[side]), other = GetCoordinates(result_.points[1 - side]);
  VyrListPtrVyrFace faces;
  VyrTopTools::GetBorderedFaces(body, cell, faces);
  for (const VyrFace* const face : faces) {
    // The other point is projected onto the whole surface, beyond the borders of the face. Take an
    // edge at x = 1 of a top face in z = 0, with the own place (1, 0, 0). From (1, 0, 5) the foot
    // is that place, so the answer is true. From (2, 0, 5) the foot is (2, 0, 0), 1 away, and this
    // face does not count.
    VyrProjectionPtSur feet(GetFactory(), GetSoftwareConfiguration(), other, face->GetSurface());
    feet.Run();
    // A curved surface can have several feet, and one that meets the own place is enough.
    for (feet.BeginningPoint(); feet.NextPoint();) {
      if (feet.GetMathPoint().DistanceTo(own) <= GetFactory()->GetResolution()) return true;
    }
  }
  return false;
}
