// Guide points where all edges are sharp: the surfaces around the vertex meet there, three at a time.
#include <algorithm>
#include <array>
#include <cmath>

#include "GuideCases.h"
#include "VyrErrors.h"
#include "VyrInclusionPtSur.h"
#include "VyrIntersectionCrvSur.h"
#include "VyrIntersectionTriSur.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrSurface.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopOpContainer.h"

// The number of edges picks the way: two leave a curve that a plane has to cut, three give the
// point of three surfaces, four or more combine several such points. Fewer than two make no corner
// and end in bad topology.
void GuideCases::ComputeGuidesForSharpCase() {
  if (run_.isDebug) {
    VyrKroOutput& out = VyrKroOutput::GetOut();
    out << "\nHVtx_" << vertex_.GetVertex()->GetTag();
    for (VyrTopOpEdge* const edge : edges_) {
      if (edge->IsFreeBorder()) continue;
      out << " Edg_" << edge->GetEdge()->GetTag() << " d'angle " << edge->GetAngleAt(&vertex_) * 180 / 3.1416;
    }
  }
  const int nbEdges = edges_.Size();
  if (nbEdges < 2) vertex_.ThrowBadTopology();
  if (nbEdges == 2) return ComputeGuidesForSharpCase_2();
  nbEdges == 3 ? ComputeGuidesForSharpCase_3() : ComputeGuidesForSharpCase_4();
}

// Yields one start per face, in the order of faces_: halfway between the ends of the two edges
// that bound the face at the vertex. Face i lies between edges i and i + 1, and the last one wraps
// round: with three edges, face 3 gets 3 % 3 + 1 = 1 as its second edge. Callers check beforehand
// that the vertex is ordered and has as many faces as edges.
std::vector<VyrSurParam> GuideCases::GetStartsInOrder(const char* place) {
  const VyrListPtrVyrTopHealEdge edges = vertex_.GetHealEdges();
  // Decides only what goes to the trace in debug mode, no start is refused for it. A known gap
  // explains ends that lie that far apart; without one, ten resolutions are taken.
  const double most = vertex_.gaps_.isComplete ? run_.resolution + vertex_.gaps_.present : 10 * run_.resolution;
  std::vector<VyrSurParam> starts;
  for (int i = 1; i <= faces_.Size(); ++i) {
    VyrTopOpFace* const face = faces_[i];
    VyrTopHealEdge *const before = edges[i], *const after = edges[i % edges.Size() + 1];
    starts.push_back(GetMiddleOn(face, before, after));
    if (!run_.isDebug) continue;
    const double apart = face->GetSurface()->GetDistance(GetParamOn(before, face), GetParamOn(after, face));
    if (apart > most) vertex_.GetTrace() << "\nVyrTopHealVertex::" << place << " zarbi : dist a/b = " << apart;
  }
  return starts;
}

// ---- Two edges

