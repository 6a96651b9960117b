// Names that a host keeps for cells: the first cells to which one journal of all steps leads. A part that is built
// elsewhere, or a little larger, has the same names on cells of the same size after each step. Parts are solids that
// are cut, swept from a sketch, changed by moved faces or healed, lines on some faces of a solid, and sections that are
// split; KIND=2 builds one kind only. SKIPS=2,3 leaves steps out, and VERBOSE=1 tells them.
#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <memory>
#include <set>

#include "BodyMeasures.h"
#include "Former.h"
#include "MovedBody.h"
#include "PatchBody.h"
#include "PrimitiveFactories.h"
#include "Search.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrError.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrKroJournalList.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrReportedCells.h"
#include "VyrVertex.h"

namespace {

// Pitch of the grid for a part of scale 1. At() multiplies it by the scale, so 3 steps are 15, or
// 15.195 at a scale of 1.013.
constexpr double kGrid = 5;
// Of lengths: joints of parts that lie aside may settle on either one.
constexpr double kRoom = 0.02;

// Size and place are divided by the scale, and the place is taken in the frame of the part, so
// cells of two parts can be compared as they are. Only name and size decide in Compare; the place
// is there to be told.
struct NamedCell {
  std::string name;
  double size;
  VyrMathVector at;

  std::string Tell() const {
    char text[300];
    // GetName ends each origin with a space, so none is needed between name and size. A text that
    // is too long is cut off at 299 characters.
    std::snprintf(text, sizeof text, "(%s%.4f at %.3f %.3f %.3f) ", name.c_str(), size, at.GetX(), at.GetY(),
                  at.GetZ());
    return text;
  }
};

// A refusal is an error of the operator and is accepted if the other part has one at the same
// step. A fault comes from the checks here and always ends the comparison. A step that is skipped,
// refused or without result has no cells.
struct Step {
  std::string what, refusal, fault;
  std::vector<NamedCell> cells[3];  // by dimension
};

// Does the same steps for the same seed, wherever it stands and however large it is.
class Part {
public:
  // The members are set in the order of their declaration, so shop_ must stay above factory_,
  // which is taken from it.
  Part(int seed, const VyrMathAxis& frame, double scale)
      : shop_(seed), dice_(seed), frame_(frame), scale_(scale), factory_(shop_.GetFactory()) {
    shop_.SetFrame(frame);
  }

  // Can be called once for each part, as the steps are moved out at the end. Only texts thrown as
  // faults are caught here; a VyrError from outside Do passes through.
  std::vector<Step> Build(int kind) {
    constexpr std::array<void (Part::*)(), kNbKinds> kKinds{&Part::BuildSolid, &Part::BuildSwept,
                                                            &Part::BuildMoved, &Part::BuildHealed,
                                                            &Part::BuildLines, &Part::BuildSections};
    try {
      (this->*kKinds.at(kind))();
    } catch (const std::string& fault) {
      // Do adds its step before it does anything that can throw a fault, so the last step is the
      // one that failed. Names asked for between two steps also put their fault on the step
      // before.
      steps_.back().fault = fault;
    }
    return std::move(steps_);
  }
  static constexpr int kNbKinds = 6;

private:
  // ---- Kinds of parts
  void BuildSolid() { BuildSolid(3 + dice_.Below(4)); }
  // The choice to simplify is drawn once and holds for each later Cut of this part, also for those
  // that other kinds add after this solid. Swept parts do not come here and keep 0.
  void BuildSolid(int cuts) {
    body_ = Begin(MakeSolid(true));
    simplifies_ = dice_.Below(2);
    for (int i = 0; i < cuts; ++i) Cut();
  }

