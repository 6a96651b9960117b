/*
 * Gives edges on the seam of a closed surface a curve that is known on both sides of the seam. The
 * member function gathers the faces where the rib starts and their neighbours, and passes on those
 * with closed surfaces. FindSeamEdges picks the edges and has ComputeFrontierEdgeCurve make the
 * curves, then HandOver gives both to a flexible operator that works on the operator's body. The
 * answer tells whether the curves were replaced, whether that failed or whether there was nothing
 * to do.
 */
#include "ClosureOnFrontier.h"

#include <cmath>
#include <deque>

#include "CommonEdges.h"
#include "EdgeSets.h"
#include "TopoUtilitiesForLight.h"
#include "VyrBody.h"
#include "VyrCreateFlexibleOperators.h"
#include "VyrEdge.h"
#include "VyrEdgeCurveComputation.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrMergedCurve.h"
#include "VyrPLine.h"
#include "VyrRibInit.h"
#include "VyrScratch.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTopFlexibleBRep.h"
#include "VyrTopFlexibleBRepImp.h"
#include "VyrTopTools.h"
#include "VyrVertex.h"

namespace {
constexpr int kInvalidInput = 51, kBadTopology = 15;
// With a resolution of 0.001, ends less than 0.01 apart count as one place.
constexpr double kNear = 10;  // resolutions

[[noreturn]] void ThrowBadTopology() {
  throw VyrTopOpIntError(kBadTopology, "TopOpIntBadTopology");
}

// One side of a closed surface's seam.
struct SeamSide {
  // here and opposite are limits of the surface, not values measured on the line. VyrIsoNone means
  // that the line is on no seam.
  VyrIsoParameter constant = VyrIsoNone;
  double here = 0, opposite = 0;
};

// Only a line of constant U or V can lie on a seam, and only if the surface closes in that
// direction. For U limits of 0 and 10, a line at U = 10 gives here 10 and opposite 0, and a line
// at U = 5 gives VyrIsoNone.
SeamSide FindSeamSide(const VyrPLine& line, const VyrSurface& surface, double resolution) {
  const VyrSurLimits limits = surface.GetLimits();
  const VyrSurParam low = limits.GetLow(), high = limits.GetHigh(), at = line.GetStart();
  SeamSide side;
  const auto test = [&](VyrIsoParameter constant, double value, double from, double to) {
    if (std::abs(value - from) < resolution) side = {constant, from, to};
    if (std::abs(value - to) < resolution) side = {constant, to, from};
  };
  const VyrIsoParameter constant = line.GetIsoParameter();
  if (constant == VyrIsoU && surface.IsClosedU()) test(constant, at.GetU(), low.GetU(), high.GetU());
  if (constant == VyrIsoV && surface.IsClosedV()) test(constant, at.GetV(), low.GetV(), high.GetV());
  return side;
}

bool IsTiny(VyrSoftwareConfiguration* configuration, VyrEdge* edge, double resolution) {
  // Below this version level no edge counts as tiny.
  if (!VyrIsAtLevel(configuration, VyrKroVersionLevel_FilletRelim_R23SP2)) return false;
  const VyrVertex *const start = edge->GetStartVertex(), *const end = edge->GetEndVertex();
  if (VyrIsMissing({start, end})) return false;
  double length = 0;
  VyrTopTools::CalcLength(configuration, edge, 1, length);
  // The distance alone is not enough: the ends of a long closed edge meet too, and only its length
  // tells it from a tiny one.
  return start->GetMathPoint().DistanceTo(end->GetMathPoint()) < kNear * resolution && length < kNear * resolution;
}

// Changes only the parameter that the seam fixes. A constant other than VyrIsoU is handled as V,
// so a side of VyrIsoNone must not come here; FindSeamEdges leaves such edges out before.
VyrSurParam MoveAcross(const VyrSurParam& at, const SeamSide& side, VyrSurface* surface) {
  return side.constant == VyrIsoU ? VyrSurParam(side.opposite, at.GetV(), surface)
                                  : VyrSurParam(at.GetU(), side.opposite, surface);
}

bool IsOnBothSides(const VyrEdge& edge, const SeamSide& side, const VyrSurface& surface, double resolution) {
  const VyrEdgeCurve* const curve = edge.GetCurve();
  // An edge can have more than one p-curve on the same surface, so they are walked until one lies
  // on the other side.
  for (VyrPCurve* one = curve->GetPCurve(&surface); one; one = curve->GetPCurve(&surface, one)) {
    const auto* const line = dynamic_cast<VyrPLine*>(one);
    const SeamSide found = line ? FindSeamSide(*line, surface, resolution) : SeamSide();
    // An exact comparison is enough, since both values are copies of the same surface limits.
    if (found.constant == side.constant && found.here == side.opposite) return true;
  }
  return false;
}

// The two curves may run in opposite senses, so the ends are compared both ways round.
bool HaveSameEnds(const VyrCurve& a, const VyrCrvLimits& onA, const VyrCurve& b, const VyrCrvLimits& onB,
                  double tolerance) {
  const VyrMathPoint low = a.EvalPoint(onA.GetLow()), high = a.EvalPoint(onA.GetHigh());
  const VyrMathPoint start = b.EvalPoint(onB.GetLow()), end = b.EvalPoint(onB.GetHigh());
  const auto areNear = [&](const VyrMathPoint& p, const VyrMathPoint& q) { return p.DistanceTo(q) < tolerance; };
  return (areNear(low, start) && areNear(high, end)) || (areNear(low, end) && areNear(high, start));
}

// The edge's curve with a further p-curve on the other side of the seam. Null when there is none.
VyrEdgeCurve* ComputeFrontierEdgeCurve(VyrSoftwareConfiguration* configuration, VyrGeoFactory& factory, VyrEdge& edge,
                                       const VyrPLine* existing, const SeamSide& side) {
  VyrSurface* const surface = existing->GetSurface();
  VyrEdgeCurve* const curve = edge.GetCurve();
  const double tolerance = kNear * factory.GetResolution();
  // The edge's limits belong to its own curve and have to be converted before the line can be
  // evaluated with them.
  const VyrCrvLimits limits = edge.GetLimits(), onLine = curve->ConvertLimits(limits, existing);
  VyrScratch<VyrPLine> line(
      &factory, factory.CreatePLine(surface, MoveAcross(existing->EvalSurParam(onLine.GetLow()), side, surface),
                                    MoveAcross(existing->EvalSurParam(onLine.GetHigh()), side, surface)));
  if (VyrIsMissing({line.Get()})) return nullptr;
  // The two sides of a seam are one place: a line that ends elsewhere belongs to an edge beside its surface.
  const VyrCrvLimits across = line.Get()->GetLimits();
  if (!HaveSameEnds(*curve, limits, *line.Get(), across, tolerance)) ThrowBadTopology();

  VyrScratch<VyrEdgeCurve> made(&factory, factory.CreateMergedCurve(curve, limits, line.Get(), across));
  const auto isRight = [&] {
    return made.Get() && HaveSameEnds(*curve, limits, *made.Get(), made.Get()->GetLimits(), tolerance);
  };
  // The merged curve is tried first. Only if it is missing or its ends do not match is the curve
  // computed, and the computed one has to pass the same test.
  if (!isRight()) {
    const std::unique_ptr<VyrEdgeCurveComputation> computation(
        VyrCreateEdgeCurveComputation(&factory, configuration, curve, line.Get()));
    computation->SetLimits(limits, across);
    computation->SetTolerance(tolerance);
    computation->Run();
    made.Replace(computation->GetEdgeCurve());
    if (!isRight()) ThrowBadTopology();
  }
  // Both are kept only after the last check, so that a throw above leaves them to their
  // VyrScratch.
  line.Keep();
  return made.Keep();
}

// Edge i, counted from 1, goes with curves[i - 1], so the two must be appended together. A deque
// grows without moving the elements it holds.
struct SeamEdges {
  VyrListPtrVyrEdge edges;
  std::deque<VyrScratch<VyrEdgeCurve>> curves;  // edges that take them keep them in the model
  bool isAnyLost = false;                       // no curve on the other side could be made
};

SeamEdges FindSeamEdges(VyrSoftwareConfiguration* configuration, VyrGeoFactory& factory, VyrBody* body,
                        const VyrListPtrVyrFace& closedFaces, VyrListPtrVyrSurface* seamSurfaces) {
  SeamEdges found;
  for (VyrFace* const face : closedFaces) {
    VyrSurface* const surface = face->GetSurface();
    // The caller has to sort out the closed faces; another one is an error here and is not passed
    // over.
    if (!surface->IsClosedU() && !surface->IsClosedV()) ThrowBadTopology();
    VyrListPtrVyrEdge edges;
    GetPseudoLoop(face, edges, nullptr, nullptr, nullptr);
    for (VyrEdge* const edge : edges) {
      // An edge between two closed faces gets one curve only, from the first face that yields it.
      if (found.edges.Locate(edge)) continue;
      const auto* const line = dynamic_cast<VyrPLine*>(edge->GetPCurve(face));
      const SeamSide side = line ? FindSeamSide(*line, *surface, factory.GetResolution()) : SeamSide();
      if (side.constant == VyrIsoNone || IsSmoothEdge(configuration, edge, face, body, nullptr)) continue;
      if (IsTiny(configuration, edge, factory.GetResolution())) continue;
      // Such an edge already has a p-curve on each side, so nothing is left to add.
      if (IsOnBothSides(*edge, side, *surface, factory.GetResolution())) continue;
      if (VyrEdgeCurve* const curve = ComputeFrontierEdgeCurve(configuration, factory, *edge, line, side)) {
        found.edges.Append(edge);
        found.curves.emplace_back(&factory, curve);
      } else {
        found.isAnyLost = true;
      }
      // Noted even if no curve could be made, so seamSurfaces can grow although no edge is
      // replaced.
      if (seamSurfaces) seamSurfaces->AppendIfAbsent(surface);
    }
  }
  return found;
}

// Must come before the operator's Run. It passes bare pointers to the curves, which still belong
// to seam, so seam has to live until the operator is through.
void HandOver(VyrTopFlexibleBRep& flexible, const SeamEdges& seam, VyrBody* workingBody) {
  VyrTopFlexibleBRepImp& implementation = *flexible.GetImplementation();
  implementation.SetFreezeOff();
  implementation.SetWorkingBody(workingBody);
  for (int i = 1; i <= seam.edges.Size(); ++i) {
    VyrEdge* const edge = seam.edges[i];
    VyrEdgeCurve* const curve = seam.curves[i - 1].Get();
    implementation.SetEdgeMoveOnly(edge);
    implementation.SetResCurve(edge, curve, nullptr, nullptr);
    VyrKroOutput::GetOut() << "\nRemplacement de la courbe de Edg_" << static_cast<int>(edge->GetTag()) << " avec EC_"
                           << static_cast<int>(curve->GetTag()) << "\n";
  }
  implementation.SetReplaceFrontier();
}
}  // namespace

