#include <algorithm>
#include <cmath>

#include "VyrHybMergeFilterKinds.h"
#include "VyrHybNewAssembleShell.h"
#include "VyrHybNewFace.h"
#include "VyrHybNewFaceBounding.h"
#include "VyrHybNewVertex.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"

namespace {

double GetCoordinate(const VyrMathPoint& point, int axis) {
  return axis == 0 ? point.GetX() : axis == 1 ? point.GetY() : point.GetZ();
}

double GetCoordinate(const VyrHybNewVertex* vertex, int axis) {
  return GetCoordinate(vertex->GetBarycenter(), axis);
}

void SortAlong(std::vector<VyrHybNewVertex*>& vertices, int axis) {
  std::ranges::sort(vertices, {}, [axis](const VyrHybNewVertex* vertex) {
    return std::pair(GetCoordinate(vertex, axis), vertex->GetTag());
  });
}

std::pair<int, int> MakeCouple(const VyrHybNewEdge* a, const VyrHybNewEdge* b) {
  return std::minmax(a->GetTag(), b->GetTag());
}

// Finds the vertices in a box: sorted along each axis, the axis with the fewest candidates is walked.
class VertexSearch {
public:
  explicit VertexSearch(const std::vector<VyrHybNewVertex*>& vertices) {
    for (int axis = 0; axis < 3; ++axis) {
      sorted_[axis] = vertices;
      SortAlong(sorted_[axis], axis);
      for (const VyrHybNewVertex* vertex : sorted_[axis]) {
        coordinates_[axis].push_back(GetCoordinate(vertex, axis));
      }
    }
    for (const VyrHybNewVertex* vertex : vertices) {
      double radius;
      vertex->GetBarycenter(&radius);
      largestRadius_ = std::max(largestRadius_, radius);
    }
  }
  double GetLargestRadius() const { return largestRadius_; }
  double GetExtent(int axis) const {
    return coordinates_[axis].empty() ? 0 : coordinates_[axis].back() - coordinates_[axis].front();
  }

  template <class Use>
  void Find(const VyrMathBox& box, double margin, Use use) const {
    VyrMathPoint low, high;
    if (!box.GetExtremities(low, high)) return;
    std::ptrdiff_t first[3], last[3];
    int shortest = 0;
    for (int axis = 0; axis < 3; ++axis) {
      const auto& along = coordinates_[axis];
      first[axis] = std::ranges::lower_bound(along, GetCoordinate(low, axis) - margin) - along.begin();
      last[axis] = std::ranges::upper_bound(along, GetCoordinate(high, axis) + margin) - along.begin();
      if (last[axis] - first[axis] < last[shortest] - first[shortest]) shortest = axis;
    }
    for (std::ptrdiff_t i = first[shortest]; i < last[shortest]; ++i) {
      VyrHybNewVertex* const vertex = sorted_[shortest][i];
      if (box.IsContaining(vertex->GetBarycenter(), margin)) use(vertex);
    }
  }

private:
  std::vector<VyrHybNewVertex*> sorted_[3];
  std::vector<double> coordinates_[3];
  double largestRadius_ = 0;
};

}  // namespace

// ---------------------------------------------------------------------------------------------------- Vertices

std::vector<VyrHybNewVertex*> VyrHybNewAssembleShell::SelectVertices(VyrHybMergeFilters& filter, int& axis) const {
  VyrHashTable<VyrHybNewVertex> met;
  for (const auto& edge : edges_) {
    if (!filter.AcceptsEdge(edge.get())) continue;
    met.Insert(edge->GetStartVertex());
    met.Insert(edge->GetEndVertex());
  }
  std::vector<VyrHybNewVertex*> vertices(met.begin(), met.end());
  VyrMathBox box;
  for (const VyrHybNewVertex* vertex : vertices) box.AddInside(vertex->GetBarycenter());
  const VyrMathVector size = vertices.empty() ? VyrMathVector() : box.GetSize();
  axis = 0;
  if (size.GetY() > size.GetX()) axis = 1;
  if (size.GetZ() > std::max(size.GetX(), size.GetY())) axis = 2;
  SortAlong(vertices, axis);
  return vertices;
}

void VyrHybNewAssembleShell::MergeVertices(VyrHybMergeFilters& filter) {
  if (IsDumpActive()) VyrKroOutput::GetOut() << "\nVyrHybNewAssembleShell::MergeVertices_NewAlgo\n";
  int axis = 0;
  std::vector<VyrHybNewVertex*> vertices = SelectVertices(filter, axis);
  Advance(4);
  if (GetCellsToMatchMode()) {
    MergeMatchingVertices();
  } else {
    MergeNearVertices(filter, vertices, axis);
  }
  Advance(4);
  // Simple places first: what is merged there decides the doubtful ones.
  const int stamp = ++stamp_;
  for (const bool onlySimple : {true, false}) {
    for (VyrHybNewVertex* vertex : vertices) PropagateMergeFromVertex(vertex, filter, stamp, onlySimple);
    Advance(10);
  }
}

