// The same work done again: trims and joins from their last result after an edit, operators from their records with
// other options and dimensions, and lines and cuts on a surface whose faces are parted by edges a hair within their
// reach. Each must give what a fresh run gives, or one on a single face. KIND=2 runs one of the checks only.
#include <algorithm>
#include <array>
#include <cmath>
#include <memory>

#include "BodyMeasures.h"
#include "CreateExtrapolParallelTool.h"
#include "Cutting.h"
#include "HybridFactories.h"
#include "JoinedSolids.h"
#include "KnownSolid.h"
#include "MovedBody.h"
#include "PatchBody.h"
#include "SplitFactories.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCone.h"
#include "VyrContextForFastRunExt.h"
#include "VyrCreateTopAssemble.h"
#include "VyrCreateTopDistanceTools.h"
#include "VyrCreateTopParallel.h"
#include "VyrCrvParam.h"
#include "VyrCylinder.h"
#include "VyrDistanceTool.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrError.h"
#include "VyrExtractCellsOpe.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHybAssemble.h"
#include "VyrHybDisconnect.h"
#include "VyrHybIntersect.h"
#include "VyrHybProject.h"
#include "VyrHybSplit.h"
#include "VyrHybTrim.h"
#include "VyrInterpolatedLaw.h"
#include "VyrKroJournalList.h"
#include "VyrKroReplayContext.h"
#include "VyrKroStream.h"
#include "VyrMathConstants.h"
#include "VyrNurbsSurface.h"
#include "VyrPlane.h"
#include "VyrReplay.h"
#include "VyrShell.h"
#include "VyrSphere.h"
#include "VyrTopGeodesicDistanceTool.h"
#include "VyrTopParallel.h"
#include "VyrTorus.h"

namespace {
constexpr double kResolution = 1e-3;

// What a run gives, as far as another one must give the same.
struct Outcome {
  // The id of an error thrown, what FindFaults says of the body, or "nothing" for no body. Two
  // runs that fail alike therefore agree.
  std::string error;
  double area = 0, length = 0;
  std::array<int, 4> counts = {};  // vertices, edges, faces and domains

  std::string GetDifference(const Outcome& expected) const {
    if (error != expected.error) return "error " + error + ", not " + expected.error;
    // The room grows with the size: 0.001 for small values, and 0.049 for an area of 4800.
    const auto isNear = [](double a, double b) { return std::abs(a - b) < kResolution + 1e-5 * std::abs(a); };
    if (!isNear(area, expected.area)) return "area " + std::to_string(area) + ", not " + std::to_string(expected.area);
    if (!isNear(length, expected.length))
      return "length " + std::to_string(length) + ", not " + std::to_string(expected.length);
    return counts == expected.counts ? "" : "other cells";
  }
};

Outcome Measure(VyrBody* body) {
  Outcome outcome;
  // No result is an outcome too, and must be met by the same from the other run.
  if (!body) return {"nothing"};
  outcome.error = FindFaults(body);
  outcome.area = MeasureArea(body), outcome.length = MeasureLength(body);
  outcome.counts = {body->GetNbCells(0), body->GetNbCells(1), body->GetNbCells(2), body->GetNbDomains()};
  return outcome;
}

// A run that may serve a later one.
struct Run {
  // Kept with the result, as a later fast run has to be told what went into this one.
  VyrListPtrVyrBody inputs;
  VyrBody* body = nullptr;
  // Each run has a journal of its own, so that the images in one result can be counted apart from
  // those in another. Copies of a run share it.
  VyrRef<VyrKroJournalList> journal;
  std::string error;
};

// How many cells of the result the cell has become, or leads to.
int CountImages(const Run& run, VyrCell* cell) {
  VyrListPtrVyrGeometry images;
  run.journal->FindLasts(cell, images);
  run.journal->FindLasts(cell, images, 4);
  // A cell that both searches find must count once. Those that are not in the result's body are
  // then left out of the count.
  images.RemoveDuplicates();
  return static_cast<int>(std::ranges::count_if(
      images, [&](const VyrGeometry* image) { return static_cast<const VyrCell*>(image)->IsIn(run.body); }));
}

// Each check makes its own inputs, does the work in two ways and compares the answers as words,
// empty where they agree or where the dice gave nothing to compare. The members at the end serve
// CheckPartedFaces and the sheets it works on.
class Scene : SearchScene {
public:
  explicit Scene(int seed) : SearchScene(seed) {}

  // ---- After an edit

