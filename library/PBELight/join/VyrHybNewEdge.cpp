/*
 * Keeps an edge of the join with its two vertices, its curve and one border for each face side it
 * bounds. Lengths, boxes, tangents and the like are worked out when first asked for and held in
 * measures_, so methods that change the curve or the borders drop what depends on them. Attaching
 * a border also notes the edge if two faces of one shell disagree there. At the end
 * GetOrCreateResultEdge makes the edge in the working body and lets the vertices make theirs. The
 * first border often serves as the reference for the others.
 */
#include "VyrHybNewEdge.h"

#include <algorithm>

#include "JoinCells.h"
#include "NewTopoProtectedUtilities.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrExtHybAssemble.h"
#include "VyrFewList.h"
#include "VyrGeoFactory.h"
#include "VyrHybNewFace.h"
#include "VyrHybNewFaceBounding.h"
#include "VyrHybNewShell.h"
#include "VyrHybNewVertex.h"
#include "VyrInclusionPtCrv.h"
#include "VyrIsMissing.h"
#include "VyrJoinDiagnosis.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrKronull.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrUnexpectedHybInput.h"
#include "VyrVertex.h"

VyrHybNewEdge::VyrHybNewEdge(JoinCells& cells, VyrEdge* edge) : VyrHybNewCell(cells, edge) {}

VyrHybNewEdge::~VyrHybNewEdge() = default;

VyrHybNewEdge::Measures::~Measures() = default;

// Const methods may call this, as the measures are only a cache.
VyrHybNewEdge::Measures& VyrHybNewEdge::NeedMeasures() const {
  if (!measures_) measures_ = std::make_unique<Measures>();
  return *measures_;
}

// Meant for a fresh edge: one that already has a vertex is refused. The curve is set before the
// vertices, because SetVertices throws for an edge that closes on itself.
void VyrHybNewEdge::InitFromInputEdge() {
  auto* edge = static_cast<VyrEdge*>(GetOriginCell());
  if (!edge || vertices_[0] || vertices_[1]) {
    VyrKronull();
    return;
  }
  short orientation = 1;
  VyrEdgeCurve* const curve = edge->GetCurve(&orientation);
  VyrVertex* ends[2];
  edge->GetVertices(ends[0], ends[1]);
  if (VyrIsMissing({curve, ends[0], ends[1]})) return;
  edge->GetEndPoints(points_[0], points_[1]);
  SetEdgeCurve(curve, orientation);
  VyrHybNewVertex* vertices[2];
  for (int i = 0; i < 2; ++i) vertices[i] = GetCells().GetOrCreateHVtx(ends[i]);
  SetVertices(vertices[0], vertices[1]);
}

void VyrHybNewEdge::Remove(short full) {
  if (IsRemoved()) return;
  // Has to come first, since the dump lists the faces of the borders that are detached below.
  if (angle_ && *angle_ > 150 && GetJoin()->IsDumpActive()) DumpDestruction();
  // The edge lets go of its vertices and is marked before its neighbours are told, so a call that
  // comes back to it ends at the first line.
  const std::array<VyrHybNewVertex*, 2> vertices = vertices_;
  vertices_ = {};
  points_ = {};
  MarkRemoved();
  // Without full, the vertices and borders are not told. With it, the vertices lose the edge and
  // go too if RemoveEdge says so, and the borders are detached from the last to the first until
  // none is left.
  if (full) {
    for (int i = 0; i < 2; ++i) {
      VyrHybNewVertex* const vertex = vertices[i];
      // A closed edge holds one vertex twice, but it must be told once.
      if (!vertex || vertex->IsRemoved() || (i == 1 && vertex == vertices[0])) continue;
      if (vertex->RemoveEdge(this)) vertex->Remove(1);
    }
    while (!borders_.empty()) borders_.back()->Detach();
  }
  ForgetMeasures();
}

void VyrHybNewEdge::ReleaseInputCell() {
  VyrHybNewCell::ReleaseInputCell();
  // Runs even if the edge was detached before, as the base method then returns without a sign.
  for (const VyrHybNewFaceBounding* border : borders_) border->GetFace()->ReleaseInputCell();
}

