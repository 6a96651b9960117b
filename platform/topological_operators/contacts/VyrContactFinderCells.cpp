/*
 * Turns the places and curve pieces where two operands meet into vertices, edges and domains of
 * the result body. A piece is a stretch of curve between two numbered nodes, with the cell it lies
 * on in each operand. The methods share nodes_ and pieces_: pieces are split at nodes, short or
 * dangling ones are dropped, the rest are chained into strings, and the strings become wires.
 * Pieces refer to nodes by number, and rimPieces_ refers to pieces by number, so rebuilding
 * pieces_ has to renumber that map too. United nodes keep their numbers and point to a main one,
 * which pieces must take over before they are compared or cut.
 */
#include <utility>

#include "VyrBody.h"
#include "VyrContactFinder.h"
#include "VyrCurveFoot.h"
#include "VyrCurveLength.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIntersectionPCrvPCrv.h"
#include "VyrLyingLinks.h"
#include "VyrMacroPoint.h"
#include "VyrPCurve.h"
#include "VyrPLine.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSolveInPlane.h"
#include "VyrSurface.h"
#include "VyrUnitedSets.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"
#include "VyrWire.h"

// New edges and vertices from the pieces and places that were found.

bool VyrContactFinder::FindBetweenFlatFaces() {
  const Operand &a = operands_[0], &b = operands_[1];
  // This way is only for operands that both have shells and carry no senses. Each early return
  // happens before nodes_ or pieces_ is touched.
  if (a.shells.empty() || b.shells.empty() || !a.senses.empty() || !b.senses.empty()) return false;
  if (!a.shells.front()->IsPolyhedral() || !b.shells.front()->IsPolyhedral()) return false;
  VyrFlatContacts contacts({a.faces, a.faceTree, a.edges}, {b.faces, b.faceTree, b.edges}, resolution_);
  if (!contacts.Run()) return false;
  for (int i = 0; i < contacts.GetNbNodes(); ++i) {
    // The numbers of contacts are used unchanged for nodes_ here and in AddFlatPiece, so nodes_
    // must be empty on entry and node i must get number i.
    nodes_.AddApart(contacts.GetPoint(i), contacts.GetSide(i, 0), contacts.GetSide(i, 1));
    // A main of -1 marks a node that stands for itself. Later loops skip nodes whose main is 0 or
    // more, as they have been united with another.
    nodes_[i].main = contacts.GetMain(i) == i ? -1 : contacts.GetMain(i);
    for (const int k : {0, 1}) {
      for (VyrVertex* const twin : contacts.GetTwins(i, k)) nodes_[i].passes.emplace_back().vertex = twin;
      for (const VyrContactSide& side : contacts.GetFurtherSides(i, k)) nodes_[i].passes.push_back(side);
    }
  }
  for (const VyrFlatContacts::Piece& piece : contacts.GetPieces()) {
    // A piece whose curves cannot be made is left out and the others still go in. Only rim pieces
    // get past this line to be noted as coincidence of their two faces.
    if (!AddFlatPiece(contacts, piece) || !piece.isRim) continue;
    VyrFace *const first = contacts.GetFace(0, piece), *const second = contacts.GetFace(1, piece);
    NoteCoincidence(first, second);
    // AddFlatPiece appends on success, so the new piece is the last one in pieces_.
    rimPieces_[{static_cast<int>(first->GetTag()), static_cast<int>(second->GetTag())}].push_back(
        static_cast<int>(pieces_.size()) - 1);
  }
  return true;
}

// Makes one straight parameter curve for each distinct surface that the piece lies on in either
// operand, and joins them all into one edge curve. The piece is appended only at the end, so a
// false return leaves pieces_ as it was.
bool VyrContactFinder::AddFlatPiece(const VyrFlatContacts& contacts, const VyrFlatContacts::Piece& found) {
  VyrGeoFactory* const factory = into_->GetFactory();
  Piece piece{nullptr, 0, 0, {found.nodes[0], found.nodes[1]}, {}, {}};
  VyrListPtrVyrCurve curves;
  for (const int k : {0, 1}) {
    const VyrListPtrVyrCell supports = contacts.GetSupports(k, found);
    VyrListPtrVyrCell faces;
    // These lists count from 1. The first support is the main one, and the loop further down
    // starts at 2 for the rest.
    piece.supports[k] = supports[1];
    for (VyrCell* const support : supports) {
      // A support of dimension 1 is an edge. It stands for the faces it bounds, so that the curve
      // gets a parameter curve on each of their surfaces.
      support->GetDimension() == 1 ? support->GetBoundedCells(nullptr, faces) : faces.Append(support);
    }
    VyrFewList<const VyrSurface*, 2> known;
    for (VyrCell* const face : faces) {
      VyrSurface* const surface = static_cast<VyrFace*>(face)->GetSurface();
      // Several faces can share one surface, which needs only one parameter curve.
      if (std::ranges::find(known, surface) != known.end()) continue;
      known.push_back(surface);
      VyrSurParam ends[2];
      for (const int end : {0, 1}) surface->GetParam(contacts.GetPointOn(found.nodes[end], k), ends[end]);
      VyrPLine* const pcurve = factory->CreatePLine(surface, ends[0], ends[1]);
      if (!pcurve) return false;
      // The first curve made for an operand belongs to its main support, or to the first face at
      // it if that is an edge. SplitClosedPieces later evaluates it as the curve on that face.
      if (!piece.pcurves[k]) piece.pcurves[k] = pcurve;
      curves.Append(pcurve);
    }
    for (int i = 2; i <= supports.Size(); ++i) {
      if (supports[i]->GetDimension() == 1) {
        piece.along[k].push_back(supports[i]);
      } else {
        piece.others[k].push_back({static_cast<VyrFace*>(supports[i]), nullptr, {}});
      }
    }
  }
  piece.curve = factory->CreateEdgeCurve(curves);
  if (!piece.curve) return false;
  // The range is read back from the finished curve, because from and to were only placeholders
  // until now.
  const VyrCrvLimits limits = piece.curve->GetLimits();
  piece.from = limits.GetLow().GetParam();
  piece.to = limits.GetHigh().GetParam();
  pieces_.push_back(piece);
  return true;
}

