/*
 * Tidies up the borders around edges: merges borders of one face that run back over each other,
 * collapses connected groups of edges, cuts off rounds of two borders that a loop makes at a
 * vertex, and measures the angle between two faces. The fold searches go through MergeFold, which
 * computes a common part, has CreateMergedEdge rebuild the loops and then drops borders that
 * double back on the merged edge. A success changes the borders being walked, so these searches
 * start again from the first one and ask IsRemoved before they go on.
 */
#include <algorithm>
#include <cmath>
#include <set>

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrHybMergeFilters.h"
#include "VyrHybNewAssembleShell.h"
#include "VyrHybNewEdge.h"
#include "VyrHybNewFace.h"
#include "VyrHybNewFaceBounding.h"
#include "VyrHybNewVertex.h"
#include "VyrJoinDiagnosis.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrWire.h"

namespace {

// A detached border has no place in a loop any more, so its face must not be asked; it counts as
// having no neighbour.
VyrHybNewFaceBounding* FindNeighbour(const VyrHybNewFaceBounding* border, int end) {
  return border->IsDetached() ? nullptr : border->GetFace()->GetNeighbourBorder(border, end);
}

// Positions count from 1. A border missing from its edge would give the size plus one.
int GetIndex(const VyrHybNewFaceBounding* border) {
  const auto& borders = border->GetEdge()->GetFaceBorders();
  return static_cast<int>(std::ranges::find(borders, border) - borders.begin()) + 1;
}

// Merges two borders that follow each other in one face and run back over one another. The face then no longer passes
// there.
bool MergeFold(VyrHybMergeFilters& filter, VyrHybNewFaceBounding* border1, VyrHybNewFaceBounding* border2,
               bool firstWholly) {
  VyrHybNewEdge *const edge1 = border1->GetEdge(), *const edge2 = border2->GetEdge();
  VyrHybNewAssembleShell& join = *edge1->GetJoin();
  VyrHybCommonPart part;
  if (!VyrHybNewEdge::CreateMergeEcrv(filter, edge1, GetIndex(border1), edge2, GetIndex(border2), part, true)) {
    return false;
  }
  // The first two flags belong to edge1. If one is false, part of edge1 sticks out of the fold,
  // and a caller that wants it covered wholly gets no change; the computed part is discarded then.
  if (firstWholly && !(part.ends[0] && part.ends[1])) {
    part.Discard(join);
    return false;
  }
  const short orientations[2] = {edge1->GetOrientationInCurve(part.curves[0], part.curve),
                                 edge2->GetOrientationInCurve(part.curves[1], part.curve)};
  VyrHybNewEdge::Remainders remainders{};
  VyrHybNewEdge* const merged = VyrHybNewEdge::CreateMergedEdge(edge1, edge2, part, orientations, remainders);
  // No merged edge can mean a refusal or a fold without length that has collapsed. Removed edges
  // show that the loops did change, which counts as success.
  if (!merged) return edge1->IsRemoved() || edge2->IsRemoved();
  // The merged edge now carries the borders of both old edges, and those that follow each other on
  // it in one face cancel out. If what remains has no length, it shrinks to a vertex.
  merged->RemoveBackAndForthBorders();
  if (!merged->IsRemoved() && merged->GetDegeneracy() == 1) {
    merged->GetStartVertex()->Absorb(merged->GetEndVertex());
  }
  return true;
}

}  // namespace

// ---- Folds

bool VyrHybNewEdge::SolveAutoMerging(VyrHybMergeFilters& filter, const VyrHashTable<VyrHybNewFace>* faces) {
  bool hasMerged = false;
  for (std::size_t i = 0; i < borders_.size() && !IsRemoved(); ++i) {
    VyrHybNewFaceBounding* const border = borders_[i];
    if (faces && !faces->Contains(border->GetFace())) continue;
    for (const int end : {1, 2}) {
      VyrHybNewFaceBounding* const next = FindNeighbour(border, end);
      // SplitRemainders hands the origin of a border on to its pieces, so neighbours with the same
      // origin continue one another and are no fold.
      if (!next || next->GetEdge() == this || next->GetOrigin() == border->GetOrigin()) continue;
      if (!TreatAutoMerging(filter, border, next)) continue;
      hasMerged = true;
      // The largest value wraps to 0 at the loop's increment.
      i = static_cast<std::size_t>(-1);  // the borders have changed: from the first one on
      break;
    }
  }
  return hasMerged;
}

