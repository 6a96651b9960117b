/*
 * Prepares a profile and a circular center for the general sweep, so that it makes a body of
 * revolution. The constructor settles the angles and whether the turn is full; the overrides then
 * move the profile onto the axis, cut and pair its edges, record in onAxis_ what stands still, and
 * build the arc. What is in onAxis_ counts as degenerate for the sweep, so MakeSelfSafe has to
 * fill it before IsDegenerate can give a useful answer. After a full turn the flat faces, made in
 * two halves, are joined again.
 */
#include "VyrRevolBasic.h"

#include <cmath>
#include <unordered_map>

#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCircle.h"
#include "VyrDomain.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrMath3x3Matrix.h"
#include "VyrMathBox.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrMathTransformation.h"
#include "VyrPlane.h"
#include "VyrRevolPrismeTools.h"
#include "VyrSimplifyOperator.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"
#include "VyrWithReason.h"

namespace {
// Whatever curve it runs on.
bool IsStraight(const VyrEdge& edge) {
  // An edge without both vertices has no chord to compare with, so it does not count as straight.
  if (!edge.GetStartVertex() || !edge.GetEndVertex()) return false;
  const VyrMathPoint start = edge.GetStartVertex()->GetMathPoint();
  const VyrMathVector way = edge.GetEndVertex()->GetMathPoint() - start;
  const double resolution = edge.GetTolerance().GetResolution();
  // The length is tested first, since an edge that ends where it starts gives the line no
  // direction.
  return way.Norm() > resolution && VyrRevolPrismeTools::GetMaxDistance(edge, VyrMathLine(start, way)) <= resolution;
}
}  // namespace

VyrRevolBasic::VyrRevolBasic(VyrGeoFactory* factory, VyrTopData* data, VyrBody* profile, const VyrMathAxis& axis,
                             double startAngle, double endAngle, unsigned char shiftSeam)
    : VyrSweepBasic(factory, data, profile, nullptr, VyrSweepInternalRevolution), start_(startAngle), end_(endAngle) {
  SetAxis(axis);
  // Without a factory the default tolerance decides, so the angles are settled in any case.
  const double equal = (factory ? factory->GetTolerance() : VyrGetDefaultTolerance()).GetAngularEpsilon();
  // A turn that is nearly a half turn becomes exactly one, and copysign keeps its sense: from 0 to
  // -3.1415926535 ends at -pi.
  if (std::abs(GetTurn() - VyrPI) <= equal) end_ = start_ + std::copysign(VyrPI, end_ - start_);
  // The numeric test is reached only when the turn falls short of a full one by more than the
  // angular tolerance, so its division by the missing angle cannot be by zero.
  isFull_ = GetTurn() >= Vyr2PI - equal || IsNumericallyClosed();
  // A full turn is always stored forwards and exactly 2 pi long, whatever was asked: 0 to 360 and
  // 0 to -2 pi both become 0 to 2 pi.
  if (isFull_) {
    if (shiftSeam) start_ += 0.5;
    end_ = start_ + Vyr2PI;
  }
  if (factory) definition_ = std::make_unique<VyrSweepGeo2Def>(this, factory, GetTopData());
}

double VyrRevolBasic::GetTurn() const {
  return std::abs(end_ - start_);
}

// No point of the profile moves by more than the resolution over the missing part of the turn.
bool VyrRevolBasic::IsNumericallyClosed() const {
  if (!GetFactory() || !GetProfile()) return false;
  const VyrMathLine line(GetAxis().GetOrigin(), GetAxis().GetThirdDirection());
  // A point at radius r misses its start by about r times the missing angle. With a resolution of
  // 0.001 and 0.0001 radians missing, the profile has to stay within 10 of the axis.
  const double most = GetFactory()->GetResolution() / std::abs(GetTurn() - Vyr2PI);
  VyrListPtrVyrCell vertices, edges;
  GetProfile()->GetAllCells(vertices, 0);
  for (const VyrCell* const vertex : vertices) {
    if (!(line.DistanceTo(static_cast<const VyrVertex*>(vertex)->GetMathPoint()) < most)) return false;
  }
  // The vertices do not suffice, because an edge can bulge further from the axis than its ends.
  GetProfile()->GetAllCells(edges, 1);
  for (const VyrCell* const cell : edges) {
    if (!(VyrRevolPrismeTools::GetMaxDistance(*static_cast<const VyrEdge*>(cell), line) < most)) return false;
  }
  return true;
}

