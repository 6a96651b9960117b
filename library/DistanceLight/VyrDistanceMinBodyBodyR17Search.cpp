// The searches on the meshes of both bodies.
#include <algorithm>
#include <cmath>
#include <unordered_set>

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCldPolygon.h"
#include "VyrDistanceInitCandidates.h"
#include "VyrDistanceMeshVoxels.h"
#include "VyrDistanceMinBodyBodyR17Driver.h"
#include "VyrDistanceR17Trace.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKronull.h"
#include "VyrMathBox.h"
#include "VyrPlane.h"

// A place on one mesh: a point, the faces that meet there and, where known, the surface parameters
// of the point on each of these faces. Faces counts from 1 and params from 0, so both must be
// filled in the same order.
struct VyrDistanceMinBodyBodyR17Driver::MeshPlace {
  VyrMathPoint point;
  VyrListPtrVyrFace faces;
  VyrMathSetOfPoints2D params;  // none when they are not known

  // Takes the one-based index of the face. Without known parameters uv is left as it was, so the
  // candidate keeps the values it was made with.
  void ReadParams(int face, double uv[2]) const {
    if (!params.empty()) uv[0] = params[face - 1].GetX(), uv[1] = params[face - 1].GetY();
  }
  // For each pair of faces of both places.
  template <class Insert>
  static void Offer(const MeshPlace& a, const MeshPlace& b, Insert insert) {
    // A point shared by two faces, set against one shared by three, gives 2 * 3 = 6 candidates
    // with the same points and distance. When either list is empty nothing is offered.
    for (int i = a.faces.Size(); i >= 1; --i) {
      for (int j = b.faces.Size(); j >= 1; --j) {
        VyrDistanceInitCandidate candidate{
            a.point.SquareDistanceTo(b.point), {a.faces[i], b.faces[j]}, {a.point, b.point}};
        a.ReadParams(i, candidate.params[0]);
        b.ReadParams(j, candidate.params[1]);
        insert(candidate);
      }
    }
  }
};

namespace {

// Visits all pairs of elements in voxels that are near; ends when a visit answers false. Answers how many pairs of
// voxels that were.
template <class IsNear, class Visit>
long long WalkNearPairs(const VyrDistanceMeshVoxels& grid1, const VyrDistanceMeshVoxels& grid2, IsNear isNear,
                        Visit visit) {
  long long nbVoxelPairs = 0;
  // Nearness is asked anew for each voxel pair, with the squared distance between the two boxes,
  // so a limit that the visits tighten takes effect at the next pair of voxels.
  for (VyrDistanceVoxelIterator voxel1(grid1); !voxel1.IsDone(); voxel1.Next()) {
    const VyrMathBox box = voxel1.GetBox();
    int count1;
    const int* const elements1 = voxel1.GetElements(count1);
    for (VyrDistanceVoxelIterator voxel2(grid2); !voxel2.IsDone(); voxel2.Next()) {
      if (!isNear(box.SquareDistanceTo(voxel2.GetBox()))) continue;
      ++nbVoxelPairs;
      int count2;
      const int* const elements2 = voxel2.GetElements(count2);
      for (int i = 0; i < count1; ++i) {
        for (int j = 0; j < count2; ++j) {
          if (!visit(elements1[i], elements2[j])) return nbVoxelPairs;
        }
      }
    }
  }
  return nbVoxelPairs;
}

// Pairs of elements that stand in several voxels count once.
class KnownPairs {
public:
  // Answers true the first time a pair comes. The first number fills the upper 32 bits, the second
  // the lower ones, so (1, 2) becomes 4294967298 and (2, 1) stays a different key. The second
  // number must not be negative, since its sign bits would overwrite the upper half.
  bool Add(int a, int b) { return pairs_.insert(static_cast<long long>(a) << 32 | b).second; }

private:
  std::unordered_set<long long> pairs_;
};

// Sets a distance but neither faces nor points. The searches hand it to the list to learn from the
// answer whether a candidate at this distance is still wanted, before they gather the faces.
VyrDistanceInitCandidate MakeProbe(double squaredDistance) {
  VyrDistanceInitCandidate probe;
  probe.squaredDistance = squaredDistance;
  return probe;
}

// What is farther than this cannot lead to a better answer.
double GetBound(double distance, double squaredDistance, double margin) {
  // The first argument is a length, the second a square. With distance 5, square 16 and margin 0.1
  // the result is min(5.1, 4) = 4; the margin widens the first limit alone.
  return std::min(distance + margin, std::sqrt(squaredDistance));
}

void TraceGrid(const char* name, const VyrDistanceMeshVoxels& grid) {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  out << "--> PointCount " << name << " : " << grid.GetElementCount() << "    VoxelCount " << name << " : "
      << grid.GetVoxelCount() << "\n    NSub" << name << " : ";
  grid.PrintCounts(out);
}

// When the plane does not cut the box, the place of the box nearest to it is a corner, so eight
// distances are enough: for the plane z = 0 and a box from z = 2 to z = 5 the result is 2.
double GetDistanceToPlane(const VyrMathBox& box, const VyrMathPlane& plane) {
  VyrMathPoint corners[8];
  if (!box.GetExtremities(corners) || box.IsIntersecting(plane)) return 0.0;
  double least = VyrdoubleMax;
  for (const VyrMathPoint& corner : corners) least = std::min(least, plane.DistanceTo(corner));
  return least;
}

}  // namespace

