/*
 * Fills a convex corner between two parallels with an arc that keeps their distance from the
 * corner of the guides. MakeArc finds the centre and the two limits, and FindArcs then cuts a
 * circle on the shell or, where distances run along a bent shell and the circle does not keep
 * them, builds a geodesic arc. Corners parted by the border are served by ExtendToBorder, from one
 * parallel, and by MakePartsBetweenBorders, for arcs away from both. Throughout, side 0 is the end
 * of what comes before the corner and side 1 the start of what follows. Pieces are trimmed only
 * once their arc exists.
 */
#include "VyrExtrapParCornerTool.h"

#include <algorithm>
#include <array>

#include "GeodesicArc.h"
#include "GuideEnds.h"
#include "HybridFactories.h"
#include "ParallelChecks.h"
#include "ParallelImages.h"
#include "ParallelJunction.h"
#include "PlaceOnWire.h"
#include "PrimitiveFactories.h"
#include "SaveForDebug.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCompositeLaw.h"
#include "VyrCreateTopCircle.h"
#include "VyrDistanceMinBodyBody.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrHybIntersect.h"
#include "VyrHybProject.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrLengthOfEdges.h"
#include "VyrMathAxis.h"
#include "VyrMathBox.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrParallelJoin.h"
#include "VyrParallelUtili.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrScratch.h"
#include "VyrShellGaps.h"
#include "VyrSphere.h"
#include "VyrSubstitution.h"
#include "VyrTopCircle.h"
#include "VyrTopDistanceTool.h"
#include "VyrTopToolsDuplicateDomains.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

// Each edge of a parallel lies on one cell of the support, from which it comes.
void ReportPieces(VyrBody** pieces, VyrBody* support, VyrKroJournalList* journal) {
  for (const int side : {0, 1}) {
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(pieces[side])) {
      VyrListPtrVyrCell carriers;
      edge->GetLyingOnCells(support, carriers);
      // The test on the carriers applies without a journal too: an edge on no cell or on several
      // ends the operation.
      if (carriers.Size() != 1) throw VyrTopOpIntError(48, "TopOpIntCornerTooManySolutions");
      if (journal) journal->ReportCreation({carriers[1]}, edge);
    }
  }
}

// What fills a corner comes from both of its guides.
void ReportCorner(const VyrBody* const* guides, const VyrBody* filling, VyrKroJournalList* journal) {
  if (!filling || !journal) return;
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(filling))
    journal->ReportCreation({GetJunctionEdge(guides[0], 0), GetJunctionEdge(guides[1], 1)}, edge);
}

// The arc ends at the limit: its start at that of side 0, its end at the other one.
bool Meets(const VyrBody* arc, const VyrBody* limit, int side) {
  const VyrVertex *const end = GetJunctionVertex(arc, 1 - side), *const at = GetJunctionVertex(limit, 0);
  return end && end->GetMathPoint().DistanceTo(at->GetMathPoint()) < 2 * arc->GetFactory()->GetResolution();
}

// Where a circle on the shell leaves the gap of an edge, on one of its curves.
struct PlaceOnGap {
  // The curve belongs to one of the faces at the edge, the parameter lies on that curve, and the
  // distance is measured from the vertex where the search began.
  VyrPCurve* curve;
  VyrCrvParam at;
  double distance;
};

// The places near the vertex, the nearest one first.
std::vector<PlaceOnGap> FindPlacesOnGap(VyrEdge& edge, const VyrVertex& near, const VyrBody* support,
                                        const VyrMathPoint& centre, double radius) {
  // From the vertex, each face's curve of the edge is searched both ways for a change of sign in
  // its distance from the centre less the radius. That is where the circle crosses the curve.
  std::vector<PlaceOnGap> places;
  const VyrPointOnEdgeCurve* const start = near.GetPointOnEdge(&edge);
  VyrListPtrVyrCell faces;
  // The reach below is the longest chord that a circle can have inside a strip as wide as the gap:
  // a radius of 50 and a gap of 0.01 give 2 * sqrt(2 * 50 * 0.01) = 2.
  edge.GetBoundedCells(support, faces);
  // No circle stays longer in the gap.
  const double reach = 2 * std::sqrt(2 * radius * edge.GetCurve()->GetGap());
  for (VyrCell* const face : faces) {
    VyrPCurve* const curve = edge.GetPCurve(static_cast<VyrFace*>(face));
    VyrCrvParam from;
    if (!start || !curve || !start->GetCrvParamOn(curve, from)) continue;
    // Turns lengths into parameters: a reach of 2 at speed 4 makes 16 steps of 0.03125 each way.
    const double speed = curve->EvalFirstDerivative(from).Norm();
    const auto getHeight = [&](double t) {
      return curve->EvalPoint(VyrCrvParam(from.GetParam() + t, curve)).DistanceTo(centre) - radius;
    };
    constexpr int kSteps = 16;
    for (const double step : {reach / speed / kSteps, -reach / speed / kSteps}) {
      int i = 0;
      while (i < kSteps && getHeight(i * step) * getHeight((i + 1) * step) > 0) ++i;
      // No crossing this way; the other direction is still tried.
      if (i == kSteps) continue;
      double low = i * step, high = low + step;
      // Halving keeps the crossing between low and high, low staying on the side of the circle
      // where the step began.
      for (int k = 0; k < 50; ++k) {
        const double middle = (low + high) / 2;
        (getHeight(low) * getHeight(middle) > 0 ? low : high) = middle;
      }
      const VyrCrvParam at(from.GetParam() + low, curve);
      places.push_back({curve, at, curve->EvalPoint(at).DistanceTo(near.GetMathPoint())});
    }
  }
  std::ranges::sort(places, {}, &PlaceOnGap::distance);
  return places;
}