  // The sketch stands on the axis that it may be turned about: its x is the distance from that
  // axis, its y the height along it. Pushing goes along the second direction, which is square to
  // the plane of the sketch.
  void BuildSwept() {
    const VyrMathPoint foot = frame_.FromFrame(At(4), At(4));
    VyrBody* const sketch = Begin(MakeSketch(foot));
    const VyrMathAxis axis(foot, frame_.GetFirstDirection(), frame_.GetSecondDirection(), frame_.GetThirdDirection());
    // The angle goes in eighths from 45 degrees to a full turn, the height from 2 to 6 grid steps.
    const double angle = Vyr2PI / 8 * (1 + dice_.Below(8)), height = At(2 + dice_.Below(5));
    const bool turns = dice_.Chance(0.6);
    Do(turns ? "turned" : "pushed", [&](VyrTopData* data) {
      std::unique_ptr<VyrSweepBasic> sweep;
      if (turns) sweep = std::make_unique<VyrRevolBasic>(factory_, data, sketch, axis, 0, angle, 0);
      if (!turns) sweep = std::make_unique<VyrPrismBasic>(factory_, data, sketch, axis.GetSecondDirection(), 0, height);
      sweep->SetSurfacicResult(0);
      // Do takes over the operator and deletes it after the run.
      return sweep.release();
    });
    // Begin does not set body_, so it is still null when the sweep was refused, and there is
    // nothing to cut.
    for (int cuts = 1 + dice_.Below(3); body_ && cuts > 0; --cuts) Cut();
  }

  void BuildMoved() {
    BuildSolid(1 + dice_.Below(3));
    for (int moves = 1 + dice_.Below(2); moves > 0; --moves) {
      // Pick gives null when no face has a name of its own; the move is left out then, but the cut
      // is still done. The cast holds because dimension 2 gives faces only.
      if (auto* const face = static_cast<VyrFace*>(Pick(2))) Move(face);
      Cut();
    }
  }

  // In two parts, of which one lies a little aside.
  void BuildHealed() {
    BuildSolid(1 + dice_.Below(2));
    VyrListPtrVyrCell parts[2];
    // The faces are dealt out in the order of their names, so each build of the part puts the same
    // faces into the same sheet, whatever order the body has them in. Faces that share a name go
    // into neither.
    for (VyrCell* const face : SortByNames(2)) parts[dice_.Below(2)].Append(face);
    if (!parts[0].Size() || !parts[1].Size()) return;
    // Each Do replaces body_, but both sheets must come from the same solid.
    VyrBody* const whole = body_;
    VyrListPtrVyrBody sheets;
    for (const VyrListPtrVyrCell& faces : parts) {
      Do("extracted", [&](VyrTopData* data) { return VyrCreateExtractCellsOpe(factory_, data, whole, faces); });
      sheets.Append(body_);
    }
    // At most 0.01 in each direction, so the sheets are less than 0.018 apart, well within the
    // tolerance of 0.05 with which they are joined.
    const auto pick = [&] { return scale_ * dice_.Between(-0.01, 0.01); };
    const double x = pick(), y = pick(), z = pick();
    // The difference of two points turns a shift within the frame into one in space, so the sheet
    // moves the same way relative to the part wherever that stands.
    const VyrMathTransformation aside({}, frame_.FromFrame(x, y, z) - frame_.GetOrigin());
    // The moved sheet gets names as a new body, since no step leads from the old cells to its own.
    // Lists count from 1, so this is the second sheet.
    sheets[2] = Begin(MakeMoved(sheets[2], aside));
    Do("joined", [&](VyrTopData* data) {
      VyrHybAssemble* const join = VyrCreateTopAssemble(factory_, data, &sheets);
      join->SetTolerance(0.05);
      return join;
    });
    Do("healed", [&](VyrTopData* data) {
      VyrTopHealOperator* const heal = VyrCreateTopHealOperator(factory_, data, body_);
      heal->SetGlobalHealing(1);
      return heal;
    });
    Cut();
  }