void GuideCases::ComputeGuidesForSharpCase_2() {
  if (edges_.Size() != 2 || vertex_.IsFreeLinked()) vertex_.ThrowBadTopology();
  const VyrListPtrVyrTopHealEdge edges = vertex_.GetHealEdges();
  VyrTopOpFace *const a = edges[1]->GetFace1(), *const b = edges[1]->GetFace2();
  // Both edges must run between the same two faces, or the curve shared by a and b would not lead
  // to both ends.
  if (!edges[2]->IsFaceOf(a) || !edges[2]->IsFaceOf(b)) vertex_.ThrowBadTopology();
  const bool isFrozen[2] = {edges[1]->IsFrozen(), edges[2]->IsFrozen()};
  // With both ends held there is nothing left to move, so the vertex is frozen instead of solved.
  if (isFrozen[0] && isFrozen[1]) {
    return vertex_.FreezeFor(" car les 2 aretes sharps sont frozen dans ComputeGuidesForSharpCase_2");
  }
  // The surfaces meet in a curve; the plane says where on it.
  VyrMathPoint place = VyrMathPoint::Middle(vertex_.GetEndOf(edges[1]), vertex_.GetEndOf(edges[2]));
  VyrMathVector way = GetCommonWay(edges[1]->GetTangentAtVertex(&vertex_), edges[2]->GetTangentAtVertex(&vertex_));
  // A frozen edge keeps its end, so the plane goes through that end and across that edge alone.
  // The middle of the two ends would pull the solution away from it.
  if (isFrozen[0] || isFrozen[1]) {
    VyrTopHealEdge* const frozen = edges[isFrozen[0] ? 1 : 2];
    place = vertex_.GetEndOf(frozen);
    way = frozen->GetTangentAtVertex(&vertex_);
  }
  // The plane is a helper that its destructor takes out of the factory again. It has to live until
  // Meet is done, since the corner only points to its surface.
  const CuttingPlane plane(*vertex_.GetContainer()->GetFactory(), place, way);
  Corner corner{{a->GetSurface(), b->GetSurface(), plane.GetSurface()},
                {GetMiddleOn(a, edges[1], edges[2]), GetMiddleOn(b, edges[1], edges[2]), plane.GetOrigin()}};
  if (!Meet(corner)) return vertex_.FreezeFor(" car RunIsKO dans ComputeGuidesForSharpCase_2");
  // Both edges end in the one place found, hence the same parameters for both. The third result,
  // on the plane, is dropped.
  for (VyrTopHealEdge* const edge : edges) vertex_.GiveGuide(edge, a, corner.found[0], b, corner.found[1]);
}

// ---- Three edges

void GuideCases::ComputeGuidesForSharpCase_3() {
  if (edges_.Size() != 3) vertex_.ThrowBadTopology();
  // Free borders come before given geometry: the free-linked way refuses given geometry as bad
  // topology, so a vertex that has both ends there. What passes both questions must be ordered,
  // because starts, surfaces and guides are matched by position from here on.
  if (vertex_.IsFreeLinked()) return ComputeGuidesForSharpCaseFreeLinked_3();
  if (vertex_.TouchesGivenGeometry()) return ComputeGuidesForSharpCaseFlex_3();
  if (!vertex_.IsOrdered() || faces_.Size() != 3) vertex_.ThrowBadTopology();
  const std::vector<VyrSurParam> starts = GetStartsInOrder("ComputeGuidesForSharpCase_3");
  Corner corner{{faces_[1]->GetSurface(), faces_[2]->GetSurface(), faces_[3]->GetSurface()},
                {starts[0], starts[1], starts[2]}};
  if (Meet(corner)) return GiveGuidesInOrder({corner.found[0], corner.found[1], corner.found[2]});

  // Two faces that hardly meet have no place in common with the third one, or far off: each meets it here by itself.
  constexpr double kDegree = VyrPI / 180;
  // An edge counts as a flat fold below 10 degrees at the newer level and below 3 otherwise, so
  // the level changes which failed corners get a second attempt.
  const double mostFlat = (vertex_.IsAtLevel(VyrKroVersionLevel_TopHeal_FlatFolds) ? 10 : 3) * kDegree;
  const VyrListPtrVyrTopHealEdge edges = vertex_.GetHealEdges();
  const auto isFlat = [&](VyrTopHealEdge* edge) {
    const double angle = edge->GetAngleAt(&vertex_);
    // A fold is as flat near 180 degrees as near 0: an angle of 175 counts as 5, which passes the
    // limit of 10 but not that of 3.
    return std::min(angle, VyrPI - angle) < mostFlat;
  };
  const auto flat = std::find_if(edges.begin(), edges.end(), isFlat);
  const auto fail = [this] { vertex_.FreezeFor(" car RunIsKO dans ComputeGuidesForSharpCase_3"); };
  // The second attempt moves all three edges, so one frozen edge is enough to give up, just as
  // when no edge is flat.
  if (flat == edges.end() || vertex_.HasFrozenEdge()) return fail();
  VyrTopHealEdge* const rims[2] = {vertex_.GetNextHealEdge(*flat),
                                   vertex_.GetNextHealEdge(vertex_.GetNextHealEdge(*flat))};
  // With three edges, the two that follow the flat one are all the others. Each separates one side
  // of the fold from the face that they share, the one opposite the flat edge.
  VyrTopOpFace* const across = rims[0]->GetCommonFace(rims[1]);
  const CuttingPlane plane(*vertex_.GetContainer()->GetFactory(),
                           VyrMathPoint::Middle(vertex_.GetEndOf(rims[0]), vertex_.GetEndOf(rims[1])),
                           GetCommonWay(rims[0]->GetTangentAtVertex(&vertex_), rims[1]->GetTangentAtVertex(&vertex_)));
  VyrTopOpFace* sides[2];
  VyrSurParam onSides[2], onAcross[2];
  // Each rim is solved with its own side, the face across and the plane, so the two results need
  // not coincide. Guides are given only after both have succeeded; a failure at the second rim
  // thus leaves no guide from the first.
  for (const int i : {0, 1}) {
    sides[i] = rims[i]->GetOtherFace(across);
    Corner beside{{sides[i]->GetSurface(), across->GetSurface(), plane.GetSurface()},
                  {GetMiddleOn(sides[i], rims[i], *flat), GetMiddleOn(across, rims[0], rims[1]), plane.GetOrigin()}};
    if (!Meet(beside)) return fail();
    onSides[i] = beside.found[0], onAcross[i] = beside.found[1];
  }
  for (const int i : {0, 1}) vertex_.GiveGuide(rims[i], sides[i], onSides[i], across, onAcross[i]);
  // The flat edge takes on each side the place found for the rim of that side. The two may lie
  // apart in space, which the nearly tangent faces could not avoid.
  vertex_.GiveGuide(*flat, sides[0], onSides[0], sides[1], onSides[1]);
}

