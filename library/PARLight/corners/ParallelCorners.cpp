#include "ParallelCorners.h"

#include <algorithm>

#include "AssWire.h"
#include "CreateExtrapolParallelTool.h"
#include "GapBridges.h"
#include "GuideEnds.h"
#include "HybridFactories.h"
#include "LayDownForParallel.h"
#include "ParallelChecks.h"
#include "ParallelCleaning.h"
#include "ParallelFilters.h"
#include "ParallelImages.h"
#include "ParallelJunction.h"
#include "ParallelTwists.h"
#include "PlaceOnWire.h"
#include "TwistBridge.h"
#include "UnwoundArc.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCompositeLaw.h"
#include "VyrDistanceMinBodyBody.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrExtrapolParallelTool2.h"
#include "VyrExtremityCode.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHybIntersect.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrLayDownOperator.h"
#include "VyrParallelRun.h"
#include "VyrRemoveLocated.h"
#include "VyrScratch.h"
#include "VyrShellGaps.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopDistanceTool.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

// Scratch bodies of one wire each. The tools may replace one, and the old one has then left the factory.
struct WireBodies {
  explicit WireBodies(VyrGeoFactory* f) : factory(f) {}
  ~WireBodies() {
    for (VyrBody* const body : bodies) {
      if (body) factory->Remove(body);
    }
  }
  WireBodies(const WireBodies&) = delete;
  WireBodies& operator=(const WireBodies&) = delete;

  VyrBody*& Add(VyrDomain* wire) {
    bodies.push_back(factory->CreateBody());
    bodies.back()->AddDomain(wire, 3);
    return bodies.back();
  }

  VyrGeoFactory* factory;
  std::vector<VyrBody*> bodies;
};

// The code leaves its place, for the last one when the wire has a successor.
void MoveCode(std::vector<int>& codes, int position, bool keeps) {
  const auto at = codes.begin() + position - 1;
  std::rotate(at, at + 1, codes.end());
  if (!keeps) codes.pop_back();
}

// A wire goes, and another one, or none, comes last in its place. Codes and positions follow.
void ReplaceWire(VyrG1Parallel& parallel, int position, VyrDomain* wire) {
  VyrDomain* const old = parallel.raw->GetDomain(position);
  if (wire == old) {
    parallel.raw->RemoveDomain(old);
    parallel.raw->AddDomain(wire, 3);
  } else {
    if (wire) parallel.raw->AddDomain(wire, 3);
    parallel.raw->RemoveDomain(old, 1);
  }
  MoveCode(parallel.startCodes, position, wire != nullptr);
  MoveCode(parallel.endCodes, position, wire != nullptr);
  const int last = parallel.raw->GetNbDomains();
  for (int* const index : {&parallel.start, &parallel.end}) {
    const int sign = *index < 0 ? -1 : 1, at = std::abs(*index);
    if (at == position) {
      *index = wire ? sign * last : 0;
    } else if (at > position) {
      *index -= sign;
    }
  }
}

int FindWire(const VyrG1Parallel& parallel, const VyrDomain* wire) {
  for (int i = parallel.raw->GetNbDomains(); i >= 1; --i) {
    if (parallel.raw->GetDomain(i) == wire) return i;
  }
  return 0;
}

bool AreApart(const VyrParallelRun& run, VyrBody* first, VyrBody* second) {
  VyrTopData silent(run.configuration);
  const std::unique_ptr<VyrDistanceMinBodyBody> measure(
      VyrCreateDistanceMinTopo(run.factory, &silent, first, second, VyrSkillBasic));
  return !measure || measure->GetDistance() > run.resolution;
}

// Whether the pieces of a corner, with what fills it, lead to one another.
bool Meet(const VyrParallelRun& run, VyrBody* const (&fillings)[2], const std::vector<VyrBody*>& pieces) {
  const auto getEnd = [&](int side) {
    return GetJunctionVertex(fillings[side] ? fillings[side] : pieces[side], side)->GetMathPoint();
  };
  return getEnd(0).DistanceTo(getEnd(1)) <= run.resolution;
}

