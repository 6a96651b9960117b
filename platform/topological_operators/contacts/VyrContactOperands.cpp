/*
 * Holds the cells of two operands and narrows them down to what can touch, then answers questions
 * about places where they meet. Shells, faces and edges are added per operand. FindNearCells sifts
 * the faces by their boxes, pairs them and gathers the border edges of the paired ones.
 * BuildEdgeTrees has to come after that, because it boxes the edges gathered so far. The remaining
 * methods read this state: they tell which faces and edges of an operand surround a contact node,
 * whether two nodes lie across a face from each other, and which vertex, edge or face a point
 * belongs to.
 */
#include "VyrContactOperands.h"

#include <algorithm>
#include <array>
#include <memory>
#include <optional>
#include <utility>

#include "VyrAs.h"
#include "VyrCurveFoot.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrEdgesAt.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrFaceTree.h"
#include "VyrGeoViews.h"
#include "VyrLoop.h"
#include "VyrPCurve.h"
#include "VyrPieceTree.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrShellGaps.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"
#include "VyrWiden.h"

namespace {

VyrMathBox GetBoxOf(const VyrTopology* cell) {
  VyrMathBox box;
  cell->GetBoundingBox(box);
  return box;
}

// Sorting first is what lets unique drop the repeats, as it compares neighbours alone: {5, 2, 5}
// becomes {2, 5}. An empty list stays empty.
void SortOnce(std::vector<int>& numbers) {
  std::ranges::sort(numbers);
  numbers.erase(std::ranges::unique(numbers).begin(), numbers.end());
}

// Joined edges may end beside their vertex.
bool IsAtEnd(const VyrVertex& end, const VyrEdge& edge, const VyrMathPoint& point, double resolution) {
  // The vertex itself is the cheap test. Failing that, the curve is evaluated at the parameter the
  // vertex has on the edge, for either side, so that a curve stopping short of its vertex still
  // counts as ending there.
  if (end.GetMathPoint().DistanceTo(point) < resolution) return true;
  return std::ranges::any_of(std::array<short, 2>{1, -1}, [&](short side) {
    VyrCrvParam at;
    return end.GetParamOnEdge(&edge, at, side) && edge.GetCurve()->EvalPoint(at).DistanceTo(point) < resolution;
  });
}

using FacePairs = std::vector<std::pair<int, int>>;

// A face whose box meets so many others that most of them may be far from it.
constexpr int kMany = 64;

// The pieces of its surface tell which ones are.
class FacePieces {
public:
  explicit FacePieces(const VyrFace* face) : gap_(VyrFaceBorder::Get(face)->GetGap()), tree_(MakeView(face)) {}
  // The pieces cover the surface, but the edges may lie off it by up to the gap of the border.
  // Without adding the gap, a box that touches just an edge would be ruled out.
  bool MayMeet(const VyrMathBox& box, double room) { return tree_.MayMeet(box, room + gap_); }

private:
  static std::shared_ptr<const VyrGeoView> MakeView(const VyrFace* face) {
    const VyrSurLimits limits = VyrWiden(*face->GetSurface(), VyrFaceBorder::Get(face)->GetParamLimits());
    return VyrMakeView(face->GetSurface(), &limits);
  }

