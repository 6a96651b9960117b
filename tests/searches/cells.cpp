// Cells picked from known solids: taken out in all ways, their border, and what cells points and lines lie on once they
// are laid down there. KIND=1 runs one of the checks only.
#include <algorithm>
#include <cmath>
#include <map>
#include <memory>

#include "BodyMeasures.h"
#include "Cutting.h"
#include "HybridFactories.h"
#include "KnownSolid.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrError.h"
#include "VyrExtractCellsOpe.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHybBoundary.h"
#include "VyrHybProject.h"
#include "VyrLocationVertexOnShell.h"
#include "VyrLocationWireOnShell.h"
#include "VyrMathConstants.h"
#include "VyrRemoveFacesInShell.h"
#include "VyrShell.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"
#include "VyrWire.h"

namespace {
// Takes known solids apart and asks the kernel where things lie on them, then compares the answers
// with values found independently. Face extraction is run in four ways on one random choice of
// faces, and area, number of shells and border length are held against sums over the untouched
// body. Points and lines are projected on the skin, and the cell that a location operator names is
// held against a plain search through vertices and edges. Each check returns the first fault as
// text, or an empty string when it finds none or the drawn case does not count.
constexpr double kResolution = 1e-3;

// The limit itself still passes, so a room of 0 asks for equal values, as for the number of
// shells. A value that is not a number fails the comparison and is told as a fault.
std::string Compare(const std::string& what, double value, double expected, double room) {
  if (std::abs(value - expected) <= room) return "";
  return what + ": " + std::to_string(value) + ", not " + std::to_string(expected);
}

// Cells that hang together by cells of the dimension below.
int CountGroups(const VyrListPtrVyrCell& cells) {
  // A cell in this map has been reached already. It is entered before it goes on the stack, so no
  // cell is put there twice.
  std::map<VyrCell*, int> groups;
  int count = 0;
  for (VyrCell* const seed : cells) {
    if (groups.contains(seed)) continue;
    ++count;
    std::vector<VyrCell*> open{seed};
    groups[seed] = count;
    while (!open.empty()) {
      VyrCell* const cell = open.back();
      open.pop_back();
      for (VyrCell* const other : cells) {
        VyrListPtrVyrCell common;
        if (groups.contains(other)) continue;
        // For faces the common cells must be edges, so two faces that meet only in a corner stay
        // in separate groups. Two opposite sides of a box make two groups, two adjacent ones make
        // one.
        cell->GetCommonCells(other, common, cell->GetDimension() - 1);
        if (common.Size()) groups[other] = count, open.push_back(other);
      }
    }
  }
  return count;
}

// Keeps nothing of its own: the factory, the operator data and the dice come from the base, and
// the checks draw their cases from the same dice.
class Scene : SearchScene {
public:
  explicit Scene(int seed) : SearchScene(seed) {}

  std::string CheckFaces() {
    VyrBody* const body = MakeFreeShells(MakeSolid().Make(*factory_));
    VyrListPtrVyrCell picked, others;
    // The share is drawn once for the whole body, so some scenes pick a few faces and others leave
    // out only a few.
    const double part = dice_.Between(0.1, 0.9);
    double area = 0, border = 0;
    for (VyrFace* const face : VyrCellsOf<VyrFace>(body)) {
      // Each face goes into exactly one list. Ways 1 and 3 rely on this, since they name the faces
      // to leave out.
      const bool isPicked = dice_.Chance(part);
      (isPicked ? picked : others).Append(face);
      if (isPicked) area += MeasureArea(face);
    }
    if (!picked.Size() || !others.Size()) return "";
    for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(body)) {
      const auto bounds = [&](const VyrCell* face) {
        VyrListPtrVyrCell edges;
        face->GetAllCells(edges, 1);
        return edges.Locate(const_cast<VyrEdge*>(edge)) > 0;
      };
      // An edge is on the border if it bounds just one picked face. With two adjacent sides of a
      // box, the common edge counts twice and drops out, which leaves six of the seven edges.
      if (std::ranges::count_if(picked, bounds) == 1) border += edge->GetLength();
    }
    const int groups = CountGroups(picked);
    for (int way = 0; way < 4; ++way) {
      VyrBody* const result = Take(body, picked, others, way);
      const std::string name = "way " + std::to_string(way);
      if (!result) return name + ": nothing";
      if (const std::string faults = FindFaults(result); !faults.empty()) return name + ": " + faults;
      std::string fault = Compare(name + ", area", MeasureArea(result), area, 1e-6 * area);
      // Way 2 is not held to the number of shells, but its area and border must still agree.
      if (fault.empty() && way != 2) fault = Compare(name + ", shells", result->GetNbDomains(), groups, 0);
      if (!fault.empty()) return fault;
      double length = 0;
      // Domains are counted from 1. The border is asked for shell by shell, and only the sum is
      // compared with the expected length.
      for (int i = 1; i <= result->GetNbDomains(); ++i) {
        const std::unique_ptr<VyrHybBoundary> boundary(
            VyrCreateTopBoundary(factory_, &data_, result, result->GetDomain(i), nullptr, NO_CONTINUITY));
        boundary->Run();
        VyrBody* const wires = boundary->GetResult();
        if (!wires) return name + ": no border";
        if (const std::string faults = FindFaults(wires); !faults.empty()) return name + ", border: " + faults;
        for (const VyrVertex* const vertex : VyrCellsOf<VyrVertex>(wires)) {
          // In closed loops an even number of edges meets at each vertex. It need not be two:
          // where two loops touch in a corner there are four.
          if (vertex->GetNbBoundedCells(wires) % 2) return name + ": an open border";
        }
        length += MeasureLength(wires);
      }
      fault = Compare(name + ", border", length, border, 1e-6 * border);
      if (!fault.empty()) return fault;
    }
    return "";
  }

