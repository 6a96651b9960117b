/*
 * Follows straight lines over the faces of a shell, from one face across an edge to the next. The
 * constructor gives each face a chart and lists, by edge, the border pieces lying on it; the other
 * methods read this shared state. A line advances in the parameters of its face, the first border
 * piece it leaves over is sought and made exact, and its direction is carried over the edge. At a
 * free border a flat face is followed on over the hole, so a ray may hold legs beyond its way out,
 * which callers can cut off or examine.
 */
#include "ShellRays.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "FindZeroBetween.h"
#include "NormalInShell.h"
#include "StraightestSteps.h"
#include "TracedNodes.h"
#include "UnrolledCone.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrFaceTree.h"
#include "VyrGeoFactory.h"
#include "VyrGreatCircle.h"
#include "VyrNearestTurn.h"
#include "VyrPCurve.h"
#include "VyrPlane.h"
#include "VyrResultCurves.h"
#include "VyrShellGaps.h"
#include "VyrSolveInPlane.h"
#include "VyrSphere.h"
#include "VyrSurface.h"

namespace {

constexpr double kLeastStep = 1e-6;
constexpr double kEntry = 1e-9;  // so far a line that has come over an edge does not leave over it again

// The face lies to the left of its border, as seen from the border's side: a line that comes in there starts on it.
bool Leaves(const VyrFlatBorder& border, const VyrFlatChain::Piece& piece, const VyrMathVector2D& along,
            const VyrMathVector2D& way) {
  // A piece with to < from is run against its parameter, so its derivative points backwards and
  // the side is turned. With side 1 and a derivative (0, 1), a way (1, 0) gives 0 * 0 - 1 * 1 = -1
  // and leaves; a way exactly along the border gives 0 and does not.
  return (along ^ way) * (piece.to < piece.from ? -border.GetSide() : border.GetSide()) < 0;
}

// Places at which a part of a border that hardly bends meets a straight line, by the parameter of the border. `eval`
// answers the place there, and how the border runs on.
template <class Eval, class Visit>
void FindMeetings(Eval eval, bool isStraight, double low, double high, const VyrMathPoint2D& from,
                  const VyrMathVector2D& way, Visit visit) {
  VyrMathVector2D derivative;
  // Zero where the border lies on the line through `from`, with opposite signs on its two sides.
  const auto getSide = [&](double t) { return way ^ (eval(t, derivative) - from); };
  const auto getChange = [&](double t) {
    eval(t, derivative);
    return way ^ derivative;
  };
  const auto visitBetween = [&](double a, double atA, double b, double atB) {
    // Zero counts as positive, so a meeting right at a shared end is not told twice: sides -1, 0,
    // 1 give one visit, from the first part.
    if ((atA < 0) != (atB < 0)) visit(FindZeroBetween(getSide, a, atA, b, atB));
  };
  const double atLow = getSide(low), atHigh = getSide(high);
  if (!isStraight) {
    // One that starts on the border may leave over it close by: each side of the place farthest from it has its own.
    const double changeLow = getChange(low), changeHigh = getChange(high);
    // The border turns back towards the line where it runs parallel to the way. Without the split,
    // sides such as -1 at both ends would hide two meetings around a top of 1. One such turn is
    // allowed for, so parts must bend little.
    if ((changeLow < 0) != (changeHigh < 0)) {
      const double top = FindZeroBetween(getChange, low, changeLow, high, changeHigh), atTop = getSide(top);
      visitBetween(low, atLow, top, atTop);
      visitBetween(top, atTop, high, atHigh);
      return;
    }
  }
  visitBetween(low, atLow, high, atHigh);
}

// In space, of length 1.
template <class Frame>
VyrMathVector GetAhead(const Frame& frame, const VyrMathVector2D& way) {
  VyrMathVector ahead = frame.du * way.GetX() + frame.dv * way.GetY();
  ahead.Normalize();
  return ahead;
}

}  // namespace

ShellRays::~ShellRays() = default;