  double gap_;  // between the surface and the edges
  VyrPieceTree tree_;
};

// Drops pairs whose face in `own` occurs in at least kMany of them and whose partner's loose box
// is out of reach of that face's pieces. The two member pointers say which half of a pair belongs
// to `own`, so the same code serves both operands.
template <int FacePairs::value_type::*kOwn, int FacePairs::value_type::*kOther>
void DropFarPairs(const VyrFaceTree& own, const VyrFaceTree& other, double room, FacePairs& pairs) {
  // Counted before anything is erased, so the choice of large faces does not shift while pairs
  // disappear.
  std::vector<int> counts(own.GetNbFaces());
  for (const auto& pair : pairs) ++counts[pair.*kOwn];
  std::unordered_map<int, FacePieces> pieces;
  std::erase_if(pairs, [&](const auto& pair) {
    if (counts[pair.*kOwn] < kMany) return false;
    // Pieces are built when the first pair of a large face comes up and are kept for its other
    // pairs. A face with 63 pairs gets none, one with 64 does.
    FacePieces& large = pieces.try_emplace(pair.*kOwn, own.GetFace(pair.*kOwn)).first->second;
    return !large.MayMeet(other.GetFace(pair.*kOther)->GetLooseBox(), room);
  });
}

// The faces of a large shell near one face: whole regions of the shell are passed over at once.
std::vector<int> FindNear(const VyrFaceTree& shell, const VyrFace* face, double room) {
  // The walk starts with box tests alone. Once the face has met kMany others it is worth cutting
  // into pieces, and from then on whole regions are also tested against these.
  const VyrMathBox box = face->GetLooseBox();
  std::optional<FacePieces> pieces;
  std::vector<int> found;
  shell.GetTree().Walk(
      [&](const VyrMathBox& region) {
        return region.IsIntersecting(box, room) && (!pieces || pieces->MayMeet(region, room));
      },
      [&](int i) {
        found.push_back(i);
        // Equality rather than "at least" builds the pieces a single time, on the 64th face found.
        if (found.size() == kMany) pieces.emplace(face);
      });
  // Faces found before the pieces existed passed a box test alone, and later ones may have come in
  // with a larger region, so the whole list is tested again by the box of the single face.
  if (pieces) std::erase_if(found, [&](int i) { return !pieces->MayMeet(shell.GetFace(i)->GetLooseBox(), room); });
  return found;
}

// Picks the search by the proportion of the two sizes. The division is of integers: against 640
// faces, an operand of 9 or fewer is looked up face by face, one of 10 goes through the paired
// walk. A tree of fewer than 64 faces gives 0 and so is not treated as the large one. Pairs hold
// the number in `first` before the number in `second`, whichever loop made them.
FacePairs FindNearPairs(const VyrFaceTree& first, const VyrFaceTree& second, double room) {
  FacePairs pairs;
  if (second.GetNbFaces() < first.GetNbFaces() / kMany) {
    for (int j = 0; j < second.GetNbFaces(); ++j) {
      for (const int i : FindNear(first, second.GetFace(j), room)) pairs.emplace_back(i, j);
    }
  } else if (first.GetNbFaces() < second.GetNbFaces() / kMany) {
    for (int i = 0; i < first.GetNbFaces(); ++i) {
      for (const int j : FindNear(second, first.GetFace(i), room)) pairs.emplace_back(i, j);
    }
  } else {
    pairs = first.GetTree().FindPairs(second.GetTree(), room);
    DropFarPairs<&FacePairs::value_type::first, &FacePairs::value_type::second>(first, second, room, pairs);
    // The second pass counts what the first one left, so a face may have fallen below kMany by
    // then and be spared its pieces.
    DropFarPairs<&FacePairs::value_type::second, &FacePairs::value_type::first>(second, first, room, pairs);
  }
  return pairs;
}

// Of a face between two of its edges, beside a place on the second one.
double GetWidthAt(const VyrFace& face, const VyrEdge& edge, const VyrEdge& other, const VyrMathPoint& point) {
  // Searches along the curve the border has on this face, within the limits of the edge converted
  // to that curve. The edge must therefore bound the face.
  const auto findFoot = [&](const VyrEdge& border, const VyrMathPoint& place) {
    VyrPCurve* const pcurve = border.GetPCurve(&face);
    const VyrCrvLimits limits = border.GetCurve()->ConvertLimits(border.GetLimits(), pcurve);
    const double at = VyrFindNearest(*pcurve, place, limits);
    return pcurve->EvalPoint({at, pcurve});
  };
  // Goes from the point to its foot on `other`, and from there to the nearest place on `edge`. The
  // distance of these two feet is the width, so a point slightly off the edge does not distort it.
  const VyrMathPoint foot = findFoot(other, point);
  return findFoot(edge, foot).DistanceTo(foot);
}

// Between two places on its edges, whichever of them is asked for first.
double GetWidthBetween(const VyrFace& face, int k, const VyrContactNode& node, const VyrContactNode& other) {
  const VyrEdge &a = *node.sides[k].edge, &b = *other.sides[k].edge;
  // Measuring from one edge can give another width than measuring from the other. Taking the
  // larger of both makes the result the same when the nodes are swapped. Both sides need an edge.
  return std::max(GetWidthAt(face, a, b, other.point), GetWidthAt(face, b, a, node.point));
}

// What lies no farther apart than makes one place leaves no gap.
double MakeGap(double apart, double resolution) {
  // Distances up to kVyrOnePlace resolutions are capped at the resolution, so tests for "greater
  // than the resolution", as in GetGapsAt, do not take them for gaps. Smaller ones are kept: 0.4
  // of a resolution stays 0.4.
  return apart > kVyrOnePlace * resolution ? apart : std::min(apart, resolution);
}
}  // namespace

