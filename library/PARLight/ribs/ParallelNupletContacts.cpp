/*
 * Finds the parameters at which a parallel nuplet starts and ends on the guide and on the rolling
 * support, and makes a solution along a shell edge whose curves lie apart. ComputeInitAndExitData
 * leads: it calls PrepareContact for each contact, which fills the tool's parameters and quality
 * flags. If there is still no solution and the rolling support is an edge, CoupleAcrossGap
 * follows. It describes the situation as a Crossing, at a start or after an arrival, lets Couple
 * compute the way, and stores the result as the nuplet's own solution.
 */
#include <array>
#include <memory>
#include <optional>

#include "EvalAndDebug.h"
#include "GapCoupling.h"
#include "ParallelNuplets.h"
#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrConnect.h"
#include "VyrDistanceMinPtCrv.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrPCurve.h"
#include "VyrParallelConnectTool.h"
#include "VyrParallelGeoNuplet.h"
#include "VyrParallelMacroTool.h"
#include "VyrParallelNuplet.h"
#include "VyrParallelTool.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrShellGaps.h"
#include "VyrSurface.h"
#include "VyrTopDistanceTool.h"
#include "VyrTopRibNupletCand.h"
#include "VyrVertex.h"
#include "VyrXParam.h"

// Where a parallel nuplet begins and ends on its supports, and the way along an edge of the shell that has a gap.

namespace {

// The result is null if the macro tool sets none. Couple dereferences it untested and relies on
// CoupleAcrossGap having tested it before.
VyrTopDistanceTool* GetDistanceTool(const VyrTopRibMacroTool& macroTool) {
  VyrTopDistanceTool* tool = nullptr;
  const_cast<VyrTopRibMacroTool&>(macroTool).GetAsParallelMacroTool()->GetDistanceTool(tool);
  return tool;
}

// Both ends of a closed edge are one place: the one that is nearer along the edge is meant.
VyrCrvParam MoveAcrossSeam(const VyrEdge& edge, const VyrCrvParam& at, double resolution) {
  const VyrEdgeCurve& curve = *edge.GetCurve();
  const VyrCrvLimits limits = edge.GetLimits();
  const VyrMathPoint place = curve.EvalPoint(at);
  // One end farther away than the resolution is enough to show that the edge does not close at
  // this place, and the parameter stays.
  for (const VyrCrvParam& end : {limits.GetLow(), limits.GetHigh()}) {
    if (curve.EvalPoint(end).DistanceTo(place) > resolution) return at;
  }
  VyrCrvParam middle;
  middle.SetParam(0.5, limits);
  // The opposite end is returned: on a closed edge from 0 to 10, parameter 10 lies above the
  // middle 5 and becomes 0, while 0 becomes 10.
  return at > middle ? limits.GetLow() : limits.GetHigh();
}

// False when the vertex has no place on an edge support.
bool PutOnSupport(const VyrTopRibSupport& support, int number, const VyrSupContact& contact,
                  VyrSoftwareConfiguration* configuration, VyrXParam& param) {
  VyrVertex* const vertex = contact.GetEndVertex();
  if (auto* const face = VyrAs<VyrFace>(support.GetSuppCell())) {
    VyrCell* const through = contact.GetLinkCell() ? contact.GetLinkCell() : contact.GetTrackCell();
    VyrSurParam& at = *param.GetSurParam();
    // The link cell goes before the track cell as the way to the vertex. If no geometry is found
    // through it, the vertex's point is converted to surface parameters instead.
    if (!GetGeometryOn(configuration, face, through, vertex, at))
      face->GetSurface()->GetParam(vertex->GetMathPoint(), at);
    return true;
  }
  auto* const edge = VyrAs<VyrEdge>(support.GetSuppCell());
  // A support that is neither face nor edge counts as success and leaves the parameter untouched.
  if (!edge) return true;
  auto* const link = VyrAs<VyrVertex>(contact.GetLinkCell());
  // On the rolling support a linking vertex replaces the contact's own end vertex from the start.
  // On the guide it is only the second choice, when the end vertex has no point on the edge.
  const VyrPointOnEdgeCurve* point =
      number == kRolling && link ? nullptr : TopologicalBasic::GetGeometryOn(vertex, edge);
  // A track's own end vertex knows the edge that it comes from, the vertex behind it knows the next one too.
  if (!point && link) point = TopologicalBasic::GetGeometryOn(link, edge);
  // Its own parameter may be one of a neighbour on the same line.
  return point && point->GetCrvParamOn(edge->GetCurve(), *param.GetCrvParam());
}

}  // namespace

