/*
 * Builds a shell from surfaces with limits and from borders of parameter curves. Adding a surface
 * or face checks its borders, turns them so that the face lies on their left, cuts it where it
 * goes around, and records the outcome in faces_ and sides_. Sides that fall together, within one
 * face or between several, share one entry and so later one edge. MakeShell comes after all
 * adding: it makes the edges from the sides and then the faces that use them. From then on
 * GetSource can lead from an edge back to a curve.
 */
#include "VyrSkinMaker.h"

#include <algorithm>
#include <optional>

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrLoop.h"
#include "VyrPCurve.h"
#include "VyrPLine.h"
#include "VyrRoundCuts.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrSurfaceClosure.h"
#include "VyrSurfaceShape.h"
#include "VyrVertex.h"
#include "VyrWithReason.h"

// ---- Whole surfaces

namespace {

// Direction 1 reads u, any other v.
void GetRange(const VyrSurLimits& limits, int direction, double& low, double& high) {
  const VyrSurParam from = limits.GetLow(), to = limits.GetHigh();
  low = direction == 1 ? from.GetU() : from.GetV();
  high = direction == 1 ? to.GetU() : to.GetV();
}

// Of some width, where the surface is regular, and no more than once around.
bool IsUsable(VyrSurface* surface, const VyrSurLimits& limits, double tolerance) {
  if (limits.GetState() != 0) return false;
  VyrSurLimits regular;
  // The box in which the surface can be used is sought from the middle of the limits.
  GetSurfaceValidMaxBox(surface->GetFactory(), surface, limits.GetParam(0.5, 0.5), regular);
  for (const int direction : {1, 2}) {
    double low, high, lowest, highest;
    GetRange(limits, direction, low, high);
    GetRange(regular, direction, lowest, highest);
    const double period = surface->GetPeriod(direction);
    // Where that box covers a whole period, the place of the limits doesn't matter, just their
    // width. With a period of 360, limits from 300 to 500 pass as 200 wide. Elsewhere they must
    // lie within the box.
    const bool goesRound = period > 0 && highest - lowest >= period - tolerance;
    if (goesRound ? high - low > period + tolerance : low < lowest - tolerance || high > highest + tolerance) {
      return false;
    }
    if (high - low <= tolerance) return false;
  }
  return true;
}

}  // namespace

void VyrSkinMaker::AddSurface(VyrSurface* surface, const VyrSurLimits& limits, const std::vector<Border>& holes) {
  if (!IsUsable(surface, limits, tolerance_))
    throw VyrWithReason(VyrTopOpInError(10, "TopOpInInvalidGeometry"),
                        "the limits lie outside the surface or enclose nothing");
  bool closes[2];
  // Closure is judged by position alone and for these limits, so a periodic surface limited to
  // part of a turn isn't closed here.
  for (const int k : {0, 1}) closes[k] = VyrSurfaceClosure(surface, limits, k + 1, tolerance_).IsG0();
  if (!holes.empty()) return AddHoledSurface(surface, limits, closes, holes);
  // Each closed direction is halved, so that no face meets itself: a tube gives two faces and a
  // ring surface closed both ways gives four. The second half in u runs from 0.5 to 1 of the
  // limits.
  const int pieces[2] = {closes[0] ? 2 : 1, closes[1] ? 2 : 1};
  for (int j = 0; j < pieces[1]; ++j) {
    for (int i = 0; i < pieces[0]; ++i) {
      const VyrSurLimits piece(limits.GetParam(double(i) / pieces[0], double(j) / pieces[1]),
                               limits.GetParam(double(i + 1) / pieces[0], double(j + 1) / pieces[1]));
      std::vector<Border> borders{DrawSides(surface, piece, {0, 1, 2, 3})};
      Settle(surface, borders, 1);
      // Neighbouring pieces draw their common side twice; AddSide finds the second one and joins
      // it to the first.
      AddSides(surface, borders);
    }
  }
}

