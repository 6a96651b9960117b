/*
 * Clips the branches of two operands to their sheets where joined edges have a gap above the
 * resolution, and closes the missing stretches with pieces along those edges. GapParting turns
 * spans into shorter spans and records what lies between them in waysInGaps_; FollowGaps then adds
 * ways guessed from the nodes on each such edge and makes pieces of them through FollowJoint and
 * MakePieceInGap. The later methods pair up open ends, cut or unite them, and drop pieces that
 * lead nowhere or part nothing. They share pieces_ and nodes_, and much hangs on how many pieces
 * meet at a node. Pieces are marked dropped here rather than erased, so piece numbers held in
 * PiecesByPlace and OpenPair stay valid.
 */
#include <algorithm>
#include <array>
#include <numeric>

#include "VyrContactFinder.h"
#include "VyrCurveFoot.h"
#include "VyrCurveLength.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrFaceTrimmer.h"
#include "VyrPCurve.h"
#include "VyrSurface.h"
#include "VyrVertex.h"

// Joined sheets end on either side of a gap. A branch lies on a sheet only as far as the sheet's own border; from there
// to where it comes back or crosses the joined edge, that edge takes its place.

class VyrContactFinder::GapParting {
public:
  // Keeps references to the finder, the branch and the array beneath, so these must outlive the
  // object. PartAtGaps uses it as a temporary within one call.
  GapParting(VyrContactFinder& finder, const Branch& branch, int number, const Beneath (&beneath)[2])
      : finder_(finder), branch_(branch), number_(number), beneath_(beneath), pcurve_(branch.pcurves[number]) {}

  // A span that runs in the gap all the way is passed on whole, since trimming it against the
  // border would tear it into scraps wherever it touches the sheet. The result is moved out of
  // inside_ at the end, so an object is good for one run.
  std::vector<Span> Run(const std::vector<Span>& spans) {
    for (const Span& span : spans) {
      if (beneath_[number_].isInside && StaysInGap(span)) {
        inside_.push_back(span);
      } else {
        Part(span);
      }
    }
    return std::move(inside_);
  }

private:
  using Piece = VyrFaceTrimmer::Piece;

  // Takes the span by value because DropPartsAtCorners moves its ends. Example: a span from 0 to 9
  // with parts inside 0-3, outside 3-5 and inside 5-9 gives two spans, 0-3 and 5-9, and one way
  // from the node at 3 to the node at 5.
  void Part(Span span) {
    const auto isInside = [&](const Piece& part) { return IsInside(part); };
    // This ends a run at parts along an edge as well, even those that isInside accepts, so a run
    // never mixes the two kinds.
    const auto isOther = [](const Piece& part) { return part.position != -1; };
    std::vector<Piece> parts = VyrFaceTrimmer(beneath_[number_].face)
                                   .KeepInside()
                                   .EndOnBorder()
                                   .Trim(pcurve_, GetParam(span.start), GetParam(span.end));
    DropPartsAtCorners(span, parts);
    // If no part is inside but both ends lie in gaps, the loop below does not run, last stays at
    // the span's start and the final AddWay records the whole span as one way.
    const auto first = std::ranges::find_if(parts, isInside);
    // Too short a way for a part of its own: only between places in gaps another edge may take its place.
    if (first == parts.end() && !(IsInGap(span.start) && IsInGap(span.end))) return inside_.push_back(span);
    Stop last = span.start;
    for (auto from = first; from != parts.end();) {
      // Each edge along which it runs has a piece of its own.
      const auto to = from->along ? from + 1 : std::find_if(from, parts.end(), isOther);
      // The run is [from, to), so (to - 1)->end is where it leaves the sheet. What lies between to
      // and next is off the sheet and becomes the next way.
      const auto next = std::find_if(to, parts.end(), isInside);
      // The first start and the last end try to keep the span's own nodes, so that neighbouring
      // spans stay connected. Stops in between have no node yet and get one from MakeStop.
      const Stop start = from == first ? MoveStop(span.start, from->start) : MakeStop(from->start);
      const Stop end = next == parts.end() ? MoveStop(span.end, (to - 1)->end) : MakeStop((to - 1)->end);
      inside_.push_back({start, end, !from->along && beneath_[1 - number_].isInside});
      // For the first run this does nothing if MoveStop kept the node; if it made another one, the
      // way ties the span's old node to the new start.
      AddWay(last, start);
      last = end;
      from = next;
    }
    AddWay(last, span.end);
  }

  // Past a joined corner a part no longer than the gap there leads to no other place.
  void DropPartsAtCorners(Span& span, std::vector<Piece>& parts) const {
    const auto isInside = [&](const Piece& part) { return IsInside(part); };
    const auto isAt = [&](const Stop& known, const Piece& part) {
      return finder_.nodes_[known.node].isCorner && Reaches(known, part.start) && Reaches(known, part.end);
    };
    // With a single part left nothing is dropped here, so a short span between two corners does
    // not vanish at both ends. The size is asked again for the far end, after the near one may
    // have been erased.
    if (const auto part = std::ranges::find_if(parts, isInside);
        parts.size() > 1 && part != parts.end() && isAt(span.start, *part)) {
      // The span keeps its node but now starts where the dropped part ended, so a way from here
      // begins at the right point of the branch. Parts before the dropped one go with it.
      span.start.at = GetParamOnBranch(part->end.at);
      parts.erase(parts.begin(), part + 1);
    }
    if (const auto part = std::find_if(parts.rbegin(), parts.rend(), isInside);
        parts.size() > 1 && part != parts.rend() && isAt(span.end, *part)) {
      span.end.at = GetParamOnBranch(part->start.at);
      // base() of a reverse iterator points one past its element, so base() - 1 is the found part
      // itself.
      parts.erase(part.base() - 1, parts.end());
    }
  }

