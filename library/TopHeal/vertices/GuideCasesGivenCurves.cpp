// Guide points beside edges whose curves are prescribed: such an edge says where the others may end.
#include <algorithm>
#include <array>
#include <limits>
#include <vector>

#include "EdgeHealingTools.h"
#include "GuideCases.h"
#include "HealReasons.h"
#include "VyrAs.h"
#include "VyrDistanceMinPtCrv.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrGeoFactory.h"
#include "VyrInclusionPtSur.h"
#include "VyrIntersectionCrvCrv.h"
#include "VyrIsMissing.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealLoopCorner.h"

namespace {
// Free borders pass as well, so a caller that can't use them has to rule them out itself.
bool IsPlain(VyrTopHealEdge* edge) {
  return !edge->HasExternalCurveSpec() && !edge->IsSmooth();
}

// Edges by what is prescribed for them.
struct EdgeKinds {
  int all = 0;
  // A smooth inner edge with a result curve is counted in given, but in neither of the two others.
  int given = 0, givenBorders = 0, givenSharps = 0;  // with a result curve
  int tangent = 0;
  int isoparametric = 0, isoparametricBorders = 0, isoparametricSharps = 0;
  int laidDown = 0, laidDownBorders = 0;
  int smooth = 0, smoothBorders = 0;
  // plainSpecial counts those plain edges that touch a special face; they are the ones that need a
  // guide.
  int plain = 0, plainSpecial = 0;

  // CountKinds puts an edge into one kind only, so the sum counts none twice, and together with
  // smooth and plain it gives all.
  int GetNbSpecified() const { return given + tangent + isoparametric + laidDown; }
  // Equals all when each edge is either plain or a sharp inner edge with a result curve; the
  // dispatcher uses that to recognise a purely sharp vertex.
  int GetNbSharps() const { return plain + givenSharps; }
};

template <class IsSharpIso>
EdgeKinds CountKinds(const VyrListPtrVyrTopHealEdge& edges, IsSharpIso isSharpIso) {
  // The order of the tests decides for edges that fit several kinds: one that has a result curve
  // and is isoparametric as well counts as given only. Smoothness is asked last, so a smooth edge
  // with a prescribed curve is not among the smooth ones.
  EdgeKinds kinds;
  kinds.all = edges.Size();
  for (VyrTopHealEdge* const edge : edges) {
    const bool isBorder = edge->IsFreeBorder();
    if (edge->HasResCurve()) {
      ++kinds.given;
      kinds.givenBorders += isBorder;
      kinds.givenSharps += !isBorder && !edge->IsSmooth();
    } else if (edge->IsCanonicalTangent()) {
      ++kinds.tangent;
    } else if (edge->IsIsoparametric()) {
      ++kinds.isoparametric;
      kinds.isoparametricBorders += isBorder;
      // The caller says what sharp means for isoparametric edges, because that depends on the
      // version level.
      kinds.isoparametricSharps += !isBorder && isSharpIso(edge);
    } else if (edge->HasLaydownCurve()) {
      ++kinds.laidDown;
      kinds.laidDownBorders += isBorder;
    } else if (edge->IsSmooth()) {
      ++kinds.smooth;
      kinds.smoothBorders += isBorder;
    } else {
      ++kinds.plain;
      kinds.plainSpecial += edge->HasSpecialFace();
    }
  }
  return kinds;
}

// The place of one side's p-curve parameter on the other side of the edge.
VyrSurParam CarryOver(VyrTopHealEdge* edge, const VyrCrvParam& param, VyrTopOpFace* to) {
  // The parameter must belong to a curve of the same edge. It goes through the healed curve to the
  // p-curve on the other face, which gives the surface parameter there.
  const VyrPCurve* const pcurve = edge->GetHealedPCurve(to);
  return pcurve->EvalSurParam(edge->GetHealedCurve()->ConvertParam(param, pcurve));
}

// A tangent of the curve beside a place, in its own sense.
VyrMathVector FollowCurve(VyrGeoFactory* factory, VyrCurve* curve, const VyrMathPoint& place,
                          const VyrMathVector& tangent) {
  // Looks up the curve's own direction at the point nearest the place and turns the tangent to
  // agree with it. A derivative of (-1, 0, 0) against a tangent of (1, 0, 0) gives the product -1,
  // so (-1, 0, 0) is returned. The turns in CrossCurves come from derivatives and can be compared
  // only with directions in that sense.
  VyrDistanceMinPtCrv foot(factory, nullptr, place, curve);
  foot.Run();
  return curve->EvalFirstDerivative(foot.GetCurveParam()) * tangent < 0 ? -tangent : tangent;
}
}  // namespace

