// Extends the pieces of a junction, finds where they meet and cuts them there.
#include <algorithm>

#include "HybridFactories.h"
#include "ParallelChecks.h"
#include "SaveForDebug.h"
#include "TangencyJunction.h"
#include "VyrAs.h"
#include "VyrCX_NKro.h"
#include "VyrCellsOf.h"
#include "VyrDistanceMinBodyBody.h"
#include "VyrDomainBorders.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrExtrapDirOnShell.h"
#include "VyrExtrapolOpWireOnShell.h"
#include "VyrFace.h"
#include "VyrFaceTrimmer.h"
#include "VyrGeoFactory.h"
#include "VyrHybIntersect.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrMacroPoint.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrPCurve.h"
#include "VyrParallelJoin.h"
#include "VyrPoint.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrRemoveLocated.h"
#include "VyrScratch.h"
#include "VyrShellGaps.h"
#include "VyrTopDistanceTool.h"
#include "VyrTopToolsDuplicateDomains.h"
#include "VyrVertex.h"
#include "VyrWire.h"
#include "VyrWithReason.h"
#include "WirePlaces.h"

namespace {

// Stays infinite when there is no vertex, so a comparison with a tolerance then counts the place
// as far away.
double GetNearest(const VyrBody* points, const VyrMathPoint& place) {
  double least = VyrMathInfinite;
  for (const VyrVertex* const vertex : VyrCellsOf<VyrVertex>(points))
    least = std::min(least, vertex->GetMathPoint().DistanceTo(place));
  return least;
}

VyrBody* MakeBodyOf(VyrGeoFactory* factory, VyrDomain* domain) {
  VyrBody* const body = factory->CreateBody();
  body->AddDomain(domain, 3);
  return body;
}

// The closing mark of the piece's end goes on.
void TransferClosingMark(VyrTopData& topData, const VyrBody* piece, int side, const VyrDomain* extension) {
  const VyrEdge* const end = GetJunctionEdge(piece, side);
  if (!end || !end->GetClosingMark()) return;
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(extension)) edge->SetClosingMark(&topData);
}

// A crossing in a gap has points on both sides of it: one of those on the wire. Null where its first one is.
VyrBody* MakePlaceOn(const VyrBody* wire, const VyrBody* crossing, VyrTopData& topData) {
  VyrVertex* const vertex = GetJunctionVertex(crossing, 0);
  // Without a jump there is a single place, and the caller cuts at the crossing itself.
  if (GetJump(*vertex) == 0) return nullptr;
  VyrGeoFactory* const factory = crossing->GetFactory();
  const WirePlaces places(wire);
  VyrMathPoint nearest = vertex->GetMathPoint();
  double least = places.FindWay(nearest).length;
  // The vertex already lies on the wire within the resolution, so no other point of it is needed.
  if (least <= factory->GetResolution()) return nullptr;
  VyrPoint* const points = vertex->GetPoint();
  for (int i = 1; i <= points->GetNbPoints(); ++i) {
    const VyrMathPoint place = points->GetPoint(i)->GetMathPoint();
    const double way = places.FindWay(place).length;
    // Only a strictly nearer point replaces the vertex's own place, so that place remains the
    // choice when no side of the gap does better.
    if (way < least) least = way, nearest = place;
  }
  return MakeBodyAt(factory, nearest, &topData);
}

}  // namespace

// ---- The junction

VyrExtrapParTangencyTool::Junction::Junction(VyrGeoFactory* f, VyrSoftwareConfiguration* configuration,
                                             VyrKroJournalList* journal)
    : factory(f), resolution(f->GetResolution()), silent(configuration), reporting(configuration, journal) {}

// Removes what the junction still holds. Whoever takes a body out of these members must leave null
// behind, as std::exchange does elsewhere, or the body goes with the junction.
VyrExtrapParTangencyTool::Junction::~Junction() {
  for (VyrBody* const body :
       {crossing, gapBodies[0], gapBodies[1], extensions[0], extensions[1], results[0], results[1]})
    factory->Remove(body);
  for (VyrDomain* const domain : discarded) factory->Remove(domain);
}

bool VyrExtrapParTangencyTool::Junction::IsAtLevel(int level) const {
  return VyrIsAtLevel(silent.GetSoftwareConfiguration(), level);
}

// Piece 0 runs into the corner, so the corner is its end (2), while its extension starts there
// (1). For side 1 it is the reverse: the piece gives 1 and its extension 2.
int VyrExtrapParTangencyTool::Junction::GetFirstEnd(int side) const {
  // From the corner: the first piece ends there, and so does the extension of the second one.
  return (side == 0) == (extensions[side] != nullptr) ? 1 : 2;
}

