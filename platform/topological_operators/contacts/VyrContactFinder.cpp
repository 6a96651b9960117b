#include "VyrContactFinder.h"

#include <array>
#include <optional>

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCurveFoot.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeCurveComputation.h"
#include "VyrEdgePassage.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrFaceTree.h"
#include "VyrFaceTrimmer.h"
#include "VyrFewList.h"
#include "VyrGeoFactory.h"
#include "VyrGeoViews.h"
#include "VyrIntersectionCrvCrv.h"
#include "VyrIntersectionCrvSur.h"
#include "VyrKroRunScope.h"
#include "VyrLyingLinks.h"
#include "VyrPCurve.h"
#include "VyrPieceTree.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrProjectionCrvSur.h"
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
  const auto findFoot = [](const VyrCell& cell, const VyrMathPoint& point) {
    const auto& edge = static_cast<const VyrEdge&>(cell);
    return edge.GetCurve()->EvalPoint(VyrFindFootOn(edge, point));
  };
  const VyrMathPoint there = findFoot(other, place);
  return findFoot(first, there).DistanceTo(there) < findFoot(second, there).DistanceTo(there);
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
  const auto isNear = [&](const VyrEdge& next) {
    return next.GetCurve()->EvalPoint(VyrFindFootOn(next, point)).DistanceTo(point) < resolution_;
  };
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
  for (VyrCell* const cell : edges) {
    if (cell->GetDimension() != 1 || !cell->IsBounding(piece.supports[number])) continue;
    auto* const edge = static_cast<VyrEdge*>(cell);
    if (!(end.vertex ? end.vertex->IsBounding(edge) : end.edge == edge)) continue;
    const double room = isStrict ? resolution_ : GetRoomAlong(*edge, piece.supports[1 - number]);
    if (RunsAlongEdge(piece, number, *edge, room)) return edge;
  }
  return nullptr;
}

VyrEdge* VyrContactFinder::FindEdgeBetween(const Piece& first, const Piece& second, int number) const {
  VyrCell *const own = first.supports[number], *const other = second.supports[number];
  if (own == other) return own->GetDimension() == 1 ? static_cast<VyrEdge*>(own) : nullptr;
  const VyrMathPoint middle = first.curve->EvalPoint({0.5 * (first.from + first.to), first.curve});
  const auto common = VyrFindCommonPlace({own, other}, middle, nodes_.GetReachAcross(operands_[number].gap));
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
  const auto getMiddle = [](const Piece& of) {
    VyrCrvEvalLocal local;
    of.curve->EvalAt(0.5 * (of.from + of.to), 0, local);
    return local.point;
  };
  const VyrMathPoint middle = getMiddle(piece);
  if (piece.nodes[0] == piece.nodes[1] && nodes_.Covers(piece.nodes[0], middle)) return -1;
  LayAlongEdges(piece);
  // Two nodes of an edge may lie beside one place of a branch. The edge leads from one to the other without it.
  const auto measure = [&](double end) { return piece.curve->EvalPoint({end, piece.curve}).DistanceTo(middle); };
  const double length = measure(piece.from) + measure(piece.to);
  const auto isPassed = [&](const VyrCell* support) {
    if (support->GetDimension() != 1) return false;
    const auto& edge = static_cast<const VyrEdge&>(*support);
    const auto getFoot = [&](int node) { return edge.GetCurve()->EvalPoint(VyrFindFootOn(edge, nodes_[node].point)); };
    return length < getFoot(piece.nodes[0]).DistanceTo(getFoot(piece.nodes[1])) / 2;
  };
  const double apart = nodes_[piece.nodes[0]].point.DistanceTo(nodes_[piece.nodes[1]].point);
  if (length < apart / 2 && std::ranges::any_of(piece.supports, isPassed)) return -1;
  std::vector<int>& ofNodes = piecesBetween_[std::minmax(piece.nodes[0], piece.nodes[1])];
  for (const int i : ofNodes) {
    VyrCrvParam at;
    Piece& known = pieces_[i];
    const double gap = GetGapBetween(known, piece);
    const double room = gap > 0 ? nodes_.GetRoomInGap(gap) : 2 * resolution_;
    const bool isSame = middle.DistanceTo(getMiddle(known)) < room ||
                        (known.curve->GetParam(middle, at) && known.from < at.GetParam() && at.GetParam() < known.to);
    if (!isSame) continue;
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
    if (isExact &&
        std::ranges::any_of(known.supports, [&](const VyrCell* cell) { return GetGapOf(cell) > resolution_; })) {
      known.curve = piece.curve;
      known.from = piece.from;
      known.to = piece.to;
      std::ranges::copy(piece.nodes, known.nodes);
      std::ranges::copy(piece.pcurves, known.pcurves);
    }
    return i;
  }
  ofNodes.push_back(static_cast<int>(pieces_.size()));
  pieces_.push_back(piece);
  return ofNodes.back();
}

