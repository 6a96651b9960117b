// Builds the arc as a rib about the centre.
#include <algorithm>
#include <cmath>

#include "AssWire.h"
#include "HybridFactories.h"
#include "NearFaces.h"
#include "ParallelJunction.h"
#include "PrimitiveFactories.h"
#include "SaveForDebug.h"
#include "SplitFactories.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCornerInit.h"
#include "VyrCrvParam.h"
#include "VyrDistanceMinBodyBody.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFaceTree.h"
#include "VyrHybDisconnect.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalInfo.h"
#include "VyrKroJournalList.h"
#include "VyrLayDownOperator.h"
#include "VyrLengthOfEdges.h"
#include "VyrLyingOn.h"
#include "VyrMathConstants.h"
#include "VyrPCircle.h"
#include "VyrParallelCloseWire.h"
#include "VyrPlane.h"
#include "VyrScratch.h"
#include "VyrSearchPointOnFaces.h"
#include "VyrSetOfSurParams.h"
#include "VyrShell.h"
#include "VyrShellGaps.h"
#include "VyrSubdBooleanCleaner.h"
#include "VyrTopCircleBib.h"
#include "VyrTopologicalOperator.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"
#include "VyrWire.h"
#include "VyrWireTopOp.h"

namespace {

[[noreturn]] void ThrowNull(std::source_location place = std::source_location::current()) {
  throw VyrTopOpIntError(0, "TopOpInNull", "VyrQuillon", place);
}

// Takes the first cell of the first domain. The result is never null: a null body, an empty one or
// one without a vertex there ends in an exception, so callers use it unchecked.
VyrVertex* RequireVertex(const VyrBody* body) {
  VyrDomain* const domain = body ? body->GetDomain(1) : nullptr;
  auto* const vertex = domain ? VyrAs<VyrVertex>(domain->GetCell(1)) : nullptr;
  if (!vertex) ThrowNull();
  return vertex;
}

// The body itself when it lies there already; null when it lies elsewhere.
VyrBody* LayDown(VyrGeoFactory* factory, VyrTopData& topData, VyrBody* body, VyrBody* support) {
  // The result may be the given body itself, so a caller must compare the two before it removes
  // one. A new body is the caller's to remove.
  if (body->IsLyingOn(support) == VyrLiesWholly) return body;
  const std::unique_ptr<VyrLayDownOperator> op(VyrCreateTopLayDown(factory, &topData, body, support));
  op->Run();
  VyrBody* const laid = op->GetResult();
  // A result without domains is removed here and becomes null, so callers have one case to test
  // instead of two.
  if (!laid || laid->GetNbDomains()) return laid;
  if (laid != body) factory->Remove(laid);
  return nullptr;
}

bool LiesOn(VyrGeoFactory* factory, VyrTopData& topData, VyrBody* body, VyrBody* support) {
  VyrBody* const laid = LayDown(factory, topData, body, support);
  if (laid && laid != body) factory->Remove(laid);
  return laid;
}

// Every face of the shell that carries a vertex, with the place there.
struct CarriedPlaces {
  std::vector<VyrSurParam> params;
  std::vector<VyrFace*> faces;
};

CarriedPlaces FindPlaces(VyrGeoFactory* factory, VyrTopData& topData, const VyrBody* limit, const VyrDomain* shell) {
  CarriedPlaces places;
  if (!limit) return places;
  // Both lists grow together, so place i belongs to face i. Without a limit they stay empty, which
  // BuildArc reads as no point given.
  for (const VyrPlaceOnFace& place :
       VyrSearchPlacesOnFaces(factory, &topData, VyrCellsOf<VyrFace>(shell), RequireVertex(limit))) {
    places.params.push_back(place.at);
    places.faces.push_back(place.face);
  }
  return places;
}

// A wire whose ends meet gets one vertex there.
void Close(VyrGeoFactory* factory, VyrTopData& topData, VyrScratch<VyrBody>& arc) {
  VyrBody* closed = nullptr;
  auto* const wire = VyrAs<VyrWire>(arc.Get()->GetDomain(1));
  if (wire && !wire->IsClosed() && !VyrParallelCloseWire(factory, &topData, wire, closed) && closed)
    arc.Replace(closed);
}

// Borders and holes may part a circle: of its pieces only the one counts that holds the start.
void KeepPieceAtStart(VyrTopData& topData, VyrBody* arc, VyrBody* start) {
  VyrGeoFactory* const factory = arc->GetFactory();
  VyrDomain* nearest = nullptr;
  double least = VyrMathInfinite;
  std::vector<VyrDomain*> pieces;
  for (VyrDomain* const piece : VyrDomainsOf(arc)) pieces.push_back(piece);
  for (VyrDomain* const piece : pieces) {
    const VyrScratch<VyrBody> alone(factory, factory->CreateBody());
    alone.Get()->AddDomain(piece, 3);
    const std::unique_ptr<VyrDistanceMinBodyBody> measure(
        VyrCreateDistanceMinTopo(factory, &topData, alone.Get(), start, VyrSkillBasic));
    // Without a measure the piece counts as infinitely far. The comparison is strict, so it can't
    // become the nearest, and of equal distances the first one wins.
    const double distance = measure ? measure->GetDistance() : VyrMathInfinite;
    if (distance < least) nearest = piece, least = distance;
  }
  for (VyrDomain* const piece : pieces) {
    // If no piece could be measured all of them stay, and RunOperator throws when it is left with
    // more than one domain.
    if (nearest && piece != nearest) arc->RemoveDomain(piece, 1);
  }
}

// Of two ribs from one place, one may come there and the other one leave. False when they are no two parts of an arc.
bool JoinAtStart(VyrGeoFactory* factory, VyrTopData& topData, VyrScratch<VyrBody>& arc, VyrBody* other,
                 const VyrBody* start) {
  const auto isAt = [&](const VyrBody* part, int side) {
    return !factory->AreDistinct(GetJunctionVertex(part, side)->GetMathPoint(), RequireVertex(start)->GetMathPoint());
  };
  // Exactly one order may hold: this arc comes to the start and the other one leaves, or the
  // reverse. When both hold, as for two circles closed there, or neither, nothing is joined.
  const bool goesOn = isAt(arc.Get(), 0) && isAt(other, 1), goesBefore = isAt(other, 0) && isAt(arc.Get(), 1);
  if (goesOn == goesBefore) return false;
  VyrBody* joined = nullptr;
  // The part that arrives goes in first, then the one that leaves, so the joined wire runs through
  // the start in one sense.
  AssWire(factory, &topData, nullptr, joined, goesOn ? arc.Get() : other, 0, 1);
  AssWire(factory, &topData, nullptr, joined, goesOn ? other : arc.Get(), 0, 1);
  arc.Replace(joined);
  return true;
}

// Position of the vertex that stands for the given one on the wire, -1 for none.
int FindImage(const VyrWire& wire, VyrVertex* vertex, VyrHybDisconnect& cut, double resolution) {
  // The cut's own record of corresponding cells comes first. Where it names no vertex of this wire
  // the place decides: the first vertex closer than the resolution.
  if (const auto* const image = VyrAs<VyrVertex>(cut.GetCorrespondingCell(vertex))) {
    const int position = wire.GetVertexPosition(image);
    if (position >= 0) return position;
  }
  for (int i = 0; i <= wire.GetNbCells(); ++i) {
    if (wire.GetVertex(i)->GetMathPoint().DistanceTo(vertex->GetMathPoint()) < resolution) return i;
  }
  return -1;
}

bool RunsBetween(const VyrBody* arc, const VyrBody* start, const VyrBody* end) {
  const auto* const wire = static_cast<VyrWire*>(arc->GetDomain(1));
  const VyrGeoFactory* const factory = arc->GetFactory();
  const auto isAt = [&](int i, const VyrBody* limit) {
    return !factory->AreDistinct(wire->GetVertex(i)->GetMathPoint(), RequireVertex(limit)->GetMathPoint());
  };
  return !wire->IsClosed() && isAt(0, start) && isAt(wire->GetNbCells(), end);
}

// From a start on an edge the rib may take the other way round.
bool RunsBackwards(const VyrBody* arc, const VyrBody* start, const VyrBody* end) {
  const auto* const wire = static_cast<VyrWire*>(arc->GetDomain(1));
  const auto find = [&](const VyrBody* limit) {
    for (int i = 0; i <= wire->GetNbCells(); ++i) {
      if (!arc->GetFactory()->AreDistinct(wire->GetVertex(i)->GetMathPoint(), RequireVertex(limit)->GetMathPoint()))
        return i;
    }
    return -1;
  };
  // Positions of vertices tell the order: with the start at 3 and the end at 0 an open wire runs
  // backwards. A point that is not on the wire gives -1, and the answer is then false.
  const int from = find(start), to = find(end);
  return !wire->IsClosed() && to >= 0 && from > to;
}

// The part from one point to the other, the way the circle runs, or all of it without an end. Null when it leaves the
// shell in between.
VyrBody* CutCircle(VyrGeoFactory* factory, VyrTopData& topData, VyrBody* circle, VyrBody* start, VyrBody* end) {
  const VyrScratch<VyrBody> cutting(factory, factory->CreateBody());
  // Gives the vertex of the limit as it lies on the circle and adds it to the cutters.
  // RequireVertex must come before the laid body is used, because that is null for a limit off the
  // circle.
  const auto lay = [&](VyrBody* limit) {
    VyrBody* const laid = LayDown(factory, topData, limit, circle);
    const VyrScratch<VyrBody> held(factory, laid == limit ? nullptr : laid);
    VyrVertex* const vertex = RequireVertex(laid);
    cutting.Get()->AddDomain(laid->GetDomain(1), 3);
    return vertex;
  };
  VyrVertex *const first = lay(start), *const last = end ? lay(end) : first;
  const std::unique_ptr<VyrHybDisconnect> cut(VyrCreateTopDisconnectWire(factory, &topData, circle, cutting.Get()));
  cut->Run();
  const VyrScratch<VyrBody> pieces(factory, cut->GetResult());
  auto* const wire = VyrAs<VyrWire>(pieces.Get() ? pieces.Get()->GetDomain(1) : nullptr);
  if (!wire) ThrowNull();

  const double resolution = factory->GetResolution();
  const int count = wire->GetNbCells();
  const int from = FindImage(*wire, first, *cut, resolution), to = FindImage(*wire, last, *cut, resolution);
  // Two points on one vertex leave no edge between them. Without an end, equal positions are
  // wanted: they stand for one full round.
  if (from == to && end) throw VyrTopOpInError(44, "TopOpInCornerDegenerated");
  if (from < 0 || to < 0) ThrowNull();
  if (from > to && !wire->IsClosed()) return nullptr;
  VyrUnfinishedBody part(factory);
  VyrWire* const arc = part.Get()->CreateWire();
  // Vertices count from 0 and edges from 1, so edge i + 1 leaves vertex i. With 5 edges, from 3
  // and to 1, the loop stops at 6 and takes edges 4, 5, 1; from 2 to 2 it takes 3, 4, 5, 1, 2.
  for (int i = from; i != (to > from ? to : to + count); ++i) {
    short sense = 1;
    VyrCell* const edge = wire->GetCell(i % count + 1, &sense);
    arc->AddCell(edge, sense);
  }
  part.Get()->AddDomain(arc, 3);
  return part.Keep();
}

// The end of the arc at the limit gets its place on each of the bodies too. Those that it misses are left out.
void MeetBodies(VyrGeoFactory* factory, VyrTopData& topData, VyrBody* arc, const VyrBody* limit,
                const VyrListPtrVyrBody& bodies) {
  const auto* const wire = static_cast<VyrWire*>(arc->GetDomain(1));
  // A missing limit comes with an empty list, as the setters see to it, so RequireVertex isn't
  // reached with null.
  for (VyrBody* const body : bodies) {
    const VyrMathPoint place = RequireVertex(limit)->GetMathPoint();
    const auto isNear = [&](int i) { return !factory->AreDistinct(wire->GetVertex(i)->GetMathPoint(), place); };
    const int count = wire->GetNbCells();
    if (!isNear(0) && !isNear(count)) return;
    try {
      VyrScratch<VyrBody> point(factory, MakeBodyAt(factory, place, &topData));
      VyrBody* const laid = LayDown(factory, topData, point.Get(), body);
      if (!laid) continue;
      if (laid != point.Get()) point.Replace(laid);
      VyrTopologicalOperator(factory, &topData, arc)
          .MergeVertices(wire->GetVertex(isNear(0) ? 0 : count), RequireVertex(laid));
    } catch (const VyrError&) {
      continue;
    }
  }
}

void Report(VyrKroJournalList& journal, VyrBody* support, VyrBody* arc) {
  journal.ReportCopy(VyrKroJournal::CopyOfOtherBody, support, arc);
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(arc)) {
    VyrListPtrVyrCell carriers;
    // The cells of the support under an edge are its parents. The end vertices below get no
    // parents, only the number 1 or 2 for their side.
    edge->GetLyingOnCells(support, carriers);
    journal.ReportCreation(VyrListPtrVyrGeometry(carriers), edge);
  }
  VyrVertex* ends[2] = {nullptr, nullptr};
  arc->GetDomain(1)->GetExtremities(ends[0], ends[1]);
  for (const int side : {0, 1}) {
    if (ends[side]) journal.ReportCreation({}, ends[side], new VyrKroJournalInfo(side + 1));
  }
}

}  // namespace

