/*
 * Decides whether two neighbouring nuplets of a parallel rib go on into one another, and makes the
 * piece that joins them where they don't touch. CheckContinuity is the test. Where the ends lie
 * apart along an edge with a gap, it goes through FindCouplingECrvSurface to CoupleAcrossGap,
 * which leaves the crossing curve in the connexion and its end parameters on the first nuplet.
 * ConnectNuplet must later get that same nuplet and connexion, since CreateCouplingNuplet reads
 * both to build the piece that is inserted between the two. For a straight piece on one face,
 * NeedsBridge tells whether it is wanted and BridgeOnFace builds and inserts it.
 */
#include <array>
#include <cmath>
#include <memory>
#include <optional>

#include "GapCoupling.h"
#include "NupletContinuity.h"
#include "ParallelNuplets.h"
#include "TopologicalBasic.h"
#include "TrackParams.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrDistanceMinPtCrv.h"
#include "VyrEdge.h"
#include "VyrEdgeFoot.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroActivateDebug.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrMassProperties1D.h"
#include "VyrPLine.h"
#include "VyrParallelConnectTool.h"
#include "VyrParallelMacroTool.h"
#include "VyrParallelRib.h"
#include "VyrParallelTool.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrScratch.h"
#include "VyrShell.h"
#include "VyrShellGaps.h"
#include "VyrSimCurve.h"
#include "VyrTopData.h"
#include "VyrTopDistanceTool.h"
#include "VyrTopRibNupletConnexion.h"
#include "VyrTopTools.h"
#include "VyrVertex.h"

// How two parallels are joined: directly, by a straight piece on their common face, or along an edge of the shell that
// has a gap.

