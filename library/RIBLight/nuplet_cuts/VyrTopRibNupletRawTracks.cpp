/*
 * Builds the track of each support from the geometric solution, as an edge or as a vertex, and
 * adds it to the nuplet. CreateRawTracks runs through the supports and judges the result, while
 * CreateRawTrack does one support: it may first swap a degenerate curve for a point, then creates
 * the cell, and last declares the contacts at its ends through SetCutting. The geometric solution
 * must exist beforehand, and it is updated when a point replaces its curve.
 * DegenerateTrackEdgeMustBeFixed stands apart and measures a track that already exists.
 */
#include <array>

#include "CreateBorder.h"
#include "EdgeCurveUtilities.h"
#include "RibDebugDisplay.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroActivateDebug.h"
#include "VyrKroOutput.h"
#include "VyrMacroPoint.h"
#include "VyrMassProperties1D.h"
#include "VyrPointOnCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrPointOnSurface.h"
#include "VyrProjectionPtCrv.h"
#include "VyrProjectionPtSur.h"
#include "VyrScratch.h"
#include "VyrSurface.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibTool.h"
#include "VyrVertex.h"

// Tracks of a nuplet as its geometric solution gives them, before its supports cut them.

namespace {

constexpr int kTrackDebug = 9;
constexpr int kSides[] = {-1, 1};

// Puts the operator on its nearest place, as the level of the model measures it: older ones take the last place that is
// nearer than the first one. False when there is none.
bool GoToNearestPlace(VyrGeoSolutions& feet, VyrSoftwareConfiguration* configuration) {
  feet.BeginningPoint();
  if (!feet.NextPoint()) return false;
  // For distances 5, 3 and 4, the newest level takes the second place. The level before it keeps
  // comparing with 5 and so ends on the third, and older ones stay on the first. Equal distances
  // keep the earlier place.
  const bool comparesAll = VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_R18SP1);
  const bool keepsNearest = VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_R20SP1);
  double least = feet.GetDistance();
  int nearest = 1;
  for (int i = 2; comparesAll && feet.NextPoint(); ++i) {
    if (feet.GetDistance() >= least) continue;
    nearest = i;
    if (keepsNearest) least = feet.GetDistance();
  }
  // The search has moved past the place, and the caller reads the parameter at the current one.
  // Hence the restart, with one step for each place up to the nearest: two steps for the second.
  feet.BeginningPoint();
  for (int i = 0; i < nearest; ++i) feet.NextPoint();
  return true;
}

// Null when the projection finds no place, or when the support is neither a surface nor a curve,
// so a vertex support cannot get a point this way. On an edge curve the point is made as one of
// that curve, not as a plain curve point.
VyrPoint* CreateNearestPoint(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, const VyrMathPoint& from,
                             VyrGeometry* support) {
  if (auto* const surface = VyrAs<VyrSurface>(support)) {
    VyrProjectionPtSur feet(factory, configuration, from, surface);
    if (!GoToNearestPlace(feet, configuration)) return nullptr;
    return factory->CreatePointOnSurface(surface, feet.GetSurParam());
  }
  auto* const curve = VyrAs<VyrCurve>(support);
  if (!curve) return nullptr;
  VyrProjectionPtCrv feet(factory, configuration, from, curve);
  if (!GoToNearestPlace(feet, configuration)) return nullptr;
  if (auto* const edgeCurve = VyrAs<VyrEdgeCurve>(curve)) {
    return factory->CreatePointOnEdgeCurve(edgeCurve, edgeCurve, feet.GetCurveParam());
  }
  return factory->CreatePointOnCurve(curve, feet.GetCurveParam());
}

}  // namespace

// True needs every track to be made and valid, and at least one support to give the nuplet extent.
// The first failure ends the loop, and tracks added before it are not taken back here.
bool VyrTopRibNuplet::CreateRawTracks(int direction, bool severalSolutions) {
  if (!geoNuplet_) throw QuillonInternalError(QuillonFault::NoSolution);
  VyrKroActivateDebug* const debug = GetTopRibDebug(kTrackDebug);
  bool hasExtent = false;
  for (int i = 1; i <= GetDimension(); ++i) {
    VyrCell* const track = CreateRawTrack(i);
    if (!track) return false;
    if (auto* const edge = VyrAs<VyrEdge>(track)) {
      // The tangency flag stays 1 unless there are several solutions, so a single one is never
      // refused for its tangents.
      unsigned char isValid = 1, isTangent = 1;
      CheckEdgeIsValid(edge, isValid);
      if (severalSolutions) CheckEdgeWithTgts(direction, edge, isTangent);
      if (debug && !isValid) {
        const std::string label = "Support " + std::to_string(i);
        ShowNuplet(GetFactory(), this, i, 0, 0, 0, label.c_str(), &debugGeometries_, nullptr);
        VyrKroActivateDebug::CheckPoint("Track invalide");
        ClearDebugGeometry(debugGeometries_);
      }
      if (!isValid || !isTangent) return false;
    }
    // A vertex support counts as extent by itself. On other supports the track must be more than a
    // vertex, and its degeneration must matter there: if face supports get nothing but vertices,
    // the result is false although each track exists.
    if (GetSupp(i)->GetDimension() == 0) hasExtent = true;
    if (track->GetDimension() > 0 && !DontCareAboutDegeneratedTrackOnSupport(i)) hasExtent = true;
  }
  if (debug) {
    ShowTrack(GetFactory(), debug, nullptr, nullptr);
    ShowNupletReport(GetFactory(), this, &debugGeometries_);
    VyrKroActivateDebug::CheckPoint("Raw Tracks");
    ClearDebugGeometry(debugGeometries_);
  }
  return hasExtent;
}