// Of one of two pieces that would cross or turn beyond the border: they end there, perhaps only within the resolution.
int GetCodeOfEnd(const VyrParallelRun& run, VyrBody* support, const VyrBody* piece, int side) {
  const VyrScratch<VyrBody> end(run.factory, MakeVertexBody(run.factory, GetJunctionVertex(piece, side)));
  VyrDomain* const vertex = end.Get()->GetDomain(1);
  return VyrCheckExtremitiesOnDomain(vertex, vertex, support) ? VyrExtremityOnBorder : VyrExtremityCut;
}

// Where the first piece may go on as the second: it turns there to the side of the parallel. Where it turns away the
// second leads to the first.
bool HaveCorner(const VyrParallelRun& run, VyrBody* support, VyrBody* first, VyrBody* second) {
  VyrTopData silent(run.configuration);
  const std::unique_ptr<VyrHybIntersect> op(VyrCreateTopIntersect(run.factory, &silent, first, second));
  op->Run();
  const VyrScratch<VyrBody> common(run.factory, op->GetResult());
  const VyrListPtrVyrVertex places = common.Get() ? VyrCellsOf<VyrVertex>(common.Get()) : VyrListPtrVyrVertex();
  return std::any_of(places.begin(), places.end(), [&](VyrVertex* place) {
    const PlaceOnWire on[2] = {FindPlaceOnWire(place, first), FindPlaceOnWire(place, second)};
    if (!on[0].edge || !on[1].edge || on[0].at.IsUnset() || on[1].at.IsUnset()) return true;
    const VyrMathVector normal = EvalShellNormal(run.factory, &silent, support, place);
    return (on[0].GetTangent() ^ on[1].GetTangent()) * normal * run.side >= 0;
  });
}

// The wire of a piece, to go on; null where it shrank to a vertex. What an earlier junction has made is finished: a
// copy takes its place.
VyrWire* OpenWire(const VyrParallelRun& run, VyrBody*& piece) {
  auto* const wire = VyrAs<VyrWire>(piece->GetDomain(1));
  if (!wire || !wire->IsFrozen()) return wire;
  VyrTopData data(run.configuration, run.journal.get());
  VyrUnfinishedBody copy(run.factory);
  const std::unique_ptr<VyrSmartBodyDuplicator> copier(copy.Get()->CreateSmartDuplicator(piece, &data));
  copier->SetFullDuplication(1);
  copier->Run();
  run.factory->Remove(piece);
  piece = copy.Keep();
  return static_cast<VyrWire*>(piece->GetDomain(1));
}

// Where the guide jumps over a gap its parallels end about as far apart, also where the shell has no gap under them:
// there the first one goes on to the next. The answer is how far apart they may end to meet all the same; 0 when they
// do not.
double JoinOverJump(const VyrParallelRun& run, VyrBody* shell, const VyrBody* const (&guides)[2],
                    std::vector<VyrBody*>& pieces) {
  constexpr double kFarthest = 3;  // in jumps of the guide
  const double jump = GetJunctionPlace(guides[0], 0).DistanceTo(GetJunctionPlace(guides[1], 1));
  if (jump <= run.resolution ||
      GetJunctionPlace(pieces[0], 0).DistanceTo(GetJunctionPlace(pieces[1], 1)) >= kFarthest * jump) {
    return 0;
  }
  VyrWire* const wire = OpenWire(run, pieces[0]);
  const auto* const next = VyrAs<VyrWire>(pieces[1]->GetDomain(1));
  if (wire && next) GapBridges(run.factory, shell, run.journal.get()).LeadOn(pieces[0], wire, next);
  return kFarthest * jump;
}

