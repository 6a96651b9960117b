/*
 * Draws arcs on a shell whose places all lie one radius away from a centre, measured along the
 * straightest lines of a fan. Places on an arc are told by their length along it, which is the
 * radius times the angle from the first line. Spokes turns such a length into a line, EndsOnFace
 * gives its end on one face, and ArcSearch has the ends traced face by face. The traced pieces are
 * then linked by length, their ends moved to the border by trying single lines, and the curves cut
 * and laid down on the shell. Three functions choose which parts of an arc to draw.
 */
#include "GeodesicArc.h"

#include <cmath>

#include "GeodesicFan.h"
#include "PrimitiveFactories.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCircle.h"
#include "VyrConnectSolution.h"
#include "VyrEdgeCurve.h"
#include "VyrEndPointGeodesicCx2.h"
#include "VyrError.h"
#include "VyrFace.h"
#include "VyrGeodesicParallelComputer.h"
#include "VyrLayDownOperator.h"
#include "VyrMathBox.h"
#include "VyrMathConstants.h"
#include "VyrMathPlane.h"
#include "VyrMathQuickDiscretizeFunctionX.h"
#include "VyrRef.h"
#include "VyrScratch.h"
#include "VyrShell.h"
#include "VyrSketchBaseCx2.h"
#include "VyrSketchBaseResultCx2.h"
#include "VyrStartPointCx2.h"
#include "VyrSurface.h"
#include "VyrTopData.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"

namespace {

// Lines from the centre of a fan, which all go on as far as a circle.
class Spokes : public VyrStartPointCx2 {
public:
  // The fan is kept by reference and must outlive this object.
  Spokes(const GeodesicFan& fan, double from, double radius) : fan_(fan), from_(from), radius_(radius) {}

  void Eval(double t, VyrFace*& face, VyrSurParam& surParam, VyrMathVector& direction, double& distance) override {
    // With a radius of 10, t = 5 is the line half a radian on from the first.
    const GeodesicFan::Ray ray = fan_.GetRay(from_ + t / radius_);
    face = ray.face;
    surParam = ray.at;
    direction = ray.direction;
    // A fan may have no line at this angle; the negative distance tells so.
    distance = face ? radius_ : -1;
  }
  // Nobody asks: the arc is drawn through its places.
  void ComputeEndTangency(VyrFace*, VyrSurParam&, VyrMathVector&, double tangency[2]) override {
    tangency[0] = tangency[1] = 0;
  }

private:
  const GeodesicFan& fan_;
  double from_, radius_;
};

// The ends of the lines on one face.
class EndsOnFace : public VyrMathQuickDiscretizeFunctionX {
public:
  EndsOnFace(VyrSoftwareConfiguration* configuration, VyrSketchBaseCx2& lines, VyrFace* face)
      : VyrMathQuickDiscretizeFunctionX(configuration, 2, face->GetTolerance()), lines_(lines) {
    // This sets the face on the shared lines, not on this object: a second EndsOnFace made on them
    // would move the first to its face as well. So one face must be finished before the next
    // begins.
    lines.SetFace(face);
  }

