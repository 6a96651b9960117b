/*
 * Finds where two edges of a shell run along each other and turns that stretch into one edge
 * shared by their faces. MergeWith asks Merge for a common curve with its limits on both edges and
 * hands it to MergeEdges, where a Meeting brings the end vertices together and makes the new edge.
 * The faces then trade their old edges for the new one and the pieces left beside it. Bringing
 * vertices together can discard edges on the way, so the code looks again at what is left before
 * it goes on. An empty Common or a null edge means that nothing was joined.
 */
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

// In degrees. It just flags a merged edge in the dump when its faces nearly fold back on each
// other; it stops no merge.
constexpr double kFoldedAngle = 170.0;

// What a merge has left of an input edge, or made itself.
bool IsRest(const VyrHybEdge& edge, const VyrCrvLimits& limits) {
  // An edge without an input cell has nothing to be measured against and counts as a rest.
  // Otherwise the parameter spans are compared: with an input edge from 0 to 10, limits from 0 to
  // 9.98 are a rest, since 9.98 is below 9.99, while limits from 0 to 9.995 still count as the
  // whole edge.
  const auto* const input = static_cast<const VyrEdge*>(edge.GetOriginalCell());
  const auto span = [](const VyrCrvLimits& of) { return std::abs(of.GetHigh().GetParam() - of.GetLow().GetParam()); };
  return !input || span(limits) < 0.999 * span(input->GetLimits());
}

// Edges that leave a corner at a sharp angle stay near each other for a while: that is no common part, unless it is all
// of an input edge. The crumb that a merge has left at a corner would join two faces that lie across from each other.
bool RunsAlong(const VyrHybEdge& edge, const VyrCrvLimits& common, const VyrCrvLimits& whole, double tolerance) {
  // What is measured is the straight distance between the ends, not the length along the curve.
  // With a tolerance of 0.1, ends 1.5 apart pass at once; ends 0.5 apart pass only if the edge is
  // no rest and both lie within 0.1 of the edge's own ends.
  const VyrEdgeCurve& curve = *edge.GetEdgeCurve();
  const VyrMathPoint low = curve.EvalPoint(common.GetLow()), high = curve.EvalPoint(common.GetHigh());
  return low.DistanceTo(high) > 10 * tolerance ||
         (!IsRest(edge, whole) && low.DistanceTo(curve.EvalPoint(whole.GetLow())) <= tolerance &&
          high.DistanceTo(curve.EvalPoint(whole.GetHigh())) <= tolerance);
}

// The common part stops where one of the edges does; an end that is as near takes part all the same.
void ReachEnds(const VyrEdgeCurve& curve, VyrCrvLimits& common, const VyrCrvLimits& whole, double tolerance) {
  const auto isNear = [&](const VyrCrvParam& a, const VyrCrvParam& b) {
    return curve.EvalPoint(a).DistanceTo(curve.EvalPoint(b)) <= tolerance;
  };
  // Low is compared with low and high with high, so both limits have to run the same way along the
  // curve. An end farther off than the tolerance stays where the common part stopped.
  const VyrCrvParam low = isNear(common.GetLow(), whole.GetLow()) ? whole.GetLow() : common.GetLow();
  const VyrCrvParam high = isNear(common.GetHigh(), whole.GetHigh()) ? whole.GetHigh() : common.GetHigh();
  common = VyrCrvLimits(low, high);
}

// Builds one curve for both stretches: the ends are paired, a comparison collects matching points,
// and these go to the factory together with the measured gap. Null when the curves do not coincide
// within the tolerance or when the new curve fails its validity check.
VyrEdgeCurve* MakeMergedCurve(VyrHybAssembleShell& owner, VyrEdgeCurve* const (&curves)[2],
                              const VyrCrvLimits (&limits)[2], double tolerance) {
  VyrCrvParam start = limits[1].GetLow(), end = limits[1].GetHigh();
  const VyrMathPoint low = curves[0]->EvalPoint(limits[0].GetLow()), high = curves[0]->EvalPoint(limits[0].GetHigh());
  const VyrMathPoint facing = curves[1]->EvalPoint(start), other = curves[1]->EvalPoint(end);
  // The pairing with the smaller sum of distances wins, so curves that run in opposite directions
  // are still compared end to end. If low lies 0.1 from the second curve's high end and high lies
  // 0.1 from its low end, the sum of 0.2 beats two whole lengths, and start and end change places.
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
  // A curve that fails the check is taken out of the factory again, so that it does not stay there
  // without a user.
  owner.GetFactory()->Remove(merged, 0);
  return nullptr;
}

}  // namespace