// Guides that turn where they jump over a gap would meet in it: as far as they are short of that their parallels go on.
void LeadToCorner(const VyrParallelRun& run, VyrBody* shell, const VyrBody* const (&guides)[2],
                  std::vector<VyrBody*>& pieces) {
  const GuideEnd ends[2] = {{guides[0], 0}, {guides[1], 1}};
  if (!ends[0].isFound || !ends[1].isFound || ends[0].place.DistanceTo(ends[1].place) <= run.resolution) return;
  const std::optional<VyrMathPoint> corner = FindCorner(ends);
  if (!corner) return;
  const GapBridges bridges(run.factory, shell, run.journal.get());
  for (const int k : {0, 1}) {
    const double ahead = (*corner - ends[k].place) * ends[k].tangent;
    VyrWire* const wire = (k ? -ahead : ahead) > 0 ? OpenWire(run, pieces[k]) : nullptr;
    if (!wire) continue;
    bridges.Extend(pieces[k], wire, k == 1, GetJunctionPlace(pieces[k], k) + ends[k].tangent * ahead);
  }
}

// Parallels at two distances need not meet.
bool HasJump(VyrParallelRun& run, const VyrG1Parallel& from, const VyrG1Parallel& to) {
  const double distances[2] = {EvalDistanceAtEnd(*run.law, run.GetMappings(from), from.guide->GetDomain(1), 0),
                               EvalDistanceAtEnd(*run.law, run.GetMappings(to), to.guide->GetDomain(1), 1)};
  return std::abs(distances[0] - distances[1]) > run.resolution;
}

// Straight ways from the corner end at the foot of a wall that leads round a boss. What lies behind is as far away
// along the foot. Fills the junction from the piece that ends straight ahead of the corner.
bool FillBehindFoot(const VyrParallelRun& run, VyrBody* shell, const VyrBody* const (&guides)[2],
                    const std::vector<VyrBody*>& pieces, VyrBody* (&fillings)[2]) {
  const double distance = std::abs(run.leastDistance);
  const VyrMathPoint corner = GetJunctionPlace(guides[0], 0);
  if (run.Varies() || !AreApart(run, pieces[0], pieces[1])) return false;
  for (const int side : {0, 1}) {
    VyrVertex* const end = GetJunctionVertex(pieces[side], side);
    VyrMathVector ahead = end->GetMathPoint() - corner;
    VyrListPtrVyrCell carriers;
    end->GetLyingOnCells(shell, carriers);
    auto* const face = carriers.Size() == 1 ? VyrAs<VyrFace>(carriers[1]) : nullptr;
    if (!face || std::abs(ahead.Normalize() - distance) > 2 * run.resolution) continue;
    VyrTopData silent(run.configuration);
    fillings[side] = UnwoundArc{face, corner, ahead, distance}.Make(shell, silent, side == 1);
    if (!fillings[side]) continue;
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(fillings[side])) {
      if (run.journal)
        run.journal->ReportCreation({face, GetJunctionEdge(guides[0], 0), GetJunctionEdge(guides[1], 1)}, edge);
    }
    return true;
  }
  return false;
}

// Where the distance varies or the shell has a gap, the parallels may end short of each other inside a corner too. No
// arc fits there.
bool EndShortOfCorner(const VyrParallelRun& run, VyrBody* shell, const VyrBody* guide,
                      const std::vector<VyrBody*>& pieces) {
  return (run.Varies() || VyrGetGapUnder(GetJunctionVertex(guide, 0), shell) > run.resolution) &&
         AreApart(run, pieces[0], pieces[1]);
}

void AddWire(VyrG1Parallel& parallel, VyrDomain* wire, int startCode, int endCode) {
  parallel.raw->AddDomain(wire, 3);
  parallel.startCodes.push_back(startCode);
  parallel.endCodes.push_back(endCode);
}