// Missing bodies, bodies that are not wires and two bodies that share one wire are turned away
// first; the last would meet itself all along. A body that is returned belongs to the caller.
VyrBody* VyrExtrapParTangencyTool::Junction::Intersect(VyrBody* a, VyrBody* b, bool isReported) {
  if (!a || !b || a->GetDimension() != 1 || b->GetDimension() != 1 || a->GetDomain(1) == b->GetDomain(1))
    return nullptr;
  try {
    const std::unique_ptr<VyrHybIntersect> op(VyrCreateTopIntersect(factory, isReported ? &reporting : &silent, a, b));
    if (!op) return nullptr;
    op->Run();
    VyrBody* const common = op->GetResult();
    if (common && common->GetNbDomains()) return common;
    // An empty result is removed here, so callers need only test for null.
    factory->Remove(common);
  } catch (const VyrError&) {
    // They count as apart, and other ways are tried.
  }
  return nullptr;
}

// The member is cleared as the body goes, so the destructor cannot remove it a second time.
void VyrExtrapParTangencyTool::Junction::DropExtension(int side) {
  factory->Remove(std::exchange(extensions[side], nullptr), 1, reporting.GetJournal());
}

void VyrExtrapParTangencyTool::Junction::DropGap() {
  for (VyrBody*& body : gapBodies) factory->Remove(std::exchange(body, nullptr));
}

// ---- Extending

namespace {

// A straight end of a piece that lies inside a plane face.
struct StraightEnd {
  // Every early return leaves pcurve null. Test it before using the other members or methods,
  // since edge may be null and the parameters unset.
  StraightEnd(const VyrBody* piece, int side, VyrBody* support) {
    VyrListPtrVyrCell carriers;
    short orientation = 1;
    edge = GetJunctionEdge(piece, side, &orientation);
    VyrEdgeCurve* const curve = edge ? edge->GetCurve() : nullptr;
    if (!curve || curve->GetNbCurves() != 1 || !curve->IsStraight()) return;
    GetJunctionVertex(piece, side)->GetLyingOnCells(support, carriers);
    // Several carriers, or a single one that is not a face, rule the end out: the way on would not
    // start inside one face.
    face = carriers.Size() == 1 ? VyrAs<VyrFace>(carriers[1]) : nullptr;
    pcurve = face ? curve->GetPCurve(face->GetSurface()) : nullptr;
    const auto* const wire = static_cast<VyrWire*>(piece->GetDomain(1));
    const VyrMathVector tangent = wire->GetTangentAtEnd(side ? 1 : wire->GetNbCells(), side ? 1 : -1);
    line.Set(GetJunctionVertex(piece, side)->GetMathPoint(), side ? -tangent : tangent);
    VyrCrvParam start, end;
    edge->GetEndParams(start, end);
    // The curve parameter at which the piece ends. A forward edge on side 0 ends at its end
    // parameter; a reversed edge, or the other side, swaps the choice, and both together swap it
    // back.
    from = (orientation > 0) == (side == 0) ? end : start;
  }
  // Whether the way on to the place stays inside the face.
  bool ReachesTo(const VyrMathPoint& place) {
    VyrEdgeCurve* const curve = edge->GetCurve();
    // The place lies beyond the edge, so the curve is widened before its parameter is asked for.
    // It stays widened even if the answer is false.
    curve->Extend(curve->GetMaxLimits());
    // Also stores the parameter in the member that Extend reads, so this method has to succeed
    // before Extend is called.
    if (curve->GetParam(place, to) != 1) return false;
    const auto pieces = VyrFaceTrimmer(face).Trim(pcurve, curve->ConvertParam(from, pcurve).GetParam(),
                                                  curve->ConvertParam(to, pcurve).GetParam());
    // A way that crosses a border is split into several pieces, so exactly one piece with the
    // inside position is accepted.
    return pieces.size() == 1 && pieces[0].position == -1;
  }
  // On the same curve. The first side leads there, the second one comes from there.
  VyrBody* Extend(int side) const {
    VyrGeoFactory* const factory = edge->GetFactory();
    VyrEdgeCurve* const curve = edge->GetCurve();
    VyrBody* const body = factory->CreateBody();
    // The edge is oriented from the piece's end towards the meeting place, whichever way the
    // parameters grow.
    VyrEdge* const extension = body->CreateEdge(curve, from < to ? 1 : -1);
    for (const bool isStart : {true, false}) {
      VyrPointOnEdgeCurve* const point = factory->CreatePointOnEdgeCurve(curve, curve, isStart ? from : to);
      extension->AddBoundingCell(body->CreateVertex(factory->CreateMacroPoint({point})), isStart ? 1 : -1, point);
    }
    VyrWire* const wire = body->CreateWire();
    // For side 1 the edge is taken backwards, so that the wire runs from the meeting place to the
    // piece, as the order of the whole parallel asks.
    wire->AddCell(extension, side ? -1 : 1);
    body->AddDomain(wire, 3);
    return body;
  }