  void Eval(double t, double* f) override { EvalPoint(t, f, nullptr); }
  unsigned char EvalPoint(double t, double* f, VyrPointLocation* location) override {
    // The error is dropped on purpose: a line without an end on this face is no failure but a
    // place where the arc is not, told by the result and the location.
    std::unique_ptr<VyrError> error;
    const bool isFound = lines_.ComputePoint(t, f, nullptr, &error) != 0;
    if (location) *location = isFound ? VyrPointElsewhere : VyrNoValidPoint;
    return isFound;
  }

private:
  VyrSketchBaseCx2& lines_;
};

using Piece = VyrRef<VyrConnectSolution>;

// Pieces that hang together, by the length of the arc.
struct ArcStretch {
  // Sorted by where they begin, each going on further than the one before.
  std::vector<Piece> pieces;
  double start, end;
};

// Sorts the pieces by their start and grows a stretch as long as the next piece begins within it.
// Pieces over 0 to 4, 3.9 to 7 and 9 to 10 give two stretches, 0 to 7 and 9 to 10. A piece that
// does not get beyond the end reached so far is left out. The first value of a node is its length
// along the arc and must grow from front to back.
std::vector<ArcStretch> Link(std::vector<Piece> pieces, double resolution) {
  std::ranges::sort(pieces, {}, [](const Piece& piece) { return piece->GetNodes().front().x[0]; });
  std::vector<ArcStretch> stretches;
  for (const Piece& piece : pieces) {
    const double start = piece->GetNodes().front().x[0], end = piece->GetNodes().back().x[0];
    if (stretches.empty() || start > stretches.back().end + resolution) {
      stretches.push_back({{piece}, start, end});
    } else if (end > stretches.back().end + resolution) {
      // A new piece that starts no later than the last ones and ends further replaces them. This
      // may empty the list, but then the start differs by less than the resolution and can stay.
      std::vector<Piece>& known = stretches.back().pieces;
      // One that begins and ends within it says nothing more.
      while (!known.empty() && known.back()->GetNodes().front().x[0] > start - resolution) known.pop_back();
      known.push_back(piece);
      stretches.back().end = end;
    }
  }
  return stretches;
}

// Lines that leave the centre beside a rim cross it again, and behind it the arc runs back to where it came from.
// Others reach these places sooner.
void DropHook(ArcStretch& stretch, bool atEnd) {
  // As a share of the way along the hook: one that is 20 long goes if its ends are less than 5
  // apart.
  constexpr double kNarrow = 0.25;  // its ends lie side by side
  std::vector<Piece>& pieces = stretch.pieces;
  // Turned round, the outer end is last in both cases, so one loop serves the two. The order is
  // restored at the end.
  if (!atEnd) std::ranges::reverse(pieces);
  const auto getEnd = [](const Piece& piece, bool isLast) -> const VyrTraceNode& {
    return isLast ? piece->GetNodes().back() : piece->GetNodes().front();
  };
  double length = 0;
  std::size_t kept = pieces.size();
  for (std::size_t i = pieces.size(); i-- > 0;) {
    const std::vector<VyrTraceNode>& nodes = pieces[i]->GetNodes();
    for (std::size_t k = 1; k < nodes.size(); ++k) length += nodes[k].point.DistanceTo(nodes[k - 1].point);
    // From the outer end inwards, this compares the way walked so far with the straight distance.
    // The loop goes on after a match, so the longest hook wins.
    if (getEnd(pieces[i], !atEnd).point.DistanceTo(getEnd(pieces.back(), atEnd).point) < kNarrow * length) kept = i;
  }
  if (kept < pieces.size()) {
    pieces.resize(kept);
    // With no piece left there is no new end to take; the caller passes over the empty stretch.
    if (kept) (atEnd ? stretch.end : stretch.start) = getEnd(pieces.back(), atEnd).x[0];
  }
  if (!atEnd) std::ranges::reverse(pieces);
}

// What hangs together from one end of an arc on.
struct Reach {
  std::vector<Piece> pieces;
  // On the side away from the end of the arc where the search began.
  double end;   // where the arc leaves the shell, or the pieces have a hole
  double next;  // from there on there may be more
  // The pieces go from one end of the arc to the other.
  bool isWhole = false;
};

// Side 0 looks from the beginning of the arc, side 1 from its end. With a length of 10 and no
// pieces, side 0 gives an end of 0 and goes on at 10, and side 1 the reverse. A stretch that does
// not touch the chosen end counts as nothing found, but tells how far the gap goes.
Reach Chain(const std::vector<Piece>& pieces, double length, double resolution, int side) {
  const std::vector<ArcStretch> stretches = Link(pieces, resolution);
  if (stretches.empty()) return {{}, side * length, (1 - side) * length};
  const std::size_t count = stretches.size();
  if (side == 0) {
    const ArcStretch& first = stretches.front();
    if (first.start > resolution) return {{}, 0, first.start};
    return {first.pieces, first.end, count > 1 ? stretches[1].start : length, first.end >= length - resolution};
  }
  const ArcStretch& last = stretches.back();
  if (last.end < length - resolution) return {{}, length, last.end};
  return {last.pieces, last.start, count > 1 ? stretches[count - 2].end : 0, last.start <= resolution};
}

// The lines of a fan that are as long as the radius, by the length of the arc up to their ends.
class ArcSearch {
public:
  ArcSearch(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrBody* shell, const GeodesicFan& fan,
            double radius, double from, double turn)
      : factory_(factory),
        configuration_(configuration),
        shell_(shell),
        fan_(fan),
        radius_(radius),
        from_(from),
        length_(radius * turn),
        resolution_(factory->GetResolution()),
        spokes_(fan, from, radius),
        ends_(factory, configuration, shell, VyrAs<VyrShell>(shell->GetDomain(1))),
        lines_(factory, configuration, &spokes_, &ends_),
        circle_(factory, nullptr) {
    ends_.SetEnhancement(true);
    const GeodesicFan::Ray first = fan.GetRay(from);
    // Without a first line or a turn there is no circle, and all three ways to search then return
    // nothing.
    if (!first.face || turn <= 0) return;
    centre_ = first.face->GetSurface()->EvalPoint(first.at);
    VyrMathVector normal;
    first.face->EvalNormal(first.at, normal);
    // A flat circle that touches the shell at the centre and starts along the first line. It
    // serves as the scale on which lengths along the arc are given to the computer.
    circle_.Replace(factory->CreateCircle({centre_, first.direction, normal ^ first.direction}, radius, 0, turn));
  }

