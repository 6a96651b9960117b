/*
 * Moves the tracks of a nuplet from the curves of its present solution to those of another one.
 * SwitchToNewGeoNuplet builds a TrackSwitch for each distinct track edge, moves the end vertices
 * that lie inside the edge, then the edge with its own ends, and last puts the new solution in
 * place. Images records which curve or point replaced which, so that shared ones are replaced once
 * and later calls can use the same lists. With recordOnly the replacements are made and listed,
 * but edges, vertices and solution stay as they are. Two smaller methods bring solution points and
 * merged curves up to date.
 */
#include "VyrAs.h"
#include "VyrCloneManager.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrMacroPoint.h"
#include "VyrMergedCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrVertex.h"

// Tracks follow another geometric solution.

namespace {

// What took the place of what, and for which cell. The lists are the caller's, or its own when there are none.
class Images {
public:
  Images(VyrListPtrVyrGeometry* old, VyrListPtrVyrGeometry* now, VyrListPtrVyrGeometry* owners)
      : old_(old ? *old : own_[0]), now_(now ? *now : own_[1]), owners_(owners ? *owners : own_[2]) {
    // The three lists are read in parallel by position, so they come together or not at all and
    // must have equal lengths.
    const bool isWhole = (old && now && owners) || (!old && !now && !owners);
    if (!isWhole || old_.Size() != now_.Size() || old_.Size() != owners_.Size())
      throw QuillonInternalError(QuillonFault::Inconsistent);
  }

  void Add(VyrGeometry* old, VyrGeometry* now, VyrGeometry* owner) {
    old_.Append(old);
    now_.Append(now);
    owners_.Append(owner);
  }
  // Locate gives 0 for something absent, and the callers count on entry 0 reading as null.
  VyrGeometry* GetImage(VyrGeometry* old) const { return now_[old_.Locate(old)]; }
  VyrGeometry* GetOriginal(VyrGeometry* now) const { return old_[now_.Locate(now)]; }

private:
  VyrListPtrVyrGeometry own_[3];
  VyrListPtrVyrGeometry &old_, &now_, &owners_;
};

// One track edge, moved from the curve of one solution to that of another one.
class TrackSwitch {
public:
  TrackSwitch(VyrTopRibNuplet& nuplet, VyrEdge* track, VyrCurve* from, VyrCurve* to, Images& images)
      : configuration_(nuplet.GetSoftwareConfiguration()),
        factory_(nuplet.GetFactory()),
        track_(track),
        from_(from),
        to_(to),
        images_(images) {
    present_ = track->GetCurve(&sense_);
    if (!present_) throw QuillonInternalError(QuillonFault::Inconsistent);
    // A track counts as moved if its curve is the target or is listed as a replacement. Its former
    // curve is then recovered for GetPoint, and Run has nothing to do.
    isSwitched_ = present_ == to || images.GetOriginal(present_);
    VyrGeometry* const original = present_ == to ? from : images.GetOriginal(present_);
    old_ = isSwitched_ ? VyrAs<VyrEdgeCurve>(original) : present_;
    image_ = isSwitched_ ? present_ : MakeImage();
  }

