/*
 * Recognizes faces that run at a constant distance from each other, so that their distance is
 * known without a search. Build sorts the faces of both bodies into layers: round ones by the core
 * they surround, the others by the surface they are offset from. Two faces of the same group are
 * then as far apart as their heights differ, which GetOffset reports. FindOffset extends this to
 * edges and vertices by asking for all faces that meet there. For surfaces that are not round, a
 * sampled bending test must pass first, and its outcome is remembered for the pair.
 */
#include "VyrDistanceOffsetFacePairs.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "VyrAs.h"
#include "VyrCylinder.h"
#include "VyrDistanceComputationData.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHostedRun.h"
#include "VyrKroOutput.h"
#include "VyrMathLine.h"
#include "VyrNurbsSurface.h"
#include "VyrOffsetSurface.h"
#include "VyrSphere.h"
#include "VyrTopTools.h"
#include "VyrTorus.h"

namespace {

// What all points of a round surface are equally far from: a line, a circle or a single point.
struct Core {
  int typeId;
  VyrMathPoint origin;
  VyrMathVector direction;  // null for a point
  double radius;            // of the circle
  double height;            // of the surface over it

  bool IsSame(const Core& other) const {
    const VyrTolerance& tolerance = VyrGetDefaultTolerance();
    if (typeId != other.typeId || std::abs(radius - other.radius) > tolerance.GetSmallLength() ||
        (direction ^ other.direction).SquareNorm() >
            tolerance.GetRelativePrecision() * tolerance.GetRelativePrecision()) {
      return false;
    }
    // The origin of a cylinder may lie anywhere along its axis, so the distance to the line
    // counts. For a circle or a point the origins themselves must meet.
    const double apart = typeId == VyrCylinder::kTypeId ? VyrMathLine(origin, direction).DistanceTo(other.origin)
                                                        : origin.DistanceTo(other.origin);
    return apart <= tolerance.GetSmallLength();
  }
};

std::optional<Core> GetCore(const VyrSurface* surface) {
  if (const auto* const cylinder = VyrAs<VyrCylinder>(surface)) {
    const VyrMathAxis& axis = cylinder->GetAxis();
    // The radius of the cylinder is its height over the axis. Cylinders of radius 5 and 8 on one
    // axis therefore share a core and lie 3 apart.
    return Core{VyrCylinder::kTypeId, axis.GetOrigin(), axis.GetThirdDirection(), 0, cylinder->GetRadius()};
  }
  if (const auto* const sphere = VyrAs<VyrSphere>(surface)) {
    return Core{VyrSphere::kTypeId, sphere->GetCentre(), VyrMathVector(), 0, sphere->GetRadius()};
  }
  const auto* const torus = VyrAs<VyrTorus>(surface);
  // Once the tube is as thick as the ring is wide, the surface reaches its own axis, and its
  // points are no longer all equally far from the nearest place on the circle.
  if (!torus || torus->GetMinorRadius() >= torus->GetMajorRadius()) return std::nullopt;
  const VyrMathAxis& axis = torus->GetAxis();
  return Core{VyrTorus::kTypeId, axis.GetOrigin(), axis.GetThirdDirection(), torus->GetMajorRadius(),
              torus->GetMinorRadius()};
}

bool HaveSameNet(const VyrSurface* surface1, const VyrSurface* surface2, double tolerance) {
  const auto *const first = VyrAs<VyrNurbsSurface>(surface1), *const second = VyrAs<VyrNurbsSurface>(surface2);
  // Surfaces of any other kind never match here, even if they have the same shape.
  if (!first || !second) return false;
  const auto isNear = [tolerance](double a, double b) { return std::abs(a - b) <= tolerance; };
  for (int direction : {1, 2}) {
    // The pole counts must agree before the poles are compared below, since the same indices are
    // used for both surfaces.
    if (first->GetDegree(direction) != second->GetDegree(direction) ||
        first->GetNbPoles(direction) != second->GetNbPoles(direction) ||
        first->IsPeriodic(direction) != second->IsPeriodic(direction)) {
      return false;
    }
    VyrRawColldouble knots1, knots2;
    VyrRawCollint multiplicities1, multiplicities2;
    first->GetKnots(direction, knots1, multiplicities1);
    second->GetKnots(direction, knots2, multiplicities2);
    // Multiplicities must be equal exactly, knots only within the tolerance. The four-iterator
    // form of std::equal also turns down lists of different length.
    if (!std::equal(multiplicities1.begin(), multiplicities1.end(), multiplicities2.begin(), multiplicities2.end()) ||
        !std::equal(knots1.begin(), knots1.end(), knots2.begin(), knots2.end(), isNear)) {
      return false;
    }
  }
  for (int i = 1; i <= first->GetNbPoles(1); ++i) {
    for (int j = 1; j <= first->GetNbPoles(2); ++j) {
      const VyrMathVector way = first->GetPole(i, j) - second->GetPole(i, j);
      // Poles are compared index by index, so the same shape with its parameters reversed or
      // swapped does not match.
      if (std::max({std::abs(way.GetX()), std::abs(way.GetY()), std::abs(way.GetZ())}) > tolerance ||
          !isNear(first->GetWeight(i, j), second->GetWeight(i, j))) {
        return false;
      }
    }
  }
  return true;
}

// The surface bends so little over both faces that no place of one comes nearer to the other than the one straight
// below. Where it folds back, or is bent more tightly than the offset, they may come as near as they like.
bool KeepsApart(const VyrFace* face1, const VyrFace* face2, double offset) {
  constexpr int kSteps = 8;
  constexpr double kMostLean = VyrPIBY4 / 2, kMostBend = 0.5;
  VyrSurLimits limits, others;
  face1->GetParamLimits(limits);
  face2->GetParamLimits(others);
  // The limits of both faces are joined but evaluated on the surface of the first face alone. This
  // relies on GetOffset calling here only for faces of one group, whose parameters correspond.
  limits.AddInside(others);
  if (limits.GetState() != 0) return false;
  const VyrSurface& surface = *face1->GetSurface();
  // Eight steps give nine samples in each direction, 81 in all.
  VyrMathPoint points[kSteps + 1][kSteps + 1];
  VyrMathVector normals[kSteps + 1][kSteps + 1], middle;
  for (int i = 0; i <= kSteps; ++i) {
    for (int j = 0; j <= kSteps; ++j) {
      const VyrSurParam ratio = limits.GetParam(double(i) / kSteps, double(j) / kSteps);
      const VyrSurParam at(ratio.GetU(), ratio.GetV(), &surface);
      if (!surface.EvalNormal(at, normals[i][j])) return false;
      points[i][j] = surface.EvalPoint(at);
      // The sum of all normals serves as the mean direction, so the tests have to wait for a
      // second pass over the grid.
      middle += normals[i][j];
    }
  }
  const auto isBent = [&](int i, int j, int k, int l) {
    // Angle over distance approximates the curvature, so the offset may be at most about half the
    // radius of the bend. With an offset of 2 and samples 1 apart, an angle of 0.3 gives 0.6 > 0.5
    // and is too much.
    return normals[i][j].GetAngleTo(normals[k][l]) * offset > kMostBend * points[i][j].DistanceTo(points[k][l]);
  };
  for (int i = 0; i <= kSteps; ++i) {
    for (int j = 0; j <= kSteps; ++j) {
      // Each sample is held against the mean normal, to catch a surface that folds back, and
      // against its neighbours before it in both directions.
      if (normals[i][j].GetAngleTo(middle) > kMostLean || (i > 0 && isBent(i, j, i - 1, j)) ||
          (j > 0 && isBent(i, j, i, j - 1))) {
        return false;
      }
    }
  }
  return true;
}

VyrListPtrVyrFace GetFacesAt(VyrCell* cell, VyrBody* body) {
  VyrListPtrVyrFace faces;
  if (cell->GetDimension() == 2) {
    faces.Append(static_cast<VyrFace*>(cell));
  } else {
    VyrTopTools::GetBorderedFaces(body, cell, faces);
  }
  return faces;
}

}  // namespace

