/*
 * Keeps a box tree of a shell's faces and answers from it which faces or open edges a point, line
 * or box may meet. Get hands out the shell's tree while it is valid, else checks by a signature
 * whether it still holds, else borrows that of another shell with the same faces, and only then
 * makes one. Gaps, neighbours, facets, normals and free borders are worked out when first needed
 * and stay with the tree. Searches give candidates, not exact hits; face numbers count from 0,
 * edge numbers from 1.
 */
#include "VyrFaceTree.h"

#include <algorithm>
#include <bit>

#include "VyrAs.h"
#include "VyrCellWalk.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeNormals.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrHashTable.h"
#include "VyrMathLine.h"
#include "VyrNormalBox.h"
#include "VyrPlane.h"
#include "VyrPoint.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrSignature.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"

namespace {
constexpr double kRounding = 1e-3;  // of the resolution

void SignPlace(const VyrMathPoint& place, VyrSignature& signature) {
  double coordinates[3];
  place.GetCoord(coordinates);
  for (const double coordinate : coordinates) signature.Add(std::bit_cast<std::uint64_t>(coordinate));
}

void SignEnds(const VyrEdge& edge, VyrSignature& signature) {
  VyrPointOnEdgeCurve* points[2] = {};
  // An edge that has no curve yet ends where its vertices are.
  if (!edge.AwaitsShape()) edge.GetEndPoints(points[0], points[1]);
  for (const VyrUse& end : edge.GetUses()) {
    const VyrMathPoint place = static_cast<const VyrVertex*>(end.held)->GetMathPoint();
    SignPlace(place, signature);
    const VyrPointOnEdgeCurve* const own = points[end.sense == 1 ? 0 : 1];
    const double rounding = kRounding * edge.GetTolerance().GetResolution();
    // An end of the curve counts only where it leaves its vertex by more than the rounding, 1e-6
    // at a resolution of 0.001. So an edge whose curve is made later, and ends at its vertices,
    // keeps its signature.
    if (own && own->GetMathPoint().DistanceTo(place) > rounding) SignPlace(own->GetMathPoint(), signature);
  }
}

// A polyhedral face is told by its corners, whose shapes may not be made yet. False for another face.
bool SignPolygon(const VyrFace& face, VyrSignature& signature) {
  if (!face.IsPolyhedral() || !face.IsFlat()) return false;
  signature.Add(face.GetGeometryOrientation());
  for (const VyrUse& domain : face.GetUses()) {
    for (const VyrUse& edge : domain.held->GetUses()) {
      if (edge.held->GetDimension() != 1 || !static_cast<const VyrEdge&>(*edge.held).IsStraight()) return false;
      signature.Add(edge.held->GetTag());
      signature.Add(edge.sense);
      SignEnds(static_cast<const VyrEdge&>(*edge.held), signature);
    }
  }
  return true;
}

// From all on which the boxes depend: the borders, and the points of their vertices. Much less work than the boxes of
// curved faces.
std::uint64_t Sign(const std::vector<VyrFace*>& faces) {
  VyrSignature signature;
  for (const VyrFace* const face : faces) {
    signature.Add(face->GetTag());
    if (SignPolygon(*face, signature) || !face->GetSurface()) continue;
    signature.Add(VyrFaceBorder::Sign(face));
    for (const VyrUse& domain : face->GetUses()) {
      for (const VyrUse& edge : domain.held->GetUses()) {
        for (const VyrUse& end : edge.held->GetUses()) {
          const VyrPoint* const point = static_cast<const VyrVertex*>(end.held)->GetPoint();
          signature.Add(point ? point->GetTag() : 0);
          // The number goes in beside the tag, so that a further point at the vertex shows even
          // where the first one stays.
          signature.Add(point ? point->GetNbPoints() : 0);
        }
      }
    }
  }
  return signature.Get();
}

// Over a gap the faces end beside their vertex. Polyhedral bodies have none.
bool HasGap(const VyrVertex& vertex) {
  if (vertex.IsPolyhedral()) return false;
  const VyrPoint* const point = vertex.GetPoint();
  const VyrMathPoint at = vertex.GetMathPoint();
  for (int i = 1; i <= point->GetNbPoints(); ++i) {
    const double apart = point->GetPoint(i)->GetMathPoint().DistanceTo(at);
    if (apart > kRounding * vertex.GetTolerance().GetResolution()) return true;
  }
  return false;
}

// The edge must have a curve; FindEdges asks for that before it calls this.
bool HasGap(const VyrEdge& edge) {
  return edge.GetCurve()->GetGap() > edge.GetTolerance().GetResolution();
}

// Smooth for all who ask, but the normals of its faces part.
bool IsFolded(const VyrEdge& edge) {
  constexpr int kProbes = 4;
  double turn = 0;
  for (int i = 0; i <= kProbes; ++i) {
    VyrCrvParam at;
    at.SetParam(double(i) / kProbes, edge.GetLimits());
    const std::vector<VyrMathVector> normals = VyrGetNormals(edge, at);
    // The cross product of two unit normals is as long as the sine of their angle: 0.017 at one
    // degree. The largest of the five probes counts, and one without exactly two normals tells
    // nothing.
    if (normals.size() == 2) turn = std::max(turn, (normals[0] ^ normals[1]).Norm());
  }
  return turn > edge.GetTolerance().GetThreshold() && turn < edge.GetTolerance().GetSharpnessAngle();
}

// Told from above: an edge with a long history is held by faces of many other shells.
VyrListPtrVyrCell FindFreeBorder(const VyrShell& shell) {
  VyrListPtrVyrCell edges, border;
  VyrTagMap<int> sides;
  VyrWalkCells(shell, 2, [&](const VyrCell* face) {
    for (const VyrUse& loop : face->GetUses()) {
      for (const VyrUse& use : loop.held->GetUses()) {
        if (use.held->GetDimension() != 1) continue;
        auto* const edge = static_cast<VyrCell*>(use.held);
        int& known = sides[edge->GetTag()];
        if (known == 0) edges.Append(edge);
        // An edge that crosses the domain counts 2 at once, so it is never free. Another gets 1
        // from each use and is free if it stays at 1; a seam that one face uses twice reaches 2.
        known += static_cast<const VyrDomain*>(loop.held)->IsCrossedBy(*edge) ? 2 : 1;
      }
    }
  });
  for (VyrCell* const edge : edges) {
    if (sides.Get(edge->GetTag()) == 1) border.Append(edge);
  }
  return border;
}
}  // namespace

