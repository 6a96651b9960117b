#include <algorithm>

#include "EdgeChaining.h"
#include "VyrBody.h"
#include "VyrConfusionCrvCrv.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFaceBoundaryIntersectionChecker.h"
#include "VyrGeoFactory.h"
#include "VyrGeoTools.h"
#include "VyrHybAssembleShell.h"
#include "VyrHybEdge.h"
#include "VyrHybFace.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrJoinDiagnosis.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrKronull.h"
#include "VyrMathConstants.h"
#include "VyrMathSetOfPointsND.h"
#include "VyrMergedCurve.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSoftwareConfiguration.h"
#include "VyrTopTools.h"
#include "VyrTryConfusionCrvCrv.h"
#include "VyrWire.h"
#include "VyrWireMaker.h"

namespace {

constexpr double kFoldedAngle = 170.0;

// Edges that leave a corner at a sharp angle stay near each other for a while: that is no common part, unless it is all
// of an edge.
bool RunsAlong(const VyrEdgeCurve& curve, const VyrCrvLimits& common, const VyrCrvLimits& whole, double tolerance) {
  const VyrMathPoint low = curve.EvalPoint(common.GetLow()), high = curve.EvalPoint(common.GetHigh());
  return low.DistanceTo(high) > 10 * tolerance || (low.DistanceTo(curve.EvalPoint(whole.GetLow())) <= tolerance &&
                                                   high.DistanceTo(curve.EvalPoint(whole.GetHigh())) <= tolerance);
}

// The common part stops where one of the edges does; an end that is as near takes part all the same.
void ReachEnds(const VyrEdgeCurve& curve, VyrCrvLimits& common, const VyrCrvLimits& whole, double tolerance) {
  const auto isNear = [&](const VyrCrvParam& a, const VyrCrvParam& b) {
    return curve.EvalPoint(a).DistanceTo(curve.EvalPoint(b)) <= tolerance;
  };
  const VyrCrvParam low = isNear(common.GetLow(), whole.GetLow()) ? whole.GetLow() : common.GetLow();
  const VyrCrvParam high = isNear(common.GetHigh(), whole.GetHigh()) ? whole.GetHigh() : common.GetHigh();
  common = VyrCrvLimits(low, high);
}

VyrEdgeCurve* MakeMergedCurve(VyrHybAssembleShell& owner, VyrEdgeCurve* const (&curves)[2],
                              const VyrCrvLimits (&limits)[2], double tolerance) {
  VyrCrvParam start = limits[1].GetLow(), end = limits[1].GetHigh();
  const VyrMathPoint low = curves[0]->EvalPoint(limits[0].GetLow()), high = curves[0]->EvalPoint(limits[0].GetHigh());
  const VyrMathPoint facing = curves[1]->EvalPoint(start), other = curves[1]->EvalPoint(end);
  if (low.DistanceTo(other) + high.DistanceTo(facing) < low.DistanceTo(facing) + high.DistanceTo(other)) {
    std::swap(start, end);
  }
  const std::unique_ptr<VyrConfusionCrvCrv> confusion(
      VyrCreateConfusion(owner.GetFactory(), owner.GetSoftwareConfiguration(), curves[0], curves[1], tolerance,
                         limits[0].GetLow(), limits[0].GetHigh(), start, end));
  VyrMathSetOfPointsND places(2);
  confusion->SetPointSet(&places);
  confusion->Run();
  if (!confusion->IsConfused()) return nullptr;
  VyrMergedCurve* const merged =
      VyrGeoFactoryProtected::GetFactoryProtectedInterface(owner.GetFactory())
          ->CreateMergedCurve(curves[0], limits[0], curves[1], limits[1], &places, confusion->GetGap());
  if (!merged || merged->CheckValidity()) return merged;
  owner.GetFactory()->Remove(merged, 0);
  return nullptr;
}

}  // namespace

// ---------------------------------------------------------------------------------------------------- Common curve