VyrCell* VyrTopRibNuplet::CreateRawTrack(int i) {
  if (!geoNuplet_) throw QuillonInternalError(QuillonFault::NoSolution);
  // The geometric nuplet counts from 0 and supports count from 1, here and in the calls below.
  short trackDimension = geoNuplet_->GetTrackDimension(i - 1);
  VyrGeometry* geometry = geoNuplet_->GetTrack(i - 1);
  VyrBody* const body = GetCreationBody();
  if (VyrIsMissing({geometry, body})) return nullptr;

  // Vertices of the nuplet's start and end; where there is one, its contact may cut the support.
  std::array<VyrVertex*, 2> ends{};
  if (!GetTool()->MustCreateExtraNuplet()) ends = {GetVertexInNuplet(-1, i), GetVertexInNuplet(1, i)};
  // Noted before the edge is made, because CreateRawEdge writes the ends again from the finished
  // border. Afterwards a vertex there would no longer prove that the nuplet had one.
  std::array<bool, 2> isCutting = {ends[0] != nullptr, ends[1] != nullptr};
  if (!ReplaceDegeneratedGeometry(i, trackDimension, geometry)) return nullptr;

  VyrCell* track = nullptr;
  if (trackDimension == 1) {
    const VyrTopRibSupport& support = *GetSupp(i);
    const int supportDimension = support.GetDimension();
    if (supportDimension != 1 && supportDimension != 2) throw QuillonInternalError(QuillonFault::WrongKind);
    track = CreateRawEdge(i, VyrAs<VyrEdgeCurve>(geometry), ends);
    // Along an edge support of this type, the contacts at the ends declare no cuts.
    if (supportDimension == 1 && support.GetSupportType() == 2) isCutting = {};
  } else if (trackDimension == 0) {
    auto* const point = VyrAs<VyrPoint>(geometry);
    if (VyrIsMissing({point})) return nullptr;
    track = body->CreateVertex(point);
    // A track reduced to a point has no separate ends at which to cut.
    isCutting = {};
  }
  if (!track) return nullptr;
  AddTrack(track, i, false);

  for (const int side : kSides) {
    const int end = side == 1 ? 1 : 0;
    if (isCutting[end]) {
      VyrSupContact contact;
      GetSupContact(side, VyrTopRibPropagationNormal, i, &contact);
      VyrCell* const link = contact.GetLinkCell();
      const auto* const linkEdge = VyrAs<VyrEdge>(link);
      const bool isBound =
          linkEdge && (linkEdge->GetStartVertex() == ends[end] || linkEdge->GetEndVertex() == ends[end]);
      // A contact on the base cell cuts nothing new. An edge that starts or ends at this very
      // vertex is left out too, since it meets the track at its own extremity.
      if (link && link != contact.GetBaseCell() && !isBound) SetCutting(side, i, link);
    }
    AddEndVertex(side, nullptr, i);
  }
  return track;
}

// True means that the caller can go on, whether or not anything was replaced: a missing vertex or
// parameter just leaves the curve in place. False comes solely from a degenerate curve for which
// no point could be made.
bool VyrTopRibNuplet::ReplaceDegeneratedGeometry(int i, short& trackDimension, VyrGeometry*& geometry) {
  if (trackDimension != 1 || transition_) return true;
  // The start vertex is preferred, and the end one serves when there is no start.
  VyrVertex* const vertex = GetEndVertex(-1, i) ? GetEndVertex(-1, i) : GetEndVertex(1, i);
  VyrCrvParam start, end;
  if (!vertex || !GetEndParam(-1, i, start) || !GetEndParam(1, i, end) ||
      !geoNuplet_->IsDegenerate(GetSoftwareConfiguration(), i - 1, start, end, GetFactory()->GetResolution())) {
    return true;
  }
  if (GetTopRibDebug(kTrackDebug)) {
    VyrKroOutput::GetOut() << "VyrTopRibNuplet::GeoTrack degeneree\n";
    if (auto* const curve = VyrAs<VyrCurve>(geometry)) {
      ShowLimits(GetFactory(), curve, VyrCrvLimits(start, end), 0, 0, 0, "GeoTrack", &debugGeometries_, nullptr);
    }
    VyrKroActivateDebug::CheckPoint("GeoTrack KO");
    ClearDebugGeometry(debugGeometries_);
  }
  return CreateDegeneratedGeoTrack(i, vertex, trackDimension, geometry);
}