// No edge is closed on one vertex.
void VyrContactFinder::SplitClosedPieces() {
  // Halves appended below are visited by this same loop, but pass at once since their two nodes
  // differ.
  for (std::size_t i = 0; i < pieces_.size(); ++i) {
    if (pieces_[i].isDropped || pieces_[i].nodes[0] != pieces_[i].nodes[1]) continue;
    // This is a copy, not a reference, because the push_back below may move the whole vector.
    Piece second = pieces_[i];
    // What never leaves its place is none.
    const double gap = std::max(GetGapOf(second.supports[0]), GetGapOf(second.supports[1]));
    const double reach = std::max(nodes_[second.nodes[0]].reach, nodes_.GetRoomInGap(gap > resolution_ ? gap : 0));
    // A loop that gets as far as d from its node and returns is at least 2 * d long. With a reach
    // of 0.01, a loop of length 0.018 gets no further than 0.009 away and is dropped.
    if (VyrGetCurveLength(*second.curve, second.from, second.to) < 2 * reach) {
      pieces_[i].isDropped = true;
      continue;
    }
    const double middle = 0.5 * (second.from + second.to);
    VyrContactSide sides[2];
    // The middle is taken by parameter, so the two halves need not be equally long.
    const VyrMathPoint point = second.curve->EvalPoint({middle, second.curve});
    for (const int k : {0, 1}) {
      if (second.supports[k]->GetDimension() == 1) {
        auto* const edge = static_cast<VyrEdge*>(second.supports[k]);
        VyrCrvParam at;
        // The middle lies on the piece's curve, so its parameter on the edge's own curve has to be
        // found separately.
        edge->GetCurve()->GetParam(point, at);
        sides[k] = MakeSide(edge, point, at);
      } else {
        sides[k].face = static_cast<VyrFace*>(second.supports[k]);
        sides[k].onFace =
            second.pcurves[k]->EvalSurParam(second.curve->ConvertParam({middle, second.curve}, second.pcurves[k]));
      }
    }
    // Add may give back a node that is already there instead of a new one, which is why the number
    // is compared next.
    const int node = nodes_.Add(point, sides[0], sides[1]);
    if (node == second.nodes[0]) {  // it never leaves the gap of a joined corner
      pieces_[i].isDropped = true;
      continue;
    }
    // A piece from 0 to 8 on node 3 becomes 0 to 4 from node 3 to the new node, and 4 to 8 from
    // the new node back to 3.
    second.from = pieces_[i].to = middle;
    second.nodes[0] = pieces_[i].nodes[1] = node;
    pieces_.push_back(second);
  }
}

// A piece along an edge has all nodes of that edge, though its own curve may pass them at some distance. And its nodes
// lie on that edge.
std::optional<double> VyrContactFinder::FindOnPiece(int number, const Piece& piece) {
  // Gives the parameter at which the node cuts the piece, or nothing. The piece's own end nodes
  // never cut it.
  if (piece.nodes[0] == number || piece.nodes[1] == number) return std::nullopt;
  VyrContactNode& node = nodes_[number];
  const double at = VyrFindNearest(*piece.curve, node.point, piece.from, piece.to);
  // The wider room holds only if the node is already known to lie on the edge that supports the
  // piece in the same operand.
  const bool isOnEdge = node.sides[0].edge == piece.supports[0] || node.sides[1].edge == piece.supports[1];
  const double room = isOnEdge ? GetRoomBesideEdges(node, piece) : resolution_;
  const double distance = piece.curve->EvalPoint({at, piece.curve}).DistanceTo(node.point);
  // A nearest point at either end is refused as well, since cutting there would leave a part of no
  // length.
  if (at <= piece.from || at >= piece.to || distance > room) return std::nullopt;
  for (const int k : {0, 1}) {
    if (piece.supports[k]->GetDimension() != 1) continue;
    auto* const edge = static_cast<VyrEdge*>(piece.supports[k]);
    // Only a node that really cuts gets here, so a refused one gains no side on the edge.
    nodes_.Join(number, k, MakeSide(edge, node.point, VyrFindFootOn(*edge, node.point)));
  }
  return at;
}

// The widest gap among the edges of the piece and of the node decides. A gap within the resolution
// does not count, and the room is then a fixed multiple of the resolution.
double VyrContactFinder::GetRoomBesideEdges(const VyrContactNode& node, const Piece& piece) const {
  double gap = std::max(GetGapOf(piece.supports[0]), GetGapOf(piece.supports[1]));
  for (const VyrContactSide& side : node.sides) {
    if (side.edge) gap = std::max(gap, GetGapOf(side.edge));
  }
  return gap > resolution_ ? nodes_.GetRoomInGap(gap) : VyrContactNodes::kReach * resolution_;
}

