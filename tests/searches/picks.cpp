// Edges and faces picked on solids that were cut by others: chains and rows of edges, borders followed along their
// smooth parts, skins torn until they lie flat or taken apart in sheets whose common borders are found and made one.
// Outlines are stamped into sheets that unroll. One journal leads back through steps of all kinds. KIND=2 runs one of
// the checks only.
#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <numeric>
#include <set>

#include "BodyMeasures.h"
#include "Cutting.h"
#include "HybridFactories.h"
#include "KnownSolid.h"
#include "MovedBody.h"
#include "PatchBody.h"
#include "SplitFactories.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrBody.h"
#include "VyrCEFCoincidentEdges.h"
#include "VyrCellsOf.h"
#include "VyrCreateTopAssemble.h"
#include "VyrCylinder.h"
#include "VyrDistancePointBody.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrError.h"
#include "VyrExtractCellsOpe.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHybAssemble.h"
#include "VyrHybBoundary.h"
#include "VyrHybDisconnect.h"
#include "VyrHybIntersect.h"
#include "VyrHybPropagateMode.h"
#include "VyrHybSplit.h"
#include "VyrHybTrim.h"
#include "VyrKroJournalList.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrPlane.h"
#include "VyrSelectEdgeOpe.h"
#include "VyrSurParam.h"
#include "VyrTopBoundaryHomogenize.h"
#include "VyrTopCoincidentEdgesFinder.h"
#include "VyrTopMultiDisconnect.h"
#include "VyrTopTearEdges.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrTransfoManager.h"
#include "VyrVertex.h"

namespace {
// Distances in the bodies' own units. The cutting operators get it as their tolerance, CheckTorn
// as room for border lengths, and LiesOnOrigins allows three times as much.
constexpr double kResolution = 1e-3;

// Empty means agreement. A room of 0 asks for equal values, as for counts of edges or vertices. A
// value that is not a number fails the comparison and so is reported.
std::string Compare(const std::string& what, double value, double expected, double room) {
  if (std::abs(value - expected) <= room) return "";
  return what + ": " + std::to_string(value) + ", not " + std::to_string(expected);
}

// ---- Outlines on a sheet that is laid out flat

struct Place {
  // Coordinates on the sheet once it is laid out. On a cylinder x is the length of the arc, not an
  // angle.
  double x, y;
};
// The direction matters: GetSide calls the left of it positive.
struct Line {
  Place from, to;
};
using Outline = std::vector<Place>;  // convex, counter-clockwise
// Room for rounding in lengths; Clip also takes it as the smallest area that counts.
constexpr double kSame = 1e-7;

double GetLength(const Line& line) {
  return std::hypot(line.to.x - line.from.x, line.to.y - line.from.y);
}
// The signed distance from the endless line, positive to the left. For a line from (0, 0) to (4,
// 0) and the place (1, 2) it is (4 * 2 - 0) / 4 = 2. The line must have a length, as that is the
// divisor.
double GetSide(const Line& line, const Place& at) {
  const double x = line.to.x - line.from.x, y = line.to.y - line.from.y;
  return (x * (at.y - line.from.y) - y * (at.x - line.from.x)) / GetLength(line);
}
// Unlike GetSide this looks at the piece between both ends, so a place further along the same
// endless line is not on it.
bool IsOn(const Line& line, const Place& at) {
  const double x = line.to.x - line.from.x, y = line.to.y - line.from.y, length = GetLength(line);
  const double along = (x * (at.x - line.from.x) + y * (at.y - line.from.y)) / length;
  return std::abs(GetSide(line, at)) < kSame && along > -kSame && along < length + kSame;
}
// The remainder closes the outline: the last line leads back to the first corner.
std::vector<Line> GetLines(const Outline& outline) {
  std::vector<Line> lines;
  for (std::size_t i = 0; i < outline.size(); ++i) lines.push_back({outline[i], outline[(i + 1) % outline.size()]});
  return lines;
}
// Positive when the corners go round counter-clockwise, negative otherwise, which PickStamp uses
// to turn triangles round. A rectangle of 4 by 2 from the origin gives 0 + 4 + 4 + 0 = 8.
double GetArea(const Outline& outline) {
  double area = 0;
  for (const auto& [from, to] : GetLines(outline)) area += (from.x * to.y - to.x * from.y) / 2;
  return area;
}
Outline MakeRectangle(double x0, double x1, double y0, double y1) {
  return {{x0, y0}, {x1, y0}, {x1, y1}, {x0, y1}};
}
// What lies left of the line, or with -1 right of it.
Outline Clip(const Outline& outline, const Line& line, int side) {
  // Walks round the outline, keeps the corners on the wanted side and adds one wherever a side
  // crosses the line. This works because outlines are convex: what is left is one convex piece.
  Outline kept;
  for (const auto& [from, to] : GetLines(outline)) {
    const double a = side * GetSide(line, from), b = side * GetSide(line, to);
    // Corners on the line stay in the pieces on both sides of it.
    if (a > -kSame) kept.push_back(from);
    // Both ends must be clearly off the line. Otherwise a corner that lies on it would be kept
    // above and added here a second time.
    if ((a > kSame && b < -kSame) || (a < -kSame && b > kSame)) {
      // The distances a and b have opposite signs. With a = 1 and b = -3 the crossing lies 1 / (1
      // + 3) = 0.25 of the way along.
      kept.push_back({from.x + (to.x - from.x) * a / (a - b), from.y + (to.y - from.y) * a / (a - b)});
    }
  }
  // A line that merely touches the outline leaves a point or a side, which counts as nothing.
  return kept.size() > 2 && GetArea(kept) > kSame ? kept : Outline();
}

// The parts into which walls cut an outline, in rising order. Where its ends meet after one turn the parts go on.
std::vector<double> GetPartedAreas(const Outline& whole, const std::vector<Line>& walls, double turn) {
  // Works in two steps. Walls first cut along their endless lines, which gives too many cells;
  // then cells are joined again over sides on which no wall really lies.
  std::vector<Outline> cells{whole};
  for (const Line& wall : walls) {
    std::vector<Outline> cut;
    for (const Outline& cell : cells) {
      for (const int side : {1, -1}) {
        if (Outline part = Clip(cell, wall, side); !part.empty()) cut.push_back(std::move(part));
      }
    }
    cells = std::move(cut);
  }
  // Cells that belong together lead to the same root, at first each to itself.
  std::vector<int> group(cells.size());
  std::iota(group.begin(), group.end(), 0);
  // Shortens the way to the root as it goes, so later lookups are quick.
  const std::function<int(int)> find = [&](int i) { return group[i] == i ? i : group[i] = find(group[i]); };
  // From the rounded middle of a side to the first cell that had it. Endless lines cut all cells
  // alike, so two neighbours share a whole side and therefore its middle.
  std::map<std::pair<long, long>, int> open;
  for (std::size_t i = 0; i < cells.size(); ++i) {
    for (const Line& side : GetLines(cells[i])) {
      Place at{(side.from.x + side.to.x) / 2, (side.from.y + side.to.y) / 2};
      // Here the wall itself runs, not just its extension, so the cells on both sides stay apart.
      if (std::ranges::any_of(walls, [&](const Line& wall) { return IsOn(wall, at); })) continue;
      if (turn > 0 && at.x > turn - kSame) at.x -= turn;
      // Four neighbouring keys are entered for one middle. If two cells compute 12345.4999 and
      // 12345.5001 steps, these round to 12345 and 12346, but both also enter 12346 and so meet.
      for (const int near : {0, 1, 2, 3}) {  // rounding must not part them
        constexpr double kStep = 1e-5;
        const std::pair key(std::lround(at.x / kStep) + near % 2, std::lround(at.y / kStep) + near / 2);
        const auto [other, isNew] = open.insert({key, static_cast<int>(i)});
        // The key was there before, so another cell, or this one under a neighbouring key, has the
        // same middle.
        if (!isNew) group[find(static_cast<int>(i))] = find(other->second);
      }
    }
  }
  std::map<int, double> areas;
  for (std::size_t i = 0; i < cells.size(); ++i) areas[find(static_cast<int>(i))] += GetArea(cells[i]);
  std::vector<double> sorted;
  for (const auto& [first, area] : areas) sorted.push_back(area);
  // The map is in the order of the roots, which says nothing about size. CheckStamped compares the
  // areas one by one and needs them sorted.
  std::ranges::sort(sorted);
  return sorted;
}

// A plane, or a cylinder that unrolls to one.
class Ground {
public:
  Ground(VyrGeoFactory& factory, Dice& dice)
      : factory_(factory), axis_(KnownSolid(KnownSolid::kBlock, dice).GetAxis()), isRound_(dice.Chance(0.5)) {}

