/*
 * Holds one face of a join as a flat list of borders and edits that list until the face can be
 * written to the result body. CreateBoundings fills the list from the input face, tying each
 * border to an edge that neighbouring faces may share; merges elsewhere then add, remove and move
 * borders. Loops are not stored on their own: they are the borders with the same loop index, kept
 * in loop order, and the neighbour searches, GetLoop and MakeTopology rely on that order. When
 * loops come to touch themselves, SplitStrangled cuts them into rounds and shares these out among
 * this face and new ones. Geometry is judged in the parameter plane of the input surface, with
 * allowance for surfaces that close on themselves.
 */
#include "VyrHybNewFace.h"

#include <algorithm>
#include <map>
#include <numeric>

#include "JoinCells.h"
#include "VyrBody.h"
#include "VyrBorderIterator.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrExtHybAssemble.h"
#include "VyrFace.h"
#include "VyrFlatBorder.h"
#include "VyrGeoFactory.h"
#include "VyrHybMergeFilterKinds.h"
#include "VyrHybNewEdge.h"
#include "VyrHybNewFaceBounding.h"
#include "VyrHybNewShell.h"
#include "VyrHybNewVertex.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrKronull.h"
#include "VyrLoop.h"
#include "VyrLoopOrientation.h"
#include "VyrPCurve.h"
#include "VyrPLine.h"
#include "VyrPositionPtLoop.h"
#include "VyrShell.h"
#include "VyrSurface.h"

namespace {

// The loop kind of edges that have the face on both sides. The other kinds set here are 1 for an
// outer loop and -1 for a hole.
constexpr short kInsideFace = 2;

// Where the border begins or ends as its loop runs.
VyrSurParam GetPlace(const VyrHybNewFaceBounding& border, bool last) {
  // The curve has its own direction, so its limits swap roles when the border runs against it.
  // With orientation 1 the last place is ends[1]; with -1 it is ends[0] and the first place is
  // ends[1].
  VyrCrvParam ends[2];
  const auto* curve = static_cast<const VyrPCurve*>(border.GetCurveAndLimits(nullptr, &ends[0], &ends[1]));
  return curve->EvalSurParam(ends[last == (border.GetOrientationInLoop() == 1) ? 1 : 0]);
}

// Halfway in the curve parameter, which need not be halfway in length. It serves as a sample place
// away from the ends, where borders touch their neighbours.
VyrSurParam GetMiddle(const VyrHybNewFaceBounding& border) {
  VyrCrvLimits range;
  const auto* curve = static_cast<const VyrPCurve*>(border.GetCurveAndLimits(nullptr, nullptr, nullptr, &range));
  VyrCrvParam middle;
  middle.SetParam(0.5, range);
  return curve->EvalSurParam(middle);
}

}  // namespace

// inputOrientation_ keeps the given value, while orientation_ follows the shell and is overwritten
// by SetShell.
VyrHybNewFace::VyrHybNewFace(JoinCells& cells, VyrFace* face, short orientation)
    : VyrHybNewCell(cells, face), inputOrientation_(orientation), orientation_(orientation) {}

// The copy takes over the vertex loops and orientations but begins with an empty border list,
// since a border belongs to one face.
VyrHybNewFace::VyrHybNewFace(const VyrHybNewFace& other)
    : VyrHybNewCell(other),
      baseShell_(other.baseShell_),
      vertexLoops_(other.vertexLoops_),
      inputOrientation_(other.inputOrientation_),
      orientation_(other.orientation_),
      localJoin_(other.localJoin_) {
  // The copy enters the shell through AddFace rather than by copying shell_, so that the shell's
  // own list knows of it too.
  if (other.shell_) other.shell_->AddFace(this, other.orientation_);
}

VyrHybNewFace::~VyrHybNewFace() = default;

// ---- Borders

bool VyrHybNewFace::CreateBoundings() {
  // Returns true when a vertex is met more than three times in one loop, and also when the face or
  // a curve is missing. A plain corner is met twice, as the end of one edge and the start of the
  // next; a loop that passes the same vertex again brings the count to 4.
  auto* const face = static_cast<VyrFace*>(GetCell());
  if (VyrIsMissing({face})) return true;
  bool passesOften = false;
  VyrBorderIterator walk(face);
  short side = 1;
  VyrDomain* domain = nullptr;
  bool isNew = false;
  int loopIndex = -1;
  std::map<const VyrVertex*, int> met;
  while (VyrCell* cell = walk.Next(&side, &domain, &isNew)) {
    if (isNew) {
      ++loopIndex;
      // Counts are per loop: two loops that share a vertex do not add up.
      met.clear();
    }
    const short kind = domain->GetLocation();
    // Edges inside a face need the non-manifold mode, so without it the join stops here, before a
    // border is made for them.
    if (kind == kInsideFace && !GetJoin()->GetIsFullAutorized()) throw VyrTopOpInError(6, "TopOpInNonManifold");
    if (cell->GetDimension() == 0) {
      // A loop that is a mere vertex has no edge to make a border from. Its domain is kept aside
      // and handed to the new face in MakeTopology.
      vertexLoops_.Append(domain);
      continue;
    }
    auto* const edge = static_cast<VyrEdge*>(cell);
    VyrCrvParam start, end;
    auto* const curve = static_cast<VyrCurve*>(walk.GetLink(nullptr, &start, &end));
    if (VyrIsMissing({curve})) return true;
    // These edges are left out of the vertex count below, as their two sides would double it.
    if (kind == kInsideFace) {
      // Its two sides are two edges here.
      CreateBorder(edge, 1, loopIndex, kind, curve, start, end);
      CreateBorder(edge, -1, loopIndex, kind, curve, start, end);
      continue;
    }
    CreateBorder(edge, side, loopIndex, kind, curve, start, end);
    for (const VyrVertex* vertex : {edge->GetStartVertex(), edge->GetEndVertex()}) passesOften |= ++met[vertex] > 3;
  }
  return passesOften;
}

