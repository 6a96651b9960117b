// Tracks that run along the cutting edge, that hold on one border edge with it, or that meet it beyond their face.
#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <memory>

#include "EdgeCurveUtilities.h"
#include "TopoUtilitiesForLight.h"
#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrChamferSurface.h"
#include "VyrDistanceMinPtCrv.h"
#include "VyrDistanceMinPtSur.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIntersectRib.h"
#include "VyrIntersectionPCrvPCrv.h"
#include "VyrIntersectionSurSurWithInits.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroVersionLevels.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrRibInit.h"
#include "VyrRibRegisters.h"
#include "VyrTopRib.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

namespace {

// A curve that both edges follow, with their sense on it.
VyrCurve* FindCommonCurve(const VyrEdge& a, const VyrEdge& b, int& senseA, int& senseB) {
  short orientationA = 1, orientationB = 1;
  VyrEdgeCurve *const curveA = a.GetCurve(&orientationA), *const curveB = b.GetCurve(&orientationB);
  for (int i = 1; i <= curveA->GetNbCurves(); ++i) {
    VyrCurve* const common = curveA->GetCurve(i);
    // Zero means that b does not follow this curve. The first match in the order of a's curves
    // decides.
    const short onB = curveB->GetOrientation(common);
    if (!onB) continue;
    // The sense of the edge on its own curve and the sense of that curve on the common one
    // multiply: -1 and 1 give -1, so the edge runs against the common curve.
    senseA = orientationA * curveA->GetOrientation(common);
    senseB = orientationB * onB;
    return common;
  }
  return nullptr;
}

// Where the ribbon goes on from one end of a hold edge, and the face that it rolls on there.
struct Continuation {
  // A null vertex means that no way on from this end has been found yet.
  VyrVertex* vertex = nullptr;
  VyrFace* face = nullptr;
};

// From the nuplet's last support, the first face that does not meet the vertex.
VyrFace* FindFaceApart(const VyrTopRibNuplet& nuplet, const VyrListPtrVyrFace& around) {
  for (int i = nuplet.GetDimension(); i > 0; --i) {
    VyrFace* const face = VyrAs<VyrFace>(nuplet.GetSupp(i)->GetSuppCell());
    // Supports that are no faces, such as an edge, are passed over.
    if (face && !around.Locate(face)) return face;
  }
  return nullptr;
}

// The last initialisation whose first nuplet rests on the face.
VyrRibInit* FindInitOn(const VyrRibRegisters& ribbons, const VyrFace* face) {
  for (int i = ribbons.GetNbRibInits(); i > 0; --i) {
    VyrRibInit* const init = ribbons.GetRibInit(i);
    const VyrTopRib* const rib = init ? init->GetNewInitialRibbon(1) : nullptr;
    // Registers can hold empty places and ribbons without nuplets; neither can match.
    if (!rib || !rib->GetSize()) continue;
    const VyrTopRibNuplet& first = *rib->GetNuplet(1);
    for (int k = first.GetDimension(); k > 0; --k) {
      if (first.GetSupp(k)->GetSuppCell() == face) return init;
    }
  }
  return nullptr;
}

// The ends of one section curve. FindLastJunction swaps them where needed, so that low is the
// point shared with the curve before.
struct CurveEnds {
  VyrMathPoint low, high;
};

// Returns the ends of the section curves in the order of the intersection, which FindLastJunction
// relies on when it compares neighbours.
std::vector<CurveEnds> IntersectSurfaces(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrSurface* a,
                                         VyrSurface* b) {
  const std::unique_ptr<VyrIntersectionSurSur> sections(VyrCreateIntersection(factory, configuration, a, b));
  sections->Run();
  std::vector<CurveEnds> curves;
  for (sections->BeginningCurve(); sections->NextCurve();) {
    VyrEdgeCurve* const curve = sections->GetEdgeCurve();
    const VyrCrvLimits limits = curve->GetLimits();
    if (limits.GetState() == 0) {
      curves.push_back({curve->EvalPoint(limits.GetLow()), curve->EvalPoint(limits.GetHigh())});
    }
    // The curve serves just for its two end points and must leave the factory again, also when its
    // limits rule it out. The points are evaluated before that.
    factory->Remove(curve);
  }
  return curves;
}

// The last curve that goes on from the one before; their junction comes first. False when none does.
bool FindLastJunction(const std::vector<CurveEnds>& curves, double tolerance, CurveEnds& last) {
  const auto isNear = [&](const VyrMathPoint& a, const VyrMathPoint& b) { return a.DistanceTo(b) < tolerance; };
  bool isFound = false;
  for (std::size_t i = 1; i < curves.size(); ++i) {
    const CurveEnds &before = curves[i - 1], &own = curves[i];
    const bool isLow = isNear(own.low, before.low) || isNear(own.low, before.high),
               isHigh = isNear(own.high, before.low) || isNear(own.high, before.high);
    if (!isLow && !isHigh) continue;
    isFound = true;
    // For curves from 0 to 1, from 1 to 2 and from 3 to 2, the second gives 1, 2 and the third,
    // whose high end touches, is turned to 2, 3. That last result stays. If both ends touch, the
    // low one counts as the junction.
    last = isLow ? own : CurveEnds{own.high, own.low};
  }
  return isFound;
}

}  // namespace