VyrEdge* VyrTopRibNuplet::CreateRawEdge(int i, VyrEdgeCurve* curve, std::array<VyrVertex*, 2>& ends) {
  if (VyrIsMissing({curve})) return nullptr;
  VyrBody* const body = GetCreationBody();
  VyrTopRibGeoNuplet& geo = *geoNuplet_;
  // The edge runs along the nuplet when this is 1, whatever the sense of its curve.
  const int sense = orientation_ * geo.GetCommonTrackOrientation();
  // The curve's own orientation is multiplied in so that the edge gets the wanted sense. With
  // orientation_ -1, common orientation 1 and track orientation -1, sense is -1 and the edge is
  // created with 1; its start parameter then comes from side 1.
  VyrEdge* const edge = body->CreateEdge(curve, static_cast<short>(sense * geo.GetTrackOrientation(i - 1)));
  if (VyrIsMissing({edge})) return nullptr;
  VyrEdgeBorder border;
  border.start = geo.GetEndParam(i - 1, sense == -1 ? 1 : -1);
  border.end = geo.GetEndParam(i - 1, sense == -1 ? -1 : 1);
  // Null when the support is an edge, so the border then has no face.
  border.face = VyrAs<VyrFace>(GetSupp(i)->GetSuppCell());
  border.pcurve = geo.GetReference(i - 1);
  if (orientation_ == -1) std::swap(ends[0], ends[1]);
  border.startVertex = ends[0], border.endVertex = ends[1];
  CreateBorder(body, GetSoftwareConfiguration(), edge, border);
  ends = {border.startVertex, border.endVertex};
  // Turned back so that index 0 again means side -1 for the caller, in line with its isCutting
  // array.
  if (orientation_ == -1) std::swap(ends[0], ends[1]);
  if (GetCheckOption() > 1 && !edge->Check()) CheckKO("Wrong raw track");
  return edge;
}

// Replaces the curve by one macro point that joins the vertex's nearest point on the support with
// its image on the old curve, if it has one. The dimension drops to 0 on success alone, which
// sends CreateRawTrack to its vertex branch.
bool VyrTopRibNuplet::CreateDegeneratedGeoTrack(int i, VyrVertex* vertex, short& trackDimension,
                                                VyrGeometry*& trackGeometry) {
  if (!DegeneratedTrackAllowed(i)) return false;
  VyrGeoFactory* const factory = GetFactory();
  if (VyrIsMissing({vertex, factory, trackGeometry})) return false;
  const VyrCell* const cell = GetSupp(i)->GetSuppCell();
  if (VyrIsMissing({cell})) return false;
  try {
    VyrScratch onSupport(
        factory, CreateNearestPoint(factory, GetSoftwareConfiguration(), vertex->GetMathPoint(), cell->GetGeometry()));
    if (!onSupport.Get()) return false;
    VyrListPtrVyrPoint points{onSupport.Get()};
    const auto* const old = VyrAs<VyrMacroPoint>(vertex->GetPoint());
    if (old && trackGeometry->IsATypeOf(VyrEdgeCurve::kTypeId)) {
      if (VyrPoint* const image = old->GetPointOn(trackGeometry)) points.Append(image);
    }
    VyrScratch track(factory, factory->CreateMacroPoint(points));
    if (!track.Get()) return false;
    geoNuplet_->SetTrack(i - 1, track.Get());
    trackGeometry = track.Keep();
    // The macro point is built on the support point, so both are kept together. A return or an
    // error before this keeps neither.
    onSupport.Keep();
  } catch (const VyrError&) {
    return false;
  }
  trackDimension = 0;
  return true;
}

// Tells whether the track edge is shorter than the resolution, between the nuplet's ends or the
// edge's own. Missing points or parameters give false, and a length equal to the resolution does
// not count as degenerate.
bool VyrTopRibNuplet::DegenerateTrackEdgeMustBeFixed(int i, bool useNupletEnds) {
  const auto* const edge = VyrAs<VyrEdge>(GetTrack(i));
  // A track that is already a vertex, or absent, has no edge to fix.
  if (!edge) return false;
  VyrPointOnEdgeCurve *start = nullptr, *end = nullptr;
  if (useNupletEnds) {
    start = GetEndPointOnEdgeCurve(-1, i), end = GetEndPointOnEdgeCurve(1, i);
  } else {
    edge->GetEndPoints(start, end);
  }
  VyrEdgeCurve* const curve = edge->GetCurve();
  VyrCrvParam from, to;
  if (VyrIsMissing({start, end, curve}) || !start->GetCrvParamOn(curve, from) || !end->GetCrvParamOn(curve, to)) {
    return false;
  }
  const double resolution = GetFactory()->GetResolution();
  // Close ends are necessary but not enough: a closed track of length 10 has its ends 0 apart,
  // passes this test and is then cleared by its length.
  if (start->GetMathPoint().DistanceTo(end->GetMathPoint()) >= resolution) return false;
  // Closed tracks are as long as others.
  return std::abs(VyrMassProperties1D(GetSoftwareConfiguration(), curve).GetLengthFromParams(from, to)) < resolution;
}