// Returns 1 if the edge or one of its vertices now belongs to several bodies, but marks the edge
// as shared only if it does so itself. Two inputs that touch in a vertex thus give 1 without
// shared_.
short VyrHybNewEdge::AddBody(VyrBody* body) {
  short shared = 0;
  for (VyrHybNewVertex* vertex : vertices_) {
    if (vertex && vertex->AddBody(body) == 1) shared = 1;
  }
  if (VyrHybNewCell::AddBody(body) == 1) {
    shared_ = true;
    return 1;
  }
  return shared;
}

// ---- Vertices

void VyrHybNewEdge::SetVertices(VyrHybNewVertex* start, VyrHybNewVertex* end) {
  // The vertices are set once; later changes go through VertexChanged.
  if (vertices_[0] || vertices_[1] || !start || !end) {
    VyrKronull();
    return;
  }
  // An edge that closes on itself is refused with a diagnosis that shows its vertex.
  if (start == end) {
    VyrCell* const vertex = start->GetOriginCell();
    if (VyrIsMissing({vertex})) return;
    constexpr const char* kKey = "TopOpInJoinDegenerateEdge_ERR_6628";
    VyrThrowDiagnosis(kKey, VyrMakeDiagnosis(kKey, {GetJoin()->MakeBodyOfCells({vertex})}),
                      "an edge ends where it starts: split it first, with VyrTopologicalOperator::SplitEdge");
  }
  vertices_ = {start, end};
  start->AddEdge(this);
  end->AddEdge(this);
}

// Puts one vertex in the place of another and keeps the edge lists of both in step. Both ends are
// looked at, since the old vertex may be at either.
void VyrHybNewEdge::VertexChanged(VyrHybNewVertex* old, VyrHybNewVertex* now) {
  if (VyrIsMissing({old, now})) return;
  old->RemoveEdge(this);
  for (int i = 0; i < 2; ++i) {
    if (vertices_[i] != old) continue;
    // The other end is already the new vertex, so the edge becomes closed. This is told on the
    // error stream, and the change is made all the same.
    if (vertices_[1 - i] == now) {
      VyrKroOutput& out = VyrKroOutput::GetErr();
      out << "VyrHybEdge::VertexChanged : on degenere l'Hedge He=";
      DumpTags(out);
      out << "\n";
    }
    vertices_[i] = now;
    now->AddEdge(this);
  }
}

// The vertex itself is not told; the caller has to see to its side of the link.
void VyrHybNewEdge::ForgetVertex(VyrHybNewVertex* vertex) {
  std::ranges::replace(vertices_, vertex, nullptr);
}

// Null if the vertex is no end of the edge. A closed edge gives back the same vertex.
VyrHybNewVertex* VyrHybNewEdge::GetOtherVertex(const VyrHybNewVertex* vertex) const {
  if (vertices_[0] == vertex) return vertices_[1];
  return vertices_[1] == vertex ? vertices_[0] : nullptr;
}

// The strict form of GetOtherVertex: it throws for a vertex that is no end, and also for null,
// which could otherwise match an end that was forgotten.
VyrHybNewVertex* VyrHybNewEdge::OtherVertex(const VyrHybNewVertex* vertex) const {
  if (vertex && (vertices_[0] == vertex || vertices_[1] == vertex)) return GetOtherVertex(vertex);
  VyrKroOutput::GetErr() << "VyrHybEdge::OtherVertex : pas de match\n";
  throw VyrUnexpectedHybInput("the vertex is no end of the edge");
}

// From 0 to 2: edges AB and BC share 1, AB and BA share 2. The answer is -1 for a missing or
// closed edge, where counting ends would mislead.
int VyrHybNewEdge::GetNbCommonVertices(const VyrHybNewEdge* other) const {
  if (!other || IsClosed() || other->IsClosed()) return -1;
  return static_cast<int>(std::ranges::count_if(
      vertices_, [&](const VyrHybNewVertex* vertex) { return std::ranges::count(other->vertices_, vertex) > 0; }));
}

// ---- Curve

void VyrHybNewEdge::SetEdgeCurve(VyrEdgeCurve* curve, short orientation) {
  // Both were worked out on the old curve. The tangents stay, as they are taken on the curve of
  // the first border.
  if (measures_) measures_->inclusion.reset(), measures_->span.reset();
  curve_ = curve;
  orientation_ = orientation;
}

VyrEdgeCurve* VyrHybNewEdge::GetEdgeCurve(short* orientation) const {
  if (orientation) *orientation = orientation_;
  return curve_.get();
}