void VyrHybNewFace::CreateBorder(VyrEdge* edge, short side, int loopIndex, short loopKind, VyrCurve* curve,
                                 const VyrCrvParam& start, const VyrCrvParam& end) {
  // The second side of an inner edge skips the lookup and gets an edge of its own, so that other
  // faces can join each side apart. In the other cases an edge already made for this input edge is
  // reused, which is how two faces come to share it.
  VyrHybNewEdge* own = loopKind == kInsideFace && side == -1 ? nullptr : GetCells().GetHEdge(edge);
  if (!own) {
    own = GetCells().CreateHEdge(edge);
    own->InitFromInputEdge();
  }
  // A side other than -1, 0 included, counts as 1.
  const short sense = side == -1 ? -1 : 1;
  VyrHybNewFaceBounding::Create(own, this, own, {loopIndex, loopKind, sense, sense}, curve, start, end);
  if (loopKind != kInsideFace) return;
  own->AcceptNonManifold();
  // The mark is how JoinInnerSides later tells the second side from the first.
  if (side == -1) own->SetOtherSide();
}

// Positions count from 1. With four borders, position 2 inserts before borders_[1], while 0 or 5
// appends at the end. The place matters, because list order is loop order.
void VyrHybNewFace::AddBorder(VyrHybNewFaceBounding* border, int position) {
  if (position < 1 || position > GetNbBorders()) {
    borders_.push_back(border);
  } else {
    borders_.insert(borders_.begin() + (position - 1), border);
  }
}

// Takes the border out of the list and leaves its edge alone. A border that is not in the list is
// ignored.
void VyrHybNewFace::RemoveBorder(const VyrHybNewFaceBounding* border) {
  if (const int position = GetPosition(border)) borders_.erase(borders_.begin() + (position - 1));
}

// Returns a position from 1, or 0 when the border is not in the list. lastFound_ is only a hint
// for where to begin; a wrong hint costs time but does not change the result.
int VyrHybNewFace::GetPosition(const VyrHybNewFaceBounding* border) const {
  // Changes mostly follow one another along the border: it is looked for beside the last one, then farther off.
  const int count = GetNbBorders(), last = std::min(lastFound_, count - 1);
  for (int i = 0; i < count; ++i) {
    // Steps alternate after and before the hint, wrapping round. With 5 borders and the hint at 2
    // the order is 2, 3, 1, 4, 0; count - away stands for a step back without a negative
    // remainder.
    const int away = (i + 1) / 2, at = (last + (i % 2 == 1 ? away : count - away)) % count;
    if (borders_[at] == border) return (lastFound_ = at) + 1;
  }
  return 0;
}

// Finds the next border of the same loop at one end of this one: end 1 is the start vertex of the
// edge, another value its end vertex. Gives null when the border is unknown or no other border of
// the loop has that vertex.
VyrHybNewFaceBounding* VyrHybNewFace::GetNeighbourBorder(const VyrHybNewFaceBounding* border, int end) const {
  const int position = GetPosition(border), count = GetNbBorders();
  if (!position) return VyrKronull(), nullptr;
  const VyrHybNewEdge* const edge = border->GetEdge();
  const VyrHybNewVertex* const vertex = end == 1 ? edge->GetStartVertex() : edge->GetEndVertex();
  // A step of count - 1 goes back by one, modulo count. The start of a border that runs with its
  // edge is met going back, its end going forward; for orientation -1 it is the reverse. Where a
  // loop passes a vertex more than once, this direction picks the branch that follows in the loop.
  const int step = (end == 1) == (border->GetOrientationInLoop() == 1) ? count - 1 : 1;
  for (int i = (position - 1 + step) % count; i != position - 1; i = (i + step) % count) {
    VyrHybNewFaceBounding* const next = borders_[i];
    // The list holds the loops one after the other, so the search runs through the others and
    // skips them.
    if (next->GetPlace().loopIndex != border->GetPlace().loopIndex) continue;
    if (next->GetEdge()->GetStartVertex() == vertex || next->GetEdge()->GetEndVertex() == vertex) return next;
  }
  return nullptr;
}

VyrHybNewFaceBounding* VyrHybNewFace::GetNeighbourBorderAtVertex(const VyrHybNewFaceBounding* border,
                                                                 const VyrHybNewVertex* vertex) const {
  // The vertex must be an end of the border: if it is not the start, the end is taken without a
  // check. On a closed edge, where both ends are the same vertex, the start is used.
  return GetNeighbourBorder(border, border->GetEdge()->GetStartVertex() == vertex ? 1 : 2);
}

// A slit is an edge that this face uses on both sides. When the next border is one, the search
// goes on from its other side, so a loop A, slit out, slit back, B gives B as the neighbour of A.
// A seam is also used twice but has real face on both sides, so it is returned as it is.
VyrHybNewFaceBounding* VyrHybNewFace::GetNeighbourBehindSlits(const VyrHybNewFaceBounding* border,
                                                              const VyrHybNewVertex* vertex) const {
  VyrHybNewFaceBounding* next = GetNeighbourBorderAtVertex(border, vertex);
  // Several slits may begin at one vertex. The bound ends the search if they lead back to each
  // other.
  for (int i = 0; next && i < GetNbBorders(); ++i) {
    const VyrHybNewFaceBounding* const back = FindOtherSide(*next);
    if (!back || IsSeam(*next, *back)) return next;
    next = GetNeighbourBorderAtVertex(back, vertex);
  }
  return next;
}

// Null when the face uses the edge once. Being another border of the same face is the whole test,
// so seams are found as well as slits.
VyrHybNewFaceBounding* VyrHybNewFace::FindOtherSide(const VyrHybNewFaceBounding& border) const {
  const auto& uses = border.GetEdge()->GetFaceBorders();
  const auto other = std::ranges::find_if(
      uses, [&](const VyrHybNewFaceBounding* use) { return use != &border && use->GetFace() == this; });
  return other == uses.end() ? nullptr : *other;
}

// The loop as a list that begins with the given border and wraps round the end of borders_. That
// border must belong to this face, since its position is the starting index.
VyrHybNewFace::Borders VyrHybNewFace::GetLoop(const VyrHybNewFaceBounding* first) const {
  Borders loop;
  const int start = GetPosition(first) - 1, count = GetNbBorders();
  for (int i = 0; i < count; ++i) {
    VyrHybNewFaceBounding* const border = borders_[(start + i) % count];
    if (border->GetPlace().loopIndex == first->GetPlace().loopIndex) loop.push_back(border);
  }
  return loop;
}

