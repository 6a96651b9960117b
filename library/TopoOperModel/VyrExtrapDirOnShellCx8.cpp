#include "VyrExtrapDirOnShellCx8.h"

#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCurvePart.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrExtrapolOpWireOnShell.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrLayDownOperator.h"
#include "VyrLine.h"
#include "VyrScratch.h"
#include "VyrSearchPointOnFaces.h"
#include "VyrSurParam.h"
#include "VyrSurface.h"
#include "VyrTopCheckType.h"
#include "VyrVertex.h"
#include "VyrWire.h"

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
  VyrMathVector way;
  if (!FindWay(way)) return 0;
  const VyrMathPoint start = VyrCellsOf<VyrVertex>(pointBody_)[1]->GetMathPoint();
  const VyrMathVector step = way * (10 * GetFactory()->GetResolution());
  // On the border of the shell there may be nothing behind the point.
  VyrBody* const behind = LaySegment(start, start - step);
  const VyrScratch<VyrBody> segment(GetFactory(), behind ? behind : LaySegment(start + step, start));
  if (!segment.Get()) throw VyrTopOpInError(46, "TopOpInParallelExtrapolation");
  const VyrMathPoint from = behind ? start : start + step;

  auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
  VyrTopData data(GetSoftwareConfiguration(), journal.get());
  const std::unique_ptr<VyrExtrapolOpWireOnShell> extrapolation(
      VyrCreateExtrapolOpWireOnShell(GetFactory(), &data, segment.Get(), shellBody_));
  VyrVertex* ends[2];
  segment.Get()->GetDomain(1)->GetExtremities(ends[0], ends[1]);
  const bool isFirst = ends[0]->GetMathPoint().DistanceTo(from) < ends[1]->GetMathPoint().DistanceTo(from);
  extrapolation->Append(ends[isFirst ? 0 : 1], length_);
  extrapolation->SetNoSelfIntersectionCheck();
  extrapolation->SetFreezeMode(0);
  extrapolation->Run();
  const VyrScratch<VyrBody> extended(GetFactory(), extrapolation->GetResult());
  VyrWire* const wire = FindWireTo(from, extended.Get());
  for (int i = 1; !behind && i <= extended.Get()->GetDomain(1)->GetNbCells(); ++i) {
    short orientation = 1;
    VyrCell* const edge = extended.Get()->GetDomain(1)->GetCell(i, &orientation);
    wire->AddCell(edge, orientation);
  }
  resultBody_ = GetFactory()->CreateBody();
  resultBody_->AddDomain(wire);
  journal_ = std::move(journal);
  return 0;
}

bool VyrExtrapDirOnShellCx8::FindWay(VyrMathVector& way) const {
  VyrTopData data(GetSoftwareConfiguration());
  const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(shellBody_);
  VyrSurParam at;
  VyrCrvParam onEdge;
  VyrEdge* edge = nullptr;
  int found = 0;
  VyrSearchPointOnFaces(GetFactory(), &data, &faces, VyrCellsOf<VyrVertex>(pointBody_)[1], at, found, onEdge, edge,
                        nullptr);
  if (found < 1 || found > faces.Size()) return VyrKronull(), false;
  // From an edge it leads along the face that has more of it.
  VyrListPtrVyrCell around{faces[found]};
  if (edge) edge->GetBoundedCells(shellBody_, around);
  const VyrMathPoint point = VyrCellsOf<VyrVertex>(pointBody_)[1]->GetMathPoint();
  way = {};
  for (VyrCell* const cell : around) {
    const auto* const face = static_cast<const VyrFace*>(cell);
    VyrMathVector normal, seen = direction_;
    if (face != faces[found] && !face->GetSurface()->GetParam(point, at)) continue;
    if (face->EvalNormal(at, normal)) seen = seen - normal * (seen * normal);
    if (seen.Norm() > way.Norm()) way = seen;
  }
  if (!(way.Norm() > 1e-9 * direction_.Norm())) throw VyrTopOpInError(46, "TopOpInParallelExtrapolation");
  way.Normalize();
  return true;
}

VyrBody* VyrExtrapDirOnShellCx8::LaySegment(const VyrMathPoint& from, const VyrMathPoint& to) const {
  VyrScratch<VyrBody> segment(GetFactory(), GetFactory()->CreateBody());
  VyrLine* const line = GetFactory()->CreateLine(from, to);
  VyrWire* const wire = segment.Get()->CreateWire();
  wire->AddCell(VyrMakeEdge(segment.Get(), {line, line->GetLimits()}, segment.Get()->CreateVertex(),
                            segment.Get()->CreateVertex()));
  segment.Get()->AddDomain(wire);
  VyrTopData data(GetSoftwareConfiguration());
  const std::unique_ptr<VyrLayDownOperator> laying(VyrCreateTopLayDown(GetFactory(), &data, segment.Get(), shellBody_));
  laying->Run();
  VyrBody* const laid = laying->GetResult();
  if (laid == segment.Get()) return segment.Keep();
  if (laid && laid->GetNbDomains() == 1 && laid->GetDomain(1)->GetDimension() == 1) return laid;
  if (laid) GetFactory()->Remove(laid);
  return nullptr;
}

VyrWire* VyrExtrapDirOnShellCx8::FindWireTo(const VyrMathPoint& point, const VyrBody* extended) {
  const double resolution = extended->GetTolerance().GetResolution();
  VyrWire* found = nullptr;
  for (int i = 1; i <= extended->GetNbDomains(); ++i) {
    VyrVertex* ends[2];
    extended->GetDomain(i)->GetExtremities(ends[0], ends[1]);
    if (!ends[0] || !ends[1] || ends[1]->GetMathPoint().DistanceTo(point) >= resolution ||
        ends[0]->GetMathPoint().DistanceTo(point) < resolution) {
      continue;
    }
    if (found) throw VyrTopOpInError(46, "TopOpInParallelExtrapolation");
    found = static_cast<VyrWire*>(extended->GetDomain(i));
  }
  if (!found) throw VyrTopOpInError(46, "TopOpInParallelExtrapolation");
  return found;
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