// The numbers that the face tree answers are used as indexes into charts_, so the charts have to
// be made in the order of the list.
ShellRays::ShellRays(VyrBody* shell, const VyrListPtrVyrFace& faces)
    : resolution_(shell->GetFactory()->GetResolution()), faces_(VyrFaceTree::Get(faces)) {
  for (VyrFace* const face : faces) {
    Chart chart{face, face->GetSurface(), VyrFaceBorder::Get(face), {}, {}, 1, false, nullptr, nullptr};
    if (const auto* const cone = VyrAs<VyrCone>(chart.surface))
      chart.cone = std::make_shared<const UnrolledCone>(*cone, chart.border->GetFlatBorder());
    // On these a straight line in the chart is also straight on the surface, so one step can cover
    // the whole face. On the others the way bends in the parameters and goes in steps.
    chart.isFlat = chart.cone || VyrAs<VyrPlane>(chart.surface) || VyrAs<VyrCylinder>(chart.surface);
    if (!chart.isFlat) {
      VyrMathPoint2D low, high;
      chart.border->GetFlatBorder().GetExtremities(low, high);
      chart.steps = std::make_shared<const StraightestSteps>(*chart.surface, low, high);
    }
    VyrSurParam inside;
    VyrMathVector normal;
    // Surface normals may point to either side of the shell. The sense turns them all to the same
    // one, which carrying a direction over an edge relies on; it stays 1 where no inner place or
    // normal is found.
    if (face->GetInnerParam(inside) && chart.surface->EvalNormal(inside, normal))
      chart.sense = normal * EvalNormalInShell(shell, face, inside) < 0 ? -1 : 1;
    const int number = static_cast<int>(charts_.size());
    std::unordered_map<const VyrPCurve*, std::vector<VyrBorderUse>> usesOn;  // a seam may have one curve for both
    for (const VyrBorderUse use : chart.border->GetUses()) {
      if (use.edge && use.pcurve) usesOn[use.pcurve].push_back(use);
    }
    const auto& chains = chart.border->GetFlatBorder().GetChains();
    std::vector<VyrMathBox> boxes;
    for (const auto& chain : chains) boxes.push_back(chain->GetBox());
    chart.chains = VyrBoxTree(boxes);
    for (std::size_t c = 0; c < chains.size(); ++c) {
      const auto& pieces = chains[c]->GetPieces();
      chart.edges.emplace_back(pieces.size(), nullptr);
      for (std::size_t i = 0; i < pieces.size(); ++i) {
        const auto there = usesOn.find(pieces[i].curve);
        if (there == usesOn.end()) continue;
        // Two uses on one curve differ in where they start. The comparison is exact, and a piece
        // that matches no use keeps a null edge, at which a ray ends.
        const auto use = std::ranges::find_if(
            there->second, [&](const VyrBorderUse& one) { return one.start.GetParam() == pieces[i].from; });
        if (use == there->second.end()) continue;
        chart.edges[c][i] = use->edge;
        // The number of entries here classes the edge: one is a free border, two join faces or
        // close a seam, and more mean that the shell touches itself.
        uses_[use->edge].push_back({number, static_cast<int>(c), static_cast<int>(i)});
      }
    }
    numbers_[face] = number;
    charts_.push_back(std::move(chart));
  }
}

std::vector<const VyrEdge*> ShellRays::GetBorder() const {
  std::vector<const VyrEdge*> border;
  for (const Chart& chart : charts_) {
    for (const std::vector<VyrEdge*>& chain : chart.edges) {
      std::ranges::copy_if(chain, std::back_inserter(border),
                           [&](const VyrEdge* edge) { return edge && GetUses(edge).size() == 1; });
    }
  }
  return border;
}

// The answer points into the legs of the ray, so it holds only as long as they are not changed.
// Null means that no leg goes out over a free border.
const ShellRays::Leg* ShellRays::FindWayOut(const Ray& ray) const {
  const auto out =
      std::ranges::find_if(ray.legs, [&](const Leg& leg) { return leg.exit && GetUses(leg.exit).size() == 1; });
  return out == ray.legs.end() ? nullptr : &*out;
}

// The leg that goes out is included. The span refers to the legs of the ray and must not outlive
// them.
std::span<const ShellRays::Leg> ShellRays::GetInside(const Ray& ray) const {
  const Leg* const out = FindWayOut(ray);
  return out ? std::span(ray.legs.data(), out + 1) : std::span(ray.legs);
}

// Takes the rest of the length straight on in space from the free border, and looks for flat faces
// whose surface, prolonged beyond their border, passes through the place of exit. Whether a way
// really reaches the face is left to the callers.
std::vector<ShellRays::WayOn> ShellRays::FindWaysOn(const Ray& ray, double length) const {
  std::vector<WayOn> ways;
  if (!EndsOnBorder(ray) || length - ray.GetLast().end <= resolution_) return ways;
  const VyrMathPoint& from = ray.GetLast().exitAt;
  const VyrMathVector ahead = ray.GetLast().ahead * (length - ray.GetLast().end);
  for (const int face : faces_->GetTree().Find({from, from + ahead}, resolution_)) {
    const VyrMathPoint2D start = FindParam(face, from);
    if (IsFlat(face) && EvalPoint(face, start).DistanceTo(from) <= resolution_)
      ways.push_back({face, start, start + Flatten(face, start, ahead)});
  }
  return ways;
}

// Legs after the way out mean that the ray has already come back on its own face. Otherwise a way
// on counts if it ends inside a face, or leaves one, since it must have been on it before.
bool ShellRays::ComesBack(const Ray& ray, double length) const {
  if (GetInside(ray).size() < ray.legs.size()) return true;
  const auto meetsFace = [&](const WayOn& way) {
    const double left = (way.to - way.from).Norm();
    return IsInside(way.face, way.to) ||
           FindExit(charts_[way.face], way.from, way.to, left, {nullptr, resolution_}).chain >= 0;
  };
  return std::ranges::any_of(FindWaysOn(ray, length), meetsFace);
}

// Adds one leg that spans the hole and the part of the face behind it, up to the full length. The
// ways were found before the ray is changed, and the first that ends inside a face is taken.
void ShellRays::GoOverHole(Ray& ray, double length) const {
  for (const WayOn& way : FindWaysOn(ray, length)) {
    if (!IsInside(way.face, way.to)) continue;
    const VyrMathVector ahead = GetAhead(EvalFrame(charts_[way.face], way.to), way.to - way.from);
    ray.legs.push_back({way.face, way.from, way.to, ray.GetLast().end, length, nullptr, {}, ahead});
    ray.isWhole = true;
    return;
  }
}