VyrFaceTree::VyrFaceTree(std::vector<VyrFace*> faces) : faces_(std::move(faces)) {
  std::vector<VyrMathBox> boxes;
  boxes.reserve(faces_.size());
  // The boxes stand in the order of the faces, so that the number of a box in the tree is that of
  // its face.
  for (const VyrFace* const face : faces_) boxes.push_back(face->GetLooseBox());
  tree_ = VyrBoxTree(boxes);
}

bool VyrFaceTree::IsValid(const VyrShell& shell) {
  return shell.faceTree_ && (shell.isTreeFinal_ || shell.treeMadeAt_ == VyrGeometry::GetLastChange());
}

bool VyrFaceTree::StillHolds(const VyrShell& shell, const std::vector<VyrFace*>& faces) {
  const VyrFaceTree* const tree = shell.faceTree_.get();
  // A signature of 0 means that the tree was not signed, as for a frozen shell. The lists are
  // compared before Sign, which costs more, and have to match in their order too.
  return tree && tree->signature_ && tree->faces_ == faces && tree->signature_ == Sign(faces);
}

std::shared_ptr<const VyrFaceTree> VyrFaceTree::Get(const VyrShell& shell) {
  if (IsValid(shell)) return shell.faceTree_;
  std::vector<VyrFace*> faces;
  faces.reserve(shell.GetNbCells());
  for (const VyrUse& use : shell.GetUses()) faces.push_back(static_cast<VyrFace*>(use.held));
  const bool stillHolds = StillHolds(shell, faces);
  // Dropped before the search, because an empty pointer is what tells below that a new tree must
  // be made.
  if (!stillHolds) shell.faceTree_.reset();
  if (!stillHolds && !faces.empty()) {
    for (const VyrUse& use : faces.front()->GetHolders()) {
      if (use.holder->GetTypeId() != VyrShell::kTypeId) continue;
      const auto& other = static_cast<const VyrShell&>(*use.holder);
      if (IsValid(other) && other.faceTree_->faces_ == faces) shell.faceTree_ = other.faceTree_;
    }
  }
  if (!shell.faceTree_) {
    const auto tree = std::make_shared<VyrFaceTree>(std::move(faces));
    // A frozen shell's tree stays valid by isTreeFinal_, which spares it the work of signing.
    if (!shell.IsFrozen()) tree->signature_ = Sign(tree->faces_);
    shell.faceTree_ = tree;
  }
  shell.isTreeFinal_ = shell.IsFrozen();
  // Stamped also when the old tree still holds, so that the next call needs no signature until
  // something changes again.
  shell.treeMadeAt_ = VyrGeometry::GetLastChange();
  return shell.faceTree_;
}