  std::string CheckEditedTrims() {
    constexpr VyrHybSelectionMode kSides[] = {NEGATIVE_NEGATIVE_SIDE, NEGATIVE_POSITIVE_SIDE, POSITIVE_POSITIVE_SIDE,
                                              POSITIVE_NEGATIVE_SIDE};
    const VyrHybSelectionMode sides = kSides[dice_.Below(4)];
    VyrBody *const plate = MakePlate(), *const tool = MakeTool(5);
    // The plate is the second input in these cases, so that edits reach either place of the trim.
    const bool isExchanged = dice_.Chance(0.3);
    const auto arrange = [&](VyrBody* body) {
      return isExchanged ? VyrListPtrVyrBody{tool, body} : VyrListPtrVyrBody{body, tool};
    };
    const auto trim = [&](const VyrListPtrVyrBody& inputs, const Run* last) { return Trim(inputs, sides, last); };
    // Lists count from 1, so the number passed is that of the plate in both arrangements. Half of
    // the scenes also let later edits start from the untouched plate.
    return CheckEdits(trim, arrange(plate), isExchanged ? 2 : 1, dice_.Chance(0.5) ? plate : nullptr);
  }

  std::string CheckEditedJoins() {
    VyrBody* const plate = MakePlate();
    VyrListPtrVyrCell parts[2];
    const double at = dice_.Between(5, 55);
    // Faces go left or right of a random x by a point on them. One in twenty is left out, so the
    // joined shell may have holes.
    for (VyrFace* const face : VyrCellsOf<VyrFace>(plate)) {
      if (dice_.Chance(0.95)) parts[face->GetRepresentativePoint().GetX() > at].Append(face);
    }
    if (!parts[0].Size() || !parts[1].Size()) return "";
    // Up to 0.002 along each axis shifts a panel by at most 0.0035, which stays below the 0.01
    // that Join tolerates.
    const double gap = dice_.Chance(0.5) ? 0 : 0.002;
    const VyrMathVector aside(dice_.Between(-gap, gap), dice_.Between(-gap, gap), dice_.Between(-gap, gap));
    const VyrListPtrVyrBody panels{Take(plate, parts[0]),
                                   MakeMoved(Take(plate, parts[1]), VyrMathTransformation({}, aside))};
    const bool makesSolids = dice_.Chance(0.5);
    const auto join = [&](const VyrListPtrVyrBody& inputs, const Run* last) { return Join(inputs, makesSolids, last); };
    // Either panel may be the edited one. No first state is given, so each edit builds on the
    // last.
    return CheckEdits(join, panels, 1 + dice_.Below(2), nullptr);
  }

  // ---- From records

  std::string CheckRecords() {
    const KnownSolid first = MakeSolid(), second = MakeSolid().PutOn(first, dice_);
    // The second set is a little larger, by 1% of the size for the first solid and half of that
    // for the other. The change is small so that both sets may have the same cells, which MapCells
    // needs.
    const double by = 0.01 * first.GetSize();
    const Bodies before = MakeBodies(first, second), now = MakeBodies(first.Grown(by), second.Grown(0.5 * by));
    const int way = dice_.Below(6);
    // One number starts the dice for both operators, so the recorded one and the fresh one are
    // given the same options. With dice_ itself the second would draw others.
    const unsigned options = dice_.Below(1000000);
    const std::unique_ptr<VyrTopOperator> op = MakeOperator(way, before, Dice(options));
    if (!op) return "";
    const std::string name = "record of " + std::to_string(way);
    VyrKroStream record;
    // The stream is set through a static call and not on this operator, so it is taken away right
    // after the run. Ask turns library errors into an outcome, so a failed run reaches that line
    // too.
    VyrKroOperator::SetRecordStream(&record);
    const Outcome plain = Ask(*op);
    VyrKroOperator::SetRecordStream(nullptr);
    // The first context is left without a mapping, to repeat the run on the old bodies. The second
    // leads each recorded body, cell and domain to its twin in the grown set.
    VyrKroReplayContext same(factory_), changed(factory_);
    std::string fault = Replay(record, same).GetDifference(plain);
    if (!fault.empty()) return name + ", again: " + fault;
    for (std::size_t i = 0; i < before.size(); ++i) {
      // Where the sets are not built alike there is no twin for some cell, and the scene gives no
      // verdict.
      if (!MapCells(before[i], now[i], changed)) return "";
    }
    const std::unique_ptr<VyrTopOperator> fresh = MakeOperator(way, now, Dice(options));
    if (!fresh) return "";
    fault = Replay(record, changed).GetDifference(Ask(*fresh));
    return fault.empty() ? "" : name + ", other dimensions: " + fault;
  }

