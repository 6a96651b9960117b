/*
 * Helpers for starting and following ribbons over surfaces, edges and faces. They find the
 * directions in which two surfaces intersect at a point, widen surface limits to take in a
 * parameter, and test whether an edge meets one of several faces. Others carry a place on an edge
 * over to the pieces that replaced it, pick the edge that continues around a vertex, and read the
 * geometry of a vertex on a face or edge. The functions keep no state between calls and return
 * their results through reference or pointer arguments. The last one only writes a trace.
 */
#include "EdgeFollowing.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <limits>
#include <memory>

#include "RibDebugDisplay.h"
#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCX_NKro.h"
#include "VyrCrvLimits.h"
#include "VyrCylinder.h"
#include "VyrDynMassProperties1DOnEdgeKro.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFilletSurface.h"
#include "VyrGeoFactory.h"
#include "VyrInclusionPtSur.h"
#include "VyrIntersectionCrvSur.h"
#include "VyrIntersectionSurSurWithInits.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroActivateDebug.h"
#include "VyrKroDebug.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrLine.h"
#include "VyrMacroPoint.h"
#include "VyrMathDirection.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrPointOnSurface.h"
#include "VyrSetOfSurParams.h"
#include "VyrSurLimits.h"
#include "VyrSurface.h"
#include "VyrTangentSurSurSingular.h"
#include "VyrTopData.h"
#include "VyrTopSharpness.h"
#include "VyrTopTools.h"
#include "VyrTopologicalOperator.h"
#include "VyrTorus.h"
#include "VyrVertex.h"

// ---- Directions of an intersection

namespace {
constexpr double kTangent = 0.0087266463;  // half a degree

VyrMathDirection GetIsoDirection(const VyrFilletSurface& surface, const VyrSurParam& at) {
  VyrMathVector du, dv;
  surface.EvalFirstDerivatives(at, du, dv);
  // Code 1 takes the derivative in V, any other code the one in U.
  return surface.GetIsoCode() == 1 ? dv : du;
}

// The support that two fillets share, when they share just one.
VyrSurface* FindCommonSupport(const VyrFilletSurface& a, const VyrFilletSurface& b) {
  VyrGeometry* common = nullptr;
  int count = 0;
  for (const int i : {0, 1}) {
    VyrGeometry* const support = a.GetSupportGeometry(i);
    if (!support || (support != b.GetSupportGeometry(0) && support != b.GetSupportGeometry(1))) continue;
    common = support;
    ++count;
  }
  // Two matches are as useless as none, since neither support could then be preferred; a common
  // geometry that is no surface also gives null.
  return count == 1 ? VyrAs<VyrSurface>(common) : nullptr;
}

// A round fillet that runs into one along a straight edge: the contact crosses the one that lies on the common support.
bool FindFilletDirection(VyrFilletSurface& a, const VyrSurParam& atA, VyrFilletSurface& b, const VyrSurParam& atB,
                         VyrSoftwareConfiguration* configuration, VyrMathDirection& direction) {
  VyrSurface *const shapeA = a.GetBasicSurface(), *const shapeB = b.GetBasicSurface(),
                    *const common = FindCommonSupport(a, b);
  // One must be a cylinder and the other a torus, in either order; other pairs are left undecided.
  const bool isPair = (VyrAs<VyrCylinder>(shapeA) && VyrAs<VyrTorus>(shapeB)) ||
                      (VyrAs<VyrTorus>(shapeA) && VyrAs<VyrCylinder>(shapeB));
  if (!isPair || !common) return false;
  VyrGeoFactory* const factory = a.GetFactory();
  const std::unique_ptr<VyrInclusionPtSur> inclusion(
      VyrCreateInclusion(factory, configuration, a.EvalPoint(atA), common, factory->GetResolution()));
  inclusion->Run();
  // If the point of the first fillet lies on the common support, the direction comes from the
  // first fillet, otherwise from the second.
  direction = inclusion->GetNumberOfPoints() ? GetIsoDirection(a, atA) : GetIsoDirection(b, atB);
  return true;
}

// Where two curves leave the point, to look at.
void ShowBranches(VyrSurface* surface1, VyrSurface* surface2, const VyrMathPoint& point,
                  const VyrMathDirection* directions) {
  constexpr int kBranchDebug = 7;
  VyrCX_NKro* const saver = GetTopRibDebug(kBranchDebug) ? VyrCX_NKro::GetDebug("R4ADebug") : nullptr;
  // Does nothing unless the debug level is on and a saver exists, so normal runs create no
  // geometry.
  if (!saver) return;
  VyrListPtrVyrGeometry shown{surface1, surface2}, lines;
  for (const int i : {0, 1}) lines.Append(surface1->GetFactory()->CreateLine(point, point + directions[i]));
  shown.Append(lines);
  for (VyrGeometry* const each : shown) VyrKroDebug::Show(each, VyrKroDebug::kShown);
  saver->Save(shown);
  VyrKroActivateDebug::CheckPoint("Pb Tgn");
  // Only the lines were created here. The surfaces belong to the caller, which is why the lines
  // have a list of their own.
  ClearDebugGeometry(lines);
}
}  // namespace

