/*
 * Takes a stretch of edges out of a wire and lets its two neighbours meet directly, or drops the
 * stretch at an open end. Make first looks for a cut on the neighbours, where their curves meet or
 * else where an outer vertex of the stretch lies near the neighbour across it. It then gathers the
 * untouched edges and the shortened neighbours as pieces, assembles them and checks the number of
 * edges. The cuts, tolerance_, deleted_ and nbRemoved_ are handed from step to step as members, so
 * the steps must keep their order. Two free functions judge a single edge by its neighbours.
 */
#include "TwistBridge.h"

#include <algorithm>

#include "PrimitiveFactories.h"
#include "SplitFactories.h"
#include "VyrBody.h"
#include "VyrCreateTopAssemble.h"
#include "VyrCrvLimits.h"
#include "VyrDistanceMinPtCrv.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrGeoFactory.h"
#include "VyrHybAssemble.h"
#include "VyrHybSplit.h"
#include "VyrIntersectionEdgeCrvEdgeCrv.h"
#include "VyrIsAtLevel.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrTopOperator.h"
#include "VyrTryConfusionCrvCrv.h"
#include "VyrVertex.h"
#include "VyrWire.h"

TwistBridge::TwistBridge(const Options& options, VyrDomain* wire, int first, int last)
    : options_(options),
      factory_(options.op->GetFactory()),
      configuration_(options.op->GetSoftwareConfiguration()),
      wire_(wire),
      first_(first),
      last_(last),
      before_(GetNeighbour(first - 1)),
      after_(GetNeighbour(last + 1)),
      tolerance_(factory_->GetResolution()) {}

// The split and the journal work with the cuts, so these stay until the bridge itself goes, also
// after a failed Make.
TwistBridge::~TwistBridge() {
  RemoveCuts();
}

// Positions count from 1. On a closed wire they wrap: with 8 edges, 0 gives (0 - 1 + 8) % 8 + 1 =
// 8, and 9 gives 1. On an open wire a position beyond the ends is kept, and an empty edge there
// tells the other methods that the stretch reaches the end.
TwistBridge::Neighbour TwistBridge::GetNeighbour(int position) const {
  const int count = wire_->GetNbCells();
  Neighbour one;
  one.position = wire_->IsClosed() ? (position - 1 + count) % count + 1 : position;
  one.edge = static_cast<VyrEdge*>(wire_->GetCell(one.position, &one.orientation));
  if (one.edge) one.edge->GetEndPoints(one.ends[0], one.ends[1]);
  return one;
}

VyrBody* TwistBridge::Make(VyrKroJournalList* journal) {
  // On a closed wire both neighbours may be the same edge, which cannot be cut as two.
  if ((!before_.edge && !after_.edge) || before_.edge == after_.edge || !FindCuts()) return nullptr;
  // What it tells counts only when the bridge is accepted.
  const auto own = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(configuration_));
  VyrTopData data(configuration_,
                  VyrIsAtLevel(configuration_, VyrKroVersionLevel_Parallel_Journal_UnknownCells) ? own.get() : journal);
  const int count = wire_->GetNbCells();
  // AddRest adds one for each neighbour that vanishes. With edges 4 to 5 of 10 taken out 8 must be
  // left, or 7 if edge 3 goes, too.
  nbRemoved_ = last_ - first_ + 1;
  Pieces pieces;
  if (before_.edge && after_.edge && after_.position < before_.position) {
    // The stretch holds the start of a closed wire.
    AddRest(pieces, after_, data);
    // With edges 1 to 2 of 10 taken out, after_ is 3 and before_ is 10, and 4 to 9 lie between
    // them in one run.
    AddPiece(pieces, after_.position + 1, before_.position - 1);
    AddRest(pieces, before_, data);
  } else {
    // A missing neighbour stands at 0 or at count + 1, so the range beyond it is empty.
    AddPiece(pieces, 1, before_.position - 1);
    AddRest(pieces, before_, data);
    AddRest(pieces, after_, data);
    AddPiece(pieces, after_.position + 1, count);
  }
  VyrScratch<VyrBody> bridged(factory_, Join(pieces, data));
  // A result of several wires counts as 0 edges, so a bridge that falls apart is turned down like
  // one with a wrong number of edges.
  const int left = bridged.Get() && bridged.Get()->GetNbDomains() == 1 ? bridged.Get()->GetDomain(1)->GetNbCells() : 0;
  if (left == 0 || left != count - nbRemoved_) {
    VyrKroOutput::GetOut() << "Parallel:ComputeBodyWithoutTwist:on a retire plus d'edge que de twist!!\n";
    return nullptr;
  }
  if (options_.isCleaned) bridged.Get()->Freeze(options_.op);
  if (journal) {
    const auto* const wire = static_cast<VyrWire*>(wire_);
    for (int i = last_; i >= first_; --i) deleted_.Append(wire_->GetCell(i));
    // Vertex i - 1 starts edge i. At an open end no neighbour holds the outer vertex of the
    // stretch, so it goes along with the edges.
    if (!before_.edge) deleted_.Append(wire->GetVertex(first_ - 1));
    if (!after_.edge) deleted_.Append(wire->GetVertex(last_));
    own->ReportDeletion(deleted_);
    journal->InsertJournal(own.get());
  }
  return bridged.Keep();
}