  // On a corner, an edge or in a face, whichever is there.
  std::string CheckPoints() {
    const KnownSolid solid = MakeSolid();
    VyrBody* const body = MakeFreeShells(solid.Make(*factory_));
    auto* const shell = static_cast<VyrShell*>(body->GetDomain(1));
    for (int i = 0; i < 10; ++i) {
      const VyrMathPoint from = solid.Pick(dice_);
      // A place that is passed over still uses up one of the ten tries.
      if (solid.GetDistanceFromMiddle(from) < 0.01) continue;
      const std::unique_ptr<VyrHybProject> project(
          VyrCreateTopProject(factory_, &data_, MakePointBody(*factory_, from), body, nullptr));
      project->Run();
      VyrBody* const images = project->GetResult();
      // A projection without a result is no fault here, the loop is then just not entered.
      for (int k = 1; images && k <= images->GetNbDomains(); ++k) {
        auto* const domain = static_cast<VyrVertexInVolume*>(images->GetDomain(k));
        const VyrMathPoint at = static_cast<VyrVertex*>(domain->GetCell(1))->GetMathPoint();
        VyrLocationVertexOnShell location(factory_, &data_, images, domain, body, shell);
        location.Run();
        VyrCell* found = nullptr;
        location.GetResult(&found);
        // The cell starts as null, so an operator that finds nothing is told as a fault too.
        if (!IsLeast(found, body, at)) {
          return "a point on " + Tell(found) + " at " + std::to_string(at.GetX()) + " " + std::to_string(at.GetY()) +
                 " " + std::to_string(at.GetZ());
        }
      }
    }
    return "";
  }

  // A line on the skin, in pieces that each lie on one cell.
  std::string CheckLines() {
    const KnownSolid solid = MakeSolid();
    VyrBody* const body = MakeFreeShells(solid.Make(*factory_));
    auto* const shell = static_cast<VyrShell*>(body->GetDomain(1));
    const VyrMathPoint from = solid.Pick(dice_), to = solid.Pick(dice_);
    if (from.DistanceTo(to) < 0.1) return "";
    const std::unique_ptr<VyrHybProject> project(
        VyrCreateTopProject(factory_, &data_, MakePolyline(*factory_, {from, to}), body, nullptr));
    try {
      project->Run();
    } catch (const VyrError&) {
      return "";  // other searches look at projections
    }
    VyrBody* const images = project->GetResult();
    for (int k = 1; images && k <= images->GetNbDomains(); ++k) {
      VyrDomain* const wire = images->GetDomain(k);
      // A projection can have domains of other dimensions, and only wires can be walked edge by
      // edge.
      if (wire->GetDimension() != 1) continue;
      VyrLocationWireOnShell location(factory_, &data_, images, wire, body, shell, 0);
      if (location.Run() != 1) return "a line is not found";
      int count = 0;
      // The walk starts from null and goes on from the edge it gave last. GetResult takes no edge,
      // so it has to be asked once per step, before the next one.
      for (VyrEdge* edge = location.Next(nullptr, nullptr); edge; edge = location.Next(edge, nullptr), ++count) {
        VyrCell* cells[3] = {};
        VyrVertex* ends[2] = {};
        // The first cell is the one that carries the whole piece, the other two carry its ends, in
        // the order of the two vertices.
        location.GetResult(&cells[0], &ends[0], &cells[1], &ends[1], &cells[2]);
        VyrCrvParam at;
        // A place within the piece, away from its ends, which may lie on smaller cells and are
        // judged on their own below.
        at.SetParam(0.37, edge->GetLimits());
        const VyrMathPoint middle = edge->GetCurve()->EvalPoint(at);
        if (!IsLeast(cells[0], body, middle)) return "a line on " + Tell(cells[0]);
        for (const int end : {0, 1}) {
          if (!IsLeast(cells[1 + end], body, ends[end]->GetMathPoint())) return "an end on " + Tell(cells[1 + end]);
        }
      }
      if (!count) return "a line without edges";
    }
    return "";
  }

private:
  KnownSolid MakeSolid() { return {static_cast<KnownSolid::Kind>(dice_.Below(5)), dice_}; }

