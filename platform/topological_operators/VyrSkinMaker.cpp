/*
 * Builds a shell from surfaces and the border curves drawn on them. Whole surfaces are first split
 * into rectangles, and each piece becomes a face description whose loops refer to sides by number.
 * Borders that run along the same place share one side, which collects a curve from each of them,
 * and this is what joins the faces. Edges and faces come into being only in MakeShell, so all
 * surfaces and faces must be added before it, and GetSource can find an edge only after it.
 */
#include "VyrSkinMaker.h"

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFlatBorder.h"
#include "VyrGeoFactory.h"
#include "VyrLoop.h"
#include "VyrPCurve.h"
#include "VyrPLine.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrSurfaceClosure.h"
#include "VyrSurfaceShape.h"
#include "VyrVertex.h"

// ---- Whole surfaces

namespace {

void GetRange(const VyrSurLimits& limits, int direction, double& low, double& high) {
  const VyrSurParam from = limits.GetLow(), to = limits.GetHigh();
  low = direction == 1 ? from.GetU() : from.GetV();
  high = direction == 1 ? to.GetU() : to.GetV();
}

// Of some width, where the surface is regular, and no more than once around.
bool IsUsable(VyrSurface* surface, const VyrSurLimits& limits, double tolerance) {
  if (limits.GetState() != 0) return false;
  VyrSurLimits regular;
  // The regular region is sought around the middle of the limits, which therefore has to be a
  // regular place itself.
  GetSurfaceValidMaxBox(surface->GetFactory(), surface, limits.GetParam(0.5, 0.5), regular);
  for (const int direction : {1, 2}) {
    double low, high, lowest, highest;
    GetRange(limits, direction, low, high);
    GetRange(regular, direction, lowest, highest);
    const double period = surface->GetPeriod(direction);
    const bool goesRound = period > 0 && highest - lowest >= period - tolerance;
    // Where the regular range covers a whole period the limits may start anywhere, so only their
    // width counts: with period 10 and a regular range of 0 to 10, limits of 7 to 15 pass.
    // Otherwise both ends must lie within the regular range.
    if (goesRound ? high - low > period + tolerance : low < lowest - tolerance || high > highest + tolerance) {
      return false;
    }
    if (high - low <= tolerance) return false;
  }
  return true;
}

// A part used backwards gets its parameters swapped, so a piece runs from its first number to its
// second. The cast is unchecked: every border curve has to be a VyrPCurve.
VyrFlatBorder::Piece ToPiece(const VyrCurvePart& part) {
  const double low = part.limits.GetLow().GetParam(), high = part.limits.GetHigh().GetParam();
  const auto* const curve = static_cast<const VyrPCurve*>(part.curve);
  return part.sense == 1 ? VyrFlatBorder::Piece{curve, low, high} : VyrFlatBorder::Piece{curve, high, low};
}

VyrFlatBorder Flatten(const VyrSurface* surface, const VyrSkinMaker::Border& border) {
  VyrFlatBorder flat(surface, 1);
  std::vector<VyrFlatBorder::Piece> pieces;
  std::transform(border.begin(), border.end(), std::back_inserter(pieces), ToPiece);
  flat.AddChain(pieces);
  return flat;
}

// The rectangle around a hole, whole turns from where it was drawn when that brings it into the limits.
VyrSurLimits FindPlaceOfHole(const VyrSurface* surface, const VyrSurLimits& limits, const VyrSkinMaker::Border& hole) {
  VyrMathPoint2D corners[2];
  Flatten(surface, hole).GetExtremities(corners[0], corners[1]);
  double low[2] = {corners[0].GetX(), corners[0].GetY()}, high[2] = {corners[1].GetX(), corners[1].GetY()};
  for (const int k : {0, 1}) {
    const double period = surface->GetPeriod(k + 1);
    double from, to;
    GetRange(limits, k + 1, from, to);
    // The least number of whole turns that brings the low end to the lower limit or above it. With
    // limits from 0 and period 10, a hole at -3 to -1 moves one turn to 7 to 9, and one at 12 to
    // 14 moves back to 2 to 4. Only this rectangle moves; the curves of the hole stay where they
    // were drawn.
    const double shift = period > 0 ? period * std::ceil((from - low[k]) / period) : 0;
    low[k] += shift;
    high[k] += shift;
  }
  VyrSurLimits place;
  place.SetExtremities(low[0], low[1], high[0], high[1], surface);
  return place;
}

// Where a closed direction is cut: at its ends, and as near to its middle as the holes allow.
std::vector<double> FindCuts(int direction, const VyrSurLimits& limits, const std::vector<VyrSurLimits>& holes) {
  double low, high;
  GetRange(limits, direction, low, high);
  // The empty range at the upper limit closes the last free stretch, so that the room behind the
  // last hole is looked at too.
  std::vector<std::pair<double, double>> taken{{high, high}};
  for (const VyrSurLimits& hole : holes) {
    std::pair<double, double>& range = taken.emplace_back();
    GetRange(hole, direction, range.first, range.second);
  }
  std::sort(taken.begin(), taken.end());
  const double middle = (low + high) / 2;
  double cut = high, start = low;
  for (const auto& [from, to] : taken) {
    if (from > start) {
      // Within a free stretch the cut keeps a quarter of its length away from either end, so it
      // never touches a hole. From 0 to 10 with a hole at 4 to 7, the first stretch offers 3 and
      // the second 7.75; 3 is nearer to the middle 5, which gives the cuts 0, 3 and 10.
      const double at = std::clamp(middle, std::lerp(start, from, 0.25), std::lerp(start, from, 0.75));
      if (std::abs(at - middle) < std::abs(cut - middle)) cut = at;
    }
    // Holes may overlap in this direction, and a later one may end sooner, so the covered range
    // must not shrink.
    start = std::max(start, to);
  }
  return {low, cut, high};
}

}  // namespace