// True does not promise a solution: it is also returned when a previous nuplet has ended its gap,
// and then no contact is prepared at all. False comes from a missing tool, from a contact that has
// no place on its edge, or from a gap that could not be crossed.
bool VyrParallelNuplet::ComputeInitAndExitData(int direction) {
  auto* const tool = static_cast<VyrParallelTool*>(GetTool());
  VyrTopRibMacroTool* const macroTool = tool ? tool->GetMacroTool() : nullptr;
  if (!macroTool) return false;
  VyrCell* const guide = GetSupp(kGuide)->GetSuppCell();
  auto* const previous = static_cast<VyrParallelNuplet*>(tool->GetPrevNuplet());
  if (previous && static_cast<VyrParallelGeoNuplet*>(previous->GetGeoNuplet())->IsEndOfGap()) {
    VyrKroOutput::GetOut() << "KPW: Wrong JE: ReportInit avoided\n";
    return true;
  }
  if (guide && guide->GetDimension() == 1) {
    VyrTopDistanceTool* const distanceTool = GetDistanceTool(*macroTool);
    if (VyrIsMissing({distanceTool})) return false;
    distanceTool->SetShellBody(macroTool->GetSupportBody(kRolling));
  }

  // The bound is inclusive, since contact 0 comes on top of the exit contacts: two exits make
  // three calls.
  for (int k = 0; k <= tool->GetNbExitContact(); ++k) {
    if (!PrepareContact(k, direction)) return false;
  }
  if (ReadGeoNuplet() || GetSupp(kRolling)->GetDimension() != 1) return true;
  // An error while the gap is crossed counts as a failure to cross it; one thrown by
  // PrepareContact is not caught here.
  try {
    return CoupleAcrossGap(direction);
  } catch (const VyrError&) {
    return false;
  }
}