// Handles one sharp edge between two free borders. The two faces meet in a curve only, so a plane
// across the sharp edge says where on it the vertex goes, and all three edges get that one place.
void GuideCases::ComputeGuidesForSharpCaseFreeLinked_3() {
  if (edges_.Size() != 3 || vertex_.TouchesGivenGeometry() || !vertex_.IsFreeLinked()) vertex_.ThrowBadTopology();
  VyrListPtrVyrTopHealEdge borders;
  VyrTopHealEdge* sharp = nullptr;
  bool areAllFrozen = true;
  for (VyrTopHealEdge* const edge : vertex_.GetHealEdges()) {
    areAllFrozen = areAllFrozen && edge->IsFrozen();
    if (edge->IsFreeBorder()) {
      borders.Append(edge);
    } else if (sharp) {
      vertex_.ThrowBadTopology();
    } else {
      sharp = edge;
    }
  }
  // Three edges with at most one sharp leave at least two borders. More than two means that no
  // edge is sharp, and then no two faces are there to meet.
  if (borders.Size() > 2) vertex_.ThrowBadTopology();
  if (VyrIsMissing({sharp, borders[1], borders[2]})) return;
  if (areAllFrozen) vertex_.FreezeFor(" car RunIsKO dans ComputeGuidesForSharpCaseFreeLinked_3 - All is Frozen");
  if (vertex_.IsEdgeLocallySmooth(sharp)) vertex_.ThrowBadTopology();
  if (sharp->IsFrozen()) {
    return vertex_.FreezeFor(" car RunIsKO dans ComputeGuidesForSharpCaseFreeLinked_3 - SharpIsFrozen");
  }

  VyrMathPoint place = VyrMathPoint::Middle(vertex_.GetEndOf(borders[1]), vertex_.GetEndOf(borders[2]));
  // If just one border is frozen, the plane goes through its end, which cannot move. If both or
  // neither are, the middle of the two ends stays.
  if (borders[1]->IsFrozen() != borders[2]->IsFrozen())
    place = vertex_.GetEndOf(borders[borders[1]->IsFrozen() ? 1 : 2]);
  VyrTopOpFace *const a = borders[1]->GetFace1(), *const b = borders[2]->GetFace1();
  if (!sharp->IsFaceOf(a) || !sharp->IsFaceOf(b)) vertex_.ThrowBadTopology();
  const CuttingPlane plane(*vertex_.GetContainer()->GetFactory(), place, sharp->GetTangentAtVertex(&vertex_));
  Corner corner{{a->GetSurface(), b->GetSurface(), plane.GetSurface()},
                {GetMiddleOn(a, borders[1], sharp), GetMiddleOn(b, borders[2], sharp), plane.GetOrigin()}};
  if (!Meet(corner)) return vertex_.FreezeFor(" car RunIsKO dans ComputeGuidesForSharpCaseFreeLinked_3");
  const VyrSurParam &onA = corner.found[0], &onB = corner.found[1];
  // A free border has a single face, so it gets that face and its parameter twice. Only the sharp
  // edge really joins a and b.
  vertex_.GiveGuide(borders[1], a, onA, a, onA);
  vertex_.GiveGuide(borders[2], b, onB, b, onB);
  vertex_.GiveGuide(sharp, a, onA, b, onB);
}

