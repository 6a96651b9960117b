#pragma once
#include "VyrKroVirtual.h"
#include "VyrTopHealForward.h"

// Options and modes of one healing run. The operator fills it before the run, the heal objects read it, most of them
// once at creation, and note in it what has happened. A bad value or a second list is refused with an error and changes
// nothing. Surfaces and faces stay the caller's.
class VyrTopHealContext : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrTopHealContext, VyrKroVirtual)
  VyrTopHealContext();
  ~VyrTopHealContext() override;

  // Gap triggers that are not set become the resolution.
  void SetContainer(VyrTopHealContainer* container);

  bool GetSmoothOnly() const { return smoothOnly_; }
  void SetSmoothOnly(bool on) { smoothOnly_ = on; }
  bool GetFreezeDoneForInputRemoval() const { return freezeDoneForInputRemoval_; }
  void SetFreezeDoneForInputRemoval(bool done) { freezeDoneForInputRemoval_ = done; }
  bool GetHealSpecifiedEdgesOnly() const { return healSpecifiedEdgesOnly_; }
  void SetHealSpecifiedEdgesOnly(bool on) { healSpecifiedEdgesOnly_ = on; }
  bool GetHealFreeBorders() const { return healFreeBorders_; }
  void SetHealFreeBorders(bool on) { healFreeBorders_ = on; }
  bool GetKeepFPCforBorder() const { return keepFPCforBorder_; }
  void SetKeepFPCforBorder(bool on) { keepFPCforBorder_ = on; }
  // Heal edges use the gaps that their records keep.
  bool GetRecupGapStocke() const { return recupGapStocke_; }
  void SetRecupGapStocke(bool on) { recupGapStocke_ = on; }
  bool GetSurfaceAnalyse() const { return surfaceAnalyse_; }
  void SetSurfaceAnalyse(bool on) { surfaceAnalyse_ = on; }
  bool GetOffsetAnalyse() const { return offsetAnalyse_; }
  void SetOffsetAnalyse(bool on) { offsetAnalyse_ = on; }
  bool GetIsoparAnalyse() const { return isoparAnalyse_; }
  void SetIsoparAnalyse(bool on) { isoparAnalyse_ = on; }
  bool GetEdgeGapAnalyse() const { return edgeGapAnalyse_; }
  void SetEdgeGapAnalyse(bool on) { edgeGapAnalyse_ = on; }
  // Gaps above these are healed.
  double GetEdgeGapTriggerValue() const { return edgeGapTriggerValue_; }
  void SetEdgeGapTriggerValue(double gap) { edgeGapTriggerValue_ = gap; }
  double GetVertexGapTriggerValue() const { return vertexGapTriggerValue_; }
  void SetVertexGapTriggerValue(double gap) { vertexGapTriggerValue_ = gap; }
  bool GetGlobalHealing() const { return globalHealing_; }
  void SetGlobalHealing(bool on) { globalHealing_ = on; }
  // The model comes from other systems.
  bool GetSTEPMode() const { return stepMode_; }
  void SetSTEPMode(bool on) { stepMode_ = on; }
  // Sharp and smooth edges are healed.
  bool GetSASMode() const { return sasMode_; }
  void SetSASMode(bool on) { sasMode_ = on; }
  bool Get3DSketcherMode() const { return sketcherMode_; }
  void Set3DSketcherMode(bool on) { sketcherMode_ = on; }
  bool GetFlexibleMode() const { return flexibleMode_; }
  void SetFlexibleMode(bool on) { flexibleMode_ = on; }
  // 1 to 3 once set.
  int GetXSimplifMode() const { return xSimplifMode_; }
  void SetXSimplifMode(int mode);
  // A loop corner has put off its computation.
  bool GetLoopCornerFlag() const { return loopCornerFlag_; }
  void SetLoopCornerFlag(bool flag) { loopCornerFlag_ = flag; }
  bool IsRlncComputed() const { return rlncComputed_; }
  void SetRlncComputed() { rlncComputed_ = true; }
  // 0 to 2.
  int GetLargerGapsMode() const { return largerGapsMode_; }
  void SetLargerGapsMode(int mode);
  short GetSoftwareLevel() const;
  void SetSoftwareLevel(short level);
  // -1: not set.
  short GetIsoParametricLevel() const { return isoParametricLevel_; }
  void SetIsoParametricLevel(short level) { isoParametricLevel_ = level; }
  short GetErrorDiagnosisLevel() const { return errorDiagnosisLevel_; }
  void SetErrorDiagnosisLevel(short level) { errorDiagnosisLevel_ = level; }
  // 0 to 3, set with 100, 200 or 300.
  short GetCRT() const { return crt_; }
  void SetCRT(int level);
  // These two take 1 only.
  short GetSurfaceExtrapolationLevel() const { return surfaceExtrapolationLevel_; }
  void SetSurfaceExtrapolationLevel(short level);
  short GetFrsLevel() const { return frsLevel_; }
  void SetFrsLevel(short level);
  bool GetProtoVtxT3D() const { return protoVtxT3D_; }
  int GetProtoSmoothLaydown() const { return protoSmoothLaydown_; }
  // Negative: not set.
  double GetGapCreationTolerance() const { return gapCreationTolerance_; }
  void SetGapCreationTolerance(double tolerance) { gapCreationTolerance_ = tolerance; }
  void SetAutoLightMode() { autoLightMode_ = true; }
  void SetAccesCheckRes() { accesCheckRes_ = true; }
  // Can only be asked in automatic light mode.
  bool GetAutoLightResult() const;
  void SetAutoLightResult(bool result) { autoLightResult_ = result; }
  bool GetLaydownSmoothBorderEdges() const { return laydownSmoothBorderEdges_; }
  void SetLaydownSmoothBorderEdges(bool on) { laydownSmoothBorderEdges_ = on; }
  bool GetDbgMode() const { return dbgMode_; }
  void SetDbgMode(bool on) { dbgMode_ = on; }
  bool IsEdgeSimplifDone() const { return edgeSimplifDone_; }
  void SetEdgeSimplifDone() { edgeSimplifDone_ = true; }
  bool IsFaceSimplifDone() const { return faceSimplifDone_; }
  void SetFaceSimplifDone() { faceSimplifDone_ = true; }

  // ---- Flexible surfaces and faces; each list can be given once.
  // Position by position.
  void SetReplacedSurfaces(const VyrListPtrVyrSurface& newSurfaces, const VyrListPtrVyrSurface& oldSurfaces);
  void SetFlexibleSurfaces(const VyrListPtrVyrSurface& oldSurfaces);
  void SetFlexibleFaces(const VyrListPtrVyrFace& faces);
  // A heal face has changed one of the old surfaces.
  void ReplaceSurface(VyrSurface* oldSurface, VyrSurface* newSurface);
  // 0 none, 1 surfaces in pairs, 2 faces, 3 CRT level. The first answer stays.
  int GetFlexibleInputKind();
  // Position from 1.
  int GetFlexibleFaceIndex(VyrFace* face) const;
  bool IsFlexibleFace(VyrFace* face) const;
  // True for a flexible surface; null when no new one was given for it.
  bool GetNewSurface(VyrSurface* surface, VyrSurface** newSurface = nullptr) const;

  void Dump();

