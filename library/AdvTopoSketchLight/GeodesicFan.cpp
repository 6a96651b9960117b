#include "GeodesicFan.h"

#include <algorithm>
#include <cmath>

#include "NormalInShell.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrContactNodes.h"
#include "VyrCrvParam.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrGeoFactory.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrSearchPointOnFaces.h"
#include "VyrSurface.h"
#include "VyrTopData.h"
#include "VyrVertex.h"

namespace {

// A border edge of a face that leads away from the centre.
struct Way {
  const VyrEdge* edge;
  VyrSurParam at;
  VyrMathVector out;
  bool isStart;  // the face lies where the fan turns to
};

// Unit normal about which the fan turns.
VyrMathVector EvalAxis(const VyrBody* shell, const VyrFace* face, const VyrSurParam& at, int sense) {
  return EvalNormalInShell(shell, face, at) * sense;
}

// One at an end of the edge, two inside it, none when the edge lies elsewhere.
void AddWays(const VyrBody* shell, const VyrFace* face, const VyrEdge* edge, const VyrMathPoint& centre, double close,
             int sense, std::vector<Way>& ways) {
  const VyrEdgeCurve* const curve = edge->GetCurve();
  const VyrPCurve* const border = edge->GetPCurve(face);
  const VyrCrvParam foot = VyrFindFootOn(*edge, centre);
  VyrMathVector along, normal;
  if (!border || curve->EvalPoint(foot).DistanceTo(centre) > close || !edge->GetTangent(foot, along)) return;
  const VyrSurParam at = border->EvalSurParam(curve->ConvertParam(foot, border));
  face->EvalNormal(at, normal);
  const bool isStart = EvalAxis(shell, face, at, sense) * normal * edge->GetSideInFace(face) > 0;
  const auto isAt = [&](const VyrVertex* end) { return end->GetMathPoint().DistanceTo(centre) <= close; };
  if (!isAt(edge->GetEndVertex())) ways.push_back({edge, at, along, isStart});
  if (!isAt(edge->GetStartVertex())) ways.push_back({edge, at, -along, !isStart});
}

}  // namespace

std::vector<GeodesicFan::Sector> GeodesicFan::FindSectors(VyrGeoFactory* factory, VyrBody* shell,
                                                          const VyrVertex* centre, int sense) {
  const VyrMathPoint middle = centre->GetMathPoint();
  std::vector<Sector> sectors;
  VyrListPtrVyrFace near;
  for (VyrFace* const face : VyrCellsOf<VyrFace>(shell)) {
    // Where gaps meet, the corners of the faces lie farther apart than each gap is wide.
    const double close = factory->GetResolution() + 2 * VyrFaceBorder::Get(face)->GetGap();
    if (face->GetLooseBox().DistanceTo(middle) > close) continue;
    near.Append(face);
    std::vector<Way> ways;
    for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(face)) AddWays(shell, face, edge, middle, close, sense, ways);
    if (ways.size() != 2 || ways[0].isStart == ways[1].isStart) continue;
    if (!ways[0].isStart) std::swap(ways[0], ways[1]);
    const VyrMathVector axis = EvalAxis(shell, face, ways[0].at, sense);
    sectors.push_back({face,
                       ways[0].at,
                       ways[0].out,
                       axis ^ ways[0].out,
                       ways[0].out.GetAngleTo(ways[1].out, axis),
                       {ways[0].edge, ways[1].edge}});
  }
  if (!sectors.empty()) return sectors;
  VyrTopData silent;
  for (const VyrPlaceOnFace& place : VyrSearchPlacesOnFaces(factory, &silent, near, const_cast<VyrVertex*>(centre))) {
    VyrMathVector du, dv;
    place.face->GetSurface()->EvalFirstDerivatives(place.at, du, dv);
    du.Normalize();
    return {{place.face, place.at, du, EvalAxis(shell, place.face, place.at, sense) ^ du, Vyr2PI, {nullptr, nullptr}}};
  }
  return {};
}

double GeodesicFan::Sector::FindAngle(const VyrMathVector& direction, double& miss) const {
  double found = std::atan2(direction * aside, direction * first);
  if (found < 0) found += Vyr2PI;
  if (found > angle) found = found - angle < Vyr2PI - found ? angle : 0;
  miss = direction.GetAngleTo(first * std::cos(found) + aside * std::sin(found));
  return found;
}

GeodesicFan::GeodesicFan(VyrGeoFactory* factory, VyrBody* shell, const VyrVertex* centre, const VyrMathVector& first,
                         int sense) {
  const std::vector<Sector> all = FindSectors(factory, shell, centre, sense);
  const Sector* next = nullptr;
  double from = 0, least = VyrMathInfinite;
  for (const Sector& sector : all) {
    double miss = 0;
    const double angle = sector.FindAngle(first, miss);
    if (miss >= least) continue;
    next = &sector;
    from = angle;
    least = miss;
  }
  for (const Sector& sector : all) whole_ += sector.angle;
  // The first sector comes again at the end, with what lies before the first direction.
  double reached = -from;
  while (next && reached < whole_) {
    sectors_.push_back(*next);
    sectors_.back().start = reached;
    reached += next->angle;
    const Sector* const before = next;
    next = nullptr;
    for (const Sector& sector : all) {
      const bool follows = &sector == before ? !sector.borders[0] : sector.borders[0] == before->borders[1];
      if (follows) next = &sector;
    }
  }
}

double GeodesicFan::FindAngle(const VyrMathVector& direction) const {
  constexpr double kClose = 1e-6, kFarthest = 0.1;
  double found = -1, least = kFarthest;
  for (const Sector& sector : sectors_) {
    double miss = 0;
    const double angle = sector.start + sector.FindAngle(direction, miss);
    if (angle < 0 || angle > whole_ + kClose || miss > least + kClose) continue;
    found = angle;
    least = std::min(least, miss);
  }
  return found;
}

std::vector<double> GeodesicFan::GetFolds() const {
  std::vector<double> folds;
  for (const Sector& sector : sectors_) folds.push_back(sector.start + sector.angle);
  return folds;
}

GeodesicFan::Ray GeodesicFan::GetRay(double angle) const {
  for (const Sector& sector : sectors_) {
    const double own = angle - sector.start;
    if (own <= sector.angle)
      return {sector.face, sector.at, sector.first * std::cos(own) + sector.aside * std::sin(own)};
  }
  return {};
}
