/*
 * Keeps a vertex of the join as the place where edges end, and merges such vertices. Its position
 * is worked out from the border ends of its edges: the barycenter and the tangent pair status are
 * cached and dropped by Forget whenever an edge is added or removed. CanMergeWith and AreOne judge
 * whether vertices are near enough, Absorb moves the edges over and removes those that shrink with
 * the merge, and GetSurvivor leads from an absorbed vertex to the one that took its place.
 * MakeTopology writes the vertex into the resulting body, one edge at a time.
 */
#include "VyrHybNewVertex.h"

#include <algorithm>

#include "JoinCells.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrExtHybAssemble.h"
#include "VyrFewList.h"
#include "VyrGeoFactory.h"
#include "VyrHybNewEdge.h"
#include "VyrHybNewFace.h"
#include "VyrHybNewFaceBounding.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrKronull.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrVertex.h"

namespace {

// Cosine above which two free edges leave a vertex side by side.
constexpr double kTangentCosine = 0.98;

double GetLargestDistance(const std::vector<VyrMathPoint>& a, const std::vector<VyrMathPoint>& b) {
  double largest = 0;
  for (const VyrMathPoint& p : a) {
    for (const VyrMathPoint& q : b) largest = std::max(largest, (p - q).SquareNorm());
  }
  return std::sqrt(largest);
}

// Gives the ends of the edges at one vertex with those at another, until `use` answers true. Older levels lost track of
// the end after the first border of an edge: the choice of the other vertex's last edge went on to count.
template <class Use>
bool FindPairOfEnds(const VyrHybNewVertex& a, const VyrHybNewVertex& b, bool losesTrack, Use use) {
  const auto getEnd = [](const VyrHybNewEdge* edge, const VyrHybNewVertex& vertex) {
    // A closed edge, with the vertex at both ends, is read at its start.
    return edge->GetStartVertex() == &vertex ? 1 : 2;
  };
  for (const VyrHybNewEdge* edge : a.GetEdges()) {
    int end = getEnd(edge, a);
    for (const VyrHybNewFaceBounding* border : edge->GetFaceBorders()) {
      const VyrMathPoint point = border->GetPoint(end);
      for (const VyrHybNewEdge* other : b.GetEdges()) {
        const int otherEnd = getEnd(other, b);
        for (const VyrHybNewFaceBounding* along : other->GetFaceBorders()) {
          if (use(point, along->GetPoint(otherEnd))) return true;
        }
        // Say edge ends at its vertex and the last edge of the other vertex starts there: end goes
        // from 2 to 1, and the next border of edge gives the point at its far end.
        if (losesTrack) end = otherEnd;
      }
    }
  }
  return false;
}

}  // namespace

VyrHybNewVertex::VyrHybNewVertex(JoinCells& cells, VyrVertex* vertex) : VyrHybNewCell(cells, vertex) {}

VyrHybNewVertex::~VyrHybNewVertex() = default;

void VyrHybNewVertex::AddEdge(VyrHybNewEdge* edge) {
  if (std::ranges::find(edges_, edge) == edges_.end()) edges_.push_back(edge);
  Forget();
}

bool VyrHybNewVertex::RemoveEdge(VyrHybNewEdge* edge) {
  edges_.EraseIf([edge](const VyrHybNewEdge* own) { return own == edge; });
  Forget();
  return edges_.empty();
}

// Both values depend on the edges. radius_ needs no reset, as it is rewritten together with
// barycenter_, while gap_ keeps its value.
void VyrHybNewVertex::Forget() {
  barycenter_.reset();
  tangentPairs_.reset();
}

void VyrHybNewVertex::Remove(short full) {
  if (IsRemoved()) return;
  if (full) {
    for (VyrHybNewEdge* edge : edges_) edge->ForgetVertex(this);
  }
  edges_ = {};
  Forget();
  MarkRemoved();
}

void VyrHybNewVertex::ReleaseInputCell() {
  VyrHybNewCell::ReleaseInputCell();
  for (VyrHybNewEdge* edge : edges_) edge->ReleaseInputCell();
}

