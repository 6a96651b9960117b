#include "VyrIPGMVesnelGMOpeItfBldr.h"

#include "KroCreateTopCompatibleItf.h"
#include "TopologyAdapters.h"
#include "VyrCanonicalGeometry.h"
#include "VyrExtrapolDefaultTool.h"
#include "VyrFillDictionary.h"
#include "VyrGMMorphantUtilities.h"
#include "VyrTopSmallBodies.h"
#include "Wrap.h"

namespace {

class VyrIPGMVesnelGMOpeItfBldrImpl final : public VyrIPGMVesnelGMOpeItfBldr {
public:
  VYR_META_CLASS(VyrIPGMVesnelGMOpeItfBldrImpl, VyrIPGMVesnelGMOpeItfBldr)

  VyrIKroRecomposeShells* VyrKroCreateRecomposeShells(VyrGeoFactory* factory, VyrTopData* data,
                                                      VyrBody* body) override {
    return Wrap<VyrIKroRecomposeShellsImpl>(VyrCreateRecomposeShells(factory, data, body));
  }
  VyrIPGMRecomposeShells* VyrPGMCreateRecomposeShells(VyrGeoFactory* factory, VyrTopData* data,
                                                      VyrBody* body) override {
    return Wrap<VyrIPGMRecomposeShellsImpl>(VyrCreateRecomposeShells(factory, data, body));
  }
  VyrIKroTopSewSkin* VyrKroCreateSewSkin(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body,
                                         VyrBody* skin) override {
    return Wrap<VyrIKroTopSewSkinImpl>(VyrCreateSewSkin(factory, data, body, skin));
  }
  VyrIPGMTopSewSkin* VyrPGMCreateSewSkin(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body,
                                         VyrBody* skin) override {
    return Wrap<VyrIPGMTopSewSkinImpl>(VyrCreateSewSkin(factory, data, body, skin));
  }
  VyrIKroTopJuxCompliantJournalChecker* VyrKroCreateTopJuxCompliantJournalChecker(
      VyrKroJournalList* journal, VyrBody* result, const VyrUnicodeString* name, VyrKroOutput* out,
      VyrKroOutput* secondOut, unsigned char option, unsigned char secondOption) override {
    return Wrap<VyrIKroTopJuxCompliantJournalCheckerImpl>(
        new VyrTopJuxCompliantJournalChecker(journal, result, name, out, secondOut, option, secondOption));
  }
  VyrGeometry* VyrCreateCanonicalGeometry(VyrTopData* data, const VyrListPtrVyrCell& cells,
                                          unsigned int option) override {
    return ::VyrCreateCanonicalGeometry(data, cells, option);
  }
  VyrIPGMTopCompatible* VyrPGMCreateCompatibleForKro(VyrGeoFactory* factory, VyrTopData* data,
                                                     VyrListPtrVyrBody* bodies) override {
    return Wrap<VyrIPGMTopCompatibleImpl>(VyrCreateCompatibleForKro(factory, data, bodies));
  }
  VyrIPGMTopCompatible* VyrPGMCreateCompatibleForKro(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body1,
                                                     VyrBody* body2) override {
    return Wrap<VyrIPGMTopCompatibleImpl>(VyrCreateCompatibleForKro(factory, data, body1, body2));
  }
  VyrIPGMTopCompatible* VyrPGMCreateCompatibleForCVM(VyrGeoFactory* factory, VyrTopData* data,
                                                     VyrListPtrVyrBody* bodies) override {
    return Wrap<VyrIPGMTopCompatibleImpl>(VyrCreateCompatibleForCVM(factory, data, bodies));
  }
  VyrIPGMTopCompatible* VyrPGMCreateCompatibleForCVM(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body1,
                                                     VyrBody* body2) override {
    return Wrap<VyrIPGMTopCompatibleImpl>(VyrCreateCompatibleForCVM(factory, data, body1, body2));
  }
  VyrIKroTopCompatible* VyrKroCreateCompatibleForKro(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body1,
                                                     VyrBody* body2) override {
    return Wrap<VyrIKroTopCompatibleImpl>(VyrCreateCompatibleForKro(factory, data, body1, body2));
  }
  VyrIPGMTopSplitShellByWires* VyrPGMCreateSplitShellByWiresBasicExtrapol(VyrGeoFactory* factory, VyrTopData* data,
                                                                          VyrListPtrVyrBody* wires,
                                                                          VyrBody* shell) override {
    return Wrap<VyrIPGMTopSplitShellByWiresImpl>(VyrCreateSplitShellByWiresBasicExtrapol(factory, data, wires, shell));
  }
  VyrIPGMTopSplitShellByWires* VyrPGMCreateSplitShellByWires(VyrGeoFactory* factory, VyrTopData* data,
                                                             VyrListPtrVyrBody* wires, VyrBody* shell) override {
    return Wrap<VyrIPGMTopSplitShellByWiresImpl>(VyrCreateSplitShellByWires(factory, data, wires, shell));
  }
  VyrIPGMTopCompatible* VyrPGMCreateCompatibleFull(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body1,
                                                   VyrBody* body2) override {
    return Wrap<VyrIPGMTopCompatibleImpl>(VyrCreateCompatibleFull(factory, data, body1, body2));
  }
  VyrIPGMTopClashOperator* VyrPGMCreateTopClashOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body1,
                                                        VyrBody* body2) override {
    return Wrap<VyrIPGMTopClashOperatorImpl>(VyrCreateTopClashOperator(factory, data, body1, body2));
  }
  VyrIKroTopClashOperator* VyrKroCreateTopClashOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body1,
                                                        VyrBody* body2) override {
    return Wrap<VyrIKroTopClashOperatorImpl>(VyrCreateTopClashOperator(factory, data, body1, body2));
  }
  VyrIKroTopPositionPtFaceOperator* VyrKroCreateTopPositionPtFaceOperator(VyrGeoFactory* factory, VyrTopData* data,
                                                                          int count, VyrSurParam* const params,
                                                                          VyrFace* face) override {
    return Wrap<VyrIKroTopPositionPtFaceOperatorImpl>(
        VyrCreateTopPositionPtFaceOperator(factory, data, count, params, face));
  }
  VyrIPGMTopPositionPtFaceOperator* VyrPGMCreateTopPositionPtFaceOperator(VyrGeoFactory* factory, VyrTopData* data,
                                                                          int count, VyrSurParam* const params,
                                                                          VyrFace* face) override {
    return Wrap<VyrIPGMTopPositionPtFaceOperatorImpl>(
        VyrCreateTopPositionPtFaceOperator(factory, data, count, params, face));
  }
  VyrIPGMTopVoBOperator* VyrPGMCreateTopVoBOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body,
                                                    const VyrKroVoBCheckOptions& options) override {
    return Wrap<VyrIPGMTopVoBOperatorImpl>(VyrCreateTopVoBOperator(factory, data, body, options));
  }
  VyrIPGMSmartifyBody* VyrPGMCreateSmartifyBodyUsingJournals(VyrGeoFactory* factory, VyrTopData* data, VyrBody* result,
                                                             VyrBody* model, VyrKroJournalList* resultJournal,
                                                             VyrKroJournalList* modelJournal) override {
    return Wrap<VyrIPGMSmartifyBodyImpl>(
        VyrCreateSmartifyBodyUsingJournals(factory, data, result, model, resultJournal, modelJournal));
  }
  long VyrGMMorphantManifoldTracker(const VyrListPtrVyrBody& before, const VyrListPtrVyrBody& after,
                                    const VyrKroJournalList& journal, const VyrRawCollVyrULONG32& tags,
                                    VyrSoftwareConfiguration& configuration, VyrKroJournalList& tracked) override {
    return ::VyrGMMorphantManifoldTracker(before, after, journal, tags, configuration, tracked);
  }
  VyrIPGMTopGeoSimplify* VyrPGMCreateTopGeoSimplify(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body) override {
    return Wrap<VyrIPGMTopGeoSimplifyImpl>(VyrCreateTopGeoSimplify(factory, data, body));
  }
  VyrIPGMTopCompatible* VyrPGMCreateCompatible_Kernel(VyrGeoFactory* factory, VyrTopData* data,
                                                      VyrListPtrVyrBody* bodies, unsigned char option,
                                                      unsigned char secondOption) override {
    return Wrap<VyrIPGMTopCompatibleImpl>(VyrCreateCompatible_Kernel(factory, data, bodies, option, secondOption));
  }
  long VyrGMMorphantSelectFacesBasic(VyrBody* body, const VyrListPtrVyrFace& faces,
                                     VyrGMMorphantSelectFacePropagateMode mode, VyrListPtrVyrFace& selected,
                                     VyrListPtrVyrFace& around, unsigned char option,
                                     VyrSoftwareConfiguration* configuration) override {
    return ::VyrGMMorphantSelectFacesBasic(body, faces, mode, selected, around, option, configuration);
  }
  long VyrGMMorphantSelectFacesBasic(VyrBody* body, const VyrListPtrVyrFace& faces,
                                     VyrGMMorphantSelectFacePropagateMode mode, VyrListPtrVyrFace& selected,
                                     VyrListPtrVyrFace* around, unsigned char option,
                                     VyrSoftwareConfiguration* configuration, unsigned char secondOption) override {
    return ::VyrGMMorphantSelectFacesBasic(body, faces, mode, selected, around, option, configuration, secondOption);
  }
  long VyrGMMorphantSelectFacesWithAnglePropagationBasic(VyrBody* body, const VyrListPtrVyrFace& faces, double angle,
                                                         VyrListPtrVyrFace& selected,
                                                         VyrSoftwareConfiguration* configuration, unsigned char option,
                                                         VyrListPtrVyrFace* around) override {
    return ::VyrGMMorphantSelectFacesWithAnglePropagationBasic(body, faces, angle, selected, configuration, option,
                                                               around);
  }
  VyrIPGMMorphantSelectFaceBasicOpe* VyrPGMCreateLiveSelectFaceBasicOpe(VyrTopData* data, VyrBody* body,
                                                                        const VyrListPtrVyrFace& faces,
                                                                        VyrGMMorphantSelectFacePropagateMode mode,
                                                                        const VyrListPtrVyrCell* barriers) override {
    return Wrap<VyrIPGMMorphantSelectFaceBasicOpeImpl>(
        VyrCreateLiveSelectFaceBasicOpe(data, body, faces, mode, barriers));
  }
  VyrIPGMMorphantSelectFaceBasicOpe* VyrPGMCreateLiveSelectFaceBasicOpe(VyrTopData* data, VyrBody* body,
                                                                        const VyrListPtrVyrFace& faces,
                                                                        VyrGMMorphantSelectFacePropagateMode mode,
                                                                        VyrListPtrVyrFace* selected) override {
    return Wrap<VyrIPGMMorphantSelectFaceBasicOpeImpl>(
        VyrCreateLiveSelectFaceBasicOpe(data, body, faces, mode, selected));
  }
  short VyrTopOriShellVsVolume(VyrGeoFactory* factory, VyrShell* shell,
                               VyrSoftwareConfiguration* configuration) override {
    return ::VyrTopOriShellVsVolume(factory, shell, configuration);
  }
};

void* MakeVesnelBuilder() {
  return static_cast<VyrIPGMVesnelGMOpeItfBldr*>(new VyrIPGMVesnelGMOpeItfBldrImpl);
}
const VyrFillDictionary vesnelEntry("VyrKroObjectBuilder", IID_VyrIPGMVesnelGMOpeItfBldr, &MakeVesnelBuilder);

}  // namespace

VyrIKroTopCompatible* KroCreateTopCompatibleItf(VyrGeoFactory* factory, VyrTopData* data, VyrListPtrVyrBody* bodies) {
  return Wrap<VyrIKroTopCompatibleImpl>(VyrCreateCompatibleForCVM(factory, data, bodies));
}