// For i from 1 it answers for that border on the border's own curve. For 0 it answers for the edge
// on curve_, with the ends of the first border carried over to it. At least one border is needed
// in both cases.
VyrCurve* VyrHybNewEdge::GetCurveAndLimits(int i, short* sense, VyrCrvParam* start, VyrCrvParam* end,
                                           VyrCrvLimits* limits) const {
  if (i < 0 || i > static_cast<int>(borders_.size()) || borders_.empty()) {
    VyrKronull();
    return nullptr;
  }
  if (i > 0) return borders_[i - 1]->GetCurveAndLimits(sense, start, end, limits);
  VyrCrvParam ends[2];
  const VyrCurve* const first = borders_[0]->GetCurveAndLimits(nullptr, &ends[0], &ends[1]);
  for (VyrCrvParam& param : ends) {
    // A parameter is meaningful only on its own curve, so it is converted unless both curves are
    // the same.
    if (first != curve_.get()) param = curve_->ConvertParam(param, curve_.get());
  }
  if (sense) *sense = orientation_;
  if (start) *start = ends[0];
  if (end) *end = ends[1];
  if (limits) *limits = VyrCrvLimits(ends[0], ends[1]);
  return curve_.get();
}

// The edge as a whole with its end points, evaluated once. Adding or removing a border or setting
// a curve makes it stale, and those methods drop it.
const VyrHybNewEdge::Span& VyrHybNewEdge::GetSpan() const {
  std::unique_ptr<Span>& span = NeedMeasures().span;
  if (!span) {
    span = std::make_unique<Span>();
    Span& own = *span;
    own.curve = GetCurveAndLimits(0, &own.sense, &own.params[0], &own.params[1]);
    for (int end = 0; own.curve && end < 2; ++end) own.points[end] = own.curve->EvalPoint(own.params[end]);
  }
  return *span;
}

// Multiplies the sense of the edge in its curve by that of the curve in the merged one. If both
// run backwards, -1 * -1 = 1: the edge runs with the merged curve.
short VyrHybNewEdge::GetOrientationInCurve(const VyrCurve* curve, const VyrEdgeCurve* merged) const {
  short sense = 1;
  for (const VyrHybNewFaceBounding* border : borders_) {
    const VyrCurve* const own = border->GetCurveAndLimits(&sense);
    if (own == curve) return merged->GetOrientation(own) * sense;
  }
  if (curve != curve_.get() || borders_.empty()) {
    VyrKronull();
    return 0;
  }
  // The edge's own curve belongs to no border here, so the first border stands in for the
  // direction.
  return merged->GetOrientation(borders_[0]->GetCurveAndLimits(&sense)) * sense;
}

double VyrHybNewEdge::GetGap() const {
  if (curve_) return curve_->GetGap();
  VyrKronull();
  return 0;
}

double VyrHybNewEdge::GetGapOfEnds() const {
  // Gaps at the vertices count only if both are positive. With 0 and 0.02 the gap of the whole
  // decides; with 0.03 and 0.02 the result is at least 0.03.
  const double gaps[2] = {vertices_[0]->GetVertexGap(), vertices_[1]->GetVertexGap()};
  return std::max(gapOfWhole_, gaps[0] > 0 && gaps[1] > 0 ? std::max(gaps[0], gaps[1]) : 0);
}

// Stops at the first length below stopBelow. The result is then not necessarily the shortest, but
// enough to tell that the limit is undercut. Without borders it is infinite.
double VyrHybNewEdge::GetMinRoughLength(double stopBelow) const {
  double shortest = VyrMathInfinite;
  for (const VyrHybNewFaceBounding* border : borders_) {
    shortest = std::min(shortest, border->GetRoughLength());
    if (shortest < stopBelow) break;
  }
  return shortest;
}

VyrMathVector VyrHybNewEdge::GetTangentOn(const VyrCurve* curve, short sense, const VyrCrvParam& at, int end) const {
  VyrMathVector tangent = curve->EvalFirstDerivative(at);
  tangent.Normalize();
  // Leads from the given end into the edge. At end 0 with sense 1 the derivative already does so;
  // at end 1 it points outwards and is turned round. A reversed sense swaps the two cases.
  return (end == 1) == (sense == 1) ? -tangent : tangent;
}