  // ---- On other faces

  std::string CheckPartedFaces() {
    // Sets the surface and the limits that MakeSheet, DrawCuts and RunOnSheet read, so it has to
    // come first.
    DrawSurface();
    const int way = static_cast<int>(GetSetting("WAY", dice_.Below(6)));
    // RunOnSheet takes its dice by value from this seed, so tool, outline and options are the same
    // on both sheets and the edges are the one difference.
    const unsigned seed = dice_.Below(1000000);
    VyrBody* line = nullptr;
    VyrBody* const plain = RunOnSheet(way, MakeSheet({}), Dice(seed), line);
    if (!line || line->GetDimension() != 1) return "";
    // The edges are placed by where the line on the single face runs, which is why that run comes
    // first.
    const Cuts cuts = DrawCuts(*line);
    if (cuts[0].empty() && cuts[1].empty()) return "";
    VyrBody* const parted = RunOnSheet(way, MakeSheet(cuts), Dice(seed), line);
    const std::string name = "faces, way " + std::to_string(way) + ": ";
    // True when just one of the two is null. Past this line both are there or both are missing.
    if (!plain != !parted) return name + "nothing on one of them";
    if (!plain) return "";
    if (const std::string faults = FindFaults(parted); !faults.empty()) return name + faults;
    if (plain->GetNbDomains() != parted->GetNbDomains()) return name + "in pieces";
    const auto measure = [](VyrBody* body) {
      return body->GetDimension() == 1 ? MeasureLength(body) : MeasureArea(body);
    };
    const double expected = measure(plain), found = measure(parted);
    // Over an edge that it crosses at a flat angle a line may leave out what lies within the resolution of it.
    const double room = 0.02 + 1e-4 * expected;
    // A line of length 30 may differ by 0.023, an area of 1600 by 0.18.
    if (std::abs(found - expected) <= room) return "";
    return name + std::to_string(found) + ", not " + std::to_string(expected);
  }

private:
  KnownSolid MakeSolid() { return {static_cast<KnownSolid::Kind>(dice_.Below(5)), dice_}; }
  VyrBody* Take(VyrBody* body, const VyrListPtrVyrCell& faces) {
    const std::unique_ptr<VyrExtractCellsOpe> op(VyrCreateExtractCellsOpe(factory_, &data_, body, faces));
    op->Run();
    return op->GetResult();
  }

  // ---- Plates and what changes them

  // 60 by 40 by 10, its sides in several faces.
  VyrBody* MakePlate() {
    PatchBody parts(*factory_);
    const VyrMathVector sides[3] = {{60, 0, 0}, {0, 40, 0}, {0, 0, 10}};
    // The long sides are split into one to four patches each, while the height of 10 stays whole.
    const int counts[3] = {1 + dice_.Below(4), 1 + dice_.Below(4), 1};
    const auto add = [&](const VyrMathPoint& corner, int k, int l) {
      VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(corner, sides[k], sides[l]));
      plane->SetLimits({{0, 0, plane}, {sides[k].Norm(), sides[l].Norm(), plane}});
      parts.AddPatches(plane, counts[k], counts[l]);
    };
    for (int k = 0; k < 3; ++k) {
      const int l = (k + 1) % 3;
      // For k = 0 this is the top, spanned by x and y, whose normal points up. The bottom in the
      // next line takes y before x, so that its normal points down. The other two pairs go the
      // same way, and all six sides face outwards.
      add(VyrMathO + sides[(k + 2) % 3], k, l);
      add(VyrMathO, l, k);
    }
    return MakeFreeShells(parts.MakeSolid());
  }
  // Through the plate, into it or on it; mostly on a grid.
  VyrBody* MakeTool(double size) {
    // On the grid a place is a multiple of 5, the ends included, so tools often sit right on the
    // borders between faces: a side of 60 in four patches has them at 15, 30 and 45.
    const auto place = [&](double most, int steps) {
      return dice_.Chance(0.6) ? most * dice_.Below(steps + 1) / steps : dice_.Between(0, most);
    };
    const double x = place(60, 12), y = place(40, 8), z = dice_.Chance(0.5) ? 0 : 10;
    const double r = size * (dice_.Chance(0.5) ? 1 : dice_.Between(0.4, 1.6));
    const bool isThrough = dice_.Chance(0.4);
    // The plate reaches from 0 to 10. Through it, a tool goes from -5 to 15. Otherwise it is 4
    // high: at the top it ends flush from 6 to 10, or sticks out from 8 to 12; at the bottom it
    // runs from 0 to 4, or from -2 to 2.
    const double foot = isThrough ? -5 : dice_.Chance(0.3) ? std::min(z, 6.0) : z - 2, height = isThrough ? 20 : 4;
    const auto stand = [&](double level) { return VyrMathAxis::FromNormal({x, y, level}, {0, 0, 1}); };
    switch (dice_.Below(4)) {
      case 0:
        return MakeFreeShells(MakeBox(*factory_, {x - r, y - r, foot}, 2 * r, 1.3 * r, height));
      case 1:
        return MakeFreeShells(MakeCylinder(*factory_, stand(foot), r, height));
      case 2:
        return MakeFreeShells(MakeSphere(*factory_, stand(z), r));
      default:
        return MakeFreeShells(MakeCone(*factory_, stand(8), r, 6));
    }
  }