  // ---- Questions
  bool IsSound(const VyrEdge* edge) const { return edge && edge->GetCurve()->GetGap() <= finder_.resolution_; }
  // Along an edge without a gap the branch has a piece, too.
  bool IsInside(const Piece& part) const { return part.position == -1 || IsSound(part.along); }
  bool IsInGap(const Stop& stop) const { return finder_.GetGapsAt(number_, stop.node).Size() != 0; }
  // The two parameters belong to different curves, known.at to the branch and stop.at to its curve
  // on this face, so they are compared as points in space.
  bool Reaches(const Stop& known, const VyrFaceTrimmer::Stop& stop) const {
    return branch_.GetPoint(known.at).DistanceTo(pcurve_->EvalPoint({stop.at, pcurve_})) < finder_.GetReach(known.node);
  }
  // Within the gap all the way, however often it comes back to the sheet.
  bool StaysInGap(const Span& span) const {
    // A piece made up just for the question to FindEdgeAlong; it is not entered in pieces_.
    const VyrContactFinder::Piece whole{branch_.curve,
                                        span.start.at,
                                        span.end.at,
                                        {span.start.node, span.end.node},
                                        {beneath_[0].face, beneath_[1].face},
                                        {branch_.pcurves[0], branch_.pcurves[1]}};
    const VyrEdge* const edge = finder_.FindEdgeAlong(number_, whole, false);
    return edge && !IsSound(edge);
  }

  // ---- Places
  double GetParam(const Stop& stop) const {
    // Spans and nodes count along the branch curve, the trimmer along pcurve_. GetParam and
    // GetParamOnBranch are the two directions of this change, and a parameter must go through one
    // of them before it is used on the other curve.
    return branch_.curve->ConvertParam({stop.at, branch_.curve}, pcurve_).GetParam();
  }
  double GetParamOnBranch(double at) const {
    return branch_.curve->ConvertParam({at, pcurve_}, branch_.curve).GetParam();
  }
  Stop MakeStop(const VyrFaceTrimmer::Stop& stop) {
    const double at = GetParamOnBranch(stop.at);
    return {at, finder_.AddNodeOnFaces(branch_.GetPoint(at), beneath_[0].face, beneath_[1].face)};
  }
  // A node in the gap stands for what ends on the sheets around, unless it is an edge of the other operand whose faces
  // have come to the gap a way before.
  Stop MoveStop(const Stop& known, const VyrFaceTrimmer::Stop& stop) {
    // Cases in order: the same edge without a gap keeps the stop untouched; a stop out of the
    // node's reach gets a new node; otherwise the node may stay while the parameter moves to the
    // border.
    VyrContactNodes& nodes = finder_.nodes_;
    // What comes to an edge without a gap at a flat angle ends on its sheets in places farther apart.
    if (IsSound(stop.place.edge) && nodes[known.node].sides[number_].edge == stop.place.edge) return known;
    if (!Reaches(known, stop)) return MakeStop(stop);
    const double at = GetParamOnBranch(stop.at);
    const VyrContactSide& other = nodes[known.node].sides[1 - number_];
    const VyrMathPoint point = branch_.GetPoint(at);
    const double room = nodes.GetRoomInGap(VyrFaceBorder::Get(beneath_[number_].face)->GetGap());
    // If the other operand has a plain face at this node, or the point is still within the room of
    // the gap, one node can stand for both places.
    if ((!other.edge && !other.vertex) || branch_.GetPoint(known.at).DistanceTo(point) < room) {
      return {at, known.node, known.distance};
    }
    // Here the node sits on an edge or vertex of the other operand that is too far off, so the new
    // node gets sides of its own for this point and is kept apart from the known one.
    return {at, nodes.AddApart(point, finder_.MakeSide(beneath_[0].face, point),
                               finder_.MakeSide(beneath_[1].face, point))};
  }
  // Ends that share a node are already connected, so no way is needed. These ways come from a real
  // branch and are not marked as guesses, which FollowGaps treats differently.
  void AddWay(const Stop& from, const Stop& to) {
    if (from.node == to.node) return;
    finder_.waysInGaps_.push_back(
        {number_, {from.node, to.node}, {branch_.GetPoint(from.at), branch_.GetPoint(to.at)}});
  }

  VyrContactFinder& finder_;
  const Branch& branch_;
  const int number_;
  const Beneath (&beneath_)[2];
  VyrPCurve* const pcurve_;
  std::vector<Span> inside_;
};

// Besides returning the clipped spans this may add nodes and fills waysInGaps_, so it has to run
// before FollowGaps for its ways to be followed.
std::vector<VyrContactFinder::Span> VyrContactFinder::PartAtGaps(const Branch& branch, int number,
                                                                 const Beneath (&beneath)[2],
                                                                 const std::vector<Span>& spans) {
  return GapParting(*this, branch, number, beneath).Run(spans);
}

namespace {
// Climbs from a vertex through its edges to their faces, or from an edge to its faces. A face can
// be reached by way of several edges, hence AppendIfAbsent; a null cell or one above dimension 2
// adds nothing.
void AddFacesAt(VyrCell* cell, VyrListPtrVyrCell& faces) {
  if (!cell || cell->GetDimension() > 2) return;
  if (cell->GetDimension() == 2) return void(faces.AppendIfAbsent(cell));
  VyrListPtrVyrCell bounded;
  cell->GetBoundedCells(nullptr, bounded);
  for (VyrCell* const upper : bounded) AddFacesAt(upper, faces);
}
}  // namespace