// Cells other than edges have no gap here and give 0. An edge must have a curve, which is why
// callers that walk edges skip those without one. The resolution is that of the cell, not that of
// the operands.
double VyrGetGapOf(const VyrCell* cell) {
  if (cell->GetDimension() != 1) return 0;
  return MakeGap(static_cast<const VyrEdge*>(cell)->GetCurve()->GetGap(), cell->GetTolerance().GetResolution());
}

double VyrGetWidestGapAround(const VyrFace* face) {
  return MakeGap(VyrFaceBorder::Get(face)->GetGap(), face->GetTolerance().GetResolution());
}

// Shells are kept whole and numbered in the order they come. Domains of another dimension are
// taken apart and their cells added one by one. `only` limits the faces that take part: null means
// no limit, while an empty list lets none through.
void VyrContactOperands::Add(int number, const VyrListPtrVyrDomain& domains, const VyrListPtrVyrFace* only) {
  Operand& operand = operands_[number];
  if (only) operand.only.emplace(only->begin(), only->end());
  for (VyrDomain* const domain : domains) {
    if (domain->GetDimension() == 2) {
      // emplace keeps the number of the first occurrence if a shell is given twice, which agrees
      // with FindSense preferring the first shell.
      operand.shellNumbers.emplace(domain, static_cast<int>(operand.shells.size()));
      operand.shells.push_back(domain);
      continue;
    }
    for (const VyrUse& use : domain->GetUses()) {
      Add(number, static_cast<VyrCell*>(use.held), use.sense == -1 ? -1 : 1);
    }
  }
}

// Takes an edge or a face. A cell that is added again is ignored and keeps the sense it had first,
// so the lists hold it once.
void VyrContactOperands::Add(int number, VyrCell* cell, short sense) {
  Operand& operand = operands_[number];
  if (!operand.senses.emplace(cell, sense).second) return;
  if (cell->GetDimension() == 1) return operand.edges.Append(static_cast<VyrEdge*>(cell));
  operand.faces.Append(static_cast<VyrFace*>(cell));
}

// The faces of both operands that may meet something of the other one. Only these are asked for more than a loose box.
void VyrContactOperands::SiftFaces() {
  std::vector<std::shared_ptr<const VyrFaceTree>> trees[2];
  std::vector<std::vector<int>> near[2];
  for (const int k : {0, 1}) {
    for (const VyrDomain* const shell : operands_[k].shells) {
      trees[k].push_back(VyrFaceTree::Get(static_cast<const VyrShell&>(*shell)));
    }
    if (operands_[k].faces.Size()) {
      trees[k].push_back(
          std::make_shared<VyrFaceTree>(std::vector<VyrFace*>(operands_[k].faces.begin(), operands_[k].faces.end())));
    }
    near[k].resize(trees[k].size());
  }
  const double room = VyrContactNodes::kReach * resolution_;
  for (std::size_t a = 0; a < trees[0].size(); ++a) {
    for (std::size_t b = 0; b < trees[1].size(); ++b) {
      for (const auto& [i, j] : FindNearPairs(*trees[0][a], *trees[1][b], room)) {
        near[0][a].push_back(i);
        near[1][b].push_back(j);
      }
    }
  }
  for (const int k : {0, 1}) {
    Operand& operand = operands_[k];
    // The faces given alone are already held by their own tree, so the list can be emptied and
    // refilled with those that were found near.
    operand.faces.RemoveAll();
    for (std::size_t a = 0; a < trees[k].size(); ++a) {
      // At this point the edges are those that were added by themselves. Border edges join them
      // later, in FindNearCells.
      for (const VyrEdge* const edge : operands_[1 - k].edges) {
        for (const int i : trees[k][a]->GetTree().Find(GetBoxOf(edge), room)) near[k][a].push_back(i);
      }
      // A face is near once for each partner that found it, so its number can occur many times.
      SortOnce(near[k][a]);
      for (const int i : near[k][a]) {
        VyrFace* const face = trees[k][a]->GetFace(i);
        if (!operand.only || operand.only->contains(face)) operand.faces.Append(face);
      }
    }
    // The same face may be held by two shells, or by a shell and the list of faces given alone.
    operand.faces.RemoveDuplicates();
  }
}

