// The faces under a cleaned wire: maps from its edges to the edges of the wire on the shell.
#include <algorithm>
#include <cmath>

#include "CleanCurveEdgeMap.h"
#include "VyrBody.h"
#include "VyrDistanceMinPtCrv.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrPCurve.h"
#include "VyrTopDistanceTool.h"
#include "VyrVertex.h"

namespace {

// Distance between the nearest ends of two edges, 0 when they share one.
double GetDistanceOfEnds(const VyrEdge& a, const VyrEdge& b) {
  // Minus one means that no pair has been measured yet, so the first distance is taken whatever it
  // is.
  double least = -1;
  for (const VyrVertex* const one : {a.GetStartVertex(), a.GetEndVertex()}) {
    for (const VyrVertex* const other : {b.GetStartVertex(), b.GetEndVertex()}) {
      // A missing vertex or point counts like a shared end: the result is 0, and FindFalseGap then
      // reports no gap.
      if (!one || !other || !one->GetPoint() || !other->GetPoint() || one == other) return 0;
      const double distance = one->GetMathPoint().DistanceTo(other->GetMathPoint());
      if (least < 0 || distance < least) least = distance;
    }
  }
  return least;
}

}  // namespace

// Without a factory the default tolerance stands in, so the parameter comparisons below work
// before one is set.
double VyrTopDistanceTool::GetParametricTolerance() const {
  return (GetFactory() ? GetFactory()->GetTolerance() : VyrGetDefaultTolerance()).GetParametricTolerance();
}

// Only the first domain counts as the wire; domains are numbered from 1. Null without a body,
// which FindCorrespondingMap takes as nothing found.
VyrDomain* VyrTopDistanceTool::GetWire3D() const {
  return body3D_ ? body3D_->GetDomain(1) : nullptr;
}

// Takes over the maps: each goes into a shared pointer of its own, so the caller must not delete
// them or pass the same one twice. A null array or a count of 0 leaves the tool without maps.
void VyrTopDistanceTool::SetEdgeMaps(const int& count, CleanCurveEdgeMap** const& maps) {
  std::vector<std::shared_ptr<const CleanCurveEdgeMap>> taken;
  for (int i = 0; maps && i < count; ++i) {
    // Missing entries are left out, so the indices used from here on are those in edgeMaps_ and
    // may differ from those in the array passed in.
    if (!VyrIsMissing({maps[i]})) taken.emplace_back(maps[i]);
  }
  edgeMaps_ = std::move(taken);
  // The index by 3D edge holds positions in edgeMaps_ and has to be rebuilt whenever that list
  // changes. Positions under one edge come in ascending order, which is the order in which
  // FindSupportFaces collects the faces.
  mapsOfEdge_.clear();
  for (std::size_t i = 0; i < edgeMaps_.size(); ++i) {
    mapsOfEdge_[edgeMaps_[i]->GetEdge3D(nullptr)].push_back(static_cast<int>(i));
  }
  UpdateComputationType();
}

void VyrTopDistanceTool::SetBody3D(VyrBody* wire, unsigned char) {
  // The body is stored as a plain pointer and the computation type is brought up to date before
  // topData_ is looked at, so both have happened even when that is missing.
  body3D_ = wire;
  UpdateComputationType();
  if (!topData_) VyrKronull();
}

// Gives the index of the first map whose edge is in the wire, whose curve is the given one or has
// it as a member, and whose limits hold the parameter; -1 when there is none. The optional
// orientation is that of the curve against the edge, and stays 2 when nothing is found.
int VyrTopDistanceTool::FindCorrespondingMap(VyrCurve* curve, const VyrCrvParam& parameter, short* orientation) const {
  if (orientation) *orientation = 2;
  const VyrDomain* const wire = GetWire3D();
  if (!curve || !wire) return -1;
  const double tolerance = GetParametricTolerance();
  for (size_t i = 0; i < edgeMaps_.size(); ++i) {
    VyrCrvLimits limits;
    VyrEdge* const edge = edgeMaps_[i]->GetEdge3D(&limits);
    if (!edge || !wire->GetPosition(edge)) continue;
    short sense = 1;
    VyrEdgeCurve* const edgeCurve = edge->GetCurve(&sense);
    if (!edgeCurve) continue;
    if (curve != edgeCurve) {
      // Zero means that the curve does not belong to this edge curve. Otherwise the two senses
      // multiply: an edge against its edge curve (-1) with a member against it too (-1) gives 1.
      // The limits are converted because the parameter is one on the member.
      const short member = edgeCurve->GetOrientation(curve);
      if (!member) continue;
      sense *= member;
      limits = edgeCurve->ConvertLimits(limits, curve);
    }
    // The limits are widened by the tolerance, so where two maps meet both hold the parameter, and
    // the earlier one wins.
    if (!limits.IsContaining(VyrCrvParam(parameter.GetParam(), curve), tolerance)) continue;
    if (orientation) *orientation = sense;
    return static_cast<int>(i);
  }
  return -1;
}