// ---- Common curve

VyrHybEdge::Common VyrHybEdge::Merge(VyrHybEdge* e0, VyrHybEdge* e1) {
  if (VyrIsMissing({e0, e1})) return {};
  if (e0 == e1 || !e0->IsActive() || !e1->IsActive()) return {};
  if (!e0->GetBox()->IsIntersecting(*e1->GetBox(), e0->GetOwner()->GetTolerance())) return {};
  // The pair is noted on both edges before the attempt, so a failure or an exception counts as
  // tried too, and a call with the edges swapped ends here as well. Pairs turned away earlier, by
  // their boxes or as inactive, are not noted and may come again.
  if (e0->tried_.contains(e1)) return {};
  e0->tried_.insert(e1);
  e1->tried_.insert(e0);
  try {
    return MakeMergedEdgeCurve(e0, e1);
  } catch (const VyrError&) {
    // An error while the curve is made costs just this pair: the caller sees it as no common part.
    VyrKroOutput::GetErr() << "VyrHybEdge::Merge Erreur au cours de creation VyrMergedCurve: Abandon...\n";
    return {};
  }
}

// Goes through the stretches that the search proposes and returns the first that is long enough
// and yields a curve. A negative tolerance is replaced by that of the shell. VyrHybFace also calls
// this directly as a plain test, and such calls leave no trace in tried_.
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
      // One edge that passes is enough: a short edge covered in full passes by its own ends, even
      // if it is a small part of a long neighbour. The shell's tolerance is used here even when
      // the search runs with a wider one.
      isLong |= RunsAlong(i == 0 ? *e0 : *e1, common.limits[i], *whole[i], owner.GetTolerance());
    }
    if (!isLong) continue;
    // If one curve already contains the other, the curve from the search serves and the limits
    // stay as found. Otherwise the limits are first stretched to the ends of the edges, because
    // the merged curve is created over exactly these limits.
    if (curves[0]->IsContaining(curves[1]) || curves[1]->IsContaining(curves[0])) {
      common.curve = confusion->GetEdgeCurve();
    } else {
      for (int i = 0; i < 2; ++i) ReachEnds(*curves[i], common.limits[i], *whole[i], owner.GetTolerance());
      common.curve = MakeMergedCurve(owner, curves, common.limits, tolerance);
    }
    if (!common.curve) continue;
    // A curve is handed to the shell before it is returned, also when the caller just wants to
    // know whether there is one.
    owner.KeepMade(common.curve);
    return common;
  }
  return {};
}

// Another attempt for edges whose curves have a gap: the curves may lie too far apart in space
// while their pcurves coincide. The first pair of pcurves that matches starts the usual search
// with a wider tolerance, and its answer is final even when it is empty. Neither edge may be null.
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
        // The search has to bridge both gaps on top of the usual margins. Gaps of 0.02 and 0.03
        // with a tolerance of 0.1 and a resolution of 0.001 give 0.151.
        return MakeMergedEdgeCurve(e0, e1, gap0 + owner.GetTolerance() + gap1 + owner.GetResolution());
      }
    }
  }
  return {};
}

// ---- Merge

VyrHybEdge* VyrHybEdge::MergeWith(VyrHybEdge* e0, VyrHybEdge* e1, bool acceptDegenerate) {
  const Common common = Merge(e0, e1);
  return common ? MergeEdges(e0, e1, common, acceptDegenerate) : nullptr;
}

// Gives 1 when the edge runs along the given curve and -1 when it runs against it. An edge with
// orientation -1 gives 1 * -1 = -1 on its own curve. TestAngleCriteria takes 0 to mean that the
// two are not related.
short VyrHybEdge::GetSenseIn(const VyrEdgeCurve* curve) const {
  return (curve == curve_.get() ? 1 : curve->GetOrientation(curve_.get())) * orientation_;
}