void GuideCases::ComputeGuidesForSharpCaseFlex_3() {
  // Given geometry needs a closed ring of faces here, as the intersection of three surfaces knows
  // no free border. RunXTriSur gives the guides itself; its false, when no place could be chosen,
  // becomes bad topology.
  const bool isClosed =
      std::none_of(edges_.begin(), edges_.end(), [](VyrTopOpEdge* edge) { return edge->IsFreeBorder(); });
  if (edges_.Size() != 3 || !vertex_.TouchesGivenGeometry() || !isClosed) vertex_.ThrowInvalidInput();
  if (!RunXTriSur()) vertex_.ThrowBadTopology();
}

// ---- Four edges and more: no point is common to all surfaces

void GuideCases::ComputeGuidesForSharpCase_4() {
  // Only four edges outside flexible mode, and at this level, get a second attempt. In the other
  // cases the standard way runs without a success pointer and then freezes the vertex by itself
  // when three surfaces fail to meet.
  const bool canRecover =
      !run_.flexibleMode && edges_.Size() == 4 && vertex_.IsAtLevel(VyrKroVersionLevel_TopHeal_R26SP3_CptGuide);
  if (!canRecover) return ComputeGuidesForSharpCase_4Standard();
  bool success = false;
  ComputeGuidesForSharpCase_4Standard(&success);
  // A frozen vertex is an answer as well, not a failure to repair: the partial way would give new
  // ends to edges that were meant to stay.
  if (success || vertex_.IsFrozen()) return;
  // The partial way throws when its solutions disagree or a face gets none. With normal geometry
  // that must not stop the run, so it ends in a frozen vertex.
  try {
    ComputeGuidesForSharpCase_4Partial();
  } catch (const VyrError&) {
    vertex_.FreezeFor(" car echec dans la rattrap par ComputeGuidesForSharpCase_4Partial");
  }
}