// Free-form surfaces end with their sheets: in the gap between two of them nothing has a branch.
void VyrContactFinder::AddWaysAlongGaps(int number) {
  const Operand& other = operands_[1 - number];
  for (VyrEdge* const edge : operands_[number].edges) {
    // An edge without a curve counts as having no gap and is skipped.
    const double gap = edge->GetCurve() ? edge->GetCurve()->GetGap() : 0;
    if (gap <= resolution_) continue;
    std::vector<int> nodes = nodes_.FindOn(number, edge);
    for (const VyrVertex* const end : {edge->GetStartVertex(), edge->GetEndVertex()})
      std::ranges::copy(nodes_.FindOn(number, end), std::back_inserter(nodes));
    // Nodes may have been united since they were entered on the edge. They are mapped to their
    // main nodes first, as otherwise one place could appear twice and give a way to itself.
    for (int& node : nodes) node = nodes_.GetMain(node);
    std::ranges::sort(nodes);
    nodes.erase(std::ranges::unique(nodes).begin(), nodes.end());
    if (nodes.size() < 2) continue;
    // The sort by number above served to remove duplicates; this one puts the nodes in order along
    // the edge, on which the neighbour pairs below depend.
    std::ranges::stable_sort(nodes, {}, [&](int node) { return VyrFindFootOn(*edge, nodes_[node].point).GetParam(); });
    // Nodes are appended in edge order, so neighbours in a face's list are neighbours along the
    // edge as far as that face goes. Example: with nodes 4, 7 and 9 along the edge, of which 4 and
    // 9 touch a face, that face gets one way from 4 to 9.
    std::unordered_map<const VyrCell*, std::vector<int>> onFaces;  // only looked up
    for (const int node : nodes) {
      VyrListPtrVyrCell faces;
      AddFacesAt(nodes_[node].sides[1 - number].GetCell(), faces);
      for (const VyrCell* const face : faces) onFaces[face].push_back(node);
    }
    VyrMathBox box;
    edge->GetBoundingBox(box);
    for (const int i : other.faceTree.Find(box, gap + resolution_)) {
      // The tree counts faces from 0, the list from 1. A face near the edge that has no node on it
      // gets an empty list here and yields no way.
      const std::vector<int>& along = onFaces[other.faces[i + 1]];
      for (std::size_t k = 1; k < along.size(); ++k) {
        // The trailing true marks the way as a guess: the two nodes share an edge and a face, but
        // no branch has been seen to run between them.
        waysInGaps_.push_back(
            {number, {along[k - 1], along[k]}, {nodes_[along[k - 1]].point, nodes_[along[k]].point}, true});
      }
    }
  }
}

// Guessed ways are added first, so that they are sorted together with those from GapParting. Each
// way then either finds a joint to run along, unites its two ends or is left alone.
void VyrContactFinder::FollowGaps() {
  for (const int k : {0, 1}) AddWaysAlongGaps(k);
  if (waysInGaps_.empty()) return;
  // Short ones first: the branch may pass the face across the gap between two of its stretches on this one.
  std::ranges::stable_sort(waysInGaps_, {},
                           [](const WayInGap& way) { return way.points[0].DistanceTo(way.points[1]); });
  // These counts are kept up to date by hand while ways are followed, because each accepted way
  // decides whether later ones are still needed.
  std::vector<int> degrees = CountUsualPieces();
  const std::size_t first = pieces_.size();
  PiecesByPlace known(nodes_.Size());
  for (int i = 0; i < static_cast<int>(pieces_.size()); ++i) known.Add(i, pieces_[i]);
  for (const WayInGap& way : waysInGaps_) {
    // Looked up afresh for each way, since UniteFar may have merged nodes earlier in this loop.
    const int nodes[] = {nodes_.GetMain(way.nodes[0]), nodes_.GetMain(way.nodes[1])};
    // std::minmax returns references, so least and most look into degrees itself; they are read
    // before FollowJoint changes the counts.
    const auto [least, most] = std::minmax(degrees[nodes[0]], degrees[nodes[1]]);
    // Counts of (0,0), (0,1) and (1,1) go on. (1,2) goes on for a guess but not for a way from a
    // branch; (0,2) and (2,2) are passed over, as nothing is open there that the way could
    // continue.
    if (nodes[0] == nodes[1] || least > 1 || (most > 1 && (least == 0 || !way.isGuess))) continue;
    if (FollowJoint(way, nodes, known, degrees) || way.isGuess) continue;
    // Where a branch passes beside a corner, no joint leads from one to the other.
    const double apart = nodes_[nodes[0]].point.DistanceTo(nodes_[nodes[1]].point);
    // Uniting is left to two loose ends that lie close together. Anything else would pull a place
    // with other pieces, or one far away, onto this one.
    if (degrees[nodes[0]] != 1 || degrees[nodes[1]] != 1 ||
        apart > nodes_.GetReachAcross(2 * operands_[way.operand].gap)) {
      continue;
    }
    UniteFar(nodes[0], nodes[1]);
    // One piece from either side now meets at the united node: 1 + 1 = 2.
    degrees[nodes[0]] = 2;
  }
  // The pieces must name their main nodes before the last two steps look at them. DropFreeWays
  // gets first so that it judges the pieces added here and not those from before.
  UseMainNodes();
  BeginAtJoinedVertices(first);
  DropFreeWays(first, degrees);
}

// Returns true if the way needs nothing more, either because a known piece already covers it or
// because one was added. False means that no joint with a gap at both nodes gave a piece.
bool VyrContactFinder::FollowJoint(const WayInGap& way, const int (&nodes)[2], PiecesByPlace& known,
                                   std::vector<int>& degrees) {
  const VyrListPtrVyrEdge atEnd = GetGapsAt(way.operand, nodes[1]);
  std::vector<VyrEdge*> joints;
  std::ranges::copy_if(GetGapsAt(way.operand, nodes[0]), std::back_inserter(joints),
                       [&](VyrEdge* edge) { return atEnd.Locate(edge) != 0; });
  // A known piece may run from either node, hence both directions; IsCutBetween also finds pieces
  // that pass along the same stretch but end at other nodes.
  const auto isKnown = [&](const VyrEdge* joint) {
    return IsFollowed(known, *joint, nodes[0], nodes[1]) || IsFollowed(known, *joint, nodes[1], nodes[0]) ||
           IsCutBetween(known, way.operand, *joint, nodes);
  };
  if (std::ranges::any_of(joints, isKnown)) return true;
  // The faces on both sides of the gap may tell of one way.
  const std::size_t before = pieces_.size();
  for (VyrEdge* const joint : joints) {
    const int added = AddPieceAlong(way, joint);
    if (added < 0) continue;
    known.Add(added, pieces_[added]);
    // AddPiece can give back a number without pieces_ having grown. The counts then stay as they
    // are, or the node would seem to have a piece more than it has.
    for (const int node : nodes) degrees[node] += pieces_.size() > before;
    return true;
  }
  return false;
}