// Gives the first fault found and leaves the laid-down centre in laidCentre_, so it must run
// before MakeArc. A missing factory is no fault here; RunOperator asks for it beforehand.
int VyrTopCircleBib::CheckInputs() {
  VyrGeoFactory* const factory = GetFactory();
  if (VyrIsMissing({factory})) return VyrTopCircleHasNoFault;
  if (!support_) return VyrTopCircleHasNoSupport;
  if (!centre_) return VyrTopCircleHasNoCentre;
  VyrTopData silent(GetSoftwareConfiguration());
  // A copy from an earlier check goes before the member is overwritten, or nothing would remove it
  // later.
  if (laidCentre_ && laidCentre_ != centre_) factory->Remove(laidCentre_);
  laidCentre_ = LayDown(factory, silent, centre_, support_);
  const VyrMathPoint centre = RequireVertex(centre_)->GetMathPoint();
  const auto isInGap = [&] {
    return VyrIsAcrossGaps(*VyrFaceTree::Get(VyrCellsOf<VyrFace>(support_)), centre, centre);
  };
  // A centre that can't be laid down passes only in a gap of the faces and with a starting point.
  // So a null laidCentre_ after this means that start_.point is set, on which MakeArc and BuildArc
  // rely.
  if (!laidCentre_ && !(start_.point && isInGap())) return VyrTopCircleCentreIsOff;
  if (!start_.point && !end_.point) return VyrTopCircleHasNoFault;
  if (!start_.point) throw VyrTopOpInError("TopOpInNull");
  if (!LiesOn(factory, silent, start_.point, support_)) return VyrTopCircleStartIsOff;
  if (end_.point && !LiesOn(factory, silent, end_.point, support_)) return VyrTopCircleEndIsOff;

  const auto isAtRadius = [&](const VyrBody* limit) {
    // Measured straight through space, not along the support: with radius 10 and resolution 0.001,
    // a distance of 10.0005 passes and 10.002 doesn't.
    return std::abs(radius_ - centre.DistanceTo(RequireVertex(limit)->GetMathPoint())) <= factory->GetResolution();
  };
  if (!isAtRadius(start_.point)) return VyrTopCircleStartIsNotAtRadius;
  return end_.point && !isAtRadius(end_.point) ? VyrTopCircleEndIsNotAtRadius : VyrTopCircleHasNoFault;
}