  VyrEdge* edge = nullptr;
  VyrFace* face = nullptr;
  VyrPCurve* pcurve = nullptr;  // null for all other ends
  VyrMathLine line;             // outwards
  VyrCrvParam from, to;
};

}  // namespace

// A short cut for two straight ends in one plane face: both are carried on to the point where
// their lines meet. Nothing has to be cut afterwards, so the extensions go straight into the
// results and no crossing is set. False means that no result was made and the general way remains
// open.
bool VyrExtrapParTangencyTool::MeetOnPlane(Junction& junction) {
  if (!junction.extends[0] || !junction.extends[1]) return false;
  StraightEnd ends[2] = {{junction.pieces[0], 0, GetSupport()}, {junction.pieces[1], 1, GetSupport()}};
  if (!ends[0].pcurve || !ends[1].pcurve || ends[0].face != ends[1].face) return false;
  for (const int side : {0, 1}) {
    if (IsTwisted(junction, side, ComputeExtrapolTangency(junction, side))) return false;
  }
  constexpr double kLeastWay = 10;  // in resolutions
  double ways[2];
  int diagnostic = 0;
  // The ways are parameters on the lines, and the scale turns them into lengths. With a resolution
  // of 0.001 the lines may pass at most 0.00001 apart, and each end must have more than 0.01 to
  // go. A negative way means that the meeting lies behind the end.
  const double distance = ends[0].line.DistanceTo(ends[1].line, ways[0], ways[1], diagnostic);
  if (diagnostic != 1 || distance > junction.resolution / 100) return false;
  const VyrMathPoint place = ends[0].line.Eval(ways[0]);
  // Both sides are tested before either is built, so a refusal on the second side leaves no
  // half-finished result.
  for (const int side : {0, 1}) {
    const bool isAhead = ways[side] * ends[side].line.GetScale() > kLeastWay * junction.resolution;
    if (!isAhead || !ends[side].ReachesTo(place)) return false;
  }
  for (const int side : {0, 1}) {
    VyrBody* const extension = junction.results[side] = ends[side].Extend(side);
    if (junction.IsAtLevel(VyrKroVersionLevel_Parallel_TransfertBouchage))
      TransferClosingMark(junction.silent, junction.pieces[side], side, extension->GetDomain(1));
    if (VyrKroJournalList* const journal = junction.reporting.GetJournal())
      journal->ReportCreation({ends[side].face, ends[side].edge}, GetJunctionEdge(extension, side));
  }
  return true;
}

