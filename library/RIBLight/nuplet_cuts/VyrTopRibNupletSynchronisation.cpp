/*
 * Cuts all tracks of a nuplet at the same places and makes one nuplet of each common piece.
 * CreatePointsOnNuplet turns the cuts of one support into points, SynchronizeCutsOnAllTracks sorts
 * and merges these and cuts the tracks that lack a vertex there, and CreateResultingNuplets builds
 * the nuplets, so they run in this order. They share the lists of cells, types and faces, one for
 * each support from 0 with pieces counted from 1, and the point list, which owns its points by raw
 * pointer. SelectIncludedPointUsingReport stands apart and settles ambiguous places on several
 * tracks.
 */
#include <memory>
#include <optional>

#include "RibCodes.h"
#include "RibDebugDisplay.h"
#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroActivateDebug.h"
#include "VyrLine.h"
#include "VyrMacroPoint.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrPointOnNuplet.h"
#include "VyrScratch.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibTool.h"
#include "VyrVertex.h"

// The tracks of a nuplet, each cut by its own support, are cut at one another's places too. Then each common piece
// becomes a nuplet.

namespace {

// Pieces of the track of one support.
struct TrackCuts {
  VyrListPtrVyrCell& cells;
  VyrRawCollint& solTypes;
  VyrListPtrVyrCell& faces;  // empty, or one for each piece