void VyrHybNewVertex::GetExtremityPoints(std::vector<VyrMathPoint>& points,
                                         const VyrHashTable<VyrHybNewEdge>* excluded) const {
  for (const VyrHybNewEdge* edge : edges_) {
    if (excluded && excluded->Contains(edge)) continue;
    const int end = edge->GetStartVertex() == this ? 1 : 2;
    for (const VyrHybNewFaceBounding* border : edge->GetFaceBorders()) points.push_back(border->GetPoint(end));
  }
}

// Mean of the border ends, with the largest distance from it as radius: ends at 0, 0 and 3 on a
// line give 1 and a radius of 2. The reference leads into the cache, so copy the point before
// edges are added or removed.
const VyrMathPoint& VyrHybNewVertex::GetBarycenter(double* radius) const {
  if (!barycenter_) {
    std::vector<VyrMathPoint> points;
    GetExtremityPoints(points);
    VyrMathVector sum;
    for (const VyrMathPoint& point : points) sum = sum + (point - VyrMathO);
    barycenter_ = VyrMathO + (points.empty() ? sum : sum * (1.0 / static_cast<double>(points.size())));
    radius_ = GetLargestDistance(points, {*barycenter_});
  }
  if (radius) *radius = radius_;
  return *barycenter_;
}

double VyrHybNewVertex::UpdateVertexGap() {
  std::vector<VyrMathPoint> points;
  GetExtremityPoints(points);
  // Compares the ends with each other, not with the barycenter; gap_ can grow here but not shrink.
  return gap_ = std::max(gap_, GetLargestDistance(points, points));
}

double VyrHybNewVertex::GetMaxDistanceTo(const VyrHybNewVertex& other) const {
  double largest = 0;
  FindPairOfEnds(*this, other, !GetJoin()->IsAtLevel(VyrKroVersionLevel_Assemble_CutEdgeFix),
                 [&largest](const VyrMathPoint& a, const VyrMathPoint& b) {
                   largest = std::max(largest, (a - b).SquareNorm());
                   // Goes on to the end, since the largest distance may come from the last pair.
                   return false;
                 });
  return std::sqrt(largest);
}

bool VyrHybNewVertex::IsLinkedTo(const VyrHybNewVertex* other) const {
  return std::ranges::any_of(
      edges_, [&](const VyrHybNewEdge* edge) { return !edge->IsRemoved() && edge->GetOtherVertex(this) == other; });
}

bool VyrHybNewVertex::CanMergeWith(const VyrHybNewVertex* other, double tolerance) const {
  if (VyrIsMissing({other})) return false;
  double r1, r2;
  const double distance = (GetBarycenter(&r1) - other->GetBarycenter(&r2)).Norm();
  if (distance < tolerance) return true;
  // Ends lie within r1 and r2 of their barycenters, so a pair closer than tolerance needs a
  // distance below r1 + r2 + tolerance. With radii 1 and 2 and tolerance 0.1 that is 3.1, well
  // inside the bound of 7, and the search over pairs is spared beyond it.
  if (distance >= 2 * r1 + 10 * tolerance + 2 * r2) return false;
  return FindPairOfEnds(*this, *other, !GetJoin()->IsAtLevel(VyrKroVersionLevel_Assemble_TestMergeVertices),
                        [tolerance](const VyrMathPoint& a, const VyrMathPoint& b) {
                          return (a - b).SquareNorm() < tolerance * tolerance;
                        });
}

// Sorts the edges between this vertex and other: degenerate or short ones go to edges, to be
// deleted by Absorb, the rest have to be cut.
void VyrHybNewVertex::CollectEdgesToDelete(VyrHybNewVertex* other, VyrHashTable<VyrHybNewEdge>& edges) {
  const double distance = GetMaxDistanceTo(*other);
  // With distance 0.01 and a join tolerance of 0.1 the limit is 0.2, at older levels 0.011.
  const double limit = GetJoin()->IsAtLevel(VyrKroVersionLevel_Assemble_CutEdgeFix)
                           ? 2 * std::max(distance, GetJoin()->GetTolerance())
                           : 1.1 * distance;
  // Set aside first, because cutting an edge may change edges_, which the loop below runs over.
  VyrHashTable<VyrHybNewEdge> closing;
  for (VyrHybNewEdge* edge : edges_) {
    if (edge->IsRemoved() || edge->GetOtherVertex(this) != other) continue;
    (edge->GetDegeneracy() || edge->GetMinRoughLength() < limit ? edges : closing).Insert(edge);
  }
  // A long edge would start and end in one vertex: it gets another one in its middle.
  for (VyrHybNewEdge* edge : closing) {
    VyrHybNewEdge *first = nullptr, *second = nullptr;
    edge->CutInTwo(first, second);
    if (!first || !second) continue;
    const bool firstGoes = first->GetDegeneracy() == 1, secondGoes = second->GetDegeneracy() == 1;
    if (firstGoes && secondGoes) {
      edges.Insert(first);
      edges.Insert(second);
    } else if (firstGoes != secondGoes) {
      VyrKroOutput& out = VyrKroOutput::GetOut();
      first->DumpTags(out);
      out << " et ";
      second->DumpTags(out);
      out << " provenant de la decoupe de l'edge mono-vertex ";
      edge->DumpTags(out);
      out << " sont detruites car degenerees !!! \n\n";
      VyrKronull();
    }
  }
}