// Returns true when the track and the cutting edge follow a common curve, and the caller then
// looks for no crossing on this nuplet. side is the index of the cutting vertex that was touched.
// When the two overlap, the longer edge is split here, and track.edge may be exchanged for the
// cutting edge.
bool VyrIntersectRib::WithEdgeInConfusion(const Step& step, Track& track, int side) {
  // Older models compare the first curves only.
  if (!VyrIsAtLevel(GetConfiguration(), VyrKroVersionLevel_Fillet_R17SP1) &&
      cuttingEdge_->GetCurve()->GetReferenceCurve() != track.edge->GetCurve()->GetReferenceCurve()) {
    return false;
  }
  int cuttingSense = 1, trackSense = 1;
  VyrCurve* const common = FindCommonCurve(*cuttingEdge_, *track.edge, cuttingSense, trackSense);
  if (!common) return false;
  // With equal senses the track continues the cutting edge instead of folding back, so nothing has
  // to be split.
  if (cuttingSense == trackSense) return true;

  // The track folds back over the cutting edge from the vertex that they share.
  const auto getPlace = [&](VyrEdge* edge, VyrVertex* vertex) {
    VyrCrvParam at;
    // A vertex that is missing or has no parameter on the edge is placed at 0.
    if (VyrIsMissing({vertex}) || !GetParamOn(edge, vertex, at)) return 0.0;
    return edge->GetCurve()->ConvertParam(at, common).GetParam();
  };
  VyrVertex *const joint = track.ends[side == 1 ? 0 : 1], *const trackEnd = track.ends[side == 1 ? 1 : 0];
  // Lengths are measured on the common curve from the shared vertex, with their sign. With the
  // joint at 5, the track end at 2 and the cutting end at 1 they are -3 and -4: the product is
  // positive, the edges overlap, and the cutting edge is the longer one. A cutting end at 9 gives
  // 4, so they part at the joint.
  const double from = getPlace(track.edge, joint), toTrackEnd = getPlace(track.edge, trackEnd) - from,
               toCuttingEnd = getPlace(cuttingEdge_, cuttingVertices_[side == 1 ? 0 : 1]) - from;
  if (toCuttingEnd * toTrackEnd <= 0) return true;

  // The faces along the shorter edge cut the longer one.
  VyrEdge* longer = cuttingEdge_;
  // From here on track.edge is the shorter edge, whichever role it had before.
  if (std::abs(toTrackEnd) > std::abs(toCuttingEnd)) std::swap(longer, track.edge);
  VyrTopologicalOperator& op = GetOperator();
  VyrVertex* ends[2];
  // The ends are noted before the first split, since splitting can give the longer edge other
  // vertices.
  longer->GetVertices(ends[0], ends[1]);
  VyrListPtrVyrFace faces;
  TopologicalBasic::GetBnddFaces(track.edge, GetBody(), faces);
  for (VyrFace* const face : faces) {
    // The longer edge needs a curve on this face before it can be split there; it takes over that
    // of the shorter one.
    if (VyrPCurve* const pcurve = track.edge->GetPCurve(face)) {
      AddPCurveToEdge_2(GetConfiguration(), pcurve, longer, face->GetFactory()->GetResolution(), face->GetSurface());
    }
    VyrCell* const border = step.nuplet->SupportBrdrContact(
        side == 1 ? -1 : 1, step.nuplet->GetSupp(stretches_[0].support), joint, nullptr, stretches_[0].support);
    if (VyrEdge* const edge = VyrAs<VyrEdge>(border)) op.UnsetCutting(edge, longer, nullptr);
    int count = 0;
    VyrEdge** const pieces = op.SplitEdge(longer, face, count, nullptr);
    // At this level just the piece that is still the longer edge itself survives; the others would
    // remain in the body as edges of their own.
    if (count > 1 && VyrIsAtLevel(GetConfiguration(), VyrKroVersionLevel_Fillet_R28SP1)) {
      for (int i = 0; i < count; ++i) {
        if (pieces[i] != longer) op.DestroyEdge(pieces[i]);
      }
    }
    std::free(pieces);
    VyrVertex* present[2];
    longer->GetVertices(present[0], present[1]);
    for (const int end : {0, 1}) {
      // Vertices that the split has put in place of the old ends are merged with them, so that the
      // neighbours stay connected.
      if (present[end] != ends[end] && present[end] && ends[end]) op.MergeVertices(ends[end], present[end]);
    }
  }
  return true;
}

