/*
 * Builds the working model of a run: chosen edges and vertices get heal objects in the container,
 * each with a state such as scar, frozen, border or free. ModelInitialization takes either the
 * short wire path or the standard one, whose steps run in a fixed order because later ones walk
 * the state lists that earlier ones filled. Scar and border cells come first, then frozen ends,
 * then the neighbours found by Propagate, and after that the checks and modes that need the whole
 * set. The container holds the objects and their lists, while the context carries settings such as
 * the smooth-only flag.
 */
#include "HealSelection.h"
#include "TopoUtilitiesForLight.h"
#include "VyrAllDomainsOf.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroVersionLevels.h"
#include "VyrShell.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealContext.h"
#include "VyrTopHealErrors.h"
#include "VyrTopHealRemodelling.h"
#include "VyrTopHealUtilities.h"
#include "VyrTopMHealEdge.h"
#include "VyrTopWHealVertex.h"
#include "VyrWire.h"

// From the cells that were selected to the heal objects, with their states, that the phases of a run work on. Lists are
// made inactive while they are walked, so that changes of state wait until the walk is over.

namespace {
// InitializationForWire accepts a body with 1 to 10 wires, and throws for 0 or 11.
constexpr int kMaxWires = 10;
// Per cent of a curve's length by which it may be longer than its edge.
constexpr double kLaydownExtension = 10.0;

// Compares each shell around the vertex with the last one met. That is enough, because until the
// first difference all the shells met are the same one. Shells met as A, A, B give true at B,
// while A, A gives false. Domains that are not shells are skipped.
bool TouchesSeveralShells(VyrVertex* vertex, VyrBody* body, VyrTopData* data) {
  const std::unique_ptr<VyrVertexIterator> around(CreateRadialIterator(vertex, body, data));
  if (!around) ThrowBadTopology();
  const VyrDomain* met = nullptr;
  VyrDomain* domain = nullptr;
  while (around->Next(&domain)) {
    if (!VyrAs<VyrShell>(domain)) continue;
    if (met && met != domain) return true;
    met = domain;
  }
  return false;
}

// Links both ways: the edge learns its end vertex and the vertex lists the edge. The HasEdge test
// matters because an edge can come here twice, for instance first in RemoveSharpObjectsFromLists
// and, once frozen there, again in GenFrozHVertices.
void Connect(VyrTopHealEdge* edge, VyrTopHealVertex* vertex, bool isStart) {
  if (isStart) {
    edge->SetStartVertex(vertex, true);
  } else {
    edge->SetEndVertex(vertex, true);
  }
  if (!vertex->HasEdge(edge)) vertex->AddEdge(edge);
}
}  // namespace

void VyrTopHealOpeImp::ModelInitialization() {
  if (modes_.wireMode) {
    ModelInitialization_wir();
  } else {
    ModelInitialization_std();
  }
}

