/*
 * Finds edges that may vanish because the planar faces on both sides of them are one plane and lie
 * flush with a region of the other body. The constructor first asks for a single flush pair of
 * faces, and only then groups the faces of both bodies into regions, pairs these by their boxes
 * and keeps the inner edges of those that match. MakeMergedCopy later duplicates one body and
 * removes the images of its kept edges, so the input bodies keep their faces.
 */
#include "VyrFlushFaces.h"

#include <unordered_map>

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrBoxTree.h"
#include "VyrCellWalk.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrFaceTree.h"
#include "VyrGeoFactory.h"
#include "VyrLoop.h"
#include "VyrPlane.h"
#include "VyrSimplifyOperator.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTagTable.h"
#include "VyrTolerance.h"
#include "VyrUnfinishedBody.h"
#include "VyrUnitedSets.h"

namespace {
// Neighbouring faces in one plane, and the edges between them; a face by itself has none.
struct Region {
  // Taken from the first face found; it stands for all of them.
  const VyrPlane* plane;
  VyrMathBox box;
  VyrListPtrVyrCell edges;
  // One named face is enough to hold back the whole region.
  bool isNamed = false;
};

// Those among the cells, and those that hold one of the others.
VyrTagSet GetFacesAt(const VyrListPtrVyrCell& cells) {
  VyrTagSet faces;
  // Climbs from vertices or edges to whatever they bound and stops at faces, so a named vertex
  // yields each face around it.
  const auto visit = [&](const auto& self, const VyrCell& cell) -> void {
    if (cell.GetDimension() == 2) {
      faces.Insert(cell.GetTag());
      return;
    }
    VyrListPtrVyrCell above;
    cell.GetBoundedCells(nullptr, above);
    for (const VyrCell* const upper : above) self(self, *upper);
  };
  for (const VyrCell* const cell : cells) visit(visit, *cell);
  return faces;
}

// Most neighbours are tilted against each other, which their normals tell at once.
bool AreOne(const VyrPlane& a, const VyrPlane& b) {
  if (&a == &b) return true;
  // The cross product of unit normals has the sine of their angle as its length, so opposite
  // normals pass as well. Twice the tolerance makes this a coarse sieve only; the surfaces
  // themselves decide after it.
  const double tilted = 2 * a.GetTolerance().GetAngularEpsilon();
  return (a.GetNormal() ^ b.GetNormal()).SquareNorm() <= tilted * tilted && a.IsSameSurface(&b);
}

std::vector<Region> FindRegions(const VyrBody& body, const VyrTagSet& named) {
  struct Flat {
    const VyrFace* face;
    const VyrPlane* plane;
  };
  std::vector<Flat> flats;
  VyrUnitedSets together;                         // by the numbers of the faces
  VyrTagMap<int> firstFaces;                      // of the edges, from 1
  std::vector<std::pair<VyrCell*, int>> between;  // edges, each with one of its faces
  VyrWalkCells(body, 2, [&](VyrCell* cell) {
    const auto* const face = static_cast<const VyrFace*>(cell);
    const auto* const plane = VyrAs<VyrPlane>(face->GetSurface());
    if (!plane) return;
    const int number = together.Add();
    // The face goes in before its edges are looked at: its number must be its index here, and an
    // edge that it uses twice finds the face itself as the first one.
    flats.push_back({face, plane});
    for (int i = 1; const VyrLoop* const loop = face->GetDomain(i); ++i) {
      for (const VyrUse& use : loop->GetUses()) {
        // Zero means not seen yet, so face 0 is stored as 1. Further faces at the edge are
        // compared with this first one only.
        int& first = firstFaces[use.held->GetTag()];
        if (first == 0) {
          first = number + 1;
        } else if (AreOne(*plane, *flats[first - 1].plane)) {
          between.push_back({static_cast<VyrCell*>(use.held), number});
          together.Unite(first - 1, number);
        }
      }
    }
  });
  std::vector<Region> regions;
  std::unordered_map<int, std::size_t> places;  // by the root
  for (int i = 0; i < static_cast<int>(flats.size()); ++i) {
    const auto [place, isNew] = places.emplace(together.Find(i), regions.size());
    if (isNew) regions.push_back({flats[i].plane, {}, {}});
    Region& region = regions[place->second];
    region.isNamed = region.isNamed || named.Contains(flats[i].face->GetTag());
    VyrMathBox box;
    flats[i].face->GetBoundingBox(box);
    region.box.AddInside(box);
  }
  // Roots may change with each union, so the edges carry a face number and look up its region only
  // now that all unions are done.
  for (const auto& [edge, face] : between) regions[places.at(together.Find(face))].edges.Append(edge);
  return regions;
}

// As far as both reach. Corners of scanned triangles may lie on either side of their plane.
bool AreFlush(const Region& a, const Region& b, double resolution) {
  constexpr double kRoom = 2;
  const bool isFirstSmaller = a.box.GetSize().Norm() < b.box.GetSize().Norm();
  const Region &small = isFirstSmaller ? a : b, &large = isFirstSmaller ? b : a;
  const VyrMathPlane &own = small.plane->GetMathPlane(), &their = large.plane->GetMathPlane();
  // Sine times diagonal is how far the planes drift apart across the smaller region. At a
  // resolution of 0.001 the limit is 0.002: a sine of 0.00001 over a diagonal of 100 gives 0.001
  // and passes, over 300 it gives 0.003 and fails. The second test catches planes that are
  // parallel but apart; the middle of the box is first brought onto its own plane, as it may lie
  // off it.
  return (own.GetNormal() ^ their.GetNormal()).Norm() * small.box.GetSize().Norm() <= kRoom * resolution &&
         their.DistanceTo(own.Project(small.box.GetCenter())) <= kRoom * resolution;
}

// So are some faces of two flush regions; a little more may pass, since their middles lie elsewhere.
bool MayBeFlush(const VyrFace& a, const VyrFace& b, double resolution) {
  constexpr double kRoom = 4;
  const auto *const first = VyrAs<VyrPlane>(a.GetSurface()), *const second = VyrAs<VyrPlane>(b.GetSurface());
  if (!first || !second) return false;
  const VyrMathBox box = a.GetLooseBox();
  return (first->GetNormal() ^ second->GetNormal()).Norm() * box.GetSize().Norm() <= kRoom * resolution &&
         second->GetMathPlane().DistanceTo(first->GetMathPlane().Project(box.GetCenter())) <= kRoom * resolution;
}

// Asks only faces that come near each other.
bool HaveFlushFaces(const VyrBody& first, const VyrBody& second) {
  const double resolution = first.GetTolerance().GetResolution();
  const auto own = VyrFaceTree::Get(VyrCellsOf<VyrFace>(&first)),
             their = VyrFaceTree::Get(VyrCellsOf<VyrFace>(&second));
  bool isFound = false;
  own->GetTree().VisitPairs(their->GetTree(), resolution, [&](int i, int k) {
    // Each pair overwrites the flag, so the visit has to end at the first hit, or a later pair
    // would reset it.
    isFound = MayBeFlush(*own->GetFace(i), *their->GetFace(k), resolution);
    return !isFound;
  });
  return isFound;
}

VyrBoxTree MakeTree(const std::vector<Region>& regions) {
  std::vector<VyrMathBox> boxes;
  // Boxes keep the order of the regions, so that the numbers in the pairs found are indices of
  // regions.
  for (const Region& region : regions) boxes.push_back(region.box);
  return VyrBoxTree(boxes);
}
}  // namespace