// Repeats with ever fewer restrictions until something meets. With a limit of 50 and the other
// side still in reserve, the first pass uses 50, the second has no limit and the third carries on
// both sides. After that come the bare pieces, a small gap and at last the border of the support.
bool VyrExtrapParTangencyTool::ExtendPieces(Junction& junction) {
  const bool turnsTwists = junction.IsAtLevel(VyrKroVersionLevel_Parallel_ExtrapolForTwist);
  const bool closesGaps = junction.IsAtLevel(VyrKroVersionLevel_Parallel_SolveGapInExtrapolation);
  while (true) {
    for (const int side : {0, 1}) {
      // What an earlier pass left goes first, also on a side that is not extended in this one.
      junction.DropExtension(side);
      if (!junction.extends[side]) continue;
      const bool isWire = junction.pieces[side]->GetDimension() == 1;
      VyrMathVector tangent = ComputeExtrapolTangency(junction, side);
      // The mark is set here and not cleared in later passes; ReachesBorder reads it to interpret
      // the sign of the way.
      if (isWire && IsTwisted(junction, side, tangent)) junction.twists[side] = 1;
      // A twisted wire is carried on from its end vertex in the computed direction, once the level
      // allows it; below that level the wire's own extrapolation is used. A piece that is not a
      // wire has only the first possibility.
      if (isWire && !(junction.twists[side] && turnsTwists)) {
        ExtrapolWireOnShell(junction, side);
      } else {
        ExtrapFromVertexAndDir(junction, side, junction.GetEnd(side)->GetMathPoint(), tangent);
      }
    }
    VyrBody* const* const pieces = junction.pieces;
    SaveForDebug("ParallelExtrapParTangency_ResultOfExtrap",
                 {GetSupport(), junction.guides[0], junction.guides[1], pieces[0], pieces[1], junction.extensions[0],
                  junction.extensions[1]});
    junction.crossing = junction.Intersect(junction.extensions[0], junction.extensions[1]);
    // A gap that can be closed sets the crossing and drops both extensions, which is why the later
    // attempts are skipped.
    if (!junction.crossing && closesGaps && junction.areConsecutive &&
        CheckGapBetweenWireToExtrap(junction, kBeforeExtensions))
      ConnectPieces(junction);
    // One extension may also run into the other piece itself rather than into its extension.
    if (!junction.crossing) IntersectExtrapolWithParallel(junction);
    if (junction.crossing) return true;
    if (junction.extensionLength > 0) {
      // A negative length lifts the limit and also makes this branch false in the next pass, so
      // the loop comes to an end.
      junction.extensionLength = -1;
    } else if (junction.triesOtherSide) {
      junction.extends[0] = junction.extends[1] = true;
      junction.triesOtherSide = false;
    } else {
      break;
    }
  }
  // The extensions met nothing, so the pieces are tried as they are; they may already cross.
  junction.crossing = junction.Intersect(junction.pieces[0], junction.pieces[1]);
  const bool mayClose =
      junction.areConsecutive || !junction.IsAtLevel(VyrKroVersionLevel_Parallel_SolveGapInExtrapolation2);
  if (!junction.crossing && mayClose && CheckGapBetweenWireToExtrap(junction, kLastChance)) connexionInfo_ = 1;
  // Without any crossing, success is still possible if both tips have reached the border. On
  // failure the extensions stay with the junction and are removed along with it.
  if (!junction.crossing && !ReachesBorder(junction)) return false;
  for (const int side : {0, 1}) {
    // The crossing now belongs to the bare pieces or their gap, so an extension would only mislead
    // the cutting, which prefers extensions to pieces.
    if (junction.crossing) junction.DropExtension(side);
    // A hole may end the other one before the tip.
    if (junction.extensions[side]) TurnAtTip(junction, side);
    junction.results[side] = std::exchange(junction.extensions[side], nullptr);
  }
  return true;
}

// Then the pieces would meet beyond it, and both stay as long as they are. Where the distance jumps, they may run past
// each other instead.
bool VyrExtrapParTangencyTool::ReachesBorder(const Junction& junction) const {
  const std::optional<Meeting> meeting = FindMeeting(junction);
  // A positive way lies ahead of the end; for a twisted side the meaning of the sign is reversed.
  // Without a known meeting neither side counts as ahead.
  const auto isAhead = [&](int side) { return meeting && (meeting->ways[side] > 0) != (junction.twists[side] != 0); };
  if (!junction.isConstant && (!isAhead(0) || !isAhead(1))) return false;
  VyrListPtrVyrCell border;
  VyrTopDomainBoundingCells(GetSupport(), border, 1, GetSupport()->GetDomain(1));
  const auto reaches = [&](int side) {
    return junction.extends[side] &&
           VyrIsOnBorder(GetJunctionVertex(junction.GetRetained(side), side), GetSupport(), border);
  };
  return reaches(0) && reaches(1);
}