bool AreSameNurbsSurfaces(const VyrFace* face1, const VyrFace* face2, VyrGeoFactory* factory) {
  // One and the same face matches whatever its surface is; otherwise both must be NURBS with the
  // same net.
  return face1 == face2 ||
         HaveSameNet(face1->GetSurface(), face2->GetSurface(), factory->GetTolerance().GetParametricTolerance());
}

std::unique_ptr<VyrDistanceOffsetFacePairs> VyrDistanceOffsetFacePairs::Build(const VyrDistanceComputationData& data,
                                                                              VyrGeoFactory* factory) {
  const VyrCellHashTable &faces1 = data.GetBodyData(VyrDistanceSide1).cells[2],
                         &faces2 = data.GetBodyData(VyrDistanceSide2).cells[2];
  if (faces1.Size() == 0 || faces2.Size() == 0) return nullptr;
  auto pairs = std::make_unique<VyrDistanceOffsetFacePairs>();
  pairs->resolution_ = factory->GetResolution();
  const double tolerance = factory->GetTolerance().GetParametricTolerance();
  std::vector<Core> cores;
  std::vector<const VyrSurface*> origins;
  const auto isOffset = [](const VyrCell* face) {
    return VyrAs<VyrOffsetSurface>(static_cast<const VyrFace*>(face)->GetSurface()) != nullptr;
  };
  // Without an offset surface on either side the comparison of nets is skipped, and only round
  // faces get a layer.
  const bool hasOffset =
      std::any_of(faces1.begin(), faces1.end(), isOffset) || std::any_of(faces2.begin(), faces2.end(), isOffset);
  for (const VyrDistanceSide side : {VyrDistanceSide1, VyrDistanceSide2}) {
    for (const VyrCell* const cell : data.GetBodyData(side).cells[2]) {
      VyrHostedRun::Ask();
      const auto* const face = static_cast<const VyrFace*>(cell);
      if (!face->GetSurface()) continue;
      if (const auto core = GetCore(face->GetSurface())) {
        const auto known = std::find_if(cores.begin(), cores.end(), [&](const Core& one) { return one.IsSame(*core); });
        // The group is the index in the list. For a new core that is the current size, which is
        // just where push_back puts it; the iterator must not be used after that.
        pairs->layers_[face] = {static_cast<int>(known - cores.begin()), core->height, true};
        if (known == cores.end()) cores.push_back(*core);
        continue;
      }
      if (!hasOffset) continue;
      double offset = 0;
      const VyrSurface* const origin = VyrOffsetSurface::GetOrigin(face->GetSurface(), offset);
      const auto known = std::find_if(origins.begin(), origins.end(), [&](const VyrSurface* one) {
        // Besides the same origin surface, a copy of it with the same net is accepted, so faces
        // from different bodies can share a group.
        return one == origin || HaveSameNet(one, origin, tolerance);
      });
      pairs->layers_[face] = {static_cast<int>(known - origins.begin()), offset, false};
      if (known == origins.end()) origins.push_back(origin);
    }
  }
  // With neither an offset surface nor a round face there are no layers, and the caller gets null.
  return hasOffset || !cores.empty() ? std::move(pairs) : nullptr;
}