// Ends count from 0 here, but from 1 in GetOrCreateEndPoint. Needs at least one border.
const VyrMathVector& VyrHybNewEdge::GetTangent(int end) const {
  std::optional<VyrMathVector>& tangent = NeedMeasures().tangents[end];
  if (!tangent) {
    short sense = 1;
    VyrCrvParam ends[2];
    const VyrCurve* const curve = borders_.front()->GetCurveAndLimits(&sense, &ends[0], &ends[1]);
    tangent = GetTangentOn(curve, sense, ends[end], end);
  }
  return *tangent;
}

// The vertex must be an end of the edge: whatever is not the start is treated as the end.
const VyrMathVector& VyrHybNewEdge::GetTangentAt(const VyrHybNewVertex* vertex) const {
  return GetTangent(vertices_[0] == vertex ? 0 : 1);
}

// Compares starts with ends across all borders, so the nearest pair decides. This is the straight
// distance between ends, not the length along the curve.
bool VyrHybNewEdge::IsShorterThan(double tolerance) const {
  for (const VyrHybNewFaceBounding* a : borders_) {
    for (const VyrHybNewFaceBounding* b : borders_) {
      if ((a->GetPoint(1) - b->GetPoint(2)).SquareNorm() < tolerance * tolerance) return true;
    }
  }
  return false;
}

// 0 stands for a sound edge, 1 for one within the resolution, 2 for one below the user's
// tolerance. The answer is kept until a border is added or removed.
int VyrHybNewEdge::GetDegeneracy() {
  if (degeneracy_) return *degeneracy_;
  const double resolution = GetCells().GetResolution(), tolerance = GetJoin()->GetTolerance();
  degeneracy_ = 0;
  if (IsShorterThan(resolution)) {
    // A closed edge also comes back to its start.
    const VyrMathBox* const box =
        GetJoin()->IsAtLevel(VyrKroVersionLevel_HNEdge_DegAtResolBetterCriterion) ? GetBoundingBox() : nullptr;
    const VyrMathVector size = box ? box->GetSize() : VyrMathVector();
    if (std::max({size.GetX(), size.GetY(), size.GetZ()}) <= resolution) degeneracy_ = 1;
  }
  // The length is tested as well, since close ends alone also fit a long loop. With resolution
  // 0.001 and tolerance 0.1, ends 0.05 apart and a length of 0.06 give 2, but a length of 3 gives
  // 0.
  if (*degeneracy_ == 0 && tolerance > resolution && IsShorterThan(tolerance) &&
      GetMinRoughLength(tolerance) < tolerance) {
    degeneracy_ = 2;
  }
  return *degeneracy_;
}

// The pointer leads into the cache, so it must not be held across a change of the borders.
const VyrMathBox* VyrHybNewEdge::GetBoundingBox() {
  std::optional<VyrMathBox>& known = NeedMeasures().box;
  if (!known) {
    if (borders_.empty()) {
      VyrKronull();
      return nullptr;
    }
    VyrCrvLimits limits;
    const VyrCurve* const curve = borders_[0]->GetCurveAndLimits(nullptr, nullptr, nullptr, &limits);
    VyrMathBox box;
    curve->GetBoundingBox(box, &limits);
    if (GetJoin()->IsAtLevel(VyrKroVersionLevel_Join_HybEdge_GetBoundingBox_New)) {
      // The other borders run beside the first one.
      double apart = 0;
      for (const VyrHybNewFaceBounding* border : borders_) {
        for (const int end : {1, 2}) {
          apart = std::max(apart, (border->GetPoint(end) - borders_[0]->GetPoint(end)).Norm());
        }
      }
      // Grown by the largest distance between matching ends: if two other borders end 0.02 and
      // 0.05 away from the first, the box grows by 0.05.
      box.Inflate(apart);
    }
    known = box;
  }
  return &*known;
}

