/*
 * Describes a point of a nuplet by one row of a shared array, with a column for each support, plus
 * a param on the track that was set last. SetPointOnSupport fills a column from the edges around
 * the point, and the accessors read or change single entries. Points with the same array and
 * geometry can be merged into one row and ordered along a track. Supports count from 1, while
 * columns and tracks count from 0.
 */
#include "VyrPointOnNuplet.h"

#include <algorithm>

#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrIsMissing.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrTopRibGeoNuplet.h"
#include "VyrVertex.h"

namespace {

// Sense of an edge on a curve that runs along it.
int GetSenseOn(const VyrEdgeCurve& curve, const VyrEdge& edge) {
  short sense = 1;
  const VyrEdgeCurve* const own = edge.GetCurve(&sense);
  if (own == &curve || !own) return sense;
  const short relative = curve.GetOrientation(own);
  // If the first curve does not know the relation, the edge's own curve is asked. When neither
  // does, the result is 0, which SetPointOnSupport rejects as a bad orientation.
  return sense * (relative ? relative : own->GetOrientation(&curve));
}

VyrPointOnSupport Merge(const VyrPointOnSupport& own, const VyrPointOnSupport& other) {
  // The vertex decides which entry supplies the edges too, so a vertex is never paired with edges
  // of the other point. The support is filled in separately, as either entry may lack it.
  VyrPointOnSupport merged = own.vertex ? own : other;
  merged.support = own.support ? own.support : other.support;
  return merged;
}

template <class T>
int Compare(const T& a, const T& b) {
  return a < b ? -1 : b < a ? 1 : 0;
}

}  // namespace

// With no supports the other arguments are ignored and the members keep their defaults.
VyrPointOnNuplet::VyrPointOnNuplet(int nbSupports, VyrArrayOfPointOnSupport* array, int row,
                                   VyrTopRibGeoNuplet* geoNuplet) {
  if (nbSupports <= 0) return;
  nbSupports_ = nbSupports;
  array_ = array;
  row_ = row;
  geoNuplet_ = geoNuplet;
}

// At least one edge is needed. If both are given, they must run in the same sense on the curve and
// meet at one vertex. The whole entry is replaced, and the param and support index always reflect
// the latest call.
void VyrPointOnNuplet::SetPointOnSupport(VyrTopRibSupport* support, int s, VyrEdge* before, VyrEdge* after,
                                         VyrEdgeCurve* edgeCurve) {
  if (s < 1 || s > nbSupports_) throw QuillonInternalError(QuillonFault::BadPosition);
  if (!before && !after) throw QuillonInternalError(QuillonFault::BadStructure);
  if (VyrIsMissing({array_, geoNuplet_, edgeCurve})) return;

  const int senseBefore = before ? GetSenseOn(*edgeCurve, *before) : 0;
  int sense = after ? GetSenseOn(*edgeCurve, *after) : senseBefore;
  if (before && after) {
    if (sense != senseBefore) throw QuillonInternalError(QuillonFault::BadOrientation);
    if (before->GetEndVertex() != after->GetStartVertex()) throw QuillonInternalError(QuillonFault::NoLink);
  }
  // A track that runs against the curve turns the sense round: an edge of sense 1 on a track of
  // orientation -1 counts as -1.
  if (geoNuplet_->GetTrackOrientation(s - 1) == -1) sense = -sense;
  if (sense != 1 && sense != -1) throw QuillonInternalError(QuillonFault::BadOrientation);

  VyrVertex* const vertex = after ? after->GetStartVertex() : before->GetEndVertex();
  if (VyrIsMissing({vertex})) return;
  const VyrPointOnEdgeCurve* const point =
      after ? vertex->GetPointOnEdge(after, 1) : vertex->GetPointOnEdge(before, -1);
  if (VyrIsMissing({point})) return;
  point->GetCrvParamOn(edgeCurve, paramOnTrack_);
  // The edge kept is the one that follows the point along the track: after for sense 1, before for
  // -1. It is null when only the other edge was given.
  array_->At(row_, s - 1) = {vertex, nullptr, sense == 1 ? after : before, support};
  supportIndex_ = s;
}

// ---- Entries

