// The guide points of an edge, and the curve that is given for it.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "EdgeHealingTools.h"
#include "HealReasons.h"
#include "VyrAs.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrPCurve.h"
#include "VyrSurface.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealSmoothSector.h"
#include "VyrTopHealVertex.h"

void VyrTopHealEdge::Trace(const char* text) const {
  if (run_.isDebug) VyrKroOutput::GetOut() << text << static_cast<int>(GetEdge()->GetTag());
}

// ---- Guide points

void VyrTopHealEdge::SetEndSurParams(VyrTopOpVertex* vertex, std::unique_ptr<VyrTopHealEndRecord> record,
                                     bool* accepted) {
  // The vertex must be exactly one of the two ends. Equality means neither or both, so a closed
  // edge with a single vertex is refused as well.
  if (!vertex || !record || IsStartVertex(vertex) == IsEndVertex(vertex)) ThrowBadTopology();
  // The parameters in the record mean something only on the surfaces they were found on, so these
  // must still be the surfaces of the sides.
  if (!HasFaces() || record->surfaces[0] != sides_[0].surface) ThrowBadTopology();
  if (!IsFreeBorder() && record->surfaces[1] != sides_[1].surface) ThrowBadTopology();
  if (accepted) *accepted = true;
  if (run_.flexibleMode) {
    const VyrMathPoint first = record->surfaces[0]->EvalPoint(record->params[0]);
    // In flexible mode the two surface points must lie close together. A caller that passes the
    // flag learns of the refusal through it and the record is dropped; without the flag the call
    // throws.
    if (first.DistanceTo(record->surfaces[1]->EvalPoint(record->params[1])) > kWidestGuide * run_.resolution) {
      if (!accepted) ThrowBadTopology(kWideGap);
      *accepted = false;
      return;
    }
  }
  // Slot 0 is for the start vertex and slot 1 for the end; a slot that is filled cannot be filled
  // again.
  std::unique_ptr<VyrTopHealEndRecord>& place = guides_[!IsStartVertex(vertex)];
  if (place) ThrowBadTopology();
  place = std::move(record);

  VyrTopHealVertex* const end = VyrCastToHealVertex(vertex);
  // At a scar, a sharp edge without a pending face replacement has its guide aligned to the seam.
  // This works on the stored record, so it has to follow the move above.
  if (!changes_[0].replacing && !changes_[1].replacing && end && end->IsScar() && !IsSmooth()) {
    if (sides_[0].face->IsNotOfKind1()) AlignEndSurParamOnSeam(vertex, place.get(), sides_[0].face);
    if (sides_[1].face && sides_[1].face->IsNotOfKind1()) AlignEndSurParamOnSeam(vertex, place.get(), sides_[1].face);
  }
  if (run_.flexibleMode) return;
  // The length can be judged only when both ends have their guide, hence on the second successful
  // call.
  if (guides_[0] && guides_[1]) FreezeIfTooShort();
  if (run_.isDebug && end) ReportGuide(*end, *place);
}

// Sharp healing would find no curve between guide points that lie together.
void VyrTopHealEdge::FreezeIfTooShort() {
  if (IsLocallySmoothAt(ends_[0].vertex) || IsLocallySmoothAt(ends_[1].vertex) ||
      VyrIsMissing({sides_[0].surface, sides_[1].surface}))
    return;
  // The guides must be at least twice the resolution apart on both surfaces. With a resolution of
  // 0.001, a distance of 0.0015 on one surface freezes both vertices, even if the other shows 0.5.
  if (sides_[0].surface->GetDistance(guides_[0]->params[0], guides_[1]->params[0]) >= 2 * run_.resolution &&
      sides_[1].surface->GetDistance(guides_[0]->params[1], guides_[1]->params[1]) >= 2 * run_.resolution) {
    return;
  }
  for (VyrTopOpVertex* const vertex : GetVertices()) {
    if (run_.isDebug) {
      VyrKroOutput::GetOut() << "\nFreeze de " << static_cast<int>(vertex->GetVertex()->GetTag())
                             << " car dist pts obj trop faible pour HealSharp";
    }
    vertex->Freeze();
  }
}