// ---- The axis and the profile

VyrBody* VyrRevolBasic::SweepProf(VyrGeoFactory* factory) {
  // The base goes first, since the search for the way reads GetProfile().
  VyrBody* const profile = VyrSweepBasic::SweepProf(factory);
  if (!VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Revol_ProfileOntoAxis)) return profile;
  const VyrMathVector way = FindWayToAxis();
  // A profile already on the axis to within the length tolerance is returned as it is, without a
  // transformation.
  const bool isThere = way.Norm() <= factory->GetTolerance().GetLengthTolerance();
  return isThere ? profile : MoveProfile(VyrMathTransformation(VyrMath3x3Matrix(), way));
}

// For all that lies within the resolution of the axis; null where its parts would have to go different ways.
VyrMathVector VyrRevolBasic::FindWayToAxis() const {
  const VyrTolerance& tolerance = GetFactory()->GetTolerance();
  const VyrMathLine line(GetAxis().GetOrigin(), GetAxis().GetThirdDirection());
  VyrMathBox box;
  if (!GetProfile()->GetBoundingBox(box)) return {};
  // The quick way out: when the axis misses even the inflated box, no point of the profile can be
  // near enough to be moved.
  box.Inflate(tolerance.GetResolution());
  if (!box.IsIntersecting(line)) return {};
  std::vector<VyrMathVector> ways;
  const auto add = [&](const VyrMathPoint& point) {
    const VyrMathVector way = line.Project(point) - point;
    // Points further off than the resolution have no say. One already on the axis adds a null way,
    // and so holds back neighbours that would need a real move.
    if (way.Norm() <= tolerance.GetResolution()) ways.push_back(way);
  };
  for (const VyrVertex* const vertex : VyrCellsOf<VyrVertex>(GetProfile())) add(vertex->GetMathPoint());
  // An edge can come nearest to the axis between its vertices, so its turning point is asked as
  // well.
  for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(GetProfile())) {
    if (const auto place = VyrRevolPrismeTools::FindTurningPoint(*edge, GetAxis())) add(*place);
  }
  // One translation has to suit all of them, so each way is compared with the first. On an empty
  // list all_of is true without reading ways[0], and the return tests for empty before it reads
  // it.
  const bool goTogether = std::ranges::all_of(
      ways, [&](const VyrMathVector& way) { return (way - ways[0]).Norm() <= tolerance.GetLengthTolerance(); });
  return ways.empty() || !goTogether ? VyrMathVector() : ways[0];
}

std::vector<VyrCrvParam> VyrRevolBasic::FindCuts(const VyrEdge& edge) const {
  // Touches take the place of the cuts of the base, which are asked for only when there are none.
  const std::vector<VyrCrvParam> touches = VyrRevolPrismeTools::FindTouches(edge, GetAxis());
  return touches.empty() ? VyrSweepBasic::FindCuts(edge) : touches;
}

