/*
 * Builds the tracks of a nuplet on its guide and rolling supports and relates them to the borders
 * of those supports. The geometric solution read by ReadGeoNuplet drives the work: CreateRawTracks
 * lets the base class build the tracks, then rejects a degenerate parallel and marks one that
 * spans a gap. CreateRawTrack treats the guide itself, through CreateGuideTrack when the guide is
 * an edge, and leaves other supports to the base class. CutEdgeWithFace and SupportBrdrContact
 * adjust what the base class does for a vertex as guide and for edges as supports.
 */
#include <cmath>
#include <vector>

#include "CreateBorder.h"
#include "ParallelNuplets.h"
#include "TrackParams.h"
#include "VyrBody.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeFoot.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrMacroPoint.h"
#include "VyrPCurve.h"
#include "VyrParallelGeoNuplet.h"
#include "VyrParallelMacroTool.h"
#include "VyrParallelNuplet.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"
#include "VyrTopData.h"
#include "VyrTopRibTool.h"
#include "VyrVertex.h"

// Tracks of a parallel nuplet: a part of its guide and the parallel on its face.

namespace {
constexpr int kFillsGap = 1;

// The cast is unchecked, so the solution must be a parallel one; null stays null and is tested by
// the callers.
VyrParallelGeoNuplet* AsParallel(VyrTopRibGeoNuplet* solution) {
  return static_cast<VyrParallelGeoNuplet*>(solution);
}

// The same place on a curve; unset when it does not lie there. A gap may be left along the next edge of the guide.
VyrCrvParam PutOnCurve(const VyrCrvParam& at, const VyrEdgeCurve& curve) {
  VyrCrvParam converted = curve.ConvertParam(at, &curve);
  // Second try, through the point in space, when the parameter itself cannot be converted. Without
  // a source curve there is no point to evaluate and the result stays unset.
  if (converted.IsUnset() && at.GetCurve()) curve.GetParam(at.GetCurve()->EvalPoint(at), converted);
  return converted;
}

// Where the vertex lies on a curve; false when it has no place there.
bool GetPlaceOn(const VyrVertex& vertex, const VyrEdgeCurve* curve, VyrCrvParam& at) {
  // A macro point holds places on several curves, and the one on this curve is taken. Any other
  // point counts only if it is itself a point on an edge curve.
  const auto* const places = VyrAs<VyrMacroPoint>(vertex.GetPoint());
  const auto* const point = VyrAs<VyrPointOnEdgeCurve>(places ? places->GetPointOn(curve) : vertex.GetPoint());
  return point && point->GetCrvParamOn(curve, at);
}
}  // namespace

bool VyrParallelNuplet::CreateRawTracks(int direction, bool severalSolutions) {
  if (!VyrTopRibNuplet::CreateRawTracks(direction, severalSolutions)) return false;
  VyrParallelGeoNuplet* const solution = AsParallel(ReadGeoNuplet());
  const VyrCell *const guide = GetTrack(kGuide), *const parallel = GetTrack(kRolling);
  // The parallel has shrunk to a vertex while the guide still has a track. The solution is then
  // tested over the stretch of that track, and a degenerate one leaves the nuplet without tracks.
  // Supports count from 1 but tracks of the solution from 0, hence kGuide - 1.
  if (guide && parallel && parallel->GetDimension() == 0) {
    const auto* const edge = VyrAs<const VyrEdge>(guide);
    if (!edge) return false;
    VyrCrvParam start, end;
    edge->GetEndParams(start, end);
    if (solution &&
        solution->IsDegenerate(GetSoftwareConfiguration(), kGuide - 1, start, end, GetFactory()->GetResolution())) {
      return false;
    }
  }
  if (!solution || !solution->IsCoupled()) return true;
  auto* const edge = VyrAs<VyrEdge>(GetTrack(kRolling));
  // Of a coupled solution only an edge that runs on an edge support is marked, and only if it does
  // not carry the mark yet.
  if (edge && GetSupp(kRolling)->GetDimension() == 1 && edge->GetClosingMark() != kFillsGap) {
    VyrTopData data(GetSoftwareConfiguration(), nullptr);
    edge->SetClosingMark(&data, kFillsGap);
  }
  return true;
}

// On a support other than the guide, a degenerate solution for which the base class makes no track
// yields the end vertex of side -1 instead. A guide that is not an edge serves as its own track.
// Null means that no track could be made.
VyrCell* VyrParallelNuplet::CreateRawTrack(int support) {
  VyrParallelGeoNuplet* const solution = AsParallel(ReadGeoNuplet());
  if (VyrIsMissing({solution})) return nullptr;
  if (support != kGuide) {
    VyrCell* const track = VyrTopRibNuplet::CreateRawTrack(support);
    return track || !degenerateSolution_ ? track : GetEndVertex(-1, support);
  }
  VyrCell* const guide = GetSupp(kGuide)->GetSuppCell();
  if (VyrIsMissing({guide})) return nullptr;
  auto* const edge = VyrAs<VyrEdge>(guide);
  VyrCell* const track = edge ? CreateGuideTrack(*edge, *solution) : guide;
  if (!track) return nullptr;
  AddTrack(track, kGuide, false);
  for (const int side : {-1, 1}) AddEndVertex(side, nullptr, kGuide);
  return track;
}