// Walks from one vertex away from the border until it meets the target or comes back to where it
// began. The result is true if the borders passed are short throughout. The lists are filled as it
// goes, so they hold entries even when the result is false.
bool VyrHybNewFace::WalkOverShortEdges(const VyrHybNewFaceBounding* border, const VyrHybNewVertex* from,
                                       const VyrHybNewVertex* to, Borders& passed,
                                       VyrHashTable<VyrHybNewVertex>* vertices) const {
  if (from == to) return true;
  // Older levels followed the list of borders.
  const int step = (border->GetEdge()->GetStartVertex() == from) == (border->GetOrientationInLoop() == 1) ? -1 : 1;
  const bool followsLoop = GetJoin()->IsAtLevel(VyrKroVersionLevel_NewJoin_NonManifLoop);
  const VyrHybNewVertex* vertex = from;
  bool areShort = true;
  for (int i = 1; i <= GetNbBorders(); ++i) {
    VyrHybNewFaceBounding* const next =
        followsLoop ? GetNeighbourBehindSlits(border, vertex)
                    : borders_[(GetPosition(border) - 1 + step + GetNbBorders()) % GetNbBorders()];
    if (!next) break;
    passed.push_back(next);
    areShort &= next->GetEdge()->GetDegeneracy() != 0;
    // Up to two borders may include a long one, which still lets the caller see them in passed;
    // beyond that the walk cannot succeed and stops.
    if (!areShort && i > 2) return false;
    // Records the vertex a step leaves from, so the starting one is included and the final one is
    // not.
    if (vertices) vertices->Insert(const_cast<VyrHybNewVertex*>(vertex));
    vertex = next->GetEdge()->GetOtherVertex(vertex);
    if (!vertex) break;
    if (vertex == from || vertex == to) return areShort;
    border = next;
  }
  VyrKronull();
  return false;
}

// For a loop that passes the vertex twice, finds the two borders of the part that does not hold
// the given border. With a loop a, b, c, vertex, d, e, vertex and a given, the first part runs
// over a, b, c and the second collects d and e, which are returned in that order.
bool VyrHybNewFace::FindLoopClosingBorders(const VyrHybNewFaceBounding* border, const VyrHybNewVertex* vertex,
                                           VyrHybNewFaceBounding*& first, VyrHybNewFaceBounding*& second) const {
  Borders round;
  VyrHashTable<VyrHybNewVertex> met;
  bool isSecond = false, areShort = true;
  const VyrHybNewVertex* at = vertex;
  // The walk has to leave the vertex along the given border, so the vertex must be one of its
  // ends.
  VyrHybNewFaceBounding* current = const_cast<VyrHybNewFaceBounding*>(border);
  for (int i = 0; i < GetNbBorders() && current; ++i) {
    if (isSecond) {
      round.push_back(current);
      met.Insert(const_cast<VyrHybNewVertex*>(at));
      areShort &= current->GetEdge()->GetDegeneracy() != 0;
      if (!areShort && round.size() > 2) return false;
    }
    at = current->GetEdge()->GetOtherVertex(at);
    current = at ? GetNeighbourBorderAtVertex(current, at) : nullptr;
    if (at != vertex) continue;
    // Back at the vertex with the given border next, the second part is complete.
    if (isSecond && current == border) break;
    isSecond = true;
  }
  // What shrinks to a point needs no closing.
  if (round.size() != 2 || (areShort && VyrHybNewVertex::AreOne(met, GetJoin()->GetTolerance()))) return false;
  first = round[0], second = round[1];
  return true;
}

// ---- Loops that touch themselves

bool VyrHybNewFace::IsStrangled(const Borders& loop) const {
  std::map<const VyrHybNewVertex*, int> ends;
  for (const VyrHybNewFaceBounding* border : loop) {
    const auto& uses = border->GetEdge()->GetFaceBorders();
    const auto isOwn = [this](const VyrHybNewFaceBounding* use) { return use->GetFace() == this; };
    if (std::ranges::count_if(uses, isOwn) != 1) continue;
    if (++ends[border->GetFirstVertex()] > 2 || ++ends[border->GetLastVertex()] > 2) return true;
  }
  return false;
}

// Tells whether the way between two places in the parameter plane leads round a closed surface, so
// that near places in space may be far apart there.
bool VyrHybNewFace::IsRoundBetween(const VyrSurParam& a, const VyrSurParam& b) const {
  const VyrSurface* const surface = GetSurface();
  const auto comesBack = [&](const VyrSurParam& from, const VyrSurParam& to) {
    const VyrMathPoint ends[] = {surface->EvalPoint(from), surface->EvalPoint(to)};
    const VyrMathPoint between =
        surface->EvalPoint({0.5 * (from.GetU() + to.GetU()), 0.5 * (from.GetV() + to.GetV()), surface});
    // The point halfway in parameters is compared with the ends. On a cylinder of radius 10, a
    // full turn brings the ends together while the middle is 20 away, so it goes round. For a
    // quarter turn the middle is about 7.7 from the ends and these are 14.1 apart, so it does not.
    return std::min(between.DistanceTo(ends[0]), between.DistanceTo(ends[1])) >
           ends[0].DistanceTo(ends[1]) + GetJoin()->GetTolerance();
  };
  if (!comesBack(a, b)) return false;
  // Curves may lie a whole period beside a face that does not go round.
  VyrSurLimits limits;
  // The same test is made across the full width of the input face in either direction, at the
  // place of a. A face that covers a quarter of a cylinder fails it, even if one of its curves is
  // written a whole turn further on.
  static_cast<const VyrFace*>(GetOriginCell())->GetParamLimits(limits);
  const VyrSurParam low = limits.GetLow(), high = limits.GetHigh();
  return comesBack({low.GetU(), a.GetV(), surface}, {high.GetU(), a.GetV(), surface}) ||
         comesBack({a.GetU(), low.GetV(), surface}, {a.GetU(), high.GetV(), surface});
}