// The arc with the part of the edge between it and the end of a piece.
VyrBody* LeadAlongGap(const VyrScratch<VyrBody>& arc, int side, VyrEdge& edge, const PlaceOnGap& place, VyrVertex* end,
                      VyrTopData* topData) {
  // For side 0 the arc's start has to be linked to the piece, for side 1 its end.
  VyrVertex* const own = GetJunctionVertex(arc.Get(), 1 - side);
  VyrPointOnEdgeCurve *from = end->GetPointOnEdge(&edge), *to = own->GetPointOnEdge(&edge);
  // The place is read only if the arc's vertex has no point on this edge yet. That is why
  // JoinAlongGap, which has checked for such a point, may pass an empty one.
  if (!to) own->JoinPoint(to = end->GetFactory()->CreatePointOnEdgeCurve(edge.GetCurve(), place.curve, place.at));
  VyrUnfinishedBody body(arc.Get()->GetFactory());
  VyrEdge* const along = VyrMakeEdgeOnSameCurve(body.Get(), &edge, end, from, own, to);
  along->SetClosingMark(topData);
  VyrWire* const wire = body.Get()->CreateWire();
  const auto* const old = static_cast<VyrWire*>(arc.Get()->GetDomain(1));
  // The added edge runs from the end of the piece to the arc. Before the arc it is used forwards;
  // behind it, it has to be used backwards to keep the wire in one direction.
  if (side == 0) wire->AddCell(along, 1);
  for (int i = 1; i <= old->GetNbCells(); ++i) {
    short sense = 1;
    VyrCell* const cell = old->GetCell(i, &sense);
    wire->AddCell(cell, sense);
  }
  if (side == 1) wire->AddCell(along, -1);
  body.Get()->AddDomain(wire, 3);
  return body.Keep();
}

// Two arcs end where their circle dips into a gap: the second one then leads from the end of the first.
void JoinAlongGap(VyrScratch<VyrBody> (&arcs)[2], const VyrMathPoint& centre, VyrBody* support, VyrTopData* topData) {
  // The first arc's end and the second one's start face each other across the gap.
  VyrVertex *const end = GetJunctionVertex(arcs[0].Get(), 0), *const start = GetJunctionVertex(arcs[1].Get(), 1);
  for (VyrEdge* const edge : VyrFindGapsUnder(end, support)) {
    if (!end->GetPointOnEdge(edge) || !start->GetPointOnEdge(edge) ||
        !VyrIsArcInGaps(VyrListPtrVyrEdge{edge}, centre, end->GetMathPoint(), start->GetMathPoint())) {
      continue;
    }
    // The first fitting edge is enough. The longer wire replaces the second arc, and the first
    // stays as it is.
    return arcs[1].Replace(LeadAlongGap(arcs[1], 0, *edge, {}, end, topData));
  }
}

// Between the ends of both parallels, seen from a convex corner: counter-clockwise about the third direction, from the
// first one on.
struct Sector {
  VyrMathAxis axis;
  double turn;
};

// None where the guides do not open a corner.
std::optional<Sector> FindSector(const GuideEnd (&ends)[2], const VyrMathVector& normal, bool isLeft, double least) {
  // The normal crossed with a tangent points to the left of that guide. The angle between the two
  // results, signed about the normal, is the turn from the first guide to the second.
  const VyrMathVector across[2] = {normal ^ ends[0].tangent, normal ^ ends[1].tangent};
  const double turn = std::atan2((across[0] ^ across[1]) * normal / normal.Norm(), across[0] * across[1]);
  // A parallel on the left has an open corner only where the guides turn right, one on the right
  // only where they turn left. Turns below the least angle count as straight on.
  if (isLeft ? turn > -least : turn < least) return std::nullopt;
  // The sector has to be swept counter-clockwise, so on the left it starts at the second guide's
  // side. With tangents x and then -y about z it runs from x to y.
  const VyrMathVector first = isLeft ? across[1] : -across[0];
  return Sector{{ends[0].place, first, normal ^ first, normal}, std::abs(turn)};
}

bool IsFlat(const VyrBody* support) {
  const VyrPlane* first = nullptr;
  for (const VyrFace* const face : VyrCellsOf<VyrFace>(support)) {
    const auto* const plane = VyrAs<VyrPlane>(face->GetSurface());
    // The cross product of the unit normals is the sine of their angle, so opposite normals count
    // as parallel too.
    if (!first) first = plane;
    if (!plane || (plane->GetMathPlane().GetNormal() ^ first->GetMathPlane().GetNormal()).Norm() >
                      support->GetTolerance().GetAngularTolerance()) {
      return false;
    }
  }
  return true;
}

constexpr double kSteepest = VyrPI / 3;  // of a place seen from its corner, against the shell there

// False when the shell ends nearer than the radius wherever one looks in the sector.
bool IsInReach(const Sector& sector, double radius, const VyrBody* support) {
  // A cheap test on the faces' boxes ahead of the intersection. True only means that some face
  // might be reached, not that an arc exists.
  const VyrMathAxis& axis = sector.axis;
  const VyrMathVector middle =
      axis.GetFirstDirection() * std::cos(sector.turn / 2) + axis.GetSecondDirection() * std::sin(sector.turn / 2);
  // On the part of the ball that is searched, a place is at least half the radius away from the
  // axis, as the cosine of 60 degrees is 0.5. Seen along the middle of the sector, less remains:
  // radius 10 and a turn of 90 degrees give 5 and about 3.5.
  const double chord = radius * std::cos(kSteepest);  // also where the radius is measured along a bent shell
  const double least = chord * std::cos(sector.turn / 2);
  const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(support);
  return std::any_of(faces.begin(), faces.end(), [&](const VyrFace* face) {
    VyrMathPoint corners[8];
    const auto reaches = [&](const auto& measure, double length) {
      return std::ranges::any_of(
          corners, [&](const VyrMathPoint& corner) { return measure(corner - axis.GetOrigin()) >= length; });
    };
    return face->GetLooseBox().GetExtremities(corners) &&
           reaches([&](const VyrMathVector& way) { return way * middle; }, least) &&
           reaches([](const VyrMathVector& way) { return way.Norm(); }, chord);
  });
}

// A stretch of the ball's intersection with the shell. Its middle later serves to start a circle,
// its ends to check how far that circle goes.
struct BorderedArc {
  VyrMathPoint middle, ends[2];
  bool isBeside;  // ends at an open side of the sector
};