// ---- Edges against faces

void VyrContactFinder::CrossEdges(int number) {
  const Operand &own = operands_[number], &other = operands_[1 - number];
  const std::vector<std::pair<int, int>> pairs = own.edgeTree.FindPairs(other.faceTree, resolution_);
  // What is found out about a face serves all edges that come near it, and lasts until the last one.
  struct Shared {
    std::unique_ptr<VyrIntersectionCrvSur> crossing;
    int left = 0;
  };
  std::vector<Shared> shared(other.faces.Size());
  for (const auto& [edge, face] : pairs) ++shared[face].left;
  for (const auto& [edge, face] : pairs) {
    VyrEdge* const one = own.edges[edge + 1];
    VyrFace* const crossed = other.faces[face + 1];
    if (!one->IsBounding(crossed)) {
      std::unique_ptr<VyrIntersectionCrvSur>& crossing = shared[face].crossing;
      CrossEdge(number, one, own.edgeBoxes[edge], crossed, crossing);
      const bool isJoined = one->GetCurve() && GetGapOf(one) > resolution_;
      // An edge on the surface crosses it nowhere.
      if (isJoined && crossing && !one->GetCurve()->GetPCurve(crossed->GetSurface()))
        CrossFarSides(number, one, crossed, *crossing);
    }
    if (--shared[face].left == 0) shared[face].crossing.reset();
  }
}

void VyrContactFinder::CrossEdge(int number, VyrEdge* edge, const VyrMathBox& box, VyrFace* face,
                                 std::unique_ptr<VyrIntersectionCrvSur>& crossing) {
  VyrEdgeCurve* const curve = edge->GetCurve();
  VyrSurface* const surface = face->GetSurface();
  if (!curve || !surface) return;
  const VyrCrvLimits limits = edge->GetLimits();
  if (curve->GetPCurve(surface)) return FollowStretch(number, edge, face, limits);

  if (!crossing) {
    VyrSurLimits around;
    face->GetParamLimits(around);
    crossing.reset(VyrCreateIntersection(into_->GetFactory(), configuration_, curve, surface));
    crossing->SetLimits(VyrWiden(*surface, around));
  }
  if (!crossing->MayMeet(box)) return;
  crossing->SetCurve(curve, limits);
  if (!crossing->HasSolution()) return;
  const VyrListPtrVyrFace beside = GetFacesBeside(number, edge);
  const VyrEdgePassage passage(edge, beside, surface);
  const auto addPlaces = [&](const std::vector<double>& places) {
    for (const double place : places) {
      const VyrCrvParam onCurve(place, curve);
      const VyrMathPoint point = curve->EvalPoint(onCurve);
      VyrSurParam at;
      surface->GetParam(point, at);
      AddCrossing(number, edge, face, onCurve, at, point);
    }
  };
  crossing->BeginningPoint();
  while (crossing->NextPoint()) {
    const VyrCrvParam onCurve = crossing->GetCurveParam();
    const VyrSurParam at = crossing->GetSurParam();
    if (beside.Size() && !passage.CrossesClearly(onCurve.GetParam(), at)) {
      addPlaces(passage.FindPlacesAround(onCurve.GetParam()));
    } else {
      AddCrossing(number, edge, face, onCurve, at, crossing->GetMathPoint(1));
    }
  }
  crossing->BeginningCurve();
  while (crossing->NextCurve()) {
    VyrCrvParam start, end;
    crossing->GetCurveParams(1, start, end);
    if (passage.OnlyPasses(start.GetParam(), end.GetParam())) {
      addPlaces(passage.FindPlaces(start.GetParam(), end.GetParam()));
    } else {
      FollowStretch(number, edge, face, {start, end});
    }
  }
}