namespace {

// Curves that touch each other are nearest anywhere within their accuracy, or even cross beside the place. Where they
// run the same way it is sharp.
double FindSharpTouch(const VyrPCurve& curve, const VyrCrvLimits& limits, const VyrPCurve& other,
                      const VyrCrvLimits& otherLimits, double at, double resolution) {
  constexpr int kHalvings = 30;
  VyrMathVector normal;
  // Without a normal there is no sign to search by, and the place stays as it was given.
  if (!curve.GetSurface()->EvalNormal(curve.EvalSurParam({at, &curve}), normal)) return at;
  // getTurn sets this on each call. After the halving it holds the distance at the last middle
  // tried, which is then almost the same place as from.
  double apart = 0;
  const auto getTurn = [&](double here) {
    const VyrCrvParam own(here, &curve);
    const VyrMathPoint point = curve.EvalPoint(own);
    const VyrCrvParam foot(
        VyrFindNearest(other, point, otherLimits.GetLow().GetParam(), otherLimits.GetHigh().GetParam()), &other);
    apart = other.EvalPoint(foot).DistanceTo(point);
    VyrMathVector ways[] = {curve.EvalFirstDerivative(own), other.EvalFirstDerivative(foot)};
    for (VyrMathVector& way : ways) way.Normalize();
    // The signed sine of the angle between both curves, zero where they are parallel. Curves that
    // run opposite ways count as parallel too: an angle of 179 degrees gives the same small
    // negative value as one of -1 degree.
    return (ways[0] ^ ways[1]) * normal * (ways[0] * ways[1] < 0 ? -1 : 1);
  };
  const double low = limits.GetLow().GetParam(), high = limits.GetHigh().GetParam();
  const double speed = curve.EvalFirstDerivative({at, &curve}).Norm();
  // The window starts at about ten resolutions to each side, turned into parameter by the speed,
  // and doubles until the sine changes its sign within it.
  for (double room = 10 * resolution / speed; room < high - low; room *= 2) {
    double from = std::max(at - room, low), to = std::min(at + room, high);
    const double start = getTurn(from), end = getTurn(to);
    if (start * end > 0) continue;
    // Thirty halvings shrink the window about 1e9 times. The side whose sign equals that of start
    // moves up, so the parallel place stays between from and to.
    for (int i = 0; i < kHalvings; ++i) {
      const double middle = 0.5 * (from + to);
      (getTurn(middle) * start > 0 ? from : to) = middle;
    }
    // Parallel curves that are further apart than the resolution do not touch, and then the first
    // estimate is kept.
    return apart < resolution ? from : at;
  }
  return at;
}

}  // namespace

// Finds where two pieces on the same face of operand number touch without crossing there. Places
// already covered by an end node of either piece are left out, so an empty result also means that
// nothing new was found.
std::vector<VyrMathPoint> VyrContactFinder::FindTouches(const Piece& piece, const Piece& other, int number) const {
  constexpr double kFlattest = 0.1;  // sine; what crosses at more belongs to sheets that cross each other
  VyrPCurve* const pcurves[] = {piece.pcurves[number], other.pcurves[number]};
  // Two straight curves cannot touch at a single place without crossing.
  if (pcurves[0]->IsStraight() && pcurves[1]->IsStraight()) return {};
  VyrCrvLimits limits[2];
  for (const int i : {0, 1}) {
    const Piece& one = i == 0 ? piece : other;
    // The pieces are limited by parameters of their own curves, while the intersection runs on the
    // parameter curves.
    limits[i] = one.curve->ConvertLimits({{one.from, one.curve}, {one.to, one.curve}}, pcurves[i]);
  }
  const std::unique_ptr<VyrIntersectionPCrvPCrv> meeting(
      VyrCreateIntersection(into_->GetFactory(), configuration_, pcurves[0], limits[0], pcurves[1], limits[1]));
  meeting->Run();
  std::vector<VyrMathPoint> places;
  const auto addTouch = [&](double at) {
    const double sharp = FindSharpTouch(*pcurves[0], limits[0], *pcurves[1], limits[1], at, resolution_);
    places.push_back(pcurves[0]->EvalPoint({sharp, pcurves[0]}));
  };
  meeting->BeginningPoint();
  while (meeting->NextPoint()) {
    const VyrCrvParam at = meeting->GetCurveParam(1);
    VyrMathVector ways[] = {pcurves[0]->EvalFirstDerivative(at),
                            pcurves[1]->EvalFirstDerivative(meeting->GetCurveParam(2))};
    for (VyrMathVector& way : ways) way.Normalize();
    // A sine of 0.1 is an angle of just under 6 degrees. Crossings steeper than that are no
    // touches.
    if ((ways[0] ^ ways[1]).Norm() < kFlattest) addTouch(at.GetParam());
  }
  // Mostly they stay together for a while.
  meeting->BeginningCurve();
  while (meeting->NextCurve()) {
    VyrCrvParam from, to;
    meeting->GetCurveParams(1, from, to);
    // A shared stretch is reduced to one place, starting from its middle, which FindSharpTouch
    // then refines.
    addTouch(0.5 * (from.GetParam() + to.GetParam()));
  }
  std::erase_if(places, [&](const VyrMathPoint& place) {
    const auto isEnd = [&](int node) { return nodes_.Covers(node, place); };
    return std::ranges::any_of(piece.nodes, isEnd) || std::ranges::any_of(other.nodes, isEnd);
  });
  return places;
}