// Looks for the edges that lead from other tracks to the two ends of the hold edge. If both ways
// lead to faces with ribbons of their own, it makes one ribbon a prerequisite of the other and
// throws; otherwise it returns without effect.
void VyrIntersectRib::ThrowIfSingular(const VyrEdge* track, const std::array<VyrVertex*, 2>& holdEnds) const {
  std::array<Continuation, 2> ways;
  for (int r = ribsToSynchronize_.Size(); r > 0; --r) {
    const VyrTopRib& rib = *ribsToSynchronize_[r];
    for (int i = rib.GetSize(); i > 0; --i) {
      const VyrEdge* const edge = VyrAs<VyrEdge>(rib.GetNuplet(i)->GetTrack(1));
      if (!edge || edge == track || edge == cuttingEdge_) continue;
      for (VyrVertex* const end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
        VyrListPtrVyrEdge edges;
        VyrListPtrVyrFace faces;
        VyrRawCollint sides;
        if (end) TopologicalBasic::GetAllBnddCell(end, GetBody(), edges, sides, faces);
        for (VyrEdge* const next : edges) {
          const VyrVertex* const other = next == edge ? nullptr : GetOtherVertex(next, end);
          for (const int k : {0, 1}) {
            // The first way found for an end stays. As ribs and nuplets run backwards, that is the
            // one nearest to the end of the lists.
            if (other && other == holdEnds[k] && !ways[k].vertex)
              ways[k] = {end, FindFaceApart(*rib.GetNuplet(i), faces)};
          }
        }
      }
    }
  }
  VyrRibRegisters* const ribbons = stretches_[0].rib->GetMacroTool()->GetRegisters();
  if (!ways[0].face || !ways[1].face || VyrIsMissing({ribbons})) return;

  // The ribbon that leaves the base farther has to come first.
  VyrGeoFactory* const factory = GetBody()->GetFactory();
  const auto getHeight = [&](int k) {
    VyrDistanceMinPtSur nearest(factory, GetConfiguration(), ways[k].vertex->GetMathPoint(),
                                cuttingBase_->GetSurface());
    nearest.Run();
    return nearest.GetDistance();
  };
  // Heights of 2 and 5 put the second way first. A difference within the resolution counts as
  // equal and leaves the first way in front.
  const int first = getHeight(1) > getHeight(0) + factory->GetResolution() ? 1 : 0;
  VyrRibInit *const before = FindInitOn(*ribbons, ways[first].face), *const after =
                                                                         FindInitOn(*ribbons, ways[1 - first].face);
  if (!before || !after || before == after) return;
  // The dependency has to be registered before the throw, which leaves this method for good.
  after->AddPrerequisite(before);
  throw VyrTopOpInError("TopOpInSingularSelfIntersectionOnHoldEdge_ERR_8066", "VyrQuillon");
}