void VyrHybNewVertex::Absorb(VyrHybNewVertex* other, bool* deletedEdges) {
  if (other == this) return;
  if (VyrIsMissing({other})) return;
  VyrHashTable<VyrHybNewEdge> shrunk;
  // Has to come before the edges change hands: afterwards both their ends are this vertex and the
  // links can no longer be told.
  if (IsLinkedTo(other)) CollectEdgesToDelete(other, shrunk);
  if (GetJoin()->IsDumpActive()) {
    VyrKroOutput& out = VyrKroOutput::GetOut();
    out << "  HV#" << GetTag() << " <- HV#" << other->GetTag();
    if (shrunk.Size()) out << " ;Deleted HEs : ";
    for (const VyrHybNewEdge* edge : shrunk) {
      edge->DumpShortTag(out);
      out << " - ";
    }
    out << "\n";
  }
  ReleaseInputCell();
  // The loop below relies on VertexChanged to take the edge out of other's list, otherwise it
  // would not end.
  other->ReleaseInputCell();
  while (!other->edges_.empty()) other->edges_.front()->VertexChanged(other, this);
  other->Remove(1);
  other->absorbedBy_ = this;
  if (!shrunk.Size()) return;
  // Set to true but never back to false, so the caller has to start from false.
  if (deletedEdges) *deletedEdges = true;
  for (VyrHybNewEdge* edge : shrunk) edge->Remove(1);
}

// Follows the chain of merges: if one vertex went into a second and that into a third, the first
// leads to the third. A vertex not absorbed is its own survivor.
const VyrHybNewVertex& VyrHybNewVertex::GetSurvivor() const {
  const VyrHybNewVertex* survivor = this;
  while (survivor->absorbedBy_) survivor = survivor->absorbedBy_;
  return *survivor;
}

// Keeps a chain of near neighbours from being merged as one: with a tolerance of 0.1, single ends
// at 0, 0.1 and 0.2 fail, as the outer two are 0.2 apart. Vertices that are spread already widen
// the limit by the largest spread. Two or fewer pass unchecked.
bool VyrHybNewVertex::AreOne(const VyrHashTable<VyrHybNewVertex>& vertices, double tolerance) {
  if (vertices.Size() <= 2) return true;
  // Edges among the vertices shrink with them, so their ends do not count.
  VyrHashTable<VyrHybNewEdge> internal;
  for (const VyrHybNewVertex* vertex : vertices) {
    for (VyrHybNewEdge* edge : vertex->edges_) {
      if (vertices.Contains(edge->GetStartVertex()) && vertices.Contains(edge->GetEndVertex())) internal.Insert(edge);
    }
  }
  std::vector<std::vector<VyrMathPoint>> points(vertices.Size());
  double spread = 0;
  for (int i = 0; i < vertices.Size(); ++i) {
    vertices.Get(i + 1)->GetExtremityPoints(points[i], &internal);
    spread = std::max(spread, GetLargestDistance(points[i], points[i]));
  }
  for (std::size_t i = 0; i < points.size(); ++i) {
    for (std::size_t j = i + 1; j < points.size(); ++j) {
      if (GetLargestDistance(points[i], points[j]) > spread + tolerance) return false;
    }
  }
  return true;
}

