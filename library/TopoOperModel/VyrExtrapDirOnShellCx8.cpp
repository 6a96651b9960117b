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

VyrExtrapDirOnShell* VyrCreateExtrapDirOnShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* pointBody,
                                               const VyrMathVector* direction, VyrBody* shellBody) {
  VyrTopCheckType::IsBodyOneDimensionValid(shellBody, 2, 2, 1);
  VyrTopCheckType::IsBodyOneDimensionValid(pointBody, 0, 0, 1);
  if (VyrIsMissing({factory, topData, direction})) return nullptr;
  if (topData->GetJournal()) return VyrKronull(), nullptr;
  return new VyrExtrapDirOnShellCx8(factory, topData, shellBody, pointBody, *direction);
}

VyrExtrapDirOnShellCx8::VyrExtrapDirOnShellCx8(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shellBody,
                                               VyrBody* pointBody, const VyrMathVector& direction)
    : VyrExtrapDirOnShell(factory, topData), shellBody_(shellBody), direction_(direction), pointBody_(pointBody) {}

void VyrExtrapDirOnShellCx8::Forget() {
  if (resultBody_ && !resultIsHandedOver_) GetFactory()->Remove(resultBody_);
  resultBody_ = nullptr;
  journal_ = {};
  resultIsHandedOver_ = false;
}

int VyrExtrapDirOnShellCx8::Run() {
  Forget();
  const std::vector<VyrUnfoldedWay> ways = FindWays();
  if (ways.empty()) return 0;
  auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
  VyrTopData data(GetSoftwareConfiguration(), journal.get());
  const std::unique_ptr<VyrExtrapolOpWireOnShell> extrapolation(
      VyrCreateExtrapolOpWireOnShell(GetFactory(), &data, pointBody_, shellBody_));
  extrapolation->SetWays(ways, length_);
  extrapolation->SetNoSelfIntersectionCheck();
  extrapolation->SetFreezeMode(0);
  extrapolation->Run();
  resultBody_ = extrapolation->GetResult();
  if (!resultBody_) throw VyrTopOpInError(46, "TopOpInParallelExtrapolation");
  journal_ = std::move(journal);
  return 0;
}

std::vector<VyrUnfoldedWay> VyrExtrapDirOnShellCx8::FindWays() const {
  VyrTopData data(GetSoftwareConfiguration());
  VyrVertex* const start = VyrCellsOf<VyrVertex>(pointBody_)[1];
  const VyrMathPoint point = start->GetMathPoint();
  const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(shellBody_);
  VyrSurParam at;
  VyrCrvParam onEdge;
  VyrEdge* edge = nullptr;
  int found = 0;
  VyrSearchPointOnFaces(GetFactory(), &data, &faces, start, at, found, onEdge, edge, nullptr);
  if (found < 1 || found > faces.Size()) return VyrKronull(), std::vector<VyrUnfoldedWay>();
  VyrVertex* corner = nullptr;
  VyrListPtrVyrCell around{faces[found]}, edges;
  if (edge) {
    VyrVertex* ends[2];
    edge->GetVertices(ends[0], ends[1]);
    const VyrEdgeCurve& curve = *edge->GetCurve();
    for (VyrVertex* const end : ends) {
      VyrCrvParam there;
      const bool isThere = end && end->GetParamOnEdge(edge, there) &&
                           curve.EvalPoint(there).DistanceTo(curve.EvalPoint(onEdge)) < GetFactory()->GetResolution();
      if (isThere) corner = end;
    }
    edges.Append(edge);
    if (corner) corner->GetBoundedCells(shellBody_, edges);
    for (const VyrCell* const border : edges) border->GetBoundedCells(shellBody_, around);
    around.RemoveDuplicates();
  }
  std::vector<VyrUnfoldedWay> ways;
  for (VyrCell* const cell : around) {
    auto* const face = static_cast<VyrFace*>(cell);
    VyrMathVector normal;
    if (face != faces[found] && !face->GetSurface()->GetParam(point, at)) continue;
    if (face->EvalNormal(at, normal)) ways.push_back({face, at, direction_ - normal * (direction_ * normal)});
  }
  // It leads along the face that has most of it.
  double longest = 0;
  for (const VyrUnfoldedWay& way : ways) longest = std::max(longest, way.direction.Norm());
  if (!(longest > 1e-9 * direction_.Norm())) throw VyrTopOpInError(46, "TopOpInParallelExtrapolation");
  std::erase_if(ways, [&](const VyrUnfoldedWay& way) { return way.direction.Norm() < (1 - 1e-6) * longest; });
  // What leaves that face at once goes on in the next one.
  const std::vector<VyrUnfoldedWay> leaving = edge ? ways : std::vector<VyrUnfoldedWay>();
  for (const VyrUnfoldedWay& way : leaving) {
    try {
      if (corner) {
        const auto beyond = VyrUnfoldAround(corner, static_cast<VyrShell*>(shellBody_->GetDomain(1)), way, &data);
        ways.insert(ways.end(), beyond.begin(), beyond.end());
        continue;
      }
      VyrListPtrVyrCell others;
      edge->GetBoundedCells(shellBody_, others);
      for (VyrCell* const other : others) {
        if (other != way.face) ways.push_back(VyrUnfoldOverEdge(way, static_cast<VyrFace*>(other), edge, start));
      }
    } catch (const VyrError&) {
      // there is none
    }
  }
  return ways;
}

VyrBody* VyrExtrapDirOnShellCx8::GetResult(VyrKroJournalList* journal) {
  const bool isFirst = !std::exchange(resultIsHandedOver_, true);
  if (!isFirst || !resultBody_) return resultBody_;
  if (GetFreezeMode() == 1) resultBody_->Freeze(this);
  if (journal && journal_) journal->InsertJournal(journal_.get());
  return resultBody_;
}

VyrBody* VyrExtrapDirOnShellCx8::GetResult() {
  return VyrKronull(), nullptr;
}
