#include "VyrBoxTree.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrFace.h"
#include "VyrFaceLocator.h"
#include "VyrFewList.h"
#include "VyrLyingLinks.h"
#include "VyrMathBox.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"

namespace {
using Links = VyrFewList<VyrLyingLink, 2>;

Links GetLinks(VyrCell* cell) {
  Links links;
  if (!cell->HasLyingLinks()) return links;
  for (int i = 1; const VyrLyingLink* const link = cell->GetLyingLinks().GetLink(i); ++i) links.push_back(*link);
  return links;
}

Links GetLinksOfGuests(VyrCell* support, bool onlyActive = false) {
  Links links;
  VyrListPtrVyrCell guests;
  if (support->HasLyingLinks()) support->GetLyingLinks().GetGuests(guests);
  for (VyrCell* const guest : guests) {
    const VyrLyingLinks& own = guest->GetLyingLinks();
    for (int i = 1; const VyrLyingLink* const link = own.GetLink(i); ++i) {
      if (link->support == support && (link->active || !onlyActive)) links.push_back(*link);
    }
  }
  return links;
}

// The same link between other cells. What is there already stays; a cell does not lie on what it bounds or on itself.
void Add(VyrLyingLink link, VyrCell* cell, VyrCell* support) {
  if (cell == support || cell->IsDeleted() || support->IsDeleted() || cell->IsBounding(support)) return;
  VyrLyingLink* const present = cell->GetLyingLinks().Find(support, link.seenFrom);
  if (present) return cell->GetLyingLinks().SetActive(present, present->active || link.active);
  link.cell = cell;
  link.support = support;
  cell->GetLyingLinks().Add(link);
}

// A place in the middle of a cell.
VyrMathPoint GetPlace(const VyrCell& cell) {
  if (cell.GetDimension() == 0) return static_cast<const VyrVertex&>(cell).GetMathPoint();
  const auto& edge = static_cast<const VyrEdge&>(cell);
  VyrCrvParam middle;
  middle.SetParam(0.5, edge.GetLimits());
  return edge.GetCurve()->EvalPoint(middle);
}

// The part of a piece of an edge on which a place lies: one of its ends, the piece itself or nothing.
VyrCell* FindCarrier(VyrEdge& piece, const VyrLyingLink& guest, const VyrMathPoint& place) {
  const double resolution = piece.GetTolerance().GetResolution();
  for (VyrVertex* const end : {piece.GetStartVertex(), piece.GetEndVertex()}) {
    if (guest.cell->GetDimension() == 0 && end && end->GetMathPoint().DistanceTo(place) <= resolution) return end;
  }
  VyrCrvParam at;
  auto* const point = guest.place && guest.cell->GetDimension() == 0 ? static_cast<VyrPoint*>(guest.place) : nullptr;
  const VyrEdgeCurve* const curve = piece.GetCurve();
  const bool isThere = (point && point->GetCrvParamOn(curve, at)) || curve->GetParam(place, at) != 0;
  if (isThere) return piece.GetLimits().IsContaining(at) ? &piece : nullptr;
  if (guest.cell->GetDimension() == 0) return nullptr;
  const double low = piece.GetLimits().GetLow().GetParam(), high = piece.GetLimits().GetHigh().GetParam();
  const VyrCrvParam foot = VyrFindFootOn(piece, place);
  const double room = std::max(kVyrAlongEdge * resolution, curve->GetGap());
  const bool isBeside = curve->EvalPoint(foot).DistanceTo(place) <= room;
  return isBeside && low < foot.GetParam() && foot.GetParam() < high ? &piece : nullptr;
}

// The same for a piece of a face, with its border.
VyrCell* FindCarrier(VyrFace& piece, const VyrMathPoint& place) {
  VyrSurParam at;
  if (piece.GetSurface()->GetParam(place, at) == 0) return nullptr;
  const VyrFacePlace there = VyrLocateInFace(&piece, at);
  if (there.position > 0) return nullptr;
  if (there.vertex) return there.vertex;
  return there.edge ? static_cast<VyrCell*>(there.edge) : &piece;
}

// Where corners are still to move onto its ends, an edge lies beside the piece along which it runs: it has most of its
// length there. A corner that stands for many places may lie far from the piece, which then has the same ends at least.
VyrCell* FindPieceAlong(const VyrListPtrVyrCell& pieces, const VyrEdge& guest) {
  const VyrVertex *const start = guest.GetStartVertex(), *const end = guest.GetEndVertex();
  const VyrMathPoint ends[2] = {start->GetMathPoint(), end->GetMathPoint()};
  double longest = 0.5 * ends[0].DistanceTo(ends[1]);
  VyrCell *found = nullptr, *between = nullptr;
  for (VyrCell* const cell : pieces) {
    const auto& piece = static_cast<const VyrEdge&>(*cell);
    const VyrVertex *const from = piece.GetStartVertex(), *const to = piece.GetEndVertex();
    if ((from == start && to == end) || (from == end && to == start)) between = cell;
    const double length = VyrGetFootOn(piece, ends[0]).DistanceTo(VyrGetFootOn(piece, ends[1]));
    if (length <= longest) continue;
    longest = length;
    found = cell;
  }
  return found ? found : between;
}

double MeasureBetweenEnds(const VyrEdge& a, const VyrEdge& b) {
  const VyrMathPoint start = a.GetStartVertex()->GetMathPoint(), end = a.GetEndVertex()->GetMathPoint(),
                     from = b.GetStartVertex()->GetMathPoint(), to = b.GetEndVertex()->GetMathPoint();
  return std::min(start.DistanceTo(from) + end.DistanceTo(to), start.DistanceTo(to) + end.DistanceTo(from));
}

// The middle of a short edge may lie where two pieces meet: it runs along the one that ends where it does.
VyrCell* FindPieceBelow(const VyrListPtrVyrCell& pieces, const VyrLyingLink& guest) {
  const auto& edge = static_cast<const VyrEdge&>(*guest.cell);
  const VyrMathPoint place = GetPlace(edge);
  double nearest = VyrMathInfinite;
  VyrCell* found = nullptr;
  for (VyrCell* const cell : pieces) {
    auto& piece = static_cast<VyrEdge&>(*cell);
    if (!FindCarrier(piece, guest, place)) continue;
    const double apart = MeasureBetweenEnds(piece, edge);
    if (apart < nearest) nearest = apart, found = cell;
  }
  return found;
}

VyrCell* FindCarrier(const VyrListPtrVyrCell& pieces, const VyrLyingLink& guest) {
  if (pieces.Size() && pieces[1]->GetDimension() == 1 && guest.cell->GetDimension() == 1) {
    VyrCell* const below = FindPieceBelow(pieces, guest);
    return below ? below : FindPieceAlong(pieces, static_cast<const VyrEdge&>(*guest.cell));
  }
  const VyrMathPoint place = GetPlace(*guest.cell);
  for (VyrCell* const piece : pieces) {
    if (guest.cell->IsBounding(piece)) return nullptr;  // it is there, and does not lie on what it bounds
    VyrCell* found = nullptr;
    if (piece->GetDimension() == 0) found = piece;
    if (piece->GetDimension() == 1) found = FindCarrier(static_cast<VyrEdge&>(*piece), guest, place);
    if (piece->GetDimension() == 2) found = FindCarrier(static_cast<VyrFace&>(*piece), place);
    if (found) return found;
  }
  return nullptr;
}

// Whether a piece of a face still lies on a face on which the whole one lay.
bool LiesOn(const VyrCell& piece, VyrCell* support) {
  if (piece.GetDimension() != 2 || support->GetDimension() != 2) return true;
  VyrSurParam inner, at;
  const auto& face = static_cast<const VyrFace&>(piece);
  auto* const carrier = static_cast<VyrFace*>(support);
  if (!face.GetInnerParam(inner) || carrier->GetSurface()->GetParam(face.GetSurface()->EvalPoint(inner), at) == 0) {
    return false;
  }
  return VyrLocateInFace(carrier, at).position <= 0;
}

double GetWidestGap(const VyrCell& cell) {
  if (cell.GetDimension() == 0) return 0;
  if (cell.GetDimension() == 1) return static_cast<const VyrEdge&>(cell).GetCurve()->GetGap();
  double widest = 0;
  for (const VyrUse& loop : cell.GetUses()) {
    for (const VyrUse& use : loop.held->GetUses()) {
      if (use.held->GetDimension() == 1)
        widest = std::max(widest, GetWidestGap(static_cast<const VyrCell&>(*use.held)));
    }
  }
  return widest;
}

// What a cell has become, in a tree where that is much: a plate has a piece under each of the pins that stand on it.
class PiecesBeside {
public:
  explicit PiecesBeside(const VyrListPtrVyrCell& all) : all_(all) {
    constexpr int kMany = 16;
    if (all.Size() < kMany) return;
    std::vector<VyrMathBox> boxes(all.Size());
    for (int i = 0; i < all.Size(); ++i) {
      const VyrCell& piece = *all[i + 1];
      if (piece.GetDimension() == 2) boxes[i] = static_cast<const VyrFace&>(piece).GetLooseBox();
      if (piece.GetDimension() != 2) piece.GetBoundingBox(boxes[i]);
      boxes[i].Inflate(GetWidestGap(piece));
    }
    tree_ = VyrBoxTree(boxes);
  }