// An operand that touches itself has pieces on different faces that meet on one face of the other operand.
void VyrContactFinder::MakeNodesOfTouches() {
  const auto makeSide = [&](VyrCell* support, const VyrMathPoint& place) {
    if (support->GetDimension() == 2) return MakeSide(static_cast<VyrFace*>(support), place);
    auto* const edge = static_cast<VyrEdge*>(support);
    return MakeSide(edge, place, VyrFindFootOn(*edge, place));
  };
  const VyrBoxTree tree = MakeTreeOfPieces();
  for (const auto& [i, j] : tree.FindPairs(tree, resolution_)) {
    const Piece &piece = pieces_[i], &other = pieces_[j];
    // The tree is searched against itself, so a pair can come up in both orders and a piece with
    // itself. This leaves each pair once, and skips pieces that already share a node.
    if (j <= i || std::ranges::find_first_of(piece.nodes, other.nodes) != std::end(piece.nodes)) continue;
    for (const int k : {0, 1}) {
      if (piece.supports[k] != other.supports[k] || piece.supports[k]->GetDimension() != 2) continue;
      for (const VyrMathPoint& place : FindTouches(piece, other, k)) {
        const int node = nodes_.Add(place, makeSide(piece.supports[0], place), makeSide(piece.supports[1], place));
        // Add knows only the supports of the first piece. Operand k is the same face for both, so
        // what is still to be told is where the second piece lies on the other operand.
        nodes_.Join(node, 1 - k, makeSide(other.supports[1 - k], place));
      }
    }
  }
}

// There is a box for every piece, dropped ones included, so that the numbers from the tree are
// those of pieces_.
VyrBoxTree VyrContactFinder::MakeTreeOfPieces() const {
  std::vector<VyrMathBox> boxes;
  for (const Piece& piece : pieces_) {
    const VyrCrvLimits limits({piece.from, piece.curve}, {piece.to, piece.curve});
    piece.curve->GetBoundingBox(boxes.emplace_back(), &limits);
  }
  return VyrBoxTree(boxes);
}

// Cuts every piece at the nodes that lie inside it. The nodes of touches have to be made before
// the loop, or the pieces that touch would not be cut there.
void VyrContactFinder::SplitPiecesAtNodes() {
  const bool haveMoved = UseMainNodes();
  MakeNodesOfTouches();
  const VyrBoxTree tree = MakeTreeOfPieces();
  Cuts cuts;
  // The tree only preselects, with the room of the widest gap. FindOnPiece then decides with the
  // room that fits the single piece.
  const double room = nodes_.GetRoomInGap(HasGaps() ? GetWidestGap() : 0);
  for (int node = 0; node < nodes_.Size(); ++node) {
    if (nodes_[node].main >= 0) continue;
    const VyrMathPoint& point = nodes_[node].point;
    for (const int i : tree.Find({point, point}, room)) {
      if (const std::optional<double> at = FindOnPiece(node, pieces_[i])) cuts[i].emplace_back(*at, node);
    }
  }
  if (!cuts.empty() || haveMoved) CutPieces(cuts);
}

void VyrContactFinder::CutPieces(Cuts& cuts) {
  std::vector<std::vector<Piece>> parts;
  for (int i = 0; i < static_cast<int>(pieces_.size()); ++i) {
    std::vector<std::pair<double, int>>& stops = cuts[i];
    // Stops are found in the order of the nodes and must be sorted along the curve before the
    // piece is cut from its start.
    std::sort(stops.begin(), stops.end());
    Piece rest = pieces_[i];
    std::vector<Piece>& ofPiece = parts.emplace_back();
    // The empty entry stays in parts, since ReplacePieces matches entries to old pieces by their
    // position.
    if (rest.isDropped) continue;
    // A piece from 0 to 10 with stops at 3 and 6 gives 0 to 3, 3 to 6 and, as the rest, 6 to 10.
    // Neighbouring parts share the node of the stop.
    for (const auto& [at, node] : stops) {
      Piece& part = ofPiece.emplace_back(rest);
      part.to = rest.from = at;
      part.nodes[1] = rest.nodes[0] = node;
    }
    ofPiece.push_back(rest);
  }
  ReplacePieces(parts);
}

// Those that overlap are the same now.
void VyrContactFinder::ReplacePieces(const std::vector<std::vector<Piece>>& parts) {
  // Needs exactly one entry in parts for each old piece, empty if nothing is left of it. Callers
  // pass copies, since the old pieces are gone from here on.
  pieces_.clear();
  piecesBetween_.clear();
  std::vector<std::vector<int>> numbers(parts.size());
  for (std::size_t i = 0; i < parts.size(); ++i) {
    for (const Piece& part : parts[i]) {
      // A negative number means that no piece stands for this part, so a rim must not refer to it.
      if (const int piece = AddPiece(part); piece >= 0) numbers[i].push_back(piece);
    }
  }
  for (auto& [faces, rim] : rimPieces_) {
    std::vector<int> now;
    // If old piece 2 of a rim became the new pieces 4 and 5, the rim now lists 4 and 5 in its
    // place.
    for (const int piece : rim) now.insert(now.end(), numbers[piece].begin(), numbers[piece].end());
    rim = now;
  }
}

