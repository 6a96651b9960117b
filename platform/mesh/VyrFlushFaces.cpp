#include "VyrFlushFaces.h"

#include <unordered_map>

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrBoxTree.h"
#include "VyrCellWalk.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrLoop.h"
#include "VyrPlane.h"
#include "VyrSimplifyOperator.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTolerance.h"
#include "VyrUnfinishedBody.h"

namespace {
// Neighbouring faces in one plane, and the edges between them.
struct Region {
  const VyrPlane* plane;
  VyrMathBox box;
  VyrListPtrVyrCell edges;
};

std::vector<Region> FindRegions(const VyrBody& body) {
  struct Flat {
    const VyrFace* face;
    const VyrPlane* plane;
    int parent;  // leads to the first face of its region
  };
  std::vector<Flat> flats;
  const auto findRoot = [&](int face) {
    while (flats[face].parent != face) face = flats[face].parent = flats[flats[face].parent].parent;
    return face;
  };
  std::unordered_map<const VyrTopology*, int> firstFaces;  // of the edges
  struct Between {
    VyrCell* edge;
    int faces[2];
  };
  std::vector<Between> between;
  VyrWalkCells(body, 2, [&](VyrCell* cell) {
    const auto* const face = static_cast<const VyrFace*>(cell);
    const auto* const plane = VyrAs<VyrPlane>(face->GetSurface());
    if (!plane) return;
    const int number = static_cast<int>(flats.size());
    flats.push_back({face, plane, number});
    for (int i = 1; const VyrLoop* const loop = face->GetDomain(i); ++i) {
      for (const VyrUse& use : loop->GetUses()) {
        const auto [first, isNew] = firstFaces.emplace(use.held, number);
        if (isNew || !plane->IsSameSurface(flats[first->second].plane)) continue;
        between.push_back({static_cast<VyrCell*>(use.held), {first->second, number}});
        flats[findRoot(number)].parent = findRoot(first->second);
      }
    }
  });
  std::vector<Region> regions;
  std::unordered_map<int, std::size_t> places;  // by the root
  for (const Between& one : between) {
    const auto [place, isNew] = places.emplace(findRoot(one.faces[0]), regions.size());
    if (isNew) regions.push_back({flats[one.faces[0]].plane, {}, {}});
    Region& region = regions[place->second];
    for (const int face : one.faces) {
      VyrMathBox box;
      flats[face].face->GetBoundingBox(box);
      region.box.AddInside(box);
    }
    region.edges.Append(one.edge);
  }
  return regions;
}

// Within the resolution as far as they reach.
bool AreFlush(const Region& a, const Region& b, double resolution) {
  const VyrMathPlane &first = a.plane->GetMathPlane(), &second = b.plane->GetMathPlane();
  const double reach = std::max(a.box.GetSize().Norm(), b.box.GetSize().Norm());
  return (first.GetNormal() ^ second.GetNormal()).Norm() * reach <= resolution &&
         second.DistanceTo(first.Project(a.box.GetCenter())) <= resolution;
}

VyrBoxTree MakeTree(const std::vector<Region>& regions) {
  std::vector<VyrMathBox> boxes;
  for (const Region& region : regions) boxes.push_back(region.box);
  return VyrBoxTree(boxes);
}
}  // namespace

VyrFlushFaces::VyrFlushFaces(VyrBody* first, VyrBody* second) : bodies_{first, second} {
  const std::vector<Region> regions[2] = {FindRegions(*first), FindRegions(*second)};
  const double resolution = first->GetTolerance().GetResolution();
  for (const auto& [i, k] : MakeTree(regions[0]).FindPairs(MakeTree(regions[1]), resolution)) {
    if (!AreFlush(regions[0][i], regions[1][k], resolution)) continue;
    between_[0].Insert(regions[0][i].edges);
    between_[1].Insert(regions[1][k].edges);
  }
}

VyrBody* VyrFlushFaces::MakeMergedCopy(int number, VyrTopData& data) const {
  if (between_[number].Size() == 0) return nullptr;
  VyrGeoFactory* const factory = bodies_[number]->GetFactory();
  VyrUnfinishedBody copy(factory);
  VyrSmartBodyDuplicator duplicator(factory, &data, bodies_[number], copy.Get());
  duplicator.SetFullDuplication(1);
  duplicator.Run();
  VyrCellHashTable edges;
  for (VyrCell* const edge : between_[number]) edges.Insert(duplicator.GetImage(edge));
  VyrSimplifyOperator simplify(factory, &data, copy.Get());
  simplify.SimplifyByCells(edges);
  simplify.Run();
  return copy.Keep();
}
