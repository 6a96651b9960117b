#include "VyrTopHealOpeImp.h"

#include <algorithm>

#include "VyrBody.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrOperatorIds.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrTopHealCanonicalXMgr.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealContext.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealErrors.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealSwitch.h"
#include "VyrTopTools.h"

namespace {
template <class Record, class Cell>
bool HasRecordOf(const std::vector<Record>& records, Cell* Record::*cell, const Cell* wanted) {
  return std::ranges::any_of(records, [&](const Record& record) { return record.*cell == wanted; });
}

// The base keeps the member's own type.
template <class Record>
bool HasPointOf(const std::vector<Record>& records, const VyrVertex* vertex) {
  return std::ranges::any_of(records, [&](const Record& record) { return record.vertex == vertex; });
}

template <class T>
void AppendOnce(VyrListPtr<T>& list, T* object) {
  if (list.Locate(object)) ThrowInvalidInput();
  list.Append(object);
}

constexpr char kSeparator[] = "======================================================================\n";
}  // namespace

VyrTopHealOpeImp::VyrTopHealOpeImp(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body, VyrShell* shell,
                                   bool allShells, bool externalData)
    : topData_(topData ? *topData : VyrTopData()),
      factory_(factory),
      body_(body),
      shell_(shell),
      allShells_(allShells),
      configuration_(topData_.GetSoftwareConfiguration()),
      softwareLevel_(GetKroLevel(configuration_, "")) {
  SetOperatorId(VyrOperatorId_TopHeal.c_str());
  VyrIsMissing({topData, body, factory});
  if (body && !VyrTopTools::IsAKroExactTopology(body)) throw VyrTopOpIntError("TopOpIntNotImplemented");
  SetFactory(factory);
  SetTopData(&topData_);
  if (factory) resolution_ = edgeGapTriggerValue_ = vertexGapTriggerValue_ = factory->GetTolerance().GetResolution();
  context_ = std::make_unique<VyrTopHealContext>();
  container_ = std::make_unique<VyrTopHealContainer>(factory, &topData_, body, shell, allShells, context_.get());
  context_->SetContainer(container_.get());
  if (externalData) {
    SetSharpAndSmoothMode();
    SetExternalDataMode();
  }
  timesRun_ = VyrTopHealIsSwitched("VyrTopHeal_DbgPerfs");
  dbgMode_ = VyrTopHealIsSwitched("VyrTopHeal_DbgMode");
  dbgModeLight_ = dbgMode_ || VyrTopHealIsSwitched("VyrTopHeal_DbgModeLight");
  showsVanishingFaces_ = VyrTopHealIsSwitched("VyrTopHeal_DbgVisuCRT");
  if (timesRun_) p_Total_.Start();
  if (dbgModeLight_ && body) {
    VyrKroOutput::GetOut() << "\n"
                           << kSeparator << kSeparator << "TOPHEAL : iPart = " << body->GetTag()
                           << " iShell = " << (shell ? static_cast<int>(shell->GetTag()) : -1) << "\n"
                           << kSeparator << kSeparator;
  }
}

// The container's objects still read the context.
VyrTopHealOpeImp::~VyrTopHealOpeImp() {
  canonicalXMgr_.reset();
  container_.reset();
  if (!timesRun_) return;
  VyrKroOutput::GetOut() << " Perfs p_Total : ";
  p_Total_.WriteResults();
}

const VyrString* VyrTopHealOpeImp::GetOperatorId() {
  return VyrExtTopOperator::GetOperatorId();
}

bool VyrTopHealOpeImp::AdditionalCheckOutput(VyrKroOutput&) {
  return true;
}

// ---- What to heal

bool VyrTopHealOpeImp::IsCellOfShell(VyrCell* cell) {
  if (cell && VyrTopTools::GetShell(body_, cell) == shell_) return true;
  hasInconsistentInput_ = true;
  return false;
}