void VyrTopHealOpeImp::ModelInitialization_std() {
  if (VyrIsMissing({container_.get(), context_.get()})) return;
  const bool isSmoothOnly = context_->GetSmoothOnly();
  const int crt = modes_.crt;

  // Extra scar cells have to be chosen before GenScarLists builds the lists that the Gen methods
  // below read.
  if (options_.flexibleMode) HealSelection(*this).AddScarIfNecessary();
  HealSelection(*this).GenScarLists();
  // Goes before GenScarHVertices, which then looks up the objects made here instead of creating
  // second ones for the same vertices.
  if (options_.flexibleMode) GenTfoHVertices();
  GenScarHEdges();
  GenFrozHEdges();
  GenScarHVertices();
  GenBordHVertices();
  // Needs the scar and border vertices, since it throws when an end of a scar edge has no object.
  // It stands before GenFrozHVertices so that edges it freezes are in the frozen list when their
  // ends are handled there.
  if (isSmoothOnly) RemoveSharpObjectsFromLists();
  GenFrozHVertices();
  Propagate();
  // A second pass over sharp cells, because Propagate can bring in neighbours and turns border
  // vertices into scar or free ones after the first pass.
  if (isSmoothOnly) FreezeSharpObjects();

  if (options_.flexibleMode) {
    AddExternalInfos();
    if (!options_.sketcherMode) {
      AssociateFacEdgesForFlex();
      if (VyrIsAtLevel(configuration_, VyrKroVersionLevel_TopHeal_RoundEdges)) {
        for (int i = 1; i <= container_->GetNbHealEdges(); ++i) container_->GetHealEdge(i)->GoOnOverGap();
      }
      if (!inputs_.computeModes.empty()) InhibitLitigiousT3D();
    }
  }
  if (modes_.laydownIsSet) InitForSmoothLaydown();
  if (modes_.invarMode > 0) InitForInvarMode();
  if (options_.flexibleMode) {
    UpdateInputPoecs();
    // Equivalent surfaces are looked at only for tangent edges given without fixed ones;
    // CheckOptions refuses a run that has both kinds.
    if (inputs_.tangentEdges.Size() != 0 && inputs_.fixedTangentEdges.Size() == 0) CheckAndReplaceEqvSurfaces();
  }
  // Who looks for what stops it sees the faces as they were given.
  if (crt != 0 && debug_.showsVanishingFaces) return;
  // Remodelling changes what the later steps work on, so it precedes the search for cells to merge
  // and the smooth sectors.
  if (crt != 0) VyrTopHealRemodelling(*container_, inputs_, modes_, options_.flexibleMode).Run();

  CheckSimplifiableCells();
  if (options_.flexibleMode || options_.sketcherMode) {
    GenSmoothSectors_nmf();
  } else {
    GenSmoothSectors();
  }
  // With crt at 2 or more this connection is left out; 0 and 1 both make it.
  if (crt < 2) container_->ConnectEdgesToVertices();
  CheckInputCompatibility();
  container_->StartFreezeLists();
  if (largerGapsLevel_ != 0 || debug_.isOn || debug_.isLight) CheckIfLargerGapsInResult_avt();
}

// Faces are merged with the edges along them, so merging faces asks for merging edges from here on.
void VyrTopHealOpeImp::CheckSimplifiableCells() {
  // Kept in a local because the last line of this method changes simplifiesEdges, and the test for
  // edges in between must still see the value that was asked for.
  const bool mergesFaces = modes_.simplifiesFaces || modes_.simplifiesInputFaces;
  if (options_.flexibleMode && mergesFaces) CheckSimplifiableFaces();
  if (modes_.simplifiesEdges) {
    // A mode other than 0 decides first, whatever the kind of run. Mode 0 has a check for flexible
    // runs alone, and CheckOptions refuses merging edges with mode 0 elsewhere.
    if (modes_.simplificationMode != 0) {
      CheckSimplifiableEdges_sim();
    } else if (options_.flexibleMode) {
      CheckSimplifiableEdges_flx();
    }
  }
  // Set last on purpose: with simplifiesFaces true and simplifiesEdges false, the edge checks
  // above are skipped in this call, yet the flag is true for the steps that follow. Moving it up
  // would start those checks for a run that asked for faces alone.
  if (mergesFaces) modes_.simplifiesEdges = true;
}

// ---- Wire mode

void VyrTopHealOpeImp::ModelInitialization_wir() {
  // The wire path makes vertex objects of its own kind from the chosen scar vertices, lets
  // Propagate add the neighbours and connects edges last. None of the sharp, frozen or smooth
  // sector steps of the standard path take place here.
  if (!modes_.wireMode || !options_.flexibleMode) ThrowInvalidInput();
  HealSelection(*this).AddScarIfNecessary();
  HealSelection(*this).GenScarLists();
  for (VyrVertex* const vertex : chosen_.scarVertices) container_->GetOrCreateWHealVertex(vertex, VyrTopHealScar);
  Propagate();
  AddExternalInfos();
  container_->ConnectEdgesToVertices();
}