  // One more piece after this one, with its type and face.
  void Repeat(int position, VyrCell* piece) {
    // With cells A, B of types 1, 2, repeating position 1 with C gives A, C, B and 1, 1, 2. All
    // lists must grow together, because later steps read them by the same position.
    cells.Insert(position + 1, piece);
    solTypes.Insert(position + 1, solTypes[position]);
    if (faces.Size()) faces.Insert(position + 1, faces[position]);
  }
};

// The outer points are common to all tracks. Where they meet, the one on the reference track stays.
void PutOuterPoint(VyrListPtrVyrPointOnNuplet& points, int& position, std::unique_ptr<VyrPointOnNuplet> point,
                   int reference) {
  if (!position) {
    points.Append(point.release());
    position = points.Size();
    return;
  }
  VyrPointOnNuplet* const present = points[position];
  // Support indices start at 1, the reference at 0. Whichever point goes is merged into the other
  // first, and the list entry keeps its position because firstPosition and lastPosition refer to
  // it.
  if (present->GetSupportIndex() - 1 == reference) {
    present->MergeWith(*point);
    return;
  }
  point->MergeWith(*present);
  delete present;
  points[position] = point.release();
}

// The edge of the track that follows a vertex in the sense of the solution.
VyrEdge* FindEdgeAfter(VyrTopRibNuplet& nuplet, VyrVertex* vertex, const VyrListPtrVyrCell& cutCells) {
  const short orientation = nuplet.GetGeoNuplet()->GetCommonTrackOrientation();
  if (orientation != 1 && orientation != -1) throw QuillonInternalError(QuillonFault::BadOrientation);
  // From this level on, the pieces of the track are searched first, and two different edges that
  // leave the vertex are an error. The same edge listed twice is fine, as happens when a cut left
  // it whole.
  if (VyrIsAtLevel(nuplet.GetSoftwareConfiguration(), VyrKroVersionLevel_Fillet_R17SP3)) {
    VyrEdge* found = nullptr;
    for (VyrCell* const cell : cutCells) {
      auto* const edge = VyrAs<VyrEdge>(cell);
      if (!edge || edge == found) continue;
      if ((orientation == 1 ? edge->GetStartVertex() : edge->GetEndVertex()) != vertex) continue;
      if (found) throw QuillonInternalError(QuillonFault::NotUnique);
      found = edge;
    }
    if (found) return found;
  }
  VyrListPtrVyrCell bounded;
  TopologicalBasic::GetBoundedCellsOnSide(vertex, static_cast<short>(-orientation), nuplet.GetCreationBody(), bounded);
  // The vertex may also bound edges that are no part of this track; the cut cells sort them out.
  // Exactly one must remain.
  if (bounded.Size() > 1) bounded.Intersection(cutCells, bounded);
  auto* const edge = VyrAs<VyrEdge>(bounded[1]);
  if (bounded.Size() != 1 || !edge) throw QuillonInternalError(QuillonFault::NotUnique);
  return edge;
}

// The part of the track in which a point lies that has no vertex there yet. Points before it are complete.
VyrEdge* FindEdgeToCut(VyrTopRibNuplet& nuplet, const VyrListPtrVyrPointOnNuplet& points, int position, int s,
                       const VyrListPtrVyrCell& cutCells) {
  // Walks back to the nearest earlier point that has a vertex on this track. The edge remembered
  // there is the one to cut; if there is none, it is searched from the vertex.
  for (int i = position - 1; i >= 1; --i) {
    VyrPointOnNuplet& before = *points[i];
    VyrEdge* edge = before.GetEdgeToCut(s);
    if (!edge) {
      edge = before.GetNextEdge(s);
      // The next edge is used up once, since after the cut it may no longer be the piece that
      // follows this point.
      before.SetNextEdge(s, nullptr);
    }
    VyrVertex* const vertex = before.GetVertex(s);
    if (vertex) return edge ? edge : FindEdgeAfter(nuplet, vertex, cutCells);
  }
  throw QuillonInternalError(QuillonFault::BadStructure);
}

// The place that another track has already, seen on the curve of this one.
VyrPointOnEdgeCurve* FindKnownPoint(VyrTopRibNuplet& nuplet, const VyrPointOnNuplet& point, int s,
                                    const VyrEdgeCurve* curve) {
  for (int k = 1; k <= nuplet.GetDimension(); ++k) {
    // The first other track with a vertex here decides, even if that vertex has no point on this
    // curve and the result is null. No vertex at all is an error, because a point comes from a cut
    // on some track.
    const VyrVertex* const vertex = k == s ? nullptr : point.GetVertex(k);
    if (!vertex) continue;
    const auto* const place = VyrAs<VyrMacroPoint>(vertex->GetPoint());
    return place ? VyrAs<VyrPointOnEdgeCurve>(place->GetPointOn(curve)) : nullptr;
  }
  throw QuillonInternalError(QuillonFault::BadStructure);
}

VyrCrvParam Convert(const VyrCrvParam& param, VyrCurve* from, VyrEdgeCurve* to) {
  // The target curve tries first, then the source if it is an edge curve. The result can still be
  // unset, which the caller has to check.
  const VyrCrvParam converted = to->ConvertParam(param, to);
  const auto* const other = VyrAs<VyrEdgeCurve>(from);
  return converted.IsUnset() && other ? other->ConvertParam(param, to) : converted;
}

void SplitTrackAndUpdatePoint(VyrTopRibNuplet& nuplet, VyrEdge* edge, const VyrCrvParam& at, VyrPointOnNuplet& point,
                              int s, VyrEdge*& first, VyrEdge*& second) {
  VyrEdgeCurve* const curve = edge->GetCurve();
  auto* const track = VyrAs<VyrCurve>(nuplet.GetGeoNuplet()->GetTrack(s - 1));
  if (VyrIsMissing({curve, track})) return;
  VyrCrvParam param = curve == track ? at : Convert(at, track, curve);

  VyrPointOnEdgeCurve* extra = FindKnownPoint(nuplet, point, s, curve);
  VyrScratch<VyrPointOnEdgeCurve> made(nuplet.GetFactory(), nullptr);
  const auto* const support = VyrAs<VyrEdge>(nuplet.GetSupp(s)->GetSuppCell());
  // Without a point known from another track, an edge support gives one on its own curve, so that
  // the new vertex lies on the support as well.
  if (!extra && support) {
    VyrEdgeCurve* const supportCurve = support->GetCurve();
    const VyrCrvParam onSupport = Convert(param, curve, supportCurve);
    if (!onSupport.IsUnset()) {
      made.Replace(nuplet.GetFactory()->CreatePointOnEdgeCurve(supportCurve, supportCurve, onSupport));
    }
    extra = made.Get();
  }
  VyrVertex* vertex = nullptr;
  nuplet.SplitTrackEdge(edge, param, vertex, first, second, extra);
  if (!VyrIsAtLevel(nuplet.GetSoftwareConfiguration(), VyrKroVersionLevel_Fillet_R20SP6)) made.Keep();
  point.SetVertex(s, vertex);
  // An edge that is still whole is remembered, so the next point on the same piece gets it back
  // from FindEdgeToCut without a search.
  point.SetEdgeToCut(s, first == edge && second == edge ? edge : nullptr);
}

// Lines between a point and its place on another track.
void ShowPlaces(VyrTopRibNuplet& nuplet, const VyrPointOnNuplet& point, int s, VyrCrvParam& at,
                VyrListPtrVyrGeometry& shown) {
  VyrCrvParam own;
  point.GetCrvParamOnTrack(own);
  VyrMathPoint from, to;
  nuplet.EvalOnNuplet(point.GetSupportIndex(), own, &from, nullptr, nullptr, nullptr, nullptr);
  nuplet.EvalOnNuplet(s, at, &to, nullptr, nullptr, nullptr, nullptr);
  // Places that coincide within the resolution give no line, as there would be no length to draw.
  if (from.DistanceTo(to) <= nuplet.GetFactory()->GetResolution()) return;
  VyrGeometry* const line = nuplet.GetFactory()->CreateLine(from, from + (to - from) * 0.95);
  ShowGeometry(line, 15, 15, 0);
  shown.Append(line);
}

}  // namespace