// For the trace only: the angle of the faces at the guide point, and how far it lies from the vertex's target.
void VyrTopHealEdge::ReportGuide(VyrTopHealVertex& vertex, const VyrTopHealEndRecord& record) {
  if (IsFreeBorder() || !vertex.IsOrdered() || !vertex.IsLocallyFullSmooth()) return;
  VyrKroOutput& out = VyrKroOutput::GetOut();
  VyrMathVector normals[2];
  if (!sides_[0].surface->EvalNormal(record.params[0], normals[0]) ||
      !sides_[1].surface->EvalNormal(record.params[1], normals[1])) {
    out << "--- Eval normales KO!!!\n";
    return;
  }
  const double angle = normals[0].GetAngleTo(normals[1]) * 180 / std::numbers::pi;
  // Normals within one degree of parallel, in the same or opposite sense, are printed only at the
  // higher dump level.
  if (GetDumpLevel() >= 2 || (angle > 1 && angle < 179)) {
    out << "\n----- Evaluation pts guides\n Edge : " << static_cast<int>(GetEdge()->GetTag())
        << " et Vertex : " << static_cast<int>(vertex.GetVertex()->GetTag()) << "  Angle trouve : " << angle;
  }
  VyrListPtrVyrTopOpSmoothSector sectors;
  if (!vertex.HasTargetPoint()) return;
  vertex.GetSmoothSectors(sectors);
  // With several sectors there would be no single normal to split the distances by.
  if (sectors.Size() != 1) return;
  VyrMathPoint target;
  VyrMathVector normal;
  vertex.GetTargetPoint(target);
  VyrCastToHealSmoothSector(sectors[1])->GetNormal(normal);
  normal.Normalize();
  const VyrMathVector ways[2] = {sides_[0].surface->EvalPoint(record.params[0]) - target,
                                 sides_[1].surface->EvalPoint(record.params[1]) - target};
  double along[2], across[2];
  for (int i = 0; i < 2; ++i) {
    // With a unit normal, the scalar product gives the part along it and the cross product the
    // part at right angles. A way of (3, 4, 0) and a normal of (0, 1, 0) give 4 along and 3
    // across.
    along[i] = std::abs(ways[i] * normal);
    across[i] = (ways[i] ^ normal).Norm();
  }
  if (GetDumpLevel() < 2 && std::max({along[0], along[1], across[0], across[1]}) <= run_.resolution) return;
  out << "\ndist MT1 = " << ways[0].Norm() << "\ndist MT2 = " << ways[1].Norm() << "\n DNor1 = " << along[0]
      << " ; DTgt1 = " << across[0] << "\n DNor2 = " << along[1] << " ; DTgt2 = " << across[1];
}

// ---- A given curve

void VyrTopHealEdge::SetResCurve(VyrEdgeCurve* curve, const VyrCrvLimits* limits, short orientation) {
  // Without a special face, a curve can be given only to an edge whose two ends are both scars.
  if (!HasSpecialFace()) {
    for (VyrTopOpVertex* const vertex : GetVertices()) {
      const VyrTopHealVertex* const end = VyrCastToHealVertex(vertex);
      if (!end || !end->IsScar()) ThrowInvalidInput();
    }
  }
  // Has to come first: the choice of p-curves below reads given_.curve, which is set there.
  TakeResCurve(curve, limits, orientation);
  if (sides_[0].surface == sides_[1].surface) {
    ChooseSameSurfacePCurves();
  } else {
    ChoosePCurvesOfResCurve();
  }
  if (!limits || VyrIsMissing({healed_.pcurves[0], healed_.pcurves[1]})) return;
  // The limits are given in the parameters of the edge curve, so each p-curve gets its own
  // converted copy.
  for (const int i : {0, 1}) healed_.limits[i] = curve->ConvertLimits(*limits, healed_.pcurves[i]);
}

