/*
 * Keeps the part of a wire inside or outside a ball, or half a ball when a direction is given. The
 * places where the wire crosses the border are found first, then the wire is cut there, and each
 * stretch between cuts is kept or dropped as a whole. Every kept stretch becomes a wire of the
 * result, and the edges of the others are reported as deleted. The public functions check the
 * input and turn errors of the run into a return value.
 */
#include "VyrRelimitWireBySphere.h"

#include <memory>

#include "HybridFactories.h"
#include "PrimitiveFactories.h"
#include "SaveForDebug.h"
#include "SplitFactories.h"
#include "VyrBody.h"
#include "VyrCartesianPoint.h"
#include "VyrCellsOf.h"
#include "VyrCrvParam.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrHybDisconnect.h"
#include "VyrHybIntersect.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrMathPlane.h"
#include "VyrPlane.h"
#include "VyrScratch.h"
#include "VyrShell.h"
#include "VyrSolidSphere.h"
#include "VyrSurLimits.h"
#include "VyrTopData.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

// A ball, or the half of it on the side of a direction.
class Ball {
public:
  // The direction is held by pointer and must outlive the ball; null means the whole ball.
  Ball(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, const VyrMathPoint& centre, double radius,
       const VyrMathVector* direction)
      : factory_(factory), silent_(configuration), centre_(centre), radius_(radius), direction_(direction) {}

  // The vertices at which a wire enters or leaves; true when it also runs along the border.
  bool FindCrossings(VyrBody* wire, std::vector<VyrMathPoint>& crossings) {
    const double resolution = factory_->GetResolution();
    std::vector<VyrMathPoint> onDisc, onSphere;
    bool runsInDisc = false;
    if (direction_) {
      // The flat side of the half ball lies in this plane through the centre. The skin reaches
      // beyond the disc, so its points are checked against the radius below.
      VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(centre_, *direction_));
      const VyrSurLimits limits = plane->GetMaxLimits();
      const VyrScratch<VyrBody> disc(factory_, VyrCreateSkin(factory_, &silent_, plane, &limits));
      runsInDisc = Intersect(wire, disc.Get(), onDisc);
    }
    const VyrScratch<VyrBody> sphere(factory_, MakeSphereShell());
    SaveForDebug("Creation_SemiSPhere", {sphere.Get()});
    SaveForDebug("SphereForRelimitation", {wire, sphere.Get()});
    const bool runsOnSphere = Intersect(wire, sphere.Get(), onSphere);
    for (const VyrMathPoint& point : onDisc) {
      // Points near the rim are left to the intersection with the sphere, so that one place is not
      // taken twice: with radius 10 and resolution 0.001, a point at 9.9995 is passed over here.
      if (point.DistanceTo(centre_) <= radius_ - resolution) crossings.push_back(point);
    }
    // Where the wire lies in the plane of the half ball it does not enter it.
    const double least = runsInDisc ? resolution : -resolution;
    for (const VyrMathPoint& point : onSphere) {
      // With resolution 0.001 a point of the rim at height 0 passes the usual bound of -0.001, but
      // not the bound of 0.001 for a wire in the plane.
      if (!direction_ || GetHeight(point) >= least) crossings.push_back(point);
    }
    return runsInDisc || runsOnSphere;
  }

  bool IsInside(const VyrMathPoint& point) const {
    // A point on the sphere is inside, one in the plane of the half ball is not.
    return point.DistanceTo(centre_) <= radius_ && (!direction_ || GetHeight(point) > 0);
  }