// The arcs about the corner that begin and end on the border inside the sector, or at a side of it that is open.
std::vector<BorderedArc> FindArcsBetweenBorders(const Sector& sector, const bool (&areOpen)[2], double radius,
                                                VyrBody* support, VyrTopData* topData) {
  VyrGeoFactory* const factory = support->GetFactory();
  // Only the patch of the ball over the sector, up to 60 degrees above and below, is intersected,
  // so what comes back is already limited to the corner.
  const VyrScratch<VyrSurface> ball(factory,
                                    factory->CreateSphere(sector.axis, radius, 0, sector.turn, -kSteepest, kSteepest));
  const VyrScratch<VyrBody> patch(factory, VyrCreateSkin(factory, topData, ball.Get(), nullptr));
  const std::unique_ptr<VyrHybIntersect> op(VyrCreateTopIntersect(factory, topData, support, patch.Get()));
  op->Run();
  const VyrScratch<VyrBody> common(factory, op->GetResult());
  std::vector<BorderedArc> arcs;
  if (!common.Get()) return arcs;
  const auto isInside = [&](const VyrMathPoint& end, const bool(&open)[2]) {
    const VyrMathVector at = sector.axis.ToFrame(end);
    // These are the distances from the two sides of the sector. For a turn of 90 degrees the point
    // (3, 0.5) is 0.5 from the first side and 3 from the second.
    const double fromStart = at.GetY(), fromEnd = at.GetX() * std::sin(sector.turn) - at.GetY() * std::cos(sector.turn);
    // At an open side the test is dropped; at the other an end must be clear of the side, or the
    // arc would belong to the parallel there.
    return (open[0] || fromStart > factory->GetResolution()) && (open[1] || fromEnd > factory->GetResolution());
  };
  for (const VyrDomain* const domain : VyrDomainsOf(common.Get())) {
    const auto* const wire = VyrAs<VyrWire>(domain);
    // A closed wire meets no border and so is no arc between borders.
    if (!wire || wire->IsClosed()) continue;
    const VyrMathPoint first = wire->GetVertex(0)->GetMathPoint(),
                       last = wire->GetVertex(wire->GetNbCells())->GetMathPoint();
    if (!isInside(first, areOpen) || !isInside(last, areOpen)) continue;
    const double length = VyrGetLengthOfEdges(wire);
    if (length <= 2 * factory->GetResolution()) continue;
    constexpr bool kNone[2] = {false, false};
    // Asking again with both sides taken as closed tells which arcs were let in only because a
    // side is open.
    const bool isBeside = !isInside(first, kNone) || !isInside(last, kNone);
    arcs.push_back({EvalAlongWire(*wire, length / 2), {first, last}, isBeside});
  }
  return arcs;
}

// From an open side of the sector the circle may lead on over the shell.
bool EndsAt(const VyrBody& arc, const VyrMathPoint (&ends)[2]) {
  constexpr double kAside = 10;  // in resolutions
  const double aside = kAside * arc.GetFactory()->GetResolution();
  // Each end of the arc may match either of the found ones, since the two may run in opposite
  // directions.
  return std::ranges::all_of(std::array{0, 1}, [&](int side) {
    const VyrMathPoint end = GetJunctionVertex(&arc, side)->GetMathPoint();
    return end.DistanceTo(ends[0]) <= aside || end.DistanceTo(ends[1]) <= aside;
  });
}

}  // namespace

// Both results are cleared first, so a corner that needs no arc returns 0 with nulls. A refused
// arc throws, missing input returns 99. Two results mean that the border lies between the arcs;
// with a single arc the second one is null.
int VyrExtrapParCornerTool::ComputeExtrapolationPar(VyrBody** guides, VyrLaw** mappings0, VyrLaw** mappings1,
                                                    VyrBody** pieces, VyrBody** results, VyrKroJournalList* journal,
                                                    int*) {
  results[0] = results[1] = nullptr;
  VyrVertex* corner = nullptr;
  const ArcStatus status = MakeArc(guides, mappings0, mappings1, pieces, 2, results, corner, journal);
  if (status == kRefused) ThrowCannotExtrapolate(GetFactory(), pieces, kNoArcReason);
  if (status == kSomethingMissing) return 99;
  for (const int side : {0, 1}) ReportCorner(guides, results[side], journal);
  SaveForDebug("ExtrapParCorner_Circle", {guides[0], guides[1], pieces[0], pieces[1], results[0]});
  VyrTopData silent(GetData().GetSoftwareConfiguration());
  if (VyrIsAtLevel(silent.GetSoftwareConfiguration(), VyrKroVersionLevel_Parallel_TransfertBouchage))
    ReportBouchageCornerExtrap(&silent, results[0], pieces);
  return 0;
}

// Only the piece on the given side is needed. Three ways of cutting a circle are tried in turn,
// and if distances run along the shell the outcome is checked against them. Null means that the
// corner is not convex or that no arc was found.
VyrBody* VyrExtrapParCornerTool::ExtendToBorder(VyrBody** guides, VyrLaw** mappings, VyrBody** pieces, int side,
                                                VyrKroJournalList* journal) {
  VyrGeoFactory* const factory = GetFactory();
  VyrDistanceTool* const tool = GetDistanceTool();
  const VyrCompositeLaw* const law = tool ? tool->GetCompositeLaw() : nullptr;
  if (VyrIsMissing({factory, GetSupport(), law, pieces[side]})) return nullptr;
  VyrTopData silent(GetData().GetSoftwareConfiguration());
  if (Convexity(&silent, tool, GetSupport(), guides[0], guides[1], pieces[0], pieces[1], tool->GetSide(), 2) !=
      ConvexJunction) {
    return nullptr;
  }
  const GuideEnd ends[2] = {{guides[0], 0}, {guides[1], 1}};
  if (!ends[0].isFound || !ends[1].isFound) return nullptr;
  const double distance = EvalDistanceAtEnd(*law, mappings, ends[side].wire, side);
  const VyrScratch<VyrBody> centre(factory, MakeBodyAt(factory, ends[side].place, &silent));
  // The limit is a copy of the parallel's end as a body of its own, which the cutting operations
  // need as their argument.
  const VyrScratch<VyrBody> limit(factory, MakeVertexBody(factory, GetJunctionVertex(pieces[side], side)));
  const Circle circle{centre.Get(), std::abs(distance), tool->GetSide() * distance > 0,
                      VyrGetGapUnder(ends[0].vertex, GetSupport())};
  VyrScratch<VyrBody> arcs[2] = {{factory, nullptr}, {factory, nullptr}};
  arcs[side].Replace(CutArcAtBorder(circle, limit.Get(), side, journal));
  if (!arcs[side].Get()) arcs[side].Replace(CutArcBeyondGap(circle, limit.Get(), side, journal));
  // Without a border it ends where the one that comes to meet it has passed.
  if (!arcs[side].Get()) arcs[side].Replace(CutQuarter(circle, limit.Get(), side, journal));
  const std::optional<Turn> turn = MeasureTurn(circle, ends[0].tangent, ends[1].tangent);
  // A cut arc that misses the true distances gives way to a geodesic one, even if that turns out
  // to be null.
  if (turn && (!arcs[side].Get() || !HoldImages(arcs, circle, *turn)))
    arcs[side].Replace(BendArc(circle, limit.Get(), side, *turn));
  ReportCorner(guides, arcs[side].Get(), journal);
  return arcs[side].Keep();
}