// Counts the edges by kind and hands the vertex to the case that fits. The conditions overlap, so
// their order is part of the rule: a case moved up can take vertices that belong to a later one.
void GuideCases::ComputeGuidesForExternalCurves() {
  if (vertex_.AllEdgesHaveInputPoec()) return;
  const bool asksHere = vertex_.IsAtLevel(VyrKroVersionLevel_FlexPlus_R27SP3_SamePar);
  const EdgeKinds kinds = CountKinds(vertex_.GetHealEdges(), [&](VyrTopHealEdge* edge) {
    return asksHere ? !vertex_.IsEdgeLocallySmooth(edge) : !edge->IsSmooth();
  });
  const int all = kinds.all, plain = kinds.plain, specified = kinds.GetNbSpecified();
  if (kinds.laidDownBorders && !vertex_.IsAtLevel(VyrKroVersionLevel_FlexPlus_R26SP4_SmoothReplace))
    vertex_.ThrowBadTopology();
  // Three ways to be done at once: two given borders alone, no plain edge beside several
  // prescribed ones of a kind, or no plain edge that touches a special face. None of them leaves
  // an edge that waits for a guide.
  if (kinds.givenBorders == 2 && all == 2) return;
  if (plain == 0 && std::max({kinds.given, kinds.tangent, kinds.isoparametric}) > 1) return;
  if (kinds.plainSpecial == 0) return;
  // An edge between faces that merge tells the place, too, where it has a curve like all others but one.
  const bool hasOneFree = all == 4 && kinds.smooth == 0 && kinds.plainSpecial == 1 && !vertex_.HasIsoparamEdge();
  // Skipped when crt is set, as the case for one flexible face then has its own handling.
  if (run_.crt == 0 && vertex_.HasRemovedEdge() && !hasOneFree) return ComputeGuidesWithoutRemovedEdge();

  const bool isCrt = run_.crt != 0;
  const bool laysSmoothBorders = run_.laysSmoothBordersDown;
  const bool laysBorders = !isCrt && vertex_.IsAtLevel(VyrKroVersionLevel_FaceReplaceSurface_R31GA_BrdLaydown);
  if (all == 3) {
    // Comes before the two-border case, which a laid down edge beside a smooth border could
    // otherwise reach through the counts.
    if (kinds.laidDown && kinds.smoothBorders == 1 && (laysBorders || laysSmoothBorders)) {
      return ComputeGuidesForLaydownBorder();
    }
    if (kinds.tangent == 2 && plain == 1) return ComputeGuidesFromLoopCorner();
    // Must stand before the test for two specified edges. Two borders with result curves beside a
    // plain edge satisfy both, but the loop corner needs a face that the two prescribed edges
    // share.
    if (kinds.smoothBorders + kinds.isoparametricBorders + kinds.givenBorders == 2 && plain == 1) {
      return ComputeGuidesForTwoBorderSpecs();
    }
    if (specified == 2 && plain == 1) return ComputeGuidesFromLoopCorner();
    if (specified == 1 && plain == 2) return ComputeGuidesForOneSpecifiedEdge();
  }
  if (all == 4) {
    if (kinds.laidDown && laysSmoothBorders) return ComputeGuidesForLaydownBorder();
    // With two tangent edges, the number of plain edges on special faces decides: one leads to the
    // tangent pair, two to the meeting of the lines.
    if (plain == 2 && specified == 2 && kinds.tangent == 2 && kinds.plainSpecial == 1) {
      return ComputeGuidesForTangentPair();
    }
    if (plain == 2 && kinds.tangent == 2 && kinds.plainSpecial == 2) return ComputeGuidesWhereLinesMeet();
    // An isoparametric edge that is sharp here is kept out, because the method sorts its edges
    // into two sharp and two smooth ones.
    if (plain == 2 && specified == 2 && kinds.plainSpecial == 2 && kinds.smoothBorders == 0 && kinds.isoparametric &&
        kinds.isoparametricSharps == 0) {
      return ComputeGuidesForTwoIsoparamEdges();
    }
    // The fourth edge lies between faces that stay: smooth, or sharp as the rim of a bore that ends on this line.
    const bool hasLeading = plain == 2 || (plain == 3 && kinds.given - kinds.givenSharps + kinds.tangent == 1);
    // With three plain edges the given one must not be a sharp inner edge. If it were, 3 plain + 1
    // given sharp = 4, and the next test would take the vertex as purely sharp.
    if (hasLeading && specified == 1 && kinds.plainSpecial == 2) return ComputeGuidesForFourEdgesOneSpec();
    if (kinds.GetNbSharps() == 4) return ComputeGuidesForSharpCase_4();
    if (specified && kinds.plainSpecial == 1 && !vertex_.HasIsoparamEdge()) return ComputeGuidesForOneFlexibleFace();
    if (kinds.GetNbSharps() == 2 && kinds.given == 2 && kinds.plainSpecial == 2 &&
        vertex_.IsAtLevel(VyrKroVersionLevel_TopHeal_R26SP3_CptGCase7)) {
      return ComputeGuidesForCase7();
    }
  }
  if (all > 4 && all == kinds.GetNbSharps()) return ComputeGuidesForSharpCase_4();
  // The isoparametric case is the last resort. Without such an edge no rule is left for this
  // vertex.
  if (!vertex_.HasIsoparamEdge()) vertex_.ThrowBadTopology();
  ComputeGuidesForIsoparamEdges();
}

// ---- Three edges

void GuideCases::ComputeGuidesForOneSpecifiedEdge() {
  VyrTopHealEdge* given = nullptr;
  VyrListPtrVyrTopHealEdge plain;
  for (VyrTopHealEdge* const edge : vertex_.GetHealEdges()) {
    // One prescribed edge and two plain ones are expected, as the dispatcher has counted them; the
    // lists are read on that footing.
    if (edge->HasExternalCurveSpec()) {
      given = edge;
    } else {
      plain.Append(edge);
    }
  }
  if (VyrIsMissing({given, plain[1], plain[2]})) return;
  VyrTopHealEdge *const a = plain[1], *const b = plain[2];
  // Each pair of the three edges must share a face: the plain ones the face opposite the given
  // edge, and the given edge one with each plain edge.
  VyrTopHealFace* const common = VyrCastToStdHealObject(a->GetCommonFace(b));
  VyrTopHealFace* const besideA = VyrCastToStdHealObject(given->GetCommonFace(a));
  VyrTopHealFace* const besideB = VyrCastToStdHealObject(given->GetCommonFace(b));
  if (given->IsFreeBorder() || VyrIsMissing({common, besideA, besideB})) vertex_.ThrowBadTopology();
  // The given curve is tried against the opposite face first; the ways below run only when that
  // finds nothing.
  if (RunXCrvSurTwoFaces(given, a, b, common, besideA, besideB)) return;
  // An end takes one guide only.
  a->FreeEndData(&vertex_);
  b->FreeEndData(&vertex_);
  bool isFound = false;
  // A laid down curve beside a rigid face lets the places be looked up from the mean point. An
  // isoparametric edge leads to the meeting of the three surfaces instead, unless it is smooth:
  // then its two faces run into each other and the stored parameters are used.
  if (given->HasLaydownCurve() && !common->IsFlexible()) {
    isFound = RunInclusionsFromMeanPoint(given, a, b, common, besideA, besideB);
  } else if (vertex_.HasIsoparamEdge()) {
    if (given->IsSmooth()) return ComputeGuidesFromStoredSurParams();
    isFound = RunXTriSur();
  }
  if (!isFound) vertex_.ThrowBadTopology();
}