namespace {

// Places of the two parameters in CreateCouplingNuplet, in the order in which CoupleAcrossGap
// stores them on the first nuplet.
constexpr int kGapEdgeStart = 0, kGapEdgeEnd = 1;

// Place in the parameters of the face where a parallel ends.
std::optional<VyrSurParam> GetEndOnFace(VyrTopRibNuplet& nuplet, int side) {
  // The end parameter may come on another curve than the one on the face, so it is converted
  // before it is evaluated there. A missing curve, a missing end or a failed conversion gives no
  // place, and BridgeOnFace then inserts nothing.
  VyrPCurve* const pcurve = GetSolution(nuplet).GetReference(kParallelTrack);
  VyrCrvParam end;
  VyrCurve* curve = nullptr;
  if (!pcurve || !nuplet.GetEndParam(side, kRolling, end, &curve)) return std::nullopt;
  end = ConvertTrackParam(end, curve, pcurve);
  return end.IsUnset() ? std::nullopt : std::optional(pcurve->EvalSurParam(end));
}

// Looks at the connect tool in place 0 and gives null when there is none or it is of another type.
// The cast takes for granted that the nuplet's tool is a parallel tool.
VyrParallelConnectTool* GetParallelConnectTool(const VyrTopRibNuplet& nuplet) {
  VyrIPGMConnectTool* const tool = static_cast<VyrParallelTool*>(nuplet.GetTool())->GetConnectTool(0);
  return tool && tool->GetType() == VyrIPGMConnectTool::kParallel ? static_cast<VyrParallelConnectTool*>(tool)
                                                                  : nullptr;
}

// The edge with a gap where two parallels meet, the faces on which they lie beside it, and where they reach it.
struct GapEdge {
  // Index 0 belongs to the first nuplet and index 1 to the second in all three arrays. FindGapEdge
  // fills in the edge and the faces, FindEndsOnEdge the ends and the curves on the faces, so they
  // must run in that order.
  VyrEdge* edge = nullptr;
  VyrFace* faces[2] = {};
  VyrPointOnEdgeCurve* ends[2] = {};
  VyrPCurve* pcurves[2] = {};
};

// The two faces beside an edge, the known ones in their place.
bool FindFacesBeside(VyrEdge* edge, VyrShell* shell, VyrBody* body, VyrFace* (&faces)[2]) {
  // Needs two faces of the shell beside the edge, otherwise the given array stays as it was. With
  // faces[1] known to be found[0], faces[0] becomes found[1]. With neither known they come out as
  // found[1], found[0], and two known ones are kept.
  VyrFace* found[2] = {};
  if (VyrTopTools::GetBnddFacesOnShell(edge, shell, body, found, 2) < 2) return false;
  if (!faces[0]) faces[0] = faces[1] == found[1] ? found[0] : found[1];
  if (!faces[1]) faces[1] = faces[0] == found[0] ? found[1] : found[0];
  return true;
}

// Both contacts must be linked to a cell. If both cells are edges they must be the same one; if
// one is something else, such as a vertex, the edge of the other contact is taken.
bool FindGapEdge(const VyrSupContact (&contacts)[2], VyrTopRibMacroTool& macroTool, GapEdge& gap) {
  VyrEdge* const links[2] = {VyrAs<VyrEdge>(contacts[0].GetLinkCell()), VyrAs<VyrEdge>(contacts[1].GetLinkCell())};
  if (!contacts[0].GetLinkCell() || !contacts[1].GetLinkCell() || (links[0] && links[1] && links[0] != links[1])) {
    return false;
  }
  gap.edge = links[1] ? links[1] : links[0];
  if (!gap.edge) return false;
  // The base of a contact is no face when its nuplet lies along an edge. That place stays null and
  // is filled from the faces of the shell beside the gap edge.
  for (const int i : {0, 1}) gap.faces[i] = VyrAs<VyrFace>(contacts[i].GetBaseCell());
  if (!gap.faces[0] || !gap.faces[1]) {
    auto* const shell = VyrAs<VyrShell>(macroTool.GetSupportDomain(kRolling));
    if (!shell || !FindFacesBeside(gap.edge, shell, macroTool.GetSupportBody(kRolling), gap.faces)) return false;
  }
  return true;
}

// Where one of them does not reach the edge, it is the edge's end next to the other one.
bool FindEndsOnEdge(const VyrSupContact (&contacts)[2], VyrSoftwareConfiguration* configuration, GapEdge& gap) {
  // Gives the two points on the edge between which the coupling is to run. The curves on the faces
  // may still be null afterwards; CheckCouplingEdgeLength refuses those.
  const VyrEdgeCurve* const curve = gap.edge->GetCurve();
  for (const int i : {0, 1}) {
    VyrVertex* const vertex = contacts[i].GetEndVertex();
    gap.ends[i] = vertex ? TopologicalBasic::GetGeometryOn(vertex, gap.edge) : nullptr;
    short orientation = 1;
    gap.pcurves[i] = TopologicalBasic::GetGeometryOn(configuration, gap.edge, gap.faces[i], orientation);
  }
  // A second loop, because an end that is missing is derived from the other one, which must have
  // been looked up by then. If both are missing nothing can be derived and the result is false.
  for (const int i : {0, 1}) {
    const VyrPointOnEdgeCurve* const other = gap.ends[1 - i];
    if (gap.ends[i] || !other) continue;
    VyrCrvParam at;
    if (!other->GetCrvParamOn(curve, at)) return false;
    const VyrMathPoint place = curve->EvalPoint(at);
    VyrPointOnEdgeCurve *start = nullptr, *end = nullptr;
    gap.edge->GetEndPoints(start, end);
    if (VyrIsMissing({start, end})) return false;
    // With the known end 2 from the start of the edge and 7 from its end, the start is taken. At
    // equal distances it is the end.
    gap.ends[i] = place.DistanceTo(start->GetMathPoint()) < place.DistanceTo(end->GetMathPoint()) ? start : end;
  }
  return gap.ends[0] && gap.ends[1];
}

// What leads along the edge lies in its gap halfway. A parallel that comes back to the face that it has left may have
// been on the next face, and one that crosses the gap twice on either.
bool LeavesGap(const GapEdge& gap, const VyrEdge* const (&guides)[2], VyrParallelConnectTool& tool,
               VyrTopRibMacroTool& macroTool) {
  // True means that the coupling is to be refused. Needs both ends in the gap and a curve on both
  // guides, which FindEndsOnEdge and CoupleGuides check beforehand. Where a face or its curve is
  // not found nothing can be measured, and the answer is false.
  const bool comesBack = gap.faces[0] == gap.faces[1];
  VyrFace* faces[2] = {gap.faces[0], comesBack ? nullptr : gap.faces[1]};
  auto* const shell = VyrAs<VyrShell>(macroTool.GetSupportDomain(kRolling));
  if (!FindFacesBeside(gap.edge, shell, macroTool.GetSupportBody(kRolling), faces)) return false;
  const VyrEdgeCurve* const curve = gap.edge->GetCurve();
  // Both sides of the gap are taken at the same place of the edge, midway between the ends, so
  // that their difference is the way across the gap there.
  VyrCrvParam halfway;
  halfway.SetParam(0.5, gap.ends[0]->GetParam(), gap.ends[1]->GetParam());
  VyrMathPoint sides[2];
  for (const int i : {0, 1}) {
    const VyrPCurve* const side = gap.edge->GetPCurve(faces[i]);
    if (!side) return false;
    sides[i] = side->EvalPoint(curve->ConvertParam(halfway, side));
  }
  // Measured from the nearer guide: beyond is how far the parallel lies past the first side of the
  // gap, and room is how far the second side lies past it in the same direction. Room is negative
  // where the second side is nearer to the guide, as with faces that overlap.
  double least = VyrMathInfinite, beyond = 0, room = 0;
  for (const VyrEdge* const guide : guides) {
    const VyrCrvParam foot = VyrFindFootOn(*guide, sides[0]);
    VyrMathVector way = sides[0] - guide->GetCurve()->EvalPoint(foot);
    const double length = way.Normalize();
    if (length >= least) continue;
    least = length;
    // The distance of the tool may carry a sign, while the length from the guide has none, so its
    // absolute value is compared.
    beyond = std::abs(tool.GetDistanceAt(foot.GetParam())) - length;
    room = (sides[1] - sides[0]) * way;
  }
  const double resolution = gap.edge->GetTolerance().GetResolution();
  // Coming back to its own face, the parallel is refused only when it has passed the second side
  // by more than the resolution.
  if (comesBack) return beyond > room + resolution;
  // Example: with a distance of 10, the first side 9.7 from the guide, a room of 0.2 and a gap of
  // 0.2, beyond is 0.3 and the limit is 0.2 + 0.4 plus the resolution, so the way stays in the
  // gap. If the first side were 9.3 from the guide, beyond would be 0.7 and the way would leave
  // it.
  const double slack = 2 * curve->GetGap() + resolution;
  return beyond > std::max(room, 0.0) + slack || beyond < std::min(room, 0.0) - slack;
}

// Leads from one parallel along the edge to the other one. The contacts are those with the guides.
std::unique_ptr<VyrCouplingParallel> CoupleGuides(const std::array<VyrTopRibNuplet*, 2>& nuplets,
                                                  const VyrSupContact (&contacts)[2], const GapEdge& gap,
                                                  VyrTopRibMacroTool& macroTool) {
  // The connect tool comes from the first nuplet alone and serves both guides. Null is returned
  // when a tool, a guide edge with a curve or the face under the guide is missing, or when the way
  // would leave the gap; CoupleAcrossGap then gives up.
  VyrParallelConnectTool* const connectTool = GetParallelConnectTool(*nuplets[0]);
  VyrTopDistanceTool* distanceTool = nullptr;
  if (VyrParallelMacroTool* const parallelTool = macroTool.GetAsParallelMacroTool()) {
    parallelTool->GetDistanceTool(distanceTool);
  }
  if (!connectTool || !distanceTool) return nullptr;

  VyrEdge* guides[2];
  VyrPointOnEdgeCurve* ends[2];
  for (const int i : {0, 1}) {
    guides[i] = VyrAs<VyrEdge>(GetSupportCell(*nuplets[i], kGuide));
    if (!guides[i] || !guides[i]->GetCurve()) return nullptr;
    VyrVertex* const vertex = contacts[i].GetEndVertex();
    // Null where the guide has no end vertex at this contact. The coupling is still tried.
    ends[i] = vertex ? TopologicalBasic::GetGeometryOn(vertex, guides[i]) : nullptr;
  }
  VyrFace* const guideFace = FindFaceUnder(*guides[0], macroTool, *distanceTool);
  if (!guideFace || LeavesGap(gap, guides, *connectTool, macroTool)) return nullptr;

  // The way passes from one guide curve to another here, so the connect tool is given the second
  // guide as well before the coupling runs.
  if (guides[0]->GetCurve() != guides[1]->GetCurve()) {
    connectTool->SetAttributes({macroTool.GetSupportBody(kRolling), macroTool.GetSupportDomain(kRolling),
                                macroTool.GetSupportDomain(kGuide), guides[1]});
  }
  return GapCoupling{
      *gap.edge,
      {{{guides[0], ends[0], gap.pcurves[0], gap.ends[0]}, {guides[1], ends[1], gap.pcurves[1], gap.ends[1]}}},
      *guideFace,
      *connectTool}
      .Run();
}

// A way along the edge leads on from whichever guide does not end there.
void SetSupports(VyrTopRibNupletConnexion& connexion, VyrTopRibNuplet& nuplet1, VyrTopRibNuplet& nuplet2,
                 const VyrSupContact (&onGuide)[2], VyrEdgeCurve* crossing, short orientation) {
  // CreateCouplingNuplet takes the first support of each pair, so the choice of guides[0] decides
  // on which guide the coupling piece is built. If the guides differ and neither contact is on a
  // link, both stay null and no piece is made.
  VyrTopRibSupport* guides[2] = {};
  if (GetSupportCell(nuplet1, kGuide) == GetSupportCell(nuplet2, kGuide)) {
    guides[0] = nuplet1.GetSupp(kGuide), guides[1] = nuplet2.GetSupp(kGuide);
  } else if (onGuide[0].GetContactType() & VyrSupContact::kOnLink) {
    guides[0] = nuplet2.GetSupp(kGuide);
  } else if (onGuide[1].GetContactType() & VyrSupContact::kOnLink) {
    guides[0] = nuplet1.GetSupp(kGuide);
  }
  connexion.SetSupp(0, new VyrTopRibSuppConnexion(nullptr, orientation, guides));
  // If the first nuplet itself runs along an edge, the support of the second one takes its place,
  // since it goes first in the pair.
  const bool isOnEdge = VyrAs<VyrEdge>(GetSupportCell(nuplet1, kRolling));
  VyrTopRibSupport* const rolling[2] = {(isOnEdge ? nuplet2 : nuplet1).GetSupp(kRolling), nuplet2.GetSupp(kRolling)};
  // The crossing curve travels as the common geometry of this support, which is where
  // CreateCouplingNuplet looks for it.
  connexion.SetSupp(1, new VyrTopRibSuppConnexion(crossing, orientation, rolling));
}

// At a vertex of the wire the parallel may pass to another face without touching its edge: what lies between is no
// longer than a point.
bool AreOnePlace(VyrTopRibNuplet& nuplet, int side, VyrTopRibNuplet& next) {
  // Asked after the base class has found no continuity. Both guides must be linked to the same
  // vertex and both parallels lie on faces, which may differ; then ends no farther apart than the
  // resolution count as one place.
  const VyrCell* const corner = GetContact(nuplet, side, kGuide).GetLinkCell();
  const VyrVertex *const from = nuplet.GetEndVertex(side, kRolling), *const to = next.GetEndVertex(-side, kRolling);
  return VyrAs<const VyrVertex>(corner) && corner == GetContact(next, -side, kGuide).GetLinkCell() && from && to &&
         VyrAs<VyrFace>(GetSupportCell(nuplet, kRolling)) && VyrAs<VyrFace>(GetSupportCell(next, kRolling)) &&
         from->GetMathPoint().DistanceTo(to->GetMathPoint()) <= nuplet.GetFactory()->GetResolution();
}

// A parallel that crosses the gap of an edge at a slant ends on one side of it and goes on farther along the other.
bool LieApartAlongGap(VyrTopRibNuplet& nuplet, int side, VyrTopRibNuplet& next, int nextSide) {
  // Both ends must be linked to the same edge. A true result also guarantees that this edge and
  // both end vertices exist, which CheckContinuity and Overlap rely on without asking again.
  const auto* const edge = VyrAs<VyrEdge>(GetContact(nuplet, side, kRolling).GetLinkCell());
  const VyrVertex *const from = nuplet.GetEndVertex(side, kRolling), *const to = next.GetEndVertex(nextSide, kRolling);
  if (!edge || edge != GetContact(next, nextSide, kRolling).GetLinkCell() || !from || !to) return false;
  constexpr double kShortest = 5;  // in resolutions
  // The larger of two limits counts: one grows with the gap, since a plain step across it is no
  // way along it, and the other keeps tiny gaps from being coupled over noise. With a resolution
  // of 0.001 the second limit is 0.005.
  const double least =
      std::max(kVyrLongestWayAcross * edge->GetCurve()->GetGap(), kShortest * nuplet.GetFactory()->GetResolution());
  return from->GetMathPoint().DistanceTo(to->GetMathPoint()) > least;
}

// Where the faces overlap the next piece begins before this one ends. Nothing leads back along their edge.
bool Overlap(VyrTopRibNuplet& nuplet, int side, const VyrTopRibNuplet& next, int nextSide) {
  // Both end vertices must exist; LieApartAlongGap has seen to that. The way to the next piece is
  // compared with the outgoing tangent: a negative product means that the next piece begins behind
  // this end. Without a tangent no overlap is reported.
  const VyrMathVector way =
      next.GetEndVertex(nextSide, kRolling)->GetMathPoint() - nuplet.GetEndVertex(side, kRolling)->GetMathPoint();
  VyrMathVector onward;
  return nuplet.EvalTangentOnNuplet(side, kRolling, onward) && way * onward < 0;
}

// Along an edge of the guide its parallel only goes on: the next part does not begin before this one.
bool LeadsBack(const VyrTopRibNuplet& nuplet, int side, const VyrTopRibNuplet& next, int nextSide) {
  // Compares parameters on the common guide: the start of this nuplet, its end, and the near end
  // of the next. With 2, 5 and 1 the product is 3 * -1, so the next part begins before this one
  // and leads back. With 2, 5 and 4 it is 3 * 2: beginning a little before the end is allowed.
  const auto* const guide = VyrAs<VyrEdge>(GetSupportCell(nuplet, kGuide));
  const VyrVertex* const vertices[] = {nuplet.GetEndVertex(-side, kGuide), nuplet.GetEndVertex(side, kGuide),
                                       next.GetEndVertex(nextSide, kGuide)};
  if (!guide || guide != GetSupportCell(next, kGuide) || !vertices[0] || !vertices[1] || !vertices[2]) return false;
  double at[3];
  for (const int i : {0, 1, 2}) at[i] = VyrFindFootOn(*guide, vertices[i]->GetMathPoint()).GetParam();
  return (at[1] - at[0]) * (at[2] - at[0]) < 0;
}

// On a face the next piece ends where this one does, or before that on the guide. Over a gap both faces may tell of the
// same way, and right along an edge both do.
bool AddsNothing(const VyrTopRibNuplet& nuplet, int side, const VyrTopRibNuplet& next, bool mayRunAlongEdge) {
  // Compares where both nuplets end in the same direction on a common guide. A nuplet is not
  // compared with itself, and a guide that closes at one vertex is left out, as the order of its
  // parameters does not tell what comes first.
  const auto* const guide = VyrAs<VyrEdge>(GetSupportCell(nuplet, kGuide));
  const VyrCell* const face = GetSupportCell(next, kRolling);
  const VyrVertex* const vertices[] = {nuplet.GetEndVertex(-side, kGuide), nuplet.GetEndVertex(side, kGuide),
                                       next.GetEndVertex(side, kGuide)};
  if (&nuplet == &next || !guide || guide != GetSupportCell(next, kGuide) || !VyrAs<VyrFace>(face) || !vertices[0] ||
      !vertices[1] || !vertices[2] || guide->GetStartVertex() == guide->GetEndVertex()) {
    return false;
  }
  const double resolution = guide->GetTolerance().GetResolution();
  // Ends at the same place on the guide leave the parameters without an order. The next piece then
  // adds nothing only if it lies on the same face and its parallel ends at the same point, too.
  if (vertices[1]->GetMathPoint().DistanceTo(vertices[2]->GetMathPoint()) <= resolution) {
    const VyrVertex *const end = nuplet.GetEndVertex(side, kRolling), *const other = next.GetEndVertex(side, kRolling);
    return face == GetSupportCell(nuplet, kRolling) && end && other &&
           end->GetMathPoint().DistanceTo(other->GetMathPoint()) <= resolution;
  }
  // Two solutions that run against the guide in different senses can't be compared by their ends.
  // This is waived where both are in confusion on the two supports, and the caller allows that at
  // the newest level only.
  const bool isAlongEdge =
      mayRunAlongEdge && GetSolTypeOfBoth(nuplet) & GetSolTypeOfBoth(next) & VyrTopRibSupport::kConfused;
  if (!isAlongEdge && GetSolution(nuplet).RunsAgainstGuide() != GetSolution(next).RunsAgainstGuide()) return false;
  double at[3];
  for (const int i : {0, 1, 2}) at[i] = VyrFindFootOn(*guide, vertices[i]->GetMathPoint()).GetParam();
  // With this nuplet from 2 to 6 and the next one ending at 4 the product is 4 * -2, so the next
  // one adds nothing. Ending at 8 it gives 4 * 2 and the piece is kept. The product also works for
  // falling parameters.
  return (at[1] - at[0]) * (at[2] - at[1]) < 0;
}

// The foot of a vertex on a curve, within its limits.
VyrCrvParam GetFoot(const VyrMathPoint& point, VyrCurve* curve) {
  VyrDistanceMinPtCrv nearest(nullptr, nullptr, point, curve);
  nearest.Run();
  return nearest.GetCurveParam();
}

}  // namespace