// Returns the piece's number, or -1 if none can be made. A guess must also show that the joined
// faces lie on different sides of the other operand; a way taken from a branch needs no such
// proof.
int VyrContactFinder::AddPieceAlong(const WayInGap& way, VyrEdge* joint) {
  const std::optional<Piece> piece = MakePieceInGap(way, joint);
  if (!piece || (way.isGuess && !PartsJoinedFaces(*piece))) return -1;
  // Beside its node the edge may end at a corner of the other operand.
  for (const int end : {0, 1}) {
    const VyrMathPoint point = piece->curve->EvalPoint({end == 0 ? piece->from : piece->to, piece->curve});
    if (!nodes_.Covers(piece->nodes[end], point)) continue;
    // The cast holds because MakePieceInGap puts the edge on way.operand and a face on the other
    // one.
    auto* const face = static_cast<VyrFace*>(piece->supports[1 - way.operand]);
    nodes_.Join(piece->nodes[end], 1 - way.operand, MakeSide(face, point));
  }
  return AddPiece(*piece);
}

// Where more than two faces meet in an edge, more than two pieces may properly meet at a node, so
// the surplus is taken off. Example: three faces and three pieces count as 3 - (3 - 2) = 2,
// complete; three faces and two pieces count as 1, still open.
std::vector<int> VyrContactFinder::CountUsualPieces() const {
  const auto countFaces = [&](int node) {
    int most = 2;
    for (const int k : {0, 1}) {
      for (const VyrEdge* const edge : GetEdgesAt(k, node)) most = std::max(most, GetFacesBeside(k, edge).Size());
    }
    return most;
  };
  std::vector<int> counts = CountPiecesAtNodes();
  for (int node = 0; node < nodes_.Size(); ++node) {
    // Counts of 0 and 1 are left alone, and a larger one never falls below 1, so a node with
    // pieces is not mistaken for an empty one.
    if (counts[node] > 1) counts[node] = std::max(counts[node] - (countFaces(node) - 2), 1);
  }
  return counts;
}

// Where an edge of either operand has fewer than two faces, a sheet really ends, so a piece may
// stop there without being an open end.
bool VyrContactFinder::IsOnFreeBorder(int node) const {
  return std::ranges::any_of(std::array{0, 1}, [&](int k) {
    return std::ranges::any_of(GetEdgesAt(k, node),
                               [&](const VyrEdge* edge) { return GetFacesBeside(k, edge).Size() < 2; });
  });
}

// Finds nodes where a single piece ends away from any free border and matches them two by two,
// nearest first. A node is in at most one pair, and pieces[k] of a pair is the piece that ends at
// nodes[k].
std::vector<VyrContactFinder::OpenPair> VyrContactFinder::FindOpenPairs() const {
  struct End {
    int node, piece;
  };
  const std::vector<int> degrees = CountPiecesAtNodes();
  std::vector<End> ends;
  for (int i = 0; i < static_cast<int>(pieces_.size()); ++i) {
    for (const int node : pieces_[i].nodes) {
      if (!pieces_[i].isDropped && degrees[node] == 1 && !IsOnFreeBorder(node)) ends.push_back({node, i});
    }
  }
  constexpr double kFlattest = 0.02;  // sine between a joint and the sheets that it crosses
  std::vector<VyrMathBox> boxes;
  for (const End& end : ends) boxes.emplace_back(nodes_[end.node].point, nodes_[end.node].point);
  const VyrBoxTree tree(boxes);
  std::vector<std::pair<double, OpenPair>> pairs;
  // Where a joint crosses the sheets at a flat angle, a small gap across them becomes a long one
  // along the section: dividing by 0.02 searches 50 times the reach. AreInOneGap then sorts out
  // what is merely near.
  for (const auto& [i, j] : tree.FindPairs(tree, nodes_.GetReachAcross(GetWidestGap()) / kFlattest)) {
    const End &end = ends[i], &other = ends[j];
    // The tree is searched against itself, so i < j admits each couple once and no end together
    // with itself.
    if (i >= j || !AreInOneGap(end.node, other.node)) continue;
    const double apart = nodes_[end.node].point.DistanceTo(nodes_[other.node].point);
    pairs.push_back({apart, {{end.node, other.node}, {end.piece, other.piece}}});
  }
  std::ranges::stable_sort(pairs, {}, &std::pair<double, OpenPair>::first);
  std::vector<OpenPair> nearest;
  std::set<int> taken;  // only looked up
  // Greedy by distance. Example: with A-B at 1, B-C at 2 and C-D at 5, A-B is taken, B-C fails
  // because B is used, and C-D is taken.
  for (const auto& [apart, pair] : pairs) {
    if (taken.contains(pair.nodes[0]) || taken.contains(pair.nodes[1])) continue;
    taken.insert({pair.nodes[0], pair.nodes[1]});
    nearest.push_back(pair);
  }
  return nearest;
}

// Where one piece of an open pair runs on past the other's end, it is shortened to that end and
// given its node. Returns whether anything changed.
bool VyrContactFinder::CutPastEnds() {
  bool hasCut = false;
  for (const OpenPair& pair : FindOpenPairs()) {
    for (const int k : {0, 1}) {
      const int node = pair.nodes[k], next = pair.nodes[1 - k];
      // A copy, not a reference: push_back below may move the storage of pieces_.
      Piece part = pieces_[pair.pieces[k]];
      const VyrMathPoint place = pieces_[pair.pieces[1 - k]].GetEnd(next);
      const std::optional<double> at = FindBeside(place, part);
      if (!at) continue;
      const VyrMathPoint foot = part.curve->EvalPoint({*at, part.curve});
      // A foot at the piece's own end leaves nothing to cut, and a foot farther from the other end
      // than the widest gap allows belongs to another place.
      if (foot.DistanceTo(part.GetEnd(node)) < resolution_ ||
          foot.DistanceTo(place) > nodes_.GetRoomInGap(GetWidestGap())) {
        continue;
      }
      (part.nodes[0] == node ? part.from : part.to) = *at;
      std::ranges::replace(part.nodes, node, next);
      // The long piece is marked and the shortened copy appended, so the numbers held by the
      // remaining pairs still fit.
      pieces_[pair.pieces[k]].isDropped = true;
      pieces_.push_back(part);
      hasCut = true;
      // One cut closes the pair, as both pieces now end at the same node; cutting the second one
      // too would part them again.
      break;
    }
  }
  return hasCut;
}

