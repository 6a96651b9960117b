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
template <class Record, class Cell>
bool HasRecordOf(const std::vector<Record>& records, Cell* Record::*cell, const Cell* wanted) {
  return std::ranges::any_of(records, [&](const Record& record) { return record.*cell == wanted; });
}

template <class T>
void AppendOnce(VyrListPtr<T>& list, T* object) {
  if (!object || list.Locate(object)) ThrowInvalidInput();
  list.Append(object);
}
}  // namespace

VyrTopFlexibleBRepImp::VyrTopFlexibleBRepImp(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body)
    : inputBody_(body), factory_(factory) {
  SetOperatorId(VyrOperatorId_FlexibleBRep.c_str());
  VyrIsMissing({factory, topData, body});
  if (body && !VyrTopTools::IsAKroExactTopology(body)) throw VyrTopOpIntError("TopOpIntNotImplemented");
  SetFactory(factory);
  SetTopData(topData);
  configuration_ = GetSoftwareConfiguration();
  dbgMode_ = timesRun_ = VyrTopHealIsSwitched("FlexBRep_DbgMode");
  freezesInput_ = VyrTopHealIsSwitched("FlexBRep_ForFreeze");
  if (timesRun_) p_Total_.Start();
  if (dbgMode_ && body) {
    const VyrString line = "\n" + VyrString(91, '=');
    VyrKroOutput::GetOut() << "\n"
                           << line << line
                           << "\n                                  FlexibleBRep : iPart = " << body->GetTag() << line
                           << line << "\n";
  }
}

VyrTopFlexibleBRepImp::~VyrTopFlexibleBRepImp() {
  healOperator_.reset();
  RemoveBody(bodyToHeal_);
  RemoveBody(checkedResult_);
  if (!timesRun_) return;
  VyrKroOutput::GetOut() << " Perfs p_Total : ";
  p_Total_.WriteResults();
}

const VyrString* VyrTopFlexibleBRepImp::GetOperatorId() {
  return VyrExtTopOperator::GetOperatorId();
}

// ---- New geometry

void VyrTopFlexibleBRepImp::SetNewSurface(VyrFace* face, VyrSurface* surface, const VyrSurLimits* limits,
                                          const short* orientation) {
  if (!face || !surface || HasRecordOf(newSurfaces_, &VyrTopHealNewSurface::face, face)) ThrowInvalidInput();
  if (orientation && *orientation != 1 && *orientation != -1) ThrowInvalidInput();
  VyrTopHealNewSurface& record = newSurfaces_.emplace_back();
  record.face = face;
  record.surface = surface;
  if (limits) record.limits = *limits;
  if (orientation) record.orientation = *orientation;
}

// Old surfaces may share a new one, not the other way round.
void VyrTopFlexibleBRepImp::ReplaceSurface(VyrSurface* oldSurface, VyrSurface* newSurface) {
  const int known = oldSurface ? oldSurfs_.Locate(oldSurface) : 0;
  if (known && newSurfs_[known] == newSurface) return;
  if (!oldSurface || !newSurface || known || newSurfs_.Locate(oldSurface) || oldSurfs_.Locate(newSurface)) {
    hasInvalidInput_ = true;
    return;
  }
  oldSurfs_.Append(oldSurface);
  newSurfs_.Append(newSurface);
}

void VyrTopFlexibleBRepImp::SetResCurve(VyrEdge* edge, VyrEdgeCurve* curve, const VyrCrvLimits* limits,
                                        short orientation) {
  if (!edge || !curve || !limits || (orientation != 1 && orientation != -1)) ThrowInvalidInput();
  if (HasRecordOf(resCurves_, &VyrTopHealResCurve::edge, edge)) ThrowInvalidInput();
  resCurves_.push_back({edge, curve, nullptr, nullptr, *limits, orientation});
  resCurveWithLimits_ = true;
}

void VyrTopFlexibleBRepImp::SetResCurve(VyrEdge* edge, VyrEdgeCurve* curve, VyrPointOnEdgeCurve* start,
                                        VyrPointOnEdgeCurve* end) {
  if (!edge || !curve || HasRecordOf(resCurves_, &VyrTopHealResCurve::edge, edge)) ThrowInvalidInput();
  for (const VyrPointOnEdgeCurve* const point : {start, end}) {
    if (point && point->GetEdgeCurve() != curve) ThrowInvalidInput();
  }
  resCurves_.push_back({edge, curve, start, end, std::nullopt, 0});
  resCurveWithPoecs_ = resCurveWithPoecs_ || start || end;
}