// Border edges take part only with faces that are near. Of a face that was given alone only those count that come near
// the other operand: it may be asked for each of many neighbours.
void VyrContactOperands::FindNearCells() {
  constexpr int kFewLoops = 4;  // of faces whose edges are all looked at faster than their borders
  SiftFaces();
  for (Operand& operand : operands_) {
    std::vector<VyrMathBox> boxes;
    for (const VyrFace* const face : operand.faces) {
      // That of a flat face is as tight.
      boxes.push_back(VyrAs<VyrPlane>(face->GetSurface()) ? face->GetLooseBox() : GetBoxOf(face));
    }
    operand.faceTree = VyrBoxTree(boxes);
  }
  // The tighter boxes allow the plain resolution here, where the sifting used kReach times as
  // much.
  facePairs_ = operands_[0].faceTree.FindPairs(operands_[1].faceTree, resolution_);
  std::vector<int> near[2];
  for (const auto& [i, j] : facePairs_) near[0].push_back(i), near[1].push_back(j);
  for (const int k : {0, 1}) {
    // Border edges come from the paired faces alone. A face that got through the sifting just
    // because of an edge of the other operand adds none of its own.
    Operand& operand = operands_[k];
    SortOnce(near[k]);
    const VyrMathBox reach = operands_[1 - k].faceTree.GetBox();
    for (const int i : near[k]) {
      const VyrFace* const face = operand.faces[i + 1];
      // Without shells, or with 5 loops and more, the border is asked for what lies near the box
      // of the other operand's faces. A face of a shell with up to 4 loops hands over its edges
      // unsearched.
      if (operand.shells.empty() || face->GetNbDomains() > kFewLoops) {
        const auto border = VyrFaceBorder::Get(face);
        for (const int use : border->FindUsesNear(reach, 2 * resolution_)) {
          // A use of the border may have no edge, and is passed over.
          if (VyrEdge* const edge = border->GetUses()[use].edge) operand.edges.Append(edge);
        }
        continue;
      }
      for (const VyrUse& loop : face->GetUses()) {
        for (const VyrUse& use : loop.held->GetUses()) {
          // A loop can also hold cells that are not edges, which the cast below must not meet.
          if (use.held->GetDimension() == 1) operand.edges.Append(static_cast<VyrEdge*>(use.held));
        }
      }
    }
    // Neighbouring faces hand in the edge they share twice.
    operand.edges.RemoveDuplicates();
  }
}

// Fills the edge boxes and their tree, and raises the operand's gap to the widest one found on its
// edges or at their ends. Boxes are appended to what is there, so this is meant to run once, when
// the edges are complete.
void VyrContactOperands::BuildEdgeTrees() {
  for (Operand& operand : operands_) {
    for (const VyrEdge* const edge : operand.edges) {
      // The box is stored before edges without a curve are skipped, which keeps the numbers in the
      // tree in step with the positions in the list.
      operand.edgeBoxes.push_back(GetBoxOf(edge));
      if (!edge->GetCurve()) continue;
      operand.gap = std::max(operand.gap, VyrGetGapOf(edge));
      // What was cut along a joint may end beside its vertex and have no gap of its own.
      for (const VyrVertex* const end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
        const VyrPointOnEdgeCurve* const own = end ? end->GetPointOnEdge(edge) : nullptr;
        const double apart = own ? own->GetMathPoint().DistanceTo(end->GetMathPoint()) : 0;
        operand.gap = std::max(operand.gap, MakeGap(apart, resolution_));
      }
    }
    operand.edgeTree = VyrBoxTree(operand.edgeBoxes);
  }
}

// Gives the sense the cell has in the operand, or 0 if it does not belong to it. A cell added by
// itself is answered first, regardless of `only`. Otherwise the first shell that holds it decides.
short VyrContactOperands::FindSense(int number, const VyrCell* cell) const {
  const Operand& operand = operands_[number];
  if (const auto alone = operand.senses.find(cell); alone != operand.senses.end()) return alone->second;
  if (operand.only && !operand.only->contains(cell)) return 0;
  // Asks the shorter list: a cell of a long history is held by hundreds of shells, and an operand may have as many.
  short sense = 1;
  if (cell->GetHolders().Size() >= static_cast<int>(operand.shells.size())) {
    const auto holds = [&](const VyrDomain* shell) { return shell->GetPosition(cell, &sense) != 0; };
    return std::ranges::any_of(operand.shells, holds) ? sense : 0;
  }
  // Takes the lowest number among the holders that are shells of this operand. With shells 5 and 2
  // holding the cell, 2 decides, just as when the shells are asked in order above, so the shortcut
  // does not change the answer. If none is a shell of the operand, `first` keeps the count of
  // shells and the result is 0.
  int first = static_cast<int>(operand.shells.size());
  for (const VyrUse& use : cell->GetHolders()) {
    const auto shell = operand.shellNumbers.find(use.holder);
    if (shell != operand.shellNumbers.end()) first = std::min(first, shell->second);
  }
  return first < static_cast<int>(operand.shells.size()) && operand.shells[first]->GetPosition(cell, &sense) ? sense
                                                                                                             : 0;
}