// The cuts may cross the holes, so they are drawn last.
void VyrSkinMaker::AddHoledSurface(VyrSurface* surface, const VyrSurLimits& limits, const bool closes[2],
                                   const std::vector<Border>& holes) {
  std::vector<Border> borders;
  if (closes[0] || closes[1]) {
    // Sides 0 and 2 run along u, 1 and 3 along v. A side is left out when the limits close across
    // it, as it would be a seam. A tube closed in u keeps sides 0 and 2 as two separate rings, and
    // a surface closed both ways keeps none.
    for (int side = 0; side < 4; ++side) {
      const Border ring = closes[1 - side % 2] ? Border() : DrawSides(surface, limits, {side});
      if (!ring.empty()) borders.push_back(ring);
    }
  } else {
    borders.push_back(DrawSides(surface, limits, {0, 1, 2, 3}));
  }
  // The borders up to here bound the face from outside and the rest are holes. This number may be
  // 0.
  const std::size_t outer = borders.size();
  borders.insert(borders.end(), holes.begin(), holes.end());
  Settle(surface, borders, outer);
  // The cuts need borders that are already turned, so Settle goes first.
  VyrRoundCuts cuts(surface, borders, tolerance_);
  for (const int k : {0, 1}) {
    // The seam sides were left out above, so CutRound has to draw the line at the start too.
    if (closes[k]) cuts.CutRound(k + 1, limits.GetLow(), false);
  }
  AddSides(surface, borders, cuts.GetLines());
}

// Sides of the rectangle, counter-clockwise from the lower one; those that are a pole are left out.
VyrSkinMaker::Border VyrSkinMaker::DrawSides(VyrSurface* surface, const VyrSurLimits& limits,
                                             const std::vector<int>& sides) const {
  // The first corner is repeated so that side 3 finds its end at i + 1.
  constexpr int kCorners[5][2] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}, {0, 0}};
  Border border;
  for (const int i : sides) {
    const VyrSurParam from = limits.GetParam(kCorners[i][0], kCorners[i][1]);
    const VyrSurParam to = limits.GetParam(kCorners[i + 1][0], kCorners[i + 1][1]);
    const VyrSurParam middle(0.5 * (from.GetU() + to.GetU()), 0.5 * (from.GetV() + to.GetV()), surface);
    // The ends alone don't tell: a full circle has both at one place but its middle far off. At a
    // pole all three distances vanish.
    const double length = std::max(
        {surface->GetDistance(from, middle), surface->GetDistance(middle, to), surface->GetDistance(from, to)});
    if (length < tolerance_) continue;
    VyrPLine* const line = surface->GetFactory()->CreatePLine(surface, from, to);
    border.push_back({line, line->GetLimits()});
  }
  return border;
}

// ---- Faces

void VyrSkinMaker::AddFace(VyrSurface* surface, std::vector<Border> borders) {
  // The first border is the outer one and the others are holes.
  Settle(surface, borders, 1);
  const VyrFlatBorder outer = VyrRoundCuts::Flatten(surface, {borders.front()});
  VyrMathPoint2D low, high;
  outer.GetExtremities(low, high);
  const double extent[2] = {high.GetX() - low.GetX(), high.GetY() - low.GetY()};
  std::optional<VyrRoundCuts> cuts;
  for (const int k : {0, 1}) {
    const double period = surface->GetPeriod(k + 1);
    // A ring runs around the surface and has no seam yet. A border that closes in parameter space
    // but is a full period wide contains its seam.
    const bool isRing = outer.GetChains().front()->GetTurns(k) != 0;
    // What is narrower than a period needs no cut. With a period of 360, a border from 0 to 350 in
    // u stays whole, and one from 0 to 360 gets a line half way.
    if (period <= 0 || (!isRing && extent[k] < period - tolerance_)) continue;
    // One object serves both directions, so that the second line is also crossed with the cuts of
    // the first.
    if (!cuts) cuts.emplace(surface, borders, tolerance_);
    cuts->CutRound(k + 1, {low.GetX(), low.GetY(), surface}, !isRing);
  }
  AddSides(surface, borders, cuts ? cuts->GetLines() : Border());
}

void VyrSkinMaker::Settle(const VyrSurface* surface, std::vector<Border>& borders, std::size_t outer) const {
  for (Border& border : borders) {
    for (const VyrCurvePart& part : border) {
      // It must be the same surface object; an equal one is refused too.
      if (static_cast<VyrPCurve*>(part.curve)->GetSurface() != surface)
        throw VyrWithReason(VyrTopOpInError(10, "TopOpInInvalidGeometry"),
                            "a curve of the border lies on another surface");
    }
    VyrSettleCurveParts(border, tolerance_);
    // The chain is checked after the parts have been settled, and for each border before any is
    // turned.
    CheckChain(border);
  }
  TurnTowardsFace(surface, borders, outer);
}