// Multiplies the sense of the edge in the wire by that of the curve on the edge, so -1 and -1 give
// 1; 2 says that no map fits. A map that was found has its edge in the wire, hence the wire needs
// no second check.
short VyrTopDistanceTool::GetCurve3DOrientation(VyrCurve* curve, const VyrCrvParam& parameter) {
  short sense;
  const int i = FindCorrespondingMap(curve, parameter, &sense);
  if (i < 0) return 2;
  short inWire = 2;
  GetWire3D()->GetPosition(edgeMaps_[i]->GetEdge3D(nullptr), &inWire);
  return inWire * sense;
}

VyrEdgeCurve* VyrTopDistanceTool::GetMaps2DCurve(VyrCurve* curve, VyrCrvParam& parameter) {
  if (VyrIsMissing({curve})) return nullptr;
  const int i = FindCorrespondingMap(curve, parameter);
  return i >= 0 && edgeMaps_[i]->GetEdge2D() ? edgeMaps_[i]->GetEdge2D()->GetCurve() : nullptr;
}

// Callers read both lists with one index, so lists of different length are emptied and refused.
// Two empty lists pass as true, and a caller that needs a face must check the size itself.
bool VyrTopDistanceTool::GetFaces(const CleanCurveEdgeMap& map, VyrListPtrVyrCell& faces, VyrRawCollint& orientations) {
  orientations = map.GetFaces(faces);
  if (faces.Size() == orientations.Size()) return true;
  faces.RemoveAll();
  orientations.RemoveAll();
  return false;
}

// Goes from the point to the nearest place on the edge's curve, from there to the curve's image on
// the face, and on to the surface parameter. Needs a cell that is a face. On false the foot may be
// partly filled and must not be read.
bool VyrTopDistanceTool::FindFoot(const VyrMathPoint& point, VyrEdge* edge, VyrCell* face, bool isLimited,
                                  Foot& foot) const {
  VyrEdgeCurve* const curve = edge ? edge->GetCurve() : nullptr;
  if (VyrIsMissing({curve, face})) return false;
  foot.curve = curve->GetPCurve(static_cast<VyrFace*>(face)->GetSurface());
  if (VyrIsMissing({foot.curve})) return false;
  // Limited, the search stays within the edge; otherwise it runs over the whole curve, and the
  // foot may lie beyond the ends of the edge.
  const std::unique_ptr<VyrDistanceMinPtCrv> distance(VyrCreateDistanceMinLim(
      GetFactory(), GetSoftwareConfiguration(), point, curve, isLimited ? edge->GetLimits() : curve->GetLimits()));
  if (VyrIsMissing({distance.get()}) || !distance->HasSolution()) return false;
  foot.onCurve = curve->ConvertParam(distance->GetCurveParam(), foot.curve);
  foot.onSurface = foot.curve->EvalSurParam(foot.onCurve);
  return true;
}

void VyrTopDistanceTool::FindSupportFaces(VyrCurve* curve, const VyrCrvParam& parameter, VyrListPtrVyrCell& faces,
                                          VyrRawCollint& orientations, VyrListPtrVyrSurParam* onSurfaces) {
  faces.RemoveAll();
  orientations.RemoveAll();
  if (onSurfaces) onSurfaces->RemoveAll();
  const int i = FindCorrespondingMap(curve, parameter);
  // Without a list for the surface parameters the faces of the map are returned as they are. With
  // one, only faces on which a foot is found remain, and the three lists keep the same order and
  // length.
  if (i < 0 || !GetFaces(*edgeMaps_[i], faces, orientations) || !onSurfaces) return;

  const bool isLimited = VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Parallel_UsefullLimitsOnDistMin);
  const VyrMathPoint point = curve->EvalPoint(parameter);
  // The parameters are held here until every face is done, so that an error on the way frees them
  // and leaves onSurfaces empty.
  std::vector<std::unique_ptr<VyrSurParam>> found;
  VyrListPtrVyrCell kept;
  VyrRawCollint keptOrientations;
  try {
    for (int k = 1; k <= faces.Size(); ++k) {
      Foot foot;
      if (!FindFoot(point, edgeMaps_[i]->GetEdge2D(), faces[k], isLimited, foot)) continue;
      kept.Append(faces[k]);
      keptOrientations.Append(orientations[k]);
      found.push_back(std::make_unique<VyrSurParam>(foot.onSurface));
    }
  } catch (const VyrError&) {
    // After an error no half-finished answer is left: the caller gets empty lists along with the
    // exception.
    faces.RemoveAll();
    orientations.RemoveAll();
    throw;
  }
  // Replaced only now, since the loop reads the faces and orientations that it filters.
  faces = kept;
  orientations = keptOrientations;
  for (std::unique_ptr<VyrSurParam>& place : found) onSurfaces->Append(place.release());
}