  // The point on the new curve for one on the present one. A vertex that lies there already needs none.
  VyrPointOnEdgeCurve* GetNewPoint(VyrVertex* vertex, VyrPointOnEdgeCurve* point) {
    // This also passes null through, as for an edge end without a point. A point already in the
    // lists gives its earlier replacement, so a vertex met twice does not get two points.
    if (!point || point->GetEdgeCurve() == image_) return point;
    if (VyrGeometry* const known = images_.GetImage(point)) return static_cast<VyrPointOnEdgeCurve*>(known);
    VyrListPtr<VyrCurve> curves;
    VyrRawColl<VyrCrvParam> params;
    for (int i = 0; i < point->GetNbPairs(); ++i) {
      VyrCurve* curve = nullptr;
      VyrCrvParam at;
      point->GetPair(i, curve, at);
      // A pair on the old solution curve keeps its number: 0.4 there is 0.4 on the new one. A
      // curve that the image contains stays. Anything else goes through the old solution curve to
      // the new one, and from there to the image.
      if (curve == from_) {
        at = OnNewCurve(at);
        curve = to_;
      } else if (!image_->IsContaining(curve)) {
        at = image_->ConvertParam(OnNewCurve(point->GetEdgeCurve()->ConvertParam(at, from_)), image_);
        curve = image_;
      }
      // Several old curves can end up as the same new one. The parameter is added just when the
      // curve is, which keeps both lists in step.
      if (curves.AppendIfAbsent(curve)) params.Append(at);
    }
    VyrPointOnEdgeCurve* const made =
        factory_->CreatePointOnEdgeCurve(image_, curves.Size(), &*curves.begin(), &*params.begin());
    if (!made) throw QuillonInternalError(QuillonFault::Inconsistent);
    images_.Add(point, made, vertex);
    return made;
  }

  // Of a vertex that lies on the track without ending it.
  VyrPointOnEdgeCurve* GetPoint(VyrVertex* vertex) const {
    if (VyrPointOnEdgeCurve* const point = vertex->GetPointOnEdge(track_)) return point;
    // When the edge has already moved, the vertex may still have its point on the former curve, so
    // that one is looked up.
    auto* const points = VyrAs<VyrMacroPoint>(vertex->GetPoint());
    auto* const point = VyrAs<VyrPointOnEdgeCurve>(old_ && points ? points->GetPointOn(old_) : nullptr);
    if (!point) throw QuillonInternalError(QuillonFault::Inconsistent);
    return point;
  }

  void Run(bool recordOnly) {
    if (isSwitched_) return;
    VyrVertex* vertices[2];
    VyrPointOnEdgeCurve* points[2];
    track_->GetVertices(vertices[0], vertices[1]);
    track_->GetEndPoints(points[0], points[1]);
    // New points are joined to the vertices before the edge takes its new curve, whose ends they
    // will be.
    for (const int k : {0, 1}) {
      points[k] = GetNewPoint(vertices[k], points[k]);
      if (!recordOnly && vertices[k] && points[k]) vertices[k]->JoinPoint(points[k]);
    }
    if (!recordOnly) track_->SetCurve(image_, sense_, points[0], points[1]);
  }

private:
  // Both solutions have the same parameters.
  VyrCrvParam OnNewCurve(const VyrCrvParam& at) const { return {at.GetParam(), to_}; }

  VyrEdgeCurve* MakeImage() const {
    // An edge lying directly on the solution curve takes the new curve itself, with no entry in
    // the lists.
    if (present_ == from_) {
      if (auto* const curve = VyrAs<VyrEdgeCurve>(to_)) return curve;
      throw QuillonInternalError(QuillonFault::Inconsistent);
    }
    if (VyrGeometry* const known = images_.GetImage(present_)) return static_cast<VyrEdgeCurve*>(known);
    const bool usesConfiguration =
        VyrIsAtLevel(configuration_, VyrKroVersionLevel_AllKro_DeploySoftwareConfigurationV2);
    VyrCloneManager clone(factory_, 1, usesConfiguration ? configuration_ : nullptr);
    clone.SetNoCheckInAdd();
    // The new solution curve is set as the image of the old one beforehand. The copy of the
    // present curve is thus built on the new solution instead of on a copy of the old one.
    clone.Add(from_, to_);
    clone.Add(present_);
    clone.Run();
    auto* const made = static_cast<VyrEdgeCurve*>(clone.ReadImage(present_));
    if (!made) throw QuillonInternalError(QuillonFault::Inconsistent);
    images_.Add(present_, made, track_);
    return made;
  }

  VyrSoftwareConfiguration* configuration_;
  VyrGeoFactory* factory_;
  VyrEdge* track_;
  VyrCurve *from_, *to_;
  Images& images_;
  VyrEdgeCurve *present_ = nullptr, *old_ = nullptr, *image_ = nullptr;
  short sense_ = 1;
  bool isSwitched_ = false;
};

}  // namespace

