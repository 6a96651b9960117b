/*
 * Collects the input for healing a body whose faces and edges take new geometry, and answers
 * questions about the outcome. The setters fill the records in given_, the modes in options_ and
 * the list edgesMoveOnly_; input that is refused either throws at once or raises hasInvalidInput_
 * and lets the caller go on. After the run the getters reach the healing operator through
 * GetHealing, which gives it out once healDone_ is set. Setters therefore come before the run and
 * getters after it, and cells are translated by GetCellToHeal where the healing works on a copy.
 */
#include "VyrTopFlexibleBRepImp.h"

#include <algorithm>

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrOperatorIds.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrTopHealErrors.h"
#include "VyrTopHealOpeImp.h"
#include "VyrTopHealSwitch.h"
#include "VyrTopTools.h"

namespace {
constexpr const char *kOnce = "each cell takes such an input once, and a whole one", *kSense = "a sense is 1 or -1";
template <class Record, class Cell>
bool HasRecordOf(const std::vector<Record>& records, Cell* Record::*cell, const Cell* wanted) {
  return std::ranges::any_of(records, [&](const Record& record) { return record.*cell == wanted; });
}

template <class T>
void AppendOnce(VyrListPtr<T>& list, T* object) {
  if (!object || list.Locate(object)) ThrowInvalidInput(kOnce);
  list.Append(object);
}
}  // namespace

VyrTopFlexibleBRepImp::VyrTopFlexibleBRepImp(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body)
    : inputBody_(body), factory_(factory) {
  SetOperatorId(VyrOperatorId_FlexibleBRep.c_str());
  // The answer is not used here, so the later lines test body for null again before they use it.
  VyrIsMissing({factory, topData, body});
  if (body && !VyrTopTools::IsAKroExactTopology(body)) throw VyrTopOpIntError("TopOpIntNotImplemented");
  SetFactory(factory);
  SetTopData(topData);
  configuration_ = GetSoftwareConfiguration();
  dbgMode_ = times_.areTaken = VyrTopHealIsSwitched("FlexBRep_DbgMode");
  freezesInput_ = VyrTopHealIsSwitched("FlexBRep_ForFreeze");
  if (times_.areTaken) times_.total.Start();
  if (dbgMode_ && body) {
    const VyrString line = "\n" + VyrString(91, '=');
    VyrKroOutput::GetOut() << "\n"
                           << line << line
                           << "\n                                  FlexibleBRep : iPart = " << body->GetTag() << line
                           << line << "\n";
  }
}

VyrTopFlexibleBRepImp::~VyrTopFlexibleBRepImp() {
  // The healing operator goes first, so that it does not outlive the bodies it may still refer to.
  // A body in checkedResult_ is one that was rejected and not fetched: GetCheckedResult leaves
  // null there, so what a caller has taken is not removed.
  healOperator_.reset();
  RemoveBody(bodyToHeal_);
  RemoveBody(checkedResult_);
  if (!times_.areTaken) return;
  VyrKroOutput::GetOut() << " Perfs p_Total : ";
  times_.total.WriteResults();
}

const VyrString* VyrTopFlexibleBRepImp::GetOperatorId() {
  return VyrExtTopOperator::GetOperatorId();
}

// ---- New geometry

void VyrTopFlexibleBRepImp::SetNewSurface(VyrFace* face, VyrSurface* surface, const VyrSurLimits* limits,
                                          const short* orientation) {
  if (!face || !surface || HasRecordOf(given_.newSurfaces, &VyrTopHealNewSurface::face, face)) ThrowInvalidInput(kOnce);
  if (orientation && *orientation != 1 && *orientation != -1) ThrowInvalidInput(kSense);
  VyrTopHealNewSurface& record = given_.newSurfaces.emplace_back();
  record.face = face;
  record.surface = surface;
  // Limits and orientation are copied into the record, so the caller's objects may go after the
  // call; a null pointer leaves the record's own default.
  if (limits) record.limits = *limits;
  if (orientation) record.orientation = *orientation;
}