private:
  // Signed distance from the plane. The direction may have any length but zero: for (0, 0, 2) a
  // point 3 above the centre gives 6 / 2 = 3.
  double GetHeight(const VyrMathPoint& point) const { return (point - centre_) * *direction_ / direction_->Norm(); }

  VyrBody* MakeSphereShell() {
    const std::unique_ptr<VyrSolidSphere> maker(VyrCreateSolidSphere(factory_, &silent_, centre_, radius_));
    const VyrScratch<VyrBody> solid(factory_, maker->GetResult());
    if (!solid.Get()) throw VyrTopOpIntError("TopOpInNull");
    VyrListPtrVyrDomain shells;
    solid.Get()->GetAllDomains(shells, 2, 2);
    // The faces go into a body that has a shell but no volume, so that the wire meets the surface
    // of the ball and not its inside.
    VyrBody* const body = factory_->CreateBody();
    VyrShell* const shell = body->CreateShell();
    for (int i = 1; i <= shells[1]->GetNbCells(); ++i) {
      short sense = 1;
      VyrCell* const face = shells[1]->GetCell(i, &sense);
      shell->AddCell(face, sense);
    }
    body->AddDomain(shell, 3);
    body->Completed(1, "VyrRelimitWireBySphere", &silent_);
    return body;
  }

  bool Intersect(VyrBody* wire, VyrBody* shell, std::vector<VyrMathPoint>& points) {
    const std::unique_ptr<VyrHybIntersect> intersect(VyrCreateTopIntersect(factory_, &silent_, wire, shell));
    intersect->Run();
    const VyrScratch<VyrBody> common(factory_, intersect->GetResult());
    bool runsAlong = false;
    // A common part of dimension 1 is a stretch on which the wire follows the shell. It adds no
    // point and only turns the answer to true.
    for (const VyrDomain* const domain : VyrDomainsOf(common.Get())) {
      runsAlong |= domain->GetDimension() == 1;
      if (domain->GetDimension() == 0) points.push_back(static_cast<VyrVertex*>(domain->GetCell(1))->GetMathPoint());
    }
    return runsAlong;
  }

  VyrGeoFactory* factory_;
  VyrTopData silent_;
  VyrMathPoint centre_;
  double radius_;
  const VyrMathVector* direction_;
};

// The wire with vertices at the given places.
VyrBody* CutAt(VyrGeoFactory* factory, VyrTopData& data, VyrBody* wire, const std::vector<VyrMathPoint>& places) {
  // All places go into one cutter, so that a single run cuts the wire.
  const VyrScratch<VyrBody> cutter(factory, factory->CreateBody());
  for (const VyrMathPoint& place : places) {
    const VyrScratch<VyrBody> point(factory, VyrCreateVertex(factory, &data, factory->CreateCartesianPoint(place)));
    cutter.Get()->AddDomain(point.Get()->GetDomain(1), 3);
  }
  const std::unique_ptr<VyrHybDisconnect> disconnect(VyrCreateTopDisconnectWire(factory, &data, wire, cutter.Get()));
  disconnect->SetQueryMode(0);
  disconnect->Run();
  VyrBody* const cut = disconnect->GetResult();
  if (!cut) throw VyrTopOpIntError("TopOpInNull");
  // The cutting vertices are helpers made here, and the journal should not speak of them.
  if (data.GetJournal()) data.GetJournal()->ForgetObjects(VyrCellsOf<VyrVertex>(cutter.Get()));
  return cut;
}

// Halfway in the parameter, which need not be halfway in length.
VyrMathPoint GetMiddle(const VyrEdge* edge) {
  VyrCrvParam middle;
  middle.SetParam(0.5, edge->GetLimits());
  return edge->GetCurve()->EvalPoint(middle);
}

