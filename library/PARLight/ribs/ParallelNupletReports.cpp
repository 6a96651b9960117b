/*
 * Decides how a parallel goes on once it has reached the border of its face or the end of its
 * guide edge, and prepares the next nuplet for it. ReportOnNextByEdge wraps its arguments in a
 * short-lived EdgeReport and picks the crossing on the face or on the wire. Both ways replace the
 * nuplet's connection operator, read the place reached into start and hand it over as the initial
 * point. Where the search at a border finds no way into the face, a transition with a straight
 * track may be preset instead; the caller then gets false together with a filled support pointer.
 */
#include <array>
#include <cmath>
#include <cstdlib>
#include <memory>

#include "ParallelNuplets.h"
#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrConnect.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIPGMConnectTool.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrLoadTimeSwitches.h"
#include "VyrMassProperties1D.h"
#include "VyrMathSetOfPointsND.h"
#include "VyrPCurve.h"
#include "VyrPLine.h"
#include "VyrParallelMacroTool.h"
#include "VyrParallelTool.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSimCurve.h"
#include "VyrSurface.h"
#include "VyrTopDistanceTool.h"
#include "VyrTopTools.h"
#include "VyrVertex.h"
#include "VyrXParam.h"

// Where a parallel leaves a face or an edge of the wire, the next nuplet must begin on the same branch: its connection
// operator gets the place where the last one ended.

namespace {

// The environment is read on the first call and the answer kept for the life of the process, so a
// later change of the variable has no effect. A value that does not begin with a number gives 0
// from atoi and counts as not asked.
bool IsModifiedRangeAsked() {
  static const bool isAsked = [] {
    const char* const value = VyrGetEnvValue("Parallel_ReportInit_ModifiedCrvLimits");
    return value && std::atoi(value) != 0;
  }();
  return isAsked;
}

// Compares vertices by identity, not by position, and in either sense: an edge from A to B matches
// one from B to A. PassWireVertex uses this to refuse a step between edges that share both ends,
// where the vertex alone does not tell which way the wire goes on.
bool HaveSameEnds(const VyrEdge& a, const VyrEdge& b) {
  const VyrVertex *const start = a.GetStartVertex(), *const end = a.GetEndVertex();
  return (start == b.GetStartVertex() && end == b.GetEndVertex()) ||
         (start == b.GetEndVertex() && end == b.GetStartVertex());
}

}  // namespace

struct VyrParallelNuplet::EdgeReport {
  // Members are initialised in the order of their declaration, not of this list, so factory must
  // stay declared before resolution and tool before connectTool and previous, which are read from
  // them.
  EdgeReport(VyrParallelNuplet& itsNuplet, VyrSupContact* itsContacts, VyrXParam* itsParams, int way,
             VyrTopRibSupport*& newSupport)
      : nuplet(itsNuplet),
        contacts(itsContacts),
        params(itsParams),
        direction(way),
        created(newSupport),
        tool(static_cast<VyrParallelTool&>(*itsNuplet.GetTool())),
        macroTool(*itsNuplet.GetMacroTool()->GetAsParallelMacroTool()),
        factory(*itsNuplet.GetFactory()),
        resolution(factory.GetResolution()),
        connectTool(tool.GetConnectTool(0)),
        previous(tool.GetPrevNuplet()) {
    macroTool.GetDistanceTool(distanceTool);
  }

  // The wire goes on with its next edge, the parallel on the same face.
  bool PassWireVertex() {
    // GetSupportCell gives the cells of the new nuplet, the contacts those where the last one
    // ended. Both arrays start at 0 while the support numbers start at 1, hence the "- 1" at each
    // access.
    auto* const guide = VyrAs<VyrEdge>(GetSupportCell(nuplet, kGuide));
    auto* const last = VyrAs<VyrEdge>(contacts[kGuide - 1].GetBaseCell());
    VyrVertex* const vertex = GetContactVertex(kGuide);
    if (!vertex || !guide || !last || HaveSameEnds(*guide, *last) || !distanceTool ||
        !distanceTool->MeasuresInSpace() || !IsAtLevel(VyrKroVersionLevel_Parallel_EndEdgeReportInit) ||
        !VyrAs<VyrFace>(GetSupportCell(nuplet, kRolling)) || !VyrAs<VyrFace>(contacts[kRolling - 1].GetBaseCell())) {
      return false;
    }
    // The shared vertex has its own parameter on each edge. The curves must also meet there in
    // space: if the two points lie further apart than the resolution, the old end is no valid
    // start on the new edge and the step is refused.
    VyrCrvParam onGuide, onLast;
    if (!vertex->GetParamOnEdge(guide, onGuide) || !vertex->GetParamOnEdge(last, onLast) ||
        guide->GetCurve()->EvalPoint(onGuide).DistanceTo(last->GetCurve()->EvalPoint(onLast)) > resolution) {
      return false;
    }
    return RenewConnect() && ReadStart() && Seed();
  }