double VyrDistanceOffsetFacePairs::GetOffset(const VyrFace* face1, const VyrFace* face2) {
  const auto layer1 = layers_.find(face1), layer2 = layers_.find(face2);
  // Round and other groups are both numbered from 0, so isRound must agree too, or cylinder group
  // 0 would match offset group 0.
  if (layer1 == layers_.end() || layer2 == layers_.end() || layer1->second.group != layer2->second.group ||
      layer1->second.isRound != layer2->second.isRound) {
    return -1.0;
  }
  // Heights carry a sign for offset surfaces: 2 and -1 are 3 apart.
  const double offset = std::abs(layer1->second.height - layer2->second.height);
  // Round faces need no bending test. Distance to a common core cannot change faster than the way
  // travelled, so no two points come nearer than the difference in height.
  if (layer1->second.isRound) return offset;
  // The entry starts as -1, "no offset", and is raised only if the test passes. Later calls for
  // the pair return it without sampling again.
  const auto [known, isNew] = offsets_.try_emplace({face1, face2}, -1.0);
  if (isNew && offset > 0 && KeepsApart(face1, face2, offset)) {
    known->second = offset;
    if (VyrDistanceComputationData::IsOutputEnabled(3)) {
      VyrKroOutput::GetOut() << "Offset Face-Pair [" << face1->GetTag() << "-" << face2->GetTag() << "]\n";
    }
  }
  return known->second;
}

bool VyrDistanceOffsetFacePairs::FindOffset(VyrCell* cell1, VyrCell* cell2, VyrBody* body1, VyrBody* body2,
                                            double& offset) {
  const VyrListPtrVyrFace faces1 = GetFacesAt(cell1, body1), faces2 = GetFacesAt(cell2, body2);
  double common = -1.0;
  // Marks which faces of the second cell have found a partner; the list of faces counts from 1,
  // this one from 0.
  std::vector<bool> isMet(faces2.Size(), false);
  for (const VyrFace* const face1 : faces1) {
    bool found = false;
    for (int i = 1; i <= faces2.Size(); ++i) {
      const double height = GetOffset(face1, faces2[i]);
      if (height < 0) continue;
      if (common < 0) common = height;
      // All matching faces must agree on one offset. If two faces meeting at an edge are 3 and 3
      // from their partners, the edges are 3 apart; with 3 and 4 there is no common offset.
      if (std::abs(height - common) >= resolution_) return false;
      found = isMet[i - 1] = true;
    }
    if (!found) return false;
  }
  // Each face on either side needs a partner. Cells without faces fail here as well, because
  // common is still -1. The caller's offset is written only on success.
  if (common < 0 || std::find(isMet.begin(), isMet.end(), false) != isMet.end()) return false;
  offset = common;
  return true;
}
