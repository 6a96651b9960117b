/*
 * Turns the collected inputs and the computed images into calls on the flexible B-rep operator,
 * runs it and keeps the body that it returns. Flex and FlexWire each create an operator with a
 * journal of its own, hand over what applies to them and end in RunFlexibleOperator. That method
 * does not pass on a VyrError of the run but leaves the outcome in resultBody_, flexError_ and
 * outcome_.isFlexed, from which FlexAndCheck draws the conclusions. After a success the operator
 * stays alive, because the checks ask it for the new faces.
 */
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
// An edge inside a face set is fixed, as its image is already known; an edge with a motion of its
// own is given its image but still follows the faces.
constexpr short kFollowsFaces = 0, kFixed = 2;
constexpr const char* kFlexibleFailure = "TopOpInFlexible_ERR_8721";

VyrPointOnEdgeCurve* GetStartPoint(const VyrEdge* edge) {
  // On a closed edge the start and the end are one vertex, so only the 1 here and the -1 below
  // tell its two points apart.
  return edge->GetStartVertex()->GetPointOnEdge(edge, 1);
}
VyrPointOnEdgeCurve* GetEndPoint(const VyrEdge* edge) {
  return edge->GetEndVertex()->GetPointOnEdge(edge, -1);
}

// Under the callers' name, with what helps.
std::unique_ptr<VyrError> MakeFailure(const VyrError& cause) {
  auto failure = std::make_unique<VyrTopOpInError>(kFlexibleFailure);
  if (const char* const reason = cause.GetNLSParameter(1)) failure->SetNLSParameters(1, reason);
  return failure;
}

void GiveFaceSets(const VyrFlexiblePass& pass, VyrTopFlexibleBRepImp& flexible) {
  for (const VyrFlexiblePass::FaceSet& set : pass.faceSets) {
    for (int i = 1; i <= set.faces.Size(); ++i) {
      VyrFace* const face = set.faces[i];
      // The orientation of the old surface is read first and given along with the new one, so that
      // the face keeps its side.
      short orientation = 1;
      face->GetSurface(&orientation);
      // The lists run parallel: surfaces[i] belongs to faces[i], and further down edgeImages[i] to
      // edges[i].
      flexible.SetNewSurface(face, set.surfaces[i], nullptr, &orientation);
      flexible.SetTransfo(face, set.transfo, pass.addedFaces.Locate(face) ? 1 : 0);
    }
    for (int i = 1; i <= set.edges.Size(); ++i) {
      const VyrEdge* const image = set.edgeImages[i];
      flexible.SetResCurve(set.edges[i], image->GetCurve(), GetStartPoint(image), GetEndPoint(image));
      flexible.SetComputeMode(set.edges[i], kFixed);
    }
  }
}

void GiveMovedEdges(const VyrFlexiblePass& pass, VyrTopFlexibleBRepImp& flexible) {
  for (const VyrFlexiblePass::EdgeSet& set : pass.edgeSets) {
    if (!set.isActive) continue;
    for (int i = 1; i <= set.edges.Size(); ++i) {
      VyrEdge* const edge = set.edges[i];
      VyrListPtrVyrFace faces;
      TopologicalBasic::GetBnddFaces(edge, pass.body, faces);
      for (const VyrFace* const face : faces) {
        // When edges come in sets, none may border a moved face, or two motions would claim the
        // same edge.
        if (pass.edgesComeInSets && pass.FindFaceSet(face)) ThrowBadTopology();
      }
      flexible.SetResCurve(edge, set.images[i], set.starts[i], set.ends[i]);
      // A border edge of a set that may stay gets no compute mode here, so the operator's own
      // default applies to it.
      if (!set.mayStay || faces.Size() != 1) flexible.SetComputeMode(edge, kFollowsFaces);
    }
  }
}