namespace {

// Between two places of it.
bool RunsAlong(const VyrEdgeCurve& curve, double from, double to, const VyrSurface& surface, double reach) {
  return std::ranges::all_of(std::array{0.25, 0.5, 0.75}, [&](double ratio) {
    const VyrMathPoint point = curve.EvalPoint({std::lerp(from, to, ratio), &curve});
    VyrSurParam foot;
    surface.GetParam(point, foot);
    return surface.EvalPoint(foot).DistanceTo(point) < reach;
  });
}

}  // namespace

void VyrContactFinder::CrossFarSides(int number, VyrEdge* edge, VyrFace* face, VyrIntersectionCrvSur& crossing) {
  VyrEdgeCurve* const curve = edge->GetCurve();
  const double gap = curve->GetGap(), near = gap + VyrContactNodes::kReach * resolution_;
  // Those of the edge itself were found just before.
  const int end = static_cast<int>(crossings_.size());
  int first = end;
  while (first > 0 && crossings_[first - 1].edge == edge && crossings_[first - 1].face == face) --first;
  for (int i = 2; i <= curve->GetNbCurves(); ++i) {
    VyrCurve* const side = curve->GetCurve(i);
    crossing.SetCurve(side, curve->ConvertLimits(edge->GetLimits(), side));
    crossing.BeginningPoint();
    while (crossing.NextPoint()) {
      const VyrMathPoint point = crossing.GetMathPoint(1);
      const VyrCrvParam onCurve = curve->ConvertParam(crossing.GetCurveParam(), curve);
      const std::size_t count = crossings_.size();
      AddCrossing(number, edge, face, onCurve, crossing.GetSurParam(), point);
      for (int k = first; k < end && crossings_.size() > count; ++k) {
        const VyrContactSide &here = crossings_[k].sides[number], &there = crossings_.back().sides[number];
        const double apart = crossings_[k].point.DistanceTo(point);
        const bool isOnePlace = !here.vertex && !there.vertex && apart > near && apart < nodes_.GetReachAcross(gap) &&
                                RunsAlong(*curve, here.onEdge.GetParam(), onCurve.GetParam(), *face->GetSurface(), gap);
        if (isOnePlace) crossings_[k].passage = crossings_.back().passage = k;
      }
    }
  }
}

void VyrContactFinder::AddCrossing(int number, VyrEdge* edge, VyrFace* face, const VyrCrvParam& onCurve,
                                   const VyrSurParam& at, const VyrMathPoint& point) {
  const VyrFacePlace place = VyrLocateBesideGaps(face, at);
  if (place.position == 1) return;
  VyrContactSide sides[2];
  sides[number] = MakeSide(edge, point, onCurve);
  sides[1 - number] = MakeSide(face, place, at);
  double doubt = face->GetSurface()->EvalPoint(at).DistanceTo(point);
  if (place.position == 0 && !VyrFaceBorder::Get(face)->GetFlatBorder().IsInside({at.GetU(), at.GetV()})) {
    doubt += place.vertex ? place.vertex->GetMathPoint().DistanceTo(point)
                          : place.edge->GetCurve()->EvalPoint(place.onEdge).DistanceTo(point);
  }
  constexpr double kExact = 0.01;
  crossings_.push_back({number, edge, face, point, {sides[0], sides[1]}, doubt < kExact * resolution_ ? 0 : doubt});
}

void VyrContactFinder::UniteFar(int first, int second) {
  const int main = nodes_.GetMain(first), other = nodes_.GetMain(second);
  if (main == other) return;
  nodes_[main].reach = std::max(nodes_[main].reach, nodes_[main].point.DistanceTo(nodes_[other].point) + resolution_);
  nodes_.Unite(main, other);
}

bool VyrContactFinder::RunTogether(const VyrEdge& first, const VyrEdge& second, const VyrMathPoint& from,
                                   const VyrMathPoint& to) const {
  return std::ranges::all_of(std::array{0.25, 0.5, 0.75}, [&](double part) {
    const VyrMathPoint between = from + (to - from) * part;
    const VyrMathPoint foot = first.GetCurve()->EvalPoint(VyrFindFootOn(first, between));
    return foot.DistanceTo(second.GetCurve()->EvalPoint(VyrFindFootOn(second, between))) <= resolution_;
  });
}

