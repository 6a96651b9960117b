/*
 * Works out the limits of the curve or surface under a support, and how far and across which sides
 * a surface has to grow for a ribbon to run past its border. The GetGeometry methods read a
 * vertex, an edge or a face; for the last two, limits stored as an extension replace the cell's
 * own. Create clones a support and widens its extension to a contact. ExtrapolOnBorder locates
 * border places on the face's rectangle, collects sides and ratios in a Growth and applies them in
 * one call. Some paths change the surface itself, not just the limits handed back.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <optional>

#include "EdgeCurveUtilities.h"
#include "EdgeFollowing.h"
#include "EvalAndDebug.h"
#include "GeometricUtilities.h"
#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrExtandCrvLimits.h"
#include "VyrExtandSurLimits.h"
#include "VyrExtrapolSurface.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIntersectionCrvSur.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrMacroPoint.h"
#include "VyrMathBox.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrScratch.h"
#include "VyrShell.h"
#include "VyrSupContact.h"
#include "VyrSurfaceShape.h"
#include "VyrTopRibSupport.h"
#include "VyrVertex.h"

// Geometry of a support: its limits, and how far its surface grows.

namespace {
using Support = VyrTopRibSupport;
constexpr double kDefaultRatio = 0.2;
constexpr double kThinFace = 6;  // times the resolution
// Sides are joined with | and tested with &, so a corner can carry one U side and one V side at
// once.
constexpr int kUSides = Support::kLowU | Support::kHighU;
constexpr int kVSides = Support::kLowV | Support::kHighV;
// The index into this array is used for arithmetic below: under 2 means U, 2 and 3 mean V, even is
// low and odd is high. Another order would break GetBounds, ProjectOnSide, CrossSeams and
// FollowBox together.
constexpr int kSidesOfSupport[] = {Support::kLowU, Support::kHighU, Support::kLowV, Support::kHighV};

// Corners of a rectangle by side, in the order of kSidesOfSupport.
std::array<double, 4> GetBounds(const VyrSurLimits& limits) {
  // The limits take both lows before both highs, so the indices are crossed: U from 0 to 10 and V
  // from 3 to 5 comes back as 0, 10, 3, 5.
  std::array<double, 4> bounds;
  limits.GetExtremities(bounds[0], bounds[2], bounds[1], bounds[3]);
  return bounds;
}

VyrSurLimits MakeLimits(const std::array<double, 4>& bounds, const VyrSurface* surface) {
  VyrSurLimits limits;
  limits.SetExtremities(bounds[0], bounds[2], bounds[1], bounds[3], surface);
  return limits;
}

// The place on the k-th side that is level with the given one.
VyrSurParam ProjectOnSide(VyrSurParam at, const VyrSurLimits& limits, int k) {
  const std::array<double, 4> bounds = GetBounds(limits);
  // One coordinate is replaced and the other kept: (4, 7) on side 0 with low U 1 gives (1, 7), and
  // on side 3 with high V 9 gives (4, 9).
  k < 2 ? at.SetU(bounds[k]) : at.SetV(bounds[k]);
  return at;
}

// ---- Place against a rectangle

int GetPositionInDirection(bool isOnLow, bool isOnHigh, double t, double low, double high, int lowSide, int highSide) {
  // Both flags can hold on a rectangle about as narrow as the tolerance. The nearer side then wins
  // and a tie goes to the high one: between 0 and 1, t = 0.3 gives low and t = 0.5 gives high.
  if (isOnLow && (!isOnHigh || std::abs(high - t) > std::abs(t - low))) return lowSide;
  if (isOnHigh) return highSide;
  // A value equal to a bound but not found on that border gets kBeyond, just like one outside.
  return low < t && t < high ? 0 : Support::kBeyond;
}

// Tests the place against the four borders, then settles U and V separately and joins the answers,
// so kBeyond from one direction can stand beside a side from the other. The result 0 means inside,
// but also that the factory, configuration or surface is missing.
int GetPosition(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrSurParam at,
                const VyrSurLimits& limits, VyrSurface* surface, double tolerance) {
  if (VyrIsMissing({factory, configuration, surface})) return 0;
  // The arguments are fractions of the rectangle, not parameters: (0, 0) to (0, 1) is the low U
  // border.
  const auto isOn = [&](double fromU, double fromV, double toU, double toV) {
    VyrSurParam from = limits.GetParam(fromU, fromV), to = limits.GetParam(toU, toV);
    return IsParamIncludedInPLine(factory, configuration, surface, tolerance, at, from, to);
  };
  const auto [lowU, highU, lowV, highV] = GetBounds(limits);
  return GetPositionInDirection(isOn(0, 0, 0, 1), isOn(1, 0, 1, 1), at.GetU(), lowU, highU, Support::kLowU,
                                Support::kHighU) |
         GetPositionInDirection(isOn(0, 0, 1, 0), isOn(0, 1, 1, 1), at.GetV(), lowV, highV, Support::kLowV,
                                Support::kHighV);
}

// Sides from the nearest on, with their square distances in space.
using SideDistances = std::array<std::pair<double, int>, 4>;
// Distances are taken between evaluated points because equal steps in U and V need not be equal
// lengths on the surface. The stable sort leaves equal distances in the order of kSidesOfSupport,
// so a tie is always settled the same way. The surface must exist.
SideDistances SortSides(const VyrSurParam& at, VyrSurface* surface, const VyrSurLimits& limits) {
  const VyrMathPoint point = surface->EvalPoint(at);
  SideDistances sides;
  for (int k = 0; k < 4; ++k) {
    sides[k] = {point.SquareDistanceTo(surface->EvalPoint(ProjectOnSide(at, limits, k))), kSidesOfSupport[k]};
  }
  std::stable_sort(sides.begin(), sides.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
  return sides;
}

int GetNearestLimit(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, const VyrSurParam& at,
                    VyrSurface* surface, const VyrSurLimits& limits) {
  const VyrTolerance& tolerance = factory ? factory->GetTolerance() : VyrGetDefaultTolerance();
  const int position = GetPosition(factory, configuration, at, limits, surface, tolerance.GetResolution());
  // Lying on a border outranks distance. A place on no border, whether inside or beyond, goes on
  // to the nearest side; kBeyond is masked out so that it does not pass for one.
  if (position & ~Support::kBeyond) return position;
  if (VyrIsMissing({surface})) return 0;
  return SortSides(at, surface, limits)[0].second;
}

// Both sides of a corner.
int GetNearestLimits(const VyrSurParam& at, VyrSurface* surface, const VyrSurLimits& limits, double tolerance) {
  const SideDistances sides = SortSides(at, surface, limits);
  return sides[1].first - sides[0].first < tolerance ? sides[0].second | sides[1].second : sides[0].second;
}

// ---- Whether a part of a surface reaches a box

// The six faces of the box, as planes that end there.
std::vector<std::unique_ptr<VyrScratch<VyrPlane>>> MakeFaces(VyrGeoFactory* factory, const VyrMathPoint& low,
                                                             const VyrMathPoint& high) {
  // For each direction k there are two parallel faces, one through low and one through low +
  // edges[k], spanned by the other two edges. With k = 2 both are spanned by the X and Y edges and
  // differ in Z.
  std::vector<std::unique_ptr<VyrScratch<VyrPlane>>> faces;
  const VyrMathVector size = high - low;
  const VyrMathVector edges[] = {{size.GetX(), 0, 0}, {0, size.GetY(), 0}, {0, 0, size.GetZ()}};
  for (int k = 0; k < 3; ++k) {
    for (const VyrMathPoint& corner : {low, low + edges[k]}) {
      const VyrMathPoint first = corner + edges[(k + 1) % 3], second = corner + edges[(k + 2) % 3];
      VyrPlane* const plane = factory->CreatePlane(corner, first, second);
      faces.push_back(std::make_unique<VyrScratch<VyrPlane>>(factory, plane));
      VyrSurLimits limits;
      // The plane is bounded by the corner and the two ends of its edges. Without limits, a curve
      // crossing the plane far from the box could count as meeting it.
      for (const VyrMathPoint& point : {corner, first, second}) {
        VyrSurParam at;
        plane->GetParam(point, at);
        limits.AddInside(at);
      }
      plane->SetLimits(limits);
    }
  }
  return faces;
}

// Tells GetGeometry whether a stored rectangle touches the box. The cheap test of one corner comes
// first, then each border is intersected with the faces. The box is taken by value because it may
// be inflated here. A missing surface or factory, or an empty box, gives false.
bool ReachesBox(VyrSoftwareConfiguration* configuration, VyrMathBox box, VyrSurface* surface,
                const VyrSurLimits& limits) {
  VyrGeoFactory* const factory = surface ? surface->GetFactory() : nullptr;
  if (!factory || box.IsEmpty()) return false;
  if (box.IsContaining(surface->EvalPoint(limits.GetLow()), factory->GetTolerance().GetLengthTolerance())) return true;
  const VyrMathVector size = box.GetSize();
  // A flat box, say 10 by 10 by 0, would give side faces whose three points lie on one line, and
  // these define no plane.
  if (std::min({size.GetX(), size.GetY(), size.GetZ()}) < factory->GetResolution()) {
    box.Inflate(factory->GetResolution());
  }
  VyrMathPoint low, high;
  box.GetLimits(low, high);
  const auto faces = MakeFaces(factory, low, high);
  // Two opposite corners paired with the two others yield the four borders: (0, 0) and (1, 1) are
  // each joined to (0, 1) and (1, 0).
  for (const auto& corner : {limits.GetParam(0, 0), limits.GetParam(1, 1)}) {
    for (const auto& end : {limits.GetParam(0, 1), limits.GetParam(1, 0)}) {
      const VyrScratch<VyrPLine> border(factory, factory->CreatePLine(surface, corner, end));
      if (!border.Get()) continue;
      for (const auto& face : faces) {
        try {
          const std::unique_ptr<VyrIntersectionCrvSur> meeting(
              VyrCreateIntersection(factory, configuration, border.Get(), face->Get()));
          meeting->Run();
          if (meeting->GetNumberOfPoints() > 0) return true;
        } catch (const VyrError&) {
          // A failed intersection counts as reaching, so the caller keeps the extrapolation it was
          // asked for.
          return true;
        }
      }
    }
  }
  return false;
}

// Moves the limits across the seams on which the place lies. `growSurface` tells that it lies on an open border.
bool CrossSeams(const VyrSurface& surface, const VyrSurParam& at, VyrSurLimits& limits, bool& growSurface) {
  const VyrSurLimits greatest = surface.GetMaxLimits();
  const std::array<double, 4> ends = GetBounds(greatest);
  std::array<double, 4> bounds = GetBounds(limits);
  bool hasMoved = false;
  for (int k = 0; k < 4; ++k) {
    if (surface.AreDistinct(at, ProjectOnSide(at, greatest, k))) continue;
    if (k < 2 ? surface.IsClosedU() : surface.IsClosedV()) {
      // On the low end of a closed direction the limits become the stretch from their former high
      // bound to the far end: 10 to 100 within 0 to 360 turns into 100 to 360. On the high end the
      // same limits turn into 0 to 10. The first assignment must come before the second, which
      // overwrites the bound it reads.
      const int low = k & ~1, high = low + 1;
      (k == low ? bounds[low] : bounds[high]) = k == low ? bounds[high] : bounds[low];
      bounds[k == low ? high : low] = ends[k == low ? high : low];
      hasMoved = true;
    } else {
      // The flag is raised here but never cleared, so the caller has to start it at false.
      growSurface = true;
    }
  }
  if (hasMoved) limits = MakeLimits(bounds, &surface);
  return hasMoved;
}

// A border edge, or a vertex with the edge that carries it: where they lie on the face.
std::vector<VyrSurParam> GetBorderParams(VyrSoftwareConfiguration* configuration, VyrFace* face, VyrCell* cell1,
                                         VyrCell* cell2) {
  // An empty list means that no edge was given. An edge yields two places, start first; a vertex
  // yields one, found through the edge that comes with it.
  std::vector<VyrSurParam> params;
  auto* const edge = VyrAs<VyrEdge>(cell1->GetDimension() == 0 ? cell2 : cell1);
  if (!edge) return params;
  VyrListPtrVyrVertex vertices;
  if (cell1->GetDimension() == 0) {
    vertices.Append(static_cast<VyrVertex*>(cell1));
  } else {
    vertices = {edge->GetStartVertex(), edge->GetEndVertex()};
  }
  for (VyrVertex* const vertex : vertices) {
    params.emplace_back();
    GetGeometryOn(configuration, face, edge, vertex, params.back());
  }
  return params;
}

// An edge that ends on both sides of one direction runs along the other one.
int KeepSidesAlongEdge(int sides) {
  // Low U, high U and low V together leave low V, the border the edge follows. Two opposite sides
  // alone, or one corner, do not tell which border is meant, and the mask stays as it is.
  if ((sides & kUSides) == kUSides && (sides & kVSides)) return sides & kVSides;
  if ((sides & kVSides) == kVSides && (sides & kUSides)) return sides & kUSides;
  return sides;
}

int GetSidesBeyond(const VyrSurParam& at, const VyrSurLimits& limits) {
  // A value on a bound counts as within. For U from 0 to 10 and V from 0 to 5, the place (12, -1)
  // gives high U and low V.
  const auto [lowU, highU, lowV, highV] = GetBounds(limits);
  return (at.GetU() > highU  ? Support::kHighU
          : at.GetU() < lowU ? Support::kLowU
                             : 0) |
         (at.GetV() > highV  ? Support::kHighV
          : at.GetV() < lowV ? Support::kLowV
                             : 0);
}

// How far a surface is to grow across the border by which a ribbon leaves it, in sizes of its limits.
struct Growth {
  int sides = 0;  // that the border touches
  // Starts as the ratio the caller asks for and is only raised. It serves the sides in the mask
  // when no box gives separate ratios.
  double reach = 0;
  std::optional<std::array<double, 4>> ratios{};  // for each side, where a box tells them
};

void FollowCurve(Growth& growth, VyrSoftwareConfiguration* configuration, VyrSurface* surface, VyrSurLimits& limits,
                 const std::vector<VyrSurParam>& border, VyrEdgeCurve* curve, VyrCrvLimits& curveLimits,
                 bool addsSides) {
  // Each place starts again from the ratio asked for, not from what an earlier place needed. With
  // 0.2 asked and needs of 0.3 and 0.25, reach ends at 0.3.
  const double ratio = growth.reach;
  for (VyrSurParam at : border) {
    VyrSurParam reached;
    double needed = ratio;
    if (!GetExtrapolSurfaceHeuristicRatio(surface, limits, curve, curveLimits, at, reached, needed, configuration)) {
      continue;
    }
    growth.reach = std::max(growth.reach, needed);
    // The curve may leave by a side that the border itself does not touch.
    if (addsSides) growth.sides |= GetSidesBeyond(reached, limits);
  }
}

void FollowBox(Growth& growth, VyrSoftwareConfiguration* configuration, VyrSurface* surface, const VyrSurLimits& limits,
               const std::vector<VyrSurParam>& border, const VyrMathBox& box, bool followsCurve) {
  VyrSurLimits needed = limits;
  bool isFound = false;
  // Each pass widens the rectangle left by the one before, so the result covers both ends of an
  // edge. If the box is empty or no place succeeds, ratios stays unset and the caller falls back
  // on reach.
  for (std::size_t k = 0; !box.IsEmpty() && k < border.size(); ++k) {
    VyrSurParam at = border[k];
    VyrSurLimits wider;
    if (!GetExtrapolSurfaceHeuristicLimits(surface, needed, at, box, wider)) continue;
    needed = wider;
    isFound = true;
  }
  if (!isFound) return;
  constexpr double kMaxSideRatio = 10;
  const double shortest = surface->GetFactory()->GetTolerance().GetLengthTolerance();
  const std::array<double, 4> now = GetBounds(limits), then = GetBounds(needed);
  std::array<double, 4>& ratios = growth.ratios.emplace();
  for (int k = 0; k < 4; ++k) {
    // Growth is measured outward on each side and divided by the extent of its direction: U from 0
    // to 10 that must become -2 to 15 gives 0.2 on the low side and 0.5 on the high one. k & ~1
    // and k | 1 are the low and high index of the pair that k belongs to.
    const double beyond = k % 2 == 0 ? now[k] - then[k] : then[k] - now[k];
    const double extent = now[k | 1] - now[k & ~1];
    if (beyond > 0 && VyrIsAtLevel(configuration, VyrKroVersionLevel_Rib_SupportExtrapol_Stability)) {
      growth.sides |= kSidesOfSupport[k];
    }
    // Dividing by a tiny extent would blow up the ratio, so it counts as 0 here. The reach of the
    // curve can still raise it on the next line, and the cap comes last so that it binds both.
    ratios[k] = extent > shortest ? std::max(0.0, beyond / extent) : 0;
    if (followsCurve && (growth.sides & kSidesOfSupport[k])) ratios[k] = std::max(ratios[k], growth.reach);
    ratios[k] = std::min(ratios[k], kMaxSideRatio);
  }
}
}  // namespace

// ---- Geometry within its limits

void VyrTopRibSupport::GetGeometry(VyrVertex*& vertex, VyrMacroPoint*& point) const {
  point = nullptr;
  vertex = VyrAs<VyrVertex>(GetSuppCell());
  if (!vertex) throw QuillonInternalError(QuillonFault::BadState);
  point = VyrAs<VyrMacroPoint>(vertex->GetPoint());
}

// Without a curve this returns early and leaves limits and both ratios untouched, so a caller has
// to check curve first.
void VyrTopRibSupport::GetGeometry(VyrSoftwareConfiguration* configuration, VyrEdge*& edge, VyrEdgeCurve*& curve,
                                   int& orientation, double ratio, VyrCrvLimits& limits, bool extrapolate,
                                   double* lowRatio, double* highRatio) const {
  curve = nullptr;
  edge = VyrAs<VyrEdge>(GetSuppCell());
  if (!edge) throw QuillonInternalError(QuillonFault::BadState);
  short onCurve = 1;
  curve = edge->GetCurve(&onCurve);
  orientation = onCurve * orientation_;
  if (VyrIsMissing({curve})) return;
  const auto* const extension = std::get_if<VyrCrvLimits>(&extension_);
  const VyrCrvLimits base = extension ? *extension : edge->GetLimits();
  // The ratios are given along the support but applied along the curve. When the two run opposite
  // ways, the low end of one is the high end of the other. Swapping the pointers also sends back a
  // value written through them to the matching variable.
  if (orientation != 1) std::swap(lowRatio, highRatio);
  VyrExtandCrvLimits(configuration, base, curve->GetLimits(), ratio, limits, extrapolate ? curve : nullptr, lowRatio,
                     highRatio);
}

// With ratio 0 and no param, limits come back as the stored extension or else the face's own, and
// the surface is not grown; Create and ExtrapolOnBorder rely on this. faceLimits receives the
// face's own limits even when an extension is in force. A surface without a factory is an internal
// error.
void VyrTopRibSupport::GetGeometry(double ratio, VyrSoftwareConfiguration* configuration, VyrFace*& face,
                                   VyrSurface*& surface, int& orientation, VyrSurLimits& limits, bool extrapolate,
                                   VyrSurLimits* faceLimits, VyrSurParam* param, int* uvSwitch, VyrMathBox* box) const {
  surface = nullptr;
  face = VyrAs<VyrFace>(GetSuppCell());
  if (!face) throw QuillonInternalError(QuillonFault::BadState);
  short onSurface = 1;
  surface = face->GetSurface(&onSurface);
  orientation = onSurface * orientation_;
  VyrGeoFactory* const factory = surface ? surface->GetFactory() : nullptr;
  if (!factory) ThrowInternalError();
  VyrSurLimits own;
  face->GetParamLimits(own);
  if (faceLimits) *faceLimits = own;

  // A fifth of a very thin face would be lost in the resolution.
  const VyrTolerance& tolerance = factory->GetTolerance();
  const double resolution = tolerance.GetResolution();
  // Applies to the default ratio alone, compared with a margin for rounding. At a resolution of
  // 0.001, a face at most 0.006 across in U or V gets 0.201 in place of 0.2.
  if (std::abs(ratio - kDefaultRatio) <= tolerance.GetRelativePrecision() * 2 && !own.IsEmpty() &&
      VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_ExtendRatioForThinSupport)) {
    const auto [lowU, highU, lowV, highV] = GetBounds(own);
    if (std::min(highU - lowU, highV - lowV) <= kThinFace * resolution) ratio += resolution;
  }

  const auto* const extension = std::get_if<VyrSurLimits>(&extension_);
  const VyrSurLimits base = extension ? *extension : own;
  extrapolate = extrapolate && !doNotExtendSurface_;
  // The box matters just for stored limits, and it is tested last because the intersections are
  // the costly part. A miss keeps the surface as it is, while the limits can still widen below.
  if (extension && box && extrapolate) extrapolate = ReachesBox(configuration, *box, surface, base);

  VyrSurLimits wide = base;
  if (param || ratio > 0) {
    const bool passOn = VyrIsAtLevel(configuration, VyrKroVersionLevel_GetSurfaceValidMaxBoxWithConfig);
    VyrSurLimits greatest;
    greatest = GetSurfaceValidMaxBox(factory, surface, base.GetParam(0.5, 0.5), greatest, nullptr, false,
                                     passOn ? configuration : nullptr);
    // The param goes in before the ratio is applied, so that the widening starts from a rectangle
    // that already holds it.
    if (param) IncludeParamAndTestUVSwitch(param, uvSwitch, &base, greatest, surface, wide);
    if (ratio > 0) return VyrExtandSurLimits(configuration, wide, greatest, ratio, limits, surface, 0, extrapolate);
  }
  limits = wide;
}

// ---- Beyond the limits

void VyrTopRibSupport::ExtendSurfaceOnReducedLimits() {
  const VyrCell* const cell = GetSuppCell();
  // After this, GetGeometry does not ask for the surface to be grown, whatever its extrapolate
  // argument says. Supports on edges and vertices keep their flags.
  if (cell && cell->GetDimension() == 2) doNotExtendSurface_ = extendSurfaceOnReducedLimits_ = true;
}

void VyrTopRibSupport::ExtrapolUpToMaxLimits() {
  const auto* const face = VyrAs<VyrFace>(GetSuppCell());
  if (!face) return;
  SetExtension(face->GetSurface()->GetMaxLimits());
  // The stored limits already span the surface, so GetGeometry must not grow it further.
  doNotExtendSurface_ = true;
}

// The caller owns the result, which is null when the support or contact is missing. The smart
// pointer holds the clone until release, so an error thrown midway does not leak it. The given
// support keeps its own limits, but the surface it shares with the clone may grow.
VyrTopRibSupport* VyrTopRibSupport::Create(const VyrTopRibSupport* support, const VyrSupContact* contact,
                                           VyrSoftwareConfiguration* configuration) {
  if (VyrIsMissing({support, contact})) return nullptr;
  std::unique_ptr<VyrTopRibSupport> beyond(support->Clone());
  VyrCell* const cell = support->GetSuppCell();
  if (auto* const edge = VyrAs<VyrEdge>(cell)) {
    const auto* const extension = std::get_if<VyrCrvLimits>(&support->extension_);
    VyrCrvLimits limits = extension ? *extension : edge->GetLimits();
    // limits is both source and target, so the source is passed as a copy that cannot change while
    // it is read.
    VyrExtandCrvLimits(configuration, VyrCrvLimits(limits), edge->GetCurve()->GetLimits(), 0, limits);
    VyrCrvParam at;
    contact->GetCrvParam(edge, at);
    limits.AddInside(at);
    beyond->SetExtension(limits);
    return beyond.release();
  }

  VyrFace* face = nullptr;
  VyrSurface* surface = nullptr;
  int orientation = 0;
  VyrSurLimits limits;
  support->GetGeometry(0, configuration, face, surface, orientation, limits, false);
  VyrSurParam at;
  contact->GetSurParam(configuration, face, at);
  bool growSurface = false;
  if (CrossSeams(*surface, at, limits, growSurface)) beyond->SetSolType(kOnBorder);
  // The contact is added after the seams are crossed, since crossing replaces bounds and could
  // drop it again.
  limits.AddInside(at);
  beyond->SetExtension(limits);
  if (growSurface) {
    if (GetTraceOption(0)) {
      VyrKroOutput::GetOut() << "vqzvqz : VyrTopRibSupport : passage ds VyrExtandSurLimits ds le Create\n";
    }
    VyrSurLimits unused;
    // The call is made for its effect on the surface, and the limits it returns are dropped. The
    // contact lies on an open end, so the surface needs room past it.
    VyrExtandSurLimits(configuration, limits, surface->GetMaxLimits(), kDefaultRatio, unused, surface, 0, 1);
  }
  return beyond.release();
}

// Grows the surface under a face where a ribbon leaves it, by an edge or by a vertex given with
// its edge. On each early return done is false and result is untouched: no cell, a support that is
// not on a face, or a border that cannot be placed. The extension of the support does not change;
// the new limits reach the caller through result alone.
void VyrTopRibSupport::ExtrapolOnBorder(double ratio, VyrCell* cell1, VyrCell* cell2,
                                        VyrSoftwareConfiguration* configuration, double boxRatio, VyrEdgeCurve* curve,
                                        VyrCrvLimits* curveLimits, VyrShell* shell1, VyrShell* shell2,
                                        unsigned char* done, VyrSurLimits* result) {
  if (done) *done = false;
  if (VyrIsMissing({cell1})) return;
  if (GetDimension() != 2) return;
  VyrFace* face = nullptr;
  VyrSurface* surface = nullptr;
  int orientation = 0;
  VyrSurLimits limits;
  GetGeometry(0, configuration, face, surface, orientation, limits, false);
  const std::vector<VyrSurParam> border = GetBorderParams(configuration, face, cell1, cell2);
  if (border.empty()) return;

  const bool isEdge = cell1->GetDimension() == 1;
  Growth growth{0, ratio};
  for (const VyrSurParam& at : border) {
    // The sides of both ends are joined in one mask. A lone vertex can take both sides of a
    // corner, as it has no direction to choose by.
    growth.sides |= isEdge
                        ? GetNearestLimit(surface->GetFactory(), configuration, at, surface, limits)
                        : GetNearestLimits(at, surface, limits, surface->GetFactory()->GetTolerance().GetResolution());
  }
  if (isEdge && growth.sides != kBeyond) growth.sides = KeepSidesAlongEdge(growth.sides);
  if (growth.sides == 0) return;
  const bool isFixed = VyrIsAtLevel(configuration, VyrKroVersionLevel_Extrapolation_FixedLevel1);
  const bool followsCurve = curve && curveLimits;
  if (followsCurve) FollowCurve(growth, configuration, surface, limits, border, curve, *curveLimits, isFixed);
  // What both shells have in common.
  if (isFixed && shell1 && shell2 &&
      (!followsCurve || VyrIsAtLevel(configuration, VyrKroVersionLevel_Ribbon_RelimExtrapolationCombination))) {
    VyrMathBox box1, box2, common;
    shell1->GetBoundingBox(box1);
    shell2->GetBoundingBox(box2);
    const bool hasOwnRatio = VyrIsAtLevel(configuration, VyrKroVersionLevel_Relim_TrimSew_FaceExtrapolRatioVsVolumeBox);
    // Only the first box is scaled, and before the intersection, so the second shell still bounds
    // the common part at its true size.
    box1.LocalScale(hasOwnRatio ? boxRatio : 1.2);
    common.SetToIntersection(box1, box2);
    FollowBox(growth, configuration, surface, limits, border, common, followsCurve);
  }

  if (growth.sides == 0) return;
  VyrSurLimits grown;
  // With ratios from a box, each side gets its own and the common ratio is 0; the mask then goes
  // along only for the order of growth. Otherwise one reach is applied to the sides in the mask.
  if (growth.ratios) {
    const bool isOrdered = VyrIsAtLevel(configuration, VyrKroVersionLevel_ExtandSurLimits_OrderOfExtrapol);
    auto& [lowU, highU, lowV, highV] = *growth.ratios;
    VyrExtandSurLimits(configuration, limits, surface->GetMaxLimits(), 0, grown, surface, 0, 1, &lowU, &highU, &lowV,
                       &highV, isOrdered ? growth.sides : 0);
  } else {
    VyrExtandSurLimits(configuration, limits, surface->GetMaxLimits(), growth.reach, grown, surface, growth.sides, 1);
  }
  if (done) *done = true;
  if (result) *result = grown;
}

// ---- Edges against a rectangle

int VyrTopRibSupport::GetEdgeLocationVsSurfaceBoxLimits(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                        VyrEdge* edge, VyrFace* face, VyrSurLimits& limits,
                                                        double tolerance, int& startPosition, int& endPosition,
                                                        VyrSurParam& startParam, VyrSurParam& endParam) {
  // The result is the one side along which the edge runs, or 0. If an argument or the edge's curve
  // on the face is missing, the positions and params are not written; past that point they are
  // filled even when the result is 0.
  if (VyrIsMissing({edge, face, factory})) return 0;
  VyrCrvParam start, end;
  const VyrPCurve* const pcurve = edge->GetPCurve(face, 2, nullptr, &start, &end);
  if (!pcurve) return 0;
  VyrSurface* const surface = face->GetSurface();
  startParam = pcurve->EvalSurParam(start);
  endParam = pcurve->EvalSurParam(end);
  VyrSurParam middle;
  middle.SetParam(0.5, 0.5, startParam, endParam);
  startPosition = GetPosition(factory, configuration, startParam, limits, surface, tolerance);
  endPosition = GetPosition(factory, configuration, endParam, limits, surface, tolerance);
  const auto* const line = VyrAs<VyrPLine>(pcurve);
  if (!line) return 0;
  const double parametric = factory->GetTolerance().GetParametricTolerance();
  const bool isConstantU = std::abs(line->GetEnd().GetU() - line->GetStart().GetU()) <= parametric;
  const bool isConstantV = std::abs(line->GetEnd().GetV() - line->GetStart().GetV()) <= parametric;
  const int common =
      startPosition & endPosition & GetPosition(factory, configuration, middle, limits, surface, tolerance);
  for (const int side : kSidesOfSupport) {
    // Sharing a side is not enough: a very short edge running across may have its ends and middle
    // all within tolerance of low U. The line must also be constant in the coordinate that the
    // side fixes.
    if ((common & side) && (side & kUSides ? isConstantU : isConstantV)) return side;
  }
  return 0;
}