VyrVertex* VyrPointOnNuplet::GetVertex(int s) const {
  return VyrIsMissing({array_}) ? nullptr : array_->At(row_, s - 1).vertex;
}
void VyrPointOnNuplet::SetVertex(int s, VyrVertex* vertex) {
  if (!VyrIsMissing({array_})) array_->At(row_, s - 1).vertex = vertex;
}
VyrEdge* VyrPointOnNuplet::GetEdgeToCut(int s) const {
  return VyrIsMissing({array_}) ? nullptr : array_->At(row_, s - 1).edgeToCut;
}
void VyrPointOnNuplet::SetEdgeToCut(int s, VyrEdge* edge) {
  if (!VyrIsMissing({array_})) array_->At(row_, s - 1).edgeToCut = edge;
}
VyrEdge* VyrPointOnNuplet::GetNextEdge(int s) const {
  return VyrIsMissing({array_}) ? nullptr : array_->At(row_, s - 1).nextEdge;
}
void VyrPointOnNuplet::SetNextEdge(int s, VyrEdge* edge) {
  if (!VyrIsMissing({array_})) array_->At(row_, s - 1).nextEdge = edge;
}
VyrTopRibSupport* VyrPointOnNuplet::GetSupport(int s) const {
  return VyrIsMissing({array_}) ? nullptr : array_->At(row_, s - 1).support;
}
void VyrPointOnNuplet::SetSupport(int s, VyrTopRibSupport* support) {
  if (!VyrIsMissing({array_})) array_->At(row_, s - 1).support = support;
}

// ---- Merging and order

void VyrPointOnNuplet::MergeWith(VyrPointOnNuplet& other) {
  if (array_ != other.array_) throw QuillonInternalError(QuillonFault::BadNuplet);
  if (geoNuplet_ != other.geoNuplet_) throw QuillonInternalError(QuillonFault::BadStructure);
  // The wider row already holds the extra columns, so only the common ones are merged. With 2
  // supports in row 3 and 4 in row 5, columns 0 and 1 are merged into row 5 and columns 2 and 3
  // stay. This point's values win where both have one.
  const bool isWider = other.nbSupports_ > nbSupports_;  // then its row is taken over
  const int row = isWider ? other.row_ : row_;
  for (int column = 0; column < std::min(nbSupports_, other.nbSupports_); ++column) {
    array_->At(row, column) = Merge(array_->At(row_, column), array_->At(other.row_, column));
  }
  row_ = row;
  nbSupports_ = std::max(nbSupports_, other.nbSupports_);
}

int VyrPointOnNuplet::Compare2PointOnNuplet(VyrPointOnNuplet* a, VyrPointOnNuplet* b) {
  if (VyrIsMissing({a, b})) return 0;
  VyrTopRibGeoNuplet* const geo = a->geoNuplet_;
  if (!geo || b->geoNuplet_ != geo) throw QuillonInternalError(QuillonFault::BadStructure);
  const bool isOneTrack = a->supportIndex_ == b->supportIndex_;
  const int track = isOneTrack ? a->supportIndex_ - 1 : geo->GetSuppReference();
  // Params on different tracks cannot be compared, so a point set on another track is first
  // carried over to the chosen one: their common track, or else the reference track.
  const auto getParam = [&](VyrPointOnNuplet& point) {
    VyrCrvParam param = point.paramOnTrack_;
    if (point.supportIndex_ - 1 != track)
      geo->GetPointOnTrack(point.supportIndex_ - 1, point.paramOnTrack_, track, param);
    return param;
  };
  const int order = Compare(getParam(*a), getParam(*b));
  // A reversed track turns the order round, so that points are ranked along the track and not
  // along its curve.
  return geo->GetTrackOrientation(track) == -1 ? -order : order;
}

void MergePointsIntoOne(VyrListPtrVyrPointOnNuplet& points, int first, int count) {
  if (first < 1 || count < 1 || first + count - 1 > points.Size())
    throw QuillonInternalError(QuillonFault::Inconsistent);
  // Each removal moves the next point up to first + 1, so that position is used every time. The
  // absorbed points are deleted, and pointers to them held elsewhere become invalid.
  for (int i = 1; i < count; ++i) {
    points[first]->MergeWith(*points[first + 1]);
    delete points[first + 1];
    points.RemovePosition(first + 1);
  }
}

// Gives -1, 0 or 1 by nuplet; a missing entry ranks as equal to the one it is compared with.
int CompareNupletNumberInList(VyrVertexOnNuplet* a, VyrVertexOnNuplet* b) {
  return VyrIsMissing({a, b}) ? 0 : Compare(a->nuplet, b->nuplet);
}

int CompareVertexParamValueInList(VyrVertexOnNuplet* a, VyrVertexOnNuplet* b) {
  return VyrIsMissing({a, b}) ? 0 : Compare(a->param, b->param);
}
