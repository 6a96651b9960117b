#include "VyrContactFinder.h"

#include <algorithm>
#include <array>
#include <memory>
#include <optional>

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCurveFoot.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrFaceTree.h"
#include "VyrGeoViews.h"
#include "VyrKroRunScope.h"
#include "VyrLyingLinks.h"
#include "VyrPCurve.h"
#include "VyrPieceTree.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrRef.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrWiden.h"

namespace {

VyrMathBox GetBoxOf(const VyrTopology* cell) {
  VyrMathBox box;
  cell->GetBoundingBox(box);
  return box;
}

void SortOnce(std::vector<int>& numbers) {
  std::ranges::sort(numbers);
  numbers.erase(std::ranges::unique(numbers).begin(), numbers.end());
}

// Joined edges may end beside their vertex.
bool IsAtEnd(const VyrVertex& end, const VyrEdge& edge, const VyrMathPoint& point, double resolution) {
  if (end.GetMathPoint().DistanceTo(point) < resolution) return true;
  return std::ranges::any_of(std::array<short, 2>{1, -1}, [&](short side) {
    VyrCrvParam at;
    return end.GetParamOnEdge(&edge, at, side) && edge.GetCurve()->EvalPoint(at).DistanceTo(point) < resolution;
  });
}

// Of two edges that leave a corner together, whether the first one is the nearer to an edge that runs there, too.
bool IsNearerEdge(const VyrCell& first, const VyrCell& second, const VyrCell& other, const VyrMathPoint& place) {
  if (&first == &second || std::max({first.GetDimension(), second.GetDimension(), other.GetDimension()}) > 1)
    return false;
  const VyrMathPoint there = VyrGetFootOn(static_cast<const VyrEdge&>(other), place);
  return VyrGetDistanceFrom(static_cast<const VyrEdge&>(first), there) <
         VyrGetDistanceFrom(static_cast<const VyrEdge&>(second), there);
}

using FacePairs = std::vector<std::pair<int, int>>;

// A face whose box meets so many others that most of them may be far from it.
constexpr int kMany = 64;

// The pieces of its surface tell which ones are.
class FacePieces {
public:
  explicit FacePieces(const VyrFace* face) : gap_(VyrFaceBorder::Get(face)->GetGap()), tree_(MakeView(face)) {}
  bool MayMeet(const VyrMathBox& box, double room) { return tree_.MayMeet(box, room + gap_); }

private:
  static std::shared_ptr<const VyrGeoView> MakeView(const VyrFace* face) {
    const VyrSurLimits limits = VyrWiden(*face->GetSurface(), VyrFaceBorder::Get(face)->GetParamLimits());
    return VyrMakeView(face->GetSurface(), &limits);
  }

  double gap_;  // between the surface and the edges
  VyrPieceTree tree_;
};

template <int FacePairs::value_type::*kOwn, int FacePairs::value_type::*kOther>
void DropFarPairs(const VyrFaceTree& own, const VyrFaceTree& other, double room, FacePairs& pairs) {
  std::vector<int> counts(own.GetNbFaces());
  for (const auto& pair : pairs) ++counts[pair.*kOwn];
  std::unordered_map<int, FacePieces> pieces;
  std::erase_if(pairs, [&](const auto& pair) {
    if (counts[pair.*kOwn] < kMany) return false;
    FacePieces& large = pieces.try_emplace(pair.*kOwn, own.GetFace(pair.*kOwn)).first->second;
    return !large.MayMeet(other.GetFace(pair.*kOther)->GetLooseBox(), room);
  });
}

// The faces of a large shell near one face: whole regions of the shell are passed over at once.
std::vector<int> FindNear(const VyrFaceTree& shell, const VyrFace* face, double room) {
  const VyrMathBox box = face->GetLooseBox();
  std::optional<FacePieces> pieces;
  std::vector<int> found;
  shell.GetTree().Walk(
      [&](const VyrMathBox& region) {
        return region.IsIntersecting(box, room) && (!pieces || pieces->MayMeet(region, room));
      },
      [&](int i) {
        found.push_back(i);
        if (found.size() == kMany) pieces.emplace(face);
      });
  if (pieces) std::erase_if(found, [&](int i) { return !pieces->MayMeet(shell.GetFace(i)->GetLooseBox(), room); });
  return found;
}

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
    DropFarPairs<&FacePairs::value_type::second, &FacePairs::value_type::first>(second, first, room, pairs);
  }
  return pairs;
}

}  // namespace