// Two edges on their way to become one over their common part: their vertices come together, and a new edge takes the
// place of both there. What they have two of is indexed by the edge first, then by the end of the common curve.
class VyrHybEdge::Meeting {
public:
  // Faces and senses are read at the start, before vertices are merged and edges may vanish.
  Meeting(VyrHybEdge* e1, VyrHybEdge* e2, const Common& common)
      : owner_(*e1->GetOwner()),
        common_(common),
        edges_{e1, e2},
        faces_{e1->NextFace(nullptr), e2->NextFace(nullptr)},
        senses_{e1->GetSenseIn(common.curve), e2->GetSenseIn(common.curve)} {
    for (int i = 0; i < 2; ++i) {
      // Index k follows the common curve, not the edge: an edge with sense -1 puts its second
      // vertex at k = 0.
      for (int k = 0; k < 2; ++k) ends_[i][k] = edges_[i]->vertices_[senses_[i] == 1 ? k : 1 - k];
    }
  }

  // Null when the edges do not fit together; one of them when the other one has vanished on the way.
  VyrHybEdge* Run() {
    if (VyrIsMissing({faces_[0], faces_[1]}) || !MayBegin()) return nullptr;
    // This may throw a diagnosis, so it stands before the first change to edges or vertices.
    TestAngleCriteria(faces_[0], faces_[1], edges_[0], edges_[1], common_.curve);
    for (VyrHybEdge* edge : edges_) edge->DetachAttribute();
    for (int k = 0; k < 2; ++k) {
      // If the vertices do not merge here, they stay apart and PlaceEnd deals with them. A merge
      // can take one of the edges with it, hence the test after each end.
      if (ends_[0][k]->MergeVertices(ends_[1][k], 0)) ends_[1][k] = ends_[0][k];
      if (edges_[0]->IsDiscarded() || edges_[1]->IsDiscarded()) return nullptr;
    }
    for (int i = 0; i < 2; ++i) {
      for (int k = 0; k < 2; ++k) {
        // Edge 0 is placed first, so where both edges bring a vertex its one stays and that of
        // edge 1 is merged into it.
        if (!PlaceEnd(i, k)) return GetSurvivor();
      }
    }
    return KeepsTwoSides() ? MakeEdge() : nullptr;
  }

private:
  bool AreSidesCompatible() const {
    // The product of the senses is 1 when both edges run the same way along the common curve and
    // -1 when they run against each other.
    return faces_[0] == faces_[1] ||
           faces_[0]->AreSidesCompatible(faces_[1], edges_[0], edges_[1], senses_[0] * senses_[1]);
  }

  bool MayBegin() const {
    // Here the start of one edge is the end of the other. Bringing the starts together would then
    // merge the two vertices of a single edge.
    if (ends_[0][0] == ends_[1][1] || ends_[0][1] == ends_[1][0]) {
      if (owner_.IsDumpActive()) TellOfBoth("on a trouve des HEdges mal orientee E1=", " et E2=") << "\n";
      return false;
    }
    // A scrap beside a gap may come close to the edge of a sheet across the corner. Joined there, the shell would have
    // no two sides any more.
    const bool mayStayApart = common_.curve->GetGap() > owner_.GetResolution();
    // A mismatch of sides stops the merge here only if the curve's gap exceeds the resolution and
    // neither face could merge edges of its own. Other mismatches go on and are settled in
    // KeepsTwoSides.
    return AreSidesCompatible() || !mayStayApart || faces_[0]->HasMergeableEdges() || faces_[1]->HasMergeableEdges();
  }

