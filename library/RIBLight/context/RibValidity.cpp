/*
 * Checks that the borders of faces and shells do not cross themselves, and compares curve lengths.
 * The face and shell checks share one template, which runs a checker, has its diagnoses filtered
 * by level and, on a fault, can build an error that shows the edges. The filter can also be called
 * alone on a checker that has already run. A switch for multi-face notches is decided here as
 * well, from the environment or the configuration level.
 */
#include "RibValidity.h"

#include "BodiesFromCells.h"
#include "RibTopology.h"
#include "VyrBody.h"
#include "VyrCurve.h"
#include "VyrDevelopmentStage.h"
#include "VyrEdge.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFaceBoundaryIntersectionChecker.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroDiagnosis.h"
#include "VyrMassProperties1D.h"
#include "VyrShell.h"
#include "VyrTopData.h"
#include "VyrVertex.h"

namespace {
constexpr char kSelfIntersection[] = "TopOpInDraftRelimitation_ERR_6156";

// Shows the faulty edges in one body and the others in a second one.
std::unique_ptr<VyrTopOpInError> MakeError(VyrGeoFactory* factory, VyrListPtrVyrEdge faulty, VyrListPtrVyrEdge edges) {
  // Both lists are copies, so taking the faulty edges out does not change the lists of the caller.
  edges.Remove(faulty);
  const auto diagnosis = VyrRef<VyrKroDiagnosis>::Adopt(new VyrKroDiagnosis(kSelfIntersection));
  diagnosis->SetLocation({CreateBodyFromEdges(factory, faulty)}, {CreateBodyFromEdges(factory, edges)});
  auto error = std::make_unique<VyrTopOpInError>(kSelfIntersection);
  error->SetDiagnosisList({diagnosis.get()});
  return error;
}

// True means that no fault counts at this level. False may also come from missing input or a
// failed run, and the error is then left as it was, so a caller cannot rely on it being set.
template <class Checked>
bool CheckBorders(VyrSoftwareConfiguration* configuration, VyrBody* body, Checked* checked, int level,
                  std::unique_ptr<VyrTopOpInError>* error,
                  void (VyrFaceBoundaryIntersectionChecker::*setChecked)(Checked*),
                  void (*getEdges)(Checked*, VyrListPtrVyrEdge&)) {
  if (VyrIsMissing({configuration, body, checked})) return false;
  VyrTopData data(configuration);
  const std::unique_ptr<VyrFaceBoundaryIntersectionChecker> checker(
      VyrCreateFaceBoundaryIntersectionChecker(body->GetFactory(), &data, body));
  if (VyrIsMissing({checker.get()})) return false;
  checker->SetFullCheck(1);
  checker->SetDiagnosisMode(1);
  (checker.get()->*setChecked)(checked);
  try {
    checker->Run();
  } catch (const VyrError&) {
    // A run that throws proves nothing about the borders, so it is treated as a failed check.
    return false;
  }
  VyrListPtrVyrEdge faulty;
  // Levels below 1 are raised to 1. At level 0 every contact between two known edges would be
  // ignored, since each needs at least 1.
  if (!AnalyzeFaceBoundaryIntersectionCheckerDiag(checker.get(), std::max(level, 1), faulty)) return true;
  if (error) {
    VyrListPtrVyrEdge edges;
    getEdges(checked, edges);
    *error = MakeError(body->GetFactory(), faulty, edges);
  }
  return false;
}

bool ShareVertex(const VyrEdge& a, const VyrEdge& b) {
  for (const VyrVertex* vertex : {a.GetStartVertex(), a.GetEndVertex()}) {
    if (vertex && (vertex == b.GetStartVertex() || vertex == b.GetEndVertex())) return true;
  }
  return false;
}

// The lowest check level at which a contact of that type counts.
int GetLevelOfContact(int type) {
  // Type 4 counts from level 3 and type 8 from level 4, while type 6, which is in neither range,
  // counts from level 1.
  if (type >= 3 && type <= 5) return 3;
  return type >= 7 && type <= 10 ? 4 : 1;
}

int ReadNotchSwitch() {
  const int mode = VyrKroDebugAvailable() ? VyrMathDebug::_integerGetEnv("VyrBlendRibMultiFaceNotch") : 0;
  return mode == 1 || mode == 2 ? mode : 0;
}
}  // namespace

bool CheckFaceValidity(VyrSoftwareConfiguration* configuration, VyrBody* body, VyrFace* face, int level,
                       std::unique_ptr<VyrTopOpInError>* error) {
  return CheckBorders(configuration, body, face, level, error, &VyrFaceBoundaryIntersectionChecker::SetFaceToCheck,
                      &GetFaceEdges);
}

bool CheckShellValidity(VyrSoftwareConfiguration* configuration, VyrBody* body, VyrShell* shell, int level,
                        std::unique_ptr<VyrTopOpInError>* error) {
  return CheckBorders(configuration, body, shell, level, error, &VyrFaceBoundaryIntersectionChecker::SetShellToCheck,
                      &GetShellEdges);
}

bool AnalyzeFaceBoundaryIntersectionCheckerDiag(VyrFaceBoundaryIntersectionChecker* checker, int level,
                                                VyrListPtrVyrEdge& edges) {
  if (VyrIsMissing({checker})) return false;
  bool isFaulty = false;
  for (int i = 0; i < checker->GetNbDiagnoses(); ++i) {
    const VyrCheckDiagnosis* const diagnosis = checker->GetDiagnosis(i);
    VyrEdge *first = nullptr, *second = nullptr;
    const bool isCrossing = diagnosis && diagnosis->IsKind(VyrCheckDiagnosis::kCrossingEdges);
    if (isCrossing) diagnosis->GetEdges(first, second);
    if (!isCrossing || VyrIsMissing({first, second})) {
      // A fault without edges is one all the same.
      isFaulty = true;
      continue;
    }
    // Two different edges with a common vertex need level 2 at least, since they meet there
    // anyway. A type 1 contact between them is skipped at level 1 and counts at level 2; between
    // edges that share no vertex it counts at level 1 already.
    if (level < std::max(GetLevelOfContact(diagnosis->GetIntersectionType()),
                         first != second && ShareVertex(*first, *second) ? 2 : 1)) {
      continue;
    }
    isFaulty = true;
    edges.AppendIfAbsent(first);
    edges.AppendIfAbsent(second);
  }
  return isFaulty;
}

int CheckCurveLength(VyrSoftwareConfiguration* configuration, VyrCurve* curve, const VyrCrvParam& start,
                     const VyrCrvParam& end, double length) {
  if (VyrIsMissing({curve})) return 0;
  // A curve is at least as long as the straight line between its ends, so this cheap test can
  // settle the answer before the length is measured.
  if (curve->EvalPoint(start).DistanceTo(curve->EvalPoint(end)) > length) return 1;
  const double measured = std::abs(VyrMassProperties1D(configuration, curve).GetLengthFromParams(start, end));
  // 1 means longer than the given length, -1 shorter and 0 exactly equal. A missing curve gives 0
  // as well. The comparison has no tolerance.
  return measured > length ? 1 : measured < length ? -1 : 0;
}

int IsMultiFaceNotchActivated(VyrSoftwareConfiguration* configuration) {
  // The environment is read once, at the first call; later changes to it have no effect in the
  // same process. A forced 1 or 2 takes precedence over the configuration level.
  static const int forced = ReadNotchSwitch();
  if (forced) return forced;
  return VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_MultiFacesNotchesLevel1);
}