bool ShellRays::HasFold() const {
  constexpr double kSmooth = 0.01;
  return std::ranges::any_of(uses_, [&](const auto& edge) {
    if (edge.second.size() != 2) return false;
    VyrCrvParam middle;
    middle.SetParam(0.5, edge.first->GetLimits());
    VyrMathVector normals[2];
    for (const int k : {0, 1}) {
      const Use& use = edge.second[k];
      normals[k] = EvalNormal(use.face, EvalBorder(use, *edge.first, middle).uv);
    }
    // The normals have length 1, so this is the sine of the angle between them: 0.01 is about 0.6
    // degrees. One place in the middle stands for the whole edge.
    return (normals[0] ^ normals[1]).Norm() > kSmooth;
  });
}

bool ShellRays::TouchesItself() const {
  return std::ranges::any_of(uses_, [](const auto& edge) { return edge.second.size() > 2; });
}

// Gives -1 for a face that is not in the shell; Shoot answers a start on such a number with an
// empty ray.
int ShellRays::FindFace(const VyrFace* face) const {
  const auto found = numbers_.find(face);
  return found == numbers_.end() ? -1 : found->second;
}

// The tree tells by boxes, which reach beyond the faces, so each candidate must also have the
// place inside its border and within the resolution of its surface. A place on an edge may give
// several faces.
std::vector<int> ShellRays::FindFacesAt(const VyrMathPoint& place) const {
  std::vector<int> faces = faces_->GetTree().Find({place, place}, resolution_);
  std::erase_if(faces, [&](int face) {
    const VyrMathPoint2D at = FindParam(face, place);
    return !IsInside(face, at) || EvalPoint(face, at).DistanceTo(place) > resolution_;
  });
  return faces;
}

const std::vector<ShellRays::Use>& ShellRays::GetUses(const VyrEdge* edge) const {
  // Static, since a reference to it is returned for edges without uses.
  static const std::vector<Use> kNone;
  const auto found = uses_.find(edge);
  return found == uses_.end() ? kNone : found->second;
}

// Unrolled, a cone has no period: a turn there is a rotation about the apex, not a shift.
double ShellRays::GetPeriod(int face, int direction) const {
  return charts_[face].cone ? 0 : charts_[face].surface->GetPeriod(direction);
}

VyrMathPoint2D ShellRays::GetPlace(int face, const VyrSurParam& at) const {
  const Chart& chart = charts_[face];
  // The turn has to be chosen before unrolling, as whole turns can no longer be added to the
  // unrolled place.
  const VyrMathPoint2D param = MoveIntoTurn(chart, {at.GetU(), at.GetV()});
  return chart.cone ? chart.cone->Unroll(param) : param;
}

// A straight line in the unrolled plane is bent in the parameters of the cone. So the nodes are
// rolled back, and more are put between them until the curve keeps close enough. Other faces have
// the surface's own parameters already.
std::vector<VyrTraceNode> ShellRays::PutOnSurface(int face, const std::vector<VyrTraceNode>& nodes) const {
  const UnrolledCone* const cone = charts_[face].cone.get();
  if (!cone) return nodes;
  const auto put = [&](VyrTraceNode node) {
    const VyrMathPoint2D at = GetUV(node), param = cone->Roll(at);
    const VyrMathVector2D change = cone->Roll(at, {node.dx[0], node.dx[1]});
    node.x[0] = param.GetX(), node.x[1] = param.GetY();
    node.dx[0] = change.GetX(), node.dx[1] = change.GetY();
    return node;
  };
  const auto layOut = [&](VyrTraceNode node) {
    const VyrMathPoint2D param = GetUV(node), at = cone->Unroll(param);
    const VyrMathVector2D way = cone->Unroll(param, {node.dx[0], node.dx[1]});
    node.x[0] = at.GetX(), node.x[1] = at.GetY();
    node.dx[0] = way.GetX(), node.dx[1] = way.GetY();
    return node;
  };
  const auto getBetween = [&](const VyrTraceNode& a, const VyrTraceNode& b, double ratio, VyrTraceNode& node) {
    // The middle is taken in the unrolled plane, where the line is straight, and not between the
    // rolled parameters. Point and tangent are evaluated there too, before the node is rolled
    // back.
    node = GetNodeBetween(layOut(a), layOut(b), ratio);
    node.point = EvalPoint(face, GetUV(node));
    const Frame frame = EvalFrame(charts_[face], GetUV(node));
    node.tangent = frame.du * node.dx[0] + frame.dv * node.dx[1];
    node.tangent.Normalize();
    node = put(node);
    return true;
  };
  constexpr double kMiss = 0.01;  // in resolutions
  std::vector<VyrTraceNode> all;
  for (const VyrTraceNode& node : nodes) all.push_back(put(node));
  VyrAddNodes(all, {charts_[face].surface}, 0, kMiss * resolution_, getBetween);
  return all;
}