// Old surfaces may share a new one, not the other way round.
void VyrTopFlexibleBRepImp::ReplaceSurface(VyrSurface* oldSurface, VyrSurface* newSurface) {
  // Locate counts from 1 and gives 0 for an absent surface, so known is both the answer and the
  // index into the parallel list flexibleSurfaces.
  const int known = oldSurface ? given_.oldSurfaces.Locate(oldSurface) : 0;
  if (known && given_.flexibleSurfaces[known] == newSurface) return;
  // Once A has become C, B may become C as well, and A to C again is passed over above. A to D
  // would give A two surfaces, C to D and D to A would make one surface old and new at once: these
  // mark the input as invalid and change neither list.
  if (!oldSurface || !newSurface || known || given_.flexibleSurfaces.Locate(oldSurface) ||
      given_.oldSurfaces.Locate(newSurface)) {
    hasInvalidInput_ = true;
    return;
  }
  given_.oldSurfaces.Append(oldSurface);
  given_.flexibleSurfaces.Append(newSurface);
}

void VyrTopFlexibleBRepImp::SetResCurve(VyrEdge* edge, VyrEdgeCurve* curve, const VyrCrvLimits* limits,
                                        short orientation) {
  if (orientation != 1 && orientation != -1) ThrowInvalidInput(kSense);
  if (!edge || !curve || !limits || HasRecordOf(given_.resCurves, &VyrTopHealResCurve::edge, edge)) {
    ThrowInvalidInput(kOnce);
  }
  // This form leaves the points null and stores a sense of 1 or -1; the form with points stores no
  // limits and 0. Limits and a sense other than 0 thus go together, which the reader of a record
  // checks.
  given_.resCurves.push_back({edge, curve, nullptr, nullptr, *limits, orientation});
  resCurveWithLimits_ = true;
}

void VyrTopFlexibleBRepImp::SetResCurve(VyrEdge* edge, VyrEdgeCurve* curve, VyrPointOnEdgeCurve* start,
                                        VyrPointOnEdgeCurve* end) {
  if (!edge || !curve || HasRecordOf(given_.resCurves, &VyrTopHealResCurve::edge, edge)) ThrowInvalidInput(kOnce);
  for (const VyrPointOnEdgeCurve* const point : {start, end}) {
    if (point && point->GetEdgeCurve() != curve) ThrowInvalidInput("an end point lies on another curve");
  }
  given_.resCurves.push_back({edge, curve, start, end, std::nullopt, 0});
  resCurveWithPoecs_ = resCurveWithPoecs_ || start || end;
}

void VyrTopFlexibleBRepImp::SetCanonicalTangentEdge(VyrEdge* edge) {
  AppendOnce(given_.tangentEdges, edge);
}

void VyrTopFlexibleBRepImp::SetCanonicalTangentEdgeFixed(VyrEdge* edge) {
  AppendOnce(given_.fixedTangentEdges, edge);
}

void VyrTopFlexibleBRepImp::SetIsoParametricCurve(VyrEdge* edge) {
  AppendOnce(given_.isoParametricEdges, edge);
}

void VyrTopFlexibleBRepImp::SetEdgeMoveOnly(VyrEdge* edge) {
  // This list stands outside given_, so code that hands on given_ has to hand it on separately, as
  // Dump does.
  AppendOnce(edgesMoveOnly_, edge);
}

void VyrTopFlexibleBRepImp::SetLaydownEdge(VyrEdge* edge, VyrCurve* curve, const VyrCrvLimits& limits) {
  if (!edge || !curve || HasRecordOf(given_.laydowns, &VyrTopHealLaydown::edge, edge)) ThrowInvalidInput(kOnce);
  given_.laydowns.push_back({edge, curve, limits});
}