bool VyrParallelRib::CheckContinuity(VyrTopRibNuplet* nuplet1, int side1, VyrTopRibNuplet* nuplet2, int side2,
                                     VyrTopRibNupletConnexion*& connexion, VyrRawCollint* /*ignoredSupports*/,
                                     bool /*rollingOnly*/, VyrRawColldouble* gaps) {
  if (!nuplet1) throw VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
  const bool isNewest = VyrIsAtLevel(GetSoftwareConfiguration(), VyrNewestKroLevel);
  // Stands before the base class check, so a piece that adds nothing is turned down before a
  // connexion is made for it. Opposite sides mean that the rib goes on in one direction.
  if (nuplet2 && side1 == -side2 && AddsNothing(*nuplet1, side1, *nuplet2, isNewest)) return false;
  // A refusal by the base class is not final: ends at one place, or ends that a straight piece on
  // the face can join, still count as continuous.
  if (!VyrTopRib::CheckContinuity(nuplet1, side1, nuplet2, side2, connexion, nullptr, false, gaps)) {
    return nuplet2 && side1 == -side2 &&
           (AreOnePlace(*nuplet1, side1, *nuplet2) || NeedsBridge(*nuplet1, side1, *nuplet2));
  }
  if (nuplet2 && LieApartAlongGap(*nuplet1, side1, *nuplet2, side2)) {
    // The rib closes only where its guide has come round, too.
    const VyrVertex *const from = nuplet1->GetEndVertex(side1, kGuide), *const to =
                                                                            nuplet2->GetEndVertex(side2, kGuide);
    const double gap = VyrAs<VyrEdge>(GetContact(*nuplet1, side1, kRolling).GetLinkCell())->GetCurve()->GetGap();
    // A nuplet with an index is already in the rib, so two of them mean that the rib is about to
    // close. If their guide ends are farther apart than a way across the gap, the connexion is
    // deleted and set to null, so that the caller is not left with a dangling one.
    if (GetNupletIndex(nuplet1) && GetNupletIndex(nuplet2) && from && to &&
        from->GetMathPoint().DistanceTo(to->GetMathPoint()) > kVyrLongestWayAcross * gap) {
      delete std::exchange(connexion, nullptr);
      return false;
    }
    // The coupling is tried on a connexion of its own and replaces the one from the base class
    // only if it succeeds. Get() is asked as well because FindCouplingECrvSurface can be true
    // without having made a connexion.
    VyrNewConnexion alongEdge;
    if (!Overlap(*nuplet1, side1, *nuplet2, side2) &&
        FindCouplingECrvSurface(nuplet1, side1, nuplet2, side2, alongEdge.Renew()) && alongEdge.Get()) {
      alongEdge.MoveTo(connexion);
    }
  }
  if (!nuplet2 || !VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Corner_ReportInit_Fix)) return true;

  // Around a vertex a solution in confusion gives way to the one that the rib has already.
  const int last = GetSize();
  // The check below concerns a second candidate after the same nuplet: nuplet1 goes around a
  // vertex of the guide and is the last but one, so the rib's last nuplet already follows it. In
  // all other cases the answer is already settled.
  if (!(GetSolTypeOfBoth(*nuplet2) & VyrTopRibSupport::kConfused) || last < 2 || last <= GetEndOfRib() ||
      !VyrAs<VyrVertex>(GetSupportCell(*nuplet1, kGuide)) || nuplet1 != GetNuplet(last - 1)) {
    return true;
  }
  VyrTopRibNuplet* const present = GetNuplet(last);
  const VyrCell* const face = GetSupportCell(*nuplet1, kRolling);
  // The nuplet that is present has priority only if it is on the same face and inside on both
  // supports.
  if (!VyrAs<const VyrFace>(face) || face != GetSupportCell(*present, kRolling) ||
      !(GetSolTypeOfBoth(*present) & VyrTopRibSupport::kInside)) {
    return true;
  }
  VyrNewConnexion made;
  // A trial with the base class alone, whose connexion is not handed on. If the present nuplet
  // does follow nuplet1, the confused one is refused and its connexion deleted.
  if (!VyrTopRib::CheckContinuity(nuplet1, side1, present, side2, made.Renew(), nullptr, false, nullptr)) return true;
  VyrKroOutput::GetOut() << "KPW:::Not inserting the Confused Nuplet\n";
  delete std::exchange(connexion, nullptr);
  return false;
}