// Splits the first border into pieces of equal parameter length, one box each. Only the boxes for
// the last count are kept, so a span got earlier is void once another count is asked for.
std::span<const VyrMathBox> VyrHybNewEdge::GetSubBoxes(int count) {
  if (count <= 1) {
    const VyrMathBox* const box = GetBoundingBox();
    return {box, box ? 1U : 0U};
  }
  std::vector<VyrMathBox>& boxes = NeedMeasures().subBoxes;
  if (static_cast<int>(boxes.size()) == count) return boxes;
  boxes.clear();
  VyrCrvLimits limits;
  const VyrCurve* const curve = borders_.front()->GetCurveAndLimits(nullptr, nullptr, nullptr, &limits);
  VyrCrvParam from = limits.GetLow();
  for (int i = 1; i <= count; ++i) {
    // The last piece takes the upper limit itself, so that no rounding leaves a remainder
    // uncovered.
    VyrCrvParam to = limits.GetHigh();
    if (i < count) to.SetParam(static_cast<double>(i) / count, limits.GetLow(), limits.GetHigh());
    const VyrCrvLimits piece(from, to);
    curve->GetBoundingBox(boxes.emplace_back(), &piece);
    from = to;
  }
  return boxes;
}

// A border's curve uses the inclusion held by that border. Any other curve is taken to be the
// edge's own, for which one is made at the first request.
VyrInclusionPtCrv* VyrHybNewEdge::GetInclusion(const VyrCurve* curve) {
  for (VyrHybNewFaceBounding* border : borders_) {
    if (border->GetCurveAndLimits() == curve) return border->GetInclusion(GetJoin());
  }
  std::unique_ptr<VyrInclusionPtCrv>& inclusion = NeedMeasures().inclusion;
  if (!inclusion) {
    inclusion.reset(VyrCreateInclusion(GetJoin()->GetFactory(), GetJoin()->GetSoftwareConfiguration(), VyrMathPoint(),
                                       static_cast<VyrCurve*>(curve_.get()), GetJoin()->GetTolerance(),
                                       VyrSkillAdvanced));
  }
  return inclusion.get();
}

// Covers both places where GetInclusion finds them, the edge and its borders.
void VyrHybNewEdge::ForgetInclusions() {
  if (measures_) measures_->inclusion.reset();
  for (VyrHybNewFaceBounding* border : borders_) border->ForgetInclusion();
}

const VyrCurveBend& VyrHybNewEdge::GetBend(VyrCurve* curve, const VyrCrvLimits& limits) {
  Measures& own = NeedMeasures();
  // The curve alone is the key, so a curve has to come with the same limits each time.
  if (own.bent != curve) {
    if (curve->IsStraight()) {
      own.bend = {0, 0};
    } else {
      VyrInclusionPtCrv* const inclusion = GetInclusion(curve);
      // The limits must be set before measuring, or the bend would not be that of the wanted
      // piece.
      inclusion->SetLimits(limits);
      own.bend = inclusion->MeasureBend();
    }
    own.bent = curve;
  }
  return own.bend;
}

VyrPointOnEdgeCurve* VyrHybNewEdge::GetOrCreateEndPoint(int end) {
  VyrPointOnEdgeCurve*& point = points_[end - 1];
  // A point made on an earlier curve no longer serves once the curve has changed.
  if (point && point->GetEdgeCurve() == curve_.get()) return point;
  VyrFewList<VyrCurve*, 2> curves;
  VyrFewList<VyrCrvParam, 2> params;
  for (const VyrHybNewFaceBounding* border : borders_) {
    VyrCrvParam ends[2];
    VyrCurve* const curve = border->GetCurveAndLimits(nullptr, &ends[0], &ends[1]);
    // Two borders can lie on the same curve, which is then named once. The lists stay in step:
    // params[n] is the end on curves[n].
    if (std::ranges::find(curves, curve) != curves.end()) continue;
    curves.push_back(curve);
    params.push_back(ends[end - 1]);
  }
  return point = GetJoin()->GetFactory()->CreatePointOnEdgeCurve(curve_.get(), static_cast<int>(curves.size()),
                                                                 curves.begin(), params.begin());
}

// ---- Faces

VyrHybNewFace* VyrHybNewEdge::GetHFace(int i) const {
  if (i >= 1 && i <= static_cast<int>(borders_.size())) return borders_[i - 1]->GetFace();
  VyrKronull();
  return nullptr;
}

// The order matters: the measures and the degeneracy are dropped after the border is in, and the
// orientation is judged last. The tangents stay, since the first border is still the same.
void VyrHybNewEdge::AddFaceBorder(VyrHybNewFaceBounding* border) {
  borders_.push_back(border);
  if (measures_) measures_->span.reset(), measures_->box.reset();
  for (VyrHybNewVertex* vertex : vertices_) {
    if (vertex) vertex->Forget();
  }
  degeneracy_.reset();
  TrackOrientationProblem();
}