// One wire may hold both ends; it has been replaced then, and an unchanged second piece says nothing.
void ReplaceStart(VyrG1Parallel& parallel, VyrDomain* old, VyrDomain* now) {
  if (const int position = FindWire(parallel, old)) {
    ReplaceWire(parallel, position, now);
  } else if (now != old) {
    ReplaceWire(parallel, std::abs(parallel.start), now);
  }
}

void DropTwistedEnd(VyrParallelRun& run, VyrG1Parallel& parallel, bool atStart, bool neighbourIsTwisted) {
  int& index = atStart ? parallel.start : parallel.end;
  if (index) {
    const int position = std::abs(index);
    auto* const wire = static_cast<VyrWire*>(parallel.raw->GetDomain(position));
    const int count = wire->GetNbCells(), dropped = atStart ? 1 : count;
    VyrWire* rest = nullptr;
    if (count > 1) {
      rest = parallel.raw->CreateWire();
      for (int i = 1; i <= count; ++i) {
        short orientation = 1;
        VyrCell* const edge = wire->GetCell(i, &orientation);
        if (i != dropped) rest->AddCell(edge, orientation);
      }
    }
    VyrListPtrVyrGeometry gone{wire->GetCell(dropped), wire->GetVertex(atStart ? 0 : count)};
    if (count == 1) gone.Append(wire->GetVertex(atStart ? 1 : 0));
    if (run.journal) run.journal->ReportDeletion(gone);
    ReplaceWire(parallel, position, rest);
  }
  VyrBody*& piece = atStart ? parallel.pieceBefore : parallel.pieceAfter;
  if (!piece) return;
  const int outer = neighbourIsTwisted ? VyrExtremityCut : VyrExtremityImage;
  AddWire(parallel, piece->GetDomain(1), atStart ? outer : VyrExtremityCut, atStart ? VyrExtremityCut : outer);
  run.factory->Remove(piece);
  piece = nullptr;
}

// Brings the wires back onto the shell. False when they stay as they are.
bool LayDown(VyrParallelRun& run, VyrBody*& wires) {
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(run.configuration));
  VyrTopData data(run.configuration, journal.get());
  VyrScratch<VyrBody> laid(run.factory, nullptr);
  try {
    const std::unique_ptr<VyrLayDownOperator> layDown(VyrCreateTopLayDown(run.factory, &data, wires, run.support));
    layDown->Run();
    VyrBody* const result = layDown->GetResult();
    if (result != wires) laid.Replace(result);
    if (layDown->GetDiagnostic() != BodyHasBeenLaidDown || layDown->GetAnalysis() != AfterComputationResultIsLayDown)
      return false;
  } catch (const VyrError&) {
    return false;
  }
  if (!laid.Get()) return false;
  VyrListPtrVyrCell cells;
  wires->GetAllCells(cells);
  run.journal->ReportDeletion(cells);
  run.factory->Remove(wires);
  wires = laid.Keep();
  run.journal->InsertJournal(journal.get());
  return true;
}

// Between two pieces of the parallel.
struct CornerGap {
  VyrG1Parallel &from, &to;
  std::vector<VyrBody*>& pieces;
  bool hasJump;  // of the distance
  // Pieces that both end on the border, or between which another one has no parallel, need not meet.
  bool mayStayOpen;
  VyrBody* fillings[2] = {nullptr, nullptr};
};