VyrHybEdge::Common VyrHybEdge::Merge(VyrHybEdge* e0, VyrHybEdge* e1) {
  if (!e0 || !e1) {
    VyrKronull();
    return {};
  }
  if (e0 == e1 || !e0->IsActive() || !e1->IsActive()) return {};
  if (!e0->GetBox()->IsIntersecting(*e1->GetBox(), e0->GetOwner()->GetTolerance())) return {};
  if (e0->tried_.contains(e1)) return {};
  e0->tried_.insert(e1);
  e1->tried_.insert(e0);
  try {
    return MakeMergedEdgeCurve(e0, e1);
  } catch (const VyrError&) {
    VyrKroOutput::GetErr() << "VyrHybEdge::Merge Erreur au cours de creation VyrMergedCurve: Abandon...\n";
    return {};
  }
}

VyrHybEdge::Common VyrHybEdge::MakeMergedEdgeCurve(VyrHybEdge* e0, VyrHybEdge* e1, double tolerance) {
  if (!e0 || !e1 || e0 == e1) {
    VyrKronull();
    return {};
  }
  if (e0->IsClosed() || e1->IsClosed()) return {};
  VyrHybAssembleShell& owner = *e0->GetOwner();
  const VyrCrvLimits limits0 = e0->GetLimits(), limits1 = e1->GetLimits();
  if (limits0.IsEmpty() || limits1.IsEmpty()) return {};
  if (tolerance < 0) tolerance = owner.GetTolerance();
  const std::unique_ptr<VyrTryConfusionCrvCrv> confusion(
      VyrCreateTryConfusionCrvCrv(owner.GetFactory(), owner.GetSoftwareConfiguration(), e0->GetEdgeCurve(), limits0,
                                  e1->GetEdgeCurve(), limits1, tolerance));
  confusion->SetDetectInvalidMergedCurve(1);
  VyrEdgeCurve* const curves[2] = {e0->GetEdgeCurve(), e1->GetEdgeCurve()};
  const VyrCrvLimits* const whole[2] = {&limits0, &limits1};
  while (confusion->NextConfusion()) {
    Common common;
    bool isLong = false;
    for (int i = 0; i < 2; ++i) {
      VyrCrvParam low, high;
      confusion->GetConfusionLimits(curves[i], low, high);
      common.limits[i] = VyrCrvLimits(low, high);
      isLong |= RunsAlong(*curves[i], common.limits[i], *whole[i], owner.GetTolerance());
    }
    if (!isLong) continue;
    if (curves[0]->IsContaining(curves[1]) || curves[1]->IsContaining(curves[0])) {
      common.curve = confusion->GetEdgeCurve();
    } else {
      for (int i = 0; i < 2; ++i) ReachEnds(*curves[i], common.limits[i], *whole[i], owner.GetTolerance());
      common.curve = MakeMergedCurve(owner, curves, common.limits, tolerance);
    }
    if (!common.curve) continue;
    owner.KeepMade(common.curve);
    return common;
  }
  return {};
}

VyrHybEdge::Common VyrHybEdge::MakeMergedEdgeCurveOnFaces(VyrHybEdge* e0, VyrHybEdge* e1) {
  VyrHybAssembleShell& owner = *e0->GetOwner();
  const double gap0 = e0->GetEdgeCurve()->GetGap(), gap1 = e1->GetEdgeCurve()->GetGap();
  const double epsilon = owner.GetFactory()->GetTolerance().GetLengthTolerance();
  if (gap0 <= epsilon && gap1 <= epsilon) return {};
  const auto getEnds = [](const VyrHybEdge* edge, const VyrPCurve* on, VyrCrvParam(&ends)[2]) {
    return edge->vertices_[0]->GetParamOnPCurve(edge, on, ends[0]) &&
           edge->vertices_[1]->GetParamOnPCurve(edge, on, ends[1]);
  };
  for (VyrPCurve* pcurve0 : e0->pcurves_) {
    for (VyrPCurve* pcurve1 : e1->pcurves_) {
      VyrCrvParam ends0[2], ends1[2];
      if (!getEnds(e0, pcurve0, ends0) || !getEnds(e1, pcurve1, ends1)) {
        VyrKronull();
        return {};
      }
      const std::unique_ptr<VyrConfusionCrvCrv> confusion(
          VyrCreateConfusion(owner.GetFactory(), owner.GetSoftwareConfiguration(), pcurve0, pcurve1,
                             owner.GetResolution(), ends0[0], ends0[1], ends1[0], ends1[1]));
      if (confusion->IsConfused()) {
        return MakeMergedEdgeCurve(e0, e1, gap0 + owner.GetTolerance() + gap1 + owner.GetResolution());
      }
    }
  }
  return {};
}

