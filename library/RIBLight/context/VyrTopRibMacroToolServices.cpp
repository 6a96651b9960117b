// Loop extensions on which ribs go on beyond a face, and what the ribbon operator keeps for all of them.
#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroFormol.h"
#include "VyrLoop.h"
#include "VyrLoopExtension.h"
#include "VyrRibRegisters.h"
#include "VyrShell.h"
#include "VyrSupContact.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibSupport.h"
#include "VyrTopRibTool.h"
#include "VyrTopTools.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

// ---- To a loop extension

namespace {
// What lies inside a face lies outside of its complement.
int SwapSides(int solType) {
  // The swap is plain arithmetic, so it counts on the outside value being one above the inside
  // value. Outside is tested first, and a type with neither flag comes back unchanged.
  if (solType & VyrTopRibSupport::kOutside) return solType - 1;
  return solType & VyrTopRibSupport::kInside ? solType + 1 : solType;
}

// Sets the cell, the side and the extension together, so that a support never keeps the side of
// its old face on a new one.
void PutOnto(VyrTopRibSupport& support, VyrFace* face, int solType, VyrLoopExtension* extension) {
  support.SetSuppCell(face);
  support.SetSolType(solType);
  support.SetLoopExtension(extension);
}

// The loop of the support face that holds the border cell, and the edge there. A cell that only lies on the border is
// replaced by the edge that carries it.
VyrLoop* FindLoopOfBorder(VyrBody* body, VyrBody* creationBody, VyrSoftwareConfiguration* configuration, VyrFace* face,
                          VyrCell*& cell, VyrEdge*& edge) {
  edge = VyrAs<VyrEdge>(cell);
  // A vertex has no loop of its own to look for, so the first edge that it bounds on the face
  // stands in for it. The cell itself stays the vertex unless a carrier replaces it below.
  if (auto* const vertex = VyrAs<VyrVertex>(cell)) {
    VyrListPtrVyrEdge edges;
    VyrTopTools::GetBnddEdgesOnFace(vertex, face, edges);
    edge = edges[1];
  }
  if (!edge) throw QuillonInternalError(QuillonFault::Inconsistent);
  // The loop is looked up in the support's body, while the operator below works with the factory
  // of the creation body.
  if (VyrLoop* const loop = TopologicalBasic::GetDomainOfBorderCell(body, edge, face)) return loop;
  VyrTopData data(configuration);
  VyrTopologicalOperator op(creationBody->GetFactory(), &data);
  VyrListPtrVyrCell carriers;
  op.GetAllCellSupports(edge, carriers);
  for (VyrCell* carrier : carriers) {
    auto* const carryingEdge = VyrAs<VyrEdge>(carrier);
    VyrLoop* const loop = carryingEdge ? TopologicalBasic::GetDomainOfBorderCell(body, carryingEdge, face) : nullptr;
    if (!loop) continue;
    // Both references are changed, so the caller goes on with the carrying edge for its
    // extrapolation and its search for faces. If no carrier has a loop on the face, they stay as
    // they were and null is returned.
    cell = edge = carryingEdge;
    return loop;
  }
  return nullptr;
}
}  // namespace

// Moves a support from its face to the complementary faces of a loop extension and appends it to
// the list. The target is the only complementary face adjacent to the cell, else the given face if
// it is adjacent or is the only complementary face. Failing that, ComplementairesFix_2 decides
// between an error and one support for every complementary face.
void VyrTopRibMacroTool::SwitchToLoopExtension(VyrTopRibSupport* support, VyrListPtrVyrTopRibSupport& supports,
                                               VyrLoopExtension* extension, VyrCell* cell, VyrCell* face) {
  if (VyrIsMissing({support, extension})) return;
  if (!extension->HasComplFace()) throw QuillonInternalError(QuillonFault::Inconsistent);
  auto* const givenFace = VyrAs<VyrFace>(face);
  VyrListPtrVyrFace adjacent;
  extension->GetAdjComplFaces(cell, adjacent, nullptr);
  VyrFace* target = adjacent.Size() == 1 ? adjacent[1] : nullptr;
  if (!target && givenFace && adjacent.Locate(givenFace)) target = givenFace;
  const int count = extension->GetNbComplFaces();
  if (!target && count == 1) {
    // With a single complementary face that was not found as adjacent, the caller must have named
    // exactly that face; a null or different one is an error.
    if (!givenFace || extension->GetComplementaryFace(1) != givenFace)
      throw QuillonInternalError(QuillonFault::Inconsistent);
    target = givenFace;
  }
  if (!target && !ComplementairesFix_2()) throw QuillonInternalError(QuillonFault::Inconsistent);
  // With no target and no complementary face to spread over, the support stays as it is and
  // nothing is appended.
  if (!target && !count) return;

  // The side is read once, before the support changes. The copies below get this same value;
  // swapping again for each of them would turn every second one back.
  const int solType = SwapSides(support->GetSolType());
  PutOnto(*support, target ? target : extension->GetComplementaryFace(1), solType, extension);
  support->SwitchOrientation();
  // The list receives the caller's own object here, already moved, and not a copy of it.
  supports.Append(support);
  if (target) return;
  for (int i = 2; i <= count; ++i) {
    // Copies are made after SwitchOrientation, so they are turned already and need only their own
    // face. With three complementary faces, the original takes face 1 and two copies take faces 2
    // and 3.
    auto copy = std::make_unique<VyrTopRibSupport>(*support);
    PutOnto(*copy, extension->GetComplementaryFace(i), solType, extension);
    supports.Append(copy.release());
  }
}

