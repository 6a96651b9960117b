// Where partings cut the faces of the initial shell: the edges that leave the cuts, with their sides.
#include <memory>

#include "EvalAndDebug.h"
#include "LocalAngles.h"
#include "TopoUtilitiesForLight.h"
#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCrvParam.h"
#include "VyrDistanceMinPtSur.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrLimitingInfoForEdge.h"
#include "VyrLoop.h"
#include "VyrParting.h"
#include "VyrShell.h"
#include "VyrSurParam.h"
#include "VyrSurface.h"
#include "VyrTopTools.h"
#include "VyrVertex.h"

namespace {
constexpr int kOnSide1 = VyrParting::kOn | VyrParting::kSide1, kOnSide2 = VyrParting::kOn | VyrParting::kSide2;

// What an edge is that was typed from two of its ends or faces.
int MergeTypes(int one, int other, bool mayStayUnknown) {
  if (one == other) return one;
  for (const int type : {int(VyrParting::kSide2), kOnSide2, kOnSide1}) {
    if (one == type || other == type) return type;
  }
  if (!mayStayUnknown) throw QuillonInternalError(QuillonFault::Inconsistent);
  return VyrParting::kUnknown;
}

VyrListPtrVyrVertex GetEnds(const VyrEdge* edge) {
  VyrListPtrVyrVertex ends{edge->GetStartVertex(), edge->GetEndVertex()};
  // A closed edge may have no vertices; then the list is empty and loops over the ends do nothing.
  ends.RemoveNulls();
  return ends;
}

// Unit vector.
VyrMathVector EvalWayFrom(VyrVertex* vertex, VyrEdge* edge) {
  VyrCrvParam at;
  VyrMathVector way;
  TopologicalBasic::GetGeometryOn(vertex, edge, at);
  if (!EvalOnEdge(at, edge, kEvalDirection, nullptr, &way, true))
    throw QuillonInternalError(QuillonFault::Inconsistent);
  // The tangent follows the edge, so at the end vertex it points out of the edge and has to be
  // turned.
  return vertex == edge->GetEndVertex() ? -way : way;
}

VyrListPtrVyrFace GetFaces(VyrEdge* edge, VyrBody* body) {
  VyrListPtrVyrFace faces;
  TopologicalBasic::GetBnddFaces(edge, body, faces);
  return faces;
}
}  // namespace

// ---- At one cutting edge

// The faces of partings at a cutting edge against which the edges there are placed: those outside the initial shell if
// there are any, else those inside. Those that lie on the shell tell nothing about edges along it, and come last.
VyrListPtrVyrFace VyrParting::FindReferenceFaces(VyrEdge* cuttingEdge, void* spec, VyrListPtrVyrEdge& keptEdges) const {
  // Without a spec no dead lock is looked up, and the faces of each parting count.
  const bool heedsDeadLocks = spec && HasLimitingInfoForEdge_TypeDL() &&
                              VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_Fillet_RibbonsReorderDeadlock);
  VyrListPtrVyrFace outside, inside, on;
  for (VyrFace* const face : GetFaces(cuttingEdge, initialBody_)) {
    const PartingFace* const record = partingFaces_.Find(face);
    // Faces without a record belong to no parting.
    if (!record) continue;
    const VyrLimitingInfoForEdge* const info = heedsDeadLocks ? GetLimitingInfoForEdge(record->parting) : nullptr;
    if (info && info->GetType() == VyrLimitingDeadLock) {
      // A parting dead-locked for another spec is passed over. For this spec its kept edges go to
      // the caller, which then considers no others.
      if (info->GetSpecForDL() != spec) continue;
      keptEdges.Append(info->GetKeptEdges());
    }
    (record->type & kOn ? on : record->type & kSide2 ? outside : inside).AppendIfAbsent(face);
  }
  VyrListPtrVyrFace& references = outside.Size() ? outside : inside.Size() ? inside : on;
  // A cut can have one reference face or two; more would make the sides ambiguous.
  if (references.Size() > 2) throw QuillonInternalError(QuillonFault::Inconsistent);
  return references;
}