void VyrTopHealOpeImp::AddScarEdge(VyrEdge* edge) {
  if (VyrIsMissing({edge}) || globalHealing_) {
    hasInconsistentInput_ = true;
  } else if (!nonManifoldModel_ && !given_.Contains(edge) && IsCellOfShell(edge)) {
    scarEdges_.Append(edge);
    given_.Insert(edge);
  }
}

void VyrTopHealOpeImp::AddFrozenEdge(VyrEdge* edge) {
  if (VyrIsMissing({edge})) {
    hasInconsistentInput_ = true;
  } else if (!nonManifoldModel_ && !given_.Contains(edge) && IsCellOfShell(edge)) {
    frozenEdges_.Append(edge);
    given_.Insert(edge);
  }
}

void VyrTopHealOpeImp::AddScarVertex(VyrVertex* vertex) {
  if (VyrIsMissing({vertex}) || globalHealing_) {
    hasInconsistentInput_ = true;
  } else if (!given_.Contains(vertex) && (nonManifoldModel_ || IsCellOfShell(vertex))) {
    scarVertices_.Append(vertex);
    given_.Insert(vertex);
  }
}

void VyrTopHealOpeImp::SetGlobalHealing(unsigned char fullJournal) {
  globalHealing_ = true;
  fullJournal_ = fullJournal != 0;
}

void VyrTopHealOpeImp::SetFreezeOff() {
  freezeBody_ = false;
  SetFreezeMode(0);
}

// Just below the resolution a value still means it.
double VyrTopHealOpeImp::CheckTriggerValue(double gap) const {
  const bool isTolerant = VyrIsAtLevel(configuration_, VyrKroVersionLevel_TopHeal_R25SP1);
  if (gap < (isTolerant ? 0.99 : 1.01) * resolution_) ThrowInvalidInput();
  return gap < 1.01 * resolution_ ? resolution_ : gap;
}

void VyrTopHealOpeImp::SetEdgeGapTriggerValue(double gap) {
  edgeGapTriggerValue_ = CheckTriggerValue(gap);
}

void VyrTopHealOpeImp::SetVertexGapTriggerValue(double gap) {
  if (VyrIsAtLevel(configuration_, VyrKroVersionLevel_TopHeal_R25SP1)) vertexGapTriggerValue_ = CheckTriggerValue(gap);
}

void VyrTopHealOpeImp::SetSurfaceExtrapolationLevel(short level) {
  if (surfaceExtrapolationLevel_ != 0) ThrowInvalidInput();
  context_->SetSurfaceExtrapolationLevel(level);
  surfaceExtrapolationLevel_ = level;
}

void VyrTopHealOpeImp::SetFrsLevel(short level) {
  if (frsLevel_ != 0) ThrowInvalidInput();
  context_->SetFrsLevel(level);
  frsLevel_ = level;
}

void VyrTopHealOpeImp::KeepForeignPCurvesOfBorderEdges() {
  keepFPC_ = true;
  context_->SetKeepFPCforBorder(true);
}

void VyrTopHealOpeImp::SetNoHealForFreeBorders() {
  healFreeBorders_ = false;
}

void VyrTopHealOpeImp::SetHealEdgesOnly() {
  healEdgesOnly_ = true;
}

void VyrTopHealOpeImp::SetSharpAndSmoothMode() {
  sasMode_ = true;
  context_->SetSASMode(true);
}

void VyrTopHealOpeImp::SetExternalDataMode() {
  stepMode_ = true;
  context_->SetSTEPMode(true);
}

void VyrTopHealOpeImp::SetGenHealMode() {
  genHealMode_ = true;
}

void VyrTopHealOpeImp::SetFlexibleMode() {
  flexibleMode_ = true;
  context_->SetFlexibleMode(true);
}

void VyrTopHealOpeImp::Set3DSketcherMode() {
  sketcherMode_ = nonManifoldModel_ = updatesJournal_ = true;
  context_->Set3DSketcherMode(true);
  SetFlexibleMode();
}

void VyrTopHealOpeImp::SetWireMode() {
  wireMode_ = true;
}