void VyrTopDistanceTool::FindSupportFaces(VyrEdge* edge, VyrListPtrVyrCell& faces, VyrRawCollint& orientations) {
  faces.RemoveAll();
  orientations.RemoveAll();
  const auto own = mapsOfEdge_.find(edge);
  if (own == mapsOfEdge_.end()) return;
  // An edge may be split over several maps; their faces are strung together in map order, and a
  // face under two of them appears twice.
  for (const int i : own->second) {
    if (!faces.Size()) {  // mostly the only one
      GetFaces(*edgeMaps_[i], faces, orientations);
      continue;
    }
    VyrListPtrVyrCell some;
    VyrRawCollint senses;
    if (!GetFaces(*edgeMaps_[i], some, senses)) continue;
    faces.Append(some);
    orientations.Append(senses);
  }
}

void VyrTopDistanceTool::AdvancedFindSupportFaces(VyrEdge* edge, VyrBody*, VyrListPtrVyrCell& faces,
                                                  VyrRawCollint& orientations) {
  FindSupportFaces(edge, faces, orientations);
}

// For callers that need neither the edge curve nor the orientation; both are worked out and
// dropped.
int VyrTopDistanceTool::ProjectOnOriginalSurface(VyrCurve* curve, VyrCrvParam& parameter, VyrSurface*& surface,
                                                 VyrPCurve*& pCurve, VyrCrvParam& onPCurve, VyrSurParam& onSurface) {
  VyrEdgeCurve* edgeCurve = nullptr;
  int orientation = 0;
  return ProjectOnOriginalSurface(curve, parameter, surface, pCurve, onPCurve, onSurface, edgeCurve, orientation);
}

int VyrTopDistanceTool::ProjectOnOriginalSurface(VyrCurve* curve, VyrCrvParam& parameter, VyrSurface*& surface,
                                                 VyrPCurve*& pCurve, VyrCrvParam& onPCurve, VyrSurParam& onSurface,
                                                 VyrEdgeCurve*& edgeCurve, int& orientation) {
  const int i = FindCorrespondingMap(curve, parameter);
  // The outputs are written only after the last check, so with a result of 0 they keep what the
  // caller had in them.
  if (i < 0) return 0;
  VyrListPtrVyrCell faces;
  VyrRawCollint orientations;
  // Between two faces there is no telling which one is meant.
  if (!GetFaces(*edgeMaps_[i], faces, orientations) || faces.Size() != 1) return 0;
  const bool isLimited = VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Parallel_ProjectOnOriginalSurface);
  VyrEdge* const edge = edgeMaps_[i]->GetEdge2D();
  Foot foot;
  if (!FindFoot(curve->EvalPoint(parameter), edge, faces[1], isLimited, foot)) return 0;
  surface = static_cast<VyrFace*>(faces[1])->GetSurface();
  pCurve = foot.curve;
  onPCurve = foot.onCurve;
  onSurface = foot.onSurface;
  edgeCurve = edge->GetCurve();
  orientation = orientations[1];
  return 1;
}

// Moves the outer limits of an edge's maps to the given ones and leaves the joints between the
// maps alone. Edge and position of each map stay, so mapsOfEdge_ remains valid.
void VyrTopDistanceTool::ExpandMaps(VyrEdge* edge, const VyrCrvLimits& limits) {
  if (!edge || limits.GetState()) return;
  std::shared_ptr<const CleanCurveEdgeMap>*first = nullptr, *last = nullptr;
  VyrCrvLimits firstLimits, lastLimits;
  for (std::shared_ptr<const CleanCurveEdgeMap>& map : edgeMaps_) {
    VyrCrvLimits present;
    if (map->GetEdge3D(&present) != edge) continue;
    if (!first || present.GetLow() <= firstLimits.GetLow()) first = &map, firstLimits = present;
    if (!last || present.GetHigh() >= lastLimits.GetHigh()) last = &map, lastLimits = present;
  }
  if (!first) return;
  const auto replace = [edge](std::shared_ptr<const CleanCurveEdgeMap>& map, const VyrCrvLimits& wanted) {
    // The maps are shared as const, so a changed copy takes the place of the old one and other
    // holders do not see it change.
    auto changed = std::make_shared<CleanCurveEdgeMap>(*map);
    changed->SetEdge3D(edge, wanted);
    map = std::move(changed);
  };
  // A single map takes both limits at once. With maps over 0 to 4 and 4 to 10 and wanted limits -1
  // to 12, the two calls below give -1 to 4 and 4 to 12.
  if (first == last) return replace(*first, limits);
  replace(*first, {limits.GetLow(), firstLimits.GetHigh()});
  replace(*last, {lastLimits.GetLow(), limits.GetHigh()});
}