// An edge of an initial face that leaves a cutting edge at their common vertex.
struct VyrParting::LeavingEdge {
  // Held by reference, so the object is good only for a short use while the partings exist; the
  // caller builds it as a temporary and asks once.
  const VyrParting& partings;
  VyrEdge* edge;
  VyrFace* face;
  VyrEdge* cuttingEdge;
  VyrVertex* vertex;
  // A unit vector pointing away from the vertex; its product with a normal is therefore the sine
  // of the angle to the tangent plane.
  VyrMathVector way;  // of the edge, there

  // Against the reference faces of a parting.
  int FindType(const VyrListPtrVyrFace& references) const;

private:
  // 1 or -1; 0 where it cannot be told from the vertex.
  int FindSide(VyrFace* reference) const;
  int FindSideAgainst(VyrFace* reference, VyrEdge* cut) const;
  int FindTypeFartherOn(VyrFace* reference) const;
};

int VyrParting::LeavingEdge::FindType(const VyrListPtrVyrFace& references) const {
  int side = 0;
  for (VyrFace* const reference : references) {
    const int own = FindSide(reference);
    // Undecided faces are ignored: 1 and 0 give side 1, but 1 and -1 contradict each other and
    // give kUnknown.
    if (own && side && own != side) return kUnknown;
    if (own) side = own;
  }
  if (side) return side > 0 ? kSide1 : kSide2;
  const bool looksOn = VyrIsAtLevel(partings.configuration_.get(), VyrKroVersionLevel_Parting_CutEdgeSignature);
  // With two references there is no single surface to follow, so looking farther along the edge is
  // tried only with one.
  return references.Size() == 1 && looksOn ? FindTypeFartherOn(references[1]) : int(kUnknown);
}

// Where the cuts through two faces of a parting meet in the vertex, an edge is inside their ridge only when it is so
// against both.
int VyrParting::LeavingEdge::FindSide(VyrFace* reference) const {
  const int side = FindSideAgainst(reference, cuttingEdge);
  VyrBody* const body = partings.initialBody_;
  const double flat = std::sin(body->GetTolerance().GetSharpnessAngle());
  // The record exists because references come from FindReferenceFaces, which takes only recorded
  // faces.
  const int parting = partings.partingFaces_.Find(reference)->parting;
  const VyrMathVector normal = partings.EvalPartingNormal(reference, cuttingEdge, vertex),
                      cut = EvalWayFrom(vertex, cuttingEdge);
  VyrListPtrVyrCell around;
  vertex->GetBoundedCells(body, around);
  for (VyrCell* const cell : around) {
    auto* const other = VyrAs<VyrEdge>(cell);
    if (!other || other == edge || other == cuttingEdge ||
        !(partings.IsCuttingEdge(other) || partings.RunsAlongParting(other))) {
      continue;
    }
    VyrListPtrVyrEdge unused;
    // The spec is null here, so dead locks do not hide a neighbouring face of the same parting.
    for (VyrFace* const beyond : partings.FindReferenceFaces(other, nullptr, unused)) {
      if (partings.partingFaces_.Find(beyond)->parting != parting) continue;
      // Adds up how far each face's cut leads to the normal side of the other face. A positive sum
      // means that the parting folds toward its normal, a negative one that it folds away.
      const double bend = normal * EvalWayFrom(vertex, other) + partings.EvalPartingNormal(beyond, other, vertex) * cut;
      // Nearly flat neighbours form no ridge, and the first answer holds.
      if (std::abs(bend) < flat) continue;
      // On a fold toward the normal the normal side is the narrow one, so a single -1 suffices to
      // be out of it: with 1 against the reference and -1 against the neighbour the result is -1.
      // On a fold the other way a single 1 decides.
      const int outside = bend > 0 ? -1 : 1;
      if (FindSideAgainst(beyond, other) == outside) return outside;
    }
  }
  return side;
}