// The faces and parameters are read only after the point was found, so on false the place may be
// half filled.
bool VyrDistanceMinBodyBodyR17Driver::ReadVertex(VyrDistanceSide side, int vertex, MeshPlace& place) const {
  return meshes_[side].GetPolygon()->GetVertexPoint(vertex, place.point) &&
         GetVertexFaces(meshes_[side], vertex, place.faces, place.params);
}

// The triangle counts from 0 as in the grids, while the polygon counts from 1, hence the + 1.
// Parameters stay empty, and a triangle without a face gives a place for which Offer makes no
// candidate.
VyrDistanceMinBodyBodyR17Driver::MeshPlace VyrDistanceMinBodyBodyR17Driver::GetTrianglePlace(
    VyrDistanceSide side, int triangle, const VyrMathPoint& point) const {
  MeshPlace place{point, {}, {}};
  if (VyrFace* const face = meshes_[side].GetPolygon()->GetFaceOfTriangle(triangle + 1)) place.faces.Append(face);
  return place;
}

// Compares mesh vertices with mesh vertices. Voxel pairs are sifted by box distance, then vertex
// pairs by point distance, and faces are looked up just for the pairs that pass both.
bool VyrDistanceMinBodyBodyR17Driver::CalculateGenMinDistanceDiscretePtPt(VyrDistanceInitCandidatesPair& candidates) {
  VyrDistanceR17Trace::PrintTitle("CalculateGenMinDistanceDiscretePtPt");
  const VyrDistanceR17Trace trace;
  if (VyrIsMissing({meshes_[0].GetPolygon(), meshes_[1].GetPolygon()})) return false;
  VyrDistanceMeshVoxels grid1(&meshes_[0], VyrDistanceMeshVoxels::Vertices);
  VyrDistanceMeshVoxels grid2(&meshes_[1], VyrDistanceMeshVoxels::Vertices);
  if (!grid1.Build() || !grid2.Build()) return false;
  TraceGrid("1", grid1);
  TraceGrid("2", grid2);

  const VyrTolerance& tolerance = GetFactory()->GetTolerance();
  const double margin = GetMeshTolerance();
  const auto isWanted = [&](double squaredDistance) {
    return candidates.InsertCandidateOrExtra(MakeProbe(squaredDistance), tolerance, margin);
  };
  long long nbPairs = 0;
  bool isSound = true;
  const long long nbVoxelPairs = WalkNearPairs(grid1, grid2, isWanted, [&](int element1, int element2) {
    VyrMathPoint point1, point2;
    // In a visit true means go on, so an unreadable point skips its pair without ending the
    // search.
    if (!grid1.GetPoint(element1, point1) || !grid2.GetPoint(element2, point2)) return true;
    ++nbPairs;
    const double squaredDistance = point1.SquareDistanceTo(point2);
    if (!isWanted(squaredDistance)) return true;
    MeshPlace place1, place2;
    // A visit cannot make the whole search return, so a failure is kept in isSound, ends the walk
    // and is answered after it.
    isSound = ReadVertex(VyrDistanceSide1, grid1.GetVertex(element1), place1) &&
              ReadVertex(VyrDistanceSide2, grid2.GetVertex(element2), place2);
    MeshPlace::Offer(place1, place2,
                     [&](const auto& candidate) { candidates.InsertCandidateOrExtra(candidate, tolerance, margin); });
    // Points closer than the resolution count as touching, and a later pair could not be nearer in
    // a way that matters, so the walk stops. With a resolution of 0.001 this means a squared
    // distance below 0.000001.
    return isSound && squaredDistance >= tolerance.GetSquareResolution();
  });
  if (!isSound) {
    VyrKronull();
    return false;
  }
  const long long counts[2] = {grid1.GetElementCount(), grid2.GetElementCount()};
  VyrKroOutput::GetOut() << "   >nbPoints1, nbPoints2 : " << counts[0] << ", " << counts[1]
                         << "\n   >PtPtComparisonCount : " << nbPairs
                         << "  nbPoints1*nbPoints2 : " << counts[0] * counts[1]
                         << "\n   >VoxelVoxelComparisonCount : " << nbVoxelPairs << "  VoxelCount1*VoxelCount2 : "
                         << static_cast<long long>(grid1.GetVoxelCount()) * grid2.GetVoxelCount() << "\n";
  trace.PrintTimes("DiscreteProcess         computation");
  return candidates.Sort();
}