bool VyrParallelRib::NeedsBridge(VyrTopRibNuplet& nuplet, int side, VyrTopRibNuplet& next) const {
  // The face and the corner at which both guides meet must be given, and this nuplet's guide must
  // be an edge. Two nuplets that are both in the rib already get no bridge. From the level named
  // here on, both parallels must lie on the same face.
  const VyrCell* const face = GetSupportCell(nuplet, kRolling);
  const VyrCell* const corner = GetContact(nuplet, side, kGuide).GetLinkCell();
  if (!VyrAs<const VyrFace>(face) || !VyrAs<const VyrVertex>(corner) ||
      !VyrAs<VyrEdge>(GetSupportCell(nuplet, kGuide)) || corner != GetContact(next, -side, kGuide).GetLinkCell() ||
      (face != GetSupportCell(next, kRolling) &&
       VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Parallel_CheckContinuityFix)) ||
      (GetNupletIndex(&nuplet) && GetNupletIndex(&next))) {
    return false;
  }
  const VyrVertex *const from = nuplet.GetEndVertex(side, kRolling), *const to = next.GetEndVertex(-side, kRolling);
  if (!from || !to) return false;
  const VyrMathVector way = to->GetMathPoint() - from->GetMathPoint();
  // Lines that cross beside a tip of the shell are cut instead: the next one begins behind.
  constexpr double kBack = 0.7;  // cosine
  // A cosine below -0.7 means that the way to the next piece turns back by more than about 134
  // degrees from the tangent. Without a tangent the piece is not taken to lead back.
  VyrMathVector onward;
  const bool leadsBack =
      nuplet.EvalTangentOnNuplet(side, kRolling, onward) && way * onward < -kBack * way.Norm() * onward.Norm();
  return way.Norm() > GetFactory()->GetResolution() && !leadsBack;
}