VyrContactFinder::VyrContactFinder(VyrBody* into, VyrSoftwareConfiguration* configuration)
    : into_(into),
      configuration_(configuration),
      resolution_(into->GetTolerance().GetResolution()),
      nodes_(resolution_) {}

void VyrContactFinder::SetOperand(int number, const VyrListPtrVyrDomain& domains, const VyrListPtrVyrFace* only) {
  Operand& operand = operands_[number];
  if (only) operand.only.emplace(only->begin(), only->end());
  for (VyrDomain* const domain : domains) {
    if (domain->GetDimension() == 2) {
      operand.shellNumbers.emplace(domain, static_cast<int>(operand.shells.size()));
      operand.shells.push_back(domain);
      continue;
    }
    for (const VyrUse& use : domain->GetUses()) {
      AddCell(number, static_cast<VyrCell*>(use.held), use.sense == -1 ? -1 : 1);
    }
  }
}

void VyrContactFinder::SetOperand(int number, VyrCell* edgeOrFace) {
  AddCell(number, edgeOrFace, 1);
}

void VyrContactFinder::AddCell(int number, VyrCell* cell, short sense) {
  Operand& operand = operands_[number];
  if (!operand.senses.emplace(cell, sense).second) return;
  if (cell->GetDimension() == 1) return operand.edges.Append(static_cast<VyrEdge*>(cell));
  operand.faces.Append(static_cast<VyrFace*>(cell));
}

short VyrContactFinder::FindSense(int number, const VyrCell* cell) const {
  const Operand& operand = operands_[number];
  if (const auto alone = operand.senses.find(cell); alone != operand.senses.end()) return alone->second;
  if (operand.only && !operand.only->contains(cell)) return 0;
  // Asks the shorter list: a cell of a long history is held by hundreds of shells, and an operand may have as many.
  short sense = 1;
  if (cell->GetHolders().Size() >= static_cast<int>(operand.shells.size())) {
    const auto holds = [&](const VyrDomain* shell) { return shell->GetPosition(cell, &sense) != 0; };
    return std::ranges::any_of(operand.shells, holds) ? sense : 0;
  }
  int first = static_cast<int>(operand.shells.size());
  for (const VyrUse& use : cell->GetHolders()) {
    const auto shell = operand.shellNumbers.find(use.holder);
    if (shell != operand.shellNumbers.end()) first = std::min(first, shell->second);
  }
  return first < static_cast<int>(operand.shells.size()) && operand.shells[first]->GetPosition(cell, &sense) ? sense
                                                                                                             : 0;
}

// The faces of both operands that may meet something of the other one. Only these are asked for more than a loose box.
void VyrContactFinder::SiftFaces() {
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
    operand.faces.RemoveAll();
    for (std::size_t a = 0; a < trees[k].size(); ++a) {
      for (const VyrEdge* const edge : operands_[1 - k].edges) {
        for (const int i : trees[k][a]->GetTree().Find(GetBoxOf(edge), room)) near[k][a].push_back(i);
      }
      SortOnce(near[k][a]);
      for (const int i : near[k][a]) {
        VyrFace* const face = trees[k][a]->GetFace(i);
        if (!operand.only || operand.only->contains(face)) operand.faces.Append(face);
      }
    }
    operand.faces.RemoveDuplicates();
  }
}