// ---- Where the neighbours are cut

// An end of the edge stays.
void TwistBridge::RemoveCuts() {
  for (Neighbour* const one : {&before_, &after_}) {
    if (one->cut && one->cut != one->ends[0] && one->cut != one->ends[1]) factory_->Remove(one->cut);
    // Cleared so that a later call, such as that of the destructor, does not remove the point
    // twice.
    one->cut = nullptr;
  }
}

// Between two neighbours the ends are tried only if the curves do not meet at all, which is the
// empty optional. False is final: there were several meetings, or an overlap gave no points. An
// error counts the same.
bool TwistBridge::FindCuts() {
  if (before_.edge && after_.edge) {
    try {
      if (const std::optional<bool> isCut = CutWhereCurvesMeet()) return *isCut;
    } catch (const VyrError&) {
      return false;
    }
  }
  return CutNearEnds();
}

std::optional<bool> TwistBridge::CutWhereCurvesMeet() {
  const double resolution = factory_->GetResolution();
  VyrIntersectionEdgeCrvEdgeCrv meeting(factory_, configuration_, before_.edge->GetCurve(), before_.ends[0],
                                        before_.ends[1], after_.edge->GetCurve(), after_.ends[0], after_.ends[1]);
  meeting.SetReconvergence(1);
  meeting.Run();
  const int points = meeting.GetNumberOfPoints(), curves = meeting.GetNumberOfCurves();
  if (points + curves == 0) return std::nullopt;
  if (points + curves > 1) return false;
  if (curves == 1) {
    meeting.BeginningCurve();
    meeting.GetBestConfusionPoint(before_.cut, after_.cut);
    if (before_.cut && after_.cut && before_.cut->GetMathPoint().DistanceTo(after_.cut->GetMathPoint()) > resolution &&
        VyrIsAtLevel(configuration_, VyrKroVersionLevel_Parallel_InputClean)) {
      // The pointers are about to be filled anew, so the first pair must be removed before.
      RemoveCuts();
      meeting.GetFirstConfusionPoint(before_.cut, after_.cut);
    }
    return before_.cut && after_.cut;
  }
  meeting.BeginningPoint();
  before_.cut = meeting.GetPointOnEdgeCurve(1);
  after_.cut = meeting.GetPointOnEdgeCurve(2);
  const auto isAtEnd = [&](const Neighbour& one) {
    return std::any_of(one.ends, one.ends + 2, [&](const VyrPointOnEdgeCurve* end) {
      return end && end->GetMathPoint().DistanceTo(one.cut->GetMathPoint()) < resolution;
    });
  };
  // Where the edges meet end to end, the two points may still be apart. Join has to close that
  // distance, so its tolerance grows to it.
  if (isAtEnd(before_) && isAtEnd(after_))
    tolerance_ = std::max(tolerance_, before_.cut->GetMathPoint().DistanceTo(after_.cut->GetMathPoint()));
  return true;
}