// ---- Points

void VyrTopRibNuplet::CreatePointsOnNuplet(VyrTopRibSupport* support, const VyrListPtrVyrCell& cutCells,
                                           VyrListPtrVyrPointOnNuplet& points, VyrArrayOfPointOnSupport& array,
                                           int& firstPosition, int& lastPosition) {
  if (!geoNuplet_) throw QuillonInternalError(QuillonFault::NoSolution);
  const int s = GetSuppIndex(support);
  if (VyrIsMissing({s ? support : nullptr}) || geoNuplet_->GetTrackDimension(s - 1) != 1) return;
  auto* const curve = VyrAs<VyrEdgeCurve>(geoNuplet_->GetTrack(s - 1));
  const int count = cutCells.Size(), reference = geoNuplet_->GetSuppReference();
  int row = array.GetNbRows();
  array.Reserve(count + 1);
  // Rows continue after those of earlier supports, as the array is shared by all of them. Three
  // pieces take four rows, one for each point.
  array.SetNbRows(row + count + 1);
  for (int j = 0; j <= count; ++j) {
    auto* const before = VyrAs<VyrEdge>(j ? cutCells[j] : nullptr);
    auto* const after = VyrAs<VyrEdge>(j < count ? cutCells[j + 1] : nullptr);
    auto point = std::make_unique<VyrPointOnNuplet>(GetDimension(), &array, row++, geoNuplet_.get());
    point->SetPointOnSupport(support, s, before, after, curve);
    // The first and last points merge with those of the other supports. Inner points are simply
    // appended, so with several supports the list is out of order until it is sorted.
    if (j == 0 || j == count) {
      PutOuterPoint(points, j ? lastPosition : firstPosition, std::move(point), reference);
    } else {
      points.Append(point.release());
    }
  }
}

void VyrTopRibNuplet::MergeAllIdenticalPointsOnNuplet(VyrListPtrVyrPointOnNuplet& points) {
  int curves = 0;
  for (int track = 0; track < GetDimension(); ++track) curves += GetGeoNuplet()->GetTrackDimension(track) == 1;
  // Points can coincide only between two tracks that are curves, and there must be an inner point
  // besides the two outer ones.
  if (curves < 2 || points.Size() < 3) return;
  std::vector<VyrCrvParam> params;
  std::vector<int> tracks;
  VyrListPtrVyrVertex vertices;
  for (int i = 2; i < points.Size(); ++i) {
    const VyrPointOnNuplet& point = *points[i];
    const int s = point.GetSupportIndex();
    // A point that belongs to no single support goes in with track -1 and no vertex, so that the
    // four lists stay aligned.
    const bool isPlaced = s >= 1 && s <= point.GetNumberOfSupports();
    point.GetCrvParamOnTrack(params.emplace_back());
    tracks.push_back(isPlaced ? s - 1 : -1);
    vertices.Append(isPlaced ? point.GetVertex(s) : nullptr);
  }
  int gone = 0;
  for (const auto& same :
       geoNuplet_->AnalyzeParams(GetCreationBody(), GetSoftwareConfiguration(), params, vertices, tracks)) {
    // Entry 0 stands for point 2, and earlier merges have moved the rest down. A group 1 to 2
    // starts at position 3 and removes one point; a later group starting at 4 is then found at 4 +
    // 2 - 1 = 5. This needs the groups in rising order.
    const int position = same.first + 2 - gone;
    points[position]->SetCrvParamOnTrack(same.middle);
    MergePointsIntoOne(points, position, same.last - same.first + 1);
    gone += same.last - same.first;
  }
}