  Reach Find(int side) {
    if (!circle_.Get()) return {{}, 0, 0};
    Search(0, length_);
    Reach reach = Chain(pieces_, length_, resolution_, side);
    // The search may step over the corner of a face.
    const double room = kRoom * resolution_ * (side == 0 ? 1 : -1);
    // If a line still reaches the radius just beyond the last piece, the arc has a hole there and
    // not a border. The hole is searched again, with some overlap so that the new piece links to
    // the old: with room 0.02, a hole from 4 to 6 is searched from 3.98.
    while (!reach.isWhole && IsHeld(reach.end + room)) {
      const double before = reach.end;
      Search(std::min(before - room, reach.next), std::max(before - room, reach.next));
      reach = Chain(pieces_, length_, resolution_, side);
      // A round that gains nothing would repeat for ever.
      if (std::abs(reach.end - before) <= resolution_) break;
    }
    if (!reach.isWhole && !reach.pieces.empty()) reach.end = FindBorder(reach.end, room);
    return reach;
  }
  // All parts between two of its places, without hooks.
  std::vector<ArcStretch> FindAll(double low, double high) {
    if (!circle_.Get()) return {};
    Search(0, length_);
    const double room = kRoom * resolution_;
    std::vector<ArcStretch> found;
    for (ArcStretch& stretch : Link(pieces_, resolution_)) {
      // Where a line is still held beyond, the stretch ends at a hole and is left as it is.
      if (stretch.start > room && !IsHeld(stretch.start - room)) stretch.start = FindBorder(stretch.start, -room);
      if (stretch.end < length_ - room && !IsHeld(stretch.end + room)) stretch.end = FindBorder(stretch.end, room);
      // Before the cut to low and high, since a hook that is cut short no longer comes back to its
      // start and would not be known.
      for (const bool atEnd : {true, false}) DropHook(stretch, atEnd);
      stretch.start = std::max(stretch.start, low);
      stretch.end = std::min(stretch.end, high);
      // Pieces that lie wholly outside go; one that is cut through stays whole, and Draw limits
      // it.
      std::erase_if(stretch.pieces, [&](const Piece& piece) {
        const std::vector<VyrTraceNode>& nodes = piece->GetNodes();
        return nodes.back().x[0] <= stretch.start || nodes.front().x[0] >= stretch.end;
      });
      if (!stretch.pieces.empty()) found.push_back(std::move(stretch));
    }
    return found;
  }
  // What begins and ends at the border.
  std::vector<ArcStretch> FindBetweenBorders() {
    if (!circle_.Get()) return {};
    Search(0, length_);
    const double room = kRoom * resolution_;
    std::vector<ArcStretch> found;
    for (ArcStretch& stretch : Link(pieces_, resolution_)) {
      // Too short to probe, or one end is a hole and not a border.
      if (stretch.end - stretch.start <= 2 * room || IsHeld(stretch.start - room) || IsHeld(stretch.end + room))
        continue;
      stretch.start = FindBorder(stretch.start, -room);
      stretch.end = FindBorder(stretch.end, room);
      // Beyond the range no line is held, so a stretch that merely stops where the search does
      // passes the test above. It is dropped here, as that end is no border.
      if (stretch.start <= resolution_ || stretch.end >= length_ - resolution_) continue;
      found.push_back(std::move(stretch));
    }
    return found;
  }
  // The curves of the pieces, which on both sides of an edge go on a little beyond it: they part in the middle.
  VyrBody* Draw(const ArcStretch& stretch) {
    const std::vector<Piece>& pieces = stretch.pieces;
    std::vector<VyrCurve*> curves;
    std::vector<VyrCrvLimits> parts;
    VyrCrvParam start(stretch.start, circle_.Get());
    for (std::size_t i = 0; i < pieces.size(); ++i) {
      VyrCrvParam end(stretch.end, circle_.Get()), low, high;
      if (i + 1 < pieces.size()) {
        // If one piece ends at 4.2 and the next begins at 4, both are cut at 4.1.
        end.SetParam((pieces[i]->GetNodes().back().x[0] + pieces[i + 1]->GetNodes().front().x[0]) / 2);
      }
      // Lengths on the circle, track 0, become parameters on the curve of the piece, track 1.
      pieces[i]->ReportParam(0, start, 1, low);
      pieces[i]->ReportParam(0, end, 1, high);
      curves.push_back(VyrAs<VyrCurve>(pieces[i]->GetTrack(1)));
      parts.emplace_back(low, high);
      start = end;
    }
    // It has no journal, so the helper wire is not noted.
    VyrTopData silent(configuration_);
    VyrScratch<VyrBody> wire(factory_, VyrCreateWire(factory_, &silent, static_cast<int>(curves.size()), curves.data(),
                                                     parts.data(), nullptr));
    return LayDown(wire);
  }
  double GetLength() const { return length_; }

private:
  // It has to be more than a piece goes on beyond the border; else FindBorder finds no line on the
  // near side and changes nothing.
  static constexpr double kRoom = 20;  // in resolutions