// A direction in which the surface closes is cut in two, so that no face meets itself: an open
// surface gives one face, one closed in a single direction two, and one closed in both four.
// Limits that cannot be used throw before anything is added.
void VyrSkinMaker::AddSurface(VyrSurface* surface, const VyrSurLimits& limits, const std::vector<Border>& holes) {
  if (!IsUsable(surface, limits, tolerance_)) throw VyrTopOpInError(10, "TopOpInInvalidGeometry");
  std::vector<VyrSurLimits> places;
  for (const Border& hole : holes) places.push_back(FindPlaceOfHole(surface, limits, hole));
  std::vector<double> cuts[2];
  for (const int direction : {1, 2}) {
    std::vector<double>& own = cuts[direction - 1];
    own.resize(2);
    GetRange(limits, direction, own[0], own[1]);
    if (VyrSurfaceClosure(surface, limits, direction, tolerance_).IsG0()) own = FindCuts(direction, limits, places);
  }
  std::size_t placed = 0;
  for (std::size_t j = 1; j < cuts[1].size(); ++j) {
    for (std::size_t i = 1; i < cuts[0].size(); ++i) {
      VyrSurLimits piece;
      piece.SetExtremities(cuts[0][i - 1], cuts[1][j - 1], cuts[0][i], cuts[1][j], surface);
      std::vector<Border> borders{MakeRectangle(surface, piece)};
      for (std::size_t k = 0; k < holes.size(); ++k) {
        if (piece.IsContaining(places[k])) borders.push_back(holes[k]);
      }
      // The rectangle itself is not counted, only the holes that came with it.
      placed += borders.size() - 1;
      AddFace(surface, borders);
    }
  }
  // A hole that no piece contains as a whole, because it crosses a cut or leaves the limits, is
  // missing from the count.
  if (placed != holes.size()) throw VyrTopOpInError("TopOpInBorderCrossesItself");
}

VyrSkinMaker::Border VyrSkinMaker::MakeRectangle(VyrSurface* surface, const VyrSurLimits& piece) const {
  // The first corner is repeated at the end so that four steps close the rectangle,
  // counter-clockwise in the parameters.
  constexpr int kCorners[5][2] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}, {0, 0}};
  Border border;
  for (int i = 0; i < 4; ++i) {
    const VyrSurParam from = piece.GetParam(kCorners[i][0], kCorners[i][1]);
    const VyrSurParam to = piece.GetParam(kCorners[i + 1][0], kCorners[i + 1][1]);
    const VyrSurParam middle(0.5 * (from.GetU() + to.GetU()), 0.5 * (from.GetV() + to.GetV()), surface);
    // A side that shrinks to one point gets no line. Comparing only its ends would also drop a
    // side that goes once around and comes back to its start; its middle lies elsewhere.
    const bool isPole =
        surface->GetDistance(from, middle) < tolerance_ && surface->GetDistance(middle, to) < tolerance_;
    if (isPole) continue;
    VyrPLine* const line = surface->GetFactory()->CreatePLine(surface, from, to);
    border.push_back({line, line->GetLimits()});
  }
  return border;
}

// ---- Faces

void VyrSkinMaker::AddFace(VyrSurface* surface, std::vector<Border> borders) {
  Face& face = faces_.emplace_back(Face{surface, {}});
  for (std::size_t i = 0; i < borders.size(); ++i) {
    VyrSettleCurveParts(borders[i], tolerance_);
    CheckChain(borders[i]);
    TurnTowardsFace(surface, borders[i], i == 0);
    std::vector<Use>& loop = face.loops.emplace_back();
    for (const VyrCurvePart& part : borders[i]) loop.push_back(AddSide(part));
  }
}