// Solves a corner for each face together with its two neighbours, then puts each edge between the
// two solutions that share its faces. If given, success is cleared first and set once the guides
// are there; the pointer also keeps a failed meeting from freezing the vertex, which leaves the
// caller free to try otherwise.
void GuideCases::ComputeGuidesForSharpCase_4Standard(bool* success) {
  if (success) *success = false;
  const int nbEdges = edges_.Size();
  vertex_.GetTrace() << "\nHvtx_SharpCase : NbEdges" << nbEdges;
  if (nbEdges < 4) vertex_.ThrowBadTopology();
  if (vertex_.IsFreeLinked()) return ComputeGuidesForSharpCaseFreeLinked_4(success);
  const bool isGiven = vertex_.TouchesGivenGeometry();
  if (isGiven && nbEdges == 4) {
    bool done = false;
    ComputeGuidesForSharpCaseFlex_4(done);
    if (done) return;
  }
  if (isGiven && vertex_.IsAtLevel(VyrKroVersionLevel_FlexPlus_R26SP1)) return ComputeGuidesForSharpCase_4Partial();
  if (vertex_.HasFrozenEdge()) return vertex_.FreezeFor(" car Frozen Edge dans ComputeGuidesForSharpCase_4");
  if (!vertex_.IsOrdered() || faces_.Size() != nbEdges) vertex_.ThrowBadTopology();

  // Each face with its two neighbours. Positions count from 0 here.
  const auto goRound = [&](int position) { return (position + nbEdges) % nbEdges; };
  // Adding nbEdges before the remainder allows positions below zero: with four faces, -1 becomes 3
  // and -2 becomes 2. The + 1 leads to faces_, which counts from 1.
  const auto getFace = [&](int position) { return faces_[goRound(position) + 1]; };
  const std::vector<VyrSurParam> starts = GetStartsInOrder("ComputeGuidesForSharpCase_4");
  std::vector<Corner> corners(nbEdges);
  bool tookNearSolution = false;
  for (int k = 0; k < nbEdges; ++k) {
    // The round starts at the last face, so with four the corners are solved in the order 3, 0, 1,
    // 2. That order decides which failure is met first and so which way is taken below.
    const int i = goRound(k - 1);
    Corner& corner = corners[i];
    for (int side = 0; side < 3; ++side) {
      // Corner i holds the faces i - 1, i and i + 1 at the sides 0, 1 and 2. The averaging at the
      // end relies on this layout.
      corner.surfaces[side] = getFace(i - 1 + side)->GetSurface();
      corner.starts[side] = starts[goRound(i - 1 + side)];
    }
    const bool hasStart = !vertex_.IsAtLevel(VyrKroVersionLevel_FlexPlus_R26SP1) || StartNearVertex(corner);
    int diagnostic = 0;
    const bool isMet = hasStart && Meet(corner, isGiven ? &diagnostic : nullptr);
    // With four faces, i + 2 is the one that the corner leaves out. A place that this face no
    // longer reaches counts as not found.
    if (isMet && !(isGiven && nbEdges == 4 && HasGoneFrom(corner, getFace(i + 2)))) continue;
    if (!isGiven) {
      if (!success) vertex_.FreezeFor(" car RunIsKO dans ComputeGuidesForSharpCase_4");
      return;
    }
    if (!vertex_.IsAtLevel(VyrKroVersionLevel_TopHeal_R25SP4)) {
      // A single near solution is let through per vertex. Meet has stored its parameters in spite
      // of returning false, because it was handed a diagnostic, so the averaging can use them; a
      // second one leads on to the other ways.
      if (diagnostic == 1 && !tookNearSolution) {
        tookNearSolution = true;
        continue;
      }
      int nbPlanes = 0;
      // Four consecutive faces are counted, which are all of them when there are four. Exactly
      // three planes have a meeting point that can be computed directly, without a search.
      for (int near = i - 2; near <= i + 1; ++near) nbPlanes += getFace(near)->IsPlane();
      if (nbPlanes == 3) return ComputeGuidesForSharpCase_4ThreePlanes();
    }
    return ComputeGuidesForSharpCase_4Partial();
  }

  // An edge ends between the solutions of the two triples around its faces.
  const VyrListPtrVyrTopHealEdge edges = vertex_.GetHealEdges();
  for (int i = 0; i < nbEdges; ++i) {
    // Edge i lies between the faces i - 1 and i. The corner before it has them at sides 1 and 2,
    // its own corner at sides 0 and 1, hence the shifted indices in the guide below.
    const auto &before = corners[goRound(i - 1)].found, &here = corners[i].found;
    const auto combine = [&](VyrTopOpFace* face, const VyrSurParam& a, const VyrSurParam& b) {
      // With given geometry the two solutions must be one place within the resolution. Otherwise
      // they may differ, and the edge ends halfway between them.
      if (isGiven && face->GetSurface()->GetDistance(a, b) > run_.resolution) vertex_.ThrowBadTopology();
      return GetMiddle(*face->GetSurface(), a, b);
    };
    VyrTopOpFace *const left = getFace(i - 1), *const right = getFace(i);
    vertex_.GiveGuide(edges[i + 1], left, combine(left, before[1], here[0]), right, combine(right, before[2], here[1]));
  }
  if (success) *success = true;
}