// Border edges take part only with faces that are near. Of a face that was given alone only those count that come near
// the other operand: it may be asked for each of many neighbours.
void VyrContactFinder::FindNearCells() {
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
  facePairs_ = operands_[0].faceTree.FindPairs(operands_[1].faceTree, resolution_);
  std::vector<int> near[2];
  for (const auto& [i, j] : facePairs_) near[0].push_back(i), near[1].push_back(j);
  for (const int k : {0, 1}) {
    Operand& operand = operands_[k];
    SortOnce(near[k]);
    const VyrMathBox reach = operands_[1 - k].faceTree.GetBox();
    for (const int i : near[k]) {
      const VyrFace* const face = operand.faces[i + 1];
      if (operand.shells.empty() || face->GetNbDomains() > kFewLoops) {
        const auto border = VyrFaceBorder::Get(face);
        for (const int use : border->FindUsesNear(reach, 2 * resolution_)) {
          if (VyrEdge* const edge = border->GetUses()[use].edge) operand.edges.Append(edge);
        }
        continue;
      }
      for (const VyrUse& loop : face->GetUses()) {
        for (const VyrUse& use : loop.held->GetUses()) {
          if (use.held->GetDimension() == 1) operand.edges.Append(static_cast<VyrEdge*>(use.held));
        }
      }
    }
    operand.edges.RemoveDuplicates();
  }
}

void VyrContactFinder::BuildEdgeTrees() {
  for (Operand& operand : operands_) {
    for (const VyrEdge* const edge : operand.edges) {
      operand.edgeBoxes.push_back(GetBoxOf(edge));
      if (!edge->GetCurve()) continue;
      operand.gap = std::max(operand.gap, edge->GetCurve()->GetGap());
      // What was cut along a joint may end beside its vertex and have no gap of its own.
      for (const VyrVertex* const end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
        const VyrPointOnEdgeCurve* const own = end ? end->GetPointOnEdge(edge) : nullptr;
        if (own) operand.gap = std::max(operand.gap, own->GetMathPoint().DistanceTo(end->GetMathPoint()));
      }
    }
    operand.edgeTree = VyrBoxTree(operand.edgeBoxes);
  }
}

void VyrContactFinder::Run() {
  const VyrKroRunScope run;
  std::vector<VyrRef<VyrCell>> kept;
  const VyrUnfinishedBody marker(into_->GetFactory());  // takes away what is not kept by then
  Find();
  for (const String& string : strings_) kept.insert(kept.end(), string.edges.begin(), string.edges.end());
  kept.insert(kept.end(), isolated_.begin(), isolated_.end());
}

void VyrContactFinder::Find() {
  FindNearCells();
  if (!FindBetweenFlatFaces()) {
    BuildEdgeTrees();
    if (operands_[0].faces.Size() || operands_[1].faces.Size()) {
      CrossEdges(0);
      CrossEdges(1);
      MakeNodesOfCrossings();
      nodes_.UniteCrossings();
      nodes_.UniteAcrossGaps();
      MakeNodesOfJoinedVertices();
      CrossSurfaces();
    } else {
      CrossWires();
    }
    CrossWireGaps();
    SplitClosedPieces();
    SplitPiecesAtNodes();
    // On joints pieces have nodes in common only when they are known to lie there.
    if (FollowEdgesBetweenEnds() || HasGaps()) SplitPiecesAtNodes();
    DropShortPieces();
    DropCrumbs();
    UniteInGaps();
    FollowGaps();
    LinkOpenEnds();
    UniteInGaps();
    DropOverlaps();
    DropDeadEnds();
    LayNodesBetweenCells();
  }
  MakeStrings();
  for (int i = 0; i < nodes_.Size(); ++i) {
    if (nodes_[i].uses == 0 && nodes_[i].main < 0 && nodes_[i].isPlace && !nodes_.IsBesideUsedOne(i))
      isolated_.Append(RequireVertex(i));
  }
  for (const auto& [faces, pieces] : rimPieces_) {
    VyrListPtrVyrEdge& rim = rims_.emplace_back();
    for (const int piece : pieces) {
      if (pieces_[piece].edge) rim.AppendIfAbsent(pieces_[piece].edge);
    }
  }
}

