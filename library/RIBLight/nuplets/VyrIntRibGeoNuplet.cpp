/*
 * Holds the geometry of a nuplet whose two tracks, 0 and 1, run on one shared edge curve between a
 * left and a right surface. Each track has its own reference curve and matter side, while the
 * curve and its end params are common. The setters store pointers without taking ownership, and
 * orientation queries compare a curve or an edge with the shared curve. A track or side number out
 * of range throws in the methods that check it.
 */
#include "VyrIntRibGeoNuplet.h"

#include "VyrAs.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrIsMissing.h"
#include "VyrKronull.h"

namespace {

// A missing object is reported and stored all the same.
template <class T>
void Store(T*& place, T* object) {
  if (!object) VyrKronull();
  place = object;
}
}  // namespace

// The copy points to the same factory, surfaces and curves as the source. Without a source, the
// members keep their defaults.
VyrIntRibGeoNuplet::VyrIntRibGeoNuplet(const VyrIntRibGeoNuplet* other) : VyrTopRibGeoNuplet(other) {
  if (!other) return;
  geoFactory_ = other->geoFactory_;
  leftSurface_ = other->leftSurface_;
  rightSurface_ = other->rightSurface_;
  leftSurfaceOrientation_ = other->leftSurfaceOrientation_;
  rightSurfaceOrientation_ = other->rightSurfaceOrientation_;
  edgeCurve_ = other->edgeCurve_;
  matterSideOnLeftSurface_ = other->matterSideOnLeftSurface_;
  matterSideOnRightSurface_ = other->matterSideOnRightSurface_;
  startParam_ = other->startParam_;
  endParam_ = other->endParam_;
  references_ = other->references_;
  propagationBeyondExtrRibCheck_ = other->propagationBeyondExtrRibCheck_;
  tangentDesignInfo_ = other->tangentDesignInfo_;
}

VyrGeometry* VyrIntRibGeoNuplet::GetTrack(int track) {
  if (track != 0 && track != 1) throw QuillonInternalError(QuillonFault::BadSupport);
  return edgeCurve_;
}

// The track number is ignored because both tracks share the curve: setting one sets the other.
// Geometry that is not an edge curve throws and leaves the old curve in place.
void VyrIntRibGeoNuplet::SetTrack(int, VyrGeometry* geometry) {
  if (!geometry) VyrKronull();
  auto* const curve = VyrAs<VyrEdgeCurve>(geometry);
  if (!curve) throw QuillonInternalError(QuillonFault::BadSupport);
  SetEdgeCurve(curve);
}

VyrPCurve* VyrIntRibGeoNuplet::GetReference(int track) {
  if (track != 0 && track != 1) throw QuillonInternalError(QuillonFault::BadSupport);
  return references_[track];
}

void VyrIntRibGeoNuplet::SetReference(int track, VyrPCurve* pcurve) {
  if (track != 0 && track != 1) throw QuillonInternalError(QuillonFault::BadSupport);
  Store(references_[track], pcurve);
}

// Side -1 is the start and 1 the end. The pointer leads into this object, so writing through it
// changes the stored param; it is null until SetEndParam has set that side.
VyrCrvParam* VyrIntRibGeoNuplet::GetEndParam(int, int side) {
  if (side != -1 && side != 1) throw QuillonInternalError(QuillonFault::Inconsistent);
  std::optional<VyrCrvParam>& param = side == -1 ? startParam_ : endParam_;
  return param ? &*param : nullptr;
}

void VyrIntRibGeoNuplet::SetEndParam(int side, const VyrCrvParam& param) {
  if (side != -1 && side != 1) throw QuillonInternalError(QuillonFault::Inconsistent);
  (side == -1 ? startParam_ : endParam_) = param;
}

int VyrIntRibGeoNuplet::GetSide(int track) {
  if (track != 0 && track != 1) throw QuillonInternalError(QuillonFault::BadSupport);
  return track == 0 ? matterSideOnLeftSurface_ : matterSideOnRightSurface_;
}

void VyrIntRibGeoNuplet::SetGeoFactory(VyrGeoFactory* factory) {
  Store(geoFactory_, factory);
}
void VyrIntRibGeoNuplet::SetLeftSurface(VyrSurface* surface) {
  Store(leftSurface_, surface);
}
void VyrIntRibGeoNuplet::SetRightSurface(VyrSurface* surface) {
  Store(rightSurface_, surface);
}
void VyrIntRibGeoNuplet::SetEdgeCurve(VyrEdgeCurve* curve) {
  Store(edgeCurve_, curve);
}

// The orientation is 1 for the shared curve itself or one contained in the same sense, -1 for one
// in the opposite sense and 0 when not contained. A missing curve on either side throws.
bool VyrIntRibGeoNuplet::IsContaining(VyrCurve* curve, int* orientation) const {
  if (!curve || !edgeCurve_) ThrowInternalError();
  const int found = curve == edgeCurve_                      ? 1
                    : !edgeCurve_->IsContaining(curve)       ? 0
                    : edgeCurve_->GetOrientation(curve) >= 1 ? 1
                                                             : -1;
  if (orientation) *orientation = found;
  return found != 0;
}

int VyrIntRibGeoNuplet::GetRelativeOrientation(VyrEdge* edge) {
  if (VyrIsMissing({edge})) return 0;
  short onCurve = 2;
  int orientation = 0;
  if (!IsContaining(edge->GetCurve(&onCurve), &orientation)) return 0;
  // The sense of the edge on its curve and the common orientation of the tracks can cancel out: -1
  // and 1 flip the result, while -1 and -1 leave it. An edge on an unrelated curve has already
  // returned 0.
  return onCurve * GetCommonTrackOrientation() == -1 ? -orientation : orientation;
}