int VyrTopDistanceTool::IsInGap(VyrEdgeCurve* curve, const VyrCrvParam& parameter, VyrSurParam& before,
                                VyrSurParam& after, VyrListPtrVyrCell& facesBefore, VyrListPtrVyrCell& facesAfter,
                                int& side) {
  const int i = FindCorrespondingMap(curve, parameter);
  // Only a map with a previous edge counts as one in a gap, and it needs a map before it in the
  // list. On 0 the outputs are left untouched.
  if (i < 1 || !edgeMaps_[i]->GetPrevEdge()) return 0;
  const CleanCurveEdgeMap& here = *edgeMaps_[i];
  // When the map before has a previous edge too, it is skipped: for map 3 with such a map 2, the
  // faces before come from map 1.
  const CleanCurveEdgeMap& previous = *edgeMaps_[edgeMaps_[i - 1]->GetPrevEdge() && i > 1 ? i - 2 : i - 1];
  VyrCrvLimits limits;
  VyrEdgeCurve* const curve3D = here.GetEdge3D(&limits)->GetCurve();
  VyrListPtrVyrCell faces[2];
  previous.GetFaces(faces[0]);
  here.GetFaces(faces[1]);
  Foot feet[2];
  // The low end is sought on the edge before the gap and the high end on the map's own edge, each
  // on the first face and over the whole curve, as the ends may lie beyond those edges.
  if (!FindFoot(curve3D->EvalPoint(limits.GetLow()), previous.GetEdge2D(), faces[0][1], false, feet[0]) ||
      !FindFoot(curve3D->EvalPoint(limits.GetHigh()), here.GetEdge2D(), faces[1][1], false, feet[1]))
    return 0;
  before = feet[0].onSurface;
  after = feet[1].onSurface;
  facesBefore = faces[0];
  facesAfter = faces[1];
  const double at = curve == curve3D ? parameter.GetParam() : curve3D->ReadParam(parameter);
  const double tolerance = GetParametricTolerance();
  // The side is set only at an end, 1 for the low and 2 for the high one; in between it keeps the
  // caller's value. If both ends are within tolerance, 2 wins.
  if (std::abs(limits.GetLow().GetParam() - at) <= tolerance) side = 1;
  if (std::abs(limits.GetHigh().GetParam() - at) <= tolerance) side = 2;
  return 1;
}

double VyrTopDistanceTool::FindFalseGap(VyrGeoFactory*, VyrTopData*, VyrEdgeCurve* curve, VyrCrvParam& parameter,
                                        VyrCrvParam& towards) {
  const int i = FindCorrespondingMap(curve, parameter), last = static_cast<int>(edgeMaps_.size()) - 1;
  if (i < 0 || last < 1) return 0;
  VyrCrvLimits limits;
  VyrEdge* const edge3D = edgeMaps_[i]->GetEdge3D(&limits);
  const double at = towards.GetParam();
  // The neighbour is chosen on the side that towards is nearer to: with limits 0 to 10 and towards
  // at 2, 8 is more than 2, so it is the map before. The first and the last map have only one
  // neighbour, whatever the side.
  const bool isNearLow = std::abs(limits.GetHigh().GetParam() - at) > std::abs(at - limits.GetLow().GetParam());
  const CleanCurveEdgeMap& next = *edgeMaps_[i == 0 ? 1 : i == last || isNearLow ? i - 1 : i + 1];
  const VyrEdge *const edge2D = edgeMaps_[i]->GetEdge2D(), *const next2D = next.GetEdge2D();
  // Maps that share a 2D or a 3D edge have no gap between them.
  if (!edge2D || !next2D || edge2D == next2D || !next.GetEdge3D(nullptr) || next.GetEdge3D(nullptr) == edge3D) return 0;
  const double gap = GetDistanceOfEnds(*edge2D, *next2D);
  if (gap > 0.001) VyrKroOutput::GetOut() << "KPW: falseGap correction activated\n";
  return gap;
}