// Asks for the edge of border1 to be covered wholly, so an edge is not folded when part of it
// would stick out.
bool VyrHybNewEdge::TreatAutoMerging(VyrHybMergeFilters& filter, VyrHybNewFaceBounding* border1,
                                     VyrHybNewFaceBounding* border2) {
  return MergeFold(filter, border1, border2, true);
}

// Accepts a fold that covers just a part of the edges. Success is read from the borders, because
// the split detaches the old ones when it rebuilds the loop.
bool VyrHybNewEdge::MergeConsecutiveBorders(VyrHybMergeFilters& filter, VyrHybNewFaceBounding* border1,
                                            VyrHybNewFaceBounding* border2) {
  if (border1->IsDetached() || border2->IsDetached() || border1->GetFace() != border2->GetFace()) {
    VyrKronull();
    return false;
  }
  MergeFold(filter, border1, border2, false);
  return border1->IsDetached() || border2->IsDetached();
}

bool VyrHybNewEdge::MergeConsecutiveEdgesInLoops(VyrHybMergeFilters& filter, const VyrHashTable<VyrHybNewEdge>& edges) {
  bool hasMerged = false;
  // Pairs of tags already tried, so that a pair that failed does not come up again after a
  // restart. The order counts: 3 with 5 and 5 with 3 are two attempts.
  std::set<std::pair<int, int>> tried;
  for (VyrHybNewEdge* edge : edges) {
    for (std::size_t i = 0; !edge->IsRemoved() && i < edge->borders_.size(); ++i) {
      VyrHybNewFaceBounding* const border = edge->borders_[i];
      for (const int end : {1, 2}) {
        VyrHybNewFaceBounding* const next = FindNeighbour(border, end);
        if (!next || next->GetEdge() == edge || !tried.emplace(edge->GetTag(), next->GetEdge()->GetTag()).second) {
          continue;
        }
        if (!MergeConsecutiveBorders(filter, border, next)) continue;
        hasMerged = true;
        i = static_cast<std::size_t>(-1);
        break;
      }
    }
  }
  return hasMerged;
}

void VyrHybNewEdge::RemoveBackAndForthBorders() {
  // Borders are collected first and detached afterwards, because detaching changes both borders_
  // and the neighbours. The table holds a border once even when it is found from both sides.
  VyrHashTable<VyrHybNewFaceBounding> folded;
  for (VyrHybNewFaceBounding* border : borders_) {
    for (const int end : {1, 2}) {
      VyrHybNewFaceBounding* const next = FindNeighbour(border, end);
      // In a loop of one border the border is its own neighbour, which is no fold.
      if (!next || next == border || next->GetEdge() != this) continue;
      folded.Insert(border);
      folded.Insert(next);
    }
  }
  for (VyrHybNewFaceBounding* border : folded) border->Detach();
}

// ---- Short edges

bool VyrHybNewEdge::IsSmallEdgeToCollapse() const {
  return !GetJoin()->GetKeepSmallEdgesMode() && !initial_;
}

bool VyrHybNewEdge::IsSmallAtBorder(double tolerance) const {
  if (!vertices_[0] || !vertices_[1]) {
    VyrKronull();
    return false;
  }
  const double scale = GetJoin()->GetFactory()->GetTolerance().GetScale();
  // Largest squared distance between the end points that meet at a vertex, 0 for fewer than two
  // points. Gaps and lengths are compared as squares throughout.
  const auto spread = [](const VyrHybNewVertex& vertex, const VyrHashTable<VyrHybNewEdge>* excluded) {
    std::vector<VyrMathPoint> points;
    vertex.GetExtremityPoints(points, excluded);
    double largest = 0;
    for (const VyrMathPoint& a : points) {
      for (const VyrMathPoint& b : points) largest = std::max(largest, (a - b).SquareNorm());
    }
    return largest;
  };
  VyrHashTable<VyrHybNewEdge> self;
  self.Insert(const_cast<VyrHybNewEdge*>(this));
  double largest = 0, others = 0;
  bool reaches = false;
  const double length = GetMinRoughLength();
  for (const VyrHybNewVertex* vertex : vertices_) {
    const double g = spread(*vertex, nullptr);
    largest = std::max(largest, g);
    others = std::max(others, spread(*vertex, &self));
    // With a gap of 0.02 (g = 0.0004), tolerance 0.01 and scale 1 the left side is 0.000508. An
    // edge of length 0.02 (0.0004) is reached, one of length 0.03 (0.0009) is not.
    reaches |= 2 * g * (tolerance / scale) + tolerance * tolerance + g > length * length;
  }
  // The edge must also cause the gap itself: without its own end points the widest gap at the two
  // vertices has to be smaller.
  return reaches && largest > others;
}

