/*
 * Computes the nearest places of two cells and their distance. Run handles identical cells and
 * pairs already done, and puts the lower dimension first for Compute, which chooses between
 * volumes, straight edges and a general search over pieces of geometry. Where that search ends
 * outside a trimmed face, the borders and then the local minima are tried. Each distance found
 * tightens the bound for the next search, and a negative bound means there is none. The record of
 * pairs lives in the environment, so searches that share it also share the pairs done.
 */
#include "VyrDistanceMinCellFDM.h"

#include "BodyFDM.h"
#include "VyrCanonicalSurface.h"
#include "VyrDistanceCrvSur.h"
#include "VyrDistanceMinBodyFDM.h"
#include "VyrDistanceMinPtSur.h"
#include "VyrDistanceSurSur.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFaceLocator.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathConstants.h"
#include "VyrPieceTree.h"
#include "VyrPlane.h"
#include "VyrPoint.h"
#include "VyrTopOpEnvironment.h"
#include "VyrVertex.h"
#include "WallThickness.h"

namespace {

// Part of the resolution by which distances are not told apart.
constexpr double kSharpness = 1e-6;

// Of any two parts, unless they cross.
bool AreNearestOnBorders(const VyrSurface* surface1, const VyrSurface* surface2) {
  // Kinds are compared on the basic surfaces, but for anything other than planes both faces must
  // lie on the very same surface object. ComputeOnMinima relies on this to skip its search, since
  // ComputeOnBorders has been run before it.
  const VyrSurface *const shape1 = surface1->GetBasicSurface(), *const shape2 = surface2->GetBasicSurface();
  if (shape1->IsATypeOf(VyrPlane::kTypeId)) return shape2->IsATypeOf(VyrPlane::kTypeId);
  return surface1 == surface2 && shape1->IsATypeOf(VyrCanonicalSurface::kTypeId);
}

// Where they touch, their normals are parallel.
bool AreCrossing(const VyrSurface* surface1, const VyrSurface* surface2, const VyrMathPoint& contact) {
  constexpr double kTouching = 1e-3;
  VyrSurParam at1, at2;
  VyrMathVector normal1, normal2;
  surface1->GetParam(contact, at1);
  surface2->GetParam(contact, at2);
  // A surface without a normal at the contact counts as crossing, because tangency cannot be shown
  // there.
  return !surface1->EvalNormal(at1, normal1) || !surface2->EvalNormal(at2, normal2) ||
         !normal1.IsParallel(normal2, kTouching);
}

}  // namespace

VyrDistanceMinCellFDM::VyrDistanceMinCellFDM(VyrGeoFactory& factory, VyrSoftwareConfiguration* configuration,
                                             VyrTopOpEnvironment& environment)
    : factory_(factory),
      configuration_(configuration),
      environment_(environment),
      resolution_(factory.GetResolution()) {
  const bool isSharp = VyrIsAtLevel(configuration, VyrKroVersionLevel_DistanceMin_WireInfinitePlane2);
  // With a resolution of 0.001, contact is a distance within 0.00005 at the newer level and within
  // 0.0005 before it.
  contactTolerance_ = resolution_ * (isSharp ? 0.05 : 0.5);
}

double VyrDistanceMinCellFDM::GetBoundAfter(const VyrNearestPlaces& found, double bound) const {
  // A later place has to be nearer by a small margin, so equal distances do not replace the first
  // one found. With a resolution of 0.001 and a distance of 2, the new bound is 2 less
  // 0.000000001. It stops at 0, since a negative bound would lift the limit.
  return found.IsFound() ? std::max(0.0, found.distance - kSharpness * resolution_) : bound;
}