// Makes the arcs that neither start nor end at a parallel; the caller's flags tell on which sides
// one exists. The parts come back as domains of a single body, or null if there are none.
VyrBody* VyrExtrapParCornerTool::MakePartsBetweenBorders(VyrBody** guides, VyrLaw** mappings,
                                                         const bool (&haveParallels)[2], VyrKroJournalList* journal) {
  VyrGeoFactory* const factory = GetFactory();
  VyrDistanceTool* const tool = GetDistanceTool();
  const VyrCompositeLaw* const law = tool ? tool->GetCompositeLaw() : nullptr;
  if (VyrIsMissing({factory, GetSupport(), law})) return nullptr;
  const GuideEnd ends[2] = {{guides[0], 0}, {guides[1], 1}};
  if (!ends[0].isFound || !ends[1].isFound) return nullptr;
  VyrTopData silent(GetData().GetSoftwareConfiguration());
  const double distance = EvalDistanceAtEnd(*law, mappings, ends[0].wire, 0);
  const VyrMathVector normal = EvalShellNormal(factory, &silent, GetSupport(), ends[0].vertex);
  const std::optional<Sector> sector =
      FindSector(ends, normal, tool->GetSide() * distance > 0, GetSupport()->GetTolerance().GetAngularTolerance());
  // Spares the intersection where the shell ends too near the corner.
  if (!sector || !IsInReach(*sector, std::abs(distance), GetSupport())) return nullptr;

  const VyrScratch<VyrBody> centre(factory, MakeBodyAt(factory, ends[0].place, &silent));
  const Circle circle{centre.Get(), std::abs(distance), tool->GetSide() * distance > 0,
                      VyrGetGapUnder(ends[0].vertex, GetSupport())};
  // Along a bent shell other curves than circles keep their distance.
  const std::optional<Turn> turn =
      IsFlat(GetSupport()) ? std::nullopt : MeasureTurn(circle, ends[0].tangent, ends[1].tangent);
  VyrScratch<VyrBody> parts(factory, nullptr);
  if (turn) {
    // The fan counts its angles from straight back along the first guide, so the first parallel's
    // side lies at a quarter turn and the arcs cover the turn from there.
    parts.Replace(MakeGeodesicArcsBetweenBorders(factory, silent.GetSoftwareConfiguration(), GetSupport(), turn->fan,
                                                 circle.radius, VyrPI / 2, turn->angle));
  } else {
    // The flags follow the guides, but the sector starts at the second guide's side if the circle
    // runs back. With a parallel on the first side only, the open flags are then true, false.
    const int first = circle.runsBack ? 1 : 0;
    const bool areOpen[2] = {!haveParallels[first], !haveParallels[1 - first]};
    for (const BorderedArc& found : FindArcsBetweenBorders(*sector, areOpen, circle.radius, GetSupport(), &silent)) {
      // The circle starts in the middle of the stretch, since its ends lie on the border or at a
      // side of the sector.
      const VyrScratch<VyrBody> start(factory, MakeBodyAt(factory, found.middle, &silent));
      const VyrScratch<VyrBody> arc(factory, Orient(CutArcThrough(circle, start.Get(), journal), circle.runsBack));
      // Where a side is open the circle may run on beyond the sector; such an arc is not the
      // stretch that was found and is left out.
      if (!arc.Get() || (found.isBeside && !EndsAt(*arc.Get(), found.ends))) continue;
      if (!parts.Get()) parts.Replace(factory->CreateBody());
      parts.Get()->AddDomain(arc.Get()->GetDomain(1), 3);
    }
  }
  if (!parts.Get()) return nullptr;
  ReportCorner(guides, parts.Get(), journal);
  return parts.Keep();
}

// Four outcomes: done; no arc, if the law is missing, the corner is not convex or the distances
// differ; something missing; or refused, if no limit or arc could be made. Until an arc is found
// the pieces keep their full length.
VyrExtrapParCornerTool::ArcStatus VyrExtrapParCornerTool::MakeArc(VyrBody** guides, VyrLaw** mappings0,
                                                                  VyrLaw** mappings1, VyrBody** pieces, int mode,
                                                                  VyrBody** arcs, VyrVertex*& corner,
                                                                  VyrKroJournalList* journal) {
  connexionInfo_ = 0;
  VyrGeoFactory* const factory = GetFactory();
  VyrBody* const support = GetSupport();
  VyrDistanceTool* const tool = GetDistanceTool();
  if (VyrIsMissing({factory, support})) return kSomethingMissing;
  const VyrCompositeLaw* const law = tool ? tool->GetCompositeLaw() : nullptr;
  if (!law) return kNoArc;
  const double resolution = factory->GetResolution();
  if (VyrIsMissing({pieces[0], pieces[1]})) return kSomethingMissing;
  ReportPieces(pieces, support, journal);

  VyrTopData silent(GetData().GetSoftwareConfiguration());
  const short side = tool->GetSide();
  if (Convexity(&silent, tool, support, guides[0], guides[1], pieces[0], pieces[1], side, mode) != ConvexJunction)
    return kNoArc;
  const GuideEnd ends[2] = {{guides[0], 0}, {guides[1], 1}};
  VyrVertex* const pieceEnds[2] = {GetJunctionVertex(pieces[0], 0), GetJunctionVertex(pieces[1], 1)};
  // The array itself is passed only as a mark that the end was found.
  if (VyrIsMissing({pieceEnds[0], pieceEnds[1], ends[0].isFound ? ends : nullptr, ends[1].isFound ? ends : nullptr}))
    return kSomethingMissing;

  // No arc leads from one distance to another one.
  const double distances[2] = {EvalDistanceAtEnd(*law, mappings0, ends[0].wire, 0),
                               EvalDistanceAtEnd(*law, mappings1, ends[1].wire, 1)};
  if (std::abs(distances[0] - distances[1]) > resolution) return kNoArc;

  const double gap = ends[0].place.DistanceTo(ends[1].place);
  const bool isApart = gap > resolution;
  const VyrScratch<VyrBody> centre(factory, MakeCentre(ends));
  if (VyrIsMissing({centre.Get()})) return kSomethingMissing;
  // The centre serves both as the middle of the circle and as the corner reported to the caller.
  corner = GetJunctionVertex(centre.Get(), 0);

  VyrScratch<VyrBody> limits[2] = {{factory, nullptr}, {factory, nullptr}};
  for (const int k : {0, 1}) {
    // If the guides' ends lie apart, the arc has to start and end at the images of the common
    // centre, not at the ends of the pieces.
    limits[k].Replace(isApart ? MakeLimit(ends[k], k ? mappings1 : mappings0, centre.Get(), pieceEnds[k], gap)
                              : MakeVertexBody(factory, pieceEnds[k]));
    if (!limits[k].Get()) return kRefused;
  }

  // Both differ by no more than the resolution, so their mean suits either: 5 and 5.0004 give
  // 5.0002.
  const double distance = (distances[0] + distances[1]) / 2;
  // The circle runs counter-clockwise about the normal. With the parallel on the left, the way
  // round a convex corner is clockwise, so the arc is cut backwards and turned round afterwards.
  const Circle circle{centre.Get(), std::abs(distance), side * distance > 0, VyrGetGapUnder(ends[0].vertex, support)};
  VyrScratch<VyrBody> made[2] = {{factory, nullptr}, {factory, nullptr}};
  if (!FindArcs(circle, limits, ends, made, journal)) return kRefused;
  // Only now: the pieces stay whole where no arc fits.
  if (isApart) {
    VyrTopData data(GetData().GetSoftwareConfiguration(), journal);
    // May put a shorter wire in place of the caller's piece, which connexionInfo_ then announces.
    for (const int k : {0, 1}) DeleteOverlap(factory, &data, limits[k].Get(), pieces[k], pieceEnds[k]);
    connexionInfo_ = 1;
  }
  for (const int k : {0, 1}) arcs[k] = made[k].Keep();
  return kArcDone;
}