// The run builds into an open body, from one that nobody changes.
void VyrTopHealOpeImp::SetWorkingBody(VyrBody* body) {
  if (!body || body->IsFrozen() || !body_->IsFrozen()) hasInconsistentInput_ = true;
  workingBody_ = body;
}

// ---- Simplification

void VyrTopHealOpeImp::SetSimplifEdgeMode(unsigned char on) {
  simplifEdgeMode_ = on != 0;
}

void VyrTopHealOpeImp::SetSimplifFaceMode(unsigned char on) {
  simplifFaceMode_ = on != 0;
}

void VyrTopHealOpeImp::SetSimplifInputFaceMode() {
  simplifInputFaceMode_ = true;
}

void VyrTopHealOpeImp::SetXSimplifMode(short mode) {
  context_->SetXSimplifMode(mode);
  xSimplifMode_ = mode;
}

void VyrTopHealOpeImp::SetAllowGapReport() {
  allowGapReport_ = true;
}

// ---- Modes of the run

void VyrTopHealOpeImp::SetInvarMode(short mode) {
  invarMode_ = mode;
}

void VyrTopHealOpeImp::SetIsoParametricLevel(short level) {
  if (level != 1) hasInconsistentInput_ = true;
  isoParametricLevel_ = level;
}

void VyrTopHealOpeImp::SetCRT(int level) {
  if (level != 100) ThrowInvalidInput();
  crt_ = level;
}

void VyrTopHealOpeImp::SetReplaceFrontier() {
  replaceFrontier_ = true;
}

void VyrTopHealOpeImp::SetGapCreationTolerance(double tolerance) {
  gapCreationTolerance_ = tolerance;
}

void VyrTopHealOpeImp::SetErrorDiagnosisLevel(short level) {
  errorDiagnosisLevel_ = level;
}

void VyrTopHealOpeImp::SetErrorBodyRequired() {
  errorBodyRequired_ = true;
}

void VyrTopHealOpeImp::SetAutoLightMode() {
  autoLightMode_ = true;
  context_->SetAutoLightMode();
}

void VyrTopHealOpeImp::SetAccesCheckRes() {
  accesCheckRes_ = true;
  context_->SetAccesCheckRes();
}

void VyrTopHealOpeImp::LaydownAllSmoothBorderEdges(unsigned char on) {
  laydownSmoothBordersCalled_ = true;
  laydownSmoothBorders_ = on != 0;
  if (on) context_->SetLaydownSmoothBorderEdges(true);
}

// ---- New geometry

void VyrTopHealOpeImp::RequireFlexibleMode() const {
  if (!flexibleMode_) ThrowInvalidInput();
}

void VyrTopHealOpeImp::SetFlexibleSurfaces(const VyrListPtrVyrSurface& newSurfaces,
                                           const VyrListPtrVyrSurface& oldSurfaces) {
  RequireFlexibleMode();
  if (!newSurfaces.Size() || newSurfaces.Size() != oldSurfaces.Size() || flexSurfs_.Size() || oldSurfs_.Size() ||
      !newSurfaces_.empty()) {
    ThrowInvalidInput();
  }
  // One new surface may stand for several old ones: only repeated pairs are left out.
  for (int i = 1; i <= newSurfaces.Size(); ++i) {
    const int known = oldSurfs_.Locate(oldSurfaces[i]);
    if (known && flexSurfs_[known] != newSurfaces[i]) ThrowInvalidInput();
    if (known) continue;
    flexSurfs_.Append(newSurfaces[i]);
    oldSurfs_.Append(oldSurfaces[i]);
  }
  context_->SetReplacedSurfaces(flexSurfs_, oldSurfs_);
}

void VyrTopHealOpeImp::SetFlexibleSurfaces(const VyrListPtrVyrSurface& surfaces) {
  RequireFlexibleMode();
  if (!surfaces.Size() || flexSurfs_.Size() || !newSurfaces_.empty()) ThrowInvalidInput();
  for (VyrSurface* const surface : surfaces) flexSurfs_.AppendIfAbsent(surface);
  context_->SetFlexibleSurfaces(flexSurfs_);
}