bool VyrTopCircleBib::ReachesLimits(VyrBody* arc) const {
  if (!VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Corner_CheckOnStartVertex)) return true;
  VyrTopData silent(GetSoftwareConfiguration());
  const double resolution = GetFactory()->GetResolution();
  for (VyrBody* const limit : {start_.point, end_.point}) {
    if (!limit) continue;
    const std::unique_ptr<VyrDistanceMinBodyBody> measure(
        VyrCreateDistanceMinTopo(GetFactory(), &silent, arc, limit, VyrSkillBasic));
    if (!measure || measure->GetDistance() < 0 || measure->GetDistance() > resolution) return false;
  }
  return true;
}

VyrBody* VyrTopCircleBib::BuildArc() {
  VyrGeoFactory* const factory = GetFactory();
  VyrTopData silent(GetSoftwareConfiguration());
  // Only a circle without a start needs the faces under its centre. Laid down, a centre in the gap of an edge moves.
  VyrBody* const centreBody = start_.point ? centre_ : laidCentre_;
  // Wide enough for gaps, and for the rib that runs on beyond its limits.
  constexpr double kMargin = 1.5;
  // Narrows the support to the faces about the centre: radius 10 gives a reach of 15 plus the
  // resolution. When no shell comes out, the whole support is used.
  const VyrScratch<VyrBody> near(
      factory, NearFaces(support_, kMargin * radius_ + factory->GetResolution()).MakeShell(centreBody));
  VyrBody* const support = near.Get() ? near.Get() : support_;
  auto* const shell = VyrAs<VyrShell>(support->GetDomain(1));
  auto* const centre = VyrAs<VyrVertexInVolume>(centreBody->GetDomain(1));
  if (!shell || !centre) ThrowNull();
  const CarriedPlaces starts = FindPlaces(factory, silent, start_.point, shell);
  CarriedPlaces ends = FindPlaces(factory, silent, end_.point, shell);
  if (ends.faces.size() > 1 &&
      !VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Corner_SearchingEndingPoints)) {
    ends.faces.resize(1);
    ends.params.erase(ends.params.begin() + 1, ends.params.end());
  }

  // There is one try for each face at the start, or a single one without a start. An error is kept
  // as a clone, since the caught one ends with its handler, and counts only if no try gives an
  // arc.
  std::unique_ptr<VyrError> firstError;
  VyrScratch<VyrBody> found(factory, nullptr);
  for (std::size_t i = 0; i < std::max<std::size_t>(starts.faces.size(), 1); ++i) {
    VyrUnfinishedBody arc(factory);
    bool isDone = false;
    try {
      const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
      VyrCornerInit init(journal.get(), arc.Get(), centreBody, centre, support, shell, radius_);
      if (i < starts.faces.size()) {
        VyrSetOfSurParams start(starts.faces[i]->GetSurface(), 1);
        start.SetPoint(0, starts.params[i]);
        start.SetReference(starts.params[i]);
        init.SetStartingPoints(start, starts.faces[i], nullptr);
      }
      if (!ends.faces.empty())
        init.SetEndingPoints(static_cast<int>(ends.faces.size()), ends.params.data(), ends.faces.data(), nullptr);
      VyrWireTopOp ribbon(GetSoftwareConfiguration(), factory, journal.get(), arc.Get());
      ribbon.Append(&init);
      ribbon.Run(1);
      // Having a domain isn't enough: the arc must reach its limits and, with both given, not run
      // from the end to the start.
      isDone = arc.Get()->GetNbDomains() && ReachesLimits(arc.Get());
      if (isDone && start_.point && end_.point) isDone = !RunsBackwards(arc.Get(), start_.point, end_.point);
    } catch (const VyrError& error) {
      if (!firstError) firstError = error.Clone();
    }
    SaveForDebug("pbCircleBibToDo", {arc.Get(), centreBody, support_, start_.point, end_.point});
    // Stands before the test of isDone because the next try works on the same shell, also after a
    // failed one.
    VyrTopologicalOperator(factory, &silent).RecalculateTouched(shell);
    VyrSubdBooleanCleaner({support}, this, &silent);
    if (!isDone) continue;
    if (start_.point && arc.Get()->GetNbDomains() > 1) KeepPieceAtStart(silent, arc.Get(), start_.point);
    // With an end, or with a start on one face, the first good arc is the answer. A circle from a
    // start on several faces waits for its other part.
    if (end_.point || starts.faces.size() < 2) return arc.Keep();
    // From a start on an edge it runs over one of the faces only; over the other one it comes there.
    if (found.Get() && JoinAtStart(factory, silent, found, arc.Get(), start_.point)) return found.Keep();
    if (!found.Get()) found.Replace(arc.Keep());
  }
  if (found.Get()) return found.Keep();
  if (firstError) firstError->Raise();
  return nullptr;
}

