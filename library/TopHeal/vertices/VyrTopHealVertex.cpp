/*
 * Holds what is known about one vertex while its surroundings are healed: points given from
 * outside, the target point, gaps, and the vertex that results. Many values may be set only once,
 * and reading one that was not set is reported as an error. Questions about the edges are answered
 * by running over the edge list, and several of them are plainly false outside flexible mode.
 * Guide points are not kept here but stored on the edges, as records of two surfaces with their
 * parameters.
 */
#include "VyrTopHealVertex.h"

#include <algorithm>

#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrMathTransformation.h"
#include "VyrSurface.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"

namespace {
// A point that the caller gives twice is told, and the later one counts.
void SetGiven(std::optional<VyrMathPoint>& given, const VyrMathPoint& point) {
  if (given) VyrKronull();
  given = point;
}

template <class Test>
bool HasAny(const VyrListPtrVyrTopHealEdge& edges, Test test) {
  // Stops at the first edge that fits, and an empty list gives false. Questions about all edges
  // are asked as "none that does not", so for them an empty list gives true.
  return std::any_of(edges.begin(), edges.end(), test);
}
}  // namespace

VyrTopHealVertex::VyrTopHealVertex(VyrVertex* vertex, VyrTopHealContainer* container, VyrTopHealState state)
    : VyrTopOpVertex(vertex, container),
      cellType_(state),
      wasCreatedAsBorder_(state == VyrTopHealBorder),
      context_(container ? container->GetContext() : nullptr) {
  SetVariant(VyrTopOpStandard);
  // Without a context, run_ and the isoparametric level keep their defaults, and the container is
  // not read.
  if (VyrIsMissing({context_})) return;
  run_ = VyrTopHealRun(*container);
  if (run_.flexibleMode) isoParametricLevel_ = run_.isoParametricLevel;
}

VyrTopHealVertex::~VyrTopHealVertex() = default;

// ---- Given points

void VyrTopHealVertex::SetInputTargetPoint(const VyrMathPoint& point) {
  SetGiven(given_.target, point);
}

void VyrTopHealVertex::SetInputTargetPoint2(const VyrMathPoint& point) {
  SetGiven(given_.targetBefore, point);
}

void VyrTopHealVertex::SetApproxPoint(const VyrMathPoint& point) {
  SetGiven(given_.approximate, point);
}

void VyrTopHealVertex::SetTransfoPoint(const VyrMathPoint& point) {
  SetGiven(given_.moved, point);
}

void VyrTopHealVertex::SetBorderPoint(const VyrMathPoint& point, int side,
                                      const VyrMathTransformation* transformation) {
  // Tested before anything is stored, so a wrong side leaves the earlier border data as it was.
  if (side < 0 || side > 1) ThrowInvalidInput();
  SetGiven(given_.border, point);
  given_.borderSide = side;
  // The transformation is copied, so the caller's object need not outlive the call. Passing none
  // also clears one from an earlier call.
  given_.borderTransfo = transformation ? std::make_unique<VyrMathTransformation>(*transformation) : nullptr;
}

void VyrTopHealVertex::GetBorderPoint(VyrMathPoint& point) const {
  if (!given_.border) VyrKronull();
  point = given_.border.value_or(VyrMathPoint());
}

void VyrTopHealVertex::GetBorderTransfo(VyrMathTransformation& transformation) const {
  // Without a stored transformation the argument is left untouched, so the caller has to give it a
  // sensible value beforehand.
  if (!VyrIsMissing({given_.borderTransfo.get()})) transformation = *given_.borderTransfo;
}

// ---- Target point

void VyrTopHealVertex::GetTargetPoint(VyrMathPoint& point) {
  if (!HasTargetPoint()) ThrowBadTopology();
  // A target that was computed or taken from an edge goes before the one given as input. Reading
  // the input here relies on HasTargetPoint being true only if one of the two exists.
  point = targetPoint_ ? *targetPoint_ : *given_.target;
}

void VyrTopHealVertex::SetTargetPoint(const VyrMathPoint& point) {
  // Only an earlier target of this kind is refused. A given input target does not count, and is
  // overridden from here on.
  if (targetPoint_) ThrowBadTopology();
  targetPoint_ = point;
}

void VyrTopHealVertex::SetComputedTargetPoint(const VyrMathPoint& point) {
  if (!run_.flexibleMode) ThrowBadTopology();
  SetTargetPoint(point);
}

// Unlike SetTargetPoint this replaces a target that is already there, and the flag keeps its
// origin. A later SetTargetPoint will throw.
void VyrTopHealVertex::SetTargetPointFromEdge(const VyrMathPoint& point) {
  targetPoint_ = point;
  targetIsFromEdge_ = true;
}

// ---- Gaps that are known

double VyrTopHealVertex::GetGap() {
  // A gap measured over only some of the edges may be read, but not one for which no edge has been
  // counted yet.
  if (!gaps_.isComplete && gaps_.nbEdges == 0) ThrowBadTopology();
  return gaps_.present;
}

