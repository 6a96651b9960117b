#pragma once
#include <memory>
#include <optional>
#include <vector>

#include "CompletionDepth.h"
#include "ExtrapolationBounds.h"
#include "GrownSurfaces.h"
#include "LoopExtensionList.h"
#include "SupportLock.h"
#include "VyrRef.h"
#include "VyrRibForward.h"
#include "VyrRibOptions.h"
#include "VyrTopRibObject.h"

class VyrBlendTopOp;
class VyrDraft;
class VyrRelimTopOp;
class VyrRibAdvTopOp;

// What the ribs of one operation share: options, initialisations and ribs, the parting and the domains of the result;
// registers that stand on their own, as that of loop extensions, have classes of their own and are reached through
// here. The operator derives from it. Body, journal, initialisations and ribs are the caller's. Positions count from 1.
class VyrRibRegisters : public VyrTopRibObject {
public:
  VYR_META_CLASS(VyrRibRegisters, VyrTopRibObject)
  VyrRibRegisters(const VyrRibRegisters&) = delete;
  VyrRibRegisters& operator=(const VyrRibRegisters&) = delete;
  ~VyrRibRegisters() override;

  virtual void NeedExtrSurf(VyrIntRibNuplet* nuplet);
  virtual void RestoreSpecificContent(VyrKroJournalList* journal);
  virtual void GetNbRelimitationLoops(int& count) { count = nbRelimitationLoops_; }
  // Appends cells that the operator itself cuts on a support, each with a value.
  virtual void GetCuttingInfosOnSupport(int, VyrListPtrVyrCell&, VyrRawCollint&) {}
  // What the operator is, else null.
  virtual VyrRibTopOp* GetAsRibTopOp() { return nullptr; }
  virtual VyrBlendTopOp* GetAsBlendTopOp() { return nullptr; }
  virtual VyrRelimTopOp* GetAsRelimTopOp() { return nullptr; }
  virtual VyrDraft* GetAsDraft() { return nullptr; }
  virtual VyrRibAdvTopOp* GetAsRibAdvTopOp() { return nullptr; }
  // Throws in the base.
  virtual void SetReLaunchValue(int value);

  VyrKroJournalList* GetJournal() const { return journal_; }
  VyrSoftwareConfiguration* GetSoftwareConfiguration() const { return configuration_.get(); }
  // Null without a body.
  VyrGeoFactory* GetFactory() const;
  // Always the same one as long as the body is; null without body or configuration.
  VyrTopologicalOperator* GetVyrTopologicalOperator();

  // ---- Initialisations and ribs
  // The initialisation learns of this operator.
  void Append(VyrRibInit* init);
  void Append(VyrTopRib* rib);
  // Null outside the list.
  VyrRibInit* GetRibInit(int i) const;
  int GetNbRibInits() const { return ribInits_.Size(); }
  void RemoveRibInit(int i) { ribInits_.RemovePosition(i); }
  VyrTopRib* GetRib(int i) const { return ribs_[i]; }
  int GetNbRib() const { return ribs_.Size(); }
  // 0 when absent.
  int Locate(const VyrTopRib* rib) const { return ribs_.Locate(rib); }
  void RemoveRibbon(VyrTopRib* rib) { ribs_.Remove(rib); }
  VyrTopRib* GetCurrentRib() const { return ribs_[ribs_.Size()]; }
  // Isolates the ribs of all initialisations and forgets these.
  void Isolate(bool flag);
  void UpdateSupports(VyrListPtrVyrBody* bodies, VyrBody* creationBody, VyrListPtrVyrDomain* domainsToKeep,
                      VyrListPtrVyrDomain* domainsToDelete);