bool VyrHybNewFace::IsSeam(const VyrHybNewFaceBounding& a, const VyrHybNewFaceBounding& b) const {
  return IsRoundBetween(GetMiddle(a), GetMiddle(b));
}

// Cuts a loop into rounds that each come back to their first vertex. Borders gather in open, and
// once one ends where an earlier one began, that stretch is taken out. For 1-2, 2-3, 3-2, 2-1 the
// third border closes the round 2-3, 3-2, and the fourth then closes 1-2, 2-1.
std::vector<VyrHybNewFace::Borders> VyrHybNewFace::CutAtVertices(const Borders& loop) const {
  std::vector<Borders> rounds;
  Borders open;
  for (VyrHybNewFaceBounding* border : loop) {
    open.push_back(border);
    const auto start = std::ranges::find_if(open, [&](const VyrHybNewFaceBounding* b) {
      return b->GetFirstVertex() == border->GetLastVertex() &&
             !IsRoundBetween(GetPlace(*b, false), GetPlace(*border, true));
    });
    if (start == open.end()) continue;
    rounds.emplace_back(start, open.end());
    open.erase(start, open.end());
  }
  // What did not close in the parameter plane is kept as a last round, so no border is lost.
  if (!open.empty()) rounds.push_back(open);
  return rounds;
}

// Where a loop lies relative to another one: negative inside, positive outside, 0 when the middles
// tested lie on it. The other loop must not be empty.
int VyrHybNewFace::GetPosition(const Borders& loop, const Borders& other) const {
  VyrListPtr<VyrPCurve> curves;
  std::vector<VyrCrvLimits> ranges;
  VyrRawCollint senses;
  for (const VyrHybNewFaceBounding* border : other) {
    short sense = 1;
    VyrCrvLimits& range = ranges.emplace_back();
    curves.Append(static_cast<VyrPCurve*>(border->GetCurveAndLimits(&sense, nullptr, nullptr, &range)));
    // The direction along the curve is turned by the direction in the loop, which gives the tester
    // one continuous run.
    senses.Append(sense * border->GetOrientationInLoop());
  }
  VyrGeoFactory* const factory = GetJoin()->GetFactory();
  VyrPLine* closing = nullptr;
  if (other.back()->GetLastVertex() != other.front()->GetFirstVertex()) {
    // Rounds cut at a vertex may be open in the parameter plane. A straight line from the last
    // place to the first closes them for the test, and is removed from the factory before
    // returning.
    closing = factory->CreatePLine(GetSurface(), GetPlace(*other.back(), true), GetPlace(*other.front(), false));
    curves.Append(closing);
    ranges.push_back(closing->GetLimits());
    senses.Append(1);
  }
  VyrListPtr<VyrCrvLimits> limits;
  // Pointers into ranges are taken once it has its full size, as growing would move its elements
  // and leave earlier pointers dangling.
  for (VyrCrvLimits& range : ranges) limits.Append(&range);

  int position = 0;
  for (const VyrHybNewFaceBounding* border : loop) {
    VyrPositionPtLoop test(factory, GetJoin()->GetSoftwareConfiguration(), GetSurface(), GetMiddle(*border), curves,
                           limits, senses);
    test.Run();
    position = test.GetPosition();
    // The first middle that is clearly inside or outside decides; one on the border itself says
    // nothing, so the next is tried.
    if (position) break;
  }
  if (closing) factory->Remove(closing);
  return position;
}

namespace {
// Pieces run as the loop does: for a border with orientation -1 the limits are exchanged, so its
// start parameter is that of the curve's end.
std::vector<VyrFlatBorder::Piece> GetPieces(const std::vector<VyrHybNewFaceBounding*>& round) {
  std::vector<VyrFlatBorder::Piece> pieces;
  for (const VyrHybNewFaceBounding* border : round) {
    VyrCrvParam start, end;
    const auto* const curve = static_cast<VyrPCurve*>(border->GetCurveAndLimits(nullptr, &start, &end));
    if (border->GetOrientationInLoop() == -1) std::swap(start, end);
    pieces.push_back({curve, start.GetParam(), end.GetParam()});
  }
  return pieces;
}
}  // namespace

// A round that runs through a pole holds all that lies on its left there, also what another one bounds beside it: then
// the face lies between the two, and is no narrower in the pole than elsewhere.
bool VyrHybNewFace::MeetInPole(const Borders& a, const Borders& b) const {
  short side = 1;
  VyrSurface* const surface = GetSurface(&side);
  // Without a period in one of the two directions the case is ruled out at once.
  if (surface->GetPeriod(1) <= 0 && surface->GetPeriod(2) <= 0) return false;
  const auto liesBeside = [&](const Borders& round, const Borders& other) {
    VyrFlatBorder flat(surface, side);
    const auto& sides = flat.AddChain(GetPieces(round)).GetPieces();
    const VyrSurParam middle = GetMiddle(*other.front());
    // GetPieces gives its pieces the curves of their borders, so a piece without one was put in by
    // AddChain to complete the round.
    return std::ranges::any_of(sides, [](const auto& piece) { return !piece.curve; }) &&
           flat.IsInside({middle.GetU(), middle.GetV()});
  };
  // One that the other's curves alone hold is a hole of it.
  const auto holds = [this](const Borders& round, const Borders& other) { return GetPosition(other, round) < 0; };
  return !holds(a, b) && !holds(b, a) && liesBeside(a, b) && liesBeside(b, a);
}