// Puts contact k on both supports, then tries to report it on the next support by an edge. A
// contact that is not found is no failure: it only lowers the quality flags and the method still
// returns true. False means that an end vertex has no place on its edge support.
bool VyrParallelNuplet::PrepareContact(int k, int direction) {
  auto& tool = static_cast<VyrParallelTool&>(*GetTool());
  std::array<VyrSupContact, 2> contacts;
  bool isFound = tool.GetContacts(k, direction, this, contacts.data());
  tool.SetTopQuality(k, isFound);
  bool mayReport = true;
  int seamSupport = 0, sharing = 0;
  const VyrVertex* shared = nullptr;
  VyrXParam params[2];
  for (int j = kGuide; isFound && j <= kRolling; ++j) {
    const VyrTopRibSupport& support = *GetSupp(j);
    // Supports count from 1, while contacts and params count from 0, hence the j - 1 throughout.
    const VyrSupContact& contact = contacts[j - 1];
    if (!support.HasSuppCell() || !contact.GetEndVertex()) {
      tool.SetTopQuality(k, false);
      isFound = false;
      break;
    }
    VyrXParam& param = *tool.GetContactXParam(k, j);
    if (!PutOnSupport(support, j, contact, GetSoftwareConfiguration(), param)) return false;
    const int type = GetSolTypeOnSupport(j);
    // A solution outside a closed edge belongs to the other side of the seam, so its parameter
    // moves to the opposite end. The support's number is kept for the report below.
    if (param.GetDimension() == 1 && (type & VyrTopRibSupport::kOutside)) {
      seamSupport = j;
      const auto& edge = static_cast<const VyrEdge&>(*support.GetSuppCell());
      *param.GetCrvParam() = MoveAcrossSeam(edge, *param.GetCrvParam(), GetFactory()->GetResolution());
    }
    params[j - 1] = param;
    // Counts the supports whose contact lies inside and ends at the same vertex. If guide and
    // shell share that vertex the count reaches 2, the contact is singular, and it is not reported
    // on a next support.
    if (type & VyrTopRibSupport::kInside) {
      if (!shared) shared = contact.GetEndVertex();
      if (contact.GetEndVertex() == shared) ++sharing;
    }
    if (sharing > 1) {
      tool.SetSingular(k, true);
      mayReport = false;
    }
  }

  bool isReported = false;
  if (isFound && !ReadGeoNuplet() && mayReport) {
    const auto isOnEdge = [&](int j) { return (contacts[j - 1].GetContactType() & VyrSupContact::kOnLink) != 0; };
    // With no contact on a link both numbers stay 0 and the loop below reports nothing. With both
    // on a link, the guide goes first only if its link cell is its own end vertex. The sum of the
    // two numbers less the first gives the other one.
    int first = isOnEdge(kGuide) ? kGuide : isOnEdge(kRolling) ? kRolling : 0, second = 0;
    if (isOnEdge(kGuide) && isOnEdge(kRolling)) {
      const VyrSupContact& onGuide = contacts[kGuide - 1];
      first = onGuide.GetLinkCell() == onGuide.GetEndVertex() ? kGuide : kRolling;
      second = kGuide + kRolling - first;
    }
    for (const int support : {first, second}) {
      // The second support is tried only if the report by the first one failed.
      if (!support || isReported) continue;
      VyrTopRibSupport* created = nullptr;
      isReported = ReportOnNextByEdge(support, kGuide + kRolling - support, seamSupport, contacts.data(), params,
                                      tool.GetConnectTool(0), static_cast<short>(direction), created);
      // A support created by the report is owned here and deleted at the end of this pass, after
      // the candidates have been set back.
      const std::unique_ptr<VyrTopRibSupport> owned(created);
      VyrTopRibNupletCand* const candidates = created ? tool.GetCandidates(direction) : nullptr;
      if (candidates) candidates->ResetToPrevCandidate();
    }
    // The parameters go back to the tool even if no report succeeded, because the calls above
    // worked on the local copies.
    for (int j = kGuide; j <= kRolling; ++j) *tool.GetContactXParam(k, j) = params[j - 1];
  }
  tool.SetMathQuality(k, isReported);
  return true;
}