void VyrSkinMaker::AddSides(VyrSurface* surface, const std::vector<Border>& borders, const Border& cuts) {
  // Loops keep the order of the borders, as MakeFace takes the first one for the outer loop. Cuts
  // are held apart, since the face lies on both sides of them.
  Face& face = faces_.emplace_back(Face{surface, {}, {}});
  for (const Border& border : borders) {
    std::vector<Use>& loop = face.loops.emplace_back();
    for (const VyrCurvePart& part : border) loop.push_back(AddSide(part));
  }
  for (const VyrCurvePart& cut : cuts) face.cuts.push_back(AddSide(cut));
}

void VyrSkinMaker::CheckChain(const Border& border) const {
  for (std::size_t i = 0; i < border.size(); ++i) {
    // The remainder leads from the last part back to the first. A single part is thus compared
    // with itself and must be closed.
    const VyrMathPoint next = border[(i + 1) % border.size()].GetEnd(false);
    if (border[i].GetEnd(true).DistanceTo(next) > tolerance_)
      throw VyrWithReason(VyrTopOpInError("TopOpInOpenBorder"),
                          "a curve of the border does not begin where the one before ends");
  }
}

namespace {

// Order and senses must change together: a, b, c becomes -c, -b, -a. Either change alone would
// break the chain.
void Turn(VyrSkinMaker::Border& border) {
  std::reverse(border.begin(), border.end());
  for (VyrCurvePart& part : border) part.sense = static_cast<short>(-part.sense);
}

// To the left of a ring that runs up u lies more v, and less u to the left of one that runs up v.
void TurnRings(const VyrSurface* surface, int direction, const std::vector<VyrSkinMaker::Border*>& rings) {
  const int across = 1 - direction;
  // Direction is 0 or 1 here, not 1 or 2. Just a pair can be turned towards what lies between, and
  // when the other direction is periodic too, neither ring is the lower one. In these cases the
  // senses stay.
  if (rings.size() != 2 || surface->GetPeriod(across + 1) > 0) return;
  int turns[2];
  double place[2];
  for (const int i : {0, 1}) {
    const VyrFlatBorder flat = VyrRoundCuts::Flatten(surface, {*rings[i]});
    VyrMathPoint2D low, high;
    flat.GetExtremities(low, high);
    turns[i] = flat.GetChains().front()->GetTurns(direction);
    place[i] = across == 0 ? low.GetX() : low.GetY();
  }
  // The sense wanted for ring 0; ring 1 needs the opposite. For rings along u with ring 0 at v = 0
  // and ring 1 at v = 5 it is 1, as the face lies above ring 0. For rings along v at u = 0 and u =
  // 5 it is -1.
  const int wanted = (place[0] < place[1]) == (direction == 0) ? 1 : -1;
  if (turns[0] * wanted < 0) Turn(*rings[0]);
  if (turns[1] * wanted > 0) Turn(*rings[1]);
}

VyrMathPoint2D GetMiddle(const VyrCurvePart& part) {
  VyrCrvParam middle;
  middle.SetParam(0.5, part.limits);
  const VyrSurParam at = static_cast<const VyrPCurve*>(part.curve)->EvalSurParam(middle);
  return {at.GetU(), at.GetV()};
}

// Compares in space, so sides one period apart count as the same, unlike with GetMiddle, which
// stays in parameter space.
bool HaveSameMiddle(const VyrCurvePart& a, const VyrCurvePart& b, double tolerance) {
  VyrCrvParam middles[2];
  middles[0].SetParam(0.5, a.limits);
  middles[1].SetParam(0.5, b.limits);
  return a.curve->EvalPoint(middles[0]).DistanceTo(b.curve->EvalPoint(middles[1])) <= tolerance;
}

// A hole inside another one has no face around it, nor has one that is there twice.
void RefuseNested(const VyrSurface* surface, const std::vector<VyrSkinMaker::Border>& holes, double tolerance) {
  struct Hole {
    VyrFlatBorder border;
    VyrMathPoint2D low, high;
  };
  std::vector<Hole> flat;
  for (const VyrSkinMaker::Border& hole : holes) {
    flat.push_back({VyrRoundCuts::Flatten(surface, {hole}), {}, {}});
    flat.back().border.GetExtremities(flat.back().low, flat.back().high);
  }
  // On a periodic surface equal places can be flattened a period apart, so boxes prove nothing and
  // each pair gets the full test.
  const bool isClosed = surface->GetPeriod(1) > 0 || surface->GetPeriod(2) > 0;
  const auto mayHold = [&](const Hole& outer, const Hole& inner) {
    return isClosed || (outer.low.GetX() <= inner.low.GetX() && outer.low.GetY() <= inner.low.GetY() &&
                        outer.high.GetX() >= inner.high.GetX() && outer.high.GetY() >= inner.high.GetY());
  };
  for (std::size_t i = 0; i < flat.size(); ++i) {
    for (std::size_t k = 0; k < flat.size(); ++k) {
      if (i == k || !mayHold(flat[k], flat[i])) continue;
      const VyrCurvePart& side = holes[i].front();
      const auto isThere = [&](const VyrCurvePart& other) { return HaveSameMiddle(side, other, tolerance); };
      // The holes have been turned with the face on their left, so not being inside such a border
      // means lying in the hole. The comparison of middles catches a side that lies on the other
      // hole, where the inside test could go either way.
      if (!flat[k].border.IsInside(GetMiddle(side)) || std::ranges::any_of(holes[k], isThere)) {
        throw VyrWithReason(VyrTopOpInError("TopOpInBorderCrossesItself"), "a hole lies in another one");
      }
    }
  }
}

}  // namespace

