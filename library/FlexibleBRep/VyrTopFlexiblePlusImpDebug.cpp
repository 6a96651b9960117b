/*
 * Colours the inputs for display and runs the operator on trial, either on small parts round the
 * vanishing faces or on a full copy of the body. RunDebugCRT chooses the way. Both ways end in
 * RunOnSubset, which makes a second operator and gives it the inputs that concern its cells,
 * through the same public setters a caller uses. GetDebugImage translates objects into their
 * copies, and returns them unchanged when no copy was made, so the copying code serves both ways.
 * The search for local cells accepts a narrow range of shapes and guards each assumption with
 * Require.
 */
#include <algorithm>

#include "CommonEdges.h"
#include "FlexiblePlusSupport.h"
#include "TopoUtilitiesForLight.h"
#include "TopologicalBasic.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCreateFlexibleOperators.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroDebug.h"
#include "VyrKroJournalList.h"
#include "VyrKronull.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"
#include "VyrTopFlexiblePlus.h"
#include "VyrTopFlexiblePlusImp.h"
#include "VyrTopFlexiblePlusLoc.h"
#include "VyrTopHealErrors.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrTransfoManager.h"
#include "VyrVertex.h"

// For those who look for a fault, and behind switches: coloured inputs, and trial runs on a few cells or on a copy. The
// bodies of the trial runs stay to be looked at.

namespace {
VyrListPtrVyrEdge GetSingleLoop(VyrFace* face) {
  VyrListPtrVyrEdge edges;
  int nbLoops = 0;
  GetPseudoLoop(face, edges, nullptr, &nbLoops, nullptr);
  // The callers take the edges as one closed round and count along it, which would mean nothing
  // for a face with holes.
  Require(nbLoops == 1);
  return edges;
}

// What lies around a face that may go: faces that touch it smoothly, and four-sided ones that lead to one face behind.
struct FaceRing {
  FaceRing(VyrFace* face, VyrBody* body, VyrSoftwareConfiguration* configuration) {
    // Sorts the neighbours by how they meet the face. A neighbour reached over several edges is
    // judged by the first of them and then skipped, so no face stands in both lists or twice in
    // one. Open edges and edges with the face on both sides give no neighbour.
    for (VyrEdge* const edge : GetSingleLoop(face)) {
      VyrFace* const next = GetAdjFace(edge, face, body, nullptr);
      if (!next || next == face || smooth.Locate(next) || sharp.Locate(next)) continue;
      (IsSmoothEdge(configuration, edge, face, body, nullptr) ? smooth : sharp).Append(next);
    }
    // Crosses over each sharp neighbour to the face on its far side. That works for four edges,
    // where exactly one lies opposite the shared edge.
    for (VyrFace* const side : sharp) {
      const VyrListPtrVyrEdge edges = GetSingleLoop(side);
      Require(edges.Size() == 4);
      const auto across = [&](int i) { return GetAdjFace(edges[i], side, body, nullptr); };
      int shared = 1;
      while (shared <= 4 && across(shared) != face) ++shared;
      Require(shared <= 4);
      // Goes two edges further round, with edges counted from 1: shared 1 gives 3, 2 gives 4, 3
      // gives 1 and 4 gives 2.
      VyrFace* const opposite = across((shared + 1) % 4 + 1);
      // All sharp neighbours have to lead to the same face; the first one sets it and the others
      // must agree.
      Require(opposite && (!behind || behind == opposite));
      behind = opposite;
    }
    // Still null if there was no sharp neighbour at all, so a face surrounded by smooth ones is
    // refused here.
    Require(behind);
  }