// Where the edge leaves along the parting, the bends decide. 0 when these are alike.
int VyrParting::LeavingEdge::FindSideAgainst(VyrFace* reference, VyrEdge* cut) const {
  VyrBody* const body = partings.initialBody_;
  VyrSoftwareConfiguration* const configuration = partings.configuration_.get();
  VyrMathVector normal = partings.EvalPartingNormal(reference, cut, vertex);
  const double along = way * normal;
  const VyrTolerance& tolerance = body->GetTolerance();
  const bool isNew = VyrIsAtLevel(configuration, VyrKroVersionLevel_Parting_TolForTypeOfCutEdges);
  const double tangent = isNew ? std::sin(tolerance.GetSharpnessAngle()) : tolerance.GetThreshold();
  // Steep enough, the direction alone decides. Below this the edge is tangent to the parting, and
  // the curvatures have to be compared.
  if (std::abs(along) >= tangent) return along > 0 ? 1 : -1;
  // The other face at the edge gives the second bend; at a free border there is none, and the side
  // stays open.
  VyrFace* const beyond = GetAdjFace(edge, face, body, partings.initialShell_);
  if (!beyond) return 0;
  const double flat = tolerance.GetThreshold() / tolerance.GetScale();
  VyrMathVector direction = way;
  // Both bends are measured in the direction of the edge and against the same normal, so that
  // their signs can be compared.
  const double own = GetCurvatureOfFace(configuration, reference, cut, vertex, direction, &normal);
  const double other = GetCurvatureOfFace(configuration, beyond, edge, vertex, direction, &normal);
  double radius = tolerance.GetLengthTolerance();
  for (const double curvature : {std::abs(own), std::abs(other)}) {
    // Nearly straight bends are left out, which also keeps the division from zero. A curvature of
    // 0.1 gives a radius of 10.
    if (curvature > flat) radius = std::max(radius, 1 / curvature);
  }
  // A bend that leads no farther away than the resolution, all along the edge, may turn on the way.
  const bool looksOn = VyrIsAtLevel(configuration, VyrKroVersionLevel_Parting_CutEdgeSignature);
  // A bend k leads k * length * length / 2 away over the length. With a resolution of 0.001 and a
  // length of 10 the limit is 0.00002, and such a bend ends just 0.001 off.
  const double length = edge->GetLength(), slight = looksOn ? 2 * tolerance.GetResolution() / (length * length) : 0;
  const int greater =
      CompareCurvatures(own, other, std::max(flat, slight), flat * radius * tolerance.GetLengthTolerance());
  // If the parting bends more toward its normal than the neighbouring face, the edge falls behind
  // it, on side -1; if it bends less, the edge comes out at 1.
  return greater == 1 ? -1 : greater == 2 ? 1 : 0;
}

// Where the edge has left the surface of the parting, looked at from the vertex on.
int VyrParting::LeavingEdge::FindTypeFartherOn(VyrFace* reference) const {
  constexpr int kSamples = 9;
  VyrGeoFactory* const factory = partings.initialBody_->GetFactory();
  const VyrEdgeCurve* const curve = edge->GetCurve();
  const double gap = factory->GetResolution() + curve->GetGap();
  const double tangent = std::sin(factory->GetTolerance().GetSharpnessAngle());
  VyrCrvParam from, to;
  edge->GetEndParams(from, to);
  // After the swap the samples move away from the vertex also when it is the end of the edge.
  if (vertex == edge->GetEndVertex()) std::swap(from, to);
  // The vertex itself would be sample 0; it lies on the cut and could tell nothing.
  for (int i = 1; i <= kSamples; ++i) {
    VyrCrvParam at;
    at.SetParam(double(i) / kSamples, from, to);
    const VyrMathPoint point = curve->EvalPoint(at);
    const std::unique_ptr<VyrDistanceMinPtSur> distance(
        VyrCreateDistanceMin(factory, partings.configuration_.get(), point, reference->GetSurface()));
    try {
      distance->Run();
    } catch (const VyrError&) {
      continue;  // the next place may tell
    }
    // Nearer than resolution and curve gap together the point still counts as on the surface.
    if (!distance->HasSolution() || distance->GetDistance() <= gap) continue;
    distance->BeginningPoint();
    VyrMathVector normal;
    reference->EvalNormal(distance->GetSurParam(), normal);
    VyrMathVector away = point - distance->GetMathPoint();
    // The distance is above the gap here, so the vector has a length to divide by.
    away.Normalize();
    const double cosine = away * normal * partings.GetSenseOfPartingFace(reference);
    // An offset that runs almost in the tangent plane, as when the nearest point is at the border
    // of the surface, tells no side.
    return cosine > tangent ? int(kSide1) : cosine < -tangent ? int(kSide2) : int(kUnknown);
  }
  return kUnknown;
}