  // ---- Options
  void SetNoTrim(bool on) { options_.trimMode = on ? 2 : 1; }
  void SetErrorDiagType(int type) { options_.errorDiagType = type; }
  int GetLimitsMode() const { return options_.limitsMode; }
  void SetLimitsMode(int mode) { options_.limitsMode = mode; }
  int GetNbSupplementaryFacesAllowed() const { return options_.nbSupplementaryFacesAllowed; }
  void SetNbSupplementaryFacesAllowed(int count) { options_.nbSupplementaryFacesAllowed = count; }
  bool GetHoleCreationAllowed() const { return options_.isHoleCreationAllowed; }
  void SetHoleCreationAllowed(bool on) { options_.isHoleCreationAllowed = on; }
  VyrFace* GetHoleCreationFace() const { return options_.holeCreationFace; }
  void SetHoleCreationFace(VyrFace* face) { options_.holeCreationFace = face; }
  VyrTopOpPrevisualization GetPrevisu() const { return options_.previsu; }
  void SetPrevisu(VyrTopOpPrevisualization previsu) { options_.previsu = previsu; }
  bool GetComplementairesFix_2() const { return options_.fixesComplements; }
  void SetComplementairesFix_2(bool on) { options_.fixesComplements = on; }
  bool GetReplaceECrvOnFrontier() const { return options_.replacesCurvesOnFrontier; }
  void SetReplaceECrvOnFrontier(bool on) { options_.replacesCurvesOnFrontier = on; }
  void SetRelaunchMode(bool on) { options_.isRelaunched = on; }
  bool SkinHasBeenClosed() const { return skinHasBeenClosed_; }
  void SetSkinHasBeenClosed() { skinHasBeenClosed_ = true; }
  bool ClosureOnFrontierHasBeenDetected() const { return frontierEdge_.has_value(); }
  void SetClosureOnFrontierIsDetected(VyrEdge* edge) { frontierEdge_ = edge; }
  bool GetUnconditionalSplitEdge() const { return options_.splitsEdgesAlways; }
  void SetUnconditionalSplitEdge() { options_.splitsEdgesAlways = true; }
  void UnsetUnconditionalSplitEdge() { options_.splitsEdgesAlways = false; }
  VyrBody* GetBodyWithImprints() const { return options_.bodyWithImprints; }
  void SetBodyWithImprints(VyrBody* body) { options_.bodyWithImprints = body; }
  bool IsUpdateTouchOnShellsNeeded() const { return needForUpdateTouchOnShells_; }
  void SetNeedForUpdateTouchOnShells(bool needed) { needForUpdateTouchOnShells_ = needed; }
  bool UseFullDuplication() const { return useFullDuplication_; }
  void SetUseFullDuplication(bool on) { useFullDuplication_ = on; }
  // The destructor then leaves the body alone.
  void SetCleanLoopExtensionsOnly(bool on) { options_.cleansLoopExtensionsOnly = on; }

  // ---- Ribs that complete ribs
  void NotifyCompleteStarted() { completion_.Enter(); }
  void NotifyCompleteFinished() { completion_.Leave(); }
  void ThrowIfMaxCompletionDepthReached() const { completion_.ThrowIfTooDeep(); }
  int GetCompletionDepth() const { return completion_.Get(); }
  void SetRecursiveCompletionAllowed(int mode) { completion_.SetRecursive(mode); }
  bool GetRecursiveCompletionAllowed() const { return completion_.IsRecursive(); }

  // ---- Loop extensions
  int CreateLoopExtension(VyrFace* face, VyrLoop* loop, bool noMulti, VyrSurLimits& limits) {
    return loopExtensions_.Create(face, loop, noMulti, limits, parting_);
  }
  int GetNumberOfLoopExtensions() const { return loopExtensions_.GetSize(); }
  VyrLoopExtension* GetLoopExtension(int i) const { return loopExtensions_.Get(i); }
  int LocateLoopExtension(VyrFace* face, VyrLoopExtension*& found) const { return loopExtensions_.Locate(face, found); }
  int LocateLoopExtension(VyrFace* face, VyrLoop* loop) const { return loopExtensions_.Locate(face, loop); }
  int LocateLoopExtension(const VyrLoopExtension* extension) const { return loopExtensions_.Locate(extension); }
  int RemoveLoopExtension(VyrLoopExtension*& extension) { return loopExtensions_.Release(extension); }
  void CleanLoopExtensions() { loopExtensions_.ReleaseAll(); }
  void CreateComplementaryShell() { loopExtensions_.CreateShell(parting_); }
  void UpdateComplementaryShell() { loopExtensions_.UpdateShell(); }
  void EmptyComplementaryShell() { loopExtensions_.EmptyShell(); }
  int GetComplementaryShellMode() const { return loopExtensions_.GetShellMode(); }

  // ---- Surfaces that were extrapolated
  int AddExtrSurfAndLimits(VyrSurface* surface, VyrSurLimits& old) { return grownSurfaces_.Add(surface, old); }
  int GetExtrSurfSize() const { return grownSurfaces_.GetSize(); }
  VyrSurface* GetExtrSurf(int i) const { return grownSurfaces_.Get(i); }
  VyrSurLimits* GetOldMaxLim(int i) { return grownSurfaces_.GetOldLimits(i); }
  VyrSurLimits* GetOldMaxLim(VyrSurface* surface) { return grownSurfaces_.GetOldLimits(surface); }
  int IsCandToDesextrapol(VyrSurface* surface) const { return grownSurfaces_.Has(surface); }
  void GetCandSurfsAndLimits(VyrRawCollPV& surfaces, VyrRawCollPV& limits) { grownSurfaces_.GetAll(surfaces, limits); }
  void AddLyingOnCompl2Surface(VyrSurface* surface);
  bool IsLyingOnCompl2Surface(VyrSurface* surface) const { return surfacesLyingOnCompl2_.Locate(surface) != 0; }