// ---------------------------------------------------------------------------------------------------- Merge

VyrHybEdge* VyrHybEdge::MergeWith(VyrHybEdge* e0, VyrHybEdge* e1, bool acceptDegenerate) {
  const Common common = Merge(e0, e1);
  return common ? MergeEdges(e0, e1, common, acceptDegenerate) : nullptr;
}

short VyrHybEdge::GetSenseIn(const VyrEdgeCurve* curve) const {
  return (curve == curve_.get() ? 1 : curve->GetOrientation(curve_.get())) * orientation_;
}

VyrHybEdge* VyrHybEdge::MergeEdges(VyrHybEdge* e0, VyrHybEdge* e1, const Common& common, bool acceptDegenerate) {
  if (VyrIsMissing({e0, e1, common.curve})) return nullptr;
  VyrHybAssembleShell& owner = *e0->GetOwner();
  VyrHybEdge* const edges[2] = {e0, e1};
  VyrHybFace* const faces[2] = {e0->NextFace(nullptr), e1->NextFace(nullptr)};
  const short senses[2] = {e0->GetSenseIn(common.curve), e1->GetSenseIn(common.curve)};
  VyrHybEdge* const merged = CreateNewHybTopo(e0, e1, common);
  if (!merged) return nullptr;
  if (merged == e0 || merged == e1) return merged;
  if (merged->status_ == kDegeneratedEdge && !acceptDegenerate) {
    merged->Discard(1);
    return nullptr;
  }
  bool foldsOver = false;
  if (merged->status_ != kDegeneratedEdge) {
    for (int i = 0; i < 2 && !foldsOver; ++i) {
      if (faces[i] && !edges[i]->IsDiscarded()) foldsOver = faces[i]->CutAnEdge(edges[i], merged, senses[i]);
    }
  }
  if (foldsOver) {
    if (VyrIsAtLevel(owner.GetSoftwareConfiguration(), VyrKroVersionLevel_Join_Journal_AutoIntersectionEdges)) {
      for (const VyrHybEdge* edge : edges) {
        VyrCell* const cell = edge->GetOriginalCell();
        const auto holds = [cell](const VyrHybFace* face) { return face && face->HasEdgeWithOriginalCell(cell); };
        if (cell && std::ranges::none_of(faces, holds)) owner.GetReport()->ReportDeletion({cell});
      }
    }
    return nullptr;
  }
  merged->merged_ = true;
  owner.CountChange();
  if (owner.IsDumpActive()) {
    VyrKroOutput& out = VyrKroOutput::GetOut();
    e0->DumpName(out);
    out << " + ";
    e1->DumpName(out);
    out << " -> HE#" << merged->GetNumber();
    const char* before = "(HV#";
    for (const VyrHybVertex* vertex : merged->vertices_) {
      out << before;
      if (vertex) {
        out << vertex->GetNumber();
      } else {
        out << " !! NULL !! ";
      }
      before = "->HV#";
    }
    out << ")";
    if (merged->GetNbFaces() == 2 && merged->GetAngleBetweenFaces() > kFoldedAngle) {
      out << " !!! angle = " << merged->GetAngleBetweenFaces();
    }
    out << "\n\n";
  }
  return merged;
}