// Returns the index of the rib's new end nuplet, or the given index if nothing was inserted. The
// nuplet at that index must lie on a face, as the cast below does not check it; NeedsBridge asks
// for this.
int VyrParallelRib::BridgeOnFace(int index, int direction, VyrTopRibNuplet& next) {
  VyrGeoFactory* const factory = GetFactory();
  VyrTopRibNuplet& end = *GetNuplet(index);
  const std::optional<VyrSurParam> from = GetEndOnFace(end, direction), to = GetEndOnFace(next, -direction);
  if (!from || !to) return index;
  VyrSurface* const surface = static_cast<VyrFace*>(GetSupportCell(end, kRolling))->GetSurface();
  // The line is drawn in the sense of the rib, not in that of growth: when the rib grows backwards
  // it starts at the new nuplet and ends at the present one.
  VyrPLine* const line =
      direction == 1 ? factory->CreatePLine(surface, *from, *to) : factory->CreatePLine(surface, *to, *from);
  if (!line) return index;
  // The tracks hold it from then on.
  const VyrScratch<VyrSimCurve> curve(factory, factory->CreateSimCurve(line));

  // The bridge keeps the guide and the face of the nuplet from which it starts. It is a working
  // nuplet that yields the transition nuplets and goes at the end of the method; what enters the
  // rib comes from the lists.
  VyrTopRibSupport* supports[2] = {end.GetSupp(kGuide), end.GetSupp(kRolling)};
  VyrTopRibTool* const tool = GetMacroTool()->GetTool(nullptr, 2);
  const std::unique_ptr<VyrTopRibNuplet> bridge(tool->CreateNuplet(supports, 2));
  bridge->SetTool(tool);
  VyrArrayOfNupletsLists lists;
  AsParallel(*bridge).ComputeTransitionNuplets(curve.Get(), direction, lists);
  int result = index;
  if (lists.GetNbLists() && lists.GetNbNupletsInList(1)) {
    int first = 1, last = lists.GetNbNupletsInList(1);
    // Marked before they are inserted, so that they are in the rib as transitions from the start.
    for (VyrTopRibNuplet* const nuplet : lists.GetList(1)) nuplet->SetTransition(true);
    VyrTopRibNupletConnexion* none = nullptr;
    VyrTopRib::InsertAt(index, direction, none, lists.GetList(1), first, last, false, nullptr);
    result = GetEndNupletIndex(direction);
  }
  lists.CleanNuplets(0, true);
  return result;
}