  template <class Operator>
  static void RunFrom(Operator& op, const Run* last, Run& run) {
    VyrContextForFastRunExt* const context = op.GetContextForFastRun(1)->GetExtensible();
    // The old run has to be handed over before Run. Without one the operator is given nothing to
    // start from and does the full work.
    if (last) context->SetRuns(last->inputs, run.inputs, {last->body}, {last->journal.get()});
    try {
      op.Run();
      // Set only when the run succeeds, so a run with an error has no body.
      run.body = op.GetResult();
    } catch (const VyrError& error) {
      run.error = error.GetMsgId();
    }
  }
  Run Trim(const VyrListPtrVyrBody& inputs, VyrHybSelectionMode sides, const Run* last) {
    Run run{inputs, nullptr, VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList()), ""};
    VyrTopData data(nullptr, run.journal.get());
    const std::unique_ptr<VyrHybTrim> op(
        VyrCreateTopTrimShell(factory_, &data, inputs[1], inputs[2], sides, NO_EXTRAPOLATION));
    RunFrom(*op, last, run);
    return run;
  }
  Run Join(const VyrListPtrVyrBody& inputs, bool makesSolids, const Run* last) {
    Run run{inputs, nullptr, VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList()), ""};
    VyrTopData data(nullptr, run.journal.get());
    // The factory function takes a pointer to a list that is not const, so it is given a copy and
    // the inputs of the run stay as they were.
    VyrListPtrVyrBody bodies = inputs;
    const std::unique_ptr<VyrHybAssemble> op(VyrCreateTopAssemble(factory_, &data, &bodies));
    op->SetTolerance(0.01);
    op->SetVolumeCreationMode(makesSolids);
    RunFrom(*op, last, run);
    return run;
  }
  // Null where the tool misses it.
  VyrBody* Edit(VyrBody* body) {
    const Run run =
        Trim({body, MakeTool(2)}, dice_.Chance(0.6) ? NEGATIVE_POSITIVE_SIDE : NEGATIVE_NEGATIVE_SIDE, nullptr);
    // An error, a result without faces and one with faults all give null, and the caller then
    // skips this edit.
    return run.body && run.body->GetNbCells(2) && FindFaults(run.body).empty() ? run.body : nullptr;
  }

  // One input is edited again and again; each run starts from the one before it. An edit may begin at the first state.
  template <class Work>
  std::string CheckEdits(const Work& work, const VyrListPtrVyrBody& inputs, int edited, VyrBody* firstState) {
    // The first run starts from nothing. If it gives no body, there is nothing to build on and no
    // verdict.
    Run last = work(inputs, nullptr);
    if (!last.body) return "";
    for (int i = 0; i < 4; ++i) {
      VyrListPtrVyrBody now = last.inputs;
      // Going back to the first state drops the earlier edits, so the fast run must also undo what
      // its last result holds of them. Otherwise the edits pile up.
      VyrBody* const next = Edit(firstState && dice_.Chance(0.5) ? firstState : now[edited]);
      if (!next) continue;
      now[edited] = next;
      // Both get the same inputs. The full run is the measure; the fast one may use the last
      // result and its journal.
      const Run full = work(now, nullptr), fast = work(now, &last);
      if (fast.error != full.error) return "edit: error " + fast.error + ", not " + full.error;
      // Here the full run is no measure. The last run is kept, and the next edit starts from the
      // state before this one.
      if (!full.body || !FindFaults(full.body).empty()) continue;
      const std::string fault = CompareRuns(fast, full);
      if (!fault.empty()) return "edit " + std::to_string(i) + ": " + fault;
      // It is the fast result that is carried on, so small errors in its body or journal can add
      // up over the rounds and show later.
      last = fast;
    }
    return "";
  }
  static std::string CompareRuns(const Run& fast, const Run& full) {
    const std::string fault = Measure(fast.body).GetDifference(Measure(full.body));
    if (!fault.empty()) return fault;
    // A gap in the fast journal counts only where the full run's journal has none.
    if (IsComplete(*full.journal, full.inputs, full.body) && !IsComplete(*fast.journal, fast.inputs, fast.body))
      return "the journal has lost a cell";
    for (const VyrBody* const input : full.inputs) {
      VyrListPtrVyrCell cells;
      input->GetAllCells(cells);
      for (VyrCell* const cell : cells) {
        // The two results have different cells, so the images cannot be compared one by one. Their
        // number must agree for each cell of each input.
        if (CountImages(fast, cell) != CountImages(full, cell)) return "a cell has other images";
      }
    }
    return "";
  }

  // ---- Records

  // Two solids' shells, their section, and two sheets of the first.
  using Bodies = std::array<VyrBody*, 5>;

  Bodies MakeBodies(const KnownSolid& first, const KnownSolid& second) {
    // The places in the array are fixed: 0 and 1 the shells, 2 the section, 3 and 4 the sheets.
    // The last three may be null, and MakeOperator checks for that before it uses them.
    Bodies bodies{MakeFreeShells(first.Make(*factory_)), MakeFreeShells(second.Make(*factory_))};
    const std::unique_ptr<VyrHybIntersect> op(VyrCreateTopIntersect(factory_, &data_, bodies[0], bodies[1]));
    op->Run();
    bodies[2] = op->GetResult();
    // Solids may also meet in something other than lines. The ways that need a section are then
    // left out.
    if (bodies[2] && bodies[2]->GetDimension() != 1) bodies[2] = nullptr;
    VyrListPtrVyrCell parts[2];
    // The comparison gives 0 or 1 and so deals the faces out in turn: of six, the first, third and
    // fifth go to one sheet and the others to the second. A single face leaves the second sheet
    // null.
    for (VyrFace* const face : VyrCellsOf<VyrFace>(bodies[0])) parts[parts[0].Size() > parts[1].Size()].Append(face);
    for (const int i : {0, 1}) bodies[3 + i] = parts[i].Size() ? Take(bodies[0], parts[i]) : nullptr;
    return bodies;
  }
  // False when they are not built alike.
  static bool MapCells(VyrBody* from, VyrBody* to, VyrKroReplayContext& context) {
    // Two missing bodies match; one alone means that the sets differ.
    if (!from || !to) return !from && !to;
    context.MapObject(from->GetTag(), to);
    for (const int dimension : {0, 1, 2}) {
      VyrListPtrVyrCell cells, twins;
      from->GetAllCells(cells, dimension);
      to->GetAllCells(twins, dimension);
      if (cells.Size() != twins.Size()) return false;
      // Cells are paired by their place in the lists, which holds because both bodies are built by
      // the same steps. Equal counts are the one sign of this that is tested.
      for (int i = 1; i <= cells.Size(); ++i) context.MapObject(cells[i]->GetTag(), twins[i]);
    }
    for (int i = 1; from->GetDomain(i) && to->GetDomain(i); ++i) {
      context.MapObject(from->GetDomain(i)->GetTag(), to->GetDomain(i));
    }
    return true;
  }

  static Outcome Ask(VyrTopOperator& op) {
    try {
      op.Run();
    } catch (const VyrError& error) {
      // The id stands in for the result, so an operator that fails must fail the same way when it
      // is replayed.
      return {error.GetMsgId()};
    }
    return Measure(op.GetResult());
  }
  static Outcome Replay(VyrKroStream& record, VyrKroReplayContext& context) {
    // The record is read more than once, so it goes back to its start each time, now with the
    // context that tells which objects its tags stand for.
    record.Rewind(&context);
    const std::unique_ptr<VyrKroOperator> op(VyrReplayOperator(record));
    return op ? Ask(*op->IsTopological()) : Outcome{"no replay"};
  }

  // With the options that the dice give; null where it has no inputs.
  std::unique_ptr<VyrTopOperator> MakeOperator(int way, const Bodies& in, Dice dice) {
    // The dice come by value, and what is drawn does not depend on sizes, so two calls with equal
    // dice and bodies of the same build choose alike. A draw that hung on the geometry would give
    // the two operators different options.
    constexpr VyrHybSelectionMode kSides[] = {POSITIVE_POSITIVE_SIDE, NEGATIVE_POSITIVE_SIDE, NEGATIVE_NEGATIVE_SIDE};
    const auto isChosen = [&] { return dice.Chance(0.4); };
    const VyrHybExtrapolationMode mode = isChosen() ? TANGENT_DIRECTION : NO_EXTRAPOLATION;
    if (way == 0) {
      std::unique_ptr<VyrHybTrim> op(
          VyrCreateTopTrimShell(factory_, &data_, in[0], in[1], kSides[dice.Below(3)], mode));
      op->SetSimplifyMode(isChosen());
      op->SetTolerance(isChosen() ? 0.002 : kResolution);
      return op;
    }
    if (way == 1) {
      std::unique_ptr<VyrHybSplit> op(VyrCreateTopSplitShellWithKeepRemove(factory_, &data_, in[0], in[1], mode));
      const VyrListPtrVyrCell picked{VyrCellsOf<VyrFace>(in[0])[1]};
      // The first face is named either as one to keep or as one to remove, with the other list
      // empty.
      isChosen() ? op->SetSelectedCells(picked, {}) : op->SetSelectedCells({}, picked);
      return op;
    }
    if (way == 2) {
      std::unique_ptr<VyrHybIntersect> op(VyrCreateTopIntersect(factory_, &data_, in[0], in[1]));
      // The inner draw is a bool used as a number, and picks the first or the second shell.
      if (isChosen()) op->SetSingleSupportMode(1, in[isChosen()]);
      if (isChosen()) op->SetSecondDomainToIntersect(in[1]->GetDomain(1));
      op->SetBoundaryResultMode(isChosen());
      return op;
    }
    if (way == 3 && in[2]) {
      std::unique_ptr<VyrHybDisconnect> op(isChosen() ? VyrCreateTopDisconnect(factory_, &data_, in[0], in[1], in[2])
                                                      : VyrCreateTopDisconnectShell(factory_, &data_, in[0], in[2]));
      op->SetImprintFollowUpMode(isChosen());
      if (isChosen()) op->SetResultCleaning(1, kResolution);
      return op;
    }
    if (way == 4 && in[3] && in[4]) {
      VyrListPtrVyrBody sheets{in[3], in[4]};
      std::unique_ptr<VyrHybAssemble> op(VyrCreateTopAssemble(factory_, &data_, &sheets));
      op->SetTolerance(isChosen() ? 0.01 : kResolution);
      op->SetVolumeCreationMode(isChosen());
      op->SetSimplifyMode(isChosen());
      op->SetSuppressMode(isChosen());
      return op;
    }
    if (way == 5 && in[2]) {
      // The direction is drawn whether it is used or not, so the draws after it stay the same in
      // both cases.
      VyrMathDirection along(dice.Between(-1, 1), dice.Between(-1, 1), dice.Between(-1, 1));
      std::unique_ptr<VyrHybProject> op(
          VyrCreateTopProject(factory_, &data_, in[2], in[0], isChosen() ? &along : nullptr));
      if (isChosen()) op->SetMaxDistanceValue(dice.Between(0.5, 8));
      op->SetSimplificationMode(isChosen());
      return op;
    }
    return nullptr;
  }

  // ---- Sheets of one face or several

  using Cuts = std::array<std::vector<double>, 2>;  // across U and across V

  void DrawSurface() {
    // Sets surface and limits together, as limits in U and V mean something on their own surface
    // alone.
    const auto take = [&](VyrSurface* surface, std::array<double, 2> low, std::array<double, 2> high) {
      surface_ = surface, low_ = low, high_ = high;
    };
    const VyrMathAxis axis;
    switch (dice_.Below(6)) {
      case 0:
        return take(factory_->CreatePlane(VyrMathPlane(VyrMathO)), {-20, -20}, {20, 20});
      case 1:
        return take(factory_->CreateCylinder(axis, 30, 0, Vyr2PI, -30, 30), {10, -20}, {70, 20});
      case 2:
        return take(factory_->CreateSphere(axis, 30, 0, Vyr2PI, -VyrPIBY2, VyrPIBY2), {10, -20}, {70, 20});
      case 3:
        return take(factory_->CreateTorus(axis, 40, 15, 0, Vyr2PI, 0, Vyr2PI), {15, 5}, {75, 35});
      case 4:
        return take(factory_->CreateCone(axis, 20, 0.4, 0, Vyr2PI, 0, 60), {8, 5}, {50, 50});
      default:
        return take(MakeWavySurface(*factory_, 4, 60, 2), {10, 10}, {50, 50});
    }
  }
  VyrBody* MakeSheet(Cuts cuts) {
    for (const int k : {0, 1}) {
      // With the limits added and sorted, each pair of neighbours bounds a strip. On the plane,
      // one cut at U = 3 gives -20, 3, 20 across and -20, 20 along, hence two faces. Without cuts
      // there is one.
      cuts[k].insert(cuts[k].end(), {low_[k], high_[k]});
      std::ranges::sort(cuts[k]);
    }
    const auto& [us, vs] = cuts;
    PatchBody parts(*factory_);
    for (std::size_t i = 1; i < us.size(); ++i) {
      for (std::size_t k = 1; k < vs.size(); ++k) {
        // The corners go round the rectangle in order. All faces lie on the same surface, so the
        // edges between them add no change of shape.
        const std::vector<VyrSurParam> corners{{us[i - 1], vs[k - 1], surface_},
                                               {us[i], vs[k - 1], surface_},
                                               {us[i], vs[k], surface_},
                                               {us[i - 1], vs[k], surface_}};
        parts.AddFace(surface_, {parts.MakePolygon(surface_, corners)});
      }
    }
    return parts.MakeShell();
  }

  // One edge lies a hair within the reach of the line, or beyond it; another one may cross it just there. None where
  // they would leave the sheet.
  Cuts DrawCuts(const VyrBody& line) {
    // The reach of the line in U and V, found from 401 points on each edge, and for each of the
    // two the place where it is greatest.
    std::array<double, 2> least{1e9, 1e9}, most{-1e9, -1e9}, farthest[2];
    for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(&line)) {
      constexpr int kSteps = 400;
      for (int i = 0; i <= kSteps; ++i) {
        VyrCrvParam at;
        at.SetParam(static_cast<double>(i) / kSteps, edge->GetLimits());
        VyrSurParam uv;
        surface_->GetParam(edge->GetCurve()->EvalPoint(at), uv);
        const std::array<double, 2> place{uv.GetU(), uv.GetV()};
        for (const int k : {0, 1}) {
          least[k] = std::min(least[k], place[k]);
          if (place[k] > most[k]) most[k] = place[k], farthest[k] = place;
        }
      }
    }
    // Positive values put the edge inside the reach, so the line crosses it twice close together
    // or just touches it; negative ones put it beyond. With a reach to 12.5, 5e-4 gives 12.4995
    // and -1.5e-3 gives 12.5015. Zero lies right at the end.
    constexpr double kHairs[] = {0, 1e-4, 5e-4, 9e-4, 1.5e-3, 3e-3, 6e-3, 0.01, 0.02, 0.05, -5e-4, -1.5e-3};
    const double hair = kHairs[dice_.Below(12)] * (dice_.Chance(0.5) ? 1 : dice_.Between(0.5, 1.5));
    const int k = dice_.Below(2);
    const bool isHigh = dice_.Chance(0.5);
    Cuts cuts;
    cuts[k].push_back(isHigh ? most[k] - hair : least[k] + hair);
    if (dice_.Chance(0.4)) {
      // The second edge runs through the outermost point itself, so that a corner of four faces
      // lies there, or else through the middle. The first is possible at the high end alone, as no
      // place is kept for the low one.
      cuts[1 - k].push_back(isHigh && dice_.Chance(0.4) ? farthest[k][1 - k]
                                                        : std::midpoint(least[1 - k], most[1 - k]));
    }
    for (const int j : {0, 1}) {
      // One edge too near the border, or past it, gives up both, since MakeSheet would make a
      // sliver or a face outside the sheet. The caller then has no verdict.
      if (std::ranges::any_of(cuts[j], [&](double cut) { return cut < low_[j] + 0.1 || cut > high_[j] - 0.1; }))
        return {};
    }
    return cuts;
  }

  // A solid's section with the sheet, what lies on one side of it, the faces that it parts, the image of an outline, or
  // its parallel. `line` receives the line that was drawn on the way. Null without one.
  VyrBody* RunOnSheet(int way, VyrBody* sheet, Dice dice, VyrBody*& line) {
    // Cleared first, so the caller does not take a line left from an earlier run for this one.
    line = nullptr;
    // The centre lies in the middle fifth of the sheet. On the plane that is -4 to 4, so with a
    // radius of up to 6 the tool stays within 10 of the origin and clear of the border at 20.
    const double u = std::lerp(low_[0], high_[0], dice.Between(0.4, 0.6)),
                 v = std::lerp(low_[1], high_[1], dice.Between(0.4, 0.6)), radius = dice.Between(2, 6);
    VyrMathVector normal;
    surface_->EvalNormal({u, v, surface_}, normal);
    const VyrMathAxis frame = VyrMathAxis::FromNormal(surface_->EvalPoint({u, v, surface_}), normal);
    if (way > 2) return DrawOnSheet(way, sheet, frame, radius, dice, line);
    // Cylinder and cone start one radius below the surface, so they pass through it and do not
    // merely stand on it.
    const VyrMathAxis foot = VyrMathAxis::FromNormal(frame.FromFrame(0, 0, -radius), normal);
    const int kind = dice.Below(3);
    VyrBody* const tool = MakeFreeShells(kind == 0   ? MakeSphere(*factory_, frame, radius)
                                         : kind == 1 ? MakeCylinder(*factory_, foot, radius, 2.5 * radius)
                                                     : MakeCone(*factory_, foot, radius, 3 * radius));
    const std::unique_ptr<VyrHybIntersect> meet(VyrCreateTopIntersect(factory_, &data_, sheet, tool));
    meet->Run();
    line = meet->GetResult();
    // For way 0 the section is itself the answer. The two other ways need it too: as the line to
    // place edges by, and in way 2 also as what parts the sheet.
    if (way == 0 || !line) return line;
    std::unique_ptr<VyrTopOperator> op;
    if (way == 1) {
      op.reset(VyrCreateTopSplitShell(factory_, &data_, sheet, tool,
                                      dice.Chance(0.5) ? POSITIVE_POSITIVE_SIDE : NEGATIVE_POSITIVE_SIDE,
                                      NO_EXTRAPOLATION));
    } else {
      op.reset(VyrCreateTopDisconnectShell(factory_, &data_, sheet, line));
    }
    op->Run();
    return op->GetResult();
  }
  VyrBody* DrawOnSheet(int way, VyrBody* sheet, const VyrMathAxis& frame, double radius, Dice& dice, VyrBody*& line) {
    // The outline is drawn 3 above the sheet, so that it has to be projected to come onto it.
    const VyrMathAxis above(frame.FromFrame(0, 0, 3), frame.GetFirstDirection(), frame.GetSecondDirection(),
                            frame.GetThirdDirection());
    const double turn = dice.Between(0, 6);
    VyrBody* const outline =
        MakeArcs(*factory_, above, radius, turn, turn + (dice.Chance(0.6) ? Vyr2PI : dice.Between(2, 5)));
    VyrMathDirection down(-frame.GetThirdDirection());
    const std::unique_ptr<VyrHybProject> project(
        VyrCreateTopProject(factory_, &data_, outline, sheet, dice.Chance(0.6) ? &down : nullptr));
    project->Run();
    line = project->GetResult();
    if (way == 3 || !line) return line;
    // The law has the same value at both ends, so the parallel keeps one distance all along.
    const double places[2] = {0, 1}, distance = dice.Between(0.3, 3), distances[2] = {distance, distance};
    VyrLaw* const law = factory_->CreateInterpolatedLaw(2, places, distances);
    const short side = dice.Chance(0.5) ? 1 : -1;
    const std::unique_ptr<VyrDistanceTool> tool(way == 4
                                                    ? VyrCreateTopEuclidianDistanceTool(factory_, &data_, side, law)
                                                    : VyrCreateTopGeodesicDistanceTool(factory_, &data_, side, law));
    const std::unique_ptr<VyrTopParallel> op(VyrCreateTopParallel(factory_, &data_, line, sheet, tool.get()));
    op->Run();
    // The edges are then placed by the reach of the parallel, not of the line it came from. Where
    // there is no parallel, `line` keeps the projection and null is returned, so the parted sheet
    // must give none either.
    if (VyrBody* const parallel = op->GetResult()) return line = parallel;
    return nullptr;
  }

  VyrSurface* surface_ = nullptr;
  std::array<double, 2> low_, high_;  // of the sheet
};
}  // namespace

int main(int argc, char** argv) {
  return SearchScenes<Scene>(
      argc, argv, {&Scene::CheckEditedTrims, &Scene::CheckEditedJoins, &Scene::CheckRecords, &Scene::CheckPartedFaces});
}