  // Those on which a cell may lie, or that may lie on it, in their order.
  VyrListPtrVyrCell FindBeside(const VyrCell& cell) const {
    VyrMathBox box;
    if (tree_.GetBox().IsEmpty() || !cell.GetBoundingBox(box)) return all_;
    VyrListPtrVyrCell beside;
    const double room = kFarthest * cell.GetTolerance().GetResolution() + GetWidestGap(cell);
    for (const int i : tree_.Find(box, room)) beside.Append(all_[i + 1]);
    return beside;
  }

private:
  static constexpr double kFarthest = 10;  // in resolutions
  const VyrListPtrVyrCell& all_;
  VyrBoxTree tree_;
};
}  // namespace

void VyrCarryLinksToPieces(VyrCell* old, const VyrListPtrVyrCell& all, bool oldStays) {
  if (!old->HasLyingLinks()) return;
  const PiecesBeside pieces(all);
  for (const VyrLyingLink& link : GetLinks(old)) {
    const bool areFaces = old->GetDimension() == 2 && link.support->GetDimension() == 2;
    for (VyrCell* const piece : areFaces ? pieces.FindBeside(*link.support) : all) {
      if (LiesOn(*piece, link.support)) Add(link, piece, link.support);
    }
  }
  for (const VyrLyingLink& link : GetLinksOfGuests(old, oldStays)) {
    if (oldStays && VyrIsLeftOver(link.cell)) continue;
    // A face may lie on several pieces.
    if (link.cell->GetDimension() == 2) {
      for (VyrCell* const piece : pieces.FindBeside(*link.cell)) {
        if (LiesOn(*piece, link.cell)) Add(link, link.cell, piece);
      }
    } else if (VyrCell* const carrier = FindCarrier(pieces.FindBeside(*link.cell), link)) {
      Add(link, link.cell, carrier);
    }
  }
  if (!oldStays) old->GetLyingLinks().RemoveAll();
}

void VyrCarryLinksToSurvivor(VyrCell* old, VyrCell* survivor) {
  if (old == survivor || !old->HasLyingLinks()) return;
  for (const VyrLyingLink& link : GetLinks(old)) Add(link, survivor, link.support);
  for (const VyrLyingLink& link : GetLinksOfGuests(old)) Add(link, link.cell, survivor);
  old->GetLyingLinks().RemoveAll();
}

void VyrCarryLinksToCopy(VyrCell* original, VyrCell* copy, bool guests) {
  if (!original->HasLyingLinks()) return;
  for (const VyrLyingLink& link : GetLinks(original)) Add(link, copy, link.support);
  // A tool that cuts many parts has hundreds of quiet guests.
  if (!guests || !original->GetLyingLinks().HasActiveGuests()) return;
  for (const VyrLyingLink& link : GetLinksOfGuests(original, true)) {
    if (!VyrIsLeftOver(link.cell)) Add(link, link.cell, copy);
  }
}

bool VyrIsLeftOver(const VyrCell* cell) {
  if (cell->IsGivenUp()) return true;
  for (const VyrUse& use : cell->GetHolders()) {
    if (!use.holder->IsGivenUp()) return false;
  }
  return cell->GetHolders().Size() > 0;
}