// The two prescribed edges share a face and meet on it. Their corner there is carried over to the
// face on the other side of each, and these two faces are the sides of the plain edge.
void GuideCases::ComputeGuidesFromLoopCorner() {
  if (vertex_.IsNonManifold()) vertex_.ThrowInvalidInput();
  VyrTopHealEdge* plain = nullptr;
  VyrListPtrVyrTopHealEdge given;
  for (VyrTopHealEdge* const edge : vertex_.GetHealEdges()) {
    if (edge->HasExternalCurveSpec()) {
      given.Append(edge);
    } else {
      plain = edge;
    }
  }
  if (given.Size() != 2 || !plain) vertex_.ThrowBadTopology();
  VyrTopHealFace* const common = VyrCastToStdHealObject(given[1]->GetCommonFace(given[2]));
  VyrTopHealLoopCorner* const corner =
      VyrGetHealContainer(&vertex_)->GetOrCreateLoopCorner(&vertex_, given[1], given[2], common);
  if (VyrIsMissing({common, corner})) return;
  // Has to run before the corner points are read in the loop below.
  corner->Run();
  VyrTopOpFace* faces[2];
  VyrSurParam params[2];
  for (int i = 0; i < 2; ++i) {
    // The list counts from 1 and the arrays from 0. Both have to keep the same order, since
    // faces[i] and params[i] are passed on as a pair.
    VyrTopHealEdge* const edge = given[i + 1];
    VyrCrvParam param;
    corner->GetCornerPoint(edge->GetHealedPCurve(common), param);
    faces[i] = edge->GetOtherFace(common);
    if (VyrIsMissing({faces[i]})) return;
    // The corner is known only as a parameter on the common face's side, while the plain edge
    // needs it on the far side.
    params[i] = CarryOver(edge, param, faces[i]);
  }
  vertex_.GiveGuide(plain, faces[0], params[0], faces[1], params[1]);
}

// Finds where the two borders cross and ends the plain edge there. Borders whose given curves are
// fixed need no crossing and go the way of the free linked plain edge.
void GuideCases::ComputeGuidesForTwoBorderSpecs() {
  if (vertex_.IsNonManifold()) vertex_.ThrowInvalidInput();
  VyrTopHealEdge* plain = nullptr;
  VyrListPtrVyrTopHealEdge borders;
  for (VyrTopHealEdge* const edge : vertex_.GetHealEdges()) {
    if (edge->IsFreeBorder()) {
      borders.Append(edge);
    } else if (!edge->IsSmooth()) {
      plain = edge;
    }
  }
  if (borders.Size() != 2 || VyrIsMissing({plain})) vertex_.ThrowBadTopology();
  // FollowFixedBorders may already have set guides at the far vertices when it returns true, so
  // the crossing must not be tried after that.
  if (FollowFixedBorders(borders)) return ComputeGuidesForFreeLinkedPlainEdge();
  // Takes the healed p-curve for a prescribed border, else the p-curve it came with, and the edge
  // curve only if there is neither. A p-curve is preferred because CrossCurves can read the
  // surface parameter straight from it.
  const auto getCurve = [](VyrTopHealEdge* edge) -> VyrCurve* {
    VyrPCurve* const healed = edge->HasExternalCurveSpec() ? edge->GetHealedPCurve(edge->GetFace1()) : nullptr;
    VyrPCurve* const pcurve = healed ? healed : edge->GetPCurveOfFace(edge->GetFace1());
    return pcurve ? static_cast<VyrCurve*>(pcurve) : edge->GetEdgeCurve();
  };
  VyrCurve *const first = getCurve(borders[1]), *const second = getCurve(borders[2]);
  if (VyrIsMissing({first, second})) vertex_.ThrowBadTopology();
  VyrMathPoint former;
  vertex_.GetAveragePoint(former);
  VyrGeoFactory* const factory = vertex_.GetContainer()->GetFactory();
  // Records which way the first border turned to the second before either is lengthened. The reach
  // stays infinite, so distance alone rules out no crossing.
  const FormerCrossing was{FollowCurve(factory, first, former, borders[1]->GetTangentAtVertex(&vertex_)) ^
                               FollowCurve(factory, second, former, borders[2]->GetTangentAtVertex(&vertex_)),
                           VyrMathInfinite};
  // Borders that go apart meet further out. Round ones meet on their far sides, too.
  bool isRound = false;
  for (VyrTopHealEdge* const edge : borders) {
    if (edge->HasResCurve()) edge->Extrapolate(&vertex_, 2);
    // A finite room limits how far the border can still go. With a room of 3 and a length of 5 it
    // is lengthened by 3, so that it doesn't run over itself.
    const double room = GetRoomBeyond(*edge->GetEdge());
    if (room == VyrMathInfinite || !vertex_.IsAtLevel(VyrKroVersionLevel_TopHeal_NearestRim)) continue;
    isRound = true;
    const double length = std::min(room, edge->GetLength());
    edge->Extrapolate(&vertex_, 3, &length);
  }
  VyrSurParam params[2];
  // Without a round border there must be exactly one crossing. With one, several are allowed, and
  // the former turn picks among them.
  CrossCurves(first, second, borders[1]->GetFace1(), borders[2]->GetFace1(), params[0], params[1],
              isRound ? &was : nullptr);
  vertex_.GiveGuide(plain, borders[1]->GetFace1(), params[0], borders[2]->GetFace1(), params[1]);
}