bool TwistBridge::CutNearEnds() {
  const double resolution = factory_->GetResolution();
  const bool isAtExtremity =
      (!before_.edge || !after_.edge) &&
      (options_.extrapolationKind == VyrExtrapolCorner || options_.extrapolationKind == VyrExtrapolThickWireCorner) &&
      VyrIsAtLevel(configuration_, VyrKroVersionLevel_Parallel_TwistExtrForRoundExtrap);
  // Up to this distance an outer vertex counts as near. What is left of it after the loop is the
  // tolerance for Join.
  tolerance_ = isAtExtremity ? resolution : 3 * resolution;
  if (before_.edge && after_.edge) tolerance_ = std::max(tolerance_, options_.cleaningTolerance);

  const auto* const wire = static_cast<VyrWire*>(wire_);
  const VyrMathPoint outerPoints[2] = {wire->GetVertex(first_ - 1)->GetMathPoint(),
                                       wire->GetVertex(last_)->GetMathPoint()};
  Neighbour* const both[2] = {&before_, &after_};
  // The neighbour's end beside the stretch.
  const auto getNearEnd = [](const Neighbour& one, int side) { return one.ends[(one.orientation > 0) != (side == 1)]; };
  areApart_ = true;
  for (int side = 0; side < 2; ++side) {
    Neighbour &own = *both[side], &other = *both[1 - side];
    if (!other.edge) continue;
    const std::unique_ptr<VyrDistanceMinPtCrv> nearest(VyrCreateDistanceMinLim(
        factory_, configuration_, outerPoints[side], other.edge->GetCurve(), other.edge->GetLimits(), VyrSkillBasic));
    const double distance = nearest->GetDistance();
    if (distance >= tolerance_) continue;
    // The second side replaces the first only if it is about as near. With a resolution of 0.001
    // and a tolerance of 0.01, a distance of 0.004 leaves 0.0044: then 0.003 wins, but 0.005 does
    // not.
    if (1.1 * distance < tolerance_) tolerance_ = std::max(resolution, 1.1 * distance);
    RemoveCuts();
    if (own.edge) {
      // The own neighbour stays whole and the other one is cut at the foot of the vertex. The near
      // end of a forward edge is ends[1] before the stretch and ends[0] after it; a reversed edge
      // swaps them.
      own.cut = getNearEnd(own, side);
      VyrEdgeCurve* const curve = other.edge->GetCurve();
      other.cut = factory_->CreatePointOnEdgeCurve(curve, curve, nearest->GetCurveParam());
    } else {
      // At an open end the stretch comes back to its only neighbour, which keeps its full length.
      other.cut = getNearEnd(other, 1 - side);
    }
    areApart_ = false;
    // Without this level the first side that is near enough decides.
    if (!VyrIsAtLevel(configuration_, VyrKroVersionLevel_Parallel_ZStabilization)) break;
  }
  return !areApart_;
}

// ---- The rest of the wire

VyrBody* TwistBridge::MakePiece(int first, int last) const {
  VyrBody* const body = factory_->CreateBody();
  VyrWire* const part = body->CreateWire();
  for (int i = first; i <= last; ++i) {
    // A piece runs the way the wire does, whatever the direction of its edges. AddRest relies on
    // that when it picks the side of the split.
    short orientation = 1;
    VyrCell* const edge = wire_->GetCell(i, &orientation);
    part->AddCell(edge, orientation);
  }
  body->AddDomain(part, 3);
  return body;
}

void TwistBridge::AddPiece(Pieces& pieces, int first, int last) const {
  if (first <= last) pieces.emplace_back(factory_, MakePiece(first, last));
}