void VyrTopHealEdge::SetResCurveCrt(VyrEdgeCurve* curve, const VyrCrvLimits* limits, short orientation) {
  if (run_.crt == 0 || sides_[0].surface == sides_[1].surface) ThrowInvalidInput();
  // One p-curve is enough at this stage, because the other side may be about to get a new face.
  if (!curve || (!curve->GetPCurve(sides_[0].surface) && !curve->GetPCurve(sides_[1].surface))) ThrowInvalidInput();
  TakeResCurve(curve, limits, orientation);
  // ReplaceFace looks for this mark and then passes the curve to SetResCurve. No p-curve or limit
  // is stored until then, so HasHealingResult does not count the curve and the replacement stays
  // possible.
  given_.isBesideChange = true;
}

void VyrTopHealEdge::TakeResCurve(VyrEdgeCurve* curve, const VyrCrvLimits* limits, short orientation) {
  // An edge takes one given curve at most, and none if it is already marked as tangent or
  // isoparametric.
  if (given_.curve || !curve || given_.isTangent || given_.isIsoparametric) ThrowInvalidInput();
  if (orientation < -1 || orientation > 1 || healed_.limits[0] || healed_.limits[1]) ThrowInvalidInput();
  // The limits may reach beyond those of the curve by no more than the resolution.
  if (limits && (limits->GetState() != 0 || !curve->GetLimits().IsContaining(*limits, run_.resolution))) {
    ThrowInvalidInput();
  }
  given_.curve = healed_.curve = curve;
  if (limits) given_.limits = *limits;
  given_.orientation = orientation;
}

// A curve may have two p-curves on a surface: the one that the edge has already is meant.
void VyrTopHealEdge::ChoosePCurvesOfResCurve() {
  VyrPCurve* chosen[2];
  bool isAmbiguous = false;
  for (int i = 0; i < 2; ++i) {
    const VyrSurface* const surface = sides_[i].surface;
    if (VyrIsMissing({surface})) return;
    chosen[i] = given_.curve->GetPCurve(surface);
    // Passing the first p-curve asks for another one on the same surface; null means that there is
    // no choice to make.
    VyrPCurve* const other = chosen[i] ? given_.curve->GetPCurve(surface, chosen[i]) : nullptr;
    if (!other) continue;
    const VyrPCurve* const present = GetPCurveAtSide(i + 1);
    // With P found first and Q second, an edge that holds Q gets Q and one that holds P keeps P.
    // If it holds neither, P stands for now and the case counts as ambiguous.
    if (present == other) chosen[i] = other;
    if (present != other && present != chosen[i]) isAmbiguous = true;
  }
  if (isAmbiguous && !run_.IsAtLevel(VyrKroVersionLevel_FlexiblePlus_R30SP1_InputMC)) VyrKronull();
  VyrCrvLimits limits;
  // An ambiguous case is settled on the underlying edge curve, if there is one, and there each
  // surface may have just one p-curve. Both sides are then chosen anew, including one that was
  // clear before.
  const auto* const under = isAmbiguous ? VyrAs<VyrEdgeCurve>(given_.curve->GetUnderlyingCurve(limits)) : nullptr;
  if (under && run_.IsAtLevel(VyrKroVersionLevel_FlexiblePlus_R30SP1_InputMC)) {
    for (int i = 0; i < 2; ++i) {
      const VyrSurface* const surface = sides_[i].surface;
      chosen[i] = under->GetPCurve(surface);
      if (chosen[i] && under->GetPCurve(surface, chosen[i])) ThrowBadTopology();
    }
  }
  healed_.pcurves[0] = chosen[0];
  healed_.pcurves[1] = chosen[1];
  // A curve without a p-curve on both surfaces is refused, but only after the results were stored,
  // so healed_ may hold one p-curve when this throws.
  if (!chosen[0] || !chosen[1]) ThrowInvalidInput(kCurveOffFace);
}
