/*
 * Lays points and lines on a shell or a wire, cuts wires at points and measures them. VyrLaidBody
 * gives the place of a body on its support, and VyrCutWire turns such places into vertex
 * positions, between which edges can be copied. SplitGeodesic runs through the whole chain: lay
 * the point on the line, cut there, copy the edges before the cut, lay the copy on the shell and
 * orient it. It answers null on a VyrError, while laying a point on the shell throws to the
 * caller.
 */
#include "GeodesicPtPtTools.h"

#include "GeodesicInitialPath.h"
#include "NormalInShell.h"
#include "PrimitiveFactories.h"
#include "SplitFactories.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCrvParam.h"
#include "VyrDistanceMinBodyBody.h"
#include "VyrDynMassProperties1DOnEdgeKro.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHybDisconnect.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrLayDownOperator.h"
#include "VyrLoadTimeSwitches.h"
#include "VyrSearchPointOnFaces.h"
#include "VyrShellGaps.h"
#include "VyrSurParam.h"
#include "VyrTopData.h"
#include "VyrVertex.h"
#include "VyrWire.h"
#include "VyrWithReason.h"

// ---- Lying bodies

VyrLaidBody::VyrLaidBody(const VyrGeodesicPtPtRun& run, VyrBody* body, VyrBody* support) : made_(run.factory, nullptr) {
  Lay(run, body, support);
  VyrVertex* const point = VyrAs<VyrVertex>(body->GetDomain(1)->GetCell(1));
  if (laid_ || !point || support == run.shell) return;
  // A line on the shell may pass on the other side of the gap in which the point lies.
  const double gap = VyrGetGapUnder(point, run.shell);
  if (gap == 0) return;
  VyrTopData silent(*run.topData);
  const std::unique_ptr<VyrDistanceMinBodyBody> distance(
      VyrCreateDistanceMinTopo(run.factory, &silent, body, support, VyrSkillAdvanced));
  distance->SetPointComputationMode(1);
  distance->Run();
  VyrPoint *own = nullptr, *nearest = nullptr;
  distance->GetPoints(own, nearest);
  const VyrScratch<VyrPoint> held(run.factory, own);
  VyrScratch<VyrBody> vertex(run.factory, VyrCreateVertex(run.factory, &silent, nearest));
  if (distance->GetDistance() > run.tolerance + gap) return;
  // The nearest point on the support is laid in place of the given one. If the operator hands back
  // that very body, it has to pass to `made_`, since `vertex` ends with this constructor.
  Lay(run, vertex.Get(), support);
  if (laid_ == vertex.Get()) made_.Replace(vertex.Keep());
}

void VyrLaidBody::Lay(const VyrGeodesicPtPtRun& run, VyrBody* body, VyrBody* support) {
  VyrTopData silent(*run.topData);
  const std::unique_ptr<VyrLayDownOperator> op(VyrCreateTopLayDown(run.factory, &silent, body, support));
  op->Run();
  diagnostic_ = op->GetDiagnostic();
  laid_ = op->GetResult();
  // The operator may answer with the input itself, which stays with the caller; only a new body is
  // taken into `made_`.
  if (laid_ != body) made_.Replace(laid_);
  // A result without domains counts as not laid, so a non-null `laid_` has at least one domain.
  if (laid_ && (diagnostic_ == NoLayDown || !laid_->GetNbDomains())) {
    made_.Replace(nullptr);
    laid_ = nullptr;
  }
}

// Diagnostics are compared by their order: one beyond `least` is refused like no result at all.
VyrBody* VyrLaidBody::Require(VyrLayDownDiagnostic least) const {
  if (!laid_ || diagnostic_ > least)
    throw VyrWithReason(VyrTopOpInError(35, "TopOpInNotLyingOn"),
                        "a point does not lie on the shell: project it first");
  return laid_;
}