bool VyrContactFinder::FillBody() {
  Run();
  AddDomains();
  return !strings_.empty() || isolated_.Size();
}

// ---- Places

double VyrContactFinder::GetGapOf(const VyrCell* cell) {
  return cell->GetDimension() == 1 ? static_cast<const VyrEdge*>(cell)->GetCurve()->GetGap() : 0;
}

VyrVertex* VyrContactFinder::FindSharpCorner(const VyrEdge& edge, const VyrMathPoint& point) const {
  const auto isNear = [&](const VyrEdge& next) { return VyrGetDistanceFrom(next, point) < resolution_; };
  VyrVertex* ends[2];
  edge.GetVertices(ends[0], ends[1]);
  for (VyrVertex* const end : ends) {
    if (!end || end->GetMathPoint().DistanceTo(point) > VyrContactNodes::kReach * resolution_) continue;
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

VyrContactSide VyrContactFinder::MakeSide(VyrEdge* edge, const VyrMathPoint& point, const VyrCrvParam& at) const {
  VyrContactSide side;
  side.edge = edge;
  side.onEdge = at;
  VyrVertex* ends[2];
  edge->GetVertices(ends[0], ends[1]);
  for (VyrVertex* const end : ends) {
    if (end && IsAtEnd(*end, *edge, point, resolution_)) side.vertex = end;
  }
  if (!side.vertex) side.vertex = FindSharpCorner(*edge, point);
  return side;
}

VyrContactSide VyrContactFinder::MakeSide(VyrFace* face, const VyrFacePlace& place, const VyrSurParam& at) const {
  VyrContactSide side;
  side.vertex = place.vertex;
  side.edge = place.edge;
  side.onEdge = place.onEdge;
  side.face = face;
  side.onFace = at;
  if (side.edge && !side.vertex) side.vertex = FindSharpCorner(*side.edge, face->GetSurface()->EvalPoint(at));
  return side;
}

VyrContactSide VyrContactFinder::MakeSide(VyrFace* face, const VyrMathPoint& point) const {
  VyrSurParam at;
  face->GetSurface()->GetParam(point, at);
  return MakeSide(face, VyrLocateBesideGaps(face, at), at);
}

int VyrContactFinder::AddNodeOnFaces(const VyrMathPoint& point, VyrFace* first, VyrFace* second) {
  return nodes_.Add(point, MakeSide(first, point), MakeSide(second, point));
}

double VyrContactFinder::GetRoomAlong(const VyrEdge& edge, const VyrCell* other) const {
  const double gap = GetGapOf(&edge), across = GetGapOf(other);
  const double room = gap > resolution_ ? gap + resolution_ : kVyrAlongEdge * resolution_;
  return across > resolution_ ? room + across : room;
}

// On the face: over a gap both curves lie beside it.
bool VyrContactFinder::RunsAlongEdge(const Piece& piece, int number, const VyrEdge& edge, double room) const {
  VyrPCurve *const pcurve = piece.pcurves[number], *const border =
                                                       edge.GetPCurve(static_cast<VyrFace*>(piece.supports[number]));
  const VyrCrvLimits limits = edge.GetCurve()->ConvertLimits(edge.GetLimits(), border);
  return std::ranges::all_of(std::array{0.5, 0.25, 0.75}, [&](double ratio) {
    const VyrCrvParam at(std::lerp(piece.from, piece.to, ratio), piece.curve);
    const VyrMathPoint point =
        pcurve ? pcurve->EvalPoint(piece.curve->ConvertParam(at, pcurve)) : piece.curve->EvalPoint(at);
    const double foot = VyrFindNearest(*border, point, limits.GetLow().GetParam(), limits.GetHigh().GetParam());
    return border->EvalPoint({foot, border}).DistanceTo(point) < room;
  });
}

// What leads from one place of an edge to another one and never gets clear of it would leave a face without width.
VyrEdge* VyrContactFinder::FindEdgeAlong(int number, const Piece& piece, bool isStrict) const {
  if (piece.supports[number]->GetDimension() < 2) return nullptr;
  const VyrContactSide &start = nodes_[piece.nodes[0]].sides[number], &end = nodes_[piece.nodes[1]].sides[number];
  VyrListPtrVyrCell edges;
  if (start.vertex) {
    start.vertex->GetBoundedCells(nullptr, edges);
  } else if (start.edge) {
    edges.Append(start.edge);
  }
  // Around a joined corner curves end farther apart than beside the edge.
  double atCorners = 0;
  for (const VyrVertex* const corner : {start.vertex, end.vertex}) {
    if (corner && !isStrict && HasGaps()) atCorners = std::max(atCorners, GetGapAround(number, *corner));
  }
  for (VyrCell* const cell : edges) {
    if (cell->GetDimension() != 1 || !cell->IsBounding(piece.supports[number])) continue;
    auto* const edge = static_cast<VyrEdge*>(cell);
    if (!(end.vertex ? end.vertex->IsBounding(edge) : end.edge == edge)) continue;
    const double along = GetRoomAlong(*edge, piece.supports[1 - number]);
    const double room = isStrict ? resolution_ : std::max(along, atCorners + resolution_);
    if (RunsAlongEdge(piece, number, *edge, room)) return edge;
  }
  return nullptr;
}

VyrEdge* VyrContactFinder::FindEdgeBetween(const Piece& first, const Piece& second, int number) const {
  VyrCell *const own = first.supports[number], *const other = second.supports[number];
  if (own == other) return own->GetDimension() == 1 ? static_cast<VyrEdge*>(own) : nullptr;
  const VyrMathPoint middle = first.GetMiddle();
  const auto common = VyrFindCommonPlace({own, other}, middle, nodes_.GetReachAcross(GetWidestGap()));
  return common ? common->edge : nullptr;
}

double VyrContactFinder::GetGapBetween(const Piece& first, const Piece& second) const {
  double gap = 0;
  for (const int k : {0, 1}) {
    const VyrEdge* const edge = FindEdgeBetween(first, second, k);
    if (!edge && first.supports[k] != second.supports[k]) return 0;
    if (edge) gap = std::max(gap, edge->GetCurve()->GetGap());
  }
  return gap > resolution_ ? gap : 0;
}

VyrMathPoint VyrContactFinder::Piece::GetMiddle() const {
  VyrCrvEvalLocal local;
  curve->EvalAt(0.5 * (from + to), 0, local);
  return local.point;
}

VyrMathPoint VyrContactFinder::Piece::GetEnd(int node) const {
  return curve->EvalPoint({nodes[0] == node ? from : to, curve});
}

VyrWayInFace VyrContactFinder::Piece::GetWay(int number) const {
  const VyrCrvLimits limits({from, curve}, {to, curve});
  return {static_cast<VyrFace*>(supports[number]), pcurves[number], curve->ConvertLimits(limits, pcurves[number])};
}

void VyrContactFinder::LayAlongEdges(Piece& piece) const {
  for (const int k : {0, 1, 0}) {
    VyrEdge* const edge = FindEdgeAlong(k, piece, false);
    if (!edge) continue;
    // The sheets of a joined edge end apart: each at its own branch.
    if (piece.branches > 0 && GetGapOf(edge) > resolution_) piece.others[k].push_back(piece.GetWay(k));
    piece.supports[k] = edge;
  }
}

// One place in space between two nodes is one piece, however often it is found. What lies on an edge knows more, but
// faces that do not end there are noted, too. A piece no longer than a node is none: -1.
int VyrContactFinder::AddPiece(Piece piece) {
  const VyrMathPoint middle = piece.GetMiddle();
  if (piece.nodes[0] == piece.nodes[1] && nodes_.Covers(piece.nodes[0], middle)) return -1;
  LayAlongEdges(piece);
  if (IsPassedByEdge(piece, middle)) return -1;
  std::vector<int>& ofNodes = piecesBetween_[std::minmax(piece.nodes[0], piece.nodes[1])];
  const auto known = std::ranges::find_if(ofNodes, [&](int i) { return IsSame(pieces_[i], piece, middle); });
  if (known != ofNodes.end()) {
    Unite(pieces_[*known], piece, middle);
    return *known;
  }
  ofNodes.push_back(static_cast<int>(pieces_.size()));
  pieces_.push_back(piece);
  return ofNodes.back();
}

// Two nodes of an edge may lie beside one place of a branch. The edge leads from one to the other without it.
bool VyrContactFinder::IsPassedByEdge(const Piece& piece, const VyrMathPoint& middle) const {
  const auto measure = [&](double end) { return piece.curve->EvalPoint({end, piece.curve}).DistanceTo(middle); };
  const double length = measure(piece.from) + measure(piece.to);
  const VyrMathPoint &start = nodes_[piece.nodes[0]].point, &end = nodes_[piece.nodes[1]].point;
  return length < start.DistanceTo(end) / 2 && std::ranges::any_of(piece.supports, [&](const VyrCell* support) {
           if (support->GetDimension() != 1) return false;
           const auto& edge = static_cast<const VyrEdge&>(*support);
           return length < VyrGetFootOn(edge, start).DistanceTo(VyrGetFootOn(edge, end)) / 2;
         });
}

bool VyrContactFinder::IsSame(const Piece& known, const Piece& piece, const VyrMathPoint& middle) const {
  const double gap = GetGapBetween(known, piece);
  const double room = gap > 0 ? nodes_.GetRoomInGap(gap) : 2 * resolution_;
  VyrCrvParam at;
  // In a gap one may be longer than the other one, also past their common ends.
  const auto isBeside = [&] {
    const std::optional<double> foot = FindBeside(middle, known);
    return foot && known.curve->EvalPoint({*foot, known.curve}).DistanceTo(middle) < room;
  };
  return middle.DistanceTo(known.GetMiddle()) < room || (gap > 0 && isBeside()) ||
         (known.curve->GetParam(middle, at) && known.from < at.GetParam() && at.GetParam() < known.to);
}

void VyrContactFinder::Unite(Piece& known, const Piece& piece, const VyrMathPoint& middle) const {
  // Where a sheet reaches into the gap, it ends exactly where the other one passes.
  const bool isExact = known.branches < 0 && piece.branches > 0;
  known.branches = std::min(known.branches, piece.branches) < 0 ? -1 : known.branches + piece.branches;
  for (const int k : {0, 1}) {
    const bool isBetter = piece.supports[k]->GetDimension() < known.supports[k]->GetDimension() ||
                          IsNearerEdge(*piece.supports[k], *known.supports[k], *piece.supports[1 - k], middle);
    const Piece& other = isBetter ? known : piece;
    known.others[k].insert(known.others[k].end(), piece.others[k].begin(), piece.others[k].end());
    const bool areSheets = known.supports[k] != piece.supports[k] && known.supports[k]->GetDimension() == 2 &&
                           piece.supports[k]->GetDimension() == 2;
    VyrEdge* const between = areSheets ? FindEdgeBetween(known, piece, k) : nullptr;
    VyrEdge* const joint = between && GetGapOf(between) > resolution_ ? between : nullptr;
    if (joint) known.others[k].push_back(known.GetWay(k));
    if (other.supports[k]->GetDimension() == 2) known.others[k].push_back(other.GetWay(k));
    if (isBetter) known.supports[k] = piece.supports[k];
    if (joint) known.supports[k] = joint;
  }
  const auto isJoint = [&](const VyrCell* cell) { return GetGapOf(cell) > resolution_; };
  if (!isExact || std::ranges::none_of(known.supports, isJoint)) return;
  known.curve = piece.curve;
  known.from = piece.from;
  known.to = piece.to;
  std::ranges::copy(piece.nodes, known.nodes);
  std::ranges::copy(piece.pcurves, known.pcurves);
}