// The edge may bound faces outside the operand too; FindSense sorts these out. With `only` set,
// faces of the shells that are not listed are left out as well.
VyrListPtrVyrFace VyrContactOperands::GetFacesBeside(int number, const VyrEdge* edge) const {
  VyrListPtrVyrCell cells;
  edge->GetBoundedCells(nullptr, cells);
  VyrListPtrVyrFace faces;
  for (VyrCell* const cell : cells) {
    if (FindSense(number, cell)) faces.Append(static_cast<VyrFace*>(cell));
  }
  return faces;
}

VyrListPtrVyrFace VyrContactOperands::GetFacesAt(int number, VyrCell* edgeOrFace) const {
  if (edgeOrFace->GetDimension() == 2) return {static_cast<VyrFace*>(edgeOrFace)};
  return GetFacesBeside(number, static_cast<VyrEdge*>(edgeOrFace));
}

VyrListPtrVyrEdge VyrContactOperands::GetEdgesAround(int number, const VyrVertex& vertex) const {
  VyrListPtrVyrEdge edges;
  for (VyrEdge* const edge : VyrEdgesAt(vertex)) {
    // An edge added by itself has a sense of its own. One that merely borders faces of the operand
    // is recognized through them.
    const bool isOwn = FindSense(number, edge) || GetFacesBeside(number, edge).Size();
    if (isOwn && edge->GetCurve()) edges.Append(edge);
  }
  return edges;
}

// Within an edge this is that edge alone, at a corner the edges around it, and inside a face the
// list is empty.
VyrListPtrVyrEdge VyrContactOperands::GetEdgesAt(int number, const VyrContactNode& node) const {
  const VyrContactSide& side = node.sides[number];
  if (!side.vertex) return side.edge ? VyrListPtrVyrEdge{side.edge} : VyrListPtrVyrEdge();
  VyrListPtrVyrEdge edges = GetEdgesAround(number, *side.vertex);
  // Where the operand touches itself it has several corners there.
  for (const VyrContactSide& pass : node.passes) {
    if (pass.vertex) edges.Append(GetEdgesAround(number, *pass.vertex));
  }
  return edges;
}

VyrListPtrVyrEdge VyrContactOperands::GetGapsAt(int number, const VyrContactNode& node) const {
  VyrListPtrVyrEdge gaps;
  for (VyrEdge* const edge : GetEdgesAt(number, node)) {
    if (VyrGetGapOf(edge) > resolution_) gaps.Append(edge);
  }
  return gaps;
}

VyrListPtrVyrEdge VyrContactOperands::GetCommonGaps(int number, const VyrContactNode& node,
                                                    const VyrContactNode& other) const {
  const VyrListPtrVyrEdge there = GetGapsAt(number, other);
  VyrListPtrVyrEdge common;
  for (VyrEdge* const edge : GetGapsAt(number, node)) {
    if (there.Locate(edge)) common.Append(edge);
  }
  return common;
}

// The widest reading comes from the edges of this operand around the vertex, with the vertex's own
// point as reference, and goes through MakeGap so that mere inaccuracy does not count.
double VyrContactOperands::GetGapAround(int number, const VyrVertex& vertex) const {
  return MakeGap(VyrGetGapAround(vertex, GetEdgesAround(number, vertex), vertex.GetMathPoint()), resolution_);
}