void VyrTopFlexibleBRepImp::SetCanonicalTangentEdge(VyrEdge* edge) {
  AppendOnce(canonicalTangentEdges_, edge);
}

void VyrTopFlexibleBRepImp::SetCanonicalTangentEdgeFixed(VyrEdge* edge) {
  AppendOnce(fixedCanonicalTangentEdges_, edge);
}

void VyrTopFlexibleBRepImp::SetIsoParametricCurve(VyrEdge* edge) {
  AppendOnce(isoParametricEdges_, edge);
}

void VyrTopFlexibleBRepImp::SetEdgeMoveOnly(VyrEdge* edge) {
  AppendOnce(edgesMoveOnly_, edge);
}

void VyrTopFlexibleBRepImp::SetLaydownEdge(VyrEdge* edge, VyrCurve* curve, const VyrCrvLimits& limits) {
  if (!edge || !curve || HasRecordOf(laydowns_, &VyrTopHealLaydown::edge, edge)) ThrowInvalidInput();
  laydowns_.push_back({edge, curve, limits});
}

void VyrTopFlexibleBRepImp::LaydownAllSmoothBorderEdges(bool confusionCase) {
  laydownSmooth_ = true;
  confusionCase_ = confusionCase;
}

void VyrTopFlexibleBRepImp::SetComputeMode(VyrEdge* edge, short mode) {
  if (!edge || HasRecordOf(computeModes_, &VyrTopHealComputeMode::edge, edge) || (mode != 0 && mode != 2)) {
    ThrowInvalidInput();
  }
  computeModes_.push_back({edge, mode});
}

void VyrTopFlexibleBRepImp::SetTransfo(VyrFace* face, const VyrMathTransformation& transfo, unsigned short level) {
  if (!face || HasRecordOf(faceTransfos_, &VyrTopHealFaceTransfo::face, face) || level > 1) ThrowInvalidInput();
  faceTransfos_.push_back({face, transfo, static_cast<short>(level)});
}

// ---- Points

// A vertex takes one point, of any kind.
bool VyrTopFlexibleBRepImp::TakesPoint(const VyrVertex* vertex) {
  const auto isFree = [vertex](const auto& records) {
    return std::ranges::none_of(records, [vertex](const auto& record) { return record.vertex == vertex; });
  };
  const bool takesPoint =
      vertex && isFree(targetPoints_) && isFree(approxPoints_) && isFree(transfoPoints_) && isFree(borderPoints_);
  if (!takesPoint) hasInvalidInput_ = true;
  return takesPoint;
}

void VyrTopFlexibleBRepImp::SetTargetPoint(VyrVertex* vertex, const VyrMathPoint& point) {
  if (TakesPoint(vertex)) targetPoints_.push_back({{vertex, point}, point});
}

void VyrTopFlexibleBRepImp::SetApproxPoint(VyrVertex* vertex, const VyrMathPoint& point) {
  if (TakesPoint(vertex)) approxPoints_.push_back({vertex, point});
}

void VyrTopFlexibleBRepImp::SetTransfoPoint(VyrVertex* vertex, const VyrMathPoint& point) {
  if (TakesPoint(vertex)) transfoPoints_.push_back({vertex, point});
}

void VyrTopFlexibleBRepImp::SetBorderPoint(VyrVertex* vertex, const VyrMathPoint& point, unsigned int type,
                                           const VyrMathTransformation* transfo) {
  if (type > 1) hasInvalidInput_ = true;
  if (!TakesPoint(vertex)) return;
  VyrTopHealBorderPoint& record = borderPoints_.emplace_back();
  record.vertex = vertex;
  record.point = point;
  record.level = static_cast<int>(type);
  if (transfo) record.transfo = *transfo;
}

// ---- New topology

void VyrTopFlexibleBRepImp::Vanish(VyrFace* face) {
  if (!VyrIsMissing({face})) vanishingFaces_.Append(face);
}

void VyrTopFlexibleBRepImp::Vanish(VyrEdge* edge) {
  if (!VyrIsMissing({edge})) vanishingEdges_.Append(edge);
}

void VyrTopFlexibleBRepImp::ChangeAdjFace(VyrEdge* edge, VyrFace* oldFace, VyrFace* newFace) {
  if (!VyrIsMissing({edge, oldFace, newFace})) adjFaceChanges_.push_back({edge, oldFace, newFace});
}

void VyrTopFlexibleBRepImp::InflateEdgFold(VyrEdge* edge, VyrFace* face, VyrEdge* edge1, VyrFace* face1, VyrEdge* edge2,
                                           VyrFace* face2) {
  if (VyrIsMissing({edge, face, edge1, face1, edge2, face2})) return;
  edgeFolds_.push_back({edge, face, edge1, face1, edge2, face2});
}