  // The parallel goes on over the face beyond an edge, or beyond one of those at a vertex.
  bool PassShellEdge() {
    const VyrSupContact& contact = contacts[kRolling - 1];
    face = VyrAs<VyrFace>(GetSupportCell(nuplet, kRolling));
    other = VyrAs<VyrFace>(contact.GetBaseCell());
    VyrVertex* const vertex = GetContactVertex(kRolling);
    if (!face || !vertex) return false;
    VyrListPtrVyrEdge edges;
    auto* const link = VyrAs<VyrEdge>(contact.GetLinkCell());
    // A contact through an edge leaves just that edge to try. A contact through a vertex makes
    // each edge at the vertex a candidate, on the face ahead and on the one behind; an edge
    // between the two faces is found twice, so duplicates are removed.
    if (link) {
      edges.Append(link);
      // When the contact rests on an edge, the cast to a face above has left other null, so the
      // face behind is looked up across the link edge.
      if (VyrAs<VyrEdge>(contact.GetBaseCell()) && IsAtLevel(VyrKroVersionLevel_Parallel_MissingSolTask)) {
        nuplet.GetOtherBoundingFace(link, &face, other);
      }
    } else {
      VyrTopTools::GetBnddEdgesOnFace(vertex, face, edges);
      if (other && other != face) VyrTopTools::GetBnddEdgesOnFace(vertex, other, edges);
      edges.RemoveDuplicates();
    }
    // The first edge that gives a start wins. An error on one candidate must not stop the others,
    // and dropping the operator ensures that none is left half set up if the last candidate fails.
    for (VyrEdge* const edge : edges) {
      try {
        if (StartOn(*edge, *vertex, link == nullptr)) return true;
      } catch (const VyrError&) {
        DropConnect();
      }
    }
    return false;
  }

private:
  bool IsAtLevel(int level) const { return VyrIsAtLevel(nuplet.GetSoftwareConfiguration(), level); }
  bool IsCorner() const { return connectTool && connectTool->GetType() == VyrIPGMConnectTool::kCorner; }

  // On the shell or on the wire, where the contact leads through a vertex or an edge.
  VyrVertex* GetContactVertex(int support) const {
    const VyrSupContact& contact = contacts[support - 1];
    return VyrAs<VyrEdge>(contact.GetLinkCell()) ? contact.GetEndVertex() : VyrAs<VyrVertex>(contact.GetLinkCell());
  }

  // The operator is registered with the macro tool and is therefore deleted through it. The
  // pointer must be cleared as well, because CreateOpConnect hands back an existing connect_
  // instead of building a new one.
  void DropConnect() {
    if (nuplet.connect_) macroTool.DeleteTool(nuplet.connect_);
    nuplet.connect_ = nullptr;
  }
  bool RenewConnect() {
    DropConnect();
    nuplet.connect_ = nuplet.CreateOpConnect();
    if (!nuplet.connect_) return false;
    macroTool.RegisterTool(nuplet.connect_);
    // Travelling against the nuplet flips the side: orientation 1 with direction -1 gives -1.
    nuplet.connect_->SetSide(nuplet.GetOrientation() * direction);
    return true;
  }

  // Place on the guide, then on the face.
  bool ReadStart() {
    VyrXParam &onGuide = params[kGuide - 1], &onFace = params[kRolling - 1];
    // The face place needs u and v. The guide place needs one parameter, except at a corner, where
    // the guide is a point and has none; its slot in start is then filled with 0.
    if (onFace.GetDimension() != 2 || (onGuide.GetDimension() != 1 && !IsCorner())) return false;
    start = {IsCorner() ? 0 : onGuide.GetCrvParam()->GetParam(), onFace.GetSurParam()->GetU(),
             onFace.GetSurParam()->GetV()};
    return true;
  }
  bool Seed() {
    const bool isCorner = IsCorner();
    // A corner operator takes only u and v, so the pointer moves past the guide slot: with start =
    // {0, u, v} it reads from index 1. Otherwise all three numbers are passed.
    VyrMathSetOfPointsND points(isCorner ? 2 : 3);
    points.AddPoint(start.data() + isCorner);
    nuplet.connect_->SetInitialPoints(points);
    return true;
  }