// Decides whether two vertices can become one without pinching off a part of this face inside the
// other part. Taking a loop of six borders with a at the first and b at the third, it weighs a
// part of two borders against one of four. If both vertices are the same, the first part is empty
// and the answer is yes.
bool VyrHybNewFace::MayJoinVertices(const VyrHybNewVertex* a, const VyrHybNewVertex* b) const {
  const auto begins = [](const VyrHybNewVertex* vertex) {
    return [vertex](const VyrHybNewFaceBounding* border) { return border->GetFirstVertex() == vertex; };
  };
  const auto start = std::ranges::find_if(borders_, begins(a));
  if (start == borders_.end()) return true;
  Borders loop = GetLoop(*start);
  const auto middle = std::ranges::find_if(loop, begins(b));
  if (middle == loop.end()) return true;  // another loop: the two will touch
  // Vertices that face each other across a seam belong together, whatever lies between them.
  if (IsRoundBetween(GetPlace(*loop.front(), false), GetPlace(**middle, false))) return true;
  Borders parts[2] = {{loop.begin(), middle}, {middle, loop.end()}};
  const auto isShort = [](const VyrHybNewFaceBounding* border) { return border->GetEdge()->GetDegeneracy() != 0; };
  for (const Borders& part : parts) {
    // A slit that begins between the two is passed out and back.
    Borders round;
    const auto isSlit = [&](const VyrHybNewFaceBounding* border) {
      const VyrHybNewFaceBounding* const back = FindOtherSide(*border);
      return back && std::ranges::find(part, back) != part.end();
    };
    std::ranges::remove_copy_if(part, std::back_inserter(round), isSlit);
    // If one part shrinks to nothing or folds flat, joining its ends leaves no area to cut off.
    if (std::ranges::all_of(round, isShort) || EnclosesNothing(round)) return true;
  }
  // The part with more borders serves as the surrounding one. Joining is refused if the other lies
  // inside it, as that would leave a separate region there.
  if (parts[1].size() > parts[0].size()) std::swap(parts[0], parts[1]);
  if (GetPosition(parts[1], parts[0]) >= 0) return true;
  if (GetJoin()->IsDumpActive()) {
    VyrKroOutput::GetOut() << "Prevent merge; vertices in different face not on same vertex.";
  }
  return false;
}

// Out and back along the same way, as a slit whose mouth has closed, or a corner no larger than the tolerance.
bool VyrHybNewFace::EnclosesNothing(const Borders& round) const {
  const auto isFree = [](const VyrHybNewFaceBounding* border) {
    return border->GetEdge()->GetFaceBorders().size() == 1;
  };
  if (!std::ranges::all_of(round, isFree)) return false;
  double around = 0;
  for (const VyrHybNewFaceBounding* border : round) around += border->GetRoughLength();
  // Twice the tolerance, because the way goes out and back: with 0.001 a round shorter than 0.002
  // counts as empty.
  if (around < 2 * GetJoin()->GetTolerance()) return true;
  if (round.size() != 2 || IsSeam(*round[0], *round[1])) return false;
  VyrHybCommonPart part;
  // The merge is only computed here to see whether both edges coincide along their whole length;
  // nothing is joined. Seams pass that test too, which is why they are excluded before it.
  return VyrHybNewEdge::CreateMergeEcrv(GetCells().GetMerges().GetOrCreateMergeFilter(1, 0), round[0]->GetEdge(), 1,
                                        round[1]->GetEdge(), 1, part, false) &&
         part.IsWhole();
}

// Joins free edges of this face that lie on each other across the surface's closing line.
// SplitStrangled needs this first: once both sides are one edge, IsStrangled no longer counts
// their ends.
void VyrHybNewFace::CloseSeams() {
  const auto isFree = [this](const VyrHybNewEdge* edge) {
    return edge->GetFaceBorders().size() == 1 && edge->BordersFace(this);
  };
  for (std::size_t i = 0; i < borders_.size(); ++i) {
    VyrHybNewEdge* const edge = borders_[i]->GetEdge();
    if (!isFree(edge)) continue;
    // A copy, because closing a seam changes the edges around the vertex.
    const VyrHybNewVertex::Edges around = edge->GetStartVertex()->GetEdges();
    const auto closes = [&](VyrHybNewEdge* other) { return other != edge && isFree(other) && CloseSeam(edge, other); };
    // The largest value wraps to 0 at the loop's increment, so the search begins anew on the
    // changed list. It comes to an end because a closed seam has two borders and is no longer
    // free.
    if (std::ranges::any_of(around, closes)) i = static_cast<std::size_t>(-1);  // the borders have changed
  }
}

// Both edges must be free, as their single borders are read by index. They have to share both
// vertices and coincide along their whole length, so that no remainder is left over.
bool VyrHybNewFace::CloseSeam(VyrHybNewEdge* a, VyrHybNewEdge* b) {
  if (a->GetNbCommonVertices(b) != 2 || !IsSeam(*a->GetFaceBorders()[0], *b->GetFaceBorders()[0])) return false;
  VyrHybCommonPart part;
  if (!VyrHybNewEdge::CreateMergeEcrv(GetCells().GetMerges().GetOrCreateMergeFilter(1, 0), a, 1, b, 1, part, false) ||
      !part.IsWhole()) {
    return false;
  }
  const short orientations[] = {a->GetOrientationInCurve(part.curves[0], part.curve.get()),
                                b->GetOrientationInCurve(part.curves[1], part.curve.get())};
  VyrHybNewEdge::Remainders remainders{};
  return VyrHybNewEdge::CreateMergedEdge(a, b, part, orientations, remainders) != nullptr;
}

// A round inside another one is a hole of it: its number, or -1.
std::vector<int> VyrHybNewFace::FindHolders(const std::vector<Borders>& rounds) const {
  std::vector<int> holders(rounds.size(), -1), bounding;
  short side = 1;
  VyrSurface* const surface = GetSurface(&side);
  VyrFlatBorder flat(surface, side);
  for (std::size_t i = 0; i < rounds.size(); ++i) {
    // Inner edges bound no region, so they are left out of the flat border and placed in the last
    // loop. Chain numbers therefore differ from round numbers, and bounding translates them: in
    // the example above chain 1 is round 2.
    if (rounds[i].front()->GetLoopKind() == kInsideFace) continue;
    flat.AddChain(GetPieces(rounds[i]));
    bounding.push_back(static_cast<int>(i));
  }
  // One that runs through a pole may be outer loop or hole, as the others want it.
  const auto isOuter = [&flat](int chain) {
    return !flat.GetChains()[chain]->IsRound() && !flat.GetChains()[chain]->IsHole();
  };
  for (const std::vector<int>& region : flat.GroupRegions()) {
    const auto outer = std::ranges::find_if(region, isOuter);
    // A region without a clear outer loop takes its first chain as the holder, so that it still
    // yields one face.
    const int holder = outer == region.end() ? region.front() : *outer;
    for (const int chain : region) {
      if (chain != holder) holders[bounding[chain]] = bounding[holder];
    }
  }
  for (std::size_t i = 0; i < rounds.size(); ++i) {
    if (rounds[i].front()->GetLoopKind() != kInsideFace) continue;
    for (const int j : bounding) {
      // Inner edges go to the first outer round that surrounds them; holes are passed over, since
      // a hole is no face of its own.
      if (holders[i] < 0 && holders[j] < 0 && GetPosition(rounds[i], rounds[j]) < 0) holders[i] = j;
    }
  }
  return holders;
}