// Counts the ends at each node, so a piece that starts and ends at the same node counts twice
// there.
std::vector<int> VyrContactFinder::CountPiecesAtNodes() const {
  std::vector<int> counts(nodes_.Size(), 0);
  for (const Piece& piece : pieces_) {
    if (piece.isDropped) continue;
    for (const int node : piece.nodes) ++counts[node];
  }
  return counts;
}

namespace {
// What two nodes have in common on one operand.
bool AreTwoCorners(const VyrContactSide& a, const VyrContactSide& b) {
  return a.vertex && b.vertex && a.vertex != b.vertex;
}

// Also with what crosses an edge beside its end there.
bool AreOneCorner(const VyrContactSide& a, const VyrContactSide& b) {
  if (a.vertex && b.vertex) return a.vertex == b.vertex;
  return (a.vertex && b.edge && a.vertex->IsBounding(b.edge)) || (b.vertex && a.edge && b.vertex->IsBounding(a.edge));
}

// On edges so close to each other that nothing is between them.
bool AreBesideEachOther(const VyrContactNode& a, const VyrContactNode& b, int k, double resolution) {
  // Each node must be near the edge of the other one. Near in one direction only is not enough.
  const VyrEdge *const first = a.sides[k].edge, *const second = b.sides[k].edge;
  return first && second && first != second && VyrGetDistanceFrom(*second, a.point) < resolution &&
         VyrGetDistanceFrom(*first, b.point) < resolution;
}

// One on an edge, and one in a face that ends there, hardly clear of it: where one edge of the other operand passes.
bool IsBesideEdge(const VyrContactNode& onEdge, const VyrContactNode& inFace, int k, double resolution) {
  const VyrEdge* const passing = onEdge.sides[1 - k].edge;
  if (!passing || passing != inFace.sides[1 - k].edge) return false;
  const VyrContactSide &a = onEdge.sides[k], &b = inFace.sides[k];
  if (!a.edge || b.edge || b.vertex || !b.face || !a.edge->IsBounding(b.face)) return false;
  return VyrGetDistanceFrom(*a.edge, inFace.point) < kVyrAlongEdge * resolution;
}
}  // namespace

// Unites the two ends of pieces too short to lead anywhere. The degrees are counted once, before
// any uniting, and go by the numbers the pieces still hold, so SettlePieces must come last.
void VyrContactFinder::DropShortPieces() {
  const std::vector<int> degrees = CountPiecesAtNodes();
  for (Piece& piece : pieces_) {
    // Asked anew for each piece, because an earlier one in this loop may have united its ends
    // already.
    const int start = nodes_.GetMain(piece.nodes[0]), end = nodes_.GetMain(piece.nodes[1]);
    // What ends freely has gone there and back between two edges that nearly meet.
    const bool isSpur = degrees[piece.nodes[0]] == 1 || degrees[piece.nodes[1]] == 1;
    if (start == end || !StaysInOnePlace(piece, start, end, isSpur)) continue;
    nodes_.Unite(start, end);
    piece.isDropped = true;
  }
  UniteEndsBesideNodes(degrees);
  SettlePieces();
}

// Compares the length with a limit that depends on the surroundings: the resolution in general,
// the larger reach for spurs and at corners, and more still along edges with a gap.
bool VyrContactFinder::StaysInOnePlace(const Piece& piece, int start, int end, bool isSpur) const {
  const VyrContactNode &first = nodes_[start], &last = nodes_[end];
  const auto isAnySide = [&](const auto& isMeant) {
    return isMeant(first.sides[0], last.sides[0]) || isMeant(first.sides[1], last.sides[1]);
  };
  // Two different vertices of one operand are never united, however short the piece between them.
  if (isAnySide(AreTwoCorners)) return false;
  const double reach = VyrContactNodes::kReach * resolution_;
  const bool isAtCorner = isAnySide(AreOneCorner);
  double shortest = isSpur || isAtCorner ? reach : resolution_;
  double length = VyrGetCurveLength(*piece.curve, piece.from, piece.to);
  // Along a joined edge what is no longer than its gap leads to no other place.
  for (const VyrCell* const support : piece.supports) {
    const double gap = GetGapOf(support);
    // The cast below relies on this test: only an edge can have a gap wider than the resolution.
    if (gap <= resolution_) continue;
    const auto& edge = static_cast<const VyrEdge&>(*support);
    shortest = std::max(shortest, isAtCorner ? nodes_.GetRoomInGap(gap) : gap + reach);
    // Within a gap the curve may wander, so the way between the feet on the edge counts if it is
    // shorter.
    length = std::min(length, VyrGetFootOn(edge, first.point).DistanceTo(VyrGetFootOn(edge, last.point)));
  }
  if (length < shortest) return true;
  return length < reach && std::ranges::any_of(std::array{0, 1}, [&](int k) {
           return AreBesideEachOther(first, last, k, resolution_) || IsBesideEdge(first, last, k, resolution_) ||
                  IsBesideEdge(last, first, k, resolution_);
         });
}