VyrCutWire::VyrCutWire(const VyrGeodesicPtPtRun& run, VyrBody* wire, VyrBody* points)
    : factory_(run.factory),
      journal_(VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(run.topData->GetSoftwareConfiguration()))) {
  VyrTopData data(run.topData->GetSoftwareConfiguration(), journal_.get());
  // The operator stays a member because GetPosition asks it later which cell a given vertex
  // became.
  cut_.reset(VyrCreateTopDisconnectWire(run.factory, &data, wire, points));
  if (cut_) cut_->Run();
  pieces_ = std::make_unique<VyrScratch<VyrBody>>(run.factory, cut_ ? cut_->GetResult() : nullptr);
  wire_ = GetFirstWire(pieces_->Get());
  if (!wire_) throw VyrTopOpIntError(0, "TopOpInNull");
}

VyrCutWire::~VyrCutWire() = default;

int VyrCutWire::GetNbEdges() const {
  return wire_->GetNbCells();
}

// Position 0 is the start of the wire and position n lies behind edge n; -1 means that the point
// was not found.
int VyrCutWire::GetPosition(const VyrDomain* point) const {
  auto* const vertex = VyrAs<VyrVertex>(point->GetCell(1));
  if (VyrIsMissing({vertex})) return -1;
  const int position = wire_->GetVertexPosition(VyrAs<VyrVertex>(cut_->GetCorrespondingCell(vertex)));
  if (position >= 0) return position;
  // A point at a vertex of the wire cuts nothing.
  for (int i = 0; i <= GetNbEdges(); ++i) {
    // A wire of n edges has n + 1 vertex positions, so the loop includes the last. The first match
    // wins, so the shared vertex of a closed wire gives 0.
    if (!factory_->AreDistinct(wire_->GetVertex(i)->GetMathPoint(), vertex->GetMathPoint())) return i;
  }
  return -1;
}

// Copies the edges between two positions, wrapping past the end when `from` is greater than `to`.
// In a wire of 5 edges, 3 to 1 visits i = 3, 4, 5 and copies edges 4, 5 and 1. Equal positions
// give a wire without edges.
VyrBody* VyrCutWire::CopyEdges(int from, int to) const {
  const int count = GetNbEdges();
  VyrScratch<VyrBody> body(factory_, factory_->CreateBody());
  VyrWire* const part = body.Get()->CreateWire();
  for (int i = from; i < (from <= to ? to : to + count); ++i) {
    short sense = 1;
    VyrCell* const edge = wire_->GetCell(i % count + 1, &sense);
    part->AddCell(edge, sense);
  }
  body.Get()->AddDomain(part, 3);
  return body.Keep();
}

VyrBody* MakeBodyOf(VyrGeoFactory* factory, const VyrListPtrVyrDomain& domains) {
  VyrBody* const body = factory->CreateBody();
  for (VyrDomain* const domain : domains) body->AddDomain(domain, 3);
  return body;
}

// ---- The two points

VyrBody* LayDownPointOnShell(const VyrGeodesicPtPtRun& run, VyrBody* point) {
  VyrLaidBody laid(run, point, run.shell);
  laid.Require(BodyHasBeenLaidDown);
  return laid.Keep();
}

void CheckPointsAreDistinct(const VyrGeodesicPtPtRun& run, VyrBody* first, VyrBody* second) {
  VyrTopData silent(*run.topData);
  const std::unique_ptr<VyrDistanceMinBodyBody> distance(
      VyrCreateDistanceMinTopo(run.factory, &silent, first, second, VyrSkillBasic));
  if (VyrIsMissing({distance.get()})) return;
  // The resolution of the factory decides here, not the tolerance of the run.
  if (distance->GetDistance() <= run.factory->GetResolution())
    throw VyrWithReason(VyrTopOpInError(35, "TopOpInNotLyingOn"), "both points are the same");
}

bool ComputeNormalOnShell(const VyrGeodesicPtPtRun& run, VyrBody* laidPoint, VyrMathVector& normal) {
  VyrVertex* const vertex = GetFirstVertex(laidPoint);
  if (VyrIsMissing({vertex, run.shell})) return false;
  const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(run.shell);
  VyrSurParam at;
  VyrCrvParam onEdge;
  VyrEdge* edge = nullptr;
  int found = 0;
  VyrSearchPointOnFaces(run.factory, run.topData, &faces, vertex, at, found, onEdge, edge, nullptr);
  // `found` counts from 1; a number outside the list means that no face holds the point, and
  // `normal` stays untouched.
  if (found < 1 || found > faces.Size()) return VyrKronull(), false;
  normal = -EvalNormalInShell(run.shell, faces[found], at);
  return normal.Norm() > 0;
}