VyrRibTopOp::ReplaceEdgCrvType CheckAndManageClosureOnFrontierImp(
    VyrBody* body, VyrBody* workingBody, VyrBody* operatorBody, VyrKroJournalList* operatorJournal,
    VyrSoftwareConfiguration* configuration, VyrGeoFactory* factory, VyrListPtrVyrFace& closedFaces,
    VyrShell** newShell, VyrTopFlexibleBRep** flexOut, VyrKroJournalList** flexJournalOut,
    VyrListPtrVyrSurface* seamSurfaces, VyrKroJournalList* followJournal, bool alwaysFollow) {
  if (VyrIsMissing({operatorBody})) return VyrRibTopOp::ReplaceEdgCrvNone;
  // newShell is filled only after a successful run, so the shell it points to must be null on
  // entry.
  if (workingBody != operatorBody || (newShell && *newShell)) {
    throw VyrTopOpIntError(kInvalidInput, "TopOpIntInvalidInput");
  }
  if (VyrIsMissing({factory, body})) return VyrRibTopOp::ReplaceEdgCrvUseless;
  const SeamEdges seam = FindSeamEdges(configuration, *factory, body, closedFaces, seamSurfaces);
  // Replacement needs a frozen body and a working body apart from it. Otherwise curves already
  // found go unused, and the answer is Failed only if one could not be made.
  if (!seam.edges.Size() || body == workingBody || !body->IsFrozen()) {
    return seam.isAnyLost ? VyrRibTopOp::ReplaceEdgCrvFailed : VyrRibTopOp::ReplaceEdgCrvUseless;
  }
  if (flexJournalOut && *flexJournalOut) ThrowBadTopology();

  auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(configuration));
  VyrTopData data(configuration, journal.get());
  std::unique_ptr<VyrTopFlexibleBRep> flexible(VyrCreateFlexibleBRepOperator(factory, &data, body));
  HandOver(*flexible, seam, operatorBody);
  // With alwaysFollow the call is made even for a null journal.
  if (followJournal || alwaysFollow) flexible->GetImplementation()->SetFollowEdgesJournal(followJournal);
  if (flexible->Run() != 0) return VyrRibTopOp::ReplaceEdgCrvFailed;
  if (flexible->GetResult() != operatorBody) ThrowBadTopology();
  // Comes after the checks on the run, so an answer of Failed leaves the operator's journal as it
  // was.
  if (operatorJournal) operatorJournal->InsertJournal(journal.get());
  if (newShell) {
    VyrEdge* image = nullptr;
    // Only the first edge is followed to find the shell. Without an image of it, the shell stays
    // null and the answer is still Done.
    flexible->GetModifiedEdge(seam.edges[1], image);
    if (!VyrIsMissing({image})) *newShell = VyrTopTools::GetShell(operatorBody, image);
  }
  if (flexOut && flexJournalOut) {
    *flexOut = flexible.release();
    // The local reference ends with this function, so the caller gets one of its own and has to
    // release it.
    journal->AddRef();
    *flexJournalOut = journal.get();
  }
  return VyrRibTopOp::ReplaceEdgCrvDone;
}