// Rules out the cases with nothing to couple: an older level, two equal sides, a dimension other
// than 2, a guide that is no edge, or a next part that leads back. The rest is left to
// CoupleAcrossGap.
bool VyrParallelRib::FindCouplingECrvSurface(VyrTopRibNuplet* nuplet1, int side1, VyrTopRibNuplet* nuplet2, int side2,
                                             VyrTopRibNupletConnexion*& connexion) {
  VyrGeoFactory* const factory = GetFactory();
  if (!VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Parallel_MissingSolTask) || side1 == side2 ||
      !nuplet1 || !nuplet2 || nuplet1->GetDimension() != 2 || !factory ||
      !VyrAs<VyrEdge>(GetSupportCell(*nuplet1, kGuide)) || LeadsBack(*nuplet1, side1, *nuplet2, side2)) {
    return false;
  }
  bool isCoupled = false;
  const VyrSupContact contacts[2] = {GetContact(*nuplet1, side1, kRolling), GetContact(*nuplet2, side2, kRolling)};
  // A geometric failure on the way counts as not coupled, so that the fallback below still gets
  // its turn.
  try {
    isCoupled = CoupleAcrossGap(*nuplet1, side1, *nuplet2, side2, contacts, connexion);
  } catch (const VyrError&) {
  }
  const auto hasCoupledSolution = [](const VyrTopRibNuplet& nuplet) {
    const auto* const solution = static_cast<const VyrParallelGeoNuplet*>(nuplet.ReadGeoNuplet());
    return solution && solution->IsCoupled();
  };
  // Even without a new coupling the answer is yes if a connexion is there, both parallels are
  // linked to the same cell and one of them is already a coupled solution: the way along the edge
  // exists then.
  return isCoupled ||
         (connexion && contacts[0].GetLinkCell() && contacts[0].GetLinkCell() == contacts[1].GetLinkCell() &&
          (hasCoupledSolution(*nuplet1) || hasCoupledSolution(*nuplet2)));
}

// Runs from cheap checks to costly geometry. The connexion is created near the end, so a failure
// before that leaves the caller's pointer as it was. The factory must exist, which
// FindCouplingECrvSurface has checked.
bool VyrParallelRib::CoupleAcrossGap(VyrTopRibNuplet& nuplet1, int side1, VyrTopRibNuplet& nuplet2, int side2,
                                     const VyrSupContact (&contacts)[2], VyrTopRibNupletConnexion*& connexion) {
  VyrGeoFactory& factory = *GetFactory();
  VyrSoftwareConfiguration* const configuration = GetSoftwareConfiguration();
  const double resolution = factory.GetResolution();
  GapEdge gap;
  if (!FindGapEdge(contacts, *GetMacroTool(), gap)) return false;
  VyrEdgeCurve* const rolling = gap.edge->GetCurve();
  // At a flat angle the ends lie apart along an edge whose curves are within the resolution, too.
  constexpr double kLeastGap = 0.001;  // in resolutions
  // The limit lies far below the resolution: with a resolution of 0.001 a gap up to 0.000001 is
  // refused. A gap between that and the resolution is still coupled.
  if (!rolling || rolling->GetGap() <= kLeastGap * resolution) return false;
  // The gap is noted on both nuplets as soon as one of them lies on a face, and it stays noted if
  // the coupling fails further down.
  if (VyrAs<VyrFace>(contacts[0].GetBaseCell()) || VyrAs<VyrFace>(contacts[1].GetBaseCell())) {
    AsParallel(nuplet1).SetCouplingGap(rolling->GetGap());
    AsParallel(nuplet2).SetCouplingGap(rolling->GetGap());
  }
  if (!FindEndsOnEdge(contacts, configuration, gap)) return false;
  // Starts at zero because CheckCouplingEdgeLength may return before it measures the gap; the test
  // below then gives false.
  double distance = 0;
  if (!CheckCouplingEdgeLength(gap.pcurves[0], gap.pcurves[1], contacts[0].GetEndVertex(), contacts[1].GetEndVertex(),
                               gap.edge, distance)) {
    // The stretch along the edge is too short for a piece, but the faces are more than the
    // resolution apart. True without a connexion tells the caller that the two belong together
    // though nothing was made to join them.
    return distance > resolution && !connexion;
  }

  const VyrSupContact onGuide[2] = {GetContact(nuplet1, side1, kGuide), GetContact(nuplet2, side2, kGuide)};
  const std::unique_ptr<VyrCouplingParallel> coupling =
      CoupleGuides({&nuplet1, &nuplet2}, onGuide, gap, *GetMacroTool());
  if (!coupling) return false;
  VyrPointOnEdgeCurve* ends[2] = {};
  VyrEdgeCurve* const crossing = coupling->GetEdgeCurve(ends[0], ends[1]);
  VyrCrvParam start, end;
  if (!crossing || !ends[0]->GetCrvParamOn(crossing, start) || !ends[1]->GetCrvParamOn(crossing, end)) return false;
  // Kept on the first nuplet for CreateCouplingNuplet, which fetches them from there when the
  // piece is built.
  AsParallel(nuplet1).SetParamsOnEdgeCurve(start, end);
  // For side 1 with start 4 and end 1 the product is 3, so the crossing curve runs against the rib
  // and the orientation is -1. For side -1 the same parameters give -3 and the orientation stays
  // 1.
  const bool isReversed =
      side1 * (start.GetParam() - end.GetParam()) >= factory.GetTolerance().GetParametricTolerance();
  const short orientation = isReversed ? -1 : 1;

  if (!connexion) connexion = new VyrTopRibNupletConnexion(nuplet1.GetDimension());
  SetSupports(*connexion, nuplet1, nuplet2, onGuide, crossing, orientation);
  return true;
}