// Collects the edges of a face that leave a cutting edge at one vertex. The results are appended,
// with edges and types kept in parallel, so a caller can gather several vertices in the same
// lists. Without types the partings are not consulted for sides. Mode 1 demands a reference face
// below the R17SP6 level; otherwise a cut without one is skipped.
void VyrParting::GetCutEdgesOfInitialFaceSingle(VyrFace* face, VyrEdge* cuttingEdge, VyrVertex* vertex,
                                                VyrListPtrVyrEdge& edges, VyrRawCollint* types, int mode, void* spec) {
  if (!partingFaces_.Size() || VyrIsMissing({vertex, initialBody_})) return;
  VyrListPtrVyrEdge keptEdges;
  VyrListPtrVyrFace references;
  const bool forgives = VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_Fillet_R17SP6);
  if (types) {
    references = FindReferenceFaces(cuttingEdge, spec, keptEdges);
    if (!references.Size() && mode == 1 && !forgives) throw QuillonInternalError(QuillonFault::Inconsistent);
    if (!references.Size()) return;
  }

  VyrListPtrVyrEdge found;
  VyrRawCollint foundTypes;
  VyrListPtrVyrCell around;
  vertex->GetBoundedCells(initialBody_, around);
  for (VyrCell* const cell : around) {
    auto* const edge = VyrAs<VyrEdge>(cell);
    if (!edge || edge == cuttingEdge || IsCuttingEdge(edge) || !edge->IsBounding(face)) continue;
    // A closed edge leaves the vertex at both its ends and has no single direction to be typed by.
    // A dead lock limits the choice to its kept edges.
    if ((keptEdges.Size() && !keptEdges.Locate(edge)) || edge->GetStartVertex() == edge->GetEndVertex()) continue;
    found.Append(edge);
    if (!types) continue;
    // An edge along the parting needs no geometry: it is kOn until its neighbour gives it a side
    // below.
    foundTypes.Append(
        RunsAlongParting(edge)
            ? int(kOn)
            : LeavingEdge{*this, edge, face, cuttingEdge, vertex, EvalWayFrom(vertex, edge)}.FindType(references));
  }
  if (!types) {
    for (VyrEdge* const edge : found) edges.AppendIfAbsent(edge);
    return;
  }

  // Of two edges of which one runs along the parting, the other tells on which side the parting lies.
  for (int i = 1; i <= 2 && found.Size() == 2; ++i) {
    int &along = foundTypes[i], &other = foundTypes[3 - i];
    if (along != kOn) continue;
    // The edge along the parting gets the side opposite to its neighbour: kOn and side 1 become
    // kOnSide2 and side 1.
    if (other == kSide1) along = kOnSide2;
    if (other == kSide2) along = kOnSide1;
    // If the neighbour is undecided too, the pair still gets opposite sides, with the edge along
    // the parting on side 1.
    if (other == kUnknown && forgives) along = kOnSide1, other = kOnSide2;
    break;
  }
  const bool mayStayUnknown = VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_Fillet_R20SP2);
  for (int i = 1; i <= found.Size(); ++i) {
    int type = foundTypes[i];
    if (forgives) {
      // What former calls found for this edge is merged in and stored again, so from this level on
      // a result depends on the calls before it.
      if (const int* const known = typedCutEdges_.Find(found[i])) type = MergeTypes(*known, type, mayStayUnknown);
      typedCutEdges_.Insert(found[i], type);
    }
    if (const int position = edges.Locate(found[i])) {
      int& told = (*types)[position];
      // The table has already merged the earlier types at this level; below it the list itself is
      // the only memory.
      told = forgives ? type : MergeTypes(told, type, mayStayUnknown);
    } else {
      edges.Append(found[i]);
      types->Append(type);
    }
  }
}

