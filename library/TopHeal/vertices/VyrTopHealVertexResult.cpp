// The place of a vertex in the result.
#include <algorithm>

#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroVersionLevels.h"
#include "VyrMacroPoint.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealStateText.h"
#include "VyrTopHealVertex.h"
#include "VyrTopOpDump.h"

// ---- Healed macro point

void VyrTopHealVertex::GenerateHealedMacroPoint() {
  if (IsSimplified() || IsVanished() || IsUnsolved()) return;
  // At diagnosis level 3 a vertex whose edges are all unsolved is left alone. The answer is worked
  // out once and kept in allAreUnsolved; with no edges std::all_of gives true, so such a vertex is
  // left alone too.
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

// Gives a built macro point back to the factory when nothing uses it and it is not already
// deleted. The member is nulled in the same step, so it does not keep pointing at the removed
// object.
void VyrTopHealVertex::FreeUnusedGeom() {
  if (!HasNewMacroPoint() || healedMacroPoint_->IsUsed() || healedMacroPoint_->IsDeleted()) return;
  GetContainer()->GetFactory()->Remove(std::exchange(healedMacroPoint_, nullptr));
}

void VyrTopHealVertex::BuildHealedMacroPoint() {
  if (healedMacroPoint_) return VyrKronull();
  if (!IsComplete()) {
    // Complete can create neighbouring healing objects, which take their state from
    // stateForCreation_. It is neutral for this one call, then put back for later creations.
    const VyrTopHealState before = std::exchange(stateForCreation_, VyrTopHealNtrl);
    if (!run_.flexibleMode) SetShellConflict(true);  // where shells touch all edges stay
    Complete();
    stateForCreation_ = before;
  }
  // Stays false while the edges keep their present points at this vertex; then no macro point is
  // built and the input one remains in force. One vanished or unsolved edge, or one with a new end
  // point, is enough to need another.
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
    // Edges that share a point add it once: two edges ending in P and one in Q give the list P, Q.
    if (!VyrIsMissing({point})) points.AppendIfAbsent(point);
  }
  if (!isChanged) return;
  // A change with no point left, as when the edges have all vanished, leaves nothing to build
  // from.
  if (points.Size() == 0) ThrowBadTopology();
  if (!run_.flexibleMode) {
    // Points lying on the vertex join the list as well, but each must already belong to the input
    // vertex.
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
  // The image is looked up once; both switch methods below do nothing while it is missing.
  if (resultVertex_) return VyrKronull();
  if (!VyrIsMissing({duplicator})) resultVertex_ = static_cast<VyrVertex*>(duplicator->GetImage(GetVertex()));
}

void VyrTopHealVertex::SwitchToHealedMacroPoint() {
  if (HasNewMacroPoint() && !VyrIsMissing({resultVertex_})) resultVertex_->SetPoint(healedMacroPoint_);
}

// Moves the result vertex onto the healed geometry: first the edge points with their sides, then
// the macro point that gathers them. Edges without a new end point are passed over.
void VyrTopHealVertex::SwitchToHealedPoecs() {
  if (!HasNewMacroPoint() || VyrIsMissing({resultVertex_})) return;
  for (VyrTopHealEdge* const edge : GetHealEdges()) {
    VyrPointOnEdgeCurve* point = nullptr;
    short side = 0;
    if (edge->IsVanished() || edge->IsUnsolved() || !edge->GetEndPoecState(this, point, &side)) continue;
    // side starts at 0, so an edge that leaves it unfilled is caught here along with other bad
    // values.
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
  // All or nothing: if one edge lacks an input point, none is updated.
  if (!AllEdgesHaveInputPoec()) return;
  for (VyrTopHealEdge* const edge : GetHealEdges()) edge->UpdateInputPoec(this);
}

void VyrTopHealVertex::TouchIfModified() {
  if (!IsSimplified() && !IsVanished() && !HasNewMacroPoint()) return;
  VyrBody* const body = GetBody();
  // The IsTouched test keeps a second call from touching the vertex again in the same body.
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
  // Gives NULL for no object, the input member's name when the result is still the input object,
  // and otherwise the tag of the new object.
  const auto name = [](const VyrGeometry* object, const VyrGeometry* input, const char* inputName) {
    return !object ? std::string("NULL") : object == input ? inputName : std::to_string(object->GetTag());
  };
  out << "\n  _HVertex                 = " << name(resultVertex_, GetVertex(), "_Vertex").c_str()
      << "\n  _HMacroPoint             = " << name(healedMacroPoint_, GetPoint(), "_MacroPoint").c_str()
      << "\n  _TypeForObjCreation      : " << VyrTopHealGetStateText(stateForCreation_);
}