  VyrBody* LayDown(VyrScratch<VyrBody>& wire) const {
    VyrTopData silent(configuration_);
    const std::unique_ptr<VyrLayDownOperator> layDown(VyrCreateTopLayDown(factory_, &silent, wire.Get(), shell_));
    layDown->Run();
    VyrBody* const laid = layDown->GetResult();
    // If nothing had to be changed, the wire itself is the result and must not go with its
    // scratch.
    return laid == wire.Get() ? wire.Keep() : laid;
  }

  // Follows a whole line over the shell at each call, so it is costly.
  bool IsHeld(double at) const {
    return at >= 0 && at <= length_ &&
           FindGeodesicEnd(factory_, configuration_, shell_, fan_, radius_, from_ + at / radius_).has_value();
  }
  void Search(double low, double high) {
    VyrCrvLimits range(VyrCrvParam(std::max(low, 0.0), circle_.Get()),
                       VyrCrvParam(std::min(high, length_), circle_.Get()));
    for (VyrFace* const face : VyrCellsOf<VyrFace>(shell_)) {
      // The way over the shell is never shorter than the straight one, so a face further off than
      // the radius holds no ends.
      if (face->GetLooseBox().DistanceTo(centre_) > radius_ + resolution_) continue;
      VyrSurLimits limits = face->GetSurface()->GetLimits();
      VyrGeodesicParallelComputer computer(configuration_, factory_, circle_.Get(), range, 1, 0, face->GetSurface(),
                                           limits, 1, 0, nullptr, new EndsOnFace(configuration_, lines_, face), 0);
      VyrListPtr<VyrConnectSolution> found;
      computer.Compute(found);
      // Pieces of earlier searches stay in the list; Link sorts out what is there twice.
      for (VyrConnectSolution* const piece : found) pieces_.push_back(Piece::Adopt(piece));
    }
  }
  // Beside the border, too, a piece goes on a little beyond it.
  double FindBorder(double near, double room) const {
    // The sign of room tells which way is out. Unless a line is held on the near side and none on
    // the far one, there is nothing to halve and the place stays.
    double held = near - room, beyond = near + room;
    if (!IsHeld(held) || IsHeld(beyond)) return near;
    // From 40 resolutions down to a hundredth of one takes 12 halvings. The side that is held is
    // returned, so a line does reach the end of the arc.
    while (std::abs(beyond - held) > resolution_ / 100) {
      const double middle = (held + beyond) / 2;
      (IsHeld(middle) ? held : beyond) = middle;
    }
    return held;
  }