// Borders with fixed given curves are taken as they are, and a far end without other edges keeps its given point.
bool GuideCases::FollowFixedBorders(const VyrListPtrVyrTopHealEdge& borders) {
  // All checks run in the first loop and all changes in the second, so false always means that
  // nothing was touched.
  if (vertex_.HasIsoparamEdge() || (borders[1]->HasSpecialFace() && borders[2]->HasSpecialFace())) return false;
  VyrListPtrVyrTopHealEdge forced;
  for (VyrTopHealEdge* const edge : borders) {
    if (!edge->HasResCurve()) continue;
    VyrTopHealVertex* const far = VyrCastToHealObject(edge->GetOtherVertex(&vertex_));
    if (!far || !edge->IsComputeModeFixed() || far->HasIsoparamEdge()) return false;
    // A far end with edges that still lack an input point is left alone; it doesn't rule the
    // borders out.
    if (!far->AllEdgesHaveInputPoec()) continue;
    int smooth = 0, sharp = 0, free = 0;
    far->GetEdgeCounts(smooth, sharp, free);
    // Only a far end with two free edges and no others can keep its point, as further edges there
    // would need guides of their own.
    if (smooth != 0 || sharp != 0 || free != 2) return false;
    forced.Append(edge);
  }
  for (VyrTopHealEdge* const edge : forced) {
    VyrTopHealVertex* const far = VyrCastToHealObject(edge->GetOtherVertex(&vertex_));
    VyrTopOpFace* const face = edge->GetFace1();
    VyrPointOnEdgeCurve* point = nullptr;
    edge->GetInputPoecAtVertex(far, point);
    const VyrPCurve* const pcurve = edge->GetHealedPCurve(face);
    VyrCrvParam param;
    if (!point || !pcurve || !point->GetCrvParamOn(pcurve, param)) vertex_.ThrowBadTopology();
    // Worked out before the end is updated and the cache reset, so that the guide still rests on
    // the point that was given.
    const VyrSurParam onFace = pcurve->EvalSurParam(param);
    edge->UpdateEndPoec(far);
    far->ResetInputPoecCache();
    // A border has one face only, so the same face and parameter stand for both sides.
    far->GiveGuide(edge, face, onFace, face, onFace);
    edge->SetEndCount(far, 2);
  }
  return true;
}

// Intersects two curves and returns the place as a parameter on each face. Without a former
// crossing the result must be unique; with one, the nearest crossing of the same turn is taken, or
// the nearest within reach where there is no clear turn.
void GuideCases::CrossCurves(VyrCurve* a, VyrCurve* b, VyrTopOpFace* faceA, VyrTopOpFace* faceB, VyrSurParam& onA,
                             VyrSurParam& onB, const FormerCrossing* was) {
  if (!a || !b) vertex_.ThrowBadTopology();
  const std::unique_ptr<VyrIntersectionCrvCrv> crossing(
      VyrCreateIntersection(vertex_.GetContainer()->GetFactory(), vertex_.GetSoftwareConfiguration(), a, b));
  crossing->Run();
  if (!was && crossing->GetNumberOfPoints() != 1) vertex_.ThrowBadTopology();
  VyrMathPoint former;
  vertex_.GetAveragePoint(former);
  VyrMathPoint places[2];
  VyrCrvParam params[2];
  // Arcs pass each other twice, each time with another turn from one to the other.
  constexpr double kLeastTurn = 1e-3;
  // Curves that run nearly the same way have a cross product close to zero, whose sign tells
  // nothing. The reach is the limit in that case; otherwise there is none.
  const bool hasTurn = was && was->turn.Norm() > kLeastTurn;
  const double farthest = was && !hasTurn ? was->reach : VyrMathInfinite;
  double nearest = farthest;
  crossing->BeginningPoint();
  while (crossing->NextPoint()) {
    const double distance = crossing->GetMathPoint(1).DistanceTo(former);
    // Also drops a crossing exactly at the limit, so nearest stays equal to farthest if none is
    // accepted; the test after the loop relies on this.
    if (distance >= nearest) continue;
    const VyrMathVector turn =
        a->EvalFirstDerivative(crossing->GetCurveParam(1)) ^ b->EvalFirstDerivative(crossing->GetCurveParam(2));
    // With a former turn of (0, 0, 1), a crossing that turns (0, 0, 2) gives 2 and stays, while
    // the other crossing of two arcs gives (0, 0, -2), hence -2, and is skipped.
    if (hasTurn && turn * was->turn < 0) continue;
    nearest = distance;
    // The intersection numbers its curves from 1 and the arrays count from 0, so curve 1 goes to
    // index 0.
    for (const int i : {0, 1}) places[i] = crossing->GetMathPoint(i + 1), params[i] = crossing->GetCurveParam(i + 1);
  }
  if (nearest == farthest) vertex_.ThrowBadTopology(was ? kLeftSeam : nullptr);
  const auto getParam = [&](VyrCurve* curve, VyrTopOpFace* face, int which) {
    // A p-curve on the face's own surface gives the parameter directly. A p-curve of another
    // surface would give parameters that mean nothing here, so then the point in space is looked
    // up on the surface.
    if (const auto* const pcurve = VyrAs<VyrPCurve>(curve); pcurve && pcurve->GetSurface() == face->GetSurface()) {
      return pcurve->EvalSurParam(params[which - 1]);
    }
    VyrSurParam param;
    if (!face->GetSurface()->GetParam(places[which - 1], param)) vertex_.ThrowBadTopology();
    return param;
  };
  onA = getParam(a, faceA, 1);
  onB = getParam(b, faceB, 2);
}

// ---- Four edges