// Tells whether a place found for three faces is useless because the flexible fourth one does not
// pass there. This is asked only where the three meet along a line and the search could have
// stopped anywhere on it.
bool GuideCases::HasGoneFrom(const Corner& corner, VyrTopOpFace* fourth) {
  if (!fourth->IsFlexible()) return false;
  VyrMathVector normals[3];
  for (int i = 0; i < 3; ++i) {
    if (!corner.surfaces[i]->EvalNormal(corner.found[i], normals[i])) return false;
  }
  constexpr double kAlongALine = 1e-4;  // others have one place in common, and the fourth may only stop short of it
  // The box product is 1 for three perpendicular normals and 0 when they lie in one plane. Normals
  // along x, y and their diagonal give 0: the surfaces share a direction, and the fourth has to
  // confirm the place.
  if (std::abs((normals[0] ^ normals[1]) * normals[2]) > kAlongALine) return false;
  VyrSurface* const surface = fourth->GetSurface();
  const VyrMathPoint place = corner.surfaces[0]->EvalPoint(corner.found[0]);
  const double most = std::max(10 * run_.resolution, run_.gapCreationTolerance);
  return FindOn(place, surface, surface->GetLimits(), most)->GetNumberOfPoints() == 0;
}

// Solves each choice of three among the four faces and takes for each face the mean of what was
// found on it. Some triples may fail, as long as no face is left without a result and the results
// on a face agree within the tolerance.
void GuideCases::ComputeGuidesForSharpCase_4Partial() {
  if (edges_.Size() != 4 || vertex_.IsFreeLinked() || faces_.Size() != 4) vertex_.ThrowInvalidInput();
  for (VyrTopHealEdge* const edge : vertex_.GetHealEdges()) edge->FreeEndData(&vertex_);

  // Every three of the four faces; what is found counts for each of them.
  const VyrListPtrVyrTopHealFace faces = vertex_.GetHealFaces();
  std::array<std::vector<VyrSurParam>, 4> found;
  for (int without = 1; without <= 4; ++without) {
    VyrListPtrVyrTopHealFace others = faces;
    others.Remove(faces[without]);
    Corner corner = MakeCorner(others);
    // MakeCorner sets this for flexible faces. Cleared, it lets Meet bind the starts on new
    // surfaces in flexible mode.
    corner.isNearest = false;
    if (!Meet(corner) || HasGoneFrom(corner, faces[without])) continue;
    for (int i = 0; i < 3; ++i) found[faces.Locate(others[i + 1]) - 1].push_back(corner.found[i]);
  }
  std::vector<VyrSurParam> means;
  for (int i = 0; i < 4; ++i) {
    if (found[i].empty()) vertex_.ThrowBadTopology();
    const VyrSurface& surface = *faces[i + 1]->GetSurface();
    VyrSurParam mean = found[i][0];
    // A running mean: the second result enters with 1/2, the third with 1/3. Values 0, 3 and 6
    // give 1.5 and then 3. Going through GetMiddle keeps results from both sides of a seam
    // together.
    for (size_t k = 1; k < found[i].size(); ++k) mean = GetMiddle(surface, mean, found[i][k], 1.0 / (k + 1));
    // Two are compared with each other, three with their mean.
    const VyrSurParam& reference = found[i].size() == 2 ? found[i][0] : mean;
    for (const VyrSurParam& param : found[i]) {
      // Comparing two results with their mean would let them lie twice this far apart, hence the
      // other reference for two.
      const double most = std::max(10 * run_.resolution, run_.gapCreationTolerance);
      if (surface.GetDistance(reference, param) > most) vertex_.ThrowBadTopology();
    }
    means.push_back(mean);
  }
  GiveGuidesInOrder(means);
}