// Finds the mesh vertices of one body that are nearest to the plane of the other. The body with
// the plane must have exactly one face, and that face a plane as its basic surface; otherwise the
// answer is false, as it is when the list ends up empty.
bool VyrDistanceMinBodyBodyR17Driver::CalculateGenMinDistanceDiscreteInfinitePlanePt(
    VyrDistanceInitCandidates& candidates) {
  VyrDistanceR17Trace::PrintTitle("CalculateGenMinDistanceDiscreteInfinitePlanePt");
  const VyrDistanceR17Trace trace;
  const VyrDistanceSide planeSide = isInfinite_[1] ? VyrDistanceSide2 : VyrDistanceSide1;
  const VyrDistanceSide pointSide = isInfinite_[1] ? VyrDistanceSide1 : VyrDistanceSide2;
  if (VyrIsMissing({meshes_[pointSide].GetPolygon()})) return false;
  const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(bodies_[planeSide]);
  const auto* const surface = faces.Size() == 1 ? VyrAs<VyrPlane>(faces[1]->GetBasicSurface()) : nullptr;
  if (VyrIsMissing({surface})) return false;
  const VyrMathPlane& plane = surface->GetMathPlane();
  VyrDistanceMeshVoxels grid(&meshes_[pointSide], VyrDistanceMeshVoxels::Vertices);
  if (!grid.Build()) return false;
  TraceGrid("Cloud", grid);

  const VyrTolerance& tolerance = GetFactory()->GetTolerance();
  const double margin = GetMeshTolerance();
  const auto isWanted = [&](double distance) {
    return candidates.InsertCandidate(MakeProbe(distance * distance), tolerance, margin);
  };
  long long nbPoints = 0, nbVoxels = 0;
  for (VyrDistanceVoxelIterator voxel(grid); !voxel.IsDone(); voxel.Next()) {
    if (!isWanted(GetDistanceToPlane(voxel.GetBox(), plane))) continue;
    ++nbVoxels;
    int count;
    const int* const elements = voxel.GetElements(count);
    for (int i = 0; i < count; ++i) {
      MeshPlace place;
      if (!grid.GetPoint(elements[i], place.point)) continue;
      ++nbPoints;
      if (!isWanted(plane.DistanceTo(place.point))) continue;
      if (!ReadVertex(pointSide, grid.GetVertex(elements[i]), place)) {
        VyrKronull();
        return false;
      }
      // The foot of the perpendicular is put on the single face of the plane body. Its parameters
      // are left out, so the candidate keeps its own for that side.
      const MeshPlace foot{plane.Project(place.point), faces, {}};
      const bool planeIsFirst = planeSide == VyrDistanceSide1;
      MeshPlace::Offer(planeIsFirst ? foot : place, planeIsFirst ? place : foot,
                       [&](const auto& candidate) { candidates.InsertCandidate(candidate, tolerance, margin); });
    }
  }
  VyrKroOutput::GetOut() << "   >PtPlaneComparisonCount : " << nbPoints
                         << "\n   >VoxelPlaneComparisonCount : " << nbVoxels << "\n";
  trace.PrintTimes("DiscreteProcess         computation");
  candidates.SortCandidates();
  return candidates.Size() > 0;
}