// Gives the size of the gap through the last argument and tells whether the stretch between both
// vertices is longer than the resolution. The gap is set before the length is judged, so it is
// valid also when the stretch is merely too short.
bool VyrParallelRib::CheckCouplingEdgeLength(VyrPCurve* curve1, VyrPCurve* curve2, VyrVertex* vertex1,
                                             VyrVertex* vertex2, VyrEdge* edge, double& gap) {
  const VyrGeoFactory* const factory = GetFactory();
  if (!curve1 || !curve2 || !factory || !vertex1 || !vertex2) return false;
  VyrPCurve* const curves[2] = {curve1, curve2};
  VyrVertex* const vertices[2] = {vertex1, vertex2};
  VyrCrvParam at[2][2];  // of each vertex on each curve
  for (const int i : {0, 1}) {
    const VyrPointOnEdgeCurve* const point = TopologicalBasic::GetGeometryOn(vertices[i], edge);
    if (!point) return false;
    for (const int k : {0, 1}) {
      if (!point->GetCrvParamOn(curves[k], at[i][k])) return false;
    }
  }
  gap = 0;
  double length = 0;
  for (const int i : {0, 1}) {
    // Both values are means of two. Distances of 0.2 and 0.4 between the curves at the two
    // vertices give a gap of 0.3; stretches of 3 and 5 on the two curves give a length of 4.
    gap += curve1->EvalPoint(at[i][0]).DistanceTo(curve2->EvalPoint(at[i][1])) / 2;
    length +=
        std::abs(VyrMassProperties1D(GetSoftwareConfiguration(), curves[i]).GetLengthFromParams(at[0][i], at[1][i])) /
        2;
  }
  const double resolution = factory->GetResolution();
  VyrKroOutput& out = VyrKroOutput::GetOut();
  out << "KPW: Length of JE (" << length;
  if (length <= resolution) {
    out << ") is less than resolution (" << resolution << ")\n";
    return false;
  }
  out << "):: ShellGap (" << gap << ")\n";
  return true;
}

// Given a connexion, tries to put a coupling nuplet between the two, then lets the base class join
// what is left. The indices are references and are moved along with the insertion, so that
// afterwards index1 stands for the coupling nuplet.
void VyrParallelRib::ConnectNuplet(VyrListPtrVyrTopRibNuplet& list1, int direction1, int& index1,
                                   VyrListPtrVyrTopRibNuplet& list2, int direction2, int& index2,
                                   VyrTopRibNupletConnexion* connexion) {
  if (connexion && VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_RibRelim_CouplingECrvSur)) {
    VyrTopRibNuplet *const nuplet1 = list1[index1], *const nuplet2 = list2[index2];
    VyrTopRibNuplet* made = nullptr;
    try {
      CreateCouplingNuplet(nuplet1, direction1, connexion, made, nuplet2);
    } catch (const VyrError&) {
      // Older levels let the failure through. Later ones go on as if no piece had been made and
      // join the two directly.
      if (!VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_CornerMaintenance_R21SP1)) throw;
      made = nullptr;
    }
    if (std::unique_ptr<VyrTopRibNuplet> coupling{made}) {
      // Continuous without needing a connexion of its own: the coupling nuplet has to touch its
      // neighbours directly.
      const auto meets = [this](VyrTopRibNuplet* a, int sideA, VyrTopRibNuplet* b, int sideB) {
        VyrNewConnexion unwanted;
        return VyrTopRib::CheckContinuity(a, sideA, b, sideB, unwanted.Renew(), nullptr, false, nullptr) &&
               !unwanted.Get();
      };
      // The piece must lie on both supports and meet the two nuplets. If it does not, and neither
      // of them is coupled already, the method ends here and they stay unjoined. If one is
      // coupled, the piece is dropped and the two are joined without it.
      if (coupling->GetSolTypeOnSupport(kGuide) == VyrTopRibSupport::kOutside ||
          coupling->GetSolTypeOnSupport(kRolling) == VyrTopRibSupport::kOutside ||
          !meets(nuplet1, direction1, made, -direction1) || !meets(made, -direction2, nuplet2, direction2)) {
        // One that runs along the edge already goes on to the other.
        if (!GetSolution(*nuplet1).IsCoupled() && !GetSolution(*nuplet2).IsCoupled()) return;
        coupling.reset();
      }
      if (coupling) {
        // Growing forwards from index 3, the piece goes to 4 and the first nuplet stays at 3.
        // Growing backwards, it goes to 3 and pushes the first nuplet to 4. In both cases index1 -
        // direction1 finds the first nuplet again.
        if (direction1 == 1) ++index1;
        // Where the rib closes, the other one lies at its far end.
        if (&list1 == &list2 && index2 >= index1) ++index2;
        list1.Insert(index1, coupling.release());
        // The connexions of the rib are kept in step with its nuplets, so the new place needs an
        // entry, too, empty for now.
        if (&list1 == &GetNupletList()) GetConnexionList().Insert(index1, nullptr);
        int own = index1 - direction1, next = index1;
        // Joins the first nuplet to the new piece. Without a connexion this call skips the
        // coupling and goes straight to the base class, so it doesn't recurse further.
        ConnectNuplet(list1, direction1, own, list1, direction2, next, nullptr);
        if (VyrKroActivateDebug* const debug = GetTopRibDebug(1)) {
          made->ShowTrack(GetFactory(), debug, nullptr, this);
          VyrKroActivateDebug::CheckPoint("Inserted Tracks");
        }
      }
    }
  }
  // With a piece inserted, index1 now names it, and this call joins it to the second nuplet.
  // Otherwise it joins the two given ones.
  VyrTopRib::ConnectNuplet(list1, direction1, index1, list2, direction2, index2, connexion);
}

