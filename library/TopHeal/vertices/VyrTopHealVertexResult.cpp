// Target points that a vertex finds by itself, and its place in the result.
#include <algorithm>

#include "VyrBody.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroVersionLevels.h"
#include "VyrMacroPoint.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrSurface.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopData.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealSmoothSector.h"
#include "VyrTopHealStateText.h"
#include "VyrTopHealVertex.h"
#include "VyrTopOpDump.h"

void VyrTopHealVertex::RunGuarded(void (VyrTopHealVertex::*step)()) {
  if (run_.errorDiagnosisLevel == 0) return (this->*step)();
  try {
    (this->*step)();
  } catch (const VyrError&) {
    VyrTopHealContainer* const container = VyrGetHealContainer(this);
    container->AddUnsolvedCell(GetVertex());
    // From the other states there is no way to this one.
    if (IsScar() || IsFree() || IsSimplified()) container->Change(this, VyrTopHealUnsolved);
    if (run_.errorDiagnosisLevel != 2 && run_.errorDiagnosisLevel != 3) throw;
  }
}

void VyrTopHealVertex::ComputeIsoparamCurves() {
  RunGuarded(&VyrTopHealVertex::ComputeIsoparamTarget);
}

void VyrTopHealVertex::ComputeGuides() {
  RunGuarded(&VyrTopHealVertex::ComputeGuidesByCase);
}

// ---- Target points

void VyrTopHealVertex::ComputeTargetForSmoothCase() {
  if (!IsOrdered() || !IsLocallyFullSmooth() || smoothSectors_.Size() != 1) ThrowBadTopology();
  ComputeSmoothTargetPoint();
}

void VyrTopHealVertex::ComputeSmoothTargetPoint() {
  VyrMathPoint mean;
  GetAveragePoint(mean);
  const VyrListPtrVyrTopHealEdge edges = GetHealEdges();
  VyrListPtrVyrTopHealEdge frozen;
  for (VyrTopHealEdge* const edge : edges) {
    if (edge->IsFrozen()) frozen.Append(edge);
  }
  const VyrListPtrVyrTopHealEdge& candidates = frozen.Size() >= 2 ? frozen : edges;
  if (candidates.Size() == 0) return;
  VyrMathVector sum;
  for (VyrTopHealEdge* const edge : candidates) {
    VyrMathPoint point;
    edge->ComputePointInNormalPlane(mean, this, point);
    sum += point - VyrMathO;
  }
  VyrMathPoint target = VyrMathO + sum / candidates.Size();
  if (frozen.Size() == 1 && edges.Size() > 1) {
    VyrMathPoint onEdge;
    frozen[1]->ComputeDistanceAtEnd(target, onEdge, IsAtLevel(VyrKroVersionLevel_TopHeal_R23SP1) ? this : nullptr);
    target = onEdge;
  }
  if (frozen.Size() == 0 && smoothSectors_.Size() == 1) {
    target = VyrCastToHealSmoothSector(smoothSectors_[1])->FindPole().value_or(target);
  }
  targetPoint_ = target;
}

bool VyrTopHealVertex::ComputeTargetFromGuides() {
  if (targetPoint_) ThrowBadTopology();
  VyrMathVector sum;
  int count = 0;
  for (VyrTopHealEdge* const edge : GetHealEdges()) {
    VyrMathPoint point;
    if (!GetGuidePoint(edge, point)) continue;
    sum += point - VyrMathO;
    ++count;
  }
  if (count) targetPoint_ = VyrMathO + sum / count;
  return count != 0;
}

void VyrTopHealVertex::ComputeIsoparamTarget() {
  if (targetPoint_) return;
  if (!IsComplete()) ThrowBadTopology();
  std::vector<VyrMathPoint> points;
  for (int i = 1; i <= faces_.Size() && !surParamsOnFaces_.empty(); ++i) {
    for (int k = 0; k < 2; ++k) {
      const std::optional<VyrSurParam>& param = surParamsOnFaces_[2 * (i - 1) + k];
      if (param) points.push_back(faces_[i]->GetSurface()->EvalPoint(*param));
    }
  }
  if (points.empty()) return;
  VyrMathVector sum;
  for (const VyrMathPoint& point : points) {
    if (point.DistanceTo(points[0]) > 10 * run_.resolution) return;
    sum += point - VyrMathO;
  }
  SetComputedTargetPoint(VyrMathO + sum / static_cast<double>(points.size()));
  targetIsFromSurParams_ = true;
}