const VyrShell* VyrFaceTree::GetOnlyShell(const VyrTopology& whole) {
  const VyrTopology* top = &whole;
  while (top && top->GetTypeId() != VyrShell::kTypeId)
    top = top->GetUses().Size() == 1 ? top->GetUses().Get(1)->held : nullptr;
  return static_cast<const VyrShell*>(top);
}

std::shared_ptr<const VyrFaceTree> VyrFaceTree::Find(const VyrTopology& whole) {
  const VyrShell* const shell = GetOnlyShell(whole);
  return shell && shell->isTreeFinal_ ? shell->faceTree_ : nullptr;
}

const VyrFaceTree::Gaps& VyrFaceTree::FindAllGaps() const {
  return gaps_ ? *gaps_ : gaps_.emplace(FindEdges(&HasGap));
}

const VyrFaceTree::Gaps& VyrFaceTree::FindAllGapsAndFolds() const {
  // This must capture nothing, since FindEdges takes a plain function pointer. The gap is asked
  // first, as the normals at five places cost more.
  const auto isWanted = [](const VyrEdge& edge) { return HasGap(edge) || IsFolded(edge); };
  return gapsAndFolds_ ? *gapsAndFolds_ : gapsAndFolds_.emplace(FindEdges(isWanted));
}

VyrFaceTree::Gaps VyrFaceTree::FindEdges(bool (*isWanted)(const VyrEdge& edge)) const {
  Gaps gaps;
  VyrCellHashTable known, wanted;
  std::vector<VyrMathBox> boxes;
  for (int i = 0; i < GetNbFaces(); ++i) {
    VyrListPtrVyrCell edges;
    faces_[i]->GetAllCells(edges, 1);
    for (VyrCell* const cell : edges) {
      auto* const edge = static_cast<VyrEdge*>(cell);
      if (known.Insert(edge) && edge->GetCurve() && isWanted(*edge)) {
        wanted.Insert(edge);
        gaps.edges.Append(edge);
        edge->GetBoundingBox(boxes.emplace_back());
        gaps.widest = std::max(gaps.widest, edge->GetCurve()->GetGap());
      }
      // Numbers count from 1, in step with gaps.edges, while the boxes count from 0: the third
      // wanted edge has number 3 and box 2.
      const int number = wanted.Locate(edge);
      if (!number) continue;
      gaps.ofFaces.resize(faces_.size());
      gaps.ofFaces[i].push_back(number);
    }
  }
  gaps.tree = VyrBoxTree(boxes);
  return gaps;
}

VyrListPtrVyrEdge VyrFaceTree::FindGapsNear(const VyrMathBox& box) const {
  const Gaps& gaps = FindAllGaps();
  VyrListPtrVyrEdge found;
  for (const int i : gaps.tree.Find(box, gaps.widest)) found.Append(gaps.edges[i + 1]);
  return found;
}

VyrListPtrVyrEdge VyrFaceTree::FindGapsUnder(const VyrMathPoint& point, const VyrMathDirection* direction,
                                             double reach) const {
  const Gaps& gaps = direction ? FindAllGaps() : FindAllGapsAndFolds();
  VyrListPtrVyrEdge found;
  if (!gaps.edges.Size()) return found;
  std::vector<int> numbers;
  if (direction) {
    const VyrMathLine way(point, *direction);
    const auto mayMeet = [&](VyrMathBox box) {
      box.Inflate(gaps.widest);
      return box.DistanceTo(point) <= reach && box.IsIntersecting(way);
    };
    gaps.tree.Walk(mayMeet, [&](int i) { numbers.push_back(i + 1); });
  } else {
    // In gaps: so far apart edges may end in a corner.
    constexpr double kCorner = 4;
    VyrMathBox around(point, point);
    around.Inflate(kCorner * gaps.widest);
    // Above an edge that is nearly smooth there is room between the normals of its faces.
    for (const int face : FindFacing(around, reach, gaps.edges[1]->GetTolerance().GetSharpnessAngle())) {
      numbers.insert(numbers.end(), gaps.ofFaces[face].begin(), gaps.ofFaces[face].end());
    }
  }
  // Two faces at one edge both bring its number. Sorting puts the repeats side by side, as unique
  // needs them, and gives the order of all gaps.
  std::ranges::sort(numbers);
  numbers.erase(std::ranges::unique(numbers).begin(), numbers.end());
  for (const int i : numbers) found.Append(gaps.edges[i]);
  return found;
}