std::vector<std::pair<VyrEdge*, VyrEdge*>> VyrRevolBasic::FindDoubles() const {
  std::vector<std::pair<VyrEdge*, VyrEdge*>> doubles;
  if (!VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Revol_MultiFaces_OnAxis)) return doubles;
  const double resolution = GetFactory()->GetResolution();
  // An edge with exactly one end on the axis, turned so that foot is that end whichever way the
  // edge runs.
  struct Ray {
    VyrEdge* edge;
    VyrMathPoint foot, end;
  };
  std::unordered_map<const VyrEdgeCurve*, std::vector<Ray>> rays;
  for (VyrDomain* const shell : VyrDomainsOf(GetProfile())) {
    if (shell->GetDimension() != 2) continue;
    // Pairs are sought within one shell only, so nothing may be left from the shell before.
    rays.clear();
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(shell)) {
      if (!edge->GetStartVertex() || !edge->GetEndVertex()) continue;
      const bool startsThere = IsVertexOnRevolAxis(edge->GetStartVertex(), GetAxis(), resolution);
      // Equal answers mean that both ends or neither lie on the axis, and such an edge is no ray.
      if (startsThere == IsVertexOnRevolAxis(edge->GetEndVertex(), GetAxis(), resolution)) continue;
      // Only a border edge of the shell can have a double; one that already joins two faces is
      // shared.
      if (edge->GetNbBoundedCells(shell) != 1) continue;
      Ray ray{edge, edge->GetStartVertex()->GetMathPoint(), edge->GetEndVertex()->GetMathPoint()};
      if (!startsThere) std::swap(ray.foot, ray.end);
      // Keyed by the curve object: edges on two separate curves are not paired, even if the curves
      // coincide.
      std::vector<Ray>& known = rays[edge->GetCurve()];
      const auto twin = std::ranges::find_if(known, [&](const Ray& other) {
        return other.foot.DistanceTo(ray.foot) < resolution && other.end.DistanceTo(ray.end) < resolution;
      });
      if (twin == known.end()) {
        known.push_back(ray);
      } else {
        doubles.emplace_back(twin->edge, edge);
        // A paired edge is forgotten, so it goes into one pair only. Of three equal edges the
        // first two make a pair and the third waits alone.
        known.erase(twin);
      }
    }
  }
  return doubles;
}

// Fills onAxis_ and refuses profiles that cannot be turned. The order matters: CollectOnAxis has
// to precede HasChain, and PairVertices needs the vertices of all domains.
void VyrRevolBasic::MakeSelfSafe() {
  const double turn = GetTurn();
  if (!(turn > GetFactory()->GetTolerance().GetAngularEpsilon()))
    throw VyrWithReason(VyrTopOpInError(10, "TopOpInInvalidGeometry"), "the angles are equal");
  // What stays within the resolution while it turns stands still.
  const double tolerance = GetFactory()->GetResolution() / 2 / std::sin(std::min(turn, VyrPI) / 2);
  // At radius r the ends of the turn are 2 r sin(turn / 2) apart, and tolerance is the r that
  // makes this the resolution. With a resolution of 0.001 it is 0.0005 for a half turn and 0.001
  // for pi / 3. Beyond a half turn the diameter is the furthest a point gets, hence the min.
  VyrMathBox box;
  if (!GetProfile()->GetBoundingBox(box)) return;
  box.Inflate(tolerance);
  if (!box.IsIntersecting(VyrMathLine(GetAxis().GetOrigin(), GetAxis().GetThirdDirection()))) return;
  bool isLeft = false;
  for (int i = 1; i <= GetProfile()->GetNbDomains(); ++i) {
    const VyrDomain& domain = *GetProfile()->GetDomain(i);
    CollectOnAxis(domain, tolerance);
    // The operator does not short-circuit, so HasChain looks at every wire and can refuse one even
    // when an earlier domain is left.
    isLeft |= domain.GetDimension() != 1 || HasChain(domain);
  }
  if (!isLeft)
    throw VyrWithReason(VyrTopOpInError(2, "TopOpInInvalidProfileBody"), "the whole profile lies on the axis");
  if (VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Revol_MultiFaces_OnAxis)) PairVertices();
}

// A point on the axis stays as it is.
bool VyrRevolBasic::IsDegenerate(const VyrDomain* domain) const {
  return domain->GetDimension() == 0 && IsDegenerate(domain->GetCell(1));
}