  // Where the common part ends at a vertex of an edge, that vertex serves; elsewhere the edge gets a new point. False
  // when an edge has vanished between vertices that came together.
  bool PlaceEnd(int i, int k) {
    VyrHybEdge& edge = *edges_[i];
    VyrEdgeCurve* const own = edge.GetEdgeCurve();
    // Here along compares the edge's own curve with the common curve, while end is about the edge
    // itself. With orientation -1 and sense 1, along is false: the start (k = 0) takes the high
    // limit on the edge's curve, and end is 1.
    const bool along = senses_[i] == edge.orientation_;
    const int end = (senses_[i] == 1) == (k == 0) ? 1 : 2;
    const VyrCrvParam at = (k == 0) == along ? common_.limits[i].GetLow() : common_.limits[i].GetHigh();
    VyrCrvParam vertexAt;
    if (!edge.GetEndParam(end, vertexAt) ||
        !VyrGeoTools::VyrGetConfusion(owner_.GetFactory(), owner_.GetSoftwareConfiguration(), at, vertexAt, own,
                                      owner_.GetTolerance(), 1)) {
      // The common part stops inside this edge. vertices_[k] is left alone, so the other edge has
      // to bring the vertex for this end.
      owner_.KeepMade(points_[i][k] = owner_.GetFactory()->CreatePointOnEdgeCurve(own, own, at));
      return true;
    }
    points_[i][k] = edge.GetResultPoint(end);
    VyrHybVertex* const vertex = ends_[i][k];
    if (!vertices_[k] || vertices_[k] == vertex) {
      vertices_[k] = vertex;
      return true;
    }
    if (owner_.IsDumpActive()) {
      VyrKroOutput& err = TellOfBoth("boutonniere ouverte lors du merge entre edge1=", " , edge2=");
      err << " sur v1=";
      vertices_[k]->DumpNumber(err);
      err << " , v2=";
      vertex->DumpNumber(err);
      err << "\n";
    }
    // A result of 2 means that the merge removed edges, and then the two at hand are checked
    // before they are used again.
    const bool removedEdges = vertices_[k]->MergeVertices(vertex, 1) == 2;
    if (removedEdges && (edges_[0]->IsDiscarded() || edges_[1]->IsDiscarded())) return false;
    ends_[i][k] = vertices_[k];
    return true;
  }

  VyrHybEdge* GetSurvivor() const {
    if (!edges_[0]->IsDiscarded()) return edges_[0];
    return edges_[1]->IsDiscarded() ? nullptr : edges_[1];
  }

  // The vertices that came together may have turned a face over.
  bool KeepsTwoSides() const {
    if (AreSidesCompatible()) return true;
    if (owner_.IsDumpActive()) {
      VyrKroOutput& out = VyrKroOutput::GetOut();
      edges_[0]->DumpName(out);
      out << " + ";
      edges_[1]->DumpName(out);
      out << " -> Erreur d'orientation dans le shell....Abandon \n";
    }
    // The first face found that could merge edges of its own is rejected, and the merge is given
    // up with it. If neither is like that, the merge goes ahead in spite of the mismatch.
    for (VyrHybFace* face : {faces_[1], faces_[0]}) {
      if (!face->HasMergeableEdges()) continue;
      RejectAutoIntersectFace(face);
      return false;
    }
    return true;
  }

  VyrHybEdge* MakeEdge() const {
    VyrPointOnEdgeCurve* merged[2];
    for (int k = 0; k < 2; ++k) {
      // Stays empty when the common part ends inside both edges, so that neither brought a vertex.
      // No edge can be made then.
      if (!vertices_[k]) {
        VyrKroOutput& err = VyrKroOutput::GetErr();
        err << "Erreur pas de Vertex !!!! lors du merge de HEdge = ";
        edges_[1]->DumpNumber(err);
        err << " et de HEdge = ";
        edges_[0]->DumpNumber(err);
        err << "\n";
        return nullptr;
      }
      vertices_[k]->DetachAttribute();
      merged[k] = MergePointsOnEdgeCurve(owner_.GetFactory(), common_.curve, points_[0][k], points_[1][k]);
      owner_.KeepMade(merged[k]);
      // The vertex takes the old points along with the merged one, because pieces left of the old
      // edges still end here on their own curves.
      for (VyrPoint* point : {merged[k], points_[0][k], points_[1][k]}) vertices_[k]->AddPoint(point);
    }
    auto* const edge = new VyrHybEdge(&owner_, common_.curve, vertices_[0], vertices_[1], 1, merged[0], merged[1]);
    edge->SetDegenerateStatus();
    return edge;
  }