  // ---- Where ribs may be extrapolated
  void AddStopExtrapolVertex(VyrVertex* vertex) { extrapolation_.StopAt(vertex); }
  bool IsStopExtrapolVertex(VyrVertex* vertex) const { return extrapolation_.IsStop(vertex); }
  void AddNonExtrVertices(VyrListPtrVyrVertex* vertices) { extrapolation_.AddVertices(vertices); }
  VyrListPtrVyrVertex* GetNonExtrVertices() const { return extrapolation_.GetVertices(); }
  void ResetNonExtrVertices() { extrapolation_.ForgetVertices(); }
  void AddFacesToAvoidForExtrRib(VyrListPtrVyrFace* faces) { extrapolation_.AddFaces(faces); }
  VyrListPtrVyrFace* GetFacesToAvoidForExtrRib() const { return extrapolation_.GetFaces(); }
  void RemoveFaceToAvoidForExtrRib(VyrFace* face) { extrapolation_.RemoveFace(face); }
  void SetCommonEdgeForExtrRib(VyrEdge* edge, VyrTopRib* rib) { extrapolation_.SetCommonEdge(edge, rib); }
  VyrEdge* GetCommonEdgeForExtrRib(const VyrTopRib* rib) const { return extrapolation_.GetCommonEdge(rib); }

  // ---- Faces of the skin by side, 1 or -1, with their orientations in their shell
  void AddSkinFace(VyrFace* face, short orientation, short side);
  void GetStoredSkinFaces(VyrListPtrVyrFace& faces, VyrRawCollint& orientations, short side) const;

  // Keeps the geometry of a support readable until DeleteFormol.
  void LockSupportsInFormol(VyrGeometry* geometry) { supportLock_.Lock(geometry); }
  void DeleteFormol() { supportLock_.Release(); }

  // ---- Domains of the result
  void AddCreatedWire(VyrDomain* wire) { createdWires_.Append(wire); }
  void AddDomainsToKeep(VyrDomain* domain) { domainsToKeep_.AppendIfAbsent(domain); }
  // All that the body holds now.
  void AddDomainsToKeep();
  void GetDomainsToKeep(VyrListPtrVyrDomain& domains) const { domains = domainsToKeep_; }
  int GetNumberOfDomsToDelete() const { return static_cast<int>(shellsToDelete_.size()); }
  VyrDomain* GetDomToDelete(int i) const;
  // What is to be kept is not deleted.
  void UpdateDomainsToDelete();
  void AddEdgeToCleanAfterDisconnect(VyrEdge* edge) { edgesToCleanAfterDisconnect_.Append(edge); }

  // ---- Parting
  // The caller's; one that this operator made before goes.
  void SetPartingElement(VyrParting* parting);
  // The faces of a domain of another body, added to the parting or in a new one. The cross mode is 0 for a plain
  // parting and 2 for one on the boundary.
  void SetPartingElement(VyrBody* partingBody, VyrDomain* partingDomain, short orientation, int crossMode,
                         VyrFilletCrossPartingLinker* linker, int creationFlag, int journalInfo);

protected:
  VyrRibRegisters(VyrSoftwareConfiguration* configuration, VyrKroJournalList* journal, VyrBody* body);

  virtual void UpdateInitsWithParting(VyrKroJournalList* journal, bool withJournal);
  void AddShellToDelete(VyrDomain* domain);
  void RemoveShellToDelete(VyrDomain* domain);
  // Takes the reference back and leaves a null entry.
  void ForgetShellToDelete(VyrRef<VyrDomain>& shell);

  VyrBody* body_ = nullptr;  // in which the ribbon is built
  VyrKroJournalList* journal_ = nullptr;
  VyrRef<VyrSoftwareConfiguration> configuration_;
  VyrRibOptions options_;
  VyrParting* parting_ = nullptr;
  std::unique_ptr<VyrParting> ownParting_;
  VyrListPtrVyrRibInit ribInits_;
  VyrListPtrVyrTopRib ribs_;
  int nbLeadingInitsToSkip_ = 0;  // by UpdateSupports; the closure on a frontier then has no initial cells
  int nbRelimitationLoops_ = 0;
  LoopExtensionList loopExtensions_;
  std::optional<VyrEdge*> frontierEdge_;  // at which the ribbon closes
  VyrListPtrVyrSurface surfacesLyingOnCompl2_;
  VyrListPtrVyrEdge edgesToCleanAfterDisconnect_;
  VyrListPtrVyrDomain createdWires_;
  VyrListPtrVyrDomain domainsToKeep_;
  std::vector<VyrRef<VyrDomain>> shellsToDelete_;

private:
  struct SkinSide {
    VyrListPtrVyrFace faces;
    VyrRawCollint orientations;
  };

  GrownSurfaces grownSurfaces_;
  ExtrapolationBounds extrapolation_;
  CompletionDepth completion_;
  SupportLock supportLock_;
  SkinSide skinSides_[2];  // 1, then -1
  bool needForUpdateTouchOnShells_ = false;
  bool useFullDuplication_ = false;
  bool skinHasBeenClosed_ = false;
  std::unique_ptr<VyrTopologicalOperator> op_;
  VyrBody* bodyOfOp_ = nullptr;
};