// The operator returns a copy of the wire together with its extension, so the piece's wire is
// replaced as well. Pointers to the old wire or its cells must not be kept as the piece's own
// after this call.
void VyrExtrapParTangencyTool::ExtrapolWireOnShell(Junction& junction, int side) {
  VyrBody* const piece = junction.pieces[side];
  VyrDomain* const old = piece->GetDomain(1);
  VyrVertex* const end = junction.GetEnd(side);
  // A closed wire has no open end to carry on.
  if (old->IsClosed()) return;
  // A separate journal collects the operator's reports. It is merged only after success, so a
  // failed attempt leaves nothing of them in the caller's journal.
  const auto journal =
      VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(junction.silent.GetSoftwareConfiguration()));
  VyrTopData data(junction.silent.GetSoftwareConfiguration(), journal.get());
  VyrBody* made = nullptr;
  try {
    const std::unique_ptr<VyrExtrapolOpWireOnShell> op(
        VyrCreateExtrapolOpWireOnShell(junction.factory, &data, piece, GetSupport()));
    if (VyrIsMissing({op.get()})) return;
    op->SetAllowExtrapolTangentBorder(junction.IsAtLevel(VyrKroVersionLevel_Parallel_ExtrapolTangentBorder));
    op->SetJournalFromEdges();
    op->Append(end, junction.extensionLength);
    op->SetNoSelfIntersectionCheck();
    op->SetUseExistingGeometry(1);
    op->Run();
    made = op->GetResult();
  } catch (const VyrError& error) {
    // The error is dropped and the result stays null, which ends below without an extension on
    // this side.
    VyrRemoveLocated(error);  // the other side may do
  }
  const VyrScratch<VyrBody> result(junction.factory, made);
  // A copy of the wire, and the extension unless the wire ends on the border.
  const int count = made ? made->GetNbDomains() : 0;
  // Three or more domains are always an error. A single one, the copy alone, is an error only
  // below the level named here; from that level on it means that there is no extension.
  if (count > 2 || (count == 1 && !junction.IsAtLevel(VyrKroVersionLevel_Parallel_ExtrapNoSol)))
    throw VyrWithReason(VyrTopOpInError(46, "TopOpInParallelExtrapolation"),
                        "a piece cannot be carried on along its tangent, or only in several parts");
  if (count < 2) return;
  if (junction.IsAtLevel(VyrKroVersionLevel_Parallel_TransfertBouchage))
    TransferClosingMark(junction.silent, piece, side, made->GetDomain(2));
  junction.extensions[side] = MakeBodyOf(junction.factory, made->GetDomain(2));
  // Both sides may hold the same wire, for instance when one parallel closes on itself. Each
  // holder has to receive the copy, or the two would no longer share a domain and IsOnePiece would
  // change its answer.
  for (VyrBody* const holder : {junction.pieces[0], junction.pieces[1]}) {
    if (!holder || holder->GetDomain(1) != old) continue;
    holder->RemoveDomain(old);
    holder->AddDomain(made->GetDomain(1), 3);
  }
  // The old wire is removed only with the junction.
  junction.discarded.Append(old);
  if (junction.reporting.GetJournal()) junction.reporting.GetJournal()->InsertJournal(journal.get());
  SaveForDebug("Parallel_ExtrapolWireOnShell", {piece, junction.extensions[side]});
}

void VyrExtrapParTangencyTool::ExtrapFromVertexAndDir(Junction& junction, int side, const VyrMathPoint& from,
                                                      const VyrMathVector& direction) {
  VyrGeoFactory* const factory = junction.factory;
  const VyrScratch<VyrBody> start(factory, MakeBodyAt(factory, from, &junction.silent));
  const std::unique_ptr<VyrExtrapDirOnShell> op(
      VyrCreateExtrapDirOnShell(factory, &junction.silent, start.Get(), &direction, GetSupport()));
  if (!op) return;
  op->SetLength(junction.extensionLength);
  op->Run();
  VyrScratch<VyrBody> extension(factory, op->GetResult(nullptr));
  // Nothing, or a way in several parts, counts as no extension; unlike with a wire, this is no
  // error.
  if (!extension.Get() || extension.Get()->GetNbDomains() != 1) return;
  // The turned copy replaces the operator's result, so both kinds of extension run the same way on
  // a given side and GetFirstEnd holds for either.
  if (side == 0) {  // it ends at the vertex, as the second side needs it
    VyrScratch<VyrBody> turned(factory, factory->CreateBody());
    const std::unique_ptr<VyrTopToolsDuplicateDomains> turn(
        VyrCreateTopToolsDuplicateDomains(extension.Get(), 1, 3, {}, &junction.silent, turned.Get(), 1));
    turn->Run();
    turned.Get()->Completed(1, "Extrapolation parallele tangente", &junction.silent);
    extension.Replace(turned.Keep());
  }
  if (VyrKroJournalList* const journal = junction.reporting.GetJournal()) {
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(extension.Get())) {
      VyrListPtrVyrCell origins;
      edge->GetLyingOnCells(GetSupport(), origins);
      // The edge is reported as coming from the cells of the support that it lies on and from the
      // last edge of the guide on this side.
      origins.Append(GetJunctionEdge(junction.guides[side], side));
      journal->ReportCreation(VyrListPtrVyrGeometry(origins), edge);
    }
  }
  junction.extensions[side] = extension.Keep();
}