  // Disjoint lists without duplicates, which lets CollectLocalCells append them without a test.
  VyrListPtrVyrFace smooth, sharp;
  VyrFace* behind = nullptr;
};

// Faces that meet the given one in a corner only.
VyrListPtrVyrFace FindCornerFaces(VyrFace* face, const FaceRing& ring, VyrBody* body, VyrListPtrVyrFace& pack) {
  // Faces put into between are kept out of corners, also at vertices visited later. They are added
  // to the caller's pack as well, so the call changes that list.
  VyrListPtrVyrFace corners, between;
  for (VyrVertex* const vertex : VyrCellsOf<VyrVertex>(face)) {
    VyrListPtrVyrEdge edges;
    VyrRawCollint sides;
    VyrListPtrVyrFace faces;
    TopologicalBasic::GetAllBnddCell(vertex, body, edges, sides, faces);
    Require(edges.Size() >= 3 && edges.Size() <= 5);
    // With five edges at the vertex, one more face may lie between a neighbour and the corner.
    if (edges.Size() == 5) {
      const int known = between.Size();
      for (VyrEdge* const edge : edges) {
        VyrFace* const next = GetAdjFace(edge, face, body, nullptr);
        // Faces already in the pack are passed over, so what gets further is new.
        if (!next || !pack.AppendIfAbsent(next)) continue;
        // Holds as long as this vertex has added nothing yet: a second new face at the same vertex
        // is refused.
        Require(between.Size() == known);
        between.Append(next);
      }
    }
    // What remains after the face itself, its ring and the faces between touches the vertex
    // without being a neighbour over an edge.
    for (VyrFace* const other : faces) {
      if (other == face || ring.smooth.Locate(other) || ring.sharp.Locate(other) || between.Locate(other)) continue;
      corners.AppendIfAbsent(other);
    }
  }
  return corners;
}
}  // namespace

// ---- Colours

void VyrTopFlexiblePlusImp::ShowInputsForDebug() {
  // The body shown by an earlier call is replaced, so at most one exists; the destructor removes
  // the last.
  if (shownInputs_) factory_->Remove(shownInputs_);
  shownInputs_ = factory_->CreateBody();
  const auto paint = [](VyrCell* cell, int red, int green, int blue) { VyrKroDebug::PutColor(cell, red, green, blue); };
  const auto show = [&](VyrCell* cell, int red, int green, int blue) {
    if (!cell) return;  // a refused input
    paint(cell, red, green, blue);
    // Each cell gets a domain of its own, with the dimension of the cell, since faces, edges and
    // vertices go into the same body.
    VyrDomain* const domain = shownInputs_->CreateDomain(cell->GetDimension());
    domain->AddCell(cell);
    shownInputs_->AddDomain(domain);
  };
  // The whole body gets its plain colours first, so that the inputs stand out afterwards. Later
  // colours replace earlier ones: a face that both vanishes and has a new surface ends with 5, 15,
  // 0.
  for (VyrFace* const face : VyrCellsOf<VyrFace>(body_)) paint(face, 9, 9, 9);
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(body_)) paint(edge, 6, 6, 6);
  for (VyrVertex* const vertex : VyrCellsOf<VyrVertex>(body_)) paint(vertex, 1, 1, 1);
  for (const VyrFlexibleSet<VyrFace>& set : faceSets_) {
    for (VyrFace* const face : set.cells) show(face, 0, 15, 15);
  }
  for (VyrFace* const face : given_.vanishingFaces) show(face, 15, 15, 0);
  for (VyrEdge* const edge : given_.vanishingEdges) show(edge, 15, 10, 0);
  for (const VyrTopHealAdjFaceChange& change : given_.adjFaceChanges) show(change.edge, 15, 0, 0);
  for (const VyrTopHealNewSurface& given : given_.newSurfaces) show(given.face, 5, 15, 0);
  for (VyrEdge* const edge : borderBlocEdges_) show(edge, 0, 5, 15);
  for (const VyrFlexibleSet<VyrEdge>& set : edgeSets_) {
    for (VyrEdge* const edge : set.cells) show(edge, 15, 0, 10);
  }
  for (const VyrFlexibleVertexTransfo& given : vertexTransfos_) show(given.vertex, 15, 0, 10);
  for (const VyrFlexibleVertexPoint& given : newPoints_) show(given.vertex, 15, 0, 10);
  shownInputs_->Completed(1);
  VyrKroDebug::Show(shownInputs_, VyrKroDebug::kHidden);
}

