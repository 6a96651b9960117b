// What operators tell besides their bodies, and their rarer options, on known solids and on wires of lines and arcs:
// how smoothly wires run, the nearest places with their cells, joins and sections with each option, identities of faces
// over chains of runners. Parallels run right through the poles of balls, with SPACE=1 at a distance in space. KIND=2
// runs one of the checks only.
#include <algorithm>
#include <cmath>
#include <memory>
#include <numeric>
#include <set>

#include "BodyMeasures.h"
#include "Cutting.h"
#include "HybridFactories.h"
#include "JoinedSolids.h"
#include "KnownSolid.h"
#include "MovedBody.h"
#include "PatchBody.h"
#include "SplitFactories.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCircle.h"
#include "VyrCreateTopAssemble.h"
#include "VyrCreateTopDistanceTools.h"
#include "VyrCreateTopParallel.h"
#include "VyrDistanceBodyBody.h"
#include "VyrDistancePointBody.h"
#include "VyrDistanceTool.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrError.h"
#include "VyrExtractCellsOpe.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHybAssemble.h"
#include "VyrHybIntersect.h"
#include "VyrHybSplit.h"
#include "VyrHybTrim.h"
#include "VyrInterpolatedLaw.h"
#include "VyrLine.h"
#include "VyrLocationVertexOnWire.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrPersistentCellInfra.h"
#include "VyrPlane.h"
#include "VyrShell.h"
#include "VyrSphere.h"
#include "VyrSplitBySurfaceOperator.h"
#include "VyrTopGeodesicDistanceTool.h"
#include "VyrTopLightUtil.h"
#include "VyrTopParallel.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"
#include "VyrWire.h"
#include "VyrWireAnalysis.h"
#include "VyrqmoPersistentContext.h"

namespace {
// DrawPieces makes its turns either 0 or at least 0.05 radians, so a joint is well below or well
// above kSmooth, and whether a wire is smooth is never a close call.
constexpr double kResolution = 1e-3, kSmooth = 0.0087;  // radians

// An empty string means agreement here and in the checks below. The test asks for closeness rather
// than for a difference, so a value that is not a number counts as a fault.
std::string Compare(const std::string& what, double value, double expected, double room) {
  if (std::abs(value - expected) <= room) return "";
  return what + ": " + std::to_string(value) + ", not " + std::to_string(expected);
}
// Both lists are copies, sorted so that order does not matter: {5, 3} agrees with {3.0004, 5}
// within 0.001. Lists of different sizes never agree, so a lost or extra piece is told too.
std::string Compare(const std::string& what, std::vector<double> values, std::vector<double> expected, double room) {
  std::ranges::sort(values);
  std::ranges::sort(expected);
  if (std::ranges::equal(values, expected, [&](double a, double b) { return std::abs(a - b) <= room; })) return "";
  std::string all = what + ":";
  for (const double value : values) all += " " + std::to_string(value);
  all += ", not";
  for (const double value : expected) all += " " + std::to_string(value);
  return all;
}

// The ratio is taken within the edge's limits on its curve, not along its length.
// CheckPlacesOnWires relies on 0 giving the start vertex and 1 the end vertex.
VyrMathPoint At(const VyrEdge* edge, double ratio) {
  VyrCrvParam at;
  at.SetParam(ratio, edge->GetLimits());
  return edge->GetCurve()->EvalPoint(at);
}

// Each check draws a scene from dice_ and returns a text that names the fault, or an empty one.
// Empty also stands for draws whose outcome cannot be foretold or that leave nothing to test.
class Scene : SearchScene {
public:
  explicit Scene(int seed) : SearchScene(seed) {}

  // ---- Wires

  // Whole, turned round, or joined of pieces with gaps.
  std::string CheckRuns() {
    // The lengths expected are summed while walking over the pieces: runs end at turns, bends also
    // where the curvature changes. Pieces of lengths 5, 7 and 3, curvatures 0, 0.2 and 0.2, with a
    // turn before the last, give runs {12, 3} and bends {5, 7, 3}.
    const std::vector<Piece> pieces = DrawPieces();
    const double gap = dice_.Chance(0.3) ? 0.005 : 0;
    // A gap can only come from pieces that were shifted one by one, so it forces the way through
    // JoinPieces.
    VyrBody* const body = gap > 0 || dice_.Chance(0.3) ? JoinPieces(pieces, gap) : MakeWire(pieces);
    if (!body || body->GetNbDomains() != 1) return "runs: not one wire";
    std::vector<double> runs, bends;
    for (std::size_t i = 0; i < pieces.size(); ++i) {
      // The first piece counts as sharp, so both lists have an entry before back() is used on
      // them.
      const bool isSharp = i == 0 || pieces[i].turn != 0;
      // Curvatures carry a sign: two arcs of radius 5 that bend to opposite sides differ by 0.4,
      // not by 0. At a sharp joint the change is not needed, since both lists start anew there
      // anyway.
      const double change = isSharp ? 0 : std::abs(pieces[i].curvature - pieces[i - 1].curvature);
      constexpr double kAlike = 0.05;
      // Nearly equal curvatures may pass as even or not, so the whole draw is dropped. Radii 5 and
      // 5.1 differ by 0.004 in curvature, under 0.05 * 0.2 = 0.01.
      if (change > 0 && change < kAlike * std::max(std::abs(pieces[i].curvature), std::abs(pieces[i - 1].curvature)))
        return "";
      if (isSharp) runs.push_back(0);
      if (isSharp || change > 0) bends.push_back(0);
      runs.back() += pieces[i].length, bends.back() += pieces[i].length;
    }
    VyrWireAnalysis analysis(static_cast<VyrWire*>(body->GetDomain(1)), nullptr, 1, nullptr);
    if (analysis.IsG1(kSmooth) != (runs.size() == 1)) return "runs: smooth or not";
    if (analysis.IsG2(0.98) != (bends.size() == 1)) return "runs: evenly bent or not";
    // With a gap of 0.005 this allows 0.041, as joining may lengthen or shorten the pieces at
    // their ends.
    const double room = kResolution + 8 * gap;
    // Both ways of splitting must yield the same lengths, in whatever order the wires come.
    std::string fault = Compare("runs", GetLengths(analysis.SplitToG1Wires(factory_, kSmooth)), runs, room);
    if (fault.empty()) {
      fault = Compare("runs over the start", GetLengths(analysis.SplitWireToG1Wires(factory_, kSmooth)), runs, room);
    }
    return fault;
  }