// In the corners of both faces the search may miss a short piece.
void VyrContactFinder::UniteEndsBesideNodes(const std::vector<int>& degrees) {
  const auto isEnd = [&](int node) { return degrees[node] == 1; };
  std::vector<int> otherEnds(degrees.size(), -1);  // of the one piece that ends at a node
  for (const Piece& piece : pieces_) {
    if (piece.isDropped) continue;
    // With several pieces at a node the last one wins, so the entry is only meaningful where the
    // degree is 1.
    for (const int end : {0, 1}) otherEnds[piece.nodes[end]] = piece.nodes[1 - end];
  }
  for (int node = 0; node < static_cast<int>(degrees.size()); ++node) {
    if (nodes_[node].main >= 0 || !isEnd(node)) continue;
    // Another free end is preferred. Only if there is none may a node in a corner join one where
    // more pieces meet.
    int other = nodes_.FindBeside(node, isEnd);
    // What ends in a corner may go on from beside it.
    const bool isInCorner = nodes_[node].sides[0].vertex || nodes_[node].sides[1].vertex;
    // The other end of the node's own piece is excluded, or that piece would be closed onto
    // itself.
    const auto leadsOn = [&](int next) { return degrees[next] > 1 && otherEnds[node] != next; };
    if (other < 0 && isInCorner) other = nodes_.FindBeside(node, leadsOn);
    if (other >= 0) nodes_.Unite(node, other);
  }
}

// Makes the pieces refer to main nodes, so that ends at united places compare as equal.
bool VyrContactFinder::UseMainNodes() {
  bool haveMoved = false;
  for (Piece& piece : pieces_) {
    for (int& node : piece.nodes) haveMoved |= std::exchange(node, nodes_.GetMain(node)) != node;
  }
  return haveMoved;
}

void VyrContactFinder::SettlePieces() {
  if (!UseMainNodes() && std::ranges::none_of(pieces_, &Piece::isDropped)) return;
  std::vector<std::vector<Piece>> left;
  for (const Piece& piece : pieces_) {
    // A dropped piece leaves an empty entry, which keeps the positions that ReplacePieces goes by.
    left.emplace_back();
    if (!piece.isDropped) left.back().push_back(piece);
  }
  ReplacePieces(left);
}

// Drops whole groups of connected pieces that stay around one place. A single piece that goes
// further keeps its entire group. If either operand has no faces, nothing is dropped.
void VyrContactFinder::DropCrumbs() {
  if (!operands_[0].faces.Size() || !operands_[1].faces.Size()) return;
  VyrUnitedSets connected(nodes_.Size());
  for (const Piece& piece : pieces_) {
    if (!piece.isDropped) connected.Unite(piece.nodes[1], piece.nodes[0]);
  }
  std::vector<bool> isLarge(nodes_.Size(), false);
  const double reach = VyrContactNodes::kReach * resolution_;
  for (const Piece& piece : pieces_) {
    if (piece.isDropped) continue;
    const int head = connected.Find(piece.nodes[0]);
    // Start, middle and end are measured from the node that stands for the group. The middle is
    // needed for a piece that returns to where it began.
    for (const double at : {piece.from, 0.5 * (piece.from + piece.to), piece.to}) {
      if (piece.curve->EvalPoint({at, piece.curve}).DistanceTo(nodes_[head].point) > reach) isLarge[head] = true;
    }
  }
  for (Piece& piece : pieces_) {
    if (!isLarge[connected.Find(piece.nodes[0])]) piece.isDropped = true;
  }
}

namespace {

// How fast the surface bends towards its normal on a way in its tangent plane, by the square of the way.
double GetBend(const VyrSurface& surface, const VyrSurParam& at, const VyrMathVector& way,
               const VyrMathVector& normal) {
  // The way is split into steps du and dv along the first derivatives, and the second derivatives
  // are summed with these. A surface leaves its tangent plane by about half this value times the
  // square of the distance. Where the way cannot be split, the bend counts as 0.
  VyrSurDerivatives d;
  surface.EvalAt(at.GetU(), at.GetV(), 2, d);
  double du = 0, dv = 0;
  if (!VyrSolveInPlane(d(1, 0), d(0, 1), way, du, dv)) return 0;
  return (d(2, 0) * du * du + 2 * d(1, 1) * du * dv + d(0, 2) * dv * dv) * normal;
}

}  // namespace

// Where surfaces hardly pass through each other only parts of their branches may be found. They end inside both faces,
// and these stay within the resolution on the whole way across to where they part.
bool VyrContactFinder::IsPartOfTouch(const Piece& piece) const {
  const auto isInside = [&](int node) {
    return std::ranges::all_of(nodes_[node].sides,
                               [](const VyrContactSide& side) { return !side.vertex && !side.edge; });
  };
  if (!std::ranges::all_of(piece.nodes, isInside)) return false;
  const VyrCrvParam middle(0.5 * (piece.from + piece.to), piece.curve);
  const VyrMathPoint point = piece.curve->EvalPoint(middle);
  VyrSurParam at[2];
  VyrMathVector normals[2];
  for (const int k : {0, 1}) {
    const VyrSurface* const surface = piece.pcurves[k]->GetSurface();
    if (!surface->GetParam(point, at[k]) || !surface->EvalNormal(at[k], normals[k])) return false;
  }
  const VyrMathVector along = normals[0] ^ normals[1];
  const double sine = along.Norm();
  if (sine < kTangent) return false;  // they may touch along a line that ends there
  // A unit vector in the tangent plane of the first surface, at right angles to the line where the
  // surfaces cross.
  const VyrMathVector across = (normals[0] ^ along) / sine;
  // Both bends are taken towards the first normal, so their difference tells how fast the surfaces
  // curve apart.
  const double bend = GetBend(*piece.pcurves[0]->GetSurface(), at[0], across, normals[0]) -
                      GetBend(*piece.pcurves[1]->GetSurface(), at[1], across, normals[0]);
  // At a distance t across, the surfaces are about sine * t - bend * t * t / 2 apart, at most sine
  // * sine / (2 * bend) before they meet again. With a sine of 0.01 and a bend of 1 that is
  // 0.00005, which is within a resolution of 0.0001.
  return sine * sine < 2 * std::abs(bend) * resolution_;
}