// Picks one complementary face at the cell. Several adjacent faces are accepted only under
// ComplementairesFix_2, where the extension's own sorting chooses; otherwise they are an error.
VyrFace* VyrTopRibMacroTool::FindComplementaryFace(VyrLoopExtension& extension, VyrCell* cell) {
  if (!extension.HasComplFace()) throw QuillonInternalError(QuillonFault::Inconsistent);
  VyrListPtrVyrFace adjacent;
  extension.GetAdjComplFaces(cell, adjacent, nullptr);
  if (adjacent.Size() < 2) return adjacent[1];
  if (!ComplementairesFix_2()) throw QuillonInternalError(QuillonFault::Inconsistent);
  return extension.GetSortedAdjFace(cell, adjacent);
}

// Finds the loop of the support face at the border cell, takes the loop extension already known
// for it or creates one, and then hands over to the overload above. The cell is a local copy of
// the pointer, so the caller does not see it replaced by a carrying edge.
void VyrTopRibMacroTool::SwitchToLoopExtension(VyrTopRibSupport* support, VyrListPtrVyrTopRibSupport& supports,
                                               int supportIndex, VyrCell* cell, VyrEdgeCurve* edgeCurve,
                                               VyrCrvLimits* limits) {
  if (VyrIsMissing({support})) return;
  // The index starts at 1 and is used on bodies and domains alike, so the shorter list sets the
  // bound: with 3 bodies and 2 domains, index 3 throws.
  if (supportIndex < 1 || supportIndex > std::min(supports_.GetBodies().Size(), supports_.GetDomains().Size())) {
    throw QuillonInternalError(QuillonFault::BadPosition);
  }
  auto* const face = VyrAs<VyrFace>(support->GetSuppCell());
  if (!face || !cell) throw QuillonInternalError(QuillonFault::Inconsistent);
  VyrBody* const body = supports_.GetBodies()[supportIndex];
  // The level decides when the support is extrapolated: below it at every call, from it on only
  // just before a new extension is made, and then only for a loop at location 1.
  const bool growsOnlyBeforeCreation =
      VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_Draft_RCFforPartingEqNtrlCases);
  VyrEdge* edge = nullptr;
  VyrLoop* const loop = FindLoopOfBorder(body, GetCreationBody(), configuration_.get(), face, cell, edge);

  VyrSurLimits surfaceLimits;
  // Captures by reference, so it works on the cell and edge as FindLoopOfBorder left them. It also
  // fills the surface limits that CreateLoopExtension takes later, which is why it must run before
  // the creation.
  const auto extrapolate = [&] {
    support->ExtrapolOnBorder(1.0, cell, edge, configuration_.get(), faceExtrapolRatio_, edgeCurve, limits,
                              VyrAs<VyrShell>(supports_.GetDomains()[supportIndex]), GetShellToCross(supportIndex),
                              nullptr, &surfaceLimits);
  };
  // This comes before the test of the loop, so below the level the support is extrapolated even
  // when the call then ends in an error.
  if (!growsOnlyBeforeCreation) extrapolate();
  if (!loop) throw QuillonInternalError(QuillonFault::Inconsistent);

  VyrLoopExtension* extension = nullptr;
  // Position 0 means that no extension is known for this face and loop.
  if (const int position = LocateLoopExtension(face, loop)) extension = GetLoopExtension(position);
  // A known extension without a complementary face at this cell does not serve either, and a new
  // one is created. The same test on the new one throws, as there is nothing further to try.
  if (!extension || !FindComplementaryFace(*extension, cell)) {
    if (growsOnlyBeforeCreation && loop->GetLocation() == 1) extrapolate();
    extension = GetLoopExtension(CreateLoopExtension(face, loop, surfaceLimits));
    if (!extension || !FindComplementaryFace(*extension, cell)) throw QuillonInternalError(QuillonFault::Inconsistent);
  }
  // No face is named here, so several adjacent faces lead the overload to put a support on every
  // complementary face.
  SwitchToLoopExtension(support, supports, extension, cell, nullptr);
}