void VyrContactFinder::LinkOpenEnds() {
  // A piece that is too short for what it leads over then goes, and leaves another end.
  for (std::vector<OpenPair> pairs = FindOpenPairs(); !pairs.empty(); pairs = FindOpenPairs()) {
    // The loop ends when no pair is found, so it relies on uniting and settling to take away the
    // open ends they are given.
    for (const OpenPair& pair : pairs) UniteFar(pair.nodes[0], pair.nodes[1]);
    SettlePieces();
  }
}

// Two nodes are in one gap if they share a side on both operands, the gaps of these sides add up
// to something real, and both nodes lie close enough to the shared edges.
bool VyrContactFinder::AreInOneGap(int node, int other) const {
  constexpr double kTight = 0.25;  // in resolutions, of a gap that is none: traced curves have one, too
  double gap = 0;
  std::optional<VyrContactSide> common[2];
  for (const int k : {0, 1}) {
    // The gaps of both operands are added, since the ends may be apart by one on top of the other.
    common[k] = FindCommonSide(node, other, k);
    if (!common[k]) return false;
    if (common[k]->edge) gap += GetGapOf(common[k]->edge);
    if (common[k]->vertex) gap += GetGapAround(k, *common[k]->vertex);
  }
  // Example: at a resolution of 0.01, a sum of 0.0025 or less counts as no gap. Beyond that a full
  // resolution is added to the reach.
  if (gap <= kTight * resolution_) return false;
  gap += resolution_;
  return std::ranges::all_of(std::array{node, other}, [&](int one) {
    const VyrMathPoint& point = nodes_[one].point;
    return std::ranges::all_of(common, [&](const auto& side) {
      if (!side->edge) return true;
      return VyrGetFootOn(*side->edge, point).DistanceTo(point) < nodes_.GetReachAcross(gap) + nodes_[one].reach;
    });
  });
}

// Uses the counts as they stood after the ways were followed and does not change them, so dropping
// one piece does not make its neighbour look free in the same pass.
void VyrContactFinder::DropFreeWays(std::size_t first, const std::vector<int>& degrees) {
  // Where a joint passes another one beside the section, a way leads from nothing to nothing.
  for (std::size_t i = first; i < pieces_.size(); ++i) {
    Piece& piece = pieces_[i];
    const auto isFree = [&](int node) { return degrees[node] == 1; };
    // With |= a piece that was dropped before stays dropped.
    piece.isDropped |=
        std::ranges::all_of(piece.nodes, [&](int node) { return isFree(node) && !IsOnFreeBorder(node); });
    // What ends within the gap leads to no other place.
    const double gap = std::max(GetGapOf(piece.supports[0]), GetGapOf(piece.supports[1]));
    if (piece.isDropped || piece.nodes[0] == piece.nodes[1] || std::ranges::none_of(piece.nodes, isFree) ||
        VyrGetCurveLength(*piece.curve, piece.from, piece.to) >= nodes_.GetRoomInGap(gap)) {
      continue;
    }
    piece.isDropped = true;
    const int end = isFree(piece.nodes[0]) ? 0 : 1;
    // Without the piece its two ends would be separate places, so the free end is merged with the
    // one that leads on.
    UniteFar(piece.nodes[1 - end], piece.nodes[end]);
  }
  UseMainNodes();
}

// A joint here is an edge with a gap above the resolution and exactly two faces; callers rely on
// that number when they take sheets 1 and 2. Returns null if the piece runs along none.
VyrEdge* VyrContactFinder::FindJointAlong(const Piece& piece, int number) const {
  const auto isJoint = [&](const VyrEdge* edge) {
    return edge && GetGapOf(edge) > resolution_ && GetFacesBeside(number, edge).Size() == 2;
  };
  VyrCell* const support = piece.supports[number];
  if (support->GetDimension() == 1)
    return isJoint(static_cast<VyrEdge*>(support)) ? static_cast<VyrEdge*>(support) : nullptr;
  const auto border = VyrFaceBorder::Get(static_cast<VyrFace*>(support));
  if (border->GetGap() <= resolution_) return nullptr;
  const VyrMathPoint middle = piece.GetMiddle();
  // The middle of the piece serves as a cheap search; RunsAlongEdge then checks the piece against
  // each edge found.
  for (const int use : border->FindUsesNear({middle, middle}, border->GetGap() + resolution_)) {
    VyrEdge* const edge = border->GetUses()[use].edge;
    if (isJoint(edge) && RunsAlongEdge(piece, number, *edge, GetRoomAlong(*edge, piece.supports[1 - number])))
      return edge;
  }
  return nullptr;
}

// Keeps degrees in step with the drop, so later pieces of the same pass are judged by what is
// left. A node that loses its last piece is no longer a place.
void VyrContactFinder::DropWithPlaces(Piece& piece, std::vector<int>& degrees) {
  piece.isDropped = true;
  for (const int node : piece.nodes) {
    if (--degrees[node] == 0) nodes_[node].isPlace = false;
  }
}

// Drops pieces along a joint whose two sheets both stay on the same side of the other operand:
// they touch there but part nothing.
void VyrContactFinder::DropBesideJoints() {
  const auto partsNothing = [&](const Piece& piece, int k) {
    const VyrEdge* const joint = FindJointAlong(piece, k);
    if (!joint) return false;
    VyrCell* const support = piece.supports[1 - k];
    const VyrListPtrVyrFace others = support->GetDimension() == 2
                                         ? VyrListPtrVyrFace{static_cast<VyrFace*>(support)}
                                         : GetFacesBeside(1 - k, static_cast<VyrEdge*>(support));
    const VyrListPtrVyrFace sheets = GetFacesBeside(k, joint);
    const VyrMathPoint middle = piece.GetMiddle();
    // The size is asked first because all_of is true for an empty list, which would drop a piece
    // with no face to judge it by.
    return others.Size() && std::ranges::all_of(others, [&](const VyrFace* other) {
             const std::optional<SideBeside> first = FindSideBeside(*joint, *sheets[1], *other, middle),
                                             second = FindSideBeside(*joint, *sheets[2], *other, middle);
             // Sides 1 and 1 with one sheet nearly parallel mean a drop. Sides 1 and -1 are a
             // crossing and stay, and so do two sheets that both rise steeply to one side. Side 0,
             // a sheet on the surface itself, is no ground for a drop either.
             return first && second && first->side != 0 && first->side == second->side &&
                    (first->isParallel || second->isParallel);
           });
  };
  std::vector<int> degrees = CountPiecesAtNodes();
  for (Piece& piece : pieces_) {
    if (piece.isDropped || (!partsNothing(piece, 0) && !partsNothing(piece, 1))) continue;
    DropWithPlaces(piece, degrees);
  }
}