// Compares the vertices of pointSide with the triangles of the other body. Distance and
// squaredDistance give the starting bound, which tightens as nearer pairs turn up.
bool VyrDistanceMinBodyBodyR17Driver::CalculateGenMinDistanceDiscretePtTri(VyrDistanceSide pointSide,
                                                                           VyrDistanceInitCandidatesPair& candidates,
                                                                           double distance, double squaredDistance) {
  VyrDistanceR17Trace::PrintTitle("CalculateGenMinDistanceDiscretePtTri");
  if (VyrIsMissing({meshes_[0].GetPolygon(), meshes_[1].GetPolygon()})) return false;
  const VyrDistanceSide triangleSide = pointSide == VyrDistanceSide1 ? VyrDistanceSide2 : VyrDistanceSide1;
  VyrDistanceMeshVoxels points(&meshes_[pointSide], VyrDistanceMeshVoxels::Vertices);
  VyrDistanceMeshVoxels triangles(&meshes_[triangleSide], VyrDistanceMeshVoxels::Triangles);
  if (!points.Build() || !triangles.Build()) return false;

  const VyrTolerance& tolerance = GetFactory()->GetTolerance();
  const double margin = GetMeshTolerance();
  double bound = GetBound(distance, squaredDistance, margin);
  KnownPairs known;
  bool isSound = true;
  const auto isWithin = [&](double squared) { return squared <= bound * bound; };
  WalkNearPairs(points, triangles, isWithin, [&](int vertex, int triangle) {
    VyrDistanceMeshTriangle corners;
    VyrMathPoint point, foot;
    double squared;
    // The order of these tests matters: squared and foot may be read only after
    // ComputeSquaredDistance has answered true, and known.Add comes last so that the set remembers
    // just the pairs that go on to be offered.
    if (!points.GetPoint(vertex, point) || !triangles.GetTriangle(triangle, corners) ||
        !VyrDistancePointTriangle(corners, point, tolerance.GetSmallLength())
             .ComputeSquaredDistance(bound * bound, squared, foot) ||
        !candidates.InsertCandidateOrExtra(MakeProbe(squared), tolerance, margin) || !known.Add(vertex, triangle)) {
      return true;
    }
    MeshPlace onPoint;
    isSound = ReadVertex(pointSide, points.GetVertex(vertex), onPoint);
    const MeshPlace onTriangle = GetTrianglePlace(triangleSide, triangle, foot);
    const bool pointIsFirst = pointSide == VyrDistanceSide1;
    MeshPlace::Offer(pointIsFirst ? onPoint : onTriangle, pointIsFirst ? onTriangle : onPoint,
                     [&](const auto& candidate) { candidates.InsertCandidateOrExtra(candidate, tolerance, margin); });
    // The margin stays above the best distance so that near equals are still looked at: after a
    // squared distance of 9 and with margin 0.1 the bound falls to 3.1, which lets a pair at 3.05
    // through.
    bound = std::min(bound, std::sqrt(squared) + margin);
    return isSound;
  });
  if (!isSound) {
    VyrKronull();
    return false;
  }
  return candidates.Sort();
}