  // Once round it; 0 for a plane.
  double GetTurn() const { return isRound_ ? Vyr2PI * kRadius : 0; }
  // Corners are taken as surface parameters, so outlines must be in the coordinates of the laid
  // out sheet. With one surface the faces are neighbours on the same geometry; otherwise each face
  // gets a surface of its own with limits round that face.
  VyrBody* MakeSheet(const std::vector<Outline>& faces, bool isOneSurface) const {
    PatchBody parts(factory_);
    Outline all;
    // The common surface must reach round the corners of all faces, so they are gathered first.
    for (const Outline& face : faces) all.insert(all.end(), face.begin(), face.end());
    VyrSurface* surface = MakeSurface(all);
    for (const Outline& face : faces) {
      if (!isOneSurface) surface = MakeSurface(face);
      std::vector<VyrSurParam> corners;
      for (const Place& at : face) corners.emplace_back(at.x, at.y, surface);
      parts.AddFace(surface, {parts.MakePolygon(surface, corners)});
    }
    return parts.MakeShell();
  }

private:
  // The limits are the smallest box round the given corners.
  VyrSurface* MakeSurface(const Outline& on) const {
    // These are whole corners, the ones with the least and the greatest x, hence left.x and
    // right.x below.
    const auto [left, right] = std::ranges::minmax(on, {}, &Place::x);
    const auto [low, high] = std::ranges::minmax(on, {}, &Place::y);
    const VyrMathVector &x = axis_.GetFirstDirection(), &y = axis_.GetSecondDirection();
    if (isRound_) {
      // Lengths along the arc become angles: x = 15 at radius 10 is 1.5 radians. The height stays
      // a length.
      return factory_.CreateCylinder(VyrMathAxis(axis_.GetOrigin(), x, x ^ y, y), kRadius, left.x / kRadius,
                                     right.x / kRadius, low.y, high.y);
    }
    VyrPlane* const plane = factory_.CreatePlane(VyrMathPlane(axis_.GetOrigin(), x, y));
    // The limits name the plane they belong to, so it has to exist before they can be set.
    plane->SetLimits({{left.x, low.y, plane}, {right.x, high.y, plane}});
    return plane;
  }

  // Once round is then 2 * pi * 10, about 62.83.
  static constexpr double kRadius = 10;
  VyrGeoFactory& factory_;
  const VyrMathAxis axis_;
  const bool isRound_;
};

// The unit direction in which an edge leaves one of its vertices, whichever way its curve runs.
// The vertex must be an end of the edge; for a closed edge it is the start that is looked at.
VyrMathVector GetWayOut(const VyrEdge* edge, const VyrVertex* from) {
  constexpr double kNear = 1e-5;
  VyrCrvParam start, end, next;
  edge->GetEndParams(start, end);
  // From here on, start is the parameter at the given vertex.
  if (edge->GetStartVertex() != from) std::swap(start, end);
  next.SetParam(kNear, start, end);
  // A very short chord into the edge. It points away from the vertex for either direction of the
  // curve, which a tangent would not do.
  const VyrMathVector way = edge->GetCurve()->EvalPoint(next) - edge->GetCurve()->EvalPoint(start);
  return way * (1 / way.Norm());
}
// 0.0087 is about half a degree. Turns within 0.005 of a limit are not judged, since rounding
// could decide them: for kSmooth that is from 0.0037 to 0.0137.
constexpr double kSmooth = 0.0087, kUnclear = 0.005;  // radians
// How far two edges are from going on straight.
double GetTurn(const VyrEdge* a, const VyrEdge* b, const VyrVertex* at) {
  // Both directions lead away from the vertex, so edges that go straight on have a product of -1,
  // which gives a turn of 0; a right angle gives 1.57. Rounding may pass 1 slightly, where acos
  // has no value, hence the clamp.
  return std::acos(std::clamp(-(GetWayOut(a, at) * GetWayOut(b, at)), -1.0, 1.0));
}

// Edges with one face on them are free. A closed skin has none and gives 0, while a joint that
// stays open counts with both its edges.
double MeasureBorder(const VyrBody* body) {
  double length = 0;
  for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(body)) {
    if (edge->GetNbBoundedCells(body) == 1) length += edge->GetLength();
  }
  return length;
}