// Guides apart get the corner of their tangents, or the middle of their ends if the tangents are
// nearly parallel or meet too far off, and this is brought onto the support. Guides that meet get
// a vertex at their common place.
VyrBody* VyrExtrapParCornerTool::MakeCentre(const GuideEnd (&ends)[2]) {
  VyrGeoFactory* const factory = GetFactory();
  const double resolution = factory->GetResolution();
  const VyrMathPoint middle = ends[0].place + (ends[1].place - ends[0].place) * 0.5;
  if (ends[0].place.DistanceTo(ends[1].place) > resolution) {
    return FindCentre(FindCorner(ends).value_or(middle), VyrGetGapUnder(ends[0].vertex, GetSupport()));
  }
  // Half a resolution on either side would be too far for the arc.
  if (ends[1].vertex->GetMathPoint().DistanceTo(middle) <= resolution / 10) {
    return MakeVertexBody(factory, ends[1].vertex);
  }
  // Ends within the resolution can still be too uneven: with a resolution of 0.001 and ends 0.0008
  // apart the middle is 0.0004 from each, more than the 0.0001 allowed, so a new vertex is made
  // between them.
  VyrTopData silent(GetData().GetSoftwareConfiguration());
  return MakeBodyAt(factory, middle, &silent);
}

VyrBody* VyrExtrapParCornerTool::MakeLimit(const GuideEnd& end, VyrLaw** mappings, VyrBody* centre, VyrVertex* pieceEnd,
                                           double gap) {
  VyrTopDistanceTool* const imager = VyrTopDistanceTool::CastToTopDistanceTool(GetDistanceTool());
  if (!imager) return nullptr;
  VyrTopData silent(GetData().GetSoftwareConfiguration());
  VyrGeometry* image = nullptr;
  VyrMathVector tangent = end.tangent;
  // The image is where the parallel of this guide would begin if the guide ended at the common
  // centre.
  imager->ComputeParallelImageFromTangent(GetFactory(), &silent, GetSupport(), end.wire, mappings, image, centre,
                                          end.vertex, tangent);
  VyrScratch<VyrBody> limit(GetFactory(), VyrAs<VyrBody>(image));
  const VyrVertex* const vertex = GetJunctionVertex(limit.Get(), 0);
  // A way that leaves the gap at a flat angle may end there.
  if (!vertex && !GetDistanceTool()->MeasuresInSpace() &&
      VyrGetGapUnder(end.vertex, GetSupport()) > GetFactory()->GetResolution()) {
    // Without an image the end of the piece itself serves, so nothing will be cut off there.
    return MakeVertexBody(GetFactory(), pieceEnd);
  }
  // In a gap of the support it may lie on the other side.
  const VyrMathPoint corner = GetJunctionVertex(centre, 0)->GetMathPoint();
  const double reach = std::max(gap, corner.DistanceTo(end.place) + GetFactory()->GetResolution()) +
                       VyrGetGapUnder(pieceEnd, GetSupport());
  // An image farther from the piece's end than the corner can explain belongs to another place.
  // Null makes MakeArc refuse the corner.
  if (!vertex || vertex->GetMathPoint().DistanceTo(pieceEnd->GetMathPoint()) > reach) return nullptr;
  return limit.Keep();
}

bool VyrExtrapParCornerTool::FindArcs(const Circle& circle, const VyrScratch<VyrBody> (&limits)[2],
                                      const GuideEnd (&ends)[2], VyrScratch<VyrBody> (&arcs)[2],
                                      VyrKroJournalList* journal) {
  const std::optional<Turn> turn = MeasureTurn(circle, ends[0].tangent, ends[1].tangent);
  // Attempts write to a journal of their own. It goes into the caller's only on success, so
  // rejected arcs leave no entries there.
  const auto found =
      VyrRef<VyrKroJournalList>::Adopt(journal ? new VyrKroJournalList(GetData().GetSoftwareConfiguration()) : nullptr);
  // Where distances are measured in space there is no turn, and the circle is accepted without the
  // comparison.
  if (CutArcs(circle, limits, arcs, found.get()) && (!turn || HoldImages(arcs, circle, *turn))) {
    if (journal) journal->InsertJournal(found.get());
    return true;
  }
  // BendArcs may stop after the first arc, so a second one left from cutting has to go beforehand.
  arcs[1].Replace(nullptr);
  return turn && BendArcs(circle, limits, *turn, arcs);
}