int VyrTopHealVertex::ExtrapolateEdgeToVertex(VyrTopHealEdge* edge, const double* length) {
  const double wanted = length ? *length : run_.resolution;
  if (VyrIsMissing({edge}) || wanted < 0.9 * run_.resolution || edge->IsCanonicalTangent()) return 0;
  const bool isIsoparametric = edge->IsIsoparametric(), isLaidDown = edge->HasLaydownCurve();
  if (isIsoparametric) edge->SwitchIsoparToResCurve();
  if (!isIsoparametric && isLaidDown) edge->SwitchLaydownToResCurve();
  const int result = edge->Extrapolate(this, 1, &wanted);
  if (isIsoparametric) edge->SwitchResCurveToIsopar();
  if (!isIsoparametric && isLaidDown) edge->DropResCurve();
  return result;
}

// ---- Healed macro point

void VyrTopHealVertex::GenerateHealedMacroPoint() {
  if (IsSimplified() || IsVanished() || IsUnsolved()) return;
  if (run_.errorDiagnosisLevel == 3) {
    if (!answers_.allAreUnsolved) {
      const VyrListPtrVyrTopHealEdge edges = GetHealEdges();
      answers_.allAreUnsolved =
          std::all_of(edges.begin(), edges.end(), [](const VyrTopHealEdge* edge) { return edge->IsUnsolved(); });
    }
    if (*answers_.allAreUnsolved) return;
  }
  BuildHealedMacroPoint();
}

void VyrTopHealVertex::FreeUnusedGeom() {
  if (!HasNewMacroPoint() || healedMacroPoint_->IsUsed() || healedMacroPoint_->IsDeleted()) return;
  GetContainer()->GetFactory()->Remove(std::exchange(healedMacroPoint_, nullptr));
}

void VyrTopHealVertex::BuildHealedMacroPoint() {
  if (healedMacroPoint_) return VyrKronull();
  if (!IsComplete()) {
    const VyrTopHealState before = std::exchange(stateForCreation_, VyrTopHealNtrl);
    if (!run_.flexibleMode) SetShellConflict(true);  // where shells touch all edges stay
    Complete();
    stateForCreation_ = before;
  }
  bool isChanged = false;
  VyrListPtrVyrPoint points;
  for (VyrTopHealEdge* const edge : GetHealEdges()) {
    if (edge->IsVanished() || edge->IsUnsolved()) {
      isChanged = true;
      continue;
    }
    VyrPointOnEdgeCurve* point = nullptr;
    if (edge->GetEndPoecState(this, point)) {
      isChanged = true;
    } else {
      point = edge->GetPoecAtVertex(this);
    }
    if (!VyrIsMissing({point})) points.AppendIfAbsent(point);
  }
  if (!isChanged) return;
  if (points.Size() == 0) ThrowBadTopology();
  if (!run_.flexibleMode) {
    for (VyrPoint* const point : FindLyingOnPoints()) {
      if (!GetVertex()->HasPoint(point)) ThrowBadTopology();
      points.AppendIfAbsent(point);
    }
  }
  healedMacroPoint_ = GetContainer()->GetFactory()->CreateMacroPoint(points);
}

VyrListPtrVyrPoint VyrTopHealVertex::FindLyingOnPoints() {
  VyrTopData data(GetSoftwareConfiguration());
  const bool isLinked = IsAtLevel(VyrKroVersionLevel_TopHeal_R29SP2_ChkLinks);
  VyrTopBooleanOperator operation(GetContainer()->GetFactory(), isLinked ? &data : nullptr,
                                  isLinked ? GetBody() : nullptr);
  VyrListPtrVyrPoint points;
  operation.RetrieveLyingOnOrCuttingPoint(GetVertex(), points);
  return points;
}