  // The border of some faces, or a line that is projected on them, its parallel, and the faces parted by that.
  void BuildLines() {
    BuildSolid(1 + dice_.Below(3));
    VyrListPtrVyrCell faces;
    // The same face can be picked again, so three draws may give fewer than three faces.
    for (int count = 1 + dice_.Below(3); count > 0; --count) {
      if (VyrCell* const face = Pick(2)) faces.AppendIfAbsent(face);
    }
    if (!faces.Size()) return;
    Do("extracted", [&](VyrTopData* data) { return VyrCreateExtractCellsOpe(factory_, data, body_, faces); });
    VyrBody* const shell = body_;
    // Picked faces that do not hang together give several domains. The part ends here then, with
    // the steps it has.
    if (shell->GetNbDomains() != 1) return;
    const bool isBorder = dice_.Chance(0.3);
    if (isBorder) {
      Do("border", [&](VyrTopData* data) {
        return VyrCreateTopBoundary(factory_, data, shell, nullptr, nullptr, NO_CONTINUITY);
      });
    } else {
      Project(shell);
    }
    // A refused step leaves body_ as it was, so body_ differs from the shell only if there are
    // lines. The parallel is taken of these lines and replaces them.
    if (body_ != shell && dice_.Chance(0.6)) Offset(shell);
    if (body_ == shell) return;
    VyrBody* const lines = body_;
    // Put back before the parting, so that a refusal there leaves the shell for the cut and not
    // the lines.
    body_ = shell;
    Do("parted", [&](VyrTopData* data) { return VyrCreateTopDisconnectShell(factory_, data, shell, lines); });
    Cut();
  }

  void BuildSections() {
    BuildSolid(1 + dice_.Below(2));
    // The solid is read from body_ first; Begin leaves body_ alone, so both new solids are only
    // operands. The section then takes the place of the solid, unless there is none.
    VyrBody *const solid = body_, *const tool = Begin(MakeSolid(false)), *const cutter = Begin(MakeSolid(false));
    Do("section", [&](VyrTopData* data) { return VyrCreateTopIntersect(factory_, data, solid, tool); });
    if (body_ == solid) return;
    VyrBody* const section = body_;
    const VyrHybSelectionMode side = dice_.Chance(0.5) ? POSITIVE_POSITIVE_SIDE : NEGATIVE_NEGATIVE_SIDE;
    Do("split", [&](VyrTopData* data) { return VyrCreateTopSplitWire(factory_, data, section, cutter, side); });
  }

  // ---- Steps
  template <class Make>
  void Do(const char* what, const Make& make) {
    // The reference stays good because no step is added while this one runs.
    Step& step = steps_.emplace_back();
    step.what = what + std::string(" ") + std::to_string(steps_.size());
    const char* const skipped = std::getenv("SKIPS");
    // Commas on both sides keep 2 from being found in 12: step 2 looks for ",2," in ",2,3,". What
    // is not found gives the largest number, and one more makes it 0. The skipped step stays in
    // the list, so later numbers do not shift.
    if (skipped && ("," + std::string(skipped) + ",").find("," + std::to_string(steps_.size()) + ",") + 1) return;
    // Each step writes to a journal of its own, which joins the common one only after the result
    // has passed its check. A refused step thus leaves nothing behind.
    const auto own = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList());
    VyrTopData data(nullptr, own.get());
    VyrBody* result = nullptr;
    try {
      // The type is that of the operator which make returns, so it is deleted as what it is. The
      // call inside decltype is not carried out. Errors while the operator is made count as
      // refusals too.
      const std::unique_ptr<std::remove_pointer_t<decltype(make(&data))>> op(make(&data));
      op->Run();
      result = op->GetResult();
    } catch (const VyrError& error) {
      step.refusal = error.what();
    }
    if (std::getenv("VERBOSE")) {
      std::fprintf(stderr, "%s: %d faces, %d edges %s\n", step.what.c_str(), result ? result->GetNbCells(2) : 0,
                   result ? result->GetNbCells(1) : 0, step.refusal.c_str());
    }
    // body_ remains the last good result, and the next step goes on from it.
    if (!result) return;
    if (const std::string faults = FindFaults(result); !faults.empty()) throw faults;
    // The order matters: NoteCells reads body_ and asks the common journal for names, so both must
    // be up to date before it is called.
    journal_->InsertJournal(own.get());
    results_.push_back(body_ = result);
    NoteCells(step);
  }

