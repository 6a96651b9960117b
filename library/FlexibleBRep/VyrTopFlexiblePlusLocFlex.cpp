#include <memory>

#include "FlexiblePlusSupport.h"
#include "TopologicalBasic.h"
#include "VyrBody.h"
#include "VyrCreateFlexibleOperators.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGMBaseInfra.h"
#include "VyrGeoFactory.h"
#include "VyrKroDiagnosis.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrTopData.h"
#include "VyrTopFlexibleBRep.h"
#include "VyrTopFlexibleBRepImp.h"
#include "VyrTopFlexiblePlusLoc.h"
#include "VyrVertex.h"

// Hands the images and all that was given to the flexible B-rep operator, which makes the topology follow.

namespace {
constexpr short kFollowsFaces = 0, kFixed = 2;
constexpr const char* kFlexibleFailure = "TopOpInFlexible_ERR_8721";

VyrPointOnEdgeCurve* GetStartPoint(const VyrEdge* edge) {
  return edge->GetStartVertex()->GetPointOnEdge(edge, 1);
}
VyrPointOnEdgeCurve* GetEndPoint(const VyrEdge* edge) {
  return edge->GetEndVertex()->GetPointOnEdge(edge, -1);
}
}  // namespace

void VyrTopFlexiblePlusLoc::CreateFlexibleOperator() {
  flexJournal_ = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(configuration_));
  VyrTopData data(configuration_, flexJournal_.get());
  flexOperator_.reset(VyrCreateFlexibleBRepOperator(factory_, &data, body_));
  if (!flexOperator_) throw VyrTopOpInError(1);
  flexOperator_->SetFreezeOff();
}

void VyrTopFlexiblePlusLoc::Flex() {
  CreateFlexibleOperator();
  VyrTopFlexibleBRepImp& flexible = *flexOperator_->GetImplementation();
  flexible.SetIsoParametricLevel(1);
  for (VyrEdge* const edge : freeMovingEdges_) flexible.SetEdgeMoveOnly(edge);
  GiveFaceSets(flexible);
  GiveMovedEdges(flexible);
  GiveCurveReplacements(flexible);
  if (options_.levelCRT == -1) flexible.SetSimplifEdgeMode(true);
  GivePoints(flexible);
  for (const VyrTopHealNewSurface& given : given_.newSurfaces) {
    const short orientation = static_cast<short>(given.orientation);
    flexible.SetNewSurface(given.face, given.surface, &*given.limits, &orientation);
  }
  for (VyrEdge* const edge : given_.tangentEdges) flexible.SetCanonicalTangentEdgeFixed(edge);
  GiveOptions(flexible);
  RunFlexibleOperator();
}

void VyrTopFlexiblePlusLoc::FlexWire() {
  if (newPoints_.empty()) ThrowInvalidInput();
  CreateFlexibleOperator();
  VyrTopFlexibleBRepImp& flexible = *flexOperator_->GetImplementation();
  GiveMovedEdges(flexible);
  for (const VyrFlexibleVertexPoint& given : newPoints_) {
    flexible.SetBorderPoint(given.vertex, given.point, given.mode == 0);
  }
  flexible.SetWireMode();
  GiveOptions(flexible);
  RunFlexibleOperator();
}

void VyrTopFlexiblePlusLoc::GiveFaceSets(VyrTopFlexibleBRepImp& flexible) {
  for (const FaceSet& set : faceSets_) {
    for (int i = 1; i <= set.faces.Size(); ++i) {
      VyrFace* const face = set.faces[i];
      short orientation = 1;
      face->GetSurface(&orientation);
      flexible.SetNewSurface(face, set.surfaces[i], nullptr, &orientation);
      flexible.SetTransfo(face, set.transfo, addedFaces_.Locate(face) ? 1 : 0);
    }
    for (int i = 1; i <= set.edges.Size(); ++i) {
      const VyrEdge* const image = set.edgeImages[i];
      flexible.SetResCurve(set.edges[i], image->GetCurve(), GetStartPoint(image), GetEndPoint(image));
      flexible.SetComputeMode(set.edges[i], kFixed);
    }
  }
}

void VyrTopFlexiblePlusLoc::GiveMovedEdges(VyrTopFlexibleBRepImp& flexible) {
  for (const EdgeSet& set : edgeSets_) {
    if (!set.isActive) continue;
    for (int i = 1; i <= set.edges.Size(); ++i) {
      VyrEdge* const edge = set.edges[i];
      VyrListPtrVyrFace faces;
      if (edgesComeInSets_) TopologicalBasic::GetBnddFaces(edge, body_, faces);
      for (const VyrFace* const face : faces) {
        if (FindFaceSet(face)) ThrowBadTopology();
      }
      flexible.SetResCurve(edge, set.images[i], set.starts[i], set.ends[i]);
      flexible.SetComputeMode(edge, kFollowsFaces);
    }
  }
}