// Collects edges that hang together over vertices and tries to make the vertices of each group
// one. Edges A-B, B-C and D-E give the groups A, B, C and D, E.
bool VyrHybNewEdge::DegenerateEdgeGroups(const VyrHashTable<VyrHybNewEdge>& edges) {
  bool hasMerged = false;
  VyrHashTable<VyrHybNewEdge> handled;
  for (VyrHybNewEdge* start : edges) {
    if (start->IsRemoved() || handled.Contains(start)) continue;
    VyrHashTable<VyrHybNewVertex> vertices;
    handled.Insert(start);
    vertices.Insert(start->vertices_[0]);
    vertices.Insert(start->vertices_[1]);
    // The table grows while it is walked and its size is read anew, so the walk ends when no
    // vertex brings a further edge of the given set.
    for (int i = 1; i <= vertices.Size(); ++i) {
      for (VyrHybNewEdge* edge : vertices.Get(i)->GetEdges()) {
        if (!edges.Contains(edge) || !handled.Insert(edge)) continue;
        vertices.Insert(edge->vertices_[0]);
        vertices.Insert(edge->vertices_[1]);
      }
    }
    if (vertices.Size() < 2) {
      start->Remove(1);  // a closed edge without length
      hasMerged = true;
    } else if (VyrHybNewVertex::MergeVertices(vertices, start->GetJoin()->GetTolerance())) {
      hasMerged = true;
    }
  }
  return hasMerged;
}

// ---- Borders that pass twice through a vertex

bool VyrHybNewEdge::AnalyseLoopsAtVertices() {
  // Tells that a loop comes back to a vertex, even when nothing could be cut off there.
  bool isFound = false;
  for (int end = 0; end < 2; ++end) {
    for (std::size_t i = 0; !IsRemoved() && i < borders_.size(); ++i) {
      VyrHybNewVertex* const vertex = vertices_[end];
      VyrHybNewFaceBounding* const border = borders_[i];
      const VyrHybNewFace* const face = border->GetFace();
      // A loop that passes the vertex once needs one other edge of the face there besides this
      // one. Two or more mean that the face comes by again.
      const auto count = std::ranges::count_if(vertex->GetEdges(), [&](const VyrHybNewEdge* edge) {
        return edge != this && !edge->IsRemoved() && edge->BordersFace(face);
      });
      if (count < 2) continue;
      isFound = true;
      VyrHybNewFaceBounding *first = nullptr, *second = nullptr;
      if (face->FindLoopClosingBorders(border, vertex, first, second)) {
        VyrHybNewEdge *const a = first->GetEdge(), *const b = second->GetEdge();
        const VyrHybNewVertex* const opposite = OtherVertex(vertex);
        // The two borders make a round of their own only if their edges join the same two vertices
        // and stay clear of this edge's far end.
        if (a->IsClosed() || b->IsClosed() || a->GetNbCommonVertices(b) != 2 || a->vertices_[0] == opposite ||
            a->vertices_[1] == opposite) {
          continue;
        }
        VyrHybCommonPart part;
        // The common part serves as a test here: attempt and part are taken back, and no edge is
        // merged. The two borders are detached if all four ends lie in it, so that the edges cover
        // each other completely.
        if (!CreateMergeEcrv(GetJoin()->GetOrCreateMergeFilter(1, 0), a, GetIndex(first), b, GetIndex(second), part,
                             false)) {
          GetJoin()->RemoveMergeAttempt(a, b);
          continue;
        }
        GetJoin()->RemoveMergeAttempt(a, b);
        const bool isWhole = std::ranges::all_of(part.ends, [](bool inside) { return inside; });
        part.Discard(*GetJoin());
        if (!isWhole) continue;
        first->Detach();
        second->Detach();
      }
    }
  }
  return isFound;
}