VyrFlushFaces::VyrFlushFaces(VyrBody* first, VyrBody* second, const VyrListPtrVyrCell& named) : bodies_{first, second} {
  // Grouping all faces costs far more than this question, and without a flush pair both edge
  // tables stay empty.
  if (!HaveFlushFaces(*first, *second)) return;
  const VyrTagSet faces = GetFacesAt(named);
  const std::vector<Region> regions[2] = {FindRegions(*first, faces), FindRegions(*second, faces)};
  const double resolution = first->GetTolerance().GetResolution();
  for (const auto& [i, k] : MakeTree(regions[0]).FindPairs(MakeTree(regions[1]), resolution)) {
    if (!AreFlush(regions[0][i], regions[1][k], resolution)) continue;
    // Each side is judged by itself: a named region keeps its edges while its partner may still
    // lose its own.
    if (!regions[0][i].isNamed) between_[0].Insert(regions[0][i].edges);
    if (!regions[1][k].isNamed) between_[1].Insert(regions[1][k].edges);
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
  // The edges kept belong to the original, while the simplification works on the copy, so each is
  // exchanged for its image. This needs the duplicator to have run.
  for (VyrCell* const edge : between_[number]) edges.Insert(duplicator.GetImage(edge));
  VyrSimplifyOperator simplify(factory, &data, copy.Get());
  simplify.SimplifyByCells(edges);
  simplify.Run();
  return copy.Keep();
}