bool VyrTopHealVertex::IsGapAboveTrigger() {
  // A gap exactly equal to the trigger is not above it. GetGap throws first if nothing was
  // measured.
  return GetGap() > run_.vertexTriggerGap;
}

void VyrTopHealVertex::SetOrigGap(double gap) {
  if (HasOrigGap()) ThrowInvalidInput();
  gaps_.before = gap;
}

void VyrTopHealVertex::SetOrigReducibleGap(double gap) {
  if (HasOrigReducibleGap()) ThrowInvalidInput();
  gaps_.reducibleBefore = gap;
}

double VyrTopHealVertex::GetOrigGap() {
  if (!gaps_.before) ThrowInvalidInput();
  return *gaps_.before;
}

double VyrTopHealVertex::GetOrigReducibleGap() {
  if (!gaps_.reducibleBefore) ThrowInvalidInput();
  return *gaps_.reducibleBefore;
}

double VyrTopHealVertex::GetRecordedMaxGap() {
  if (!gaps_.greatestRecorded) ThrowInvalidInput();
  return *gaps_.greatestRecorded;
}

void VyrTopHealVertex::UpdateRecordedMaxGap(double gap) {
  // May be called any number of times, unlike the setters above. The values 0.02, 0.01 and 0.05 in
  // turn leave 0.02, 0.02 and 0.05; the first one counts even if it is negative.
  gaps_.greatestRecorded = std::max(gaps_.greatestRecorded.value_or(gap), gap);
}

// ---- Edges and faces

VyrListPtrVyrTopHealEdge VyrTopHealVertex::GetHealEdges() const {
  VyrListPtrVyrTopHealEdge edges;
  // The list is built anew on each call, in the order of edges_. The questions below use its
  // entries without testing them, so every edge of the vertex has to be a heal edge.
  for (VyrTopOpEdge* const edge : edges_) edges.Append(VyrCastToHealObject(edge));
  return edges;
}

VyrListPtrVyrTopHealFace VyrTopHealVertex::GetHealFaces() const {
  VyrListPtrVyrTopHealFace faces;
  for (VyrTopOpFace* const face : faces_) faces.Append(VyrCastToHealObject(face));
  return faces;
}

void VyrTopHealVertex::GetEdges(VyrListPtrVyrTopHealEdge& edges) {
  // Lists handed out must be final, so the vertex has to be complete. GetHealEdges itself does not
  // ask for this and also works while edges are still being added.
  if (!IsComplete()) ThrowBadTopology();
  edges = GetHealEdges();
}

void VyrTopHealVertex::GetFaces(VyrListPtrVyrTopHealFace& faces) {
  if (!IsComplete()) ThrowBadTopology();
  faces = GetHealFaces();
}

VyrTopHealEdge* VyrTopHealVertex::GetNextHealEdge(VyrTopHealEdge* edge) {
  return VyrCastToHealObject(GetNextEdge(edge));
}

VyrTopHealEdge* VyrTopHealVertex::GetPreviousHealEdge(VyrTopHealEdge* edge) {
  return VyrCastToHealObject(GetPreviousEdge(edge));
}

void VyrTopHealVertex::AddEdge(VyrTopOpEdge* edge) {
  VyrTopOpVertex::AddEdge(edge);
  const VyrTopHealEdge* const added = VyrCastToHealObject(edge);
  // A vertex that is a scar or a border keeps its type whatever edge arrives. Otherwise a scar or
  // free edge passes its own type on, and a free vertex can still become a scar.
  if (!added || IsScar() || cellType_ == VyrTopHealBorder || added->GetCellType() == cellType_) return;
  if (added->IsScar()) VyrGetHealContainer(this)->Change(this, VyrTopHealScar);
  if (added->IsFree()) VyrGetHealContainer(this)->Change(this, VyrTopHealFree);
}

bool VyrTopHealVertex::HasFrozenEdge() {
  return HasAny(GetHealEdges(), [](const VyrTopHealEdge* edge) { return edge->IsFrozen(); });
}

bool VyrTopHealVertex::HasHealedEdge() {
  return HasAny(GetHealEdges(), [](const VyrTopHealEdge* edge) { return edge->IsHealed(); });
}

bool VyrTopHealVertex::HasInvalidatedEdge() {
  return HasAny(GetHealEdges(), [](const VyrTopHealEdge* edge) { return edge->GetNbInvalidations() > 0; });
}

bool VyrTopHealVertex::HasFailedIntersectionEdge() {
  return HasAny(GetHealEdges(), [](const VyrTopHealEdge* edge) { return edge->GetNbKO() > 0; });
}

bool VyrTopHealVertex::HasEdgeOfMode9() {
  return run_.flexibleMode && HasAny(GetHealEdges(), [](const VyrTopHealEdge* edge) { return edge->HasStatusCode(9); });
}

bool VyrTopHealVertex::HasEdgeWithFlexData() {
  return run_.flexibleMode && HasAny(GetHealEdges(), [](const VyrTopHealEdge* edge) { return edge->HasResCurve(); });
}

bool VyrTopHealVertex::HasIsoparamEdge() {
  return run_.flexibleMode &&
         HasAny(GetHealEdges(), [](const VyrTopHealEdge* edge) { return edge->IsIsoparametric(); });
}