// ---- Trial runs

int VyrTopFlexiblePlusImp::RunDebugCRT() {
  // isOne is set on the operators made by RunOnSubset, so a trial cannot start further trials.
  Require(trials_.areLocal && !trials_.isOne && options_.levelCRT >= 1);
  return trials_.useCopy ? RunSimulatedCRT() : RunLocalCRT();
}

int VyrTopFlexiblePlusImp::RunLocalCRT() {
  int nbDone = 0;
  // One independent trial per vanishing face, each on a part built from the faces around it. The
  // result counts the trials that returned 0; a part that cannot be built ends the loop with 0.
  for (VyrFace* const face : given_.vanishingFaces) {
    const VyrListPtrVyrFace pack = CollectLocalCells(face);
    VyrListPtrVyrCell cells;
    cells.Append(pack);
    VyrBody* const part = CallTopToolsCreateDomains(factory_, configuration_, cells, {}, 0, nullptr);
    if (VyrIsMissing({part})) return 0;
    part->Completed(1);
    if (RunOnSubset(factory_, part, pack, part) == 0) ++nbDone;
  }
  return nbDone;
}

int VyrTopFlexiblePlusImp::RunSimulatedCRT() {
  VyrBody* const copy = CopyInputsToDebugContainer();
  // Faces and cells come from the original body although the trial works on the copy: the inputs
  // are recorded with the original cells, and are translated while they are handed over.
  if (copy) return RunOnSubset(trials_.container.get(), copy, VyrCellsOf<VyrFace>(body_), body_);
  VyrKronull();
  return 0;
}

VyrBody* VyrTopFlexiblePlusImp::CopyInputsToDebugContainer() {
  // Container and images are made once per operator; a second copy would replace objects the first
  // trial still refers to.
  Require(!trials_.container && !trials_.images);
  const VyrTolerance& tolerance = factory_->GetTolerance();
  // The container takes scale and resolution from the factory of the original, so the trial works
  // with the same tolerances.
  trials_.container.reset(VyrCreateKroContainer(tolerance.GetScaleCategory(), tolerance.GetResolution()));
  trials_.images = std::make_unique<VyrTransfoManager>(VyrMathTransformation(), trials_.container.get());
  trials_.images->Add(body_);
  // Surfaces, curves and points given by the caller need not belong to the body, so they are added
  // one by one. This has to happen before Run, as images are read after it.
  for (const VyrTopHealNewSurface& given : given_.newSurfaces) trials_.images->Add(given.surface);
  for (const VyrTopHealResCurve& given : given_.resCurves) {
    trials_.images->Add(given.curve);
    if (given.start) trials_.images->Add(given.start);
    if (given.end) trials_.images->Add(given.end);
  }
  for (const VyrTopHealLaydown& given : given_.laydowns) trials_.images->Add(given.curve);
  trials_.images->Run();
  auto* const copy = static_cast<VyrBody*>(trials_.images->ReadImage(body_));
  if (copy) copy->Completed(1);
  return copy;
}

VyrListPtrVyrFace VyrTopFlexiblePlusImp::CollectLocalCells(VyrFace* vanishing) const {
  // Gathers the faces a local trial needs: the vanishing face, its ring, the neighbours of the
  // face behind it, and the surroundings of its corner faces.
  const FaceRing ring(vanishing, body_, configuration_);
  VyrListPtrVyrFace pack{vanishing};
  pack.Append(ring.smooth);
  pack.Append(ring.sharp);
  for (VyrEdge* const edge : GetSingleLoop(ring.behind)) {
    if (VyrFace* const next = GetAdjFace(edge, ring.behind, body_, nullptr)) pack.AppendIfAbsent(next);
  }
  // The corners come back as a list of their own, so the pack can grow inside the loop without
  // disturbing it.
  for (VyrFace* const corner : FindCornerFaces(vanishing, ring, body_, pack)) {
    const auto moves = [&](const auto& set) { return set.cells.Locate(corner) != 0; };
    // A corner face that vanishes or moves itself would need cells beyond this pack, so such a
    // case is refused.
    Require(!given_.vanishingFaces.Locate(corner) && std::ranges::none_of(faceSets_, moves));
    const FaceRing around(corner, body_, configuration_);
    pack.AppendIfAbsent(corner);
    for (const VyrListPtrVyrFace& faces : {around.smooth, around.sharp, VyrListPtrVyrFace{around.behind}}) {
      for (VyrFace* const face : faces) pack.AppendIfAbsent(face);
    }
  }
  return pack;
}