// ---- Of whole faces

void VyrParting::GetCutEdgesOfInitialFace(VyrFace* face, VyrListPtrVyrEdge& edges, VyrRawCollint& types, bool check,
                                          void* spec) {
  edges.RemoveAll();
  types.RemoveAll();
  for (const auto [edge, record] : cuttingEdges_) {
    // The support of a cut is the cell it was drawn on: this face, or an edge or vertex at its
    // border.
    if (record.support.get() != face && !record.support->IsBounding(face)) continue;
    for (VyrVertex* const vertex : GetEnds(edge)) {
      GetCutEdgesOfInitialFaceSingle(face, edge, vertex, edges, &types, 0, spec);
    }
  }
  // Gathered before the second round, which appends to the same list; edges found there are not
  // followed in turn.
  VyrListPtrVyrEdge followed;
  for (int i = 1; i <= edges.Size(); ++i) {
    if (types[i] & kOn) followed.Append(edges[i]);
  }
  for (VyrEdge* const edge : followed) {
    GetCutEdgesOfInitialFaceSingle(face, edge, edge->GetStartVertex(), edges, &types, 1, nullptr);
    GetCutEdgesOfInitialFaceSingle(face, edge, edge->GetEndVertex(), edges, &types, 1, spec);
  }
  if (check && types.Locate(kUnknown)) throw QuillonInternalError(QuillonFault::Inconsistent);
}

// Goes around all cuts first, then around the edges along partings, because the boundary of a
// parting may continue on an edge of the shell where no cut was drawn. Types may be null; then
// only edges are gathered. Undecided types are tolerated on the way, as a later face may settle
// them, and throw at the end.
void VyrParting::GetAllCutEdgesOfInitialBody(VyrListPtrVyrEdge& edges, VyrRawCollint* types, void* spec) {
  // Edges along the partings, each with the faces that it was met on, are looked at again at the end.
  VyrAssocTable<VyrListPtrVyrFace, VyrEdge> followed;
  for (const auto [cuttingEdge, record] : cuttingEdges_) {
    for (VyrFace* const face : GetInitialFaces(cuttingEdge)) {
      // A cut may have only one initial face; the missing one gets an empty list of vertices.
      for (VyrVertex* const vertex : face ? GetEnds(cuttingEdge) : VyrListPtrVyrVertex()) {
        VyrListPtrVyrEdge own;
        VyrRawCollint ownTypes;
        // Fresh lists for each vertex show which edges were met on this face, which the shared
        // lists could not tell.
        GetCutEdgesOfInitialFaceSingle(face, cuttingEdge, vertex, own, types ? &ownTypes : nullptr, 1, spec);
        for (int i = 1; i <= own.Size(); ++i) {
          if (RunsAlongParting(own[i])) followed[own[i]].AppendIfAbsent(face);
          const int position = edges.Locate(own[i]);
          if (!position) edges.Append(own[i]);
          if (types && !position) types->Append(ownTypes[i]);
          if (types && position) (*types)[position] = MergeTypes((*types)[position], ownTypes[i], true);
        }
      }
    }
  }
  for (const VyrShell* const shell : pieces2_) {
    for (int f = 1; shell && f <= shell->GetNbCells(); ++f) {
      for (VyrEdge* const edge : GetConfusedEdges(static_cast<VyrFace*>(shell->GetCell(f)))) {
        // Cutting edges were dealt with in the first round.
        if (IsCuttingEdge(edge)) continue;
        for (VyrFace* const face : GetFaces(edge, initialBody_)) {
          // Only faces of the initial shell are searched for leaving edges, so the pieces of the
          // partings are left out.
          if (!IsPartingFace(face)) followed[edge].AppendIfAbsent(face);
        }
      }
    }
  }
  for (const auto [edge, faces] : followed) {
    for (VyrFace* const face : faces) {
      for (VyrVertex* const vertex : GetEnds(edge)) {
        GetCutEdgesOfInitialFaceSingle(face, edge, vertex, edges, types, 1, spec);
      }
    }
  }
  if (types && types->Locate(kUnknown)) throw QuillonInternalError(QuillonFault::Inconsistent);
}