void VyrTopFlexibleBRepImp::InflateVtxFold(VyrVertex* vertex, VyrEdge* edge1, VyrFace* face1, VyrEdge* edge2,
                                           VyrFace* face2) {
  if (!VyrIsMissing({vertex, edge1, face1})) vertexFolds_.push_back({vertex, edge1, face1, edge2, face2});
}

// ---- Modes

void VyrTopFlexibleBRepImp::SetFreezeOff() {
  freezeBody_ = false;
  SetFreezeMode(0);
}

void VyrTopFlexibleBRepImp::Set3DSketcherMode() {
  sketcherMode_ = true;
}

void VyrTopFlexibleBRepImp::SetCheckResultMode(unsigned short mode) {
  checkResultMode_ = mode;
  if (mode > 3) hasInvalidInput_ = true;
}

void VyrTopFlexibleBRepImp::SetAccessCheckedResult() {
  accessCheckedRes_ = true;
}

void VyrTopFlexibleBRepImp::SetSimplifEdgeMode(bool on) {
  simplifEdgeMode_ = on;
}

void VyrTopFlexibleBRepImp::SetSimplifFaceMode(bool on) {
  simplifFaceMode_ = on;
}

void VyrTopFlexibleBRepImp::SetGapCreationTolerance(double tolerance) {
  gapCreationTolerance_ = tolerance;
}

void VyrTopFlexibleBRepImp::SetErrorDiagnosisLevel(short level) {
  errorDiagnosisLevel_ = level;
}

void VyrTopFlexibleBRepImp::SetWorkingBody(VyrBody* body) {
  workingBody_ = body;
  if (!body || body->IsFrozen() || !inputBody_ || !inputBody_->IsFrozen()) hasInvalidInput_ = true;
}

void VyrTopFlexibleBRepImp::SetFollowEdgesJournal(VyrKroJournalList* journal) {
  followsEdges_ = true;
  followEdgesJournal_ = journal;
}

void VyrTopFlexibleBRepImp::SetReplaceFrontier() {
  replaceFrontier_ = true;
}

void VyrTopFlexibleBRepImp::SetIsoParametricLevel(short level) {
  isoParametricLevel_ = level;
  if (level != 1 && level != -1) hasInvalidInput_ = true;
}

void VyrTopFlexibleBRepImp::SetCRT(int level) {
  if (level != 100) ThrowInvalidInput();
  crt_ = level;
}

void VyrTopFlexibleBRepImp::SetErrorBodyRequired() {
  createErrorBody_ = true;
}

void VyrTopFlexibleBRepImp::SetWireMode() {
  wireMode_ = true;
}

void VyrTopFlexibleBRepImp::SetInvarMode(short mode) {
  invarMode_ = mode;
}

// ---- After the run

// Null, and a report, unless the healing has succeeded.
VyrTopHealOpeImp* VyrTopFlexibleBRepImp::GetHealing() {
  if (healDone_ && healOperator_) return healOperator_->GetImplementation();
  VyrKronull();
  return nullptr;
}

void VyrTopFlexibleBRepImp::GetFlexibleFaces(VyrListPtrVyrFace& newFaces, VyrListPtrVyrFace& inputFaces) {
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
  if (!VyrIsMissing({healOperator_.get()})) healOperator_->GetImplementation()->GetUncomputedCells(cells);
  if (surfaceReplacement_) {
    const VyrListPtrVyrCell copies = cells;
    cells.RemoveAll();
    VyrListPtrVyrCell inputs;
    inputBody_->GetAllCells(inputs);
    for (VyrCell* const cell : inputs) {
      if (copies.Locate(GetCellToHeal(cell))) cells.Append(cell);
    }
  }
  cells.Append(rejectedFaces_);
}

bool VyrTopFlexibleBRepImp::GetAutoLightResult() {
  if (checkResultMode_ == 0) ThrowInvalidInput();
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
  newFaces.RemoveAll();
  if (VyrTopHealOpeImp* const healing = GetHealing()) healing->GetNewFaces(faces, newFaces);
}

void VyrTopFlexibleBRepImp::GetNewFaces_wp(VyrListPtrVyrFace& faces, VyrListPtrVyrFace& newFaces) {
  newFaces.RemoveAll();
  if (VyrTopHealOpeImp* const healing = GetHealing()) healing->GetNewFaces_wp(faces, newFaces);
}

bool VyrTopFlexibleBRepImp::HealingFailed() {
  return !GetStoredResult() && !healDone_;
}