template <class T>
T* VyrTopFlexiblePlusImp::GetDebugImage(T* object) const {
  // Null stays null, so optional end points and second faces can be passed through without a test.
  // For a local trial there are no images, and the original object is used.
  return object && trials_.images ? static_cast<T*>(trials_.images->ReadImage(object)) : object;
}

// ---- One trial run, with those inputs that concern its cells

int VyrTopFlexiblePlusImp::RunOnSubset(VyrGeoFactory* factory, VyrBody* body, VyrListPtrVyrFace faces,
                                       const VyrBody* cells) const {
  // Journal and data are declared before the trial operator, so they are destroyed after it.
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(configuration_));
  VyrTopData data(configuration_, journal.get());
  const std::unique_ptr<VyrTopFlexiblePlus> trial(VyrCreateFlexiblePlusOperator(factory, &data, body));
  VyrTopFlexiblePlusImp& sub = *trial->GetImplementation();
  sub.trials_.isOne = true;
  // Has to run before the loop over faces: it takes the moved faces out of the list, which is why
  // faces comes by value. The loop then sees the faces that have no transformation.
  CopyFaceSetsToSubOperator(sub, faces);
  for (VyrFace* const face : faces) CopyFaceInputsToSubOperator(sub, face);
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(cells)) CopyEdgeInputsToSubOperator(sub, edge);
  for (VyrVertex* const vertex : VyrCellsOf<VyrVertex>(cells)) CopyVertexInputsToSubOperator(sub, vertex);
  sub.SetCRTLevel(options_.levelCRT);
  // Set after the cells have been copied, because this call may also prepare the edge sets. The
  // trial runs with mode 0 whatever the outer operator uses.
  sub.SetCheckResultMode(0);
  if (options_.keepsRejectedResult) sub.SetAATICR();
  if (options_.meanDim) sub.SetMeanDimension();
  if (options_.gapCreationTolerance > 0) sub.SetGapCreationTol(options_.gapCreationTolerance);
  if (options_.createErrorBody) sub.SetCreateErrorBody();
  try {
    return trial->Run();
  } catch (const VyrError&) {
    return 1;
  }
}

void VyrTopFlexiblePlusImp::CopyFaceSetsToSubOperator(VyrTopFlexiblePlusImp& sub, VyrListPtrVyrFace& faces) const {
  for (const VyrFlexibleSet<VyrFace>& set : faceSets_) {
    VyrListPtrVyrFace moved;
    VyrRawCollint modes;
    for (int i = 1; i <= set.cells.Size(); ++i) {
      // Remove tells whether the face was in the list. Modes are gathered along with the faces so
      // that both stay in step: from A, B, C with modes 0, 1, 1 and a pack with A and C, the trial
      // gets the images of A and C with modes 0 and 1.
      if (!faces.Remove(set.cells[i])) continue;
      moved.Append(GetDebugImage(set.cells[i]));
      modes.Append(set.modes[i]);
    }
    if (moved.Size()) sub.SetFacesTransfo(moved, set.transfo, &modes);
  }
}