  void Cut() {
    VyrBody* const tool = Begin(MakeSolid(false));
    const bool adds = dice_.Chance(0.4);
    Do(adds ? "united" : "cut", [&](VyrTopData* data) {
      // Negative keeps what lies outside the other body, positive what lies inside. Two negatives
      // unite; a negative body with a positive tool takes the tool away.
      VyrHybTrim* const trim = VyrCreateTopTrimShell(
          factory_, data, body_, tool, adds ? NEGATIVE_NEGATIVE_SIDE : NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION);
      trim->SetSimplifyMode(simplifies_);
      return trim;
    });
  }

  void Move(VyrFace* face) {
    // A whole grid step can bring the face level with other ones; 1.7 takes a face that lies on
    // the grid off it.
    const double far = scale_ * (dice_.Chance(0.5) ? 1 : -1) * (dice_.Chance(0.5) ? kGrid : 1.7);
    const VyrMathDirection axes[] = {frame_.GetFirstDirection(), frame_.GetSecondDirection(),
                                     frame_.GetThirdDirection()};
    const VyrMathVector way = axes[dice_.Below(3)] * far;
    Do("moved", [&](VyrTopData* data) {
      VyrTopFlexiblePlus* const move = VyrCreateFlexiblePlusOperator(factory_, data, body_);
      VyrListPtrVyrFace faces{face};
      move->SetFacesTransfo(faces, VyrMathTransformation({}, way));
      return move;
    });
  }

  // A line or a circle square to the way, so that no image lies on itself.
  void Project(VyrBody* shell) {
    VyrMathVector corner;
    const VyrListPtrVyrVertex corners = VyrCellsOf<VyrVertex>(shell);
    for (const VyrVertex* const vertex : corners) corner += frame_.ToFrame(vertex->GetMathPoint());
    // Turns the sum over all corners into their mean, counted in grid steps. For x of 10 and 15
    // the sum 25 gives 2.5. The added 0.01 makes it 2.51, so it rounds to 3 and the middle is at
    // 15. Without that, tiny differences between two placements could round a half up in one and
    // down in the other.
    const double steps = 1 / (At(1) * corners.Size());
    const auto round = [&](double value) { return At(1) * std::round(value * steps + 0.01); };
    const VyrMathPoint middle = frame_.FromFrame(round(corner.GetX()), round(corner.GetY()), round(corner.GetZ()));
    const VyrMathDirection axes[] = {frame_.GetFirstDirection(), frame_.GetSecondDirection(),
                                     frame_.GetThirdDirection()};
    const int k = dice_.Below(3);
    // The two directions after k in turn, so that u and v span the plane square to the way of
    // projection.
    const VyrMathVector &u = axes[(k + 1) % 3], &v = axes[(k + 2) % 3];
    const double angle = dice_.Chance(0.5) ? 0 : dice_.Between(0, 3), length = At(1 + dice_.Below(8));
    const VyrMathVector along = u * std::cos(angle) + v * std::sin(angle);
    VyrCurve* curve = nullptr;
    if (dice_.Chance(0.5)) curve = factory_->CreateLine(middle - along * length, middle + along * length);
    if (!curve) curve = factory_->CreateCircle(VyrMathPlane(middle, u, v), length / 4, 0, Vyr2PI);
    // Without a journal: the wire is an input, and Begin names its cells.
    VyrTopData none;
    VyrBody* const line = Begin(VyrCreateWire(factory_, &none, 1, &curve, nullptr, nullptr));
    VyrMathDirection way = axes[k];
    Do("projected", [&](VyrTopData* data) { return VyrCreateTopProject(factory_, data, line, shell, &way); });
  }