void VyrTopHealOpeImp::SetNewSurfsOfFaces(const VyrListPtrVyrFace& faces, const VyrListPtrVyrSurface& surfaces,
                                          const VyrListPtrVyrSurLimits& limits, const VyrRawCollint& orientations) {
  RequireFlexibleMode();
  const int count = faces.Size();
  if (!newSurfaces_.empty() || flexSurfs_.Size() || count == 0 || surfaces.Size() != count || limits.Size() != count ||
      orientations.Size() != count) {
    ThrowInvalidInput();
  }
  std::vector<VyrTopHealNewSurface> records;
  for (int i = 1; i <= count; ++i) {
    if (HasRecordOf(records, &VyrTopHealNewSurface::face, faces[i])) ThrowInvalidInput();
    VyrTopHealNewSurface& record = records.emplace_back();
    record.face = faces[i];
    record.surface = surfaces[i];
    if (limits[i]) record.limits = *limits[i];
    record.orientation = orientations[i];
  }
  context_->SetFlexibleSurfaces(surfaces);
  context_->SetFlexibleFaces(faces);
  newSurfaces_ = std::move(records);
}

void VyrTopHealOpeImp::SetResCurve(VyrEdge* edge, VyrEdgeCurve* curve, const VyrCrvLimits* limits, short level) {
  RequireFlexibleMode();
  if (HasRecordOf(resCurves_, &VyrTopHealResCurve::edge, edge) || (level != 1 && level != -1)) ThrowInvalidInput();
  VyrTopHealResCurve& record = resCurves_.emplace_back();
  record.edge = edge;
  record.curve = curve;
  if (limits) record.limits = *limits;
  record.level = level;
}

void VyrTopHealOpeImp::SetResCurve(VyrEdge* edge, VyrEdgeCurve* curve, VyrPointOnEdgeCurve* start,
                                   VyrPointOnEdgeCurve* end) {
  RequireFlexibleMode();
  if (HasRecordOf(resCurves_, &VyrTopHealResCurve::edge, edge)) ThrowInvalidInput();
  for (const VyrPointOnEdgeCurve* const point : {start, end}) {
    if (point && point->GetEdgeCurve() != curve) ThrowInvalidInput();
  }
  VyrTopHealResCurve& record = resCurves_.emplace_back();
  record.edge = edge;
  record.curve = curve;
  record.start = start;
  record.end = end;
}

void VyrTopHealOpeImp::SetLaydownEdge(VyrEdge* edge, VyrCurve* curve, const VyrCrvLimits& limits) {
  if (!edge || !curve || HasRecordOf(laydowns_, &VyrTopHealLaydown::edge, edge)) ThrowInvalidInput();
  laydowns_.push_back({edge, curve, limits});
}

void VyrTopHealOpeImp::SetComputeMode(VyrEdge* edge, short mode) {
  if (!edge || HasRecordOf(computeModes_, &VyrTopHealComputeMode::edge, edge) || (mode != 0 && mode != 2)) {
    ThrowInvalidInput();
  }
  computeModes_.push_back({edge, mode});
}

void VyrTopHealOpeImp::SetCanonicalTangentEdge(VyrEdge* edge) {
  RequireFlexibleMode();
  AppendOnce(canonicalTangentEdges_, edge);
}

void VyrTopHealOpeImp::SetCanonicalTangentEdgeFixed(VyrEdge* edge) {
  RequireFlexibleMode();
  AppendOnce(fixedCanonicalTangentEdges_, edge);
}

void VyrTopHealOpeImp::SetIsoParametricCurve(VyrEdge* edge) {
  RequireFlexibleMode();
  AppendOnce(isoParametricEdges_, edge);
}

void VyrTopHealOpeImp::SetTransfo(VyrFace* face, const VyrMathTransformation& transfo, short level) {
  if (!face || HasRecordOf(faceTransfos_, &VyrTopHealFaceTransfo::face, face) || (level != 0 && level != 1)) {
    ThrowInvalidInput();
  }
  faceTransfos_.push_back({face, transfo, level});
}