// Whether what it leads from one piece to the other connects them.
bool FillCorner(VyrParallelRun& run, CornerGap& corner) {
  VyrG1Parallel &from = corner.from, &to = corner.to;
  VyrBody* guides[2] = {from.guide, to.guide};
  int twists[2] = {from.end < 0, to.start < 0};
  bool areConnected = false;
  const auto extrapolate = [&](VyrExtrapolParallelTool& tool) {
    run.cornerKind = tool.ComputeExtrapolationPar(guides, run.GetMappings(from), run.GetMappings(to),
                                                  corner.pieces.data(), corner.fillings, run.journal.get(), twists);
    // All extrapolation tools derive from the second form.
    areConnected = static_cast<VyrExtrapolParallelTool2&>(tool).GetConnexionInfo();
  };
  try {
    const bool isAlongShell = !run.distanceTool->MeasuresInSpace() && from.end > 0 && to.start > 0;
    if (!isAlongShell || !FillBehindFoot(run, run.support, {from.guide, to.guide}, corner.pieces, corner.fillings)) {
      extrapolate(*run.extrapolationTool);
    }
    const bool isFilled = corner.fillings[0] || corner.fillings[1];
    if (run.extrapolationTool->GetExtrapInfo() == VyrExtrapolCorner && !isFilled && !corner.hasJump &&
        EndShortOfCorner(run, run.support, from.guide, corner.pieces)) {
      VyrTopData silent(run.configuration);
      const std::unique_ptr<VyrExtrapolParallelTool> sharp(
          CreateExtrapolParallelTool(run.factory, &silent, run.distanceTool, run.support, VyrExtrapolTangency));
      extrapolate(*sharp);
    }
  } catch (const VyrError& error) {
    constexpr int kCannotExtrapolate = 46;
    if (!run.IsAtLevel(VyrKroVersionLevel_Parallel_MultiDomainResult) || error.GetIdentifier() != kCannotExtrapolate ||
        !corner.mayStayOpen) {
      throw;
    }
    VyrRemoveLocated(error);
  }
  return areConnected;
}

// Where the next piece (side 0) or the one before (1) has no parallel, for the border lies between.
void ExtendToBorder(VyrParallelRun& run, VyrG1Parallel& parallel, int side) {
  const int position = side ? parallel.start : parallel.end;
  if (position <= 0 || run.working.isThick) return;
  const int count = run.working.pieces->GetNbDomains(),
            next = side ? (parallel.rank + count - 2) % count + 1 : parallel.rank % count + 1;
  WireBodies bodies(run.factory);
  VyrBody* guides[2] = {parallel.guide, parallel.guide};
  guides[1 - side] = bodies.Add(run.working.pieces->GetDomain(next));
  VyrDomain* const wire = parallel.raw->GetDomain(position);
  bodies.Add(wire);
  VyrBody* pieces[2] = {nullptr, nullptr};
  pieces[side] = bodies.bodies[1];
  VyrBody* const extension = static_cast<VyrExtrapolParallelTool2*>(run.extrapolationTool)
                                 ->ExtendToBorder(guides, run.GetMappings(parallel), pieces, side, run.journal.get());
  if (pieces[side]->GetDomain(1) != wire) ReplaceWire(parallel, position, pieces[side]->GetDomain(1));
  if (!extension) return;
  (side ? parallel.pieceBefore : parallel.pieceAfter) = extension;
  const int now = side ? parallel.start : parallel.end;
  (side ? parallel.startCodes : parallel.endCodes)[now - 1] = GetCodeOfEnd(run, run.support, extension, side);
}