// An empty answer means that this pair adds nothing to what is known, either because it was
// computed before or because nothing lies within the bound. It does not say that the cells are far
// apart.
VyrNearestPlaces VyrDistanceMinCellFDM::Run(CellFDM& element1, CellFDM& element2, double bound) {
  VyrCell *const cell1 = element1.GetCell(), *const cell2 = element2.GetCell();
  if (cell1 == cell2) return ComputeOnSameCell(cell1);
  if (environment_.IsInserted(cell1, cell2)) return {};
  // Noted before the computation. Neighbouring faces share edges and vertices, so the same pair
  // comes up repeatedly when borders are compared.
  environment_.Append(cell1, cell2);
  // Compute expects the lower dimension first, which spares it the mirrored cases. After a swap
  // the places are exchanged back, so that places[0] lies on element1 again.
  if (cell1->GetDimension() <= cell2->GetDimension()) return Compute(element1, element2, bound);
  VyrNearestPlaces found = Compute(element2, element1, bound);
  found.Exchange();
  return found;
}

// Runs one element against a whole set, nearest boxes first. The gap between boxes is never more
// than the distance of the cells in them, so it can rule out a cell without computing it.
VyrNearestPlaces VyrDistanceMinCellFDM::ComputeOnElements(CellFDM& element, BodyFDM& others, double bound) {
  const VyrMathBox& box = element.GetBox();
  std::vector<std::pair<double, int>> order;
  const auto isNear = [&](const VyrMathBox& other) {
    // The negative bound is tested first, because its square would pass for a real limit.
    return bound < 0 || box.SquareDistanceTo(other) <= bound * bound;
  };
  others.GetTree().Walk(
      isNear, [&](int i) { order.emplace_back(box.SquareDistanceTo(others.GetElem(i + 1)->GetBox()), i + 1); });
  std::sort(order.begin(), order.end());
  VyrNearestPlaces best;
  for (const auto& [gap, i] : order) {
    const double now = GetBoundAfter(best, bound);
    // The order is by gap, so the first one too large ends the search. After a distance of 2, a
    // box with a squared gap of 9 and those behind it cannot do better.
    if (IsContact(best) || (now >= 0 && gap > now * now)) break;
    best.Improve(Run(element, *others.GetElem(i), now));
  }
  return best;
}