// body_ goes in as the operator's body. If it is there, a workingBody other than body_ makes the
// call throw, and so does a newShell that is not null.
VyrRibTopOp::ReplaceEdgCrvType VyrRibTopOp::CheckAndManageClosureOnFrontier(VyrShell* shell, VyrBody* body,
                                                                            VyrBody* workingBody,
                                                                            VyrKroJournalList* journal,
                                                                            VyrShell*& newShell) {
  VyrListPtrVyrFace faces;
  // With leading inits to skip no face is gathered, and the call below then finds nothing to
  // replace.
  for (int i = 1; i <= ribInits_.Size() && !nbLeadingInitsToSkip_; ++i) {
    VyrListPtrVyrCell cells;
    ribInits_[i]->GetListOfInitCells(cells);
    for (VyrCell* const cell : cells) {
      if (VyrIsMissing({cell})) return ReplaceEdgCrvUseless;
      if (cell->GetDimension() != 2) {
        VyrKroOutput::GetOut() << "\nInitCell de dimension <> 2\n";
        throw VyrTopOpIntError(kInvalidInput, "TopOpIntInvalidInput");
      }
      // A face of another shell is passed over, but a cell that is no face throws above, whichever
      // shell it is in.
      if (VyrTopTools::GetShell(body, cell) == shell) faces.AppendIfAbsent(static_cast<VyrFace*>(cell));
    }
  }
  if (faces.Size()) {
    VyrListPtrVyrEdge inner, border, free;
    VyrListPtrVyrFace adjacent;
    // Adds one ring of faces, those across the border edges of the start faces; the neighbours of
    // that ring are not looked for.
    GetInternalAndBorderEdge(body, faces, inner, border);
    GetAdjFaces(body, faces, border, adjacent, free);
    for (VyrFace* const face : adjacent) faces.AppendIfAbsent(face);
  }
  VyrListPtrVyrFace closedFaces;
  for (VyrFace* const face : faces) {
    const VyrSurface* const surface = face->GetSurface();
    if (VyrIsMissing({surface})) return ReplaceEdgCrvUseless;
    if (surface->IsClosedU() || surface->IsClosedV()) closedFaces.Append(face);
  }
  const ReplaceEdgCrvType answer = CheckAndManageClosureOnFrontierImp(
      body, workingBody, body_, journal_, configuration_.get(), GetFactory(), closedFaces, &newShell, nullptr, nullptr,
      &surfacesLyingOnCompl2_, journal, GetAsBlendTopOp() != nullptr);
  // Done can come with a null newShell, so the shell is tested too before the inits are updated.
  if (answer == ReplaceEdgCrvDone && newShell) UpdateInitsForClosure(newShell, body_);
  return answer;
}