void JoinPair(VyrParallelRun& run, VyrG1Parallel& from, VyrG1Parallel& to, bool closes) {
  if (!from.end || !to.start) return;
  VyrDomain* const ending = from.raw->GetDomain(std::abs(from.end));
  VyrDomain* const starting = to.raw->GetDomain(std::abs(to.start));
  if (VyrIsMissing({ending, starting})) throw NothingToOffset();
  if (&from == &to &&
      ((ending == starting && ending->IsClosed()) || VyrCheckExtremitiesOnDomain(ending, starting, run.support))) {
    return;
  }
  int& endCode = from.endCodes[std::abs(from.end) - 1];
  int& startCode = to.startCodes[std::abs(to.start) - 1];
  const bool keepsCodes = run.IsAtLevel(VyrKroVersionLevel_Parallel_MultiDomainResult) &&
                          endCode == VyrExtremityOnBorder && startCode == VyrExtremityOnBorder;

  WireBodies pieces(run.factory);
  pieces.Add(ending);
  pieces.Add(starting);
  const bool areNeighbours = to.rank == from.rank % run.working.pieces->GetNbDomains() + 1;
  if (!areNeighbours && (ending == starting || AreApart(run, pieces.bodies[0], pieces.bodies[1]) ||
                         !HaveCorner(run, run.support, pieces.bodies[0], pieces.bodies[1]))) {
    endCode = startCode = VyrExtremityOnBorder;
    run.isParted = true;
    ExtendToBorder(run, from, 0);
    ExtendToBorder(run, to, 1);
    return;
  }
  if (from.end > 0 && to.start > 0) LeadToCorner(run, run.support, {from.guide, to.guide}, pieces.bodies);
  const bool isWhole = run.working.pieces->GetNbDomains() == from.rank && to.rank == 1;
  CornerGap corner{from, to, pieces.bodies, HasJump(run, from, to), keepsCodes || (closes && !isWhole)};
  const bool areConnected = FillCorner(run, corner);
  VyrBody* const(&fillings)[2] = corner.fillings;
  for (const VyrBody* const filling : fillings) {
    if (filling && run.cleaning.in3D == 1 && run.cornerKind == VyrExtrapolCorner)
      run.cleaning.keptCells.Append(VyrCellsOf<VyrEdge>(filling));
  }
  const bool isFilled = fillings[0] || fillings[1];
  const double reach = isFilled ? 0 : JoinOverJump(run, run.support, {from.guide, to.guide}, pieces.bodies);
  constexpr double kFarthest = 100;  // in resolutions
  from.joinReach = std::max(kFarthest * run.resolution, reach);
  if (areConnected || reach > 0) from.joinTarget = static_cast<int>(&to - run.parallels.data());
  from.pieceAfter = fillings[0];
  to.pieceBefore = fillings[1];
  // The border may end an arc or a line before it arrives.
  const bool isMet = Meet(run, fillings, pieces.bodies);
  from.isJoined = isFilled ? isMet : !keepsCodes;
  if (isFilled && !isMet)
    endCode = startCode = VyrExtremityOnBorder;
  else if (!keepsCodes && (!isFilled || (!closes && run.IsAtLevel(VyrKroVersionLevel_Parallel_CutBySphere)))) {
    const bool isParted = !isFilled && AreApart(run, pieces.bodies[0], pieces.bodies[1]);
    const auto getCode = [&](int end) -> int {
      if (!isParted) return VyrExtremityCut;
      return corner.hasJump ? VyrExtremityImage : GetCodeOfEnd(run, run.support, pieces.bodies[end], end);
    };
    endCode = getCode(0);
    startCode = getCode(1);
  }
  ReplaceWire(from, std::abs(from.end), pieces.bodies[0]->GetDomain(1));
  ReplaceStart(to, starting, pieces.bodies[1]->GetDomain(1));
}

// What the border parts from all other pieces.
void AddPartsBetweenBorders(VyrParallelRun& run) {
  if (run.working.isThick || run.working.isClosedG1 || !run.boundary) return;
  const int count = run.working.pieces->GetNbDomains();
  std::vector<char> isJoined(count + 1, 0);
  for (const VyrG1Parallel& parallel : run.parallels) isJoined[parallel.rank] |= parallel.isJoined;
  const int last = run.wire->GetDomain(1)->IsClosed() ? count : count - 1;
  for (int rank = 1, mapping = 0; rank <= last; mapping += run.working.pieces->GetDomain(rank++)->GetNbCells()) {
    if (isJoined[rank]) continue;
    run.hasOpenCorner = true;
    VyrG1Parallel part = run.MakePiece(rank, mapping);
    const VyrScratch<VyrBody> next(run.factory, run.factory->CreateBody());
    next.Get()->AddDomain(run.working.pieces->GetDomain(rank % count + 1), 3);
    VyrBody* guides[2] = {part.guide, next.Get()};
    part.raw = static_cast<VyrExtrapolParallelTool2*>(run.extrapolationTool)
                   ->MakePartsBetweenBorders(guides, run.GetMappings(part), run.journal.get());
    if (!part.raw) {
      run.factory->Remove(part.guide);
      continue;
    }
    part.startCodes.assign(part.raw->GetNbDomains(), VyrExtremityOnBorder);
    part.endCodes = part.startCodes;
    run.parallels.push_back(part);
  }
}