// Applies when both edges border chamfer surfaces that differ. On success vertices holds exactly
// one crossing; on false it is unchanged, and the caller can fall back on the general
// intersection.
bool VyrIntersectRib::IntersectOnCommonEdge(VyrEdge* track, VyrListPtrVyrVertex& vertices) {
  VyrBody* const body = GetBody();
  VyrGeoFactory* const factory = body->GetFactory();
  const double tolerance = factory->GetResolution();
  VyrEdge* const edges[] = {cuttingEdge_, track};
  VyrSurface* surfaces[2];
  VyrListPtrVyrVertex edgeEnds;
  for (const int e : {0, 1}) {
    VyrListPtrVyrFace faces;
    TopologicalBasic::GetBnddFaces(edges[e], body, faces);
    if (!faces.Size()) return false;
    surfaces[e] = faces[1]->GetSurface();
    if (!VyrAs<VyrChamferSurface>(surfaces[e])) return false;
    edgeEnds.Append(edges[e]->GetStartVertex());
    edgeEnds.Append(edges[e]->GetEndVertex());
  }
  if (surfaces[0] == surfaces[1]) return false;

  const std::vector<CurveEnds> curves = IntersectSurfaces(factory, GetConfiguration(), surfaces[0], surfaces[1]);
  if (curves.empty()) return false;
  CurveEnds last = curves.back();
  bool isFound = false;
  if (curves.size() <= 2) {
    const auto findEnd = [&](const VyrMathPoint& point) {
      const auto end = std::find_if(edgeEnds.begin(), edgeEnds.end(), [&](const VyrVertex* vertex) {
        return vertex->GetMathPoint().DistanceTo(point) < tolerance;
      });
      return end == edgeEnds.end() ? nullptr : *end;
    };
    // With one or two section curves, the first one has to run between end vertices of the two
    // edges. With three or more, a junction between neighbouring curves is needed instead.
    const std::array<VyrVertex*, 2> ends{findEnd(curves.front().low), findEnd(curves.front().high)};
    isFound = ends[0] && ends[1];
    if (isFound && curves.size() == 1 &&
        VyrIsAtLevel(GetConfiguration(), VyrKroVersionLevel_SingularSelfIntersectionOnHoldEdge)) {
      ThrowIfSingular(track, ends);
    }
  } else {
    isFound = FindLastJunction(curves, tolerance, last);
  }
  if (!isFound) return false;

  // The low end is tried first, which after FindLastJunction is the junction. A place counts if
  // both edges, within their limits, come closer to it than the resolution.
  for (const VyrMathPoint& place : {last.low, last.high}) {
    VyrCrvParam at[2];
    bool isOnBoth = true;
    for (const int e : {0, 1}) {
      VyrDistanceMinPtCrv nearest(factory, GetConfiguration(), place, edges[e]->GetCurve());
      nearest.SetLimits(edges[e]->GetLimits());
      nearest.Run();
      isOnBoth = isOnBoth && nearest.GetDistance() < tolerance;
      // Parameters are kept while the place holds on both edges; after a miss they are not read.
      if (isOnBoth) at[e] = nearest.GetCurveParam();
    }
    if (!isOnBoth) continue;
    vertices = {CreateCrossing(cuttingBase_, cuttingEdge_, at[0], track, at[1])};
    return true;
  }
  return false;
}

// Crosses the two edges as curves in the parameter plane of the face's surface, so the face's own
// borders play no part. If a cell or one of the plane curves is missing, vertices stays as it was.
void VyrIntersectRib::IntersectOutEdges(VyrFace* face, VyrEdge* edge1, VyrEdge* edge2, VyrListPtrVyrVertex& vertices) {
  if (VyrIsMissing({face, edge1, edge2})) return;
  VyrEdge* const edges[] = {edge1, edge2};
  VyrPCurve* pcurves[2];
  for (const int e : {0, 1}) pcurves[e] = edges[e]->GetCurve()->GetPCurve(face->GetSurface());
  if (VyrIsMissing({pcurves[0], pcurves[1]})) return;
  // The limits of an edge refer to its own curve and have to be expressed on the plane curve
  // first.
  const auto getLimits = [&](int e) { return edges[e]->GetCurve()->ConvertLimits(edges[e]->GetLimits(), pcurves[e]); };
  const std::unique_ptr<VyrIntersectionPCrvPCrv> crossings(VyrCreateIntersection(
      face->GetFactory(), GetConfiguration(), pcurves[0], getLimits(0), pcurves[1], getLimits(1)));
  crossings->Run();
  for (crossings->BeginningPoint(); crossings->NextPoint();) {
    const auto getPlace = [&](int e) {
      const VyrEdgeCurve* const curve = edges[e]->GetCurve();
      // The intersection numbers its curves from 1 and gives a parameter on the plane curve, which
      // is taken back to the edge curve here.
      return curve->ConvertParam(crossings->GetCurveParam(e + 1), curve);
    };
    vertices.Append(CreateCrossing(face, edge1, getPlace(0), edge2, getPlace(1)));
  }
}

// Creates the vertex in the body with one point on each edge, and declares on the face that it
// cuts both. A caller that rejects the vertex has to remove it again.
VyrVertex* VyrIntersectRib::CreateCrossing(VyrFace* face, VyrEdge* edge1, const VyrCrvParam& at1, VyrEdge* edge2,
                                           const VyrCrvParam& at2) {
  VyrVertex* const vertex = GetBody()->CreateVertex();
  const auto declare = [&](VyrEdge* edge, const VyrCrvParam& at) {
    VyrPointOnEdgeCurve* const point =
        edge->GetFactory()->CreatePointOnEdgeCurve(edge->GetCurve(), edge->GetCurve(), at);
    vertex->JoinPoint(point);
    GetOperator().SetCutting(face, edge, 2, vertex, point);
  };
  declare(edge1, at1);
  declare(edge2, at2);
  return vertex;
}