void VyrHybNewAssembleShell::MergeMatchingVertices() {
  for (const std::vector<VyrHybNewVertex*>& group : FindMatchingVertices()) {
    VyrHybNewVertex* survivor = nullptr;
    for (VyrHybNewVertex* vertex : group) {
      if (vertex->IsRemoved() || vertex == survivor) continue;
      if (!survivor) {
        survivor = vertex;
        continue;
      }
      if (vertex->GetTag() < survivor->GetTag()) std::swap(survivor, vertex);
      survivor->Absorb(vertex);
      verticesMerged_ = true;
    }
  }
}

void VyrHybNewAssembleShell::MergeNearVertices(VyrHybMergeFilters& filter,
                                               const std::vector<VyrHybNewVertex*>& vertices, int axis) {
  const double tolerance = filter.GetMergeTolerance();
  VyrHashTable<VyrHybNewVertex> touched;
  const int count = static_cast<int>(vertices.size());
  for (int i = 0; i < count; ++i) {
    VyrHybNewVertex* current = vertices[i];
    bool hasMerged = false;
    // True as long as vertices further on may be near the present one.
    const auto tryMerge = [&](VyrHybNewVertex* other) {
      if (other == current || other->IsRemoved()) return true;
      double r1, r2;
      const double distance =
          std::abs(GetCoordinate(current->GetBarycenter(&r1), axis) - GetCoordinate(other->GetBarycenter(&r2), axis));
      if (distance > 2 * r1 + 10 * tolerance + 2 * r2) return false;
      if (!current->CanMergeWith(other, tolerance)) return true;
      VyrHybNewVertex* survivor = current;
      if (other->GetTag() < survivor->GetTag()) std::swap(survivor, other);
      bool deletedEdges = false;
      const bool wasTouched = touched.Contains(survivor) || touched.Contains(other);
      survivor->Absorb(other, &deletedEdges);
      verticesMerged_ = true;
      if (deletedEdges || wasTouched) touched.Insert(survivor);
      current = survivor;
      hasMerged = true;
      return !current->IsRemoved();
    };
    if (current->IsRemoved()) continue;
    for (int j = i + 1; j < count && tryMerge(vertices[j]); ++j) {
      if (!hasMerged) continue;
      hasMerged = false;  // the vertex has moved, perhaps towards earlier ones
      for (int k = j - 1; k >= 0 && tryMerge(vertices[k]); --k) {
      }
      if (current->IsRemoved()) break;
    }
  }
  for (VyrHybNewVertex* vertex : touched) {
    if (!vertex->IsRemoved()) vertex->SolveAutoMerging(GetOrCreateMergeFilter(0, 0));
  }
}

VyrHybNewEdge* VyrHybNewAssembleShell::MergeAround(VyrHybNewVertex* vertex, VyrHybMergeFilters& filter,
                                                   bool onlyTangent) {
  const std::vector<VyrHybNewEdge*> edges = vertex->GetEdges();
  for (std::size_t i = 0; i < edges.size(); ++i) {
    for (std::size_t j = i + 1; j < edges.size(); ++j) {
      if (edges[i]->SharesFaceWith(edges[j])) continue;
      if (onlyTangent && edges[i]->GetTangentAt(vertex) * edges[j]->GetTangentAt(vertex) <= 0.98) continue;
      cellWasRemoved_ = false;
      VyrHybCommonPart part;
      if (!VyrHybNewEdge::CreateMergeEcrv(filter, edges[j], -1, edges[i], -1, part, true)) continue;
      if (VyrHybNewEdge* merged = edges[j]->MergeWith(edges[i], part)) return merged;
      part.Discard(*this);
      if (cellWasRemoved_) return nullptr;
    }
  }
  return nullptr;
}