// Each check draws its own bodies from the scene's dice. It answers an empty string when the
// result is right or the case drawn is unsuitable, and the fault in words otherwise.
class Scene : SearchScene {
public:
  explicit Scene(int seed) : SearchScene(seed) {}

  // ---- Picking edges

  // The same on a moved copy; a chain goes on smoothly wherever it can.
  std::string CheckSelection(bool isChain) {
    VyrBody* const part = MakePart();
    // A skin of some faces brings free edges into the selection.
    VyrBody* const body = dice_.Chance(0.3) ? MakeSkin(part) : part;
    if (!body) return "";
    VyrMathTransformation motion(dice_.Between(0, 6), VyrMathLine({3, 4, 5}, VyrMathVector(0.36, 0.48, 0.8)));
    // A mirror image instead of a turn. It swaps left and right, so a choice that hangs on the
    // sense of rotation would come out differently.
    if (dice_.Chance(0.5)) motion = VyrMathTransformation({{-1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, {1, 2, 3});
    VyrTransfoManager mover(motion, factory_);
    mover.Add(body);
    mover.Run();
    // Puts the image of each edge in its place, so that a selection can be repeated on the copy or
    // compared with the one made there.
    const auto getImages = [&](VyrListPtrVyrEdge edges) {
      for (VyrEdge*& edge : edges) edge = static_cast<VyrEdge*>(mover.ReadImage(edge));
      return edges;
    };
    const VyrListPtrVyrEdge edges = VyrCellsOf<VyrEdge>(body);
    for (int trial = 0; trial < 10; ++trial) {
      // These lists count from 1, while the dice give 0 to n - 1.
      Selection here{{edges[1 + dice_.Below(edges.Size())]}};
      // A chain starts with two edges that share a vertex, which gives it a direction. Without a
      // neighbour the trial is dropped.
      if (isChain && !AddNext(body, here.start)) continue;
      if (dice_.Chance(0.2)) here.stops.Append(edges[1 + dice_.Below(edges.Size())]);
      if (dice_.Chance(0.2)) here.guides.Append(edges[1 + dice_.Below(edges.Size())]);
      if (dice_.Chance(0.3)) here.angle = dice_.Between(0, 1);
      Selection there{getImages(here.start), getImages(here.guides), getImages(here.stops), here.angle};
      const std::string first = Select(body, isChain, here),
                        second = Select(static_cast<VyrBody*>(mover.ReadImage(body)), isChain, there);
      const std::string name = isChain ? "chain: " : "rows: ";
      // An error or a warning is no fault as long as the copy brings the same.
      if (first != second) return name + first + ", moved " + second;
      if (getImages(here.selected) != there.selected) return name + "other edges of a moved copy";
      // Smoothness is judged just for selections that ended without error and warning.
      if (isChain && first.empty() && !IsSmooth(body, here)) return name + "does not go on smoothly";
    }
    return "";
  }

  // From each free edge over the vertices at which two of them meet.
  std::string CheckBorder() {
    // May be null when no face was picked; the condition of the loop deals with that.
    VyrBody* const body = MakeSkin(MakePart());
    for (int i = 1; body && i <= body->GetNbDomains(); ++i) {
      VyrDomain* const shell = body->GetDomain(i);
      VyrListPtrVyrCell edges;
      shell->GetAllCells(edges, 1);
      // Free edges by their vertices. A closed edge is entered twice at its one vertex, so that it
      // counts as two meeting there and Follow finds its way back to the edge itself.
      FreeEdges around;
      for (VyrCell* const cell : edges) {
        // Counted within this shell, as the operator is given the same shell as its support.
        if (cell->GetNbBoundedCells(shell) != 1) continue;
        auto* const edge = static_cast<VyrEdge*>(cell);
        for (const VyrVertex* const end : {edge->GetStartVertex(), edge->GetEndVertex()}) around[end].push_back(edge);
      }
      for (VyrCell* const start : edges) {
        for (const bool isSmooth : {false, true}) {
          const std::set<VyrCell*> expected = Follow(around, static_cast<VyrEdge*>(start), isSmooth);
          // Follow is meant for free edges; its answer for others is dropped here. An empty one
          // means that the right border is not clear.
          if (start->GetNbBoundedCells(shell) != 1 || expected.empty()) continue;
          const std::unique_ptr<VyrHybBoundary> op(VyrCreateTopBoundary(
              factory_, &data_, body, shell, start, isSmooth ? TANGENT_CONTINUITY : POINT_CONTINUITY));
          op->Run();
          VyrBody* const wire = op->GetResult();
          if (!wire || wire->GetNbDomains() != 1) return "border: no wire";
          if (const std::string faults = FindFaults(wire); !faults.empty()) return "border: " + faults;
          VyrListPtrVyrCell found;
          wire->GetAllCells(found, 1);
          // Compared as sets, because the wire may begin at another edge or run the other way.
          if (std::set<VyrCell*>(found.begin(), found.end()) != expected) {
            // The added word keeps the answer from being empty when the counts agree but the edges
            // differ; an empty one would pass as correct.
            return Compare(isSmooth ? "smooth border" : "border", found.Size(), expected.size(), 0) + " edges";
          }
        }
      }
    }
    return "";
  }

  // ---- Taking skins apart

  // Some edges, or as many as it takes to lay the skin flat.
  std::string CheckTears() {
    VyrBody* const body = MakeMoved(MakePart(), {});  // what operators have made is frozen
    const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(body);
    const VyrListPtrVyrEdge edges = VyrCellsOf<VyrEdge>(body);
    // For each edge the positions in the list of faces of the two faces beside it.
    std::map<const VyrEdge*, std::array<int, 2>> sides;
    for (const VyrEdge* const edge : edges) {
      VyrListPtrVyrCell around;
      edge->GetBoundedCells(body, around);
      // The reckoning below needs exactly two different faces at each edge, so skins with free
      // edges, with seams of a face against itself or with more faces at an edge are left out.
      if (around.Size() != 2 || around[1] == around[2]) return "";
      for (const int i : {0, 1}) sides[edge][i] = faces.Locate(static_cast<VyrFace*>(around[i + 1]));
    }
    // Whether the faces still hang together when these edges are torn. Faces are put in one group
    // over each edge that is not torn; at the end all must be in the group of the first. Place 0
    // is not used, as faces count from 1.
    const auto isWhole = [&](const VyrListPtrVyrEdge& torn) {
      std::vector<int> group(faces.Size() + 1);
      std::iota(group.begin(), group.end(), 0);
      for (VyrEdge* const edge : edges) {
        // Copies, because replace writes to the very places from which these values come.
        const int a = group[sides[edge][0]], b = group[sides[edge][1]];
        if (!torn.Locate(edge)) std::ranges::replace(group, a, b);
      }
      return std::ranges::count(group, group[1]) == faces.Size();
    };
    VyrListPtrVyrEdge chosen;
    // With 1, edges are torn until no further one can be without parting the skin, which lays it
    // flat.
    const double part = dice_.Chance(0.5) ? 1 : dice_.Between(0, 1);
    for (VyrEdge* const edge : Shuffle(edges)) {
      chosen.Append(edge);
      // The edge was added on trial and goes again if the dice say so or the skin would fall
      // apart.
      if (!dice_.Chance(part) || !isWhole(chosen)) chosen.RemovePosition(chosen.Size());
    }
    VyrTopTearEdges op(factory_, &data_, body, nullptr);
    op.SetInputFaceList(faces);
    op.SetUnfoldType(2);
    int left = 0;
    VyrListPtrVyrEdge candidates, refused;
    if (!op.SetEdgesToTear(chosen, left, candidates, refused, nullptr, nullptr)) return "tears: refused";
    // Faces that just hang together need one edge less than there are faces; the others can be
    // torn. A cube has 12 + 1 - 6 = 7 of them, so after 3 chosen ones 4 are left.
    std::string fault = Compare("tears left", left, edges.Size() + 1 - faces.Size() - chosen.Size(), 0);
    for (VyrEdge* const edge : edges) {
      VyrListPtrVyrEdge more = chosen;
      more.Append(edge);
      // A further edge must be offered as a candidate exactly when the skin stays in one piece
      // without it.
      if (!chosen.Locate(edge) && isWhole(more) != (candidates.Locate(edge) > 0)) fault = "tears: a wrong candidate";
    }
    // Run changes the body, so this comes after all questions about the edges. With nothing chosen
    // there is nothing to tear.
    return fault.empty() && chosen.Size() ? CheckTorn(op, body, chosen) : fault;
  }

  // Sheets that lie a little beside their places have the skin's edges in common.
  std::string CheckCommonBorders() {
    VyrBody* const body = MakePart();
    const Sheets sheets = TakeApart(body);
    // For each pair of sheets, the lower number first, the length of the edges between them. What
    // the finder reports is taken off again, so about 0 must remain.
    std::map<std::pair<int, int>, double> lengths;
    for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(body)) {
      VyrListPtrVyrCell around;
      edge->GetBoundedCells(body, around);
      if (around.Size() > 2) return "";
      if (around.Size() != 2) continue;
      const int a = sheets.numbers.at(around[1]), b = sheets.numbers.at(around[2]);
      if (a != b) lengths[std::minmax(a, b)] += edge->GetLength();
    }
    VyrListPtrVyrBody inputs = sheets.bodies;
    const std::unique_ptr<VyrTopCoincidentEdgesFinder> finder(
        VyrTopCoincidentEdgesFinder::Create(factory_, &data_, &inputs));
    // Sheets are shifted by up to 0.003 along each axis, so two of them differ by at most 0.006 on
    // each, or 0.0104 in space. That stays below the reach of 0.015.
    finder->SetTolerance(kReach);
    finder->Run();
    VyrListPtrVyrCEFCoincidentEdges records;
    finder->GetCoincidentEdges(records);
    for (VyrCEFCoincidentEdges* const record : records) {
      // The records are handed over and have to be deleted here.
      const std::unique_ptr<VyrCEFCoincidentEdges> owned(record);
      const int a = record->GetSide(1).index, b = record->GetSide(2).index;
      // A border reported between sheets that have none makes a new entry with a negative length,
      // so too much is noticed as well as too little.
      lengths[{std::min(a, b), std::max(a, b)}] -= MeasureLength(record->GetWireBody());
    }
    for (const auto& [pair, missing] : lengths) {
      if (std::abs(missing) > 0.1) return "common border: " + std::to_string(missing) + " not found";
    }
    return "";
  }

  // They join as well as before.
  std::string CheckHomogenized() {
    VyrBody* const body = MakePart();
    const Sheets sheets = TakeApart(body);
    const std::unique_ptr<VyrTopBoundaryHomogenize> op(
        VyrTopBoundaryHomogenize::Create(factory_, &data_, nullptr, sheets.bodies, kReach));
    op->Run();
    VyrListPtrVyrBody results;
    while (op->NextResult()) {
      VyrBody* const result = op->GetResult();
      results.Append(result);
      if (const std::string faults = FindFaults(result); !faults.empty()) return "homogenized: " + faults;
      // Results are taken to come in the order of the sheets, so the number of results so far is
      // the position of the sheet.
      const VyrBody* const sheet = sheets.bodies[results.Size()];
      const std::string fault =
          Compare("homogenized, area", MeasureArea(result), MeasureArea(sheet), 2 * kReach * MeasureLength(sheet));
      if (!fault.empty()) return fault;
    }
    const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory_, &data_, &results));
    join->SetTolerance(kReach);
    join->Run();
    VyrBody* const joined = join->GetResult();
    if (const std::string faults = FindFaults(joined); !faults.empty()) return "homogenized, joined: " + faults;
    // A pair of edges that did not join stays free on both sides and lengthens the border by about
    // twice its length.
    return Compare("homogenized, border", MeasureBorder(joined), MeasureBorder(body), 0.1);
  }

  // ---- Journals

  // After steps of all kinds each cell lies on what one journal names as its origins, and what has become of the first
  // cells is there. No step changes what it was given.
  std::string CheckOrigins() {
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList());
    // The same journal goes through all steps, so that the first origins can be found from the
    // last body.
    VyrTopData data(nullptr, journal.get());
    const KnownSolid first = PickSolid();
    VyrListPtrVyrBody inputs{MakeFreeShells(first.Make(*factory_))};
    VyrBody* body = inputs[1];
    std::map<const VyrBody*, double> sizes;
    std::string steps = "steps ";
    for (int count = 1 + dice_.Below(4); count > 0; --count) {
      VyrBody* const other = MakeFreeShells(PickSolid().PutOn(first, dice_).Make(*factory_));
      const int way = dice_.Below(7);
      steps += std::to_string(way);
      // Measured before the step. Entries from earlier steps stay, so a late change to an early
      // body is found, too.
      sizes[body] = GetSize(body), sizes[other] = GetSize(other);
      try {
        body = RunStep(way, body, other, data);
      } catch (const VyrError&) {
        return "";  // they do not cut each other
      }
      // The step left nothing to look at.
      if (!body || !body->GetNbCells(2)) return "";
      // Added even if the step made no use of it. The list has to hold whatever can be an origin,
      // and its first body must remain the first.
      inputs.Append(other);
      for (const auto& [given, size] : sizes) {
        if (std::abs(GetSize(given) - size) > 1e-6 * size) return steps + ": a given body has changed";
      }
    }
    for (const int dimension : {2, 1}) {
      VyrListPtrVyrCell cells;
      body->GetAllCells(cells, dimension);
      for (VyrCell* const cell : cells) {
        if (!LiesOnOrigins(cell, *journal, inputs)) return steps + ": a cell beside its origins";
      }
    }
    // Now the other way, from the first faces forward. A face that was cut away entirely may have
    // an empty list, which passes.
    for (VyrFace* const face : VyrCellsOf<VyrFace>(inputs[1])) {
      VyrListPtrVyrGeometry lasts;
      journal->FindLasts(face, lasts);
      const auto isThere = [&](const auto* last) { return static_cast<const VyrCell*>(last)->IsIn(body); };
      if (!std::ranges::all_of(lasts, isThere)) return steps + ": what has become of a face is not there";
    }
    return "";
  }

  // ---- Stamps

  std::string CheckImprints() {
    const Ground ground(*factory_, dice_);
    // 0 where the sheet does not close, be it on a plane or on a cylinder.
    const double turn = dice_.Chance(0.3) ? ground.GetTurn() : 0;
    const std::vector<double> x = PickLines(turn), y = PickLines(0);
    const Outline whole = MakeRectangle(0, x.back(), 0, y.back());
    // A sheet that goes all the way round is made of several faces. Simplifying is tried on open
    // sheets only.
    const bool isParted = turn > 0 || dice_.Chance(0.5), simplifies = turn == 0 && dice_.Chance(0.3);
    std::vector<Outline> faces;
    for (std::size_t i = 1; i < x.size(); ++i) {
      if (isParted) faces.push_back(MakeRectangle(x[i - 1], x[i], 0, y.back()));
    }
    if (!isParted) faces = {whole};
    // Simplifying is expected to merge the faces, so they then must lie on one surface.
    VyrBody* const body = ground.MakeSheet(faces, simplifies || dice_.Chance(0.5));
    std::vector<Line> walls;
    const auto addWalls = [&](const Outline& outline, double by) {
      for (const auto& [from, to] : GetLines(outline)) walls.push_back({{from.x + by, from.y}, {to.x + by, to.y}});
    };
    for (const Outline& face : faces) {
      // Borders between faces part the sheet unless they are merged away, and then they are no
      // walls.
      if (!simplifies) addWalls(face, 0);
    }
    VyrListPtrVyrBody stamps;
    for (int count = 1 + dice_.Below(4); count > 0; --count) {
      const Outline stamp = PickStamp(x, y, turn);
      // A stamp may reach over the place where the ends meet, so its lines also stand one turn
      // before and after. With a turn of 0 these are repeats, which cut nothing further.
      for (const double by : {0.0, turn, -turn}) addWalls(stamp, by);
      stamps.Append(ground.MakeSheet({stamp}, true));
    }
    return CheckStamped(body, stamps, simplifies, GetPartedAreas(whole, walls, turn));
  }