// The extension that meets the other piece nearer to its start stays, the other one goes.
void VyrExtrapParTangencyTool::IntersectExtrapolWithParallel(Junction& junction) {
  VyrBody* common[2] = {nullptr, nullptr};
  double ways[2] = {VyrMathInfinite, VyrMathInfinite};
  const double tolerance = junction.factory->GetTolerance().GetLengthTolerance();
  // Where ways are not compared, the first side's crossing wins as soon as there is one.
  const bool comparesWays = GetDistanceTool()->MeasuresInSpace() &&
                            junction.IsAtLevel(VyrKroVersionLevel_ParallelMaintenance_IR081371_R20SP6);
  for (const int side : {0, 1}) {
    // The second side is tried when the first found nothing, or when ways are compared and the
    // first had to go further than the tolerance.
    if (common[0] && (!comparesWays || ways[0] <= tolerance)) break;
    common[side] = junction.Intersect(junction.extensions[side], junction.pieces[1 - side]);
    if (common[side]) ways[side] = GetNearest(common[side], junction.GetEnd(side)->GetMathPoint());
  }
  // Ways of 8 and 3 keep side 1, ways of 3 and 8 keep side 0, and a tie within the tolerance also
  // keeps side 0. If neither side meets anything, the index is 1, the crossing stays null and both
  // extensions remain.
  const int kept = !common[0] || (common[1] && ways[0] - ways[1] > tolerance);
  if (common[kept]) junction.DropExtension(1 - kept);
  junction.crossing = common[kept];
  junction.factory->Remove(common[1 - kept]);
}

// ---- Ends that lie across a small gap

// From there the piece leads straight to its end. The parallel of a whole loop passes that place where it begins, too.
bool VyrExtrapParTangencyTool::IsBesideEnd(const Junction& junction, int side, const VyrMathPoint& place) {
  constexpr double kBent = 2;
  VyrTopData silent(junction.silent);
  const VyrScratch<VyrBody> cut(junction.factory, MakeBodyAt(junction.factory, place, &silent));
  // Measures the stretch between the place and the end: what follows the place on side 0, what
  // precedes it on side 1.
  const double way = ComputeLength(junction.factory, &silent, cut.Get(), junction.pieces[side], side ? 1 : 2);
  // For a straight distance of 3 and a resolution of 0.001, up to 6.001 along the piece is
  // accepted. A loop 100 long that passes the place near its beginning has nearly its whole length
  // to go and is refused.
  return way <= kBent * place.DistanceTo(junction.GetEnd(side)->GetMathPoint()) + junction.resolution;
}