// Returns true if no border is left. The tangents are dropped here, because the first border, on
// which they were taken, may be the one that went.
bool VyrHybNewEdge::RemoveFaceBorder(VyrHybNewFaceBounding* border) {
  borders_.EraseIf([border](const VyrHybNewFaceBounding* own) { return own == border; });
  if (measures_) measures_->span.reset(), measures_->box.reset(), measures_->tangents = {};
  for (VyrHybNewVertex* vertex : vertices_) {
    if (vertex) vertex->Forget();
  }
  degeneracy_.reset();
  TrackOrientationProblem();
  return borders_.empty();
}

void VyrHybNewEdge::TrackOrientationProblem() {
  // With one border there is nothing to compare, and with three or more no single pair.
  if (borders_.size() != 2 || IsRemoved()) return;
  if (!GetJoin()->IsAtLevel(VyrKroVersionLevel_Join_TrackOrientationProblems)) return;
  const VyrHybNewFace *a = borders_[0]->GetFace(), *b = borders_[1]->GetFace();
  // Only faces of one shell are compared, as it is the shell that tells whether they agree.
  if (!a || !b || !a->GetShell() || a->GetShell() != b->GetShell()) return;
  if (!a->GetShell()->AreCoherentAt(*this)) GetCells().AddEdgeWithOrientationProblem(this);
}

bool VyrHybNewEdge::BordersFace(const VyrHybNewFace* face) const {
  return std::ranges::any_of(borders_, [face](const VyrHybNewFaceBounding* b) { return b->GetFace() == face; });
}

bool VyrHybNewEdge::SharesFaceWith(const VyrHybNewEdge* other) const {
  return std::ranges::any_of(borders_,
                             [other](const VyrHybNewFaceBounding* b) { return other->BordersFace(b->GetFace()); });
}

bool VyrHybNewEdge::SharesBaseShellWith(const VyrHybNewEdge* other) const {
  for (const VyrHybNewFaceBounding* a : borders_) {
    for (const VyrHybNewFaceBounding* b : other->borders_) {
      // Two faces without a base shell do not count as sharing one.
      const VyrHybNewShell* const shell = a->GetFace()->GetBaseShell();
      if (shell && shell == b->GetFace()->GetBaseShell()) return true;
    }
  }
  return false;
}

// Defined only where exactly two borders meet. If both belong to the given face, that face itself
// is returned.
VyrHybNewFace* VyrHybNewEdge::GetOtherFace(const VyrHybNewFace* face) const {
  if (borders_.size() != 2) return nullptr;
  if (borders_[0]->GetFace() == face) return borders_[1]->GetFace();
  return borders_[1]->GetFace() == face ? borders_[0]->GetFace() : nullptr;
}

VyrListPtrVyrBody VyrHybNewEdge::GetBodiesWithOneBorder(const VyrHybNewFaceBounding* border) const {
  VyrListPtrVyrBody bodies;
  for (VyrBody* body : border->GetFace()->GetBodies()) {
    const auto reaches = [body](const VyrHybNewFaceBounding* b) { return b->GetFace()->IsOf(body); };
    // Keeps the bodies in which the edge is still free. If the border's face lies in A and B and
    // the other face only in A, then A counts 2 and drops out, and B counts 1 and stays.
    if (std::ranges::count_if(borders_, reaches) == 1) bodies.Append(body);
  }
  return bodies;
}

void VyrHybNewEdge::CollectOriginalCells(VyrListPtrVyrCell& faces, VyrListPtrVyrCell& edges) const {
  if (GetOriginCell()) edges.AppendIfAbsent(GetOriginCell());
  for (const VyrHybNewFaceBounding* border : borders_) {
    faces.AppendIfAbsent(border->GetFace()->GetOriginCell());
    // An edge made by the join has no input cell of its own, so the input edges of its borders
    // stand for it.
    if (!GetOriginCell()) edges.AppendIfAbsent(border->GetOriginInputEdge());
  }
}

void VyrHybNewEdge::RemoveImage(const VyrHybNewEdge* edge) {
  // Mostly it is one of the newest.
  for (VyrHybNewEdge** image = images_.end(); image != images_.begin();) {
    // Leaving at once is necessary, because erasing shifts the images that the pointer walks over.
    if (*--image == edge) return images_.erase(image, image + 1);
  }
}