VyrNearestPlaces VyrDistanceMinCellFDM::Compute(CellFDM& element1, CellFDM& element2, double bound) {
  VyrCell *const cell1 = element1.GetCell(), *const cell2 = element2.GetCell();
  // The second cell has the higher dimension, so this test catches each pair with a volume in it.
  if (cell2->GetDimension() == 3) return ComputeOnVolume(element1, element2, bound);
  if (cell1->GetDimension() == 1 && cell2->GetDimension() == 1) {
    auto *const edge1 = static_cast<VyrEdge*>(cell1), *const edge2 = static_cast<VyrEdge*>(cell2);
    VyrCrvLimits common = edge1->GetLimits();
    // Two edges that overlap on one curve are at distance 0, and the middle of the common range is
    // the place given. Ranges 0 to 4 and 3 to 8 share 3 to 4, which gives 3.5 on both.
    if (edge1->GetCurve() == edge2->GetCurve() && common.SetToIntersection(edge2->GetLimits()) >= 0) {
      VyrCrvParam middle(0, edge1->GetCurve());
      middle.SetParam(0.5, common);
      return {0.0, {PlaceOnEdge(edge1, middle), PlaceOnEdge(edge2, middle)}};
    }
    if (edge1->GetCurve()->IsStraight() && edge2->GetCurve()->IsStraight()) {
      return ComputeOnLineLine(edge1, edge2, bound);
    }
  }

  // The two sides of a wall are at one distance everywhere: once it is known there is nothing left to find.
  const double room = 1e-3 * resolution_;
  // Needs a known bound and two faces. With a wall of 5, a bound of 5 and a resolution of 0.001, 5
  // is below 5.000001 and the pair is skipped.
  if (bound >= 0 && cell1->GetDimension() == 2 && bound < room + GetWallThickness(element1, element2)) return {};

  VyrNearestPlaces best;
  bool isOutside = false;
  // A vertex may have several points, hence the loops over the geometry of both cells; a distance
  // from one pair of pieces bounds the next.
  for (const auto& geometry1 : element1.GetGeometry()) {
    for (const auto& geometry2 : element2.GetGeometry()) {
      const double most = GetBoundAfter(best, bound);
      VyrGeoPlace nearest;
      if (!VyrFindNearest(*geometry1, *geometry2, most < 0 ? VyrMathInfinite : most, nearest)) continue;
      // The parameters are brought into range before PlaceOn compares them with the ends of an
      // edge or the borders of a face.
      geometry1->GetView().MoveIntoRange(nearest.a);
      geometry2->GetView().MoveIntoRange(nearest.b);
      const VyrNearestPlaces found{nearest.distance,
                                   {PlaceOn(cell1, nearest.a, nearest.onA), PlaceOn(cell2, nearest.b, nearest.onB)}};
      if (found.places[0].support && found.places[1].support) {
        best.Improve(found);
      } else {
        // The piece search works on the surface within its parameter limits, not on the trimmed
        // face. A place in a hole or beyond a border has no support, and the true nearest place
        // must then be looked for in the two steps below.
        isOutside = true;
      }
    }
  }
  // The borders go first, and what they give becomes the bound for the minima.
  if (isOutside && !IsContact(best)) best.Improve(ComputeOnBorders(element1, element2, GetBoundAfter(best, bound)));
  if (isOutside && !IsContact(best)) best.Improve(ComputeOnMinima(element1, element2, GetBoundAfter(best, bound)));
  // Two unbounded faces that cross meet along an endless line, so the contact is raised as an
  // error, while a tangent contact is returned. The casts hold because volumes left earlier and
  // the second dimension is not below the first.
  if (IsContact(best) && cell1->GetDimension() == 2 && cell1->IsInfinite() && cell2->IsInfinite() &&
      AreCrossing(static_cast<VyrFace*>(cell1)->GetSurface(), static_cast<VyrFace*>(cell2)->GetSurface(),
                  best.places[0].point)) {
    throw VyrTopOpInError("TopOpInDistanceMinIntersectionToInfinite_ERR_5014");
  }
  return best;
}

VyrNearestPlaces VyrDistanceMinCellFDM::ComputeOnBorders(CellFDM& element1, CellFDM& element2, double bound) {
  VyrNearestPlaces best = ComputeOnElements(element1, element2.GetBoundaryElems(), bound);
  // A vertex or edge needs no second pass. For two faces, the borders of the first are also run
  // against the second, in swapped roles, so those places are exchanged before they are compared.
  if (IsContact(best) || element1.GetCell()->GetDimension() < 2) return best;
  VyrNearestPlaces found = ComputeOnElements(element2, element1.GetBoundaryElems(), GetBoundAfter(best, bound));
  found.Exchange();
  best.Improve(found);
  return best;
}

// Looks for a local minimum inside the trimmed face when the overall nearest place fell outside
// it. The second cell is a face here, because only a face yields a place without support and the
// higher dimension comes second.
VyrNearestPlaces VyrDistanceMinCellFDM::ComputeOnMinima(CellFDM& element, CellFDM& face, double bound) const {
  VyrCell* const cell = element.GetCell();
  auto* const other = static_cast<VyrFace*>(face.GetCell());
  const int dimension = cell->GetDimension();
  if (dimension == 2 && AreNearestOnBorders(static_cast<VyrFace*>(cell)->GetSurface(), other->GetSurface())) return {};
  VyrNearestPlaces best;
  for (const auto& geometry : element.GetGeometry()) {
    // The point matters for a vertex alone; CreateMinima does not read it for an edge or a face.
    const VyrMathPoint point = dimension == 0 ? geometry->GetView().EvalPoint(nullptr) : VyrMathPoint();
    const std::unique_ptr<VyrGeoSolutions> minima = CreateMinima(cell, point, other);
    const double most = GetBoundAfter(best, bound);
    if (most >= 0) minima->SetMaxDistance(most);
    for (minima->BeginningPoint(); minima->NextPoint();) {
      // Tested first, since finding a place in the trimmed face is wasted on a solution that is no
      // better.
      if (best.IsFound() && minima->GetDistance() >= best.distance) continue;
      // Between two faces this one is surface number 2; against a vertex or an edge it is the sole
      // surface and has number 1. CreateMinima sets its limits by the same numbers.
      const VyrNearestPlaces::Place place2 = PlaceOnFace(other, minima->GetSurParam(dimension == 2 ? 2 : 1));
      // A minimum outside the trimmed face is dropped and the next one tried.
      if (!place2.support) continue;
      VyrNearestPlaces::Place place1{.point = point, .support = cell};
      if (dimension == 1) place1 = PlaceOnEdge(static_cast<VyrEdge*>(cell), minima->GetCurveParam());
      if (dimension == 2) place1 = PlaceOnFace(static_cast<VyrFace*>(cell), minima->GetSurParam(1));
      if (place1.support) best = {minima->GetDistance(), {place1, place2}};
    }
  }
  return best;
}