// Drops spurs: pieces with one loose end whose other end is at a node with more than two, if they
// are short enough to end within the gap or run along a joint there.
void VyrContactFinder::DropOverlaps() {
  const auto runsAlongJoint = [&](const Piece& piece, int k) {
    const VyrListPtrVyrEdge joints = GetGapsAt(k, piece.nodes[0]), atEnd = GetGapsAt(k, piece.nodes[1]);
    return std::ranges::any_of(joints, [&](VyrEdge* joint) {
      if (!atEnd.Locate(joint) || GetFacesBeside(k, joint).Size() < 2) return false;
      if (piece.supports[k]->GetDimension() == 1) return piece.supports[k] == joint;
      return joint->IsBounding(piece.supports[k]) &&
             RunsAlongEdge(piece, k, *joint, GetRoomAlong(*joint, piece.supports[1 - k]));
    });
  };
  std::vector<int> degrees = CountPiecesAtNodes();
  // What ends within the gap leads nowhere else, either.
  const auto endsInGap = [&](const Piece& piece) {
    return VyrGetCurveLength(*piece.curve, piece.from, piece.to) < nodes_.GetRoomInGap(GetWidestGap());
  };
  const auto isOverlap = [&](const Piece& piece) {
    // Read afresh for each piece, as DropWithPlaces changes the counts. Example: two spurs at a
    // node of four pieces both go, 4 to 3 to 2; at a node of three, the second one stays because
    // the count is already 2.
    const auto [least, most] = std::minmax(degrees[piece.nodes[0]], degrees[piece.nodes[1]]);
    const int end = piece.nodes[degrees[piece.nodes[0]] == 1 ? 0 : 1];
    return !piece.isDropped && least == 1 && most > 2 && !IsOnFreeBorder(end) &&
           (endsInGap(piece) || runsAlongJoint(piece, 0) || runsAlongJoint(piece, 1));
  };
  for (Piece& piece : pieces_) {
    if (!isOverlap(piece)) continue;
    DropWithPlaces(piece, degrees);
  }
}

// Joins two open ends on the same edge by a piece along that edge, provided the edge's point
// midway between them lies on the other operand's face and is not outside its border. Returns
// whether pieces_ has grown.
bool VyrContactFinder::FollowEdgesBetweenEnds() {
  const auto staysOnFace = [&](const VyrEdge& edge, const VyrFace* face, int from, int to) {
    const double middle = std::midpoint(VyrFindFootOn(edge, nodes_[from].point).GetParam(),
                                        VyrFindFootOn(edge, nodes_[to].point).GetParam());
    const VyrMathPoint point = edge.GetCurve()->EvalPoint({middle, edge.GetCurve()});
    VyrSurParam foot;
    return face && face->GetSurface()->GetParam(point, foot) != 0 &&
           face->GetSurface()->EvalPoint(foot).DistanceTo(point) < resolution_ &&
           VyrLocateInFace(face, foot).position != 1;
  };
  const std::vector<int> degrees = CountPiecesAtNodes();
  const std::size_t before = pieces_.size();
  // What only grazes an edge ends there.
  std::vector<bool> isOpen(degrees.size(), false);
  for (const Piece& piece : pieces_) {
    for (const int node : piece.nodes) isOpen[node] = degrees[node] == 1 && piece.branches == 1;
  }
  std::unordered_map<const VyrEdge*, std::vector<int>> openOn[2];  // only looked up
  const auto findOpenOn = [&](int k, const VyrEdge* edge) -> const std::vector<int>& {
    const auto [found, isNew] = openOn[k].try_emplace(edge);
    std::vector<int>& open = found->second;
    if (isNew) {
      open = nodes_.FindOn(k, edge);
      for (const VyrVertex* const corner : {edge->GetStartVertex(), edge->GetEndVertex()}) {
        std::ranges::copy(nodes_.FindOn(k, corner), std::back_inserter(open));
      }
    }
    // The list of an edge is collected once, but ends are closed as the loop goes on. Since isOpen
    // never turns true again there, closed ones can be erased for good.
    std::erase_if(open, [&](int i) { return !isOpen[i]; });
    return open;
  };
  for (int end = 0; end < static_cast<int>(degrees.size()); ++end) {
    for (const int k : {0, 1}) {
      VyrEdge* const edge = nodes_[end].sides[k].vertex ? nullptr : nodes_[end].sides[k].edge;
      // isOpen is asked again for the second operand because the first may just have closed this
      // end. Nodes at a vertex are left out, as they have no single edge to follow.
      if (!isOpen[end] || !edge) continue;
      const std::vector<int>& others = findOpenOn(k, edge);
      const VyrMathPoint& point = nodes_[end].point;
      // The node itself gets an infinite distance instead of being removed, so *other == end below
      // means that no other open end is on this edge.
      const auto other = std::ranges::min_element(
          others, {}, [&](int i) { return i == end ? VyrMathInfinite : nodes_[i].point.DistanceTo(point); });
      if (other == others.end() || *other == end || !staysOnFace(*edge, nodes_[end].sides[1 - k].face, end, *other))
        continue;
      const std::optional<Piece> piece = MakePieceInGap({k, {end, *other}, {point, nodes_[*other].point}}, edge);
      const auto isReached = [&](int node, double at) {
        return nodes_.Covers(node, piece->curve->EvalPoint({at, piece->curve}));
      };
      // The piece must end within both nodes; otherwise the gap would stay open while the ends
      // were taken for closed.
      if (!piece || !isReached(piece->nodes[0], piece->from) || !isReached(piece->nodes[1], piece->to)) continue;
      isOpen[end] = isOpen[*other] = false;
      AddPiece(*piece);
    }
  }
  return pieces_.size() > before;
}

