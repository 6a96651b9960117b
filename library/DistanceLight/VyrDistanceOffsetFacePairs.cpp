#include "VyrDistanceOffsetFacePairs.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "VyrAs.h"
#include "VyrDistanceComputationData.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrKroOutput.h"
#include "VyrNurbsSurface.h"
#include "VyrOffsetSurface.h"
#include "VyrTopTools.h"

namespace {

struct OffsetFace {
  const VyrFace* face;
  const VyrSurface* origin;
  double offset;
};

std::vector<OffsetFace> GetOffsetFaces(const VyrCellHashTable& cells) {
  std::vector<OffsetFace> faces;
  for (const VyrCell* const cell : cells) {
    const auto* const face = static_cast<const VyrFace*>(cell);
    double offset = 0;
    const VyrSurface* const origin =
        face->GetSurface() ? VyrOffsetSurface::GetOrigin(face->GetSurface(), offset) : nullptr;
    if (origin) faces.push_back({face, origin, offset});
  }
  return faces;
}

bool AreSameNurbsSurfaces(const VyrSurface* surface1, const VyrSurface* surface2, double tolerance) {
  const auto *const first = VyrAs<VyrNurbsSurface>(surface1), *const second = VyrAs<VyrNurbsSurface>(surface2);
  if (!first || !second) return false;
  const auto isNear = [tolerance](double a, double b) { return std::abs(a - b) <= tolerance; };
  for (int direction : {1, 2}) {
    if (first->GetDegree(direction) != second->GetDegree(direction) ||
        first->GetNbPoles(direction) != second->GetNbPoles(direction) ||
        first->IsPeriodic(direction) != second->IsPeriodic(direction)) {
      return false;
    }
    VyrRawColldouble knots1, knots2;
    VyrRawCollint multiplicities1, multiplicities2;
    first->GetKnots(direction, knots1, multiplicities1);
    second->GetKnots(direction, knots2, multiplicities2);
    if (!std::equal(multiplicities1.begin(), multiplicities1.end(), multiplicities2.begin(), multiplicities2.end()) ||
        !std::equal(knots1.begin(), knots1.end(), knots2.begin(), knots2.end(), isNear)) {
      return false;
    }
  }
  for (int i = 1; i <= first->GetNbPoles(1); ++i) {
    for (int j = 1; j <= first->GetNbPoles(2); ++j) {
      const VyrMathVector way = first->GetPole(i, j) - second->GetPole(i, j);
      if (std::max({std::abs(way.GetX()), std::abs(way.GetY()), std::abs(way.GetZ())}) > tolerance ||
          !isNear(first->GetWeight(i, j), second->GetWeight(i, j))) {
        return false;
      }
    }
  }
  return true;
}

// Bends so little over both faces that no place of one comes nearer to the other than the one straight below. Where a
// surface folds back, or is bent more tightly than the offset, faces may come as near as they like.
bool KeepsApart(const OffsetFace& a, const OffsetFace& b) {
  constexpr int kSteps = 12;
  constexpr double kMostTurn = VyrPIBY4, kMostBend = 0.5;
  VyrSurLimits limits, others;
  a.face->GetParamLimits(limits);
  b.face->GetParamLimits(others);
  limits.AddInside(others);
  if (limits.GetState() != 0) return false;
  const double offset = std::abs(a.offset - b.offset);
  const VyrSurface& surface = *a.face->GetSurface();
  std::vector<VyrMathPoint> points;
  std::vector<VyrMathVector> normals;
  for (int i = 0; i <= kSteps; ++i) {
    for (int j = 0; j <= kSteps; ++j) {
      const VyrSurParam ratio = limits.GetParam(double(i) / kSteps, double(j) / kSteps);
      const VyrSurParam at(ratio.GetU(), ratio.GetV(), &surface);
      VyrMathVector normal;
      if (!surface.EvalNormal(at, normal)) return false;
      const VyrMathPoint point = surface.EvalPoint(at);
      for (std::size_t k = 0; k < normals.size(); ++k) {
        const double turn = normal.GetAngleTo(normals[k]);
        if (turn > kMostTurn || turn * offset > kMostBend * point.DistanceTo(points[k])) return false;
      }
      points.push_back(point);
      normals.push_back(normal);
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
  return face1 == face2 || AreSameNurbsSurfaces(face1->GetSurface(), face2->GetSurface(),
                                                factory->GetTolerance().GetParametricTolerance());
}

std::unique_ptr<VyrDistanceOffsetFacePairs> VyrDistanceOffsetFacePairs::Build(const VyrDistanceComputationData& data,
                                                                              VyrGeoFactory* factory) {
  const std::vector<OffsetFace> faces1 = GetOffsetFaces(data.GetBodyData(VyrDistanceSide1).cells[2]);
  const std::vector<OffsetFace> faces2 = GetOffsetFaces(data.GetBodyData(VyrDistanceSide2).cells[2]);
  const auto isOffset = [](const OffsetFace& face) { return face.offset != 0; };
  if (std::none_of(faces1.begin(), faces1.end(), isOffset) && std::none_of(faces2.begin(), faces2.end(), isOffset)) {
    return nullptr;
  }
  auto pairs = std::make_unique<VyrDistanceOffsetFacePairs>();
  pairs->resolution_ = factory->GetResolution();
  const double tolerance = factory->GetTolerance().GetParametricTolerance();
  for (const OffsetFace& a : faces1) {
    for (const OffsetFace& b : faces2) {
      if ((a.origin != b.origin && !AreSameNurbsSurfaces(a.origin, b.origin, tolerance)) || !KeepsApart(a, b)) continue;
      pairs->offsets_[{a.face, b.face}] = std::abs(a.offset - b.offset);
      if (VyrDistanceComputationData::IsOutputEnabled(3)) {
        VyrKroOutput::GetOut() << "Offset Face-Pair [" << a.face->GetTag() << "-" << b.face->GetTag() << "]\n";
      }
    }
  }
  return pairs->offsets_.empty() ? nullptr : std::move(pairs);
}

bool VyrDistanceOffsetFacePairs::FindOffset(VyrCell* cell1, VyrCell* cell2, VyrBody* body1, VyrBody* body2,
                                            double& offset) const {
  if (sidesAreSwapped_) std::swap(cell1, cell2), std::swap(body1, body2);
  const VyrListPtrVyrFace faces1 = GetFacesAt(cell1, body1), faces2 = GetFacesAt(cell2, body2);
  double common = -1.0;
  std::vector<bool> isMet(faces2.Size(), false);
  for (const VyrFace* const face1 : faces1) {
    bool found = false;
    for (int i = 1; i <= faces2.Size(); ++i) {
      const auto known = offsets_.find({face1, faces2[i]});
      if (known == offsets_.end()) continue;
      if (common < 0) common = known->second;
      if (std::abs(known->second - common) >= resolution_) return false;
      found = isMet[i - 1] = true;
    }
    if (!found) return false;
  }
  if (common < 0 || std::find(isMet.begin(), isMet.end(), false) != isMet.end()) return false;
  offset = common;
  return true;
}