std::unique_ptr<VyrGeoSolutions> VyrDistanceMinCellFDM::CreateMinima(VyrCell* cell, const VyrMathPoint& point,
                                                                     VyrFace* face) const {
  std::unique_ptr<VyrGeoSolutions> minima;
  VyrSurface* const surface = face->GetSurface();
  VyrSurLimits limits;
  if (cell->GetDimension() == 0) {
    minima = std::make_unique<VyrDistanceMinPtSur>(&factory_, configuration_, point, surface);
  } else if (cell->GetDimension() == 1) {
    const auto* const edge = static_cast<const VyrEdge*>(cell);
    minima = std::make_unique<VyrDistanceCrvSur>(&factory_, configuration_, edge->GetCurve(), surface);
    minima->SetLimits(edge->GetLimits());
  } else {
    const auto* const first = static_cast<const VyrFace*>(cell);
    minima = std::make_unique<VyrDistanceSurSur>(&factory_, configuration_, first->GetSurface(), surface);
    first->GetParamLimits(limits);
    minima->SetLimits(limits, 1);
  }
  face->GetParamLimits(limits);
  // Without these limits the solutions would range over the whole surface instead of the face's
  // parameter box. For two faces the first surface has had its own limits set above.
  minima->SetLimits(limits, cell->GetDimension() == 2 ? 2 : 1);
  return minima;
}

// ---- Places

VyrNearestPlaces::Place VyrDistanceMinCellFDM::PlaceOn(VyrCell* cell, const double* at,
                                                       const VyrMathPoint& point) const {
  if (cell->GetDimension() == 0) return {.point = point, .support = cell};
  if (cell->GetDimension() == 2) {
    auto* const face = static_cast<VyrFace*>(cell);
    return PlaceOnFace(face, {at[0], at[1], face->GetSurface()});
  }
  auto* const edge = static_cast<VyrEdge*>(cell);
  return PlaceOnEdge(edge, {at[0], edge->GetCurve()});
}

VyrNearestPlaces::Place VyrDistanceMinCellFDM::PlaceOnEdge(VyrEdge* edge, const VyrCrvParam& at) const {
  VyrEdgeCurve* const curve = edge->GetCurve();
  const VyrMathPoint point = curve->EvalPoint(at);
  VyrCrvParam start, end;
  edge->GetEndParams(start, end);
  // The nearer end is chosen by parameter, and a tie goes to the start. Whether the place is at
  // that end is then decided by distance in space, so the result does not depend on how the curve
  // is parametrised.
  const bool isNearStart = std::abs(at.GetParam() - start.GetParam()) <= std::abs(at.GetParam() - end.GetParam());
  VyrVertex* const vertex = isNearStart ? edge->GetStartVertex() : edge->GetEndVertex();
  // Within the resolution of its end the place belongs to the vertex rather than the edge. With a
  // resolution of 0.001, a point 0.0002 from the end takes the vertex. An end without a vertex
  // leaves the edge as support.
  const bool isAtEnd = vertex && curve->EvalPoint(isNearStart ? start : end).DistanceTo(point) <= resolution_;
  return {.point = point, .support = isAtEnd ? static_cast<VyrCell*>(vertex) : edge, .curve = curve, .onCurve = at};
}