// Removes pieces with a free end, and then those whose ends become free by that, until nothing
// changes. Pieces with negative branches are always kept.
void VyrContactFinder::DropDeadEnds() {
  std::vector<std::vector<int>> around(nodes_.Size());
  std::vector<int> degrees = CountPiecesAtNodes(), open;
  for (int i = 0; i < static_cast<int>(pieces_.size()); ++i) {
    if (pieces_[i].isDropped) continue;
    for (const int node : pieces_[i].nodes) around[node].push_back(i);
    open.push_back(i);
  }
  // Beside no edge both branches run through faces so close to each other that they part a wedge there.
  const auto partsWedge = [](const Piece& piece) {
    return piece.branches > 0 &&
           std::ranges::all_of(piece.supports, [](const VyrCell* support) { return support->GetDimension() == 2; });
  };
  while (!open.empty()) {
    Piece& piece = pieces_[open.back()];
    open.pop_back();
    if (piece.isDropped || piece.branches < 0) continue;
    // An odd number of branches, or a wedge, protects a piece from being dropped unless it is only
    // part of a touch.
    if ((piece.branches % 2 == 1 || partsWedge(piece)) && !IsPartOfTouch(piece)) continue;
    if ((degrees[piece.nodes[0]] != 1 && degrees[piece.nodes[1]] != 1) || PartsJoinedFaces(piece)) continue;
    piece.isDropped = true;
    for (const int node : piece.nodes) {
      // Only a node that has just come down to one piece can make a new dead end, so its pieces
      // are looked at again.
      if (--degrees[node] == 1) open.insert(open.end(), around[node].begin(), around[node].end());
    }
  }
}

// Gives 1 if the piece's curve runs the way the result should, -1 if against it, and 0 if that
// cannot be told.
int VyrContactFinder::GetRunningSense(const Piece& piece) const {
  const VyrCrvParam middle(0.5 * (piece.from + piece.to), piece.curve);
  VyrMathVector along = piece.curve->EvalFirstDerivative(middle), normals[2];
  along.Normalize();
  for (const int k : {0, 1}) {
    // An operand without faces consists of edges, and then the direction of the supporting edge
    // decides alone, turned by the sense noted for it.
    if (operands_[k].faces.Size()) continue;
    auto* const edge = static_cast<VyrEdge*>(piece.supports[k]);
    VyrCrvParam at;
    VyrMathVector tangent;
    if (!edge->GetCurve()->GetParam(piece.curve->EvalPoint(middle), at) || !edge->GetTangent(at, tangent)) return 0;
    return tangent * along * operands_[k].senses.at(edge) > 0 ? 1 : -1;
  }
  for (const int k : {0, 1}) {
    VyrListPtrVyrCell faces{piece.supports[k]};
    if (piece.supports[k]->GetDimension() == 1) {
      faces.RemoveAll();
      piece.supports[k]->GetBoundedCells(nullptr, faces);
    }
    // At an edge the normals of its faces are added up, each turned by its sense. Faces without a
    // sense do not count.
    for (VyrCell* const cell : faces) {
      const short sense = FindSense(k, cell);
      if (!sense) continue;
      auto* const face = static_cast<VyrFace*>(cell);
      VyrSurParam at;
      VyrMathVector normal;
      face->GetSurface()->GetParam(piece.curve->EvalPoint(middle), at);
      if (face->EvalNormal(at, normal)) normals[k] += normal * sense;
    }
    normals[k].Normalize();
  }
  const double sense = (normals[1] ^ normals[0]) * along;
  // Where the normals are nearly parallel their cross product has no reliable direction, so the
  // piece has no say.
  return std::abs(sense) < kTangent ? 0 : sense > 0 ? 1 : -1;
}

// Pieces follow one another through places where two of them meet.
std::vector<std::vector<VyrContactFinder::Step>> VyrContactFinder::ChainPieces() const {
  std::vector<VyrFewList<int>> around(nodes_.Size());
  for (int i = 0; i < static_cast<int>(pieces_.size()); ++i) {
    if (pieces_[i].isDropped) continue;
    for (const int node : pieces_[i].nodes) around[node].push_back(i);
  }
  std::vector<bool> used(pieces_.size(), false);
  for (std::size_t i = 0; i < pieces_.size(); ++i) used[i] = pieces_[i].isDropped;
  const auto follow = [&](int piece, int node, std::vector<Step>& chain) {
    while (true) {
      // The sense is 1 if the chain enters the piece at its first node, and -1 if it runs through
      // it backwards.
      const int sense = pieces_[piece].nodes[0] == node ? 1 : -1;
      chain.push_back({piece, sense});
      used[piece] = true;
      node = pieces_[piece].nodes[sense == 1 ? 1 : 0];
      // A chain ends at a free end and at a branching, since only exactly two pieces follow each
      // other clearly.
      if (around[node].size() != 2) return;
      const int next = around[node][around[node][0] == piece ? 1 : 0];
      // This is how a closed chain ends, on coming back to the piece it started with.
      if (used[next]) return;
      piece = next;
    }
  };
  std::vector<std::vector<Step>> chains;
  // Open strings first, then the closed ones that are left.
  for (const bool isOpen : {true, false}) {
    for (int i = 0; i < static_cast<int>(pieces_.size()); ++i) {
      for (const int end : {0, 1}) {
        const int node = pieces_[i].nodes[end];
        if (!used[i] && (!isOpen || around[node].size() != 2)) follow(i, node, chains.emplace_back());
      }
    }
  }
  return chains;
}