VyrListPtrVyrCell VyrFaceTree::GetFreeBorder(const VyrShell& shell) {
  // Only a final tree may keep the border; for a shell that can still change it is found anew at
  // each call.
  const VyrFaceTree* const tree = IsValid(shell) && shell.isTreeFinal_ ? shell.faceTree_.get() : nullptr;
  if (!tree) return FindFreeBorder(shell);
  if (!tree->freeBorder_) {
    VyrListPtrVyrCell border;
    // Edges inside a face are used once, too.
    for (const VyrCell* const cell : tree->GetNeighbours().FindBordersUsedOnce()) {
      if (cell->GetDimension() == 1 && cell->GetNbBoundedCells(&shell) == 1) border.Append(const_cast<VyrCell*>(cell));
    }
    tree->freeBorder_ = border;
  }
  return *tree->freeBorder_;
}

std::shared_ptr<const VyrFaceTree> VyrFaceTree::FindLargest(const VyrCell& face) {
  std::shared_ptr<const VyrFaceTree> largest;
  for (const VyrUse& use : face.GetHolders()) {
    if (use.holder->GetTypeId() != VyrShell::kTypeId) continue;
    const auto& shell = static_cast<const VyrShell&>(*use.holder);
    const bool isKept = shell.faceTree_ && shell.isTreeFinal_;
    if (isKept && (!largest || shell.faceTree_->GetNbFaces() > largest->GetNbFaces())) largest = shell.faceTree_;
  }
  return largest;
}

const VyrFaceNeighbours& VyrFaceTree::GetNeighbours() const {
  if (!neighbours_) neighbours_.emplace(faces_);
  return *neighbours_;
}

// Triangles from one corner to all sides cover a polygon, whatever holes and bays it has. Where it has some, triangles
// turn against the others, and reach beyond it.
bool VyrFaceTree::AddFacets(const VyrFace& face, int number, std::vector<VyrFacetTree::Facet>& facets) {
  if (!face.IsFlat() || !(face.IsPolyhedral() || VyrAs<VyrPlane>(face.GetSurface()))) return false;
  // Facets of earlier faces are already in the list, so the checks below start here. A false
  // return may leave some facets of this face behind; GetFacets then drops the whole list.
  const std::size_t first = facets.size();
  const VyrVertex* apex = nullptr;
  for (const VyrUse& loop : face.GetUses()) {
    for (const VyrUse& use : loop.held->GetUses()) {
      if (use.held->GetDimension() != 1) continue;
      const auto* const edge = static_cast<const VyrEdge*>(use.held);
      if (!edge->IsStraight()) return false;
      VyrVertex *start, *end;
      edge->GetVertices(start, end);
      if (!start || !end) return false;
      // All sides must run the way of their loop, or the triangles would turn by chance and the
      // test below would tell nothing.
      if (use.sense < 0) std::swap(start, end);
      if (HasGap(*start)) return false;
      if (!apex) apex = start;
      // A side at the apex itself spans no area. A square gives 2 triangles from its 4 sides; with
      // a square hole in it there are 6, since all 4 sides of the hole count.
      if (start == apex || end == apex) continue;
      facets.push_back({{apex->GetMathPoint(), start->GetMathPoint(), end->GetMathPoint()}, number});
    }
  }
  // One triangle has no other to turn against; none at all means that the face is no polygon.
  if (facets.size() <= first + 1) return facets.size() > first;
  const VyrMathVector normal = static_cast<const VyrPlane*>(face.GetSurface()->GetBasicSurface())->GetNormal();
  bool turnsLeft = false, turnsRight = false;
  for (std::size_t i = first; i < facets.size(); ++i) {
    const auto& corners = facets[i].corners;
    const double turn = ((corners[1] - corners[0]) ^ (corners[2] - corners[0])) * normal;
    turnsLeft = turnsLeft || turn > 0, turnsRight = turnsRight || turn < 0;
  }
  // All triangles of the face are marked, not just those that turn the other way, since the rest
  // may reach over a hole as well.
  for (std::size_t i = first; i < facets.size(); ++i) facets[i].isLoose = turnsLeft && turnsRight;
  return true;
}

