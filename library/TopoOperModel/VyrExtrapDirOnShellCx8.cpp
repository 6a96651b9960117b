/*
 * Lays a curve from a point along a shell in a given direction. FindWays turns the direction into
 * starting ways on the faces around the point, and Run hands these with the length to a wire
 * extrapolation operator. The new body and its journal wait in members until GetResult passes them
 * on. From then on the body is no longer removed by Forget, which Run calls first.
 */
#include "VyrExtrapDirOnShellCx8.h"

#include <algorithm>

#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCrvParam.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrExtrapolOpWireOnShell.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrSearchPointOnFaces.h"
#include "VyrShell.h"
#include "VyrSurParam.h"
#include "VyrSurface.h"
#include "VyrTopCheckType.h"
#include "VyrVertex.h"
#include "VyrWithReason.h"

VyrExtrapDirOnShell* VyrCreateExtrapDirOnShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* pointBody,
                                               const VyrMathVector* direction, VyrBody* shellBody) {
  VyrTopCheckType::IsBodyOneDimensionValid(shellBody, 2, 2, 1);
  VyrTopCheckType::IsBodyOneDimensionValid(pointBody, 0, 0, 1);
  if (VyrIsMissing({factory, topData, direction})) return nullptr;
  // A journal is taken by GetResult, so topData that already carries one yields no operator.
  if (topData->GetJournal()) return VyrKronull(), nullptr;
  return new VyrExtrapDirOnShellCx8(factory, topData, shellBody, pointBody, *direction);
}

VyrExtrapDirOnShellCx8::VyrExtrapDirOnShellCx8(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shellBody,
                                               VyrBody* pointBody, const VyrMathVector& direction)
    : VyrExtrapDirOnShell(factory, topData), shellBody_(shellBody), direction_(direction), pointBody_(pointBody) {}

// A body that was not fetched is removed from the factory. After GetResult it belongs to the
// caller, and just the pointer is dropped.
void VyrExtrapDirOnShellCx8::Forget() {
  if (resultBody_ && !resultIsHandedOver_) GetFactory()->Remove(resultBody_);
  resultBody_ = nullptr;
  journal_ = {};
  resultIsHandedOver_ = false;
}

int VyrExtrapDirOnShellCx8::Run() {
  Forget();
  // With no way found the return value is still 0; the caller notices it by a null result.
  const std::vector<VyrUnfoldedWay> ways = FindWays();
  if (ways.empty()) return 0;
  auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
  VyrTopData data(GetSoftwareConfiguration(), journal.get());
  const std::unique_ptr<VyrExtrapolOpWireOnShell> extrapolation(
      VyrCreateExtrapolOpWireOnShell(GetFactory(), &data, pointBody_, shellBody_));
  extrapolation->SetWays(ways, length_);
  extrapolation->SetNoSelfIntersectionCheck();
  // The body stays unfrozen here, since GetResult applies this operator's own freeze mode at the
  // first hand-over.
  extrapolation->SetFreezeMode(0);
  extrapolation->Run();
  resultBody_ = extrapolation->GetResult();
  if (!resultBody_) {
    const bool isEndless = shellBody_->GetDomain(1)->IsClosed() && !(length_ > 0);
    throw VyrWithReason(VyrTopOpInError(46, "TopOpInParallelExtrapolation"),
                        isEndless ? "a closed shell has no border: set a length" : "the wire leaves the shell at once");
  }
  // Stored last, so a run that throws leaves no journal behind.
  journal_ = std::move(journal);
  return 0;
}

