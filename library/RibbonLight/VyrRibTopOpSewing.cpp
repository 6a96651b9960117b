// From a computed ribbon to the result: the skin is sewn into the initial shell, or taken out as it is.
#include "FaceBorders.h"
#include "FaceChecks.h"
#include "NewTopoProtectedUtilities.h"
#include "RibTopology.h"
#include "SkinChecks.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroJournalList.h"
#include "VyrLump.h"
#include "VyrRibInit.h"
#include "VyrRibTopOp.h"
#include "VyrSewing.h"
#include "VyrSewingCompl.h"
#include "VyrSewingOpt.h"
#include "VyrShell.h"
#include "VyrSimplifyOperator.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopTools.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrTopologicalOperator.h"

namespace {
// The only warning mode in which WarningMaxGapOnShell looks for gaps.
constexpr int kGapWarnings = 701;
// Values of a debug switch that tries other ways of sewing.
constexpr int kAdvancedSewing = 1, kG1FreeSewing = 2;

// Copies the domains in the order of the body, so that RunSewing can compare places before and
// after.
VyrListPtrVyrDomain GetDomains(const VyrBody& body) {
  VyrListPtrVyrDomain domains;
  for (VyrDomain* const domain : VyrDomainsOf(&body)) domains.Append(domain);
  return domains;
}

template <class T>
void GiveIf(VyrSewing& sewing, T* given, void (VyrSewing::*set)(T*)) {
  // A null pointer leaves the sewing with its own default instead of setting a null.
  if (given) (sewing.*set)(given);
}
}  // namespace

void VyrRibTopOp::CreateSewingOpt() {
  // Options that already exist are kept. If this was never called, Sewing passes none on.
  if (!sewingOpt_) sewingOpt_ = std::make_unique<VyrSewingOpt>();
}

