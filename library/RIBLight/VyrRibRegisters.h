#pragma once
#include <deque>
#include <memory>
#include <vector>

#include "VyrRef.h"
#include "VyrRibForward.h"
#include "VyrSurLimits.h"
#include "VyrTopRibObject.h"

class VyrBlendTopOp;
class VyrDraft;
class VyrRelimTopOp;
class VyrRibAdvTopOp;

// What the ribs of one operation share: options, initialisations and ribs, loop extensions, grown surfaces, what not to
// extrapolate, the parting and the domains of the result. The operator derives from it. Body, journal, initialisations
// and ribs are the caller's. Positions count from 1.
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
  void SetNoTrim(bool on) { trimMode_ = on ? 2 : 1; }
  void SetErrorDiagType(int type) { errorDiagType_ = type; }
  int GetLimitsMode() const { return limitsMode_; }
  void SetLimitsMode(int mode) { limitsMode_ = mode; }
  int GetNbSupplementaryFacesAllowed() const { return nbSupplementaryFacesAllowed_; }
  void SetNbSupplementaryFacesAllowed(int count) { nbSupplementaryFacesAllowed_ = count; }
  bool GetHoleCreationAllowed() const { return holeCreationAllowed_; }
  void SetHoleCreationAllowed(bool on) { holeCreationAllowed_ = on; }
  VyrFace* GetHoleCreationFace() const { return holeCreationFace_; }
  void SetHoleCreationFace(VyrFace* face) { holeCreationFace_ = face; }
  VyrTopOpPrevisualization GetPrevisu() const { return previsu_; }
  void SetPrevisu(VyrTopOpPrevisualization previsu) { previsu_ = previsu; }
  bool GetComplementairesFix_2() const { return complementairesFix2_; }
  void SetComplementairesFix_2(bool on) { complementairesFix2_ = on; }
  bool GetReplaceECrvOnFrontier() const { return replaceECrvOnFrontier_; }
  void SetReplaceECrvOnFrontier(bool on) { replaceECrvOnFrontier_ = on; }
  void SetRelaunchMode(bool on) { relaunchMode_ = on; }
  bool SkinHasBeenClosed() const { return skinHasBeenClosed_; }
  void SetSkinHasBeenClosed() { skinHasBeenClosed_ = true; }
  bool ClosureOnFrontierHasBeenDetected() const { return closureOnFrontierDetected_; }
  void SetClosureOnFrontierIsDetected(VyrEdge* edge) { closureOnFrontierDetected_ = true, frontierEdge_ = edge; }
  bool GetUnconditionalSplitEdge() const { return unconditionalSplitEdge_; }
  void SetUnconditionalSplitEdge() { unconditionalSplitEdge_ = true; }
  void UnsetUnconditionalSplitEdge() { unconditionalSplitEdge_ = false; }
  VyrBody* GetBodyWithImprints() const { return bodyWithImprints_; }
  void SetBodyWithImprints(VyrBody* body) { bodyWithImprints_ = body; }
  bool IsUpdateTouchOnShellsNeeded() const { return needForUpdateTouchOnShells_; }
  void SetNeedForUpdateTouchOnShells(bool needed) { needForUpdateTouchOnShells_ = needed; }
  bool UseFullDuplication() const { return useFullDuplication_; }
  void SetUseFullDuplication(bool on) { useFullDuplication_ = on; }
  // The destructor then leaves the body alone.
  void SetCleanLoopExtensionsOnly(bool on) { cleanLoopExtensionsOnly_ = on; }

  // ---- Ribs that complete ribs; four levels deep is too much
  void NotifyCompleteStarted() { ++completionDepth_; }
  void NotifyCompleteFinished();
  void ThrowIfMaxCompletionDepthReached() const;
  int GetCompletionDepth() const { return completionDepth_; }
  // -1, 0 or 1; -1 is final.
  void SetRecursiveCompletionAllowed(int mode);
  bool GetRecursiveCompletionAllowed() const { return recursiveCompletionAllowed_ == 1; }

  // ---- Loop extensions; an extension that nobody uses any more leaves a null entry
  // Answers the position of the new one.
  int CreateLoopExtension(VyrFace* face, VyrLoop* loop, bool noMulti, VyrSurLimits& limits);
  int GetNumberOfLoopExtensions() const { return static_cast<int>(loopExtensions_.size()); }
  VyrLoopExtension* GetLoopExtension(int i) const;
  // By complementary face, by initial face and loop, or by itself; 0 when absent.
  int LocateLoopExtension(VyrFace* face, VyrLoopExtension*& found) const;
  int LocateLoopExtension(VyrFace* face, VyrLoop* loop) const;
  int LocateLoopExtension(const VyrLoopExtension* extension) const;
  // Gives one use back and answers how many are left; after the last one the extension goes and the pointer is null.
  int RemoveLoopExtension(VyrLoopExtension*& extension);
  void CleanLoopExtensions();

  // ---- Shell of the complementary faces
  void CreateComplementaryShell();
  void UpdateComplementaryShell();
  void EmptyComplementaryShell();
  // 1 when CreateComplementaryShell made the shell.
  int GetComplementaryShellMode() const { return complementaryShellMode_; }

  // ---- Surfaces that were extrapolated, with their limits before that
  // 1 when the surface is new and has really grown.
  int AddExtrSurfAndLimits(VyrSurface* surface, VyrSurLimits& oldLimits);
  int GetExtrSurfSize() const { return static_cast<int>(extrapolatedSurfaces_.size()); }
  VyrSurface* GetExtrSurf(int i) const;
  VyrSurLimits* GetOldMaxLim(int i);
  // Null for a surface that is not registered.
  VyrSurLimits* GetOldMaxLim(VyrSurface* surface);
  int IsCandToDesextrapol(VyrSurface* surface) const;
  // Limits are VyrSurLimits, which stay the operator's.
  void GetCandSurfsAndLimits(VyrRawCollPV& surfaces, VyrRawCollPV& limits);
  void AddLyingOnCompl2Surface(VyrSurface* surface);
  bool IsLyingOnCompl2Surface(VyrSurface* surface) const { return surfacesLyingOnCompl2_.Locate(surface) != 0; }

  // ---- Where ribs may be extrapolated
  void AddStopExtrapolVertex(VyrVertex* vertex) { stopExtrapolVertices_.AppendIfAbsent(vertex); }
  bool IsStopExtrapolVertex(VyrVertex* vertex) const { return vertex && stopExtrapolVertices_.Locate(vertex); }
  void AddNonExtrVertices(VyrListPtrVyrVertex* vertices);
  // Null until some are added.
  VyrListPtrVyrVertex* GetNonExtrVertices() const { return nonExtrVertices_.get(); }
  void ResetNonExtrVertices() { nonExtrVertices_.reset(); }
  void AddFacesToAvoidForExtrRib(VyrListPtrVyrFace* faces);
  // Null until some are added.
  VyrListPtrVyrFace* GetFacesToAvoidForExtrRib() const { return facesToAvoidForExtrRib_.get(); }
  void RemoveFaceToAvoidForExtrRib(VyrFace* face);
  // Both or none.
  void SetCommonEdgeForExtrRib(VyrEdge* edge, VyrTopRib* rib);
  VyrEdge* GetCommonEdgeForExtrRib(const VyrTopRib* rib) const;

  // ---- Faces of the skin by side, 1 or -1, with their orientations in their shell
  void AddSkinFace(VyrFace* face, short orientation, short side);
  void GetStoredSkinFaces(VyrListPtrVyrFace& faces, VyrRawCollint& orientations, short side) const;

  // Keeps the geometry of a support readable until DeleteFormol.
  void LockSupportsInFormol(VyrGeometry* geometry);
  void DeleteFormol();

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
  VyrParting* parting_ = nullptr;
  int nbRelimitationLoops_ = 0;
  VyrListPtrVyrDomain createdWires_;
  int nbLeadingInitsToSkip_ = 0;  // by UpdateSupports; the closure on a frontier then has no initial cells
  int errorDiagType_ = 0;
  VyrEdge* frontierEdge_ = nullptr;  // at which the ribbon closes
  bool relaunchMode_ = false;
  VyrKroJournalList* journal_ = nullptr;
  int trimMode_ = 2;  // 1 trim, 2 no trim
  std::unique_ptr<VyrParting> ownParting_;
  VyrListPtrVyrEdge edgesToCleanAfterDisconnect_;
  bool multiOperationContext_ = false;
  VyrRef<VyrSoftwareConfiguration> configuration_;
  VyrListPtrVyrSurface surfacesLyingOnCompl2_;
  VyrShell* complementaryShell_ = nullptr;
  std::vector<VyrRef<VyrDomain>> shellsToDelete_;
  VyrListPtrVyrDomain domainsToKeep_;
  VyrListPtrVyrRibInit ribInits_;
  VyrListPtrVyrTopRib ribs_;
  bool cleanLoopExtensionsOnly_ = false;
  VyrTopOpPrevisualization previsu_ = VyrTopOpPrevisualizationFinal;