// Checks the input of a wire run before any model exists; other runs leave at once. A wire run
// must be flexible, without a shell and without surfaces of any of the three kinds tested.
void VyrTopHealOpeImp::InitializationForWire() {
  if (!modes_.wireMode) return;
  const bool hasSurfaces =
      !inputs_.newSurfaces.empty() || inputs_.flexibleSurfaces.Size() != 0 || inputs_.oldSurfaces.Size() != 0;
  if (!options_.flexibleMode || options_.sketcherMode || modes_.replacesFrontier || shell_ || options_.allShells ||
      hasSurfaces) {
    ThrowInvalidInput();
  }
  const VyrListPtrVyrWire wires = VyrAllDomainsOf<VyrWire>(body_);
  if (wires.Size() < 1 || wires.Size() > kMaxWires) ThrowInvalidInput();
  for (const VyrTopHealBorderPoint& point : inputs_.borderPoints) {
    // A border point is accepted if at least one wire of the body owns its vertex. One point that
    // belongs to none of them refuses the whole input.
    const auto holds = [&](const VyrWire* wire) { return wire->Owns(point.vertex) != 0; };
    if (std::none_of(wires.begin(), wires.end(), holds)) ThrowInvalidInput();
  }
}

// ---- Heal objects for the selected cells

void VyrTopHealOpeImp::GenScarHEdges() {
  if (options_.sketcherMode) {
    GenScarHEdges_nmf();
  } else {
    GenScarHEdges_c();
  }
}

void VyrTopHealOpeImp::GenScarHEdges_c() {
  for (VyrEdge* const edge : chosen_.scarEdges) container_->CreateHealEdge(edge, VyrTopHealScar);
}

void VyrTopHealOpeImp::GenScarHEdges_nmf() {
  for (VyrEdge* const edge : chosen_.scarEdges) {
    // The count is of the cells that the edge bounds in this body. An edge between two faces gets
    // the ordinary object, and one where three faces meet gets the M kind.
    if (edge->GetNbBoundedCells(body_) < 3) {
      container_->CreateHealEdge(edge, VyrTopHealScar);
    } else {
      container_->CreateMHealEdge(edge, VyrTopHealScar);
    }
  }
}

void VyrTopHealOpeImp::GenFrozHEdges() {
  if (options_.sketcherMode) {
    GenFrozHEdges_nmf();
  } else {
    GenFrozHEdges_c();
  }
}

void VyrTopHealOpeImp::GenFrozHEdges_c() {
  for (VyrEdge* const edge : chosen_.frozenEdges) container_->CreateHealEdge(edge, VyrTopHealFrozen);
}

// The non-manifold model keeps no edge as it is.
void VyrTopHealOpeImp::GenFrozHEdges_nmf() {}

void VyrTopHealOpeImp::GenScarHVertices() {
  if (options_.sketcherMode) {
    GenScarHVertices_nmf();
  } else {
    GenScarHVertices_c();
  }
}

void VyrTopHealOpeImp::GenScarHVertices_c() {
  for (VyrVertex* const vertex : chosen_.scarVertices) {
    // Those with a transformed point have their object already.
    if (inputs_.transfoPoints.empty()) {
      container_->CreateHealVertex(vertex, VyrTopHealScar);
    } else {
      container_->GetOrCreateHealVertex(vertex, VyrTopHealScar);
    }
  }
}

// The counterpart of GenScarHEdges_nmf for vertices: here the choice hangs on whether different
// shells meet at the vertex, not on a count of cells.
void VyrTopHealOpeImp::GenScarHVertices_nmf() {
  for (VyrVertex* const vertex : chosen_.scarVertices) {
    if (TouchesSeveralShells(vertex, body_, &topData_)) {
      container_->CreateMHealVertex(vertex, VyrTopHealScar);
    } else {
      container_->CreateHealVertex(vertex, VyrTopHealScar);
    }
  }
}