  void Offset(VyrBody* shell) {
    // The law has the same distance at both ends, so the parallel keeps one distance all along.
    const double far = scale_ * (dice_.Chance(0.5) ? 1 : 2.5), places[] = {0, 1}, distances[] = {far, far};
    VyrLaw* const law = factory_->CreateInterpolatedLaw(2, places, distances);
    const short side = dice_.Chance(0.5) ? 1 : -1;
    const int corners = dice_.Chance(0.5) ? VyrExtrapolTangency : VyrExtrapolCorner;
    // Both tools live outside the lambda because the operator still uses them when Do runs it.
    // They are released in reverse order, the joints before the distance tool they were made with.
    std::unique_ptr<VyrDistanceTool> tool;
    std::unique_ptr<VyrExtrapolParallelTool> joints;
    Do("offset", [&](VyrTopData* data) {
      tool.reset(VyrCreateTopEuclidianDistanceTool(factory_, data, side, law));
      joints.reset(CreateExtrapolParallelTool(factory_, data, tool.get(), shell, corners));
      return VyrCreateTopParallel(joints.get(), body_);
    });
  }

  // ---- Names
  // Cells of new bodies have names of their own.
  VyrBody* Begin(VyrBody* body) {
    for (const int dimension : {0, 1, 2}) {
      VyrListPtrVyrCell cells;
      body->GetAllCells(cells, dimension);
      // The order in which a result has its cells may differ, and the point that stands for a face.
      const auto getPlace = [&](const VyrCell* cell) {
        // A vertex or an edge is placed by its own point, a face by the sum over the points of its
        // edges.
        VyrListPtrVyrCell parts{const_cast<VyrCell*>(cell)};
        if (dimension == 2) parts.RemoveAll(), cell->GetAllCells(parts, 1);
        VyrMathVector sum;
        for (const VyrCell* const part : parts) sum += frame_.ToFrame(part->GetRepresentativePoint());
        // Unequal weights keep cells apart that differ in one direction only, and rounding to
        // thousandths hides small differences of computing. A point at 5, 10, 0 gives 12000, at a
        // scale of 1.013 as well. Cells with equal places keep the order of the body.
        return std::round((sum.GetX() + 0.7 * sum.GetY() + 0.31 * sum.GetZ()) / scale_ * 1e3);
      };
      std::ranges::stable_sort(cells, {}, getPlace);
      int number = 0;
      for (const VyrCell* const cell : cells) {
        // Number of the body, letter of the dimension, number in the sorted order: the third edge
        // of the second body is 1E3. The body must join inputs_ only after this, as the size is
        // its number.
        names_[cell] = std::to_string(inputs_.size()) + "VEF"[dimension] + std::to_string(++number);
      }
    }
    inputs_.push_back(body);
    return body;
  }

  std::string GetName(VyrCell* cell) {
    VyrListPtrVyrGeometry firsts;
    journal_->FindFirsts(cell, firsts, 1);
    // A set sorts the names and drops repeated ones, so the order in which the journal finds the
    // origins has no effect: 1F2 and 0F6 always give "0F6 1F2 ".
    std::set<std::string> origins;
    // A step may keep a cell of an input as it is; such a cell is its own origin.
    if (names_.count(cell)) origins.insert(names_[cell]);
    for (VyrGeometry* const first : firsts) {
      const auto* const origin = static_cast<const VyrCell*>(first);
      // Sweeps say nothing of edges and vertices inside a body.
      const auto isInner = [&](const VyrBody* body) { return origin->IsIn(body) && !VyrIsReportedCell(body, origin); };
      // An origin without a name is accepted only if it lies inside an earlier result and is not
      // reported there. It is then called "?", and several of them count as one.
      if (!names_.count(first) && std::ranges::none_of(results_, isInner)) throw std::string("an unknown origin");
      origins.insert(names_.count(first) ? names_[first] : "?");
    }
    // The ends of a parallel come from nothing.
    const bool mayBeNew = cell->GetDimension() == 0 || !VyrIsReportedCell(body_, cell);
    if (origins.empty() && !mayBeNew) throw std::string("a cell comes from nothing");
    std::string name;
    for (const std::string& origin : origins) name += origin + " ";
    return name;
  }