void GuideCases::ComputeGuidesForTangentPair() {
  if (vertex_.IsNonManifold()) vertex_.ThrowInvalidInput();
  VyrTopHealEdge* plain = nullptr;
  VyrListPtrVyrTopHealEdge tangents;
  // A plain edge that touches no special face is passed over here, as it stays as it is.
  for (VyrTopHealEdge* const edge : vertex_.GetHealEdges()) {
    if (edge->IsCanonicalTangent()) {
      tangents.Append(edge);
    } else if (edge->HasSpecialFace()) {
      plain = edge;
    }
  }
  if (tangents.Size() != 2 || !plain || plain->IsFreeBorder()) vertex_.ThrowBadTopology();
  VyrTopHealFace* faces[2] = {plain->GetFaceAt(1), plain->GetFaceAt(2)};
  // Puts the faces in the order of the tangent edges, so that tangents[i + 1] lies on faces[i].
  // The swap may fail to bring that about, which is why the same test follows once more.
  if (!tangents[1]->IsFaceOf(faces[0]) || !tangents[2]->IsFaceOf(faces[1])) std::swap(faces[0], faces[1]);
  if (!tangents[1]->IsFaceOf(faces[0]) || !tangents[2]->IsFaceOf(faces[1])) vertex_.ThrowBadTopology();

  // Each tangent edge crosses the other one's face.
  VyrSurParam found[2][2];
  // Each tangent edge can cross the other face up to twice, so both results are kept until they
  // can be compared.
  int counts[2] = {};
  for (int i = 0; i < 2; ++i) {
    if (!RunXCrvSurCanonicalTangent(tangents[i + 1], faces[1 - i], found[i][0], found[i][1], counts[i])) {
      vertex_.ThrowBadTopology();
    }
  }
  int best[2] = {};
  if (counts[0] != 1 || counts[1] != 1) {
    double least = std::numeric_limits<double>::max();
    // Both tangent edges must reach the same corner, so the pair of places closest together in
    // space is taken. Two places on one edge and one on the other make two pairs, and the better
    // one must still agree to within the resolution.
    for (int a = 0; a < counts[0]; ++a) {
      for (int b = 0; b < counts[1]; ++b) {
        const VyrMathPoint first = faces[1]->GetSurface()->EvalPoint(found[0][a]);
        const double distance = first.DistanceTo(faces[0]->GetSurface()->EvalPoint(found[1][b]));
        if (distance < least) least = distance, best[0] = a, best[1] = b;
      }
    }
    if (least >= run_.resolution) vertex_.ThrowBadTopology();
  }
  // found[0] was computed on faces[1] and found[1] on faces[0], hence the crossed indices.
  vertex_.GiveGuide(plain, faces[1], found[0][best[0]], faces[0], found[1][best[1]]);
}

void GuideCases::ComputeGuidesWhereLinesMeet() {
  if (vertex_.IsNonManifold()) vertex_.ThrowInvalidInput();
  VyrListPtrVyrTopHealEdge rims, lines;
  // Anything that is not a tangent edge counts as a rim. The dispatcher comes here with two of
  // each.
  for (VyrTopHealEdge* const edge : vertex_.GetHealEdges()) (edge->IsCanonicalTangent() ? lines : rims).Append(edge);
  for (VyrTopHealEdge* const rim : rims) {
    VyrTopOpFace *a = rim->GetFace1(), *b = rim->GetFace2();
    if (rim->IsFreeBorder() || VyrIsMissing({a, b})) vertex_.ThrowBadTopology();
    // Turns the rim's faces so that a lies beside the first line and b beside the second; each
    // line is then read on its own side.
    if (!lines[1]->IsFaceOf(a)) std::swap(a, b);
    if (!lines[1]->IsFaceOf(a) || !lines[2]->IsFaceOf(b)) vertex_.ThrowBadTopology();
    VyrSurParam onA, onB;
    // No former crossing is passed, so the lines must meet exactly once.
    CrossCurves(lines[1]->GetHealedPCurve(a), lines[2]->GetHealedPCurve(b), a, b, onA, onB);
    vertex_.GiveGuide(rim, a, onA, b, onB);
  }
}

void GuideCases::ComputeGuidesForFourEdgesOneSpec() {
  if (vertex_.IsNonManifold()) vertex_.ThrowInvalidInput();
  VyrTopHealEdge *given = nullptr, *smooth = nullptr;
  VyrListPtrVyrTopHealEdge plain;
  for (VyrTopHealEdge* const edge : vertex_.GetHealEdges()) {
    // A reference to the pointer that should take this edge. Despite its name, smooth also holds a
    // sharp edge between faces that stay, such as the rim of a bore.
    VyrTopHealEdge*& place = edge->HasExternalCurveSpec() ? given : smooth;
    if (IsPlain(edge) && edge->HasSpecialFace()) {
      // Refuses a second edge of either kind, and a fourth edge that touches a special face.
      plain.Append(edge);
    } else if (place || (&place == &smooth && edge->HasSpecialFace())) {
      vertex_.ThrowInvalidInput();
    } else {
      place = edge;
    }
  }
  if (!given || !smooth || plain.Size() != 2) vertex_.ThrowInvalidInput();
  // Of arcs that run smoothly on, a place much farther off than the edge has gone is the other one.
  constexpr double kFlattest = 4;
  VyrMathPoint former;
  vertex_.GetAveragePoint(former);
  const VyrCurve& moved = *given->GetHealedCurve();
  FormerCrossing was;
  // Measured from the nearer end of the moved curve. With a resolution of 0.001 and that end 2
  // away from the old vertex, places up to 0.1 + 4 * 2 = 8.1 are considered. The first term keeps
  // some reach when the curve hasn't moved at all.
  was.reach =
      100 * run_.resolution + kFlattest * std::min(moved.EvalPoint(moved.GetLimits().GetLow()).DistanceTo(former),
                                                   moved.EvalPoint(moved.GetLimits().GetHigh()).DistanceTo(former));
  const auto getFaces = [this](VyrTopHealEdge* edge) {
    std::array<VyrTopOpFace*, 2> faces{edge->GetFace1(), edge->GetFace2()};
    // Exactly one side may be flexible: the given curve is read on that side and the fourth edge
    // on the rigid one.
    if (!faces[0] || !faces[1] || faces[0]->IsFlexible() == faces[1]->IsFlexible()) vertex_.ThrowBadTopology();
    if (faces[1]->IsFlexible()) std::swap(faces[0], faces[1]);
    return faces;
  };
  // All turns are taken before the edges are lengthened below, while the curves still end where
  // they did. They keep the order of plain.
  std::vector<VyrMathVector> turns;
  for (VyrTopHealEdge* const edge : plain) {
    const auto [flexible, rigid] = getFaces(edge);
    VyrCurve *const a = given->GetHealedPCurve(flexible), *const b = smooth->GetPCurveOfFace(rigid);
    if (!a || !b) vertex_.ThrowBadTopology();
    VyrGeoFactory* const factory = vertex_.GetContainer()->GetFactory();
    turns.push_back(FollowCurve(factory, a, former, given->GetTangentAtVertex(&vertex_)) ^
                    FollowCurve(factory, b, former, smooth->GetTangentAtVertex(&vertex_)));
  }
  // Either may have to go on beyond its end.
  for (VyrTopHealEdge* const edge : {given, smooth}) {
    // Each edge may grow by the length of the longer one, but no further than its own room: with
    // lengths of 5 and 8 and a room of 6, it grows by 6.
    const double length = std::min(std::max(given->GetLength(), smooth->GetLength()), GetRoomBeyond(*edge->GetEdge()));
    edge->Extrapolate(&vertex_, 2, &length);
  }
  for (int i = 1; i <= plain.Size(); ++i) {
    const auto [flexible, rigid] = getFaces(plain[i]);
    was.turn = turns[i - 1];
    VyrSurParam onFlexible, onRigid;
    // The p-curves are fetched again here instead of being kept from the first loop, as the edges
    // have been lengthened in between.
    CrossCurves(given->GetHealedPCurve(flexible), smooth->GetPCurveOfFace(rigid), flexible, rigid, onFlexible, onRigid,
                &was);
    const VyrMathPoint place = flexible->GetSurface()->EvalPoint(onFlexible);
    // The two parameters come from different curves, so their points in space are compared before
    // both are accepted as one end.
    if (place.DistanceTo(rigid->GetSurface()->EvalPoint(onRigid)) > run_.resolution)
      vertex_.ThrowBadTopology(kLeftSeam);
    vertex_.GiveGuide(plain[i], flexible, onFlexible, rigid, onRigid);
  }
}