  // All four ways must give the same faces: 0 names the picked ones, 1 names the others and asks
  // for the complement, 2 hands the picked ones over in a table, and 3 removes the others from the
  // shell.
  VyrBody* Take(VyrBody* body, const VyrListPtrVyrCell& picked, const VyrListPtrVyrCell& others, int way) {
    if (way == 3) {
      VyrRemoveFacesInShell op(factory_, &data_, body, &others);
      op.Run();
      return op.GetResult();
    }
    // Declared before the operator that gets its address, so that it is destroyed after it.
    VyrCellHashTable table;
    table.Insert(way == 1 ? others : picked);
    const std::unique_ptr<VyrExtractCellsOpe> op(
        way == 2 ? VyrCreateExtractCellsOpe(factory_, &data_, FAST_EXTRACT, nullptr)
                 : VyrCreateExtractCellsOpe(factory_, &data_, body, way == 1 ? others : picked));
    if (way == 1) op->SetComplementaryMode(1);
    if (way == 2) op->Append(body, &table, 0);
    op->Run();
    return op->GetResult();
  }

  // Whether a cell of that dimension is the least one on which a place lies.
  static bool IsLeast(const VyrCell* cell, const VyrBody* body, const VyrMathPoint& at) {
    // Near a limit two answers are right. At 0.001 from an edge the wide search finds dimension 1
    // and the narrow one 2, so edge and face both pass. At 0.0001 both find 1, and only an edge
    // will do.
    return cell && cell->GetDimension() >= GetDimensionAt(body, at, 2 * kResolution) &&
           cell->GetDimension() <= GetDimensionAt(body, at, kResolution / 2);
  }
  static std::string Tell(const VyrCell* cell) {
    return cell ? "a cell of dimension " + std::to_string(cell->GetDimension()) : "nothing";
  }

  // The least dimension of the cells that come so near to a place.
  static int GetDimensionAt(const VyrBody* body, const VyrMathPoint& at, double room) {
    // Vertices come before edges, so that a place at a corner gives 0 although it is near the
    // edges there too.
    for (const VyrVertex* const vertex : VyrCellsOf<VyrVertex>(body)) {
      if (vertex->GetMathPoint().DistanceTo(at) < room) return 0;
    }
    for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(body)) {
      constexpr int kSteps = 64;
      const auto distance = [&](double ratio) {
        VyrCrvParam place;
        place.SetParam(ratio, edge->GetLimits());
        return edge->GetCurve()->EvalPoint(place).DistanceTo(at);
      };
      int best = 0;
      for (int i = 1; i <= kSteps; ++i) {
        if (distance(1. * i / kSteps) < distance(1. * best / kSteps)) best = i;
      }
      // The nearest of the 65 sampled places lies between its two neighbours, cut off at the ends
      // of the edge. Sample 10 gives 9/64 to 11/64, sample 0 gives 0 to 1/64.
      double low = std::max(0, best - 1) / (1. * kSteps), high = std::min(kSteps, best + 1) / (1. * kSteps);
      for (int i = 0; i < 60; ++i) {
        const double third = (high - low) / 3;
        // If the distance is larger at the first third than at the second, the nearest place
        // cannot be before the first, and the low end moves up; otherwise the high end moves down.
        // Sixty rounds shrink the interval to about 3e-11 of its length.
        const bool falls = distance(low + third) > distance(high - third);
        (falls ? low : high) += falls ? third : -third;
      }
      if (distance((low + high) / 2) < room) return 1;
    }
    // What is near no vertex and no edge is taken to be in a face. The distance to the faces is
    // not measured.
    return 2;
  }
};
}  // namespace

int main(int argc, char** argv) {
  return SearchScenes<Scene>(argc, argv, {&Scene::CheckFaces, &Scene::CheckPoints, &Scene::CheckLines});
}