void VyrTopRibNuplet::SynchronizeCutsOnAllTracks(std::vector<VyrListPtrVyrCell>& cutCells,
                                                 std::vector<VyrRawCollint>& solTypes,
                                                 std::vector<VyrListPtrVyrCell>& faces,
                                                 VyrListPtrVyrPointOnNuplet& points) {
  // Sorting has to come first, because merging joins neighbours and the search for an edge walks
  // back through the list.
  points.QuickSort(VyrPointOnNuplet::Compare2PointOnNuplet);
  MergeAllIdenticalPointsOnNuplet(points);
  VyrKroActivateDebug* const debug = GetTopRibDebug(kSynchroniseDebug);
  // The outer points are left out, since the tracks already end there. Going upwards makes sure
  // that the points before this one have their vertices when FindEdgeToCut needs them.
  for (int i = 2; i < points.Size(); ++i) {
    VyrPointOnNuplet& point = *points[i];
    for (int s = 1; s <= point.GetNumberOfSupports(); ++s) {
      if (point.GetVertex(s)) continue;
      TrackCuts cuts{cutCells[s - 1], solTypes[s - 1], faces[s - 1]};
      const int last = cuts.cells.Size();
      // A track that is a vertex cannot be cut, so its last cell is repeated to keep the number of
      // pieces equal: with two inner points V becomes V, V, V.
      if (GetGeoNuplet()->GetTrackDimension(s - 1) != 1) {
        if (!last) throw QuillonInternalError(QuillonFault::BadPosition);
        cuts.Repeat(last, cuts.cells[last]);
        continue;
      }
      VyrCrvParam own, at;
      point.GetCrvParamOnTrack(own);
      geoNuplet_->GetPointOnTrack(point.GetSupportIndex() - 1, own, s - 1, at);
      VyrEdge* const edge = FindEdgeToCut(*this, points, i, s, cuts.cells);
      if (debug) {
        ClearDebugGeometry(debugGeometries_);
        ShowPlaces(*this, point, s, at, debugGeometries_);
        VyrKroActivateDebug::CheckPoint("SynchronizeTracks");
      }
      VyrEdge *first = nullptr, *second = nullptr;
      SplitTrackAndUpdatePoint(*this, edge, at, point, s, first, second);
      // The piece is replaced by its first part and the second goes in behind it. If the cut left
      // the edge whole, the same edge is listed twice, once for each piece.
      const int position = cuts.cells.Locate(edge);
      if (!position) throw QuillonInternalError(QuillonFault::BadPosition);
      cuts.cells[position] = first;
      cuts.Repeat(position, second);
    }
  }
}

// ---- Nuplets