// Two edges with gaps can cross over a longer stretch than their resolution suggests. Gives 0
// where no such reach applies: for cells that are not both edges, for gaps that together stay
// within kTightGap resolutions, where a tangent is missing, and for nearly parallel edges.
double VyrContactOperands::FindReachOfCrossing(const VyrCell* const (&cells)[2], const VyrMathPoint& point) const {
  if (cells[0]->GetDimension() != 1 || cells[1]->GetDimension() != 1) return 0;
  const double gap = VyrGetGapOf(cells[0]) + VyrGetGapOf(cells[1]);
  if (gap <= kTightGap * resolution_) return 0;
  VyrMathVector along[2];
  for (const int k : {0, 1}) {
    const auto& edge = static_cast<const VyrEdge&>(*cells[k]);
    if (!edge.GetTangent(VyrFindFootOn(edge, point), along[k])) return 0;
    along[k].Normalize();
  }
  // Both tangents have length 1, so the norm of their cross product is the sine of the angle
  // between them: 1 at a right angle, 0.5 at 30 degrees, 0 when parallel.
  const double sine = (along[0] ^ along[1]).Norm();
  return sine < kFlattestCrossing ? 0 : GetReachOfCrossing(gap, sine);
}

bool VyrContactOperands::LieAcrossFace(const VyrContactNode& node, const VyrContactNode& other,
                                       double narrowest) const {
  return LieAcrossFace(0, node, other, narrowest) || LieAcrossFace(1, node, other, narrowest);
}

// Gives a face of the operand that has both nodes on its border, within two different edges. Null
// if either node is at a corner, lacks an edge, or shares its edge with the other; corners are
// handled separately by LieAcrossFace.
const VyrFace* VyrContactOperands::FindFaceBetween(int k, const VyrContactNode& node,
                                                   const VyrContactNode& other) const {
  const VyrContactSide &a = node.sides[k], &b = other.sides[k];
  if (a.vertex || b.vertex || !a.edge || !b.edge || a.edge == b.edge) return nullptr;
  const VyrListPtrVyrFace beside = GetFacesBeside(k, b.edge);
  const auto common = std::ranges::find_if(beside, [&](const VyrFace* face) { return a.edge->IsBounding(face); });
  return common == beside.end() ? nullptr : *common;
}

// Tells whether the face goes on beyond the narrow place in both directions instead of running out
// in a tip. It is a bridge if the border does not close up on either way round from one edge to
// the other.
bool VyrContactOperands::IsBridgeBetween(int k, const VyrFace& face, const VyrEdge& edge, const VyrEdge& other) const {
  for (int i = 1; i <= face.GetNbDomains(); ++i) {
    const VyrDomain* const loop = face.GetDomain(i);
    const int from = loop->GetPosition(&edge), to = loop->GetPosition(&other);
    if (from && to) return !EndsBetween(k, *loop, from, to) && !EndsBetween(k, *loop, to, from);
  }
  // Edges in different loops are not connected by any border, so the face cannot end between them.
  return true;
}

namespace {
// The edge of a loop that ends at the vertex, 0 for none.
int FindEdgeBefore(const VyrVertex& vertex, const VyrDomain& loop) {
  for (int i = 1; i <= loop.GetNbCells(); ++i) {
    // The modulo leads from the last cell back to the first: in a loop of 4, position 4 is tested
    // together with 1. A loop of a single closed edge is tested against itself and gives 1.
    if (vertex.IsBounding(loop.GetCell(i)) && vertex.IsBounding(loop.GetCell(i % loop.GetNbCells() + 1))) return i;
  }
  return 0;
}
}  // namespace

// Same question as IsBridgeBetween, for nodes at two corners. The first face found that has both
// of them apart from each other decides; without such a face the answer is no. Both sides must
// have a vertex.
bool VyrContactOperands::AreCornersOfBridge(int k, const VyrContactSide& corner, const VyrContactSide& other) const {
  for (const VyrEdge* const edge : GetEdgesAround(k, *corner.vertex)) {
    for (const VyrFace* const face : GetFacesBeside(k, edge)) {
      if (!other.vertex->IsBounding(face) || !corner.IsCornerApartFrom(other, face)) continue;
      for (int i = 1; i <= face->GetNbDomains(); ++i) {
        const VyrDomain* const loop = face->GetDomain(i);
        const int from = FindEdgeBefore(*corner.vertex, *loop), to = FindEdgeBefore(*other.vertex, *loop);
        const auto getNext = [&](int position) { return position % loop->GetNbCells() + 1; };
        // EndsBetween leaves out the first and last edge of the way, so the ranges are widened by
        // one. In a loop of 6 with from = 1 and to = 3, the first call runs from 1 to 4 and
        // examines 2 and 3, the edges between the corners; the second runs from 3 over 6 to 2 and
        // examines 4, 5, 6 and 1.
        if (from && to) return !EndsBetween(k, *loop, from, getNext(to)) && !EndsBetween(k, *loop, to, getNext(from));
      }
      return true;
    }
  }
  return false;
}