void GuideCases::ComputeGuidesForSharpCaseFlex_4(bool& done) {
  done = false;
  if (edges_.Size() != 4 || faces_.Size() != 4 || !vertex_.TouchesGivenGeometry()) vertex_.ThrowInvalidInput();
  const VyrListPtrVyrTopHealFace faces = vertex_.GetHealFaces();
  int nbPairs = 0;
  for (int a = 1; a <= 4; ++a) {
    for (int b = a + 1; b <= 4; ++b) nbPairs += faces[a]->GetSurface()->IsSameSurface(faces[b]->GetSurface());
  }
  // One pair on the same surface leaves three surfaces, which have a point in common. Without a
  // pair, done stays false and the caller goes on; more pairs leave too few surfaces for a corner.
  if (nbPairs > 1) vertex_.ThrowBadTopology();
  done = MeetWhereThreeSurfacesDo();
}

// Faces on the same surface count once. If three different surfaces remain, their point is found
// and carried over to every face; otherwise nothing is given and the answer is false.
bool GuideCases::MeetWhereThreeSurfacesDo() {
  const VyrListPtrVyrTopHealFace faces = vertex_.GetHealFaces();
  VyrListPtrVyrTopHealFace corners;
  std::vector<int> cornerOf;  // for each face the one that has its surface, from 1
  for (const VyrTopHealFace* const face : faces) {
    int own = 1;
    while (own <= corners.Size() && !corners[own]->GetSurface()->IsSameSurface(face->GetSurface())) ++own;
    // Surfaces A, B, A, C give cornerOf 1, 2, 1, 3, and the faces 1, 2 and 4 stand for their
    // surfaces. The index is needed because the loop variable is const.
    if (own > corners.Size()) corners.Append(faces[static_cast<int>(cornerOf.size()) + 1]);
    cornerOf.push_back(own);
  }
  if (corners.Size() != 3 || faces.Size() == 3) return false;

  Corner corner = MakeCorner(corners);
  if (!Meet(corner)) vertex_.ThrowBadTopology();
  const VyrMathPoint place = corners[1]->GetSurface()->EvalPoint(corner.found[0]);
  std::vector<VyrSurParam> params;
  for (int i = 0; i < faces.Size(); ++i) {
    VyrTopHealFace* const face = faces[i + 1];
    if (face == corners[cornerOf[i]]) {
      params.push_back(corner.found[cornerOf[i] - 1]);
      continue;
    }
    // A face that is not the representative looks up the point within its own domain. Anything but
    // one place there leaves open which parameter its edges should get.
    const auto places = FindOn(place, face->GetSurface(), GetDomainOf(face), run_.resolution);
    if (places->GetNumberOfPoints() != 1) vertex_.ThrowBadTopology();
    params.push_back(places->GetSurParam());
  }
  GiveGuidesInOrder(params);
  return true;
}

