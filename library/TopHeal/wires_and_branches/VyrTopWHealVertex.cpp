/*
 * Settles the place that a vertex of a wire is to take and passes it to the edges around it.
 * Complete finds these edges, checks that they belong to one wire and fills edges_, through which
 * GiveGuidePoint reaches them. A scar takes its given place, a free vertex the point from
 * GetAveragePoint, and a frozen one gives no guide. The vertex owns the guide point while the
 * edges hold a plain pointer, so it must live as long as they use it.
 */
#include "VyrTopWHealVertex.h"

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopOpDump.h"
#include "VyrTopTools.h"
#include "VyrTopWHealEdge.h"
#include "VyrWire.h"

VyrTopWHealGuidePoint::~VyrTopWHealGuidePoint() = default;

void VyrTopWHealGuidePoint::SetPoint(const VyrMathPoint& point) {
  // The place is set once only. The optional tells a point at the origin from one that was never
  // set.
  if (point_) throw VyrTopOpIntError("TopOpIntInvalidInput");
  point_ = point;
}

void VyrTopWHealGuidePoint::GetPoint(VyrMathPoint& point) const {
  if (!point_) return VyrKronull();
  point = *point_;
}

VyrTopWHealVertex::VyrTopWHealVertex(VyrVertex* vertex, VyrTopHealContainer* container, VyrTopHealState state)
    : VyrTopHealUnorderedVertex(vertex, container, state) {
  SetVariant(VyrTopOpWireMode);
}

VyrTopWHealVertex::~VyrTopWHealVertex() = default;

void VyrTopWHealVertex::Dump() {
  VyrTopHealVertex::Dump();
  VyrTopOpDump out(dumpLevel_, GetDumpStream());
  if (out) out << "\n" << std::string(47, ' ') << "--- WHealVertex ---";
}

// ---- The edges around the vertex

void VyrTopWHealVertex::Complete() {
  if (faces_.Size() != 0) ThrowInvalidInput();
  if (isComplete_) return;
  VyrListPtrVyrCell edgeCells, faceCells;
  VyrListPtr<VyrDomain> domains;
  CollectCells(edgeCells, faceCells, domains);
  if (edgeCells.Size() == 0 || faceCells.Size() != 0) ThrowBadTopology();
  for (VyrCell* const cell : edgeCells) {
    VyrDomain* around[2] = {};
    // An edge must have exactly one domain here, and all edges must name the same one: edges of
    // two wires give a list of 2, which is refused below.
    if (VyrTopTools::GetBoundedDomains(cell, GetBody(), around, 2, 2) != 1) ThrowInvalidInput();
    domains.AppendIfAbsent(around[0]);
  }
  auto* const wire = VyrAs<VyrWire>(domains[1]);
  if (domains.Size() != 1 || !wire) ThrowInvalidInput();
  VyrGetHealContainer(this)->SetWire(wire);

  // The edges are gathered in a local list, so an error in ConvertEdges leaves edges_ and the
  // completion flags as they were.
  VyrListPtrVyrTopOpEdge edges;
  ConvertEdges(edgeCells, edges);
  edges_ = edges;
  ForgetAnswers();
  isComplete_ = isReady_ = true;
}

void VyrTopWHealVertex::ConvertEdges(const VyrListPtrVyrCell& cells, VyrListPtrVyrTopOpEdge& edges) {
  edges.RemoveAll();
  if (stateForCreation_ < VyrTopHealFree || stateForCreation_ > VyrTopHealNtrl) ThrowInvalidInput();
  VyrTopHealContainer* const container = VyrGetHealContainer(this);
  for (VyrCell* const cell : cells) {
    VyrTopWHealEdge* const edge = container->GetOrCreateWHealEdge(static_cast<VyrEdge*>(cell), stateForCreation_);
    if (!edge) ThrowBadTopology();
    edges.Append(edge);
    // Link gets the vertices through this function, so they come from the same container as the
    // edge and are created with the same state.
    Link(edge, [&](VyrVertex* other) { return container->GetOrCreateWHealVertex(other, stateForCreation_); });
  }
}

void VyrTopWHealVertex::GetEdgeEndPoints(VyrListValVyrMathPoint& points) {
  ClearEndPoints();
  points.RemoveAll();
  for (VyrTopOpEdge* const edge : edges_) {
    if (!edge->IsWire()) ThrowInvalidInput();
    VyrMathPoint point;
    VyrCastToWHealObject(edge)->EvalInputEnd(this, point);
    // Both lists get one entry for each edge, in the order of edges_.
    endPoints_.Append(point);
    points.Append(point);
  }
}

// ---- Guide point

void VyrTopWHealVertex::ComputeGuidesByCase() {
  if (IsFrozen()) return;
  if (IsFree()) return ComputeGuidesForFreeVertex();
  if (!IsScar()) ThrowInvalidInput();
  const std::optional<VyrMathPoint>& given = given_.GetPlace();
  if (!given) ThrowBadTopology();
  GiveGuidePoint(*given);
}

void VyrTopWHealVertex::ComputeGuidesForFreeVertex() {
  if (!IsFree()) ThrowBadTopology();
  // GiveGuidePoint reaches the edges through edges_, so these must be known first.
  if (!isComplete_) CompleteAsNeutral();
  VyrMathPoint mean;
  GetAveragePoint(mean);
  GiveGuidePoint(mean);
}

void VyrTopWHealVertex::GiveGuidePoint(const VyrMathPoint& point) {
  guidePoint_ = std::make_unique<VyrTopWHealGuidePoint>();
  // The place goes in before an edge gets the pointer, because GetPoint gives no point while it is
  // unset.
  guidePoint_->SetPoint(point);
  for (VyrTopOpEdge* const edge : edges_) VyrCastToWHealObject(edge)->SetGuidePoint(this, guidePoint_.get());
}