void VyrRibTopOp::Sewing(VyrShell* skin, VyrShell* initial, int side, VyrLump** lump, VyrSewingCompl* complement1,
                         VyrSewingCompl* complement2, VyrListPtrVyrFace* facesToRemove, bool keepCovered, bool align,
                         bool noSimplif, bool noSkinSimplif, bool edgeReporting, bool splitForConvexity,
                         bool removeIdCovered, bool advanced, bool g1Conf, VyrListPtrVyrEdge* skinEdgesToSimplify,
                         VyrListPtrVyrEdge* rlmBodyEdgesToSimplify, VyrListPtrVyrEdge* splittingEdgesOnCoveredFaces,
                         VyrListPtrVyrFace* facesNotToSimplify, VyrListPtrVyrFace* draftInitFaces) {
  // The switch counts only for callers that ask for the advanced way, and only where debugging is
  // available; otherwise the ordinary way is taken.
  const int way = advanced && VyrKroDebugAvailable() ? VyrMathDebug::_integerGetEnv("Vyr_DoS_Sew") : 0;
  if (way == kAdvancedSewing) return AdvSewing(skin, initial, draftInitFaces, side);
  if (VyrIsMissing({skin, initial, body_})) return;
  if (side != 1 && side != -1) throw VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
  if (lump) *lump = nullptr;
  // The skin is taken out further down, so CleanUp must not find it among the shells to delete.
  RemoveShellToDelete(skin);
  VyrListPtrVyrFace skinFaces;
  // Gathered now, because after the sewing the skin no longer tells which faces were its own.
  GetSkinFaces(skin, skinFaces);
  // Has to be known before the sewing changes the shell, to be compared with the result.
  const bool wasVolume = VyrTopTools::IsShellAVolume(body_, initial);
  UpdateComplementaryShell();

  // At this level the sewing simplifies the skin itself; before it, SimplifySkinFacesAndEdges does
  // so afterwards. noSkinSimplif turns off both.
  const bool isLocal = VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_Simplif_FilletDraft_LocalMode);
  VyrRef<VyrKroJournalList> reporting(edgeReporting ? journal_ : nullptr);
  // Tracked edges and edges to clean need reports even if the caller wants none, or if journal_ is
  // null. A journal of our own then takes them and goes away with this call.
  const bool needsReports =
      !trackedEdges_.empty() || edgesToCleanAndDisconnect_.Size() || edgesToCleanAfterDisconnect_.Size();
  if (!reporting && needsReports) {
    reporting = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(configuration_.get()));
  }
  {
    // The block ends the life of the sewing before the shells are examined and cleaned below.
    VyrSewing sewing(skin, initial, body_, body_, configuration_.get(), journal_);
    sewing._FacesNotToSimplify = facesNotToSimplify;
    sewing.SetFacesToRemove(facesToRemove);
    if (removeIdCovered) sewing.SetRemoveIdCoveredFaces();
    sewing.SetEdgeReporting(reporting.get());
    sewing.AddListOfEdgeToCleanAndDisconnect(edgesToCleanAndDisconnect_);
    sewing.AddListOfEdgeToCleanAfterDisconnect(edgesToCleanAfterDisconnect_);
    for (VyrSewingCompl* const complement : {complement1, complement2}) {
      if (complement) sewing.SetComplement(complement, 1);
    }
    // The loop extensions are sewn in along with the skin, as one more complement.
    if (loopExtensions_.GetShell()) sewing.SetComplement(loopExtensions_.GetShell());
    if (keepCovered) sewing.KeepCoveredFaces();
    if (align) sewing.SetAlignMode();
    if (noSimplif) sewing.SetNoSimplif();
    if (!noSkinSimplif && isLocal) sewing.SetSimplifOfSkin();
    if (splitForConvexity) sewing.ActivateSplitEdgesForConvexityChange();
    GiveIf(sewing, skinEdgesToSimplify, &VyrSewing::SetSkinEdgesToSimplify);
    GiveIf(sewing, rlmBodyEdgesToSimplify, &VyrSewing::SetRlmBodyEdgesToSimplify);
    GiveIf(sewing, splittingEdgesOnCoveredFaces, &VyrSewing::SetSplittingEdgesOnCoveredFaces);
    GiveIf(sewing, draftInitFaces, &VyrSewing::SetDrftInitFaces);
    if (way == kG1FreeSewing) sewing.SetAddG1FreeCase();
    if (g1Conf) sewing.SetAddG1ConfCase();
    GiveIf(sewing, sewingOpt_.get(), &VyrSewing::SetOptions);
    // The sewing may hand back another shell than the one it was given; all that follows must use
    // the new one.
    initial = RunSewing(sewing, side);
  }
  // A shell that bounded a volume must still do so, otherwise the sewing has failed. One that was
  // open before is not held to this.
  if (wasVolume && !VyrTopTools::IsShellAVolume(body_, initial)) {
    loopExtensions_.RemoveShell();
    throw VyrTopOpInError("TopOpInDraftRelimitation_ERR_6156");
  }
  VyrCell* const volume = initial->GetBoundedCell(body_);
  VyrDomain* bounded = nullptr;
  // The lump is given only if exactly one domain is found; with none or with two, the caller's
  // pointer stays null.
  if (volume && VyrTopTools::GetBoundedDomains(volume, body_, &bounded, 2, 1) == 1 && lump) {
    *lump = static_cast<VyrLump*>(bounded);
  }
  RemoveInfo(initial);
  // The face list is older than the sewing, so some of its faces may be deleted by now; the callee
  // skips them.
  if (!noSkinSimplif && !isLocal) SimplifySkinFacesAndEdges(skinFaces, initial);
  CleanAndRemove(body_, skin);
  // This shell is the result, so a former mark for deletion must not reach CleanUp.
  RemoveShellToDelete(initial);
  if (reporting) FollowTrackedEdges(*reporting);
}

VyrShell* VyrRibTopOp::RunSewing(VyrSewing& sewing, int side) {
  // Taken before the run, since the places of the old domains cannot be found afterwards.
  const VyrListPtrVyrDomain before = GetDomains(*body_);
  try {
    sewing.Run(side, this);
  } catch (...) {
    // Whatever the exception, the shell of the loop extensions leaves the body before the error
    // goes up unchanged.
    loopExtensions_.RemoveShell();
    throw;
  }
  // Domains that the body shared have given their places to its own.
  const VyrListPtrVyrDomain after = GetDomains(*body_);
  for (VyrDomain*& domain : domainsToKeep_) {
    // Places can be matched only while the number of domains is the same. If A, B, C became A, D,
    // C, a kept B at place 2 is replaced by D; with another count, B stays in the list.
    if (const int place = before.Locate(domain); place && before.Size() == after.Size()) domain = after[place];
  }
  return static_cast<VyrShell*>(sewing.GetSupportDomain());
}