// Splits four edges into two sharp ones on special faces and two smooth ones with prescribed
// curves, and throws on anything else. The lists must come in empty, since their sizes are checked
// at the end.
void GuideCases::SortSpecialEdges(bool asksHere, VyrListPtrVyrTopHealEdge& sharps, VyrListPtrVyrTopHealEdge& given) {
  for (VyrTopHealEdge* const edge : vertex_.GetHealEdges()) {
    // The version level matters only for isoparametric edges; the others are always judged by
    // IsSmooth.
    const bool isSmooth = asksHere && edge->IsIsoparametric() ? vertex_.IsEdgeLocallySmooth(edge) : edge->IsSmooth();
    if (isSmooth ? !edge->HasExternalCurveSpec() : !edge->HasSpecialFace()) vertex_.ThrowInvalidInput();
    (isSmooth ? given : sharps).Append(edge);
  }
  if (sharps.Size() != 2 || given.Size() != 2) vertex_.ThrowInvalidInput();
}

void GuideCases::ComputeGuidesForTwoIsoparamEdges() {
  if (vertex_.IsNonManifold()) vertex_.ThrowInvalidInput();
  VyrListPtrVyrTopHealEdge sharps, given;
  SortSpecialEdges(vertex_.IsAtLevel(VyrKroVersionLevel_FlexPlus_R27SP3_SamePar), sharps, given);
  // Angle between a sharp edge and a prescribed one, whichever way they run; both indices count
  // from 1.
  const auto measure = [&](int sharp, int other) {
    const VyrMathVector tangent = sharps[sharp]->GetTangentAtVertex(&vertex_);
    const double angle = tangent.GetAngleTo(given[other]->GetTangentAtVertex(&vertex_));
    return std::min(angle, VyrPI - angle);
  };
  // The curve that runs across the sharp edges cuts their faces.
  const bool crossesSecond = measure(1, 1) + measure(2, 1) <= measure(1, 2) + measure(2, 2);
  VyrTopHealEdge *const crossing = given[crossesSecond ? 2 : 1], *const other = given[crossesSecond ? 1 : 2];
  for (int i = 1; i <= 2; ++i) {
    // Even the better candidate must not run along a sharp edge, or it would not cut the face at a
    // definite place.
    if (measure(i, crossesSecond ? 2 : 1) < vertex_.GetTolerance()) vertex_.ThrowBadTopology();
  }
  for (VyrTopHealEdge* const sharp : sharps) {
    // The face shared with the other prescribed edge is the one to be cut; the face shared with
    // the crossing edge is where its curve already lies.
    VyrTopHealFace* const face = VyrCastToStdHealObject(sharp->GetCommonFace(other));
    VyrTopHealFace* const beside = VyrCastToStdHealObject(sharp->GetCommonFace(crossing));
    if (!RunXCrvSurSharp(crossing, sharp, face, beside)) vertex_.ThrowBadTopology();
  }
}

void GuideCases::ComputeGuidesForCase7() {
  if (vertex_.IsNonManifold()) vertex_.ThrowInvalidInput();
  VyrListPtrVyrTopHealEdge sharps, given;
  SortSpecialEdges(false, sharps, given);
  VyrTopHealFace* const common = VyrCastToStdHealObject(sharps[1]->GetCommonFace(sharps[2]));
  // Both sharp edges must border one plane, which is then cut by each of the two given curves.
  if (!common || !common->IsPlane()) vertex_.ThrowBadTopology();
  const bool isStraight = sharps[1]->GetNbCommonFaces(given[1]) == 1 && sharps[2]->GetNbCommonFaces(given[2]) == 1;
  const bool isCrossed = sharps[1]->GetNbCommonFaces(given[2]) == 1 && sharps[2]->GetNbCommonFaces(given[1]) == 1;
  // Each sharp edge needs one partner. If both pairings hold, the choice is open, and if neither
  // does there is none, so both results are refused.
  if (isStraight == isCrossed) vertex_.ThrowBadTopology();
  for (int i = 1; i <= 2; ++i) {
    // For the crossed pairing 3 - i changes 1 into 2 and 2 into 1.
    VyrTopHealEdge* const partner = given[isStraight ? i : 3 - i];
    VyrTopHealFace* const beside = VyrCastToStdHealObject(sharps[i]->GetCommonFace(partner));
    if (!RunXCrvSurSharp(partner, sharps[i], common, beside)) vertex_.ThrowBadTopology();
  }
}