void GiveCurveReplacements(const VyrFlexiblePass& pass, VyrTopFlexibleBRepImp& flexible) {
  // With level -1 SetCRT is not called at all; Flex, GivePoints and GiveOptions treat that value
  // as a case of its own.
  if (pass.options.levelCRT >= 0) flexible.SetCRT(pass.options.levelCRT);
  for (const VyrTopHealResCurve& given : pass.given.resCurves) {
    flexible.SetResCurve(given.edge, given.curve, given.start, given.end);
  }
  for (int i = 1; i <= pass.borderBlocEdges.Size(); ++i) {
    const VyrEdge* const image = pass.borderBlocImages[i];
    VyrCrvParam start, end;
    // The curve of an image may be longer than the image itself, so the ends of the edge are given
    // as limits.
    image->GetEndParams(start, end);
    flexible.SetLaydownEdge(pass.borderBlocEdges[i], image->GetCurve(), VyrCrvLimits(start, end));
  }
  for (const VyrTopHealLaydown& given : pass.given.laydowns)
    flexible.SetLaydownEdge(given.edge, given.curve, given.limits);
  for (VyrFace* const face : pass.given.vanishingFaces) flexible.Vanish(face);
  for (VyrEdge* const edge : pass.given.vanishingEdges) flexible.Vanish(edge);
  for (const VyrTopHealAdjFaceChange& change : pass.given.adjFaceChanges) {
    flexible.ChangeAdjFace(change.edge, change.oldFace, change.newFace);
  }
  for (const VyrTopHealEdgeFold& fold : pass.given.edgeFolds) {
    flexible.InflateEdgFold(fold.edge, fold.face, fold.edge1, fold.face1, fold.edge2, fold.face2);
  }
  for (const VyrTopHealVertexFold& fold : pass.given.vertexFolds) {
    flexible.InflateVtxFold(fold.vertex, fold.edge1, fold.face1, fold.edge2, fold.face2);
  }
}

void GivePoints(const VyrFlexiblePass& pass, VyrTopFlexibleBRepImp& flexible) {
  for (const VyrTopHealVertexPoint& given : pass.given.approxPoints) flexible.SetApproxPoint(given.vertex, given.point);
  for (const VyrFlexibleVertexTransfo& moved : pass.vertexTransfos) {
    // The operator takes a position, not a motion, so the motion is applied to the present point:
    // a shift by 2 along x turns (1, 0, 0) into (3, 0, 0).
    flexible.SetTransfoPoint(moved.vertex, moved.transfo * moved.vertex->GetMathPoint());
  }
  for (const VyrFlexibleVertexPoint& given : pass.newPoints) {
    const VyrMathTransformation* const transfo = given.transfo ? &*given.transfo : nullptr;
    // At level -1 a new point is a border point and may bring a motion with it. At the other
    // levels it is a plain target, and a motion is refused.
    if (pass.options.levelCRT == -1) {
      flexible.SetBorderPoint(given.vertex, given.point, given.mode == 0, transfo);
    } else {
      if (transfo) ThrowInvalidInput();
      flexible.SetTargetPoint(given.vertex, given.point);
    }
  }
}

void GiveOptions(const VyrFlexiblePass& pass, VyrTopFlexibleBRepImp& flexible) {
  flexible.SetInvarMode(pass.invarFacesMode);
  // Nobody can ask for a check where curves are replaced, and given ones that do not fit show only in the body.
  if (pass.options.levelCRT != -1) flexible.SetCheckResultMode(2);
  // This has to follow the line above, since both calls may apply: levelCRT 1 with checkResultMode
  // 1 sets 2 and then 3, while checkResultMode 0 leaves it at 2. With levelCRT -1 and
  // checkResultMode 0 neither call is made.
  if (pass.options.checkResultMode != 0) flexible.SetCheckResultMode(3);
  if (pass.options.gapCreationTolerance > 0) flexible.SetGapCreationTolerance(pass.options.gapCreationTolerance);
  if (pass.options.createErrorBody) flexible.SetErrorBodyRequired();
}
}  // namespace

void VyrTopFlexiblePlusLoc::CreateFlexibleOperator() {
  // The operator writes to a separate journal, which HandOverJournal copies to the caller's only
  // for an accepted result.
  flexJournal_ = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(pass_.configuration));
  VyrTopData data(pass_.configuration, flexJournal_.get());
  flexOperator_.reset(VyrCreateFlexibleBRepOperator(pass_.factory, &data, pass_.body));
  if (!flexOperator_) throw VyrTopOpInError(1);
  // The result has to remain changeable, because CutNewCurvesToEdges may still shorten its curves.
  // The freezeBody option takes effect later, in RunFlexiblePlus.
  flexOperator_->SetFreezeOff();
  flexOperator_->EnableInterrupt(mustStop_);
}