// Mode 1 keeps what is inside and mode 0 what is outside; another value matches neither and gives
// a body without wires. `status` is set before the cut, so it holds even when a later step throws.
VyrBody* Relimit(VyrGeoFactory* factory, VyrTopData* topData, const VyrMathPoint& centre, VyrBody* wire, double radius,
                 int mode, const VyrMathVector* direction, int& status) {
  // The events are gathered apart and reach the caller's journal only at the end, so a run that
  // throws leaves that journal as it was.
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(
      topData->GetJournal() ? new VyrKroJournalList(topData->GetSoftwareConfiguration()) : nullptr);
  VyrTopData data(topData->GetSoftwareConfiguration(), journal.get());
  Ball ball(factory, topData->GetSoftwareConfiguration(), centre, radius, direction);
  const VyrScratch<VyrBody> whole(factory, factory->CreateBody());
  whole.Get()->AddDomain(wire->GetDomain(1), 3);
  std::vector<VyrMathPoint> places;
  status = ball.FindCrossings(whole.Get(), places);
  // Without crossings nothing is cut, and the wire is kept or dropped whole.
  const VyrScratch<VyrBody> cut(factory, places.empty() ? nullptr : CutAt(factory, data, whole.Get(), places));
  const auto* const domain = static_cast<const VyrWire*>((cut.Get() ? cut.Get() : whole.Get())->GetDomain(1));

  VyrScratch<VyrBody> result(factory, factory->CreateBody());
  VyrListPtrVyrGeometry dropped;
  const auto isCut = [&](int position) {
    const VyrMathPoint point = domain->GetVertex(position)->GetMathPoint();
    return std::any_of(places.begin(), places.end(),
                       [&](const VyrMathPoint& place) { return place.DistanceTo(point) < factory->GetResolution(); });
  };
  VyrWire* piece = nullptr;
  for (int i = 1; i <= domain->GetNbCells(); ++i) {
    short sense = 1;
    auto* const edge = static_cast<VyrEdge*>(domain->GetCell(i, &sense));
    // A stretch begins at the first edge and after each cut: five edges cut between 2 and 3 give 1
    // to 2 and 3 to 5. The first and the last stretch of a closed wire are not joined, even if its
    // start is no crossing.
    const bool isFirst = i == 1 || isCut(i - 1);
    if (isFirst) {
      // One edge decides for its stretch, since the side changes only at a cut. Its middle is
      // tested because its ends may lie on the border, where rounding would decide.
      piece = mode == (ball.IsInside(GetMiddle(edge)) ? 1 : 0) ? result.Get()->CreateWire() : nullptr;
      if (piece) result.Get()->AddDomain(piece, 3);
    }
    if (piece) {
      piece->AddCell(edge, sense);
    } else {
      dropped.Append(edge);
    }
  }
  if (journal) {
    journal->ReportDeletion(dropped);
    topData->GetJournal()->InsertJournal(journal.get());
  }
  SaveForDebug("WireRelimitedBySphere", {wire, result.Get()});
  return result.Keep();
}

}  // namespace

// Without a direction the ball is whole; whether the wire runs along its border is not passed on.
VyrBody* RelimitWireBySphere(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* centre, VyrBody* wire, double radius,
                             int mode) {
  int status = 0;
  return RelimitWireBySemiSphere(factory, topData, centre, wire, radius, mode, nullptr, status);
}

VyrBody* RelimitWireBySemiSphere(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* centre, VyrBody* wire,
                                 double radius, int mode, const VyrMathVector* direction, int& status) {
  status = 0;
  const auto getDomain = [](const VyrBody* body, int dimension) {
    VyrDomain* const domain = body ? body->GetDomain(1) : nullptr;
    return domain && domain->GetDimension() == dimension ? domain : nullptr;
  };
  const VyrDomain* const vertex = getDomain(centre, 0);
  if (VyrIsMissing({factory, topData, vertex, getDomain(wire, 1)})) return nullptr;
  const VyrMathPoint at = static_cast<VyrVertex*>(vertex->GetCell(1))->GetMathPoint();
  try {
    return Relimit(factory, topData, at, wire, radius, mode, direction, status);
  } catch (const VyrError&) {
    // From this level on a failure gives back the input body itself and not a copy, so the caller
    // must not take the result for a new body without comparing.
    return VyrIsAtLevel(topData->GetSoftwareConfiguration(), VyrKroVersionLevel_Parallel_R19SP4) ? wire : nullptr;
  }
}