// Returns how many directions were written, from 0 to 2, so the array needs room for two. Crossing
// surfaces take the cross product of their normals, tangent ones go through a search for singular
// tangents, and two fillets without any tangent may still get one from their shapes. Status
// becomes 1 only when that last way is tried, even if it then finds nothing.
int GetInitDataOnIntersection(VyrSurface* surface1, const VyrSurParam& param1, VyrSurface* surface2,
                              const VyrSurParam& param2, VyrMathDirection* directions, VyrTopSharpness& sharpness,
                              VyrSoftwareConfiguration* configuration, int* status) {
  if (VyrIsMissing({surface1, surface2, directions})) return 0;
  sharpness = {};
  if (status) *status = 0;
  VyrMathVector normal1, normal2;
  surface1->EvalNormal(param1, normal1);
  surface2->EvalNormal(param2, normal2);
  const VyrMathVector along = normal1 ^ normal2;
  // For unit normals this length is the sine of the angle between them, about 0.0087 at half a
  // degree. Opposite normals give a small value too and so also count as tangent.
  if (along.Norm() > std::sin(kTangent)) {
    directions[0] = along;
    sharpness.sharpness = sharpness.convexity = 1;
    return 1;
  }
  sharpness.sharpness = 2;
  VyrGeoFactory* const factory = surface1->GetFactory();
  if (!factory) throw VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
  const std::unique_ptr<VyrTangentSurSurSingular> tangents(
      VyrCreateTangentSurSurSingular(factory, configuration, surface1, param1, surface2, param2));
  tangents->SetAngularTolerance(kTangent);
  tangents->KeepDuplicates(true);
  tangents->Run();
  const int count = tangents->GetNumberOfTangents();
  // More than two would overrun the caller's array.
  if (count > 2) throw QuillonInternalError(QuillonFault::BadState);
  VyrMathVector du, dv;
  surface1->EvalFirstDerivatives(param1, du, dv);
  for (int i = 0; i < count; ++i) {
    double a = 0, b = 0;
    tangents->GetTangent(i + 1, a, b);
    // The tangent comes as two factors on the derivatives of the first surface. A zero vector has
    // no direction to follow, so it is refused below.
    const VyrMathVector direction = du * a + dv * b;
    if (direction.SquareNorm() == 0) throw VyrTopOpIntError(15, "TopOpIntBadTopology");
    directions[i] = direction;
  }
  if (count == 2) {
    // Two parallel directions are one branch, and the first entry serves for it.
    if (directions[0].IsParallel(directions[1])) return 1;
    const std::unique_ptr<VyrIntersectionSurSurWithInits> branches(
        VyrCreateIntersection(factory, configuration, surface1, surface2));
    // Each set holds a single point, the same place seen on either surface, from which the
    // intersection starts to choose between the two branches.
    VyrSetOfSurParams on1(surface1, 1), on2(surface2, 1);
    on1.SetPoint(0, param1);
    on2.SetPoint(0, param2);
    branches->SetStartingPoints(&on1, &on2);
    const int left = branches->ComputeMyUniqueTangentVector(directions);
    if (left == 2) ShowBranches(surface1, surface2, surface1->EvalPoint(param1), directions);
    return left;
  }
  auto *const fillet1 = VyrAs<VyrFilletSurface>(surface1), *const fillet2 = VyrAs<VyrFilletSurface>(surface2);
  // Beyond this test the count is 0 and both surfaces are fillets, so the shapes may be asked. The
  // final bool becomes a count of 0 or 1.
  if (count || !fillet1 || !fillet2 ||
      !VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_FaceFace_MultiRibbon_DoubleIntPtFix)) {
    return count;
  }
  if (status) *status = 1;
  return FindFilletDirection(*fillet1, param1, *fillet2, param2, configuration, directions[0]);
}