void VyrTopRibNuplet::SwitchToNewGeoNuplet(VyrTopRibGeoNuplet* geoNuplet, VyrListPtrVyrGeometry* old1,
                                           VyrListPtrVyrGeometry* new1, VyrListPtrVyrGeometry* owners1,
                                           VyrListPtrVyrGeometry* old2, VyrListPtrVyrGeometry* new2,
                                           VyrListPtrVyrGeometry* owners2, bool recordOnly) {
  if (recordOnly && (!old1 || !old2)) throw QuillonInternalError(QuillonFault::Inconsistent);
  // Points are found by themselves, so the second lists, for curves that are closed, stay as they are.
  Images images(old1, new1, owners1);
  const Images unused(old2, new2, owners2);
  if (VyrIsMissing({geoNuplet})) return;
  VyrTopRibGeoNuplet* const present = GetGeoNuplet();
  VyrListPtrVyrCell done;
  for (int i = 1; i <= GetDimension(); ++i) {
    VyrCell* const track = GetTrack(i);
    // A track shared by several supports is handled at the first of them.
    if (!track || !done.AppendIfAbsent(track) || track->GetDimension() != 1) continue;
    VyrCurve* const from = ConvertToCurve(present->GetTrack(i - 1));
    VyrCurve* const to = ConvertToCurve(geoNuplet->GetTrack(i - 1));
    if (!(GetMacroTool()->GetSupportType(i) & 1) || !from || !to || from == to) continue;
    TrackSwitch edge(*this, static_cast<VyrEdge*>(track), from, to, images);
    for (const int side : {-1, 1}) {
      unsigned char isBounding = true;
      VyrVertex* const end = GetEndVertex(side, i, &isBounding);
      // Vertices that bound the edge are left to Run, which moves the edge's two ends.
      if (!end || isBounding) continue;
      VyrPointOnEdgeCurve* const point = edge.GetNewPoint(end, edge.GetPoint(end));
      if (!recordOnly) end->JoinPoint(point);
    }
    edge.Run(recordOnly);
  }
  if (recordOnly) return;
  // Keeps the new solution referenced while the present one is let go, which matters if they are
  // the same object.
  const VyrRef<VyrTopRibGeoNuplet> held(geoNuplet);
  UnsetGeoNuplet();
  SetGeoNuplet(geoNuplet);
}

void VyrTopRibNuplet::UpdateGeoNupletOnEndVertex(int support) {
  VyrTopRibGeoNuplet* const solution = ReadGeoNuplet();
  if (!solution || solution->GetTrackDimension(support - 1) != 0) return;
  VyrCell* const track = GetTrack(support);
  if (!track || track->GetDimension() != 0) throw QuillonInternalError(QuillonFault::NoGeometry);
  VyrPoint* const point = static_cast<VyrVertex*>(track)->GetPoint();
  // The vertex is the master here: its point replaces the one in the solution, but a solution
  // track that is a point must have a vertex as its cell.
  if (point != solution->GetTrack(support - 1)) solution->SetTrack(support - 1, point);
}

bool VyrTopRibNuplet::UpdateMergedCurves() {
  VyrTopRibGeoNuplet* const solution = GetGeoNuplet();
  const int count = IsSingleTrack() ? 1 : GetDimension();
  for (int i = 1; i <= count; ++i) {
    VyrCell* const track = GetTrack(i);
    if (!track || track->GetDimension() != 1) continue;
    VyrEdgeCurve* const curve = static_cast<VyrEdge*>(track)->GetCurve();
    // A curve that belongs to the solution itself is left alone; a merged curve laid over it has
    // to be updated. With a single track the first support stands for them all.
    if (curve && curve != solution->GetTrack(i - 1) && curve->IsATypeOf(VyrMergedCurve::kTypeId)) curve->Update();
  }
  return true;
}