void TwistBridge::AddRest(Pieces& pieces, const Neighbour& one, VyrTopData& data) {
  if (!one.edge) return;
  // The far end is the one away from the stretch: ends[0] of a forward edge before it or of a
  // reversed one after it.
  const bool isBefore = &one == &before_, startsFar = isBefore == (one.orientation > 0);
  const VyrPointOnEdgeCurve *const far = one.ends[startsFar ? 0 : 1], *const near = one.ends[startsFar ? 1 : 0];
  const auto isCutAt = [&](const VyrPointOnEdgeCurve* end) {
    return end && one.cut->GetMathPoint().DistanceTo(end->GetMathPoint()) <= factory_->GetResolution();
  };
  if (one.cut && !isCutAt(far) && isCutAt(near)) return AddPiece(pieces, one.position, one.position);
  deleted_.Append(one.edge);
  // Nothing is left of an edge cut at its far end. One so short that both ends lie at the cut goes
  // as well.
  if (!one.cut || isCutAt(far)) {
    ++nbRemoved_;
    return;
  }
  const VyrScratch<VyrBody> whole(factory_, MakePiece(one.position, one.position));
  VyrTopData silent(configuration_);
  const VyrScratch<VyrBody> point(factory_, VyrCreateVertex(factory_, &silent, one.cut));
  const std::unique_ptr<VyrHybSplit> split(VyrCreateTopSplitWire(
      factory_, &data, whole.Get(), point.Get(), isBefore ? NEGATIVE_NEGATIVE_SIDE : POSITIVE_POSITIVE_SIDE));
  split->Run();
  VyrBody* const rest = split->GetResult();
  // This loss is not counted in nbRemoved_, so the check in Make finds an edge too few.
  if (!rest) return;
  pieces.emplace_back(factory_, rest);
  auto* const vertex = static_cast<VyrVertex*>(point.Get()->GetDomain(1)->GetCell(1));
  VyrVertex *first = nullptr, *last = nullptr;
  rest->GetDomain(1)->GetExtremities(first, last);
  // The vertex was made without a journal. Where the rest does not end in it, its creation is told
  // here, since Make reports its deletion.
  if (data.GetJournal() && vertex != first && vertex != last) data.GetJournal()->ReportCreation({}, vertex);
  deleted_.Append(vertex);
}

VyrBody* TwistBridge::Join(Pieces& pieces, VyrTopData& data) const {
  if (pieces.size() < 2) return pieces.empty() ? nullptr : pieces.front().Keep();
  VyrListPtrVyrBody bodies;
  for (const VyrScratch<VyrBody>& piece : pieces) bodies.Append(piece.Get());
  const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory_, &data, &bodies));
  if (!join) return nullptr;
  if (tolerance_ > factory_->GetResolution()) join->SetTolerance(tolerance_);
  if (options_.isCleaned) join->SetCheckReport(0);
  // Make freezes the body later, once it is accepted.
  join->SetFreezeMode(VyrBodyFreezeOff);
  join->Run();
  return join->GetResult();
}

// ---- Twists in models of older levels

bool LiesAlongNeighbour(const VyrDomain& wire, int position, VyrSoftwareConfiguration* configuration) {
  const int count = wire.GetNbCells();
  const auto getEdge = [&](int at) {
    return static_cast<VyrEdge*>(wire.GetCell(wire.IsClosed() ? (at - 1 + count) % count + 1 : at));
  };
  VyrEdge *const edge = getEdge(position), *const neighbours[2] = {getEdge(position - 1), getEdge(position + 1)};
  if (!neighbours[0] || !neighbours[1]) return false;
  VyrGeoFactory* const factory = edge->GetFactory();
  const double resolution = factory->GetResolution();
  return std::any_of(neighbours, neighbours + 2, [&](VyrEdge* neighbour) {
    const std::unique_ptr<VyrTryConfusionCrvCrv> common(
        VyrCreateTryConfusionCrvCrv(factory, configuration, edge->GetCurve(), edge->GetLimits(), neighbour->GetCurve(),
                                    neighbour->GetLimits(), resolution));
    common->Run();
    // BeginningConfusion stands before the first overlap, hence the step by NextConfusion. The
    // overlap must cover the whole edge: of an edge from 0 to 5, one from 0 to 3 is not enough.
    if (common->GetNumberOfConfusions() != 1) return false;
    common->BeginningConfusion();
    common->NextConfusion();
    VyrCrvParam low, high;
    common->GetConfusionLimits(edge->GetCurve(), low, high);
    return VyrCrvLimits(low, high).IsContaining(edge->GetLimits(), resolution);
  });
}

// Looks at the joints on both sides of the edge; an end of the wire counts as smooth. A turn below
// a right angle is enough: for unit tangents 80 degrees give about 0.17, which passes, and 100
// degrees about -0.17, which does not.
bool GoesOnSmoothly(const VyrWire& wire, int position) {
  const auto isSmoothAfter = [&](int edge) {
    return edge < 1 || edge == wire.GetNbCells() ||
           wire.GetTangentAtEnd(edge, -1) * wire.GetTangentAtEnd(edge + 1, 1) >= wire.GetTolerance().GetResolution();
  };
  return isSmoothAfter(position - 1) && isSmoothAfter(position);
}