// On a cone rulings tell how it lies also where they meet.
ShellRays::Frame ShellRays::EvalFrame(const Chart& chart, const VyrMathPoint2D& at) const {
  VyrSurDerivatives jet;
  Frame frame;
  if (chart.cone) {
    const VyrMathPoint2D param = chart.cone->Roll(at);
    // Evaluated at v = 0 on the same ruling, from where the point is reached along it. The
    // directions then do not depend on how far out the place lies.
    chart.surface->EvalAt(param.GetX(), 0, 1, jet);
    const double length = std::hypot(at.GetX(), at.GetY());
    // In the unrolled plane rulings run out from the origin. With out = (1, 0) du is the ruling
    // and dv is minus round; with (0, 1) du is round and dv the ruling. At the origin itself there
    // is no direction, and (0, 1) stands in.
    const VyrMathVector2D out =
        length > 0 ? VyrMathVector2D(at.GetX() / length, at.GetY() / length) : VyrMathVector2D(0, 1);
    const VyrMathVector &ruling = jet(0, 1), &round = jet(1, 0);
    frame = {jet.GetPoint() + ruling * param.GetY(),
             ruling * out.GetX() + round * out.GetY(),
             ruling * out.GetY() - round * out.GetX(),
             {}};
  } else {
    chart.surface->EvalAt(at.GetX(), at.GetY(), 1, jet);
    frame = {jet.GetPoint(), jet(1, 0), jet(0, 1), {}};
  }
  // On a cone this comes to round ^ ruling whatever the direction out, the same order as on other
  // surfaces, so one sense serves both.
  frame.normal = frame.du ^ frame.dv;
  frame.normal.Normalize();
  frame.normal *= chart.sense;
  return frame;
}

VyrMathVector ShellRays::EvalNormal(int face, const VyrMathPoint2D& at) const {
  return EvalFrame(charts_[face], at).normal;
}

VyrMathPoint ShellRays::EvalPoint(int face, const VyrMathPoint2D& at) const {
  const Chart& chart = charts_[face];
  const VyrMathPoint2D param = chart.cone ? chart.cone->Roll(at) : at;
  return chart.surface->EvalPoint({param.GetX(), param.GetY(), chart.surface});
}

bool ShellRays::IsInside(int face, const VyrMathPoint2D& at) const {
  const Chart& chart = charts_[face];
  // The flat border is kept in the parameters of the surface, so an unrolled place has to be
  // rolled back first.
  return chart.border->GetFlatBorder().IsInside(chart.cone ? chart.cone->Roll(at) : at);
}

VyrMathPoint2D ShellRays::EvalPiece(const Chart& chart, const VyrFlatChain::Piece& piece, double t,
                                    VyrMathVector2D& way) {
  const VyrMathPoint2D param = piece.Eval(t, &way);
  if (!chart.cone) return param;
  // The direction is changed with the place still in surface parameters, as unrolling turns it
  // differently from ruling to ruling.
  way = chart.cone->Unroll(param, way);
  return chart.cone->Unroll(param);
}

// The place may lie outside the border of the face, or the point off its surface; callers that
// care test both.
VyrMathPoint2D ShellRays::FindParam(int face, const VyrMathPoint& point) const {
  VyrSurParam at;
  charts_[face].surface->GetParam(point, at);
  return GetPlace(face, at);
}

// The inverse of du * x + dv * y, so lengths stay those of space. With du of length 2 at right
// angles to dv, a way of length 1 along du becomes (0.5, 0), and going 6 along it moves u by 3.
VyrMathVector2D ShellRays::Flatten(int face, const VyrMathPoint2D& at, const VyrMathVector& way) const {
  const Frame frame = EvalFrame(charts_[face], at);
  double u = 0, v = 0;
  VyrSolveInPlane(frame.du, frame.dv, way, u, v);
  return {u, v};
}

ShellRays::BorderPlace ShellRays::EvalBorder(const Use& use, const VyrEdge& edge, const VyrCrvParam& at) const {
  const Chart& chart = charts_[use.face];
  const VyrFlatBorder& border = chart.border->GetFlatBorder();
  const VyrFlatChain::Piece& piece = border.GetChains()[use.chain]->GetPieces()[use.piece];
  const double t = edge.GetCurve()->ConvertParam(at, piece.curve).GetParam();
  VyrMathVector2D way;
  BorderPlace place{EvalPiece(chart, piece, t, way), {}, {}};
  const Frame frame = EvalFrame(chart, place.uv);
  place.along = frame.du * way.GetX() + frame.dv * way.GetY();
  place.along.Normalize();
  // The face lies to the left of its border, as seen from the border's side.
  place.into = (frame.normal ^ place.along) * (border.GetSide() * chart.sense * (piece.to < piece.from ? -1 : 1));
  // Turned to the direction of the edge last: `into` above needs it as the curve of the piece
  // runs.
  place.along *= edge.GetCurve()->GetOrientation(piece.curve);
  return place;
}