bool VyrExtrapParTangencyTool::CheckGapBetweenWireToExtrap(Junction& junction, GapMode mode) {
  VyrGeoFactory* const factory = junction.factory;
  const VyrTopDistanceTool* const tool = VyrTopDistanceTool::CastToTopDistanceTool(GetDistanceTool());
  int cleaning = 0;
  if (tool) tool->GetCleaningMode(cleaning, nullptr);
  // Guides that meet in a gap of the shell have their parallels end as far apart.
  VyrVertex* const corner = GetJunctionVertex(junction.guides[0], 0);
  const double jump = GetJunctionPlace(junction.guides[0], 0).DistanceTo(GetJunctionPlace(junction.guides[1], 1));
  // The widest of three estimates counts. A guide gap of 0.02, a jump of 0.015 and a shell gap of
  // 0.01 give 0.03; with a resolution of 0.001 the margin below is capped at 0.001, which makes
  // 0.031.
  double tolerance = std::max({junction.guideGap, 2 * jump, VyrGetGapUnder(corner, GetSupport())});
  // A tool that knows the faces and cleans brings its own tolerances. They replace the estimate
  // and get no margin.
  if (tool && tool->KnowsFaces() && cleaning > 0) {
    double compute = 0, clean = 0;
    tool->GetComputeParallelTolerance(compute);
    tool->GetCleanOutputWireTolerance(clean);
    tolerance = compute + clean;
  } else if (tolerance > junction.resolution) {
    tolerance += std::min(0.1 * tolerance, junction.resolution);
  }
  // Within the resolution there is no gap to bridge, and the ordinary intersection is enough.
  if (tolerance <= junction.resolution) return false;

  // The band test demands in addition that the end lie at the right distance from the other guide.
  const bool asksBand = mode == kLastChance || (tool && tool->MeasuresInSpace() && cleaning > 0);
  const VyrMathPoint ends[2] = {junction.GetEnd(0)->GetMathPoint(), junction.GetEnd(1)->GetMathPoint()};
  double best = VyrMathInfinite;
  for (const int side : {0, 1}) {
    const VyrScratch<VyrBody> end(factory, MakeVertexBody(factory, junction.GetEnd(side)));
    const std::unique_ptr<VyrDistanceMinBodyBody> measure(
        VyrCreateDistanceMinTopo(factory, &junction.silent, end.Get(), junction.pieces[1 - side], VyrSkillAdvanced));
    if (!measure) continue;
    measure->SetPointComputationMode(1);
    measure->Run();
    VyrPoint *own = nullptr, *onOther = nullptr;
    measure->GetPoints(own, onOther);
    // Takes hold of both points at once, so they are released on each of the ways out of this
    // pass.
    const VyrScratch<VyrPoint> held[] = {{factory, own}, {factory, onOther}};
    if (!onOther || measure->GetDistance() > tolerance || !IsBesideEnd(junction, 1 - side, onOther->GetMathPoint()))
      continue;
    if (asksBand) {
      // An end that closes the parallel lies at the other guide's distance.
      double offset = -1, distance = 0;
      ComputeInMatter(junction.guides[1 - side], junction.mappings[1 - side], end.Get(), offset, distance);
      // No offset was found in the band, so the straight distance to the other guide's end is
      // compared with the junction's distance.
      if (offset < 0) offset = junction.distance, distance = ends[side].DistanceTo(junction.guideEnds[1 - side]);
      const double miss = std::abs(offset - distance);
      // Both ends may qualify: with the band test the smaller miss wins, without it the later side
      // replaces the earlier one.
      if (miss > tolerance || miss >= best) continue;
      best = miss;
    }
    junction.DropGap();
    // This side is cut at its own end and the other one at the nearest point on it, so each cut
    // lies on its own wire even though the two places differ.
    junction.gapBodies[side] = MakeBodyAt(factory, ends[side], &junction.silent);
    junction.gapBodies[1 - side] = MakeBodyAt(factory, onOther->GetMathPoint(), &junction.silent);
    factory->Remove(junction.crossing);
    junction.crossing = MakeBodyAt(factory, onOther->GetMathPoint(), &junction.silent);
  }
  if (!junction.crossing) return false;
  // Across the gap the pieces themselves are joined, so GetRetained has to return them and not
  // their extensions.
  for (const int side : {0, 1}) junction.DropExtension(side);
  return true;
}

// Called once a gap has been bridged: it notes the connection and ends the extending of both
// sides.
void VyrExtrapParTangencyTool::ConnectPieces(Junction& junction) {
  connexionInfo_ = 1;
  junction.extends[0] = junction.extends[1] = false;
}

// ---- Cutting back

VyrMathPoint VyrExtrapParTangencyTool::Junction::FindShortestWay() const {
  VyrMathPoint best;
  double least = VyrMathInfinite;
  for (const VyrVertex* const vertex : VyrCellsOf<VyrVertex>(crossing)) {
    const VyrMathPoint place = vertex->GetMathPoint();
    const double way = place.DistanceTo(GetEnd(0)->GetMathPoint()) + place.DistanceTo(GetEnd(1)->GetMathPoint());
    // A later vertex must be shorter by more than the resolution. At 0.001, ways of 12 and 11.9995
    // keep the first, so rounding does not decide between equal crossings.
    if (way >= least - resolution) continue;
    best = place;
    least = way;
  }
  return best;
}