void VyrTopRibNuplet::CreateResultingNuplets(int direction, const std::vector<VyrListPtrVyrCell>& cutCells,
                                             const std::vector<VyrRawCollint>& solTypes,
                                             const std::vector<VyrListPtrVyrCell>& faces,
                                             VyrListPtrVyrPointOnNuplet& points, VyrListPtrVyrTopRibNuplet& nuplets) {
  if (direction != 1 && direction != -1) throw QuillonInternalError(QuillonFault::BadDirection);
  // All tracks are expected to have this number of pieces now, with one point more than pieces.
  const int count = CheckSynchronization(cutCells);
  const bool runsForward = GetGeoNuplet()->GetCommonTrackOrientation() == 1;
  const bool hasSeveralFaces = GetSplitWithMoreThanOneFace(-1);
  for (int step = 1; step <= count; ++step) {
    // Direction changes just the order in which the nuplets are made: with three pieces and -1
    // they come as 3, 2, 1.
    const int c = direction == 1 ? step : count + 1 - step;
    std::unique_ptr<VyrTopRibNuplet> nuplet(GetTool()->CreateEmptyNuplet());
    if (VyrIsMissing({nuplet.get()})) return;
    nuplet->DuplicateContents(this);
    for (int s = 1; hasSeveralFaces && s <= GetDimension(); ++s) {
      const VyrTopRibSupport& support = *GetSupp(s);
      VyrCell* const face = faces[s - 1].Size() == count ? faces[s - 1][c] : nullptr;
      // A piece on another face than the support gets a support of its own, otherwise the
      // duplicated one serves. If the geometry of that face is turned the other way, the
      // orientation is reversed to make up for it.
      if (!face || face == support.GetSuppCell()) continue;
      const bool isTurned = face->GetGeometryOrientation() != support.GetSuppCell()->GetGeometryOrientation();
      const int orientation = !isTurned ? support.GetOrientation() : support.GetOrientation() == -1 ? 1 : -1;
      nuplet->supports_[s - 1] =
          std::make_unique<VyrTopRibSupport>(face, orientation, support.GetSupportType(), VyrTopRibSupport::kOnBorder);
    }
    nuplet->SetOrientation(orientation_);
    nuplet->SetGeoNuplet(geoNuplet_.get());
    for (int s = 1; s <= GetDimension(); ++s) {
      const VyrListPtrVyrCell& cells = cutCells[s - 1];
      // A nuplet of the other orientation counts the pieces from the far end: of three, c = 1
      // takes piece 3.
      const int piece = cells.Size() == 1 ? 1 : orientation_ == 1 ? c : count + 1 - c;  // one vertex serves them all
      nuplet->AddTrack(cells[piece], s, false);
      nuplet->GetSupp(s)->SetSolType(solTypes[s - 1][piece]);
    }
    // Where a track was not divided, its ends are the vertices that the synchronisation has put there.
    for (const int side : {-1, 1}) {
      // Piece c lies between points c and c + 1 when the solution runs forward. Backwards with
      // three pieces, c = 1 starts at point 4 and ends at point 3.
      const int position = runsForward ? c + (side == 1) : count + 1 - c + (side == -1);
      const VyrPointOnNuplet* const point = position <= points.Size() ? points[position] : nullptr;
      for (int s = 1; point && s <= GetDimension(); ++s) {
        // A point with a support entry for this track came from a cut of that track, whose piece
        // already ends there.
        if (!point->GetSupport(s)) nuplet->AddEndVertex(side, point->GetVertex(s), s);
      }
    }
    nuplets.Append(nuplet.release());
  }
}

// ---- One place on all tracks

int VyrTopRibNuplet::SelectIncludedPointUsingReport(std::vector<Inclusion>& inclusions, int reference) {
  int sum = 0;
  // The sum of all counts is returned unchanged whenever the ambiguity cannot be settled, so the
  // caller still sees that there are too many places.
  for (const Inclusion& inclusion : inclusions) sum += inclusion.count;
  VyrTopRibMacroTool& macroTool = *GetMacroTool();
  for (int k = 1; k <= macroTool.GetNbGuideSupp(); ++k) {
    if (macroTool.GetPosGuide(k) == reference) return sum;
  }
  if (GetSupp(reference)->GetDimension() != 1) return sum;
  for (int i = 1; i <= GetDimension(); ++i) {
    // The reference is used when every other track has more than one candidate; a track with one
    // or none ends the attempt.
    if (i != reference && inclusions[i - 1].count <= 1) return sum;
  }
  auto* const track = VyrAs<VyrCurve>(GetGeoNuplet()->GetTrack(reference - 1));
  if (VyrIsMissing({track})) return sum;

  // Where a track closes, one point has two places, and neither can be told from the other.
  const Inclusion& known = inclusions[reference - 1];
  const double resolution = GetFactory()->GetResolution();
  const VyrCrvLimits limits = track->GetLimits();
  const VyrMathPoint start = track->EvalPoint(limits.GetLow()), end = track->EvalPoint(limits.GetHigh());
  if (start.DistanceTo(end) < resolution) {
    for (const VyrCrvParam& param : known.found) {
      const VyrMathPoint place = known.curve->EvalPoint(param);
      // Either end of the closed track counts as near within ten times the resolution, and one
      // candidate there is enough to give up.
      if (std::min(place.DistanceTo(start), place.DistanceTo(end)) < 10 * resolution) return sum;
    }
  }
  for (int i = 1; i <= GetDimension(); ++i) {
    if (i == reference) continue;
    Inclusion& inclusion = inclusions[i - 1];
    VyrCrvParam from = known.param;
    // The solution carries the reference place to the other tracks, which replaces their
    // candidates with one each. With three supports and counts 1, 2, 2 the result is 3 instead of
    // 5.
    geoNuplet_->GetPointOnTrack(reference - 1, from, i - 1, inclusion.param);
    inclusion.curve = VyrAs<VyrCurve>(geoNuplet_->GetTrack(i - 1));
    inclusion.count = 1;
  }
  return GetDimension();
}
