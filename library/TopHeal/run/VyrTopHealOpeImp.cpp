/*
 * Front end of the healing operator: it collects what the caller wants healed, replaced or
 * removed, and hands out the results once the run has built a body. The constructor ties together
 * the context, which holds the options and modes, and the container, which holds the healed
 * objects. Setters check their input and either throw or raise hasInconsistentInput_, then store
 * records in inputs_ or pass values on to the context. Many of them require flexible mode, so that
 * mode has to be switched on first. Getters walk the container's healed objects and return result
 * cells beside the input cells they come from.
 */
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
// Linear search by a chosen member, so one helper serves records keyed by edge, face or vertex.
template <class Record, class Cell>
bool HasRecordOf(const std::vector<Record>& records, Cell* Record::*cell, const Cell* wanted) {
  return std::ranges::any_of(records, [&](const Record& record) { return record.*cell == wanted; });
}

// The base keeps the member's own type.
template <class Record>
bool HasPointOf(const std::vector<Record>& records, const VyrVertex* vertex) {
  // Where vertex is inherited, a pointer to it has the base class in its type, and HasRecordOf
  // could not deduce one single Record from it and the vector. Reading the member inside the
  // lambda avoids that.
  return std::ranges::any_of(records, [&](const Record& record) { return record.vertex == vertex; });
}

// A repeated object is an error of the caller here, not something to skip silently.
template <class T>
void AppendOnce(VyrListPtr<T>& list, T* object) {
  if (list.Locate(object)) ThrowInvalidInput();
  list.Append(object);
}

constexpr char kSeparator[] = "======================================================================\n";
}  // namespace