// Cuts loops that touch themselves and gives each resulting outer round a face, with its holes and
// inner edges. Without such a loop, or if nothing but folds would remain, the borders stay as
// CloseSeams left them.
void VyrHybNewFace::SplitStrangled() {
  std::vector<Borders> rounds;
  Borders folds;
  std::map<int, bool> seen;
  bool isStrangled = false;
  CloseSeams();
  for (const VyrHybNewFaceBounding* border : borders_) {
    if (!seen.emplace(border->GetPlace().loopIndex, true).second) continue;
    const Borders loop = GetLoop(border);
    const std::vector<Borders> parts = IsStrangled(loop) ? CutAtVertices(loop) : std::vector<Borders>();
    // Two parts that meet in a pole bound one face between them, so that loop stays whole.
    if (!parts.empty() && !(parts.size() == 2 && MeetInPole(parts[0], parts[1]))) {
      isStrangled = true;
      for (const Borders& round : parts) {
        if (EnclosesNothing(round)) {
          folds.insert(folds.end(), round.begin(), round.end());
        } else {
          rounds.push_back(round);
        }
      }
    } else {
      // Untouched loops are listed too, because a cut may put an existing hole into another face.
      rounds.push_back(loop);
    }
  }
  if (!isStrangled || rounds.empty()) return;
  // Folds are dropped only after it is certain that something remains of the face.
  for (VyrHybNewFaceBounding* border : folds) border->Detach();

  const std::vector<int> holders = FindHolders(rounds);
  std::vector<VyrHybNewFace*> faces(rounds.size(), nullptr);
  VyrHybNewFace* next = this;
  for (std::size_t i = 0; i < rounds.size(); ++i) {
    if (holders[i] >= 0) continue;
    // The first round without a holder keeps this face, so pointers to it stay valid; the later
    // ones get faces made like it.
    faces[i] = next ? next : GetCells().CreateHFaceLike(*this);
    next = nullptr;
  }
  // A face begins with its outer loop.
  std::vector<int> order(rounds.size());
  std::iota(order.begin(), order.end(), 0);
  std::ranges::stable_partition(order, [&](int i) { return holders[i] < 0; });
  for (const int i : order) {
    VyrHybNewFace* const face = faces[holders[i] < 0 ? i : holders[i]];
    if (VyrIsMissing({face})) continue;
    // The gaps at a corner may put a scrap of the outer border inside the face, where it bounds no hole.
    if (holders[i] >= 0 && rounds[i].front()->GetLoopKind() == 1 && IsTiny(rounds[i]) && GetTurn(rounds[i]) >= 0) {
      for (VyrHybNewFaceBounding* border : rounds[i]) border->Detach();
      continue;
    }
    for (VyrHybNewFaceBounding* border : rounds[i]) {
      // The round number becomes the loop index, which keeps the cut loops apart. The rounds are
      // separate lists, so moving borders does not disturb this walk.
      if (border->GetLoopKind() != kInsideFace) border->SetLoop(i, holders[i] < 0 ? 1 : -1);
      border->MoveToFace(face);
    }
  }
}

// The common box grows border by border, and the test ends at the first one that makes it wider
// than twice the tolerance along an axis. An empty loop counts as tiny.
bool VyrHybNewFace::IsTiny(const Borders& loop) const {
  VyrMathBox box;
  return std::ranges::all_of(loop, [&](const VyrHybNewFaceBounding* border) {
    VyrCrvLimits limits;
    VyrMathBox own;
    border->GetCurveAndLimits(nullptr, nullptr, nullptr, &limits)->GetBoundingBox(own, &limits);
    box.AddInside(own);
    const VyrMathVector size = box.GetSize();
    return std::max({size.GetX(), size.GetY(), size.GetZ()}) <= 2 * GetJoin()->GetTolerance();
  });
}

bool VyrHybNewFace::IsNarrow() const {
  // A tiny border alone does not make a small face: if it turns the other way, the face is what
  // lies outside it.
  if (IsTiny()) return TurnsPositively();  // a ball with a pinhole is large
  return !GetSidesOfStrip().empty();
}

// Gives the two long borders of a strip, or an empty list. Short edges at its ends are ignored,
// and a seam is refused because its sides coincide though the face between them is wide.
VyrHybNewFace::Borders VyrHybNewFace::GetSidesOfStrip() const {
  Borders sides = borders_;
  std::erase_if(sides, [](const VyrHybNewFaceBounding* border) { return border->GetEdge()->GetDegeneracy() != 0; });
  if (sides.size() != 2 || IsSeam(*sides[0], *sides[1])) return {};
  // Their ends are near each other.
  const bool runTogether = std::ranges::all_of(
      sides[0]->GetInnerPlaces(), [&](const VyrMathPoint& place) { return sides[1]->Passes(place, GetJoin()); });
  return runTogether ? sides : Borders();
}

// Compares numbers only: an input face with one loop must have as many cells there as this face
// has borders now. An input with several loops counts as changed.
bool VyrHybNewFace::HasLostBorders() const {
  const auto* const input = static_cast<const VyrFace*>(GetOriginCell());
  return input->GetNbDomains() != 1 || input->GetDomain(1)->GetNbCells() != GetNbBorders();
}