void VyrTopFlexiblePlusLoc::Flex() {
  CreateFlexibleOperator();
  VyrTopFlexibleBRepImp& flexible = *flexOperator_->GetImplementation();
  flexible.SetIsoParametricLevel(1);
  for (VyrEdge* const edge : pass_.freeMovingEdges) flexible.SetEdgeMoveOnly(edge);
  GiveFaceSets(pass_, flexible);
  GiveMovedEdges(pass_, flexible);
  GiveCurveReplacements(pass_, flexible);
  if (pass_.options.levelCRT == -1) flexible.SetSimplifEdgeMode(true);
  GivePoints(pass_, flexible);
  for (const VyrTopHealNewSurface& given : pass_.given.newSurfaces) {
    const short orientation = static_cast<short>(given.orientation);
    flexible.SetNewSurface(given.face, given.surface, &*given.limits, &orientation);
  }
  for (VyrEdge* const edge : pass_.given.tangentEdges) flexible.SetCanonicalTangentEdgeFixed(edge);
  GiveOptions(pass_, flexible);
  RunFlexibleOperator();
}

void VyrTopFlexiblePlusLoc::FlexWire() {
  // A wire needs at least one new point; moved edges alone are not enough.
  if (pass_.newPoints.empty()) ThrowInvalidInput();
  CreateFlexibleOperator();
  VyrTopFlexibleBRepImp& flexible = *flexOperator_->GetImplementation();
  GiveMovedEdges(pass_, flexible);
  for (const VyrFlexibleVertexPoint& given : pass_.newPoints) {
    flexible.SetBorderPoint(given.vertex, given.point, given.mode == 0);
  }
  flexible.SetWireMode();
  GiveOptions(pass_, flexible);
  RunFlexibleOperator();
}

void VyrTopFlexiblePlusLoc::RunFlexibleOperator() {
  // One that fails goes before the surfaces that it holds.
  std::unique_ptr<VyrTopFlexibleBRep> running = std::move(flexOperator_);
  try {
    // Success takes both a return value of 0 and a body. An operator that returns without throwing
    // is kept in either case.
    outcome_.isFlexed = running->Run() == 0;
    if (outcome_.isFlexed) resultBody_ = running->GetResult();
    outcome_.isFlexed = resultBody_ != nullptr;
    flexOperator_ = std::move(running);
  } catch (const VyrError& error) {
    outcome_.isFlexed = false;
    // The translation still asks the failed operator for its cells, so it has to come before the
    // reset.
    TranslateFlexError(error, *running->GetImplementation());
    running.reset();
  }
  RemoveIntermediates();
}

// An input that cannot be followed has one name for callers; where cells are left over they are shown.
void VyrTopFlexiblePlusLoc::TranslateFlexError(const VyrError& error, VyrTopFlexibleBRepImp& flexible) {
  // These two identifiers are replaced by the callers' error, which keeps the first parameter as
  // the reason; others are cloned as they are. RunWithTurnedSeams counts the replaced kind as a
  // refusal and may try again with seams.
  const bool isInputFault = error.GetIdentifier() == 7505 || error.GetIdentifier() == 7506;
  flexError_ = isInputFault ? MakeFailure(error) : error.Clone();
  // Cells are looked up only if an error body was asked for and the healing itself failed.
  if (!pass_.options.createErrorBody || !flexible.HealingFailed()) return;
  VyrListPtrVyrCell cells;
  flexible.GetUncomputedCells(cells);
  if (!cells.Size()) return;
  // The diagnosis goes onto an error of the callers' kind, so one of another kind is replaced
  // first, even if its identifier was not among the two above.
  if (!flexError_->IsAKindOf(VyrTopOpInError::kName)) flexError_ = MakeFailure(error);
  const auto diagnosis = VyrRef<VyrKroDiagnosis>::Adopt(new VyrKroDiagnosis(flexError_->GetMsgId()));
  // A return value of 0 means that the location was set; otherwise the error goes out without a
  // diagnosis.
  if (VyrGMBaseInfra::SetLocationToError(pass_.configuration, pass_.factory, diagnosis.get(), cells) == 0) {
    flexError_->SetDiagnosisList({diagnosis.get()});
  }
}