VyrHybNewVertex* VyrHybNewVertex::MergeVertices(const VyrHashTable<VyrHybNewVertex>& vertices, double tolerance) {
  if (vertices.Size() < 2) {
    VyrKronull();
    return nullptr;
  }
  if (!AreOne(vertices, tolerance)) return nullptr;
  // The smallest tag survives, whatever the order of the table.
  VyrHybNewVertex* const survivor =
      *std::min_element(vertices.begin(), vertices.end(),
                        [](const VyrHybNewVertex* a, const VyrHybNewVertex* b) { return a->GetTag() < b->GetTag(); });
  for (VyrHybNewVertex* vertex : vertices) {
    // The survivor is in the table too; Absorb turns it away.
    if (!vertex->IsRemoved()) survivor->Absorb(vertex);
  }
  return survivor;
}

bool VyrHybNewVertex::SolveAutoMerging(VyrHybMergeFilters& filter) {
  bool hasMerged = false;
  for (std::size_t i = 0; i < edges_.size(); ++i) {
    VyrHybNewEdge* const edge = edges_[i];
    if (edge->IsRemoved() || !edge->SolveAutoMerging(filter)) continue;
    hasMerged = true;
    // The increment wraps this to 0.
    i = static_cast<std::size_t>(-1);  // the list has changed: from the first edge on
  }
  return hasMerged;
}

void VyrHybNewVertex::CollectMergeableEdges(VyrHashTable<VyrHybNewEdge>& edges, VyrHybMergeFilters& filter) {
  const Edges around = edges_;
  for (std::size_t i = 0; i < around.size(); ++i) {
    for (std::size_t j = i + 1; j < around.size(); ++j) {
      if (around[i]->IsExcludedFromLocalJoin() || around[j]->IsExcludedFromLocalJoin() ||
          around[i]->SharesFaceWith(around[j])) {
        continue;
      }
      VyrHybCommonPart part;
      // A trial: part is thrown away, and just the fact that a common curve can be made counts.
      if (!VyrHybNewEdge::CreateMergeEcrv(filter, around[j], 1, around[i], 1, part, true)) continue;
      edges.Insert(around[i]);
      edges.Insert(around[j]);
    }
  }
}

VyrHybNewVertex::TangentPairs VyrHybNewVertex::GetTangentPairStatus() {
  if (!tangentPairs_) {
    tangentPairs_ = ComputeTangentPairStatus();
    if (tangentPairs_ == kAmbiguous) {
      wasAmbiguous_ = true;
      GetCells().GetMerges().SetAmbiguousVertexMet();
    }
  }
  return *tangentPairs_;
}

// Looks at pairs of free edges that share no face and counts the tangent partners of each edge.
// kOnePair means no edge has more than one partner, so two separate pairs give it too; an edge
// with two partners leaves the choice open and gives kAmbiguous.
VyrHybNewVertex::TangentPairs VyrHybNewVertex::ComputeTangentPairStatus() {
  VyrFewList<const VyrHybNewEdge*, 8> free;
  for (VyrHybNewEdge* edge : edges_) {
    if (edge->GetFaceBorders().size() < 2 && !edge->IsExcludedFromLocalJoin()) free.push_back(edge);
  }
  TangentPairs status = kNoPairs;
  VyrFewList<int, 8> partners;
  for (unsigned i = 0; i < free.size(); ++i) partners.push_back(0);
  for (unsigned i = 0; i < free.size(); ++i) {
    for (unsigned j = i + 1; j < free.size(); ++j) {
      if (free[i]->SharesFaceWith(free[j])) continue;
      if (status == kNoPairs) status = kNoneTangent;
      // The limit of 0.98 is an angle of about 11.5 degrees for tangents of length 1.
      if (free[i]->GetTangentAt(this) * free[j]->GetTangentAt(this) <= kTangentCosine) continue;
      status = kOnePair;
      if (++partners[i] == 2 || ++partners[j] == 2) return kAmbiguous;
    }
  }
  return status;
}

// A face counts when it has a border at both vertices, even if on different edges. Former contents
// of faces are lost.
void VyrHybNewVertex::GetCommonFaces(const VyrHybNewVertex* first, const VyrHybNewVertex* second,
                                     VyrHashTable<VyrHybNewFace>& faces) {
  faces.RemoveAll();
  VyrHashTable<VyrHybNewFace> around;
  for (const VyrHybNewEdge* edge : first->edges_) {
    for (const VyrHybNewFaceBounding* border : edge->GetFaceBorders()) around.Insert(border->GetFace());
  }
  for (const VyrHybNewEdge* edge : second->edges_) {
    for (const VyrHybNewFaceBounding* border : edge->GetFaceBorders()) {
      if (around.Contains(border->GetFace())) faces.Insert(border->GetFace());
    }
  }
}