private:
  // The tolerance for finding, moving and joining borders. TakeApart derives its shifts from it
  // and MakePart the narrowest face it accepts.
  static constexpr double kReach = 0.015;

  // ---- Bodies

  KnownSolid PickSolid() { return {static_cast<KnownSolid::Kind>(dice_.Below(5)), dice_}; }
  // A solid's skin, mostly cut by others in special places.
  VyrBody* MakePart() {
    const KnownSolid first = PickSolid();
    VyrBody* part = MakeFreeShells(first.Make(*factory_));
    for (int count = dice_.Below(3); count > 0; --count) {
      VyrBody* const other = MakeFreeShells(PickSolid().PutOn(first, dice_).Make(*factory_));
      VyrBody* made = nullptr;
      try {
        // Trim goes on with pieces of both skins, Part with all of this one, divided along the
        // section.
        made = dice_.Chance(0.7) ? Trim(part, other, data_, false) : Part(part, other, data_);
      } catch (const VyrError&) {
        continue;  // they do not cut each other; other searches look at that
      }
      const auto isShort = [](const VyrEdge* edge) { return edge->GetLength() < 0.2; };
      // Across a narrow face the tolerance could reach the wrong edge. A strip of 10 by 0.1 has an
      // area of 1 and edges of 20.2, which is below 0.075 * 20.2 = 1.515, so it is refused.
      const auto isSlim = [](const VyrFace* face) { return MeasureArea(face) < 5 * kReach * MeasureLength(face); };
      // Refused results leave the part as it was before this cut, so there is something to return
      // in the end.
      if (!made || made->GetNbDomains() != 1 || !made->GetNbCells(2)) continue;
      if (std::ranges::any_of(VyrCellsOf<VyrEdge>(made), isShort)) continue;
      if (std::ranges::none_of(VyrCellsOf<VyrFace>(made), isSlim)) part = made;
    }
    return part;
  }
  VyrBody* MakeSkin(VyrBody* body) {
    VyrListPtrVyrCell picked;
    const double part = dice_.Between(0.3, 1);
    for (VyrFace* const face : VyrCellsOf<VyrFace>(body)) {
      if (dice_.Chance(part)) picked.Append(face);
    }
    // Null when the dice picked no face; callers have to test for it.
    return picked.Size() ? Take(body, picked, data_) : nullptr;
  }

  struct Sheets {
    VyrListPtrVyrBody bodies;
    std::map<const VyrCell*, int> numbers;  // of the sheet that each face has gone to, from 1
  };
  Sheets TakeApart(VyrBody* body) {
    // Often the sheets stay exactly in place, which tests borders that coincide.
    const double gap = dice_.Chance(0.4) ? 0 : dice_.Between(0, kReach / 5);
    // Faces are dealt out without regard to their place, so a sheet may be in several pieces.
    VyrListPtrVyrCell picked[5];
    for (VyrFace* const face : VyrCellsOf<VyrFace>(body)) picked[dice_.Below(5)].Append(face);
    Sheets sheets;
    for (const VyrListPtrVyrCell& faces : picked) {
      if (!faces.Size()) continue;
      const VyrMathVector by(dice_.Between(-gap, gap), dice_.Between(-gap, gap), dice_.Between(-gap, gap));
      sheets.bodies.Append(MakeMoved(Take(body, faces, data_), VyrMathTransformation({}, by)));
      // After the sheet was added, because its number is its position in the list. The keys are
      // faces of the whole body, not of the sheet.
      for (const VyrCell* const face : faces) sheets.numbers[face] = sheets.bodies.Size();
    }
    return sheets;
  }

  std::vector<VyrEdge*> Shuffle(const VyrListPtrVyrEdge& edges) {
    std::vector<VyrEdge*> order(edges.begin(), edges.end());
    // Swaps each place, from the last down, with one drawn from those up to it, so each order is
    // equally likely if the dice are even.
    for (int i = edges.Size(); i > 1; --i) std::swap(order[i - 1], order[dice_.Below(i)]);
    return order;
  }

  // ---- Steps

  VyrBody* RunStep(int way, VyrBody* body, VyrBody* other, VyrTopData& data) {
    if (way == 0) return Trim(body, other, data, dice_.Chance(0.3));
    if (way == 1) return Part(body, other, data);
    if (way == 2) {
      const VyrHybSelectionMode side = dice_.Chance(0.5) ? NEGATIVE_POSITIVE_SIDE : POSITIVE_POSITIVE_SIDE;
      return Run(VyrCreateTopSplitShell(factory_, &data, body, other, side, NO_EXTRAPOLATION));
    }
    VyrListPtrVyrCell picked[2];
    // Deals the faces into two lists; the ways from 3 on need something in both.
    for (VyrFace* const face : VyrCellsOf<VyrFace>(body)) picked[dice_.Chance(0.4)].Append(face);
    if (!picked[0].Size() || !picked[1].Size()) return nullptr;
    VyrBody* const part = Take(body, picked[0], data);
    if (way == 3) return part;
    if (way == 4) {
      // Takes the body apart and joins both halves along borders that coincide.
      VyrListPtrVyrBody parts{part, Take(body, picked[1], data)};
      const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory_, &data, &parts));
      join->SetSimplifyMode(dice_.Below(2));
      join->Run();
      return join->GetResult();
    }
    // Cuts the body by a part of itself, so that the cutter covers some of its faces entirely.
    if (way == 5) return Run(VyrTopMultiDisconnect::Create(factory_, &data, body, {part}, kResolution, 0, 0, 1, 0));
    return Run(VyrTopBoundaryHomogenize::Create(factory_, &data, nullptr, {body}, kReach));
  }
  template <class Operator>
  static VyrBody* Run(Operator* made) {
    // Takes over the operator before it runs, so that it is deleted even if Run throws. The body
    // is used after the operator is gone.
    const std::unique_ptr<Operator> op(made);
    op->Run();
    return op->GetResult();
  }
  VyrBody* Trim(VyrBody* body, VyrBody* other, VyrTopData& data, bool simplifies) {
    constexpr VyrHybSelectionMode kSides[] = {NEGATIVE_NEGATIVE_SIDE, NEGATIVE_POSITIVE_SIDE, POSITIVE_POSITIVE_SIDE};
    const std::unique_ptr<VyrHybTrim> op(
        VyrCreateTopTrimShell(factory_, &data, body, other, kSides[dice_.Below(3)], NO_EXTRAPOLATION));
    op->SetSimplifyMode(simplifies);
    op->Run();
    return op->GetResult();
  }
  // Finds where both meet and divides the first body along that. The other body is not cut.
  VyrBody* Part(VyrBody* body, VyrBody* other, VyrTopData& data) {
    VyrBody* const section = Run(VyrCreateTopIntersect(factory_, &data, body, other));
    return Run(VyrCreateTopDisconnectShell(factory_, &data, body, section));
  }
  VyrBody* Take(VyrBody* body, const VyrListPtrVyrCell& faces, VyrTopData& data) {
    return Run(VyrCreateExtractCellsOpe(factory_, &data, body, faces));
  }

  // Changes with any cell.
  static double GetSize(const VyrBody* body) {
    double size = MeasureArea(body) + MeasureLength(body);
    // The number of faces at each edge shows a joint that was opened or closed, even where areas
    // stay the same.
    for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(body)) size += edge->GetNbBoundedCells(body);
    return size;
  }
  // A merged cell has one origin for each part, an edge between two faces more than one.
  bool LiesOnOrigins(VyrCell* cell, const VyrKroJournalList& journal, const VyrListPtrVyrBody& inputs) {
    // Asks the journal for the first origins, then measures how far one inner point of the cell is
    // from each. A cell without origins fails, as nothing is near it.
    const VyrMathPoint at = GetInnerPoint(cell);
    VyrListPtrVyrGeometry origins;
    journal.FindFirsts(cell, origins);
    int near = 0, faces = 0;
    for (const VyrGeometry* const object : origins) {
      auto* const origin = static_cast<VyrCell*>(const_cast<VyrGeometry*>(object));
      // An origin has to be a cell of a body that was given, not of one made in between.
      if (std::ranges::none_of(inputs, [&](const VyrBody* input) { return origin->IsIn(input); })) return false;
      faces += origin->GetDimension() == 2;
      // A reference into the map, so the assignment below also fills the store for later cells
      // with the same origin.
      VyrBody*& alone = alone_[origin];
      if (!alone) alone = CallTopToolsCreateDomains(factory_, nullptr, {origin}, {2}, 0, nullptr);
      const std::unique_ptr<VyrDistancePointBody> distance(VyrCreateDistancePointBody(alone, &data_));
      distance->SetPoint(at);
      distance->Run();
      // Within 0.003. Origins further away are no fault by themselves, since they may belong to
      // other parts of a merged cell.
      near += distance->GetDistance() < 3 * kResolution;
    }
    // An edge that came from two faces is their section, so it must lie on both. For other cells
    // one origin nearby is enough.
    return near >= (cell->GetDimension() == 1 && faces > 1 ? 2 : 1);
  }
  static VyrMathPoint GetInnerPoint(VyrCell* cell) {
    if (cell->GetDimension() == 2) return static_cast<VyrFace*>(cell)->GetRepresentativePoint();
    const auto* const edge = static_cast<VyrEdge*>(cell);
    VyrCrvParam at;
    // Well inside the edge. At its ends the origins of neighbouring edges would be near as well
    // and could hide a wrong one.
    at.SetParam(0.47, edge->GetLimits());
    return edge->GetCurve()->EvalPoint(at);
  }
  // Bodies that hold one origin each, made on first use, because distances are measured to bodies
  // and not to cells.
  std::map<const VyrCell*, VyrBody*> alone_;

  // ---- Edges

  struct Selection {
    // What Select is given, and in selected what it answers. The start holds one edge, or two for
    // a chain.
    VyrListPtrVyrEdge start, guides = {}, stops = {};
    double angle = kSmooth;
    VyrListPtrVyrEdge selected = {};
  };

  bool AddNext(const VyrBody* body, VyrListPtrVyrEdge& start) {
    VyrListPtrVyrCell around;
    (dice_.Chance(0.5) ? start[1]->GetStartVertex() : start[1]->GetEndVertex())->GetBoundedCells(body, around);
    // The edge itself also ends at this vertex and must not be its own successor.
    around.Remove(start[1]);
    if (around.Size()) start.Append(static_cast<VyrEdge*>(around[1 + dice_.Below(around.Size())]));
    // Zero, and so false, when no other edge ends there.
    return around.Size();
  }

  // Answers the error, or that there was a warning.
  std::string Select(VyrBody* body, bool isChain, Selection& selection) {
    const std::unique_ptr<VyrSelectEdgeOpe> op(VyrCreateSelectEdgeOpe(&data_, body, selection.start,
                                                                      isChain ? CSE_CHAIN_EDGE : CSE_FILLET_LIKE_EDGE,
                                                                      &selection.guides, &selection.stops));
    op->SetTangencyMaxAngle(selection.angle);
    try {
      op->Run();
    } catch (const VyrError& error) {
      // Returned rather than passed on, because the caller compares it with what the moved copy
      // brings. The selection then stays empty.
      return error.what();
    }
    op->GetSelectedResult(selection.selected);
    return op->GetWarning() ? "warned" : "";
  }

  // Wherever one edge could go on smoothly, and nothing else was to decide.
  static bool IsSmooth(const VyrBody* body, const Selection& selection) {
    const VyrListPtrVyrEdge& chain = selection.selected;
    // Looks at the links from the second edge on. The first two were given and not chosen by the
    // operator, and the last has no successor to judge.
    for (int i = 2; i < chain.Size(); ++i) {
      VyrVertex* at = chain[i]->GetStartVertex();
      // The chain leaves an edge at the end that the edge before does not touch.
      if (chain[i - 1]->GetStartVertex() == at || chain[i - 1]->GetEndVertex() == at) at = chain[i]->GetEndVertex();
      VyrListPtrVyrCell around;
      at->GetBoundedCells(body, around);
      bool isClear = true, canBeSmooth = false, isSmooth = false;
      for (VyrCell* const cell : around) {
        auto* const edge = static_cast<VyrEdge*>(cell);
        if (edge == chain[i]) continue;
        const double turn = GetTurn(chain[i], edge, at);
        // So close to the limit, either choice is accepted. The same holds below where a guide or
        // a stop may have decided.
        if (std::abs(turn - selection.angle) < kUnclear) isClear = false;
        if (selection.guides.Locate(edge) || selection.stops.Locate(edge)) isClear = false;
        // One neighbour below the angle is enough to expect a smooth step, and the next edge of
        // the chain must be such a neighbour.
        if (turn < selection.angle) canBeSmooth = true, isSmooth = isSmooth || edge == chain[i + 1];
      }
      if (isClear && canBeSmooth && !isSmooth) return false;
    }
    return true;
  }

  using FreeEdges = std::map<const VyrVertex*, std::vector<VyrEdge*>>;
  // Nothing where it is not clear how far that leads.
  static std::set<VyrCell*> Follow(const FreeEdges& around, VyrEdge* start, bool isSmooth) {
    // Spreads from the start over free edges in both directions. An edge enters the open list when
    // it is first met, so a closed border comes to an end.
    std::set<VyrCell*> met{start};
    std::vector<VyrEdge*> open{start};
    while (!open.empty()) {
      VyrEdge* const edge = open.back();
      open.pop_back();
      for (const VyrVertex* const end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
        const auto here = around.find(end);
        // The border ends or branches here. Without smoothness it simply stops at this vertex.
        if (here == around.end() || here->second.size() != 2) {
          if (isSmooth) return {};
          continue;
        }
        // The comparison gives 1 if the first is this edge, so that the other one of the two is
        // taken.
        VyrEdge* const next = here->second[here->second[0] == edge];
        // Without smoothness the turn counts as 0, which is 0.0087 from the limit and so neither
        // unclear nor too sharp.
        const double turn = isSmooth && next != edge ? GetTurn(edge, next, end) : 0;
        if (std::abs(turn - kSmooth) < kUnclear) return {};
        if (turn < kSmooth && met.insert(next).second) open.push_back(next);
      }
    }
    return met;
  }

  // ---- Judging results

  static std::string CheckTorn(VyrTopTearEdges& op, VyrBody* body, const VyrListPtrVyrEdge& torn) {
    double length = 0;
    std::map<const VyrVertex*, int> ends;
    for (const VyrEdge* const edge : torn) {
      length += edge->GetLength();
      ++ends[edge->GetStartVertex()], ++ends[edge->GetEndVertex()];
    }
    // A ring of faces that is cut once still is one piece.
    int vertices = body->GetNbCells(0);
    // A vertex at which n torn edges end becomes n vertices; with one end it stays single. A cube
    // with 7 torn edges has 14 ends at 8 vertices, so 8 + 14 - 8 = 14 remain.
    for (const auto& [vertex, count] : ends) vertices += count - 1;
    // 0 switches off the comparison of vertices below.
    if (HasPinchedFace(body)) vertices = 0;
    // The operator changes the body itself, so the old area must be taken before it runs.
    const double area = MeasureArea(body);
    op.Run();
    if (op.GetWarning()) return "torn: a vertex stays whole";
    if (const std::string faults = FindFaults(body); !faults.empty()) return "torn: " + faults;
    std::string fault = Compare("torn, area", MeasureArea(body), area, 1e-6 * area);
    // The body had no free edges before, as CheckTears has made sure, and each torn edge now lies
    // on the border twice.
    if (fault.empty()) fault = Compare("torn, border", MeasureBorder(body), 2 * length, kResolution);
    return fault.empty() && vertices ? Compare("torn, vertices", body->GetNbCells(0), vertices, 0) : fault;
  }
  // One that passes a vertex twice, which then stays one for both.
  static bool HasPinchedFace(const VyrBody* body) {
    return std::ranges::any_of(VyrCellsOf<VyrVertex>(body), [&](const VyrVertex* vertex) {
      std::map<const VyrCell*, int> uses;
      VyrListPtrVyrCell edges, faces;
      vertex->GetBoundedCells(body, edges);
      for (const VyrCell* const edge : edges) edge->GetBoundedCells(body, faces);
      // A face that passes a vertex once has two of its edges there. A third means that it comes
      // by again.
      return std::ranges::any_of(faces, [&](const VyrCell* face) { return ++uses[face] > 2; });
    });
  }

  std::string CheckStamped(VyrBody* body, const VyrListPtrVyrBody& stamps, bool simplifies,
                           std::vector<double> expected) {
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList());
    VyrTopData data(nullptr, journal.get());
    const short homogenizes = dice_.Chance(0.3), joins = dice_.Chance(0.3), cleans = dice_.Chance(0.3);
    const std::unique_ptr<VyrTopMultiDisconnect> op(VyrTopMultiDisconnect::Create(
        factory_, &data, body, stamps, kResolution, homogenizes, joins, simplifies, cleans));
    op->Run();
    VyrBody* const result = op->GetResult();
    if (const std::string faults = FindFaults(result); !faults.empty()) return "stamped: " + faults;
    std::vector<double> areas;
    for (VyrFace* const face : VyrCellsOf<VyrFace>(result)) {
      areas.push_back(MeasureArea(face));
      VyrListPtrVyrGeometry origins;
      journal->FindFirsts(face, origins);
      const auto isOfBody = [&](const auto* origin) { return static_cast<const VyrCell*>(origin)->IsIn(body); };
      // The stamps lead the cuts but must not leave faces of their own in the result.
      if (!origins.Size() || !std::ranges::all_of(origins, isOfBody)) return "stamped: a face from elsewhere";
    }
    std::ranges::sort(areas);
    // Slivers may be merged.
    for (std::vector<double>* const all : {&areas, &expected}) {
      // Taken from both lists, so that it does not matter whether a sliver was kept. One that was
      // merged adds less than 0.005 to its neighbour, which the room of 0.01 below covers.
      std::erase_if(*all, [](double area) { return area < 5e-3; });
    }
    const auto isSame = [](double a, double b) { return std::abs(a - b) < 1e-2; };
    // Lists of different lengths are not equal either, so a missing or an additional face is found
    // here.
    if (std::ranges::equal(areas, expected, isSame)) return "";
    return "stamped: " + std::to_string(areas.size()) + " faces, or other ones than " + std::to_string(expected.size());
  }

  // ---- Outlines

  // From 0 on, a few units apart, or up to a given value.
  std::vector<double> PickLines(double last) {
    std::vector<double> lines{0};
    const bool isEven = dice_.Chance(0.5);
    // Two to five steps, which makes three to six lines.
    for (int count = 2 + dice_.Below(4); count > 0; --count) {
      lines.push_back(lines.back() + (isEven ? 4 : dice_.Between(2, 8)));
    }
    // Kept aside, because the loop scales the last line as well. Lines at 0, 4, 8 and 12 brought
    // to 62.83 become 0, 20.94, 41.89 and 62.83.
    const double whole = lines.back();
    for (double& line : lines) line *= last > 0 ? last / whole : 1;
    return lines;
  }

  // Mostly with corners where the lines cross. Round the ground it may begin anywhere, else reach over the end.
  Outline PickStamp(const std::vector<double>& x, const std::vector<double>& y, double turn) {
    const auto pick = [&](const std::vector<double>& lines) {
      // Otherwise up to a fifth of the breadth before the first line or beyond the last.
      return dice_.Chance(0.8) ? lines[dice_.Below(static_cast<int>(lines.size()))]
                               : dice_.Between(-0.2, 1.2) * lines.back();
    };
    // Draws until a stamp passes all conditions below.
    while (true) {
      const double x0 = pick(x), x1 = pick(x), y0 = pick(y), y1 = pick(y);
      Outline stamp = MakeRectangle(std::min(x0, x1), std::max(x0, x1), std::min(y0, y1), std::max(y0, y1));
      // A triangle in half of the cases; its corners may come in either sense.
      if (dice_.Chance(0.5)) stamp = {{x0, y0}, {x1, y1}, {pick(x), pick(y)}};
      // Clip and the comparison of areas need counter-clockwise outlines. Swapping two corners
      // turns a triangle round; a rectangle is never negative here.
      if (GetArea(stamp) < 0) std::swap(stamp[0], stamp[1]);
      const std::vector<Line> sides = GetLines(stamp);
      if (GetArea(stamp) < 1 || std::ranges::any_of(sides, [](const Line& it) { return GetLength(it) < 0.5; }))
        continue;
      Outline within = stamp;
      // On a closed sheet this spans three turns, as a stamp may lie anywhere round it.
      const Outline whole = MakeRectangle(turn > 0 ? -turn : 0, x.back() + turn, 0, y.back());
      for (const Line& side : GetLines(whole)) within = within.empty() ? within : Clip(within, side, 1);
      const auto [left, right] = std::ranges::minmax(stamp, {}, &Place::x);
      // The stamp must cover a piece of the sheet worth cutting, and must not cover it entirely.
      if (within.empty() || GetArea(within) < 1 || GetArea(within) > GetArea(whole) - 1) continue;
      // A stamp nearly as long as the turn would come close to meeting itself, so 0.9 * 62.83 =
      // 56.5 is the limit.
      if (turn > 0 && right.x - left.x > 0.9 * turn) continue;
      const double by = turn > 0 ? x[dice_.Below(static_cast<int>(x.size()))] : 0, start = left.x;
      // Moves the stamp back by the place of one line, unless its left end would come to lie a
      // full turn or more before 0. CheckImprints repeats its lines one turn to either side and no
      // further.
      for (Place& at : stamp) at.x -= start - by > -turn ? by : 0;
      return stamp;
    }
  }
};
}  // namespace

// The first two entries are one check with different arguments and need lambdas; the others take
// none and are passed as they are.
int main(int argc, char** argv) {
  return SearchScenes<Scene>(
      argc, argv,
      {[](Scene& scene) { return scene.CheckSelection(true); },
       [](Scene& scene) { return scene.CheckSelection(false); }, &Scene::CheckBorder, &Scene::CheckTears,
       &Scene::CheckCommonBorders, &Scene::CheckHomogenized, &Scene::CheckImprints, &Scene::CheckOrigins});
}