// Empty if the straight way in the chart leaves over no border, or over a piece without an edge.
// Right at its beginning, `start` is passed over, or every edge if that is null.
std::optional<ShellRays::Meeting> ShellRays::FindBorder(int face, const VyrMathPoint2D& from, const VyrMathPoint2D& to,
                                                        const VyrEdge* start) const {
  const Chart& chart = charts_[face];
  const Exit exit = FindExit(chart, from, to, (to - from).Norm(), {start, kEntry});
  if (exit.chain < 0) return std::nullopt;
  VyrEdge* const edge = chart.edges[exit.chain][exit.piece];
  if (!edge) return std::nullopt;
  const VyrFlatChain::Piece& piece = chart.border->GetFlatBorder().GetChains()[exit.chain]->GetPieces()[exit.piece];
  return Meeting{edge,
                 {face, exit.chain, exit.piece},
                 edge->GetCurve()->ConvertParam(VyrCrvParam(exit.at, piece.curve), edge->GetCurve())};
}

// Changes place and direction together, since on a bent face the direction turns on the way. The
// length is one of space, as long as the way comes from Flatten, and a negative one goes back.
void ShellRays::Advance(const Chart& chart, VyrMathPoint2D& at, VyrMathVector2D& way, double length) const {
  if (chart.isFlat) {
    at = at + way * length;
    return;
  }
  if (const auto* const sphere = VyrAs<VyrSphere>(chart.surface)) {
    VyrGoAlongGreatCircle(sphere->GetRadius(), length, at, way);
    return;
  }
  chart.steps->Go(at, way, length);
}

// Finds the first place where the chord goes out over the border. Places where it comes in are
// skipped, so a line that begins outside is first noticed where it leaves again.
ShellRays::Exit ShellRays::FindExit(const Chart& chart, const VyrMathPoint2D& from, const VyrMathPoint2D& to,
                                    double length, const Entry& entry) const {
  Exit first;
  const VyrMathVector2D way = to - from;
  const double square = way.SquareNorm();
  if (square == 0) return first;
  const VyrFlatBorder& border = chart.border->GetFlatBorder();
  const auto& chains = border.GetChains();
  const auto meet = [&](int chain, int number, double low, double high) {
    const VyrFlatChain::Piece& piece = chains[chain]->GetPieces()[number];
    const VyrEdge* const edge = chart.edges[chain][number];
    // The stretch to ignore, as a share of the chord: 1e-9 of a length of 2 is 5e-10. It holds for
    // the edge come over, or for all if none is given; others count from just after the start.
    const double free = !entry.edge || entry.edge == edge ? entry.free / length : 0;
    const auto eval = [&](double t, VyrMathVector2D& along) { return EvalPiece(chart, piece, t, along); };
    const bool isStraight = !chart.cone && piece.curve->IsStraight();
    double beyond = low;  // its own start on the border
    const auto visit = [&](double t) {
      VyrMathVector2D along;
      const double ratio = (eval(t, along) - from) * way / square, rate = along * way / square;
      // Moves the border parameter so far that the share along the chord grows by twice the
      // ignored one: with 0.001 ignored and a rate of 0.5 that is 0.004.
      if (std::abs(ratio) <= free) beyond = t + 2 * free / rate;
      if (ratio > free && ratio <= 1 && ratio < first.ratio && Leaves(border, piece, along, way))
        first = {ratio, chain, number, t};
    };
    FindMeetings(eval, isStraight, low, high, from, way, visit);
    // One that starts along the border touches it there, and may hardly be off it where it leaves.
    if (!isStraight && entry.free >= resolution_ && (beyond - low) * (high - beyond) > 0) {
      VyrMathVector2D along;
      eval(beyond, along);
      FindMeetings(eval, isStraight, beyond, along * way * (high - low) > 0 ? high : low, from, way, visit);
    }
  };
  if (chart.cone) {
    chart.cone->VisitSpans(from, to, [&](const auto& span) { meet(span.chain, span.piece, span.from, span.to); });
    return first;
  }
  bool isBesideGap = false;
  VyrMathBox box;
  box.SetEmpty();
  for (const VyrMathPoint2D& end : {from, to}) box.AddInside({end.GetX(), end.GetY(), 0});
  for (const int c : chart.chains.Find(box)) {
    chains[c]->VisitChords(from, to, [&](const VyrFlatChain::Chord& chord) {
      // A bridge joins pieces that end apart and has no edge to leave over. It is only noted, so
      // that TakeStep checks whether the line slipped out there.
      isBesideGap |= chord.isBridge;
      if (!chord.isBridge && chains[c]->GetPieces()[chord.piece].curve) meet(c, chord.piece, chord.from, chord.to);
    });
  }
  first.isBesideGap = isBesideGap;
  return first;
}

// Whole turns away a place is the same one: the border tells in which turn the face lies.
VyrMathPoint2D ShellRays::MoveIntoTurn(const Chart& chart, const VyrMathPoint2D& at) const {
  // Zero where the surface does not close.
  const double periods[2] = {chart.surface->GetPeriod(1), chart.surface->GetPeriod(2)};
  if (periods[0] == 0 && periods[1] == 0) return at;
  VyrMathPoint2D low, high;
  chart.border->GetFlatBorder().GetExtremities(low, high);
  // With a period of 6.28 and a border from 5 to 7, the middle is 6, so 0.2 becomes 6.48.
  return {VyrGetNearestTurn(at.GetX(), (low.GetX() + high.GetX()) / 2, periods[0]),
          VyrGetNearestTurn(at.GetY(), (low.GetY() + high.GetY()) / 2, periods[1])};
}