int VyrContactFinder::FindCornerBefore(int node) const {
  const VyrContactNode& own = nodes_[node];
  if (own.sides[0].vertex || own.sides[1].vertex || !own.sides[0].edge || !own.sides[1].edge) return -1;
  constexpr double kFarthest = 50;  // in resolutions
  const auto leadsOnlyTo = [&](int corner) {
    return std::ranges::all_of(pieces_, [&](const Piece& piece) {
      const int ends[] = {nodes_.GetMain(piece.nodes[0]), nodes_.GetMain(piece.nodes[1])};
      return (ends[0] != node || ends[1] == corner) && (ends[1] != node || ends[0] == corner);
    });
  };
  for (const int k : {0, 1}) {
    const VyrEdge &edge = *own.sides[k].edge, &other = *own.sides[1 - k].edge;
    VyrVertex* ends[2];
    edge.GetVertices(ends[0], ends[1]);
    for (const VyrVertex* const end : ends) {
      if (!end) continue;
      for (const int corner : nodes_.FindOn(k, end)) {
        const VyrContactSide& there = nodes_[corner].sides[1 - k];
        const bool isOnOther = there.vertex ? there.vertex->IsBounding(&other) : there.edge == &other;
        const VyrMathPoint& point = nodes_[corner].point;
        if (nodes_[corner].main >= 0 || !isOnOther || point.DistanceTo(own.point) > kFarthest * resolution_) continue;
        if (RunTogether(edge, other, point, own.point) && leadsOnlyTo(corner)) return corner;
      }
    }
  }
  return -1;
}

void VyrContactFinder::MakeNodesOfCrossings() {
  std::ranges::stable_sort(crossings_, {}, &Crossing::doubt);
  std::map<std::pair<const VyrVertex*, const VyrFace*>, int> atPoles;  // only looked up
  std::map<int, int> passages;
  std::vector<int> nodes;
  for (const Crossing& it : crossings_) {
    const int node = nodes.emplace_back(nodes_.Add(it.point, it.sides[0], it.sides[1]));
    NoteOnSurfaces(it.operand, it.edge, it.face, node);
    if (it.passage >= 0) UniteFar(passages.emplace(it.passage, node).first->second, node);
    const VyrVertex* const vertex = it.sides[it.operand].vertex;
    if (vertex && IsAtPole(it.operand, it.edge, *vertex)) atPoles.emplace(std::pair(vertex, it.face), node);
  }
  for (int node = 0; node < nodes_.Size(); ++node) {
    if (nodes_[node].main >= 0) continue;
    if (const int corner = FindCornerBefore(node); corner >= 0) UniteFar(corner, node);
  }
  for (std::size_t i = 0; i < crossings_.size() && !atPoles.empty(); ++i) {
    const Crossing& it = crossings_[i];
    VyrVertex* ends[2];
    it.edge->GetVertices(ends[0], ends[1]);
    for (const VyrVertex* const end : ends) {
      const auto known = atPoles.find({end, it.face});
      if (known == atPoles.end() || !StaysOnFace(it, *end)) continue;
      const int pole = nodes_.GetMain(known->second), node = nodes_.GetMain(nodes[i]);
      if (pole == node) break;
      nodes_[pole].isCorner = true;
      UniteFar(pole, node);
      break;
    }
  }
}

// Of a surface beside the edge.
bool VyrContactFinder::IsAtPole(int number, const VyrEdge* edge, const VyrVertex& vertex) const {
  return std::ranges::any_of(GetFacesBeside(number, edge), [&](const VyrFace* face) {
    const VyrSurface& surface = *face->GetSurface();
    if (!surface.IsClosedU() && !surface.IsClosedV()) return false;
    VyrSurParam at;
    VyrMathVector du, dv;
    surface.GetParam(vertex.GetMathPoint(), at);
    surface.EvalFirstDerivatives(at, du, dv);
    return (surface.IsClosedU() && du.Norm() * surface.GetPeriod(1) < resolution_) ||
           (surface.IsClosedV() && dv.Norm() * surface.GetPeriod(2) < resolution_);
  });
}

bool VyrContactFinder::StaysOnFace(const Crossing& crossing, const VyrVertex& end) const {
  constexpr double kFarthest = 10;  // in resolutions
  if (end.GetMathPoint().DistanceTo(crossing.point) > kFarthest * resolution_) return false;
  VyrCrvParam at;
  if (!end.GetParamOnEdge(crossing.edge, at)) return false;
  const VyrEdgeCurve* const curve = crossing.edge->GetCurve();
  const double from = at.GetParam(), to = crossing.sides[crossing.operand].onEdge.GetParam();
  return RunsAlong(*curve, from, to, *crossing.face->GetSurface(), resolution_);
}