VyrHybEdge* VyrHybEdge::CreateNewHybTopo(VyrHybEdge* e1, VyrHybEdge* e2, const Common& common) {
  VyrHybAssembleShell& owner = *e1->GetOwner();
  VyrGeoFactory* const factory = owner.GetFactory();
  VyrHybEdge* const edges[2] = {e1, e2};
  VyrHybFace* const faces[2] = {e1->NextFace(nullptr), e2->NextFace(nullptr)};
  if (VyrIsMissing({faces[0], faces[1]})) return nullptr;
  const auto tell = [&](const char* what) -> VyrKroOutput& {
    VyrKroOutput& err = VyrKroOutput::GetErr();
    err << "VyrHybEdge::CreateNewHybTopo : " << what;
    e1->DumpNumber(err);
    return err;
  };
  // The vertices of both edges along the merged curve.
  short senses[2];
  VyrHybVertex* ends[2][2];
  for (int i = 0; i < 2; ++i) {
    senses[i] = edges[i]->GetSenseIn(common.curve);
    for (int k = 0; k < 2; ++k) ends[i][k] = edges[i]->vertices_[senses[i] == 1 ? k : 1 - k];
  }
  if (ends[0][0] == ends[1][1] || ends[0][1] == ends[1][0]) {
    if (owner.IsDumpActive()) {
      VyrKroOutput& err = tell("on a trouve des HEdges mal orientee E1=");
      err << " et E2=";
      e2->DumpNumber(err);
      err << "\n";
    }
    return nullptr;
  }
  // A scrap beside a gap may come close to the edge of a sheet across the corner. Joined there, the shell would have no
  // two sides any more.
  const bool fits = faces[0] == faces[1] || faces[0]->AreSidesCompatible(faces[1], e1, e2, senses[0] * senses[1]);
  const bool mayStayApart = common.curve->GetGap() > owner.GetResolution();
  if (!fits && mayStayApart && !faces[0]->HasMergeableEdges() && !faces[1]->HasMergeableEdges()) return nullptr;
  TestAngleCriteria(faces[0], faces[1], e1, e2, common.curve);

  for (VyrHybEdge* edge : edges) edge->DetachAttribute();
  for (int k = 0; k < 2; ++k) {
    if (ends[0][k]->MergeVertices(ends[1][k], 0)) ends[1][k] = ends[0][k];
    if (e1->IsDiscarded() || e2->IsDiscarded()) return nullptr;
  }
  // Where the common part ends at a vertex of an edge, that vertex serves; elsewhere the edge gets a new point.
  VyrHybVertex* vertices[2] = {nullptr, nullptr};
  VyrPointOnEdgeCurve* points[2][2];
  for (int i = 0; i < 2; ++i) {
    VyrEdgeCurve* const own = edges[i]->GetEdgeCurve();
    const bool along = senses[i] == edges[i]->orientation_;
    for (int k = 0; k < 2; ++k) {
      const int end = (senses[i] == 1) == (k == 0) ? 1 : 2;
      const VyrCrvParam at = (k == 0) == along ? common.limits[i].GetLow() : common.limits[i].GetHigh();
      VyrCrvParam vertexAt;
      if (!edges[i]->GetEndParam(end, vertexAt) ||
          !VyrGeoTools::VyrGetConfusion(factory, owner.GetSoftwareConfiguration(), at, vertexAt, own,
                                        owner.GetTolerance(), 1)) {
        owner.KeepMade(points[i][k] = factory->CreatePointOnEdgeCurve(own, own, at));
        continue;
      }
      points[i][k] = edges[i]->GetResultPoint(end);
      VyrHybVertex* const vertex = ends[i][k];
      if (!vertices[k] || vertices[k] == vertex) {
        vertices[k] = vertex;
        continue;
      }
      if (owner.IsDumpActive()) {
        VyrKroOutput& err = tell("boutonniere ouverte lors du merge entre edge1=");
        err << " , edge2=";
        e2->DumpNumber(err);
        err << " sur v1=";
        vertices[k]->DumpNumber(err);
        err << " , v2=";
        vertex->DumpNumber(err);
        err << "\n";
      }
      const bool removedEdges = vertices[k]->MergeVertices(vertex, 1) == 2;
      if (removedEdges && e1->IsDiscarded()) return e2->IsDiscarded() ? nullptr : e2;
      if (removedEdges && e2->IsDiscarded()) return e1;
      ends[i][k] = vertices[k];
    }
  }

  if (faces[0] != faces[1] && !faces[0]->AreSidesCompatible(faces[1], e1, e2, senses[0] * senses[1])) {
    if (owner.IsDumpActive()) {
      VyrKroOutput& out = VyrKroOutput::GetOut();
      e1->DumpName(out);
      out << " + ";
      e2->DumpName(out);
      out << " -> Erreur d'orientation dans le shell....Abandon \n";
    }
    for (VyrHybFace* face : {faces[1], faces[0]}) {
      if (!face->HasMergeableEdges()) continue;
      RejectAutoIntersectFace(face);
      return nullptr;
    }
  }

  VyrPointOnEdgeCurve* merged[2];
  for (int k = 0; k < 2; ++k) {
    if (!vertices[k]) {
      VyrKroOutput& err = VyrKroOutput::GetErr();
      err << "Erreur pas de Vertex !!!! lors du merge de HEdge = ";
      e2->DumpNumber(err);
      err << " et de HEdge = ";
      e1->DumpNumber(err);
      err << "\n";
      return nullptr;
    }
    vertices[k]->DetachAttribute();
    merged[k] = MergePointsOnEdgeCurve(factory, common.curve, points[0][k], points[1][k]);
    owner.KeepMade(merged[k]);
    for (VyrPoint* point : {merged[k], points[0][k], points[1][k]}) vertices[k]->AddPoint(point);
  }
  auto* const edge = new VyrHybEdge(&owner, common.curve, vertices[0], vertices[1], 1, merged[0], merged[1]);
  edge->SetDegenerateStatus();
  return edge;
}

