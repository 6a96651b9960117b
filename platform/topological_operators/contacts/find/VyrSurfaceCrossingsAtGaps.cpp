#include <algorithm>
#include <utility>
#include <vector>

#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrFaceTrimmer.h"
#include "VyrPCurve.h"
#include "VyrSurfaceCrossings.h"

class VyrSurfaceCrossings::GapParting : VyrContactPhase {
public:
  GapParting(VyrContacts& contacts, const Branch& branch, int number, const Beneath (&beneath)[2])
      : VyrContactPhase(contacts),
        branch_(branch),
        number_(number),
        beneath_(beneath),
        pcurve_(branch.pcurves[number]) {}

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

  void Part(Span span) {
    const auto isInside = [&](const Piece& part) { return IsInside(part); };
    const auto isOther = [](const Piece& part) { return part.position != -1; };
    std::vector<Piece> parts = VyrFaceTrimmer(beneath_[number_].face)
                                   .KeepInside()
                                   .EndOnBorder()
                                   .Trim(pcurve_, GetParam(span.start), GetParam(span.end));
    DropPartsAtCorners(span, parts);
    const auto first = std::ranges::find_if(parts, isInside);
    // Too short a way for a part of its own: only between places in gaps another edge may take its place.
    if (first == parts.end() && !(IsInGap(span.start) && IsInGap(span.end))) return inside_.push_back(span);
    Stop last = span.start;
    for (auto from = first; from != parts.end();) {
      // Each edge along which it runs has a piece of its own.
      const auto to = from->along ? from + 1 : std::find_if(from, parts.end(), isOther);
      const auto next = std::find_if(to, parts.end(), isInside);
      const Stop start = from == first ? MoveStop(span.start, from->start) : MakeStop(from->start);
      const Stop end = next == parts.end() ? MoveStop(span.end, (to - 1)->end) : MakeStop((to - 1)->end);
      inside_.push_back({start, end, !from->along && beneath_[1 - number_].isInside});
      AddWay(last, start);
      last = end;
      from = next;
    }
    AddWay(last, span.end);
  }

  // Past a joined corner a part no longer than the gap there leads to no other place.
  void DropPartsAtCorners(Span& span, std::vector<Piece>& parts) const {
    const auto isInside = [&](const Piece& part) { return IsInside(part); };
    if (std::ranges::count_if(parts, isInside) < 2) return;  // it leads from one end to the other
    const auto isAt = [&](const Stop& known, const Piece& part) {
      return nodes_[known.node].isCorner && Reaches(known, part.start) && Reaches(known, part.end);
    };
    if (const auto part = std::ranges::find_if(parts, isInside);
        parts.size() > 1 && part != parts.end() && isAt(span.start, *part)) {
      span.start.at = GetParamOnBranch(part->end.at);
      parts.erase(parts.begin(), part + 1);
    }
    if (const auto part = std::find_if(parts.rbegin(), parts.rend(), isInside);
        parts.size() > 1 && part != parts.rend() && isAt(span.end, *part)) {
      span.end.at = GetParamOnBranch(part->start.at);
      parts.erase(part.base() - 1, parts.end());
    }
  }

  // ---- Questions
  bool IsSound(const VyrEdge* edge) const { return edge && VyrGetGapOf(edge) <= resolution_; }
  // Along an edge without a gap the branch has a piece, too.
  bool IsInside(const Piece& part) const { return part.position == -1 || IsSound(part.along); }
  bool IsInGap(const Stop& stop) const { return operands_.GetGapsAt(number_, nodes_[stop.node]).Size() != 0; }
  bool Reaches(const Stop& known, const VyrFaceTrimmer::Stop& stop) const {
    return branch_.GetPoint(known.at).DistanceTo(pcurve_->EvalPoint({stop.at, pcurve_})) < nodes_.GetReach(known.node);
  }
  // Within the gap all the way, however often it comes back to the sheet.
  bool StaysInGap(const Span& span) const {
    const VyrContactPiece whole{branch_.curve,
                                span.start.at,
                                span.end.at,
                                {span.start.node, span.end.node},
                                {beneath_[0].face, beneath_[1].face},
                                {branch_.pcurves[0], branch_.pcurves[1]}};
    const VyrEdge* const edge = pieces_.FindEdgeAlong(number_, whole, false);
    return edge && !IsSound(edge);
  }

  // ---- Places
  double GetParam(const Stop& stop) const {
    return branch_.curve->ConvertParam({stop.at, branch_.curve}, pcurve_).GetParam();
  }
  double GetParamOnBranch(double at) const {
    return branch_.curve->ConvertParam({at, pcurve_}, branch_.curve).GetParam();
  }
  Stop MakeStop(const VyrFaceTrimmer::Stop& stop) {
    const double at = GetParamOnBranch(stop.at);
    return {at, AddNodeOnFaces(branch_.GetPoint(at), beneath_[0].face, beneath_[1].face)};
  }
  // A node in the gap stands for what ends on the sheets around, unless it is an edge of the other operand whose faces
  // have come to the gap a way before.
  Stop MoveStop(const Stop& known, const VyrFaceTrimmer::Stop& stop) {
    // What comes to an edge without a gap at a flat angle ends on its sheets in places farther apart.
    if (IsSound(stop.place.edge) && nodes_[known.node].sides[number_].edge == stop.place.edge) return known;
    if (!Reaches(known, stop)) return MakeStop(stop);
    const double at = GetParamOnBranch(stop.at);
    const VyrContactSide& other = nodes_[known.node].sides[1 - number_];
    const VyrMathPoint point = branch_.GetPoint(at);
    const double room = nodes_.GetRoomInGap(VyrGetWidestGapAround(beneath_[number_].face));
    if ((!other.edge && !other.vertex) || branch_.GetPoint(known.at).DistanceTo(point) < room) {
      return {at, known.node, known.distance};
    }
    return {at, nodes_.AddApart(point, operands_.MakeSide(beneath_[0].face, point),
                                operands_.MakeSide(beneath_[1].face, point))};
  }
  void AddWay(const Stop& from, const Stop& to) {
    if (from.node == to.node) return;
    contacts_.waysInGaps.push_back(
        {number_, {from.node, to.node}, {branch_.GetPoint(from.at), branch_.GetPoint(to.at)}});
  }

  const Branch& branch_;
  const int number_;
  const Beneath (&beneath_)[2];
  VyrPCurve* const pcurve_;
  std::vector<Span> inside_;
};

std::vector<VyrSurfaceCrossings::Span> VyrSurfaceCrossings::PartAtGaps(const Branch& branch, int number,
                                                                       const Beneath (&beneath)[2],
                                                                       const std::vector<Span>& spans) {
  return GapParting(contacts_, branch, number, beneath).Run(spans);
}