// Faces that do not share a vertex may all the same touch the axis at one place, where the result has one vertex.
void VyrRevolBasic::PairVertices() {
  const VyrMathLine line(GetAxis().GetOrigin(), GetAxis().GetThirdDirection());
  std::vector<std::pair<double, VyrCell*>> places;
  for (VyrCell* const cell : onAxis_) {
    if (cell->GetDimension() != 0) continue;
    places.emplace_back(line.GetParam(static_cast<const VyrVertex*>(cell)->GetMathPoint()), cell);
  }
  std::ranges::stable_sort(places, {}, &std::pair<double, VyrCell*>::first);
  for (std::size_t i = 1; i < places.size(); ++i) {
    // Neighbours are compared, not the ends of a run: at 0, 0.0006 and 0.0012 with a resolution of
    // 0.001 all three are joined. Going upwards, the entry of the lower neighbour is made before
    // FindStanding is asked for it.
    if (places[i].first - places[i - 1].first >= GetFactory()->GetResolution()) continue;
    twins_[places[i].second] = FindStanding(places[i - 1].second);
  }
}

void VyrRevolBasic::CollectOnAxis(const VyrDomain& domain, double tolerance) {
  if (domain.GetDimension() > 2) {
    VyrKroOutput::GetErr() << "Functional Error in VyrRevolBasic::Run: Domain Dimension Should > 2\n";
    throw VyrWithReason(VyrTopOpInError(2, "TopOpInInvalidProfileBody"),
                        "a profile that bounds a volume cannot touch the axis");
  }
  VyrListPtrVyrCell found;
  for (int i = 1; i <= domain.GetNbCells(); ++i) {
    VyrCell* const cell = domain.GetCell(i);
    if (cell->GetDimension() == 2) {
      VyrRevolPrismeTools::CheckIfRevolAxisCutsFace(static_cast<VyrFace*>(cell), GetAxis(), tolerance, found);
    } else if (cell->GetDimension() == 1) {
      VyrRevolPrismeTools::CheckIfRevolAxisCutsEdge(static_cast<VyrEdge*>(cell), GetAxis(), tolerance, found);
    } else if (IsVertexOnRevolAxis(static_cast<VyrVertex*>(cell), GetAxis(), tolerance)) {
      found.Append(cell);
    }
  }
  // Inserted before the test below, which has to see the edges just found.
  onAxis_.Insert(found);
  VyrListPtrVyrCell edges;
  if (domain.GetDimension() == 2) domain.GetAllCells(edges, 1);
  // The size is tested because all_of is true for an empty list, which would refuse every domain
  // that is not a shell.
  if (edges.Size() && std::all_of(edges.begin(), edges.end(), [&](VyrCell* edge) { return onAxis_.Contains(edge); })) {
    throw VyrWithReason(VyrTopOpInError(2, "TopOpInInvalidProfileBody"),
                        "the whole border of the profile lies on the axis");
  }
}

// What runs along the axis is left out of a wire, which may not fall apart. False when that is all of it.
bool VyrRevolBasic::HasChain(const VyrDomain& wire) const {
  VyrListPtrVyrCell rest, ordered;
  VyrRawCollint sizes;
  for (int i = 1; i <= wire.GetNbCells(); ++i) {
    if (!onAxis_.Contains(wire.GetCell(i))) rest.Append(wire.GetCell(i));
  }
  // A closed rectangle with one side on the axis leaves three connected edges, one chain. An open
  // wire of three edges whose middle one lies on the axis leaves two, and is refused.
  const int chains = GetProfile()->GroupConnectedCells(rest, ordered, sizes);
  if (chains > 1)
    throw VyrWithReason(VyrTopOpInError(2, "TopOpInInvalidProfileBody"), "a wire would fall apart at the axis");
  return rest.Size() > 0;
}

// ---- The sweep