// From the start, or from anywhere, to the end or all round.
VyrBody* VyrTopCircleBib::DrawOnPlane(VyrFace& face) const {
  VyrGeoFactory* const factory = GetFactory();
  auto* const plane = VyrAs<VyrPlane>(face.GetSurface());
  short inShell = 1;
  // A face that isn't plane, or isn't in the first domain of the support, gives no drawing, and
  // MakeArc builds the rib. The call also sets inShell, which the sense below needs.
  if (!plane || !support_->GetDomain(1)->GetPosition(&face, &inShell)) return nullptr;
  const VyrMathPlane& flat = plane->GetMathPlane();
  const auto isBeside = [&](const VyrBody* limit) {
    return limit && std::abs((RequireVertex(limit)->GetMathPoint() - flat.GetOrigin()) * flat.GetNormal()) >
                        factory->GetResolution();
  };
  if (isBeside(start_.point) || isBeside(end_.point)) return nullptr;
  const VyrMathPoint centre = RequireVertex(centre_)->GetMathPoint();
  const double height = (centre - flat.GetOrigin()) * flat.GetNormal();
  // The circle is where the sphere about the centre meets the plane: radius 5 at height 3 leaves
  // 4. The max keeps a height above the radius from putting a negative number under the root.
  const double radius = std::sqrt(std::max(radius_ * radius_ - height * height, 0.0));
  double at[2];
  flat.Project(centre, at[0], at[1]);
  const auto getAngle = [&](const VyrBody* limit) {
    double u, v;
    flat.Project(RequireVertex(limit)->GetMathPoint(), u, v);
    return std::atan2(v - at[1], u - at[0]);
  };
  // Counter-clockwise about the normal of the shell.
  const int sense = inShell * face.GetGeometryOrientation();
  const double from = start_.point ? getAngle(start_.point) : 0;
  double to = end_.point ? getAngle(end_.point) : from + sense * Vyr2PI;
  // The angles jump at pi, so the difference may point against the sense. With sense 1, the way
  // from 3 to -3 becomes 3 to about 3.28, a short arc across the jump.
  if ((to - from) * sense < 0) to += sense * Vyr2PI;
  if (std::abs(to - from) * radius <= factory->GetResolution()) return nullptr;
  // No edge closes on one vertex.
  const int count = end_.point ? 1 : 2;
  VyrCurve* curves[2];
  for (int i = 0; i < count; ++i) {
    curves[i] = factory->CreatePCircle(plane, {at[0], at[1], plane}, radius, std::lerp(from, to, double(i) / count),
                                       std::lerp(from, to, (i + 1.0) / count));
  }
  VyrTopData silent(GetSoftwareConfiguration());
  return VyrCreateWire(factory, &silent, count, curves, nullptr, nullptr);
}