const VyrFacetTree* VyrFaceTree::GetFacets() const {
  if (!facets_ && isFaceted_) {
    std::vector<VyrFacetTree::Facet> facets;
    facets.reserve(faces_.size());
    // Stops at the first face that is no polygon. isFaceted_ then stays false, and later calls
    // return null without another look.
    for (int i = 0; isFaceted_ && i < GetNbFaces(); ++i) isFaceted_ = AddFacets(*faces_[i], i, facets);
    if (isFaceted_) facets_.emplace(std::move(facets));
  }
  return facets_ ? &*facets_ : nullptr;
}

int VyrFaceTree::GetFirstOnSurface(int i) const {
  if (firstOnSurface_.empty()) {
    std::unordered_map<const VyrSurface*, int> firsts;
    firstOnSurface_.reserve(faces_.size());
    for (int k = 0; k < GetNbFaces(); ++k) {
      // An entry that is there already is not overwritten, so the first face on each surface comes
      // back: surfaces A, B, A give 0, 1, 0.
      firstOnSurface_.push_back(firsts.try_emplace(faces_[k]->GetSurface(), k).first->second);
    }
  }
  return firstOnSurface_[i];
}

std::vector<int> VyrFaceTree::FindOnWay(const VyrMathPoint& point, const VyrMathDirection& direction,
                                        double reach) const {
  const VyrMathLine way(point, direction);
  std::vector<int> found;
  // A group too far away or off the line drops out with all its faces. The line runs both ways
  // from the point, so faces behind it are found too.
  tree_.Walk([&](const VyrMathBox& box) { return box.DistanceTo(point) <= reach && box.IsIntersecting(way); },
             [&](int i) { found.push_back(i); });
  std::sort(found.begin(), found.end());
  return found;
}

std::vector<int> VyrFaceTree::FindFacing(const VyrMathBox& box, double reach, double turn) const {
  constexpr int kMany = 32;  // fewer are looked at as fast themselves
  // Normals are made only when the reach is longer than the diagonal of all faces: for a box of 10
  // by 10 by 5 that is 15. Once made, they serve later calls with a shorter reach too.
  if (normals_.empty() && GetNbFaces() >= kMany && reach * reach > tree_.GetBox().GetSize().SquareNorm()) {
    std::vector<VyrMathBox> normals;
    normals.reserve(faces_.size());
    for (const VyrFace* const face : faces_) normals.push_back(VyrGetNormalBox(*face));
    normals_ = tree_.Arrange(normals);
  }
  std::vector<int> found;
  if (faces_.empty()) return found;
  VyrMathBox around = box;
  around.Inflate(faces_[0]->GetTolerance().GetResolution());
  const auto mayFace = [&](const VyrMathBox& group, int place) {
    if (group.SquareDistanceTo(around) > reach * reach) return false;
    if (normals_.empty()) return true;
    VyrMathBox room = around;
    if (turn > 0) {
      VyrMathBox whole = group;
      whole.AddInside(around);
      // A direction off by this sine strays by up to the sine times the way, and the way is at
      // most the diagonal of both boxes together: 0.1 and 20 give 2 of room.
      room.Inflate(turn * whole.GetSize().Norm());
    }
    return VyrMayFace(group, normals_[place], room);
  };
  tree_.Walk(mayFace, [&](int i) { found.push_back(i); });
  std::sort(found.begin(), found.end());
  return found;
}

std::shared_ptr<const VyrFaceTree> VyrFaceTree::Get(const VyrListPtrVyrFace& faces) {
  if (faces.Size() && !faces[1]->IsDeleted()) {
    for (const VyrUse& use : faces[1]->GetHolders()) {
      if (use.holder->GetTypeId() != VyrShell::kTypeId || use.holder->GetUses().Size() != faces.Size()) continue;
      int i = 0;
      bool isSame = true;
      // The list counts from 1, so i is raised before use. The order has to match too, since the
      // answers are face numbers in the caller's order.
      for (const VyrUse& own : use.holder->GetUses()) isSame = isSame && own.held == faces[++i];
      if (isSame) return Get(static_cast<const VyrShell&>(*use.holder));
    }
  }
  // No shell keeps this tree, so each such call makes a new one, held by the returned pointer
  // alone.
  return std::make_shared<VyrFaceTree>(std::vector<VyrFace*>(faces.begin(), faces.end()));
}