namespace {

// What the parallel of a gap is made from: the guide with the place that was reached, and the edge of the shell whose
// curves lie apart, with the faces on which the parallel arrives and goes on.
struct Crossing {
  VyrEdge* guide = nullptr;
  VyrPointOnEdgeCurve* onGuide = nullptr;
  VyrEdge* rolling = nullptr;
  VyrPointOnEdgeCurve* onRolling = nullptr;  // none when it begins in the gap
  // Until GetOtherBoundingFace has run, the second face is null, and the first is set only when
  // the parallel arrives from a face.
  VyrFace *from = nullptr, *to = nullptr;
  std::optional<VyrMathPoint> arrival;  // from a face
};

Crossing StartInGap(const VyrTopRibNuplet& nuplet) {
  Crossing crossing;
  crossing.guide = VyrAs<VyrEdge>(GetSupportCell(nuplet, kGuide));
  crossing.rolling = VyrAs<VyrEdge>(GetSupportCell(nuplet, kRolling));
  short inWire = 1;
  nuplet.GetMacroTool()->GetSupportDomain(kGuide)->GetPosition(crossing.guide, &inWire);
  VyrPointOnEdgeCurve *start = nullptr, *end = nullptr;
  if (crossing.guide) crossing.guide->GetEndPoints(start, end);
  // The start is meant in the sense of the wire: in an edge that lies reversed in it, the wire
  // enters at the edge's end point.
  crossing.onGuide = inWire == -1 ? end : start;
  return crossing;
}

// Reads contact 0 for the place that was reached. The result is empty if there is no such contact,
// if a needed cell or vertex is missing, or if the rolling edge has no point for it.
std::optional<Crossing> ArriveInGap(VyrParallelNuplet& nuplet, int direction) {
  std::array<VyrSupContact, 2> contacts;
  if (!static_cast<VyrParallelTool&>(*nuplet.GetTool()).GetContacts(0, direction, &nuplet, contacts.data())) return {};
  const VyrSupContact &onWire = contacts[kGuide - 1], &onShell = contacts[kRolling - 1];
  Crossing crossing;
  crossing.from = VyrAs<VyrFace>(onShell.GetBaseCell());
  auto* const link = VyrAs<VyrEdge>(onShell.GetLinkCell());
  // Coming from a face, the edge to follow is the link at its border. Otherwise the parallel is in
  // the gap already, and the nuplet's own support is the edge.
  crossing.rolling = link && crossing.from ? link : VyrAs<VyrEdge>(GetSupportCell(nuplet, kRolling));
  crossing.guide = VyrAs<VyrEdge>(onWire.GetBaseCell());
  VyrVertex* onWireVertex = onWire.GetEndVertex();
  auto* const ownGuide = VyrAs<VyrEdge>(GetSupportCell(nuplet, kGuide));
  auto* const between = VyrAs<VyrVertex>(onWire.GetLinkCell());
  if (ownGuide != crossing.guide && between && VyrAs<VyrEdge>(onShell.GetBaseCell())) {
    // It stays in the gap while its guide passes on to the next edge.
    crossing.guide = ownGuide;
    onWireVertex = between;
  }
  if (VyrIsMissing({crossing.guide, crossing.rolling, onWireVertex, onShell.GetEndVertex()})) return {};
  // This point may come out null, which CoupleAcrossGap tests. The one on the rolling edge has a
  // second choice, the linking vertex, and is required here.
  crossing.onGuide = TopologicalBasic::GetGeometryOn(onWireVertex, crossing.guide);
  crossing.onRolling = TopologicalBasic::GetGeometryOn(onShell.GetEndVertex(), crossing.rolling);
  auto* const linkVertex = VyrAs<VyrVertex>(onShell.GetLinkCell());
  if (!crossing.onRolling && linkVertex) {
    crossing.onRolling = TopologicalBasic::GetGeometryOn(linkVertex, crossing.rolling);
  }
  if (!crossing.onRolling) return {};
  if (crossing.from) crossing.arrival = onShell.GetEndVertex()->GetMathPoint();
  return crossing;
}

// The way of the parallel along the edge, the guide taken in this sense. The tool learns the side.
std::unique_ptr<VyrCouplingParallel> Couple(const Crossing& crossing, VyrParallelTool& tool, int sense) {
  VyrTopRibMacroTool& macroTool = *tool.GetMacroTool();
  VyrPointOnEdgeCurve *first = nullptr, *second = nullptr;
  crossing.rolling->GetEndPoints(first, second);
  VyrPCurve *const onFrom = crossing.rolling->GetPCurve(crossing.from), *const onTo =
                                                                            crossing.rolling->GetPCurve(crossing.to);
  VyrFace* const support = FindFaceUnder(*crossing.guide, macroTool, *GetDistanceTool(macroTool));
  if (VyrIsMissing({first, second, onFrom, onTo}) || !support) return nullptr;

  // Beside a corner of the shell it may have reached the border before that edge, and end there.
  if (crossing.arrival) {
    VyrDistanceMinPtCrv measure(nullptr, nullptr, *crossing.arrival, onFrom);
    // The arrival may miss the border curve by twice the resolution: at a resolution of 0.001, a
    // place 0.003 away gives no coupling.
    if (measure.GetDistance() > 2 * support->GetTolerance().GetResolution()) return nullptr;
  }

  // The side as the support's own normal and the guide's own sense tell it.
  short inWire = 1, onCurve = 1, inShell = 1;
  const int rank = macroTool.GetSupportDomain(kGuide)->GetPosition(crossing.guide, &inWire);
  const VyrEdgeCurve* const guideCurve = crossing.guide->GetCurve(&onCurve);
  macroTool.GetSupportDomain(kRolling)->GetPosition(support, &inShell);
  VyrIPGMConnectTool* const connectTool = tool.GetConnectTool(rank);
  if (!connectTool || connectTool->GetType() != VyrIPGMConnectTool::kParallel) return nullptr;
  // Each reversed sense flips the side and two of them cancel, so a guide that is reversed both in
  // its wire and on its curve keeps the tool's side. The connect tool is the one for the guide
  // edge's rank in the wire.
  connectTool->SetSide(tool.GetSide() * inWire * onCurve * inShell * support->GetGeometryOrientation());

  // When the way begins in the gap, the two sides aim at the two ends of the edge. After an
  // arrival both aim at the place that was reached.
  VyrPointOnEdgeCurve *wantedFrom = first, *wantedTo = second;
  if (crossing.onRolling) {
    wantedFrom = wantedTo = crossing.onRolling;
    // From where it arrived, the parallel runs on as its guide does.
    const VyrMathVector along = guideCurve->EvalFirstDerivative(crossing.onGuide->GetParam()) * sense;
    const VyrMathVector rising = crossing.rolling->GetCurve()->EvalFirstDerivative(crossing.onRolling->GetParam());
    // The sign of the product tells whether the guide runs with rising parameters of the edge.
    // With ends at 0 and 10, a positive product keeps 10 as the goal and a negative one takes 0.
    // The goal must be chosen before the first point is replaced by the reached place.
    if ((first->GetParam() < second->GetParam()) != (along * rising > 0)) second = first;
    first = crossing.onRolling;
  }
  std::unique_ptr<VyrCouplingParallel> coupling = GapCoupling{
      *crossing.rolling,
      {{{crossing.guide, crossing.onGuide, onFrom, wantedFrom}, {crossing.guide, crossing.onGuide, onTo, wantedTo}}},
      *support,
      static_cast<VyrParallelConnectTool&>(*connectTool),
      !crossing.onRolling,
      {first, second}}.Run();
  // Where a way would begin farther on, what is in the gap already leaves it.
  constexpr double kFarthest = 3;  // in resolutions
  const VyrEdgeCurve& curve = *crossing.rolling->GetCurve();
  VyrCrvParam start;
  // At a resolution of 0.001, a start 0.004 from the reached place is refused. If the start has no
  // parameter on the curve, the distance is not tested and the coupling stands.
  if (coupling && crossing.onRolling && coupling->GetStartPOEC()->GetCrvParamOn(&curve, start) &&
      curve.EvalPoint(start).DistanceTo(curve.EvalPoint(crossing.onRolling->GetParam())) >
          kFarthest * support->GetTolerance().GetResolution()) {
    return nullptr;
  }
  return coupling;
}

// In a corner, where several gaps meet, the guide may have its own end within them.
VyrCrvParam FindOnGuide(const Crossing& crossing, const VyrPointOnEdgeCurve& onRolling, const VyrCrvParam& at,
                        VyrBody* shell) {
  VyrPointOnEdgeCurve *low = nullptr, *high = nullptr;
  crossing.rolling->GetEndPoints(low, high);
  const double resolution = crossing.rolling->GetTolerance().GetResolution();
  // The place may lie on one side of the gap, and the edge's ends on the other one.
  const VyrEdgeCurve& curve = *crossing.rolling->GetCurve();
  VyrCrvParam onCurve;
  if (!onRolling.GetCrvParamOn(&curve, onCurve)) return at;
  const auto isHere = [&](const VyrPointOnEdgeCurve* end) {
    return end->GetMathPoint().DistanceTo(curve.EvalPoint(onCurve)) < resolution;
  };
  // Away from both ends of the rolling edge there is no corner, and the computed parameter stands.
  if (!isHere(low) && !isHere(high)) return at;
  const VyrMathPoint place = crossing.guide->GetCurve()->EvalPoint(at);
  VyrPointOnEdgeCurve *start = nullptr, *end = nullptr;
  crossing.guide->GetEndPoints(start, end);
  const auto isNear = [&](VyrVertex* vertex, const VyrPointOnEdgeCurve* point) {
    return VyrIsAcrossGaps(VyrFindGapsUnder(vertex, shell), place, point->GetMathPoint());
  };
  const bool isAtStart = isNear(crossing.guide->GetStartVertex(), start);
  // The parameter snaps to an end of the guide only if exactly one end lies across the gaps from
  // the place. With both or neither, the choice would be open and the parameter is kept.
  if (isAtStart == isNear(crossing.guide->GetEndVertex(), end)) return at;
  return (isAtStart ? start : end)->GetParam();
}

}  // namespace