void VyrRibTopOp::FollowTrackedEdges(VyrKroJournalList& reporting) {
  // Replaces each tracked edge by its last images. An edge split in two gives two entries, and one
  // whose images are no edges drops out. The images are built aside because the loop still reads
  // trackedEdges_.
  std::vector<VyrRef<VyrEdge>> images;
  for (const VyrRef<VyrEdge>& edge : trackedEdges_) {
    VyrListPtrVyrGeometry lasts;
    reporting.FindLasts(edge.get(), lasts);
    for (VyrGeometry* const last : lasts) {
      if (VyrEdge* const image = ConvertToEdge(last)) images.emplace_back(image);
    }
  }
  trackedEdges_ = std::move(images);
}

void VyrRibTopOp::SimplifySkinFacesAndEdges(VyrListPtrVyrFace& faces, VyrShell* shell) {
  if (!faces.Size() || !body_) return;
  VyrCellHashTable edges(2 * faces.Size() + 1);
  for (const VyrFace* const face : faces) {
    // Faces that have been deleted since they were listed have no edges to offer.
    if (face && !face->IsDeleted()) edges.Insert(VyrCellsOf<VyrEdge>(face));
  }
  VyrTopData data(configuration_.get(), journal_);
  VyrSimplifyOperator simplify(body_->GetFactory(), &data);
  simplify.SetBody(body_, shell);
  simplify.SimplifyByCells(edges);
  simplify.Run();
}

// ---- Without sewing

void VyrRibTopOp::BuildDomains(VyrDomain* shell, bool dropTwisted, VyrListPtrVyrDomain* created) {
  // Sorts the cells of the shell into new domains, which are kept, or marked for deletion if
  // twisted. The old shell ends up empty and marked for deletion, so callers must go on with the
  // domains in created.
  if (VyrIsMissing({shell, body_})) return;
  VyrListPtrVyrCell cells;
  VyrRawCollint orientations;
  for (int i = 1; i <= shell->GetNbCells(); ++i) {
    // One orientation is stored for each cell, in the same order, as the builder reads the two
    // lists together.
    short orientation = 1;
    cells.Append(shell->GetCell(i, &orientation));
    orientations.Append(orientation);
  }
  VyrListPtrVyrDomain made;
  VyrTopData data(configuration_.get());
  const std::unique_ptr<VyrTopToolsCreateDomains> builder(
      VyrCreateTopCreateDomains(body_, cells, orientations, made, &data));
  try {
    builder->Run();
  } catch (const VyrError&) {
    // A preview goes on with the domains made before the error; a final result must not be
    // incomplete.
    if (options_.previsu == VyrTopOpPrevisualizationFinal) throw;
  }
  // The new domains have the cells now, so the old shell gives them up before it is marked.
  shell->RemoveAllCells();
  for (VyrDomain* const domain : made) {
    auto* const skin = dynamic_cast<VyrShell*>(domain);
    // Only shells are tested for twisting; a domain of another kind is kept.
    if (dropTwisted && skin && CheckTwistedSkin(skin, configuration_.get(), nullptr, false)) {
      AddShellToDelete(domain);
      continue;
    }
    AddDomainsToKeep(domain);
    if (created) created->Append(domain);
  }
  AddShellToDelete(shell);
}

void VyrRibTopOp::CreateWiresFromSkin(VyrShell* skin, VyrListPtrVyrDomain& wires) {
  if (VyrIsMissing({skin, body_})) return;
  VyrListPtrVyrCell edges;
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(skin)) {
    // Wires are chained from vertex to vertex, so an edge without both ends is left out.
    if (edge->GetStartVertex() && edge->GetEndVertex()) edges.Append(edge);
  }
  VyrListPtrVyrDomain made;
  VyrTopData data(configuration_.get());
  const std::unique_ptr<VyrTopToolsCreateDomains> builder(VyrCreateTopCreateDomains(body_, edges, {}, made, &data));
  builder->Run();
  // CleanUp can take out domains that are not on the keep list, so the wires are entered there as
  // well as given to the caller.
  for (VyrDomain* const wire : made) AddDomainsToKeep(wire);
  wires.Append(made);
  AddShellToDelete(skin);
  NewTopoProtectedUtilities::CleanTemporaryBoolean(body_);
}