void VyrTopFlexiblePlusLoc::GiveCurveReplacements(VyrTopFlexibleBRepImp& flexible) {
  if (options_.levelCRT >= 0) flexible.SetCRT(options_.levelCRT);
  for (const VyrTopHealResCurve& given : given_.resCurves) {
    flexible.SetResCurve(given.edge, given.curve, given.start, given.end);
  }
  for (int i = 1; i <= borderBlocEdges_.Size(); ++i) {
    const VyrEdge* const image = borderBlocImages_[i];
    VyrCrvParam start, end;
    image->GetEndParams(start, end);
    flexible.SetLaydownEdge(borderBlocEdges_[i], image->GetCurve(), VyrCrvLimits(start, end));
  }
  for (const VyrTopHealLaydown& given : given_.laydowns) flexible.SetLaydownEdge(given.edge, given.curve, given.limits);
  for (VyrFace* const face : given_.vanishingFaces) flexible.Vanish(face);
  for (VyrEdge* const edge : given_.vanishingEdges) flexible.Vanish(edge);
  for (const VyrTopHealAdjFaceChange& change : given_.adjFaceChanges) {
    flexible.ChangeAdjFace(change.edge, change.oldFace, change.newFace);
  }
  for (const VyrTopHealEdgeFold& fold : given_.edgeFolds) {
    flexible.InflateEdgFold(fold.edge, fold.face, fold.edge1, fold.face1, fold.edge2, fold.face2);
  }
  for (const VyrTopHealVertexFold& fold : given_.vertexFolds) {
    flexible.InflateVtxFold(fold.vertex, fold.edge1, fold.face1, fold.edge2, fold.face2);
  }
}

void VyrTopFlexiblePlusLoc::GivePoints(VyrTopFlexibleBRepImp& flexible) {
  for (const VyrTopHealVertexPoint& given : given_.approxPoints) flexible.SetApproxPoint(given.vertex, given.point);
  for (const VyrFlexibleVertexTransfo& moved : vertexTransfos_) {
    flexible.SetTransfoPoint(moved.vertex, moved.transfo * moved.vertex->GetMathPoint());
  }
  for (const VyrFlexibleVertexPoint& given : newPoints_) {
    const VyrMathTransformation* const transfo = given.transfo ? &*given.transfo : nullptr;
    if (options_.levelCRT == -1) {
      flexible.SetBorderPoint(given.vertex, given.point, given.mode == 0, transfo);
    } else {
      if (transfo) ThrowInvalidInput();
      flexible.SetTargetPoint(given.vertex, given.point);
    }
  }
}

void VyrTopFlexiblePlusLoc::GiveOptions(VyrTopFlexibleBRepImp& flexible) {
  flexible.SetInvarMode(invarFacesMode_);
  // Nobody can ask for a check where curves are replaced, and given ones that do not fit show only in the body.
  if (options_.levelCRT != -1) flexible.SetCheckResultMode(2);
  if (options_.checkResultMode != 0) flexible.SetCheckResultMode(3);
  if (options_.gapCreationTolerance > 0) flexible.SetGapCreationTolerance(options_.gapCreationTolerance);
  if (options_.createErrorBody) flexible.SetErrorBodyRequired();
}

void VyrTopFlexiblePlusLoc::RunFlexibleOperator() {
  try {
    outcome_.isFlexed = flexOperator_->Run() == 0;
    if (outcome_.isFlexed) resultBody_ = flexOperator_->GetResult();
    outcome_.isFlexed = resultBody_ != nullptr;
  } catch (const VyrError& error) {
    outcome_.isFlexed = false;
    TranslateFlexError(error);
    flexOperator_.reset();
  }
  RemoveIntermediates();
}

// An input that cannot be followed has one name for callers; where cells are left over they are shown.
void VyrTopFlexiblePlusLoc::TranslateFlexError(const VyrError& error) {
  const bool isInputFault = error.GetIdentifier() == 7505 || error.GetIdentifier() == 7506;
  flexError_ = isInputFault ? std::make_unique<VyrTopOpInError>(kFlexibleFailure) : error.Clone();
  VyrTopFlexibleBRepImp& flexible = *flexOperator_->GetImplementation();
  if (!options_.createErrorBody || !flexible.HealingFailed()) return;
  VyrListPtrVyrCell cells;
  flexible.GetUncomputedCells(cells);
  if (!cells.Size()) return;
  if (!flexError_->IsAKindOf(VyrTopOpInError::kName)) flexError_ = std::make_unique<VyrTopOpInError>(kFlexibleFailure);
  const auto diagnosis = VyrRef<VyrKroDiagnosis>::Adopt(new VyrKroDiagnosis(flexError_->GetMsgId()));
  if (VyrGMBaseInfra::SetLocationToError(configuration_, factory_, diagnosis.get(), cells) == 0) {
    flexError_->SetDiagnosisList({diagnosis.get()});
  }
}