  bool StartOn(VyrEdge& edge, VyrVertex& vertex, bool isAtVertex) {
    short sense = 1;
    VyrPCurve* const border = TopologicalBasic::GetGeometryOn(nuplet.GetSoftwareConfiguration(), &edge, face, sense);
    // A corner needs no search along the border and is seeded with the place as read. What follows
    // compares supports with the previous nuplet and searches on the border, so both must exist
    // from there on.
    if (!RenewConnect() || !ReadStart()) return false;
    if (IsCorner()) return Seed();
    if (VyrIsMissing({border, previous})) return false;
    // The guide counts as changed only if the previous nuplet had one and the present one is an
    // edge; passing to a vertex is not a change here. The face has no such condition.
    const bool guideChanges = GetSupportCell(*previous, kGuide) && VyrAs<VyrEdge>(GetSupportCell(nuplet, kGuide)) &&
                              GetSupportCell(*previous, kGuide) != GetSupportCell(nuplet, kGuide);
    const bool faceChanges = GetSupportCell(*previous, kRolling) != face;
    if (VyrGetLoadTimeSwitches().parallelReportInitCalls) {
      VyrKroOutput& out = VyrKroOutput::GetOut();
      out << "P4N: Report init calls based on supports change\n";
      if (guideChanges && !faceChanges) return out << "P4N: Only edge support is changing\n", false;
      if (faceChanges) {
        out << (guideChanges ? "P4N: both edge & face supports are changing\n"
                             : "P4N: Only face support is changing\n");
      }
    }

    // The search runs on the edge's curve in the face, so limits and vertex place are converted
    // from the edge's own curve to that one. If the vertex has no parameter on the edge, at stays
    // as constructed, and LeaveOutStart does nothing when it is unset.
    VyrCrvLimits limits = edge.GetCurve()->ConvertLimits(edge.GetLimits(), border);
    VyrCrvParam at;
    if (vertex.GetParamOnEdge(&edge, at)) at = edge.GetCurve()->ConvertParam(at, border);
    if (IsModifiedRangeAsked() && faceChanges && !guideChanges) LeaveOutStart(*border, at, limits);
    // SearchStart gets the array itself and may move the place, so a copy is kept for the cases
    // below that fall back on the place where the last nuplet ended.
    const std::array<double, 3> given = start;
    bool leadsInto = true;
    if (!nuplet.connect_->SearchStart(border, 1, start.data(), at, leadsInto, &limits)) return false;
    // After a transition with unchanged supports the place is already the intended one: the
    // negative answer is overruled and the unmoved start is used.
    if (!leadsInto && !guideChanges && !faceChanges && previous->IsTransition() &&
        IsAtLevel(VyrKroVersionLevel_Parallel_ReportInit_ModifiedCrvLimits)) {
      leadsInto = true;
      start = given;
    }
    // Here only the place is restored. leadsInto stays false, so the tests below still decide
    // whether the parallel goes on at all.
    if (!leadsInto && guideChanges && !faceChanges &&
        IsAtLevel(VyrKroVersionLevel_Parallel_ConfusedSolutionPropagation)) {
      start = given;
    }
    if (leadsInto) return Seed();
    if (previous->GetSolTypeOnSupport(kRolling) & VyrTopRibSupport::kConfused && !previous->IsTransition() &&
        IsAtLevel(VyrKroVersionLevel_Parallel_ConfusedNupletFix)) {
      return false;
    }
    // Building a transition still yields false, since the operator has not been seeded. The caller
    // learns of it through created and the nuplet's transition flag.
    return LeadsOnAllTheSame(edge, vertex, isAtVertex) ? Seed() : (MakeTransition(edge), false);
  }