// The new edge lies on the solution's curve, not on a copy of the guide. For each end a parameter
// and, if possible, an existing vertex are chosen, so that neighbouring cells stay connected; a
// vertex left null is passed on as such to CreateBorder.
VyrEdge* VyrParallelNuplet::CreateGuideTrack(VyrEdge& guide, VyrParallelGeoNuplet& solution) {
  VyrBody* const body = GetCreationBody();
  auto* const curve = VyrAs<VyrEdgeCurve>(solution.GetTrack(0));
  if (VyrIsMissing({body, curve})) return nullptr;

  // Both ends along the curve: those of the solution and of the nuplet, and those of the guide.
  VyrCrvParam params[2], ownParams[2];
  VyrVertex *vertices[2] = {nullptr, nullptr}, *ownVertices[2] = {nullptr, nullptr};
  guide.GetVertices(ownVertices[0], ownVertices[1]);
  guide.GetEndParams(ownParams[0], ownParams[1]);
  // Index 0 must hold the lower parameter before the sense is applied. Ends at 7 and 2 become 2
  // and 7 here; a sense of -1 then turns them into 7 and 2, so the track starts at 7. Vertices
  // move with their parameters.
  if (ownParams[1] < ownParams[0]) {
    std::swap(ownParams[0], ownParams[1]);
    std::swap(ownVertices[0], ownVertices[1]);
  }
  // Across a gap the solution may lead back along the guide.
  const int sense = solution.GetTrackOrientation(0);
  if (sense == -1) {
    std::swap(ownParams[0], ownParams[1]);
    std::swap(ownVertices[0], ownVertices[1]);
  }
  for (const int end : {0, 1}) {
    const int side = end == 1 ? 1 : -1;
    const VyrCrvParam* const known = solution.GetEndParam(0, side);
    params[end] = known ? PutOnCurve(*known, *curve) : VyrCrvParam();
    // Where the solution knows no end, or its end has no place on the curve, the guide's own end
    // is taken.
    if (params[end].IsUnset()) params[end] = ownParams[end];
    // Sides of the nuplet follow its orientation: with -1, the start of the track, side -1, asks
    // for the vertex of side 1. A vertex already in the nuplet goes first, and its place on the
    // curve replaces the parameter so that both agree.
    vertices[end] = GetVertexInNuplet(side * GetOrientation(), kGuide);
    if (vertices[end] && GetPlaceOn(*vertices[end], curve, params[end])) continue;
    if (vertices[end]) continue;
    int unused = 0;
    const bool isLinked = side == 1 ? solution.GetEndLink(unused) : solution.GetStartLink(unused);
    const int difference = curve->CompareParams(params[end], ownParams[end]);
    // The guide's own vertex is reused if the comparison gives 0, and never if it gives 2. Any
    // other result allows it only where the solution has no link at this end.
    if (difference != 2 && !(isLinked && difference != 0)) vertices[end] = ownVertices[end];
  }

  VyrEdge* const track = body->CreateEdge(curve, static_cast<short>(sense));
  if (VyrIsMissing({track})) return nullptr;
  VyrEdgeBorder border;
  // The border points to the local parameters, so it must be used up before this method returns.
  border.start = &params[0];
  border.end = &params[1];
  border.startVertex = vertices[0];
  border.endVertex = vertices[1];
  border.pcurve = solution.GetReference(0);
  CreateBorder(body, GetSoftwareConfiguration(), track, border);
  return track;
}