bool VyrExtrapParCornerTool::CutArcs(const Circle& circle, const VyrScratch<VyrBody> (&limits)[2],
                                     VyrScratch<VyrBody> (&arcs)[2], VyrKroJournalList* journal) {
  // One arc from limit to limit is the aim. Only if that fails, also by way of a gap, is an arc
  // led from each limit to the border.
  arcs[0].Replace(CutArc(circle, limits, journal));
  if (!arcs[0].Get()) arcs[0].Replace(CutArcBesideGap(circle, limits, journal));
  for (const int k : {0, 1}) {
    if (k == 0 && arcs[0].Get()) break;
    arcs[k].Replace(CutArcAtBorder(circle, limits[k].Get(), k, journal));
    VyrDomain* const end = limits[k].Get()->GetDomain(1);
    // An arc that touches the other limit shows that no border lies between, so the pair is
    // refused. A limit without an arc is accepted only if it lies on the border itself.
    if (arcs[k].Get() ? Touches(arcs[k].Get(), limits[1 - k].Get())
                      : !VyrCheckExtremitiesOnDomain(end, end, GetSupport()))
      return false;
  }
  VyrTopData silent(GetData().GetSoftwareConfiguration());
  if (arcs[0].Get() && arcs[1].Get()) {
    JoinAlongGap(arcs, GetJunctionVertex(circle.centre, 0)->GetMathPoint(), GetSupport(), &silent);
  }
  return true;
}

std::optional<VyrExtrapParCornerTool::Turn> VyrExtrapParCornerTool::MeasureTurn(const Circle& circle,
                                                                                const VyrMathVector& from,
                                                                                const VyrMathVector& to) {
  VyrTopDistanceTool* const tool = VyrTopDistanceTool::CastToTopDistanceTool(GetDistanceTool());
  // In space a circle keeps the distance by itself, so no fan is needed.
  if (!tool || tool->MeasuresInSpace()) return std::nullopt;
  GeodesicFan fan(GetFactory(), GetSupport(), GetJunctionVertex(circle.centre, 0), -from, circle.runsBack ? -1 : 1);
  const double found = fan.FindAngle(to);
  // Angles count from straight back, where going straight on is half a turn: 270 degrees found
  // means a turn of 90. If the fan finds none, the angle between the tangents has to do.
  return Turn{std::move(fan), found < 0 ? from.GetAngleTo(to) : found - VyrPI};
}

VyrBody* VyrExtrapParCornerTool::BendArc(const Circle& circle, VyrBody* limit, int side, const Turn& turn) {
  VyrScratch<VyrBody> arc(GetFactory(), nullptr);
  try {
    arc.Replace(MakeGeodesicArc(GetFactory(), GetData().GetSoftwareConfiguration(), GetSupport(), turn.fan,
                                circle.radius, VyrPI / 2, turn.angle, side));
  } catch (const VyrError&) {
    // A failure to build the arc counts as no arc, which leaves the decision to the caller.
    return nullptr;
  }
  // An arc that does not meet its limit would leave a gap to the piece, so it is dropped.
  return Meets(arc.Get(), limit, side) ? arc.Keep() : nullptr;
}

bool VyrExtrapParCornerTool::BendArcs(const Circle& circle, const VyrScratch<VyrBody> (&limits)[2], const Turn& turn,
                                      VyrScratch<VyrBody> (&arcs)[2]) {
  for (const int side : {0, 1}) {
    arcs[side].Replace(BendArc(circle, limits[side].Get(), side, turn));
    VyrDomain* const end = limits[side].Get()->GetDomain(1);
    // Without an arc the limit must lie on the border; otherwise the corner would stay open.
    if (!arcs[side].Get() && !VyrCheckExtremitiesOnDomain(end, end, GetSupport())) return false;
    // The arc from the first limit already reaches the second, so one is enough.
    if (side == 0 && Meets(arcs[0].Get(), limits[1].Get(), 1)) break;
  }
  return true;
}

// Then the border does not lie between both limits.
bool VyrExtrapParCornerTool::Touches(VyrBody* arc, VyrBody* limit, double gap) {
  VyrTopData silent(GetData().GetSoftwareConfiguration());
  const std::unique_ptr<VyrDistanceMinBodyBody> measure(
      VyrCreateDistanceMinTopo(GetFactory(), &silent, arc, limit, VyrSkillBasic));
  // The gap widens the tolerance, since inside it a place is known no better than that.
  return measure && measure->GetDistance() < GetFactory()->GetResolution() + gap;
}

// Along a bent shell other curves than circles keep their distance from a point. From a gap the distance is known only
// as well as that is wide.
bool VyrExtrapParCornerTool::HoldImages(const VyrScratch<VyrBody> (&arcs)[2], const Circle& circle, const Turn& turn) {
  VyrTopData silent(GetData().GetSoftwareConfiguration());
  // Samples at a quarter, half and three quarters of the turn: for 90 degrees at 112.5, 135 and
  // 157.5 degrees from straight back.
  for (const double ratio : {0.25, 0.5, 0.75}) {
    const std::optional<VyrMathPoint> place =
        FindGeodesicEnd(GetFactory(), silent.GetSoftwareConfiguration(), GetSupport(), turn.fan, circle.radius,
                        VyrPI / 2 + ratio * turn.angle);
    // Directions for which no place is found say nothing against the arcs. Each place that is
    // found must lie on one of the two.
    if (!place) continue;
    const VyrScratch<VyrBody> image(GetFactory(), MakeBodyAt(GetFactory(), *place, &silent));
    const auto isOn = [&](const VyrScratch<VyrBody>& arc) {
      return arc.Get() && Touches(arc.Get(), image.Get(), circle.gap);
    };
    if (!isOn(arcs[0]) && !isOn(arcs[1])) return false;
  }
  return true;
}

VyrBody* VyrExtrapParCornerTool::Orient(VyrBody* wire, bool isReversed) {
  if (!isReversed || !wire) return wire;
  // Takes over the wire when reversing: the old body goes and a turned copy is returned, so
  // callers have to go on with the result. Null and wires that need no turning come back
  // unchanged.
  const VyrScratch<VyrBody> old(GetFactory(), wire);
  VyrTopData silent(GetData().GetSoftwareConfiguration());
  VyrUnfinishedBody turned(GetFactory());
  const std::unique_ptr<VyrTopToolsDuplicateDomains> turn(
      VyrCreateTopToolsDuplicateDomains(wire, 1, 3, {}, &silent, turned.Get(), 1));
  turn->Run();
  return turned.Keep();
}

VyrBody* VyrExtrapParCornerTool::CutArc(const Circle& circle, const VyrScratch<VyrBody> (&limits)[2],
                                        VyrKroJournalList* journal) {
  VyrTopData silent(GetData().GetSoftwareConfiguration());
  const std::unique_ptr<VyrTopCircle> op(
      VyrCreateTopCircle(GetFactory(), &silent, circle.centre, GetSupport(), circle.radius));
  // The flag serves as an index: a circle that runs back starts at the second limit and ends at
  // the first, and Orient then makes the arc lead from first to second.
  op->SetStartingPoint(limits[circle.runsBack].Get());
  op->SetEndingPoint(limits[!circle.runsBack].Get());
  try {
    // Both a failed run and an error give null, so that the caller can try its next way.
    if (op->Run() != VyrTopCircleDone) return nullptr;
  } catch (const VyrError&) {
    return nullptr;
  }
  return Orient(op->GetResult(journal), circle.runsBack);
}