// All that the border has on the way stays beside another part of it, and leads over to no other face.
bool VyrContactOperands::EndsBetween(int k, const VyrDomain& loop, int from, int to) const {
  constexpr double kShort = 3;  // in resolutions
  std::vector<const VyrEdge*> way;
  // Follows the loop forward and past its end: in a loop of 6, from 5 to 2 gives 5, 6, 1, 2. The
  // target is added after the loop, since the condition stops before it.
  for (int i = from; i != to; i = i % loop.GetNbCells() + 1)
    way.push_back(static_cast<const VyrEdge*>(loop.GetCell(i)));
  way.push_back(static_cast<const VyrEdge*>(loop.GetCell(to)));
  // The first and last edge are the sides of the narrow place and are not examined themselves, but
  // they do count as neighbours for those between. If the two follow each other directly nothing
  // is left to examine, and the face ends there.
  return std::all_of(way.begin() + 1, way.end() - 1, [&](const VyrEdge* edge) {
    // A very short edge with another face behind it is a way over to that face, not the end of a
    // tip.
    if (GetFacesBeside(k, edge).Size() > 1 && edge->GetLength() < kShort * resolution_) return false;
    VyrCrvParam middle;
    middle.SetParam(0.5, edge->GetLimits());
    // One place per edge, the middle of its limits, stands for the whole edge.
    const VyrMathPoint place = edge->GetCurve()->EvalPoint(middle);
    return std::ranges::any_of(way, [&](const VyrEdge* next) {
      return next != edge && VyrGetDistanceFrom(*next, place) <= kNarrowest * resolution_;
    });
  });
}

// The counterpart of LieAcrossFace for edges: the face between the nodes is narrow and does run
// out, in at least one operand.
bool VyrContactOperands::LieAcrossTip(const VyrContactNode& node, const VyrContactNode& other) const {
  return std::ranges::any_of(std::array{0, 1}, [&](int k) {
    const VyrFace* const face = FindFaceBetween(k, node, other);
    return face && GetWidthBetween(*face, k, node, other) <= kNarrowest * resolution_ &&
           !IsBridgeBetween(k, *face, *node.sides[k].edge, *other.sides[k].edge);
  });
}

bool VyrContactOperands::LieAcrossFace(int k, const VyrContactNode& node, const VyrContactNode& other,
                                       double narrowest) const {
  const VyrContactSide &a = node.sides[k], &b = other.sides[k];
  const double apart = node.point.DistanceTo(other.point);
  // Nodes this close are one place, with no face between them to lie across.
  if (apart <= resolution_) return false;
  if (a.vertex && b.vertex) return apart <= VyrContactNodes::kReach * resolution_ && AreCornersOfBridge(k, a, b);
  // One node at a corner and the other within an edge: the edge must belong to a face of that
  // corner without ending in it.
  if (a.vertex || b.vertex) return IsAcrossFrom(k, a.vertex ? a.vertex : b.vertex, a.vertex ? b.edge : a.edge);
  const VyrFace* const face = FindFaceBetween(k, node, other);
  if (!face) return false;
  const double width = GetWidthBetween(*face, k, node, other);
  // Narrow alone is no reason to refuse, as a thin bridge still separates its two sides. Narrow
  // and closing up means the nodes are in a tip.
  if (width <= narrowest * resolution_ && !IsBridgeBetween(k, *face, *a.edge, *b.edge)) return false;
  // Even where the face is wide enough the two edges may be converging, so each node's foot is
  // checked against the tip, given the width found there.
  return VyrIsAwayFromTip(*a.edge, *b.edge, VyrGetFootOn(*a.edge, node.point), width) &&
         VyrIsAwayFromTip(*a.edge, *b.edge, VyrGetFootOn(*b.edge, other.point), width);
}

bool VyrContactOperands::IsAcrossFrom(int number, const VyrVertex* corner, const VyrEdge* edge) const {
  const auto isBeside = [&](const VyrFace* face) { return corner->IsBounding(face); };
  // An edge that starts or ends at the corner touches it, so nothing lies across between them. A
  // missing edge gives no.
  return edge && !corner->IsBounding(edge) && std::ranges::any_of(GetFacesBeside(number, edge), isBeside);
}

bool VyrContactOperands::IsOnFreeBorder(const VyrContactNode& node) const {
  return IsOnFreeBorder(0, node) || IsOnFreeBorder(1, node);
}