// Whichever edges lie on its way. Null when the arc leaves the faces in its plane anywhere.
VyrBody* VyrTopCircleBib::LayWhole(VyrBody* drawn) const {
  // Beside a corner of faces the pieces may end in that.
  constexpr double kInCorner = 5;  // in resolutions
  VyrTopData silent(GetSoftwareConfiguration());
  try {
    VyrBody* const laid = LayDown(GetFactory(), silent, drawn, support_);
    if (!laid) return nullptr;
    // Laying down may split the arc into edges, so their lengths are added up. With resolution
    // 0.001, a difference up to 0.005 passes; a greater one means that the arc wasn't laid down
    // whole.
    if (laid->GetNbDomains() == 1 &&
        std::abs(VyrGetLengthOfEdges(laid) - VyrGetLengthOfEdges(drawn)) <= kInCorner * GetFactory()->GetResolution()) {
      return laid;
    }
    if (laid != drawn) GetFactory()->Remove(laid);
  } catch (const VyrError&) {
  }
  return nullptr;
}

namespace {
// Beside a corner of faces a rib may pass one of them in a place.
bool HasEdgeWithoutLength(const VyrBody& arc) {
  const double resolution = arc.GetFactory()->GetResolution();
  return std::ranges::any_of(VyrCellsOf<VyrEdge>(&arc),
                             [&](const VyrEdge* edge) { return edge->GetLength() < resolution; });
}
}  // namespace