// The sign tells the sense of turning, with the side of the surface taken into account: positive
// for an outer loop.
int VyrHybNewFace::GetTurn(const Borders& loop) const {
  short side = 1;
  GetSurface(&side);
  VyrLoopOrientation turn(GetJoin()->GetFactory(), GetJoin()->GetSoftwareConfiguration());
  turn.SetLoop(GetPieces(loop), {}, side);
  turn.Run();
  return turn.GetResult();
}

bool VyrHybNewFace::TurnsPositively() const {
  Borders outer = borders_;
  std::erase_if(outer, [](const VyrHybNewFaceBounding* border) { return border->GetLoopKind() != 1; });
  return GetTurn(outer) > 0;
}

// Looks for neighbouring edges that run along each other. A pair found with the first filter sets
// autoIntersecting_; it must be confirmed with the second before its edges are put in the table
// and true is returned. The flag may therefore be set although the result is false.
bool VyrHybNewFace::CheckAutoIntersection(VyrHashTable<VyrHybNewEdge>& edges) {
  VyrExtHybAssemble& join = *GetJoin();
  JoinCells& cells = GetCells();
  autoIntersecting_ = false;
  // The vertex to which the common part reaches on each edge alone.
  const auto touched = [](const VyrHybNewEdge* edge, bool start, bool end) -> VyrHybNewVertex* {
    // If the common part reaches both ends or neither, no single vertex describes it.
    return start == end ? nullptr : start ? edge->GetStartVertex() : edge->GetEndVertex();
  };
  const auto liesOnItself = [&](VyrHybNewEdge* a, VyrHybNewEdge* b, short atTolerance) {
    VyrHybCommonPart part;
    if (!VyrHybNewEdge::CreateMergeEcrv(cells.GetMerges().GetOrCreateMergeFilter(atTolerance, 0), a, -1, b, -1, part,
                                        false)) {
      return false;
    }
    const VyrHybNewVertex* const vertex = touched(a, part.ends[0], part.ends[1]);
    // Neighbours naturally coincide close to their shared corner. That is harmless when the part
    // touches the same vertex on both edges; another pattern means that they overlap.
    return !vertex || vertex != touched(b, part.ends[2], part.ends[3]);
  };
  const bool testsInnerEdges = join.IsAtLevel(VyrKroVersionLevel_Join_CheckAutoMerge_BoundaryVsInterior);
  for (int i = 0; i < GetNbBorders(); ++i) {
    VyrHybNewEdge *const a = borders_[i]->GetEdge(), *const b = borders_[(i + 1) % GetNbBorders()]->GetEdge();
    if (a == b || a->IsExcludedFromLocalJoin() || b->IsExcludedFromLocalJoin() ||
        (a->IsNonManifoldAccepted() && b->IsNonManifoldAccepted())) {
      continue;
    }
    const int free = (a->GetFaceBorders().size() == 1) + (b->GetFaceBorders().size() == 1);
    // Older levels require both edges to be free; from the tested level on, one is enough, so a
    // free edge is also checked against an inner one.
    if (free < (testsInnerEdges ? 1 : 2) || !liesOnItself(a, b, 1)) continue;
    autoIntersecting_ = true;
    if (join.IsDumpActive()) {
      VyrKroOutput& out = VyrKroOutput::GetOut();
      DumpTags(out);
      out << " is AutoIntersectingAtTol for ";
      a->DumpTags(out);
      out << " and ";
      b->DumpTags(out);
      out << " !!!! \n";
    }
    if (!liesOnItself(a, b, 0)) continue;
    edges.Insert(a);
    edges.Insert(b);
    return true;
  }
  return false;
}

// Collects edges with an angle above the limit from this face and those reachable from it through
// edges with exactly two borders. Sharp edges are crossed as well, so they do not bound the walk;
// the excepted edge does.
void VyrHybNewFace::CollectSharpEdges(VyrHashTable<VyrHybNewEdge>& edges, double angle, bool onlyShared,
                                      const VyrHybNewEdge* except) {
  // A fresh stamp marks visited faces and edges without clearing old marks, and keeps cycles of
  // faces from running forever.
  const int stamp = GetCells().TakeStamp();
  struct Step {
    VyrHybNewFace* face;
    std::size_t next = 0;
  };
  // An explicit stack replaces recursion, whose depth would grow with the number of faces. A step
  // remembers its next border, so it resumes there after the faces beyond are done.
  std::vector<Step> way{{this}};
  Visit(stamp);
  while (!way.empty()) {
    Step& step = way.back();
    if (step.next == step.face->borders_.size()) {
      way.pop_back();
      continue;
    }
    VyrHybNewEdge* const edge = step.face->borders_[step.next++]->GetEdge();
    if (edge == except || edge->GetFaceBorders().size() != 2 || !edge->VisitFirst(stamp)) continue;
    if ((!onlyShared || edge->IsShared()) && edge->GetAngle() > angle) edges.Insert(edge);
    // step refers into the stack and may dangle after the push below, so it is read before that.
    VyrHybNewFace* const other = edge->GetOtherFace(step.face);
    if (other && other->VisitFirst(stamp)) way.push_back({other});
  }
}

// ---- Edges inside the face