// ---- Kept by the macro tool

bool VyrTopRibMacroTool::ComplementairesFix_2() {
  // The answer is worked out at the first call and then kept, including the false given when there
  // is no operator. Setting the operator later does not change it.
  if (!fixesComplements_) fixesComplements_ = registers_ && registers_->GetComplementairesFix_2();
  return *fixesComplements_;
}

// These vertices stay with this macro tool; AddNonExtrVertices, in contrast, gives its list to the
// operator that is shared.
void VyrTopRibMacroTool::AddNonSharedNonExtrVertices(VyrListPtrVyrVertex* vertices) {
  if (vertices) nonSharedNonExtrVertices_.Append(*vertices);
}

void VyrTopRibMacroTool::GetNonExtrVertices(VyrListPtrVyrVertex* out) const {
  // Needs an operator even if only the tool's own vertices matter. The output list is added to and
  // not emptied, with the shared vertices first.
  const VyrListPtrVyrVertex* const shared = Operator().GetNonExtrVertices();
  if (!out) throw QuillonInternalError(QuillonFault::Inconsistent);
  if (shared) out->Append(*shared);
  out->Append(nonSharedNonExtrVertices_);
}

void VyrTopRibMacroTool::LockSupportsInFormol(VyrGeometry* geometry) {
  // With an operator the lock is held there; the tool's own lock serves only when there is none.
  if (registers_) return registers_->LockSupportsInFormol(geometry);
  supportLock_.Lock(geometry);
}

void VyrTopRibMacroTool::DeleteFormol() {
  if (registers_) registers_->DeleteFormol();
  // The tool's own lock is released in both cases, whether or not the operator had something to
  // delete.
  supportLock_.Release();
}

// ---- Passed on to the ribbon operator

VyrRibRegisters& VyrTopRibMacroTool::Operator() const {
  // Throwing here lets the methods that pass calls on do without a test of their own.
  if (!registers_) throw QuillonInternalError(QuillonFault::Inconsistent);
  return *registers_;
}

// The output is cleared first, so it is null when nothing is found. Without an operator the result
// is 0, or an error if the caller says that the extension must exist.
int VyrTopRibMacroTool::LocateLoopExtension(VyrFace* face, VyrLoopExtension*& found, bool mustExist) const {
  found = nullptr;
  return registers_ || mustExist ? Operator().LocateLoopExtension(face, found) : 0;
}

int VyrTopRibMacroTool::CreateLoopExtension(VyrFace* face, VyrLoop* loop, VyrSurLimits& limits) {
  return Operator().CreateLoopExtension(face, loop, createSingleComplLoopExtension_, limits);
}

int VyrTopRibMacroTool::AddExtrSurfAndLimits(VyrSurface* surface, VyrSurLimits& limits) {
  // A null surface is an error even when saving is off. With saving off, 0 is returned and the
  // operator is not asked.
  if (!surface) throw VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
  return saveExtrSurf_ ? Operator().AddExtrSurfAndLimits(surface, limits) : 0;
}

VyrDomain* VyrTopRibMacroTool::GetDomToDelete(int i) const {
  // Tested here and not through Operator(), because these two methods raise a different type of
  // error when there is no operator.
  if (!registers_) throw VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
  return registers_->GetDomToDelete(i);
}

int VyrTopRibMacroTool::GetNumberOfDomsToDelete() const {
  if (!registers_) throw VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
  return registers_->GetNumberOfDomsToDelete();
}

void VyrTopRibMacroTool::SetRelaunchValue(int value) {
  Operator().SetReLaunchValue(value);
}

// Defines a method that hands its arguments to the operator's method of the same name, and so
// throws without an operator. Parameter lists stand in parentheses to keep their commas from
// splitting the macro's arguments, and a const follows them within the same argument.
#define PASS_ON(Result, Name, Parameters, ...) \
  Result VyrTopRibMacroTool::Name Parameters { \
    return Operator().Name(__VA_ARGS__);       \
  }