// From the border a bent way may come back over it, beside its chord. Any may get out where pieces end apart.
ShellRays::Step ShellRays::TakeStep(const Front& front, double left) const {
  const Chart& chart = charts_[front.face];
  Step step{
      front.at, front.way, chart.isFlat ? left : std::min(left, chart.steps->FindLength(front.at, front.way)), {}};
  // Without an exit the step must end inside the face, or it went out unnoticed and is halved.
  // From a length of 1, 20 halvings fall below the least step; it is then returned without an
  // exit, by which Shoot knows that the line is stuck.
  for (;; step.length /= 2) {
    step.to = front.at, step.way = front.way;
    Advance(chart, step.to, step.way, step.length);
    step.exit = step.length > 0 ? FindExit(chart, front.at, step.to, step.length, front.entry) : Exit();
    // Over a hole the line is outside anyway, so there its end proves nothing.
    const bool mayLeave = !chart.isFlat || (step.exit.isBesideGap && !front.isOverHole);
    if (!mayLeave || step.exit.chain >= 0 || step.length < kLeastStep) return step;
    if (IsInside(front.face, step.to)) return step;
  }
}

// Of the pieces that end there the one over which it leads most steeply.
ShellRays::Exit ShellRays::FindCorner(const Front& front) const {
  const Chart& chart = charts_[front.face];
  const VyrFlatBorder& border = chart.border->GetFlatBorder();
  const Frame frame = EvalFrame(chart, front.at);
  const VyrMathVector ahead = frame.du * front.way.GetX() + frame.dv * front.way.GetY();
  struct End {
    Exit exit;
    double away, slope;  // from the line, and how it leads out there
  };
  std::vector<End> ends;
  for (std::size_t c = 0; c < chart.edges.size(); ++c) {
    for (std::size_t i = 0; i < chart.edges[c].size(); ++i) {
      const VyrFlatChain::Piece& piece = border.GetChains()[c]->GetPieces()[i];
      if (!chart.edges[c][i] || chart.edges[c][i] == front.entry.edge) continue;
      const double sense = (piece.to < piece.from ? -1 : 1) * border.GetSide() * chart.sense;
      for (const double t : {piece.from, piece.to}) {
        VyrMathVector2D way;
        const VyrMathPoint2D at = EvalPiece(chart, piece, t, way);
        VyrMathVector along = frame.du * way.GetX() + frame.dv * way.GetY();
        along.Normalize();
        // A share of 0 lets it leave where it stands, and the mark for a corner keeps FindHit from
        // refining that on a bent face. The slope is the sine of the angle with the border,
        // positive if it leads out.
        ends.push_back({{0, static_cast<int>(c), static_cast<int>(i), t, true},
                        EvalPoint(front.face, at).DistanceTo(frame.point),
                        (ahead ^ along) * frame.normal * sense});
      }
    }
  }
  const double gap = std::max(chart.border->GetGap(), resolution_);
  double nearest = kVyrLongestWayAcross * gap;
  for (const End& end : ends) nearest = std::min(nearest, end.away);
  // Ends within a gap of the nearest count as the same corner: with a gap of 0.01 and the nearest
  // at 0.003, those up to 0.013 stay. The limit above drops them all if none is near.
  std::erase_if(ends, [&](const End& end) { return end.away > nearest + gap; });
  return ends.empty() ? Exit() : std::ranges::max_element(ends, {}, &End::slope)->exit;
}

// On a bent face the way is no chord. Nearly along the border it may come over it twice: it leaves where it first does.
ShellRays::BorderHit ShellRays::FindHit(const Front& front, const Step& step) const {
  const Chart& chart = charts_[front.face];
  const VyrFlatBorder& border = chart.border->GetFlatBorder();
  const VyrFlatChain::Piece& piece = border.GetChains()[step.exit.chain]->GetPieces()[step.exit.piece];
  VyrMathPoint2D to;
  VyrMathVector2D way, along;
  double length = step.exit.ratio * step.length, t = step.exit.at;
  const auto approach = [&](int passes) {
    for (int i = 0; i < passes; ++i) {
      to = front.at, way = front.way;
      Advance(chart, to, way, length);
      // The piece is evaluated without unrolling, since cones are flat and never get here.
      const VyrMathVector2D miss = piece.Eval(t, &along) - to;
      // Solves for both lines at once, taken as straight at this place. With way (1, 0), along (0,
      // 1) and a miss of (0.2, 0.5), the length grows by 0.2 and the border parameter falls by
      // 0.5.
      const double area = way ^ along, further = (miss ^ along) / area;
      if (area == 0 || std::abs(further) < kEntry) break;
      length += further;
      t += (miss ^ way) / area;
    }
  };
  constexpr int kPasses = 4, kPassesFromStart = 30;
  if (!chart.isFlat && !step.exit.isAtCorner) {
    approach(kPasses);
    // If it settled where the line comes in, the exit sought lies before that, so it approaches
    // again from the start, with more passes as it begins farther off.
    if (!Leaves(border, piece, along, way)) length = 0, approach(kPassesFromStart);
  }
  const bool isOnPiece = std::abs(t - step.exit.at) <= std::abs(piece.to - piece.from);
  // Falls back to the meeting with the chord if the passes ran off the step or the piece. Written
  // as a negation, it also catches lengths that are not numbers.
  if (!(length >= 0 && length <= 2 * step.length && isOnPiece))
    length = step.exit.ratio * step.length, t = step.exit.at;
  to = front.at, way = front.way;
  Advance(chart, to, way, length);
  BorderHit hit{length, {t, piece.curve}, {}, way, {}, {}};
  hit.uv = EvalPiece(chart, piece, t, hit.along);
  hit.frame = EvalFrame(chart, hit.uv);
  // There the two are only nearly one place.
  hit.length += (hit.frame.point - EvalPoint(front.face, to)) * GetAhead(hit.frame, way);
  return hit;
}