// ---------------------------------------------------------------------------------------------------- Refusals

void VyrHybEdge::TestAngleCriteria(VyrHybFace* f1, VyrHybFace* f2, VyrHybEdge* e1, VyrHybEdge* e2,
                                   VyrEdgeCurve* curve) {
  VyrHybAssembleShell& owner = *e1->GetOwner();
  if (!owner.GetAngleMode()) return;
  double most = owner.GetAngleValue() / VyrRadianToDegree;
  if (std::abs(most) > VyrPI) most += most > 0 ? -Vyr2PI : Vyr2PI;
  most = std::abs(most);
  VyrHybFace* const faces[2] = {f1, f2};
  VyrHybEdge* const edges[2] = {e1, e2};
  VyrPCurve* pcurves[2];
  VyrSurface* surfaces[2];
  int products[2];
  for (int i = 0; i < 2; ++i) {
    pcurves[i] = edges[i]->GetPCurve(faces[i]);
    short orientation = 1, side = 1, unused;
    surfaces[i] = faces[i]->GetSurface(&orientation);
    faces[i]->GetSideAndLoopOrientation(edges[i], side, unused);
    products[i] = edges[i]->GetSenseIn(curve) * (side == -1 ? -1 : 1) * orientation;
    if (!pcurves[i] || !surfaces[i] || !edges[i]->GetSenseIn(curve)) {
      VyrKronull();
      return;
    }
  }
  VyrCrvParam start, end;
  curve->GetLimits().GetExtremities(start, end);
  double angle = 0;
  const int status =
      VyrTopTools::ComputeGlobalSharpness(start, end, 1, curve, pcurves[0], pcurves[1], 1,
                                          products[0] == products[1] ? -1 : 1, surfaces[0], surfaces[1], most, angle);
  if (status == 2) return;
  VyrKroOutput& err = VyrKroOutput::GetErr();
  err << " --> VyrHybEdge::TestAngleCriteria : Angle  Criteria KO entre E1=";
  e1->DumpNumber(err);
  err << " et E2=";
  e2->DumpNumber(err);
  err << "\n";
  VyrListPtrVyrCell cells;
  for (const VyrHybEdge* edge : edges) {
    if (edge->GetOriginalCell()) cells.AppendIfAbsent(edge->GetOriginalCell());
  }
  VyrBody* const place = owner.GetFactory()->CreateBody();
  place->AddDomain(VyrWireMaker(place, owner.GetTolerance()).MakeWire({{curve, curve->GetLimits()}}));
  constexpr const char* kKey = "TopOpIntHybOpInvalidAngleBetweenFaces_ERR_7558";
  VyrThrowDiagnosis(kKey, VyrMakeDiagnosis(kKey, {owner.MakeBodyOfCells(cells), place}));
}

void VyrHybEdge::RejectAutoIntersectFace(VyrHybFace* face) {
  VyrHybAssembleShell& owner = *face->GetOwner();
  VyrFace* const cell = owner.GetCurrentFace(face);
  if (VyrIsMissing({cell})) return;
  VyrBody* const body = owner.MakeBodyOfCells(VyrListPtrVyrCell{cell});
  if (!owner.GetSuppressMode()) owner.ThrowAutoIntersection(body);
  owner.AddToSuppressBody(body);
  owner.SuppressInListFace(face);
  owner.ReportFace(face, 0);
  face->Discard(1);
}