void VyrContactFinder::NoteOnSurfaces(int number, const VyrEdge* edge, const VyrFace* face, int node) {
  for (VyrFace* const neighbour : GetFacesBeside(number, edge)) {
    VyrSurface *const own = neighbour->GetSurface(), *const other = face->GetSurface();
    nodesOfSurfaces_[number == 0 ? Surfaces(own, other) : Surfaces(other, own)].push_back(node);
  }
}

VyrListPtrVyrFace VyrContactFinder::GetFacesBeside(int number, const VyrEdge* edge) const {
  VyrListPtrVyrCell cells;
  edge->GetBoundedCells(nullptr, cells);
  VyrListPtrVyrFace faces;
  for (VyrCell* const cell : cells) {
    if (FindSense(number, cell)) faces.Append(static_cast<VyrFace*>(cell));
  }
  return faces;
}

// Edge curves that hold the edge's curve and its images on the face's surface: more than one where it runs over a pole.
std::vector<VyrContactFinder::Tied> VyrContactFinder::TieToSurface(VyrEdge* edge, VyrFace* face,
                                                                   const VyrCrvLimits& limits, double gap) const {
  VyrEdgeCurve* const curve = edge->GetCurve();
  VyrSurface* const surface = face->GetSurface();
  if (VyrPCurve* const pcurve = curve->GetPCurve(surface)) return {{curve, pcurve, limits}};
  VyrSurLimits around;
  face->GetParamLimits(around);
  const std::unique_ptr<VyrProjectionCrvSur> image(
      VyrCreateProjection(into_->GetFactory(), configuration_, curve, limits, surface, VyrWiden(*surface, around)));
  image->SetLayDownMode(gap == 0);
  std::vector<Tied> all;
  image->BeginningCurve();
  while (image->NextCurve()) {
    VyrPCurve* const pcurve = image->GetPCurve();
    const std::unique_ptr<VyrEdgeCurveComputation> tie(
        VyrCreateEdgeCurveComputation(into_->GetFactory(), configuration_, curve, pcurve));
    VyrCrvParam from, to;
    image->GetCurveParams(1, from, to);
    const VyrCrvLimits whole = pcurve->GetLimits();
    tie->SetLimits(from, to, whole.GetLow(), whole.GetHigh());
    tie->SetTolerance(2 * resolution_ + gap);
    tie->Run();
    if (VyrEdgeCurve* const tied = tie->GetEdgeCurve()) all.push_back({tied, pcurve, {from, to}});
  }
  return all;
}

void VyrContactFinder::FollowStretch(int number, VyrEdge* edge, VyrFace* face, const VyrCrvLimits& limits) {
  lying_[{edge, face->GetSurface()}].push_back(limits);
  for (const Tied& tied : TieToSurface(edge, face, limits)) FollowTied(number, edge, face, tied);
}