// False on a free border. Faces may end apart at an edge: what is between them counts as far as it leads ahead, since a
// line along the edge may go over it and back many times.
bool ShellRays::CrossEdge(Front& front, const Leg& leg, const Exit& exit, const BorderHit& hit) const {
  const Use* next = nullptr;
  for (const Use& use : GetUses(leg.exit)) {
    // Chain and piece are compared as well, since a seam has both its uses on one face.
    if (use.face != front.face || use.chain != exit.chain || use.piece != exit.piece) next = &use;
  }
  if (!next) return false;
  const Frame& frame = hit.frame;
  const Chart& entered = charts_[next->face];
  const auto& side = entered.border->GetFlatBorder().GetChains()[next->chain]->GetPieces()[next->piece];
  VyrMathVector along = frame.du * hit.along.GetX() + frame.dv * hit.along.GetY();
  along.Normalize();
  VyrMathVector2D sideways;
  front.at = EvalPiece(entered, side, leg.exit->GetCurve()->ConvertParam(hit.at, side.curve).GetParam(), sideways);
  front.face = next->face;
  const Frame beyond = EvalFrame(entered, front.at);
  const double gap = beyond.point.DistanceTo(frame.point);
  // Only the part of the gap along the line counts: a gap of 0.01 crossed at 60 degrees to the
  // line adds 0.005. It may also be negative.
  front.done += (beyond.point - frame.point) * leg.ahead;
  // Close to a round rim a line goes over it again and again: each face tells how the rim runs there. Over a gap that
  // would turn it, and only a line that else came back at once goes by that.
  VyrMathVector own = beyond.du * sideways.GetX() + beyond.dv * sideways.GetY();
  own.Normalize();
  if (own * along < 0) own = -own;
  const VyrMathVector into = beyond.normal ^ own;
  // Keeping these two parts relative to the edge is what makes the line straight over a fold: 0.6
  // along and 0.8 across stay so on the next face, at whatever angle it meets this one. It needs
  // normals on the same side of the shell.
  const double forwards = leg.ahead * along, across = leg.ahead * (frame.normal ^ along);
  const auto goOn = [&](const VyrMathVector& border) { return border * forwards + (beyond.normal ^ border) * across; };
  VyrMathVector ahead = goOn(gap < resolution_ / 10 ? own : along);
  // Over a gap the direction of the first border may send the line back out of the entered face.
  // Then that face's own border decides.
  if (ahead * into * across <= 0) ahead = goOn(own);
  front.way = Flatten(front.face, front.at, ahead);
  front.entry = {leg.exit, kEntry};
  return true;
}

// What starts beside its face, in a gap or as a wire may lie there within the resolution, and leads away from it, has
// come over the border before. Where gaps meet, it may lead onto a face that has no border with the first one.
void ShellRays::StartBesideFace(Front& front) const {
  const Chart& chart = charts_[front.face];
  const double gap = std::max(chart.border->GetGap(), resolution_);
  const bool isAtCorner = front.entry.free > 0;
  if (isAtCorner && gap <= resolution_) return;
  const bool isInside = IsInside(front.face, front.at);
  if (isAtCorner && isInside) return;
  // On the border itself rounding puts it on either side, and its way out before or behind it.
  constexpr double kOnBorder = 10 * kEntry;
  const double back = isInside ? kOnBorder : kVyrLongestWayAcross * gap;
  VyrMathPoint2D from = front.at;
  VyrMathVector2D way = front.way;
  Advance(chart, from, way, -back);
  // Past the corner of a hole it comes out and is back at once.
  const VyrMathPoint2D next = front.at + front.way * kOnBorder;
  if (FindExit(chart, from, next, back + kOnBorder, {nullptr, kEntry}).chain >= 0 && !IsInside(front.face, next)) {
    front.at = from;
    front.way = way;
    // Negative, so that lengths still count from the true start; Take cuts off what lies before
    // it.
    front.done = -back;
    return;
  }
  if (isInside) return;
  const VyrMathPoint start = EvalPoint(front.face, front.at);
  const Frame frame = EvalFrame(chart, front.at);
  const VyrMathVector ahead = frame.du * front.way.GetX() + frame.dv * front.way.GetY();
  // Feels its way ahead in space by half gaps. If it comes onto its own face first, nothing
  // changes; another face that it reaches first takes over the start.
  for (double length = gap; length < back; length += gap / 2) {
    const VyrMathPoint place = start + ahead * length;
    if (IsInside(front.face, FindParam(front.face, place))) return;
    for (const int face : faces_->GetTree().Find({place, place}, gap)) {
      const VyrMathPoint2D there = FindParam(face, place);
      if (!IsInside(face, there) || EvalPoint(face, there).DistanceTo(place) > gap) continue;
      front.face = face;
      front.at = FindParam(face, start);
      front.way = Flatten(face, front.at, ahead);
      return;
    }
  }
}