void VyrTopHealOpeImp::GenBordHVertices() {
  for (VyrVertex* const vertex : chosen_.borderVertices) container_->CreateHealVertex(vertex, VyrTopHealBorder);
}

void VyrTopHealOpeImp::GenFrozHVertices() {
  container_->SetEdgeListsActive(false);
  for (int i = 1; i <= container_->GetNbFrozenEdges(); ++i) {
    VyrTopHealEdge* const edge = container_->GetFrozenEdge(i);
    VyrVertex* const ends[2] = {edge->GetEdge()->GetStartVertex(), edge->GetEdge()->GetEndVertex()};
    for (VyrVertex* const end : ends) {
      // An end that already has an object, for instance as a scar vertex, keeps it and its state.
      // Such an end is not connected here, since the next line links frozen vertices only.
      VyrTopHealVertex* const vertex = container_->GetOrCreateHealVertex(end, VyrTopHealFrozen);
      if (vertex && vertex->IsFrozen()) Connect(edge, vertex, end == ends[0]);
    }
  }
  container_->SetEdgeListsActive(true);
}

void VyrTopHealOpeImp::GenTfoHVertices() {
  if (inputs_.transfoPoints.empty()) return;
  // Transformed points are legal in flexible runs outside the sketcher. The test comes after the
  // return for an empty list, so runs without such points are not affected.
  if (!options_.flexibleMode || options_.sketcherMode) ThrowInvalidInput();
  if (modes_.wireMode) {
    GenTfoHVertices_wire();
  } else {
    GenTfoHVertices_std();
  }
}

void VyrTopHealOpeImp::GenTfoHVertices_std() {
  for (const VyrTopHealVertexPoint& point : inputs_.transfoPoints)
    container_->CreateHealVertex(point.vertex, VyrTopHealScar);
}

void VyrTopHealOpeImp::GenTfoHVertices_wire() {
  for (const VyrTopHealVertexPoint& point : inputs_.transfoPoints)
    container_->CreateWHealVertex(point.vertex, VyrTopHealScar);
}

// ---- Sharp cells in a run for smooth ones

void VyrTopHealOpeImp::RemoveSharpObjectsFromLists() {
  // Gives each scar edge its end vertices first, because FreezeIfSharp asks the edge for them and
  // skips an end that is null.
  container_->SetEdgeListsActive(false);
  for (int i = 1; i <= container_->GetNbScarEdges(); ++i) {
    VyrTopHealEdge* const edge = container_->GetScarEdge(i);
    VyrVertex* const ends[2] = {edge->GetEdge()->GetStartVertex(), edge->GetEdge()->GetEndVertex()};
    for (VyrVertex* const end : ends) {
      if (!container_->HasObject(end)) ThrowBadTopology();
      Connect(edge, VyrCastToHealVertex(container_->GetObjectOfCell(end)), end == ends[0]);
    }
    edge->Prepare();
    // Remembers in the context that at least one edge given as scar was frozen for its sharpness.
    // FreezeSharpObjects uses the same test later without setting this flag.
    if (FreezeIfSharp(edge)) context_->SetFreezeDoneForInputRemoval(true);
  }
  container_->SetEdgeListsActive(true);
}

// Freezes the edge as soon as one end is not smooth, together with the vertex at that end. With a
// smooth start and a sharp end, the edge and its end vertex become frozen while the start vertex
// keeps its state. Returns whether anything was frozen.
bool VyrTopHealOpeImp::FreezeIfSharp(VyrTopHealEdge* edge) {
  bool isSharp = false;
  for (VyrTopOpVertex* const vertex : {edge->GetStartVertex(), edge->GetEndVertex()}) {
    if (!vertex || edge->IsLocallySmoothAt(vertex)) continue;
    container_->Change(edge, VyrTopHealFrozen);
    container_->Change(VyrCastToHealObject(vertex), VyrTopHealFrozen);
    isSharp = true;
  }
  return isSharp;
}