// ---- Result body

void VyrTopHealVertex::UpdateModel(VyrSmartBodyDuplicator* duplicator) {
  if (resultVertex_) return VyrKronull();
  if (!VyrIsMissing({duplicator})) resultVertex_ = static_cast<VyrVertex*>(duplicator->GetImage(GetVertex()));
}

void VyrTopHealVertex::SwitchToHealedMacroPoint() {
  if (HasNewMacroPoint() && !VyrIsMissing({resultVertex_})) resultVertex_->SetPoint(healedMacroPoint_);
}

void VyrTopHealVertex::SwitchToHealedPoecs() {
  if (!HasNewMacroPoint() || VyrIsMissing({resultVertex_})) return;
  for (VyrTopHealEdge* const edge : GetHealEdges()) {
    VyrPointOnEdgeCurve* point = nullptr;
    short side = 0;
    if (edge->IsVanished() || edge->IsUnsolved() || !edge->GetEndPoecState(this, point, &side)) continue;
    if (side != 1 && side != -1) {
      VyrKronull();
      continue;
    }
    resultVertex_->SetPointOnEdge(edge->GetResultEdge(), point, side);
    edge->SetEndStatus(this, point);
  }
  resultVertex_->SetPoint(healedMacroPoint_);
}

void VyrTopHealVertex::UpdateInputPoecs() {
  if (!AllEdgesHaveInputPoec()) return;
  for (VyrTopHealEdge* const edge : GetHealEdges()) edge->UpdateInputPoec(this);
}

void VyrTopHealVertex::TouchIfModified() {
  if (!IsSimplified() && !IsVanished() && !HasNewMacroPoint()) return;
  VyrBody* const body = GetBody();
  if (!VyrIsMissing({GetVertex(), body}) && !GetVertex()->IsTouched(body)) GetVertex()->Touch(body);
}

// ---- Output

void VyrTopHealVertex::Dump() {
  VyrTopOpVertex::Dump();
  VyrTopOpDump out(dumpLevel_, GetDumpStream());
  if (!out) return;
  out << "\n                                               -- HealVertex --";
  if (!out.IsFile()) {
    if (gaps_.isComplete) out << "\n  Gap calcule        : " << gaps_.present;
    out << "\n  CellType           : " << VyrTopHealGetStateText(cellType_)
        << "\n  _TargetIsComputed  : " << VyrGetFlagText(targetPoint_.has_value());
    return;
  }
  out << "\n  _GapIsComputed           : " << VyrGetFlagText(gaps_.isComplete);
  if (gaps_.isComplete) {
    out << "\n  _Gap                     : " << gaps_.present << "\n  _NbEdgForGapCompute      : " << gaps_.nbEdges;
  }
  out << "\n  _Type                    : " << VyrTopHealGetStateText(cellType_)
      << "\n  _TargetIsComputed        : " << VyrGetFlagText(targetPoint_.has_value());
  if (targetPoint_) {
    out << "\n  _NbEdgForGapCompute      : " << gaps_.nbEdges
        << "\n  _TargetPoint.x           = " << targetPoint_->GetX()
        << "\n  _TargetPoint.y           = " << targetPoint_->GetY()
        << "\n  _TargetPoint.z           = " << targetPoint_->GetZ();
  }
  const auto name = [](const VyrGeometry* object, const VyrGeometry* input, const char* inputName) {
    return !object ? std::string("NULL") : object == input ? inputName : std::to_string(object->GetTag());
  };
  out << "\n  _HVertex                 = " << name(resultVertex_, GetVertex(), "_Vertex").c_str()
      << "\n  _HMacroPoint             = " << name(healedMacroPoint_, GetPoint(), "_MacroPoint").c_str()
      << "\n  _TypeForObjCreation      : " << VyrTopHealGetStateText(stateForCreation_);
}