namespace {
// Without what lies before the line begins.
void Take(ShellRays::Leg leg, std::vector<ShellRays::Leg>& legs) {
  if (leg.start < 0) {
    if (leg.end <= 0) return;
    // A leg from -2 to 6 has its beginning moved by 2 / 8, a quarter of its way, and then starts
    // at 0.
    leg.from = leg.from + (leg.to - leg.from) * (-leg.start / (leg.end - leg.start));
    leg.start = 0;
  }
  legs.push_back(leg);
}
}  // namespace

// Each pass takes one step and adds a leg, up to an exit, the end or a shortened step. A ray that
// is neither whole, lost nor on a rim ended at a border it could not cross, or at the most legs.
ShellRays::Ray ShellRays::Shoot(const Start& start) const {
  constexpr int kMostLegs = 2000, kMostOnRim = 50, kMostBeside = 10;
  Ray ray{start.direction, {}};
  if (start.face < 0) return ray;
  Front front{start.face,
              charts_[start.face].cone ? start.uv : MoveIntoTurn(charts_[start.face], start.uv),
              {},
              {start.border, start.free},
              0};
  front.way = Flatten(front.face, front.at, start.direction);
  if (!start.border) StartBesideFace(front);
  int nbBeside = 0, nbOnRim = 0;
  while (static_cast<int>(ray.legs.size()) < kMostLegs) {
    const Chart& chart = charts_[front.face];
    const double left = start.length - front.done;
    Step step = TakeStep(front, left);
    // A way that runs along the border of a face may get beside it, and lead nowhere from there.
    if (step.exit.chain < 0 && step.length < std::min(kLeastStep, left)) {
      // Counted over the whole ray and not in a row, so the eleventh time ends it.
      ray.isLost = ++nbBeside > kMostBeside;
      if (ray.isLost) return ray;
      step.exit = FindCorner(front);
    }
    std::optional<BorderHit> hit;
    if (step.exit.chain >= 0) hit = FindHit(front, step);
    Leg leg{front.face, front.at, step.to, front.done, front.done + step.length, nullptr, {}, {}};
    VyrEdge* const exit = hit ? chart.edges[step.exit.chain][step.exit.piece] : nullptr;
    // Rounding puts the end of a line that leads right up to a free border on either side.
    const bool endsOnBorder = exit && GetUses(exit).size() == 1 && hit->length > left - kLeastStep;
    // On a bent face the line may end before it comes to the border that its chord meets.
    if (!hit || hit->length > left || endsOnBorder) {
      // The line ends in the hole: no leg is added, and the last one remains that which went out
      // over the free border.
      if (front.isOverHole && !IsInside(front.face, step.to)) return ray;
      leg.ahead = GetAhead(EvalFrame(chart, step.to), step.way);
      Take(leg, ray.legs);
      front.done += step.length;
      front.at = step.to, front.way = step.way;
      // What it has gone uses up the ignored stretch: 0.001 less a step of 0.0004 leaves 0.0006.
      // Otherwise every step on the face would ignore that much anew.
      front.entry.free = std::max(front.entry.free - step.length, 0.0);
      ray.isWhole = step.length >= left;
      if (ray.isWhole) return ray;
      continue;
    }
    leg.to = hit->uv;
    leg.end = front.done + hit->length;
    leg.ahead = GetAhead(hit->frame, hit->way);
    leg.exit = exit;
    leg.exitAt = hit->frame.point;
    Take(leg, ray.legs);
    // Set before CrossEdge, which adds the gap to it.
    front.done = leg.end;
    if (!leg.exit) return ray;
    // Counts crossings straight back over the edge just come over; another edge sets it to 0.
    nbOnRim = leg.exit == front.entry.edge ? nbOnRim + 1 : 0;
    ray.isOnRim = nbOnRim > kMostOnRim;
    if (ray.isOnRim) return ray;
    front.isOverHole = !CrossEdge(front, leg, step.exit, *hit);
    if (front.isOverHole) {
      // Only a flat chart is followed beyond its border. There the line stays straight, and the
      // next leg spans the hole together with what it crosses of the face behind.
      if (!chart.isFlat) return ray;
      front.at = hit->uv;
      front.entry = {leg.exit, resolution_};  // nearly along the border rounding would have it leave again and again
    }
    ray.isWhole = front.done >= start.length;
    if (ray.isWhole) return ray;
  }
  return ray;
}