void VyrTopHealOpeImp::FreezeSharpObjects() {
  if (context_->GetHealSpecifiedEdgesOnly()) {
    FreezeSharpObjects2();
  } else {
    FreezeSharpObjects1();
  }
}

void VyrTopHealOpeImp::FreezeSharpObjects1() {
  container_->SetEdgeListsActive(false);
  for (int i = 1; i <= container_->GetNbScarEdges(); ++i) FreezeIfSharp(container_->GetScarEdge(i));
  // Switched on and off again between the walks, so that edges frozen in the first one have left
  // their old list before the second begins.
  container_->SetEdgeListsActive(true);
  container_->SetEdgeListsActive(false);
  for (int i = 1; i <= container_->GetNbFreeEdges(); ++i) FreezeIfSharp(container_->GetFreeEdge(i));
  container_->SetEdgeListsActive(true);
}

// Runs when the caller named the edges to heal, as OptionInitialization records in the context. It
// adds to the edge passes a test of the scar vertices themselves, which freezes a vertex that is
// not smooth all round.
void VyrTopHealOpeImp::FreezeSharpObjects2() {
  FreezeSharpObjects1();
  container_->SetVertexListsActive(false);
  for (int i = 1; i <= container_->GetNbScarVertices(); ++i) {
    VyrTopHealVertex* const vertex = container_->GetScarVertex(i);
    if (!vertex->IsLocallyFullSmooth()) container_->Change(vertex, VyrTopHealFrozen);
  }
  container_->SetVertexListsActive(true);
}

// ---- Neighbours

void VyrTopHealOpeImp::Propagate() {
  // Works in three walks. Scar vertices first create objects for their surroundings. Border
  // vertices follow, and outside SAS mode they create frozen objects, so the healing spreads no
  // further there. At the end border is given up as a state: those vertices become free in SAS
  // mode and scar otherwise.
  container_->SetVertexListsActive(false);
  for (int i = 1; i <= container_->GetNbScarVertices(); ++i) container_->GetScarVertex(i)->CreateObjectForPropagation();
  container_->SetVertexListsActive(true);

  container_->SetVertexListsActive(false);
  for (int i = 1; i <= container_->GetNbBorderVertices(); ++i) {
    VyrTopHealVertex* const vertex = container_->GetBorderVertex(i);
    if (options_.sasMode) {
      vertex->CreateObjectForPropagation();
    } else {
      vertex->CreateFrozenObjectForPropagation();
    }
  }
  container_->SetVertexListsActive(true);

  // A walk of its own, so that every border vertex still has its border state while the others
  // propagate, and none of them is taken for a scar vertex in the first walk.
  container_->SetVertexListsActive(false);
  for (int i = 1; i <= container_->GetNbBorderVertices(); ++i) {
    VyrTopHealVertex* const vertex = container_->GetBorderVertex(i);
    if (options_.sasMode) {
      container_->Change(vertex, VyrTopHealFree);
    } else {
      container_->Change(vertex, VyrTopHealScar);
    }
  }
  container_->SetVertexListsActive(true);
}

void VyrTopHealOpeImp::UpdateInputPoecs() {
  for (int i = 1; i <= container_->GetNbScarVertices(); ++i) container_->GetScarVertex(i)->UpdateInputPoecs();
}

void VyrTopHealOpeImp::GenSmoothSectors() {
  container_->SetVertexListsActive(false);
  for (int i = 1; i <= container_->GetNbScarVertices(); ++i) container_->GetScarVertex(i)->GenerateSmoothSectors();
  container_->SetVertexListsActive(true);
}