bool VyrContactOperands::IsOnFreeBorder(int number, const VyrContactNode& node) const {
  // Fewer than two faces means the operand stops at this edge. That includes an edge without
  // faces; a node inside a face has no edges and gives no.
  return std::ranges::any_of(GetEdgesAt(number, node),
                             [&](const VyrEdge* edge) { return GetFacesBeside(number, edge).Size() < 2; });
}

// In a narrow corner a point can be on two edges at once though it is still some way from the
// vertex. Such a point is given to the vertex: it must be within kReach resolutions of it, and
// within one resolution of another edge there that bounds a common face with this one. Null if no
// end fits.
VyrVertex* VyrContactOperands::FindSharpCorner(const VyrEdge& edge, const VyrMathPoint& point) const {
  const auto isNear = [&](const VyrEdge& next) { return VyrGetDistanceFrom(next, point) < resolution_; };
  VyrVertex* ends[2];
  edge.GetVertices(ends[0], ends[1]);
  for (VyrVertex* const end : ends) {
    if (!end || end->GetMathPoint().DistanceTo(point) > VyrContactNodes::kReach * resolution_) continue;
    // The edge may belong to either operand, so both are tried; the one without faces beside it is
    // skipped.
    for (const int k : {0, 1}) {
      const VyrListPtrVyrFace faces = GetFacesBeside(k, &edge);
      if (!faces.Size()) continue;
      const VyrListPtrVyrEdge around = GetEdgesAround(k, *end);
      const bool isOnNext = std::ranges::any_of(around, [&](const VyrEdge* next) {
        const auto isBeside = [next](const VyrFace* face) { return next->IsBounding(face); };
        return next != &edge && std::ranges::any_of(faces, isBeside) && isNear(*next);
      });
      if (isOnNext) return end;
    }
  }
  return nullptr;
}

VyrContactSide VyrContactOperands::MakeSide(VyrEdge* edge, const VyrMathPoint& point, const VyrCrvParam& at) const {
  VyrContactSide side;
  side.edge = edge;
  side.onEdge = at;
  VyrVertex* ends[2];
  edge->GetVertices(ends[0], ends[1]);
  for (VyrVertex* const end : ends) {
    // If both ends of a very short edge fit, the second one wins. The search for a sharp corner is
    // left for when neither does.
    if (end && IsAtEnd(*end, *edge, point, kVyrOnePlace * resolution_)) side.vertex = end;
  }
  if (!side.vertex) side.vertex = FindSharpCorner(*edge, point);
  return side;
}

VyrContactSide VyrContactOperands::MakeSide(VyrFace* face, const VyrFacePlace& place, const VyrSurParam& at) const {
  VyrContactSide side;
  side.vertex = place.vertex;
  side.edge = place.edge;
  side.onEdge = place.onEdge;
  side.face = face;
  side.onFace = at;
  // The place was found within an edge, not at a corner. The point of the surface is then tested
  // in the same way as for an edge, so both kinds of side agree on the corner.
  if (side.edge && !side.vertex) side.vertex = FindSharpCorner(*side.edge, face->GetSurface()->EvalPoint(at));
  return side;
}

VyrContactSide VyrContactOperands::MakeSide(VyrFace* face, const VyrMathPoint& point) const {
  const VyrSurface& surface = *face->GetSurface();
  VyrSurParam at;
  if (!surface.GetParam(point, at)) {
    // Beyond the apex of a cone, which is the nearest place there.
    VyrListPtrVyrCell corners;
    face->GetAllCells(corners, 0);
    for (const VyrCell* const corner : corners) {
      const VyrMathPoint place = static_cast<const VyrVertex*>(corner)->GetMathPoint();
      // The parameters of a near corner replace those that could not be found for the point. If
      // several corners are within reach, the last one that gives parameters is used.
      if (place.DistanceTo(point) < VyrContactNodes::kReach * resolution_) surface.GetParam(place, at);
    }
  }
  return MakeSide(face, VyrLocateBesideGaps(face, at), at);
}

// The usual entry for a cell of either kind: a face finds the place by its surface parameters, an
// edge by the foot of the point on it.
VyrContactSide VyrContactOperands::MakeSide(VyrCell* edgeOrFace, const VyrMathPoint& point) const {
  if (edgeOrFace->GetDimension() == 2) return MakeSide(static_cast<VyrFace*>(edgeOrFace), point);
  auto* const edge = static_cast<VyrEdge*>(edgeOrFace);
  return MakeSide(edge, point, VyrFindFootOn(*edge, point));
}
