/*
 * Keeps the state that the parts of a healing run share: options and modes, the software level,
 * the CRT value, and the lists of flexible surfaces and faces. The container is attached after
 * construction and supplies the dump level, the dump stream and a fallback for the trigger gaps.
 * Surface and face lists are meant to be given once, and a second attempt throws. Later lookups
 * work by one-based position in these lists, with 0 for an object that is not there.
 */
#include "VyrTopHealContext.h"

#include "VyrErrors.h"
#include "VyrIsMissing.h"
#include "VyrKroVersionLevels.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealErrors.h"
#include "VyrTopHealSwitch.h"
#include "VyrTopOpDump.h"

// The environment is read only when debugging is available; otherwise the mode is 0.
VyrTopHealContext::VyrTopHealContext()
    : protoSmoothLaydown_(VyrKroDebugAvailable() ? VyrMathDebug::_integerGetEnv("Flex_ProtoSmoothLaydown") : 0) {}

VyrTopHealContext::~VyrTopHealContext() = default;

void VyrTopHealContext::SetContainer(VyrTopHealContainer* container) {
  if (VyrIsMissing({container})) return;
  container_ = container;
  dumpLevel_ = container->GetDumpLevel();
  // A gap that is already positive was set before and stays. One at zero or below takes the
  // container's resolution, so that later comparisons have a usable limit.
  for (double* const gap : {&options_.edgeTriggerGap, &options_.vertexTriggerGap}) {
    if (*gap <= 0) *gap = container->GetResolution();
  }
}

// The vertex flag is derived together with the level, so it follows each change of level. It needs
// at least R25SP1 and both switches off; a single switch that is on clears it.
void VyrTopHealContext::SetSoftwareLevel(short level) {
  softwareLevel_ = level;
  protoVtxT3D_ = level >= VyrKroVersionLevel_FlexPlus_R25SP1 &&
                 !VyrTopHealIsSwitched("Inactivate_FlexPlus_ProtoVtxT3D") &&
                 !VyrTopHealIsSwitched("FlexPlus_NoTrReplace");
}

short VyrTopHealContext::GetSoftwareLevel() const {
  if (softwareLevel_ == 0) VyrKronull();
  return softwareLevel_;
}

void VyrTopHealContext::SetXSimplifMode(int mode) {
  if (mode < 1 || mode > 3) ThrowInvalidInput();
  modes_.simplificationMode = static_cast<short>(mode);
}

void VyrTopHealContext::SetLargerGapsMode(int mode) {
  if (mode >= 3) ThrowInvalidInput();
  largerGapsMode_ = mode;
}

// Stores the hundreds, so 200 becomes 2. GetFlexibleInputKind takes any value other than 0 as a
// CRT run.
void VyrTopHealContext::SetCRT(int level) {
  if (level != 100 && level != 200 && level != 300) ThrowInvalidInput();
  modes_.crt = static_cast<short>(level / 100);
}

// Outside auto light mode the stored flag means nothing, so asking for it throws instead of
// returning false.
bool VyrTopHealContext::GetAutoLightResult() const {
  if (!modes_.isAutoLight) ThrowInvalidInput();
  return happened_.autoLightResult;
}

// ---- Flexible surfaces and faces

void VyrTopHealContext::SetReplacedSurfaces(const VyrListPtrVyrSurface& newSurfaces,
                                            const VyrListPtrVyrSurface& oldSurfaces) {
  if (oldSurfaces_.Size() || newSurfaces_.Size() || newSurfaces.Size() != oldSurfaces.Size()) ThrowInvalidInput();
  oldSurfaces_ = newSurfaces;
  newSurfaces_ = oldSurfaces;
}

void VyrTopHealContext::SetFlexibleSurfaces(const VyrListPtrVyrSurface& oldSurfaces) {
  if (oldSurfaces_.Size()) ThrowInvalidInput();
  oldSurfaces_ = oldSurfaces;
}