void VyrTopHealOpeImp::RequireNewPointVertex(const VyrVertex* vertex) const {
  RequireFlexibleMode();
  if (HasPointOf(targetPoints_, vertex) || HasPointOf(approxPoints_, vertex) || HasPointOf(transfoPoints_, vertex) ||
      HasPointOf(borderPoints_, vertex)) {
    ThrowInvalidInput();
  }
}

void VyrTopHealOpeImp::SetTargetPoint(VyrVertex* vertex, const VyrMathPoint& target, const VyrMathPoint& initial) {
  RequireNewPointVertex(vertex);
  targetPoints_.push_back({{vertex, target}, initial});
}

void VyrTopHealOpeImp::SetApproxPoint(VyrVertex* vertex, const VyrMathPoint& point) {
  RequireNewPointVertex(vertex);
  approxPoints_.push_back({vertex, point});
}

void VyrTopHealOpeImp::SetTransfoPoint(VyrVertex* vertex, const VyrMathPoint& point) {
  RequireNewPointVertex(vertex);
  transfoPoints_.push_back({vertex, point});
}

void VyrTopHealOpeImp::SetBorderPoint(VyrVertex* vertex, const VyrMathPoint& point, int level,
                                      const VyrMathTransformation* transfo) {
  RequireNewPointVertex(vertex);
  VyrTopHealBorderPoint& record = borderPoints_.emplace_back();
  record.vertex = vertex;
  record.point = point;
  record.level = level;
  if (transfo) record.transfo = *transfo;
}

// ---- New topology

void VyrTopHealOpeImp::Vanish(VyrEdge* edge) {
  AppendOnce(vanishingEdges_, edge);
}

void VyrTopHealOpeImp::Vanish(VyrFace* face) {
  AppendOnce(vanishingFaces_, face);
}

void VyrTopHealOpeImp::ChangeAdjFace(VyrEdge* edge, VyrFace* oldFace, VyrFace* newFace) {
  if (HasRecordOf(adjFaceChanges_, &VyrTopHealAdjFaceChange::edge, edge)) ThrowInvalidInput();
  adjFaceChanges_.push_back({edge, oldFace, newFace});
}

void VyrTopHealOpeImp::InflateEdgFold(VyrEdge* edge, VyrFace* face, VyrEdge* edge1, VyrFace* face1, VyrEdge* edge2,
                                      VyrFace* face2) {
  if (VyrIsMissing({edge, face, edge1, face1, edge2, face2})) return;
  if (HasRecordOf(edgeFolds_, &VyrTopHealEdgeFold::edge, edge)) ThrowInvalidInput();
  edgeFolds_.push_back({edge, face, edge1, face1, edge2, face2});
}

void VyrTopHealOpeImp::InflateVtxFold(VyrVertex* vertex, VyrEdge* edge1, VyrFace* face1, VyrEdge* edge2,
                                      VyrFace* face2) {
  if (VyrIsMissing({vertex, edge1, face1})) return;
  if (HasRecordOf(vertexFolds_, &VyrTopHealVertexFold::vertex, vertex)) ThrowInvalidInput();
  vertexFolds_.push_back({vertex, edge1, face1, edge2, face2});
}

// ---- Results

void VyrTopHealOpeImp::RequireResult() const {
  if (!container_->GetResultBodyIfAny()) ThrowBadTopology();
  if (!allShells_) container_->GetResultHolder();
}

VyrBody* VyrTopHealOpeImp::GetResultBody() {
  if (!container_->GetResultBodyIfAny()) ThrowBadTopology();
  return GetResult();
}

VyrWire* VyrTopHealOpeImp::GetHealedWire() {
  return container_->GetResultWire();
}