namespace {

// A seam stands twice in its loop, and has one type.
void SetType(const VyrListPtrVyrEdge& edges, VyrRawCollint& types, const VyrEdge* edge, int type) {
  for (int i = 1; i <= edges.Size(); ++i) {
    if (edges[i] == edge) types[i] = type;
  }
}

// Untyped edges lie where the one before them in the loop lies. Behind an edge on the parting that is not known: these
// are reached from the other end.
void SpreadTypes(const VyrListPtrVyrEdge& edges, const VyrRawCollint& loops, int start, VyrRawCollint& types) {
  std::vector<int> ring;
  for (int i = 1; i <= edges.Size(); ++i) {
    if (loops[i] == loops[start]) ring.push_back(i);
  }
  // The start is always in the ring, as it shares its own loop, and afterwards stands first.
  std::rotate(ring.begin(), std::find(ring.begin(), ring.end(), start), ring.end());
  bool isComplete = false;
  for (const short direction : {1, -1}) {
    if (isComplete) break;
    isComplete = true;
    int running = types[start];
    for (std::size_t step = 1; step < ring.size(); ++step) {
      // Both directions begin beside the start: with four positions the steps visit 1, 2, 3
      // forward and 3, 2, 1 backward.
      const int position = ring[direction == 1 ? step : ring.size() - step];
      const int type = types[position];
      if (type != VyrParting::kUnknown) {
        running = type;
      } else if (running != VyrParting::kOn) {
        SetType(edges, types, edges[position], running);
      } else if (direction == 1) {
        isComplete = false;
      } else {
        // Reached when kOn stands before the untyped edge from this direction too, so that no
        // neighbour can tell its side.
        throw QuillonInternalError(QuillonFault::Inconsistent);
      }
    }
  }
}

}  // namespace

// Types every edge in the loops of a face by its side of the parting. The edges that leave cuts
// are typed first, and each loop then spreads from its first typed edge. A loop that no cut
// touches keeps kUnknown throughout, and without any cut edge noCut is set and all types stay
// kUnknown.
void VyrParting::GetEdgesPositionVsParting(VyrFace* face, unsigned char& noCut, unsigned char& confusedOuter,
                                           VyrListPtrVyrEdge& edges, VyrRawCollint& types, VyrRawCollint* loopIndexes,
                                           int* nbLoops) {
  noCut = confusedOuter = false;
  VyrRawCollint loops;
  int count = 0;
  GetPseudoLoop(face, edges, &loops, &count, nullptr);
  if (loopIndexes) *loopIndexes = loops;
  if (nbLoops) *nbLoops = count;
  types.RemoveAll();
  for (int i = 1; i <= edges.Size(); ++i) types.Append(kUnknown);
  const auto locate = [&](const VyrEdge* edge) {
    const int position = edges.Locate(edge);
    if (!position) throw QuillonInternalError(QuillonFault::Inconsistent);
    return position;
  };

  VyrListPtrVyrEdge cutEdges;
  VyrRawCollint cutTypes;
  GetCutEdgesOfInitialFace(face, cutEdges, cutTypes, true, nullptr);
  if (!cutEdges.Size()) {
    noCut = true;
    // Loop 1 is taken as the outer one; a parting along an inner loop does not set the flag.
    for (const VyrEdge* const edge : GetConfusedEdges(face)) confusedOuter |= loops[locate(edge)] == 1;
    return;
  }
  // Loop indexes count from 1, so place 0 stays empty. A 0 in another place marks a loop without a
  // start.
  std::vector<int> starts(count + 1, 0);
  for (int i = 1; i <= cutEdges.Size(); ++i) {
    const int position = locate(cutEdges[i]);
    // Beside a parting that lies on the face an edge may have got both: then it only leaves the parting.
    const bool runsAlong = (cutTypes[i] & kOn) && RunsAlongParting(cutEdges[i]);
    // kOnSide2 becomes kOn for an edge along the parting, and plain side 2 for one that only
    // leaves it. SpreadTypes compares with kOn exactly and would take a combined type for a side.
    SetType(edges, types, cutEdges[i], runsAlong ? int(kOn) : cutTypes[i] & ~kOn);
    if (int& start = starts[loops[position]]; !start) start = position;
  }
  for (const int start : starts) {
    if (start) SpreadTypes(edges, loops, start, types);
  }
}