void VyrTopHealContext::SetFlexibleFaces(const VyrListPtrVyrFace& faces) {
  if (flexibleFaces_.Size() || !faces.Size()) ThrowInvalidInput();
  flexibleFaces_ = faces;
}

// Entries are overwritten in place, which keeps the positions that lookups depend on. The loop
// covers the whole list because the same surface may stand in it several times.
void VyrTopHealContext::ReplaceSurface(VyrSurface* oldSurface, VyrSurface* newSurface) {
  if (VyrIsMissing({oldSurface, newSurface})) return;
  if (!oldSurfaces_.Locate(oldSurface)) ThrowInvalidInput();
  for (int i = 1; i <= oldSurfaces_.Size(); ++i) {
    if (oldSurfaces_[i] == oldSurface) oldSurfaces_[i] = newSurface;
  }
}

// Decided at the first call and then kept, so the CRT value and the lists must be set before it.
// CRT comes first and gives 3, a filled newSurfaces_ gives 1, flexible faces give 2, and the rest
// 0.
int VyrTopHealContext::GetFlexibleInputKind() {
  if (flexibleInputKind_ < 0) {
    flexibleInputKind_ = modes_.crt != 0 ? 3 : newSurfaces_.Size() ? 1 : flexibleFaces_.Size() ? 2 : 0;
  }
  return flexibleInputKind_;
}

int VyrTopHealContext::GetFlexibleFaceIndex(VyrFace* face) const {
  if (VyrIsMissing({face})) return 0;
  const int position = flexibleFaces_.Locate(face);
  if (!position) ThrowInvalidInput();
  return position;
}

bool VyrTopHealContext::IsFlexibleFace(VyrFace* face) const {
  return !VyrIsMissing({face}) && flexibleFaces_.Locate(face) != 0;
}

// The return value tells whether the surface is listed, not whether it has a replacement. With an
// empty newSurfaces_ a listed surface gives true and a null *newSurface, so a caller that needs
// the replacement must test the pointer too.
bool VyrTopHealContext::GetNewSurface(VyrSurface* surface, VyrSurface** newSurface) const {
  if (newSurface) *newSurface = nullptr;
  if (VyrIsMissing({surface})) return false;
  const int position = oldSurfaces_.Locate(surface);
  if (position && newSurface && newSurfaces_.Size()) *newSurface = newSurfaces_[position];
  return position != 0;
}

void VyrTopHealContext::Dump() {
  VyrTopOpDump out(dumpLevel_, container_ ? container_->GetDumpStream() : nullptr);
  if (!out) return;
  out << "\n" << std::string(46, ' ') << "-- HealContext --";
  struct Flag {
    const char* name;
    bool value;
  };
  // The four analysis entries show the same analyses_ flag and therefore cannot differ in the
  // dump.
  const Flag flags[] = {{"_SmoothOnly", smoothOnly_},
                        {"_FreezeDoneForInputRemoval", happened_.freezeDoneForInputRemoval},
                        {"_HealSpecifiedEdgesOnly", healSpecifiedEdgesOnly_},
                        {"_HealFreeBorders", options_.healFreeBorders},
                        {"_KeepFPCforBorder", options_.keepFPC},
                        {"_RecupGapStocke", recupGapStocke_},
                        {"_SurfaceAnalyse", analyses_},
                        {"_OffsetAnalyse", analyses_},
                        {"_IsoparAnalyse", analyses_},
                        {"_EdgeGapAnalyse", analyses_},
                        {"_DbgMode", dbgMode_},
                        {"_STEPMode", options_.stepMode},
                        {"_SASMode", options_.sasMode},
                        {"_FlexibleMode", options_.flexibleMode},
                        {"_3DSketcherMode", options_.sketcherMode}};
  for (const Flag& flag : flags) out << "\n  " << flag.name << "        : " << VyrGetFlagText(flag.value);
}