// ---- Limits

namespace {
// Whether the place lies on the seam at the low or at the high end of a closed direction. The switch tells that it then
// lies beyond the working limits.
struct Seam {
  // Members are initialised in the order of their declaration, so the switch must stay after the
  // two flags it reads. With a closed range from 0 to 10, working limits 2 to 6 and tolerance
  // 0.01, a place at 0 is on the low seam and below 1.99, hence a switch; so is 10, being above
  // 6.01.
  Seam(bool isClosed, double at, double low, double high, double workingLow, double workingHigh, double tolerance)
      : isLow(isClosed && std::abs(at - low) < tolerance),
        isHigh(isClosed && std::abs(at - high) < tolerance),
        isSwitch((isLow && at < workingLow - tolerance) || (isHigh && at > workingHigh + tolerance)) {}
  const bool isLow, isHigh, isSwitch;
};

// A place on the seam does not widen the limits towards it, as it is the same place at both ends
// of the range; the switch reports it instead. With limits 2 to 6, a value of 1 off the seam moves
// the low limit to 1.
bool Widen(double at, const Seam& seam, double& low, double& high) {
  const bool isBelow = at < low && !seam.isLow, isAbove = at > high && !seam.isHigh;
  if (isBelow) low = at;
  if (isAbove) high = at;
  return isBelow || isAbove;
}
}  // namespace

// Returns true only if the working limits grew. The switch can be set along with a false result,
// because a place on a seam widens nothing, so callers that care must read both.
bool IncludeParamAndTestUVSwitch(const VyrSurParam* param, int* uvSwitch, const VyrSurLimits* inner,
                                 const VyrSurLimits& outer, VyrSurface* surface, VyrSurLimits& working) {
  if (uvSwitch) *uvSwitch = 0;
  if (VyrIsMissing({param, inner, surface})) return false;
  // Outside the outer limits the parameter is not allowed, and inside the inner ones there is
  // nothing to add.
  if (!outer.IsContaining(*param) || inner->IsContaining(*param)) return false;
  VyrMathVector du, dv;
  surface->EvalFirstDerivatives(*param, du, dv);
  // The resolution as a parameter distance; no length tells it at a pole.
  const auto getTolerance = [resolution = surface->GetTolerance().GetResolution()](const VyrMathVector& derivative) {
    const double length = derivative.Norm();
    // With a resolution of 0.001 and a derivative of length 50 this gives 0.00002. A derivative no
    // longer than the resolution would make the quotient large or undefined, so the resolution
    // itself is used.
    return length > resolution ? resolution / length : resolution;
  };
  double minU, minV, maxU, maxV, lowU, lowV, highU, highV;
  // The surface's own limits place the seams, while the working limits are the ones to widen.
  surface->GetLimits().GetExtremities(minU, minV, maxU, maxV);
  working.GetExtremities(lowU, lowV, highU, highV);
  const Seam seamU(surface->IsClosedU(), param->GetU(), minU, maxU, lowU, highU, getTolerance(du));
  const Seam seamV(surface->IsClosedV(), param->GetV(), minV, maxV, lowV, highV, getTolerance(dv));
  if (uvSwitch && (seamU.isSwitch || seamV.isSwitch)) *uvSwitch = 1;
  const bool hasWidenedU = Widen(param->GetU(), seamU, lowU, highU);
  const bool hasWidenedV = Widen(param->GetV(), seamV, lowV, highV);
  working.SetExtremities(lowU, lowV, highU, highV);
  return hasWidenedU || hasWidenedV;
}