  VyrKroOutput& TellOfBoth(const char* what, const char* between) const {
    VyrKroOutput& err = VyrKroOutput::GetErr();
    err << "VyrHybEdge::CreateNewHybTopo : " << what;
    edges_[0]->DumpNumber(err);
    err << between;
    edges_[1]->DumpNumber(err);
    return err;
  }

  VyrHybAssembleShell& owner_;
  // Held by reference, so the Common has to outlive the Meeting.
  const Common& common_;
  VyrHybEdge* edges_[2];
  VyrHybFace* faces_[2];
  short senses_[2];
  VyrHybVertex* ends_[2][2];  // the vertices of each edge
  // By edge and end of the common curve: the edge's own end point, or one made in PlaceEnd.
  VyrPointOnEdgeCurve* points_[2][2] = {};
  VyrHybVertex* vertices_[2] = {nullptr, nullptr};  // those of the new edge
};

VyrHybEdge* VyrHybEdge::MergeEdges(VyrHybEdge* e0, VyrHybEdge* e1, const Common& common, bool acceptDegenerate) {
  if (VyrIsMissing({e0, e1, common.curve})) return nullptr;
  VyrHybAssembleShell& owner = *e0->GetOwner();
  VyrHybEdge* const edges[2] = {e0, e1};
  // Read before the Meeting runs, since that can discard edges.
  VyrHybFace* const faces[2] = {e0->NextFace(nullptr), e1->NextFace(nullptr)};
  const short senses[2] = {e0->GetSenseIn(common.curve), e1->GetSenseIn(common.curve)};
  VyrHybEdge* const merged = Meeting(e0, e1, common).Run();
  if (!merged) return nullptr;
  // The other edge vanished while the vertices met. No face is cut and no change is counted.
  if (merged == e0 || merged == e1) return merged;
  // A degenerated result that the caller accepts is kept, but it is not put into the faces.
  if (merged->status_ == kDegeneratedEdge && !acceptDegenerate) {
    merged->Discard(1);
    return nullptr;
  }
  bool foldsOver = false;
  if (merged->status_ != kDegeneratedEdge) {
    for (int i = 0; i < 2 && !foldsOver; ++i) {
      // The first cut may already have discarded the other edge, hence the test. After a fold the
      // second face is not cut any more.
      if (faces[i] && !edges[i]->IsDiscarded()) foldsOver = faces[i]->CutAnEdge(edges[i], merged, senses[i]);
    }
  }
  if (foldsOver) {
    if (VyrIsAtLevel(owner.GetSoftwareConfiguration(), VyrKroVersionLevel_Join_Journal_AutoIntersectionEdges)) {
      for (const VyrHybEdge* edge : edges) {
        VyrCell* const cell = edge->GetOriginalCell();
        const auto holds = [cell](const VyrHybFace* face) { return face && face->HasEdgeWithOriginalCell(cell); };
        // An input edge is reported as deleted only if neither face still has an edge that stems
        // from it.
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

// ---- Refusals

void VyrHybEdge::TestAngleCriteria(VyrHybFace* f1, VyrHybFace* f2, VyrHybEdge* e1, VyrHybEdge* e2,
                                   VyrEdgeCurve* curve) {
  // Returns quietly when the angle mode is off, when data is missing or when the angle is
  // accepted. Otherwise it throws a diagnosis that carries the input edges and a wire along the
  // curve to show the place.
  VyrHybAssembleShell& owner = *e1->GetOwner();
  if (!owner.GetAngleMode()) return;
  double most = owner.GetAngleValue() / VyrRadianToDegree;
  // Brings the limit into the range from -pi to pi before its size is taken: 270 degrees are 4.71,
  // less 2 pi gives -1.57, so the limit is 90 degrees.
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
    // Multiplies the edge's sense on the curve, its side and the orientation of the surface. Equal
    // products, such as 1 and 1, hand -1 to the sharpness test below; 1 and -1 hand it 1.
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

// Without suppress mode the face ends the operation with an auto-intersection error. In suppress
// mode it is collected, listed and reported first and discarded last, since Discard empties its
// places and cuts the link to its cell.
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