// The face lies on the left of each border, and between two rings around the surface. A single ring keeps its sense.
void VyrSkinMaker::TurnTowardsFace(const VyrSurface* surface, std::vector<Border>& borders, std::size_t outer) const {
  std::vector<Border> around, holes;
  // Pointers, so that turning a ring changes the caller's border. The other two lists hold copies,
  // made once the border has its final sense.
  std::vector<Border*> rings[2];
  for (std::size_t i = 0; i < borders.size(); ++i) {
    const VyrFlatBorder flat = VyrRoundCuts::Flatten(surface, {borders[i]});
    const VyrFlatChain& chain = *flat.GetChains().front();
    // A border that goes around encloses no area in parameter space, so its sense can't be read
    // from the sign.
    if (chain.IsRound()) {
      rings[chain.GetTurns(0) ? 0 : 1].push_back(&borders[i]);
      continue;
    }
    // Positive area means counter-clockwise. An outer border with area -4 is turned, and so is a
    // hole with area 4.
    if ((chain.GetArea() > 0) != (i < outer)) Turn(borders[i]);
    (i < outer ? around : holes).push_back(borders[i]);
  }
  for (const int direction : {0, 1}) {
    // The rings must be turned before they are copied, because the region for the hole test
    // depends on their senses.
    TurnRings(surface, direction, rings[direction]);
    for (const Border* const ring : rings[direction]) around.push_back(*ring);
  }
  if (holes.empty()) return;
  const VyrFlatBorder region = VyrRoundCuts::FlattenRegion(surface, around, tolerance_);
  for (const Border& hole : holes) {
    for (const VyrCurvePart& part : hole) {
      // Middles are tested and not ends, as ends may lie on the border of the region.
      if (region.IsInside(GetMiddle(part))) continue;
      throw VyrWithReason(VyrTopOpInError("TopOpInBorderCrossesItself"), "a hole reaches out of the face");
    }
  }
  RefuseNested(surface, holes, tolerance_);
}

// ---- Cells

VyrVertex* VyrSkinMaker::RequireVertex(const VyrMathPoint& point) {
  VyrListPtrVyrVertex near;
  // The first vertex found near the point is reused, which is what joins sides at their ends. It
  // stays filed under the point for which it was made.
  vertices_.RetrieveNeighbours(point, near);
  if (near.Size() == 0) {
    near.Append(into_->CreateVertex());
    vertices_.Insert(near[1], point);
  }
  return near[1];
}