// ---- Edges

bool IntersectEdgeWithListFaces(VyrSoftwareConfiguration* configuration, VyrEdge* edge, VyrVertex* vertex1,
                                VyrVertex* vertex2, VyrListPtrVyrFace& faces, bool acceptConfusion) {
  if (VyrIsMissing({edge, vertex1, vertex2})) return false;
  VyrCrvParam start, end;
  TopologicalBasic::GetGeometryOn(vertex1, edge, start);
  TopologicalBasic::GetGeometryOn(vertex2, edge, end);
  // The curve may go on beyond the two vertices, and only the part between them counts.
  const VyrCrvLimits limits(start, end);
  VyrTopData data(configuration);
  VyrTopologicalOperator places(edge->GetFactory(), &data);
  for (VyrFace* const face : faces) {
    // A missing face ends the whole search with false, even if later faces have not been tried.
    if (VyrIsMissing({face})) return false;
    VyrIntersectionCrvSur common(edge->GetFactory(), configuration, edge->GetCurve(), face->GetSurface());
    common.SetLimits(limits);
    common.Run();
    // The surface goes on beyond the face.
    const auto isInFace = [&](const VyrCrvParam& at) {
      VyrSurParam onFace;
      return face->GetSurface()->GetParam(edge->GetCurve()->EvalPoint(at), onFace) &&
             places.CalculatePosition(face, onFace) != 1;
    };
    for (common.BeginningPoint(); common.NextPoint();) {
      if (places.CalculatePosition(face, common.GetSurParam()) != 1) return true;
    }
    // Stretches where the curve runs along the surface count only if the caller accepts them and
    // the level allows it.
    if (!acceptConfusion || !VyrIsAtLevel(configuration, VyrKroVersionLevel_Relim_BadAndBestCandidate)) continue;
    for (common.BeginningCurve(); common.NextCurve();) {
      VyrCrvParam from, to, middle;
      common.GetCurveParams(1, from, to);
      middle.SetParam(0.5, from, to);
      // Three places stand for the whole stretch: from 2 to 6 these are 2, 4 and 6.
      if (isInFace(from) || isInFace(middle) || isInFace(to)) return true;
    }
  }
  return false;
}

namespace {
struct Piece {
  VyrEdge* edge;
  int orientation;
  double length;
  // Side 1 is the end and -1 the start as seen along the chain. A piece with orientation -1
  // therefore gives its start vertex for side 1.
  VyrVertex* GetEnd(int side) const { return side * orientation == 1 ? edge->GetEndVertex() : edge->GetStartVertex(); }
};

// The pieces that follow one another from the first one on, which keeps its sense.
std::deque<Piece> ChainPieces(std::vector<Piece> pieces) {
  // The list must not be empty. It is taken by value because pieces are erased from it as they are
  // attached.
  std::deque<Piece> chain{pieces.front()};
  pieces.erase(pieces.begin());
  const auto attach = [&](Piece piece) {
    // Tries the piece forwards, then reversed, at the back and at the front of the chain. The copy
    // keeps the orientation that fitted.
    for (piece.orientation = 1; piece.orientation >= -1; piece.orientation -= 2) {
      if (piece.GetEnd(-1) == chain.back().GetEnd(1)) return chain.push_back(piece), true;
      if (piece.GetEnd(1) == chain.front().GetEnd(-1)) return chain.push_front(piece), true;
    }
    return false;
  };
  for (auto next = pieces.begin(); next != pieces.end();) {
    if (!attach(*next)) {
      ++next;
      continue;
    }
    pieces.erase(next);
    // Starts again after each success, because a piece passed over earlier may now fit. With edges
    // 1-2, 3-4 and 2-3, the second fits only once the third is attached. Pieces that never connect
    // are left out.
    next = pieces.begin();
  }
  return chain;
}
}  // namespace