VyrNearestPlaces::Place VyrDistanceMinCellFDM::PlaceOnFace(VyrFace* face, const VyrSurParam& at) const {
  VyrSurface* const surface = face->GetSurface();
  const VyrFacePlace place = VyrLocateInFace(face, at);
  VyrCell* const border = place.vertex ? static_cast<VyrCell*>(place.vertex) : place.edge;
  // A null support marks a place outside the face, and both Compute and ComputeOnMinima test for
  // it. On the border the vertex takes precedence over the edge, and the face is named only for an
  // inner place.
  VyrCell* const support = place.position > 0 ? nullptr : border ? border : face;
  return {.point = surface->EvalPoint(at), .support = support, .surface = surface, .onSurface = at};
}

// A cell is at distance 0 from itself, so one of its points is picked and given for both sides. A
// volume is first replaced by the first cell of its first domain.
VyrNearestPlaces VyrDistanceMinCellFDM::ComputeOnSameCell(VyrCell* cell) const {
  while (cell->GetDimension() == 3) cell = static_cast<VyrCell*>(cell->GetDomain(1)->GetCell(1));
  VyrNearestPlaces::Place place;
  if (cell->GetDimension() == 0) {
    place.point = cell->GetRepresentativePoint();
  } else if (cell->GetDimension() == 1) {
    VyrCrvParam start, end;
    static_cast<VyrEdge*>(cell)->GetEndParams(start, end);
    place = PlaceOnEdge(static_cast<VyrEdge*>(cell), start);
  } else {
    VyrSurParam inner;
    static_cast<VyrFace*>(cell)->GetInnerParam(inner);
    place = PlaceOnFace(static_cast<VyrFace*>(cell), inner);
  }
  // At its start PlaceOnEdge would name the vertex, and a face could name a border; here the cell
  // itself is wanted.
  place.support = cell;
  return {0.0, {place, place}};
}

// ---- Edges