// A circle of any radius will do: it only gives the angles.
VyrBody* VyrRevolBasic::SweepCnt(VyrGeoFactory* factory) {
  constexpr double kRadius = 10;
  // At this level angles count from the first direction of the axis; below it the plane gets only
  // its normal and the choice of its first direction is its own.
  const bool startsAtFirst = VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Revol_Angle2);
  VyrMathPlane plane =
      startsAtFirst ? VyrMathPlane(GetAxis().GetOrigin(), GetAxis().GetFirstDirection(), GetAxis().GetSecondDirection())
                    : VyrMathPlane(GetAxis().GetOrigin(), GetAxis().GetThirdDirection());
  // A turn backwards goes on along the circle that runs the other way.
  const int way = end_ < start_ ? -1 : 1;
  // Mirroring the second direction turns angle a into -a, so a turn from 0 to -1 becomes 0 to 1 on
  // the mirrored circle and the limits still rise.
  if (way == -1) plane = VyrMathPlane(plane.GetOrigin(), plane.GetFirstDirection(), -plane.GetSecondDirection());
  VyrCircle* const circle = factory->CreateCircle(plane, kRadius, way * start_, way * end_);
  if (!circle) throw VyrWithReason(VyrTopOpInError(10, "TopOpInInvalidGeometry"), "the angles make no arc");
  const VyrCrvLimits limits = circle->GetLimits();
  if (!isFull_) return MakeCenter(circle, {limits.GetLow(), limits.GetHigh()}, false);
  // A full turn is made of two arcs that meet at the middle, so each profile edge sweeps two
  // faces. FindFlatHalves relies on these two cells of the center.
  VyrCrvParam middle;
  middle.SetParam(0.5, limits);
  return MakeCenter(circle, {limits.GetLow(), middle, limits.GetHigh()}, true);
}

// Needs the center of a full turn, which has two cells. Collects the halves to be joined and, in
// between, the edges to be removed.
std::vector<VyrRevolBasic::Halves> VyrRevolBasic::FindFlatHalves(VyrCellHashTable& between) const {
  std::vector<Halves> found;
  const VyrDomain* const center = GetCenter()->GetDomain(1);
  VyrListPtrVyrCell edges;
  GetProfile()->GetAllCells(edges, 1);
  for (const VyrCell* const edge : edges) {
    if (!IsStraight(static_cast<const VyrEdge&>(*edge))) continue;
    const Halves halves{GetBrepCell(GetCenter(center->GetCell(1)), GetProfile(edge)),
                        GetBrepCell(GetCenter(center->GetCell(2)), GetProfile(edge))};
    const VyrCell* const face = halves.first->GetBCell();
    // A straight edge can also sweep a cylinder or a cone, and one on the axis may have no face at
    // all.
    if (!face || !face->GetGeometry()->IsATypeOf(VyrPlane::kTypeId)) continue;
    VyrListPtrVyrCell common, middle;
    // The halves of a ring share two edges that do not meet; those of a disc share two that meet
    // in the middle.
    face->GetCommonCells(halves.second->GetBCell(), common, 1);
    // The middle of a disc stays when other faces meet it there.
    if (common.Size() == 2) common[1]->GetCommonCells(common[2], middle, 0);
    if (middle.Size() && middle[1]->GetNbBoundedCells(GetWorkingBody()) > 2) continue;
    found.push_back(halves);
    between.Insert(common);
  }
  return found;
}

// The two halves of what a straight edge sweeps, a flat ring or disc, become one face.
void VyrRevolBasic::PostGeoExtrude() {
  if (!isFull_) return;
  VyrCellHashTable between;
  const std::vector<Halves> flat = FindFlatHalves(between);
  // With nothing to join, the simplification is not run at all.
  if (flat.empty()) return;
  VyrKroJournalList journal(GetSoftwareConfiguration());
  VyrTopData data(GetSoftwareConfiguration(), &journal);
  VyrSimplifyOperator simplify(GetFactory(), &data, GetWorkingBody());
  simplify.SimplifyByCells(between);
  simplify.Run();
  for (const auto& [first, second] : flat) {
    VyrListPtrVyrGeometry joined;
    // The journal tells which face has taken the place of the first half; anything but exactly one
    // means that the join failed.
    journal.FindLasts(first->GetBCell(), joined);
    if (joined.Size() != 1)
      throw VyrWithReason(VyrTopOpInError(2, "TopOpInInvalidProfileBody"), "halves of a flat face do not join");
    if (joined[1] == first->GetBCell()) continue;
    // The joined face is entered once, under the first half. The second gets none, or the same
    // face would be listed twice.
    first->SetBCell(static_cast<VyrCell*>(joined[1]));
    second->SetBCell(nullptr);
  }
}