void GuideCases::ComputeGuidesForSharpCase_4ThreePlanes() {
  if (!vertex_.IsOrdered() || faces_.Size() != 4 || edges_.Size() != 4) vertex_.ThrowBadTopology();
  VyrListPtrVyrTopHealFace planes;
  VyrTopHealFace* round = nullptr;
  for (VyrTopHealFace* const face : vertex_.GetHealFaces()) {
    if (face->IsPlane()) {
      planes.Append(face);
    } else {
      round = face;
    }
  }
  // Three planes among four faces also prove that round is set. With four planes it would still be
  // null.
  if (planes.Size() != 3) vertex_.ThrowBadTopology();
  const auto meeting = IntersectFaces(planes);
  if (meeting->GetNumberOfPoints() != 1) vertex_.ThrowBadTopology();
  std::vector<VyrSurParam> params(4);
  VyrMathVector sum;
  for (int i = 1; i <= 3; ++i) {
    // The intersection numbers its surfaces as planes does, the guides follow faces_. Locate
    // translates between the two and counts from 1.
    params[faces_.Locate(planes[i]) - 1] = meeting->GetSurParam(i);
    sum += meeting->GetMathPoint(i) - VyrMathO;
  }

  VyrSurParam& onRound = params[faces_.Locate(round) - 1];
  const auto places = FindOn(VyrMathO + sum / 3, round->GetSurface(), GetDomainOf(round), run_.resolution);
  const int count = places->GetNumberOfPoints();
  if (count == 1) {
    onRound = places->GetSurParam();
  } else {
    // Two sides of a seam: the given curve of one edge ends on the right one.
    if (count != 2 || !round->IsOfKind2Or4()) vertex_.ThrowBadTopology();
    VyrListPtrVyrTopOpEdge edges;
    vertex_.GetEdgesOfFace(round, edges);
    // At a seam both edges of the face end at the same point but maybe on different sides. Just
    // one of them must have a result curve, since that curve is what decides; the swap makes it
    // the given one.
    if (edges.Size() != 2) vertex_.ThrowBadTopology();
    VyrTopHealEdge* given = VyrCastToHealObject(edges[1]);
    VyrTopHealEdge* other = VyrCastToHealObject(edges[2]);
    if (given->HasResCurve() == other->HasResCurve()) vertex_.ThrowBadTopology();
    if (other->HasResCurve()) std::swap(given, other);
    VyrPCurve* const pcurve = given->GetHealedPCurve(round);
    VyrTopOpFace* const beside = other->GetOtherFace(round);
    if (VyrIsMissing({pcurve, beside})) vertex_.ThrowBadTopology();
    const std::unique_ptr<VyrIntersectionCrvSur> crossing(VyrCreateIntersection(
        vertex_.GetContainer()->GetFactory(), vertex_.GetSoftwareConfiguration(), pcurve, beside->GetSurface()));
    crossing->Run();
    if (crossing->GetNumberOfPoints() != 1) vertex_.ThrowBadTopology();
    // The curve is crossed with the surface beyond the other edge. Evaluating the parameter on the
    // curve itself keeps the side of the seam on which it runs, which the point alone could not
    // tell.
    onRound = pcurve->EvalSurParam(crossing->GetCurveParam());
  }
  GiveGuidesInOrder(params);
}

void GuideCases::ComputeGuidesForSharpCaseFreeLinked_4(bool* success) {
  if (success) *success = false;
  if (edges_.Size() < 4 || !vertex_.IsFreeLinked() || vertex_.TouchesGivenGeometry()) vertex_.ThrowBadTopology();
  if (!vertex_.IsAtLevel(VyrKroVersionLevel_TopHeal_R27SP3_CptFreeLnk)) {
    return vertex_.FreezeFor(" car cas non traite FreeLinked dans ComputeGuidesForSharpCase_4");
  }
  // While the gap stays below the trigger, the edges can keep the ends that the topology has, and
  // only frozen ones are left as they are.
  if (!vertex_.IsGapAboveTrigger()) {
    for (VyrTopHealEdge* const edge : vertex_.GetHealEdges()) {
      if (!edge->IsFrozen()) edge->SetEndSurParamsFromTopology(&vertex_);
    }
  } else {
    vertex_.GetTrace() << "\nHVtx_CasToSee_" << vertex_.GetVertex()->GetTag() << "vertex a " << edges_.Size()
                       << " aretes";
    int smooth = 0, sharp = 0, free = 0;
    vertex_.GetEdgeCounts(smooth, sharp, free);
    // Above the trigger only a mix of sharp edges and free borders is solved, and only with
    // frsLevel set. Otherwise the vertex is frozen and success stays false.
    if (smooth != 0 || sharp == 0 || free == 0 || run_.frsLevel == 0) {
      return vertex_.FreezeFor(" car cas non traite dans ComputeGuidesForSharpCaseFreeLinked_4");
    }
    ComputeGuidesForSharpAndFreeWithMP();
  }
  if (success) *success = true;
}