private:
  int GiveBackUse(std::unique_ptr<VyrLoopExtension>& extension);
  void AddToComplementaryShell(const VyrLoopExtension& extension);

  struct ExtrapolatedSurface {
    VyrSurface* surface;
    VyrSurLimits oldLimits;
    int candidate = 1;  // to be cut back
  };
  struct SkinSide {
    VyrListPtrVyrFace faces;
    VyrRawCollint orientations;
  };

  std::vector<std::unique_ptr<VyrLoopExtension>> loopExtensions_;
  std::deque<ExtrapolatedSurface> extrapolatedSurfaces_;
  bool complementairesFix2_ = false;
  bool closureOnFrontierDetected_ = false;
  bool replaceECrvOnFrontier_ = false;
  VyrEdge* commonEdgeForExtrRib_ = nullptr;
  VyrTopRib* ribOfCommonEdge_ = nullptr;
  int complementaryShellMode_ = 0;
  int limitsMode_ = 0;
  int completionDepth_ = 0;
  int recursiveCompletionAllowed_ = 0;
  bool holeCreationAllowed_ = false;
  std::unique_ptr<VyrListPtrVyrVertex> nonExtrVertices_;
  VyrListPtrVyrVertex stopExtrapolVertices_;
  std::unique_ptr<VyrListPtrVyrFace> facesToAvoidForExtrRib_;
  VyrBody* bodyWithImprints_ = nullptr;
  int nbSupplementaryFacesAllowed_ = 0;
  bool unconditionalSplitEdge_ = false;
  SkinSide skinSides_[2];  // 1, then -1
  bool needForUpdateTouchOnShells_ = false;
  bool useFullDuplication_ = false;
  std::unique_ptr<VyrKroFormol> supportLock_;
  std::unique_ptr<VyrTopologicalOperator> op_;
  VyrBody* bodyOfOp_ = nullptr;
  VyrFace* holeCreationFace_ = nullptr;
  bool skinHasBeenClosed_ = false;
};