namespace {

// Compares points in space, not parameters, and skips an end that is null or has no place on the
// edge.
VyrVertex* FindEndAt(const VyrEdge& edge, const VyrCrvParam& place, double resolution) {
  VyrVertex* ends[2];
  edge.GetVertices(ends[0], ends[1]);
  const VyrEdgeCurve& curve = *edge.GetCurve();
  for (VyrVertex* const end : ends) {
    VyrCrvParam there;
    const bool isThere = end && end->GetParamOnEdge(&edge, there) &&
                         curve.EvalPoint(there).DistanceTo(curve.EvalPoint(place)) < resolution;
    if (isThere) return end;
  }
  return nullptr;
}

// The first face, and those that meet it at the edge, or at the corner when there is one.
VyrListPtrVyrCell FindFacesAround(VyrBody* shell, VyrFace* first, VyrEdge* edge, const VyrVertex* corner) {
  VyrListPtrVyrCell faces{first}, edges;
  // Edges are gathered first, then the faces they bound. With an edge alone these are the faces
  // along it; a corner adds the edges that end there. Neighbouring edges share faces, hence the
  // duplicates.
  if (edge) edges.Append(edge);
  if (corner) corner->GetBoundedCells(shell, edges);
  for (const VyrCell* const border : edges) border->GetBoundedCells(shell, faces);
  faces.RemoveDuplicates();
  return faces;
}

// A direction leads along the faces that have most of it.
void KeepLongest(std::vector<VyrUnfoldedWay>& ways, double whole) {
  constexpr double kLeastPart = 1e-9, kAsLong = 1 - 1e-6;
  double longest = 0;
  for (const VyrUnfoldedWay& way : ways) longest = std::max(longest, way.direction.Norm());
  // Written as a negation so that an empty list or a zero direction throws too. For a direction of
  // length 10, projections of 10 and 7 leave the first, as the limit is 9.99999.
  if (!(longest > kLeastPart * whole))
    throw VyrWithReason(VyrTopOpInError(46, "TopOpInParallelExtrapolation"),
                        "the direction stands square on the shell");
  std::erase_if(ways, [&](const VyrUnfoldedWay& way) { return way.direction.Norm() < kAsLong * longest; });
}

// Where a way goes on that leaves its face at once; none where it cannot.
std::vector<VyrUnfoldedWay> FindWaysBeyond(VyrBody* shell, const VyrUnfoldedWay& way, const VyrEdge* edge,
                                           const VyrVertex* start, VyrVertex* corner, VyrTopData& data) {
  std::vector<VyrUnfoldedWay> beyond;
  // An error ends the search for this way only; what was found before it is kept.
  try {
    if (corner) return VyrUnfoldAround(corner, static_cast<VyrShell*>(shell->GetDomain(1)), way, &data);
    VyrListPtrVyrCell faces;
    edge->GetBoundedCells(shell, faces);
    for (VyrCell* const face : faces) {
      if (face != way.face) beyond.push_back(VyrUnfoldOverEdge(way, static_cast<VyrFace*>(face), edge, start));
    }
  } catch (const VyrError&) {
    // The faces do not meet there.
  }
  return beyond;
}

}  // namespace

std::vector<VyrUnfoldedWay> VyrExtrapDirOnShellCx8::FindWays() const {
  VyrTopData data(GetSoftwareConfiguration());
  VyrVertex* const start = VyrCellsOf<VyrVertex>(pointBody_)[1];
  const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(shellBody_);
  VyrSurParam at;
  VyrCrvParam onEdge;
  VyrEdge* edge = nullptr;
  int found = 0;
  VyrSearchPointOnFaces(GetFactory(), &data, &faces, start, at, found, onEdge, edge, nullptr);
  // The number of the face counts from 1. Outside the list, the point is not on the shell.
  if (found < 1 || found > faces.Size()) return VyrKronull(), std::vector<VyrUnfoldedWay>();
  VyrVertex* const corner = edge ? FindEndAt(*edge, onEdge, GetFactory()->GetResolution()) : nullptr;
  std::vector<VyrUnfoldedWay> ways;
  for (VyrCell* const cell : FindFacesAround(shellBody_, faces[found], edge, corner)) {
    auto* const face = static_cast<VyrFace*>(cell);
    VyrMathVector normal;
    // The search left the parameters for the face that it found; a neighbour needs its own, and is
    // passed over if it has none for the point.
    if (face != faces[found] && !face->GetSurface()->GetParam(start->GetMathPoint(), at)) continue;
    // Takes away the part along the normal: direction (1, 0, 1) with normal (0, 0, 1) leaves (1,
    // 0, 0).
    if (face->EvalNormal(at, normal)) ways.push_back({face, at, direction_ - normal * (direction_ * normal)});
  }
  KeepLongest(ways, direction_.Norm());
  if (!edge) return ways;
  // A copy, because the loop appends to the list it would otherwise walk. The ways added are not
  // unfolded again.
  const std::vector<VyrUnfoldedWay> leaving = ways;
  for (const VyrUnfoldedWay& way : leaving) {
    const std::vector<VyrUnfoldedWay> beyond = FindWaysBeyond(shellBody_, way, edge, start, corner, data);
    ways.insert(ways.end(), beyond.begin(), beyond.end());
  }
  return ways;
}

// The first call freezes the body if asked to. The journal is moved out, so a later call has no
// entries left to insert.
VyrBody* VyrExtrapDirOnShellCx8::GetResult(VyrKroJournalList* journal) {
  const bool isFirst = !std::exchange(resultIsHandedOver_, true);
  if (!resultBody_) return nullptr;
  if (isFirst && GetFreezeMode() == 1) resultBody_->Freeze(this);
  if (journal && journal_) journal->InsertJournal(std::exchange(journal_, {}).get());
  return resultBody_;
}

// Yields null and leaves the hand-over flag alone; the body comes from the overload that takes a
// journal.
VyrBody* VyrExtrapDirOnShellCx8::GetResult() {
  return VyrKronull(), nullptr;
}