void FollowEdgeAndRatio(VyrTopData* topData, VyrEdge* edge, double ratio, VyrKroJournalList* journal, VyrEdge*& outEdge,
                        double& outRatio) {
  // The inputs are the answer whenever nothing better is found, for example with no journal, no
  // other pieces, or a ratio beyond the end of the chain.
  outEdge = edge;
  outRatio = ratio;
  if (!edge || VyrIsMissing({journal})) return;
  VyrListPtrVyrGeometry images;
  journal->FindLasts(edge, images);
  std::vector<Piece> pieces;
  for (VyrGeometry* const image : images) {
    VyrEdge* const piece = VyrAs<VyrEdge>(image);
    // The journal may list the edge itself or other geometry, neither of which is a piece to
    // follow.
    if (!piece || piece == edge) continue;
    const std::unique_ptr<VyrDynMassProperties1DOnEdge> lengths(CreateMassProperties1DOnEdge(topData, piece));
    // Pieces without length are dropped, as the ratio below divides by the length.
    if (const double length = lengths->GetLength(); length > 0) pieces.push_back({piece, 1, length});
  }
  if (pieces.empty()) return;

  const std::deque<Piece> chain = ChainPieces(pieces);
  double total = 0, sum = 0;
  for (const Piece& piece : chain) total += piece.length;
  // Measured along the first piece's sense. For lengths 2 and 6 and ratio 0.5 the target is 4: the
  // first sum, 2, falls short, and the second piece gives (4 - 2) / 6, a third, or two thirds if
  // it is reversed.
  const double target = total * ratio;
  const bool isTolerant =
      topData && VyrIsAtLevel(topData->GetSoftwareConfiguration(), VyrKroVersionLevel_Fillet_R22SP1);
  for (const Piece& piece : chain) {
    sum += piece.length;
    // Grows with the size of the sums. At the newer level a target that exceeds the end of a piece
    // by mere rounding stays on that piece instead of passing to the next, or past the last one.
    const double roundOff = (std::max(std::abs(target), sum) + 1) * std::numeric_limits<double>::epsilon();
    if (sum - target < (isTolerant ? -roundOff : 0)) continue;
    outEdge = piece.edge;
    outRatio = (target - (sum - piece.length)) / piece.length;
    if (piece.orientation != 1) outRatio = 1 - outRatio;
    return;
  }
}

// Looks for the one edge at the vertex, other than the given edge, whose side in its face agrees
// with the sign, the face's orientation and the factor. No match or more than one gives false.
// After a second match the outputs still hold the first, so callers must go by the result.
bool FindEdgeCoveredBySkin(int side, VyrFace* previous, VyrFace** faces, int count, VyrEdge* edge, VyrVertex* vertex,
                           short sign, int orientation, int factor, VyrFace*& outFace, VyrEdge*& outEdge,
                           int& outOrientation) {
  bool isFound = false;
  // The array may end early with a null face.
  for (int i = 0; i < count && faces[i]; ++i) {
    VyrFace* const face = faces[i];
    // The given orientation holds for the previous face itself. Another face takes its own from
    // the common edge, and without a previous face it turns to -1 where the edge lies on the side
    // of the sign.
    int own = orientation;
    if (previous && previous != face) {
      own = TopologicalBasic::GetGoodOrientation(previous, face, edge);
    } else if (!previous && edge && edge->GetSideInFace(face) == sign) {
      own = -1;
    }
    VyrListPtrVyrEdge around;
    VyrTopTools::GetBnddEdgesOnFace(vertex, face, around);
    for (VyrEdge* const next : around) {
      if (next == edge) continue;
      if (VyrIsMissing({next})) return false;
      const int start = next->GetStartVertex() == vertex ? 1 : -1;
      // The side in the face is reversed when the edge does not leave the vertex in the wanted
      // direction. For side 1, an edge that starts at the vertex and has side 1 gives 1, which
      // passes with sign -1, own 1 and factor 1.
      const int sense = next->GetSideInFace(face) * (start == side ? 1 : -1);
      if (sense != -sign * own * factor) continue;
      if (isFound) return false;
      isFound = true;
      outFace = face;
      outEdge = next;
      outOrientation = own;
    }
  }
  return isFound;
}