// Cuts both sides at one meeting place chosen from the crossing. Extensions end up in the results,
// while pieces are replaced in the caller's array.
void VyrExtrapParTangencyTool::RelimitateExtrapolation(Junction& junction) {
  VyrGeoFactory* const factory = junction.factory;
  VyrKroJournalList* const journal = junction.reporting.GetJournal();
  VyrBody* first = nullptr;
  SearchFirstSolution(factory, &junction.silent, junction.crossing, junction.GetRetained(0), junction.GetRetained(1),
                      junction.GetFirstEnd(0), junction.GetFirstEnd(1), first);
  // Nearly straight extensions lie on each other for a while: each meets the other's start first, and both may part
  // anywhere between.
  if (!first) first = MakeBodyAt(factory, junction.FindShortestWay(), &junction.silent);
  const VyrScratch<VyrBody> place(factory, first);
  // The place has been taken from the crossing by now; FindShortestWay could not run after this.
  factory->Remove(junction.crossing, 1, journal);
  junction.crossing = nullptr;

  for (const int side : {0, 1}) {
    VyrBody* const target = junction.GetRetained(side);
    const VyrScratch<VyrBody> own(factory, MakePlaceOn(target, first, junction.silent));
    // A cut prepared for a gap comes first, then a point of a split vertex that lies nearer to
    // this wire, then the common place.
    VyrBody* const cut = junction.gapBodies[side] ? junction.gapBodies[side] : own.Get() ? own.Get() : first;
    const bool isExtension = junction.extensions[side] != nullptr;
    // The first side keeps what comes before the cut, the second one what comes after it.
    const double kept = ComputeLength(factory, &junction.silent, cut, target, side ? 2 : 1);
    const double lost = ComputeLength(factory, &junction.silent, cut, target, side ? 1 : 2);
    // Either nothing would remain, or a piece already ends at the cut. In both cases the side is
    // left as it is; an unused extension stays in its member and goes with the junction.
    if (kept < junction.resolution || (lost < junction.resolution && !isExtension)) {
      if (junction.IsAtLevel(VyrKroVersionLevel_Parallel_ExtrapWithMacroPoint)) TestConnexion(junction, side, cut);
      continue;
    }
    // Only extensions get here: the cut lies at the tip, so the whole extension is the result.
    if (lost < junction.resolution) {
      junction.results[side] = std::exchange(junction.extensions[side], nullptr);
      continue;
    }
    VyrBody* const rest =
        CutPiece(factory, &junction.reporting, target, cut, side ? POSITIVE_POSITIVE_SIDE : NEGATIVE_NEGATIVE_SIDE);
    if (isExtension) {
      // The uncut extension stays in its member and is removed with the junction; only the rest is
      // passed on.
      junction.results[side] = rest;
    } else if (rest) {
      // Both entries may point to the same body, so each is redirected before the target is
      // removed.
      for (const int k : {1 - side, side}) {
        if (junction.pieces[k] == target) junction.pieces[k] = rest;
      }
      factory->Remove(target);
    }
  }
}

// The piece ends where the other one goes on.
void VyrExtrapParTangencyTool::TestConnexion(const Junction& junction, int side, const VyrBody* place) {
  const double distance = GetNearest(place, junction.GetEnd(side)->GetMathPoint());
  VyrKroOutput::GetOut() << "distance entre le vtx extr du parallele et le pt de contact=" << distance << "\n";
  if (distance <= junction.resolution) connexionInfo_ = 1;
}

bool VyrExtrapParTangencyTool::SolveDegeneratedSituation(Junction& junction) {
  VyrGeoFactory* const factory = junction.factory;
  const double gap = junction.GetEnd(0)->GetMathPoint().DistanceTo(junction.GetEnd(1)->GetMathPoint());
  if (gap <= junction.resolution || gap >= 3 * junction.resolution) return false;
  const double step = 1.25 * junction.resolution;
  const auto journal =
      VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(junction.silent.GetSoftwareConfiguration()));
  VyrTopData data(junction.silent.GetSoftwareConfiguration(), journal.get());
  bool isShorter = false;
  for (const int side : {0, 1}) {
    VyrBody*& piece = junction.pieces[side];
    const auto* const wire = VyrAs<VyrWire>(piece->GetDomain(1));
    // The last edge has to be longer than the step, so the cut stays inside it and no edge
    // vanishes.
    if (!wire || GetJunctionEdge(piece, side)->GetLength() <= step) continue;
    double length = 0;
    for (int i = 1; i <= wire->GetNbCells(); ++i) length += static_cast<VyrEdge*>(wire->GetCell(i))->GetLength();
    const VyrScratch<VyrBody> cut(
        factory, MakeBodyAt(factory, EvalAlongWire(*wire, side ? step : length - step), &junction.silent));
    VyrVertex* const vertex = GetJunctionVertex(cut.Get(), 0);
    // The cutting vertex is only a helper. Reported as created and deleted at once, it leaves the
    // journal balanced.
    journal->ReportCreation({}, vertex);
    journal->ReportDeletion({vertex});
    VyrBody* const rest =
        CutPiece(factory, &data, piece, cut.Get(), side ? POSITIVE_POSITIVE_SIDE : NEGATIVE_NEGATIVE_SIDE);
    if (!rest) continue;
    // The entry is a reference into the caller's array, so the shortened piece takes the place of
    // the removed one there.
    factory->Remove(piece);
    piece = rest;
    isShorter = true;
  }
  if (isShorter && junction.reporting.GetJournal()) junction.reporting.GetJournal()->InsertJournal(journal.get());
  return isShorter;
}