VyrBody* VyrExtrapParCornerTool::CutArcBesideGap(const Circle& circle, const VyrScratch<VyrBody> (&limits)[2],
                                                 VyrKroJournalList* journal) {
  VyrGeoFactory* const factory = GetFactory();
  VyrTopData silent(GetData().GetSoftwareConfiguration());
  const VyrMathPoint centre = GetJunctionVertex(circle.centre, 0)->GetMathPoint();
  // One limit at a time is moved along the edge to where the circle leaves its gap. The arc is cut
  // from there, and the stretch of edge in between closes the wire to the piece.
  for (const int k : {0, 1}) {
    VyrVertex* const end = GetJunctionVertex(limits[k].Get(), 0);
    for (VyrEdge* const edge : VyrFindGapsUnder(end, GetSupport())) {
      for (const PlaceOnGap& place : FindPlacesOnGap(*edge, *end, GetSupport(), centre, circle.radius)) {
        VyrPointOnEdgeCurve* const point = factory->CreatePointOnEdgeCurve(edge->GetCurve(), place.curve, place.at);
        // Each try works on copies, so the limits stay untouched for the next one.
        VyrScratch<VyrBody> moved[2] = {{factory, MakeVertexBody(factory, GetJunctionVertex(limits[0].Get(), 0))},
                                        {factory, MakeVertexBody(factory, GetJunctionVertex(limits[1].Get(), 0))}};
        moved[k].Replace(VyrCreateVertex(factory, &silent, point));
        VyrScratch<VyrBody> arc(factory, CutArc(circle, moved, journal));
        if (arc.Get()) return LeadAlongGap(arc, k, *edge, place, end, &silent);
      }
    }
  }
  return nullptr;
}

VyrBody* VyrExtrapParCornerTool::CutArcThrough(const Circle& circle, VyrBody* place, VyrKroJournalList* journal) {
  VyrScratch<VyrBody> arc(GetFactory(), MakeCircle(circle, place, journal));
  // A closed circle is not cut by the border anywhere, so it is no arc that ends there.
  return arc.Get() && !arc.Get()->GetDomain(1)->IsClosed() ? arc.Keep() : nullptr;
}

VyrBody* VyrExtrapParCornerTool::CutQuarter(const Circle& circle, VyrBody* limit, int side,
                                            VyrKroJournalList* journal) {
  VyrTopData silent(GetData().GetSoftwareConfiguration());
  const VyrScratch<VyrBody> whole(GetFactory(), MakeCircle(circle, limit, nullptr));
  const auto* const wire = whole.Get() ? VyrAs<VyrWire>(whole.Get()->GetDomain(1)) : nullptr;
  // Here only the whole circle will do; one that the border cuts belongs to the other ways.
  if (!wire || !wire->IsClosed()) return nullptr;
  const double length = VyrGetLengthOfEdges(wire);
  constexpr int kSteps = 360;
  std::vector<VyrMathPoint> places;
  // The places stop short of the full length, which would repeat the first one.
  for (int i = 0; i < kSteps; ++i) places.push_back(EvalAlongWire(*wire, length * i / kSteps));
  const VyrMathPoint centre = GetJunctionVertex(circle.centre, 0)->GetMathPoint(),
                     from = GetJunctionVertex(limit, 0)->GetMathPoint();
  const auto nearest =
      std::ranges::min_element(places, {}, [&](const VyrMathPoint& place) { return place.DistanceTo(from); });
  // From the limit on, or back from it.
  if ((side == 0) == circle.runsBack) {
    // The nearest place moves to the end and the order is then reversed. Of 0, 1, 2, 3 with 1
    // nearest this makes 2, 3, 0, 1 and then 1, 0, 3, 2.
    std::rotate(places.begin(), nearest + 1, places.end());
    std::ranges::reverse(places);
  } else {
    std::rotate(places.begin(), nearest, places.end());
  }
  // The first place at a right angle or more from the limit, as seen from the centre, ends the
  // arc.
  const auto last =
      std::ranges::find_if(places, [&](const VyrMathPoint& place) { return (place - centre) * (from - centre) <= 0; });
  if (last == places.end()) return nullptr;
  VyrScratch<VyrBody> limits[2] = {{GetFactory(), nullptr}, {GetFactory(), nullptr}};
  // The limit stays on its own side and the new end takes the other, so CutArc gives the arc its
  // usual direction.
  limits[side].Replace(MakeVertexBody(GetFactory(), GetJunctionVertex(limit, 0)));
  limits[1 - side].Replace(MakeBodyAt(GetFactory(), *last, &silent));
  return CutArc(circle, limits, journal);
}

VyrBody* VyrExtrapParCornerTool::MakeCircle(const Circle& circle, VyrBody* place, VyrKroJournalList* journal) {
  VyrTopData silent(GetData().GetSoftwareConfiguration());
  const std::unique_ptr<VyrTopCircle> op(
      VyrCreateTopCircle(GetFactory(), &silent, circle.centre, GetSupport(), circle.radius));
  // No ending point is set, so the circle runs until it closes or the border stops it.
  op->SetStartingPoint(place);
  try {
    if (op->Run() != VyrTopCircleDone) return nullptr;
  } catch (const VyrError&) {
    return nullptr;
  }
  return op->GetResult(journal);
}

VyrBody* VyrExtrapParCornerTool::CutArcBeyondGap(const Circle& circle, VyrBody* limit, int side,
                                                 VyrKroJournalList* journal) {
  constexpr double kBeyond = 10;  // in gaps
  VyrTopData silent(GetData().GetSoftwareConfiguration());
  VyrVertex* const end = GetJunctionVertex(limit, 0);
  const double gap = VyrGetGapUnder(end, GetSupport());
  const bool isAsked = VyrIsAtLevel(silent.GetSoftwareConfiguration(), VyrNewestKroLevel);
  // Without a gap under the limit, starting elsewhere would change nothing.
  if (!isAsked || gap <= GetFactory()->GetResolution()) return nullptr;
  VyrMathVector normal = EvalShellNormal(GetFactory(), &silent, GetSupport(), end);
  // The rotation below needs a unit normal, or the place would leave the circle.
  normal.Normalize();
  const VyrMathPoint centre = GetJunctionVertex(circle.centre, 0)->GetMathPoint();
  const VyrMathVector out = end->GetMathPoint() - centre;
  // The angle is ten gaps of arc length over the radius: a gap of 0.01 and a radius of 5 give
  // 0.02. Its sign leads from the limit into the arc, whichever way the circle runs.
  const double turn = ((side == 0) != circle.runsBack ? kBeyond : -kBeyond) * gap / circle.radius;
  const VyrScratch<VyrBody> place(
      GetFactory(), MakeBodyAt(GetFactory(), centre + out * std::cos(turn) + (normal ^ out) * std::sin(turn), &silent));
  // The circle merely starts from the new place; it is still cut at the limit.
  return CutArcAtBorder(circle, limit, side, journal, place.Get());
}