// Where the feet of the common perpendicular lie on both edges they are nearest, else an end of one of them is.
VyrNearestPlaces VyrDistanceMinCellFDM::ComputeOnLineLine(VyrEdge* edge1, VyrEdge* edge2, double bound) const {
  struct Segment {
    Segment(VyrEdge* on) : edge(on) {
      edge->GetEndParams(start, end);
      from = edge->GetCurve()->EvalPoint(start);
      way = edge->GetCurve()->EvalPoint(end) - from;
    }
    // Gives the ratio along the edge of the point nearest to the given one, held between 0 and 1.
    // On an edge of length 10, a foot at 12 becomes 1. An edge without length answers 0, which
    // avoids the division.
    double FindNearest(const VyrMathPoint& point) const {
      const double square = way.SquareNorm();
      return square > 0 ? std::clamp((point - from) * way / square, 0.0, 1.0) : 0;
    }
    VyrMathPoint GetPoint(double ratio) const { return from + ratio * way; }
    VyrEdge* edge;
    VyrCrvParam start, end;
    VyrMathPoint from;
    VyrMathVector way;
  };
  const Segment segments[2] = {edge1, edge2};
  double ratios[2] = {}, least = -1;
  const auto consider = [&](double on1, double on2) {
    const double distance = segments[0].GetPoint(on1).DistanceTo(segments[1].GetPoint(on2));
    // A least of -1 means nothing has been considered yet. Later pairs must be clearly nearer, so
    // between equals the first one considered stays, and the order of the calls below decides.
    if (least >= 0 && distance >= least - kSharpness * resolution_) return;
    least = distance;
    ratios[0] = on1, ratios[1] = on2;
  };

  const VyrMathVector &way1 = segments[0].way, &way2 = segments[1].way;
  const VyrMathVector normal = way1 ^ way2, between = segments[1].from - segments[0].from;
  const double squareSine = normal.SquareNorm() / (way1.SquareNorm() * way2.SquareNorm());
  // At this sine two lines drift apart by half a resolution over a length of the square root of 3
  // times the model size, the diagonal of a cube that large.
  const double parallel = resolution_ / (2 * std::sqrt(3.0) * factory_.GetModelSize());
  const bool areParallel = squareSine <= parallel * parallel;
  if (!areParallel) {
    // Ratios of the feet of the common perpendicular. For ways (10,0,0) and (0,10,0) with between
    // at (4,-5,3), the normal is (0,0,100), on1 is 4000 / 10000 = 0.4 and on2 is 5000 / 10000 =
    // 0.5. The feet are then (4,0,0) and (4,0,3), at distance 3.
    const double on1 = (between ^ way2) * normal / normal.SquareNorm();
    const double on2 = (between ^ way1) * normal / normal.SquareNorm();
    // A foot beyond an end is not on the edge; both must hold, else least stays negative and the
    // ends are tried.
    if (on1 >= 0 && on1 <= 1 && on2 >= 0 && on2 <= 1) consider(on1, on2);
  }
  if (least < 0) {
    // Of the endless places of parallel edges, an end of the second one answers.
    for (const int side : {areParallel ? 1 : 0, areParallel ? 0 : 1}) {
      for (const double end : {0.0, 1.0}) {
        const double other = segments[1 - side].FindNearest(segments[side].GetPoint(end));
        // Whichever edge the end belongs to, the ratio on the first edge is passed first.
        side == 0 ? consider(end, other) : consider(other, end);
      }
    }
  }
  // The bound is inclusive: a distance equal to it is still returned.
  if (bound >= 0 && least > bound) return {};
  VyrNearestPlaces found{least, {}};
  for (int i = 0; i < 2; ++i) {
    // The ratio is turned back into a curve parameter, and PlaceOnEdge then names the vertex where
    // the place is at an end.
    VyrCrvParam at = segments[i].start;
    at.SetParam(ratios[i], segments[i].start, segments[i].end);
    found.places[i] = PlaceOnEdge(segments[i].edge, at);
  }
  return found;
}

// ---- Volumes

// What does not lie inside is nearest to the skin.
VyrNearestPlaces VyrDistanceMinCellFDM::ComputeOnVolume(CellFDM& cell, CellFDM& volume, double bound) {
  // One point of a connected cell is enough. If it lies outside while another part lies inside,
  // the cell passes through the skin, and the search against the boundary finds that contact.
  const auto holds = [](CellFDM& matter, const VyrCell* other) {
    if (other->GetDimension() == 3) other = other->GetDomain(1)->GetCell(1);
    if (other->GetDimension() != 0) return matter.IsHolding(other->GetRepresentativePoint());
    // Over a gap a vertex has several points.
    const VyrPoint* const points = static_cast<const VyrVertex*>(other)->GetPoint();
    for (int i = 1; points && i <= points->GetNbPoints(); ++i) {
      if (matter.IsHolding(points->GetPoint(i)->GetMathPoint())) return true;
    }
    return false;
  };
  // The first cell has the lower dimension, so if it is a volume the other one is too.
  const bool areBothVolumes = cell.GetCell()->GetDimension() == 3;
  // Either volume may contain the other, so both ways are tested. The answer has distance 0 but
  // empty places, so a caller must not expect a support in them.
  if (holds(volume, cell.GetCell()) || (areBothVolumes && holds(cell, volume.GetCell()))) return {0.0, {}};
  if (!areBothVolumes) return ComputeOnElements(cell, volume.GetBoundaryElems(), bound);
  // Two volumes are compared skin against skin. The inner search uses this same kernel, so its
  // pairs go into the same record and the bound carries over.
  return VyrDistanceMinBodyFDM(*this, cell.GetBoundaryElems(), volume.GetBoundaryElems()).Run(bound);
}