PASS_ON(int, LocateLoopExtension, (VyrFace * face, VyrLoop* loop) const, face, loop)
PASS_ON(int, LocateLoopExtension, (const VyrLoopExtension* extension) const, extension)
PASS_ON(VyrLoopExtension*, GetLoopExtension, (int i) const, i)
PASS_ON(int, GetNumberOfLoopExtensions, () const)
PASS_ON(VyrSurface*, GetExtrSurf, (int i) const, i)
PASS_ON(int, GetExtrSurfSize, () const)
PASS_ON(VyrSurLimits*, GetOldMaxLim, (int i) const, i)
PASS_ON(VyrSurLimits*, GetOldMaxLim, (VyrSurface * surface) const, surface)
PASS_ON(void, GetCandSurfsAndLimits, (VyrRawCollPV & surfaces, VyrRawCollPV& limits) const, surfaces, limits)
PASS_ON(int, IsCandToDesextrapol, (VyrSurface * surface) const, surface)
PASS_ON(void, NeedExtrSurf, (VyrIntRibNuplet * nuplet), nuplet)
PASS_ON(void, AddFacesToAvoidForExtrRib, (VyrListPtrVyrFace * faces), faces)
PASS_ON(VyrListPtrVyrFace*, GetFacesToAvoidForExtrRib, () const)
PASS_ON(void, RemoveFaceToAvoidForExtrRib, (VyrFace * face), face)
PASS_ON(VyrEdge*, GetCommonEdgeForExtrRib, (VyrTopRib * rib) const, rib)
PASS_ON(void, SetCommonEdgeForExtrRib, (VyrEdge * edge, VyrTopRib* rib), edge, rib)
PASS_ON(void, AddNonExtrVertices, (VyrListPtrVyrVertex * vertices), vertices)
PASS_ON(void, ResetNonExtrVertices, ())
PASS_ON(void, AddStopExtrapolVertex, (VyrVertex * vertex), vertex)
PASS_ON(bool, IsStopExtrapolVertex, (VyrVertex * vertex) const, vertex)
PASS_ON(void, CreateComplementaryShell, ())
PASS_ON(void, UpdateComplementaryShell, ())
PASS_ON(int, GetComplementaryShellMode, () const)
PASS_ON(void, SetClosureOnFrontierIsDetected, (VyrEdge * edge), edge)
PASS_ON(void, SetHoleCreationFace, (VyrFace * face), face)
PASS_ON(void, SetLimitsMode, (int mode), mode)
PASS_ON(void, SetSkinHasBeenClosed, ())
PASS_ON(bool, SkinHasBeenClosed, () const)
PASS_ON(void, SetNeedForUpdateTouchOnShells, (bool needed), needed)
PASS_ON(bool, IsUpdateTouchOnShellsNeeded, () const)
PASS_ON(void, SetUseFullDuplication, (bool on), on)
PASS_ON(bool, UseFullDuplication, () const)
PASS_ON(void, SetRecursiveCompletionAllowed, (int mode), mode)
PASS_ON(void, NotifyCompleteStarted, ())
PASS_ON(void, NotifyCompleteFinished, ())
PASS_ON(void, ThrowIfMaxCompletionDepthReached, () const)
#undef PASS_ON

bool VyrTopRibMacroTool::GetHoleCreationAllowed() const {
  // From here on the queries also answer without an operator, with false, 0 or the final
  // previsualization, so they can be asked of a macro tool that stands alone.
  return registers_ && registers_->GetHoleCreationAllowed();
}

bool VyrTopRibMacroTool::GetUnconditionalSplitEdge() const {
  return registers_ && registers_->GetUnconditionalSplitEdge();
}

bool VyrTopRibMacroTool::GetRecursiveCompletionAllowed() const {
  return registers_ && registers_->GetRecursiveCompletionAllowed();
}

int VyrTopRibMacroTool::GetNbSupplementaryFacesAllowed() const {
  return registers_ ? registers_->GetNbSupplementaryFacesAllowed() : 0;
}

VyrTopOpPrevisualization VyrTopRibMacroTool::GetPrevisu() const {
  return registers_ ? registers_->GetPrevisu() : VyrTopOpPrevisualizationFinal;
}

int VyrTopRibMacroTool::GetCompletionDepth() const {
  return registers_ ? registers_->GetCompletionDepth() : 0;
}