void VyrTopFlexibleBRepImp::LaydownAllSmoothBorderEdges(bool confusionCase) {
  options_.laydownSmooth = true;
  options_.confusionCase = confusionCase;
}

void VyrTopFlexibleBRepImp::SetComputeMode(VyrEdge* edge, short mode) {
  if (!edge || HasRecordOf(given_.computeModes, &VyrTopHealComputeMode::edge, edge) || (mode != 0 && mode != 2)) {
    ThrowInvalidInput();
  }
  given_.computeModes.push_back({edge, mode});
}

void VyrTopFlexibleBRepImp::SetTransfo(VyrFace* face, const VyrMathTransformation& transfo, unsigned short level) {
  if (!face || HasRecordOf(given_.faceTransfos, &VyrTopHealFaceTransfo::face, face)) ThrowInvalidInput(kOnce);
  if (level > 1) ThrowInvalidInput("levels are 0 and 1");
  given_.faceTransfos.push_back({face, transfo, static_cast<short>(level)});
}

// ---- Points

// A vertex takes one point, of any kind.
bool VyrTopFlexibleBRepImp::TakesPoint(const VyrVertex* vertex) {
  // The lambda is generic because the four lists hold different record types that share a member
  // named vertex. A vertex in approxPoints therefore cannot get a target point later:
  // hasInvalidInput_ is raised and the setter drops the new point, keeping the first.
  const auto isFree = [vertex](const auto& records) {
    return std::ranges::none_of(records, [vertex](const auto& record) { return record.vertex == vertex; });
  };
  const bool takesPoint = vertex && isFree(given_.targetPoints) && isFree(given_.approxPoints) &&
                          isFree(given_.transfoPoints) && isFree(given_.borderPoints);
  if (!takesPoint) hasInvalidInput_ = true;
  return takesPoint;
}

void VyrTopFlexibleBRepImp::SetTargetPoint(VyrVertex* vertex, const VyrMathPoint& point) {
  // The point is stored twice, in the part shared with other vertex records and once more beside
  // it. A replay reads just the first and comes through here to have both filled.
  if (TakesPoint(vertex)) given_.targetPoints.push_back({{vertex, point}, point});
}

void VyrTopFlexibleBRepImp::SetApproxPoint(VyrVertex* vertex, const VyrMathPoint& point) {
  if (TakesPoint(vertex)) given_.approxPoints.push_back({vertex, point});
}

void VyrTopFlexibleBRepImp::SetTransfoPoint(VyrVertex* vertex, const VyrMathPoint& point) {
  if (TakesPoint(vertex)) given_.transfoPoints.push_back({vertex, point});
}

void VyrTopFlexibleBRepImp::SetBorderPoint(VyrVertex* vertex, const VyrMathPoint& point, unsigned int type,
                                           const VyrMathTransformation* transfo) {
  // An unknown type marks the input as invalid, but the record is still made if the vertex is
  // free, and Dump shows it as UNKNOWN.
  if (type > 1) hasInvalidInput_ = true;
  if (!TakesPoint(vertex)) return;
  VyrTopHealBorderPoint& record = given_.borderPoints.emplace_back();
  record.vertex = vertex;
  record.point = point;
  record.level = static_cast<int>(type);
  if (transfo) record.transfo = *transfo;
}

// ---- New topology

void VyrTopFlexibleBRepImp::Vanish(VyrFace* face) {
  if (!VyrIsMissing({face})) given_.vanishingFaces.Append(face);
}

void VyrTopFlexibleBRepImp::Vanish(VyrEdge* edge) {
  if (!VyrIsMissing({edge})) given_.vanishingEdges.Append(edge);
}

void VyrTopFlexibleBRepImp::ChangeAdjFace(VyrEdge* edge, VyrFace* oldFace, VyrFace* newFace) {
  if (!VyrIsMissing({edge, oldFace, newFace})) given_.adjFaceChanges.push_back({edge, oldFace, newFace});
}