VyrListPtrVyrEdge VyrParting::GetConfusedEdges(VyrFace* face) {
  if (!face) ThrowInternalError();
  VyrListPtrVyrEdge edges, confused;
  GetPseudoLoop(face, edges, nullptr, nullptr, nullptr);
  for (VyrEdge* const edge : edges) {
    const VyrListPtrVyrFace faces = GetFaces(edge, initialBody_);
    const auto isOfParting = [&](VyrFace* other) { return IsPartingFace(other); };
    // An edge with two faces is an ordinary one of the shell; a third face that belongs to a
    // parting shows that the parting meets the shell along it.
    const bool isShared = faces.Size() > 2 && std::any_of(faces.begin(), faces.end(), isOfParting);
    if (isShared || IsSupportOfCut(edge)) confused.AppendIfAbsent(edge);
  }
  return confused;
}

bool VyrParting::IsSupportOfCut(const VyrEdge* edge) const {
  for (const auto [cut, record] : cuttingEdges_) {
    if (record.support.get() == edge) return true;
  }
  return false;
}

// Either a parting face ends in this edge, or a cut was drawn on it.
bool VyrParting::RunsAlongParting(VyrEdge* edge) const {
  return IsBorderOfPartingFace(edge) || IsSupportOfCut(edge);
}

// ---- Where a ribbon goes on

bool VyrParting::GetSurroundingCandidatesOfInitialShell(VyrEdge* edge, VyrVertex* vertex, int type, VyrEdge*& found,
                                                        VyrFace*& face, VyrFace*& otherFace, int mode, void* spec) {
  found = nullptr;
  face = otherFace = nullptr;
  const std::array<VyrFace*, 2> candidates = GetInitialFaces(edge);
  const bool check = !VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_Fillet_R17SP2);
  for (VyrFace* const candidate : candidates) {
    if (!candidate || found) continue;
    VyrListPtrVyrEdge near, all;
    VyrRawCollint nearTypes, allTypes;
    GetCutEdgesOfInitialFaceSingle(candidate, edge, vertex, near, &nearTypes, 0, spec);
    GetCutEdgesOfInitialFace(candidate, all, allTypes, check, spec);
    for (int i = 1; i <= near.Size() && !found; ++i) {
      const int position = all.Locate(near[i]);
      // What the vertex alone cannot tell is taken from the whole face, where the edge may have
      // been typed from its other end.
      if (nearTypes[i] == kUnknown && position) nearTypes[i] = allTypes[position];
      if (nearTypes[i] == kUnknown) throw QuillonInternalError(QuillonFault::Inconsistent);
      // The comparison is exact: an edge that is kOnSide1 is not found when side 1 is asked for.
      if (nearTypes[i] == type) found = near[i], face = candidate;
    }
  }
  if (!found && mode == 1 && candidates[0] && candidates[1]) {
    const bool isFirst = GetConfusedPartingFace(candidates[0]), isSecond = GetConfusedPartingFace(candidates[1]);
    if (isFirst && isSecond) throw QuillonInternalError(QuillonFault::Inconsistent);
    if (!isFirst && !isSecond) {
      VyrKronull();
      return false;
    }
    // Just one of the two faces is confused here; it is the one on which the way goes on.
    face = candidates[isFirst ? 0 : 1];
    found = GetAdjEdge(edge, vertex, face, true);
    // The next edge in that face must itself lie on the parting, otherwise following the face
    // would leave it.
    if (!GetConfusedEdges(face).Locate(found)) throw QuillonInternalError(QuillonFault::Inconsistent);
  }
  if (!found) return false;
  VyrFace* beside[2] = {nullptr, nullptr};
  VyrTopTools::GetBnddFacesOnShell(found, initialShell_, initialBody_, beside, 2);
  if (beside[0] != face && beside[1] != face) throw QuillonInternalError(QuillonFault::Inconsistent);
  // Null when the edge found is a free border of the shell.
  otherFace = beside[beside[0] == face ? 1 : 0];
  return true;
}