// The end of the last part is compared with the start of the first, so a single part must close on
// itself. Distances are measured in space, which lets a border pass a pole or a seam where its
// parameters jump.
void VyrSkinMaker::CheckChain(const Border& border) const {
  for (std::size_t i = 0; i < border.size(); ++i) {
    const VyrMathPoint next = border[(i + 1) % border.size()].GetEnd(false);
    if (border[i].GetEnd(true).DistanceTo(next) > tolerance_) throw VyrTopOpInError("TopOpInOpenBorder");
  }
}

void VyrSkinMaker::TurnTowardsFace(const VyrSurface* surface, Border& border, bool isOuter) {
  const VyrFlatBorder flat = Flatten(surface, border);
  const VyrFlatBorder::Chain& chain = flat.GetChains().front();
  // An outer border needs a positive area and a hole a negative one. A border that goes round a
  // closed direction is not judged by its area and keeps the direction in which it was given.
  if (chain.turns[0] || chain.turns[1] || (chain.area > 0) == isOuter) return;
  // The order and the senses must change together, or the parts would no longer follow each other.
  std::reverse(border.begin(), border.end());
  for (VyrCurvePart& part : border) part.sense = static_cast<short>(-part.sense);
}

// ---- Cells

VyrVertex* VyrSkinMaker::RequireVertex(const VyrMathPoint& point) {
  VyrListPtrVyrVertex near;
  vertices_.RetrieveNeighbours(point, near);
  if (near.Size() == 0) {
    near.Append(into_->CreateVertex());
    vertices_.Insert(near[1], point);
  }
  return near[1];
}

VyrSkinMaker::Use VyrSkinMaker::AddSide(const VyrCurvePart& part) {
  VyrCrvParam half;
  // The middle is taken at half the parameter range, so two curves along the same way count as one
  // side only if they are also at the same place there.
  half.SetParam(0.5, part.limits);
  const VyrMathPoint middle = part.curve->EvalPoint(half);
  VyrVertex* const start = RequireVertex(part.curve->EvalPoint(part.limits.GetLow()));
  VyrVertex* const end = RequireVertex(part.curve->EvalPoint(part.limits.GetHigh()));
  // The smaller tag comes first, so a side is found whichever way the new curve runs. Several
  // sides may join the same two vertices, as two halves of a circle do; their middles tell them
  // apart.
  std::vector<int>& between = sidesBetween_[std::minmax(start->GetTag(), end->GetTag())];
  for (const int number : between) {
    Side& side = sides_[number];
    if (side.middle.DistanceTo(middle) > tolerance_) continue;
    const short sense = side.start == start ? 1 : -1;
    side.curves.Append(part.curve);
    side.limits.push_back(part.limits);
    side.senses.push_back(sense);
    // The sense of the use is relative to the side, not to the curve: a curve that runs against
    // the side (-1) and is used backwards (-1) runs along the side, 1.
    return {number, static_cast<short>(sense * part.sense), part.curve};
  }
  between.push_back(static_cast<int>(sides_.size()));
  // The first curve sets the direction of the side, hence its sense 1.
  sides_.push_back({start, end, middle, {part.curve}, {part.limits}, {1}});
  return {static_cast<int>(sides_.size()) - 1, part.sense, part.curve};
}

// All curves collected for the side go into one edge curve; the limits and senses must stay in the
// same order as the curves.
void VyrSkinMaker::MakeEdge(Side& side) const {
  VyrEdgeCurve* const curve = into_->GetFactory()->CreateEdgeCurve(side.curves, side.limits.data(), side.senses.data());
  side.edge = VyrMakeEdge(into_, {curve, curve->GetLimits()}, side.start, side.end);
}

VyrFace* VyrSkinMaker::MakeFace(const Face& face) const {
  VyrFace* const made = into_->CreateFace(face.surface);
  for (std::size_t i = 0; i < face.loops.size(); ++i) {
    VyrLoop* const loop = into_->CreateLoop(i == 0 ? 1 : -1);
    made->AddDomain(loop);
    // The curve on this very surface is passed along, since the edge carries those of the
    // neighbouring faces as well.
    for (const Use& use : face.loops[i]) loop->AddCell(sides_[use.side].edge, use.sense, 0, use.curve);
  }
  return made;
}

// Every edge must exist before the first face is made, because the loops take their edges from the
// sides. A second call would make new edges and replace those remembered in the sides.
VyrShell* VyrSkinMaker::MakeShell() {
  for (Side& side : sides_) MakeEdge(side);
  VyrShell* const shell = into_->CreateShell();
  for (const Face& face : faces_) shell->AddCell(MakeFace(face));
  return shell;
}

// Answers with the curve that first created the side, even if other faces added theirs later, and
// with null for an edge that no side holds.
VyrCurve* VyrSkinMaker::GetSource(const VyrCell* edge) const {
  const auto side = std::find_if(sides_.begin(), sides_.end(), [&](const Side& it) { return it.edge == edge; });
  return side == sides_.end() ? nullptr : side->curves[1];
}