void VyrTopFlexibleBRepImp::InflateEdgFold(VyrEdge* edge, VyrFace* face, VyrEdge* edge1, VyrFace* face1, VyrEdge* edge2,
                                           VyrFace* face2) {
  if (VyrIsMissing({edge, face, edge1, face1, edge2, face2})) return;
  given_.edgeFolds.push_back({edge, face, edge1, face1, edge2, face2});
}

void VyrTopFlexibleBRepImp::InflateVtxFold(VyrVertex* vertex, VyrEdge* edge1, VyrFace* face1, VyrEdge* edge2,
                                           VyrFace* face2) {
  // edge2 and face2 may be null here, unlike in InflateEdgFold, which needs its six cells.
  if (!VyrIsMissing({vertex, edge1, face1})) given_.vertexFolds.push_back({vertex, edge1, face1, edge2, face2});
}

// ---- Modes

void VyrTopFlexibleBRepImp::SetFreezeOff() {
  // Two switches go together: the option, which is written to a record, and the freeze mode of the
  // operator.
  options_.freezeBody = false;
  SetFreezeMode(0);
}

void VyrTopFlexibleBRepImp::Set3DSketcherMode() {
  options_.sketcherMode = true;
}

void VyrTopFlexibleBRepImp::SetCheckResultMode(unsigned short mode) {
  // The mode is stored even when it is refused. A 4 is kept for runs whose result was rejected
  // before the checks, so callers may give 0 to 3.
  options_.checkResultMode = mode;
  if (mode > 3) hasInvalidInput_ = true;
}

void VyrTopFlexibleBRepImp::SetAccessCheckedResult() {
  options_.accessCheckedRes = true;
}

void VyrTopFlexibleBRepImp::SetSimplifEdgeMode(bool on) {
  options_.simplifEdgeMode = on;
}

void VyrTopFlexibleBRepImp::SetSimplifFaceMode(bool on) {
  options_.simplifFaceMode = on;
}

void VyrTopFlexibleBRepImp::SetGapCreationTolerance(double tolerance) {
  // -1 stands for no tolerance: 0.01 is kept, while 0, -5 and a NaN, which fails the comparison as
  // well, become -1.
  options_.gapCreationTolerance = tolerance > 0 ? tolerance : -1;
}

void VyrTopFlexibleBRepImp::SetErrorDiagnosisLevel(short level) {
  options_.errorDiagnosisLevel = level;
}

void VyrTopFlexibleBRepImp::SetWorkingBody(VyrBody* body) {
  workingBody_ = body;
  if (!body || body->IsFrozen() || !inputBody_ || !inputBody_->IsFrozen()) hasInvalidInput_ = true;
}

void VyrTopFlexibleBRepImp::SetFollowEdgesJournal(VyrKroJournalList* journal) {
  options_.followsEdges = true;
  followEdgesJournal_ = journal;
}

void VyrTopFlexibleBRepImp::SetReplaceFrontier() {
  options_.replaceFrontier = true;
}

void VyrTopFlexibleBRepImp::SetIsoParametricLevel(short level) {
  options_.isoParametricLevel = level;
  if (level != 1 && level != -1) hasInvalidInput_ = true;
}

void VyrTopFlexibleBRepImp::SetCRT(int level) {
  // Throws before the option changes. Once a level is set, IsRecordable refuses to record the
  // operator.
  if (level != 100) ThrowInvalidInput();
  options_.crt = level;
}

void VyrTopFlexibleBRepImp::SetErrorBodyRequired() {
  options_.createErrorBody = true;
}

void VyrTopFlexibleBRepImp::SetWireMode() {
  options_.wireMode = true;
}

void VyrTopFlexibleBRepImp::SetInvarMode(short mode) {
  options_.invarMode = mode;
}

// ---- After the run