void VyrTopHealOpeImp::GetModifiedEdges(unsigned char& flag, VyrListPtrVyrEdge& edges, VyrListPtrVyrEdge* images) {
  RequireResult();
  flag = !simplifEdgeMode_ || !context_->IsEdgeSimplifDone();
  edges.RemoveAll();
  if (images) images->RemoveAll();
  for (int i = 1; i <= container_->GetNbHealEdges(); ++i) {
    VyrTopHealEdge* const edge = container_->GetHealEdge(i);
    if (!edge->IsModified()) continue;
    edges.Append(edge->GetResultEdge());
    if (images) images->Append(edge->GetEdge());
  }
}

void VyrTopHealOpeImp::GetModifiedFaces(unsigned char& flag, VyrListPtrVyrFace& faces, VyrListPtrVyrFace* images) {
  RequireResult();
  flag = !simplifFaceMode_ || !context_->IsFaceSimplifDone();
  faces.RemoveAll();
  if (images) images->RemoveAll();
  for (int i = 1; i <= container_->GetNbHealFaces(); ++i) {
    VyrTopHealFace* const face = container_->GetHealFace(i);
    if (!face->HasNewFace()) continue;
    faces.Append(face->GetNewFace());
    if (images) images->Append(face->GetFace());
  }
}

void VyrTopHealOpeImp::GetModifiedEdge(VyrEdge* edge, VyrEdge*& result) {
  RequireResult();
  VyrTopHealEdge* const healed = VyrCastToHealEdge(container_->GetObjectOfCell(edge));
  result = healed ? healed->GetResultEdge() : nullptr;
}

int VyrTopHealOpeImp::GetNbIntersectionsKO() {
  if (nbIntersectionsKO_ < 0) {
    nbIntersectionsKO_ = 0;
    for (int i = 1; i <= container_->GetNbHealEdges(); ++i) nbIntersectionsKO_ += container_->GetHealEdge(i)->GetNbKO();
  }
  return nbIntersectionsKO_;
}

int VyrTopHealOpeImp::GetNbInvalidations() {
  if (nbInvalidations_ < 0) {
    nbInvalidations_ = 0;
    for (int i = 1; i <= container_->GetNbHealEdges(); ++i) {
      nbInvalidations_ += container_->GetHealEdge(i)->GetNbInvalidations();
    }
  }
  return nbInvalidations_;
}

int VyrTopHealOpeImp::GetNbSimplifiedVertices() {
  return VyrIsMissing({container_->GetResultBodyIfAny()}) ? 0 : container_->GetNbRemovedVertices();
}

void VyrTopHealOpeImp::GetNewFaces(const VyrListPtrVyrFace& faces, VyrListPtrVyrFace& newFaces) {
  RequireResult();
  newFaces.RemoveAll();
  for (VyrFace* const face : faces) {
    VyrTopHealFace* const healed = VyrCastToHealFace(container_->GetObjectOfCell(face));
    newFaces.Append(healed ? healed->GetNewFace() : nullptr);
  }
}

void VyrTopHealOpeImp::GetNewFaces_wp(VyrListPtrVyrFace& faces, VyrListPtrVyrFace& newFaces) {
  VyrListPtrVyrFace known;
  for (VyrFace* const face : faces) {
    if (container_->HasObject(face)) known.Append(face);
  }
  faces = known;
  GetNewFaces(faces, newFaces);
  if (newFaces.Locate(nullptr)) ThrowBadTopology();
}

void VyrTopHealOpeImp::GetFlexibleFaces(VyrListPtrVyrFace& newFaces, VyrListPtrVyrFace& inputFaces) {
  inputFaces.RemoveAll();
  for (const VyrTopHealNewSurface& given : newSurfaces_) inputFaces.Append(given.face);
  GetNewFaces(inputFaces, newFaces);
}

void VyrTopHealOpeImp::GetUncomputedCells(VyrListPtrVyrCell& cells) {
  container_->GetUnsolvedCells(cells);
}

bool VyrTopHealOpeImp::HasUncomputedCells() {
  return container_->GetNbUnsolvedCells() != 0;
}

bool VyrTopHealOpeImp::GetWireMode() {
  RequireFlexibleMode();
  return wireMode_;
}

bool VyrTopHealOpeImp::GetAutoLightResult() {
  return context_->GetAutoLightResult();
}
