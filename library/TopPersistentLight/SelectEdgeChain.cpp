/*
 * Extends a selection of edges along a body, writing straight into the caller's table. Start sets
 * edge_, the edge by which the chain arrives, and vertex_, the end through which it goes on;
 * without a vertex Run does nothing. At each vertex Run looks for a guide edge, then for a
 * stopping edge, and otherwise lets Choose narrow the candidates test by test. A tie that remains
 * ends the run and is kept in tied_.
 */
#include "SelectEdgeChain.h"

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrGMMorphantUtilities.h"
#include "VyrGMTopoUtilities.h"
#include "VyrTolerance.h"
#include "VyrTopData.h"
#include "VyrVertex.h"
#include "VyrVertexIterator.h"

namespace {

VyrEdge* FindFirst(const VyrListPtrVyrEdge& edges, const VyrEdgeHashTable& table) {
  // The order of the candidates decides which edge is found, not that of the table.
  const auto found =
      std::find_if(edges.begin(), edges.end(), [&](const VyrEdge* edge) { return table.Contains(edge); });
  return found == edges.end() ? nullptr : *found;
}

// Drops the edges that fail, unless all do.
template <class Test>
void Prefer(VyrListPtrVyrEdge& edges, const Test& test) {
  VyrListPtrVyrEdge preferred;
  for (VyrEdge* const edge : edges) {
    if (test(edge)) preferred.Append(edge);
  }
  if (preferred.Size()) edges = preferred;
}

}  // namespace

SelectEdgeChain::SelectEdgeChain(VyrBody* body, VyrSoftwareConfiguration* configuration, VyrCellHashTable& selected)
    : body_(body), configuration_(configuration), selected_(selected) {}

bool SelectEdgeChain::Start(const VyrEdgeHashTable& guides) {
  const int count = selected_.Size();
  const auto getSelected = [&](int i) { return static_cast<VyrEdge*>(selected_.Get(i)); };
  if (count > 1) return StartAlong(getSelected(count - 1), getSelected(count));
  for (int i = 1; i <= guides.Size(); ++i) {
    if (StartAlong(getSelected(1), guides.Get(i))) return true;
  }
  return false;
}

bool SelectEdgeChain::StartAlong(const VyrEdge* previous, VyrEdge* edge) {
  edge_ = edge;
  if (!previous || !edge_) return false;
  const auto isShared = [&](const VyrVertex* end) {
    return end && (end == previous->GetStartVertex() || end == previous->GetEndVertex());
  };
  VyrVertex *start = nullptr, *end = nullptr;
  edge_->GetVertices(start, end);
  // Where both ends are shared, as with two edges that form a loop, the end vertex counts as the
  // free one.
  vertex_ = isShared(start) ? end : isShared(end) ? start : nullptr;
  return vertex_;
}

void SelectEdgeChain::Run(const VyrEdgeHashTable& guides, const VyrEdgeHashTable& stops, double tangencyAngle) {
  bool isStopped = false;
  // Each round adds an edge that was not selected before, since FindCandidates returns nothing
  // once it meets a selected one. The loop therefore cannot circle for ever.
  while (vertex_ && !isStopped) {
    const VyrListPtrVyrEdge candidates = FindCandidates();
    VyrEdge* next = FindFirst(candidates, guides);
    if (!next) {
      next = FindFirst(candidates, stops);
      // The stopping edge itself is still selected below; the flag ends the loop after that.
      isStopped = next;
    }
    if (!next) next = Choose(candidates, tangencyAngle);
    if (!next) return;
    selected_.Insert(next);
    vertex_ = next->GetStartVertex() == vertex_ ? next->GetEndVertex() : next->GetStartVertex();
    edge_ = next;
  }
}

VyrListPtrVyrEdge SelectEdgeChain::FindCandidates() const {
  VyrListPtrVyrEdge candidates;
  VyrTopData data(configuration_);
  VyrVertexIterator around(vertex_, body_, &data);
  while (VyrCell* const cell = around.Next()) {
    if (cell == edge_ || cell->GetDimension() != 1) continue;
    // The edge just arrived by was skipped above, so a selected edge here means that the chain has
    // come back to itself. Candidates already gathered are given up too.
    if (selected_.Contains(cell)) return {};
    candidates.Append(static_cast<VyrEdge*>(cell));
  }
  // An edge listed twice would look like a branching to Choose.
  candidates.RemoveDuplicates();
  return candidates;
}

VyrEdge* SelectEdgeChain::Choose(VyrListPtrVyrEdge candidates, double tangencyAngle) {
  // A single candidate is taken without any test, even round a sharp corner.
  if (candidates.Size() < 2) return candidates[1];
  if (!vertex_->GetPointOnEdge(edge_)) return nullptr;
  // The order of the tests is a ranking, as each sees only what the ones before have left. If 2 of
  // 4 edges have continuity 2 and one of these is a border edge, that one remains and the later
  // tests change nothing.
  Prefer(candidates, [&](VyrEdge* edge) { return vertex_->GetContinuity(edge_, edge, tangencyAngle) == 2; });
  Prefer(candidates, [&](VyrEdge* edge) { return VyrGMMorphantUtilities::IsBorderEdge(edge, body_); });
  const VyrFace* const face = FindCommonFace();
  // Without a common face the test fails for all edges, which leaves the list as it was.
  Prefer(candidates, [&](const VyrEdge* edge) { return face && edge->IsBounding(face); });
  KeepStraightest(candidates);
  if (candidates.Size() == 1) return candidates[1];
  tied_ = candidates;
  return nullptr;
}

VyrFace* SelectEdgeChain::FindCommonFace() const {
  const int count = selected_.Size();
  if (count < 2) return nullptr;
  VyrListPtrVyrFace last, before;
  VyrGMTopoUtilities::GetBoundedCells(static_cast<VyrEdge*>(selected_.Get(count)), body_, last);
  VyrGMTopoUtilities::GetBoundedCells(static_cast<VyrEdge*>(selected_.Get(count - 1)), body_, before);
  last.Intersection(before, last);
  // Only a single common face tells where the chain runs; with none or two there is no preference.
  return last.Size() == 1 ? last[1] : nullptr;
}

void SelectEdgeChain::KeepStraightest(VyrListPtrVyrEdge& candidates) const {
  // Between the directions that leave the vertex: pi where an edge goes straight on, -1 where it cannot be told.
  std::unordered_map<const VyrEdge*, double> angles;
  double greatest = -1;
  for (VyrEdge* const edge : candidates) {
    // The reference leads into the map, so GetContinuity writes its angle straight there, and -1
    // stays where it gives none.
    double& angle = angles[edge] = -1;
    vertex_->GetContinuity(edge_, edge, 0, &angle);
    greatest = std::max(greatest, angle);
  }
  const double tolerance = vertex_->GetTolerance().GetAngularTolerance();
  // With angles 3.14, 3.13 and 1.6 and a tolerance of 0.02 the limit is 3.12: the first two stay,
  // and Choose reports a tie. If every angle is -1, all edges stay.
  Prefer(candidates, [&](const VyrEdge* edge) { return angles[edge] >= greatest - tolerance; });
}