void JudgeTwistedEnds(VyrParallelRun& run, VyrG1Parallel& parallel) {
  for (const int end : {1, 2}) {
    int& index = end == 1 ? parallel.start : parallel.end;
    if (index >= 0) continue;
    VyrDomain* const wire = parallel.raw->GetDomain(-index);
    const int position = end == 1 ? 1 : wire->GetNbCells();
    short orientation = 1;
    auto* const edge = static_cast<VyrEdge*>(wire->GetCell(position, &orientation));
    const bool stays = run.IsAtLevel(VyrKroVersionLevel_Parallel_CutBySphere)
                           ? HasExtremityOutOfMatter(run, {edge, edge}, {orientation, orientation}, end)
                           : GoesOnSmoothly(static_cast<VyrWire&>(*wire), position);
    if (stays) index = -index;
  }
}

// Merges edges where they meet at the given positions, two for each junction.
void SimplifyJunctions(VyrParallelRun& run, VyrG1Parallel& parallel, std::vector<int> junctions) {
  VyrTopData data(run.configuration, run.journal.get());
  const auto simplify = [&](std::vector<int> positions) {
    positions.push_back(0);
    ParallSimplif(run.factory, &data, positions.data(), parallel.raw);
  };
  if (junctions.size() == 4 && junctions[2] == junctions[1] + 1 &&
      run.IsAtLevel(VyrKroVersionLevel_Linear_Simplification)) {
    simplify({junctions[2], junctions[3]});
    BooleanCleanerForParallel(run.factory, &data, parallel.raw, run.op);
    junctions.resize(2);
  }
  simplify(junctions);
}

void AssemblePieces(VyrParallelRun& run, VyrG1Parallel& parallel, bool isClosed) {
  if (!parallel.pieceBefore && !parallel.pieceAfter) return;
  std::vector<VyrDomain*> wires;
  for (VyrDomain* const domain : VyrDomainsOf(parallel.raw)) wires.push_back(domain);
  // What has lost a twisted end is joined to its piece only where they meet.
  const auto getPosition = [&](int index, const VyrBody* piece, int side) {
    if (index || wires.size() != 1) return std::max(index, 0);
    if (!piece) return 1;
    const auto* const wire = VyrAs<VyrWire>(wires[0]);
    const VyrVertex* const own = wire ? wire->GetVertex(side ? 0 : wire->GetNbCells()) : nullptr;
    const VyrVertex* const other = GetJunctionVertex(piece, 1 - side);
    return own && other && own->GetMathPoint().DistanceTo(other->GetMathPoint()) > 2 * run.resolution ? 0 : 1;
  };
  const int start = getPosition(parallel.start, parallel.pieceBefore, 1);
  const int end = getPosition(parallel.end, parallel.pieceAfter, 0);

  // Edges at which the pieces meet the parallel.
  std::vector<int> junctions;
  const int nbEdges = start ? wires[start - 1]->GetNbCells() : 0;
  const int nbBefore = parallel.pieceBefore ? parallel.pieceBefore->GetDomain(1)->GetNbCells() : 0;
  if (parallel.pieceBefore) junctions = {nbBefore, nbBefore + 1};
  if (parallel.pieceAfter) {
    const int last = nbBefore + nbEdges;
    if (junctions.empty() || junctions.back() != last) junctions.push_back(last);
    junctions.push_back(last + 1);
  }

  WireBodies joined(run.factory);
  VyrTopData data(run.configuration, run.journal.get());
  const auto join = [&](int position, VyrBody* before, VyrBody* after) {
    if (!position) {
      wires.push_back((before ? before : after)->GetDomain(1));
      parallel.startCodes.push_back(VyrExtremityCut);
      parallel.endCodes.push_back(VyrExtremityCut);
      return;
    }
    VyrBody*& body = joined.Add(wires[position - 1]);
    AssWire(run.factory, &data, before, body, after, isClosed, run.options.allowsTwists);
    wires[position - 1] = body->GetDomain(1);
  };
  if (parallel.pieceBefore) join(start, parallel.pieceBefore, nullptr);
  if (parallel.pieceAfter) join(end, nullptr, parallel.pieceAfter);
  VyrBody* const assembled = run.factory->CreateBody();
  for (VyrDomain* const wire : wires) assembled->AddDomain(wire, 3);
  run.factory->Remove(parallel.raw);
  parallel.raw = assembled;

  if (run.options.simplifiesPolylines && run.cornerKind == VyrExtrapolTangency && start && start == end)
    SimplifyJunctions(run, parallel, junctions);
}