  void NoteCells(Step& step) {
    for (const int dimension : {0, 1, 2}) {
      VyrListPtrVyrCell cells;
      body_->GetAllCells(cells, dimension);
      for (VyrCell* const cell : cells) {
        // The root of the area is a length as well, so one division by the scale and one limit fit
        // faces and edges. An area of 102.617 at 1.013 gives 10.13 and then 10, like an area of
        // 100 at scale 1.
        const double size = dimension == 2 ? std::sqrt(MeasureArea(cell)) : dimension ? MeasureLength(cell) : 0;
        const VyrMathVector at = frame_.ToFrame(cell->GetRepresentativePoint());
        step.cells[dimension].push_back({GetName(cell), size / scale_, at * (1 / scale_)});
      }
    }
  }

  // Those that share their name with another one are left out.
  VyrListPtrVyrCell SortByNames(int dimension) {
    // The map puts the cells in the order of their names, which does not depend on their order in
    // the body.
    std::map<std::string, VyrListPtrVyrCell> named;
    VyrListPtrVyrCell cells, sorted;
    body_->GetAllCells(cells, dimension);
    for (VyrCell* const cell : cells) named[GetName(cell)].Append(cell);
    for (const auto& [name, same] : named) {
      if (same.Size() == 1) sorted.Append(same[1]);
    }
    return sorted;
  }
  VyrCell* Pick(int dimension) {
    // Drawn before the cells are known, so each call uses up one number even if nothing can be
    // picked. 17 with five cells gives the third: 17 % 5 is 2, and lists count from 1.
    const int which = dice_.Below(1000);
    const VyrListPtrVyrCell cells = SortByNames(dimension);
    return cells.Size() ? cells[1 + which % cells.Size()] : nullptr;
  }

  // ---- Geometry on a grid, so that things fall together often
  double At(int steps) const { return kGrid * scale_ * steps; }

  VyrBody* MakeSketch(const VyrMathPoint& foot) {
    std::vector<std::pair<double, double>> outer, inner;
    const bool touchesAxis = dice_.Chance(0.5);
    double height = 0;
    for (int levels = 2 + dice_.Below(3); levels > 0; --levels) {
      // Outer corners are 3 to 8 steps from the axis, inner ones at most 2, and each level is
      // higher than the last. The outline therefore cannot cross itself.
      outer.emplace_back(At(3 + dice_.Below(6)), height);
      inner.emplace_back(touchesAxis ? 0 : At(1 + dice_.Below(2)), height);
      height += At(1 + dice_.Below(5));
    }
    // Up the outer side and back down the inner one: two levels give outer 0, outer 1, inner 1,
    // inner 0, which is a closed round.
    outer.insert(outer.end(), inner.rbegin(), inner.rend());
    VyrPlane* const plane =
        factory_->CreatePlane(VyrMathPlane(foot, frame_.GetFirstDirection(), frame_.GetThirdDirection()));
    std::vector<VyrSurParam> corners;
    for (const auto& [x, y] : outer) corners.emplace_back(x, y, plane);
    PatchBody sketch(*factory_);
    sketch.AddFace(plane, {sketch.MakePolygon(plane, corners)});
    return sketch.MakeShell();
  }

  // The first solid is a block or an upright pin of 6 to 8 steps. Others may be of all five kinds,
  // turned along an axis, 1 to 6 steps large and up to 8 steps from the origin, so they often
  // reach into the first. Axis and place are drawn even where the kind does not use them.
  VyrBody* MakeSolid(bool isFirst) {
    const int kind = dice_.Below(isFirst ? 2 : 5), axis = dice_.Below(6);
    const int x = dice_.Below(9), y = dice_.Below(9), z = dice_.Below(9);
    const VyrMathPoint place = isFirst ? VyrMathO : VyrMathPoint(At(x), At(y), At(z));
    const VyrMathVector axes[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {-1, 0, 0}, {0, -1, 0}, {0, 0, -1}};
    double sizes[3];
    for (double& size : sizes) size = At(isFirst ? 6 + dice_.Below(3) : 1 + dice_.Below(6));
    const auto [a, b, c] = sizes;
    if (kind == 0) return shop_.Block(place, a, b, c);
    if (kind == 1)
      return isFirst ? shop_.Pin({At(4), At(4), 0}, axes[2], a / 2, b) : shop_.Pin(place, axes[axis], a / 2, b);
    if (kind == 2) return shop_.Cone(place, axes[axis], a / 2, b);
    // The second size of the ring is at most 0.4 of the first, whatever b is.
    return kind == 3 ? shop_.Ball(place, a / 2) : shop_.Ring(place, axes[axis], a, std::min(a, b) / 2.5);
  }