private:
  VyrTopHealContainer* container_ = nullptr;
  bool smoothOnly_ = true;
  bool freezeDoneForInputRemoval_ = false;
  bool healSpecifiedEdgesOnly_ = false;
  bool healFreeBorders_ = false;
  bool keepFPCforBorder_ = false;
  bool recupGapStocke_ = false;
  bool surfaceAnalyse_ = false;
  bool offsetAnalyse_ = false;
  bool isoparAnalyse_ = false;
  bool edgeGapAnalyse_ = false;
  double edgeGapTriggerValue_ = -100.0;
  double vertexGapTriggerValue_ = -100.0;
  bool globalHealing_ = false;
  bool stepMode_ = false;
  bool sasMode_ = false;
  bool sketcherMode_ = false;
  bool flexibleMode_ = false;
  int xSimplifMode_ = 0;
  bool loopCornerFlag_ = false;
  bool rlncComputed_ = false;
  int largerGapsMode_ = 0;
  short softwareLevel_ = 0;
  short isoParametricLevel_ = -1;
  short errorDiagnosisLevel_ = 0;
  short crt_ = 0;
  short surfaceExtrapolationLevel_ = 0;
  short frsLevel_ = 0;
  bool protoVtxT3D_ = false;
  int protoSmoothLaydown_ = 0;
  double gapCreationTolerance_ = -1.0;
  bool autoLightMode_ = false;
  bool accesCheckRes_ = false;
  bool autoLightResult_ = true;
  bool laydownSmoothBorderEdges_ = false;
  VyrListPtrVyrSurface oldSurfaces_;
  VyrListPtrVyrSurface newSurfaces_;
  VyrListPtrVyrFace flexibleFaces_;
  int flexibleInputKind_ = -1;
  bool edgeSimplifDone_ = false;
  bool faceSimplifDone_ = false;
  bool dbgMode_ = false;
  int dumpLevel_ = 0;
};