// Compares triangles with triangles, which also finds nearest places that lie on no mesh vertex,
// as where two edges cross. The visit answers true throughout, so even touching triangles do not
// end the walk.
bool VyrDistanceMinBodyBodyR17Driver::CalculateGenMinDistanceDiscreteTriTri(VyrDistanceInitCandidates& candidates,
                                                                            double distance, double squaredDistance) {
  VyrDistanceR17Trace::PrintTitle("CalculateGenMinDistanceDiscreteTriTri");
  const VyrDistanceR17Trace trace;
  if (VyrIsMissing({meshes_[0].GetPolygon(), meshes_[1].GetPolygon()})) return false;
  VyrDistanceMeshVoxels grid1(&meshes_[0], VyrDistanceMeshVoxels::Triangles);
  VyrDistanceMeshVoxels grid2(&meshes_[1], VyrDistanceMeshVoxels::Triangles);
  if (!grid1.Build() || !grid2.Build()) return false;

  const VyrTolerance& tolerance = GetFactory()->GetTolerance();
  const double margin = GetMeshTolerance();
  double bound = GetBound(distance, squaredDistance, margin);
  KnownPairs known;
  long long nbPairs = 0;
  const auto isWanted = [&](double squared) {
    return squared <= bound * bound && candidates.InsertCandidate(MakeProbe(squared), tolerance, margin);
  };
  const long long nbVoxelPairs = WalkNearPairs(grid1, grid2, isWanted, [&](int element1, int element2) {
    VyrDistanceMeshTriangle triangle1, triangle2;
    // The distance between the boxes is never more than that between the triangles, so a pair that
    // fails here is spared the costlier exact computation.
    if (!grid1.GetTriangle(element1, triangle1) || !grid2.GetTriangle(element2, triangle2) ||
        !isWanted(triangle1.GetBox().SquareDistanceTo(triangle2.GetBox()))) {
      return true;
    }
    ++nbPairs;
    VyrMathPoint point1, point2;
    const double squared = TriangleTriangleDistance(triangle1, triangle2, point1, point2, tolerance.GetSmallLength());
    if (!isWanted(squared) || !known.Add(element1, element2)) return true;
    MeshPlace::Offer(GetTrianglePlace(VyrDistanceSide1, element1, point1),
                     GetTrianglePlace(VyrDistanceSide2, element2, point2),
                     [&](const auto& candidate) { candidates.InsertCandidate(candidate, tolerance, margin); });
    bound = std::min(bound, std::sqrt(squared) + margin);
    return true;
  });
  const long long counts[2] = {grid1.GetElementCount(), grid2.GetElementCount()};
  VyrKroOutput::GetOut() << "   >nbTriangles[0], nbTriangles[1] : " << counts[0] << ", " << counts[1]
                         << "\n   >TriTriComparisonCount : " << nbPairs
                         << "  nbTriangles[0]*nbTriangles[1] : " << counts[0] * counts[1]
                         << "\n   >VoxelVoxelComparisonCount : " << nbVoxelPairs << "  VoxelCount1*VoxelCount2 : "
                         << static_cast<long long>(grid1.GetVoxelCount()) * grid2.GetVoxelCount() << "\n";
  trace.PrintTimes("DiscreteProcessTriTri         computation");
  candidates.SortCandidates();
  return candidates.Size() > 0;
}