  Workshop shop_;
  Dice dice_;
  const VyrMathAxis frame_;
  const double scale_;
  VyrGeoFactory* const factory_;
  const VyrRef<VyrKroJournalList> journal_ = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList());
  // The place of a body in inputs_ is the number in its names. results_ is kept to look for
  // origins that the journal does not report.
  std::vector<VyrBody*> inputs_, results_;
  // Holds cells of inputs only, by their address. Look with count first, as the brackets would add
  // an empty name.
  std::map<const VyrGeometry*, std::string> names_;
  VyrBody* body_ = nullptr;  // the last result
  short simplifies_ = 0;
  std::vector<Step> steps_;
};

// Both lists are copies, because each match is taken out of the second. Cells with the same name
// must therefore occur equally often: three against two leaves one missing. What is left on either
// side is told.
std::string Compare(std::vector<NamedCell> first, std::vector<NamedCell> second) {
  std::string missing, added;
  for (const NamedCell& cell : first) {
    const auto same = std::ranges::find_if(second, [&](const NamedCell& other) {
      return other.name == cell.name && std::abs(other.size - cell.size) < kRoom;
    });
    same == second.end() ? void(missing += cell.Tell()) : void(second.erase(same));
  }
  for (const NamedCell& cell : second) added += cell.Tell();
  return missing.empty() && added.empty() ? "" : missing + "are here " + added;
}

std::string Compare(const std::vector<Step>& first, const std::vector<Step>& second) {
  // Goes through the steps in order, so the first one that differs is told and not what follows
  // from it.
  for (std::size_t i = 0; i < std::min(first.size(), second.size()); ++i) {
    const Step &a = first[i], &b = second[i];
    for (const Step* const step : {&a, &b}) {
      if (!step->fault.empty()) return step->what + ": " + step->fault;
    }
    // Both may refuse, even with different words; only a refusal by one alone is a difference.
    if (a.refusal.empty() != b.refusal.empty()) return "R " + a.what + ": " + a.refusal + b.refusal;
    for (const int dimension : {2, 1, 0}) {
      const std::string difference = Compare(a.cells[dimension], b.cells[dimension]);
      if (!difference.empty()) return a.what + ": " + difference;
    }
  }
  return first.size() == second.size() ? "" : "other steps";
}

std::string Run(int seed) {
  const int kind = PickKind(seed, Part::kNbKinds);
  Dice dice(seed + 77);
  const auto pick = [&] { return VyrMathVector(dice.Between(-1, 1), dice.Between(-1, 1), dice.Between(-1, 1)); };
  // z is square to x, and z ^ x completes the frame: x along 1, 0, 0 and z along 0, 0, 1 give 0,
  // 1, 0.
  const VyrMathVector x = pick(), z = x ^ pick();
  const VyrMathAxis elsewhere(VyrMathO + pick() * 100, x, z ^ x, z);
  // The steps hold only texts and numbers, so they can outlive the part that made them.
  const std::vector<Step> first = Part(seed, {}, 1).Build(kind);
  const std::string fault = Compare(first, Part(seed, elsewhere, 1).Build(kind));
  // The larger part stands where the first one does, so only the size differs; it is built only if
  // the moved part had the same names.
  return fault.empty() ? Compare(first, Part(seed, {}, 1.013).Build(kind)) : fault;
}

}  // namespace

int main(int argc, char** argv) {
  return SearchSeeds(argc, argv, Run);
}