// Tells whether a known piece leaves from along the edge in the direction of to. Example: feet at
// 2 and 8, the piece's middle at 5 and its far node at 9 count as followed; a far node at 1 means
// that it leads the other way.
bool VyrContactFinder::IsFollowed(const PiecesByPlace& known, const VyrEdge& edge, int from, int to) const {
  const VyrEdgeCurve& curve = *edge.GetCurve();
  const auto findFoot = [&](const VyrMathPoint& point) { return VyrFindFootOn(edge, point).GetParam(); };
  const auto isBetween = [](double start, double at, double end) {
    return (start < at && at <= end) || (end <= at && at < start);
  };
  const double start = findFoot(nodes_[from].point), end = findFoot(nodes_[to].point);
  return std::ranges::any_of(known.GetAt(from), [&](int i) {
    const Piece& piece = pieces_[i];
    if (piece.isDropped) return false;
    const VyrMathPoint middle = piece.GetMiddle();
    const double foot = findFoot(middle), next = findFoot(nodes_[piece.nodes[piece.nodes[0] == from ? 1 : 0]].point);
    // It may end a little past the other node.
    return isBetween(start, foot, end) && (start < end) == (start < next) && start != next &&
           curve.EvalPoint({foot, &curve}).DistanceTo(middle) < nodes_.GetRoomInGap(curve.GetGap());
  });
}

// entries_ and boxes_ grow together and share an index. The box covers just the piece's stretch of
// its curve, and a new piece waits outside the tree until VisitNear rebuilds it.
void VyrContactFinder::PiecesByPlace::Add(int number, const Piece& piece) {
  for (const int node : piece.nodes) atNodes_[node].push_back(number);
  entries_.push_back({number, {piece.supports[0], piece.supports[1]}});
  const VyrCrvLimits limits({piece.from, piece.curve}, {piece.to, piece.curve});
  piece.curve->GetBoundingBox(boxes_.emplace_back(), &limits);
}

// Searches the tree for the boxes it holds and goes through the later ones one by one; stops at
// the first visit that returns true. The tree is rebuilt once the square of the waiting number
// exceeds the total, so 10 waiting among 110 are still scanned (100), while 11 among 111 cause a
// rebuild (121).
template <class Visit>
bool VyrContactFinder::PiecesByPlace::VisitNear(const VyrMathBox& box, double room, Visit visit) {
  const std::size_t added = boxes_.size() - inTree_;
  if (added * added > boxes_.size()) {
    tree_ = VyrBoxTree(boxes_);
    inTree_ = boxes_.size();
  }
  const auto isMeant = [&](int i) { return visit(entries_[i].number, entries_[i].supports); };
  if (std::ranges::any_of(tree_.Find(box, room), isMeant)) return true;
  for (std::size_t i = inTree_; i < boxes_.size(); ++i) {
    if (boxes_[i].IsIntersecting(box, room) && isMeant(static_cast<int>(i))) return true;
  }
  return false;
}

// Finds pieces that already run along this stretch of the edge, whatever nodes they end at. It
// takes known without const because the search may rebuild its tree.
bool VyrContactFinder::IsCutBetween(PiecesByPlace& known, int number, const VyrEdge& edge,
                                    const int (&nodes)[2]) const {
  const VyrEdgeCurve& curve = *edge.GetCurve();
  const double room = nodes_.GetRoomInGap(curve.GetGap());
  const auto getPoint = [&](double at) { return curve.EvalPoint({at, &curve}); };
  const auto getRange = [&](const int(&ends)[2]) {
    const double from = VyrFindFootOn(edge, nodes_[ends[0]].point).GetParam();
    const double to = VyrFindFootOn(edge, nodes_[ends[1]].point).GetParam();
    return std::pair(std::min(from, to), std::max(from, to));
  };
  const auto [start, end] = getRange(nodes);
  if (start >= end) return false;
  const auto cuts = [&](int i) {
    const Piece& piece = pieces_[i];
    if (piece.isDropped) return false;
    const auto [first, last] = getRange(piece.nodes);
    // Example: a stretch from 2 to 8 and a piece from 5 to 12 overlap from 5 to 8, and the points
    // tested lie at 5.3, 6.5 and 7.7. An overlap no longer than the room of the gap proves
    // nothing.
    const double low = std::max(start, first), high = std::min(end, last);
    if (low >= high || getPoint(low).DistanceTo(getPoint(high)) <= room) return false;
    // One that only begins there leads away.
    return std::ranges::all_of(std::array{0.1, 0.5, 0.9}, [&](double ratio) {
      const VyrMathPoint point = getPoint(std::lerp(low, high, ratio));
      const double at = VyrFindNearest(*piece.curve, point, piece.from, piece.to);
      // A nearest point at an end of the piece means that it does not really pass beside the
      // tested point, so the comparisons are strict.
      return at > piece.from && at < piece.to && piece.curve->EvalPoint({at, piece.curve}).DistanceTo(point) < room;
    });
  };
  VyrMathBox box;
  const VyrCrvLimits limits({start, &curve}, {end, &curve});
  curve.GetBoundingBox(box, &limits);
  return known.VisitNear(box, room, [&](int i, const auto& supports) {
    const VyrCell* const support = supports[number];
    return (support == &edge || edge.IsBounding(support)) && cuts(i);
  });
}

VyrListPtrVyrEdge VyrContactFinder::GetGapsAt(int number, int node) const {
  VyrListPtrVyrEdge gaps;
  for (VyrEdge* const edge : GetEdgesAt(number, node)) {
    if (GetGapOf(edge) > resolution_) gaps.Append(edge);
  }
  return gaps;
}