VyrSkinMaker::Use VyrSkinMaker::AddSide(const VyrCurvePart& part) {
  VyrCrvParam half;
  half.SetParam(0.5, part.limits);
  const VyrMathPoint middle = part.curve->EvalPoint(half);
  VyrVertex* const start = RequireVertex(part.curve->EvalPoint(part.limits.GetLow()));
  VyrVertex* const end = RequireVertex(part.curve->EvalPoint(part.limits.GetHigh()));
  // The tags are put in order, so a side that runs the other way between the same vertices is
  // found as well.
  std::vector<int>& between = sidesBetween_[std::minmax(start->GetTag(), end->GetTag())];
  for (const int number : between) {
    Side& side = sides_[number];
    // The same vertices are not enough: two halves of a circle share both, but their middles lie a
    // diameter apart.
    if (side.middle.DistanceTo(middle) > tolerance_) continue;
    // The sense of this curve against the first one of the side, which sets the direction of the
    // edge.
    const short sense = side.start == start ? 1 : -1;
    side.curves.Append(part.curve);
    side.limits.push_back(part.limits);
    side.senses.push_back(sense);
    // Two reversals cancel out: a curve that runs against the side and is used with -1 uses the
    // edge with 1.
    return {number, static_cast<short>(sense * part.sense), part.curve};
  }
  between.push_back(static_cast<int>(sides_.size()));
  sides_.push_back({start, end, middle, {part.curve}, {part.limits}, {1}});
  return {static_cast<int>(sides_.size()) - 1, part.sense, part.curve};
}

void VyrSkinMaker::MakeEdge(Side& side) const {
  // All curves gathered for the side go into one edge curve, so faces on different surfaces can
  // share the edge.
  VyrEdgeCurve* const curve = into_->GetFactory()->CreateEdgeCurve(side.curves, side.limits.data(), side.senses.data());
  if (!curve)
    throw VyrWithReason(VyrTopOpInError(10, "TopOpInInvalidGeometry"),
                        "curves of the border that fall together have no common part");
  side.edge = VyrMakeEdge(into_, {curve, curve->GetLimits()}, side.start, side.end);
}

VyrFace* VyrSkinMaker::MakeFace(const Face& face) const {
  VyrFace* const made = into_->CreateFace(face.surface);
  for (std::size_t i = 0; i < face.loops.size(); ++i) {
    // The first loop is made with 1 and the others with -1. Edges must exist by now, as they are
    // read from the sides.
    VyrLoop* const loop = into_->CreateLoop(i == 0 ? 1 : -1);
    made->AddDomain(loop);
    for (const Use& use : face.loops[i]) loop->AddCell(sides_[use.side].edge, use.sense, 0, use.curve);
  }
  return made;
}

// The regions into which the cuts part a face.
std::vector<VyrFaceArrangement::Region> VyrSkinMaker::FindPieces(const Face& face) const {
  // Empty tells MakeShell to build the face directly from its loops.
  if (face.cuts.empty()) return {};
  const auto place = [&](const Use& use) {
    return VyrEdgeOnSurface(sides_[use.side].edge, static_cast<VyrPCurve*>(use.curve));
  };
  VyrFaceArrangement arrangement(face.surface, 1);
  for (const std::vector<Use>& loop : face.loops) {
    for (const Use& use : loop) arrangement.AddBorder(place(use), use.sense);
  }
  // A cut is added without a sense, unlike a border, as it has pieces of the face on both sides.
  for (const Use& cut : face.cuts) arrangement.AddSegment(place(cut));
  return arrangement.Run();
}

// What fails before the first domain is made leaves only cells that nobody uses.
VyrShell* VyrSkinMaker::MakeShell() {
  for (Side& side : sides_) {
    MakeEdge(side);
    // The first curve stands for the edge when its source is asked for, even if several fell
    // together.
    sources_.emplace(side.edge, side.curves[1]);
  }
  std::vector<std::vector<VyrFaceArrangement::Region>> pieces;
  // All arrangements are worked out before the shell is made, so a failure in the last face leaves
  // no half-filled shell.
  for (const Face& face : faces_) pieces.push_back(FindPieces(face));
  VyrShell* const shell = into_->CreateShell();
  for (std::size_t i = 0; i < faces_.size(); ++i) {
    if (pieces[i].empty()) shell->AddCell(MakeFace(faces_[i]));
    for (const VyrFaceArrangement::Region& piece : pieces[i]) {
      shell->AddCell(VyrMakeFace(into_, faces_[i].surface, 1, piece));
    }
  }
  return shell;
}

VyrCurve* VyrSkinMaker::GetSource(const VyrCell* edge) const {
  // A cell that was not made from a side, such as a face, has no entry and gives null.
  const auto found = sources_.find(edge);
  return found == sources_.end() ? nullptr : found->second;
}