// The base class cuts the track; here the types of some pieces are then changed, while cutCells
// stays as it is. This concerns only a vertex as guide, with points to connect and at least three
// pieces. The last two arguments are not used and go on as null.
void VyrParallelNuplet::CutEdgeWithFace(VyrEdge* track, VyrCurve* curve, VyrFace* face, VyrListPtrVyrCell& cutCells,
                                        VyrRawCollint& solTypes, VyrLoop* loop, VyrListPtrVyrCell*, unsigned char*) {
  VyrTopRibNuplet::CutEdgeWithFace(track, curve, face, cutCells, solTypes, loop, nullptr, nullptr);
  if (GetSupp(kGuide)->GetDimension() != 0 || !pointsForConnect_ || cutCells.Size() < 3) return;
  const VyrParallelMacroTool& macroTool = *GetMacroTool()->GetAsParallelMacroTool();
  VyrFace* const startFace = macroTool.GetFirstStartingFace();
  if (!startFace) return;
  double start[2], end[2];
  const double resolution = GetFactory()->GetResolution();
  // Start and end agree in both surface coordinates: the corner is closed, so no piece is surplus.
  const bool isClosed = macroTool.GetStartingPoint(startFace, start) && macroTool.GetEndingPoint(startFace, end) &&
                        std::abs(start[0] - end[0]) < resolution && std::abs(start[1] - end[1]) < resolution;
  if (isClosed) return;
  // A corner goes as far as the face, from its start or from where it comes in: what comes back on it is another arc.
  const int count = solTypes.Size();
  const auto isOut = [&](int i) { return solTypes[i] == VyrTopRibSupport::kOutside; };
  // First guess: the first piece that is not outside. If all are outside, this stops at the last
  // one and the walks below keep nothing.
  int kept = 1;
  while (kept < count && isOut(kept)) ++kept;
  // If the corner has a starting point on this face, the nearest piece that is not outside
  // replaces the first guess.
  if (macroTool.GetStartingPoint(face, start)) {
    const VyrSurface* const surface = face->GetSurface();
    const VyrMathPoint place = surface->EvalPoint({start[0], start[1], surface});
    double least = VyrMathInfinite;
    for (int i = 1; i <= count; ++i) {
      const auto* const piece = VyrAs<VyrEdge>(cutCells[i]);
      if (!piece || isOut(i)) continue;
      const double distance = VyrGetDistanceFrom(*piece, place);
      if (distance < least) kept = i, least = distance;
    }
  }
  // A whole circle begins anywhere: it goes on there.
  const VyrCrvLimits whole = curve->GetLimits();
  const bool isRing = curve->EvalPoint(whole.GetLow()).DistanceTo(curve->EvalPoint(whole.GetHigh())) < resolution;
  std::vector<bool> isKept(count + 1);
  // Two walks from the chosen piece, forwards and backwards, each up to the first outside piece.
  // With four pieces, step 1 leads from 1 to 2 and step 3 from 1 to 4. That last jump passes the
  // seam of the curve and is allowed only on a ring. Meeting a piece already kept ends the walk,
  // so a full ring does not loop forever.
  for (const int step : {1, count - 1}) {
    for (int i = kept; !isOut(i);) {
      isKept[i] = true;
      const int next = (i - 1 + step) % count + 1;
      if (isKept[next] || (!isRing && std::abs(next - i) > 1)) break;
      i = next;
    }
  }
  // A piece that is not kept and has an odd type gets the next even one, such as 2 for 1; even
  // types stay.
  for (int i = 1; i <= count; ++i) {
    if (!isKept[i] && solTypes[i] % 2 != 0) ++solTypes[i];
  }
}

// Finds the cell of an edge support that the vertex touches on the given side; faces are left to
// the base class. Null means no contact there, or that the place of the vertex could not be found.
VyrCell* VyrParallelNuplet::SupportBrdrContact(int side, VyrTopRibSupport* support, VyrVertex* vertex,
                                               VyrCell** upperLinkCell, int i) {
  if (VyrIsMissing({support, support ? support->GetSuppCell() : nullptr})) return nullptr;
  if (support->GetDimension() == 2) {
    return VyrTopRibNuplet::SupportBrdrContact(side, support, vertex, upperLinkCell, i);
  }
  auto* const edge = VyrAs<VyrEdge>(support->GetSuppCell());
  if (!edge || !vertex) return nullptr;
  short inWire = 1;
  GetMacroTool()->GetSupportDomain(kGuide)->GetPosition(edge, &inWire);
  // The side is counted along the wire, so an edge that lies reversed in it swaps its ends: side 1
  // with inWire -1 gives the start vertex.
  const bool isAtStart = side * inWire == -1;
  VyrVertex *const here = isAtStart ? edge->GetStartVertex() : edge->GetEndVertex(), *const there =
                                                                                         isAtStart
                                                                                             ? edge->GetEndVertex()
                                                                                             : edge->GetStartVertex();

  VyrParallelGeoNuplet* const solution = AsParallel(ReadGeoNuplet());
  // For a coupled solution the vertex of the rolling support is located on the rolling track,
  // otherwise on the guide's track.
  const bool isCoupled = i == kRolling && solution && solution->IsCoupled();
  const VyrCell* const track = GetTrack(isCoupled ? kRolling : kGuide);
  if (!track) return nullptr;
  const auto* const trackEdge = VyrAs<const VyrEdge>(track);
  const VyrEdgeCurve *const curve = edge->GetCurve(), *const on = trackEdge ? trackEdge->GetCurve() : curve;
  VyrCrvParam at;
  if (VyrIsMissing({on, curve}) || !GetPlaceOn(*vertex, on, at)) return nullptr;
  // The place was found on the track's curve and must be brought to the curve of the support edge
  // before it can be compared with its ends.
  at = ConvertTrackParam(at, on, curve);
  const auto isAt = [&](const VyrVertex* end) {
    VyrCrvParam endParam;
    return end && GetPlaceOn(*end, curve, endParam) && curve->CompareParams(at, endParam) == 0;
  };
  if (!at.IsUnset() && isAt(here)) return here;
  // Without coupling only the end on the asked side counts. A coupled track may also touch the
  // opposite end, and failing both, the edge itself is the contact.
  if (!isCoupled) return nullptr;
  return !at.IsUnset() && isAt(there) ? there : static_cast<VyrCell*>(edge);
}