// Makes the vertex on first demand and keeps it in the node, so all edges that end there share it.
VyrVertex* VyrContactFinder::RequireVertex(int number) {
  VyrContactNode& node = nodes_[number];
  if (node.vertex) return node.vertex;
  node.vertex = into_->CreateVertex(into_->GetFactory()->CreateMacroPoint());
  for (const VyrContactSide& side : node.sides) VyrLayVertexOn(node.vertex, side, true);
  for (const VyrContactSide& side : node.passes) VyrLayVertexOn(node.vertex, side, true);
  if (const auto common = commonFaceOf_.find(number); common != commonFaceOf_.end()) {
    VyrLyingLink link;
    link.cell = node.vertex;
    link.support = common->second;
    node.vertex->GetLyingLinks().Add(link);
  }
  return node.vertex;
}

// Creates the edge with its two vertices and links it to the cells it lies on. The sense tells
// whether the edge runs along the curve or against it.
VyrEdge* VyrContactFinder::MakeEdge(Piece& piece, int sense) {
  VyrGeoFactory* const factory = into_->GetFactory();
  piece.edge = into_->CreateEdge(piece.curve, static_cast<short>(sense));
  for (const int end : {0, 1}) {
    VyrPointOnEdgeCurve* const point =
        factory->CreatePointOnEdgeCurve(piece.curve, piece.curve, {end == 0 ? piece.from : piece.to, piece.curve});
    // The vertex where the edge starts gets 1, the other -1. With a sense of -1 the edge starts at
    // the end of the curve, so it is the node at to that gets 1.
    piece.edge->AddBoundingCell(RequireVertex(piece.nodes[end]), (end == 0) == (sense == 1) ? 1 : -1, point);
    ++nodes_[piece.nodes[end]].uses;
  }
  for (const int k : {0, 1}) {
    VyrLyingLink link;
    link.cell = piece.edge;
    link.support = piece.supports[k];
    link.active = true;
    // Only a face can hold a parameter curve as the place of the link. On an edge the link goes
    // without.
    if (link.support->GetDimension() == 2) link.place = piece.pcurves[k];
    piece.edge->GetLyingLinks().Add(link);
    for (VyrCell* const edge : piece.along[k]) {
      VyrLyingLink further;
      further.cell = piece.edge;
      further.support = edge;
      further.active = true;
      piece.edge->GetLyingLinks().Add(further);
    }
    for (const VyrWayInFace& way : piece.others[k]) {
      if (way.face == link.support) continue;
      // A face that the supporting edge bounds is already reached through that edge. Any other
      // face needs the new edge laid into it.
      if (!link.support->IsBounding(way.face)) {
        VyrLayEdgeIn(piece.edge, way, true);
      } else if (static_cast<const VyrEdge*>(link.support)->GetCurve()->GetGap() > resolution_) {
        VyrGivePCurve(piece.edge, way);  // the sheets end apart
      }
    }
  }
  return piece.edge;
}

// Turns each chain into a string of edges with a common direction, found by a vote of its pieces.
void VyrContactFinder::MakeStrings() {
  for (std::vector<Step>& chain : ChainPieces()) {
    int sense = 0;
    // The step's sense turns the vote of a piece into the direction of the chain. Votes of 1, -1
    // and -1 add up to -1, so that chain is reversed, while a sum of 0 leaves it as it is.
    for (const Step& step : chain) sense += step.sense * GetRunningSense(pieces_[step.piece]);
    if (sense < 0) {
      std::reverse(chain.begin(), chain.end());
      // Reversing the order alone would break the string, as each piece must also be run through
      // the other way.
      for (Step& step : chain) step.sense = -step.sense;
    }
    String& string = strings_.emplace_back();
    for (const Step& step : chain) string.edges.Append(MakeEdge(pieces_[step.piece], step.sense));
    // The list counts from 1, and a chain has at least one step, so the first and the last edge
    // exist.
    string.start = string.edges[1]->GetStartVertex();
    string.end = string.edges[string.edges.Size()]->GetEndVertex();
    string.isClosed = string.start == string.end;
  }
}

// Gives each string a wire of its own and each isolated vertex a domain of its own. It reads
// strings_, so MakeStrings has to run first.
void VyrContactFinder::AddDomains() {
  for (const String& string : strings_) {
    VyrWire* const wire = into_->CreateWire();
    for (VyrEdge* const edge : string.edges) wire->AddCell(edge);
    into_->AddDomain(wire);
  }
  for (VyrVertex* const vertex : isolated_) {
    VyrVertexInVolume* const domain = into_->CreateVertexDomain();
    domain->AddCell(vertex);
    into_->AddDomain(domain);
  }
}