void VyrHybNewFace::JoinInnerSides() {
  const auto isOtherSide = [](const VyrHybNewFaceBounding* border) { return border->GetOrigin()->IsOtherSide(); };
  const auto isFree = [](const VyrHybNewFaceBounding* border) {
    return border->GetEdge()->GetFaceBorders().size() == 1;
  };
  VyrExtHybAssemble& join = *GetJoin();
  JoinCells& cells = GetCells();
  VyrHybBorderMergeFilter filter(join.GetTolerance(), join.GetTolerance(), cells.GetResolution(), 0);
  const auto merge = [&](VyrHybNewFaceBounding* border) {
    // No other border has joined this side, so it adds nothing to the first side and can go.
    if (isFree(border)) {
      border->Detach();
      return true;
    }
    for (const VyrHybNewFaceBounding* facing : borders_) {
      // The partner comes from the same input edge but from its other side, so their origins
      // differ while the origin cell is the same.
      if (facing->GetOrigin() == border->GetOrigin() ||
          facing->GetOrigin()->GetOriginCell() != border->GetOrigin()->GetOriginCell()) {
        continue;
      }
      VyrHybNewEdge *const a = facing->GetEdge(), *const b = border->GetEdge();
      VyrHybCommonPart part;
      if (!VyrHybNewEdge::CreateMergeEcrv(filter, a, 0, b, 0, part, false)) continue;
      const short orientations[2] = {a->GetOrientationInCurve(part.curves[0], part.curve.get()),
                                     b->GetOrientationInCurve(part.curves[1], part.curve.get())};
      VyrHybNewEdge::Remainders remainders{};
      VyrHybNewEdge* const merged = VyrHybNewEdge::CreateMergedEdge(a, b, part, orientations, remainders);
      if (!merged) continue;
      // A copy, since Detach changes the edge's own list during the walk.
      const VyrHybNewEdge::Borders along = merged->GetFaceBorders();
      for (VyrHybNewFaceBounding* use : along) {
        if (use->GetFace() == this && isOtherSide(use)) use->Detach();
      }
      return true;
    }
    return false;
  };
  for (std::size_t i = 0; i < borders_.size();) {
    // A success changes borders_, so the search restarts at 0; otherwise it moves on by one.
    i = isOtherSide(borders_[i]) && merge(borders_[i]) ? 0 : i + 1;
  }
}

// ---- The rest of the cell

void VyrHybNewFace::SetShell(VyrHybNewShell* shell, short orientation) {
  // The first shell is remembered for good, while shell_ and orientation_ follow later moves.
  if (!baseShell_) baseShell_ = shell;
  shell_ = shell;
  orientation_ = orientation;
}

// Read from the origin cell, so it still gives the input surface after MakeTopology has set a new
// face as the cell.
VyrSurface* VyrHybNewFace::GetSurface(short* orientation) const {
  return static_cast<const VyrFace*>(GetOriginCell())->GetSurface(orientation);
}

void VyrHybNewFace::Remove(short full) {
  if (IsRemoved()) return;
  GetCells().LogFaceDestruction(this);
  // Marked before the borders are detached, so a call that leads back here returns at the top.
  MarkRemoved();
  // A full removal also unties edges and shell. Detach must take the border out of borders_, or
  // this loop would not end. Otherwise the face merely forgets them, and the caller sees to the
  // other side.
  if (full) {
    while (!borders_.empty()) borders_.back()->Detach();
    if (shell_) shell_->RemoveFace(this);
  }
  borders_.clear();
  shell_ = nullptr;
}

short VyrHybNewFace::AddBody(VyrBody* body) {
  short shared = 0;
  for (const VyrHybNewFaceBounding* border : borders_) {
    // The call is made for the whole list with no early exit, because it also records the body on
    // the edges. The result is 1 if an edge or the face itself answered 1.
    if (border->GetEdge()->AddBody(body) == 1) shared = 1;
  }
  return VyrHybNewCell::AddBody(body) == 1 ? 1 : shared;
}

const VyrMathBox* VyrHybNewFace::GetBoundingBox() {
  // Computed on first use from the origin cell and then kept, so later changes of the borders do
  // not alter it.
  if (!box_) {
    box_ = std::make_unique<VyrMathBox>();
    GetOriginCell()->GetBoundingBox(*box_);
  }
  return box_.get();
}

// Writes the face into the working body and adds it to the shell. Faces that are not detached are
// left as they are.
void VyrHybNewFace::MakeTopology(VyrShell* shell) {
  if (!IsDetached()) return;
  VyrBody* const body = GetJoin()->GetWorkingBodyOp();
  short orientation = 1;
  VyrSurface* const surface = GetSurface(&orientation);
  VyrFace* const face = body->CreateFace(surface, orientation);
  VyrLoop* loop = nullptr;
  int loopIndex = -1;
  for (const VyrHybNewFaceBounding* border : borders_) {
    // A new loop begins when the index changes, so the borders of one loop must follow one another
    // in the list; otherwise it would be written as several loops.
    if (!loop || border->GetPlace().loopIndex != loopIndex) {
      loopIndex = border->GetPlace().loopIndex;
      loop = body->CreateLoop(border->GetLoopKind());
      face->AddDomain(loop, border->GetLoopKind());
    }
    // Faces that share an edge here get the same result edge, which is what connects them in the
    // new body.
    loop->AddCell(border->GetEdge()->GetOrCreateResultEdge(), border->GetOrientationInLoop(), 0,
                  border->GetCurveAndLimits());
  }
  if (!loop) return;
  if (GetJoin()->GetIsFullAutorized()) {
    for (VyrDomain* vertexLoop : vertexLoops_) face->AddDomain(vertexLoop);
  }
  shell->AddCell(face, orientation_);
  // Set after the face has its borders and its place in the shell; the origin cell stays the input
  // face, as the journal entry below needs both.
  SetCell(face);
  if (VyrKroJournalList* journal = GetJoin()->GetReport()) {
    journal->Report(VyrKroJournal::Modification, {GetOriginCell()}, {face});
  }
}

void VyrHybNewFace::Dump() {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  out << "\n----------- Dump VyrHybNewFace " << GetTag() << " --------------\n";
  const VyrCell* const origin = GetOriginCell();
  if (GetCell()) {
    out << "VyrFace :" << origin->GetTag() << ", " << GetCell();
  } else {
    out << "Pas de VyrFace.";
  }
  if (origin) out << "   OriginalCell : " << origin->GetTypeName() << "#" << origin->GetTag();
  out << "\n";
  if (shell_) {
    out << "NumShell : " << shell_->GetTag() << "    Orientation/Shell : " << orientation_;
  } else {
    out << "Pas de shell associe a la face.\n";
  }
  out << "\n\n";
  for (int i = 0; i < GetNbBorders(); ++i) {
    const VyrHybNewFaceBounding* const border = borders_[i];
    // Numbered from 1, to match the positions used by GetPosition and AddBorder.
    out << " -----------  Edge :" << i + 1 << " Ori/Loop(" << border->GetPlace().loopIndex
        << ") : " << border->GetOrientationInLoop() << " Side : " << border->GetSide() << "\n";
    border->GetEdge()->Dump();
  }
  out << "----------- End VyrHybFace ---------------\n";
}