void VyrContactFinder::FollowTied(int number, VyrEdge* edge, VyrFace* face, const Tied& tied) {
  VyrEdgeCurve* const curve = tied.curve;
  VyrPCurve* const pcurve = tied.pcurve;
  // Faces of the edge that share the other one's surface coincide with it beside the edge.
  VyrPCurve* ownPCurve = nullptr;
  VyrFewList<VyrFace*, 2> coplanar;
  for (VyrFace* const neighbour : GetFacesBeside(number, edge)) {
    if (!ownPCurve) ownPCurve = edge->GetPCurve(neighbour);
    VyrSurface* const own = neighbour->GetSurface();
    if (own == face->GetSurface() || own->IsSameSurface(face->GetSurface())) coplanar.push_back(neighbour);
  }

  const VyrCrvParam start = curve->ConvertParam(tied.limits.GetLow(), pcurve),
                    end = curve->ConvertParam(tied.limits.GetHigh(), pcurve);
  std::vector<VyrFaceTrimmer::Stop> touches;
  const auto addNode = [&](const VyrFaceTrimmer::Stop& stop) {
    const VyrCrvParam at(stop.at, pcurve);
    const VyrMathPoint point = pcurve->EvalPoint(at);
    VyrContactSide sides[2];
    sides[number] = MakeSide(edge, point, curve->ConvertParam(at, edge->GetCurve()));
    sides[1 - number] = MakeSide(face, stop.place, pcurve->EvalSurParam(at));
    const int node = nodes_.Add(point, sides[0], sides[1]);
    NoteOnSurfaces(number, edge, face, node);
    return node;
  };
  const VyrCrvLimits whole = edge->GetLimits();
  const bool isPart[] = {tied.limits.GetLow().GetParam() > whole.GetLow().GetParam(),
                         tied.limits.GetHigh().GetParam() < whole.GetHigh().GetParam()};
  VyrFaceTrimmer trimmer(face);
  trimmer.LoosenEnds(isPart[0], isPart[1]);
  if (isPart[0] || isPart[1]) trimmer.SetWhole(curve);
  for (const VyrFaceTrimmer::Piece& part : trimmer.Trim(pcurve, start.GetParam(), end.GetParam(), &touches)) {
    if (part.position == 1) continue;
    Piece piece{curve, 0, 0, {addNode(part.start), addNode(part.end)}, {}, {}};
    piece.from = curve->ConvertParam({part.start.at, pcurve}, curve).GetParam();
    piece.to = curve->ConvertParam({part.end.at, pcurve}, curve).GetParam();
    if (piece.from > piece.to) {
      std::swap(piece.from, piece.to);
      std::swap(piece.nodes[0], piece.nodes[1]);
    }
    piece.supports[number] = edge;
    piece.supports[1 - number] = part.along ? static_cast<VyrCell*>(part.along) : face;
    piece.pcurves[number] = ownPCurve;
    piece.pcurves[1 - number] = pcurve;
    const int found = static_cast<int>(pieces_.size());
    AddPiece(piece);
    for (VyrFace* const own : coplanar) {
      if (part.position == 1 || (part.along && !AreOnOneSide(*edge, *own, *part.along, *face))) continue;
      VyrFace *const first = number == 0 ? own : face, *const second = number == 0 ? face : own;
      NoteCoincidence(first, second);
      if (found == static_cast<int>(pieces_.size())) continue;
      rimPieces_[{static_cast<int>(first->GetTag()), static_cast<int>(second->GetTag())}].push_back(found);
    }
  }
  for (const VyrFaceTrimmer::Stop& touch : touches) addNode(touch);
}

std::optional<VyrMathVector> VyrContactFinder::FindWayInto(const VyrFace& face, const VyrEdge& border,
                                                           const VyrMathPoint& point) {
  const short side = border.GetSideInFace(&face);
  VyrSurParam at;
  VyrMathVector normal, along;
  if (std::abs(side) != 1 || !face.GetSurface()->GetParam(point, at) || !face.EvalNormal(at, normal)) return {};
  if (!border.GetTangent(VyrFindFootOn(border, point), along)) return {};
  return (normal ^ along) * side;
}

// Of two edges that run together, each on the border of a face: whether the faces lie beside them the same way.
bool VyrContactFinder::AreOnOneSide(const VyrEdge& edge, const VyrFace& face, const VyrEdge& other,
                                    const VyrFace& otherFace) {
  VyrCrvParam middle;
  middle.SetParam(0.5, edge.GetLimits());
  const VyrMathPoint point = edge.GetCurve()->EvalPoint(middle);
  const std::optional<VyrMathVector> own = FindWayInto(face, edge, point), there = FindWayInto(otherFace, other, point);
  return !own || !there || *own * *there > 0;
}

// Faces on one surface lie on each other: the first one on the second one, with the relative sense.
void VyrContactFinder::NoteCoincidence(VyrFace* first, VyrFace* second) const {
  VyrSurParam inner, at;
  VyrMathVector own, other;
  if (!first->GetInnerParam(inner) || !first->EvalNormal(inner, own)) return;
  second->GetSurface()->GetParam(first->GetSurface()->EvalPoint(inner), at);
  if (!second->EvalNormal(at, other)) return;
  VyrLyingLink link;
  link.cell = first;
  link.support = second;
  link.side = own * other > 0 ? 1 : -1;
  first->GetLyingLinks().Add(link);
}

// ---- Wires against wires

void VyrContactFinder::CrossWires() {
  const auto isShared = [&](int i) { return operands_[0].edges[i + 1] == operands_[1].edges[i + 1]; };
  for (const auto& [i, j] : operands_[0].edgeTree.FindPairs(operands_[1].edgeTree, resolution_)) {
    if (j < i && isShared(i) && isShared(j)) continue;  // met already, the other way round
    VyrEdge *const first = operands_[0].edges[i + 1], *const second = operands_[1].edges[j + 1];
    if (first != second && first->GetCurve() && second->GetCurve()) CrossWireEdges(first, second);
  }
}