  // The parallel must not turn back at once: the border counts only beyond the place where it was reached.
  void LeaveOutStart(VyrPCurve& border, const VyrCrvParam& at, VyrCrvLimits& limits) const {
    const auto* const track = VyrAs<VyrEdge>(previous->GetTrack(kRolling));
    if (!track || at.IsUnset()) return;
    const VyrMathPoint here = border.EvalPoint(at);
    const VyrMathPoint ends[2] = {track->GetStartVertex()->GetMathPoint(), track->GetEndVertex()->GetMathPoint()};
    // Picks the end of the last track that is not at the border place, so that back points along
    // the track just made. If neither or both ends lie there, the second end is used.
    const bool endsHere = ends[0].DistanceTo(here) >= resolution && ends[1].DistanceTo(here) < resolution;
    const VyrMathVector back = ends[endsHere ? 0 : 1] - here;
    const double toLow = back * (border.EvalPoint(limits.GetLow()) - here);
    const double toHigh = back * (border.EvalPoint(limits.GetHigh()) - here);
    // The limits are cut only if the two border ends lie on opposite sides of the place, seen
    // along back: products of -4 and 3 multiply to -12 and pass, 2 and 3 give 6 and leave the
    // limits alone. A track too short to give a direction leaves them alone too.
    if (back.Norm() <= resolution || toLow * toHigh >= 0) return;
    // The step away from the place is measured as arc length, so it equals the resolution in space
    // however the border is parametrised.
    VyrMassProperties1D length(nuplet.GetSoftwareConfiguration(), &border);
    if (toHigh > 0) {
      limits = VyrCrvLimits(length.GetParamAtLength(at, resolution), limits.GetHigh());
    } else {
      limits = VyrCrvLimits(limits.GetLow(), length.GetParamAtLength(at, -resolution));
    }
  }

  // The guide has ended, but the parallel still has to come over the edge.
  bool LeadsOnAllTheSame(VyrEdge& edge, VyrVertex& vertex, bool isAtVertex) {
    if (!IsAtLevel(VyrKroVersionLevel_Parallel_MissingSolTask)) return false;
    const double gap = edge.GetCurve()->GetGap();
    // An edge whose gap exceeds the resolution lets the parallel go on without a transition,
    // unless the last track overlaps the new face and its solution is uncoupled. Both nuplets are
    // then marked as reported by an edge.
    if (gap > resolution && !(HasOverlap(vertex) && !GetSolution(*previous).IsCoupled())) {
      AsParallel(*previous).reportedByEdge_ = nuplet.reportedByEdge_ = true;
      VyrKroOutput::GetOut() << "KPW: Transition Nuplet is NOT allowed to create\n";
      return true;
    }
    if (isAtVertex && IsAtLevel(VyrKroVersionLevel_Parallel_Hermetisation) && RunsAlongNextEdge(edge, vertex)) {
      return true;
    }
    // With an overlap at a wide gap only the test at the vertex above can still succeed, because
    // this line asks for a gap below the resolution.
    return gap < resolution && VyrAs<VyrEdge>(GetSupportCell(*previous, kRolling));
  }

  // The last track runs beyond the place where this face begins.
  bool HasOverlap(VyrVertex& vertex) const {
    const auto* const track = VyrAs<VyrEdge>(previous->GetTrack(kRolling));
    VyrCrvParam at;
    VyrMathVector tangent;
    if (!track || !vertex.GetParamOnEdge(track, at) || !track->GetTangent(at, tangent)) return false;
    // Uses the contact's place from params, not start, which SearchStart may have moved by now.
    const VyrMathPoint begin = face->GetSurface()->EvalPoint(*params[kRolling - 1].GetSurParam());
    const double ahead = tangent * (begin - track->GetCurve()->EvalPoint(at));
    // The sign is turned into the direction of travel: ahead = -0.2 with direction 1 and
    // orientation 1 stays negative and is an overlap, while direction -1 makes it 0.2 and is none.
    if (ahead * direction * previous->GetOrientation() >= 0) return false;
    VyrKroOutput::GetOut() << "KPW: Overlap detected\n";
    return true;
  }