void VyrHybNewAssembleShell::PropagateMergeFromVertex(VyrHybNewVertex* vertex, VyrHybMergeFilters& filter, int stamp,
                                                      bool onlySimple) {
  std::vector<VyrHybNewVertex*> waiting{vertex};
  while (!waiting.empty()) {
    VyrHybNewVertex* const current = waiting.back();
    waiting.pop_back();
    if (!current || current->IsRemoved() || current->IsVisited(stamp)) continue;
    const VyrHybNewVertex::TangentPairs pairs = current->GetTangentPairStatus();
    if (pairs == VyrHybNewVertex::kNoPairs || (onlySimple && pairs != VyrHybNewVertex::kOnePair)) continue;
    cellWasRemoved_ = false;
    VyrHybNewEdge* merged = MergeAround(current, filter, true);
    if (!merged && !cellWasRemoved_) merged = MergeAround(current, filter, false);
    if (merged) {
      // First on to the other end of the new edge, then back here.
      waiting.push_back(current);
      VyrHybNewVertex *const start = merged->GetStartVertex(), *const end = merged->GetEndVertex();
      if (start != current) waiting.push_back(start);
      if (end != current) waiting.push_back(end);
    } else if (cellWasRemoved_) {
      waiting.push_back(current);
    } else {
      current->Visit(stamp);
    }
  }
}

void VyrHybNewAssembleShell::PropagateMergeFromVertices(VyrHybNewEdge& edge, VyrHybMergeFilters& filter) {
  const int stamp = ++stamp_;
  VyrHybNewVertex *const start = edge.GetStartVertex(), *const end = edge.GetEndVertex();
  PropagateMergeFromVertex(start, filter, stamp, false);
  PropagateMergeFromVertex(end, filter, stamp, false);
}

// ---------------------------------------------------------------------------------------------------- Edges

void VyrHybNewAssembleShell::MergeEdges() {
  if (IsDumpActive()) VyrKroOutput::GetOut() << "\nVyrHybNewAssembleShell::MergeEdges_NewAlgo\n";
  const short moreTest = GetMergeInternalEdges() == 1 ? 0 : 1;
  if (GetTolerance() > resolution_) {
    MergeEdgesWithTol(GetOrCreateMergeFilter(0, moreTest));
    attempts_.clear();
  }
  MergeEdgesWithTol(GetOrCreateMergeFilter(1, moreTest));
  Advance(24);
}

void VyrHybNewAssembleShell::MergeEdgesWithTol(VyrHybMergeFilters& filter) {
  // Merging makes new edges, which may find partners in their turn.
  for (std::size_t known = 0; known < edges_.size();) {
    VyrHybPotentialMerge::List list;
    IdentifyPotentialMerges(filter, list, known);
    known = edges_.size();
    VyrHybPotentialMerge::SortAndExecute(list, filter, IsDumpActive());
  }
}

void VyrHybNewAssembleShell::IdentifyPotentialMerges(VyrHybMergeFilters& filter, VyrHybPotentialMerge::List& list,
                                                     std::size_t from) {
  Edges selected;
  for (const auto& edge : edges_) {
    if (filter.AcceptsEdge(edge.get())) selected.Insert(edge.get());
  }
  VyrHashTable<VyrHybNewVertex> met;
  for (const VyrHybNewEdge* edge : selected) {
    met.Insert(edge->GetStartVertex());
    met.Insert(edge->GetEndVertex());
  }
  const VertexSearch search(std::vector<VyrHybNewVertex*>(met.begin(), met.end()));
  const double margin = 2 * std::min(search.GetLargestRadius(), 100 * resolution_) + 2 * filter.GetMergeTolerance();

  // A long edge is looked at in pieces, so that its box does not catch half of the model.
  const auto countPieces = [&](VyrHybNewEdge* edge) {
    constexpr double kPieces = 200;
    const VyrMathBox* const box = edge->GetBoundingBox();
    if (met.Size() <= 10 || !box) return 1;
    const VyrMathVector size = box->GetSize();
    const double extents[3] = {size.GetX(), size.GetY(), size.GetZ()};
    double ratio = 0;
    for (int axis = 0; axis < 3; ++axis) {
      if (extents[axis] > 0) ratio = std::max(ratio, search.GetExtent(axis) / extents[axis]);
    }
    if (ratio <= 0 || ratio >= kPieces) return 1;
    const double most = std::ceil(edge->GetMinRoughLength() / resolution_);
    return static_cast<int>(std::clamp(std::min(std::ceil(kPieces / ratio), most), 1.0, kPieces));
  };

  for (VyrHybNewEdge* edge : selected) {
    if (edge->GetTag() <= static_cast<int>(from)) continue;
    Edges partners;
    const int stamp = ++stamp_;
    for (const VyrMathBox& box : edge->GetSubBoxes(countPieces(edge))) {
      search.Find(box, margin, [&](VyrHybNewVertex* vertex) {
        if (!vertex->VisitFirst(stamp)) return;
        for (VyrHybNewEdge* partner : vertex->GetEdges()) {
          if (partner != edge && selected.Contains(partner)) partners.Insert(partner);
        }
      });
    }
    for (VyrHybNewEdge* partner : partners) {
      if (edge->SharesFaceWith(partner)) continue;
      if (auto merge = VyrHybPotentialMerge::Create(*this, edge, -1, partner, -1, filter)) {
        list.push_back(std::move(merge));
      }
    }
  }
}