// A face of the common shell on whose surface both edges have a p-curve.
VyrFace* VyrContactFinder::FindCommonFace(VyrEdge* first, VyrEdge* second, VyrPCurve*& onFirst,
                                          VyrPCurve*& onSecond) const {
  for (VyrFace* const face : commonFaces_) {
    onFirst = first->GetCurve()->GetPCurve(face->GetSurface());
    onSecond = onFirst ? second->GetCurve()->GetPCurve(face->GetSurface()) : nullptr;
    if (onSecond) return face;
  }
  return nullptr;
}

// Edges that leave a common vertex the same way are met once more where they part.
bool VyrContactFinder::IsContactOfSharedVertex(VyrEdge* const (&edges)[2], const VyrMathPoint& point) const {
  return std::ranges::any_of(std::array{edges[0]->GetStartVertex(), edges[0]->GetEndVertex()}, [&](VyrVertex* vertex) {
    return vertex && vertex->IsBounding(edges[1]) && RunTogether(*edges[0], *edges[1], vertex->GetMathPoint(), point);
  });
}

void VyrContactFinder::CrossWireEdges(VyrEdge* first, VyrEdge* second) {
  VyrEdge* const edges[2] = {first, second};
  VyrEdgeCurve* const curves[2] = {first->GetCurve(), second->GetCurve()};
  VyrPCurve* pcurves[2] = {nullptr, nullptr};
  VyrFace* const face = FindCommonFace(first, second, pcurves[0], pcurves[1]);
  VyrCurve* used[2];
  VyrCrvLimits limits[2];
  for (const int k : {0, 1}) {
    used[k] = face ? static_cast<VyrCurve*>(pcurves[k]) : curves[k];
    limits[k] = curves[k]->ConvertLimits(edges[k]->GetLimits(), used[k]);
  }
  const auto addNode = [&](const VyrCrvParam(&at)[2], bool endsStretch) {
    const VyrMathPoint point = used[0]->EvalPoint(at[0]);
    VyrContactSide sides[2];
    for (const int k : {0, 1}) sides[k] = MakeSide(edges[k], point, curves[k]->ConvertParam(at[k], curves[k]));
    if (ignoresShared_ && !endsStretch &&
        (sides[0].vertex ? sides[0].vertex == sides[1].vertex : IsContactOfSharedVertex(edges, point))) {
      return -1;
    }
    const int node = nodes_.Add(point, sides[0], sides[1]);
    if (face && linksToFaces_) commonFaceOf_[node] = face;
    return node;
  };

  const std::unique_ptr<VyrIntersectionCrvCrv> crossing(
      VyrCreateIntersection(into_->GetFactory(), configuration_, used[0], used[1]));
  for (const int k : {0, 1}) crossing->SetLimits(limits[k], k + 1);
  crossing->Run();
  crossing->BeginningPoint();
  while (crossing->NextPoint()) addNode({crossing->GetCurveParam(1), crossing->GetCurveParam(2)}, false);
  crossing->BeginningCurve();
  while (crossing->NextCurve()) {
    VyrCrvParam from[2], to[2];
    for (const int k : {0, 1}) crossing->GetCurveParams(k + 1, from[k], to[k]);
    const std::unique_ptr<VyrEdgeCurveComputation> tie(
        VyrCreateEdgeCurveComputation(into_->GetFactory(), configuration_, curves[0], curves[1]));
    tie->SetLimits(curves[0]->ConvertParam(from[0], curves[0]), curves[0]->ConvertParam(to[0], curves[0]),
                   curves[1]->ConvertParam(from[1], curves[1]), curves[1]->ConvertParam(to[1], curves[1]));
    tie->SetTolerance(2 * resolution_);
    tie->Run();
    VyrEdgeCurve* const common = tie->GetEdgeCurve();
    const bool isKept = common && keepsStretches_;
    const int start = addNode(from, isKept), end = addNode(to, isKept);
    if (!common || start < 0 || end < 0) continue;
    Piece piece{common,
                common->ConvertParam(from[0], common).GetParam(),
                common->ConvertParam(to[0], common).GetParam(),
                {start, end},
                {first, second},
                {}};
    if (piece.from > piece.to) {
      std::swap(piece.from, piece.to);
      std::swap(piece.nodes[0], piece.nodes[1]);
    }
    AddPiece(piece);
  }
}