void VyrTopFlexiblePlusImp::CopyFaceInputsToSubOperator(VyrTopFlexiblePlusImp& sub, VyrFace* face) const {
  for (const VyrTopHealNewSurface& given : given_.newSurfaces) {
    if (given.face != face) continue;
    VyrSurface* const surface = GetDebugImage(given.surface);
    // The limits are bound to their surface, so they are rebuilt on the image from the four bare
    // numbers.
    double lowU = 0, lowV = 0, highU = 0, highV = 0;
    given.limits->GetExtremities(lowU, lowV, highU, highV);
    VyrSurLimits limits;
    limits.SetExtremities(lowU, lowV, highU, highV, surface);
    sub.SetFaceSurface(GetDebugImage(face), surface, &limits, static_cast<short>(given.orientation));
  }
  if (given_.vanishingFaces.Locate(face)) sub.VanishFace(GetDebugImage(face));
}

void VyrTopFlexiblePlusImp::CopyEdgeInputsToSubOperator(VyrTopFlexiblePlusImp& sub, VyrEdge* edge) const {
  VyrEdge* const image = GetDebugImage(edge);
  for (const VyrFlexibleSet<VyrEdge>& set : edgeSets_) {
    // Trials handle edge sets of a single edge; a larger set is refused even if this edge is not
    // in it.
    Require(set.cells.Size() == 1);
    if (set.cells[1] == edge) sub.SetEdgeTransfo(image, set.transfo, set.modes[1]);
  }
  if (given_.tangentEdges.Locate(edge)) sub.SetCanoTgtEdge(image);
  if (given_.vanishingEdges.Locate(edge)) sub.VanishEdge(image);
  for (const VyrTopHealAdjFaceChange& change : given_.adjFaceChanges) {
    if (change.edge == edge) sub.ChangeAdjFace(image, GetDebugImage(change.oldFace), GetDebugImage(change.newFace));
  }
  for (const VyrTopHealEdgeFold& fold : given_.edgeFolds) {
    if (fold.edge != edge) continue;
    sub.InflateEdge(image, GetDebugImage(fold.face), GetDebugImage(fold.edge1), GetDebugImage(fold.face1),
                    GetDebugImage(fold.edge2), GetDebugImage(fold.face2));
  }
  for (const VyrTopHealResCurve& given : given_.resCurves) {
    if (given.edge != edge) continue;
    // Curve and end points are translated together, because SetResCurve demands that the points
    // lie on the very curve it gets.
    sub.SetResCurve(image, GetDebugImage(given.curve), GetDebugImage(given.start), GetDebugImage(given.end));
  }
  if (borderBlocEdges_.Locate(edge)) sub.SetLayTrBrdrEdge(image);
  for (const VyrTopHealLaydown& given : given_.laydowns) {
    if (given.edge != edge) continue;
    VyrCurve* const curve = GetDebugImage(given.curve);
    // Parameters belong to a curve, so the same numbers are bound anew to the image.
    const VyrCrvParam low(given.limits.GetLow().GetParam(), curve), high(given.limits.GetHigh().GetParam(), curve);
    sub.SetLaydownEdge(image, curve, VyrCrvLimits(low, high));
  }
}

void VyrTopFlexiblePlusImp::CopyVertexInputsToSubOperator(VyrTopFlexiblePlusImp& sub, VyrVertex* vertex) const {
  VyrVertex* const image = GetDebugImage(vertex);
  for (const VyrFlexibleVertexTransfo& given : vertexTransfos_) {
    if (given.vertex == vertex) sub.SetVertexTransfo(image, given.transfo, given.mode);
  }
  for (const VyrFlexibleVertexPoint& given : newPoints_) {
    if (given.vertex == vertex) sub.SetVertexPoint(image, given.point, given.mode);
  }
  for (const VyrTopHealVertexFold& fold : given_.vertexFolds) {
    if (fold.vertex != vertex) continue;
    // Second edge and face may be null here and stay so.
    sub.InflateVertex(image, GetDebugImage(fold.edge1), GetDebugImage(fold.face1), GetDebugImage(fold.edge2),
                      GetDebugImage(fold.face2));
  }
}