void CleanExtensions(VyrParallelRun& run, VyrG1Parallel& parallel) {
  VyrListPtrVyrCell fixed;
  if (run.IsAtLevel(VyrKroVersionLevel_Parallel_MissingSolTask)) {
    if (run.distanceTool->MeasuresInSpace() && run.IsAtLevel(VyrKroVersionLevel_Parallel_LayExtrapWireG1ForClean) &&
        LayDown(run, parallel.raw)) {
      VyrKroOutput::GetOut() << "ST5 debug: LayDown done for clean\n";
    }
    fixed = ListEndCellsOfOpenWires(run, parallel.raw);
  }
  CleanOutputWire(run, parallel.raw, run.journal.get(), 0, 0, fixed.Size() ? &fixed : nullptr, false);
}

}  // namespace

void JoinParallels(VyrParallelRun& run) {
  std::vector<VyrG1Parallel>& parallels = run.parallels;
  for (std::size_t i = 0; i + 1 < parallels.size(); ++i) {
    JoinPair(run, parallels[i], parallels[i + 1], false);
  }
  auto* const input = VyrAs<VyrWire>(run.wire->GetDomain(1));
  if (!input) throw VyrTopOpInError("TopOpInNonWireBody_ERR_5009");
  const bool isOpenedCircle = input->IsClosed() && !run.working.isClosedG1;
  if (isOpenedCircle && !parallels.empty()) JoinPair(run, parallels.back(), parallels.front(), true);

  if (!input->IsClosed() && !parallels.empty()) {
    if (parallels.front().rank > 1) ExtendToBorder(run, parallels.front(), 1);
    if (parallels.back().rank < run.working.pieces->GetNbDomains()) ExtendToBorder(run, parallels.back(), 0);
  }

  const std::size_t count = parallels.size();
  for (std::size_t i = 0; i < count; ++i) {
    VyrG1Parallel& parallel = parallels[i];
    if (run.Varies() && run.IsAtLevel(VyrKroVersionLevel_CornerOnSupport_OffsetOrient)) JudgeTwistedEnds(run, parallel);
    const int lastEnd = parallel.end;
    if (parallel.start < 0)
      DropTwistedEnd(run, parallel, true, i ? parallels[i - 1].end <= 0 : parallels.back().end <= 0);
    if (parallel.end < 0 || (!parallel.end && lastEnd < 0))
      DropTwistedEnd(run, parallel, false, parallels[(i + 1) % count].start < 0);
    AssemblePieces(run, parallel, isOpenedCircle && count == 1);
  }
  if (run.cleaning.cleansOutput && !run.cleaning.in3D && run.cornerKind == VyrExtrapolTangency) {
    for (VyrG1Parallel& parallel : parallels) CleanExtensions(run, parallel);
  }
  AddPartsBetweenBorders(run);
}