namespace {

// The stretch of the guide between two nuplets, which may lie on two edges of the wire: its ends, each on the curve of
// its nuplet or on the one where both can be told. False when one of them has no guide.
bool FindGuideBetween(VyrTopRibNuplet& nuplet1, int direction, VyrTopRibNuplet& nuplet2, VyrCrvParam (&at)[2]) {
  // The contacts are on the sides that face each other: the far side in the given direction for
  // the first nuplet, the near one for the second.
  const VyrSupContact onGuide[2] = {GetContact(nuplet1, direction, kGuide), GetContact(nuplet2, -direction, kGuide)};
  VyrCurve* guides[2];
  VyrMathPoint places[2];
  VyrTopRibNuplet* const nuplets[2] = {&nuplet1, &nuplet2};
  for (const int i : {0, 1}) {
    const auto* const edge = VyrAs<VyrEdge>(nuplets[i]->GetTrack(kGuide));
    VyrVertex* const vertex = onGuide[i].GetEndVertex();
    if (VyrIsMissing({edge, vertex})) return false;
    guides[i] = edge->GetCurve();
    // The vertex may have no parameter of its own on this edge; its nearest point on the curve is
    // used then.
    if (!vertex->GetParamOnEdge(edge, at[i])) at[i] = GetFoot(vertex->GetMathPoint(), guides[i]);
    places[i] = guides[i]->EvalPoint(at[i]);
  }
  if (guides[0] == guides[1]) return true;
  // Follows the choice in SetSupports: when the first guide ends at a link the piece goes on along
  // the second, so the first end is moved onto that curve. Otherwise the second end is moved onto
  // the first. Both parameters can then be used on one curve.
  if (onGuide[0].GetContactType() & VyrSupContact::kOnLink) {
    at[0] = GetFoot(places[0], guides[1]);
  } else {
    at[1] = GetFoot(places[1], guides[0]);
  }
  return true;
}

// The one that lies on its supports, and the others go.
VyrTopRibNuplet* TakeCoupling(VyrArrayOfNupletsLists& lists) {
  // The caller owns the nuplet that is returned. Null means that nothing was computed; more than
  // one list, or several nuplets that are all outside, is an error, thrown after the lists are
  // cleaned.
  if (!lists.GetNbLists()) return nullptr;
  VyrListPtrVyrTopRibNuplet& list = lists.GetList(1);
  int found = 0;
  for (int i = 1; i <= list.Size() && !found; ++i) {
    const bool isOut = list[i]->GetSolTypeOnSupport(kGuide) == VyrTopRibSupport::kOutside ||
                       list[i]->GetSolTypeOnSupport(kRolling) == VyrTopRibSupport::kOutside;
    // A single nuplet is taken even if it lies outside. ConnectNuplet looks at that again and
    // refuses it there.
    if (!isOut || list.Size() == 1) found = i;
  }
  if (lists.GetNbLists() > 1 || !found) {
    lists.CleanNuplets(0, true);
    throw QuillonInternalError(QuillonFault::Inconsistent);
  }
  // Its place in the list is emptied first, so that the cleaning can't reach the nuplet that is
  // handed out.
  VyrTopRibNuplet* const coupling = std::exchange(list[found], nullptr);
  lists.CleanNuplets(0, true);
  return coupling;
}

}  // namespace

// Leaves coupling null whenever something needed is missing, which ConnectNuplet takes as no piece
// to insert. On success the caller owns the result.
void VyrParallelRib::CreateCouplingNuplet(VyrTopRibNuplet* nuplet1, int direction, VyrTopRibNupletConnexion* connexion,
                                          VyrTopRibNuplet*& coupling, VyrTopRibNuplet* nuplet2) {
  coupling = nullptr;
  if (VyrIsMissing({nuplet1, connexion, nuplet2})) return;
  const int count = GetMacroTool()->GetNbSupports();
  VyrListPtrVyrTopRibSupport supports(count);
  VyrEdgeCurve* crossing = nullptr;
  // Collects the first support of each pair and, on the way, the crossing curve that SetSupports
  // stored as common geometry. A missing entry is appended as null to keep the places in step with
  // the supports of the tool.
  for (int i = 0; i < count; ++i) {
    const VyrTopRibSuppConnexion* const onSupport = connexion->GetSupp(i);
    VyrTopRibSupport* pair[2] = {};
    if (onSupport) {
      onSupport->GetSupports(pair);
      if (auto* const curve = VyrAs<VyrEdgeCurve>(onSupport->GetCommonGeometry())) crossing = curve;
    }
    supports.Append(pair[0]);
  }
  if (!supports[kGuide] || !supports[kRolling] || !crossing) return;

  VyrTopRibTool* const tool = GetMacroTool()->GetTool(&supports[1], count);
  const std::unique_ptr<VyrTopRibNuplet> nuplet(tool->CreateNuplet(&supports[1], count));
  nuplet->SetTool(tool);
  // Marks the working nuplet and its solution as coupled before anything is computed. The crossing
  // curve is given as the track of the parallel, so it need not be searched for.
  AsParallel(*nuplet).SetCoupledStart();
  const VyrRef<VyrParallelGeoNuplet> solution(AsParallel(*nuplet).CreateGeoNuplet(nullptr));
  solution->SetTrack(kParallelTrack, crossing);
  solution->SetCoupled(true);

  VyrCrvParam at[2];
  if (!FindGuideBetween(*nuplet1, direction, *nuplet2, at)) return;
  VyrCrvParam ends[2];
  // These are the parameters that CoupleAcrossGap stored on the first nuplet, so this must be the
  // nuplet that was checked first there.
  AsParallel(*nuplet1).GetParamsOnEdgeCurve(ends[kGapEdgeStart], ends[kGapEdgeEnd]);
  for (const int i : {0, 1}) {
    solution->SetEndParam(kGuideTrack, i ? 1 : -1, at[i]);
    solution->SetEndParam(kParallelTrack, i ? 1 : -1, ends[i]);
  }

  // The face beside the edge is wanted. A first nuplet that is coupled runs along the edge itself,
  // so the contact of the second one is asked instead.
  const bool isFirstCoupled = GetSolution(*nuplet1).IsCoupled();
  VyrSupContact onEdge =
      isFirstCoupled ? GetContact(*nuplet2, -direction, kRolling) : GetContact(*nuplet1, direction, kRolling);
  auto* const edge = VyrAs<VyrEdge>(onEdge.GetLinkCell());
  // The contact may still be based on an edge, which gives no face. The second nuplet then
  // supplies the face, while the edge found before is kept.
  if (VyrAs<VyrEdge>(onEdge.GetBaseCell())) onEdge = GetContact(*nuplet2, -direction, kRolling);
  auto* const face = VyrAs<VyrFace>(onEdge.GetBaseCell());
  short sense = 1;
  if (edge && face) {
    solution->SetBridgeReference(TopologicalBasic::GetGeometryOn(GetSoftwareConfiguration(), edge, face, sense));
  }
  nuplet->SetGeoNuplet(solution.get());

  VyrArrayOfNupletsLists lists;
  // The nuplet built here only carries the input. The results come in the lists, from which one is
  // taken, and the working nuplet goes when the method ends.
  nuplet->ComputeNuplets(direction, lists, nullptr);
  coupling = TakeCoupling(lists);
  if (!coupling) return;
  if (auto* const track = VyrAs<VyrEdge>(coupling->GetTrack(kRolling))) {
    VyrTopData data(GetSoftwareConfiguration());
    track->SetClosingMark(&data);
  }
}