void VyrRibTopOp::IsolateSkin(VyrShell* skin, VyrShell* shell) {
  // Makes the skin a result of its own beside the shell: its edges are simplified, the skin is
  // kept, and then its edges are freed from what ties them to the shell.
  if (!skin || !skin->GetNbCells() || !body_) return;
  // The references are taken before the simplification, which may delete edges, so that each one
  // can still be asked about it below.
  const std::vector<VyrRef<VyrEdge>> edges = [&] {
    const VyrListPtrVyrEdge found = VyrCellsOf<VyrEdge>(skin);
    return std::vector<VyrRef<VyrEdge>>(found.begin(), found.end());
  }();
  VyrListPtrVyrFace faces;
  GetSkinFaces(skin, faces);
  SimplifySkinFacesAndEdges(faces, shell);
  AddDomainsToKeep(skin);
  // Edges that the skin still needs stay, but they no longer cut the shell.
  VyrTopData data(configuration_.get());
  VyrTopologicalOperator op(body_->GetFactory(), &data, body_);
  for (const VyrRef<VyrEdge>& edge : edges) {
    if (!edge->IsDeleted()) op.CleanDisconnectInfo(edge.get(), 1, 1);
    op.DestroyEdge(edge.get(), 1, nullptr, false, true);
  }
}

void VyrRibTopOp::StoreSkinFaces(VyrShell* shell, VyrTopRibMacroTool* tool) {
  if (!shell || !tool || !VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_SmoothBothSidesDraft)) return;
  for (int i = 1; i <= shell->GetNbCells(); ++i) {
    // The value 2 means that no side is known. A cell that is no face keeps it for side, and only
    // sides 1 and -1 are stored.
    short orientation = 2;
    VyrFace* const face = ConvertToFace(shell->GetCell(i, &orientation));
    const int side = face ? tool->ComputeSkinFaceOrientation(face) : 2;
    if (side == 1 || side == -1) AddSkinFace(face, orientation, static_cast<short>(side));
  }
}

// ---- Warnings and errors

bool VyrRibTopOp::WarningMaxGapOnShell(VyrShell* shell, GapCheckMode mode) {
  return WarningMaxGapOnShell(shell, mode, {});
}

bool VyrRibTopOp::WarningMaxGapOnShell(VyrShell* shell, GapCheckMode mode, const VyrListPtrVyrEdge& edges) {
  // Gaps are worth a search only for the final result; a preview is never checked.
  if (VyrIsMissing({shell}) || GetWarningMode() != kGapWarnings || options_.previsu != VyrTopOpPrevisualizationFinal) {
    return false;
  }
  const bool isConfigured = VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_AllKro_DeploySoftwareConfigurationV2);
  VyrKroDiagnosis* found = nullptr;
  const bool hasGaps =
      CheckMaxGapOnShell(body_, shell, found, mode, nullptr, edges, isConfigured ? configuration_.get() : nullptr);
  // Takes over the diagnosis that the check created, so it is released on return, after
  // AppendWarning has had it.
  const auto diagnosis = VyrRef<VyrKroDiagnosis>::Adopt(found);
  if (hasGaps && found) AppendWarning(found);
  // A gap is reported only as a warning; the return value does not tell whether one was found.
  return false;
}

bool VyrRibTopOp::WarningMaxGapOnListOfDomain(const VyrListPtrVyrDomain& domains) {
  for (VyrDomain* const domain : domains) {
    if (auto* const shell = dynamic_cast<VyrShell*>(domain)) WarningMaxGapOnShell(shell, GapCheckPosition);
  }
  return false;
}

std::unique_ptr<VyrError> VyrRibTopOp::CreateMultiRibbonError() {
  // Builds the error and leaves the throwing to the caller, who gets null if there is no body.
  if (VyrIsMissing({body_})) return nullptr;
  VyrListPtrVyrDomain wires;
  try {
    for (VyrRibInit* const init : ribInits_) init->CreateWires(wires);
  } catch (const VyrError&) {
    // What was made shows enough.
  }
  constexpr const char* kKey = "TopOpInMultiRibbonDefinition_ERR_6102";
  auto error = std::make_unique<VyrTopOpInError>(kKey);
  // Without wires there is nothing to show, so the error goes out without a diagnosis.
  if (!wires.Size()) return error;
  // The wires are shown in a body of their own, which becomes the location of the diagnosis.
  VyrBody* const shown = body_->GetFactory()->CreateBody();
  const bool isMoved = VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_Fillet_ImplicitCrossParting);
  for (VyrDomain* const wire : wires) {
    shown->AddDomain(wire, 3);
    // At the newer level the wire is moved rather than shared: the shown body takes it first, then
    // body_ lets it go.
    if (isMoved && wire->IsIn(body_)) body_->RemoveDomain(wire);
  }
  const auto diagnosis = VyrRef<VyrKroDiagnosis>::Adopt(new VyrKroDiagnosis(kKey));
  diagnosis->SetLocation({shown});
  error->SetDiagnosisList({diagnosis.get()});
  return error;
}