  // On the face before, the other edge at the vertex is square to the way there.
  bool RunsAlongNextEdge(VyrEdge& edge, VyrVertex& vertex) const {
    VyrListPtrVyrEdge edges;
    if (other) VyrTopTools::GetBnddEdgesOnFace(&vertex, other, edges);
    // With no face behind, the list stays empty and the answer is false. Exactly two edges are
    // needed so that "the other one" is unique; the list counts from 1.
    if (edges.Size() != 2) return false;
    const VyrEdge* const next = edges[1] == &edge ? edges[2] : edges[1];
    VyrCrvParam at;
    VyrMathVector along;
    if (!vertex.GetParamOnEdge(next, at) || !next->GetTangent(at, along)) return false;
    const VyrMathVector way = GetStartPoint() - vertex.GetMathPoint();
    // Multiplying the threshold by the length of way makes this a test of angle, not of distance.
    // With a threshold of 0.01 and a way of 10, a product up to 0.1 passes. A way within the
    // resolution has no usable direction.
    return way.Norm() > resolution && std::abs(way * along) <= factory.GetTolerance().GetThreshold() * way.Norm();
  }

  VyrMathPoint GetStartPoint() const {
    const VyrSurface* const surface = face->GetSurface();
    return surface->EvalPoint(VyrSurParam(start[1], start[2], surface));
  }

  // A straight piece over the face to the place where the parallel begins.
  void MakeTransition(VyrEdge& edge) {
    VyrSurface* const surface = face->GetSurface();
    const VyrSurParam from = *params[kRolling - 1].GetSurParam(), to(start[1], start[2], surface);
    // Nothing is built when the search has hardly moved the place; created then stays as it was.
    if (surface->GetDistance(from, to) <= resolution) return;
    if (nuplet.IsTransition()) throw QuillonInternalError(QuillonFault::IsTransition);
    // The line is laid so that its low end comes first along the nuplet, not along the travel:
    // with direction -1 the contact's place becomes its high end.
    VyrPLine* const line =
        direction == 1 ? factory.CreatePLine(surface, from, to) : factory.CreatePLine(surface, to, from);
    VyrParallelGeoNuplet* const solution = nuplet.CreateGeoNuplet(nullptr);
    // ComputeSolutions takes a preset solution in place of the operator's results, which is how
    // this straight track becomes the nuplet's geometry.
    nuplet.presetSolution_ = solution;
    if (VyrIsMissing({line, solution})) return;
    VyrSimCurve* const track = factory.CreateSimCurve(line);
    solution->SetOwnTrack(track);
    const VyrCrvLimits ends = track->GetLimits();
    solution->SetEndParam(kParallelTrack, -1, ends.GetLow());
    solution->SetEndParam(kParallelTrack, 1, ends.GetHigh());
    VyrCrvParam onGuide = *params[kGuide - 1].GetCrvParam();
    // The end behind the travel keeps the contact's guide parameter, the end ahead gets the one
    // found by the search. With direction 1, end -1 takes the old value and end 1 takes start[0].
    solution->SetEndParam(kGuideTrack, -direction, onGuide);
    onGuide.SetParam(start[0]);
    solution->SetEndParam(kGuideTrack, direction, onGuide);
    nuplet.SetTransition(true);
    short inShell = 1;
    if (other) macroTool.GetSupportDomain(kRolling)->GetPosition(other, &inShell);
    created = new VyrTopRibSupport(&edge, other, inShell, face, nuplet.GetSupp(kRolling)->GetOrientation());
  }

  VyrParallelNuplet& nuplet;
  VyrSupContact* const contacts;
  VyrXParam* const params;
  const int direction;
  // Bound to the caller's pointer, so an assignment in MakeTransition is seen outside at once.
  VyrTopRibSupport*& created;
  VyrParallelTool& tool;
  VyrParallelMacroTool& macroTool;
  VyrGeoFactory& factory;
  const double resolution;
  VyrIPGMConnectTool* const connectTool;
  VyrTopRibNuplet* const previous;
  VyrTopDistanceTool* distanceTool = nullptr;
  VyrFace *face = nullptr, *other = nullptr;  // ahead and behind
  std::array<double, 3> start{};              // parameter on the guide, then u and v on the face
};

bool VyrParallelNuplet::ReportOnNextByEdge(int support, int, int, VyrSupContact* contacts, VyrXParam* params,
                                           VyrIPGMConnectTool*, short direction, VyrTopRibSupport*& created) {
  // Cleared before the first return, so a filled pointer afterwards means that a transition was
  // made in this call.
  created = nullptr;
  if (VyrIsMissing({GetTool(), GetFactory()})) return false;
  EdgeReport report(*this, contacts, params, direction, created);
  return support == kRolling ? report.PassShellEdge() : report.PassWireVertex();
}