// Makes a piece along the edge between the way's nodes, carried by a face of the other operand
// that both nodes touch. Gives nothing if they have no such face, the way has no length on the
// edge, or no face yields exactly one stretch.
std::optional<VyrContactFinder::Piece> VyrContactFinder::MakePieceInGap(const WayInGap& way, VyrEdge* edge) const {
  const int nodes[] = {nodes_.GetMain(way.nodes[0]), nodes_.GetMain(way.nodes[1])};
  const auto getFaces = [&](int node) {
    const VyrContactSide& side = nodes_[node].sides[1 - way.operand];
    // A vertex touches the faces around all its edges, an edge those beside it. A plain side gives
    // its own face, which may be null and is filtered out below.
    if (!side.vertex) return side.edge ? GetFacesBeside(1 - way.operand, side.edge) : VyrListPtrVyrFace{side.face};
    VyrListPtrVyrFace faces;
    for (const VyrEdge* const around : GetEdgesAround(1 - way.operand, *side.vertex))
      faces.Append(GetFacesBeside(1 - way.operand, around));
    faces.RemoveDuplicates();
    return faces;
  };
  const auto findFoot = [&](const VyrMathPoint& point) { return VyrFindFootOn(*edge, point).GetParam(); };
  const double whole[] = {findFoot(nodes_[nodes[0]].point), findFoot(nodes_[nodes[1]].point)};
  const int first = whole[0] < whole[1] ? 0 : 1, last = 1 - first;
  // Towards a corner the branch may turn away before.
  const double inner[] = {std::max(whole[first], findFoot(way.points[first])),
                          std::min(whole[last], findFoot(way.points[last]))};
  if (inner[0] >= inner[1]) return std::nullopt;
  const VyrEdgeCurve* const own = edge->GetCurve();
  const VyrListPtrVyrFace others = getFaces(nodes[1]);
  std::vector<VyrFace*> faces;
  std::ranges::copy_if(getFaces(nodes[0]), std::back_inserter(faces),
                       [&](VyrFace* face) { return face && others.Locate(face); });
  // Both nodes may lie on a joint of the other operand that the edge passes on one side: it runs in the face there.
  if (faces.size() > 1) {
    const VyrMathPoint middle = own->EvalPoint({std::midpoint(whole[0], whole[1]), own});
    // Lower positions come first, so a face that has the edge's middle inside it (-1) is tried
    // before one that the edge passes outside of.
    std::ranges::stable_sort(faces, {}, [&](const VyrFace* face) {
      VyrSurParam at;
      face->GetSurface()->GetParam(middle, at);
      return VyrLocateBesideGaps(face, at).position;
    });
  }
  for (VyrFace* const face : faces) {
    // The full stretch is tried first so that the piece reaches its nodes; the narrowed one is
    // used if that breaks up or finds nothing.
    std::vector<Tied> all = TieToSurface(edge, face, {{whole[first], own}, {whole[last], own}}, own->GetGap());
    if (all.size() != 1) all = TieToSurface(edge, face, {{inner[0], own}, {inner[1], own}}, own->GetGap());
    if (all.size() != 1) continue;
    VyrEdgeCurve* const curve = all.front().curve;
    Piece piece{curve, 0, 0, {nodes[first], nodes[last]}, {}, {}};
    piece.from = curve->ConvertParam(all.front().limits.GetLow(), curve).GetParam();
    piece.to = curve->ConvertParam(all.front().limits.GetHigh(), curve).GetParam();
    // The tied curve may run against the edge. Parameters and nodes are swapped together, so
    // nodes[0] stays the node at from.
    if (piece.from > piece.to) {
      std::swap(piece.from, piece.to);
      std::swap(piece.nodes[0], piece.nodes[1]);
    }
    // AddPieceAlong and PartsJoinedFaces rely on this order: the edge on the way's own operand,
    // the face on the other.
    piece.supports[way.operand] = edge;
    piece.supports[1 - way.operand] = face;
    piece.pcurves[way.operand] = edge->GetPCurve(GetFacesBeside(way.operand, edge)[1]);
    piece.pcurves[1 - way.operand] = all.front().pcurve;
    return piece;
  }
  return std::nullopt;
}

// True if the two sheets of the joint lie on different sides of the other operand at the middle of
// the piece. The first operand for which both sides can be found decides; if there is none, the
// answer is no.
bool VyrContactFinder::PartsJoinedFaces(const Piece& piece) const {
  for (const int k : {0, 1}) {
    if (piece.supports[k]->GetDimension() != 1) continue;
    const auto* const edge = static_cast<const VyrEdge*>(piece.supports[k]);
    const VyrListPtrVyrFace beside = GetFacesBeside(k, edge);
    if (edge->GetCurve()->GetGap() <= resolution_ || beside.Size() != 2) continue;
    const VyrMathPoint point = piece.GetMiddle();
    VyrCell* const support = piece.supports[1 - k];
    const VyrListPtrVyrFace others = support->GetDimension() == 2
                                         ? VyrListPtrVyrFace{static_cast<VyrFace*>(support)}
                                         : GetFacesBeside(1 - k, static_cast<VyrEdge*>(support));
    if (!others.Size()) continue;
    const std::optional<SideBeside> sides[] = {FindSideBeside(*edge, *beside[1], *others[1], point),
                                               FindSideBeside(*edge, *beside[2], *others[1], point)};
    if (sides[0] && sides[1]) return sides[0]->side != sides[1]->side;
  }
  return false;
}

// Tells on which side of the other face a sheet lies as it leaves the joint. A clear slope against
// the normal decides by its sign; a nearly parallel sheet is judged by the height of its border.
// Example: a rise of 0.3 gives side 1; a rise of 0.004 with a height of -0.05 at a resolution of
// 0.01 gives side -1, marked parallel.
std::optional<VyrContactFinder::SideBeside> VyrContactFinder::FindSideBeside(const VyrEdge& joint, const VyrFace& face,
                                                                             const VyrFace& other,
                                                                             const VyrMathPoint& point) const {
  constexpr double kParallel = 0.01;
  const std::optional<VyrMathVector> way = FindWayInto(face, joint, point);
  const VyrSurface& surface = *other.GetSurface();
  VyrSurParam at;
  VyrMathVector normal;
  if (!way || !surface.GetParam(point, at) || !other.EvalNormal(at, normal)) return std::nullopt;
  if (const double rise = *way * normal; std::abs(rise) > kParallel) return SideBeside{rise > 0 ? 1 : -1, false};
  // The height is measured at the sheet's own border and not on the edge curve, because with a gap
  // the two are apart and the sheets may lie on different sides.
  VyrPCurve* const border = joint.GetPCurve(&face);
  const VyrMathPoint end = border->EvalPoint(joint.GetCurve()->ConvertParam(VyrFindFootOn(joint, point), border));
  if (!surface.GetParam(end, at)) return std::nullopt;
  const double height = (end - surface.EvalPoint(at)) * normal;
  return SideBeside{std::abs(height) <= resolution_ ? 0 : height > 0 ? 1 : -1, true};
}