// Looks for the single plain edge between a flexible and a rigid face. The prescribed edge next to
// it on the flexible face gives the curve that ends it.
void GuideCases::ComputeGuidesForOneFlexibleFace() {
  if (run_.crt != 0) return ComputeGuidesForCrtCase();
  const int most = vertex_.IsAtLevel(VyrKroVersionLevel_FlexPlus_R25SP3) ? 3 : 2;
  VyrTopHealEdge* plain = nullptr;
  VyrListPtrVyrTopHealEdge given;
  for (VyrTopHealEdge* const edge : vertex_.GetHealEdges()) {
    if (edge->IsIsoparametric()) vertex_.ThrowInvalidInput();
    if (edge->HasExternalCurveSpec()) {
      given.Append(edge);
    } else if (edge->IsSmooth() || (edge->HasSpecialFace() && plain)) {
      vertex_.ThrowBadTopology();
    } else if (edge->HasSpecialFace()) {
      plain = edge;
    }
  }
  if (given.Size() > most || !plain || plain->IsFreeBorder()) vertex_.ThrowBadTopology();
  if (edges_.Size() != 4) vertex_.ThrowInvalidInput();
  VyrTopHealFace *flexible = plain->GetFaceAt(1), *rigid = plain->GetFaceAt(2);
  if (flexible->IsFlexible() == rigid->IsFlexible()) vertex_.ThrowBadTopology();
  // After the swap flexible really is the flexible face, which the search for the neighbouring
  // edge depends on.
  if (rigid->IsFlexible()) std::swap(flexible, rigid);
  VyrTopHealEdge* const beside = VyrCastToHealObject(vertex_.GetAdjacentEdgeOnFace(plain, flexible));
  // The neighbour's curve is needed for the intersection, so it must be one of the prescribed
  // edges.
  if (!given.Locate(beside)) vertex_.ThrowInvalidInput();
  RunXCrvSurSharp(beside, plain, rigid, flexible);
}

// ---- Around vanishing faces

void GuideCases::ComputeGuidesForCrtCase() {
  if (run_.crt == 0 || edges_.Size() != 4) vertex_.ThrowInvalidInput();
  // A flexible face whose transformation is of kind 0 is not counted as free.
  const auto isFreeToMove = [](VyrTopHealFace* face) { return face->IsFlexible() && !face->IsTransfoOfKind(0); };
  VyrTopHealEdge *rigid = nullptr, *moving = nullptr;
  bool touchesRigid = false, hasHalfMoving = false;
  for (VyrTopHealEdge* const edge : vertex_.GetHealEdges()) {
    VyrTopHealFace *const a = edge->GetFaceAt(1), *const b = edge->IsFreeBorder() ? nullptr : edge->GetFaceAt(2);
    if (!a || !b) vertex_.ThrowBadTopology();
    // The number of flexible faces sorts the edges: 0 is the rigid one, 2 free ones make the
    // moving one, and the rest are only checked. Each of the first two places can be taken once.
    const int nbFlexible = a->IsFlexible() + b->IsFlexible();
    touchesRigid |= nbFlexible < 2;
    if (nbFlexible == 0 || (isFreeToMove(a) && isFreeToMove(b))) {
      VyrTopHealEdge*& place = nbFlexible == 0 ? rigid : moving;
      if (edge->IsSmooth() || place) vertex_.ThrowBadTopology();
      place = edge;
    } else {
      hasHalfMoving |= nbFlexible == 2;
      const bool isMovedAsItIs = nbFlexible == 2 && a->IsTransfoOfKind(0) && b->IsTransfoOfKind(0);
      // An edge of the rest needs a laid down curve, unless both its faces are transformed with
      // kind 0.
      if (!edge->HasLaydownCurve() && !isMovedAsItIs) vertex_.ThrowBadTopology();
    }
  }
  // Exactly one may hold: the vertex touches a face that stays, or it has an edge between flexible
  // faces that are not both free.
  if (touchesRigid == hasHalfMoving) vertex_.ThrowInvalidInput();
  // Makes sure that the point used below exists: the rigid edge in one case, the approximate point
  // in the other. Without this check, a null edge or an empty value would be read.
  if (!moving || (touchesRigid ? !rigid : !given_.approximate)) vertex_.ThrowBadTopology();
  ComputeGuidesForEdgeFromPoint(moving, touchesRigid ? vertex_.GetEndOf(rigid) : *given_.approximate);
}

void GuideCases::ComputeGuidesForEdgeFromPoint(VyrTopHealEdge* edge, const VyrMathPoint& point) {
  if (!vertex_.HasEdge(edge) || edge->IsFreeBorder() || run_.crt == 0) vertex_.ThrowInvalidInput();
  VyrTopOpFace *const a = edge->GetFace1(), *const b = edge->GetFace2();
  VyrSurParam onA, onB;
  // The same point is looked up on both faces; if either lookup fails, no guide is set at all.
  if (!RunInclusionOnFace(point, VyrCastToStdHealObject(a), onA) ||
      !RunInclusionOnFace(point, VyrCastToStdHealObject(b), onB)) {
    vertex_.ThrowBadTopology();
  }
  vertex_.GiveGuide(edge, a, onA, b, onB);
}

// ---- Isoparametric and laid down edges

void GuideCases::ComputeGuidesForIsoparamEdges() {
  const VyrListPtrVyrTopHealEdge edges = vertex_.GetHealEdges();
  // The answer is worked out once and then kept, so the vertex must be complete by then, or an
  // edge added later would not be counted.
  if (run_.flexibleMode && !vertex_.answers_.allAreIsoparametric) {
    if (!vertex_.IsComplete()) vertex_.ThrowBadTopology();
    vertex_.answers_.allAreIsoparametric =
        std::all_of(edges.begin(), edges.end(), [](VyrTopHealEdge* edge) { return edge->IsIsoparametric(); });
    if (*vertex_.answers_.allAreIsoparametric) vertex_.wasCreatedAsBorder_ = true;
  }
  // The answer can be read here because in flexible mode the block above has filled it; outside
  // that mode it may still be empty, so the mode is tested first.
  if (run_.flexibleMode && *vertex_.answers_.allAreIsoparametric) return;
  int smooth = 0, sharp = 0, free = 0;
  vertex_.GetEdgeCounts(smooth, sharp, free);
  const bool needsGuide = std::any_of(edges.begin(), edges.end(), [](VyrTopHealEdge* edge) {
    return edge->HasSpecialFace() && !edge->HasExternalCurveSpec();
  });
  // A vertex with nothing but free edges needs no guide from here.
  if (smooth + sharp != 0 && needsGuide) ComputeGuidesFromStoredSurParams();
}