void VyrHybNewEdge::AcceptNonManifold() {
  // Thrown before the mark is set, so a refused edge stays unmarked.
  if (!GetJoin()->GetIsFullAutorized()) throw VyrTopOpInError(6, "TopOpInNonManifold");
  nonManifold_ = true;
}

// ---- Result

VyrEdge* VyrHybNewEdge::GetOrCreateResultEdge() {
  if (GetCell()) return static_cast<VyrEdge*>(GetCell());
  VyrBody* const body = GetJoin()->GetWorkingBodyOp();
  if (VyrIsMissing({body, curve_.get()})) return nullptr;
  const VyrCrvParam start = GetOrCreateEndPoint(1)->GetParam(), end = GetOrCreateEndPoint(2)->GetParam();
  // The ends tell the sense better than the mark, which older levels believed.
  const bool isChecked = GetJoin()->IsAtLevel(VyrKroVersionLevel_Join_CheckAndRepare);
  // From that level on the parameters decide: a start at 5 and an end at 2 give -1.
  VyrEdge* const edge = body->CreateEdge(curve_.get(), !isChecked ? orientation_ : start < end ? 1 : -1);
  // Set before the vertices receive this edge, so that asking again for the result edge finds this
  // one instead of making a second.
  SetCell(edge);
  vertices_[0]->MakeTopology(this);
  // A closed edge has one vertex, which is handled once.
  if (!IsClosed()) vertices_[1]->MakeTopology(this);
  return edge;
}

void VyrHybNewEdge::Dump() {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  out << "\tVyrHybNewEdge : " << GetTag();
  const VyrCell* const origin = GetOriginCell();
  if (GetCell()) {
    out << ";  VyrEdge : " << (origin ? origin->GetTag() : 0) << "  " << GetCell();
  } else {
    out << ";  Pas de VyrEdge";
  }
  if (origin) out << "   OriginalCell : " << origin->GetTypeName() << "#" << origin->GetTag();
  const char* const words[] = {" Not_Degenerated ", " Degenerated (less than resolution) ",
                               " Degenerated (less than user tolerance) "};
  // Prints the degeneracy only if it is known; working it out here would let a dump change the
  // state.
  out << "\n\t _IsDegenerate :" << (degeneracy_ ? words[*degeneracy_] : " Not_Computed ") << "\n";
  if (curve_) {
    out << "\t EdgeCurve : " << curve_->GetTag() << " (" << orientation_ << ") entre les poecs p1(";
  } else {
    out << "\t NULL Ecrv entre les poecs p1(";
  }
  const auto writePoint = [&out](const VyrPointOnEdgeCurve* point) {
    if (point) {
      out << point->GetTag();
    } else {
      out << "n/a";
    }
  };
  writePoint(points_[0]);
  out << ") et p2(";
  writePoint(points_[1]);
  out << ")\n\t Faces bordees : ";
  for (const VyrHybNewFaceBounding* border : borders_) {
    out << border->GetFace()->GetTag() << " (AncestorEdge=";
    border->GetOrigin()->DumpTags(out);
    out << ")   ";
  }
  out << "\n\n";
  for (int i = 0; i < 2; ++i) {
    if (vertices_[i]) {
      vertices_[i]->Dump();
    } else {
      out << "\t\t ------- Vertex " << i + 1 << " = NULL\n";
    }
  }
}

// Needs a known angle and the borders still in place, as Remove ensures.
void VyrHybNewEdge::DumpDestruction() const {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  DumpTags(out);
  out << " is Destroyed, ANGLE = " << *angle_ << " , AncestorFaces : ";
  for (const VyrHybNewFaceBounding* border : borders_) {
    border->GetFace()->DumpTags(out);
    const VyrHybNewShell* const shell = border->GetFace()->GetShell();
    out << "(_Shl#" << (shell ? shell->GetTag() : -1) << ")";
  }
  out << "\n";
}

void VyrHybNewEdge::DumpHTagAndOrigCellTags(VyrKroOutput& out) {
  out << "HE_" << GetTag() << " (";
  for (const VyrHybNewFaceBounding* border : borders_) {
    // Lists the input edge of each border, so a merged edge shows several tags.
    if (const VyrCell* cell = border->GetOrigin()->GetOriginCell()) out << cell->GetTag() << " ";
  }
  out << ")";
}