void VyrHybNewAssembleShell::IdentifyCoincidentEdges() {
  CreateHybCells();
  CreateHybShells();
  coincidentEdges_.clear();
  if (VyrHybMergeFilters* filter = GetCoincidenceDetectionMergeFilter()) {
    IdentifyPotentialMerges(*filter, coincidentEdges_, 0);
  } else {
    VyrKronull();
  }
}

bool VyrHybNewAssembleShell::ObjectionForMerge(const VyrHybNewEdge* edge1, const VyrHybNewEdge* edge2) const {
  return GetMergeEdgesFromSameShell() == 0 && edge1->SharesBaseShellWith(edge2);
}

void VyrHybNewAssembleShell::AddMergeAttempt(const VyrHybNewEdge* edge1, const VyrHybNewEdge* edge2) {
  attempts_.insert(MakeCouple(edge1, edge2));
}

bool VyrHybNewAssembleShell::LocateMergeAttempt(const VyrHybNewEdge* edge1, const VyrHybNewEdge* edge2) const {
  return attempts_.contains(MakeCouple(edge1, edge2));
}

void VyrHybNewAssembleShell::RemoveMergeAttempt(const VyrHybNewEdge* edge1, const VyrHybNewEdge* edge2) {
  attempts_.erase(MakeCouple(edge1, edge2));
}

void VyrHybNewAssembleShell::AddDisassembledCouple(const VyrHybNewEdge* edge1, const VyrHybNewEdge* edge2) {
  if (edge1 && edge2) disassembled_.insert(MakeCouple(edge1, edge2));
}

bool VyrHybNewAssembleShell::BelongToDisassembledEdges(const VyrHybNewEdge* edge1, const VyrHybNewEdge* edge2) const {
  return disassembled_.contains(MakeCouple(edge1, edge2));
}

// ---------------------------------------------------------------------------------------------------- Short edges

void VyrHybNewAssembleShell::CollapseShortEdges() {
  if (IsDumpActive()) VyrKroOutput::GetOut() << "\nVyrHybNewAssembleShell::RemoveDegeneratedEdgesIfNecessary\n";
  Edges points, small;
  for (const auto& edge : edges_) {
    if (edge->IsRemoved()) continue;
    const int degeneracy = edge->GetDegeneracy();
    if (degeneracy == 1) points.Insert(edge.get());
    if (degeneracy == 2 && edge->IsSmallEdgeToCollapse()) small.Insert(edge.get());
  }
  VyrHybNewEdge::DegenerateEdgeGroups(points);
  VyrHybNewEdge::DegenerateEdgeGroups(small);
}

void VyrHybNewAssembleShell::CleanBorders() {
  VyrHybBorderMergeFilter filter(resolution_, resolution_, resolution_, 1);
  Edges points, small;
  for (const auto& edge : edges_) {
    if (edge->IsRemoved()) continue;
    if (edge->GetDegeneracy() == 1) points.Insert(edge.get());
    if (edge->IsSmallAtBorder(resolution_)) small.Insert(edge.get());
  }
  VyrHybNewEdge::DegenerateEdgeGroups(points);
  VyrHybNewEdge::DegenerateEdgeGroups(small);
  for (std::size_t from = 0; from < edges_.size();) {
    Edges fresh;
    for (; from < edges_.size(); ++from) {
      if (!edges_[from]->IsRemoved()) fresh.Insert(edges_[from].get());
    }
    VyrHybNewEdge::MergeConsecutiveEdgesInLoops(filter, fresh);
  }
}

void VyrHybNewAssembleShell::Regularize() {
  VyrHybMergeFilters& filter = GetOrCreateMergeFilter(1, 0);
  MergeVertices(filter);
  // Each edge is looked at once; collapsing and merging make new ones.
  std::size_t collapsed = 0, merged = 0;
  while (collapsed < edges_.size() || merged < edges_.size()) {
    Edges small, fresh;
    for (; collapsed < edges_.size(); ++collapsed) {
      VyrHybNewEdge* const edge = edges_[collapsed].get();
      if (!edge->IsRemoved() && edge->GetDegeneracy()) small.Insert(edge);
    }
    VyrHybNewEdge::DegenerateEdgeGroups(small);
    for (; merged < edges_.size(); ++merged) {
      if (!edges_[merged]->IsRemoved()) fresh.Insert(edges_[merged].get());
    }
    VyrHybNewEdge::MergeConsecutiveEdgesInLoops(filter, fresh);
  }
}