// Sorts the edges at the vertex where a suitable parting face meets the initial shell into two
// groups: the first for edges at the given face, the second for the others. A group gets at most
// one edge, with its parting face. Both lists come back empty when the given edge lacks a face on
// either side.
void VyrParting::GetDataForExtrSupport(VyrVertex* vertex, VyrEdge* edge, VyrFace* face, VyrFace*,
                                       VyrListPtrVyrEdge& edges1, VyrListPtrVyrEdge& edges2, VyrListPtrVyrFace* faces1,
                                       VyrListPtrVyrFace* faces2) {
  VyrListPtrVyrEdge* const edges[] = {&edges1, &edges2};
  VyrListPtrVyrFace* const faces[] = {faces1, faces2};
  for (const int i : {0, 1}) {
    edges[i]->RemoveAll();
    if (faces[i]) faces[i]->RemoveAll();
  }
  VyrFace* beside[2] = {nullptr, nullptr};
  VyrTopTools::GetBnddFacesOnShell(edge, initialShell_, initialBody_, beside, 2);
  if (!beside[0] || !beside[1]) return;
  VyrTopSharpness sharpness;
  TopologicalBasic::GetGlobalSharpness(configuration_.get(), edge, beside[0], beside[1], sharpness, nullptr,
                                       initialShell_);
  // A smooth edge has no convexity from which a side could be chosen.
  if (!sharpness.sharpness) throw QuillonInternalError(QuillonFault::Inconsistent);
  // A convexity other than 1 or -1 gives 0, which matches no parting face below, so nothing is
  // selected.
  const int selected = sharpness.convexity == 1 ? int(kSide2) : sharpness.convexity == -1 ? int(kSide1) : 0;

  VyrFace* partingFaces[2] = {nullptr, nullptr};
  VyrListPtrVyrCell around;
  vertex->GetBoundedCells(initialBody_, around);
  for (VyrCell* const cell : around) {
    auto* const at = static_cast<VyrEdge*>(cell);
    VyrListPtrVyrFace ofEdge = GetFaces(at, initialBody_);
    VyrCell* support = nullptr;
    if (IsCuttingEdge(at, &support)) {
      if (!VyrAs<VyrFace>(support)) throw QuillonInternalError(QuillonFault::Inconsistent);
      // A cut runs inside its initial face without bounding it, so that face is added by hand;
      // otherwise the tests for the shell and for the given face could miss it.
      ofEdge.AppendIfAbsent(static_cast<VyrFace*>(support));
    }
    const auto isInShell = [&](VyrFace* of) { return initialShell_->Owns(of) != 0; };
    const auto isSelected = [&](VyrFace* of) {
      int type = 0;
      return IsPartingFace(of, &type) && !(type & kOn) && (type & selected);
    };
    const auto found = std::find_if(ofEdge.begin(), ofEdge.end(), isSelected);
    // The edge must join both sides: a parting face of the selected side and a face of the initial
    // shell.
    if (found == ofEdge.end() || std::none_of(ofEdge.begin(), ofEdge.end(), isInShell)) continue;
    const int group = ofEdge.Locate(face) ? 0 : 1;
    if (partingFaces[group] && partingFaces[group] != *found) throw QuillonInternalError(QuillonFault::Inconsistent);
    // A further edge at the same parting face adds nothing; the first one stays.
    if (partingFaces[group]) continue;
    partingFaces[group] = *found;
    edges[group]->Append(at);
    if (faces[group]) faces[group]->Append(*found);
  }
}