  VyrGeoFactory* factory_;
  VyrSoftwareConfiguration* configuration_;
  VyrBody* shell_;
  const GeodesicFan& fan_;
  double radius_, from_, length_, resolution_;
  // The lines are built from the addresses of these two, so both must be declared before them.
  Spokes spokes_;
  VyrEndPointGeodesicCx2 ends_;
  VyrSketchBaseCx2 lines_;
  VyrMathPoint centre_;
  VyrScratch<VyrCircle> circle_;
  std::vector<Piece> pieces_;
};

}  // namespace

// Follows one line of the fan and gives the place where it has gone as far as the radius. Nothing
// comes back if the fan has no line at this angle or the line stops sooner, as at a border.
std::optional<VyrMathPoint> FindGeodesicEnd(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                            VyrBody* shell, const GeodesicFan& fan, double radius, double angle) {
  GeodesicFan::Ray ray = fan.GetRay(angle);
  if (!ray.face) return std::nullopt;
  VyrEndPointGeodesicCx2 ends(factory, configuration, shell, VyrAs<VyrShell>(shell->GetDomain(1)));
  ends.SetEnhancement(true);
  ends.SetStart(ray.face, ray.at, ray.direction, radius);
  const std::unique_ptr<VyrSketchBaseResultCx2> line = ends.Compute(radius);
  VyrSurParam end;
  VyrMathVector direction;
  double length = 0;
  VyrSurface* surface = nullptr;
  std::unique_ptr<VyrError> error;
  if (line) line->GetParameter(ray.face, end, direction, nullptr, 1, &length, &surface, &error);
  if (!surface || length < radius - factory->GetResolution() / 100) return std::nullopt;
  return surface->EvalPoint(end);
}

// Draws what hangs together from the beginning of the arc, for side 0, or from its end, for side
// 1; null if nothing does. With a length of 10, side 1 and a reach down to 6, the arc goes from 6
// to 10.
VyrBody* MakeGeodesicArc(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrBody* shell,
                         const GeodesicFan& fan, double radius, double from, double turn, int side) {
  ArcSearch search(factory, configuration, shell, fan, radius, from, turn);
  const Reach reach = search.Find(side);
  if (reach.pieces.empty()) return nullptr;
  const double length = search.GetLength();
  return search.Draw(
      {reach.pieces, side == 1 && !reach.isWhole ? reach.end : 0, side == 0 && !reach.isWhole ? reach.end : length});
}

VyrBody* MakeGeodesicArcsAroundEnd(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrBody* shell,
                                   const GeodesicFan& fan, double radius) {
  // The half of the turn that faces away from angle 0.
  constexpr double kFirst = VyrPI / 2, kLast = 3 * VyrPI / 2;
  constexpr double kBeside = 0.5;  // within which a hook shows whole
  VyrUnfinishedBody arcs(factory);
  double start = 0;
  // Each part between two folds is searched by itself, so the folds must come in rising order.
  for (const double end : fan.GetFolds()) {
    // Searched half a radian wider than drawn, as far as the folds allow, so that hooks can be
    // told; FindAll cuts back to the half turn. With a radius of 10 the part to draw then starts
    // at length 5.
    const double from = std::max(start, kFirst - kBeside), to = std::min(end, kLast + kBeside);
    start = end;
    if (from >= kLast || to <= kFirst) continue;
    ArcSearch search(factory, configuration, shell, fan, radius, from, to - from);
    for (const ArcStretch& stretch : search.FindAll(radius * (kFirst - from), radius * (kLast - from))) {
      const VyrScratch<VyrBody> arc(factory, search.Draw(stretch));
      if (arc.Get()) arcs.Get()->AddDomain(arc.Get()->GetDomain(1), 3);
    }
  }
  return arcs.Get()->GetNbDomains() ? arcs.Keep() : nullptr;
}

// Each arc becomes a domain of one body. Null if there is none, and arcs that touch either end of
// the turn are not among them.
VyrBody* MakeGeodesicArcsBetweenBorders(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrBody* shell,
                                        const GeodesicFan& fan, double radius, double from, double turn) {
  ArcSearch search(factory, configuration, shell, fan, radius, from, turn);
  VyrUnfinishedBody arcs(factory);
  for (const ArcStretch& stretch : search.FindBetweenBorders()) {
    const VyrScratch<VyrBody> arc(factory, search.Draw(stretch));
    if (arc.Get()) arcs.Get()->AddDomain(arc.Get()->GetDomain(1), 3);
  }
  return arcs.Get()->GetNbDomains() ? arcs.Keep() : nullptr;
}