  std::string CheckPlacesOnWires() {
    VyrBody* const body = MakeWire(DrawPieces());
    auto* const wire = static_cast<VyrWire*>(body->GetDomain(1));
    for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(body)) {
      // The inner place keeps a tenth of the limits away from either end, so that the edge itself
      // is the only right answer there. The ends are exact literals, which lets the comparisons
      // with 0 and 1 below work.
      for (const double ratio : {0.0, 1.0, dice_.Between(0.1, 0.9)}) {
        VyrBody* const point = MakePointBody(*factory_, At(edge, ratio));
        VyrLocationVertexOnWire location(factory_, &data_, point, static_cast<VyrVertexInVolume*>(point->GetDomain(1)),
                                         body, wire);
        location.Run();
        VyrCell* found = nullptr;
        location.GetResult(&found);
        const VyrCell* const expected = ratio == 0   ? edge->GetStartVertex()
                                        : ratio == 1 ? static_cast<const VyrCell*>(edge->GetEndVertex())
                                                     : edge;
        // Cells are compared by identity: a place at a joint must give the very vertex of the
        // edge, not merely something at the same spot.
        if (found != expected) return "a place on a wire: another cell";
      }
    }
    return "";
  }

  // Joined unless one turn is sharper than was asked for.
  std::string CheckSharpTurns() {
    const std::vector<Piece> pieces = DrawPieces();
    double most = 0;
    // Smooth joints and the first piece have a turn of 0, so a wire without corners leaves this at
    // 0. Degrees are used because the angle asked for below is in degrees.
    for (const Piece& piece : pieces) most = std::max(most, std::abs(piece.turn) * VyrRadianToDegree);
    const double asked = dice_.Between(2, 170);
    // Within a degree of the limit either outcome could be right.
    if (std::abs(asked - most) < 1) return "";
    VyrListPtrVyrBody parts = Shuffle(pieces, dice_.Chance(0.5) ? 0.002 : 0);
    const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory_, &data_, &parts));
    // Shifts of 0.002 along each axis part two neighbours by at most 0.004 * sqrt(3), about 0.007,
    // so this tolerance still closes the gaps and only the angle can prevent the join.
    join->SetTolerance(0.01);
    join->SetAngleMode(1);
    join->SetAngleValue(asked);
    bool isRefused = false;
    try {
      join->Run();
    } catch (const VyrError& error) {
      // Only this error counts as a refusal; others go on to the caller. With a sharpest turn of
      // 60 degrees, 45 must be refused and 90 must give one wire.
      isRefused = std::string(error.GetMsgId()).ends_with("7559");
      if (!isRefused) throw;
    }
    if (isRefused != (most > asked)) return "turns: sharpest " + std::to_string(most) + " of " + std::to_string(asked);
    return isRefused || join->GetResult()->GetNbDomains() == 1 ? "" : "turns: not one wire";
  }

  // ---- Distances

  std::string CheckNearestPlaces() {
    const KnownSolid solid = MakeSolid();
    const bool isShell = dice_.Chance(0.4);
    // A shell without its volume has no inside, so its distances are expected without a sign
    // whatever the mode.
    VyrBody* const body = isShell ? MakeFreeShells(solid.Make(*factory_)) : solid.Make(*factory_);
    const std::unique_ptr<VyrDistancePointBody> op(VyrCreateDistancePointBody(body, &data_));
    // One operator serves all the points below, and keeping it for multiple use or not must make
    // no difference to the answers.
    op->ActivateMultipleUse(dice_.Chance(0.5));
    for (int i = 0; i < 15; ++i) {
      const VyrMathPoint from = solid.Pick(dice_);
      const double beyond = solid.GetDistance(from), away = std::abs(beyond);
      const auto mode = static_cast<VyrDistanceSignMode>(dice_.Below(4));
      const bool isUnsigned = isShell || mode == VyrDistanceSignModeUnsigned;
      // The bound lies between 0.01 and twice the true distance plus 0.01, so it may include the
      // nearest place or leave it out. Bounds too near the true distance are skipped, since
      // rounding would decide them.
      const double most = dice_.Chance(0.3) ? away * dice_.Between(0, 2) + 0.01 : VyrMathInfinite;
      if (std::abs(most - away) < kResolution) continue;
      op->SetSignMode(mode);
      // Mode, bound and point are set anew on each pass, as the operator still holds those of the
      // pass before.
      op->SetDistanceUpperBound(most);
      op->SetPoint(from);
      op->Run();
      // Inside a solid this mode need not tell how deep the point lies, so nothing is compared.
      const bool isTold = !isUnsigned && mode == VyrDistanceSignModeZero && beyond < 0;
      if (isTold) continue;
      const std::string name = "nearest place, mode " + std::to_string(mode);
      // With the solid 8 away and a bound of 5, the operator has no place to give; only an answer
      // below 5 would be wrong.
      if (away > most) {
        if (op->GetDistance() < most) return name + ": beyond what was asked for";
        continue;
      }
      // The distance, the place and the cell are checked in turn: the value must be right, the
      // place must be that far from the point, and the place must lie on the cell told with it.
      std::string fault = Compare(name, op->GetDistance(), isUnsigned ? away : beyond, 2 * kResolution);
      VyrMathPoint place;
      op->GetResultPoint(place);
      if (fault.empty()) fault = Compare(name + ", from there", from.DistanceTo(place), away, 2 * kResolution);
      if (fault.empty()) fault = CheckOnCell(name, place, op->GetResultCell(), body);
      if (!fault.empty()) return fault;
    }
    return "";
  }

  // Exchanged, bounded, and with one of them replaced.
  std::string CheckNearestPairs() {
    const KnownSolid first = MakeSolid(), second = MakeSolid().PutOn(first, dice_);
    // The second solid is placed by the first and then moved a little or far, so pairs that touch
    // or overlap occur as well as pairs far apart.
    VyrBody* const bodies[] = {first.Make(*factory_), MoveAside(second.Make(*factory_), 2 * first.GetSize())};
    const auto make = [&](VyrBody* a, VyrBody* b) {
      return std::unique_ptr<VyrDistanceBodyBody>(VyrCreateDistanceBodyBodyOp(factory_, &data_, a, b));
    };
    // A new operator for each measurement keeps its answer free of what an earlier run left
    // behind. A bound of -1 stands for none, as its results are held against those of an operator
    // without a bound.
    const auto measure = [&](VyrBody* a, VyrBody* b, double most) {
      const auto op = make(a, b);
      op->SetDistanceUpperBound(most);
      op->Run();
      return op->GetDistance();
    };
    const auto op = make(bodies[0], bodies[1]);
    op->Run();
    const double distance = op->GetDistance();
    std::string fault = Compare("exchanged", measure(bodies[1], bodies[0], -1), distance, kResolution);
    // Bounds in proportion to the distance mean nothing for bodies that touch, and their pair of
    // places need not be unique. At a distance of 10, a bound of 13 must still give 10 and one of
    // 7 must not give less than 10.
    if (distance > 0.01 && fault.empty()) {
      fault = Compare("within a bound", measure(bodies[0], bodies[1], 1.3 * distance), distance, kResolution);
      if (measure(bodies[0], bodies[1], 0.7 * distance) < distance) return "a pair beyond the bound";
      VyrMathPoint places[2];
      VyrCell* cells[2] = {};
      op->GetPoints(places[0], places[1]);
      op->GetSupportCells(cells[0], cells[1]);
      if (fault.empty()) fault = Compare("pair", places[0].DistanceTo(places[1]), distance, kResolution);
      for (const int i : {0, 1}) {
        // Places and cells come in the order in which the bodies were given, so each is checked
        // against its own body.
        if (fault.empty()) fault = CheckOnCell("pair", places[i], cells[i], bodies[i]);
      }
    }
    if (!fault.empty()) return fault;
    VyrBody* const third = MoveAside(bodies[1], 5);
    // The operator that has already run is used again on purpose: after the exchange it must agree
    // with a new one made for the same two bodies.
    op->ReplaceBody(bodies[1], third);
    op->Run();
    return Compare("replaced", op->GetDistance(), measure(bodies[0], third, -1), kResolution);
  }

  // ---- Joins and cuts with options

  // Some faces of a solid, each a sheet of its own.
  std::string CheckJoinedFaces() {
    VyrBody* const body = MakeFreeShells(MakeSolid().Make(*factory_));
    const double gap = dice_.Chance(0.5) ? 0 : 0.002;
    VyrListPtrVyrBody sheets;
    std::set<const VyrCell*> picked;
    double area = 0, border = 0, merged = 0;
    for (VyrFace* const face : VyrCellsOf<VyrFace>(body)) {
      if (dice_.Chance(0.2)) continue;
      // Each sheet gets a shift of its own, so neighbours no longer meet exactly when there is a
      // gap. Area and edges are measured on the unmoved faces, which the shifts do not change in
      // size.
      sheets.Append(Shift(Take(body, {face}), gap));
      // Lists count from 1, so this is the sheet just added. Some are turned over, because the
      // join has to take sheets of either orientation.
      if (dice_.Chance(0.3)) sheets[sheets.Size()]->GetDomain(1)->Reverse();
      picked.insert(face);
      area += MeasureArea(face);
    }
    if (sheets.Size() < 2) return "";
    for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(body)) {
      VyrListPtrVyrCell faces;
      edge->GetBoundedCells(body, faces);
      // An edge with one picked face becomes border, one with more is merged, and one with none
      // adds 0. Two neighbouring faces of a cube of side 10 give a border of 60 and 10 merged.
      const auto count = std::ranges::count_if(faces, [&](const VyrCell* face) { return picked.contains(face); });
      (count == 1 ? border : merged) += count > 0 ? edge->GetLength() : 0;
    }
    const int way = dice_.Below(4);
    const std::string name = "joined, way " + std::to_string(way);
    const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory_, &data_, &sheets));
    join->SetTolerance(gap > 0 ? 0.01 : kResolution);
    // CheckMergedEdges asks the operator for merged edges and images afterwards, so the keeping of
    // this information is turned on before the run.
    if (way == 0) KeepInformationClasses(join.get());
    if (way == 1) join->SetReturnSeparateBodies(1);
    if (way == 2) join->SetSuppressMode(1);
    if (way == 3) join->SetConvexitySplitter(1);
    join->Run();
    double areaFound = 0, borderFound = 0;
    // Separate bodies are fetched one after another until none is left, while the other ways have
    // a single result. The sums must be the same either way.
    for (int i = 0; way == 1 ? join->NextResult() : i == 0; ++i) {
      VyrBody* const part = join->GetResult();
      if (const std::string faults = FindFaults(part); !faults.empty()) return name + ": " + faults;
      if (way == 1 && part->GetNbDomains() != 1) return name + ": several shells in one body";
      areaFound += MeasureArea(part), borderFound += MeasureBorder(part);
    }
    const double room = kResolution + 40 * gap;
    // The second part grows with the length of all edges, since a gap can add or take a thin strip
    // along each of them.
    std::string fault = Compare(name + ", area", areaFound, area, 1e-4 * (1 + area) + 20 * gap * (merged + border));
    if (fault.empty()) fault = Compare(name + ", border", borderFound, border, room);
    return fault.empty() && way == 0 ? CheckMergedEdges(*join, sheets, merged, room) : fault;
  }

  std::string CheckSections() {
    const KnownSolid first = MakeSolid(), second = MakeSolid().PutOn(first, dice_);
    VyrBody *const a = first.MakeShells(*factory_, dice_), *const b = second.MakeShells(*factory_, dice_);
    // The first option sets nothing, and its length is the measure for the others: none of them
    // may change how long the section is.
    const std::function<void(VyrHybIntersect&)> options[] = {
        [](auto&) {},
        [&](auto& op) { op.SetSingleSupportMode(1, dice_.Chance(0.5) ? a : b); },
        [](auto& op) { op.SetBooleanOperationWillFollow(1); },
        [&](auto& op) { op.SetFirstDomainToIntersect(a->GetDomain(1)); },
        [](auto& op) { op.SetWarningOnTangentDesign(1); },
        [](auto& op) { op.SetBoundaryResultMode(1); }};
    // Lengths are never below 0, so -1 marks that the plain run is still to come. A missing result
    // counts as length 0, which the other options must then match.
    double plain = -1;
    for (const auto& setOption : options) {
      // The number comes from the address of the element, so the loop has to go by reference; a
      // copy would give a meaningless one.
      const std::string name = "section, option " + std::to_string(&setOption - options);
      const std::unique_ptr<VyrHybIntersect> op(VyrCreateTopIntersect(factory_, &data_, a, b));
      setOption(*op);
      op->Run();
      VyrBody* const result = op->GetResult();
      if (const std::string faults = result ? FindFaults(result) : ""; !faults.empty()) return name + ": " + faults;
      const double length = result ? MeasureLength(result) : 0;
      if (plain < 0) plain = length;
      const std::string fault = Compare(name, length, plain, 2 * kResolution + 1e-5 * plain);
      if (!fault.empty()) return fault;
    }
    return "";
  }

  // Both halves of a shell, and the pieces of its solid, by a plane without
  // end.
  std::string CheckHalfSpaces() {
    // The second solid is never made; only its axis is used, to put the plane where it is likely
    // to meet the first.
    const KnownSolid solid = MakeSolid(), place = KnownSolid(KnownSolid::kBlock, dice_).PutOn(solid, dice_);
    VyrBody *const shells = MakeFreeShells(solid.Make(*factory_)), *const volume = solid.Make(*factory_);
    const VyrMathAxis& axis = place.GetAxis();
    VyrPlane* const plane =
        factory_->CreatePlane(VyrMathPlane(axis.GetOrigin(), axis.GetFirstDirection(), axis.GetSecondDirection()));
    VyrBody* const cutter = factory_->CreateBody();
    VyrShell* const shell = cutter->CreateShell();
    // The face gets no wires, so nothing bounds it on its plane.
    shell->AddCell(cutter->CreateFace(plane));
    cutter->AddDomain(shell);
    double area = MeasureArea(shells), halves[2];
    // Taken before faces in the plane are left out, so the room follows the size of the whole
    // shell.
    const double room = 1e-4 * area;
    for (VyrFace* const face : VyrCellsOf<VyrFace>(shells)) {
      // Such faces belong to neither half. A cube of side 10 with one face in the plane has 500
      // left of its 600, which the halves must make up between them, here as 500 and 0.
      if (LiesIn(*face, *plane)) area -= MeasureArea(face);
    }
    for (const int side : {0, 1}) {
      const std::unique_ptr<VyrHybSplit> op(
          VyrCreateTopSplitShell(factory_, &data_, shells, cutter,
                                 side == 0 ? POSITIVE_POSITIVE_SIDE : NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
      op->SetKeepHalfSpaceMode(1);
      op->Run();
      VyrBody* const half = op->GetResult();
      if (const std::string faults = half ? FindFaults(half) : ""; !faults.empty()) return "half: " + faults;
      // No result means that nothing of the shell lies on this side, which is right if the other
      // half holds all of it.
      halves[side] = half ? MeasureArea(half) : 0;
    }
    const std::string fault = Compare("halves", halves[0] + halves[1], area, room);
    if (!fault.empty()) return fault;
    const std::unique_ptr<VyrSplitBySurfaceOperator> split(
        VyrCreateSplitBySurfaceOperator(factory_, &data_, plane, volume));
    // A run that reports no success leaves no pieces to sum up, so the check ends here without a
    // fault.
    if (split->Run() != 0) return "";
    VyrBody* const pieces = split->GetResult(nullptr);
    if (const std::string faults = FindFaults(pieces); !faults.empty()) return "pieces: " + faults;
    const std::vector<double> volumes = GetVolumes(pieces);
    const double whole = MeasureVolume(volume);
    return Compare("pieces", std::accumulate(volumes.begin(), volumes.end(), 0.0), whole, 1e-4 * whole);
  }

  // ---- Identities

  // After each step every face leads to faces of the inputs on which it lies.
  std::string CheckIdentities() {
    const KnownSolid first = MakeSolid();
    Chain chain(*factory_);
    VyrPersistentBody* body = chain.Enter(MakeFreeShells(first.Make(*factory_)));
    std::string name = "identities after";
    for (int steps = 1 + dice_.Below(5); steps > 0; --steps) {
      const int way = dice_.Below(6);
      // The steps taken are gathered in the name, so a fault after "3 0 5" tells which kinds of
      // step led to it, in order.
      name += " " + std::to_string(way);
      VyrPersistentBody* const next = RunStep(chain, body, first, way);
      // The body stays as it was and the step still counts, so a chain may end with fewer changes
      // than steps.
      if (!next) continue;  // they do not cut each other
      VyrBody* const plain = chain.infra.GetBodyFromPersistentBody(next);
      if (const std::string faults = FindFaults(plain); !faults.empty()) return name + ": " + faults;
      for (VyrFace* const face : VyrCellsOf<VyrFace>(plain)) {
        if (!chain.LiesOnOrigin(next, face)) return name + ": a face from elsewhere";
      }
      body = next;
    }
    return "";
  }

  // ---- Poles

  // The parallel of a small circle is a great one through both poles.
  std::string CheckPoles() {
    // The circle lies around a level direction, at an angle cap from it, so going on by a quarter
    // turn less cap reaches the great circle across that direction. For radius 30 and cap 0.5 the
    // circle has radius 14.38 and the way along the ball is 30 * 1.0708 = 32.12.
    const double radius = dice_.Chance(0.5) ? 30 : dice_.Between(3, 100), cap = dice_.Between(0.2, 1.3);
    const int around = 1 + dice_.Below(4), along = 1 + dice_.Below(3);
    PatchBody parts(*factory_);
    parts.AddPatches(factory_->CreateSphere({}, radius, 0, Vyr2PI, -VyrPI / 2, VyrPI / 2), around, along);
    VyrBody* const ball = parts.MakeShell();
    // Half of the turns are multiples of 15 degrees and the others arbitrary, so the result runs
    // along round meridians as well as between them.
    const double turn = dice_.Chance(0.5) ? VyrPI / 12 * dice_.Below(24) : dice_.Between(0, Vyr2PI);
    const VyrMathVector out(std::cos(turn), std::sin(turn), 0), up(0, 0, 1), aside = up ^ out;
    // The third direction points out of the ball through the centre of the circle, as aside ^ up
    // is out.
    const VyrMathAxis axis(VyrMathO + out * (radius * std::cos(cap)), aside, up, out);
    VyrBody* const circle = MakeArcs(*factory_, axis, radius * std::sin(cap), 0, Vyr2PI, 2 + dice_.Below(3));
    const double angle = VyrPI / 2 - cap, places[2] = {0, 1};
    const bool isAlong = GetSetting("SPACE", 0) == 0;
    // In space the distance is the chord of the same angle: for radius 30 and cap 0.5 it is 30.61
    // instead of 32.12. Both lead to the same great circle.
    const double distance = isAlong ? radius * angle : 2 * radius * std::sin(angle / 2),
                 distances[2] = {distance, distance};
    // Two equal values make the law constant, so the distance is the same all along the circle.
    VyrLaw* const law = factory_->CreateInterpolatedLaw(2, places, distances);
    const std::unique_ptr<VyrDistanceTool> tool(isAlong ? VyrCreateTopGeodesicDistanceTool(factory_, &data_, -1, law)
                                                        : VyrCreateTopEuclidianDistanceTool(factory_, &data_, -1, law));
    const std::unique_ptr<VyrTopParallel> op(VyrCreateTopParallel(factory_, &data_, circle, ball, tool.get()));
    op->Run();
    VyrBody* const result = op->GetResult();
    if (const std::string faults = result ? FindFaults(result) : "nothing"; !faults.empty()) return "poles: " + faults;
    for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(result)) {
      // Steps that grow by a fifth crowd the samples at both ends of each edge, where the result
      // may pass a pole. Even steps would miss a fault that close to an end.
      for (double beside = 1e-6; beside < 0.5; beside *= 1.2) {
        for (const double ratio : {beside, 1 - beside}) {
          // The great circle lies in the plane through the centre of the ball across out, so this
          // product is the distance from that plane.
          const std::string fault = Compare("poles, aside", (At(edge, ratio) - VyrMathO) * out, 0, 2 * kResolution);
          if (!fault.empty()) return fault;
        }
      }
    }
    // Every sample could lie in the plane while a part is missing or run over twice; the length
    // tells that.
    return Compare("poles, length", MeasureLength(result), Vyr2PI * radius, 5 * kResolution);
  }

private:
  // The curvature is 0 for lines and above 0 for arcs that bend to the left, seen against the
  // third direction of the frame. The turn is in radians and 0 where the piece goes on smoothly.
  struct Piece {
    VyrCurve* curve;
    double length, curvature, turn;  // before it
  };

  KnownSolid MakeSolid() { return {static_cast<KnownSolid::Kind>(dice_.Below(5)), dice_}; }
  // The bound holds for each component, so the vector can be longer by a factor of up to sqrt(3).
  VyrMathVector PickVector(double most) {
    return {dice_.Between(-most, most), dice_.Between(-most, most), dice_.Between(-most, most)};
  }
  VyrBody* Shift(VyrBody* body, double most) { return MakeMoved(body, VyrMathTransformation({}, PickVector(most))); }
  // The small move leaves bodies that met mostly still touching or overlapping, the other may part
  // them altogether.
  VyrBody* MoveAside(VyrBody* body, double most) { return dice_.Chance(0.6) ? Shift(body, most) : Shift(body, 0.1); }
  VyrBody* Take(VyrBody* body, const VyrListPtrVyrCell& faces) {
    const std::unique_ptr<VyrExtractCellsOpe> op(VyrCreateExtractCellsOpe(factory_, &data_, body, faces));
    op->Run();
    return op->GetResult();
  }

  // Lines and arcs in one plane.
  std::vector<Piece> DrawPieces() {
    // The block only lends its axis, which gives the plane of the wire.
    const KnownSolid frame(KnownSolid::kBlock, dice_);
    const VyrMathAxis& axis = frame.GetAxis();
    // Half of the wires are of common size, the rest a hundred times larger or five times smaller,
    // to try tolerances that do not grow with the body.
    const double scale = dice_.Chance(0.5) ? 1 : dice_.Chance(0.5) ? 100 : 0.2;
    std::vector<Piece> pieces;
    VyrMathPoint at = axis.GetOrigin();
    double heading = 0;
    for (int count = 2 + dice_.Below(5); count > 0; --count) {
      const double sharp = dice_.Between(0.05, 2.5) * (dice_.Chance(0.5) ? 1 : -1);
      // The first piece has nothing to turn from, and most of the others go on smoothly.
      const double turn = pieces.empty() || dice_.Chance(0.6) ? 0 : sharp;
      heading += turn;
      const VyrMathVector way =
          axis.GetFirstDirection() * std::cos(heading) + axis.GetSecondDirection() * std::sin(heading);
      if (dice_.Chance(0.4)) {
        const double length = scale * (dice_.Chance(0.5) ? 5 : dice_.Between(1, 10));
        pieces.push_back({factory_->CreateLine(at, at + way * length), length, 0, turn});
        at += way * length;
        continue;
      }
      // The radius is often exactly 5 times the scale, so neighbouring arcs of equal curvature
      // occur and not every joint of arcs changes it.
      const double radius = scale * (dice_.Chance(0.7) ? 5 : dice_.Between(2, 20)), angle = dice_.Between(0.2, 1.5);
      const int side = dice_.Chance(0.5) ? 1 : -1;
      // This points from the centre to the start of the arc. From the origin along x with side 1,
      // radius 5 and angle 1, the centre is (0, 5) and the arc ends at (4.21, 2.30), heading 1
      // radian further left.
      const VyrMathVector out = (axis.GetThirdDirection() ^ way) * -side;
      const VyrMathPoint centre = at - out * radius;
      pieces.push_back({factory_->CreateCircle(VyrMathPlane(centre, out, way), radius, 0, angle), radius * angle,
                        side / radius, turn});
      at = centre + (out * std::cos(angle) + way * std::sin(angle)) * radius;
      // Without this the next piece would leave along the start direction of the arc and make a
      // corner that its turn does not tell of.
      heading += side * angle;
    }
    return pieces;
  }
  VyrBody* MakeWire(const std::vector<Piece>& pieces) {
    VyrListPtrVyrCurve curves;
    for (const Piece& piece : pieces) curves.Append(piece.curve);
    VyrBody* const body = MakeWireBody(*factory_, curves);
    // Lengths, joints and cells must not depend on the direction in which the wire runs.
    if (dice_.Chance(0.5)) body->GetDomain(1)->Reverse();
    return body;
  }
  // Each a wire of its own, in any order.
  VyrListPtrVyrBody Shuffle(const std::vector<Piece>& pieces, double gap) {
    std::vector<VyrBody*> parts;
    // Each piece passes through MakeWire on its own, so the parts differ in direction as well as
    // in order.
    for (const Piece& piece : pieces) parts.push_back(Shift(MakeWire({piece}), gap));
    // Going down from the end, each part is exchanged with one at or before it, which makes every
    // order possible.
    for (std::size_t i = parts.size(); i > 1; --i) std::swap(parts[i - 1], parts[dice_.Below(static_cast<int>(i))]);
    VyrListPtrVyrBody order;
    for (VyrBody* const part : parts) order.Append(part);
    return order;
  }
  VyrBody* JoinPieces(const std::vector<Piece>& pieces, double gap) {
    VyrListPtrVyrBody parts = Shuffle(pieces, gap);
    const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory_, &data_, &parts));
    // For a gap of 0.005 this is 0.021, more than the 0.0173 by which two shifted neighbours can
    // be apart.
    join->SetTolerance(kResolution + 4 * gap);
    join->Run();
    return join->GetResult();
  }
  static std::vector<double> GetLengths(const VyrBody* wires) {
    std::vector<double> lengths;
    for (int i = 1; i <= wires->GetNbDomains(); ++i) lengths.push_back(MeasureLength(wires->GetDomain(i)));
    return lengths;
  }
  static double MeasureBorder(const VyrBody* body) {
    double length = 0;
    for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(body)) {
      // An edge that bounds a single face of the body is on its border; joined edges bound more.
      if (edge->GetNbBoundedCells(body) == 1) length += edge->GetLength();
    }
    return length;
  }

  std::string CheckOnCell(const std::string& name, const VyrMathPoint& place, VyrCell* cell, const VyrBody* body) {
    // Faces, edges and vertices are right answers. A volume is not, even though a point inside it
    // is at no distance from it.
    if (!cell || !cell->IsIn(body) || cell->GetDimension() > 2) return name + ": no cell of the body's skin";
    const std::unique_ptr<VyrDistancePointBody> op(VyrCreateDistancePointBody(VyrListPtrVyrCell{cell}, &data_));
    op->SetPoint(place);
    op->Run();
    return Compare(name + ", off its cell", op->GetDistance(), 0, 2 * kResolution);
  }
  std::string CheckMergedEdges(VyrHybAssemble& join, const VyrListPtrVyrBody& sheets, double merged, double room) {
    const VyrBody* const all = join.GetAllMergedEdges();
    // No body of merged edges counts as length 0, which is right if the picked faces shared no
    // edge.
    std::string fault = Compare("merged edges", all ? MeasureLength(all) : 0, merged, 2 * room);
    for (VyrBody* const sheet : sheets) {
      for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(sheet)) {
        VyrListPtrVyrEdge images;
        GetImageEdgesFromInitialEdge(&join, edge, sheet, nullptr, images);
        // An edge may come out in several pieces or as one shared with its neighbour, so only the
        // sum of its images has to match its length.
        double length = 0;
        for (const VyrEdge* const image : images) length += image->GetLength();
        if (fault.empty()) fault = Compare("images of an edge", length, edge->GetLength(), room);
      }
    }
    return fault;
  }
  // The point in the face tells a disc from the side of a cylinder, whose end circle lies in the
  // plane too. The points on the edges tell it from a face that only crosses the plane there.
  static bool LiesIn(const VyrFace& face, const VyrPlane& plane) {
    const auto isOn = [&](const VyrMathPoint& at) {
      return std::abs((at - plane.GetOrigin()) * plane.GetNormal()) < kResolution / 1000;
    };
    const VyrListPtrVyrEdge edges = VyrCellsOf<VyrEdge>(&face);
    return isOn(face.GetRepresentativePoint()) && std::ranges::all_of(edges, [&](const VyrEdge* edge) {
             return isOn(At(edge, 0)) && isOn(At(edge, 0.3)) && isOn(At(edge, 0.6));
           });
  }

  // Persistent bodies with what they were made of.
  struct Chain {
    explicit Chain(VyrGeoFactory& factory) : infra(factory, nullptr), context(&factory, nullptr, infra) {}
    // A body starts with no way back, even after earlier motions, because it is entered where it
    // is at that time.
    VyrPersistentBody* Enter(VyrBody* body) {
      origins.push_back({infra.CreatePersistentBody(body), {}});
      return origins.back().body;
    }
    // To be called after each motion of the chain. After motions A and then B, an origin from
    // before both has back = A⁻¹B⁻¹, which undoes B first, while all is BA. One entered in between
    // gets only B⁻¹.
    void Follow(const VyrMathTransformation& motion) {
      VyrMathTransformation back;
      motion.ComputeInverse(back);
      for (Origin& origin : origins) origin.back = origin.back * back;
      all = motion * all;
    }
    // Goes from the identities of the face back through the cells merged into them, until one is
    // found in an entered body. The point of the face, moved back to where that body was, must lie
    // on that cell.
    bool LiesOnOrigin(VyrPersistentBody* body, VyrFace* face) {
      VyrListPtrVyrPersistentFace identities;
      infra.GetListOfPersistentFacesInContainer({face}, identities, body);
      std::vector<VyrPersistentCell*> open(identities.begin(), identities.end());
      while (!open.empty()) {
        VyrPersistentCell* const identity = open.back();
        open.pop_back();
        for (VyrPersistentCell* const merged : identity->GetMergedCells()) open.push_back(merged);
        for (const Origin& origin : origins) {
          VyrCell* const cell = identity->GetCellRepresentation(nullptr, origin.body);
          // The identity does not occur in this body, but it may in another or through its merged
          // cells.
          if (!cell) continue;
          VyrTopData data;
          const std::unique_ptr<VyrDistancePointBody> op(VyrCreateDistancePointBody(VyrListPtrVyrCell{cell}, &data));
          op->SetPoint(origin.back * face->GetRepresentativePoint());
          op->Run();
          // One origin is enough: a merged face may come from several, and its point lies on just
          // one of them.
          if (op->GetDistance() < 3 * kResolution) return true;
        }
      }
      return false;
    }

    struct Origin {
      VyrPersistentBody* body;
      VyrMathTransformation back;  // to where it was then
    };
    // Must stay before context, which is built from it, since members are made in the order of
    // their declaration.
    VyrPersistentCellInfra infra;
    VyrqmoPersistentContext context;
    std::vector<Origin> origins;
    VyrMathTransformation all;  // motions so far
  };

  // Returns the next body of the chain, or null if the step had nothing to do. The solid near is
  // still where it was made, while the body may have been moved since.
  VyrPersistentBody* RunStep(Chain& chain, VyrPersistentBody* body, const KnownSolid& near, int way) {
    VyrqmoPersistentContext& context = chain.context;
    VyrBody* const plain = chain.infra.GetBodyFromPersistentBody(body);
    if (way < 3) {
      VyrPersistentBody* const tool =
          chain.Enter(MakeMoved(MakeFreeShells(MakeSolid().PutOn(near, dice_).Make(*factory_)), chain.all));
      const VyrHybSelectionMode side = dice_.Chance(0.5) ? POSITIVE_POSITIVE_SIDE : NEGATIVE_POSITIVE_SIDE;
      if (way == 0) return VyrTopLightUtil::CallTrimShell(body, tool, context, dice_.Chance(0.4), side);
      if (way == 1) {
        return VyrTopLightUtil::CallSplitShell(body, tool, side, context, 0, NO_EXTRAPOLATION, nullptr, nullptr);
      }
      VyrPersistentBody* const cut = VyrTopLightUtil::CallIntersect(body, tool, context, nullptr, false);
      // Shells that only touch at points give a section that cannot part the body, so only curves
      // are used to cut.
      const bool isLine = cut && chain.infra.GetBodyFromPersistentBody(cut)->GetDimension() == 1;
      return isLine ? VyrTopLightUtil::CallDisconnect(body, cut, context, nullptr, nullptr) : nullptr;
    }
    if (way == 3) {
      // The direction has length 1, and the line misses the origin, so the motion shifts the body
      // as well as turning it.
      const VyrMathTransformation motion(dice_.Between(0, 6), VyrMathLine({3, 4, 5}, VyrMathVector(0.36, 0.48, 0.8)));
      VyrListPtrVyrPersistentBody moved;
      VyrTopLightUtil::CallTransfoManager({body}, motion, context, moved, false, nullptr);
      // Without this, later tools would be put where the body no longer is, and LiesOnOrigin would
      // compare faces with origins elsewhere.
      chain.Follow(motion);
      return moved[1];
    }
    VyrListPtrVyrCell picked[2];
    // Each face goes into one of the two lists. If either stays empty there is nothing to take
    // apart, and the step is skipped.
    for (VyrFace* const face : VyrCellsOf<VyrFace>(plain)) picked[dice_.Chance(0.4)].Append(face);
    if (!picked[0].Size() || !picked[1].Size()) return nullptr;
    VyrPersistentBody* const part = VyrTopLightUtil::CallExtractCells(body, picked[0], context, 0, nullptr, nullptr);
    if (way == 4) return part;
    // Both parts are taken from the same body, so joining them brings back all of its faces, after
    // two extractions and a join that each have to hand the identities on.
    VyrPersistentBody* const rest = VyrTopLightUtil::CallExtractCells(body, picked[1], context, 0, nullptr, nullptr);
    return VyrTopLightUtil::CallAssembleShell({part, rest}, context, dice_.Chance(0.5), nullptr, 0, 0);
  }
};
}  // namespace

// A check runs only if it is listed here; adding a method to Scene is not enough.
int main(int argc, char** argv) {
  return SearchScenes<Scene>(
      argc, argv,
      {&Scene::CheckRuns, &Scene::CheckPlacesOnWires, &Scene::CheckSharpTurns, &Scene::CheckNearestPlaces,
       &Scene::CheckNearestPairs, &Scene::CheckJoinedFaces, &Scene::CheckSections, &Scene::CheckHalfSpaces,
       &Scene::CheckIdentities, &Scene::CheckPoles});
}