// A loop passing once has two borders at the vertex, one coming and one leaving, so a third tells
// of another pass. Without a face given, each face met is counted.
bool VyrHybNewVertex::HasFaceThreeTimes(const VyrHybNewFace* face) const {
  VyrHashTable<VyrHybNewFace> met;
  std::vector<int> counts;
  for (const VyrHybNewEdge* edge : edges_) {
    for (const VyrHybNewFaceBounding* border : edge->GetFaceBorders()) {
      if (face && border->GetFace() != face) continue;
      met.Insert(border->GetFace());
      counts.resize(met.Size());
      if (++counts[met.Locate(border->GetFace()) - 1] >= 3) return true;
    }
  }
  return false;
}

// Walks depth first over free edges: a proper one is the answer, a degenerate one is crossed to
// its other vertex. The stamp must be fresh, since edges already marked with it are passed over;
// this also ends the walk on a ring.
VyrHybNewEdge* VyrHybNewVertex::FindFreeEdgeThroughDegenerateEdges(int stamp) {
  for (VyrHybNewEdge* edge : edges_) {
    if (edge->GetFaceBorders().size() >= 2 || !edge->VisitFirst(stamp)) continue;
    const int degeneracy = edge->GetDegeneracy();
    if (degeneracy == 0) return edge;
    VyrHybNewVertex* const other = edge->GetOtherVertex(this);
    if (edge->IsRemoved() || degeneracy == 1 || !other) {
      VyrKronull();
      return nullptr;
    }
    if (VyrHybNewEdge* found = other->FindFreeEdgeThroughDegenerateEdges(stamp)) return found;
  }
  return nullptr;
}

// The edge must already have its cell. The vertex is made by the first call if it has none, and
// used again by the later ones.
void VyrHybNewVertex::MakeTopology(VyrHybNewEdge* edge) {
  if (!GetCell()) {
    VyrVertex* const made = GetJoin()->GetWorkingBodyOp()->CreateVertex();
    SetCell(made);
    // The first point tells where the vertex is: not that of the face which happens to come first.
    VyrHybNewEdge* const eldest =
        *std::ranges::min_element(edges_, {}, [](const VyrHybNewEdge* own) { return own->GetTag(); });
    made->JoinPoint(eldest->GetOrCreateEndPoint(eldest->GetStartVertex() == this ? 1 : 2));
  }
  auto* vertex = static_cast<VyrVertex*>(GetCell());
  auto* result = static_cast<VyrEdge*>(edge->GetCell());
  for (const int end : {1, 2}) {
    // No early exit: a closed edge gets the vertex at both ends.
    if ((end == 1 ? edge->GetStartVertex() : edge->GetEndVertex()) != this) continue;
    VyrPointOnEdgeCurve* const point = edge->GetOrCreateEndPoint(end);
    vertex->JoinPoint(point);
    result->SetVertex(vertex, end == 1 ? 1 : -1, point);
  }
}

void VyrHybNewVertex::Dump() {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  out << "\t\t\t-------- VyrHybNewVertex " << GetTag();
  if (GetCell()) {
    out << " VyrVertex :" << (GetOriginCell() ? GetOriginCell()->GetTag() : 0) << ", " << GetCell();
  } else {
    out << " Pas de VyrVertex.";
  }
  const VyrMathPoint& at = GetBarycenter();
  out << "\n\t\t\t\t   X=" << at.GetX() << ";\tY=" << at.GetY() << ";\tZ=" << at.GetZ()
      << "\n\t\t\t\t   Edges bordees : ";
  for (const VyrHybNewEdge* edge : edges_) out << edge->GetTag() << "  ";
  out << "\n";
}

void VyrHybNewVertex::DumpHTagAndOrigCellTags(VyrKroOutput& out) {
  out << "HV_" << GetTag() << " (" << (GetOriginCell() ? GetOriginCell()->GetTag() : 0) << ")";
}