VyrBody* VyrExtrapParCornerTool::CutArcAtBorder(const Circle& circle, VyrBody* limit, int side,
                                                VyrKroJournalList* journal, VyrBody* place) {
  VyrTopData silent(GetData().GetSoftwareConfiguration());
  const VyrScratch<VyrBody> whole(GetFactory(), CutArcThrough(circle, place ? place : limit, journal));
  if (!whole.Get()) return nullptr;
  // Along the circle's own direction the wanted part comes after the limit for side 0 and before
  // it for side 1, the other way round if the circle runs back.
  const bool isBehind = (side == 0) != circle.runsBack;
  try {
    return Orient(
        CutPiece(GetFactory(), &silent, whole.Get(), limit, isBehind ? POSITIVE_POSITIVE_SIDE : NEGATIVE_NEGATIVE_SIDE),
        circle.runsBack);
  } catch (const VyrError&) {
    return nullptr;  // it starts on the border
  }
}

VyrBody* VyrExtrapParCornerTool::FindCentre(const VyrMathPoint& place, double gap) {
  VyrGeoFactory* const factory = GetFactory();
  VyrTopData silent(GetData().GetSoftwareConfiguration());
  VyrScratch<VyrBody> point(factory, MakeBodyAt(factory, place, &silent));
  const std::unique_ptr<VyrHybProject> projection(
      VyrCreateTopProject(factory, &silent, point.Get(), GetSupport(), nullptr));
  if (!projection) return nullptr;
  projection->Run();
  const VyrScratch<VyrBody> feet(factory, projection->GetResult());
  VyrDomain* nearest = nullptr;
  for (VyrDomain* const foot : VyrDomainsOf(feet.Get())) {
    // A point can have several feet on the support, and only the nearest one becomes the centre.
    if (!nearest || projection->GetDistance(foot) < projection->GetDistance(nearest)) nearest = foot;
  }
  // Beside the support no foot exists. In a gap the point itself then serves; elsewhere the centre
  // counts as missing.
  if (!nearest) return gap > factory->GetResolution() ? point.Keep() : nullptr;
  VyrScratch<VyrBody> centre(factory, factory->CreateBody());
  centre.Get()->AddDomain(nearest, 3);
  // Ways along the shell begin on a face.
  if (gap <= factory->GetResolution() || !GetDistanceTool()->MeasuresInSpace()) return centre.Keep();
  // In a gap it may lie above the face beside, or between two faces.
  VyrVertex* const foot = GetJunctionVertex(centre.Get(), 0);
  VyrMathVector normal = EvalShellNormal(factory, &silent, GetSupport(), foot);
  normal.Normalize();
  const VyrMathVector way = foot->GetMathPoint() - place;
  // With a unit normal this is how far the foot lies sideways from the place. A way of (0.002, 0,
  // 0.01) along a normal z is off by 0.002; at a resolution of 0.001 the point itself is kept.
  return (way ^ normal).Norm() <= factory->GetResolution() ? centre.Keep() : point.Keep();
}

// Cuts off the part of the wire between its end vertex and the place nearest to the limit. The
// wire comes by reference and is exchanged only on success; otherwise it stays as it was.
void VyrExtrapParCornerTool::DeleteOverlap(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* end, VyrBody*& wire,
                                           VyrVertex* vertex) {
  const VyrVertex* const limit = GetJunctionVertex(end, 0);
  if (VyrIsMissing({factory, topData, limit, wire, vertex})) return;
  VyrTopData silent(topData->GetSoftwareConfiguration());
  const std::unique_ptr<VyrDistanceMinBodyBody> measure(
      VyrCreateDistanceMinTopo(factory, &silent, end, wire, VyrSkillAdvanced));
  if (!measure) return;
  measure->SetPointComputationMode(1);
  measure->Run();
  VyrPoint *own = nullptr, *onWire = nullptr;
  measure->GetPoints(own, onWire);
  // Both points were made by the measurement and are removed on leaving; only their coordinates
  // are used further.
  const VyrScratch<VyrPoint> held[] = {{factory, own}, {factory, onWire}};
  if (!onWire) return;
  // In a gap the vertex has several points.
  for (int i = 1; i <= vertex->GetPoint()->GetNbPoints(); ++i) {
    // The limit already lies at the end of the wire, so there is nothing to cut.
    if (!factory->AreDistinct(onWire->GetMathPoint(), vertex->GetPoint()->GetPoint(i)->GetMathPoint())) return;
  }
  const VyrScratch<VyrBody> cut(factory, MakeBodyAt(factory, onWire->GetMathPoint(), &silent));

  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(topData->GetSoftwareConfiguration()));
  VyrVertex* const cutVertex = GetJunctionVertex(cut.Get(), 0);
  // The cut vertex is a mere tool. It is entered as made and deleted again, so that it does not
  // pass for a lasting cell.
  journal->ReportCreation({}, cutVertex);
  journal->ReportDeletion({cutVertex});
  VyrTopData data(topData->GetSoftwareConfiguration(), journal.get());
  // The first selection keeps what comes after the cut, the last one what comes before. A vertex inside has neither.
  const VyrHybSelectionMode kept = vertex == GetJunctionVertex(wire, 1)   ? POSITIVE_POSITIVE_SIDE
                                   : vertex == GetJunctionVertex(wire, 0) ? NEGATIVE_NEGATIVE_SIDE
                                                                          : VyrHybSelectionMode(0);
  VyrBody* const rest = CutPiece(factory, &data, wire, cut.Get(), kept);
  // A failed cut leaves both the wire and the caller's journal unchanged.
  if (!rest) return;
  // The old body goes only now that the rest exists, and the caller's pointer changes to the rest.
  factory->Remove(wire);
  wire = rest;
  if (topData->GetJournal()) topData->GetJournal()->InsertJournal(journal.get());
}