// Works on its own copy of the topological data, whose address goes to the base operator and to
// the container. The context is created first because the options, the modes and the container all
// need it.
VyrTopHealOpeImp::VyrTopHealOpeImp(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body, VyrShell* shell,
                                   bool allShells, bool externalData)
    : topData_(topData ? *topData : VyrTopData()),
      context_(std::make_unique<VyrTopHealContext>()),
      factory_(factory),
      body_(body),
      shell_(shell),
      configuration_(topData_.GetSoftwareConfiguration()),
      options_(context_->GetOptions()),
      modes_(context_->GetModes()) {
  options_.allShells = allShells;
  SetOperatorId(VyrOperatorId_TopHeal.c_str());
  VyrIsMissing({topData, body, factory});
  if (body && !VyrTopTools::IsAKroExactTopology(body)) throw VyrTopOpIntError("TopOpIntNotImplemented");
  SetFactory(factory);
  SetTopData(&topData_);
  // Both trigger gaps start at the factory's resolution. This happens before SetContainer, which
  // would otherwise fill them from the container.
  if (factory)
    resolution_ = options_.edgeTriggerGap = options_.vertexTriggerGap = factory->GetTolerance().GetResolution();
  container_ = std::make_unique<VyrTopHealContainer>(factory, &topData_, body, shell, allShells, context_.get());
  // The container already got the context through its constructor; this closes the link in the
  // other direction.
  context_->SetContainer(container_.get());
  if (externalData) {
    SetSharpAndSmoothMode();
    SetExternalDataMode();
  }
  debug_.timesRun = VyrTopHealIsSwitched("VyrTopHeal_DbgPerfs");
  debug_.isOn = VyrTopHealIsSwitched("VyrTopHeal_DbgMode");
  // Full debug mode includes the light one, so code that prints summaries needs to test only
  // isLight.
  debug_.isLight = debug_.isOn || VyrTopHealIsSwitched("VyrTopHeal_DbgModeLight");
  debug_.showsVanishingFaces = VyrTopHealIsSwitched("VyrTopHeal_DbgVisuCRT");
  if (debug_.timesRun) times_.total.Start();
  if (debug_.isLight && body) {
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
  // The timer was started only under this flag, so there is nothing to write without it.
  if (!debug_.timesRun) return;
  VyrKroOutput::GetOut() << " Perfs p_Total : ";
  times_.total.WriteResults();
}

const VyrString* VyrTopHealOpeImp::GetOperatorId() {
  return VyrExtTopOperator::GetOperatorId();
}

bool VyrTopHealOpeImp::AdditionalCheckOutput(VyrKroOutput&) {
  return true;
}

// ---- What to heal

bool VyrTopHealOpeImp::IsCellOfShell(VyrCell* cell) {
  // A cell of another shell is not merely refused: the test also raises hasInconsistentInput_.
  // Callers must therefore put conditions that excuse a cell before this call.
  if (cell && VyrTopTools::GetShell(body_, cell) == shell_) return true;
  hasInconsistentInput_ = true;
  return false;
}

// Global healing finds its own scars, so naming one is inconsistent input. In sketcher mode edges
// are ignored without an error, and an edge that is already named is skipped before the shell test
// can raise the flag.
void VyrTopHealOpeImp::AddScarEdge(VyrEdge* edge) {
  if (VyrIsMissing({edge}) || options_.globalHealing) {
    hasInconsistentInput_ = true;
  } else if (!options_.sketcherMode && !named_.Has(edge) && IsCellOfShell(edge)) {
    named_.Add(named_.scarEdges, edge);
  }
}

void VyrTopHealOpeImp::AddFrozenEdge(VyrEdge* edge) {
  if (VyrIsMissing({edge})) {
    hasInconsistentInput_ = true;
    return;
  }
  if (options_.sketcherMode || named_.Has(edge)) return;
  // From the newest level on, a run over all shells accepts an edge from anywhere in the body.
  // This is tested first, because IsCellOfShell would flag an edge of another shell as
  // inconsistent.
  const bool isOfAnyShell = options_.allShells && VyrIsAtLevel(configuration_, VyrNewestKroLevel) && edge->IsIn(body_);
  if (isOfAnyShell || IsCellOfShell(edge)) named_.Add(named_.frozenEdges, edge);
}

// Unlike scar edges, scar vertices are accepted in sketcher mode, and there without the shell
// test.
void VyrTopHealOpeImp::AddScarVertex(VyrVertex* vertex) {
  if (VyrIsMissing({vertex}) || options_.globalHealing) {
    hasInconsistentInput_ = true;
  } else if (!named_.Has(vertex) && (options_.sketcherMode || IsCellOfShell(vertex))) {
    named_.Add(named_.scarVertices, vertex);
  }
}

// Refuses only scars that are named after this call; those already in named_ are left there.
void VyrTopHealOpeImp::SetGlobalHealing(unsigned char fullJournal) {
  options_.globalHealing = true;
  options_.fullJournal = fullJournal != 0;
}

void VyrTopHealOpeImp::SetFreezeOff() {
  options_.freezeBody = false;
  SetFreezeMode(0);
}

// Just below the resolution a value still means it.
double VyrTopHealOpeImp::CheckTriggerValue(double gap) const {
  // With a resolution of 0.001, newer levels accept 0.00099 and return 0.001, while older ones
  // refuse everything below 0.00101. Values under 1.01 resolutions are snapped to the resolution
  // itself. The negated comparison also rejects a NaN.
  const bool isTolerant = VyrIsAtLevel(configuration_, VyrKroVersionLevel_TopHeal_R25SP1);
  if (!(gap >= (isTolerant ? 0.99 : 1.01) * resolution_)) ThrowInvalidInput("no gap is below the resolution");
  return gap < 1.01 * resolution_ ? resolution_ : gap;
}

void VyrTopHealOpeImp::SetEdgeGapTriggerValue(double gap) {
  options_.edgeTriggerGap = CheckTriggerValue(gap);
}

// Below R25SP1 the value is ignored without being checked, so even one that is too small does not
// throw there.
void VyrTopHealOpeImp::SetVertexGapTriggerValue(double gap) {
  if (VyrIsAtLevel(configuration_, VyrKroVersionLevel_TopHeal_R25SP1))
    options_.vertexTriggerGap = CheckTriggerValue(gap);
}

// Level 1 is the only one accepted, and only once: a second call finds the option set and throws.
void VyrTopHealOpeImp::SetSurfaceExtrapolationLevel(short level) {
  if (options_.surfaceExtrapolationLevel != 0 || level != 1) ThrowInvalidInput();
  options_.surfaceExtrapolationLevel = level;
}

void VyrTopHealOpeImp::SetFrsLevel(short level) {
  if (options_.frsLevel != 0 || level != 1) ThrowInvalidInput();
  options_.frsLevel = level;
}

void VyrTopHealOpeImp::KeepForeignPCurvesOfBorderEdges() {
  options_.keepFPC = true;
}

void VyrTopHealOpeImp::SetNoHealForFreeBorders() {
  options_.healFreeBorders = false;
}

void VyrTopHealOpeImp::SetHealEdgesOnly() {
  options_.healEdgesOnly = true;
}

void VyrTopHealOpeImp::SetSharpAndSmoothMode() {
  options_.sasMode = true;
}

void VyrTopHealOpeImp::SetExternalDataMode() {
  options_.stepMode = true;
}

void VyrTopHealOpeImp::SetGenHealMode() {
  options_.genHealMode = true;
}

void VyrTopHealOpeImp::SetFlexibleMode() {
  options_.flexibleMode = true;
}

// Sketcher input uses the setters that demand flexible mode, so that mode comes with it.
void VyrTopHealOpeImp::Set3DSketcherMode() {
  options_.sketcherMode = true;
  SetFlexibleMode();
}

void VyrTopHealOpeImp::SetWireMode() {
  modes_.wireMode = true;
}

// The run builds into an open body, from one that nobody changes.
void VyrTopHealOpeImp::SetWorkingBody(VyrBody* body) {
  // Bad bodies are stored all the same; the flag is what marks the input as unusable.
  if (!body || body->IsFrozen() || !body_->IsFrozen()) hasInconsistentInput_ = true;
  workingBody_ = body;
}

// ---- Simplification

void VyrTopHealOpeImp::SetSimplifEdgeMode(unsigned char on) {
  modes_.simplifiesEdges = on != 0;
}

void VyrTopHealOpeImp::SetSimplifFaceMode(unsigned char on) {
  modes_.simplifiesFaces = on != 0;
}

void VyrTopHealOpeImp::SetSimplifInputFaceMode() {
  modes_.simplifiesInputFaces = true;
}

void VyrTopHealOpeImp::SetXSimplifMode(short mode) {
  context_->SetXSimplifMode(mode);
}

void VyrTopHealOpeImp::SetAllowGapReport() {
  modes_.reportsGaps = true;
}

// ---- Modes of the run

void VyrTopHealOpeImp::SetInvarMode(short mode) {
  modes_.invarMode = mode;
}

// A level other than 1 raises the flag but is still stored, and the checks of flexible results
// have separate rules for 2.
void VyrTopHealOpeImp::SetIsoParametricLevel(short level) {
  if (level != 1) hasInconsistentInput_ = true;
  modes_.isoParametricLevel = level;
}

// Narrower than the context, which also takes 200 and 300.
void VyrTopHealOpeImp::SetCRT(int level) {
  if (level != 100) ThrowInvalidInput();
  context_->SetCRT(level);
}

void VyrTopHealOpeImp::SetReplaceFrontier() {
  modes_.replacesFrontier = true;
}

void VyrTopHealOpeImp::SetGapCreationTolerance(double tolerance) {
  // The value -1 switches the tolerance off: a gap is never below it, and a maximum taken with a
  // multiple of the resolution ignores it. Zero, negative values and NaN all end up there.
  modes_.gapCreationTolerance = tolerance > 0 ? tolerance : -1.0;
}

void VyrTopHealOpeImp::SetErrorDiagnosisLevel(short level) {
  modes_.errorDiagnosisLevel = level;
}

void VyrTopHealOpeImp::SetErrorBodyRequired() {
  modes_.wantsErrorBody = true;
}

void VyrTopHealOpeImp::SetAutoLightMode() {
  modes_.isAutoLight = true;
}

void VyrTopHealOpeImp::SetAccesCheckRes() {
  modes_.checksResult = true;
}

void VyrTopHealOpeImp::LaydownAllSmoothBorderEdges(unsigned char on) {
  // Remembers that the caller has decided, so that an explicit "off" can be told from no call at
  // all.
  modes_.laydownIsSet = true;
  modes_.laysSmoothBordersDown = on != 0;
}

// ---- New geometry

void VyrTopHealOpeImp::RequireFlexibleMode() const {
  if (!options_.flexibleMode) ThrowInvalidInput();
}

// Pairs each new surface with the old one at the same index. The lists must be of equal length and
// not empty, and no other form of new geometry may have been given before.
void VyrTopHealOpeImp::SetFlexibleSurfaces(const VyrListPtrVyrSurface& newSurfaces,
                                           const VyrListPtrVyrSurface& oldSurfaces) {
  RequireFlexibleMode();
  if (!newSurfaces.Size() || newSurfaces.Size() != oldSurfaces.Size() || inputs_.flexibleSurfaces.Size() ||
      inputs_.oldSurfaces.Size() || !inputs_.newSurfaces.empty()) {
    ThrowInvalidInput();
  }
  // One new surface may stand for several old ones: only repeated pairs are left out.
  for (int i = 1; i <= newSurfaces.Size(); ++i) {
    // The pairs A-X, B-X and A-X leave two entries, A-X and B-X. If A came again with Y, it would
    // have two replacements, and the call throws.
    const int known = inputs_.oldSurfaces.Locate(oldSurfaces[i]);
    if (known && inputs_.flexibleSurfaces[known] != newSurfaces[i]) ThrowInvalidInput();
    if (known) continue;
    inputs_.flexibleSurfaces.Append(newSurfaces[i]);
    inputs_.oldSurfaces.Append(oldSurfaces[i]);
  }
  context_->SetReplacedSurfaces(inputs_.flexibleSurfaces, inputs_.oldSurfaces);
}

// Surfaces that are flexible without a replacement. Repeats are dropped here instead of refused,
// since there is no partner that could contradict them.
void VyrTopHealOpeImp::SetFlexibleSurfaces(const VyrListPtrVyrSurface& surfaces) {
  RequireFlexibleMode();
  if (!surfaces.Size() || inputs_.flexibleSurfaces.Size() || !inputs_.newSurfaces.empty()) ThrowInvalidInput();
  for (VyrSurface* const surface : surfaces) inputs_.flexibleSurfaces.AppendIfAbsent(surface);
  context_->SetFlexibleSurfaces(inputs_.flexibleSurfaces);
}

// Four parallel lists describe one face per index. A face may occur once, but several faces may
// share a surface, and a null entry in limits leaves the record's default limits.
void VyrTopHealOpeImp::SetNewSurfsOfFaces(const VyrListPtrVyrFace& faces, const VyrListPtrVyrSurface& surfaces,
                                          const VyrListPtrVyrSurLimits& limits, const VyrRawCollint& orientations) {
  RequireFlexibleMode();
  const int count = faces.Size();
  if (!inputs_.newSurfaces.empty() || inputs_.flexibleSurfaces.Size() || count == 0 || surfaces.Size() != count ||
      limits.Size() != count || orientations.Size() != count) {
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
  // The surfaces are passed with their repeats, so position i in the context's surface list
  // belongs to position i in its face list. The records move into inputs_ last, after the context
  // has accepted both lists.
  context_->SetFlexibleSurfaces(surfaces);
  context_->SetFlexibleFaces(faces);
  inputs_.newSurfaces = std::move(records);
}

// An edge may have one result curve, whichever of the two overloads brings it. The limits are
// copied, so the caller's object need not outlive the call.
void VyrTopHealOpeImp::SetResCurve(VyrEdge* edge, VyrEdgeCurve* curve, const VyrCrvLimits* limits, short level) {
  RequireFlexibleMode();
  if (HasRecordOf(inputs_.resCurves, &VyrTopHealResCurve::edge, edge) || (level != 1 && level != -1))
    ThrowInvalidInput();
  VyrTopHealResCurve& record = inputs_.resCurves.emplace_back();
  record.edge = edge;
  record.curve = curve;
  if (limits) record.limits = *limits;
  record.level = level;
}

void VyrTopHealOpeImp::SetResCurve(VyrEdge* edge, VyrEdgeCurve* curve, VyrPointOnEdgeCurve* start,
                                   VyrPointOnEdgeCurve* end) {
  RequireFlexibleMode();
  if (HasRecordOf(inputs_.resCurves, &VyrTopHealResCurve::edge, edge)) ThrowInvalidInput();
  // A null end is allowed, but a given point must lie on this very curve object. The check comes
  // before the record is added, so a refused call leaves none behind.
  for (const VyrPointOnEdgeCurve* const point : {start, end}) {
    if (point && point->GetEdgeCurve() != curve) ThrowInvalidInput();
  }
  VyrTopHealResCurve& record = inputs_.resCurves.emplace_back();
  record.edge = edge;
  record.curve = curve;
  record.start = start;
  record.end = end;
}

void VyrTopHealOpeImp::SetLaydownEdge(VyrEdge* edge, VyrCurve* curve, const VyrCrvLimits& limits) {
  if (!edge || !curve || HasRecordOf(inputs_.laydowns, &VyrTopHealLaydown::edge, edge)) ThrowInvalidInput();
  inputs_.laydowns.push_back({edge, curve, limits});
}

void VyrTopHealOpeImp::SetComputeMode(VyrEdge* edge, short mode) {
  if (!edge || HasRecordOf(inputs_.computeModes, &VyrTopHealComputeMode::edge, edge) || (mode != 0 && mode != 2)) {
    ThrowInvalidInput();
  }
  inputs_.computeModes.push_back({edge, mode});
}

void VyrTopHealOpeImp::SetCanonicalTangentEdge(VyrEdge* edge) {
  RequireFlexibleMode();
  AppendOnce(inputs_.tangentEdges, edge);
}

void VyrTopHealOpeImp::SetCanonicalTangentEdgeFixed(VyrEdge* edge) {
  RequireFlexibleMode();
  AppendOnce(inputs_.fixedTangentEdges, edge);
}

void VyrTopHealOpeImp::SetIsoParametricCurve(VyrEdge* edge) {
  RequireFlexibleMode();
  AppendOnce(inputs_.isoParametricEdges, edge);
}

// Transformed faces also change a later check: HasCrossedFace answers false as soon as one is
// recorded.
void VyrTopHealOpeImp::SetTransfo(VyrFace* face, const VyrMathTransformation& transfo, short level) {
  if (!face || HasRecordOf(inputs_.faceTransfos, &VyrTopHealFaceTransfo::face, face) || (level != 0 && level != 1)) {
    ThrowInvalidInput();
  }
  inputs_.faceTransfos.push_back({face, transfo, level});
}

// A vertex may have only one new point, so the four lists are searched together. A vertex with a
// target point, for example, cannot get a border point as well.
void VyrTopHealOpeImp::RequireNewPointVertex(const VyrVertex* vertex) const {
  RequireFlexibleMode();
  if (HasPointOf(inputs_.targetPoints, vertex) || HasPointOf(inputs_.approxPoints, vertex) ||
      HasPointOf(inputs_.transfoPoints, vertex) || HasPointOf(inputs_.borderPoints, vertex)) {
    ThrowInvalidInput();
  }
}

void VyrTopHealOpeImp::SetTargetPoint(VyrVertex* vertex, const VyrMathPoint& target, const VyrMathPoint& initial) {
  RequireNewPointVertex(vertex);
  inputs_.targetPoints.push_back({{vertex, target}, initial});
}

void VyrTopHealOpeImp::SetApproxPoint(VyrVertex* vertex, const VyrMathPoint& point) {
  RequireNewPointVertex(vertex);
  inputs_.approxPoints.push_back({vertex, point});
}

void VyrTopHealOpeImp::SetTransfoPoint(VyrVertex* vertex, const VyrMathPoint& point) {
  RequireNewPointVertex(vertex);
  inputs_.transfoPoints.push_back({vertex, point});
}

// The level is stored unchecked; CheckBorderPoints looks only at points with level 1. The
// transformation is optional and copied.
void VyrTopHealOpeImp::SetBorderPoint(VyrVertex* vertex, const VyrMathPoint& point, int level,
                                      const VyrMathTransformation* transfo) {
  RequireNewPointVertex(vertex);
  VyrTopHealBorderPoint& record = inputs_.borderPoints.emplace_back();
  record.vertex = vertex;
  record.point = point;
  record.level = level;
  if (transfo) record.transfo = *transfo;
}

// ---- New topology

void VyrTopHealOpeImp::Vanish(VyrEdge* edge) {
  AppendOnce(inputs_.vanishingEdges, edge);
}

void VyrTopHealOpeImp::Vanish(VyrFace* face) {
  AppendOnce(inputs_.vanishingFaces, face);
}

void VyrTopHealOpeImp::ChangeAdjFace(VyrEdge* edge, VyrFace* oldFace, VyrFace* newFace) {
  if (HasRecordOf(inputs_.adjFaceChanges, &VyrTopHealAdjFaceChange::edge, edge)) ThrowInvalidInput();
  inputs_.adjFaceChanges.push_back({edge, oldFace, newFace});
}

// Needs all six cells; when one is missing, nothing is recorded. Each folded edge may be given
// once.
void VyrTopHealOpeImp::InflateEdgFold(VyrEdge* edge, VyrFace* face, VyrEdge* edge1, VyrFace* face1, VyrEdge* edge2,
                                      VyrFace* face2) {
  if (VyrIsMissing({edge, face, edge1, face1, edge2, face2})) return;
  if (HasRecordOf(inputs_.edgeFolds, &VyrTopHealEdgeFold::edge, edge)) ThrowInvalidInput();
  inputs_.edgeFolds.push_back({edge, face, edge1, face1, edge2, face2});
}

void VyrTopHealOpeImp::InflateVtxFold(VyrVertex* vertex, VyrEdge* edge1, VyrFace* face1, VyrEdge* edge2,
                                      VyrFace* face2) {
  // The second edge and face are left out of this test, so a vertex fold may be recorded without
  // them.
  if (VyrIsMissing({vertex, edge1, face1})) return;
  if (HasRecordOf(inputs_.vertexFolds, &VyrTopHealVertexFold::vertex, vertex)) ThrowInvalidInput();
  inputs_.vertexFolds.push_back({vertex, edge1, face1, edge2, face2});
}

// ---- Results

void VyrTopHealOpeImp::RequireResult() const {
  if (!container_->GetResultBodyIfAny()) ThrowBadTopology();
  if (!options_.allShells) container_->GetResultHolder();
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
  // The flag is 0 only if simplification of edges was requested and has been done; in the other
  // cases it is 1. GetModifiedFaces uses the same rule for faces.
  flag = !modes_.simplifiesEdges || !context_->IsEdgeSimplifDone();
  edges.RemoveAll();
  if (images) images->RemoveAll();
  for (int i = 1; i <= container_->GetNbHealEdges(); ++i) {
    VyrTopHealEdge* const edge = container_->GetHealEdge(i);
    if (!edge->IsModified()) continue;
    edges.Append(edge->GetResultEdge());
    // Appended in step with the result, so equal indexes in the two lists belong together.
    if (images) images->Append(edge->GetEdge());
  }
}

void VyrTopHealOpeImp::GetModifiedFaces(unsigned char& flag, VyrListPtrVyrFace& faces, VyrListPtrVyrFace* images) {
  RequireResult();
  flag = !modes_.simplifiesFaces || !context_->IsFaceSimplifDone();
  faces.RemoveAll();
  if (images) images->RemoveAll();
  for (int i = 1; i <= container_->GetNbHealFaces(); ++i) {
    VyrTopHealFace* const face = container_->GetHealFace(i);
    if (!face->HasNewFace()) continue;
    faces.Append(face->GetNewFace());
    if (images) images->Append(face->GetFace());
  }
}

// An edge that the container has no healed object for gives null, not an error.
void VyrTopHealOpeImp::GetModifiedEdge(VyrEdge* edge, VyrEdge*& result) {
  RequireResult();
  VyrTopHealEdge* const healed = VyrCastToHealEdge(container_->GetObjectOfCell(edge));
  result = healed ? healed->GetResultEdge() : nullptr;
}

int VyrTopHealOpeImp::GetNbIntersectionsKO() {
  int count = 0;
  for (int i = 1; i <= container_->GetNbHealEdges(); ++i) count += container_->GetHealEdge(i)->GetNbKO();
  return count;
}

int VyrTopHealOpeImp::GetNbInvalidations() {
  int count = 0;
  for (int i = 1; i <= container_->GetNbHealEdges(); ++i) count += container_->GetHealEdge(i)->GetNbInvalidations();
  return count;
}

// Without a result body nothing has been removed, so the answer is 0 where other getters throw.
int VyrTopHealOpeImp::GetNbSimplifiedVertices() {
  return VyrIsMissing({container_->GetResultBodyIfAny()}) ? 0 : container_->GetNbRemovedVertices();
}

// Keeps one entry per input face, null where there is no healed face, so the indexes match. The
// output is emptied before the input is read, so the two must not be the same list.
void VyrTopHealOpeImp::GetNewFaces(const VyrListPtrVyrFace& faces, VyrListPtrVyrFace& newFaces) {
  RequireResult();
  newFaces.RemoveAll();
  for (VyrFace* const face : faces) {
    VyrTopHealFace* const healed = VyrCastToHealFace(container_->GetObjectOfCell(face));
    newFaces.Append(healed ? healed->GetNewFace() : nullptr);
  }
}

// Drops the faces that the container does not know from the caller's own list. Of three faces with
// one unknown, two remain, and newFaces gets two entries. A known face without a new face makes
// the call throw.
void VyrTopHealOpeImp::GetNewFaces_wp(VyrListPtrVyrFace& faces, VyrListPtrVyrFace& newFaces) {
  VyrListPtrVyrFace known;
  for (VyrFace* const face : faces) {
    if (container_->HasObject(face)) known.Append(face);
  }
  faces = known;
  GetNewFaces(faces, newFaces);
  if (newFaces.Locate(nullptr)) ThrowBadTopology();
}

// Input faces come back in the order in which SetNewSurfsOfFaces received them; new faces may
// include nulls.
void VyrTopHealOpeImp::GetFlexibleFaces(VyrListPtrVyrFace& newFaces, VyrListPtrVyrFace& inputFaces) {
  inputFaces.RemoveAll();
  for (const VyrTopHealNewSurface& given : inputs_.newSurfaces) inputFaces.Append(given.face);
  GetNewFaces(inputFaces, newFaces);
}

// Needs no result body, so it can also be asked after a run that built none. CheckFlexibleResults
// may add vertices to these cells.
void VyrTopHealOpeImp::GetUncomputedCells(VyrListPtrVyrCell& cells) {
  container_->GetUnsolvedCells(cells);
}

bool VyrTopHealOpeImp::HasUncomputedCells() {
  return container_->GetNbUnsolvedCells() != 0;
}

bool VyrTopHealOpeImp::GetWireMode() {
  RequireFlexibleMode();
  return modes_.wireMode;
}

// A turn other than the identity means that the context holds a real movement.
bool VyrTopHealOpeImp::HasTurned() const {
  return !context_->GetTurn().IsIdentity();
}

// Throws unless auto light mode is on. The sharpness check in CheckFlexibleResults sets this
// result to false when a junction has changed.
bool VyrTopHealOpeImp::GetAutoLightResult() {
  return context_->GetAutoLightResult();
}