bool VyrParallelNuplet::CoupleAcrossGap(int direction) {
  auto& tool = static_cast<VyrParallelTool&>(*GetTool());
  VyrTopRibMacroTool& macroTool = *tool.GetMacroTool();
  if (VyrIsMissing({GetDistanceTool(macroTool)})) return false;
  const bool isInitialisation = macroTool.GetAsParallelMacroTool()->IsEdgeInitialisation();
  std::optional<Crossing> crossing = isInitialisation ? StartInGap(*this) : ArriveInGap(*this, direction);
  if (!crossing || VyrIsMissing({crossing->guide, crossing->onGuide, crossing->rolling})) return false;
  VyrEdgeCurve* const curve = crossing->rolling->GetCurve();
  // Curves that meet within the resolution leave nothing to cross, so this is success without a
  // solution.
  if (!curve || curve->GetGap() <= GetFactory()->GetResolution()) return true;
  if (!GetOtherBoundingFace(crossing->rolling, &crossing->from, crossing->to)) return false;

  short inWire = 1, onCurve = 1;
  macroTool.GetSupportDomain(kGuide)->GetPosition(crossing->guide, &inWire);
  crossing->guide->GetCurve(&onCurve);
  // A start has no travelled direction yet, so the sense follows from how the guide lies in its
  // wire and on its curve. Otherwise orientation -1 and direction -1 give sense 1.
  const int sense = isInitialisation ? inWire * onCurve : GetOrientation() * direction;
  const std::unique_ptr<VyrCouplingParallel> coupling = Couple(*crossing, tool, sense);
  if (!coupling) return false;

  VyrBody* const shell = macroTool.GetSupportBody(kRolling);
  // The reference releases the new solution on the early returns below. The nuplet takes it over
  // only when all its parameters are set.
  const VyrRef<VyrTopRibGeoNuplet> owned(CreateGeoNuplet(nullptr));
  if (VyrIsMissing({owned.get()})) return false;
  auto& solution = static_cast<VyrParallelGeoNuplet&>(*owned);
  solution.SetTrack(1, curve);
  solution.SetCoupled(true);
  solution.SetEndOfGap(coupling->IsEndOfGap());
  solution.SetBridgeValue(curve->GetGap());
  solution.SetBridgeReference(crossing->rolling->GetPCurve(crossing->from));
  // On both tracks the way starts at side -sense and ends at side sense, so with sense -1 the
  // start is stored at side 1. Mixing them up would turn the solution round.
  solution.SetEndParam(0, -sense,
                       isInitialisation
                           ? FindOnGuide(*crossing, *coupling->GetStartPOEC(), coupling->GetStartParam(), shell)
                           : crossing->onGuide->GetParam());
  solution.SetEndParam(0, sense, FindOnGuide(*crossing, *coupling->GetEndPOEC(), coupling->GetEndParam(), shell));
  // After an arrival the track starts at the reached place itself and not at the coupling's start,
  // which may lie up to three resolutions away.
  const VyrPointOnEdgeCurve* const start = isInitialisation ? coupling->GetStartPOEC() : crossing->onRolling;
  VyrCrvParam from, to;
  if (!start->GetCrvParamOn(curve, from) || !coupling->GetEndPOEC()->GetCrvParamOn(curve, to)) return false;
  solution.SetEndParam(1, -sense, from);
  solution.SetEndParam(1, sense, to);
  SetGeoNuplet(&solution);
  SetTransition(false);
  // The tool lets go of the previous nuplet, but keeps the face from which the parallel came.
  if (tool.GetPrevNuplet()) {
    tool.SetCoupledFace(crossing->from);
    tool.SetPrevNuplet(nullptr);
  }
  return true;
}