bool VyrTopHealVertex::HasLaydownEdge() {
  return run_.flexibleMode &&
         HasAny(GetHealEdges(), [](const VyrTopHealEdge* edge) { return edge->HasLaydownCurve(); });
}

bool VyrTopHealVertex::HasEdgeWithExternalSpec() {
  // What was given for an edge between faces that merge goes with it.
  return run_.flexibleMode && HasAny(GetHealEdges(), [this](const VyrTopHealEdge* edge) {
           // With crt at 0 a vanished edge does not count, even if it has a specification. With
           // any other value it does.
           return edge->HasExternalCurveSpec() && (run_.crt != 0 || !edge->IsVanished());
         });
}

bool VyrTopHealVertex::HasRemovedEdge() {
  return run_.flexibleMode && HasAny(GetHealEdges(), [](const VyrTopHealEdge* edge) { return edge->IsVanished(); });
}

bool VyrTopHealVertex::AllEdgesRemoved() {
  if (!run_.flexibleMode) return false;
  if (!IsOrdered()) ThrowBadTopology();
  // The answer is worked out once and then kept, so edges that vanish after the first call no
  // longer change it. Ask only when that state is settled.
  if (!answers_.allAreRemoved) {
    answers_.allAreRemoved = !HasAny(GetHealEdges(), [](const VyrTopHealEdge* edge) { return !edge->IsVanished(); });
  }
  return *answers_.allAreRemoved;
}

bool VyrTopHealVertex::AllEdgesHaveInputPoec() {
  if (!run_.flexibleMode) return false;
  if (!IsComplete()) ThrowBadTopology();
  if (!answers_.allHaveInputPoec) {
    // Kept after the first call like the answer above, so input points that reach the edges later
    // are not noticed. The edge list must be complete by then.
    answers_.allHaveInputPoec =
        !HasAny(GetHealEdges(), [this](VyrTopHealEdge* edge) { return !edge->HasInputPoecAtVertex(this); });
  }
  return *answers_.allHaveInputPoec;
}

// ---- Result vertex

VyrVertex* VyrTopHealVertex::GetNewVertex() const {
  if (!resultVertex_) VyrKronull();
  return resultVertex_;
}

VyrVertex* VyrTopHealVertex::GetResultVertex() const {
  // Falls back to the original vertex, so this can be asked before any result exists, whereas
  // GetNewVertex reports an error then.
  return resultVertex_ ? resultVertex_ : GetVertex();
}

bool VyrTopHealVertex::HasNewMacroPoint() const {
  return healedMacroPoint_ && healedMacroPoint_ != GetPoint();
}

// ---- Ends of the edges

VyrKroOutput& VyrTopHealVertex::GetTrace() const {
  // One silent stream is shared by all vertices and built at the first call. Callers can write
  // their trace without asking for debug mode themselves.
  static VyrKroOutput silent(static_cast<const char*>(nullptr));
  return run_.isDebug ? VyrKroOutput::GetOut() : silent;
}

void VyrTopHealVertex::FreezeFor(const char* reason) {
  // The reason follows the tag directly, so it has to bring its own leading space. The vertex is
  // frozen whether or not the trace is shown.
  GetTrace() << "\nFreeze de " << GetVertex()->GetTag() << reason;
  Freeze();
}

VyrMathPoint VyrTopHealVertex::GetEndOf(VyrTopHealEdge* edge) {
  VyrMathPoint point;
  edge->GetEndPointAt(this, point);
  return point;
}

void VyrTopHealVertex::GiveGuide(VyrTopHealEdge* edge, VyrTopOpFace* a, const VyrSurParam& onA, VyrTopOpFace* b,
                                 const VyrSurParam& onB, bool* accepted) {
  const VyrTopOpFace* const face1 = edge->GetFace1();
  // A free border has only one face, which then stands for both sides. The caller has to pass that
  // face as a and as b.
  const VyrTopOpFace* const face2 = edge->IsFreeBorder() ? face1 : edge->GetFace2();
  const bool isStraight = face1 == a && face2 == b;
  if (!isStraight && (face1 != b || face2 != a)) ThrowBadTopology();
  // The record must follow the face order of the edge. For an edge with faces F and G, a call with
  // G first is repeated with F first, and that second call is straight, so it goes no deeper.
  if (!isStraight) return GiveGuide(edge, b, onB, a, onA, accepted);
  auto record =
      std::make_unique<VyrTopHealEndRecord>(VyrTopHealEndRecord{{a->GetSurface(), b->GetSurface()}, {onA, onB}});
  edge->SetEndSurParams(this, std::move(record), accepted);
}

bool VyrTopHealVertex::GetGuidePoint(VyrTopHealEdge* edge, VyrMathPoint& point) {
  VyrTopHealEndRecord* record = nullptr;
  edge->GetEndSurParams(this, record);
  // The point is written only if the edge has a record for this vertex. On false the caller's
  // point is unchanged.
  if (record) edge->GetEndSurParamsPoint(record, point);
  return record != nullptr;
}