void VyrTopHealOpeImp::GenSmoothSectors_nmf() {
  container_->SetVertexListsActive(false);
  for (int i = 1; i <= container_->GetNbScarVertices(); ++i) {
    VyrTopHealVertex* const vertex = container_->GetScarVertex(i);
    // Sectors are generated for manifold vertices that need them; the remaining scar vertices are
    // just put in order. GenSmoothSectors, for runs neither flexible nor of the sketcher, makes no
    // such distinction.
    if (!vertex->IsNonManifold() && vertex->NeedsSmoothSector()) {
      vertex->GenerateSmoothSectors();
    } else {
      vertex->Order();
    }
  }
  container_->SetVertexListsActive(true);
}

// ---- Modes of flexible runs

void VyrTopHealOpeImp::InitForSmoothLaydown() {
  if (!facesHaveEdges_) ThrowBadTopology();
  // Two ways to accept an edge that is smooth at its ends without being smooth as a whole: the
  // mode asks for it, or crt is 0 and the context's level is at least 3.
  const bool takesLocallySmooth =
      modes_.laysSmoothBordersDown || (modes_.crt == 0 && context_->GetProtoSmoothLaydown() >= 3);
  for (int i = 1; i <= container_->GetNbHealEdges(); ++i) {
    VyrTopHealEdge* const edge = container_->GetHealEdge(i);
    if (!edge->HasSpecialFace()) continue;
    const bool isLocallySmooth = takesLocallySmooth && edge->IsLocallySmoothAt(edge->GetStartVertex()) &&
                                 edge->IsLocallySmoothAt(edge->GetEndVertex());
    if (!edge->IsSmooth() && !isLocallySmooth) continue;
    VyrEdgeCurve* const curve = edge->GetEdgeCurve();
    // A copy of the limits is extended, so the edge keeps its own; the longer ones go with the
    // curve into the laydown data.
    VyrCrvLimits limits = edge->GetEdge()->GetLimits();
    VyrTopHealExtendCurveLimits(curve, factory_, limits, kLaydownExtension);
    edge->SetLaydownCurve(curve, limits);
    container_->AddLaydownEdge(edge);
  }
}

void VyrTopHealOpeImp::InitForInvarMode() {
  if (!facesHaveEdges_ || !options_.flexibleMode) ThrowInvalidInput();
  // Vertices are checked before the edges are initialized, each group over its scar and then its
  // free members.
  container_->SetVertexListsActive(false);
  for (int i = 1; i <= container_->GetNbScarVertices(); ++i) container_->GetScarVertex(i)->CheckForInvarMode();
  for (int i = 1; i <= container_->GetNbFreeVertices(); ++i) container_->GetFreeVertex(i)->CheckForInvarMode();
  container_->SetVertexListsActive(true);
  container_->SetEdgeListsActive(false);
  for (int i = 1; i <= container_->GetNbScarEdges(); ++i) container_->GetScarEdge(i)->InitForInvarMode();
  for (int i = 1; i <= container_->GetNbFreeEdges(); ++i) container_->GetFreeEdge(i)->InitForInvarMode();
  container_->SetEdgeListsActive(true);
  for (int i = 1; i <= container_->GetNbState5Vertices(); ++i) {
    VyrTopHealVertex* const vertex = container_->GetState5Vertex(i);
    // The average point becomes the target just for vertices that touch a transformed face, touch
    // no given geometry and have no target yet. A target that came with the input is thus never
    // overwritten.
    if (!vertex->TouchesTransformedFace() || vertex->TouchesGivenGeometry() || vertex->HasInputTargetPoint()) continue;
    VyrMathPoint mean;
    vertex->GetAveragePoint(mean);
    vertex->SetInputTargetPoint(mean);
  }
}

void VyrTopHealOpeImp::CheckInputCompatibility() {
  const bool hasSurfacePairs = inputs_.oldSurfaces.Size() != 0;
  // Old surfaces make pairs with the flexible ones, and such pairs go neither with new surfaces
  // for faces nor with a crt of 1 or more.
  if (hasSurfacePairs && (!inputs_.newSurfaces.empty() || modes_.crt >= 1)) ThrowInvalidInput();
}
