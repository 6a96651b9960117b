#pragma once
#include "VyrKroVirtual.h"
#include "VyrMathTransformation.h"
#include "VyrTopHealForward.h"
#include "VyrTopHealOptions.h"

// What the objects of one healing run share: the options and modes, which the operator sets here, what follows from
// them, the surfaces and faces that take new geometry, and notes of what has happened. Heal objects take the options
// over when they are made, as VyrTopHealRun. A bad value or a second list is refused with an error and changes nothing.
// Surfaces and faces stay the caller's.
class VyrTopHealContext : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrTopHealContext, VyrKroVirtual)
  VyrTopHealContext();
  ~VyrTopHealContext() override;

  // Gap triggers that are not set become the resolution.
  void SetContainer(VyrTopHealContainer* container);

  VyrTopHealOptions& GetOptions() { return options_; }
  const VyrTopHealOptions& GetOptions() const { return options_; }
  VyrTopHealModes& GetModes() { return modes_; }
  const VyrTopHealModes& GetModes() const { return modes_; }
  void SetHealFreeBorders(bool on) { options_.healFreeBorders = on; }
  void SetFlexibleMode(bool on) { options_.flexibleMode = on; }
  // 100, 200 or 300.
  void SetCRT(int level);
  // 0 to 3.
  short GetCRT() const { return modes_.crt; }
  // 1 to 3 once set.
  int GetXSimplifMode() const { return modes_.simplificationMode; }
  void SetXSimplifMode(int mode);

  // ---- What follows from the options and the software level
  short GetSoftwareLevel() const;
  void SetSoftwareLevel(short level);
  bool GetSmoothOnly() const { return smoothOnly_; }
  void SetSmoothOnly(bool on) { smoothOnly_ = on; }
  bool GetHealSpecifiedEdgesOnly() const { return healSpecifiedEdgesOnly_; }
  void SetHealSpecifiedEdgesOnly(bool on) { healSpecifiedEdgesOnly_ = on; }
  // Heal edges use the gaps that their records keep.
  bool GetRecupGapStocke() const { return recupGapStocke_; }
  void SetRecupGapStocke(bool on) { recupGapStocke_ = on; }
  // 0 to 2.
  int GetLargerGapsMode() const { return largerGapsMode_; }
  void SetLargerGapsMode(int mode);
  bool GetProtoVtxT3D() const { return protoVtxT3D_; }
  int GetProtoSmoothLaydown() const { return protoSmoothLaydown_; }
  bool GetDbgMode() const { return dbgMode_; }
  void SetDbgMode(bool on) { dbgMode_ = on; }
  // The dump tells that surfaces, offsets, isoparametric curves and gaps are analysed.
  void SetAnalyses(bool on) { analyses_ = on; }

  // How a part has gone round as a whole; the identity where it has not.
  const VyrMathTransformation& GetTurn() const { return turn_; }
  void SetTurn(const VyrMathTransformation& turn) { turn_ = turn; }

  // ---- What has happened
  void ForgetRun() { happened_ = {}; }
  bool GetFreezeDoneForInputRemoval() const { return happened_.freezeDoneForInputRemoval; }
  void SetFreezeDoneForInputRemoval(bool done) { happened_.freezeDoneForInputRemoval = done; }
  // A loop corner has put off its computation.
  bool GetLoopCornerFlag() const { return happened_.loopCornerFlag; }
  void SetLoopCornerFlag(bool flag) { happened_.loopCornerFlag = flag; }
  bool IsRlncComputed() const { return happened_.rlncComputed; }
  void SetRlncComputed() { happened_.rlncComputed = true; }
  // Can only be asked in automatic light mode.
  bool GetAutoLightResult() const;
  void SetAutoLightResult(bool result) { happened_.autoLightResult = result; }
  bool IsEdgeSimplifDone() const { return happened_.edgeSimplifDone; }
  void SetEdgeSimplifDone() { happened_.edgeSimplifDone = true; }
  bool IsFaceSimplifDone() const { return happened_.faceSimplifDone; }
  void SetFaceSimplifDone() { happened_.faceSimplifDone = true; }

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
  VyrTopHealOptions options_;
  VyrTopHealModes modes_;

  short softwareLevel_ = 0;
  bool smoothOnly_ = true;
  bool healSpecifiedEdgesOnly_ = false;
  bool recupGapStocke_ = false;
  int largerGapsMode_ = 0;
  bool protoVtxT3D_ = false;
  int protoSmoothLaydown_ = 0;
  bool dbgMode_ = false;
  bool analyses_ = false;
  VyrMathTransformation turn_;
  int dumpLevel_ = 0;

  struct Happened {
    bool freezeDoneForInputRemoval = false;
    bool loopCornerFlag = false;
    bool rlncComputed = false;
    bool autoLightResult = true;
    bool edgeSimplifDone = false;
    bool faceSimplifDone = false;
  };
  Happened happened_;

  VyrListPtrVyrSurface oldSurfaces_;
  VyrListPtrVyrSurface newSurfaces_;
  VyrListPtrVyrFace flexibleFaces_;
  int flexibleInputKind_ = -1;
};