// Gathers the faces of the edges that wait for a guide and checks the parameters stored on them.
// If some face has none, the vertex's computed point is used as though it had been given as the
// target.
void GuideCases::ComputeGuidesFromStoredSurParams() {
  if (vertex_.IsNonManifold()) vertex_.ThrowInvalidInput();
  VyrListPtrVyrTopHealFace faces;
  for (VyrTopHealEdge* const edge : vertex_.GetHealEdges()) {
    if (edge->HasExternalCurveSpec() || !edge->HasSpecialFace()) continue;
    for (int i = 1; i <= edge->GetNbFaces(); ++i) faces.AppendIfAbsent(edge->GetFaceAt(i));
  }
  // The loop stops at the first face without a parameter, so faces after that one are not checked.
  bool needsTarget = false;
  for (int i = 1; i <= faces.Size() && !needsTarget; ++i) {
    const int count = vertex_.GetNbSurParamsOnFace(faces[i]);
    needsTarget = count == 0;
    if (count != 2) continue;
    const VyrSurParam *first = nullptr, *second = nullptr;
    vertex_.GetSurParamOnFace(faces[i], 1, first);
    vertex_.GetSurParamOnFace(faces[i], 2, second);
    // Two stored parameters on one face must mean the same place. With a resolution of 0.001, they
    // may lie up to 0.01 apart.
    if (faces[i]->GetSurface()->GetDistance(*first, *second) > 10 * run_.resolution) vertex_.ThrowBadTopology();
  }
  if (!needsTarget) vertex_.ThrowBadTopology();
  // A target that is already there must not be overwritten, since the code below clears it
  // afterwards instead of putting an old value back.
  if (given_.target || !vertex_.targetPoint_) vertex_.ThrowInvalidInput();
  // The computed point stands for a given one meanwhile.
  given_.target = vertex_.targetPoint_;
  // The borrowed target must be cleared on failure, too, or later calls would take it for one that
  // was really given.
  try {
    vertex_.ComputeGuidesForInputTargetPoint();
  } catch (...) {
    given_.target.reset();
    throw;
  }
  given_.target.reset();
}

// Ends the waiting edges beside a laid down curve. The parameter for a rigid face comes from an
// edge that stays, the one for a flexible face from the end of the laid down edge.
void GuideCases::ComputeGuidesForLaydownBorder() {
  if (vertex_.IsNonManifold() || !vertex_.IsLaydownCovered()) vertex_.ThrowInvalidInput();
  VyrListPtrVyrTopHealEdge waiting;
  VyrListPtrVyrTopOpFace rigid, flexible;
  for (VyrTopHealEdge* const edge : vertex_.GetHealEdges()) {
    // Laid down edges have their curves and edges away from special faces stay, so neither needs a
    // guide.
    if (edge->HasLaydownCurve() || !edge->HasSpecialFace()) continue;
    if (edge->IsSmooth() || edge->IsFreeBorder()) vertex_.ThrowBadTopology();
    waiting.Append(edge);
    for (int i = 1; i <= 2; ++i) {
      VyrTopOpFace* const face = edge->GetFace(i);
      (face->IsFlexible() ? flexible : rigid).AppendIfAbsent(face);
    }
  }
  // Returns the one wanted edge of a face at this vertex. None or two of them would leave the
  // place open, so both throw.
  const auto findOn = [this](VyrTopOpFace* face, auto isWanted) {
    VyrListPtrVyrTopOpEdge edges;
    vertex_.GetEdgesOfFace(face, edges);
    if (edges.Size() < 1 || edges.Size() > 2) vertex_.ThrowBadTopology();
    VyrTopHealEdge* found = nullptr;
    for (VyrTopOpEdge* const edge : edges) {
      if (!isWanted(VyrCastToHealObject(edge))) continue;
      if (found) vertex_.ThrowBadTopology();
      found = VyrCastToHealObject(edge);
    }
    if (!found) vertex_.ThrowBadTopology();
    return found;
  };
  std::vector<VyrSurParam> onRigid, onFlexible;
  for (VyrTopOpFace* const face : rigid) {
    onRigid.push_back(GetParamOn(findOn(face, [](VyrTopHealEdge* edge) { return !edge->HasSpecialFace(); }), face));
  }
  for (VyrTopOpFace* const face : flexible) {
    VyrTopHealEdge* const laidDown = findOn(face, [](VyrTopHealEdge* edge) { return edge->HasLaydownCurve(); });
    VyrSurface* const surface = face->GetSurface();
    // The end of the laid down curve needn't lie exactly on the new surface, so the wider of the
    // two tolerances is used. More than one place found is refused, just like none.
    const auto places = FindOn(vertex_.GetEndOf(laidDown), surface, surface->GetLimits(),
                               std::max(10 * run_.resolution, run_.gapCreationTolerance));
    if (places->GetNumberOfPoints() != 1) vertex_.ThrowBadTopology();
    onFlexible.push_back(places->GetSurParam());
  }
  // The vectors were filled in the order of the face lists, so a face's position leads to its
  // parameter. Locate counts from 1, hence the - 1.
  const auto getParam = [&](VyrTopOpFace* face) {
    return face->IsFlexible() ? onFlexible[flexible.Locate(face) - 1] : onRigid[rigid.Locate(face) - 1];
  };
  for (VyrTopHealEdge* const edge : waiting) {
    vertex_.GiveGuide(edge, edge->GetFace1(), getParam(edge->GetFace1()), edge->GetFace2(), getParam(edge->GetFace2()));
  }
}