// ---- Lines

VyrBody* SplitGeodesic(const VyrGeodesicPtPtRun& run, VyrBody* origin, VyrBody* splitPoint, VyrBody* geodesic) {
  if (VyrIsMissing({run.factory, run.topData, origin, splitPoint, geodesic})) return nullptr;
  try {
    const VyrLaidBody laid(run, splitPoint, geodesic);
    laid.Require();
    const VyrWire* const line = GetFirstWire(geodesic);
    if (VyrIsMissing({line}) || line->IsClosed()) return nullptr;
    const VyrScratch<VyrBody> points(run.factory, MakeBodyOf(run.factory, {laid.GetPoint()}));
    const VyrCutWire cut(run, geodesic, points.Get());
    const int position = cut.GetPosition(laid.GetPoint());
    // 0 leaves no edge before the point, and -1 means that it was not found.
    if (position < 1) return nullptr;
    VyrScratch<VyrBody> piece(run.factory, cut.CopyEdges(0, position));
    VyrLaidBody onShell(run, piece.Get(), run.shell);
    onShell.Require();
    // Laying on the shell may make a new body, which then replaces the copy; if it returns the
    // copy itself, the copy stays.
    if (onShell.Keep() != piece.Get()) piece.Replace(onShell.Get());
    return OrientFromPoint(run, piece.Keep(), origin);
  } catch (const VyrError& error) {
    TraceGeodesic(error.what());
    return nullptr;
  }
}

// 0 is also the answer when something is missing, even if some edges were already added up.
double ComputeLengthWire(VyrTopData* topData, VyrDomain* wire) {
  if (VyrIsMissing({topData, wire})) return 0.0;
  const bool measures =
      VyrIsAtLevel(topData->GetSoftwareConfiguration(), VyrKroVersionLevel_GeodesicLine_MigrCalcLength);
  double length = 0.0;
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(wire)) {
    if (!measures) {
      length += edge->GetLength();
      continue;
    }
    const std::unique_ptr<VyrDynMassProperties1DOnEdge> properties(CreateMassProperties1DOnEdge(topData, edge));
    if (VyrIsMissing({properties.get()})) return 0.0;
    length += properties->GetLength();
  }
  return length;
}

void ComputeTangentOfWire(const VyrGeodesicPtPtRun& run, VyrWire* wire, VyrBody* first, VyrBody* second,
                          VyrMathVector& tangent) {
  const VyrVertex *const from = GetFirstVertex(first), *const to = GetFirstVertex(second);
  if (VyrIsMissing({wire, from, to})) return;
  VyrVertex* ends[2];
  VyrMathVector tangents[2];
  wire->GetExtremities(ends[0], ends[1], &tangents[0], &tangents[1]);
  const double least = run.factory->GetTolerance().GetSmallLength();
  if (VyrIsMissing({ends[0], ends[1]}) || tangents[0].Norm() < least || tangents[1].Norm() < least) return;
  const auto isAt = [&](const VyrVertex* end, const VyrVertex* point) {
    return end->GetMathPoint().DistanceTo(point->GetMathPoint()) < run.tolerance;
  };
  // The wire runs backwards if it starts at the second point; its end must then lie at the first.
  // The end tangent is negated in that case, so that it points into the wire.
  const bool isReversed = isAt(ends[0], to);
  if (isReversed && !isAt(ends[1], from)) return VyrKronull();
  tangent = isReversed ? -tangents[1] : tangents[0];
  tangent.Normalize();
}

// ---- Debugging

void TraceGeodesic(const char* text) {
  if (VyrGetLoadTimeSwitches().debugGeodesicPtPtOp) VyrKroOutput::GetOut() << text << "\n";
}

void TraceGeodesic(const char* text, double value) {
  if (VyrGetLoadTimeSwitches().debugGeodesicPtPtOp) VyrKroOutput::GetOut() << text << value << "\n";
}