// Where the faces lie in one plane the arc is drawn there and laid down, elsewhere it grows as a rib. Beside a corner
// of faces either of them may be the better one: the length of the drawn arc tells.
VyrBody* VyrTopCircleBib::MakeArc() {
  VyrGeoFactory* const factory = GetFactory();
  VyrListPtrVyrCell carriers;
  // A single carrier that is a face offers a plane to draw in. Anything else, such as an edge,
  // leaves face null, and the rib is built.
  RequireVertex(start_.point ? start_.point : laidCentre_)->GetLyingOnCells(support_, carriers);
  auto* const face = carriers.Size() == 1 ? VyrAs<VyrFace>(carriers[1]) : nullptr;
  VyrScratch<VyrBody> drawn(factory, face ? DrawOnPlane(*face) : nullptr);
  if (!drawn.Get()) return BuildArc();
  const double length = VyrGetLengthOfEdges(drawn.Get());
  VyrScratch<VyrBody> laid(factory, LayWhole(drawn.Get()));
  // Both scratches hold the same body now; one of them must let go, or it would be removed twice.
  if (laid.Get() == drawn.Get()) drawn.Keep();
  if (!laid.Get()) return BuildArc();
  const auto measureFault = [&](const VyrBody* arc) { return std::abs(VyrGetLengthOfEdges(arc) - length); };
  // Within one resolution the rib isn't tried at all. Beyond that the smaller fault wins: a laid
  // arc 0.003 off loses to a rib 0.0005 off, while a tie keeps the laid one.
  if (measureFault(laid.Get()) <= factory->GetResolution()) return laid.Keep();
  try {
    VyrScratch<VyrBody> grown(factory, BuildArc());
    const bool isSound = grown.Get() && !HasEdgeWithoutLength(*grown.Get());
    if (isSound && measureFault(grown.Get()) < measureFault(laid.Get())) return grown.Keep();
  } catch (const VyrError&) {
  }
  return laid.Keep();
}