// ---- Places of vertices

void GetVertexGeometryOnFace(VyrVertex* vertex, VyrFace* face, VyrSurParam& param, VyrSurface** surface, int* found) {
  // Callers that pass found get 0 there if no point lies on the surface; those that pass null get
  // an error instead. A vertex whose point is no macro point is an error for both.
  if (found) *found = 0;
  if (VyrIsMissing({vertex, face}) || VyrIsMissing({face->GetSurface()})) return;
  VyrSurface* const own = face->GetSurface();
  if (surface) *surface = own;
  VyrMacroPoint* const points = VyrAs<VyrMacroPoint>(vertex->GetPoint());
  if (!points) throw QuillonInternalError(QuillonFault::BadState);
  for (int i = 1; i <= points->GetNbPoints(); ++i) {
    VyrPoint* const point = points->GetPoint(i);
    // The first point that has a parameter on this surface decides.
    if (!point->GetSurParamOn(own, param)) continue;
    if (found) *found = 1;
    return;
  }
  if (!found) throw QuillonInternalError(QuillonFault::BadState);
}

// Does not return null: a null argument, a vertex without a macro point or one with no point on
// the edge throws.
VyrPointOnCurve* GetVertexPointOnCurve(VyrVertex* vertex, VyrEdge* edge) {
  if (!vertex || !edge || !VyrAs<VyrMacroPoint>(vertex->GetPoint())) throw QuillonInternalError(QuillonFault::BadState);
  VyrPointOnCurve* const point = vertex->GetPointOnEdge(edge);
  if (!point) throw QuillonInternalError(QuillonFault::BadState);
  return point;
}

// ---- To look at

void DumpCutting(VyrSoftwareConfiguration* configuration, VyrBody* body, VyrFace* face, VyrEdge* edge,
                 VyrVertex* vertex) {
  if (!configuration || !body) return;
  try {
    VyrKroOutput& out = VyrKroOutput::GetOut();
    VyrTopData data(configuration);
    VyrTopologicalOperator op(body->GetFactory(), &data, body);
    // With an edge given, only what cuts the face through that edge is listed, otherwise all that
    // cuts the face.
    const auto dump = [&](VyrFace* on) {
      VyrListPtrVyrCell cells;
      out << "DumpCutting : \n            Face " << on->GetTag();
      if (edge) {
        op.DumpCutting(on, edge, cells);
        out << " Edge " << edge->GetTag();
      } else {
        op.DumpCutting(on, cells);
      }
      out << "\n";
      for (const VyrCell* const cell : cells) {
        out << "              Cell coupante " << cell->GetTag() << " dim " << cell->GetDimension() << "\n";
      }
      if (!cells.Size()) out << "              Aucune Cell coupante\n";
    };
    // A face comes first, together with the edge if there is one. An edge alone is shown on each
    // face of the body that it bounds, and a vertex counts only when both are null.
    if (face) return dump(face);
    if (!edge) return vertex ? op.DumpCutting(vertex) : void();
    VyrListPtrVyrFace faces;
    TopologicalBasic::GetBnddFaces(edge, body, faces);
    for (VyrFace* const bounded : faces) dump(bounded);
  } catch (const VyrError&) {
    // Only a trace.
  }
}