// ---- Angle between the faces

double VyrHybNewEdge::ComputeAngle(const VyrHybNewFaceBounding* a, const VyrHybNewFaceBounding* b,
                                   const VyrEdgeCurve* curve, short sign) {
  // Cases that cannot be measured give 0, the same answer as a smooth passage, so they do not
  // exceed an angle limit of 0 or more.
  if (!a || !b || !curve || a->GetFace() == b->GetFace()) {
    VyrKronull();
    return 0;
  }
  VyrCrvParam middle;
  // The angle is taken at one place, the middle of the curve, even if it varies along the edge.
  middle.SetParam(0.5, curve->GetLimits());
  VyrMathVector normals[2];
  const VyrHybNewFaceBounding* const borders[2] = {a, b};
  for (int k = 0; k < 2; ++k) {
    short orientation = 1;
    VyrSurface* const surface = borders[k]->GetFace()->GetSurface(&orientation);
    const VyrCurve* const own = borders[k]->GetCurveAndLimits();
    if (!own->IsATypeOf(VyrPCurve::kTypeId)) return 0;
    const VyrSurParam at = static_cast<const VyrPCurve*>(own)->EvalSurParam(curve->ConvertParam(middle, own));
    if (!surface->EvalNormal(at, normals[k])) {
      VyrKronull();
      return 0;
    }
    // The normal is turned by the face's orientation and by the side on which the border lies,
    // which makes the two comparable.
    if (orientation * (borders[k]->GetSide() == 1 ? 1 : -1) < 0) normals[k] = -normals[k];
  }
  // Opposite turned normals give 0 degrees with sign 1, perpendicular ones 90, and equal ones 180,
  // where a face folds back onto the other. The sign makes up for edges that run against each
  // other. Clamping keeps rounding from pushing the cosine out of the range of acos, which would
  // give NaN.
  const double cosine = -sign * (normals[0] * normals[1]);
  return std::acos(std::clamp(cosine, -1.0, 1.0)) * VyrRadianToDegree;
}

// Computed at the first request and kept. An edge without exactly two borders answers 0.
double VyrHybNewEdge::GetAngle() const {
  if (!angle_) angle_ = borders_.size() == 2 ? ComputeAngle(borders_[0], borders_[1], curve_.get(), 1) : 0;
  return *angle_;
}

// Compares the first border of each edge and throws a diagnosis with both input faces when the
// angle exceeds the limit; an angle equal to it passes. MergeWith calls this before it changes the
// loops.
void VyrHybNewEdge::TestAngleCriteria(VyrHybNewEdge* other, VyrEdgeCurve* merged, short orientationProduct) {
  VyrHybNewAssembleShell* const join = GetJoin();
  if (!join->GetAngleMode() || borders_.empty() || other->borders_.empty()) return;
  const double angle = ComputeAngle(borders_[0], other->borders_[0], merged, orientationProduct);
  if (angle <= join->GetAngleValue()) return;
  VyrKroOutput& out = VyrKroOutput::GetOut();
  out << " --> VyrHybEdge::TestAngleCriteria : Angle  Criteria KO entre E1=";
  DumpTags(out);
  out << " et E2=";
  other->DumpTags(out);
  out << "\n";
  constexpr const char* kKey = "TopOpIntHybOpInvalidAngleBetweenFaces_ERR_7558";
  VyrThrowDiagnosis(
      kKey, VyrMakeDiagnosis(
                kKey, {join->MakeBodyOfCells({GetHFace(1)->GetOriginCell(), other->GetHFace(1)->GetOriginCell()})}));
}

// Edges with more than two borders add nothing. The collected faces go together into one body, but
// just one of the collected edges gets a body.
void VyrHybNewEdge::CreateDiagnosisBodies(VyrListPtrVyrBody& faceBodies, VyrListPtrVyrBody& edgeBodies) {
  if (borders_.size() > 2) return;
  VyrListPtrVyrCell faces, edges;
  CollectOriginalCells(faces, edges);
  if (faces.Size()) faceBodies.Append(GetJoin()->MakeBodyOfCells(faces));
  if (edges.Size()) edgeBodies.Append(GetJoin()->MakeBodyOfCells({edges[1]}));
}