int VyrTopCircleBib::RunOperator() {
  VyrGeoFactory* const factory = GetFactory();
  if (VyrIsMissing({factory})) return VyrTopCircleHasNoFactory;
  SaveForDebug("pbCircleBibToDo", {centre_, support_, start_.point, end_.point});
  // Cleared before CheckInputs, so a refused run doesn't leave the result of an earlier one
  // behind.
  SetResult(nullptr);
  journal_ = nullptr;
  if (CheckInputs() != VyrTopCircleHasNoFault) return VyrTopCircleRefused;

  VyrTopData silent(GetSoftwareConfiguration());
  VyrScratch<VyrBody> arc(factory, MakeArc());
  // BuildArc may give null or several pieces. Both end here, so the code below can take domain 1
  // as the whole arc.
  if (!arc.Get() || arc.Get()->GetNbDomains() != 1) throw VyrTopOpIntError(48, "TopOpIntCornerTooManySolutions");
  Close(factory, silent, arc);
  VyrBody* const laid = LayDown(factory, silent, arc.Get(), support_);
  if (!laid) ThrowNull();
  if (laid != arc.Get()) arc.Replace(laid);
  Close(factory, silent, arc);

  // The rib also runs on beyond its limits, and a whole circle may begin anywhere.
  const auto isAtStart = [&](const VyrVertex* vertex) {
    return !factory->AreDistinct(vertex->GetMathPoint(), RequireVertex(start_.point)->GetMathPoint());
  };
  // An end on the start means a whole circle, just as no end does. The order of the tests matters:
  // the end is looked at only when there is one, and CheckInputs has then made sure of a start.
  const bool isWhole = !end_.point || isAtStart(RequireVertex(end_.point));
  const auto* const wire = static_cast<VyrWire*>(arc.Get()->GetDomain(1));
  // A whole circle is cut only to make it begin at the start. An arc between two points is cut
  // unless it runs exactly from one to the other.
  const bool isToBeCut = isWhole
                             ? start_.point && wire->IsClosed() && !isAtStart(wire->GetVertex(0)) &&
                                   VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Corner_WholeFromItsStart)
                             : !RunsBetween(arc.Get(), start_.point, end_.point);
  if (isToBeCut) {
    arc.Replace(CutCircle(factory, silent, arc.Get(), start_.point, isWhole ? nullptr : end_.point));
    if (!arc.Get()) return VyrTopCircleHasNoArc;
  }
  // Merging works on the end vertices, so it comes before Freeze and before Report, which enters
  // those vertices in the journals.
  for (const Limit& limit : {start_, end_}) MeetBodies(factory, silent, arc.Get(), limit.point, limit.bodies);
  arc.Get()->Freeze(this);
  // This journal is filled even when the caller gave none, so that GetResult can copy from it
  // later.
  journal_ = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
  Report(*journal_, support_, arc.Get());
  if (GetJournal()) Report(*GetJournal(), support_, arc.Get());
  SetResult(arc.Keep());
  if (laidCentre_ != centre_) factory->Remove(laidCentre_);
  // Keeps the destructor from removing the same body again; the next run lays the centre down
  // afresh.
  laidCentre_ = nullptr;
  SaveForDebug("CircleDone", {centre_, support_, start_.point, end_.point, GetStoredResult()});
  return VyrTopCircleDone;
}