// Null, and a report, unless the healing has succeeded.
VyrTopHealOpeImp* VyrTopFlexibleBRepImp::GetHealing() {
  if (healDone_ && healOperator_) return healOperator_->GetImplementation();
  VyrKronull();
  return nullptr;
}

void VyrTopFlexibleBRepImp::GetFlexibleFaces(VyrListPtrVyrFace& newFaces, VyrListPtrVyrFace& inputFaces) {
  // Emptied before the healing is asked, so that after a failed run the caller finds empty lists
  // and not those of an earlier call.
  newFaces.RemoveAll();
  inputFaces.RemoveAll();
  if (VyrTopHealOpeImp* const healing = GetHealing()) healing->GetFlexibleFaces(newFaces, inputFaces);
}

void VyrTopFlexibleBRepImp::GetModifiedEdge(VyrEdge* edge, VyrEdge*& result) {
  result = nullptr;
  if (VyrTopHealOpeImp* const healing = GetHealing()) healing->GetModifiedEdge(GetCellToHeal(edge), result);
}

void VyrTopFlexibleBRepImp::GetUncomputedCells(VyrListPtrVyrCell& cells) {
  cells.RemoveAll();
  // Asks the operator without a look at healDone_, unlike GetHealing, since uncomputed cells are
  // of interest after a failed run.
  if (!VyrIsMissing({healOperator_.get()})) healOperator_->GetImplementation()->GetUncomputedCells(cells);
  if (surfaceReplacement_) {
    // With replaced surfaces the healing names cells of its copy. GetCellToHeal leads from input
    // to copy, so the input cells are run through it and kept if their copy is in the list: if f3
    // gives c3 and c3 is uncomputed, f3 is appended.
    const VyrListPtrVyrCell copies = cells;
    cells.RemoveAll();
    VyrListPtrVyrCell inputs;
    inputBody_->GetAllCells(inputs);
    for (VyrCell* const cell : inputs) {
      if (copies.Locate(GetCellToHeal(cell))) cells.Append(cell);
    }
  }
  // These were named by the checks and are input faces already, so they are appended after the
  // translation.
  cells.Append(rejectedFaces_);
}

bool VyrTopFlexibleBRepImp::GetAutoLightResult() {
  // Mode 0 has no such result to ask for; CheckResult tests the mode first so as not to throw
  // here.
  if (options_.checkResultMode == 0) ThrowInvalidInput();
  VyrTopHealOpeImp* const healing = GetHealing();
  return healing && healing->GetAutoLightResult();
}

VyrWire* VyrTopFlexibleBRepImp::GetHealedWire() {
  VyrTopHealOpeImp* const healing = GetHealing();
  return healing ? healing->GetHealedWire() : nullptr;
}

bool VyrTopFlexibleBRepImp::GetWireMode() {
  VyrTopHealOpeImp* const healing = GetHealing();
  return healing && healing->GetWireMode();
}

void VyrTopFlexibleBRepImp::GetNewFaces(const VyrListPtrVyrFace& faces, VyrListPtrVyrFace& newFaces) {
  // The lists must be two objects, or faces would be emptied as well. The checks read newFaces[i]
  // as the image of faces[i], null where there is none.
  newFaces.RemoveAll();
  if (VyrTopHealOpeImp* const healing = GetHealing()) healing->GetNewFaces(faces, newFaces);
}

void VyrTopFlexibleBRepImp::GetNewFaces_wp(VyrListPtrVyrFace& faces, VyrListPtrVyrFace& newFaces) {
  newFaces.RemoveAll();
  if (VyrTopHealOpeImp* const healing = GetHealing()) healing->GetNewFaces_wp(faces, newFaces);
}

bool VyrTopFlexibleBRepImp::HealingFailed() {
  // Stays false once healDone_ is set, so a result that the later checks reject does not count as
  // failed healing.
  return !GetStoredResult() && !healDone_;
}
